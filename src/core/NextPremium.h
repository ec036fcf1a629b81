#pragma once
#include <QString>

// For a query on policies p: the premium that falls due on a day, by the terms in their rows or in those of their periods. In some plans a second one
// was agreed, whose day may be some days off.
inline QString PremiumOn(const QString& day, const QString& terms = "p")
{
    return QString("case when %2.Premium2 <> 0 and DaysBetween(p.Premium2DOC, %1) >= -3 then %2.Premium2 else %2.Premium end").arg(day, terms);
}
inline const QString nextPremium = PremiumOn("p.LastUnPaidPremium");
