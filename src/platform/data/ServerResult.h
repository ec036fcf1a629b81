#pragma once
#include <QSet>
#include <QSqlResult>
#include <memory>

typedef struct pg_conn PGconn;
typedef struct pg_result PGresult;

// One question to PostgreSQL and its answer, for a QSqlQuery. The statement travels together with its values, in one journey over the network.
// Qt's own result makes three: it prepares the statement, runs it and drops it again.
class ServerResult : public QSqlResult {
public:
    ServerResult(const QSqlDriver& driver, PGconn* connection) : QSqlResult(&driver), connection(connection) {}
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
    QByteArray statement;
    std::shared_ptr<PGresult> answer;
};
