#pragma once
#include <QVariant>

// A value of a field as a client reads it in a letter or a message: 1500 or 1500.50, 10/06/2024, a name without the number that tells
// namesakes apart, and "Inforce" or "Yly" for the letters that records hold.
QString ClientText(const QString& field, const QVariant& value);
// The language in which such words fit into a text: the one that it is written in, whatever the screens speak.
QString LanguageFor(const QString& text);
