/*
 * Works out what policies pay at maturity and prints it either as a register or as letters to
 * families or holders. Register and Letters each build a query with their own conditions and hand
 * it to Maturing, which reads the policies, their terms and their loan debts and has AtMaturity
 * turn each policy into a MaturityRow. Both then lay the rows out as a table and add the notes on
 * figures and pensions. Rows that pay nothing drop out after this work, because the query cannot
 * know the amounts.
 */
#include "core/PolicyStatus.h"
#include "ledger/SurvivalBenefits.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include "reports/policies/Intimation.h"
#include "reports/policies/Reports.h"
#include "worth/PaidToHeirs.h"
#include "worth/PolicyOverTime.h"

using namespace entity;

// The register of policies that mature, and the letters that announce it.
namespace reports {
namespace {
using namespace column;

// The policy's own columns, with the figures worked out for its maturity beside them, so that a
// table can mix columns of Row with columns of MaturityRow.
struct MaturityRow : Row {
    Figure amount, bonus, finalBonus;
    Figure interest, cheque;
};

Blocks NotePensions(Blocks list, const std::vector<MaturityRow>& rows)
{
    QStringList numbers;
    for (const MaturityRow& row : rows)
        if (row.amount.isPension) numbers << row.Text("PolicyNo");
    // Without a pension among the rows the list goes back unchanged. The letters call this once
    // for each recipient, so a note names just the policies in that letter.
    if (numbers.isEmpty()) return list;
    list.push_back({.name = "Pensions", .text = PensionsThatBegin(numbers), .role = Role::Note, .space = 2});
    return list;
}

// The posted dues know it, whatever conversions have changed or will. Once all is paid there may be none, and who has stopped paying never comes to
// the terms of a conversion ahead.
const QString lastPremiumDate = R"(coalesce(
    case when p.Mode = 'P' or p.PolicyStatus not in ('L', 'R', 'E')
    then (select max(DueDate) from PremiumDue where PolicyPropInternalNo = p.PolicyPropInternalNo) end,
    case when p.Mode = 'P' then t.Date
    when p.Mode in ('Y', 'H', 'Q', 'M', 'S', 'E')
    then AddMonths(t.Date, 12 * p.PremiumPayiTerm - case p.Mode when 'Y' then 12 when 'H' then 6 when 'Q' then 3 else 1 end) end))";

// The order matters: the worth is worked out from the row as it was read, and only then are
// SumAssured, FUP and LoanAmount overwritten for printing. Done earlier, ForgetDebts would take
// away the FUP on which the worth may depend.
MaturityRow AtMaturity(Row policy, const ledger::TermsHeld& terms, const ledger::LoanDebt& owed)
{
    // A policy without a maturity date is worked out as on its commencement, so that the later
    // steps have a valid day.
    const QDate doc = policy.Date("DOC"), end = policy.Has("MaturityDate") ? policy.Date("MaturityDate") : doc;
    const Worth worth = PolicyOverTime(policy).On(end);
    // Premiums that stop before the end count just the completed years from DOC to the day they
    // are paid to. With FUP on or after the end, the whole Term counts, such as 20 for a term of
    // 20 years.
    const int years = worth.args.FUP < end ? CompletedYears(doc, plans::PaidTo(worth.args)) : policy.Int("Term");
    const Figure amount = policy.Text("PolicyStatus") == "C" ? PaidOn(policy, end) : worth.Payout(), bonus = worth.VestedBonus(),
                 finalBonus = worth.FinalBonus(years);
    policy["SumAssured"] = terms.InForce(end, policy.Text("PolicyStatus")).terms.sumAssured;    // the one that is paid
    ForgetDebts(policy);
    return {policy, amount, bonus, finalBonus, owed.interest, Cheque(amount, owed)};
}

// Adds the chosen agencies and members to the caller's conditions, then reads terms and debts for
// the whole list at once instead of policy by policy. Each policy needs an entry in `terms`, since
// its iterator is dereferenced directly; one without an entry in `debts` gets a default LoanDebt.
std::vector<MaturityRow> Maturing(Query& query, const QString& order)
{
    query.In("p.AgencyInternalNo", "agencies").In("p.HolderInternalNo", "members");
    const std::vector<Row> policies = query.Rows("select p.MaturesOn as MaturityDate, " + PolicyColumns() + ", " + Worth::Columns() + ", " +
                                                 PolicyAddresses() + FromPolicy() + Worth::Joins() + "{where}" + order);
    const QVariantList keys = KeysOf(policies, "PolicyPropInternalNo");
    const auto terms = ledger::ReadTerms(Db(), keys);
    const auto debts = ledger::ReadDebtsAtMaturity(Db(), keys);
    return Worked(policies, [&](Row policy) {
        const int key = policy.Int("PolicyPropInternalNo");
        return AtMaturity(policy, *terms.constFind(key), debts.value(key));
    });
}

const Column<Row> maturesOn{"Maturity Date", Of("MaturityDate")};

