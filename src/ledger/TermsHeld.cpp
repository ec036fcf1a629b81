#include "ledger/TermsHeld.h"
#include "core/InstalmentInMode.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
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
            .premium2From = premium2From};
}

Terms TermsOf(Row policy) { return TermsOf(policy, policy.Date("Premium2DOC")); }

// A conversion that leaves the premium as it was has set no new one. One to a single premium for the rest may name the paying term of 1 that such
// premiums have. The one that was sold goes on.
static void FollowTermsBefore(std::vector<Part>& parts)
{
    for (size_t i = 1; i < parts.size(); ++i) {
        auto& [from, terms, newPremium] = parts[i];
        const Terms& last = parts[i - 1].terms;
        const bool isAsBefore = terms.mode == "P" || (terms.mode == last.mode && terms.PremiumOn(from) == last.PremiumOn(from));
        newPremium = isAsBefore ? parts[i - 1].newPremium : from;
        if (terms.mode != "P") continue;
        if (terms.payingYears == 1) terms.payingYears = last.payingYears;
        terms.before = last.mode == "P" ? last.before : Terms::Before{from, last.mode, last.PremiumOn(from)};
    }
}

QHash<int, TermsHeld> ReadTerms(Database& db, const QVariantList& policies)
{
    const QString terms = "x.PolicyPropInternalNo, x.PlanInternalNo, x.Term, x.PremiumPayiTerm, x.Mode, x.SumAssured, x.AccidentAmount, x.Premium, "
                          "x.Premium2, ";
    RecordSet rows(db, "select " + terms + "x.Premium2DOC from PolicyProposal as x where x.PolicyPropInternalNo in (:policies)"),
        periods(db, "select " + terms +
                        "x.FromDate, (select min(due.DueDate) from PremiumDue as due where due.PolicyPropInternalNo = x.PolicyPropInternalNo "
                        "and due.PremiumAmount > due.AdjustAmount) as DueDate from PolicyPeriod as x where x.PolicyPropInternalNo in (:policies) "
                        "order by x.PolicyPropInternalNo, x.PeriodNo");
    rows.Open({{"policies", policies}});
    periods.Open({{"policies", policies}});
    QHash<int, TermsHeld> held;
    for (const Row& policy : rows.Rows()) held[policy.Int("PolicyPropInternalNo")] = TermsHeld(TermsOf(policy));
    QHash<int, std::vector<Part>> converted;
    for (const Row& period : periods.Rows()) {
        const int policy = period.Int("PolicyPropInternalNo");
        TermsHeld& own = held[policy];
        converted[policy].push_back({period.Date("FromDate"), TermsOf(period, own.First().premium2From)});
        own.unpaid = period.Date("DueDate");
    }
    for (auto [policy, parts] : converted.asKeyValueRange()) {
        FollowTermsBefore(parts);
        held[policy].parts = std::move(parts);
    }
    return held;
}

const Part& TermsHeld::PartOn(QDate day) const
{
    return *(std::ranges::find_if(parts.begin() + 1, parts.end(), [&](const Part& part) { return part.from > day; }) - 1);
}

const Terms& TermsHeld::On(QDate due) const { return PartOn(due).terms; }

const Part& TermsHeld::InForce(QDate day, const QString& statusToday) const
{
    const bool isOwed = unpaid.isValid() && day >= unpaid && (day <= Today() || HasStoppedPaying(statusToday));
    const Part* part = &PartOn(isOwed ? unpaid : day);
    while (isOwed && part->terms.mode == "P" && part != &parts.front()) --part;
    return *part;
}

QDate TermsHeld::ChangeAfter(QDate day) const
{
    const auto later = std::ranges::find_if(parts.begin() + 1, parts.end(), [&](const Part& part) { return part.from > day; });
    return later == parts.end() ? QDate() : later->from;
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
        const QDate change = ChangeAfter(due), next = terms.mode == "P" || !GetModeMonths(terms.mode) ? QDate() : began.addMonths(months);
        const bool changes = change.isValid() && (!next.isValid() || change <= next);
        if (changes) std::tie(began, months) = std::pair(change, 0);
        due = changes ? change : next;
    }
    return instalments;
}

bool TermsHeld::AsksAtOnce(QDate commencement, QDate due, QDate dueBefore) const
{
    if (due == commencement || due == unpaid) return true;
    const Terms& replaced = On(due.addDays(-1));
    return !IsAfterLastPremium(replaced.payingYears, replaced.mode, commencement, AddOneInstalment(replaced.mode, dueBefore));
}

// A single premium for the rest leaves what was paid for the riders until then.
static QString ModeOfRiders(const plans::TPolicyDetail& policy) { return policy.Rest.Date.isValid() ? policy.Rest.Mode : policy.Mode; }

