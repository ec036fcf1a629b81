/*
 * Filters, sorts and groups the row numbers of a record set and serves the result to a Qt view as
 * a table model. Show attaches a set; Build then runs Filter, Sort and, if groups are chosen,
 * AddGroups, which hand their results on through `rows`, `groups` and `lines`. Line numbers and
 * group indexes hold only until the next Build, so Build has to run between the begin and end
 * calls that tell the view of a change. The choice and the paths of closed groups outlive it. Text
 * supplies what is shown, searched and grouped by, and Figure the counts and sums.
 */
#include "platform/forms/grid/Lines.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"

using namespace entity;

namespace {
// What a value is sorted by: nothing first, then numbers and dates, then texts without regard to case.
struct SortKey {
    bool isText = false;
    // Minus infinity puts a missing value before the smallest number and the earliest date.
    double number = -std::numeric_limits<double>::infinity();
    QString text{};
    auto operator<=>(const SortKey& other) const
    {
        if (isText != other.isText) return isText <=> other.isText;
        if (number != other.number) return number < other.number ? std::strong_ordering::less : std::strong_ordering::greater;
        // Decides between texts, whose number is 0 throughout, and between digits of equal value:
        // "07" and "7" are both 7, and "07" comes first.
        return text.compare(other.text) <=> 0;
    }
};

// Whether a word of it begins with this: "male" is no word of "Female".
bool HasWord(const QString& shown, const QStringMatcher& text)
{
    // Ends at a match that starts the text (0), follows a space or punctuation, or does not exist
    // (-1). In "Female", "male" is found at 2 after an "e"; the search from 3 gives -1.
    qsizetype at = text.indexIn(shown);
    while (at > 0 && !shown[at - 1].isSpace() && !shown[at - 1].isPunct()) at = text.indexIn(shown, at + 1);
    return at >= 0;
}

SortKey KeyOf(const QVariant& value)
{
    if (value.isNull()) return {};
    switch (value.typeId()) {
    case QMetaType::QString: {
        const QString text = value.toString();
        // At most 15 digits, which a double still holds exactly; longer runs of digits sort as
        // text. An empty text passes this test too, hence the check before the result is used.
        bool isNumber = text.size() < 16 && std::all_of(text.begin(), text.end(), [](QChar c) { return c >= '0' && c <= '9'; });
        if (text.isEmpty()) return {};
        return isNumber ? SortKey{false, text.toDouble(), text} : SortKey{true, 0, text.toCaseFolded()};
    }
    case QMetaType::QDate: return {false, double(value.toDate().toJulianDay())};
    case QMetaType::QDateTime: return {false, double(value.toDateTime().toMSecsSinceEpoch())};
    default: return {false, value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToDouble() : value.toDouble()};
    }
}
}

// The parameter hides the member of the same name, so the loop goes through `this->columns`:
// captions are translated in the model's own copy, not in the caller's.
Lines::Lines(const Fields& columns, QObject* parent) : QAbstractTableModel(parent), columns(columns)
{
    choice.filters.resize(columns.size());
    for (Field& f : this->columns) {
        choice.hidden.push_back(f.Is(Hidden));
        QStringList parts = f.caption.split('|');
        // Each part of a caption is translated by itself. "No" as a caption has its own key,
        // because Tr("No") is the answer that GroupText shows for a bit that is not set.
        for (QString& part : parts) part = Tr(part == "No" ? "Column.IDS_0" : part);
        f.caption = parts.join('|');
    }
    // Without a set this gives each column the source -1 and the type Text, so that both can be
    // asked for before Show.
    FindColumns();
}

