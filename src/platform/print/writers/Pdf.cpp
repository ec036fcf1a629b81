/*
 * Draws the chosen pages one after another through the shared Paint into a PDF held in memory.
 */
#include "platform/print/writers/Write.h"
#include <QBuffer>
#include <QPainter>
#include <QPdfWriter>

namespace print {

QByteArray Pdf(const Pages& pages, const Chosen& chosen)
{
    QBuffer file;
    file.open(QIODevice::WriteOnly);
    QPdfWriter pdf(&file);
    pdf.setTitle(pages.report->name);
    pdf.setCreator("Trivenska");
    pdf.setResolution(1440);
    QPageLayout layout = pages.report->page;
    layout.setMode(QPageLayout::FullPageMode);
    pdf.setPageLayout(layout);
    QPainter painter(&pdf);
    for (size_t i = 0; i < chosen.size(); ++i) {
        if (i) pdf.newPage();
        Paint(painter, pages, chosen[i]);
    }
    // The end of the PDF is written here, so the buffer must not be read earlier.
    painter.end();
    return file.data();
}

}
