#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "core/ServiceTax.h"
#include "plans/Rounds.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Dates.h"
#include <cmath>
#include <utility>

namespace plans {

QDate GraceEnd(const Table<Grace>& table, const BenefitArgs& args)
{
    const QDate fup = UnpaidFrom(args);    // the posted due, by which queries find the same day
    Facts facts = FactsOf(args, 0);
    facts.yearsPaid = WholeYears(args.DOC, PaidTo(args));
    const Grace* grace = args.Mode == "P" ? nullptr : Find(table, facts);
    if (!grace) return {};
    return std::max(fup.addMonths(grace->months), fup.addDays(grace->leastDays)).addDays(grace->days);
}

namespace {
// Goes through a list in its own order. What isn't later than the last one taken is left out, so there is one a day at most.
template<class Use> void TakeUpTo(QDate date, const std::vector<Flow>& flows, QDate& last, Use use)
{
    for (const Flow& flow : flows)
        if (last < flow.Date && flow.Date <= date) {
            last = flow.Date;
            use(flow);
        }
}
}

// ---- What buys units, and at which price

Money UnitLinkedPlan::ProjectPrice(const BenefitArgs& args, const Growth& growth) const
{
    const Unit& rule = traits.unit;
    const auto grown = [&](Money price, double years) { return Money(price.ToDouble() * std::pow(1 + growth.AnnualReturn.ToDouble() / 100, years)); };
    const auto yearsFrom = [&](QDate day) { return std::max(WholeYears(day, growth.ToDate), rule.growthBeforeStart); };
    if (rule.price == Unit::Monthly) {
        Money price = args.NAV;
        for (int i = 1, months = WholeMonths(growth.FromDate, growth.ToDate); i <= months; ++i) {
            const bool stopped = WholeMonths(PaidTo(args), growth.FromDate.addMonths(i)) >= 2;
            price = Money::MulDiv(price, 1200 + (stopped ? rule.growthStopped : growth.AnnualReturn), 1200);
        }
        return price;
    }
    if (rule.price == Unit::History && args.NAVHistory.size() > 1) {
        const Flow* last = nullptr;
        for (const Flow& price : args.NAVHistory)
            if (price.Date <= growth.ToDate && (!last || price.Date >= last->Date)) last = &price;
        if (last) return grown(last->Amount, yearsFrom(last->Date));
    }
    // Years count on the policy's anniversaries. A fund that goes on from within one earns the rest of it by the next anniversary.
    const QDate from = growth.FromDate, next = args.DOC.addYears(WholeYears(args.DOC, from) + 1);
    const bool isWithinYear = from > args.DOC && from != args.DOC.addYears(WholeYears(args.DOC, from));
    if (isWithinYear && next <= growth.ToDate) return grown(args.NAV, double(from.daysTo(next)) / 365 + WholeYears(next, growth.ToDate));
    return grown(args.NAV, yearsFrom(from));
}

Money UnitLinkedPlan::GetAllocationRate(const BenefitArgs& args, const FundPayment& payment) const
{
    Facts facts = FactsOf(args, 0);
    if (facts.mode == P && args.Former.Paid.size() > 1) facts.mode = Y;    // One for the rest is charged as those before it.
    facts.policyYear = CompletedYears(args.DOC, payment.date) + 1;
    facts.sum = traits.unit.byInstalment ? args.Premium : GetAnnualisedAmount(args.Mode, args.Premium);
    const Money rate = Answer(payment.isTopUp ? traits.unit.topUp : traits.unit.allocated, facts);
    return traits.unit.allocationTax == Unit::KeptBack ? rate - (100 - rate) * GetServiceTaxRate(payment.date) : rate;
}

Money UnitLinkedPlan::CalcUnitsAllocated(const BenefitArgs& args, const FundPayment& payment) const
{
    return UnitsFor(Percent(payment.amount, GetAllocationRate(args, payment)), args.NAV);
}

// What is kept back of a payment, by the band of its own amount.
Money UnitLinkedPlan::CalcAllocationCharge(const BenefitArgs& args, const FundPayment& payment) const
{
    const Unit& rule = traits.unit;
    const bool charged = payment.date < args.DOC.addYears(args.PremiumPayingTerm)
                             ? IsPremiumDueDate(args.Mode, args.PremiumPayingTerm, args.DOC, payment.date)
                             : payment.isTopUp && rule.order == Unit::MonthByMonth;
    if (!charged && !rule.listed.allocationOnAnyDay) return {};
    BenefitArgs paid = args;
    paid.Premium = payment.amount;
    return Percent(payment.amount, 100 - GetAllocationRate(paid, payment));
}

// Every due date is counted from commencement: step by step, those of a policy of the 31st would slip to the 28th and make one too many.
int UnitLinkedPlan::PremiumsPaid(const BenefitArgs& args, QDate before)
{
    if (args.Mode == "P") return 1;
    const int payable = GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm), months = GetModeMonths(args.Mode);
    int paid = 0;
    while (paid < payable && args.DOC.addMonths(paid * months) < before) ++paid;
    return paid;
}

