#pragma once
#include "platform/entity/Screens.h"
#include "platform/forms/TfrmBase.h"
#include "presentations/family/GlancePages.h"
#include <QTimer>
class DocumentView;
class Find;
class Grid;
class QLabel;
class QTabWidget;
class QTreeWidget;
class QTreeWidgetItem;

// Family at a glance: a tree of families, members and policies, and beside it the pages of whichever is chosen.
class TfrmFamilyGlance : public TfrmBase {
    Q_OBJECT
public:
    // The tree holds only this family; with 0 it holds all.
    TfrmFamilyGlance(Database& db, Screens& screens, int family = 0, QWidget* parent = nullptr);
    ~TfrmFamilyGlance() override;

    void ShowFamily(int key);
    int Family() const { return onlyFamily; }
    void Reload() override;
    void FormPrint() override;
    void FormSearch(bool again) override;
    void ExportTo() override;

protected:
    bool event(QEvent* event) override;

private:
    struct Page {
        std::unique_ptr<RecordSet> set;
        Grid* grid;
        std::unique_ptr<Find> find;
        bool filled = false;
    };
    QWidget* MakeTree();
    QWidget* MakePages();
    QWidget* BesideViewer(Grid* grid);
    void AddNodes(QTreeWidgetItem* above);
    QTreeWidgetItem* NodeOf(const QString& name, int place = 0);
    void GoTo(QTreeWidgetItem* found);
    void Search(const QString& text);
    void TakeFound(const QString& name);
    bool HearOthers();
    bool IsEmpty() const;
    void Follow();
    void Choose();
    void ShowPage();
    void ShowDocument();
    void Attach();
    Page& PageInSight();

    Database& db;
    Screens& screens;
    int onlyFamily = 0;
    int taken = 0;    // How many of those who bear the name searched for Enter has shown.
    QTreeWidget* tree;
    QTabWidget* tabs;
    QLabel *heading, *note;
    DocumentView* viewer = nullptr;
    std::vector<Page> pages;
    std::optional<family::TDmFamilyGlance> glance;
    QString subject;          // Names the selection in the heading.
    QTimer rest;              // The pages follow the arrow keys only when these have come to rest.
    bool hasMoved = false;    // The pages are still those of another node.
    bool outdated = false;
};
