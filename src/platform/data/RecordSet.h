#pragma once
#include "platform/data/Database.h"
#include "platform/data/Schema.h"
#include <QAbstractTableModel>
#include <memory>

class RecordSet;
class UndoLog;
using Name = QAnyStringView;
using Codes = Values;    // Each choice as its shown text and its stored code.

// A handle to one record of a set. It is cheap to copy, and walking through rows moves nobody's current row.
// A row is valid until its set is read anew, which a save does too, or is destroyed. After that, any use of it throws a ProgramFault: keep
// the key of a record that you need later.
class Row {
public:
    struct Record;
    // What row["Premium"] gives. It reads as a variant; assigning to it sets the column and wakes the rules.
    class Slot {
    public:
        Slot(const Row& row, Name column) : row(row), column(column) {}
        template<class T> const Slot& operator=(const T& value) const
        {
            if constexpr (std::is_same_v<T, Money>)
                row.Set(column, QVariant::fromValue(value));
            else if constexpr (std::is_convertible_v<T, const char*> && !std::is_same_v<T, QByteArray>)    // a literal; bytes stay bytes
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

    Row() = default;    // No row: all its columns read as null.
    explicit operator bool() const { return record; }
    bool operator==(const Row& other) const { return record == other.record; }

    // A column that the set doesn't have is a ProgramFault. Null reads as 0, false, an empty text or an invalid date.
    int Int(Name column) const { return Value(column).toInt(); }
    bool Bit(Name column) const { return Value(column).toBool(); }
    Money Amount(Name column) const { return Value(column).value<Money>(); }
    QDate Date(Name column) const { return Value(column).toDate(); }
    QString Text(Name column) const { return Value(column).toString(); }
    bool Has(Name column) const;    // The value is neither null nor 0 nor empty.
    const QVariant& Value(Name column) const;
    const QVariant& Before(Name column) const;    // The value as it was read; null in a new row.
    bool Changed(Name column) const { return Value(column) != Before(column); }
    Slot operator[](Name column) const { return {*this, column}; }
    void Set(Name column, const QVariant& value) const;

    QString Table() const;
    RecordSet& In() const;    // The set that holds the row.
    const void* Id() const { return record; }
    bool IsStale() const;
    bool IsNew() const;
    bool IsUntouched() const;    // The row is new, and nobody has typed into it.
    bool IsRemoved() const;
    bool IsChanged() const;    // The row is new, removed, or has a change that is not stored yet.

    // The following serve the rules of an entity module.
    Row In(const QString& other) const;              // The current row of another set of the module.
    RecordSet& Lines(const QString& other) const;    // Another set of the module.
    bool Woke(const QString& field) const;           // The field has changed in the running wave.
    // Sets the choices of a field. Offer selects a single choice by itself; Suggest leaves that to the user.
    void Offer(const QString& field, const Codes& choices) const;
    void Suggest(const QString& field, const Codes& choices) const;
    bool IsSettled(const QString& field) const;    // A single choice was offered, and the field holds it.
    void OpenOther(const QVariant& key) const;     // Opens a stored record in place of this one when the wave is over.

private:
    friend RecordSet;
    struct Standing;
    Row(RecordSet* set, Record* record);
    Record& Live() const;

    RecordSet* set = nullptr;
    Record* record = nullptr;
    std::weak_ptr<void> reading;    // Expires when the set drops its records.
};

// How an update finds its row: by the key and the columns that it changes, or by all columns. These must still hold what was read, so that
// no desk overwrites another's change unseen.
enum Match { ByKey, ByAll };

// The rows of a query, kept in memory with a log of their changes until Database::ApplyUpdatesInTransaction writes them. It is a Qt model,
// so forms and grids bind to it as it is.
class RecordSet : public QAbstractTableModel {
    Q_OBJECT
public:
    // Only the columns of `table` are written back. A set without `sql` holds rows that are never stored.
    RecordSet(Database& db, const QString& sql, const QString& table = {}, Match match = ByKey);
    ~RecordSet() override;

    // Adds a column that is not stored, such as a tick or a figure that is worked out.
    void AddColumn(const QString& name, Type type, const QVariant& start = {});
    void Open(const Values& values = {});
    void Reopen();                            // Runs the query again with the same values.
    void Clear();                             // Drops all rows and their changes without asking the database.
    bool IsOpen() const { return isOpen; }    // The query has run, so its columns are known.
    // Reads the rows of another query over the same table. The set keeps its own query and values for the next Reopen.
    void OpenBy(const QString& other, const Values& values);
    // Reads only the rows with this value anew: they take the place of those that had it, or come last. For lists that are slow to read.
    void ReadAgain(const QString& column, const QVariant& value);
    // Sets the values for the next Reopen.
    void OpensWith(const Values& values) { opensWith = values; }
    void SetSql(const QString& text) { sql = text; }
    const QString& Sql() const { return sql; }
    Database& Base() const { return db; }

