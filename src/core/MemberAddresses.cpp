#include "core/MemberAddresses.h"
#include "platform/data/Database.h"

QString JoinAddresses(const QString& member)
{
    return QString(R"(
    left join Client as c on c.MemberInternalNo = %1.MemberInternalNo
    left join Family as f on f.FamilyInternalNo = %1.FamilyInternalNo
    left join ProspectiveClient as Prospect on Prospect.ProspectiveClientInternalNo = %1.MemberInternalNo and c.MemberInternalNo is null
    left join Address as Home on Home.AddressInternalNo = coalesce(f.AddressInternalNo, Prospect.AddressInternalNo)
    left join Address as Office on Office.AddressInternalNo = c.OfficeAddressInternalNo
    left join Address as Permanent on Permanent.AddressInternalNo = c.PermanentAddressInternalNo
    left join Address as Letter on Letter.AddressInternalNo = case c.CommunicateAt when 'R' then f.AddressInternalNo
        when 'O' then c.OfficeAddressInternalNo when 'P' then c.PermanentAddressInternalNo
        else coalesce(Prospect.AddressInternalNo, f.AddressInternalNo) end
    )")
        .arg(member);
}

static QString OwnOrHome(const char* column)
{
    return QString("coalesce(nullif(Office.%1, ''), nullif(Prospect.%1, ''), nullif(Home.%1, ''), Permanent.%1)").arg(column);
}

QString MobileOfMember() { return OwnOrHome("Cellular"); }
QString EmailOfMember() { return OwnOrHome("Email"); }

QString GetMemberMobileNo(int member)
{
    return Db()
        .Value("select " + MobileOfMember() + " from Member m" + JoinAddresses() + "where m.MemberInternalNo = :member", {{"member", member}})
        .toString();
}
