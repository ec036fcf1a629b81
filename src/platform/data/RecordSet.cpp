/*
 * Holds the rows of one query in memory as a table model and remembers what became of each since
 * it was read. Open runs the query through Read, which prepares the new rows aside and then swaps
 * them in. Edits pass through Set, Add, Append and Remove, and Post checks a row when its editing
 * ends. Removed records move to `removed` or `gone` instead of being destroyed, because Rows and
 * undo steps point to them. With a host, edits and readings also leave a step in its undo log that
 * can reverse them.
 */
#include "platform/data/RecordSet.h"
#include "platform/data/Record.h"
#include "platform/data/TextLength.h"
#include "platform/data/UndoLog.h"
#include "platform/system/Try.h"
#include <QDateTime>
#include <QScopedValueRollback>
#include <QSqlError>
#include <QSqlField>
#include <QSqlRecord>
#include <deque>
#include <map>
#include <ranges>
#include <set>

namespace {
// Row::Amount reads whole numbers too, such as a count.
[[maybe_unused]] const bool readsWholeNumbers = QMetaType::registerConverter<int, Money>();
}

// While it lives, the module that hears of a change can ask where that began.
struct RecordSet::Telling {
    // Changes nest, as when a rule sets another column: the inner one marks its own place, and the
    // destructor puts the outer one back. Without a host nothing is marked.
    explicit Telling(Host* host) : host(host), outer(host ? std::exchange(host->undo->began, host->undo->Now()) : 0) {}
    ~Telling()
    {
        if (host) host->undo->began = outer;
    }
    Telling(const Telling&) = delete;

    Host* host;
    UndoLog::Place outer;
};

RecordSet::RecordSet(Database& db, const QString& sql, const QString& table, Match match)
    : db(db), sql(sql), table(table), info(Schema::Get().Find(table)), match(match)
{
    // An empty table name is allowed, for sets that belong to no table; a wrong one is a mistake
    // of the program.
    if (!table.isEmpty() && !info) throw ProgramFault("There is no table " + table);
}

// Defined here because destroying the records needs the complete Row::Record, which the header
// doesn't have.
RecordSet::~RecordSet() = default;

// All that a new reading replaces.
struct RecordSet::Content {
    std::vector<SetColumn> columns;
    Records rows{}, removed{}, gone{};
    int current = -1;
    // Carries no data: a new one comes with each reading and is swapped together with the rows
    // that belong to it.
    std::shared_ptr<void> reading = std::make_shared<char>();
};

QString RecordSet::Description() const { return !table.isEmpty() ? table : sql.isEmpty() ? "the fields" : sql; }

void RecordSet::AddColumn(const QString& name, Type type, const QVariant& start)
{
    beginResetModel();
    columns.push_back({name, type, nullptr, true, Normal(type, start)});
    for (auto& record : rows) {
        record->values.push_back(columns.back().start);
        // The values as read are compared with the present ones by column index, so both must grow
        // together.
        if (record->asRead) record->asRead->push_back(columns.back().start);
    }
    endResetModel();
}

std::vector<RecordSet::SetColumn> RecordSet::ColumnsOf(const QSqlRecord& result) const
{
    std::vector<SetColumn> found;
    for (int i = 0; i < result.count(); ++i) {
        SetColumn c{result.fieldName(i), Type::Text};
        // Only the first column of a name can be the stored one. In a join that gives Id twice,
        // the second is not tied to the table.
        const bool again =
            std::any_of(found.begin(), found.end(), [&](const SetColumn& o) { return o.name.compare(c.name, Qt::CaseInsensitive) == 0; });
        if (info && !again) c.stored = info->Find(c.name);
        if (c.stored) {
            c.name = c.stored->name;
            c.type = c.stored->type;
        } else if (!Schema::Get().TypeOf(c.name, c.type)) {
            // The driver's type is only a first guess, which FindType settles once the values are
            // there.
            c.unknown = true;
            switch (result.field(i).metaType().id()) {
            case QMetaType::Int:
            case QMetaType::LongLong: c.type = Type::Int; break;
            case QMetaType::Double: c.type = Type::Money; break;
            case QMetaType::QDate: c.type = Type::Date; break;
            case QMetaType::QDateTime: c.type = Type::DateTime; break;
            case QMetaType::QByteArray: c.type = Type::Blob; break;
            default: break;
            }
        }
        found.push_back(std::move(c));
    }
    // Columns made by AddColumn outlive a new reading. They must come last, since Read fills the
    // query's columns by position and gives the rest their start values.
    for (const SetColumn& c : columns)
        if (c.extra) found.push_back(c);
    return found;
}

