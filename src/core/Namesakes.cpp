#include "core/Namesakes.h"
#include "platform/data/Database.h"

MemberFound MemberNamed(const QString& name, int life)
{
    if (name.isEmpty()) return {};
    QSqlQuery found = Db().Run("select m.MemberInternalNo, " + isOfFamily +
                                   " from Member as m left join Member as l on l.MemberInternalNo = :life where m.Name = :name order by " +
                                   namesakesInOrder + " limit 2",
                               {{"life", life}, {"name", name}});
    if (!found.next()) return {};
    const MemberFound first{found.value(0).toInt(), found.value(1).toBool()};
    return {first.key, first.isCertain && !(found.next() && found.value(1).toBool())};
}
