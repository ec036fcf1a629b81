#pragma once
#include <QVariant>

// A value of a field as a client reads it in a letter or a message: 1500 or 1500.50, 10/06/2024, and a name without the number that tells
// namesakes apart.
QString ClientText(const QString& field, const QVariant& value);
