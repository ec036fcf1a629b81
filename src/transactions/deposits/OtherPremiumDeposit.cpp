/*
 * Defines the premium deposit for policies of the OtherPolicy table: its form, its checks, its
 * register and a way to open it for a given policy. Choosing a policy or date makes Describe fill
 * the read-only fields and suggest a number of installments, from which AddUp works out the
 * premium and net amount. PayableDues supplies the dues behind these figures and is read anew at
 * each step, so Check and Recheck can compare what the form shows with what the database holds
 * now. Deposits of one policy must keep the order of their dates.
 */
#include "transactions/deposits/OtherPremiumDeposit.h"
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "core/SmsRequest.h"
#include "ledger/Deletes.h"
#include "ledger/Renewals.h"
#include "platform/data/Show.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "transactions/PolicyDocument.h"

using namespace entity;
using document::date;
using document::DateOf;

namespace {
const QString otherKey = "OtherPolicyInternalNo", ownKey = "OtherPremiumDepositInternalNo";
// These numbers are what ChequeNo stores, so they must not be changed: the SQL of the register
// spells out the same ones.
const Codes payments{{"Both", 3}, {"Cash", 1}, {"Cheque", 2}};

// The dues that a deposit can pay, by date: the unpaid ones and those that it pays already.
struct PayableDues : RecordSet {
    // An unpaid due has no deposit number, so coalesce lends it the own one and it is kept; a due
    // paid by another deposit is dropped. For deposit 12, an empty number and 12 pass while 9 does
    // not. The order by DueDate matters, since the methods below take the rows by position.
    explicit PayableDues(Row d)
        : RecordSet(Db(), "select u.DueDate, u.Premium, u.OtherPremiumDepositInternalNo, p.Mode, p.CompanyShortName, p.PremiumPayiTerm, p.Term, "
                          "t.Date from OtherPolicyPremium u join OtherPolicy p on p.OtherPolicyInternalNo = u.OtherPolicyInternalNo "
                          "join InsuranceTransaction t on t.TransactionInternalNo = p.OtherPolicyInternalNo "
                          "where u.OtherPolicyInternalNo = :policy and coalesce(u.OtherPremiumDepositInternalNo, :own) = :own order by u.DueDate")
    {
        Open({{"policy", d.Int(otherKey)}, {"own", d.Value(ownKey)}});
        if (Count() && ledger::Renewals::AreOf(At(0)) && DateOf(d).isValid())
            FollowDay(DateOf(d), d.In("InsuranceTransaction").Before("Date").toDate());
    }
    // The renewal that a general insurance owes goes by the day of the deposit. A stored deposit has paid it, and leaves the one after it open.
    void FollowDay(QDate day, QDate before)
    {
        // Reckons the due dates anew for the day of the deposit and writes them into the loaded
        // rows. `before` is the day the stored deposit had until now; it serves to find out
        // whether the next open due still follows from that day.
        const ledger::Renewals renewals(At(0).Date("Date"), At(0).Int("PremiumPayiTerm"));
        std::vector<QDate> dues;
        for (const Row& due : Rows())
            if (due.Has(ownKey)) dues.push_back(due.Date("DueDate"));
        const int own = int(dues.size());
        // If the due after the own ones is not the one that the old day leads to, the dates are
        // left as they are stored.
        if (own && own < Count() && At(own).Date("DueDate") != renewals.Reckon(dues, std::vector(dues.size(), before)).next)
            return;    // later ones paid more
        // A deposit that has paid nothing yet is reckoned as paying the first open due.
        if (!own) dues.push_back(At(0).Date("DueDate"));
        const auto found = renewals.Reckon(dues, std::vector(dues.size(), day));
        // Rows past the paid ones go on by whole years from found.next. With one due paid and
        // three rows, they become found.paid[0], found.next and found.next plus one year.
        for (int i = 0; i < Count(); ++i) At(i)["DueDate"] = i < int(dues.size()) ? found.paid[size_t(i)] : found.next.addYears(i - int(dues.size()));
    }
    QDate FirstUnpaid() { return Find({{ownKey, QVariant()}}).Date("DueDate"); }
    int CountUpTo(QDate day)
    {
        // The day itself counts: of dues on 1 Jan, 1 Apr and 1 Jul, 1 Apr gives 2. For mode "P"
        // the result is 0 whatever the day, so callers can't take 0 to mean that nothing is open.
        return int(std::ranges::count_if(Rows(), [&](Row due) { return due.Date("DueDate") <= day && due.Text("Mode") != "P"; }));
    }
    Money SumOfFirst(int count)
    {
        Money sum;
        // A count beyond the loaded dues adds up what there is: 5 asked of 3 gives the sum of 3.
        // Check has to refuse such a count itself.
        for (int i = 0; i < std::min(count, Count()); ++i) sum += At(i).Amount("Premium");
        return sum;
    }
};

void Describe(Row d)
{
    Refuse(d.Woke(date) && DateOf(d) > Today(), "Please enter a date which is less than or equal to current date", date);
    RecordSet found(Db(), "select p.*, c.CompanyName from OtherPolicy p join Company c on c.CompanyShortName = p.CompanyShortName "
                          "where p.OtherPolicyInternalNo = :policy");
    found.Open({{"policy", d.Int(otherKey)}});
    const Row policy = found.Current();
    // Without a policy the fields are emptied, so nothing of the one chosen before stays on the
    // form.
    const auto show = [&](const char* column, const QVariant& value) { d[column] = policy ? value : QVariant(); };
    for (const char* column : {"HolderInternalNo", "CompanyName", "PlanName", "Term", "PremiumPayiTerm"}) show(column, policy.Value(column));
    PayableDues dues(d);
    const int count = dues.CountUpTo(DateOf(d));
    show("Mode", GetModeName(policy.Text("Mode"), policy.Bit("ECS")));
    // When the loaded dues are all paid, the policy's own LastUnPaidPremium is shown instead.
    show("FUP", dues.FirstUnpaid().isValid() ? dues.FirstUnpaid() : policy.Value("LastUnPaidPremium"));
    show("SumAssured", FormatAmount("#,0", policy.Amount("SumAssured")));
    show("Premium", FormatAmount({}, policy.Amount("Premium")));
    show("PayablePremium", FormatAmount({}, dues.SumOfFirst(count)));
    // Must be worked out before PayableCount is overwritten, as it asks whether the user has kept
    // the count suggested last. If 2 was suggested and 2 still stands, a later date with 3 dues
    // makes it 3; if he has entered 1, it stays 1. On a stored deposit a new date leaves the count
    // alone.
    const bool follows = d.Woke(otherKey) || (d.Woke(date) && d.IsNew() && d.Int("NoOfInstallment") == d.Int("PayableCount"));
    show("PayableCount", count);
    if (follows) d["NoOfInstallment"] = count;
}

void AddUp(Row d)
{
    // The premium is taken from the dues only when the count or the policy changes. Otherwise a
    // stored deposit keeps its amount, even if someone just corrects its late fee.
    if (d.Woke("NoOfInstallment") || d.Woke(otherKey)) d["PremiumAmount"] = PayableDues(d).SumOfFirst(d.Int("NoOfInstallment"));
    for (const char* amount : {"LateFee", "OtherAmount"}) d[amount] = d.Amount(amount);
    d["NetAmount"] = d.Amount("PremiumAmount") + d.Amount("LateFee") + d.Amount("OtherAmount");
}

// The deposits of a policy are entered and changed in the order of their dates.
void RefuseLaterDeposits(Row d, const QVariant& policy, const QVariant& day)
{
    // Deposits of the same day don't count as later, nor does the deposit itself. The latest comes
    // first, so the message names the date that a new deposit must reach.
    QSqlQuery later =
        Db().Run("select coalesce(p.PolicyNo, p.PlanName), t.Date from OtherPremiumDeposit o "
                 "join OtherPolicy p on p.OtherPolicyInternalNo = o.OtherPolicyInternalNo "
                 "join InsuranceTransaction t on t.TransactionInternalNo = o.OtherPremiumDepositInternalNo "
                 "where o.OtherPolicyInternalNo = :policy and o.OtherPremiumDepositInternalNo <> :own and t.Date > :day order by t.Date desc",
                 {{"policy", policy}, {"own", d.Value(ownKey)}, {"day", day}});
    if (later.next())
        throw DatabaseError{"Premiums have deposited for the policy " + later.value(0).toString() + " on " +
                                FormatDate(Normal(Type::Date, later.value(1)).toDate()) + "\nDeposits are allowed after this date only",
                            date};
}

// Nor does one leave its place before others: it could not be put back there.
void RefuseLaterDeposits(Row d)
{
    RefuseLaterDeposits(d, d.Value(otherKey), DateOf(d));
    // For a stored deposit the old place is tested too. With another deposit on 9 Jun, one of 5
    // May can't be moved to 1 Jul: nothing is later than 1 Jul, but 9 Jun is later than 5 May.
    if (!d.IsNew()) RefuseLaterDeposits(d, d.Before(otherKey), d.In("InsuranceTransaction").Before("Date"));
}

void Check(Row d)
{
    Refuse(!d.Has(otherKey), "Policy No must have a value", otherKey);
    Refuse(!Db().Int("select count(*) from OtherPolicy where OtherPolicyInternalNo = :policy", {{"policy", d.Value(otherKey)}}),
           "Another user has deleted this policy", otherKey);
    Refuse(!DateOf(d).isValid(), "Deposit Date must have a value", date);
    Refuse(d.Int("NoOfInstallment") < 1, "Please enter the No of installments", "NoOfInstallment");
    document::RefuseNegative(d, {"LateFee", "OtherAmount"});
    // Where the Comm. Date of a general insurance has moved on, older premiums were paid.
    const QDate oldest = Db().Date("select min(DueDate) from OtherPolicyPremium where OtherPolicyInternalNo = :policy "
                                   "and OtherPremiumDepositInternalNo is not null",
                                   {{"policy", d.Value(otherKey)}});
    // The limit reckoned from the start of the policy is applied only if no premium is paid yet,
    // or if the deposit lies more than monthsPaidAhead before the oldest paid due.
    if (!oldest.isValid() || DateOf(d) < oldest.addMonths(-document::monthsPaidAhead))
        document::RefuseBeforePolicy(d, otherKey, document::monthsPaidAhead);
    // Tested only when the policy is newly chosen, so that a stored deposit without a net amount
    // can still be changed.
    Refuse(d.Amount("NetAmount") <= 0 && d.Changed(otherKey), "No payment pending", otherKey);
    RefuseLaterDeposits(d);
    PayableDues dues(d);
    // The maximum is tested only while the form's PayableCount still fits the dues. If it doesn't,
    // the dues have changed meanwhile, and Recheck has its own message for that.
    const bool isCounted = (d.IsNew() || d.Changed("NoOfInstallment")) && dues.CountUpTo(DateOf(d)) == d.Int("PayableCount");
    Refuse(isCounted && d.Int("NoOfInstallment") > dues.Count(), "Maximum Installment pending is " + QString::number(dues.Count()),
           "NoOfInstallment");
    const int due = dues.CountUpTo(DateOf(d));
    // `due` is also the position of the first due after the deposit day. With a deposit on 10 Mar,
    // today 15 Apr and dues on 1 Jan, 1 Apr and 1 Jul, 2 installments pass unasked, but 3 bring
    // the question, starting from 1 Apr. The date is compared as well because CountUpTo gives 0
    // for mode "P", where the first row may already be past.
    if (d.IsNew() && dues.CountUpTo(Today()) < d.Int("NoOfInstallment") && due < dues.Count() && dues.At(due).Date("DueDate") > DateOf(d) &&
        !ask->Yes("Deposits are being made for future due date(s)  starting from " + FormatDate(dues.At(due).Date("DueDate")) + ". Continue?"))
        throw Abort{};
}

void Recheck(Row d)
{
    RefuseChangedMeanwhile(d);
    RefuseLaterDeposits(d);
    PayableDues dues(d);
    // A form that showed 3 payable premiums is outdated once another desk has paid one of them.
    // The sum is compared for a new deposit only, as AddUp lets a stored one keep its amount.
    const bool isOutdated =
        dues.CountUpTo(DateOf(d)) != d.Int("PayableCount") || (d.IsNew() && dues.SumOfFirst(d.Int("NoOfInstallment")) != d.Amount("PremiumAmount"));
    RefuseOutdated(isOutdated && d.IsNew(), "Another user has changed the deposits of this policy. Please check the amounts.", otherKey);
    Refuse(isOutdated, "The deposits of this policy have changed meanwhile. Please open it again.");
}

Fields MainFields()
{
    // A policy without a number is listed under its plan name. Company and holder stand beside it,
    // to tell apart policies that share such a name.
    const Pick policies{"OtherPolicy", "",
                        "select OtherPolicyInternalNo, coalesce(PolicyNo, PlanName) as PolicyNo, CompanyName || ', ' || m.Name as Beside "
                        "from OtherPolicy p join Company c on c.CompanyShortName = p.CompanyShortName "
                        "join Member m on m.MemberInternalNo = p.HolderInternalNo order by 2, 3"};
    return {{"Deposit Date :", date},
            {"Policy No. :", otherKey, policies, Link},
            {"", "",
             Fields{document::Holder(),
                    {"Company :", "CompanyName", ReadOnly},
                    {"Plan :", "PlanName", ReadOnly},
                    {"Mode :", "Mode", ReadOnly},
                    {"Term :", "Term", ReadOnly},
                    {"F U P :", "FUP", ReadOnly},
                    {"PPT :", "PremiumPayiTerm", ReadOnly},
                    {"No of Premiums :", "PayableCount", ReadOnly},
                    {"Sum Assured :", "SumAssured", ReadOnly},
                    {"Total Premium :", "PayablePremium", ReadOnly},
                    {"Premium :", "Premium", ReadOnly}}},
            {"No of Installments :", "NoOfInstallment"},
            {"Premium :", "PremiumAmount", ReadOnly},
            {"Late Fee :", "LateFee"},
            {"Others : ", "OtherAmount"},
            {"Mode of Payment :", "ChequeNo", payments},
            {"Receipt No. :", "ReceiptNo"},
            {"Net Amount. :", "NetAmount", ReadOnly}};
}

List OtherPremiumDepositRegister()
{
    // NetAmount is added up in the SQL, by the same sum as in AddUp, because the form's NetAmount
    // is not a column of the table. The proposer is joined with a left join, so deposits of
    // policies without one still appear.
    return {.title = "View Premium Deposit Details : Deposit during Month",
            .sql = R"(
                select d.OtherPremiumDepositInternalNo, m.MemberInternalNo, coalesce(p.PolicyNo, p.PlanName) as PolicyNo, t.Date, m.Name,
                    r.Name as ProposerName, a.AgencyName, d.NoOfInstallment, d.ChequeNo,
                    case d.ChequeNo when 1 then 'Cash' when 2 then 'Cheque' when 3 then 'Both' when 4 then 'Portal' end as Mode,
                    d.BankName, d.ReceiptNo, d.PremiumAmount + d.LateFee + d.OtherAmount as NetAmount,
                    )" +
                   MobileOfMember() + R"( as Mobile
                from OtherPremiumDeposit d
                join InsuranceTransaction t on t.TransactionInternalNo = d.OtherPremiumDepositInternalNo
                join OtherPolicy p on p.OtherPolicyInternalNo = d.OtherPolicyInternalNo
                join Agency a on a.AgencyInternalNo = p.AgencyInternalNo
                join Member m on m.MemberInternalNo = p.HolderInternalNo
                left join Member r on r.MemberInternalNo = p.ProposerInternalNo
                )" +
                   JoinAddresses() +
                   R"(where t.Date between :dtprmStartDate and :dtprmEndDate order by t.Date, m.Name, d.OtherPremiumDepositInternalNo)",
            .columns = {{"Policy No", "PolicyNo"},
                        {"Date", "Date"},
                        {"Name", "Name"},
                        {"Proposer Name", "ProposerName"},
                        {"Agency Name", "AgencyName"},
                        {"No Of Installment", "NoOfInstallment"},
                        {"Mode", "ChequeNo", payments},
                        {"Net Amount", "NetAmount"},
                        {"Receipt No", "ReceiptNo"}},
            .buttons = {SmsButton(PremiumDepositSms, "Premium Deposit SMS not defined. Please create SMS related to premium deposit")},
            .question = "Do you Really want to delete this record"};
}
}

