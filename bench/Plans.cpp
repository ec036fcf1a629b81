#include "bench/Measure.h"
#include "plans/Plan.h"

// What a premium costs with the tariff in memory, against one look-up by key in the built-in database.
class Plans : public Bench {};
INSTANTIATE_TEST_SUITE_P(On, Plans, testing::Values(Engine::BuiltIn), [](const auto&) { return "SQLite"; });

TEST_P(Plans, Premium)
{
    constexpr int count = 10'000;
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
        policy.HolderBirthDate = {1975 + i % 30, 6, 1};
        policy.SumAssured = 1'00'000 + 5'000 * (i % 100);
        return plan->CalcPremiumWithWorking(policy, 0, working);
    };
    ASSERT_GT(price(0, plans::NoWorking), 0);
    const int reads = plans::TariffReads();
    const double quiet = Least(5, [&](int) {
        for (int i = 0; i < count; ++i) price(i, plans::NoWorking);
    });
    EXPECT_EQ(plans::TariffReads(), reads) << "no query after the first premium";
    const double shown = Least(5, [&](int) {
        for (int i = 0; i < count; ++i) {
            plans::Working working;
            price(i, working);
        }
    });
    const double select = Least(5, [&](int) {
        for (int i = 0; i < count; ++i)
            db->Value("select Amount from BasicPremium where BasicPremiumInternalNo = :key", {{"key", 1'000'020 + i % 30}});
    });
    Measure("a premium", quiet, select, 1);
    Measure("a premium with its working", shown, select, 3);
}
