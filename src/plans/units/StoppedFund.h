#pragma once
#include "plans/Policy.h"

// What becomes of a fund once nobody pays premiums for it.
namespace plans {
class TDMPlan;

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

}
