#include "clients/policies/PolicyParties.h"
#include "clients/policies/TdmPolicy.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "ledger/Deletes.h"
#include "ledger/Loans.h"
#include "platform/data/Dates.h"
#include "platform/data/Show.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "transactions/PolicyDocument.h"
#include "transactions/loans/Loans.h"
#include "worth/Worth.h"

using namespace entity;
using namespace document;

namespace {
const QString firstDue = "FirstUnpaidLoanInstallmentDate";

// The loan that this one repays if it is granted on that day. What was lent before the policy matured was taken off the amount paid then.
PreviousLoan LoanBefore(Row loan, const TdmPolicy& policy, QDate day)
{
    const PreviousLoan previous = FindPreviousLoan(policy.PolicyPropInternalNo, loan.Int("LoanInternalNo"), day);
    const QDate matures = policy.GetMaturityDate();
    return previous.date < matures && matures <= day ? PreviousLoan() : previous;
}

// What the loan before it owes on the day on which the new one repays it.
Money InterestBefore(Row loan, const TdmPolicy& policy, QDate day)
{
    const PreviousLoan previous = LoanBefore(loan, policy, day);
    return InterestOwed(policy, previous, FindOpenDues(policy.PolicyPropInternalNo, loan.Int("LoanInternalNo"), previous, day), day);
}

void FollowPolicy(Row loan)
{
    const TdmPolicy policy(loan.Int(policyKey));
    const QDate day = DateOf(loan);
    const PreviousLoan previous = LoanBefore(loan, policy, day);
    ShowPolicy(loan, policy, day);
    const Figure total = policy.plan && day.isValid() ? Worth::Of(policy.PolicyPropInternalNo, day).Loan() : Money();
    loan["TotalLoan"] = total ? QVariant::fromValue(*total) : QVariant();
    FigureNotes notes;
    if (policy.plan) notes.Add(policy.plan->Row().PlanNo, total);
    loan["Lacking"] = notes.Text();
    loan["PreviousAmount"] = previous.amount;
    loan["PrevLoanTaken"] = previous.amount;
    const bool isAnotherLoan = loan.IsNew() || loan.Woke(policyKey);
    Propose(loan, "Interest", QVariant::fromValue(InterestBefore(loan, policy, day)), isAnotherLoan);
    if (!policy.PolicyPropInternalNo || !day.isValid()) return;
    Propose(loan, firstDue, FirstUnpaidInterest(policy.PolicyPropInternalNo, loan.Int("LoanInternalNo"), policy.DOC, day), isAnotherLoan);
    if (isAnotherLoan) loan["ToDate"] = ledger::LoanEnd(policy, policy.GetMaturityDate(), day);
}

void CalcInstallments(Row loan)
{
    const bool isAnotherLoan = loan.IsNew() || loan.Woke("Amount") || loan.Woke(policyKey);
    const TdmPolicy policy(loan.Int(policyKey));
    const ledger::Lent lent{policy.plan, policy.DOC, DateOf(loan), loan.Amount("Amount")};
    const QDate due = loan.Date(firstDue);
    Propose(loan, "FirstInstallment", QVariant::fromValue(lent.InterestOn(due)), isAnotherLoan);
    Propose(loan, "RemainingInstallment", QVariant::fromValue(lent.InterestOn(due.addMonths(6))), isAnotherLoan);
}

void CalcNetAmount(Row loan)
{
    for (const char* amount : {"Interest", "xCharge", "RevivalDeduction"}) loan[amount] = loan.Amount(amount);
    const Money balance = loan.Amount("Amount") - loan.Amount("Interest") - loan.Amount("PreviousAmount");
    loan["LoanAvailable"] = std::max(balance, Money());
    loan["NetAmount"] = std::max(balance - loan.Amount("xCharge") - loan.Amount("RevivalDeduction"), Money());
}

// Names the dues that are paid already, in the time that the loan has now or had before. Empty if there are none.
QString CheckPaidInterestDues(Row loan)
{
    std::set<QDate> paid;
    const auto find = [&](const QVariant& policy, QDate from, QDate to) {
        QSqlQuery dues = Db().Run("select DueDate from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                                  "where l.PolicyPropInternalNo = :policy and d.InterestPaymentInternalNo > 0 and DueDate between :from and :to",
                                  {{"policy", policy}, {"from", from.addDays(1 - from.day())}, {"to", from < to ? to : QDate(9999, 12, 31)}});
        while (dues.next()) paid.insert(Normal(Type::Date, dues.value(0)).toDate());
    };
    find(loan.Value(policyKey), loan.Date(firstDue), loan.Date("ToDate"));
    if (!loan.IsNew()) find(loan.Before(policyKey), loan.Before(firstDue).toDate(), loan.Before("ToDate").toDate());
    if (paid.empty()) return {};
    QStringList dates;
    for (const QDate due : paid) dates << FormatDate(due);
    return "Loan Interest already received for due dates " + dates.join(", ") +
           ". Changes can only be allowed if Loan interest payment is deleted for the above dates.";
}

void Check(Row loan)
{
    RequirePolicyAndDate(loan);
    Refuse(loan.Amount("Amount") <= 0, "Invalid Loan Granted Amount", "Amount");
    CheckFirstInterest(loan);
    Refuse(loan.Amount("FirstInstallment") <= 0, "Invalid 1st Installment", "FirstInstallment");
    Refuse(loan.Amount("RemainingInstallment") <= 0, "Invalid Remaining Installment", "RemainingInstallment");
    RefuseNegative(loan, {"Interest", "xCharge", "RevivalDeduction"});
    RefuseBeforePolicy(loan);
    // The loan before it is closed at once, and its interest is asked for no more.
    if (DateOf(loan) > Today() && IsDateChanged(loan)) AskOfDayAhead(DateOf(loan));
    // The amount granted includes the loan before, which the new one closes.
    const Money before = loan.Amount("PreviousAmount"), owed = before + loan.Amount("Interest");
    if (loan.IsNew() && before > 0 && loan.Amount("Amount") < owed &&
        !ask->MayLose("The new loan repays the one before it, of which " + FormatAmount({}, owed) +
                      " are owed with interest. Is the whole loan granted really only " + FormatAmount({}, loan.Amount("Amount")) + '?'))
        throw Abort{};
}

// A loan from the time before it matured can still be entered on a policy whose maturity was not claimed yet.
void CheckPolicy(Row loan, const TdmPolicy& policy)
{
    RefuseSettled(policy, DateOf(loan));
    Refuse(ledger::LoanEnd(policy, policy.GetMaturityDate(), DateOf(loan)) <= DateOf(loan), "This Policy is Matured", policyKey);
}

void Recheck(Row loan)
{
    Refuse(loan.In("InsuranceTransaction").Text("Type") != "PLN",
           "This record is entered through Loan Deposit and therefore can be changed through Loan Deposit only.");
    // A remark or a charge can be corrected once interest is paid; what the interest was reckoned from can't.
    const QStringList ofInterest{policyKey, "Amount", firstDue, "FirstInstallment", "RemainingInstallment", "ToDate"};
    const bool isReckonedAnew = IsDateChanged(loan) || std::ranges::any_of(ofInterest, [&](const QString& column) { return loan.Changed(column); });
    if (isReckonedAnew) RefuseChangedMeanwhile(loan);
    const QString paid = isReckonedAnew ? CheckPaidInterestDues(loan) : QString();
    Refuse(!paid.isEmpty(), "Loan can't be Saved. " + paid);
    const TdmPolicy policy(loan.Int(policyKey));
    const bool isOutdated = LoanBefore(loan, policy, DateOf(loan)).amount != loan.Amount("PreviousAmount");
    RefuseOutdated(isOutdated && loan.IsNew(), "Another user has changed the loan of this policy. Please check the amounts.", policyKey);
    Refuse(isOutdated, "Another user has changed the loan of this policy. Please open it again.");
    RefuseOutdated(loan.IsNew() && policy.GetCurrentStatus() != loan.Text("Status"),
                   "The status of this policy has changed meanwhile. Please check the loan.", policyKey);
    if (loan.IsNew() || loan.Changed(policyKey)) CheckPolicy(loan, policy);
}

void Delete(Database& db, const QVariant& key)
{
    RecordSet loans(db, "select * from Loan where LoanInternalNo = :key");
    loans.Open({{"key", key}});
    const QString paid = loans.Count() ? CheckPaidInterestDues(loans.At(0)) : QString();
    Refuse(!paid.isEmpty(), paid);
    ledger::spdLoan(db, key);
}

// A loan that a surrender, a death or the maturity has settled can still be opened and deleted here, but nothing of it falls due.
List LoanRegister()
{
    return {.caption = "Loan Register",
            .sql = R"(
                select l.LoanInternalNo, l.PolicyPropInternalNo, m.MemberInternalNo, m.Name, g.Date as LoanDate, p.PolicyNo, l.Amount,
                    l.FirstUnpaidLoanInstallmentDate, l.FirstInstallment, l.RemainingInstallment,
                    case when g.Type = 'PLD' then 'InterestPayment' end as EnteredAs,
                    (select min(DueDate) from LoanInterestDue d where d.LoanInternalNo = l.LoanInternalNo and d.InterestPaymentInternalNo is null
                        and )" +
                   ledger::OwesInterest("g.Date") + R"() as DueDate
                from Loan l
                join InsuranceTransaction g on g.TransactionInternalNo = l.LoanInternalNo
                join PolicyProposal p on p.PolicyPropInternalNo = l.PolicyPropInternalNo
                join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo
                join Member m on m.MemberInternalNo = p.HolderInternalNo
                where l.InterestPaymentInternalNo is null and m.Name like :sprmName order by m.Name, g.Date, l.LoanInternalNo)",
            .columns = {{"Client Name", "Name"},
                        {"Loan Dt", "LoanDate"},
                        {"Policy No", "PolicyNo"},
                        {"Loan Amt", "Amount"},
                        {"FULI", firstDue},
                        {"First Installment", "FirstInstallment"},
                        {"Remaing Installment", "RemainingInstallment"},
                        {"Next Due", "DueDate"}}};
}
}

