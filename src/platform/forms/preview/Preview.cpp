/*
 * Joins the settings of a report, its pages and the commands on them in one window. Make lets the
 * settings produce a report, fits it to the page setup, resets `changes` to the looks of its
 * scheme and calls LayOut, which hands the pages to the view. Clicks on the pages alter `changes`
 * or the report's table and go through LayOut alone, so they last until the next Make. Printing,
 * exporting and mailing send the pages of the view, after HasReport has seen to it that there are
 * some. `isTyped` guards what the user wrote: edits set it, a finished output clears it, and
 * closing or Make ask while it is set.
 */
#include "platform/forms/preview/Preview.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/ExportDialog.h"
#include "platform/forms/preview/PageSetup.h"
#include "platform/forms/preview/PageView.h"
#include "platform/forms/preview/Printing.h"
#include "platform/forms/preview/ReportSettings.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Tr.h"
#include <QCloseEvent>
#include <QMenu>
#include <QPushButton>

Preview::Preview(Database& db, const Entity& entity, Screens& screens, const QVariant& record, QWidget* parent)
    : TfrmBase(parent), screens(screens), view(new PageView), settings(new ReportSettings(db, entity, screens))
{
    setWindowTitle(Tr(entity.Caption()));
    setObjectName("frmBasePreview");
    hasFavorites = false;
    auto* row = new QHBoxLayout;
    row->setSpacing(0);
    auto* all = look::Borderless<QVBoxLayout>(this);
    all->addWidget(MakeHead(windowTitle()));
    all->addWidget(Hairline());
    all->addLayout(row, 1);
    view->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Expanding);    // The settings have what they need.
    row->addWidget(view, 1);
    row->addWidget(settings);
    setFocusProxy(settings);

    settings->showReport = [this] { return Make(); };
    connect(settings, &ReportSettings::Closed, this, [this] { ShowSettings(false); });
    connect(view, &PageView::Turned, this, &Preview::Turned);
    connect(view, &PageView::Clicked, this, &Preview::Change);
    // The view has emitted nothing yet, so the buttons get their first state here.
    Turned();
    const bool asks = !entity.pages.empty();
    // An entity without pages has nothing to choose: the settings are closed for good, and the
    // keys go to the pages.
    if (!asks) {
        ShowSettings(false);
        customize->hide();
        setFocusProxy(view);
    }
    // With choices open and no record given, the report waits for the user.
    if (record.isNull() && asks) return;
    if (!record.isNull()) settings->Chosen()["record"] = record;
    // The column is looked up first, as not all settings have one of that name. The settings stay
    // open when Make fails, so that the user can correct them.
    const bool confirms = settings->Chosen().In().ColumnIndex("AutoConfirm") >= 0 && settings->Chosen().Bit("AutoConfirm");
    if (Make() && confirms) {
        ShowSettings(false);
        setFocusProxy(view);
    }
}

QWidget* Preview::MakeHead(const QString& title)
{
    auto* head = new QWidget;
    auto* row = new QHBoxLayout(head);
    row->setContentsMargins(look::margin, 10, 12, 10);
    row->setSpacing(4);
    auto* name = new TitleLabel(title);
    name->setFont(look::Font(18, true));
    row->addWidget(name);
    row->addSpacing(16);
    const auto add = [&](const char* text, const char* icon, const std::function<void()>& press) {
        QPushButton* button = look::Button(Tr(text), icon, look::Flat);
        button->setToolTip(button->text());
        connect(button, &QPushButton::clicked, this, press);
        row->addWidget(button);
        return button;
    };
    // On the first page this asks for -1, which the view ignores.
    back = {add("First page", "first", [this] { view->GoTo(0); }), add("Prev page", "left", [this] { view->GoTo(view->Current() - 1); })};
    on = {add("Next page", "right", [this] { view->GoTo(view->Current() + 1); }),
          add("Last page", "last", [this] { view->GoTo(view->Count() - 1); })};
    goTo = add("Goto Page", "goto", [this] { GoToPage(); });
    toPdf = add("Export to PDF", "pdf", [this] { ExportToPDF(); });
    ShowTexts({back[0], back[1], on[0], on[1], goTo, toPdf}, 0);
    row->addStretch();

    // The order must be that of PageView::Zoom, as the index of the segment is cast to it. The
    // connection back from the view keeps the segments right when a double click changes the zoom.
    auto* zoom = new Segments({Tr("Whole Page"), Tr("Actual Size"), Tr("Page Width")});
    zoom->Choose(view->Zoomed());
    connect(zoom, &Segments::Changed, view, [this](int chosen) { view->SetZoom(PageView::Zoom(chosen)); });
    connect(view, &PageView::ZoomChanged, zoom, [this, zoom] { zoom->Choose(view->Zoomed()); });
    row->addWidget(zoom);
    row->addSpacing(4);
    // The button is checkable, so when the click arrives isChecked already tells the new state.
    customize = add("Customize...", "sliders", [this] { ShowSettings(customize->isChecked()); });
    customize->setCheckable(true);
    customize->setChecked(true);
    return head;
}

