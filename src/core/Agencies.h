#pragma once
#include <QString>

// For a list on the screen, of the agency a: its name and, where another one bears it too, its code. Many agents work for two insurers.
inline const QString agencyInList = "a.AgencyName || case when exists (select 1 from Agency as same where same.AgencyName = a.AgencyName "
                                    "and same.AgencyInternalNo <> a.AgencyInternalNo) then '   ' || a.AgencyCode else '' end";
// All of them, for a tree.
inline const QString agencyTree = "select a.AgencyInternalNo, " + agencyInList + " from Agency as a order by a.AgencyName, a.AgencyCode";
