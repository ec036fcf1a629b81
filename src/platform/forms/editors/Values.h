#pragma once
#include "platform/entity/Entity.h"

// A field's value as the user reads it, and what was typed as a value of the column's type. A text that is none throws DatabaseError.
QString ShownText(const Field& field, const QVariant& value);
QVariant TypedValue(Type type, const QString& text);
