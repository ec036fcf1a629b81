#include "presentations/family/StoredPolicy.h"
#include "core/People.h"
#include "ledger/SurvivalBenefits.h"
#include "plans/RateWatch.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "reports/common/PolicyRows.h"
#include "reports/common/Query.h"
#include "reports/common/Worth.h"

using namespace plans;
using reports::Query;

namespace family {
namespace {

QString PolicySql()
{
    return "select " + reports::PolicyColumns() + ", " + Worth::Columns() + R"(, p.JointHolderInternalNo, p.ProposerInternalNo,
        joint.PrintName as JointHolder, h.Name as HolderMember, proposer.Name as ProposerMember, i.PlanName, p.Nominee, p.TaxBenefitTo,
        c.IsServiceTaxApplicable, agencyBranch.BranchNo as AgencyBranchNo )" +
           reports::FromPolicy() + Worth::Joins() +
           " left join Branch as agencyBranch on agencyBranch.BranchInternalNo = g.BranchInternalNo {where} order by p.PolicyPropInternalNo";
}

// Whose tax the premiums lower. Unless the policy names somebody, that is its holder, and of a child's policy the proposer.
QString TaxpayerOf(Row row, QDate holderBorn)
{
    if (row.Has("TaxBenefitTo")) return row.Text("TaxBenefitTo");
    const bool isChild = holderBorn.isValid() && GetAgeOnDate(false, holderBorn, Today()) < fullAge;
    return row.Text(isChild && row.Has("ProposerMember") ? "ProposerMember" : "HolderMember");
}

StoredPolicy PolicyOf(Row row, const PolicyParts& parts)
{
    const ledger::TermsHeld& terms = parts.terms;
    Worth worth(row, Today(), parts);
    worth.ExpectLoyalty(row);
    StoredPolicy policy{.key = row.Int("PolicyPropInternalNo"),
                        .policyNo = row.Text("PolicyNo"),
                        .holder = row.Text("HolderName"),
                        .jointHolder = row.Text("JointHolder"),
                        .status = row.Text("PolicyStatus"),
                        .planNo = row.Text("PlanNo"),
                        .planName = row.Text("PlanName"),
                        .nominee = WithoutNumber(row.Text("Nominee")),
                        .taxBenefitTo = row.Text("TaxBenefitTo"),
                        .branchNo = row.Text(row.Has("BranchNo") ? "BranchNo" : "AgencyBranchNo"),
                        .taxpayer = TaxpayerOf(row, worth.args.HolderBirthDate),
                        .ecs = row.Bit("ECS"),
                        .settled = worth.isClosed,
                        .plan = worth.plan,
                        .args = worth.ForProjection(),
                        .terms = terms,
                        .next = ledger::TermsOf(row),
                        .nextPremium = row.Amount("NextPremium"),
                        .unpaid = row.Date("FUP"),
                        .unpaidNow = worth.args.FUP,
                        .loanTaken = row.Amount("LoanAmount"),
                        .ownReturn = row.Amount("AnnualReturn"),
                        .fundLacksCharges = worth.fundLacksCharges};
    BenefitArgs& args = policy.args;
    if (terms.HaveChanged() && !policy.HasStopped()) {
        args.FUP = policy.unpaid;
        ledger::SetTerms(args, {policy.unpaid, terms.On(policy.unpaid.isValid() ? policy.unpaid : terms.LastChange())});
        if (policy.unpaid.isValid()) args.FUP = policy.unpaid;
    }
    ledger::SetRiders(args, parts.riders, terms);
    args.FUP = UnpaidFrom(args);
    args.JointHolderInternalNo = row.Int("JointHolderInternalNo");
    args.ProposerInternalNo = row.Int("ProposerInternalNo");
    if (!policy.plan) return policy;

    const bool isExempt = !row.Value("IsServiceTaxApplicable").isNull() && !row.Bit("IsServiceTaxApplicable");
    policy.taxed = !isExempt && policy.plan->IsServiceTaxApplicable(args.DOC);
    policy.fundReturn = policy.plan->GetAnnualReturn(args.FundInternalNo);
    return policy;
}

QVariantList KeysOf(const std::vector<StoredPolicy>& policies)
{
    QVariantList keys;
    for (const StoredPolicy& policy : policies) keys << policy.key;
    return keys;
}

// Gives each row of a query over these policies to its policy.
void ForRowsOf(std::vector<StoredPolicy>& policies, const QString& sql, const std::function<void(StoredPolicy&, Row)>& take)
{
    Query query;
    for (const Row& row : query.Rows(sql, {{"policies", KeysOf(policies)}}))
        take(*std::ranges::lower_bound(policies, row.Int("PolicyPropInternalNo"), {}, &StoredPolicy::key), row);
}

void AddClaim(StoredPolicy& policy, Row row)
{
    policy.claims.push_back({row.Date("Date"), row.Text("MaturityType"), row.Amount("Amount"), row.Text("Died"), row.Date("BirthDate")});
    const auto goesOn = [&] {
        return policy.CoversAfterMaturity() ||
               (policy.plan && LeavesPension(*policy.plan, policy.On(policy.Matures(), policy.Years()), row.Amount("Amount")));
    };
    policy.settled |= row.Bit("IsClosing") && !(row.Text("MaturityType") == "MA" && goesOn());
    if (policy.status == "C" && row.Bit("IsDeath") && !policy.died.isValid()) policy.died = row.Date("Date");
}

}

