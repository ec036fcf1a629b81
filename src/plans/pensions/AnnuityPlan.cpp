/*
 * Works out premium, bonuses, surrender value, maturity and death benefit of pensions whose sum
 * assured is a purchase price. Most benefit methods put that price into a copy of the arguments
 * and hand the copy to TDMPlan, so the general formulas run on it. From vesting on, VestsInCash
 * decides between one cash payment and an annuity, and maturity and death claim both ask it.
 * Nothing is stored between calls.
 */
#include "plans/pensions/AnnuityPlan.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Timeline.h"

namespace plans {

// The option counts only if both the policy chose it and the plan's row offers it. A policy no
// longer in force gets cash whatever it chose.
bool VestsInCash(const TDMPlan& plan, const BenefitArgs& args)
{
    return (args.CashOption && plan.Row().CashOption) || !Timeline(args, plan.traits).IsInForce();
}

bool LeavesPension(const TDMPlan& plan, BenefitArgs args, Money paid)
{
    if (!plan.IsAnnuity() || plan.traits.payingYears) return false;
    // The copy is moved to the vesting date because both the cash test and the vested amount below
    // depend on the as-on date.
    args.AsOnDate = plan.GetVestingDate(args);
    args.NCO = 0;    // That of a stored policy is what such a part has left of its price.
    // Half the vested amount is the dividing line: of 300000, a payment of 100000 leaves a
    // pension, one of 150000 or more does not.
    return !VestsInCash(plan, args) && paid < plan.CalcVestedAmount(args) / 2;
}

BenefitArgs TdmAnnuityPlan::WithPrice(BenefitArgs args) const
{
    // Zero means that no sum is on record; any other sum is kept as it stands.
    if (args.SumAssured == 0) args.SumAssured = PurchasePrice(args);
    return args;
}

// Where nothing is earned on the price, it doesn't matter that rates for it are missing.
BenefitArgs TdmAnnuityPlan::Earning(const BenefitArgs& args) const
{
    return Row().WithProfit || Row().GuranteedAddition > 0 ? WithPrice(args) : args;
}

Money TdmAnnuityPlan::CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const
{
    working.Clear();
    const int age = GetAge(policy.HolderBirthDate, policy.DOC);
    // Only the sum rebate sees the price as sum assured. Cash option rate, accident cover and
    // riders get the policy as it came.
    TPolicyDetail priced = policy;
    priced.SumAssured = PurchasePrice({policy});
    const Money price = priced.SumAssured;
    if (price == 0) return {};
    working.Add("Holder Age : ", age);
    working.Add("Plan : ", Row().PlanNo, ", Term : ", policy.Term, ", PPT : ", policy.PremiumPayingTerm, ", NCO : ", Fixed{policy.NCO},
                ", Mode : ", GetModeName(policy.Mode));

    // A rate of zero ends the calculation with a zero premium, though the lines added so far stay
    // in the working.
    const Money tabular = GetCashOptionRate(policy, age, price, false);
    if (tabular == 0) return {};
    const Money forMode = CalcModeRebate(policy.Mode, tabular), forSum = GetSARebate(priced, tabular, year);
    working.Add("T.P : ", Fixed{tabular});
    if (forMode != 0) working.More(", Mode Rebate : ", Fixed{forMode});
    if (forSum != 0) working.More(", S.A Rebate : ", Fixed{forSum});
    const Money rate = tabular + forMode + forSum;
    // The rate is per 1000 of price: 52 with adjustments of -1 and -1 makes 50, and on 200000 that
    // is 10000 a year.
    Money annual = Money::MulDiv(rate, price, 1000);
    working.Add("T P After Rebate : ", Fixed{rate});
    working.Add("Annual Premium : (", rate, " * ", price, " / 1000) = ", annual);
    annual = AddAccidentCover(policy, age, annual, working);

    // The lower limit of 1 prevents a division by zero for a mode without yearly instalments.
    // Riders are added after this division, so their premiums must be per instalment, and rounding
    // waits for the sum.
    Money premium = annual / std::max(GetInstalmentsInYears(policy.Mode, 1), 1);
    working.Add(GetModeName(policy.Mode), " Premium :", Fixed{premium});
    for (const TRider& rider : policy.Riders) premium += CalcRiderPremium(policy, rider, working);
    premium = RoundAmount(premium);
    working.Add("Premium + Rider Premiums : ", Fixed{premium});
    return premium;
}

Money TdmAnnuityPlan::CalcMaturityValue(const BenefitArgs& args) const
{
    if (!VestsInCash(*this, args)) return CalcAnnuityDue(args);
    // Cash falls due on one day only, the end of the term; on any other date the value is zero.
    return args.AsOnDate == args.DOC.addYears(args.Term) ? TDMPlan::CalcMaturityValue(WithPrice(args)) : Money();
}

Money TdmAnnuityPlan::CalcPaidUpValue(const BenefitArgs& args) const { return TDMPlan::CalcPaidUpValue(WithPrice(args)); }
Money TdmAnnuityPlan::CalcVestedBonus(const BenefitArgs& args) const { return TDMPlan::CalcVestedBonus(Earning(args)); }
Money TdmAnnuityPlan::CalcInterimBonus(const BenefitArgs& args) const { return TDMPlan::CalcInterimBonus(Earning(args)); }

Money TdmAnnuityPlan::CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const
{
    return TDMPlan::CalcGuaranteedAddition(Earning(args), upTo);
}

Money TdmAnnuityPlan::CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const
{
    const GuaranteedValue& gsv = traits.gsv;
    if (gsv.form != GuaranteedValue::PremiumsOnly) return TDMPlan::CalcGuaranteedSurrenderValue(args, working);
    const Timeline t(args, traits);
    BenefitArgs priced = args;
    if (priced.NCO == 0) priced.NCO = args.SumAssured;
    const Money premium = args.Premium != 0 ? args.Premium : CalcBasicInstalment(priced), annual = GetAnnualisedAmount(args.Mode, premium);
    const Money paid = CountPremiums(args, t.fup);
    working.Add("Annual Premium :", Fixed{annual});
    working.Add("No. Of Premium Paid :", paid);

    const bool single = ModeOf(args.Mode) == P;
    Facts facts = FactsOf(args, 0);
    // The year stops growing where the premiums paid stop covering, so later years without payment
    // don't raise the percentage.
    facts.policyYear = std::min(t.years, t.yearsCovered) + 1;
    Money value;
    if (const Money* percent = Find(single ? gsv.single : gsv.percent, facts)) {
        // With 5 yearly premiums of 10000 paid, 50000 - 10000 = 40000 counts, and 30 percent of it
        // gives 12000. Two quarterly ones of 2500 give 5000 - 10000, below zero, which the last
        // line lifts to zero.
        const Money total = single ? annual : premium * paid - annual;    // the first year's premiums don't count
        value = Percent(total, *percent);
        working.Add("Total Premium : (", Fixed{premium}, "*", paid, ")");
        if (!single) working.More(" - ", Fixed{annual});
        working.Add("Guranteed Value :", Fixed{total}, "* ", Fixed{*percent / 100, single ? 1 : 2});
    }
    working.Add("GSV =", Fixed{value});
    if (Row().WithProfit) working.More(" + ", Fixed{0});    // the bonus has no guaranteed value
    working.Add(Separator);
    return std::max(RoundAmount(value), Money());
}

Money TdmAnnuityPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    if (args.AsOnDate < args.DOC) return {};
    // From the end of the term on, the insured sum plays no part: only an annuity can still return
    // its price.
    if (args.AsOnDate >= args.DOC.addYears(args.Term)) return VestsInCash(*this, args) ? Money() : CalcPriceBack(args);
    if (!traits.insured) return CalcPriceSoFar(args);
    BenefitArgs priced = args;
    // Where the plan has no sum of its own, the price replaces even a sum that the arguments name.
    if (!traits.hasSum || args.SumAssured == 0) priced.SumAssured = PurchasePrice(args);
    return TDMPlan::CalcDeathClaimValue(priced);
}

