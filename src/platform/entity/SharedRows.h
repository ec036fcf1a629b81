#pragma once
#include "platform/data/RecordSet.h"

// Rows that belong to many records, and that the user may change while he edits one of them, such as the funds of a plan in a quotation. Their
// table is declared with a `via` that leads out of the record:
//
//     .tables = {{"Quotation"}, {"QuotationDetail"}, {.name = "PlanNAVReturn", .via = "PlanInternalNo"}}
//
// The module doesn't read them; whoever needs them opens the set. What he changes there is saved with the record, and goes with it if he cancels.
namespace entity {

// Reads the rows as they are stored by now into another set, and makes the changes of the first one there.
void CopyChanges(RecordSet& from, RecordSet& to);

}
