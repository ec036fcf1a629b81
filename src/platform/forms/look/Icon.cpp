/*
 * Makes icons from SVG drawings in the resources, coloured and rendered when they are needed. Both
 * ways of asking, painting directly and asking for a pixmap, end in Render; pixmaps are kept in
 * Qt's cache besides.
 */
#include "platform/forms/look/Look.h"
#include "platform/system/Resource.h"
#include <QIconEngine>
#include <QPixmapCache>
#include <QSvgRenderer>

namespace {
class LineIcon : public QIconEngine {
public:
    LineIcon(const QString& name, const QColor& colour, const QColor& off)
        : name(name), svg(Resource("icons/" + name + ".svg")), colour(colour), off(off)
    {
    }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override { Render(painter, rect, mode, rect.width()); }
    QPixmap pixmap(const QSize& size, QIcon::Mode mode, QIcon::State state) override { return scaledPixmap(size, mode, state, 1); }
    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State, qreal scale) override
    {
        // Colour and scale belong to the key, because the same name and width can look different:
        // 48 pixels at scale 1 show at 48 and get the thin stroke, at scale 2 they show at 24 and
        // keep the thicker one.
        const QString key = QString("icon %1 %2 %3 %4").arg(name, Colour(mode).name()).arg(size.width()).arg(scale);
        QPixmap picture;
        if (QPixmapCache::find(key, &picture)) return picture;
        picture = QPixmap(size);
        picture.fill(Qt::transparent);
        QPainter painter(&picture);
        Render(&painter, picture.rect(), mode, size.width() / scale);
        painter.end();
        QPixmapCache::insert(key, picture);
        return picture;
    }
    QIconEngine* clone() const override { return new LineIcon(*this); }

private:
    const QColor& Colour(QIcon::Mode mode) const { return mode == QIcon::Disabled ? off : colour; }
    void Render(QPainter* painter, const QRectF& rect, QIcon::Mode mode, qreal shownSize)
    {
        QByteArray drawing = svg;
        // The drawings are expected to use this one colour, which is look::ink; parts in another
        // colour keep it.
        drawing.replace("#241c14", Colour(mode).name().toLatin1());
        if (shownSize >= 28) drawing.replace("stroke-width=\"1.5\"", "stroke-width=\"1.25\"");    // 2 at the size of messages
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        QSvgRenderer(drawing).render(painter, rect);
        painter->restore();
    }

    QString name;
    QByteArray svg;
    QColor colour, off;
};
}

QIcon Icon(const QString& name, const QColor& colour, const QColor& off) { return QIcon(new LineIcon(name, colour, off)); }
