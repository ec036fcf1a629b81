/*
 * Runs the calculator's dialog: a stack of forms, one for each module, with page labels at the
 * left and buttons below. One page number serves throughout: module, entry in forms, label id and
 * stack index must agree. Build makes the widgets and runs again on a change of language, while
 * the modules in pages live on. Before a click on a label changes the page, and before a
 * calculation, the shown form must agree through TakeOver.
 */
#include "quotations/ui/TfrmCalculator.h"
#include "platform/forms/dialogs/FormPages.h"
#include "platform/forms/editors/NameLists.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Tr.h"
#include "platform/system/Try.h"
#include <QButtonGroup>
#include <QPushButton>
#include <QStackedWidget>

TfrmCalculator::TfrmCalculator(Screens& screens, QWidget* parent) : QDialog(parent), screens(screens), pages(Db())
{
    setObjectName("frmCalculator");
    setWindowFlag(Qt::WindowMinimizeButtonHint);
    Build();
    resize(std::max(sizeHint().width(), 1040), 540);
    ShowPage(0);
}

// The forms go before the modules that they show.
TfrmCalculator::~TfrmCalculator() { delete stack; }

// Makes the window in the language of the moment.
void TfrmCalculator::Build()
{
    // Build may run a second time, so the old widgets go first. The layout is not a widget and
    // needs a delete of its own. With stack null until the new one is complete, the destructor has
    // nothing to delete twice.
    qDeleteAll(findChildren<QWidget*>(Qt::FindDirectChildrenOnly));
    delete layout();
    forms.clear();
    stack = nullptr;
    auto made = std::make_unique<QStackedWidget>();    // If the server goes away, the forms go before their modules.
    setWindowTitle(Tr("Calculator"));
    for (int i = 0; i < pages.Count(); ++i) {
        auto* form = new FormPages({pages.Module(i), screens});
        forms.push_back(form);
        made->addWidget(form);
        // The form is the receiver, so Qt drops these connections when a rebuild deletes it,
        // although the module lives on.
        connect(&pages.Module(i), &EntityModule::Waved, form, &FormPages::Follow);
        connect(&pages.Module(i), &EntityModule::Shown, form, &FormPages::Follow);
        connect(&NameLists::Of(Db()), &NameLists::Changed, form, &FormPages::Follow);
        form->Follow();
    }
    // Any other key leaves the premium to the one year.
    connect(forms[size_t(pages.IndexOf("tsYield"))]->findChild<GridCells*>(), &GridCells::Entered, this, [](Row year, const QString& column) {
        if (column == "AnnualPremium") calculator::FillDownYieldColumn(year);
    });
    stack = made.release();
    auto* all = look::Borderless<QGridLayout>(this);
    all->addWidget(MakeNavigation(), 0, 0);
    all->addWidget(stack, 0, 1);
    all->addWidget(MakeButtons(), 1, 0, 1, 2);
    all->setColumnStretch(1, 1);
}

// It stays open while the main window changes its language.
void TfrmCalculator::changeEvent(QEvent* event)
{
    if (event->type() == QEvent::LanguageChange) {
        // Read before Build, which replaces the stack; the new one starts at its first page.
        const int page = stack->currentIndex();
        const bool isBuilt = Try([&] {
            Build();
            ShowPage(page);
        });
        if (!isBuilt) return void(close());    // Half a window would fail with the next key.
    }
    QDialog::changeEvent(event);
}

QWidget* TfrmCalculator::MakeNavigation()
{
    auto* panel = new QWidget;
    labels = new QButtonGroup(panel);
    look::SetGround(panel, look::canvas);
    auto* column = new QVBoxLayout(panel);
    column->setContentsMargins(12, 18, 12, 12);
    column->setSpacing(4);
    for (int i = 0; i < pages.Count(); ++i) {
        QPushButton* label = look::Button(Tr(pages.Label(i)), {}, look::Flat);
        label->setObjectName("lbl" + pages.Module(i).entity.name);
        label->setCheckable(true);
        // Without focus on the labels, a click does not pull it out of the field being edited.
        label->setFocusPolicy(Qt::NoFocus);
        labels->addButton(label, i);
        column->addWidget(label);
    }
    column->addStretch();
    // The click has already checked the new label. If TakeOver refuses page 2 while page 0 is
    // shown, ShowPage(0) checks the old label again.
    connect(labels, &QButtonGroup::idClicked, this, [this](int page) { ShowPage(Shown().TakeOver() ? page : stack->currentIndex()); });
    return panel;
}

QWidget* TfrmCalculator::MakeButtons()
{
    QPushButton *refresh = look::Button(Tr("&Refresh")), *calculate = look::Button(Tr("C&alculate"), {}, look::Main),
                *close = look::Button(Tr("&Close"));
    connect(refresh, &QPushButton::clicked, this, [this] {
        // Hidden forms are included, and Begin follows even if the refresh fails.
        for (FormPages* form : forms) form->Forget();
        Try([this] { pages.Refresh(); });
        Shown().Begin();
    });
    connect(calculate, &QPushButton::clicked, this, &TfrmCalculator::Calculate);
    connect(close, &QPushButton::clicked, this, &QDialog::reject);
    auto* bottom = new QWidget;
    look::SetGround(bottom, look::canvas);
    auto* row = new QHBoxLayout(bottom);
    row->setContentsMargins(look::margin, 12, 24, 12);
    row->addStretch();
    for (QPushButton* button : {calculate, refresh, close}) {
        button->setMinimumWidth(96);
        row->addWidget(button);
    }
    // The forms must exist by now, as all of them share these three buttons.
    for (FormPages* form : forms) form->SetButtons({calculate, refresh, close});
    return bottom;
}

FormPages& TfrmCalculator::Shown() const { return *forms[size_t(stack->currentIndex())]; }

void TfrmCalculator::ShowPage(int page)
{
    // Checking a label from code does not emit idClicked, so this does not call itself again.
    labels->button(page)->setChecked(true);
    stack->setCurrentIndex(page);
    Shown().Begin();
}

void TfrmCalculator::Calculate()
{
    if (!Try([] { Db().Hear(); }) || !Shown().TakeOver()) return;    // Another desk may have corrected the policy.
    // If the save fails over a field, the second function receives its name and takes the user
    // there.
    Try([this] { pages.Module(stack->currentIndex()).FormSave(); }, [this](const QString& field) { Shown().GoTo(field); });
}

void TfrmCalculator::keyPressEvent(QKeyEvent* event)
{
    // The form has first claim on a key. What it declines goes to QDialog, where Escape closes the
    // window.
    if (!Shown().Takes(*event)) QDialog::keyPressEvent(event);
}

bool TfrmCalculator::focusNextPrevChild(bool next)
{
    // True tells Qt that the focus has been dealt with, so Tab follows the form's own order.
    Shown().MoveOn(next);
    return true;
}
