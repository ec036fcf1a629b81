/*
 * Presents insurance plans in a tree, with a tabbed page on the chosen one where its fields, texts
 * and picture can be changed and saved. A change of selection starts a timer; when it fires,
 * ChoosePlan settles unsaved changes and loads the plan into the module, whose Shown signal calls
 * ShowPlanPage. That fills the heading and the tab in sight, and a change of tab calls it again.
 * The text editor and the picture write to the module's rows, which Save then stores through
 * FormSave.
 */
#include "quotations/ui/TfrmPlanGlance.h"
#include "core/Codes.h"
#include "platform/data/Show.h"
#include "platform/entity/Screens.h"
#include "platform/forms/chart/ChartView.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Form.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/grid/Export.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/richtext/TfrmRichViewEditor.h"
#include "platform/print/RichText.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "quotations/ui/TablePanel.h"
#include <QPushButton>
#include <QStackedWidget>
#include <QTabBar>
#include <QTreeWidget>

namespace {
constexpr int pictureSide = 220;
}

TfrmPlanGlance::TfrmPlanGlance(Screens& screens, QWidget* parent) : TfrmBase(parent), screens(screens), plan(Db()), tree(new QTreeWidget)
{
    setWindowTitle(Tr("Plan at a glance"));
    hasFavorites = false;
    tree->setObjectName("trvPlan");
    tree->setHeaderHidden(true);
    tree->setFrameShape(QFrame::NoFrame);
    tree->setMinimumWidth(276);
    tree->setIndentation(14);
    FillTree();
    // The first plan is read directly, since the tree's signals are not connected yet. For the
    // same reason the constructor calls ShowPlanPage itself at the end. An empty tree passes a
    // null key.
    plan.FormShowRecord(tree->currentItem() ? tree->currentItem()->data(0, Qt::UserRole) : QVariant());

    auto* all = look::Borderless<QHBoxLayout>(this);
    all->addWidget(MakeTree(), 3);
    all->addWidget(Hairline(Qt::Vertical));
    // MakeDetail also creates the forms and pages that the connections below rely on.
    all->addWidget(MakeDetail(), 7);
    setFocusProxy(tree);

    rested.setSingleShot(true);
    // Another change within 200 ms starts the wait again, so ten quick steps through the tree load
    // one plan, not ten.
    rested.setInterval(200);
    connect(tree, &QTreeWidget::currentItemChanged, &rested, qOverload<>(&QTimer::start));
    connect(&rested, &QTimer::timeout, this, [this] { Try([this] { ChoosePlan(); }); });
    for (Form* form : {features, defaults}) connect(&plan, &EntityModule::Waved, form, &Form::Follow);
    connect(&plan, &EntityModule::Shown, this, &TfrmPlanGlance::ShowPlanPage);
    connect(&plan, &EntityModule::Lost, this, [this] {    // Nothing is left to be shown or changed. Another click on the plan reads it.
        // Without a current item, a click on the same plan counts as a change, which Qt would not
        // signal otherwise. Clearing it starts the timer too, but ChoosePlan returns on the null
        // key.
        tree->setCurrentItem(nullptr);
        // The parent is the whole right side, so heading, tabs and the Save button disappear
        // together until ShowPlanPage brings them back.
        pages->parentWidget()->hide();
    });
    ShowPlanPage();
}

// The forms go before the module that they show.
TfrmPlanGlance::~TfrmPlanGlance() { delete pages; }

QWidget* TfrmPlanGlance::MakeTree()
{
    auto* side = new QWidget;
    look::SetGround(side, look::paper);
    auto* heading = new QLabel(Tr("Plan at a glance"));
    heading->setFont(look::Font(18, true));
    auto* column = new QVBoxLayout(side);
    column->setContentsMargins(look::margin, 12, 8, 8);
    column->setSpacing(8);
    column->addWidget(heading);
    column->addWidget(tree);
    return side;
}

