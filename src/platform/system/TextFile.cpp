#include "platform/system/TextFile.h"
#include "platform/system/Errors.h"
#include <QFileInfo>
#include <QStringDecoder>

QStringList ReadTextLines(const QString& name)
{
    constexpr qint64 largest = 256 << 20;
    QFile file(name);
    if (!QFileInfo(name).isFile() || !file.open(QIODevice::ReadOnly)) throw DatabaseError{name + " can't be read"};
    if (file.size() > largest) throw DatabaseError{name + " is no text file"};
    const QByteArray bytes = file.readAll();
    QStringDecoder unicode(QStringConverter::encodingForData(bytes).value_or(QStringConverter::Utf8), QStringDecoder::Flag::Stateless);
    QString text = unicode(bytes);
    if (unicode.hasError()) text = QStringDecoder("windows-1252")(bytes);
    if (text.contains(QChar(0))) throw DatabaseError{name + " is no text file"};
    constexpr QChar endOfFile(0x1A);    // Old programs end a text with Ctrl-Z.
    QStringList lines = text.remove(endOfFile).replace("\r\n", "\n").replace('\r', '\n').split('\n');
    if (lines.last().isEmpty()) lines.removeLast();
    return lines;
}
