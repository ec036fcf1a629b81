/*
 * Fills the table PlanReturn with yields. RebuildPlanReturns goes through the ticked plans,
 * BuildPlanReturns runs through a plan's ages, terms and premium-paying terms, and AddCaseReturns
 * splits each combination into bands of the sum assured. For a band's lowest sum, ReturnCase makes
 * up a policy and CalcCaseYield turns its payments into a rate of return. All rows of a plan are
 * worked out before its transaction opens, which then only swaps old rows for new ones.
 */
#include "quotations/PlanReturns.h"
#include "core/Modes.h"
#include "core/Yields.h"
#include "lines/Price.h"
#include "plans/MaturityAge.h"
#include "plans/Rounds.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

QString PlansWithReturns()
{
    // The key must stay the first column, as RebuildPlanReturns reads it by position. Without
    // coalesce, a plan whose type is null would drop out, because a comparison with null is not
    // true.
    return "select PlanInternalNo, PlanNo || '   ' || PlanName from InsurancePlan where ExpiryDate is null and UseInPresentation = 1 "
           "and CompanyShortName = 'LIC' and coalesce(PlanType, '') <> 'A' and " +
           plans::PlansOfferedIn(plans::YieldTable) + " order by OrderNo";
}

namespace {
constexpr int yieldOfFunds = 10;

// The usual choices are no sums that every plan sells, so each stands for the next one that is sold.
std::vector<Money> SumBands(const plans::TDMPlan& plan, lines::PlanLine line)
{
    std::vector<Money> bands;
    const Money least = plan.GetMinSA(line), most = plan.Row().MaxSA, step = plan.GetMultipleOf();
    for (const QString& choice : plan.traits.sumChoices.split(',', Qt::SkipEmptyParts)) {
        // Rounds up to a multiple: with a step of 5000, 100000 stays and 101000 becomes 105000.
        // The 1 that is taken off keeps an exact multiple from moving up a step.
        line.SumAssured = plans::CutTo(std::max(Money::FromText(choice.trimmed()), least) - 1, step) + step;
        // A maximum of 0 means no limit. The loop ends here instead of skipping, so the choices
        // have to ascend.
        if (most != 0 && line.SumAssured > most) break;
        const Money sold = lines::NextSold(plan, line, step).value_or(line.SumAssured);    // Health plans check their members' sums.
        if (bands.empty() || sold > bands.back()) bands.push_back(sold);
    }
    return bands;
}

// Each row is age, plan, term, premium-paying term, mode, the two ends of the band, and the yield.
void AddCaseReturns(const plans::TDMPlan& plan, int age, int term, int ppt, std::vector<QVariantList>& rows)
{
    const int planNo = plan.traits.planNo;
    const QString mode = ppt > 1 ? "Y" : "P";
    const auto add = [&](Money from, Money to, Money yield) {
        const auto end = [](Money sum) { return sum > 0 ? QVariant::fromValue(sum) : QVariant(); };
        rows.push_back({age, planNo, term, ppt, mode, end(from), end(to), QVariant::fromValue(std::max(yield, Money()))});
    };
    if (plan.traits.unitLinked) return add(0, 0, yieldOfFunds);
    const std::vector<Money> bands = SumBands(plan, ReturnCase(planNo, age, term, ppt, mode, 0));
    // A band ends one step below the next: 100000 and 200000 with a step of 5000 give 100000 to
    // 195000, and 200000 with an open end, stored as null. A band without a premium leaves a gap
    // that its neighbour does not cover.
    for (size_t i = 0; i < bands.size(); ++i)
        if (const std::optional<Money> yield = CalcCaseYield(ReturnCase(planNo, age, term, ppt, mode, bands[i])))
            add(bands[i], i + 1 < bands.size() ? bands[i + 1] - plan.GetMultipleOf() : Money(), *yield);
}
}

