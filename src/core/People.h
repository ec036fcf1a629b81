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
// The birth date from which ages are reckoned, for a query that names this `member`. Of some people only an age is known: they have an assumed birth
// date, which never moves. It isn't theirs, so nothing shows it, wishes on it or advises by it. Member.BirthDate alone is for that.
inline QString BirthDateForAges(const QString& member) { return "coalesce(" + member + ".BirthDate, " + member + ".AssumedBirthDate)"; }
QDate GetBirthDateForAges(int member);
// Who proposes a policy on this life unless somebody else is named: an adult himself. Null for a child.
QVariant OwnProposer(int member, QDate commencement);
