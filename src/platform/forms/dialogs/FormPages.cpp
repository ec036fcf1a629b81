#include "platform/forms/dialogs/FormPages.h"
#include "platform/data/AskOnce.h"
#include "platform/forms/editors/NameLists.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include <QApplication>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QScrollArea>
#include <QScrollBar>
#include <QStackedWidget>
#include <QStyle>
#include <QTabBar>

namespace {
// As large as what it holds; it scrolls where the screen is smaller.
class PageArea : public QScrollArea {
public:
    explicit PageArea(Form* page) : page(page)
    {
        setWidget(page);
        setWidgetResizable(true);
        setFrameShape(NoFrame);
        setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        setFocusPolicy(Qt::NoFocus);
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) {
            if (!now || !isAncestorOf(now) || QApplication::mouseButtons()) return;    // a button would move away from its click
            ensureWidgetVisible(now, 0, 24);
            horizontalScrollBar()->setValue(0);
        });
    }
    QSize sizeHint() const override { return widget()->sizeHint(); }
    void Fit() { page->FitInto(viewport()->size()); }

protected:
    void resizeEvent(QResizeEvent* event) override
    {
        QScrollArea::resizeEvent(event);
        Fit();
    }

private:
    Form* page;
};

// What is typed next replaces the field's text. The focus alone doesn't select it where the field had it already, or right after a
// message, when the window isn't active yet.
void Enter(QWidget* stop, Qt::FocusReason reason = Qt::TabFocusReason)
{
    stop->setFocus(reason);
    if (auto* text = qobject_cast<QLineEdit*>(stop->window()->focusWidget())) text->selectAll();
}
}

FormPages::FormPages(const Editor::Place& place, Form::Width width, QWidget* parent)
    : QWidget(parent), module(place.module), tabs(new QTabBar), note(new TitleLabel(this)), stack(new QStackedWidget)
{
    tabs->setDrawBase(false);
    tabs->setExpanding(false);
    tabs->setFocusPolicy(Qt::NoFocus);
    for (const entity::Page& page : module.entity.pages) {
        auto* form = new Form(page.fields, place, width);
        forms.push_back(form);
        tabs->addTab(Tr(page.caption).replace("& ", "&& "));
        stack->addWidget(new PageArea(form));
        connect(form, &Form::Refused, this, [this, index = int(forms.size()) - 1](QWidget* field) {
            tabs->setCurrentIndex(index);
            field->setFocus(Qt::TabFocusReason);
        });
        connect(form, &Form::Blamed, this, &FormPages::GoTo);
    }
    connect(tabs, &QTabBar::currentChanged, this, &FormPages::Turn);
    note->setFont(look::Font(12, true));
    note->hide();

    auto* strip = new QWidget;
    look::SetGround(strip, look::canvas);
    auto* inStrip = new QHBoxLayout(strip);
    inStrip->setContentsMargins(12, 4, 12, 0);
    inStrip->addWidget(tabs);
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addWidget(strip);
    all->addWidget(stack, 1);
}

Form* FormPages::Page() const { return forms[size_t(stack->currentIndex())]; }

void FormPages::Follow()
{
    const AskOnce once;
    if (module.Base().IsServer()) {
        QStringList names;
        for (const Form* form : forms) names << form->NamesWanted();
        names.removeDuplicates();
        NameLists::Of(module.Base()).AskAhead(names);
    }
    int shown = 0;
    for (size_t i = 0; i < forms.size(); ++i) {
        if (forms[i]->Follow() || !isVisible()) {    // Layouts learn late what fields have come up, hidden ones never.
            for (QWidget* around = forms[i]; around; around = around->isWindow() ? nullptr : around->parentWidget()) around->updateGeometry();
            if (isVisible()) static_cast<PageArea*>(stack->widget(int(i)))->Fit();
        }
        // The tab bar forgets that it must lay out a tab anew when the next call changes nothing.
        const auto& only = module.entity.pages[i].shown;
        const bool holds = !only || only->holds(module.Set().Current());
        if (!holds) forms[i]->Forget();    // as a field that is switched off
        if (holds != tabs->isTabVisible(int(i))) tabs->setTabVisible(int(i), holds);
        shown += holds;
    }
    tabs->parentWidget()->setVisible(shown > 1);
}

int FormPages::SpreadIn(QSize room)
{
    if (tabs->parentWidget()->isVisibleTo(this)) room.rheight() -= tabs->parentWidget()->sizeHint().height();
    int most = 1;
    for (Form* form : forms) {
        const int columns = form->SpreadIn(room);
        most = std::max(most, columns);
        // Its fields need no more room because another page does.
        form->setMaximumWidth(columns > 2 ? QWIDGETSIZE_MAX : 2 * Form::WidthOfPanel() + style()->pixelMetric(QStyle::PM_ScrollBarExtent));
    }
    return most;
}

// What was refused has the focus, also on a page that the user has turned.
bool FormPages::TakeOver(bool isWayBack)
{
    const auto refusing = std::ranges::find_if_not(forms, [=](Form* form) { return form->TakeOver(isWayBack); });
    if (refusing == forms.end()) return true;
    const QPointer<QWidget> refused = window()->focusWidget();
    tabs->setCurrentIndex(int(refusing - forms.begin()));
    if (refused) refused->setFocus(Qt::TabFocusReason);
    return false;
}

