#include "platform/print/Reader.h"
#include <set>
#include <span>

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
    bool isUnder;
    explicit RowMark(const Item& item)
        : source(item.source), line(item.role == Role::Heading ? -2 : item.line), top(item.role == Role::Total ? item.box.top() : 0),
          isUnder(item.role == Role::Note)
    {
    }
    bool operator==(const RowMark&) const = default;
};

class Reader {
public:
    explicit Reader(const Pages& pages) : pages(pages), paint(pages.report->page.paintRectPoints()) {}

    void Take(const Item& item)
    {
        if (item.kind == Item::Paper) return;
        if (item.kind == Item::Fill) return TakeRule(item);
        if (pages.BlockOf(item).rich) return TakeRich(item);
        const bool isCell = item.kind == Item::Text && item.column >= 0, isText = item.kind == Item::Text && !isCell;
        if (isCell) {
            FindRow(item);
            TakeCell(item);
        } else if (isText && last && last->source == item.source && last->role == item.role && last->box.left() == item.box.left()) {
            Append(all.back().parts.back().text, item.text, pages.BlockOf(item).text);
        } else {
            if (!isText || !last || item.box.top() >= bottom || item.box.bottom() + farAbove < top) Begin(item);
            all.back().parts.push_back({item.text, &item, item.align});
            if (!isText) all.back().picture = SizeOfPicture(item.box.size());
        }
        if (!isCell) rows.clear();
        last = isText ? &item : nullptr;
        bottom = std::max(bottom, item.box.bottom());
    }
    // Blocks that stand beside each other in columns of the page are the cells of a row, whichever way the columns were filled.
    void TakeEntries(std::span<const Item> items)
    {
        const auto isText = [](const Item& item) { return item.kind == Item::Fill || (item.kind == Item::Text && item.line < 0); };
        if (!std::ranges::all_of(items, isText)) return TakeLines(items);
        std::map<int, std::vector<Texts>> columns;    // By their left edges.
        Texts* entry = nullptr;
        for (const Item& item : items) {
            if (item.kind == Item::Fill) continue;
            if (!entry || EntryOf(*entry->front()) != EntryOf(item)) entry = &columns[item.box.left()].emplace_back();
            entry->push_back(&item);
        }
        const auto longest = std::ranges::max_element(columns, {}, [](const auto& column) { return column.second.size(); });
        const auto heightOf = [&](size_t row) {    // 0: the entries of the columns end at different heights.
            std::set<int> heights;
            for (const auto& [left, entries] : columns)
                if (row + 1 < entries.size()) heights.insert(entries[row + 1].front()->box.top() - entries[row].front()->box.top());
            return heights.size() == 1 ? *heights.begin() : 0;
        };
        for (size_t row = 0; longest != columns.end() && row < longest->second.size(); ++row) {
            bool begins = true;
            for (const auto& [left, entries] : columns) {
                if (row >= entries.size()) continue;
                if (std::exchange(begins, false)) {
                    const bool follows = row && all.back().height;
                    Begin(*entries[row].front());
                    if (follows) all.back().space = 0;
                    all.back().height = heightOf(row);
                }
                all.back().parts.push_back(CellOf(entries[row]));
                bottom = std::max(bottom, entries[row].back()->box.bottom());
            }
        }
        rows.clear();
        last = nullptr;
    }
    // Lists beside each other have their lines at the same heights.
    void TakeLines(std::span<const Item> items)
    {
        Texts lines;
        for (const Item& item : items) lines.push_back(&item);
        std::ranges::stable_sort(lines, {}, [](const Item* item) { return std::pair(item->box.top(), item->box.left()); });
        for (const Item* item : lines) Take(*item);
    }
    std::vector<Passage> All()
    {
        for (Passage& passage : all) passage.table < 0 ? Share(passage) : Span(passage);
        // Headlines and notes of groups stay within their table, so that its columns go on below them.
        auto above = all.end();
        for (auto passage = all.begin(); passage != all.end(); ++passage) {
            if (passage->table < 0) continue;
            for (auto between = above; above != all.end() && above->table == passage->table && ++between != passage;) {
                if (between->parts.size() > 1 || between->IsPicture()) continue;
                between->table = passage->table;
                between->parts[0].span = int(pages.sources[size_t(passage->table)].columns.size());
            }
            above = passage;
        }
        return std::move(all);
    }

private:
    using Texts = std::vector<const Item*>;