QString Selection::Condition() const
{
    return kind == Family ? "h.FamilyInternalNo = :key" : kind == Member ? "h.MemberInternalNo = :key" : "p.PolicyPropInternalNo = :key";
}

int StoredPolicy::AgeOn(QDate day, QDate born) const { return plan ? plan->GetAge(born, day) : GetAgeOnDate(false, born, day); }

int StoredPolicy::Years() const { return args.Term ? args.Term : 100 - AgeOn(args.DOC); }

bool StoredPolicy::CoversAfterMaturity() const { return plan && !IsAnnuity() && plan->GetExtendedCoverYears(args) > 0; }

const StoredPolicy::Claim* StoredPolicy::MaturityClaim() const
{
    const auto claim = std::ranges::find(claims, "MA", &Claim::type);
    return claim == claims.end() ? nullptr : &*claim;
}

std::optional<LockedFund> StoredPolicy::FindLockedFund() const { return plan ? plans::FindLockedFund(*plan, args, status) : std::nullopt; }

QDate StoredPolicy::Matures() const
{
    const std::optional<LockedFund> locked = FindLockedFund();
    return locked ? locked->paidOn : args.DOC.addYears(Years());
}

bool StoredPolicy::GetsPension() const
{
    if (!IsAnnuity()) return false;
    if (HeldFund()) return true;
    BenefitArgs vested = args;
    vested.AsOnDate = args.DOC.addYears(args.Term);
    if (!HadStoppedPaying(vested, status)) vested.FUP = vested.AsOnDate;
    return !VestsInCash(*plan, vested);
}

std::optional<BenefitArgs> StoredPolicy::HeldFund() const
{
    if (!plan || !HasStopped()) return {};
    return FindHeldPension(*plan, args, [&](QDate day) { return On(day, Years()); });
}

bool StoredPolicy::PaysPriceBack() const
{
    return IsAnnuity() && (plan->traits.payingYears || plans::Among(plan->traits.priceAt100, args.AnnuityOptionInternalNo));
}

QString StoredPolicy::PlanText() const { return planNo + '/' + QString::number(next.term) + '/' + QString::number(next.payingYears); }

BenefitArgs StoredPolicy::Now() const
{
    BenefitArgs now = args;
    if (!terms.HaveChanged()) return now;
    now.FUP = unpaidNow;
    ledger::SetTerms(now, terms.InForce(Today(), status));
    now.FUP = UnpaidFrom(now);
    return now;
}

BenefitArgs StoredPolicy::On(QDate day, int yearsOfLife) const
{
    BenefitArgs then = args;
    then.AsOnDate = day;
    if (terms.HaveChanged()) ledger::SetTerms(then, terms.InForce(day, status));
    if (!HadStoppedPaying(then, status)) then.FUP = day;
    if (plan && plan->traits.ridersInPremium && !plan->traits.unitLinked)              // A fund gets the whole premium.
        for (const TRider& rider : then.Riders) then.Premium -= rider.RiderPremium;    // It isn't paid back.
    if (!then.Term && !IsAnnuity()) then.Term = yearsOfLife;                           // A pension without a term has begun.
    GrowFund(then);                                                                    // It pays for the riders, too.
    then.Riders.clear();
    return then;
}

Figure StoredPolicy::PaysOn(QDate day) const
{
    const auto paid = benefitsPaid.find(day);
    if (paid != benefitsPaid.end()) return paid->second;
    const RateWatch charges;
    const std::optional<LockedFund> locked = FindLockedFund();
    BenefitArgs then = On(locked && locked->paidOn == day ? locked->since : day, Years());
    then.AsOnDate = day;
    return Worth(then, charges.lacks).Payout();
}

void StoredPolicy::GrowFund(BenefitArgs& then) const
{
    if (!plan) return;
    if (fundLacksCharges) RateWatch::Miss();
    if (LastPricedDay(*plan, then) > args.AsOnDate) return plans::GrowFund(*plan, Now(), AnnualReturn(), then);
    // The price on that day is known, and so are the premiums that the fund has got, with the one of the day itself.
    const QDate paidTo = std::exchange(then.FUP, std::min(std::max(then.FUP, then.AsOnDate.addDays(1)), args.FUP));
    CompleteFund(*plan, then, ownReturn);
    then.FUP = paidTo;
}

