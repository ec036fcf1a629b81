#pragma once
#include "ledger/TermsHeld.h"
#include <optional>

namespace reports {

// What the agent earns on one premium, not rounded.
struct Earning {
    Money commission, bonus;
};

// On the terms on which it fell due. There is no earning where the tariff has no rate.
std::optional<Earning> EarningOn(const ledger::Terms& terms, int policyYear, Money premium);

// A bill's number is the day of its month; a number past the month's end is the last day. The row has Month, Year and BillNo.
QDate BillDate(Row bill);

// The part of a policy's life that a premium belongs to, as the insurer's bills tell them apart.
enum Band { FirstYear, SecondOrThirdYear, SubsequentYear };
Band BandOf(QDate commencement, QDate due);

}
