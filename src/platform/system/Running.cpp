#include "platform/system/Running.h"
#include "platform/system/Ask.h"
#include "platform/system/Programs.h"
#include "platform/system/Settings.h"
#include <QCryptographicHash>
#include <QFileInfo>
#include <QGuiApplication>
#include <QLocalSocket>

namespace {
QString LockOf(const QString& program) { return DataFolder() + '/' + program + ".lock"; }

// The data folder's own path may be too long for a socket.
QString SocketOf(const QString& program)
{
    return program + '-' + QString::fromLatin1(QCryptographicHash::hash(DataFolder().toUtf8(), QCryptographicHash::Sha256).toHex().left(16));
}
}

Running::Running(const QString& program) : lock(LockOf(program))
{
    lock.setStaleLockTime(0);    // Only the end of its process makes a lock stale, not its age.
    if (!lock.tryLock()) return;
    QLocalServer::removeServer(SocketOf(program));
    server.setSocketOptions(QLocalServer::UserAccessOption);
    server.listen(SocketOf(program));
    connect(&server, &QLocalServer::newConnection, this, [this] {
        delete server.nextPendingConnection();
        emit AskedForward();
    });
}

bool BringForward(const QString& program)
{
    QLocalSocket socket;
    socket.connectToServer(SocketOf(program));
    if (!socket.waitForConnected(1'000)) return false;
    // It closes the line as soon as it has heard. One that is stopped still takes the call.
    constexpr int patience = 2'000;
    if (socket.state() == QLocalSocket::ConnectedState && !socket.waitForDisconnected(patience))
        ask->Say(program + " is open, but doesn't answer. It may be waiting for the server or for a disk. Please try again in a minute.",
                 Ask::Warning);
    else if (QGuiApplication::platformName().startsWith("wayland"))
        ask->Say(program + " is already open");    // There no window can raise itself.
    return true;
}

void ActivateOrLaunch(const QString& program)
{
    if (BringForward(program)) return;
    const QFileInfo file(QCoreApplication::applicationDirPath() + '/' + program);
    if (!file.exists()) return ask->Say(file.filePath() + " does not exists.", Ask::Error);
    StartProgramFile(file.fileName(), file.path());
}
