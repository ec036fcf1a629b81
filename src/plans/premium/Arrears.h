#pragma once
#include "core/ServiceTax.h"
#include "plans/Plan.h"

namespace plans {

// What is owed on a policy with unpaid premiums.
struct Arrears {
    int Count = 0;    // instalments
    int GraceDays = 0;
    Money Premiums{}, LateFee{}, ServiceTax{}, LateFeeServiceTax{};
    QDate ValidUpto{};    // until when the late fee holds; none without one
    Money Total() const { return Premiums + LateFee + ServiceTax + LateFeeServiceTax; }
};

// FUP is the first unpaid premium's date, AsOnDate the day of payment.
struct UnpaidPolicy : TPolicyDetail {
    Money Premium2{};    // from Premium2DOC on
    QDate Premium2DOC{};
    bool IsTaxed = false;        // the client's premiums carry tax
    QDate TaxDate{};             // whose tariff holds, where that is not the day of payment
    std::vector<Flow> Dues{};    // from the FUP on, by date
};

// Late fee and taxes on so many instalments from the FUP on, but not the premiums. Plans without a module have neither.
Arrears GetLateCharges(const UnpaidPolicy& policy, int count);
// The instalments from the FUP to `lastDue` are charged; premiums are added up to `upTo`.
Arrears GetArrears(const UnpaidPolicy& policy, QDate lastDue, QDate upTo);
// Late fees hold for 14 days from each monthly return of the FUP.
QDate GetLateFeeValidity(QDate fup, QDate asOnDate);

}
