/*
 * Defines three plans on a child's life that go on after the premiums end: plan 178 pays a yearly
 * income until 100, while 184 and 185 pay money back before the child is grown. Builders fill the
 * traits, and 184 starts as a copy of 185, so a change to 185 reaches it too. The classes decide
 * what happens at and after the end of the term. For that they ask whether the policy was kept up
 * to its end, since one that wasn't pays its value then and has no cover afterwards.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/children/Children.h"
#include "plans/premium/RiderYears.h"
#include "platform/data/Dates.h"

// Plans on a child's life that pay an income.
namespace plans {
namespace {

// In force to the end of its term, perhaps with its last premium in arrears, it stays so.
bool WasKeptUp(const BenefitArgs& args, const PlanTraits& traits)
{
    // The date is held at the end of the term, so that the years after it, when no premiums are
    // due, can't make a sound policy look lapsed.
    BenefitArgs then = args;
    then.AsOnDate = std::min(args.AsOnDate, args.DOC.addYears(args.Term));
    return Timeline(then, traits).IsInForce();
}

// A policy that is paid up ends with its term, when it pays its value.
bool HasEnded(const BenefitArgs& args, const PlanTraits& traits) { return args.AsOnDate >= args.DOC.addYears(args.Term) && !WasKeptUp(args, traits); }

// Whether a proposer's premiums may be waived for so many years.
bool MayWaive(int proposerAge, int years) { return years::Within(proposerAge, 18, 55) && proposerAge + years <= 70; }

// Bonus at the end of the term, an income until 100 and then the sum.
PlanTraits Plan178()
{
    PlanTraits t = Traditional(178);
    t.switches.FIncomeAfterMaturity = true;
    t.termIsPpt = {{{.ppt = Only(1)}, 0}, {{.ppt = Only(6)}, 0}, {{}, 1}};
    t.switches.FAgeBasisForMinors = t.switches.FOffersClassExtra = true;
    t.periodicPayouts = true;
    t.maturity.parts = WithBonus;
    t.backdating = Backdating::LessOne;
    t.backdatingInterest = 9;
    t.modeRebate = LowModeRebate();
    const Range<Money> middle{2'00'000, Below(5'00'000)}, large{5'00'000, Most};
    // Below leaves out its bound, so a sum of exactly 5,00,000 is large, not middle. Mode P has
    // its own rows ahead of those for the other modes.
    t.sumRebate = {{{.modes = P, .sum = middle}, -7.5}, {{.modes = P, .sum = large}, -12.5}, {{.sum = middle}, -1.25}, {{.sum = large}, -2.25}};
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1'00'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.sumChoices = "100000,200000,500000";
    t.accident.modes = Regular;
    t.accidentRate = {{{.term = Only(10), .ppt = Only(6)}, 1.55},
                      {{.term = Only(15), .ppt = Only(6)}, 2.05},
                      {{.term = Only(20), .ppt = Only(6)}, 2.4},
                      {{.ppt = Only(6)}, 0},
                      {{.ppt = Only(0)}, 0},
                      {{}, 1}};

    // A child who enters at 2 waits until 7; entry at 5 and entry at 6 both mean a wait of two
    // years.
    t.riskStart = {{{.age = {0, 5}}, {.untilAge = 7}}, {{.age = {6, 12}}, {.years = 2}}};
    t.death.parts = WithBonus | WithAccident | WithTermRider;
    t.death.riderOfAnyLife = true;
    t.afterTerm = {.form = AfterTerm::ToAge100, .percent = {{{}, 100}}};
    t.acquired = {{{.modes = P}, {.yearsPaid = 0, .yearsGone = 1, .beforeMaturity = false}}, {{}, {.yearsGone = 0, .beforeMaturity = false}}};
    t.surrenderToAge = 99;
    t.loan.step = t.loan.least = 0;
    t.loan.until = Loan::Age100;

    t.ForRider(premiumWaiver, [](RiderRow& r) {
        r.ratePlan = 178;
        r.mostBasic = 1'00'00'000;
        r.basicTooLarge = 144;
        // The rider is offered for the policy's paying term, or 0 if it can't be had. The proposer
        // must be 18 to 55 and at most 70 when the years are over: 45 with 20 years gives 65 and
        // passes, 55 with 16 gives 71 and doesn't.
        r.offeredTerm =
            r.offeredPpt = [](const RiderYears& y) { return y.nearestBirthday <= 17 && MayWaive(y.proposerAge, y.policyTerm) ? y.policyPpt : 0; };
        // Message 143 concerns the child's age and comes first; 145 concerns the proposer's.
        r.checkAge = [](const RiderYears& y) { return y.nearestBirthday > 17 ? 143 : MayWaive(y.proposerAge, y.ppt) ? 0 : 145; };
        r.checkTerm = r.checkPpt = [](const RiderYears& y) { return y.nearestBirthday > 17 ? 143 : y.term == y.policyPpt ? 0 : 84; };
    });
    t.breakup.form = Breakup::AtHundred;
    return t;
}

// The guaranteed value of a child below 13, whose risk begins later: premiums count by phases.
PlanTraits Young178()
{
    PlanTraits t = Plan178();
    t.gsv = ByPhases();
    return t;
}

// Holds a second plan, the same but for its guaranteed surrender rule, and passes that one
// calculation to it when the child was 12 or younger at entry. Everything else runs on the traits
// of the first.
class TDMPlan178 : public TDMPlan {
public:
    TDMPlan178() : TDMPlan(Plan178()) {}

    Messages ValidatePolicy(const TPolicyDetail& policy) const override
    {
        // The common checks come first and keep their messages. The two checks on age below need a
        // birth date and are left out without one.
        Messages messages = TDMPlan::ValidatePolicy(policy);
        if (!policy.HolderBirthDate.isValid()) return messages;
        const int age = GetAgeOnDate(false, policy.HolderBirthDate, policy.DOC);
        // Cover has to last until the child is 18: a child of 5 needs a term of at least 13.
        if (policy.Term + age < 18) messages.push_back(132);
        if (policy.Mode == "S" && age < 18) messages.push_back(263);
        return messages;
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // Nothing falls due before the end of the term, nor for a policy without one.
        if (!args.Term || t.years < args.Term) return {};
        // A policy that wasn't kept up pays its paid-up value in the year the term ends and has no
        // income later.
        if (!WasKeptUp(args, traits)) return t.years == args.Term ? CalcPaidUpValue(args) : Money();
        BenefitArgs paid = args;
        // The bonus is counted to the day the timeline takes as paid to, which may differ from the
        // first unpaid premium in args.
        paid.FUP = t.paidTo;
        paid.Years = t.years;
        if (t.years == args.Term) return CalcVestedBonus(paid);
        // Counted from the age at entry, so that income falls on policy anniversaries and not on
        // birthdays: entry at 10 and 25 years gone make 35.
        const int age = GetAge(args.HolderBirthDate, args.DOC) + t.years;
        // Income belongs to the month that begins with the anniversary; in the eleven others the
        // answer is zero. After 100 nothing is left to pay.
        if (t.months % 12 || age > 100) return {};
        // A sum of 1,00,000 pays 5,500 a year up to 99. At 100 the sum and the loyalty addition
        // take the place of the income.
        return age < 100 ? Percent(args.SumAssured, 5.5) : args.SumAssured + CalcLoyaltyAddition(paid);
    }
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (HasEnded(args, traits)) return {};
        const Money claim = TDMPlan::CalcDeathClaimValue(args);
        // During the term the common claim is complete. A zero claim also ends here, so that no
        // loyalty addition is paid on its own.
        if (args.AsOnDate < t.maturity || claim == 0) return claim;
        BenefitArgs then = args;
        then.OnDeath = true;
        then.Years = t.years;
        return claim + CalcLoyaltyAddition(then);
    }
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        const Timeline t(args, traits);
        // After the term the value no longer depends on premiums: 85 % of the sum here and 90 % as
        // the special value, if the policy was kept up.
        if (args.AsOnDate >= t.maturity) return WasKeptUp(args, traits) ? RoundAmount(Percent(args.SumAssured, 85)) : Money();
        // Premiums paid ahead of the valuation date don't count as years paid.
        const int yearsPaid = CompletedYears(args.DOC, std::min(args.AsOnDate, t.fup));
        // Mode P passes once more than one year is complete; otherwise three years' premiums are
        // needed.
        if ((args.Mode != "P" || t.years <= 1) && yearsPaid < 3) return {};
        return GetAge(args.HolderBirthDate, args.DOC) > 12 ? TDMPlan::CalcGuaranteedSurrenderValue(args, working)
                                                           : young.CalcGuaranteedSurrenderValue(args);
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        if (args.AsOnDate < args.DOC.addYears(args.Term)) return TDMPlan::CalcSpecialSurrenderValue(args, working);
        return WasKeptUp(args, traits) ? RoundAmount(Percent(args.SumAssured, 90)) : Money();
    }

private:
    // A plain TDMPlan, so a call to it runs the common rule and doesn't come back to the override
    // above.
    const TDMPlan young{Young178()};
};

// Money back in the last five years before the child is 18, and cover for seven more.
PlanTraits Plan185()
{
    PlanTraits t = Traditional(185);
    t.standing = {.yearsPaid = 2, .coverMonths = 24};
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::LessOne;
    t.modeRebate = LowModeRebate();
    t.sumRebate = {{{.sum = {3'00'000, Below(5'00'000)}}, -1.5}, {{.sum = {5'00'000, Most}}, -2}};
    t.sumChecks = {
        {111, Of::SumAssured, Is::NotMultiple, {5'000}}, {42, Of::SumAssured, Is::Below, {1'00'000}}, {97, Of::SumAssured, Is::Above, {1'00'00'000}}};
    t.leastSum = {{{}, {1'00'000}}};
    t.sumChoices = "100000,300000,500000";

    t.periodicPayouts = true;
    // 25 % and four times 10 % make 65 %; with 50 % at maturity that is 115 %, the figure given to
    // the breakup below. A change to one share has to be carried to the other.
    t.payouts = {{Payout::MonthsBeforeEnd, 60, 25}};
    for (const int month : {48, 36, 24, 12}) t.payouts.push_back({Payout::MonthsBeforeEnd, month, 10});
    t.maturity = {.percent = 50, .parts = WithBonus | WithFinalBonus, .unpaidYearsToo = true};

    // Entry at 3 means cover from 5, entry at 4 from 6 and entry at 11 from 12.
    t.riskStart = {{{.age = {0, 3}}, {.untilAge = 5}}, {{.age = {4, 10}}, {.years = 2}}, {{.age = Only(11)}, {.years = 1}}};
    t.vesting = {.form = Vesting::AtAge, .age = 18, .onBirthday = true};
    t.death.parts = WithBonus | WithFinalBonus | WithAccident;
    t.death.lapsed = Death::Nothing;
    t.death.interestBeforeRisk = 3;
    t.afterTerm = {.form = AfterTerm::Years, .years = 7, .percent = {{{}, 100}}};
    t.paidUp.leastValues = false;
    t.paidUp.leastYears = {{{}, 3}};
    t.paidUp.lessBenefits = true;
    t.gsv = ByPhases();
    t.gsv.interim = false;

    t.ForRider(premiumWaiver, [](RiderRow& r) {
        r.ratePlan = 184;
        r.offeredTerm = [](const RiderYears& y) { return y.policyPpt; };
        r.offeredPpt = [](const RiderYears& y) { return y.policyPpt > 1 ? y.policyPpt : 0; };
        r.checkTerm = r.checkPpt = years::CheckWaivedWhilePaying;
    });
    t.breakup.sumPercent = 115;
    return t;
}

PlanTraits Plan184()
{
    PlanTraits t = Sister(Plan185(), 184);
    // The first payout is recognised by its 60 months. Here 30 + 4 × 15 + 15 makes 105 %, again
    // the breakup's figure.
    for (Payout& payout : t.payouts) payout.percent = payout.at == 60 ? 30 : 15;
    t.maturity.percent = 15;
    t.maturity.parts = WithFinalBonus;
    // Matches the class of this plan, which pays the bonus out five years before the end.
    t.bonus.stopsBeforeEnd = 5;
    t.breakup.sumPercent = 105;
    return t;
}

// What plans 184 and 185 share: no paid-up value unless premiums were paid beyond the bonus date,
// no claim once the policy has ended, and surrender values that take account of money already paid
// back.
class PaysBackToChild : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        return PaidTo(args) <= GetBonusCalcDate(args) ? Money() : TDMPlan::CalcPaidUpValue(args);
    }
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        return HasEnded(args, traits) ? Money() : TDMPlan::CalcDeathClaimValue(SettledAtEnd(args, traits));
    }
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        const Timeline t(args, traits);
        // The bonus counts only until the first payout is received. With premiums worth 40,000 and
        // a bonus worth 5,000 the value is 45,000; after a payout of 25,000 it is 15,000.
        const Money received = CalcSurvivalBenefit(args), bonus = received == 0 ? CalcCashValueOfBonus(args, t) : Money();
        return std::max(RoundAmount(CalcGuaranteedPremiums(args, t) + bonus - received), Money());
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        if (args.AsOnDate < GetBonusCalcDate(args)) return {};
        // Goes through the override above, so a policy without a paid-up value has no special
        // surrender value either.
        return RoundAmount(Percent(CalcPaidUpValue(args), GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate)));
    }
};

// The last day of its term has no cover.
class TDMPlan185 : public PaysBackToChild {
public:
    TDMPlan185() : PaysBackToChild(Plan185()) {}

    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // The day before maturity. Status R is exempt and keeps its claim on that day.
        const bool lastDay = args.AsOnDate == t.maturity.addDays(-1);
        return lastDay && t.status != "R" ? Money() : PaysBackToChild::CalcDeathClaimValue(args);
    }
};

// Its bonus is paid with the first part of the sum.
class TDMPlan184 : public PaysBackToChild {
public:
    TDMPlan184() : PaysBackToChild(Plan184()) {}

    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        const Money value = PaysBackToChild::CalcMaturityValue(args);
        // For a term of 18 this is month 156, when the first payout falls due. A zero value means
        // that nothing is paid then, so the bonus isn't added either.
        return value > 0 && t.months == 12 * (args.Term - 5) ? value + CalcVestedBonus(args) : value;
    }
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        const Money claim = PaysBackToChild::CalcDeathClaimValue(args);
        // From the fifth year before the end until maturity the bonus has already been paid out,
        // so a claim in that time must not contain it again.
        const bool paidBonus = args.AsOnDate >= args.DOC.addYears(args.Term - 5) && args.AsOnDate < t.maturity;
        // For status L or R the claim is left whole.
        if (!paidBonus || t.status == "L" || t.status == "R") return claim;
        return claim - CalcAccruedBonus(args, args.DOC.addYears(t.deathYears));
    }
};
}

Modules ChildrensIncomePlans() { return {{178, New<TDMPlan178>}, {184, New<TDMPlan184>}, {185, New<TDMPlan185>}}; }

}
