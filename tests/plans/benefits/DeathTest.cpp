/*
 * Checks what a plan pays on death: in force, lapsed, paid up, before the risk starts and after
 * the term has ended. On supplies the policy with a date of death and the date up to which
 * premiums are paid (FUP), and With supplies a plan whose death rules a lambda may change. The
 * claim follows from comparing these two dates with the policy's start, so most cases differ only
 * in them. The constructor empties the Bonus table, so bonus comes from the rate given to On.
 */
#include "plans/PlanTest.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

// 1,00,000 over 20 years from 1 June 2005, for 5,000 a year; bonus only where a rate is entered.
class DeathTest : public PlanTest {
protected:
    DeathTest()
    {
        db->Run("delete from Bonus");
        // Plan 14 gets a loyalty type here, but loyalty shows up only in tests that also set
        // LoyaltyRate and LoyaltyBasis.
        db->Run("update InsurancePlan set LoyaltyAdditionType = 'LOY' where PlanInternalNo = 14");
        ForgetTariff();
    }
    static BenefitArgs On(QDate asOn, QDate fup, Money bonusRate = 0)
    {
        BenefitArgs args{Policy(30, 20, 1'00'000), Assumptions{.BonusRate = bonusRate}};
        args.HolderInternalNo = 7;
        args.AsOnDate = asOn;
        args.FUP = fup;
        return args;
    }
    static TDMPlan With(const std::function<void(PlanTraits&)>& change = [](PlanTraits&) {})
    {
        PlanTraits traits = Traditional(14);
        // 50 per thousand makes exactly 5,000 a year on 1,00,000, as both rebates are emptied. The
        // change runs afterwards and can replace the rate.
        traits.fixedRate = 50;
        traits.modeRebate = traits.sumRebate = {};
        change(traits);
        return TDMPlan(traits);
    }
    const ClockAt clock{QDate(2030, 1, 1)};
    const QDate end{2025, 6, 1};
};

