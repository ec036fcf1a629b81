#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/look/Look.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include <QLineEdit>

// An agent clicks into a field of a stored record, types a wrong value and then the right one again. The record is as it was stored.

class SlipsOnTheScreen : public sample::SampleTest {};
BOTH_ENGINES(SlipsOnTheScreen);

TEST_P(SlipsOnTheScreen, ChangeNothing)
{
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
    db.Run("update PremiumDeposit set PaidWhenDue = 1 where PremiumDepositInternalNo = (select max(PremiumDepositInternalNo) from PremiumDeposit "
           "where DepositType = 'P' and BounceDate is null)");
    ApplyLook(*qApp);
    ScreenWindows screens;
    AddMainScreens(screens);
    for (const auto& [name, keys, field, wrong] : slips) {
        const QVariant key = db.Value(keys + " order by 1 limit 1");
        const QString what = name + ' ' + key.toString() + ", " + field;
        ASSERT_FALSE(key.isNull()) << qPrintable(what);
        Answers answers;
        EntityDialog dialog(screens, *screens.Find(name));
        dialog.FormShowRecord(key);
        ShowOnTop(dialog);
        auto* box = dialog.findChild<QLineEdit*>(field);
        const QString right = box->text();
        const auto type = [&](const QString& text) {
            QTest::mouseClick(box, Qt::LeftButton);
            box->selectAll();
            EnterText(text);
            KeepPicture(dialog, what + ' ' + text);
        };
        type(wrong.startsWith("select") ? db.Value(wrong).toString() : wrong);
        EXPECT_TRUE(dialog.Module().Changed()) << qPrintable(what) << ": nothing wrong was taken";
        type(right);
        EXPECT_FALSE(dialog.Module().Changed()) << qPrintable(what);
        EXPECT_EQ(box->text(), right);
    }
}