void TfrmPlanGlance::FillTree()
{
    auto* company = new QTreeWidgetItem(tree, {"LIC"});
    auto *active = new QTreeWidgetItem(company, {Tr("Active Plan")}), *expired = new QTreeWidgetItem(company, {Tr("Expired Plan")});
    RecordSet plans(Db(), "select PlanInternalNo, PlanNo, PlanName, ExpiryDate, UseInPresentation from InsurancePlan "
                          "where CompanyShortName = 'LIC' order by OrderNo");
    plans.Open();
    for (const Row& row : plans.Rows()) {
        // Of many old plans nobody knows the day on which they were withdrawn. They are not offered any more.
        const bool isActive = row.Has("ExpiryDate") ? row.Date("ExpiryDate") > Today() : row.Bit("UseInPresentation");
        // A plan that expires today is already listed as expired, because the date must lie after
        // today. Without a date, UseInPresentation decides. Within each branch the order of the
        // query is kept.
        auto* item = new QTreeWidgetItem(isActive ? active : expired, {glance::PlanTitle(row)});
        // ChoosePlan compares this key with that of the loaded plan. The branch items carry none,
        // so choosing one loads nothing.
        item->setData(0, Qt::UserRole, row.Value("PlanInternalNo"));
        item->setToolTip(0, item->text(0));    // A long name is cut.
    }
    company->setExpanded(true);
    active->setExpanded(true);
    // Without active plans the first expired one is chosen. If there is none either, child(0) is
    // null and nothing is selected.
    tree->setCurrentItem(active->childCount() ? active->child(0) : expired->child(0));
}

QWidget* TfrmPlanGlance::MakeDetail()
{
    title = new QLabel;
    title->setFont(look::Font(18, true));
    // A long title is cut instead of forcing the window wider.
    title->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    dates = new QLabel;
    dates->setForegroundRole(QPalette::PlaceholderText);
    QPushButton* save = look::Button(Tr("&Save"), {}, look::Main);
    save->setObjectName("pbSave");
    connect(save, &QPushButton::clicked, this, &TfrmPlanGlance::Save);

    features = new Form(plan.entity.pages[0].fields, {plan, screens});
    // A table from edge to edge that covers its frame, as on the other pages.
    for (const QWidget* around : std::initializer_list<QWidget*>{features, features->findChild<Grid*>()->parentWidget()})
        around->layout()->setContentsMargins(0, 0, 0, 0);
    defaults = new Form(plan.entity.pages[1].fields, {plan, screens});
    graph = new ChartView;
    // The graph is a view of its own, which the panel does not fill; ShowPlanPage does that.
    bonus = new TablePanel({{"Bonus History", glance::BonusHistory},
                            {"Bonus Graph", nullptr, graph},
                            {"Revisionary Bonus", glance::RevisionaryBonus},
                            {"Final Additional Bonus", glance::FinalAdditionalBonus},
                            {"Loyalty Addition", glance::LoyaltyAdditions}});
    rates = new TablePanel({{"Basic Rates", glance::BasicRates},
                            {"Commission", glance::Commission},
                            {"NAV", glance::FundPrices},
                            {"Service Tax Applicable", glance::ServiceTaxes},
                            {"Default Values", nullptr, defaults}});
    auto* tabs = new QTabBar;
    tabs->setDrawBase(false);
    tabs->setExpanding(false);
    pages = new QStackedWidget;
    // The order must match PageNo, because the tab's index is both the index in the stack and the
    // value that ShowPlanPage switches on. A doubled ampersand shows as one; a single one would
    // mark a shortcut key.
    const std::pair<const char*, QWidget*> all[]{{"Features", features},
                                                 {"Bonus / Loyalty", bonus},
                                                 {"Basic Rates / Comm. / NAV", rates},
                                                 {"Main Features && Image", MakeTextPage("MainFeature", true)},
                                                 {"Plan Description", MakeTextPage("Description", false)}};
    for (const auto& [caption, page] : all) {
        tabs->addTab(Tr(caption));
        pages->addWidget(page);
    }
    // Connected after the tabs are added, since adding the first one already emits currentChanged,
    // when the page is not complete.
    connect(tabs, &QTabBar::currentChanged, this, [this](int page) {
        pages->setCurrentIndex(page);
        Try([this] { ShowPlanPage(); });
    });

    auto* head = new QWidget;
    look::SetGround(head, look::canvas);
    auto* inHead = new QGridLayout(head);
    inHead->setContentsMargins(look::margin, 12, look::margin, 0);
    inHead->setVerticalSpacing(2);
    inHead->addWidget(title, 0, 0);
    inHead->addWidget(dates, 1, 0);
    inHead->addWidget(save, 0, 1, 2, 1);
    inHead->addWidget(tabs, 2, 0, 1, 2);
    inHead->setColumnStretch(0, 1);
    auto* detail = new QWidget;
    auto* column = look::Borderless<QVBoxLayout>(detail);
    column->addWidget(head);
    column->addWidget(pages, 1);
    return detail;
}

