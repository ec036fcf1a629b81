#pragma once
#include "core/PolicyStatus.h"
#include <QVariant>

class Database;

// For a query on the family f: where it lives, to tell it from others of its name. Of two in one town, the first line of the address helps.
inline const QString familyPlace =
    "(select case when exists (select 1 from Family as other join Address as town on town.AddressInternalNo = other.AddressInternalNo "
    "where other.Name = f.Name and other.FamilyInternalNo <> f.FamilyInternalNo and coalesce(town.City, '') = coalesce(place.City, '')) "
    "then trim(coalesce(place.City, '') || '  ' || coalesce(place.Add1, '')) else place.City end "
    "from Address as place where place.AddressInternalNo = f.AddressInternalNo)";
// Its name where there is no room for a second column, such as in a tree. Most names need nothing more.
inline const QString familyInTree = "f.Name || case when exists (select 1 from Family as same where same.Name = f.Name and same.FamilyInternalNo <> "
                                    "f.FamilyInternalNo) then '   ' || coalesce(" +
                                    familyPlace + ", '') else '' end";

// What a box offers that chooses a person: all members m who meet a condition. The birth date and the family tell namesakes apart.
inline QString PeopleWho(const QString& condition)
{
    return "select m.MemberInternalNo, m.Name, m.BirthDate, " + familyInTree +
           " as FamilyName from Member as m left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo where " + condition +
           " order by m.Name, m.MemberInternalNo";
}
inline const QString peopleInUse = PeopleWho("m.InUse = 1");

// The keys of all prospective clients. In older books those who have become clients since still have the record that they had as prospects.
inline const QString currentProspects = "(select ProspectiveClientInternalNo from ProspectiveClient where ProspectiveClientInternalNo not in "
                                        "(select MemberInternalNo from Client))";

// The birth date from which ages are reckoned, for a query that names this `member`. Of some people only an age is known: they have an assumed birth
// date, which never moves. It isn't theirs, so nothing shows it, wishes on it or advises by it. Member.BirthDate alone is for that.
inline QString BirthDateForAges(const QString& member) { return "coalesce(" + member + ".BirthDate, " + member + ".AssumedBirthDate)"; }

// The keys of all who have died, and of those who have no wedding to celebrate any more, for queries that don't read their records. A widow may have
// married again.
inline const QString peopleWhoDied = "(select MemberInternalNo from Member where DiedOn is not null)";
inline const QString widowedPeople =
    "(select widow.MemberInternalNo from Member as widow join Member as late on late.MemberInternalNo = widow.WidowOf "
    "left join Client as c on c.MemberInternalNo = widow.MemberInternalNo "
    "left join ProspectiveClient as q on q.ProspectiveClientInternalNo = widow.MemberInternalNo "
    "where coalesce(coalesce(c.WeddingAnniversary, q.WeddingAnniversary) <= late.DiedOn, true))";
// For a query on the family f: to whom its letters go, by the Name or the PrintName. If the one has died after whom it is called, that is the eldest
// who lives; null: nobody lives there.
inline QString FamilyAddressee(const QString& name)
{
    return "(select case when exists (select 1 from Member as named where named.FamilyInternalNo = f.FamilyInternalNo and named.DiedOn is not null "
           "and (named.Name = f.Name or named.PrintName = f.PrintName)) then eldest." +
           name + " else f." + name +
           " end from Member as eldest where eldest.FamilyInternalNo = f.FamilyInternalNo and eldest.DiedOn is null order by " +
           BirthDateForAges("eldest") + " nulls last, eldest.MemberInternalNo limit 1)";
}
inline const QString familyAddressee = FamilyAddressee("PrintName");
// The keys in such a list, for a query that is given them as a value.
QVariantList KeysIn(Database& db, const QString& people);

inline constexpr int fullAge = 18;
// Who pays the premiums of the policy p on a day, for a query that knows its holder as h: he himself. Those of a child the proposer pays as long as
// he lives.
inline QString PayerOn(const QString& day)
{
    return QString("case when p.ProposerInternalNo is not null and AddMonths(%1, %2) > %3 and not exists (select 1 from Member as late "
                   "where late.MemberInternalNo = p.ProposerInternalNo and late.DiedOn < %3) then p.ProposerInternalNo else p.HolderInternalNo end")
        .arg(BirthDateForAges("h"), QString::number(12 * fullAge), day);
}
QDate GetBirthDateForAges(int member);
// Who proposes a policy on this life unless somebody else is named: an adult himself. Null for a child.
QVariant OwnProposer(int member, QDate commencement);
