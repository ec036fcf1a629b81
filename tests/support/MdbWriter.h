/*
 * Builds the file in memory as a list of pages and joins them at the end. Add reserves a page for
 * the table's definition, notes its number in the catalogue and has Define write one data page per
 * row, a map of those pages and then the definition itself. Finish writes the catalogue as a table
 * in the same way, fills page 0 and returns the bytes, so it comes after the last Add.
 */
#pragma once
#include <QByteArray>
#include <QDate>
#include <QStringList>
#include <QVariant>
#include <QtEndian>
#include <bit>

// Writes as much of an .mdb file, by the published description of its fourth format, as its readers need: a catalogue and tables of texts,
// whole numbers, decimals and dates, without indexes. The caller still has to mask the header.
class MdbWriter {
public:
    static constexpr int pageSize = 4096;
    using Rows = std::vector<QVariantList>;

    // The first row gives the types of the columns.
    void Add(const QString& name, const QStringList& columns, const Rows& rows)
    {
        // The number is taken before the rows are written, since they and the catalogue both refer
        // to it. A first table with two rows has its definition on page 3, the rows on 4 and 5 and
        // the map on 6.
        pages << QByteArray();
        catalogue.push_back({int(pages.size() - 1), name, 1, 0, ""});
        Define(int(pages.size() - 1), columns, rows);
    }

    QByteArray Finish(const QString& password = {})
    {
        Define(2, {"Id", "Name", "Type", "Flags", "LvProp"}, catalogue);
        constexpr quint32 created = 45'000;
        QByteArray secret = Letters(password).leftJustified(40, 0);
        // 45000 is C8 AF 00 00 in bytes, so the letter a, 61 00, becomes A9 AF. The 40 bytes hold
        // 20 letters at most.
        for (int i = 0; i < 40; ++i) secret[i] = char(secret[i] ^ Long(created)[i % 4]);
        pages[0] = (QByteArray("\0\1\0\0Standard Jet DB\0\1", 21).leftJustified(0x42, 0) + secret).leftJustified(0x72, 0) + Decimal(created);
        QByteArray file;
        // Padding doesn't cut: a page over 4096 bytes would shift all after it.
        for (const QByteArray& page : pages) file += page.leftJustified(pageSize, 0);
        return file;
    }

private:
    template<class T> static QByteArray Bytes(T number)
    {
        return {reinterpret_cast<const char*>(&(number = qToLittleEndian(number))), sizeof number};
    }
    static QByteArray Word(qsizetype number) { return Bytes(quint16(number)); }
    static QByteArray Long(qsizetype number) { return Bytes(quint32(number)); }
    static QByteArray Decimal(double number) { return Bytes(std::bit_cast<quint64>(number)); }
    static QByteArray Letters(const QString& text) { return {reinterpret_cast<const char*>(text.utf16()), 2 * text.size()}; }

    // Every column has a variable length here, which the format allows.
    static QByteArray RowBytes(const QVariantList& cells)
    {
        QByteArray row = Word(cells.size()), offsets, filled((cells.size() + 7) / 8, 0);
        for (qsizetype i = 0; i < cells.size(); ++i) {
            const QVariant& cell = cells[i];
            // Offsets run backwards, from the end of the data to the first column: {5, "ab"} gives
            // 10, 6, 2. An empty cell keeps its offset but gets no bit.
            offsets.prepend(Word(row.size()));
            if (cell.toString().isEmpty()) continue;
            filled[i / 8] = char(filled[i / 8] | 1 << i % 8);
            row += cell.typeId() == QMetaType::Int      ? Long(cell.toInt())
                   : cell.typeId() == QMetaType::Double ? Decimal(cell.toDouble())
                   : cell.typeId() == QMetaType::QDate  ? Decimal(double(QDate(1899, 12, 30).daysTo(cell.toDate())))
                                                        : Letters(cell.toString());
        }
        return row + Word(row.size()) + offsets + Word(cells.size()) + filled;
    }

    qsizetype AddDataPage(int table, const QByteArray& row)
    {
        pages << ("\1\1" + Word(0) + Long(table) + Long(0) + Word(1) + Word(pageSize - row.size())).leftJustified(pageSize - row.size(), 0) + row;
        return pages.size() - 1;
    }

    void Define(int table, const QStringList& columns, const Rows& rows)
    {
        QByteArray used(1024, 0);
        for (const QVariantList& row : rows) {
            const qsizetype page = AddDataPage(table, RowBytes(row));
            used[page / 8] = char(used[page / 8] | 1 << page % 8);
        }
        // A pointer is the page number with row 0 in the lowest byte: page 6 gives 0x600.
        const QByteArray map = Long(AddDataPage(0, '\0' + Long(0) + used) << 8), count = Word(columns.size());
        QByteArray page = (("\2\1" + QByteArray(14, 0)) + Long(std::ssize(rows))).leftJustified(40, 0) + 'N' + count + count + count + Long(0) +
                          Long(0) + map + map;
        for (qsizetype i = 0; i < columns.size(); ++i) {
            // Cells are written by their own type, so later rows must match the first, which has
            // to exist.
            const int is = rows[0][i].typeId();
            const char type = is == QMetaType::Int ? 4 : is == QMetaType::Double ? 7 : is == QMetaType::QDate ? 8 : 10;
            page += (type + Long(0) + Word(i) + Word(i) + Word(i) + Long(0) + '\2').leftJustified(23, 0) + Word(type == 10 ? 510 : type == 4 ? 4 : 8);
        }
        for (const QString& column : columns) page += Word(2 * column.size()) + Letters(column);
        pages[table] = page;
    }

    QByteArrayList pages = QByteArrayList(3);
    Rows catalogue;
};
