#include "platform/data/ServerResult.h"
#include "platform/data/AskOnce.h"
#include "platform/data/ConnectionLost.h"
#include "platform/system/Ask.h"
#include "platform/system/Errors.h"
#include <QDateTime>
#include <QDeadlineTimer>
#include <QFile>
#include <QScopedValueRollback>
#include <QSqlError>
#include <QSqlField>
#include <QSqlRecord>
#include <future>
#include <libpq-fe.h>
#include <poll.h>
#include <sys/socket.h>
#include <thread>

// ---- Waiting for the server

namespace {
using Answer = std::shared_ptr<PGresult>;
Answer Owned(PGresult* result) { return {result, PQclear}; }

constexpr int moment = 50;    // The milliseconds between two looks at the Cancel button.

bool isWaiting = false;
bool hasGivenUp = false;    // The user has cancelled the last wait.

// True as soon as something has arrived or, when there is more to send, there is room for it. False after a moment.
bool IsReady(PGconn* connection, bool sends)
{
    pollfd socket{PQsocket(connection), short(sends ? POLLIN | POLLOUT : POLLIN), 0};
    return poll(&socket, 1, moment) > 0;
}

class Wait {
public:
    Wait() { hasGivenUp = false; }
    ~Wait()
    {
        if (isShown) ask->EndProgress();
    }
    bool GoesOn()
    {
        if (!patience.hasExpired()) return true;
        isShown = true;
        hasGivenUp = !ask->ShowProgress("The server doesn't answer yet. Waiting for it...", 0, true);
        return !hasGivenUp;
    }

private:
    const QScopedValueRollback<bool> waiting{isWaiting, true};
    const QDeadlineTimer patience{ServerResult::patience};
    bool isShown = false;
};

// Until all is sent and, if an answer is wanted, that has come.
void Exchange(PGconn* connection, bool wantsAnswer)
{
    Wait wait;
    for (int unsent; (unsent = PQflush(connection)) > 0 || (!unsent && wantsAnswer && PQisBusy(connection));) {
        if (!IsReady(connection, unsent) && !wait.GoesOn()) shutdown(PQsocket(connection), SHUT_RDWR);
        if (!PQconsumeInput(connection)) break;
    }
}

// As PQgetResult, which would let the window freeze.
Answer NextAnswer(PGconn* connection)
{
    Exchange(connection, true);
    return Owned(PQgetResult(connection));
}

// Sends something, whose size may be more than the line takes at once, and waits for the last of its answers.
Answer LastAnswer(PGconn* connection, const std::function<int()>& send)
{
    PQsetnonblocking(connection, true);
    Answer last;
    if (send())
        while (const Answer next = NextAnswer(connection)) {
            last = next;
            if (PQresultStatus(last.get()) == PGRES_COPY_IN || PQstatus(connection) != CONNECTION_OK) break;
        }
    PQsetnonblocking(connection, false);
    return last;
}
}

std::shared_ptr<PGresult> ServerResult::RunScript(PGconn* connection, const QByteArray& script)
{
    return LastAnswer(connection, [&] { return PQsendQuery(connection, script.constData()); });
}

bool ServerResult::SendRows(PGconn* connection, const QByteArray& lines)
{
    PQsetnonblocking(connection, true);
    const bool isTaken = PQputCopyData(connection, lines.constData(), int(lines.size())) > 0;
    Exchange(connection, false);
    PQsetnonblocking(connection, false);
    return isTaken && PQstatus(connection) == CONNECTION_OK;
}

std::shared_ptr<PGresult> ServerResult::EndRows(PGconn* connection, const char* refusal)
{
    return LastAnswer(connection, [&] { return PQputCopyEnd(connection, refusal) > 0; });
}

void ServerResult::RefuseWhileWaiting()
{
    if (isWaiting) throw Abort{};
}

bool ServerResult::GoesOn(const QString& request)
{
    const QScopedValueRollback waiting(isWaiting, true);
    return !hasGivenUp && ask->GoesOn(request);
}

// ---- The login

QSqlResult* ServerDriver::createResult() const { return new ServerResult(*this); }

bool ServerDriver::hasFeature(DriverFeature feature) const
{
    return feature == PreparedQueries || feature == PositionalPlaceholders || feature == QuerySize;
}

bool ServerDriver::isOpen() const { return line && PQstatus(line.get()) == CONNECTION_OK; }

