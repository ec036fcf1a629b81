#pragma once
#include "communication/sms/Queue.h"
#include "platform/data/CheckedSql.h"
#include "platform/data/RecordSet.h"

namespace companion {

// Whether a row of a run's list is still to be told: what it is about, and the last day on which that has a meaning.
using IsWanted = std::function<bool(const QString& subject, QDate upTo)>;

// The messages of a run by the book as it stands now. They are not signed yet. The run has the columns of its schedule, too.
std::vector<sms::Message> MessagesOf(Database& db, Row run, const CheckedRows& list, const IsWanted& isWanted);

}
