/*
 * Adds up a line's premiums by policy year, with the tax on them. The instalments come from the
 * plan's schedule or from a walk through the terms on record; both count months from the
 * commencement in rising order, and PremiumsByYear assigns them to years. Tax is taken on what is
 * paid rather than on what is due, and is rounded once for the whole year, so that fractions of
 * single instalments are not lost.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "illustration/Steps.h"
#include "platform/data/Dates.h"

namespace illustration {
namespace {

// The amount paid on each due date. Plans whose premium changes are priced year by year; without rates the line's own figures stand.
std::vector<Money> Schedule(const LineRow& line, plans::BenefitArgs args, const QString& pattern)
{
    if (!args.PremiumPayingTerm) args.PremiumPayingTerm = line.ShownPPT;
    std::vector<Money> amounts = line.plan->FillPremiumSchedule(args, pattern);
    // The first amount alone decides: if it is above 0, the plan's schedule stands as it is,
    // otherwise every amount is replaced.
    if (!line.plan->traits.switches.FUsesRatePeriods || amounts.empty() || amounts.front() > 0) return amounts;
    const int changes = YearOfSecondPremium(line);
    for (size_t i = 0; i < amounts.size(); ++i) {
        // With half-yearly instalments the fourth has i = 3, and 3 * 6 / 12 + 1 puts it in year 2.
        const int year = int(i) * GetModeMonths(line.Mode) / 12 + 1;
        amounts[i] = year >= changes ? line.Premium2 : line.Premium;
    }
    return amounts;
}
}

int YearOfSecondPremium(const LineRow& line)
{
    const std::vector<int> periods = line.plan->GetApplicableYearList();
    // INT_MAX is later than any policy year, so that a comparison with it keeps the first premium
    // throughout.
    return periods.size() > 1 && line.Premium2 > 0 ? periods[1] : INT_MAX;
}

Money TaxOn(const LineRow& line, Money paid, int months, const Options& options)
{
    if (options.ExcludeServiceTax) return {};
    // A payment 18 months after the commencement is taxed as one of policy year 2, by its own
    // date. The result is not rounded here; callers do that.
    return Percent(paid, line.plan->GetPlanTaxPercent(months / 12 + 1, line.PremiumPayingTerm, line.DOC.addMonths(months)));
}

namespace {
struct Instalment {
    int months;    // since the commencement
    Money due, paid;
};

std::vector<Instalment> Offered(const LineRow& line, const plans::BenefitArgs& args)
{
    const std::vector<Money> due = Schedule(line, args, {});
    // The two schedules are matched by index, so the second must be at least as long as the first.
    const std::vector<Money> paid = line.AdvanceInstallment.isEmpty() ? due : Schedule(line, args, line.AdvanceInstallment);
    std::vector<Instalment> instalments;
    for (size_t i = 0; i < due.size(); ++i) instalments.push_back({int(i) * GetModeMonths(line.Mode), due[i], paid[i]});
    return instalments;
}

// Those of a policy on record, on the terms of their days.
std::vector<Instalment> OnRecord(const LineRow& line)
{
    std::vector<Instalment> instalments;
    QDate dueBefore = line.DOC;
    for (QDate due = line.DOC; due < PremiumsEnd(line);) {
        const ledger::Terms& terms = line.Terms.On(due);
        const bool isSingle = terms.mode == "P";
        if (isSingle && !line.Terms.AsksAtOnce(line.DOC, due, dueBefore)) break;
        if (!isSingle && terms.payingYears && IsAfterLastPremium(terms.payingYears, terms.mode, line.DOC, due)) break;
        const Money premium = terms.PremiumOn(due);
        const int months = WholeMonths(line.DOC, due);
        instalments.push_back({months, premium, premium});
        // A mode without months between instalments would give the same due date again, and the
        // loop would not end.
        if (isSingle || !GetModeMonths(terms.mode)) break;
        dueBefore = due;
        const QDate next = line.DOC.addMonths(months + GetModeMonths(terms.mode)), change = line.Terms.ChangeAfter(due);
        // If a yearly premium is due on 1 April and the terms change on 1 October, the walk stops
        // at 1 October first, so that the new terms are read from that day on.
        due = change.isValid() ? std::min(next, change) : next;
    }
    return instalments;
}
}

std::vector<YearPremium> PremiumsByYear(const LineRow& line, const plans::BenefitArgs& args, const Options& options)
{
    // A negative term counts as 0 and gives an empty result.
    std::vector<YearPremium> years(size_t(std::max(line.ShownPPT, 0)));
    // A policy may have come into the book with the premium of its later years.
    const bool isOnRecord =
        line.Terms.HaveChanged() || line.Terms.First().premium2From.isValid() || (line.IsPrevious && line.plan->traits.switches.FUsesRatePeriods);
    for (const auto& [months, due, paid] : isOnRecord ? OnRecord(line) : Offered(line, args)) {
        const int year = months / 12;
        // Later instalments can only lie further beyond the end, so the loop stops here. A waived
        // one is merely skipped, as payable ones may follow it.
        if (year >= line.ShownPPT || line.DOC.addMonths(months) >= PremiumsEnd(line)) break;
        if (line.Waived.Has(line.DOC.addMonths(months))) continue;
        YearPremium& premium = years[size_t(year)];
        premium.due += due;
        premium.paid += paid;
        premium.tax += TaxOn(line, paid, months, options);
    }
    for (YearPremium& premium : years) premium.tax = RoundAmount(premium.tax);
    return years;
}

}
