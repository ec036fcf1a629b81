/*
 * Drives real dialogs by mouse and keyboard and checks that a wrong entry leaves no trace once it
 * is put right. The first test goes through a table of stored records, types a wrong value and
 * then the text the field showed before, and asks the dialog's module whether anything counts as
 * changed. The second stores a wrong birth date, starts a quotation line that the plan refuses for
 * it, corrects the date in the window of the member and then finishes and saves the same line. The
 * recorded answers are emptied between steps, so each check sees just what was said since the
 * last.
 */
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include <QLineEdit>

// An agent clicks into a field of a stored record, types a wrong value and then the right one again. The record is as it was stored.

class SlipsOnTheScreen : public sample::SampleTest {};
BOTH_ENGINES(SlipsOnTheScreen);

TEST_P(SlipsOnTheScreen, ChangeNothing)
{
    // This ends in an open "where", so each row below adds its own condition. The conditions rely
    // on the aliases p and i that are set here.
    const QString policies = "select p.PolicyPropInternalNo from PolicyProposal p join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo where ",
                  withRiders = "exists (select 1 from PolicyProposalRider r where r.PolicyPropInternalNo = p.PolicyPropInternalNo)";
    const struct {
        QString dialog, keys, field, wrong;    // A query gives the wrong value where that is a name.
    } slips[] = {
        {"OtherPolicy", "select OtherPolicyInternalNo from OtherPolicy where CompanyShortName = 'PST'", "CompanyShortName", "General Insurance"},
        {"PremiumDeposit", "select PremiumDepositInternalNo from PremiumDeposit where NoOfInstallment > 1", "PolicyPropInternalNo",
         "select min(PolicyNo) from PolicyProposal where PolicyNo <> ''"},
        {"Policy", policies + "PlanNo = '904'", "HolderInternalNo",
         "select max(Name) from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo"},
        {"Policy", policies + "PlanNo = '814' and " + withRiders, "PlanInternalNo", "14"},
        {"Policy", policies + "Mode = 'Y' and " + withRiders, "Mode", "Hly"},
        {"Policy", policies + "Mode = 'Y' and exists (select 1 from PremiumDeposit d where d.PolicyPropInternalNo = p.PolicyPropInternalNo)", "Mode",
         "SSS"},
        {"PremiumDeposit", "select PremiumDepositInternalNo from PremiumDeposit where PaidWhenDue = 1", "Date", "01/12/2026"},
    };
    // The last row of the table looks for a deposit with PaidWhenDue = 1, so one is marked here,
    // before any key is looked up.
    db.Run("update PremiumDeposit set PaidWhenDue = 1 where PremiumDepositInternalNo = (select max(PremiumDepositInternalNo) from PremiumDeposit "
           "where DepositType = 'P' and BounceDate is null)");
    ApplyLook(*qApp);
    ScreenWindows screens;
    AddMainScreens(screens);
    for (const auto& [name, keys, field, wrong] : slips) {
        // The lowest key is taken, so the same data gives the same record in each run. The queries
        // in the table must therefore not bring an order or limit of their own.
        const QVariant key = db.Value(keys + " order by 1 limit 1");
        const QString what = name + ' ' + key.toString() + ", " + field;
        // A query that finds nothing would leave the row untested, so the test stops here and
        // names the row.
        ASSERT_FALSE(key.isNull()) << qPrintable(what);
        Answers answers;
        EntityDialog dialog(screens, *screens.Find(name));
        dialog.FormShowRecord(key);
        ShowOnTop(dialog);
        auto* box = dialog.findChild<QLineEdit*>(field);
        // The text is kept as the field shows it, not as the column stores it, because it is typed
        // back in the same form and compared with the field at the end.
        const QString right = box->text();
        // The click brings the focus as an agent would, and selecting all makes the new text
        // replace the old one instead of being added to it.
        const auto type = [&](const QString& text) {
            QTest::mouseClick(box, Qt::LeftButton);
            box->selectAll();
            EnterText(text);
            KeepPicture(dialog, what + ' ' + text);
        };
        // A wrong value that begins with "select" is run as a query and its result typed. Any
        // other is typed as it stands, such as "Hly" for Mode.
        type(wrong.startsWith("select") ? db.Value(wrong).toString() : wrong);
        // Without this check a field that ignored the wrong value would pass, since the record
        // would be unchanged all along.
        EXPECT_TRUE(dialog.Module().Changed()) << qPrintable(what) << ": nothing wrong was taken";
        type(right);
        EXPECT_FALSE(dialog.Module().Changed()) << qPrintable(what);
        EXPECT_EQ(box->text(), right);
    }
}

