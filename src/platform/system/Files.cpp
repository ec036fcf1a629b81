/*
 * Creates, replaces and names files so that a failed write leaves the old content standing. The
 * ReplaceFile for bytes passes a writer to the general one, which renames the finished temporary
 * file over the target. Hold wraps an flock on a file or folder: TempFolder keeps one on the
 * folder of this run, and RemoveLeftFolders deletes only what it can lock itself. The last two
 * functions turn typed or stored names into file names.
 */
#include "platform/system/Files.h"
#include "platform/system/Ask.h"
#include "platform/system/Errors.h"
#include "platform/system/Tr.h"
#include <QDir>
#include <QScopeGuard>
#include <QStorageInfo>
#include <QTemporaryDir>
#include <QTemporaryFile>
#include <QUuid>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <unistd.h>

QByteArray FileContent(const QString& name)
{
    QFile file(name);
    return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
}

QString WhyNotWritten(const QString& file, const QString& otherwise)
{
    constexpr qint64 nothing = 100'000;    // bytes; the engines write by the block
    // The folder is asked, since the file itself may not exist after a failed write.
    const QStorageInfo disk(QFileInfo(file).absolutePath());
    return disk.isValid() && disk.bytesAvailable() < nothing ? "The disk with " + file + " is full" : otherwise;
}

void ReplaceFile(const QString& name, const std::function<void(const QString& temporary)>& write)
{
    // A linked file is replaced where it really lies.
    const QFileInfo target(QFileInfo::exists(name) ? QFileInfo(name).canonicalFilePath() : name);
    // It lies in the target's own folder because a rename replaces a file in one step only within
    // one file system. For /data/a.ini it is something like /data/.1f2e3d4c.a.ini.
    const QString temporary = target.path() + "/." + QUuid::createUuid().toString(QUuid::Id128).left(8) + '.' + target.fileName();
    const auto clean = qScopeGuard([&] { QFile::remove(temporary); });

    write(temporary);
    // The bytes must reach the disk before the rename, or a power cut could leave the final name
    // on an incomplete file.
    QFile written(temporary);
    std::error_code failed;
    if (!written.open(QIODevice::ReadOnly))
        failed = std::make_error_code(std::errc::no_such_file_or_directory);
    else if (fsync(written.handle()) != 0)
        failed = {errno, std::system_category()};
    written.close();
    if (!failed && target.exists()) written.setPermissions(target.permissions());
    // Unlike QFile::rename, this one replaces a file that is already there.
    if (!failed) std::filesystem::rename(temporary.toStdString(), target.filePath().toStdString(), failed);
    if (failed) throw DatabaseError{WhyNotWritten(name, name + " can't be written: " + QString::fromLocal8Bit(failed.message().c_str()))};
}

void ReplaceFile(const QString& name, const QByteArray& content)
{
    ReplaceFile(name, [&](const QString& temporary) {
        // Unbuffered, so that each write tells what the disk really took. If 6 of 10 bytes fit,
        // pos() is 6 and the next turn offers the other 4; a result of 0 or -1 ends the loop.
        QFile file(temporary);
        // A disk that fills up takes what fits, and says why only when it is given the rest.
        bool goesOn = file.open(QIODevice::WriteOnly | QIODevice::Unbuffered);
        while (goesOn && file.pos() < content.size()) goesOn = file.write(content.constData() + file.pos(), content.size() - file.pos()) > 0;
        if (!goesOn) throw DatabaseError{WhyNotWritten(name, name + " can't be written: " + file.errorString())};
    });
}

void AskToReplace(const QStringList& files, const QString& agreed)
{
    constexpr qsizetype mostNamed = 10;
    QStringList others;
    for (const QString& file : files)
        if (file != agreed && QFileInfo::exists(file)) others << QFileInfo(file).fileName();
    if (others.isEmpty()) return;
    const QString names = others.mid(0, mostNamed).join(", ") + (others.size() > mostNamed ? ", ..." : "");
    if (!ask->MayLose(Tr("%1 exists already. Do you want to overwrite ?").arg(names))) throw Abort{};
}

