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

QString BandText(Band band) { return band == FirstYear ? "First Year " : band == SecondOrThirdYear ? "Second/Third Year " : "Subsequent Year "; }

QString SumOfBill(const QString& table, const QString& column, const QString& condition)
{
    return QString("(select sum(x.%2) from %1 as x where x.CommissionInternalNo = m.CommissionInternalNo and %3)").arg(table, column, condition);
}

Blocks NoteUnrated(Block list, const std::set<QString>& planNumbers)
{
    if (planNumbers.empty()) return {std::move(list)};
    const QString numbers = QStringList(planNumbers.begin(), planNumbers.end()).join(", ");
    return {std::move(list),
            {.name = "MissingRates",
             .text = "The tariff lacks rates of plan " + numbers + ". Premiums without a commission rate are not listed.",
             .role = Role::Note,
             .space = 2}};
}

}
