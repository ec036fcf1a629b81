#pragma once
#include "platform/data/RecordSet.h"

// Asks again, inside the save, about each line that the user has taken out of the record: another desk may have begun to use it since.
void RecheckRemoved(Row record, const QString& lines, void (*refuseInUse)(Database& db, int line));
