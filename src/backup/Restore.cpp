#include "backup/Restore.h"
#include "backup/Alone.h"
#include "backup/Snapshot.h"
#include "backup/engines/Server.h"
#include "backup/engines/SqliteFile.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include "platform/data/Show.h"
#include "platform/data/Version.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QFileInfo>
#include <QSqlRecord>
#include <fcntl.h>
#include <sqlite3.h>

namespace backup {
namespace {
Snapshot Unpacked(const QString& archive)
{
    if (!QFileInfo(archive).isFile()) throw DatabaseError{"File not found. Please make sure that the correct path and file name are given"};
    try {
        return Snapshot::Unpack(archive);
    } catch (const DatabaseError& error) {
        throw DatabaseError{Tr(error.message) + ". " + Tr("Error Restoring File") + '\n' + Tr("Could not restore Zip File. Restore Unsucessful")};
    }
}

Snapshot Confirmed(const QString& archive, const std::function<void()>& agreed)
{
    Snapshot snapshot = Unpacked(archive.trimmed());
    const Money version = Money::FromText(SqliteFile(snapshot.File()).Value("select Version from Setting"));
    if (PlaceOfVersion(version) > PlaceOfVersion(Money::FromText(Database::Version)))    // This program could not open it any more.
        throw DatabaseError{
            QString("This backup is from Ver %1 whereas EXE file is from Ver %2. Please install the new version of Trivenska before you restore it")
                .arg(version.ToText(), Database::Version)};
    if (!ask->MayLose(QString("This backup was taken on %1. Policies in it: %2. It will replace all data, and what was entered since will be lost. "
                              "Do you want to restore it?")
                          .arg(FormatDate(snapshot.taken.date()) + snapshot.taken.toString(" HH:mm"))
                          .arg(snapshot.policies)))
        throw Abort{};
    if (agreed) agreed();
    return snapshot;
}

// As on a server, the logins are no part of the backup: nobody comes back in who was sent out since. A book without any takes those of the backup.
void KeepLogins(Database& db, SqliteFile& file)
{
    const QString users = db.Value("select group_concat('(' || quote(UserName) || ', ' || quote(PasswordHash) || ', ' || IsAdministrator || ')') "
                                   "from DatabaseUser")
                              .toString();
    if (!users.isEmpty())
        file.Execute("delete from DatabaseUser; insert into DatabaseUser (UserName, PasswordHash, IsAdministrator) values " + users);
}

void AddMissingColumns(Database& book, const QString& table)
{
    const QSqlRecord stored = book.Run("select * from " + table + " where 1 = 0").record();
    for (const ColumnInfo& column : Schema::Get().Find(table)->columns)
        if (!stored.contains(column.name)) book.Execute("alter table " + table + " add column " + Schema::Definition(column, false));
}

// Puts the rows of the live book beside those of the backup, for a moment. What can't be read is left out: a damaged book is no reason not to restore
// another.
void Bring(Database& db, Database& book, const QString& table)
{
    book.Execute("create temp table Live" + table + " as select * from " + table + " where 1 = 0");
    const QSqlRecord known = book.Run("select * from Live" + table).record();
    book.Execute("create index temp.ix" + table + " on Live" + table + " (" + known.fieldName(0) + ')');
    QStringList columns;
    std::vector<QVariantList> rows;
    db.Attempt([&] {
        const QSqlRecord live = db.Run("select * from " + table + " where 1 = 0").record();
        for (int i = 0; i < known.count(); ++i)
            if (live.contains(known.fieldName(i))) columns << known.fieldName(i);
        for (QSqlQuery row = db.Run("select " + columns.join(", ") + " from " + table); row.next();) {
            rows.emplace_back();
            for (int i = 0; i < columns.size(); ++i) rows.back() << row.value(i);
        }
    });
    if (!rows.empty()) book.Insert("Live" + table, columns, rows);
}

// An SMS of the backup is the one of the live book, l, if it has the same key and number.
const char* const isSame = "l.SMSID = SMSQueue.SMSID and l.MobileNo = SMSQueue.MobileNo";
// Also while it is on its way to the gateway (communication/sms/Queue.h). One that was deleted from the history has only lost its texts.
const char* const hasGoneOut = "(SentOn is not null or SentID <> 0 or (SentID = 0 and ReceivedOn is null and MessageID is null))";

// What the restored book must know of the runs and messages of the schedules.
const char* const keepSent = R"(
-- A run of which nothing has gone out yet, as on a computer without an SMS account, is made again if its schedule still makes up for that day.
delete from LiveSMSScheduleDetail where SMSScheduleID in
    (select SMSScheduleID from SMSSchedule where ExecuteOnMiss = 1 and AddDays(LiveSMSScheduleDetail.ExecOn, MaxMissDays) >= '%today')
    and SMSScheduleDetailID in (select SMSScheduleDetailID from LiveSMSQueue)
    and SMSScheduleDetailID not in (select SMSScheduleDetailID from LiveSMSQueue where SMSScheduleDetailID is not null and (%hasGoneOut or MessageID is not null));

-- Until the days of a run are over, its messages follow the book. One that waits to be confirmed goes if its schedule is off.
delete from SMSScheduleDetail where (IsActive = 1 or FollowedOn is null) and SMSScheduleDetailID in
    (select SMSScheduleDetailID from LiveSMSScheduleDetail where IsActive = 0 and FollowedOn is not null);
insert into SMSScheduleDetail select * from LiveSMSScheduleDetail where SMSScheduleID in
    (select s.SMSScheduleID from SMSSchedule as s where s.IsActive >= LiveSMSScheduleDetail.IsActive)
    and SMSScheduleDetailID not in (select SMSScheduleDetailID from SMSScheduleDetail)
    and (FollowedOn is not null or SMSScheduleDetailID in (select SMSScheduleDetailID from LiveSMSQueue));

-- The schedules go on where the live ones stood. One that was off or didn't exist there goes on today, as after a pause, unless it makes up for
-- missed days. A new computer has none, and there they go on by their own rule.
update SMSSchedule set NextExecOn = max(NextExecOn, case
    when SMSScheduleID in (select SMSScheduleID from LiveSMSSchedule where IsActive = 1)
    then coalesce((select max(FollowedOn) from LiveSMSScheduleDetail as l where l.SMSScheduleID = SMSSchedule.SMSScheduleID), '')
    when ExecuteOnMiss = 1 or not exists (select 1 from LiveSMSSchedule) then '' else '%today' end) where IsActive = 1;

-- What the gateway has given back looks sent in the backup. It waits again, unless its day is over.
delete from SMSQueue where exists (select 1 from LiveSMSQueue as l where %isSame and (%hasGoneOut or (SMSQueue.SentOn is not null and SMSQueue.ScheduleOn < '%today')));
update SMSQueue set SentOn = null, SentID = null, MessageID = null where SentOn is not null and exists (select 1 from LiveSMSQueue as l where %isSame);
update SMSQueue set Subject = (select l.Subject from LiveSMSQueue as l where %isSame) where Subject is null;

-- Who isn't in the backup may be entered again, and is told anew then. What the gateway still has for him is withdrawn.
update LiveSMSQueue set MemberInternalNo = null, SMSScheduleID = null where MemberInternalNo not in
    (select m.MemberInternalNo from Member as m left join LiveMember as l on l.MemberInternalNo = m.MemberInternalNo
    where l.Name is null or m.Name = l.Name or m.ActualBirthDate = l.ActualBirthDate);
insert into SMSQueue select * from LiveSMSQueue where (%hasGoneOut or MessageID is not null) and SMSID not in (select SMSID from SMSQueue);

-- However often backups are restored, no other run or message gets the key of one of these.
update IdGenerator set Id = max(Id, coalesce((select l.Id from LiveIdGenerator as l where l.TableName = IdGenerator.TableName), 0))
    where TableName in ('SMSQueue', 'SMSSchedule', 'SMSScheduleDetail'))";

// Whether an SMS has gone out is a fact that no restore undoes. So the backup gets what the live book knows of that, or everybody would get those of
// today again.
void KeepSent(Database& db, const QString& backup)
{
    Database book({.file = backup}, Database::AnyVersion);
    if (!book.Int("select count(*) from pragma_table_info('SMSScheduleDetail')")) return;    // It is too old for schedules.
    book.Transaction([&] {
        for (const char* table : {"SMSQueue", "SMSScheduleDetail"}) AddMissingColumns(book, table);
        db.Reading([&] {
            for (const char* table : {"SMSQueue", "SMSSchedule", "SMSScheduleDetail", "IdGenerator", "Member"}) Bring(db, book, table);
        });
        const QString script =
            QString(keepSent).replace("%isSame", isSame).replace("%hasGoneOut", hasGoneOut).replace("%today", Today().toString(Qt::ISODate));
        for (const QString& step : script.split(";\n")) book.Execute(step);
        for (const ColumnInfo& c : Schema::Get().Find("SMSQueue")->columns)
            if (!c.refTable.isEmpty())
                book.Execute("update SMSQueue set " + c.name + " = null where " + c.name + " not in (select " + c.refColumn + " from " + c.refTable +
                             ')');
    });
    book.Execute("pragma journal_mode = delete");    // The live file gets the mode with the pages, and nobody else could open it.
}

const QString inUse = "Another program is using the database. Please close it on every desk and try again.";

// SQLite locks its file for as long as a program has it open.
bool IsOpenElsewhere(const QString& file)
{
    QFile locked(file);
    struct flock lock {
        .l_type = F_WRLCK
    };
    return locked.open(QIODevice::ReadWrite) && fcntl(locked.handle(), F_GETLK, &lock) == 0 && lock.l_type != F_UNLCK;
}

QString NameForDamaged(const QString& file) { return file + Now().toString(".yyyyMMdd-HHmmss") + ".damaged"; }

// What was entered since the backup can mostly still be read there.
void KeepDamaged(Database& db)
{
    const QString file = db.Place().file;
    if (db.IsServer()) return;
    try {
        if (SqliteFile(file).Value("pragma quick_check(1)") != "ok") QFile::copy(Snapshot::Take(db).File(), NameForDamaged(file));
    } catch (const DatabaseError&) {    // That is no reason not to restore it.
    }
}
}

