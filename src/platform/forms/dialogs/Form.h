#pragma once
#include "platform/forms/editors/Editor.h"
#include <span>
class QGridLayout;
class QLabel;
class TitleLabel;

// A page of fields over the record of a module, in two columns. It follows the record: values, choices and states are set anew after
// every change, and no field knows another.
class Form : public QWidget {
    Q_OBJECT
public:
    enum Width { PageWidth, PanelWidth };    // PanelWidth: the narrow strip beside a report's pages
    Form(const Fields& fields, const Editor::Place& place, Width width = PageWidth, QWidget* parent = nullptr);
    static int WidthOfPanel();

    bool Follow();    // Whether other fields have come into sight.
    // Its lines stand closer together where it would just not fit into this room, and long names end in "...".
    void FitInto(QSize room);
    // Puts what stands in a panel into columns where one would scroll in this room, and tells how many there are: two of fields, more of
    // options.
    int SpreadIn(QSize room);
    QStringList NamesWanted() const;    // The queries of the names that its fields will offer.
    // What was typed goes into the record. False: a field was refused, and it has the focus. The cause may stand in an earlier field, so the way
    // back asks no more about a text that was refused.
    bool TakeOver(bool isWayBack = false);
    void Forget();
    bool IsTyped() const;

    // The fields and buttons that the keyboard goes through, in order, as the record stands. The one that holds `from` counts even if
    // it is off.
    std::vector<QWidget*> Stops(const QWidget* from = nullptr) const;
    Editor* Find(const QString& column, bool inAnySet = true) const;

signals:
    void Refused(QWidget* field);          // after the mouse left it
    void Blamed(const QString& column);    // by what a button does

private:
    enum Shape { Half, Line, TickLine, Full };
    struct Item {
        Shape shape;
        QWidget *caption, *content;
        std::vector<const Field*> fields;    // several ticks share a line
        bool shown = true;
    };
    int LongestCaption(const Fields& fields) const;
    void Add(const Fields& fields, bool isToRead = false);    // `isToRead`: nobody types in this box.
    void AddField(const Field& field, bool isToRead);
    void AddFixed(const Field& field);
    void AddFigure(const Field& field, bool isAmount);
    void AddEditor(const Field& field, bool isDate);
    void AddTick(const Field& field);
    QWidget* Caption(const Field& field, QWidget* of);
    Editor* MakeEditor(const Field& field);
    QWidget* PressButton(const Field& field);
    bool Run(const std::function<void()>& work);
    QGridLayout* NewColumn();
    size_t Middle() const;
    int Tall() const;
    void Space(int gap);
    void Arrange();
    void ArrangeIn(QGridLayout& into, std::span<const Item> part);
    void StressResult();
    Row RowOf(const Field& field) const;

    const Fields fields;
    const Editor::Place place;
    const bool narrow;
    bool namesBelow = false;    // In a panel they stand below their caption, where the longest caption leaves them no room beside it.
    std::vector<Item> items;
    std::vector<Editor*> editors;
    std::vector<std::pair<const Field*, TitleLabel*>> figures;
    std::vector<QLabel*> amounts;    // among the figures
    std::vector<QWidget*> stops;
    QGridLayout *grid, *second = nullptr;    // The second column of a panel comes and goes.
    int tallInOne = 0;                       // Its height before.
};
