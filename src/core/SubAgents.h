#pragma once
#include <QString>

// For a query on the sub-agent s: his name, and where he shares it with another one, his agency.
inline const QString subAgentName =
    "s.Name || case when s.Name <> 'Others' and exists (select 1 from SubAgency as same where same.Name = s.Name "
    "and same.SubAgencyInternalNo <> s.SubAgencyInternalNo) then coalesce((select '   ' || own.AgencyName || ' ' || own.AgencyCode "
    "from Agency as own where own.AgencyInternalNo = s.AgencyInternalNo), '') else '' end";
