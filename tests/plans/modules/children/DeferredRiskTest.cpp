/*
 * Checks plans in which a child is insured and cover, bonus or ownership starts only at a later
 * age. Each test builds a policy, makes a plan by its number and compares one of its answers with
 * an amount or date worked out by hand. The fixture empties the Bonus table, so bonus follows from
 * the assumed rate alone, and At() turns "paid" and "gone" into the two dates on which nearly all
 * the values rest. Surrender factors aren't there from the start: a test that needs them has to
 * call AddFactors() before it asks for the value.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

class DeferredRisk : public PlanTest {
protected:
    // With no declared rates left, BonusRate decides: 50 ‰ on 1,00,000 make 5,000 a year, the unit
    // behind the bonus amounts below.
    DeferredRisk() { db->Run("delete from Bonus"); }

    // A child's policy for 1,00,000 over 25 years, at 5,000 a year; paid and gone in months.
    static BenefitArgs At(int age, int paid, int gone, Money bonusRate = 0)
    {
        BenefitArgs args{Policy(age, 25, 1'00'000), Assumptions{.BonusRate = bonusRate}};
        // FUP is the date up to which premiums are paid. 96 months at 5,000 a year are eight
        // premiums, 40,000, however many months have gone by on AsOnDate.
        args.FUP = args.DOC.addMonths(paid);
        args.AsOnDate = args.DOC.addMonths(gone);
        args.Premium = 5'000;
        return args;
    }
    void AddFactors(const QStringList& rows)
    {
        // The factor rows are found through the plan's table name, so it is set for all plans; the
        // rows added name their table "1A".
        db->Run("update InsurancePlan set SurrenderTable = '1'");
        AddRows("Surrender", QStringList{"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor"} + rows);
    }
    // Today is put after the end of all the policies here, so that no result changes with the day
    // on which the tests run.
    const ClockAt clock{QDate(2045, 1, 1)};
};

// Plan 41 vests on the first policy anniversary on or after the 21st birthday: born on 1 June 2000
// gives 1 June 2021, born a day later gives 2022. Plans 50 and 80 do the same with 18, while plan
// 92 takes the 18th birthday itself. Plan 101 vests in 2021 in both rows, also where the child
// turns 21 only in December of that year.
TEST_F(DeferredRisk, Vesting)
{
    const struct {
        int plan;
        QDate born, doc, vesting;
    } cases[] = {{41, {2000, 3, 10}, {2005, 6, 1}, {2021, 6, 1}},  {41, {2000, 6, 1}, {2005, 6, 1}, {2021, 6, 1}},
                 {41, {2000, 6, 2}, {2005, 6, 1}, {2022, 6, 1}},   {50, {2000, 3, 10}, {2005, 6, 1}, {2018, 6, 1}},
                 {80, {2000, 8, 10}, {2005, 3, 1}, {2019, 3, 1}},  {80, {2000, 8, 10}, {2005, 10, 1}, {2018, 10, 1}},
                 {92, {2000, 8, 10}, {2005, 3, 1}, {2018, 8, 10}}, {81, {2000, 2, 1}, {2005, 10, 1}, {2020, 10, 1}},
                 {101, {2000, 2, 1}, {2005, 6, 1}, {2021, 6, 1}},  {101, {2000, 12, 10}, {2005, 1, 10}, {2021, 1, 10}}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(0, 25, 1'00'000, "Y", c.doc);
        // The age handed to Policy() is 0 in every row; what tells the cases apart is this birth
        // date together with the commencement.
        policy.HolderBirthDate = c.born;
        EXPECT_EQ(MakePlan(c.plan)->GetVestingDate(policy), c.vesting) << c.plan << ' ' << c.born.toString().toStdString();
    }
}

// The years are counted from the commencement on 1 June 2005. In plan 102 entry at 0, 3 or 5 leads
// to the age of 7, entry at 11 still waits a year and entry at 12 not at all. In plan 109 entry at
// 2 or 4 leads to 6, but entry at 0 waits only two years.
TEST_F(DeferredRisk, RisksBegin)
{
    const struct {
        int plan, age, years;
    } cases[] = {{102, 0, 7}, {102, 3, 4}, {102, 5, 2}, {102, 11, 1}, {102, 12, 0}, {109, 0, 2}, {109, 2, 4}, {109, 4, 2}, {41, 5, 16}, {92, 5, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetBonusCalcDate(At(c.age, 12, 12)), QDate(2005 + c.years, 6, 1)) << c.plan << ' ' << c.age;
}

TEST_F(DeferredRisk, RebatesAndChecks)
{
    // The two dates are neighbours, so a tariff that changes with November 2003 is tested on both
    // sides of the change.
    const QDate old(2003, 10, 31), later(2003, 11, 1);
    const struct {
        int plan;
        QDate doc;
        const char* mode;
        Money sum, rebate;
    } cases[] = {{50, old, "Y", 50'000, -2},     {80, old, "Y", 25'000, -0.5},    {92, later, "Y", 50'000, -1}, {81, later, "P", 50'000, 0},
                 {101, old, "Y", 50'000, -1},    {101, later, "Y", 60'000, -0.5}, {102, old, "P", 50'000, -2},  {102, later, "P", 1'00'000, -1},
                 {109, later, "P", 1'00'000, 0}, {109, later, "Y", 1'00'000, -1}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetSARebate(Policy(5, 20, c.sum, c.mode, c.doc), 50), c.rebate) << c.plan << ' ' << c.mode << ' ' << c.sum;
    // Taken on a rate of 100, the rebate reads as a percentage: plan 41 allows 1.5 % for yearly
    // payment, plan 101 allows 3 %.
    for (const auto& [plan, mode, rebate] : {std::tuple(41, "Y", -1.5), {50, "H", 0}, {50, "M", 0}, {101, "Y", -3}})
        EXPECT_EQ(MakePlan(plan)->CalcModeRebate(mode, 100), rebate) << plan;

    AddPolicy(102, "L", 0, 4'00'000);
    const std::tuple<int, Money, int> sums[] = {{101, 24'000, 1}, {102, 50'05'000, 34}, {102, 45'000, 5},
                                                {109, 45'000, 5}, {109, 1'00'000, 0},   {109, 1'05'000, 6}};
    // A message of 0 means that the sum is accepted. In plan 109 that holds for 1,00,000, but
    // neither for 45,000 nor for 1,05,000.
    for (const auto& [plan, sum, message] : sums) {
        TPolicyDetail policy = Policy(5, 20, sum);
        policy.HolderInternalNo = 1;
        EXPECT_EQ(MakePlan(plan)->CheckSumAssured(policy), message) << plan << ' ' << sum;
    }
    TPolicyDetail policy = Policy(5, 20, 1'00'000);
    policy.Premium = 5'000;
    policy.PremiumPayingTerm = 0;
    // The whole list is compared, so a second message beside 248 would fail the test as well.
    EXPECT_EQ(MakePlan(102)->ValidatePolicy(policy), Messages{248});
}

// Before the risk begins the premiums come back, afterwards the sum assured with its bonus. Plan
// 102 entered at 3 begins after 48 months: a claim at 20 months gives two premiums of 215, one at
// 48 months gives 1,00,000 and 25,000 of bonus for the five years paid. At the end of the term
// nothing is left to claim.
TEST_F(DeferredRisk, DeathClaims)
{
    for (const int plan : {102, 109}) AddRates(plan, {.ages = {3}, .terms = {25}});    // 3.2525 ‰ less 3 % and 1 ‰, 215
    const struct {
        int plan, age, paid, gone;
        Money claim;
    } cases[] = {{41, 5, 96, 95, 40'000},        // the premiums
                 {41, 5, 204, 192, 1'05'000},    // a year of bonus
                 {50, 5, 300, 240, 1'40'000},    // eight
                 {41, 5, 24, 60, 0},             // lapsed
                 {41, 5, 72, 100, 24'000},       // paid up: 6 of 25
                 {101, 5, 96, 95, 40'000},    {101, 5, 204, 204, 1'05'000}, {102, 3, 24, 20, 430},
                 {102, 3, 60, 48, 1'25'000},  {102, 3, 36, 44, 387},    // reduced before the risk begins: 90 % of two premiums, as a lapsed one gets
                 {102, 3, 36, 49, 12'000},                              // and afterwards
                 {109, 3, 60, 35, 1'075},     {109, 3, 60, 36, 1'25'000},   {102, 3, 300, 300, 0}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(At(c.age, c.paid, c.gone, 50)), c.claim) << c.plan << ' ' << c.gone;

    // A waiver's own premium isn't given back.
    AddRates(50, {.ages = {5}, .terms = {25}});
    BenefitArgs args = At(5, 96, 95);
    // With this rider in the policy, plan 50 no longer counts the stored premium of 5,000 but the
    // tariff's 417, for which the rates were added above. Plan 101 keeps to the stored one.
    args.Riders = {{.RiderInternalNo = 2}};
    EXPECT_EQ(MakePlan(50)->CalcDeathClaimValue(args), 8 * 417);       // 5.2525 less 1.5 % and 1 ‰
    EXPECT_EQ(MakePlan(101)->CalcDeathClaimValue(args), 8 * 5'000);    // but in this plan

    // The second death value doubles the sum at 25: entry at 10 and 168 months make 24, 180 months
    // make 25. No bonus rate is given, so only the sum shows.
    const auto second = [&](int age, int gone) { return MakePlan(102)->CalcDeathClaimValueAlt(At(age, 300, gone)); };
    EXPECT_EQ(second(10, 168), 1'00'000);
    EXPECT_EQ(second(10, 180), 2'00'000);    // he is 25
}

// Bonus counts from vesting: for entry at 5, plans 41 and 101 have nine of the 25 years left,
// 45,000, and plan 50 has twelve, 60,000. Plan 80 counts all 25. With 10 of 25 premiums paid, plan
// 50 gives 40,000 and no bonus.
TEST_F(DeferredRisk, MaturityValues)
{
    const struct {
        int plan, age, paid, gone;
        Money value;
    } cases[] = {{41, 5, 300, 300, 1'45'000}, {50, 5, 300, 300, 1'60'000}, {101, 5, 300, 300, 1'45'000}, {80, 5, 300, 300, 2'25'000},
                 {50, 5, 300, 299, 0},        {50, 5, 120, 300, 40'000},   {109, 5, 300, 300, 1'00'000}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(At(c.age, c.paid, c.gone, 50)), c.value) << c.plan << ' ' << c.paid;
    BenefitArgs args = At(5, 180, 180, 50);    // paid for 15 years
    // Plan 109 pays in two parts, the sum assured when the 15 years of premiums end and the bonus
    // of 25 years, 1,25,000, at the end of the term. A day after the first date nothing is due.
    args.PremiumPayingTerm = 15;
    EXPECT_EQ(MakePlan(109)->CalcMaturityValue(args), 1'00'000);
    // One year paid gives nothing, six of fifteen give 6/15 of the sum.
    for (const auto& [paid, value] : {std::pair(1, 0), {6, 40'000}}) {
        BenefitArgs stopped = args;
        stopped.FUP = args.DOC.addYears(paid);
        EXPECT_EQ(MakePlan(109)->CalcMaturityValue(stopped), value) << paid;
    }
    // A policy that is paid up for less keeps its bonus once its sum was paid, and all of its cover.
    BenefitArgs reduced = args;
    reduced.FUP = args.DOC.addYears(6);
    // 6/15 of the sum are 40,000 and six years of bonus 30,000. After the payment at 15 years only
    // the bonus remains as paid-up value, while the death claim stays at 70,000.
    for (const auto& [days, value] : {std::pair(-1, 70'000), {1, 30'000}}) {
        reduced.AsOnDate = args.AsOnDate.addDays(days);
        EXPECT_EQ(MakePlan(109)->CalcPaidUpValue(reduced), value) << days;
        EXPECT_EQ(MakePlan(109)->CalcDeathClaimValue(reduced), 70'000) << days;
    }
    // The tenth year is paid for but only half over. If vested and interim bonus both counted it,
    // the total would be 55,000.
    const BenefitArgs running = At(5, 120, 114, 50);
    EXPECT_EQ(MakePlan(109)->CalcVestedBonus(running) + MakePlan(109)->CalcInterimBonus(running), 50'000) << "ten years, the running one once";
    args.AsOnDate = args.AsOnDate.addDays(1);
    EXPECT_EQ(MakePlan(109)->CalcMaturityValue(args), 0);
    args.AsOnDate = args.DOC.addYears(25);
    EXPECT_EQ(MakePlan(109)->CalcMaturityValue(args), 1'25'000);
}

TEST_F(DeferredRisk, SurrendersAndLoans)
{
    // The columns after the table name are term, duration and percentage: 10 % after six years and
    // 40 % after eighteen.
    AddFactors({"1A\t25\t6\t10", "1A\t25\t18\t40"});
    const auto guaranteed = [&](int plan, int age, int months) { return MakePlan(plan)->CalcGuaranteedSurrenderValue(At(age, months, months, 50)); };
    // Six premiums are paid, and the first one doesn't count.
    EXPECT_EQ(guaranteed(41, 5, 72), 22'500);                      // 90 % of five premiums
    // Vesting is after 13 years. Of the 13 premiums before it the first is left out, which leaves
    // twelve at 90 %; five follow it at 30 %, and they earned 25,000 of bonus.
    EXPECT_EQ(guaranteed(50, 5, 216), 54'000 + 7'500 + 10'000);    // twelve, 30 % of five, 40 % of the bonus
    // The risk begins after two years: 90 % of one premium, 30 % of four, and 10 % of six years of
    // bonus.
    EXPECT_EQ(guaranteed(102, 5, 72), 4'500 + 6'000 + 3'000);
    BenefitArgs single = At(5, 300, 20);
    single.Mode = "P";
    // One premium of 5,000 is all there is, and it isn't left out as a first yearly one would be:
    // 90 % of it.
    single.PremiumPayingTerm = 1;
    EXPECT_EQ(MakePlan(102)->CalcGuaranteedSurrenderValue(single), 4'500);

    // Loans are neither rounded to a step nor is there a least one.
    EXPECT_EQ(MakePlan(41)->CalcLoanAmount(At(5, 72, 72)), 20'250);
    // Two months in arrears lower the loan from 90 % to 85 % of the 22,500.
    EXPECT_EQ(MakePlan(41)->CalcLoanAmount(At(5, 72, 74)), 19'125);
    EXPECT_EQ(MakePlan(80)->CalcLoanAmount(At(5, 72, 72)), 0);           // before vesting
    EXPECT_EQ(MakePlan(80)->CalcLoanAmount(At(5, 216, 216)), 25'920);    // 90 % of 40 % of 72,000
}

TEST_F(DeferredRisk, BonusVestsByYearsPaid)
{
    const auto vested = [](int plan, QDate doc, QDate fup, QDate asOn) {
        BenefitArgs args{Policy(12, 25, 1'00'000, "Y", doc), Assumptions{.BonusRate = 50}};
        args.FUP = fup;
        args.AsOnDate = asOn;
        return MakePlan(plan)->CalcVestedBonus(args);
    };
    for (const int plan : {102, 109}) {
        // The four years paid are worth nothing until 31 March 2002 and 20,000 from the next day
        // on. Two years paid earn nothing even in 2010.
        EXPECT_EQ(vested(plan, {1995, 6, 1}, {1999, 6, 1}, {2002, 3, 31}), 0) << plan;
        EXPECT_EQ(vested(plan, {1995, 6, 1}, {1999, 6, 1}, {2002, 4, 1}), 20'000) << plan;
        EXPECT_EQ(vested(plan, {1995, 6, 1}, {1997, 6, 1}, {2010, 6, 1}), 0) << plan;
    }
    // In the 18th year, which is paid for: two plans count it already. Plans 41 and 101 earn bonus from the 17th on.
    for (const auto& [plan, bonus] : {std::pair(41, 5'000), {101, 10'000}, {102, 85'000}, {109, 90'000}})
        EXPECT_EQ(MakePlan(plan)->CalcVestedBonus(At(5, 216, 205, 50)), bonus) << plan;
    EXPECT_EQ(MakePlan(102)->CalcPaidUpValue(At(3, 48, 48)), 0);    // not after the risk has begun
    EXPECT_EQ(MakePlan(102)->CalcPaidUpValue(At(3, 48, 49)), 16'000);
}

TEST_F(DeferredRisk, Plan109Surrenders)
{
    AddFactors({"1A\t15\t10\t30", "1A\t25\t10\t20", "1A\t25\t18\t50"});
    const auto value = [](int months, QStringList& lines) {
        // Premiums end after 15 years, so the months paid stop at 180 while the months gone run
        // on.
        BenefitArgs args = At(10, std::min(months, 180), months, 50);
        args.PremiumPayingTerm = 15;
        Working working;
        const Money result = MakePlan(109)->CalcSpecialSurrenderValue(args, working);
        lines = working.Lines();
        return result;
    };
    const QString line(42, '_');
    QStringList lines;
    // Factor A is looked up by the 15 years of payment, factor B by the 25 of the term: 66,666.67
    // × 30 % × 1.1 = 22,000, and 20 % of 50,000 = 10,000.
    EXPECT_EQ(value(120, lines), 32'000);    // 30 % of two thirds and a tenth more, 20 % of the bonus
    EXPECT_EQ(lines, (QStringList{"Surr.Value Factor A :30.00", "Surr.Value Factor B :20.00", "PaidUp Sum Assured :66666.67",
                                  "Vested Bonus :50000.00", "SSV = (66666.67*30.00/100) + * 1.10) + (50000.00*20.00/100)", line}));
    // The sum has been paid out by now, so factor C takes its place. The working prints 0.139 as
    // 0.14, and the amount comes from the unrounded figure.
    EXPECT_EQ(value(216, lines), 45'000 + 13'900);    // the girl is 28
    EXPECT_EQ(lines, (QStringList{"Surr.Value Factor B :50.00", "Surr.Value Factor C :0.14", "Vested Bonus :90000.00",
                                  "SSV = (90000.00*50.00/100) + (100000.00*0.14)", line}));
    // After 20 months there is no value, and the working stays empty too.
    EXPECT_EQ(value(20, lines), 0);
    EXPECT_EQ(lines, QStringList{});
}

TEST_F(DeferredRisk, WaiversEnd)
{
    for (const auto& [plan, age] : {std::pair(41, 21), {50, 18}, {92, 18}, {101, 21}, {102, 18}, {109, 20}}) {
        const TPolicyDetail policy = Policy(5, 25, 1'00'000);
        TRider waiver{.RiderInternalNo = 2, .HolderBirthDate = policy.HolderBirthDate};
        // The child enters at five, so the waiver's term is the age listed less five: 16 years in
        // plan 41.
        EXPECT_EQ(MakePlan(plan)->GetRiderDefaultTerm(policy, waiver), age - 5) << plan;
        EXPECT_TRUE(PlanRow(plan).PremiumWaiver) << plan;
    }
}

}
}
