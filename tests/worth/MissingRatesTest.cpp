/*
 * Checks what a policy is told to be worth when rates are missing from the tariff, or when its
 * price or its holder's age is unknown. The first three tests load a full tariff, let the helpers
 * build sample policies in several states, and compute nine named figures for each as the
 * yardstick. They then take something away, compute the figures again and compare them by name.
 * The last two tests start from a database into which they load no tariff. Rates outlive a change
 * to their tables until ForgetTariff is called, so each deletion must be followed by it.
 */
#include "fixtures/EveryPlan.h"
#include "plans/RateWatch.h"
#include "plans/units/StoredFund.h"
#include "platform/system/Today.h"
#include "support/TestDatabase.h"
#include "worth/Worth.h"
#include <gtest/gtest.h>

using namespace plans;

namespace {

// Twelve full policy years and almost seven months lie between the two days, so a term of 10 years
// is over by today and one of 20 is still running.
const QDate begun(2014, 6, 1), today(2026, 12, 26);

// The plan is borrowed and the state is a literal that serves only the messages. The policy is a
// copy, so a test may change it without touching the others.
struct Held {
    const TDMPlan* plan;
    const char* state;
    BenefitArgs policy;
};

// A policy of the plan for a man of this age, or of the nearest age that it takes, on its middle term and paid for as long as possible.
std::optional<BenefitArgs> Sold(const TDMPlan& plan, int wanted)
{
    for (int i = 0; i < 70; ++i) {
        // Steps outwards from the wanted age, the younger first: for 35 it tries 35, 34, 36, 33,
        // 37 and so on, down to 0 and up to 69. The product is formed before the division, so i =
        // 2 gives 3 / 2 = 1. From 34 the last step gives -1, which the next line turns into an
        // empty list.
        const int age = wanted + (i % 2 ? -1 : 1) * (i + 1) / 2;
        const std::vector<int> terms = age < 0 ? std::vector<int>() : sample::TermsFor(plan, begun, age);
        if (terms.empty()) continue;
        const auto proposals = sample::ProposalsFor(plan, begun, age, terms[terms.size() / 2]);
        if (proposals.empty()) continue;
        // Pairs compare their first part first, so a yearly proposal wins over one of another mode
        // even if that one is paid for longer. The paying term decides only between proposals that
        // are alike in this.
        BenefitArgs sold = std::ranges::max(proposals, {}, [](const auto& p) { return std::pair(p.Mode == "Y", p.PremiumPayingTerm); });
        // Unit-linked plans keep the premium of the proposal. For the others it is calculated from
        // the chosen age, term and mode, so this has to come after the choice.
        if (!plan.traits.unitLinked) sold.Premium = plan.CalcPremiumWithWorking(sold);
        sold.Units = sold.NAV = 0;
        return sold;
    }
    return {};
}

// Gives four policies for each plan that can be sold at some age near the wanted one, and none for
// the others. The order is fixed by the plans and states, so tests can match policies and figures
// by index.
std::vector<Held> PoliciesOfEveryPlan(int age = 35)
{
    std::vector<Held> policies;
    for (const TDMPlan* plan : sample::EveryPlan()) {
        const std::optional<BenefitArgs> sold = Sold(*plan, age);
        if (!sold) continue;
        // A plan without a term gets 30 years, so that it too has an end, here 1 June 2044.
        const QDate end = begun.addYears(sold->Term ? sold->Term : 30), paid = begun.addYears(sold->PremiumPayingTerm);
        const auto add = [&](const char* state, QDate asOn, QDate paidTo) {
            BenefitArgs policy = *sold;
            // Premiums can't be paid beyond the paying term: with 10 years, a policy that is
            // paying has its FUP at 1 June 2024, not at 26 July 2027.
            std::tie(policy.AsOnDate, policy.FUP) = std::pair(asOn, std::min(paidTo, paid));
            policies.push_back({plan, state, policy});
        };
        // Asked at least seven months before the end, so that a short policy is still running.
        // With a term of 10 years the day is 1 November 2023 instead of today.
        add("paying", std::min(today, end.addMonths(-7)), today.addMonths(7));
        // Paid for half the paying term, but for no less than three years unless that term is
        // shorter: 20 years give 1 June 2024, and 5 years give 1 June 2017, as 5 / 2 = 2 is raised
        // to 3.
        add("reduced", std::min(today, end.addMonths(-7)), begun.addYears(std::max(3, sold->PremiumPayingTerm / 2)));
        add("matured", end, end);
        add("matured after it was reduced", end, begun.addYears(std::max(3, sold->PremiumPayingTerm / 2)));
    }
    return policies;
}

// The names are the keys by which the tests match figures before and after a change. Some are also
// looked up with at(), which throws if a name is changed only here.
std::map<std::string, Figure> FiguresOf(const Held& held)
{
    BenefitArgs policy = held.policy;
    const FundNotes fund = CompleteFund(*held.plan, policy, 0);
    const Worth worth(policy, fund);
    return {{"cover", worth.RiskCover()},
            {"payout", worth.Payout()},
            {"bonus", worth.VestedBonus()},
            {"interim", worth.InterimBonus()},
            {"paid-up", worth.PaidUpValue()},
            {"guaranteed", worth.GuaranteedValue()},
            {"special", worth.SpecialValue()},
            {"surrender", worth.SurrenderValue()},
            {"loan", worth.Loan()}};
}

}

