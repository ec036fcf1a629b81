#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Entity.h"

// The policies of the agent's book.
Entity Policy();

// The kinds of documents that rest on a stored policy: "Loan", "Premium Deposit".
QStringList DocumentsOfPolicy(Database& db, const QVariant& key);
bool IsOnlyConfirmed(Row policy);                       // None but its proposal.
bool IsBilled(Database& db, const QVariant& policy);    // Commission bills have lines for it, which go with it.

// What a policy is to the plan engine.
const plans::TDMPlan* PlanOf(Row policy);        // none: no plan is chosen yet
plans::TPolicyDetail PolicyInput(Row policy);    // on the screen
plans::TPolicyDetail PolicyInput(Row policy, QDate doc, RecordSet& riders, RecordSet& members);

// The rule for plans whose premium changes after a number of years: works out the second one and when it begins.
void FollowPremium(Row policy);
QDate SecondPremium(Row policy);       // The first one goes with the proposal. None follows a single premium.
void MoveSecondPremium(Row policy);    // With the commencement of a stored policy, while it is the first unpaid one.
void CompletePension(Row policy);      // Fills in the annuity that its price pays, and the price if it has none: what its premium buys.

// What the tariff asks, of a plan that has its premium from there.
std::optional<Money> TariffPremium(lines::PlanLine line);
// A stored policy with the premium and the riders of its new commencement, if it has had those of the former one. None: it costs what it did.
std::optional<lines::PlanLine> PricedForItsDay(Row policy);
// The rule for a confirmed policy. It has the premium of its proposal, which nobody can type over.
void PriceConfirmed(Row policy);
