#pragma once
#include "platform/forms/editors/Editor.h"
class QAbstractButton;
class QCheckBox;
class QTreeWidget;
class QTreeWidgetItem;

// All choices in sight: one of them (Radio) or as many as are ticked (Ticks).
class ChoicesEditor : public Editor {
    Q_OBJECT
public:
    ChoicesEditor(const Field& field, const Place& place, QWidget* parent);

protected:
    void ShowValue() override;
    void Enter() override;

private:
    std::vector<QAbstractButton*> buttons;
};

// Records to tick, read level by level as they are opened. The caption is a tick for all of them.
class TreeEditor : public Editor {
    Q_OBJECT
public:
    TreeEditor(const Field& field, const Place& place, QWidget* parent);

    bool TakeOver() override;

protected:
    void ShowValue() override;
    void Enter() override;
    void showEvent(QShowEvent* event) override;

private:
    int Levels() const { return int(field.tree->levels.size()); }
    void FitHeight();
    Values OtherTicks(int level) const;
    QSqlQuery Records(int level, const QVariantList& above) const;
    void Load(const QList<QTreeWidgetItem*>& nodes);
    void Ticked(QTreeWidgetItem* item);
    void TickAll(bool on);
    void ShowAll(bool on);
    void ReadAnew();
    void TickAsBefore(const QTreeWidgetItem* before, QTreeWidgetItem* now);
    void Search(const QString& text, bool next);

    QTreeWidget* tree;
    QCheckBox* all;
    const bool follows;    // Other fields narrow the first level.
    Values loadedFor;
    bool loaded = false, outdated = false;
};
