#pragma once
#include <QStackedWidget>
#include <functional>
class TfrmBase;

// The pages of the main window, one in sight at a time. The first one, home, stays.
class PageStack : public QStackedWidget {
    Q_OBJECT
public:
    using QStackedWidget::QStackedWidget;

    // Brings the page of this name to the front; one of each name is enough.
    void Show(const QString& name, const std::function<TfrmBase*()>& make);
    TfrmBase* Active() const;    // null while there is none
    void Back();                 // closes the page in sight; never home
    void Home();                 // closes all before it
    bool CloseAll();             // The same. False: one stays, since it holds something that the user doesn't want to lose.
    void Clear();                // Asks no page.

signals:
    void Turned();

private:
    void Turn();
    void Drop(size_t count);

    std::vector<TfrmBase*> pages;    // the one in sight last
};
