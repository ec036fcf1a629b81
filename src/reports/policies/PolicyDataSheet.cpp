/*
 * Prints a data sheet for each chosen policy: its particulars, then tables of what happened to it.
 * Each kind of table is a History that brings its own query and columns. Make reads the policies,
 * runs each history's query once for all of them, files the rows by policy, and then assembles the
 * sheets from memory. Five or six history queries therefore serve however many policies are
 * printed. A table without rows for a policy is left off its sheet, title included.
 */
#include "core/Amounts.h"
#include "core/Codes.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "ledger/Loans.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "reports/common/Columns.h"
#include "reports/policies/Reports.h"

using namespace entity;

namespace reports {
namespace {
using namespace column;

// A list on the sheet. Its query reads the rows of all :policies at once.
struct History {
    // The query must select PolicyPropInternalNo, because the rows are filed under it. The
    // functions below leave `rows` empty; Make fills it before the first sheet is built.
    QString title, sql;
    std::vector<Column<Row>> columns;
    QHash<int, std::vector<Row>> rows{};
};

Column<Row> Plain(const QString& caption, const char* name, const QString& format = {}) { return {caption, Of(name), format}; }

// The inner join leaves out dues that have no deposit, so unpaid premiums do not appear. It needs
// both the deposit's number and its detail number to find the one line that paid the due. ChequeNo
// is a code here, put into words through depositPayments, whereas the claims print theirs as it
// stands.
History PremiumsPaid()
{
    return {"Premium Paid",
            "select d.PolicyPropInternalNo, d.DueDate, " + PaymentDay("d") +
                R"( as Date, d.PremiumAmount, d.AdjustAmount, x.ReceiptNo, x.ChequeNo from PremiumDue as d
                join PremiumDeposit as x on x.PremiumDepositInternalNo = d.PremiumDepositInternalNo and x.PremiumDepositDetailInternalNo = d.PremiumDepositDetailInternalNo
                where d.PolicyPropInternalNo in (:policies) order by d.DueDate)",
            {dueDate,
             Plain("Deposit Date", "Date"),
             Plain("Premium Amount", "PremiumAmount"),
             Plain("Amount Paid", "AdjustAmount"),
             {"Reciept No", TextOf("ReceiptNo")},
             {"Mode of Payment", [](Row paid) { return codes::Text(codes::depositPayments, paid.Int("ChequeNo")); }}}};
}

// Commission that has no date of receipt yet comes first, then the bills in the order they were
// received, and within one day the lines by due date.
History CommissionReceived()
{
    return {"Commission Received",
            R"(select d.PolicyPropInternalNo, c.Month, c.Year, c.ReceivedOn as PaidOn, d.DueDate, d.CommissionAmount from CommissionDetail as d
                join Commission as c on c.CommissionInternalNo = d.CommissionInternalNo
                where d.PolicyPropInternalNo in (:policies) order by c.ReceivedOn nulls first, d.DueDate)",
            {{"Bill Month", [](Row line) { return line.Text("Month"); }},
             Plain("Bill Year", "Year"),
             Plain("Received On", "PaidOn"),
             dueDate,
             Plain("Commission Amount", "CommissionAmount")}};
}

