#include "plans/units/StoredFund.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/PolicyStatus.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace plans {

namespace {
const QString topUpWithoutUnits = "x.DepositType = 'T' and x.Unit = 0 and x.BounceDate is null";

void ReadTopUps(int policy, QDate day, MissingUnits& missing)
{
    RecordSet paid(Db(), "select t.Date, x.OtherAmount, (select max(u.Date) from PolicyProposalUnit as u where u.PolicyPropInternalNo = :policy "
                         "and u.Purchase > 0 and coalesce(u.PremiumDepositInternalNo, 0) = 0 and u.Date <= :day) as WithoutUnitsFrom "
                         "from PremiumDeposit as x "
                         "join InsuranceTransaction as t on t.TransactionInternalNo = x.PremiumDepositInternalNo "
                         "where x.PolicyPropInternalNo = :policy and " +
                             topUpWithoutUnits + " order by t.Date");
    paid.Open({{"policy", policy}, {"day", day.isValid() ? day : Today()}});
    for (const Row& topUp : paid.Rows()) missing.topUps.push_back({topUp.Date("Date"), topUp.Amount("OtherAmount")});
    missing.enteredOn = paid.At(0).Date("WithoutUnitsFrom");
}
}

QString MissingUnits::Columns(const QString& day)
{
    const auto upTo = [&](const QString& date) { return day.isEmpty() ? QString() : " and " + date + " <= " + day; };
    const auto ifSome = [](const QString& question, const QString& name) { return "case when p.Unit > 0 then (" + question + ") end as " + name; };
    const QString knownFrom = R"(
        select case when count(*) = count(nullif(u.PremiumDepositInternalNo, 0)) then min(case when d.DueDate < u.Date then d.DueDate else u.Date end) end
        from PolicyProposalUnit as u left join PremiumDue as d
            on d.PolicyPropInternalNo = u.PolicyPropInternalNo and d.PremiumDepositInternalNo = u.PremiumDepositInternalNo
        where u.PolicyPropInternalNo = p.PolicyPropInternalNo and u.Purchase > 0)" +
                              upTo("u.Date");
    // Units that the agent has entered himself are all that there were on their day.
    const QString paidLater = R"( from PremiumDue as d join PremiumDeposit as x
            on x.PremiumDepositInternalNo = d.PremiumDepositInternalNo and x.PremiumDepositDetailInternalNo = d.PremiumDepositDetailInternalNo
        where d.PolicyPropInternalNo = p.PolicyPropInternalNo and x.Unit = 0 and )" +
                              PaymentDay("d") + R"( >
            (select coalesce(max(case when coalesce(u.PremiumDepositInternalNo, 0) = 0 then u.Date end), min(u.Date))
                from PolicyProposalUnit as u where u.PolicyPropInternalNo = p.PolicyPropInternalNo and u.Purchase > 0)" +
                              upTo("u.Date") + ')' + upTo(PaymentDay("d"));
    const QString fund =
        "select u.FundInternalNo from PolicyProposalUnit as u where u.PolicyPropInternalNo = p.PolicyPropInternalNo and u.Purchase > 0 "
        "and u.FundInternalNo is not null" +
        upTo("u.Date") + " order by u.Date desc, u.PolicyProposalUnitInternalNo desc limit 1";
    return QStringList{ifSome(fund, "FundOfUnits"),
                       ifSome(knownFrom, "UnitsKnownFrom"),
                       ifSome("select sum(d.AdjustAmount)" + paidLater, "PaidWithoutUnits"),
                       ifSome("select min(d.DueDate)" + paidLater, "WithoutUnitsFrom"),
                       ifSome("select max(d.DueDate)" + paidLater, "WithoutUnitsTo"),
                       "(select max(x.PolicyPropInternalNo) from PremiumDeposit as x where x.PolicyPropInternalNo = p.PolicyPropInternalNo and " +
                           topUpWithoutUnits + ") as ToppedUp"}
        .join(", ");
}

MissingUnits MissingUnits::Of(Row policy, QDate day)
{
    MissingUnits missing{.knownFrom = policy.Date("UnitsKnownFrom"),
                         .premiums = policy.Amount("PaidWithoutUnits"),
                         .firstDue = policy.Date("WithoutUnitsFrom"),
                         .lastDue = policy.Date("WithoutUnitsTo"),
                         .fund = policy.Int("FundOfUnits")};
    if (const int key = policy.Int("ToppedUp")) ReadTopUps(key, day, missing);
    return missing;
}

