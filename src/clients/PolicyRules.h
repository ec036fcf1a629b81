#pragma once
#include "clients/Policy.h"

// What happens while a policy is entered: what its plan offers, what follows from a value, and what it costs.
std::vector<Rule> PolicyRules();
std::vector<Rule> PriceRules();    // the last of them
// Before it is saved, and before it is deleted with all that hangs on it.
void CheckPolicy(Row policy);
void DeletePolicy(Database& db, const QVariant& key);
// A unit that a premium deposit bought belongs to that deposit.
void CheckUnitRemoval(Row unit);
List PolicyRegister();

bool IsPension(const plans::TDMPlan& plan);
bool WokeAny(Row row, std::initializer_list<const char*> fields);
// Once a plan was chosen: what it needs to know besides.
void AskPlanOptions(Row policy, Screens& screens);
void EditRiders(Row policy, Screens& screens);
void ShowPremiumWorking(Row policy, Screens&);
void ShowAnnuityWorking(Row policy, Screens&);
