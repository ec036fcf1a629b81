/*
 * Works out the yearly tables of a stored older combination. CalculateCombination loads the
 * record, turns its detail rows into illustration lines and has them illustrated, then passes the
 * yearly figures to the retirement or the children's builder. Both builders set what is required
 * in each year and use AddYear to place it in the deferment or the annuity table.
 */
#include "presentations/goals/OlderCombination.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "platform/entity/EntityModule.h"

namespace goals {
namespace {

std::vector<illustration::Line> LinesOf(Row combination)
{
    std::vector<illustration::Line> all;
    for (const Row& row : combination.Lines(olderLines.name).Rows()) {
        illustration::Line line{olderLines.Read(row), combination.Amount("IncomeTaxRebate")};
        line.BonusIncreaseRate = 0;
        // A period of 0 or 1 leaves mode and option as they were read.
        if (line.InstallmentPeriod > 1) {
            line.InstallmentMode = "Y";
            line.InstallmentOption = "A";
        }
        all.push_back(line);
    }
    // Stable, so lines of the same plan keep the order of their stored rows.
    std::ranges::stable_sort(all, {}, &illustration::Line::PlanInternalNo);
    return all;
}

// Tax saved counts while the client pays in, and no longer once he lives on the returns.
void AddYear(CombinationTables& tables, CombinationYear year, bool isPayout)
{
    // With a return of 50,000, an annual premium of 30,000 and a net premium of 21,000, a
    // deferment year leaves 29,000 and a payout year 20,000. A premium above the return gives 0,
    // not a negative figure.
    year.ReturnInHand = std::max(year.LicReturn - (isPayout ? year.AnnualPremium : year.NetPremium), Money());
    (isPayout ? tables.annuity : tables.deferment).push_back(year);
}

void BuildRetirementTables(Row inputs, CombinationTables& tables)
{
    const int from = inputs.Int("RetirementAge");
    for (const illustration::YearRow& row : tables.figures.Years) {
        CombinationYear year{row};
        if (row.Age >= from && row.Age <= inputs.Int("AnnuityUpto")) year.ActualRequired = inputs.Amount("Annuity");
        // Adds inflation once for each year since retirement. With retirement at 60, an annuity of
        // 100,000 and a rate of 5, age 60 needs 100,000, age 61 needs 105,000 and age 62 needs
        // 110,250. MinimumPolicy keeps it level.
        for (int age = from; age < row.Age && !inputs.Bit("MinimumPolicy"); ++age)
            year.ActualRequired = Percent(year.ActualRequired, 100 + inputs.Amount("InflationRate"));
        AddYear(tables, year, row.Age >= from);
    }
}

void BuildChildTables(Row combination, CombinationTables& tables)
{
    std::map<int, Money> needs;
    // Events without an amount are left out, and emplace keeps the first of two events at the same
    // age.
    for (const Row& event : combination.Lines("ChildrenDetail").Rows())
        if (event.Amount("Amount") > 0) needs.emplace(event.Int("Age"), event.Amount("Amount"));
    // The age at the combination's date belongs to the first yearly row and goes up by one with
    // each further row.
    int age = GetMemberAge(false, combination.In("Children").Int("MemberInternalNo"), tables.date);
    for (const illustration::YearRow& row : tables.figures.Years) {
        CombinationYear year{row};
        year.ChildAge = age;
        // Asks contains first, because needs[age] would insert a missing age and so shift the
        // first need that the next line relies on.
        if (needs.contains(age)) year.ActualRequired = needs[age];
        // The map is sorted, so begin() is the earliest need. With needs at 18 and 21, years
        // before 18 are deferment and the rest annuity; with no needs, every year is annuity.
        AddYear(tables, year, needs.empty() || age >= needs.begin()->first);
        ++age;
    }
}

}

// Holder and proposer both come from the combination's single member.
const lines::LineTable olderLines{.name = "CombinationDetail",
                                  .columns = {{"HolderInternalNo", "Combination.MemberInternalNo"},
                                              {"ProposerInternalNo", "Combination.MemberInternalNo"},
                                              {"QuotedOn", "InsuranceTransaction.Date"},
                                              {"Installment", "InstallmentPeriod"}},
                                  .key = "CombinationDetailInternalNo",
                                  .riders = "CombinationRider",
                                  .quoted = true};

Entity TdmCombination()
{
    return {.name = "OlderCombination",
            .caption = "Quorvane",
            .tables = {{"Combination"}, {"CombinationDetail"}, {"CombinationRider"}, {"Retirement"}, {"Children"}, {"ChildrenDetail"}},
            .document = "COB",
            .remove = ledger::spdCombination};
}

CombinationTables CalculateCombination(int key)
{
    EntityModule module(Db(), TdmCombination());
    module.FormShowRecord(key);
    const Row combination = module.Set().Current(), header = combination.In("InsuranceTransaction");
    // The date has to be set here, as BuildChildTables reads it for the child's age.
    CombinationTables tables{
        .number = header.Text("No"), .date = header.Date("Date"), .isRetirement = IsRetirement(combination.Int("CombinationPlanInternalNo"))};
    const std::vector<illustration::Line> lines = LinesOf(combination);
    Refuse(lines.empty(), "This combination has no plans");
    // Must precede the builders, which walk through figures.Years.
    tables.figures = illustration::Illustrate(lines, {.IncludeTaxBenefit = true, .MaturityInstallment = true});
    if (tables.isRetirement)
        BuildRetirementTables(combination.In("Retirement"), tables);
    else
        BuildChildTables(combination, tables);
    return tables;
}

}
