/*
 * Copies whole databases between PostgreSQL and an SQLite file, table by table, with the tables
 * described by Shape. Towards the file, rows come through a cursor in batches and go into a
 * prepared insert; towards the server, they are turned into COPY text and sent in chunks. In both
 * directions a table is created first, then filled, then given its indexes. Rows travel by
 * position, so the select, the insert and the new table must all keep the column order of the
 * Shape.
 */
#include "backup/engines/Server.h"
#include "backup/engines/Shape.h"
#include "backup/engines/SqliteFile.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/Database.h"
#include "platform/data/EngineErrors.h"
#include "platform/data/ServerResult.h"
#include "platform/system/Progress.h"
#include <QLocale>
#include <QScopeGuard>
#include <QSqlError>
#include <libpq-fe.h>
#include <sqlite3.h>

// Rows pass through the server's own client library: Qt has neither cursors nor COPY, and takes three times as long.
namespace backup {
namespace {
using Result = std::shared_ptr<PGresult>;

// Passes on a result with the expected status and throws otherwise. A lost connection is told
// apart first, since its message would say nothing about the statement. A null result counts as
// failed, and the text then comes from the connection.
Result Checked(PGconn* server, const Result& result, ExecStatusType expected)
{
    if (PQresultStatus(result.get()) == expected) return result;
    if (PQstatus(server) != CONNECTION_OK) throw ConnectionLost();
    const QString text = QString::fromUtf8(result ? PQresultErrorField(result.get(), PG_DIAG_MESSAGE_PRIMARY) : PQerrorMessage(server)).trimmed();
    const QSqlError error({}, text, QSqlError::StatementError, PQresultErrorField(result.get(), PG_DIAG_SQLSTATE));
    throw Explained(error).value_or(DatabaseError{text});
}

void Bind(sqlite3_stmt* insert, int place, Type type, const char* text, int length)
{
    const auto cell = [&] { return QByteArray::fromRawData(text, length); };
    if (type == Type::Money || type == Type::Number) {
        sqlite3_bind_double(insert, place, cell().toDouble());
    } else if (type == Type::Blob) {
        // The server writes bytes as \x and hex digits, so "\x4142" becomes the two bytes "AB".
        // SQLite must copy them, because the array ends with this block.
        const QByteArray bytes = QByteArray::fromHex(cell().mid(2));
        sqlite3_bind_blob(insert, place, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
    } else {
        // Not copied: the text belongs to the server's result, which TableToFile keeps until the
        // row is inserted.
        sqlite3_bind_text(insert, place, text, length, SQLITE_STATIC);    // A column of integers converts it by itself.
    }
}

void TableToFile(Database& db, const Shape& table, SqliteFile& file, Progress& progress)
{
    auto* server = db.Native<PGconn>();
    const int columns = int(table.columns.size());
    file.Execute(table.CreateTable(false));
    const auto insert = file.Prepare("insert into " + table.Quoted(false) + " values (" + QStringList(columns, "?").join(", ") + ')');
    const bool hasPictures = std::ranges::count(table.columns, Type::Blob, &Shape::Column::type);
    // Rows with blobs can be large, so fewer of them are held in memory at a time.
    const int atOnce = hasPictures ? 50 : 5000;
    // A small table takes one journey. Its cursor goes with the next one's, or with the transaction.
    const QByteArray fetch = "fetch " + QByteArray::number(atOnce) + " from copied";
    QByteArray statement =
        ("close all; declare copied no scroll cursor for select " + table.ColumnList(true) + " from " + table.Quoted(true) + "; ").toUtf8() + fetch;
    // A batch that is not full is the last. 12000 rows without blobs come as 5000, 5000 and 2000;
    // 10000 rows need a third, empty batch to show the end. The first round also declares the
    // cursor, later ones only fetch.
    for (int count = atOnce; count == atOnce; statement = fetch) {
        const Result rows = Checked(server, ServerResult::RunScript(server, statement), PGRES_TUPLES_OK);
        count = PQntuples(rows.get());
        for (int row = 0; row < count; ++row) {
            // Null cells are not bound below. Without this they would keep the value of the row
            // before.
            sqlite3_clear_bindings(insert.get());
            for (int i = 0; i < columns; ++i)
                if (!PQgetisnull(rows.get(), row, i))
                    Bind(insert.get(), i + 1, table.columns[size_t(i)].type, PQgetvalue(rows.get(), row, i), PQgetlength(rows.get(), row, i));
            file.Next(insert);
            sqlite3_reset(insert.get());
        }
        progress.Step(0);
    }
    // Made after the rows, so that the inserts need not maintain them.
    for (const QString& index : table.CreateIndexes(false)) file.Execute(index);
}

// Adds a cell as COPY's text format wants it.
void AppendCell(QByteArray& line, sqlite3_stmt* row, int column, Type type)
{
    // Must be asked before the cell is read, as reading can convert it and make the type
    // meaningless.
    const int stored = sqlite3_column_type(row, column);
    if (stored == SQLITE_NULL) {
        line += "\\N";
    } else if (stored == SQLITE_FLOAT) {
        // Number may use an exponent; the rest is written as plain decimals, so 0.00001 does not
        // turn into 1e-05.
        line += QByteArray::number(sqlite3_column_double(row, column), type == Type::Number ? 'g' : 'f', QLocale::FloatingPointShortest);
    } else {
        // SQLite turns integers into their digits here, so they take the same path as text. The
        // length is asked for after the conversion, as it belongs to the converted form.
        const auto* bytes = static_cast<const char*>(sqlite3_column_blob(row, column));
        const QByteArrayView cell(bytes, sqlite3_column_bytes(row, column));
        if (type == Type::Blob) {
            // COPY takes one backslash away, so the bytes 41 42 are sent as \\x4142 and reach the
            // server as \x4142.
            line += "\\\\x" + cell.toByteArray().toHex();
            return;
        }
        ServerResult::AddCell(line, cell);
    }
}

void TableToServer(SqliteFile& file, const Shape& table, Database& db, Progress& progress)
{
    auto* server = db.Native<PGconn>();
    db.Execute(table.CreateTable(true));
    const auto rows = file.Prepare("select " + table.ColumnList(false) + " from " + table.Quoted(false));
    Checked(server, ServerResult::RunScript(server, ("copy " + table.Quoted(true) + " from stdin").toUtf8()), PGRES_COPY_IN);
    // However this ends, the connection must leave COPY before it takes the next statement.
    auto leave = qScopeGuard([server] { ServerResult::EndRows(server, "cancelled"); });
    QByteArray lines;
    for (bool more = true; more;) {
        if ((more = file.Next(rows)))
            for (size_t i = 0; i < table.columns.size(); ++i) {
                AppendCell(lines, rows.get(), int(i), table.columns[i].type);
                lines += i + 1 < table.columns.size() ? '\t' : '\n';
            }
        // Collects at least 65536 bytes before sending. The round that finds no more rows sends
        // what is left.
        if (more && lines.size() < 1 << 16) continue;
        // A null result makes Checked throw with the connection's own message.
        if (!ServerResult::SendRows(server, lines)) Checked(server, nullptr, PGRES_COMMAND_OK);
        lines.resize(0);
        progress.Step(0);
    }
    // Dismissed before the regular end, or a failure there would end the COPY a second time.
    leave.dismiss();
    Checked(server, ServerResult::EndRows(server), PGRES_COMMAND_OK);
    for (const QString& index : table.CreateIndexes(true)) db.Execute(index);
}

// The statements that give a table, named by %1, the owner and the rights of the table Setting.
QStringList RightsOfTables(Database& db)
{
    return db.Column<QStringList>("select 'grant ' || privilege_type || ' on %1 to ' || cast(cast(grantee as regrole) as text) from pg_class, "
                                  "aclexplode(relacl) where oid = to_regclass('setting') and grantee not in (0, relowner) union all "
                                  "select 'alter table %1 owner to ' || cast(cast(relowner as regrole) as text) from pg_class "
                                  "where oid = to_regclass('setting')");
}
}

void CopyServerToFile(Database& db, SqliteFile& file)
{
    db.Reading([&] {
        // Bind expects bytes in hex, and the extra digits let floating-point numbers come back
        // exactly. "set local" lasts only as long as the transaction.
        db.Execute("set local bytea_output = hex; set local extra_float_digits = 3");
        const std::vector<Shape> tables = ShapesOnServer(db);
        Progress progress("Backup in progress...", std::ssize(tables));
        file.Execute("begin");
        for (const Shape& table : tables) {
            TableToFile(db, table, file, progress);
            progress.Step();
        }
        file.Execute("commit");
    });
}

void CopyFileToServer(SqliteFile& file, Database& db)
{
    // The file's tables and the present rights are both read before anything is dropped: an
    // unreadable file then costs nothing, and the rights would vanish with the tables.
    const std::vector<Shape> tables = ShapesOf(file);
    Progress progress("Restoring the database...", std::ssize(tables));
    const QString rights = RightsOfTables(db).join("; ");
    // CreateTable gives columns that ignore case the type citext, so the extension must be there
    // first.
    db.Execute("set local client_min_messages = warning; create extension if not exists citext");
    for (const Shape& old : ShapesOnServer(db)) db.Execute("drop table " + old.Quoted(true) + " cascade");
    for (const Shape& table : tables) {
        TableToServer(file, table, db, progress);
        db.Execute("analyze " + table.Quoted(true) + "; " + QString(rights).replace("%1", table.Quoted(true)));
        progress.Step();
    }
    db.NoteEdition();
}

}
