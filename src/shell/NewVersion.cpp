/*
 * Finds out whether a newer version is on offer, starts its installer, and keeps the update agent
 * running. The version on offer comes from the settings or, failing that, from a file in the
 * Update folder, and is compared with the one compiled into this program. When neither place names
 * a version, the state of the agent decides what the user is told. An installer is started only
 * after its checks have passed and the caller's endWork has agreed.
 */
#include "shell/NewVersion.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Programs.h"
#include "platform/system/Settings.h"
#include "platform/system/Signature.h"
#include <QCoreApplication>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QVersionNumber>

namespace {
// What GetFileVersion looks for in a program's file.
[[gnu::used]] const char fileVersion[] = "Trivenska file version " FILE_VERSION;
constexpr auto agent = "Vellmoor2",
               notEnabled = "Trivenska Vellmoor feature could not be enabled. Please consult customer support to resolve the issue.";

QString Beside(const QString& name) { return QCoreApplication::applicationDirPath() + '/' + name; }

// The desktop starts what stands in its autostart folder whenever the user logs on.
void SetAutoRun(const QString& program)
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation) + "/autostart";
    QDir().mkpath(folder);
    QFile entry(folder + "/TrivenskaAutoUpdate.desktop");
    const QString text = "[Desktop Entry]\nType=Application\nName=TrivenskaAutoUpdate\nExec=\"" + program + "\"\n";
    // A failure is only logged: the agent can still be started for this session.
    if (!entry.open(QIODevice::WriteOnly) || entry.write(text.toUtf8()) < 0) qWarning() << "Can't write" << entry.fileName();
}

bool IsAgentRunning()
{
    // Directories in /proc whose names begin with a digit are processes. Linux cuts the name in
    // comm to 15 characters; the agent's has nine, so it can be compared whole.
    for (const QString& process : QDir("/proc").entryList(QDir::Dirs))
        if (process[0].isDigit() && FileContent("/proc/" + process + "/comm").trimmed() == agent) return true;
    return false;
}

// A successful start only means that the process was launched, so the process list is looked at as
// well.
bool StartAgent() { return QFile::exists(Beside(agent)) && QProcess::startDetached(Beside(agent), {}) && IsAgentRunning(); }

// An office says in its connection file whether its desks look for new versions by themselves. Where it doesn't, and on a desk without such a
// file, those do that have the update program. While the file can't be read, nobody knows.
bool WarnVellmoorError()
{
    const QString office = GetConnectionFileName();
    // An empty name means that the desk has no connection file, and the default then decides. A
    // file that is named but can't be found gives false.
    return (office.isEmpty() || QFile::exists(office)) &&
           ConnectionValue("WarnVellmoorError", QFile::exists(Beside(agent)) ? "True" : "False") == "True";
}

// True only when endWork has agreed and the program has started. The checks come first, so a
// missing or unsigned installer doesn't make the user close any work.
bool Install(const QString& installer, const std::function<bool()>& endWork)
{
    const QFileInfo file(installer);
    if (!file.isFile())
        ask->Say("The installer " + installer + " does not exist", Ask::Error);
    else if (!IsSigned(installer))
        ask->Say("The installer " + installer + " is not signed by the publisher and was not started", Ask::Error);
    else
        return endWork() && StartProgramFile(file.fileName(), file.path());
    return false;
}
}

QString GetFileVersion(const QString& file)
{
    // Latin-1 turns every byte into one character, so a binary file can be searched as text. The
    // pattern's own text, which this program also contains, can't match: a bracket stands where a
    // digit is needed.
    static const QRegularExpression version("Trivenska file version (\\d+\\.\\d+\\.\\d+\\.\\d+)");
    return version.match(QString::fromLatin1(FileContent(file))).captured(1);
}

// Text without a number at its start gives an empty version, which is older than any real one.
bool IsNewer(const QString& version, const QString& than) { return QVersionNumber::fromString(version) > QVersionNumber::fromString(than); }

void StartUpdateAgent()
{
    if (!WarnVellmoorError() || !QFile::exists(Beside(agent))) return;
    // The autostart entry is written only while the settings hold no version from the agent.
    if (ReadRegValue("VersionOnNet", "").toString().isEmpty()) SetAutoRun(Beside(agent));
    if (!IsAgentRunning() && !StartAgent()) ask->Say(notEnabled);
}

bool CheckNewVersion(bool silent, const std::function<bool()>& endWork)
{
    QString offered = ReadRegValue("VersionOnNet", "").toString(), installer = ReadRegValue("NewVersionPath", "").toString();
    if (offered.isEmpty()) {
        // This file's version counts as the offer when the settings have none. It stays empty if
        // the file carries no version text.
        offered = GetFileVersion(Beside("Update/Trivenska2"));
        installer = Beside("Update/Schemawright");
    }
    if (!offered.isEmpty()) {
        if (IsNewer(offered, QString(fileVersion).section(' ', -1))) {
            ask->Say("Net Ver " + offered + " is available for installation. Click Ok to close this application & start updation process.");
            return Install(installer, endWork);
        }
        if (!silent) ask->Say("You are currently running the latest version of Trivenska");
        return false;
    }
    if (silent && !WarnVellmoorError()) return false;
    // No version is known from here on. The message depends on whether the agent runs without a
    // result, isn't installed, or is installed but not running; only in the last case can it be
    // started here.
    if (IsAgentRunning())
        ask->Say("Unable to determine new version information. Make sure Internet is working and Vellmoor is able to connect to " +
                 ReadRegValue("PublisherSite", "https://korvell.example").toString());
    else if (!QFile::exists(Beside(agent)))
        ask->Say("You have version " + QString(fileVersion).section(' ', -1) +
                 ". This computer can't look for a newer one, since the update program Vellmoor is not installed. Please ask whoever installed "
                 "Trivenska.");
    else if (ask->Yes("Unable to determine latest version available on website. Trivenska Vellmoor feature is not enabled. Do you want to enable"))
        ask->Say(StartAgent() ? "Trivenska Vellmoor feature enabled. Please check for new ver after few minutes." : notEnabled);
    return false;
}
