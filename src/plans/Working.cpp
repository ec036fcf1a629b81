/*
 * Writes an amount with a fixed number of decimals, and holds the shared Working that is switched
 * off.
 */
#include "plans/Working.h"

namespace plans {

QString Text(Fixed fixed)
{
    // Halves go away from zero, as in every printed number.
    qint64 step = 1;
    for (int i = fixed.decimals; i < 4; ++i) step *= 10;
    // With 2 decimals step is 100: 12350 units become 124, written 1.24, and -12 units become 0,
    // without a minus.
    const qint64 units = fixed.amount.Units(), size = (qAbs(units) + step / 2) / step;
    qint64 scale = 1;
    for (int i = 0; i < fixed.decimals; ++i) scale *= 10;
    QString text = (units < 0 && size ? "-" : "") + QString::number(size / scale);
    if (fixed.decimals) text += '.' + QString::number(size % scale).rightJustified(fixed.decimals, '0');
    return text;
}

Working NoWorking(false);

}
