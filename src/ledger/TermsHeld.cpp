/*
 * Rebuilds the terms on which a policy stands on a given day from its stored row and its periods,
 * and puts them on a policy for the plans' rules or for papers. ReadTerms loads the periods, the
 * riders and the first unpaid premium; PeriodOn, InForce and ChangeAfter choose by date, which
 * needs the periods in ascending order. Put goes through InForce and PutOn and, after a
 * conversion, TellFormerPremiums, which replays the earlier instalments. Riders are kept as they
 * were sold and fitted afresh each time.
 */
#include "ledger/TermsHeld.h"
#include "core/InstalmentInMode.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
#include "plans/RiderTerms.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace ledger {

Terms TermsOf(Row period, QDate premium2From)
{
    return {.plan = period.Int("PlanInternalNo"),
            .term = period.Int("Term"),
            .payingYears = period.Int("PremiumPayiTerm"),
            .mode = period.Text("Mode"),
            .sumAssured = period.Amount("SumAssured"),
            .accidentAmount = period.Amount("AccidentAmount"),
            .premium = period.Amount("Premium"),
            .premium2 = period.Amount("Premium2"),
            .premium2From = premium2From,
            .ecs = period.Bit("ECS")};
}

Terms TermsOf(Row policy) { return TermsOf(policy, policy.Date("Premium2DOC")); }

// A conversion that leaves the premium as it was has set no new one. One to a single premium for the rest may name the paying term of 1 that such
// premiums have. The one that was sold goes on.
static void CompletePeriods(std::vector<Period>& periods)
{
    // Goes forward, since each period copies from the one before, which must be complete by then.
    // The first has nothing to copy from and stays as it was read.
    for (size_t i = 1; i < periods.size(); ++i) {
        const QDate from = periods[i].from;
        Terms& terms = periods[i].terms;
        const Terms& last = periods[i - 1].terms;
        // Both premiums are taken on the same day, so that a second premium starting in between
        // does not look like a change made by the conversion.
        const bool isAsBefore = terms.mode == "P" || (terms.mode == last.mode && terms.PremiumOn(from) == last.PremiumOn(from));
        periods[i].newPremium = isAsBefore ? periods[i - 1].newPremium : from;
        if (terms.mode != "P") continue;
        if (terms.payingYears == 1) terms.payingYears = last.payingYears;
        // Keeps the last terms that were paid in instalments. A yearly policy with 15 paying years
        // that is converted to "P" with a paying term of 1 gets its 15 back here, and `before`
        // holds the yearly mode and premium. A second conversion to "P" copies that `before`
        // instead of naming the first single premium.
        terms.before = last.mode == "P" ? last.before : Terms::Before{from, last.mode, last.PremiumOn(from)};
    }
}

QHash<int, std::vector<plans::TRider>> ReadRiders(Database& db, const QVariantList& policies)
{
    // A left join, so a rider whose holder has no Member row is still read, only without birth
    // date and sex.
    RecordSet rows(db, "select r.*, " + BirthDateForAges("m") +
                           " as HolderBorn, m.Sex from PolicyProposalRider as r left join Member as m on m.MemberInternalNo = r.HolderInternalNo "
                           "where r.PolicyPropInternalNo in (:policies) order by r.PolicyProposalRiderInternalNo");
    rows.Open({{"policies", policies}});
    QHash<int, std::vector<plans::TRider>> riders;
    for (const Row& row : rows.Rows())
        riders[row.Int("PolicyPropInternalNo")].push_back({.HolderInternalNo = row.Int("HolderInternalNo"),
                                                           .RiderInternalNo = row.Int("RiderInternalNo"),
                                                           .RiderTerm = row.Int("Term"),
                                                           .RiderPremiumPayingTerm = row.Int("PremiumPayingTerm"),
                                                           .RiderSumAssured = row.Amount("SumAssured"),
                                                           .RiderPremium = row.Amount("Premium"),
                                                           .HolderBirthDate = row.Date("HolderBorn"),
                                                           .HolderSex = row.Text("Sex")});
    return riders;
}

QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies)
{
    const QString terms =
        "x.PolicyPropInternalNo, x.PlanInternalNo, x.Term, x.PremiumPayiTerm, x.Mode, x.ECS, x.SumAssured, x.AccidentAmount, x.Premium, "
        "x.Premium2, x.Annuity, ";
    RecordSet rows(db, "select " + terms + "x.Premium2DOC from PolicyProposal as x where x.PolicyPropInternalNo in (:policies)"),
        stored(db, "select " + terms +
                       "x.FromDate, (select min(due.DueDate) from PremiumDue as due where due.PolicyPropInternalNo = x.PolicyPropInternalNo "
                       "and due.PremiumAmount > due.AdjustAmount) as DueDate from PolicyPeriod as x where x.PolicyPropInternalNo in (:policies) "
                       "order by x.PolicyPropInternalNo, x.PeriodNo");
    rows.Open({{"policies", policies}});
    stored.Open({{"policies", policies}});
    QHash<int, TermsHeld> held;
    // These come first because a period's row lacks the day of the second premium: the loop below
    // takes it from here through First().
    for (const Row& policy : rows.Rows()) held[policy.Int("PolicyPropInternalNo")] = TermsHeld(TermsOf(policy));
    QHash<int, std::vector<Period>> converted;
    for (const Row& period : stored.Rows()) {
        const int policy = period.Int("PolicyPropInternalNo");
        TermsHeld& own = held[policy];
        converted[policy].push_back(
            {.from = period.Date("FromDate"), .terms = TermsOf(period, own.First().premium2From), .annuity = period.Amount("Annuity")});
        // The subquery depends on the policy alone, so its periods repeat the same day. It stays
        // null where no posted due is open.
        own.unpaid = period.Date("DueDate");
    }
    // Policies without stored periods keep the single one made above, and no riders are read for
    // them.
    if (converted.isEmpty()) return held;
    const auto riders = ReadRiders(db, QVariantList(converted.keyBegin(), converted.keyEnd()));
    for (auto [policy, periods] : converted.asKeyValueRange()) {
        CompletePeriods(periods);
        // Replaces the period made from the policy's row instead of adding to it, so First() now
        // means the first stored period.
        held[policy].periods = std::move(periods);
        held[policy].riders = riders.value(policy);
    }
    return held;
}

const Period& TermsHeld::PeriodOn(QDate day) const
{
    // Finds the first later period that begins after the day and steps back one. With later
    // periods from 1 January 2015 and 1 January 2020, 31 December 2014 gives the first, 1 January
    // 2015 the second. The search skips the first period, so there is always one to step back to,
    // even for a day before it begins.
    return *(std::ranges::find_if(periods.begin() + 1, periods.end(), [&](const Period& period) { return period.from > day; }) - 1);
}

const Terms& TermsHeld::On(QDate due) const { return PeriodOn(due).terms; }

const Period& TermsHeld::InForce(QDate day, const QString& statusToday) const
{
    // With a premium unpaid since March 2020 and new terms from March 2021, a policy looked at in
    // June 2021 still stands on those of March 2020. For a day to come the gap is ignored, unless
    // the status says that payment has stopped.
    const bool isOwed = unpaid.isValid() && day >= unpaid && (day <= Today() || HasStoppedPaying(statusToday));
    const Period* period = &PeriodOn(isOwed ? unpaid : day);
    while (isOwed && period->terms.mode == "P" && period != &periods.front()) --period;
    // Refers into `periods`; Put and TellFormerPremiums rely on its address to tell which period
    // it is, so it must not become a copy.
    return *period;
}

QDate TermsHeld::ChangeAfter(QDate day) const
{
    // Strictly later, so a change on the day itself is not reported again; Instalments needs this
    // to move on.
    const auto later = std::ranges::find_if(periods.begin() + 1, periods.end(), [&](const Period& period) { return period.from > day; });
    return later == periods.end() ? QDate() : later->from;
}

std::vector<plans::Flow> TermsHeld::Instalments(QDate commencement, QDate before) const
{
    std::vector<plans::Flow> instalments;
    QDate began = commencement;    // The months count from where the terms begin, so that February shifts no later due.
    int months = 0;
    for (QDate due = commencement; due.isValid() && due < before;) {
        const Terms& terms = On(due);
        const bool isPaidAtOnce = due != commencement && terms.mode == "P" && On(due.addDays(-1)).mode == "P";    // Only its sum has changed.
        if (!isPaidAtOnce) instalments.push_back({due, terms.PremiumOn(due)});
        months += terms.mode == "P" ? 0 : GetModeMonths(terms.mode);
        // Counting from `began`, monthly dues from 31 January fall on 28 February and then 31
        // March; adding a month to each due would stay on the 28th. A mode without months must
        // give no next due, or the loop would return to the same day for ever. The paying term is
        // not looked at: `before` alone limits the list.
        const QDate change = ChangeAfter(due), next = terms.mode == "P" || !GetModeMonths(terms.mode) ? QDate() : began.addMonths(months);
        // A change wins over a due on the same day or later. That due is dropped, and the count
        // starts again from the day of the change.
        const bool changes = change.isValid() && (!next.isValid() || change <= next);
        if (changes) std::tie(began, months) = std::pair(change, 0);
        due = changes ? change : next;
    }
    return instalments;
}