    // That of a cover reaches from edge to edge, and has its texts above it here: both fit on the page if it gets smaller.
    QSize SizeOfPicture(QSize onPaper) const
    {
        const QSizeF room = QSizeF(paint.size()) * unitsPerPoint;
        if (onPaper.width() <= room.width()) return onPaper;
        return onPaper * std::min(0.75 * room.width() / onPaper.width(), 0.45 * room.height() / onPaper.height());
    }
    int EntryOf(const Item& item) const { return pages.sources[size_t(item.source)].entry; }
    Passage::Part CellOf(const Texts& texts) const
    {
        Passage::Part cell{.like = texts.front(), .align = texts.front()->align};
        const Item* before = nullptr;
        for (const Item* text : texts) {
            if (before && before->source == text->source)
                Append(cell.runs.back().first, text->text, pages.BlockOf(*text).text);
            else
                cell.runs.emplace_back((before ? "\n" : "") + text->text, text->style);
            before = text;
        }
        for (const auto& [text, style] : cell.runs) cell.text += text;
        return cell;
    }
    void Begin(const Item& item)
    {
        constexpr int most = 800;    // room to sign in; running text has no foot of the page
        all.push_back({.parts = {}, .space = all.empty() ? 0 : std::clamp(item.box.top() - bottom, 0, most), .rule = std::exchange(rule, {})});
        top = item.box.top();
        bottom = 0;
    }
    // Another list may stand beside this one. Its row goes on in the same passage.
    void FindRow(const Item& cell)
    {
        const auto known = std::ranges::find(rows, RowMark(cell), &std::pair<RowMark, size_t>::first);
        const auto isBeside = [&] {
            return !rows.empty() && cell.box.top() < bottom && cell.box.left() >= all.back().parts.back().end &&
                   std::ranges::none_of(rows, [&](const auto& row) { return row.first.source == cell.source; });
        };
        if (known != rows.end()) {
            firstPart = known->second;
        } else if (isBeside()) {
            std::vector<Passage::Part>& parts = all.back().parts;
            parts.push_back({.end = cell.box.left() - cellMargin});
            rows.emplace_back(cell, firstPart = parts.size());
            for (const int end : pages.sources[size_t(cell.source)].columns) parts.push_back({.end = end});
        } else {
            BeginRow(cell);
        }
    }
    void BeginRow(const Item& cell)
    {
        rows = {{RowMark(cell), firstPart = 0}};
        Begin(cell);
        all.back().table = cell.source;
        if (cell.role == Role::Heading) all.back().space = std::min(all.back().space, 100);    // its first caption may stand on its last line
        for (const int end : pages.sources[size_t(cell.source)].columns) all.back().parts.push_back({.end = end});
    }
    void TakeCell(const Item& cell)
    {
        std::vector<Passage::Part>& parts = all.back().parts;
        // A common heading belongs to each of its columns.
        if (cell.role == Role::Heading && cell.align == Qt::AlignHCenter) {
            for (Passage::Part& part : parts)
                if (part.like && part.like->box.left() >= cell.box.left() && part.like->box.right() <= cell.box.right())
                    part.text = cell.text + ' ' + part.text;
            return;
        }
        const size_t place = firstPart + size_t(cell.column);
        Passage::Part& part = parts[place];
        Append(part.text, cell.text, {});
        part.align = cell.align;
        if (!part.like) part.like = &cell;
        if (cell.column > 0 && cell.align == Qt::AlignLeft) part.indent = std::max(0, cell.box.left() - parts[place - 1].end - 2 * cellMargin);
    }
    // A paragraph, or a row of a table, is one passage.
    void TakeRich(const Item& run)
    {
        if (rows.empty() || rows[0].first != RowMark(run)) BeginRow(run);
        Passage& passage = all.back();
        if (run.column < 0) passage.table = -1, passage.parts.resize(1);
        Passage::Part& part = passage.parts[size_t(std::max<int>(run.column, 0))];
        const QString text = part.like && !run.joint.isNull() ? run.joint + run.text : run.text;
        part.text += text;
        part.runs.emplace_back(text, run.style);
        if (!part.like) part.like = &run, part.align = run.align;
        last = nullptr;
        bottom = std::max(bottom, run.box.bottom());
    }
    // That of a total is drawn after its texts.
    void TakeRule(const Item& fill)
    {
        if (fill.box.height() > 30 || pages.BlockOf(fill).frame || pages.BlockOf(fill).rich) return;
        (!all.empty() && fill.box.top() < bottom ? all.back().rule : rule) = pages.styles[size_t(fill.style)].ground;
    }

