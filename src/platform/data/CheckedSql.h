#pragma once
#include "platform/data/Database.h"
#include "platform/data/NamedValues.h"

struct CheckedRows {
    QStringList columns;    // As the query spells them.
    QStringList dateColumns;
    std::vector<NamedValues> rows;
};

// Runs SQL that a user has typed or that the database stores. It must be one select over the tables of the data dictionary, without the
// logins and the password columns, and may call only a short list of functions; anything else is refused with the reason. It then runs
// read-only, for 30 seconds at most. Values that the text doesn't name are passed over. Don't call it inside a transaction.
CheckedRows RunCheckedSql(Database& db, const QString& sql, const Values& values = {});
