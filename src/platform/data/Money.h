#pragma once
#include <QMetaType>
#include <QString>
#include <algorithm>
#include <compare>
#include <concepts>
#include <limits>

// An amount or a rate, exact to a ten-thousandth. Products and quotients round half to even; dividing by nothing gives nothing.
// What is too large stops at the largest amount, some 9,00,00,000 crore.
class Money {
public:
    constexpr Money() = default;
    template<std::integral T>
    requires(!std::same_as<T, bool>) constexpr Money(T whole) : units(Clipped(Wide(whole) * Scale)) {}
    constexpr Money(double value) : units(Nearest(value * Scale)) {}
    static constexpr Money OfUnits(qint64 units)
    {
        Money m;
        m.units = units;
        return m;
    }
    // A plain decimal text such as "-12.5"; anything else gives 0.
    static Money FromText(const QString& text);

    constexpr qint64 Units() const { return units; }
    constexpr double ToDouble() const { return double(units) / Scale; }
    // The shortest exact decimal text: "12.5".
    QString ToText() const;

    // a x b / c, rounded once.
    static constexpr Money MulDiv(Money a, Money b, Money c) { return c.units ? Quotient(Wide(a.units) * b.units, c.units) : Money(); }

    constexpr Money operator-() const { return OfUnits(-units); }
    constexpr Money& operator+=(Money b) { return *this = *this + b; }
    constexpr Money& operator-=(Money b) { return *this = *this - b; }
    constexpr Money& operator*=(Money b) { return *this = *this * b; }
    constexpr Money& operator/=(Money b) { return *this = *this / b; }
    friend constexpr Money operator+(Money a, Money b) { return OfUnits(Clipped(Wide(a.units) + b.units)); }
    friend constexpr Money operator-(Money a, Money b) { return OfUnits(Clipped(Wide(a.units) - b.units)); }
    friend constexpr Money operator*(Money a, Money b) { return Quotient(Wide(a.units) * b.units, Scale); }
    friend constexpr Money operator/(Money a, Money b) { return b.units ? Quotient(Wide(a.units) * Scale, b.units) : Money(); }
    friend constexpr auto operator<=>(Money, Money) = default;

private:
    using Wide = __int128;
    static constexpr qint64 Scale = 10'000, Largest = std::numeric_limits<qint64>::max();

    static constexpr qint64 Clipped(Wide units) { return qint64(std::clamp<Wide>(units, -Largest, Largest)); }
    static constexpr qint64 Nearest(double value)
    {
        if (!(value > -double(Largest) && value < double(Largest))) return value > 0 ? Largest : value < 0 ? -Largest : 0;
        const auto whole = qint64(value);
        const double rest = value < 0 ? whole - value : value - whole;
        if (rest < 0.5 || (rest == 0.5 && whole % 2 == 0)) return whole;
        return value < 0 ? whole - 1 : whole + 1;
    }
    static constexpr Money Quotient(Wide above, Wide below)
    {
        if (below < 0) above = -above, below = -below;
        const bool negative = above < 0;
        if (negative) above = -above;
        Wide whole = above / below;
        const Wide twice = above % below * 2;
        if (twice > below || (twice == below && whole % 2 != 0)) ++whole;
        return OfUnits(Clipped(negative ? -whole : whole));
    }

    qint64 units = 0;
};
Q_DECLARE_METATYPE(Money)

// `percent` percent of an amount, rounded once.
constexpr Money Percent(Money amount, Money percent) { return Money::MulDiv(amount, percent, 100); }
