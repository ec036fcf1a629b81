/*
 * Writes a grid's list to an .xls, .html or .xml file, or turns it into a report for the preview.
 * Export picks a writer by the file's ending and hands it the lines, the columns that have texts,
 * the title and the words that tell which part it is. The Excel and web page writers walk through
 * groups with EachLine, while Xml takes the plain rows. PrintGrid describes its columns and groups
 * to MakeTable and then puts the list's own totals into the result.
 */
#include "platform/forms/grid/Export.h"
#include "platform/entity/Screens.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/grid/Grid.h"
#include "platform/print/Table.h"
#include "platform/print/writers/Xls.h"
#include "platform/system/Files.h"
#include "platform/system/Tr.h"
#include <QFileInfo>
#include <QXmlStreamWriter>

using namespace entity;

namespace {
// The columns with texts, in their order.
std::vector<int> Written(const Grid& grid)
{
    // These are indexes into Lines::Columns(), not places on the screen, so they can be passed on
    // to Lines as they are.
    std::vector<int> columns = grid.Columns().Shown();
    std::erase_if(columns, [&](int c) {
        const Field& field = grid.Shown().Columns()[size_t(c)];
        return field.Is(Ticks) || field.Is(Picture);
    });
    return columns;
}

// Amounts and dates keep their type; what stands for something else (keys, codes, ticks, an amount that is not known) is written as it reads.
QVariant Typed(const Lines& lines, int row, int column)
{
    const QVariant& value = lines.Value(row, column);
    const bool isText = value.typeId() == QMetaType::Bool || value.typeId() == QMetaType::QString || lines.NamesRecord(column) ||
                        !lines.Columns()[size_t(column)].codes.empty();
    if (isText) return lines.Text(row, column);
    // A null is written as its text where it has one, say "n/a", and otherwise stays null.
    const QString unknown = value.isNull() ? lines.Text(row, column) : QString();
    return unknown.isEmpty() ? value : unknown;
}

// What a file has from top to bottom: the heads of groups, rows of the set, and the footers of groups by their lines. A group that is closed on
// the screen is open there, since the totals count its rows.
void EachLine(const Lines& lines, const std::function<void(Lines::Kind, int)>& write)
{
    for (int line = 0; line < lines.Count(); ++line) {
        const Lines::Line& shown = lines.At(line);
        // The number passed on depends on the kind: for a record it is the row's index in the set,
        // for heads and feet the line, which HeadText, FootText and FootValue expect.
        write(shown.kind, shown.kind == Lines::Record ? shown.index : line);
        if (lines.IsOpen(line)) continue;
        // A closed group of 12 rows gives its head, these 12 rows, and then a foot if groups are
        // counted or summed. The foot gets the number of the head's line.
        for (const int row : lines.RowsBelow(line)) write(Lines::Record, row);
        if (lines.Has(GroupCount) || lines.Has(GroupSum)) write(Lines::Foot, line);
    }
}

// Whoever reads the paper or the file doesn't see what was searched for.
QString PartOf(const Lines& lines, const QString& part)
{
    // With the part "Open" and a search for "bolt" this gives "Open   ·   Search : bolt". An empty
    // part is removed before joining, or the result would begin with a separator.
    QStringList parts{part};
    const Lines::Choice& chosen = lines.Chosen();
    if (!chosen.search.isEmpty()) parts << Tr("Search") + " : " + chosen.search;
    for (size_t c = 0; c < chosen.filters.size(); ++c)
        if (!chosen.filters[c].isEmpty()) parts << lines.Caption(int(c)) + " : " + chosen.filters[c];
    parts.removeAll(QString());
    return parts.join("   ·   ");
}

QByteArray Excel(const Lines& lines, const std::vector<int>& columns, const QString& title, const QString& part)
{
    XlsSheet sheet{title};
    if (!part.isEmpty()) sheet.notes << part;
    // Captions, rows, feet and totals all go through this one loop over the columns, which keeps
    // their cells below each other.
    const auto add = [&](const std::function<QVariant(int)>& cell) {
        QVariantList row;
        for (int c : columns) row << XlsValue(cell(c), lines.Columns()[size_t(c)].format);
        sheet.rows.push_back(row);
    };
    add([&](int c) { return lines.Caption(c); });
    EachLine(lines, [&](Lines::Kind kind, int at) {
        // A head is a row of one cell, not one for each column.
        if (kind == Lines::Head)
            sheet.rows.push_back({lines.HeadText(at)});
        else
            add([&](int c) { return kind == Lines::Foot ? lines.FootValue(at, c) : Typed(lines, at, c); });
    });
    sheet.totals = lines.Has(Count) || lines.Has(Sum);
    if (sheet.totals) add([&](int c) { return lines.TotalValue(c); });
    return XlsWorkbook({sheet});
}

// Title, part, captions, heads and cells each pass through toHtmlEscaped before they join the
// page, so a text such as "A < B & C" can't break the markup. Text added here later needs the
// same.
QByteArray WebPage(const Lines& lines, const std::vector<int>& columns, const QString& title, const QString& part)
{
    QString page = "<!DOCTYPE html>\n<html><head><meta charset=\"utf-8\"><title>" + title.toHtmlEscaped() +
                   "</title>\n<style>\n"
                   "body { font: 13px 'Open Sans', 'Noto Sans', sans-serif; color: #241c14; margin: 16px }\n"
                   "h1 { font-size: 18px; font-weight: 600 }\n"
                   "table { border-collapse: collapse }\n"
                   "td, th { padding: 4px 7px; text-align: left; white-space: nowrap; border-bottom: 1px solid #e4d9c6 }\n"
                   "th, .head td { background: #f7f3e9 }\n"
                   "th, .head td, .foot td { font-weight: 600 }\n"
                   ".r { text-align: right }\n"
                   "</style></head>\n<body><h1>" +
                   title.toHtmlEscaped() + "</h1>\n" + (part.isEmpty() ? part : "<p>" + part.toHtmlEscaped() + "</p>\n") + "<table>\n<thead>";
    const auto add = [&](const QString& kind, const QString& tag, const std::function<QString(int)>& cell) {
        page += kind.isEmpty() ? "<tr>" : "<tr class=\"" + kind + "\">";
        for (int c : columns) page += '<' + tag + (lines.IsRight(c) ? " class=\"r\">" : ">") + cell(c).toHtmlEscaped() + "</" + tag + '>';
        page += "</tr>\n";
    };
    add({}, "th", [&](int c) { return lines.Caption(c); });
    page += "</thead>\n";
    EachLine(lines, [&](Lines::Kind kind, int at) {
        if (kind == Lines::Head)
            page += QString("<tr class=\"head\"><td colspan=\"%1\">%2</td></tr>\n").arg(columns.size()).arg(lines.HeadText(at).toHtmlEscaped());
        else if (kind == Lines::Foot)
            add("foot", "td", [&](int c) { return lines.FootText(at, c); });
        else
            add({}, "td", [&](int c) { return lines.Text(at, c); });
    });
    if (lines.Has(Count) || lines.Has(Sum)) add("foot", "td", [&](int c) { return lines.Total(c); });
    return (page + "</table></body></html>\n").toUtf8();
}

// The last parameter goes unused but has to stay: Export chooses its writer with one conditional
// expression, so the three functions must have the same signature.
QByteArray Xml(const Lines& lines, const std::vector<int>& columns, const QString& title, const QString&)
{
    QByteArray content;
    QXmlStreamWriter xml(&content);
    xml.setAutoFormatting(true);
    xml.writeStartDocument();
    xml.writeStartElement("List");
    xml.writeAttribute("name", title);
    for (int row : lines.Rows()) {
        xml.writeStartElement("Row");
        // An empty text gives no element, so rows may differ in what they hold, and a reader has
        // to go by the element's name, which is the field's column.
        for (int c : columns)
            if (const QString text = lines.Text(row, c); !text.isEmpty()) xml.writeTextElement(lines.Columns()[size_t(c)].column, text);
        xml.writeEndElement();
    }
    xml.writeEndDocument();
    return content;
}
}

