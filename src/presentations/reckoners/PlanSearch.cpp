/*
 * Looks for the plans that suit a client and for the best line that each can offer for a wished
 * sum or premium. LineOfHolder loads the client once, and PlansFor and BestLineOf work on copies
 * of that line. BestLineOf tries the terms from the longest down and takes the first line that the
 * plan accepts. Whatever way a price is sought, it goes through Accepted, where the plan's limits
 * are checked. An answer without a line also tells whether rates were lacking.
 */
#include "presentations/reckoners/PlanSearch.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "plans/Rounds.h"
#include "platform/data/ConnectionLost.h"
#include "platform/system/Today.h"

namespace presentations {
namespace {
using illustration::Line;
using plans::TDMPlan;

// Prices the line from the side that is given, sum or premium, and returns it only if the plan
// takes its sum, mode and members. The line is a copy, so a refusal leaves the caller's line as it
// was.
std::optional<Line> Accepted(const TDMPlan& plan, Line line, lines::Given given)
{
    std::optional<lines::PlanLine> priced;
    // A lost connection is passed on, or it would look as if the plan didn't suit. Other database
    // errors count as no price.
    try {
        priced = lines::Price(line, given);
    } catch (const ConnectionLost&) {
        throw;
    } catch (const DatabaseError&) {    // The plan's least sum costs more than the budget.
    }
    if (!priced || priced->SumAssured < plan.Row().MinSA || plan.CheckSumAssured(*priced) || plan.CheckMode(*priced)) return {};
    if (!line.Members.empty() && !plan.ValidateMembers(*priced).empty()) return {};
    // Assigns only the PlanLine part, so what illustration::Line adds to it is kept.
    static_cast<lines::PlanLine&>(line) = *priced;
    return line;
}

// Has to run again whenever the line's sum changes, before the line is priced or its rate is
// looked up.
void CoverPrincipal(Line& line)
{
    for (plans::THolderDetail& member : line.Members) member.SumAssured = line.SumAssured;
}

bool IsRated(const TDMPlan& plan, Line line, Money sum)
{
    line.SumAssured = sum;
    CoverPrincipal(line);
    return lines::HasRate(plan, line);
}

// In a fund the premium comes first, in the plan's steps, and the sum follows from it.
std::optional<Line> PriceFund(const TDMPlan& plan, Line line, Money premium)
{
    line.Premium = plans::CutTo(premium, plan.GetPremiumStep(line.Mode));
    return line.Premium > 0 ? Accepted(plan, line, lines::Given::Premium) : std::nullopt;
}

std::optional<Line> PriceSumAssured(const TDMPlan& plan, Line line, Money sum)
{
    // A maximum of zero means no upper limit here.
    if (plan.Row().MaxSA > 0 && sum > plan.Row().MaxSA) return {};
    if (plan.traits.unitLinked) {
        // Prices one step of premium and scales it up. If a step of 1,000 gives 10,000, a sum of
        // 1,50,000 needs 15,000. For 1,55,500 the premium of 15,550 is cut to 15,000, which gives
        // another sum, and so there is no line.
        line.Premium = plan.GetPremiumStep(line.Mode);
        const Money sumOfStep = plan.GetMinSA(line);
        const auto fund = PriceFund(plan, line, sumOfStep > 0 ? Money::MulDiv(line.Premium, sum, sumOfStep) : Money());
        return fund && fund->SumAssured == sum ? fund : std::nullopt;
    }
    lines::SetSum(line, sum);
    CoverPrincipal(line);
    return Accepted(plan, line, lines::Given::Sum);
}

// Prices the sums that the plan sells, from the least on, until `isEnough` or the tariff ends them.
void EachSum(const TDMPlan& plan, const Line& line, Money from, const std::function<bool(const Line&)>& isEnough)
{
    const plans::tariff::InsurancePlan& row = plan.Row();
    plans::Rounds rounds;
    // With a least sum of 1,00,000, steps of 50,000 and a maximum of 2,00,000, it tries 1,00,000,
    // 1,50,000 and 2,00,000. A plan without a maximum gets no round at all. A sum that isn't
    // accepted is skipped, but the first one without a rate ends the search.
    for (Money sum = std::max(row.MinSA, std::min(from, row.MaxSA)); sum <= row.MaxSA && row.MaxSA > 0 && rounds.Go(sum);
         sum += row.MultipleOf > 0 ? row.MultipleOf : 10'000) {
        if (const auto priced = PriceSumAssured(plan, line, sum); priced && isEnough(*priced)) return;
        if (sum > 0 && !IsRated(plan, line, sum)) return;
    }
}

std::optional<Line> FitSumAssuredToPremium(const TDMPlan& plan, Line line, Money budget)
{
    if (budget <= 0) return {};
    if (plan.traits.unitLinked) return PriceFund(plan, line, budget);
    std::optional<Line> fitted;
    if (plan.traits.extraTable == plans::ListTraits::IllnessStages || !line.Members.empty()) {    // Treatment is sold in a few sums.
        // Keeps the last sum within the budget and stops at the first one above it. For premiums
        // of 4,000, 6,000 and 9,000 and a budget of 7,000, the second is taken.
        EachSum(plan, line, 0, [&](const Line& priced) {
            if (priced.Premium <= budget) fitted = priced;
            return priced.Premium > budget;
        });
        return fitted;
    }
    line.Premium = budget;
    fitted = Accepted(plan, line, lines::Given::Premium);
    // If the budget buys more than the plan's maximum, the maximum is priced instead, and part of
    // the budget stays unused.
    const Money most = plan.Row().MaxSA;
    return fitted && most > 0 && fitted->SumAssured > most ? PriceSumAssured(plan, line, most) : fitted;
}

std::optional<Line> FindSmallestAcceptedSumAssured(const TDMPlan& plan, const Line& line, Money from)
{
    std::optional<Line> smallest;
    EachSum(plan, line, from, [&](const Line& priced) {
        smallest = priced;
        return true;
    });
    return smallest;
}

}

Line LineOfHolder(const Wish& wish)
{
    Line line;
    // The client is holder, proposer and joint holder at once. This and the dates are set before
    // LoadLives and HeldPolicies, which work from the line.
    line.HolderInternalNo = line.ProposerInternalNo = line.JointHolderInternalNo = wish.holder;
    line.DOC = line.AsOnDate = Today();
    line.IncomeTaxSlab = wish.taxSlab;
    plans::LoadLives(line);
    line.Held = plans::HeldPolicies(line);
    return line;
}

std::vector<std::pair<const TDMPlan*, QString>> PlansFor(const Line& holder)
{
    // Without a birth date neither sex nor terms can rule out a plan, so both tests are left out.
    const bool isKnown = holder.HolderBirthDate.isValid();
    const QString sex = holder.HolderSex == "M" ? "ApplicableMale" : "ApplicableFemale";
    const QString offered = plans::PlansOfferedIn(plans::PlanSearch) + (isKnown ? " and " + sex + " = 1" : QString());
    QSqlQuery onSale = Db().Run("select PlanInternalNo, Category from InsurancePlan where UseInPresentation = 1 and CompanyShortName = 'LIC' "
                                "and PlanType <> 'A' and StartDate <= :today and (ExpiryDate is null or ExpiryDate >= :today) and " +
                                    offered + " order by OrderNo, PlanInternalNo",
                                {{"today", Today()}});
    std::vector<std::pair<const TDMPlan*, QString>> plans;
    while (onSale.next()) {
        const TDMPlan* plan = plans::FindPlan(onSale.value(0).toInt());
        if (!plan) continue;
        Line line = holder;
        line.PlanInternalNo = plan->traits.planNo;
        // No value and an empty list differ. Without a value the plan stays in the list, and
        // BestLineOf can report the lack of rates. An empty list means that no term is open to
        // this client, and the plan is dropped.
        const lines::Allowed terms = isKnown ? lines::AllowedTerms(line) : lines::Allowed();
        if (!terms || !terms->empty()) plans.push_back({plan, onSale.value(1).toString()});
    }
    return plans;
}

Answer BestLineOf(const TDMPlan& plan, const Wish& wish, const Line& holder)
{
    Line line = holder;
    lines::ChoosePlan(line, plan.traits.planNo);
    if (plan.traits.switches.FMultiMember)
        line.Members = {{.HolderInternalNo = line.HolderInternalNo, .BirthDate = line.HolderBirthDate, .Relationship = "P", .Sex = line.HolderSex}};
    line.WantsAccident = wish.withAccident || plan.Row().InBuiltAccident;
    const lines::Allowed offered = lines::AllowedTerms(line);
    if (!offered) return {.lacksRates = true};
    // The longest term wished for must itself be on offer. With terms of 10, 15 and 20, a wish for
    // 18 gives nothing, while one for 15 tries 15 and then 10.
    if (!std::ranges::count(*offered, wish.maxTerm)) return {};
    std::vector<int> terms = *offered;
    std::erase_if(terms, [&](int term) { return term > wish.maxTerm; });
    std::ranges::sort(terms, std::greater());
    bool isTried = false, isRated = false;
    for (const int term : terms) {
        std::vector<int> ppts = plan.GetPPTList(line.Age(), term, line.DOC);
        std::ranges::sort(ppts, std::greater());
        for (const int ppt : ppts) {
            line.Term = term;
            line.PremiumPayingTerm = ppt;
            line.Mode = ppt == 1 ? "P" : wish.mode;
            // Mode "P" goes with a single payment and with nothing else, so a wish for "P" skips
            // longer paying terms. Modes that the plan has no row for are skipped too.
            if ((line.Mode == "P") != (ppt == 1) || plans::Rows<plans::tariff::Mode>(plan.traits.planNo, line.Mode).empty()) continue;
            // A wished sum takes precedence over the premium. If neither way gives a line,
            // `orSmallest` allows the least accepted sum from the wished one upwards.
            std::optional<Line> found = wish.sum > 0 ? PriceSumAssured(plan, line, wish.sum) : FitSumAssuredToPremium(plan, line, wish.premium);
            if (!found && wish.orSmallest) found = FindSmallestAcceptedSumAssured(plan, line, wish.sum);
            if (found && plan.ValidatePolicy(*found).empty()) return {found};    // A young life may have a rate before the plan takes it.
            isTried = true;
            isRated |= plan.traits.unitLinked || IsRated(plan, line, std::max(plan.Row().MinSA, Money(1'00'000)));
        }
    }
    // Rates are lacking only if some combination was tried and none had a rate. If all were
    // skipped, the answer is simply empty.
    return {.lacksRates = isTried && !isRated};
}

}