    // An address below its name and the caption of a total take the empty cells after them.
    static void Span(Passage& row)
    {
        std::vector<Passage::Part> parts;
        for (const Passage::Part& part : row.parts) {
            const Item* before = parts.empty() ? nullptr : parts.back().like;
            const bool isCaption = before && before->role == Role::Total && before->align == Qt::AlignLeft;
            if (part.like || !before || (before->role != Role::Note && !isCaption)) {
                parts.push_back(part);
                continue;
            }
            parts.back().end = part.end;
            ++parts.back().span;
            if (isCaption) parts.back().align = Qt::AlignRight;
        }
        // The band behind a total has no gaps.
        const auto text = std::ranges::find_if(parts, [](const Passage::Part& part) { return part.like; });
        for (Passage::Part& part : parts)
            if (!part.like && text != parts.end() && text->like->role == Role::Total) part.like = text->like;
        row.parts = std::move(parts);
    }
    void Share(Passage& line) const
    {
        std::vector<Passage::Part>& parts = line.parts;
        const int left = paint.left() * int(unitsPerPoint), width = paint.width() * int(unitsPerPoint);
        // A title in the middle with a date at its right stays in the middle.
        if (parts.size() == 2 && parts[0].align == Qt::AlignHCenter && parts[0].like->box.right() >= parts[1].like->box.right()) {
            parts[0].end = left + width - width / 6;
            parts.insert(parts.begin(), {.end = left + width / 6});
        } else {
            std::ranges::stable_sort(parts, {}, [](const Passage::Part& part) { return part.like->box.left(); });
            for (size_t i = 0; i + 1 < parts.size(); ++i) {
                const int next = parts[i + 1].like->box.left();
                parts[i].end = next > parts[i].like->box.left() ? next : left + width * int(i + 1) / int(parts.size());
            }
        }
        parts.back().end = left + width;
        const Passage::Part first = parts.front();
        const int air =
            first.like && !line.IsPicture() && !pages.BlockOf(*first.like).rich && first.align == Qt::AlignLeft ? first.like->box.left() - left : 0;
        if (air <= 4 * cellMargin) return;
        if (parts.size() == 1)
            parts[0].indent = air;
        else
            parts.insert(parts.begin(), {.end = left + air - cellMargin});
    }

    const Pages& pages;
    const QRect paint;
    std::vector<Passage> all;
    std::vector<std::pair<RowMark, size_t>> rows;    // Those of tables that make up this passage, each with its first part.
    size_t firstPart = 0;                            // of the row in hand
    static constexpr int farAbove = 1'000;           // What stands so far above the passage is not beside it.
    const Item* last = nullptr;                      // the text before
    int top = 0, bottom = 0;                         // of the passage
    QColor rule;                                     // above the next one
};

}

std::vector<Passage> Read(const Pages& pages, int page)
{
    Reader reader(pages);
    const std::span<const Item> items = pages.pages[size_t(page)].items;
    const auto isInEntry = [&](const Item& item) { return pages.sources[size_t(item.source)].entry > 0; };
    // Where the tables end that stand beside the one that begins here; `first` if none does.
    const auto endOfTables = [&](auto first) {
        if (first != items.begin() && std::prev(first)->source == first->source) return first;
        auto item = first;
        bool areBeside = false;
        for (int bottom = 0; item != items.end() && pages.BlockOf(*item).table; ++item)
            if (item->source == first->source)
                bottom = std::max(bottom, item->box.bottom());
            else if (item->box.top() < bottom)
                areBeside = true;
            else
                break;
        return areBeside ? item : first;
    };
    // A cover's letterhead is painted last, although it stands at the head of the page.
    const auto isAbove = [&](const Item& item) {
        const bool isLetterHead = item.role == Role::LetterHeadName || item.role == Role::LetterHeadObjects;
        return page == 0 && !pages.report->cover.empty() && (isLetterHead || item.kind == Item::Fill) && item.box.top() < pages.paper.height() / 4;
    };
    for (const Item& item : items)
        if (isAbove(item)) reader.Take(item);
    for (auto item = items.begin(); item != items.end();) {
        const auto entries = std::find_if_not(item, items.end(), isInEntry);
        const auto tables = entries == item ? endOfTables(item) : item;
        if (entries != item)
            reader.TakeEntries({item, entries});
        else if (tables != item)
            reader.TakeLines({item, tables});
        else if (!isAbove(*item))
            reader.Take(*item);
        item = entries != item ? entries : tables != item ? tables : item + 1;
    }
    return reader.All();
}

}
