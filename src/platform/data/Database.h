#pragma once
#include "platform/data/Changes.h"
#include "platform/data/Money.h"
#include "platform/system/Errors.h"
#include <QObject>
#include <QPointer>
#include <QSqlDatabase>
#include <QSqlQuery>
#include <QVariant>
#include <exception>
#include <functional>
#include <vector>

class RecordSet;
class Row;

using Values = std::vector<std::pair<QString, QVariant>>;

// Where a database is: a file of the built-in engine, or a server.
struct DatabasePlace {
    QString file{};
    QString server{}, name{}, user{}, password{};
    int port = 5432;
    bool mayGoInClear = false;    // A server on another machine is accepted although it offers no encryption.
    QString certificate{};        // The file with the server's certificate, or with that of its authority. No other server is accepted.
};

// The server doesn't answer, or doesn't let this user in.
struct LoginRefused : DatabaseError {
    using DatabaseError::DatabaseError;
    static LoginRefused WrongPassword(const QString& user)
    {
        LoginRefused refused("Login failed for user " + user);
        refused.isWrongPassword = true;
        return refused;
    }
    bool isWrongPassword = false;    // or a wrong name: another one may help
};

// The connection broke while a transaction was being committed, and the server can't be asked yet whether it went through.
struct CommitUnanswered : DatabaseError {
    explicit CommitUnanswered(qint64 transaction);
    qint64 transaction;    // For Database::WasCommitted.
};

// The one connection of a program, over the built-in SQLite or an office's PostgreSQL. The same SQL text runs on both when it
// binds its values (":name", given by name), joins texts with ||, takes the first rows with limit and writes `as` before every alias.
class Database : public QObject {
    Q_OBJECT
public:
    static const char* const Version;    // "2.133", from CMakeLists.txt: the database that this program works on.
    // Opens it; one without tables is made complete first. Throws DatabaseError.
    enum Opening { ThisVersion, AnyVersion };    // Only a restore and an upgrade work on another version.
    explicit Database(const DatabasePlace& place, Opening opening = ThisVersion);
    ~Database() override;
    void CheckVersion();
    // The connection as the engine's own library knows it: sqlite3 or PGconn.
    template<class Connection> Connection* Native() const { return static_cast<Connection*>(NativeHandle()); }

    bool IsServer() const { return !place.server.isEmpty(); }
    const DatabasePlace& Place() const { return place; }

    // Runs one statement. A list is bound whole, "where AgencyInternalNo in (:ticked)", and an empty one finds nothing. What the database
    // refuses is a DatabaseError; a statement that it doesn't understand, or a parameter without a value, is a ProgramFault.
    QSqlQuery Run(const QString& sql, const Values& values = {});
    // The first column of the first row; null when there is none.
    QVariant Value(const QString& sql, const Values& values = {});
    int Int(const QString& sql, const Values& values = {}) { return Value(sql, values).toInt(); }
    Money Amount(const QString& sql, const Values& values = {});
    QDate Date(const QString& sql, const Values& values = {});
    // The first column of all rows, as this list or set.
    template<class List = QVariantList> List Column(const QString& sql, const Values& values = {})
    {
        List column;
        for (QSqlQuery row = Run(sql, values); row.next();) column.insert(column.end(), row.value(0).template value<typename List::value_type>());
        return column;
    }
    // Statements that can't be prepared: those that create, change or drop something.
    void Execute(const QString& sql);
    // New rows, as many as there are at a time.
    void Insert(const QString& table, const QStringList& columns, const std::vector<QVariantList>& rows);

    // All or nothing, also when `work` passes over an error. Called inside another transaction it becomes part of that. On both engines only
    // one desk at a time is in a transaction, so what `work` reads stays true until it ends. It must not wait for the user.
    void Transaction(const std::function<void()>& work);
    // What `work` reads is the book at one moment. It writes nothing, and no other desk waits for it.
    void Reading(const std::function<void()>& work);
    bool IsInTransaction() const { return depth > 0; }
    bool WasCommitted(qint64 transaction);
    // Called in the transaction that restores or upgrades the book, once that is done: this program goes on with it. Whoever else has the former
    // one open is told so (AnotherBook), and nothing of his is written into this one.
    void NoteEdition();
    // Runs once everything is in the database for good: removing the files of deleted records.
    void AfterCommit(const std::function<void()>& work);
    // Inside a transaction: if `work` fails, only its own changes are undone, and the answer is false.
    bool Attempt(const std::function<void()>& work);

    // The first of `count` new keys of a table, never given out again.
    int GetNextId(const QString& table, int count = 1);
    // Proposes the next number of a document type; the save takes the final one with TakeTransactionNo.
    int GetNextTransactionNo(const QString& type);
    int TakeTransactionNo(const QString& type);

    // Posts what is being edited, then writes all sets in their order in one transaction, `first` before them and the ledger after
    // them. A refusal leaves the database and every pending change as they were.
    void ApplyUpdatesInTransaction(const std::vector<RecordSet*>& sets, const std::function<void()>& first = {});

    // For services inside a transaction: writes what changed in a set past the ledger. Their handles live as long as the set.
    std::vector<Row> Write(RecordSet& set);

    // The ledger: called inside the save with each row written or deleted, which still knows its values as read.
    std::vector<std::function<void(const std::vector<Row>& written)>> inSave;
    // Until `owner` is destroyed, `handler` is told what each save has changed: those of this program once they are in the database for good,
    // those of all others by Hear.
    void OnSave(QObject* owner, const std::function<void(const Changes& changes)>& handler);
    // For a service that wrote past the save. What is told inside a transaction goes out together after it.
    void Tell(const QSet<QString>& tables, const QHash<QString, QVariantList>& keys = {});
    // Tells what other programs have written since the last time. Called whenever the user begins something, whose lists are then read anew. It
    // asks a server nothing, since that sends its news unasked.
    void Hear();
    // For work that comes back to the pages of a large book again and again: SQLite's usual 2 MB don't hold them.
    void KeepManyPages();

private:
    void Open();
    QSqlQuery Query();
    QSqlQuery Begin(const QString& begin);
    void Commit(qint64 transaction);
    void CheckEdition(const QVariant& found);
    [[noreturn]] void Fail(const QSqlQuery& query, const QString& sql = {});
    void Reconnect();
    void PassOn();
    void Announce(const Changes& changes);
    QSqlQuery Prepared(const QString& sql);
    void* NativeHandle() const;
    friend RecordSet;

    DatabasePlace place;
    QString connection;
    QSqlDatabase handle;
    Database* before = nullptr;    // the open one before this
    QStringList editions;          // of the server's book that this program knows
    int depth = 0;
    struct Listener {
        QPointer<QObject> owner;
        std::function<void(const Changes&)> handler;
    };
    std::vector<Listener> listeners;
    Changes untold;           // Waits for the end of the transaction and of the save.
    bool isSaving = false;    // The sets don't hold yet what was saved.
    int heard = 0;            // The state of the file that Hear knows; -1: whatever was written may have been missed.
    std::vector<std::function<void()>> afterCommit;
    std::exception_ptr broken;    // why the running transaction can't be committed any more
};

// The open one, for look-ups and services that are given none.
Database& Db();
bool IsDatabaseOpen();

// A value as the drivers take it: bits as 0 and 1, dates as text, amounts exact, texts without trailing blanks.
QVariant Bound(const QVariant& value, bool server);
