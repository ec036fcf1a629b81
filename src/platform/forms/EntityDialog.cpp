#include "platform/forms/EntityDialog.h"
#include "platform/forms/Controls.h"
#include "platform/forms/Form.h"
#include "platform/forms/Look.h"
#include "platform/forms/Messages.h"
#include "platform/forms/NameLists.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/system/Signals.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QStackedWidget>
#include <QStyle>
#include <QTabBar>

namespace {
// As large as what it holds; it scrolls where the screen is smaller.
class PageArea : public QScrollArea {
public:
    explicit PageArea(QWidget* page)
    {
        setWidget(page);
        setWidgetResizable(true);
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setFocusPolicy(Qt::NoFocus);
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
            if (now && isAncestorOf(now)) ensureWidgetVisible(now, 24, 24);
        });
    }
    QSize sizeHint() const override { return widget()->sizeHint(); }
};
}

EntityDialog::EntityDialog(Screens& screens, const Entity& entity, QWidget* parent)
    : QDialog(parent), screens(screens), module(MakeModule(Db(), entity)), tabs(new QTabBar), stack(new QStackedWidget)
{
    setWindowTitle(Tr(entity.caption));
    tabs->setDrawBase(false);
    tabs->setExpanding(false);
    tabs->setFocusPolicy(Qt::NoFocus);
    for (const Page& page : module->entity.pages) {
        auto* form = new Form(page.fields, {*module, screens});
        forms.push_back(form);
        tabs->addTab(Tr(page.caption).replace("& ", "&& "));
        stack->addWidget(new PageArea(form));
        connect(form, &Form::Refused, this, [this, form](QWidget* field) {
            TurnTo(int(std::find(forms.begin(), forms.end(), form) - forms.begin()));
            field->setFocus(Qt::TabFocusReason);
        });
    }
    connect(tabs, &QTabBar::currentChanged, stack, &QStackedWidget::setCurrentIndex);

    save = look::Button({}, {}, look::Main);
    cancel = look::Button(Tr("&Cancel"));
    go = look::Button(Tr("&Go"), "down", look::Flat);
    save->setObjectName("pbSave");
    cancel->setObjectName("pbCancel");
    for (QPushButton* button : {save, cancel}) button->setMinimumWidth(96);
    connect(save, &QPushButton::clicked, this, &EntityDialog::FormSave);
    connect(cancel, &QPushButton::clicked, this, &EntityDialog::reject);
    connect(go, &QPushButton::clicked, this, [this] {
        QMenu menu;
        FillGoMenu(menu);
        menu.exec(go->mapToGlobal(QPoint(0, -menu.sizeHint().height())));
    });

    auto *strip = new QWidget, *bottom = new QWidget;
    for (QWidget* area : {strip, bottom}) look::SetGround(area, look::canvas);
    auto* inStrip = new QHBoxLayout(strip);
    inStrip->setContentsMargins(12, 4, 12, 0);
    inStrip->addWidget(tabs);
    strip->setVisible(forms.size() > 1);
    auto* row = new QHBoxLayout(bottom);
    row->setContentsMargins(look::margin, 12, 24, 12);
    row->addWidget(go);
    row->addStretch();
    row->addWidget(save);
    row->addWidget(cancel);
    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    all->addWidget(strip);
    all->addWidget(stack, 1);
    all->addWidget(bottom);

    connect(module.get(), &EntityModule::Waved, this, &EntityDialog::Follow);
    connect(module.get(), &EntityModule::Shown, this, &EntityDialog::Begin);
    connect(&NameLists::Of(module->Base()), &NameLists::Changed, this, &EntityDialog::Follow);
}

EntityDialog::~EntityDialog() = default;

void EntityDialog::FormRefresh() { module->FormRefresh(); }
void EntityDialog::FormShowRecord(const QVariant& key) { module->FormShowRecord(key); }

void EntityDialog::SetName(const QString& typed)
{
    if (const Field* name = NameLists::OwnName(module->entity); name && !typed.isEmpty()) module->Set().Current()[name->column] = typed;
}

// Another record is on show: from its first field on.
void EntityDialog::Begin()
{
    for (Form* form : forms) form->Forget();
    save->setText(module->IsNew() ? Tr("&Add") : Tr("S&ave"));
    Follow();
    if (!isVisible()) {
        const QSize room = screen()->availableSize() - QSize(40, 60), wanted = sizeHint();
        resize(QSize(wanted.width() + (wanted.height() > room.height() ? style()->pixelMetric(QStyle::PM_ScrollBarExtent) : 0), wanted.height())
                   .boundedTo(room));
    }
    BeginPage(PageAfter(-1, 1));
}

void EntityDialog::BeginPage(int page)
{
    TurnTo(page);
    if (const std::vector<QWidget*> stops = forms[size_t(page)]->Stops(); !stops.empty()) stops[0]->setFocus(Qt::TabFocusReason);
}

void EntityDialog::Follow()
{
    for (size_t i = 0; i < forms.size(); ++i) {
        forms[i]->Follow();
        if (const auto& shown = module->entity.pages[i].shown) tabs->setTabVisible(int(i), shown->holds(module->Set().Current()));
    }
}