// Takes null as well, which leaves an empty list. The choice and the closed groups carry over from
// the set shown before.
void Lines::Show(RecordSet* shown)
{
    // Otherwise the old set would go on rebuilding these lines, and a set shown twice would run
    // each handler twice.
    if (set) set->disconnect(this);
    beginResetModel();
    set = shown;
    FindColumns();
    Build();
    endResetModel();
    if (!set) return;

    // A reset may bring other columns, so their places are looked up before the lines are built.
    // The matching beginResetModel comes from modelAboutToBeReset.
    const auto anew = [this] {
        FindColumns();
        Build();
        endResetModel();
    };
    connect(set, &QAbstractItemModel::modelAboutToBeReset, this, [this] { beginResetModel(); });
    connect(set, &QAbstractItemModel::modelReset, this, anew);
    // A line that comes or goes leaves the others, and an editor open in them, where they are.
    connect(set, &QAbstractItemModel::rowsAboutToBeRemoved, this,
            [this](const QModelIndex&, int first, int last) { IsPlain() ? beginRemoveRows({}, first, last) : beginResetModel(); });
    // IsPlain has to answer here as it did before the removal, or the begin and end calls would
    // not match; the choice must therefore not change between the two signals. Only in a plain
    // list are the set's row numbers also the line numbers that the view is told.
    connect(set, &QAbstractItemModel::rowsRemoved, this, [this] {
        Build();
        IsPlain() ? endRemoveRows() : endResetModel();
    });
    connect(set, &QAbstractItemModel::rowsAboutToBeInserted, this,
            [this](const QModelIndex&, int first, int last) { IsPlain() ? beginInsertRows({}, first, last) : beginResetModel(); });
    connect(set, &QAbstractItemModel::rowsInserted, this, [this] {
        Build();
        IsPlain() ? endInsertRows() : endResetModel();
    });
    // A changed row is announced on the line where it stands, without a Build: it keeps its place
    // in order, group and filter until the next one. LineOf gives -1 for a row that is filtered
    // out or in a closed group.
    connect(set, &QAbstractItemModel::dataChanged, this, [this](const QModelIndex& from, const QModelIndex& to) {
        if (const int line = LineOf(from.row()); line >= 0 && from.row() == to.row())
            emit dataChanged(index(line, 0), index(line, columnCount() - 1));
    });
}

void Lines::FindColumns()
{
    sources.assign(columns.size(), -1);
    types.assign(columns.size(), Type::Text);
    for (size_t i = 0; set && i < columns.size(); ++i) {
        // A bit with codes counts as Text, since it shows the words of its codes and not yes or
        // no. A column without a name may lack a source; a named one is reported, but only once
        // the set is open.
        sources[i] = set->ColumnIndex(columns[i].column);
        if (sources[i] >= 0)
            types[i] = set->ColumnType(sources[i]) == Type::Bit && !columns[i].codes.empty() ? Type::Text : set->ColumnType(sources[i]);
        else if (set->IsOpen() && !columns[i].column.isEmpty())
            reportFault("A list shows the column " + columns[i].column + ", which is not in " + set->Description());
    }
}

QString Lines::Caption(int column) const { return QString(columns[size_t(column)].caption).replace('|', ' '); }

bool Lines::IsRight(int column) const
{
    const Type type = ColumnType(column);
    return columns[size_t(column)].codes.empty() && !NamesRecord(column) && (type == Type::Money || type == Type::Number || type == Type::Int);
}

// In the grid of a dialog, a key shows as the name under which a rule has offered it.
bool Lines::NamesRecord(int column) const
{
    const Field& field = columns[size_t(column)];
    return field.pick || (textOf && field.column.endsWith("InternalNo"));
}

// `wanted` needs an entry in `hidden` and `filters` for each column, because Filter reads both by
// column number.
void Lines::Choose(const Choice& wanted)
{
    beginResetModel();
    choice = wanted;
    Build();
    endResetModel();
}

// ---- the lines

bool Lines::IsPlain() const { return choice.groups.empty() && choice.sorts.empty() && !IsFiltered(); }

bool Lines::IsFiltered() const
{
    return !choice.search.isEmpty() || std::any_of(choice.filters.begin(), choice.filters.end(), [](const QString& f) { return !f.isEmpty(); });
}

// The order matters: Sort arranges what Filter let through, and AddGroups finds a group only where
// rows of equal text are neighbours.
void Lines::Build()
{
    lines.clear();
    groups.clear();
    Filter();
    Sort();
    lines.reserve(rows.size());
    if (choice.groups.empty())
        for (int row : rows) lines.push_back({Record, 0, row});
    else
        AddGroups(0, 0, int(rows.size()), {});
}

