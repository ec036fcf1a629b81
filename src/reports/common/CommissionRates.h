#pragma once
#include "platform/data/RecordSet.h"
#include <map>
#include <optional>

namespace reports {

// What the agent earns on one premium, not rounded.
struct Earning {
    Money commission, bonus;
};

// Values premiums by the tariff's commission rates, which it reads once for each plan.
class CommissionRates {
public:
    // The policy is a row with PlanInternalNo and PremiumPayiTerm. There is no earning where the tariff has no rate.
    std::optional<Earning> On(Row policy, const QString& mode, int policyYear, Money premium);

private:
    struct Rate {
        QString mode;
        int fromTerm, toTerm, fromYear, toYear;
        Money percent, bonusFactor;
    };
    const std::vector<Rate>& RatesOf(int plan);

    std::map<int, std::vector<Rate>> rates;
};

// The number of month boundaries between two dates, whatever their days.
int MonthsBetween(QDate from, QDate to);

// A bill's number is the day of its month; a number past the month's end is the last day. The row has Month, Year and BillNo.
QDate BillDate(Row bill);

// The part of a policy's life that a premium belongs to, as the insurer's bills tell them apart.
enum Band { FirstYear, SecondOrThirdYear, SubsequentYear };
Band BandOf(QDate commencement, QDate due);

}