QWidget* TfrmPlanGlance::MakeTextPage(const char* column, bool withPicture)
{
    auto* text = new RichTextEdit;
    text->setReadOnly(true);
    // The bare pointer is kept here and in the lambda, so column must outlive the window, as a
    // string literal does.
    texts.push_back({column, text});
    const auto edit = [this, column] {
        Try([&] {
            ChoosePlan();    // It may not have come to rest, and would change under the editor.
            const Row row = plan.Description(language);
            const QByteArray before = row.Value(column).toByteArray();
            // The row is written only if the bytes differ, so looking at a text without changing
            // it leaves the row alone.
            if (const QByteArray after = TfrmRichViewEditor("Plan Description", before, {}, this).Edit(); after != before) row[column] = after;
            ShowTexts();
        });
    };
    connect(text, &RichTextEdit::DoubleClicked, this, edit);
    QPushButton* button = look::Button(Tr("&Edit..."), "edit", look::Flat);
    connect(button, &QPushButton::clicked, this, edit);
    // Empty for now: ShowTexts writes the caption, which names the current language, on the links
    // of both text pages.
    languageLinks.push_back(new LinkLabel({}));
    connect(languageLinks.back(), &LinkLabel::Clicked, this, [this] { Try([this] { ChooseLanguage(); }); });

    auto* page = new QWidget;
    auto* grid = new QGridLayout(page);
    grid->setContentsMargins(look::margin, 8, look::margin, look::margin);
    grid->addWidget(languageLinks.back(), 0, 0, Qt::AlignLeft);
    grid->addWidget(button, 0, 1);
    grid->addWidget(text, 1, 0, 1, 2);
    grid->setColumnStretch(0, 1);
    // ShowTexts uses picture whichever text page is in sight, so one of the pages must be made
    // with it.
    if (!withPicture) return page;
    picture = new QLabel;
    picture->setFixedSize(pictureSide, pictureSide);
    picture->setAlignment(Qt::AlignCenter);
    picture->setToolTip(Tr("Double Click to change"));
    // QLabel has no signal for a double click, so eventFilter catches it.
    picture->installEventFilter(this);
    look::SetGround(picture, look::canvas);
    grid->addWidget(picture, 1, 2, Qt::AlignTop);
    return page;
}

void TfrmPlanGlance::ChoosePlan()
{
    // The editor and the picture call this directly, so a timer still running would only repeat
    // the work.
    rested.stop();
    const QVariant key = tree->currentItem() ? tree->currentItem()->data(0, Qt::UserRole) : QVariant();
    if (key.isNull() || key == plan.Key()) return;
    if (!MayLeave()) {    // The tree goes back to the plan that stays on show.
        QTreeWidgetItemIterator item(tree);
        while (*item && (*item)->data(0, Qt::UserRole) != plan.Key()) ++item;
        // This starts the timer again, but then the key equals that of the loaded plan and the
        // call ends early.
        return tree->setCurrentItem(*item);
    }
    // This must wait for MayLeave, which asks the forms about typed input that may still have to
    // be saved.
    for (Form* form : {features, defaults}) form->Forget();
    plan.FormShowRecord(key);
}

