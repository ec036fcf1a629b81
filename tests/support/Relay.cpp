/*
 * Passes bytes between a desk and the PostgreSQL socket in a thread of its own, while the test
 * steers it through the atomic members. The thread accepts a connection, serves it to its end and
 * then takes the next, so a second desk waits meanwhile.
 */
#include "support/Relay.h"
#include <poll.h>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

namespace {
QByteArray SocketIn(const QString& folder) { return (folder + "/.s.PGSQL.5432").toUtf8(); }

int Socket(const QByteArray& path, int (*attach)(int, const sockaddr*, socklen_t))
{
    sockaddr_un address{.sun_family = AF_UNIX};
    qstrncpy(address.sun_path, path.constData(), sizeof address.sun_path);
    const int made = socket(AF_UNIX, SOCK_STREAM, 0);
    if (attach(made, reinterpret_cast<sockaddr*>(&address), sizeof address)) qFatal("No socket at %s", path.constData());
    return made;
}
}

Relay::Relay(const DatabasePlace& server) : place(server), listener(Socket(SocketIn(folder.path()), bind))
{
    place.server = folder.path();
    listen(listener, 4);
    thread = std::thread([this, path = SocketIn(server.server)] {
        for (int desk; (desk = accept(listener, nullptr, nullptr)) >= 0; close(desk))
            if (!down) Serve(desk, path);
    });
}

Relay::~Relay()
{
    down = true;
    // This wakes the thread out of accept, which then fails and ends the loop; without it join
    // could wait forever.
    shutdown(listener, SHUT_RDWR);
    thread.join();
    close(listener);
}

void Relay::Serve(int desk, const QByteArray& path)
{
    const int server = Socket(path, connect);
    pollfd ends[]{{desk, POLLIN}, {server, POLLIN}};
    for (bool committing = false; poll(ends, 2, 20) >= 0 && !down;) {
        if (hangs) {
            pollfd line{desk, POLLRDHUP};
            if (poll(&line, 1, 5) > 0) break;    // The desk has given up.
            continue;
        }
        if (!ends[0].revents && !ends[1].revents) continue;
        const bool fromDesk = ends[0].revents;
        journeys += fromDesk;
        if (fromDesk && rests && journeys % rests == 0) std::this_thread::sleep_for(std::chrono::milliseconds(70));
        // With left = 2 two questions pass; the third still reaches the server, but the loop ends
        // before its answer.
        if (fromDesk && left >= 0 && left-- == 0) down = true;
        char data[16384];
        const ssize_t size = read(fromDesk ? desk : server, data, sizeof data);
        if (size <= 0) break;
        if (fromDesk && data[0] == 'd' && hangsInRows.exchange(false)) hangs = true;
        // The commit was passed on in an earlier round; what comes now is read and dropped, so the
        // desk sees the line close.
        if (committing) {
            down = staysDown.load();
            break;
        }
        committing = fromDesk && QByteArray(data, size).contains("commit") && losesCommit.exchange(false);
        send(fromDesk ? server : desk, data, size_t(size), MSG_NOSIGNAL);
    }
    close(server);
}
