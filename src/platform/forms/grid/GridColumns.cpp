#include "platform/forms/grid/GridColumns.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/grid/GridHeader.h"
#include "platform/forms/grid/Lines.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QListWidget>
#include <QPushButton>
#include <array>
#include <numeric>

using namespace entity;

namespace {
constexpr int beside = 14;               // the room left and right of a text
constexpr int name = 110, most = 300;    // from here on a text counts as a name, which may be cut; none asks for more
constexpr int person = 170;              // nearly every name of a person fits into it
constexpr int arrow = 28;                // of a list, in the cell that is typed into
constexpr int leastEmpty = 54;           // what remains of a column without values: a short caption

// Adding up the widths of letters is never too small and much faster than measuring every text.
class Ruler {
public:
    explicit Ruler(bool strong) : metrics(look::Font(13, strong)) {}
    double Width(const QString& text) const
    {
        double width = 0;
        for (const QChar c : text) {
            if (c.unicode() >= letters.size()) return metrics.horizontalAdvance(text);
            double& letter = letters[c.unicode()];
            if (letter == 0) letter = metrics.horizontalAdvance(c);
            width += letter;
        }
        return width;
    }

private:
    QFontMetricsF metrics;
    mutable std::array<double, 0x180> letters{};    // measured when first met: one that the font lacks has all other fonts searched
};

const Ruler& TheRuler(bool strong = true)
{
    static const Ruler semibold(true), regular(false);
    return strong ? semibold : regular;
}

// How long the longest may be for all to fit: only they give way, the others stay whole.
int Longest(std::vector<int> widths, int room)
{
    std::sort(widths.begin(), widths.end());
    int others = int(widths.size());
    for (int width : widths) {
        if (width * others >= room) break;
        room -= width;
        --others;
    }
    return room / std::max(others, 1);
}

// How long the first name and the others may be. The first is mostly the one by which a record is looked for, so it gives way after
// addresses and the like, down to what nearly all people's names need.
std::pair<int, int> Limits(const std::vector<int>& widths, int room)
{
    const std::vector<int> others(widths.begin() + 1, widths.end());
    const int alike = Longest(widths, room), first = std::min(widths[0], person), all = std::accumulate(others.begin(), others.end(), 0);
    if (alike >= first) return {alike, alike};
    if (all <= room - first) return {room - all, most};    // the others need not give way
    if (const int longest = Longest(others, room - first); longest >= name) return {first, longest};
    int left = room;
    for (const int width : others) left -= std::min(width, name);
    return left >= name ? std::pair(left, name) : std::pair(alike, alike);
}

// The width of the widest value in a column. Of amounts and counts, the largest and the smallest need most.
class Widest {
public:
    Widest(const Lines& lines, int column)
        : lines(lines), column(column), field(lines.Columns()[size_t(column)]), ruler(TheRuler(field.press || (field.colour && field.colour->strong)))
    {
        const Type type = lines.ColumnType(column);
        if (field.Is(Picture) || field.Is(Ticks) || type == Type::Bit)
            width = field.Is(Picture) ? 13 : 16;
        else
            kind = type == Type::Date ? Dates : lines.IsRight(column) && type != Type::Number ? Numbers : Texts;
    }

    void Take(int row)
    {
        switch (kind) {
        case Fixed: return;
        case Texts: width = std::max(width, ruler.Width(lines.Text(row, column))); return;
        case Dates:
            if (width == 0 && !lines.Value(row, column).isNull()) width = ruler.Width("28/08/2028");
            return;
        case Numbers:
            const QVariant& value = lines.Value(row, column);
            const double number = value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToDouble() : value.toDouble();
            if (least.row < 0 || number < least.number) least = {number, row};
            if (largest.row < 0 || number > largest.number) largest = {number, row};
        }
    }

