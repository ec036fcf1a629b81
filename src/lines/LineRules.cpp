#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/People.h"
#include "lines/Checks.h"
#include "lines/LineGrid.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "lines/options/PlanOptions.h"
#include "platform/data/Show.h"
#include "platform/entity/FillIn.h"
#include "platform/system/Today.h"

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

void Empty(const LineTable& table, Row row, const QStringList& columns)
{
    for (const QString& usual : columns)
        if (row.In().ColumnIndex(table.Column(usual)) >= 0) row[table.Column(usual)] = QVariant();
}

// A new line commences on the document's date.
void StartLine(const LineTable& table, Row row)
{
    if (!row.IsNew() || row.Has("CommencementDate") || row.Woke("CommencementDate")) return;
    const QString date = table.Column("QuotedOn");
    row["CommencementDate"] = date.contains('.') ? row.In(date.section('.', 0, 0)).Date(date.section('.', 1)) : Today();
}

void CheckNumbers(const LineTable& table, Row row)
{
    CheckTypedNumbers(row, {"Term", table.Column("PremiumPayiTerm")}, {"SumAssured", "AccidentAmount", "Premium", "Bonus", "MaturityAmount"});
}

// Where each line names its own lives, an adult proposes for himself.
void FollowHolder(const LineTable& table, Row row)
{
    if (!table.NamesLives()) return;
    if (table.people) row.Suggest("HolderInternalNo", table.people(row));
    const int holder = row.Int("HolderInternalNo");
    if (row.Woke("HolderInternalNo") && holder && table.people && !IsOffered(table.people(row), holder))
        Refuse(true, '"' + GetMemberName(holder) + "\" is not in the list", "HolderInternalNo");
    entity::FillIn(row, "ProposerInternalNo", OwnProposer(holder, row.Date("CommencementDate")));
}

// Another date means another choice of plan.
void OfferPlans(const LineTable&, Row row)
{
    if (row.Woke("CommencementDate")) row["PlanInternalNo"] = QVariant();
    row.Suggest("PlanInternalNo", PlansOnSale(row.Date("CommencementDate"), row.Int("PlanInternalNo")));
}

// The agent's last quotation of the plan tells which loyalty addition he reckons with.
void RecallLoyalty(PlanLine& line)
{
    if (line.Plan()->Row().LoyaltyAdditionType.isEmpty()) return;
    RecordSet last(Db(), "select LoyaltyAddition, LoyaltyBasedOn, BonusIncreaseRate from QuotationDetail where PlanInternalNo = :plan "
                         "order by QuotationDetailInternalNo desc limit 1");
    last.Open({{"plan", line.PlanInternalNo}});
    line.BonusIncreaseRate = last.Current().Amount("BonusIncreaseRate");
    if (!last.Current().Has("LoyaltyAddition")) return;
    line.LoyaltyRate = last.Current().Amount("LoyaltyAddition");
    line.LoyaltyBasis = last.Current().Text("LoyaltyBasedOn");
}

void FollowPlan(const LineTable& table, Row row)
{
    if (!table.Woke(row, {"PlanInternalNo", "CommencementDate"})) return;
    if (row.Woke("PlanInternalNo")) {
        PlanLine line = table.Read(row);
        if (line.PlanInternalNo) {
            CheckPlan(line);
            Refuse(!line.HolderInternalNo, "Life Assured must be entered", "HolderInternalNo");
            Refuse(!line.HolderBirthDate.isValid(), "Birth date of " + GetMemberName(line.HolderInternalNo) + " is not entered in Member record");
            Refuse(!line.DOC.isValid(), "Comm. Date must have a value", "CommencementDate");
            Refuse(!IsOffered(PlansOnSale(line.DOC), line.PlanInternalNo),
                   "Plan " + line.Plan()->Row().PlanNo + " is not on sale on " + FormatDate(line.DOC), "PlanInternalNo");
        }
        ChoosePlan(line, line.PlanInternalNo);
        if (line.Plan() && table.isQuotation) RecallLoyalty(line);
        line.SumAssured = line.AccidentAmount = line.NCO = line.Annuity = line.Premium2 = line.ServiceTax = line.BonusRateAfterPPT = 0;
        line.TopUps = line.Withdrawals = {};
        line.SBPostpones.clear();
        table.Write(row, line);
    }
    Empty(table, row, {"Term", "PremiumPayiTerm", "Mode", "Premium", "Bonus", "MaturityAmount", "Given", "GivenAmount"});
}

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

