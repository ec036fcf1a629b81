/*
 * Plans two kinds of pension that differ in who pays for the annuity. In the first an endowment
 * policy matures and its proceeds buy an immediate annuity, so the two lines are tied by date and
 * price, and the endowment must be sized before the annuity can be bought. In the second a pension
 * policy and an endowment run side by side over one term, and the pension's annuity decides the
 * size of the endowment. Both turn policy terms into the start ages they offer, and both store the
 * income as running from that age to 100.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "lines/Offers.h"
#include "plans/MaturityAge.h"
#include "plans/Rounds.h"
#include "platform/data/Dates.h"
#include "presentations/goals/kinds/Kinds.h"

using namespace entity;

namespace goals {
namespace {

// A yearly annuity for life, whose purchase price comes back on death.
PlanLine AsPension(PlanLine line)
{
    // Mode and option are set on the copy before FindMaturityAge is given the line.
    line.AnnuityMode = "Y";
    line.AnnuityOptionInternalNo = 158;
    plans::FindMaturityAge(line);
    return line;
}

// What it pays in a year, in whatever mode.
Money AnnuityOf(const Proposal& proposal, int plan)
{
    // A proposal without such a line yields zero, so callers needn't check for it.
    const PlanLine* pension = FindLine(proposal, plan);
    return pension ? GetAnnualisedAmount(pension->AnnuityMode, pension->Annuity) : Money();
}

// An endowment policy matures a year before the income is to begin, and buys an immediate annuity.
class AkshayDhanGoal : public Goal {
public:
    using Goal::Goal;

    void Validate(const Wish& wish) const override
    {
        CheckDate(wish);
        CheckHolder(wish);
        Refuse(!wish.PlanInternalNo, "Plan No Not Selected", "PlanInternalNo");
        // The plan must be known and allowed before CheckPeople, which takes the entry ages from
        // it, and before the checks of rates, ages and terms that follow.
        Refuse(!std::ranges::count(endowments, wish.PlanInternalNo), "Invalid Plan Selected", "PlanInternalNo");
        CheckPeople(wish);
        CheckAmount(wish);
        CheckRates(wish, wish.PlanInternalNo, Term(wish));
        CheckOffered(wish.BenefitStartAge, StartAges(wish), "Benefit Start Age", "BenefitStartAge");
        Refuse(wish.PPT < 1, "Premium Paying Term must be entered", "PPT");
        // An empty list means that the plan names no paying terms, and then each value from 1 up
        // is accepted.
        if (const std::vector<int> ppts = PayingTerms(wish); !ppts.empty()) CheckOffered(wish.PPT, ppts, "Premium Paying Term", "PPT");
    }

    void CheckPeople(const Wish& wish) const override
    {
        CheckHolder(wish);
        // Without a plan there are no entry ages to hold the holder to, so only the holder is
        // checked.
        if (wish.PlanInternalNo) CheckAges(wish, EntryAgesOf(wish.PlanInternalNo));
    }

    // The annuity is bought from the maturity amount, so its price is no premium of the client's.
    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override
    {
        Proposal paid = proposal;
        if (FindEndowment(proposal)) std::erase_if(paid, [](const PlanLine& line) { return line.PlanInternalNo == annuityPlan; });
        return {AnnuityOf(proposal, annuityPlan), GetPremiumWithTax(paid)};
    }

    // Another endowment buys another annuity, unless the user has given that a price of its own.
    Proposal FollowChanges(const Proposal& before, Proposal changed) const override
    {
        const PlanLine *annuity = FindLine(before, annuityPlan), *endowment = FindEndowment(before), *other = FindEndowment(changed);
        const auto follows = std::ranges::find(changed, annuityPlan, &PlanLine::PlanInternalNo);
        if (!annuity || !endowment || !other || follows == changed.end()) return changed;
        const bool isBought = annuity->SumAssured == PriceFrom(*endowment, *annuity) && follows->SumAssured == annuity->SumAssured;
        const bool isOther = other->MaturityAmount != endowment->MaturityAmount || MaturityDate(*other) != MaturityDate(*endowment);
        if (isBought && isOther) *follows = BoughtFrom(*other, *follows);
        return changed;
    }

    Fields Inputs() const override
    {
        return {HolderField(),
                {"Plan No :", "PlanInternalNo"},
                {"Benefit Start Age :", "BenefitStartAge"},
                {"Premium Paying Term :", "PPT", If{[](Row entry) { return !entry.IsSettled("PPT"); }, true}},
                TaxSlabField("Income Tax :"),
                AccidentField(),
                AmountField("Amount Required (Yly) :"),
                BudgetField("Premium Budget (Yly) :"),
                {"", "", Fields{ReturnField(), PremiumField()}}};
    }

    void Offer(Row entry, const Wish& given) const override
    {
        // A copy, because a change of plan below must also blank the start age that the later
        // lists are built from.
        Wish wish = given;
        entry.Offer("PlanInternalNo", lines::PlansWhere("ExpiryDate is null and PlanInternalNo in (" + Endowments() + ')', {}, wish.PlanInternalNo));
        // What was entered for the former plan may not suit the new one, so it is cleared. With
        // the start age at 0 the term is negative, and PayingTerms then offers nothing until an
        // age is chosen.
        if (entry.Woke("PlanInternalNo") && wish.PlanInternalNo) {
            for (const char* column : {"BenefitStartAge", "PPT", "Amount", "Budget"}) entry[column] = QVariant();
            wish.BenefitStartAge = 0;
        }
        const bool known = wish.holder.key && wish.PlanInternalNo;
        entry.Suggest("BenefitStartAge", lines::Numbers(known ? StartAges(wish) : std::vector<int>()));
        const std::vector<int> ppts = known ? PayingTerms(wish) : std::vector<int>();
        // With no list to compare with, a typed term is left as it is. Otherwise it stays if it is
        // listed, a sole term is filled in, and anything else becomes 0.
        if (!ppts.empty())
            Propose(entry, {"HolderInternalNo", "PlanInternalNo", "BenefitStartAge", "InsuranceTransaction.Date"}, "PPT", [&](int typed) {
                return std::ranges::count(ppts, typed) ? typed : ppts.size() == 1 ? ppts[0] : 0;
            });
        entry.Offer("PPT", lines::Numbers(ppts));
    }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        // Stands only if no endowment is found. With one, its term gives the age, and the added
        // year undoes the one that Term takes off.
        wish.BenefitStartAge = stored.needs[0].RequiredAtAge;
        const PlanLine* endowment = FindEndowment(proposal);
        if (!endowment) return;
        wish.BenefitStartAge = GetHolderAge(wish) + endowment->Term + 1;
        wish.PlanInternalNo = endowment->PlanInternalNo;
        wish.PPT = endowment->PremiumPayingTerm;
    }

private:
    static constexpr int annuityPlan = 189, endowments[]{814, 815, 816, 820, 821, 830};

    static QString Endowments()
    {
        QStringList keys;
        for (const int plan : endowments) keys << QString::number(plan);
        return keys.join(", ");
    }

    // A holder of 40 who wants income from 61 gets a term of 20: the endowment matures at 60 and
    // the annuity has a year to run before it pays.
    int Term(const Wish& wish) const { return wish.BenefitStartAge - GetHolderAge(wish) - 1; }

    // The annuity is bought a year before, and not sold to anybody who is too young by completed years.
    std::vector<int> StartAges(const Wish& wish) const
    {
        // Starts from the terms the endowment plan lists and drops those that end before the
        // holder reaches the annuity plan's least age.
        std::vector<int> terms = PlanOf(wish.PlanInternalNo).GetTermList(GetHolderAge(wish), wish.Date);
        std::erase_if(terms, [&](int term) {
            return GetAgeOnDate(false, wish.holder.born, wish.Date.addYears(term)) < PlanOf(annuityPlan).Row().MinVestingAge;
        });
        // The reverse of Term: at age 40 a term of 20 becomes the start age 61.
        return Plus(terms, GetHolderAge(wish) + 1);
    }

    std::vector<int> PayingTerms(const Wish& wish) const
    {
        // A start age that is missing or too low gives no positive term, and the plan isn't asked.
        return Term(wish) > 0 ? PlanOf(wish.PlanInternalNo).GetPPTList(GetHolderAge(wish), Term(wish), wish.Date) : std::vector<int>();
    }

    PlanLine Endowment(const Wish& wish) const { return NewLine(wish, wish.holder, wish.PlanInternalNo, Term(wish), wish.PPT); }

    PlanLine Annuity(const Wish& wish) const
    {
        PlanLine line = NewLine(wish, wish.holder, annuityPlan, 0, 1);
        // The annuity begins on the day the endowment matures, not on the day of the proposal. The
        // dates are set before AsPension, so that FindMaturityAge sees them.
        line.DOC = line.AsOnDate = wish.Date.addYears(Term(wish));
        return AsPension(line);
    }

    // Takes the first line that isn't the annuity, whichever plan it has. The pointer leads into
    // the proposal and must not outlive it.
    static const PlanLine* FindEndowment(const Proposal& proposal)    // or null
    {
        const auto found = std::ranges::find_if(proposal, [](const PlanLine& line) { return line.PlanInternalNo != annuityPlan; });
        return found == proposal.end() ? nullptr : &*found;
    }

    static QDate MaturityDate(const PlanLine& endowment) { return endowment.DOC.addYears(endowment.Term); }
    // The maturity amount has to cover price and tax together. At a tax of 3 percent, 1,030,000
    // buys an annuity for 1,000,000. FollowChanges compares against this same price to tell
    // whether the user has set another.
    static Money PriceFrom(const PlanLine& endowment, const PlanLine& annuity)
    {
        return RoundAmount(Money::MulDiv(endowment.MaturityAmount, 100, 100 + TaxPercent(annuity)));
    }
    static PlanLine BoughtFrom(const PlanLine& endowment, PlanLine annuity)
    {
        // The date comes first, so that the tax is asked for a line that already has its day of
        // purchase.
        annuity.DOC = annuity.AsOnDate = MaturityDate(endowment);
        return WithSum(annuity, PriceFrom(endowment, annuity));
    }

    Proposal WithAnnuity(const Wish& wish, const PlanLine& endowment) const { return {endowment, BoughtFrom(endowment, Annuity(wish))}; }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        const PlanLine annuity = Annuity(wish);
        // An amount of 0 asks for the least annuity the plan sells, and a small amount is raised
        // to it.
        const Money price = std::max(amount > 0 ? ForMaturity(annuity, amount).SumAssured : Money(), annuity.Plan()->Row().MinSA);
        // Adds the tax that PriceFrom takes off again: a price of 1,000,000 at 3 percent needs a
        // maturity of 1,030,000. The annuity is then bought from what the endowment really pays,
        // which may be more than was asked.
        return WithAnnuity(wish, ForMaturity(Endowment(wish), RoundAmount(Percent(price, 100 + TaxPercent(annuity)))));
    }

    Proposal ForBudget(const Wish& wish) const override
    {
        const Proposal least = ForAmount(wish, 0);
        const PlanLine endowment = ForPremiumWithTax(Endowment(wish), wish.PremiumBudget);
        // The budget's endowment is used only if it is larger than the least one. A smaller one
        // couldn't be relied on to buy the least annuity, so a low budget gets the least pair even
        // if that costs more.
        return endowment.SumAssured > least[0].SumAssured ? WithAnnuity(wish, endowment) : least;
    }
    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override { stored.PayYearly(wish.BenefitStartAge, 100); }
};

// A pension policy, and an endowment policy of the same term. Their sums assured together are 200/11 of the pension.
class JeevanSaakarGoal : public Goal {
public:
    using Goal::Goal;

    void Validate(const Wish& wish) const override
    {
        Goal::Validate(wish);
        // Rates are looked up only for an age that was entered, as the term is derived from it.
        if (wish.BenefitStartAge) CheckRates(wish, pensionPlan, wish.BenefitStartAge - GetHolderAge(wish));
        Refuse(StartAges(wish).empty() && !wish.BenefitStartAge, "Benefit Start Age must be entered", "BenefitStartAge");
        CheckOffered(wish.BenefitStartAge, StartAges(wish), "Benefit Start Age", "BenefitStartAge");
    }

    Outcome OutcomeOf(const Wish&, const Proposal& proposal) const override
    {
        // Both policies are paid for by the client, so no line is left out of the premium here.
        return {AnnuityOf(proposal, pensionPlan), GetPremiumWithTax(proposal)};
    }

    Fields Inputs() const override
    {
        return {HolderField(),
                {"Benefit Start Age :", "BenefitStartAge"},
                TaxSlabField("Income Tax :"),
                AccidentField(),
                AmountField("Amount Required (Yly) :"),
                BudgetField("Premium Budget (Yly) :"),
                {"", "", Fields{ReturnField(), PremiumField()}}};
    }

    void Offer(Row entry, const Wish& wish) const override
    {
        entry.Suggest("BenefitStartAge", lines::Numbers(wish.holder.key ? StartAges(wish) : std::vector<int>()));
    }

    void Restore(const StoredGoal& stored, const Proposal& proposal, Wish& wish) const override
    {
        const PlanLine* pension = FindLine(proposal, pensionPlan);
        // The pension's term leads straight to the start age, with no year between as in the other
        // goal.
        wish.BenefitStartAge = pension ? GetHolderAge(wish) + pension->Term : stored.needs[0].RequiredAtAge;
    }

private:
    static constexpr int pensionPlan = 818, endowmentPlan = 815;

    std::vector<int> StartAges(const Wish& wish) const
    {
        std::vector<int> terms = PlanOf(pensionPlan).GetTermList(GetHolderAge(wish), wish.Date);
        // Terms under 15 years are not offered, so a holder of 45 can start at 60 at the earliest.
        std::erase_if(terms, [](int term) { return term < 15; });
        return Plus(terms, GetHolderAge(wish));
    }

    static PlanLine Pension(const PlanLine& blank, Money amount)
    {
        // With an amount of 0 no sum is demanded, and WithSumAtLeast alone decides the size.
        return WithSumAtLeast(blank, amount > 0 ? ForMaturity(blank, amount).SumAssured : Money());
    }

    Proposal ForAmount(const Wish& wish, Money amount) const override
    {
        const int term = wish.BenefitStartAge - GetHolderAge(wish);
        Proposal pair{Pension(AsPension(NewLine(wish, wish.holder, pensionPlan, term, term)), amount)};
        // The pension must be complete by now, as its annuity sets the total. An annuity of
        // 110,000 asks for 2,000,000 in all, so a pension policy of 1,200,000 leaves 800,000 for
        // the endowment. The annuity needs no conversion, because AsPension made it yearly.
        const Money rest = RoundAmount(Money::MulDiv(pair[0].Annuity, 200, 11)) - pair[0].SumAssured;
        const PlanLine endowment = NewLine(wish, wish.holder, endowmentPlan, term, term, pair);
        // The rest is brought to the plan's multiple before it is passed on as the least sum
        // wanted.
        pair.push_back(WithSumAtLeast(endowment, plans::CutTo(rest, endowment.Plan()->GetMultipleOf())));
        return pair;
    }

    void KeepNeeds(const Wish& wish, const Proposal&, StoredGoal& stored) const override { stored.PayYearly(wish.BenefitStartAge, 100); }
};

}

std::unique_ptr<Goal> AkshayDhan(GoalRow row) { return std::make_unique<AkshayDhanGoal>(std::move(row)); }
std::unique_ptr<Goal> JeevanSaakar(GoalRow row) { return std::make_unique<JeevanSaakarGoal>(std::move(row)); }

}
