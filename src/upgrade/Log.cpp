/*
 * Sends an upgrade's progress to `show` and to a text file, and wraps steps so that their outcome
 * is logged whether they return or throw.
 */
#include "upgrade/Log.h"
#include "platform/data/Show.h"
#include "platform/system/Errors.h"
#include "platform/system/Today.h"
#include <QFile>

namespace upgrade {

void Log::CreateUpgradeLog(const QString& folder)
{
    file = folder + "/UpgradeVersion.log";
    // This first write proves that the file can be written. LogLine later ignores a failed Append,
    // so a full disk doesn't stop the work.
    if (!Append("Date : " + FormatDate(Today()) + "\nTime : " + Now().toString("HH:mm:ss")))
        throw DatabaseError{"Could not Create Text File UpgradeVersion.log"};
    LogLine("Create Text File UpgradeVersion.log");
}

bool Log::Append(const QString& text) const
{
    QFile out(file);
    return out.open(QIODevice::Append | QIODevice::Unbuffered) && out.write((text + '\n').toUtf8()) > 0;
}

void Log::LogLine(const QString& text) const
{
    if (show) show(text);
    if (!file.isEmpty()) Append(text);
}

void Log::Logged(const QString& done, const QString& failed, const std::function<void()>& work) const
{
    try {
        work();
    } catch (const std::exception& error) {
        LogLine(QString::fromUtf8(error.what()));
        LogLine(failed);
        // The bare throw keeps the error's own type for the caller.
        throw;
    }
    if (!done.isEmpty()) LogLine(done);
}

void Log::Logged(const QString& message, const std::function<void()>& work) const { Logged("Successfully " + message, "Could not " + message, work); }

}