Entity OtherPremiumDeposit()
{
    // These columns belong to the form and not to the table; Describe and AddUp fill them.
    // SumAssured, Premium and PayablePremium are text because they hold amounts already formatted,
    // so calculations must go back to PayableDues. PayableCount stays a number, as Check and
    // Recheck compare it.
    document::Columns columns{{"HolderInternalNo", Type::Int}, {"FUP", Type::Date}, {"PayableCount", Type::Int}, {"NetAmount", Type::Money}};
    for (const char* text : {"CompanyName", "PlanName", "Term", "PremiumPayiTerm", "Mode", "SumAssured", "Premium", "PayablePremium"})
        columns.emplace_back(text, Type::Text);
    return {.name = "OtherPremiumDeposit",
            .caption = "Premium Deposit Other Policy",
            .tables = {{.name = "OtherPremiumDeposit", .extra = columns}},
            .document = "OPD",
            .same = {otherKey, date},
            .check = Check,
            .recheck = Recheck,
            .rules = {{{otherKey, date}, Describe}, {{"OtherPremiumDeposit"}, AddUp}},
            .remove = ledger::spdOtherPremiumDeposit,
            .pages = {{"Main", MainFields()}, document::RemarkPage()},
            .list = OtherPremiumDepositRegister()};
}

void DepositOtherPremiums(Screens& screens, int otherPolicyInternalNo)
{
    // Opens a new deposit with the policy already chosen and begins at the number of installments,
    // the first thing left to decide.
    screens.Edit("OtherPremiumDeposit", {}, {}, [&](EntityModule& module) {
        module.Set().Current()[otherKey] = otherPolicyInternalNo;
        module.beginAt = "NoOfInstallment";
    });
}
