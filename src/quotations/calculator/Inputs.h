#pragma once
#include "lines/PlanLine.h"
#include "quotations/calculator/Calculator.h"

// What the pages of the calculator have in common. Their columns bear the names of a policy's.
namespace calculator {

// The empty start values that give a field its type.
entity::Start NoNumber();
entity::Start NoAmount();
entity::Start NoDate();

Field PolicyField();
Field PlanField();
Field ChildAgeField();                                                                      // Or a dependant's; for the plans that go by it.
Field SexField();                                                                           // For the plans with rates of their own for women.
Field Choice(const QString& caption, const QString& column, const entity::Start& start);    // It is off while there is only one.
Field Result(const QString& caption, const QString& column);                                // An amount that the page works out.
// Health plans have no accident cover.
bool MayCoverAccidents(Row page);
// What a stored policy knows besides the fields: the holder's sex and the plan's option.
Fields UnseenFields();

// The hidden field beside that of a birth date. It holds the assumed one of a client of whom only the age is known: no page shows that.
Field AssumedBirthDate(const QString& birthDate);
QDate BirthDateIn(Row page, const QString& birthDate);    // The known one, or else the assumed one.
void ShowBirthDate(Row page, const QString& birthDate, int member);

entity::If PlanHas(bool (*holds)(const plans::TDMPlan&));

// A birth date and the age beside it tell each other, as on the date in the column `on`. With `byPlan` the plan's birthday rule gives the age.
entity::Rule AgeRule(const QString& birthDate, const QString& age, const QString& on, bool byPlan = false);
// Offers terms, premium-paying terms and modes, as far as the page has these fields. The last rule of a page, which is woken by any change,
// is AnyChange.
entity::Rule TermsRule();
entity::Rule AnyChange(void (*then)(Row));

lines::PlanLine LineOf(Row page);
// Fills in as much accident cover as the plan gives with this sum, life and mode, beside the riders that the page knows.
void FollowAccidentCover(Row page, const std::vector<plans::TRider>& riders = {});
// Fills those of the usual columns that the page has. The FUP of a fully paid policy is the end of its premium-paying term.
void LoadPolicy(Row page, const TdmPolicy& policy);

// Columns with the names by which the user is asked for them.
using Needs = std::vector<std::pair<const char*, const char*>>;
bool HasAll(Row page, const Needs& needs);
void Require(Row page, const Needs& needs, const QStringList& more = {});
void RefuseNegative(Row page, std::initializer_list<const char*> amounts);
// Shows what the plan objects to, and then stops.
void ValidateWithPlan(const lines::PlanLine& line, const plans::Messages& toRiders = {});

}
