/*
 * Rebuilds a stored policy as it stood on a given day, in the form that the plan rules take.
 * ReadForWorth fetches the policy's row and ReadParts its terms, riders and members; PolicyOn
 * joins them and sets the first unpaid premium, FUP, to what it was on that day. RunForLife and
 * ExpectLoyalty then fill in what a caller wants besides, and HadStoppedPaying judges the status
 * from the result.
 */
#include "worth/PolicyOn.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "plans/RiderNo.h"
#include "plans/Status.h"
#include "plans/units/StoppedFund.h"
#include "platform/system/Today.h"
#include "worth/Worth.h"

using namespace plans;

// The condition goes into the SQL as it is, so values belong in named parameters. A policy without
// its transaction or its holder's row isn't found, as both joins are inner ones.
std::shared_ptr<RecordSet> ReadForWorth(const QString& condition, const Values& values)
{
    // Worth::Joins() has to begin and end with a blank, since the text before it and the "where"
    // after it bring none.
    const auto found = std::make_shared<RecordSet>(
        Db(), "select p.PolicyPropInternalNo, p.PlanInternalNo, p.HolderInternalNo, p.PolicyStatus, t.Date as DOC, p.Term, p.PremiumPayiTerm, "
              "p.Mode, p.SumAssured, "
              "p.AccidentAmount, p.Premium, " +
                  Worth::Columns() +
                  " from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                  "join Member as h on h.MemberInternalNo = p.HolderInternalNo" +
                  Worth::Joins() + "where " + condition);
    found->Open(values);
    return found;
}

std::shared_ptr<RecordSet> ReadForWorth(int policy) { return ReadForWorth("p.PolicyPropInternalNo = :policy", {{"policy", policy}}); }

static QHash<int, std::vector<THolderDetail>> MembersOf(const QVariantList& policies)
{
    // The left join keeps a member whose person isn't found, with no name or birth date. The order
    // puts 'P' first, then 'S', then the others by key, and the lists below keep it. An empty
    // PrintName gives way to Name.
    RecordSet rows(Db(), "select x.*, " + BirthDateForAges("m") +
                             " as HolderBorn, m.Sex, coalesce(nullif(m.PrintName, ''), m.Name) as Name from PolicyProposalHolder as x "
                             "left join Member as m on m.MemberInternalNo = x.HolderInternalNo where x.PolicyPropInternalNo in (:policies) "
                             "order by case x.Relationship when 'P' then 0 when 'S' then 1 else 2 end, x.PolicyProposalHolderInternalNo");
    rows.Open({{"policies", policies}});
    QHash<int, std::vector<THolderDetail>> members;
    for (const Row& row : rows.Rows())
        members[row.Int("PolicyPropInternalNo")].push_back({.HolderInternalNo = row.Int("HolderInternalNo"),
                                                            .BirthDate = row.Date("HolderBorn"),
                                                            .Relationship = row.Text("Relationship"),
                                                            .SumAssured = row.Amount("SumAssured"),
                                                            .Sex = row.Text("Sex"),
                                                            .Name = row.Text("Name")});
    return members;
}

QHash<int, PolicyParts> ReadParts(const QVariantList& policies)
{
    const auto terms = ledger::ReadTerms(Db(), policies);
    const auto riders = ledger::ReadRiders(Db(), policies);
    const auto members = MembersOf(policies);
    QHash<int, PolicyParts> parts;
    // Each policy asked for gets an entry, with empty parts if it has none, so callers needn't
    // tell the two apart.
    for (const QVariant& policy : policies)
        parts[policy.toInt()] = {terms.value(policy.toInt()), riders.value(policy.toInt()), members.value(policy.toInt())};
    return parts;
}

