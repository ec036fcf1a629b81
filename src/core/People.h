#pragma once
#include "core/PolicyStatus.h"
#include <QString>

class QVariant;

// What a box offers that chooses a person: all members m who meet a condition. The birth date and the family tell namesakes apart.
inline QString PeopleWho(const QString& condition)
{
    return "select m.MemberInternalNo, m.Name, m.BirthDate, f.Name as FamilyName from Member as m "
           "left join Family as f on f.FamilyInternalNo = m.FamilyInternalNo where " +
           condition + " order by m.Name, m.MemberInternalNo";
}
inline const QString peopleInUse = PeopleWho("m.InUse = 1");
// The keys of all on whose policy a death was claimed.
inline const QString peopleWhoDied = "(select HolderInternalNo from PolicyProposal as p join Maturity as x "
                                     "on x.PolicyPropInternalNo = p.PolicyPropInternalNo where x.MaturityType in " +
                                     deathClaims + ')';

inline constexpr int fullAge = 18;
// The birth date by which a plan values a life. Of some people only the age is known, and they are taken to have it since today.
QDate GetBirthDateFor(QDate known, const QVariant& age);
QDate GetBirthDateFor(int member);
// Who proposes a policy on this life unless somebody else is named: an adult himself. Null for a child.
QVariant OwnProposer(int member, QDate commencement);
