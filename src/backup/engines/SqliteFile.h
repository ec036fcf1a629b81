#pragma once
#include <QString>
#include <QVariant>
#include <functional>
#include <memory>
#include <vector>
struct sqlite3;
struct sqlite3_stmt;

namespace backup {

// A database file of the built-in engine, opened beside the program's own connection: a snapshot, or one that came out of an archive.
// Every failure is a DatabaseError with the engine's words.
class SqliteFile {
public:
    using Statement = std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)>;

    explicit SqliteFile(const QString& file);    // The file must exist; an empty one is an empty database.

    void Execute(const QString& sql);
    Statement Prepare(const QString& sql);
    // Runs a statement up to its next row. False: there is none.
    bool Next(const Statement& statement);
    // All rows as texts. `value` is bound to the statement's one parameter, if it has one.
    std::vector<QStringList> Rows(const QString& sql, const QString& value = {});
    QString Value(const QString& sql);
    bool IgnoresCase(const QString& table, const QString& column);

    // Replaces all that another connection's database holds with this file's pages, in one transaction.
    void CopyInto(sqlite3* target, const QString& doing);
    sqlite3* Handle() const { return handle.get(); }

private:
    [[noreturn]] static void Fail(sqlite3* connection);
    std::unique_ptr<sqlite3, int (*)(sqlite3*)> handle;
};

}
