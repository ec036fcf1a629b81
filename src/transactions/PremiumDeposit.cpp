/*
 * Defines the entry of premium deposits and top-ups: its fields, the rules that work out figures
 * while the user types, and the checks before saving. The rules work together through the row.
 * FollowType clears the amounts of the other type, FollowPolicy proposes the instalments and
 * prices them, Describe fills the read-only summary, and AddUp forms the net amount from the
 * results. DueCount keeps the last proposal, by which a later change of date can tell whether the
 * user has typed a count of his own. ChequeReturn reuses the whole entity and puts the day of the
 * return in front.
 */
#include "transactions/PremiumDeposit.h"
#include "clients/TdmPolicy.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "ledger/Deletes.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "transactions/PremiumDepositRegister.h"

namespace {
const QString depositDate = "InsuranceTransaction.Date";

QDate PaidOn(Row d) { return d.In("InsuranceTransaction").Date("Date"); }
bool IsTopUp(Row d) { return d.Text("DepositType") == "T"; }
// What a stored deposit pays is still to be paid while it is changed.
TdmPolicy PolicyOf(Row d) { return TdmPolicy(d.Int("PolicyPropInternalNo"), d.IsNew() ? 0 : d.Int("PremiumDepositInternalNo")); }

// Looks for a deposit of this policy on this very day, whatever its type, because policy and date
// together identify a deposit.
bool IsStored(Row d)
{
    return Db().Int("select count(*) from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
                    "where PolicyPropInternalNo = :policy and Date = :date",
                    {{"policy", d.Value("PolicyPropInternalNo")}, {"date", PaidOn(d)}}) > 0;
}

bool IsPayable(Row d)
{
    // Stored deposits pass whatever the status, so that they can still be corrected, and so does a
    // row without a policy, about which nothing can be said yet.
    return !d.IsNew() || !d.Has("PolicyPropInternalNo") || QString("IERL").contains(TdmPolicy(d.Int("PolicyPropInternalNo")).GetCurrentStatus());
}

// A stored deposit of the same day opens in place of a new one; else there must be something to pay.
void CheckDate(Row d)
{
    // The rule also wakes when a policy is chosen, but refuses only on a change of date; the
    // policy field itself merely tells the user.
    if (!d.Woke(depositDate)) return;
    Refuse(PaidOn(d) > Today(), "Please enter a date which is less than or equal to current date", depositDate);
    Refuse(!IsPayable(d) && !IsStored(d), "No payment pending", depositDate);
}

// Limits paying ahead where the plan does not allow advances. A count that is already due passes.
// Otherwise the last instalment counted may fall due at most two months after the payment: paid on
// 10 March with 2 due, a third is accepted if it is due by 10 May.
void CheckAdvance(const TdmPolicy& policy, int count, QDate paidOn)
{
    if (!policy.plan || policy.plan->traits.advance || policy.GetDueInstalmentCount(paidOn) >= count) return;
    Refuse(policy.GetLastDueDate(count) > DateAddMonths(2, paidOn), "This Plan does not allow payment of advance Isntallment", "NoOfInstallment");
}

// The premiums due until the day of the deposit are proposed; what they cost follows from their number and that day.
void FollowPolicy(Row d)
{
    if (!d.Has("PolicyPropInternalNo")) return;
    const bool isChosen = d.Woke("PolicyPropInternalNo"), isMoved = d.Woke(depositDate), isCounted = d.Woke("NoOfInstallment");
    const TdmPolicy policy = PolicyOf(d);
    const QDate paidOn = PaidOn(d);
    // The old proposal must be read before the next line overwrites it, since the test for a typed
    // count compares with it.
    const int due = policy.GetDueInstalmentCount(paidOn), proposed = d.Int("DueCount");
    d["DueCount"] = due;
    // A top-up has no instalments to price, but its DueCount has been brought up to date by now.
    if (IsTopUp(d) || !(isChosen || isMoved || isCounted || d.Woke("DepositType"))) return;
    // A moved date changes the count only if it is still the proposed one. With 3 proposed and 4
    // due on the new day, 3 becomes 4, while a typed 2 stays 2.
    if (isChosen || d.Woke("DepositType") || (isMoved && d.Int("NoOfInstallment") == proposed)) d["NoOfInstallment"] = due;
    const int count = d.Int("NoOfInstallment");
    if (isCounted) CheckAdvance(policy, count, paidOn);
    // The late fee and the taxes can be typed over, but a later change of policy, date, count or
    // type replaces them with the worked-out price.
    const plans::Arrears price = policy.GetPrice(count, paidOn);
    d["PremiumAmount"] = price.Premiums;
    d["LateFee"] = price.LateFee;
    d["ServiceTax"] = price.ServiceTax;
    d["LateFeeServiceTax"] = price.LateFeeServiceTax;
}

// Clears what belongs to the type just left. After a change back to premiums FollowPolicy wakes on
// the type as well and proposes the count again, so nothing need be remembered here.
void FollowType(Row d)
{
    if (!d.Woke("DepositType")) return;
    if (!IsTopUp(d)) {
        d["OtherAmount"] = Money();
        return;
    }
    d["NoOfInstallment"] = 0;
    for (const char* amount : {"PremiumAmount", "LateFee", "ServiceTax", "LateFeeServiceTax"}) d[amount] = Money();
}

// Holds all top-ups of a policy together under the limit that its plan gives for the day of the
// deposit.
void CheckTopUp(Row d)
{
    const Money amount = d.Amount("OtherAmount");
    if (!d.Woke("OtherAmount") || !IsTopUp(d) || amount <= 0) return;
    const TdmPolicy policy = PolicyOf(d);
    // The deposit being changed is left out of the sum, or its old amount would count beside the
    // new one.
    const Money before = Db().Amount("select sum(OtherAmount) from PremiumDeposit where PolicyPropInternalNo = :policy and DepositType = 'T' "
                                     "and PremiumDepositInternalNo <> :deposit",
                                     {{"policy", policy.PolicyPropInternalNo}, {"deposit", d.Value("PremiumDepositInternalNo")}});
    plans::BenefitArgs args{policy};
    args.AsOnDate = PaidOn(d);
    // The earlier top-ups go in as one sum dated on the deposit's day, not each on its own day.
    args.TopUps = {{args.AsOnDate, before}};
    // Without a plan the limit is 0, so every top-up that gets this far is refused.
    const Money most = policy.plan ? policy.plan->GetFundValueAdjustment(args) : Money();
    const auto text = [](Money m) { return FormatAmount("0.00", m); };
    // With a limit of 50,000 and 30,000 entered before, 25,000 more makes 55,000 and is refused;
    // the message offers 20,000.
    Refuse(most < amount + before,
           "Maximum topup allowed on this policy is " + text(most) + " You have alread  entered Topup " + text(before) +
               ". So Maximum Topup allowed now is " + text(most - before),
           "OtherAmount");
}

void AddUp(Row d)
{
    Money net;
    // AdjustmentInDeposit has no field on the form but still counts in the net amount.
    for (const char* amount : {"PremiumAmount", "AdjustmentInDeposit", "LateFee", "OtherAmount", "ServiceTax", "LateFeeServiceTax"})
        net += d.Amount(amount);
    d["NetAmount"] = net;
}

// What the user wants to know of the policy before he takes money for it.
void Describe(Row d)
{
    const TdmPolicy policy = PolicyOf(d);
    const bool known = policy.PolicyPropInternalNo;
    const int due = known ? policy.GetDueInstalmentCount(PaidOn(d)) : 0;
    // These go by the instalments due on the deposit's day, not by the number entered, and leave
    // out the taxes. With 3 due at 1,000 and a late fee of 45, NetPayable is 3,045.
    const Money fee = policy.GetPrice(due, PaidOn(d)).LateFee, premium = policy.Premium * due;
    const auto show = [&](const char* column, const QVariant& value) { d[column] = known ? value : QVariant(); };
    show("HolderInternalNo", policy.HolderInternalNo);
    show("PlanNo", plans::PlanRow(policy.PlanInternalNo).PlanNo);
    show("Term", policy.Term);
    show("PremiumPayiTerm", policy.PremiumPayingTerm);
    show("Mode", GetModeName(policy.Mode, policy.ECS));
    show("SumAssured", FormatAmount("#,0", policy.SumAssured));
    show("Premium", FormatAmount({}, policy.Premium));
    show("FUP", policy.FUP);
    show("Status", known ? GetPolicyStatusText(policy.GetCurrentStatus()) : QString());
    show("PayableCount", due);
    show("PayableFee", FormatAmount({}, fee));
    show("PayablePremium", FormatAmount({}, premium));
    show("NetPayable", QVariant::fromValue(premium + fee));
    // Set directly and not through show, so an unknown policy gives a plain false, on which the
    // fields for unit-linked plans depend.
    d["IsUnitLinked"] = policy.plan && policy.plan->traits.unitLinked;
}

void CheckDeposit(Row d)
{
    Refuse(d.Int("NoOfInstallment") <= 0 && !IsTopUp(d), "Please enter the No of installments", "NoOfInstallment");
    // A cheque may come back on the day of the deposit itself, but not before.
    Refuse(d.Has("BounceDate") && PaidOn(d) > d.Date("BounceDate"), "BounceDate must be >= Deposit Date", "BounceDate");
    const TdmPolicy policy = PolicyOf(d);
    // Only a new deposit that pays more than is due by today leads to the question; a top-up, with
    // 0 instalments, does not.
    if (!d.IsNew() || policy.GetDueInstalmentCount(Today()) >= d.Int("NoOfInstallment")) return;
    // A premium that is only partly covered still counts as open: 1,000 with 400 adjusted is
    // found, 1,000 with 1,000 is not.
    const QDate next = Db().Date("select min(DueDate) from PremiumDue where PolicyPropInternalNo = :policy and DueDate > :date "
                                 "and PremiumAmount > AdjustAmount",
                                 {{"policy", policy.PolicyPropInternalNo}, {"date", PaidOn(d)}});
    // A no throws Abort, which gives up the save.
    if (!ask->Yes("Deposits are being made for future due date(s)  starting from " + FormatDate(next) + ". Continue?")) throw Abort{};
}

Fields Payment()
{
    // The first condition ties fields to premium deposits, the second to unit-linked plans, so
    // only those offer the choice of a top-up.
    const If premium{[](Row d) { return !IsTopUp(d); }}, linked{[](Row d) { return d.Bit("IsUnitLinked"); }};
    return {
        {"Policy No. :", "PolicyPropInternalNo",
         Pick{"Policy", "",
              "select PolicyPropInternalNo, PolicyNo, Name from PolicyProposal join Member on MemberInternalNo = HolderInternalNo order by PolicyNo"},
         Then{[](Row d, Screens&) {
             if (!IsPayable(d)) ask->Say("No payment pending");
         }}},
        {"Deposit Date :", depositDate},
        {"No of Installments :", "NoOfInstallment", premium},
        {"Premium Amount :", "PremiumAmount", ReadOnly, premium},
        {"Late Fee :", "LateFee", premium},
        {"G.S.T (Premium) :", "ServiceTax"},
        {"G.S.T (Late Fee) :", "LateFeeServiceTax"},
        {"Others : ", "OtherAmount"},
        {"Mode of Payment :", "ChequeNo", codes::depositPayments},
        {"Receipt No. :", "ReceiptNo"},
        {"Type :", "DepositType", Codes{{"Premium Deposit", "P"}, {"Topup", "T"}}, linked},
        {"Units Purchased :", "Unit", Format{"#,0.0000"}, linked},
        {"", ""},
        {"Net Amount. :", "NetAmount", ReadOnly}};
}

// Each column here must be among the figures that PremiumDeposit declares, and Describe fills
// them.
Fields Summary()
{
    return {{"", "",
             Fields{{"Holder :", "HolderInternalNo", Pick{"Member"}, ReadOnly, Link},
                    {"Plan :", "PlanNo", ReadOnly},
                    {"Term :", "Term", ReadOnly},
                    {"PPT :", "PremiumPayiTerm", ReadOnly},
                    {"Mode :", "Mode", ReadOnly},
                    {"S.A.:", "SumAssured", ReadOnly},
                    {"Premium :", "Premium", ReadOnly},
                    {"F U P :", "FUP", ReadOnly},
                    {"Status :", "Status", ReadOnly},
                    {"No of Premiums :", "PayableCount", ReadOnly},
                    {"Total Premium :", "PayablePremium", ReadOnly},
                    {"Late Fee :", "PayableFee", ReadOnly},
                    {"Net Payable :", "NetPayable", ReadOnly}}}};
}
}

