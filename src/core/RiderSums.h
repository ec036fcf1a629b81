#pragma once
#include <QString>

// For a query on riders r of policies p: what a rider covers. A conversion doesn't name the riders, and none covers more than what it has left of the
// policy.
inline const QString riderSum = "case when r.SumAssured > p.SumAssured and exists (select 1 from ConversionHistory as c "
                                "where c.PolicyPropInternalNo = p.PolicyPropInternalNo) then p.SumAssured else r.SumAssured end";
