/*
 * Turns amounts into decimal text and back by counting whole ten-thousandths, without passing
 * through a double, so no binary rounding creeps in.
 */
#include "platform/data/Money.h"

QString Money::ToText() const
{
    const quint64 size = units < 0 ? -quint64(units) : quint64(units);
    QString text = (units < 0 ? "-" : "") + QString::number(size / Scale);
    if (size % Scale) {
        // Padding keeps the zeros behind the point: 500 units leave 500, which becomes 0500 and
        // ends as 0.05.
        text += '.' + QString::number(size % Scale).rightJustified(4, '0');
        while (text.endsWith('0')) text.chop(1);
    }
    return text;
}

Money Money::FromText(const QString& text)
{
    constexpr Wide mostWhole = 1'000'000'000'000'000, mostBelow = 1'000'000'000'000'000'000;    // Together they fit, and no amount has more.
    const QString plain = text.trimmed();
    const bool negative = plain.startsWith('-');
    Wide digits = 0, below = 1;
    bool whole = true;
    for (const QChar c : QStringView(plain).mid(negative || plain.startsWith('+'))) {
        // A second point falls through to the digit check and gives 0.
        if (c == '.' && whole)
            whole = false;
        else if (c < '0' || c > '9')
            return {};
        else if (whole)
            digits = std::min(digits * 10 + c.digitValue(), mostWhole);
        else if (below < mostBelow)
            digits = digits * 10 + c.digitValue(), below *= 10;
    }
    // "-12.5" arrives as 125 over 10 and gives -125000 units.
    return Quotient((negative ? -digits : digits) * Scale, below);
}
