#pragma once
#include "core/PolicyStatus.h"
#include <QString>

class QVariant;

// Whom a box offers that chooses a person. The birth date tells namesakes apart.
inline const QString peopleInUse = "select MemberInternalNo, Name, BirthDate from Member where InUse = 1 order by Name";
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
