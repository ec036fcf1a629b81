#pragma once
#include "platform/data/RecordSet.h"

namespace reports {

// The columns of an address, joined as `table`, under names of their own: "LetterAdd1". The others read them again.
QString AddressColumns(const QString& table, const QString& prefix);

// As letters have it: the parts that there are, line by line; telephone numbers last.
QStringList AddressLines(Row row, const QString& prefix, bool withPhones = true);

// In three lines at most, for lists and data sheets: street, town, telephones.
QStringList FormatAddressLines(Row row, const QString& prefix = {});
// Each part in a line of its own, with state and mobile number: for labels and covers.
QStringList FormatDataSetAddress(Row row, const QString& prefix = {});

// Agencies, clients and prospects by name, with their e-mail addresses.
Codes AddressBook(Database& db);

}
