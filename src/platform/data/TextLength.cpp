/*
 * Checks typed values against the limits of their column and takes the gaps out of long numbers
 * and codes. A text that doesn't clearly qualify comes back unchanged, so that RefuseTooLong can
 * still refuse it.
 */
#include "platform/data/TextLength.h"
#include "platform/data/Money.h"
#include "platform/system/Errors.h"
#include <QRegularExpression>

bool IsOutOfRange(const QVariant& value)
{
    // An invalid QDate has year 0 and so is out of range, too.
    if (value.typeId() == QMetaType::QDate) return value.toDate().year() < 1850 || value.toDate().year() > 2200;
    constexpr Money most = 100'000'000'000'000;
    return value.typeId() == qMetaTypeId<Money>() && (value.value<Money>() >= most || value.value<Money>() <= -most);
}

void RefuseTooLong(const ColumnInfo& column, const QString& text, const QString& caption)
{
    if (column.length && text.size() > column.length)
        throw DatabaseError{caption + QString(" may have at most %1 characters").arg(column.length), column.name};
}

QString PlainNumber(const QString& text)
{
    constexpr int longDate = 8;
    static const QRegularExpression groups("^\\d[\\d\\s-]*$"), gaps("[\\s-]+");
    const QString number = QString(text).remove(gaps);
    // 10-06-2024 leaves 8 digits and stays as typed; 954 373 914 leaves 9 and loses its blanks.
    return number.size() > longDate && groups.match(text).hasMatch() ? number : text;
}

QString WithoutGaps(const ColumnInfo& column, const QString& text)
{
    constexpr int longestCode = 12;    // A longer column may hold two telephone numbers.
    if (text.size() <= column.length || column.length > longestCode) return text;
    static const QRegularExpression blanks("\\s+");
    const QString code = PlainNumber(text).remove(blanks);
    // Only an exact fill counts: "4821 7734 9056" has 14 characters, but 12 without blanks.
    return code.size() == column.length ? code : text;
}
