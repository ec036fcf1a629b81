/*
 * Describes the commission receipt to the entity platform: its tables, extra columns, pages,
 * register and the functions that run on entry, save and removal. The calculations are in
 * namespace commission, and CommissionReceipt joins their rules into one list. What the rules work
 * out goes into extra columns beside the stored ones, and the pages show most of these read-only.
 * A list of deposits is shared by the line check, the recheck and the two functions that run after
 * a save or a drop, so that the user hears of deposits left without commission.
 */
#include "transactions/commission/CommissionReceipt.h"
#include "clients/Attachment.h"
#include "core/Codes.h"
#include "transactions/PolicyDocument.h"
#include "transactions/commission/CommissionRules.h"

using namespace entity;
using namespace document;

namespace {
// A bill has thousands of lines, so one that was stored or filled in gets its list of due dates only when the user opens that cell.
class TDmCommissionReceipt : public EntityModule {
public:
    using EntityModule::EntityModule;

    // Asks the base class first and fills the list if it has none, then asks again for the result.
    // A list that is there already is not built a second time. The calls name EntityModule, since
    // a plain call would come back here.
    const Codes* Offered(Row row, const QString& column) const override
    {
        // CommissionRecovery has a DueDate as well, so the record set is compared and not just the
        // column.
        const bool isDueOfLine = row && &row.In() == &Set("CommissionDetail") && ColumnOf(column) == "DueDate";
        if (isDueOfLine && row.Has(policyKey) && !EntityModule::Offered(row, column)) commission::OfferDueDates(row);
        return EntityModule::Offered(row, column);
    }
};

// Explains why a typed policy number is not in the list. Without an agency no policy can be
// matched, so that is told first. Otherwise the number is looked up among the policies of other
// agencies, and an empty answer means that it wasn't found there. Commission lines and recoveries
// both use it.
const Unlisted ofOtherAgency{[](Row line, const QString& typed) {
    const int agency = line.In("Commission").Int("AgencyInternalNo");
    if (!agency) return QString("Agency must have a value");
    const bool hasOther = Db().Int("select count(*) from PolicyProposal where PolicyNo = :number and AgencyInternalNo <> :agency",
                                   {{"number", typed}, {"agency", agency}});
    return QString(hasOther ? "This policy belongs to another agency" : "");
}};

Fields ReceiptFields()
{
    // NoOfRecords does two jobs: it shows the count that the totals write, and pressing it runs
    // the fill. In a line the user can enter policy, due date, commission and bonus. The last two
    // are the amounts by which IsAsFilled sees a correction, so another amount open to typing
    // would have to be added there too.
    return {{"Agency :", "AgencyInternalNo", Pick{"Agency"}, Link},
            {"Bill Month :", "Month", codes::billMonths},
            {"Bill Year :", "Year"},
            {"Bill No :", "BillNo"},
            {"Received On :", "ReceivedOn"},
            {"Auotomatically fill the pending commission", "NoOfRecords", ReadOnly, Link,
             Press{[](Row receipt, Screens&) { FillPendingCommission(receipt); }}},
            {"", "CommissionDetail",
             Fields{{"Policy No", policyKey, Policies(commission::isOnBills), ofOtherAgency},
                    {"Live Assured", "Name", ReadOnly, Wide},
                    {"P/T/PPT", "StrPlanTermPPT", ReadOnly},
                    {"DueDate", "DueDate"},
                    {"P.Yr", "PolicyInYear", ReadOnly},
                    {"Premium", "PremiumAmount", ReadOnly},
                    {"Com.Actual", "ActualCommission", ReadOnly},
                    {"Com.Rcvd", "CommissionAmount"},
                    {"Bonus", "Bonus"}}},
            {"Total (Comm. + Bonus) :", "TotalCommissionWithBonus", ReadOnly},
            {"", "Lacking", ReadOnly, Wide}};
}

Fields ReductionFields()
{
    const Pick advances{
        "AgencyLoan", "",
        "select AgencyAdvanceInternalNo, Name from AgencyAdvance v join Advance k on k.AdvanceInternalNo = v.AdvanceInternalNo order by Name"};
    // Commission can be taken back on policies that have a commission line on some bill. The text
    // is a condition on the alias p, and isOnBills brings the parameter :AgencyInternalNo with it.
    const Pick earning =
        Policies("p.PolicyPropInternalNo in (select PolicyPropInternalNo from CommissionDetail) and " + QString(commission::isOnBills));
    // In a deduction the user picks the advance and types the amount; date, principal and interest
    // are extra columns for show and are not stored with the line.
    return {{"Recovery :", "CommissionRecovery",
             Fields{{"Policy No", policyKey, earning, ofOtherAgency},
                    {"Live Assured", "Name", ReadOnly, Wide},
                    {"Type", "Type", codes::commissionRecoveries},
                    {"DueDate", "DueDate"},
                    {"Amount", "Amount"}}},
            {"Deductions :", "CommissionDeduction",
             Fields{{"Loan Type", "AgencyAdvanceInternalNo", advances},
                    {"Loan Date", "LoanDate", ReadOnly},
                    {"Principal", "Principal", ReadOnly},
                    {"Intrest", "Interest", ReadOnly},
                    {"Amount", "Amount"}}}};
}

Fields SummaryFields()
{
    // The read-only figures come from RecalcSummary, which runs again when one of the typed
    // additions or deductions changes. Net Amount can be typed over, and so RecalcSummary replaces
    // it just when the calculated net has changed. In a Qt label "&&" shows as a single ampersand.
    return {{"First Year :", "FirstYearCommission", ReadOnly},
            {"Comm. Ent. to Bonus : ", "CommEntToBonus", ReadOnly},
            {"2nd && 3rd Year :", "SecondThirdYearCommission", ReadOnly},
            {"Bonus Earned :", "BonusEarned", ReadOnly},
            {"Subsequent :", "SubsequentYearCommission", ReadOnly},
            {"Bonus :", "CurrentMonthBonus", ReadOnly},
            {"Total (Comm. + Bonus) :", "TotalCommissionWithBonus", ReadOnly},
            {"", ""},
            {"Bonus Billed :", "BonusBilled"},
            {"Add Comm. On Payment Coll :", "CollectionCentre"},
            {"Add Others :", "Other"},
            {"Less T.D.S :", "TDS"},
            {"Less Surcharge :", "Surcharge"},
            {"Less Premium :", "Premium"},
            {"Less Pension :", "Pension"},
            {"Less Mediclaim :", "Mediclaim"},
            {"Less Others :", "LessOther"},
            {"Less Recovery :", "RecoveredAmount", ReadOnly},
            {"Gross Commission :", "GrossAmount", ReadOnly},
            {"Less Deduction :", "DeductedAmount", ReadOnly},
            {"", ""},
            {"Net Amount :", "NetAmount"},
            {"Amount As Per Bill :", "AmountAsPerBill", ReadOnly},
            {"Cheque No :", "ChequeNo"},
            {"Cheque Amt :", "ChequeAmount"},
            {"Bank Name :", "DrawnOn", Recalls}};
}

List CommissionReceiptRegister()
{
    // A bill shares its key with its row in InsuranceTransaction, which holds the date that the
    // period is compared with; the day of receipt plays no part in that. BillMonth is text and
    // would sort by the alphabet, so MonthNo orders it: December 2019 gives 2019 * 12 + 12 = 24240
    // and January 2020 gives 24241. The month can be taken from the date because a bill is dated
    // within its own month.
    return {.caption = "Commission Receipt Register",
            .title = "View Commission Receipt Details",
            .sql = R"(
                select c.CommissionInternalNo, t.Date, c.BillNo, c.GrossAmount, c.NetAmount, c.ChequeAmount, c.ChequeNo as ChequeText, c.DrawnOn,
                    c.ReceivedOn as PaidOn, c.BonusBilled, c.TDS, c.Surcharge, c.Other, a.AgencyName,
                    c.NetAmount - c.ChequeAmount as BalanceAmount, c.Month || ' ' || c.Year as BillMonth,
                    c.Year * 12 + MonthOf(t.Date) as MonthNo,
                    (select count(*) from TransactionAttachment x where x.TransactionInternalNo = c.CommissionInternalNo) as DocumentAttached
                from Commission c
                join InsuranceTransaction t on t.TransactionInternalNo = c.CommissionInternalNo
                join Agency a on a.AgencyInternalNo = c.AgencyInternalNo
                where t.Date between :dtprmFromDate and :dtprmToDate order by a.AgencyName, t.Date)",
            .columns = {DocumentAttached(DocumentsOf::Transaction, "CommissionInternalNo"),
                        {"Agency", "AgencyName"},
                        {"Bill Month", "BillMonth", Translated, OrderedBy{"MonthNo"}},
                        {"No", "BillNo"},
                        {"Gross Amount", "GrossAmount", Sum},
                        {"Net Amount", "NetAmount", Sum},
                        {"Cheque Amount", "ChequeAmount", Sum},
                        {"Balance", "BalanceAmount", Sum},
                        {"Received On", "PaidOn"},
                        {"Cheque No", "ChequeText"},
                        {"Drawn On", "DrawnOn"},
                        {"Bonus Billed", "BonusBilled"},
                        {"TDS", "TDS"},
                        {"Surcharge", "Surcharge"},
                        {"Other", "Other"}},
            .buttons = {AttachDocument(DocumentsOf::Transaction, "CommissionInternalNo")},
            .question = "Do you Really want to delete this record"};
}

