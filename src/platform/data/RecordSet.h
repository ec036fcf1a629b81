#pragma once
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include <QAbstractTableModel>
#include <memory>

class RecordSet;
using Name = QAnyStringView;
using Codes = Values;    // shown text, stored code

// One record of a set: a light handle. Walking the rows moves nobody's current row; only the screen has one.
class Row {
public:
    struct Record;
    // What row["Premium"] gives: reads as a variant; writing wakes the rules.
    class Slot {
    public:
        Slot(const Row& row, Name column) : row(row), column(column) {}
        template<class T> const Slot& operator=(const T& value) const
        {
            if constexpr (std::is_same_v<T, Money>)
                row.Set(column, QVariant::fromValue(value));
            else if constexpr (std::is_convertible_v<T, const char*>)
                row.Set(column, QString::fromUtf8(value));
            else
                row.Set(column, QVariant(value));
            return *this;
        }
        const Slot& operator=(const Slot& other) const { return row.Set(column, QVariant(other)), *this; }
        operator QVariant() const { return row.Value(column); }

    private:
        const Row& row;
        Name column;
    };

    Row() = default;
    Row(RecordSet* set, Record* record) : set(set), record(record) {}
    explicit operator bool() const { return record; }
    bool operator==(const Row&) const = default;

    int Int(Name column) const { return Value(column).toInt(); }
    bool Bit(Name column) const { return Value(column).toBool(); }
    Money Amount(Name column) const { return Value(column).value<Money>(); }
    QDate Date(Name column) const { return Value(column).toDate(); }
    QString Text(Name column) const { return Value(column).toString(); }
    bool Has(Name column) const;    // neither null nor 0 nor empty
    const QVariant& Value(Name column) const;
    const QVariant& Before(Name column) const;    // as it was read; null in a new row
    bool Changed(Name column) const { return Value(column) != Before(column); }
    Slot operator[](Name column) const { return {*this, column}; }
    void Set(Name column, const QVariant& value) const;

    QString Table() const;
    RecordSet& In() const { return *set; }
    const void* Id() const { return record; }
    bool IsNew() const;
    bool IsUntouched() const;    // new, and nobody typed into it
    bool IsRemoved() const;
    bool IsChanged() const;    // new, removed or with a change that is not stored yet

    // Inside the rules of an entity module:
    Row In(const QString& other) const;                                // the current row of another set of the module
    RecordSet& Lines(const QString& other) const;                      // and all of them
    bool Woke(const QString& field) const;                             // did this change in the running wave
    void Offer(const QString& field, const Codes& choices) const;      // the choices a rule finds; a single one selects itself
    void Suggest(const QString& field, const Codes& choices) const;    // the same, but the user selects
    bool IsSettled(const QString& field) const;                        // a single choice was offered, and it stands there
    void OpenOther(const QVariant& key) const;                         // a stored record opens in place of this one

private:
    friend RecordSet;
    RecordSet* set = nullptr;
    Record* record = nullptr;
};

enum Match { ByKey, ByAll };    // what an update compares with the values as read

// Cached rows with a change log. Forms and grids bind to it as it is.
class RecordSet : public QAbstractTableModel {
    Q_OBJECT
public:
    // Only the columns of `table` are written back.
    RecordSet(Database& db, const QString& sql, const QString& table = {}, Match match = ByKey);
    ~RecordSet() override;

    void AddColumn(const QString& name, Type type, const QVariant& start = {});    // not stored: ticks, figures
    void Open(const Values& values = {});
    void Reopen();    // with the values of the last time
    void OpensWith(const Values& values) { opensWith = values; }
    void SetSql(const QString& text) { sql = text; }
    const QString& Sql() const { return sql; }
    Database& Base() const { return db; }

    int Count() const { return int(rows.size()); }
    Row At(int index) { return {this, rows[size_t(index)].get()}; }
    std::vector<Row> Rows();
    int IndexOf(Row row) const;
    Row Find(const Values& values);    // the first row with these values, texts without regard to case
    Row Current() { return current >= 0 && current < Count() ? At(current) : Row(); }
    void SetCurrent(int index) { current = index; }
    Row Add(const Values& start = {});
    void Post(Row row);                 // the row leaves editing: its checks run
    void CheckValues(Row row) const;    // refuses what is missing or too long
    void Cancel(Row row);               // back to what was posted last; a new row goes
    void Remove(Row row);
    bool IsEditing(Row row) const;
    bool IsChanged() const;

    // Columns
    int ColumnIndex(Name column) const;    // -1: none
    const QString& ColumnName(int column) const { return columns[size_t(column)].name; }
    Type ColumnType(int column) const { return columns[size_t(column)].type; }
    const QVariant& Value(int row, int column) const;    // for lists, which read them by the thousand
    const Column* Stored(int column) const { return columns[size_t(column)].stored; }
    const QString& Table() const { return table; }

    std::function<void(Row)> newRow, beforePost, afterPost, beforeRemove, afterRemove;
    std::function<void(Row)> readRow;    // each one as it is read: works out the columns that are not stored
    std::function<void(Row, const QString& column, const QVariant& old)> changed;
    std::function<QString(const QString& column)> captionOf = ColumnCaption;    // for messages
    bool writesUntouched = false;                                               // a new row nobody typed into is written too
    bool onlyFigures = false;    // while a record is being shown: only columns that are not stored take a value
    // The module whose rules run over this set.
    struct Host {
        virtual ~Host() = default;
        virtual RecordSet& SetOfHost(const QString& set) = 0;
        virtual bool Woke(Row row, const QString& field) = 0;
        virtual void Offer(Row row, const QString& field, const Codes& choices, bool select) = 0;
        virtual const Codes* Offered(Row row, const QString& field) const = 0;
        virtual void OpenOther(const QVariant& key) = 0;
    };
    Host* host = nullptr;

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Count(); }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(columns.size()); }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;

private:
    friend Row;
    friend Database;
    struct SetColumn {
        QString name;
        Type type;
        const Column* stored = nullptr;
        bool extra = false;
        QVariant start{};
    };
    using Records = std::vector<std::unique_ptr<Row::Record>>;

    void Read(const Values& values, int stood);
    std::vector<SetColumn> ColumnsOf(const class QSqlRecord& result) const;
    void Set(Row row, int column, const QVariant& value);
    void PostAll();
    void Write(std::vector<Row>& written);
    void Written();
    QString Identity(const Row::Record& record, QVariantList& values) const;

    Database& db;
    QString sql, table;
    const TableInfo* info = nullptr;
    Match match;
    Values opensWith;
    std::vector<SetColumn> columns;
    Records rows, removed, gone;    // gone: handles to them may still be about
    int current = 0;
};