// SQLite gives a result column the type of its first value, which may be null or a whole 0 in a column of amounts, and has dates as texts.
void RecordSet::FindType(SetColumn& column, size_t index, Records& records) const
{
    static const QRegularExpression date(R"(^\d{4}-\d\d-\d\d$)"), moment(R"(^\d{4}-\d\d-\d\d \d\d:\d\d:\d\d$)");
    if (!db.IsServer()) {
        std::set<Type> seen;
        for (const auto& record : records) {
            if (seen.contains(Type::Text)) break;    // which all others can be shown as
            const QVariant& value = record->values[index];
            // A null tells nothing about the type; a column of nulls alone keeps the driver's
            // guess.
            if (value.isNull()) continue;
            const int is = value.typeId();
            if (is != QMetaType::QString)
                seen.insert(is == QMetaType::Double ? Type::Money : is == QMetaType::QByteArray ? Type::Blob : Type::Int);
            else
                seen.insert(value.toString().contains(date) ? Type::Date : value.toString().contains(moment) ? Type::DateTime : Type::Text);
        }
        // Whole numbers among amounts count as amounts: 0 and 12.5 make a Money column. Other
        // mixtures, such as dates with moments, become text.
        if (seen.contains(Type::Money)) seen.erase(Type::Int);
        if (!seen.empty()) column.type = seen.size() == 1 ? *seen.begin() : Type::Text;
    }
    if ((column.type == Type::Date || column.type == Type::DateTime) && !takesAnyColumn)
        reportFault("The column " + column.name + " holds dates and needs a line in schema/words.tsv: " + sql);
    // Read left these values as the driver gave them, because the types had to be seen first.
    for (auto& record : records) record->values[index] = Normal(column.type, record->values[index]);
}

// Replaces just the rows with this value in the column, without reading the whole list. Rows 4 and
// 6 of a list go, and what the query now gives for them is put in from place 4 on. There may be
// more or fewer rows than before, or none.
void RecordSet::ReadAgain(const QString& column, const QVariant& value)
{
    Values values = opensWith;
    values.push_back({"onlyThis", value});
    QSqlQuery query = db.Run("select * from (" + sql + ") as listed where " + column + " = :onlyThis", values);
    const size_t at = size_t(ColumnIndex(column));
    int place = Count();
    std::deque<const Row::Record*> before;    // What stands beside their stored columns, such as a tick, stays.
    // Goes backwards so that a removal doesn't shift the rows still to be looked at, and `place`
    // ends at the first match. Without a match the new rows go to the end.
    for (int i = Count() - 1; i >= 0; --i) {
        if (rows[size_t(i)]->values[at] != value) continue;
        beginRemoveRows({}, i, i);
        gone.push_back(std::move(rows[size_t(i)]));
        // Put in front, because the loop runs backwards: the first old row must lend its ticks to
        // the first new one. The record itself lives on in `gone`.
        before.push_front(gone.back().get());
        rows.erase(rows.begin() + (place = i));
        endRemoveRows();
    }
    for (size_t nth = 0; query.next(); ++place, ++nth) {
        const Row::Record* old = nth < before.size() ? before[nth] : nullptr;
        auto record = std::make_unique<Row::Record>();
        // Only the query's columns advance `i`; this counts on the query giving them in the same
        // order as at the last reading.
        for (int i = 0; const SetColumn& c : columns)
            record->values.push_back(!c.extra ? Normal(c.type, query.value(i++)) : old ? old->values[record->values.size()] : c.start);
        // Completed before it is inserted, so that a view doesn't measure or paint half a row.
        Complete({{this, record.get()}});
        beginInsertRows({}, place, place);
        rows.insert(rows.begin() + place, std::move(record));
        endInsertRows();
    }
    current = std::min(current, Count() - 1);
}

