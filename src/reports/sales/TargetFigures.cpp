/*
 * Computes what an agency has achieved by one criterion in one period. The constructor loads the
 * agency's policies and their lives; GetAchievement then either counts distinct people, for LIV
 * and LIF, or adds up shares. SharesOf gathers the shares of the other criteria in one pass and
 * keeps them by start and end date. Left-out plans and weightings are applied afterwards in
 * GetAchievement, which is what lets periods with equal dates reuse one set. Nothing that depends
 * on the rest of a period may therefore enter SharesOf or the Add methods that it calls.
 */
#include "reports/sales/TargetFigures.h"
#include "core/PaidPremiums.h"
#include "core/PolicyPeriods.h"
#include "core/PolicyStatus.h"
#include "plans/Tariff.h"
#include "platform/data/Dates.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Today.h"

namespace reports {
namespace {
constexpr auto policyKey = "PolicyPropInternalNo";

bool Within(QDate date, QDate from, QDate to) { return date >= from && date <= to; }
// A policy without a FUP has no unpaid premium to be late with, so it passes.
bool IsPaidSince(Row policy, QDate date) { return !policy.Has("FUP") || policy.Date("FUP") >= date; }
// A period that is still running is judged as of today, one that has ended as of its last day.
QDate UpToToday(const TargetPeriod& period) { return std::min(period.end, Today()); }
}

TargetFigures::TargetFigures(int agency) : agency(agency)
{
    // The inner joins drop a policy that lacks its transaction or plan, so it counts for no
    // criterion that is drawn from these rows.
    policies = query.Rows(
        R"(select p.PolicyPropInternalNo, p.PlanInternalNo, i.PlanNo, p.Mode, p.HolderInternalNo, p.JointHolderInternalNo, p.Premium,
        p.PremiumPayiTerm, t.Date as DOC, )" +
            AsSold("SumAssured") + R"( as SumSold, (select count(*) from Maturity where PolicyPropInternalNo = p.PolicyPropInternalNo
            and )" +
            ClosesPolicy("Maturity") + ") as ClosingClaims, " + FirstUnpaid() + R"( as FUP
        from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join InsurancePlan as i on i.PlanInternalNo = p.PlanInternalNo where p.AgencyInternalNo = :agency)",
        {{"agency", agency}});
    byKey = RowsBy(policies, policyKey);
    insured = RowsBy(query.Rows("select PolicyPropInternalNo, HolderInternalNo from PolicyProposalHolder"), policyKey);
}

Money TargetFigures::GetAchievement(const QString& code, const TargetPeriod& period)
{
    if (code == "LIV") {
        // Read once before the count, since the condition runs for policy after policy. One lapsed
        // policy bars all new policies of the same holder.
        const std::set<int> lapsed = LapsedHolders(period);
        return CountLives(period, [&](Row policy) {
            return Within(policy.Date("DOC"), period.start, period.end) && !lapsed.contains(policy.Int("HolderInternalNo"));
        });
    }
    if (code == "LIF") {
        // In force means begun by the last day, without a closing claim, and with no premium
        // unpaid for more than five years. Judged on 31 March 2025, a FUP of 31 March 2020 still
        // passes and one of 30 March 2020 doesn't.
        const QDate last = UpToToday(period);
        return CountLives(
            period, [&](Row policy) { return policy.Date("DOC") <= last && IsPaidSince(policy, last.addYears(-5)) && !policy.Has("ClosingClaims"); });
    }
    const Shares& all = SharesOf(period);
    Money total;
    // A share of 50,000 at 40 percent adds 20,000, while POL adds its 1 whatever the weightings
    // say.
    if (const auto shares = all.find(code); shares != all.end())
        for (const Share& share : shares->second)
            if (!period.plansLeftOut.contains(share.plan))
                total += code == "POL" ? share.amount : Percent(share.amount, PercentageOf(period, code, share));
    return total;
}

// A weighting without a plan fits every plan, and one without a mode every mode. Where none fits,
// the share counts in full.
Money TargetFigures::PercentageOf(const TargetPeriod& period, const QString& code, const Share& share)
{
    for (const Row& weighting : period.weightings)
        if (weighting.Text("Criteria").trimmed() == code && (!weighting.Has("PlanInternalNo") || weighting.Int("PlanInternalNo") == share.plan) &&
            (!weighting.Has("Mode") || weighting.Text("Mode") == share.mode))
            return weighting.Amount("Percentage");
    return 100;
}

int TargetFigures::CountLives(const TargetPeriod& period, const std::function<bool(Row)>& counts) const
{
    // A set, because one person may be in several policies, as holder or joint holder, and must
    // count once.
    std::set<int> lives;
    for (const Row& policy : policies) {
        if (period.plansLeftOut.contains(policy.Int("PlanInternalNo")) || !counts(policy)) continue;
        // A policy without rows in PolicyProposalHolder takes their place itself, as it has a
        // HolderInternalNo too.
        for (const Row& holder : insured.value(policy.Int(policyKey), {policy})) lives.insert(holder.Int("HolderInternalNo"));
        lives.insert(policy.Int("JointHolderInternalNo"));
    }
    // 0 is no person. Left in, a missing joint holder would count as a life.
    lives.erase(0);
    return int(lives.size());
}

