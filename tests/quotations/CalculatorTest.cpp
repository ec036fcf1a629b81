/*
 * Drives the calculator's pages as a user would: a test sets columns of a page's row, the page
 * works out those that depend on them, and the test reads the results, the note or the refusal on
 * saving. Calculators works on a book to which a test adds rates as it needs them,
 * CalculatorOnPolicies on one with stored policies, which ShowPolicy() spreads over the pages.
 * Expected figures come from the plan, from other modules or from plain arithmetic. The tariff is
 * remembered between reads, so a test that alters its tables by itself calls ForgetTariff() before
 * it asks for a price.
 */
#include "quotations/calculator/Calculator.h"
#include "clients/policies/Policy.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "fixtures/EveryPlan.h"
#include "fixtures/Products.h"
#include "fixtures/SampleTest.h"
#include "fixtures/Tariff.h"
#include "ledger/Ledger.h"
#include "lines/Offers.h"
#include "plans/RiderNo.h"
#include "platform/data/NewDatabase.h"
#include "quotations/Keyman.h"
#include "quotations/QuotationBook.h"

using calculator::Calculator;

namespace {
// The values go in one after the other, and each can change columns already filled, so their order
// counts: for a unit-linked plan a premium typed after the sum assured replaces that sum. The row
// is taken by value and still writes to the page.
void Enter(Row page, const Values& values)
{
    for (const auto& [column, value] : values) page[column] = value;
}
// Goes by the name, so that the tests don't depend on the order of the pages.
EntityModule& PageOf(Calculator& pages, const QString& name) { return pages.Module(pages.IndexOf(name)); }
}

// The base class is constructed first, so db is there when pages is built on it. Sums are written
// in Indian grouping: 5'00'000 is 500,000 and 10'00'000 is a million.
class Calculators : public QuotationBook {
protected:
    Row Page(const QString& name) { return PageOf(pages, name).Set().Current(); }
    // Saves the page for the sake of its checks. An empty answer means that it was accepted, a
    // sentence names the reason, and "stopped" means that the reason was said to the user before,
    // where answers.said holds it.
    QString Calculate(const QString& name)
    {
        return RefusalOf([&] { PageOf(pages, name).FormSave(); });
    }
    Calculator pages{*db};
};
BOTH_ENGINES(Calculators);

// No premium is taxed today, so the calculator's can be compared as it stands.
TEST_P(Calculators, PolicyQuotationKeymanAndCalculatorAgreeOnEveryPlanOfTheTariff)
{
    LoadRates();
    // Takes off the expiry, so that plans no longer sold can be quoted too.
    db->Run("update InsurancePlan set ExpiryDate = null, UseInPresentation = 1");
    db->Run("delete from PlanServiceTax");
    // Plans that were read before would keep their expiry and their tax.
    plans::ForgetTariff();
    EntityModule policy(*db, Policy()), quotation(*db, Quotation()), keyman(*db, Keyman());
    // Lives are numbered from 101 on, one for each plan that is priced. The check of life at the
    // end thus asks for at least 26 plans, so that the loop can't pass by skipping them.
    int life = 100;
    for (const sample::Product& product : sample::RatedProducts()) {
        SCOPED_TRACE(product.plan);
        const plans::TDMPlan& plan = *plans::FindPlan(product.plan);
        if (plan.traits.unitLinked) continue;    // The client chooses its premium.
        // 35 where the product takes it, else the nearest age that it does: one for lives up to 17
        // would be priced at 17.
        const int age = std::clamp(35, product.youngest, product.oldest);
        // 20 days past the birthday, completed years and the nearest birthday give the same age.
        const QDate born = Today().addYears(-age).addDays(-20);
        AddMember(++life, "Life " + QString::number(product.plan), born, plan.Row().ApplicableMale ? "M" : "F");
        const QVariant joint = plan.Row().JointLife ? QVariant(wife) : QVariant();

        quotation.FormRefresh();
        Enter(quotation.Set().Current(), {{"HolderInternalNo", life}, {"JointHolderInternalNo", joint}});
        const Row line = quotation.Set("QuotationDetail").Add();
        line["PlanInternalNo"] = product.plan;
        const std::vector<int> terms = lines::AllowedTerms(quotationLines.Read(line)).value_or(std::vector{20});
        // With an empty list the index of the middle term would lie outside it.
        ASSERT_FALSE(terms.empty());
        line["Term"] = terms[terms.size() / 2];
        // The term can settle the paying term by itself, and then the test must not overwrite it.
        if (!line.Has("PremiumPayiTerm"))
            line["PremiumPayiTerm"] = lines::AllowedPayingTerms(quotationLines.Read(line)).value_or(std::vector{20}).at(0);
        // The quotation and the policy get this option, the calculator's page doesn't. All three
        // still have to reach the same premium.
        const Values option = product.plan == 905   ? Values{{"CancerCoverOption", 1}}
                              : product.plan == 834 ? Values{{"SurvivalBenefitOption", 4}}
                                                    : Values();
        Enter(line, option);
        // 200,000, or more where the product or the plan sells nothing so small. A plan quoted by
        // its maturity sum gets the sum assured that belongs to a maturity of 200,000.
        Money sum = std::max({Money(2'00'000), Money(product.least), plan.Row().MinSA});
        if (plan.traits.switches.FQuotedByMaturitySA) sum = plan.CalcSAOfMaturitySA(quotationLines.Read(line), 2'00'000);
        ASSERT_EQ(RefusalOf([&] { line["SumAssured"] = sum; }), "");
        const Money premium = line.Amount("Premium");
        EXPECT_GT(premium, 0);
        Values typed{{"PlanInternalNo", product.plan}};
        // Read back from the line, so that the other modules get what the quotation has settled
        // on, the mode included.
        for (const char* column : {"Term", "PremiumPayiTerm", "Mode", "SumAssured"}) typed.push_back({column, line.Value(column)});
        // A group of its own, entered after the sum assured, because a new sum fills the accident
        // amount anew on the calculator's page.
        const Values accident{{"AccidentAmount", line.Value("AccidentAmount")}};

        policy.FormRefresh();
        policy.Set("InsuranceTransaction").Current()["Date"] = Today();
        for (const Values& values : {Values{{"HolderInternalNo", life}, {"JointHolderInternalNo", joint}}, typed, option, accident})
            Enter(policy.Set().Current(), values);
        EXPECT_EQ(policy.Set().Current().Amount("SuggestedPremium"), premium);

        pages.Refresh();
        // The joint date has to be the birth date that wife has in the book, or plans on two lives
        // would differ. It is typed for plans on one life as well, whose price must not change by
        // it.
        for (const Values& values : {Values{{"BirthDate", born}, {"JointBirthDate", QDate(1993, 11, 1)}}, typed, accident})
            Enter(Page("tsPremium"), values);
        EXPECT_EQ(Page("tsPremium").Amount("Premium"), premium);

        if (product.plan != 822 && product.plan != 823) continue;
        keyman.FormRefresh();
        for (const Values& values : {Values{{"HolderInternalNo", life}}, typed}) Enter(keyman.Set().Current(), values);
        EXPECT_EQ(keyman.Set().Current().Amount("Premium"), premium);
    }
    EXPECT_GT(life, 125);
}

TEST_P(Calculators, ThePremiumPageAddsTaxAndRidersAndSaysWhatIsMissing)
{
    // Tax is charged on this day. 35 years before it is 10 January 1990, the birth date that the
    // page derives from the typed age.
    const ClockAt taxed{QDate(2025, 1, 10)};
    pages.Refresh();
    const Row page = Page("tsPremium");
    EXPECT_TRUE(Calculate("tsPremium").startsWith("Please enter Holder Birth Date, Plan No, Term"));
    Enter(page, {{"Age", 35}, {"PlanInternalNo", 814}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 5'00'000}});
    EXPECT_EQ(page.Date("BirthDate"), QDate(1990, 1, 10));
    // Without rates the premium stays null instead of 0, and the note that says why is also the
    // text that saving refuses with.
    EXPECT_TRUE(page.Value("Premium").isNull());
    EXPECT_EQ(page.Text("Note"), "The tariff has no rate for plan 814 at age 35 and term 20");
    EXPECT_EQ(Calculate("tsPremium"), page.Text("Note"));

    LoadRates();
    // A new sum sets off the calculation, this time with the rates just loaded.
    page["SumAssured"] = 6'00'000;
    // The premium straight from the plan, without tax. The accident amount equals the sum assured,
    // as the page fills it in unasked.
    const Money bare = plans::FindPlan(814)->CalcPremiumWithWorking({.PlanInternalNo = 814,
                                                                     .HolderBirthDate = {1990, 1, 10},
                                                                     .DOC = Today(),
                                                                     .Term = 20,
                                                                     .PremiumPayingTerm = 20,
                                                                     .Mode = "Y",
                                                                     .SumAssured = 6'00'000,
                                                                     .AccidentAmount = 6'00'000});
    // The tax of 4.5 % is added before rounding: a bare premium of 30,000 would show as 31,350.
    EXPECT_EQ(page.Amount("Premium"), RoundAmount(bare * 1.045));
    EXPECT_EQ(page.Date("MaturityDate"), QDate(2045, 1, 10));
    EXPECT_GT(page.Amount("MaturityAmount"), 10'00'000);
    EXPECT_EQ(Calculate("tsPremium"), "");
    Enter(page, {{"TermRider", true}, {"TermRiderAmount", 3'00'000}});
    EXPECT_GT(page.Amount("Premium"), RoundAmount(bare * 1.045));
    page["SumAssured"] = 20'000;
    EXPECT_EQ(Calculate("tsPremium"), "stopped") << "the plan objects to so small a sum";
}

