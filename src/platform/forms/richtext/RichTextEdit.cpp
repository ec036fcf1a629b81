#include "platform/forms/richtext/RichTextEdit.h"
#include "platform/forms/richtext/MergeItemPainter.h"
#include <QKeyEvent>
#include <QMimeData>
#include <QTextBlock>
#include <QTextDocumentFragment>
#include <QTextTable>

RichTextEdit::RichTextEdit(QWidget* parent) : QTextEdit(parent) { Load({}); }

RichTextEdit::~RichTextEdit()
{
    blockSignals(true);    // The window that listens is half destroyed.
    setDocument(nullptr);
}

void RichTextEdit::Load(const QByteArray& html)
{
    const print::RichText before = std::exchange(text, print::LoadRichText(html));
    text->setDocumentMargin(12);
    text->setUndoRedoEnabled(true);
    text->documentLayout()->registerHandler(print::MergeItem::objectType, new MergeItemPainter(text.get()));
    setDocument(text.get());
}

QByteArray RichTextEdit::Saved() const { return text->isEmpty() ? QByteArray() : print::SaveRichText(*text); }

void RichTextEdit::Insert(const QByteArray& html)
{
    const print::RichText part = print::LoadRichText(html);
    QTextCursor cursor = textCursor();
    cursor.beginEditBlock();
    cursor.removeSelectedText();
    print::InsertParagraphs(cursor, QTextDocumentFragment(part.get()), part->begin().textList());
    cursor.endEditBlock();
    ensureCursorVisible();
}

QMimeData* RichTextEdit::createMimeDataFromSelection() const
{
    const print::RichText part = print::LoadRichText({});
    const QTextCursor selection = textCursor();
    QTextCursor copied(part.get());
    print::InsertParagraphs(copied, selection.selection(),
                            !selection.hasComplexSelection() && document()->findBlock(selection.selectionStart()).textList());
    const QString html = QString::fromUtf8(print::SaveRichText(*part));
    auto* copy = new QMimeData;
    copy->setHtml(html);
    // An SMS with the invisible characters that stand for empty paragraphs would have room for less than half the text.
    copy->setText(QTextDocumentFragment::fromHtml(html).toPlainText().remove(QChar::ByteOrderMark));
    return copy;
}

bool RichTextEdit::canInsertFromMimeData(const QMimeData* source) const { return source->hasHtml() || source->hasImage() || source->hasText(); }

void RichTextEdit::insertFromMimeData(const QMimeData* source)
{
    QTextCursor cursor = textCursor();
    if (isReadOnly()) return;
    // Spreadsheets offer their cells as a picture too, and browsers a picture as a text that only names it.
    const QByteArray html = source->html().toUtf8();
    if (source->hasImage() && print::LoadRichText(html)->toPlainText().trimmed().isEmpty())
        print::InsertPicture(cursor, source->imageData().value<QImage>(), paperWidth);
    else if (source->hasHtml())
        Insert(html);
    else
        insertPlainText(source->text());
}

void RichTextEdit::keyPressEvent(QKeyEvent* event)
{
    if (!isReadOnly() && !event->text().isEmpty() && event->text()[0].isSpace()) LinkTypedAddress();
    if (event->key() == Qt::Key_Tab && GoToCell(1)) return;
    if (event->key() == Qt::Key_Backtab && GoToCell(-1)) return;
    if (event->matches(QKeySequence::InsertParagraphSeparator) && !isReadOnly()) return BeginParagraph();
    if ((event->key() == Qt::Key_Backspace || event->key() == Qt::Key_Delete) && !isReadOnly() && RemoveLine(event->key())) return;
    QTextEdit::keyPressEvent(event);
}

// Qt would go back to the first font after an empty line, and take the style and the merge items from a selection that ends in one.
void RichTextEdit::BeginParagraph()
{
    QTextCursor cursor = textCursor();
    QTextBlockFormat format = cursor.blockFormat();
    if (cursor.currentList() && cursor.block().length() == 1 && !cursor.hasSelection()) {    // An empty item ends the list.
        format.setObjectIndex(-1);
        cursor.setBlockFormat(format);
    } else {
        for (const int property : {QTextFormat::BlockTrailingHorizontalRulerWidth, QTextFormat::PageBreakPolicy}) format.clearProperty(property);
        cursor.insertBlock(format);
    }
    setTextCursor(cursor);
    ensureCursorVisible();
}

// Delete on a horizontal line and Backspace right below it. Qt would move the next text onto the line. False: there is none.
bool RichTextEdit::RemoveLine(int key)
{
    QTextCursor cursor = textCursor();
    if (cursor.hasSelection() || !cursor.atBlockStart()) return false;
    const QTextBlock line = key == Qt::Key_Delete ? cursor.block() : cursor.block().previous();
    if (!line.isValid() || line.length() > 1 || !line.blockFormat().hasProperty(QTextFormat::BlockTrailingHorizontalRulerWidth)) return false;
    QTextBlockFormat format = line.blockFormat();
    format.clearProperty(QTextFormat::BlockTrailingHorizontalRulerWidth);
    QTextCursor(line).setBlockFormat(format);
    return true;
}

void RichTextEdit::mouseDoubleClickEvent(QMouseEvent* event) { isReadOnly() ? emit DoubleClicked() : QTextEdit::mouseDoubleClickEvent(event); }

// In a table Tab goes from cell to cell. False: the cursor is in none, so the text gets the key.
bool RichTextEdit::GoToCell(int step)
{
    const QTextTable* table = textCursor().currentTable();
    if (!table) return false;
    const QTextTableCell cell = table->cellAt(textCursor());
    int place = cell.row() * table->columns() + cell.column();
    const auto at = [&] { return table->cellAt(place / table->columns(), place % table->columns()); };
    do place += step;
    while (place >= 0 && place < table->rows() * table->columns() && at() == cell);    // which may span several places
    if (place < 0 || place >= table->rows() * table->columns()) return true;
    setTextCursor(at().firstCursorPosition());
    return true;
}

void RichTextEdit::LinkTypedAddress()
{
    static const QRegularExpression address("(https?://|www\\.)[!-~]+$");
    QTextCursor cursor = textCursor();
    const QString typed = address.match(cursor.block().text().left(cursor.positionInBlock())).captured();
    if (typed.isEmpty() || cursor.hasSelection() || cursor.charFormat().isAnchor()) return;
    cursor.setPosition(cursor.position() - int(typed.size()), QTextCursor::KeepAnchor);
    Link(cursor, typed.startsWith("www.") ? "https://" + typed : typed);
}

void RichTextEdit::Link(QTextCursor text, const QString& address)
{
    QTextCursor after = textCursor();
    after.setPosition(text.selectionEnd());
    setTextCursor(after);
    const QTextCharFormat plain = currentCharFormat();
    QTextCharFormat link;
    link.setAnchor(true);
    link.setAnchorHref(address);
    link.setFontUnderline(true);
    link.setForeground(Qt::blue);
    text.mergeCharFormat(link);
    setCurrentCharFormat(plain);
}
