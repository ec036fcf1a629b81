/*
 * Lets riders be chosen for an option line, with one grid line for each life and each rider that
 * the plan accepts for it. Fill builds the grid from the plan's offers and the riders already in
 * the line, and Take carries the ticked lines back. In between, a tick sets the default terms and
 * a change of terms or sum brings a new premium. All questions to the plan go through Seen, which
 * sets one rider apart from the others. The Line is shared by the grid's functions and holds the
 * choice between fillings.
 */
#include "clients/OptionLines.h"
#include "clients/UnderwritingWarning.h"
#include "core/Amounts.h"
#include "core/LookUps.h"

namespace options {
namespace {
constexpr int accidentBenefit = 6, inAccidentAmount = 313;

plans::TRider RiderOf(Row r)
{
    return {.HolderInternalNo = r.Int("HolderInternalNo"),
            .RiderInternalNo = r.Int("RiderInternalNo"),
            .RiderTerm = r.Int("Term"),
            .RiderPremiumPayingTerm = r.Int("PremiumPayingTerm"),
            .RiderSumAssured = r.Amount("SumAssured"),
            .RiderPremium = r.Amount("Premium")};
}
// Life and rider together identify a choice, since two lives may have the same rider.
bool IsSame(const plans::TRider& a, const plans::TRider& b)
{
    return a.HolderInternalNo == b.HolderInternalNo && a.RiderInternalNo == b.RiderInternalNo;
}

// A rider with the others that are ticked: how every rule wants to see it.
struct Seen {
    Seen(const Line& line, const plans::TRider& rider, RecordSet* others = nullptr)
    {
        std::vector<plans::TRider> riders;
        if (others)
            for (const Row r : others->Rows())
                if (r.Bit("Selected") && !IsSame(RiderOf(r), rider)) riders.push_back(RiderOf(r));
        // The rider goes in last, so that it passes through PolicyWith with the others and can
        // then be taken off the end. Without a set of others the policy is left with no riders.
        riders.push_back(rider);
        policy = PolicyWith(line, riders);
        this->rider = policy.Riders.back();
        policy.Riders.pop_back();
    }
    plans::TPolicyDetail policy;
    plans::TRider rider;
};

// What a life may have at most, if the plan has no objection to that.
std::optional<plans::TRider> Offer(const Line& line, int life, int no)
{
    Seen seen(line, {.HolderInternalNo = life, .RiderInternalNo = no});
    plans::TRider& rider = seen.rider;
    // The order matters: the paying term is asked with the term already filled in, and the highest
    // sum with both.
    rider.RiderTerm = line.plan->GetRiderDefaultTerm(seen.policy, rider);
    rider.RiderPremiumPayingTerm = line.plan->GetRiderDefaultPPT(seen.policy, rider);
    rider.RiderSumAssured = line.plan->GetRiderMaxSA(seen.policy, rider, line.of.InHand);
    // The accident benefit isn't offered beside an accident amount that the policy itself has.
    if (no == accidentBenefit && line.of.AccidentAmount >= 1) return {};
    seen.policy.Riders = {{.HolderInternalNo = life, .RiderInternalNo = 1}};    // others may rest on a Term Rider
    // An empty answer means that the plan has no objection.
    return line.plan->ValidateRider(seen.policy, rider).empty() ? std::optional(rider) : std::nullopt;
}

void Take(Line& line, Row o)
{
    for (const Row r : o.Lines("Rider").Rows()) {
        const plans::TRider rider = RiderOf(r);
        // The old entry goes whether or not the line is ticked, so a tick taken away removes the
        // rider and a changed one isn't there twice. Riders without a grid line stay untouched.
        std::erase_if(line.of.Riders, [&](const auto& old) { return IsSame(old, rider); });
        if (r.Bit("Selected")) line.of.Riders.push_back(rider);
    }
}

void Fill(Line& line, Row o)
{
    RecordSet& set = o.Lines("Rider");
    // The ticks have to be saved before the lines are removed, because the new lines take them
    // from the Line.
    Take(line, o);
    for (const Row r : set.Rows()) set.Remove(r);
    // The life assured comes first, and is skipped among the members so that its riders aren't
    // listed twice.
    std::vector<int> lives{line.of.HolderInternalNo};
    for (const plans::THolderDetail& member : line.of.Members)
        if (line.plan->traits.switches.FMultiMember && std::ranges::find(lives, member.HolderInternalNo) == lives.end())
            lives.push_back(member.HolderInternalNo);
    for (const int life : lives) {
        QSqlQuery riders =
            Db().Run("select r.RiderInternalNo, r.Name from InsurancePlanRider p join Rider r on r.RiderInternalNo = p.RiderInternalNo "
                     "where p.PlanInternalNo = :plan order by r.RiderInternalNo",
                     {{"plan", line.plan->traits.planNo}});
        while (life > 0 && riders.next()) {
            std::optional<plans::TRider> rider = Offer(line, life, riders.value(0).toInt());
            if (!rider) continue;
            const auto chosen = std::ranges::find_if(line.of.Riders, [&](const auto& r) { return IsSame(r, *rider); });
            // A rider chosen before keeps its own terms, sum and premium instead of the plan's
            // offer.
            if (chosen != line.of.Riders.end()) rider = *chosen;
            set.Add({{"Selected", chosen != line.of.Riders.end()},
                     {"HolderName", GetMemberDisplayName(life)},
                     {"RiderName", riders.value(1)},
                     {"Term", rider->RiderTerm},
                     {"PremiumPayingTerm", rider->RiderPremiumPayingTerm},
                     {"SumAssured", QVariant::fromValue(rider->RiderSumAssured)},
                     {"Premium", QVariant::fromValue(rider->RiderPremium)},
                     {"HolderInternalNo", life},
                     {"RiderInternalNo", rider->RiderInternalNo}});
        }
    }
}

bool IsWaiver(int no) { return no == 2 || no == 7; }    // its sum is the premium waived: there is nothing to choose

void FollowTick(const Line& line, Row r)
{
    if (!r.Woke("Selected")) return;
    const bool ticked = r.Bit("Selected");
    const std::optional<plans::TRider> offer = ticked ? Offer(line, r.Int("HolderInternalNo"), r.Int("RiderInternalNo")) : std::nullopt;
    // A tick brings the plan's default terms but leaves the sum at zero to be entered, except for
    // a waiver. Taking the tick away, or an offer the plan refuses, sets everything to zero.
    r["Term"] = offer ? offer->RiderTerm : 0;
    r["PremiumPayingTerm"] = offer ? offer->RiderPremiumPayingTerm : 0;
    r["SumAssured"] = offer && IsWaiver(offer->RiderInternalNo) ? offer->RiderSumAssured : Money();
}

void Price(const Line& line, Row r)
{
    if (!r.Woke("Selected") && !r.Woke("Term") && !r.Woke("PremiumPayingTerm") && !r.Woke("SumAssured")) return;
    // Premiums can't be paid for longer than the rider runs: a paying term of 15 with a term of 10
    // becomes 10. This comes before the row is read for the price.
    if (r.Int("PremiumPayingTerm") > r.Int("Term")) r["PremiumPayingTerm"] = r.Int("Term");
    const Seen seen(line, RiderOf(r), &r.In());
    // Without a sum the premium is zero, and the plan isn't asked.
    r["Premium"] = seen.rider.RiderSumAssured > 0 ? RoundAmount(line.plan->CalcRiderPremium(seen.policy, seen.rider)) : Money();
}

void Check(const Line& line, Row r)
{
    if (!r.Bit("Selected")) return;
    const Seen seen(line, RiderOf(r), &r.In());
    // Here the plan sees the rider as entered, beside the other ticked ones. Its objections are
    // passed on as a warning, whereas Offer drops the rider.
    WarnOfUnderwriting(line.plan->ValidateRider(seen.policy, seen.rider, true));
}
}

// Works on a copy, so the Line keeps its own riders. The lives are loaded after the riders were
// exchanged, because the new list may name others.
plans::TPolicyDetail PolicyWith(const Line& line, std::vector<plans::TRider> riders)
{
    plans::TPolicyDetail policy = line.of;
    policy.Riders = std::move(riders);
    plans::LoadLives(policy);
    return policy;
}

// The grid's functions hold a reference to the Line, so it must outlive the grid. The rule for the
// tick stands before the price, which needs the terms and sum that the tick sets. A plan without
// riders gets no grid.
std::optional<Grid> RiderGrid(Line& line)
{
    if (!Db().Int("select count(*) from InsurancePlanRider where PlanInternalNo = :plan", {{"plan", line.plan->traits.planNo}})) return {};
    const If ticked{[](Row r) { return r.Bit("Selected"); }};
    return Grid{.field = {"Rider Options :", "Rider", Ticks,
                          Fields{{"", "Selected", Start{false}},
                                 {"Holder", "HolderName", ReadOnly},
                                 {"Rider Name", "RiderName", ReadOnly},
                                 {"Term", "Term", ticked},
                                 {"PPT", "PremiumPayingTerm", ticked},
                                 {"Sum Assured", "SumAssured", Format{"#,0"}, ticked},
                                 {"Premium", "Premium", ticked},
                                 {"", "HolderInternalNo", Hidden},
                                 {"", "RiderInternalNo", Hidden}}},
                .fill = [&line](Row o) { Fill(line, o); },
                .rules = {{{"Rider.Selected"}, [&line](Row r) { FollowTick(line, r); }},
                          {{"Rider.Selected", "Rider.Term", "Rider.PremiumPayingTerm", "Rider.SumAssured"}, [&line](Row r) { Price(line, r); }}},
                .check = [&line](Row r) { Check(line, r); },
                .take = [&line](Row o) { Take(line, o); }};
}

}
