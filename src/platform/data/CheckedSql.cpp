#include "platform/data/CheckedSql.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/Schema.h"
#include <QDeadlineTimer>
#include <QScopeGuard>
#include <QSqlError>
#include <sqlite3.h>

// A read-only transaction is not enough: a second statement can leave it, and an administrator's login reads files and hashes. So the text
// is first prepared on an empty copy of the tables, where SQLite's authorizer sees all that it would touch.

namespace {
constexpr int longestRun = 30'000;            // milliseconds
constexpr qint64 mostMemory = 400'000'000;    // bytes
const QStringList ownFunctions{"yearof", "monthof", "addmonths", "adddays", "monthsbetween", "daysbetween"};
const QStringList functions = ownFunctions + QString("abs avg coalesce count length like lower ltrim max min nullif replace round rtrim substr "
                                                     "substring sum trim upper")
                                                 .split(' ');

[[noreturn]] void RefuseQuery(const QString& why) { throw DatabaseError{"The query can't be used: " + why}; }

int Authorize(void*, int action, const char* table, const char* name, const char*, const char*)
{
    const bool allowed = action == SQLITE_SELECT || (action == SQLITE_FUNCTION && functions.contains(name, Qt::CaseInsensitive)) ||
                         (action == SQLITE_READ && !QString(name).contains("password", Qt::CaseInsensitive) &&
                          (Schema::Get().Find(table) || (!*name && !QString(table).contains('_'))));    // A subquery's rows are counted.
    return allowed ? SQLITE_OK : SQLITE_DENY;
}

sqlite3* EmptyCopy()
{
    static const std::unique_ptr<sqlite3, int (*)(sqlite3*)> copy = [] {
        sqlite3* made = nullptr;
        sqlite3_open(":memory:", &made);
        for (const TableInfo& table : Schema::Get().Tables()) {
            QStringList columns;
            for (const ColumnInfo& column : table.columns) columns << '"' + column.name + "\" " + column.kind;
            const QString create = "create table \"" + table.name + "\" (" + columns.join(", ") + ')';
            if (table.name != "DatabaseUser") sqlite3_exec(made, create.toUtf8(), nullptr, nullptr, nullptr);
        }
        for (const QString& name : ownFunctions)
            sqlite3_create_function(
                made, name.toUtf8(), -1, SQLITE_UTF8, nullptr, [](sqlite3_context*, int, sqlite3_value**) {}, nullptr, nullptr);
        sqlite3_db_config(made, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
        sqlite3_set_authorizer(made, Authorize, nullptr);
        return std::unique_ptr<sqlite3, int (*)(sqlite3*)>(made, sqlite3_close);
    }();
    return copy.get();
}

// Refuses what the two engines would read in different ways.
void CheckText(const QString& sql)
{
    const auto anyCase = QRegularExpression::CaseInsensitiveOption;
    static const QRegularExpression start("^(select|with)\\b", anyCase), foreign(R"([;\\$\[`\x00]|--|/\*|pg_|databaseuser)", anyCase),
        named(R"((\w+)["'\s]*(\([^()]*\))?\s*as\s*(not\s+)?(materialized\s*)?\()", anyCase);
    if (!sql.contains(start)) RefuseQuery("it must begin with select");
    if (const auto found = foreign.match(sql); found.hasMatch()) RefuseQuery("it must not contain " + found.captured());
    for (auto all = named.globalMatch(sql); all.hasNext();)
        if (const QString name = all.next().captured(1); Schema::Get().Find(name)) RefuseQuery(name + " is the name of a table");
}

// The columns of the result, with their types where the dictionary or their source tells them. `given` keeps what the text names.
std::vector<std::pair<QString, std::optional<Type>>> Inspect(const QString& sql, Values& given)
{
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(EmptyCopy(), sql.toUtf8(), -1, &statement, nullptr) != SQLITE_OK) RefuseQuery(sqlite3_errmsg(EmptyCopy()));
    const auto finish = qScopeGuard([&] { sqlite3_finalize(statement); });
    QStringList named;
    for (int i = 1; i <= sqlite3_bind_parameter_count(statement); ++i) {
        named << sqlite3_bind_parameter_name(statement, i);
        if (std::ranges::none_of(given, [&](const auto& value) { return ':' + value.first == named.last(); }))
            RefuseQuery("there is no value for " + named.last());
    }
    std::erase_if(given, [&](const auto& value) { return !named.contains(':' + value.first); });
    std::vector<std::pair<QString, std::optional<Type>>> columns;
    for (int i = 0; i < sqlite3_column_count(statement); ++i) {
        auto& [name, type] = columns.emplace_back(sqlite3_column_name(statement, i), std::nullopt);
        if (QString(sqlite3_column_decltype(statement, i)).startsWith("date"))
            type = Type::Date;
        else if (Type known; Schema::Get().TypeOf(name, known))
            type = known;
    }
    return columns;
}

// On the server a text that went through a function or through || respects case, which 'like' never does on the built-in engine.
QString ForServer(const QString& sql)
{
    static const QRegularExpression like(R"('[^']*'(*SKIP)(*FAIL)|"[^"]*"(*SKIP)(*FAIL)|\blike\b)", QRegularExpression::CaseInsensitiveOption);
    return QString(sql).replace(like, "ilike");
}

// About the bytes that a value takes besides its place in the row.
qint64 LengthOf(const QVariant& value)
{
    if (value.typeId() == QMetaType::QByteArray) return value.toByteArray().size();
    return value.typeId() == QMetaType::QString ? 2 * value.toString().size() : 0;
}

// A date that a query has put together may be a 29 February that doesn't exist.
QVariant ValueOf(const QVariant& read, std::optional<Type> type)
{
    if (!type) return read.typeId() == QMetaType::Double ? Normal(Type::Money, read) : read;
    if (*type == Type::Date && read.typeId() == QMetaType::QString && read.toString().endsWith("-02-29"))
        return QDate(read.toString().left(4).toInt(), 3, 1).addDays(-1);
    const QVariant value = Normal(*type, read);
    return value.isNull() && !read.isNull() ? read : value;
}

// Makes the connection read-only and limits its time. The result undoes that; on the server it ends with the transaction.
std::function<void()> Confine(Database& db, QDeadlineTimer& deadline)
{
    if (db.IsServer()) {
        db.Execute("set transaction read only; set local statement_timeout = " + QString::number(longestRun));
        return [] {};
    }
    auto* const handle = db.Native<sqlite3>();
    db.Execute("pragma query_only = 1");
    sqlite3_progress_handler(
        handle, 10'000, [](void* timer) { return int(static_cast<QDeadlineTimer*>(timer)->hasExpired()); }, &deadline);
    return [&db, handle] {
        sqlite3_progress_handler(handle, 0, nullptr, nullptr);
        db.Execute("pragma query_only = 0");
    };
}
}

CheckedRows RunCheckedSql(Database& db, const QString& typed, const Values& values)
{
    QString sql = typed.trimmed();
    if (sql.endsWith(';')) sql.chop(1);
    CheckText(sql);
    Values given = values;
    const auto columns = Inspect(sql, given);
    CheckedRows result;
    for (const auto& [name, type] : columns) {
        result.columns << name;
        if (type == Type::Date || type == Type::DateTime) result.dateColumns << name;
    }
    QDeadlineTimer deadline(longestRun);
    qint64 memory = 0;
    const auto take = [&](QSqlQuery& query) {
        bool any = false;
        for (; query.next(); any = true) {
            constexpr qint64 emptyRow = 3'000;
            memory += emptyRow;
            NamedValues& row = result.rows.emplace_back();
            for (size_t i = 0; i < columns.size(); ++i) {
                const QVariant value = query.value(int(i));
                memory += LengthOf(value);
                row.Set(columns[i].first, ValueOf(value, columns[i].second));
            }
            if (memory > mostMemory || deadline.hasExpired()) throw DatabaseError{"it finds too many rows"};
        }
        return any;
    };
    QString failure;
    const auto read = [&] {
        const auto release = Confine(db, deadline);
        try {
            // A server would send all rows at once, however many there are, so it is asked for them in portions.
            QSqlQuery query = db.Run(db.IsServer() ? "declare typed no scroll cursor for " + ForServer(sql) : sql, given);
            do {
                if (db.IsServer()) query = db.Run("fetch 500 from typed");
            } while (take(query) && db.IsServer());
            failure = query.lastError().databaseText();
        } catch (const ConnectionLost&) {
            throw;
        } catch (const std::exception& error) {    // Whatever the engine doesn't understand here is no fault of the program.
            failure = error.what();
        }
        release();
    };
    const auto readAndUndo = [&] {
        read();
        throw DatabaseError{failure};
    };
    db.IsInTransaction() ? void(db.Attempt(readAndUndo)) : db.Reading(read);    // A running transaction goes on as it was.
    if (!failure.isEmpty()) RefuseQuery(deadline.hasExpired() ? "it takes more than 30 seconds" : failure);
    return result;
}