MissingUnits MissingUnits::Of(int policy)
{
    RecordSet stored(Db(), "select " + Columns() + " from PolicyProposal as p where p.PolicyPropInternalNo = :policy");
    stored.Open({{"policy", policy}});
    return Of(stored.Current());
}

std::optional<MissingUnits> GoBackTo(QDate day, BenefitArgs& args, int fundOfUnits, bool hasPaidSince)
{
    RecordSet then(Db(), "select u.*, " + MissingUnits::Columns(":day") + R"( from PolicyProposal as p cross join (
            select sum(case when Date <= :day then Purchase - coalesce(Sale, 0) else 0 end) as Unit,
                count(case when Date > :day and Sale > 0 then 1 end) as SalesSince
            from PolicyProposalUnit where PolicyPropInternalNo = :policy) as u
        where p.PolicyPropInternalNo = :policy)");
    then.Open({{"policy", args.StoredKey}, {"day", day}});
    const Row found = then.At(0);
    const bool hasSoldSince = found.Int("SalesSince") > 0 && found.Amount("Unit") > 0;
    if (found.Value("Unit").isNull() || !(hasPaidSince || hasSoldSince)) return {};
    args.Units = found.Amount("Unit");
    const MissingUnits missing = MissingUnits::Of(found, day);
    // It may have been switched since. The units tell the fund of that day if they tell today's.
    if (missing.fund && fundOfUnits == args.FundInternalNo) args.FundInternalNo = missing.fund;
    return missing;
}

namespace {
// The policy with the price that its fund had on a day.
BenefitArgs PricedOn(const TDMPlan& plan, QDate day, const BenefitArgs& args, Money yearly)
{
    BenefitArgs then = args;
    then.AsOnDate = day;
    then.NAV = FundPrice(plan, then, yearly);
    then.AsOnDate = args.AsOnDate;
    return then;
}

// The latest day up to this one of which the fund's price is on record; none if there is no such price.
QDate PricedLast(const TDMPlan& plan, int fund, QDate day)
{
    const auto prices = Rows<tariff::InsurancePlanNAV>(plan.traits.planNo, fund);
    if (prices.empty() || prices.front().Date <= day) return prices.empty() ? QDate() : prices.front().Date;
    return Db().Date("select max(Date) from InsurancePlanNAV where PlanInternalNo = :plan and FundInternalNo = :fund and Date <= :day",
                     {{"plan", plan.traits.planNo}, {"fund", fund}, {"day", day}});
}

// All are bought at the price of the middle of their time. But each premium pays the charges of its own policy year: the first ones bring far less.
Money UnitsOfPremiums(const TDMPlan& plan, const BenefitArgs& args, Money yearly, const MissingUnits& missing)
{
    std::vector<QDate> dues;
    const int months = std::max(1, GetModeMonths(args.Mode));
    for (QDate due = missing.firstDue; due <= missing.lastDue; due = missing.firstDue.addMonths(months * int(dues.size()))) dues.push_back(due);
    const QDate middle = missing.firstDue.addDays(missing.firstDue.daysTo(missing.lastDue) / 2);
    const BenefitArgs then = PricedOn(plan, std::min(middle, args.AsOnDate), args, yearly);
    Money units;
    for (const QDate due : dues) units += plan.CalcUnitsAllocated(then, {OnFullDay(args.DOC, due), missing.premiums / int(dues.size())});
    return units;
}

// For an account that is worked out from its beginning. It goes by months, so what was paid in the last one counts from its first day. Some take
// nothing up on the day of commencement, and one top-up a day.
std::vector<Flow> TopUpsByMonth(const TDMPlan& plan, const BenefitArgs& args, const std::vector<Flow>& paid)
{
    std::vector<Flow> topUps;
    const QDate first = args.DOC.addDays(plan.traits.unit.order == Unit::MonthByMonth ? 0 : 1);
    for (const Flow& topUp : paid) {
        if (topUp.Date > args.AsOnDate) break;
        const QDate day = std::max(first, args.DOC.addMonths(WholeMonths(args.DOC, topUp.Date)));
        if (topUps.empty() || topUps.back().Date != day) topUps.push_back({day, {}});
        topUps.back().Amount += topUp.Amount;
    }
    return topUps;
}
}

