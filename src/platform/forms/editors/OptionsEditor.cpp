#include "platform/forms/editors/OptionsEditor.h"
#include "platform/forms/editors/Editors.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QRadioButton>

namespace {
constexpr int indent = 22, boxWidth = 30;
}

OptionsEditor::OptionsEditor(const Field& tree, const Place& place, QWidget* parent)
    : Editor(tree, place, new QWidget, parent), first(new QVBoxLayout), second(new QVBoxLayout)
{
    auto* columns = new QHBoxLayout(control);
    columns->setContentsMargins(0, 0, 0, 0);
    for (QVBoxLayout* column : {first, second}) {
        column->setSpacing(3);
        column->setAlignment(Qt::AlignTop);
        columns->addLayout(column);
    }
    for (const Field& option : field.fields) {
        QWidget* line;
        if (option.column.isEmpty()) {
            line = new QLabel(Tr(option.caption));
            line->setFont(look::Font(13, true));
            line->setContentsMargins(option.depth * indent, 5, 0, 1);
        } else {
            line = new QWidget;
            auto* indented = new QHBoxLayout(line);
            indented->setContentsMargins(option.depth * indent, 0, 0, 0);
            indented->addWidget(MakeButton(option, place.room - option.depth * indent - boxWidth));
        }
        first->addWidget(line);
    }
    if (!buttons.isEmpty()) control->setFocusProxy(buttons[0]);
}

// What lies below an option stays in its column.
void OptionsEditor::Spread(bool on)
{
    while (second->count()) first->addWidget(second->itemAt(0)->widget());
    const auto lines = int(field.fields.size());
    int middle = (lines + 1) / 2;
    while (middle < lines && field.fields[size_t(middle)].depth) ++middle;
    while (on && first->count() > middle) second->addWidget(first->itemAt(middle)->widget());
}

QWidget* OptionsEditor::MakeButton(const Field& option, int room)
{
    QAbstractButton* button = option.Is(entity::Radio) ? static_cast<QAbstractButton*>(new QRadioButton) : new QCheckBox;
    button->setText(BrokenCaption(Tr(option.caption), room).replace('&', "&&"));
    button->setObjectName(option.column);
    button->setAutoExclusive(false);    // The module unticks the sisters.
    button->installEventFilter(this);
    connect(button, &QAbstractButton::clicked, this, [this, button] {
        clicked = button;
        typed = true;
        if (TakeOver()) return;
        typed = false;
        ShowValue();
    });
    buttons << button;
    return button;
}

void OptionsEditor::ShowValue()
{
    for (QAbstractButton* button : buttons) button->setChecked(row.Bit(button->objectName()));
}

void OptionsEditor::Enter() { row[clicked->objectName()] = clicked->isChecked() || qobject_cast<QRadioButton*>(clicked); }

bool OptionsEditor::eventFilter(QObject* watched, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const qsizetype at = buttons.indexOf(qobject_cast<QAbstractButton*>(watched));
    if (at < 0 || (key != Qt::Key_Up && key != Qt::Key_Down)) return Editor::eventFilter(watched, event);
    buttons.value(at + (key == Qt::Key_Up ? -1 : 1), buttons[at])->setFocus(Qt::TabFocusReason);
    return true;
}
