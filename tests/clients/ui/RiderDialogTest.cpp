/*
 * Drives the plan option dialog through its keys and checks what it writes back into a PlanLine. A
 * test prepares the line, hands the keys to InNextWindow, and only then calls EditPlanOptions.
 * That order matters, since the call returns only when the dialog is closed. Quote supplies a
 * finished line, which a test then alters for its own case.
 */
#include "clients/policies/PolicyBook.h"
#include "lines/options/PlanOptions.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "support/Keys.h"

using namespace lines;

// The rider and option dialog of a quotation, by keys.
class RiderDialog : public PolicyBook {
protected:
    RiderDialog() { ApplyLook(*qApp); }

    static PlanLine Quote(int plan)
    {
        // 5'00'000 is 500,000, grouped the Indian way. Holder and proposer begin as the same
        // person, so a new proposer shows in the result.
        PlanLine line{{plans::TPolicyDetail{.PlanInternalNo = plan,
                                            .HolderInternalNo = client,
                                            .ProposerInternalNo = client,
                                            .DOC = {2012, 4, 1},
                                            .AsOnDate = {2012, 4, 1},
                                            .Term = 10,
                                            .PremiumPayingTerm = 10,
                                            .Mode = "Y",
                                            .SumAssured = 5'00'000,
                                            .Premium = 20'000},
                       {}}};
        line.IsQuoted = true;
        return line;
    }
    static void NextPage() { PressKey(Qt::Key_PageDown, Qt::ControlModifier); }

    ScreenWindows screens;
};
BOTH_ENGINES(RiderDialog);

TEST_P(RiderDialog, AFundAndPremiumsInAdvance)
{
    PlanLine line = Quote(806);
    line.People = {{"Ramesh Patil", client}, {"Sunita Patil", wife}};
    line.Funds = {{.FundInternalNo = 1, .AnnualReturn = 6}};
    InNextWindow([&] {
        // "sun" finds Sunita Patil, hence the proposer expected below is wife.
        EnterText("sun");
        KeepPicture(*TopWindow(), "options-general");
        PressButton(Qt::Key_O);
        EXPECT_EQ(answers.said, QStringList("Fund Name must be selected"));
        PressKey(Qt::Key_Space);    // the refusal has led there
        KeepPicture(*TopWindow(), "options-growth");
        NextPage();
        EnterText("");
        // Seven goes over the limit of six; the text saved below holds 6, not 7.
        EnterText("7");
        EXPECT_EQ(answers.said.last(), "Max Installment Allowed is 6");
        KeepPicture(*TopWindow(), "options-advance");
        PressButton(Qt::Key_O);
        // If OK was refused, the dialog is still open and the test would wait for ever. Escape
        // ends it, and the assertion below fails instead.
        if (QApplication::activeModalWidget()) PressKey(Qt::Key_Escape);
    });
    ASSERT_TRUE(EditPlanOptions(line, screens));
    EXPECT_EQ(line.ProposerInternalNo, wife);
    EXPECT_EQ(line.FundInternalNo, 1);
    EXPECT_EQ(line.AdvanceInstallment, "1,6,0,0,0,0,0,1,1,1");
}

// Without a sum assured no rider can be chosen yet.
TEST_P(RiderDialog, BeginsBelowAnEmptyList)
{
    PlanLine line = Quote(834);
    line.IsQuoted = false;
    line.SumAssured = 0;
    InNextWindow([&] {
        EnterText("option 2");
        PressButton(Qt::Key_O);
    });
    ASSERT_TRUE(EditPlanOptions(line, screens));
    EXPECT_EQ(line.SurvivalBenefitOption, 2);
}
