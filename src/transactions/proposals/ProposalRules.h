#pragma once
#include "clients/people/Lives.h"
#include "lines/LineTable.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"

// What follows from the fields of a proposal, page by page, and what it must pass.
namespace proposal {

using Rules = std::vector<entity::Rule>;
extern const lines::LineTable planLine;

// Parties.cpp: who proposes whom, and what is known of them already.
void Start(Row proposal);
Rules PartyRules();
// The records of these people were put right while the proposal is open. It takes over their incomes, measurements and ages, and its price follows.
void FollowPeople(Row proposal, const SavedPeople& people, const Changes& changes);
// Opens the record of the proposer or the holder, whose key `column` holds.
entity::Press OpenParty(const QString& column);
// Offers to make a member of a nominee or an appointee whom no record names yet. `column` holds the name.
entity::Then OfferNewMember(const QString& column, const QString& ageColumn);
bool HasMinorNominee(Row proposal);

// Premium.cpp: the plan and its price.
Rules PremiumRules();
bool IsPension(Row proposal);
void CheckSex(Row proposal);
void CheckModeAndTerm(Row proposal);
// The premium of a pension, or what it depends on, is new, and it isn't what the sum assured costs.
std::optional<Ask::Objection> ObjectionToPremium(Row proposal, const lines::PlanLine& line);
void AskPlanOptions(Row proposal, Screens& screens);
void EditRiders(Row proposal, Screens& screens);
void ShowPremiumWorking(Row proposal, Screens&);
void ShowAnnuityWorking(Row proposal, Screens&);

// History.cpp: earlier policies and proposals, questions of health, the female and the minor life.
Rules HistoryRules();

// Checks.cpp
void Check(Row proposal);
void RefuseConfirmed(Row proposal);
// The question before a policy goes with its proposal, together with the documents that rest on it. It is empty if the policy stays.
QString LostWith(Database& db, const QVariant& policy);

// Pages.cpp
std::vector<entity::Page> Pages();

}
