#include "core/LookUps.h"
#include "core/PolicyStatus.h"
#include "illustration/Steps.h"
#include "lines/LineTable.h"
#include "lines/Price.h"
#include "plans/Timeline.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace illustration {
namespace {

// A pension that is on record without its annuity gets the one that its price buys.
void CompletePension(Line& policy)
{
    const plans::TDMPlan& plan = *policy.Plan();
    if (policy.AnnuityMode.isEmpty()) policy.AnnuityMode = "M";
    if (!policy.AnnuityOptionInternalNo) policy.AnnuityOptionInternalNo = plan.GetDefaultAnnuityOption();
    if (!plan.traits.unitLinked) policy.NCO = policy.SumAssured > 0 ? policy.SumAssured : plan.CalcAnnuityAmount(policy);
}

// A fund goes on from the units that are on record. Without them it is worked out from what was paid.
void FindFund(Line& policy, QDate unpaid, const plans::MissingUnits& missing)
{
    plans::BenefitArgs today = policy;
    today.AsOnDate = Today();
    today.FUP = unpaid;
    if (policy.Terms.HaveChanged()) today.Instalments = policy.Terms.Instalments(policy.DOC, UnpaidFrom(today));
    if (plans::CompleteFund(*policy.Plan(), today, policy.AnnualReturn, missing))
        std::tie(policy.Units, policy.FundInternalNo) = std::tie(today.Units, today.FundInternalNo);
    else
        std::tie(policy.Instalments, policy.TopUps) = std::tie(today.Instalments, today.TopUps);
}

// One whose last premium was missed has vested all the same.
bool IsPensionInForce(plans::BenefitArgs policy, QDate unpaid)
{
    const plans::TDMPlan& plan = *plans::FindPlan(policy.PlanInternalNo);
    std::tie(policy.AsOnDate, policy.FUP) = std::pair(Today(), unpaid);
    return plan.IsAnnuity() && plans::Timeline(policy, plan.traits).IsInForce();
}

bool CoversAfterMaturity(const Line& policy) { return !policy.Plan()->IsAnnuity() && policy.Plan()->GetExtendedCoverYears(policy) > 0; }

bool GoesOnAfter(Money maturity, const Line& policy, QDate unpaid)
{
    plans::BenefitArgs vested = policy;
    vested.FUP = unpaid;
    vested.AsOnDate = policy.Plan()->GetVestingDate(vested);
    if (policy.Units > 0) vested.NAV = plans::GetCurrentNAV(*policy.Plan(), vested, policy.AnnualReturn);
    return CoversAfterMaturity(policy) || plans::LeavesPension(*policy.Plan(), vested, maturity);
}

// Nothing more will come of a policy whose term and cover are over, or that isn't paid any more and has neither a paid-up value nor cover.
bool HasEnded(const Line& policy, const QString& status)
{
    const plans::TDMPlan& plan = *policy.Plan();
    if (policy.Term && !plan.IsAnnuity() && Today() > policy.DOC.addYears(policy.Term + plan.GetExtendedCoverYears(policy))) return true;
    if (!HasStoppedPaying(status)) return false;
    plans::BenefitArgs today = policy;
    today.AsOnDate = Today();
    today.FUP = policy.StoppedOn;
    if (const auto locked = FindLockedFund(plan, today)) return Today() > locked->paidOn;
    // A fund without units on record is worked out from what was paid. Once a policy has lapsed, the insurer may have closed it.
    if (plan.traits.unitLinked && policy.Units == 0 && (status != "L" || plan.IsPastLockIn(today, Today()))) return status == "L";
    plans::CompleteFund(plan, today, policy.AnnualReturn);
    return plan.CalcPaidUpValue(today) <= 0 && CalcCoverInAll(plan, today) <= 0;
}

}

// Nothing but its terms and its day tells it.
bool HasComeOf(std::vector<Line>& unsold, const Line& policy)
{
    const auto terms = [](const Line& line) {
        return std::tie(line.HolderInternalNo, line.PlanInternalNo, line.Term, line.PremiumPayingTerm, line.SumAssured);
    };
    const auto sold = std::ranges::find_if(unsold, [&](const Line& offer) { return terms(offer) == terms(policy) && policy.DOC >= offer.DOC; });
    if (sold == unsold.end()) return false;
    unsold.erase(sold);
    return true;
}

std::vector<Line> StoredPolicies(int member, bool endedToo)
{
    RecordSet policies(Db(), "select p.PolicyPropInternalNo, p.PolicyStatus, " + plans::FirstPrice() + " as FirstNAV, " +
                                 plans::MissingUnits::Columns() + R"(, (select sum(Amount) from Loan
            where PolicyPropInternalNo = p.PolicyPropInternalNo and InterestPaymentInternalNo is null) as LoanAmount,
        (select sum(Amount) from Maturity where PolicyPropInternalNo = p.PolicyPropInternalNo and MaturityType = 'MA') as PaidAtMaturity
        from PolicyProposal as p
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        where (p.HolderInternalNo = :member or p.JointHolderInternalNo = :member) and (:endedToo = 1
            or coalesce(p.PolicyStatus, '') not in ('S', 'C') and not exists (select 1 from Maturity as m
                where m.PolicyPropInternalNo = p.PolicyPropInternalNo and m.MaturityType <> 'MA' and m.MaturityType in )" +
                                 closingClaims + ")) order by t.Date, p.PolicyNo");
    policies.Open({{"member", member}, {"endedToo", int(endedToo)}});
    QVariantList keys;
    for (const Row& found : policies.Rows()) keys << found.Value("PolicyPropInternalNo");
    const auto terms = ledger::ReadTerms(Db(), keys);
    const auto waived = ledger::ReadWaived(Db(), keys);
    std::vector<Line> stored;
    for (const Row& found : policies.Rows()) {
        const int key = found.Int("PolicyPropInternalNo");
        const QString status = found.Text("PolicyStatus");
        Line policy{lines::policyLine.Load(key).at(0)};
        if (!policy.Plan()) continue;
        policy.Key = key;
        policy.IsPrevious = true;
        policy.Terms = terms.value(key);
        policy.Waived = waived.value(key);
        ledger::SetRiders(policy, policy.Riders, policy.Terms);
        policy.Status = status;
        policy.LoanTaken = found.Amount("LoanAmount");
        policy.FirstPrice = found.Amount("FirstNAV");
        const QDate unpaid = GetFirstUnpaidDueDate(key);
        plans::FindShiftedDue(policy, unpaid);
        if (policy.Plan()->traits.unitLinked) FindFund(policy, unpaid, plans::MissingUnits::Of(found));
        plans::BenefitArgs owing = policy;
        owing.FUP = unpaid;
        if ((HasStoppedPaying(status) && !IsPensionInForce(policy, unpaid)) || plans::RestsUnpaid(owing, status)) policy.StoppedOn = unpaid;
        if (policy.StoppedOn.isValid() && policy.Terms.HaveChanged()) ledger::SetTerms(policy, policy.Terms.InForce(Today(), status));
        const bool isPaidOut = found.Has("PaidAtMaturity") && !GoesOnAfter(found.Amount("PaidAtMaturity"), policy, unpaid);
        if (!endedToo && (isPaidOut || HasEnded(policy, status))) continue;
        // The premiums that are waived still buy units when they fall due.
        policy.FirstUnpaid = policy.Waived.last > Today() ? plans::NextDue(policy, Today()) : unpaid;
        if (policy.Plan()->IsAnnuity()) CompletePension(policy);
        stored.push_back(policy);
    }
    return stored;
}

}