PreviousLoan FindPreviousLoan(int policyPropInternalNo, int document, QDate day)
{
    RecordSet found(Db(), "select l.*, t.Date, " + ledger::GrantedOn("l", "t.Date") +
                              " as GrantedOn from Loan l join InsuranceTransaction t on t.TransactionInternalNo = l.LoanInternalNo "
                              "where l.PolicyPropInternalNo = :policy and l.LoanInternalNo <> :document "
                              "and (t.Date < :day or (t.Date = :day and l.LoanInternalNo < :document)) "
                              "order by t.Date desc, l.LoanInternalNo desc limit 1");
    found.Open({{"policy", policyPropInternalNo}, {"document", document}, {"day", day}});
    const Row loan = found.Current();
    if (!loan) return {};
    return {.key = loan.Int("LoanInternalNo"),
            .amount = loan.Amount("Amount"),
            .date = loan.Date("Date"),
            .grantedOn = loan.Date("GrantedOn"),
            .firstDue = loan.Date(firstDue),
            .firstInstallment = loan.Amount("FirstInstallment"),
            .remainingInstallment = loan.Amount("RemainingInstallment"),
            .isClosed = loan.Has("InterestPaymentInternalNo")};
}

OpenDues FindOpenDues(int policyPropInternalNo, int document, const PreviousLoan& loan, QDate day)
{
    OpenDues dues;
    std::set<QDate> known;
    const auto monthOf = [](QDate date) { return date.addDays(1 - date.day()); };    // February may have cut the day.
    QSqlQuery due = Db().Run("select DueDate, d.InterestPaymentInternalNo, d.LoanInternalNo, t.Date from LoanInterestDue d "
                             "join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                             "left join InsuranceTransaction t on t.TransactionInternalNo = d.InterestPaymentInternalNo "
                             "where l.PolicyPropInternalNo = :policy",
                             {{"policy", policyPropInternalNo}});
    while (due.next()) {
        const QDate date = Normal(Type::Date, due.value(0)).toDate(), paidOn = Normal(Type::Date, due.value(3)).toDate();
        const int paidBy = due.value(1).toInt();
        const bool isOwn = paidBy == document, isPaidBefore = paidBy && !isOwn && std::pair(paidOn, paidBy) < std::pair(day, document);
        if (!isPaidBefore && !isOwn && due.value(2).toInt() != loan.key) continue;
        known.insert(monthOf(date));
        if (!isPaidBefore) dues[date];
    }
    if (!loan.isClosed || loan.amount <= 0 || !loan.firstDue.isValid()) return dues;
    const TdmPolicy policy(policyPropInternalNo);
    const QDate end = ledger::LoanEnd(policy, policy.GetMaturityDate(), loan.date);
    for (int months = 0; loan.firstDue.addMonths(months) <= end; months += 6)
        if (const QDate date = loan.firstDue.addMonths(months); !known.contains(monthOf(date)))
            dues[date] = months ? loan.remainingInstallment : loan.firstInstallment;
    return dues;
}

