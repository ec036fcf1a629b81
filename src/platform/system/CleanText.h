#pragma once
#include <QString>

// Letters are A to Z and a to z, digits 0 to 9.
QString KeepDigits(const QString& text);
QString StripToAlphanumeric(const QString& text);    // all letters and digits

QString ProperCase(const QString& text);    // Each Word With A Capital
// Before or after the first `part`, in any case; the whole text without one.
QString CopyBefore(const QString& text, const QString& part);
QString CopyAfter(const QString& text, const QString& part);

// "Anil Rao" of "Anil Rao(2)" and of "Anil Rao[7]", as an import names him by the code of another program. The number tells namesakes apart in lists;
// no client should read it.
QString WithoutNumber(const QString& name);

bool IsMobileNumber(const QString& text);
// With the country code 91 in front. Only a result of 12 digits is a mobile number. Of "9822012345 / 9822054321" it takes the first. Numbers abroad
// are none.
QString NormaliseMobileNo(const QString& typed);
inline bool IsValidMobileNo(const QString& number) { return NormaliseMobileNo(number).size() == 12; }
// As an appointment notes it, which has no room for the two numbers that some clients have in one field.
inline QString NotedNumber(const QString& typed)
{
    return typed.size() <= 16 ? typed : (IsValidMobileNo(typed) ? NormaliseMobileNo(typed) : KeepDigits(typed)).left(16);
}