TEST_F(DeathTest, TheYearOfDeathCountsInFull)
{
    // A rate of 50 adds 5,000 for a year. On 2 June 2008 the fourth year has begun, which gives
    // 1,00,000 + 4 x 5,000 = 1,20,000; one day earlier, with the premium of that day unpaid, only
    // three years count.
    const struct {
        QDate asOn, fup;
        Money claim;
    } cases[] = {{{2005, 5, 31}, {2006, 6, 1}, 0},       {{2008, 6, 2}, {2009, 6, 1}, 1'20'000},
                 {{2008, 6, 1}, {2008, 6, 1}, 1'15'000},    // an anniversary begins no year while premiums are due
                 {{2012, 3, 1}, {2011, 6, 1}, 1'35'000},    // E: as in force
                 {{2025, 5, 31}, end, 2'00'000},         {{2025, 6, 1}, end, 0},
                 {{2010, 6, 1}, {2007, 6, 1}, 0},          // lapsed
                 {{2015, 6, 2}, {2009, 6, 1}, 40'000}};    // a fifth of the sum and four years of bonus
    for (const auto& c : cases) EXPECT_EQ(With().CalcDeathClaimValue(On(c.asOn, c.fup, 50)), c.claim) << c.asOn.toString().toStdString();
}

TEST_F(DeathTest, PlansPayDifferentSums)
{
    db->Run("update InsurancePlan set NormalDeathBenefit = 2 where PlanInternalNo = 14");
    ForgetTariff();
    // Ten yearly premiums of 15,000 against the sum.
    const auto tenfold = [](auto factor) {
        return With([&](PlanTraits& t) {
            t.fixedRate = 150;
            t.death.timesAnnual = 10;
            t.death.planFactor = factor;
        });
    };
    const QDate year7(2011, 9, 1), paid(2012, 6, 1);
    // 150 per thousand makes 15,000 a year, so ten premiums are 1,50,000 against a sum of
    // 1,00,000. The factor 2 from NormalDeathBenefit doubles the larger of them to 3,00,000, or
    // just the sum to 2,00,000, which then beats the premiums. Unused, it leaves 1,50,000.
    EXPECT_EQ(tenfold(Death::OnLarger).CalcDeathClaimValue(On(year7, paid)), 3'00'000);
    EXPECT_EQ(tenfold(Death::OnSum).CalcDeathClaimValue(On(year7, paid)), 2'00'000);
    EXPECT_EQ(tenfold(Death::Unused).CalcDeathClaimValue(On(year7, paid)), 1'50'000);

    const struct {
        const char* rule;
        std::function<void(Death&)> change;
        Money claim;
    } cases[] = {{"percent of the sum", [](Death& d) { d.sumPercent = 125; }, 1'25'000},
                 {"premiums paid", [](Death& d) { d.premiumsPercent = 400; }, 1'40'000},    // 7 x 5,000
                 {"added by year",
                  [](Death& d) {
                      // The seventh year lies within 6 to 10, so 50 % of the sum is added to it.
                      // As a Factor, the entry must be 150 to reach the same claim.
                      d.yearly = {{{.policyYear = {6, 10}}, 50}};
                  },
                  1'50'000},
                 {"multiplied by year",
                  [](Death& d) {
                      d.yearly = {{{.policyYear = Only(7)}, 150}};
                      d.yearlyIs = Death::Factor;
                  },
                  1'50'000}};
    for (const auto& c : cases)
        EXPECT_EQ(With([&](PlanTraits& t) {
                      // NormalDeathBenefit is still 2 in the table; without this it could double
                      // the sum in these cases too.
                      t.death.planFactor = Death::Unused;
                      c.change(t.death);
                  }).CalcDeathClaimValue(On(year7, paid)),
                  c.claim)
            << c.rule;
}

TEST_F(DeathTest, AccidentAndRiderCoverAreAdded)
{
    BenefitArgs args = On({2016, 6, 2}, {2017, 6, 1});
    args.PremiumPayingTerm = 10;
    // All ten premiums are paid, so the policy is in force in its twelfth year although FUP lies a
    // year back.
    args.FUP = {2015, 6, 1};
    args.AccidentAmount = 50'000;
    // The sums are powers of two, so a claim shows which riders are in it. One day into the
    // twelfth year the rider with a term of 11 has ended and the one with 12 still runs. Just one
    // rider is paid, the first in the list that fits: 8,000 usually, 1,000 if the life doesn't
    // matter, and 16,000 if it has to be rider 1.
    args.Riders = {{.HolderInternalNo = 8, .RiderInternalNo = 1, .RiderTerm = 20, .RiderSumAssured = 1'000},
                   {.HolderInternalNo = 7, .RiderInternalNo = 3, .RiderTerm = 20, .RiderSumAssured = 2'000},
                   {.HolderInternalNo = 7, .RiderInternalNo = 1, .RiderTerm = 11, .RiderSumAssured = 4'000},
                   {.HolderInternalNo = 7, .RiderInternalNo = 11, .RiderTerm = 12, .RiderSumAssured = 8'000},
                   {.HolderInternalNo = 7, .RiderInternalNo = 1, .RiderTerm = 20, .RiderSumAssured = 16'000}};
    const struct {
        const char* rule;
        std::function<void(Death&)> change;
        Money claim, second;
    } cases[] = {{"the common one", [](Death&) {}, 1'58'000, 1'58'000},
                 {"a rider on any life", [](Death& d) { d.riderOfAnyLife = true; }, 1'51'000, 1'51'000},
                 {"the term rider alone", [](Death& d) { d.parts = WithTermRider; }, 1'16'000, 1'16'000},
                 {"accident cover in the first figure", [](Death& d) { d.accident = Death::InFirst; }, 1'58'000, 1'08'000},
                 {"accident cover while paying", [](Death& d) { d.accident = Death::WhilePaying; }, 1'08'000, 1'08'000}};
    for (const auto& c : cases) {
        const TDMPlan plan = With([&](PlanTraits& t) { c.change(t.death); });
        EXPECT_EQ(plan.CalcDeathClaimValue(args), c.claim) << c.rule;
        // The second figure differs from the first only under InFirst, where it lacks the accident
        // cover of 50,000.
        EXPECT_EQ(plan.CalcDeathClaimValueAlt(args), c.second) << c.rule;
    }
}

TEST_F(DeathTest, LoyaltyByItsYears)
{
    const struct {
        decltype(Death::loyaltyYears) years;
        Money prepaid, late;    // a year ahead; unpaid for two months
    } cases[] = {{Death::Completed, 6'000, 7'000}, {Death::Begun, 7'000, 8'000}, {Death::Paid, 7'000, 7'000}};
    for (const auto& c : cases) {
        const TDMPlan plan = With([&](PlanTraits& t) { t.death.loyaltyYears = c.years; });
        BenefitArgs args = On({2011, 9, 1}, {2012, 6, 1});
        // 10 per thousand makes 1,000 for a year. On 1 September 2011 six years are complete and
        // the seventh has begun, with seven premiums paid. On 1 August 2012 it is seven complete
        // and the eighth begun, still with seven paid.
        args.LoyaltyRate = 10;
        args.LoyaltyBasis = "Y";
        EXPECT_EQ(plan.CalcDeathClaimValue(args), 1'00'000 + c.prepaid);
        args.AsOnDate = {2012, 8, 1};
        EXPECT_EQ(plan.CalcDeathClaimValue(args), 1'00'000 + c.late);
    }
}

TEST_F(DeathTest, WhenPremiumsHaveStopped)
{
    BenefitArgs lapsed = On({2009, 6, 1}, {2007, 6, 1}), reduced = On({2015, 6, 2}, {2009, 6, 1});
    reduced.LoyaltyRate = 10;
    reduced.LoyaltyBasis = "Y";
    const auto claim = [](Death::Pay pay, const BenefitArgs& args, int riskAfter = 0) {
        return With([&](PlanTraits& t) {
                   t.death.lapsed = t.death.reduced = pay;
                   // Without the added parts, the claim is just what the chosen rule pays.
                   t.death.parts = 0;
                   if (riskAfter) t.riskStart = {{{}, {.years = riskAfter}}};
               })
            .CalcDeathClaimValue(args);
    };
    EXPECT_EQ(claim(Death::Nothing, reduced), 0);
    EXPECT_EQ(claim(Death::Full, reduced), 1'00'000);
    EXPECT_EQ(claim(Death::ProRata, reduced), 20'000);
    // Four of twenty premiums keep 20,000 of the sum, but loyalty counts the ten years completed
    // by the date of death, 1,000 for each.
    EXPECT_EQ(claim(Death::PaidUpAndLoyalty, reduced), 20'000 + 10'000);
    // Premiums are paid up to 1 June 2007. A risk that starts after three years begins later than
    // that; one that starts after two begins on that very day, which already counts as started.
    EXPECT_EQ(claim(Death::SurrenderValue, lapsed, 3), 1'500);    // 30 % of the second premium
    EXPECT_EQ(claim(Death::SurrenderValue, lapsed, 2), 0);        // the risk had started
    lapsed.AsOnDate = {2008, 5, 31};
    EXPECT_EQ(claim(Death::SurrenderValue, lapsed, 3), 0);
}

TEST_F(DeathTest, BeforeTheRiskStartsPremiumsComeBack)
{
    BenefitArgs args = On({2007, 12, 1}, {2008, 6, 1}, 50);
    args.AccidentAmount = 50'000;
    args.Premium = 6'000;
    // args is captured by reference, so the riders and the date set further down apply to the
    // later calls.
    const auto claim = [&](const std::function<void(Death&)>& change) {
        return With([&](PlanTraits& t) {
                   t.riskStart = {{{}, {.years = 3}}};
                   change(t.death);
               })
            .CalcDeathClaimValue(args);
    };
    // Three premiums at the tariff's 5,000, not at the 6,000 in Premium. Neither the bonus nor the
    // accident cover is paid yet.
    EXPECT_EQ(claim([](Death&) {}), 15'000);
    EXPECT_EQ(claim([](Death& d) { d.premiumsAsPaid = true; }), 18'000);
    // Whole years compound and the half year is simple: 5,000 x 1.03 x 1.03 x 1.015 = 5,384 for
    // the first premium.
    EXPECT_EQ(claim([](Death& d) { d.interestBeforeRisk = 3; }), 5'384 + 5'227 + 5'075);
    args.Riders = {{.RiderInternalNo = 2}};
    // With this rider on the policy, premiumsAsPaid has no effect and the tariff premium counts
    // again.
    EXPECT_EQ(claim([](Death& d) { d.premiumsAsPaid = true; }), 15'000);
    args.AsOnDate = {2008, 6, 1};
    // The third anniversary is the first day of risk: the sum, three years of bonus and the
    // accident cover.
    EXPECT_EQ(claim([](Death&) {}), 1'00'000 + 15'000 + 50'000);
}

TEST_F(DeathTest, CoverAfterTheEnd)
{
    const struct {
        decltype(AfterTerm::coveredTo) to;
        QDate last;
    } cases[] = {{AfterTerm::DayBefore, {2035, 5, 31}}, {AfterTerm::LastDay, {2035, 6, 1}}, {AfterTerm::YearBefore, {2034, 6, 1}}};
    for (const auto& c : cases) {
        const TDMPlan plan = With([&](PlanTraits& t) {
            // 40 % of the sum for ten years from 1 June 2025; coveredTo decides which day is the
            // last.
            t.afterTerm = {.form = AfterTerm::Years, .years = 10, .percent = {{{.term = Only(20)}, 40}}, .coveredTo = c.to};
        });
        EXPECT_EQ(plan.CalcDeathClaimValue(On(end, end)), 40'000);
        EXPECT_EQ(plan.CalcDeathClaimValue(On(c.last, end)), 40'000) << c.last.toString().toStdString();
        EXPECT_EQ(plan.CalcDeathClaimValue(On(c.last.addDays(1), end)), 0) << "the day after " << c.last.toString().toStdString();
        // Ten of twenty premiums are paid, which halves the 40,000.
        EXPECT_EQ(plan.CalcDeathClaimValue(On(end, {2015, 6, 1})), 20'000) << "paid up halfway";
        EXPECT_EQ(plan.CalcDeathClaimValue(On(end, {2007, 6, 1})), 0) << "lapsed";
    }
}

TEST_F(DeathTest, ClaimsOfTwoLives)
{
    const TDMPlan plan = With([](PlanTraits& t) { t.death.sumPercent = 300; });    // which these don't follow
    BenefitArgs args = On({2008, 6, 2}, {2009, 6, 1}, 50);
    args.AccidentAmount = 10'000;
    args.Riders = {{.HolderInternalNo = 7, .RiderInternalNo = 1, .RiderTerm = 20, .RiderSumAssured = 1'000}};
    // 1,30,000 is the sum with four years of bonus (20,000) and the accident cover (10,000); kind
    // 4 pays the bare sum on top. The rider's 1,000 appears in none of them.
    const Money claims[] = {1'00'000, 1'30'000, 1'00'000, 1'30'000, 2'30'000};
    for (int kind = 0; kind <= 4; ++kind) EXPECT_EQ(plan.CalcClaimValueOnDate(args, kind), claims[kind]) << kind;
    // Paid up with four of twenty premiums, kind 4 gives the reduced sum once, not twice.
    EXPECT_EQ(plan.CalcClaimValueOnDate(On({2015, 6, 2}, {2009, 6, 1}), 4), 20'000);
    EXPECT_EQ(plan.CalcClaimValueOnDate(On(end, end), 1), 0);
}

}
}
