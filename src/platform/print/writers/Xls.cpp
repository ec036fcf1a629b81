#include "platform/print/writers/Xls.h"
#include "platform/data/Money.h"
#include "platform/print/writers/Bytes.h"
#include <QDateTime>
#include <QHash>

namespace {
constexpr int mostRows = 65'536, mostLetters = 32'767, mostInRecord = 8'224;
constexpr auto grouped = "[>=10000000]##\\,##\\,##\\,##0%1;[>=100000]##\\,##\\,##0%1;##,##0%1";

using print::Bytes;

void Record(Bytes& stream, int kind, const QByteArray& content) { stream.Words({kind, int(content.size())}).Plus(content); }

// How a cell looks: its number is that of the format in the workbook.
enum Style { Plain = 15, Strong, Amount, StrongAmount, Whole, StrongWhole, Date, Time };
struct Format {
    int number;
    bool strong;
};
constexpr Format formats[] = {{0, false}, {0, true}, {164, false}, {164, true}, {165, false}, {165, true}, {166, false}, {167, false}};

// All texts of the workbook, each once.
class Texts {
public:
    quint32 Number(const QString& text)
    {
        ++uses;
        const auto found = numbers.constFind(text);
        if (found != numbers.constEnd()) return *found;
        all.push_back(text);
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
            if (part.size() + 5 > mostInRecord) next();
            part.Add(quint16(text.size())).Add(quint8(1));
            for (const QChar c : text) {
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

double Serial(const QDateTime& time)
{
    const QDate start(1899, 12, 30);
    return double(start.daysTo(time.date())) + double(time.time().msecsSinceStartOfDay()) / 86'400'000;
}

void WriteCell(Bytes& sheet, int row, int column, const QVariant& value, bool strong, Texts& texts)
{
    const auto number = [&](double n, Style style) {
        Record(sheet, 0x203, Bytes().Words({row, column, style + (strong && style <= Whole ? 1 : 0)}).Add(std::bit_cast<quint64>(n)));
    };
    switch (value.isNull() ? int(QMetaType::UnknownType) : value.typeId()) {
    case QMetaType::UnknownType: return;
    case QMetaType::Int:
    case QMetaType::LongLong: return number(value.toDouble(), Whole);
    case QMetaType::Double: return number(value.toDouble(), Plain);
    case QMetaType::QDate: return number(Serial(value.toDate().startOfDay()), Date);
    case QMetaType::QDateTime: return number(Serial(value.toDateTime()), Time);
    default:
        if (value.typeId() == qMetaTypeId<Money>()) return number(value.value<Money>().ToDouble(), Amount);
        if (const QString text = value.toString().left(mostLetters); !text.trimmed().isEmpty())    // On paper, blanks make room for a pen.
            Record(sheet, 0xFD, Bytes().Words({row, column, strong ? Strong : Plain}).Add(texts.Number(text)));
    }
}

void Begin(Bytes& stream, int kind) { Record(stream, 0x809, Bytes().Words({0x600, kind, 0x0DBB, 0x07CC}).Add(quint32(0)).Add(quint32(6))); }

Bytes SheetStream(const XlsSheet& sheet, int first, int last, bool isFirstSheet, Texts& texts)
{
    Bytes stream;
    Begin(stream, 0x10);
    std::vector<int> letters;
    for (int i = first; i < last; ++i)
        for (qsizetype c = 0; c < sheet.rows[size_t(i)].size(); ++c) {
            if (size_t(c) >= letters.size()) letters.resize(size_t(c) + 1, 6);
            const QVariant& value = sheet.rows[size_t(i)][c];
            const int length = value.typeId() == QMetaType::QString ? int(value.toString().size()) : value.isNull() ? 0 : 12;
            letters[size_t(c)] = std::clamp(length, letters[size_t(c)], 60);
        }
    for (size_t c = 0; c < letters.size(); ++c) Record(stream, 0x7D, Bytes().Words({int(c), int(c), (letters[c] + 2) * 256, Plain, 0, 0}));
    Record(stream, 0x200, Bytes().Add(quint32(0)).Add(quint32(last - first)).Words({0, int(letters.size()), 0}));
    for (int i = first; i < last; ++i) {
        const bool strong = i < sheet.headings || (sheet.totals && i + 1 == int(sheet.rows.size()));
        for (qsizetype c = 0; c < sheet.rows[size_t(i)].size(); ++c) WriteCell(stream, i - first, int(c), sheet.rows[size_t(i)][c], strong, texts);
    }
    const bool frozen = first == 0 && sheet.headings > 0;
    Record(stream, 0x23E, Bytes().Words({0xB6 | (isFirstSheet ? 0x600 : 0) | (frozen ? 0x108 : 0), 0, 0, 0x40, 0, 0, 0, 0, 0}));
    if (frozen) Record(stream, 0x41, Bytes().Words({0, sheet.headings, sheet.headings, 0, 2}));
    Record(stream, 0x0A, {});
    return stream;
}

// Fonts, formats and the list of sheets: what comes before them in the stream.
Bytes BookStream(const QStringList& names, const std::vector<Bytes>& sheets, const Texts& texts)
{
    Bytes book;
    Begin(book, 0x05);
    Record(book, 0x42, Bytes().Words({0x4B0}));
    Record(book, 0x3D, Bytes().Words({0, 0, 0x4000, 0x2400, 0x38, 0, 0, 1, 0x258}));
    const QString font = "Arial";
    for (int i = 0; i < 5; ++i)    // the fifth is number 5: there is no 4
        Record(book, 0x31, Bytes().Words({200, 0, 0x7FFF, i == 4 ? 700 : 400, 0, 0, 0}).Add(quint8(font.size())).Add(quint8(1)).Letters(font));
    const QStringList pictures = {QString(grouped).arg(".00"), QString(grouped).arg(""), "dd/mm/yyyy", "dd/mm/yyyy hh:mm"};
    for (int i = 0; i < pictures.size(); ++i)
        Record(book, 0x41E, Bytes().Words({164 + i, int(pictures[i].size())}).Add(quint8(1)).Letters(pictures[i]));
    for (int i = 0; i < Plain; ++i) Record(book, 0xE0, Bytes().Words({0, 0, 0xFFF5, 0x20, 0, 0, 0, 0, 0, 0x20C0}));
    for (const Format& f : formats) Record(book, 0xE0, Bytes().Words({f.strong ? 5 : 0, f.number, 1, 0x20, 0x0C00, 0, 0, 0, 0, 0x20C0}));
    Record(book, 0x293, Bytes().Words({0x8000, 0xFF00}));

    std::vector<qsizetype> places;
    for (const QString& name : names) {
        places.push_back(book.size() + 4);
        Record(book, 0x85, Bytes().Add(quint32(0)).Words({0}).Add(quint8(name.size())).Add(quint8(1)).Letters(name));
    }
    texts.Write(book);
    Record(book, 0x0A, {});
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
    stream.append(QByteArray((size + sector - 1) / sector * sector - stream.size(), 0));

    const int sectors = int(stream.size() / sector);
    int tables = 0, lists = 0;
    while (tables * inTable < sectors + 1 + tables + lists) {
        ++tables;
        lists = tables > inHeader ? (tables - inHeader + inTable - 2) / (inTable - 1) : 0;
    }
    const int firstTable = sectors + 1, firstList = firstTable + tables;

    Bytes file;
    file += QByteArray::fromHex("d0cf11e0a1b11ae1") + QByteArray(16, 0);
    file.Words({0x3E, 3, 0xFFFE, 9, 6, 0, 0, 0}).Add(quint32(0)).Add(quint32(tables)).Add(quint32(sectors)).Add(quint32(0)).Add(quint32(4096));
    file.Add(end).Add(quint32(0)).Add(lists ? quint32(firstList) : end).Add(quint32(lists));
    for (int i = 0; i < inHeader; ++i) file.Add(i < tables ? quint32(firstTable + i) : none);
    file += stream;

    const auto entry = [&](const QString& name, int kind, quint32 child, quint32 first, quint32 length) {
        Bytes e;
        e.Letters(name).append(QByteArray(64 - e.size(), 0));
        e.Words({int(name.size() + 1) * 2, kind | 0x100}).Add(none).Add(none).Add(child).append(QByteArray(36, 0));
        e.Add(first).Add(length).Add(quint32(0));
        return e;
    };
    file += entry("Root Entry", 5, 1, end, 0) + entry("Workbook", 2, none, 0, size) + entry({}, 0, none, 0, 0) + entry({}, 0, none, 0, 0);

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
    QString free = name.left(31).trimmed();
    for (int i = 2; taken.contains(free, Qt::CaseInsensitive) || free.isEmpty(); ++i) {
        const QString more = " (" + QString::number(i) + ')';
        free = name.left(31 - more.size()) + more;
    }
    return free;
}
}

QVariant XlsValue(const QVariant& value, const QString& format)
{
    const qint64 units = value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().Units() : 1, one = Money(1).Units();
    return format.isEmpty() || format.contains('.') || units % one ? value : QVariant(units / one);
}

QByteArray XlsWorkbook(const std::vector<XlsSheet>& sheets)
{
    Texts texts;
    QStringList names;
    std::vector<Bytes> streams;
    for (const XlsSheet& sheet : sheets) {
        const int count = int(sheet.rows.size());
        for (int first = 0; first == 0 || first < count; first += mostRows) {
            names << SheetName(sheet.name, names);
            streams.push_back(SheetStream(sheet, first, std::min(first + mostRows, count), streams.empty(), texts));
        }
    }
    return Container(BookStream(names, streams, texts));
}
