#include "core/Amounts.h"
#include "core/PolicyStatus.h"
#include "illustration/Steps.h"
#include "plans/PaidYears.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/units/FundPrice.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <cmath>

namespace illustration {
namespace {

// Sets the terms on which the policy stands on a day.
void TakeTerms(const LineRow& line, QDate day, plans::BenefitArgs& args)
{
    if (line.Terms.HaveChanged()) ledger::SetTerms(args, line.Terms.InForce(day, line.Status));
    if (line.NCO == line.SumAssured) args.NCO = args.SumAssured;    // The price of a pension follows its terms.
    if (line.plan->traits.unitLinked && !args.Term) args.Term = FundYears(line);
}

// A policy may be in force long after the grace of its first unpaid premium. That has bought no units yet, and some plans cover less without it.
bool IsInArrears(const LineRow& line)
{
    return line.IsPrevious && line.Mode != "P" && line.FirstUnpaid.isValid() && GetGraceEnd(line.Mode, line.FirstUnpaid) < Today();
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
    const bool isPaidForGood = line.Terms.HaveChanged() && args.Mode == "P" && args.PremiumPayingTerm > 1;    // Its terms tell how far.
    // Whoever pays by the month has paid as much by the year's end as he who pays at its beginning. A fund has only what it was paid by the day.
    const QDate paid = line.plan->traits.unitLinked ? args.AsOnDate : line.DOC.addYears(year + 1).addDays(-1);
    if (!isPaidForGood) args.FUP = std::min(plans::NextDue(args, paid), PremiumsEnd(line));
    return args;
}

void StandAsToday(const LineRow& line, plans::BenefitArgs& onAnniversary)
{
    QDate& date = onAnniversary.AsOnDate;
    if (date > Today() || Today() >= date.addYears(1)) return;
    if (line.Terms.HaveChanged()) TakeTerms(line, Today(), onAnniversary);
    if (line.StoppedOn.isValid() || (line.plan->traits.unitLinked && IsInArrears(line))) date = Today();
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
        return !line.CashOption || !line.plan->Row().CashOption;    // A fund that is held buys an annuity later.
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
    const bool hasStopped = line.StoppedOn.isValid() && line.StoppedOn <= date;    // It buys no units after that.
    if (line.IsPrevious && line.Units > 0 && hasStopped && date <= Today()) {
        std::tie(args.Units, args.AsOnDate) = std::tie(line.Units, date);
        plans::CompleteFund(*line.plan, args, line.AnnualReturn);
        return;
    }
    // The year in which a policy on record stands shows what its fund is worth today.
    const bool isRunning = line.IsPrevious && !hasStopped && date <= Today() && Today() < date.addYears(1);
    const bool isInArrears = isRunning && IsInArrears(line);
    if (isRunning && Today() <= line.DOC.addYears(FundYears(line))) {
        // Units on record hold no premium that is still in its grace.
        const bool holdsPaidOnly = isInArrears || (line.Units > 0 && line.FirstUnpaid.isValid());
        args.FUP = holdsPaidOnly ? line.FirstUnpaid : std::max(args.FUP, line.FirstUnpaid);
        if (line.Units > 0) {
            std::tie(args.Units, args.NAV) = std::tie(line.Units, line.NAV);
            return;
        }
        date = Today();
    }
    plans::Growth growth{line.AnnualReturn, line.DOC, std::min(date, line.DOC.addYears(FundYears(line)))};
    if (line.IsPrevious && line.Units > 0 && Today() < growth.ToDate) {
        // A premium that is still in its grace counts as paid. Once all are, the first unpaid date is the end of the paying term.
        const bool owesMore = line.FirstUnpaid.isValid() && line.FirstUnpaid < line.DOC.addYears(line.PremiumPayingTerm);
        const bool isInGrace = owesMore && line.FirstUnpaid < Today() && !line.StoppedOn.isValid();
        growth.FromDate = isInGrace ? line.FirstUnpaid : Today();
        growth.FirstUnpaid = line.FirstUnpaid;
    }
    if (!line.Instalments.empty()) {
        args.Instalments = line.Instalments;
        growth.FirstUnpaid = args.Mode != "P" && line.FirstUnpaid.isValid() ? line.FirstUnpaid : growth.ToDate.addDays(1);
    }
    // None is paid on the day of the surrender.
    growth.StoppedOn = IsSurrendered(line) ? PremiumsEnd(line) : isInArrears ? line.FirstUnpaid : line.StoppedOn;
    args.NAV = line.NAV;
    plans::Growth bought = growth;
    if (!premiumIsPaid) bought.ToDate = std::max(growth.FromDate, growth.ToDate.addDays(-6));    // As in the fund's statement.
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
