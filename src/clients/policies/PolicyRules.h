#pragma once
#include "clients/people/Lives.h"
#include "clients/policies/Policy.h"

// What happens while a policy is entered: what its plan offers, what follows from a value, and what it costs.
void StartPolicy(Row policy);
void FollowPeople(Row policy, const SavedPeople& people);    // Their records were put right while a policy is entered.
std::vector<entity::Rule> PolicyRules();                     // all of them, with these:
std::vector<entity::Rule> TermRules();
std::vector<entity::Rule> PriceRules();
QString WhyPlanIsNotOffered(Row policy, const QString& planNo);    // empty: there is no such plan
// Before it is saved, and before it is deleted with all that hangs on it.
void RecheckPolicy(Row policy);
void CheckPolicy(Row policy);
QString LostWithPolicy(Database& db, const QVariant& key);    // The question before it is deleted.
// A unit that a premium deposit bought belongs to that deposit.
void CheckUnitRemoval(Row unit);
entity::List PolicyRegister();

// Once a plan was chosen: what it needs to know besides.
void AskPlanOptions(Row policy, Screens& screens);
void EditRiders(Row policy, Screens& screens);
void ShowPremiumWorking(Row policy, Screens&);
void ShowAnnuityWorking(Row policy, Screens&);