TEST_P(Calculators, ADangerousOccupationHasNoPriceWhereTheTariffLacksItsExtra)
{
    LoadRates();
    const Row page = Page("tsPremium");
    Enter(page, {{"Age", 35}, {"PlanInternalNo", 814}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 5'00'000}});
    const Money usual = page.Amount("Premium");
    page["ClassType"] = 3;
    EXPECT_GT(page.Amount("ClassExtra"), 0);
    // The extra is shown in a column of its own and is contained in the premium as well.
    EXPECT_EQ(page.Amount("Premium"), usual + page.Amount("ClassExtra"));
    // Emptying the Class1 rate takes away the price of class 2 too.
    db->Run("update BasicPremium set Class1 = null where PlanInternalNo = 814");
    plans::ForgetTariff();
    page["ClassType"] = 2;
    // The whole premium goes, not just the extra. What is left without it would be too low a price
    // for this life.
    EXPECT_FALSE(page.Has("Premium") || page.Has("ClassExtra"));
    EXPECT_EQ(page.Text("Note"), "The tariff has no extra for occupation class 2 of plan 814 at age 35 and term 20");
    EXPECT_EQ(Calculate("tsPremium"), page.Text("Note"));
    page["ClassType"] = QVariant();
    EXPECT_EQ(page.Amount("Premium"), usual);

    // The tariff of this plan knows no occupations.
    Enter(page, {{"PlanInternalNo", 905}, {"Term", 15}, {"SumAssured", 20'00'000}});
    const Money ofCancerCover = page.Amount("Premium");
    EXPECT_GT(ofCancerCover, 0);
    // A class typed for such a plan is no error and costs nothing.
    page["ClassType"] = 2;
    EXPECT_EQ(page.Amount("Premium"), ofCancerCover);
}

// The premium that is shown is then that without the rider.
TEST_P(Calculators, ALifeTooOldOrTooYoungForARiderIsToldSo)
{
    LoadRates();
    // person is the column whose age breaks the limit, name the rider's short name in the note,
    // and why the sentence that note and refusal share. The switch has to stand first in rider,
    // since the end of the loop turns it off by rider[0].
    const struct {
        int plan, age, term;
        Values rider;
        const char *person, *name, *why;
    } cases[] = {
        {832,
         10,
         15,
         {{"PremiumWaiver", true}, {"ProposerAge", 57}},
         "ProposerAge",
         "PWB",
         "The age of the proposer is outside the limits of the Premium Waiver Benefit."},
        {814, 17, 20, {{"TermRider", true}, {"TermRiderAmount", 2'00'000}}, "Age", "NTR", "The person insured is younger than the rider allows."},
        {903, 58, 22, {{"TermRider", true}, {"TermRiderAmount", 1'00'000}}, "Age", "TR", "The person insured is older than the rider allows."}};
    for (const auto& c : cases) {
        pages.Refresh();
        const Row page = Page("tsPremium");
        Enter(page, {{"Age", c.age}, {"PlanInternalNo", c.plan}, {"Term", c.term}, {"SumAssured", 2'00'000}});
        const Money bare = page.Amount("Premium");
        ASSERT_GT(bare, 0) << c.plan;
        Enter(page, c.rider);
        // The page still shows a price, that of the plan alone, though saving is refused.
        EXPECT_EQ(page.Amount("Premium"), bare) << c.plan;
        EXPECT_EQ(page.Text("Note"), QString("Without the rider %1: %2").arg(c.name, c.why));
        EXPECT_EQ(Calculate("tsPremium"), c.why);
        // 40 lies within the limits of all three riders. In two cases this also changes the age of
        // the insured, so bare is no measure any more, and the rider is switched off at the new
        // age to compare.
        page[c.person] = 40;
        EXPECT_EQ(page.Text("Note"), "");
        EXPECT_EQ(Calculate("tsPremium"), "") << answers.said.join('\n').toStdString();
        const Money with = page.Amount("Premium");
        page[c.rider[0].first] = false;
        EXPECT_GT(with, page.Amount("Premium")) << c.plan;
    }
}

TEST_P(Calculators, ATermRiderAboveTheSumAssuredIsObjectedTo)
{
    LoadRates();
    for (const int plan : {814, 812}) {    // 812 is a pension.
        pages.Refresh();
        const Row page = Page("tsPremium");
        Enter(page, {{"Age", 35}, {"PlanInternalNo", plan}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"SumAssured", 5'00'000}, {"TermRider", true}});
        // A rider equal to the sum assured is still allowed, one of twice the sum isn't.
        for (const auto& [amount, objection] : {std::pair(5'00'000, ""), {10'00'000, "stopped"}}) {
            page["TermRiderAmount"] = amount;
            EXPECT_EQ(Calculate("tsPremium"), objection) << plan << answers.said.join('\n').toStdString();
        }
        // The last thing said is the objection to the 10,00,000 of the second round.
        EXPECT_TRUE(answers.said.last().contains("basic sum assured")) << plan << answers.said.last().toStdString();
    }
}

TEST_P(Calculators, AskForAccidentCoverWhereThePlanHasSome)
{
    for (const char* name : {"tsPremium", "tsBackDate"}) {
        const Fields& fields = PageOf(pages, name).entity.pages[0].fields;
        // The search isn't checked, so both pages have to keep a field for this column in
        // pages[0].
        const Field& amount = *std::ranges::find(fields, "AccidentAmount", &Field::column);
        for (const auto& [plan, isAsked] : {std::pair(814, true), {904, false}, {822, false}}) {
            Page(name)["PlanInternalNo"] = plan;
            // The field carries the condition under which it is asked for. It is tried on the live
            // row, in which the test has set just the plan.
            EXPECT_EQ(amount.only->holds(Page(name)), isAsked) << name << ' ' << plan;
        }
    }
}

TEST_P(Calculators, APlanForADependantIsPricedByTheDependantsAge)
{
    db->Run("delete from BasicPremium114");
    // Two rates for the same life and term: 60 for a dependant of 0 to 9 years and 45 for one of
    // 10 to 99. The table was emptied before, so no other rate can blur the result.
    db->Transaction([&] {
        LoadRows(*db, "BasicPremium114",
                 {"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tChildAgeFrom\tChildAgeTo\tAmount\tClass1\tStartDate\tEndDate",
                  "114\t35\t20\t20\t0\t9\t60\t1\t1900-01-01\t9999-12-31", "114\t35\t20\t20\t10\t99\t45\t1\t1900-01-01\t9999-12-31"},
                 1);
    });
    plans::ForgetTariff();
    pages.Refresh();
    const Row page = Page("tsPremium");
    Enter(page, {{"Age", 35}, {"PlanInternalNo", 114}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"SumAssured", 2'00'000}});
    EXPECT_TRUE(page.Value("Premium").isNull());
    EXPECT_EQ(Calculate("tsPremium"), "Please enter Child Age");
    // 0 is an age and not an empty field, so a newborn is priced at the rate of 60.
    page["HandicapChildAge"] = 0;
    const Money newborn = page.Amount("Premium");
    // 25 falls into the second row, hence the lower premium at 45.
    page["HandicapChildAge"] = 25;
    EXPECT_GT(page.Amount("Premium"), 0);
    EXPECT_LT(page.Amount("Premium"), newborn);
}

