#pragma once
#include "platform/data/Screens.h"
#include <QDialog>
class Form;
class QPushButton;
class QStackedWidget;
class QTabBar;

// Enters and changes the records of an entity. Made for the keyboard: Enter takes a value over and moves on, from the last field of a
// page to the next page and from the last page to Save, which then makes room for the next record.
class EntityDialog : public QDialog {
    Q_OBJECT
public:
    EntityDialog(Screens& screens, const Entity& entity, QWidget* parent = nullptr);
    ~EntityDialog() override;

    void FormRefresh();    // a new record
    void FormShowRecord(const QVariant& key);
    void SetName(const QString& typed);    // of a new record
    EntityModule& Module() const { return *module; }

    bool closeOnSave = false;    // one record, and no question when it is cancelled

    void reject() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void closeEvent(QCloseEvent* event) override;

private:
    void FormSave();
    void Follow();
    void Begin();
    bool TakeOver();
    bool MayLeave(const QString& question) const;
    void MoveOn(bool next, bool withLinks);
    void TurnTo(int page);
    void BeginPage(int page);
    int PageAfter(int page, int step) const;    // the next one shown; -1: none
    void GoTo(const QString& field);
    void FillGoMenu(class QMenu& menu);

    Screens& screens;
    std::unique_ptr<EntityModule> module;
    std::vector<Form*> forms;
    QTabBar* tabs;
    QStackedWidget* stack;
    QPushButton *save, *cancel, *go;
};
