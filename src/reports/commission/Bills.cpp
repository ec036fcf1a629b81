/*
 * Holds the settings field, the SQL pieces and the texts that reports on commission build upon.
 * The SQL pieces work only inside a query that calls the bill m.
 */
#include "reports/commission/Bills.h"

using namespace entity;

namespace reports {

Field TypeOfCommission()
{
    const Codes bands{{"First Year ", int(FirstYear)},
                      {"Second / Third  Year ", int(SecondOrThirdYear)},
                      {"Subsequent Year ", int(SubsequentYear)},
                      {"All", allBands}};
    return {"Type Of Commission", "band", bands, Radio, Start{allBands}};
}

const std::vector<RareItem> rareItems{{"Add Comm. On Payment Coll", "CollectionCentre", 1},
                                      {"Less Premium", "Premium", -1},
                                      {"Less Pension", "Pension", -1},
                                      {"Less Mediclaim", "Mediclaim", -1},
                                      {"Less Others", "LessOther", -1}};

QString RareColumns()
{
    QString columns;
    // The prefix Bill keeps the bill's Premium, read as BillPremium, apart from other columns of
    // the query.
    for (const RareItem& item : rareItems) columns += ", m." + item.column + " as Bill" + item.column;
    return columns;
}

QString BandText(Band band) { return band == FirstYear ? "First Year " : band == SecondOrThirdYear ? "Second/Third Year " : "Subsequent Year "; }

QString SumOfBill(const QString& table, const QString& column, const QString& condition)
{
    // Without matching lines the SQL sum is null, not 0. The condition must call the summed table
    // x, as in "x.Bonus <> 0".
    return QString("(select sum(x.%2) from %1 as x where x.CommissionInternalNo = m.CommissionInternalNo and %3)").arg(table, column, condition);
}

Blocks NoteUnrated(Block list, const std::set<QString>& planNumbers)
{
    if (planNumbers.empty()) return {std::move(list)};
    return {std::move(list), {.name = "MissingRates", .text = MissingRates(planNumbers), .role = Role::Note, .space = 2}};
}

}
