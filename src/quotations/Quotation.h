#pragma once
#include "lines/LineTable.h"
#include "platform/entity/Screens.h"

// A quotation, which the agent calls a presentation: one or several plans priced for one client.
Entity Quotation();
extern const lines::LineTable quotationLines;

// Shows lines of one holder in the quotation dialog and stores nothing. Lines that the user leaves alone come back as they were. False: he
// cancelled, and nothing has changed. What he changes of the plans' funds goes into the caller's set of lines::planFunds.
bool EditLines(Screens& screens, QDate date, std::vector<lines::PlanLine>& edited, RecordSet& funds);

// Appends copies of a line, each with its terms or its commencement `step` years further than the one before. A copy that the plan does not
// allow ends the copying with a message; those before it stay.
void CopyLines(Row line, int count, bool changesTerm, int step);
void AskAndCopyLines(Row line, Screens& screens);

entity::List QuotationRegister();
