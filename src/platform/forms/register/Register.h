#pragma once
#include "platform/entity/Screens.h"
#include "platform/forms/TfrmBase.h"
#include "platform/forms/grid/Find.h"
class Grid;
class QLabel;
class QLineEdit;
class QPushButton;
class RegisterFilter;

// The list of all records of an entity: a page of the main window, built from the entity's List.
class Register : public TfrmBase {
    Q_OBJECT
public:
    Register(Database& db, const Entity& entity, Screens& screens, QWidget* parent = nullptr);

    void Add();
    void Modify();
    void Delete();    // the chosen rows
    void Reload() override;
    void FormPrint() override;
    void FormSearch(bool again) override;
    void ExportTo() override;

    // Makes this record the current row, and turns to its letter or month if need be.
    void ShowRecord(const QVariant& record);
    // For a list by months: shows these days, until a month is chosen again.
    void ShowRange(QDate from, QDate to, const QString& titleLine);

    RecordSet& Set() { return set; }

protected:
    bool event(QEvent* event) override;
    bool eventFilter(QObject* watched, QEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;
    void showEvent(QShowEvent* event) override;

private:
    QWidget* MakeHead();
    void AddOwnButtons(QHBoxLayout& row);
    void AddButton(class QHBoxLayout& row, QPushButton* button, const std::function<bool()>& isOn, const std::function<void()>& press);
    // A list without one is a history: it has no Add and Modify, and Delete only if it has a question for that.
    bool HasDialog() const;
    void Fill();
    void Read();
    void Edit(const QVariant& current, const QString& as = {});
    void Search();
    void FollowList();
    void Hear();
    bool CanPress(const entity::Button& button) const;
    void Press(const entity::Button& button);
    std::unique_ptr<RecordSet> AllRowsOf(const QVariantList& records) const;
    QStringList NamesOf(const QVariantList& records) const;
    void DeleteRecords(std::vector<std::pair<QVariant, QString>> records);
    bool PressFavorite(const QString& text);
    bool TakesKey(const QKeyEvent& event);

    Database& db;
    const Entity& entity;
    Screens& screens;
    RecordSet set;
    QString key;
    Grid* grid;
    Find find;
    RegisterFilter* filter;
    QLabel* title;
    QLineEdit* search;
    std::vector<std::pair<QPushButton*, std::function<bool()>>> buttons;    // and when they are on
    std::vector<QPushButton*> toggles;
    bool outdated = false;    // records were saved while another page was in sight
    bool wasRead = true;      // Else the server was away when another letter was chosen.
};