Columns ReceiptColumns()
{
    // These columns live as long as the bill is open and are not stored. LeftOut and AwaitsLines
    // appear on no page: they are the memory of RefillLines between two changes.
    Columns columns{{"NoOfRecords", Type::Text}, {"LeftOut", Type::Text}, {"AwaitsLines", Type::Bit}, {"Lacking", Type::Text}};
    // Each of these is written by the totals. GrossAmount and NetAmount are missing here because
    // the table Commission stores them, where the register reads them.
    for (const char* total :
         {"FirstYearCommission", "SecondThirdYearCommission", "SubsequentYearCommission", "CommEntToBonus", "BonusEarned", "CurrentMonthBonus",
          "TotalCommissionWithBonus", "RecoveredAmount", "DeductedAmount", "CurrentMonthTotCommission", "AmountAsPerBill"})
        columns.emplace_back(total, Type::Money);
    return columns;
}
}

Entity CommissionReceipt(Screens& screens)
{
    std::vector<Rule> rules;
    // The rules of the bill come first, as they may replace lines, and the totals last, as they
    // add up what the others have left.
    for (const auto& some : {commission::BillRules(), commission::LineRules(), commission::ReductionRules(), {commission::Totals()}})
        rules.insert(rules.end(), some.begin(), some.end());
    // Shared ownership is needed, since the functions below keep the list in use after this call
    // has returned. Each call makes a new list, so two descriptions don't mix their deposits.
    const auto deposits = std::make_shared<QVariantList>();    // made since the last save, or by a line that has gone since
    // The list is emptied as it is handed over, so the next save or drop doesn't name the same
    // deposits again.
    const auto tellOfDeposits = [deposits] { commission::TellOfDepositsLeft(std::exchange(*deposits, {})); };
    // CheckLine adds a deposit when the user leaves a line, and the recheck adds those that stored
    // lines have lost. After a save, or when the bill is dropped, the list is told and cleared.
    // The module function calls CommissionReceipt again, so an opened module has a description and
    // a deposit list of its own; it does so when it is run, not while this one is built. `screens`
    // is held by reference and must outlive the entity.
    return {.name = "CommissionReceipt",
            .caption = "Commission Receipt",
            .tables = {{.name = "Commission", .extra = ReceiptColumns()},
                       {.name = "CommissionDetail",
                        .extra = {{"Name", Type::Text},
                                  {"StrPlanTermPPT", Type::Text},
                                  {"PolicyInYear", Type::Int},
                                  {"PremiumAmount", Type::Money},
                                  {"UnratedPlan", Type::Text},    // The tariff doesn't tell what this premium earns.
                                  {"IsFilled", Type::Bit}},
                        .check = [&screens, deposits](Row line) { commission::CheckLine(line, screens, *deposits); },
                        .checkRemove = commission::LeaveOut},
                       {.name = "CommissionDeduction", .extra = {{"LoanDate", Type::Date}, {"Principal", Type::Money}, {"Interest", Type::Money}}},
                       {.name = "CommissionRecovery", .extra = {{"Name", Type::Text}}}},
            .document = "COM",
            .same = {"AgencyInternalNo", "Month", "Year", "BillNo"},
            .newRow = [](Row receipt) { receipt["GrossAmount"] = Money(); },
            .check = commission::Check,
            .recheck =
                [deposits](Row receipt) {
                    commission::Recheck(receipt);
                    // This has to happen before the save, while the stored lines can still be
                    // compared with those on the screen. What it adds is told by `saved`.
                    commission::NoteDepositsLeft(receipt, *deposits);
                },
            .rules = rules,
            .remove = commission::Delete,
            .saved = [tellOfDeposits](Row) { tellOfDeposits(); },
            .dropped = tellOfDeposits,
            .pages = {{"Receipt", ReceiptFields()}, {"Reductions", ReductionFields()}, {"Bonus & Summary", SummaryFields()}, RemarkPage()},
            .list = CommissionReceiptRegister(),
            .module = [&screens](Database& db) { return std::make_unique<TDmCommissionReceipt>(db, CommissionReceipt(screens)); }};
}