// What rests on a table of the tariff that isn't loaded, or lacks rows, is n/a or says that it is too low. It is never told as 0 or any other amount.
TEST(MissingRates, AreNeverTakenForNone)
{
    const ClockAt clock{today};
    TestDatabase db(Engine::BuiltIn);
    sample::LoadTariffOfEveryPlan(*db);
    // Policies and right figures must be made while the tables are full, since the premiums are
    // calculated here as well. Later rounds only read them.
    const std::vector<Held> policies = PoliciesOfEveryPlan();
    std::vector<std::map<std::string, Figure>> right;
    for (const Held& held : policies) right.push_back(FiguresOf(held));

    // Additions and bonuses have no rates for sums and years that get none.
    const char *all = "1 = 1", *evenAges = "Age % 2 = 0 and Age > 0";
    for (const auto& [table, missing] : std::vector<std::pair<QString, QString>>{{"BasicPremium", all},
                                                                                 {"BasicPremium", "Age % 2 = 1"},
                                                                                 {"BasicPremiumAnnuity", all},
                                                                                 {"BasicPremiumAnnuity", evenAges},
                                                                                 {"AnnuityCashOption", all},
                                                                                 {"AnnuityCashOption", "DefermentPeriod % 2 = 1"},
                                                                                 {"AnnuityCashOption", "Age % 2 = 1"},
                                                                                 {"Bonus", all},
                                                                                 {"Bonus", "ValuationOn < '2018-01-01'"},
                                                                                 {"FinalAdditionalBonus", all},
                                                                                 {"Loyalty", all},
                                                                                 {"Surrender", all},
                                                                                 {"Surrender", "Duration < 30"},
                                                                                 {"Surrender", "PolicyTerm % 2 = 0"},
                                                                                 {"SurrenderGsv", all},
                                                                                 {"SurrenderGsv", "Year < Term"},
                                                                                 {"SurrenderGsvBonus", all},
                                                                                 {"SurrenderGsvBonus", "Year < Term"},
                                                                                 {"Mortality", all},
                                                                                 {"Mortality", evenAges},
                                                                                 {"RiderPremium", all},
                                                                                 {"RiderPremium", evenAges}}) {
        // The rows are set aside before they are deleted and put back at the end of the round, so
        // each round lacks only its own rows. Kept must be dropped there, or the next round
        // couldn't create it.
        db->Run("create table Kept as select * from " + table + " where " + missing);
        db->Run("delete from " + table + " where " + missing);
        ForgetTariff();
        std::map<std::string, std::string> faults;
        int missed = 0;
        for (size_t i = 0; i < policies.size(); ++i) {
            const std::map<std::string, Figure> left = FiguresOf(policies[i]);
            // Unit-linked plans are exempt. For the rest, once both the guaranteed and the special
            // value are known, the surrender value must be known too.
            const bool hasParts = !policies[i].plan->traits.unitLinked && left.at("guaranteed") && left.at("special");
            EXPECT_TRUE(left.at("surrender") || !hasParts)
                << "plan " << policies[i].plan->traits.planNo << " is worth the larger of two known values";
            // Holds for the three tables whose names start with Surrender: a cover that was known
            // with all rates must stay known without them.
            EXPECT_TRUE(left.at("cover") || !right[i].at("cover") || !table.startsWith("Surrender"))
                << "the cover of plan " << policies[i].plan->traits.planNo << ", " << policies[i].state << ", doesn't rest on " << qPrintable(table);
            for (const auto& [question, figure] : left) {
                const Figure& before = right[i].at(question);
                if (before.LacksRates()) continue;    // also while all tables are loaded
                missed += figure.LacksRates();
                // A figure that is n/a takes the old amount, so its difference is 0 and it passes.
                // Only amounts that are told can be at fault.
                const Money was = *before, is = figure.value_or(was);
                // A fifth of a percent is let pass. For 1,00,000 that is 200: 99,850 passes,
                // 99,700 passes only if marked as too low, and 1,00,300 fails even with that mark.
                // Where 0 was right, only 0 passes without the mark.
                if (std::abs((is - was).ToDouble()) <= was.ToDouble() / 500 || (figure.isTooLow && is < was)) continue;
                faults[question] += "\n  plan " + std::to_string(policies[i].plan->traits.planNo) + ", " + policies[i].state + ": " +
                                    is.ToText().toStdString() + " for " + was.ToText().toStdString();
            }
        }
        // Without this, a round whose missing rows touch no sample policy would pass and prove
        // nothing.
        EXPECT_GT(missed, 0) << "Nobody asks for " << qPrintable(table + ", " + missing);
        for (const auto& [question, plans] : faults) ADD_FAILURE() << question << " without " << qPrintable(table + ", " + missing) << plans;
        db->Run("insert into " + table + " select * from Kept");
        db->Run("drop table Kept");
    }
    // Inside the loop the next round's call also covers the rows just put back. After the last
    // round nothing else would, and later tests in the same process could meet rates from this
    // one.
    ForgetTariff();
}

