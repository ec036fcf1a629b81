/*
 * Reads a member into a Person, together with the policies he holds, and reckons a person's age on
 * the date of the wish.
 */
#include "presentations/goals/Wish.h"
#include "core/People.h"
#include "platform/data/Dates.h"

namespace goals {

Person ReadPerson(int member)
{
    if (!member) return {};
    QSqlQuery row =
        Db().Run("select Name, Sex, " + BirthDateForAges("m") + " from Member as m where MemberInternalNo = :member", {{"member", member}});
    // A key that isn't found gives the same blank Person as key 0.
    if (!row.next()) return {};
    return {member, row.value(0).toString(), row.value(1).toString(), Normal(Type::Date, row.value(2)).toDate(),
            plans::HeldPolicies({.HolderInternalNo = member})};
}

int Wish::Age(const Person& person) const { return GetAgeOnDate(true, person.born, Date); }
int Wish::AgeLastBirthday(const Person& person) const { return GetAgeOnDate(false, person.born, Date); }

}
