/*
 * Makes reports from the test database, reads their printed tables back and compares the figures
 * with sums from hand-written SQL, with other reports, letters and calculator pages, or with the
 * same report in another order. Agreement supplies Sum for the queries, InAllLists for reports of
 * many lists and With for combining choices. The SQL fragments own, usual and living each extend
 * the one before and are pasted into larger queries, so those need a table alias p. Several tests
 * change the database before making reports, so the order of update and Make matters there.
 */
#include "core/Amounts.h"
#include "quotations/calculator/Calculator.h"
#include "reports/Paper.h"
#include "reports/commission/Reports.h"
#include "reports/policies/Reports.h"
#include "reports/premiums/Reports.h"
#include "reports/sales/AgencyYears.h"
#include "reports/sales/Reports.h"
#include "reports/sales/TargetFigures.h"
#include "support/Answers.h"
#include "support/Refusal.h"

using namespace reports;

// The reports of the sample book agree with plain queries and with each other.
class Agreement : public PaperTest {
protected:
    // The year is bound only when the query mentions :from, so a query without dates runs with no
    // values at all. A case that compares a dated query with a report must therefore choose year
    // for the report too; with quarter the two sides would cover different periods.
    Money Sum(const QString& sql) { return db.Amount(sql, sql.contains(":from") ? year : Values()); }
    // What the reports take as they start.
    const QString own = " p.AgencyInternalNo in (select AgencyInternalNo from Agency where AgencyName <> 'Others') ",
                  usual = own + "and p.Mode not in ('S', 'E') ", living = usual + "and p.PolicyStatus not in ('M', 'C', 'S') ";
    // The sum of a column in all lists of a report, such as those of letters.
    static Money InAllLists(const print::Report& report, const QString& caption)
    {
        // Each list is searched for the caption on its own, so the column may stand at a different
        // place from one list to the next. A caption that isn't found gives an index one past the
        // last column, and at() then throws for a row with no more cells than columns, instead of
        // adding a wrong figure.
        Money sum;
        for (const print::Block& block : report.body) {
            const print::Sheet& list = ListIn(block);
            const auto column = std::ranges::find(list.columns, caption, &print::Sheet::Column::caption) - list.columns.begin();
            for (const auto& row : list.rows) sum += row.at(size_t(column)).value.value<Money>();
        }
        return sum;
    }
    // The first argument is taken by value, so shared sets such as year or a case's chosen stay as
    // they were. The additions go to the end, and nothing already there is replaced.
    static Values With(Values values, const Values& more) { return values.insert(values.end(), more.begin(), more.end()), values; }
};
BOTH_ENGINES(Agreement);

