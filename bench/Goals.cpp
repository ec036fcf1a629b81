#include "bench/Measure.h"
#include "presentations/goals/GoalTest.h"

using namespace goals;

class GoalBench : public Bench {};
INSTANTIATE_TEST_SUITE_P(, GoalBench, testing::Values(Engine::BuiltIn));

// Each goal is fitted to budgets from just above its least premium to many times that; the slowest fit counts.
TEST_P(GoalBench, ABudgetFit)
{
    const ClockAt clock{goalDay};
    sample::LoadTariff(*db);
    int cold = 0, warm = 0;
    for (const GoalCase& c : goalCases) {
        if (!c.takesBudget) continue;
        const Goal& goal = *FindGoal(c.goal);
        Wish wish = UsualWish(c.goal, c.ages[1]), forAmount = wish;
        const auto fit = [&] { return goal.OutcomeOf(wish, goal.Calculate(wish)); };
        wish.PremiumBudget = 1;
        Money least;
        cold += StatementsOf(*db, [&] { least = fit().ComputedPremium; });
        double slowest = 0;
        for (const int more : {500, 2'500, 20'000, 1'00'000, 7'77'777}) {
            wish.PremiumBudget = least + more;
            fit();
            warm += StatementsOf(*db, fit);
            slowest = std::max(slowest, Least(5, [&](int) { fit(); }));
        }
        forAmount.Amount = c.amount;
        double build = Least(5, [&](int) { goal.Calculate(forAmount); });
        if (c.goal == 5) std::swap(slowest, build);    // It spends a budget in one build, and searches for an amount.
        Measure(QString("the fit of goal %1 against one build").arg(c.goal), slowest, build, 40);
    }
    ASSERT_GT(cold, 0) << "reading the tariff must show in the count";
    Measure("statements inside the budget fits, warm against cold", warm, cold, 0);
}
