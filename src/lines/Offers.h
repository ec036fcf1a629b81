#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

// What a line's plan allows. The functions need a line with a plan.
namespace lines {

// None: it can't be told, since the tariff is not loaded or the life is not known, and the user types the number.
using Allowed = std::optional<std::vector<int>>;

int EntryAge(const PlanLine& line);    // The age by which terms are offered; of two lives, their joint age.
Allowed AllowedTerms(const PlanLine& line);
Allowed AllowedPayingTerms(const PlanLine& line);
bool AreTermsOffered(const PlanLine& line);    // Term and premium-paying term, as far as the tariff tells.
// Those of `names`, which is codes::modes or codes::longModes. A stored one may have been withdrawn since.
Codes AllowedModes(const PlanLine& line, const Codes& names, const QVariant& stored = {});
Codes AllowedAnnuityOptions(const PlanLine& line);    // Those that the tariff has rates for; without any, all that the plan knows.
Codes AllowedAnnuityModes(const PlanLine& line);      // Of the option chosen.
Codes Numbers(const std::vector<int>& list);
bool IsOffered(const Codes& choices, const QVariant& value);

// What a box offers that chooses a life for a plan: all people in use who live.
QString PeopleToInsure();

// The insurer's plans that meet a condition, as "814   New Endowment" and key. `own` is among them in any case.
Codes PlansWhere(const QString& condition, const Values& values, int own);
// Those that may be offered for a commencement on this date.
Codes PlansOnSale(QDate date, int own = 0);

// The choices for some options of a line.
Codes OptionsOfPlan(int plan);    // of its survival benefits or its cover
Codes FundsOfPlan(int plan);
Codes LoyaltyBases(const plans::TDMPlan& plan);
Codes OccupationClasses();

}
