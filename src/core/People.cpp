#include "core/People.h"
#include "core/LookUps.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

QVariantList KeysIn(Database& db, const QString& people)
{
    QVariantList keys;
    for (QSqlQuery found = db.Run("select distinct MemberInternalNo from Member where MemberInternalNo in " + people); found.next();)
        keys << found.value(0);
    return keys;
}

QDate GetBirthDateFor(QDate known, const QVariant& age) { return known.isValid() || age.isNull() ? known : Today().addYears(-age.toInt()); }

QDate GetBirthDateFor(int member)
{
    QSqlQuery row = Db().Run("select BirthDate, Age from Member where MemberInternalNo = :member", {{"member", member}});
    return row.next() ? GetBirthDateFor(Normal(Type::Date, row.value(0)).toDate(), row.value(1)) : QDate();
}

QVariant OwnProposer(int member, QDate commencement) { return member && GetMemberAge(false, member, commencement) >= fullAge ? member : QVariant(); }