// Imports and older records know the premium of a pension, but not the price that it buys. Once the rates are there, it is worth the same.
TEST(MissingRates, LeaveAPensionWithoutAPriceUnknown)
{
    const ClockAt clock{today};
    TestDatabase db(Engine::BuiltIn);
    sample::LoadTariffOfEveryPlan(*db);
    std::vector<Held> policies = PoliciesOfEveryPlan();
    // Leaves only annuities that aren't unit-linked and whose vesting form isn't Start.
    std::erase_if(policies, [](const Held& held) {
        const PlanTraits& plan = held.plan->traits;
        return !held.plan->IsAnnuity() || plan.unitLinked || plan.vesting.form == Vesting::Start;
    });
    std::vector<std::map<std::string, Figure>> right;
    for (Held& held : policies) {
        held.policy.StoredKey = 1;
        held.policy.CashOption = true;
        held.policy.NCO = held.policy.Annuity = 0;
        // The sum is worked out from the premium with the cash option already set, and the right
        // figures are taken with it. Then it is cleared in the same policy, so the checks below
        // start without the price.
        held.policy.SumAssured = held.plan->CalcAnnuityAmount(held.policy);
        right.push_back(FiguresOf(held));
        held.policy.SumAssured = 0;
    }
    const auto expect = [&](const char* rates, const auto& fits) {
        for (size_t i = 0; i < policies.size(); ++i)
            for (const auto& [question, figure] : FiguresOf(policies[i]))
                EXPECT_TRUE(fits(figure, right[i].at(question)))
                    << question << " of plan " << policies[i].plan->traits.planNo << ", " << policies[i].state << ", " << rates << ": "
                    << (figure ? figure->ToText().toStdString() : "n/a") << " for " << right[i].at(question).value_or(-1).ToText().toStdString();
    };
    expect("with rates", [](const Figure& figure, const Figure& known) { return figure == known; });
    db->Run("delete from AnnuityCashOption");
    ForgetTariff();
    // Without the table a figure may be n/a, but one that is still told must be exactly the known
    // one. Unlike in the first test, no tolerance and no mark of being too low excuses it.
    expect("without rates", [](const Figure& figure, const Figure& known) { return !figure || figure == known; });
    ForgetTariff();
}

