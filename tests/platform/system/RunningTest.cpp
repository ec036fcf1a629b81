/*
 * Checks that a second start finds the running program, using a Desk that can be killed as the
 * first one.
 */
#include "platform/system/Running.h"
#include "support/Answers.h"
#include "support/Desk.h"
#include <QSignalSpy>
#include <unistd.h>

TEST(Running, ASecondStartFindsTheFirstUnlessThatWasKilled)
{
    Answers answers;
    EXPECT_FALSE(BringForward(companionProgram));
    Desk other([] {
        const Running running(companionProgram);
        // Waiting here runs no event loop, so the program holds its place but can't answer.
        pause();
    });
    ASSERT_TRUE(QTest::qWaitFor([] { return BringForward(companionProgram); }, 20'000));
    EXPECT_TRUE(answers.said.join(' ').startsWith("TrivenskaPlus is open, but doesn't answer."));
    EXPECT_FALSE(Running(companionProgram).IsFirst());
    EXPECT_TRUE(Running(mainProgram).IsFirst());
    // A killed program can't tidy up, yet what it leaves must not block the next start.
    other.Kill();
    EXPECT_FALSE(BringForward(companionProgram));

    Running again(companionProgram);
    EXPECT_TRUE(again.IsFirst());
    QSignalSpy asked(&again, &Running::AskedForward);
    EXPECT_TRUE(BringForward(companionProgram));
    EXPECT_TRUE(asked.wait());
}
