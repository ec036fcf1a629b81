#pragma once
#include "platform/data/Database.h"
#include <QSet>
#include <QSqlResult>
#include <memory>

typedef struct pg_conn PGconn;
typedef struct pg_result PGresult;

// One question to PostgreSQL and its answer, for a QSqlQuery. The statement travels together with its values, in one journey over the network.
// Qt's own result makes three: it prepares the statement, runs it and drops it again.
// When the server lets the user wait, a living window says so. Its Cancel ends the connection.
class ServerResult : public QSqlResult {
public:
    // A script is any number of statements without values. Its result is that of the last one.
    enum Kind { Statement, Script };
    ServerResult(const QSqlDriver& driver, PGconn* connection, Kind kind = Statement) : QSqlResult(&driver), connection(connection), kind(kind)
    {
        RefuseWhileWaiting();
    }
    // The window that says so lets events through, and one of them may want to ask the server too. That ends silently, since the line is taken.
    static void RefuseWhileWaiting();
    // For whom Qt's results are too slow: the last answer to a script, waited for in the same way.
    static std::shared_ptr<PGresult> RunScript(PGconn* connection, const QByteArray& script);
    // The rows of a "copy ... from stdin", any number of times, and their end, which a text refuses. The answer is that to the whole.
    static bool SendRows(PGconn* connection, const QByteArray& lines);
    static std::shared_ptr<PGresult> EndRows(PGconn* connection, const char* refusal = nullptr);
    static bool Reconnect(PGconn* connection);
    // The server answers, if only with a refusal. Asked before a login, for which Qt would let the window freeze.
    static bool Responds(const DatabasePlace& place);
    static inline int patience = 5'000;                  // How many milliseconds the server may take before the user is told.
    static inline const QString givenUp = "given up";    // The code of the error after that Cancel.

    static QSet<QString> Heard(PGconn* connection);                // The tables that other desks have told of since the last time.
    static bool IsThere(PGconn* connection);                       // Asked after a failure: a connection learns late that its server has crashed.
    static void AddCell(QByteArray& line, QByteArrayView text);    // As the server's COPY reads it.
    static void Forget();    // Something is about to be written past these results, so nothing that AskOnce remembers is sure any more.

protected:
    bool prepare(const QString& sql) override;
    bool exec() override;
    bool reset(const QString& sql) override { return prepare(sql) && exec(); }
    QVariant data(int column) override;
    bool isNull(int column) override;
    bool fetch(int row) override;
    bool fetchFirst() override { return fetch(0); }
    bool fetchLast() override { return fetch(size() - 1); }
    int size() override;
    int numRowsAffected() override;
    QSqlRecord record() const override;

private:
    PGconn* connection;
    const Kind kind;
    QByteArray statement;
    std::shared_ptr<PGresult> answer;
};
