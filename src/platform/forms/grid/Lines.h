#pragma once
#include "platform/forms/editors/Values.h"
#include <span>

// What a list shows of a record set: its rows in the order the user wants, under the heads and above the footers of their groups.
// No row is copied: a line only says what stands there, and all lines are built anew whenever something changes.
class Lines : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Kind : quint8 { Record, Head, Foot };
    struct Line {
        Kind kind;
        quint8 level;    // of the group: 0 is the outermost
        int index;       // of the row in the set, or of the group
    };
    struct Order {
        int column;
        bool falling = false;
        bool operator==(const Order&) const = default;
    };
    // How the user wants to see it; columns by their place in the declaration.
    struct Choice {
        std::vector<Order> groups, sorts;
        std::vector<bool> hidden;
        std::vector<QString> filters;    // a text that the column must contain
        QString search;                  // a text that any visible column must contain
    };

    explicit Lines(const Fields& columns, QObject* parent = nullptr);
    void Show(RecordSet* set);
    RecordSet* Set() const { return set; }
    const Fields& Columns() const { return columns; }
    QString Caption(int column) const;    // in one line
    Type ColumnType(int column) const { return types[size_t(column)]; }
    bool IsRight(int column) const;    // amounts and numbers stand at the right
    bool NamesRecord(int column) const;

    const Choice& Chosen() const { return choice; }
    void Choose(const Choice& wanted);
    void Toggle(int line);       // closes or opens a group
    void OpenGroups(int row);    // those around this row of the set

    int Count() const { return int(lines.size()); }
    const Line& At(int line) const { return lines[size_t(line)]; }
    Row RowAt(int line) const;                               // none at a head or a footer
    int LineOf(int row) const;                               // -1: not shown
    const std::vector<int>& Rows() const { return rows; }    // of the set, all that pass the filters, in their order
    bool IsOpen(int line) const;
    std::span<const int> RowsBelow(int head) const;    // of the set, all that the group holds

    // For cells that need more than the field to tell what stands in them.
    std::function<QString(const Field&, Row)> textOf;

    const QVariant& Value(int row, int column) const;
    QVariant FootValue(int line, int column) const;
    QVariant TotalValue(int column) const;
    // The texts as shown.
    QString Text(int row, int column) const;
    QString GroupText(int row, int column) const;                            // Rows whose texts differ in capitals alone are of one group.
    QString Naming(int row) const { return Naming(std::vector{row})[0]; }    // What tells the row from others: the texts with which it begins.
    QStringList Naming(const std::vector<int>& rows) const;                  // Also what tells these rows from each other.
    bool Holds(int row, int column, const QStringMatcher& text, bool anywhere = true) const;    // else it begins with it
    bool CanHold(int column, const QString& text) const;                                        // no amount or date holds a letter, but in "n/a"
    QString HeadText(int line) const;
    QString FootText(int line, int column) const { return ShownText(columns[size_t(column)], FootValue(line, column)); }
    QString Total(int column) const { return ShownText(columns[size_t(column)], TotalValue(column)); }    // of the whole list
    bool Has(entity::Trait total) const;                                                                  // some column shows it

    int rowCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : Count(); }
    int columnCount(const QModelIndex& parent = {}) const override { return parent.isValid() ? 0 : int(columns.size()); }
    QVariant data(const QModelIndex& index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role = Qt::DisplayRole) const override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

private:
    struct Group {
        QStringList path;    // the values of the groups around it and its own
        QString value;
        int first, last;    // in `rows`
    };

    void FindColumns();
    void Build();
    void Filter();
    void Sort();
    void AddGroups(size_t level, int first, int last, const QStringList& path);
    bool IsPlain() const;    // every row on the line of its number
    bool IsFiltered() const;
    QVariant Figure(int column, entity::Trait count, entity::Trait sum, int first, int last) const;

    Fields columns;
    RecordSet* set = nullptr;
    std::vector<int> sources;    // the set's columns
    std::vector<Type> types;
    Choice choice;
    std::vector<Line> lines;
    std::vector<int> rows;
    std::vector<Group> groups;
    QSet<QStringList> closed;
};
