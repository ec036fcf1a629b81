#pragma once
#include "platform/data/Screens.h"
class QMenu;
class QWidget;

// Opens the dialogs of all entities; where registers, reports and tools appear is up to the main window.
class ScreenWindows : public Screens {
public:
    void Show(const QString& name) override;
    void Open(const QString& entity, const QVariant& key = {}) override;
    void ShowReport(const QString& name, const QVariant& record = {}) override;
    void Preview(const Entity& report) override;
    bool Edit(const QString& entity, const QVariant& key = {}, const QString& typed = {}, const Begin& begin = {}) override;
    void Fill(const Entity& form, bool stays = false, const Begin& begin = {}) override;
    int Choose(const QStringList& lines) override;

    std::function<void(const Entity&)> showPage;
    std::function<void(const Entity&, const QVariant& record)> showReport;
};

// Adds what lies at a place of the menus ("Go"), with its inner menus, in the order of the registry. Each action carries its name.
void AddScreens(QMenu& menu, const Screens& screens, const QString& place, const std::function<void(const QString& name)>& chosen);