// Works through a table of cases. The report is first made with the chosen values alone and its
// total compared with the query, if there is one; then it is made again for each letter in orders,
// and the total must not move. A case with an empty orders checks the query only.
TEST_P(Agreement, AllOrdersHaveTheTotalOfAPlainQuery)
{
    // A deposit has its date in the InsuranceTransaction row with the same number, hence the join.
    // The text ends with the conditions of usual, so a user can go on with a further "and", as the
    // deposit register does to drop bounced ones.
    const QString deposits = "from PremiumDeposit as d join InsuranceTransaction on TransactionInternalNo = d.PremiumDepositInternalNo "
                             "join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo where Date between :from and :to and" +
                             usual;
    // What the tariff gives on premiums d that no bill has paid yet.
    const auto unbilled = [](const QString& premiums, const QString& policyYear) {
        // The left join with "x.DueDate is null" keeps just the premiums for which no commission
        // detail has the same policy and due date. The text ends in "and", so the caller must add
        // a condition. The policy year is passed in because the two reports count it differently:
        // the gap report's expression puts a premium due 30 months after the start in year 2 and
        // one due after 40 months in year 4, never in year 3.
        return "select sum(d.PremiumAmount * r.Percentage * 0.01) from (" + premiums + R"() as d
            join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo
            join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
            join CommissionRate as r on r.PlanInternalNo = p.PlanInternalNo and r.Mode = p.Mode
                and p.PremiumPayiTerm between r.FromTerm and r.ToTerm and )" +
               policyYear + R"( between r.FromPolicyYear and r.ToPolicyYear
            left join CommissionDetail as x on x.PolicyPropInternalNo = d.PolicyPropInternalNo and x.DueDate = d.DueDate
            where x.DueDate is null and d.Date between :from and :to and)";
    };
    // Both this and paid feed unbilled, which reads the columns PolicyPropInternalNo, DueDate,
    // PremiumAmount and Date, so the halves of each union must list them in this order. The inner
    // join drops premiums that have no deposit. In paid, the policy's own premium is added only
    // when PremiumDue has no row for the starting date, or it would count twice.
    const QString deposited = R"(select PolicyPropInternalNo, DueDate, PremiumAmount, Date from PremiumDue
        join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo
        union all select PolicyPropInternalNo, BackDating, Premium, DepositDate from Proposal where PolicyPropInternalNo is not null)";
    // The first premium is paid with the proposal.
    const QString paid = R"(select PolicyPropInternalNo, DueDate, PremiumAmount, DueDate as Date from PremiumDue where AdjustAmount >= PremiumAmount
        union all select PolicyPropInternalNo, Date, Premium, Date from PolicyProposal join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo
        where PolicyPropInternalNo not in (select PolicyPropInternalNo from PremiumDue as y where y.DueDate = Date))";
    // Only a changed mode keeps a policy that was converted, or has no premium to come, among those with gaps.
    const QString hasGaps = R"( and (p.PolicyPropInternalNo in (select PolicyPropInternalNo from Conversion where Mode is not null)
        or p.PolicyPropInternalNo in (select PolicyPropInternalNo from PremiumDue where PremiumAmount > AdjustAmount)
            and p.PolicyPropInternalNo not in (select PolicyPropInternalNo from ConversionHistory)))";
    // Going back three months turns the year from April to March into a calendar year: 1 April
    // 2026 becomes 1 January 2026 and 31 March 2027 becomes 31 December 2026, while 1 April 2027
    // falls into 2027. Whatever this is appended to needs an alias t with a Date, which is why the
    // union of deposits and proposals is called t as well.
    const QString thisYear = " where YearOf(AddMonths(t.Date, -3)) = 2026 and" + own;
    // Only own applies here, not usual or living, so policies of modes S and E and those with
    // status M, C or S count towards the year in which they were written.
    const QString written = "from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo" + thisYear;
    // Brings a premium to a yearly amount by its mode: 500 with mode M counts as 6,000, with Q as
    // 2,000 and with H as 1,000. Other modes count once.
    const QString yearly = "Premium * case Mode when 'H' then 2 when 'Q' then 4 when 'M' then 12 else 1 end";
    const struct {
        Entity report;
        Values chosen;
        // Each character of orders is one value for the report's "order" choice, and column is the
        // caption whose total is compared.
        QString orders, column;
        QString sql{};    // Without a query the orders only agree with each other.
    } cases[] = {
        {PolicyRegister(), {}, "FCPAGNH", "Sum Assured", "select sum(SumAssured) from PolicyProposal as p where" + living},
        {PolicyRegister(), {}, "FPAGN", "Premium", "select sum(" + yearly + ") from PolicyProposal as p where" + living},
        {PolicyRegister(), {{"order", "C"}}, "", "Premium p.a.", "select sum(" + yearly + ") from PolicyProposal as p where" + living},
        {PolicyRegister(), {{"order", "C"}}, "", "Premium", "select sum(Premium) from PolicyProposal as p where" + living},
        {PolicyStatus(),
         {},
         "FNH",
         "Loan Taken",
         "select sum(Amount) from Loan as l join PolicyProposal as p on p.PolicyPropInternalNo = l.PolicyPropInternalNo where "
         "InterestPaymentInternalNo is null and" +
             living},
        {PolicyStatus(), {}, "FNH", "Surr. Value"},
        {PremiumDepositRegister(), year, "FHPM", "Net Amount",
         "select sum(PremiumAmount + LateFee + OtherAmount + coalesce(ServiceTax, 0) + coalesce(LateFeeServiceTax, 0)) " + deposits +
             "and BounceDate is null"},
        {PremiumDue(), quarter, "FHPAD", "Due Amount"},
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
        {CommissionOutstanding(), year, "MP", "Commission Receivable", unbilled(deposited, "MonthsBetween(t.Date, d.DueDate) / 12 + 1") + usual},
        {GapCommission(), year, "FP", "Commi. Receivable",
         unbilled(paid, "case when MonthsBetween(t.Date, d.DueDate) < 12 then 1 when MonthsBetween(t.Date, d.DueDate) < 36 then 2 else 4 end") +
             living + hasGaps},
        {CommissionBill(),
         {{"month", "SEP"}},
         "",
         "Comm Recieved",
         "select sum(d.CommissionAmount) from CommissionDetail as d join Commission as m on m.CommissionInternalNo = d.CommissionInternalNo "
         "where Month = 'SEP' and Year = 2026"},
        {ShortCommission(), year, "", "Net Receivable",
         "select sum(ActualCommission - CommissionAmount) from CommissionDetail where DueDate between :from and :to"},
        {CommissionRegister(), {{"from", QDate(2000, 1, 1)}}, "", "Net Amount", "select sum(NetAmount) from Commission"},
        {AgencyPerformance(), {}, "MY", "01/04/2026-31/03/2027|SA", "select sum(p.SumAssured) " + written},
        {AgencyPerformance(), {}, "MY", "01/04/2026-31/03/2027|FPI", "select sum(p.Premium) " + written},
        {TargetVsCompleted(), {}, "12345", "Sum Assured|Completed", "select sum(p.SumAssured) " + written},
        {TargetVsCompleted(),
         {},
         "12345",
         "Premium|Completed",
         R"(select sum(t.PremiumAmount) from (select PolicyPropInternalNo, PremiumAmount, Date from PremiumDeposit
                join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo where BounceDate is null
                union all select PolicyPropInternalNo, Premium, DepositDate from Proposal) as t
            join PolicyProposal as p on p.PolicyPropInternalNo = t.PolicyPropInternalNo)" +
             thisYear},
        {ProposalRegister(), {}, "FHDAG", "Sum Assured", "select sum(SumAssured) from Proposal as p where" + usual},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(qPrintable(c.report.name + ", " + c.column));
        const Money first = Total(Make(c.report, c.chosen), c.column);
        // Two empty results would agree as well, so a total of zero fails here before the
        // comparisons can pass for nothing.
        EXPECT_GT(first, 0);
        if (!c.sql.isEmpty()) {
            EXPECT_EQ(first, Sum(c.sql));
        }
        // The loop takes the string character by character, so an empty one means no further
        // reports.
        for (const QString order : c.orders)
            EXPECT_EQ(Total(Make(c.report, With(c.chosen, {{"order", order}})), c.column), first) << qPrintable(order);
    }
}

