/*
 * Checks how a signal travels between clients: it goes by name in whatever case, from the newest
 * subscriber to the oldest, and not back to its sender. Each Listener owns one client and writes
 * "name:text" to a log that the test holds, so the log shows who was reached and in what order.
 */
#include "platform/system/Signals.h"
#include "support/Print.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {
struct Listener {
    Listener(const QString& name, const QString& signal, QStringList& log) : client(std::make_unique<TSignalClient>())
    {
        client->Subscribe(signal, [=, &log](const Signal& s) { log << name + ':' + s.text; });
    }
    std::unique_ptr<TSignalClient> client;
};
}

TEST(Signals, ReachAllOthersNewestFirstInAnyCase)
{
    QStringList log;
    Listener a("a", "fmPolicy", log), b("b", "FMPOLICY", log), c("c", "fmpolicy", log), other("other", "fmLoan", log);
    b.client->Send("fmPolicy", "x");
    EXPECT_THAT(log, ElementsAre("c:x", "a:x"));
    log.clear();
    a.client->Send("nobody listens");
    EXPECT_THAT(log, IsEmpty());
}

TEST(Signals, CarryEverything)
{
    TSignalClient sender, receiver;
    QObject window;
    Signal got;
    receiver.Subscribe(Signal::SystemMenuClick, [&](const Signal& s) { got = s; });
    sender.Send(Signal::SystemMenuClick, "Policy", 17, &window);
    EXPECT_EQ(got.name, Signal::SystemMenuClick);
    EXPECT_EQ(got.text, "Policy");
    EXPECT_EQ(got.number, 17);
    EXPECT_EQ(got.object, &window);
}

TEST(Signals, HandlersMaySendSubscribeAndDestroy)
{
    QStringList log;
    Listener last("last", "Home", log), doomed("doomed", "Home", log), inner("inner", "Back", log);
    TSignalClient sender, first;
    // Subscribed last, this handler runs first. It destroys "doomed" before its turn, so that one
    // logs nothing. "Back" is delivered before its Send returns, hence "inner:" stands before
    // "first:", and the handler added here misses the signal under way.
    first.Subscribe("Home", [&](const Signal&) {
        doomed.client.reset();
        first.Subscribe("Home", [&](const Signal&) { log << "late"; });
        first.Send("Back");
        log << "first:";
    });
    sender.Send("Home");
    EXPECT_THAT(log, ElementsAre("inner:", "first:", "last:"));
}
