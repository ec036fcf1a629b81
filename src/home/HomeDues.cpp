/*
 * Describes the two lists of money owed: premiums and loan interest. Both queries give the latest
 * unpaid due in the window along with the date of the oldest, and a completing function works out
 * the amounts and the ends of grace, from which LateColour takes the colour. Premiums need a
 * second pass: once the set is open, TakeTermsOfDues looks up the terms of later dues, drops rows
 * that others pay, and completes the changed ones again.
 */
#include "communication/sms/Figures.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "home/HomeList.h"
#include "ledger/Loans.h"
#include "ledger/Renewals.h"
#include "ledger/TermsHeld.h"
#include "plans/premium/Arrears.h"
#include "plans/premium/Commission.h"
#include "platform/data/AskOnce.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Today.h"

using namespace entity;

// Money that falls due: premiums and the interest of loans.

namespace {
const Codes windows{{"Today's", 0}, {"Next 7 days", 7}, {"Next 15 days", 15}, {"Next 30 days", 30}, {"Next 45 days", 45}};
HomeChoice Without(const QString& kept, const QString& caption) { return {.kept = kept, .caption = caption, .leavesOut = true}; }
const HomeChoice excludeOthers = Without("ExcludeOthers", "Exclude Other Agency");
// Both lists show this text, so it has to agree with the order of tests in LateColour.
const auto hint = "Red - with expired Grace Period.    Blue - still in Grace Period.     Black - premium is due as on today or in future";
// Begins with a blank because it is put straight behind a condition. It relies on the aliases d, f
// and m of WithHolders.
const QString latestFirst = " order by d.DueDate desc, f.Name, m.Name, d.PolicyNo";

// What has been unpaid for half a year is listed no longer, nor is a policy that has been for five years.
Values Dates(int days)
{
    // The lower bounds serve different dates: from is for the latest due, floor for the first
    // unpaid one. On 1 July 2025 they are 2 January 2025 and 1 July 2020.
    const QDate today = Today();
    return {{"today", today}, {"from", today.addDays(-180)}, {"to", today.addDays(days)}, {"floor", today.addYears(-5)}};
}

QString Title(const QString& what, int days)
{
    return days ? what + " Pending During the next " + QString::number(days) + " days" : what + " Pending : Today";
}

// Taking the earlier of the two keeps the result from lying after the listed due; without a FUP
// the listed due stands.
QDate OldestDue(Row row) { return row.Has("FUP") ? std::min(row.Date("FUP"), row.Date("DueDate")) : row.Date("DueDate"); }

// The colour goes by the oldest unpaid due, which may lie long before the one that is listed.
QColor LateColour(Row row)
{
    // Red is tested first, as a day past the grace is also past the due. Both comparisons are
    // strict: on the due day itself the row keeps its normal colour, and on the last day of grace
    // it is still blue. With a FUP of 1 January, grace to 31 January and a listed due of 1 April,
    // the row is red on 10 April. For another insurer the grace ends on the due day, so such a row
    // turns from normal straight to red.
    const QDate today = Today();
    return today > row.Date("OldestGraceEnd") ? look::red : today > OldestDue(row) ? look::blue : QColor();
}
const Colour late{LateColour}, veryLate{LateColour, true};

// ---- premiums

// Of each policy the latest premium due; its FUP tells since when. The policies are taken by key, not by date: so every table is read
// from front to back, once.
//
// Renewals of GIC are deposits, so a policy that was entered about the day of one may insure a second vehicle. Other general insurers give each
// renewal a new number, and agents enter it as a new policy: the former one leaves the list.
QString Premiums()
{
    // An SQL expression, not a number: the database works it out for each policy of another
    // insurer. It moves both the FUP and the due date on by the same months.
    const QString monthsMissed = ledger::MonthsUntilAskedAgain("o", "u.DueDate", ":to");
    // Both halves share one set of columns, so another insurer's policy has its own number under
    // PolicyPropInternalNo, no plan, and 0 as Periods. Its due may lie before :from inside the
    // query, since it is moved on first and the outer condition then tests the moved date. Rows
    // with Periods above 0 pass the outer tests of mode and ECS untouched, because these columns
    // hold the terms of the first unpaid premium; TakeTermsOfDues judges them later. An LIC
    // premium counts as unpaid while PremiumAmount exceeds AdjustAmount.
    return WithHolders(R"(
    select p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo as MemberInternalNo, p.AgencyInternalNo, p.BranchInternalNo,
        p.PlanInternalNo, 'LIC' as CompanyShortName, p.Mode as ShortMode, p.ECS, p.PremiumPayiTerm, p.LastUnPaidPremium as FUP,
        u.DueDate, u.PremiumAmount as OnlyPremium, u.ServiceTax,
        (select count(*) from PolicyPeriod c where c.PolicyPropInternalNo = p.PolicyPropInternalNo) as Periods
    from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
        join PremiumDue u on u.PolicyPropInternalNo = p.PolicyPropInternalNo and u.DueDate =
        (select max(DueDate) from PremiumDue
         where PolicyPropInternalNo = p.PolicyPropInternalNo and PremiumAmount > AdjustAmount and DueDate between :from and :to)
    where p.PolicyPropInternalNo in (select PolicyPropInternalNo from PolicyProposal where LastUnPaidPremium between :floor and :to)
        and )" + plans::OwesPremiums() +
                           R"( and (:remark = 'All' or p.SpecialRemark = :remark)
    union all
    select o.OtherPolicyInternalNo, o.PolicyNo, o.HolderInternalNo, o.AgencyInternalNo, o.BranchInternalNo, null,
        o.CompanyShortName, o.Mode, o.ECS, o.PremiumPayiTerm, AddMonths(o.LastUnPaidPremium, )" +
                           monthsMissed + "), AddMonths(u.DueDate, " + monthsMissed + R"(), u.Premium, null, 0
    from OtherPolicy o join OtherPolicyPremium u on u.OtherPolicyInternalNo = o.OtherPolicyInternalNo and u.DueDate =
        (select max(DueDate) from OtherPolicyPremium
         where OtherPolicyInternalNo = o.OtherPolicyInternalNo and OtherPremiumDepositInternalNo is null and DueDate <= :to)
    where o.OtherPolicyInternalNo in (select OtherPolicyInternalNo from OtherPolicy where LastUnPaidPremium between :floor and :to)
        and :onlyLic = 0 and o.Mode <> 'S' and ((o.CompanyShortName = 'GIC' and u.DueDate >= :from) or not )" +
                           ledger::IsRenewedByAnother("o", "u.DueDate") + ") and o.HolderInternalNo not in " + peopleWhoDied,
                       "where d.DueDate between :from and :to and (:ownAgencies = 0 or a.AgencyName <> 'Others') "
                       "and (d.Periods > 0 or (d.ShortMode <> 'S' and "
                       "(:noEcs = 0 or (d.ECS = 0 and d.ShortMode <> 'E'))))" +
                           latestFirst,
                       ", c.IsServiceTaxApplicable, t.Date as DOC");
}

