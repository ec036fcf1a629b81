/*
 * Finds the database of this desk, opens it and starts the day's work on it. OpenDatabase gets the
 * place from PlaceOfDatabase and, once connected, compares the clocks if it is a server or checks
 * the password if it is the built-in file. BeginSession then needs the open database: it attaches
 * the ledger first, opens the settings, posts the renewals and from then on watches for a new date
 * at each save.
 */
#include "session/Login.h"
#include "core/StartUp.h"
#include "ledger/Ledger.h"
#include "ledger/Renewals.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/IniText.h"
#include "platform/system/Programs.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "session/Users.h"
#include <QDir>
#include <QFile>
#include <QScopedValueRollback>

// An empty `server` in the result means the built-in file. That is the answer when no connection
// file is set and when the file names no server. A connection file that is set but missing or
// unreadable throws instead, since the desk would otherwise work unnoticed in another database.
DatabasePlace PlaceOfDatabase(const QString& user, const QString& password)
{
    const DatabasePlace builtIn{.file = DataFolder() + "/Trivenska.db", .user = user};
    const QString name = GetConnectionFileName();
    if (name.isEmpty()) return builtIn;
    QFile file(name);
    if (!file.exists()) throw DatabaseError{"Connection File " + name + " does not exist"};
    if (!file.open(QIODevice::ReadOnly)) throw DatabaseError{"Connection File " + name + " can't be read"};
    const IniText ini(QString::fromUtf8(file.readAll()));
    if (!ini.Has("General")) throw DatabaseError{"Connection File " + name + " has no section General"};

    DatabasePlace place{.server = ini.Value("General", "ServerName"), .name = ini.Value("General", "DatabaseName")};
    if (place.server.isEmpty()) return builtIn;
    if (place.name.isEmpty()) throw DatabaseError{"Connection File " + name + " names no database"};
    // "desk1:5433"; an address of the newer kind has colons of its own: "[fe80::1]:5433".
    static const QRegularExpression withPort("^(?:\\[(.+)\\]|([^:]+)):(\\d+)$");
    if (const auto parts = withPort.match(place.server); parts.hasMatch()) {
        // Only one of the two captures is ever filled, so joining them gives the host:
        // "desk1:5433" becomes desk1 and 5433, "[fe80::1]:5433" becomes fe80::1 and 5433. A bare
        // "fe80::1" doesn't match and stays whole, with the port untouched.
        place.server = parts.captured(1) + parts.captured(2);
        place.port = parts.captured(3).toInt();
    }
    place.mayGoInClear = ini.Value("General", "AllowUnencrypted", "False").compare("True", Qt::CaseInsensitive) == 0;
    if (const QString certificate = ini.Value("General", "ServerCertificate"); !certificate.isEmpty()) {
        // A relative path counts from the folder of the connection file, not from the working
        // directory.
        place.certificate = QFileInfo(name).dir().absoluteFilePath(certificate);
        if (!QFileInfo(place.certificate).isReadable()) throw DatabaseError{"The certificate " + place.certificate + " can't be read"};
    }
    // With OSAuthentic=True the name and password that were typed are left out of the place.
    if (ini.Value("General", "OSAuthentic", "False").compare("True", Qt::CaseInsensitive) != 0) {
        place.user = user.toLower();    // as PostgreSQL keeps names
        place.password = password;
    }
    return place;
}

namespace {
// A desk brings the statuses of all policies up to its own date, and all others see them.
void AskAboutWrongClock(Database& db)
{
    constexpr int day = 24 * 60 * 60;
    // Seconds since 1970 don't depend on the time zone, so desk and server may be set to different
    // ones.
    const QDateTime onServer = QDateTime::fromSecsSinceEpoch(db.Value("select cast(extract(epoch from now()) as bigint)").toLongLong());
    // The sign doesn't matter: 23 hours ahead or behind pass silently, 24 hours bring the
    // question.
    if (std::abs(onServer.secsTo(Now())) < day) return;
    if (!ask->MayLose(
            QString("The clock of this computer shows %1, and that of the server %2. Every desk would see the policies as they stand on the "
                    "date of this computer. Do you want to log in all the same?")
                .arg(FormatDate(Today()), FormatDate(onServer.date()))))
        throw Abort{};
}
}

std::unique_ptr<Database> OpenDatabase(const QString& user, const QString& password, Database::Opening opening)
{
    const DatabasePlace place = PlaceOfDatabase(user, password);
    if (!place.server.isEmpty()) StartLocalServer(place.server, place.port);
    auto db = std::make_unique<Database>(place, opening);
    // A server has already decided about the login when the connection stands. For the built-in
    // file it is decided here, after opening, because the users are stored inside it.
    db->IsServer() ? AskAboutWrongClock(*db) : CheckPassword(*db, user, password);
    ShareWithAdministrators(*db);
    return db;
}

void BeginSession(Database& db)
{
    ledger::Attach(db);
    const auto setStatus = [&db](QDate lastRun) { ledger::SetStatusSince(db, lastRun); };
    OpenSettings(setStatus);
    ledger::PostRenewals(db);
    // The program may stay open overnight. What is done first on the new day tells of changes.
    db.OnSave(&db, [setStatus, day = std::make_shared<QDate>(Today())](const Changes&) {
        if (*day == Today()) return;
        // The new date is set before BeginDay runs, so a save made within it returns at the test
        // above instead of beginning the day again.
        QScopedValueRollback begun(*day, Today());    // If it fails, the next change tries again.
        BeginDay(setStatus);
        begun.commit();
    });
}
