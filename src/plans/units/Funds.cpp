/*
 * Brings the units and the price of a stored policy to its as-on date. CompleteFund fills in the
 * fund and its price, then decides whether the recorded units can be used. If not, GrowFund works
 * out the account from DOC; if they start later than DOC, it works out just the time before them.
 * Both pass policies by reference, and zero units in the starting policy tell GrowFund to begin at
 * DOC.
 */
#include "core/LookUps.h"
#include "core/Yields.h"
#include "plans/Plan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace plans {
namespace {

tariff::PlanNAVReturn FundOf(int plan, int fund)
{
    const auto rows = Rows<tariff::PlanNAVReturn>(plan, fund);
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
    return found == funds.end() ? 0 : found->FundInternalNo;
}

Money TDMPlan::GetNAV(int fund) const { return FundOf(traits.planNo, fund).NAV; }

Money TDMPlan::GetAnnualReturn(int fund) const { return FundOf(traits.planNo, fund).AnnualReturn; }

QString FirstPrice()
{
    return "(select NAV from InsurancePlanNAV as price where price.PlanInternalNo = p.PlanInternalNo and price.FundInternalNo = p.FundInternalNo "
           "and price.Date = t.Date)";
}

QString UnitsKnownFrom()
{
    // Null if some purchase has no premium deposit, or if there are no purchases. Else it is the
    // earliest day, where a purchase counts from its premium's due date if that came first: units
    // of 5 March for a premium due on 1 March count from 1 March.
    return R"((select case when count(*) = count(nullif(u.PremiumDepositInternalNo, 0)) then min(case when d.DueDate < u.Date then d.DueDate else u.Date end) end
        from PolicyProposalUnit as u left join PremiumDue as d
            on d.PolicyPropInternalNo = u.PolicyPropInternalNo and d.PremiumDepositInternalNo = u.PremiumDepositInternalNo
        where u.PolicyPropInternalNo = p.PolicyPropInternalNo and u.Purchase > 0))";
}

Money GetCurrentNAV(const TDMPlan& plan, const BenefitArgs& args, Money ownReturn)
{
    const auto prices = Rows<tariff::InsurancePlanNAV>(plan.traits.planNo, args.FundInternalNo);
    if (prices.empty()) return {};
    const auto& latest = prices.front();
    // This price may be later than the as-on date. CompleteFund replaces it for a past day if that
    // day's own price is found.
    if (latest.Date >= args.AsOnDate) return latest.NAV;
    BenefitArgs priced = args;
    priced.NAV = latest.NAV;
    return plan.ProjectFundGrowth(priced, {ownReturn > 0 ? ownReturn : plan.GetAnnualReturn(args.FundInternalNo), latest.Date, args.AsOnDate});
}

Money ReturnEarned(QDate from, Money price, QDate to, Money latest)
{
    // Within a year the plain gain counts, without scaling it up: from 100 to 108 it is 8 %, and a
    // loss is 0. The first price divides, so it must not be 0; ExpectedReturn tests that.
    if (from.daysTo(to) < 365) return std::max(Money(), Money::MulDiv(latest - price, 100, price));
    return InternalRateOfReturn(std::vector<DatedFlow>{{from, -price}, {to, latest}}).value_or(0);
}

Money ExpectedReturn(const TDMPlan& plan, const BenefitArgs& args, Money ownReturn, Money firstPrice)
{
    if (ownReturn > 0) return ownReturn;
    const auto prices = Rows<tariff::InsurancePlanNAV>(plan.traits.planNo, args.FundInternalNo);
    return firstPrice > 0 && !prices.empty() ? ReturnEarned(args.DOC, firstPrice, prices.front().Date, prices.front().NAV)
                                             : plan.GetAnnualReturn(args.FundInternalNo);
}

bool CompleteFund(const TDMPlan& plan, BenefitArgs& args, Money ownReturn, QDate knownFrom)
{
    if (!plan.traits.unitLinked) return true;
    // The fund has to be settled first, since prices are looked up by it.
    if (!args.FundInternalNo) args.FundInternalNo = plan.GetDefaultFund();
    args.NAV = GetCurrentNAV(plan, args, ownReturn);
    const bool isKnown = args.Units > 0 && args.NAV > 0 && (!knownFrom.isValid() || knownFrom <= args.AsOnDate);
    if (isKnown && args.AsOnDate < Today())
        if (const Money price = GetFundNAVOnDate(args.PlanInternalNo, args.FundInternalNo, args.AsOnDate); price > 0) args.NAV = price;
    // An invalid knownFrom sorts before DOC, so units without such a day are taken as complete.
    if (isKnown && knownFrom <= args.DOC) return true;
    const Money yearly = ownReturn > 0 ? ownReturn : plan.GetAnnualReturn(args.FundInternalNo);
    BenefitArgs begun = args;
    begun.Units = 0;
    begun.NAV = plan.GetNAV(args.FundInternalNo);
    // False tells the caller that the units are worked out and not recorded.
    if (!isKnown) {
        GrowFund(plan, begun, yearly, args);
        return false;
    }
    BenefitArgs before = begun;
    before.FUP = knownFrom;
    // The account before the records ends a day earlier, so that the premium with which they begin
    // isn't counted twice. It starts with 0 units: if GrowFund returns early, nothing is added.
    before.AsOnDate = knownFrom.addDays(-1);
    GrowFund(plan, begun, yearly, before);
    // The earlier units are converted by their worth: 100 units at a projected price of 20 are
    // 2,000, which makes 80 units at a recorded price of 25.
    const Money price = plan.ProjectFundGrowth(begun, {yearly, args.DOC, args.AsOnDate});
    args.Units += Money::MulDiv(before.Units, price, args.NAV);    // Worth as much at the fund's own price.
    return true;
}

void GrowFund(const TDMPlan& plan, const BenefitArgs& today, Money annualReturn, BenefitArgs& then)
{
    if (!plan.traits.unitLinked || today.NAV <= 0 || annualReturn <= 0) return;
    // A premium that is still in its grace counts as paid.
    const bool paysOn = today.FUP < std::min(then.FUP, DateAddYears(today.PremiumPayingTerm, today.DOC));
    // While premiums go on, growth starts at the unpaid one if that is already due: with FUP on 1
    // May and today 20 May, it starts on 1 May.
    const QDate from = today.Units == 0 ? today.DOC : paysOn ? std::min(today.FUP, today.AsOnDate) : today.AsOnDate;
    if (then.AsOnDate <= from) return;
    const Growth growth{annualReturn, from, then.AsOnDate, today.Units == 0 ? QDate() : today.FUP};
    then.Units = today.Units;
    then.NAV = today.NAV;
    // The units wait in a local variable because the price projection below reads the same policy,
    // which must still hold today's units.
    const Money units = plan.ProjectFundValue(then, growth);
    then.NAV = plan.ProjectFundGrowth(then, growth);
    then.Units = units;
}

}