Report Register(Row settings)
{
    // The day for the completion report is an SQL expression. Where no posted due answers, it
    // counts from t.Date: for 1 April 2000, 15 years and yearly mode, 12 * 15 - 12 = 168 months
    // lead to 1 April 2014; monthly mode gives 179 months and 1 March 2015.
    const bool byMaturity = settings.Text("kind") == "M";
    const QString day = byMaturity ? "p.MaturesOn" : lastPremiumDate;
    Query query(settings);
    // The coalesce keeps policies without a status, as `null not in (...)` is not true in SQL.
    // Status C is shut out here, but the maturity report lets back in those that MaturesForHeirs
    // accepts.
    query.Between(day)
        .Where(FallsDueInLife(day))
        .Where("(coalesce(p.PolicyStatus, '') not in ('S', 'C')" + (byMaturity ? " or" + ledger::MaturesForHeirs() : QString()) + ')');
    // Once its fund is paid out, a policy has no last premium to come.
    if (!byMaturity) query.Where("coalesce(p.FundEndsOn > :today, true)", {{"today", Today()}});
    std::vector<MaturityRow> rows = Maturing(query, OrderOf({}, "p.MaturesOn nulls first"));
    std::erase_if(rows, PaysHeirsNothing);

    // The column shows the policy number but adds 1 for each row, so its total is a count of
    // policies and not a sum of numbers.
    const Column<Row> counted{.caption = "PolicyNo", .value = Of("PolicyNo"), .sum = Add::EachRow, .adds = [](Row) { return 1; }, .unit = "Policies"};
    const Block list = MakeTable<MaturityRow>(
        rows,
        {maturesOn.Once(), holder, counted, commencement.As("Comm. Date"), plan, mode, premium, sumAssured.Summed(), fup.As("F.U.P"),
         Figures("Vested Bonus/ GA", &MaturityRow::bonus), Figures("Final Add.Bonus", &MaturityRow::finalBonus), Amount("Balance Loan", "LoanAmount"),
         Figures("Interest", &MaturityRow::interest), Figures("Amount Receivable", &MaturityRow::amount)},
        {group::Year("MaturityDate", Foot::SeveralGroups, group::StartOf(settings)), group::Day("MaturityDate")}, "Grand Total");
    return ListReport((byMaturity ? "Date wise Policy Maturity Register" : "Date wise PPT Completion Register") + Period(settings), Landscape,
                      NotePensions(NoteFigures(list, rows, {&MaturityRow::amount, &MaturityRow::bonus, &MaturityRow::finalBonus}), rows),
                      "* Vested Bonus & Final Additional Bonus use current rates for future calculations");
}

const Wording toHolder{"Maturity Intimation", "Dear Sir/Madam, ",
                       "I am pleased to inform you that you are eligible to recieve the  maturity amount for your policies as detailed below.",
                       "Kindly Contact us along with the original policy document duly signed by you, discharge form and  last premium receipt,  to "
                       "enable us to proceed in obtaining of maturity amount.",
                       "Yours Sincerly"};
const Wording toFamily{"Maturity Intimation", "Dear Sir / Madam, ",
                       "I am pleased to inform you that following policies are maturing in your family on the dates given below. ",
                       "Kindly Contact us along with the original policy document, discharge form and  last premium receipt, duly signed by "
                       "respective family member(s), to enable us to proceed in obtaining the maturity amount.",
                       "Yours Sincerly"};

Report Letters(Row settings)
{
    // Any order other than F means letters to holders. The same choice decides the filter on the
    // dead, the columns, the wording and the grouping, which must agree.
    const bool byFamily = settings.Text("order") == "F";
    Query query(settings);
    query.Between("p.MaturesOn")
        .Where("(p.PolicyPropInternalNo not in (select PolicyPropInternalNo from Maturity where " + ClosesPolicy("Maturity") + ") or" +
               ledger::MaturesForHeirs() + ')');
    LeaveOutTheDead(query, byFamily, "p.MaturesOn");

    // Letters to a family name the holder in place of the mode, so both kinds start with four
    // columns before the shared ones.
    std::vector<Column<MaturityRow>> columns{policyNo, commencement.As("Comm. Date"), plan, mode};
    if (byFamily) columns = {holder.As("Name of Policy Holder").Once(), policyNo, commencement.As("Comm. Date"), plan};
    columns.insert(columns.end(),
                   {sumAssured.Summed(), maturesOn, Figures("Maturity Amount", &MaturityRow::amount, paiseOrBlank),
                    Amount(byFamily ? "Bal. Loan" : "Balance Loan", "LoanAmount", paiseOrBlank),
                    Figures("Interest", &MaturityRow::interest, paiseOrBlank), Figures("Amount Receivable", &MaturityRow::cheque, paiseOrBlank)});
    return Intimations(byFamily ? toFamily : toHolder, Maturing(query, OrderOf(settings.Text("order"))), byFamily,
                       [&](const std::vector<MaturityRow>& own) {
                           // The total gets its caption only from two policies on; for a single
                           // one it would repeat the row.
                           const Block list = MakeTable<MaturityRow>(own, columns, {}, own.size() > 1 ? " Total" : "");
                           return NotePensions(NoteFigures(list, own, {&MaturityRow::amount}), own);
                       });
}

}

Entity MaturityRegister()
{
    // The key `kind` and its codes M and P are what Register reads; it treats whatever is not M as
    // the completion report.
    return {.name = "Policy Maturity Register",
            .newRow = WholeMonth,
            .pages = {{"Main",
                       {Dates("Maturity Date"),
                        {"Report", "kind", Codes{{"Maturity Report", "M"}, {"PPT Completion Report", "P"}}, Radio, Start{"M"}},
                        Agencies(),
                        {"", ""},
                        NewPage()}},
                      {"Family", {Members()}}},
            .report = Register};
}

Entity MaturityIntimation() { return IntimationSettings("Policy Maturity Intimation", "Date Range", Members(), Letters); }

}
