#pragma once
#include "communication/sms/Queue.h"
#include "platform/data/CheckedSql.h"
#include "platform/data/RecordSet.h"

namespace companion {

// Whether a row of a run's list is still to be told: what it is about, and the last day on which that has a meaning.
using IsWanted = std::function<bool(const QString& subject, QDate upTo)>;

struct RunMessages {
    std::vector<sms::Message> messages{};    // They are not signed yet.
    int lackRates = 0;                       // Those left out, since an amount that they name can't be worked out.
};
// The messages of a run by the book as it stands now. The run has the columns of its schedule, too.
RunMessages MessagesOf(Database& db, Row run, const CheckedRows& list, const IsWanted& isWanted);

}