lines::PlanLine ReturnCase(int plan, int age, int term, int premiumPayingTerm, const QString& mode, Money sum)
{
    // The steps below keep their order, since each helper gets the line only as far as it is
    // filled by then.
    lines::PlanLine line;
    lines::ChoosePlan(line, plan);
    line.DOC = line.AsOnDate = Today();
    line.HolderBirthDate = line.DOC.addYears(-age);
    line.Term = term;
    line.PremiumPayingTerm = premiumPayingTerm;
    plans::FindMaturityAge(line);
    line.Mode = mode;
    line.SumAssured = sum;
    if (line.Plan()->traits.switches.FMultiMember)
        line.Members = {{.BirthDate = line.HolderBirthDate, .Relationship = "P", .SumAssured = sum, .Sex = "M"}};
    lines::SetBonusRates(line);
    return line;
}

std::optional<Money> CalcCaseYield(const lines::PlanLine& line)
{
    const plans::TDMPlan& plan = *line.Plan();
    Money premium = plan.CalcPremiumWithWorking(line);
    if (premium <= 0) return {};
    const std::vector<int> changes = plan.traits.switches.FUsesRatePeriods ? plan.GetApplicableYearList() : std::vector<int>();
    plans::BenefitArgs then = line;
    std::vector<Money> flows;
    // Flow 0 is the start and the last flow falls on maturity. A term of 3 with 1000 a year paid
    // for 2 years gives -1000, -1000, 0 and the maturity value, unless the plan pays out in
    // between.
    for (int year = 0; year <= line.Term; ++year) {
        if (year > 0 && std::ranges::count(changes, year + 1)) premium = plan.CalcPremiumWithWorking(line, year + 1);
        then.AsOnDate = line.DOC.addYears(year);
        then.FUP = line.Mode == "P" ? then.AsOnDate : GetNextDueDate(line.Mode, line.DOC, then.AsOnDate);
        const Money benefit = plan.traits.periodicPayouts || year == line.Term ? plan.CalcMaturityValue(then) : Money();
        flows.push_back(benefit - (year < line.PremiumPayingTerm ? GetAnnualisedAmount(line.Mode, premium) : Money()));
    }
    return InternalRateOfReturn(flows, 2).value_or(0);
}

int BuildPlanReturns(int planNo)
{
    std::vector<QVariantList> rows;
    if (const plans::TDMPlan* plan = plans::FindPlan(planNo)) {
        const plans::Years ages = plan->GetEntryAges();
        Progress progress(Tr("Process Plan : ") + plan->Row().PlanNo, ages.to - ages.from + 1);
        for (int age = ages.from; age <= ages.to; ++age, progress.Step())
            for (const int term : plan->GetTermList(age, Today()))
                for (const int ppt : plan->GetPPTList(age, term, Today())) AddCaseReturns(*plan, age, term, ppt, rows);
    }
    Db().Transaction([&] {
        // Runs even if there are no new rows, so a plan that lost its rates keeps no old yields.
        Db().Run("delete from PlanReturn where PlanInternalNo = :plan", {{"plan", planNo}});
        if (rows.empty()) return;
        int key = Db().GetNextId("PlanReturn", int(rows.size()));
        for (QVariantList& row : rows) row << key++;
        Db().Insert("PlanReturn", {"Age", "PlanInternalNo", "Term", "PPT", "Mode", "FromSA", "ToSA", "IRR", "PlanReturnInternalNo"}, rows);
    });
    Db().Tell({"PlanReturn"});
    return int(rows.size());
}

std::set<QString> RebuildPlanReturns(const std::vector<int>& ticked)
{
    std::set<QString> unrated;
    Progress progress(Tr("Update Return"), qint64(ticked.size()));
    for (const int plan : ticked) {
        if (!BuildPlanReturns(plan)) unrated.insert(plans::PlanRow(plan).PlanNo);
        progress.Step();
    }
    // Starts false if nothing is ticked; otherwise an empty list of plans would count as complete,
    // and the deletion below would run with no plan to spare.
    bool all = !ticked.empty();
    for (QSqlQuery listed = Db().Run(PlansWithReturns()); listed.next();) all &= std::ranges::count(ticked, listed.value(0).toInt()) > 0;
    if (all) {
        Db().Run("delete from PlanReturn where not PlanInternalNo in (:plans)", {{"plans", QVariantList(ticked.begin(), ticked.end())}});
        Db().Tell({"PlanReturn"});
    }
    return unrated;
}
