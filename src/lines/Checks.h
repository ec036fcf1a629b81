#pragma once
#include "lines/PlanLine.h"
#include "platform/system/Ask.h"

// What a line must pass before it is kept. Each check refuses in words for the user; a document lists those that it wants, in its order.
// CheckPlan comes first, since the others need a plan.
namespace lines {

using LineCheck = void (*)(const PlanLine&);

void CheckPlan(const PlanLine& line);
void CheckBonus(const PlanLine& line);
void CheckJointLife(const PlanLine& line);
void CheckSex(const PlanLine& line);
// Why the plan doesn't take a life of this sex; empty if it does. Where none is recorded, it counts as female.
QString SexObjection(const plans::tariff::InsurancePlan& plan, const QString& sex);
void CheckInBuiltAccident(const PlanLine& line);
void CheckMode(const PlanLine& line);
void CheckLeastSum(const PlanLine& line);
void CheckAccidentOfMinor(const PlanLine& line);
void CheckAccident(const PlanLine& line);
// Of a policy in hand. What its life has besides doesn't matter, since the insurer has accepted it; but no plan gives more for its sum.
void CheckAccidentForSum(const plans::TPolicyDetail& policy);
bool HasUnknownAccidentCover(const plans::TPolicyDetail& policy);    // one that its plan doesn't know
constexpr auto noAccidentCover = "This plan has no accident cover";
// A policy in hand may have one all the same.
inline const Ask::Objection unknownAccidentCover{noAccidentCover, "Please compare the accident amount with the policy."};
// The terms of a policy in hand can be typed, since it is right whatever the tariff says; but a slip of the finger would make wrong dues. Other terms
// are another plan, term or paying term than before, other dues another mode or first unpaid premium.
std::vector<Ask::Objection> ObjectionsToTerms(const PlanLine& policy, bool hasOtherTerms, bool hasOtherDues);
void CheckPensionAge(const PlanLine& line);
void CheckPrincipal(const PlanLine& line);       // A plan for several lives covers the holder, and its sum those of all.
void CheckProposer(const PlanLine& line);        // Where each line names its own: a minor has none until the user chooses him.
void CheckPriced(const PlanLine& line);          // The line has a premium, and a pension an annuity.
void CheckUnderwriting(const PlanLine& line);    // Asks whether to pass over what the plan objects to.

// For the rules of a record: refuse an amount below 0 and an impossible percentage of income tax, in the columns that have just been typed.
// What is too large for its column in the dictionary is refused by itself.
void CheckTypedAmounts(Row row, const QStringList& columns);
void CheckTypedRates(Row row, const QStringList& columns, int below);    // Rates may fall, but not reach this figure.
void CheckTaxSlabs(Row row, const QStringList& columns);
// Before a record with terms is saved: refuses a premium-paying term beyond the term, as its dues would run on after the maturity. The term 0
// lasts for life. What is stored so stays until either is changed. A conversion that leaves one empty keeps the policy's.
void CheckPayingTerm(Row row, const char* payingTerm, int termKept = 0, int payingKept = 0);
// For the checks of a plan, which take each life's age on the day when the policy began: who was too young then has joined a policy in hand later.
plans::TPolicyDetail WithLaterLives(plans::TPolicyDetail policy);
// Tells what a plan objects to, and what the caller adds. Whoever is not told to save all the same stops silently.
void WarnOfUnderwriting(const plans::Messages& messages, const std::vector<Ask::Objection>& more = {});

}
