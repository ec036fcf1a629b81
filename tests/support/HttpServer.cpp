/*
 * A small HTTP server on the loopback that gives tests whole, cut, reset or hanging answers. One
 * thread accepts connections and starts another for each, which reads one request, asks the
 * answerer and closes. The lock guards the answerer and the recorded requests, which the test and
 * these threads share. The ending flag is polled wherever a thread waits for input, so the
 * destructor can join them all.
 */
#include "HttpServer.h"
#include <QScopeGuard>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

namespace {

// A socket that holds a free port of the loopback, and that port.
std::pair<int, int> Bind()
{
    const int bound = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    // The address names no port, so the system picks a free one, and getsockname tells which.
    if (bind(bound, any, size) != 0 || getsockname(bound, any, &size) != 0) qFatal("There is no free port on the loopback");
    qputenv("no_proxy", "127.0.0.1");    // whatever proxy the machine has
    return {bound, ntohs(address.sin_port)};
}

QString HostAt(int port) { return "http://127.0.0.1:" + QString::number(port); }

}

HttpServer::HttpServer() : HttpServer(Answer{}) {}

HttpServer::HttpServer(const Answer& always)
{
    // The answerer must be in place before the accepting thread starts, as a request may come at
    // once.
    Always(always);
    std::tie(listener, port) = Bind();
    listen(listener, SOMAXCONN);
    acceptor = std::thread(&HttpServer::Accept, this);
}

HttpServer::~HttpServer()
{
    ending = true;
    // The acceptor goes first because it adds to servers; after that the list no longer changes
    // and can be walked. The listener is closed last, when nobody polls it.
    acceptor.join();
    for (std::thread& server : servers) server.join();
    close(listener);
}

void HttpServer::Always(const Answer& answer)
{
    AnswerWith([answer](const QString&) { return answer; });
}

void HttpServer::AnswerWith(Answerer function)
{
    const std::lock_guard locked(lock);
    answerer = std::move(function);
}

QString HttpServer::Host() const { return HostAt(port); }

QStringList HttpServer::Requests() const
{
    const std::lock_guard locked(lock);
    return requests;
}

QString HttpServer::DeadHost()
{
    // Bound but never listening, so a connection to it is refused; it stays open as long as the
    // process runs.
    static const int held = Bind().second;    // nobody else can take the port
    return HostAt(held);
}

// Waits for something to read; false when the server ends first.
bool HttpServer::Readable(int socket) const
{
    for (pollfd wanted{.fd = socket, .events = POLLIN}; !ending;)
        if (poll(&wanted, 1, 10) > 0) return true;
    return false;
}

void HttpServer::Accept()
{
    while (Readable(listener))
        if (const int client = accept4(listener, nullptr, nullptr, SOCK_CLOEXEC); client >= 0) servers.emplace_back(&HttpServer::Serve, this, client);
}

void HttpServer::Serve(int client)
{
    const auto leave = qScopeGuard([client] { close(client); });
    QByteArray request;
    // A request may arrive in pieces; the blank line marks the end of its header.
    while (!request.contains("\r\n\r\n")) {
        char part[4096];
        const ssize_t size = Readable(client) ? read(client, part, sizeof part) : 0;
        if (size <= 0) return;
        request.append(part, size);
        // The first bytes may be few: "GE" is still a beginning of "GET " and reading goes on,
        // while other bytes end the connection.
        if (!QByteArray("GET ").startsWith(request.left(4))) return;    // a client that tries https
    }
    Answer answer;
    {
        // The answerer runs under the lock, so calls from several connections do not overlap.
        const std::lock_guard locked(lock);
        // The second word is the path: "GET /a HTTP/1.1" records "/a".
        requests << QString::fromUtf8(request.split(' ')[1]);
        answer = answerer(requests.last());
    }
    // Holds the connection without a reply until the client sends more or leaves, or the server
    // ends.
    if (answer.kind == Answer::Hang) Readable(client);
    // With a linger time of zero, closing resets the connection instead of ending it in the normal
    // way.
    if (const linger none{1, 0}; answer.kind == Answer::Reset) setsockopt(client, SOL_SOCKET, SO_LINGER, &none, sizeof none);
    if (answer.kind != Answer::Whole && answer.kind != Answer::Cut) return;

    QByteArray bytes = "HTTP/1.1 " + QByteArray::number(answer.status) + " Status\r\nConnection: close\r\n";
    if (!answer.header.isEmpty()) bytes += answer.header + "\r\n";
    // The full length is announced even for Cut: a body of 100 bytes promises 100 and sends 50, so
    // the client can tell that some are missing.
    bytes += "Content-Length: " + QByteArray::number(answer.body.size()) + "\r\n\r\n";
    bytes += answer.kind == Answer::Cut ? answer.body.left(answer.body.size() / 2) : answer.body;
    // If the client has already gone, MSG_NOSIGNAL turns the signal that would end the test
    // program into a mere error.
    send(client, bytes.constData(), size_t(bytes.size()), MSG_NOSIGNAL);
}