// One row for each value that a conversion changed. The database writes amounts in its own way; Money writes them alike on both engines.
History Conversions()
{
    // Each call of `compare` adds one select, and the number of selects so far becomes its
    // OrderNo: Term gets 0, PremiumPayingTerm 1, and the plan, added last, 10. A row appears if
    // the new value is set and the old one is missing or different; a new value of null means that
    // the conversion left this field alone.
    QStringList changes;
    const auto compare = [&](const QString& name, const QString& before, const QString& after) {
        changes
            << QString(
                   R"(select c.PolicyPropInternalNo, c.ApplicableFrom as ApplicableFrom, c.ConversionInternalNo as ConversionInternalNo, %1 as OrderNo, '%2' as Name,
            cast(%3 as text) as PreviousValue, cast(%4 as text) as NewValue from Conversion as c left join ConversionHistory as x on x.ConversionInternalNo = c.ConversionInternalNo
            where c.PolicyPropInternalNo in (:policies) and %4 is not null and (%3 is null or %3 <> %4))")
                   .arg(QString::number(changes.size()), name, before, after);
    };
    for (const QString name : {"Term", "PremiumPayingTerm", "SumAssured", "Mode", "AccidentAmount", "Nominee", "Premium", "RelationWithNominee",
                               "AgeOfNominee", "Appointee"})
        compare(name, "x." + name, "c." + name);
    // Both sides are looked up as plan numbers before they are compared, so the sheet shows what
    // people call the plan and not its key. Two keys with the same PlanNo give no row.
    const QString planNo = "(select PlanNo from InsurancePlan where PlanInternalNo = %1.PlanInternalNo)";
    compare("planno", planNo.arg('x'), planNo.arg('c'));
    // One column holds values of many kinds, cast to text because the parts of a union must agree
    // in type. The field's name in the same row therefore decides how a value is printed. A
    // missing amount is not parsed as money and keeps its empty text.
    const auto shown = [](const char* name) {
        return [name](Row change) {
            const QString what = change.Text("Name");
            if (what == "Mode") return GetModeName(change.Text(name));
            if (what == "Nominee" || what == "Appointee") return WithoutNumber(change.Text(name));
            const bool isAmount = QStringList{"SumAssured", "AccidentAmount", "Premium"}.contains(what) && change.Has(name);
            return isAmount ? print::ShownText(QVariant::fromValue(Money::FromText(change.Text(name))), paise) : change.Text(name);
        };
    };
    // The order is by date, then by conversion, then by OrderNo, so that the changes of one
    // conversion stay together even if another applies from the same day.
    return {"Conversion Done",
            changes.join(" union all ") + " order by ApplicableFrom, ConversionInternalNo, OrderNo",
            {Plain("Applicable From", "ApplicableFrom"),
             Plain("Changed Value Of", "Name"),
             {"Previous Value", shown("PreviousValue")},
             {"New Value", shown("NewValue")}}};
}

// A claim shares its number with a transaction, which is how the join finds the rest of its
// particulars.
History Claims()
{
    return {"Claim Detail",
            R"(select PolicyPropInternalNo, Date, MaturityType, Amount, ChequeNo, BankName from Maturity
                join InsuranceTransaction on TransactionInternalNo = MaturityInternalNo where PolicyPropInternalNo in (:policies) order by Date)",
            {Plain("Claim Date", "Date"),
             {"Claim Type", [](Row claim) { return codes::Text(codes::claimTypes, claim.Value("MaturityType")); }},
             Plain("Amount", "Amount"),
             {"Cheque No", TextOf("ChequeNo")},
             Plain("Bank", "BankName")}};
}

