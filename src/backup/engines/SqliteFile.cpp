/*
 * Wraps an SQLite connection so that failed calls end in a DatabaseError. Execute runs scripts
 * without looking at rows, Prepare and Next walk through a statement, and Rows and Value build on
 * these two for small queries. CopyInto moves the whole database into another connection, page by
 * page.
 */
#include "backup/engines/SqliteFile.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include <sqlite3.h>

namespace backup {

SqliteFile::SqliteFile(const QString& file) : handle(nullptr, sqlite3_close_v2)
{
    sqlite3* opened = nullptr;
    const int result = sqlite3_open_v2(file.toUtf8(), &opened, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX, nullptr);
    // SQLite usually gives a connection even when opening fails. Taking it over first lets Fail
    // read its message, and the handle closes it afterwards.
    handle.reset(opened);
    if (result != SQLITE_OK) Fail(opened);
    sqlite3_busy_timeout(opened, 5000);
    sqlite3_db_config(opened, SQLITE_DBCONFIG_TRUSTED_SCHEMA, 0, nullptr);
}

namespace {
// In the engine's words, unless the disk is full.
DatabaseError ErrorOf(sqlite3* connection, int result, const char* words)
{
    // The low byte is the general kind of an extended code: 778, a failed write, gives 10,
    // SQLITE_IOERR.
    const int kind = result & 0xff;
    const QString text = QString::fromUtf8(words);
    return {kind == SQLITE_FULL || kind == SQLITE_IOERR ? WhyNotWritten(sqlite3_db_filename(connection, "main"), text) : text};
}
}

void SqliteFile::Fail(sqlite3* connection) { throw ErrorOf(connection, sqlite3_errcode(connection), sqlite3_errmsg(connection)); }

void SqliteFile::Execute(const QString& sql)
{
    if (sqlite3_exec(Handle(), sql.toUtf8(), nullptr, nullptr, nullptr) != SQLITE_OK) Fail(Handle());
}

SqliteFile::Statement SqliteFile::Prepare(const QString& sql)
{
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(Handle(), sql.toUtf8(), -1, &statement, nullptr) != SQLITE_OK) Fail(Handle());
    return {statement, sqlite3_finalize};
}

// Does not reset the statement; whoever runs it again must do that, as TableToFile does after each
// insert.
bool SqliteFile::Next(const Statement& statement)
{
    const int result = sqlite3_step(statement.get());
    if (result != SQLITE_ROW && result != SQLITE_DONE) Fail(Handle());
    return result == SQLITE_ROW;
}

std::vector<QStringList> SqliteFile::Rows(const QString& sql, const QString& value)
{
    const Statement query = Prepare(sql);
    // Only a null string means "no parameter"; an empty one is bound.
    if (!value.isNull()) sqlite3_bind_text(query.get(), 1, value.toUtf8(), -1, SQLITE_TRANSIENT);
    std::vector<QStringList> rows;
    while (Next(query)) {
        QStringList& row = rows.emplace_back();
        for (int i = 0; i < sqlite3_column_count(query.get()); ++i)
            row << QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(query.get(), i)));
    }
    return rows;
}

QString SqliteFile::Value(const QString& sql)
{
    const auto rows = Rows(sql);
    return rows.empty() ? QString() : rows[0][0];
}

bool SqliteFile::IgnoresCase(const QString& table, const QString& column)
{
    const char* collation = nullptr;
    sqlite3_table_column_metadata(Handle(), "main", table.toUtf8(), column.toUtf8(), nullptr, &collation, nullptr, nullptr, nullptr);
    // For an unknown column the collation stays null, which does not equal "nocase", so the answer
    // is false.
    return qstricmp(collation, "nocase") == 0;
}

void SqliteFile::CopyInto(sqlite3* target, const QString& doing)
{
    // A read transaction keeps the pages as they are now, whatever other desks save meanwhile.
    Execute("begin; select count(*) from sqlite_master");
    Progress progress(doing, Value("pragma page_count").toInt());
    std::unique_ptr<sqlite3_backup, int (*)(sqlite3_backup*)> copy(sqlite3_backup_init(target, "main", Handle(), "main"), sqlite3_backup_finish);
    if (!copy) Fail(target);
    constexpr int pagesAtOnce = 256;
    int result;
    while ((result = sqlite3_backup_step(copy.get(), pagesAtOnce)) == SQLITE_OK) progress.Step(pagesAtOnce);
    // Finishing the copy rolls the target back if it is incomplete. The file's read transaction
    // ends next, before a failure is thrown, so it is not left open.
    copy.reset();
    Execute("commit");
    if (result != SQLITE_DONE) throw ErrorOf(target, result, sqlite3_errstr(result));
}

}
