/*
 * Works out which survival benefits fall due on a policy and which of them have been claimed.
 * Several functions return pieces of SQL for queries that name the policies p and, where due dates
 * are needed, their headers t. ReadSurvivalBenefits runs such a query itself, reads the claims
 * beside it and hands both to Settle. The claims are read without any link to a benefit: Settle
 * infers it through BenefitToClaim, so both lists must come sorted by date.
 */
#include "ledger/SurvivalBenefits.h"
#include "core/People.h"
#include "core/PolicyPeriods.h"
#include "plans/Plan.h"
#include "plans/benefits/CoverInAll.h"

namespace ledger {
namespace {
// Older benefits may have been paid before the policy was entered, so a claim settles the latest one. Where two cheques have come late, the first
// one was for the earlier benefit.
void Settle(std::vector<SurvivalBenefit>& benefits, const std::vector<Row>& claims)
{
    std::vector<Row> paid;
    for (const Row& claim : claims) {
        // Marking the benefit at once keeps BenefitToClaim from returning it again, so `paid`
        // holds exactly one claim for each marked benefit. A claim that finds no open benefit in
        // reach is left out.
        if (const SurvivalBenefit* settled = BenefitToClaim(benefits, claim.Date("Date"))) {
            benefits[size_t(settled - benefits.data())].claimedOn = claim.Date("Date");
            paid.push_back(claim);
        }
    }
    // The first pass decides which benefits are paid, this one deals the claims out again in due
    // order. With benefits of January 2010 and January 2015 and cheques of March and April 2015,
    // the first pass gives March to 2015 and April to 2010, and this one swaps them. The counts
    // are equal, so `claim` stays within `paid`.
    auto claim = paid.begin();
    for (SurvivalBenefit& benefit : benefits) {
        if (!benefit.IsClaimed()) continue;
        benefit.claimedOn = claim->Date("Date");
        benefit.paid = (claim++)->Amount("Amount");
    }
}

// The months in which the plan of a row pays on its terms, as `benefit`: `terms` names the row. Some plans have the same months for every term; they
// end with the policy.
QString MonthsOn(const QString& terms)
{
    static const QString withIncome =
        plans::SqlOfPlansWhere([](const plans::PlanTraits& plan) { return plan.payoutList == plans::ListTraits::IncomeAfterDeath; });
    // A Term or PremiumPayingTerm of 0 in the table fits every policy. Rows of term 0 stop before
    // the end: with a term of 20 years, month 228 is kept and month 240 is not. The rows made for
    // the heirs have term 0 as well, so the same limit cuts them.
    return QString(R"( join (select PlanInternalNo, Term, PremiumPayingTerm, Month, Installment, 0 as IsForHeirs from SurvivalBenefit
        union all select i.PlanInternalNo, 0, 0, 12 * y.Term, cast(null as integer), 1 from InsurancePlan as i cross join YearInPPT as y
            where y.Term > 0 and i.PlanInternalNo in %2) as benefit on benefit.PlanInternalNo = %1.PlanInternalNo
    and benefit.Term in (0, %1.Term) and coalesce(benefit.PremiumPayingTerm, 0) in (0, %1.PremiumPayiTerm)
    and (benefit.Term > 0 or coalesce(%1.Term, 0) = 0 or benefit.Month < 12 * %1.Term) )")
        .arg(terms, withIncome);
}

// An income for the heirs is paid only after the holder's death.
const QString onlyOnceDue = R"( and (benefit.IsForHeirs = 0 or (p.PolicyStatus = 'C' and AddMonths(t.Date, benefit.Month) >
    (select DiedOn from Member where MemberInternalNo = p.HolderInternalNo))) )";
}

QString MaturesForHeirs()
{
    static const QString maturing = plans::SqlOfPlansWhere(plans::MaturesAfterClaim);
    // Turns false once a maturity of type 'MA' is stored; PaysBenefitOn then depends on its test
    // for closing claims.
    return " (p.PolicyStatus = 'C' and p.PlanInternalNo in " + maturing +
           " and not exists (select 1 from Maturity as paid where paid.PolicyPropInternalNo = p.PolicyPropInternalNo and paid.MaturityType = 'MA')) ";
}

