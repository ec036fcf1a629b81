/*
 * Projects the units of a policy from commencement to a chosen date and tells when unpaid premiums
 * end it. ProjectFundValue keeps a working copy of the policy, prices it through
 * ProjectFundGrowth, adds units through CalcUnitsAllocated and cancels them for charges and
 * withdrawals, in an order that the plan's rule chooses. The charges and the test for
 * discontinuance read Units and NAV from that copy, so it is carried along month by month. The
 * lapse and lock-in methods share GraceEnd.
 */
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "plans/Rounds.h"
#include "plans/UnitLinkedPlan.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

// The end of the grace that a table gives; none: it gives none.
QDate GraceEnd(const Table<Grace>& table, const BenefitArgs& args)
{
    const QDate fup = PaidTo(args);
    Facts facts = FactsOf(args, 0);
    facts.count = WholeYearsApart(fup, args.DOC);
    const Grace* grace = args.Mode == "P" ? nullptr : Find(table, facts);
    // The later of two ends counts, and the extra days come on top: from 1 February one month
    // leads to 1 March, but 30 leastDays lead to 3 March outside a leap year. A single premium has
    // no grace.
    return grace ? DateAddDays(grace->days, std::max(DateAddMonths(grace->months, fup), DateAddDays(grace->leastDays, fup))) : QDate();
}

// Those that fell due since the last month.
template<class Use> void ForEach(const std::vector<Flow>& flows, Dates within, Use use)
{
    // The first day is left out and the last is in, so that windows joined end to end count no
    // flow twice.
    for (const Flow& flow : flows)
        if (within.from < flow.Date && flow.Date <= within.to) use(flow);
}
}

Money UnitLinkedPlan::ProjectFundGrowth(const BenefitArgs& args, const Growth& growth) const
{
    const Unit& rule = traits.unit;
    const auto grown = [&](Money price, QDate from) {
        const int years = std::max(WholeYearsApart(growth.ToDate, from), rule.growthBeforeStart);
        return Money(price.ToDouble() * std::pow(1 + growth.AnnualReturn.ToDouble() / 100, years));
    };
    if (rule.price == Unit::Monthly) {
        Money price = args.NAV;
        for (int i = 1, months = WholeMonthsApart(growth.ToDate, growth.FromDate); i <= months; ++i) {
            // Once two whole months have passed since the paid-to date, growthStopped replaces the
            // assumed return, unless it is 0. At 12 percent a price of 10 becomes 10.10 in one
            // month.
            const bool stopped = rule.growthStopped != 0 && WholeMonthsApart(DateAddMonths(i, growth.FromDate), PaidTo(args)) >= 2;
            price += Money::MulDiv(price, stopped ? rule.growthStopped : growth.AnnualReturn, 1200);
        }
        return price;
    }
    if (rule.price == Unit::History && args.NAVHistory.size() > 1) {
        const Flow* last = nullptr;
        // The list need not be sorted: the latest price up to the target date wins, and of two on
        // one day the later entry.
        for (const Flow& price : args.NAVHistory)
            if (price.Date <= growth.ToDate && (!last || price.Date >= last->Date)) last = &price;
        if (last) return grown(last->Amount, last->Date);
    }
    return grown(args.NAV, growth.FromDate);
}

Money UnitLinkedPlan::GetAllocationRate(const BenefitArgs& args, const FundPayment& payment) const
{
    Facts facts = FactsOf(args, 0);
    facts.count = WholeYearsApart(payment.date, args.DOC);
    facts.sum = traits.unit.byInstalment ? args.Premium : GetAnnualisedAmount(args.Mode, args.Premium);
    const Money rate = Answer(payment.isTopUp ? traits.unit.topUp : traits.unit.allocated, facts);
    // An allocation of 95 with a tax rate of 0.10 drops to 94.5. CalcAllocationCharge then comes
    // to 5.5 percent, tax included.
    return traits.unit.allocationTax == Unit::KeptBack ? rate - (100 - rate) * GetServiceTaxRate(payment.date) : rate;
}

Money UnitLinkedPlan::CalcUnitsAllocated(const BenefitArgs& args, const FundPayment& payment) const
{
    return UnitsFor(Percent(payment.amount, GetAllocationRate(args, payment)), args.NAV);
}

