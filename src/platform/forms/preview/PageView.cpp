/*
 * Shows the pages in one column that scrolls, and turns mouse and keys into movements and signals.
 * Positions come from Scale and `step`, the distance from page to page in pixels: Fit works out
 * `step` and the scroll ranges anew for new pages, another zoom or another window size, and
 * PlaceOf, TopOf and Current convert between page numbers and pixels with them. Whoever needs the
 * old position must therefore read it before calling Fit. Turned is emitted whenever the page in
 * sight may have changed, and Clicked hands out the item that was hit.
 */
#include "platform/forms/preview/PageView.h"
#include "platform/forms/look/Look.h"
#include <QMouseEvent>
#include <QScrollBar>

namespace {
// In pixels, whatever the zoom: the free border around the column, and the gap between two pages.
constexpr int around = 20, between = 12;
}

PageView::PageView(QWidget* parent) : QAbstractScrollArea(parent)
{
    setFrameShape(NoFrame);
    // Without tracking, Qt reports moves only while a button is down, and the hand cursor wouldn't
    // appear.
    viewport()->setMouseTracking(true);
    look::SetGround(verticalScrollBar(), look::desk);
    setFocusPolicy(Qt::StrongFocus);
}

void PageView::Show(print::Pages shown)
{
    // Asked before the pages are exchanged, since it depends on the old count and step.
    const int page = Current();
    pages = std::move(shown);
    setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);    // else the width of a page would depend on itself
    // The frame marked a place in the old pages.
    framedPage = -1;
    Fit();
    GoTo(std::min(page, Count() - 1));
}

// ---- places

qreal PageView::Scale() const
{
    const qreal wide = (viewport()->width() - 2. * around) / pages.paper.width(), high = (viewport()->height() - 2. * around) / pages.paper.height();
    // The pages are measured in 1440 units to the inch. At 96 dpi an A4 width of 11906 units comes
    // to 794 pixels. The lower bound keeps the scale positive in a view narrower than its borders,
    // as ItemAt divides by it.
    return std::max(0.01, zoom == ActualSize ? logicalDpiX() / 1440. : zoom == PageWidth ? wide : std::min(wide, high));
}

// The middle of the gap above a page goes to the view's top edge: with a step of 1000, page 2 has
// 20 + 2000 - 6 = 2014. The first page gets 0, so that its whole border shows.
int PageView::TopOf(int page) const { return page ? around + page * step - between / 2 : 0; }

// In coordinates of the viewport, with scrolling taken off. A page narrower than the view is
// centred; a wider one starts at the border and is scrolled sideways.
QRect PageView::PlaceOf(int page) const
{
    const QSize size = (QSizeF(pages.paper) * Scale()).toSize();
    const int left = std::max(around, (viewport()->width() - size.width()) / 2);
    return {QPoint(left - horizontalScrollBar()->value(), around + page * step - verticalScrollBar()->value()), size};
}

void PageView::Fit()
{
    viewport()->update();
    if (!Count()) return verticalScrollBar()->setRange(0, 0);
    const QSize room = viewport()->size();
    // At least 12 through the gap, so Current and resizeEvent can divide by it. Take 3 pages and a
    // step of 1000: in a view 600 high the range ends at 28 + 3000 - 600 = 2428, the foot of the
    // last page; in one 1500 high it ends at 2014, the top of that page.
    step = qRound(pages.paper.height() * Scale()) + between;
    // Each page can stand at the top, also the last of several that are in sight together.
    verticalScrollBar()->setRange(0, std::max(TopOf(Count() - 1), 2 * around - between + Count() * step - room.height()));
    verticalScrollBar()->setPageStep(room.height());
    verticalScrollBar()->setSingleStep(40);
    horizontalScrollBar()->setRange(0, std::max(0, qRound(pages.paper.width() * Scale()) + 2 * around - room.width()));
    horizontalScrollBar()->setPageStep(room.width());
    horizontalScrollBar()->setSingleStep(40);
}

// The page at a point a third down the view counts, or a third of a step down where pages are
// smaller than the view. With a step of 1000, a view 600 high and the bar at 900 this is (900 +
// 200 - 20) / 1000 = 1, although the end of page 0 is still visible.
int PageView::Current() const
{
    if (!Count()) return 0;
    return std::clamp((verticalScrollBar()->value() + std::min(viewport()->height(), step) / 3 - around) / step, 0, Count() - 1);
}

// A page out of range, such as -1 when there are none, moves nothing. Turned goes out in any case,
// because a bar that already has the value doesn't report a scroll.
void PageView::GoTo(int page)
{
    if (page >= 0 && page < Count()) verticalScrollBar()->setValue(TopOf(page));
    emit Turned();
}

void PageView::SetZoom(Zoom wanted)
{
    const int page = Current();
    zoom = wanted;
    Fit();
    GoTo(page);
    emit ZoomChanged();
}

