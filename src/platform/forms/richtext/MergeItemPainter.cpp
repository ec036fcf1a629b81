#include "platform/forms/richtext/MergeItemPainter.h"
#include "platform/forms/look/Look.h"
#include "platform/print/RichText.h"
#include <QPainter>

namespace {
QFont FontOf(const QTextDocument& document, const QTextFormat& format) { return format.toCharFormat().font().resolve(document.defaultFont()); }
}

// An object stands on the line of the text, so its box ends there and its descenders hang below it.
QSizeF MergeItemPainter::intrinsicSize(QTextDocument* document, int, const QTextFormat& format)
{
    const QFontMetricsF metrics(FontOf(*document, format));
    return {metrics.horizontalAdvance(print::MergeItem::Of(format).Shown()), metrics.ascent()};
}

void MergeItemPainter::drawObject(QPainter* painter, const QRectF& box, QTextDocument* document, int, const QTextFormat& format)
{
    const QFont font = FontOf(*document, format);
    painter->save();
    painter->fillRect(box.adjusted(0, 0, 0, QFontMetricsF(font).descent()), look::leafPale);
    painter->setFont(font);
    painter->setPen(format.foreground().style() == Qt::NoBrush ? look::ink : format.foreground().color());
    painter->drawText(box.bottomLeft(), print::MergeItem::Of(format).Shown());
    painter->restore();
}
