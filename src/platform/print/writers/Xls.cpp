/*
 * Builds an .xls workbook in memory from sheets of typed values. Each sheet is cut into parts of
 * at most 65,536 rows, and each part becomes a stream of records. While cells are written, they
 * take numbers from one shared collection of looks and one of texts. BookStream then writes both
 * collections in front of the sheets, so it can run only after the last cell is done. Container
 * finally wraps the whole stream in the file system that the format asks for.
 */
#include "platform/print/writers/Xls.h"
#include "platform/data/Money.h"
#include "platform/print/writers/Bytes.h"
#include <QDateTime>
#include <QHash>
#include <numeric>

namespace {
constexpr int mostRows = 65'536, mostLetters = 32'767, mostInRecord = 8'224;

using print::Bytes;

// A record is its kind, the size of its content in bytes and the content. The size has two bytes,
// so long contents must be split by the caller, as Texts::Write does.
void Record(Bytes& stream, int kind, const QByteArray& content) { stream.Words({kind, int(content.size())}).Plus(content); }

enum Font { Plain = 0, Strong = 5, Struck = 6 };    // There is no 4.

// The looks of cells, each once. The first one is that of everything without a look of its own.
class Looks {
public:
    static constexpr int first = 15;    // The numbers before belong to looks that the format itself wants.

    // Cells keep the number returned here, so looks may be added at the end but not sorted or
    // removed. The plain look is 15, the first new one 16.
    int Number(const QString& picture, Font font, bool atRight = false)
    {
        const std::tuple look(picture, font, atRight);
        const auto found = std::ranges::find(all, look);
        if (found != all.end()) return first + int(found - all.begin());
        all.push_back(look);
        return first + int(all.size()) - 1;
    }
    void Write(Bytes& book) const
    {
        constexpr int own = 164;    // Pictures of one's own are numbered from here; 0 is the general one.
        for (size_t i = 0; i < all.size(); ++i)
            if (const QString& picture = std::get<0>(all[i]); !picture.isEmpty())
                Record(book, 0x41E, Bytes().Words({own + int(i), int(picture.size())}).Add(quint8(1)).Letters(picture));
        for (int i = 0; i < first; ++i) Record(book, 0xE0, Bytes().Words({0, 0, 0xFFF5, 0x20, 0, 0, 0, 0, 0, 0x20C0}));
        // The count goes up for looks without a picture too, as in the loop that writes the
        // pictures. So the look at place 2 finds its picture under 166 in both.
        for (int i = 0; const auto& [picture, font, atRight] : all) {
            const int number = own + i++;
            Record(book, 0xE0, Bytes().Words({font, picture.isEmpty() ? 0 : number, 1, atRight ? 0x23 : 0x20, 0x1C00, 0, 0, 0, 0, 0x20C0}));
        }
    }

private:
    // The picture of its number, its font, and whether a text stands at the right.
    std::vector<std::tuple<QString, Font, bool>> all{{QString(), Plain, false}};
};

// Indian grouping goes by size, and a picture has room for three sizes. They would lose the minus of a number below 0: it gets the one picture
// that it needs.
QString Grouped(double number, const QString& end)
{
    // A plain comma in a picture groups by threes, so the commas of lakhs and crores are escaped
    // and stand as mere letters: 123456 becomes 1,23,456 and 12345678 becomes 1,23,45,678.
    const QString thousands = "##,##0" + end, lakhs = "##\\,##\\,##0" + end, crores = "##\\,##\\,##\\,##0" + end;
    if (number < 0) return number > -1e5 ? thousands : number > -1e7 ? lakhs : crores;
    return "[>=10000000]" + crores + ";[>=100000]" + lakhs + ';' + thousands;
}

// All texts of the workbook, each once.
class Texts {
public:
    quint32 Number(const QString& text)
    {
        // The table starts with two counts: how often cells use a text, and how many different
        // texts there are. So a repeated text counts here as well.
        ++uses;
        const auto found = numbers.constFind(text);
        if (found != numbers.constEnd()) return *found;
        all.push_back(text);
        // The number is the place in the list, which Write keeps, since cells hold this number
        // instead of the text.
        return numbers[text] = quint32(all.size() - 1);
    }
    // A text may run on in the next record, which then says anew how its letters are written.
    void Write(Bytes& book) const
    {
        Bytes part;
        int kind = 0xFC;
        const auto next = [&] {
            Record(book, kind, part);
            kind = 0x3C;
            part.clear();
        };
        part.Add(uses).Add(quint32(all.size()));
        for (const QString& text : all) {
            // Three bytes for length and kind of letters plus two for a first letter: the head of
            // a text must not be parted from its beginning.
            if (part.size() + 5 > mostInRecord) next();
            part.Add(quint16(text.size())).Add(quint8(1));
            for (const QChar c : text) {
                // A letter has two bytes and is not split between records. A record that continues
                // a text thus holds up to 4,111 letters, 1 + 2 × 4,111 = 8,223 bytes.
                if (part.size() + 2 > mostInRecord) {
                    next();
                    part.Add(quint8(1));
                }
                part.Add(quint16(c.unicode()));
            }
        }
        next();
    }

private:
    QHash<QString, quint32> numbers;
    std::vector<QString> all;
    quint32 uses = 0;
};

// Excel counts days, with the time as a fraction: noon on 1 January 2000 is 36526.5. Excel also
// counts a 29 February 1900 that did not exist, and starting at 30 December 1899 makes the dates
// from 1 March 1900 agree with it.
double Serial(const QDateTime& time)
{
    const QDate start(1899, 12, 30);
    return double(start.daysTo(time.date())) + double(time.time().msecsSinceStartOfDay()) / 86'400'000;
}

class CellWriter {
public:
    CellWriter(Bytes& sheet, Looks& looks, Texts& texts) : sheet(sheet), looks(looks), texts(texts) {}

