#pragma once
#include "lines/PlanLine.h"
#include <map>

namespace lines {

// Of people, by their keys.
using BirthDates = std::map<int, QDate>;

// What the user has typed; 0 where a choice was filled in. A wrong age may have cut it.
struct TypedTerms {
    int term = 0, payingTerm = 0;
};

// The birth date of one of the line's people was put right. What was chosen stays as far as the plan allows it at the age that he has now, and the
// user is told of riders and options that had to change. A term that the plan no longer offers gives way to the only one that it does, else it stays.
// Terms that were typed come back where it does. The price is still the former one. An accident cover that was not chosen is the largest again.
// A bonus rate that was declared for the `former` birth date was not chosen.
void FitToAge(PlanLine& line, const BirthDates& former, bool keepsAccidentCover = true, const TypedTerms& typed = {});
// The line as it was for the former birth dates of all its lives, those under its riders among them.
PlanLine AtFormerAge(PlanLine line, const BirthDates& former);
// Gives each waiver of premiums the terms and the sum that it has for the proposer's age now. Tells the user if he can't have it.
void RenewWaivers(PlanLine& line);

}
