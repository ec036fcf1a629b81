#pragma once
#include "platform/data/Money.h"
#include <QDate>
#include <climits>
#include <vector>

namespace plans {

// From and to: both ends count.
template<class T> struct Range {
    T from, to;
    constexpr bool Has(const T& x) const { return from <= x && x <= to; }
    bool operator==(const Range&) const = default;
};
using Years = Range<int>;
using Dates = Range<QDate>;

constexpr Years Any{INT_MIN, INT_MAX};
constexpr Years Only(int x) { return {x, x}; }
constexpr Money Most = Money::OfUnits(LLONG_MAX);
constexpr Money Below(Money x)    // the last amount below: bands are written as the insurer prints them, gaps included
{
    return x - Money::OfUnits(1);
}
constexpr Money Above(Money x) { return x + Money::OfUnits(1); }
inline const Dates Always{{}, {9999, 12, 31}}, Never{{9999, 12, 31}, {}};
inline Dates Before(QDate day) { return {{}, day.addDays(-1)}; }
inline Dates Since(QDate day) { return {day, Always.to}; }

// Premium and annuity modes, to be joined with |.
enum Modes : unsigned { Y = 1, H = 2, Q = 4, M = 8, S = 16, E = 32, P = 64, OtherMode = 128, AnyMode = 255, Regular = AnyMode - P };
Modes ModeOf(QAnyStringView mode, bool exact = false);    // exact: small letters are none

// What a line of a table asks for. The start values ask for nothing.
struct When {
    unsigned modes = AnyMode;
    Dates doc = Always;
    Years age = Any, term = Any, ppt = Any;
    Years endAge = Any;          // age + term
    Years policyYear = Any;      // the running one; the first is 1
    Years yearsPaid = Any;       // completed up to the first unpaid premium
    Years yearsInForce = Any;    // that count for final bonus and loyalty
    Years monthsGone = Any;      // since commencement
    Years monthsPaid = Any;      // of those; a single premium pays for all
    Years deferment = Any;       // from commencement to vesting
    Range<Money> sum{-Most, Most};
    int annuityOption = 0, exceptAnnuityOption = 0;    // this one, or any but this one
    int fund = 0;
    int rider = 0;    // the policy holds this rider
};

// What a table is asked with. A rule starts from FactsOf(policy, age) and sets what its table speaks of.
struct Facts {
    Modes mode = OtherMode;
    QDate doc{};
    int age = 0, term = 0, ppt = 0;
    int policyYear = 0, yearsPaid = 0, yearsInForce = 0, monthsGone = 0, monthsPaid = 0, deferment = 0;
    Money sum{};
    int annuityOption = 0, fund = 0;
    unsigned riders = 0;    // a bit for each rider number
};
bool Holds(const When& when, const Facts& facts);

// The first line that holds answers.
template<class V> struct Line {
    When when{};
    V value{};
};
template<class V> using Table = std::vector<Line<V>>;
using Rates = Table<Money>;

// A line for each of the modes that annuities are paid in.
struct ByMode {
    When when{};
    double yearly, halfYearly, quarterly, monthly;
};
Rates ForModes(const std::vector<ByMode>& lines);
// Each rate holds for so many months, the first from that month after commencement on.
Rates EachMonths(int months, int from, const std::vector<double>& rates, Years term = Any);

template<class V> const V* Find(const Table<V>& table, const Facts& facts)
{
    for (const auto& line : table)
        if (Holds(line.when, facts)) return &line.value;
    return nullptr;
}
template<class V> V Answer(const Table<V>& table, const Facts& facts)    // no line holds: 0
{
    const V* found = Find(table, facts);
    return found ? *found : V();
}

}