// Other insurers give none.
QDate GraceEnd(Row row, QDate due)
{
    const int planNo = row.Int("PlanInternalNo");
    // A row without a plan is another insurer's, as the second half of Premiums() selects null for
    // it.
    if (!planNo) return due;
    const plans::TDMPlan* plan = plans::FindPlan(planNo);
    // A plan with the short grace is reckoned as if its mode were M, whatever the policy's own
    // mode. If the plan isn't found, the policy's mode decides.
    return GetGraceEnd(plan && plan->traits.switches.FShortGraceAtHome ? "M" : row.Text("ShortMode"), due);
}

// Runs when a row is read and again from TakeTermsOfDues after the terms have changed, so it must
// set each of its columns afresh from the row and not build on its earlier results.
void CompletePremium(Row row)
{
    // The tax is a percentage of the bare premium: at 3.09 per cent, 1,000 gives 30.90. The
    // division below drops the fraction, so the row shows 1,030.
    const Money premium = row.Amount("OnlyPremium"), tax = Percent(premium, row.Amount("ServiceTax"));
    row["PremiumAmount"] = row.Bit("IsServiceTaxApplicable") ? premium + tax.Units() / 10'000 : premium;    // the tax in whole rupees
    const QString mode = row.Text("ShortMode");
    // Emptied first, or a second run that finds no rate would leave the commission of the former
    // terms.
    row["Commission"] = QVariant();
    // The rate depends on the policy year in which the listed due falls, counted from the policy's
    // date, and the commission is taken from the premium without tax.
    if (const auto* rate = plans::FindCommissionRate(row.Int("PlanInternalNo"), mode, row.Int("PremiumPayiTerm"),
                                                     PolicyYearOf(row.Date("DOC"), row.Date("DueDate"))))
        row["Commission"] = Percent(premium, rate->Percentage);
    row["Mode"] = mode == "E" ? "ECS" : GetModeName(mode, row.Bit("ECS"));
    row["ExpiryDate"] = GraceEnd(row, row.Date("DueDate"));
    // ExpiryDate is for the due that is listed, OldestGraceEnd for the oldest unpaid one. They are
    // equal if only one is unpaid.
    row["OldestGraceEnd"] = GraceEnd(row, OldestDue(row));
}