// `box` is in units of the page. The view moves only when the box isn't wholly in sight, and then
// puts it about a third from the top, so that the lines before it can be read too.
void PageView::Frame(int page, const QRectF& box)
{
    framedPage = page;
    frame = box;
    const qreal scale = Scale();
    const QRect place = PlaceOf(page), hit(place.topLeft() + (box.topLeft() * scale).toPoint(), (box.size() * scale).toSize());
    const QRect room = viewport()->rect().adjusted(0, around, 0, -around);
    if (hit.top() < room.top() || hit.bottom() > room.bottom())
        verticalScrollBar()->setValue(verticalScrollBar()->value() + hit.top() - room.height() / 3);
    if (hit.left() < room.left() || hit.right() > room.right())
        horizontalScrollBar()->setValue(horizontalScrollBar()->value() + hit.left() - room.width() / 3);
    viewport()->update();
    emit Turned();
}

void PageView::resizeEvent(QResizeEvent*)
{
    // Kept as a share of the step, since Fit may change that: 2500 at a step of 1000 is 2.5 pages,
    // and becomes 3000 at a step of 1200.
    const qreal way = verticalScrollBar()->value() / qreal(step);    // in pages
    Fit();
    verticalScrollBar()->setValue(qRound(way * step));
}

// Qt calls this for each movement of the bars, so wheel, keys and setValue all lead to Turned.
void PageView::scrollContentsBy(int, int)
{
    viewport()->update();
    emit Turned();
}

void PageView::paintEvent(QPaintEvent*)
{
    QPainter painter(viewport());
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.fillRect(viewport()->rect(), look::desk);
    const qreal scale = Scale();
    for (int page = 0; page < Count(); ++page) {
        const QRect place = PlaceOf(page);
        if (place.bottom() < 0 || place.top() > viewport()->height()) continue;
        // Three faint rectangles, each a pixel larger than the next, overlap to a shadow that is
        // darkest at the paper and sits a pixel lower.
        for (int i = 3; i > 0; --i) painter.fillRect(place.adjusted(-i, 1 - i, i, 1 + i), QColor(0, 0, 0, 14));
        painter.fillRect(place, Qt::white);
        // Clip, shift and scale would otherwise add up from page to page.
        painter.save();
        painter.setClipRect(place);
        painter.translate(place.topLeft());
        painter.scale(scale, scale);
        Paint(painter, pages, page);
        if (page == framedPage) {
            // Divided by the scale, the line stays 2 pixels thick at each zoom.
            painter.setPen(QPen(look::red, 2 / scale));
            painter.setBrush(Qt::NoBrush);
            painter.drawRect(frame.adjusted(-30, -10, 30, 10));
        }
        painter.restore();
    }
}

// ---- keys and mouse

void PageView::keyPressEvent(QKeyEvent* event)
{
    QScrollBar &down = *verticalScrollBar(), &across = *horizontalScrollBar();
    // Left to the parent widgets, as are unknown keys.
    if (event->modifiers() & Qt::ControlModifier) return event->ignore();
    switch (event->key()) {
    case Qt::Key_PageUp: return GoTo(std::max(0, Current() - 1));
    case Qt::Key_PageDown: return GoTo(std::min(Count() - 1, Current() + 1));
    case Qt::Key_Home: return GoTo(Current());
    // Places the foot of the page one border above the lower edge of the view.
    case Qt::Key_End: return down.setValue(PlaceOf(Current()).bottom() + down.value() + around - viewport()->height());
    case Qt::Key_Up: return down.triggerAction(QAbstractSlider::SliderSingleStepSub);
    case Qt::Key_Down: return down.triggerAction(QAbstractSlider::SliderSingleStepAdd);
    case Qt::Key_Left: return across.triggerAction(QAbstractSlider::SliderSingleStepSub);
    case Qt::Key_Right: return across.triggerAction(QAbstractSlider::SliderSingleStepAdd);
    default: event->ignore();
    }
}

// The topmost text or picture that can be changed.
const print::Item* PageView::ItemAt(const QPoint& at) const
{
    for (int page = 0; page < Count(); ++page) {
        const QRect place = PlaceOf(page);
        if (!place.contains(at)) continue;
        const QPointF on = QPointF(at - place.topLeft()) / Scale();
        const auto& items = pages.pages[size_t(page)].items;
        // Backwards, as later items are painted over earlier ones. Items of the letterhead are
        // passed over, and what lies beneath them can still be hit. The pointer returned leads
        // into `pages` and is good only until Show replaces them.
        for (auto item = items.rbegin(); item != items.rend(); ++item) {
            const bool isText = item->kind == print::Item::Text;
            if ((!isText && item->kind != print::Item::Picture) || item->role == print::Role::LetterHeadObjects ||
                item->role == print::Role::LetterHeadName)
                continue;
            if ((isText ? pages.InkOf(*item) : QRectF(item->box)).contains(on)) return &*item;
        }
    }
    return nullptr;
}

void PageView::mouseMoveEvent(QMouseEvent* event)
{
    viewport()->setCursor(ItemAt(event->position().toPoint()) ? Qt::PointingHandCursor : Qt::ArrowCursor);
}

void PageView::mouseReleaseEvent(QMouseEvent* event)
{
    if (const print::Item* item = ItemAt(event->position().toPoint())) emit Clicked(*item, event->globalPosition().toPoint());
}

void PageView::mouseDoubleClickEvent(QMouseEvent* event)
{
    // Goes from page width to actual size, to the whole page and back to page width; on an item,
    // the clicks belong to that item.
    if (!ItemAt(event->position().toPoint())) SetZoom(zoom == ActualSize ? WholePage : zoom == PageWidth ? ActualSize : PageWidth);
}