Money TdmAnnuityPlan::CalcPriceSoFar(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    if (t.status == "L" || t.status == "R") return CalcPaidUpValue(args);
    // With premiums owing, time after the last paid period earns nothing.
    const int years = t.owesMore ? BegunYears(args.DOC, std::min(args.AsOnDate, t.paidTo)) : t.deathYears;
    return PriceAfter(args, years, years) + TermRiderCover(args, t.years);
}

// Treats the policy as one taken for fewer years. With a term of 20, 8 years and entry at 35, it
// is priced for a term of 8 and maturity age 43. Up to one year just the premiums paid come back,
// and from the full term on the whole price.
Money TdmAnnuityPlan::PriceAfter(const BenefitArgs& args, int years, int deferment) const
{
    if (years <= 1) return args.Premium * CountPremiums(args, Timeline(args, traits).paidTo);
    if (years >= args.Term) return PurchasePrice(args);
    BenefitArgs shorter = args;
    shorter.Term = years;
    shorter.Annuity = 0;
    shorter.MaturityAge = GetAge(args.HolderBirthDate, args.DOC) + deferment;
    return CalcAnnuityAmount(shorter);
}

Money TdmAnnuityPlan::TermRiderCover(const TPolicyDetail& policy, int years)
{
    // The comparison is strict: a rider of 10 years still pays after 9 completed years, but not
    // after 10.
    const auto rider = std::ranges::find_if(policy.Riders, [&](const TRider& r) { return r.RiderInternalNo == termRider && r.RiderTerm > years; });
    return rider == policy.Riders.end() ? Money() : rider->RiderSumAssured;
}

Money TdmAnnuityPlan::CalcVestedAmount(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    BenefitArgs then = args;
    // The price must be set before the sum below, since additions and bonuses are reckoned on it.
    // Unlike WithPrice, this replaces a recorded sum too.
    then.SumAssured = PurchasePrice(args);
    then.Years = t.bonusYears;
    return then.SumAssured + CalcGuaranteedAddition(then, t.paidTo) + CalcVestedBonus(then) + CalcFinalAdditionalBonus(then);
}

}
