/*
 * Converts between stored values and the text a user sees or types. ShownText goes outward and
 * takes the first rule that fits: the second part of the format for null, the name of a code, then
 * a rendering by the type the variant holds. TypedValue goes inward by the column's type, gives a
 * null value for blank text, and throws DatabaseError with the typed text in its message for what
 * it can't read.
 */
#include "platform/forms/editors/Values.h"
#include "platform/data/Show.h"
#include "platform/system/Tr.h"
#include <QDateTime>

QString ShownText(const Field& field, const QVariant& value)
{
    if (value.isNull()) return field.format.section(';', 1);    // With the format "#,0.00;n/a" a missing amount shows so.
    // Codes come before the type, so a coded number or tick shows its name and doesn't reach the
    // switch.
    for (const auto& [text, code] : field.codes)
        if (code == value) return Tr(text);
    switch (value.typeId()) {
    case QMetaType::QByteArray:
    case QMetaType::Bool: return {};
    case QMetaType::Int: return field.format.isEmpty() ? value.toString() : FormatAmount(field.format, Money(value.toInt()));
    case QMetaType::QDate: return FormatDate(value.toDate());
    case QMetaType::QDateTime: return FormatDate(value.toDate()) + value.toTime().toString(" hh:mm");
    case QMetaType::QString: return field.Is(entity::Translated) ? Tr(value.toString()) : value.toString();
    default: return value.typeId() == qMetaTypeId<Money>() ? FormatAmount(field.format, value.value<Money>()) : value.toString();
    }
}

QVariant TypedValue(Type type, const QString& typed)
{
    const QString text = typed.trimmed();
    if (text.isEmpty()) return {};
    // It throws and never returns, so code behind it, such as *amount, may count on a valid value.
    const auto refuse = [&](const char* message) { throw DatabaseError{Tr(message).arg(text)}; };
    bool ok = true;
    switch (type) {
    case Type::Date: {
        const QDate date = ParseDate(text);
        if (!date.isValid()) refuse("\"%1\" is not a date");
        return date;
    }
    case Type::DateTime: {
        // The first blank parts the date from the time; a date alone gets midnight.
        const QDate date = ParseDate(text.section(' ', 0, 0));
        const QString clock = text.section(' ', 1).trimmed();
        const QTime time = clock.isEmpty() ? QTime(0, 0) : ParseTime(clock);
        if (!date.isValid() || !time.isValid()) refuse("\"%1\" is not a date");
        return QDateTime(date, time);
    }
    case Type::Money: {
        const std::optional<Money> amount = ParseAmount(text);
        if (!amount) refuse("\"%1\" is not an amount");
        return QVariant::fromValue(*amount);
    }
    case Type::Int:
    case Type::Number: {
        // "1,250" is read as 1250, but "2.5" is refused for Type::Int, since toInt takes whole
        // numbers only.
        const QString plain = QString(text).remove(',');
        const QVariant number = type == Type::Int ? QVariant(plain.toInt(&ok)) : QVariant(plain.toDouble(&ok));
        if (!ok) refuse("\"%1\" is not a number");
        return number;
    }
    default: return text;
    }
}