void RecordSet::Complete(const std::vector<Row>& read) const
{
    // The whole batch comes first, so readRow can build on what readRows filled in.
    if (readRows) readRows(read);
    for (const Row& row : read)
        if (readRow) readRow(row);
}

void RecordSet::Clear()
{
    // The columns stay, but all records go, including the removed ones, and no undo step is noted.
    beginResetModel();
    rows.clear();
    removed.clear();
    gone.clear();
    reading = std::make_shared<char>();
    current = -1;
    endResetModel();
}

void RecordSet::Open(const Values& values) { Read(values, 0); }
// Stays on the same line number where there still is one, while Open begins at the first. The copy
// keeps the argument apart from opensWith, which Read assigns.
void RecordSet::Reopen() { Read(Values(opensWith), current); }

void RecordSet::Read(const Values& values, int stood)
{
    QSqlQuery query = sql.isEmpty() ? QSqlQuery() : db.Run(sql, values);    // rows that are never stored
    std::vector<SetColumn> found = ColumnsOf(query.record());
    const size_t read = size_t(query.record().count());
    Records fresh;
    while (query.next()) {
        auto record = std::make_unique<Row::Record>();
        record->values.reserve(found.size());
        // An unknown column keeps the driver's own value, whose type FindType needs to see.
        for (size_t i = 0; i < read; ++i)
            record->values.push_back(found[i].unknown ? query.value(int(i)) : Normal(found[i].type, query.value(int(i))));
        for (size_t i = read; i < found.size(); ++i) record->values.push_back(found[i].start);
        fresh.push_back(std::move(record));
    }
    if (!sql.isEmpty() && query.lastError().isValid()) db.Fail(query);    // half a list must not pass for a whole one
    for (size_t i = 0; i < read; ++i)
        if (found[i].unknown) FindType(found[i], i, fresh);
    if (readRow || readRows) {
        // This may ask the server. While a window waits for it, the list behind is painted with the rows that it has; they also stay if it fails.
        const QScopedValueRollback completing(columns, found);
        std::vector<Row> all;
        for (auto& record : fresh) all.push_back({this, record.get()});
        Complete(all);
    }
    opensWith = values;
    isOpen = true;
    // Takes the new columns in and, after the exchange, holds the former content. The undo step
    // swaps the two, so running it again would bring the new reading back.
    const auto former = std::make_shared<Content>(found);
    beginResetModel();
    Exchange(*former);
    rows = std::move(fresh);
    current = std::min(std::max(stood, 0), Count() - 1);
    endResetModel();    // This lets a screen choose another current row.
    if (host)
        host->undo->Note([this, former] {
            beginResetModel();
            Exchange(*former);
            endResetModel();
        });
}

// Whatever member a new reading replaces must be swapped here too, or undo would join old rows
// with new columns.
void RecordSet::Exchange(Content& other)
{
    std::swap(columns, other.columns);
    std::swap(rows, other.rows);
    std::swap(removed, other.removed);
    std::swap(gone, other.gone);
    std::swap(reading, other.reading);
    std::swap(current, other.current);
}

void RecordSet::OpenBy(const QString& other, const Values& values)
{
    // Reads with another query just once: the set's own query and values come back afterwards,
    // even after an error, so that Reopen uses them.
    const QScopedValueRollback query(sql, other);
    const QScopedValueRollback own(opensWith);
    Open(values);
}

