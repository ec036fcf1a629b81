#pragma once
#include "presentations/goals/Goal.h"

// A goal's inputs and results are columns of the combination's row that are not stored: its entry. These functions carry them between the
// entry, the goal and the stored rows. NeedsRecalculation is on while the plan lines are not those of the inputs.
namespace goals {

std::vector<std::pair<QString, Type>> EntryColumns();
QStringList InputColumns();    // As rules name them.

Wish ReadWish(const Goal& goal, Row entry);
Wish ReadAskedWish(const Goal& goal, Row entry);    // With the amount that was asked for, where the field shows what was reached.
Proposal ReadProposal(Row entry);

// Remembers amount and budget as the user has entered them. In some goals what is reached then takes their place, but a later change of
// another input still starts from these.
void KeepAsked(Row entry);
// Fills the entry of a new combination with the goal's defaults, and that of a stored one from its rows. No line changes.
void FillEntry(const Goal& goal, Row entry);
// Works out the lines anew, if an input has changed. It refuses an invalid wish and a line without a rate, and then changes nothing.
void Calculate(const Goal& goal, Row entry);
// Takes these lines in place of the combination's, and shows what they bring and cost.
void SetProposal(const Goal& goal, Row entry, const Proposal& proposal);
// The same for lines that the user has changed. They may have other years than he has entered.
void SetChangedProposal(const Goal& goal, Row entry, const Proposal& proposal);
// Before the save: calculates, and keeps the inputs in header, members and needs.
void StoreEntry(const Goal& goal, Row entry);

}
