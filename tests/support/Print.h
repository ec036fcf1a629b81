#pragma once
#include "platform/data/Money.h"
#include <QString>
#include <ostream>

// Shows texts and amounts readably when a test fails.
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
inline void PrintTo(Money amount, std::ostream* out) { *out << amount.ToText().toStdString(); }
