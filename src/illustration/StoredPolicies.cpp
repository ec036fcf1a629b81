#include "core/LookUps.h"
#include "core/PolicyStatus.h"
#include "illustration/Steps.h"
#include "lines/LineTable.h"
#include "lines/Price.h"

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

}

std::vector<Line> StoredPolicies(int member, bool endedToo)
{
    QSqlQuery policies = Db().Run(R"(select p.PolicyPropInternalNo, p.PolicyStatus from PolicyProposal as p
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        where (p.HolderInternalNo = :member or p.JointHolderInternalNo = :member) and (:endedToo = 1
            or coalesce(p.PolicyStatus, '') not in ('L', 'S', 'C') and not exists (select 1 from Maturity as m
                where m.PolicyPropInternalNo = p.PolicyPropInternalNo and m.MaturityType in ('MA', 'DT', 'ND', 'AD', 'SU')))
        order by t.Date, p.PolicyNo)",
                                  {{"member", member}, {"endedToo", int(endedToo)}});
    std::vector<std::pair<int, QString>> found;
    while (policies.next()) found.push_back({policies.value(0).toInt(), policies.value(1).toString()});
    std::vector<Line> stored;
    for (const auto& [key, status] : found) {
        Line policy{lines::policyLine.Load(key).at(0)};
        if (!policy.Plan()) continue;
        policy.Key = key;
        policy.IsPrevious = true;
        if (HasStoppedPaying(status)) policy.StoppedOn = GetFirstUnpaidDueDate(key);
        if (policy.Plan()->IsAnnuity()) CompletePension(policy);
        stored.push_back(policy);
    }
    return stored;
}

}
