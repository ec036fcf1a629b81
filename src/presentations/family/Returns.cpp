/*
 * Lists the money that policies pay back and sums it up by calendar year. BuildReturns makes a
 * short-lived PolicyReturns for each policy that isn't merely held jointly, and all of them append
 * to the same Returns. A policy gives its survival benefits, then its settled claims, then one
 * kind of ending: payments to heirs, a pension or a maturity. The rows are sorted after the last
 * policy, and the yearly sums follow because they rely on that order.
 */
#include "presentations/family/Returns.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "plans/pensions/AnnuityPlan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <set>

using namespace plans;

namespace family {
namespace {
QString ClaimText(const QString& type)
{
    const QString text = codes::Text(codes::claimTypes, type == "ND" ? "DT" : type);
    return text.isEmpty() ? "Survival Benefit" : text;
}

// Adds the returns of one policy.
class PolicyReturns {
public:
    PolicyReturns(const StoredPolicy& policy, const PolicyDetail* detail, const ReturnOptions& options, Returns& returns)
        : policy(policy), args(policy.args), detail(detail), options(options), returns(returns), maturity(policy.Matures())
    {
    }

    void AddAll()
    {
        if (policy.plan) AddSurvivalBenefits();
        for (const StoredPolicy::Claim& claim : policy.claims) AddClaim(claim);
        if (policy.IsClosed())
            AddPaidToHeirs();
        else if (policy.GetsPension())
            AddPension();
        else if (policy.plan)
            AddMaturity();
    }

private:
    void Add(QDate date, const QString& type, const Figure& amount)
    {
        Add({date, policy.policyNo, policy.holder, type, policy.IsForHeirs(date) ? 0 : policy.AgeOn(date), amount});
    }
    void Add(const Return& row)
    {
        const bool isLost = policy.IsLeftToHeirs() && policy.IsForHeirs(row.date);    // They get the cover in its place.
        // An unknown amount counts as 1 in this test and stays in the list; zero and less drop
        // out. Today itself isn't past.
        if (row.amount.value_or(1) > 0 && !isLost && (options.past || row.date >= Today())) returns.rows.push_back(row);
    }

    // A death claim names the one who died, with the age from his own birth date; the shorter Add
    // would put the holder there.
    void AddClaim(const StoredPolicy::Claim& claim)
    {
        if (claim.died.isEmpty())
            Add(claim.date, ClaimText(claim.type), claim.amount);
        else
            Add({claim.date, policy.policyNo, claim.died, ClaimText(claim.type), policy.AgeOn(claim.date, claim.born), claim.amount});
    }

    // What is still paid after a death. A pension is told by the year.
    void AddPaidToHeirs()
    {
        std::map<QDate, Figure> later;
        QDate since;
        for (const auto& [date, amount, isPriceBack] : policy.forHeirs) {
            if (isPriceBack) {
                Add(date, "Maturity", amount);
                continue;
            }
            // An annuity's payments are gathered under the first day of their year: 1,000 a month
            // from 10 January to 10 December 2030 becomes one row of 12,000 on 10 January, and 10
            // January 2031 starts the next. This needs `forHeirs` in order of date. Other policies
            // start anew at each date.
            if (!policy.IsAnnuity() || !since.isValid() || date >= since.addYears(1)) since = date;
            Figure& sum = later[since];
            sum = sum && amount ? Figure(*sum + *amount) : amount;
        }
        // What was really paid replaces the calculated amount of the same day.
        for (const auto& [date, paid] : policy.benefitsPaid)
            if (policy.IsForHeirs(date)) later[date] = paid;
        // AddClaim has already listed the settled maturity.
        if (policy.MaturityClaim()) later.erase(maturity);
        for (const auto& [date, amount] : later) {
            if (!policy.IsAnnuity())
                Add(date, date == maturity ? "Maturity" : "Survival Benefit", amount);
            else if (options.annuities)
                Add(date, "Pension", amount);
        }
    }

    // What falls due on the day of maturity is part of the maturity value.
    std::set<QDate> SurvivalDates() const
    {
        if (!policy.EndIsKnown()) return {};
        QDate last = policy.CoverEnds();
        // Stops on the last day of age 100, but not before maturity: for a birth on 1 June 1980
        // and cover until 2085, that is 31 May 2081.
        if (args.HolderBirthDate.isValid()) last = std::max(maturity, std::min(last, args.HolderBirthDate.addYears(101).addDays(-1)));
        // The last claim is also the latest, as ReadPolicies reads the claims by date.
        if (policy.IsClosed() && !policy.claims.empty())
            last = std::min(last, policy.status == "C" ? policy.paidInLifeTo : policy.claims.back().date);
        std::set<QDate> dates;
        for (const QDate date : policy.benefitDates)
            if (date <= last && date != maturity) dates.insert(date);
        return dates;
    }

    void AddSurvivalBenefits()
    {
        const bool paysIncome = policy.plan->traits.switches.FIncomeAfterMaturity;
        bool isFirst = true;
        for (const QDate date : SurvivalDates()) {
            const Figure amount = policy.PaysOn(date);
            if (amount.value_or(1) <= 0) continue;
            // `isFirst` is used up last in this condition, so an income after maturity gets a
            // single annuity line, made at the first date that pays something.
            if (paysIncome && detail && std::exchange(isFirst, false))
                returns.annuities.push_back({maturity.addYears(1), {}, policy.policyNo, policy.holder, GetModeName(u"Y"), amount, amount});
            if (!paysIncome || options.annuities || date <= maturity || policy.AgeOn(date) >= 100) Add(date, "Survival Benefit", amount);
        }
    }