TEST_P(Calculators, ATermThatEndsWithAChildhoodFollowsTheChildsAge)
{
    // The term ends when the child is 25: 25 - 5 = 20 and 25 - 10 = 15.
    for (const char* name : {"tsPremium", "tsVestedBonus", "tsSurrenderValue"}) {
        const Row page = Page(name);
        Enter(page, {{"Age", 35}, {"PlanInternalNo", 194}, {"HandicapChildAge", 5}});
        EXPECT_EQ(page.Int("Term"), 20) << name;
        page["HandicapChildAge"] = 10;
        EXPECT_EQ(page.Int("Term"), 15) << name;
    }
}

TEST_P(Calculators, AWomansCancerCoverIsPricedByHerOwnRates)
{
    LoadRates();
    pages.Refresh();
    const Row page = Page("tsPremium");
    Enter(page, {{"Age", 33}, {"PlanInternalNo", 905}, {"Term", 20}, {"PremiumPayiTerm", 20}, {"Mode", "Y"}, {"SumAssured", 10'00'000}});
    // The page takes the life for a man until a sex is typed.
    const Money ofMan = page.Amount("Premium");
    page["Sex"] = "F";
    const Money ofWoman = page.Amount("Premium");
    EXPECT_GT(ofWoman, ofMan);
    // A new age must not set the typed sex back, or the price would be a man's again.
    page["Age"] = 34;
    EXPECT_GT(page.Amount("Premium"), ofWoman) << "she is still a woman";
}

