#include "platform/forms/editors/Editor.h"
#include "platform/entity/Declined.h"
#include "platform/entity/Options.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/ChoiceEditors.h"
#include "platform/forms/editors/Editors.h"
#include "platform/forms/editors/OptionsEditor.h"
#include "platform/forms/editors/RichTextEditor.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QLineEdit>
#include <QPointer>
#include <QTextDocument>
#include <QTimer>

using namespace entity;

namespace {
// A press of the mouse moves the focus before the click is done; a question in between would swallow the click. Nor may one stand above the window
// that the click has opened, such as the question of Cancel.
void AfterClick(QWidget* field, const std::function<void()>& work)
{
    const auto isOn = [field] {
        const QWidget* above = QApplication::activeModalWidget();
        return QGuiApplication::mouseButtons() || (above && above != field->window());
    };
    QTimer::singleShot(isOn() ? 20 : 0, field, [=] { isOn() ? AfterClick(field, work) : work(); });
}

// The fields that were left with a text that isn't taken over yet, in their order. While the program is busy, clicks and keys queue up and
// come before the end of the first click is noticed. So there may be several, and what follows from one must not overwrite the next.
std::vector<QPointer<Editor>> leftByMouse;
}

const ColumnInfo* Editor::StoredOf(const Field& field, const EntityModule& module)
{
    const TableInfo* table = Schema::Get().Find(module.SetOf(field.column).Table());
    return table ? table->Find(EntityModule::ColumnOf(field.column)) : nullptr;
}

Type Editor::TypeOf(const Field& field, const EntityModule& module)
{
    const RecordSet& set = module.SetOf(field.column);
    const int index = set.ColumnIndex(EntityModule::ColumnOf(field.column));
    const ColumnInfo* stored = index < 0 ? StoredOf(field, module) : nullptr;    // a set that was never opened knows no columns
    return index >= 0 ? set.ColumnType(index) : stored ? stored->type : Type::Text;
}

Editor* Editor::Make(const Field& field, const Place& place, QWidget* parent)
{
    const Type type = TypeOf(field, place.module);
    Editor* editor;
    if (field.Is(FixedOptions))
        editor = new OptionsEditor(field, place, parent);
    else if (!field.fields.empty())
        editor = new LinesEditor(field, place, parent);
    else if (type == Type::Bit && field.codes.empty())
        editor = new TickEditor(field, place, parent);
    else if (field.tree)
        editor = new TreeEditor(field, place, parent);
    else if (field.Is(Radio) || field.Is(Ticks))
        editor = new ChoicesEditor(field, place, parent);
    else if (field.Is(Picture))
        editor = new PictureView(field, place, parent);
    else if (field.Is(Memo) && type == Type::Blob)
        editor = new RichTextEditor(field, place, parent);
    else if (field.Is(Memo))
        editor = new MemoEditor(field, place, parent);
    else
        editor = new TextEditor(field, place, parent);
    editor->type = type;
    editor->stored = StoredOf(field, place.module);
    editor->required = field.Is(Required) || (editor->stored && editor->stored->required && (type != Type::Text || !editor->stored->start.isValid()));
    return editor;
}

Editor::Editor(const Field& field, const Place& place, QWidget* control, QWidget* parent)
    : QWidget(parent), field(field), place(place), control(control), column(EntityModule::ColumnOf(field.column))
{
    auto* all = new QHBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->addWidget(control);
    control->setObjectName(column);
    control->installEventFilter(this);
    setFocusProxy(control);
}

void Editor::Show(Row shown)
{
    if (isCell && (row.IsStale() || row.IsRemoved())) Forget();    // What was typed into a line goes with it.
    row = shown;
    on = row && !field.Is(ReadOnly) && (!field.only || field.only->holds(row));
    SetOn(on);
    if (!on) Forget();    // A refused text would keep the record from being saved, and nobody could change it.
    if (auto* box = qobject_cast<QLineEdit*>(control); box && required && !isCell) box->setPlaceholderText(on ? Tr("required") : QString());
    if (row) OfferChoices();
    if (typed) return;
    look::SetRefused(control, false);
    if (row) ShowValue();
}

void Editor::SetOn(bool can) { control->setEnabled(can); }

const Codes& Editor::Choices() const
{
    const Codes* offered = place.module.Offered(row, column);
    return offered ? *offered : field.codes;
}

bool Editor::TakeOver()
{
    if (taking || !row || !typed) return true;
    const QPointer<Editor> here = this;
    if (!leftByMouse.empty() && leftByMouse.front() != this) {    // A click on a tick comes before the text that it has left.
        if (!TakeOverLeft()) return false;
        if (!here || !typed) return true;
    }
    if (row.IsStale()) return true;    // The line of this cell is gone, since another field has brought others.
    taking = true;
    const QVariant before = field.then ? Value() : QVariant();
    const bool taken = Try([this] {
        try {
            entity::KeepEntered(place.module, field, [this] { Enter(); });
        } catch (const Declined&) {
        }
    });
    if (here && taken && field.then && Value() != before) Try([this] { field.then->run(row, place.screens); });
    if (!here) return true;
    taking = false;
    std::erase(leftByMouse, here);
    typed = !taken;
    if (taken) {
        Show(row);
        return true;
    }
    Refuse();
    return false;
}

void Editor::TakeClick()
{
    typed = true;
    if (TakeOver()) return;
    typed = false;
    ShowValue();
}

bool Editor::TakeOverLeft()
{
    while (!leftByMouse.empty()) {
        const QPointer<Editor> left = leftByMouse.front();
        const bool taken = !left || !left->window()->isVisible() || left->IsRefused() || left->TakeOver();
        std::erase(leftByMouse, left);    // Only now: as the first one it waits for no other.
        if (taken) continue;
        emit left->Refused();
        return false;
    }
    return true;
}

void Editor::Refuse(const QString&)
{
    look::SetRefused(control, true);
    setFocus(Qt::TabFocusReason);
    if (auto* text = qobject_cast<QLineEdit*>(control)) text->selectAll();
}

bool Editor::eventFilter(QObject* watched, QEvent* event)
{
    // A text that is longer than its field can be read under the mouse.
    if (const auto* box = qobject_cast<QLineEdit*>(control); event->type() == QEvent::ToolTip && box && box->echoMode() == QLineEdit::Normal)
        control->setToolTip(box->fontMetrics().horizontalAdvance(box->text()) > box->width() - 40
                                ? Qt::convertFromPlainText(box->text(), Qt::WhiteSpaceNormal)
                                : QString());
    if (event->type() == QEvent::FocusOut && typed) {
        const Qt::FocusReason reason = static_cast<QFocusEvent*>(event)->reason();
        if (reason != Qt::ActiveWindowFocusReason && reason != Qt::PopupFocusReason) {
            if (!std::count(leftByMouse.begin(), leftByMouse.end(), this)) leftByMouse.push_back(this);    // also when it is only passed again
            AfterClick(this, [this] {
                if (window()->isVisible() && !control->hasFocus() && !IsRefused() && !TakeOver()) emit Refused();
            });
        }
    }
    return QWidget::eventFilter(watched, event);
}