// Each is read only if the policy has some.
PolicyParts ReadParts(Row policy)
{
    // The row has to carry the columns Periods and Riders, which tell whether a query is worth
    // making. Members go by the plan's switch instead, so a plan that isn't found gives none.
    const int key = policy.Int("PolicyPropInternalNo");
    const TDMPlan* plan = FindPlan(policy.Int("PlanInternalNo"));
    PolicyParts parts;
    if (policy.Has("Periods")) parts.terms = ledger::ReadTerms(Db(), {key}).value(key);
    if (policy.Has("Riders")) parts.riders = ledger::ReadRiders(Db(), {key}).value(key);
    if (plan && plan->traits.switches.FMultiMember) parts.members = MembersOf({key}).value(key);
    return parts;
}

namespace {

struct DuesOnRecord {
    QDate first;
    QDate firstUnpaid;    // on a day, also if it was paid since
};

// What is waived counts as paid when it falls due.
DuesOnRecord ReadDues(int policy, QDate day)
{
    // A due counts as unpaid if it is still short, or if it was paid only after the day. On 10
    // March, a premium due on 1 March and paid on 20 March is unpaid, unless it was deducted.
    // Where no payment day is known, the due date stands for it. The aggregates give one row even
    // without dues, with both dates invalid.
    RecordSet dues(Db(), "select min(d.DueDate) as FromDate, min(case when d.PremiumAmount > d.AdjustAmount or (coalesce(" + PaymentDay("d") +
                             ", d.DueDate) > :day and (d.DueDate > :day or not " + WasDeducted("d") +
                             ")) then d.DueDate end) as FUP from PremiumDue as d join PolicyProposal as p "
                             "on p.PolicyPropInternalNo = d.PolicyPropInternalNo where d.PolicyPropInternalNo = :policy");
    dues.Open({{"policy", policy}, {"day", day}});
    return {dues.At(0).Date("FromDate"), dues.At(0).Date("FUP")};
}

// The first premium that falls due after a day; the end of premiums, if none does.
QDate NextToPay(const BenefitArgs& args, QDate day)
{
    // With a DOC of 1 January 2010 and ten paying years, a next due beyond the last premium
    // becomes 1 January 2020.
    const QDate next = NextDue(args, day);
    return IsAfterLastPremium(args.PremiumPayingTerm, args.Mode, args.DOC, next) ? args.DOC.addYears(args.PremiumPayingTerm) : next;
}
}