bool TermsHeld::AsksAtOnce(QDate commencement, QDate due, QDate dueBefore) const
{
    if (due == commencement || due == unpaid) return true;
    // The day before still has the terms that the single premium replaces. One instalment of
    // theirs after `dueBefore` shows whether any premium was left to come.
    const Terms& replaced = On(due.addDays(-1));
    return !IsAfterLastPremium(replaced.payingYears, replaced.mode, commencement, AddOneInstalment(replaced.mode, dueBefore));
}

bool IsPaidUp(const plans::TRider& rider, QDate commencement, QDate newPremium)
{
    // With ten years from 1 April 2010, a new premium of 1 April 2020 finds the rider paid up, one
    // of 31 March does not. A null day sorts before every valid QDate, so without a new premium no
    // rider counts as paid up.
    return rider.RiderPremiumPayingTerm > 0 && commencement.addYears(rider.RiderPremiumPayingTerm) <= newPremium;
}

// They are stored with an instalment of the mode in which the policy began. A new premium holds nothing for those that are paid up.
void TermsHeld::FitRiders(plans::TPolicyDetail& policy, QDate newPremium) const
{
    if (!HaveChanged()) return;
    for (plans::TRider& rider : policy.Riders) {
        // Converts from the mode of the first terms, so the riders must come with their stored
        // premiums: a second call on the same policy would convert them twice. DOC and Mode must
        // be set before.
        rider.RiderPremium = IsPaidUp(rider, policy.DOC, newPremium) ? Money() : InstalmentInMode(rider.RiderPremium, First().mode, policy.Mode);
        plans::Fit(rider, policy);
    }
}

void TermsHeld::PutOn(const Period& held, bool forRules, plans::TPolicyDetail& policy) const
{
    const Terms& terms = held.terms;
    // A pension is bought for its sum. Once a part of that was taken in cash, price and annuity are those of the rest.
    if (policy.NCO == 0 || policy.NCO == policy.SumAssured) {
        // Stands before SumAssured is overwritten below, since the condition compares NCO with the
        // old sum. Where the two differ and NCO is not 0, both annuity and NCO stay as they are.
        policy.Annuity = held.annuity;
        if (policy.NCO > 0) policy.NCO = terms.sumAssured;
    }
    policy.PlanInternalNo = terms.plan;
    policy.Term = terms.term;
    policy.PremiumPayingTerm = terms.payingYears;
    policy.SumAssured = terms.sumAssured;
    policy.AccidentAmount = terms.accidentAmount;
    // A single premium for the rest leaves the paying term as it was sold, since benefits and rates go by it. Once it is paid, the policy stands as
    // one whose premiums are kept up, and counts as one that goes on as it did before. Only a fund gets it as it is.
    const bool isForRest = terms.mode == "P" && terms.payingYears > 1;
    const plans::TDMPlan* plan = plans::FindPlan(terms.plan);
    const bool goesOn = forRules && isForRest && terms.before.until.isValid() && !(plan && plan->traits.unitLinked);
    policy.Mode = goesOn ? terms.before.mode : terms.mode;
    // UnpaidFrom is given the policy with its new terms and mode already in place, so this cannot
    // move further up. The earlier of the two days decides whether the second premium applies.
    policy.Premium = goesOn ? terms.before.premium : terms.PremiumOn(std::min(plans::UnpaidFrom(policy), policy.AsOnDate));
    plans::FindShiftedDue(policy, held.from);    // They begin with a premium.
    // Moves to the next anniversary, but not beyond the paying term. With a DOC of 1 April 2010,
    // 15 paying years and an AsOnDate of 15 June 2018, eight whole years have passed and FUP
    // becomes 1 April 2019; it stops at 1 April 2025.
    if (isForRest && forRules) policy.FUP = policy.DOC.addYears(std::min(WholeYears(policy.DOC, policy.AsOnDate) + 1, terms.payingYears));
    // Clears whatever `Former` held before; TellFormerPremiums therefore has to run after PutOn,
    // and reads RestAtOnce from here.
    policy.Former = {.RestAtOnce = isForRest};
    // Starts from the riders as sold each time, which is what FitRiders needs.
    policy.Riders = riders;
    FitRiders(policy, held.newPremium);
}

void TermsHeld::Put(plans::TPolicyDetail& policy, QDate day, const QString& statusToday) const
{
    if (!HaveChanged()) return;
    const Period& held = InForce(day, statusToday);
    PutOn(held, true, policy);
    // On the first terms there are no former premiums to tell. TellFormerPremiums uses the plan
    // without a check, so an unknown one must stop here.
    if (&held != &periods.front() && plans::FindPlan(policy.PlanInternalNo)) TellFormerPremiums(held, policy);
}

