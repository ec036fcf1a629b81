/*
 * Lays out a tree of tick boxes, radio buttons and headings in columns and moves their ticks to
 * and from the record. The constructor makes one widget per option, in the order of the fields, so
 * that one index serves both, and starts with a single column. SpreadIn then tries heights with
 * Fill, checks the width with WidthOf and has Arrange rebuild the columns if their heads differ.
 */
#include "platform/forms/editors/OptionsEditor.h"
#include "platform/forms/editors/Editors.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QKeyEvent>
#include <QLabel>
#include <QRadioButton>

namespace {
constexpr int indent = 22, boxWidth = 30, betweenLines = 3, betweenColumns = 16;
}

OptionsEditor::OptionsEditor(const Field& tree, const Place& place, QWidget* parent)
    : Editor(tree, place, new QWidget, parent), across(new QHBoxLayout)
{
    control->setLayout(across);
    across->setContentsMargins(0, 0, 0, 0);
    across->setSpacing(betweenColumns);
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
            // The caption gets what indent and box leave: at depth 2 in a room of 300, 300 - 44 -
            // 30 = 226.
            indented->addWidget(MakeButton(option, place.room - option.depth * indent - boxWidth));
        }
        lines << line;
    }
    Arrange({0});
    if (!buttons.isEmpty()) control->setFocusProxy(buttons[0]);
}

int OptionsEditor::SpreadIn(QSize room)
{
    int whole = 0;
    for (const QWidget* line : std::as_const(lines)) whole += line->sizeHint().height() + betweenLines;
    // Starts with the columns that the room's height demands, then looks for the lowest height
    // that still gives no more. Five lines of 20 without children in a height of 60 need two; the
    // search starts at 100 / 2 = 50, where there would be three, and ends at 60 with three lines
    // and two. If that is too wide, one column fewer is tried, even if it grows taller than the
    // room; a single column is accepted at any width.
    qsizetype count = Fill(room.height()).size();
    QList<int> chosen;
    do {
        for (int height = whole / int(count); (chosen = Fill(height)).size() > count;) ++height;    // The highest column is as low as can be.
    } while (WidthOf(chosen) > room.width() && --count > 0);
    if (chosen != heads) Arrange(chosen);
    return int(heads.size());
}

// The first line of each column, if they are filled up to this height. What lies below an option stays in its column.
QList<int> OptionsEditor::Fill(int height) const
{
    QList<int> filled;
    int bottom = 0;
    for (int line = 0; line < lines.size();) {
        const int head = line;
        int tall = 0;
        // A line of depth 0 and the deeper ones after it are measured as one block, which is never
        // split, even if it is taller than the height asked for.
        do tall += lines[line++]->sizeHint().height() + betweenLines;
        while (line < lines.size() && field.fields[size_t(line)].depth);
        if (!head || bottom + tall > height) {
            filled << head;
            bottom = 0;
        }
        bottom += tall;
    }
    return filled;
}

int OptionsEditor::WidthOf(const QList<int>& columns) const
{
    int width = 0, widest = 0;
    for (int line = 0; line < lines.size(); ++line) {
        // A new head closes the column before it: its widest line and a gap are added, and the
        // measure starts again at 0. Columns of 80 and 50 give 80 + 16 + 50 = 146.
        if (line && columns.contains(line)) width += std::exchange(widest, 0) + betweenColumns;
        widest = std::max(widest, lines[line]->sizeHint().width());
    }
    return width + widest;
}

void OptionsEditor::Arrange(const QList<int>& columns)
{
    heads = columns;
    while (QLayoutItem* old = across->takeAt(0)) delete old;
    QVBoxLayout* column = nullptr;
    for (int line = 0; line < lines.size(); ++line) {
        if (heads.contains(line)) {
            across->addLayout(column = new QVBoxLayout);
            column->setSpacing(betweenLines);
            column->setAlignment(Qt::AlignTop);
        }
        column->addWidget(lines[line]);
    }
}

QWidget* OptionsEditor::MakeButton(const Field& option, int room)
{
    QAbstractButton* button = option.Is(entity::Radio) ? static_cast<QAbstractButton*>(new QRadioButton) : new QCheckBox;
    // A single & would be taken for a shortcut mark. It is doubled after the breaking, so that the
    // second sign does not count in the width.
    button->setText(BrokenCaption(Tr(option.caption), room).replace('&', "&&"));
    button->setObjectName(option.column);
    button->setAutoExclusive(false);    // The module unticks the sisters.
    button->installEventFilter(this);
    connect(button, &QAbstractButton::clicked, this, [this, button] {
        clicked = button;
        control->setFocusProxy(button);    // A refusal leaves the user where he is.
        TakeClick();
    });
    buttons << button;
    return button;
}

void OptionsEditor::ShowValue()
{
    // setChecked does not emit clicked, so showing a record is not taken for input.
    for (QAbstractButton* button : buttons) button->setChecked(row.Bit(button->objectName()));
}

// Without auto-exclusion, a click on a ticked radio button unticks it; it is written as ticked all
// the same. `clicked` must be set before this runs.
void OptionsEditor::Enter() { row[clicked->objectName()] = clicked->isChecked() || qobject_cast<QRadioButton*>(clicked); }

bool OptionsEditor::eventFilter(QObject* watched, QEvent* event)
{
    const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent*>(event)->key() : 0;
    const qsizetype at = buttons.indexOf(qobject_cast<QAbstractButton*>(watched));
    if (at < 0 || (key != Qt::Key_Up && key != Qt::Key_Down)) return Editor::eventFilter(watched, event);
    // Beyond either end the default is the button itself, so the focus stays there.
    buttons.value(at + (key == Qt::Key_Up ? -1 : 1), buttons[at])->setFocus(Qt::TabFocusReason);
    return true;
}
