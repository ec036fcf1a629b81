/*
 * Checks when a policy can be surrendered and for how much: a guaranteed share of the premiums, or
 * the paid-up value times a factor from a table, whichever is larger. The helpers write factors
 * and plan settings into the database before the plan is asked. Several tests also compare the
 * working, the lines of text that explain the result.
 */
#include "plans/PlanTest.h"
#include "plans/benefits/LeftInLife.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

class SurrenderTest : public PlanTest {
protected:
    // Holds today at a fixed date for as long as the fixture lives, so the results don't change
    // with the day of the run.
    const ClockAt clock{QDate(2030, 1, 1)};

    static PlanTraits Simple(int plan, Money rate = 100)
    {
        PlanTraits traits = Traditional(plan);
        traits.fixedRate = rate;
        traits.modeRebate = traits.sumRebate = {};
        return traits;
    }
    // Yearly from 1 June 2005 over 20 years for 1,00,000.
    static BenefitArgs Paid(int years, int gone)
    {
        BenefitArgs args{Policy(30, 20, 1'00'000)};
        args.FUP = args.DOC.addYears(years);
        args.AsOnDate = args.DOC.addYears(gone);
        return args;
    }
    // The duration is a Money because it may have a fraction, such as 10.5 years.
    void Factor(const char* table, int term, Money duration, Money factor)
    {
        AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor",
                              QString("%1\t%2\t%3\t%4").arg(table).arg(term).arg(duration.ToText(), factor.ToText())});
    }
    // The text is put after "set" as it stands and brings its own where clause. Without one, every
    // plan is changed.
    void SetPlan(const QString& values)
    {
        db->Run("update InsurancePlan set " + values);
        // The update has to come first, so that what is read next comes from the changed row.
        ForgetTariff();
    }
    const QString line = QString(42, '_');
};

TEST_F(SurrenderTest, AcquiredByPremiumsAndYears)
{
    const TDMPlan plan(Traditional(12));
    const auto acquired = [&](const TDMPlan& plan, QDate doc, QDate fup, QDate asOn, const char* mode, int term = 20) {
        TPolicyDetail policy = Policy(30, term, 1'00'000, mode, doc);
        policy.FUP = fup;
        policy.AsOnDate = asOn;
        return plan.IsSurrenderValueAcquired(policy);
    };
    EXPECT_FALSE(acquired(plan, {2005, 4, 1}, {2007, 4, 1}, {2012, 4, 1}, "Y"));
    EXPECT_TRUE(acquired(plan, {2005, 4, 1}, {2008, 4, 1}, {2008, 6, 1}, "Y"));
    // Both conditions have to be met: three years are paid for here, but three years haven't gone
    // by yet.
    EXPECT_FALSE(acquired(plan, {2005, 4, 1}, {2008, 4, 1}, {2008, 3, 1}, "Y"));
    // On the day the term ends there is nothing left to surrender.
    EXPECT_FALSE(acquired(plan, {2005, 4, 1}, {2025, 4, 1}, {2025, 4, 1}, "Y"));
    EXPECT_TRUE(acquired(plan, {2005, 4, 1}, {2006, 4, 1}, {2008, 4, 1}, "P"));
    EXPECT_FALSE(acquired(plan, {2005, 4, 1}, {2006, 4, 1}, {2008, 3, 31}, "P"));
    // Before April 1973 by the term: two years, one, or more than a tenth of the instalments.
    EXPECT_TRUE(acquired(plan, {1970, 4, 1}, {1972, 4, 1}, {1972, 4, 1}, "Y", 20));
    EXPECT_TRUE(acquired(plan, {1970, 4, 1}, {1971, 4, 1}, {1971, 4, 1}, "Y", 10));
    // One year of fifteen is less than a tenth. With premiums up to October 1971, 18 months of
    // 180, the value is acquired.
    EXPECT_FALSE(acquired(plan, {1970, 4, 1}, {1971, 4, 1}, {1971, 4, 1}, "Y", 15));
    EXPECT_TRUE(acquired(plan, {1970, 4, 1}, {1971, 10, 1}, {1972, 4, 1}, "Y", 15));
    PlanTraits never = Traditional(12);
    // Without any condition the value is never acquired, however much was paid.
    never.acquired = {};
    EXPECT_FALSE(acquired(TDMPlan(never), {2005, 4, 1}, {2015, 4, 1}, {2015, 4, 1}, "Y"));
}

