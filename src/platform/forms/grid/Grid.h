#pragma once
#include "platform/entity/ChosenRows.h"
#include "platform/forms/grid/GridColumns.h"
#include "platform/forms/grid/Lines.h"
#include <QWidget>
class GridGroups;
class GridHeader;
class GridTable;

// A list over a record set: its columns are the fields declared, what it shows of them is up to the user (order, widths, sorting,
// groups, filters), and kept for him.
class Grid : public QWidget {
    Q_OBJECT
public:
    explicit Grid(const Fields& columns, QWidget* parent = nullptr);
    explicit Grid(GridTable* table, QWidget* parent = nullptr);
    ~Grid() override;

    // The key is the column by which the chosen row and the ticked ones are found again when the set was read anew, or several: "Date,PlanNo".
    void Show(RecordSet* set, const QString& key = {});
    void KeepAs(const QString& name);    // what the user chooses is kept under this name
    void SetEmptyIcon(const QString& icon);
    void SetEmptyText(const QString& text);

    Row Current() const;
    void GoTop();
    void GoTo(Row row);                 // Opens its group. Where a filter leaves it out, the current one stays.
    std::vector<Row> Ticked() const;    // those that the filters let pass, in the order shown
    ChosenRows Chosen() const;          // those that an action on several records takes
    bool HasChosen() const { return Current() || !Ticked().empty(); }
    // The rows for an action, once `hear` has read what other desks have stored. One that has taken the place of a deleted row is not meant,
    // so the action is refused then.
    enum Taking { TheCurrent, AllChosen };
    ChosenRows Take(Taking taking, const std::function<void()>& hear) const;
    void TickAll(bool on);       // those that the filters let pass
    void BeginWithoutTicks();    // for another list: none comes along, not even one that a filter leaves out
    void Refresh();              // values were changed past the screen

    void Search(const QString& text);    // shows only rows with this text in a visible column
    // The next row with a visible column that begins with the text, or holds it; from the first row on, or behind the chosen one.
    bool Find(const QString& text, bool anywhere, bool next);
    void ShowGroupBox(bool on);
    void ShowFilters(bool on);
    void ShowColumn(const QString& column, bool on);
    void Customize();

    const Lines& Shown() const { return *lines; }
    const GridColumns& Columns() const { return columns; }

signals:
    void Opened();                  // Enter or a double click on a row
    void Pressed(int column);       // on a cell of the current row that does something
    void Moved();                   // another row is the current one, or there is none
    void GroupBoxShown(bool on);    // a restored grouping brings it
    void TicksChanged();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    class Footer;
    void Tick(const std::vector<Row>& rows, bool on);
    QString KeyOf(const Row& row) const;
    QStringList Marks() const;
    void Remember();
    void Return();
    void Choose(const std::function<void(Lines::Choice&)>& change);
    void Sort(int column);
    void SetOrder(int column, bool falling);
    void Group(int column, int level);    // -1: no longer
    void ShowMenu(int column, const QPoint& at);
    void ShareWidth();
    void Keep() const;

    GridTable* table;
    Lines* lines;
    GridHeader& header;
    GridColumns columns;
    GridGroups* groups;
    Footer* footer;
    QStringList keyColumns;
    QString keptAs;
    struct {
        QStringList marks;    // of the chosen row and those below it
        int row = -1, line = -1, column = 0, top = 0;
        QSet<QString> ticked;
    } place;
};
