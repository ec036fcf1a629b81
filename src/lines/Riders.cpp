/*
 * Finds what the plan allows, charges and objects to for the riders of a plan line. The plan is
 * asked about one rider at a time and sees the policy without that rider, through Without.
 * MostOfRider supplies terms and sum, LargestRider adds the plan's checks and the premium, and
 * CutRiders and RaiseRiders carry the results into the line. They and PriceRiders go through the
 * riders in list order and change them as they go, so a later rider is judged beside the new
 * figures of the earlier ones.
 */
#include "lines/Riders.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "plans/RiderTerms.h"

namespace lines {
namespace {
constexpr int riderTermNotAllowed = 82, accidentCoveredTwice = 313;    // in the table Underwritting

// The rules of a rider want to see the policy with its other riders only.
plans::TPolicyDetail Without(const PlanLine& line, int life, int rider)
{
    // Works on a copy, so the callers may change line.Riders while they loop over it. Life and
    // number must both match: the same rider on another life stays in the policy and still counts.
    plans::TPolicyDetail policy = line;
    std::erase_if(policy.Riders, [&](const plans::TRider& r) { return r.HolderInternalNo == life && r.RiderInternalNo == rider; });
    return policy;
}

// A rider without terms and sum, with what the line knows of its life.
plans::TRider RiderOn(const PlanLine& line, int life, int rider)
{
    const auto member = std::ranges::find(line.Members, life, &plans::THolderDetail::HolderInternalNo);
    // A life that is not among the members is taken for the holder, so a line without members
    // needs no special case.
    const bool isHolder = member == line.Members.end();
    return {.HolderInternalNo = life,
            .RiderInternalNo = rider,
            .HolderBirthDate = isHolder ? line.HolderBirthDate : member->BirthDate,
            .HolderSex = isHolder ? line.HolderSex : member->Sex};
}

plans::Messages ObjectionsToRider(const PlanLine& line, const plans::TRider& rider)
{
    plans::Messages messages = line.Plan()->ValidateRider(Without(line, rider.HolderInternalNo, rider.RiderInternalNo), rider, true);
    // Some riders have no checks of their own, but nobody can have them for no years.
    const plans::TRider most = MostOfRider(line, rider.HolderInternalNo, rider.RiderInternalNo);
    if (messages.empty() && most.RiderTerm <= 0 && most.RiderSumAssured > 0) messages.push_back(riderTermNotAllowed);
    return messages;
}
}

bool IsWaiver(int rider) { return rider == plans::premiumWaiver || rider == plans::illnessWaiver; }

bool HasRider(const PlanLine& line, int rider) { return std::ranges::count(line.Riders, rider, &plans::TRider::RiderInternalNo) > 0; }

QString RiderShortName(int rider) { return LookUp<QString, int>{"select ShortName from Rider where RiderInternalNo = :rider"}(rider); }

QString RiderSummary(RecordSet& riders)
{
    QStringList texts;
    for (const Row& rider : riders.Rows()) texts << RiderShortName(rider.Int("RiderInternalNo")) + "( " + rider.Amount("SumAssured").ToText() + ")";
    return texts.join(", ");
}

std::vector<int> RidersOfPlan(int plan)
{
    std::vector<int> riders;
    QSqlQuery row =
        Db().Run("select RiderInternalNo from InsurancePlanRider where PlanInternalNo = :plan order by RiderInternalNo", {{"plan", plan}});
    while (row.next()) riders.push_back(row.value(0).toInt());
    return riders;
}

plans::TRider MostOfRider(const PlanLine& line, int life, int no)
{
    const plans::TDMPlan& plan = *line.Plan();
    const plans::TPolicyDetail policy = Without(line, life, no);
    plans::TRider rider = WithUsualYears(plan, policy, RiderOn(line, life, no));
    // Asked for last, because GetRiderMaxSA gets the rider with its terms already filled in.
    rider.RiderSumAssured = RoundAmount(plan.GetRiderMaxSA(policy, rider));
    return rider;
}

std::optional<plans::TRider> LargestRider(const PlanLine& line, int life, int no)
{
    const plans::TDMPlan& plan = *line.Plan();
    // Accident cover within the policy excludes the accident rider, the same pair that
    // ObjectionsToRiders reports as accidentCoveredTwice.
    if (no == plans::accidentRider && line.AccidentAmount >= 1) return {};
    const plans::TPolicyDetail policy = Without(line, life, no);
    plans::TRider rider = MostOfRider(line, life, no);
    if (!plan.ValidateRider(policy, rider).empty()) return {};
    rider.RiderPremium = RoundAmount(plan.CalcRiderPremium(policy, rider));
    // A premium of 0 counts as no rate. The test comes after rounding, so it judges the figure
    // that would be stored.
    return rider.RiderPremium > 0 ? std::optional(rider) : std::nullopt;
}

void CutRiders(PlanLine& line)
{
    for (plans::TRider& rider : line.Riders) {
        const plans::TRider most = MostOfRider(line, rider.HolderInternalNo, rider.RiderInternalNo);
        // Waivers are left to PriceRiders, which takes their sum from the plan. A rider with no
        // years or no sum to be had also keeps its figures here; ObjectionsToRiders can still
        // report it.
        if (IsWaiver(rider.RiderInternalNo) || most.RiderTerm <= 0 || most.RiderSumAssured <= 0) continue;
        rider.RiderTerm = most.RiderTerm;
        rider.RiderPremiumPayingTerm = most.RiderPremiumPayingTerm;
        // The terms are replaced, but the sum only ever falls: with 300,000 allowed, 500,000
        // becomes 300,000 and 200,000 stays.
        rider.RiderSumAssured = std::min(rider.RiderSumAssured, most.RiderSumAssured);
    }
}

void RaiseRiders(PlanLine& line, bool dropsRefused)
{
    // The index moves on only when the rider stays. If the second of three is erased, the third
    // slides to index 1 and is looked at next; a step forward would skip it.
    for (size_t i = 0; i < line.Riders.size();) {
        const auto largest = LargestRider(line, line.Riders[i].HolderInternalNo, line.Riders[i].RiderInternalNo);
        if (largest) line.Riders[i] = *largest;
        if (largest || !dropsRefused)
            ++i;
        else
            line.Riders.erase(line.Riders.begin() + qsizetype(i));
    }
}

plans::Messages ObjectionsToRiders(const PlanLine& line)
{
    plans::Messages all;
    for (const plans::TRider& rider : line.Riders) {
        const plans::Messages messages = ObjectionsToRider(line, rider);
        all.insert(all.end(), messages.begin(), messages.end());
    }
    if (line.AccidentAmount >= 1 && HasRider(line, plans::accidentRider)) all.push_back(accidentCoveredTwice);
    return all;
}

QString WhyNotSold(const PlanLine& line, const plans::TRider& rider)
{
    const plans::TRider most = MostOfRider(line, rider.HolderInternalNo, rider.RiderInternalNo);
    const plans::TPolicyDetail policy = Without(line, rider.HolderInternalNo, rider.RiderInternalNo);
    // Judged by the most that the life could have, not by the rider's own figures. No years, or a
    // sum without a premium, counts as no price, and only then are objections looked for. If the
    // plan has none, the text stays empty and just the rate is missing.
    const bool hasNoPrice = most.RiderTerm <= 0 || (most.RiderSumAssured > 0 && line.Plan()->CalcRiderPremium(policy, most) <= 0);
    const plans::Messages messages = hasNoPrice ? ObjectionsToRider(line, most) : plans::Messages();
    return messages.empty() ? QString() : GetUnderwritingRemark(messages.front());
}

void PriceRiders(PlanLine& line)
{
    const plans::TDMPlan& plan = *line.Plan();
    for (plans::TRider& rider : line.Riders) {
        const plans::TPolicyDetail policy = Without(line, rider.HolderInternalNo, rider.RiderInternalNo);
        // A waiver covers the premium of the policy, whatever that has become.
        const Money waived = IsWaiver(rider.RiderInternalNo) ? plan.GetRiderMaxSA(policy, rider) : Money();
        // Must precede the premium below, which is reckoned from this sum. If the plan names no
        // sum to waive, the old one stays.
        if (waived > 0) rider.RiderSumAssured = RoundAmount(waived);
        if (const Money premium = plan.CalcRiderPremium(policy, rider); premium > 0) rider.RiderPremium = RoundAmount(premium);
    }
}

}
