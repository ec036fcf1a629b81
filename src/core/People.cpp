/*
 * Answers from the database who is in a list, how old somebody counts as, and whether he can
 * propose for himself.
 */
#include "core/People.h"
#include "core/LookUps.h"

QVariantList KeysIn(Database& db, const QString& people)
{
    return db.Column("select distinct MemberInternalNo from Member where MemberInternalNo in " + people);
}

QDate GetBirthDateForAges(int member)
{
    return Db().Date("select " + BirthDateForAges("m") + " from Member as m where m.MemberInternalNo = :member", {{"member", member}});
}

// Without a member the age isn't looked up.
QVariant OwnProposer(int member, QDate commencement) { return member && GetMemberAge(false, member, commencement) >= fullAge ? member : QVariant(); }
