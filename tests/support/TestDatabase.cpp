/*
 * Gives a test a complete database by copying a template instead of building the schema again.
 * Template makes it once and caches its name; the constructor then copies a file for the built-in
 * engine or has the server clone a database, and opens it. Server databases are cloned and dropped
 * over a separate maintenance connection, while built-in ones go with their temporary folder. The
 * helpers at the end write rows for tests.
 */
#include "support/TestDatabase.h"
#include "platform/data/Schema.h"
#include "platform/data/ServerResult.h"
#include "support/Answers.h"
#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QLockFile>

namespace {
DatabasePlace Server(const QString& name)
{
    return {.server = qEnvironmentVariable("PGHOST"),
            .name = name,
            .user = qEnvironmentVariable("PGUSER", "postgres"),
            .password = qEnvironmentVariable("PGPASSWORD"),
            .port = qEnvironmentVariable("PGPORT", "5432").toInt()};
}

// Connections to the maintenance database, which is none of the program's.
void OnServer(const QString& statement)
{
    {
        auto handle = QSqlDatabase::addDatabase(new ServerDriver(true), "maintenance");
        const DatabasePlace place = Server("postgres");
        handle.setHostName(place.server);
        handle.setPort(place.port);
        handle.setUserName(place.user);
        handle.setPassword(place.password);
        handle.setDatabaseName(place.name);
        if (!handle.open()) qFatal("The test server can't be reached");
        QSqlQuery(handle).exec(statement);
    }
    // Handle and query went with the block; Qt complains when a connection is removed while they
    // still exist.
    QSqlDatabase::removeDatabase("maintenance");
}

// Names the template after this build and its state: several builds may share one server.
QString TemplateName()
{
    QString makers;
    // Path and time of change go into the name, so touching one of these files leads to a new
    // template.
    for (const QString& file : QString(TEMPLATE_MAKERS).split(':')) makers += file + QFileInfo(file).lastModified().toString(Qt::ISODateWithMs);
    return "template_" + QCryptographicHash::hash(makers.toUtf8(), QCryptographicHash::Md5).toHex().left(12);
}

// Made by the first test of a run that needs it; other programs wait.
QString Template(Engine engine)
{
    static QHash<int, QString> made;
    QString& name = made[int(engine)];
    if (!name.isEmpty()) return name;
    const QDir folder = QFileInfo(QString(TEMPLATE_MAKERS).section(':', 0, 0)).dir();
    QLockFile lock(folder.filePath("template.lock"));
    // Held until the function returns, so a second process finds the finished template and doesn't
    // build its own at the same time.
    lock.lock();
    name = TemplateName();
    if (engine == Engine::Server) {
        QFile last(folder.filePath("template.server"));    // a server that stays would gather one for each build
        last.open(QIODevice::ReadWrite);
        // The file holds the name of the last template; a different one is dropped before the new
        // name replaces it.
        if (const QString old = last.readAll(); old != name) {
            if (!old.isEmpty()) DropOnServer(old);
            last.resize(0);
            last.write(name.toUtf8());
        }
        {
            // The block closes this connection, as PostgreSQL refuses to copy a database that
            // others are using.
            Answers agrees;
            Database fresh(Server(name));
        }
        return name;
    }
    name = folder.filePath(name + ".db");
    if (!QFile::exists(name)) {
        // The pattern also catches a .new file left by a broken run, but not template.lock or
        // template.server.
        for (const QString& old : folder.entryList({"template_*"})) QFile::remove(folder.filePath(old));
        {
            Database fresh({.file = name + ".new"});
        }
        // The final name appears when the file is complete, so looking for that name is enough of
        // a test above.
        QFile::rename(name + ".new", name);
    }
    return name;
}
}

std::vector<Engine> Engines()
{
    return qEnvironmentVariableIsEmpty("PGHOST") ? std::vector{Engine::BuiltIn} : std::vector{Engine::BuiltIn, Engine::Server};
}

TestDatabase::TestDatabase(Engine engine)
{
    static int count = 0;
    if (engine == Engine::BuiltIn) {
        place.file = folder.filePath("test.db");
        QFile::copy(Template(engine), place.file);
    } else {
        const QString from = Template(engine);
        // The process number keeps parallel test programs apart, the count the tests within one:
        // test_4711_1, test_4711_2.
        place = Server("test_" + QString::number(QCoreApplication::applicationPid()) + '_' + QString::number(++count));
        OnServer("create database " + place.name + " template " + from + " strategy file_copy");
    }
    Open();
}

TestDatabase::~TestDatabase()
{
    Close();
    if (!place.server.isEmpty()) DropOnServer(place.name);
}

std::unique_ptr<Database> TestDatabase::Connect() const
{
    auto opened = std::make_unique<Database>(place);
    if (!opened->IsServer()) opened->Execute("pragma synchronous = off");    // no test survives a power cut
    return opened;
}

// The force option ends connections that are still open, such as another desk's.
void DropOnServer(const QString& name) { OnServer("drop database " + name + " with (force)"); }

Values WithRequired(const QString& table, Values values)
{
    // The table must be in the schema. Columns with a start value are left out, and names are
    // compared exactly as written.
    for (const ColumnInfo& column : Schema::Get().Find(table)->columns) {
        const bool given = std::any_of(values.begin(), values.end(), [&](const auto& v) { return v.first == column.name; });
        if (given || !column.required || column.start.isValid()) continue;
        const bool date = column.type == Type::Date || column.type == Type::DateTime;
        values.emplace_back(column.name, date ? QVariant(QDate(2020, 1, 1)) : column.type == Type::Text ? QVariant("") : QVariant(0));
    }
    return values;
}

void Put(Database& db, const QString& table, const Values& given)
{
    const Values values = WithRequired(table, given);
    QStringList names, parameters;
    for (const auto& [name, value] : values) names << Schema::Sql(name), parameters << ':' + name;
    db.Run("insert into " + table + " (" + names.join(", ") + ") values (" + parameters.join(", ") + ')', values);
}

void SellOn(Database& db, int policy, const Values& sold, QDate until)
{
    const QString terms = "PlanInternalNo, Term, PremiumPayiTerm, Mode, ECS, SumAssured, AccidentAmount, Annuity, Premium, Premium2";
    // Clearing old periods lets a policy be sold on twice. Without a proposal of this number the
    // inserts add nothing.
    db.Run("delete from PolicyPeriod where PolicyPropInternalNo = :policy", {{"policy", policy}});
    for (const int period : {1, 2})
        db.Run("insert into PolicyPeriod (PolicyPropInternalNo, PeriodNo, FromDate, " + terms + ") select PolicyPropInternalNo, :period, :until, " +
                   terms + " from PolicyProposal where PolicyPropInternalNo = :policy",
               {{"period", period}, {"until", until}, {"policy", policy}});
    // With 100000 in the proposal and SumAssured 50000 in sold, period 1 gets 50000 and period 2
    // keeps 100000.
    for (const auto& [column, value] : sold)
        db.Run("update PolicyPeriod set " + column + " = :value where PolicyPropInternalNo = :policy and PeriodNo = 1",
               {{"value", value}, {"policy", policy}});
}
