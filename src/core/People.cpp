#include "core/People.h"
#include "core/LookUps.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <QVariant>

QDate GetBirthDateFor(QDate known, const QVariant& age) { return known.isValid() || age.isNull() ? known : Today().addYears(-age.toInt()); }

QDate GetBirthDateFor(int member)
{
    QSqlQuery row = Db().Run("select BirthDate, Age from Member where MemberInternalNo = :member", {{"member", member}});
    return row.next() ? GetBirthDateFor(Normal(Type::Date, row.value(0)).toDate(), row.value(1)) : QDate();
}

QVariant OwnProposer(int member, QDate commencement) { return member && GetMemberAge(false, member, commencement) >= fullAge ? member : QVariant(); }