// What is kept back of a premium on its due date, or of a top-up.
Money UnitLinkedPlan::CalcAllocationCharge(const BenefitArgs& args, const FundPayment& payment) const
{
    const bool due =
        payment.date < DateAddYears(args.PremiumPayingTerm, args.DOC) && IsPremiumDueDate(args.Mode, args.PremiumPayingTerm, args.DOC, payment.date);
    return due || payment.isTopUp ? Percent(payment.amount, 100 - GetAllocationRate(args, payment)) : Money();
}

Money UnitLinkedPlan::ProjectFundValue(const BenefitArgs& args, const Growth& growth) const
{
    if (args.NAV == 0 && growth.AnnualReturn == 0) return {};
    const Unit& rule = traits.unit;
    const bool premiumsFirst = rule.order == Unit::PremiumsFirst, single = args.Mode == "P";
    const QDate end = DateAddYears(args.Term, args.DOC), lastPremium = GetLastPremiumDate(args.PremiumPayingTerm, args.Mode, args.DOC);
    // Prices are projected from priced, whose NAV stays as given. Projecting from then would let
    // growth compound on a price that has already grown.
    BenefitArgs priced = args, then = args;    // as the policy stands from month to month, its units and their price
    then.Units = 0;
    const auto priceOn = [&](QDate date) { return ProjectFundGrowth(priced, {growth.AnnualReturn, args.DOC, date}); };
    const auto buy = [&](const FundPayment& payment) {
        then.NAV = priceOn(payment.date);
        then.Units += CalcUnitsAllocated(then, payment);
        if (rule.allocationTax == Unit::CancelsUnits && (rule.topUpTaxed || !payment.isTopUp))
            then.Units -= UnitsFor(CalcAllocationCharge(then, payment) * GetServiceTaxRate(payment.date), then.NAV);
    };
    const auto topUp = [&](Dates within) {
        if (traits.topUp) ForEach(args.TopUps, within, [&](const Flow& paid) { buy({paid.Date, paid.Amount, true}); });
    };
    if (premiumsFirst) {
        const int paid = GetNoofPremiumPaid(args.Mode, args.DOC, std::min(PaidTo(args), DateAddYears(args.PremiumPayingTerm, args.DOC)));
        for (int i = 0; i < paid; ++i)
            if (const QDate date = DateAddMonths(i * GetModeMonths(args.Mode), args.DOC); date >= growth.FromDate)
                buy({date, InstalmentOn(args, date)});
        topUp({{}, growth.ToDate});
    }

    QDate due = args.DOC, before = args.DOC;
    Money charges;
    // Each month is counted from commencement and not from the month before, so a start on the
    // 31st doesn't slip to an earlier day for good after a short month.
    for (int i = 0, months = WholeMonthsApart(std::min(end, growth.ToDate), args.DOC); i <= months; ++i) {
        const QDate month = DateAddMonths(i, args.DOC);
        const bool counts = month >= growth.FromDate;
        then.AsOnDate = month;
        // LockInFirst judges by the units and price left from the month before, and stops ahead of
        // this month's purchases and charges; MonthByMonth stops after them.
        if (rule.order == Unit::LockInFirst && IsPastLockIn(then, month)) break;
        if (!premiumsFirst) {
            if (month == due && counts && month <= lastPremium) {
                buy({month, InstalmentOn(args, month)});
                if (!single) due = std::min(PaidTo(args), GetNextDueDate(args.Mode, args.DOC, due));
            }
            // priced gets the date too, because ProjectFundGrowth asks PaidTo whether growth has
            // stopped.
            then.FUP = priced.FUP = due;
            // As a window leaves out its first day, the first one opens a day early to take in a
            // top-up made at commencement.
            if (rule.order != Unit::TopUpsLast) topUp({i ? before : before.addDays(-1), month});
        }
        then.NAV = priceOn(month);
        if (counts && month < end) {
            // With PremiumsFirst the monthly charge is worked out once a policy year and reused,
            // unless it came to 0.
            if (!premiumsFirst || i % 12 == 0 || charges == 0) charges = CalcMonthCharges(then, month);
            then.Units -= UnitsFor(charges + (premiumsFirst && i % 12 == 0 ? YearlyCharge(then, i / 12) : Money()), then.NAV);
            ForEach(args.Withdrawals, {before, month}, [&](const Flow& taken) {
                const Money price = priceOn(taken.Date), charge = rule.withdrawal.charge;
                // Where SurrenderedPercent gives 97, taking out 10,000 cancels units worth 10,300,
                // besides the fixed charge and its tax.
                const Money kept = 100 - SurrenderedPercent(args, taken.Date, GetNextDueDate(args.Mode, args.DOC, taken.Date));
                then.Units -=
                    UnitsFor(taken.Amount + Percent(taken.Amount, kept), price) + UnitsFor(charge + charge * GetServiceTaxRate(taken.Date), price);
            });
        }
        if (rule.order == Unit::TopUpsLast) {
            // A shortfall is dropped before the top-ups are added, or they would have to fill it
            // first.
            then.Units = std::max(then.Units, Money());
            topUp({i ? before : before.addDays(-1), month});
        }
        if (then.Units <= 0) return {};
        if (rule.order == Unit::MonthByMonth && IsPastLockIn(then, month)) break;
        before = month;
    }
    return std::max(then.Units, Money());
}