QString PaysBenefitOn(const QString& day)
{
    static const QString withIncome = plans::SqlOfPlansWhere([](const plans::PlanTraits& plan) { return plan.switches.FIncomeAfterMaturity; });
    // `day` is pasted in as SQL, also inside the subquery, so it must not rely on other tables
    // called x or claim. A closing claim dated on the very day does not end the benefit, as only
    // earlier ones count.
    return '(' + FallsDueInLife(day) + " and (" + MaturesForHeirs() +
           "or not exists (select 1 from Maturity as x join InsuranceTransaction as claim on claim.TransactionInternalNo = x.MaturityInternalNo "
           "where x.PolicyPropInternalNo = p.PolicyPropInternalNo and " +
           ClosesPolicy("x") + " and claim.Date < " + day + " and not (x.MaturityType = 'MA' and p.PlanInternalNo in " + withIncome + ")))) ";
}

// The months are found before the policies are joined: SQLite would else work out the dates of those for all other terms, too.
QString JoinBenefitsOfTheirTime(const QString& which)
{
    static const QString withOption = plans::SqlOfPlansWhere([](const plans::PlanTraits& plan) { return plan.firstOptionPaysLate; });
    // Lists the months for the policy row as period 0 and for its stored periods, then keeps those
    // whose due date lies in their own period. If month 60 is listed under 0 and 1 and falls due
    // in period 1, only the second stays. `which` goes into both halves of the union, so it may
    // name only columns that both tables have.
    return " join (select held.Policy, held.Period, benefit.Month, benefit.Installment, benefit.IsForHeirs from "
           "(select PolicyPropInternalNo as Policy, 0 as Period, PlanInternalNo, Term, PremiumPayiTerm from PolicyProposal where " +
           which + " union all select PolicyPropInternalNo, PeriodNo, PlanInternalNo, Term, PremiumPayiTerm from PolicyPeriod where " + which +
           ") as held" + MonthsOn("held") + ") as benefit on benefit.Policy = p.PolicyPropInternalNo" + onlyOnceDue +
           "and (p.SurvivalBenefitOption > 1 or p.PlanInternalNo not in " + withOption + ") and benefit.Period = coalesce(" +
           PeriodOn("AddMonths(t.Date, benefit.Month)") + ", 0) ";
}

bool IsClaimed(const std::vector<SurvivalBenefit>& benefits, QDate due)
{
    return std::ranges::any_of(benefits, [&](const SurvivalBenefit& benefit) { return benefit.due == due && benefit.IsClaimed(); });
}

// Needs the benefits in due order. The result points into the vector and is null if nothing open
// is in reach.
const SurvivalBenefit* BenefitToClaim(const std::vector<SurvivalBenefit>& benefits, QDate day)
{
    const SurvivalBenefit* found = nullptr;
    // With nothing found yet the reach is six months, afterwards one. On 10 January 2015, while a
    // benefit of 2010 is open, one due on 1 February is taken instead but one due on 1 March is
    // not. Once that of 2010 is claimed, 1 March is within reach.
    for (const SurvivalBenefit& benefit : benefits)
        if (!benefit.IsClaimed() && benefit.due <= day.addMonths(found ? 1 : 6)) found = &benefit;
    return found;
}

QHash<int, std::vector<SurvivalBenefit>> ReadSurvivalBenefits(Database& db, const QVariantList& policies, const QVariant& exceptClaim)
{
    RecordSet due(db, "select distinct p.PolicyPropInternalNo, AddMonths(t.Date, benefit.Month) as DueDate from PolicyProposal p "
                      "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo" +
                          JoinBenefitsOfTheirTime("PolicyPropInternalNo in (:policies)") + "where p.PolicyPropInternalNo in (:policies) order by 2"),
        paid(db, "select c.PolicyPropInternalNo, t.Date, c.Amount from Maturity c join InsuranceTransaction t "
                 "on t.TransactionInternalNo = c.MaturityInternalNo where c.MaturityType = 'SB' and t.Date is not null and c.PolicyPropInternalNo in "
                 "(:policies) "
                 "and c.MaturityInternalNo <> :except order by t.Date, c.MaturityInternalNo");
    due.Open({{"policies", policies}});
    // Without a claim to leave out this binds 0, not null: a comparison with null would drop every
    // claim.
    paid.Open({{"policies", policies}, {"except", exceptClaim.toInt()}});
    QHash<int, std::vector<SurvivalBenefit>> benefits;
    QHash<int, std::vector<Row>> claims;
    for (const Row& benefit : due.Rows()) benefits[benefit.Int("PolicyPropInternalNo")].push_back({benefit.Date("DueDate")});
    for (const Row& claim : paid.Rows()) claims[claim.Int("PolicyPropInternalNo")].push_back(claim);
    for (auto [policy, own] : claims.asKeyValueRange()) Settle(benefits[policy], own);
    return benefits;
}

}
