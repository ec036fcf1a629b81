#pragma once
#include "plans/PlanTraits.h"

// Rules that several of the plans sold since 2014 share.
namespace plans {

// ‰ of the sum that the 8 % illustration shows as the final bonus, after 15 years up to so many.
Rates IllustratedFinalBonus(int lastYear);

// Lives are taken from one last birthday up to a nearest one: CheckEntryAge says no to others, and ValidatePolicy gives the message.
// They take the place of the limits that the plan has from another one.
void TakesAges(PlanTraits& t, Years ages, int message);

// A young child's risk starts after two years, or on the anniversary at the age of eight if that comes first.
Table<RiskStart> RiskAfterTwoYears();

// The proposer of a child's policy may have its premiums waived on his death, for as long as they are due.
void WaivesPremiums(PlanTraits& t, int ratePlan, YearsRule offered);

}
