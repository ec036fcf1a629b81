#pragma once
#include <QHash>
#include <QStringList>
#include <QVariant>
#include <vector>

// The data dictionary (resources/schema): what tables and columns there are. Both engines' tables are made from it, and it
// tells record sets what a column holds. Names are found without regard to case.

enum class Type { Int, Bit, Money, Number, Text, Date, DateTime, Blob };

struct ColumnInfo {
    QString name;
    Type type = Type::Text;
    int length = 0;    // of a text; 0: no limit
    bool key = false, required = false, unique = false;
    QVariant start{};                   // its default
    QString refTable{}, refColumn{};    // the column it points to
    QString kind{};                     // as the dictionary writes it: money, varchar(50)
    bool index = false;
};

struct TableInfo {
    QString name;
    std::vector<ColumnInfo> columns;

    const ColumnInfo* Find(QAnyStringView column) const;
    std::vector<const ColumnInfo*> Keys() const;
};

class Schema {
public:
    static const Schema& Get();

    const TableInfo* Find(QAnyStringView table) const;
    const std::vector<TableInfo>& Tables() const { return tables; }
    // The table that holds type, number and date of every numbered document: the one with a column flagged documentNo.
    const QString& DocumentHeader() const { return documentHeader; }
    // What a result column of this name holds, whatever its table. False: the name says nothing.
    bool TypeOf(QAnyStringView column, Type& type) const;
    // The columns of all tables that point to this table.
    std::vector<std::pair<const TableInfo*, const ColumnInfo*>> ReferencesTo(QAnyStringView table) const;

    // The statements that create everything, for the server or for the built-in database.
    QStringList Statements(bool server) const;
    // A column as "create table" writes it.
    static QString Definition(const ColumnInfo& column, bool server);
    // A name as SQL needs it; only few must be quoted.
    static QString Sql(const QString& name);

private:
    Schema();
    std::vector<TableInfo> tables;
    QHash<QString, qsizetype> byName;
    QHash<QString, Type> types;
    QString documentHeader;
};

// A column's name in words, for messages: "AgencyCode" gives "Agency Code".
QString ColumnCaption(const QString& column);

// A value in the one form that its type has in record sets: int, bool, Money, double, text without trailing blanks, QDate, QDateTime, bytes.
// What is null or can't be read as the type gives a null variant.
QVariant Normal(Type type, const QVariant& value);
