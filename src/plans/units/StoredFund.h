#pragma once
#include "plans/Policy.h"
#include "platform/data/RecordSet.h"

// The units of a stored policy on a day: those on record, those that its record lacks, and what they grow to.
namespace plans {
class TDMPlan;

// What a policy's record of its units lacks, although it has some.
struct MissingUnits {
    QDate knownFrom;             // Only deposits have brought units: those of the premiums due before this day are not known.
    Money premiums;              // What was paid later by deposits that brought none,
    QDate firstDue, lastDue;     // and from when to when that fell due.
    int fund = 0;                // The one in which its latest units were bought. That is the policy's own, where it names none.
    std::vector<Flow> topUps;    // whose units nobody entered
    QDate enteredOn;             // The agent has entered all units that there were on this day.

    // In a query on policies p. With a day, such as ":day", what the record lacked then: later premiums and units don't count.
    static QString Columns(const QString& day = {});
    static MissingUnits Of(Row policy, QDate day = {});
    static MissingUnits Of(int policy);
};

// Gives a policy the units of a day in the past, when later premiums had bought none yet and later withdrawals had left some more, and returns what
// their record lacked then. Where only their sum is known, nothing tells when they were bought. If nothing was paid or withdrawn since, units entered
// later were there already, and nothing changes. `fundOfUnits` is that of the latest purchase up to today.
std::optional<MissingUnits> GoBackTo(QDate day, BenefitArgs& args, int fundOfUnits, bool hasPaidSince);

// What is unsure about the value of a fund.
struct FundNotes {
    bool hasUnits = true;         // Or nobody has entered any, and they were worked out from the premiums.
    bool lacksCharges = false;    // The tariff has no rates for some of them, so the units are too many.
    bool isEstimated = false;     // Its price or some units were never entered.
};
// Gives a stored policy the units and the NAV of AsOnDate. Many are entered or imported without a fund and its units: they have the fund that
// the plan proposes, and what the premiums paid have come to by the return that is expected of it. See ExpectedReturn.
// Where some are known, only the missing ones are worked out.
FundNotes CompleteFund(const TDMPlan& plan, BenefitArgs& args, Money ownReturn, const MissingUnits& missing = {}, Money firstPrice = {});

// Sets the Units and the NAV of a policy to those of then.AsOnDate. They go on from what it has today, with all premiums up to then.FUP. Without
// units today the account is worked out from its beginning.
void GrowFund(const TDMPlan& plan, const BenefitArgs& today, Money annualReturn, BenefitArgs& then);

}
