#include "core/ServiceTax.h"
#include "core/Amounts.h"
#include "platform/data/Database.h"

Money GetServiceTaxRate(QDate date)
{
    static const std::pair<QDate, double> from[] = {
        {{2017, 7, 1}, 0.18}, {{2016, 6, 1}, 0.15}, {{2015, 6, 1}, 0.14}, {{2009, 3, 1}, 0.103}, {{2007, 4, 1}, 0.1236}};
    for (const auto& [start, rate] : from)
        if (date >= start) return rate;
    return 0.1224;
}

Money GetPlanServiceTax(const TaxTerms& terms)
{
    return Db().Amount("select Tax from PlanServiceTax where PlanInternalNo = :plan and StartDate <= :date and coalesce(EndDate, :date) >= :date "
                       "and :year between FromDuration and ToDuration and :ppt between FromPremiumPayingTerm and ToPremiumPayingTerm "
                       "order by PlanServiceTaxInternalNo limit 1",
                       {{"plan", terms.PlanInternalNo}, {"date", terms.Date}, {"year", terms.Duration}, {"ppt", terms.PremiumPayingTerm}});
}

Money AddServiceTax(const TaxTerms& terms, Money amount)
{
    const Money tax = GetPlanServiceTax(terms);
    return tax > 0 ? RoundAmount(Percent(amount, 100 + tax)) : amount;
}

Money RemoveServiceTax(const TaxTerms& terms, Money amount) { return RoundAmount(Money::MulDiv(amount, 100, 100 + GetPlanServiceTax(terms))); }

bool IsServiceTaxApplicable(int memberInternalNo)
{
    const QVariant applies = Db().Value("select IsServiceTaxApplicable from Client where MemberInternalNo = :member", {{"member", memberInternalNo}});
    return applies.isNull() || applies.toBool();
}