QString MakeFreeFile(const QString& name)
{
    const QString suffix = QFileInfo(name).suffix(), extension = suffix.isEmpty() ? "" : '.' + suffix;
    for (int number = 1;; ++number) {
        QFile file(number == 1 ? name : name.chopped(extension.size()) + '-' + QString::number(number) + extension);
        // NewOnly checks and creates in one step, so two programs can't both get the same name.
        if (file.open(QIODevice::WriteOnly | QIODevice::NewOnly)) return file.fileName();
        // Nothing has this name, so the failure has another cause and higher numbers wouldn't
        // help.
        if (!file.exists()) throw DatabaseError{WhyNotWritten(name, name + " can't be written: " + file.errorString())};
    }
}

bool Hold::Take(const QString& name)
{
    Release();
    // Network disks lock only what may be written, which a folder never is.
    for (const int mode : {O_RDWR, O_RDONLY})
        if (handle < 0) handle = open(QFile::encodeName(name), mode | O_NOFOLLOW | O_CLOEXEC);
    if (handle >= 0 && flock(handle, LOCK_EX | LOCK_NB) != 0) Release();
    return handle >= 0;
}

void Hold::Release()
{
    if (handle >= 0) close(std::exchange(handle, -1));
}

namespace {
const char* const runFolder = "Trivenska-";
}

QString TempFolder()
{
    // Made at the first call and destroyed at exit in reverse order: the lock goes first, then the
    // folder with its content.
    static const struct Run {
        Run() { hold.Take(folder.path()); }
        const QTemporaryDir folder{QDir::temp().filePath(runFolder + QString("XXXXXX"))};
        Hold hold;
    } run;
    if (!run.folder.isValid()) throw DatabaseError{WhyNotWritten(QDir::tempPath(), "Cannot create Temprory file")};
    return run.folder.path();
}

void RemoveLeftFolders()
{
    for (const QFileInfo& folder : QDir::temp().entryInfoList({runFolder + QString("??????")}, QDir::Dirs | QDir::NoSymLinks)) {
        QDir left(folder.filePath());
        const bool isEmpty = left.isEmpty(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot);    // It may be new, and about to be held.
        // The lock is tried last and kept during the removal. Folders of living runs, this one
        // included, fail to lock and stay.
        if (Hold nobody; !isEmpty && folder.ownerId() == getuid() && nobody.Take(left.path())) left.removeRecursively();
    }
}

QString CreateTempFile(const QString& extension)
{
    QTemporaryFile file(TempFolder() + "/TMPXXXXXX" + (extension.startsWith('.') ? "" : ".") + extension);
    file.setAutoRemove(false);
    if (!file.open()) throw DatabaseError{WhyNotWritten(TempFolder(), "Cannot create Temprory file")};
    return file.fileName();
}

QString MakeSafeFileName(const QString& text)
{
    constexpr qsizetype longest = 200;    // Bytes: a disk allows 255 with extension and number. A letter of an Indian script has three.
    // 70 letters of three bytes are 210 bytes; four are cut before the remaining 198 fit.
    QString name = text;
    while (name.toUtf8().size() > longest) name.chop(1);
    for (QChar& c : name)
        if (c < ' ' || QStringView(u"\"*/:<>?\\|").contains(c)) c = ' ';
    name = name.trimmed();
    // Asked backwards on purpose: ".." starts with "", "." and "..", so these three are refused,
    // while "..a" passes.
    if (QStringView(u"..").startsWith(name)) throw DatabaseError{"Resulting FileName was empty Input string was: " + text};    // nothing, or a folder
    return name;
}

QString FileInFolder(const QString& folder, const QString& name)
{
    // The slash at the end matters: without it, /docs would also accept /docs2/x.
    const QString inner = QString(name).replace('\\', '/'), within = QDir::cleanPath(folder) + '/';
    // In /docs, "a/../b.txt" becomes /docs/b.txt and passes; "../x" becomes /x and gives an empty
    // result.
    const QString file = QDir::cleanPath(within + inner);
    return !inner.startsWith('/') && inner.indexOf(':') != 1 && file.startsWith(within) ? file : QString();
}