void FormPages::Forget()
{
    for (Form* form : forms) form->Forget();
}

bool FormPages::IsTyped() const
{
    return std::any_of(forms.begin(), forms.end(), [](const Form* form) { return form->IsTyped(); });
}

// The page gets the focus at its first field, with its text selected. Left to itself it would take the focus without that.
void FormPages::Turn(int page)
{
    QWidget* focused = window()->focusWidget();
    const bool typing = focused && stack->isAncestorOf(focused);
    if (typing) focused->clearFocus();
    stack->setCurrentIndex(page);
    if (const std::vector<QWidget*> stops = Page()->Stops(); typing && !stops.empty()) stops[0]->setFocus(Qt::TabFocusReason);
}

void FormPages::Begin() { BeginPage(PageAfter(-1, 1)); }

void FormPages::BeginPage(int page)
{
    tabs->setCurrentIndex(page);
    if (const std::vector<QWidget*> stops = Page()->Stops(); !stops.empty()) Enter(stops[0]);
}

int FormPages::PageAfter(int page, int step) const
{
    for (page += step; page >= 0 && page < int(forms.size()); page += step)
        if (tabs->isTabVisible(page)) return page;
    return -1;
}

Editor* FormPages::Find(const QString& column)
{
    if (column.isEmpty()) return nullptr;
    // "Permanent.Zip" is that address's, "Zip" anyone's. "SubAgency.Name" may be a column of lines.
    for (const auto& [name, inAnySet] : {std::pair(column, false), {column, true}, {column.section('.', 0, 0), true}})
        for (size_t i = 0; i < forms.size(); ++i)
            if (Editor* editor = forms[i]->Find(name, inAnySet)) {
                tabs->setCurrentIndex(int(i));
                return editor;
            }
    return nullptr;
}

void FormPages::BeginAt(const QString& column)
{
    if (Editor* editor = Find(column)) Enter(editor);
}

void FormPages::Tell(const QString& text)
{
    note->hide();
    const std::vector<QWidget*> stops = text.isEmpty() ? std::vector<QWidget*>() : Page()->Stops();
    if (stops.empty()) return;
    constexpr int side = 24;
    note->setText(text);
    note->setParent(Page());
    const QPoint first = stops[0]->mapTo(Page(), QPoint());
    const int wide = std::min(note->sizeHint().width(), Page()->width() - 2 * side);
    note->setGeometry(std::min(first.x(), Page()->width() - side - wide), 0, wide, first.y());
    note->show();
}

void FormPages::GoTo(const QString& column)
{
    if (Editor* editor = Find(column)) editor->Refuse(EntityModule::ColumnOf(column));
}

bool FormPages::Takes(QKeyEvent& event)
{
    const int key = event.key();
    if (key == Qt::Key_Return || key == Qt::Key_Enter) {
        auto* button = qobject_cast<QPushButton*>(window()->focusWidget());
        button ? button->click() : Move(true, false);
        return true;
    }
    if ((key != Qt::Key_PageDown && key != Qt::Key_PageUp) || !(event.modifiers() & Qt::ControlModifier)) return false;
    const bool next = key == Qt::Key_PageDown;
    const int page = PageAfter(stack->currentIndex(), next ? 1 : -1);
    if (page >= 0 && TakeOver(!next)) BeginPage(page);
    return true;
}

namespace {
bool IsAside(const QWidget* stop) { return qobject_cast<const LinkLabel*>(stop) || look::KindOf(stop) == look::Aside; }
}

void FormPages::MoveOn(bool next) { Move(next, true); }

// Through the fields of the page, on to the next page, and after the last one to the buttons. Enter passes over links and what else
// stands beside a field, Tab does not.
void FormPages::Move(bool next, bool withLinks)
{
    const int step = next ? 1 : -1;
    const QPointer<QWidget> left = window()->focusWidget();
    if (!Page()->TakeOver(!next)) return;
    // What was typed may have switched its own field off. The way goes on from there all the same, and not from where Qt has put the focus.
    const QWidget* focused = left && !left->isEnabled() ? left.data() : window()->focusWidget();
    std::vector<QWidget*> stops = Page()->Stops(focused);    // of the record on show now: it may have opened another one
    const size_t fields = stops.size();
    stops.insert(stops.end(), buttons.begin(), buttons.end());
    const auto at = std::find_if(stops.begin(), stops.end(), [&](const QWidget* stop) { return stop == focused || stop->isAncestorOf(focused); });
    const int from = at == stops.end() ? -1 : int(at - stops.begin());
    int to = from + step;
    while (!withLinks && to >= 0 && to < int(fields) && IsAside(stops[size_t(to)])) to += step;
    const bool leavesFields = from >= 0 && from < int(fields) && (to < 0 || to >= int(fields));
    if (const int page = leavesFields ? PageAfter(stack->currentIndex(), step) : -1; page >= 0) {
        tabs->setCurrentIndex(page);
        stops = Page()->Stops();
        if (!withLinks) std::erase_if(stops, IsAside);
        if (stops.empty()) stops = {buttons[0]};
        to = next ? 0 : int(stops.size()) - 1;
    }
    Enter(stops[size_t((to + int(stops.size())) % int(stops.size()))], next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
}
