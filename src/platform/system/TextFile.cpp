/*
 * Reads a text file whole, decodes it and splits it into lines, which CellsOf can take apart at
 * the tabs; the two readers differ in how they treat the piece after the last line end.
 */
#include "platform/system/TextFile.h"
#include "platform/system/Errors.h"
#include <QFileInfo>
#include <QStringDecoder>

namespace {
// What stands after the last line's end is a line, too.
QStringList LinesOf(const QString& name)
{
    constexpr qint64 largest = 256 << 20;
    QFile file(name);
    if (!QFileInfo(name).isFile() || !file.open(QIODevice::ReadOnly)) throw DatabaseError{name + " can't be read"};
    if (file.size() > largest) throw DatabaseError{name + " is no text file"};
    const QByteArray bytes = file.readAll();
    const auto marked = QStringConverter::encodingForData(bytes);
    QStringDecoder unicode(marked.value_or(QStringConverter::Utf8), QStringDecoder::Flag::Stateless);
    QString text = unicode(bytes);
    // A letter that was damaged or cut in two must not garble all the others.
    const auto isGood = [](QChar c) { return c > '~' && c != QChar::ReplacementCharacter; };
    // With 5 damaged letters, 10 good ones keep the text as UTF-8, while 9 have it read again as
    // Windows-1252. Plain ASCII has none of either and stays.
    if (!marked && std::ranges::count_if(text, isGood) < 2 * text.count(QChar::ReplacementCharacter)) text = QStringDecoder("windows-1252")(bytes);
    if (text.contains(QChar(0))) throw DatabaseError{name + " is no text file"};
    constexpr QChar endOfFile(0x1A);    // Old programs end a text with Ctrl-Z.
    // CR LF goes first, or it would become two line ends.
    return text.remove(endOfFile).replace("\r\n", "\n").replace('\r', '\n').split('\n');
}
}

QStringList ReadTextLines(const QString& name)
{
    QStringList lines = LinesOf(name);
    if (lines.last().isEmpty()) lines.removeLast();
    return lines;
}

QStringList ReadWholeTextLines(const QString& name)
{
    QStringList lines = LinesOf(name);
    // The piece after the last line end must be empty. An empty file has no other piece, which the
    // second test refuses.
    if (!lines.takeLast().isEmpty() || lines.isEmpty()) throw DatabaseError{name + " is not complete. Please copy it again."};
    return lines;
}

QStringList CellsOf(const QString& line)
{
    QStringList cells = line.split('\t');
    for (QString& cell : cells) {
        cell = cell.trimmed();
        // The size test spares a cell that is a single quotation mark.
        if (cell.size() > 1 && cell.startsWith('"') && cell.endsWith('"')) cell = cell.sliced(1, cell.size() - 2).replace("\"\"", "\"").trimmed();
    }
    return cells;
}
