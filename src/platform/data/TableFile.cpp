/*
 * Reads a tab-separated file into typed rows for one table and writes them to the database. The
 * constructor checks the heading, then each cell, and gathers the faults instead of stopping at
 * the first bad cell. Insert and Update don't look at these errors, so RefuseErrors has to run
 * before them. Rows and line numbers grow together, so a complaint about a row finds its line in
 * the file although blank lines are skipped.
 */
#include "platform/data/TableFile.h"
#include "platform/data/Database.h"
#include "platform/data/NewDatabase.h"
#include "platform/system/Tr.h"

namespace {
QString Unescaped(const QString& cell)
{
    // One pass takes each backslash together with its successor, so two backslashes and an n give
    // a backslash and an n, not a line break. A single one at the very end stays.
    if (!cell.contains('\\')) return cell;
    QString text;
    for (qsizetype i = 0; i < cell.size(); ++i) {
        if (cell[i] != '\\' || i + 1 == cell.size())
            text += cell[i];
        else
            text += cell[++i] == 'n' ? QChar('\n') : cell[i];
    }
    return text;
}

// What is wrong with a text as a value of the column; null if nothing is.
const char* FaultOf(const ColumnInfo& column, const QString& text)
{
    bool isNumber = false;
    const double number = column.type == Type::Text || column.type == Type::Blob ? 0 : text.toDouble(&isNumber);
    // The limit also keeps out infinity and NaN. 1e5 passes only for Type::Number.
    isNumber = isNumber && std::abs(number) < 1e14 && (column.type == Type::Number || !text.contains('e', Qt::CaseInsensitive));
    switch (column.type) {
    // The range is tested first, because converting a larger double to int is undefined. 5.0
    // passes as whole.
    case Type::Int: return isNumber && std::abs(number) <= INT_MAX && number == int(number) ? nullptr : "is no whole number";
    case Type::Bit: return text == "0" || text == "1" ? nullptr : "is neither 0 nor 1";
    case Type::Money:
    case Type::Number: return isNumber ? nullptr : "is no number";
    case Type::Date:
    case Type::DateTime: return Normal(column.type, text).isNull() ? "is no date of the form 2020-04-30" : nullptr;
    // A length of 0 means no limit.
    case Type::Text: return column.length && text.size() > column.length ? "is too long" : nullptr;
    case Type::Blob: return nullptr;
    }
    return nullptr;
}

// The cells of a line. Spreadsheets also write empty ones behind the last column.
QStringList CellsIn(const QString& line, qsizetype columns)
{
    // Missing cells aren't filled up, so the constructor can complain of a wrong count.
    QStringList cells = line.split('\t');
    while (cells.size() > columns && cells.last().trimmed().isEmpty()) cells.removeLast();
    return cells;
}
}

TableFile::TableFile(const TableInfo& of, const QString& name, const QStringList& lines) : table(of), name(name)
{
    std::vector<const ColumnInfo*> infos;
    if (const QString head = lines.value(0); !head.contains('\t') && (head.contains(',') || head.contains(';'))) {
        Complain(-1, {}, "tabs must separate the cells");
        return;
    }
    for (const QString& heading : CellsIn(lines.value(0), 1)) {
        const ColumnInfo* info = table.Find(heading.trimmed());
        if (!info) Complain(-1, heading, table.name + " has no such column");
        if (info && columns.contains(info->name)) Complain(-1, heading, "the column comes twice");
        // An unknown column leaves a null here, which keeps infos in step with columns. The return
        // below, before any row is read, keeps it from being dereferenced.
        infos.push_back(info);
        columns << (info ? info->name : heading);
    }
    if (!errors.isEmpty()) return;
    for (qsizetype line = 1; line < lines.size(); ++line) {
        if (lines[line].trimmed().isEmpty()) continue;
        const QStringList cells = CellsIn(lines[line], columns.size());
        // Line number and row are added before the cells are read, since a complaint looks up the
        // last row's line. A row with a wrong count stays, filled with nulls.
        lineNumbers.push_back(line + 1);
        QVariantList& row = rows.emplace_back(columns.size());
        if (cells.size() != columns.size())
            Complain(std::ssize(rows) - 1, {}, QString("there are %1 cells for %2 columns").arg(cells.size()).arg(columns.size()));
        else
            for (qsizetype i = 0; i < cells.size(); ++i) row[i] = Cell(*infos[size_t(i)], cells[i]);
    }
}