    void Write(int row, int column, const QVariant& value, Font font, const QString& unit = {}, bool atRight = false)
    {
        // The wrapper is taken off and the value written anew by its own type, so a struck amount
        // stays a number. Struck replaces the font that was asked for, even in a total.
        if (value.typeId() == qMetaTypeId<XlsStruck>()) return Write(row, column, value.value<XlsStruck>().value, Struck, unit, atRight);
        const auto number = [&](double n, const QString& picture) {
            Record(sheet, 0x203, Bytes().Words({row, column, looks.Number(picture, font)}).Add(std::bit_cast<quint64>(n)));
        };
        // Quotes make the unit literal text in the picture: the cell still holds the bare number
        // and can be added up, though it shows "5,000 p.a.".
        const QString after = unit.isEmpty() ? unit : "\" " + unit + '"';
        switch (value.isNull() ? int(QMetaType::UnknownType) : value.typeId()) {
        case QMetaType::UnknownType: return;
        case QMetaType::Int:
        case QMetaType::LongLong: return number(value.toDouble(), Grouped(value.toDouble(), after));
        // An empty picture means the general one. With a unit the picture is no longer empty and
        // must name General itself.
        case QMetaType::Double: return number(value.toDouble(), after.isEmpty() ? after : "General" + after);
        case QMetaType::QDate: return number(Serial(value.toDate().startOfDay()), "dd/mm/yyyy");
        case QMetaType::QDateTime: return number(Serial(value.toDateTime()), "dd/mm/yyyy hh:mm");
        default:
            // The type number of Money is given out when the program runs, so it can't be a case
            // of the switch.
            if (value.typeId() == qMetaTypeId<Money>()) {
                const double amount = value.value<Money>().ToDouble();
                return number(amount, Grouped(amount, ".00" + after));
            }
            // A longer text would break the limit of a cell, and its length would not be sure to
            // fit the two bytes that Texts::Write gives it.
            const QString text = value.toString().left(mostLetters);
            if (text.trimmed().isEmpty()) return;    // On paper, blanks make room for a pen.
            Record(sheet, 0xFD, Bytes().Words({row, column, looks.Number({}, font, atRight)}).Add(texts.Number(text)));
        }
    }

private:
    Bytes& sheet;
    Looks& looks;
    Texts& texts;
};

void Begin(Bytes& stream, int kind) { Record(stream, 0x809, Bytes().Words({0x600, kind, 0x0DBB, 0x07CC}).Add(quint32(0)).Add(quint32(6))); }

// Writes the rows from first up to, but without, last. Row numbers in the stream start again at 0
// for each part, while headings, totals and notes are judged by the place in the whole sheet.
Bytes SheetStream(const XlsSheet& sheet, int first, int last, bool isFirstSheet, Looks& looks, Texts& texts)
{
    Bytes stream;
    Begin(stream, 0x10);
    std::vector<int> letters;
    for (int i = first; i < last; ++i)
        for (qsizetype c = 0; c < sheet.rows[size_t(i)].size(); ++c) {
            if (size_t(c) >= letters.size()) letters.resize(size_t(c) + 1, 6);
            const QVariant& value = sheet.rows[size_t(i)][c];
            const int unit = int(sheet.units.value(c).size());
            const int length = value.typeId() == QMetaType::QString ? int(value.toString().size()) : value.isNull() ? 0 : 12 + unit;
            // The width so far is the lower bound, so a column only grows: from 6 letters up to
            // 60, however long its texts are. The lower bound can't pass the upper one, which
            // std::clamp requires.
            letters[size_t(c)] = std::clamp(length, letters[size_t(c)], 60);
        }
    // On paper a sheet is one page wide, and lies if it is wider than a page that stands.
    const bool isWide = std::accumulate(letters.begin(), letters.end(), 2 * int(letters.size())) > 95;
    Record(stream, 0x81, Bytes().Words({0x5C1}));
    for (const int side : {0x26, 0x27, 0x28, 0x29}) Record(stream, side, Bytes().Add(std::bit_cast<quint64>(0.4)));    // margins in inches
    // The sum counts two letters of space per column, as the widths below do. Eight columns of 10
    // letters make 96, more than 95, so that page lies.
    Record(stream, 0xA1, Bytes().Words({9, 100, 1, 1, 0, isWide ? 0 : 2, 600, 600}).Plus(QByteArray(16, 0)).Words({1}));
    // Widths are given in 256ths of a letter.
    for (size_t c = 0; c < letters.size(); ++c) Record(stream, 0x7D, Bytes().Words({int(c), int(c), (letters[c] + 2) * 256, Looks::first, 0, 0}));
    // One row stays blank between list and notes: ten rows fill 0 to 9, and the notes start at 11.
    const int below = last - first + 1, notes = int(sheet.notes.size());    // A list that fills the sheet leaves no room for them.
    // Notes follow the last part alone, and all of them are left out if they don't fit together.
    const bool hasNotes = notes && last == int(sheet.rows.size()) && below + notes <= mostRows;
    Record(stream, 0x200, Bytes().Add(quint32(0)).Add(quint32(hasNotes ? below + notes : last - first)).Words({0, int(letters.size()), 0}));
    CellWriter cells(stream, looks, texts);
    // The first value below the headings decides for the column, searched in the whole sheet.
    // Headings above numbers or dates then stand at the right like these; a column without values
    // counts as text.
    const auto holdsTexts = [&](qsizetype column) {
        for (size_t i = size_t(sheet.headings); i < sheet.rows.size(); ++i)
            if (const QVariant value = sheet.rows[i].value(column); !value.isNull()) return value.typeId() == QMetaType::QString;
        return true;
    };
    for (int i = first; i < last; ++i) {
        // The last row of the whole sheet, not of this part: a part that goes on in the next sheet
        // has no total.
        const bool isTotal = sheet.totals && i + 1 == int(sheet.rows.size());
        for (qsizetype c = 0; c < sheet.rows[size_t(i)].size(); ++c)
            cells.Write(i - first, int(c), sheet.rows[size_t(i)][c], isTotal || i < sheet.headings ? Strong : Plain,
                        isTotal ? sheet.units.value(c) : QString(), i < sheet.headings && !holdsTexts(c));
    }
    for (int i = 0; hasNotes && i < notes; ++i) cells.Write(below + i, 0, sheet.notes[i], Plain);
    // Later parts have no headings of their own to hold in sight. The bits in the next record and
    // the record after it depend on the same condition and must change together.
    const bool frozen = first == 0 && sheet.headings > 0;
    Record(stream, 0x23E, Bytes().Words({0xB6 | (isFirstSheet ? 0x600 : 0) | (frozen ? 0x108 : 0), 0, 0, 0x40, 0, 0, 0, 0, 0}));
    if (frozen) Record(stream, 0x41, Bytes().Words({0, sheet.headings, sheet.headings, 0, 2}));
    Record(stream, 0x0A, {});
    return stream;
}

// On paper the headings stand on each page: a name that Excel knows says which rows they are.
void RepeatHeadings(Bytes& book, const std::vector<int>& headings)
{
    Record(book, 0x1AE, Bytes().Words({int(headings.size()), 0x401}));
    Bytes sheets;
    for (int i = 0; i < int(headings.size()); ++i) sheets.Words({0, i, i});
    Record(book, 0x17, Bytes().Words({int(headings.size())}).Plus(sheets));
    // A sheet without headings gets no name but keeps its place in the list above, so that i still
    // points to the right sheet. The name counts sheets from 1, the area from 0.
    for (int i = 0; i < int(headings.size()); ++i)
        if (headings[size_t(i)])
            Record(book, 0x18,
                   Bytes()
                       .Words({0x20})
                       .Small({0, 1})
                       .Words({11, 0, i + 1})
                       .Small({0, 0, 0, 0, 0, 7, 0x3B})
                       .Words({i, 0, headings[size_t(i)] - 1, 0, 255}));
}

// Fonts, formats and the list of sheets: what comes before them in the stream.
Bytes BookStream(const QStringList& names, const std::vector<int>& headings, const std::vector<Bytes>& sheets, const Looks& looks, const Texts& texts)
{
    Bytes book;
    Begin(book, 0x05);
    Record(book, 0x42, Bytes().Words({0x4B0}));
    Record(book, 0x3D, Bytes().Words({0, 0, 0x4000, 0x2400, 0x38, 0, 0, 1, 0x258}));
    const QString font = "Arial";
    // A font's number comes from its place in this order, with 4 left out: the fifth record is
    // font 5. Strong and Struck must therefore follow the four plain ones directly.
    for (const int number : {0, 1, 2, 3, int(Strong), int(Struck)})
        Record(book, 0x31,
               Bytes()
                   .Words({200, number == Struck ? 8 : 0, 0x7FFF, number == Strong ? 700 : 400, 0, 0, 0})
                   .Add(quint8(font.size()))
                   .Add(quint8(1))
                   .Letters(font));
    looks.Write(book);
    Record(book, 0x293, Bytes().Words({0x8000, 0xFF00}));

    std::vector<qsizetype> places;
    for (const QString& name : names) {
        // Where a sheet starts is not known yet. Four zero bytes hold the place, right behind the
        // four bytes of the record's kind and size.
        places.push_back(book.size() + 4);
        Record(book, 0x85, Bytes().Add(quint32(0)).Words({0}).Add(quint8(name.size())).Add(quint8(1)).Letters(name));
    }
    RepeatHeadings(book, headings);
    texts.Write(book);
    Record(book, 0x0A, {});
    // The part before the sheets is complete now, so its size is where the first sheet starts.
    // With 1,000 bytes here and 300 in the first sheet, the second starts at 1,300. This must come
    // before the sheets are appended, which changes that size.
    for (size_t i = 0, start = size_t(book.size()); i < sheets.size(); start += size_t(sheets[i++].size()))
        qToLittleEndian(quint32(start), book.data() + places[i]);
    for (const Bytes& sheet : sheets) book += sheet;
    return book;
}

// The container that .xls files are: a small file system with the one stream "Workbook".
QByteArray Container(Bytes stream)
{
    constexpr quint32 none = 0xFFFFFFFF, end = 0xFFFFFFFE, isTable = 0xFFFFFFFD, isTableList = 0xFFFFFFFC;
    constexpr int sector = 512, inHeader = 109, inTable = 128;
    const quint32 size = quint32(std::max<qsizetype>(stream.size(), 4096));    // smaller ones would need a second kind of sector
    // Sectors must be full: 5,000 bytes are padded to 5,120, ten sectors, while the directory
    // still tells the size of 5,000.
    stream.append(QByteArray((size + sector - 1) / sector * sector - stream.size(), 0));

    const int sectors = int(stream.size() / sector);
    int tables = 0, lists = 0;
    // The tables have an entry for each sector after the header, their own included, so another
    // table can itself call for more room. 126 sectors of stream fit with one table (126 + 1 + 1 =
    // 128); 127 need two.
    while (tables * inTable < sectors + 1 + tables + lists) {
        ++tables;
        // The header has room for the places of 109 tables. Each list sector takes 127 more, its
        // last entry being kept for the next list: 110 tables need one list, 237 need two.
        lists = tables > inHeader ? (tables - inHeader + inTable - 2) / (inTable - 1) : 0;
    }
    // After the header come the stream, one sector of directory, the tables and the lists. Sectors
    // are numbered from 0 behind the header, so the directory has the number `sectors`.
    const int firstTable = sectors + 1, firstList = firstTable + tables;

    Bytes file;
    file += QByteArray::fromHex("d0cf11e0a1b11ae1") + QByteArray(16, 0);
    file.Words({0x3E, 3, 0xFFFE, 9, 6, 0, 0, 0}).Add(quint32(0)).Add(quint32(tables)).Add(quint32(sectors)).Add(quint32(0)).Add(quint32(4096));
    file.Add(end).Add(quint32(0)).Add(lists ? quint32(firstList) : end).Add(quint32(lists));
    // These places fill the header up to one sector: 76 + 109 × 4 = 512 bytes. Unused ones must be
    // written too.
    for (int i = 0; i < inHeader; ++i) file.Add(i < tables ? quint32(firstTable + i) : none);
    file += stream;

    // An entry has 128 bytes, so the four below fill the directory's sector. The length of the
    // name is in bytes and includes a closing zero: 18 for "Workbook".
    const auto entry = [&](const QString& name, int kind, quint32 child, quint32 first, quint32 length) {
        Bytes e;
        e.Letters(name).append(QByteArray(64 - e.size(), 0));
        e.Words({int(name.size() + 1) * 2, kind | 0x100}).Add(none).Add(none).Add(child).append(QByteArray(36, 0));
        e.Add(first).Add(length).Add(quint32(0));
        return e;
    };
    file += entry("Root Entry", 5, 1, end, 0) + entry("Workbook", 2, none, 0, size) + entry({}, 0, none, 0, 0) + entry({}, 0, none, 0, 0);

    // Each sector of the stream names the one after it. The last of them and the directory, number
    // `sectors`, both end their chains; the rest of the last table is marked as free.
    for (int i = 0; i < tables * inTable; ++i)
        file.Add(i < sectors - 1 ? quint32(i + 1) : i <= sectors ? end : i < firstList ? isTable : i < firstList + lists ? isTableList : none);
    for (int i = 0, table = inHeader; i < lists; ++i) {
        for (int j = 0; j < inTable - 1; ++j, ++table) file.Add(table < tables ? quint32(firstTable + table) : none);
        file.Add(i + 1 < lists ? quint32(firstList + i + 1) : end);
    }
    return file;
}

// No two sheets may have the same name.
QString SheetName(QString name, const QStringList& taken)
{
    static const QString refused = "[]:*?/\\'";
    name.removeIf([](QChar c) { return refused.contains(c); });
    name = name.trimmed();
    // Cutting may leave a blank at the end, so the name is trimmed once more.
    QString free = name.left(longestSheetName).trimmed();
    for (int i = 2; taken.contains(free, Qt::CaseInsensitive) || free.isEmpty(); ++i) {
        const QString more = " (" + QString::number(i) + ')';
        // The number counts towards the limit: " (2)" leaves 27 letters of the name. The parts of
        // a long list get their names in this way too: "Clients", "Clients (2)".
        free = name.left(longestSheetName - more.size()) + more;
    }
    return free;
}
}

