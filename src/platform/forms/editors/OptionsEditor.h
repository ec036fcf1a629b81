#pragma once
#include "platform/forms/editors/Editor.h"
class QAbstractButton;
class QVBoxLayout;

// A fixed tree of options (entity::OptionTree), all in sight. It is one stop of the Tab key; the arrow keys move within it.
class OptionsEditor : public Editor {
    Q_OBJECT
public:
    OptionsEditor(const Field& field, const Place& place, QWidget* parent);
    // Puts the later half of the tree beside the earlier one, or below it again.
    void Spread(bool on);
    bool IsSpread() const { return second->count() > 0; }

protected:
    void ShowValue() override;
    void Enter() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    QWidget* MakeButton(const Field& option, int room);

    QVBoxLayout *first, *second;
    QList<QAbstractButton*> buttons;    // Each bears the name of its option.
    QAbstractButton* clicked = nullptr;
};
