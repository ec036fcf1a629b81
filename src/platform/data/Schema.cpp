/*
 * Reads the data dictionary from the resources and makes from it the lookups by name and the SQL
 * that creates the tables; it also brings values into the one form of their type. The first Get()
 * runs the constructor, which turns each line into a column with TypeOfKind and Normal and then
 * fills the hashes. Afterwards nothing changes, so pointers to tables and columns stay good as
 * long as the schema lives. Statements() writes each column with Definition(), whose defaults
 * Normal() has already converted.
 */
#include "platform/data/Schema.h"
#include "platform/data/Money.h"
#include "platform/system/Resource.h"
#include <QDateTime>
#include <QRegularExpression>

namespace {
// Any varchar is a text, whatever its length. "numeric(9,0)" has no decimals and becomes Int,
// "numeric(9,2)" becomes Money. An unknown kind ends the program.
Type TypeOfKind(const QString& kind)
{
    static const QHash<QString, Type> types{{"int", Type::Int},      {"smallint", Type::Int}, {"bit", Type::Bit},   {"money", Type::Money},
                                            {"text", Type::Text},    {"image", Type::Blob},   {"date", Type::Date}, {"datetime", Type::DateTime},
                                            {"float", Type::Number}, {"years", Type::Int}};
    if (kind.startsWith("varchar")) return Type::Text;
    if (kind.startsWith("numeric")) return kind.endsWith(",0)") ? Type::Int : Type::Money;
    const auto found = types.find(kind);
    if (found == types.end()) qFatal("Unknown column type %s", qPrintable(kind));
    return *found;
}

// Wide enough on the server for all that the built-in engine takes, so that both refuse the same.
QString SqlType(const ColumnInfo& column, bool server)
{
    switch (column.type) {
    case Type::Int: return "integer";
    case Type::Bit: return server ? "smallint" : "integer";
    case Type::Money: return server ? "numeric(19,4)" : "real";
    case Type::Number: return server ? "double precision" : "real";
    // citext and nocase make comparisons ignore case, nocase only for the letters A to Z; a column
    // of kind "text" minds it.
    case Type::Text: return column.kind == "text" ? "text" : server ? "citext" : "text collate nocase";
    case Type::Date: return server ? "date" : "text";
    case Type::DateTime: return server ? "timestamp" : "text";
    case Type::Blob: return server ? "bytea" : "blob";
    }
    return {};
}

// "2024-06-10", with or without a time behind it; Qt's own reader is slower than the query that brings the text.
QDate IsoDate(const QString& text)
{
    if (text.size() < 10 || text[4] != '-' || text[7] != '-') return {};
    const auto number = [&](int from, int to) {
        int n = 0;
        for (int i = from; i < to; ++i) n = text[i].isDigit() ? n * 10 + text[i].digitValue() : -1'000'000;
        return n;
    };
    // A day that doesn't exist, such as 2024-02-30, gives an invalid date here, and Normal makes
    // it null.
    return {number(0, 4), number(5, 7), number(8, 10)};
}

QString Literal(const QVariant& value)
{
    // Quotes are doubled: O'Neil becomes 'O''Neil'. A bool goes through toInt, so true is written
    // as 1, which suits the integer columns that SqlType gives a Bit.
    return value.typeId() == QMetaType::QString     ? '\'' + value.toString().replace('\'', "''") + '\''
           : value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText()
                                                    : QString::number(value.toInt());
}
}

const ColumnInfo* TableInfo::Find(QAnyStringView column) const
{
    for (const ColumnInfo& c : columns)
        if (QAnyStringView::compare(c.name, column, Qt::CaseInsensitive) == 0) return &c;
    return nullptr;
}

std::vector<const ColumnInfo*> TableInfo::Keys() const
{
    std::vector<const ColumnInfo*> keys;
    for (const ColumnInfo& c : columns)
        if (c.key) keys.push_back(&c);
    return keys;
}

const Schema& Schema::Get()
{
    // The constructor must not call anything that comes back to Get(), as ColumnCaption does: the
    // static would be entered again while it is being made.
    static const Schema schema;
    return schema;
}

