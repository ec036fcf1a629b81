/*
 * Turns stored policies into rows of figures and sums these up by holder's name or by financial
 * year. BuildPolicyDetail makes one row for a policy that is still running; AddJointHolderRows or
 * ListUnderJointHolder may then add or rename rows, and both sort again. The notes, the summary
 * and the yearly covers read the finished rows, so they come last. Within a row the holder's birth
 * date and the maturity date have to be set first, because the accident cover and the maturity
 * figures are worked out from them. A figure that isn't known stays empty, which is not the same
 * as 0.
 */
#include "presentations/family/PolicyDetail.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/People.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "reports/common/Query.h"

using namespace plans;

namespace family {
namespace {

// Whoever goes on paying comes to the terms of a conversion ahead.
QDate LastPremiumOf(const StoredPolicy& policy)
{
    // LastDue works from mode, paying term and first unpaid due, so the terms after a later change
    // are put into a copy. If the first unpaid due is 1 March 2026 and the last change is on 1
    // June 2030, the count starts again on 1 June 2030 with the mode and paying years that hold
    // from then on.
    BenefitArgs last = policy.args;
    const QDate change = policy.terms.LastChange();
    if (policy.HasStopped() || !policy.unpaid.isValid() || change <= policy.unpaid) return LastDue(last);
    const ledger::Terms& terms = policy.terms.On(change);
    // With this mode the day of the change is itself the last due, so there is no schedule to work
    // out.
    if (terms.mode == "P") return change;
    last.Mode = terms.mode;
    last.PremiumPayingTerm = terms.payingYears;
    last.FUP = change;
    return LastDue(last);
}

// Fills the premium fields of a row. The order matters: the last premium date is made from the
// next due, the yearly premium from both, and only then may a death clear the two dates.
void AddPremiums(PolicyDetail& detail)
{
    const StoredPolicy& policy = detail.policy;
    const BenefitArgs& args = policy.args;
    detail.instalment = policy.nextPremium;
    detail.premiumPaid = policy.premiumsPaid;
    detail.nextDue = policy.unpaid;
    const bool single = policy.IsSingle();    // It is due once where a conversion put it in the place of the others, and is no yearly premium.
    const bool isOfTheRest = single && policy.terms.First().mode != "P";
    // A single premium still unpaid is its own last due. One that took the place of instalments
    // and is paid was due on the day of the change. The rest, also a policy that was single from
    // the start, go by their schedule.
    detail.lastPremiumDate = single && detail.nextDue.isValid() ? detail.nextDue : isOfTheRest ? policy.terms.LastChange() : LastPremiumOf(policy);
    // A policy that has stopped keeps its yearly premium while its last due lies in the present
    // financial year. If that year starts on 1 April 2025, a last due of 10 April 2025 still
    // counts and one of 10 March 2025 doesn't.
    const bool isPast = policy.HasStopped() && detail.lastPremiumDate < GetFinancialYear(Today()).StartDate;
    const bool hasEnded = isPast || policy.IsGivenUp();    // The calendar has no due either.
    const bool isWaived = policy.waived.last > Today();
    // The yearly premium stays 0 unless this holds in full; the instalment is shown either way.
    if (detail.lastPremiumDate >= args.FUP && policy.status != "F" && !hasEnded && !isWaived && !single)
        detail.annualPremium = GetAnnualisedAmount(policy.next.mode, detail.instalment);
    if (!policy.dead.empty() && detail.nextDue.isValid()) detail.nextDue = detail.lastPremiumDate = {};    // A death has ended the premiums.
    if (!policy.taxed) return;
    // At 4.5 percent an instalment of 10,000 becomes 104.5 percent of itself, 10,450, before
    // rounding. Without a rate the instalment comes back unchanged, not 0.
    const auto withTax = [&](int year, QDate date) {
        const Money percent = policy.plan->GetPlanTaxPercent(year, args.PremiumPayingTerm, date);
        return percent > 0 ? RoundAmount(Percent(detail.instalment, 100 + percent)) : detail.instalment;
    };
    // Once the first year is paid, its rate is that of the commencement. With a commencement on 1
    // June 2023 that is so from a first unpaid due of 1 June 2024 on; with one of 1 December 2023
    // today's rate counts.
    detail.firstWithTax = withTax(1, args.FUP >= args.DOC.addYears(1) ? args.DOC : Today());
    detail.renewalWithTax = withTax(2, Today());
}

// Benefits before the maturity date go into the survival amount and the one on that date into the
// maturity amount, so no day counts in both.
void AddMaturity(PolicyDetail& detail)
{
    const StoredPolicy& policy = detail.policy;
    detail.survivalAmount = 0;
    // If the maturity would go to the heirs, the date is moved to paidInLifeTo for the loop below,
    // so that only benefits before that day count, and is cleared afterwards.
    const bool isLost = policy.IsLeftToHeirs() && policy.IsForHeirs(detail.maturityDate);
    if (isLost) detail.maturityDate = policy.paidInLifeTo;
    for (const QDate day : policy.benefitDates)
        if (day < detail.maturityDate) AddUp(detail.survivalAmount, policy.PaysOn(day));
    if (isLost) {
        detail.maturityDate = {};
        detail.maturityAmount = detail.annuity = 0;
        return;
    }
    detail.maturityAmount = policy.MaturityClaim() ? Figure(0) : policy.PaysOn(detail.maturityDate);
    if (!policy.IsAnnuity()) return;

    // A pension that is held begins on the date of its own valuation, any other on the vesting
    // date of its plan.
    const std::optional<Worth> held = policy.HeldPension();
    const QDate begins = held ? held->args.AsOnDate : policy.plan->GetVestingDate(policy.args);
    const bool getsPension = policy.GetsPension(), endsWithInstalment = !policy.args.Term && !policy.PaysPriceBack();
    detail.annuity = getsPension && !policy.IsLeftToHeirs() ? policy.PaysOn(begins) : Figure(0);
    // If the first pension instalment falls on the maturity date, the amount taken above for that
    // date is the instalment itself. It stands in the annuity, so leaving it here would show it
    // twice.
    if (held || endsWithInstalment || (getsPension && begins == detail.maturityDate)) detail.maturityAmount = 0;
    if (detail.sumAssured != 0) return;
    // The terms are those on the maturity date, but the amount is worked out a year earlier: for 1
    // May 2040 as on 1 May 2039.
    BenefitArgs before = policy.On(detail.maturityDate).args;
    before.AsOnDate = detail.maturityDate.addYears(-1);
    detail.sumAssured = policy.plan->CalcAnnuityAmount(before);
}

// What an accident pays at an age, at one of which the accident benefit ends.
Figure AccidentCover(const Worth& worth, int age)
{
    const BenefitArgs& args = worth.args;
    const int years = WholeYears(args.DOC, args.AsOnDate);
    Money amount = args.AccidentAmount;
    // A rider of 15 years counts while 0 to 14 whole years have passed, and no longer from the
    // 15th anniversary on. Riders on another person's life are passed over.
    for (const TRider& rider : args.Riders)    // A policy has either an accident amount or this rider.
        if (rider.RiderInternalNo == accidentRider && rider.HolderInternalNo == args.HolderInternalNo && rider.RiderTerm > years)
            amount = std::max(amount, rider.RiderSumAssured);
    // The end age itself is still covered: with an end age of 70 the cover is there at 70 and gone
    // at 71.
    if (age > worth.plan->GetAccidentCoverEndAge(args)) amount = 0;
    return worth.AccidentCover(amount);
}

// By the age of the person under whom the policy is listed.
void AddAccidentCover(PolicyDetail& detail)
{
    const Worth& today = detail.policy.today;
    // The age is taken on the last anniversary, not today. A policy of 10 August 2015 valued on 1
    // June 2025 has 9 whole years, so the age on 10 August 2024 counts.
    const QDate doc = detail.policy.args.DOC, policyYear = doc.addYears(WholeYears(doc, today.args.AsOnDate));
    detail.accidentCover = AccidentCover(today, detail.policy.AgeOn(policyYear, detail.born));
}

void AddPresentValues(PolicyDetail& detail)
{
    const Worth& today = detail.policy.today;
    detail.surrenderValue = today.SurrenderValue();
    detail.loanAvailable = today.Loan();
    detail.vestedBonus = today.VestedBonus();
    detail.riskCover = today.RiskCover();
    AddAccidentCover(detail);
}

// The key after the name keeps two people apart who share name and birth date. Rows without a
// valid birth date come first, since an invalid QDate is less than any valid one.
void Sort(std::vector<PolicyDetail>& details)
{
    std::ranges::stable_sort(
        details, {}, [](const PolicyDetail& d) { return std::tuple(d.born, d.holder.toLower(), d.holderKey, d.policy.args.DOC, d.policy.policyNo); });
}

// The policy on the first day of a financial year, in which its anniversary number `year` falls. Premiums are taken as paid, unless the
// policy has lapsed or is reduced.
Worth InYear(const StoredPolicy& policy, int term, int year, QDate day)
{
    // Works on a copy, as the stored policy is valued for many years in turn. The terms are put in
    // before the first unpaid due is set, because that reads the mode and the paying term.
    BenefitArgs args = policy.args;
    args.AsOnDate = day;
    args.LoyaltyRate = 0;    // as in today's covers
    policy.terms.Put(args, day, policy.status);
    if (!policy.IsAnnuity()) args.Term = term;
    if (policy.IsPaidOn()) {
        args.FUP = args.DOC.addYears(year);
        // The anniversary is never before `day`, so this acts only where both are the same day.
        // For a mode of 12 months, commencement on 1 April 2020 and year 5, the due moves from 1
        // April 2025 to 2027, or to 2026 once the terms have run out.
        if (args.FUP <= day) args.FUP = args.FUP.addMonths(GetModeMonths(args.Mode) * (year < std::max(term, args.PremiumPayingTerm) ? 2 : 1));
    }
    // No due may lie beyond the paying term, whether or not the policy is paid on.
    args.FUP = std::min(args.FUP, args.DOC.addYears(args.PremiumPayingTerm));
    return policy.WithFund(args);
}

}

// Closed and finished policies get no row, so the rows can't be matched with `policies` by index.
std::vector<PolicyDetail> BuildPolicyDetail(const std::vector<StoredPolicy>& policies)
{
    std::vector<PolicyDetail> details;
    Progress progress("Valuing the policies", qint64(policies.size()));
    for (const StoredPolicy& policy : policies) {
        progress.Step();
        if (policy.IsClosed() || policy.IsOver()) continue;
        const BenefitArgs& args = policy.args;
        // The reference holds only until the next row is added, as the vector may then move.
        PolicyDetail& detail = details.emplace_back(PolicyDetail{.policy = policy,
                                                                 .holder = policy.holder,
                                                                 .holderKey = args.HolderInternalNo,
                                                                 .born = args.HolderBirthDate,
                                                                 .sumAssured = policy.today.args.SumAssured,
                                                                 .maturityDate = policy.Matures(),
                                                                 .loanTaken = policy.loanTaken});
        AddPremiums(detail);
        // Without a plan nothing can be valued: the row keeps its premiums, and its other figures
        // stay empty.
        if (!policy.plan) continue;
        AddMaturity(detail);
        AddPresentValues(detail);
        // Comes after the valuation, which needs the date. Where the end isn't known, a positive
        // or unknown maturity amount becomes unknown, but a 0 is sure and stays.
        if (policy.EndIsKnown()) continue;
        detail.maturityDate = {};
        if (detail.maturityAmount.value_or(1) > 0) detail.maturityAmount = Figure();
    }
    Sort(details);
    return details;
}

// To be called once, since a second call would add the joint rows again.
void AddJointHolderRows(std::vector<PolicyDetail>& details)
{
    // The count is taken beforehand so that added rows aren't visited, and the policy is copied
    // because push_back may move the rows.
    for (size_t i = 0, count = details.size(); i < count; ++i) {
        const StoredPolicy policy = details[i].policy;
        if (!policy.plan || !policy.plan->Row().JointLife || policy.jointHolder.isEmpty()) continue;
        if (policy.dead.contains(policy.args.JointHolderInternalNo)) continue;
        details.push_back({.policy = policy,
                           .holder = policy.jointHolder,
                           .holderKey = policy.args.JointHolderInternalNo,
                           .born = policy.args.JointHolderBirthDate,
                           .isJointRow = true,
                           .sumAssured = details[i].sumAssured,
                           .riskCover = details[i].riskCover});
        // The risk cover is the same for both, but the accident cover depends on the age and is
        // worked out for the joint holder.
        AddAccidentCover(details.back());
    }
    Sort(details);
}

// Renames rows in place instead of adding any. They aren't marked as joint rows, so they keep
// their premiums and amounts and count in full.
void ListUnderJointHolder(std::vector<PolicyDetail>& details)
{
    for (PolicyDetail& detail : details) {
        if (!detail.policy.heldJointly) continue;
        detail.holder = detail.policy.jointHolder;
        detail.holderKey = detail.policy.args.JointHolderInternalNo;
        detail.born = detail.policy.args.JointHolderBirthDate;
        if (detail.policy.plan) AddAccidentCover(detail);
    }
    Sort(details);
}

FigureNotes NotesOn(const std::vector<PolicyDetail>& details, const std::vector<StoredPolicy>& policies)
{
    FigureNotes notes;
    for (const StoredPolicy& policy : policies)
        for (const HeirsPayment& payment : policy.forHeirs) notes.Add(policy.planNo, payment.amount);
    for (const PolicyDetail& d : details) {
        // The policy has a row of its own, whose figures are noted already.
        if (d.isJointRow) continue;
        for (const Figure& shown :
             {d.maturityAmount, d.survivalAmount, d.riskCover, d.accidentCover, d.vestedBonus, d.surrenderValue, d.loanAvailable})
            notes.Add(d.policy.planNo, shown);
        if (d.policy.IsAnnuity()) notes.Add(d.policy.planNo, d.annuity);
    }
    return notes;
}

Figure HolderSummary::Total() const
{
    Figure total = maturityAmount;
    AddUp(total, survivalAmount);
    return total;
}

// The rows of a name are added to its first one, which also gives the birth dates.
std::vector<HolderSummary> BuildPolicySummary(const std::vector<PolicyDetail>& details, int withMembersOf)
{
    std::vector<HolderSummary> holders;
    for (const PolicyDetail& detail : details) {
        const auto known = std::ranges::find(holders, detail.holder, &HolderSummary::holder);
        HolderSummary& holder =
            known != holders.end() ? *known : holders.emplace_back(HolderSummary{detail.holder, detail.born, GetMemberBirthDate(detail.holderKey)});
        AddUp(holder.riskCover, detail.riskCover);
        AddUp(holder.accidentCover, detail.accidentCover);
        AddUp(holder.maturityAmount, detail.isJointRow ? Money() : detail.maturityAmount);
        AddUp(holder.survivalAmount, detail.isJointRow ? Money() : detail.survivalAmount);
        // With a cover of 500,000 both holders show 500,000. The second one's is kept here as
        // well, so that a family total can take it off again.
        if (detail.isJointRow) {    // Each of the two is covered, but the policy counts once.
            holder.jointRisk += detail.riskCover.value_or(0);
            holder.jointAccident += detail.accidentCover.value_or(0);
            continue;
        }
        ++holder.policies;
        holder.sumAssured += detail.sumAssured;
        holder.premium += detail.annualPremium;
    }
    if (!withMembersOf) return holders;
    // A member who is only a joint holder is found by his key in `details` and gets no second row.
    // One with a proposal is left out even if none of his policies made a row.
    reports::Query query;
    for (const Row& member : query.Rows("select MemberInternalNo, Name, BirthDate, " + BirthDateForAges("m") +
                                            " as HolderBorn from Member as m where FamilyInternalNo = :family and not exists "
                                            "(select 1 from PolicyProposal where HolderInternalNo = m.MemberInternalNo) order by Name",
                                        {{"family", withMembersOf}}))
        if (std::ranges::find(details, member.Int("MemberInternalNo"), &PolicyDetail::holderKey) == details.end())
            holders.push_back(
                {.holder = WithoutNumber(member.Text("Name")), .born = member.Date("HolderBorn"), .birthDate = member.Date("BirthDate")});
    // The added members stand at the end until they are sorted in by birth.
    std::ranges::stable_sort(holders, {}, &HolderSummary::born);
    return holders;
}

std::vector<YearCover> BuildRiskCover(const std::vector<PolicyDetail>& details)
{
    const QDate start = GetFinancialYear(Today()).StartDate;
    std::vector<YearCover> covers;
    Progress progress("Valuing the policies", qint64(details.size()));
    for (const PolicyDetail& detail : details) {
        progress.Step();
        const StoredPolicy& policy = detail.policy;
        if (!policy.plan || policy.IsLeftToHeirs() || policy.dead.contains(detail.holderKey)) continue;
        const QDate doc = policy.args.DOC;
        // A policy without a term is followed up to the age of 80: with an entry age of 45 for 35
        // years.
        const int entryAge = policy.plan->GetAge(detail.born, doc), term = policy.args.Term ? policy.args.Term : 80 - entryAge;
        const int last = !policy.EndIsKnown()      ? WholeYears(doc, Today()) + 1    // Only the present year is sure.
                         : policy.IsPaidOutEarly() ? WholeYears(doc, detail.maturityDate)
                                                   : term + policy.plan->GetExtendedCoverYears(policy.args);
        const auto ageOn = [&](QDate day) { return detail.born.isValid() ? std::optional(policy.plan->GetAge(detail.born, day)) : std::nullopt; };
        for (int year = 0; year <= last; ++year) {
            // Policies with different anniversaries meet on the same days: the anniversary of 10
            // August 2025 leads to 1 April 2025 if the financial year starts then.
            const QDate day = GetFinancialYear(doc.addYears(year)).StartDate;
            if (day < start) continue;
            const auto known = std::ranges::find_if(covers, [&](const YearCover& c) { return c.holderKey == detail.holderKey && c.date == day; });
            YearCover& cover = known != covers.end() ? *known : covers.emplace_back(YearCover{detail.holder, detail.holderKey, day, ageOn(day)});
            const Worth then = InYear(policy, term, year, day);
            // A policy that begins on this day or later adds 0, but its year still gets an entry.
            AddUp(cover.accident, doc < day ? AccidentCover(then, entryAge + year) : Money());
            AddUp(cover.normal, doc < day ? then.RiskCover() : Money());
        }
    }
    const auto placeOf = [&](const YearCover& c) { return std::ranges::find(details, c.holderKey, &PolicyDetail::holderKey) - details.begin(); };
    // Policies add their years one after another, so the dates of a holder come mixed. The loop
    // below needs them together and rising, as it counts from the entry before: 42 in 2025 gives
    // 44 in 2027.
    std::ranges::stable_sort(covers, {}, [&](const YearCover& c) { return std::pair(placeOf(c), c.date); });
    // Plans count the age at entry in different ways; the holder still gets older by one each year.
    for (size_t i = 1; i < covers.size(); ++i)
        if (covers[i].age && covers[i].holderKey == covers[i - 1].holderKey)
            covers[i].age = *covers[i - 1].age + covers[i].date.year() - covers[i - 1].date.year();
    return covers;
}

}
