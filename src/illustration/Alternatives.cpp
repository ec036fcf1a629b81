/*
 * Fills in the comparisons that stand beside a line's stored premium: other modes, single members,
 * commission and an earlier start. Pricing works on copies of the policy terms, so the line keeps
 * its own while the results are written into it. Priced plans go through PriceAnew, while
 * unit-linked ones keep or share out the premium they have. A Figure without a value means that
 * there is no price, which is not the same as a price of 0. FillCommission goes by line.Years, so
 * the years have to be there first.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "illustration/Steps.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "plans/premium/Commission.h"

// What a line would cost in another mode or from an earlier date, and what the agent earns on it.
namespace illustration {
namespace {
using plans::TPolicyDetail;

// The line, or the same with other terms, at the rates of today.
Figure PriceAnew(const LineRow& line, TPolicyDetail policy)
{
    policy.Premium = 0;
    if (!lines::HasRate(*line.plan, policy)) return {};
    // The extra is stored per instalment of the line's own mode, so it goes through a yearly
    // amount: 300 a quarter is 1,200 a year and 600 a half-year.
    return line.plan->CalcPremiumWithWorking(policy) +
           RoundAmount(GetAnnualisedAmount(line.Mode, line.ExtraPremium) / GetInstalmentsInYears(policy.Mode, 1));
}

TPolicyDetail InMode(const LineRow& line, const QString& mode)
{
    TPolicyDetail policy = line;
    policy.Mode = mode;
    if (mode == "P") policy.PremiumPayingTerm = 1;
    for (plans::TRider& rider : policy.Riders) {
        if (mode == "P") rider.RiderPremiumPayingTerm = 1;
        // What a waiver covers depends on the mode and paying term, so its sum is asked for after
        // both have changed. An answer of 0 leaves the rider's sum as it was.
        const Money waived = lines::IsWaiver(rider.RiderInternalNo) ? line.plan->GetRiderMaxSA(policy, rider) : Money();
        if (waived > 0) rider.RiderSumAssured = waived;
    }
    return policy;
}

// The premium of a unit-linked plan is the client's choice: it is shared out, not priced.
Figure SharedOut(const LineRow& line, TPolicyDetail policy)
{
    // One payment and a series of them can't be converted into each other, so there is no figure.
    // Otherwise 3,000 a quarter becomes 12,000 a year and 6,000 a half-year.
    if ((line.Mode == "P") != (policy.Mode == "P")) return {};
    policy.Premium = RoundAmount(GetAnnualisedAmount(line.Mode, line.Premium) / GetInstalmentsInYears(policy.Mode, 1));
    return line.plan->CheckMode(policy) ? Figure() : policy.Premium;
}

ModePremium PremiumIn(const LineRow& line, const QString& mode, const Options& options)
{
    TPolicyDetail policy = InMode(line, mode);
    ModePremium premium;
    if (line.plan->traits.unitLinked && !line.plan->traits.switches.FMemberDailyBenefit) {
        premium.FirstYear = SharedOut(line, policy);
    } else if (line.plan->traits.unitLinked) {
        // With a daily benefit per member the premium isn't shared out; modes other than the
        // line's own stay empty.
        if (mode == line.Mode) premium.FirstYear = line.Premium;
    } else {
        premium.FirstYear = PriceAnew(line, policy);
        // The second price differs from the first in the class alone, so the two show what the
        // class costs.
        policy.ClassType = 0;
        if (line.ClassType > 0) premium.WithoutClassExtra = PriceAnew(line, policy);
    }
    // The rate is looked up for the policy year and the date on which it starts: year 1 at DOC,
    // year 2 one year later. The paying term is that of the new mode.
    const auto tax = [&](int year) { return line.plan->GetPlanTaxPercent(year, policy.PremiumPayingTerm, line.DOC.addYears(year - 1)); };
    if (options.ExcludeServiceTax || tax(1) == 0) return premium;
    const auto taxed = [&](Figure amount, int year) { return amount ? RoundAmount(Percent(*amount, 100 + tax(year))) : Figure(); };
    // The second year has the same premium but perhaps another tax, and a single premium has no
    // second year. At a tax of 4, 1,000 becomes 1,040.
    return {taxed(premium.FirstYear, 1), mode == "P" ? Figure() : taxed(premium.FirstYear, 2), taxed(premium.WithoutClassExtra, 1)};
}

}

Figure PremiumToday(const LineRow& line) { return line.plan->traits.unitLinked ? line.Premium : PriceAnew(line, line); }

void FillOtherModePremiums(LineRow& line, const Options& options)
{
    for (const auto& mode : plans::Rows<plans::tariff::Mode>(line.PlanInternalNo)) {
        if (mode.Letter == "M" || (line.PremiumPayingTerm == 1 && mode.Letter != "P")) continue;
        const ModePremium premium = PremiumIn(line, mode.Letter, options);
        // A mode without a price gets no entry at all. E is filed under S.
        if (premium.FirstYear) line.OtherModes[mode.Letter == "E" ? "S" : mode.Letter] = premium;
    }
    // The tax is part of it: 9,125 a quarter with tax is 36,500 a year, or 100 a day.
    if (line.Mode != "P") line.PerDayPremium = GetAnnualisedAmount(line.Mode, line.Premium + line.ServiceTax) / 365;
}

void FillMemberPremiums(LineRow& line)
{
    for (const plans::THolderDetail& member : line.Members) {
        TPolicyDetail alone = line;
        alone.Members = {member};
        const Money premium = line.plan->CalcPremiumWithWorking(alone);
        // A member without a price still gets an empty entry, which keeps the list in step with
        // line.Members.
        line.MemberPremiums.push_back(premium > 0 ? premium : Figure());
    }
}

void FillCommission(LineRow& line)
{
    const int changes = YearOfSecondPremium(line);
    const int payingTerm = StopsEarly(line) ? line.PremiumPayingTerm : line.ShownPPT;    // The rates go by the policy that is sold.
    CommissionRow& commission = line.Commission;
    for (int year = 1; year <= std::min(line.ShownPPT, int(line.Years.size())); ++year) {
        const auto* rate = plans::FindCommissionRate(line.PlanInternalNo, line.Mode, payingTerm, year);
        // A year without a rate adds nothing, but later years are still looked up.
        if (!rate) continue;
        const Money premium = year >= changes ? line.Premium2 : line.Premium;
        const Money percent = rate->Percentage, amount = RoundAmount(Percent(GetAnnualisedAmount(line.Mode, premium), percent));
        // BonusRate is a factor, not a percentage: a commission of 2,500 at 0.4 brings 1,000 more,
        // in the first year only.
        const Money bonus = year == 1 ? amount * rate->BonusRate : Money();
        // This replaces the whole row, so it has to come before the later years and the total are
        // written.
        if (year == 1) commission = {percent, amount, bonus, amount + bonus};
        if (year == 2) commission.Commission2YearPerc = percent, commission.Commission2Year = amount;
        if (year == 4) commission.CommissionRemainingYearPerc = percent, commission.CommissionRemainingYear = amount;
        commission.CommissionTotal += amount + bonus;
    }
}

// Of whom only the age is known, nobody can tell when he was a year younger.
void FillBackDating(LineRow& line)
{
    const plans::TDMPlan& plan = *line.plan;
    for (const int life : {line.HolderInternalNo, plan.Row().JointLife ? line.JointHolderInternalNo : 0})
        if (life > 0 && !GetMemberBirthDate(life).isValid()) return;
    TPolicyDetail earlier = line;
    earlier.DOC = plan.CalcSuggestedBackdate(line);
    earlier.Term = plan.FindBackdatedTermAndPPT(line, earlier.DOC);
    if (!earlier.Term) earlier.DOC = line.DOC, earlier.Term = line.Term;    // At that age the plan is sold for other terms.
    // The price is wanted as of the earlier start; the maturity age follows from the new date and
    // term, so it is set after them.
    earlier.AsOnDate = earlier.DOC;
    earlier.MaturityAge = plan.GetVestingAge(earlier);
    const bool isSame = earlier.DOC == line.DOC || plan.traits.unitLinked;
    const Figure today = PremiumToday(line), then = isSame ? today : PriceAnew(line, earlier);
    if (!then) return;    // The tariff lacks the rates, and with them perhaps a cheaper date.
    // Two prices of one day: that of the line may have changed since it was stored.
    const Money premium = isSame ? line.Premium : today.value_or(line.Premium);
    earlier.Premium = isSame ? line.Premium : *then;
    // Now that the price is known, the date goes back to the line's own start before the interest
    // is asked for.
    earlier.AsOnDate = line.DOC;
    BackDatingRow& row = line.BackDating.emplace(BackDatingRow{earlier.DOC, earlier.Term, earlier.Premium});
    row.BackDatingInterest = earlier.DOC == line.DOC ? Money() : plan.CalcBackdatingInterest(earlier);
    // Paying 980 instead of 1,000 each quarter for 10 years saves 20 x 40 = 800; with interest of
    // 150, 650 remains. It is negative where the interest outweighs the lower premium.
    row.BackDatingSaving = RoundAmount((premium - earlier.Premium) * GetInstalmentsInYears(line.Mode, line.ShownPPT) - *row.BackDatingInterest);
}

}
