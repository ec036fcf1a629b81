/*
 * Reads the tables, columns and indexes of an SQLite file or a PostgreSQL schema into Shape
 * objects and turns these into SQL for either engine. ShapesOf and ShapesOnServer query the
 * catalogues and pass the column rows to ColumnOf, which maps type names to the common Type and
 * takes spelling from the dictionary. The flag `server` selects the dialect throughout: type
 * names, lower case and the place of the primary key. A table's rows should go in between
 * CreateTable and CreateIndexes.
 */
#include "backup/engines/Shape.h"
#include "backup/engines/SqliteFile.h"
#include "platform/data/Database.h"

namespace backup {
namespace {
// A file's type names keep what the server needs to know. SQLite itself goes by their first word.
struct TypeNames {
    Type type;
    const char *server, *file;
};
// Used both ways: ColumnOf looks for a name here to find the type, and CreateTable looks for the
// type to find a name. A Type without a line here would leave CreateTable with nothing to point
// at.
constexpr TypeNames typeNames[] = {{Type::Text, "text", "text"},
                                   {Type::Int, "integer", "integer"},
                                   {Type::Bit, "smallint", "integer bit"},
                                   {Type::Money, "numeric(19,4)", "real money"},
                                   {Type::Number, "double precision", "real"},
                                   {Type::Date, "date", "text date"},
                                   {Type::DateTime, "timestamp without time zone", "text moment"},
                                   {Type::Blob, "bytea", "blob"}};

// Names come out of archives, so they are always quoted. The server keeps them in lower case.
QString Quoted(const QString& name, bool server) { return '"' + QString(server ? name.toLower() : name).replace('"', "\"\"") + '"'; }

QString QuotedList(QStringList names, bool server)
{
    for (QString& name : names) name = Quoted(name, server);
    return names.join(", ");
}

// The rows of both engines' catalogues are: name, type, required, default, ignores case.
Shape::Column ColumnOf(const TableInfo* table, const QStringList& row, bool server)
{
    // Only plain literals are carried over, as both engines understand them. 'abc'::text gives
    // 'abc', while now() or nextval(...) does not match, leaves the default empty and so gives a
    // column without one.
    static const QRegularExpression literal("^(-?[0-9]+(\\.[0-9]+)?|'([^'\\\\]|'')*')(?=::|$)");
    // Column wants ignoresCase before required, the reverse of the row's order, hence row[4]
    // before row[2].
    Shape::Column column{row[0], Type::Text, row[4] == "1", row[2] == "1", literal.match(row[3]).captured(1)};
    if (row[1].contains("int", Qt::CaseInsensitive)) column.type = Type::Int;
    if (row[1].startsWith("numeric", Qt::CaseInsensitive)) column.type = Type::Money;
    for (const TypeNames& names : typeNames)
        if (row[1].compare(server ? names.server : names.file, Qt::CaseInsensitive) == 0) column.type = names.type;
    // The dictionary's spelling brings back the capitals that the server has lost. Its type counts
    // for files alone; on the server the declared type stands.
    if (const ColumnInfo* known = table ? table->Find(column.name) : nullptr) {
        column.name = known->name;
        if (!server) column.type = known->type;
    }
    return column;
}

std::vector<QStringList> Rows(Database& db, const QString& sql, int columns)
{
    std::vector<QStringList> rows;
    for (QSqlQuery query = db.Run(sql); query.next();) {
        QStringList& row = rows.emplace_back();
        for (int i = 0; i < columns; ++i) row << query.value(i).toString();
    }
    return rows;
}
}

QString Shape::Quoted(bool server) const { return backup::Quoted(name, server); }

QString Shape::ColumnList(bool server) const
{
    QStringList names;
    for (const Column& column : columns) names << column.name;
    return QuotedList(names, server);
}

QString Shape::CreateTable(bool server) const
{
    QStringList lines;
    for (const Column& column : columns) {
        const TypeNames& names = *std::ranges::find(typeNames, column.type, &TypeNames::type);
        QString type = server ? names.server : names.file;
        // Text that ignores case has a name of its own on each engine, so that comparisons and
        // unique indexes treat "Abc" and "abc" as equal on both.
        if (column.ignoresCase && column.type == Type::Text) type = server ? "citext" : "text collate nocase";
        lines << backup::Quoted(column.name, server) + ' ' + type + (column.required ? " not null" : "") +
                     (column.start.isEmpty() ? "" : " default " + column.start);
    }
    // SQLite cannot add a primary key to an existing table, so it has to be part of this
    // statement. For the server, CreateIndexes adds it.
    for (const Index& index : indexes)
        if (index.primary && !server) lines << "primary key (" + QuotedList(index.columns, server) + ')';
    return "create table " + Quoted(server) + " (" + lines.join(", ") + ')';
}

QStringList Shape::CreateIndexes(bool server) const
{
    QStringList statements;
    for (const Index& index : indexes) {
        const QString list = " (" + QuotedList(index.columns, server) + ')';
        if (!index.primary)
            statements << (index.unique ? "create unique index " : "create index ") + backup::Quoted(index.name, server) + " on " + Quoted(server) +
                              list;
        else if (server)
            statements << "alter table " + Quoted(server) + " add primary key" + list;
    }
    return statements;
}

std::vector<Shape> ShapesOf(SqliteFile& file)
{
    std::vector<Shape> shapes;
    // An underscore in LIKE stands for any character. Escaped, it leaves out SQLite's own tables
    // such as sqlite_sequence, but keeps one called sqlitedata.
    for (const QStringList& table : file.Rows("select name from sqlite_master where type = 'table' and name not like 'sqlite!_%' escape '!'")) {
        Shape& shape = shapes.emplace_back(Shape{table[0]});
        for (QStringList row : file.Rows("select name, type, \"notnull\", dflt_value from pragma_table_info(?) order by cid", shape.name)) {
            row << (file.IgnoresCase(shape.name, row[0]) ? "1" : "0");
            shape.columns.push_back(ColumnOf(Schema::Get().Find(shape.name), row, false));
        }
        const auto names = [&](const QString& sql, const QString& of) {
            QStringList all;
            for (const QStringList& row : file.Rows(sql, of)) all << row[0];
            return all;
        };
        // pk holds the column's place in the key, counted from 1, and 0 for columns outside it.
        // Sorting by it keeps the order of a key with several columns.
        if (const QStringList key = names("select name from pragma_table_info(?) where pk order by pk", shape.name); !key.isEmpty())
            shape.indexes.push_back({{}, true, true, key});
        // An index on an expression has a null column name, so contains(QString()) skips it.
        // Partial indexes are left out by the query, as Shape has no place for their condition.
        for (QStringList index : file.Rows("select name, \"unique\" from pragma_index_list(?) where origin <> 'pk' and not partial", shape.name))
            if (const QStringList columns = names("select name from pragma_index_info(?) order by seqno", index[0]); !columns.contains(QString()))
                shape.indexes.push_back({index[0].replace("sqlite_autoindex", "ux"), false, index[1] == "1", columns});
    }
    return shapes;
}

std::vector<Shape> ShapesOnServer(Database& db)
{
    const QString ours = " t.relkind = 'r' and t.relnamespace = cast(current_schema() as regnamespace) ";
    // Keyed by the server's own table name and not by the dictionary's spelling, so that the index
    // query below finds the same entries.
    std::map<QString, Shape> shapes;
    for (const QStringList& row :
         Rows(db,
              "select a.attname, format_type(a.atttypid, a.atttypmod), cast(a.attnotnull as int), pg_get_expr(d.adbin, t.oid), "
              "cast(format_type(a.atttypid, null) = 'citext' as int), t.relname from pg_class t "
              "join pg_attribute a on a.attrelid = t.oid and a.attnum > 0 and not a.attisdropped "
              "left join pg_attrdef d on d.adrelid = t.oid and d.adnum = a.attnum where" +
                  ours + "order by a.attnum",
              6)) {
        const TableInfo* known = Schema::Get().Find(row[5]);
        Shape& shape = shapes[row[5]];
        shape.name = known ? known->name : row[5];
        shape.columns.push_back(ColumnOf(known, row, true));
    }
    // The position n keeps the columns in the index's order rather than the table's. Their names
    // stay in lower case, which SQLite accepts for columns spelled with capitals.
    for (const QStringList& row : Rows(db,
                                       "select t.relname, i.relname, cast(indisprimary as int), cast(indisunique as int), "
                                       "(select string_agg(attname, ',' order by n) from unnest(indkey) with ordinality as k(number, n) "
                                       "join pg_attribute on attrelid = t.oid and attnum = number) "
                                       "from pg_index join pg_class t on t.oid = indrelid join pg_class i on i.oid = indexrelid "
                                       "where indexprs is null and indpred is null and" +
                                           ours,
                                       5))
        shapes[row[0]].indexes.push_back({row[1], row[2] == "1", row[3] == "1", row[4].split(',')});
    std::vector<Shape> all;
    for (const auto& [name, shape] : shapes) all.push_back(shape);
    return all;
}

}
