#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

namespace lines {

// The rules that every document with plan lines shares. Lives and riders follow plan and holder; terms, premium-paying terms, modes and
// annuity options are offered, and a single choice is taken. They stand after the document's rule for a new plan and before its price.
std::vector<entity::Rule> OfferRules(const LineTable& table);
// Riders have the term and the most that the line's terms and sum allow, or less where the user has chosen less. True if any has changed.
bool FitRiders(const LineTable& table, Row row);

}
