/*
 * Times premiums priced from a tariff in memory against look-ups by key in the built-in database.
 * The first test puts in the tariff rows of one plan and prices the same policies without and with
 * a working. The second prices every plan for one holder and counts the statements of a first and
 * a second search before it takes the time. In both, the tariff must have been read before the
 * timed runs, or its queries would count as the cost of pricing.
 */
#include "bench/Measure.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "fixtures/EveryPlan.h"

// What a premium costs with the tariff in memory, against one look-up by key in the built-in database.
class Plans : public Bench {};
INSTANTIATE_TEST_SUITE_P(On, Plans, testing::Values(Engine::BuiltIn), [](const auto&) { return "SQLite"; });

TEST_P(Plans, Premium)
{
    constexpr int count = 10'000;
    // Thirty rows, for the ages 20 to 49, with the keys 1,000,020 to 1,000,049. The wide ranges of
    // dates and sums let them serve each policy that is priced below.
    for (int age = 20; age < 50; ++age)
        Put(*db, "BasicPremium",
            {{"BasicPremiumInternalNo", 1'000'000 + age},
             {"PlanInternalNo", 814},
             {"Age", age},
             {"Term", 21},
             {"PremiumPayingTerm", 21},
             {"Amount", 40 + age},
             {"StartDate", QDate(1900, 1, 1)},
             {"EndDate", QDate(9999, 12, 31)},
             {"FromSumAssured", 0},
             {"ToSumAssured", 999'999'999}});
    plans::ForgetTariff();
    const auto plan = plans::MakePlan(814);
    const auto price = [&](int i, plans::Working& working) {
        plans::TPolicyDetail policy{
            .PlanInternalNo = 814, .DOC = {2024, 6, 10}, .AsOnDate = {2024, 6, 10}, .Term = 21, .PremiumPayingTerm = 21, .Mode = "Y"};
        // Birth years run from 1975 to 2004. With birthdays on 1 June and a start on 10 June 2024,
        // the ages go from 49 down to 20, so each finds its row.
        policy.HolderBirthDate = {1975 + i % 30, 6, 1};
        policy.SumAssured = 1'00'000 + 5'000 * (i % 100);
        return plan->CalcPremiumWithWorking(policy, 0, working);
    };
    // The first price comes before the counter is read, because it may still query the tariff. A
    // price of zero would mean that the loops below measure nothing useful.
    ASSERT_GT(price(0, plans::NoWorking), 0);
    const int reads = plans::TariffReads();
    const double quiet = Least(5, [&](int) {
        for (int i = 0; i < count; ++i) price(i, plans::NoWorking);
    });
    EXPECT_EQ(plans::TariffReads(), reads) << "no query after the first premium";
    // A new working for each premium, so that making and filling it belongs to the cost.
    const double shown = Least(5, [&](int) {
        for (int i = 0; i < count; ++i) {
            plans::Working working;
            price(i, working);
        }
    });
    // As many look-ups as premiums, and each key exists: the limit of 1 below means that a premium
    // may cost no more than one of them.
    const double select = Least(5, [&](int) {
        for (int i = 0; i < count; ++i)
            db->Value("select Amount from BasicPremium where BasicPremiumInternalNo = :key", {{"key", 1'000'020 + i % 30}});
    });
    Measure("a premium", quiet, select, 1);
    Measure("a premium with its working", shown, select, 3);
}

namespace {

// `lines` also counts proposals that the plan's validation turns down; `best` comes from accepted
// ones alone and stays at `Most` when there are none.
struct Prices {
    int lines = 0;
    Money best = plans::Most;    // a year's premiums with tax, for each thousand of the sum assured
};

// Prices and checks every plan in its shortest, middle and longest term, with all the accident cover that the holder may still have.
Prices PricesFor(const plans::TPolicyDetail& holder, int age)
{
    Prices prices;
    for (const plans::TDMPlan* plan : sample::EveryPlan()) {
        const std::vector<int> terms = sample::TermsFor(*plan, holder.DOC, age);
        if (terms.empty()) continue;
        // A plan with one term is priced three times in it, and one with two terms twice in the
        // longer. The repeats count as lines but can't change the best price.
        for (const int term : {terms.front(), terms[terms.size() / 2], terms.back()})
            for (plans::BenefitArgs& line : sample::ProposalsFor(*plan, holder.DOC, age, term)) {
                // The holder's policies must be in the line before its accident cover is worked
                // out, and the cover before the premium.
                line.HolderInternalNo = holder.HolderInternalNo;
                line.Held = holder.Held;
                line.AccidentAmount = std::min(line.SumAssured, plan->GetMaxAccidentSA(line));
                line.Premium = plan->CalcPremiumWithWorking(line);
                if (line.Premium == 0) continue;
                ++prices.lines;
                const Money taxed = Percent(line.Premium, 100 + plan->GetPlanTaxPercent(1, line.PremiumPayingTerm, line.DOC));
                // A yearly 5,000 with tax for a sum of 1,00,000 gives 50 for each thousand.
                if (plan->ValidatePolicy(line).empty())
                    prices.best = std::min(prices.best, Money::MulDiv(GetAnnualisedAmount(line.Mode, taxed), 1'000, line.SumAssured));
            }
    }
    return prices;
}
}

TEST_P(Plans, BestPrice)
{
    sample::LoadTariffOfEveryPlan(*db);
    plans::TPolicyDetail holder{.HolderInternalNo = 1, .DOC = {2024, 6, 10}};
    // Read before the searches, so that this stays out of their statements and their time.
    holder.Held = plans::HeldPolicies(holder);
    Prices prices;
    const auto search = [&] { prices = PricesFor(holder, 35); };
    // The order matters: the first search may fill the memory, the second must live on it. With a
    // limit of 0, a single warm statement fails the measure.
    const int cold = StatementsOf(*db, search), warm = StatementsOf(*db, search);
    ASSERT_GT(cold, 0) << "reading the tariff must show in the count";
    ASSERT_GT(prices.lines, 2'000);
    ASSERT_LT(prices.best, plans::Most);
    Measure("statements for the best price among all plans, warm against cold", warm, cold, 0);

    const double select = Least(5, [&](int) {
        for (int i = 0; i < prices.lines; ++i) db->Value("select Amount from BasicPremium where BasicPremiumInternalNo = :key", {{"key", i}});
    });
    Measure("the best price among all plans", Least(5, [&](int) { search(); }), select, 1);
}