QVariant TableFile::Cell(const ColumnInfo& column, const QString& cell)
{
    // Blanks at the ends belong to a text; around other values they are dropped.
    const QString text = column.type == Type::Text || column.type == Type::Blob ? Unescaped(cell) : cell.trimmed();
    if (text.isEmpty()) {
        if (column.required && column.start.isNull()) Complain(std::ssize(rows) - 1, column.name, "the value is missing");
        return column.start;
    }
    if (const char* fault = FaultOf(column, text)) Complain(std::ssize(rows) - 1, column.name, '"' + text.left(40) + "\" " + fault);
    return Normal(column.type, column.type == Type::Blob ? DocumentFromText(text) : text);
}

void TableFile::Complain(qsizetype row, const QString& column, const QString& what)
{
    errors << name + ", line " + QString::number(row < 0 ? 1 : lineNumbers[size_t(row)]) + (column.isEmpty() ? "" : ", " + column.left(40)) + ": " +
                  what;
}

void TableFile::RefuseErrors() const
{
    if (!errors.isEmpty()) throw DatabaseError{FirstErrors(errors)};
}

qsizetype TableFile::IndexOf(const QString& column) const { return columns.indexOf(column); }

QString TableFile::Joined(const QVariantList& row, const QStringList& of) const
{
    QString text;
    // The tab after each cell tells "ab", "c" from "a", "bc". Case doesn't count, and a column
    // that the file lacks reads as null.
    for (const QString& column : of) text += Normal(Type::Text, row.value(IndexOf(column))).toString().toLower() + '\t';
    return text;
}

QString TableFile::CountedKey() const
{
    const auto keys = table.Keys();
    return keys.size() == 1 && keys[0]->type == Type::Int ? keys[0]->name : QString();
}

void TableFile::Renumber(int first)
{
    // Only for a table that has a counted key. If the file lacks that column, it is added at the
    // end and the rows grow to match. From 501 on they get 501, 502 and so on.
    if (IndexOf(CountedKey()) < 0) columns << CountedKey();
    const qsizetype key = IndexOf(CountedKey());
    for (QVariantList& row : rows) {
        row.resize(columns.size());
        row[key] = first++;
    }
}

void TableFile::Insert(Database& db) const { db.Insert(table.name, columns, rows); }

void TableFile::Update(Database& db) const
{
    QStringList changed, keys;
    for (const QString& column : columns) (table.Find(column)->key ? keys : changed) << Schema::Sql(column) + " = :" + column;
    // With part of the key missing, the where clause could hit more rows than the one meant.
    if (keys.size() != std::ssize(table.Keys())) throw DatabaseError{name + " lacks the key of " + table.name};
    if (changed.isEmpty()) return;
    for (const QVariantList& row : rows) {
        Values values;
        for (qsizetype i = 0; i < columns.size(); ++i) values.emplace_back(columns[i], row[i]);
        // A key that isn't stored matches no row, and nothing is added for it.
        db.Run("update " + table.name + " set " + changed.join(", ") + " where " + keys.join(" and "), values);
    }
}

QString FirstErrors(const QStringList& errors)
{
    // 11 errors give 8 lines and then "... (11)", which is the total and not the rest.
    constexpr int shown = 8;
    QStringList first;
    for (const QString& error : errors.mid(0, shown)) first << Tr(error);
    return first.join('\n') + (errors.size() > shown ? QString("\n... (%1)").arg(errors.size()) : QString());
}
