/*
 * Keeps the printer and page layout last accepted, for as long as the program runs, and sends
 * finished pages to a printer. WithPageSetup puts that layout into a report; one PrintPages asks
 * for printer and range, then hands over to the other, which paints. A printer that refuses is
 * reported by a DatabaseError.
 */
#include "platform/forms/Printing.h"
#include "platform/forms/Messages.h"
#include "platform/system/Errors.h"
#include <QPageSetupDialog>
#include <QPainter>
#include <QPrintDialog>
#include <QPrinter>
#include <optional>

namespace {
struct Setup {
    QString printer;
    QPageLayout page;
};
// Empty until the user has accepted a page setup; until then reports keep their own layout.
std::optional<Setup> setup;
}

void AskForPageSetup(QWidget* parent)
{
    QPrinter printer;
    if (setup) {
        printer.setPrinterName(setup->printer);
        printer.setPageLayout(setup->page);
    } else {
        printer.setPageLayout(print::A4());
    }
    if (QPageSetupDialog(&printer, parent).exec() == QDialog::Accepted) setup = {printer.printerName(), printer.pageLayout()};
}

print::Report WithPageSetup(print::Report report)
{
    if (!setup || report.ownPaper) return report;
    // Paper and margins come from the setup, the orientation from the report: a landscape report
    // stays landscape after a portrait setup.
    const QPageLayout::Orientation own = report.page.orientation();
    report.page = setup->page;
    report.page.setOrientation(own);
    return report;
}

void PrintPages(const print::Pages& pages, QWidget* parent)
{
    QPrinter printer;
    if (setup) printer.setPrinterName(setup->printer);
    printer.setDocName(pages.report->name);
    printer.setPageLayout(pages.report->page);
    QPrintDialog dialog(&printer, parent);
    dialog.setMinMax(1, int(pages.pages.size()));
    dialog.setOption(QPrintDialog::PrintPageRange);
    if (dialog.exec() != QDialog::Accepted) return;
    const BusyCursor busy;
    PrintPages(pages, printer);
}

void PrintPages(const print::Pages& pages, QPrinter& printer)
{
    const auto refuse = [&] {
        throw DatabaseError{"The printer " + printer.printerName() + " doesn't take the report. Please check that it is there and switched on"};
    };
    printer.setFullPage(true);
    printer.setPageOrientation(pages.report->page.orientation());
    QPainter painter;
    if (!printer.isValid() || !painter.begin(&printer)) refuse();
    // The resolution is in dots per inch, so pages are painted in units of 1/1440 inch: at 600
    // dpi, 1440 units cover 600 dots.
    painter.scale(printer.resolution() / 1440., printer.resolution() / 1440.);
    // A page number of 0 means that no range was chosen. Of 12 pages, a range of 3 to 20 prints 3
    // to 12, since the loop stops at the count.
    const int count = int(pages.pages.size()), first = printer.fromPage() ? printer.fromPage() : 1,
              last = printer.toPage() ? printer.toPage() : count;
    // A printer that makes the copies itself gets the pages once; otherwise the loop repeats them.
    const int copies = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    bool isFirst = true;
    for (int copy = 0; copy < copies; ++copy)
        for (int page = first; page <= std::min(last, count); ++page) {
            // begin has already opened the first sheet, so newPage is called only before the later
            // ones; calling it at once would put out a blank sheet.
            if (!std::exchange(isFirst, false) && !printer.newPage()) refuse();
            Paint(painter, pages, page - 1);
        }
    if (!painter.end() || printer.printerState() == QPrinter::Error) refuse();
}