// The terms of a policy are those of its first unpaid premium. A later one has others where a conversion has changed them since: the client may have
// left his employer, and pays himself. It is left out only if others pay both.
void TakeTermsOfDues(RecordSet& dues, bool withoutEcs)
{
    // Gathers the policies whose listed due isn't the first unpaid one; for the others the terms
    // in the row already fit, and their terms needn't be read.
    QVariantList later;
    for (const Row& row : dues.Rows())
        if (row.Int("Periods") && row.Date("DueDate") != row.Date("FUP")) later << row.Value("PolicyPropInternalNo");
    const auto held = later.isEmpty() ? QHash<int, ledger::TermsHeld>() : ledger::ReadTerms(dues.Base(), later);
    for (const Row& row : dues.Rows()) {
        // Rows without periods have been judged by the query's own tests of mode and ECS.
        if (!row.Int("Periods")) continue;
        const auto found = held.constFind(row.Int("PolicyPropInternalNo"));
        // Stays null where no terms were read. The row then keeps its mode and ECS, but still goes
        // through the test below, which the query left open for it.
        const ledger::Terms* own = found == held.cend() ? nullptr : &found->On(row.Date("DueDate"));
        const QString before = row.Text("ShortMode"), mode = own ? own->mode : before;
        const bool had = row.Bit("ECS"), ecs = own ? own->ecs : had;
        // Each test looks at the first unpaid premium and at the listed one. A policy that went
        // from S to M stays in the list, with M as its mode. The bank counts as payer by the ECS
        // flag or by mode E, so a change from one to the other is still a payment by the bank.
        const bool byEmployer = before == "S" && mode == "S", byBank = (had || before == "E") && (ecs || mode == "E");
        if (byEmployer || (withoutEcs && byBank)) {
            dues.Remove(row);
        } else if (own) {
            row["PlanInternalNo"] = own->plan;
            if (mode != "P") row["PremiumPayiTerm"] = own->payingYears;
            row["ShortMode"] = mode;
            row["ECS"] = ecs;
            const QVariant graceOfOldest = row.Value("OldestGraceEnd");    // on the terms of that premium
            // Has to come after the new plan, term, mode and ECS are in the row, since it reads
            // them. It also reckons OldestGraceEnd anew by the later mode, which would be wrong
            // for the oldest premium, so the saved value is put back.
            CompletePremium(row);
            row["OldestGraceEnd"] = graceOfOldest;
        }
    }
}

// ---- loan interest

// Of each running loan the latest instalment due, and all that is unpaid up to it.
QString Interest()
{
    // The inner query makes one row of a loan's unpaid instalments; the join to LoanInterestDue
    // then fetches the amount of the latest. On 1 July 2025, unpaid instalments of 500 from 1
    // December 2024 and 1 June 2025 give a FUP of 1 December, a due date of 1 June, 2 pending and
    // 1,000 in all. If only the one of December were unpaid, the loan would be missing, as its
    // latest due lies before :from.
    return WithHolders(R"(
    select p.PolicyPropInternalNo, p.PolicyNo, p.HolderInternalNo as MemberInternalNo, p.AgencyInternalNo, p.BranchInternalNo,
        p.PlanInternalNo, u.DueDate, u.Amount, g.FUP, g.NoOfInterestPending, g.InterestAmount, l.Amount as PrincipalAmount, h.Date as LoanDate,
        )" + ledger::GrantedOn("l", "h.Date") +
                           R"( as GrantedOn
    from (select LoanInternalNo, min(DueDate) as FUP, max(DueDate) as DueDate, count(*) as NoOfInterestPending, sum(Amount) as InterestAmount
          from LoanInterestDue where InterestPaymentInternalNo is null and DueDate <= :to
          group by LoanInternalNo having min(DueDate) >= :floor and max(DueDate) >= :from) g
    join LoanInterestDue u on u.LoanInternalNo = g.LoanInternalNo and u.DueDate = g.DueDate
    join Loan l on l.LoanInternalNo = g.LoanInternalNo
    join InsuranceTransaction h on h.TransactionInternalNo = l.LoanInternalNo
    join PolicyProposal p on p.PolicyPropInternalNo = l.PolicyPropInternalNo
    join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
    where )" + ledger::OwesInterest("h.Date"),
                       "where :ownAgencies = 0 or a.AgencyName <> 'Others'" + latestFirst, ", t.Date as DOC");
}

void CompleteInterest(Row row)
{
    const QDate due = row.Date("DueDate"), firstUnpaid = row.Date("FUP");
    NamedValues loan(row);
    // The late fee goes by the oldest unpaid instalment, not by the listed one. It is worked out
    // on the named values, so the figures are copied back into the row afterwards.
    sms::AddLoanLateFee(loan, firstUnpaid);
    for (const char* figure : {"PrincipalAmount", "LateFee", "NetDueAmount"}) row[figure] = loan.Value(figure);
    // Interest has 30 days of grace: a due of 1 June expires on 1 July. The colour follows the
    // second date, counted from the oldest unpaid instalment.
    row["ExpiryDate"] = due.addDays(30);
    row["OldestGraceEnd"] = firstUnpaid.addDays(30);
}
}