// It shows where a plan refuses the age, and there the line can't be finished.
TEST_P(SlipsOnTheScreen, AWrongBirthDateIsPutRightFromTheUnfinishedLineInWhichItShows)
{
    ApplyLook(*qApp);
    ScreenWindows screens;
    AddMainScreens(screens);
    const QString client = "select min(m.MemberInternalNo) from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo where m.BirthDate ";
    // The two ranges of birth dates don't overlap, so the life assured and the proposer are two
    // different people.
    const int life = db.Int(client + "between '1985-01-01' and '1995-01-01'"), proposer = db.Int(client + "between '1960-01-01' and '1980-01-01'");
    const QDate right = db.Value("select BirthDate from Member where MemberInternalNo = :life", {{"life", life}}).toDate();
    // Runs inside the window of the member once that has opened. ASSERT_TRUE leaves just this
    // lambda, so the test itself goes on after a failure here.
    const auto putRight = [&] {
        auto* born = TopWindow()->findChild<QLineEdit*>("BirthDate");
        ASSERT_TRUE(born) << qPrintable(TopWindow()->windowTitle());
        born->setFocus(Qt::TabFocusReason);
        born->selectAll();
        EnterText(right.toString("dd/MM/yyyy"));
        PressButton(Qt::Key_A);
        PressKey(Qt::Key_Escape);
    };
    // The member's window is reached in two ways, by the link beside the field and by the menu
    // behind the G button.
    for (const bool byLink : {true, false}) {
        SCOPED_TRACE(byLink);
        // The date is made wrong in each round, since the round before has put it right. It makes
        // him 13 on the day of the test, too young for the plan typed below.
        db.Run("update Member set BirthDate = :born where MemberInternalNo = :life", {{"born", day.addYears(-13)}, {"life", life}});
        db.Tell({"Member.BirthDate"}, {{"Member", {life}}});
        Answers answers;
        EntityDialog dialog(screens, *screens.Find("Quotation"));
        dialog.FormRefresh();
        ShowOnTop(dialog);
        const Row quotation = dialog.Module().Set().Current();
        quotation["HolderInternalNo"] = life;
        quotation["ProposerInternalNo"] = proposer;
        auto& cells = *dialog.findChild<GridCells*>();
        cells.setFocus(Qt::TabFocusReason);
        EnterText("848");
        // Exchanging the list for an empty one reads the message and clears it, so the later check
        // for silence isn't met by this one.
        EXPECT_EQ(std::exchange(answers.said, {}), QStringList("The plan is not applicable for holders of this age "));
        const Row line = dialog.Module().Set("QuotationDetail").Current();
        cells.OpenCell(line, "SumAssured");
        TypeText("2600000");
        // This must be set up before the click or the key below, as it is to act in the window
        // that they open.
        InNextWindow(putRight);
        if (byLink) {
            for (auto* link : dialog.findChildren<LinkLabel*>())
                if (link->text() == "Life Assured :") QTest::mouseClick(link, Qt::LeftButton);
        } else {
            InNextMenu([](QMenu& menu) {
                menu.close();
                for (QAction* entry : menu.findChildren<QAction*>())
                    if (entry->data() == "Member") entry->trigger();
            });
            PressButton(Qt::Key_G);
        }
        EXPECT_EQ(answers.said, QStringList());
        ShowOnTop(dialog);
        PressButton(Qt::Key_A);
        EXPECT_EQ(std::exchange(answers.said, {}), QStringList("Term must have a value")) << "nothing unfinished is saved";
        EXPECT_EQ(Focused(), "Term");
        EnterText("20");
        answers.yes = false;
        PressButton(Qt::Key_A);
        EXPECT_TRUE(answers.said.value(0).startsWith("Presentation saved as No.")) << qPrintable(answers.said.join('|'));
        // The sum was typed while the birth date was still wrong. The newest stored line must hold
        // it, which shows that the correction didn't reset the line.
        EXPECT_EQ(db.Int("select SumAssured from QuotationDetail order by QuotationDetailInternalNo desc limit 1"), 26'00'000);
    }
}
