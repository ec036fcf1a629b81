#pragma once
#include <QString>

// For a query on policies p: the premium that falls due on a day. In some plans a second one was agreed, whose day may be some days off.
inline QString PremiumOn(const QString& day)
{
    return "case when p.Premium2 <> 0 and DaysBetween(p.Premium2DOC, " + day + ") >= -3 then p.Premium2 else p.Premium end";
}
inline const QString nextPremium = PremiumOn("p.LastUnPaidPremium");
