#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/FormPages.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/editors/NameLists.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/CleanText.h"
#include "platform/system/Signals.h"
#include "platform/system/Tr.h"
#include <QContextMenuEvent>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QStyle>

using namespace entity;

namespace {
constexpr QSize around(40, 60);    // what a dialog leaves free of the screen, for its frame and title
}

EntityDialog::EntityDialog(Screens& screens, const Entity& entity, QWidget* parent)
    : QDialog(parent), screens(screens), module(MakeModule(Db(), entity)), pages(new FormPages({*module, screens}))
{
    setWindowTitle(Tr(module->entity.Caption()));
    save = look::Button({}, {}, look::Main);
    cancel = look::Button(Tr("&Cancel"));
    go = look::Button(Tr("&Go"), "down", look::Flat);
    save->setObjectName("pbSave");
    cancel->setObjectName("pbCancel");
    for (QPushButton* button : {save, cancel}) button->setMinimumWidth(96);
    connect(save, &QPushButton::clicked, this, &EntityDialog::FormSave);
    for (QPushButton* button : {save, cancel}) button->installEventFilter(this);
    connect(cancel, &QPushButton::clicked, this, [this] { closeOnSave ? QDialog::reject() : reject(); });
    connect(go, &QPushButton::clicked, this, [this] {
        QMenu menu;
        FillGoMenu(menu);
        OpenMenu(menu, *go, QPoint(0, -menu.sizeHint().height()));
    });

    setAttribute(Qt::WA_ShowWithoutActivating, entity.comesByItself);
    const bool hasRecord = entity.HasRecord();
    go->setVisible(hasRecord);
    pages->SetButtons(hasRecord ? std::vector<QWidget*>{save, cancel, go} : std::vector<QWidget*>{save, cancel});

    auto* bottom = new QWidget;
    look::SetGround(bottom, look::canvas);
    auto* row = new QHBoxLayout(bottom);
    row->setContentsMargins(look::margin, 12, 24, 12);
    row->addWidget(go);
    row->addStretch();
    row->addWidget(save);
    row->addWidget(cancel);
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addWidget(pages, 1);
    all->addWidget(bottom);

    connect(module.get(), &EntityModule::Waved, this, [this] {
        const int before = sizeHint().height();
        pages->Tell({});
        pages->Follow();
        if (!isVisible()) return;
        isUsed = true;
        // A field with a longer caption has come up, further fields, or a list with longer rows. All of it stays in sight.
        const QRect room = screen()->availableGeometry();
        const QSize wanted = sizeHint().boundedTo(room.size() - around);
        const QSize grown(std::max(width(), wanted.width()), wanted.height() > before ? std::max(height(), wanted.height()) : height());
        if (grown == size()) return;
        const QPoint last = room.bottomRight() - QPoint(grown.width(), grown.height());
        move(std::max(room.left(), std::min(x(), last.x())), std::max(room.top(), std::min(y(), last.y())));
        resize(grown);
    });
    connect(module.get(), &EntityModule::Shown, this, &EntityDialog::Begin);
    connect(module.get(), &EntityModule::Lost, this, [this] { done(Rejected); });
    connect(&NameLists::Of(module->Base()), &NameLists::Changed, pages, &FormPages::Follow);
}

// When a message and the dialog under it close at once, a window manager may leave the keyboard to nobody.
EntityDialog::~EntityDialog()
{
    if (parentWidget()) parentWidget()->activateWindow();
}

void EntityDialog::FormRefresh()
{
    module->FormRefresh();
    isUsed = false;
}

void EntityDialog::FormShowRecord(const QVariant& key)
{
    module->FormShowRecord(key);
    isUsed = false;
}

// Reads a stored record anew, unless the user has changed it.
void EntityDialog::ShowAnew()
{
    if (const QVariant key = module->Key(); !key.isNull() && !module->Changed()) FormShowRecord(key);
}

void EntityDialog::SetName(const QString& typed)
{
    const Field* name = NameLists::OwnName(module->entity);
    if (!name || typed.isEmpty()) return;
    for (const Field& other : module->entity.pages[0].fields)    // Of a record's several names, the caller may mean another than the first.
        if (other.Is(OwnName) && other.column == module->beginAt) name = &other;
    // Typed in a box that only looks names up, it has no capitals yet.
    module->SetOf(name->column).Current()[EntityModule::ColumnOf(name->column)] = name->Is(Words) && typed.isLower() ? ProperCase(typed) : typed;
}

void EntityDialog::BeginAt(const QString& column)
{
    Begin();    // what was filled in may have brought up more fields
    pages->BeginAt(column);
}

// Leads to the first field after another record has come on show.
void EntityDialog::Begin()
{
    pages->Forget();
    const Entity& entity = module->entity;
    save->setText(Tr(!entity.button.isEmpty() ? entity.button : !entity.HasRecord() ? "&Save" : module->IsNew() ? "&Add" : "S&ave"));
    pages->Follow();
    if (!isVisible()) {
        for (QLayout* inner : findChildren<QLayout*>()) inner->invalidate();    // Before the dialog is shown, none hears of the rows of a list.
        const QSize room = screen()->availableSize() - around, wanted = sizeHint();
        resize(QSize(wanted.width() + (wanted.height() > room.height() ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0), wanted.height())
                   .boundedTo(room));
    }
    pages->Begin();
    // Typing over the number of a stored document would open another one.
    pages->BeginAt(module->IsNew() ? module->entity.beginAt : module->entity.number.isEmpty() ? QString() : Schema::Get().DocumentHeader() + ".Date");
    if (module->entity.comesByItself) save->setFocus();    // What is being typed must not get into its fields, either.
}

