/*
 * Defines plan 186: a table of sum rebates, the traits and a subclass that puts its benefits on
 * premiums. PremiumsOf prices an instalment of the first year and one of the later years, and
 * Premiums::Paid turns them into the total paid up to a date. Accrued bonus, paid-up, maturity and
 * surrender values build on that total. Interim and final bonus come from the common rules on the
 * sum assured and are converted by OnPremiums.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/benefits/BonusRates.h"
#include "platform/data/Dates.h"

// A plan whose values rest on the premiums paid, not on the sum assured: bonus is declared on them too. The first year costs more.
namespace plans {
namespace {

// Less for the first year than for later ones, by how long premiums are paid.
Rates SumRebate186()
{
    const Money from[] = {2'00'000, 3'00'000, 5'00'000, 10'00'000};
    // Each band ends just below the start of the next, so none overlap. Sums are multiples of
    // 5'000 by check 111, so none falls between two bands.
    const Money to[] = {2'99'999.9, 4'99'999.9, 9'99'999.9, Most};
    const struct {
        int ppt;
        double rates[4];
    } later[] = {{3, {-3.75, -5, -6.25, -7.5}}, {4, {-2.5, -3.3, -4.15, -5}}, {5, {-1.85, -2.5, -3.1, -3.75}}};
    const double first[] = {-7.5, -10, -12.5, -15};
    Rates rates;
    for (int i = 0; i < 4; ++i) {
        // One row covers the first year for all three paying terms, while later years need a row
        // for each. A sum of 3'00'000 paid over 4 years gets -10 in the first year and -3.3
        // afterwards.
        rates.push_back({{.ppt = {3, 5}, .policyYear = Only(1), .sum = {from[i], to[i]}}, first[i]});
        for (const auto& [ppt, rate] : later) rates.push_back({{.ppt = Only(ppt), .policyYear = {2, INT_MAX}, .sum = {from[i], to[i]}}, rate[i]});
    }
    return rates;
}

PlanTraits Plan186()
{
    PlanTraits t = Traditional(186);
    t.comparedSum = 1'00'000;
    t.switches.FUsesRatePeriods = t.switches.FMaturityAmountMarked = t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Seasonal;
    t.modeRebate = {{{.modes = Y}, -2}};
    t.sumRebate = SumRebate186();
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1'00'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.sumChoices = "100000,200000,300000,500000,1000000";
    t.accident.ceiling = 0;
    t.acquired = {{{}, {.yearsPaid = 1, .yearsGone = 0}}};
    return t;
}

class TDMPlan186 : public TDMPlan {
public:
    TDMPlan186() : TDMPlan(Plan186()) {}

    Money CalcAccruedBonus(const BenefitArgs& args, QDate bonusDate) const override
    {
        const tariff::InsurancePlan& plan = Row();
        if (!plan.WithProfit) return {};
        const BonusRates rates(plan.BonusType, args.Term, args.SumAssured, args.DOC);
        // Policies from before the last declaration take the rate of each year, and the last one afterwards.
        const auto& all = Rows<tariff::Bonus>(plan.BonusType);
        const auto latest = std::ranges::max_element(all, {}, &tariff::Bonus::ValuationOn);
        // The test for end comes first because there may be no declarations at all, and then
        // latest must not be read.
        const bool isOld = latest != all.end() && args.DOC < latest->ValuationOn.addMonths(3);
        const Money assumed = GetIllustrationRate(args), projected = assumed != 0 || !rates.Latest() ? assumed : rates.Latest()->Rate;
        const Premiums premiums = PremiumsOf(args);
        const QDate end = PaidTo(args);

        const int months = std::max(0, WholeMonths(args.DOC, bonusDate)), years = months / 12;
        Money total, rate;
        // The rate is carried from year to year. An old policy keeps its last declared rate once
        // declarations run out, and the projected rate steps in only while no rate is known. Other
        // policies use the projected rate from the start.
        for (int year = 0; year < years; ++year) {
            if (const tariff::Bonus* declared = isOld ? rates.OfYear(year) : nullptr)
                rate = declared->Rate;
            else if (rate == 0)
                rate = projected;
            // Each year earns on all premiums paid up to its end, not just on its own. With 10'000
            // paid in the first year, 9'000 in the second and a rate of 40 without increase, the
            // years bring 400 and 760.
            total += Money::MulDiv(rate + args.BonusIncreaseRate * year, premiums.Paid(args, std::min(end, args.DOC.addYears(year + 1))), 1'000);
        }
        // Months beyond the last full year count in twelfths, and only if a rate is declared for
        // that year: 5 months at 48 make 20 per thousand.
        if (const tariff::Bonus* declared = months % 12 ? rates.OfYear(years) : nullptr)
            total += Money::MulDiv(declared->Rate / 12 * (months % 12), premiums.Paid(args, std::min(end, NextDue(args, bonusDate))), 1'000);
        return RoundAmount(total);
    }
    QDate BonusVestedTo(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        const int years = t.yearsPaidFor ? std::min(args.Term, t.years) : 0;
        // Below three years nothing vests, which the empty date tells the caller.
        if (years < 3) return {};
        return years == args.Term ? args.DOC.addYears(years) : LastVested(args.DOC, years, args.AsOnDate);    // A maturity waits for no declaration.
    }
    Money CalcInterimBonus(const BenefitArgs& args) const override { return OnPremiums(args, TDMPlan::CalcInterimBonus(args)); }
    Money CalcFinalAdditionalBonus(const BenefitArgs& args) const override
    {
        return RoundAmount(OnPremiums(args, TDMPlan::CalcFinalAdditionalBonus(args)));
    }
    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        // The premiums aren't reduced in proportion, since their total already stops where payment
        // stopped.
        return Timeline(args, traits).yearsPaid < 2 ? Money() : PremiumsPaid(args) + CalcVestedBonus(args);
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (!args.Term || t.years != args.Term) return {};
        if (!t.IsInForce()) return CalcPaidUpValue(args);
        // The methods called below read FUP and Years from their argument, so they need a copy
        // that holds the values at maturity.
        BenefitArgs paid = args;
        paid.FUP = t.paidTo;
        paid.Years = t.bonusYears;
        return PremiumsPaid(paid) + CalcVestedBonus(paid) + CalcFinalAdditionalBonus(paid);
    }
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        // Interim bonus is added only where some bonus has vested. With 50'000 of premiums, 4'000
        // of bonus and a factor of 25 the value is 15'000 + 1'000.
        const Money bonus = CalcVestedBonus(args), interim = bonus == 0 || args.NoInterimBonus ? Money() : CalcInterimBonus(args);
        const Money factor = GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate);
        return RoundAmount(Percent(PremiumsPaid(args), 30) + Percent(bonus + interim, factor));
    }

private:
    struct Premiums {
        Money first, later;    // an instalment of the first year and of the others
        Money Paid(const TPolicyDetail& policy, QDate to) const
        {
            // With four instalments a year and ten paid, four count at the first price and six at
            // the later one.
            const Money paid = CountPremiums(policy, to), ofFirst = std::min<Money>(paid, GetInstalmentsInYears(policy.Mode, 1));
            return first * ofFirst + later * (paid - ofFirst);
        }
    };
    Premiums PremiumsOf(const TPolicyDetail& policy) const
    {
        const TPolicyDetail bare = Bare(policy);
        return {CalcPremiumWithWorking(bare, 0), CalcPremiumWithWorking(bare, 2)};
    }
    Money PremiumsPaid(const TPolicyDetail& policy) const { return PremiumsOf(policy).Paid(policy, PaidTo(policy)); }
    // What the common rules give on the sum assured.
    Money OnPremiums(const TPolicyDetail& policy, Money ofSum) const
    {
        // A bonus of 12'000 on a sum of 3'00'000 becomes 2'400 when 60'000 of premiums are paid.
        // The test for zero keeps the division possible.
        return policy.SumAssured == 0 ? Money() : Money::MulDiv(ofSum, PremiumsPaid(policy), policy.SumAssured);
    }
};
}

Modules BonusOnPremiumPlans() { return {{186, New<TDMPlan186>}}; }

}
