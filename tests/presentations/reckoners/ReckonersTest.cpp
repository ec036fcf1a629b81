/*
 * Checks printed premium tables and presentations against figures reached another way. A test
 * opens a report with a list of settings, has it made and reads cells by column heading. It
 * compares them with a line priced as for a quotation, or with arithmetic done in the test, such
 * as compounding premiums at the printed yield. A report stays open between checks, so later
 * settings build on earlier ones. Tests that change BasicPremium directly call plans::ForgetTariff
 * before making the next report.
 */
#include "presentations/reckoners/Reckoners.h"
#include "core/Amounts.h"
#include "illustration/Illustration.h"
#include "lines/Riders.h"
#include "platform/data/Show.h"
#include "platform/entity/Screens.h"
#include "platform/system/Settings.h"
#include "presentations/OfferBook.h"
#include "quotations/Keyman.h"
#include "worth/Worth.h"
#include <cmath>

using namespace presentations;
using testing::ElementsAre;

// Expected and printed figures meet here in two ways: Shown turns an amount into the text of a
// cell for exact comparison, and Read turns a cell back into an amount for sums and ordering.
class Reckoners : public OfferBook {
protected:
    static QString Shown(Money amount) { return FormatAmount("#,0", amount); }
    // The cell has to hold a number, because the parsed value is taken without a test. Blank cells
    // are therefore removed before a column is read through this, as with the yields of the best
    // plans.
    static Money Read(const QString& printed) { return ParseAmount(printed).value(); }
    // Makes the report once, keeps its pages under the given name with "reckoner-" before it, and
    // hands back the body alone. Tests that need the report's name or scheme call Make themselves.
    static print::Blocks Made(const OpenReport& open, const QString& name)
    {
        const print::Report report = open.Make();
        KeepPages(report, "reckoner-" + name);
        return report.body;
    }
};
BOTH_ENGINES(Reckoners);

