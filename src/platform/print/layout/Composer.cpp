/*
 * Turns nested blocks into strips, from top to bottom. Each block is entered in pages.sources,
 * then LayContent picks one way to lay it, and the strips made go through Emit to out. What a
 * block asks of its first strip (space, room, start, tie) waits in next until Emit uses it up, so
 * it may pass through blocks that make no strip. Joined swaps out for a while to gather strips
 * into one, which boxes, rows and placed blocks are built on. State such as header, tracks and
 * aligned holds for the blocks inside and is put back afterwards.
 */
#include "platform/print/layout/Composer.h"
#include "platform/print/Table.h"
#include "platform/print/layout/RichLayout.h"
#include "platform/print/layout/TableLayout.h"
#include <QTextDocument>

namespace print {
namespace {
// How far to move right when rest is left over: all of it, half of it, or nothing.
int Indent(Qt::Alignment align, int rest) { return align & Qt::AlignRight ? rest : align & Qt::AlignHCenter ? rest / 2 : 0; }

// A letter, a form or a sheet that is made for each person has the same place for all of them.
bool IsOneOfMany(const Block& block) { return !block.about.empty() || block.start == Begin::NewRun; }

// A block with a name moves no other to another place: a note may stand in some letters only.
std::vector<Place> PlacesOf(const Blocks& blocks, Place around, bool areEntries = false)
{
    std::vector<Place> places;
    // Only ordinary blocks without a name use up a number. An unnamed block, one named "x" and
    // another unnamed one hash 0, "x" and 1, so taking "x" out leaves the last at its place.
    for (size_t others = 0; const Block& block : blocks)
        places.push_back(block.name.isEmpty() && !areEntries && !IsOneOfMany(block) ? qHashMulti(around, others++) : qHashMulti(around, block.name));
    return places;
}

// The fields that a block is, or has below its heading; with their place.
std::pair<const Block*, Place> FieldsOf(const Block& block, Place place)
{
    if (!block.fields.empty()) return {&block, place};
    const Blocks& inner = block.blocks;
    // Exactly a heading with text and then the fields, not in columns.
    const bool isSection = inner.size() == 2 && !inner[0].text.isEmpty() && !inner[1].fields.empty() && block.tracks.empty();
    if (!isSection) return {nullptr, place};
    // Must be the place that Lay will give the same block later, since styles are looked up by it.
    return {&inner[1], PlacesOf(inner, place)[1]};
}

bool IsAmount(const std::pair<QString, Cell>& field) { return field.second.value.typeId() == qMetaTypeId<Money>(); }
}

Item FillItem(const QRect& box, StyleNo style, int source)
{
    Item item;
    item.kind = Item::Fill;
    item.style = style;
    item.source = source;
    item.box = box;
    return item;
}

Style Restyled(Style style, const Cell& cell)
{
    // The cell only adds to the style of its role; an ink of 0 keeps the colour that is there.
    if (cell.bold) style.font.setWeight(QFont::DemiBold);
    if (cell.strike) style.font.setStrikeOut(true);
    if (cell.ink) style.ink = QColor(cell.ink);
    return style;
}

void AddGround(Strip& strip, const Style& style, const Item& fill)
{
    if (style.ground.isValid()) strip.items.insert(strip.items.begin(), fill);
}

// The way out for finished strips. Space adds up, while room and start take the greater of both;
// tie, tracks and headings are set here, whatever the caller put in them.
void Composer::Emit(Strip&& strip)
{
    strip.start = std::max(strip.start, next.start);
    strip.space += next.space;
    strip.room = std::max(strip.room, next.room);
    // A strip that asks for a start of its own is not held to the one before.
    strip.tie = strip.start == Begin::Flow ? next.tie : loose;
    strip.tracks = tracks;
    strip.headings = headings;
    // The first strip of a block with a header goes without it: only the strips after it can be a
    // continuation.
    if (!std::exchange(beginsBlock, false)) strip.header = header;
    // From here on the next strip is held by as many kept blocks as are open now.
    next = {.tie = keeping};
    out(std::move(strip));
}

// Runs lay with an out that stacks the strips. Strips of 400 and 300 with a space of 80 before the
// second give a height of 780, the second beginning at 480. Space before the first is dropped, as
// are the ties, starts and headers inside. The pending next of the caller is set aside, so that
// what is joined neither uses it up nor adds to it.
Strip Composer::Joined(const std::function<void()>& lay)
{
    Strip all;
    const Next after = std::exchange(next, {});
    const bool begins = std::exchange(beginsBlock, false);
    Out around = std::exchange(out, [&all](Strip&& strip) {
        const int top = all.height ? all.height + strip.space : 0;
        for (Item& item : strip.items) {
            item.box.translate(0, top);
            all.items.push_back(std::move(item));
        }
        all.height = top + strip.height;
    });
    lay();
    out = std::move(around);
    next = after;
    beginsBlock = begins;
    return all;
}

bool Composer::Shows(const Block& block) const { return !block.hidden && (block.role != Role::Ornament || pages.look.showsOrnaments); }

void Composer::Lay(const Blocks& blocks, Place around, int left, int width)
{
    // Taken once, so that blocks nested in an entry are not counted as entries themselves.
    const bool beginEntries = std::exchange(areEntries, false);
    const FieldWidths outer = std::move(aligned);
    FieldWidths common = outer;
    const std::vector<Place> places = PlacesOf(blocks, around, beginEntries);
    // Measures the fields of all shown siblings before the first is laid, so that their columns
    // agree. Widths from further out win: then nothing is measured here.
    for (size_t i = 0; i < blocks.size() && outer.empty(); ++i)
        if (const auto [fields, place] = FieldsOf(blocks[i], places[i]); fields && Shows(blocks[i])) Widen(common, *fields, place, width);
    for (size_t i = 0; i < blocks.size(); ++i) {
        const Block& block = blocks[i];
        const Place place = places[i];
        if (!Shows(block)) continue;
        if (beginEntries) entry = ++entries;
        // Blocks that are no fields pass on nothing, so fields deeper inside them are measured
        // among themselves.
        aligned = FieldsOf(block, place).first ? common : FieldWidths();
        Lay(block, place, left, width);
        if (block.role == Role::Title && !block.text.isEmpty()) {
            next.tie = fast;    // never stands alone
            next.space += 80;
        }
        // The ties below have to be set after the block is laid, because Emit resets next with
        // each strip.
        if (i + 1 == blocks.size() || !Shows(blocks[i + 1])) continue;
        const bool leadsToTable = !block.text.isEmpty() && blocks[i + 1].table;
        const bool hasNote = (block.table || !block.blocks.empty()) && blocks[i + 1].role == Role::Note;
        if (leadsToTable || hasNote) next.tie = fast;
    }
    aligned = outer;
}

void Composer::Lay(const Block& block, Place place, int left, int width)
{
    // Items refer to their block by this index, so the entry is added before any content is laid.
    const int source = int(pages.sources.size());
    pages.sources.push_back({&block, place, {}, entry});
    // Added to what is pending, not set: when a block opens with a nested one, the first strip
    // gets the spaces of both, but only the greater room.
    next.start = std::max(next.start, block.start);
    next.space += Units(block.space);
    next.room = std::max(next.room, Units(block.room));
    // Raised without touching next.tie, so the first strip of a kept block is still tied as the
    // surroundings want. In one kept block the ties run 0, 1, 1; a kept block inside that begins
    // with 1 and goes on with 2.
    keeping += block.keep;
    const auto around = header;
    if (!block.header.empty()) {
        Strip strip = Joined([&] { Lay(block.header, qHashMulti(place, 'h'), left, width); });
        // Leaves some space between the header and what follows it.
        strip.height += 100;
        header = std::make_shared<const Strip>(std::move(strip));
        beginsBlock = true;
    }

    if (block.frame && !block.text.isEmpty()) {
        constexpr int sides = 700;
        // A frame closes around its text. With a width of 5000 and a text of 1300, rest is 3000;
        // centred, the frame moves 1500 to the right and is 2000 wide. A text too wide for that
        // leaves a rest of 0.
        const int rest = std::max(0, width - sides - ruler.Width(StyleOf(block, place), TextOf(block, place)));
        left += Indent(block.align, rest);
        width -= rest;
    }
    if (block.frame || block.height > 0 || block.padding > 0)
        LayBox(block, source, place, left, width);
    else
        LayContent(block, source, place, left, width);
    // The rule is a strip of its own, tied fast so that it can't begin a page without what it
    // underlines.
    if (block.rule && !HasBoxGround(block, place)) {
        next.tie = fast;
        Strip strip{.height = 120};
        strip.items.push_back(FillItem({left, 60, width, 2 * hairline}, ruler.Add({.ground = pages.look.rule}), source));
        Emit(std::move(strip));
    }
    keeping -= block.keep;
    // Undoes the tie that the last Emit took from this block, or the strip after it would be kept
    // with it too. A fast tie stays.
    if (next.tie != fast) next.tie = std::min(next.tie, keeping);
    header = around;
}

// The order decides: a block with several kinds of content is laid as the first that matches. One
// nested block with a place is enough for all of its siblings to be laid by place.
void Composer::LayContent(const Block& block, int source, Place place, int left, int width)
{
    if (block.table)
        TableLayout(*this, *block.table, source, place, left, width).Lay();
    else if (block.rich)
        LayRich(block, source, place, left, width);
    else if (!block.fields.empty())
        LayFields(block, source, place, left, width);
    else if (!block.picture.isNull() || block.drawing)
        LayPicture(block, source, place, left, width);
    else if (!block.tracks.empty())
        LayTracks(block, place, left, width);
    else if (std::any_of(block.blocks.begin(), block.blocks.end(), [](const Block& b) { return b.place != QRectF(); }))
        LayPlaced(block, place, left, width);
    else if (!block.blocks.empty())
        Lay(block.blocks, place, left, width);
    else
        LayText(block, source, place, left, width);
}

bool Composer::HasBoxGround(const Block& block, Place place) { return block.padding > 0 && pages.styles[StyleOf(block, place)].ground.isValid(); }

void Composer::LayBox(const Block& block, int source, Place place, int left, int width)
{
    // A frame has a fixed inset, whatever the padding says.
    const int inset = block.frame ? 100 : Units(block.padding);
    Strip strip = Joined([&] { LayContent(block, source, place, left + inset, width - 2 * inset); });
    for (Item& item : strip.items) item.box.translate(0, inset);
    // The block's height is a minimum here: more content makes the box higher.
    strip.height = std::max(strip.height + 2 * inset, Units(block.height));
    if (HasBoxGround(block, place)) strip.items.insert(strip.items.begin(), FillItem({left, 0, width, strip.height}, StyleOf(block, place), source));
    if (block.frame) {
        const StyleNo ink = ruler.Add({.ground = Qt::black});
        // The lower and right sides lie inside the box, so the frame doesn't reach beyond the
        // width.
        const int below = strip.height - hairline, right = left + width - hairline;
        for (const QRect& side : {QRect(left, 0, width, hairline), QRect(left, below, width, hairline), QRect(left, 0, hairline, strip.height),
                                  QRect(right, 0, hairline, strip.height)})
            strip.items.push_back(FillItem(side, ink, source));
    }
    Emit(std::move(strip));
}

QString Composer::TextOf(const Block& block, Place place) const
{
    // The look may have another text for this place. Braces are filled only where fill is set, as
    // Pager does for its own composer; in the body they stay as they are.
    const QString& text = pages.look.TextOf(block.text, place);
    return fill ? fill(text) : text;
}

StyleNo Composer::StyleOf(const Block& block, Place place) { return ruler.Add(pages.look.Of(block, block.role, place)); }

void Composer::LayText(const Block& block, int source, Place place, int left, int width)
{
    const QString text = TextOf(block, place);
    // No strip is made, so pending space and ties go on to the next block.
    if (text.isEmpty()) return;
    const StyleNo own = StyleOf(block, place), style = block.wraps ? own : ruler.Fitting(own, text, width);
    const int height = ruler.Height(style);
    // Each line is a strip, so a long text can go on to the next page between two lines.
    for (const QString& line : ruler.Lines(style, text, width)) {
        Strip strip{.height = height};
        strip.items.push_back(
            {.role = block.role, .align = quint8(block.align), .style = style, .source = source, .box = {left, 0, width, height}, .text = line});
        AddGround(strip, pages.styles[style], FillItem({left, 0, width, height}, style, source));
        Emit(std::move(strip));
    }
}

void Composer::LayRich(const Block& block, int source, Place place, int left, int width)
{
    if (block.rich->isEmpty()) return;
    const Style base = pages.look.Of(block, block.role, place);
    // Its strips go through Emit too and so get the same spaces, ties and headers as others.
    RichLayout(
        pages, ruler, [this](Strip&& strip) { Emit(std::move(strip)); }, source, block.role, base)
        .Lay(block.rich->rootFrame()->begin(), left, width);
}

// Amounts below each other stand as in a column, so that they can be added up.
void Composer::Widen(FieldWidths& widths, const Block& block, Place place, int width)
{
    const size_t across = size_t(block.across);
    const int share = width / block.across;
    const Style plain = pages.look.Of(Role::Data, place);
    const StyleNo caption = ruler.Add(pages.look.Of(Role::Note, place));
    std::vector<FieldColumn>& columns = widths[block.across];
    columns.resize(across);
    for (size_t first = 0; first < across; ++first) {
        FieldColumn& column = columns[first];
        // Goes down one column: with two across, fields 0, 2, 4 and then 1, 3, 5.
        for (size_t i = first; i < block.fields.size(); i += across) {
            const auto& [name, cell] = block.fields[i];
            // A long caption gets at most half the share and wraps, so that room is left for the
            // value.
            column.caption = std::max(column.caption, std::min(share / 2, ruler.Width(caption, name)));
            if (!IsAmount(block.fields[i])) continue;
            column.amount = std::max(column.amount, ruler.Width(ruler.Add(Restyled(plain, cell)), ShownText(cell.value, {})));
            // True only for an amount directly below another: with two across, field 2 under field
            // 0. An amount on its own needs no column.
            column.hasAmounts |= i >= across && IsAmount(block.fields[i - across]);
        }
    }
}

void Composer::LayFields(const Block& block, int source, Place place, int left, int width)
{
    const int across = block.across, share = width / across, count = int(block.fields.size());
    const Style plain = pages.look.Of(Role::Data, place);
    const StyleNo caption = ruler.Add(pages.look.Of(Role::Note, place)), data = ruler.Add(plain);
    constexpr int gap = 120;
    FieldWidths widths = aligned;
    // Blocks laid without measured siblings, such as those in rows of tracks, measure themselves.
    if (!widths.contains(across)) Widen(widths, block, place, width);
    const std::vector<FieldColumn>& columns = widths.at(across);
    for (int first = 0; first < count; first += across) {
        Strip strip{.height = ruler.Height(data)};
        for (int i = first; i < std::min(count, first + across); ++i) {
            const auto& [name, cell] = block.fields[size_t(i)];
            const auto [room, amounts, hasAmounts] = columns[size_t(i - first)];
            const int x = left + (i - first) * share;
            const bool isInColumn = hasAmounts && IsAmount(block.fields[size_t(i)]);
            // Wraps a text in its column and lets the highest one set the height of the line,
            // which is one strip and so keeps captions with their values.
            const auto add = [&](Role role, StyleNo style, int at, int wide, const QString& text) {
                int top = 0;
                for (const QString& line : ruler.Lines(style, text, wide)) {
                    strip.items.push_back(
                        {.role = role, .style = style, .source = source, .line = i, .box = {at, top, wide, ruler.Height(data)}, .text = line});
                    top += ruler.Height(data);
                }
                strip.height = std::max(strip.height, top);
            };
            add(Role::Note, caption, x, room, name);
            // With a share of 3000 and captions of 800, a value begins at 920 and is 1960 wide,
            // which leaves 120 before the next column. Amounts in a column get its common width
            // instead, so that their right edges meet.
            add(Role::Data, ruler.Add(Restyled(plain, cell)), x + room + gap, isInColumn ? amounts : share - room - 2 * gap,
                ShownText(cell.value, {}));
            if (isInColumn) strip.items.back().align = Qt::AlignRight;
        }
        AddGround(strip, plain, FillItem({left, 0, width, strip.height}, data, source));
        Emit(std::move(strip));
    }
}

void Composer::LayPicture(const Block& block, int source, Place place, int left, int width)
{
    Item item;
    item.kind = block.drawing ? Item::Drawing : Item::Picture;
    item.role = block.role;
    item.align = quint8(block.align);
    item.source = source;
    int height = Units(block.height);
    if (item.kind == Item::Picture) {
        // Fills the width unless the height stops it. A picture of 400 by 200 in a width of 3000
        // becomes 3000 by 1500, but with a height of 1000 it is 2000 wide and the rest goes to
        // Indent. Without a height the limit is ten times the width.
        const QSize fits = pages.look.PictureOf(block, place).size().scaled(width, height ? height : width * 10, Qt::KeepAspectRatio);
        left += Indent(block.align, width - fits.width());
        width = fits.width();
        height = fits.height();
    }
    item.box = {left, 0, width, height};
    Strip strip{.height = height};
    strip.items.push_back(item);
    Emit(std::move(strip));
}

void Composer::Shrink(Strip& strip, int height)
{
    // The strip must have a height above 0.
    const double part = double(height) / strip.height;
    for (Item& item : strip.items) {
        Style style = pages.styles[item.style];
        style.font.setPixelSize(std::max(1, int(style.font.pixelSize() * part)));
        // Adds a style instead of changing the one there, because other items may use the same
        // number.
        item.style = ruler.Add(style);
        // Texts keep their width and so their columns; pictures shrink both ways to keep their
        // shape.
        const int width = item.kind == Item::Picture ? int(item.box.width() * part) : item.box.width();
        item.box = {item.box.left(), int(item.box.top() * part), width, int(item.box.height() * part)};
    }
    strip.height = height;
}

// Blocks beside each other in rows, or down one column of the page and on in the next.
void Composer::LayTracks(const Block& block, Place place, int left, int width)
{
    std::vector<int> starts;
    for (const double start : block.tracks) starts.push_back(Units(start * narrowed));
    constexpr int gap = 110;
    const size_t count = starts.size();
    // With starts at 0 and 5000 and a width of 9800, the first gets 4890. The last would get the
    // same but ends at the width, so it gets 4800.
    const auto roomIn = [&](size_t track) {    // The last column is as wide as the one before.
        const size_t next = std::min(track + 1, count - 1);
        return std::min(count > 1 ? starts[next] - starts[next - 1] - gap : width, width - starts[track]);
    };
    // Down the columns: which column a strip lands in is known only when Pager puts it there. So
    // all are laid at the first one's left, as narrow as the narrowest, and Pager moves them
    // across.
    if (!block.rowByRow) {
        const auto around = std::exchange(tracks, std::make_shared<const std::vector<int>>(starts));
        areEntries = true;
        int share = width;
        for (size_t i = 0; i < count; ++i) share = std::min(share, roomIn(i));
        Lay(block.blocks, place, left, share);
        entry = 0;
        tracks = around;
        return;
    }
    // Hidden blocks are left out beforehand, so that they leave no hole in a row.
    std::vector<const Block*> shown;
    for (const Block& b : block.blocks)
        if (Shows(b)) shown.push_back(&b);
    for (size_t first = 0; first < shown.size(); first += count) {
        Strip row;
        for (size_t i = first; i < std::min(shown.size(), first + count); ++i) {
            entry = ++entries;
            Strip one = Joined([&] { Lay(*shown[i], qHashMulti(place, shown[i]->name), left + starts[i - first], roomIn(i - first)); });
            // Here the height is a maximum, as on a label: what is higher is made smaller.
            if (const int height = Units(shown[i]->height); height && one.height > height) Shrink(one, height);
            row.items.insert(row.items.end(), std::make_move_iterator(one.items.begin()), std::make_move_iterator(one.items.end()));
            row.height = std::max(row.height, one.height);
        }
        Emit(std::move(row));
    }
    entry = 0;
}

int Composer::ClearOf(const Strip& others, const Strip& one, int top) const
{
    constexpr int gap = 110;    // Closer together, two texts read as one.
    const auto meet = [&](const Item& a, const Item& b) {
        // Both the boxes and the ink must meet, so a short text in a wide box doesn't push others
        // away.
        return a.kind == Item::Text && b.kind == Item::Text && a.box.translated(0, top).intersects(b.box) &&
               pages.InkOf(a).adjusted(-gap, top, gap, top).intersects(pages.InkOf(b));
    };
    // Goes round again after a move, since the new place may cover another text. Each move goes
    // down, so it comes to an end.
    for (bool hasMoved = true; std::exchange(hasMoved, false);)
        for (const Item& b : others.items)
            for (const Item& a : one.items)
                if (meet(a, b)) {
                    // Puts a just below b: if b ends at 299 and a lies 40 down in its own strip,
                    // top becomes 260 and a begins at 300.
                    top = b.box.bottom() + 1 - a.box.top();
                    hasMoved = true;
                }
    return top;
}

void Composer::LayPlaced(const Block& block, Place place, int left, int width)
{
    Strip all;
    const std::vector<Place> places = PlacesOf(block.blocks, place);
    for (size_t i = 0; i < block.blocks.size(); ++i) {
        const Block& inner = block.blocks[i];
        if (!Shows(inner)) continue;
        // Only lengths across the page are narrowed; y and height stay.
        const int x = Units(inner.place.x() * narrowed), wide = Units(inner.place.width() * narrowed);
        Strip one = Joined([&] { Lay(inner, places[i], left + x, wide ? wide : width - x); });
        // Blocks laid earlier stay where they are and later ones give way, so their order matters.
        const int y = ClearOf(all, one, Units(inner.place.y()));
        for (Item& item : one.items) {
            item.box.translate(0, y);
            all.items.push_back(std::move(item));
        }
        all.height = std::max(all.height, y + std::max(one.height, Units(inner.place.height())));
    }
    Emit(std::move(all));
}

}