void Lines::Filter()
{
    rows.clear();
    const int count = set ? set->Count() : 0;
    rows.reserve(size_t(count));
    const QStringMatcher search(choice.search, Qt::CaseInsensitive);    // prepared once for all cells
    std::vector<int> visible;
    std::vector<std::pair<int, QStringMatcher>> filtered;
    for (int c = 0; c < columnCount(); ++c) {
        // The search looks only at visible columns that could hold the text, so "smith" skips a
        // date column. A filter also works on a column that is hidden.
        if (!choice.hidden[size_t(c)] && CanHold(c, choice.search)) visible.push_back(c);
        if (!choice.filters[size_t(c)].isEmpty()) filtered.emplace_back(c, QStringMatcher(choice.filters[size_t(c)], Qt::CaseInsensitive));
    }
    for (int row = 0; row < count; ++row) {
        const auto holds = [&](int c) { return Holds(row, c, search); };
        const auto passes = [&](const auto& filter) {
            const auto& [c, text] = filter;
            // Bits and coded columns match from the beginning of a word, so that "male" does not
            // bring up "Female"; other columns match anywhere in the text.
            const bool isChoice = ColumnType(c) == Type::Bit || !columns[size_t(c)].codes.empty();
            return isChoice ? HasWord(GroupText(row, c), text) : Holds(row, c, text);
        };
        // A row must pass all filters, but the search needs only one column that holds it.
        if (std::all_of(filtered.begin(), filtered.end(), passes) && (choice.search.isEmpty() || std::any_of(visible.begin(), visible.end(), holds)))
            rows.push_back(row);
    }
}

void Lines::Sort()
{
    // The group columns come first, which brings the rows of a group together; the user's sorts
    // then work inside the groups.
    std::vector<Order> orders = choice.groups;
    orders.insert(orders.end(), choice.sorts.begin(), choice.sorts.end());
    if (orders.empty()) return;
    std::vector<std::vector<SortKey>> keys(orders.size());
    for (size_t i = 0; i < orders.size(); ++i) {
        // Indexed by the row's number in the set, not by its place in `rows`, which changes during
        // the sort. Rows that were filtered out keep an unused default key.
        keys[i].resize(size_t(set ? set->Count() : 0));
        const int column = orders[i].column;
        const Field& field = columns[size_t(column)];
        const auto valueOf = [&](int row) {
            if (!field.orderedBy.isEmpty()) return set->At(row).Value(field.orderedBy);
            // Coded columns sort by the words shown, not by the codes behind them.
            return field.codes.empty() ? Value(row, column) : Text(row, column);
        };
        for (int row : rows) keys[i][size_t(row)] = KeyOf(valueOf(row));
    }
    // Stable, so rows that are equal in all orders stay as the set has them. When falling, a
    // smaller key gives true != true, thus false, and the larger one goes first.
    std::stable_sort(rows.begin(), rows.end(), [&](int a, int b) {
        for (size_t i = 0; i < orders.size(); ++i)
            if (const auto order = keys[i][size_t(a)] <=> keys[i][size_t(b)]; order != 0) return (order < 0) != orders[i].falling;
        return false;
    });
}

// Works on the rows from `first` up to but not including `last`, one level per call. With the
// texts Card, Card, Cash, cash, Cash it makes the groups 0 to 2 and 2 to 5, as capitals do not
// count.
void Lines::AddGroups(size_t level, int first, int last, const QStringList& path)
{
    if (level == choice.groups.size()) {
        for (int i = first; i < last; ++i) lines.push_back({Record, quint8(level), rows[size_t(i)]});
        return;
    }
    const int column = choice.groups[level].column;
    while (first < last) {
        const QString value = GroupText(rows[size_t(first)], column);
        int end = first + 1;
        while (end < last && GroupText(rows[size_t(end)], column).compare(value, Qt::CaseInsensitive) == 0) ++end;
        // Kept as a number, not a reference: the inner calls add to `groups` and may move its
        // elements.
        const int group = int(groups.size());
        const QStringList inner = path + QStringList(value.toCaseFolded());
        groups.push_back({inner, value, first, end});
        lines.push_back({Head, quint8(level), group});
        // A closed group leaves only its head, without inner lines or foot. Its range is stored
        // all the same, so RowsBelow still finds its rows.
        if (!closed.contains(inner)) {
            AddGroups(level + 1, first, end, inner);
            if (Has(GroupCount) || Has(GroupSum)) lines.push_back({Foot, quint8(level), group});
        }
        first = end;
    }
}

