#pragma once
#include "lines/PlanLine.h"

// The riders of a plan line. All these need a line with a plan.
namespace lines {

// The sum of such a rider is the premium waived: there is nothing to choose.
bool IsWaiver(int rider);
bool HasRider(const PlanLine& line, int rider);
QString RiderShortName(int rider);
// The riders of a policy or a proposal with their sums, in one line.
QString RiderSummary(RecordSet& riders);
std::vector<int> RidersOfPlan(int plan);

// The rider for this life with the plan's default terms and the largest sum allowed, whatever else the plan may have against it.
plans::TRider MostOfRider(const PlanLine& line, int life, int rider);
// The rider for this life with the plan's default terms, the largest sum allowed and its premium. None: the plan objects, or has no rate.
std::optional<plans::TRider> LargestRider(const PlanLine& line, int life, int rider);
// Takes from the riders what the line's terms and sum no longer allow.
void CutRiders(PlanLine& line);
// Gives each rider its LargestRider. A rider that has none stays as it is, or goes if `dropsRefused`.
void RaiseRiders(PlanLine& line, bool dropsRefused = false);
// What the plan has against the riders, each beside the others and the accident amount.
plans::Messages ObjectionsToRiders(const PlanLine& line);
// Why a rider has no price that the plan doesn't sell to this life or for these terms. Empty: it has one, or only its rate is missing.
QString WhyNotSold(const PlanLine& line, const plans::TRider& rider);
// Prices the riders for the line's mode and terms. The sum of a waiver follows the premium; a rider without a rate keeps its figures.
void PriceRiders(PlanLine& line);

}
