/*
 * Builds the grid in which riders are ticked, priced and checked for the lives of a plan line.
 * Rows and line are kept in step by two moves: the rows are taken into the line, then shown anew
 * from it together with what else can be had. This happens whenever lives or proposer change, so
 * choices already made survive. For prices and checks a row becomes a rider beside a policy that
 * holds the other ticked ones, and the plan judges the two. Rules on a tick, a term or a sum keep
 * the row's figures consistent until the line takes them for good.
 */
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "lines/Checks.h"
#include "lines/Riders.h"
#include "lines/options/OptionLines.h"
#include "lines/options/PlanOptions.h"
#include "plans/RiderTerms.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace lines::options {
namespace {
plans::TRider RiderOf(Row r)
{
    return {.HolderInternalNo = r.Int("HolderInternalNo"),
            .RiderInternalNo = r.Int("RiderInternalNo"),
            .RiderTerm = r.Int("Term"),
            .RiderPremiumPayingTerm = r.Int("PremiumPayingTerm"),
            .RiderSumAssured = r.Amount("SumAssured"),
            .RiderPremium = r.Amount("Premium")};
}
// Life and rider make the identity. Term, sum and premium don't count, so an edited row still
// matches the entry in the line that it came from.
bool IsSame(const plans::TRider& a, const plans::TRider& b)
{
    return a.HolderInternalNo == b.HolderInternalNo && a.RiderInternalNo == b.RiderInternalNo;
}

// A rider with the others that are ticked: how every rule wants to see it.
struct Seen {
    // Without others the policy carries no rider beside the one in question. With them, the
    // rider's own row is skipped, or it would count twice.
    Seen(const PlanLine& line, const plans::TRider& rider, RecordSet* others = nullptr)
    {
        std::vector<plans::TRider> riders;
        if (others)
            for (const Row& r : others->Rows())
                if (r.Bit("Selected") && !IsSame(RiderOf(r), rider)) riders.push_back(RiderOf(r));
        // Put last, so that it can be picked out again from the back once PolicyWith has loaded
        // the lives. It must then leave the list, since the rules want it apart from the others.
        riders.push_back(rider);
        policy = PolicyWith(line, riders);
        this->rider = policy.Riders.back();
        policy.Riders.pop_back();
    }
    plans::TPolicyDetail policy;
    plans::TRider rider;
};

// The most that a life may have of a rider.
plans::TRider Largest(const PlanLine& line, int life, int no)
{
    const Seen seen(line, {.HolderInternalNo = life, .RiderInternalNo = no});
    // The years come first, because the largest sum is asked for a rider that has its terms
    // already.
    plans::TRider rider = plans::WithUsualYears(*line.Plan(), seen.policy, seen.rider);
    rider.RiderSumAssured = line.Plan()->GetRiderMaxSA(seen.policy, rider);
    return rider;
}

// A rider without a sum costs nothing, and the tariff isn't asked for it.
Money PremiumOf(const PlanLine& line, const Seen& seen)
{
    return seen.rider.RiderSumAssured > 0 ? RoundAmount(line.Plan()->CalcRiderPremium(seen.policy, seen.rider)) : Money();
}

// At the most and with its price; none: the life can't have it.
std::optional<plans::TRider> Offered(const PlanLine& line, int life, int no)
{
    // Accident cover that the line has already by its own amount rules out the rider for it.
    if (no == plans::accidentRider && line.AccidentAmount >= 1) return {};
    plans::TRider rider = Largest(line, life, no);
    // As long as the policy has no term, a rider without one proves nothing, so it is passed over
    // only when the policy's term is known.
    if (line.Term > 0 && rider.RiderSumAssured > 0 && rider.RiderTerm <= 0) return {};    // too young or too old for it
    Seen seen(line, rider);
    // For the validation the life is treated as if it had the term rider and no other. The price
    // further down is worked out from a fresh Seen, so this assumption doesn't enter it.
    seen.policy.Riders = {{.HolderInternalNo = life, .RiderInternalNo = plans::termRider}};    // others may rest on it
    if (!line.Plan()->ValidateRider(seen.policy, seen.rider).empty()) return {};
    rider.RiderPremium = PremiumOf(line, Seen(line, rider));
    // Outside a quotation the rider is offered even without a premium, and Check decides later
    // whether that may stand.
    return line.IsQuoted && rider.RiderPremium <= 0 ? std::nullopt : std::optional(rider);    // Without a rate it isn't quoted.
}

// The holder comes first, and numbers of 0 and repeated ones are left out. With holder 7 and
// members 7, 0 and 9 the result is 7, 9.
std::vector<int> Lives(const PlanLine& line)
{
    std::vector<int> lives;
    const auto add = [&](int life) {
        if (life > 0 && std::ranges::find(lives, life) == lives.end()) lives.push_back(life);
    };
    add(line.HolderInternalNo);
    if (line.Plan()->traits.switches.FMultiMember)
        for (const plans::THolderDetail& member : line.Members) add(member.HolderInternalNo);
    return lives;
}

// Brings the line up to the rows: a ticked row replaces its rider or adds it, and an unticked one
// removes it. Riders of the line that have no row stay, so on the first fill, when there are no
// rows yet, the ticks change nothing.
void Take(PlanLine& line, Row o)
{
    for (const Row& r : o.Lines("Rider").Rows()) {
        const plans::TRider rider = RiderOf(r);
        // The old entry goes in either case. A repeated Take therefore leaves one entry per rider
        // and not two.
        std::erase_if(line.Riders, [&](const auto& old) { return IsSame(old, rider); });
        if (r.Bit("Selected")) line.Riders.push_back(rider);
    }
    // A life that is no longer covered takes its riders along.
    const std::vector<int> lives = Lives(line);
    // For a plan with a single life, riders held by someone else are left in place.
    if (line.Plan()->traits.switches.FMultiMember)
        std::erase_if(line.Riders, [&](const auto& rider) { return std::ranges::find(lives, rider.HolderInternalNo) == lives.end(); });
}

// What the line has, whatever the plan says to it, so that it can be taken off, and what else it can have.
void Show(const PlanLine& line, Row o)
{
    RecordSet& set = o.Lines("Rider");
    for (const Row& r : set.Rows()) set.Remove(r);
    // The left join returns every kind of rider, with an empty PlanInternalNo where this plan
    // doesn't offer it. An inner join would hide riders that the line has although the plan
    // doesn't list them.
    RecordSet kinds(Db(), "select r.RiderInternalNo, r.Name, p.PlanInternalNo from Rider r left join InsurancePlanRider p "
                          "on p.RiderInternalNo = r.RiderInternalNo and p.PlanInternalNo = :plan order by r.RiderInternalNo");
    kinds.Open({{"plan", line.Plan()->traits.planNo}});
    // Covered lives can be offered something new. A life added below merely because a rider names
    // it gets rows for what it has, and no offers.
    const std::vector<int> covered = Lives(line);
    std::vector<int> lives = covered;
    for (const plans::TRider& rider : line.Riders)
        if (!std::ranges::count(lives, rider.HolderInternalNo)) lives.push_back(rider.HolderInternalNo);
    for (const int life : lives)
        for (const Row& kind : kinds.Rows()) {
            const int no = kind.Int("RiderInternalNo");
            const auto chosen =
                std::ranges::find_if(line.Riders, [&](const auto& r) { return r.HolderInternalNo == life && r.RiderInternalNo == no; });
            const bool isChosen = chosen != line.Riders.end();
            std::optional<plans::TRider> rider;
            // A chosen rider is shown with its own terms, sum and price, not with what would be
            // offered today.
            if (isChosen)
                rider = *chosen;
            else if (kind.Has("PlanInternalNo") && std::ranges::count(covered, life))
                rider = Offered(line, life, no);
            if (!rider) continue;
            set.Add({{"Selected", isChosen},
                     {"HolderName", GetMemberDisplayName(life)},
                     {"RiderName", Tr(kind.Text("Name"))},
                     {"Term", rider->RiderTerm},
                     {"PremiumPayingTerm", rider->RiderPremiumPayingTerm},
                     {"PayingTermWanted", rider->RiderPremiumPayingTerm},
                     {"SumAssured", QVariant::fromValue(rider->RiderSumAssured)},
                     {"Premium", QVariant::fromValue(rider->RiderPremium)},
                     {"HolderInternalNo", life},
                     {"RiderInternalNo", no}});
        }
}

void Fill(PlanLine& line, Row o)
{
    // Has to come before Show, which removes the rows and with them the ticks that were not yet in
    // the line.
    Take(line, o);
    Show(line, o);
}

// A waiver insures the proposer. With another one it has another price, and without one it isn't offered.
void FollowProposer(PlanLine& line, Row o)
{
    if (!o.Woke("ProposerInternalNo")) return;
    // The order matters: the edits are saved from the rows first, then the proposer changes and
    // the lives are loaded, then the riders are priced for him. Show copies chosen riders as the
    // line has them, so pricing after it would leave old premiums in the rows.
    Take(line, o);
    line.ProposerInternalNo = o.Int("ProposerInternalNo");
    plans::LoadLives(line);
    PriceRiders(line);
    Show(line, o);
}

// A tick presets the usual years and leaves the sum for the user to enter, except for a waiver,
// whose sum follows from the policy. Removing the tick sets years and sum to 0. The premium is
// left to Price, which also listens to the tick.
void FollowTick(const PlanLine& line, Row r)
{
    if (!r.Woke("Selected")) return;
    const int no = r.Int("RiderInternalNo");
    const plans::TRider rider = r.Bit("Selected") ? Largest(line, r.Int("HolderInternalNo"), no) : plans::TRider{};
    r["Term"] = rider.RiderTerm;
    r["PremiumPayingTerm"] = rider.RiderPremiumPayingTerm;
    r["SumAssured"] = IsWaiver(no) ? rider.RiderSumAssured : Money();
}

// The plan's option changes the premium, and with it what a waiver covers.
void FollowOption(PlanLine& line, Row o)
{
    if (!o.Woke("SurvivalBenefitOption")) return;
    // Written into the line at once, because Largest reckons the sum of a waiver from the line and
    // not from the dialog.
    line.SurvivalBenefitOption = o.Amount("SurvivalBenefitOption");
    for (const Row& r : o.Lines("Rider").Rows()) {
        const int no = r.Int("RiderInternalNo");
        if (!IsWaiver(no) || r.Amount("SumAssured") <= 0) continue;
        // If no sum can be found for the new option, the waiver keeps the one it has.
        if (const Money waived = Largest(line, r.Int("HolderInternalNo"), no).RiderSumAssured; waived > 0) r["SumAssured"] = waived;
    }
}

void Price(const PlanLine& line, Row r)
{
    if (!r.Woke("Selected") && !r.Woke("Term") && !r.Woke("PremiumPayingTerm") && !r.Woke("SumAssured")) return;
    // It is paid no longer than it lasts. With a longer term it is paid as long as was wanted again.
    if (r.Woke("Selected") || r.Woke("PremiumPayingTerm")) r["PayingTermWanted"] = r.Value("PremiumPayingTerm");
    // With 15 years wanted, a term of 10 gives a PPT of 10, and a term of 20 afterwards gives 15
    // again. The wish is kept in the hidden column, since the visible one loses it to the shorter
    // term.
    r["PremiumPayingTerm"] = std::min(r.Int("PayingTermWanted"), r.Int("Term"));
    if (r.Amount("SumAssured") <= 0) r["SumAssured"] = Money();
    // Priced together with the other ticked rows as they stand in the dialog, not with the riders
    // last taken into the line.
    r["Premium"] = PremiumOf(line, Seen(line, RiderOf(r), &r.In()));
}

// Judges a ticked row beside the others that are ticked. A waiver may go without a sum; for other
// riders it is required. A missing premium is refused only when the same rider at its largest does
// have a price.
void Check(const PlanLine& line, Row r)
{
    if (!r.Bit("Selected")) return;
    const Seen seen(line, RiderOf(r), &r.In());
    WarnOfUnderwriting(line.Plan()->ValidateRider(seen.policy, seen.rider, true));
    const int no = r.Int("RiderInternalNo");
    Refuse(r.Amount("SumAssured") <= 0 && !IsWaiver(no), "Sum Assured must have a value", "SumAssured");
    // Where its rates are not loaded, the premium may be missing. Else it is these terms that have no price.
    Refuse(r.Amount("SumAssured") > 0 && r.Amount("Premium") <= 0 && PremiumOf(line, Seen(line, Largest(line, r.Int("HolderInternalNo"), no))) > 0,
           "Premium must have a value", "Premium");
}
}

