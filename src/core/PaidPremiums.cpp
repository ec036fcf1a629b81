#include "core/PaidPremiums.h"

QString PremiumsWithProposals()
{
    return R"((
        select o.PolicyPropInternalNo, began.Date as DueDate, o.Premium as PremiumAmount, o.DepositDate as PaidOn
        from Proposal o
        join InsuranceTransaction began on began.TransactionInternalNo = o.PolicyPropInternalNo
        where o.DepositDate is not null and not exists (select 1 from Proposal e where e.PolicyPropInternalNo = o.PolicyPropInternalNo
            and e.DepositDate is not null and e.ProposalInternalNo < o.ProposalInternalNo) and not exists (select 1 from PremiumDue u where u.PolicyPropInternalNo = o.PolicyPropInternalNo
            and u.DueDate = began.Date and (u.PremiumDepositInternalNo is not null or u.AdjustAmount < u.PremiumAmount))
    ))";
}

QString PaidPremiums()
{
    return R"((
        select u.PolicyPropInternalNo, u.DueDate, u.PremiumAmount, paid.Date as PaidOn
        from PremiumDue u
        join InsuranceTransaction paid on paid.TransactionInternalNo = u.PremiumDepositInternalNo
        union all
        select * from )" +
           PremiumsWithProposals() + " as first)";
}