FundNotes CompleteFund(const TDMPlan& plan, BenefitArgs& args, Money ownReturn, const MissingUnits& missing, Money firstPrice)
{
    if (!plan.traits.unitLinked) return {};
    if (const QDate last = LastPricedDay(plan, args); last < args.AsOnDate) {
        const QDate day = std::exchange(args.AsOnDate, last);
        const FundNotes notes = CompleteFund(plan, args, ownReturn, missing, firstPrice);
        args.AsOnDate = day;
        return notes;
    }
    const RateWatch charges;
    if (!args.FundInternalNo) args.FundInternalNo = missing.fund ? missing.fund : plan.GetDefaultFund();
    // Without units the account is worked out from its beginning, by the return on which it will go on.
    const Money yearly = ExpectedReturn(plan, args, ownReturn, args.Units == 0 ? firstPrice : Money());
    args.NAV = FundPrice(plan, args, yearly);
    const QDate knownFrom = missing.knownFrom;
    const bool isKnown = args.Units > 0 && args.NAV > 0 && (!knownFrom.isValid() || knownFrom <= args.AsOnDate);
    if (isKnown && missing.premiums > 0) args.Units += UnitsOfPremiums(plan, args, yearly, missing);
    Money ofTopUps;
    for (const Flow& topUp : missing.topUps)
        if (isKnown && plan.traits.topUp && missing.enteredOn < topUp.Date && topUp.Date <= args.AsOnDate)
            ofTopUps += plan.CalcUnitsAllocated(PricedOn(plan, topUp.Date, args, yearly), {topUp.Date, topUp.Amount, true});
    args.Units += ofTopUps;
    // Nobody knows what has become of an old price since.
    const QDate day = std::min(args.AsOnDate, Today()), priced = PricedLast(plan, args.FundInternalNo, day);
    const bool isPriced = priced.isValid() && priced.addMonths(3) >= day;
    const bool isEstimated = !isPriced || !isKnown || knownFrom > args.DOC || missing.premiums > 0 || ofTopUps > 0;
    BenefitArgs begun = args;
    begun.Units = 0;
    begun.NAV = plan.GetNAV(args.FundInternalNo);
    if (!isKnown) {
        if (!missing.topUps.empty()) args.TopUps = TopUpsByMonth(plan, args, missing.topUps);
        GrowFund(plan, begun, yearly, args);
    } else if (knownFrom > args.DOC) {
        BenefitArgs before = begun;
        before.FUP = knownFrom;
        before.AsOnDate = knownFrom.addDays(-1);
        GrowFund(plan, begun, yearly, before);
        const Money price = plan.PriceOn(begun, {yearly, args.DOC, args.AsOnDate, {}, {}, true});
        args.Units += Money::MulDiv(before.Units, price, args.NAV);    // Worth as much at the fund's own price.
    }
    return {isKnown, charges.lacks, isEstimated};
}

void GrowFund(const TDMPlan& plan, const BenefitArgs& today, Money annualReturn, BenefitArgs& then)
{
    if (!plan.traits.unitLinked || today.NAV <= 0) return;
    if (const QDate last = LastPricedDay(plan, then); last < then.AsOnDate) {
        const QDate day = std::exchange(then.AsOnDate, last);
        GrowFund(plan, today, annualReturn, then);
        then.AsOnDate = day;
        return;
    }
    const QDate from = today.Units == 0 ? today.DOC : today.AsOnDate;
    if (then.AsOnDate <= from) return;
    Growth growth{std::max(annualReturn, Money()), from, then.AsOnDate, today.FUP};    // A fund that has lost value won't go on losing.
    // On its anniversaries an account from the beginning holds what a projection promises, and in between it grows month by month.
    growth.IsSteady = today.Units == 0;
    if (today.Units == 0 && today.Mode == "P") growth.FirstUnpaid = then.AsOnDate.addDays(1);
    const bool looksAhead = today.AsOnDate < then.AsOnDate;    // Else the fund holds only what has been paid.
    if (then.Mode != "P" && (!looksAhead || GetGraceEnd(then.Mode, then.FUP) < then.AsOnDate)) growth.StoppedOn = then.FUP;
    then.Instalments = today.Units == 0 ? today.Instalments : std::vector<Flow>();    // They are among its units.
    then.Units = today.Units;
    then.NAV = today.NAV;
    // A premium that is overdue today, but still in its grace, counts as paid when it fell due.
    const QDate unpaid = UnpaidFrom(today), paidTo = std::min({from, then.FUP, today.DOC.addYears(today.PremiumPayingTerm)});
    if (today.Units > 0 && unpaid < paidTo) {
        const Money owed = today.Premium * GetNoofPremiumPaid(today.Mode, unpaid, paidTo);
        then.Units += UnitsOfPremiums(plan, today, annualReturn, {.premiums = owed, .firstDue = unpaid, .lastDue = paidTo.addDays(-1)});
    }
    const Money units = plan.ProjectUnits(then, growth);
    then.NAV = plan.PriceOn(then, growth);
    then.Units = units;
}

}
