/*
 * Loads policies from the database with what belongs to them, and works out the returns of their
 * funds. ReadPolicies makes one StoredPolicy per row of the main query and then hands out waivers,
 * survival benefits and claims, which are read for all keys together. BuildPlanNAVReturn reads the
 * fund values on its own, and UseFundValues carries them, perhaps corrected, into policies read
 * before. The policies must stay in the order of their keys while claims are handed out.
 */
#include "presentations/family/StoredPolicy.h"
#include "core/People.h"
#include "ledger/SurvivalBenefits.h"
#include "plans/premium/Arrears.h"
#include "plans/units/FundPrice.h"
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

// Who has died pays no tax any more, though a policy names him.
const QString taxBenefitTo = "case when p.TaxBenefitTo in (select late.Name from Member as late where late.FamilyInternalNo = h.FamilyInternalNo "
                             "and late.DiedOn is not null) then null else p.TaxBenefitTo end as TaxBenefitTo";

// {where} takes the condition set on the query. The order by key is what the search in ForRowsOf
// relies on.
QString PolicySql()
{
    return "select " + reports::PolicyColumns() + ", " + Worth::Columns() + R"(,
        joint.PrintName as JointHolder, (select Name from Member where MemberInternalNo = )" +
           PayerOn(":today") + R"() as Payer, i.PlanName, p.Nominee, p.PaysUntil,
        c.IsServiceTaxApplicable, )" +
           taxBenefitTo + reports::FromPolicy() + Worth::Joins() + " {where} order by p.PolicyPropInternalNo";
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
    // A binary search whose result is used unchecked: the query must select the policy's key and
    // return rows of these policies alone, hence its `in (:policies)`.
    for (const Row& row : query.Rows(sql, {{"policies", KeysOf(policies)}}))
        take(*std::ranges::lower_bound(policies, row.Int("PolicyPropInternalNo"), {}, &StoredPolicy::key), row);
}

// A closing claim marks the policy as closed, except a maturity after which it goes on. Died and
// BirthDate are filled for death claims alone, and PolicyReturns tells such claims by the name in
// Died.
void AddClaim(StoredPolicy& policy, Row row)
{
    policy.claims.push_back({row.Date("Date"), row.Text("MaturityType"), row.Amount("Amount"), row.Text("Died"), row.Date("BirthDate")});
    const bool goesOn = row.Text("MaturityType") == "MA" && policy.GoesOnAfter(row.Amount("Amount"));
    if (row.Bit("IsClosing") && !goesOn) policy.today.state = Worth::Closed;
}

}

// A query that uses this must call the holder's table h and the policy's p, and bind :key. A
// member is matched as first holder; ReadPolicies adds the joint holder itself.
QString Selection::Condition() const
{
    return kind == Family ? "h.FamilyInternalNo = :key" : kind == Member ? "h.MemberInternalNo = :key" : "p.PolicyPropInternalNo = :key";
}

// The taxpayer is the one named for the tax benefit, else the payer. PolicySql blanks the name of
// a family member who has died, so the payer takes his place.
StoredPolicy::StoredPolicy(Row row, const PolicyParts& parts)
    : PolicyOverTime(row, parts), key(row.Int("PolicyPropInternalNo")), policyNo(row.Text("PolicyNo")), holder(row.Text("HolderName")),
      jointHolder(row.Text("JointHolder")), planNo(row.Text("PlanNo")), planName(row.Text("PlanName")), nominee(WithoutNumber(row.Text("Nominee"))),
      taxBenefitTo(row.Text("TaxBenefitTo")), branchNo(row.Text("BranchNo")), taxpayer(row.Text(row.Has("TaxBenefitTo") ? "TaxBenefitTo" : "Payer")),
      ecs(row.Bit("ECS")), next(ledger::TermsOf(row)), nextPremium(row.Amount("NextPremium")), loanTaken(row.Amount("LoanAmount")),
      paidInLifeTo(status == "C" ? ClosedByDeathOn(row) : row.Date("PaysUntil"))
{
    // An empty column means no exemption; then the plan and args.DOC decide. Without a plan the
    // policy isn't taxed.
    const bool isExempt = !row.Value("IsServiceTaxApplicable").isNull() && !row.Bit("IsServiceTaxApplicable");
    taxed = !isExempt && plan && plan->IsServiceTaxApplicable(args.DOC);
    if (!row.Has("EndedOn")) return;
    for (const auto& [life, died] : {std::pair("HolderInternalNo", "HolderDied"), {"JointHolderInternalNo", "JointDied"}})
        if (row.Has(died)) dead.insert(row.Int(life));
}

// The plan's own way of counting age goes first. The birth date is passed in because a claim may
// concern someone other than the holder.
int StoredPolicy::AgeOn(QDate day, QDate born) const { return plan ? plan->GetAge(born, day) : GetAgeOnDate(false, born, day); }

// Gives the earliest maturity claim, as claims are read by date. The pointer leads into `claims`
// and may dangle once a claim is added.
const StoredPolicy::Claim* StoredPolicy::MaturityClaim() const
{
    const auto claim = std::ranges::find(claims, "MA", &Claim::type);
    return claim == claims.end() ? nullptr : &*claim;
}

bool StoredPolicy::PaysPriceBack() const
{
    return IsAnnuity() && (plan->traits.payingYears || plans::Among(plan->traits.priceAt100, args.AnnuityOptionInternalNo));
}

