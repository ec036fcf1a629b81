#include "platform/forms/richtext/IndentRuler.h"
#include "platform/forms/look/Look.h"
#include <QMouseEvent>
#include <QPainter>
#include <QTextEdit>
#include <QTextList>

namespace {
constexpr double dotsPerCentimetre = 96 / 2.54;
constexpr int markerSize = 6, shortestLine = 80;
}

IndentRuler::IndentRuler(QTextEdit* edit) : edit(edit)
{
    setObjectName("ruler");
    setFixedHeight(26);
}

int IndentRuler::TextLeft() const { return edit->viewport()->x() + qRound(edit->document()->documentMargin()); }

int IndentRuler::TextRight() const { return edit->viewport()->geometry().right() - qRound(edit->document()->documentMargin()); }

QPoint IndentRuler::PlaceOf(Marker marker) const
{
    const QTextCursor caret = edit->textCursor();
    const QTextBlockFormat format = caret.blockFormat();
    const int steps = format.indent() + (caret.currentList() ? caret.currentList()->format().indent() : 0);
    const qreal left = TextLeft() + format.leftMargin() + steps * edit->document()->indentWidth();
    if (marker == FirstLine) return {qRound(left + format.textIndent()), 0};
    return {qRound(marker == Left ? left : TextRight() - format.rightMargin()), height()};
}

void IndentRuler::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), look::sand);
    painter.fillRect(QRect(QPoint(TextLeft(), 0), QPoint(TextRight(), height())), look::canvas);
    painter.setFont(look::Font(10));
    painter.setPen(look::softInk);
    for (int half = 1; TextLeft() + half * dotsPerCentimetre / 2 < TextRight(); ++half) {
        const int x = TextLeft() + qRound(half * dotsPerCentimetre / 2);
        if (half % 2)
            painter.drawLine(x, height() / 2 - 2, x, height() / 2 + 2);
        else
            painter.drawText(QRect(x - 12, 0, 24, height()), Qt::AlignCenter, QString::number(half / 2));
    }
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(look::leaf);
    for (const Marker marker : {FirstLine, Left, Right}) {
        const int x = dragged == marker ? draggedTo : PlaceOf(marker).x(), y = PlaceOf(marker).y();
        painter.drawPolygon(QPolygon({{x - markerSize, y}, {x + markerSize, y}, {x, y ? y - markerSize - 2 : markerSize + 2}}));
    }
}

void IndentRuler::mousePressEvent(QMouseEvent* event)
{
    const auto distance = [&](Marker marker) { return (PlaceOf(marker) - event->pos()).manhattanLength(); };
    const Marker nearest = std::ranges::min({FirstLine, Left, Right}, {}, distance);
    if (event->button() == Qt::LeftButton && distance(nearest) <= 3 * markerSize) dragged = nearest;
    mouseMoveEvent(event);
}

void IndentRuler::mouseMoveEvent(QMouseEvent* event)
{
    draggedTo = std::clamp(event->pos().x(), TextLeft(), TextRight());
    update();
}

// The text changes only now, so that one Undo takes the whole drag back.
void IndentRuler::mouseReleaseEvent(QMouseEvent* event)
{
    mouseMoveEvent(event);
    if (const std::optional<Marker> marker = std::exchange(dragged, std::nullopt)) Indent(*marker, draggedTo);
}

void IndentRuler::Indent(Marker marker, int x)
{
    const QTextBlockFormat old = edit->textCursor().blockFormat();
    const int left = PlaceOf(Left).x(), furthest = PlaceOf(Right).x() - shortestLine;
    QTextBlockFormat format;
    if (marker == Right) {
        format.setRightMargin(std::max(0, TextRight() - std::max(x, left + shortestLine)));
    } else if (marker == FirstLine) {
        format.setTextIndent(std::min(x, furthest) - left);
    } else {
        format.setLeftMargin(std::max(0.0, old.leftMargin() + std::min(x, furthest) - left));
        format.setTextIndent(std::max(old.textIndent(), -format.leftMargin()));
    }
    edit->textCursor().mergeBlockFormat(format);
}