TEST_F(SurrenderTest, TheLargerOfBothValues)
{
    SetPlan("SurrenderTable = '1' where PlanInternalNo = 14");
    Factor("1A", 20, 10, 30);
    Working working;
    // This line must be gone from the result, because a calculation starts its working afresh.
    working.Add("of an earlier calculation");
    // Ten years of bonus: 45 + 40 + 8 x 42. The paid-up value is 50,000 more.
    EXPECT_EQ(TDMPlan(Simple(14)).CalcSurrenderValue(Paid(10, 10), working), 39'630);
    // The working shows both values even though just the larger, 39,630 against 27,630, is
    // returned. The first year's premium is left out of the guaranteed one.
    EXPECT_EQ(working.Lines(), (QStringList{"Annual Premium :10000.00", "No. Of Premium Paid :10", "Total Premium : (10000.00*10) - 10000.00",
                                            "Guranteed Value :90000.00 * 0.3 = 27000", "Vested Bonus : 42100.00", "Surr. Factor :30.00",
                                            "Cash Value of Bonus/GA : 42100.00*30.00/100 = 12630", "GSV =27000.00 + 12630.00=39630.00", line,
                                            "Surr.Value Factor :30.00", "PaidUp Value :92100.00", "SSV = 92100.00*30.00/100 = 27630.00", line}));
    // With a factor of 60 the special value becomes the larger one: 96,700 x 60 / 100 = 58,020.
    Factor("1A", 20, 10.5, 60);
    BenefitArgs halfYearly = Paid(10, 10);
    halfYearly.Mode = "H";
    halfYearly.FUP = halfYearly.AsOnDate = {2015, 12, 1};
    // 21 of 40 instalments, ten years of bonus and half a year more
    EXPECT_EQ(TDMPlan(Simple(14)).CalcSurrenderValue(halfYearly, working), (52'500 + 42'100 + 2'100) * 60 / 100);
    EXPECT_TRUE(working.Lines().contains("Interim Bonus : 2100.00"));
    EXPECT_TRUE(working.Lines().contains("Total Bonus : 44200.00"));
    // Without the interim bonus the 2,100 for the half year drop out, and the factor applies to
    // 94,600.
    halfYearly.NoInterimBonus = true;
    EXPECT_EQ(TDMPlan(Simple(14)).CalcSpecialSurrenderValue(halfYearly), (52'500 + 42'100) * 60 / 100);
    // Two years of premiums acquire nothing, so the working is left empty as well.
    EXPECT_EQ(TDMPlan(Simple(14)).CalcSurrenderValue(Paid(2, 10), working), 0);
    EXPECT_TRUE(working.Lines().isEmpty());
    EXPECT_EQ(TDMPlan(Simple(14)).CalcSurrenderValue(Paid(20, 20)), 0);
}

TEST_F(SurrenderTest, GuaranteedValueOfASinglePremium)
{
    BenefitArgs args = Paid(1, 5);
    args.Mode = "P";
    args.PremiumPayingTerm = 1;
    Working working;
    // 400 ‰ of 1,00,000 is 40,000, and 90 % of it comes back. A single premium isn't reduced by
    // the first year's.
    EXPECT_EQ(TDMPlan(Simple(12, 400)).CalcGuaranteedSurrenderValue(args, working), 36'000);
    EXPECT_EQ(working.Lines().mid(0, 4), (QStringList{"Annual Premium :40000.00", "No. Of Premium Paid :1", "Total Premium : (40000.00*1)",
                                                      "Guranteed Value :40000.00 * 0.9 = 36000"}));
    args.Premium = 50'000;    // what the policy really pays
    EXPECT_EQ(TDMPlan(Simple(12, 400)).CalcGuaranteedSurrenderValue(args), 45'000);
}

TEST_F(SurrenderTest, PlansFrom2014HaveRates)
{
    SetPlan("GuranteedAddition = 50, WithProfit = 0, StartDate = '2014-01-01' where PlanInternalNo = 12");
    Working working;
    // Six premiums of 10,000 at 50 % are 30,000, with no first premium taken off. The additions
    // are 6 x 5,000 = 30,000, and 17.58 % of them are 5,274.
    const TDMPlan plan(Simple(12));
    // Year 7 of 20: half the premiums, 17.58 % of the additions.
    EXPECT_EQ(plan.CalcGuaranteedSurrenderValue(Paid(6, 6), working), 30'000 + 5'274);
    EXPECT_EQ(working.Lines()[2], "Total Premium : (10000.00*6)");
    EXPECT_EQ(working.Lines()[4], "Guaranteed Addition : 30000");
    PlanTraits own = Simple(12);
    // The first entry that fits is taken, so the one without conditions has to stand last. With no
    // years gone the policy is in year 1, and after one year in year 2.
    own.gsv.rate = {{{.policyYear = Only(1)}, 70}, {{}, 90}};
    EXPECT_EQ(TDMPlan(own).GetGSVRate(Paid(1, 0)), 70);
    EXPECT_EQ(TDMPlan(own).GetGSVRate(Paid(1, 1)), 90);
}

TEST_F(SurrenderTest, FactorTables)
{
    // Each table gets a factor of its own, so the result tells which one was read. The QString is
    // needed to compare the text; two plain pointers would be compared by address.
    for (const char* table : {"1", "1A"}) Factor(table, 20, 3, QString(table) == "1" ? 1 : 2);
    for (const char* table : {"2", "2A"}) Factor(table, 46, 10, QString(table) == "2" ? 3 : 4);
    // A plan set to table 1 or 2 reads the A table for later policies, and the date that decides
    // differs between plans 14 and 12. With four years gone no row fits, which gives 0. The last
    // kind is looked up by the age reached, 30 + 16 = 46, with 16 years cut to 10.
    const struct {
        const char* table;
        int plan;
        QDate doc;
        int years;
        Money factor;
    } cases[] = {{"1", 14, {1985, 1, 1}, 3, 1},    // asked before July 1988
                 {"1", 14, {1986, 7, 1}, 3, 2},  {"1", 14, {1986, 7, 2}, 3, 1}, {"1", 14, {1986, 9, 1}, 3, 2},  {"1", 12, {1986, 8, 1}, 3, 1},
                 {"1", 12, {1986, 8, 2}, 3, 2},  {"1", 12, {2005, 6, 1}, 4, 0}, {"2", 12, {2005, 6, 1}, 16, 4},    // by the age, ten years at most
                 {"2A", 12, {1970, 6, 1}, 16, 4}};
    for (const auto& c : cases) {
        SetPlan(QString("SurrenderTable = '%1' where PlanInternalNo = %2").arg(c.table).arg(c.plan));
        TPolicyDetail policy = Policy(30, 20, 1'00'000, "Y", c.doc);
        policy.AsOnDate = c.doc.addYears(c.years);
        EXPECT_EQ(TDMPlan(Traditional(c.plan)).GetSpecialSurrenderFactor(policy, {}), c.factor) << c.table << ' ' << c.doc.toString().toStdString();
    }
}

// A policy for life is stored with the years up to the age of 100.
TEST_F(SurrenderTest, WholeLifeTakesTheFactorOfTheAge)
{
    Factor("2A", 49, 10, 41);
    // A wrong answer lies ready: 73 and 22 are the stored term and the years gone. The right row
    // has the age, 27 + 22 = 49, and the duration cut to 10. A stored term of 0 must lead to the
    // same row.
    Factor("1A", 73, 22, 6);
    SetPlan("SurrenderTable = null");
    for (const int no : {2, 5, 8})
        for (const int term : {0, 73}) {
            TPolicyDetail policy = Policy(27, term, 2'00'000, "Y", {2004, 4, 1});
            policy.AsOnDate = {2026, 4, 1};
            EXPECT_EQ(FindPlan(no)->GetSpecialSurrenderFactor(policy, {}), 41) << no << ' ' << term;
        }
}

TEST_F(SurrenderTest, PremiumsBeforeTheRiskStart)
{
    PlanTraits traits = Simple(159);
    // A child of up to 10 years is covered after four years, so the premiums of those four are
    // kept apart from the later ones.
    traits.riskStart = {{{.age = {0, 10}}, {.years = 4}}};
    traits.gsv = {
        .form = GuaranteedValue::TwoPhases, .percent = {{{}, 30}}, .single = {{{}, 90}}, .beforeRisk = {{{}, 90}}, .lines = GuaranteedValue::NoLines};
    BenefitArgs args = Paid(10, 10);
    args.HolderBirthDate = args.DOC.addYears(-6);
    Working working;
    EXPECT_EQ(TDMPlan(traits).CalcGuaranteedSurrenderValue(args, working), 45'000);    // 90 % of 3, 30 % of 6
    EXPECT_TRUE(working.Lines().isEmpty());
    // The first premium is left out here too: 90 % of two premiums of 10,000 are 18,000.
    args.FUP = args.DOC.addYears(3);
    EXPECT_EQ(TDMPlan(traits).CalcGuaranteedSurrenderValue(args), 18'000);
}

TEST_F(SurrenderTest, PayoutsAreTakenOff)
{
    PlanTraits traits = Simple(156);
    traits.payouts = {{Payout::MonthsFromStart, 60, 20}, {Payout::MonthsFromStart, 120, 20}};
    traits.gsv.benefits = 100;
    Working working;
    EXPECT_EQ(TDMPlan(traits).CalcGuaranteedSurrenderValue(Paid(8, 8), working), 1'000);    // 30 % of 70,000 less 20,000
    EXPECT_EQ(working.Lines().last(), "Less Survival Benefit (21000.00-20000) = 1000");
    // Eleven premiums at 30 % are 33,000, less than the 40,000 already paid out. The result stops
    // at 0 unless notBelowZero is switched off.
    EXPECT_EQ(TDMPlan(traits).CalcGuaranteedSurrenderValue(Paid(12, 12)), 0);
    traits.gsv.notBelowZero = false;
    EXPECT_EQ(TDMPlan(traits).CalcGuaranteedSurrenderValue(Paid(12, 12), working), 33'000 - 40'000);
}

TEST_F(SurrenderTest, NothingIsLeftOnceAReducedPolicyHasPaidOutAll)
{
    for (const auto& [plan, term, years] : {std::tuple(73, 12, 4), {128, 20, 5}}) {
        // The init-captures make copies of the structured bindings, which a lambda couldn't
        // capture directly before C++20.
        const auto value = [&, plan = plan, term = term](int gone) {
            BenefitArgs args = Paid(3, gone);
            args.Term = args.PremiumPayingTerm = term;
            args.Premium = 7'500;
            return FindPlan(plan)->CalcSurrenderValue(args);
        };
        // Three premiums are paid. A year before the given number of years there still is a value,
        // and three years after it there is none.
        EXPECT_GT(value(years - 1), 0) << plan;
        EXPECT_EQ(value(years + 3), 0) << plan;
    }
}

// The tariff lacks the additions of plan 129, so its maturity looks smaller than what is guaranteed. That of plan 18 isn't in whole rupees.
TEST_F(SurrenderTest, IsNotCutForAMaturityThatIsOnlySeeminglySmaller)
{
    // Seven of 18 years are 38,888.89 of 1,00,000. The rounded 38,889 is slightly more and still
    // mustn't be cut.
    for (const auto& [plan, term, years, value] : {std::tuple(129, 25, 3, 4'500), {18, 18, 7, 38'889}}) {
        BenefitArgs args = Paid(years, term - 1);
        args.Term = args.PremiumPayingTerm = term;
        EXPECT_EQ(AtMostLeftInLife(*FindPlan(plan), args, value), value) << plan;
        // The limit does work: with 3 of 25 or 7 of 18 years paid, 99,000 is far more than what is
        // left.
        EXPECT_LT(AtMostLeftInLife(*FindPlan(18), args, 99'000), 99'000);
    }
}

}
}