void Lines::Toggle(int line)
{
    if (At(line).kind == Record) return;
    // Refers into `groups`, which Build clears, so it must not be used after that call. At a foot
    // it leads to the same group as at the head.
    const QStringList& path = groups[size_t(At(line).index)].path;
    beginResetModel();
    if (!closed.remove(path)) closed.insert(path);
    Build();
    endResetModel();
}

void Lines::OpenGroups(int row)
{
    QStringList path;
    bool wasClosed = false;
    for (const Order& group : choice.groups) {
        // Builds the same folded path as AddGroups, from the outermost group inwards. All levels
        // have to be opened, since one closed group hides everything in it.
        path << GroupText(row, group.column).toCaseFolded();
        wasClosed |= closed.remove(path);
    }
    if (wasClosed) Choose(choice);
}

bool Lines::IsOpen(int line) const { return At(line).kind != Head || !closed.contains(groups[size_t(At(line).index)].path); }

// For a line of a group, not a record, whose index would be taken for a group's. The span points
// into `rows` and ends with the next Build.
std::span<const int> Lines::RowsBelow(int head) const
{
    const Group& group = groups[size_t(At(head).index)];
    return std::span(rows).subspan(size_t(group.first), size_t(group.last - group.first));
}

Row Lines::RowAt(int line) const { return line >= 0 && line < Count() && At(line).kind == Record ? set->At(At(line).index) : Row(); }

int Lines::LineOf(int row) const
{
    // A plain list needs no search, as line and row numbers are the same.
    if (IsPlain()) return row < Count() ? row : -1;
    const auto found = std::find_if(lines.begin(), lines.end(), [row](const Line& l) { return l.kind == Record && l.index == row; });
    return found == lines.end() ? -1 : int(found - lines.begin());
}

// ---- texts

const QVariant& Lines::Value(int row, int column) const
{
    // Static, because the caller gets a reference that must outlive this call.
    static const QVariant nothing;
    const int source = sources[size_t(column)];
    return source < 0 ? nothing : set->Value(row, source);
}

QString Lines::Text(int row, int column) const
{
    const Field& field = columns[size_t(column)];
    if (field.Is(Picture) || field.Is(Ticks)) return {};
    if (sources[size_t(column)] < 0) return field.press ? "..." : QString();
    // Comes after the checks for pictures, ticks and missing sources, so `textOf` is not asked
    // about those columns.
    if (textOf) return textOf(field, set->At(row));
    const QVariant& value = Value(row, column);
    return value.typeId() == QMetaType::Bool && field.codes.empty() ? value.toBool() ? Tr("Yes") : QString() : ShownText(field, value);
}

// Goes through the columns until the rows differ and the first has three texts. There must be at
// least one row. Two rows "Miller" are still alike; with "Ulm" and "Bonn" in the next column they
// are told apart, and a third text is added if there is one.
QStringList Lines::Naming(const std::vector<int>& rows) const
{
    constexpr qsizetype enough = 3;
    std::vector<QStringList> texts(rows.size());
    QStringList undated(qsizetype(rows.size()));    // No date names a thing.
    bool areAlike = rows.size() > 1;
    for (int c = 0; c < columnCount() && (areAlike || texts[0].size() < enough); ++c) {
        if (choice.hidden[size_t(c)] || columns[size_t(c)].press || ColumnType(c) == Type::Bit) continue;
        const bool isCount = ColumnType(c) == Type::Int && columns[size_t(c)].codes.empty();    // By itself it says nothing.
        for (size_t i = 0; i < rows.size(); ++i) {
            const QString text = Text(rows[i], c);
            if (!text.isEmpty()) texts[i] << (isCount ? Caption(c) + ' ' + text : text);
            // The line break keeps the columns apart: "ab" and "c" must not equal "a" and "bc".
            // Dates do enter the name, but two rows that differ only in a date still count as
            // alike.
            if (ColumnType(c) != Type::Date) undated[qsizetype(i)] += text + '\n';
        }
        areAlike = areAlike && QSet<QString>(undated.begin(), undated.end()).size() < undated.size();
    }
    QStringList names;
    for (const QStringList& row : texts) names << row.join(", ");
    return names;
}

