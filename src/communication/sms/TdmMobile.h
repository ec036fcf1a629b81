#pragma once
#include "communication/sms/Templates.h"
#include "platform/entity/Screens.h"

namespace sms {

// Sends at once, through an account that has credit for the kind in which the texts go.
class TdmMobile {
public:
    // Makes up to four requests for balances.
    TdmMobile(Database& db, const QStringList& texts);
    TdmMobile(Database& db, const std::vector<Message>& messages);

    bool IsUsable() const { return balance > 0; }
    const QString& Problem() const { return problem; }    // Why the last gateway asked could not be used.
    // Without a usable gateway it offers the settings and ends the step silently.
    void RequireGateway(Screens& screens) const;

    // Queues the messages and sends them, and nothing else that waits. If they are more than the balance, it queues none. After a Cancel, those whose
    // turn had not come are not to go any more.
    Outcome Send(const std::vector<Message>& messages) const;
    Outcome SendWaiting(const Rows& rows) const { return SendQueue(db, gateway, service, rows); }

private:
    bool Select(GatewayType type, ServiceType tried);

    Database& db;
    const QStringList templates;
    Gateway gateway{NewGateway};
    ServiceType service = Promotional;
    int balance = 0;
    QString problem;
    QSet<GatewayType> silent;    // They don't answer.
};

}
