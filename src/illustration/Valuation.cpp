#include "core/Amounts.h"
#include "illustration/Steps.h"
#include "plans/PaidYears.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "worth/PolicyOverTime.h"
#include <cmath>

namespace illustration {
namespace {

// Sets the terms on which the policy stands on a day.
void TakeTerms(const LineRow& line, QDate day, plans::BenefitArgs& args)
{
    line.Terms.Put(args, day, line.Status);
    if (line.plan->traits.unitLinked && !args.Term) args.Term = FundYears(line);
}

}

QDate PremiumsEnd(const LineRow& line)
{
    const QDate end = line.DOC.addYears(line.ShownPPT);
    return line.StoppedOn.isValid() ? std::min(line.StoppedOn, end) : end;
}

plans::BenefitArgs OnAnniversary(const LineRow& line, int year)
{
    plans::BenefitArgs args = line;
    args.AsOnDate = line.DOC.addYears(year);
    for (auto* flows : {&args.TopUps, &args.Withdrawals}) std::erase_if(*flows, [&](const plans::Flow& flow) { return flow.Date > args.AsOnDate; });
    TakeTerms(line, args.AsOnDate, args);
    // Whoever pays by the month has paid as much by the year's end as he who pays at its beginning. A fund has only what it was paid by the day.
    const QDate paid = line.plan->traits.unitLinked ? args.AsOnDate : line.DOC.addYears(year + 1).addDays(-1);
    if (!args.Former.RestAtOnce) args.FUP = std::min(plans::NextDue(args, paid), PremiumsEnd(line));
    return args;
}

void StandAsToday(const LineRow& line, plans::BenefitArgs& onAnniversary)
{
    QDate& date = onAnniversary.AsOnDate;
    if (date > Today() || Today() >= date.addYears(1)) return;
    TakeTerms(line, Today(), onAnniversary);
    if (line.StoppedOn.isValid() || (line.plan->traits.unitLinked && line.IsPrevious)) date = Today();
}

int FundYears(const LineRow& line) { return line.Term || line.plan->IsAnnuity() ? line.Term : 100 - line.EntryAge; }

QDate SurrenderDay(const LineRow& line, QDate periodEnd) { return std::min(periodEnd, line.DOC.addYears(FundYears(line)).addDays(-1)); }

bool IsSurrendered(const LineRow& line)
{
    const bool goesOn = !line.Term || line.plan->traits.surrenderToAge;
    return line.SurrenderAtAge > 0 && (line.SurrenderAtAge < line.MaturityAge || goesOn);
}

bool PaysAnnuity(const LineRow& line)
{
    if (!line.plan->IsAnnuity()) return false;
    if (line.plan->traits.switches.FVestingByAge)
        return !line.CashOption || !line.plan->Row().CashOption || StopsEarly(line);    // A fund that is held buys an annuity later.
    return !plans::VestsInCash(*line.plan, OnAnniversary(line, line.Term));
}

bool StopsEarly(const LineRow& line) { return line.StoppedOn.isValid() || plans::PaidYears(*line.plan, line) < line.PremiumPayingTerm; }

plans::BenefitArgs AtMaturity(const LineRow& line)
{
    plans::BenefitArgs args = OnAnniversary(line, line.ShownTerm);
    ValueFund(line, args, args.AsOnDate);
    return args;
}

void ValueFund(const LineRow& line, plans::BenefitArgs& args, QDate date, bool premiumIsPaid)
{
    if (!line.plan->traits.unitLinked) return;
    const QDate end = line.DOC.addYears(FundYears(line));
    const bool isPast = date.addYears(1) <= Today();
    // Its record tells what the fund of a policy is worth. The units on record are those of today, so before the last premium there were fewer.
    if (line.Stored && (!isPast || line.Units == 0 || date >= PremiumsEnd(line))) {
        const auto on = [&](QDate day) {
            plans::BenefitArgs then = args;
            std::tie(then.Units, then.TopUps) = std::tie(line.Units, line.TopUps);    // with what was topped up since the anniversary
            // The running year shows what it is worth today.
            then.AsOnDate = std::min(isPast ? day : std::max(day, Today()), end);
            return line.Stored->WithFund(then).args;
        };
        if (!isPast && date <= Today() && date < end) args.FUP = line.Stored->today.args.FUP;
        const plans::BenefitArgs fund = on(date);
        args.NAV = fund.NAV;
        args.Units = premiumIsPaid ? fund.Units : on(date.addDays(-6)).Units;    // As in the fund's statement.
        return;
    }
    plans::BenefitArgs then = args;
    then.AsOnDate = std::min(date, end);
    plans::Growth growth{line.AnnualReturn, line.DOC, LastPricedDay(*line.plan, then)};
    growth.StoppedOn = IsSurrendered(line) ? PremiumsEnd(line) : line.StoppedOn;    // None is paid on the day of the surrender.
    args.NAV = line.NAV;
    plans::Growth bought = growth;
    if (!premiumIsPaid)
        bought.ToDate = std::max(growth.FromDate, std::min(growth.ToDate, then.AsOnDate.addDays(-6)));    // As in the fund's statement.
    args.Units = line.plan->ProjectUnits(args, bought);
    args.NAV = line.plan->ProjectPrice(args, growth);
}

Money Compounded(Money amount, Money rate, QDate from, QDate to)
{
    return RoundAmount(amount.ToDouble() * std::pow(1 + rate.ToDouble() / 100, std::max(0, WholeYears(from, to))));
}

int FirstNewRow(const Illustration& result)
{
    std::optional<int> first;
    for (const LineRow& line : result.Lines)
        if (!line.IsPrevious) first = std::min(first.value_or(line.FirstRow), line.FirstRow);
    return first.value_or(0);
}

int AgeOnRow(const Illustration& result, QDate date)
{
    return GetAgeOnDate(result.IsGroup || result.Lines.front().plan->Row().NearBirthday, result.HolderBirthDate, date);
}

}