    double Width() const
    {
        if (kind != Numbers) return width;
        double widest = TheRuler().Width(lines.Total(column));
        for (const int row : {least.row, largest.row})
            if (row >= 0) widest = std::max(widest, ruler.Width(lines.Text(row, column)));
        return widest;
    }

private:
    const Lines& lines;
    const int column;
    const Field& field;
    const Ruler& ruler;
    enum { Fixed, Dates, Numbers, Texts } kind = Fixed;
    double width = 0;
    struct {
        double number = 0;
        int row = -1;
    } least, largest;
};
}

GridColumns::GridColumns(Lines& lines, GridHeader& header) : lines(lines), header(header), content(lines.Columns().size()), own(content) {}

void GridColumns::Measure()
{
    const int count = lines.Set() ? lines.Set()->Count() : 0;
    std::vector<Widest> widest;
    for (int c = 0; c < int(content.size()); ++c) widest.emplace_back(lines, c);
    for (int row = 0; row < count; ++row)    // row by row, as the values lie in memory
        for (Widest& column : widest) column.Take(row);
    for (int c = 0; c < int(content.size()); ++c) {
        const Field& field = lines.Columns()[size_t(c)];
        const bool opensList = IsTypedInto(c) && !field.Is(ReadOnly) && (field.Is(Recalls) || field.pick);
        const int width = int(widest[size_t(c)].Width() + 0.999) + beside + (opensList ? arrow : 0);
        if (const int dots = field.dots)
            content[size_t(c)] = lines.IsRight(c) ? std::max(dots, width) : dots;
        else
            content[size_t(c)] = std::max({content[size_t(c)], width, RoomToType(c)});
    }
}

bool GridColumns::IsTypedInto(int c) const
{
    const RecordSet* set = lines.Set();
    return set && set->ColumnIndex(lines.Columns()[size_t(c)].column) >= 0 && (!set->Table().isEmpty() || set->Sql().isEmpty());
}

// Where records are typed in, a column is as wide as what may come.
int GridColumns::RoomToType(int c) const
{
    if (!IsTypedInto(c)) return 0;
    const Field& field = lines.Columns()[size_t(c)];
    if (field.Is(Wide)) return int(24 * TheRuler().Width("n"));                // A rule will bring a name.
    if (field.Is(ReadOnly) && lines.ColumnType(c) != Type::Money) return 0;    // an amount grows with what is typed beside it
    const double letter = TheRuler().Width("n");
    double widest = 0;
    for (const auto& [text, code] : field.codes) widest = std::max(widest, TheRuler().Width(text));
    if (lines.NamesRecord(c)) return int(20 * letter);
    if (!field.codes.empty()) return int(widest) + 40;
    const ColumnInfo* stored = lines.Set()->Stored(lines.Set()->ColumnIndex(field.column));
    const int length = stored && stored->length ? stored->length : 24;
    switch (lines.ColumnType(c)) {
    case Type::Text: return int(std::min(length, 24) * letter * 0.8) + beside;
    case Type::Money: return int(TheRuler().Width("99,99,999.00")) + beside;
    case Type::Date: return int(TheRuler().Width("28/08/2028")) + 40;
    case Type::Int:
    case Type::Number: return int(TheRuler().Width("999")) + beside;
    default: return 0;
    }
}

bool GridColumns::IsName(int c) const
{
    return !own[size_t(c)] && content[size_t(c)] >= name && !lines.IsRight(c) && lines.ColumnType(c) != Type::DateTime;
}

