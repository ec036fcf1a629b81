#include "core/Amounts.h"
#include "core/LookUps.h"
#include "lines/Checks.h"
#include "lines/Riders.h"
#include "lines/options/OptionLines.h"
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
            for (const Row& r : others->Rows())
                if (r.Bit("Selected") && !IsSame(RiderOf(r), rider)) riders.push_back(RiderOf(r));
        riders.push_back(rider);
        policy = PolicyWith(line, riders);
        this->rider = policy.Riders.back();
        policy.Riders.pop_back();
    }
    plans::TPolicyDetail policy;
    plans::TRider rider;
};

// The most that a life may have of a rider.
plans::TRider Largest(const Line& line, int life, int no)
{
    Seen seen(line, {.HolderInternalNo = life, .RiderInternalNo = no});
    plans::TRider& rider = seen.rider;
    rider.RiderTerm = line.plan->GetRiderDefaultTerm(seen.policy, rider);
    rider.RiderPremiumPayingTerm = line.plan->GetRiderDefaultPPT(seen.policy, rider);
    rider.RiderSumAssured = line.plan->GetRiderMaxSA(seen.policy, rider, line.of.InHand);
    return rider;
}

bool IsOffered(const Line& line, const plans::TRider& largest)
{
    if (largest.RiderInternalNo == plans::accidentRider && line.of.AccidentAmount >= 1) return false;
    Seen seen(line, largest);
    seen.policy.Riders = {{.HolderInternalNo = largest.HolderInternalNo, .RiderInternalNo = plans::termRider}};    // others may rest on it
    return line.plan->ValidateRider(seen.policy, seen.rider).empty();
}

Money PremiumOf(const Line& line, const Seen& seen)
{
    return seen.rider.RiderSumAssured > 0 ? RoundAmount(line.plan->CalcRiderPremium(seen.policy, seen.rider)) : Money();
}

std::vector<int> Lives(const Line& line)
{
    std::vector<int> lives;
    const auto add = [&](int life) {
        if (life > 0 && std::ranges::find(lives, life) == lives.end()) lives.push_back(life);
    };
    add(line.of.HolderInternalNo);
    if (line.plan->traits.switches.FMultiMember)
        for (const plans::THolderDetail& member : line.of.Members) add(member.HolderInternalNo);
    return lives;
}

void Take(Line& line, Row o)
{
    for (const Row& r : o.Lines("Rider").Rows()) {
        const plans::TRider rider = RiderOf(r);
        std::erase_if(line.of.Riders, [&](const auto& old) { return IsSame(old, rider); });
        if (r.Bit("Selected")) line.of.Riders.push_back(rider);
    }
    // A life that is no longer covered takes its riders along.
    const std::vector<int> lives = Lives(line);
    if (line.plan->traits.switches.FMultiMember)
        std::erase_if(line.of.Riders, [&](const auto& rider) { return std::ranges::find(lives, rider.HolderInternalNo) == lives.end(); });
}

// What the line has, also when it couldn't be taken anew, and what else it can have, at the most and with its price.
void Show(const Line& line, Row o)
{
    RecordSet& set = o.Lines("Rider");
    for (const Row& r : set.Rows()) set.Remove(r);
    RecordSet ofPlan(Db(), "select r.RiderInternalNo, r.Name from InsurancePlanRider p join Rider r on r.RiderInternalNo = p.RiderInternalNo "
                           "where p.PlanInternalNo = :plan order by r.RiderInternalNo");
    ofPlan.Open({{"plan", line.plan->traits.planNo}});
    for (const int life : Lives(line))
        for (const Row& kind : ofPlan.Rows()) {
            plans::TRider rider = Largest(line, life, kind.Int("RiderInternalNo"));
            const auto chosen = std::ranges::find_if(line.of.Riders, [&](const auto& r) { return IsSame(r, rider); });
            const bool isChosen = chosen != line.of.Riders.end();
            if (isChosen)
                rider = *chosen;
            else if (IsOffered(line, rider))
                rider.RiderPremium = PremiumOf(line, Seen(line, rider));
            else
                continue;
            if (!isChosen && line.of.IsQuoted && rider.RiderPremium <= 0) continue;    // A rider without a rate is not offered.
            set.Add({{"Selected", isChosen},
                     {"HolderName", GetMemberDisplayName(life)},
                     {"RiderName", Tr(kind.Text("Name"))},
                     {"Term", rider.RiderTerm},
                     {"PremiumPayingTerm", rider.RiderPremiumPayingTerm},
                     {"SumAssured", QVariant::fromValue(rider.RiderSumAssured)},
                     {"Premium", QVariant::fromValue(rider.RiderPremium)},
                     {"HolderInternalNo", life},
                     {"RiderInternalNo", rider.RiderInternalNo}});
        }
}

void Fill(Line& line, Row o)
{
    Take(line, o);
    Show(line, o);
}

// A waiver insures the proposer. With another one it has another price, and without one it isn't offered.
void FollowProposer(Line& line, Row o)
{
    if (!o.Woke("ProposerInternalNo")) return;
    Take(line, o);
    line.of.ProposerInternalNo = o.Int("ProposerInternalNo");
    plans::LoadLives(line.of);
    PriceRiders(line.of);
    Show(line, o);
}

void FollowTick(const Line& line, Row r)
{
    if (!r.Woke("Selected")) return;
    const int no = r.Int("RiderInternalNo");
    const plans::TRider rider = r.Bit("Selected") ? Largest(line, r.Int("HolderInternalNo"), no) : plans::TRider{};
    r["Term"] = rider.RiderTerm;
    r["PremiumPayingTerm"] = rider.RiderPremiumPayingTerm;
    r["SumAssured"] = IsWaiver(no) ? rider.RiderSumAssured : Money();
}

void Price(const Line& line, Row r)
{
    if (!r.Woke("Selected") && !r.Woke("Term") && !r.Woke("PremiumPayingTerm") && !r.Woke("SumAssured")) return;
    if (r.Int("PremiumPayingTerm") > r.Int("Term")) r["PremiumPayingTerm"] = r.Int("Term");
    if (r.Amount("SumAssured") <= 0) r["SumAssured"] = Money();
    r["Premium"] = PremiumOf(line, Seen(line, RiderOf(r), &r.In()));
}

void Check(const Line& line, Row r)
{
    if (!r.Bit("Selected")) return;
    const Seen seen(line, RiderOf(r), &r.In());
    WarnOfUnderwriting(line.plan->ValidateRider(seen.policy, seen.rider, true));
}
}

plans::TPolicyDetail PolicyWith(const Line& line, std::vector<plans::TRider> riders)
{
    plans::TPolicyDetail policy = line.of;
    policy.Riders = std::move(riders);
    plans::LoadLives(policy);
    return policy;
}

std::optional<Grid> RiderGrid(Line& line)
{
    if (!Db().Int("select count(*) from InsurancePlanRider where PlanInternalNo = :plan", {{"plan", line.plan->traits.planNo}})) return {};
    const If ticked{[](Row r) { return r.Bit("Selected"); }};
    Grid grid{.field = {"Rider Options :", "Rider", Ticks,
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
    // Where the line has a proposer of its own, he is chosen beside the riders.
    if (!line.of.People.empty()) grid.rules.push_back({{"ProposerInternalNo"}, [&line](Row o) { FollowProposer(line, o); }});
    return grid;
}

}
