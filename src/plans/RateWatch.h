#pragma once

namespace plans {

// Hears of every rate that a calculation looks up in vain while the watch lives, so that a figure can tell whether it rests on one. The
// watch outside it hears of them as well, unless `lacks` was set back: a rule does so that has another good way to its figure.
//
//     RateWatch rates;
//     const Money value = plan.CalcSurrenderValue(args);
//     return rates.lacks ? std::nullopt : std::optional(value);
class RateWatch {
public:
    RateWatch();
    ~RateWatch();
    RateWatch(const RateWatch&) = delete;

    static void Miss();    // A rate is looked up that the tariff doesn't have.
    // No rates of a final bonus or loyalty addition are loaded, of the bonus of a past year, or of what the bonus is worth today: the rest of the
    // figure holds without it.
    static void MissAddition();

    bool lacks = false, lacksAddition = false;

private:
    RateWatch* outer;
};

// The first of the rows that a loaded table has for a case; null where it lacks them, and that is missed. For tables that name every case.
template<class Rows> auto FirstOrMiss(const Rows& rows)
{
    if (rows.empty()) RateWatch::Miss();
    return rows.empty() ? nullptr : &rows.front();
}

}
