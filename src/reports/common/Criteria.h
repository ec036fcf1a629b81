#pragma once
#include "platform/entity/Entity.h"

// What most reports let the user choose. A Query makes conditions of the fields, by the names given here.
namespace reports {

Field Agencies();                                                // agencies
Field Modes(const QString& caption = "Mode OF Payment");         // modes
Field Statuses(const QString& caption = "Types Of Policies");    // statuses
Field Policies();                                                // policies, by family and holder
Field Members();                                                 // members, by family
Field Dates(const QString& caption);                             // from, to
Field FiveYears(const QString& years = "5 years");               // fiveYears

void ThisMonth(Row settings);    // up to today, as a report starts
QString Period(Row settings);    // " (01/12/2026 - 26/12/2026)" for its title, if both dates are there

}