void ServerDriver::close()
{
    ServerResult::Forget();
    line.reset();
}

bool ServerDriver::open(const QString& name, const QString& user, const QString& password, const QString& server, int port, const QString&)
{
    close();
    // Somebody else in the network may take the server's place. So the password itself is never sent, and the server must prove over this very
    // line that it knows it. From that a stranger could still find out a password that can be guessed; he gets nothing where the desk knows the
    // server by its certificate.
    const QByteArray proof = mayGoInClear ? "" : "require";
    // When power or network fail, neither side learns it. The desk gives the server up after 20 seconds, or its window would hang for a
    // quarter of an hour. The server gives the desk up after a minute, or the others would wait for the rows it held.
    const std::vector<std::pair<const char*, QByteArray>> wishes{
        {"host", server.toUtf8()},
        {"port", QByteArray::number(port)},
        {"user", user.toUtf8()},
        {"password", password.toUtf8()},
        {"dbname", name.toUtf8()},
        {"sslmode", certificate.isEmpty() ? proof : "verify-ca"},
        {"sslrootcert", QFile::encodeName(certificate)},
        {"channel_binding", proof},
        {"connect_timeout", QByteArray::number(connectSeconds)},
        {"keepalives_idle", "10"},
        {"keepalives_interval", "5"},
        {"keepalives_count", "3"},
        {"tcp_user_timeout", "20000"},
        {"application_name", "Trivenska"},
        {"client_encoding", "UTF8"},
        {"options", "-c datestyle=iso -c lock_timeout=10s -c idle_in_transaction_session_timeout=5min "
                    "-c tcp_keepalives_idle=30 -c tcp_keepalives_interval=10 -c tcp_keepalives_count=3 "
                    // An office's book fits into the server's memory, where a row found by an index costs hardly more than the next one.
                    "-c random_page_cost=1.1"}};
    // It waits for the name to be looked up and for each of the server's addresses, so it has a thread of its own. After Cancel that ends by itself.
    std::packaged_task<std::shared_ptr<PGconn>()> login([wishes] {
        std::vector<const char*> names, values;
        for (const auto& [wish, value] : wishes) names.push_back(wish), values.push_back(value.constData());
        names.push_back(nullptr);
        return std::shared_ptr<PGconn>(PQconnectdbParams(names.data(), values.data(), false), PQfinish);
    });
    std::future<std::shared_ptr<PGconn>> made = login.get_future();
    std::thread(std::move(login)).detach();
    Wait wait;
    while (made.wait_for(std::chrono::milliseconds(moment)) != std::future_status::ready)
        if (!wait.GoesOn()) {
            setLastError(QSqlError({}, {}, QSqlError::ConnectionError, ServerResult::givenUp));
            return false;
        }
    line = made.get();
    if (!isOpen()) setLastError(QSqlError({}, QString::fromUtf8(PQerrorMessage(line.get())), QSqlError::ConnectionError));
    return isOpen();
}

// ---- What is asked, and what is remembered

namespace {

struct Question {
    PGconn* connection;
    QByteArray statement;
    std::vector<std::optional<QByteArray>> values{};
    std::vector<int> areBytes{};

    auto Parts() const { return std::tie(connection, statement, values); }
    bool operator<(const Question& other) const { return Parts() < other.Parts(); }
    // Passes it on as libpq takes it.
    template<class Send> auto Through(Send send) const
    {
        std::vector<const char*> texts;
        std::vector<int> lengths;
        for (const auto& value : values) {
            texts.push_back(value ? value->constData() : nullptr);
            lengths.push_back(value ? int(value->size()) : 0);
        }
        return send(connection, statement.constData(), int(values.size()), nullptr, texts.data(), lengths.data(), areBytes.data(), 0);
    }
};

int remembering = 0;    // How many AskOnce live.
std::map<Question, Answer> remembered;
std::vector<Question>* gathered = nullptr;    // While it is set, questions are only collected.

Answer AnswerTo(const Question& question)
{
    const bool isWriting = PQtransactionStatus(question.connection) != PQTRANS_IDLE;
    const auto answered = [&] { return LastAnswer(question.connection, [&] { return question.Through(PQsendQueryParams); }); };
    if (isWriting) remembered.clear();
    if (isWriting || !remembering) return answered();
    if (const auto known = remembered.find(question); known != remembered.end()) return known->second;
    const Answer answer = answered();
    if (PQresultStatus(answer.get()) == PGRES_TUPLES_OK) remembered.emplace(question, answer);
    return answer;
}
}

