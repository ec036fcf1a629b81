#pragma once
#include "platform/data/Money.h"
#include <QStringList>

namespace plans {

// The steps of a calculation as the user reads them, letter by letter. Amounts are written in the shortest way (1234.5) unless
// a line fixes their decimals.
struct Fixed {
    Money amount;
    int decimals = 2;    // 4 at most
};
QString Text(Fixed amount);
inline QString Text(Money amount) { return amount.ToText(); }
inline QString Text(int number) { return QString::number(number); }
inline QString Text(const QString& text) { return text; }
inline QString Text(const char* text) { return QString::fromUtf8(text); }

class Working {
public:
    explicit Working(bool on = true) : on(on) {}

    template<class... Part> void Add(const Part&... part)    // a line
    {
        if (on) lines.append((Text(part) + ...));
    }
    template<class... Part> void More(const Part&... part)    // on the last line
    {
        if (on) lines.last() += (Text(part) + ...);
    }
    void Clear() { lines.clear(); }
    const QStringList& Lines() const { return lines; }

private:
    QStringList lines;
    bool on;
};
inline const QString Separator(42, '_');    // the line between two values
extern Working NoWorking;                   // keeps nothing, for searches that price thousands of policies

}