Money InterestOwed(const TdmPolicy& policy, const PreviousLoan& loan, const OpenDues& unpaid, QDate day)
{
    if (!policy.plan || !day.isValid() || loan.amount <= 0 || unpaid.empty()) return {};
    const Money owed = policy.plan->CalcLoanInterest(policy.DOC, loan.date, unpaid.begin()->first, day, loan.amount, loan.grantedOn);
    return std::max(Money(), RoundAmount(owed));
}

QDate FirstUnpaidInterest(int policyPropInternalNo, int document, QDate commencement, QDate day, QDate paidNow)
{
    const QDate paid = Db().Date("select max(d.DueDate) from LoanInterestDue d join Loan l on l.LoanInternalNo = d.LoanInternalNo "
                                 "join InsuranceTransaction t on t.TransactionInternalNo = d.InterestPaymentInternalNo "
                                 "where l.PolicyPropInternalNo = :policy and t.TransactionInternalNo <> :document and t.Date <= :day",
                                 {{"policy", policyPropInternalNo}, {"document", document}, {"day", day}});
    return ledger::Lent{.commencement = commencement, .day = day}.FirstDue(std::max(paid, paidNow));
}

void CheckFirstInterest(Row document)
{
    const QDate due = document.Date(firstDue), day = DateOf(document);
    // With the commencement of the policy a stored one may have moved before the loan.
    const bool isEntered = document.IsNew() || document.Changed(firstDue) || IsDateChanged(document);
    Refuse(isEntered && day > due, "Loan Date must be less than FULI Date", firstDue);
    Refuse(document.Changed(firstDue) && due > std::max(day, Today()).addYears(1),
           document.In().captionOf(firstDue) + " can't be more than a year ahead", firstDue);
}

