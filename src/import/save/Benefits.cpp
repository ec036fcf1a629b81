#include "core/Amounts.h"
#include "core/People.h"
#include "import/save/Steps.h"
#include "ledger/Records.h"
#include "lines/Price.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"

namespace importing {
namespace {

// No more than the plan gives such a life.
Money UsualAccidentCover(const TPolicyRecord& r)
{
    const plans::TDMPlan* plan = plans::FindPlan(r.plan.PlanInternalNo);
    if (!plan || plan->Row().AccidentDeathBenefit < 1 || plan->Row().InBuiltAccident) return {};
    const int age = r.DOB.isValid() ? GetAgeOnDate(false, r.DOB, r.DOC) : r.age.value_or(INT_MAX);
    return age < plan->traits.accident.fromAge ? Money() : std::min(r.sumAssured, plan->traits.accident.ceiling);
}

// The premium tells which benefit was chosen where a plan has several. One that fits none, such as with a rider, leaves the usual, or what is known.
Money OptionOf(const TPolicyRecord& r, int holder, Money known = {})
{
    const plans::TDMPlan* plan = plans::FindPlan(r.plan.PlanInternalNo);
    if (!plan || plan->traits.extraTable != plans::ListTraits::OptionsCompared) return {};
    plans::TPolicyDetail policy{.PlanInternalNo = r.plan.PlanInternalNo,
                                .HolderBirthDate = r.DOB.isValid() ? r.DOB : GetBirthDateForAges(holder),
                                .DOC = r.DOC,
                                .Term = r.term,
                                .PremiumPayingTerm = r.payingTerm,
                                .Mode = r.mode,
                                .SumAssured = r.sumAssured};
    for (const plans::Option& option : plan->traits.options) {
        policy.SurvivalBenefitOption = option.value;
        if (const Money premium = plan->CalcPremiumWithWorking(policy); premium > 0 && premium == RoundAmount(r.premium)) return option.value;
    }
    return known > 0 ? known : plan->traits.defaultOption;
}

// What the file would have had for the policy as it is stored.
TPolicyRecord FormerRecord(const PolicyChange& change)
{
    const StoredPolicy& stored = change.stored;
    TPolicyRecord former = change.record;
    former.plan.PlanInternalNo = stored.plan;
    former.DOC = stored.commencement;
    former.term = stored.term;
    former.payingTerm = stored.payingTerm;
    former.mode = stored.mode;
    former.sumAssured = stored.sumAssured;
    former.premium = stored.premium;
    return former;
}
}

Benefits BenefitsOf(const TPolicyRecord& record, int holder)
{
    return {record.accidentBenefit ? UsualAccidentCover(record) : Money(), OptionOf(record, holder)};
}

Benefits BenefitsOf(const PolicyChange& change)
{
    const StoredPolicy& stored = change.stored;
    const TPolicyRecord former = FormerRecord(change);
    TPolicyRecord now = change.record;
    now.mode = change.NewMode();
    const bool hasOtherPlan = now.plan.PlanInternalNo != stored.plan;
    const Benefits asNew = BenefitsOf(now, stored.holder);
    Benefits benefits{stored.accidentAmount, stored.option};
    if (hasOtherPlan || now.sumAssured != stored.sumAssured)
        benefits.accidentCover =
            stored.accidentAmount == UsualAccidentCover(former) ? asNew.accidentCover : std::min(stored.accidentAmount, UsualAccidentCover(now));
    if (hasOtherPlan || stored.option == 0)
        benefits.option = asNew.option;
    else if (stored.option == OptionOf(former, stored.holder))
        benefits.option = OptionOf(now, stored.holder, stored.option);
    return benefits;
}

std::optional<Money> TariffPremium(const TPolicyRecord& r)
{
    const plans::TDMPlan* plan = plans::FindPlan(r.plan.PlanInternalNo);
    const QDate born = r.DOB.isValid() ? r.DOB : r.age ? r.DOC.addYears(-*r.age) : QDate();
    const bool hasOnePremium = plan && !plan->traits.unitLinked && !plan->traits.switches.FUsesRatePeriods && !lines::IsPension(*plan);
    if (!hasOnePremium || r.plan.JointLife || !born.isValid()) return {};
    const Benefits benefits = BenefitsOf(r, 0);
    return lines::SuggestedPremium(*plan, {.PlanInternalNo = r.plan.PlanInternalNo,
                                           .HolderBirthDate = born,
                                           .DOC = r.DOC,
                                           .Term = r.term,
                                           .PremiumPayingTerm = r.payingTerm,
                                           .Mode = r.mode,
                                           .SumAssured = r.sumAssured,
                                           .AccidentAmount = benefits.accidentCover,
                                           .SurvivalBenefitOption = benefits.option});
}

void InsurePrincipal(int policy, int holder, int planNo, Money sum, Batch& batch)
{
    const plans::TDMPlan* plan = plans::FindPlan(planNo);
    if (!plan || !plan->traits.switches.FMultiMember) return;
    if (Db().Int("select count(*) from PolicyProposalHolder where PolicyPropInternalNo = :policy", {{"policy", policy}})) return;
    batch.Add("PolicyProposalHolder", {{"PolicyProposalHolderInternalNo", batch.NextKey("PolicyProposalHolder")},
                                       {"PolicyPropInternalNo", policy},
                                       {"HolderInternalNo", ledger::OrNull(holder)},
                                       {"Relationship", "P"},
                                       {"SumAssured", QVariant::fromValue(sum)}});
}

}
