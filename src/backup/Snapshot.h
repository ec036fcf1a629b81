#pragma once
#include <QDateTime>
#include <QTemporaryDir>
class Database;

namespace backup {

// The whole database as one file of the built-in engine. The file is temporary and goes with this object.
class Snapshot {
public:
    static Snapshot Take(Database& db);
    // Unpacks an archive and checks what it holds, unless that is only compared. Throws a DatabaseError when it is not a whole database of this
    // program.
    enum Origin { Unknown, JustWritten, Compared };
    static Snapshot Unpack(const QString& archive, Origin origin = Unknown);

    QString File() const { return folder.filePath("Trivenska.db"); }
    QString Checksum() const;
    // True for an earlier state of the same book: most of its people and policies are here too, and nothing was entered there later. A recent one
    // has most of these as well. Also false when it can't be read.
    bool Continues(const QString& archive, bool isRecent = false) const;

    // Unpack fills these, so that the user can be told what he is about to restore.
    QDateTime taken;
    int policies = 0;

private:
    Snapshot();
    bool Holds(const Snapshot& other) const;
    bool IsBehind(const Snapshot& other) const;
    void Check(Origin origin);
    QTemporaryDir folder;
};

}
