#pragma once
#include "ledger/Schedule.h"
#include "platform/data/RecordSet.h"

namespace ledger {

// On which terms a policy fell due on each day up to its first unpaid premium, through its conversions. Whoever needs an instalment of the past,
// for commission or the premiums paid, asks here. Posted dues tell their own amounts.
class TermsHeld {
public:
    const Terms& On(QDate due) const;
    Money PremiumOn(QDate due) const { return On(due).PremiumOn(due); }
    const Terms& First() const { return On({}); }    // Those with which the policy began.
    // The latest of regular premiums. They hold until a single premium is paid that a conversion made of the rest.
    const Terms& Regular() const;
    bool HaveChanged() const { return parts.size() > 1; }

private:
    friend QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies);
    std::vector<std::pair<QDate, Terms>> parts;    // The latest first; each holds from the day after that date.
};

QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies);    // by their keys

Terms TermsOf(Row policy);                         // as they stand on the policy: in force on its first unpaid premium
Terms TermsBefore(Terms terms, Row conversion);    // by the row of ConversionHistory

}
