/*
 * Holds what the goals have in common: the rules for a wish, the way from wish to proposal, and
 * the form in which a goal is stored and told to the client. Validate comes first, because the
 * later steps count on known birth dates. Calculate then asks the particular goal for its
 * policies, directly for an amount or through the search of Fit for a budget. Keep turns wish and
 * proposal into members and needs, and NeedsOnPaper starts from what Keep gives. A broken rule
 * ends in an exception, so nothing here reports failure by its return value.
 */
#include "presentations/goals/Goal.h"
#include "platform/data/Show.h"

namespace goals {

StoredGoal::Need& StoredGoal::PayYearly(int fromAge, int uptoAge)
{
    // The first need must exist already; Keep adds it before it calls KeepNeeds. The reference
    // holds until another need is added.
    Need& need = needs[0];
    need.PaymentType = "A";
    need.RequiredAtAge = fromAge;
    need.UptoAge = uptoAge;
    return need;
}

void Goal::Validate(const Wish& wish) const
{
    // The date goes first, because the ages in the next check are counted on it.
    CheckDate(wish);
    CheckPeople(wish);
    CheckAmount(wish);
}

void Goal::CheckPeople(const Wish& wish) const
{
    CheckHolder(wish);
    CheckAges(wish, row.entryAges);
}

Proposal Goal::Calculate(const Wish& given) const
{
    Wish wish = given;
    wish.IncludeAccidentBenefit &= row.allowsAccident;
    // An amount takes precedence, and the budget is then not looked at.
    Proposal proposal = wish.Amount > 0 ? ForAmount(wish, wish.Amount) : ForBudget(wish);
    Refuse(proposal.empty(), "Unable to compute Combination");
    return proposal;
}

Proposal Goal::ForBudget(const Wish& wish) const
{
    return Fit{.build = [&](Money amount) { return ForAmount(wish, amount); },
               .amountOf = [&](const Proposal& proposal) { return OutcomeOf(wish, proposal).ComputedReturn; },
               .steps = row.steps}
        .To(wish.PremiumBudget);
}

Outcome Goal::OutcomeOf(const Wish&, const Proposal& proposal) const { return {GetMinimumYearlyReturn(proposal), GetPremiumWithTax(proposal)}; }

StoredGoal Goal::Keep(const Wish& wish, const Proposal& proposal) const
{
    // The head of the family is the life assured, unless the second person is the proposer; then
    // the two letters change places.
    const bool holderIsHead = row.second != GoalRow::Proposer;
    StoredGoal stored;
    stored.members.push_back({wish.holder.key, holderIsHead ? "H" : "C", wish.RequiredRiskCover, wish.IncomeTaxSlab});
    if (row.second != GoalRow::Nobody) stored.members.push_back({wish.second.key, holderIsHead ? "C" : "H"});
    stored.needs.push_back({.MemberInternalNo = wish.holder.key, .ExpectedCost = wish.Amount});
    KeepNeeds(wish, proposal, stored);
    return stored;
}

std::vector<StoredGoal::Need> Goal::NeedsOnPaper(const Wish& wish, const Proposal& proposal) const
{
    std::vector<StoredGoal::Need> needs = Keep(wish, proposal).needs;
    if (needs.size() == 1 && needs[0].ExpectedCost == 0) needs[0].ExpectedCost = OutcomeOf(wish, proposal).ComputedReturn;
    if (row.second != GoalRow::Child) return needs;
    for (StoredGoal::Need& need : needs) {    // The parent's age is stored, but it is the child that studies or marries.
        need.MemberInternalNo = wish.second.key;
        // Moves the age from the parent's to the child's: with a parent of 35 and a child of 5, a
        // stored 48 becomes 48 + 5 - 35 = 18.
        need.RequiredAtAge += wish.Age(wish.second) - GetHolderAge(wish);
    }
    return needs;
}

void Goal::CheckDate(const Wish& wish) const
{
    Refuse(!wish.Date.isValid(), "Date must be entered", "Date");
    // A goal without an earliest date passes here, since an invalid QDate sorts before every valid
    // one.
    Refuse(wish.Date < row.earliest, "Date must be >= " + FormatDate(row.earliest), "Date");
}

void Goal::CheckEntered(const Person& person, const QString& message, const QString& field)
{
    Refuse(!person.key, message, field);
    Refuse(!person.born.isValid(), "The birth date of " + person.name + " is not known", field);
}

void Goal::CheckChild(const Wish& wish, const QString& message)
{
    CheckEntered(wish.second, message, "SecondInternalNo");
    Refuse(wish.second.born > wish.Date, "Age of Child must be entered", "SecondInternalNo");    // It isn't born yet.
}

void Goal::CheckHolder(const Wish& wish) { CheckEntered(wish.holder, "Policy Holder Name Must be entered", "HolderInternalNo"); }

void Goal::CheckAges(const Wish& wish, plans::Years ages) const
{
    // The lower limit goes by completed years, whatever way the goal counts ages: at 17 years and
    // 8 months the nearer birthday gives 18, yet a limit of 18 refuses. The upper limit goes by
    // the goal's own count.
    Refuse(wish.holder.born > wish.Date || wish.AgeLastBirthday(wish.holder) < ages.from,
           row.tooYoung.isEmpty() ? QString("Age of Policy Holder must be >= %1 yrs").arg(ages.from) : row.tooYoung, "HolderInternalNo");
    Refuse(GetHolderAge(wish) > ages.to, QString("Age of Policy Holder must be <= %1 yrs").arg(ages.to), "HolderInternalNo");
}

plans::Years Goal::EntryAgesOf(int plan) { return plans::HasRates(PlanOf(plan)) ? PlanOf(plan).GetEntryAges() : plans::Any; }

void Goal::CheckAmount(const Wish& wish) const { Refuse(wish.Amount <= 0 && wish.PremiumBudget <= 0, row.noAmount, "Amount"); }

void Goal::CheckOffered(int age, const std::vector<int>& offered, const QString& what, const QString& field)
{
    if (std::ranges::count(offered, age)) return;
    // Must come before minmax, which has no defined result for an empty list.
    Refuse(offered.empty(), "Unable to compute Combination", field);
    const auto [least, most] = std::ranges::minmax(offered);
    throw DatabaseError{QString("%1 must be between %2 and %3").arg(what).arg(least).arg(most), field};
}

void Goal::CheckRates(const Wish& wish, int planNo, int term)
{
    const plans::TDMPlan& plan = PlanOf(planNo);
    const bool lacksRates = !plan.IsAnnuity() && !plans::HasRates(plan);
    if (lacksRates || plan.GetTermList(wish.Age(wish.holder), wish.Date).empty()) {
        const int ppt = LargestUpTo(plan.GetPPTList(wish.Age(wish.holder), term, wish.Date));
        // The line is thrown away; it is priced for the refusal that names the missing rate.
        WithLeastSum(NewLine(wish, wish.holder, planNo, term, ppt ? ppt : term));    // Refuses, unless this very term has a rate.
    }
}

void Goal::Propose(Row entry, const QStringList& inputs, const QString& column, const std::function<int(int typed)>& offered)
{
    const RecordSet& set = entry.In();
    const auto woke = [&](const QString& input) { return entry.Woke(input); };
    if (!set.onlyExtra && !woke("Lives") && std::ranges::none_of(inputs, woke)) return;
    const int proposed = offered(0), typed = set.host->TypedValue(entry, column).toInt();
    // A typed number that equals the proposal counts as not typed, so the column goes on following
    // the proposal.
    const bool isTyped = typed && typed != proposed;
    if (!set.onlyExtra)    // A stored goal keeps its own.
        if (const int value = isTyped ? offered(typed) : proposed; value != entry.Int(column)) entry[column] = value ? QVariant(value) : QVariant();
    // Notes the number as typed, not what was left of it. If 20 was typed and the inputs allow 15,
    // the column shows 15, and 20 returns once they allow it again.
    set.host->NoteTyped(entry, column, isTyped ? QVariant(typed) : QVariant());
}

std::vector<int> Plus(std::vector<int> terms, int age)
{
    // Turns terms into ages at maturity: 10 and 15 years at age 35 give 45 and 50.
    for (int& term : terms) term += age;
    return terms;
}

}
