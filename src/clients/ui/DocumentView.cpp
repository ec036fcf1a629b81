/*
 * Loads a document into either a QPdfDocument or a QImage, never both, and shows its pages in a
 * scroll area. Show loads and then calls Arrange, which decides between the note, the password
 * button and the pages. The inner Pages widget lays out and paints, asking back through PageCount,
 * PageSize and Page, which hide the difference between the two kinds; printing goes through the
 * same three. Page sizes are in points until a caller scales them to pixels.
 */
#include "clients/ui/DocumentView.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/preview/Printing.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QBuffer>
#include <QImageReader>
#include <QLabel>
#include <QPdfDocument>
#include <QPrinter>
#include <QPushButton>
#include <QScrollBar>
#include <QVBoxLayout>
#include <cctype>

namespace {
constexpr int gap = 12;    // between pages
constexpr double pointsPerInch = 72;
constexpr double finest = 600;    // Dots an inch on paper. At the 1,200 of many printers, a page takes seconds and half a gigabyte.

// Qt draws the stamps of a PDF file, but not the fields of its forms, which are made stamps therefore. Both names take the same room, since a file
// says at which byte its parts begin. Many files list their fields in packed parts.
QByteArray WithFieldsAsStamps(QByteArray pdf)
{
    const QByteArray field = "/Widget", stamp = "/Stamp ", keyword = "stream";
    pdf.replace(field, stamp);
    // The packed parts of an encrypted file can't be unpacked here, so it gets only the
    // replacement of names that stand in the open.
    if (pdf.contains("/Encrypt")) return pdf;
    for (qsizetype at = 0; (at = pdf.indexOf("/ObjStm", at)) >= 0; ++at) {
        qsizetype start = pdf.indexOf(keyword, at) + keyword.size();
        while (start < pdf.size() && std::isspace(uchar(pdf[start]))) ++start;
        const qsizetype size = pdf.indexOf("endstream", start) - start;
        QByteArray unpacked = qUncompress(QByteArray(4, 0) + pdf.mid(start, size));    // Qt wants the length first, but gets by without it.
        // Data that can't be unpacked comes back empty and is left as it is, too.
        if (!unpacked.contains(field)) continue;
        const QByteArray packed = qCompress(unpacked.replace(field, stamp), 9).mid(4);
        // The new data must fit into the room of the old, or the parts behind it would move. If
        // 500 bytes become 480, the last 20 old ones stay behind the end of the packed data, where
        // unpacking no longer looks. If the result is longer, this part keeps its fields as they
        // were.
        if (packed.size() <= size) pdf.replace(start, packed.size(), packed);
    }
    return pdf;
}
}

// All pages below each other. Only those in sight are drawn, and the last ones stay at hand.
class DocumentView::Pages : public QWidget {
public:
    explicit Pages(const DocumentView& view) : view(view) {}

    void Arrange(int room)
    {
        drawn.clear();
        places.clear();
        int y = 0, widest = room;
        for (int page = 0; page < view.PageCount(); ++page) {
            const QSizeF size = view.PageSize(page);
            // Without fitting, a point becomes its true size on the screen: at 96 dots an inch the
            // scale is 96 / 72 = 1.33.
            const double wanted = view.Fits() ? room / size.width() : logicalDpiX() / pointsPerInch;
            // A page of 100 x 3,000 points in a room of 1,000 pixels would want a scale of 10 and
            // be 30,000 pixels high. The limit makes the scale 6,000 / 3,000 = 2, so it is drawn
            // at 200 x 6,000.
            const double scale = std::min(wanted, longestSide / std::max(size.width(), size.height()));
            places.push_back({QPoint(0, y), (size * scale).toSize()});
            y += places.back().height() + gap;
            widest = std::max(widest, places.back().width());
        }
        // Takes off the gap below the last page. Without pages y is 0, and the height must not
        // become -12.
        setFixedSize(widest, std::max(0, y - gap));
        update();
    }

protected:
    void paintEvent(QPaintEvent* event) override
    {
        QPainter painter(this);
        // Once more than eight images are kept, all are dropped and those in sight are drawn anew,
        // so scrolling through a long file doesn't pile them up.
        if (drawn.size() > 8) drawn.clear();
        for (int page = 0; page < int(places.size()); ++page) {
            const QRect& place = places[size_t(page)];
            if (!place.intersects(event->rect())) continue;
            QImage& image = drawn[page];
            // Drawn in the pixels of the device, so that text stays sharp on a scaled screen: at a
            // ratio of 1.5, a place 800 wide gets an image 1,200 wide.
            if (image.isNull()) image = view.Page(page, place.size() * devicePixelRatio());
            painter.fillRect(place, Qt::white);
            painter.drawImage(place, image);
            painter.setPen(look::line);
            painter.drawRect(place.adjusted(0, 0, -1, -1));
        }
    }

private:
    static constexpr double longestSide = 6'000;    // In pixels. A long, narrow page would take gigabytes at the width of the window.
    const DocumentView& view;
    std::vector<QRect> places;
    // By page number. The images have the sizes in places, so Arrange must empty both together.
    std::map<int, QImage> drawn;
};

DocumentView::DocumentView(QWidget* parent) : QScrollArea(parent), pages(new Pages(*this)), note(new QLabel), unlock(look::Button(Tr("Password...")))
{
    note->setObjectName("note");
    note->setAlignment(Qt::AlignCenter);
    note->setWordWrap(true);
    note->setTextFormat(Qt::PlainText);
    note->setForegroundRole(QPalette::PlaceholderText);
    auto* column = new QVBoxLayout(viewport());
    column->addStretch();
    column->addWidget(note);
    column->addWidget(unlock, 0, Qt::AlignHCenter);
    column->addStretch();
    connect(unlock, &QPushButton::clicked, this, [this] { Try([this] { Unlock(); }); });
    setWidget(pages);
    setFrameShape(NoFrame);
    setAlignment(Qt::AlignHCenter);
    for (QWidget* part : {viewport(), static_cast<QWidget*>(verticalScrollBar())}) look::SetGround(part, look::canvas);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);    // else the width would follow the height
}

