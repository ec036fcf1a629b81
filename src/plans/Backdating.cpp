/*
 * Counts the months between two dates by the rule set in the plan's traits.
 */
#include "core/Modes.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace plans {

int TDMPlan::CalcBackdatingMonths(QDate fromDate, QDate toDate) const
{
    switch (traits.backdating) {
    case Backdating::Seasonal: return GetMonthsElapsedSeasonal(fromDate, toDate);
    case Backdating::Rounded: return GetMonthsElapsedRounded(fromDate, toDate);
    case Backdating::Zero: return 0;
    // Backdating::None lands here too, so a count doesn't show that backdating is allowed;
    // AllowsBackdating() tells that.
    default: return GetMonthsElapsedLessOne(fromDate, toDate);
    }
}

}
