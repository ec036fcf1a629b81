/*
 * Words the count of the chosen rows, and stays silent unless there are several or one lies in a
 * closed group.
 */
#include "platform/entity/ChosenRows.h"
#include "platform/system/Tr.h"

QString ChosenRows::HowMany(const QString& text) const
{
    const auto closed = std::ranges::count_if(rows, [this](const Row& row) { return inClosedGroups.contains(row.Id()); });
    if (rows.size() <= 1 && !closed) return {};
    const QString all = Tr(text).arg(rows.size());
    return closed ? all + ", " + Tr("%1 of them in closed groups").arg(closed) : all;
}
