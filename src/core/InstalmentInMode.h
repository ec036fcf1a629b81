#pragma once
#include "core/Modes.h"

// An instalment in another mode that comes to as much a year. What is paid at once counts as paid by the year.
inline Money InstalmentInMode(Money instalment, const QString& from, const QString& to)
{
    const int before = GetInstalmentsInYears(from, 1), now = GetInstalmentsInYears(to, 1);
    return before && now && before != now ? Money::MulDiv(instalment, before, now) : instalment;
}