// Those without an address, a branch, a sub-agent or a proposer.
TEST_P(Agreement, NobodyIsLeftOutForWhatHisRecordLacks)
{
    // There is no query here: the reports are measured against themselves, before and after the
    // records lose their details.
    const struct {
        Entity report;
        Values chosen;
        QString orders, column;
    } lists[] = {{PolicyRegister(), {}, "FCPAGNH", "Sum Assured"},
                 {PolicyStatus(), {}, "FNH", "Loan Taken"},
                 {PremiumDepositRegister(), year, "FHPM", "Net Amount"},
                 {PremiumDue(), quarter, "FHPAD", "Due Amount"},
                 {LoanReminder(), year, "FHPAD", "Total Pending"},
                 {PremiumCalendar(), {}, "FH", "Total"},
                 {SurvivalBenefitRegister(), nextYears, "FHD", "S.B. Amount"},
                 {CommissionCalendar(), {}, "FDS", "Commission|Subs Year"},
                 {CommissionOutstanding(), year, "MP", "Commission Receivable"},
                 {TargetVsCompleted(), {}, "12345", "Premium|Completed"},
                 {ProposalRegister(), {}, "FHDAG", "Sum Assured"}};
    // Puts name, order and total of every combination into one text, so a single comparison covers
    // them all and a difference shows which report and order it belongs to.
    const auto totals = [&] {
        QStringList all;
        for (const auto& list : lists)
            for (const QString order : list.orders)
                all << list.report.name + ' ' + order + ' ' + Total(Make(list.report, With(list.chosen, {{"order", order}})), list.column).ToText();
        return all.join('\n');
    };
    const QString before = totals();
    // The closing throw makes the transaction end with an exception instead of normally, and the
    // test demands that Abort comes out. The comparison inside has to be an EXPECT: an ASSERT
    // would return from the lambda on failure and never reach the throw.
    EXPECT_THROW(db.Transaction([&] {
        // Only addresses with even numbers are emptied, so the reports meet complete and
        // incomplete ones side by side. The updates below hit every policy and agency. AgencyName
        // stays, since own selects by it.
        db.Run("update Address set Add1 = null, City = null, District = null, State = null, Zip = null where AddressInternalNo % 2 = 0");
        db.Run("update PolicyProposal set BranchInternalNo = null, SubAgencyInternalNo = null, ProposerInternalNo = null, Nominee = null");
        db.Run("update Agency set BranchInternalNo = null, AddressInternalNo = null");
        EXPECT_EQ(totals(), before);
        throw Abort{};
    }),
                 Abort);
}