std::vector<StoredPolicy> ReadPolicies(const Selection& selection)
{
    const bool isMember = selection.kind == Selection::Member;
    Query query;
    query.Where(isMember ? "(p.HolderInternalNo = :key or p.JointHolderInternalNo = :key)" : selection.Condition(), {{"key", selection.key}});
    std::vector<StoredPolicy> policies;
    const std::vector<Row> rows = query.Rows(PolicySql());
    const QVariantList keys = reports::KeysOf(rows, "PolicyPropInternalNo");
    const auto parts = ReadParts(keys);
    const auto paid = reports::PremiumsPaid(rows, parts);
    for (const Row& row : rows) {
        policies.push_back(PolicyOf(row, parts.value(row.Int("PolicyPropInternalNo"))));
        policies.back().premiumsPaid = paid.value(policies.back().key);
        policies.back().forHeirs = PaidToHeirs(row);
        policies.back().heldJointly = isMember && row.Int("HolderInternalNo") != selection.key;
    }
    const auto waived = ledger::ReadWaived(Db(), keys);
    const auto benefits = ledger::ReadSurvivalBenefits(Db(), keys);
    for (StoredPolicy& policy : policies) {
        policy.waived = waived.value(policy.key);
        for (const ledger::SurvivalBenefit& benefit : benefits.value(policy.key)) {
            policy.benefitDates.push_back(benefit.due);
            if (benefit.IsClaimed()) policy.benefitsPaid[benefit.due] = benefit.paid;
        }
    }
    ForRowsOf(policies,
              "select x.PolicyPropInternalNo, x.MaturityType, x.MaturityType in " + closingClaims + " as IsClosing, x.MaturityType in " +
                  deathClaims + " as IsDeath, x.Amount, t.Date, dead.PrintName as Died, " + BirthDateForAges("dead") +
                  R"( as BirthDate from Maturity as x
        join InsuranceTransaction as t on t.TransactionInternalNo = x.MaturityInternalNo
        join PolicyProposal as p on p.PolicyPropInternalNo = x.PolicyPropInternalNo
        left join Member as dead on dead.MemberInternalNo = coalesce(x.DiedInternalNo, p.HolderInternalNo) and x.MaturityType in )" +
                  deathClaims + R"(
        where x.PolicyPropInternalNo in (:policies) and x.MaturityType <> 'SB' order by t.Date, x.MaturityInternalNo)",
              AddClaim);
    return policies;
}

std::vector<FundValue> BuildPlanNAVReturn(const Selection& selection)
{
    Query query;
    query.Where(selection.Condition(), {{"key", selection.key}});
    std::vector<FundValue> values;
    for (const Row& row : query.Rows("select " + FirstPrice() + R"( as DOCNAV,
            p.PolicyPropInternalNo, p.PolicyNo, p.PlanInternalNo, p.FundInternalNo, i.PlanNo, u.Name, t.Date as DOC, p.AnnualReturn
        from PolicyProposal as p
        join Member as h on h.MemberInternalNo = p.HolderInternalNo
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo
        join Fund as u on u.FundInternalNo = p.FundInternalNo
        {where} order by t.Date, p.PolicyNo)")) {
        const auto prices = Rows<tariff::InsurancePlanNAV>(row.Int("PlanInternalNo"), row.Int("FundInternalNo"));
        if (prices.empty()) continue;
        FundValue& value = values.emplace_back(FundValue{.policy = row.Int("PolicyPropInternalNo"),
                                                         .policyNo = row.Text("PolicyNo"),
                                                         .planNo = row.Text("PlanNo"),
                                                         .fund = row.Text("Name"),
                                                         .doc = row.Date("DOC"),
                                                         .lastKnownDate = prices.front().Date,
                                                         .docNAV = row.Amount("DOCNAV"),
                                                         .lastKnownNAV = prices.front().NAV,
                                                         .policyAnnualReturn = row.Amount("AnnualReturn")});
        if (value.docNAV > 0) value.annualReturn = ReturnEarned(value.doc, value.docNAV, value.lastKnownDate, value.lastKnownNAV);
    }
    return values;
}

void UseFundValues(std::vector<StoredPolicy>& policies, const std::vector<FundValue>& values)
{
    for (StoredPolicy& policy : policies)
        if (const auto value = std::ranges::find(values, policy.key, &FundValue::policy);
            value != values.end() && (value->docNAV > 0 || value->annualReturn > 0))
            policy.fundReturn = value->annualReturn;
}

}
