/*
 * Spans all policies from the earliest start to the latest end and names the year after each of
 * the first three quarters.
 */
#include "core/Milestones.h"
#include "platform/data/Dates.h"
#include <algorithm>

QString GetMilestoneYears(const std::vector<PolicySpan>& policies, QDate birthDate)
{
    QDate start, end;
    for (const auto& [begun, term] : policies) {
        start = start.isValid() ? std::min(start, begun) : begun;
        end = std::max(end, begun.addYears(term > 0 ? term : 100 - WholeYears(birthDate, begun)));
    }
    // 20 years give 5, so "6,11,16"; under 4 years there is no whole quarter.
    const int quarter = WholeYears(start, end) / 4;
    if (quarter < 1) return "1,2,3";
    return QString("%1,%2,%3").arg(1 + quarter).arg(1 + 2 * quarter).arg(1 + 3 * quarter);
}