// A conversion that has changed nothing but the premium put it right, as an import does: the right one was paid on the terms before, too.
static void PutPremiumsRight(std::vector<Period>& periods, size_t last)
{
    // Leaves the premium out, as that is the one difference allowed between two such periods.
    const auto soldAs = [](const Terms& t) { return std::tie(t.plan, t.term, t.payingYears, t.mode, t.sumAssured, t.accidentAmount); };
    // Goes backwards, so that the last premium is handed on through a whole chain. Premiums of
    // 1000, 1020 and 1050 on otherwise equal terms all become 1050; going forward, the first would
    // get only 1020.
    for (size_t i = last; i > 0; --i) {
        const Period& now = periods[i];
        Period& before = periods[i - 1];
        if (now.terms.mode != "P" && soldAs(before.terms) == soldAs(now.terms))
            std::tie(before.terms.premium, before.newPremium) = std::tie(now.terms.premium, now.newPremium);
    }
}

// Fills in `Former`, for a policy that stands on the terms of `held`.
void TermsHeld::TellFormerPremiums(const Period& held, plans::TPolicyDetail& policy) const
{
    const plans::TDMPlan& plan = *plans::FindPlan(policy.PlanInternalNo);
    const auto partsOf = [&](const auto& of) { return plans::PremiumParts{of.Premium - plan.PaidForRiders(of), plan.PaidForTheSum(of)}; };
    plans::FormerPremiums& former = policy.Former;
    // Instalments leaves out the day it is given. One day more takes in the single premium itself:
    // if that fell due on 1 June 2020, `Until` is 2 June. For other conversions the first premium
    // on the new terms stays out.
    former.Until = former.RestAtOnce ? std::max(policy.DOC, held.terms.before.until).addDays(1) : held.from;
    former.Present = partsOf(policy);

    // Works on a copy, as the premiums put right serve this replay only. `held` still refers to
    // the periods of this object, so its index is taken from those.
    TermsHeld right = *this;
    PutPremiumsRight(right.periods, size_t(&held - periods.data()));
    const Period* period = nullptr;
    plans::TPolicyDetail then;
    for (const plans::Flow& paid : right.Instalments(policy.DOC, former.Until)) {
        // Puts the terms on afresh only when the period changes, starting from `policy` so that
        // nothing of the period before is left over.
        if (const Period& own = right.PeriodOn(paid.Date); &own != period) {
            period = &own;
            then = policy;
            right.PutOn(own, true, then);
        }
        const plans::PremiumParts parts = partsOf(then);
        // Splits what was paid in the proportions of the premium on those terms. If 50000 was paid
        // at once where the former premium is 10000, of which 9000 is for the sum, 45000 counts
        // for the sum.
        const auto paidFor = [&](Money part) { return Money::MulDiv(paid.Amount, part, then.Premium); };
        former.Paid.push_back({{paidFor(parts.WithAccident), paidFor(parts.ForTheSum)}, paid.Date});
    }
}

void TermsHeld::PutOnDue(plans::TPolicyDetail& policy, QDate due) const
{
    policy.FUP = due;
    // Passing false keeps the FUP just set and shows a single premium as such, not the former
    // mode.
    if (HaveChanged()) PutOn(due.isValid() ? PeriodOn(due) : periods.back(), false, policy);
}

void SetSumsInForce(Database& db, const std::vector<Row>& policies)
{
    QVariantList keys = KeysOf(policies, "PolicyPropInternalNo");
    // Narrows the list to policies with a stored period 1, so that ReadTerms does not load the
    // rest.
    if (!keys.isEmpty())
        keys = db.Column("select PolicyPropInternalNo from PolicyPeriod where PeriodNo = 1 and PolicyPropInternalNo in (:policies)",
                         {{"policies", keys}});
    if (keys.isEmpty()) return;
    const auto held = ReadTerms(db, keys);
    for (Row policy : policies) {
        const auto terms = held.constFind(policy.Int("PolicyPropInternalNo"));
        // Rows of other policies keep the sums they came with.
        if (terms == held.cend()) continue;
        // The rows must bring PolicyStatus, since InForce needs it to judge an unpaid premium.
        const Terms& today = terms->InForce(Today(), policy.Text("PolicyStatus")).terms;
        policy["SumAssured"] = QVariant::fromValue(today.sumAssured);
        policy["AccidentAmount"] = QVariant::fromValue(today.accidentAmount);
    }
}

}