void Store(const LineTable& table, Row row, const PlanLine& line)
{
    table.Write(row, line);
    if (line.Premium <= 0)
        Empty(table, row, {"Premium"});
    else
        row["MaturityAmount"] = line.MaturityAmount;
}

// A mode may allow less accident cover than the client wants. The next mode gives back what it took.
void FollowMode(Row row, PlanLine& line)
{
    const Money wanted = row.Has("AccidentWanted") ? row.Amount("AccidentWanted") : line.AccidentAmount;
    if (wanted <= 0 || HasRider(line, plans::accidentRider)) return;
    row["AccidentWanted"] = wanted;
    line.AccidentAmount = std::min(wanted, AccidentLimit(line));
}

// The extra premium is that of a year, whatever the mode. It is kept whole, since its instalments are rounded.
void ShareOutExtra(Row row, PlanLine& line)
{
    if (row.Woke("Mode") && row.Has("ExtraOfYear") && !line.Mode.isEmpty())
        line.ExtraPremium = RoundAmount(row.Amount("ExtraOfYear") / GetInstalmentsInYears(line.Mode, 1));
}

// What follows from the changed columns before the line is priced.
void FollowTerms(const LineTable& table, Row row, PlanLine& line)
{
    const plans::TDMPlan& plan = *line.Plan();
    if (table.Woke(row, {"Term", "PremiumPayiTerm", "Mode"})) line.AdvanceInstallment.clear();
    if (row.Woke("Term")) line.SBPostpones.clear();
    if (table.isQuotation && table.Woke(row, ofPremium)) line.TopUps = line.Withdrawals = {};    // They were planned for the terms before.
    if (row.Woke("SumAssured") || row.Woke("HolderInternalNo")) {
        const int objection = table.isQuotation && line.SumAssured > 0 ? plan.CheckSumAssured(line) : 0;
        if (objection) Refuse(true, GetUnderwritingRemark(objection), "SumAssured");
        SetSum(line, line.SumAssured);
        row["AccidentWanted"] = line.AccidentAmount > 0 || plan.Row().AccidentDeathBenefit < 1 ? line.AccidentAmount : line.SumAssured;
        if (line.SumAssured == 0 && plan.traits.switches.FNoRiders) line.Riders.clear();
    } else if (table.Woke(row, ofTerms)) {
        SetBonusRates(line);
    }
    if (row.Woke("AccidentAmount")) row["AccidentWanted"] = line.AccidentAmount;
    if (row.Woke("Mode")) FollowMode(row, line);
    ShareOutExtra(row, line);
    if (line.AccidentAmount > 0) std::erase_if(line.Riders, [](const plans::TRider& rider) { return rider.RiderInternalNo == plans::accidentRider; });
    if (HasTerms(line) && table.Woke(row, {"Term", "PremiumPayiTerm", "Mode", "SumAssured"})) table.isQuotation ? RaiseRiders(line) : CutRiders(line);
}

bool IsTyped(Row row, const char* column) { return row.Woke(column) && row.Has(column); }

// How much was typed is kept beside the line, since the line may get a little less: what changes later starts from the typed amount again.
void KeepTyped(Row row)
{
    for (const auto& [column, given] : {std::pair{"SumAssured", Given::Sum}, {"Premium", Given::Premium}, {"MaturityAmount", Given::Maturity}})
        if (IsTyped(row, column)) {
            row["Given"] = int(given);
            row["GivenAmount"] = row.Value(column);
        }
}

