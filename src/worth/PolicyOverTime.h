#pragma once
#include "core/PolicyStatus.h"
#include "plans/units/StoppedFund.h"
#include "worth/Worth.h"

// A stored policy over the years: Worth tells what it is worth on one day, and this how it goes on from today, until when, and what it pays on the
// way. It is read once; only what a fund was on a past day asks the database again.
struct PolicyOverTime {
    PolicyOverTime(Row policy, const PolicyParts& parts);    // the row that Worth takes
    explicit PolicyOverTime(Row policy) : PolicyOverTime(policy, ReadParts(policy)) {}

    QString status;
    Worth today;
    const plans::TDMPlan* plan;    // Without a module, the plan's figures are 0.
    ledger::TermsHeld terms;
    // On the terms of its first unpaid premium, with the loyalty addition that is expected. Without units if they aren't known.
    plans::BenefitArgs args;
    QDate unpaid;        // the first premium due; none once all are paid
    QDate dayOfDeath;    // of the one whose death has closed it
    // As the ledger keeps them. A policy for life has neither. Once its premiums stop, a fund may end early: most often it is paid out, and that is
    // the maturity. That of a pension may buy the annuity on that day instead, and nothing matures.
    QDate maturesOn, fundEndsOn;
    Money ownReturn{};     // the policy's own assumption of its fund's return in percent
    Money fundReturn{};    // that for the fund
    Money firstPrice{};    // of its fund, on the day on which the policy began
    int fundOfUnits{};     // in which its latest units were bought

    bool IsAnnuity() const { return plan && plan->IsAnnuity(); }
    bool HasStopped() const { return HasStoppedPaying(status); }
    bool IsPaidOn() const { return !HasStopped() && !plans::RestsUnpaid(args, status); }    // More premiums are expected.
    Money AnnualReturn() const { return ownReturn > 0 ? ownReturn : fundReturn; }
    int Years() const;    // its term; a whole life is counted up to the age of 100
    QDate Matures() const;
    QDate CoverEnds() const;    // A few plans cover the holder beyond the maturity.
    bool CoversAfterMaturity() const { return !IsAnnuity() && CoverEnds() > Matures(); }
    bool IsOver() const;                             // Neither money nor cover will come of it, whether that was claimed or not.
    bool GoesOnAfter(Money paidAtMaturity) const;    // That was a part of a pension's price, or the cover goes on.
    bool IsPaidOutEarly() const { return fundEndsOn.isValid() && maturesOn == fundEndsOn; }
    bool GetsPension() const;    // None if it vests in cash.
    // The policy on the day of the first instalment, if its fund buys the annuity early.
    std::optional<Worth> HeldPension() const;

    // On another day. Premiums that are kept up count as paid up to then.
    Worth On(QDate day) const;
    // The policy on these terms with the fund that it has by their day.
    Worth WithFund(plans::BenefitArgs then) const;

private:
    Worth WithPremiumsTo(QDate day) const;
};
