#pragma once
#include "plans/Policy.h"
#include "plans/Tariff.h"
#include "platform/data/RecordSet.h"

namespace plans {
class TDMPlan;
namespace tariff {

struct InsurancePlanNAV {    // the latest price of one unit
    using Owner = int;
    int FundInternalNo;
    QDate Date;
    Money NAV;
    auto Key() const { return std::tie(FundInternalNo); }
};

}

// In a query on policies p with their headers t: the price of the fund chosen for p on the day on which the policy began, or null.
QString FirstPrice();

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

// In percent a year, from one price of a plan's fund to another. Less than a year between them says nothing about a whole one: then it is what the
// plan assumes.
Money ReturnEarned(const TDMPlan& plan, int fund, const Flow& first, const Flow& latest);

// The yearly return on which a stored policy's fund goes on growing: the policy's own assumption, else what the fund has earned since the
// policy began, if it had a price on that day, else what the plan assumes.
Money ExpectedReturn(const TDMPlan& plan, const BenefitArgs& args, Money ownReturn, Money firstPrice);

// The price of the policy's fund on AsOnDate. After the latest one on record it has grown on by a yearly return. Without one it is what the plan's
// first price has come to since the policy began, or 0.
Money FundPrice(const TDMPlan& plan, const BenefitArgs& args, Money yearly);

// Until then, or until the as-on date, a fund follows its price. What is paid later rests on that value: a pension has been bought with it, or the
// insurer holds it, and the plan's rules add the growth.
QDate LastPricedDay(const TDMPlan& plan, const BenefitArgs& args);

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

// Once the premiums of some plans stop, the insurer discontinues the policy and pays its fund out, which is the policy's maturity. In the first years
// it holds the fund until these are over. The day of that by the first unpaid premium; none if the policy matures before.
QDate FundPaidOn(const TDMPlan& plan, const TPolicyDetail& policy);
// Some pensions stay in force without premiums, while their fund lasts. Of one that has had none for half a year nobody expects any more.
bool RestsUnpaid(const TPolicyDetail& policy, const QString& status);

// From this day on the premiums that have stopped can't be paid any more: the fund was paid out, or has bought an annuity. None: it goes on.
// Of a stored policy the ledger keeps it as FundEndsOn.
QDate GetFundEnd(const TDMPlan& plan, const TPolicyDetail& policy);

// Whether the insurer still holds the fund of a discontinued policy on an anniversary. It pays the fund out on the last one of these.
bool IsFundHeld(const TDMPlan& plan, const BenefitArgs& args);

// Sets the Units and the NAV of a policy to those of then.AsOnDate. They go on from what it has today, with all premiums up to then.FUP. Without
// units today the account is worked out from its beginning.
void GrowFund(const TDMPlan& plan, const BenefitArgs& today, Money annualReturn, BenefitArgs& then);

}
