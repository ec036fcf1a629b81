/*
 * Drives the real register and its dialog to time a deposit as the user feels it, in a small book
 * and in one about a hundred times larger. Each measurement builds its own book, opens the
 * register over it and saves up to seven deposits through the Save button. The shortest time
 * counts, and the larger book may take at most three times as long as the smaller.
 */
#include "bench/Measure.h"
#include "fixtures/SampleBook.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/register/Register.h"
#include "platform/forms/register/RegisterFilter.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include "transactions/deposits/PremiumDeposit.h"
#include <QElapsedTimer>
#include <QPushButton>

class Deposits : public Bench {
protected:
    // The least time from Save until the dialog is ready for the next deposit and, once closed, the register shows the new one.
    double SaveOne(int families, int leastPolicies)
    {
        TestDatabase book(GetParam());
        sample::FillSampleBook(*book, families);
        EXPECT_GE(book->Int("select count(*) from PolicyProposal"), leastPolicies);
        const Answers answers;
        ScreenWindows screens;
        AddMainScreens(screens);
        Register list(*book, *screens.Find("PremiumDeposit"), screens);
        list.findChild<RegisterFilter*>()->ChooseAll();
        list.show();
        double least = 1e9;
        // Takes up to seven policies whose first unpaid premium lies within the past year, so that
        // each has something to pay.
        const auto policies = book->Column<std::vector<int>>("select PolicyPropInternalNo from PolicyProposal where PolicyStatus in ('L', 'E') "
                                                             "and Mode <> 'P' and LastUnPaidPremium between :yearAgo and :today order by 1 limit 7",
                                                             {{"yearAgo", Today().addYears(-1)}, {"today", Today()}});
        EXPECT_FALSE(policies.empty());
        for (const int policy : policies) {
            QElapsedTimer watch;
            const int before = book->Int("select count(*) from PremiumDeposit");
            // Must be set up before Add, which opens the dialog this callback works in. Preparing
            // the deposit stays outside the watch, which starts just before the click.
            InNextWindow([&] {
                auto& dialog = *qobject_cast<EntityDialog*>(TopWindow());
                BeginDeposit(dialog.Module(), policy);
                watch.start();
                dialog.findChild<QPushButton*>("pbSave")->click();
                dialog.reject();
            });
            list.Add();
            // The watch is still running here, so the register's pending updates and painting
            // count too. Nanoseconds over 1e6 give milliseconds.
            QApplication::processEvents();
            least = std::min(least, double(watch.nsecsElapsed()) / 1e6);
            EXPECT_EQ(book->Int("select count(*) from PremiumDeposit"), before + 1) << qPrintable(answers.said.join('\n'));
        }
        return least;
    }
};
BOTH_ENGINES(Deposits);

TEST_P(Deposits, SavedWithTheRegisterOpen)
{
    // The policy counts are lower bounds that SaveOne checks, so a leaner sample book cannot
    // quietly weaken the comparison.
    const double few = SaveOne(46, 150);
    Measure("a deposit saved with its register open, 20,000 policies against 200", SaveOne(4'700, 20'000), few, 3);
}
