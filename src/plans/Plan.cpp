/*
 * Takes the birthday rule and the step of sums from the plan's tariff row.
 */
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace plans {

int TDMPlan::GetAge(QDate birthDate, QDate onDate) const { return GetAgeOnDate(Row().NearBirthday, birthDate, onDate); }

Money TDMPlan::GetMultipleOf() const
{
    const Money step = Row().MultipleOf;
    // A zero or negative step becomes 1,000, so the result is always positive.
    return step > 0 ? step : 1'000;
}

}
