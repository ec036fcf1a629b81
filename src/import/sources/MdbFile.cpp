#include "import/sources/MdbFile.h"
#include "platform/system/Errors.h"
#include "platform/system/Progress.h"
#include <QDeadlineTimer>
#include <QFileInfo>
#include <QProcess>
#include <QScopeGuard>
#include <QtEndian>
#include <array>
#include <numeric>

namespace importing {
namespace {
constexpr int headerSize = 0x98, versionAt = 0x14, maskedFrom = 0x18, passwordAt = 0x42, createdAt = 0x72;

// The newer format keeps the password in two bytes a letter, mixed with the day on which the file was made.
QString PasswordOf(const QByteArray& header)
{
    if (header[versionAt] == 0) return QString::fromLatin1(header.mid(passwordAt, 20)).section(QChar(0), 0, 0);
    const double created = qFromLittleEndian<double>(header.constData() + createdAt);
    const quint32 day = std::abs(created) < 1e9 ? quint32(qint32(created)) : 0;
    QString password;
    for (int i = 0; i < 20; ++i)
        password += QChar(char16_t(qFromLittleEndian<quint16>(header.constData() + passwordAt + 2 * i) ^ day >> (i % 2 * 16)));
    return password.section(QChar(0), 0, 0);
}
}

// The mask is the RC4 stream of a key that is the same in every file.
void MdbFile::ToggleHeaderMask(QByteArray& page)
{
    constexpr uchar key[] = {0xC7, 0xDA, 0x39, 0x6B};
    std::array<uchar, 256> state;
    std::iota(state.begin(), state.end(), 0);
    uchar i = 0, j = 0;
    for (size_t n = 0; n < state.size(); ++n) std::swap(state[n], state[j = uchar(j + state[n] + key[n % 4])]);
    j = 0;
    for (int at = maskedFrom; at < headerSize; ++at) {
        j = uchar(j + state[++i]);
        std::swap(state[i], state[j]);
        page[at] = char(page[at] ^ state[uchar(state[i] + state[j])]);
    }
}

MdbFile::MdbFile(const QString& name) : file(QFileInfo(name).absoluteFilePath())
{
    QFile in(file);
    if (!QFileInfo(file).isFile() || !in.open(QIODevice::ReadOnly)) throw DatabaseError{name + " can't be read"};
    QByteArray header = in.read(headerSize);
    if (header.size() < headerSize || !header.mid(4).startsWith("Standard Jet DB")) throw DatabaseError{name + " is no .mdb database"};
    ToggleHeaderMask(header);
    password = PasswordOf(header);
}

QString MdbFile::Output(const QString& tool, const QStringList& options, const QString& table) const
{
    QProcess process;
    process.start(tool, options + QStringList{file, table});
    if (!process.waitForStarted()) throw DatabaseError{"Please install the package mdbtools, which reads such files"};
    const auto end = qScopeGuard([&process] {    // after Cancel
        process.kill();
        process.waitForFinished();
    });
    // A damaged file can send the tool round in circles.
    constexpr qint64 mostBytes = 512 << 20;
    Progress progress("Reading the file...");
    for (const QDeadlineTimer patience(60'000); !process.waitForFinished(100) && process.state() != QProcess::NotRunning; progress.At(0))
        if (patience.hasExpired() || process.bytesAvailable() > mostBytes) process.kill();
    if (process.exitStatus() != QProcess::NormalExit || process.exitCode() != 0)
        throw DatabaseError{"The table " + table + " can't be read. The file is damaged or belongs to another program"};
    return QString::fromUtf8(process.readAllStandardOutput());
}

SourceRows MdbFile::Read(const QString& table) const
{
    const QString cellEnd(QChar(0x1F)), rowEnd(QChar(0x1E)), date = "%d/%m/%Y";
    QStringList lines = Output("mdb-export", {"-Q", "-b", "strip", "-d", cellEnd, "-R", rowEnd, "-D", date, "-T", date}, table).split(rowEnd);
    lines.removeLast();
    SourceRows source{lines.value(0).split(cellEnd)};
    for (const QString& line : lines.mid(1)) source.rows.push_back(line.split(cellEnd));
    // The tool passes over a damaged page without a word.
    if (const int count = Output("mdb-count", {}, table).toInt(); std::ssize(source.rows) < count)
        throw DatabaseError{
            QString("The file is damaged: only %1 of the %2 rows of the table %3 can be read").arg(source.rows.size()).arg(count).arg(table)};
    return source;
}

}