int RecordSet::ColumnIndex(Name column) const
{
    // An exact name wins over an earlier one in other case: among "id" and "Id", "Id" gives 1,
    // while "ID" gives 0 in the second loop.
    for (size_t i = 0; i < columns.size(); ++i)
        if (columns[i].name.size() == column.size() && QAnyStringView::equal(columns[i].name, column)) return int(i);
    for (size_t i = 0; i < columns.size(); ++i)
        if (columns[i].name.size() == column.size() && QAnyStringView::compare(columns[i].name, column, Qt::CaseInsensitive) == 0) return int(i);
    return -1;
}

size_t RecordSet::ExistingColumn(Name column) const
{
    const int index = ColumnIndex(column);
    if (index < 0) throw ProgramFault("There is no column " + column.toString() + " in " + Description());
    return size_t(index);
}

std::vector<Row> RecordSet::Rows()
{
    // The list is a copy, so a caller may add or remove rows while going through it.
    std::vector<Row> all;
    for (auto& record : rows) all.push_back({this, record.get()});
    return all;
}

int RecordSet::IndexOf(Row row) const
{
    // Gives -1 for a removed row as well, which is how Remove ignores a second call.
    if (row.IsStale()) return -1;
    const auto found = std::find_if(rows.begin(), rows.end(), [&](const auto& r) { return r.get() == row.record; });
    return found == rows.end() ? -1 : int(found - rows.begin());
}

Row RecordSet::Find(const Values& values)
{
    // Wanted values take the column's type before they are compared, and texts match without
    // regard to case. An unknown column throws, and no wanted values at all match the first row.
    std::vector<std::pair<size_t, QVariant>> wanted;
    for (const auto& [name, value] : values) {
        const size_t column = ExistingColumn(name);
        wanted.push_back({column, Normal(columns[column].type, value)});
    }
    const auto same = [](const QVariant& a, const QVariant& b) {
        return a.typeId() == QMetaType::QString && b.typeId() == QMetaType::QString ? a.toString().compare(b.toString(), Qt::CaseInsensitive) == 0
                                                                                    : a == b;
    };
    for (auto& record : rows)
        if (std::all_of(wanted.begin(), wanted.end(), [&](const auto& w) { return same(record->values[w.first], w.second); }))
            return {this, record.get()};
    return {};
}

Row RecordSet::Add(const Values& start)
{
    if (info &&
        std::none_of(columns.begin(), columns.end(), [](const SetColumn& c) { return c.stored; })) {    // never opened: the table's own columns
        for (const ColumnInfo& c : info->columns) columns.push_back({c.name, c.type, &c});
    }
    std::vector<QVariant> values;
    // The dictionary's start value, or that of an added column, comes first; what the caller gives
    // then replaces it.
    for (const SetColumn& c : columns) values.push_back(c.stored ? c.stored->start : c.start);
    for (const auto& [name, value] : start) {
        const size_t column = ExistingColumn(name);
        values[column] = Normal(columns[column].type, value);
    }
    // A removed row of this set that is awaited, and holds just what the new line would begin
    // with, comes back in place of a fresh record.
    if (host)
        for (const Row& row : host->undo->awaited | std::views::reverse)    // The first to come is the last to go.
            if (row.set == this && row.IsRemoved() && row.record->values == values) return Begin(TakeGone(row));
    auto record = std::make_unique<Row::Record>();
    record->values = std::move(values);
    return Begin(std::move(record));
}