// The figure from which the line is priced. A pension follows the one that was typed last. Any other line follows its sum, which a premium or
// a maturity amount finds when it is typed. None: sum and premium stand beside each other, as they were typed or stored.
std::optional<Given> WhatLeads(const LineTable& table, Row row, const PlanLine& line)
{
    const plans::TDMPlan& plan = *line.Plan();
    if (IsPension(plan)) return Given(row.Int("Given"));
    // In a unit-linked plan the sum goes by the premiums of a year.
    const bool choosesPremium = plan.traits.unitLinked && Given(row.Int("Given")) == Given::Premium && row.Has("GivenAmount");
    if (choosesPremium && row.Woke("Mode")) return Given::Premium;
    if (table.Woke(row, ofPremium)) return Given::Sum;
    if (!table.isQuotation && !plan.traits.unitLinked) return {};
    return IsTyped(row, "Premium") ? std::optional(Given::Premium) : IsTyped(row, "MaturityAmount") ? std::optional(Given::Maturity) : std::nullopt;
}

std::optional<PlanLine> PriceFrom(Given given, Row row, PlanLine line)
{
    if (!HasTerms(line)) return {};
    if (given == Given::Premium) line.Premium = row.Amount("GivenAmount");
    if (given == Given::Maturity) line.MaturityAmount = row.Amount("GivenAmount");
    std::optional<PlanLine> priced = Price(line, given);
    // Health plans find no sum for a premium. Theirs is the price of the benefits chosen.
    return priced || given != Given::Premium || IsPension(*line.Plan()) ? priced : Price(line);
}

// The user has emptied the figure that a pension was worked out from: nothing is known of it any more.
bool IsEmptied(Row row)
{
    const char* const given = std::array{"SumAssured", "Premium", "Annuity", "MaturityAmount"}[size_t(row.Int("Given"))];
    return row.Woke(given) && !row.Has(given) && row.Has("GivenAmount");
}

void PriceLine(const LineTable& table, Row row)
{
    const bool termsChanged = table.Woke(row, ofPremium);
    if (!termsChanged && !IsTyped(row, "Premium") && !IsTyped(row, "MaturityAmount") && !table.Woke(row, ofMaturity)) return;
    PlanLine line = table.Read(row);
    if (!line.Plan()) return;
    if (IsPension(*line.Plan()) && IsEmptied(row)) {
        Empty(table, row, {"SumAssured", "Premium", "NCO", "Annuity", "MaturityAmount", "Given", "GivenAmount"});
        return;
    }
    KeepTyped(row);
    FollowTerms(table, row, line);
    const std::optional<Given> given = WhatLeads(table, row, line);
    // A premium that was typed for want of a rate, before the terms were complete, was meant for these terms.
    const bool completes = row.Bit("LackedTerms") && !row.Woke("SumAssured");
    if (const std::optional<PlanLine> priced = given ? PriceFrom(*given, row, line) : std::nullopt)
        line = *priced;
    else
        termsChanged && !completes ? ClearPrice(line) : KeepPrice(line);
    row["LackedTerms"] = !HasTerms(line);
    Store(table, row, line);
}

// The columns that are shown and not stored.
void ShowFigures(const LineTable& table, Row row)
{
    PlanLine line = table.Read(row);
    row["PremiumWithSTax"] = line.Premium > 0 ? QVariant::fromValue(line.Premium + line.ServiceTax) : QVariant();
    const QString options = OptionText(line, table.NamesLives()).replace(" \r", ", ").replace('\r', ", ").trimmed();
    row["Options"] = options.isEmpty() && line.Plan() ? "..." : options;    // The dots show that the cell is a button.
    if (row.IsChanged() || !table.Has("OptionDetail")) table.Describe(row, line);
    if (!row.Has("ExtraOfYear")) row["ExtraOfYear"] = GetAnnualisedAmount(line.Mode, line.ExtraPremium);
    if (!line.Plan() || line.Premium <= 0) return;
    if (!table.Has("Bonus") && row.Value("Bonus").isNull()) {
        SetBonusRates(line);
        row["Bonus"] = line.BonusRate;
    }
    if (!table.Has("MaturityAmount") && row.Value("MaturityAmount").isNull())
        row["MaturityAmount"] = IsPension(*line.Plan()) ? line.Annuity : MaturityOf(line);
}

// Prices the line after a change that no rule has seen. A premium that was typed for want of a rate stays.
void PriceAndStore(const LineTable& table, Row row, PlanLine line, bool hadRate)
{
    if (const std::optional<PlanLine> priced = PriceFrom(WhatLeads(table, row, line).value_or(Given::Sum), row, line))
        line = *priced;
    else
        hadRate ? ClearPrice(line) : KeepPrice(line);
    row.In().Quietly([&] {
        Store(table, row, line);
        table.Describe(row, line);
    });
}

