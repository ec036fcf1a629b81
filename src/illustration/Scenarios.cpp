#include "core/Amounts.h"
#include "core/Modes.h"
#include "illustration/Steps.h"
#include "lines/Price.h"
#include "plans/RateWatch.h"
#include "plans/benefits/CoverInAll.h"
#include "platform/data/Dates.h"

// What the lines would pay if things went otherwise.
namespace illustration {
namespace {
using plans::BenefitArgs;

// The line at the start of a policy year, with that year's premiums paid. A fund is valued until it is discontinued: the plan's rules know what it
// earns from then on.
BenefitArgs InYear(const LineRow& line, int year)
{
    BenefitArgs args = OnAnniversary(line, year - 1);
    if (!args.Former.RestAtOnce) args.FUP = std::min(line.DOC.addYears(year), PremiumsEnd(line));
    ValueFund(line, args, args.AsOnDate);
    for (int before = 0; line.plan->traits.unitLinked && StopsEarly(line) && before < year - 1; ++before) {
        BenefitArgs then = OnAnniversary(line, before);
        ValueFund(line, then, then.AsOnDate);
        if (!line.plan->IsPastLockIn(then, then.AsOnDate)) continue;
        args.Units = then.Units, args.NAV = then.NAV;
        break;
    }
    return args;
}

// The client has surrendered the line before that year, or a fund as it begins.
bool HasEnded(const LineRow& line, int year)
{
    const int last = line.SurrenderAtAge - line.EntryAge + !line.plan->traits.unitLinked;
    return IsSurrendered(line) && year > last;
}

// Its accident cover ends at an age, and with premiums that stop early.
bool CoversAccidentIn(const LineRow& line, int year)
{
    const auto row = size_t(year - 1);
    return row < line.Years.size() && line.Years[row].AccidentRiskCover > line.Years[row].NormalRiskCover;
}

// What the line pays, by policy year, if its holder dies in one of them.
std::vector<Money> PayoutsWithDeathIn(const LineRow& line, int year)
{
    BenefitArgs args = InYear(line, year);
    StandAsToday(line, args);
    args = plans::WithCoversLeft(*line.plan, args);
    args.AccidentAmount = 0;
    std::vector<Money> payouts = line.plan->FillPayoutSchedule(args);
    const bool hasEnded = HasEnded(line, year), hasMatured = !PaysAnnuity(line) && line.Term > 0 && year > line.Term;
    if (!payouts.empty() && !hasMatured && !hasEnded && !line.StoppedOn.isValid()) {
        // Benefits of earlier years were those of their terms.
        const size_t before = line.Terms.HaveChanged() ? std::min({size_t(year - 1), payouts.size(), line.Years.size()}) : 0;
        for (size_t i = 0; i < before; ++i) payouts[i] = line.Years[i].BenefitDue;
        for (const plans::Flow& taken : args.Withdrawals)
            if (const auto row = size_t(WholeYears(line.DOC, taken.Date)); row < payouts.size()) payouts[row] += taken.Amount;
        return payouts;
    }
    // What has matured before paid as usual, and a few plans cover the holder even then. An older plan has no schedule of its own, and those of the
    // others are of policies that are paid for.
    payouts.assign(size_t(year), {});
    for (size_t i = 0; i < std::min(payouts.size(), line.Years.size()); ++i) payouts[i] = line.Years[i].BenefitDue;
    if (hasEnded) return payouts;
    const bool isYearOfSurrender = IsSurrendered(line) && line.EntryAge + year - 1 == line.SurrenderAtAge && size_t(year) <= line.Years.size();
    if (isYearOfSurrender) payouts.back() -= line.Years[size_t(year - 1)].SurrenderValue;    // He dies before that.
    payouts.back() += line.plan->CalcDeathClaimValue(args);
    for (const plans::Flow& later : PaidAfterClaim(*line.plan, args)) {
        if (later.Amount <= 0) continue;
        const auto row = size_t(WholeYears(line.DOC, later.Date));
        payouts.resize(std::max(payouts.size(), row + 1));
        payouts[row] += later.Amount;
    }
    return payouts;
}

// Riders rise to their most under the option, or go if it doesn't allow them.
void FitRiders(const plans::TDMPlan& plan, BenefitArgs& args)
{
    for (plans::TRider& rider : args.Riders) rider.RiderSumAssured = plan.GetRiderMaxSA(args, rider);
    const BenefitArgs asked = args;
    std::erase_if(args.Riders, [&](const plans::TRider& rider) { return !plan.ValidateRider(asked, rider).empty(); });
}

}

void FillEarlyDeathScenarios(Illustration& result, const Options& options)
{
    bool pays = false;
    for (size_t scenario = 0; scenario < std::min<size_t>(3, options.EarlyDeathYears.size()); ++scenario) {
        const int death = FirstNewRow(result) + options.EarlyDeathYears[scenario];
        for (int row = 0; row < std::min(death, int(result.Years.size())); ++row)
            RowAt(result.EarlyDeath, row, result).Cases[scenario].Premium = result.Years[size_t(row)].AnnualPremium;
        for (const LineRow& line : result.Lines) {
            if (death <= line.FirstRow) continue;
            for (int row = line.FirstRow; const Money amount : PayoutsWithDeathIn(line, death - line.FirstRow)) {
                if (amount != 0) RowAt(result.EarlyDeath, row, result).Cases[scenario].Return += amount;
                pays |= amount != 0 && line.plan->traits.payoutList != plans::ListTraits::NoPayouts;
                ++row;
            }
            if (const auto own = size_t(death - line.FirstRow); own <= line.Years.size() && line.Years[own - 1].PaidAhead != 0)
                RowAt(result.EarlyDeath, death - 1, result).Cases[scenario].Return += line.Years[own - 1].PaidAhead;
            // What has matured before is paid on in its instalments.
            for (int row = line.FirstRow; const LineYear& year : line.Years) {
                const Money instalments = year.LicReturn - year.BenefitDue;
                if (instalments != 0 && death > line.FirstRow + line.Term)
                    RowAt(result.EarlyDeath, row, result).Cases[scenario].Return += instalments;
                ++row;
            }
        }
    }
    if (!pays) result.EarlyDeath.clear();
}

void FillDisability(Illustration& result, const Options& options)
{
    const auto add = [&](int index, Money payout, Money premium, Money death, Money accident) {
        YearRow& row = RowAt(result.Disability, index, result);
        row.LicReturn += payout;
        row.AnnualPremium += premium;
        row.NormalRiskCover += death;
        row.AccidentRiskCover += accident;
    };
    bool pays = false;
    const int begin = FirstNewRow(result) + options.DisabilityPeriod - 1;    // One accident meets all lines, whenever each has begun.
    for (const LineRow& line : result.Lines) {
        const int own = begin + 1 - line.FirstRow;
        std::vector<plans::IllustrationRow> schedule;
        if (!HasEnded(line, own) && CoversAccidentIn(line, own) && !line.StoppedOn.isValid())
            schedule = line.plan->FillIllustrationSchedule(InYear(line, own));
        pays |= !schedule.empty();
        const int end = schedule.empty() ? begin : line.FirstRow + int(schedule.size());
        for (int row = begin; row < end; ++row) {
            const auto year = size_t(row - line.FirstRow);
            const plans::IllustrationRow& then = schedule[year];
            const Money premium = then.premium + RoundAmount(TaxOn(line, then.premium, 12 * int(year), options));
            // Some premiums were paid in advance or at once, or are waived.
            const Money usual = year < line.Years.size() ? line.Years[year].AnnualPremium : Money();
            add(row, then.payout, std::min(premium, usual), then.death, then.secondDeath);
        }
        // All else goes on as before: the years until then, the instalments of a maturity, the cover after it, and a line without accident cover or
        // premiums for it.
        for (int row = line.FirstRow; const LineYear& usual : line.Years) {
            if (begin <= row && row < end)
                add(row, usual.LicReturn - usual.BenefitDue, {}, {}, {});
            else
                add(row, usual.LicReturn, usual.AnnualPremium, usual.NormalRiskCover, usual.AccidentRiskCover);
            ++row;
        }
    }
    if (!pays) result.Disability.clear();
    const auto isOver = [](const YearRow& row) { return row.LicReturn + row.AnnualPremium + row.NormalRiskCover + row.AccidentRiskCover == 0; };
    while (!result.Disability.empty() && isOver(result.Disability.back())) result.Disability.pop_back();
}

void FillCancerCoverStages(const LineRow& line, const Options& options, Illustration& result)
{
    const int own = FirstNewRow(result) + options.EarlyDeathYears.front() - line.FirstRow;
    if (own <= 0) return;    // Whoever has cancer is insured against it no more.
    const QDate found = line.DOC.addYears(own);
    for (const int stage : {1, 2})
        for (const plans::TCashFlow& flow : line.plan->FillBenefitTable(line, stage, found)) {
            ScenarioRow::Case& figures = RowAt(result.IllnessStages, line.FirstRow + flow.Year, result).Cases[size_t(stage - 1)];
            figures.Premium += flow.Premium + RoundAmount(TaxOn(line, flow.Premium, 12 * flow.Year, options));
            figures.Return += flow.Benefit;
        }
}

// A disease pays half the sum assured at once and a tenth in each later year, and ends the premiums.
void FillDiseaseYears(const LineRow& line, Illustration& result)
{
    const Money half = line.SumAssured / 2, premium = RoundAmount(GetAnnualisedAmount(line.Mode, line.Premium));
    const int before = line.IsPrevious ? FirstNewRow(result) - line.FirstRow : 0;    // The years are those of the presentation.
    for (int year = 0; year <= line.Term && year < int(line.Years.size()); ++year) {
        const LineYear& healthy = line.Years[size_t(year)];
        ScenarioRow& row = RowAt(result.DiseaseYears, line.FirstRow + year, result);
        for (int disease = 4 + before; ScenarioRow::Case & figures : row.Cases) {
            const bool matures = year == line.Term, hasPaid = disease < year;
            if (year <= disease && !matures) figures.Premium += premium;
            if (!matures) figures.RiskCover += healthy.NormalRiskCover - (year >= disease ? half : 0);
            figures.Return += matures           ? healthy.BenefitDue - (hasPaid ? half : 0)
                              : year == disease ? half
                              : year > disease  ? line.SumAssured / 10
                                                : 0;
            disease += 5;
        }
    }
}

void FillJeevanTarunScenarios(const LineRow& line, const Options& options, Illustration& result)
{
    const plans::TDMPlan& plan = *line.plan;
    LineRow other = line;
    for (size_t option = std::min<size_t>(4, plan.traits.options.size()); option-- > 0;) {
        other.SurvivalBenefitOption = plan.traits.options[option].value;
        FitRiders(plan, other);
        if (!lines::HasRate(plan, other)) continue;
        other.Premium = plan.CalcPremiumWithWorking(other) + line.ExtraPremium;
        const std::vector<YearPremium> premiums = PremiumsByYear(other, other, options);
        for (size_t year = 0; year <= size_t(line.Term); ++year) {
            ScenarioRow::Case& figures = RowAt(result.PlanOptions, line.FirstRow + int(year), result).Cases[option];
            if (year < premiums.size()) figures.Premium += premiums[year].paid + premiums[year].tax;
            figures.Return += plan.CalcMaturityValue(OnAnniversary(other, int(year)));
        }
    }
}

// Its rows are policy years, whenever the lines begin.
void FillBenefitIllustration(LineRow& line, Illustration& result)
{
    const plans::TDMPlan& plan = *line.plan;
    line.HasBenefitIllustration = plan.traits.switches.FHasBenefitIllustration && plan.Row().StartDate >= QDate(2014, 1, 1);
    for (int year = 0; line.HasBenefitIllustration && year <= line.ShownTerm; ++year) {
        BenefitArgs args = InYear(line, year + 1);
        args.AccidentAmount = args.Premium = 0;
        args.Riders.clear();
        for (const auto basis : {BenefitArgs::At4Percent, BenefitArgs::At8Percent, BenefitArgs::Declared}) {
            args.IllustrationBasis = basis;
            ScenarioRow::Case& figures = RowAt(result.BenefitIllustration, year, result).Cases[basis];
            figures.RiskCover += plan.CalcDeathClaimValue(args);
            const plans::RateWatch rates;
            const Money surrender = plan.CalcGuaranteedSurrenderValue(args);
            if (!rates.lacks) figures.Surrender += std::max(surrender, Money());    // A part of it would mislead.
            figures.Return += plan.CalcMaturityValue(args);
        }
    }
}

}
