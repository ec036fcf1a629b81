/*
 * Describes the form and the register for loans that an agency has taken. While the user types,
 * CheckTyped judges the field just changed and CalcBalance works out what is repaid and what is
 * left. Check then goes over the whole record, using the same small checks, so both stages apply
 * the same limits. The register calculates its balance in SQL, apart from the form.
 */
#include "clients/policies/PolicyParties.h"
#include "ledger/Deletes.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"
#include "transactions/loans/Loans.h"

using namespace entity;

namespace {
// The kind of loan sets the limit, and a limit of 0 means there is none. With a maximum of 12, 12
// instalments pass and 13 are refused.
void CheckInstallments(Row advance)
{
    const int most = Db().Int("select Installment from Advance where AdvanceInternalNo = :kind", {{"kind", advance.Int("AdvanceInternalNo")}});
    Refuse(most && advance.Int("NoOfInstallment") > most, "Maximum no of installments is " + QString::number(most), "NoOfInstallment");
}

// Equal numbers pass, since 10 of 10 paid is a loan fully repaid.
void CheckPaid(Row advance)
{
    Refuse(advance.Int("InstallmentPaid") > advance.Int("NoOfInstallment"),
           "No of  installments paid can't be greater than " + QString::number(advance.Int("NoOfInstallment")), "InstallmentPaid");
}

void CheckInterest(Row advance) { Refuse(advance.Amount("Interest") <= 0, "Interest should be greater than 0", "Interest"); }

// Judges only the field that woke the rule, so typing the number of instalments is not refused
// because the interest is still 0. It also means that lowering the instalments from 12 to 6 with 8
// already paid passes here, and is refused by Check.
void CheckTyped(Row advance)
{
    if (advance.Woke("NoOfInstallment")) CheckInstallments(advance);
    if (advance.Woke("InstallmentPaid")) CheckPaid(advance);
    if (advance.Woke("Interest")) CheckInterest(advance);
}

// The balance falls by whole instalments, not by their principal alone. For a loan of 12000 with
// instalments of 1100, of which 1000 is principal, 3 paid leave a balance of 8700 and a principal
// paid of 3000. The register's query repeats the balance formula and must change with it.
void CalcBalance(Row advance)
{
    const int paid = advance.Int("InstallmentPaid");
    advance["BalanceAmount"] = advance.Amount("AdvanceAmount") - advance.Amount("InstallmentAmount") * paid;
    advance["PrincipalPaid"] = advance.Amount("PrincipalInInstallment") * paid;
}

// Repeats the checks made while typing, because a value can become wrong through a change in
// another field, such as another loan type with a lower maximum.
void Check(Row advance)
{
    advance.In().CheckValues(advance);
    const QDate day = document::DateOf(advance);
    Refuse(!day.isValid(), "Date must have a value", document::date);
    Refuse(advance.Int("NoOfInstallment") <= 0, "No of Installment should be greater than zero", "NoOfInstallment");
    // Together with CheckPaid this keeps InstallmentPaid between 0 and NoOfInstallment.
    document::RefuseNegative(advance, {"AdvanceAmount", "InstallmentAmount", "PrincipalInInstallment", "InstallmentPaid"});
    CheckInstallments(advance);
    CheckInterest(advance);
    CheckPaid(advance);
    // The question comes after the refusals, so it is put only for a record that is otherwise in
    // order. A stored loan with a future date can be saved again without it, as long as the date
    // stays.
    if (day > Today() && IsDateChanged(advance)) AskOfDayAhead(day);
}

// The name filter is matched with like against the agency's name. The amount paid is the
// instalment times the number paid, so 3 of 1100 show as 3300.
List AgencyLoanRegister()
{
    return {.caption = "Agency Loan Register",
            .title = "Agency Name",
            .all = "Agencies",
            .sql = R"(
                select v.*, t.Date, a.AgencyName, k.Name, v.InstallmentAmount * v.InstallmentPaid as AmountPaid,
                    v.AdvanceAmount - v.InstallmentAmount * v.InstallmentPaid as BalanceAmount
                from AgencyAdvance v
                join InsuranceTransaction t on t.TransactionInternalNo = v.AgencyAdvanceInternalNo
                join Agency a on a.AgencyInternalNo = v.AgencyInternalNo
                join Advance k on k.AdvanceInternalNo = v.AdvanceInternalNo
                where a.AgencyName like :sprmName order by t.Date, v.AgencyAdvanceInternalNo)",
            .columns = {{"Agency Name", "AgencyName"},
                        {"Loan Type", "Name", Translated},
                        {"Date", "Date"},
                        {"Advance Amt", "AdvanceAmount"},
                        {"Amount Paid", "AmountPaid"},
                        {"Balance Amt", "BalanceAmount"},
                        {"Interest Rate", "Interest"},
                        {"Installment|No", "NoOfInstallment"},
                        {"Installment|Paid", "InstallmentPaid"},
                        {"Installment|Amount", "InstallmentAmount"},
                        {"Installment|Principal", "PrincipalInInstallment"}}};
}
}

// BalanceAmount and PrincipalPaid are extra columns that CalcBalance fills. InstallmentPaid wakes
// both rules, as it has a limit and also changes the balance, while NoOfInstallment is only
// checked because no balance depends on it. The same agency, loan type and date mark a loan as the
// same one.
Entity AgencyLoan()
{
    return {.name = "AgencyLoan",
            .caption = "Agency Loan",
            .tables = {{.name = "AgencyAdvance", .extra = {{"BalanceAmount", Type::Money}, {"PrincipalPaid", Type::Money}}}},
            .document = "AGL",
            .same = {"AgencyInternalNo", "AdvanceInternalNo", document::date},
            .check = Check,
            .recheck = [](Row advance) { RefuseChangedMeanwhile(advance); },
            .rules = {{{"NoOfInstallment", "InstallmentPaid", "Interest"}, CheckTyped},
                      {{"AdvanceAmount", "InstallmentAmount", "PrincipalInInstallment", "InstallmentPaid"}, CalcBalance}},
            .remove = ledger::spdAgencyLoan,
            .pages = {{"Main",
                       {{"Agency :", "AgencyInternalNo", Pick{"Agency"}, Link},
                        {"Loan Type :", "AdvanceInternalNo", Translated,
                         Pick{"Advance", "", "select AdvanceInternalNo, Name from Advance order by Name"}},
                        {"Date :", document::date},
                        {"Amount :", "AdvanceAmount"},
                        {"No Of Installments:", "NoOfInstallment"},
                        {"Interest Rate :", "Interest"},
                        {"Installment :", "InstallmentAmount"},
                        {"Principal In Installment :", "PrincipalInInstallment"},
                        {"No of Installments Paid :", "InstallmentPaid"},
                        {"", "", Fields{{"Principal Paid :", "PrincipalPaid", ReadOnly}, {"Balance Amount :", "BalanceAmount", ReadOnly}}},
                        {"Remark :", "InsuranceTransaction.Remark", Memo}}}},
            .list = AgencyLoanRegister()};
}
