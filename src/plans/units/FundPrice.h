#pragma once
#include "plans/Policy.h"
#include "plans/Tariff.h"

namespace plans {
class TDMPlan;
namespace tariff {

struct InsurancePlanNAV : OfPlan {    // the latest price of one unit
    int FundInternalNo;
    QDate Date;
    Money NAV;
    auto Key() const { return std::tie(FundInternalNo); }
};

}

// In a query on policies p with their headers t: the price of the fund chosen for p on the day on which the policy began, or null.
QString FirstPrice();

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

}
