/*
 * Compares a whole illustration with direct calls of the plan's own rules for the same years, and
 * ten lines with one. Before any timing it checks the database statements: fewer than the policy
 * has years, and no more for ten lines than for one.
 */
#include "illustration/Illustration.h"
#include "bench/Measure.h"
#include "fixtures/EveryLine.h"

// What the year table of a presentation costs beyond the rules that it has to ask.
class Illustration : public Bench {};
INSTANTIATE_TEST_SUITE_P(On, Illustration, testing::Values(Engine::BuiltIn), [](const auto&) { return "SQLite"; });

TEST_P(Illustration, Run)
{
    constexpr int count = 20;
    sample::LoadTariffOfEveryPlan(*db);
    const auto plan = plans::MakePlan(814);
    const lines::PlanLine line = sample::LineOf(*plan, {2019, 6, 10}).value();
    const auto run = [&](size_t lines) { illustration::Illustrate(std::vector<illustration::Line>(lines, {line}), {.IncludeTaxBenefit = true}); };
    // An uncounted first run, so that statements needed just once, at first use, stay out of the
    // count.
    run(1);
    const int statements = StatementsOf(*db, [&] { run(1); });
    EXPECT_LT(statements, line.Term);
    EXPECT_EQ(StatementsOf(*db, [&] { run(10); }), statements) << "no statement for a line or a year";

    const auto time = [&](size_t lines) {
        return Time([&] {
            for (int i = 0; i < count; ++i) run(lines);
        });
    };
    const auto rules = [&] {
        for (int i = 0; i < count; ++i)
            for (int year = 0; year <= line.Term; ++year) {
                // A fresh copy for each year. For year 3 the rules are asked as on DOC plus three
                // years, with FUP a year later and the premium of year 4.
                plans::BenefitArgs now = line;
                now.AsOnDate = line.DOC.addYears(year);
                now.FUP = now.AsOnDate.addYears(1);
                plan->CalcPremiumWithWorking(now, year + 1);
                plan->CalcDeathClaimValue(now);
                plan->CalcDeathClaimValueAlt(now);
                plan->CalcLoanAmount(now);
                plan->CalcSurrenderValue(now);
                plan->CalcMaturityValue(now);
            }
    };
    const auto one = [&] { return time(1); };
    const auto ten = [&] { return time(10); };
    Measure("a run against its rules", Ratio(15, one, rules), 3);
    // Strictly linear growth would give 10.
    Measure("ten lines against one", Ratio(15, ten, one), 12);
}
