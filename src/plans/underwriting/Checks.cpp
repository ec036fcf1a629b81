/*
 * Decides whether a policy's figures may stand by walking the plan's tables of checks. A line
 * counts when its condition holds for the policy's facts and Objects finds the value from ValueOf
 * on the wrong side of the limit from LimitOf. Numbered checks stop at the first hit and answer
 * with its message, and ValidatePolicy gathers these answers group by group. Refusals of entry and
 * pension ages work the same way but carry text, which is thrown or added to a list. The order of
 * the tables therefore decides which message is seen.
 */
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/Rounds.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// A step of 0 means there is no step: every amount passes, and the remainder is never taken by
// zero.
bool IsMultiple(Money amount, Money step) { return step == 0 || amount.Units() % step.Units() == 0; }
}

QString Join(const Messages& messages)
{
    QStringList numbers;
    for (const int message : messages) numbers.append(QString::number(message));
    return numbers.join(',');
}

// An empty answer means the value is not known, which Objects must be able to tell from a real 0.
std::optional<Money> TDMPlan::ValueOf(Of what, const TPolicyDetail& policy) const
{
    const QDate birthDate = policy.HolderBirthDate;
    // The age has been worked out before this is called, birth date or not; without a valid date
    // it is dropped here instead of being compared.
    const auto ifBorn = [&](int value) { return birthDate.isValid() ? std::optional<Money>(value) : std::nullopt; };
    switch (what) {
    case Of::SumAssured: return policy.SumAssured;
    case Of::MaturitySum: return CalcMaturitySA(policy, policy.SumAssured);
    case Of::AccidentAmount: return policy.AccidentAmount;
    case Of::Premium: return policy.Premium;
    case Of::AnnualPremium: return GetAnnualisedAmount(policy.Mode, policy.Premium);
    case Of::Annuity:
        if (policy.Annuity == 0) return {};    // Nobody knows yet what the fund will buy, or the tariff can't tell it.
        return policy.Annuity;
    case Of::Term: return policy.Term;
    case Of::Ppt: return policy.PremiumPayingTerm;
    case Of::LastBirthday: return ifBorn(GetAgeOnDate(false, birthDate, policy.DOC));
    case Of::NearestBirthday: return ifBorn(GetAgeOnDate(true, birthDate, policy.DOC));
    case Of::PlanBirthday: return ifBorn(GetAge(birthDate, policy.DOC));
    case Of::EndAge: return ifBorn(GetAge(birthDate, policy.DOC) + policy.Term);
    case Of::DaysOld: return ifBorn(int(birthDate.daysTo(policy.DOC)));
    case Of::VestingAge: return VestingAgeOf(policy);
    case Of::Deferment: return ifBorn(VestingAgeOf(policy) - GetAge(birthDate, policy.DOC));
    case Of::DaysSinceLaunch: return int(Row().StartDate.daysTo(policy.DOC));
    case Of::SumOfSisters: {
        Money sum = policy.SumAssured;
        for (const HeldPolicy& held : HeldPolicies(policy))
            if (std::ranges::find(traits.sisters, held.PlanInternalNo) != traits.sisters.end()) sum += held.SumAssured;
        return sum;
    }
    }
    return {};
}

// The figure is multiplied by its base, then brought to a multiple. With raisedTo 5,000, a value
// of 1,01,000 holds 20 whole steps and becomes 21 of them, 1,05,000, while 1,00,000 stays. If both
// are set, cutTo wins; RupeesOrPlanMinSA returns early and is not rounded at all.
Money TDMPlan::LimitOf(const Amount& limit, const TPolicyDetail& policy) const
{
    const auto most = [](Money stored) { return stored > 0 ? stored : Most; };    // none stands in the plan row
    const tariff::InsurancePlan& plan = Row();
    const Money annual = GetAnnualisedAmount(policy.Mode, policy.Premium);
    Money base = 1;
    switch (limit.of) {
    case Base::Rupees: break;
    case Base::PlanMinSA: base = plan.MinSA; break;
    case Base::PlanMaxSA: base = most(plan.MaxSA); break;
    case Base::PlanStep: base = GetSAStep(); break;
    case Base::PlanMinVestingAge: base = plan.MinVestingAge; break;
    case Base::PlanMaxVestingAge: base = most(plan.MaxVestingAge); break;
    case Base::RupeesOrPlanMinSA: return std::max(limit.value, plan.MinSA);
    case Base::Premium: base = policy.Premium; break;
    case Base::AnnualPremium: base = annual; break;
    case Base::MembersSum: base = GetSAOfMembers(policy); break;
    case Base::AnnualTimesTerm: base = annual * policy.Term; break;
    case Base::AnnualTimesTermPlus1: base = annual * (policy.Term + 1); break;
    }
    const Money value = limit.value * base;
    if (limit.cutTo > 0) return CutTo(value, limit.cutTo);
    // With raisedTo 0, IsMultiple is true, so the division is not reached.
    return IsMultiple(value, limit.raisedTo) ? value : limit.raisedTo * (value.Units() / limit.raisedTo.Units() + 1);
}