// The parts have to be those of the same policy as the row. Other fields are taken as stored; FUP
// and the terms are what may have to go back to the day.
BenefitArgs PolicyOn(QDate day, Row p, const PolicyParts& parts)
{
    BenefitArgs args{{.StoredKey = p.Int("PolicyPropInternalNo"),
                      .PlanInternalNo = p.Int("PlanInternalNo"),
                      .HolderInternalNo = p.Int("HolderInternalNo"),
                      .JointHolderInternalNo = p.Int("JointHolderInternalNo"),
                      .ProposerInternalNo = p.Int("ProposerInternalNo"),
                      .HolderBirthDate = p.Date("HolderBorn"),
                      .JointHolderBirthDate = p.Date("JointBorn"),
                      .ProposerBirthDate = p.Date("ProposerBorn"),
                      .HolderSex = p.Text("Sex"),
                      .DOC = p.Date("DOC"),
                      .AsOnDate = day,
                      .FUP = p.Date("FUP"),
                      .Term = p.Int("Term"),
                      .PremiumPayingTerm = p.Int("PremiumPayiTerm"),
                      .Mode = p.Text("Mode"),
                      .SumAssured = p.Amount("SumAssured"),
                      .AccidentAmount = p.Amount("AccidentAmount"),
                      .Premium = p.Amount("Premium"),
                      .CancerCoverOption = p.Int("CancerCoverOption"),
                      .SurvivalBenefitOption = p.Amount("SurvivalBenefitOption"),
                      .NomineeAge = p.Int("ChildAge"),
                      .FundInternalNo = p.Int("FundInternalNo"),
                      .AnnuityMode = p.Text("AnnuityMode"),
                      .Annuity = p.Amount("Annuity"),
                      .AnnuityOptionInternalNo = p.Int("AnnuityOptionInternalNo"),
                      .CashOption = p.Bit("CashOption")},
                     {.BonusRateAfterPPT = p.Amount("BonusRateAfterPPT")}};
    args.Units = p.Amount("Unit");
    args.Members = parts.members;
    args.Riders = parts.riders;
    // Is given the FUP as stored, so it has to come before the steps that may replace it.
    FindShiftedDue(args, args.FUP);
    ledger::TermsHeld terms = parts.terms;
    bool hadPaidNoneOnRecord = false;
    const bool hasWaiver = std::ranges::count(args.Riders, premiumWaiver, &TRider::RiderInternalNo) > 0;
    // From today on the stored FUP holds, so the dues are read for earlier days only. A waiver is
    // the exception: its premiums count as paid when they fall due, so FUP moves with the day even
    // in the future. Mode "P" needs no look at the dues unless the terms have changed.
    if ((args.Mode != "P" || terms.HaveChanged()) && (day < Today() || hasWaiver)) {
        const DuesOnRecord dues = ReadDues(args.StoredKey, day);
        // Invalid if every due on record was paid by then. The change of terms below can still set
        // a date.
        args.FUP = dues.firstUnpaid;
        terms.GoBackTo(dues.firstUnpaid);
        // Holds too if no due is on record at all, since two invalid dates are equal.
        hadPaidNoneOnRecord = dues.firstUnpaid == dues.first;
    }
    // Up to where other terms begin, all is paid.
    if (const QDate change = terms.ChangeAfter(day); change.isValid() && (!args.FUP.isValid() || change < args.FUP)) args.FUP = change;
    // NextToPay and UnpaidFrom work on args as this leaves them, so it has to come before both.
    terms.Put(args, day, p.Text("PolicyStatus"));
    // Nobody knows when the premiums before the first one on record were paid. Those that have fallen due by today count from their due dates on.
    const QDate next = hadPaidNoneOnRecord ? NextToPay(args, day) : QDate();
    // Say yearly premiums run from 1 April 2010 but the record begins with 1 April 2020. For 15
    // May 2018 the dues would give 2020 as FUP, though the next premium was that of 1 April 2019,
    // so FUP becomes that day or an earlier one from UnpaidFrom. If the next one is still to come
    // after today, FUP stays.
    if (next.isValid() && next <= Today()) args.FUP = std::min(next, UnpaidFrom(args));
    return args;
}

void RunForLife(BenefitArgs& args)
{
    const TDMPlan* plan = FindPlan(args.PlanInternalNo);
    // A term of 0 stands for one without an end, which here runs to the age of 100: who began at
    // 35 gets 65 years. Annuities keep their 0, as does a policy whose plan or holder's birth date
    // isn't known.
    if (plan && !args.Term && !plan->IsAnnuity() && args.HolderBirthDate.isValid()) args.Term = 100 - plan->GetAge(args.HolderBirthDate, args.DOC);
}

// PolicyOn leaves these two unset, so loyalty counts only where a caller asks for it here. The row
// has to carry both columns.
void ExpectLoyalty(Row policy, Assumptions& assumptions)
{
    assumptions.LoyaltyRate = policy.Amount("LoyaltyAddition");
    assumptions.LoyaltyBasis = policy.Text("LoyaltyBasedOn");
}

bool HadStoppedPaying(const TPolicyDetail& args, const QString& statusToday)
{
    // Nothing is on record for a future day, so today's status decides, or whether the policy
    // rests unpaid by then.
    if (args.AsOnDate > Today()) return HasStoppedPaying(statusToday) || RestsUnpaid(args, statusToday);
    // For today and earlier, statusToday is ignored and the status is worked out anew: a policy
    // that lapsed in 2020 was still paying in 2018. This needs the FUP of that day, as PolicyOn
    // gives it, and not the stored one.
    return HasStoppedPaying(GetPolicyStatus(args.PlanInternalNo, {.Mode = args.Mode,
                                                                  .Term = args.Term,
                                                                  .PremiumPayingTerm = args.PremiumPayingTerm,
                                                                  .DOC = args.DOC,
                                                                  .FUP = args.FUP,
                                                                  .HolderBirthDate = args.HolderBirthDate,
                                                                  .AsOnDate = args.AsOnDate}));
}
