/*
 * Supplies the Ask that stands in until a program sets its own, and builds the two longer
 * questions on Say and Yes, so that an Ask which overrides these serves them too.
 */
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

void Ask::Show(const QString&, const QStringList& lines) { Say(lines.join('\n')); }

bool Ask::PassesOver(const std::vector<Objection>& objections)
{
    QStringList lines;
    for (const Objection& objection : objections) lines << objection.brief;
    return Yes(lines.join('\n'));
}