void GridColumns::Share(int room)
{
    const std::vector<int> shown = Shown();
    std::vector<int> wanted, widths;
    int all = 0, names = 0;
    for (int c : shown) {
        const int text = IsName(c) ? std::min(content[size_t(c)], most) : content[size_t(c)];
        wanted.push_back(own[size_t(c)] ? own[size_t(c)] : std::max({header.CaptionWidth(c), header.ShareOfHeading(c), text}) + header.Lead(c));
        all += wanted.back();
        if (!IsName(c)) continue;
        names += wanted.back();
        widths.push_back(wanted.back());
    }
    whole = all;
    // Where names would be cut, columns without any value give way first, unless the list has to be scrolled anyway. Each gives its part, so
    // that their captions can still be told apart.
    const auto spare = [&](size_t i) {
        const size_t c = size_t(shown[i]);
        return own[c] || content[c] > beside || lines.Columns()[c].Is(Ticks) ? 0 : std::max(0, wanted[i] - leastEmpty);
    };
    int spared = 0;
    for (size_t i = 0; i < shown.size(); ++i) spared += spare(i);
    for (size_t i = 0; i < shown.size() && names > 0 && all > room && all - spared <= room + names / 4; ++i) {
        const int offered = spare(i);
        const int given = offered ? int(std::min<qint64>(offered, (qint64(offered) * (all - room) + spared - 1) / spared)) : 0;
        wanted[i] -= given;
        all -= given;
        spared -= offered;
    }
    int left = std::min(room - all, names);    // no name gets more than twice its room
    if (left < -names / 4) left = 0;           // it has to be scrolled anyway
    const auto [first, longest] = left < 0 ? Limits(widths, names + left) : std::pair(0, 0);
    bool isFirst = true;
    for (size_t i = 0; i < shown.size() && left > 0; ++i) {    // a long text that would be cut comes first
        const int cut = IsName(shown[i]) ? std::clamp(content[size_t(shown[i])] - most, 0, left) : 0;
        wanted[i] += cut;
        names += cut;
        left -= cut;
    }
    for (size_t i = 0; i < shown.size(); ++i) {
        if (IsName(shown[i]) && left < 0) wanted[i] = std::min(wanted[i], std::exchange(isFirst, false) ? first : longest);
        if (IsName(shown[i]) && left > 0) {
            const int part = int(qint64(left) * wanted[i] / names);
            names -= wanted[i];
            wanted[i] += part;
            left -= part;
        }
        header.resizeSection(shown[i], wanted[i]);
    }
}

void GridColumns::SetWidth(int column, int width) { own[size_t(column)] = width; }

void GridColumns::Move(int column, int before)
{
    const int from = header.visualIndex(column), to = before < 0 ? header.count() : header.visualIndex(before);
    header.moveSection(from, to > from ? to - 1 : to);
}

void GridColumns::SetShown(int column, bool shown)
{
    if (lines.Chosen().hidden[size_t(column)] == !shown) return;
    Lines::Choice choice = lines.Chosen();
    SetHidden(choice, column, !shown);
    lines.Choose(choice);
}

// A filter that nobody sees would leave out rows that everybody takes to be there.
void GridColumns::SetHidden(Lines::Choice& choice, int column, bool hidden)
{
    choice.hidden[size_t(column)] = hidden;
    header.setSectionHidden(column, hidden);
    if (!hidden) return;
    choice.filters[size_t(column)].clear();
    header.ClearFilter(column);
}

std::vector<int> GridColumns::Shown() const
{
    std::vector<int> shown;
    for (int v = 0; v < header.count(); ++v)
        if (const int column = header.logicalIndex(v); !header.isSectionHidden(column)) shown.push_back(column);
    return shown;
}

