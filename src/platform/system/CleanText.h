#pragma once
#include <QString>

// Cleans texts that were imported or read from a portal. Letters are A to Z and a to z, digits 0 to 9.

QString KeepDigits(const QString& text);
QString KeepLettersAndSpaces(const QString& text);
QString StripToAlphanumeric(const QString& text);    // all letters and digits
QString KeepAlphanumeric(const QString& text);       // those before the first other character: "96F Nashik" gives "96F"
QString RemoveControlChars(const QString& text);     // line ends stay; what isn't ASCII goes too
QString ReplaceNonLetters(const QString& text, const QString& replacement);

QString ProperCase(const QString& text);    // Each Word With A Capital
// Before or after the first `part`, in any case; the whole text without one.
QString CopyBefore(const QString& text, const QString& part);
QString CopyAfter(const QString& text, const QString& part);
QString StripHonorific(const QString& name);    // takes off Shri, Smt., Mr and the like, wherever they stand
QString ExtractPinCode(const QString& text);    // the six digits at its end
QString TrimLeadingPunctuation(const QString& text);
QString TrimTrailingPunctuation(const QString& text);
QString TrimEdgePunctuation(const QString& text);

bool IsMobileNumber(const QString& text);
