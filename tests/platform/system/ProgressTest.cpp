/*
 * Nests Progress objects and compares the percentages that reach Answers, which also plays the
 * user who cancels.
 */
#include "platform/system/Progress.h"
#include "platform/system/Errors.h"
#include "support/Answers.h"

namespace {
void Work(int steps, Progress::Kind kind = Progress::Cancellable)
{
    Progress progress("Working", steps, kind);
    for (int i = 0; i < steps; ++i) progress.Step();
}
}

TEST(Progress, InnerWorkFillsTheStepOfTheOuter)
{
    Answers user;
    Progress both("Both", 2);
    Work(2);
    both.Step();
    Work(5);
    // Repeated values are dropped. The outer work has two steps of 50 each, so two inner steps
    // report 25 and 50, and five report 60, 70 and so on; the end shows as 99.
    user.progress.erase(std::unique(user.progress.begin(), user.progress.end()), user.progress.end());
    EXPECT_EQ(user.progress, (QList<int>{0, 25, 50, 60, 70, 80, 90, 99}));
}

TEST(Progress, CancelEndsOnlyThisWorkAndOnlyWorkThatMayBeLeft)
{
    Answers user;
    user.cancelAt = 30;
    EXPECT_THROW(Work(10), Abort);
    EXPECT_EQ(user.progress.last(), 30);
    {
        // The outer work must run to its end, so the inner one can't be cancelled either, though
        // its own kind allows it.
        Progress whole("Replacing", 0, Progress::ToTheEnd);
        EXPECT_NO_THROW(Work(10));
    }
    user.cancelAt = 100;
    EXPECT_NO_THROW(Work(10));
}
