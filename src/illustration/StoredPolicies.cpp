#include "core/LookUps.h"
#include "core/PolicyStatus.h"
#include "illustration/Steps.h"
#include "lines/Price.h"
#include "plans/Timeline.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"

namespace illustration {
namespace {

// A pension that is on record without its annuity gets the one that its price buys.
void CompletePension(Line& policy)
{
    const plans::TDMPlan& plan = *policy.Plan();
    if (const plans::BenefitArgs& held = policy.Stored->args; held.NCO > 0)    // A part of its price was taken in cash.
        std::tie(policy.NCO, policy.Annuity) = std::tie(held.NCO, held.Annuity);
    else if (!plan.traits.unitLinked)
        policy.NCO = policy.SumAssured > 0 ? policy.SumAssured : plan.CalcAnnuityAmount(policy);
}

// A fund goes on from the units that are on record, of a holder who has died from those that he left. Without them it is worked out from what was
// paid.
void FindFund(Line& policy)
{
    const plans::BenefitArgs today = policy.Stored->today.ForProjection();
    std::tie(policy.Units, policy.NAV) = std::tie(today.Units, today.NAV);
    policy.Instalments = today.Units == 0 ? today.Instalments : std::vector<plans::Flow>();
    policy.AnnualReturn = policy.Stored->AnnualReturn();
}

// The policy on the terms of its next premium. Each year is valued on its own day.
Line LineOf(std::shared_ptr<const PolicyOverTime> stored)
{
    Line policy{lines::PlanLine{stored->args}};
    policy.AsOnDate = policy.FUP = {};
    policy.NCO = {};
    policy.Key = policy.StoredKey;
    policy.IsPrevious = true;
    policy.Terms = stored->terms;
    policy.Status = stored->status;
    policy.Premium2 = policy.Terms.On(stored->unpaid).premium2;
    policy.Stored = std::move(stored);
    if (policy.Plan() && policy.Plan()->traits.unitLinked) FindFund(policy);
    return policy;
}

// Premiums that were missed end it for less. A pension whose last one was missed has vested all the same.
bool HasStoppedEarly(const PolicyOverTime& policy)
{
    const bool hasVested = policy.IsAnnuity() && plans::Timeline(policy.today.args, policy.plan->traits).IsInForce();
    return policy.HasStopped() ? !hasVested : !policy.IsPaidOn();
}

// Nothing more will come of a policy whose term and cover are over, of a pension that has vested in cash, or of a policy that isn't paid any more
// and has neither a paid-up value nor cover.
bool HasEnded(const PolicyOverTime& policy)
{
    const bool vestedInCash = policy.IsAnnuity() && Today() > policy.Matures() && !policy.GetsPension();
    if (policy.IsOver() || vestedInCash) return true;
    if (!policy.HasStopped() || policy.fundEndsOn.isValid()) return false;
    const plans::BenefitArgs& today = policy.today.args;
    return policy.plan->CalcPaidUpValue(today) <= 0 && CalcCoverInAll(*policy.plan, today) <= 0;
}

}

// Nothing but its terms and its day tells it. A policy may begin before it was offered, since its holder was younger then: its proposal came later.
bool HasComeOf(std::vector<Line>& unsold, const Line& policy)
{
    constexpr LookUp<QDate, int> ProposedOn{"select max(t.Date) from Proposal as o join InsuranceTransaction as t "
                                            "on t.TransactionInternalNo = o.ProposalInternalNo where o.PolicyPropInternalNo = :policy"};
    const auto cover = [](const Line& line) { return std::tie(line.HolderInternalNo, line.PlanInternalNo, line.SumAssured); };
    // Where a plan ends at a certain age, a birthday between offer and commencement makes it a year shorter.
    const auto isAlike = [&](const Line& offer, int Line::*years) {
        return offer.*years == policy.*years || offer.Age() + offer.*years == policy.Age() + policy.*years;
    };
    const auto sold = std::ranges::find_if(unsold, [&](const Line& offer) {
        return cover(offer) == cover(policy) && isAlike(offer, &Line::Term) && isAlike(offer, &Line::PremiumPayingTerm) &&
               (policy.DOC >= offer.DOC || ProposedOn(policy.Key) >= offer.DOC);
    });
    if (sold == unsold.end()) return false;
    unsold.erase(sold);
    return true;
}

std::vector<Line> StoredPolicies(int member, bool endedToo)
{
    const auto policies = ReadForWorth("(p.HolderInternalNo = :member or p.JointHolderInternalNo = :member) and (:endedToo = 1"
                                       " or coalesce(p.PolicyStatus, '') not in ('S', 'C') and not exists (select 1 from Maturity as m"
                                       " where m.PolicyPropInternalNo = p.PolicyPropInternalNo and m.MaturityType <> 'MA' and " +
                                           ClosesPolicy("m") + ")) order by t.Date, p.PolicyNo",
                                       {{"member", member}, {"endedToo", int(endedToo)}});
    const QVariantList keys = KeysOf(policies->Rows(), "PolicyPropInternalNo");
    const auto parts = ReadParts(keys);
    const auto waived = ledger::ReadWaived(Db(), keys);
    std::vector<Line> stored;
    for (const Row& found : policies->Rows()) {
        const int key = found.Int("PolicyPropInternalNo");
        Line policy = LineOf(std::make_shared<PolicyOverTime>(found, parts.value(key)));
        if (!policy.Plan()) continue;
        policy.Waived = waived.value(key);
        if (found.Has("EndedOn")) policy.Waived = {found.Date("EndedOn"), QDate(9999, 1, 1)};    // A death has ended its premiums.
        policy.LoanTaken = found.Amount("LoanAmount");
        const QDate unpaid = policy.Stored->unpaid;
        policy.CostsNothing = !unpaid.isValid() || policy.Waived.last > Today();
        plans::FindShiftedDue(policy, unpaid);
        if (HasStoppedEarly(*policy.Stored)) policy.StoppedOn = unpaid;
        if (policy.StoppedOn.isValid()) policy.Terms.Put(policy, Today(), policy.Status);    // It never comes to the terms of its next premium.
        const bool isPaidOut = found.Has("PaidAtMaturity") && !policy.Stored->GoesOnAfter(found.Amount("PaidAtMaturity"));
        if (!endedToo && (isPaidOut || HasEnded(*policy.Stored))) continue;
        if (policy.Plan()->IsAnnuity()) CompletePension(policy);
        stored.push_back(policy);
    }
    return stored;
}

}
