#pragma once
#include <QString>

// For a query on policies p: the premium that is to be paid next. In some plans a second one was agreed; its day may be some days off.
inline const QString nextPremium =
    "case when p.Premium2 <> 0 and DaysBetween(p.Premium2DOC, p.LastUnPaidPremium) >= -3 then p.Premium2 else p.Premium end";
