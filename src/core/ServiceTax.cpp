/*
 * Finds the tax on a premium in two ways: a built-in table gives a fraction by date, while
 * PlanTariff loads the rows of one plan once and then answers from memory with a percentage.
 */
#include "core/ServiceTax.h"
#include "core/Amounts.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"

Money GetServiceTaxRate(QDate date)
{
    // Newest first, since the first start that isn't after the date wins: 1 August 2016 passes
    // over 2025 and 2017 and gets 0.15.
    static const std::pair<QDate, double> from[] = {{{2025, 9, 22}, 0},   {{2017, 7, 1}, 0.18},  {{2016, 6, 1}, 0.15},
                                                    {{2015, 6, 1}, 0.14}, {{2009, 3, 1}, 0.103}, {{2007, 4, 1}, 0.1236}};
    for (const auto& [start, rate] : from)
        if (date >= start) return rate;
    return 0.1224;
}

PlanTariff::PlanTariff(Database& db, int planInternalNo)
{
    // The order matters: where several rows fit, On takes the first.
    QSqlQuery row = db.Run("select StartDate, EndDate, FromDuration, ToDuration, FromPremiumPayingTerm, ToPremiumPayingTerm, Tax from PlanServiceTax "
                           "where PlanInternalNo = :plan order by PlanServiceTaxInternalNo",
                           {{"plan", planInternalNo}});
    const auto date = [&](int column) { return Normal(Type::Date, row.value(column)).toDate(); };
    const auto number = [&](int column) { return row.value(column).toInt(); };
    while (row.next())
        rates.push_back({date(0), date(1), number(2), number(3), number(4), number(5), Normal(Type::Money, row.value(6)).value<Money>()});
}

Money PlanTariff::On(const TaxTerms& t) const
{
    // An empty end date leaves a rate open; both bounds of year and term are inclusive.
    for (const Rate& r : rates)
        if (r.start <= t.Date && (r.end.isNull() || r.end >= t.Date) && r.fromYear <= t.Duration && t.Duration <= r.toYear &&
            r.fromPpt <= t.PremiumPayingTerm && t.PremiumPayingTerm <= r.toPpt)
            return r.tax;
    return 0;
}

Money PlanTariff::Add(const TaxTerms& t, Money amount) const
{
    const Money tax = On(t);
    return tax > 0 ? RoundAmount(Percent(amount, 100 + tax)) : amount;
}
