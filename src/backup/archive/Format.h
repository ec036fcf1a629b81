#pragma once
#include <QDateTime>
#include <QString>

// The bytes of an archive. Numbers are 32 bits, little-endian; a text is its length and its bytes.
//
//     archive   title, total size, number of files, entries, 0
//     entry     name, DOS date and time, segment
//     segment   "EC2\0", blocks, 0
//     block     length and one zlib stream, or the negated length and the bytes as they are
//
// Where a piece is full in the middle of a file, the name "NEXT:DISK002" follows the segment and ends the piece. The next piece begins with
// the next segment of that file.
namespace backup {

inline constexpr int blockSize = 16'384, longestName = 4'096, lastPiece = 999;
inline constexpr char segmentMark[4] = "EC2", nextDisk[] = "NEXT:DISK", fileListName[] = "FILE:LIST", streamName[] = ":STREAM";

// The pieces of data.bak are data.bak, data.002, data.003 and so on.
QString PieceName(const QString& archive, int number);

// A new archive is written under passing names, and replaces the earlier one at the moment when its first piece is renamed. The passing
// name of that piece holds a tag of the run, since two desks may write to one archive at once. Those of the further pieces hold the fingerprint
// of the first, so a reader finds them if the program ended before renaming them.
inline constexpr char passingPrefix[] = ".new.";
QString PassingName(const QString& archive);
QString PassingName(const QString& archive, const QString& tag, int number);
QString Fingerprint(const QString& firstPiece);

// Asks the user for the disk with this number. Throws Abort when he cancels.
void AskForDisk(int number);

qint32 ToDosTime(const QDateTime& moment);
QDateTime FromDosTime(qint32 packed);

}