Money UnitLinkedPlan::PremiumsToCome(const BenefitArgs& args)
{
    const int payable = GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm), months = GetModeMonths(args.Mode);
    int gone = PremiumsPaid(args, PaidTo(args));
    while (gone < payable && GetGraceEnd(args.Mode, args.DOC.addMonths(gone * months)) < args.AsOnDate) ++gone;
    return args.Premium * (payable - gone);
}

Money UnitLinkedPlan::GetMaxTopUps(const BenefitArgs& args) const
{
    const Unit& rule = traits.unit;
    Money share = Percent(args.Premium, rule.topUpPercent) * PremiumsPaid(args, PaidTo(args));
    switch (rule.mostTopUp) {
    case Unit::NoTopUp: return {};
    case Unit::AnyTopUp: return rule.topUpEndsBefore && args.AsOnDate >= args.DOC.addYears(args.Term - rule.topUpEndsBefore) ? 0 : 9'99'99'99'999;
    case Unit::PremiumsOfTerm: return args.Premium * GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm);
    case Unit::ShareOfPremiums: break;
    case Unit::RestOfShare:
        for (const Flow& topUp : args.TopUps)
            if (topUp.Date < args.AsOnDate) share -= topUp.Amount;
    }
    return std::max(share, Money());
}

// ---- The account

// The units of one policy, from its commencement on. That of a running policy goes on from a later day with args.Units.
class UnitLinkedPlan::Account {
public:
    Account(const UnitLinkedPlan& plan, const BenefitArgs& args, const Growth& growth)
        : plan(plan), rule(plan.traits.unit), args(args), growth(growth), start(std::max(growth.FromDate, args.DOC)), now(args)
    {
        const bool runs = start > args.DOC;
        if (!runs) now.Units = 0;
        if (rule.order == Unit::YearByYear) return;
        now.FUP = lastWithdrawal = lastTopUp = start;
        lastInstalment = start.addDays(-1);
        if (runs) now.FUP = args.Mode == "P" ? args.DOC : std::min(PaidTo(args), DueAfter(FirstToInvest().addDays(-1)));
    }

