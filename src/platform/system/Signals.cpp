/*
 * Passes named messages between objects through one shared list of subscriptions, to which
 * subscribing appends and from which sending calls the matching handlers directly, one after
 * another.
 */
#include "platform/system/Signals.h"
#include <QPointer>

namespace {
struct Subscription {
    QString name;
    QPointer<TSignalClient> client;
    TSignalClient::Handler handler;
};
std::vector<Subscription>& Subscriptions()
{
    static std::vector<Subscription> all;
    return all;
}
}

TSignalClient::~TSignalClient()
{
    std::erase_if(Subscriptions(), [this](const Subscription& s) { return s.client == this; });
}

void TSignalClient::Subscribe(const QString& name, const Handler& handler) { Subscriptions().push_back({name, this, handler}); }

void TSignalClient::Send(const QString& name, const QString& text, int number, QObject* object)
{
    // A copy: handlers may subscribe, and destroy clients.
    std::vector<Subscription> served;
    for (const Subscription& s : Subscriptions())
        if (s.client != this && s.name.compare(name, Qt::CaseInsensitive) == 0) served.push_back(s);
    // A client destroyed by an earlier handler has a null QPointer by now, so its copied entry is
    // passed over.
    for (auto s = served.rbegin(); s != served.rend(); ++s)
        if (s->client) s->handler({name, text, number, object});
}
