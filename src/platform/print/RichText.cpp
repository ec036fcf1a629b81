#include "platform/print/RichText.h"
#include "platform/print/Look.h"
#include <QBuffer>
#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QTextFrame>
#include <QTextTable>
#include <QUrl>

namespace print {
namespace {

constexpr int captionProperty = QTextFormat::UserProperty + 1, tagProperty = QTextFormat::UserProperty + 2;
constexpr int lineWidth = QTextFormat::BlockTrailingHorizontalRulerWidth;    // Only a horizontal line has it.
const QString fieldScheme = "field:", pictureScheme = "data:";

QString AddressWith(const QImage& picture)
{
    const QByteArray file = PictureFile(picture);
    return pictureScheme + (file.startsWith("\x89PNG") ? "image/png" : "image/jpeg") + ";base64," + QString::fromLatin1(file.toBase64());
}

// An editor shows the text from its left margin on, and of the picture what lies under it. It repeats from page to page.
void ShowPagePicture(QTextDocument& document, const QString& address)
{
    constexpr QSize page(794, 1123);    // A4 in the dots of a screen.
    constexpr int margin = 57;
    QTextFrameFormat format = document.rootFrame()->frameFormat();
    format.clearBackground();
    format.clearProperty(QTextFormat::BackgroundImageUrl);
    if (const QImage picture = PictureIn(address); !picture.isNull()) {
        format.setProperty(QTextFormat::BackgroundImageUrl, address);
        QBrush shown(picture.scaled(page, Qt::IgnoreAspectRatio, Qt::SmoothTransformation));
        shown.setTransform(QTransform::fromTranslate(-margin, -margin));
        format.setBackground(shown);
    }
    document.rootFrame()->setFrameFormat(format);
}

// Read with the text, the picture of the page would stand behind every cell of a table too.
QString TakePagePicture(QString& html)
{
    static const QRegularExpression body("<body[^>]*?( background=\"([^\"]*)\")");
    const QRegularExpressionMatch found = body.match(html);
    const QString address = found.captured(2);
    if (found.hasMatch()) html.remove(found.capturedStart(1), found.capturedLength(1));
    return address;
}

// A plain QTextDocument would read any local file that its text names.
class ClosedDocument : public QTextDocument {
protected:
    QVariant loadResource(int type, const QUrl& name) override
    {
        if (type != ImageResource) return QString("");
        const QImage picture = PictureIn(name.toString());
        addResource(type, name, picture);
        return picture;
    }
};

std::vector<QTextFragment> FragmentsOf(const QTextDocument& document)
{
    std::vector<QTextFragment> fragments;
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next())
        for (auto at = block.begin(); !at.atEnd(); ++at) fragments.push_back(at.fragment());
    return fragments;
}

QTextCursor Selecting(QTextDocument& document, int position, int length)
{
    QTextCursor cursor(&document);
    cursor.setPosition(position);
    cursor.setPosition(position + length, QTextCursor::KeepAnchor);
    return cursor;
}

QTextCharFormat PlainFormat(QTextCharFormat format)
{
    for (const int property : {int(QTextFormat::ObjectType), int(QTextFormat::TextToolTip), int(QTextFormat::IsAnchor), int(QTextFormat::AnchorHref),
                               captionProperty, tagProperty})
        format.clearProperty(property);
    if (format.verticalAlignment() > QTextCharFormat::AlignSubScript) format.clearProperty(QTextFormat::TextVerticalAlignment);    // that of a cell
    return format;
}

// Turns the marked texts into merge items, and removes the pictures from outside.
void TakeItems(QTextDocument& document)
{
    struct Found {
        int position, length;
        QString text;
        QTextCharFormat format;
    };
    std::vector<Found> found;
    for (const QTextFragment& fragment : FragmentsOf(document)) {
        const QTextCharFormat format = fragment.charFormat();
        if (format.isImageFormat() ? !format.toImageFormat().name().startsWith(pictureScheme) : format.toolTip().startsWith(fieldScheme))
            found.push_back({fragment.position(), fragment.length(), fragment.text(), format});
    }
    for (auto one = found.rbegin(); one != found.rend(); ++one) {
        QTextCursor cursor = Selecting(document, one->position, one->length);
        cursor.removeSelectedText();
        if (one->format.isImageFormat()) continue;
        const QString tag = QUrl::fromPercentEncoding(one->format.toolTip().mid(fieldScheme.size()).toUtf8());
        for (QString caption : one->text.split("}{")) {    // Equal items beside each other are read as one text.
            cursor.setCharFormat(one->format);
            InsertMergeItem(cursor, {caption.remove('{').remove('}'), tag});
        }
    }
}

bool BeginsPage(const QTextBlock& block) { return block.blockFormat().pageBreakPolicy() != QTextFormat::PageBreak_Auto; }

bool BeginsCell(const QTextBlock& block)
{
    const QTextCursor start(block);
    return start.currentTable() && start.currentTable()->cellAt(start).firstPosition() == block.position();
}

// A line is stored without text, and begins no page. What was typed on it goes before it.
void KeepLines(QTextDocument& document)
{
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        QTextBlockFormat format = block.blockFormat(), line;
        if (!format.hasProperty(lineWidth) || (block.length() == 1 && !BeginsPage(block))) continue;
        line.setProperty(lineWidth, format.property(lineWidth));
        format.clearProperty(lineWidth);
        QTextCursor text(block);
        text.setBlockFormat(format);
        text.movePosition(QTextCursor::EndOfBlock);
        text.insertBlock(line);
    }
}