// An unknown value ends the test before any limit is worked out, and only BelowOrUnknown then
// objects. NotMultiple can't object where the step is 0.
bool TDMPlan::Objects(Of what, Is test, const Amount& limit, const TPolicyDetail& policy) const
{
    const std::optional<Money> value = ValueOf(what, policy);
    if (!value) return test == Is::BelowOrUnknown;
    const Money against = LimitOf(limit, policy);
    switch (test) {
    case Is::Below:
    case Is::BelowOrUnknown: return *value < against;
    case Is::Above: return *value > against;
    case Is::NotMultiple: return !IsMultiple(*value, against);
    case Is::Different: return *value != against;
    case Is::Equal: return *value == against;
    }
    return false;
}

// 0 means that nothing objected, so no check may use 0 as its message number.
int TDMPlan::FirstHit(const Checks& checks, const TPolicyDetail& policy, const QString& mode) const
{
    Facts facts = FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC));
    // The caller's mode replaces the one in the facts, so that conditions can be asked about the
    // annuity mode. Annual premiums in ValueOf and LimitOf still go by policy.Mode.
    facts.mode = ModeOf(mode);
    for (const Check& check : checks)
        if (Holds(check.when, facts) && Objects(check.what, check.test, check.limit, policy)) return check.message;
    return 0;
}

int TDMPlan::CheckSumAssured(const TPolicyDetail& policy) const { return FirstHit(traits.sumChecks, policy, policy.Mode); }

int TDMPlan::CheckMode(const TPolicyDetail& policy) const { return FirstHit(traits.modeChecks, policy, policy.Mode); }

int TDMPlan::CheckModeForDOC(const TPolicyDetail& policy) const { return FirstHit(traits.annuityChecks, policy, policy.AnnuityMode); }

Messages TDMPlan::ValidatePolicy(const TPolicyDetail& policy) const
{
    Messages messages;
    for (const Group& group : traits.policyChecks) {
        // Messages of all earlier groups count here, those of members too, so moving a group can
        // silence it or wake it.
        if (group.onlyIfClean && !messages.empty()) continue;
        int hit = 0;
        switch (group.ask) {
        case Ask::Lines: hit = FirstHit(group.lines, policy, policy.Mode); break;
        case Ask::LinesOfAnnuity: hit = FirstHit(group.lines, policy, policy.AnnuityMode); break;
        case Ask::Sum: hit = CheckSumAssured(policy); break;
        case Ask::Mode: hit = policy.Mode.isEmpty() ? 0 : CheckMode(policy); break;
        case Ask::AnnuityMode: hit = Row().PlanType == "A" ? CheckModeForDOC(policy) : 0; break;
        // Members may bring several messages at once; they are put in directly and `hit` stays 0,
        // or one would be added twice.
        case Ask::Members: {
            const Messages members = ValidateMembers(policy);
            messages.insert(messages.end(), members.begin(), members.end());
            break;
        }
        }
        if (hit) messages.push_back(hit);
    }
    return messages;
}

Messages TDMPlan::GetPlanMessage(const TPolicyDetail& policy) const
{
    const int hit = FirstHit(traits.messageChecks, policy, policy.Mode);
    return hit ? Messages{hit} : Messages{};
}

// The pointer leads into traits.entryAge, so the loop must go by reference, and the answer is good
// only as long as that table is left alone.
const Refusal* TDMPlan::FindEntryRefusal(const TPolicyDetail& policy) const
{
    const Facts facts = FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC));
    for (const Refusal& refusal : traits.entryAge)
        if (Holds(refusal.when, facts) && Objects(refusal.what, refusal.test, refusal.limit, policy)) return &refusal;
    return nullptr;
}

// There are three outcomes: true, a plain false for a refusal without text, and a DatabaseError
// that carries the text. Callers must be ready for the last.
bool TDMPlan::CheckEntryAge(const TPolicyDetail& policy) const
{
    const Refusal* refusal = FindEntryRefusal(policy);
    if (refusal && !refusal->text.isEmpty()) throw DatabaseError(refusal->text);
    return !refusal;
}

// Unlike the entry age, this doesn't stop at the first refusal: every one that objects adds its
// text, and `messages` keeps what it held before.
bool TDMPlan::CheckPensionAge(const TPolicyDetail& policy, QStringList& messages) const
{
    const Facts facts = FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC));
    bool good = true;
    for (const Refusal& refusal : traits.pensionAge)
        if (Holds(refusal.when, facts) && Objects(refusal.what, refusal.test, refusal.limit, policy)) {
            // A copy, because replace changes the string in place and the plan's own text must
            // keep its %1 and %2.
            QString text = refusal.text;
            messages.append(text.replace("%1", QString::number(Row().MinVestingAge)).replace("%2", QString::number(Row().MaxVestingAge)));
            good = false;
        }
    return good;
}

bool TDMPlan::IsModeAllowed(const TPolicyDetail&) const { return true; }

bool TDMPlan::IsTermAllowed(const TPolicyDetail& policy, bool, bool) const
{
    const std::vector<int> terms = GetTermList(GetAge(policy.HolderBirthDate, policy.DOC), policy.DOC);
    return std::ranges::find(terms, policy.Term) != terms.end();
}

}