void GridColumns::Choose(QWidget* parent)
{
    Dialog dialog("Customize", parent);
    auto* list = new QListWidget;
    list->setDragDropMode(QAbstractItemView::InternalMove);
    for (int v = 0; v < header.count(); ++v) {
        const int column = header.logicalIndex(v);
        const Field& field = lines.Columns()[size_t(column)];
        if (field.Is(Ticks) || field.caption.trimmed().isEmpty()) continue;
        auto* item = new QListWidgetItem(lines.Caption(column), list);
        item->setData(Qt::UserRole, column);
        item->setCheckState(lines.Chosen().hidden[size_t(column)] ? Qt::Unchecked : Qt::Checked);
        item->setFlags(item->flags() & ~Qt::ItemIsDropEnabled);
    }
    list->setCurrentRow(0);
    dialog.content->addWidget(list);
    auto* moves = new QHBoxLayout;
    for (int by : {-1, 1}) {
        QPushButton* move = look::Button(Tr(by < 0 ? "Move Up" : "Move Down"), by < 0 ? "rising" : "falling", look::Flat);
        QObject::connect(move, &QPushButton::clicked, list, [list, by] {
            const int row = list->currentRow(), to = std::clamp(row + by, 0, list->count() - 1);
            list->insertItem(to, list->takeItem(row));
            list->setCurrentRow(to);
        });
        moves->addWidget(move);
    }
    moves->addStretch();
    dialog.content->addLayout(moves);
    dialog.AddButton("&OK", QDialog::Accepted, true);
    dialog.AddButton("&Cancel", QDialog::Rejected);
    dialog.resize(340, 620);
    if (dialog.exec() != QDialog::Accepted) return;

    Lines::Choice choice = lines.Chosen();
    for (int i = 0; i < list->count(); ++i) {
        const int column = list->item(i)->data(Qt::UserRole).toInt();
        Move(column, -1);
        SetHidden(choice, column, list->item(i)->checkState() != Qt::Checked);
    }
    lines.Choose(choice);
}

// ---- kept for the user: "Name:186", "-City" (hidden), "-DOC" (falling)

QStringList GridColumns::Orders(bool groups) const
{
    QStringList texts;
    for (const auto& [column, falling] : groups ? lines.Chosen().groups : lines.Chosen().sorts)
        texts << (falling ? "-" : "") + lines.Columns()[size_t(column)].column;
    return texts;
}

void GridColumns::Keep(const QString& name) const
{
    QStringList columns;
    for (int v = 0; v < header.count(); ++v) {
        const size_t c = size_t(header.logicalIndex(v));
        columns << (lines.Chosen().hidden[c] ? "-" : "") + lines.Columns()[c].column + (own[c] ? ':' + QString::number(own[c]) : QString());
    }
    WriteRegValue("Grid/" + name + "Columns", columns);
    WriteRegValue("Grid/" + name + "Sorting", Orders(false));
    WriteRegValue("Grid/" + name + "Groups", Orders(true));
}

void GridColumns::Restore(const QString& name)
{
    const Fields& fields = lines.Columns();
    Lines::Choice choice = lines.Chosen();
    std::vector<int> order;
    const auto find = [&](const QString& column) {
        for (int c = 0; c < int(fields.size()); ++c)
            if (fields[size_t(c)].column == column && std::find(order.begin(), order.end(), c) == order.end()) return c;
        return -1;
    };
    for (const QString& kept : ReadRegValue("Grid/" + name + "Columns", QStringList()).toStringList()) {
        const bool hidden = kept.startsWith('-');
        const int c = find(kept.mid(hidden).section(':', 0, 0));
        if (c < 0) continue;
        order.push_back(c);
        choice.hidden[size_t(c)] = hidden;
        own[size_t(c)] = kept.section(':', 1).toInt();
    }
    for (int c = 0; c < int(fields.size()); ++c)    // a new one stands behind the one it was declared behind
        if (std::find(order.begin(), order.end(), c) == order.end())
            order.insert(c ? std::find(order.begin(), order.end(), c - 1) + 1 : order.begin(), c);
    for (int c : order) Move(c, -1);
    order.clear();
    for (bool groups : {false, true})
        for (const QString& kept : ReadRegValue("Grid/" + name + (groups ? "Groups" : "Sorting"), QStringList()).toStringList())
            if (const int c = find(kept.mid(kept.startsWith('-'))); c >= 0)
                (groups ? choice.groups : choice.sorts).push_back({c, kept.startsWith('-')});
    for (int c = 0; c < int(fields.size()); ++c) header.setSectionHidden(c, choice.hidden[size_t(c)]);
    lines.Choose(choice);
}
