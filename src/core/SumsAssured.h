#pragma once
#include <QString>

// For a query on riders r of policies p: whether the rider covers on the day :today. One without a term of its own runs as long as the policy.
inline const QString riderRuns = " not exists (select 1 from InsuranceTransaction as x where x.TransactionInternalNo = p.PolicyPropInternalNo "
                                 "and r.Term > 0 and AddMonths(x.Date, 12 * r.Term) <= :today) ";
