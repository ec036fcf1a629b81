/*
 * Lays out the tables of a rich text, row by row. ColumnEnds fixes the right edges of the columns
 * once; then LayCell runs a RichLayout of its own for each cell and stacks its strips into one.
 * LayTable needs two passes over a row, because alignment, grounds and borders depend on the
 * height of the highest cell. EmitRow cuts the finished row into slices and sends them through
 * Emit, so that a waiting space or page break falls on the first slice.
 */
#include "platform/print/layout/RichLayout.h"
#include <QTextTable>

namespace print {
namespace {

// Columns without a width of their own share what is left.
std::vector<int> ColumnEnds(const QTextTable& table, int left, int width)
{
    const QTextTableFormat format = table.format();
    // Lengths are in dots, so the whole goes in as dots and the result comes back in units. A
    // variable length yields the whole, which gives a table without a width all the room.
    const auto units = [](const QTextLength& length, int whole) { return Dots(length.value(qreal(whole) / unitsPerDot)); };
    const int whole = std::min(width, units(format.width(), width));
    std::vector<int> widths;
    for (int column = 0; column < table.columns(); ++column) {
        // Past the end of the list, value gives a default length, which is variable too.
        const QTextLength length = format.columnWidthConstraints().value(column);
        widths.push_back(length.type() == QTextLength::VariableLength ? 0 : units(length, whole));
    }
    const int open = int(std::ranges::count(widths, 0)), given = std::accumulate(widths.begin(), widths.end(), 0);
    // Zero marks an open column. Each gets at least 40 dots, even if the given widths have used up
    // the room; the scaling below then makes all fit.
    if (open) std::ranges::replace(widths, 0, std::max(Dots(40), (whole - given) / open));
    const qint64 sum = std::accumulate(widths.begin(), widths.end(), 0);
    // Widths become running right edges. With 3000 and 3000 in a whole of 4000, each shrinks to
    // 2000, so from a left of 100 the ends are 2100 and 4100. The product needs 64 bits.
    for (int& end : widths) end = left += sum > whole ? int(qint64(end) * whole / sum) : end;
    return widths;
}

}

Strip RichLayout::LayCell(const QTextTable& table, int row, int column, int left, int width)
{
    const int padding = std::max(Dots(table.format().cellPadding()), 2 * unitsPerDot);
    Strip cell{.height = padding};
    const auto stack = [&](Strip&& strip) {
        // Until something is stacked, the height is just the padding. The first strip passes on
        // its page break and loses its space above; for later strips it is the other way round.
        if (cell.height == padding) cell.start = strip.start;
        if (cell.height > padding) cell.height += strip.space;
        bool begins = true;
        for (Item& item : strip.items) {
            item.box.translate(0, cell.height);
            // The first text of each further strip gets a newline if it has no joint, so that
            // paragraphs of a cell don't run together.
            if (item.kind == Item::Text && std::exchange(begins, false) && item.joint.isNull() && cell.height > padding) item.joint = '\n';
            cell.items.push_back(std::move(item));
        }
        cell.height += strip.height;
    };
    // The inner layout already places its items at their final x, so stacking moves them down
    // only. Its last bottom margin is dropped with it.
    RichLayout(pages, ruler, stack, source, role, base).Lay(table.cellAt(row, column).begin(), left + padding, std::max(width - 2 * padding, 200));
    cell.height += padding;
    return cell;
}

void RichLayout::LayTable(const QTextTable& table, int left, int width)
{
    const std::vector<int> ends = ColumnEnds(table, left, width);
    // Kept as an index, because the cells add sources of their own while the table is laid.
    const int own = int(pages.sources.size());
    pages.sources.push_back({pages.sources[size_t(source)].block, pages.sources[size_t(source)].place, ends});
    const StyleNo ink = ruler.Add({.ground = Qt::black});
    for (int row = 0; row < table.rows(); ++row) {
        struct Laid {
            QTextTableCell cell;
            int left, right;
            Strip content;
        };
        std::vector<Laid> cells;
        Strip strip;
        // Steps over all columns of a wide cell at once, so that it is laid a single time in the
        // row.
        for (int column = 0; column < table.columns(); column += cells.back().cell.columnSpan()) {
            const QTextTableCell cell = table.cellAt(row, column);
            const int from = column ? ends[size_t(column) - 1] : left, to = ends[size_t(cell.column() + cell.columnSpan()) - 1];
            // A cell over several rows turns up in each of them, but its content belongs to the
            // first, whose height must hold it all. The others get an empty strip.
            cells.push_back({cell, from, to, cell.row() == row ? LayCell(table, row, column, from, to - from) : Strip()});
            strip.height = std::max(strip.height, cells.back().content.height);
            turnsPage |= cells.back().content.start == Begin::NewPage;    // A row begins a page if the text of a cell does.
        }
        for (auto& [cell, from, to, content] : cells) {
            const QTextCharFormat format = cell.format();
            const int rest = strip.height - content.height;
            const int down = format.verticalAlignment() == QTextCharFormat::AlignBottom   ? rest
                             : format.verticalAlignment() == QTextCharFormat::AlignMiddle ? rest / 2
                                                                                          : 0;
            if (format.background().style() != Qt::NoBrush)
                strip.items.push_back(FillItem({from, 0, to - from, strip.height}, ruler.Add({.ground = format.background().color()}), own));
            for (Item& item : content.items) {
                item.box.translate(0, down);
                // This also renames the texts of a table inside the cell: they count as part of
                // the outer row and column.
                if (item.kind == Item::Text) std::tie(item.source, item.line, item.column) = std::tuple(own, row, qint16(cell.column()));
                strip.items.push_back(std::move(item));
            }
            const auto rule = [&](QTextFormat::Property side, const QRect& line) {
                if (table.format().border() > 0 || format.doubleProperty(side) > 0) strip.items.push_back(FillItem(line, ink, own));
            };
            rule(QTextFormat::TableCellLeftBorder, {from, 0, hairline, strip.height});
            rule(QTextFormat::TableCellRightBorder, {to, 0, hairline, strip.height});
            if (cell.row() == row) rule(QTextFormat::TableCellTopBorder, {from, 0, to - from, hairline});
            // The last row of a cell: one that starts in row 2 and spans 3 gets its lower line in
            // row 4, as 2 + 3 = 4 + 1. The line lies just below the strip, where the next row has
            // its upper one.
            if (cell.row() + cell.rowSpan() == row + 1) rule(QTextFormat::TableCellBottomBorder, {from, strip.height, to - from, hairline});
        }
        EmitRow(std::move(strip));
    }
}

// A high row is cut between its lines, so that it can go on on the next page.
void RichLayout::EmitRow(Strip&& row)
{
    constexpr int part = 60 * 57;    // 60 mm
    for (int top = 0; top < row.height;) {
        int cut = top + part;
        // Moves the cut below each text or picture that it would cross. A new cut may cross an
        // item of another column, so this repeats until nothing moves: from 3420, a text ending at
        // 3500 gives 3501, and one from 3450 to 3650 then gives 3651.
        for (bool moved = true; std::exchange(moved, false);)
            for (const Item& item : row.items)
                if (item.kind != Item::Fill && item.box.top() < cut && item.box.bottom() >= cut) cut = item.box.bottom() + 1, moved = true;
        // A remainder of up to a quarter part stays with this slice instead of becoming a tiny
        // one.
        const bool isLast = cut + part / 4 >= row.height;
        Strip slice{.height = (isLast ? row.height : cut) - top};
        // The last band is a hairline higher, to take in the lower border. Half the largest int
        // leaves room for the sums inside QRect.
        const QRect band(0, top, std::numeric_limits<int>::max() / 2, slice.height + (isLast ? hairline : 0));
        for (Item item : row.items) {
            // Fills are clipped and go on in the next slice, so the loop works on copies. Texts
            // and pictures go whole to the slice that holds their top.
            if (item.kind == Item::Fill) item.box &= band;
            if (item.box.height() <= 0 || item.box.top() < top || item.box.top() > band.bottom()) continue;
            item.box.translate(0, -top);
            slice.items.push_back(std::move(item));
        }
        top += slice.height;
        Emit(std::move(slice));
    }
}

}
