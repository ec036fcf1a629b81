#pragma once
#include "platform/data/Schema.h"

// What is typed for a column is taken whole or refused, never cut.

// Such a date or amount is a slip of the finger, and the server's columns would not even hold the amount.
bool IsOutOfRange(const QVariant& value);
// Throws if the column has no room for the text.
void RefuseTooLong(const ColumnInfo& column, const QString& text, const QString& caption);
// A long number as it is stored, though it was typed in groups: "954 373 914". Any other text stays, such as "2024-25".
QString PlainNumber(const QString& text);
// A code as the column takes it: one that fills it, such as an Aadhaar number, may be typed in groups, "4821 7734 9056".
QString WithoutGaps(const ColumnInfo& column, const QString& text);
