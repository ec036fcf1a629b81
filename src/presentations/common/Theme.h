#pragma once
#include "platform/print/Table.h"
#include "platform/system/Tr.h"

// How presentations look: their colours, their pages and their sections. All captions given here are translated.
namespace presentations {

struct Theme {
    QColor title, titleInk;    // The band behind a section's title, and the letters on it.
    QColor heading;            // The ground of column headings and totals.
    QColor accent;             // A dark shade, for titles and lines that have no ground.
};
// "N1" to "N7" are the styles that the user chooses from, "NE" is that of employer-employee schemes and "KM" that of a key
// person's policy. Any other code gives that of "N4".
const Theme& ThemeOf(const QString& style);

// The user's choices that spare ink. They are kept in his settings.
struct Ink {
    bool filledTitles = true, greyData = false, showsImages = true;
    int dataSizeChange = 0;    // In points.
};
print::Scheme SchemeOf(const Theme& theme, const Ink& ink);
print::Scheme SchemeOf(const Theme& theme, double dataSize = 8);    // In full colour, whatever he has chosen elsewhere.

// A4 pages with the agent's captions and, if wanted, page numbers at the foot. The caller adds cover and headers.
print::Report PresentationReport(const QString& name, print::Blocks body, const print::Scheme& scheme, bool pageNumbers = true);

// A title above its blocks. It stays on one page if it fits on one.
print::Block Section(const QString& title, print::Blocks blocks);
print::Block Intro(const QString& text);         // The sentence that explains a table; it is not translated.
print::Block Notes(const QStringList& notes);    // Small print, one note to a line.
print::Block Prose(const QByteArray& stored);    // A stored text, plain or rich.
print::Block Beside(print::Block left, print::Block right, double width = 184.6);
// A table of "Description" and "Amount". A caption that is not translated yet may be passed through Tr as well.
print::Block Figures(const std::vector<std::pair<QString, print::Cell>>& figures);
QString Rate(Money percent);                                  // "9.50"
print::Cell Percentage(const std::optional<Money>& yield);    // "6.21 %"

inline constexpr auto rupees = "#,0;-#,0;";    // Whole rupees; 0 is left out, so that the amounts stand out.
template<class Row> print::Column<Row> Rupees(const QString& caption, std::function<print::Cell(const Row&)> value, bool total = false)
{
    return {caption, std::move(value), rupees, total ? print::Add::EachRow : print::Add::No};
}
inline constexpr bool Summed = true;

QString TrCaption(const QString& caption);    // Both halves of "Risk Cover|Normal".

// It ends in a "Total" if a column is added up and there are several rows.
template<class Row>
print::Block Table(const std::vector<Row>& rows, std::vector<print::Column<Row>> columns, const std::vector<print::Group<Row>>& groups = {})
{
    bool adds = false;
    for (print::Column<Row>& column : columns) {
        column.caption = TrCaption(column.caption);
        adds |= column.sum != print::Add::No;
    }
    return print::MakeTable<Row>(rows, columns, groups, adds && rows.size() > 1 ? Tr("Total") : QString());
}

// The same without the columns in which nothing would stand.
template<class Row> print::Block FilledTable(const std::vector<Row>& rows, const std::vector<print::Column<Row>>& columns)
{
    return Table(rows, print::Filled(rows, columns));
}

}