// The part of the premium that is chosen in the option dialog.
Money PremiumForOptions(const PlanLine& line)
{
    Money part = line.ExtraPremium;
    if (line.Plan()->traits.ridersInPremium)
        for (const plans::TRider& rider : line.Riders) part += rider.RiderPremium;
    return part;
}

// Only what the user has changed is written, so that the figures of an old line never replace the plan's.
void StoreFunds(const PlanLine& line, const std::vector<PlanLine::Fund>& before)
{
    using Fund = PlanLine::Fund;
    if (line.Funds == before) return;
    RecordSet stored(Db(), "select * from PlanNAVReturn where PlanInternalNo = :plan", "PlanNAVReturn");
    stored.Open({{"plan", line.PlanInternalNo}});
    for (size_t i = 0; i < before.size(); ++i) {
        const Fund& fund = line.Funds[i];
        const Row row = stored.Find({{"FundInternalNo", fund.FundInternalNo}});
        if (!row) continue;
        for (const auto& [column, figure] : {std::pair{"NAV", &Fund::NAV},
                                             {"AnnualReturn", &Fund::AnnualReturn},
                                             {"AnnualReturn2", &Fund::AnnualReturn2},
                                             {"AnnualReturn3", &Fund::AnnualReturn3},
                                             {"AnnualReturn4", &Fund::AnnualReturn4}})
            if (fund.*figure != before[i].*figure) row[column] = fund.*figure;
        if (!std::ranges::equal(line.Funds, before, {}, &Fund::Selected, &Fund::Selected)) row["DefaultFund"] = fund.Selected;
    }
    Db().ApplyUpdatesInTransaction({&stored});
}
}

void EditOptions(const LineTable& table, Row row, Screens& screens)
{
    PlanLine line = table.Read(row);
    CheckPlan(line);
    if (table.people) line.People = table.people(row);
    if (line.Plan()->traits.unitLinked) line.Funds = FundsOf(line);
    const PlanLine before = line;
    if (!EditPlanOptions(line, screens)) return;
    StoreFunds(line, before.Funds);
    for (const PlanLine::Fund& fund : line.Funds)
        if (fund.Selected)
            std::tie(line.NAV, line.AnnualReturn, line.AnnualReturn2, line.AnnualReturn3, line.AnnualReturn4) =
                std::tie(fund.NAV, fund.AnnualReturn, fund.AnnualReturn2, fund.AnnualReturn3, fund.AnnualReturn4);
    if (line.SumAssured != before.SumAssured) SetSum(line, line.SumAssured);
    const bool hadRate = Price(before).has_value();
    if (!hadRate && line.Premium > 0) line.Premium += PremiumForOptions(line) - PremiumForOptions(before);    // It was typed.
    PriceAndStore(table, row, line, hadRate);
    if (line.ExtraPremium != before.ExtraPremium) row.In().Quietly([&] { row["ExtraOfYear"] = QVariant(); });    // Another one was typed.
}

void Reprice(const LineTable& table, Row row)
{
    if (const PlanLine line = table.Read(row); line.Plan()) PriceAndStore(table, row, line, HasRates(*line.Plan()));
}

std::vector<entity::Rule> LineRules(const LineTable& table)
{
    const auto rule = [&](const QStringList& when, void (*then)(const LineTable&, Row)) {
        return entity::Rule{when, [&table, then](Row row) { then(table, row); }};
    };
    std::vector<entity::Rule> rules{
        rule({table.name}, StartLine), rule({table.name}, CheckNumbers), rule(table.When({"CommencementDate", "HolderInternalNo"}), FollowHolder),
        rule(table.When({"CommencementDate"}), OfferPlans), rule(table.When({"PlanInternalNo", "CommencementDate"}), FollowPlan)};
    for (const entity::Rule& offer : OfferRules(table)) rules.push_back(offer);
    rules.push_back(rule({table.name}, PriceLine));
    rules.push_back(rule({table.name}, ShowFigures));
    return rules;
}

}