// "Anil Deshpande", "Presentation 12" or, where a record has neither name nor number, "Policy Loan".
QString EntityDialog::NameOfRecord() const
{
    const Entity& entity = module->entity;
    const Field* own = NameLists::OwnName(entity);
    const QString name = own ? module->SetOf(own->column).Current().Text(EntityModule::ColumnOf(own->column)) : QString();
    if (own && entity.number.isEmpty()) return name;
    const Screens::Place* place = screens.FindPlace(entity.name);
    return (Tr(place ? Screens::MenuText(place->menu) : entity.Caption()) + ' ' + name).trimmed();
}

void EntityDialog::FormSave()
{
    save->setFocus();    // ends what is being typed
    if (!pages->TakeOver()) return;
    save->setEnabled(false);
    const bool saved = Try(
        [this] {
            const BusyCursor busy;
            module->Base().Hear();    // What another desk has deleted meanwhile goes out of the fields.
            module->FormSave();
        },
        [this](const QString& field) { pages->GoTo(field); });
    save->setEnabled(true);
    if (!saved && focusWidget() == cancel) save->setFocus();    // it lost the focus while it was off
    if (!saved) return;
    // What was handed over to another dialog isn't stored yet.
    const bool isStored = module->entity.HasRecord() ? !module->IsNew() : !closeOnSave && !module->entity.saved;
    const QString name = NameOfRecord();
    if (isStored) TSignalClient().Send(Signal::DisplayHint, Tr("Saved: %1").arg(name));
    if (module->entity.saved)
        Try([this] {
            ShowAnew();    // it stands behind the message
            module->entity.saved(module->Set().Current());
        });
    bool leaves = closeOnSave;
    if (!leaves && module->entity.leadsOn) Try([&] { leaves = module->entity.leadsOn(module->Set().Current(), screens); });
    if (leaves) return accept();
    if (!isVisible() || !Try([this] { FormRefresh(); })) return;
    // Whoever has changed a record finds another one in its place.
    if (isStored && module->entity.HasRecord()) pages->Tell(Tr("Saved: %1. The next one can be entered here.").arg(name));
}

bool EntityDialog::HasUnsaved() const { return pages->IsTyped() || module->Changed(); }

bool EntityDialog::MayLeave(const QString& question) const { return !HasUnsaved() || ask->MayLose(question); }

void EntityDialog::reject()
{
    // What the caller has filled in can't be lost, and the few fields of a question, such as a file's name, are soon typed again.
    const auto hasGrid = [](const Page& page) { return std::ranges::any_of(page.fields, [](const Field& field) { return !field.fields.empty(); }); };
    const bool isWork = module->entity.HasRecord() || std::ranges::any_of(module->entity.pages, hasGrid);
    const bool isAsked = closeOnSave ? isWork && (isUsed || pages->IsTyped()) : HasUnsaved();
    if (!isAsked || ask->MayLose("Changes were made. Do you really want to close")) QDialog::reject();
}

void EntityDialog::done(int result)
{
    if (result == Rejected && module->entity.dropped) Try(module->entity.dropped);
    QDialog::done(result);
}

void EntityDialog::closeEvent(QCloseEvent* event)
{
    event->ignore();
    reject();
}

bool EntityDialog::eventFilter(QObject* watched, QEvent* event)
{
    // The second half of a double click would save the next record, in which nothing stands yet.
    if (watched == save && event->type() == QEvent::MouseButtonDblClick) return true;
    // Whoever types as the dialog comes up doesn't mean its buttons.
    const bool isBlank = event->type() == QEvent::KeyPress && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Space;
    return (isBlank && module->entity.comesByItself) || QDialog::eventFilter(watched, event);
}

void EntityDialog::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && module->entity.comesByItself && qobject_cast<QPushButton*>(focusWidget())) return;
    if (!pages->Takes(*event)) QDialog::keyPressEvent(event);
}

bool EntityDialog::focusNextPrevChild(bool next)
{
    pages->MoveOn(next);
    return true;
}

// ---- The Go menu

void EntityDialog::contextMenuEvent(QContextMenuEvent* event)
{
    if (!module->entity.HasRecord()) return;
    QMenu menu;
    FillGoMenu(menu);
    menu.exec(event->globalPos());
}

// Opens the records that belong to this one.
void EntityDialog::FillGoMenu(QMenu& menu)
{
    menu.addAction(Tr("Refresh"), this, [this] {
        if (MayLeave("Changes were made. Do you really want to discard them")) Try([this] { FormRefresh(); });
    });
    menu.addSeparator();
    AddScreens(menu, screens, "Go", [this](const QString& name) {
        if (!pages->TakeOver(true)) return;    // What is wrong may stand in the other record, such as a client's birth date.
        Try([&] {
            screens.openRelated ? screens.openRelated(name, module->Set().Current()) : screens.Open(name);
            if (!pages->IsTyped()) ShowAnew();    // a deposit made there has moved its policy's first unpaid premium
        });
    });
    for (QAction* entry : menu.findChildren<QAction*>()) {
        if (entry->data().toString() == module->entity.name) entry->setEnabled(false);
        if (entry->data().toString() == "Reports") entry->setVisible(false);
    }
}