// Works on a copy, so the line keeps its own riders. The lives are loaded after the new riders are
// in, so that the copy is complete for the list it now holds.
plans::TPolicyDetail PolicyWith(const PlanLine& line, std::vector<plans::TRider> riders)
{
    plans::TPolicyDetail policy = line;
    policy.Riders = std::move(riders);
    plans::LoadLives(policy);
    return policy;
}

std::optional<Grid> RiderGrid(PlanLine& line)
{
    // A line that still has riders gets the grid even if its plan offers none, or they could not
    // be taken off.
    if (line.Riders.empty() && RidersOfPlan(line.Plan()->traits.planNo).empty()) return {};
    const If ticked{[](Row r) { return r.Bit("Selected"); }};
    Grid grid{.field = {"Rider Options :", "Rider", Ticks,
                        Fields{{"", "Selected", Start{false}},
                               {"Holder", "HolderName", ReadOnly},
                               {"Rider Name", "RiderName", ReadOnly},
                               {"Term", "Term", ticked},
                               {"PPT", "PremiumPayingTerm", ticked},
                               {"Sum Assured", "SumAssured", Format{"#,0"}, ticked},
                               {"Premium", "Premium", ticked},
                               {"", "PayingTermWanted", Hidden, Start{0}},
                               {"", "HolderInternalNo", Hidden},
                               {"", "RiderInternalNo", Hidden}}},
              .fill = [&line](Row o) { Fill(line, o); },
              .rules = {{{"Rider.Selected"}, [&line](Row r) { FollowTick(line, r); }},
                        {{"Rider.Selected", "Rider.Term", "Rider.PremiumPayingTerm", "Rider.SumAssured"}, [&line](Row r) { Price(line, r); }}},
              .check = [&line](Row r) { Check(line, r); },
              .take = [&line](Row o) { Take(line, o); }};
    // Cancer cover is left out because its option stands in another field, so the dialog has no
    // SurvivalBenefitOption to follow. The rule goes to the front, ahead of those that price the
    // rows.
    if (HasOptions(line) && !IsCancerCover(*line.Plan()))
        grid.rules.insert(grid.rules.begin(), {{"SurvivalBenefitOption"}, [&line](Row o) { FollowOption(line, o); }});
    // Where the line has a proposer of its own, he is chosen beside the riders.
    if (!line.People.empty()) grid.rules.push_back({{"ProposerInternalNo"}, [&line](Row o) { FollowProposer(line, o); }});
    return grid;
}

}
