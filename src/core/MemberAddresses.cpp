/*
 * Builds the SQL by which queries reach a member's addresses, and the columns to select from them.
 * The column expressions use the table names that JoinAddresses introduces, so they work only in a
 * query that has its joins. GetMemberMobileNo puts both together for one member.
 */
#include "core/MemberAddresses.h"
#include "platform/data/Database.h"

// An office or a permanent address that was chosen for letters, but never entered, is none. A telephone number alone takes no letter.
static QString IsKnown(const char* address)
{
    // Without coalesce a single null line would make the whole text null, and an address with a
    // city would count as not entered.
    return QString("coalesce(%1.Add1, '') || coalesce(%1.Add2, '') || coalesce(%1.Add3, '') || coalesce(%1.City, '') <> ''").arg(address);
}

QString JoinAddresses(const QString& member)
{
    // Prospect is joined only where there is no client record, so what a client left behind as a
    // prospect can't take over.
    return QString(R"(
    left join Client as c on c.MemberInternalNo = %1.MemberInternalNo
    left join Family as f on f.FamilyInternalNo = %1.FamilyInternalNo
    left join ProspectiveClient as Prospect on Prospect.ProspectiveClientInternalNo = %1.MemberInternalNo and c.MemberInternalNo is null
    left join Address as Home on Home.AddressInternalNo = coalesce(f.AddressInternalNo, Prospect.AddressInternalNo)
    left join Address as Office on Office.AddressInternalNo = c.OfficeAddressInternalNo
    left join Address as Permanent on Permanent.AddressInternalNo = c.PermanentAddressInternalNo
    left join Address as Letter on Letter.AddressInternalNo = case
        when c.CommunicateAt = 'O' and %2 then Office.AddressInternalNo
        when c.CommunicateAt = 'P' and %3 then Permanent.AddressInternalNo
        else coalesce(Prospect.AddressInternalNo, f.AddressInternalNo) end
    )")
        .arg(member, IsKnown("Office"), IsKnown("Permanent"));
}

static QString OwnOrHome(const char* column)
{
    // nullif turns an empty text into null, so that coalesce goes on to the next address.
    return QString("coalesce(nullif(Office.%1, ''), nullif(Prospect.%1, ''), nullif(Home.%1, ''), Permanent.%1)").arg(column);
}

QString MobileOfMember() { return OwnOrHome("Cellular"); }
QString EmailOfMember() { return OwnOrHome("Email"); }

QString ChosenPhones(const QString& prefix)
{
    // Any other CommunicateAt leaves the case null, and the number comes from Letter.
    const QString phone = "coalesce(nullif(case c.CommunicateAt when 'O' then Office.%1 when 'P' then Permanent.%1 end, ''), Letter.%1) as %2%1";
    return phone.arg("Phone1", prefix) + ", " + phone.arg("Phone2", prefix);
}

QString GetMemberMobileNo(int member)
{
    return Db()
        .Value("select " + MobileOfMember() + " from Member m" + JoinAddresses() + "where m.MemberInternalNo = :member", {{"member", member}})
        .toString();
}
