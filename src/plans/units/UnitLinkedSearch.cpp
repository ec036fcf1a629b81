/*
 * Works out from the plan's own projections whether withdrawals can be paid, which sum assured
 * goes with a premium, and which premium reaches a target. The target search projects units and
 * price for each trial premium, and counts a trial as yielding nothing when its withdrawals aren't
 * covered.
 */
#include "core/Modes.h"
#include "plans/Rounds.h"
#include "plans/units/UnitLinkedPlan.h"

namespace plans {

// Each on its day, with what the premiums until then have bought and the withdrawals before it have left.
bool TDMPlan::AreWithdrawalsCovered(const BenefitArgs& args) const
{
    BenefitArgs then = args;
    then.Withdrawals.clear();
    for (const Flow& withdrawal : args.Withdrawals) {
        then.AsOnDate = then.FUP = withdrawal.Date;
        const auto allowed = GetWithdrawableAmount(then, {GetAnnualReturn(args.FundInternalNo), args.DOC, withdrawal.Date});
        if (!allowed || *allowed < withdrawal.Amount) return false;
        // Added after its own check, so it counts against the later withdrawals but not against
        // itself.
        then.Withdrawals.push_back(withdrawal);
    }
    return true;
}

// The least sum assured that a premium may have, and the premium cut to what the plan takes.
Found UnitLinkedPlan::CalcSAFromPremium(const TPolicyDetail& policy, Money premium, bool) const
{
    if (premium <= 0) return {};
    const Facts facts = FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC));
    // With a yearly step, 1,050 a month becomes 12,600, is cut to 12,000 by a step of 1,000, and
    // gives 1,000 a month again.
    const int instalments = traits.unit.stepOfYear & facts.mode ? std::max(GetInstalmentsInYears(policy.Mode, 1), 1) : 1;
    const Sought& sought = traits.sought;
    const Money *least = Find(sought.least, facts), *step = Find(sought.step, facts);
    const Money raised = std::max(premium * instalments, least ? *least : GetMinPremium(policy.Mode) * instalments);
    TPolicyDetail paid = policy;
    paid.Premium = CutTo(raised, step ? *step : GetPremiumStep(policy.Mode)) / instalments;
    if (const Amount* sum = Find(sought.sum, facts)) return {LimitOf(*sum, paid), paid.Premium};
    const Money most = GetSALimitForPremium(paid).value_or(0);    // 0 too for a life that is too old
    return {most > 0 ? std::min(GetMinSA(paid), most) : GetMinSA(paid), paid.Premium};
}

// The least premium that yields the target.
Found UnitLinkedPlan::CalcSAForTargetAmount(const BenefitArgs& args, Money target) const
{
    const Money step = std::max(GetPremiumStep(args.Mode), Money(1)), least = GetMinPremium(args.Mode);
    const Growth growth{GetAnnualReturn(args.FundInternalNo), args.DOC, args.AsOnDate};
    const auto yieldOf = [&](Money premium) {
        BenefitArgs tried = args;
        tried.Premium = premium;
        // Must follow the premium, since the minimum is worked out from the trial.
        tried.SumAssured = GetMinSA(tried);
        tried.NAV = GetNAV(args.FundInternalNo);
        if (!AreWithdrawalsCovered(tried)) return Money();
        const Money units = ProjectUnits(tried, growth), price = ProjectPrice(tried, growth);
        tried.Units = units;
        tried.NAV = price;
        if (!traits.switches.FTargetIsSurrenderValue) return CalcMaturityValue(tried);
        tried.AsOnDate = args.AsOnDate.addDays(-1);
        return CalcSurrenderValue(tried, NoWorking);
    };

    const auto premium = [&](qint64 steps) { return std::max(step * steps, least); };
    // Counted in steps: a least premium of 1,000, a step of 100 and a target of 50,000 give 9 and
    // 501.
    qint64 tooLittle = least.Units() / step.Units() - 1, enough = std::max(target.Units() / step.Units(), tooLittle) + 1;
    // Gives up without a result when 20 doublings still yield too little.
    for (int doubled = 0; yieldOf(premium(enough)) < target; enough *= 2) {
        if (++doubled > 20) return {};
        tooLittle = enough;
    }
    // Halves the gap, from 9 and 501 to 255 first, keeping `enough` sufficient; this relies on the
    // yield not falling as the premium grows.
    while (enough - tooLittle > 1) {
        const qint64 middle = (enough + tooLittle) / 2;
        (yieldOf(premium(middle)) < target ? tooLittle : enough) = middle;
    }
    // Here the first value is the premium, the second its yield, which may exceed the target.
    return {premium(enough), yieldOf(premium(enough))};
}

}