Schema::Schema()
{
    QSet<QString> differing;    // a name that means one type here and another there says nothing by itself
    for (const QString& line : ResourceLines("schema/tables.tsv")) {
        // Four cells are needed, so a column without flags still ends in a tab.
        const QStringList cells = line.split('\t');
        // The lines of a table must stand together. If its name came up again further down, a
        // second table would begin, and byName would lead to that one only.
        if (tables.empty() || tables.back().name != cells[0]) tables.push_back({cells[0], {}});
        ColumnInfo c{.name = cells[1], .type = TypeOfKind(cells[2]), .kind = cells[2]};
        if (c.kind.startsWith("varchar(")) c.length = c.kind.mid(8).chopped(1).toInt();
        for (const QString& flag : cells[3].split(',', Qt::SkipEmptyParts)) {
            const QString value = flag.section('=', 1);
            if (flag == "key")
                c.key = c.required = true;
            else if (flag == "required")
                c.required = true;
            else if (flag == "unique")
                c.unique = true;
            else if (flag == "documentNo")
                documentHeader = cells[0];
            else if (flag == "index")
                c.index = true;
            else if (flag.startsWith("default="))
                c.start = value.toLower() == "null" ? QVariant() : Normal(c.type, value);
            else if (flag.startsWith("ref="))
                c.refTable = value.section('.', 0, 0), c.refColumn = value.section('.', 1);
            else
                qFatal("Unknown flag %s", qPrintable(flag));
        }
        const QString name = c.name.toLower();
        // `types` holds the latest type met, and a clash is only noted here. Removed at once, the
        // name would come back with the next table that has it.
        if (const auto known = types.constFind(name); known != types.cend() && *known != c.type) differing.insert(name);
        types.insert(name, c.type);
        tables.back().columns.push_back(c);
    }
    for (const QString& name : differing) types.remove(name);
    for (qsizetype i = 0; i < qsizetype(tables.size()); ++i) byName.insert(tables[i].name.toLower(), i);
    // Comes last, so that a word listed there gets its type even if the columns disagree about it
    // or say otherwise.
    for (const QString& line : ResourceLines("schema/words.tsv"))
        types.insert(line.section('\t', 0, 0).toLower(), TypeOfKind(line.section('\t', 1, 1)));
}

const TableInfo* Schema::Find(QAnyStringView table) const
{
    const auto found = byName.find(table.toString().toLower());
    return found == byName.end() ? nullptr : &tables[*found];
}

bool Schema::TypeOf(QAnyStringView column, Type& type) const
{
    const auto found = types.find(column.toString().toLower());
    if (found == types.end()) return false;
    type = *found;
    return true;
}

std::vector<std::pair<const TableInfo*, const ColumnInfo*>> Schema::ReferencesTo(QAnyStringView table) const
{
    std::vector<std::pair<const TableInfo*, const ColumnInfo*>> found;
    for (const TableInfo& t : tables)
        for (const ColumnInfo& c : t.columns)
            if (QAnyStringView::compare(c.refTable, table, Qt::CaseInsensitive) == 0) found.push_back({&t, &c});
    return found;
}

// A reserved word in PostgreSQL. Quoted names keep their case there and others are folded to lower
// case, so "Limit" is written small to be the same name.
QString Schema::Sql(const QString& name) { return name.compare("limit", Qt::CaseInsensitive) == 0 ? "\"limit\"" : name; }

QString Schema::Definition(const ColumnInfo& c, bool server)
{
    // A column whose default is null has an invalid `start` and gets no default clause.
    return Sql(c.name) + ' ' + SqlType(c, server) + (c.required ? " not null" : "") +
           (c.start.isValid() ? " default " + Literal(c.start) : QString()) + (c.unique ? " unique" : "");
}

