/*
 * Reads little-endian numbers from a block of bytes, moving a position forward with each one. A
 * copy has its own position but looks at the same bytes, which it doesn't own and which must
 * outlive it.
 */
#pragma once
#include <QColor>
#include <QPolygonF>
#include <QtEndian>

namespace print {

// The numbers of a record, one after the other. Past the end all are 0, so that a damaged file does no harm.
class Numbers {
public:
    Numbers(QByteArrayView data, qsizetype at = 0) : data(data), at(at) {}
    template<class T> T Take()
    {
        // The position moves on even past the end, so later reads give 0 too. With 6 bytes, the
        // second Long is 0, not half a number.
        const qsizetype from = std::exchange(at, at + qsizetype(sizeof(T)));
        return from < 0 || at > data.size() ? T(0) : qFromLittleEndian<T>(data.data() + from);
    }
    int Word() { return Take<qint16>(); }
    int Long() { return Take<qint32>(); }
    QPointF Point(bool isShort)
    {
        const double first = isShort ? Word() : Long();
        return {first, double(isShort ? Word() : Long())};
    }
    QPolygonF Points(int count, bool isShort)
    {
        QPolygonF points;
        // Stops with the data, so a huge count in a damaged file doesn't fill the memory.
        for (; count > 0 && at < data.size(); --count) points << Point(isShort);
        return points;
    }
    QColor Colour()
    {
        const quint32 c = Take<quint32>();
        return QColor(int(c & 255), int(c >> 8 & 255), int(c >> 16 & 255));
    }
    QByteArray Bytes(qsizetype from, qsizetype size) const
    {
        // `from` counts from the start of the data, not from the position.
        return from < 0 || size < 0 || from > data.size() ? QByteArray() : data.sliced(from).first(std::min(size, data.size() - from)).toByteArray();
    }
    QByteArray Rest() const { return Bytes(at, data.size()); }
    Numbers& Skip(int bytes) { return at += bytes, *this; }

private:
    QByteArrayView data;
    qsizetype at;
};

// Sizes are stored as points are.
inline QSizeF AsSize(QPointF stored) { return {stored.x(), stored.y()}; }

}
