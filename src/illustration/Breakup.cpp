/*
 * Splits what a line pays into the named parts of a printed breakup, and adds those parts up over
 * the lines of an illustration. FillBreakup sums the yearly rows, then takes one of several paths:
 * annuity, unit-linked, ended early, nothing separate at maturity, or the full split. In the full
 * split the additions are calculated first, the plan's rule names the main part, and what remains
 * counts as survival benefits. MaturityBreakup reads the finished fields, so FillBreakup must have
 * run for each line.
 */
#include "core/Amounts.h"
#include "illustration/Steps.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"
#include "platform/system/Tr.h"

namespace illustration {
namespace {
using plans::Breakup;

void FillAdditions(LineRow& line, plans::BenefitArgs end)
{
    const plans::TDMPlan& plan = *line.plan;
    // Where a plan counts from its risk date, the whole years between DOC and the start of the
    // bonus are taken off below.
    const int beforeRisk = plan.traits.yearsFromRisk ? WholeYears(line.DOC, plan.GetBonusCalcDate(end)) : 0;
    // The timeline is built from the values at maturity, before end.Years is replaced by the years
    // that count for the additions.
    const plans::Timeline timeline(end, plan.traits);
    end.Years = (plan.traits.maturity.unpaidYearsToo || !line.Term ? timeline.years : timeline.bonusYears) - beforeRisk;
    // The plan's flags say which additions belong to its maturity; the others keep the value they
    // had.
    const unsigned parts = plan.traits.maturity.parts;
    if (parts & plans::WithBonus) line.Bonus = RoundAmount(plan.CalcVestedBonus(end));
    if (parts & plans::WithAdditions) line.GAAmount = RoundAmount(plan.CalcGuaranteedAddition(end, timeline.paidTo));
    if (parts & plans::WithFinalBonus) line.FAB = RoundAmount(plan.CalcFinalAdditionalBonus(end));
    if (parts & plans::WithLoyalty) line.LoyaltyAddition = RoundAmount(plan.CalcLoyaltyAddition(end));
}

// The sum assured and the loyalty addition come at the age of 100, long after the term.
void FillAtHundred(LineRow& line)
{
    // Both are cleared first, so a line whose years don't reach 100 shows neither, even if
    // FillAdditions had found a loyalty addition.
    line.SAForBreakup = line.LoyaltyAddition = 0;
    const auto last = std::ranges::find(line.Years, 100, &LineYear::Age);
    if (last == line.Years.end()) return;
    // Years are counted from 1, so the row of year 71 stands at the 70th anniversary, after 70
    // whole years.
    plans::BenefitArgs then = OnAnniversary(line, last->Year - 1);
    then.Years = last->Year - 1;
    line.SAForBreakup = line.SumAssured;
    line.LoyaltyAddition = line.plan->CalcLoyaltyAddition(then);
}

}

void FillBreakup(LineRow& line)
{
    const plans::TDMPlan& plan = *line.plan;
    const Breakup& rule = plan.traits.breakup;
    const plans::BenefitArgs end = AtMaturity(line);
    Money total, atMaturity;
    for (const LineYear& year : line.Years) {
        total += year.BenefitDue;
        // If 100,000 falls due and is paid as five yearly 22,000, the first year gives -78,000 and
        // the other four 88,000. The sum of 10,000 is the interest.
        line.InstalmentInterest += year.LicReturn - year.BenefitDue;
    }
    // It stays 0 if the years end before the shown term.
    if (size_t(line.ShownTerm) < line.Years.size()) atMaturity = line.Years[size_t(line.ShownTerm)].BenefitDue;

    if (PaysAnnuity(line)) {
        const bool vests = !IsSurrendered(line);
        if (vests) line.VestingAmount = RoundAmount(plan.CalcVestedAmount(end));
        if (vests) FillAdditions(line, end);
        if (vests && rule.form == Breakup::PriceBack) line.SAForBreakup = line.SumAssured;
        line.AdditionalBenefit = total - line.SAForBreakup;    // What it pays beside annuities, when it is surrendered.
        // The annuities have a row of their own in MaturityBreakup, so they are taken out here and
        // not counted twice.
        for (const LineYear& year : line.Years) line.AdditionalBenefit -= year.YlyAnnuity;
        return;
    }
    if (plan.traits.unitLinked) {
        line.Bonus = Percent(line.SumAssured, rule.bonusPercent);
        (plan.traits.fundDetails ? line.UnitValue : line.AdditionalBenefit) = total - line.Bonus;
        return;
    }
    // A surrender, whole or in part, and a paid-up value have no such parts.
    const bool isSoldInPart = plan.traits.switches.FWithdrawalsReduceSA && !line.Withdrawals.empty();
    // A line that ran its term has a row beyond index Term - 1; with fewer rows it ended before
    // maturity.
    if (isSoldInPart || line.Years.size() <= size_t(line.Term)) {
        line.AdditionalBenefit = total;
        return;
    }
    if (atMaturity == 0 || StopsEarly(line) || plan.IsAnnuity()) {
        line.SBAmount = total - atMaturity;
        line.AdditionalBenefit = atMaturity;
        return;
    }
    FillAdditions(line, end);
    // Added up anew at each call, because FillAtHundred changes the loyalty addition after the
    // first ones were found.
    const auto additions = [&] { return line.Bonus + line.FAB + line.GAAmount + line.LoyaltyAddition; };
    // The first rule that fits decides. In the last one the sum assured is capped by what the
    // additions leave: of 140,000 with additions of 50,000, at most 90,000.
    if (plan.traits.switches.FMaturityAmountMarked)
        line.TotalPremiumReturn = atMaturity - additions();
    else if (rule.form == Breakup::MaturitySum || plan.traits.maturity.of == plans::Maturity::MaturitySum)
        line.AdditionalBenefit = RoundAmount(plan.CalcMaturitySA(end, line.SumAssured));
    else if (rule.form == Breakup::MaturityValue || plan.traits.switches.FNoSABreakup)
        line.AdditionalBenefit = atMaturity - additions();
    else if (rule.form == Breakup::AtHundred)
        FillAtHundred(line);
    else
        line.SAForBreakup = std::min(Percent(line.SumAssured, rule.sumPercent), total - additions());
    // With 150,000 in all, additions of 40,000 and a sum assured of 100,000, the remaining 10,000
    // are survival benefits.
    const Money rest = total - additions() - line.TotalPremiumReturn - line.AdditionalBenefit - line.SAForBreakup;
    line.SBAmount = rest < -1 || rest > 1 ? rest : Money();    // Less than a rupee comes from rounding.
}

std::vector<BreakupRow> MaturityBreakup(const Illustration& result)
{
    constexpr Money LineRow::*additions[] = {&LineRow::Bonus, &LineRow::FAB, &LineRow::GAAmount, &LineRow::LoyaltyAddition};
    // The order here is the order of the printed rows.
    const struct {
        const char *type, *label;
        Money LineRow::*amount;
    } parts[] = {{"Sum Assured", "S.A", &LineRow::SAForBreakup},         {"Bonus", "Bonus", &LineRow::Bonus},
                 {"Final Additional Bonus", "F.A.B", &LineRow::FAB},     {"Guaranteed Addition", "G.A", &LineRow::GAAmount},
                 {"Loyalty Addition", "L.A", &LineRow::LoyaltyAddition}, {"Premium Returned On Maturity", "Prem.Ret", &LineRow::TotalPremiumReturn},
                 {"Survival Benefits", "SB.Amt", &LineRow::SBAmount},    {"Maturity Amount", "Maturity", &LineRow::AdditionalBenefit},
                 {"Unit Value", "Unit Value", &LineRow::UnitValue},      {"Interest", "Interest", &LineRow::InstalmentInterest}};
    std::vector<BreakupRow> rows;
    for (const auto& part : parts) {
        rows.push_back({Tr(part.type), part.label, 0});
        for (const LineRow& line : result.Lines)
            if (line.VestingAmount == 0 || !std::ranges::count(additions, part.amount))    // Those of a pension are part of its amount at vesting.
                rows.back().Amount += line.*part.amount;
    }
    rows.push_back({Tr("Annuity"), "Annuity", 0});
    // Annuities come from the years of the whole illustration, not from the lines.
    for (const YearRow& year : result.Years) rows.back().Amount += year.YlyAnnuity;
    // Parts that no line has are dropped only now, after all lines were added; negative amounts
    // stay.
    std::erase_if(rows, [](const BreakupRow& row) { return row.Amount == 0; });
    return rows;
}

}
