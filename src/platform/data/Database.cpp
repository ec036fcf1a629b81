#include "platform/data/Database.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/EngineErrors.h"
#include "platform/data/NewDatabase.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Schema.h"
#include "platform/data/ServerResult.h"
#include "platform/data/SqlFunctions.h"
#include "platform/data/Version.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "platform/system/Try.h"
#include <QDateTime>
#include <QDir>
#include <QFileInfo>
#include <QHostAddress>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QScopedValueRollback>
#include <QSqlDriver>
#include <QSqlError>

namespace {
Database* opened = nullptr;

// Tells the server's book from any other that takes its place: a restore makes the tables anew, and an upgrade changes the version.
const QString edition = "(select concat(tableoid, ' ', Version) from Setting limit 1)";

// From now on the desk hears of other desks' saves. The server would compile each long query for a second to run it in a tenth.
const char* const beginOnServer = "listen saved; select set_config(name, 'off', false) from pg_settings where name = 'jit'";

// The server knows no database of this name. It tells capital letters apart, which an office doesn't. A new name may be a slip.
QString FindOrMakeDatabase(const QSqlDatabase& server, const QString& name, const LoginRefused& refused)
{
    QSqlQuery query(server);
    query.prepare("select datname from pg_database where lower(datname) = lower(?)");
    query.addBindValue(name);
    if (query.exec() && query.next()) return query.value(0).toString();
    query.exec("select rolcreatedb or rolsuper from pg_roles where rolname = current_user");
    if (!query.next() || !query.value(0).toBool()) throw refused;
    if (!ask->Yes("The server has no database " + name + ". Do you want to make a new, empty one?")) throw Abort{};
    // Sorts as the built-in engine does. Another desk may be faster.
    query.exec("create database \"" + QString(name).replace('"', "\"\"") + "\" template template0 encoding 'UTF8' locale 'C.UTF-8'");
    return name;
}

// Asked after a failure. An error without the server's code is the client's own, which may have lost the server without knowing it yet.
bool IsConnected(const Database& db, const QSqlDatabase& handle, const QSqlError& error)
{
    const bool isDoubtful = db.IsServer() && error.isValid() && error.nativeErrorCode().isEmpty();
    return handle.isOpen() && (!isDoubtful || ServerResult::IsThere(db.Native<PGconn>()));
}

// Whether something that had no effect yet may be tried once more on a new connection: the old one was lost, and not by the user's wish.
bool MayTryAgain(const Database& db, const QSqlDatabase& handle, const QSqlError& error)
{
    return !IsConnected(db, handle, error) && error.nativeErrorCode() != ServerResult::givenUp;
}

// A number that changes every day and whenever another program has written to the file. SQLite tells only that it was written, not what.
int StateOf(Database& db)
{
    constexpr int days = 1'000, writes = 1'000'000;
    return int(Today().toJulianDay() % days) * writes + (db.IsServer() ? 0 : db.Int("pragma data_version") % writes);
}

// A parameter without a value would be null, and the query would silently find nothing.
void CheckParameters(const QString& sql, const Values& values)
{
    static const QRegularExpression token(R"('[^']*'|"[^"]*"|::|:(\w+))");
    if (!sql.contains(':')) return;
    for (const QRegularExpressionMatch& hit : token.globalMatch(sql))
        if (const QStringView name = hit.capturedView(1);
            !name.isNull() && std::ranges::none_of(values, [&](const auto& v) { return v.first == name; }))
            throw ProgramFault("No value is given for " + hit.captured() + " in: " + sql);
}

// It only reads, so it may be asked again when the connection was lost.
bool IsQuestion(const QString& sql)
{
    static const QStringList reading{"select", "declare", "fetch"};
    return std::ranges::any_of(reading,
                               [text = QStringView(sql).trimmed()](const QString& word) { return text.startsWith(word, Qt::CaseInsensitive); });
}

bool IsThisMachine(const QString& server)
{
    return server.startsWith('/') || server.compare("localhost", Qt::CaseInsensitive) == 0 || QHostAddress(server).isLoopback();
}

// Of whatever version. A restore would drop the tables of another program.
bool IsOurs(Database& db)
{
    return db.Int(db.IsServer() ? "select count(*) from information_schema.columns where table_name = 'setting' and column_name = 'version'"
                                : "select count(*) from pragma_table_info('Setting') where name = 'Version'") > 0;
}

// The data is in the database: what fails from here on is told, but must not look like a refused save.
void FollowUp(const std::vector<std::function<void()>>& steps)
{
    QString told;
    for (const auto& step : steps) {
        try {
            step();
        } catch (const DatabaseError& error) {
            if (told.isEmpty()) told = error.message;
        } catch (const ProgramFault& fault) {
            reportFault(fault.what());
        } catch (const Abort&) {
        }
    }
    if (!told.isEmpty()) ask->Say(told, Ask::Warning);
}
}

bool IsDatabaseOpen() { return opened; }

CommitUnanswered::CommitUnanswered(qint64 transaction)
    : DatabaseError("The connection to the database was lost while saving. It may have been saved all the same: please look before you do it again."),
      transaction(transaction)
{
}

Database& Db()
{
    if (!opened) throw DatabaseError{"No database is open"};
    return *opened;
}

QVariant Bound(const QVariant& value, bool server)
{
    if (value.isNull()) return QVariant(QMetaType(QMetaType::QString));
    switch (value.typeId()) {
    case QMetaType::Bool: return int(value.toBool());
    // Texts compare as dates up to the year 9999, and a search to the end of that may look a year further.
    case QMetaType::QDate: return std::min(value.toDate(), QDate(9999, 12, 31)).toString(Qt::ISODate);
    case QMetaType::QDateTime: return value.toDateTime().toString("yyyy-MM-dd HH:mm:ss");
    case QMetaType::QString: return Normal(Type::Text, value);
    default: break;
    }
    if (value.typeId() != qMetaTypeId<Money>()) return value;
    return server ? QVariant(value.value<Money>().ToText()) : QVariant(value.value<Money>().ToDouble());
}

Database::Database(const DatabasePlace& where, Opening opening) : place(where)
{
    static int count = 0;
    connection = "database" + QString::number(++count);
    handle = IsServer()
                 ? QSqlDatabase::addDatabase(new ServerDriver(place.mayGoInClear || IsThisMachine(place.server), place.certificate), connection)
                 : QSqlDatabase::addDatabase("QSQLITE", connection);
    try {
        Open();
        if (!HasTables(*this)) MakeNewDatabase(*this);
        if (!IsOurs(*this)) throw DatabaseError{(IsServer() ? place.name : place.file) + " is no database of this program"};
        NoteEdition();
        if (opening == ThisVersion) CheckVersion();
        if (!IsServer()) Query().exec("pragma journal_mode = wal");    // readers and a writer don't wait for each other
        heard = StateOf(*this);
    } catch (...) {
        handle = {};
        QSqlDatabase::removeDatabase(connection);
        throw;
    }
    before = opened;
    opened = this;
}

Database::~Database()
{
    for (Database** d = &opened; *d; d = &(*d)->before)
        if (*d == this) {
            *d = before;
            break;
        }
    handle.close();
    handle = {};
    QSqlDatabase::removeDatabase(connection);
}

void Database::Open()
{
    if (!IsServer()) {
        QDir().mkpath(QFileInfo(place.file).path());
        handle.setDatabaseName(place.file);
        handle.setConnectOptions("QSQLITE_BUSY_TIMEOUT=5000");
        if (!handle.open()) throw DatabaseError{"The database " + place.file + " can't be opened"};
        AddSqlFunctions(handle);
        return;
    }
    ServerResult::RefuseWhileWaiting();
    handle.setHostName(place.server);
    handle.setPort(place.port);
    handle.setUserName(place.user);
    handle.setPassword(place.password);
    handle.setDatabaseName(place.name);
    if (handle.open()) return void(Query().exec(beginOnServer));
    const LoginRefused refused = RefusedLogin(place.server, handle.lastError());
    if (!refused.message.contains("\"" + place.name + "\" does not exist")) throw refused;
    handle.setDatabaseName("postgres");
    if (!handle.open()) throw refused;
    place.name = FindOrMakeDatabase(handle, place.name, refused);
    handle.close();
    handle.setDatabaseName(place.name);
    if (!handle.open()) throw RefusedLogin(place.server, handle.lastError());
    Query().exec(beginOnServer);
}

void* Database::NativeHandle() const { return *static_cast<void* const*>(handle.driver()->handle().constData()); }

void Database::CheckVersion()
{
    const Money version = Amount("select Version from Setting");
    if (version == Money::FromText(Version)) return;
    // A newer one may be the book of other desks, so nobody is told to restore an older backup over it.
    const bool isOlder = PlaceOfVersion(version) < PlaceOfVersion(Money::FromText(Version));
    throw DatabaseError{QString(isOlder ? "Your Database is from Ver %1 whereas EXE file is from Ver %2. Please start the program Trivenska Upgrade, "
                                          "which brings it to this version"
                                        : "Your Database is from Ver %1 whereas EXE file is from Ver %2. Please install the new version of Trivenska "
                                          "on this computer")
                            .arg(version.ToText(), Version)};
}

// While the program waits for the server, events may want to ask it too. That ends silently, since the line is taken.
QSqlQuery Database::Query()
{
    ServerResult::RefuseWhileWaiting();
    return QSqlQuery(handle);
}

void Database::Reconnect()
{
    if (depth || handle.isOpen()) return;
    ServerResult::RefuseWhileWaiting();
    handle.close();
    if (!handle.open()) throw ConnectionLost();
    if (IsServer()) {
        QSqlQuery begun = Query();
        if (!begun.exec(QString(beginOnServer) + "; select " + (editions.isEmpty() ? "null" : edition)) || !begun.next()) {
            handle.close();    // So the next step looks again.
            throw ConnectionLost();
        }
        CheckEdition(begun.value(0));
    }
    heard = -1;
}

void Database::NoteEdition()
{
    if (IsServer()) editions << Value("select " + edition).toString();
}

void Database::CheckEdition(const QVariant& found)
{
    if (editions.isEmpty() || editions.contains(found.toString())) return;
    handle.close();
    throw AnotherBook();
}

void Database::Execute(const QString& sql)
{
    ServerResult::Forget();
    QSqlQuery query = Query();
    if (!query.exec(sql)) Fail(query, sql);
}

void Database::Fail(const QSqlQuery& query, const QString& sql)
{
    const QSqlError error = query.lastError();
    const bool isLost = !IsConnected(*this, handle, error);
    std::optional<DatabaseError> told = Explained(error);
    if (!IsServer() && error.databaseText().contains("disk I/O error")) told = DatabaseError{WhyNotWritten(place.file, told->message)};
    // The server repeats a piece of the statement in its further lines. Quoted texts may be secrets.
    static const QRegularExpression quoted("'([^']|'')*'");
    const QString statement = QString(sql.isEmpty() ? query.lastQuery() : sql).replace(quoted, "'...'");
    const std::exception_ptr failure = isLost ? std::make_exception_ptr(ConnectionLost())
                                       : told ? std::make_exception_ptr(*told)
                                              : std::make_exception_ptr(ProgramFault(error.text().section('\n', 0, 0) + " in: " + statement));
    if (depth) broken = failure;
    std::rethrow_exception(failure);
}

QSqlQuery Database::Prepared(const QString& sql)
{
    for (bool first = true;; first = false) {
        Reconnect();
        // A change outside of a transaction must not run twice, so the server is asked first whether it is still there.
        const bool isLoneChange = IsServer() && !depth && !IsQuestion(sql);
        if (!IsServer() || isLoneChange) ServerResult::Forget();
        QSqlQuery query = Query();
        query.setForwardOnly(true);
        if ((!isLoneChange || query.exec("select 1")) && query.prepare(sql)) return query;
        if (!first || depth || !MayTryAgain(*this, handle, query.lastError())) Fail(query, sql);
    }
}

QSqlQuery Database::Run(const QString& sql, const Values& values)
{
    CheckParameters(sql, values);
    QString text = sql;
    Values single;
    for (const auto& [name, value] : values) {
        if (value.typeId() != QMetaType::QVariantList && value.typeId() != QMetaType::QStringList) {
            single.push_back({name, value});
            continue;
        }
        QVariantList items = value.toList();
        for (QVariant& item : items) item = Bound(item, IsServer());
        QString list = "null";
        // Both engines are slow with many parameters, but read a list in one. On the server its values need a type, which texts already have
        // as parameters: that of their column.
        const bool hasManyKeys =
            items.size() > 100 && std::ranges::all_of(items, [](const QVariant& item) { return item.typeId() == QMetaType::Int; });
        if (!items.isEmpty() && (!IsServer() || hasManyKeys)) {
            list = IsServer() ? "select cast(value as integer) from json_array_elements_text(cast(:" + name + " as json))"
                              : "select value from json_each(:" + name + ')';
            single.push_back({name, QString::fromUtf8(QJsonDocument(QJsonArray::fromVariantList(items)).toJson(QJsonDocument::Compact))});
        } else if (!items.isEmpty()) {
            QStringList places;
            for (const QVariant& item : items) {
                single.push_back({name + '_' + QString::number(places.size()), item});
                places << ':' + single.back().first;
            }
            list = places.join(", ");
        }
        text.replace(QRegularExpression(':' + name + "\\b"), list);
    }
    for (bool first = true;; first = false) {
        QSqlQuery query = Prepared(text);
        for (const auto& [name, value] : single) query.bindValue(':' + name, Bound(value, IsServer()));
        if (query.exec()) return query;
        if (!first || depth || !IsQuestion(text) || !MayTryAgain(*this, handle, query.lastError())) Fail(query);
    }
}

QVariant Database::Value(const QString& sql, const Values& values)
{
    QSqlQuery query = Run(sql, values);
    return query.next() ? query.value(0) : QVariant();
}

Money Database::Amount(const QString& sql, const Values& values) { return Normal(Type::Money, Value(sql, values)).value<Money>(); }

QDate Database::Date(const QString& sql, const Values& values) { return Normal(Type::Date, Value(sql, values)).toDate(); }

void Database::Insert(const QString& table, const QStringList& columns, const std::vector<QVariantList>& rows)
{
    // Each statement is a journey to the server, which takes up to 65,535 values. A copy takes two, but many rows are read much faster.
    constexpr size_t many = 100;
    const size_t most = IsServer() ? std::max<size_t>(1, 50'000 / size_t(columns.size())) : 1;
    const bool copies = IsServer() && depth && rows.size() > many;
    QStringList names;
    for (const QString& column : columns) names << Schema::Sql(column);
    const QString places = '(' + QStringList(names.size(), "?").join(", ") + ')';
    QSqlQuery query;
    for (size_t from = 0, count = 0; from < rows.size(); from += count) {
        const size_t next = std::min(most, rows.size() - from);
        const QString into = table + " (" + names.join(", ") + ')';
        if (copies || next != count)
            query = Prepared(copies ? "copy " + into + " from stdin" : "insert into " + into + " values " + QStringList(next, places).join(", "));
        count = next;
        int place = 0;
        for (size_t i = from; i < from + count; ++i)
            for (const QVariant& value : rows[i]) query.bindValue(place++, Bound(value, IsServer()));
        if (!query.exec()) Fail(query);
    }
}

QSqlQuery Database::Begin(const QString& begin)
{
    for (bool first = true;; first = false) {
        Reconnect();
        QSqlQuery query = Query();
        if (query.exec(begin)) return query;
        if (IsServer() && IsConnected(*this, handle, query.lastError())) Query().exec("rollback");
        if (!first || !MayTryAgain(*this, handle, query.lastError())) Fail(query);
    }
}

void Database::Commit(qint64 transaction)
{
    try {
        return Execute("commit");
    } catch (const DatabaseError&) {
        if (handle.isOpen()) throw;
    }
    // The answer was lost, so the server is asked again, until it can be reached or the user gives up.
    depth = 0;
    broken = nullptr;
    for (bool isKnown = false; !isKnown;) {
        try {
            if (WasCommitted(transaction)) return;
            isKnown = true;
        } catch (const AnotherBook&) {
            throw;
        } catch (const DatabaseError&) {
            if (!ServerResult::GoesOn("The connection to the database was lost while saving. OK asks the server whether it was saved."))
                throw CommitUnanswered(transaction);
        }
    }
    throw ConnectionLost();
}

bool Database::WasCommitted(qint64 transaction)
{
    Run("select pg_advisory_xact_lock(2133)");    // Waits until that transaction has ended, one way or the other.
    return Value("select txid_status(:id)", {{"id", transaction}}).toString() == "committed";
}

void Database::Transaction(const std::function<void()>& work)
{
    ServerResult::RefuseWhileWaiting();    // It would spoil the one that waits.
    if (depth) {
        try {
            return work();
        } catch (...) {
            broken = std::current_exception();
            throw;
        }
    }
    const Changes earlier = untold;
    // Waits until no other desk writes. One may have restored a backup since this one came back, so the edition is checked again.
    const QString onServer = "begin; select pg_advisory_xact_lock(2133); select txid_current(), " + (editions.isEmpty() ? "null" : edition);
    qint64 transaction = 0;
    if (QSqlQuery begun = Begin(IsServer() ? onServer : "begin immediate"); begun.next()) {
        CheckEdition(begun.value(1));
        transaction = begun.value(0).toLongLong();
    }
    depth = 1;
    try {
        work();
        if (broken) std::rethrow_exception(broken);    // the server would undo everything and call it a success
        Commit(transaction);
        depth = 0;
    } catch (...) {
        if (handle.isOpen()) Query().exec("rollback");
        depth = 0;
        broken = nullptr;
        afterCommit.clear();
        untold = earlier;
        throw;
    }
    FollowUp(std::exchange(afterCommit, {}));
    PassOn();
}

void Database::Reading(const std::function<void()>& work)
{
    if (depth) return work();
    Begin(IsServer() ? "begin isolation level repeatable read read only" : "begin");
    depth = 1;
    const auto end = qScopeGuard([this] {
        if (handle.isOpen()) QSqlQuery(handle).exec("rollback");
        depth = 0;
        broken = nullptr;
    });
    work();
}

bool Database::Attempt(const std::function<void()>& work)
{
    Execute("savepoint attempt");
    const std::exception_ptr before = broken;
    bool done = true;
    try {
        work();
    } catch (const std::exception&) {
        done = false;
        Execute("rollback to attempt");
        broken = before;
    }
    Execute("release attempt");
    return done;
}

void Database::AfterCommit(const std::function<void()>& work)
{
    if (depth)
        afterCommit.push_back(work);
    else
        work();
}

int Database::GetNextId(const QString& table, int count)
{
    int last = 0;
    const auto take = [&] {
        last = Int("update IdGenerator set Id = Id + :count where TableName = :name returning Id", {{"count", count}, {"name", table}});
    };
    IsServer() ? take() : Transaction(take);    // On the server a new record can be started while another desk saves.
    if (!last) throw DatabaseError{"Invalid Table Name passed"};
    return last - count + 1;
}

int Database::GetNextTransactionNo(const QString& type)
{
    if (type.isEmpty()) throw DatabaseError{"Invalid Transaction Type"};
    return Int("select TransactionLastNo from LastTranNo where Type = :type", {{"type", type}}) + 1;
}

int Database::TakeTransactionNo(const QString& type)
{
    if (type.isEmpty()) throw DatabaseError{"Invalid Transaction Type"};
    int number = 0;
    Transaction([&] {
        Run("insert into LastTranNo (Type, TransactionTempNo, TransactionLastNo) values (:type, 0, 0) on conflict do nothing", {{"type", type}});
        number = Int("update LastTranNo set TransactionLastNo = TransactionLastNo + 1, TransactionTempNo = TransactionLastNo + 1 "
                     "where Type = :type returning TransactionLastNo",
                     {{"type", type}});
    });
    return number;
}

void Database::ApplyUpdatesInTransaction(const std::vector<RecordSet*>& sets, const std::function<void()>& first)
{
    for (RecordSet* set : sets) set->PostAll();
    {
        const QScopedValueRollback saving(isSaving, true);
        std::vector<Row> written;
        Transaction([&] {
            if (first) first();
            for (RecordSet* set : sets) set->CheckUnchanged();
            for (RecordSet* set : sets) set->Write(written);
            for (const auto& service : inSave) service(written);
            Tell(TablesOf(written));
        });
        written.clear();
        for (RecordSet* set : sets) set->Written();
    }
    PassOn();
}

std::vector<Row> Database::Write(RecordSet& set)
{
    std::vector<Row> written;
    set.Write(written);
    Tell(TablesOf(written));
    return written;
}

void Database::KeepManyPages()
{
    if (!IsServer()) Execute("pragma cache_size = -65536");
}

void Database::OnSave(QObject* owner, const std::function<void(const Changes&)>& handler)
{
    std::erase_if(listeners, [](const Listener& listener) { return !listener.owner; });
    listeners.push_back({owner, handler});
}

void Database::Tell(const QSet<QString>& tables, const QHash<QString, QVariantList>& keys)
{
    untold.tables += tables;
    for (const auto& [table, records] : keys.asKeyValueRange()) untold.keys[table] += records;
    PassOn();
}

void Database::PassOn()
{
    if (depth || isSaving || untold.IsEmpty()) return;
    const Changes changes = std::exchange(untold, {});
    if (IsServer() && !changes.tables.isEmpty()) {
        constexpr int longest = 7'999;    // bytes that the server takes
        QStringList tables(changes.tables.begin(), changes.tables.end());
        if (tables.join(',').size() > longest) {
            for (QString& table : tables) table = table.section('.', 0, 0);
            tables.removeDuplicates();
        }
        Query().exec("notify saved, '" + tables.join(',') + '\'');
    }
    Announce(changes);
}

void Database::Announce(const Changes& changes)
{
    std::vector<std::function<void()>> steps;    // a copy: a listener may add another, or end one
    for (const Listener& listener : listeners)
        steps.push_back([listener, &changes] {
            if (listener.owner) listener.handler(changes);
        });
    FollowUp(steps);
}

void Database::Hear()
{
    ServerResult::RefuseWhileWaiting();    // Whoever waits is at work with what he has read.
    Changes changes;
    const int state = StateOf(*this);
    if (IsServer()) changes.tables = ServerResult::Heard(Native<PGconn>());
    if (std::exchange(heard, state) != state)
        for (const TableInfo& table : Schema::Get().Tables()) changes.tables << table.name;
    if (!changes.IsEmpty()) Announce(changes);
}