// A loan has its instalments from the insurer's papers. Where nobody entered them, the sheet reckons it at 9.5 %, in years of 360 days. The first one
// runs to the policy's next half-yearly date.
History Loans()
{
    // An instalment that was entered wins over the reckoned one; zero or less counts as not
    // entered.
    const auto first = [](Row loan) {
        if (loan.Amount("FirstInstallment") > 0) return loan.Amount("FirstInstallment");
        const QDate doc = loan.Date("DOC"), taken = loan.Date("Date");
        // Rounds down to whole half-years, then steps on until the date lies after the loan. With
        // DOC 10 January 2020 and a loan of 20 March 2023, 38 months become 36, which is 10
        // January 2023 and too early, so 42 months give 10 July 2023.
        int months = GetMonthsBetween(false, doc, taken) / 6 * 6;
        while (doc.addMonths(months) <= taken) months += 6;    // None falls due on the day of the loan.
        // The divisor is 100 for the percentage times 360 days. A loan of 50,000 over the 112 days
        // from 20 March to 10 July gives 50,000 * 112 * 9.5 / 36,000, about 1,477.78 before
        // rounding.
        return RoundAmount(Money::MulDiv(loan.Amount("Amount") * taken.daysTo(doc.addMonths(months)), 9.5, 36'000));
    };
    // Half of the yearly 9.5 % is 4.75 %, so 50,000 costs 2,375 for each later half-year.
    const auto later = [](Row loan) {
        return loan.Amount("RemainingInstallment") > 0 ? loan.Amount("RemainingInstallment") : RoundAmount(Percent(loan.Amount("Amount"), 4.75));
    };
    // FUP is here the oldest interest due without a payment, not the policy's unpaid premium.
    // Loans that carry an InterestPaymentInternalNo are left out. The policy's transaction is
    // joined in for DOC, from which the first instalment is reckoned.
    return {
        "Loan Taken",
        R"(select n.PolicyPropInternalNo, nt.Date, t.Date as DOC, n.Amount, n.FirstInstallment, n.RemainingInstallment, (select min(DueDate) from LoanInterestDue as d
                    where d.LoanInternalNo = n.LoanInternalNo and d.InterestPaymentInternalNo is null and )" +
            ledger::OwesInterest("nt.Date") + R"() as FUP from Loan as n
                join InsuranceTransaction as nt on nt.TransactionInternalNo = n.LoanInternalNo
                join PolicyProposal as p on p.PolicyPropInternalNo = n.PolicyPropInternalNo
                join InsuranceTransaction as t on t.TransactionInternalNo = n.PolicyPropInternalNo
                where n.PolicyPropInternalNo in (:policies) and n.InterestPaymentInternalNo is null order by nt.Date)",
        {Plain("Loan Date", "Date"),
         Plain("Loan Amount", "Amount"),
         Plain("1st Unpaid Loan Inst.", "FUP"),
         {"1st Installment", first, paise},
         {"Remaining Installment", later, paise}}};
}

// One payment can hold interest, a late fee and principal together, so they stand in separate
// columns of the same row.
History LoanPayments()
{
    return {"Loan Interest / Principal Payment",
            R"(select PolicyPropInternalNo, Date, NoOfInstallment, InterestAmount, LateFee, Principal, ReceiptNo from InterestPayment
                join InsuranceTransaction on TransactionInternalNo = InterestPaymentInternalNo where PolicyPropInternalNo in (:policies) order by Date)",
            {Plain("Deposit Date", "Date"),
             Plain("No Of Installment", "NoOfInstallment", rupeesOrBlank),
             Plain("Interest Amount", "InterestAmount", rupeesOrBlank),
             Plain("Late Fee", "LateFee", rupeesOrBlank),
             Plain("Principal Paid", "Principal", rupeesOrBlank),
             {"Receipt No", TextOf("ReceiptNo")}}};
}

Block Particulars(Row p)
{
    // Tests whether there is a value, not what it is. The rider columns suit this: their query
    // gives 1 where a rider is found and null otherwise.
    const auto yesOrNo = [&](const char* name) { return p.Has(name) ? "Yes" : "No"; };
    const auto nameOf = [&](const char* name) { return WithoutNumber(p.Text(name)); };
    // Without a proposer on record the holder is taken to have proposed the policy himself.
    const bool isOwn = !p.Has("ProposerInternalNo") || p.Int("ProposerInternalNo") == p.Int("HolderInternalNo");
    return Section("Policy Detail",
                   {{"Policy No :", p.Text("PolicyNo")},
                    {"Policy For :", isOwn ? "Self" : "Other"},
                    {"Live Assured :", nameOf("Name")},
                    {"Joint Live Assured :", nameOf("JointHolderName")},
                    {"Proposer Name :", nameOf("ProposerName")},
                    {"Comm. Date :", p.Date("DOC")},
                    {"Plan No :", p.Text("PlanNo")},
                    {"Term :", p.Int("Term")},
                    {"Premium Paying Term :", p.Int("PremiumPayiTerm")},
                    {"Mode :", ModeText(p)},
                    {"Sum Assured :", p.Amount("SumAssured")},
                    {"Accident Amount :", p.Amount("AccidentAmount")},
                    {"Premium :", p.Amount("NextPremium")},
                    {"FUP :", p.Date("FUP")},
                    {"Term Rider :", yesOrNo("TermRider")},
                    {"Cash Option :", yesOrNo("CashOption")},
                    {"Premium Waiver :", yesOrNo("PremiumWaiver")},
                    {"Agency Name :", p.Text("AgencyName")},
                    {"Nominee Name :", nameOf("Nominee")},
                    {"Age :", p.Value("AgeOfNominee")},
                    {"Appointee Name :", nameOf("Appointee")},
                    {"Relation :", p.Text("RelationWithNominee")},
                    {"Branch No :", p.Text("BranchNo")}},
                   2);
}