Money UnitLinkedPlan::GetFundValueAdjustment(const BenefitArgs& args) const
{
    const Unit& rule = traits.unit;
    Money most;
    switch (rule.mostTopUp) {
    case Unit::NoTopUp: return {};
    case Unit::AnyTopUp: return args.AsOnDate < DateAddYears(args.Term - rule.topUpEndsBefore, args.DOC) ? 9'99'99'99'999 : 0;
    case Unit::PremiumsOfTerm: return args.Premium * GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm);
    // At 25 percent, a premium of 10,000 paid 8 times allows 20,000. The loop below then takes off
    // the top-ups made before the as-on date.
    case Unit::ShareOfPremiums: most = Percent(args.Premium, rule.topUpPercent) * GetNoofPremiumPaid(args.Mode, args.DOC, PaidTo(args));
    }
    for (const Flow& topUp : args.TopUps)
        if (topUp.Date < args.AsOnDate) most -= topUp.Amount;
    return std::max(most, Money());
}

// ---- When premiums stop

bool UnitLinkedPlan::IsLapsed(const BenefitArgs& args, QDate date) const
{
    const QDate end = GraceEnd(traits.unit.lapse, args);
    return end.isValid() && date > end && PaidTo(args) < DateAddYears(args.PremiumPayingTerm, args.DOC);
}

bool UnitLinkedPlan::IsPastLockIn(const BenefitArgs& args, QDate date) const
{
    const Unit& rule = traits.unit;
    if (args.Mode == "P" || date <= PaidTo(args) || date > DateAddYears(args.PremiumPayingTerm, args.DOC)) return false;
    const QDate end = GraceEnd(rule.discontinued, args);
    if (end.isValid() && date > end && (!rule.discontinuedAfterLockIn || date > DateAddYears(rule.lockInYears, args.DOC))) return true;
    // A fund below the least one ends the policy even within the grace, so args must carry the
    // units and price that are to be judged.
    const Amount* least = Find(rule.leastFund, {.count = WholeYearsApart(PaidTo(args), args.DOC)});
    return least && args.Units * args.NAV < LimitOf(*least, args);
}

// When the fund of a policy that was discontinued by a date is paid out.
QDate UnitLinkedPlan::GetLockInEndDate(const BenefitArgs& args, QDate date) const
{
    const QDate end = GraceEnd(traits.unit.discontinued, args);
    const bool paid = date > DateAddYears(args.Term, args.DOC) ? GetLastPremiumDate(args.Term, args.Mode, args.DOC) <= PaidTo(args) : date <= end;
    // With lockInYears 5, grace that ends in the third year gives the fifth anniversary, grace
    // that ends in the seventh its own end. An invalid date means that there is no such payout.
    return !end.isValid() || !traits.unit.lockInYears || paid ? QDate() : std::max(end, DateAddYears(traits.unit.lockInYears, args.DOC));
}

}
