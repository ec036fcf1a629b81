#pragma once
#include "ledger/Schedule.h"
#include "plans/Policy.h"
#include "platform/data/RecordSet.h"

namespace ledger {

// On which terms a policy stands on each day, through its conversions. New ones hold from the first premium that falls due on them: what is paid
// covers its whole period on the terms before. Posted dues tell their own amounts.
class TermsHeld {
public:
    explicit TermsHeld(const Terms& never = {}) : periods{{QDate(), never}} {}    // never converted

    // On which a premium falls due on that day.
    const Terms& On(QDate due) const;
    Money PremiumOn(QDate due) const { return On(due).PremiumOn(due); }
    // On which the policy itself stands on that day. It never comes to terms that begin after a premium that nobody pays, and a single premium that a
    // conversion made of the rest changes nothing until it is paid itself. On a day to come all count as paid, unless the premiums have stopped by
    // the policy's status today.
    const Period& InForce(QDate day, const QString& statusToday) const;
    QDate ChangeAfter(QDate day) const;                             // The next day on which other terms begin, if any do.
    QDate LastChange() const { return periods.back().from; }        // Of a converted policy.
    const Terms& First() const { return periods.front().terms; }    // Those with which the policy began.
    bool HaveChanged() const { return periods.size() > 1; }
    // Puts a policy on the terms that are in force on a day, with as much of its riders as these leave. One that was never converted stays as it is.
    // The plans' rules count premiums, so one that has paid the rest at once goes on in its former mode, and Former tells them what was paid.
    void Put(plans::TPolicyDetail& policy, QDate day, const QString& statusToday) const;
    // On those on which its first unpaid premium falls due, as papers print them, also where nobody pays it. Without one these are the last ones.
    void PutOnDue(plans::TPolicyDetail& policy, QDate due) const;
    // For a policy that has its terms already, but its riders as they are stored: as they were sold. `newPremium` is the day since which a conversion
    // asks for this premium, which holds nothing for riders that were paid up by then.
    void FitRiders(plans::TPolicyDetail& policy, QDate newPremium = {}) const;
    // What fell due from the commencement on and before a day.
    std::vector<plans::Flow> Instalments(QDate commencement, QDate before) const;
    // Whether the single premium of a day among them is ever asked for. That of a conversion takes the place of the premiums that were still to come,
    // whatever was paid until then, and is nothing where none were.
    bool AsksAtOnce(QDate commencement, QDate due, QDate dueBefore) const;

    // To a day in the past, for all further questions: this was the first unpaid premium then.
    void GoBackTo(QDate firstUnpaid) { unpaid = firstUnpaid; }

private:
    friend QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies);
    const Period& PeriodOn(QDate day) const;
    void PutOn(const Period& held, bool forRules, plans::TPolicyDetail& policy) const;
    void TellFormerPremiums(const Period& held, plans::TPolicyDetail& policy) const;

    QDate unpaid;    // the first premium that nobody has paid
    std::vector<Period> periods;
    std::vector<plans::TRider> riders;    // Of a converted policy, as they were sold.
};

QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies);    // by their keys
// The premiums of a policy that were unpaid when a conversion or a deposit was entered, whatever that and later ones have made of them.
std::vector<plans::Flow> UnpaidBefore(Database& db, int policy, int document);

// For a list that tells what policies cover, and may name their next premium beside it: gives each the sum and the accident benefit of today.
void SetSumsInForce(Database& db, const std::vector<Row>& policies);

// With the lives by which they are priced, by the keys of their policies.
QHash<int, std::vector<plans::TRider>> ReadRiders(Database& db, const QVariantList& policies);
// Nobody pays for a rider beyond its own paying term. A policy goes on asking for it until a conversion brings a new premium.
bool IsPaidUp(const plans::TRider& rider, QDate commencement, QDate newPremium);

Terms TermsOf(Row policy);                        // As they stand on the policy: in force on its first unpaid premium.
Terms TermsOf(Row period, QDate premium2From);    // Of one of its periods. The day of the second premium stands on the policy alone.

}
