#pragma once
#include "plans/Tariff.h"

namespace plans {
namespace tariff {

struct CommissionRate : OfPlan {
    QString Mode;
    Years Term, PolicyYear;    // the premium paying term
    Money Percentage, BonusRate;
    auto Key() const { return std::tie(Mode, Term.from, PolicyYear.from); }
};

}

// For a list of many policies: asks a server at once for the rates of all plans that have been sold. They are found within the same AskOnce.
void AskCommissionRatesAhead();

// The agent's rate for a premium that falls due in a policy year; null where the tariff has none.
const tariff::CommissionRate* FindCommissionRate(int plan, const QString& mode, int premiumPayingTerm, int policyYear);
// The first day of a bill's month, which is one of codes::billMonths; invalid while that or the year is missing.
QDate GetBillMonth(const QString& month, int year);

}