void SetRiders(plans::TPolicyDetail& policy, std::vector<plans::TRider> stored, const TermsHeld& held)
{
    policy.Riders = std::move(stored);
    for (plans::TRider& rider : policy.Riders) rider.RiderPremium = InstalmentInMode(rider.RiderPremium, held.First().mode, ModeOfRiders(policy));
}

// What the rider may cover of the policy: a waiver its premium, any other as much of its sum as the plan allows.
static Money MostOf(const plans::TRider& rider, const plans::TPolicyDetail& policy)
{
    const int no = rider.RiderInternalNo;
    if (no == plans::premiumWaiver || no == plans::illnessWaiver) return GetAnnualisedAmount(policy.Mode, policy.Premium);
    if (const plans::TDMPlan* plan = plans::FindPlan(policy.PlanInternalNo))
        for (const plans::RiderRow& row : plan->traits.riders)
            if (row.no == no && row.doc.Has(policy.DOC)) return Percent(policy.SumAssured, row.ofBasic);
    return policy.SumAssured;
}

bool IsPaidUp(const plans::TRider& rider, QDate commencement, QDate newPremium)
{
    return rider.RiderPremiumPayingTerm > 0 && commencement.addYears(rider.RiderPremiumPayingTerm) <= newPremium;
}

void FitRiders(plans::TPolicyDetail& converted, QDate newPremium)
{
    for (plans::TRider& rider : converted.Riders) {
        if (IsPaidUp(rider, converted.DOC, newPremium)) rider.RiderPremium = 0;
        const Money most = MostOf(rider, converted);
        if (rider.RiderSumAssured <= most) continue;
        rider.RiderPremium = Money::MulDiv(rider.RiderPremium, most, rider.RiderSumAssured);
        rider.RiderSumAssured = most;
    }
}

void SetTerms(plans::TPolicyDetail& policy, const Part& held)
{
    const Terms& terms = held.terms;
    const QString before = ModeOfRiders(policy);
    policy.PlanInternalNo = terms.plan;
    policy.Term = terms.term;
    policy.PremiumPayingTerm = terms.payingYears;
    policy.Mode = terms.mode;
    policy.SumAssured = terms.sumAssured;
    policy.AccidentAmount = terms.accidentAmount;
    policy.Premium = terms.PremiumOn(std::min(plans::UnpaidFrom(policy), policy.AsOnDate));
    plans::FindShiftedDue(policy, held.from);    // They begin with a premium.
    // A single premium for the rest leaves the paying term as it was sold, since benefits and rates go by it. Once it is paid, the policy stands as
    // one whose premiums are kept up.
    policy.Rest = {};
    if (terms.mode == "P" && terms.payingYears > 1) {
        policy.FUP = policy.DOC.addYears(std::min(WholeYears(policy.DOC, policy.AsOnDate) + 1, terms.payingYears));
        policy.Rest = {terms.before.until, terms.PremiumOn(terms.before.until), terms.before.mode, terms.before.premium};
    }
    for (plans::TRider& rider : policy.Riders) rider.RiderPremium = InstalmentInMode(rider.RiderPremium, before, ModeOfRiders(policy));
    FitRiders(policy, held.newPremium);
}

// The policies of which a conversion has changed a sum or will do so. They are few, and to read the terms of all would take as long as the list.
static QVariantList WithOtherSums(Database& db, const QVariantList& policies)
{
    const auto differsIn = [](const QString& table) {
        return "exists (select 1 from " + table +
               " as other where other.PolicyPropInternalNo = p.PolicyPropInternalNo "
               "and (other.SumAssured <> p.SumAssured or other.AccidentAmount <> p.AccidentAmount))";
    };
    return List(KeysOf(db.Run("select p.PolicyPropInternalNo from PolicyProposal as p where p.PolicyPropInternalNo in (:policies) and (" +
                                  differsIn("ConversionHistory") + " or " + differsIn("Conversion") + ')',
                              {{"policies", policies}})));
}

void SetSumsInForce(Database& db, const std::vector<Row>& policies)
{
    QVariantList keys;
    for (const Row& policy : policies) keys << policy.Value("PolicyPropInternalNo");
    if (!keys.isEmpty()) keys = WithOtherSums(db, keys);
    if (keys.isEmpty()) return;
    const auto held = ReadTerms(db, keys);
    for (Row policy : policies) {
        const auto terms = held.constFind(policy.Int("PolicyPropInternalNo"));
        if (terms == held.cend() || !terms->HaveChanged()) continue;    // Another desk may just have deleted it.
        const Terms& today = terms->InForce(Today(), policy.Text("PolicyStatus")).terms;
        policy["SumAssured"] = QVariant::fromValue(today.sumAssured);
        policy["AccidentAmount"] = QVariant::fromValue(today.accidentAmount);
    }
}

}