    Money Units()
    {
        if (rule.order == Unit::YearByYear) InvestAll();
        const QDate end = args.DOC.addYears(args.Term);
        for (int i = 0, months = WholeMonths(args.DOC, std::min(end, growth.ToDate)); i <= months; ++i) {
            const QDate day = args.DOC.addMonths(i);
            if (day < start) continue;
            now.AsOnDate = rule.longFebruary && args.DOC.day() > 28 ? day.addDays(std::max(30 - day.daysInMonth(), 0)) : day;
            if (rule.account == Unit::BeforeMonth && plan.IsPastLockIn(now, now.AsOnDate)) break;
            now.NAV = PriceOn(now.AsOnDate);
            if (rule.order != Unit::YearByYear) InvestDue(day);
            if (growth.FromDate <= now.AsOnDate && now.AsOnDate < end) {
                Charge(i);
                TakeUpTo(now.AsOnDate, args.Withdrawals, lastWithdrawal, [&](const Flow& taken) { Withdraw(taken); });
                if (rule.order == Unit::TopUpsLast) TakeUpTo(now.AsOnDate, args.TopUps, lastTopUp, [&](const Flow& paid) { TopUp(paid); });
            }
            if (now.Units <= 0) return {};
            if (rule.account == Unit::AfterMonth && plan.IsPastLockIn(now, now.AsOnDate)) break;
        }
        return now.Units;
    }

private:
    // By today's terms: the earlier premiums are among the units, or told one by one.
    QDate FirstToInvest() const { return start > args.DOC || !args.Instalments.empty() ? std::max(start, growth.FirstUnpaid) : start; }

    // Dues that a change of mode has moved still fall on a day on which the account works.
    QDate DueAfter(QDate date) const
    {
        const QDate due = NextDue(args, date);
        const int months = 12 * (due.year() - args.DOC.year()) + due.month() - args.DOC.month();
        return args.ShiftedDue.isValid() ? args.DOC.addMonths(months) : due;
    }
    bool IsAfterLastPremium(QDate day) const
    {
        return args.ShiftedDue.isValid() ? ::IsAfterLastPremium(args.PremiumPayingTerm, args.Mode, args.DOC, day)
                                         : day > GetLastPremiumDate(args.PremiumPayingTerm, args.Mode, args.DOC);
    }

    Money PriceOn(QDate date)    // grown from the first price, by the premiums paid so far
    {
        const Money current = std::exchange(now.NAV, args.NAV);
        const bool isLastYear = WholeYears(args.DOC, date) == WholeYears(args.DOC, growth.ToDate);
        const Money price = plan.PriceOn(now, {growth.AnnualReturn, start, date, {}, {}, growth.IsSteady && isLastYear});
        now.NAV = current;
        return price;
    }

    void Buy(const FundPayment& payment, Money price, bool taxed = true)
    {
        now.Units += UnitsFor(Percent(payment.amount, plan.GetAllocationRate(now, payment)), price);
        if (taxed && rule.allocationTax == Unit::CancelsUnits)
            now.Units -= UnitsFor(plan.CalcAllocationCharge(now, payment) * GetServiceTaxRate(payment.date), price);
    }

    void BuyFor(const Flow& instalment, Money price)    // one on terms that have changed since
    {
        const Money current = std::exchange(now.Premium, rule.byInstalment ? instalment.Amount : now.Premium);
        Buy({instalment.Date, instalment.Amount}, price);
        now.Premium = current;
    }

    void TopUp(const Flow& paid)
    {
        if (plan.traits.topUp) Buy({paid.Date, paid.Amount, true}, PriceOn(paid.Date), rule.order != Unit::TopUpsLast);
    }

    // All premiums that are paid, even those after the last day of the account.
    void InvestAll()
    {
        for (const Flow& paid : args.Instalments)
            if (paid.Date < UnpaidFrom(args)) BuyFor(paid, PriceOn(paid.Date));
        for (int i = 0, paid = PremiumsPaid(args, PaidTo(args)); i < paid; ++i)
            if (const QDate due = args.DOC.addMonths(i * GetModeMonths(args.Mode)); due >= FirstToInvest()) Buy({due, args.Premium}, PriceOn(due));
        for (const Flow& paid : args.TopUps)
            if (paid.Date <= growth.ToDate) TopUp(paid);
    }