TEST_P(Calculators, AUnitLinkedPlanGetsASumThatItSellsForThePremium)
{
    LoadRates();
    const Row page = Page("tsPremium");
    Enter(page,
          {{"Age", 35}, {"PlanInternalNo", 835}, {"Term", 15}, {"PremiumPayiTerm", 15}, {"Mode", "Y"}, {"SumAssured", 1'000}, {"Premium", 50'000}});
    // The premium was typed after the sum and prevails: 1,000 is raised to 5,00,000, ten times the
    // premium of 50,000.
    EXPECT_EQ(page.Amount("SumAssured"), 5'00'000);
    EXPECT_EQ(page.Amount("Premium"), 50'000);
    EXPECT_EQ(Calculate("tsPremium"), "");
}

// In most the client chooses it. Plan 140 has rates, and plans 901 and 902 cost what the benefits of the family do.
TEST_P(Calculators, AUnitLinkedPlanAsksForThePremiumThatTheClientChooses)
{
    sample::LoadTariffOfEveryPlan(*db);
    // 0 stands for a plan whose premium the page can't work out and has to ask for. The other
    // figures must come out exactly.
    for (const auto& [plan, premium] : {std::pair(835, 0), {180, 0}, {140, 36'000}, {901, 12'000}, {902, 12'000}}) {
        const QString asks = premium ? "" : "Please enter Premium";
        pages.Refresh();
        const Row page = Page("tsPremium");
        Enter(page, {{"CommencementDate", QDate(2010, 6, 15)}, {"Age", 32}, {"PlanInternalNo", plan}});
        // Terms are typed just where the plan has left them open.
        if (!page.Has("Term")) page["Term"] = 20;
        if (!page.Has("PremiumPayiTerm")) page["PremiumPayiTerm"] = page.Value("Term");
        Enter(page, {{"Mode", "Y"}, {"SumAssured", 4'00'000}});
        EXPECT_EQ(page.Amount("Premium"), premium) << plan;
        EXPECT_EQ(Calculate("tsPremium"), asks) << plan;
        EXPECT_EQ(page.Text("Note").isEmpty(), plan != 140) << "the tariff has no mortality rates for this one alone";
        // A typed 0 counts as no premium, so the page asks for it as before.
        if (!premium) page["Premium"] = 0;
        EXPECT_EQ(Calculate("tsPremium"), asks) << plan;
    }
}

TEST_P(Calculators, APensionFollowsTheAmountTypedLast)
{
    LoadRates();
    const Row page = Page("tsPremium");
    // The premium of this plan is its purchase price, so typing one fills the other, and the
    // annuity follows.
    Enter(page, {{"Age", 60}, {"PlanInternalNo", 189}, {"Premium", 10'00'000}});
    const Money annuity = page.Amount("Annuity");
    ASSERT_GT(annuity, 0);
    EXPECT_EQ(page.Amount("SumAssured"), 10'00'000);
    page["AnnuityMode"] = "Y";
    // A pension paid once a year comes later than twelve monthly payments and is worth more than
    // their sum.
    EXPECT_GT(page.Amount("Annuity"), annuity * 12);
    // Typing the annuity turns the calculation round: twice the pension needs about twice the
    // price. The tolerance of 30,000 is there because the price need not grow in exact proportion.
    page["Annuity"] = page.Amount("Annuity") * 2;
    EXPECT_NEAR(page.Amount("SumAssured").ToDouble(), 20'00'000, 30'000);
    page["SumAssured"] = 5'00'000;
    EXPECT_EQ(page.Amount("Premium"), 5'00'000);
}

// The fund of plan 172 buys its annuity ten years later.
TEST_P(Calculators, TheWorkingsTellHowPremiumAndAnnuityComeAbout)
{
    LoadRates();
    const Fields& fields = PageOf(pages, "tsPremium").entity.pages[0].fields;
    const Field& annuity = *std::ranges::find(fields, "Suggested Annuity :", &::Field::caption);
    // 189 pays its pension at once and needs no term. 172 needs one, as its pension starts when
    // the term is over.
    for (const auto& [plan, age] : {std::pair(172, 30), {189, 60}}) {
        pages.Refresh();
        const Row page = Page("tsPremium");
        Enter(page, {{"CommencementDate", QDate(2009, 6, 1)}, {"Age", age}, {"PlanInternalNo", plan}});
        if (plan == 172) Enter(page, {{"Term", 10}, {"PremiumPayiTerm", 10}});
        page["Premium"] = 50'000;
        // The button tells its working to the user, so it arrives as the last entry of
        // answers.said. The figure at its end has to be the annuity on the page, with two
        // decimals.
        annuity.press->run(page, desk);
        EXPECT_GT(page.Amount("Annuity"), 0);
        EXPECT_TRUE(answers.said.last().endsWith(" : " + page.Amount("Annuity").ToText() + ".00")) << qPrintable(answers.said.last());
        std::ranges::find(fields, "Premium :", &::Field::caption)->press->run(page, desk);
        // One comparison serves both plans: 172 must give this sentence and 189 must give another.
        EXPECT_EQ(answers.said.last() == "In this plan the client chooses the premium.", plan == 172);
    }
}

TEST_P(Calculators, APensionForAPremiumIsTheSameInWhateverOrderItIsTyped)
{
    LoadRates();
    // Each round starts from emptied pages, so that nothing left by one order of typing helps the
    // next.
    const auto found = [&](const Values& typed) {
        pages.Refresh();
        const Row page = Page("tsPremium");
        Enter(page, {{"Age", 36}, {"PlanInternalNo", 818}, {"Term", 20}});
        Enter(page, typed);
        return std::tuple(page.Amount("SumAssured"), page.Amount("AccidentAmount"), page.Amount("Annuity"));
    };
    const auto usual = found({{"Mode", "H"}, {"Premium", 50'000}});
    EXPECT_EQ(found({{"Premium", 50'000}, {"Mode", "H"}}), usual);
    // The age goes to 30 and back to 36. A figure kept from the detour would show as a difference.
    EXPECT_EQ(found({{"Mode", "H"}, {"Premium", 50'000}, {"Age", 30}, {"Age", 36}}), usual);
}

TEST_P(Calculators, TheYieldIsThatAtWhichThePremiumsGrowToTheReturns)
{
    const Row page = Page("tsYield");
    page["Term"] = 20;
    RecordSet& years = page.Lines("Year");
    // A term of 20 needs 21 rows: premiums stand in rows 0 to 19, and row 20 takes what comes back
    // at the end.
    ASSERT_EQ(years.Count(), 21);
    years.At(0)["AnnualPremium"] = 10'000;
    EXPECT_EQ(years.At(1).Amount("AnnualPremium"), 0) << "one year's premium can be changed alone";
    years.At(20)["AnnualPremium"] = 5'000;
    // Copies the first premium down to the last paying year. Row 20 loses the 5,000 typed before,
    // as no premium is due once the term is over.
    calculator::FillDownYieldColumn(years.At(0));
    EXPECT_EQ(years.At(19).Amount("AnnualPremium"), 10'000);
    EXPECT_EQ(years.At(20).Amount("AnnualPremium"), 0);
    // 20 premiums of 10,000 make 2,00,000. So 3,00,000 back is a gain, of 3.72 % a year, and
    // 1,00,000 back is a loss.
    for (const auto& [back, yield] : {std::pair{3'00'000, 3.72}, {4'00'000, 6.22}, {1'00'000, -7.19}, {8'00'000, 11.9}}) {
        years.At(20)["ReturnValue"] = back;
        EXPECT_EQ(page.Amount("Yield"), Money(yield)) << back;
    }
    const Money yield = page.Amount("Yield");
    // The shorter term cuts rows off. After the way back the premiums have to stand in them again
    // without typing, and just the return is entered once more.
    page["Term"] = 10;
    page["Term"] = 20;    // It was a slip.
    years.At(20)["ReturnValue"] = 8'00'000;
    EXPECT_EQ(page.Amount("Yield"), yield);
    years.At(0)["AnnualPremium"] = 0;
    // With no premium paid there is no rate to work out, so the yield is empty and not 0.
    calculator::FillDownYieldColumn(years.At(0));
    EXPECT_TRUE(page.Value("Yield").isNull());
    EXPECT_NE(RefusalOf([&] { page["Term"] = 101; }), "");
}

TEST_P(Calculators, TheLateFeeFollowsTheInstalmentsPaid)
{
    const Row page = Page("tsLateFee");
    Enter(page, {{"CommencementDate", QDate(2015, 1, 15)},
                 {"PlanInternalNo", 814},
                 {"PremiumPayiTerm", 20},
                 {"Premium", 10'000},
                 {"FUP", QDate(2019, 1, 15)},
                 {"CalculationDate", QDate(2021, 3, 31)}});
    // 15 January of 2019, 2020 and 2021 have passed. No mode was typed, and the premium counts as
    // yearly.
    EXPECT_EQ(page.Int("InstallmentsDue"), 3);
    // 28 days after the day of calculation.
    EXPECT_EQ(page.Date("LateFeeUpto"), QDate(2021, 4, 28));
    // 2.25 % of three premiums of 10,000. Premiums and tax together are the 30,675 in the total.
    EXPECT_EQ(page.Amount("ServiceTax"), 675);
    const Money fee = page.Amount("LateFee");
    ASSERT_GT(fee, 0);
    EXPECT_EQ(page.Amount("TotalDue"), 30'675 + fee + page.Amount("LateFeeServiceTax"));
    // Typing how many are paid lowers the fee but leaves the count of those due at three.
    page["InstallmentsPaid"] = 1;
    EXPECT_EQ(page.Int("InstallmentsDue"), 3);
    EXPECT_LT(page.Amount("LateFee"), fee);
    // Of the 20 yearly premiums those of 2015 to 2018 are paid, so 17 is one too many.
    EXPECT_EQ(RefusalOf([&] { page["InstallmentsPaid"] = 17; }), "Invalid No of Installment") << "16 are left";
    // A day before the first unpaid premium, when nothing is owed yet.
    page["CalculationDate"] = QDate(2018, 12, 1);
    EXPECT_EQ(page.Amount("TotalDue"), 0);
    // From one date to the other it is exactly six years, which is already too long.
    Enter(page, {{"FUP", QDate(2021, 1, 15)}, {"CalculationDate", QDate(2027, 1, 15)}});
    EXPECT_EQ(page.Int("InstallmentsDue"), 0) << "the tables of interest end after six years";
}

TEST_P(Calculators, AnEmptiedPremiumFollowsFromThePurchasePriceAgain)
{
    LoadRates();
    const Row page = Page("tsPremium");
    Enter(page, {{"Age", 50}, {"PlanInternalNo", 189}, {"SumAssured", 5'00'000}});
    const Money premium = page.Amount("Premium"), annuity = page.Amount("Annuity");
    ASSERT_TRUE(premium > 0 && annuity > 0) << page.Text("Note").toStdString();
    // Emptying a result doesn't ask for none: the page works it out from the 5,00,000 once more,
    // and the note stays empty.
    for (const char* emptied : {"Premium", "Annuity"}) {
        page[emptied] = QVariant();
        EXPECT_EQ(std::tuple(page.Amount("Premium"), page.Amount("Annuity"), page.Text("Note")), std::tuple(premium, annuity, QString())) << emptied;
    }
}

// A new book lacks the rates of bonus and of mortality.
TEST_P(Calculators, AMaturityAmountThatLacksRatesSaysSo)
{
    const Row page = Page("tsPremium");
    Enter(page, {{"Age", 5}, {"PlanInternalNo", 834}, {"Term", 20}, {"PremiumPayiTerm", 15}, {"SumAssured", 5'00'000}});
    // The premium can be had without those rates. Just the maturity amount stays empty, and the
    // note says why.
    EXPECT_GT(page.Amount("Premium"), 0);
    EXPECT_FALSE(page.Has("MaturityAmount"));
    EXPECT_TRUE(page.Text("Note").startsWith("The tariff lacks rates of plan 834"));
    Enter(page, {{"Age", 45}, {"PlanInternalNo", 835}, {"Term", 15}, {"PremiumPayiTerm", 15}, {"Premium", 50'000}});
    // 15 premiums of 50,000 are 7,50,000. For this plan the page still names an amount, which lies
    // above that, and tells in the note which rates it did without.
    EXPECT_GT(page.Amount("MaturityAmount"), 7'50'000);
    EXPECT_TRUE(page.Text("Note").startsWith("The tariff has no mortality rates for plan 835")) << page.Text("Note").toStdString();
}

TEST_P(Calculators, NoPremiumIsOwedAfterTheLastOne)
{
    // Premiums begin on 1 June 2012. Over 10 years the last yearly one is due on 1 June 2021, the
    // last quarterly one on 1 March 2022 and the last monthly one on 1 May 2022. Counted from fup
    // that makes 1, 2 and 2, however late the calculation. Over 20 years 2021 to 2026 make 6.
    const struct {
        const char* mode;
        int ppt;
        QDate fup;
        int due;
    } cases[]{{"Y", 10, {2021, 6, 1}, 1}, {"Q", 10, {2021, 12, 1}, 2}, {"M", 10, {2022, 4, 1}, 2},
              {"Y", 10, {2022, 6, 1}, 0}, {"Y", 20, {2021, 6, 1}, 6},  {"P", 1, {2013, 6, 1}, 0}};
    for (const auto& c : cases) {
        const Row page = Page("tsLateFee");
        Enter(page, {{"CommencementDate", QDate(2012, 6, 1)},
                     {"PlanInternalNo", 814},
                     {"PremiumPayiTerm", c.ppt},
                     {"Mode", c.mode},
                     {"Premium", 10'000},
                     {"FUP", c.fup},
                     {"CalculationDate", QDate(2026, 12, 26)}});
        EXPECT_EQ(page.Int("InstallmentsDue"), c.due) << c.mode << ' ' << c.ppt << ' ' << c.fup.toString(Qt::ISODate).toStdString();
    }
}

TEST_P(Calculators, BackDatingComparesBothPremiums)
{
    Enter(Page("tsBackDate"), {{"CommencementDate", Today()}, {"Age", 40}, {"PlanInternalNo", 904}, {"SumAssured", 2'00'000}});
    EXPECT_EQ(Page("tsBackDate").Text("Result"), "The tariff has no rate for plan 904 at age 40 and term 40") << "nobody has told a name";
    pages.Refresh();
    LoadRates();
    const Row page = Page("tsBackDate");
    Enter(page, {{"BirthDate", QDate(1986, 4, 10)}, {"SumAssured", 10'00'000}});    // No plan yet is no error.
    EXPECT_TRUE(Calculate("tsBackDate").startsWith("Please enter Date of Commencement , Plan No, Term"));
    Enter(page, {{"CommencementDate", Today()}, {"PlanInternalNo", 814}, {"Term", 20}});
    EXPECT_EQ(page.Int("Age"), 41);
    // The suggested date lies far enough back for the life to count as a year younger: 41 today,
    // 40 in the second line of the working.
    const QDate suggested = page.Date("SuggestedDOC");
    ASSERT_LT(suggested, Today());
    const QStringList steps = page.Text("Result").split('\n');
    ASSERT_EQ(steps.size(), 8);
    EXPECT_TRUE(steps[1].endsWith(") : 40"));
    const auto figure = [&](int step) { return Money::FromText(steps[step].section(' ', -1)); };
    EXPECT_LT(figure(3), figure(0));
    EXPECT_EQ(figure(7), (figure(0) - figure(3)) * 20 - figure(6));
    // A date typed by the user outlasts a new sum assured, but a new date of commencement brings
    // the page's own suggestion back.
    page["SuggestedDOC"] = QDate(2026, 5, 1);
    page["SumAssured"] = 5'00'000;
    EXPECT_EQ(page.Date("SuggestedDOC"), QDate(2026, 5, 1));
    page["CommencementDate"] = Today().addDays(1);
    EXPECT_EQ(page.Date("SuggestedDOC").month(), suggested.month());

    EXPECT_EQ(page.Amount("AccidentAmount"), Money(5'00'000));
    page["Age"] = 12;
    EXPECT_EQ(page.Amount("AccidentAmount"), Money()) << "children have none";
    Enter(page, {{"Age", 36}, {"PlanInternalNo", 818}, {"Term", 24}});
    EXPECT_TRUE(page.Text("Result").startsWith("Premium : ")) << qPrintable(page.Text("Result"));
}

TEST_P(Calculators, MedicalTestsCountTheCoverOfTheLastTwoYears)
{
    const Row page = Page("tsMedical");
    page["Age"] = 30;
    EXPECT_EQ(Calculate("tsMedical"), "Please enter Proposed Detail");
    Enter(page.Lines("Proposed").Add(), {{"PlanInternalNo", 814}, {"SumAssured", 10'00'000}});
    EXPECT_TRUE(page.Text("Requirements").endsWith("(Age : 30)\nFMR"));
    const Row previous = page.Lines("Previous").Add();
    Enter(previous, {{"CommencementDate", Today().addYears(-1)}, {"PlanInternalNo", 814}, {"SumAssured", 10'00'000}});
    // Both sums count together: 10,00,000 alone asks for FMR, and another 10,00,000 taken a year
    // ago adds four tests.
    EXPECT_TRUE(page.Text("Requirements").endsWith("FMR, LIPID, RUA, HB%, HIV"));
    // Three years ago is outside the two years that count, so the list shrinks again.
    previous["CommencementDate"] = Today().addYears(-3);
    EXPECT_TRUE(page.Text("Requirements").endsWith("\nFMR"));

    page["Age"] = 48;
    Enter(previous, {{"CommencementDate", Today().addYears(-1)}, {"PlanInternalNo", 904}, {"SumAssured", 4'00'000}});
    EXPECT_TRUE(page.Text("Requirements").endsWith("\nFMR, ECG, RUA, SBT13, HB%")) << "The tests of a health policy were done when it was taken.";
    previous["CommencementDate"] = Today().addYears(-3);
    Enter(page.Lines("Proposed").At(0), {{"PlanInternalNo", 904}, {"SumAssured", 4'00'000}});
    EXPECT_TRUE(page.Text("Requirements").endsWith("FMR, FBS, RUA")) << "by the chart for health plans";
    // The same separation the other way round: 40,00,000 of life cover doesn't add a test to the
    // proposal of a health plan.
    Enter(previous, {{"CommencementDate", Today().addYears(-1)}, {"PlanInternalNo", 814}, {"SumAssured", 40'00'000}});
    EXPECT_TRUE(page.Text("Requirements").endsWith("\nFMR, FBS, RUA")) << "So were those of a life policy.";
    previous["CommencementDate"] = Today().addYears(-3);

    // Half a policy says nothing of the cover.
    const Row proposed = page.Lines("Proposed").Add();
    // Completes the earlier policy, so that in the loop the one emptied column is what is wrong
    // with it.
    Enter(previous, {{"PremiumPayiTerm", 20}, {"Premium", 50'000}});
    for (const auto& [row, column] :
         {std::pair(previous, "CommencementDate"), {previous, "SumAssured"}, {previous, "PremiumPayiTerm"}, {proposed, "PlanInternalNo"}}) {
        // The last case is a sum without a plan, in a row that was empty until then.
        if (row == proposed) row["SumAssured"] = 5'00'00'000;
        const QVariant value = row.Value(column);
        row[column] = QVariant();
        // One incomplete row empties the whole list, since a list drawn up without its cover could
        // name too few tests.
        EXPECT_EQ(page.Text("Requirements"), "") << column;
        EXPECT_TRUE(Calculate("tsMedical").endsWith(" must have a value")) << column;
        // Put back, so that the next round again has one gap and not two.
        row[column] = value;
    }
    // With its plan known, the proposal of 5,00,00,000, or 50 million, counts and calls for CTMT.
    proposed["PlanInternalNo"] = 814;
    EXPECT_TRUE(page.Text("Requirements").contains("CTMT"));

    // A conversion has reduced the client's policy, and its rider with it.
    const int policy = 500;
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", policy}, {"Date", Today().addYears(-1)}, {"Type", "POL"}});
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", policy}, {"HolderInternalNo", client}, {"PlanInternalNo", 814}, {"SumAssured", 1'00'000}});
    // The rider's own row still says 25,00,000. The page has to limit it to the 1,00,000 that the
    // policy itself is for.
    Put(*db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", 1},
         {"PolicyPropInternalNo", policy},
         {"RiderInternalNo", plans::newTermRider},
         {"HolderInternalNo", client},
         {"SumAssured", 25'00'000}});
    SellOn(*db, policy, {{"SumAssured", 25'00'000}}, Today());
    page["MemberInternalNo"] = client;
    EXPECT_EQ(page.Lines("Previous").At(0).Amount("RiderSumAssured"), 1'00'000);
}

// Yearly premiums of 10,000 for 20 years from 2016 on, all paid until a conversion changes them in 2026.
TEST_P(Calculators, AConvertedPolicyHasItsOwnPremiumsAndRiders)
{
    // premiums lists years 8 to 14, and the conversion falls in year 10, so the third figure is
    // the first new one. A single premium shows as 70000 followed by zeros. In the first case the
    // rider falls to 50000 with the sum assured; in the others it keeps its 100000.
    const struct {
        Values changes;
        int years;
        const char *premiums, *rider;
    } cases[] = {{{{"SumAssured", 50'000}, {"Premium", 6'000}}, 20, "10000 10000 6000 6000 6000 6000 6000", "50000"},
                 {{{"Term", 15}, {"PremiumPayingTerm", 15}, {"Premium", 18'000}}, 15, "10000 10000 18000 18000 18000 18000 18000", "100000"},
                 {{{"Mode", "P"}, {"PremiumPayingTerm", 1}, {"Premium", 70'000}}, 20, "10000 10000 70000 0 0 0 0", "100000"}};
    for (int policy = 0; const auto& c : cases) {
        // Both numbers are keys of InsuranceTransaction, so the conversions are set apart: policy
        // 1 gets conversion 101.
        const int conversion = ++policy + 100;
        const QDate begun(2016, 3, 15), from = begun.addYears(10);
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", policy}, {"Date", begun}, {"Type", "POL"}});
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", conversion}, {"Date", from}, {"Type", "CON"}});
        Put(*db, "PolicyProposal",
            {{"PolicyPropInternalNo", policy},
             {"HolderInternalNo", client},
             {"PlanInternalNo", 814},
             {"Term", 20},
             {"PremiumPayiTerm", 20},
             {"Mode", "Y"},
             {"SumAssured", 1'00'000},
             {"Premium", 10'000},
             {"LastUnPaidPremium", from}});
        Put(*db, "PolicyProposalRider",
            {{"PolicyProposalRiderInternalNo", policy},
             {"PolicyPropInternalNo", policy},
             {"RiderInternalNo", plans::newTermRider},
             {"HolderInternalNo", client},
             {"SumAssured", 1'00'000},
             {"Term", 15},
             {"PremiumPayingTerm", 15}});
        // The dues are posted twice, first as the policy was sold and again once the conversion is
        // stored. The second posting must leave the premiums before the conversion at 10,000.
        ledger::spPostPremiumDue(*db, {policy});
        Values changes = c.changes;
        changes.insert(changes.end(), {{"ConversionInternalNo", conversion}, {"PolicyPropInternalNo", policy}, {"ApplicableFrom", from}});
        Put(*db, "Conversion", changes);
        ledger::spPostPremiumDue(*db, {policy});
        pages.ShowPolicy(policy);
        RecordSet& years = Page("tsYield").Lines("Year");
        // One row more than the term after the conversion: 16 where it is cut to 15, which still
        // reaches past year 14.
        ASSERT_EQ(years.Count(), c.years + 1);
        QStringList premiums;
        for (int year = 8; year < 15; ++year) premiums << years.At(year).Amount("AnnualPremium").ToText();
        EXPECT_EQ(premiums.join(' '), c.premiums);
        EXPECT_EQ(Page("tsPremium").Amount("TermRiderAmount").ToText(), c.rider);
    }
}

// These tests look up stored policies by their traits. A policy that one test changes can be
// picked by another, so changes that would matter there are put back.
class CalculatorOnPolicies : public sample::SampleTest {};
BOTH_ENGINES(CalculatorOnPolicies);

TEST_P(CalculatorOnPolicies, APolicyChosenOnOnePageFillsTheOthers)
{
    Answers answers;
    Calculator pages(db);
    const auto page = [&](const char* name) { return PageOf(pages, name).Set().Current(); };
    // Looks for a policy with bonus and surrender value: yearly, in force, begun before 2020, and
    // its holder then more than 228 months, or 19 years, old.
    const int key = db.Int("select min(PolicyPropInternalNo) from PolicyProposal join Member on MemberInternalNo = HolderInternalNo "
                           "join InsuranceTransaction on TransactionInternalNo = PolicyPropInternalNo "
                           "where PlanInternalNo in (14, 149, 814, 815) and PolicyStatus = 'I' and Date < '2020-01-01' and Mode = 'Y' and "
                           "MonthsBetween(BirthDate, Date) > 12 * 19");
    const TdmPolicy policy(key);
    // Ends the test if the tariff doesn't know the plan, since the plan is used through this
    // pointer further down.
    ASSERT_TRUE(policy.plan);
    // Setting the key on one page is enough; the checks that follow read the others.
    page("tsVestedBonus")["PolicyPropInternalNo"] = key;
    EXPECT_EQ(page("tsPremium").Int("PolicyPropInternalNo"), key);
    // At least the stored premium, as the page can add tax to it.
    EXPECT_GE(page("tsPremium").Amount("Premium"), policy.Premium);
    EXPECT_GT(policy.NomineeAge, 0);
    EXPECT_FALSE(page("tsPremium").Has("HandicapChildAge")) << "another plan would take the nominee's for a child's";
    EXPECT_EQ(page("tsVestedBonus").Amount("VestedBonus"), policy.plan->CalcVestedBonus({policy}));
    EXPECT_GT(page("tsVestedBonus").Amount("VestedBonus"), 0);
    EXPECT_GT(page("tsSurrenderValue").Amount("SurrenderValue"), page("tsSurrenderValue").Amount("LoanAvailable"));
    EXPECT_GT(page("tsSurrenderValue").Amount("LoanAvailable"), 0);
    EXPECT_EQ(page("tsLateFee").Int("InstallmentsDue"), policy.CountUpTo(Today()));
    EXPECT_EQ(page("tsYield").Lines("Year").Count(), policy.Term + 1);
    for (const char* name : {"tsPremium", "tsVestedBonus", "tsSurrenderValue", "tsLateFee"})
        EXPECT_NO_THROW(PageOf(pages, name).FormSave()) << name << qPrintable(answers.said.join('\n'));

    page("tsMedical")["MemberInternalNo"] = policy.HolderInternalNo;
    // Policies count on which he is the joint life, not just those that he holds.
    EXPECT_EQ(
        page("tsMedical").Lines("Previous").Count(),
        db.Int("select count(*) from PolicyProposal where :life in (HolderInternalNo, JointHolderInternalNo)", {{"life", policy.HolderInternalNo}}));

    page("tsMedical")["MemberInternalNo"] = QVariant();
    EXPECT_EQ(page("tsMedical").Lines("Previous").Count(), 0) << "they were the last client's";

    db.Run("update Member set BirthDate = null, AssumedBirthDate = :born where MemberInternalNo = :life",
           {{"born", Today().addYears(-41)}, {"life", policy.HolderInternalNo}});
    // The client is taken off and put on again, so that the page reads his changed record.
    for (const QVariant& life : {QVariant(), QVariant(policy.HolderInternalNo)}) page("tsMedical")["MemberInternalNo"] = life;
    EXPECT_EQ(page("tsMedical").Int("Age"), 41) << "of a client whose birth date nobody knows";
    pages.ShowPolicy(policy.PolicyPropInternalNo);
    // The assumed date gives an age for the medical tests, but it isn't shown as if it were the
    // birth date.
    for (const char* name : {"tsPremium", "tsVestedBonus", "tsSurrenderValue", "tsMedical"}) EXPECT_FALSE(page(name).Has("BirthDate")) << name;
    EXPECT_GT(page("tsSurrenderValue").Amount("SurrenderValue"), 0);
    EXPECT_NO_THROW(PageOf(pages, "tsSurrenderValue").FormSave()) << qPrintable(answers.said.join('\n'));

    // Every kind of policy of the book loads without a word.
    for (QSqlQuery first = db.Run("select min(PolicyPropInternalNo) from PolicyProposal group by PlanInternalNo"); first.next();) {
        pages.ShowPolicy(first.value(0).toInt());
        EXPECT_GT(page("tsPremium").Amount("Premium"), 0) << page("tsPremium").Int("PlanInternalNo");
    }
    // answers has listened since the start of the test, so this also proves that none of the saves
    // above has said anything.
    EXPECT_EQ(answers.said, QStringList());
    pages.Refresh();
    EXPECT_FALSE(page("tsLateFee").Has("PlanInternalNo") || page("tsYield").Lines("Year").Count());
}

TEST_P(CalculatorOnPolicies, APolicyThatIsCorrectedIsShownAnew)
{
    Calculator pages(db);
    const int policy = db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PolicyStatus = 'I' and SumAssured > 0");
    pages.ShowPolicy(policy);
    const auto page = [&] { return PageOf(pages, "tsSurrenderValue").Set().Current(); };
    const Money sum = page().Amount("SumAssured");
    const Row medical = PageOf(pages, "tsMedical").Set().Current();
    medical["MemberInternalNo"] = TdmPolicy(policy).HolderInternalNo;
    const auto held = [&] {
        Money cover;
        for (const Row& line : medical.Lines("Previous").Rows()) cover += line.Amount("SumAssured");
        return cover;
    };
    const Money cover = held();
    // The SQL goes past the pages, so Tell() has to name the column that has changed.
    const auto correct = [&](const char* change, const char* column) {
        db.Run(QString("update PolicyProposal set ") + change + " where PolicyPropInternalNo = :policy", {{"policy", policy}});
        db.Tell({column});
    };
    page()["SumAssured"] = sum * 3;    // what if
    // Sets a column to itself. The notice comes, but the stored sum is the old one, so what the
    // user was trying out stays.
    correct("PolicyNo = PolicyNo", "PolicyProposal.SumAssured");
    EXPECT_EQ(page().Amount("SumAssured"), sum * 3);
    // This time the stored sum is a new one and replaces the trial value.
    correct("SumAssured = 2 * SumAssured", "PolicyProposal.SumAssured");
    EXPECT_EQ(page().Amount("SumAssured"), sum * 2);
    // The doubled policy adds its former sum once more, so the list of earlier policies was read
    // again too.
    EXPECT_EQ(held(), cover + sum) << "the medical tests go by it";
    Put(db, "PolicyProposalRider",
        {{"PolicyProposalRiderInternalNo", db.GetNextId("PolicyProposalRider")},
         {"PolicyPropInternalNo", policy},
         {"RiderInternalNo", plans::illnessWaiver},
         {"HolderInternalNo", db.Value("select HolderInternalNo from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}})},
         {"SumAssured", 1'234}});
    db.Tell({"PolicyProposalRider"});
    EXPECT_TRUE(PageOf(pages, "tsPremium").Set().Current().Text("OtherRiders").endsWith(":1234"));

    // After the refresh no policy is on the page, and a notice must not bring one back.
    pages.Refresh();
    correct("SumAssured = 2 * SumAssured", "PolicyProposal.SumAssured");
    EXPECT_FALSE(page().Has("SumAssured"));
}

TEST_P(CalculatorOnPolicies, TheYieldCountsWhatEachYearHasCost)
{
    // A conversion that changed the mode shows whether each year goes by its own mode and premium.
    RecordSet converted(db, "select h.PolicyPropInternalNo, h.Mode, h.Premium from ConversionHistory as h join PolicyProposal as p "
                            "on p.PolicyPropInternalNo = h.PolicyPropInternalNo where h.Mode <> p.Mode order by 1");
    converted.Open();
    const Row before = converted.At(0);
    const TdmPolicy policy(before.Int("PolicyPropInternalNo"));
    Calculator pages(db);
    pages.ShowPolicy(policy.PolicyPropInternalNo);
    RecordSet& years = PageOf(pages, "tsYield").Set().Current().Lines("Year");
    // Year 0 goes by the terms before the conversion, the last paying year by those of today, and
    // the year after it costs nothing.
    EXPECT_EQ(years.At(0).Amount("AnnualPremium"), GetAnnualisedAmount(before.Text("Mode"), before.Amount("Premium")));
    EXPECT_EQ(years.At(policy.PremiumPayingTerm - 1).Amount("AnnualPremium"), GetAnnualisedAmount(policy.Mode, policy.Premium));
    EXPECT_EQ(years.At(policy.PremiumPayingTerm).Amount("AnnualPremium"), Money());
}

TEST_P(CalculatorOnPolicies, APolicyCostsItsPremiumAlsoWithRidersThatThePageLacks)
{
    Calculator pages(db);
    const Row page = PageOf(pages, "tsPremium").Set().Current();
    const int key = db.Int("select min(PolicyPropInternalNo) from PolicyProposalRider join PolicyProposal using (PolicyPropInternalNo) "
                           "where PlanInternalNo = 814 and RiderInternalNo = 11");
    const Money before = db.Amount("select Premium from PolicyProposal where PolicyPropInternalNo = :key", {{"key", key}});
    pages.ShowPolicy(key);
    EXPECT_EQ(page.Amount("Premium"), before);
    // Copies the policy's rider 11 as a rider 12 of 1,00,000, with 0 as its stored premium. A
    // higher price on the page therefore has to come from the tariff.
    db.Run("insert into PolicyProposalRider (PolicyPropInternalNo, PolicyProposalRiderInternalNo, RiderInternalNo, SumAssured, Term, "
           "PremiumPayingTerm, Premium, HolderInternalNo) select PolicyPropInternalNo, 99, 12, 100000, Term, PremiumPayingTerm, 0, HolderInternalNo "
           "from PolicyProposalRider where PolicyPropInternalNo = :key and RiderInternalNo = 11",
           {{"key", key}});
    pages.ShowPolicy(key);
    EXPECT_GT(page.Amount("Premium"), before);
    EXPECT_EQ(page.Text("Note"), "New Critical Illness : 1,00,000");
    // These riders belong to the policy as it was sold, so another plan drops them from the note.
    page["PlanInternalNo"] = 820;
    EXPECT_EQ(page.Text("Note"), "");
}

// A policy may have either. Another sum leaves it as it is, and a typed amount takes the place of the rider.
TEST_P(CalculatorOnPolicies, AccidentsAreCoveredOnce)
{
    Calculator pages(db);
    const Row page = PageOf(pages, "tsPremium").Set().Current();
    const int key = db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 814 and AccidentAmount > 0");
    const Money amount = db.Amount("select AccidentAmount from PolicyProposal where PolicyPropInternalNo = :key", {{"key", key}});
    // Turns a policy with accident cover in its own column into one that has it as a rider.
    db.Run("update PolicyProposal set AccidentAmount = 0 where PolicyPropInternalNo = :key", {{"key", key}});
    Put(db, "PolicyProposalRider",
        {{"PolicyPropInternalNo", key}, {"PolicyProposalRiderInternalNo", 98}, {"RiderInternalNo", plans::accidentRider}, {"SumAssured", 1'00'000}});
    const auto calculate = [&] { return RefusalOf([&] { PageOf(pages, "tsPremium").FormSave(); }); };
    pages.ShowPolicy(key);
    // Number and sum of the rider, joined by a colon.
    ASSERT_EQ(page.Text("OtherRiders"), "6:100000");
    EXPECT_FALSE(page.Text("Note").contains("Without the rider")) << page.Text("Note").toStdString();
    page["SumAssured"] = page.Amount("SumAssured") * 2;
    // If the new sum filled this amount in, accidents would be covered twice.
    EXPECT_EQ(page.Amount("AccidentAmount"), 0);
    const Money premium = page.Amount("Premium");
    page["AccidentAmount"] = 50'000;
    EXPECT_EQ(page.Text("OtherRiders"), "");
    // Were the rider still charged beside the typed 50,000, the premium would have grown by the
    // price of that cover.
    EXPECT_LT(page.Amount("Premium"), premium + 50);
    EXPECT_EQ(calculate(), "");
    page["AccidentAmount"] = page.Amount("SumAssured") + 1'000;
    EXPECT_TRUE(calculate().startsWith("With this sum assured the plan covers accidents for "));
    db.Run("delete from PolicyProposalRider where PolicyProposalRiderInternalNo = 98");    // Other tests read the book, too.
    db.Run("update PolicyProposal set AccidentAmount = :amount where PolicyPropInternalNo = :key",
           {{"amount", QVariant::fromValue(amount)}, {"key", key}});
}

// Its sum isn't one that the plan sells.
TEST_P(CalculatorOnPolicies, APolicyKeepsTheTermRiderThatItWasSoldWith)
{
    Answers answers;
    Calculator pages(db);
    EntityModule& module = PageOf(pages, "tsPremium");
    pages.ShowPolicy(db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 149 and PolicyPropInternalNo in "
                            "(select PolicyPropInternalNo from PolicyProposalRider)"));
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "") << answers.said.join('\n').toStdString();
    const Row page = module.Set().Current();
    // The odd sum passes as long as it is the one that was sold. Once it is changed, the plan's
    // rules apply again.
    page["TermRiderAmount"] = page.Amount("TermRiderAmount") + 1'000;
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "stopped");
}

// The family of a health policy and an accident cover that the plan has without being asked belong to the price.
TEST_P(CalculatorOnPolicies, AnotherModeAndBackCostsThePremiumOfThePolicy)
{
    Calculator pages(db);
    const Row page = PageOf(pages, "tsPremium").Set().Current();
    // Both counters guard against a query that finds too little: at least five policies, one of
    // them a woman's, must have gone through the loop.
    int tried = 0, women = 0;
    for (QSqlQuery policy = db.Run("select min(PolicyPropInternalNo) from PolicyProposal join Member on MemberInternalNo = HolderInternalNo "
                                   "where Mode = 'Y' and PlanInternalNo in (150, 164, 814, 822, 823, 904) group by PlanInternalNo, Sex");
         policy.next(); ++tried) {
        pages.ShowPolicy(policy.value(0).toInt());
        SCOPED_TRACE(page.Int("PlanInternalNo"));
        const Money premium = page.Amount("Premium"), accident = page.Amount("AccidentAmount");
        EXPECT_NEAR(premium.ToDouble(), TdmPolicy(policy.value(0).toInt()).Premium.ToDouble(), premium.ToDouble() / 10) << "but for the tax";
        // Where the mode is settled there is nothing to switch.
        if (!page.IsSettled("Mode")) {
            page["Mode"] = "H";
            // Two half-yearly premiums cost more than one yearly premium.
            EXPECT_GT(page.Amount("Premium") * 2, premium);
            page["Mode"] = "Y";
        }
        EXPECT_EQ(page.Amount("AccidentAmount"), accident);
        EXPECT_EQ(page.Amount("Premium"), premium);
        women += page.Text("Sex") == "F";
        // A sex that the user typed outlasts a new age. One that came with the policy doesn't,
        // because another age means another person.
        page["Age"] = 40;
        EXPECT_EQ(page.Text("Sex"), "M") << "of the next person nobody has told it";
    }
    EXPECT_GT(tried, 4);
    EXPECT_GT(women, 0);
}

TEST_P(CalculatorOnPolicies, NothingIsLeftOfASurrenderedPolicyAndNobodyPaysForIt)
{
    Answers answers;
    Calculator pages(db);
    const int key = db.Int("select min(PolicyPropInternalNo) from PolicyProposal join InsuranceTransaction on TransactionInternalNo = "
                           "PolicyPropInternalNo where PlanInternalNo = 814 and PolicyStatus = 'I' and Mode <> 'P' and Date < '2020-01-01'");
    // Opens the premiums after 1 January 2026, so that the late fee page has something to ask for
    // before the surrender.
    db.Run("update PremiumDue set AdjustAmount = 0 where PolicyPropInternalNo = :key and DueDate > '2026-01-01'", {{"key", key}});
    const auto page = [&](const char* name) { return PageOf(pages, name).Set().Current(); };
    pages.ShowPolicy(key);
    EXPECT_GT(page("tsSurrenderValue").Amount("SurrenderValue"), 0);
    EXPECT_GT(page("tsLateFee").Amount("TotalDue"), 0);
    db.Run("update PolicyProposal set PolicyStatus = 'S' where PolicyPropInternalNo = :key", {{"key", key}});
    pages.ShowPolicy(key);
    const int age = page("tsSurrenderValue").Int("Age");
    // The age goes up by four and back, so the page calculates twice and must not bring the old
    // value back.
    for (const int typed : {age + 4, age}) page("tsSurrenderValue")["Age"] = typed;
    EXPECT_EQ(page("tsSurrenderValue").Amount("SurrenderValue"), 0);
    EXPECT_EQ(page("tsLateFee").Amount("TotalDue"), 0);
    page("tsLateFee")["InstallmentsPaid"] = 1;
    EXPECT_EQ(page("tsLateFee").Amount("TotalDue"), 0);
    EXPECT_EQ(RefusalOf([&] { PageOf(pages, "tsSurrenderValue").FormSave(); }), "This policy was surrendered, or its claim was paid");
    db.Run("update PolicyProposal set PolicyStatus = 'I' where PolicyPropInternalNo = :key", {{"key", key}});    // Other tests read the book, too.
}

TEST_P(CalculatorOnPolicies, TheLateFeeStandsBesideThePremiumThatIsDue)
{
    Calculator pages(db);
    const int key =
        db.Int("select min(p.PolicyPropInternalNo) from PolicyProposal p where PlanInternalNo = 814 and Mode = 'Y' and PolicyStatus = 'L'");
    const QDate unpaid = TdmPolicy(key).FUP;
    // Gives the policy a second premium from its first unpaid date on, or empties both columns
    // when premium is null. The dues are posted again each time, so that they follow the change.
    const auto agreeSecondPremium = [&](const QVariant& premium) {
        db.Run("update PolicyProposal set Premium2 = :premium, Premium2DOC = :since where PolicyPropInternalNo = :key",
               {{"premium", premium}, {"since", premium.isNull() ? QVariant() : unpaid}, {"key", key}});
        ledger::spPostPremiumDue(db, {key});
    };
    agreeSecondPremium(5'000);
    pages.ShowPolicy(key);
    const Row page = PageOf(pages, "tsLateFee").Set().Current();
    EXPECT_EQ(page.Amount("Premium"), 5'000);
    // Each open instalment costs the agreed 5,000, and the fee is added once: three of them would
    // make 15,000 and the fee.
    EXPECT_EQ(page.Amount("TotalDue"), 5'000 * page.Int("InstallmentsDue") + page.Amount("LateFee"));
    // A null premium takes the agreement back and posts the dues as they were.
    agreeSecondPremium({});
}

TEST_P(CalculatorOnPolicies, TheValueFollowsTheAgeOfEitherLife)
{
    Calculator pages(db);
    const Row page = PageOf(pages, "tsSurrenderValue").Set().Current();
    pages.ShowPolicy(db.Int("select min(PolicyPropInternalNo) from PolicyProposal join InsuranceTransaction on TransactionInternalNo = "
                            "PolicyPropInternalNo where PlanInternalNo = 89 and PolicyStatus = 'I' and Date < '2015-01-01'"));
    const Money value = page.Amount("SurrenderValue");
    EXPECT_GT(value, 0);
    // 15 years more must change the value, and the old age must restore it exactly. So the value
    // hangs on the ages as they stand and not on what was typed between.
    for (const char* age : {"Age", "JointAge"}) {
        const int before = page.Int(age);
        page[age] = before + 15;
        EXPECT_NE(page.Amount("SurrenderValue"), value) << age;
        page[age] = before;
        EXPECT_EQ(page.Amount("SurrenderValue"), value) << age;
    }
}

TEST_P(CalculatorOnPolicies, WithoutSurrenderFactorsItNamesNoValue)
{
    db.Run("delete from Surrender");
    // Otherwise the factors read earlier would still serve.
    plans::ForgetTariff();
    Calculator pages(db);
    pages.ShowPolicy(db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 14 and PolicyStatus = 'I'"));
    const Row page = PageOf(pages, "tsSurrenderValue").Set().Current();
    // Null and not 0, which would say that the policy is worth nothing.
    EXPECT_TRUE(page.Value("SurrenderValue").isNull());
    EXPECT_TRUE(page.Value("LoanAvailable").isNull());
    EXPECT_TRUE(page.Text("Note").startsWith("The tariff lacks rates of plan 14."));
    // The factors are loaded again from the sample tariff, and the tariff is forgotten once more,
    // so that later tests find a value.
    db.Transaction([&] { LoadRows(db, "Surrender", sample::TariffLines("Surrender")); });
    plans::ForgetTariff();
}

// What the insurer lends goes by the age in some plans only.
TEST_P(CalculatorOnPolicies, WithoutABirthDateItNamesTheLoanThatAnyAgeGets)
{
    // The ninth year has begun, and the first unpaid premium lies at nine years, so nothing is
    // open.
    const QDate begun = Today().addYears(-8).addDays(-20);
    for (const int plan : {814, 820}) {
        Calculator pages(db);
        const Row page = PageOf(pages, "tsSurrenderValue").Set().Current();
        Enter(page, {{"CommencementDate", begun},
                     {"PlanInternalNo", plan},
                     {"Term", 20},
                     {"PremiumPayiTerm", plan == 820 ? 15 : 20},
                     {"Mode", "Y"},
                     {"SumAssured", 5'00'000},
                     {"FUP", begun.addYears(9)}});
        // Read before an age is typed, to be compared with the loan at age 30. For 820 both are
        // the same. For 814 this one is 0, and the note asks for the birth date.
        const Money loan = page.Amount("LoanAvailable");
        const QString note = page.Text("Note");
        page["Age"] = 30;
        EXPECT_GT(page.Amount("LoanAvailable"), 0);
        if (plan == 820)
            EXPECT_EQ(std::pair(loan, note), std::pair(page.Amount("LoanAvailable"), QString()));
        else
            EXPECT_EQ(std::pair(loan, note), std::pair(Money(), QString("Some values of plan 814 need the holder's birth date.")));
    }
}

TEST_P(CalculatorOnPolicies, WithoutPremiumRatesItCallsNoPremiumTooLow)
{
    Answers answers;
    Calculator pages(db);
    // The rates are moved to plan -814 instead of being deleted, so that the update at the end can
    // bring them back.
    db.Run("update BasicPremium set PlanInternalNo = -814 where PlanInternalNo = 814");
    plans::ForgetTariff();
    pages.ShowPolicy(db.Int("select min(PolicyPropInternalNo) from PolicyProposal where PlanInternalNo = 814 and PolicyStatus = 'I' and Mode = 'Y'"));
    // With no rate to compare it with, the stored premium has to pass the check on saving.
    for (const char* page : {"tsVestedBonus", "tsSurrenderValue"})
        EXPECT_NO_THROW(PageOf(pages, page).FormSave()) << page << qPrintable(answers.said.join('\n'));
    db.Run("update BasicPremium set PlanInternalNo = 814 where PlanInternalNo = -814");
    plans::ForgetTariff();
}

// Without the accident cover, which these pages don't know, it would be less than the plan takes.
TEST_P(CalculatorOnPolicies, NoStoredPremiumIsTooLow)
{
    Answers answers;
    Calculator pages(db);
    // The lowest premium is the one that a check for too little would object to first.
    pages.ShowPolicy(db.Int("select PolicyPropInternalNo from PolicyProposal where PlanInternalNo = 164 and PolicyStatus = 'I' and Mode = 'Y' and "
                            "AccidentAmount > 0 order by Premium limit 1"));
    for (const char* page : {"tsVestedBonus", "tsSurrenderValue"})
        EXPECT_NO_THROW(PageOf(pages, page).FormSave()) << page << qPrintable(answers.said.join('\n'));
}

TEST_P(CalculatorOnPolicies, AUnitLinkedPlanIsValuedOnlyForAStoredPolicy)
{
    Answers answers;
    Calculator pages(db);
    EntityModule& module = PageOf(pages, "tsSurrenderValue");
    const Row page = module.Set().Current();
    // Stops at the first linked policy for which the page names a value. If none has one, the
    // assertion after the loop ends the test.
    for (QSqlQuery linked =
             db.Run("select PolicyPropInternalNo from PolicyProposal where Unit > 0 and PolicyStatus = 'I' and Mode <> 'E' order by 1");
         linked.next();) {
        pages.ShowPolicy(linked.value(0).toInt());
        if (page.Has("SurrenderValue")) break;
    }
    ASSERT_GT(page.Amount("SurrenderValue"), 0);
    EXPECT_NO_THROW(module.FormSave()) << qPrintable(answers.said.join('\n'));
    page["CalculationDate"] = Today().addYears(2);
    EXPECT_GT(page.Amount("SurrenderValue"), 0) << "its premiums are kept up until then";
    // Once the policy is taken off the page there are no units to value: the amount reads as 0 and
    // saving throws.
    page["PolicyPropInternalNo"] = QVariant();
    EXPECT_EQ(page.Amount("SurrenderValue"), 0);
    EXPECT_THROW(module.FormSave(), DatabaseError);
}
