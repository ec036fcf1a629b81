/*
 * Calculates the loyalty addition of a policy and writes the notes that go with it. The sources
 * are asked in a fixed order: a percentage of premiums where the plan has one, then the
 * illustration rate, the declared table, and last the rate that was entered or loaded as a
 * default. The basis letter decides what this last rate is taken of. Where no rate exists at all,
 * RateWatch is told, so that a caller can tell a gap in the tariff from an addition of zero.
 */
#include "core/Amounts.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"
#include "platform/system/Tr.h"
#include <cmath>

namespace plans {

void TDMPlan::LoadLoyaltyDefaults(Assumptions& assumptions) const
{
    const auto& rows = Rows<tariff::PlanDefaultValue>(traits.rowPlan);
    if (Row().LoyaltyAdditionType.isEmpty() || rows.empty()) return;
    assumptions.LoyaltyRate = rows.front().LoyaltyAmount;
    assumptions.LoyaltyBasis = rows.front().LoyaltyBasedOn;
}

Money TDMPlan::CalcLoyaltyAddition(const BenefitArgs& args) const
{
    const Loyalty& rule = traits.loyalty;
    if (!args.HasLoyaltyAddition) return {};
    if (!rule.ofPremiums.empty()) {
        const Timeline t(args, traits);
        Facts facts = FactsOf(args, 0);
        facts.yearsPaid = t.yearsPaid;
        return RoundAmount(Percent(SumOfFirst(args, CountPremiums(args, t.fup), CalcBasicInstalment(args)), Answer(rule.ofPremiums, facts)));
    }
    if (Row().LoyaltyAdditionType.isEmpty()) return {};
    const QDate maturity = args.DOC.addYears(args.Term);
    // With a term of 20, a death counts from the 19th anniversary to the day before the 20th,
    // while in life the 20th alone pays.
    if (rule.onlyAtMaturity &&
        (args.OnDeath ? args.AsOnDate < args.DOC.addYears(args.Term - 1) || args.AsOnDate >= maturity : args.AsOnDate != maturity))
        return {};
    if (args.Years < rule.leastYears) return {};

    Assumptions entered = args;
    if (args.LoyaltyRate <= 0 || args.LoyaltyBasis.isEmpty()) {
        LoadLoyaltyDefaults(entered);
        // A rate that was entered outlives the defaults, but a basis entered without a rate gives
        // way to the default one.
        if (args.LoyaltyRate > 0) entered.LoyaltyRate = args.LoyaltyRate;
    }
    const QString basis = entered.LoyaltyBasis;
    const bool ofMaturitySum = traits.maturitySum.term && basis != "S" && basis != "P";
    const Money sum = !ofMaturitySum        ? args.SumAssured
                      : rule.ofUnsteppedSum ? RoundAmount(Money::MulDiv(args.SumAssured, 100, MaturitySumRate(args)))
                                            : CalcMaturitySA(args, args.SumAssured);
    // The count can't fall below zero, and beforeEnd stops it early: 5 on a term of 20 allows 15
    // years at most.
    const int years = !basis.isEmpty() && rule.firstYearFor.contains(basis)
                          ? 1
                          : std::max(0, std::min(args.Years - rule.yearsLess, rule.beforeEnd ? args.Term - rule.beforeEnd : INT_MAX));

    if (rule.illustrated && args.IllustrationBasis == Assumptions::At4Percent) return {};
    if (rule.illustrated && args.IllustrationBasis == Assumptions::At8Percent) {
        Facts facts = FactsOf(args, 0);
        facts.yearsInForce = args.Years;
        return Money::MulDiv(sum, Answer(rule.at8Percent, facts), 1000);
    }
    const int age = GetAge(args.HolderBirthDate, args.DOC);
    const auto& declared = Rows<tariff::Loyalty>(traits.rowPlan);
    // The first row that fits wins and goes before an entered rate.
    for (const auto& row : declared)
        if (row.SumAssured.Has(sum) && row.Age.Has(age) && row.Year.Has(years) && row.Term.Has(args.Term)) return Money::MulDiv(sum, row.Rate, 1000);

    const Money rate = entered.LoyaltyRate;
    // A plan whose declared rows don't fit pays nothing without a report. AtMostLeftInLife sets no
    // limit on a value once an addition was reported missing.
    if (rate <= 0 && declared.empty()) RateWatch::MissAddition();
    if (rate <= 0) return {};
    if (basis == "S" || basis == "M") return Money::MulDiv(sum, rate, 1000);
    // At a rate of 5 on 100,000, ten years bring 5,000 here, against 500 for the bases above.
    if (basis == "Y" || basis == "N") return Money::MulDiv(sum * years, rate, 1000);
    return basis == "P" ? GrowthOfPremiums(args, rate) : Money();
}

// What the premiums paid have earned at a yearly rate, each for its full years.
Money TDMPlan::GrowthOfPremiums(const BenefitArgs& args, Money rate) const
{
    const QDate paidTo = Timeline(args, traits).paidTo, until = args.Mode == "P" ? args.AsOnDate : std::min(args.AsOnDate, paidTo);
    Money growth;
    // Each premium is rounded by itself: 1,000 at 10 percent for two full years adds 210.
    for (const Flow& premium : FirstPremiums(args, CountPremiums(args, paidTo), CalcBasicInstalment(args)))
        growth += RoundAmount(premium.Amount.ToDouble() * std::pow(1 + rate.ToDouble() / 100, CompletedYears(premium.Date, until))) - premium.Amount;
    return growth;
}

void TDMPlan::AddLoyaltyNote(const Assumptions& assumptions, QStringList& notes) const
{
    const Money rate = assumptions.LoyaltyRate;
    if (traits.loyaltyRateNote && rate > 0) {
        const QString basis = assumptions.LoyaltyBasis;
        const QString key = basis == "P" ? "IDS_41" : basis == "S" || basis == "Y" ? "IDS_42" : basis == "M" || basis == "N" ? "IDS_43" : "";
        notes.append(key.isEmpty() ? QString() : Tr(key).replace("%s", Text(Fixed{rate, basis == "P" ? 2 : 0})).replace("%%", "%"));
    }
    // The note on the rate above doesn't depend on the bonus rate; the plan's loyalty notes below
    // can.
    if (traits.notesWithBonusRateOnly && assumptions.BonusRate <= 0) return;
    for (const QString& key : traits.loyaltyNotes) notes.append(Tr(key).replace("%s", Text(Fixed{rate, 0})));
}

void TDMPlan::AddPlanNotes(QStringList& notes) const
{
    for (const QString& key : traits.notes) notes.append(Tr(key));
}

}