Row RecordSet::Begin(std::unique_ptr<Row::Record> record)
{
    static_cast<Row::Standing&>(*record) = {Row::Record::New, true};
    // While this holds, Set doesn't mark the row as touched. A line that newRow filled but nobody
    // typed into is therefore no change for IsChanged.
    record->isBeginning = true;
    const Row row{this, record.get()};
    const Telling telling(host);
    beginInsertRows({}, Count(), Count());
    rows.push_back(std::move(record));
    // Set before the insertion is announced, so that listeners already find the new line as the
    // current one.
    current = Count() - 1;
    NoteLines(current, {row.record}, &RecordSet::gone, {Row::Record::Removed});
    try {
        endInsertRows();    // A list measures the line, and may ask a server for its names.
        if (newRow) newRow(row);
    } catch (...) {    // Half a row, such as one without its key, must not stay.
        // Both hooks are off for this removal: a check could refuse it, and rules would run on an
        // unfinished row.
        const QScopedValueRollback noCheck(beforeRemove, {}), noRules(afterRemove, {});
        Remove(row);
        throw;
    }
    row.Live().isBeginning = false;
    return row;
}

void RecordSet::Append(const QStringList& names, const std::vector<QVariantList>& added)
{
    // Qt's beginInsertRows must not get an empty range. Unlike Add, this runs neither newRow nor
    // rules, so it suits many rows at once; each list needs a value for every name.
    if (added.empty()) return;
    std::vector<QVariant> start;
    for (const SetColumn& c : columns) start.push_back(c.stored ? c.stored->start : c.start);
    std::vector<size_t> places;
    for (const QString& name : names) places.push_back(ExistingColumn(name));
    beginInsertRows({}, Count(), Count() + int(added.size()) - 1);
    for (const QVariantList& values : added) {
        Row::Record& record = *rows.emplace_back(std::make_unique<Row::Record>());
        record.values = start;
        record.touched = !sql.isEmpty();    // Rows that are never stored count as read, not as a change.
        record.state = record.touched ? Row::Record::New : Row::Record::Stored;
        for (size_t i = 0; i < places.size(); ++i) record.values[places[i]] = Normal(columns[places[i]].type, values[qsizetype(i)]);
    }
    // The current row stays where it was; only an empty list moves to its first line.
    current = std::max(current, 0);
    endInsertRows();
    std::vector<Row::Record*> lines;
    for (size_t i = rows.size() - added.size(); host && i < rows.size(); ++i) lines.push_back(rows[i].get());
    NoteLines(Count() - int(added.size()), std::move(lines), &RecordSet::gone, {Row::Record::Removed});
}

void RecordSet::Set(Row row, size_t column, const QVariant& value)
{
    const SetColumn& c = columns[column];
    // Changes to the query's columns are passed over silently in this mode, without an error.
    if (onlyExtra && !c.extra) return;
    QVariant now = Normal(c.type, value);
    QVariant& place = row.Live().values[column];
    // Nullness is compared apart, because a null text and an empty one count as equal.
    if (now == place && now.isNull() == place.isNull()) return;
    const Telling telling(host);
    const Row::Standing before = row.Live();
    if (!c.extra || (sql.isEmpty() && !onlyExtra)) {    // ticks and figures are no change, but rows that are never stored are typed all the same
        // The copy must be made before the value is exchanged below. Thanks to it, 5 changed to 7
        // and back to 5 is no change.
        if (!row.Live().asRead && row.Live().state == Row::Record::Stored)
            row.Live().asRead = std::make_unique<std::vector<QVariant>>(row.Live().values);
        row.Live().editing = true;
        row.Live().touched |= !row.Live().isBeginning;
    }
    const QVariant old = std::exchange(place, std::move(now));
    if (host)
        host->undo->Note([this, row, column, other = old, standing = before]() mutable {
            // Each run swaps the value and the standing with those kept, so the same step serves
            // in both directions.
            std::swap(row.record->values[column], other);
            std::swap(static_cast<Row::Standing&>(*row.record), standing);
            TellOf(row, int(column));
        });
    TellOf(row, int(column));
    if (changed) changed(row, QString(c.name), old);    // A rule may read the set anew, which replaces its columns.
}

// A long list would look for the row too long; the screen paints it anew when the change is over.
void RecordSet::TellOf(Row row, int column)
{
    if (const int line = rows.size() < 50 ? IndexOf(row) : -1; line >= 0) emit dataChanged(index(line, column), index(line, column));
}

