#pragma once
#include "platform/forms/editors/Editor.h"
class QAbstractButton;
class QHBoxLayout;

// A fixed tree of options (entity::OptionTree), all in sight. It is one stop of the Tab key; the arrow keys move within it.
class OptionsEditor : public Editor {
    Q_OBJECT
public:
    OptionsEditor(const Field& field, const Place& place, QWidget* parent);
    // Puts the tree into as few columns as it needs to be seen whole in this room, and tells their number.
    int SpreadIn(QSize room);

protected:
    void ShowValue() override;
    void Enter() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* MakeButton(const Field& option, int room);
    QList<int> Fill(int height) const;
    int WidthOf(const QList<int>& columns) const;
    void Arrange(const QList<int>& columns);

    QHBoxLayout* across;
    QList<QWidget*> lines;
    QList<int> heads;                   // The first line of each column.
    QList<QAbstractButton*> buttons;    // Each bears the name of its option.
    QAbstractButton* clicked = nullptr;
};
