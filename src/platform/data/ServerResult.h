#pragma once
#include "platform/data/Database.h"
#include <QSet>
#include <QSqlDriver>
#include <QSqlResult>
#include <memory>

typedef struct pg_conn PGconn;
typedef struct pg_result PGresult;

// The line to PostgreSQL. Qt's own driver would let the window freeze until the server lets the desk in.
class ServerDriver : public QSqlDriver {
public:
    explicit ServerDriver(bool mayGoInClear, const QString& certificate = {}) : mayGoInClear(mayGoInClear), certificate(certificate) {}
    PGconn* Line() const { return line.get(); }
    static inline int connectSeconds = 10;    // So long may each address of the server take.

    bool open(const QString& name, const QString& user, const QString& password, const QString& server, int port, const QString& options) override;
    void close() override;
    bool isOpen() const override;
    QVariant handle() const override { return QVariant::fromValue<void*>(Line()); }
    bool hasFeature(DriverFeature feature) const override;
    QSqlResult* createResult() const override;

private:
    const bool mayGoInClear;
    const QString certificate;
    std::shared_ptr<PGconn> line;
};

// One question to PostgreSQL and its answer, for a QSqlQuery. The statement travels together with its values, in one journey over the network.
// Qt's own result makes three: it prepares the statement, runs it and drops it again.
// When the server lets the user wait, a living window says so. Its Cancel ends the connection.
class ServerResult : public QSqlResult {
public:
    explicit ServerResult(const ServerDriver& driver) : QSqlResult(&driver), connection(driver.Line()) {}
    // Throws Abort while the program waits: the window that says so lets events through.
    static void RefuseWhileWaiting();
    // The user's answer; meanwhile the program waits, too. Who has just given up a wait isn't asked.
    static bool GoesOn(const QString& request);
    // For whom Qt's results are too slow: the last answer to a script, waited for in the same way.
    static std::shared_ptr<PGresult> RunScript(PGconn* connection, const QByteArray& script);
    // The rows of a "copy ... from stdin", any number of times, and their end, which a text refuses. The answer is that to the whole.
    static bool SendRows(PGconn* connection, const QByteArray& lines);
    static std::shared_ptr<PGresult> EndRows(PGconn* connection, const char* refusal = nullptr);
    static inline int patience = 5'000;                  // How many milliseconds the server may take before the user is told.
    static inline const QString givenUp = "given up";    // The code of the error after that Cancel.

    static QSet<QString> Heard(PGconn* connection);                // The tables that other desks have told of since the last time.
    static bool IsThere(PGconn* connection);                       // Asked after a failure: a connection learns late that its server has crashed.
    static void AddCell(QByteArray& line, QByteArrayView text);    // As the server's COPY reads it.
    static void Forget();    // Something is about to be written past these results, so nothing that AskOnce remembers is sure any more.

protected:
    bool prepare(const QString& sql) override;
    bool exec() override;
    // Any number of statements without values. The result is that of the last one.
    bool reset(const QString& script) override;
    QVariant data(int column) override;
    bool isNull(int column) override;
    bool fetch(int row) override;
    bool fetchFirst() override { return fetch(0); }
    bool fetchLast() override { return fetch(size() - 1); }
    int size() override;
    int numRowsAffected() override;
    QSqlRecord record() const override;

private:
    bool Take(const std::shared_ptr<PGresult>& given);

    PGconn* const connection;
    QByteArray statement;
    std::shared_ptr<PGresult> answer;
};