void Preview::resizeEvent(QResizeEvent* event)
{
    TfrmBase::resizeEvent(event);
    settings->Spread();    // They keep their width by themselves.
    ShowTexts({back[0], back[1], on[0], on[1], goTo, toPdf}, window()->width());
}

// Also keeps the button in step when the settings are closed from within. setChecked doesn't emit
// clicked, so this doesn't call itself.
void Preview::ShowSettings(bool shown)
{
    settings->setVisible(shown);
    customize->setChecked(shown);
    shown ? settings->setFocus() : view->setFocus();
}

void Preview::closeEvent(QCloseEvent* event) { event->setAccepted(!isTyped || ask->MayLose("Changes were made. Do you really want to close")); }

// A report in sight goes out as it is. Only when there is none, or an empty one, does the answer
// of Confirm count.
bool Preview::HasReport() { return (report && !print::IsEmpty(*report)) || settings->Confirm(); }

// Asks before anything is touched: if the user wants to keep what he typed, report and pages stay
// as they were.
bool Preview::Make()
{
    if (isTyped && !ask->MayLose("Changes were made. Do you really want to discard them")) return false;
    isTyped = false;
    Db().Hear();
    const auto make = [this] {
        const BusyCursor busy;
        const InLanguage english("ENG");    // unless the report chooses another
        report = std::make_shared<const print::Report>(WithPageSetup(settings->Make()));
        // Must come between the new report and LayOut, which uses both. Fonts, colours, texts and
        // pictures changed by clicks end here.
        changes = print::Look(report->scheme);
        LayOut();
    };
    if (!Try(make, [this](const QString& field) { settings->GoTo(field); })) {
        // What is in sight belongs to other settings, maybe to another client.
        report.reset();
        view->Show({});
        SetHint({});
        return false;
    }
    // LayOut keeps the page that was in sight, but a new report is read from its start.
    view->GoTo(0);
    // Set here too, since Turned gives no hint while the window is hidden, as it is when the
    // constructor calls Make.
    SetHint(view->Count() ? Tr("Page %1 of %2").arg(1).arg(view->Count()) : QString());
    // The empty report is kept, but HasReport treats it as none.
    if (print::IsEmpty(*report)) {
        ask->Say("No records to print");
        return false;
    }
    settings->StandBesideReport();
    view->setFocus();
    return true;
}

void Preview::LayOut()
{
    const BusyCursor busy;
    view->Show(print::LayOut(report, changes));
    // Keeps only the text. The last hit was a page and an item number in the old layout, which may
    // now be something else; the next repeat starts at the page in sight.
    search = {search.text};
}

void Preview::Turned()
{
    // Without pages Current is 0 and Count is 0, so both groups are off, as they are with a single
    // page.
    for (QPushButton* button : back) button->setEnabled(view->Current() > 0);
    for (QPushButton* button : on) button->setEnabled(view->Current() + 1 < view->Count());
    goTo->setEnabled(view->Count() > 0);
    if (view->Count() && isVisible()) SetHint(Tr("Page %1 of %2").arg(view->Current() + 1).arg(view->Count()));
}

void Preview::GoToPage()
{
    const QString typed = ask->Text("Goto Page", "Page No", {});
    bool isNumber = false;
    const int page = typed.toInt(&isNumber);
    if (!isNumber) return ask->Say("Invalid Page No", Ask::Error);
    // A number that is too high leads to the last page: 99 of 12 gives index 11. Zero and negative
    // numbers do nothing.
    if (page > 0) view->GoTo(std::min(page, view->Count()) - 1);
}

// ---- what leaves it

void Preview::FormPrint()
{
    // The flag is cleared only by a finished print. When the user cancels it keeps its value, and
    // when printing throws the assignment isn't reached.
    if (HasReport()) Try([&] { isTyped &= !PrintPages(view->Pages(), this); });
}

void Preview::ExportTo()
{
    if (HasReport()) isTyped &= !ExportReport(view->Pages(), view->Current(), screens);
}

void Preview::Email(const Codes& addressBook)
{
    if (HasReport()) isTyped &= !EmailReport(view->Pages(), view->Current(), screens, addressBook);
}

QVariant Preview::Recipients() const { return report && report->recipients ? report->recipients() : QVariant(); }