// Imports bring people of whom neither the birth date nor the age is known. They are no newborns: what goes by the age is n/a.
TEST(MissingRates, AreThoseOfAnUnknownAge)
{
    const ClockAt clock{today};
    TestDatabase db(Engine::BuiltIn);
    sample::LoadTariffOfEveryPlan(*db);
    std::map<std::string, int> told;
    for (Held held : PoliciesOfEveryPlan(34)) {
        const std::map<std::string, Figure> right = FiguresOf(held);
        // Both must go, as either would tell the age. The right figures are taken before this,
        // from the same copy.
        std::tie(held.policy.HolderBirthDate, held.policy.MaturityAge) = std::pair(QDate(), 0);
        for (const auto& [question, figure] : FiguresOf(held)) {
            // A figure may be n/a here only if it says that it needs the age, or if it was n/a
            // with the age known.
            EXPECT_TRUE(figure || figure.needsAge || !right.at(question))
                << question << " of plan " << held.plan->traits.planNo << ": no rate is missing";
            if (!figure) continue;
            ++told[question];
            EXPECT_EQ(figure, right.at(question)) << question << " of plan " << held.plan->traits.planNo << ", " << held.state;
        }
    }
    // Keeps the comparison from resting on a handful of policies: a question that is told for 100
    // or fewer fails.
    for (const auto& [question, count] : told) EXPECT_GT(count, 100) << question << " is hardly ever told";
}

// No factor turns nothing into something, and a plan that lends nothing needs no value to lend on.
TEST(MissingRates, OfANewBookHideNothingThatRestsOnNone)
{
    const ClockAt clock{today};
    const TestDatabase db(Engine::BuiltIn);
    ForgetTariff();
    const auto worth = [](int plan) {
        return Worth(BenefitArgs{{.PlanInternalNo = plan,
                                  .HolderBirthDate = {1990, 3, 1},
                                  .DOC = {2018, 3, 1},
                                  .AsOnDate = today,
                                  .FUP = {2027, 3, 1},
                                  .Term = 20,
                                  .PremiumPayingTerm = 20,
                                  .Mode = "Y",
                                  .SumAssured = 1'00'000,
                                  .Premium = 5'000},
                                 {}});
    };
    // Nine yearly premiums are paid, from 2018 to 2026, of which eight count: 30 % of 40,000 is
    // 12,000. An n/a becomes -1, so it can't pass for an amount, nor for the 0 expected of the
    // loans below.
    EXPECT_EQ(worth(94).SurrenderValue().value_or(-1), 12'000) << "30 % of eight premiums";
    for (const int plan : {94, 111, 150}) EXPECT_EQ(worth(plan).Loan().value_or(-1), 0) << "plan " << plan;
}

// The plans of a new book name the table in which they look for their final bonus. One that named none would be told without it, and without a word.
TEST(MissingRates, OfTheFinalBonusAreMissedInANewBook)
{
    TestDatabase db(Engine::BuiltIn);
    for (const TDMPlan* plan : sample::EveryPlan()) {
        if (!plan->Row().WithProfit || !plan->traits.bonus.final) continue;
        // Made afresh for each plan and before the calculation, so that what it reports as lacking
        // belongs to this plan alone.
        const RateWatch rates;
        BenefitArgs policy;
        std::tie(policy.SumAssured, policy.Years) = std::pair(1'00'000, 20);
        plan->CalcFinalAdditionalBonus(policy);
        EXPECT_TRUE(rates.lacksAddition) << "plan " << plan->traits.planNo;
    }
}
