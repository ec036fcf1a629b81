/*
 * Turns a goal's wish into priced plan lines and adds up what they cost and bring. A line starts
 * in NewLine without a sum; WithSum, WithSumAtLeast, ForMaturity or ForPremiumWithTax then settles
 * sum and price together. The builders give back a new line and leave the caller's own alone, so
 * the result must be used. The totals over a proposal expect lines that are priced already.
 * BuildLadder joins both halves, since the cost of one policy decides the size of the next.
 */
#include "presentations/goals/Build.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "lines/Price.h"
#include "plans/Rounds.h"

namespace goals {

const plans::TDMPlan& PlanOf(int planNo)
{
    // A number without a plan ends in a refusal here, so callers use the reference without a
    // check.
    const plans::TDMPlan* plan = plans::FindPlan(planNo);
    if (!plan) throw DatabaseError{"Please select plan no"};
    return *plan;
}

PlanLine NewLine(const Wish& wish, const Person& life, int plan, int term, int ppt, const Proposal& before)
{
    PlanLine line;
    line.IsQuoted = true;
    lines::ChoosePlan(line, plan);
    line.DOC = line.AsOnDate = wish.Date;
    line.HolderInternalNo = life.key;
    line.HolderBirthDate = life.born;
    line.HolderSex = life.sex;
    line.Held = life.held;
    line.Term = term;
    line.PremiumPayingTerm = ppt;
    line.Mode = ppt == 1 ? "P" : "Y";
    line.WantsAccident = wish.IncludeAccidentBenefit;
    // Cover on another life in `before` is passed over, since the limit belongs to the person.
    for (const PlanLine& other : before)
        if (other.HolderInternalNo == life.key) line.AccidentInHand.push_back({other.PlanInternalNo, other.AccidentAmount});
    return ProposedBy(std::move(line), life);
}

PlanLine ProposedBy(PlanLine line, const Person& proposer)
{
    line.ProposerInternalNo = proposer.key;
    line.ProposerBirthDate = proposer.born;
    return line;
}

PlanLine PaidOutOver(PlanLine line, int years)
{
    line.InstallmentPeriod = years;
    line.InstallmentMode = "Y";
    // A single payment needs no option. BuildLadder works out its lump sum with the same Y and A,
    // so the two must change together.
    if (years > 1) line.InstallmentOption = "A";
    return line;
}

PlanLine WithSum(PlanLine line, Money sum)
{
    lines::SetSum(line, sum);
    return lines::Priced(line);
}

PlanLine WithSumAtLeast(const PlanLine& line, Money sum)
{
    // The highest of three floors counts: the sum asked for, the plan's row and the minimum for
    // this very line. With a step of 5,000, a floor of 102,000 is cut to 100,000, which is too
    // little, so 105,000 is sold. With a step of 0 the floor itself is the sum.
    const Money least = std::max({sum, line.Plan()->Row().MinSA, line.Plan()->GetMinSA(line)});
    const Money step = line.Plan()->GetMultipleOf(), below = plans::CutTo(least, step);
    PlanLine sold = WithSum(line, step == 0 || below == least ? least : below + step);
    for (plans::Rounds rounds; step > 0 && line.Plan()->CheckMode(sold) && rounds.Go(sold.Premium);)    // The premium is too low.
        sold = WithSum(line, sold.SumAssured + step);
    return sold;
}
PlanLine WithLeastSum(const PlanLine& line) { return WithSumAtLeast(line, 0); }

PlanLine ForMaturity(PlanLine line, Money amount)
{
    if (amount <= 0) return WithLeastSum(line);
    line.MaturityAmount = amount;
    return lines::Priced(line, lines::Given::Maturity);
}

PlanLine ForPremiumWithTax(const PlanLine& line, Money premium)
{
    const PlanLine least = WithLeastSum(line);
    PlanLine paid = line;
    // Takes the tax out of the budget: at 4.5 percent, 10,450 gives 10,450 x 100 / 104.5 = 10,000.
    // Rounding can lift premium and tax together just above the budget, hence the 1 that comes off
    // next.
    paid.Premium = RoundAmount(Money::MulDiv(premium, 100, 100 + TaxPercent(line)));
    if (PremiumWithTax(paid) > premium) paid.Premium -= 1;
    return least.Premium >= paid.Premium ? least : lines::Priced(paid, lines::Given::Premium);
}

int CoverPlanFor(Money sum) { return sum <= PlanOf(822).Row().MaxSA ? 822 : 823; }

PlanLine TermCover(const Wish& wish, Money sum, int term, int ppt)
{
    PlanLine line = NewLine(wish, wish.holder, CoverPlanFor(sum), term, ppt);
    // NewLine has copied the wish for accident cover. It must be cleared before the line is
    // priced.
    line.WantsAccident = false;
    return WithSumAtLeast(line, sum);
}

Money TaxPercent(const PlanLine& line) { return plans::TaxOf(line.PlanInternalNo).On({line.PlanInternalNo, 1, line.PremiumPayingTerm, line.DOC}); }

Money PremiumWithTax(const PlanLine& line) { return GetAnnualisedAmount(line.Mode, line.Premium + lines::FirstYearTax(line)); }

Money GetPremiumWithTax(const Proposal& proposal)
{
    Money total;
    for (const PlanLine& line : proposal) total += PremiumWithTax(line);
    return total;
}

Money TotalMaturity(const Proposal& proposal)
{
    Money total;
    for (const PlanLine& line : proposal) total += line.MaturityAmount;
    return total;
}

const PlanLine* FindLine(const Proposal& proposal, int plan)
{
    const auto found = std::ranges::find(proposal, plan, &PlanLine::PlanInternalNo);
    return found == proposal.end() ? nullptr : &*found;
}

plans::Years MaturityYears(const Proposal& proposal, int plan, plans::Years usual)
{
    if (!FindLine(proposal, plan)) return usual;
    // Starts inside out, so that the first matching line sets both ends. Terms of 15 and 20 years,
    // the latter paid in 5 instalments, give 15 to 24; an instalment period of 0 counts as one
    // payment.
    plans::Years years{INT_MAX, 0};
    for (const PlanLine& line : proposal) {
        if (line.PlanInternalNo != plan) continue;
        years.from = std::min(years.from, line.Term);
        years.to = std::max(years.to, line.Term + std::max(line.InstallmentPeriod, 1) - 1);
    }
    return years;
}

std::vector<plans::TCashFlow> YearlyFlows(const Proposal& proposal)
{
    std::vector<plans::TCashFlow> years;
    for (const PlanLine& line : proposal)
        for (const plans::TCashFlow& flow : PlanOf(line.PlanInternalNo).FillPlanSummary(line)) {
            // A year runs from the date of the flow that opened it up to the day before its
            // anniversary, not by the calendar. The years stand in the order in which they were
            // opened, so callers can't rely on sorted dates.
            const auto year = std::ranges::find_if(years, [&](const auto& y) { return y.Date <= flow.Date && flow.Date < y.Date.addYears(1); });
            if (year == years.end()) {
                years.push_back(flow);
                continue;
            }
            year->Premium += flow.Premium;
            year->Benefit += flow.Benefit;
        }
    return years;
}

Money GetMinimumYearlyReturn(const Proposal& proposal, bool net)
{
    Money least;
    // A least of 0 means that no year has counted yet. Years that bring 40,000 and 45,000 give
    // 40,000; one whose premiums eat up its benefit is left out and doesn't pull the result to 0
    // or below.
    for (const plans::TCashFlow& year : YearlyFlows(proposal))
        if (const Money brings = year.Benefit - (net ? year.Premium : Money()); brings > 0 && (least == 0 || brings < least)) least = brings;
    return least;
}

int FirstOf(const std::vector<int>& list) { return list.empty() ? 0 : list.front(); }

int LargestUpTo(const std::vector<int>& list, int most)
{
    int largest = 0;
    for (const int number : list)
        if (number <= most) largest = std::max(largest, number);
    return largest;
}

Proposal BuildLadder(const Wish& wish, int plan, const std::vector<Rung>& rungs)
{
    Proposal ladder;
    Money premiums;
    for (const Rung& rung : rungs) {
        const int ppt = LargestUpTo(PlanOf(plan).GetPPTList(wish.Age(wish.holder), rung.term, wish.Date));
        const PlanLine line = NewLine(wish, wish.holder, plan, rung.term, ppt ? ppt : rung.term, ladder);
        // The longer policies still cost their premiums when this one matures, so it must bring
        // those as well. With an income of 100,000 and a first policy that costs 20,000 a year,
        // the second is built for 120,000. This is why the longest rung must come first.
        const Money yearly = rung.income + premiums;
        const Money maturity = rung.instalments > 1 ? GetLumpSumForInstalments(rung.instalments, u"Y", u"A", yearly) : yearly;
        ladder.push_back(PaidOutOver(rung.income > 0 ? ForMaturity(line, maturity) : WithLeastSum(line), rung.instalments));
        premiums += PremiumWithTax(ladder.back());
    }
    return ladder;
}

}
