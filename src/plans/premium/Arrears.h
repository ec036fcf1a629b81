#pragma once
#include "plans/Plan.h"

// What a client owes on a policy. Every list, letter, message and dialog that asks him for premiums asks here, so that he hears one amount.
namespace plans {

// A policy with its open premiums. FUP is the date of the first one, AsOnDate the day of payment.
struct UnpaidPolicy : TPolicyDetail {
    QString Status{};
    bool IsTaxed = false;        // The client's premiums carry tax.
    std::vector<Flow> Dues{};    // By date, also those still to come.
    // A cheque came back, and later deposits have moved on to its premiums. The late fee is still reckoned on all from the first one that is owed
    // again, also on those that these deposits were for. Else none.
    struct FeeDue : Flow {
        bool IsPaid;
    };
    std::vector<FeeDue> FeeDues{};

    // From this day on nothing is owed, whatever lies open: the policy has matured, or it can't be revived any more, since the insurer's
    // tables of interest end after six years.
    QDate End() const;
    bool IsOver(QDate day) const;      // That day has come, or the policy was surrendered or ended by a claim.
    int CountUpTo(QDate day) const;    // How many open premiums fall due by then.
};

struct Arrears {
    // Each premium with what it costs besides. Paid alone, the first ones cost just their own part.
    struct Due {
        QDate Date;
        Money Premium, LateFee, ServiceTax;
    };
    std::vector<Due> Dues{};
    int Count = 0, GraceDays = 0;
    Money Premiums{}, LateFee{}, ServiceTax{}, LateFeeServiceTax{};    // The taxes are in whole rupees.
    QDate ValidUpto{};                                                 // until when the late fee holds; none without one
    Money Total() const { return Premiums + LateFee + ServiceTax + LateFeeServiceTax; }
    Arrears Since(const Arrears& before) const;    // What is left once these first premiums are paid.
};

// What is owed of the premiums due up to a day.
Arrears GetArrears(const UnpaidPolicy& policy, QDate upTo);
// What so many premiums cost, be they owed or paid ahead.
Arrears GetPrice(const UnpaidPolicy& policy, int count);

// Where a cheque came back, later deposits have moved on to premiums that they weren't priced for. Lets the open ones cost what those do that none of
// the deposits was entered for. With a deposit named, of those before it.
void PriceAfterReturn(UnpaidPolicy& policy, int policyPropInternalNo, int beforeDeposit = INT_MAX);
// The column HasReturn of a query about policies p: whether there may be anything for it to do.
QString HasReturn();

// These stored policies by their keys, to be paid today. Their dues reach a year beyond `upTo`.
QHash<int, UnpaidPolicy> ReadUnpaidPolicies(const QVariantList& keys, QDate upTo);
// Of a policy that is not stored: so many premiums from its FUP on, all alike.
std::vector<Flow> EqualDues(const TPolicyDetail& policy, int count);
// The part of a query's condition that leaves out policies on which nothing is owed today. It needs the policy p, its header t and :today.
QString OwesPremiums(const QString& firstUnpaid = "p.LastUnPaidPremium");
// The same without those that a death has ended: what had fallen due before it could still have been paid today.
QString CanBePaid(const QString& firstUnpaid);

// What each of these unpaid premiums adds to the late fee, if they are paid on AsOnDate. The first one is that of the FUP.
std::vector<Money> CalcLateFees(const TDMPlan& plan, const TPolicyDetail& policy, const std::vector<Flow>& dues);
// Late fees hold for 14 days from each monthly return of the FUP.
QDate GetLateFeeValidity(QDate fup, QDate asOnDate);

// Instalments of the interest on a policy's loan, from the first unpaid one on.
struct UnpaidInterest {
    int PlanInternalNo = 0;
    QDate DOC{}, LoanDate{}, GrantedOn{}, FirstDue{};    // GrantedOn gives the rate, as in CalcLoanInterest.
    int Count = 0;
    Money Principal{}, Amount{};    // the loan, and the sum of these instalments
};
// What their half-years have grown to by the day of payment, beyond the instalments.
Money CalcLoanLateFee(const UnpaidInterest& interest, QDate paidOn);

}