// Depends on today's date, so the answer can change while the policy stays the same.
bool StoredPolicy::IsGivenUp() const { return unpaid.isValid() && UnpaidPolicy{args, status}.IsOver(Today()); }

// Plan 14 with a term of 20 and 15 paying years reads 14/20/15.
QString StoredPolicy::PlanText() const { return planNo + '/' + QString::number(next.term) + '/' + QString::number(next.payingYears); }

// A benefit recorded as paid wins over the calculated payout, even if the two differ.
Figure StoredPolicy::PaysOn(QDate day) const
{
    const auto paid = benefitsPaid.find(day);
    return paid == benefitsPaid.end() ? On(day).Payout() : paid->second;
}

std::vector<StoredPolicy> ReadPolicies(const Selection& selection)
{
    const bool isMember = selection.kind == Selection::Member;
    Query query;
    query.Where(isMember ? "(p.HolderInternalNo = :key or p.JointHolderInternalNo = :key)" : selection.Condition(), {{"key", selection.key}});
    std::vector<StoredPolicy> policies;
    const std::vector<Row> rows = query.Rows(PolicySql(), {{"today", Today()}});
    const QVariantList keys = KeysOf(rows, "PolicyPropInternalNo");
    const auto parts = ReadParts(keys);
    const auto paid = reports::PremiumsPaid(rows, parts);
    for (const Row& row : rows) {
        policies.emplace_back(row, parts.value(row.Int("PolicyPropInternalNo")));
        policies.back().premiumsPaid = paid.value(policies.back().key);
        policies.back().forHeirs = PaidToHeirs(row);
        policies.back().heldJointly = isMember && row.Int("HolderInternalNo") != selection.key;
    }
    const auto waived = ledger::ReadWaived(Db(), keys);
    const auto benefits = ledger::ReadSurvivalBenefits(Db(), keys);
    for (StoredPolicy& policy : policies) {
        // After a death the waiver runs from that day to an end so far off that it is never
        // reached, and what the ledger says is ignored.
        policy.waived = policy.dead.empty() ? waived.value(policy.key) : ledger::Waived{policy.dayOfDeath, QDate(9999, 1, 1)};
        for (const ledger::SurvivalBenefit& benefit : benefits.value(policy.key)) {
            policy.benefitDates.push_back(benefit.due);
            if (benefit.IsClaimed()) policy.benefitsPaid[benefit.due] = benefit.paid;
        }
    }
    // Survival benefits ('SB') are left out, as the ledger has supplied them above and they would
    // be listed twice. The order by date matters to code that takes the last claim as the latest.
    // If a death claim names nobody, the holder counts as the one who died.
    ForRowsOf(policies,
              "select x.PolicyPropInternalNo, x.MaturityType, " + ClosesPolicy("x") + " as IsClosing, x.Amount, t.Date, dead.PrintName as Died, " +
                  BirthDateForAges("dead") +
                  R"( as BirthDate from Maturity as x
        join InsuranceTransaction as t on t.TransactionInternalNo = x.MaturityInternalNo
        join PolicyProposal as p on p.PolicyPropInternalNo = x.PolicyPropInternalNo
        left join Member as dead on dead.MemberInternalNo = coalesce(x.DiedInternalNo, p.HolderInternalNo) and x.MaturityType in )" +
                  deathClaims + R"(
        where x.PolicyPropInternalNo in (:policies) and x.MaturityType <> 'SB' order by t.Date, x.MaturityInternalNo)",
              AddClaim);
    return policies;
}

// Policies without a fund drop out through the join, those without a known plan or a price in the
// loop. For a member, policies that he holds just jointly are missing too, unlike in ReadPolicies.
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
        const TDMPlan* plan = FindPlan(row.Int("PlanInternalNo"));
        const int fund = row.Int("FundInternalNo");
        const auto prices = Rows<tariff::InsurancePlanNAV>(row.Int("PlanInternalNo"), fund);
        if (!plan || prices.empty()) continue;
        FundValue& value = values.emplace_back(FundValue{.policy = row.Int("PolicyPropInternalNo"),
                                                         .policyNo = row.Text("PolicyNo"),
                                                         .planNo = row.Text("PlanNo"),
                                                         .fund = row.Text("Name"),
                                                         .doc = row.Date("DOC"),
                                                         .lastKnownDate = prices.front().Date,
                                                         .docNAV = row.Amount("DOCNAV"),
                                                         .lastKnownNAV = prices.front().NAV,
                                                         .policyAnnualReturn = row.Amount("AnnualReturn")});
        // Without a price at commencement there is nothing to measure growth from, and the return
        // is left for the agent to enter.
        if (value.docNAV > 0) value.annualReturn = ReturnEarned(*plan, fund, {value.doc, value.docNAV}, {value.lastKnownDate, value.lastKnownNAV});
    }
    return values;
}

void UseFundValues(std::vector<StoredPolicy>& policies, const std::vector<FundValue>& values)
{
    // A return of 0 without a first price means unknown, so the policy keeps the fundReturn it
    // has. With a first price, 0 or a loss is a real result and is taken over.
    for (StoredPolicy& policy : policies)
        if (const auto value = std::ranges::find(values, policy.key, &FundValue::policy);
            value != values.end() && (value->docNAV > 0 || value->annualReturn > 0))
            policy.fundReturn = value->annualReturn;
}

}