bool EntityDialog::TakeOver()
{
    return std::all_of(forms.begin(), forms.end(), [](Form* form) { return form->TakeOver(); });
}

void EntityDialog::FormSave()
{
    save->setFocus();    // ends what is being typed
    if (!TakeOver()) return;
    save->setEnabled(false);
    const bool saved = Try(
        [this] {
            const BusyCursor busy;
            module->FormSave();
        },
        [this](const QString& field) { GoTo(field); });
    save->setEnabled(true);
    if (!saved) return;
    TSignalClient().Send(Signal::Saved(module->entity.name), {}, module->Key().toInt(), this);
    if (closeOnSave) return accept();
    Try([this] { FormRefresh(); });
}

bool EntityDialog::MayLeave(const QString& question) const
{
    const bool typed = std::any_of(forms.begin(), forms.end(), [](const Form* form) { return form->IsTyped(); });
    return (!typed && !module->Changed()) || ask->Yes(question);
}

void EntityDialog::reject()
{
    if (closeOnSave || MayLeave("Changes were made. Do you really want to close")) QDialog::reject();
}

void EntityDialog::closeEvent(QCloseEvent* event)
{
    event->ignore();
    reject();
}

// ---- Keyboard

void EntityDialog::keyPressEvent(QKeyEvent* event)
{
    const int key = event->key();
    if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        if (auto* button = qobject_cast<QPushButton*>(focusWidget())) return button->click();
        return MoveOn(true, false);
    }
    if ((key == Qt::Key_PageDown || key == Qt::Key_PageUp) && event->modifiers() & Qt::ControlModifier) {
        const int page = PageAfter(stack->currentIndex(), key == Qt::Key_PageDown ? 1 : -1);
        if (page >= 0 && TakeOver()) BeginPage(page);
        return;
    }
    QDialog::keyPressEvent(event);
}

bool EntityDialog::focusNextPrevChild(bool next)
{
    MoveOn(next, true);
    return true;
}

// Through the fields of the page, on to the next page, and after the last one to the buttons. Enter passes over links, Tab does not.
void EntityDialog::MoveOn(bool next, bool withLinks)
{
    const int step = next ? 1 : -1;
    Form* form = forms[size_t(stack->currentIndex())];
    if (!form->TakeOver()) return;
    form = forms[size_t(stack->currentIndex())];    // it may have opened another record
    std::vector<QWidget*> stops = form->Stops();
    const size_t fields = stops.size();
    stops.insert(stops.end(), {save, cancel, go});
    const QWidget* focused = focusWidget();
    const auto at = std::find_if(stops.begin(), stops.end(), [&](const QWidget* stop) { return stop == focused || stop->isAncestorOf(focused); });
    const int from = at == stops.end() ? -1 : int(at - stops.begin());
    int to = from + step;
    while (!withLinks && to >= 0 && to < int(fields) && qobject_cast<LinkLabel*>(stops[size_t(to)])) to += step;
    const bool leavesFields = from >= 0 && from < int(fields) && (to < 0 || to >= int(fields));
    if (const int page = leavesFields ? PageAfter(stack->currentIndex(), step) : -1; page >= 0) {
        TurnTo(page);
        stops = forms[size_t(page)]->Stops();
        if (stops.empty()) stops = {save};
        to = next ? 0 : int(stops.size()) - 1;
    }
    stops[size_t((to + int(stops.size())) % int(stops.size()))]->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}

int EntityDialog::PageAfter(int page, int step) const
{
    for (page += step; page >= 0 && page < int(forms.size()); page += step)
        if (tabs->isTabVisible(page)) return page;
    return -1;
}

void EntityDialog::TurnTo(int page) { tabs->setCurrentIndex(page); }

void EntityDialog::GoTo(const QString& field)
{
    for (size_t i = 0; i < forms.size() && !field.isEmpty(); ++i)
        if (Editor* editor = forms[i]->Find(field)) {
            TurnTo(int(i));
            return editor->Refuse();
        }
}

// ---- The Go menu

void EntityDialog::contextMenuEvent(QContextMenuEvent* event)
{
    QMenu menu;
    FillGoMenu(menu);
    menu.exec(event->globalPos());
}

// Opens the records that belong to this one.
void EntityDialog::FillGoMenu(QMenu& menu)
{
    menu.addAction(Tr("Refresh"), this, [this] {
        if (MayLeave("Changes were made. Do you really want to open the other record")) Try([this] { FormRefresh(); });
    });
    menu.addSeparator();
    AddScreens(menu, screens, "Go", [this](const QString& name) {
        if (TakeOver()) Try([&] { screens.Open(name, screens.related ? screens.related(name, module->Set().Current()) : QVariant()); });
    });
    for (QAction* entry : menu.findChildren<QAction*>()) {
        if (entry->data().toString() == module->entity.name) entry->setEnabled(false);
        if (entry->data().toString() == "Reports") entry->setVisible(false);
    }
}
