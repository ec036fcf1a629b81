#include "backup/Restore.h"
#include "backup/Alone.h"
#include "backup/Snapshot.h"
#include "backup/archive/TBackupFile.h"
#include "backup/engines/Server.h"
#include "backup/engines/SqliteFile.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Schema.h"
#include "platform/data/Show.h"
#include "platform/data/Version.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QFileInfo>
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

bool IsOfThisVersion(Database& db) { return db.Amount("select Version from Setting") == Money::FromText(Database::Version); }

// A damaged book is no reason not to restore it.
void PassOver(const std::function<void()>& work)
{
    try {
        work();
    } catch (const DatabaseError&) {
    }
}

// What has gone out by SMS since the backup. The restored book must know it, or it would go out again.
void ReadSent(RecordSet& sent, const QDateTime& since)
{
    if (!IsOfThisVersion(sent.Base())) return;
    sent.SetSql("select q.*, m.Name as MemberName from SMSQueue as q left join Member as m on m.MemberInternalNo = q.MemberInternalNo "
                "where q.SentOn >= :since or q.SentID >= :minute");
    sent.Open({{"since", since}, {"minute", since.toSecsSinceEpoch() / 60}});
}

// Removes the message that waits in the restored book with the same text for the same number and day. Its key may differ, since a restore gives new
// keys to the messages that it keeps.
bool RemoveWaiting(Database& db, Row sent)
{
    const auto dayOf = [](Row message) { return message.Date(message.Has("ScheduleOn") ? "ScheduleOn" : "ReceivedOn"); };
    RecordSet waiting(db, "select * from SMSQueue where SentOn is null and MobileNo = :mobile and Message = :text order by SMSID", "SMSQueue");
    waiting.Open({{"mobile", sent.Value("MobileNo")}, {"text", sent.Value("Message")}});
    for (const Row& message : waiting.Rows())
        if (dayOf(message) == dayOf(sent))
            return db.Run("delete from SMSQueue where SMSID = :key", {{"key", message.Value("SMSID")}}).numRowsAffected() > 0;
    return false;
}

void KeepSent(Database& db, RecordSet& sent)
{
    if (!sent.Count() || !IsOfThisVersion(db)) return;
    const std::vector<ColumnInfo>& columns = Schema::Get().Find("SMSQueue")->columns;
    const auto exists = [&](const ColumnInfo& c, const QVariant& key) {
        return db.Int("select count(*) from " + c.refTable + " where " + c.refColumn + " = :key", {{"key", key}}) > 0;
    };
    db.Transaction([&] {
        for (const Row& row : sent.Rows()) {
            // Another book, or somebody entered since, may have given his key to another person.
            const Values person{{"member", row.Value("MemberInternalNo")}, {"name", row.Value("MemberName")}};
            const bool isClient = row.Has("MemberInternalNo");
            if (isClient && !db.Int("select count(*) from Member where MemberInternalNo = :member and Name = :name", person)) continue;
            const bool isKnown = db.Run("delete from SMSQueue where SMSID = :key and MemberInternalNo = :member and MobileNo = :mobile",
                                        {{"key", row.Value("SMSID")}, person[0], {"mobile", row.Value("MobileNo")}})
                                     .numRowsAffected() > 0;
            // Somebody who is no client is known by his message alone.
            if (!isKnown && !RemoveWaiting(db, row) && !isClient) continue;
            QStringList names;
            QVariantList values;
            for (const ColumnInfo& c : columns) {
                const QVariant& value = row.Value(c.name);
                names << c.name;
                values << (c.key ? db.GetNextId("SMSQueue") : c.refTable.isEmpty() || exists(c, value) ? value : QVariant());
            }
            db.Insert("SMSQueue", names, {values});
        }
    });
}

QString NameForDamaged(const QString& file) { return file + Now().toString(".yyyyMMdd-HHmmss") + ".damaged"; }

// What was entered since the backup can mostly still be read there.
void KeepDamaged(Database& db)
{
    const QString file = db.Place().file;
    if (db.IsServer() || SqliteFile(file).Value("pragma quick_check(1)") == "ok") return;
    QFile::copy(Snapshot::Take(db).File(), NameForDamaged(file));
}
}

void RestoreDatabase(Database& db, const QString& archive, const std::function<void()>& agreed)
{
    const Snapshot snapshot = Confirmed(archive, agreed);
    try {
        PassOver([&] { KeepDamaged(db); });
        const Alone alone(db, "Another program is using the database. Please close it on every desk and try again.");
        SqliteFile file(snapshot.File());
        RecordSet sent(db, {}, "SMSQueue");
        PassOver([&] { ReadSent(sent, snapshot.taken); });
        if (!db.IsServer()) KeepLogins(db, file);
        db.IsServer() ? CopyFileToServer(file, db) : file.CopyInto(db.Native<sqlite3>(), "Restoring the database...");
        PassOver([&] { KeepSent(db, sent); });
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
