#include "reports/common/PolicyRows.h"
#include "core/Modes.h"

namespace reports {

QString JoinPolicy(const QString& to)
{
    return " join PolicyProposal as p on p.PolicyPropInternalNo = " + to + R"(.PolicyPropInternalNo
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo
        join Member as h on h.MemberInternalNo = p.HolderInternalNo
        join Family as f on f.FamilyInternalNo = h.FamilyInternalNo
        left join Branch as b on b.BranchInternalNo = p.BranchInternalNo
        left join Client as c on c.MemberInternalNo = h.MemberInternalNo
        left join Address as a on a.AddressInternalNo = f.AddressInternalNo
        left join Address as o on o.AddressInternalNo = c.OfficeAddressInternalNo
        left join Address as l on l.AddressInternalNo =
            case c.CommunicateAt when 'R' then f.AddressInternalNo when 'O' then c.OfficeAddressInternalNo else c.PermanentAddressInternalNo end )";
}

QString PolicyColumns()
{
    return R"(p.PolicyPropInternalNo, p.HolderInternalNo, f.FamilyInternalNo, p.PlanInternalNo, p.PolicyNo, t.Date as DOC, i.PlanNo, p.Term,
        p.PremiumPayiTerm, p.Mode, p.ECS, p.SumAssured, p.Premium, p.Premium2, p.Premium2DOC, p.AgencyCode, b.BranchNo,
        h.PrintName as HolderName, f.PrintName as FamilyName, coalesce(nullif(o.Cellular, ''), a.Cellular) as Mobile)";
}

QString PlanText(Row policy) { return policy.Text("PlanNo") + '/' + policy.Text("Term") + '/' + policy.Text("PremiumPayiTerm"); }
QString ModeText(Row policy) { return GetModeName(policy.Text("Mode"), policy.Bit("ECS")); }

QString AgencyText(Row policy)
{
    const QString code = policy.Text("AgencyCode").trimmed();
    return code.isEmpty() ? "OTHERS" : code;
}

QString BranchAgencyText(Row policy) { return (policy.Has("BranchNo") ? policy.Text("BranchNo") + '/' : "") + AgencyText(policy); }

}
