#pragma once
#include "import/WorkBook.h"
#include "import/save/Batch.h"

// The two halves of the save. Both run inside its transaction.
namespace importing {

// Agencies, families, members, and the new policies with their dues.
void SaveNewRows(const WorkBook& book, Batch& batch);
// Conversions, deposits and bounced cheques of stored policies.
void SaveFupAndConversions(const WorkBook& book, bool mayMoveBack, Batch& batch);

}
