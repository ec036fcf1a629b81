/*
 * Holds the one page setup of the program in `setup` and lays it over reports. The dialog is
 * filled by Show; its save step is Take, which checks the entries and then replaces `setup` as a
 * whole. PaperFor works out the sheet for a report from it, and WithPageSetup puts that sheet into
 * the report before it is laid out. As long as `setup` is empty, reports keep the page they came
 * with.
 */
#include "platform/forms/preview/PageSetup.h"
#include "platform/entity/Screens.h"
#include <QPrinterInfo>
#include <optional>

using namespace entity;

namespace {
struct Setup {
    QString printer;
    QPageLayout page;
};
std::optional<Setup> setup;

const Codes papers{{"A3", QPageSize::A3},
                   {"A4", QPageSize::A4},
                   {"A5", QPageSize::A5},
                   {"B5", QPageSize::B5},
                   {"US Letter", QPageSize::Letter},
                   {"US Legal", QPageSize::Legal},
                   {"Foolscap", QPageSize::Folio},
                   {"Custom", QPageSize::Custom}};

// "paper" carries the number of the QPageSize id, so it can be compared with the enum directly.
bool IsCustom(Row chosen) { return chosen.Int("paper") == QPageSize::Custom; }

// Rounded to whole millimetres for display: US Letter, 215.9 x 279.4, shows as 216 x 279.
void ShowSize(Row chosen, const QPageSize& paper)
{
    const QSizeF size = paper.size(QPageSize::Millimeter);
    chosen["width"] = qRound(size.width());
    chosen["height"] = qRound(size.height());
}

void Show(Row chosen)
{
    const Setup now = setup.value_or(Setup{QPrinterInfo::defaultPrinterName(), print::A4()});
    const QMarginsF margins = now.page.margins(QPageLayout::Millimeter);
    chosen["printer"] = now.printer;
    chosen["paper"] = int(now.page.pageSize().id());
    ShowSize(chosen, now.page.pageSize());
    chosen["left"] = qRound(margins.left());
    chosen["right"] = qRound(margins.right());
    chosen["top"] = qRound(margins.top());
    chosen["bottom"] = qRound(margins.bottom());
}

// The margins are tried against the paper's shorter side as width and its longer one as height. On
// A4, 210 wide, left and right margins of 80 each leave 50 and pass; 80 and 81 leave 49 and don't.
void Take(Row chosen)
{
    constexpr int longest = 2'000, leastRoom = 50;
    for (const char* side : {"width", "height"})
        Refuse(chosen.Int(side) < 1 || chosen.Int(side) > longest, QString("Please enter a number from 1 to %1").arg(longest), side);
    // Reports turn the paper by themselves, so it is kept upright.
    const auto [width, height] = std::minmax({chosen.Int("width"), chosen.Int("height")});
    const QMargins margins(chosen.Int("left"), chosen.Int("top"), chosen.Int("right"), chosen.Int("bottom"));
    for (const char* side : {"left", "right", "top", "bottom"})
        Refuse(chosen.Int(side) < 0 || width - margins.left() - margins.right() < leastRoom || height - margins.top() - margins.bottom() < leastRoom,
               "The margins leave no room on the paper", side);
    // A listed paper is built from its id, so it has its exact size and not the rounded one of the
    // fields. ExactMatch is for custom sizes: Qt's default takes anything within 3 points for a
    // standard paper, and 211 x 297 could become A4.
    const QPageSize paper = IsCustom(chosen) ? QPageSize(QSizeF(width, height), QPageSize::Millimeter, {}, QPageSize::ExactMatch)
                                             : QPageSize(QPageSize::PageSizeId(chosen.Int("paper")));
    setup = {chosen.Text("printer"), QPageLayout(paper, QPageLayout::Portrait, margins, QPageLayout::Millimeter)};
}
}

void AskForPageSetup(Screens& screens)
{
    Codes printers;
    for (const QString& name : QPrinterInfo::availablePrinterNames()) printers.push_back({name, name});
    const If hasPrinters{[any = !printers.empty()](Row) { return any; }}, isCustom{IsCustom};
    const auto showPaper = [](Row chosen) {
        // Choosing "Custom" leaves width and height as they are, so the user starts from the
        // numbers of the paper before.
        if (!IsCustom(chosen)) ShowSize(chosen, QPageSize(QPageSize::PageSizeId(chosen.Int("paper"))));
    };
    screens.Fill(
        {.name = "PageSetup",
         .caption = "Page Setup",
         .newRow = Show,
         .rules = {{{"paper"}, showPaper}},
         .save = Take,
         .button = "&OK",
         .pages = {
             {"Main",
              {{"Printer :", "printer", printers, Wide, hasPrinters},
               {"Paper :", "paper", papers, Wide, Start{int(QPageSize::A4)}},
               {"Width (mm) :", "width", Start{0}, isCustom},
               {"Height (mm) :", "height", Start{0}, isCustom},
               {"Margins (mm)", "",
                Fields{
                    {"Left :", "left", Start{0}}, {"Right :", "right", Start{0}}, {"Top :", "top", Start{0}}, {"Bottom :", "bottom", Start{0}}}}}}}});
}

QPageLayout PaperFor(const print::Report& report)
{
    if (!setup || report.ownPaper) return report.page;
    QPageLayout page = setup->page;
    // The stored page is upright. Turning it in Qt leaves the margins alone: the left one is still
    // on the left of the turned page.
    page.setOrientation(report.page.orientation());
    return page;
}

print::Report WithPageSetup(print::Report report)
{
    const QPageLayout chosen = PaperFor(report);
    const QSizeF paper = chosen.fullRect(QPageLayout::Millimeter).size(), own = report.page.fullRect(QPageLayout::Millimeter).size();
    // A millimetre of tolerance absorbs rounding. A cover drawn for A4 on US Letter counts as
    // smaller, 279 against 297 in height, though Letter is wider.
    const bool isSmaller = paper.width() < own.width() - 1 || paper.height() < own.height() - 1;
    if (!report.cover.empty() && isSmaller) return report;
    const auto room = [](const QPageLayout& page) { return page.paintRect(QPageLayout::Millimeter).width(); };
    // To be worked out before the page is replaced, as it needs the old one. From 190 mm between
    // the margins to 128 gives 0.67; a wider paper gives 1, so nothing is stretched.
    report.narrowed = std::min(1., room(chosen) / room(report.page));
    report.page = chosen;
    return report;
}

QString ChosenPrinter() { return setup ? setup->printer : QString(); }
