#pragma once
#include "platform/print/Report.h"
#include <span>

// Tables: rows are plain structs that a query and the calculations have filled; columns and groups are declared over them.
//
//     MakeTable<DueRow>(rows, {{"Policy No", &DueRow::policyNo}, {"Due Amount", &DueRow::amount, "#,0", Add::EachRow}},
//                       {{.key = &DueRow::family, .name = &DueRow::familyName, .total = "Family Total"}}, "Grand Total")
namespace print {

// How a column is added up. OncePerKey is for an amount of a policy that prints on several rows: it counts once, with its value in the last.
enum class Add : quint8 { No, EachRow, OncePerKey };
// When a group gets its line of totals. SeveralSoFar: once it and those before it in the same outer group have several rows.
enum class Foot : quint8 { Never, Always, SeveralRows, SeveralSoFar, SeveralGroups };

template<class Row> struct Column {
    QString caption;    // "G.S.T.|Prem." stands below the common heading "G.S.T.".
    std::function<Cell(const Row&)> value;
    QString format{};    // For numbers as FormatAmount takes it ("#,0;-#,0;" leaves 0 out), for dates such as "MMM dd".
    Add sum = Add::No;
    bool hideRepeats = false;                  // A repeated value prints once, and again on a new page.
    std::function<Cell(const Row&)> adds{};    // Gives what the total adds up, if that is not the printed value.
    QString unit{};                            // A text after its totals, such as "p.a.".

    // Copies of a shared column with another caption, with another format, without repeats, and with a total.
    Column As(const QString& other) const { return {other, value, format, sum, hideRepeats, adds, unit}; }
    Column In(const QString& other) const { return {caption, value, other, sum, hideRepeats, adds, unit}; }
    Column Once() const { return {caption, value, format, sum, true, adds, unit}; }
    Column Summed(Add how = Add::EachRow) const { return {caption, value, format, how, hideRepeats, adds, unit}; }
    // A column of a row type also serves the types derived from it.
    template<std::derived_from<Row> Line> operator Column<Line>() const { return {caption, value, format, sum, hideRepeats, adds, unit}; }
};

template<class Row> struct Group {
    std::function<QVariant(const Row&)> key;      // The group ends when its key changes, whatever name is printed.
    QString caption{};                            // The heading of the column that holds its names in Excel.
    std::function<QString(const Row&)> name{};    // The text of its headline.
    QString total{};                              // The text before its sums. {name} stands for its name.
    Foot foot = Foot::SeveralRows;
    Begin start = Begin::Flow;    // Where the second group and all later ones begin.
    bool keep = false;
    bool rule = false;       // A line is drawn between two groups.
    bool headline = true;    // False if the page names the group elsewhere, so that only Excel needs its name.
    double room = 0;         // The group begins on the next page unless so many mm are left.
    std::function<Blocks(std::span<const Row>)> header{}, footer{};

    // A group of a row type also serves the types derived from it.
    template<std::derived_from<Row> Line> operator Group<Line>() const
    {
        const auto overLines = [](const auto& make) -> std::function<Blocks(std::span<const Line>)> {
            if (!make) return {};
            return [make](std::span<const Line> lines) { return make(std::vector<Row>(lines.begin(), lines.end())); };
        };
        return {key, caption, name, total, foot, start, keep, rule, headline, room, overLines(header), overLines(footer)};
    }
};

// The content of a table: typed cells, and groups of rows with their totals. Tests of figures read it, and the Excel writer writes it.
struct Sheet {
    struct Column {
        QString caption, format;
        Add sum;
        bool hideRepeats;
        QString unit{};
    };
    struct Level {
        QString caption, total;
        Foot foot;
        Begin start;
        bool keep, rule, headline;
        double room;
    };
    struct Group {
        int level, first, last;    // These two are rows.
        bool hasFoot;
        QString name{};
        QVariantList totals{};    // One for each column; null where nothing is added up.
        Blocks header{}, footer{};
    };
    std::vector<Column> columns;
    std::vector<Level> levels;
    std::vector<std::vector<Cell>> rows;
    std::vector<Group> groups;    // In the order of their first rows, the outer ones first.
    QString grandTotal;
    QVariantList totals;    // The totals of all rows.
};

// The caption of a column, and the common heading above that caption.
QString CaptionOf(const Sheet& sheet, int column);
QString CommonOf(const Sheet& sheet, int column);
// A value as it is printed.
QString ShownText(const QVariant& value, const QString& format);

// Complete finds the groups and totals of a sheet. It reads the rows through these functions, so that it need not be a template.
struct SheetKeys {
    std::function<QVariant(int level, int row)> group;
    std::function<QVariant(int row)> once;    // The key for Add::OncePerKey.
    std::function<QVariant(int row, int column)> addend;
};
void Complete(Sheet& sheet, const SheetKeys& keys);

// The columns in which something stands: on paper an empty one only takes the room that names need.
template<class Row> std::vector<Column<Row>> Filled(const std::vector<Row>& rows, std::vector<Column<Row>> columns)
{
    std::erase_if(columns, [&](const Column<Row>& column) {
        return std::ranges::all_of(rows, [&](const Row& row) { return ShownText(column.value(row).value, column.format).isEmpty(); });
    });
    return columns;
}

template<class Row> Block MakeTable(const std::vector<Row>& rows, const std::vector<Column<Row>>& columns, const std::vector<Group<Row>>& groups = {},
                                    const QString& grandTotal = {}, const std::function<QVariant(const Row&)>& key = {})
{
    auto sheet = std::make_shared<Sheet>();
    sheet->grandTotal = grandTotal;
    for (const Column<Row>& c : columns) sheet->columns.push_back({c.caption, c.format, c.sum, c.hideRepeats, c.unit});
    for (const Group<Row>& g : groups) sheet->levels.push_back({g.caption, g.total, g.foot, g.start, g.keep, g.rule, g.headline, g.room});
    sheet->rows.reserve(rows.size());
    for (const Row& row : rows) {
        std::vector<Cell>& cells = sheet->rows.emplace_back();
        cells.reserve(columns.size());
        for (const Column<Row>& c : columns) cells.push_back(c.value(row));
    }
    Complete(*sheet, {[&](int level, int row) { return groups[size_t(level)].key(rows[size_t(row)]); },
                      [&](int row) { return key ? key(rows[size_t(row)]) : QVariant(row); },
                      [&](int row, int column) {
                          const auto& adds = columns[size_t(column)].adds;
                          return adds ? adds(rows[size_t(row)]).value : sheet->rows[size_t(row)][size_t(column)].value;
                      }});
    for (Sheet::Group& group : sheet->groups) {
        const Group<Row>& declared = groups[size_t(group.level)];
        const std::span<const Row> within(&rows[size_t(group.first)], size_t(group.last - group.first + 1));
        if (declared.name) group.name = declared.name(within.front());
        if (declared.header) group.header = declared.header(within);
        if (declared.footer) group.footer = declared.footer(within);
    }
    return {.table = std::move(sheet), .space = 3};
}

// Makes one block, such as a letter or a certificate, of each run of rows with the same key.
template<class Row, class Key, class Make> Blocks OnePer(const std::vector<Row>& rows, const Key& key, const Make& make)
{
    Blocks blocks;
    for (auto first = rows.begin(), end = first; first != rows.end(); first = end) {
        end = std::find_if(first, rows.end(), [&](const Row& row) { return std::invoke(key, row) != std::invoke(key, *first); });
        blocks.push_back(make(std::vector<Row>(first, end)));
    }
    return blocks;
}

}