// Where a row has nothing to say: a filter or a group may ask for just that.
QString Lines::GroupText(int row, int column) const
{
    return ColumnType(column) == Type::Bit && !Value(row, column).toBool() ? Tr("No") : Text(row, column);
}

bool Lines::CanHold(int column, const QString& text) const
{
    const Type type = ColumnType(column);
    if (type == Type::Text || type == Type::Bit || !columns[size_t(column)].codes.empty()) return true;
    // The part of the format after the semicolon is shown for a missing value, so letters may be
    // found there. A text without letters, such as "12.5", may stand in any column.
    const QString ifMissing = columns[size_t(column)].format.section(';', 1);    // "n/a"
    return ifMissing.contains(text, Qt::CaseInsensitive) || std::none_of(text.begin(), text.end(), [](QChar c) { return c.isLetter(); });
}

bool Lines::Holds(int row, int column, const QStringMatcher& text, bool anywhere) const
{
    const auto isIn = [&](const QString& shown) {
        return anywhere ? text.indexIn(shown) >= 0 : shown.startsWith(text.pattern(), Qt::CaseInsensitive);
    };
    // The text is tried as shown first; only then does `remove` take the commas out of this copy,
    // so "1,25" is found as well as "125".
    QString shown = Text(row, column);
    return isIn(shown) || (IsRight(column) && isIn(shown.remove(',')));    // 125000 finds 1,25,000
}

QString Lines::HeadText(int line) const
{
    const Group& group = groups[size_t(At(line).index)];
    return Caption(choice.groups[At(line).level].column) + " :  " + group.value;
}

QVariant Lines::FootValue(int line, int column) const
{
    const Group& group = groups[size_t(At(line).index)];
    // The range takes in the rows of inner groups, even closed ones, whose lines are not shown.
    return Figure(column, GroupCount, GroupSum, group.first, group.last);
}

// Covers the rows that pass the filters, whether or not their groups are open. The `::` is needed
// because the method Count hides the trait.
QVariant Lines::TotalValue(int column) const { return Figure(column, ::Count, Sum, 0, int(rows.size())); }

QVariant Lines::Figure(int column, Trait count, Trait sum, int first, int last) const
{
    const Field& field = columns[size_t(column)];
    // A column with both traits shows the count.
    if (field.Is(count)) return last - first;
    if (!field.Is(sum)) return {};
    const QString unknown = field.format.section(';', 1);    // "n/a" stands for an amount that is not known, and for a total that lacks it.
    Money total;
    for (int i = first; i < last; ++i) {
        const QVariant& value = Value(rows[size_t(i)], column);
        // One missing amount makes the whole total unknown, but only where the format has a text
        // for that.
        if (!unknown.isEmpty() && value.isNull()) return unknown;
        total += Normal(Type::Money, value).value<Money>();
    }
    // Whole numbers are added up as Money too; dividing by the units of 1 turns them back, so 3
    // and 4 give 7.
    return ColumnType(column) == Type::Int ? QVariant(total.Units() / Money(1).Units()) : QVariant::fromValue(total);
}

bool Lines::Has(Trait total) const
{
    // Hidden columns count as well.
    return std::any_of(columns.begin(), columns.end(), [&](const Field& f) { return f.Is(total); });
}

QVariant Lines::data(const QModelIndex& index, int role) const
{
    if (!index.isValid() || (role != Qt::DisplayRole && role != Qt::EditRole)) return {};
    const Line& line = At(index.row());
    switch (line.kind) {
    case Head: return index.column() == 0 ? HeadText(index.row()) : QVariant();
    case Foot: return FootText(index.row(), index.column());
    // An editor gets the raw value, the view the text; heads and feet give the same for both
    // roles.
    default: return role == Qt::EditRole ? Value(line.index, index.column()) : Text(line.index, index.column());
    }
}

QVariant Lines::headerData(int section, Qt::Orientation orientation, int role) const
{
    // Keeps the "|" between the parts of the caption, which Caption replaces with spaces.
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? QVariant(columns[size_t(section)].caption) : QVariant();
}

// The keys pass over the foot of a group.
Qt::ItemFlags Lines::flags(const QModelIndex& index) const
{
    return At(index.row()).kind == Foot ? Qt::NoItemFlags : Qt::ItemIsEnabled | Qt::ItemIsSelectable;
}
