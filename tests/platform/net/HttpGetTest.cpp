/*
 * Sends requests to a small server inside the test and compares the reply's outcome, body and
 * error with what that server did and which requests it saw. NotWritten is expected where nothing
 * was sent, Unclear where a request went out without a usable answer, Refused where the server
 * said no. The getaddrinfo defined here serves the whole program, so lookups of the other tests
 * pass through it too.
 */
#include "platform/net/HttpGet.h"
#include "support/HttpServer.h"
#include <QElapsedTimer>
#include <QProcess>
#include <QTimer>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <netdb.h>
#include <unistd.h>

using namespace net;
using namespace std::chrono_literals;
using Answer = HttpServer::Answer;

TEST(HttpGet, SendsTheAddressAsItIsWritten)
{
    // The zero byte in the middle would end a C string early, and the length is too much for a
    // single read.
    const QByteArray page = QByteArray(300'000, 'x') + '\0' + "end";
    HttpServer server({.body = page});
    // Tidying the address would shorten /../ or rewrite the braces, the @ and the escapes, and the
    // server would then see another target.
    const QString target = "/a/../Send.aspx?User=a@b.in&Message=%E0%A4%A8%20%41&Service={ServiceName}&Date=01/02/2026";
    const Reply reply = HttpGet(Address(server.Host(), target));
    EXPECT_TRUE(reply.Ok());
    EXPECT_TRUE(reply.body == page);
    EXPECT_EQ(reply.error, "");
    EXPECT_EQ(server.Requests(), QStringList{target});
}

TEST(HttpGet, AsksOnceWhateverComesBack)
{
    const std::pair<Answer, Reply::Outcome> cases[] = {
        {{.kind = Answer::Drop}, Reply::Unclear},
        {{.kind = Answer::Reset}, Reply::Unclear},
        {{.kind = Answer::Hang}, Reply::Unclear},
        {{.body = "MessageSent and more words", .kind = Answer::Cut}, Reply::Unclear},
        {{.status = 503}, Reply::Unclear},
        {{.status = 404}, Reply::Refused},
        {{.status = 302, .header = "Location: /elsewhere"}, Reply::Refused},
    };
    for (const auto& [answer, outcome] : cases) {
        SCOPED_TRACE(testing::Message() << answer.kind << ' ' << answer.status);
        HttpServer server(answer);
        // A hanging server is ended by the timeout alone, so it gets one second; the others have
        // time to fail for their own reason.
        const Reply reply = HttpGet(server.Host() + "/send?Password=secret", answer.kind == Answer::Hang ? 1s : 30s);
        EXPECT_EQ(reply.outcome, outcome);
        EXPECT_EQ(server.Requests().size(), 1);
        EXPECT_TRUE(reply.body.isEmpty());
        EXPECT_FALSE(reply.error.isEmpty() || reply.error.contains("secret")) << qPrintable(reply.error);
    }
}

TEST(HttpGet, TellsWhatNeverLeft)
{
    HttpServer server;
    const QString withoutScheme = server.Host().remove("http://");    // asked by https, which this server doesn't speak
    for (const QString& host : {HttpServer::DeadHost(), withoutScheme, QString("file:///etc"), server.Host() + "/a b\r\nX: y"}) {
        const Reply reply = HttpGet(Address(host, "passwd?Password=secret"));
        EXPECT_EQ(reply.outcome, Reply::NotWritten) << qPrintable(host);
        EXPECT_FALSE(reply.error.isEmpty() || reply.error.contains("secret")) << qPrintable(reply.error);
    }
    EXPECT_TRUE(server.Requests().isEmpty());
}

TEST(HttpGet, AHostWithoutASchemeIsAskedByHttps)
{
    EXPECT_EQ(Address(" sms.example/ ", "/Send.aspx?a=1"), "https://sms.example/Send.aspx?a=1");
    EXPECT_EQ(Address("http://sms.example:81", "nav.aspx"), "http://sms.example:81/nav.aspx");
}

// Stands before the system's own in this program: for one name no name server answers.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found)
{
    static const auto lookUp = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    // Five seconds exceed the three allowed below, so waiting for the lookup would show. The name
    // may be null by the rules of getaddrinfo.
    if (name && QByteArray(name) == "silent.example") sleep(5);
    return lookUp(name, service, hints, found);
}

TEST(HttpGet, EndsInTimeAlsoWhenNoNameServerAnswers)
{
    QElapsedTimer time;
    time.start();
    EXPECT_EQ(HttpGet("http://silent.example/", 200ms).outcome, Reply::NotWritten);
    EXPECT_LT(time.elapsed(), 3'000);
}

TEST(HttpGet, EventsGoOnWhileItWaits)
{
    HttpServer server({.kind = Answer::Hang});
    bool waited = false;
    // Fires once events are handled, which first happens inside HttpGet.
    QTimer::singleShot(0, [&] { waited = Waiting(); });
    HttpGet(server.Host(), 500ms);
    EXPECT_TRUE(waited);
    EXPECT_FALSE(Waiting());
}

TEST(HttpServer, ServesAnotherProcessWhileTheTestWaits)
{
    HttpServer server;
    server.AnswerWith([](const QString& target) { return Answer{.body = "to " + target.toUtf8()}; });
    QProcess other;
    // The port follows the second colon of the host and reaches the script as $0. waitForFinished
    // runs no event loop, so the server must answer without one in this thread.
    other.start("bash", {"-c", R"(exec 3<>/dev/tcp/127.0.0.1/$0; printf 'GET /other HTTP/1.1\r\n\r\n' >&3; cat <&3)", server.Host().section(':', 2)});
    ASSERT_TRUE(other.waitForFinished());
    EXPECT_TRUE(other.readAll().endsWith("to /other"));
    EXPECT_EQ(server.Requests(), QStringList{"/other"});
}