AskOnce::AskOnce() { ++remembering; }

AskOnce::~AskOnce()
{
    if (!--remembering) remembered.clear();
}

void ServerResult::Forget() { remembered.clear(); }

// The server's last words come before the end of the connection, so they are read until that shows.
bool ServerResult::IsThere(PGconn* connection)
{
    constexpr int silence = 200;    // After so many milliseconds without a word the connection counts as good.
    pollfd socket{PQsocket(connection), POLLIN, 0};
    while (PQstatus(connection) == CONNECTION_OK && poll(&socket, 1, silence) > 0 && PQconsumeInput(connection)) {
    }
    return PQstatus(connection) == CONNECTION_OK;
}

// The server sends its notifications unasked, so this waits for nothing.
QSet<QString> ServerResult::Heard(PGconn* connection)
{
    QSet<QString> tables;
    PQconsumeInput(connection);
    while (const std::unique_ptr<PGnotify, decltype(&PQfreemem)> told{PQnotifies(connection), PQfreemem})
        if (told->be_pid != PQbackendPID(connection))
            for (const QString& table : QString::fromUtf8(told->extra).split(',')) tables << table;
    return tables;
}

void AskOnce::Ahead(Database& db, const Questions& questions)
{
    if (!db.IsServer() || !remembering || questions.size() < 2) return;
    std::vector<Question> all;
    {
        const QScopedValueRollback collect(gathered, &all);
        for (const auto& [sql, values] : questions) db.Run(sql, values);
    }
    std::erase_if(all, [](const Question& question) { return remembered.contains(question); });
    if (all.size() < 2) return;
    auto* connection = db.Native<PGconn>();
    if (PQtransactionStatus(connection) != PQTRANS_IDLE || !PQenterPipelineMode(connection)) return;
    for (const Question& question : all) question.Through(PQsendQueryParams);
    PQpipelineSync(connection);
    bool isGivenUp = false;
    const auto next = [&] {
        const Answer answer = NextAnswer(connection);
        isGivenUp |= hasGivenUp;
        return answer;
    };
    for (const Question& question : all) {
        // What fails here is asked again by itself, and fails where somebody hears of it.
        const Answer answer = next();
        if (PQresultStatus(answer.get()) == PGRES_TUPLES_OK) remembered.emplace(question, answer);
        next();    // The end of this answer.
    }
    next();    // The end of all.
    PQexitPipelineMode(connection);
    if (isGivenUp) throw ConnectionLost();    // Asked by itself, it would keep the user waiting once more.
}

// ---- The result

namespace {
// The server's numbers of the types that don't come as texts.
QMetaType TypeOf(Oid type)
{
    switch (type) {
    case 16: return QMetaType::fromType<bool>();
    case 17: return QMetaType::fromType<QByteArray>();
    case 20: return QMetaType::fromType<qlonglong>();
    case 21:
    case 23:
    case 26: return QMetaType::fromType<int>();
    case 700:
    case 701:
    case 1700: return QMetaType::fromType<double>();
    case 1082: return QMetaType::fromType<QDate>();
    case 1083: return QMetaType::fromType<QTime>();
    case 1114:
    case 1184: return QMetaType::fromType<QDateTime>();
    default: return QMetaType::fromType<QString>();
    }
}

// Its parameters are numbered: "where Name = $1".
QByteArray Numbered(const QString& sql)
{
    QString numbered;
    QChar quote;
    for (int parameters = 0; const QChar c : sql) {
        if (quote.isNull() && c == '?') {
            numbered += '$' + QString::number(++parameters);
            continue;
        }
        if (c == '\'' || c == '"') quote = quote.isNull() ? c : quote == c ? QChar() : quote;
        numbered += c;
    }
    return numbered.toUtf8();
}
}

void ServerResult::AddCell(QByteArray& line, QByteArrayView text)
{
    for (const char c : text) {
        if (c == '\\' || c == '\t' || c == '\n' || c == '\r') line += '\\';
        line += c == '\t' ? 't' : c == '\n' ? 'n' : c == '\r' ? 'r' : c;
    }
}

