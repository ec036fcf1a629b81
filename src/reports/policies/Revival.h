#pragma once
#include "plans/premium/Arrears.h"
#include "reports/policies/PolicyForm.h"

namespace reports {

// What it costs to revive a policy on the form's date, by each of the insurer's five schemes.
struct Revival {
    explicit Revival(FormPolicy& policy);

    enum Scheme { Ordinary, Special, WithLoan, WithSurvivalBenefit, ByInstalment, Schemes };
    std::array<QStringList, Schemes> objections;    // A scheme is possible when it has none.

    Money premiumsPaid;    // Their number.
    int monthsLapsed;
    QDate validUpto;
    Figure surrenderValue;
    plans::Arrears owed;    // The ordinary revival. Three of the other schemes set something against its total.
    Money interestRate;

    // The special revival moves the commencement forward, and the premiums paid are made up to those of the higher age.
    static constexpr int endorsementFee = 5;
    QDate newCommencement, newFup;
    int newAge = 0;
    Money newPremium, difference;

    Money totalLoan, previousLoan, survivalBenefit;
    Money lumpSum;    // The premium of six months.
};

// The date from which a policy runs after a special revival. It lies less than two years after the old one.
QDate GetNewCommencementDate(QDate commencement, int monthsPaid, QDate revivalDate);

}
