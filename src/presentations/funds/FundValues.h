#pragma once
#include "platform/data/Dates.h"
#include "platform/entity/Screens.h"
#include "platform/print/Chart.h"

// The prices (net asset values) of the funds of unit-linked plans: one for each plan, fund and day.
namespace funds {

// The dialog for the values of one day. Setting its field Date brings up the values that the day has.
Entity DayEntry();
// Opens a day in that dialog, so that its values or their date can be corrected.
void OpenDay(EntityModule& entry, QDate day);
void DeleteDays(Database& db, const std::set<QDate>& days);

// The fields `from` and `to` of a dialog, and their check.
Fields RangeFields(const Period& start);
Period CheckedRange(Row dialog);

// What the graph shows. A pair is a plan and one of its funds: "835:2".
struct GraphChoice {
    Period range;
    QStringList pairs{};
};
// Asks for another choice; false if the user cancelled.
bool ChooseGraph(Screens& screens, GraphChoice& choice);
// One line for each pair, in their order, also for those without a value in the range. The title is left to the caller.
Chart ReadGraph(Database& db, const GraphChoice& choice);

// The dialog that asks for a range of days and downloads their values.
Entity DownloadDialog(Database& db);
// Replaces the values of the range by those that the host's page gives. Unless the whole answer can be read, nothing changes. Gives the
// number of values that were left out because the book doesn't know their plan or fund.
int Download(Database& db, const QString& host, const Period& range);

}
