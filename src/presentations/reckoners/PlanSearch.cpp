#include "presentations/reckoners/PlanSearch.h"
#include "lines/Price.h"
#include "plans/Rounds.h"
#include "platform/system/Today.h"

namespace presentations {
namespace {
using illustration::Line;
using plans::TDMPlan;

std::optional<Line> Accepted(const TDMPlan& plan, Line line, lines::Given given)
{
    std::optional<lines::PlanLine> priced;
    try {
        priced = lines::Price(line, given);
    } catch (const DatabaseError&) {    // The plan's least sum costs more than the budget.
    }
    if (!priced || priced->SumAssured < plan.Row().MinSA || plan.CheckSumAssured(*priced) || plan.CheckMode(*priced)) return {};
    static_cast<lines::PlanLine&>(line) = *priced;
    return line;
}

std::optional<Line> PriceSumAssured(const TDMPlan& plan, Line line, Money sum)
{
    if (plan.Row().MaxSA > 0 && sum > plan.Row().MaxSA) return {};
    lines::SetSum(line, sum);
    return Accepted(plan, line, lines::Given::Sum);
}

std::optional<Line> FitSumAssuredToPremium(const TDMPlan& plan, Line line, Money budget)
{
    line.Premium = budget;
    const std::optional<Line> fitted = budget > 0 ? Accepted(plan, line, lines::Given::Premium) : std::nullopt;
    const Money most = plan.Row().MaxSA;
    return fitted && most > 0 && fitted->SumAssured > most ? PriceSumAssured(plan, line, most) : fitted;
}

std::optional<Line> FindSmallestAcceptedSumAssured(const TDMPlan& plan, const Line& line, Money from)
{
    const plans::tariff::InsurancePlan& row = plan.Row();
    plans::Rounds rounds;
    for (Money sum = std::max(row.MinSA, std::min(from, row.MaxSA)); sum <= row.MaxSA && row.MaxSA > 0 && rounds.Go(sum);
         sum += row.MultipleOf > 0 ? row.MultipleOf : 10'000) {
        if (const auto priced = PriceSumAssured(plan, line, sum)) return priced;
        Line bare = line;
        bare.SumAssured = sum;
        if (sum > 0 && !lines::HasRate(plan, bare)) break;
    }
    return {};
}

}

Line LineOfHolder(const Wish& wish)
{
    Line line;
    line.HolderInternalNo = line.ProposerInternalNo = line.JointHolderInternalNo = wish.holder;
    line.DOC = line.AsOnDate = Today();
    line.IncomeTaxSlab = wish.taxSlab;
    plans::LoadLives(line);
    line.Held = plans::HeldPolicies(line);
    return line;
}

std::optional<Line> BestLineOf(const TDMPlan& plan, const Wish& wish, const Line& holder)
{
    Line line = holder;
    lines::ChoosePlan(line, plan.traits.planNo);
    line.SurvivalBenefitOption = plan.traits.defaultOption;
    line.WantsAccident = wish.withAccident || plan.Row().InBuiltAccident;
    std::vector<int> terms = plan.GetTermList(line.Age(), line.DOC);
    if (!std::ranges::count(terms, wish.maxTerm)) return {};
    std::erase_if(terms, [&](int term) { return term > wish.maxTerm; });
    std::ranges::sort(terms, std::greater());
    for (const int term : terms) {
        std::vector<int> ppts = plan.GetPPTList(line.Age(), term, line.DOC);
        std::ranges::sort(ppts, std::greater());
        for (const int ppt : ppts) {
            line.Term = term;
            line.PremiumPayingTerm = ppt;
            line.Mode = ppt == 1 ? "P" : wish.mode;
            if ((line.Mode == "P") != (ppt == 1) || plans::Rows<plans::tariff::Mode>(plan.traits.planNo, line.Mode).empty()) continue;
            std::optional<Line> found = wish.sum > 0 ? PriceSumAssured(plan, line, wish.sum) : FitSumAssuredToPremium(plan, line, wish.premium);
            if (!found && wish.orSmallest) found = FindSmallestAcceptedSumAssured(plan, line, wish.sum);
            if (found) return found;
        }
    }
    return {};
}

}
