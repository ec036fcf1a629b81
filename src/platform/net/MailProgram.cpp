/*
 * Hands a mail to the desktop's mail program by starting xdg-email with its parts as arguments.
 * The addresses are checked before the attachments are copied to the outbox, so a bad one stops
 * the work while nothing new is on the disk. The mail program is looked for last, which lets the
 * error name the folder where the copies remain.
 */
#include "platform/net/MailProgram.h"
#include "platform/system/Errors.h"
#include "platform/system/Programs.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <QDir>
#include <QProcess>
#include <QTemporaryDir>

namespace net {
namespace {
constexpr int keptDays = 7;

// A quote or a leading dash would change what the mail program is told.
QStringList AddressesIn(const QString& typed)
{
    static const QRegularExpression separator("[,;\\s]+"), address("^\\w[\\w.+-]*@[\\w-]+(\\.[\\w-]+)*$");
    const QStringList all = typed.split(separator, Qt::SkipEmptyParts);
    for (const QString& one : all)
        if (!one.contains(address)) throw DatabaseError{QString("\"%1\" is not an e-mail address").arg(one)};
    return all;
}

// Each mail has a folder of its own, whose name begins with its day.
QStringList KeepInOutbox(const QStringList& files)
{
    const QDir outbox(DataFolder("Outbox"));
    // Runs even when there is nothing to attach. A folder of the 1st stays through the 8th and
    // goes on the 9th; one whose name begins with no date is left alone.
    for (const QFileInfo& old : outbox.entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot))
        if (const QDate day = QDate::fromString(old.fileName().left(10), Qt::ISODate); day.isValid() && day.daysTo(Today()) > keptDays)
            QDir(old.filePath()).removeRecursively();
    if (files.isEmpty()) return {};
    static const QRegularExpression other("[^A-Za-z0-9._\\x{80}-\\x{10FFFF}-]");    // Letters of Indian scripts stay.
    QTemporaryDir folder(outbox.filePath(Today().toString(Qt::ISODate) + "-XXXXXX"));
    QStringList kept;
    for (const QString& file : files) {
        const QString name = QFileInfo(file).fileName().replace(other, "_");
        QString free = name;
        // A second bill.pdf becomes 2-bill.pdf, so the ending stays as it is.
        for (int i = 2; QFile::exists(folder.filePath(free)); ++i) free = QString("%1-%2").arg(i).arg(name);
        kept << folder.filePath(free);
        if (!QFile::copy(file, kept.last())) throw DatabaseError{file + " can't be read"};
    }
    // Until here a failed copy throws, and the folder removes itself with what it holds.
    folder.setAutoRemove(false);
    return kept;
}
}

bool HasHandler(const QString& scheme)
{
    QProcess query;
    query.start("xdg-mime", {"query", "default", "x-scheme-handler/" + scheme});
    return Finishes(query, "Please Wait", 5'000) && !query.readAllStandardOutput().trimmed().isEmpty();
}

QString HandToMailProgram(const Mail& mail)
{
    const QStringList to = AddressesIn(mail.to), cc = AddressesIn(mail.cc), kept = KeepInOutbox(mail.attachments);
    const QString folder = kept.isEmpty() ? QString() : QFileInfo(kept[0]).path();
    QStringList options{"--utf8"};
    for (const QString& address : cc) options << "--cc" << address;
    if (!mail.subject.isEmpty()) options << "--subject" << mail.subject;
    if (!mail.text.isEmpty()) options << "--body" << mail.text;
    for (const QString& file : kept) options << "--attach" << file;
    if (HasHandler("mailto") && OpensOnDesktop("xdg-email", options + to)) return folder;
    throw DatabaseError{kept.isEmpty() ? "There is no mail program on this computer. Please install one and try again."
                                       : QString("There is no mail program on this computer. The attachment is kept in %1").arg(folder)};
}

}
