#pragma once
#include "presentations/family/Returns.h"
#include <array>

// The premiums to come, and how they stand against the returns. Financial years run from 1 April to 31 March.
namespace family {

struct PremiumDue {
    const PolicyDetail* detail;
    QDate date;
    Money premium;    // With tax.
};

// What a policy costs in each month of the present financial year, at the premium that is in force today; after a conversion, at that of the month.
// A policy begun in this year shows its first twelve months, so those after March stand under the months with which the year began. A single premium
// has no row.
struct CalendarRow {
    const PolicyDetail* detail;
    std::array<Money, 12> months{};    // From April on.
    Money Total() const;
};

// Both point into the details that they were built from.
struct Premiums {
    std::vector<PremiumDue> dues;    // By date, from the start of the present financial year on, paid or still to be paid.
    std::vector<CalendarRow> calendar;
};
Premiums BuildPremiumDue(const std::vector<PolicyDetail>& details);

struct CashFlowYear {
    int year = 0;    // The calendar year in which the financial year begins.
    Money cashOut{};
    Figure cashIn = 0;
    Figure opening = 0, interest = 0, total{}, fromBalance{}, fromOwnFund{}, closing{};
    QString Name() const;    // 26-27
};
// Nobody goes on paying for a policy that has lapsed or is reduced. What the returns leave over after the premiums is carried on and grows at `rate`
// percent. Years in which nothing is paid or received have a row only with `everyYear`.
std::vector<CashFlowYear> BuildCashFlow(const std::vector<PremiumDue>& dues, const std::vector<Return>& returns, Money rate, bool everyYear);

}
