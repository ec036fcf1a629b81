/*
 * Derives the names of an archive's pieces, passing or final, and packs file times into the 32
 * bits of an entry and back. The further passing names depend on the content of the first piece,
 * so that piece must be complete before its fingerprint is taken.
 */
#include "backup/archive/Format.h"
#include "backup/archive/TBackupFile.h"
#include "platform/system/Ask.h"
#include <QCryptographicHash>
#include <QFileInfo>
#include <QRegularExpression>

namespace backup {

// The codes start at 1, and the texts must stay in their order.
ArchiveError::ArchiveError(Code code)
    : DatabaseError(QStringList{"Cannot read file", "Overwriting file failed", "Cannot read archive", "Cannot write to archive",
                                "Invalid archive type", "Compression error"}[code - 1]),
      code(code)
{
}

QString PieceName(const QString& archive, int number)
{
    if (number == 1) return archive;
    const QString extension = QFileInfo(archive).suffix();
    // For piece 2, "data.bak" loses four characters and becomes "data.002"; a name without an
    // extension loses none.
    return archive.chopped(extension.isEmpty() ? 0 : extension.size() + 1) + QString(".%1").arg(number, 3, 10, QChar('0'));
}

QString PassingName(const QString& archive)
{
    const QFileInfo file(archive);
    static const QRegularExpression ofFirstPiece("\\.[0-9a-f]{16}\\.1$");
    // An archive opened under its passing name, ".new.data.bak." with 16 hex digits and ".1",
    // gives ".new.data.bak" again, so its further pieces are found too.
    return file.fileName().startsWith(passingPrefix) ? QString(archive).remove(ofFirstPiece) : file.path() + '/' + passingPrefix + file.fileName();
}

QString PassingName(const QString& archive, const QString& tag, int number)
{
    return PassingName(archive) + '.' + tag + '.' + QString::number(number);
}

QString Fingerprint(const QString& firstPiece)
{
    QFile file(firstPiece);
    QCryptographicHash hash(QCryptographicHash::Sha256);
    if (!file.open(QIODevice::ReadOnly) || !hash.addData(&file)) throw ArchiveError(ArchiveError::ReadArchive);
    return hash.result().toHex().left(16);
}

void AskForDisk(int number)
{
    if (!ask->GoesOn("Please insert disk " + QString::number(number) + " and click OK to continue.")) throw Abort{};
}

qint32 ToDosTime(const QDateTime& moment)
{
    const QDate day = moment.date();
    const QTime time = moment.time();
    // Seven bits hold the years 1980 to 2107; others are moved to the nearer end.
    const auto year = quint32(std::clamp(day.year() - 1980, 0, 127));
    // Seconds are stored in pairs: 31 becomes 15 and comes back as 30.
    return qint32(year << 25 | quint32(day.month() << 21 | day.day() << 16 | time.hour() << 11 | time.minute() << 5 | time.second() / 2));
}

QDateTime FromDosTime(qint32 packed)
{
    // Shifted without a sign, since years from 2044 on set the top bit.
    const auto bits = [packed](int from, int count) { return int(quint32(packed) >> from & ((1u << count) - 1)); };
    return {QDate(1980 + bits(25, 7), bits(21, 4), bits(16, 5)), QTime(bits(11, 5), bits(5, 6), 2 * bits(0, 5))};
}

}