QVariant XlsValue(const QVariant& value, const QString& format)
{
    // As a double the number gets the general picture in CellWriter, so a year shows as 2024 and
    // not as 2,024.
    if ((value.typeId() == QMetaType::Int || value.typeId() == QMetaType::LongLong) && !format.contains(',')) return value.toDouble();
    if (value.typeId() == qMetaTypeId<Money>() && format.contains(".000")) return value.value<Money>().ToDouble();
    const qint64 units = value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().Units() : 1, one = Money(1).Units();
    // A whole amount becomes an integer and so loses the ".00" that CellWriter gives to Money. One
    // with paise is returned as it is, and so is any value under an empty format.
    return format.isEmpty() || format.contains('.') || units % one ? value : QVariant(units / one);
}

QByteArray XlsWorkbook(const std::vector<XlsSheet>& sheets)
{
    Looks looks;
    Texts texts;
    QStringList names;
    std::vector<int> headings;    // Only the first part of a list has them.
    std::vector<Bytes> streams;
    for (const XlsSheet& sheet : sheets) {
        const int count = int(sheet.rows.size());
        // The test for 0 gives an empty list its sheet as well. 70,000 rows make two parts, of
        // 65,536 and 4,464.
        for (int first = 0; first == 0 || first < count; first += mostRows) {
            names << SheetName(sheet.name, names);
            headings.push_back(first ? 0 : sheet.headings);
            streams.push_back(SheetStream(sheet, first, std::min(first + mostRows, count), streams.empty(), looks, texts));
        }
    }
    return Container(BookStream(names, headings, streams, looks, texts));
}
