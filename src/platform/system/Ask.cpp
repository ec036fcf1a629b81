#include "platform/system/Ask.h"
#include <QDebug>

namespace {
struct Quiet : Ask {
    void Say(const QString& message, Kind) override { qInfo().noquote() << message; }
    bool Yes(const QString& question) override
    {
        qInfo().noquote() << question << "- No";
        return false;
    }
    QString Text(const QString&, const QString&, const QString&) override { return {}; }
} quiet;
}

Ask* ask = &quiet;
