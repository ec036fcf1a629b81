#pragma once
#include "platform/forms/dialogs/Form.h"
class QStackedWidget;
class TitleLabel;
class QTabBar;

// All pages of a module's fields behind their tabs, in a dialog or in the panel of a report's settings. Made for the keyboard: Enter
// takes a value over and moves on, from the last field of a page to the next page and from the last page to the buttons.
class FormPages : public QWidget {
    Q_OBJECT
public:
    FormPages(const Editor::Place& place, Form::Width width = Form::PageWidth, QWidget* parent = nullptr);

    void Follow();
    int SpreadIn(QSize room);                 // The most columns in which a page of a panel stands now, since fewer would scroll.
    bool TakeOver(bool isWayBack = false);    // as Form has it
    void Forget();
    bool IsTyped() const;

    void Begin();    // at the first field
    void BeginAt(const QString& column);
    void GoTo(const QString& column);    // which was refused
    void Tell(const QString& text);      // in the margin above the first field; an empty text takes the last one away
    // What the keyboard reaches after the last page.
    void SetButtons(const std::vector<QWidget*>& after) { buttons = after; }
    void MoveOn(bool next);    // Tab
    bool Takes(QKeyEvent& event);

private:
    void Move(bool next, bool withLinks);
    void Turn(int page);
    void BeginPage(int page);
    int PageAfter(int page, int step) const;    // the next one shown; -1: none
    Form* Page() const;
    Editor* Find(const QString& column);    // and turns to its page

    const EntityModule& module;
    std::vector<Form*> forms;
    std::vector<QWidget*> buttons;
    QTabBar* tabs;
    TitleLabel* note;
    QStackedWidget* stack;
};
