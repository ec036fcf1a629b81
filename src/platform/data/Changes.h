#pragma once
#include "platform/data/RecordSet.h"

// What a save has changed, as Database::saved tells it: the names of the tables written. Where a table's rows were only updated, the columns
// follow as "PolicyProposal.PolicyStatus", so that a list which shows none of them need not be read anew.

QSet<QString> ChangesOf(const std::vector<Row>& written);
// The result of this query may be another after these changes.
bool Touches(const QSet<QString>& changes, const QString& sql);
