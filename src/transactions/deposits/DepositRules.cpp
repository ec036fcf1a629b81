#include "transactions/deposits/DepositRules.h"
#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"

using namespace entity;
using namespace document;

namespace deposit {
namespace {
// What a stored deposit pays is still to be paid while it is changed.
TdmPolicy PolicyBefore(Row d) { return TdmPolicy(d.Int(policyKey), d.IsNew() ? 0 : d.Int("PremiumDepositInternalNo")); }

// The premiums changed between the two, and each deposit pays those of its time.
bool IsConversionBetween(Row d, Row stored)
{
    const int own = d.IsNew() ? INT_MAX : d.Int("PremiumDepositInternalNo"), other = stored.Int("PremiumDepositInternalNo");
    return Db().Int("select count(*) from Conversion where PolicyPropInternalNo = :policy and (Mode <> '' or Premium <> 0) "
                    "and ConversionInternalNo between :first and :last",
                    {{"policy", stored.Value(policyKey)}, {"first", std::min(own, other)}, {"last", std::max(own, other)}}) > 0;
}

bool IsPayable(Row d) { return !d.Has(policyKey) || TakesPremiums(TdmPolicy(d.Int(policyKey))); }

void RefuseFuture(QDate day, const QString& field)
{
    Refuse(day > Today(), "Please enter a date which is less than or equal to current date", field);
}

void CheckDates(Row d)
{
    if (d.Woke("BounceDate")) RefuseFuture(d.Date("BounceDate"), "BounceDate");
    if (!d.Woke(date)) return;
    Refuse(!DateOf(d).isValid(), "Deposit Date must have a value", date);
    RefuseFuture(DateOf(d), date);
    Refuse(d.IsNew() && !IsTopUp(d) && !IsPayable(d), "No payment pending", date);
}

// No policy has more instalments than there are months in a hundred years.
void CheckCount(Row d)
{
    const int count = d.Int("NoOfInstallment");
    Refuse(d.Woke("NoOfInstallment") && (count > 1200 || count < -1200), d.In().captionOf("NoOfInstallment") + " is out of range", "NoOfInstallment");
}

// All that the price of the next premiums rests on, as one text that can be compared.
QString Standing(const TdmPolicy& policy)
{
    QStringList parts{policy.FUP.toString(Qt::ISODate), policy.Mode, policy.Premium.ToText()};
    for (const plans::Flow& due : policy.Dues) parts << due.Date.toString(Qt::ISODate) << due.Amount.ToText();
    return parts.join(' ');
}

// What the user wants to know of the policy before he takes money for it.
void Describe(Row d)
{
    const TdmPolicy policy(d.Int(policyKey));
    const bool known = policy.PolicyPropInternalNo;
    const int due = known ? policy.GetOwedInstalmentCount(DateOf(d)) : 0;
    const plans::Arrears owed = policy.GetPrice(due, DateOf(d));
    const auto show = [&](const char* column, const QVariant& value) { d[column] = known ? value : QVariant(); };
    ShowPolicy(d, policy, DateOf(d));
    show("PayableCount", due);
    show("PayableFee", FormatAmount({}, owed.LateFee));
    show("PayablePremium", FormatAmount({}, owed.Premiums));
    show("NetPayable", FormatAmount({}, owed.Premiums + owed.LateFee));
    d["IsUnitLinked"] = policy.plan && policy.plan->traits.unitLinked;
}

// Who enters the day of payment knows it.
void FollowDate(Row d)
{
    if (d.Woke(date) && d.Bit("PaidWhenDue")) d["PaidWhenDue"] = false;
}

// Top-ups and units are for unit-linked plans; a top-up pays no premium.
void FollowType(Row d)
{
    if (d.Woke(policyKey) && !d.Bit("IsUnitLinked")) {
        d["DepositType"] = "P";
        d["Unit"] = Money();
    }
    if (!d.Woke("DepositType")) return;
    if (!IsTopUp(d)) {
        d["OtherAmount"] = Money();
        return;
    }
    d["NoOfInstallment"] = 0;
    for (const char* amount : {"PremiumAmount", "LateFee", "ServiceTax", "LateFeeServiceTax"}) d[amount] = Money();
}

// A top-up is stored among the other amounts, but has a box of its own: typed by mistake, it must not become a charge on premiums.
void FollowTopUp(Row d)
{
    if (d.Woke("TopUp"))
        d["OtherAmount"] = d.Amount("TopUp");
    else
        d["TopUp"] = IsTopUp(d) ? d.Value("OtherAmount") : QVariant();
}

// Where a receipt of a later day was entered first, that has taken the premiums which this one has paid. An older receipt may be of a premium
// that was paid before the policy was entered here.
void CheckAdvance(Row d, const TdmPolicy& policy, int count, QDate paidOn)
{
    const int paid = std::min(count, int(policy.Dues.size()));
    const QDate latest = paidOn.addMonths(2);
    if (!policy.plan || policy.plan->traits.advance || paid <= policy.CountUpTo(latest)) return;
    const QDate first =
        Db().Date("select min(DueDate) from PremiumDue where PolicyPropInternalNo = :policy", {{"policy", policy.PolicyPropInternalNo}});
    Refuse(
        first > latest && paidOn < Today(),
        "This Plan does not allow payment of advance Isntallment. The premiums before " + FormatDate(first) +
            " count as paid. To enter their receipts, please put the F. U. P. of the policy back to the first of them, before any deposit is entered",
        "NoOfInstallment");
    const QDate later = Db().Date(
        "select min(Date) from PremiumDeposit join InsuranceTransaction on TransactionInternalNo = PremiumDepositInternalNo "
        "where PolicyPropInternalNo = :policy and DepositType = 'P' and BounceDate is null and Date > :day and PremiumDepositInternalNo < :own",
        {{"policy", policy.PolicyPropInternalNo}, {"day", paidOn}, {"own", d.Value("PremiumDepositInternalNo")}});
    Refuse(later.isValid(),
           "The Premium Deposit of " + FormatDate(later) +
               " was entered first and has paid this premium. Please delete it, and enter both in the order of their dates",
           "NoOfInstallment");
    Refuse(true, "This Plan does not allow payment of advance Isntallment", "NoOfInstallment");
}

// The premiums due until the day of the deposit are proposed; what they cost follows from their number and that day. A stored deposit has paid as
// many as its receipt says, whatever its date.
void FollowPolicy(Row d)
{
    const bool isChosen = d.Woke(policyKey) || d.Woke("DepositType"), isMoved = d.Woke(date) && d.IsNew(), isCounted = d.Woke("NoOfInstallment");
    const bool isAnew = isChosen || isMoved || isCounted;
    if (!d.Has(policyKey) || IsTopUp(d) || (d.IsNew() && !isAnew)) return;
    const TdmPolicy policy = PolicyBefore(d);
    const QDate paidOn = DateOf(d);
    if (isAnew) {
        const int due = policy.GetOwedInstalmentCount(paidOn);
        if (isChosen || (isMoved && d.Int("NoOfInstallment") == d.Int("ProposedCount"))) d["NoOfInstallment"] = due;
        d["ProposedCount"] = due;
        d["PricedOn"] = Standing(policy);
    }
    const int count = d.Int("NoOfInstallment");
    if (isCounted) CheckAdvance(d, policy, count, paidOn);
    const plans::Arrears price = policy.GetPrice(count, paidOn);
    const bool isInTime = d.Bit("PaidWhenDue");
    const auto propose = [&](const char* column, Money amount) { Propose(d, column, QVariant::fromValue(amount), isAnew); };
    propose("PremiumAmount", price.Premiums);
    propose("LateFee", isInTime ? Money() : price.LateFee);
    propose("ServiceTax", price.ServiceTax);
    propose("LateFeeServiceTax", isInTime ? Money() : price.LateFeeServiceTax);
}

void CheckTopUp(Row d)
{
    const Money amount = d.Amount("OtherAmount");
    if (!IsTopUp(d) || amount <= 0) return;
    const TdmPolicy policy(d.Int(policyKey));
    const Money before = Db().Amount("select sum(OtherAmount) from PremiumDeposit where PolicyPropInternalNo = :policy and DepositType = 'T' "
                                     "and BounceDate is null and PremiumDepositInternalNo <> :deposit",
                                     {{"policy", policy.PolicyPropInternalNo}, {"deposit", d.Value("PremiumDepositInternalNo")}});
    plans::BenefitArgs args{policy};
    args.AsOnDate = DateOf(d);
    args.TopUps = {{args.AsOnDate, before}};
    const Money most = policy.plan && args.AsOnDate < policy.GetMaturityDate() ? policy.plan->GetMaxTopUps(args) : Money();
    const auto text = [](Money m) { return FormatAmount("0.00", m); };
    Refuse(most < amount + before,
           "Maximum topup allowed on this policy is " + text(most) + " You have alread  entered Topup " + text(before) +
               ". So Maximum Topup allowed now is " + text(most - before),
           "TopUp");
}

void FindNetAmount(Row d)
{
    d["NetAmount"] = AddUp(d, {"PremiumAmount", "AdjustmentInDeposit", "LateFee", "OtherAmount", "ServiceTax", "LateFeeServiceTax"});
}

// More than are left would pay others as soon as an earlier deposit goes.
void CheckLeft(Row d, int left)
{
    Refuse(left && d.Int("NoOfInstallment") > left, "Maximum Installment pending is " + QString::number(left), "NoOfInstallment");
}

// No dialog shows whose premiums they are while those of many policies are recorded as paid.
void AskOfFutureDues(Row d)
{
    const TdmPolicy policy(d.Int(policyKey));
    if (policy.CountUpTo(Today()) >= d.Int("NoOfInstallment")) return;
    const QDate next = Db().Date("select min(DueDate) from PremiumDue where PolicyPropInternalNo = :policy and DueDate > :date "
                                 "and PremiumAmount > AdjustAmount",
                                 {{"policy", d.Value(policyKey)}, {"date", DateOf(d)}});
    const QString whose = d.Bit("PaidWhenDue") ? "Policy No " + policy.PolicyNo + " : " : QString();
    if (next.isValid() && !ask->Yes(whose + "Deposits are being made for future due date(s)  starting from " + FormatDate(next) + ". Continue?"))
        throw NotAhead{};
}
}

bool IsTopUp(Row d) { return d.Text("DepositType") == "T"; }

bool IsAnotherPayment(Row d, Row stored)
{
    const bool isDayKnown = !stored.Bit("PaidWhenDue") && (!d.Bit("PaidWhenDue") || d.Woke(date));
    const QString receipt = d.IsNew() ? QString() : d.Text("ReceiptNo"), other = stored.Text("ReceiptNo");
    return !isDayKnown || (!receipt.isEmpty() && !other.isEmpty() && receipt != other) || IsConversionBetween(d, stored);
}

bool TakesPremiums(const TdmPolicy& policy) { return QStringList{"I", "E", "R", "L"}.contains(policy.GetCurrentStatus()); }

void WarnOfPolicy(Row d)
{
    if (!d.Has(policyKey) || !(d.IsNew() || d.Changed(policyKey))) return;
    const TdmPolicy policy(d.Int(policyKey));
    if (!TakesPremiums(policy))
        ask->Say("No payment pending");
    else if (!policy.plan)
        ask->Say("Please select plan no", Ask::Warning);
}

std::vector<Rule> Rules()
{
    return {{{"BounceDate", date}, CheckDates},
            {{"NoOfInstallment"}, CheckCount},
            {{policyKey, date}, FollowDate},
            {{policyKey, date, "NoOfInstallment"}, Describe},
            {{policyKey, "DepositType"}, FollowType},
            {{"DepositType", "OtherAmount", "TopUp"}, FollowTopUp},
            {{policyKey, date, "NoOfInstallment", "DepositType"}, FollowPolicy},
            {{policyKey, "OtherAmount", "DepositType"},
             [](Row d) { d.Woke("OtherAmount") || d.Woke("DepositType") || d.Woke(policyKey) ? CheckTopUp(d) : void(); }},
            {{"PremiumDeposit"}, FindNetAmount}};
}

void Check(Row d)
{
    RequirePolicy(d);
    RefuseBeforePolicy(d, policyKey, monthsPaidAhead);
    Refuse(d.Bit("IsReturned") && !d.Has("BounceDate") && d.Before("BounceDate").isNull(), d.In().captionOf("BounceDate") + " must have a value",
           "BounceDate");
    Refuse(d.Has("BounceDate") && DateOf(d) > d.Date("BounceDate"), "BounceDate must be >= Deposit Date", "BounceDate");
    Refuse(!IsTopUp(d) && d.Int("NoOfInstallment") <= 0, "Please enter the No of installments", "NoOfInstallment");
    RefuseNegative(d, {"Unit", "LateFee", "ServiceTax", "LateFeeServiceTax", "OtherAmount"});
    if (d.IsNew()) Recheck(d);    // Else all that follows would be about premiums that another desk has left to pay.
    // The day may have been typed after the number, or put back since.
    const bool isEarlier = d.IsNew() || DateOf(d) < d.In("InsuranceTransaction").Before("Date").toDate();
    if (isEarlier && !IsTopUp(d)) CheckAdvance(d, PolicyBefore(d), d.Int("NoOfInstallment"), DateOf(d));
    if (!IsTopUp(d) && (d.Changed("NoOfInstallment") || d.Changed(policyKey))) CheckLeft(d, int(PolicyBefore(d).Dues.size()));
    const bool isGoodAfterAll = !d.IsNew() && !IsTopUp(d) && d.Changed("BounceDate") && !d.Has("BounceDate");
    Refuse(isGoodAfterAll && TdmPolicy(d.Int(policyKey)).Dues.empty(), "No payment pending", "BounceDate");    // It was paid anew.
    if (d.IsNew()) AskOfFutureDues(d);
}

void Recheck(Row d)
{
    RefuseChangedMeanwhile(d);
    RefuseOutdated(!IsTopUp(d) && d.Has("PricedOn") && Standing(PolicyBefore(d)) != d.Text("PricedOn"),
                   "Another user has paid a premium of this policy or changed it meanwhile. Please check what is due now.", policyKey);
    // Another desk may have topped up meanwhile, and the date may have been typed after the amount.
    if (d.Changed("OtherAmount") || IsDateChanged(d)) CheckTopUp(d);
    if (!d.Changed(policyKey)) return;
    const TdmPolicy policy(d.Int(policyKey));
    const QString status = policy.GetCurrentStatus();
    const bool isPaid = !IsTopUp(d) && (status == "M" || policy.Dues.empty());
    Refuse(isPaid || status == "S" || status == "C", "No payment pending", policyKey);
}

}