    // The premium that falls due on the first unpaid date still counts, unless it stayed unpaid or the holder has planned to stop by then.
    void InvestDue(QDate day)
    {
        TakeUpTo(day, args.Instalments, lastInstalment, [&](const Flow& paid) {
            BuyFor(paid, now.NAV);
            const auto next = std::ranges::upper_bound(args.Instalments, paid.Date, {}, &Flow::Date);
            now.FUP = next != args.Instalments.end() ? next->Date : std::min(UnpaidFrom(args), DueAfter(FirstToInvest().addDays(-1)));
        });
        const bool stops = (growth.StoppedOn.isValid() && day >= growth.StoppedOn) ||
                           (args.StopPremiumPayment > 0 && day >= args.DOC.addYears(args.StopPremiumPayment));
        if (!stops && day == now.FUP && day >= FirstToInvest() && !IsAfterLastPremium(day)) {
            Buy({day, plan.InstalmentOn(args, day)}, now.NAV);
            if (args.Mode != "P") now.FUP = std::min(PaidTo(args), DueAfter(day));
        }
        if (rule.order == Unit::MonthByMonth)
            for (const Flow& paid : args.TopUps)
                if (paid.Date == day) TopUp(paid);
    }

    void Charge(int month)
    {
        const bool anniversary = month % 12 == 0;
        if (rule.order != Unit::YearByYear || anniversary || monthly == 0) monthly = plan.CalcMonthCharges(now, now.AsOnDate);
        now.Units -= UnitsFor(monthly + (anniversary ? plan.AnniversaryCharges(args, month / 12) : Money()), now.NAV);
    }

    void Withdraw(const Flow& taken)
    {
        if (taken.Amount <= 0) return;
        const Money price = PriceOn(taken.Date), fee = rule.withdrawal.charge;
        const Money lost = 100 - plan.SurrenderedPercent(args, taken.Date, GetNextDueDate(args.Mode, args.DOC, taken.Date));
        now.Units -= UnitsFor(Percent(taken.Amount, 100 + lost), price) + UnitsFor(WithTax(fee, taken.Date), price);
        now.Units = std::max(now.Units, Money());
    }

    const UnitLinkedPlan& plan;
    const Unit& rule;
    const BenefitArgs& args;
    const Growth& growth;
    const QDate start;
    BenefitArgs now;    // the policy in the month reached: its units, their price and the next premium as its FUP
    QDate lastWithdrawal, lastTopUp, lastInstalment;
    Money monthly;    // the charges of the last month
};

Money UnitLinkedPlan::ProjectUnits(const BenefitArgs& args, const Growth& growth) const
{
    return args.NAV == 0 && growth.AnnualReturn == 0 ? Money() : Account(*this, args, growth).Units();
}

// ---- When premiums stop

bool UnitLinkedPlan::HasLapsed(const Table<Grace>& grace, const BenefitArgs& args, QDate date)
{
    const QDate end = GraceEnd(grace, args);
    return end.isValid() && date > end && PaidTo(args) < args.DOC.addYears(args.PremiumPayingTerm);
}

bool UnitLinkedPlan::IsPastLockIn(const BenefitArgs& args, QDate date) const
{
    const Unit& rule = traits.unit;
    const bool inArrears = PaidTo(args) < std::min(date, args.DOC.addYears(args.PremiumPayingTerm));
    if (args.Mode == "P" || (!inArrears && !rule.endsAnyTime)) return false;
    const QDate end = GraceEnd(rule.discontinued, args);
    if (end.isValid() && date > std::max(end, args.DOC.addYears(rule.keptYears))) return true;
    const Amount* least = Find(rule.leastFund, {.yearsPaid = WholeYears(args.DOC, PaidTo(args))});
    return least && args.Units * args.NAV < LimitOf(*least, args);
}

// When the fund of a policy that was discontinued by a date is paid out.
QDate UnitLinkedPlan::GetLockInEndDate(const BenefitArgs& args, QDate date) const
{
    const QDate end = GraceEnd(traits.unit.discontinued, args);
    const bool paid = date > args.DOC.addYears(args.Term) ? GetLastPremiumDate(args.Term, args.Mode, args.DOC) <= PaidTo(args) : date <= end;
    return !end.isValid() || !traits.unit.lockInYears || paid ? QDate() : std::max(end, args.DOC.addYears(traits.unit.lockInYears));
}

}
