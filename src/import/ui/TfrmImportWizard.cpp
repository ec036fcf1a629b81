/*
 * Leads the user over seven stacked pages, from choosing a source to saving its policies. A click
 * runs GoToPage: Leave does the work of the page left, pages for which Applies is false are
 * skipped, and ShowPage prepares the next one and lets FollowPage set texts and buttons.
 * AnalyseData fills one WorkBook when the last page about the source is left, the later pages
 * correct it and Save stores it. An exception from Leave ends the step before the page changes, so
 * the user stays where he is.
 */
#include "import/ui/TfrmImportWizard.h"
#include "import/ui/FormatPage.h"
#include "import/ui/ListPages.h"
#include "import/ui/Portal.h"
#include "import/ui/SourcePage.h"
#include "import/ui/TreePage.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QLabel>
#include <QPushButton>
#include <QStackedWidget>
#include <QTimer>

namespace importing {
namespace {
// Indexed by Page, so a new page needs its entry at the same place here, in the enum and in the
// constructor's list of widgets.
const struct {
    const char *heading, *explanation;
} pageTexts[] = {
    {"Please specify the Type & location of the file to be imported",
     "The wizard reads your policies from a data file of LIC or from the database of another program. Nothing is saved before the last page."},
    {"Please specify the data format", "Choose the format under which every value of the preview stands in its own column."},
    {"Other Settings",
     "With these settings as they are, all policies are imported. Those that ended by a death or a surrender are closed by a claim without an "
     "amount."},
    {"Following Errors occured while verifying data...",
     "These rows will be left out. If nearly all are listed, please go back and choose another format."},
    {"New agency(s) that will be created from this text file",
     "These agency codes are not in your data yet. Enter the agents' names, and clear the tick of an agency whose policies you don't want."},
    {"Policy To Convert",
     "The premium or the nominee of these stored policies differs in the file, or it has another F. U. P. The ticked ones get what the file "
     "has, the others stay as they are."},
    {"Click the Next button to start saving",
     "Families, their members and their policies: only what is ticked is saved. A green family is in your data already, a blue member has another "
     "address than his family, and a red policy has a name to check. Right click a member to give him a family of his own. Should an import go "
     "wrong, File > Restore on this computer brings back your data from before it: choose TrivenskaBack.bak. In an office only an administrator "
     "can do that."}};
const QString leftOut = "These rows will be left out.";    // Only a data file has formats to choose from.
}

// TreePage keeps a reference to the book. It stays good because AnalyseData assigns each new
// analysis to the same object.
TfrmImportWizard::TfrmImportWizard(Screens& screens)
    : source(new SourcePage), format(new FormatPage(screens)), settings(new SettingsPage(screens)), errors(new ErrorPage),
      agencies(new AgencyPage(screens, book)), conversions(new ConversionPage(book)), tree(new TreePage(screens, book)), pages(new QStackedWidget),
      heading(new QLabel), explanation(new QLabel)
{
    setWindowTitle(Tr("Data Import Wizard"));
    setObjectName("frmImportWizard");
    hasFavorites = false;
    look::SetGround(this, look::paper);
    for (QWidget* page : std::initializer_list<QWidget*>{source, format, settings, errors, agencies, conversions, tree}) pages->addWidget(page);
    heading->setObjectName("heading");
    heading->setFont(look::Font(18, true));
    explanation->setForegroundRole(QPalette::PlaceholderText);
    explanation->setWordWrap(true);

    auto* content = new QVBoxLayout;
    content->setContentsMargins(look::margin, 14, look::margin, 12);
    content->setSpacing(4);
    content->addWidget(heading);
    content->addWidget(explanation);
    content->addSpacing(10);
    content->addWidget(pages, 1);
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addLayout(content, 1);
    all->addWidget(MakeBottomBar());
    setFocusProxy(source);

    connect(tree, &TreePage::Hinted, this, &TfrmBase::SetHint);
    connect(source, &SourcePage::Changed, this, &TfrmImportWizard::FollowPage);
    connect(source, &SourcePage::PortalChosen, this, [this] { Try([this] { OpenPortal(); }); });
    // ImportNew shows the wizard before it sends this signal, so the page is FileName by then. On
    // a later page the signal only sets the flag and leaves the user where he is.
    bus.Subscribe(Signal::UseLicPortalIndy, [this](const Signal&) {
        usesHttpsPortal = true;
        if (pages->currentIndex() == FileName) Try([this] { OpenPortal(); });    // It was asked for by the menu.
    });
    // Has to follow MakeBottomBar, which creates the buttons that FollowPage sets.
    FollowPage();
}

QWidget* TfrmImportWizard::MakeBottomBar()
{
    ownFormat = look::Button(Tr("If your data is in a different format than provided in the List, &Click Here"), {}, look::Flat);
    previous = look::Button(Tr("&Previous"));
    next = look::Button(Tr("&Next"), {}, look::Main);
    next->setObjectName("btnNext");
    auto* bar = new QWidget;
    look::SetGround(bar, look::canvas);
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(look::margin, 12, look::margin, 12);
    row->addWidget(ownFormat);
    row->addStretch();
    for (QPushButton* button : {previous, next}) {
        button->setMinimumWidth(110);
        row->addWidget(button);
        connect(button, &QPushButton::clicked, this, [this, forward = button == next] {
            // A step can open messages, which process events. A click that comes in meanwhile
            // finds busy already true and is dropped, so one click's step can't start inside
            // another's.
            if (std::exchange(busy, true)) return;
            Try([&] { GoToPage(forward); });
            busy = false;
        });
    }
    connect(ownFormat, &QPushButton::clicked, format, &FormatPage::ToggleEditor);
    return bar;
}

bool TfrmImportWizard::Applies(Page page) const
{
    switch (page) {
    case SelectDataFormat:
    case Setting: return source->IsDataFile();
    case ErrorMessage: return !book.errors.isEmpty();
    case Agency: return book.HasNewAgencies();
    case PremiumChange: return book.HasDecisions();
    default: return true;
    }
}

// The last page that says what to read.
TfrmImportWizard::Page TfrmImportWizard::LastOfSource() const { return source->IsDataFile() ? Setting : FileName; }

void TfrmImportWizard::GoToPage(bool forward)
{
    const BusyCursor cursor;
    int page = pages->currentIndex();
    if (forward && page == VerifySave) return Save();
    // Previous skips this, so going back neither reads nor analyses anything.
    if (forward) Leave(Page(page));
    // From FileName with another program's database, 1 and 2 are skipped because they need a data
    // file. Without errors or new agencies but with decisions, the loop stops at 5, PremiumChange.
    // The first and the last page apply without condition, which keeps the index within 0 to 6.
    do page += forward ? 1 : -1;
    while (!Applies(Page(page)));
    ShowPage(Page(page));
}

void TfrmImportWizard::Leave(Page page)
{
    // Reading must come before the analysis: for a database FileName is also the last page of the
    // source, so one click does both.
    if (page == FileName) source->Read();
    if (page == SelectDataFormat) format->Chosen();
    if (page == LastOfSource()) AnalyseData();
    if (page == Agency) {
        agencies->TakeOver();
        book.DropUnselectedAgencies();
    }
}

void TfrmImportWizard::ShowPage(Page page)
{
    if (page == SelectDataFormat) {
        const QStringList names = GetDataFormatNames(source->IsSalarySavings(), source->IsDevelopmentOfficer());
        // The two ticks make a number from 0 to 3; salary savings alone gives 2. The format page
        // begins anew only if this or the edition differs, so going back and forth keeps the
        // layout chosen there.
        if (const QString now = source->Edition() + QString::number(2 * source->IsSalarySavings() + source->IsDevelopmentOfficer());
            now != formatsFor) {
            format->Begin(source->lines, names, IsFromPortal() ? GetDefaultLayoutName() : QString());
            formatsFor = now;
        }
    }
    if (page == VerifySave) tree->Show();
    // From Agency on there is something to correct, so closeEvent has to ask. The list of errors
    // alone doesn't count.
    mayBeCorrected |= page >= Agency;
    pages->setCurrentIndex(page);
    FollowPage();
    pages->currentWidget()->setFocus(Qt::TabFocusReason);
}

void TfrmImportWizard::FollowPage()
{
    const int page = pages->currentIndex();
    // On the last page tree->Show has just set the hint, and clearing it here would lose it.
    if (page != VerifySave) SetHint({});
    heading->setText(Tr(pageTexts[page].heading));
    explanation->setText(Tr(page == ErrorMessage && !source->IsDataFile() ? leftOut : pageTexts[page].explanation));
    ownFormat->setVisible(page == SelectDataFormat);
    previous->setEnabled(page != FileName);
    const bool hasFamilies = !std::ranges::all_of(book.families, &WorkFamily::dropped);
    // Changes to stored policies can be saved without a single family. Then the text about the
    // tree is hidden, but Next stays enabled.
    const bool hasNothing = page == VerifySave && !hasFamilies && book.changes.empty();
    explanation->setVisible(page != VerifySave || hasFamilies);
    if (hasNothing) heading->setText(Tr("There is nothing new to import"));
    next->setEnabled(!source->File().isEmpty() && !hasNothing);
}

bool TfrmImportWizard::IsFromPortal() const { return source->IsDataFile() && (IsPortalFile(source->File()) || source->File() == portalFile); }

// The user's corrections are kept as long as he changes nothing that the analysis rests on.
void TfrmImportWizard::AnalyseData()
{
    FileOptions options = settings->Options();
    options.developmentOfficer = source->IsDevelopmentOfficer();
    options.modeInCharacters = format->HasModeInCharacters();
    options.savedOn = source->SavedOn();
    // The edition stands for what was read, so the lines themselves needn't be compared. Whatever
    // else the analysis comes to depend on has to be added here, or a change of it would leave the
    // old book in place.
    const Input input{source->Edition(), format->Chosen().columns, options};
    if (input == analysed) return;
    if (source->IsDataFile()) WriteRegValue("DefaultDataFormat", format->ChosenName());
    book = source->IsDataFile() ? Analyse(source->lines, format->Chosen(), options) : Analyse(source->other);
    book.fromPortal = IsFromPortal();
    analysed = input;
    mayBeCorrected = false;
    // These pages still show the replaced book. The tree is not among them because ShowPage fills
    // it whenever it is reached.
    errors->Show(book.errors);
    agencies->Show();
    conversions->Show();
}

void TfrmImportWizard::Save()
{
    // A correction still standing in the fields beside the tree has to reach the book before it is
    // saved.
    tree->TakeOver();
    try {
        if (!SaveImport(book)) return ask->Say("Nothing that is ticked is new, so nothing was imported");
    } catch (const Outdated&) {
        // With analysed emptied, Next makes a new book even if the user changes nothing. The
        // exception goes on to the Try around the click, after the page has been changed.
        analysed = {};
        ShowPage(LastOfSource());    // Its Next compares the file again.
        throw;
    }
    next->setEnabled(false);
    isSaved = true;
    ask->Say("Data imported Successfully");
    QTimer::singleShot(0, this, [] { TSignalClient().Send(Signal::Back); });    // The click must be over before the page goes.
}

void TfrmImportWizard::closeEvent(QCloseEvent* event)
{
    const bool isBegun = !isSaved && mayBeCorrected && (!book.families.empty() || !book.changes.empty());
    event->setAccepted(!isBegun || ask->MayLose("Nothing has been imported yet. Do you want to close the wizard and lose your corrections?"));
}

void TfrmImportWizard::OpenPortal()
{
    portalFile = DownloadFromPortal(usesHttpsPortal ? "Download From Portal" : "Download Data from LIC Portal");
    // Without a download the file named before is chosen again and the page stays. Otherwise the
    // new file is read at once, as if Next had been clicked.
    source->ChooseDataFile(portalFile.isEmpty() ? source->File() : portalFile);
    if (!portalFile.isEmpty()) GoToPage(true);
}

}
