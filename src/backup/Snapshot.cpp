#include "backup/Snapshot.h"
#include "backup/archive/TBackupFile.h"
#include "backup/engines/Server.h"
#include "backup/engines/SqliteFile.h"
#include "platform/data/Database.h"
#include "platform/system/Files.h"
#include "platform/system/Progress.h"
#include <QFile>
#include <openssl/evp.h>

namespace backup {
namespace {
const QString damaged = "The backup is damaged", foreign = "This is no backup of this program";

// The archives of the earlier product hold a file of its server.
bool IsOurKind(const QString& name)
{
    QFile file(name);
    return file.open(QIODevice::ReadOnly) && file.read(15) == "SQLite format 3";
}
}

Snapshot::Snapshot() : folder(TempFolder() + "/BackupXXXXXX")
{
    QFile file(File());
    if (!folder.isValid() || !file.open(QIODevice::WriteOnly)) throw DatabaseError{WhyNotWritten(File(), "Cannot create Temprory file")};
}

Snapshot Snapshot::Take(Database& db)
{
    Snapshot snapshot;
    SqliteFile file(snapshot.File());
    file.Execute("pragma journal_mode = off; pragma synchronous = off");
    if (db.IsServer()) {
        CopyServerToFile(db, file);
    } else {
        SqliteFile(db.Place().file).CopyInto(file.Handle(), "Backup in progress...");
        file.Execute("pragma journal_mode = delete");    // The pages have brought the live database's mode with them.
    }
    return snapshot;
}

Snapshot Snapshot::Unpack(const QString& archive, Origin origin)
{
    Snapshot snapshot;
    Progress progress("Checking the backup...", 2);
    int files = 0;
    TBackupFile reader{.AsksForEveryDisk = origin == Unknown, .OnRestoreFile = [&](QString& file, const QDateTime& date, bool&) {
                           if (++files > 1) throw DatabaseError{damaged};
                           file = snapshot.File();
                           snapshot.taken = date;
                       }};
    reader.Restore(archive, snapshot.folder.path());
    progress.Step();
    if (origin == Compared) return snapshot;
    if (!reader.BackupTitle.isEmpty() && reader.BackupTitle != snapshot.Checksum()) throw DatabaseError{damaged};
    snapshot.Check(origin);
    return snapshot;
}

// OpenSSL uses the processor's own instructions for this, which Qt's hash doesn't.
QString Snapshot::Checksum() const
{
    const std::unique_ptr<EVP_MD_CTX, void (*)(EVP_MD_CTX*)> hash(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    QFile file(File());
    bool good = file.open(QIODevice::ReadOnly) && EVP_DigestInit(hash.get(), EVP_sha256());
    while (good && !file.atEnd()) {
        const QByteArray part = file.read(1 << 18);
        good = !part.isEmpty() && EVP_DigestUpdate(hash.get(), part.constData(), size_t(part.size()));
    }
    QByteArray sum(32, 0);
    if (!good || !EVP_DigestFinal(hash.get(), reinterpret_cast<uchar*>(sum.data()), nullptr)) throw ArchiveError(ArchiveError::ReadFile);
    return sum.toHex();
}

// Whether most of the people and policies of the other book are in this one.
bool Snapshot::Holds(const Snapshot& other) const
{
    for (const char* sql : {"select distinct lower(Name) from Member", "select distinct lower(PolicyNo) from PolicyProposal"}) {
        QSet<QString> here;
        for (const QStringList& row : SqliteFile(File()).Rows(sql)) here << row[0];
        const auto there = SqliteFile(other.File()).Rows(sql);
        if (2 * std::ranges::count_if(there, [&](const QStringList& row) { return here.contains(row[0]); }) < std::ssize(there)) return false;
    }
    return true;
}

// Keys only count up. Where the other book has counted further, something was entered there after the state that this one was restored to.
bool Snapshot::IsBehind(const Snapshot& other) const
{
    QHash<QString, int> last;
    for (const QStringList& row : SqliteFile(File()).Rows("select TableName, Id from IdGenerator")) last[row[0]] = row[1].toInt();
    return std::ranges::any_of(SqliteFile(other.File()).Rows("select TableName, Id from IdGenerator"),
                               [&](const QStringList& row) { return last.value(row[0]) < row[1].toInt(); });
}

bool Snapshot::Continues(const QString& archive, bool isRecent) const
{
    try {
        const Snapshot earlier = Unpack(archive, Compared);
        return Holds(earlier) && !IsBehind(earlier) && (!isRecent || earlier.Holds(*this));
    } catch (const DatabaseError&) {
        return false;
    }
}

void Snapshot::Check(Origin origin)
{
    if (!IsOurKind(File())) throw DatabaseError{foreign};
    SqliteFile file(File());
    // Before a restore every index is compared with its table as well, which takes longer than the whole backup.
    if (file.Value(origin == JustWritten ? "pragma quick_check(1)" : "pragma integrity_check(1)") != "ok") throw DatabaseError{damaged};
    // Triggers and views would be somebody else's code in the live database.
    const bool ours = file.Value("select count(*) from sqlite_master where type not in ('table', 'index') or sql like 'create virtual%'") == "0" &&
                      file.Value("select count(*) from pragma_table_info('Setting') where name like 'Version'") == "1" &&
                      file.Value("select count(*) from Setting") != "0";
    if (!ours) throw DatabaseError{foreign};
    policies = file.Value("select count(*) from PolicyProposal").toInt();
}

}