// Qt stores no empty paragraph that begins a cell or follows a table. One that shows gets an invisible character, which LoadRichText takes out.
const QString placeholder(QChar::ByteOrderMark);

void KeepEmptyParagraphs(QTextDocument& document)
{
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        const QTextBlockFormat format = block.blockFormat();
        const bool shows =
            BeginsCell(block) || BeginsPage(block) || block.textList() || format.hasProperty(lineWidth) || format.background().style() != Qt::NoBrush;
        if (shows && block.length() == 1) QTextCursor(block).insertText(placeholder);
    }
}

// Qt gives the colour of a cell to its first and its empty paragraphs, too, so that these would show beside a table within the cell.
void TakeColours(QTextDocument& document)
{
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        QTextCursor paragraph(block);
        QTextBlockFormat format = block.blockFormat();
        const QTextTable* table = paragraph.currentTable();
        if (!table || format.background() != table->cellAt(paragraph).format().background()) continue;
        format.clearBackground();
        paragraph.setBlockFormat(format);
    }
}

void TakeEmptyParagraphs(QTextDocument& document)
{
    for (QTextCursor found = document.find(placeholder); !found.isNull(); found = document.find(placeholder, found)) {
        const QTextCharFormat format = found.charFormat();
        found.removeSelectedText();
        found.mergeBlockCharFormat(format);
    }
}

// The style in which an item of a list was begun is stored for all of its text, and that of its number. Only what all its words share may stay in it.
// A cell keeps its own style in the same place.
void KeepStylesInItems(QTextDocument& document)
{
    for (QTextBlock block = document.begin(); block.isValid(); block = block.next()) {
        if (!block.textList() || BeginsCell(block)) continue;
        QTextCharFormat shared = block.charFormat();
        for (auto at = block.begin(); !at.atEnd(); ++at)
            for (const int property : shared.properties().keys())
                if (at.fragment().charFormat().property(property) != shared.property(property)) shared.clearProperty(property);
        shared.clearBackground();    // It would be read as that of the whole line.
        QTextCursor(block).setBlockCharFormat(shared);
    }
}

}

RichText LoadRichText(const QByteArray& html)
{
    // Read as links, the items would turn blue and underlined.
    static const QRegularExpression link("<a href=\"(field:[^\"]*)\">(.*?)</a>");
    // Qt would give the first words the colour of their paragraph or cell.
    static const QRegularExpression paragraph("(<(?:p|li)\\b[^>]*>)(?![<\\n])");
    auto document = std::make_shared<ClosedDocument>();
    QFont font(PaperFont(10).families());
    font.setPointSize(10);
    document->setDefaultFont(font);
    document->setUndoRedoEnabled(false);
    QString text = QString::fromUtf8(html).replace(link, "<span title=\"\\1\">\\2</span>");
    text.replace(paragraph, "\\1<span>");
    const QString pagePicture = TakePagePicture(text);
    document->setHtml(text);
    TakeColours(*document);
    TakeEmptyParagraphs(*document);
    TakeItems(*document);
    if (!pagePicture.isEmpty()) ShowPagePicture(*document, pagePicture);
    return document;
}

