#pragma once
#include "platform/entity/Entity.h"

// What most reports let the user choose. A Query makes conditions of the fields, by the names given here.
namespace reports {

Field Agencies();                                                            // agencies
Field Modes(const QString& caption = "Mode OF Payment");                     // modes
Field Statuses(const QString& caption = "Types Of Policies");                // statuses
Field Policies();                                                            // policies, by family and holder
Field Members();                                                             // members, by family
Field Dates(const QString& caption);                                         // from, to
Field FiveYears(const QString& years = "5 years");                           // fiveYears
Field Plans();                                                               // plans, by category
Field Orders(const Codes& orders);                                           // order; it starts with the first one
Field Layouts();                                                             // layout: S saves pages, D is detailed
Field NewPage(const QString& caption = "Start new page for  each group");    // newPage
Field AllAgencies();                                                         // agencies, starting with "Others" too
// The levels of a tree of people by families. Prospects who were entered by themselves have none and stand together, as far as the condition
// lets them through.
std::vector<QString> PeopleByFamily(const QString& without = "1 = 1");
// The field, or all fields of a box, enabled only while this holds.
Field OnlyIf(const std::function<bool(Row)>& holds, Field field);
// Holds while the list is in one of these orders.
std::function<bool(Row)> InOrders(const QString& orders);
// The field `address` can be ticked in these orders. The rule unticks it when an order other than by family or holder is chosen.
Field ShowAddress(const QString& orders = "FH");
entity::Rule UntickAddress(const QString& orders = "FH");

// How a setting starts that holds a key or a number, and is empty.
inline const entity::Start noKey{QVariant(QMetaType::fromType<int>())};

// The dates that a report starts with.
void ThisMonth(Row settings);    // up to today
void WholeMonth(Row settings);
void ThisFinancialYear(Row settings);

void RequireDates(Row settings);    // Stops the report unless both are there.
void RequireYear(Row settings, const QString& field = "year");
// Stops the report unless a mode, a status and an agency are ticked.
void RequireTicks(Row settings, const QString& noAgency = "Atleast one Agency should be selected");
// Whether a mode is ticked, or none at all. It is asked of lines on premiums, whose policy may be paid in another mode by now.
bool TakesMode(Row settings, const QString& mode);
QString Period(Row settings);    // " (01/12/2026 - 26/12/2026)" for its title, if both dates are there

}
