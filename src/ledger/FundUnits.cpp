#include "ledger/Follow.h"
#include "ledger/Posting.h"
#include "plans/Plan.h"

namespace ledger {

// Where nobody has named the fund of a policy, it is that of its latest purchase, else the usual one of its plan. That changes with each offer.
static QVariant FundOf(Database& db, Row policy, const std::vector<Row>& units)
{
    Row latest;
    for (const Row& unit : units)
        if (unit.Has("FundInternalNo") && unit.Amount("Purchase") > 0 && (!latest || unit.Date("Date") >= latest.Date("Date"))) latest = unit;
    if (latest) return latest.Value("FundInternalNo");
    return db.Value(
        "select FundInternalNo from PlanNAVReturn where PlanInternalNo = :plan and DefaultFund = 1 order by PlanNAVReturnInternalNo limit 1",
        {{"plan", policy.Value("PlanInternalNo")}});
}

// A deposit that bought units owns one row. That follows when the policy's fund is corrected, but not when its units were sold for those of another.
void KeepUnits(Database& db, RecordSet& set, Row policy, const std::vector<Row>& stored, const std::vector<Row>& deposits)
{
    std::multimap<int, Row> left;    // A deposit of two rows buys units with each.
    Money sum;
    for (const Row& row : stored) {
        if (row.Has("PremiumDepositInternalNo"))
            left.emplace(row.Int("PremiumDepositInternalNo"), row);
        else
            sum += row.Amount("Purchase") - row.Amount("Sale");
    }
    const bool isNamed = policy.Has("FundInternalNo");
    const plans::TDMPlan* plan = isNamed ? nullptr : plans::FindPlan(policy.Int("PlanInternalNo"));
    if (plan && plan->traits.unitLinked) policy["FundInternalNo"] = FundOf(db, policy, stored);
    bool any = !stored.empty();
    for (const Row& deposit : deposits) {
        if (deposit.Amount("Unit") <= 0 || deposit.Has("BounceDate") || !policy.Has("FundInternalNo")) continue;
        const auto known = left.extract(deposit.Int("PremiumDepositInternalNo"));
        const Row row = known ? known.mapped() : set.Add();
        if (!known) {
            row["PolicyPropInternalNo"] = policy.Value("PolicyPropInternalNo");
            row["PolicyProposalUnitInternalNo"] = db.GetNextId("PolicyProposalUnit");
            row["PremiumDepositInternalNo"] = deposit.Value("PremiumDepositInternalNo");
            row["Date"] = policy.Date("Date");
        }
        if (deposit.Has("Date")) row["Date"] = deposit.Date("Date");    // An older book may lack it.
        const auto hasSold = [&](Row other) {
            return other.Has("Sale") && other.Value("FundInternalNo") == row.Value("FundInternalNo") && other.Date("Date") >= row.Date("Date");
        };
        if (!known || (isNamed && std::ranges::none_of(stored, hasSold))) row["FundInternalNo"] = policy.Value("FundInternalNo");
        row["Purchase"] = deposit.Amount("Unit");
        row["Sale"] = 0;
        sum += deposit.Amount("Unit");
        any = true;
    }
    for (const auto& [key, row] : left) set.Remove(row);
    if (any) policy["Unit"] = sum;
}

// The sum is kept while there are rows to add up; without the last one nothing is left.
void FollowUnit(Database& db, Row unit)
{
    if (unit.IsRemoved())
        db.Run("update PolicyProposal set Unit = 0 where PolicyPropInternalNo = :policy", {{"policy", unit.Value("PolicyPropInternalNo")}});
}

}
