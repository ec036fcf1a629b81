#include "platform/data/TextLength.h"
#include "platform/system/Errors.h"
#include <QRegularExpression>

void RefuseTooLong(const ColumnInfo& column, const QString& text, const QString& caption)
{
    if (column.length && text.size() > column.length)
        throw DatabaseError{caption + QString(" may have at most %1 characters").arg(column.length), column.name};
}

QString WithoutGaps(const ColumnInfo& column, const QString& text)
{
    constexpr int longestCode = 12;    // A longer column may hold two telephone numbers.
    if (text.size() <= column.length || column.length > longestCode) return text;
    static const QRegularExpression blanks("\\s+"), gaps("[\\s-]+"), digits("^\\d+$");
    const QString plain = QString(text).remove(blanks), number = QString(text).remove(gaps);
    const QString& code = digits.match(number).hasMatch() ? number : plain;
    return code.size() == column.length ? code : text;
}