    // A few plans cover the holder after their maturity, and pay the sum assured once more when he has outlived that cover.
    void AddMaturity()
    {
        if (!policy.MaturityClaim() && policy.EndIsKnown()) Add(maturity, "Maturity", policy.PaysOn(maturity));
        if (!policy.CoversAfterMaturity() || policy.plan->traits.unitLinked) return;    // Its fund was paid at maturity.
        const QDate end = policy.CoverEnds();
        // A survival date on the same day has been handled by AddSurvivalBenefits; a second row
        // would count it twice.
        if (!SurvivalDates().contains(end)) Add(end, "Survival Benefit", policy.PaysOn(end));
    }

    void AddPension()
    {
        if (!detail) return;
        const TDMPlan& plan = *policy.plan;
        const Figure instalment = detail->annuity;
        if (instalment.value_or(1) <= 0) return;
        const auto yearly = [&](QDate day) {    // Some pensions rise.
            BenefitArgs then = args;
            then.AsOnDate = day;
            return instalment ? GetAnnualisedAmount(args.AnnuityMode, RisenTo(plan, then, *instalment)) : Figure();
        };

        const std::optional<Worth> held = policy.HeldPension();
        // A short month cuts the day of one payment, but not of the later ones.
        const QDate since = held ? held->args.AsOnDate : plan.GetVestingDate(args);
        // A pension already held pays on its own start day, a new one after its first period:
        // vesting on 15 April 2030 with monthly payments gives 15 May 2030.
        const int monthsToFirst = held ? 0 : GetModeMonths(args.AnnuityMode);
        // Counted from `since`: 31 January 2031 gives 28 February 2031 and then 29 February 2032,
        // where a year added to the first payment would give 28 February.
        const auto paidIn = [&](int year) { return since.addMonths(monthsToFirst + 12 * year); };
        const QDate first = paidIn(0);
        // A pension for life has no end: it goes on after the years for which it is sure.
        const int payingYears = plan.traits.payingYears;
        returns.annuities.push_back(
            {first, payingYears ? maturity : QDate(), policy.policyNo, policy.holder, GetModeName(args.AnnuityMode), instalment, yearly(first)});

        if (!payingYears && !args.HolderBirthDate.isValid()) return;    // Nobody knows for how long it is paid.
        // The price comes back on the day that stands beside the policy; the pension is paid until then.
        const bool endsAtMaturity = policy.PaysPriceBack() && (payingYears || !args.Term);
        // A first payment on 1 May 2030 and maturity on 1 May 2040 give 9 whole years to 30 April
        // 2040, plus 1: ten rows, the last in 2039. A pension for life that starts at age 60 gets
        // 40 rows, up to age 99.
        const int count = payingYears      ? payingYears
                          : endsAtMaturity ? WholeYears(first, maturity.addDays(-1)) + 1
                                           : std::max(0, 100 - policy.AgeOn(first));
        for (int year = 0; options.annuities && year < count; ++year) Add(paidIn(year), "Pension", yearly(paidIn(year)));

        if (!policy.PaysPriceBack()) return;
        Worth vested = policy.On(maturity);
        // For a pension listed up to age 99, the price is shown one year after the last row, and
        // the payout is worked out for that day.
        vested.args.AsOnDate = endsAtMaturity ? maturity : first.addYears(count);
        Add(vested.args.AsOnDate, "Maturity", vested.Payout());
    }

    const StoredPolicy& policy;
    const BenefitArgs& args;
    const PolicyDetail* detail;    // Null if the policy is no longer alive.
    const ReturnOptions& options;
    Returns& returns;
    const QDate maturity;
};

// Needs the rows in order of date. Two rows of 5,000 in 2030 and one of 7,000 in 2031 give 10,000
// on the second row and 7,000 on the third.
void AddYearlyReturns(std::vector<Return>& rows)
{
    Figure sum = 0;
    for (size_t i = 0; i < rows.size() && rows.size() > 1; ++i) {
        AddUp(sum, rows[i].amount);
        if (i + 1 == rows.size() || rows[i + 1].date.year() != rows[i].date.year()) rows[i].yearlyReturn = std::exchange(sum, 0);
    }
}

}

Returns BuildReturns(const std::vector<StoredPolicy>& policies, const std::vector<PolicyDetail>& details, const ReturnOptions& options)
{
    Returns returns;
    for (const StoredPolicy& policy : policies) {
        if (policy.heldJointly) continue;
        const auto detail = std::ranges::find_if(details, [&](const PolicyDetail& d) { return d.policy.key == policy.key && !d.isJointRow; });
        const bool isAlive = detail != details.end() && !policy.IsLeftToHeirs();
        // Without a detail, PolicyReturns adds neither a pension nor an annuity line.
        PolicyReturns(policy, isAlive ? &*detail : nullptr, options, returns).AddAll();
    }
    std::ranges::stable_sort(returns.rows, {}, &Return::date);
    std::ranges::stable_sort(returns.annuities, {}, &AnnuityReturn::from);
    AddYearlyReturns(returns.rows);
    return returns;
}

}
