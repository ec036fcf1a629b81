/*
 * Draws a page's items in their stored order, so that later ones cover earlier ones. Colours,
 * fonts and positions were settled in the layout; pictures and drawings are fetched through the
 * item's block.
 */
#include "platform/print/Pages.h"
#include <QPainter>

namespace print {
namespace {

// Thin ones are lines: they never vanish between two dots of a screen.
void PaintFill(QPainter& painter, const QRect& box, const QColor& colour)
{
    if (!colour.isValid()) return;
    const int thin = std::min(box.width(), box.height());
    if (thin > 30) return painter.fillRect(box, colour);
    painter.setPen(QPen(colour, thin, Qt::SolidLine, Qt::FlatCap));
    const QPointF half = QPointF(box.width() > thin ? 0 : thin, box.height() > thin ? 0 : thin) / 2;
    painter.drawLine(QPointF(box.topLeft()) + half, QPointF(box.left() + box.width(), box.top() + box.height()) - half);
}

}

void Paint(QPainter& painter, const Pages& pages, int number)
{
    for (const Item& item : pages.pages[size_t(number)].items) {
        switch (item.kind) {
        case Item::Text: {
            const Pages::Face& style = pages.styles[size_t(item.style)];
            QFont font = style.font;
            // Set on a copy of the font, as other items share the style.
            if (item.stretch) font.setWordSpacing(item.stretch);
            painter.setFont(font);
            painter.setPen(style.ink);
            const QPointF start = item.align == Qt::AlignLeft ? QPointF(item.box.topLeft()) : pages.InkOf(item).topLeft();
            // Text is drawn from its baseline, hence the ascent below the top of the box.
            painter.drawText(start + QPointF(0, style.ascent), item.text);    // on the line, where every script sits right
            break;
        }
        case Item::Fill: PaintFill(painter, item.box, pages.styles[size_t(item.style)].ground); break;
        case Item::Paper:
        case Item::Picture: painter.drawImage(item.box, pages.PictureOf(item)); break;
        case Item::Drawing:
            // A drawing may change clip, transform or pen, which must not reach the items after
            // it.
            painter.save();
            pages.BlockOf(item).drawing(painter, item.box, pages.look);
            painter.restore();
        }
    }
}

}