void RecordSet::CheckValues(Row row) const
{
    for (size_t i = 0; i < columns.size(); ++i) {
        const ColumnInfo* c = columns[i].stored;
        if (!c) continue;
        const QVariant& value = row.Live().values[i];
        const QString text = value.typeId() == QMetaType::QString ? value.toString() : QString();
        // An empty text passes in a required column if the dictionary gives that column a start
        // value; a null never does.
        if (c->required && (value.isNull() || (c->type == Type::Text && text.isEmpty() && !c->start.isValid())))
            throw DatabaseError{captionOf(c->name) + " must have a value", c->name};
        if (c->length && text.size() > c->length) RefuseTooLong(*c, text, captionOf(c->name));
        if (text.contains(QChar(0))) throw DatabaseError{captionOf(c->name) + " holds a character that can't be stored", c->name};
        // Only a changed value is refused, so an old one that is out of range doesn't block the
        // other edits of its row.
        if (IsOutOfRange(value) && row.Changed(c->name)) throw DatabaseError{captionOf(c->name) + " is out of range", c->name};
    }
}

void RecordSet::Post(Row row)
{
    // A row that isn't being edited is left alone, so a second Post neither checks it nor runs
    // beforePost again.
    if (!row || !row.Live().editing) return;
    // Runs before the check, so that values it fills in are checked too. If either throws, the row
    // remains in editing and the next Post tries again.
    if (beforePost) beforePost(row);
    CheckValues(row);
    row.Live().editing = false;
}

void RecordSet::Remove(Row row)
{
    const int line = IndexOf(row);
    if (line < 0) return;
    // May refuse by throwing, while nothing has been changed yet.
    if (beforeRemove) beforeRemove(row);
    const Telling telling(host);
    const Row::Standing before = row.Live();
    beginRemoveRows({}, line, line);
    auto record = std::move(rows[size_t(line)]);
    rows.erase(rows.begin() + line);
    // A stored row goes to `removed`, which counts as a change. One that was never stored goes to
    // `gone`, so adding a line and removing it again leaves the set unchanged.
    const bool stored = record->state == Row::Record::Stored;
    record->state = Row::Record::Removed;
    record->editing = false;
    (stored ? removed : gone).push_back(std::move(record));
    current = std::min(current, Count() - 1);
    endRemoveRows();
    NoteLines(line, {row.record}, stored ? &RecordSet::removed : &RecordSet::gone, before);
    if (afterRemove) afterRemove(row);
}

bool RecordSet::IsChanged() const
{
    return !removed.empty() || std::ranges::any_of(rows, [&](const auto& r) {
        return r->state == Row::Record::New ? r->touched : HasOtherValues(*r, columns, sql.isEmpty());
    });
}

// Neither index is checked, so both must lie within the set.
const QVariant& RecordSet::Value(int row, int column) const { return rows[size_t(row)]->values[size_t(column)]; }

QVariant RecordSet::data(const QModelIndex& index, int role) const
{
    if (role != Qt::DisplayRole && role != Qt::EditRole) return {};
    const QVariant& value = rows[size_t(index.row())]->values[size_t(index.column())];
    // Only the display gets an amount as text; for editing the Money itself is handed out.
    return role == Qt::DisplayRole && value.typeId() == qMetaTypeId<Money>() ? QVariant(value.value<Money>().ToText()) : value;
}

QVariant RecordSet::headerData(int section, Qt::Orientation orientation, int role) const
{
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? QVariant(ColumnCaption(ColumnName(section))) : QVariant();
}

QVariantList KeysOf(const std::vector<Row>& rows, Name column)
{
    // Gives the keys in rising order and each one once: 7, 3, 7 becomes 3, 7.
    std::set<int> keys;
    for (const Row& row : rows)
        if (row.Has(column)) keys.insert(row.Int(column));
    return {keys.begin(), keys.end()};
}