void Export(const Grid& grid, const QString& title, const QString& file, const QString& part)
{
    const std::vector<int> columns = Written(grid);
    // Only what follows the last dot counts, in either case: "Stock.2.Htm" gives "HTM" and so a
    // web page.
    const QString ending = QFileInfo(file).suffix().toUpper();
    const auto write = ending == "XLS" ? Excel : ending == "HTML" || ending == "HTM" ? WebPage : ending == "XML" ? Xml : nullptr;
    if (!write) throw DatabaseError{"A list can be exported to .xls, .xml and .html"};
    // The content is complete in memory before ReplaceFile is called, so an unknown ending or an
    // error in a writer leaves an existing file as it was.
    ReplaceFile(file, write(grid.Shown(), columns, title, PartOf(grid.Shown(), part)));
}

void AskAndExport(Grid& grid, const QString& title, const QString& name, const QString& part)
{
    // The ending of the chosen name settles the format, so the proposed .xls gives Excel unless
    // the user changes it.
    const QString file =
        AskForFile(&grid, MakeSafeFileName(name) + ".xls", "Microsoft Office Excel Workbook (*.xls);;xml Data (*.xml);;Web Page (*.html *.htm)");
    if (!file.isEmpty()) Export(grid, title, file, part);
}

void PrintGrid(const Grid& grid, const QString& title, Screens& screens, const QString& part)
{
    const Lines& lines = grid.Shown();
    std::vector<int> written = Written(grid);
    // On paper a column without any value only takes the room that names need.
    std::erase_if(written, [&](int c) {
        // Without rows all_of is true for every column, so an empty list would lose them all;
        // hence the check before it.
        return !lines.Rows().empty() && std::ranges::all_of(lines.Rows(), [&](int row) { return lines.Text(row, c).isEmpty(); });
    });
    std::vector<print::Column<int>> columns;
    for (const int c : written) {
        const Field& field = lines.Columns()[size_t(c)];
        print::Column<int> column{.caption = field.caption, .format = field.format};
        if (field.Is(GroupCount) || field.Is(GroupSum)) column.sum = print::Add::EachRow;
        // A counted column adds 1 for each row whatever its cell holds, so its sum over a group is
        // the number of rows.
        if (field.Is(GroupCount)) column.adds = [](int) { return 1; };
        // The function keeps references to lines and to the field inside it, so it may only be
        // called while the grid's lines live.
        column.value = [&lines, &field, c](int row) {
            return print::Cell(Typed(lines, row, c), field.colour ? field.colour->of(lines.Set()->At(row)) : QColor());
        };
        columns.push_back(column);
    }
    std::vector<print::Group<int>> groups;
    // The groups keep the order in which they were chosen. Only the first one gets the rule, since
    // `groups` is still empty when it is built.
    for (const Lines::Order& by : lines.Chosen().groups) {
        const auto text = [&lines, c = by.column](int row) { return lines.GroupText(row, c); };
        // The key is folded but the name is not: "Berlin" and "BERLIN" have one key and so belong
        // to one group.
        groups.push_back({.key = [text](int row) { return text(row).toCaseFolded(); },
                          .caption = lines.Caption(by.column),
                          .name = [&lines, text, c = by.column](int row) { return lines.Caption(c) + " : " + text(row); },
                          .total = Tr("Total"),
                          .foot = lines.Has(GroupSum) || lines.Has(GroupCount) ? print::Foot::Always : print::Foot::Never,
                          .rule = groups.empty()});
    }
    print::Block table = print::MakeTable<int>(lines.Rows(), columns, groups, lines.Has(Count) || lines.Has(Sum) ? Tr("Grand Total") : QString());
    // The totals go into a copy of the sheet, which takes the place of the first one in `table`
    // below.
    auto sheet = std::make_shared<print::Sheet>(*table.table);
    sheet->totals.clear();    // those of all rows are other ones than a group's
    // One total for each written column in the same order, so totals[0] belongs to written[0].
    for (const int c : written) sheet->totals << lines.TotalValue(c);
    if (!written.empty() && lines.Columns()[size_t(written[0])].Is(Count)) {    // else it would stand on a line of its own, below its words
        // With 57 rows the words become "Grand Total : 57"; the cell is then emptied so that the
        // number doesn't appear twice.
        sheet->grandTotal += " : " + sheet->totals[0].toString();
        sheet->totals[0] = {};
    }
    table.table = sheet;
    print::Report report{.name = title,
                         .page = print::A4(QPageLayout::Landscape),
                         .footer = {{.text = Tr("Page %1 of %2").arg("{page}", "{pages}"), .role = print::Role::Footer, .align = Qt::AlignRight}},
                         .body = {{.text = title, .role = print::Role::Title}}};
    // This comes before the table is added, so that the note stands between the title and the
    // table.
    if (const QString told = PartOf(lines, part); !told.isEmpty()) report.body.push_back({.text = told, .role = print::Role::Note});
    report.body.push_back(table);
    // The report is captured by value, because the preview may ask for it after this function has
    // returned.
    screens.Preview({.name = "List", .caption = title, .report = [report](Row) { return report; }});
}
