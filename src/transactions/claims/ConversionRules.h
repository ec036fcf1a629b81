#pragma once
#include "clients/people/Lives.h"

// What a conversion offers and shows while it is entered, and the dates that it must keep to.
namespace conversion {

// For a query: the conversion brings new terms, not only another nominee.
inline const QString bringsTerms =
    "(Mode <> '' or coalesce(PlanInternalNo, Term, PremiumPayingTerm, SumAssured, AccidentAmount, Premium) is not null)";

std::vector<entity::Rule> Rules();
void FollowPeople(Row conversion, const SavedPeople& people);
void Check(Row conversion);
void Recheck(Row conversion);
void Delete(Database& db, const QVariant& key);

}
