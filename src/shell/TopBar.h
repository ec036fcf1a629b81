#pragma once
#include <QWidget>
class QMenuBar;
class QPushButton;
class Screens;

// The one bar of the window: mark and name, menus, the favourites where the window is too narrow for their panel, tools.
class TopBar : public QWidget {
    Q_OBJECT
public:
    // It has the menus that the registry has entries for.
    TopBar(Screens& screens, const QString& title, QWidget* parent);

    // Before the login only another connection file can be chosen, and the program be left.
    void EnableMainMenu(bool on);
    void EnableEntry(const QString& name, bool on);
    // "My Favorite" and the screens in it.
    void ShowFavorites(bool shown, const QStringList& names);

    QSize minimumSizeHint() const override;

protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent* event) override;

private:
    QPushButton* AddTool(const QString& text, const QString& icon, const QString& name, const QString& keys = {});
    QWidget* AddLine();
    void DropFavorites();
    void Fit();

    Screens& screens;
    QMenuBar* menus;
    QWidget* line;
    QPushButton* favorites;
    std::vector<QPushButton*> tools;
    QStringList favoriteNames;
};
