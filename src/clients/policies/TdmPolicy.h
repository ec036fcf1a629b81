#pragma once
#include "plans/premium/Arrears.h"

// A stored policy for whoever deals with its money: deposits, loans, claims, reports and letters. It is what the plan engine takes, with
// what else they ask about it. FUP is its first unpaid premium, or the end of the premium-paying term once all are paid.
struct TdmPolicy : plans::UnpaidPolicy {
    // With a premium deposit named, as it stood before that one was entered. An unknown key gives an empty policy.
    explicit TdmPolicy(int policyPropInternalNo, int exceptDeposit = 0);

    int PolicyPropInternalNo = 0, BranchInternalNo = 0;
    QString PolicyNo{};
    bool ECS = false;
    QDate MaturesOn{};     // None without a term. Term is that of the first unpaid premium.
    QDate EndedOn{};       // A death has ended it, which isn't claimed yet.
    Money Instalment{};    // What the first unpaid premium costs or, once all are paid, the last one did. Premium is the one that was agreed first.
    const plans::TDMPlan* plan = nullptr;    // none: there is no module for it

    QString GetCurrentStatus() const;
    QDate GetMaturityDate() const;
    int GetOwedInstalmentCount(QDate asOn) const;    // 0 once nothing is owed any more, and none that fell due after a death
    // What so many instalments cost on a day, with late fee and taxes.
    plans::Arrears GetPrice(int count, QDate paidOn) const;
};
