/*
 * Starts other programs and, where needed, the PostgreSQL service of this computer. Finishes does
 * the waiting for OpensOnDesktop and StartLocalServer, in short turns so that a Progress can be
 * shown and cancelled; StartProgramFile detaches its program and doesn't wait.
 */
#include "platform/system/Programs.h"
#include "platform/system/Ask.h"
#include "platform/system/Progress.h"
#include <QDeadlineTimer>
#include <QLocalSocket>
#include <QNetworkInterface>
#include <QProcess>
#include <QScopeGuard>
#include <QSysInfo>
#include <QTcpSocket>

namespace {
constexpr int Patience = 3'000, Start = 60'000;    // milliseconds; the system may ask for a password before it starts a service

bool IsHere(const QString& server)
{
    // QHostAddress only parses an address and looks up no names, so another alias of this computer
    // counts as elsewhere.
    return server.startsWith('/') || server.compare("localhost", Qt::CaseInsensitive) == 0 ||
           server.compare(QSysInfo::machineHostName(), Qt::CaseInsensitive) == 0 || QNetworkInterface::allAddresses().contains(QHostAddress(server));
}

bool Answers(const QString& server, int port)
{
    if (server.startsWith('/')) {    // the folder of its socket
        QLocalSocket socket;
        // PostgreSQL names its socket by the port: /var/run/postgresql/.s.PGSQL.5432 for 5432.
        socket.connectToServer(server + "/.s.PGSQL." + QString::number(port));
        return socket.waitForConnected(Patience);
    }
    QTcpSocket socket;
    socket.connectToHost(server, quint16(port));
    return socket.waitForConnected(Patience);
}
}

bool StartProgramFile(const QString& program, const QString& folder, const QStringList& options)
{
    QProcess process;
    process.setProgram(folder + '/' + program);
    process.setArguments(options);
    process.setWorkingDirectory(folder);
    if (process.startDetached()) return true;
    ask->Say("Can't Run ProgramReason: " + process.errorString() + "\n\nFile: \"" + program + "\"\nPath: \"" + folder + "\"\nOpts: \"" +
                 options.join(' ') + '"',
             Ask::Error);
    return false;
}

bool OpensOnDesktop(const QString& program, const QStringList& arguments, int patience)
{
    QProcess waits;    // for the program, which has a session of its own and none of our pipes
    waits.setStandardInputFile(QProcess::nullDevice());
    waits.setProcessChannelMode(QProcess::ForwardedChannels);
    waits.start("setsid", QStringList{"--fork", "--wait", program} + arguments);
    // When the time runs out, the program is still open, which counts as success. Finishes then
    // kills only the waiting setsid; the program itself lives on in its session.
    return Finishes(waits, "Please Wait", patience) ? waits.exitCode() == 0 : waits.error() != QProcess::FailedToStart;
}

bool Finishes(QProcess& program, const QString& doing, int patience)
{
    constexpr int moment = 50;
    // Runs on every way out, also when At throws. On a program that has ended it does nothing;
    // otherwise the QProcess would be destroyed while its program runs.
    const auto end = qScopeGuard([&program] {    // after Cancel
        program.kill();
        program.waitForFinished();
    });
    Progress progress(doing);
    // Each turn waits up to 50 ms, then At(0) refreshes the display and throws Abort after a
    // Cancel.
    for (const QDeadlineTimer limit(patience); !program.waitForFinished(moment); progress.At(0)) {
        // The window may have heard of its end while it was painted.
        if (program.state() == QProcess::NotRunning) return program.error() != QProcess::FailedToStart;
        if (limit.hasExpired()) return false;
    }
    return true;
}

void StartLocalServer(const QString& server, int port)
{
    // A server elsewhere, or one that answers already, is left alone.
    if (!IsHere(server) || Answers(server, port)) return;
    QProcess service;
    service.start("systemctl", {"start", "postgresql"});
    Finishes(service, "The server doesn't answer yet. Waiting for it...", Start);
}
