#pragma once
#include "platform/data/RecordSet.h"

namespace reports {

// The columns of an address, joined as `table`, under names of their own: "LetterAdd1". AddressLines reads them again.
QString AddressColumns(const QString& table, const QString& prefix);

// As letters have it: the parts that there are, line by line; telephone numbers last.
QStringList AddressLines(Row row, const QString& prefix, bool withPhones = true);

// Agencies, clients and prospects by name, with their e-mail addresses.
Codes AddressBook(Database& db);

}
