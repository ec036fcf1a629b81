#pragma once
#include <QStringList>
#include <atomic>
#include <functional>
#include <mutex>
#include <thread>
#include <vector>

// A real HTTP server on a free port of the loopback. It runs in threads of its own, so it also serves other processes while the test
// waits for them.
//     HttpServer server({.body = "MessageSent"});
//     net::HttpGet(net::Address(server.Host(), "/send?to=1"));
//     EXPECT_EQ(server.Requests(), QStringList{"/send?to=1"});
class HttpServer {
public:
    struct Answer {
        enum Kind {
            Whole,
            Hang,     // says nothing until the client leaves or the server ends
            Drop,     // closes the line without a word
            Reset,    // breaks the line
            Cut       // announces the whole body and closes after half of it
        };
        QByteArray body;
        int status = 200;
        Kind kind = Whole;
        QByteArray header;    // one more line, such as "Location: /elsewhere"
    };
    // Gives the answer to a request's path and query. Called in the server's threads, one call at a time.
    using Answerer = std::function<Answer(const QString& target)>;

    HttpServer();    // answers with an empty page
    explicit HttpServer(const Answer& always);
    ~HttpServer();

    void Always(const Answer& answer);
    void AnswerWith(Answerer answerer);

    QString Host() const;            // "http://127.0.0.1:port"
    QStringList Requests() const;    // path and query of each, as they came over the line
    static QString DeadHost();       // where nobody listens

private:
    void Accept();
    void Serve(int client);
    bool Readable(int socket) const;

    int listener = -1, port = 0;
    std::atomic<bool> ending = false;
    mutable std::mutex lock;
    Answerer answerer;
    QStringList requests;
    std::thread acceptor;
    std::vector<std::thread> servers;
};