// Stands here because the header only declares QPdfDocument, and unique_ptr needs the whole type
// to delete it.
DocumentView::~DocumentView() = default;

// Null stands for no document. The former contents are dropped first and empty content loads
// nothing, so PageCount is 0 then and the note shows instead of pages.
void DocumentView::Show(const Document* document)
{
    pdf.reset();
    picture = {};
    const QByteArray content = document ? document->Read() : QByteArray();
    if (!content.isEmpty()) {
        if (document->IsPicture()) {
            QBuffer buffer;
            buffer.setData(content);
            QImageReader reader(&buffer);
            QImageReader::setAllocationLimit(1'000);    // In MB. A phone takes photos of 200 megapixels.
            reader.setAutoTransform(true);              // a phone stores its photos lying and notes how they stand
            picture = reader.read();
        } else {
            pdf = std::make_unique<QPdfDocument>();
            // The document owns the buffer, because it goes on reading from it after this method
            // ends and Unlock looks for it there to load again.
            auto* buffer = new QBuffer(pdf.get());
            buffer->setData(WithFieldsAsStamps(content));
            buffer->open(QIODevice::ReadOnly);
            pdf->load(buffer);
        }
    }
    // Blames the folder only if the document has a key; an empty one without a key gets the last
    // text below.
    const bool isMissing = document && document->key && content.isEmpty();
    note->setText(Tr(!document    ? "No records"
                     : IsLocked() ? "Password Required to open this file"
                     : isMissing  ? "The file " + document->savedAs + " is not in the folder " + GetDocumentsFolder()
                                  : document->description + " can't be read"));
    Arrange();
}

// For new contents, therefore it also scrolls back to the top. SetFit and resizeEvent only lay out
// the pages anew and leave the note and the button alone.
void DocumentView::Arrange()
{
    note->setVisible(IsEmpty());
    unlock->setVisible(IsLocked());
    pages->Arrange(viewport()->width());
    ensureVisible(0, 0);
}

bool DocumentView::IsLocked() const { return pdf && pdf->error() == QPdfDocument::Error::IncorrectPassword; }

// Insurers protect what they mail.
void DocumentView::Unlock()
{
    const auto fits = [this](const QString& password) {
        if (!IsLocked()) return true;    // Another document has come into sight meanwhile.
        pdf->setPassword(password);
        // The password takes effect by loading once more, from the buffer that Show left with the
        // document.
        pdf->load(pdf->findChild<QBuffer*>());
        return !IsLocked();
    };
    AskForPassword(fits, this);
    Arrange();
    emit Unlocked();
}

void DocumentView::SetFit(bool on)
{
    fit = on;
    pages->Arrange(viewport()->width());
}

void DocumentView::resizeEvent(QResizeEvent* event)
{
    QScrollArea::resizeEvent(event);
    // A change of height alone moves no page, and laying out would throw away the drawn images for
    // nothing. A picture in its own size doesn't depend on the room at all.
    if (Fits() && event->size().width() != event->oldSize().width()) pages->Arrange(viewport()->width());
}

// A picture counts as one page: the bool becomes 1 or 0.
int DocumentView::PageCount() const { return pdf ? pdf->pageCount() : !picture.isNull(); }

QSizeF DocumentView::PageSize(int page) const
{
    if (pdf) return pdf->pagePointSize(page);
    // A scan with 11,811 dots a metre has 300 an inch, so 2,400 pixels make 576 points, or 8
    // inches. Where no density is noted, a pixel counts as a point.
    const double perInch = picture.dotsPerMeterX() > 0 ? picture.dotsPerMeterX() * 0.0254 : pointsPerInch;
    return QSizeF(picture.size()) * pointsPerInch / perInch;
}

QImage DocumentView::Page(int page, QSize size) const
{
    if (!pdf) return picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    QPdfDocumentRenderOptions options;
    // Without this flag, the stamps that WithFieldsAsStamps makes of form fields would stay
    // undrawn.
    options.setRenderFlags(QPdfDocumentRenderOptions::RenderFlag::Annotations);
    return pdf->render(page, size, options);
}

void DocumentView::Print(QWidget* parent) const
{
    QPrinter printer(QPrinter::HighResolution);
    if (!AskForPrinter(printer, PageCount(), parent)) return;
    const BusyCursor busy;
    Print(printer);
}

void DocumentView::Print(QPrinter& printer) const
{
    // At 1,200 dots an inch drawnPart is 0.5: the page is drawn with half the dots each way and
    // stretched to its full size on paper.
    const double perInch = printer.resolution(), drawnPart = std::min(1., finest / perInch);
    PrintChosen(printer, PageCount(), [&](QPainter& painter, int page) {
        const QSizeF paper = printer.pageRect(QPrinter::DevicePixel).size(), own = PageSize(page) * perInch / pointsPerInch;
        // What fits the window also fills the paper, even if it is smaller. A picture in its own
        // size keeps it unless it is wider or higher than the paper, which would cut it off.
        const QSizeF size = Fits() || own.width() > paper.width() || own.height() > paper.height() ? own.scaled(paper, Qt::KeepAspectRatio) : own;
        painter.drawImage(QRectF(QPointF(), size), Page(page, (size * drawnPart).toSize()));
    });
}