void RestoreDatabase(Database& db, const QString& archive, const std::function<void()>& agreed)
{
    const Snapshot snapshot = Confirmed(archive, agreed);
    // Nothing may follow the commit, since the program may end there, or lose the server.
    const auto replace = [&] {
        KeepSent(db, snapshot.File());
        SqliteFile file(snapshot.File());
        if (db.IsServer()) return CopyFileToServer(file, db);
        KeepLogins(db, file);
        file.CopyInto(db.Native<sqlite3>(), "Restoring the database...");
    };
    try {
        KeepDamaged(db);
        const Alone alone(db, inUse);
        db.IsServer() ? db.Transaction(replace) : replace();
    } catch (const CommitUnanswered&) {
        throw;
    } catch (const DatabaseError& error) {
        throw DatabaseError{"Could not restore the data base. " + Tr(error.message)};
    }
}

bool IsWrecked(const QString& file)
{
    if (!QFileInfo(file).isWritable()) return false;
    SqliteFile database(file);
    const int result =
        sqlite3_exec(database.Handle(), "select * from sqlite_master; select * from Setting; select * from DatabaseUser", nullptr, nullptr, nullptr);
    return result == SQLITE_CORRUPT || result == SQLITE_NOTADB;
}

void RestoreOverWreck(const QString& file, const QString& archive, const std::function<void()>& agreed)
{
    const Snapshot snapshot = Confirmed(archive, agreed);
    if (IsOpenElsewhere(file)) throw DatabaseError{inUse};
    const QString aside = NameForDamaged(file);
    ReplaceFile(file, [&](const QString& temporary) {
        // The wreck is copied, not moved: without its file the next start would make a new, empty database.
        QFile::remove(aside);
        bool done = QFile::copy(snapshot.File(), temporary) && QFile::copy(file, aside);
        for (const char* log : {"-wal", "-shm", "-journal"}) done = done && (!QFile::exists(file + log) || QFile::rename(file + log, aside + log));
        if (!done) throw DatabaseError{"Could not restore the data base. " + Tr("Overwriting file failed")};
    });
}

}
