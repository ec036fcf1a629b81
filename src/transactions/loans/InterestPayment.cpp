/*
 * Describes the form and the register for payments on a policy loan: interest, late fee and
 * principal. The fields here hold little logic; the interest namespace fills the dues, keeps the
 * ticks and the instalment count in step, and proposes the amounts. Choosing the policy and date
 * loads the loan and its dues, and the count of instalments then drives interest and late fee.
 * BeginInterestPayment depends on that order when it fills in a new payment.
 */
#include "core/Codes.h"
#include "core/MemberAddresses.h"
#include "core/SmsRequest.h"
#include "ledger/Deletes.h"
#include "transactions/PolicyDocument.h"
#include "transactions/loans/InterestRules.h"
#include "transactions/loans/Loans.h"

using namespace entity;
using namespace document;

namespace {
Fields MainFields()
{
    // Only a part repayment leaves a loan that needs new instalments. Of a loan of 50000, a
    // principal of 20000 meets the condition, while 0 or the full 50000 does not.
    const If partly{interest::IsPartRepayment};
    // The choice of policies reads the deposit date, which is why that field stands before the
    // policy. The query asks only whether a loan was granted by that day, so a policy whose loan
    // is repaid is still offered, and ValidatePayment has to look at what is pending.
    const Pick withLoan = Policies("p.PolicyPropInternalNo in (select PolicyPropInternalNo from Loan join InsuranceTransaction on "
                                   "TransactionInternalNo = LoanInternalNo where Date <= :InsuranceTransaction.Date)");
    return {{"Deposit Date :", date},
            {"Policy No :", policyKey, withLoan, Link},
            {"", "",
             Fields{Holder(),
                    {"FULI : ", "FULI", ReadOnly},
                    {"Loan Pending :", "LoanPending", ReadOnly},
                    {"Installment Pending :", "InstallmentDue", ReadOnly}}},
            {"No Of Installments :", "NoOfInstallment"},
            {"Interest Amount :", "InterestAmount"},
            {"Late Fee :", "LateFee"},
            {"Principal Paid :", "Principal"},
            {"Payment Type :", "PaymentType", codes::loanPayments},
            {"Receipt No :", "ReceiptNo"},
            {"Balance Loan :", "BalanceLoanAmount", Format{"#,0"}, ReadOnly},
            {"Net Amount :", "NetAmount", ReadOnly},
            {"", ""},
            {"F U L I Date :", "FirstUnpaidLoanInstallmentDate", If{[](Row payment) { return payment.Has("Principal"); }}},
            {"New 1st Installment :", "FirstInstallment", partly},
            {"Remaining Inst. :", "RemainingInstallment", partly}};
}

// ShowLoan fills these rows, and only the tick can be changed. A tick sets NoOfInstallment, which
// in turn ticks every due up to that number: ticking the second of three gives 2 and ticks the
// first as well, and taking the second back gives 1.
Fields DueFields()
{
    return {PolicySummary(),
            {"", "LoanInterestDue", Ticks,
             Fields{{"", "Selected", Start{false}},
                    {"Due Date", "DueDate", ReadOnly},
                    {"EMI No", "InstallmentCount", ReadOnly},
                    {"Amount", "Amount", ReadOnly}}}};
}

// The query turns the stored payment codes into words, which the column then translates. A new
// code needs its own branch in that case expression, or its payments show no type.
List InterestPaymentRegister()
{
    return {.sql = R"(
                select d.InterestPaymentInternalNo, d.PolicyPropInternalNo, m.MemberInternalNo, m.Name, t.Date as DepositDate, p.PolicyNo,
                    d.NoOfInstallment, d.InterestAmount, d.Principal, d.ReceiptNo,
                    case d.PaymentType when 'B' then 'Both' when 'C' then 'Cash' when 'Q' then 'Cheque' end as PaymentType,
                    )" +
                   MobileOfMember() + R"( as Mobile
                from InterestPayment d
                join InsuranceTransaction t on t.TransactionInternalNo = d.InterestPaymentInternalNo
                join PolicyProposal p on p.PolicyPropInternalNo = d.PolicyPropInternalNo
                join Member m on m.MemberInternalNo = p.HolderInternalNo
                )" +
                   JoinAddresses() + R"(where m.Name like :sprmName order by m.Name, t.Date, d.InterestPaymentInternalNo)",
            .columns = {{"Name", "Name"},
                        {"Policy No", "PolicyNo"},
                        {"Dep.Date", "DepositDate"},
                        {"Instal.", "NoOfInstallment"},
                        {"Interest Amt", "InterestAmount"},
                        {"Principal", "Principal"},
                        {"Paymen Type", "PaymentType", Translated},
                        {"Receipt No", "ReceiptNo"}},
            .buttons = {SmsButton(LoanDepositSms, "Loan Interest Deposit SMS not defined. Please create SMS related to Loan Interest deposit")}};
}
}

// FULI, InstallmentDue and LoanAmount are more than display. Recheck compares them with the loan
// as it stands by then to notice a change by another user, so they must keep what ShowLoan put
// there. LoanPending is the same amount as text, which lets it stay empty while policy or date is
// missing.
Entity InterestPayment()
{
    return {.name = "InterestPayment",
            .caption = "Policy Loan Deposit",
            .tables = {{.name = "InterestPayment",
                        .extra = WithPolicySummary({{"FULI", Type::Date},
                                                    {"InstallmentDue", Type::Int},
                                                    {"LoanAmount", Type::Money},
                                                    {"LoanPending", Type::Text},
                                                    {"BalanceLoanAmount", Type::Money},
                                                    {"NetAmount", Type::Money}})}},
            .document = "PLD",
            .same = {policyKey, date},
            .newRow = [](Row payment) { payment["InterestPaymentDetailInternalNo"] = Db().GetNextId("InterestPayment"); },
            .check = interest::ValidatePayment,
            .recheck = interest::Recheck,
            .rules = interest::Rules(),
            .remove = ledger::spdInterestPayment,
            .pages = {{"Main", MainFields()}, {"Dues", DueFields()}, RemarkPage()},
            .list = InterestPaymentRegister()};
}

// The policy must be set first, because that wakes the rules that load the dues, and for a new
// payment they also reset the count to 0.
void BeginInterestPayment(EntityModule& module, int policyPropInternalNo)
{
    module.Set().Current()[policyKey] = policyPropInternalNo;
    // Proposes to pay every due on offer. With two pending and one payable ahead, the count
    // becomes 3, which TickDues accepts as it allows one more than is pending. A stored payment
    // keeps its own count, since its list can also hold dues that it does not pay.
    if (module.IsNew()) module.Set().Current()["NoOfInstallment"] = module.Set("LoanInterestDue").Count();
    module.beginAt = "NoOfInstallment";
}

// The lambda refers to this function's own parameter, so it relies on Edit calling it before
// returning.
void DepositLoanInterest(Screens& screens, int policyPropInternalNo)
{
    screens.Edit("InterestPayment", {}, {}, [&](EntityModule& module) { BeginInterestPayment(module, policyPropInternalNo); });
}