namespace {
// Sends the rows that the server waits for after "copy ... from stdin".
Answer Copied(PGconn* connection, int columns, const QVariantList& cells)
{
    QByteArray lines;
    for (qsizetype i = 0; i < cells.size(); ++i) {
        const QVariant& cell = cells[i];
        if (cell.typeId() == QMetaType::QByteArray && !cell.toByteArray().isNull())
            lines += "\\\\x" + cell.toByteArray().toHex();
        else if (const QString text = cell.toString(); !text.isNull())
            ServerResult::AddCell(lines, text.toUtf8());
        else
            lines += "\\N";
        lines += (i + 1) % columns ? '\t' : '\n';
    }
    return LastAnswer(connection,
                      [&] { return PQputCopyData(connection, lines.constData(), int(lines.size())) > 0 && PQputCopyEnd(connection, nullptr) > 0; });
}
}

bool ServerResult::prepare(const QString& sql)
{
    statement = Numbered(sql);
    return true;
}

bool ServerResult::reset(const QString& script) { return Take(RunScript(connection, script.toUtf8())); }

bool ServerResult::exec()
{
    const bool isCopy = statement.startsWith("copy ");
    Question question{connection, statement};
    for (const QVariant& value : isCopy ? QVariantList() : boundValues()) {
        const bool isBytes = value.typeId() == QMetaType::QByteArray, isNull = isBytes ? value.toByteArray().isNull() : value.toString().isNull();
        question.areBytes.push_back(isBytes);
        question.values.push_back(isNull ? std::nullopt : std::optional(isBytes ? value.toByteArray() : value.toString().toUtf8()));
    }
    if (gathered) {
        gathered->push_back(question);
        return true;
    }
    const Answer first = AnswerTo(question);
    return Take(PQresultStatus(first.get()) == PGRES_COPY_IN ? Copied(connection, PQnfields(first.get()), boundValues()) : first);
}

bool ServerResult::Take(const std::shared_ptr<PGresult>& given)
{
    answer = given;
    const ExecStatusType status = PQresultStatus(answer.get());
    const bool isDone = status == PGRES_TUPLES_OK || status == PGRES_COMMAND_OK;
    if (!isDone)
        setLastError(QSqlError("The server refused the statement",
                               QString::fromUtf8(answer ? PQresultErrorMessage(answer.get()) : PQerrorMessage(connection)), QSqlError::StatementError,
                               hasGivenUp ? givenUp : QString(PQresultErrorField(answer.get(), PG_DIAG_SQLSTATE))));
    setAt(QSql::BeforeFirstRow);
    setSelect(status == PGRES_TUPLES_OK);
    setActive(isDone);
    return isDone;
}

QVariant ServerResult::data(int column)
{
    const QMetaType type = TypeOf(PQftype(answer.get(), column));
    if (isNull(column)) return QVariant(type);
    const char* text = PQgetvalue(answer.get(), at(), column);
    switch (type.id()) {
    case QMetaType::Bool: return *text == 't';
    case QMetaType::Int: return atoi(text);
    case QMetaType::LongLong: return qlonglong(atoll(text));
    case QMetaType::Double: return QByteArray::fromRawData(text, PQgetlength(answer.get(), at(), column)).toDouble();
    case QMetaType::QByteArray: {
        size_t size = 0;
        unsigned char* bytes = PQunescapeBytea(reinterpret_cast<const unsigned char*>(text), &size);
        const QByteArray value(reinterpret_cast<const char*>(bytes), qsizetype(size));
        PQfreemem(bytes);
        return value;
    }
    case QMetaType::QDate: return QDate::fromString(QString::fromLatin1(text), Qt::ISODate);
    case QMetaType::QTime: return QTime::fromString(QString::fromLatin1(text), Qt::ISODate);
    case QMetaType::QDateTime: return QDateTime::fromString(QString::fromLatin1(text), Qt::ISODateWithMs).toLocalTime();
    default: return QString::fromUtf8(text);
    }
}

bool ServerResult::isNull(int column) { return PQgetisnull(answer.get(), at(), column); }

bool ServerResult::fetch(int row)
{
    if (!isActive() || row < 0 || row >= size()) return false;
    setAt(row);
    return true;
}

int ServerResult::size() { return PQntuples(answer.get()); }
int ServerResult::numRowsAffected() { return atoi(PQcmdTuples(answer.get())); }

QSqlRecord ServerResult::record() const
{
    QSqlRecord columns;
    for (int i = 0; isActive() && i < PQnfields(answer.get()); ++i)
        columns.append(QSqlField(QString::fromUtf8(PQfname(answer.get(), i)), TypeOf(PQftype(answer.get(), i))));
    return columns;
}
