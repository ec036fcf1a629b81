/*
 * Prices a policy from the tariff, and takes a paid premium apart again. CalcPremiumWithWorking
 * finds the age and runs CalcPremiumBreakup for each rate period, which leads from the rate per
 * thousand through rebates, accident cover and occupation extra to the instalment. Each step adds
 * its own lines to the working, so the order of the steps is also the order of the text.
 * PaidForTheSum goes the other way, from an instalment to the part that pays for the sum. A rate
 * that isn't found counts as zero and is reported to RateWatch.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include <set>

namespace plans {
namespace {

Money PerThousand(Money rate, Money sum) { return Money::MulDiv(rate, sum, 1000); }
}

// Zero where the premium doesn't include the riders, whatever they cost, so that callers can
// subtract it in either case.
Money TDMPlan::PaidForRiders(const TPolicyDetail& policy) const
{
    Money paid;
    for (const TRider& rider : policy.Riders) paid += rider.RiderPremium;
    return traits.ridersInPremium ? paid : Money();
}

Money TDMPlan::PaidForTheSum(const TPolicyDetail& policy) const
{
    Money premium = policy.Premium;
    if (traits.accidentInPremium && premium > 0) {
        // The accident part goes first. Without that cover the policy would have earned the
        // uncovered rebate on this part of the sum too, so it is added next, with its sign.
        premium = CalcPremiumWithoutDAB(policy, premium);
        // The rebate for a sum without accident cover.
        const Money rebate = PerThousand(Answer(traits.uncoveredRebate, FactsOf(policy, 0)), std::min(policy.AccidentAmount, policy.SumAssured));
        // The rebate is for a year and the premium for one instalment. At least 1, since a mode
        // without yearly instalments would divide by zero.
        if (rebate != 0) premium += rebate / std::max(GetInstalmentsInYears(policy.Mode, 1), 1);
    }
    return std::max(premium - PaidForRiders(policy), Money());
}

// The tariff's row for a policy; `term` is the one that the rows are kept by.
const tariff::BasicPremium* TDMPlan::RateRow(const TPolicyDetail& policy, int age, int term, int fromYear) const
{
    using Row = tariff::BasicPremium;
    const RateKey& key = traits.rate;
    // The rows of an ageless plan are kept under age 0, and a plan whose rates don't depend on the
    // sum is matched with a sum of 0.
    const int keyAge = key.age == RateKey::Ageless ? 0 : age;
    const Money sum = key.bySum ? policy.SumAssured : Money();
    const auto fits = [&](const Row& row) {
        return row.ApplicableFromYear == fromYear && (key.age == RateKey::AnyAge || row.Age == keyAge) && row.Start_End.Has(policy.DOC) &&
               row.SumAssured.Has(sum) && row.DependantAge.Has(policy.NomineeAge);
    };
    const auto rows = key.anyPpt ? Rows<Row>(traits.tariffPlan, term) : Rows<Row>(traits.tariffPlan, term, policy.PremiumPayingTerm);
    const auto found = std::ranges::find_if(rows, fits);
    if (found != rows.end()) return &*found;
    // Tells a missing rate from one that is zero, since both callers turn null into a zero amount.
    RateWatch::Miss();
    return nullptr;
}

Money TDMPlan::GetBasicPremiumRate(const TPolicyDetail& policy, int age, int fromYear) const
{
    // A sum that the plan doesn't allow has no rate, even where the rate is fixed. This isn't
    // reported as a gap in the tariff.
    if (!traits.allowedSum.Has(policy.SumAssured)) return {};
    if (traits.fixedRate) return *traits.fixedRate;
    const auto* row = RateRow(policy, age, traits.rate.TermOf(policy.Term, age), fromYear);
    return row ? row->Amount : Money();
}

Money TDMPlan::GetOccupationExtraRate(const TPolicyDetail& policy, int age, int fromYear) const
{
    constexpr int classes[] = {0, 1, 2, 3, 4, 6, 8, 10, 12, 16, 20};    // so many times the extra of class 1
    // Classes above 10 count as 10: class 7 costs 10 times the extra, class 12 costs 20 times.
    const int factor = classes[std::min<size_t>(policy.ClassType, std::size(classes) - 1)];
    const Money times = factor * Answer(traits.classExtra, FactsOf(policy, age));
    // Returns before the search, so a class that costs nothing never reports a missing row.
    if (times == 0) return {};
    const auto* row = RateRow(policy, age, traits.rate.termForExtra ? traits.rate.TermOf(policy.Term, age) : policy.Term, fromYear);
    // A row may exist without an extra, which is a gap in the tariff too, unlike an extra of zero.
    if (row && !row->Class1) RateWatch::Miss();
    return row ? row->Class1.value_or(Money()) * times : Money();
}

Money TDMPlan::CalcModeRebate(const QString& mode, Money rate) const
{
    return Percent(rate, Answer(traits.modeRebate, {.mode = ModeOf(mode, traits.modeExact)}));
}

Money TDMPlan::GetSARebate(const TPolicyDetail& policy, Money rate, int fromYear) const
{
    Facts facts = FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC));
    // Plans without rate periods come with year 0, which counts as the first.
    facts.policyYear = std::max(1, fromYear);
    if (traits.sumRebateOf == PremiumTraits::OfMaturitySum) {
        facts.sum = CalcMaturitySA(policy, policy.SumAssured);
        // Turns a rebate per thousand of the maturity sum into one per thousand of the sum
        // assured: 2 on 150,000 is 3 on 100,000. The sum assured must not be zero; AfterRebates
        // sees to that.
        return Money::MulDiv(Answer(traits.sumRebate, facts), facts.sum, policy.SumAssured);
    }
    const Money rebate = Answer(traits.sumRebate, facts);
    return traits.sumRebateOf == PremiumTraits::OfRate ? Percent(rate, rebate) : rebate;
}

Money TDMPlan::GetDABRate(const TPolicyDetail& policy, int age) const { return Answer(traits.accidentRate, FactsOf(policy, age)); }

int TDMPlan::GetAccidentCoverEndAge(const TPolicyDetail& policy) const { return Answer(traits.accidentEndAge, FactsOf(policy, 0)); }

int TDMPlan::GetJointLifeAge(int age, int jointAge) const
{
    if (traits.jointAge.empty()) return age;
    const int difference = std::abs(age - jointAge);
    // The younger age, plus a year for each step that the difference reaches. With steps 1, 3 and
    // 6, ages 30 and 34 differ by 4, which reaches two steps and gives 32.
    return std::min(age, jointAge) + int(std::ranges::count_if(traits.jointAge, [&](int least) { return difference >= least; }));
}

std::vector<int> TDMPlan::GetApplicableYearList() const
{
    // The set drops the duplicates and sorts the years. CalcPremiumWithWorking needs them
    // ascending to pick the right period.
    std::set<int> years;
    if (traits.switches.FUsesRatePeriods)
        for (const auto& row : Rows<tariff::BasicPremium>(traits.tariffPlan)) years.insert(row.ApplicableFromYear);
    return {years.begin(), years.end()};
}

void TDMPlan::AddPolicyLine(const TPolicyDetail& policy, Working& working) const
{
    working.Add("Plan : ", PlanRow(traits.planNo).PlanNo, ", Term : ", policy.Term, ", PPT : ", policy.PremiumPayingTerm,
                ", S A : ", policy.SumAssured, ", Mode : ", policy.Mode);
}

Money TDMPlan::CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const
{
    working.Clear();
    const tariff::InsurancePlan& plan = Row();
    if (!plan.PlanInternalNo || policy.Term == -1 || policy.SumAssured == 0) return {};
    int age = 0;
    // Without a start date the age stays 0 for the search of a rate.
    if (policy.DOC.isValid()) {
        const int holder = age = GetAge(policy.HolderBirthDate, policy.DOC);
        if (plan.JointLife) {
            // Until the joint birth date is known, both lives count as equally old.
            const int joint = policy.JointHolderBirthDate.isValid() ? GetAge(policy.JointHolderBirthDate, policy.DOC) : holder;
            age = GetJointLifeAge(holder, joint);
            working.Add("Age : ", age, ", Holder : ", holder, ", Joint : ", joint);
        } else {
            working.Add("Age : ", age);
        }
    }
    AddPolicyLine(policy, working);

    Money result;
    bool first = true;
    // A plan without rate periods is priced once, under year 0.
    const std::vector<int> periods = traits.switches.FUsesRatePeriods ? GetApplicableYearList() : std::vector{0};
    if (periods.empty()) RateWatch::Miss();    // The tariff has no rate of the plan at all.
    for (const int fromYear : periods) {
        const Money rate = GetBasicPremiumRate(policy, age, fromYear);
        if (!first) working.Add("------------------Premium from Year ", fromYear);
        first = false;
        const Money premium = CalcPremiumBreakup(policy, fromYear, rate, working);
        // All periods are priced and written out, but the result is that of the latest one begun
        // by the year asked for: of periods from 1 and 2, year 1 takes the first and year 5 the
        // second.
        if (fromYear <= year) result = premium;
    }
    return result;
}

Money TDMPlan::AddAccidentCover(const TPolicyDetail& policy, int age, Money annual, Working& working) const
{
    // A cover that is built into the plan is already paid for by the basic rate.
    if (policy.AccidentAmount <= 0 || Row().InBuiltAccident) return annual;
    const Money rate = GetDABRate(policy, age), accident = PerThousand(rate, policy.AccidentAmount);
    working.Add("DAB (", policy.AccidentAmount, " * ", rate, " / 1000) : ", accident);
    working.Add("Annual Premium After DAB (", annual, "+", accident, ") : ", annual + accident);
    return annual + accident;
}

// ---- the steps from the tabular rate to the instalment, each with its lines

namespace {
Money AfterRebates(const TDMPlan& plan, const TPolicyDetail& policy, int fromYear, Money rate, Working& working)
{
    // Both rebates are reckoned from the tabular rate, not one from what the other has left. They
    // carry their own sign, so they are added.
    Money left = rate;
    const auto add = [&](const char* name, Money rebate) {
        if (rebate == 0) return;
        left += rebate;
        working.More(name, rebate);
    };
    working.Add("T P : ", rate);
    if (!policy.Mode.isEmpty()) add(", Mode Rebate : ", plan.CalcModeRebate(policy.Mode, rate));
    if (policy.SumAssured != 0) add(", S A Rebate : ", plan.GetSARebate(policy, rate, fromYear));
    working.Add("T P After Rebate : ", left);
    return left;
}

Money HighPremiumRebate(const std::vector<Tier>& tiers, Money premium)
{
    // The first tier that the premium exceeds wins, so the tiers must run from the highest down.
    // Above 10,000 with 200 plus 4 percent, a premium of 15,000 gets 200 + 200 = 400.
    const auto tier = std::ranges::find_if(tiers, [&](const Tier& t) { return premium > t.above; });
    return tier == tiers.end() ? Money() : tier->plus + Percent(premium - tier->above, tier->percent);
}

// For a high premium, for the age, and for the part of the sum without accident cover.
Money AfterSpecialRebates(const PlanTraits& traits, const TPolicyDetail& policy, const Facts& facts, Money rate, Money annual, Working& working)
{
    // Goes by the tabular rate, before the mode and sum rebates, and unlike the other two it is
    // subtracted.
    const Money high = HighPremiumRebate(traits.highPremium, PerThousand(rate, policy.SumAssured));
    if (high > 0) {
        annual -= high;
        working.Add("High Premium Rebate : ", high);
    }
    if (const Money special = PerThousand(Percent(rate, Answer(traits.ageRebate, facts)), policy.SumAssured); special != 0) {
        annual += RoundAmount(special);
        // More writes behind the last line, so a new one is begun unless the high premium rebate
        // has just done so.
        if (high <= 0) working.Add("");
        working.More(", Special Rebate : ", special);
    }
    // A cover above the sum leaves nothing uncovered, rather than a negative part.
    const Money uncovered = std::max(policy.SumAssured - policy.AccidentAmount, Money());
    if (const Money rebate = PerThousand(Answer(traits.uncoveredRebate, facts), uncovered); rebate != 0) {
        annual += rebate;
        working.Add(", Accidental Rebate : ", rebate);
    }
    return annual;
}

Money WithOccupationExtra(const TDMPlan& plan, const TPolicyDetail& policy, int age, int fromYear, Money annual, Working& working)
{
    const Money rate = policy.ClassType > 0 ? plan.GetOccupationExtraRate(policy, age, fromYear) : Money();
    if (rate <= 0) return annual;
    // Where the riders are in the premium, the extra stays exact and is rounded with the total;
    // elsewhere it is rounded before it is added.
    const Money exact = PerThousand(rate, policy.SumAssured), extra = plan.traits.ridersInPremium ? exact : RoundAmount(exact);
    working.Add("Class ", policy.ClassType, " Extra : (", rate, " * ", policy.SumAssured, " / 1000) = ", extra);
    working.Add("Annual Premium With Class", policy.ClassType, " Extra = ", annual + extra);
    return annual + extra;
}

// The amount is left to the caller, who writes it behind the last line.
Money PremiumOfMode(const TPolicyDetail& policy, Money annual, Working& working)
{
    // A single premium, like a mode without months, is one instalment; this also keeps the
    // division below from zero. 3 months give 4 instalments.
    const int months = ModeOf(policy.Mode) == P ? 0 : GetModeMonths(policy.Mode);
    const int instalments = months ? 12 / months : 1;
    if (instalments == 1)
        working.Add("Yly Premium : ");
    else
        working.Add(instalments == 12 ? "M" : instalments == 4 ? "Q" : "H", "ly Premium ( ", annual, "/", instalments, " ) : ");
    return annual / instalments;
}
}

Money TDMPlan::CalcPremiumBreakup(const TPolicyDetail& policy, int fromYear, Money rate, Working& working) const
{
    const tariff::InsurancePlan& plan = Row();
    if (!plan.PlanInternalNo) return {};
    int age = GetAge(policy.HolderBirthDate, policy.DOC);
    // An age of 0 for the joint life leaves the holder's own age in force.
    if (const int joint = plan.JointLife ? GetAge(policy.JointHolderBirthDate, policy.DOC) : 0; joint > 0) {
        const int holder = age;
        age = GetJointLifeAge(holder, joint);
        working.Clear();
        working.Add("Age : ", age, ", Holder : ", holder, ", Joint : ", joint);
    }
    // Without a basic rate there is no premium at all, not one made up of accident cover, extras
    // and riders alone.
    if (rate == 0) return {};

    const Money rebated = AfterRebates(*this, policy, fromYear, rate, working);
    Money annual = PerThousand(rebated, policy.SumAssured);
    working.Add("Annual Premium (", rebated, " * ", policy.SumAssured, " / 1000) : ", annual);
    annual = AddAccidentCover(policy, age, annual, working);
    annual = AfterSpecialRebates(traits, policy, FactsOf(policy, age), rate, annual, working);
    annual = WithOccupationExtra(*this, policy, age, fromYear, annual, working);

    Money premium = PremiumOfMode(policy, annual, working);
    if (!traits.ridersInPremium) {
        premium = RoundAmount(premium);
        working.More(Fixed{premium});
        return premium;
    }
    working.More(premium);
    // The riders join the unrounded instalment, and only their total is rounded, with a half going
    // down.
    for (const TRider& rider : policy.Riders) premium += CalcRiderPremium(policy, rider, working);
    premium = RoundAmountHalfDown(premium);
    working.Add("Premium + Rider Premiums : ", premium);
    return premium;
}

Money TDMPlan::CalcPremiumWithoutRiders(const TPolicyDetail& policy, int year) const
{
    // Works on a copy. With no accident cover left, the uncovered rebate is given on the whole
    // sum.
    TPolicyDetail bare = policy;
    bare.AccidentAmount = 0;
    bare.Riders.clear();
    return CalcPremiumWithWorking(bare, year);
}

Money TDMPlan::CalcBasicInstalment(const TPolicyDetail& policy) const
{
    TPolicyDetail basic = policy;
    basic.ClassType = 0;
    RateWatch rates;
    const Money byTariff = CalcPremiumWithoutRiders(basic);
    // The tariff comes first. What was paid stands in only where the tariff yields nothing, and
    // clears the lack only if something is left of it.
    if (byTariff > 0) return byTariff;
    const Money paid = PaidForTheSum(policy);
    if (paid > 0) rates.lacks = false;    // That is as good.
    return paid;
}

Money TDMPlan::InstalmentOf(const TPolicyDetail& policy) const { return policy.Premium != 0 ? policy.Premium : CalcBasicInstalment(policy); }

Money TDMPlan::CalcPremiumWithoutDAB(const TPolicyDetail& policy, Money premium) const
{
    const int instalments = GetInstalmentsInYears(policy.Mode, 1);
    // A single premium is returned whole, as is one whose mode has no instalments in a year, which
    // would divide by zero.
    if (policy.Mode == "P" || !instalments) return premium;
    const Money rate = traits.accidentPartAtRate ? GetDABRate(policy, GetAge(policy.HolderBirthDate, policy.DOC)) : 1;
    // With a rate of 1, a cover of 300,000 costs 300 a year, so a quarterly instalment loses 75.
    return RoundAmount(premium - PerThousand(rate, policy.AccidentAmount) / instalments);
}

Money TDMPlan::GetPlanTaxPercent(int policyYear, int premiumPayingTerm, QDate date) const
{
    // The plan's own tax is asked only for days on which service tax applies; on others it is
    // zero.
    return IsServiceTaxApplicable(date) ? TaxOf(traits.planNo).On({traits.planNo, policyYear, premiumPayingTerm, date}) : Money();
}

Money TDMPlan::GetGSTRate(QDate onDate) { return onDate >= QDate(2018, 6, 1) ? ::GetServiceTaxRate(onDate) : Money(); }

int TDMPlan::GetGraceDays(const QString& mode) const { return Answer(traits.graceDays, {.mode = ModeOf(mode)}); }

}