Report Make(Row settings)
{
    // An unfinished piece of SQL: each use adds its list of riders and closes both brackets.
    // max(1) over no rows is null, so the answer is one value even if a policy has several of
    // these riders.
    const QString hasRider = "(select max(1) from PolicyProposalRider where PolicyPropInternalNo = p.PolicyPropInternalNo and RiderInternalNo in ";
    Query query(settings), details;
    const auto policies =
        query.Only("p.PolicyPropInternalNo", "policies")
            .Rows("select " + PolicyColumns() + ", " + PayableFrom() + " as FUP, " + hasRider + "(1, 11)) as TermRider, " + hasRider +
                  R"((2, 7)) as PremiumWaiver,
        h.Name, joint.Name as JointHolderName, proposer.Name as ProposerName, p.ProposerInternalNo, p.CashOption, p.Nominee, p.AgeOfNominee, p.Appointee, p.RelationWithNominee)" +
                  FromPolicy() + R"(
        left join Member as joint on joint.MemberInternalNo = p.JointHolderInternalNo
        left join Member as proposer on proposer.MemberInternalNo = p.ProposerInternalNo {where})" +
                  OrderOf("H"));
    // Has to come before the sheets are made, because Particulars prints the sum assured from
    // these same rows.
    ledger::SetSumsInForce(Db(), policies);

    // This order is the order on the sheet. Commission, if wanted, goes in at position 1, straight
    // after the premiums, which therefore have to stay first.
    std::vector<History> histories{PremiumsPaid(), Conversions(), Claims(), Loans(), LoanPayments()};
    if (settings.Bit("commission")) histories.insert(histories.begin() + 1, CommissionReceived());
    const Values keys{{"policies", KeysOf(policies, "PolicyPropInternalNo")}, {"today", Today()}};
    for (History& history : histories) history.rows = RowsBy(details.Rows(history.sql, keys), "PolicyPropInternalNo");

    const Stationery stationery;
    Report report =
        LetterReport("Policy Datasheet", Worked(policies, [&](Row policy) {
                         Blocks sheet{stationery.letterhead, Boxed("Policy Datasheet"), Particulars(policy)};
                         // A policy without rows in a history gets an empty vector from `value`,
                         // and the condition then skips both title and table.
                         for (const History& history : histories)
                             if (const auto own = history.rows.value(policy.Int("PolicyPropInternalNo")); !own.empty()) {
                                 Block list = MakeTable<Row>(own, history.columns);
                                 list.name = history.title;    // Not each policy has all of them.
                                 sheet.insert(sheet.end(), {{.name = history.title, .text = history.title, .role = Role::Title, .space = 5}, list});
                             }
                         // Both serve twice: in the heading for continued pages, and in `about`,
                         // which tells the sheets apart.
                         const QString number = policy.Text("PolicyNo"), name = WithoutNumber(policy.Text("Name"));
                         return Block{.blocks = std::move(sheet),
                                      .header = Continued({"Policy No : " + number, name}),
                                      .start = Begin::NewRun,
                                      .about = {{"Policy No", number}, {"Live Assured", name}}};
                     }));
    // Sets notes, data and headings to one small size, replacing the scheme that LetterReport
    // returned with.
    report.scheme = print::Sized({Role::Note, Role::Data, Role::Heading}, 8.5);
    return report;
}

}

// Commission is printed unless the user switches it off; Make reads the choice under the key
// `commission`.
Entity PolicyDataSheet()
{
    return {.name = "Policy Datasheet", .pages = {{"Main", {{"Commission Detail", "commission", Start{true}}, Policies()}}}, .report = Make};
}

}
