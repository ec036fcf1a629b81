/*
 * Brings the pages of a report to a printer or into a PDF file. One PrintPages prepares the
 * printer, lets the user choose and calls the other, which writes the file in one piece or paints
 * page by page through PrintChosen. PrintChosen knows nothing of reports: it handles range, order,
 * copies and failures, and leaves the drawing to its callback. A printer that doesn't take the job
 * ends in a DatabaseError, while cancelling is just false.
 */
#include "platform/forms/preview/Printing.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/PageSetup.h"
#include "platform/print/writers/Write.h"
#include "platform/system/Errors.h"
#include "platform/system/Files.h"
#include <QDialogButtonBox>
#include <QLibrary>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <QPrinterInfo>

namespace {
// Qt counts pages from 1, the result from 0: the range 2-3 gives 1, 2, or 2, 1 with the last page
// first. No range means all pages. A range wholly beyond the end, such as 7-9 of 5 pages, throws
// instead of printing nothing.
print::Chosen PagesFor(const QPrinter& printer, int count)
{
    const QPageRanges ranges = printer.pageRanges();
    print::Chosen chosen;
    for (int page = 0; page < count; ++page)
        if (ranges.isEmpty() || ranges.contains(page + 1)) chosen.push_back(page);
    if (chosen.empty()) throw DatabaseError{"Invalid Page No"};
    if (printer.pageOrder() == QPrinter::LastPageFirst) std::reverse(chosen.begin(), chosen.end());
    return chosen;
}

// Nothing is cut off on a paper that is smaller than the pages. Labels and forms need their exact size.
double PartThatFits(const print::Pages& pages, const QPageLayout& page)
{
    const QSizeF paper = page.fullRect(QPageLayout::Point).size() * print::unitsPerPoint;
    // The tighter side decides: A4 pages on A5 have 148 / 210 = 0.705 and 210 / 297 = 0.707, so
    // 0.705 is taken. Above 0.99 the result is 1, so rounding doesn't shrink a page and a larger
    // paper doesn't enlarge it.
    const double part = std::min(paper.width() / pages.paper.width(), paper.height() / pages.paper.height());
    return pages.report->ownPaper || part > 0.99 ? 1 : part;
}

// Qt hands the job to the system's spooler and never looks at the answer.
bool SpoolerRefused()
{
    constexpr int firstError = 0x400;
    // Looked up at run time, so the program also starts where there is no CUPS; the answer then
    // counts as not refused.
    const auto lastAnswer = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    return lastAnswer && lastAnswer() >= firstError;
}
}

bool AskForPrinter(QPrinter& printer, int count, QWidget* parent)
{
    QPrintDialog dialog(&printer, parent);
    dialog.setMinMax(1, count);
    dialog.setOption(QPrintDialog::PrintPageRange);
    // Qt 6.4 refuses whatever is typed into its list of pages; "from" and "to" work.
    for (const char* name : {"pagesRadioButton", "pagesLineEdit"})
        if (auto* broken = dialog.findChild<QWidget*>(name)) broken->hide();
    // A dialog without such a button box is left as it is.
    if (const auto* buttons = dialog.findChild<QDialogButtonBox*>()) look::SetKind(buttons->button(QDialogButtonBox::Ok), look::Main);
    return dialog.exec() == QDialog::Accepted;
}

void PrintChosen(QPrinter& printer, int count, const std::function<void(QPainter&, int page)>& paint)
{
    const print::Chosen chosen = PagesFor(printer, count);
    const auto refuse = [&] {
        throw DatabaseError{"The printer " + printer.printerName() + " doesn't take the document. Please check that it is there and switched on"};
    };
    const bool isFile = !printer.outputFileName().isEmpty();
    QPainter painter;
    // Qt doesn't notice that a printer has gone since it was chosen.
    if ((!isFile && !QPrinterInfo::availablePrinterNames().contains(printer.printerName())) || !painter.begin(&printer)) refuse();
    // Where the printer can't repeat by itself, the loop does: 3 pages in 2 copies make 6 rounds,
    // 0 1 2 0 1 2, so each copy comes out in order.
    const int copies = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    for (size_t i = 0; i < chosen.size() * size_t(copies); ++i) {
        // begin has already opened the first sheet; a new one here would leave it blank.
        if (i && !printer.newPage()) refuse();
        paint(painter, chosen[i % chosen.size()]);
    }
    // The painter is ended first, since the job is complete only then and the spooler's answer
    // belongs to it.
    if (!painter.end() || printer.printerState() == QPrinter::Error || (!isFile && SpoolerRefused())) refuse();
}

bool PrintPages(const print::Pages& pages, QWidget* parent)
{
    QPrinter printer;
    if (const QString chosen = ChosenPrinter(); !chosen.isEmpty()) printer.setPrinterName(chosen);
    printer.setDocName(pages.report->name);
    // Without a cover, the report already has the chosen paper from WithPageSetup. One with a
    // cover may have kept its own page, so the paper to print on is asked for separately, and the
    // pages are shrunk to it.
    printer.setPageLayout(pages.report->cover.empty() ? pages.report->page : PaperFor(*pages.report));
    if (!AskForPrinter(printer, int(pages.pages.size()), parent)) return false;
    const BusyCursor busy;
    PrintPages(pages, printer);
    return true;
}

void PrintPages(const print::Pages& pages, QPrinter& printer)
{
    const int count = int(pages.pages.size());
    // Qt would leave half a file on a full disk, and tell nobody.
    if (!printer.outputFileName().isEmpty()) return ReplaceFile(printer.outputFileName(), print::Pdf(pages, PagesFor(printer, count)));

    // Puts the origin at the corner of the sheet, as PartThatFits also measures whole sheets.
    printer.setFullPage(true);
    // Set again, because the user may have changed it in the dialog and the pages are already laid
    // out.
    printer.setPageOrientation(pages.report->page.orientation());
    // From page units to printer dots: at 600 dpi 0.417, and for A4 pages on A5 0.417 * 0.705 =
    // 0.294.
    const double scale = printer.resolution() / 1440. * PartThatFits(pages, printer.pageLayout());
    PrintChosen(printer, count, [&](QPainter& painter, int page) {
        // Replaces the transform instead of adding to it, so the scale doesn't build up over the
        // pages.
        painter.setTransform(QTransform::fromScale(scale, scale));
        Paint(painter, pages, page);
    });
}
