/*
 * Builds the full policy that belongs to a record of a source, either from the record alone or by
 * laying its terms over the stored policy. What the record leaves open is derived: the birth date
 * from an age, the survival benefit option from the premium, the accident cover from the plan. The
 * option is found by pricing the policy with each one, so birth date, terms and premium must be
 * set before. The tariff premium goes through the same steps, and the principal's row as a member
 * is added for plans that insure several.
 */
#include "core/Amounts.h"
#include "core/People.h"
#include "import/save/Steps.h"
#include "ledger/Records.h"
#include "lines/LineTable.h"
#include "lines/Price.h"
#include "plans/Plan.h"
#include "plans/PutRight.h"
#include "platform/data/Dates.h"

namespace importing {
namespace {

// Whose age nobody knows counts as an adult.
QDate BirthDate(QDate known, QDate commencement) { return known.isValid() ? known : commencement.addYears(-fullAge); }

// The premium tells which benefit was chosen where a plan has several: the one that costs just as much, and none that costs more. A rider may take
// the rest. Of several that are left it is the known or usual one, else the dearest.
Money OptionOf(plans::TPolicyDetail policy, Money known = {})
{
    const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo);
    if (!plan || plan->traits.extraTable != plans::ListTraits::OptionsCompared) return {};
    // An option that is known already takes the place of the plan's usual one.
    const Money paid = RoundAmount(policy.Premium), usual = known > 0 ? known : plan->traits.defaultOption;
    if (paid == 0) return usual;
    Money likeliest = usual;
    std::tuple most(false, false, Money(-1));
    for (const plans::Option& option : plan->traits.options) {
        policy.SurvivalBenefitOption = option.value;
        const Money premium = plan->CalcPremiumWithWorking(policy);    // 0 for one without a rate
        // Compared from left to right: an exact match beats the usual option, and this beats a
        // dearer one. With 1000 paid and options at 900, 950 and 1100, the last is out and 950
        // wins, unless 900 is the usual one. If all cost more, the usual one stays.
        const std::tuple weight(premium == paid, option.value == usual, premium);
        if (premium <= paid && weight > most) likeliest = option.value, most = weight;
    }
    return likeliest;
}
}

plans::TPolicyDetail PolicyOf(const TPolicyRecord& r, int holder)
{
    // The record's own birth date comes first, then its age, then what is stored of the holder. An
    // age of 30 at a commencement on 15 June 2010 gives 15 June 1980. An age of 0 counts as known,
    // as the test is whether there is one.
    plans::TPolicyDetail policy{.PlanInternalNo = r.plan.PlanInternalNo,
                                .HolderInternalNo = holder,
                                .HolderBirthDate = r.DOB.isValid() ? r.DOB
                                                   : r.age         ? r.DOC.addYears(-*r.age)
                                                                   : GetBirthDateForAges(holder),
                                .DOC = r.DOC,
                                .Term = r.term,
                                .PremiumPayingTerm = r.payingTerm,
                                .Mode = r.mode,
                                .SumAssured = r.sumAssured,
                                .Premium = r.premium};
    policy.HolderBirthDate = BirthDate(policy.HolderBirthDate, policy.DOC);
    policy.SurvivalBenefitOption = OptionOf(policy);
    if (r.accidentBenefit) policy.AccidentAmount = plans::UsualAccidentCover(policy);
    return policy;
}

plans::TPolicyDetail OnceRight(const PolicyChange& change)
{
    const TPolicyRecord& record = change.record;
    plans::TPolicyDetail entered = lines::policyLine.Load(change.stored.key).at(0);
    entered.HolderBirthDate = BirthDate(entered.HolderBirthDate, entered.DOC);
    // Found before the mode changes, because the entered premium is still an instalment of the
    // stored mode.
    const Money optionThen = OptionOf(entered);
    entered.Mode = change.NewMode();    // Another mode leaves the cover of the paper.
    plans::TPolicyDetail policy = entered;
    policy.PlanInternalNo = record.plan.PlanInternalNo;
    policy.Term = record.term;
    policy.PremiumPayingTerm = record.payingTerm;
    policy.SumAssured = record.sumAssured;
    policy.Premium = record.premium;
    plans::PutRight(policy, entered, plans::Change::Seen);
    // Without the benefit in the record the cover may shrink but not grow: 100000 entered and
    // 200000 after PutRight leaves 100000.
    if (!record.accidentBenefit) policy.AccidentAmount = std::min(policy.AccidentAmount, entered.AccidentAmount);
    // Another plan, or no option so far, means a fresh choice. An option that the old premium
    // pointed to is chosen again by the new one, with itself as the preferred answer. One that the
    // old premium didn't point to was entered against it, and isn't derived again.
    if (policy.PlanInternalNo != entered.PlanInternalNo || entered.SurvivalBenefitOption == 0)
        policy.SurvivalBenefitOption = OptionOf(policy);
    else if (entered.SurvivalBenefitOption == optionThen)
        policy.SurvivalBenefitOption = OptionOf(policy, optionThen);
    return policy;
}

std::optional<Money> TariffPremium(const TPolicyRecord& r)
{
    const plans::TDMPlan* plan = plans::FindPlan(r.plan.PlanInternalNo);
    const bool hasOnePremium = plan && !plan->traits.unitLinked && !plan->traits.switches.FUsesRatePeriods && !lines::IsPension(*plan);
    // Empty where the plan has no single premium to compare with, or where the age would be a
    // guess. As a birth date or an age is required here, PolicyOf never looks up the holder
    // INT_MAX.
    if (!hasOnePremium || r.plan.JointLife || !(r.DOB.isValid() || r.age)) return {};
    plans::TPolicyDetail policy = PolicyOf(r, INT_MAX);    // He gets his record once this is saved.
    // Cleared only now, since PolicyOf needed the premium of the record to choose the option.
    policy.Premium = 0;
    return lines::SuggestedPremium(*plan, policy);
}

void InsurePrincipal(int policy, int holder, int planNo, Money sum, Batch& batch)
{
    const plans::TDMPlan* plan = plans::FindPlan(planNo);
    if (!plan || !plan->traits.switches.FMultiMember) return;
    // Members that are stored already stay as they are. Rows still waiting in the batch aren't
    // counted, so a second call for the same policy before Write would add the principal twice.
    if (Db().Int("select count(*) from PolicyProposalHolder where PolicyPropInternalNo = :policy", {{"policy", policy}})) return;
    batch.Add("PolicyProposalHolder", {{"PolicyProposalHolderInternalNo", batch.NextKey("PolicyProposalHolder")},
                                       {"PolicyPropInternalNo", policy},
                                       {"HolderInternalNo", ledger::OrNull(holder)},
                                       {"Relationship", "P"},
                                       {"SumAssured", QVariant::fromValue(sum)}});
}

}
