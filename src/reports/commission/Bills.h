#pragma once
#include "reports/common/Commission.h"
#include "reports/common/Worth.h"

// What the reports on commission share.
namespace reports {

// The field `band`: a Band, or allBands.
inline constexpr int allBands = -1;
Field TypeOfCommission();

QString BandText(Band band);

// What only some bills add or take off besides, by columns of Commission. It is told where there is some.
struct RareItem {
    const char* caption;
    QString column;
    int sign;
};
extern const std::vector<RareItem> rareItems;
QString RareColumns();    // for a query on the bill m: ", m.Pension as BillPension" and the others

// The sum of a column over the lines of a table that belong to the bill m, as a sub-query.
QString SumOfBill(const QString& table, const QString& column, const QString& condition = "1 = 1");

// The list, and after it a note on the plans whose premiums it leaves out for lack of commission rates.
Blocks NoteUnrated(Block list, const std::set<QString>& planNumbers);

}
