#pragma once
#include "presentations/goals/Wish.h"

// What the goals build their proposals from. Nothing here runs a query. A line that the tariff can't price is refused by its name.
namespace goals {

using lines::PlanLine;
using Proposal = std::vector<PlanLine>;

const plans::TDMPlan& PlanOf(int planNo);

// A line that the life proposes himself from the goal's date on, with yearly premiums or a single one, and without a sum yet. The accident
// cover that he has in `before` counts against his limit.
PlanLine NewLine(const Wish& wish, const Person& life, int plan, int term, int ppt, const Proposal& before = {});
PlanLine ProposedBy(PlanLine line, const Person& proposer);
PlanLine PaidOutOver(PlanLine line, int years);    // The maturity amount comes in so many yearly instalments.

// The line with a sum, the most accident cover that is wanted and allowed, and its price.
PlanLine WithSum(PlanLine line, Money sum);
PlanLine WithSumAtLeast(const PlanLine& line, Money sum);    // The first sum on sale from there on.
PlanLine WithLeastSum(const PlanLine& line);
PlanLine ForMaturity(PlanLine line, Money amount);                  // The first sum that yields so much.
PlanLine ForPremiumWithTax(const PlanLine& line, Money premium);    // The largest sum that costs no more, or the least one.
// Pure cover on the life assured, for this sum or the next one on sale: plan 822, or plan 823 for a large sum.
int CoverPlanFor(Money sum);
PlanLine TermCover(const Wish& wish, Money sum, int term, int ppt);

Money TaxPercent(const PlanLine& line);        // Of the first year.
Money PremiumWithTax(const PlanLine& line);    // Of the whole first year, whatever mode the user has given the line.
Money GetPremiumWithTax(const Proposal& proposal);
Money TotalMaturity(const Proposal& proposal);
const PlanLine* FindLine(const Proposal& proposal, int plan);    // The first one of that plan, or null.
// The first and the last year in which the policies of that plan pay what they mature for; `usual` without such a policy.
plans::Years MaturityYears(const Proposal& proposal, int plan, plans::Years usual);
// Premiums and benefits of all lines, added up by year.
std::vector<plans::TCashFlow> YearlyFlows(const Proposal& proposal);
// The least that a year brings, of those that bring anything; if `net`, after that year's premiums. 0 if no year does.
Money GetMinimumYearlyReturn(const Proposal& proposal, bool net = true);

int FirstOf(const std::vector<int>& list);                            // 0 for an empty list.
int LargestUpTo(const std::vector<int>& list, int most = INT_MAX);    // 0 if there is none.

// A row of policies that mature one after the other, the longest first. Each pays the income, and the premiums of the longer ones.
struct Rung {
    int term, instalments;
    Money income{};    // 0: the plan's least sum.
};
Proposal BuildLadder(const Wish& wish, int plan, const std::vector<Rung>& rungs);

}
