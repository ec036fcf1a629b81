/*
 * Declares a panel whose links are replaced as a whole by each call of Show.
 */
#pragma once
#include <QWidget>
class Screens;

// The favourites beside a page.
class SidePanel : public QWidget {
    Q_OBJECT
public:
    SidePanel(Screens& screens, QWidget* parent);
    void Show(const QStringList& names);

private:
    // Must outlive the panel, whose clicks use it.
    Screens& screens;
    // Null until Show is first called.
    QWidget* links = nullptr;
};