HomeList PremiumDueList()
{
    HomeList list{.name = "Due", .caption = "Premium Due", .icon = "due", .hint = hint};
    list.choices = {HomeWindow("Due", windows),
                    excludeOthers,
                    Without("ExcludeECS", "Exclude ECS"),
                    Without("ExcludeOtherPolicy", "Exclude Other Policy"),
                    {"CommissionHide", "Hide Commission"},
                    HomeNames("SpecialRemark", "Marked Policy Only", "All",
                              "select distinct SpecialRemark, SpecialRemark from PolicyProposal where SpecialRemark <> '' order by 1")};
    list.title = [](const HomeChosen& chosen) {
        const QString remark = chosen["SpecialRemark"].toString();
        return Title("Premium", chosen["Due"].toInt()) + (remark == "All" ? QString() : " with policies marked as " + remark);
    };
    list.sql = Premiums();
    list.read = [](RecordSet& set, const HomeChosen& chosen) {
        Values values = Dates(chosen["Due"].toInt());
        // Pairs the name of a parameter in the query with the name under which the choice is kept.
        // The two differ, so a renamed choice has to be changed here as well.
        for (const auto& [name, kept] :
             {std::pair{"remark", "SpecialRemark"}, {"onlyLic", "ExcludeOtherPolicy"}, {"ownAgencies", "ExcludeOthers"}, {"noEcs", "ExcludeECS"}})
            values.push_back({name, chosen[kept]});
        // Lives to the end of the function, and so spans both the opening of the set and the
        // second pass, which complete rows one by one. The commission rates are asked for before
        // Open, because CompletePremium looks one up for each row.
        const AskOnce once;
        plans::AskCommissionRatesAhead();
        set.Open(values);
        // Needs the opened set with its rows completed, as it saves the OldestGraceEnd they hold.
        TakeTermsOfDues(set, chosen["ExcludeECS"].toBool());
    };
    list.extra = {{"PremiumAmount", Type::Money},
                  {"Commission", Type::Money},
                  {"Mode", Type::Text},
                  {"ExpiryDate", Type::Date},
                  {"OldestGraceEnd", Type::Date}};
    list.complete = CompletePremium;
    list.columns = {{"", "Selected", Ticks},
                    {"Family Name", "FamilyName"},
                    {"Holder Name", "MemberName"},
                    {"Policy No", "PolicyNo"},
                    {"Company", "CompanyShortName"},
                    {"Due Date", "DueDate", veryLate},
                    {"FUP", "FUP", late},
                    {"Premium", "PremiumAmount", late},
                    {"Mode", "Mode"},
                    {"Commission", "Commission"},
                    {"Phone1", "Phone1"},
                    {"Cellular", "Mobile"},
                    {"Expiry Date", "ExpiryDate", Hidden},
                    {"Agency", "Agency"},
                    {"Branch", "BranchNo"}};
    list.key = "PolicyPropInternalNo";
    // Names the column that goes with a choice. Once other policies are excluded, each row left is
    // of LIC and the company tells nothing.
    list.hidden = {{"ExcludeOtherPolicy", "CompanyShortName"}, {"CommissionHide", "Commission"}};
    return list;
}

HomeList LoanInterestList()
{
    HomeList list{.name = "Loan", .caption = "Loan Interest", .icon = "percent", .hint = hint};
    list.choices = {HomeWindow("Loan", windows), excludeOthers};
    list.title = [](const HomeChosen& chosen) { return Title("Loan Interest", chosen["Loan"].toInt()); };
    list.sql = Interest();
    list.read = [](RecordSet& set, const HomeChosen& chosen) {
        Values values = Dates(chosen["Loan"].toInt());
        // The one choice besides the window that Interest() knows; the query has no parameters for
        // mode or remark.
        values.push_back({"ownAgencies", chosen["ExcludeOthers"]});
        set.Open(values);
    };
    list.extra = {{"LateFee", Type::Money}, {"NetDueAmount", Type::Money}, {"ExpiryDate", Type::Date}, {"OldestGraceEnd", Type::Date}};
    // Fills the four extra columns above, of which LateColour needs OldestGraceEnd.
    list.complete = CompleteInterest;
    list.columns = {{"", "Selected", Ticks},
                    {"Family Name", "FamilyName"},
                    {"Holder Name", "MemberName"},
                    {"Policy No", "PolicyNo"},
                    {"Due Date", "DueDate", veryLate},
                    {"FULI", "FUP", late},
                    {"Installment", "Amount", late},
                    {"Phone1", "Phone1"},
                    {"Cellular", "Mobile"},
                    {"Expiry Date", "ExpiryDate", Hidden},
                    {"Agency", "Agency"},
                    {"Branch", "BranchNo"}};
    list.key = "PolicyPropInternalNo";
    return list;
}
