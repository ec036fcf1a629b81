#include "plans/CoverToday.h"
#include "core/PolicyStatus.h"
#include "core/SumsAssured.h"
#include "platform/system/Today.h"

namespace plans {

std::function<void(Database& db, const std::vector<Row>& policies)> setSumsInForce;

static std::unique_ptr<RecordSet> Read(const QString& more, const Values& values)
{
    auto found = std::make_unique<RecordSet>(Db(), "select p.PolicyPropInternalNo, p.PlanInternalNo, p.PolicyStatus, p.SumAssured, p.AccidentAmount, "
                                                   "case when p.PolicyStatus not in " +
                                                       withoutCover +
                                                       " then 0 else 1 end as Ended, (select count(*) from ConversionHistory as c "
                                                       "where c.PolicyPropInternalNo = p.PolicyPropInternalNo) as Conversions" +
                                                       more);
    found->Open(values);
    std::vector<Row> converted = found->Rows();
    std::erase_if(converted, [](Row policy) { return !policy.Has("Conversions"); });
    if (setSumsInForce && !converted.empty()) setSumsInForce(Db(), converted);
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
    for (const Row& policy : policies->Rows()) cover += policy.Amount("AccidentAmount");
    return cover;
}

Money RiderCoverToday(const QString& condition, Values values)
{
    values.emplace_back("today", Today());
    const auto riders = Read(", r.SumAssured as Amount from PolicyProposalRider as r join PolicyProposal as p "
                             "on p.PolicyPropInternalNo = r.PolicyPropInternalNo where " +
                                 riderRuns + "and " + condition,
                             values);
    Money cover;
    for (const Row& rider : riders->Rows()) {
        const Money sum = rider.Amount("Amount");
        cover += rider.Has("Conversions") ? std::min(sum, rider.Amount("SumAssured")) : sum;
    }
    return cover;
}

}
