#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

namespace lines {

// The rules that every document with plan lines shares. Lives and riders follow plan and holder; terms, premium-paying terms, modes and
// annuity options are offered, and a single choice is taken. They stand after the document's rule for a new plan and before its price.
std::vector<entity::Rule> OfferRules(const LineTable& table);
// Fits the riders of a policy or a proposal to its terms and sum, and prices them. Where the tariff has no rate, only a premium stays that the
// user has typed; `anew` if it was for other terms, so that the tariff's takes its place.
void SuggestRiders(const LineTable& table, Row row, bool anew);

}
