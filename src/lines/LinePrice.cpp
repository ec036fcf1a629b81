#include "lines/LinePrice.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "lines/Riders.h"
#include "platform/data/ConnectionLost.h"
#include "platform/entity/Entity.h"

namespace lines {
namespace {

const QStringList ofTerms{"PlanInternalNo", "HolderInternalNo", "Term", "PremiumPayiTerm"};
const QStringList ofPremium = ofTerms + QStringList{"ProposerInternalNo",
                                                    "JointHolderInternalNo",
                                                    "Mode",
                                                    "SumAssured",
                                                    "AccidentAmount",
                                                    "CashOption",
                                                    "ExtraPremium",
                                                    "HandicapChildAge",
                                                    "ClassType",
                                                    "SurvivalBenefitOption",
                                                    "CancerCoverOption"};
const QStringList ofMaturity{"Bonus", "BonusIncreaseRate", "BonusRateAfterPPT", "LoyaltyAddition", "AnnualReturn"};

// Without a rate the figures of the terms before must not stay.
void ClearPrice(PlanLine& line)
{
    if (!line.Plan()->traits.unitLinked) line.Premium = 0;
    line.Premium2 = line.Annuity = line.MaturityAmount = 0;
    line.ServiceTax = FirstYearTax(line);
}

// The premium stays as it was typed or stored.
void KeepPrice(PlanLine& line)
{
    line.ServiceTax = FirstYearTax(line);
    if (!IsPension(*line.Plan())) {
        line.MaturityAmount = line.Premium > 0 ? MaturityOf(line) : Money();
        return;
    }
    line.Annuity = line.MaturityAmount;
    line.NCO = line.SumAssured;
}

bool HasTerms(const PlanLine& line) { return line.PremiumPayingTerm > 0 && !line.Mode.isEmpty(); }

// The sum follows from the premium or the annuity.
bool IsFoundPension(const PlanLine& line, const TypedFigures& typed)
{
    return typed.given != Given::Sum && IsPension(*line.Plan()) && !line.Plan()->traits.unitLinked;
}

// The amount that was typed may be too small for any pension, though the tariff has rates. That of another sum must not stay beside it.
void DropFormerPension(PlanLine& line, const TypedFigures& typed)
{
    if (!IsFoundPension(line, typed) || !HasTerms(line) || !Price(line)) return;
    line.SumAssured = 0;
    (typed.given == Given::Premium ? line.MaturityAmount : line.Premium) = 0;
}

void Store(const LineTable& table, Row row, const PlanLine& line)
{
    table.Write(row, line);
    if (line.Premium <= 0)
        Empty(table, row, {"Premium"});
    else if (line.MaturityAmount == 0 && !HasTerms(line))
        Empty(table, row, {"MaturityAmount"});    // Nobody can tell it yet.
    else
        row["MaturityAmount"] = line.MaturityAmount;
}

// What was planned for the terms before goes.
void DropPlanned(const LineTable& table, Row row, PlanLine& line)
{
    if (table.Woke(row, {"Term", "PremiumPayiTerm", "Mode"})) line.AdvanceInstallment.clear();
    if (row.Woke("Term")) line.SBPostpones.clear();
    const bool isOfPremium = line.Plan()->traits.unitLinked && row.Woke("Premium");    // From it the fund has what is withdrawn.
    if (table.isQuotation && (table.Woke(row, ofPremium) || isOfPremium)) line.TopUps = line.Withdrawals = {};
}

// With another sum, the accident cover is the largest possible. A mode that allows none doesn't count.
Money AccidentOfSum(const PlanLine& line)
{
    return line.AccidentAmount > 0 || line.Plan()->Row().AccidentDeathBenefit < 1 ? line.AccidentAmount : line.SumAssured;
}

// Accident cover and bonus go by the sum assured.
void FollowSum(const LineTable& table, Row row, PlanLine& line, TypedFigures& typed)
{
    const plans::TDMPlan& plan = *line.Plan();
    if (!row.Woke("SumAssured") && !row.Woke("HolderInternalNo")) {
        if (table.Woke(row, ofTerms)) SetBonusRates(line);
        return;
    }
    const int objection = table.isQuotation && line.SumAssured > 0 ? plan.CheckSumAssured(line) : 0;
    if (objection) Refuse(true, GetUnderwritingRemark(objection), "SumAssured");
    SetSum(line, line.SumAssured);
    typed.accident = AccidentOfSum(line);
    if (line.SumAssured == 0 && plan.traits.switches.FNoRiders) line.Riders.clear();
}

// The sum that is found for a pension brings no accident cover by itself, but keeps one that was typed.
void FollowAccident(Row row, PlanLine& line, TypedFigures& typed)
{
    if (IsFoundPension(line, typed)) typed.accident = line.AccidentAmount = row.In().host->TypedValue(row, "AccidentAmount").value<Money>();
    if (row.Woke("AccidentAmount")) typed.accident = line.AccidentAmount;
    if (typed.accident <= 0) typed.accident = line.AccidentAmount;
    if (row.Woke("Mode") && typed.accident > 0 && !HasRider(line, plans::accidentRider))
        line.AccidentAmount = std::min(typed.accident, AccidentLimit(line));
}

void ShareOutExtra(Row row, PlanLine& line, const TypedFigures& typed)
{
    if (row.Woke("Mode") && typed.extraOfYear != 0 && !line.Mode.isEmpty())
        line.ExtraPremium = RoundAmount(typed.extraOfYear / GetInstalmentsInYears(line.Mode, 1));
}

void FollowRiders(const LineTable& table, Row row, PlanLine& line)
{
    if (line.AccidentAmount > 0) std::erase_if(line.Riders, [](const plans::TRider& rider) { return rider.RiderInternalNo == plans::accidentRider; });
    if (HasTerms(line) && table.Woke(row, {"Term", "PremiumPayiTerm", "Mode", "SumAssured"})) table.isQuotation ? RaiseRiders(line) : CutRiders(line);
}

const std::pair<const char*, Given> figures[]{{"SumAssured", Given::Sum}, {"Premium", Given::Premium}, {"MaturityAmount", Given::Maturity}};

bool IsTyped(Row row, const char* column) { return row.Woke(column) && row.Has(column); }
// What was worked out and is wiped out is worked out anew.
bool IsEmptied(Row row)
{
    return std::ranges::any_of(std::array{"Premium", "MaturityAmount"}, [&](const char* column) { return row.Woke(column) && !row.Has(column); });
}

// False: the user has emptied the figure that the others were worked out from.
bool TakeTyped(Row row, TypedFigures& typed)
{
    for (const auto& [column, given] : figures)
        if (IsTyped(row, column)) {
            typed.given = given;
            typed.amount = row.Amount(column);
        } else if (row.Woke(column) && given == typed.given && !row.Woke("PlanInternalNo")) {
            return false;
        }
    if (row.Woke("AccidentAmount") && typed.given != Given::Sum) typed.given = Given::Sum;    // It belongs to the sum that was found.
    return true;
}

// The figure from which the line is priced. A pension follows the one that was typed last, and so does the sum of a unit-linked plan, which goes
// by the premiums of a year. Any other quotation finds its sum anew for the premium or the maturity amount that was typed last, until another figure
// is. None: sum and premium stand beside each other, as they were typed or stored.
std::optional<Given> WhatLeads(const LineTable& table, Row row, const PlanLine& line, const TypedFigures& typed, bool isForOtherLife = false)
{
    const bool costsAnew = isForOtherLife || table.Woke(row, ofPremium);
    const plans::TDMPlan& plan = *line.Plan();
    // Another bonus rate changes the annuity, not the price that was found for it.
    const bool isOfAnnuity = typed.given == Given::Maturity && !IsTyped(row, "MaturityAmount") && !costsAnew;
    if (IsPension(plan)) return isOfAnnuity ? Given::Sum : typed.given;
    // Until the terms are complete, no sum is found for the premium that was typed.
    const bool wantsSum = row.Woke("Mode") || line.SumAssured == 0;
    if (plan.traits.unitLinked && wantsSum && line.Premium > 0) return Given::Premium;
    const bool isOfFormerMode = row.Woke("Mode") && typed.given == Given::Premium;    // The same sum is paid for by other instalments.
    const bool isFound = table.isQuotation && !plan.traits.unitLinked && typed.amount > 0 && !isOfFormerMode;
    if (costsAnew) return isFound ? typed.given : Given::Sum;
    if (!table.isQuotation && !plan.traits.unitLinked) return {};
    if (IsTyped(row, "Premium")) return Given::Premium;
    if (IsTyped(row, "MaturityAmount")) return Given::Maturity;
    return IsEmptied(row) && !plan.traits.unitLinked && line.SumAssured > 0 ? std::optional(Given::Sum) : std::nullopt;
}

std::optional<PlanLine> PriceFrom(Given given, const TypedFigures& typed, PlanLine line)
{
    if (!HasTerms(line)) return {};
    if (given == Given::Premium && typed.given == given && typed.amount > 0) line.Premium = typed.amount;    // Else it is a stored one.
    if (given == Given::Maturity) line.MaturityAmount = typed.amount;
    std::optional<PlanLine> priced = Price(line, given);
    // Health plans find no sum for a premium. Theirs is the price of the benefits chosen.
    return priced || given != Given::Premium || IsPension(*line.Plan()) ? priced : Price(line);
}

// Other terms may leave no sum for the amount that was typed before them. Then the one that was found goes on leading.
std::optional<PlanLine> PriceAnew(Row row, Given given, TypedFigures& typed, const PlanLine& line)
{
    try {
        return PriceFrom(given, typed, line);
    } catch (const ConnectionLost&) {
        throw;
    } catch (const DatabaseError&) {
        const bool isTypedNow = IsTyped(row, "Premium") || IsTyped(row, "MaturityAmount");
        if (given == Given::Sum || isTypedNow || IsPension(*line.Plan())) throw;
        typed.given = Given::Sum;
        typed.amount = line.SumAssured;
        return PriceFrom(Given::Sum, typed, line);
    }
}

// Notes what follows from the price for later changes: the cover of another sum, and what the same sum costs now in place of the premium typed.
PlanLine TakePrice(const PlanLine& priced, const PlanLine& before, Given given, TypedFigures& typed)
{
    if (!IsPension(*before.Plan()) && priced.SumAssured != before.SumAssured) typed.accident = AccidentOfSum(priced);
    if (given == Given::Sum && typed.given == Given::Premium) typed.amount = priced.Premium;
    return priced;
}
}

TypedFigures::TypedFigures(Row row)
    : given(Given(row.Int("Given"))), amount(row.Amount("GivenAmount")), accident(row.Amount("AccidentWanted")),
      extraOfYear(row.Amount("ExtraOfYear")), lackedTerms(row.Bit("LackedTerms"))
{
}

void TypedFigures::ForgetAmount(Row row)
{
    given = Given::Sum;
    amount = 0;
    Keep(row);
}

void TypedFigures::Keep(Row row) const
{
    row["Given"] = int(given);
    row["GivenAmount"] = amount;
    row["AccidentWanted"] = accident;
    row["ExtraOfYear"] = extraOfYear;
    row["LackedTerms"] = lackedTerms;
}

void Empty(const LineTable& table, Row row, const QStringList& columns)
{
    for (const QString& usual : columns)
        if (row.In().ColumnIndex(table.Column(usual)) >= 0) row[table.Column(usual)] = QVariant();
}

void PriceLine(const LineTable& table, Row row)
{
    const bool termsChanged = table.Woke(row, ofPremium);
    if (!termsChanged && !IsTyped(row, "Premium") && !IsTyped(row, "MaturityAmount") && !IsEmptied(row) && !table.Woke(row, ofMaturity)) return;
    PlanLine line = table.Read(row);
    if (!line.Plan()) return;
    TypedFigures typed(row);
    const std::pair led(typed.given, typed.amount);
    if (!TakeTyped(row, typed) && IsPension(*line.Plan())) {
        line.NCO = line.Annuity = 0;
        table.Write(row, line);
        Empty(table, row, {"SumAssured", "Premium", "MaturityAmount"});
        return typed.ForgetAmount(row);
    }
    DropPlanned(table, row, line);
    FollowSum(table, row, line, typed);
    FollowAccident(row, line, typed);
    ShareOutExtra(row, line, typed);
    FollowRiders(table, row, line);
    const std::optional<Given> given = WhatLeads(table, row, line, typed);
    const bool goesByPremium = line.Plan()->traits.unitLinked && !IsPension(*line.Plan());
    const QVariant chosenSum = goesByPremium ? row.In().host->TypedValue(row, "SumAssured") : QVariant();
    const bool comesBack = given == Given::Premium && HasTerms(line) && !chosenSum.isNull();
    if (comesBack && chosenSum.value<Money>() != line.SumAssured) SetSum(line, chosenSum.value<Money>());
    // A premium that was typed for want of a rate, before the terms were complete, was meant for these terms.
    const bool completes = typed.lackedTerms && !row.Woke("SumAssured");
    if (const std::optional<PlanLine> priced = given ? PriceAnew(row, *given, typed, line) : std::nullopt)
        line = TakePrice(*priced, line, *given, typed);
    else {
        DropFormerPension(line, typed);
        termsChanged && !completes ? ClearPrice(line) : KeepPrice(line);
    }
    // For a plan that pays nothing at maturity, the figure that led before goes on leading.
    if (given == Given::Maturity && line.Premium > 0 && line.MaturityAmount == 0) std::tie(typed.given, typed.amount) = led;
    typed.lackedTerms = !HasTerms(line);
    typed.Keep(row);
    Store(table, row, line);
    // A sum that this premium doesn't allow comes back with one that does.
    if (!chosenSum.isNull() && row.Value("SumAssured") != chosenSum) row.In().host->NoteTyped(row, "SumAssured", chosenSum);
}

static bool IsPricedByTariff(const plans::TDMPlan& plan)
{
    if (!IsPension(plan)) return HasRates(plan);
    return HasAnnuityRates(plan) && (!HasTariff(plan) || !plans::Rows<plans::tariff::AnnuityCashOption>(plan.traits.pricePlan).empty());
}

bool HadRate(const PlanLine& line, const BirthDates& former)
{
    return IsPricedByTariff(*line.Plan()) || (line.PremiumPayingTerm > 0 && Price(AtFormerAge(line, former)));
}

void PriceAndStore(const LineTable& table, Row row, PlanLine line, bool hadRate, bool isForOtherLife)
{
    TypedFigures typed(row);
    const Given given = WhatLeads(table, row, line, typed, isForOtherLife).value_or(Given::Sum);
    if (const std::optional<PlanLine> priced = PriceAnew(row, given, typed, line))
        line = TakePrice(*priced, line, given, typed);
    else
        hadRate ? ClearPrice(line) : KeepPrice(line);
    row.In().Quietly([&] {
        typed.Keep(row);
        Store(table, row, line);
        table.Describe(row, line);
    });
}

}
