#include "platform/print/Reader.h"

namespace print {
namespace {

// A line that was broken to fit goes on in the next; others end where they end.
void Append(QString& text, const QString& line, const QString& whole)
{
    const bool goesOn = whole.isEmpty() || whole.contains(text.section('\n', -1) + ' ' + line);
    if (!text.isEmpty()) text += goesOn ? ' ' : '\n';
    text += line;
}

// What all texts of one row of a table have in common.
struct RowMark {
    int source, line, top;
    explicit RowMark(const Item& item)
        : source(item.source), line(item.role == Role::Heading ? -2 : item.line), top(item.role == Role::Total ? item.box.top() : 0)
    {
    }
    bool operator==(const RowMark&) const = default;
};

void AddCell(Passage& row, const Item& cell)
{
    // A common heading belongs to each of its columns.
    if (cell.role == Role::Heading && cell.align == Qt::AlignHCenter) {
        for (Passage::Part& part : row.parts)
            if (part.like && part.like->box.left() >= cell.box.left() && part.like->box.right() <= cell.box.right())
                part.text = cell.text + ' ' + part.text;
        return;
    }
    Passage::Part& part = row.parts[size_t(cell.column)];
    Append(part.text, cell.text, {});
    if (!part.like) part.like = &cell;
}

}

std::vector<Passage> Read(const Pages& pages, int number)
{
    std::vector<Passage> all;
    std::optional<RowMark> row;
    const Item* last = nullptr;    // the text before
    int bottom = 0;                // of the passage
    for (const Item& item : pages.pages[size_t(number)].items) {
        if (item.kind == Item::Fill) continue;
        const bool isCell = item.kind == Item::Text && item.column >= 0, isText = item.kind == Item::Text && !isCell;
        if (isCell) {
            if (row != RowMark(item)) {
                row.emplace(item);
                all.push_back({Passage::Row, std::vector<Passage::Part>(pages.sources[size_t(item.source)].columns.size()), item.source});
            }
            AddCell(all.back(), item);
        } else if (isText && last && last->source == item.source && last->role == item.role && last->box.left() == item.box.left()) {
            Append(all.back().parts.back().text, item.text, pages.BlockOf(item).text);
        } else if (isText && last && item.box.top() < bottom) {
            all.back().parts.push_back({item.text, &item});
        } else {
            constexpr int most = 400;    // running text has no foot of the page
            all.push_back({isText ? Passage::Text : Passage::Picture,
                           {{item.text, &item}},
                           item.source,
                           all.empty() ? 0 : std::clamp(item.box.top() - bottom, 0, most)});
            bottom = 0;
        }
        if (!isCell) row.reset();
        last = isText ? &item : nullptr;
        bottom = std::max(bottom, item.box.bottom());
    }
    return all;
}

}