Entity PremiumDeposit()
{
    Fields fields = Payment();
    const Fields summary = Summary();
    fields.insert(fields.end(), summary.begin(), summary.end());
    return {.name = "PremiumDeposit",
            .caption = "Premium Deposit",
            .tables = {{.name = "PremiumDeposit",
                        .figures = {{"NetAmount", Type::Money},
                                    {"DueCount", Type::Int},
                                    {"HolderInternalNo", Type::Int},
                                    {"PlanNo", Type::Text},
                                    {"Term", Type::Int},
                                    {"PremiumPayiTerm", Type::Int},
                                    {"Mode", Type::Text},
                                    {"SumAssured", Type::Text},
                                    {"Premium", Type::Text},
                                    {"FUP", Type::Date},
                                    {"Status", Type::Text},
                                    {"PayableCount", Type::Int},
                                    {"PayablePremium", Type::Text},
                                    {"PayableFee", Type::Text},
                                    {"NetPayable", Type::Money},
                                    {"IsUnitLinked", Type::Bit}}}},
            .document = "PDP",
            .same = {"PolicyPropInternalNo", depositDate},
            .check = CheckDeposit,
            .rules = {{{"PolicyPropInternalNo", depositDate}, CheckDate},
                      {{"DepositType"}, FollowType},
                      {{"PolicyPropInternalNo", depositDate, "NoOfInstallment", "DepositType"}, FollowPolicy},
                      {{"OtherAmount", "DepositType"}, CheckTopUp},
                      {{"PolicyPropInternalNo", depositDate}, Describe},
                      {{"PremiumDeposit"}, AddUp}},
            .remove = ledger::spdpremiumdeposit,
            .saved =
                [](Row d) {
                    // Read after the save, so the deposit just entered is already taken into
                    // account; when nothing is left unpaid, no message appears.
                    const QDate next = GetFirstUnpaidDueDate(d.Int("PolicyPropInternalNo"));
                    if (next.isValid()) ask->Say("Next FUP : " + FormatDate(next));
                },
            .pages = {{"Main", fields}, {"Remark", {{"Remark :", "InsuranceTransaction.Remark", Memo}}}},
            .list = PremiumDepositRegister()};
}

Entity ChequeReturn()
{
    Entity entity = PremiumDeposit();
    entity.name = "ChequeReturn";
    // Relies on the main page being the first one. Table, rules and checks stay those of the
    // deposit, so the return day is kept in the deposit's own record.
    entity.pages[0].fields.insert(entity.pages[0].fields.begin(), {{"Chq Return Date :", "BounceDate"}, {"", ""}});
    return entity;
}

void BeginDeposit(EntityModule& deposit, int policyPropInternalNo)
{
    // The policy is set on the current row as if chosen there, so entry can go on at the number of
    // instalments.
    deposit.Set().Current()["PolicyPropInternalNo"] = policyPropInternalNo;
    deposit.beginAt = "NoOfInstallment";
}
