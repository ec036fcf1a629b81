/*
 * Picks the declared bonus rates that fit a policy, and the dates up to which declarations let its
 * bonus vest. The constructor filters the rows once, and OfYear, Latest and Revisionary read what
 * is left. The lists hold pointers to the tariff rows, which must outlive them.
 */
#include "plans/benefits/BonusRates.h"
#include "plans/RateWatch.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace plans {

QDate VestedUpTo()
{
    const auto& company = Rows<tariff::Company>("LIC");
    return company.empty() ? QDate() : company.front().BonusVestedUpto;
}

QDate LastVested(QDate commencement, int years, QDate asOnDate)
{
    const QDate declared = VestedUpTo(), anniversary = commencement.addYears(years);
    // With a declaration on 31 March 2023, a policy of 10 June 2015 and 10 years, the anniversary
    // lies 26 months later, so 10 June 2023 is given. For an as-on date still to come the
    // anniversary stands.
    const bool isLater = Today() >= asOnDate && declared.isValid() && WholeMonths(declared, anniversary) > 12;
    return isLater ? commencement.addYears(declared.year() - commencement.year()) : anniversary;
}

// A policy of 1990 needs 5 years when asked about in 2001, but 3 in 2005.
int YearsToVest(QDate doc, QDate onDate) { return doc < QDate(1973, 4, 1) ? 2 : onDate < QDate(2002, 4, 1) ? 5 : 3; }

BonusRates::Rows BonusRates::Declared(const QString& type, int revision, int term, Money sum)
{
    Rows found;
    for (const auto& row : plans::Rows<tariff::Bonus>(type, revision))
        if (row.Term.Has(term) && row.SumAssured.Has(sum)) found.push_back(&row);
    return found;
}

const tariff::Bonus* BonusRates::Latest(const Rows& rates)
{
    const auto latest = std::ranges::max_element(rates, {}, &tariff::Bonus::ValuationOn);
    return latest == rates.end() ? nullptr : *latest;
}

BonusRates::BonusRates(const QString& type, int term, Money sum, QDate start)
    : start(start), declared(Declared(type, 0, term, sum)), revisionary(Declared(type, 1, term, sum))
{
    // Rates are declared for the months in which policies began, whatever the year.
    std::erase_if(declared, [&](const auto* row) { return start.month() < row->Doc.from.month() || start.month() > row->Doc.to.month(); });
    // Without rates lastYear stays 0, so OfYear reports no year as missed.
    if (const tariff::Bonus* latest = Latest()) lastYear = latest->ValuationOn.year();
}

const tariff::Bonus* BonusRates::OfYear(int year) const
{
    const auto found = std::ranges::find(declared, start.year() + year, [](const auto* row) { return row->ValuationOn.year(); });
    if (found != declared.end()) return *found;
    if (start.year() + year < lastYear) RateWatch::MissAddition();    // There is a declaration each year.
    return nullptr;
}

const tariff::Bonus* BonusRates::Latest() const { return Latest(declared); }

Money BonusRates::Revisionary(QDate upTo) const
{
    // The valuation is compared by calendar year only, both ends included.
    Money total;
    for (const auto* row : revisionary)
        if (row->Doc.Has(start) && row->ValuationOn.year() >= start.year() && row->ValuationOn.year() <= upTo.year()) total += row->Rate;
    return total;
}

}
