/*
 * Works out what a pension pays under each annuity option, and what a dependant would get from a
 * maturity amount. Both start from the line's values at maturity and ask the plan for an annuity
 * mode by mode; amounts of 0 or less become empty figures.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "illustration/Steps.h"

namespace illustration {
namespace {

Figure Positive(Money amount) { return amount > 0 ? amount : Figure(); }

AnnuityRow OptionRow(const LineRow& line, plans::BenefitArgs vested, int option, const QString& name)
{
    const plans::TDMPlan& plan = *line.plan;
    AnnuityRow row{option, name};
    vested.AnnuityOptionInternalNo = option;
    const Money price = plan.CalcVestedAmount(vested);
    if (plan.traits.commutation > 0) {
        row.CommutationAmount = RoundAmount(Percent(price, plan.traits.commutation));
        // The commuted share is paid out, so only the rest of the price buys this annuity.
        row.CommutationAnnuity = Positive(plan.CalcAnnuityByMode(vested, price - *row.CommutationAmount));
    }
    // This must be read before the loop below overwrites the annuity mode.
    const Money inOwnMode = GetAnnualisedAmount(line.AnnuityMode, plan.CalcAnnuityWithWorking(vested));
    const QStringList offered = plan.FillAnnuityModeList(vested);
    for (const auto& [mode, annuity] : {std::pair{"Y", &row.AnnuityYly}, {"H", &row.AnnuityHly}, {"Q", &row.AnnuityQly}, {"M", &row.AnnuityMly}}) {
        vested.AnnuityMode = mode;
        if (offered.contains(mode)) *annuity = Positive(plan.CalcAnnuityWithWorking(vested));
    }
    // The yearly annuity as a percentage of the price: 6,000 on 100,000 is 6. FillAnnuityCalendar
    // drops an option for which this is empty.
    row.Interest = Positive(Money::MulDiv(row.AnnuityYly.value_or(inOwnMode), 100, price));
    return row;
}

}

// The options are compared at the declared rates, whatever the line assumes.
void FillAnnuityCalendar(LineRow& line)
{
    plans::BenefitArgs vested = AtMaturity(line);
    // Taken before the assumed rates are cleared, to see whether they change the price by more
    // than 1.
    const Money price = line.plan->CalcVestedAmount(vested);
    vested.BonusRate = vested.BonusIncreaseRate = vested.LoyaltyRate = 0;
    line.HasOtherRates = std::abs((line.plan->CalcVestedAmount(vested) - price).ToDouble()) > 1;
    for (const auto& [option, name] : line.plan->FillAnnuityOptionList(line.EntryAge + line.Term))
        if (const AnnuityRow row = OptionRow(line, vested, option, name); row.Interest) line.AnnuityOptions.push_back(row);
}

// A fifth of the maturity is paid at once; the rest buys the dependant an annuity.
void FillDependantBenefits(LineRow& line)
{
    constexpr int lifeAnnuity = 110, oldestRated = 55;
    const Money maturity = line.FullMaturityAmount;
    DependantRow& row = line.Dependant.emplace(DependantRow{line.NomineeAge + line.ShownTerm, maturity, RoundAmount(Percent(maturity, 20))});
    plans::TPolicyDetail annuity{.DOC = line.MaturityDate(), .AnnuityOptionInternalNo = lifeAnnuity, .MaturityAge = std::min(row.Age, oldestRated)};
    // The birth date is made to fit the capped age: a dependant of 62 is rated as 55, while the
    // row still shows 62.
    annuity.HolderBirthDate = annuity.DOC.addYears(-annuity.MaturityAge);
    for (size_t i = 0; const char* mode : {"Y", "H", "Q", "M"}) {
        annuity.AnnuityMode = mode;
        row.Annuities[i++] = Positive(line.plan->CalcAnnuityByMode(annuity, RoundAmount(Percent(maturity, 80))));
    }
}

}