// The report is opened outside RefusalOf, so the values in "first" must be acceptable. The refusal
// may come from Set or from Make, as both run inside it.
TEST_P(Reckoners, RefuseWhatTheyCannotTabulate)
{
    // A complete set of values for the summarised reckoner; the cases that start from it spoil one
    // of them. An accident amount of 3,00,000, for instance, exceeds the sum of 2,00,000, which is
    // the limit named in the message.
    const Values person{{"plan", 814}, {"holder", client}, {"sum", 2'00'000}};
    const struct {
        Entity report;
        Values first, then;
        const char* message;
    } cases[] = {{ReadyReckoner(), {}, {}, "Please select a Plan"},
                 {ReadyReckoner(), {{"plan", 814}}, {}, "At least one Sum Assured should be entered"},
                 {ReadyReckoner(), {{"plan", 814}}, {{"sum2", 50'000}}, "Minimum Sum Assured required for this plan is 100000"},
                 {ReadyReckoner(), {{"plan", 814}}, {{"sum3", 1'02'000}}, "Sum Assured should be a multiple of 5000"},
                 {ReadyReckoner(), {{"plan", 905}}, {{"sum1", 10'00'000}}, "Invalid Gender"},
                 {SummarisedReadyReckoner(), {}, {{"holder", client}}, "Select a Plan"},
                 {SummarisedReadyReckoner(), person, {{"holder", child}}, "Minumum age allowed for this plan is 8"},
                 {SummarisedReadyReckoner(), person, {{"accident", 3'00'000}}, "Accident Amount Can't be greater than 200000.00"},
                 {VarishtaPensionReckoner(), {}, {{"from", 63'959}}, "Invalid Starting Amt"},
                 {VarishtaPensionReckoner(), {}, {{"to", 6'66'666}}, "Invalid Ending Amt"},
                 {VarishtaPensionReckoner(), {}, {{"step", 0}}, "Increment must be greater than 0"},
                 {JeevanVriddhiReckoner(), {{"plan", 813}}, {{"maturitySum", 62'500}}, "Maturity SA must be multiple of 5,000"},
                 {JeevanVriddhiReckoner(), {{"plan", 813}}, {{"maturitySum", 55'000}}, "Maturity SA must be >= 60,000"},
                 {JeevanVriddhiReckoner(), {{"plan", 808}}, {{"premium", 50'000}, {"loyalty", 20}}, "Please Enter Loyalty Based On"},
                 {BestSuitablePlan(), {{"holder", client}}, {{"mode", "Y"}}, "Maximum Term should be entered"},
                 {ProductReturnPresentation(), {}, {}, "Please, Select Presentation No"},
                 {KeymanPresentation(), {}, {}, "Please, Select Presentation No"}};
    for (const auto& [report, first, then, message] : cases) {
        OpenReport open(report, first);
        // "then" is a structured binding. Capturing it with an initialiser also works with
        // compilers that refuse to capture a binding by its name.
        EXPECT_EQ(RefusalOf([&, &then = then] { open.Set(then).Make(); }), message);
    }
    // This comes after the loop because the member's row stays changed, and cases above use the
    // same client. The ready reckoner takes the sex from its settings, while the summarised one
    // depends on the holder's row.
    db->Run("update Member set Sex = null where MemberInternalNo = :client", {{"client", client}});
    const QString sexless = RefusalOf([&] { OpenReport(SummarisedReadyReckoner(), {{"plan", 905}, {"holder", client}, {"sum", 10'00'000}}).Make(); });
    EXPECT_TRUE(sexless.startsWith("Plan 905 is priced by sex")) << qPrintable(sexless);
}

TEST_P(Reckoners, ReadyReckonerHasThePremiumsOfQuotations)
{
    OpenReport open(ReadyReckoner(), {{"kind", "A"}, {"age", 35}, {"sum1", 10'00'000}, {"sum2", 20'000}});
    const print::Blocks byAge = Made(open, "by-age");
    // If the label were missing, indexOf would give -1 and value(-1) an empty string, so the
    // comparisons below would fail instead of reading outside the list.
    const qsizetype row = PrintedColumn(byAge, "Pl/PPT").indexOf("814/20");
    EXPECT_EQ(PrintedColumn(byAge, "YLY|10,00,000").value(row), Shown(Endowment().Premium));
    EXPECT_EQ(PrintedColumn(byAge, "QLY|10,00,000").value(row), Shown(Priced(814, 20, 20, 10'00'000, client, 0, "Q").Premium));
    // A table by age covers many plans, so a sum too small for one of them marks the cell with an
    // x. In a table of plan 814 alone, a sum below its minimum of 1,00,000 refuses the whole
    // report.
    EXPECT_TRUE(PrintedColumn(byAge, "YLY|20,000").value(row).startsWith('x'));
    const QStringList plans = PrintedColumn(byAge, "Pl/PPT"), rates = PrintedColumn(byAge, "TP");
    // Plan 905 has a row for either sex, told apart by the letter after the paying term.
    EXPECT_LT(Read(rates.value(plans.indexOf("905/20 M"))), Read(rates.value(plans.indexOf("905/20 F"))));
    // Builds the quotation's counterpart for a child: the holder is replaced before LoadLives, and
    // the option and sum are set after ChoosePlan, so they apply to plan 834 and not to the
    // money-back plan the line began as.
    lines::PlanLine children = MoneyBack();
    children.HolderInternalNo = child;
    plans::LoadLives(children);
    lines::ChoosePlan(children, 834);
    children.SurvivalBenefitOption = 4;
    lines::SetSum(children, 10'00'000);
    // Just the age changes here. The sums typed at opening remain, which is why the column is
    // still headed 10,00,000.
    const print::Blocks young = open.Set({{"age", 5}}).Make().body;
    EXPECT_EQ(PrintedColumn(young, "YLY|10,00,000").value(PrintedColumn(young, "Pl/PPT").indexOf("834/15")), Shown(lines::Priced(children).Premium));

    open.Set({{"kind", "P"}, {"plan", 820}, {"sum1", 5'00'000}, {"sum2", 2'00'000}, {"sum3", 1'00'000}});
    EXPECT_THAT(PrintedColumn(Made(open, "by-plan"), "YLY|5,00,000"), testing::Contains(Shown(MoneyBack().Premium)));
    // For plan 817 the column is headed by the sum alone, without a mode such as YLY before it.
    // The sum of 5,00,000 is left from the previous Set.
    EXPECT_FALSE(PrintedColumn(Made(open.Set({{"plan", 817}}), "single"), "5,00,000").isEmpty());
    // The second and third sums are put to 0 so that those typed for plan 820 are not tabulated
    // for plan 905.
    open.Set({{"plan", 905}, {"sum1", 10'00'000}, {"sum2", 0}, {"sum3", 0}});
    EXPECT_NE(PrintedColumn(open.Set({{"sex", "F"}}).Make().body, "TP"),
              PrintedColumn(OpenReport(ReadyReckoner(), {{"plan", 905}, {"sum1", 10'00'000}, {"sex", "M"}}).Make().body, "TP"));
}

TEST_P(Reckoners, ReadyReckonerHasTheRatesInForce)
{
    OpenReport open(ReadyReckoner(), {{"kind", "P"}, {"plan", 814}, {"sum1", 10'00'000}});
    const QStringList today = PrintedColumn(open.Make().body, "YLY|10,00,000");
    // Those that the insurer has announced are loaded beside them.
    db->Run("update BasicPremium set EndDate = :today where PlanInternalNo = 814", {{"today", Today()}});
    // Copies the plan's rates with keys raised by 9,000,000, so they don't collide with the
    // originals. The copies start tomorrow and are 5 higher, while the originals end today and
    // still count. A reckoner that ignored the dates could pick the dearer rows.
    db->Run("insert into BasicPremium (BasicPremiumInternalNo, PlanInternalNo, Term, Age, PremiumPayingTerm, StartDate, Amount) "
            "select 9000000 + BasicPremiumInternalNo, PlanInternalNo, Term, Age, PremiumPayingTerm, :tomorrow, Amount + 5 from BasicPremium "
            "where PlanInternalNo = 814",
            {{"tomorrow", Today().addDays(1)}});
    // Without this the second Make could still work from rates read before the change, and the
    // comparison would pass for the wrong reason.
    plans::ForgetTariff();
    EXPECT_EQ(PrintedColumn(open.Make().body, "YLY|10,00,000"), today);
}

TEST_P(Reckoners, KeepWhatWasTypedWhileAnotherPlanOrSumIsTried)
{
    // The values are applied in the order written, so "plan" can occur twice: 3,00,000 is typed
    // for plan 814 and then plan 153 is tried. That plan brings its own second sum of 10,00,000,
    // which must be gone when 814 returns, whereas the typed first sum must be back.
    OpenReport sums(ReadyReckoner(), {{"plan", 814}, {"sum1", 3'00'000}, {"plan", 153}});
    EXPECT_EQ(sums.Settings().Amount("sum2"), 10'00'000);
    sums.Set({{"plan", 814}});
    EXPECT_EQ(std::pair(sums.Settings().Amount("sum1"), sums.Settings().Amount("sum2")), std::pair(Money(3'00'000), Money()));

    // The accident amount follows the sum down without forgetting what was typed. With 2,00,000
    // typed, a sum of 1,00,000 lowers it to 1,00,000; raising the sum to 5,00,000 brings back
    // 2,00,000, not 5,00,000.
    OpenReport person(SummarisedReadyReckoner(), {{"plan", 814}, {"holder", client}, {"sum", 10'00'000}, {"accident", 2'00'000}, {"sum", 1'00'000}});
    EXPECT_EQ(person.Settings().Amount("accident"), 1'00'000);
    EXPECT_EQ(person.Set({{"sum", 5'00'000}}).Settings().Amount("accident"), 2'00'000);
}

TEST_P(Reckoners, SummarisedReckonerHasEveryTermOfOnePerson)
{
    const lines::PlanLine line = Endowment();
    const print::Blocks body =
        Made(OpenReport(SummarisedReadyReckoner(), {{"plan", 814}, {"holder", client}, {"sum", 10'00'000}, {"yield", true}}), "summarised");
    const QStringList terms = PrintedColumn(body, "Term");
    // The terms run from the longest to the shortest, here from 35 years down to 12.
    EXPECT_EQ(terms.first() + ' ' + terms.last(), "35 12");
    // Reads the row of the 20-year term, the one that matches the endowment line priced above.
    const auto of = [&](const char* column) { return Read(PrintedColumn(body, column).at(terms.indexOf("20"))); };
    EXPECT_EQ(of("Premium Amount|YLY"), line.Premium);
    // Twenty years of half-yearly payments make 40 instalments.
    EXPECT_EQ(of("Premium Paid|HLY"), of("Premium Amount|HLY") * 40);
    EXPECT_EQ(of("Maturity Amt"), line.MaturityAmount);
    EXPECT_EQ(of("Bonus") + of("F.A.B") + 10'00'000, line.MaturityAmount);
    // Premiums fall at the start of a year, so the first grows for 20 years and the last for one.
    // Their total, premium * g * (g^20 - 1) / (g - 1), must come to the maturity amount. The
    // tolerance of 0.2 % leaves room for the rounding of the printed yield.
    const double growth = 1 + of("Yield").ToDouble() / 100;
    EXPECT_NEAR(line.Premium.ToDouble() * growth * (std::pow(growth, 20) - 1) / (growth - 1) / line.MaturityAmount.ToDouble(), 1, 0.002);
}

// The premium drops once the accident cover ends, so multiplying the first premium by the paying
// years gives too much. Both reports have to print the total that the illustration adds up.
TEST_P(Reckoners, AccidentCoverIsPaidUntilItEnds)
{
    AddMember(14, "Vasant Patil", {1974, 10, 10}, "M");
    // At 52 he has 18 years of cover left but 30 years to pay, so the last 12 years cost less than
    // the first.
    const lines::PlanLine line = Priced(845, 48, 30, 5'00'000, 14);    // He pays until 82; the cover ends at 70.
    const Money paid = illustration::Illustrate({{line}}, {}).TotalPremiumPaid;
    EXPECT_LT(paid, line.Premium * 30);
    const print::Blocks returns = OpenReport(ProductReturnPresentation(), {{"record", Quote({line})}}).Make().body;
    EXPECT_THAT(PrintedColumn(returns, "Total Premium"), ElementsAre(Shown(paid)));
    const print::Blocks terms = OpenReport(SummarisedReadyReckoner(), {{"plan", 845}, {"holder", 14}, {"sum", 5'00'000}}).Make().body;
    EXPECT_THAT(PrintedColumn(terms, "Premium Paid|YLY"), testing::Contains(Shown(paid)));
}

TEST_P(Reckoners, NoBonusIsPromisedWhereThePlanHasNone)
{
    const lines::PlanLine line = Priced(845, 95, 15, 5'00'000, child);
    // Of the 6,56,000, 1,56,000 is the final bonus on a sum of 5,00,000. A yearly bonus wrongly
    // added to the table would push its figure above this.
    EXPECT_EQ(line.MaturityAmount, 6'56'000);    // The sum and the final bonus.
    const print::Blocks terms = OpenReport(SummarisedReadyReckoner(), {{"plan", 845}, {"holder", child}, {"sum", 5'00'000}}).Make().body;
    EXPECT_THAT(PrintedColumn(terms, "Maturity Amt"), testing::Contains(Shown(line.MaturityAmount)));
}

TEST_P(Reckoners, TheAgeIsKnownWithoutABirthDate)
{
    // The quotation is stored while the birth date is still there. The age is then read from the
    // settings of a newly opened report, before anything is made.
    const int quotation = Quote({Endowment()});
    db->Run("update Member set AssumedBirthDate = :born, BirthDate = null where MemberInternalNo = :client",
            {{"born", Today().addYears(-35)}, {"client", client}});
    EXPECT_EQ(OpenReport(ProductReturnPresentation(), {{"record", quotation}}).Settings().Int("age"), 35);
}

TEST_P(Reckoners, ReturnsComeInTheYearOfMaturityAndAnAnnuityForLifeHasNone)
{
    const int quotation = Quote({Priced(189, 0, 1, 5'00'000, client, 0, "P"), Endowment()});
    // Three months on, the calendar year is 2027. The endowment still matures in 2046, 20 years
    // after its start; counting its term from the current year would give 2047.
    const ClockAt nextYear(Today().addMonths(3));
    const print::Blocks returns = OpenReport(ProductReturnPresentation(), {{"record", quotation}}).Make().body;
    EXPECT_THAT(PrintedColumn(returns, "Maturity Date"), ElementsAre("", "26/12/2046"));
    EXPECT_THAT(PrintedColumn(returns, "Returns|Year"), ElementsAre("", "2046"));
}

// The terms of the first two go by the age, and the charges of the third. Payouts that are taken later and withdrawals go by their dates.
TEST_P(Reckoners, AnOfferReturnsAsMuchOnAnotherDay)
{
    lines::PlanLine later = Priced(832, 20, 20, 5'00'000, child), withdrawn = UnitLinked();
    // Puts off the payouts of years 13, 15 and 17. The last value is what remains of the 20-year
    // term then: 7, 5 and 3 years. The line is priced again below, after these entries are made.
    for (const int year : {13, 15, 17}) later.SBPostpones.push_back({later.DOC.addYears(year), year, 20 - year});
    withdrawn.Withdrawals = {{withdrawn.DOC.addYears(5), 50'000}};
    for (const lines::PlanLine& line :
         {Priced(845, 65, 20, 5'00'000), Priced(834, 20, 15, 3'00'000, child), UnitLinked(), lines::Priced(later), withdrawn}) {
        SCOPED_TRACE(line.PlanInternalNo);
        OpenReport open(ProductReturnPresentation(), {{"record", Quote({line})}});
        // Makes the report anew at each call from the same open settings, so the figures are
        // worked out under whatever clock is in force.
        const auto printed = [&] { return PrintedColumn(open.Make().body, "Returns|Total") + PrintedColumn(open.Make().body, "Yield (%)"); };
        const QStringList before = printed();
        // Tries days before and after the one on which the lines were priced. The clock is local
        // to the loop body, so a day doesn't carry over to the next round.
        for (const QDate day : {Today().addDays(-20), Today().addDays(1), Today().addMonths(10)}) {
            const ClockAt clock(day);
            EXPECT_EQ(printed(), before) << day.toString(Qt::ISODate).toStdString();
        }
    }
}

TEST_P(Reckoners, SinglePremiumTables)
{
    const print::Blocks pensions = Made(OpenReport(VarishtaPensionReckoner()), "pension");
    EXPECT_EQ(PrintedColumn(pensions, "Mly").first(), "0");    // Below 500.
    // A twelfth of 6,004 is about 500, so the first row lies right at the limit where the monthly
    // pension is left out.
    EXPECT_NEAR(Read(PrintedColumn(pensions, "Yly").first()).ToDouble(), 6'004, 1);

    OpenReport open(JeevanVriddhiReckoner(), {{"plan", 813}, {"maturitySum", 1'00'000}, {"loyalty", 100}, {"basis", "M"}});
    EXPECT_TRUE(open.Make().name.contains(plans::PlanRow(813).PlanName));
    const print::Blocks body = Made(open, "investment");
    const auto first = [&](const char* column) { return Read(PrintedColumn(body, column).first()).ToDouble(); };
    EXPECT_NEAR(first("Maturity"), 1'00'000, 100);
    // One premium, paid at the start, grows for the plan's ten years at the printed rate and must
    // reach the printed total.
    EXPECT_NEAR(first("Premium*") * std::pow(1 + first("IRR|With Loyalty") / 100, 10) / first("Total"), 1, 0.001);

    // Plan 826 pays 15 and 20 % of the maturity sum after 10 and 11 years.
    const print::Blocks early = OpenReport(JeevanVriddhiReckoner(), {{"plan", 826}, {"maturitySum", 1'00'000}}).Make().body;
    const auto of = [&](const char* column) { return Read(PrintedColumn(early, column).first()).ToDouble(); };
    const double growth = 1 + of("IRR|W/O Loyalty") / 100;
    // Carries the payments forward to the end of year 12: the 15,000 of year 10 earns for two more
    // years, the 20,000 of year 11 for one, and the maturity amount for none. Together they must
    // equal the single premium after 12 years of growth.
    EXPECT_NEAR((15'000 * growth * growth + 20'000 * growth + of("Maturity")) / of("Premium*") / std::pow(growth, 12), 1, 0.002);
}

TEST_P(Reckoners, PlansSoldByTheirMaturityCostWhatAQuotationSays)
{
    // The first element spells out the pair, since the type of the list can't be deduced from
    // braces alone.
    for (const auto& [plan, term] : {std::pair(808, 10), {813, 10}, {826, 12}}) {
        SCOPED_TRACE(plan);
        const lines::PlanLine line = Priced(plan, term, 1, 5'00'000, client, 0, "P");
        const print::Blocks body = OpenReport(SummarisedReadyReckoner(), {{"plan", plan}, {"holder", client}, {"sum", 5'00'000}}).Make().body;
        // These plans have one term each, so the table has a single row. Their single premium
        // stands in the yearly column.
        EXPECT_THAT(PrintedColumn(body, "Premium Amount|YLY"), ElementsAre(Shown(line.Premium)));
        EXPECT_THAT(PrintedColumn(body, "Maturity Amt"), ElementsAre(Shown(line.MaturityAmount)));
        EXPECT_THAT(PrintedColumn(OpenReport(ReadyReckoner(), {{"plan", plan}, {"sum1", 5'00'000}}).Make().body, "5,00,000"),
                    testing::Contains(Shown(line.Premium)));
    }
}

TEST_P(Reckoners, BestSuitablePlanStaysWithinTheBudget)
{
    OpenReport open(BestSuitablePlan(), {{"holder", client}, {"mode", "Y"}, {"term", 20}, {"premium", 50'000}, {"slab", 30.6}, {"best", 0}});
    const print::Blocks body = Made(open, "best");
    const QStringList plans = PrintedColumn(body, "P/T/PPT"), premiums = PrintedColumn(body, "Premium");
    ASSERT_GT(plans.size(), 3);
    for (const QString& premium : premiums) EXPECT_LE(Read(premium), Money(50'000));
    // The sum offered must be the largest the budget buys. Sums of plan 814 go in steps of 5,000,
    // so one step more has to cost over 50,000.
    const Money sum = Read(PrintedColumn(body, "Sum Assured").at(plans.indexOf("814/20/20")));
    EXPECT_GT(Priced(814, 20, 20, sum + 5'000).Premium, Money(50'000));
    QStringList yields = PrintedColumn(body, "Yield(Tax Benefit)");
    // Plans without such a yield leave the cell blank, and a blank can't be read as a number. The
    // rest must run from the highest yield down, compared as amounts and not as text.
    yields.removeAll("");
    EXPECT_TRUE(std::ranges::is_sorted(yields, std::greater(), Read));

    open.Set({{"sum", 10'00'000}, {"plans", "814"}, {"best", -1}});
    EXPECT_THAT(PrintedColumn(open.Make().body, "Premium"), ElementsAre(Shown(Endowment().Premium)));
    // A term that the plan doesn't have gives an empty report, not a refusal. Plan 814 ends at 35
    // years for this client.
    EXPECT_TRUE(print::IsEmpty(open.Set({{"term", 40}}).Make()));

    // Without a wish, a list by category has the least that a plan takes.
    open.Set({{"term", 20}, {"sum", 0}, {"plans", "827"}});
    EXPECT_THAT(PrintedColumn(open.Make().body, "Sum Assured"), ElementsAre(Shown(plans::PlanRow(827).MinSA)));
    // Asking for the best 5 needs a premium or a sum to compare plans by, unlike the list made
    // with -1 just above.
    EXPECT_EQ(RefusalOf([&] { open.Set({{"best", 5}}).Make(); }), "Premium or Sum Assured should be entered");
}

TEST_P(Reckoners, BestSuitablePlanOffersWhatIsOpenToTheHolder)
{
    OpenReport open(BestSuitablePlan(), {{"holder", client}, {"mode", "Y"}, {"term", 15}, {"premium", 50'500}, {"best", 0}});
    // Reads the ticked plans afresh at each call, because choosing another holder changes what is
    // offered.
    const auto offered = [&] { return Ticked(open.Settings(), "offered"); };
    EXPECT_TRUE(offered().contains(905) && !offered().contains(832)) << "children's plans are not for adults";
    const print::Blocks body = open.Make().body;
    const QStringList plans = PrintedColumn(body, "P/T/PPT"), premiums = PrintedColumn(body, "Premium"), sums = PrintedColumn(body, "Sum Assured");
    // Not the whole budget of 50,500 is used: the plan is offered at a premium of 50,000 with ten
    // times that as its sum.
    EXPECT_EQ(premiums.value(plans.indexOf("835/15/15")), "50,000");
    EXPECT_EQ(sums.value(plans.indexOf("835/15/15")), "5,00,000");
    EXPECT_EQ(sums.value(plans.indexOf("905/15/15")), "50,00,000") << "the most that is sold";

    db->Run("update Member set BirthDate = null, AssumedBirthDate = :born where MemberInternalNo = :who",
            {{"born", Today().addYears(-35)}, {"who", client}});
    EXPECT_EQ(open.Make().name, "Best Suitable Plan For Ramesh Patil - Age: 35");

    // The plan is picked before the holder on purpose. Changing the holder drops the choice of 814
    // and returns to all plans, since what was open to an adult may not be open to a child.
    open.Set({{"plans", "814"}, {"holder", child}});
    EXPECT_EQ(open.Settings().Text("plans"), everything);
    EXPECT_TRUE(offered().contains(832) && !offered().contains(905));

    for (const auto& [days, isOpen] : {std::pair(-1, false), {0, true}}) {    // Plan 814 takes children who have completed eight years.
        // The days are subtracted from the birth date, so -1 means born a day later: the child
        // turns eight tomorrow and plan 814 is closed. With 0 the eighth birthday is today and the
        // plan is open.
        db->Run("update Member set BirthDate = :born where MemberInternalNo = :who", {{"born", Today().addYears(-8).addDays(-days)}, {"who", child}});
        EXPECT_EQ(PrintedColumn(open.Make().body, "P/T/PPT").contains("814/15/15"), isOpen) << days;
    }
}

TEST_P(Reckoners, SayThatThereAreNoRates)
{
    // First one plan of two loses its rates: the report is still made and ends with a note about
    // plan 815. After the remaining rates are deleted, the three reports below refuse instead.
    db->Run("delete from BasicPremium where PlanInternalNo = 815");
    plans::ForgetTariff();
    OpenReport some(BestSuitablePlan(), {{"holder", client}, {"mode", "Y"}, {"term", 20}, {"premium", 50'000}, {"plans", "814,815"}});
    EXPECT_EQ(some.Make().body.back().text, MissingRates({"815"}, NoteFor::Client));
    db->Run("delete from BasicPremium");
    plans::ForgetTariff();
    const Values person{{"plan", 814}, {"holder", client}, {"sum", 2'00'000}};
    const Values wish{{"holder", client}, {"mode", "Y"}, {"term", 20}, {"premium", 50'000}, {"plans", "814,815"}};
    EXPECT_EQ(RefusalOf([&] { OpenReport(ReadyReckoner(), {{"plan", 814}, {"sum1", 2'00'000}}).Make(); }), MissingRates({"814"}));
    EXPECT_EQ(RefusalOf([&] { OpenReport(SummarisedReadyReckoner(), person).Make(); }), MissingRates({"814"}));
    // The message is written out in full here to fix its wording for several plans; the other
    // checks build it with MissingRates.
    EXPECT_EQ(
        RefusalOf([&] { OpenReport(BestSuitablePlan(), wish).Make(); }),
        "The tariff lacks rates of plans 814, 815. Their values are missing or too low. The program Trivenska Upgrade loads the insurer's tables.");
}

TEST_P(Reckoners, SpeakTheLanguageOfTheProgram)
{
    WriteRegValue("ScreenLanguage", "HIN");
    const print::Report report = OpenReport(ReadyReckoner(), {{"plan", 814}, {"sum1", 2'00'000}}).Make();
    // The language goes back to English as soon as the report is made, so that the checks and
    // whatever runs next are not affected.
    WriteRegValue("ScreenLanguage", "ENG");
    EXPECT_FALSE(report.caption(0).contains(QRegularExpression("[A-Za-z]"))) << report.caption(0).toStdString();
    EXPECT_TRUE(report.name.contains("रेडी रेकनर"));
    EXPECT_FALSE(report.name.contains("Endowment"));
    EXPECT_FALSE(PrintedColumn(report.body, "अवधि/भुगतान").isEmpty());
}

TEST_P(Reckoners, SheetsOfAQuotation)
{
    lines::PlanLine covered = Endowment();
    // The order matters: the first rider is compared with the term assurance column below and the
    // second with the critical illness column. The line is priced again when it is quoted, to take
    // in the riders.
    covered.Riders = {*lines::LargestRider(covered, client, 11), *lines::LargestRider(covered, client, 12)};
    const lines::PlanLine quarterly = Priced(820, 20, 15, 5'00'000, client, 0, "Q");
    const int quotation = Quote({lines::Priced(covered), quarterly});
    OpenReport open(ProposalAnnexure(), {{"record", quotation}});
    const print::Blocks annexure = Made(open, "annexure");
    EXPECT_EQ(annexure[0].text, "Annexure for proposal of Ramesh Patil");
    for (const auto& [holder, name] : {std::pair(wife, "Sunita Patil"), {client, "Ramesh Patil"}}) {
        // The holder is changed behind the open report, so the name must be looked up when it is
        // made. A name typed by the user takes precedence, and one that was emptied stays empty
        // instead of falling back to the holder.
        db->Run("update Quotation set HolderInternalNo = :holder", {{"holder", int(holder)}});
        EXPECT_EQ(open.Make().body[0].text, QString("Annexure for proposal of ") + name) << "put right while the settings were open";
    }
    EXPECT_EQ(open.Set({{"name", "R. Patil"}}).Make().body[0].text, "Annexure for proposal of R. Patil");
    EXPECT_EQ(open.Set({{"name", QVariant()}}).Make().body[0].text, "Annexure for proposal of ") << "to be written by hand";
    EXPECT_THAT(PrintedColumn(annexure, "Term Assurance Rider Sum Assured"), ElementsAre(Shown(covered.Riders[0].RiderSumAssured), "0"));
    EXPECT_THAT(PrintedColumn(annexure, "Critical Illness Rider Sum Assured"), ElementsAre(Shown(covered.Riders[1].RiderSumAssured), "0"));

    const print::Blocks returns = Made(OpenReport(ProductReturnPresentation(), {{"record", quotation}}), "returns");
    // Quarterly premiums over 15 years are 60 payments. The endowment is missing from the list
    // because it carries riders, and the last line says so.
    EXPECT_THAT(PrintedColumn(returns, "Total Premium"), ElementsAre(Shown(quarterly.Premium * 60)));
    EXPECT_EQ(returns.back().text, "Left out because of their riders: 814 / 20 / 20");
    const double growth = 1 + Read(PrintedColumn(returns, "Yield (%)").first()).ToDouble() / 100;
    // Brings an amount back to the start at the printed yield. Premiums count as four quarters at
    // the beginning of years 0 to 14; against them stand 1,00,000, a fifth of the sum, after 5, 10
    // and 15 years and the maturity amount after 20. Both sides must be worth the same.
    const auto atFirst = [&](Money amount, int year) { return amount.ToDouble() / std::pow(growth, year); };
    double paid = 0, received = atFirst(quarterly.MaturityAmount, 20);
    for (int year = 0; year < 15; ++year) paid += atFirst(quarterly.Premium * 4, year);
    for (const int year : {5, 10, 15}) received += atFirst(1'00'000, year);
    EXPECT_NEAR(received / paid, 1, 0.002);
    const ClockAt newYear({2027, 1, 5});
    // In January 2027 the calendar year has changed but the birthday has not come, so the
    // difference of the years alone would make him a year too old.
    EXPECT_EQ(OpenReport(ProductReturnPresentation(), {{"record", quotation}}).Settings().Int("age"), 35) << "until his birthday in October";
}

TEST_P(Reckoners, KeymanPaysCompanyTax)
{
    const lines::PlanLine line = Endowment();
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 9'000}, {"Date", Today()}});
    Put(*db, "KeymanQuotation",
        {{"KeymanQuotationInternalNo", 9'000},
         {"HolderInternalNo", client},
         {"HolderDesignation", "Works Manager"},
         {"CompanyName", "Godavari Castings Ltd."},
         {"CorporateIncomeTaxSlab", 25},
         {"CommencementDate", Today()},
         {"PlanInternalNo", 814},
         {"Term", 20},
         {"PremiumPayiTerm", 20},
         {"SumAssured", 10'00'000},
         {"Mode", "Y"},
         {"Premium", 48'000}});
    OpenReport open(KeymanPresentation(), {{"record", 9'000}});
    EXPECT_THAT(SectionsOf(open.Make()).mid(1), ElementsAre("srpIntroduction", "srpPresentationDetail", "srpPremiumRiskLoan", "MaturityBreakup"))
        << "below the picture";
    open.Set({{"loanRate", 14},
              {"reinvestmentRate", 7},
              {"AnnexureD", true},
              {"DraftResolution", true},
              {"description", QByteArray("Why insure a key person?")}});
    // Opens a fresh report to see what is stored, not what the open one holds. A typed description
    // is stored by Make and not by Set.
    const auto description = [] { return OpenReport(KeymanPresentation()).Settings().Value("description").toByteArray(); };
    EXPECT_NE(description(), "Why insure a key person?") << "The settings may still be left by Cancel.";
    const print::Blocks body = Made(open, "keyman");
    EXPECT_THAT(SectionsOf(open.Make()).mid(5), ElementsAre("srpLoanReinvestment", "DraftResolution", "AnnexureD"));
    // A quarter of the premium of 48,000 is saved in tax, which leaves a net cost of 36,000 a
    // year. That is the amount compounded below, against a maturity amount taxed at the same 25 %.
    EXPECT_EQ(PrintedColumn(body, "Tax Saved").first(), "12,000");
    const QStringList summary = PrintedColumn(body, "Amount");
    EXPECT_EQ(Read(summary[2]), line.MaturityAmount * 0.75);
    const double growth = 1 + Read(summary[3].chopped(2)).ToDouble() / 100;
    EXPECT_NEAR(36'000 * growth * (std::pow(growth, 20) - 1) / (growth - 1) / Read(summary[2]).ToDouble(), 1, 0.001);
    for (const bool grey : {false, true}) EXPECT_EQ(open.Set({{"TransparentData", grey}}).Make().scheme.hasPatterns, !grey) << "pies spare ink too";
    EXPECT_EQ(description(), "Why insure a key person?");
    // The stored text changes while an older report is still open. A report opened afterwards must
    // take up the new text and keep it when made.
    db->Run("update Setting set KeymanDescription = 'Written since'");
    OpenReport(KeymanPresentation(), {{"record", 9'000}}).Make();
    EXPECT_EQ(description(), "Written since");
    open.Set({{"description", {}}}).Make();
    EXPECT_EQ(description(), "") << "emptied";

    // Stands in for the screens of the program: opening one corrects the company name in the
    // register, as a user might. After the press, the open settings must show the new name.
    struct : Screens {
        void Show(const QString&) override {}
        bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
        void Open(const QString&, const QVariant&) override { Db().Run("update KeymanQuotation set CompanyName = 'Godavari Forge Ltd.'"); }
    } corrects;
    open.Press("Presentation No :", corrects);
    EXPECT_EQ(open.Settings().Text("company"), "Godavari Forge Ltd.");
    db->Run("update KeymanQuotation set CompanyName = 'Godavari Steel Ltd.'");
    open.Make();
    EXPECT_EQ(open.Settings().Text("company"), "Godavari Steel Ltd.") << "put right in the register";
}

// What survival benefits pay of the premiums is no earning besides. Loans that earn no more than they cost add nothing.
TEST_P(Reckoners, KeymanCountsAReturnOnce)
{
    const lines::PlanLine line = MoneyBack();
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 9'000}, {"Date", Today()}});
    Put(*db, "KeymanQuotation",
        {{"KeymanQuotationInternalNo", 9'000},
         {"HolderInternalNo", client},
         {"CompanyName", "Godavari Castings Ltd."},
         {"CorporateIncomeTaxSlab", 25},
         {"CommencementDate", Today()},
         {"PlanInternalNo", 820},
         {"Term", 20},
         {"PremiumPayiTerm", 15},
         {"SumAssured", 5'00'000},
         {"Mode", "Y"},
         {"Premium", QVariant::fromValue(line.Premium)}});
    const print::Report report = OpenReport(KeymanPresentation(), {{"record", 9'000}, {"loanRate", 9.5}}).Make();
    std::vector<Money> yields;
    // Gathers the figure beside each label that begins with "Yield", dropping the two characters
    // after the number. The size is asserted first because the next line reads both entries.
    for (const print::Sheet* table : TablesIn(report.body))
        for (const auto& row : table->rows)
            if (row[0].value.toString().startsWith("Yield")) yields.push_back(Read(row[1].value.toString().chopped(2)));
    ASSERT_EQ(yields.size(), 2u);
    // Counting the survival benefits a second time would lift one yield well above the other. Half
    // a point of difference is allowed.
    EXPECT_NEAR(yields[1].ToDouble(), yields[0].ToDouble(), 0.5);
}
