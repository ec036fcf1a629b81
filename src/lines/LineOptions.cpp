#include "core/People.h"
#include "lines/Checks.h"
#include "lines/LineGrid.h"
#include "lines/LinePrice.h"
#include "lines/Offers.h"
#include "lines/options/PlanOptions.h"
#include "plans/PutRight.h"
#include "platform/entity/FillIn.h"

// What the option dialog changes of an offered line.
namespace lines {

const entity::Table planFunds{.name = "PlanNAVReturn", .via = "PlanInternalNo"};

namespace {

// The part of the premium that is chosen in the option dialog.
Money PremiumForOptions(const PlanLine& line) { return line.ExtraPremium + line.Plan()->PaidForRiders(line); }

struct FundFigure {
    const char* column;    // of PlanNAVReturn
    Money PlanLine::Fund::*ofFund;
    Money PlanLine::*ofLine;
    bool mayBeNone = false;    // A line without further rates compares no other growth.
};
const FundFigure fundFigures[]{{"NAV", &PlanLine::Fund::NAV, &PlanLine::NAV},
                               {"AnnualReturn", &PlanLine::Fund::AnnualReturn, &PlanLine::AnnualReturn},
                               {"AnnualReturn2", &PlanLine::Fund::AnnualReturn2, &PlanLine::AnnualReturn2, true},
                               {"AnnualReturn3", &PlanLine::Fund::AnnualReturn3, &PlanLine::AnnualReturn3, true},
                               {"AnnualReturn4", &PlanLine::Fund::AnnualReturn4, &PlanLine::AnnualReturn4, true}};

Row StoredFund(RecordSet& stored, const PlanLine& line, const PlanLine::Fund& fund)
{
    return stored.Find({{"PlanInternalNo", line.PlanInternalNo}, {"FundInternalNo", fund.FundInternalNo}});
}

// The plan's funds with their assumed returns. The line's own fund is selected and has the line's figures. What the user has changed of the others
// since he opened the document is not stored yet.
std::vector<PlanLine::Fund> FundsOf(const PlanLine& line, RecordSet& changed)
{
    RecordSet rows(Db(), "select r.*, f.Name from PlanNAVReturn r join Fund f on f.FundInternalNo = r.FundInternalNo "
                         "where r.PlanInternalNo = :plan order by r.PlanNAVReturnInternalNo");
    rows.Open({{"plan", line.PlanInternalNo}});
    std::vector<PlanLine::Fund> funds;
    for (const Row& row : rows.Rows()) {
        PlanLine::Fund fund{.FundInternalNo = row.Int("FundInternalNo"), .FundName = row.Text("Name")};
        fund.Selected = fund.FundInternalNo == line.FundInternalNo;
        const Row typed = changed.IsChanged() ? StoredFund(changed, line, fund) : Row();
        for (const FundFigure& figure : fundFigures) {
            const bool isOfLine = fund.Selected && (figure.mayBeNone || line.*figure.ofLine != 0);
            fund.*figure.ofFund = isOfLine ? line.*figure.ofLine : (typed ? typed : row).Amount(figure.column);
        }
        funds.push_back(fund);
    }
    return funds;
}

// Only what the user has changed is noted, so that the figures of an old line never replace the plan's.
void NoteFunds(RecordSet& stored, const PlanLine& line, const std::vector<PlanLine::Fund>& before)
{
    if (line.Funds == before) return;
    if (!stored.IsChanged()) stored.Open();
    const bool choosesAnother = !std::ranges::equal(line.Funds, before, {}, &PlanLine::Fund::Selected, &PlanLine::Fund::Selected);
    for (size_t i = 0; i < before.size(); ++i) {
        const PlanLine::Fund& fund = line.Funds[i];
        const Row row = StoredFund(stored, line, fund);
        if (!row) continue;
        for (const FundFigure& figure : fundFigures)
            if (fund.*figure.ofFund != before[i].*figure.ofFund) row[figure.column] = fund.*figure.ofFund;
        if (choosesAnother) row["DefaultFund"] = fund.Selected;
    }
}
}

void EditOptions(const LineTable& table, Row row, Screens& screens)
{
    PlanLine line = table.Read(row);
    CheckPlan(line);
    if (table.people) line.People = table.people(row);
    RecordSet& funds = row.Lines(planFunds.name);
    if (line.Plan()->traits.unitLinked) line.Funds = FundsOf(line, funds);
    const PlanLine before = line;
    if (!EditPlanOptions(line, screens)) return;
    if (HaveSameFigures(line, before) && line.Funds == before.Funds) return;    // He has only looked at them, and a typed premium stays.
    funds.Quietly([&] { NoteFunds(funds, line, before.Funds); });
    for (const PlanLine::Fund& fund : line.Funds)
        for (const FundFigure& figure : fundFigures)
            if (fund.Selected) line.*figure.ofLine = fund.*figure.ofFund;
    if (line.SumAssured != before.SumAssured) SetSum(line, line.SumAssured);
    const bool hadRate = Price(before).has_value();
    if (!hadRate && line.Premium > 0) line.Premium += PremiumForOptions(line) - PremiumForOptions(before);    // It was typed.
    PriceAndStore(table, row, line, hadRate);
    if (line.ExtraPremium != before.ExtraPremium) row.In().Quietly([&] { row["ExtraOfYear"] = QVariant(); });    // Another one was typed.
}

void Reprice(const LineTable& table, Row row)
{
    if (const PlanLine line = table.Read(row); line.Plan()) PriceAndStore(table, row, line, HadRate(line), true);
}

void FollowRecords(const LineTable& table, Row row, const BirthDates& former)
{
    row.In().Quietly([&] {
        if (table.NamesLives()) entity::FillIn(row, "ProposerInternalNo", OwnProposer(row.Int("HolderInternalNo"), row.Date("CommencementDate")));
        PlanLine line = table.Read(row);
        if (!line.Plan()) return;
        const bool isFoundPension = IsPension(*line.Plan()) && TypedFigures(row).given != Given::Sum;    // It has no cover of its own accord.
        const auto typed = [&](const QString& column) { return row.In().host->TypedValue(row, table.Column(column)).toInt(); };
        const bool hadRate = HadRate(line, former);
        const bool hadNoCover = line.AccidentAmount == 0 && plans::UsualAccidentCover(AtFormerAge(line, former)) == 0;    // Nobody has chosen that.
        const bool keepsCover = isFoundPension || (entity::IsTyped(row, "AccidentAmount") && !hadNoCover);
        FitToAge(line, former, keepsCover, {typed("Term"), typed("PremiumPayiTerm")});
        const Allowed terms = AllowedTerms(line);
        const bool hasTerm = !terms || std::ranges::count(*terms, line.Term), hasTerms = AreTermsOffered(line);
        if (!hasTerms) line.PremiumPayingTerm = 0;    // The user has to choose them anew. Until then there is no price.
        PriceAndStore(table, row, line, hadRate, true);
        if (!hasTerms) Empty(table, row, {"PremiumPayiTerm"});
        if (!hasTerm) Empty(table, row, {"Term"});
    });
}

}
