/*
 * Both functions build the same text from a file's state, such as "1700000000000 512" for
 * milliseconds and bytes: one stores it with the file, the other compares it.
 */
#include "backup/archive/ArchiveFlag.h"
#include <QDateTime>
#include <sys/xattr.h>

namespace backup {
namespace {
constexpr char attribute[] = "user.trivenska.archived";

QByteArray StateOf(const QFileInfo& file)
{
    return QByteArray::number(file.lastModified().toMSecsSinceEpoch()) + ' ' + QByteArray::number(file.size());
}
}

bool HasArchiveFlag(const QFileInfo& file)
{
    char noted[64];
    const ssize_t length = getxattr(QFile::encodeName(file.filePath()), attribute, noted, sizeof noted);
    // A missing or unreadable attribute gives -1 and counts as changed.
    return length < 0 || QByteArray(noted, length) != StateOf(file);
}

void ClearArchiveFlag(const QFileInfo& stored)
{
    const QByteArray state = StateOf(stored);
    setxattr(QFile::encodeName(stored.filePath()), attribute, state.constData(), size_t(state.size()), 0);
}

}
