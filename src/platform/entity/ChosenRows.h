#pragma once
#include "platform/data/RecordSet.h"
#include <set>

// The rows that an action of a list takes: the ticked ones that the list shows, or the current one if none is ticked. If the current row is
// among them, it comes first. Grid::Chosen is the only place that finds them.
struct ChosenRows {
    std::vector<Row> rows;
    std::set<const void*> inClosedGroups{};    // The ids of those that belong to the list, but are not in sight.
    Values readBy{};                           // What a register has read its list by, such as the days of the month on show.

    // A line for the question that comes before the action: "12 Record(s) selected, 3 of them in closed groups". Empty for one row in sight.
    QString HowMany(const QString& text = "%1 Record(s) selected") const;
};
