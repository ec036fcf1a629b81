/*
 * Checks what a plan pays on a given date: the maturity sum with its bonus, the shares that fall
 * due earlier, and what is left of them once premiums stop. On builds the policy and its dates,
 * With builds a plan from changed traits, and the tests compare the results with amounts worked
 * out by hand. Where a test alters the tariff database, it does so before it asks for the value.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class MaturityTest : public PlanTest {
protected:
    // Paid yearly from 1 June 2005 until a date, or in full.
    static BenefitArgs On(QDate asOn, int term = 20, QDate fup = {}, int age = 30)
    {
        // Without a valid fup the premiums count as paid for the whole term, because FUP is then
        // the end date. A policy that stopped early needs its own date.
        BenefitArgs args{Policy(age, term, 1'00'000)};
        args.AsOnDate = asOn;
        args.FUP = fup.isValid() ? fup : args.DOC.addYears(term);
        return args;
    }
    static TDMPlan With(int plan, const std::function<void(PlanTraits&)>& change)
    {
        // 50 ‰ of 1,00,000 is 5,000 a year, and without rebates it stays so. The change comes last
        // and can override these settings as well.
        PlanTraits traits = Traditional(plan);
        traits.fixedRate = 50;
        traits.modeRebate = traits.sumRebate = {};
        change(traits);
        return TDMPlan(traits);
    }
};

TEST_F(MaturityTest, SumAndBonusAtTheEnd)
{
    const auto plan = MakePlan(14);
    EXPECT_EQ(plan->CalcMaturityValue(On({2025, 5, 31})), 0);
    // 45 + 40 + 18 x 42 and 15 once, of the starter tariff
    EXPECT_EQ(plan->CalcMaturityValue(On({2025, 6, 1})), 1'00'000 + 85'600);
    // The value stays for a year from the end date and is gone on the first anniversary of it.
    EXPECT_EQ(plan->CalcMaturityValue(On({2026, 5, 31})), 1'00'000 + 85'600);
    EXPECT_EQ(plan->CalcMaturityValue(On({2026, 6, 1})), 0);
    // Ten years paid: half the sum with ten years of bonus.
    EXPECT_EQ(plan->CalcMaturityValue(On({2025, 6, 1}, 20, {2015, 6, 1})), 50'000 + 42'100);
    EXPECT_EQ(plan->CalcMaturityValue(On({2025, 6, 1}, 20, {2007, 6, 1})), 0);
}

TEST_F(MaturityTest, PayoutsByEachClock)
{
    const TDMPlan before = With(103, [](PlanTraits& t) {
        for (const int months : {36, 24, 12}) t.payouts.push_back({Payout::MonthsBeforeEnd, months, 25});
        t.maturity = {.percent = 25, .parts = 0};
    });
    const TDMPlan child = With(159, [](PlanTraits& t) {
        t.payouts = {{Payout::ChildsAge, 18, 20}, {Payout::ChildsAge, 22, 30}};
        t.maturity = {.percent = 0, .parts = 0};
    });
    // Pays 2 % at odd anniversaries from the third on. After 15 years the sum is reduced by the
    // payouts of years 3, 5, 7, 9, 11 and 13: 1,00,000 - 6 x 2,000 = 88,000.
    const TDMPlan odd = With(131, [](PlanTraits& t) {
        t.payouts = {{Payout::OddAnniversaries, 3, 2}};
        t.maturity = {.parts = 0, .lessPayouts = true};
    });
    const struct {
        const char* clock;
        const TDMPlan& plan;
        int age, term;
        QDate on;
        Money value;
    } cases[] = {{"before the end", before, 30, 20, {2022, 6, 1}, 25'000},  {"before the end", before, 30, 20, {2021, 6, 1}, 0},
                 {"before the end", before, 30, 20, {2025, 6, 30}, 25'000}, {"before the end", before, 30, 20, {2026, 6, 1}, 0},
                 {"child's age", child, 6, 20, {2017, 6, 1}, 20'000},       {"child's age", child, 6, 20, {2017, 6, 2}, 0},
                 {"child's age", child, 6, 20, {2021, 6, 1}, 30'000},       {"odd years", odd, 30, 15, {2006, 6, 1}, 0},
                 {"odd years", odd, 30, 15, {2008, 6, 1}, 2'000},           {"odd years", odd, 30, 15, {2009, 6, 1}, 0},
                 {"odd years", odd, 30, 15, {2018, 6, 1}, 2'000},           {"odd years", odd, 30, 15, {2020, 6, 1}, 88'000}};
    for (const auto& c : cases)
        EXPECT_EQ(c.plan.CalcMaturityValue(On(c.on, c.term, {}, c.age)), c.value) << c.clock << ' ' << c.on.toString().toStdString();
    // Adds up the payouts due so far, here those of 2022 and 2023. The maturity share isn't among
    // them, so the total stays at 75,000 after the end.
    EXPECT_EQ(before.CalcSurvivalBenefit(On({2023, 6, 1})), 50'000);
    EXPECT_EQ(before.CalcSurvivalBenefit(On({2030, 6, 1})), 75'000);
    EXPECT_EQ(before.CalcSurvivalBenefit(On({2024, 6, 1}, 20, {2022, 6, 1})), 25'000);    // none was paid after the premiums stopped
    EXPECT_EQ(before.FillSurvivalBenefitMonths(On({})), (std::set{204, 216, 228}));
    db->Run("update SurvivalBenefit set Term = 0, PremiumPayingTerm = Term where PlanInternalNo = 103");
    ForgetTariff();
    EXPECT_EQ(before.FillSurvivalBenefitMonths(On({})), (std::set{204, 216, 228})) << "Term 0 is every term.";
}

TEST_F(MaturityTest, WhatAPaidUpPolicyGets)
{
    db->Run("update InsurancePlan set GuranteedAddition = 0");
    const auto value = [&](WhenPaidUp::Pay pay, QDate fup, QDate asOn) {
        return With(156,
                    [&](PlanTraits& t) {
                        t.payouts = {{Payout::MonthsFromStart, 120, 20}};
                        t.maturity = {.percent = 40, .parts = 0};
                        // The same rule is set for each case, so the result doesn't depend on
                        // which one the policy falls into.
                        t.whenPaidUp = {pay, pay, pay, pay};
                    })
            .CalcMaturityValue(On(asOn, 20, fup));
    };
    const QDate payout(2015, 6, 1), end(2025, 6, 1);
    for (const int years : {2, 4}) {    // lapsed and paid up
        const QDate fup(2005 + years, 6, 1);
        EXPECT_EQ(value(WhenPaidUp::Nothing, fup, payout), 0);
        EXPECT_EQ(value(WhenPaidUp::Full, fup, payout), 20'000);
        // 20,000 x 2 / 20 is 2,000, and with four years paid 4,000.
        EXPECT_EQ(value(WhenPaidUp::ProRata, fup, payout), years * 1'000);
        // The paid-up value is 1,00,000 x 4 / 20 = 20,000; two years of premiums give none.
        EXPECT_EQ(value(WhenPaidUp::PaidUpValue, fup, payout), years == 4 ? 20'000 : 0);
        EXPECT_EQ(value(WhenPaidUp::Full, fup, end), 40'000);
        EXPECT_EQ(value(WhenPaidUp::PaidUpValue, fup, end), years == 4 ? 20'000 : 0);
    }
}

TEST_F(MaturityTest, PremiumsBack)
{
    const TDMPlan plan = With(12, [](PlanTraits& t) { t.maturity = {.of = Maturity::Premiums}; });
    EXPECT_EQ(plan.CalcMaturityValue(On({2025, 6, 1})), 1'00'000);    // 20 x 5,000
}

}
}