    int Count() const { return int(rows.size()); }
    Row At(int index) { return {this, rows[size_t(index)].get()}; }
    std::vector<Row> Rows();
    int IndexOf(Row row) const;
    Row Find(const Values& values);    // The first row with these values; texts compare without regard to case.
    Row Current() { return current >= 0 && current < Count() ? At(current) : Row(); }
    void SetCurrent(int index) { current = index; }
    Row Add(const Values& start = {});
    // Adds a line again that the undo log has taken out: as it was begun, and under the same handle.
    void AddAnew(Row row);
    // Adds many finished rows at once, with values for these columns. No hook runs and no rule wakes.
    void Append(const QStringList& names, const std::vector<QVariantList>& added);
    void Post(Row row);                 // Ends the editing of the row; its checks run.
    void CheckValues(Row row) const;    // Refuses a value that is missing, too long or out of range.
    void Cancel(Row row);               // Undoes the changes since the row was last posted; a row that never was is removed.
    void Remove(Row row);
    bool IsChanged() const;
    // Runs `fill`, whose changes to the sets of the module wake no rule. Afterwards the rules run as when a record is shown.
    void Quietly(const std::function<void()>& fill) { host ? host->Quietly(fill) : fill(); }

    int ColumnIndex(Name column) const;    // -1 if there is no such column.
    const QString& ColumnName(int column) const { return columns[size_t(column)].name; }
    Type ColumnType(int column) const { return columns[size_t(column)].type; }
    const QVariant& Value(int row, int column) const;    // The quick way for lists, which read values by the thousand.
    // What the dictionary says of the column; null if it is not written back.
    const ColumnInfo* Stored(int column) const { return columns[size_t(column)].stored; }
    const QString& Table() const { return table; }
    QString Description() const;    // Names the set in the text of a ProgramFault.

    std::function<void(Row)> newRow, beforePost, afterPost, beforeRemove, afterRemove;
    std::function<void(Row)> readRow;                         // Gets each row as it is read, to work out the columns that are not stored.
    std::function<void(const std::vector<Row>&)> readRows;    // Gets them together, to look up in one question what the query can't tell.
    std::function<void(Row, const QString& column, const QVariant& old)> changed;
    std::function<QString(const QString& column)> captionOf = ColumnCaption;    // Names a column in messages.
    bool writesUntouched = false;                                               // A new row is written although nobody typed into it.
    // The query was written by a user, so a column of dates need not have its line in schema/words.tsv.
    bool takesAnyColumn = false;
    bool onlyExtra = false;    // While this is set, only columns that are not stored take a value.
    // The module whose rules run over this set.
    struct Host {
        Host();
        virtual ~Host();
        virtual RecordSet& SetOfHost(const QString& set) = 0;
        virtual bool Woke(Row row, const QString& field) = 0;
        virtual void Offer(Row row, const QString& field, const Codes& choices, bool select) = 0;
        virtual const Codes* Offered(Row row, const QString& field) const = 0;
        virtual void OpenOther(const QVariant& key) = 0;
        virtual void Quietly(const std::function<void()>& fill) = 0;
        virtual QVariant TypedValue(Row row, const QString& field) const = 0;    // What the user has typed; null if the value was filled in.
        virtual void NoteTyped(Row row, const QString& field, const QVariant& typed) = 0;

        const std::unique_ptr<UndoLog> undo;    // Of all sets of the module.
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
        const ColumnInfo* stored = nullptr;
        bool extra = false;
        QVariant start{};
        bool unknown = false;    // The dictionary doesn't know the name, so the values must tell the type.
    };
    using Records = std::vector<std::unique_ptr<Row::Record>>;

    struct Content;
    struct Telling;
    void Read(const Values& values, int stood);
    void Complete(const std::vector<Row>& read) const;
    void Exchange(Content& other);
    std::unique_ptr<Row::Record> TakeGone(Row row);
    Row Begin(std::unique_ptr<Row::Record> record);
    void NoteLines(int first, std::vector<Row::Record*> lines, Records RecordSet::*away, Row::Standing before);
    void TellOf(Row row, int column);
    std::vector<SetColumn> ColumnsOf(const class QSqlRecord& result) const;
    void FindType(SetColumn& column, size_t index, Records& records) const;
    void CheckUnchanged() const;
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
    Records rows;
    Records removed;                                             // These are still to be deleted from the database.
    Records gone;                                                // These are removed for good, and kept only for the handles that point to them.
    std::shared_ptr<void> reading = std::make_shared<char>();    // Each Row watches this; it is replaced when the records are dropped.
    int current = 0;
    bool isOpen = false;
};

// The values that rows have in a column, each once, to be bound as a list.
QVariantList KeysOf(const std::vector<Row>& rows, const char* column);
