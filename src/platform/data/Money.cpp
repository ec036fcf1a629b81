#include "platform/data/Money.h"

QString Money::ToText() const
{
    const quint64 size = units < 0 ? -quint64(units) : quint64(units);
    QString text = (units < 0 ? "-" : "") + QString::number(size / Scale);
    if (size % Scale) {
        text += '.' + QString::number(size % Scale).rightJustified(4, '0');
        while (text.endsWith('0')) text.chop(1);
    }
    return text;
}

Money Money::FromText(const QString& text)
{
    const QString plain = text.trimmed();
    const bool negative = plain.startsWith('-');
    const QStringList halves = plain.mid(negative || plain.startsWith('+')).split('.');
    if (halves.size() > 2) return {};
    bool good = true;
    const qint64 whole = halves[0].isEmpty() ? 0 : halves[0].toLongLong(&good);
    if (!good) return {};
    qint64 units = whole * Scale;
    if (halves.size() == 2 && !halves[1].isEmpty()) {
        const Wide part = halves[1].left(17).toLongLong(&good);
        if (!good) return {};
        Wide below = 1;
        for (int i = 0; i < std::min<int>(halves[1].size(), 17); ++i) below *= 10;
        units += Quotient(part * Scale, below).units;
    }
    return OfUnits(negative ? -units : units);
}
