#pragma once
#include "platform/forms/editors/Editor.h"
class QAbstractButton;

// A fixed tree of options (entity::OptionTree), all in sight. It is one stop of the Tab key; the arrow keys move within it.
class OptionsEditor : public Editor {
    Q_OBJECT
public:
    OptionsEditor(const Field& field, const Place& place, QWidget* parent);

protected:
    void ShowValue() override;
    void Enter() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* MakeButton(const Field& option, int room);

    QList<QAbstractButton*> buttons;    // Each bears the name of its option.
    QAbstractButton* clicked = nullptr;
};