// A holder is no new life while a policy of his from this or the last financial year has a premium that is six months overdue.
std::set<int> TargetFigures::LapsedHolders(const TargetPeriod& period) const
{
    // A premium that was settled only after the period's end still counts as unpaid here. For a
    // period that starts on 1 July 2024, policies dated from 1 April 2023 on are looked at.
    return Db().Column<std::set<int>>(R"(select distinct p.HolderInternalNo from PolicyProposal as p
        join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join PremiumDue as d on d.PolicyPropInternalNo = p.PolicyPropInternalNo
        where p.AgencyInternalNo = :agency and p.Mode <> 'P' and t.Date between :from and :end and d.DueDate <= :overdue
            and (d.PremiumAmount > d.AdjustAmount or )" +
                                          PaymentDay("d") + " > :end)",
                                      {{"agency", agency},
                                       {"from", GetFinancialYear(period.start).StartDate.addYears(-1)},
                                       {"end", period.end},
                                       {"overdue", UpToToday(period).addMonths(-6)}});
}

const TargetFigures::Shares& TargetFigures::SharesOf(const TargetPeriod& period)
{
    const std::pair dates(period.start, period.end);
    // The returned reference outlasts later calls with other dates, because a std::map doesn't
    // move its elements when it grows.
    if (const auto found = known.find(dates); found != known.end()) return found->second;
    Shares shares;
    const QDate last = UpToToday(period);
    const Instalments instalments(policies, period.start, period.end);
    for (const Row& policy : policies) {
        const QDate doc = policy.Date("DOC");
        // What a sale brings goes by the policy's first terms, and a deposited premium by the
        // terms on its due date, since plan and mode can differ between the two.
        const ledger::Terms& first = instalments.TermsOf(policy).First();
        if (Within(doc, period.start, period.end)) shares["FPI"].push_back({premiums.Of(policy), first.plan, first.mode});
        if (Within(doc, std::min(period.start, Today()), last) && IsPaidSince(policy, last.addMonths(-6))) {
            shares["SAS"].push_back({policy.Amount("SumSold"), first.plan, first.mode});
            shares["POL"].push_back({1, first.plan, first.mode});
        }
        // A premium counts on the day of its deposit, and without one on the day it fell due.
        for (const Instalment& premium : instalments.Of(policy))
            if (premium.isPaid && !premium.hasDeposit) AddPremium(shares, policy, premium.date, premium.premium, premium.terms);
    }
    // The loop above passes over premiums with a deposit, so these can be added by deposit day
    // without counting twice. The query reads the premiums of all agencies, and byKey lets through
    // those of this one.
    Query deposited;
    for (const Row& due : deposited.Rows("select d.PolicyPropInternalNo, d.DueDate, d.PremiumAmount from PremiumDue as d where " + PaymentDay("d") +
                                             " between :from and :to",
                                         {{"from", period.start}, {"to", period.end}}))
        for (const Row& policy : byKey.value(due.Int(policyKey)))
            AddPremium(shares, policy, due.Date("DueDate"), due.Amount("PremiumAmount"), instalments.TermsOf(policy).On(due.Date("DueDate")));
    AddReceived(shares, period);
    return known[dates] = std::move(shares);
}

// What is earned as renewal commission includes that of the first year.
void TargetFigures::AddPremium(Shares& shares, Row policy, QDate due, Money premium, const ledger::Terms& terms)
{
    // Whole months decide the year: 11 months after the start give 0 + 1, the first year, and 12
    // give 1 + 1, the second.
    const int year = MonthsBetween(policy.Date("DOC"), due) / 12 + 1;
    const auto add = [&](const char* code, Money amount) { shares[code].push_back({amount, terms.plan, terms.mode}); };
    add("TPR", premium);
    if (year == 1) add("FYP", premium);
    const auto earning = EarningOn(terms, year, premium);
    // The premium itself has been counted by now. Without rates only the commission criteria go
    // without it, and the plan's number is noted.
    if (!earning) return void(unrated.insert(plans::PlanRow(terms.plan).PlanNo));
    add("RCE", earning->commission);
    if (year != 1) return;
    add("FYE", earning->commission);
    add("FBE", earning->commission + earning->Bonus());
}

// A bill counts on the first day of its month, and for the agency that was paid: the policy may have gone to another one since.
void TargetFigures::AddReceived(Shares& shares, const TargetPeriod& period) const
{
    Query billed;
    // Years alone select too much, so the loop checks the dates again: for April 2024 to March
    // 2025 this reads all of 2024 and 2025, and a bill of February 2024 is then skipped.
    const auto lines = billed.Rows(R"(select d.PolicyPropInternalNo, d.DueDate, d.CommissionAmount, d.Bonus, m.Month, m.Year, 1 as BillNo,
        t.Date as DOC from CommissionDetail as d join Commission as m on m.CommissionInternalNo = d.CommissionInternalNo
        join InsuranceTransaction as t on t.TransactionInternalNo = d.PolicyPropInternalNo
        where m.AgencyInternalNo = :agency and m.Year between :first and :last)",
                                   {{"agency", agency}, {"first", period.start.year()}, {"last", period.end.year()}});
    // Read for the keys of all these lines, because the lookup in the loop expects an entry for
    // each of them.
    const auto held = ledger::ReadTerms(Db(), KeysOf(lines, policyKey));
    for (const Row& line : lines) {
        if (!Within(BillDate(line), period.start, period.end)) continue;
        const Money commission = line.Amount("CommissionAmount");
        const bool isFirstYear = BandOf(line.Date("DOC"), line.Date("DueDate")) == FirstYear;
        const ledger::Terms& terms = held.constFind(line.Int(policyKey))->On(line.Date("DueDate"));
        // Unlike RCE, RCR leaves out the first year, so a line's commission goes to either FYR or
        // RCR.
        shares[isFirstYear ? "FYR" : "RCR"].push_back({commission, terms.plan, terms.mode});
        if (isFirstYear) shares["FBR"].push_back({commission + line.Amount("Bonus"), terms.plan, terms.mode});
    }
}

}
