/*
 * Reads policies or their riders with one shared select and adds up what they cover. Both paths go
 * through Read(), which opens the query and hands the rows to the setSumsInForce hook before
 * anyone uses them. Conditions are pasted into the SQL and must use the alias p for the policy,
 * and r for a rider; their values are bound separately.
 */
#include "plans/CoverToday.h"
#include "core/PolicyStatus.h"
#include "core/SumsAssured.h"
#include "plans/RiderTerms.h"
#include "platform/system/Today.h"

namespace plans {

// Empty until it is assigned; until then the sums stay as the query read them.
std::function<void(Database& db, const std::vector<Row>& policies)> setSumsInForce;

static std::unique_ptr<RecordSet> Read(const QString& more, const Values& values)
{
    // The text in `more` goes on right after the select list, so it must begin with " from" or
    // with a comma and further columns.
    auto found = std::make_unique<RecordSet>(Db(), "select p.PolicyPropInternalNo, p.PlanInternalNo, p.PolicyStatus, p.SumAssured, p.AccidentAmount, "
                                                   "case when p.PolicyStatus not in " +
                                                       withoutCover + " then 0 else 1 end as Ended" + more);
    found->Open(values);
    // Has to come after Open(), which gets the rows, and before the callers total them.
    if (setSumsInForce) setSumsInForce(Db(), found->Rows());
    return found;
}

std::unique_ptr<RecordSet> PoliciesToday(const QString& condition, const Values& values)
{
    return Read(" from PolicyProposal as p where " + condition, values);
}

Money AccidentCoverToday(const QString& condition, const Values& values)
{
    Money cover;
    const auto policies = PoliciesToday(condition, values);
    // Ended isn't looked at here: each policy that the condition lets through counts.
    for (const Row& policy : policies->Rows()) cover += policy.Amount("AccidentAmount");
    return cover;
}

Money RiderCoverToday(const QString& condition, Values values)
{
    values.emplace_back("today", Today());
    // The rider's sum is read as Amount because SumAssured already names the policy's sum in the
    // same row. The left join keeps riders whose policy has no transaction; their Date is then
    // null.
    const auto riders = Read(", r.RiderInternalNo, r.SumAssured as Amount, t.Date, p.Mode, p.Premium, "
                             "(select count(*) from PolicyPeriod as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo) as Periods "
                             "from PolicyProposalRider as r join PolicyProposal as p on p.PolicyPropInternalNo = r.PolicyPropInternalNo "
                             "left join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo where " +
                                 riderRuns + "and " + condition,
                             values);
    Money cover;
    for (const Row& row : riders->Rows()) {
        TRider rider{.RiderInternalNo = row.Int("RiderInternalNo"), .RiderSumAssured = row.Amount("Amount")};
        if (row.Has("Periods"))
            Fit(rider, {.PlanInternalNo = row.Int("PlanInternalNo"),
                        .DOC = row.Date("Date"),
                        .Mode = row.Text("Mode"),
                        .SumAssured = row.Amount("SumAssured"),
                        .Premium = row.Amount("Premium")});
        // Added only after Fit() has had its turn, since the stored rider sum may be more than the
        // policy still allows.
        cover += rider.RiderSumAssured;
    }
    return cover;
}

}
