#pragma once
#include "plans/PlanTraits.h"
#include "plans/Policy.h"

namespace plans {

// The policy years that have begun before a date.
int BegunYears(QDate doc, QDate date);

// The policy years that earn additions once all premiums are paid: the running one in full. It ends on its anniversary, but who dies on that day
// has begun the next.
int YearsInFull(const BenefitArgs& args);

// Where a policy stands on its as-on date. All value rules count by this, so that none counts on its own.
struct Timeline {
    Timeline(const TPolicyDetail& policy, const PlanTraits& traits);

    QString status;       // GetPolicyStatus: I L R E F M
    QDate fup;            // the first unpaid premium; none is known: the end of premiums
    QDate premiumsEnd;    // commencement and the premium paying term
    QDate maturity;       // and the term
    QDate paidTo;         // the first unpaid premium; of fully paid policies (F, M) the end of premiums
    bool owesMore;        // Premiums are left to pay, or were left unpaid.
    int years, months;    // completed since commencement
    int yearsPaid;        // completed from commencement to the first unpaid premium
    int yearsCovered;     // by the premiums paid: a single one covers all years
    int bonusYears;       // that count at maturity
    int yearsPaidFor;     // completed so far and paid for; those after the last premium count, too
    int deathYears;       // that count on death: the running year in full
    QDate factorDate;     // at which surrender factors are looked up

    bool IsInForce() const { return status != "L" && status != "R" && status != "E"; }
};

// The policy as it stands after its term. One that was kept up to the end of that is fully paid, though its last premium may never be entered.
BenefitArgs SettledAtEnd(BenefitArgs args, const PlanTraits& traits);

}