QStringList Schema::Statements(bool server) const
{
    QStringList all, indexes;
    if (server) all << "create extension if not exists citext";
    QStringList joint;
    for (const QString& line : ResourceLines("schema/indexes.tsv")) {
        const QString table = line.section('\t', 0, 0), columns = line.section('\t', 1);
        indexes << "create index ixj_" + table + " on " + table + " (" + columns + ')';
        joint << table + '.' + columns.section(',', 0, 0);
    }
    for (const TableInfo& t : tables) {
        QStringList lines, keys;
        for (const ColumnInfo& c : t.columns) {
            const QString name = Sql(c.name);
            lines << Definition(c, server);
            if (c.key) keys << name;
            // A joint index on (A, B) also serves a search for A alone, so A gets no index of its
            // own even when flagged.
            if (c.index && !joint.contains(t.name + '.' + c.name))
                indexes << "create index ix_" + t.name + '_' + c.name + " on " + t.name + " (" + name + ')';
        }
        // Each table needs a key column, or the brackets after "primary key" would be empty and
        // the statement would fail.
        all << "create table " + t.name + " (" + lines.join(", ") + ", primary key (" + keys.join(", ") + "))";
    }
    return all + indexes;
}

QString ColumnCaption(const QString& column)
{
    // PostgreSQL names its columns in lower case; the dictionary knows how they are written.
    static const QHash<QString, QString> spelled = [] {
        QHash<QString, QString> names;
        for (const TableInfo& t : Schema::Get().Tables())
            for (const ColumnInfo& c : t.columns) names.insert(c.name.toLower(), c.name);
        return names;
    }();
    QString words;
    for (const QChar c : spelled.value(column.toLower(), column)) {
        // A space goes only between a small letter and a capital, so "VATRate" stays whole.
        if (c.isUpper() && !words.isEmpty() && words.back().isLower()) words += ' ';
        words += c;
    }
    // "AgencyInternalNo" has become "Agency Internal No" by now and ends as "Agency".
    static const QRegularExpression ofKey(" ?Internal No$");
    return words.remove(ofKey);
}

QVariant Normal(Type type, const QVariant& value)
{
    if (value.isNull()) return {};
    const int is = value.typeId();
    switch (type) {
    case Type::Int: {
        if (is == QMetaType::Int) return value;
        if (is == QMetaType::LongLong) return int(value.toLongLong());
        // Units are ten-thousandths, and the division drops the rest: 12.99 is 129,900 units and
        // gives 12.
        if (is == qMetaTypeId<Money>()) return int(value.value<Money>().Units() / 10'000);
        bool good = false;
        const double number = value.toDouble(&good);
        // Decimals are cut off, so "12.7" gives 12; a text that is no number gives null.
        return good ? QVariant(int(number)) : QVariant();
    }
    // Of texts only "1" and "true" count as true, written exactly so.
    case Type::Bit: return is == QMetaType::Bool ? value : QVariant(is == QMetaType::QString ? value == "1" || value == "true" : value.toInt() != 0);
    case Type::Money:
        if (is == qMetaTypeId<Money>()) return value;
        return QVariant::fromValue(is == QMetaType::QString ? Money::FromText(value.toString()) : Money(value.toDouble()));
    case Type::Number: return is == qMetaTypeId<Money>() ? value.value<Money>().ToDouble() : value.toDouble();
    case Type::Text: {
        if (is == qMetaTypeId<Money>()) return value.value<Money>().ToText();
        QString text = value.toString();
        if (!text.endsWith(' ')) return is == QMetaType::QString ? value : QVariant(text);
        while (text.endsWith(' ')) text.chop(1);
        return text;
    }
    case Type::Date: {
        const QDate date = is == QMetaType::QDate || is == QMetaType::QDateTime ? value.toDate() : IsoDate(value.toString());
        return date.isValid() ? QVariant(date) : QVariant();
    }
    case Type::DateTime: {
        // A plain date becomes the start of its day. A text may have a blank where ISO wants a T,
        // as in "2024-06-10 08:30:00".
        QDateTime moment = is == QMetaType::QDateTime ? value.toDateTime()
                           : is == QMetaType::QDate   ? value.toDate().startOfDay()
                                                      : QDateTime::fromString(value.toString().replace(' ', 'T'), Qt::ISODate);
        return moment.isValid() ? QVariant(moment) : QVariant();
    }
    case Type::Blob: return is == QMetaType::QByteArray ? value : QVariant(value.toString().toUtf8());
    }
    return {};
}
