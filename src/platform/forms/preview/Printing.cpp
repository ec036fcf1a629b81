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
#include <QPushButton>

namespace {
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
    const double part = std::min(paper.width() / pages.paper.width(), paper.height() / pages.paper.height());
    return pages.report->ownPaper || part > 0.99 ? 1 : part;
}

// Qt hands the job to the system's spooler and never looks at the answer.
bool SpoolerRefused()
{
    constexpr int firstError = 0x400;
    const auto lastAnswer = reinterpret_cast<int (*)()>(QLibrary::resolve("cups", 2, "cupsLastError"));
    return lastAnswer && lastAnswer() >= firstError;
}
}

bool PrintPages(const print::Pages& pages, QWidget* parent)
{
    QPrinter printer;
    if (const QString chosen = ChosenPrinter(); !chosen.isEmpty()) printer.setPrinterName(chosen);
    printer.setDocName(pages.report->name);
    printer.setPageLayout(pages.report->cover.empty() ? pages.report->page : PaperFor(*pages.report));
    QPrintDialog dialog(&printer, parent);
    dialog.setMinMax(1, int(pages.pages.size()));
    dialog.setOption(QPrintDialog::PrintPageRange);
    // Qt 6.4 refuses whatever is typed into its list of pages; "from" and "to" work.
    for (const char* name : {"pagesRadioButton", "pagesLineEdit"})
        if (auto* broken = dialog.findChild<QWidget*>(name)) broken->hide();
    if (const auto* buttons = dialog.findChild<QDialogButtonBox*>()) look::SetKind(buttons->button(QDialogButtonBox::Ok), look::Main);
    if (dialog.exec() != QDialog::Accepted) return false;
    const BusyCursor busy;
    PrintPages(pages, printer);
    return true;
}

void PrintPages(const print::Pages& pages, QPrinter& printer)
{
    const print::Chosen chosen = PagesFor(printer, int(pages.pages.size()));
    // Qt would leave half a file on a full disk, and tell nobody.
    if (!printer.outputFileName().isEmpty()) return ReplaceFile(printer.outputFileName(), print::Pdf(pages, chosen));

    const auto refuse = [&] {
        throw DatabaseError{"The printer " + printer.printerName() + " doesn't take the report. Please check that it is there and switched on"};
    };
    printer.setFullPage(true);
    printer.setPageOrientation(pages.report->page.orientation());
    QPainter painter;
    // Nor does it notice that a printer has gone since it was chosen.
    if (!QPrinterInfo::availablePrinterNames().contains(printer.printerName()) || !painter.begin(&printer)) refuse();
    const double scale = printer.resolution() / 1440. * PartThatFits(pages, printer.pageLayout());
    painter.scale(scale, scale);
    const int copies = printer.supportsMultipleCopies() ? 1 : printer.copyCount();
    for (size_t i = 0; i < chosen.size() * size_t(copies); ++i) {
        if (i && !printer.newPage()) refuse();
        Paint(painter, pages, chosen[i % chosen.size()]);
    }
    if (!painter.end() || printer.printerState() == QPrinter::Error || SpoolerRefused()) refuse();
}
