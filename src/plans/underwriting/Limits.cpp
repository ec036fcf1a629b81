/*
 * Works out what a plan offers: terms, premium paying terms, entry ages, and the limits and steps
 * of sums and premiums. Offered turns the plan's offer lines into a list of years, taken from rate
 * rows, from the plan row or from fixed ranges, and the term lists are built on it. HasRates and
 * IsKnown tell whether the tables behind such lines are filled well enough to rely on. The limits
 * of sums pick a line by the policy's facts and have LimitOf turn it into an amount.
 */
#include "plans/Plan.h"
#include <set>

namespace plans {

// In the order of the lines, each once. With a term they are premium paying terms.
std::vector<int> TDMPlan::Offered(const Offers& offers, int age, int term, QDate doc) const
{
    const tariff::InsurancePlan& plan = Row();
    const int longest = plan.MaximumTerm ? plan.MaximumTerm : INT_MAX;
    std::vector<int> list;
    // The condition is asked for each year anew, so one line may offer only part of its range.
    // Without a term, `years` is tried as the term; with one, as the premium paying term.
    const auto add = [&](const Offer& offer, int years) {
        const Facts facts{.doc = doc, .age = age, .term = term ? term : years, .ppt = term ? years : 0};
        if (Holds(offer.when, facts) && std::ranges::find(list, years) == list.end()) list.push_back(years);
    };
    const auto addAll = [&](const Offer& offer, int from, int to) {
        for (int years = from; years <= to; ++years) add(offer, years);
    };
    for (const Offer& offer : offers) {
        std::set<int> found;
        switch (offer.of) {
        case Offer::RateRows:
            for (const auto& row : Rows<tariff::BasicPremium>(traits.tariffPlan)) {
                // Ageless plans keep their rows under age 0, so the holder's age must not be
                // looked for there.
                const bool sameAge = traits.rate.age == RateKey::AnyAge || row.Age == (traits.rate.age == RateKey::Ageless ? 0 : age);
                if (sameAge && row.Start_End.Has(doc) && (!term || row.Term == traits.rate.TermOf(term, age)))
                    found.insert(term ? row.PremiumPayingTerm : row.Term);
            }
            break;
        case Offer::AnnuityRows:
            for (const auto& row : Rows<tariff::BasicPremiumAnnuity>(traits.annuityPlan)) {
                // These rows are kept by vesting age: at 40, a row for 60 offers 20 years.
                const int vesting = row.Age, years = vesting - age;
                if (years > 0 && vesting >= plan.MinVestingAge && (!plan.MaxVestingAge || vesting <= plan.MaxVestingAge) &&
                    years >= plan.MinimumTerm && years <= longest)
                    found.insert(years);
            }
            break;
        case Offer::PriceRows:
            for (const auto& row : Rows<tariff::AnnuityCashOption>(traits.pricePlan)) found.insert(row.DefermentPeriod);
            break;
        case Offer::Fixed: addAll(offer, offer.from, offer.to); break;
        // The cap of 100 ends the loop where the plan row sets no maximum and `longest` is
        // INT_MAX.
        case Offer::PlanRow: addAll(offer, plan.MinimumTerm, std::min(longest, 100)); break;
        // MaximumTerm is read as an age here: 75 offers a holder of 30 just 45 years. From 75 on
        // the range runs from 1 to 0 or less and offers nothing.
        case Offer::ToPlanAge: addAll(offer, std::max(1, plan.MaximumTerm - age), plan.MaximumTerm - age); break;
        case Offer::ToAge: addAll(offer, std::max(1, offer.from - age), offer.to - age); break;
        // Goes on from the year added last, so this line must come after those it continues.
        case Offer::AfterRowsToAge: addAll(offer, list.empty() ? 1 : list.back() + 1, offer.to - age); break;
        case Offer::PolicyTerm:
            // `from` is added to the term: with -5, a term of 20 gives 15.
            if (term > 0 && term + offer.from > 0) add(offer, term + offer.from);
            break;
        case Offer::SingleIfMode:
            if (!Rows<tariff::Mode>(traits.planNo, QString("P")).empty()) add(offer, 1);
            break;
        }
        // The set has put the years of the rows in rising order, each once, however many rows
        // share them.
        for (const int years : found) add(offer, years);
    }
    return list;
}

std::vector<int> TDMPlan::GetTermList(int age, QDate doc) const
{
    std::vector<int> terms = Offered(traits.terms, age, 0, doc);
    // The lines may offer years in any order; GetPPTList leaves them in the order of the lines.
    std::ranges::sort(terms);
    return terms;
}

std::vector<int> TDMPlan::GetEntryTermList(int age, int childAge, QDate doc) const
{
    std::vector<int> terms = GetTermList(age, doc);
    std::erase_if(terms, [&](int term) { return !traits.childEndAge.Has(childAge + term); });
    return terms;
}

std::vector<int> TDMPlan::GetPPTList(int age, int term, QDate doc) const { return Offered(traits.ppts, age, term, doc); }

bool HasRates(const TDMPlan& plan)
{
    std::set<int> ages;
    for (const auto& row : Rows<tariff::BasicPremium>(plan.traits.tariffPlan)) ages.insert(row.Age);
    if (ages.empty() || plan.traits.rate.age != RateKey::OwnAge) return !ages.empty();
    // More than half of the ages between the youngest and the oldest must have rows. Ages 20, 30
    // and 40 fail, as 6 is not above 20; all 33 ages from 18 to 50 pass, as 66 is above 32.
    return ages.size() > 1 && 2 * int(ages.size()) > *ages.rbegin() - *ages.begin();    // Samples leave most ages out.
}

bool HasAnnuityRates(const TDMPlan& plan) { return !Rows<tariff::BasicPremiumAnnuity>(plan.traits.annuityPlan).empty(); }

bool IsKnown(const TDMPlan& plan, const Offers& list)
{
    return std::ranges::all_of(list, [&](const Offer& offer) {
        switch (offer.of) {
        case Offer::RateRows: return HasRates(plan);
        case Offer::AnnuityRows: return HasAnnuityRates(plan);
        case Offer::PriceRows: return !Rows<tariff::AnnuityCashOption>(plan.traits.pricePlan).empty();
        default: return true;
        }
    });
}

Years TDMPlan::GetEntryAges() const
{
    if (traits.entryAges) return *traits.entryAges;
    const auto& rows = Rows<tariff::BasicPremium>(traits.tariffPlan);
    if (rows.empty()) return {0, 0};
    const auto [least, most] = std::ranges::minmax(rows, {}, &tariff::BasicPremium::Age);
    return {least.Age, most.Age};
}

// A step of 0 in the traits counts as set and lets every sum pass as a multiple.
Money TDMPlan::GetSAStep() const { return traits.sumStep ? *traits.sumStep : GetMultipleOf(); }

Money TDMPlan::GetMinSA(const TPolicyDetail& policy) const
{
    return LimitOf(Answer(traits.leastSum, FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC))), policy);
}

// An empty answer means that the plan has no such limit, which is not the same as a limit of 0.
std::optional<Money> TDMPlan::GetSALimitForPremium(const TPolicyDetail& policy) const
{
    if (traits.mostSum.empty()) return {};
    return LimitOf(Answer(traits.mostSum, FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC))), policy);
}

// Only the mode is known here, so the lines of leastPremium can't depend on age, term or date.
Money TDMPlan::GetMinPremium(const QString& mode) const { return Answer(traits.leastPremium, {.mode = ModeOf(mode)}); }

Money TDMPlan::GetPremiumStep(const QString& mode) const { return Answer(traits.premiumStep, {.mode = ModeOf(mode)}); }

}
