#pragma once
#include "platform/forms/dialogs/Dialog.h"
class QListWidget;
class QTreeWidget;
class QTreeWidgetItem;
class Screens;
class TfrmBase;

// Chooses the screens and reports that are offered beside a page.
class TfrmFavoriteScreen : public Dialog {
    Q_OBJECT
public:
    TfrmFavoriteScreen(const Screens& screens, TfrmBase& page, QWidget* parent = nullptr);

private:
    void FillTree(const Screens& screens);
    void Ticked(QTreeWidgetItem* item);
    void FollowList();
    QStringList Chosen() const;

    TfrmBase& page;
    QTreeWidget* tree;
    QListWidget* list;
};