void Preview::ExportToPDF()
{
    const QString file = HasReport() ? AskForFile(this, "Print Preview.pdf", "PDF Files (*.pdf)") : QString();
    if (!file.isEmpty())
        Try([&] {
            const BusyCursor busy;
            const QStringList files = print::Write(view->Pages(), file);
            // After the writing, so that a failure leaves the typed changes marked as not yet
            // saved.
            isTyped = false;
            OpenFile(files.first());
        });
}

// ---- searching

void Preview::FormSearch(bool again)
{
    if (again) {
        if (search.text.isEmpty()) return;
        // `sight` is the page that was current after the last hit. If it still is, the search goes
        // on behind that hit; if the user has turned the page, it starts at the top of the one he
        // reads.
        const bool goesOn = search.page >= 0 && search.sight == view->Current();    // else from where the user reads now
        goesOn ? Search(search.page, search.next) : Search(view->Current(), 0);
        return;
    }
    const QString text = ask->Text("Search Report", "Search for", search.text);
    if (text.isNull()) return;
    if (text.isEmpty()) return ask->Say("Please enter some text to search for.", Ask::Warning);
    search.text = text.toLower();
    if (!Search(0, 0)) ask->Say("No matches were found.");
}

bool Preview::Search(int page, size_t first)
{
    // `first` holds only for the page the search starts on; the later ones are searched from their
    // first item.
    for (; page < view->Count(); ++page, first = 0) {
        const std::vector<print::Item>& items = view->Pages().pages[size_t(page)].items;
        for (; first < items.size(); ++first) {
            if (items[first].kind != print::Item::Text || !items[first].text.contains(search.text, Qt::CaseInsensitive)) continue;
            view->Frame(page, view->Pages().InkOf(items[first]));
            // Current is asked after Frame, which may have scrolled. It can differ from the page
            // of the hit when several are in sight. Going on at first + 1 means that a text with
            // two matches is shown once.
            search = {search.text, page, view->Current(), first + 1};
            return true;
        }
    }
    // The next repeat begins at the page in sight again.
    search.page = -1;
    return false;
}

// ---- changes by clicks

void Preview::Change(const print::Item& item, const QPoint& at)
{
    // What the menu needs is copied from the item first: it lives in the pages of the view, and
    // LayOut replaces those.
    const print::Role role = item.role;
    const print::Place place = view->Pages().PlaceOf(item);
    const print::Style style = changes.Of(view->Pages().BlockOf(item), role, place);
    const QString wording = view->Pages().WordingOf(item);
    QMenu menu;
    // Each entry makes its change and lays the report out again. A change that throws skips the
    // layout. The entries refer to variables of this method, which is sound because menu.exec
    // returns only after the choice.
    const auto offer = [&](const char* text, const std::function<void()>& change) {
        return menu.addAction(Tr(text), [this, change] {
            Try([&] {
                change();
                LayOut();
            });
        });
    };
    if (item.kind == print::Item::Picture) {
        offer("Edit...", [&] { changes.pictures[place] = AskForPicture(this, "JPEG Image (*.jpg *.jpeg)"); });
        menu.exec(at);
        return;
    }
    // An entry in `changed` replaces the whole style, so the parts that don't change are passed
    // along.
    offer("Font", [&] { changes.changed[{place, role}] = {AskForFont(style.font, this), style.ink, style.ground}; });
    // This colours the ground behind the text; the ink stays.
    offer("Color", [&] {
        const QColor ground = AskForColour(style.ground, this);
        changes.changed[{place, role}] = {style.font, style.ink, ground};
    });
    offer("Edit...", [&] {
        const QString typed = ask->Text("New Value", "New Value : ", changes.TextOf(wording, place));
        // Null means cancelled and leaves before anything is stored. An empty text is a valid
        // value and blanks the item.
        if (typed.isNull()) throw Abort{};
        // Filed under the wording, not under the text now shown, so a second edit replaces the
        // first.
        changes.texts[{place, wording}] = typed;
        isTyped = true;
    })->setEnabled(!wording.isEmpty());
    if (role == print::Role::Data && view->Pages().BlockOf(item).editable)
        offer("Edit Table...", [&] {
            auto edited = report->editTable(screens);
            if (!edited) return;
            // The edited report needs the page setup again. Unlike in Make, `changes` is kept.
            report = std::make_shared<const print::Report>(WithPageSetup(std::move(*edited)));
            isTyped = true;
        });
    menu.addSeparator();
    // Only the font is handed on, neither ink nor ground.
    offer("Apply to All", [&] { changes.SetDataFont(style.font); });
    menu.exec(at);
}
