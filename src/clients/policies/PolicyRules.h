#pragma once
#include "clients/policies/Policy.h"

// What happens while a policy is entered: what its plan offers, what follows from a value, and what it costs.
void StartPolicy(Row policy);
std::vector<entity::Rule> PolicyRules();    // all of them, with these:
std::vector<entity::Rule> TermRules();
std::vector<entity::Rule> PriceRules();
QString WhyPlanIsNotOffered(Row policy, const QString& planNo);    // empty: there is no such plan
bool AreTermsOffered(Row policy);                                  // term and premium-paying term, as far as the tariff tells
// Before it is saved, and before it is deleted with all that hangs on it.
void CheckPolicy(Row policy);
void DeletePolicy(Database& db, const QVariant& key);
// A unit that a premium deposit bought belongs to that deposit.
void CheckUnitRemoval(Row unit);
entity::List PolicyRegister();

bool IsPension(const plans::TDMPlan& plan);
// Its table of premiums is loaded. A new database has none, or a few samples.
bool HasRates(const plans::TDMPlan& plan);
bool WokeAny(Row row, std::initializer_list<const char*> fields);
// Once a plan was chosen: what it needs to know besides.
void AskPlanOptions(Row policy, Screens& screens);
bool LacksOption(Row policy);    // its plan is sold with one of several
void EditRiders(Row policy, Screens& screens);
void ShowPremiumWorking(Row policy, Screens&);
void ShowAnnuityWorking(Row policy, Screens&);