QByteArray SaveRichText(const QTextDocument& document)
{
    // Without the font of the body, the text takes that of the report in which it stands.
    static const QRegularExpression bodyFont("(<body style=\") font-family:[^\"]*?font-style:normal;");
    const std::unique_ptr<QTextDocument> copy(document.clone());
    KeepLines(*copy);
    KeepEmptyParagraphs(*copy);
    KeepStylesInItems(*copy);
    copy->setDocumentMargin(0);    // The editor's margin would be stored as a frame, which hides the background of the page.
    const std::vector<MergeItem> items = MergeItemsOf(*copy);
    for (auto item = items.rbegin(); item != items.rend(); ++item) {
        QTextCursor cursor = Selecting(*copy, item->position, 1);
        QTextCharFormat format = PlainFormat(cursor.charFormat());
        format.setAnchor(true);
        format.setAnchorHref(fieldScheme + QString::fromLatin1(QUrl::toPercentEncoding(item->tag)));
        cursor.insertText(item->Shown(), format);
    }
    // Some programs copy this character in place of a picture. Qt would leave out the whole text around it.
    const QString stray(QChar::ObjectReplacementCharacter);
    for (QTextCursor found = copy->find(stray); !found.isNull(); found = copy->find(stray, found))
        if (!found.charFormat().isImageFormat()) found.removeSelectedText();
    return copy->toHtml().replace(bodyFont, "\\1").toUtf8();
}

Block RichBlock(const QByteArray& html) { return {.rich = LoadRichText(html)}; }

// Qt leaves an empty paragraph as it is, and puts a list below it. That paragraph is taken away, unless a list of one empty item or a table would go
// with it.
void InsertParagraphs(QTextCursor& cursor, const QTextDocumentFragment& paragraphs, bool beginWithList)
{
    const int start = cursor.position();
    cursor.insertFragment(paragraphs);
    const QTextBlock first = cursor.document()->findBlock(start);
    if (!beginWithList || first.next().length() <= 1 || cursor.document()->characterAt(start) != QChar::ParagraphSeparator) return;
    QTextCursor above(cursor);
    above.setPosition(start);
    above.setPosition(start + 1, QTextCursor::KeepAnchor);
    above.removeSelectedText();
}

QByteArray PictureFile(const QImage& picture)
{
    constexpr int mostDots = 1600;
    const QImage kept = picture.width() > mostDots ? picture.scaledToWidth(mostDots, Qt::SmoothTransformation) : picture;
    const bool isPhoto = !kept.hasAlphaChannel() && kept.width() > 400;
    QBuffer file;
    kept.save(&file, isPhoto ? "JPEG" : "PNG", isPhoto ? 90 : -1);
    return file.data();
}

void InsertPicture(QTextCursor& cursor, const QImage& picture, int widest)
{
    QTextImageFormat format;
    format.setName(AddressWith(picture));
    format.setWidth(std::min(widest, picture.width()));
    cursor.insertImage(format);
}

QImage PictureOf(const QTextImageFormat& format) { return PictureIn(format.name()); }

QImage PictureIn(const QString& address)
{
    if (!address.startsWith(pictureScheme)) return {};
    return QImage::fromData(QByteArray::fromBase64(address.section(',', 1).toLatin1()));
}

void SetPagePicture(QTextDocument& document, const QImage& picture)
{
    QRect part(QPoint(), QSize(210, 297).scaled(picture.size(), Qt::KeepAspectRatio));    // So that it fills the paper unstretched.
    part.moveCenter(picture.rect().center());
    ShowPagePicture(document, picture.isNull() ? QString() : AddressWith(picture.copy(part)));
}

QString PagePictureOf(const QTextDocument& document) { return document.rootFrame()->frameFormat().stringProperty(QTextFormat::BackgroundImageUrl); }

MergeItem MergeItem::Of(const QTextFormat& format) { return {format.stringProperty(captionProperty), format.stringProperty(tagProperty)}; }

void InsertMergeItem(QTextCursor& cursor, const MergeItem& item)
{
    QTextCharFormat format = PlainFormat(cursor.charFormat());
    format.setObjectType(MergeItem::objectType);
    format.setProperty(captionProperty, item.caption);
    format.setProperty(tagProperty, item.tag);
    cursor.insertText(QString(QChar::ObjectReplacementCharacter), format);
}

std::vector<MergeItem> MergeItemsOf(const QTextDocument& document)
{
    std::vector<MergeItem> items;
    for (const QTextFragment& fragment : FragmentsOf(document)) {
        if (fragment.charFormat().objectType() != MergeItem::objectType) continue;
        const QString text = fragment.text();
        for (int i = 0; i < text.size(); ++i)
            if (text[i] == QChar::ObjectReplacementCharacter)
                items.emplace_back(MergeItem::Of(fragment.charFormat())).position = fragment.position() + i;
    }
    return items;
}

void FillMergeItem(QTextDocument& document, const MergeItem& item, const QString& text)
{
    QTextCursor cursor = Selecting(document, item.position, 1);
    cursor.insertText(QString(text).remove('\r').replace('\n', QChar::LineSeparator), PlainFormat(cursor.charFormat()));
}

}
