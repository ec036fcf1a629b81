#pragma once
#include <QDate>

namespace plans {
struct PlanTraits;

// What a policy's status depends on, besides its plan. FUP is the first unpaid premium date.
struct StatusTerms {
    QString Mode{};
    int Term = 0, PremiumPayingTerm = 0;
    QDate DOC{}, FUP{}, HolderBirthDate{}, AsOnDate{};
    bool OwesSingle = false;    // A conversion made the rest a single premium, and that is due on the FUP.
};

// I in force, L lapsed, R and E reduced paid-up (E: five years paid and unpaid for less than one), F fully paid-up, M matured.
// Claims (C) and surrenders (S) are transactions and never come out here.
QString GetPolicyStatus(const PlanTraits& plan, const StatusTerms& terms);
QString GetPolicyStatus(int planNo, const StatusTerms& terms);    // also of a plan without a module

}
