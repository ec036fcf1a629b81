#pragma once
#include "ledger/TermsHeld.h"
#include "plans/Policy.h"
#include "platform/data/RecordSet.h"

// Reads a stored policy and puts it on the terms of a day.

// The rows that Worth takes: of the policies p that meet a condition, with t and h as below.
std::shared_ptr<RecordSet> ReadForWorth(const QString& condition, const Values& values);
std::shared_ptr<RecordSet> ReadForWorth(int policy);    // One, or none.

// What stands of a stored policy beside its own row. Whoever values several policies reads it for all at once.
struct PolicyParts {
    ledger::TermsHeld terms;
    std::vector<plans::TRider> riders;    // as they were taken, each with its life
    std::vector<plans::THolderDetail> members;
};
QHash<int, PolicyParts> ReadParts(const QVariantList& policies);    // by their keys
PolicyParts ReadParts(Row policy);
// All that the engine asks about a stored policy, as it is in force on a day. The fund is that of today.
plans::BenefitArgs PolicyOn(QDate day, Row policy, const PolicyParts& parts);
// A policy without a term runs to the age of 100. An annuity without one has begun.
void RunForLife(plans::BenefitArgs& args);
// The loyalty addition that stands on the policy. It is what the agent expects of the plan, so it belongs to what is paid one day, but not to today's
// values.
void ExpectLoyalty(Row policy, plans::Assumptions& assumptions);
// Whether the premiums of a stored policy, as it stands in `args`, have ended before their time by its as-on date. Its status today doesn't tell
// of a day in the past, least of all after a claim.
bool HadStoppedPaying(const plans::TPolicyDetail& args, const QString& statusToday);
