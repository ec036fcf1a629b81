#include "quotations/calculator/Calculator.h"
#include "reports/Paper.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "support/Answers.h"

using namespace reports;

// The reports of the sample book agree with plain queries and with each other.
class Agreement : public PaperTest {
protected:
    Money Sum(const QString& sql) { return db.Amount(sql, sql.contains(":from") ? year : Values()); }
    // What the reports take as they start.
    const QString own = " p.AgencyInternalNo in (select AgencyInternalNo from Agency where AgencyName <> 'Others') ",
                  usual = own + "and p.Mode not in ('S', 'E') ", living = usual + "and p.PolicyStatus not in ('M', 'C', 'S') ";
    static Values With(Values values, const Values& more) { return values.insert(values.end(), more.begin(), more.end()), values; }
};
BOTH_ENGINES(Agreement);

TEST_P(Agreement, AllOrdersHaveTheTotalOfAPlainQuery)
{
    const QString deposits = "from PremiumDeposit as d join InsuranceTransaction on TransactionInternalNo = d.PremiumDepositInternalNo "
                             "join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo where Date between :from and :to and" +
                             usual;
    const struct {
        Entity report;
        Values chosen;
        QString orders, column;
        QString sql{};    // Without a query the orders only agree with each other.
    } cases[] = {
        {PolicyRegister(), {}, "FCPAGNH", "Sum Assured", "select sum(SumAssured) from PolicyProposal as p where" + living},
        {PolicyRegister(),
         {},
         "FCPAGN",
         "Premium",
         "select sum(Premium * case Mode when 'H' then 2 when 'Q' then 4 when 'M' then 12 else 1 end) from PolicyProposal as p where" + living},
        {PolicyStatus(),
         {},
         "FNH",
         "Loan Taken",
         "select sum(Amount) from Loan as l join PolicyProposal as p on p.PolicyPropInternalNo = l.PolicyPropInternalNo where "
         "InterestPaymentInternalNo is null and" +
             living},
        {PolicyStatus(), {}, "FNH", "Surr. Value"},
        {PremiumDepositRegister(), year, "FHPM", "Net Amount",
         "select sum(PremiumAmount + LateFee + OtherAmount + coalesce(ServiceTax, 0)) " + deposits},
        {PremiumOutstanding(), year, "FHPA", "Due Amount"},
        {LoanReminder(), year, "FHPAD", "Total Pending"},
        {LoanInterestCalendar(),
         {},
         "FH",
         "Total",
         "select sum(d.Amount) from LoanInterestDue as d join Loan as l on l.LoanInternalNo = d.LoanInternalNo "
         "join PolicyProposal as p on p.PolicyPropInternalNo = l.PolicyPropInternalNo where YearOf(DueDate) = 2026 and" +
             living},
        {PremiumCalendar(), {}, "FH", "Total"},
        {SurvivalBenefitRegister(), nextYears, "FHD", "S.B. Amount"},
        {CommissionCalendar(), {}, "FDS", "Commission|Subs Year"},
        {CommissionOutstanding(), year, "MP", "Commission Receivable"},
        {GapCommission(), year, "FP", "Commi. Receivable"},
        {ShortCommission(), year, "", "Net Receivable",
         "select sum(ActualCommission - CommissionAmount) from CommissionDetail where DueDate between :from and :to"},
        {CommissionRegister(), {{"from", QDate(2000, 1, 1)}}, "", "Net Amount", "select sum(NetAmount) from Commission"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(qPrintable(c.report.name + ", " + c.column));
        const Money first = Total(Make(c.report, c.chosen), c.column);
        EXPECT_GT(first, 0);
        if (!c.sql.isEmpty()) {
            EXPECT_EQ(first, Sum(c.sql));
        }
        for (const QString order : c.orders)
            EXPECT_EQ(Total(Make(c.report, With(c.chosen, {{"order", order}})), c.column), first) << qPrintable(order);
    }
}

TEST_P(Agreement, SurrenderValuesInStatusFormAndLetter)
{
    const print::Report status = Make(PolicyStatus());
    const QStringList numbers = Printed(status.body[0], "Policy No"), values = Printed(status.body[0], "Surr. Value"),
                      loans = Printed(status.body[0], "Tot.Loan Available");
    int valued = 0;
    for (int i = 0; i < numbers.size(); i += 3) {
        SCOPED_TRACE(qPrintable(numbers[i]));
        EntityModule module(db, SurrenderValueLetter());
        module.FormRefresh();
        const Row form = module.Set().Current();
        form["record"] = db.Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", numbers[i]}});
        ASSERT_EQ(form.Text("surrender"), values[i]);
        if (values[i] == "n/a") continue;
        const print::Report letter = module.entity.report(form);
        EXPECT_EQ(After(letter.body, "Surrender Value :") + After(letter.body, "Total Loan Available :"), QStringList({values[i], loans[i]}));
        valued += values[i] != "0.00";
    }
    EXPECT_GT(valued, 10);
}

TEST_P(Agreement, SurrenderValuesInStatusAndCalculator)
{
    const print::Report status = Make(PolicyStatus());
    const QStringList numbers = Printed(status.body[0], "Policy No"), values = Printed(status.body[0], "Surr. Value");
    calculator::Calculator pages(db);
    pages.Refresh();
    EntityModule& page = pages.Module(pages.IndexOf("tsSurrenderValue"));
    int compared = 0;
    for (int i = 0; i < numbers.size(); ++i) {
        const int key = db.Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", numbers[i]}});
        if (!key || values[i] == "n/a") continue;
        pages.ShowPolicy(key);
        ++compared;
        const Row shown = page.Set().Current();
        EXPECT_NEAR(shown.Amount("SurrenderValue").ToDouble(), QString(values[i]).remove(',').toDouble(), 0.006)
            << qPrintable(numbers[i]) << " of plan " << shown.Int("PlanInternalNo");
    }
    EXPECT_GT(compared, 50);

    // Another sum is another contract, to which the stored premium doesn't belong.
    pages.ShowPolicy(db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 814 and PolicyStatus = 'R'"));
    const Row shown = page.Set().Current();
    const double stored = shown.Amount("SurrenderValue").ToDouble();
    shown["SumAssured"] = shown.Amount("SumAssured") * 10;
    EXPECT_NEAR(shown.Amount("SurrenderValue").ToDouble(), stored * 10, stored * 2);
}

TEST_P(Agreement, TheAccidentPremiumEarnsNoSurrenderValue)
{
    const auto values = [&] { return Printed(Make(PolicyStatus()).body[0], "Surr. Value"); };
    db.Run("update PolicyProposal set AccidentAmount = 0 where Mode = 'Y' and PlanInternalNo = 814");
    const QStringList without = values();
    db.Run("update PolicyProposal set AccidentAmount = SumAssured, Premium = Premium + SumAssured / 1000 where Mode = 'Y' and PlanInternalNo = 814");
    EXPECT_EQ(values(), without);
}

TEST_P(Agreement, AYearsPremiumsInCalendarAndDueList)
{
    // Nothing of the year after next is paid yet. The list shows premiums without tax.
    db.Run("update Client set IsServiceTaxApplicable = 0");
    const Values chosen{{"statuses", "I"}};
    const print::Report dues = Make(PremiumDue(), With(chosen, {{"order", "D"}, {"from", QDate(2028, 1, 1)}, {"to", QDate(2028, 12, 31)}}));
    const print::Report calendar = Make(PremiumCalendar(), With(chosen, {{"year", 2028}, {"type", "D"}}));
    QStringList listed = Printed(dues.body[0], "Policy No"), planned = Printed(calendar.body[0], "Policy No");
    listed.sort();
    planned.sort();
    EXPECT_EQ(listed, planned);
    EXPECT_EQ(Total(Make(PremiumCalendar(), With(chosen, {{"year", 2028}})), "Total"),
              Sum("select sum(PremiumAmount) from PremiumDue as d join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                  "where YearOf(DueDate) = 2028 and PolicyStatus = 'I' and" +
                  usual));
}

TEST_P(Agreement, LongReportsCanBeCancelled)
{
    Answers user;
    user.cancelAt = 0;
    for (const Entity& report : {PolicyStatus(), PolicyDataSheet(), PremiumCalendar(), CommissionCalendar(), GapCommission()})
        EXPECT_THROW(Make(report), Abort) << qPrintable(report.name);
}
