/*
 * Builds the list of premium deposits for a period, with buttons to record a returned cheque and
 * to send a message. The query first gathers the numbers of deposits dated in the period and of
 * those whose cheque came back in it, then joins policy, agency, holder and proposer to them.
 * Since union drops duplicates, a deposit both made and returned in the period is listed once. The
 * proposer is a left join, so a policy without one still appears.
 */
#include "transactions/deposits/PremiumDepositRegister.h"
#include "core/Codes.h"
#include "core/MemberAddresses.h"
#include "core/PaidPremiums.h"
#include "core/SmsRequest.h"
#include "platform/entity/Screens.h"
#include "transactions/deposits/PremiumDeposit.h"

using namespace entity;

namespace {
// Those of a month, and those whose cheque came back in it. Messages name the day on which the last premium was paid: that of the deposit, unless
// nobody entered one.
const QString deposits =
    R"(
    select coalesce(case when d.PaidWhenDue = 1 then (select max()" +
    PaymentDay("u") +
    R"() from PremiumDue u where u.PremiumDepositInternalNo = d.PremiumDepositInternalNo) end, t.Date) as Date, d.PremiumDepositInternalNo, d.PremiumDepositDetailInternalNo, m.MemberInternalNo, p.PolicyNo, t.Date as DepositDate, m.Name, r.Name as ProposerName,
        a.AgencyName, d.NoOfInstallment, d.ChequeNo, case d.ChequeNo when 1 then 'Cash' when 2 then 'Cheque' when 3 then 'Both' when 4 then 'Portal' end as Mode,
        d.BankName, d.ReceiptNo, d.BounceDate,
        d.PremiumAmount + d.AdjustmentInDeposit + d.LateFee + d.OtherAmount + coalesce(d.ServiceTax, 0) + coalesce(d.LateFeeServiceTax, 0)
            as NetAmount,
        d.PremiumAmount + d.AdjustmentInDeposit + d.LateFee + d.OtherAmount as AmountWithoutGST,
        )" +
    MobileOfMember() +
    R"( as Mobile
    from (
        select TransactionInternalNo as DepositNo from InsuranceTransaction where Date between :dtprmStartDate and :dtprmEndDate
        union select PremiumDepositInternalNo from PremiumDeposit where BounceDate between :dtprmStartDate and :dtprmEndDate) listed
    join PremiumDeposit d on d.PremiumDepositInternalNo = listed.DepositNo
    join InsuranceTransaction t on t.TransactionInternalNo = d.PremiumDepositInternalNo
    join PolicyProposal p on p.PolicyPropInternalNo = d.PolicyPropInternalNo
    join Agency a on a.AgencyInternalNo = p.AgencyInternalNo
    join Member m on m.MemberInternalNo = p.HolderInternalNo
    left join Member r on r.MemberInternalNo = p.ProposerInternalNo
    )" +
    JoinAddresses() + R"(order by t.Date, m.Name, d.PremiumDepositInternalNo)";
}

// The query gives two totals. With a premium of 1000, no adjustment, a late fee of 50, other
// charges of 10 and taxes of 45 and 9, NetAmount is 1114 and AmountWithoutGST is 1060. Empty taxes
// count as 0 there. A new charge has to be added to both sums.
List PremiumDepositRegister()
{
    // The Date column shows DepositDate, the day of the deposit itself. The query's own Date can
    // be an earlier or later day taken from the premiums paid, and is meant for messages. The
    // return button passes PremiumDepositInternalNo, the key by which ReturnCheque opens the
    // stored deposit, and not the detail number that the query also selects.
    return {.caption = "Premium Deposit Register",
            .title = "View Premium Deposit Details : Deposit during Month",
            .sql = deposits,
            .columns = {{"Policy No", "PolicyNo"},
                        {"Date", "DepositDate"},
                        {"Name", "Name"},
                        {"Proposer Name", "ProposerName"},
                        {"Agency Name", "AgencyName"},
                        {"No Of Installment", "NoOfInstallment"},
                        {"Mode", "ChequeNo", codes::depositPayments},
                        {"Net Amount", "NetAmount"},
                        {"Net Amount Without GST", "AmountWithoutGST", Hidden},
                        {"Chq Bounce Date", "BounceDate"},
                        {"Receipt No", "ReceiptNo"},
                        {"Mobile", "Mobile"}},
            .buttons = {{"Chq Return", [](Row d, Screens& screens) { ReturnCheque(screens, d.Int("PremiumDepositInternalNo")); }, "undo"},
                        SmsButton(PremiumDepositSms, "Premium Deposit SMS not defined. Please create SMS related to premium deposit")},
            .question = "Do you Really want to delete this record"};
}
