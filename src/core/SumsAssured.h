#pragma once
#include <QString>

// For a query on riders r of policies p: whether the rider covers on the day :today. One without a term of its own runs as long as the policy.
inline const QString riderRuns = " not exists (select 1 from InsuranceTransaction as x where x.TransactionInternalNo = p.PolicyPropInternalNo "
                                 "and r.Term > 0 and AddMonths(x.Date, 12 * r.Term) <= :today) ";

// For a query on policies p: the sum for which a policy was sold, whatever conversions have made of it since.
inline const QString sumSold = "coalesce((select c.SumAssured from ConversionHistory as c where c.PolicyPropInternalNo = p.PolicyPropInternalNo "
                               "order by c.ConversionInternalNo limit 1), p.SumAssured)";
