#pragma once
#include "platform/print/Report.h"
#include <QTextCursor>
#include <QTextDocument>

// Rich text: letters and the descriptions of plans. It is stored as HTML in UTF-8, with its pictures inside it and its merge items as links
// to "field:<tag>". In a loaded document a merge item is one character, so that no edit can break it apart.
namespace print {

using RichText = std::shared_ptr<QTextDocument>;

// Reads nothing but `html`: pictures that name a file or an address are left out.
RichText LoadRichText(const QByteArray& html);
QByteArray SaveRichText(const QTextDocument& document);
// A block that prints a stored text. It runs over as many pages as it needs; what the text leaves open looks like the block's role.
Block RichBlock(const QByteArray& html);
void InsertParagraphs(QTextCursor& cursor, const QTextDocumentFragment& paragraphs, bool beginWithList);
// A chosen picture as it is stored: a phone's photo would make every letter several megabytes large.
QByteArray PictureFile(const QImage& picture);
// Puts a picture into the document itself, at most `widest` dots wide.
void InsertPicture(QTextCursor& cursor, const QImage& picture, int widest);
QImage PictureOf(const QTextImageFormat& format);
// The picture that fills every page behind the text. An empty one takes it away.
void SetPagePicture(QTextDocument& document, const QImage& picture);
QString PagePictureOf(const QTextDocument& document);    // Its address, with the picture in it.
QImage PictureIn(const QString& address);

// A place that is filled when a letter is printed.
struct MergeItem {
    static constexpr int objectType = QTextFormat::UserObject + 1;
    QString caption, tag;
    int position = 0;

    QString Shown() const { return '{' + caption + '}'; }
    static MergeItem Of(const QTextFormat& format);
};
// The item takes the place of the selection, in the style of the text there.
void InsertMergeItem(QTextCursor& cursor, const MergeItem& item);
std::vector<MergeItem> MergeItemsOf(const QTextDocument& document);    // In the order of the text.
// Puts plain text in the item's place, in the item's style. The positions of the items after it are no longer valid.
void FillMergeItem(QTextDocument& document, const MergeItem& item, const QString& text);

}
