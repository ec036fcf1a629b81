/*
 * Finds the price of a plan's fund on a day. FundPrice prefers a recorded price, discounts the
 * first one for days before the records begin, and lets PriceOn project beyond the latest one or
 * from the plan's own first price. The yearly return that it needs comes from the caller, for whom
 * ExpectedReturn picks it. LastPricedDay gives the day after which the price is no longer to be
 * followed.
 */
#include "plans/units/FundPrice.h"
#include "core/LookUps.h"
#include "core/Yields.h"
#include "plans/Plan.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"
#include "platform/system/Tr.h"
#include <cmath>

namespace plans {
namespace {

tariff::PlanNAVReturn FundOf(int plan, int fund)
{
    const auto rows = Rows<tariff::PlanNAVReturn>(plan, fund);
    // A fund that the plan doesn't list gives an empty row instead of a failure, so callers have
    // to test the price that they get.
    return rows.empty() ? tariff::PlanNAVReturn() : rows.front();
}
}

QString TDMPlan::GetFundName(int fund) const
{
    return Db()
        .Value("select coalesce(d.Name, f.Name) from Fund f left join FundDescription d on d.FundInternalNo = f.FundInternalNo "
               "and d.Language = :language where f.FundInternalNo = :fund",
               {{"language", LanguageCode()}, {"fund", fund}})
        .toString();
}

int TDMPlan::GetDefaultFund() const
{
    const auto& funds = Rows<tariff::PlanNAVReturn>(traits.planNo);
    const auto found = std::ranges::find(funds, true, &tariff::PlanNAVReturn::DefaultFund);
    // Without a default the answer is 0, which stands for no fund.
    return found == funds.end() ? 0 : found->FundInternalNo;
}

Money TDMPlan::GetNAV(int fund) const { return FundOf(traits.planNo, fund).NAV; }

Money TDMPlan::GetAnnualReturn(int fund) const { return FundOf(traits.planNo, fund).AnnualReturn; }

// A steady price grows month by month from one yearly price to the next, and stands until the first month is over.
Money TDMPlan::PriceOn(const BenefitArgs& args, const Growth& growth) const
{
    const int months = WholeMonths(growth.FromDate, growth.ToDate);
    // Growth that isn't steady, dates in reverse order and plans priced monthly go straight to the
    // projection.
    if (!growth.IsSteady || months < 0 || traits.unit.price == Unit::Monthly) return ProjectPrice(args, growth);
    const auto after = [&](int years) {
        return ProjectPrice(args, {growth.AnnualReturn, growth.FromDate, growth.FromDate.addYears(years)}).ToDouble();
    };
    const double part = months % 12 / 12.0;
    // The mean is geometric, so the price grows by the same rate in these months. After 18 months
    // the part is 0.5: yearly prices of 110 and 121 give about 115.4. In the first month the part
    // is 0 and the starting price stands.
    return std::pow(after(months / 12), 1 - part) * std::pow(after(months / 12 + 1), part);
}

QString FirstPrice()
{
    return "(select NAV from InsurancePlanNAV as price where price.PlanInternalNo = p.PlanInternalNo and price.FundInternalNo = p.FundInternalNo "
           "and price.Date = t.Date)";
}

// A price that nobody has recorded, by a later one and the yearly return that is expected.
static Money PriceBefore(QDate day, QDate later, Money price, Money yearly)
{
    // At 10 % a year, a price of 110 that is 365 days later gives 100. The return has to be above
    // -100, or the base of the power is no longer positive.
    return price.ToDouble() / std::pow(1 + yearly.ToDouble() / 100, double(day.daysTo(later)) / 365);
}

Money FundPrice(const TDMPlan& plan, const BenefitArgs& args, Money yearly)
{
    const auto prices = Rows<tariff::InsurancePlanNAV>(plan.traits.planNo, args.FundInternalNo);
    BenefitArgs priced = args;
    if (prices.empty()) {
        priced.NAV = plan.GetNAV(args.FundInternalNo);
        return priced.NAV > 0 ? plan.PriceOn(priced, {yearly, args.DOC, args.AsOnDate, {}, {}, true}) : Money();
    }
    const auto& latest = prices.front();
    if (latest.Date >= args.AsOnDate) {
        // The latest price lies on or after the day, so nothing has to be projected. If no price
        // is found for the day itself, it is taken to lie before the first record, whose price is
        // discounted back to it.
        const Money then = GetFundNAVOnDate(plan.traits.planNo, args.FundInternalNo, args.AsOnDate);
        if (then > 0) return then;
        const QDate first = Db().Date("select min(Date) from InsurancePlanNAV where PlanInternalNo = :plan and FundInternalNo = :fund",
                                      {{"plan", plan.traits.planNo}, {"fund", args.FundInternalNo}});
        return PriceBefore(args.AsOnDate, first, GetFundNAVOnDate(plan.traits.planNo, args.FundInternalNo, first), yearly);
    }
    priced.NAV = latest.NAV;
    // All policies have the same price, so its years count from its own day, as those of a policy that began a year before it.
    if (plan.traits.unit.price != Unit::Monthly) priced.DOC = latest.Date.addYears(-1);
    return plan.PriceOn(priced, {yearly, latest.Date, args.AsOnDate, {}, {}, true});
}

Money ReturnEarned(const TDMPlan& plan, int fund, const Flow& first, const Flow& latest)
{
    if (first.Date.daysTo(latest.Date) < 365) return plan.GetAnnualReturn(fund);
    // Paying 100 and getting back 121 two years later earns about 10 % a year. If no rate can be
    // found, it counts as 0.
    return InternalRateOfReturn(std::vector<DatedFlow>{{first.Date, -first.Amount}, {latest.Date, latest.Amount}}).value_or(0);
}

Money ExpectedReturn(const TDMPlan& plan, const BenefitArgs& args, Money ownReturn, Money firstPrice)
{
    // A return of 0 or less counts as not given.
    if (ownReturn > 0) return ownReturn;
    const auto prices = Rows<tariff::InsurancePlanNAV>(plan.traits.planNo, args.FundInternalNo);
    if (firstPrice <= 0 || prices.empty()) return plan.GetAnnualReturn(args.FundInternalNo);
    const auto& latest = prices.front();
    // Later prices don't count for a fund that the insurer holds.
    const bool isPast = args.AsOnDate.isValid() && args.AsOnDate < latest.Date;
    const Money then = isPast ? GetFundNAVOnDate(plan.traits.planNo, args.FundInternalNo, args.AsOnDate) : Money();
    const Flow last = then > 0 ? Flow{args.AsOnDate, then} : Flow{latest.Date, latest.NAV};
    // A loss so far is not carried into the future: the return is at least 0.
    return std::max(Money(), ReturnEarned(plan, args.FundInternalNo, {args.DOC, firstPrice}, last));
}

QDate LastPricedDay(const TDMPlan& plan, const BenefitArgs& args)
{
    const bool isHeld = plan.traits.unit.frozenGrowth > 0 && plan.IsPastLockIn(args, args.AsOnDate);
    const QDate last = isHeld ? GraceEnd(plan.traits.unit.discontinued, args) : args.AsOnDate;
    const QDate vesting = plan.IsAnnuity() ? plan.GetVestingDate(args) : QDate();
    // An invalid QDate sorts before the valid ones, so std::min would pick it if it weren't tested
    // first.
    return vesting.isValid() ? std::min(last, vesting) : last;
}

}
