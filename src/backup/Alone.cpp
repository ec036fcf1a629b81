#include "backup/Alone.h"
#include "platform/data/Database.h"
#include <QThread>
#include <sqlite3.h>

namespace backup {
namespace {
// The server takes a moment to notice that a program has ended.
bool IsAloneOnServer(Database& db)
{
    for (int attempt = 0; attempt < 10; ++attempt, QThread::msleep(100))
        if (!db.Int("select count(*) from pg_stat_activity where datname = current_database() and usesysid is not null and pid <> pg_backend_pid()"))
            return true;
    return false;
}

int Execute(Database& db, const char* sql) { return sqlite3_exec(db.Native<sqlite3>(), sql, nullptr, nullptr, nullptr); }
}

Alone::Alone(Database& db, const QString& refusal) : db(db)
{
    if (db.IsServer()) {
        if (!IsAloneOnServer(db)) throw DatabaseError{refusal};
        return;
    }
    // Lists that were not read to their end would count as other readers.
    auto* connection = db.Native<sqlite3>();
    for (sqlite3_stmt* query = nullptr; (query = sqlite3_next_stmt(connection, query));) sqlite3_reset(query);
    // SQLite leaves its write-ahead log only when nobody else has the file open.
    const int result = Execute(db, "pragma journal_mode = delete; pragma locking_mode = exclusive; begin exclusive; commit");
    if (result == SQLITE_OK) return;
    LetOthersIn();
    throw DatabaseError{result == SQLITE_BUSY ? refusal : QString::fromUtf8(sqlite3_errstr(result))};
}

Alone::~Alone()
{
    if (!db.IsServer()) LetOthersIn();
}

// The lock goes with the next read.
void Alone::LetOthersIn() { Execute(db, "pragma locking_mode = normal; select count(*) from sqlite_master; pragma journal_mode = wal"); }

}