// Takes every agency and every year that spAgencyPerformance returns for it, and asks
// TargetFigures for the same year by criterion code. Each of the four codes must give the sum held
// in its matching field.
TEST_P(Agreement, TheCriteriaOfTargetsHaveWhatTheYearTells)
{
    for (QSqlQuery agencies = db.Run("select AgencyInternalNo from Agency"); agencies.next();)
        for (const AgencyYear& told : spAgencyPerformance(db, agencies.value(0).toInt(), true)) {
            TargetFigures figures(agencies.value(0).toInt());
            // The first four characters of YearNo are the year in which the period starts, so 2026
            // gives 1 April 2026 to 31 March 2027.
            const int first = told.YearNo.left(4).toInt();
            const TargetPeriod period{{first, 4, 1}, {first + 1, 3, 31}};
            for (const auto& [code, sum] : {std::pair("TPR", told.TotalPremium), {"FPI", told.FPI}, {"FYR", told.SumComm1}, {"RCR", told.SumComm2}})
                EXPECT_EQ(figures.GetAchievement(code, period), sum) << code << ' ' << first;
        }
}

// Each commission is rounded, and a policy year has 365 days. The fund of the reduced policy of plan 802 was paid out, and nobody revives one that
// has been unpaid for six years.
TEST_P(Agreement, TheCommissionCalendarHasWhatTheRatesGive)
{
    // Fetches premium and rate row by row, since the rounding has to be done on each commission. A
    // premium due 1,100 days after the start has 3 full years behind it, which is over 2, so it
    // counts as a subsequent year and needs a rate that covers year 4. The coalesce keeps policies
    // without a LastUnPaidPremium, which a bare comparison with null would drop.
    QSqlQuery due = db.Run(R"(select d.PremiumAmount, r.Percentage from PremiumDue as d
        join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join CommissionRate as r on r.PlanInternalNo = p.PlanInternalNo and r.Mode = p.Mode and p.PremiumPayiTerm between r.FromTerm and r.ToTerm
            and DaysBetween(t.Date, d.DueDate) / 365 + 1 between r.FromPolicyYear and r.ToPolicyYear
        where d.DueDate between :from and :to and DaysBetween(t.Date, d.DueDate) / 365 > 2 and p.PolicyStatus <> 'E'
            and not (p.PolicyStatus = 'R' and p.PlanInternalNo = 802) and coalesce(p.LastUnPaidPremium > :sixYearsAgo, true) and)" +
                               living,
                           {{"from", QDate(2026, 4, 1)}, {"to", QDate(2027, 3, 31)}, {"sixYearsAgo", day.addYears(-6)}});
    const auto amount = [&](int column) { return Normal(Type::Money, due.value(column)).value<Money>(); };
    // Rounding comes before adding. Adding first and rounding the sum could differ from the report
    // by small amounts.
    Money expected;
    while (due.next()) expected += RoundAmount(Percent(amount(0), amount(1)));
    EXPECT_EQ(Total(Make(CommissionCalendar()), "Commission|Subs Year"), expected);
}

