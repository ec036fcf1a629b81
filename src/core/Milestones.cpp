#include "core/Milestones.h"
#include "platform/data/Dates.h"
#include <algorithm>

QString GetMilestoneYears(const std::vector<PolicySpan>& policies, QDate birthDate)
{
    QDate start, end;
    for (const auto& [begun, term] : policies) {
        start = start.isValid() ? std::min(start, begun) : begun;
        end = std::max(end, DateAddYears(term > 0 ? term : 100 - WholeYearsApart(begun, birthDate), begun));
    }
    const int quarter = WholeYearsApart(end, start) / 4;
    if (quarter < 1) return "1,2,3";
    return QString("%1,%2,%3").arg(1 + quarter).arg(1 + 2 * quarter).arg(1 + 3 * quarter);
}
