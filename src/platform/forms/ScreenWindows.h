#pragma once
#include "platform/entity/Screens.h"
class QMenu;
class QWidget;
class TfrmBase;

// Opens the windows of the registry: dialogs by itself, registers, previews and other pages in the main window.
class ScreenWindows : public Screens {
public:
    using Screens::Screens;
    using MakePage = std::function<TfrmBase*()>;

    // Registers a tool that is a page of the main window. `page` is its object name: "frmUser".
    void AddPage(const QString& name, const QString& page, const MakePage& make);

    void Show(const QString& name) override;
    void Open(const QString& entity, const QVariant& key = {}) override;
    void ShowReport(const QString& name, const QVariant& record = {}) override;
    void Preview(const Entity& report) override;
    bool Edit(const QString& entity, const QVariant& key = {}, const QString& typed = {}, const Begin& begin = {}) override;
    void Fill(const Entity& form, bool stays = false, const Begin& begin = {}) override;
    int Choose(const QStringList& lines) override;

    // The main window sets these. showPage brings the page of this name to the front, and makes it if there is none.
    std::function<void(const QString& page, const MakePage& make)> showPage;
    std::function<void(const Entity&, const QVariant& record)> showReport;
    std::function<TfrmBase*()> activePage;    // The page in sight, or null.
    // Closes all pages but home, before something ends the work on this database. False: one of them holds something that the user doesn't
    // want to lose.
    std::function<bool()> closePages = [] { return true; };
};

// Adds the entries of one menu ("Go"), with its inner menus, in the order of the registry. Each action carries its name as data.
void AddScreens(QMenu& menu, const Screens& screens, const QString& place, const std::function<void(const QString& name)>& chosen);
