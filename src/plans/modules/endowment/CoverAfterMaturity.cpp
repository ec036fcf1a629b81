/*
 * Defines plan 841: its traits, the surrender tables for its three terms and a subclass that works
 * out the special surrender value. CalcSpecialSurrenderValue takes one of three ways, for a policy
 * past its term, in its last year or earlier. Each of them joins what is left of the policy itself
 * with the value of the cover after maturity, which CoverAfterMaturity reads from the tables.
 * Lookups go through At, which gives zero outside a list.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/moneyback/MoneyBack.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

// A payout every fourth year; after maturity half the sum assured stays covered for half the term.
PlanTraits Plan841()
{
    PlanTraits t = From2014(841);
    t.backdating = Backdating::LessOne;
    t.illustration = ListTraits::NewDepositRows;
    t.accidentRate = {{{.term = Only(16)}, 1.4}, {{.term = Only(20)}, 1.4}, {{}, 1.35}};
    // No sum falls between the two bands, because check 295 asks for multiples of 20'000.
    t.sumRebate = {{{.sum = {2'00'000, 4'80'000}}, -2.5}, {{.sum = {5'00'000, Most}}, -3}};
    t.sumChecks = {
        {42, Of::SumAssured, Is::Below, {1'00'000}}, {296, Of::SumAssured, Is::Above, {5'00'000}}, {295, Of::SumAssured, Is::NotMultiple, {20'000}}};
    t.sumChoices = "100000,200000,500000";
    t.ForRider(newTermRider, [](RiderRow& r) { r.ratePlan = 841; });

    // Payouts and the share at maturity below add up to 100 % for each term: 3 x 15 + 55, 4 x 15 +
    // 40 and 5 x 12 + 40. Changing one means changing the other.
    Pays(t, 15, {48, 96, 144}, Only(16));
    Pays(t, 15, {48, 96, 144, 192}, Only(20));
    Pays(t, 12, {48, 96, 144, 192, 240}, Only(24));
    t.maturity = {.percentOfTerm = {{{.term = Only(16)}, 55}, {{}, 40}}, .parts = WithLoyalty, .rounded = true, .unpaidYearsToo = true};
    // Has to follow the assignment of the whole of maturity, which would otherwise clear it.
    t.maturity.onlyTerms = {16, 20, 24};
    t.loyalty.leastYears = 5;
    t.paidUp.lessBenefits = true;
    // Drops whatever From2014 has set for death and goes back to the defaults.
    t.death = {};
    t.afterTerm = {.form = AfterTerm::HalfTerm, .percent = {{{}, 50}}, .coveredTo = AfterTerm::YearBefore};

    t.acquired = {{{}, {.yearsPaid = 3, .yearsGone = 3, .beforeMaturity = false}}};
    t.surrenderToAge = INT_MAX;
    t.gsv.benefits = 100;
    t.gsv.notBelowZero = false;
    t.loan.until = Loan::EndOfCover;
    return t;
}

// What surrender values of a term rest on.
struct SurrenderTable {
    int term;
    // The first entry is for two years, and the last for one year before maturity: the 27 entries
    // of term 16 run from 2 to 15 years.
    std::vector<double> factors;           // percent, by half years from the second year on
    // Both lists are read with the same index, so they must stay equally long.
    std::vector<double> rates, amounts;    // of the cover after maturity, by entry age from 14 on: percent and rupees
};
// clang-format off
const SurrenderTable tables[] = {
    {16,
     {36.62, 38.46, 40.31, 42.26, 44.22, 46.28, 48.35, 50.54, 52.74, 54.67, 58.14, 61.60, 65.05, 68.65, 72.24, 72.90, 73.56, 74.53, 75.50, 76.53, 78.53,
      80.53, 82.53, 84.53, 86.53, 88.53, 91.74},
     {0.93, 0.97, 1.03, 1.09, 1.16, 1.25, 1.34, 1.46, 1.59, 1.73, 1.91, 2.10, 2.33, 2.58, 2.86, 3.16, 3.49, 3.85, 4.22, 4.62, 5.02, 5.43, 5.86, 6.29, 6.74,
      7.21, 7.69, 8.20, 8.73, 9.31, 9.92, 10.57, 11.26, 11.99, 12.77, 13.58, 14.43},
     {2890.56, 2888.17, 2885.81, 2883.43, 2880.97, 2878.37, 2875.54, 2872.38, 2868.80, 2864.67, 2859.90, 2854.35, 2847.89, 2840.40, 2831.74, 2821.79,
      2810.43, 2797.57, 2783.11, 2766.99, 2749.17, 2729.61, 2708.30, 2685.22, 2660.35, 2633.68, 2605.16, 2574.75, 2542.37, 2507.94, 2471.37, 2432.55,
      2391.37, 2347.74, 2301.53, 2252.65, 2200.96}},
    {20,
     {28.93, 30.67, 32.41, 34.23, 36.06, 37.96, 39.87, 41.86, 43.86, 45.95, 48.04, 50.24, 52.44, 54.75, 60.11, 63.56, 67.00, 70.25, 73.50, 74.30, 75.09,
      75.63, 76.17, 76.39, 76.60, 78.00, 79.40, 80.80, 82.20, 83.60, 85.00, 86.40, 87.80, 89.20, 91.74},
     {1.48, 1.60, 1.73, 1.89, 2.06, 2.26, 2.50, 2.76, 3.05, 3.37, 3.72, 4.11, 4.51, 4.95, 5.40, 5.87, 6.36, 6.86, 7.37, 7.90, 8.44, 9.01, 9.61, 10.24, 10.90,
      11.60, 12.34, 13.13, 13.96, 14.82, 15.72, 16.65},
     {3940.02, 3934.59, 3928.83, 3922.65, 3915.91, 3908.45, 3900.09, 3890.63, 3879.87, 3867.59, 3853.59, 3837.70, 3819.73, 3799.55, 3777.03, 3752.09,
      3724.63, 3694.61, 3661.97, 3626.67, 3588.63, 3547.81, 3504.09, 3457.38, 3407.53, 3354.39, 3297.80, 3237.57, 3173.53, 3105.53, 3033.42, 2957.10}},
    {24,
     {22.50, 23.94, 25.38, 26.88, 28.38, 29.93, 31.49, 33.11, 34.74, 36.43, 38.13, 39.90, 41.67, 43.52, 45.38, 47.32, 49.27, 51.31, 53.35, 55.49, 62.00,
      65.00, 68.00, 71.13, 74.25, 74.63, 75.00, 75.38, 76.22, 76.42, 76.62, 77.24, 78.46, 79.68, 80.90, 82.12, 83.34, 84.56, 85.78, 87.00, 88.22, 89.44,
      91.74},
     {2.59, 2.85, 3.14, 3.46, 3.82, 4.21, 4.63, 5.08, 5.56, 6.06, 6.59, 7.14, 7.70, 8.28, 8.89, 9.51, 10.16, 10.84, 11.55, 12.29, 13.08, 13.90, 14.77, 15.68,
      16.62, 17.61, 18.61, 19.64},
     {5136.05, 5122.90, 5108.48, 5092.57, 5074.95, 5055.37, 5033.58, 5009.32, 4982.36, 4952.50, 4919.53, 4883.30, 4843.66, 4800.48, 4753.63, 4703.01,
      4648.47, 4589.88, 4527.09, 4459.90, 4388.14, 4311.58, 4230.00, 4143.19, 4050.94, 3953.04, 3849.36, 3739.77}}};
// clang-format on

Money At(const std::vector<double>& values, int index) { return index >= 0 && index < int(values.size()) ? Money(values[index]) : Money(); }

class TDMPlan841 : public TDMPlan {
public:
    TDMPlan841() : TDMPlan(Plan841()) {}

    Money GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate) const override
    {
        const auto table = std::ranges::find(tables, policy.Term, &SurrenderTable::term);
        // Doubling turns the half years into whole steps, 8.5 years into 17.
        const int halfYears = int((GetYearsRoundedToHalf(policy.DOC, policy.AsOnDate) * 2).ToDouble());
        const std::vector<double>& factors = (table == std::end(tables) ? tables[2] : *table).factors;
        // Seven years of term 16 are 14 half years, so entry 10 applies: 58.14. Below two years
        // the index is negative and the factor zero. A term without a table uses the factors of
        // term 24.
        return At(factors, std::min(halfYears - 4, int(factors.size()) - 1));    // the last one holds until maturity
    }

    // The paid-up sum less payouts (in the last year: the maturity value), and the cover after maturity discounted at 9 % a year.
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        const Timeline t(args, traits);
        if (t.yearsPaid < 2) return {};
        const int years = std::min(t.years, CompletedYears(args.DOC, t.factorDate));
        const Money later = CoverAfterMaturity(args);
        if (t.years >= args.Term) {
            const int covered = GetExtendedCoverYears(args), gone = GetAgeOnDate(true, t.maturity, args.AsOnDate);
            // After maturity only the cover still to run has a value: with 8 years covered and 2
            // gone, three quarters of it. The total is kept from going below zero.
            return RoundAmount(std::max(PaidShare(SettledAtEnd(args, traits), Money::MulDiv(later, covered - gone, covered)), Money()));
        }
        BenefitArgs then = args;
        // Loyalty is worked out for the years counted here, not for those in args, and only if no
        // premium is outstanding.
        then.Years = years;
        const Money loyalty = t.fup < t.premiumsEnd ? Money() : CalcLoyaltyAddition(then);
        // With 6 years to go, 10'000 is divided by 1.09 to the sixth, about 1.677, and gives some
        // 5'963.
        const Money discounted = later / Money(std::pow(1.09, args.Term - t.years));
        // In the last year the maturity share, 55 or 40 % of the sum, replaces the paid-up sum, so
        // earlier payouts aren't deducted.
        if (years == args.Term - 1) {
            const Money atEnd = Percent(args.SumAssured, Answer(traits.maturity.percentOfTerm, FactsOf(args, 0))) + loyalty;
            return RoundAmount(discounted + atEnd * DiscountToMaturity(t.maturity, args.AsOnDate));
        }
        const Money left = Percent(PaidShare(args, args.SumAssured), GetSpecialSurrenderFactor(args, t.factorDate));
        // The limit at zero covers only the part from which payouts are deducted, so payouts
        // already made can't eat into the value of the later cover. A paid-up sum of 1'00'000 at
        // 58.14 less 15'000 leaves 43'140 before loyalty and cover.
        return RoundAmount(std::max(left - CalcSurvivalBenefit(args) + loyalty, Money()) + PaidShare(args, discounted));
    }

private:
    Money CoverAfterMaturity(const TPolicyDetail& policy) const
    {
        const auto table = std::ranges::find(tables, policy.Term, &SurrenderTable::term);
        // Unlike the factors, the cover has no substitute table: another term gives zero.
        if (table == std::end(tables)) return {};
        const int index = GetAge(policy.HolderBirthDate, policy.DOC) - 14;
        // Entry at 30 reads index 16. For term 16 and a sum of 2'00'000 that is 3.49 % of 1'00'000
        // plus 2'810.43, together 6'300.43.
        return Percent(policy.SumAssured / 2, At(table->rates, index)) + At(table->amounts, index);
    }
    // What a rupee at maturity is worth in the last year.
    static Money DiscountToMaturity(QDate maturity, QDate asOn)
    {
        if (maturity <= asOn.addDays(15)) return 0.9928;
        const QDate yearBefore = maturity.addYears(-1);
        // The first days of the last year get a full year's discount, 1 / 1.09. They can't be left
        // to the list below, which ends at 11 months and would give zero for 12.
        if (yearBefore <= asOn && asOn <= yearBefore.addDays(15)) return 0.9174;
        const int months = WholeMonths(asOn, maturity);
        // Indexed by the whole months left, so six months give 0.9578.
        return At({0.9928, 0.9928, 0.9857, 0.9787, 0.9717, 0.9647, 0.9578, 0.9510, 0.9442, 0.9374, 0.9307, 0.9240}, months);
    }
};
}

Modules CoverAfterMaturityPlans() { return {{841, New<TDMPlan841>}}; }

}
