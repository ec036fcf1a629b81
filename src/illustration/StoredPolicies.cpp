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
    QSqlQuery keys = Db().Run(R"(select p.PolicyPropInternalNo from PolicyProposal as p
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        where (p.HolderInternalNo = :member or p.JointHolderInternalNo = :member) and (:endedToo = 1 or not exists (select 1 from Maturity as m
            where m.PolicyPropInternalNo = p.PolicyPropInternalNo and m.MaturityType in ('MA', 'DT', 'ND', 'AD', 'SU')))
        order by t.Date, p.PolicyNo)",
                              {{"member", member}, {"endedToo", int(endedToo)}});
    std::vector<int> found;
    while (keys.next()) found.push_back(keys.value(0).toInt());
    std::vector<Line> stored;
    for (const int key : found) {
        Line policy{lines::policyLine.Load(key).at(0)};
        if (!policy.Plan()) continue;
        policy.Key = key;
        policy.IsPrevious = true;
        if (policy.Plan()->IsAnnuity()) CompletePension(policy);
        stored.push_back(policy);
    }
    return stored;
}

}
