#pragma once
#include <QString>
#include <ostream>

// Shows texts readably when a test fails.
inline void PrintTo(const QString& text, std::ostream* out) { *out << '"' << text.toStdString() << '"'; }
