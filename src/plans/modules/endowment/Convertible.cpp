/*
 * Defines plans 27, 271 and 272. Plan 27 is data alone; 271 runs on ConvertiblePlan, which prices
 * the first five years differently from the later ones and therefore splits paid-up and surrender
 * values at that point. CalcGuaranteedSurrenderValue adds up the premiums and leaves the last step
 * to CalcValueOfPremiums, which 272 overrides to add the cash value of its bonus. Plan 272 also
 * replaces the bonus calculation, as its bonus goes by a term five years shorter.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/benefits/BonusRates.h"
#include "plans/modules/Rebates.h"
#include "platform/data/Dates.h"

// Whole life policies that may be converted after five years; from then on their premium is another one.
namespace plans {
namespace {

const QDate July2000(2000, 7, 1);

PlanTraits Plan27()
{
    PlanTraits t = Traditional(27);
    t.leftOutOf = ReadyReckoners;
    t.switches.FAgeBasisForMinors = t.variant = true;
    t.sumRebate = SumRebateC();
    t.sumChecks = {{11, Of::SumAssured, Is::Below, {10'000}, {.doc = Before(July2000)}},
                   {5, Of::SumAssured, Is::Below, {50'000}, {.doc = Since(July2000)}}};
    return t;
}

PlanTraits Plan271()
{
    PlanTraits t = Traditional(271);
    t.leftOutOf = PlanSearch | ReadyReckoners;
    t.switches.FUsesRatePeriods = true;
    t.terms = {{.of = Offer::RateRows, .when = {.term = {1, INT_MAX}}}};    // rows of the first five years have none
    t.sumRebate = SumRebateC();
    t.sumChecks = {{11, Of::SumAssured, Is::Below, {10'000}, {.doc = Before(July2000)}},
                   {12, Of::SumAssured, Is::Below, {20'000}, {.doc = Since(July2000)}}};
    return t;
}

// Derived plans change the end of the surrender calculation through CalcValueOfPremiums and
// needn't repeat the adding up of premiums.
class ConvertiblePlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;
    Money GetBasicPremiumRate(const TPolicyDetail& policy, int age, int fromYear) const override;
    Money GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate factorDate) const override;
    Money CalcPaidUpValue(const BenefitArgs& args) const override;
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override;

protected:
    // What 30 % of the premiums are worth with the bonus; writes the last lines.
    virtual Money CalcValueOfPremiums(const BenefitArgs& args, Money total, Working& working) const;
};

// Premiums of the first five years depend on the age alone.
Money ConvertiblePlan::GetBasicPremiumRate(const TPolicyDetail& policy, int age, int fromYear) const
{
    TPolicyDetail kept = policy;
    // Applies to the first price only, where fromYear is 0. At age 30 the row is sought with a
    // paying term of 40 for policies up to 1 May 1998 and of 25 for later ones.
    if (!fromYear) kept.PremiumPayingTerm = policy.DOC <= QDate(1998, 5, 1) ? 70 - age : 25;
    // Rows of the first five years are stored with term 0, so the policy's own term would not find
    // them. Without a row the rate is zero.
    const auto* row = RateRow(kept, age, fromYear ? policy.Term : 0, fromYear);
    return row ? row->Amount : Money();
}

Money ConvertiblePlan::GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate factorDate) const
{
    // Six completed years are needed, so the sixth year itself still uses the table by age. After
    // that five years come off both term and duration: term 25 at 8.5 years is looked up as term
    // 20 at 3.5.
    const bool isConverted = CompletedYears(policy.DOC, factorDate) >= 6;
    const Money duration = GetYearsRoundedToHalf(policy.DOC, policy.AsOnDate) - (isConverted ? 5 : 0);
    const auto rows = isConverted ? Rows<tariff::Surrender>(FactorTable("1", policy), policy.Term - 5, duration)
                                  : Rows<tariff::Surrender>(FactorTable("2", policy), GetAge(policy.HolderBirthDate, policy.AsOnDate),
                                                            std::min(duration, Money(10)));
    if (rows.empty() && duration >= 3) RateWatch::Miss();    // The tables begin there.
    return rows.empty() ? Money() : rows.front().SurrenderFactor;
}

// In proportion to the premiums paid; from the sixth year on by a table, from whose value it rises to the full sum.
Money ConvertiblePlan::CalcPaidUpValue(const BenefitArgs& args) const
{
    const QDate fup = PaidTo(args);
    const int years = CompletedYears(args.DOC, fup);
    Money sum, bonus;
    // Below six years the bonus stays zero and the sum is a plain proportion.
    if (years < 6) {
        sum = PaidShare(args, args.SumAssured);
    } else {
        const auto* row = FirstOrMiss(Rows<tariff::Surrender>("9A", args.Term, Money(GetAge(args.HolderBirthDate, args.DOC))));
        const Money factor = row ? row->SurrenderFactor : Money();
        const int months = std::max(0, WholeMonths(args.DOC, fup) - 60);
        // The factor is per thousand and grows evenly over the months after the fifth year. With
        // term 25, a factor of 400 and 8 years paid, 36 of 240 months add 90, so 1'00'000 gives
        // 49'000. At the full 240 months it reaches 1'000, the whole sum.
        sum = Money::MulDiv(args.SumAssured, RoundAmount(factor + Money::MulDiv(1'000 - factor, months, 12 * args.Term - 60)), 1'000);
        bonus = CalcVestedBonus(args);
    }
    const Money value = RoundAmount(sum + bonus);
    // Policies from before April 1973 need two paid years, others three; anything less has no
    // paid-up value, whatever was worked out above.
    if (years < (args.DOC < QDate(1973, 4, 1) ? 2 : 3)) return {};
    const bool large = args.SumAssured >= 1'000;
    // Too small a result counts as nothing at all. Before 1976 the value with its bonus is
    // measured, from then on the sum without it, so a large bonus no longer helps a small sum over
    // the limit.
    const bool enough = args.DOC < QDate(1976, 1, 1) ? value >= (large ? 100 : 50) : sum >= (large ? 250 : 100);
    return enough ? value : Money();
}

Money ConvertiblePlan::CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const
{
    // Premiums are priced on a copy with ClassType 0, while instalments are counted on the policy
    // itself.
    TPolicyDetail basic = args;
    basic.ClassType = 0;
    const QDate fup = PaidTo(args), change = args.DOC.addYears(5);
    // A premium entered on the policy wins over the calculated one, but only for the first five
    // years; the later premium is calculated in any case.
    const Money first = args.Premium != 0 ? args.Premium : CalcPremiumWithoutRiders(basic, 0), annual = GetAnnualisedAmount(args.Mode, first);
    // One annual premium is left out of the total. Four yearly premiums of 1'000 leave 3'000, and
    // 30 % of that is 900.
    if (fup < change) {
        const Money paid = CountPremiums(args, fup);
        working.Add("Annual Premium :", Fixed{annual});
        working.Add("No. Of Premium Paid :", paid);
        working.Add("Total Premium : (", Fixed{first}, "*", paid, ") - ", Fixed{annual});
        return CalcValueOfPremiums(args, first * paid - annual, working);
    }
    // The year's premium is taken off the early part only. Five yearly premiums of 1'000 and three
    // of 2'000 make 4'000 + 6'000, worth 3'000 at 30 %.
    const Money early = CountPremiums(args, change), late = CountPremiums(args, fup) - early;
    const Money earlyTotal = first * early - annual, later = CalcPremiumWithoutRiders(basic, 6), lateTotal = later * late;
    working.Add("Premium For First 5 Years :", Fixed{first});
    working.Add("No.Of Premium Paid in 5 Years :", GetInstalmentsInYears(args.Mode, 5));
    working.Add("Total Premium Paid in 5 Years : (", Fixed{first}, "*", early, ") - ", Fixed{annual}, "=", Fixed{earlyTotal});
    working.Add("Premium From 6th Year Onward :", Fixed{later});
    working.Add("No.Of New Premium Paid :", late);
    working.Add("Total Premium Paid From 6th Year : (", Fixed{later}, "*", late, ") = ", Fixed{lateTotal});
    working.Add("Total Premium Paid : ", Fixed{earlyTotal + lateTotal});
    return CalcValueOfPremiums(args, earlyTotal + lateTotal, working);
}

Money ConvertiblePlan::CalcValueOfPremiums(const BenefitArgs&, Money total, Working& working) const
{
    const Money value = Percent(total, 30);
    working.Add("Guranteed Value :", Fixed{total}, "* 0.3 = ", Fixed{value});
    return RoundAmount(value);
}

PlanTraits Plan272()
{
    // Starts from a full set of 271's traits, so changes made there reach 272 as well.
    PlanTraits t = Sister(Plan271(), 272);
    t.switches.FUsesRatePeriods = false;
    t.variant = true;
    return t;
}

class TDMPlan272 : public ConvertiblePlan {
public:
    TDMPlan272() : ConvertiblePlan(Plan272()) {}

    Money GetBonusRate(const TPolicyDetail& policy) const override
    {
        // The shorter term must match the one CalcAccruedBonus passes to BonusRates, or the two
        // would read different rates.
        TPolicyDetail shorter = policy;
        shorter.Term -= 5;
        return ConvertiblePlan::GetBonusRate(shorter);
    }
    // From the sixth year on, at the rates of a term five years shorter. The running year's rate then holds for the first five years too.
    Money CalcAccruedBonus(const BenefitArgs& args, QDate bonusDate) const override
    {
        if (!Row().WithProfit) return {};
        const BonusRates rates(Row().BonusType, args.Term - 5, args.SumAssured, args.DOC);
        const Money assumed = GetIllustrationRate(args);
        // A rate given for an illustration goes before the latest declared one; with neither,
        // future years earn nothing.
        const Money future = assumed != 0 || !rates.Latest() ? assumed : rates.Latest()->Rate;
        const int years = WholeYears(args.DOC, bonusDate);
        int months = std::max(0, WholeMonths(args.DOC, bonusDate)), year = 0;
        Money total;
        // The loop takes the full years from the sixth on and leaves the rest in months. At 8
        // years and 4 months it adds three years and leaves 100 - 36 = 64 months: the first five
        // years and the 4 months running. Below six years it doesn't run, and all months remain.
        if (years >= 6)
            for (year = 5; year < years; ++year, months -= 12) {
                const auto* declared = rates.OfYear(year);
                // The yearly increase applies to assumed rates only, never to a declared one.
                total += declared ? declared->Rate : future + args.BonusIncreaseRate * year;
            }
        // The 64 months of that example earn 64 / 12 of the running year's rate. If none is
        // declared, the five years still count at the assumed rate, but the 4 months don't.
        if (const auto* running = months ? rates.OfYear(year) : nullptr)
            total += Money::MulDiv(running->Rate, months, 12);
        else if (year)    // What the first five years have earned doesn't wait for the declaration of the running one.
            total += 5 * (future + args.BonusIncreaseRate * year);
        return RoundAmount(Money::MulDiv(total + rates.Revisionary(bonusDate), args.SumAssured, 1'000));
    }

protected:
    Money CalcValueOfPremiums(const BenefitArgs& args, Money total, Working& working) const override
    {
        const Money vested = CalcVestedBonus(args);
        Money cash;
        // Without vested bonus neither interim bonus nor factor is asked for, and cash stays zero.
        if (vested == 0) {
            working.Add("Vested Bonus : ", Fixed{vested});
        } else {
            const Money factor = GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate);
            const Money interim = args.NoInterimBonus ? Money() : CalcInterimBonus(args), bonus = vested + interim;
            working.Add("Surr. Factor :", Fixed{factor});
            if (interim > 0) {
                working.Add("Interim Bonus : ", Fixed{interim});
                working.Add("Total Bonus : ", Fixed{bonus});
            }
            working.Add("Cash Value of Bonus : ", Fixed{bonus}, "*", Fixed{factor}, "/100");
            cash = Percent(bonus, factor);
        }
        // A total of 10'000 with a bonus of 2'000 at factor 20 gives 3'000 + 400. Both parts are
        // added before rounding.
        const Money value = RoundAmount(Percent(total, 30) + cash);
        working.Add("Guranteed Value : (", Fixed{total}, "* 0.3) + ", Fixed{cash}, " = ", Fixed{value});
        return value;
    }
};
}

Modules ConvertiblePlans() { return {{27, Data<Plan27>}, {271, Data<Plan271, ConvertiblePlan>}, {272, New<TDMPlan272>}}; }

}
