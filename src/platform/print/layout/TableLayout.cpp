#include "platform/print/layout/TableLayout.h"

namespace print {
namespace {
constexpr int side = 55;         // beside the texts of a cell
constexpr int mostAir = 70;      // more between columns, as far as names can spare it
constexpr int belowRule = 35;    // between the line under a common heading and the captions
constexpr int lastRows = 3;      // of a table or a group, which stay on one page
const QColor pale(0xCC, 0xCC, 0xCC);

QString TotalText(const QVariant& total, const Sheet::Column& column)
{
    const QString text = ShownText(total, column.format);
    return text.isEmpty() || column.unit.isEmpty() ? text : text + ' ' + column.unit;
}

// Such as that of a policy.
bool IsNumber(const QString& text) { return !text.isEmpty() && text.front().isDigit() && text.back().isDigit() && !text.contains(' '); }
}

TableLayout::TableLayout(Composer& to, const Sheet& sheet, int source, Place place, int left, int width)
    : to(to), ruler(to.ruler), sheet(sheet), source(source), left(left), room(width), above(25 + Units(to.pages.look.rowPadding)), place(place),
      columns(sheet.columns.size())
{
    // The last value that is not repeated belongs to the innermost group, the one before it to the group around that.
    // All are printed again where an outermost group begins, and below a headline or a total that always stands between two groups.
    int level = int(sheet.levels.size()), parted = sheet.levels.empty() ? 0 : 1;
    for (const Sheet::Group& group : sheet.groups)
        if (const Sheet::Level& own = sheet.levels[size_t(group.level)]; own.foot == Foot::Always || (own.headline && !group.name.isEmpty()))
            parted = std::max(parted, group.level + 1);
    for (size_t c = columns.size(); c-- > 0;)
        if (sheet.columns[c].hideRepeats) columns[c].restart = std::max(level--, parted);
}

void TableLayout::Lay()
{
    FindStyles(1);
    Measure();
    Share();

    std::shared_ptr<const Strip> headings;
    if (Strip strip = Headings(); strip.height) {
        headings = std::make_shared<const Strip>(strip);
        to.Emit(std::move(strip));
        to.next.tie = fast;
    }
    const auto around = std::exchange(to.headings, headings);
    size_t group = 0;
    struct Running {
        const Sheet::Group& group;
        std::shared_ptr<const Strip> headings;    // What its further rows have above them where they begin a page.
    };
    std::vector<Running> open;
    for (int row = 0; row < int(sheet.rows.size()); ++row) {
        int opened = int(sheet.levels.size());    // the outermost group that begins here
        // Groups that begin together turn the page once, before the name of the outermost.
        for (size_t i = group; row > 0 && i < sheet.groups.size() && sheet.groups[i].first == row; ++i)
            to.next.start = std::max(to.next.start, sheet.levels[size_t(sheet.groups[i].level)].start);
        for (; group < sheet.groups.size() && sheet.groups[group].first == row; ++group) {
            open.push_back({sheet.groups[group], Open(sheet.groups[group], open.empty() ? headings : open.back().headings)});
            opened = std::min(opened, open.back().group.level);
        }
        const bool beginsGroup = opened < int(sheet.levels.size());
        const int end = int(sheet.rows.size()), groupEnd = open.empty() ? end : open.back().group.last + 1;
        if (row > 0 && (row > end - lastRows || (!beginsGroup && row > groupEnd - lastRows))) to.next.tie = fast;
        to.Emit(RowOf(row, opened));
        if (!open.empty()) to.headings = open.back().headings;
        for (; !open.empty() && open.back().group.last == row; open.pop_back()) Close(open.back().group);
        to.headings = open.empty() ? headings : open.back().headings;
    }
    if (!sheet.grandTotal.isEmpty() && !sheet.rows.empty()) {
        to.next.space += 60;
        LayTotals(Edited(sheet.grandTotal), sheet.totals);
    }
    to.headings = around;
}

// ---- widths

void TableLayout::FindStyles(double scale)
{
    const auto find = [&](Role role) {
        Style style = to.pages.look.Of(role, place);
        style.font.setPixelSize(int(style.font.pixelSize() * scale));
        if (role == Role::Data) data = style;
        return ruler.Add(style);
    };
    dataStyle = find(Role::Data);
    headingStyle = find(Role::Heading);
    totalStyle = find(Role::Total);
    noteStyle = find(Role::Note);
}

// Nothing can stand before a sum in the first column, such as a count: it follows the caption.
QString TableLayout::CountAfter(const QString& caption, const QVariantList& totals) const
{
    return caption.isEmpty() || columns.empty() ? QString() : Total(totals, 0);
}

StyleNo TableLayout::StyleOf(const Cell& cell) { return cell.bold || cell.strike || cell.ink ? ruler.Add(Restyled(data, cell)) : dataStyle; }

QString TableLayout::Total(const QVariantList& totals, int column) const
{
    return totals.isEmpty() ? QString() : TotalText(totals[column], sheet.columns[size_t(column)]);
}

// What the texts of each column need. Rows are gone through once: long tables fit in no cache.
void TableLayout::Measure()
{
    const size_t count = columns.size();
    texts.reserve(sheet.rows.size() * count);
    std::vector<bool> holds(count);
    std::vector<qint64> widths(count);
    for (const std::vector<Cell>& row : sheet.rows)
        for (size_t c = 0; c < count; ++c) {
            Column& column = columns[c];
            texts.push_back(ShownText(row[c].value, sheet.columns[c].format));
            const int width = ruler.Width(StyleOf(row[c]), texts.back());
            column.width = std::max(column.width, width);
            widths[c] += width;
            const int type = row[c].value.typeId();
            if (type != QMetaType::QString || IsNumber(texts.back())) column.whole = std::max(column.whole, width);
            holds[c] = holds[c] || type != QMetaType::UnknownType;
            column.isText |= type == QMetaType::QString;
            column.isRight |= type == QMetaType::Int || type == QMetaType::LongLong || type == qMetaTypeId<Money>();
        }
    MeasureTotals();
    for (size_t c = 0; c < count; ++c) {
        Column& column = columns[c];
        column.isText |= !holds[c];    // Where nothing stands, the caption may take as many lines as it has words.
        column.isRight |= sheet.columns[c].sum != Add::No;
        column.isText |= sheet.rows.empty();    // Captions alone can be broken into more lines.
        const QString caption = Caption(int(c));
        column.least = column.whole = std::max(column.whole, ruler.WidestWord(headingStyle, caption));
        column.width = std::max(column.least, column.width);
        while (ruler.Lines(headingStyle, caption, column.width).size() > 2) column.width += 20;
    }
    // Together the columns below a common heading are at least as wide as that.
    for (size_t first = 0, last; first < count; first = last + 1) {
        const QString common = Common(int(first));
        int more = ruler.Width(headingStyle, common) - columns[first].width;
        for (last = first; last + 1 < count && !common.isEmpty() && Common(int(last) + 1) == common;) more -= columns[++last].width + 2 * side;
        columns[last].width += std::max(0, more);
    }
    for (size_t c = 0; c < count; ++c) {
        Column& column = columns[c];
        if (!column.isText) column.least = column.width;
        // A long caption over a column that is nearly empty takes four lines, not ten.
        column.usual = std::max(int(widths[c] / std::max<qint64>(1, qint64(sheet.rows.size()))), ruler.Width(headingStyle, Caption(int(c))) / 4);
        column.ample = std::max(column.width, ruler.Width(headingStyle, Caption(int(c))));
    }
}

// All digits are equally wide: of the totals of a column only the largest needs to be measured.
void TableLayout::MeasureTotals()
{
    std::vector<std::pair<double, QVariant>> largest(columns.size());
    const auto see = [&](const QVariantList& totals) {
        for (qsizetype c = 0; c < totals.size(); ++c) {
            const QVariant& total = totals[c];
            if (total.isNull()) continue;
            const double size = total.typeId() == QMetaType::LongLong ? double(total.toLongLong()) : total.value<Money>().ToDouble();
            const double room = size < 0 ? -10 * size : size;    // a sign takes less than a digit
            if (auto& widest = largest[size_t(c)]; widest.second.isNull() || room > widest.first) widest = {room, total};
        }
    };
    for (const Sheet::Group& group : sheet.groups) see(group.totals);
    see(sheet.totals);
    for (size_t c = 0; c < columns.size(); ++c) {
        columns[c].whole = std::max(columns[c].whole, ruler.Width(totalStyle, TotalText(largest[c].second, sheet.columns[c])));
        columns[c].width = std::max(columns[c].width, columns[c].whole);
    }
    // What the last line is called stands before its first sum.
    if (sheet.totals.isEmpty()) return;
    const QString caption = Edited(sheet.grandTotal), counted = CountAfter(caption, sheet.totals);
    int lacking = ruler.Width(totalStyle, caption) + mostAir + (counted.isEmpty() ? 0 : mostAir + ruler.Width(totalStyle, counted));
    size_t before = !counted.isEmpty();
    while (before < columns.size() && sheet.totals[qsizetype(before)].isNull()) ++before;
    for (size_t c = 0; c < before; ++c) lacking -= columns[c].width + (c ? 2 * side : 0);
    if (before && before < columns.size()) columns[0].width += std::max(0, lacking);
}

// How far names can give way.
void TableLayout::MeasureWords()
{
    for (int row = 0; row < int(sheet.rows.size()); ++row)
        for (int c = 0; c < int(columns.size()); ++c) {
            Column& column = columns[size_t(c)];
            if (!column.isText) continue;
            const StyleNo style = StyleOf(sheet.rows[size_t(row)][size_t(c)]);
            if (ruler.Width(style, Text(row, c)) > column.least) column.least = std::max(column.least, ruler.WidestWord(style, Text(row, c)));
        }
}

// Rather than that all letters become too small to read, the longest words of names break. Ordinary ones stay whole: "Inforc" and "e" below it are
// harder to read than letters a little smaller.
void TableLayout::BreakWords(int letters)
{
    constexpr double readable = 6.5 * unitsPerPoint;
    const int ordinary = ruler.Width(dataStyle, u"Endowment");
    // Words up to a certain length stay whole, the widest for which the others give enough.
    const auto kept = [](const Column& column, int length) { return column.isText ? std::clamp(length, column.whole, column.least) : column.least; };
    const auto given = [&](int length) {
        int sum = 0;
        for (const Column& column : columns) sum += column.least - kept(column, length);
        return sum;
    };
    int size = data.font.pixelSize();
    for (const StyleNo style : {headingStyle, totalStyle}) size = std::min(size, to.pages.styles[style].font.pixelSize());
    const int spare = given(ordinary), needed = Needed(&Column::least),
              excess = std::min(spare, needed - int(0.98 * letters * std::max(1., size / readable)));
    if (excess <= 0 || (excess == spare && spare < needed / 20)) return;    // Nor do they where all letters would hardly become larger.
    int length = ordinary, most = std::max(ordinary, letters);
    while (most - length > 1) {
        const int middle = (length + most) / 2;
        (given(middle) >= excess ? length : most) = middle;
    }
    for (Column& column : columns) column.least = kept(column, length);
}

int TableLayout::Needed(int Column::*width) const
{
    int sum = 0;
    for (const Column& column : columns) sum += column.*width;
    return sum;
}

void TableLayout::Share()
{
    const int count = int(columns.size()), gaps = std::max(1, count - 1), letters = room - 2 * side * count;
    if (Needed(&Column::ample) + mostAir * gaps <= letters)
        for (Column& column : columns) column.width = column.ample;
    if (Needed(&Column::width) + mostAir * gaps > letters) {
        MeasureWords();
        BreakWords(letters);
        if (const int least = Needed(&Column::least); least > letters) {
            const double scale = std::max(0.05, 0.99 * letters / least);
            FindStyles(scale);
            for (Column& column : columns) {
                column.width = int(column.width * scale) + 1;
                column.least = int(column.least * scale) + 1;
                column.usual = int(column.usual * scale);
            }
        }
    }
    const int width = Needed(&Column::width), least = Needed(&Column::least);
    if (letters >= width) return SetSideBySide((letters - width) / gaps, [](const Column&, const Column&) { return true; });

    // Names take all room that the others leave. Only an amount keeps some air to the date that follows it.
    const auto crowds = [](const Column& amount, const Column& date) { return amount.isRight && !date.isRight && !date.isText; };
    int crowded = 0;
    for (size_t c = 1; c < columns.size(); ++c) crowded += crowds(columns[c - 1], columns[c]);
    const int spare = std::max(0, letters - least), air = std::min(mostAir, spare / 3 / std::max(1, crowded));
    // Each column gets the same multiple of what its texts usually need: one long name in an empty column breaks, not all in a full one.
    const auto sharedBy = [](const Column& column, double times) {
        return std::max(column.least, std::min(column.width, int(times * std::max(1, column.usual))));
    };
    double most = 1000, times = 0;
    for (int i = 0; i < 30; ++i) {
        const double middle = (times + most) / 2;
        int sum = 0;
        for (const Column& column : columns) sum += sharedBy(column, middle);
        (sum > least + spare - air * crowded ? most : times) = middle;
    }
    for (Column& column : columns) {
        column.wraps = column.width > column.least;
        column.width = sharedBy(column, times);
    }
    SetSideBySide(air, crowds);
}

// Beside each other, with this much air where it is due.
void TableLayout::SetSideBySide(int air, const std::function<bool(const Column&, const Column&)>& isDue)
{
    int x = left;
    for (size_t c = 0; c < columns.size(); ++c) {
        Column& column = columns[c];
        column.width += 2 * side;
        column.x = x + (c && isDue(columns[c - 1], column) ? air : 0);
        x = column.x + column.width;
        to.pages.sources[size_t(source)].columns.push_back(column.x + column.width);
    }
}

// ---- strips

void TableLayout::Write(Strip& strip, const Item& like, int column, int top, const QString& line)
{
    const Column& at = columns[size_t(column)];
    const int height = ruler.Height(like.style);
    Item& item = strip.items.emplace_back(like);
    item.align = at.isRight ? Qt::AlignRight : Qt::AlignLeft;
    item.source = source;
    item.column = qint16(column);
    item.box = {at.x + side, top, at.width - 2 * side, height};
    item.text = line;
    strip.height = std::max(strip.height, top + height + above);
}

void TableLayout::WriteLines(Strip& strip, const Item& like, int column, int top, const QStringList& lines)
{
    for (const QString& line : lines) {
        Write(strip, like, column, top, line);
        top += ruler.Height(like.style);
    }
}

void TableLayout::DrawRule(Strip& strip, int from, int top, const QColor& ink)
{
    strip.items.push_back(FillItem({from, top, left + room - from, hairline}, ruler.Add({.ground = ink}), source));
}

// By its ground, or by a line where it has none.
void TableLayout::SetOff(Strip& strip, StyleNo style, int from, int top)
{
    if (!to.pages.styles[style].ground.isValid()) return DrawRule(strip, from, top, to.pages.look.rule);
    AddGround(strip, to.pages.styles[style], FillItem({left, 0, room, strip.height}, style, source));
}

// All captions stand on the last line, a common one above its columns.
Strip TableLayout::Headings()
{
    const int count = int(columns.size()), height = ruler.Height(headingStyle);
    std::vector<QStringList> captions;
    int lines = 0;
    bool hasCommon = false;
    for (int c = 0; c < count; ++c) {
        captions.push_back(ruler.Lines(headingStyle, Caption(c), columns[size_t(c)].width - 2 * side));
        if (captions.back() == QStringList("")) captions.back().clear();
        lines = std::max(lines, int(captions.back().size()) + !Common(c).isEmpty());
        hasCommon |= !Common(c).isEmpty();
    }
    Strip strip;
    if (!lines) return strip;
    const int gap = hasCommon ? belowRule : 0, bottom = above + lines * height + gap;
    const Item like{.role = Role::Heading, .style = headingStyle};
    for (int c = 0; c < count; ++c) WriteLines(strip, like, c, bottom - int(captions[size_t(c)].size()) * height, captions[size_t(c)]);
    for (int first = 0, last; first < count && hasCommon; first = last + 1) {
        const QString common = Common(first);
        for (last = first; last + 1 < count && Common(last + 1) == common;) ++last;
        if (common.isEmpty()) continue;
        int own = 0;
        for (int c = first; c <= last; ++c) own = std::max(own, int(captions[size_t(c)].size()));
        Write(strip, like, first, bottom - (own + 1) * height - gap, common);
        Item& item = strip.items.back();
        item.align = Qt::AlignHCenter;
        item.box.setRight(columns[size_t(last)].x + columns[size_t(last)].width - side);
        const QRect below(item.box.left(), bottom - own * height - gap, item.box.width(), hairline);
        if (last > first) strip.items.push_back(FillItem(below, ruler.Add({.ground = to.pages.styles[headingStyle].ink}), source));
    }
    strip.height = bottom + above;
    SetOff(strip, headingStyle, left, strip.height - hairline);
    return strip;
}

Strip TableLayout::RowOf(int row, int opened)
{
    Strip strip{.height = 2 * above + ruler.Height(dataStyle)};
    strip.items.reserve(columns.size());
    for (int c = 0; c < int(columns.size()); ++c) {
        const Cell& cell = sheet.rows[size_t(row)][size_t(c)];
        const QString& text = Text(row, c);
        if (text.isEmpty()) continue;
        const Column& at = columns[size_t(c)];
        const bool repeats = Repeats(row, c, opened);
        const int height = strip.height, room = at.width - 2 * side;
        const Item like{.role = Role::Data, .repeats = repeats, .style = StyleOf(cell), .line = row};
        if (at.wraps || text.contains('\n'))
            WriteLines(strip, like, c, above, ruler.EvenLines(like.style, text, room));
        else
            Write(strip, like, c, above, text);
        if (!repeats) continue;
        strip.whole = std::max(strip.whole, strip.height);
        strip.height = height;
    }
    WriteUnder(strip, row, opened);
    if (const QColor& rule = to.pages.look.rowRule; rule.isValid()) DrawRule(strip, left, strip.height - hairline, rule);
    for (size_t c = 1; to.pages.look.columnRules && c < columns.size(); ++c) {
        const int between = (columns[c - 1].x + columns[c - 1].width + columns[c].x) / 2;
        strip.items.push_back(FillItem({between, 0, hairline, strip.height}, ruler.Add({.ground = to.pages.look.rowRule}), source));
    }
    AddGround(strip, data, FillItem({left, 0, room, strip.height}, dataStyle, source));
    return strip;
}

bool TableLayout::Repeats(int row, int column, int opened) const
{
    if (row == 0 || !sheet.columns[size_t(column)].hideRepeats || opened < columns[size_t(column)].restart) return false;
    // Where such a value to the left is new, this one is printed too.
    for (int c = column; c >= 0; --c)
        if (sheet.columns[size_t(c)].hideRepeats && Text(row, c) != Text(row - 1, c)) return false;
    return true;
}

// Below the whole row, from its column on as far as there is room: an address then takes one line in place of four.
void TableLayout::WriteUnder(Strip& strip, int row, int opened)
{
    const int plain = strip.height, whole = std::max(strip.whole, plain);
    int end = left + room;
    for (int c = int(columns.size()) - 1; c >= 0; --c) {
        const QString& under = sheet.rows[size_t(row)][size_t(c)].under;
        if (under.isEmpty()) continue;
        const bool repeats = Repeats(row, c, opened);
        const int height = strip.height, start = columns[size_t(c)].x, width = std::exchange(end, start) - start - 2 * side;
        const size_t first = strip.items.size();
        WriteLines(strip, {.role = Role::Note, .repeats = repeats, .style = noteStyle, .line = row}, c, (repeats ? whole : plain) - above,
                   ruler.Lines(noteStyle, under, width));
        for (size_t i = first; i < strip.items.size(); ++i) strip.items[i].box.setWidth(width);
        if (repeats) strip.whole = std::max(strip.whole, std::exchange(strip.height, height));
    }
}

// Gives what stands above the group's further rows on a new page: `above`, and below it the group's name.
std::shared_ptr<const Strip> TableLayout::Open(const Sheet::Group& group, std::shared_ptr<const Strip> above)
{
    const Sheet::Level& level = sheet.levels[size_t(group.level)];
    to.next.room = std::max(to.next.room, Units(level.room));
    to.keeping += level.keep;
    const bool isNamed = level.headline && !group.name.isEmpty();
    if (!isNamed && group.header.empty()) return above;
    if (isNamed) {
        to.next.space += 80;
        const StyleNo style = ruler.Add(to.pages.look.Of(Role::Group, place));
        for (const QString& line : ruler.Lines(style, group.name, room - 2 * side)) {
            Strip strip{.height = ruler.Height(style)};
            strip.items.push_back(
                {.role = Role::Group, .style = style, .source = source, .box = {left + side, 0, room - 2 * side, strip.height}, .text = line});
            AddGround(strip, to.pages.styles[style], FillItem({left, 0, room, strip.height}, style, source));
            if (group.last > group.first) {
                auto again = std::make_shared<Strip>(strip);
                again->space = to.next.space;
                again->headings = std::exchange(above, again);
            }
            to.Emit(std::move(strip));
            to.next.tie = fast;
        }
    }
    ++to.keeping;
    to.Lay(group.header, qHashMulti(place, 'h', group.level), left + side, room - 2 * side);
    --to.keeping;
    to.next.tie = fast;
    return above;
}

void TableLayout::Close(const Sheet::Group& group)
{
    const Sheet::Level& level = sheet.levels[size_t(group.level)];
    if (group.hasFoot) LayTotals(QString(Edited(level.total)).replace("{name}", group.name), group.totals);
    if (!group.footer.empty()) {
        to.next.tie = fast;
        to.Lay(group.footer, qHashMulti(place, 'f', group.level), left + side, room - 2 * side);
    }
    if (level.rule && group.last + 1 < int(sheet.rows.size())) {
        const bool isRuledOff = to.pages.look.rowRule.isValid() && !group.hasFoot && group.footer.empty();    // by the line below its last row
        to.next.tie = fast;
        Strip strip{.height = 60};
        if (!isRuledOff) DrawRule(strip, left, 50, pale);
        if (!isRuledOff || group.last > group.first) to.Emit(std::move(strip));
    }
    to.keeping -= level.keep;
    to.next.tie = to.keeping;
}

void TableLayout::LayTotals(const QString& caption, const QVariantList& totals)
{
    const int count = int(columns.size());
    const QString counted = CountAfter(caption, totals);
    int first = !counted.isEmpty();    // the first sum: the caption stands before it
    while (first < count && totals[first].isNull()) ++first;
    if (first == count && caption.isEmpty()) return;
    Strip strip;
    const Item like{.role = Role::Total, .style = totalStyle};
    const int named = ruler.Width(totalStyle, caption), width = counted.isEmpty() ? named : named + mostAir + ruler.Width(totalStyle, counted);
    const int end = first < count ? columns[size_t(first)].x - mostAir : left + room, top = above + 25;
    const bool fits = end - side - width >= left + side;
    const int from = fits && counted.isEmpty() && first < count ? end - side - width : left + side;
    for (int c = !counted.isEmpty(); c < count; ++c)
        if (const QString text = Total(totals, c); !text.isEmpty()) Write(strip, like, c, top + (fits ? 0 : ruler.Height(totalStyle)), text);
    const auto lead = [&](const QString& text, int at, int wide) {
        if (text.isEmpty()) return;
        Write(strip, like, 0, top, text);
        strip.items.back().box.setLeft(at);
        strip.items.back().box.setWidth(wide);
        strip.items.back().align = Qt::AlignLeft;
    };
    lead(caption, from, named);
    lead(counted, from + named + mostAir, width - named - mostAir);
    SetOff(strip, totalStyle, from - side, 20);
    to.next.tie = fast;
    to.Emit(std::move(strip));
}
}
