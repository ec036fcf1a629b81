/*
 * Supplies SQL subqueries on PolicyPeriod for queries whose policy row is named p.
 */
#include "core/PolicyPeriods.h"
#include "core/PolicyStatus.h"

QString AsSold(const QString& column)
{
    return QString("coalesce((select sold.%1 from PolicyPeriod as sold where sold.PolicyPropInternalNo = p.PolicyPropInternalNo "
                   "and sold.PeriodNo = 1), p.%1)")
        .arg(column);
}

QString PeriodOn(const QString& day)
{
    // Period 1 qualifies whatever its FromDate, so a day before it begins gives 1, not null.
    return "(select max(held.PeriodNo) from PolicyPeriod as held where held.PolicyPropInternalNo = p.PolicyPropInternalNo and (held.PeriodNo = 1 "
           "or (held.FromDate <= " +
           day + " and (p.PolicyStatus in ('I', 'F') or coalesce(held.FromDate <= " + FirstUnpaid() + ", true)))))";
}