Entity Loan()
{
    return {.name = "Loan",
            .caption = "Policy Loan",
            .tables = {{.name = "Loan",
                        .extra = WithPolicySummary({{"TotalLoan", Type::Money},
                                                    {"PreviousAmount", Type::Money},
                                                    {"PrevLoanTaken", Type::Money},
                                                    {"LoanAvailable", Type::Money},
                                                    {"NetAmount", Type::Money},
                                                    {"Lacking", Type::Text}})}},
            .document = "PLN",
            .same = {policyKey, date},
            .newRow = [](Row loan) { loan["Amount"] = Money(); },
            .check = Check,
            .recheck = Recheck,
            .rules = {{{policyKey, date}, FollowPolicy},
                      {{"Amount", firstDue, policyKey, date}, CalcInstallments},
                      {{"Amount", "Interest", "xCharge", "RevivalDeduction", "PreviousAmount"}, CalcNetAmount}},
            .remove = Delete,
            .pages = {{"Main",
                       {{"Policy No :", policyKey, Policies(), Link},
                        {"Loan Date :", date},
                        PolicySummary(),
                        {"Total Loan Available :", "TotalLoan", ReadOnly, Format{"#,0.00;n/a"}},
                        {"Less Prev Loan :", "PrevLoanTaken", ReadOnly},
                        {"", "Lacking", ReadOnly, Wide, If{[](Row loan) { return loan.Has("Lacking"); }, true}},
                        {"Loan Granted :", "Amount"},
                        {"Int. On Prev. Loan :", "Interest"},
                        {"Other Charges :", "xCharge"},
                        {"Revival Charges :", "RevivalDeduction"},
                        {"Net Balance :", "LoanAvailable", ReadOnly},
                        {"Net Amount :", "NetAmount", ReadOnly},
                        {"", ""},
                        {"F U L I Date :", firstDue},
                        {"1st Installment :", "FirstInstallment"},
                        {"Remaining Installment :", "RemainingInstallment"}}},
                      RemarkPage()},
            .list = LoanRegister()};
}