TEST_P(Agreement, ActivitiesByWeekAndByDay)
{
    // The points are spread over several columns whose captions end in "|Point", so all of them
    // are added over all rows. The cell's index is also used for the list's columns, so a row must
    // not have more cells than there are columns.
    const auto points = [&](const char* order) {
        const print::Report report = Make(ActivitiesSummary(), {{"order", order}});
        const print::Sheet& list = ListIn(report.body.at(0));
        int all = 0;
        for (const auto& row : list.rows)
            for (size_t c = 0; c < row.size(); ++c)
                if (list.columns[c].caption.endsWith("|Point")) all += row[c].value.toInt();
        return all;
    };
    // Point belongs to the task type, so the join counts it once for each completed detail. The
    // report gets no dates here, and the query holds it to December 2026.
    EXPECT_EQ(points("W"),
              db.Int(R"(select sum(Point) from DailyTaskCompletedDetail as d join TaskType as y on y.TaskTypeInternalNo = d.TaskTypeInternalNo
        join DailyTaskCompleted as c on c.DailyTaskCompletedInternalNo = d.DailyTaskCompletedInternalNo where YearOf(Date) = 2026 and MonthOf(Date) = 12)"));
    EXPECT_EQ(points("D"), points("W"));
}

TEST_P(Agreement, WhatIsOutstandingIsUnpaidAndPastItsGrace)
{
    const print::Report report = Make(PremiumOutstanding(), year);
    // Due Amount includes the late fee and the tax on both premium and fee. These are taken off
    // because the query knows only the bare premiums.
    const Money premiums = Total(report, "Due Amount") - Total(report, "Late Fee") - Total(report, "G.S.T.|Prem.") - Total(report, "G.S.T.|L.Fee");
    EXPECT_GT(premiums, 0);
    // FUP is a policy's earliest premium not fully paid, and all premiums from there up to :to
    // count once its grace is over. Mode M has 15 days; the others need both 30 days and a full
    // month. From 1 March to 31 March is 30 days, but the month ends on 1 April, so that policy
    // isn't outstanding yet. From 1 February to 1 March the month is over, but in a common year
    // only 28 days are.
    EXPECT_EQ(premiums,
              Sum("select sum(d.PremiumAmount) from PremiumDue as d join PolicyProposal as p on p.PolicyPropInternalNo = d.PolicyPropInternalNo "
                  "join (select PolicyPropInternalNo, min(DueDate) as FUP from PremiumDue where PremiumAmount > AdjustAmount "
                  "group by PolicyPropInternalNo) as u on u.PolicyPropInternalNo = d.PolicyPropInternalNo "
                  "where FUP >= :from and DueDate between FUP and :to and DaysBetween(FUP, :to) >= case Mode when 'M' then 15 else 30 end "
                  "and (Mode = 'M' or AddMonths(FUP, 1) <= :to) and PolicyStatus not in ('M', 'C', 'S') and" +
                  usual));
}

TEST_P(Agreement, LettersAskForWhatTheListsShow)
{
    const auto in = [](const char* order) { return Values{{"order", order}}; };
    // The letters spread their amounts over many lists, so InAllLists adds them up, while the
    // register beside them has one total. The register is made without an order, as the same sum
    // has to come out for F and for H.
    for (const char* order : {"F", "H"}) {
        EXPECT_EQ(InAllLists(Make(MaturityIntimation(), With(in(order), nextYears)), "Maturity Amount"),
                  Total(Make(MaturityRegister(), nextYears), "Amount Receivable"));
        EXPECT_EQ(InAllLists(Make(SurvivalBenefitIntimation(), With(in(order), nextYears)), "S.B. Amount"),
                  Total(Make(SurvivalBenefitRegister(), nextYears), "S.B. Amount"));
        // The caption to look for depends on both choices: "Total Due" for order F without two,
        // "Due Amount" in the other three combinations.
        for (const bool two : {false, true})
            EXPECT_EQ(InAllLists(Make(PremiumReminder(), With(With(in(order), quarter), {{"two", two}})),
                                 *order == 'F' && !two ? "Total Due" : "Due Amount"),
                      Total(Make(PremiumDue(), quarter), "Due Amount"))
                << order << two;
    }
}

TEST_P(Agreement, ALapsedPolicyOwesTheSameInListAndRevival)
{
    const print::Report list = Make(PremiumOutstanding(), {{"from", day.addYears(-4)}, {"order", "P"}});
    // The two lists run in parallel: entry i of both comes from the same row, and the loop relies
    // on that.
    const QStringList numbers = Printed(list.body[0], "Policy No"), amounts = Printed(list.body[0], "Due Amount");
    int compared = 0;
    for (int i = 0; i < numbers.size(); ++i) {
        // A number with no policy of status L gives 0 and is passed over, as there is no revival
        // letter to compare. Where several records share the number, the latest one is taken.
        const int lapsed =
            db.Int("select max(PolicyPropInternalNo) from PolicyProposal where PolicyNo = :no and PolicyStatus = 'L'", {{"no", numbers[i]}});
        if (!lapsed) continue;
        const print::Report letter = Make(PolicyRevival(), {{"record", lapsed}});
        // The letter prints decimals that the list leaves out, so "1,250.00" has to become "1,250"
        // before the texts can match.
        EXPECT_EQ(QString(After(letter.body, "Total Amount For Revival:").join(' ')).remove(".00"), amounts[i]) << qPrintable(numbers[i]);
        ++compared;
    }
    // The loop may skip any row, so at least four real comparisons are required for the test to
    // mean something.
    EXPECT_GT(compared, 3);
}

TEST_P(Agreement, SurrenderValuesInStatusFormAndLetter)
{
    const print::Report status = Make(PolicyStatus());
    const QStringList numbers = Printed(status.body[0], "Policy No"), values = Printed(status.body[0], "Surr. Value"),
                      loans = Printed(status.body[0], "Tot.Loan Available");
    int valued = 0;
    // Only every third policy is tried, as each takes a form and a letter of its own.
    for (int i = 0; i < numbers.size(); i += 3) {
        SCOPED_TRACE(qPrintable(numbers[i]));
        // A new module for each policy keeps entries of the previous one out of the form.
        // FormRefresh has to come before Current, and the surrender value is read only after the
        // record has been set, since it follows from that choice.
        EntityModule module(db, SurrenderValueLetter());
        module.FormRefresh();
        const Row form = module.Set().Current();
        form["record"] = db.Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", numbers[i]}});
        // An ASSERT, because a letter made from a form with a wrong value would tell nothing more.
        ASSERT_EQ(form.Text("surrender"), values[i]);
        if (values[i] == "n/a") continue;
        print::Report letter;
        // The letter may be refused. A matured policy is an accepted reason and is skipped; any
        // other refusal text stops the test.
        const QString refusal = RefusalOf([&] { letter = module.entity.report(form); });
        if (refusal == "This Policy is Matured") continue;
        ASSERT_EQ(refusal, "");
        EXPECT_EQ(After(letter.body, "Surrender Value :") + After(letter.body, "Total Loan Available :"), QStringList({values[i], loans[i]}));
        // Adds one for each value other than zero, so that the count at the end can't be reached
        // with policies that are worth nothing.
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
    // The page is looked up once and stays the same module; ShowPolicy changes what it holds, so
    // its current row is fetched anew after each call.
    EntityModule& page = pages.Module(pages.IndexOf("tsSurrenderValue"));
    int compared = 0;
    for (int i = 0; i < numbers.size(); ++i) {
        const int key = db.Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :no", {{"no", numbers[i]}});
        if (!key || values[i] == "n/a") continue;
        pages.ShowPolicy(key);
        ++compared;
        const Row shown = page.Set().Current();
        // The status prints two decimals and thousands separators, the page gives an amount.
        // "12,345.50" is read as 12345.5, and 12345.504 still passes while 12345.51 fails.
        EXPECT_NEAR(shown.Amount("SurrenderValue").ToDouble(), QString(values[i]).remove(',').toDouble(), 0.006)
            << qPrintable(numbers[i]) << " of plan " << shown.Int("PlanInternalNo");
    }
    EXPECT_GT(compared, 50);

    // Another sum is another contract, to which the stored premium doesn't belong.
    pages.ShowPolicy(db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 814 and PolicyStatus = 'R'"));
    const Row shown = page.Set().Current();
    // Has to be read before the sum changes, because the same row shows the new value afterwards.
    const double stored = shown.Amount("SurrenderValue").ToDouble();
    shown["SumAssured"] = shown.Amount("SumAssured") * 10;
    // The tolerance is wide on purpose: with 1,000 stored, anything from 8,000 to 12,000 passes,
    // but a value that didn't follow the larger sum fails.
    EXPECT_NEAR(shown.Amount("SurrenderValue").ToDouble(), stored * 10, stored * 2);
}

TEST_P(Agreement, TheAccidentPremiumEarnsNoSurrenderValue)
{
    const auto values = [&] { return Printed(Make(PolicyStatus()).body[0], "Surr. Value"); };
    // The starting point is a policy without accident cover. The later update adds the full cover
    // and raises the premium by one per thousand, so a sum of 500,000 pays 500 more. If that part
    // of the premium were counted, the values would rise.
    db.Run("update PolicyProposal set AccidentAmount = 0 where Mode = 'Y' and PlanInternalNo = 814");
    const QStringList without = values();
    db.Run("update PolicyProposal set AccidentAmount = SumAssured, Premium = Premium + SumAssured / 1000 where Mode = 'Y' and PlanInternalNo = 814");
    EXPECT_EQ(values(), without);
}

TEST_P(Agreement, APolicyIsWorthTheSameWhereOnlyTheHoldersAgeIsKnown)
{
    const QString holders = " where MemberInternalNo in (select HolderInternalNo from PolicyProposal where PlanInternalNo = 165)";
    const auto values = [&] { return Printed(Make(PolicyStatus()).body[0], "Surr. Value"); };
    // Both dates are set alike, so clearing BirthDate afterwards takes away the exact date but
    // leaves the same age in AssumedBirthDate. With different dates the values could differ for a
    // good reason.
    db.Run("update Member set BirthDate = :born, AssumedBirthDate = :born" + holders, {{"born", day.addYears(-40)}});
    const QStringList known = values();
    db.Run("update Member set BirthDate = null" + holders);
    EXPECT_EQ(values(), known);

    calculator::Calculator pages(db);
    pages.Refresh();
    const int policy = db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 165 and PolicyStatus = 'I'");
    pages.ShowPolicy(policy);
    const Money calculated = pages.Module(pages.IndexOf("tsSurrenderValue")).Set().Current().Amount("SurrenderValue");
    // The calculated amount goes through ShownText, so both sides are compared as they would be
    // printed.
    EXPECT_EQ(After(Make(SurrenderValueLetter(), {{"record", policy}}).body, "Surrender Value :"),
              QStringList(print::ShownText(QVariant::fromValue(calculated), {})));
}

TEST_P(Agreement, AYearsPremiumsInCalendarAndDueList)
{
    // Nothing of the year after next is paid yet. The list shows premiums without tax.
    db.Run("update Client set IsServiceTaxApplicable = 0");
    const Values chosen{{"statuses", "I"}};
    const print::Report dues = Make(PremiumDue(), With(chosen, {{"order", "D"}, {"from", QDate(2028, 1, 1)}, {"to", QDate(2028, 12, 31)}}));
    const print::Report calendar = Make(PremiumCalendar(), With(chosen, {{"year", 2028}, {"type", "D"}}));
    QStringList listed = Printed(dues.body[0], "Policy No"), planned = Printed(calendar.body[0], "Policy No");
    // The reports may list the policies in different orders, so both are sorted. Repeated numbers
    // stay in, so a policy that has two premiums in one list and one in the other still fails.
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
    // Make isn't given this object, so it has to exist before the loop and stay in scope until the
    // last report.
    Answers user;
    user.cancelAt = 0;
    for (const Entity& report : {PolicyStatus(), PolicyDataSheet(), PremiumCalendar(), CommissionCalendar(), GapCommission()})
        EXPECT_THROW(Make(report), Abort) << qPrintable(report.name);
}
