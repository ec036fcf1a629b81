/*
 * Finds the first commission rate that fits a policy, and turns a bill's month into a date.
 */
#include "plans/premium/Commission.h"
#include "core/Codes.h"

namespace plans {

const tariff::CommissionRate* FindCommissionRate(int plan, const QString& mode, int premiumPayingTerm, int policyYear)
{
    for (const tariff::CommissionRate& rate : Rows<tariff::CommissionRate>(plan, mode))
        if (rate.Term.Has(premiumPayingTerm) && rate.PolicyYear.Has(policyYear)) return &rate;
    return nullptr;
}

QDate GetBillMonth(const QString& month, int year)
{
    // An unlisted month gives the end, hence a number past the last month.
    const auto found = std::ranges::find(codes::billMonths, QVariant(month.toUpper()), &Codes::value_type::second);
    return {year, int(found - codes::billMonths.begin()) + 1, 1};
}

}
