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

// What has gone out by SMS since the backup. The restored book must know it, or it would go out again. First come the messages that the gateway has
// given back before their day: the restored book may still take them for sent, and their clients would get none.
void ReadSent(RecordSet& sent, const QDateTime& since)
{
    if (!IsOfThisVersion(sent.Base())) return;
    sent.SetSql("select q.*, m.Name as MemberName, m.ActualBirthDate from SMSQueue as q left join Member as m on m.MemberInternalNo = "
                "q.MemberInternalNo where q.SentOn >= :since or q.SentID >= :minute or (q.SentID = 0 and q.MessageID is not null and "
                "q.ScheduleOn >= :since) order by coalesce(q.SentID, 1)");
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

// Whether the restored book takes a message for sent that the gateway has given back. If a schedule has written it, its next posting does so anew;
// any other message waits again.
bool TakeBack(Database& db, Row withdrawn)
{
    const QString sent = " where MessageID = :id and SentOn is not null";
    const Values id{{"id", withdrawn.Value("MessageID")}};
    const int waiting =
        db.Run("update SMSQueue set SentOn = null, SentID = null, MessageID = null" + sent + " and SMSScheduleID is null", id).numRowsAffected();
    return waiting + db.Run("delete from SMSQueue" + sent, id).numRowsAffected() > 0;
}

// Whether the restored book has the client who got the message. Another book, or somebody entered since, may have given his key to another person;
// his name or his birth date may have been put right.
bool IsKnown(Database& db, Row sent)
{
    return db.Int("select count(*) from Member where MemberInternalNo = :member and (Name = :name or ActualBirthDate = :born)",
                  {{"member", sent.Value("MemberInternalNo")}, {"name", sent.Value("MemberName")}, {"born", sent.Value("ActualBirthDate")}}) > 0;
}

// Whether the restored book is to have this row of the former queue. What it has of the same message goes.
bool TakesOver(Database& db, Row row)
{
    if (!row.Has("SentOn") && !row.Has("SentID")) return TakeBack(db, row);
    const bool isClient = row.Has("MemberInternalNo");
    if (isClient && !IsKnown(db, row)) return false;
    const bool isQueued =
        db.Run("delete from SMSQueue where MobileNo = :mobile and (MessageID = :id or (SMSID = :key and MemberInternalNo = :member))",
               {{"mobile", row.Value("MobileNo")},
                {"id", row.Value("MessageID")},
                {"key", row.Value("SMSID")},
                {"member", row.Value("MemberInternalNo")}})
            .numRowsAffected() > 0;
    // Somebody who is no client is known by his message alone.
    return isQueued || RemoveWaiting(db, row) || isClient;
}

void KeepSent(Database& db, RecordSet& sent)
{
    if (!sent.Count() || !IsOfThisVersion(db)) return;
    const std::vector<ColumnInfo>& columns = Schema::Get().Find("SMSQueue")->columns;
    const auto exists = [&](const ColumnInfo& c, const QVariant& key) {
        return db.Int("select count(*) from " + c.refTable + " where " + c.refColumn + " = :key", {{"key", key}}) > 0;
    };
    QStringList names;
    for (const ColumnInfo& c : columns) names << c.name;
    db.Transaction([&] {
        std::vector<Row> kept = sent.Rows();
        std::erase_if(kept, [&](const Row& row) { return !TakesOver(db, row); });
        std::vector<QVariantList> rows;
        for (const Row& row : kept) {
            rows.emplace_back();
            for (const ColumnInfo& c : columns) {
                const QVariant& value = row.Value(c.name);
                rows.back() << (c.key ? db.GetNextId("SMSQueue") : c.refTable.isEmpty() || exists(c, value) ? value : QVariant());
            }
        }
        if (!rows.empty()) db.Insert("SMSQueue", names, rows);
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