void TfrmPlanGlance::ShowPlanPage()
{
    // The panels keep this function and call it again when another of their views is chosen, so it
    // fetches the current row each time.
    const auto shown = [this] { return plan.Set().Current(); };
    const Row row = shown();
    pages->parentWidget()->show();
    title->setText(Tr("Detail of Plan ") + glance::PlanTitle(row));
    QStringList days;
    // A missing date drops its caption too: with only a start date, the line has one entry and no
    // gap after it.
    for (const auto& [caption, column] : {std::pair{"Introduction Date : ", "StartDate"}, {"Expiry Date : ", "ExpiryDate"}})
        if (row.Has(column)) days << Tr(caption) + FormatDateInWords(row.Date(column));
    dates->setText(days.join("      "));
    for (Form* form : {features, defaults}) form->Follow();
    // Features needs no case, as its form has just followed the plan above.
    switch (pages->currentIndex()) {
    // The graph is drawn even while another view of the panel is in sight, because a switch to it
    // within the panel does not come through here.
    case Bonus: graph->Show(glance::BonusGraph(row)); return bonus->Show(shown);
    case Rates: return rates->Show(shown);
    case MainFeatures:
    case Description: return ShowTexts();
    }
}

void TfrmPlanGlance::ShowTexts()
{
    const Row row = plan.Set("PlanDescription").Find({{"Language", language}});
    for (const auto& [column, text] : texts) text->Load(row.Value(column).toByteArray());
    // The result is dereferenced at once, so language must hold a code from codes::languages.
    // ChooseLanguage takes its codes from that list.
    const auto name = std::ranges::find(codes::languages, QVariant(language), &Codes::value_type::second);
    for (LinkLabel* link : languageLinks) link->setText(Tr("Click Here to Change Language (%1)").arg(Tr(name->first)));
    QPixmap image;
    // Empty or unreadable bytes make loadFromData return false, and the hint takes the picture's
    // place. An image of 800 by 400 shrinks to 220 by 110 and keeps its proportions.
    if (image.loadFromData(plan.Set().Current().Value("PlanImage").toByteArray()))
        picture->setPixmap(image.scaled(picture->size(), Qt::KeepAspectRatio, Qt::SmoothTransformation));
    else
        picture->setText(picture->toolTip());
}

void TfrmPlanGlance::ChooseLanguage()
{
    QStringList names;
    for (const auto& [name, code] : codes::languages) names << Tr(name);
    // The names are in the order of the codes, so the chosen index fits both. A negative one means
    // no choice, and the language stays.
    if (const int chosen = screens.Choose(names); chosen >= 0) language = codes::languages[size_t(chosen)].second.toString();
    ShowTexts();
}

void TfrmPlanGlance::ChangePicture()
{
    // A selection still waiting for the timer is loaded first, or the picture would go to the
    // previous plan.
    ChoosePlan();
    plan.Set().Current()["PlanImage"] = print::PictureFile(AskForPicture(this, "All (*.jpg *.jpeg *.png *.bmp)"));
    ShowTexts();
}

bool TfrmPlanGlance::eventFilter(QObject* watched, QEvent* event)
{
    // The filter is installed on the picture alone, so watched needs no check.
    if (event->type() == QEvent::MouseButtonDblClick) Try([this] { ChangePicture(); });
    return TfrmBase::eventFilter(watched, event);
}

bool TfrmPlanGlance::MayLeave()
{
    // The module does not yet know of input still being typed, so both forms are asked as well.
    if (!plan.Changed() && !features->IsTyped() && !defaults->IsTyped()) return true;
    bool saves = false;
    // No lets the user leave without saving, and Yes only if Save succeeds. If the question itself
    // fails, the plan stays.
    return Try([&] { saves = ask->YesOrNo("Data has been modified. Would you like to save the changes"); }) && (!saves || Save());
}

bool TfrmPlanGlance::Save()
{
    // Typed input must reach the module before FormSave. If either form refuses, nothing is saved.
    if (!features->TakeOver() || !defaults->TakeOver()) return false;
    const BusyCursor busy;
    return Try([this] { plan.FormSave(); });
}

// An event that is not accepted keeps the window open.
void TfrmPlanGlance::closeEvent(QCloseEvent* event) { event->setAccepted(MayLeave()); }

// Prints the table in sight.
void TfrmPlanGlance::FormPrint()
{
    const int page = pages->currentIndex();
    const TablePanel* panel = page == Bonus ? bonus : page == Rates ? rates : nullptr;
    // The text pages, the graph and the default values yield no grid, and then nothing is printed.
    const Grid* grid = page == Features ? features->findChild<Grid*>() : panel ? panel->ShownGrid() : nullptr;
    if (grid) Try([&] { PrintGrid(*grid, title->text(), screens, panel ? panel->ShownCaption() : Tr("Features")); });
}
