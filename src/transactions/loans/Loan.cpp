/*
 * Enters a loan on a policy and keeps its figures in step with the policy and the day. Choosing
 * either one runs FollowPolicy, which fills in the previous loan, its interest and the first due
 * date; these are inputs of CalcInstallments and CalcNetAmount. Check tests what was entered,
 * Recheck compares it with the stored records as they are by then, and Delete refuses while
 * interest already received depends on the loan. FindPreviousLoan, InterestOwed and
 * CheckFirstInterest are open to other documents as well. What is known of earlier loans and dues
 * comes from the ledger's LoanPapers.
 */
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
    // On a policy that matured on 1 March 2020, a loan of 2015 is gone for a document of that very
    // day, but still stands for one of 29 February. A loan dated on the maturity or after it is
    // kept.
    return previous.date < matures && matures <= day ? PreviousLoan() : previous;
}

// Fills in what follows from the policy and the day. PreviousAmount feeds CalcNetAmount, while
// PrevLoanTaken carries the same amount to the page.
void FollowPolicy(Row loan)
{
    const TdmPolicy policy(loan.Int(policyKey));
    const QDate day = DateOf(loan);
    const PreviousLoan previous = LoanBefore(loan, policy, day);
    ShowPolicy(loan, policy, day);
    // Without a plan or a valid day the total is zero. A figure without a value is stored as null,
    // which keeps it apart from a real zero.
    const Figure total = policy.plan && day.isValid() ? Worth::Of(policy.PolicyPropInternalNo, day).Loan() : Money();
    loan["TotalLoan"] = total ? QVariant::fromValue(*total) : QVariant();
    FigureNotes notes;
    if (policy.plan) notes.Add(policy.plan->Row().PlanNo, total);
    loan["Lacking"] = notes.Text();
    loan["PreviousAmount"] = previous.amount;
    loan["PrevLoanTaken"] = previous.amount;
    // False for a stored loan whose policy stays, also when its date moves. ToDate then keeps its
    // stored value.
    const bool isAnotherLoan = loan.IsNew() || loan.Woke(policyKey);
    Propose(loan, "Interest", QVariant::fromValue(InterestOwed(policy, previous, day)), isAnotherLoan);
    // The first due date and the end are reckoned from both the policy and the day, so they keep
    // their values while one is missing.
    if (!policy.PolicyPropInternalNo || !day.isValid()) return;
    Propose(loan, firstDue, ledger::Lent{.commencement = policy.DOC, .day = day}.FirstDue(previous.paidUpTo), isAnotherLoan);
    if (isAnotherLoan) loan["ToDate"] = ledger::LoanEnd(policy, policy.GetMaturityDate(), day);
}

// Proposes the interest at the first due and at the one half a year later: if the first is on 15
// March, the second figure is that of 15 September. Unlike in FollowPolicy, another amount makes
// it another loan too, because the interest is reckoned from it.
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
    // Reading them as Money and writing them back leaves an amount also in a field that was
    // emptied.
    for (const char* amount : {"Interest", "xCharge", "RevivalDeduction"}) loan[amount] = loan.Amount(amount);
    // Of 50,000 granted with 1,200 interest and 30,000 of the previous loan, 18,800 are available;
    // a charge of 100 and 500 for revival leave 18,200 net. With 20,000 granted the balance is
    // negative, and both results are shown as zero.
    const Money balance = loan.Amount("Amount") - loan.Amount("Interest") - loan.Amount("PreviousAmount");
    loan["LoanAvailable"] = std::max(balance, Money());
    loan["NetAmount"] = std::max(balance - loan.Amount("xCharge") - loan.Amount("RevivalDeduction"), Money());
}

// Names the dues whose interest was received already, if that forbids to change or delete the loan. Empty if nothing does.
QString CheckPaidInterestDues(Row loan, bool isDeleted = false)
{
    // Replays the dues of the policy without the loan, or with its new terms, and compares them
    // with the receipts there are now.
    const int key = loan.Int("LoanInternalNo");
    std::set<QDate> received;
    // A loan that moves to another policy touches the dues of both. If the policy is the same, the
    // set leaves a single pass.
    for (const int policy : std::set{loan.Before(policyKey).toInt(), loan.Int(policyKey)}) {
        ledger::LoanPapers papers = ledger::ReadLoanPapers(Db(), policy);
        std::map<QDate, int> paid;    // on which loan
        for (const ledger::InterestDue& due : papers.Dues())
            if (due.IsPaid()) paid[due.date] = due.loan;
        // The receipts must be noted in paid before this, since the papers no longer hold the loan
        // afterwards.
        papers.Remove(key);
        // On its present policy the loan goes back in with its new terms, and the end moves out if
        // the loan now runs longer. It stays out of the policy that it left, and when it is
        // deleted.
        if (!isDeleted && policy == loan.Int(policyKey)) {
            papers.loans[{DateOf(loan), key}] = {loan.Amount("Amount"), DateOf(loan), loan.Date(firstDue)};
            papers.end = std::max(papers.end, loan.Date("ToDate"));
        }
        const std::vector<ledger::InterestDue> then = papers.Dues();
        // On the changed loan they would have fallen due on other terms.
        for (const ledger::InterestDue& due : then)
            if (due.IsPaid() && due.loan == key && paid.contains(due.date)) received.insert(due.date);
        // All receipts must still pay a due of their time. Those of a loan that was entered by mistake do: they were for the loan before it. Else
        // they would be left without a loan.
        const bool doAllStillPay = std::ranges::count_if(then, &ledger::InterestDue::IsPaidInTime) >= std::ssize(paid);
        // If three dues were paid and only two would still be paid in time, the paid dues of this
        // loan are named. If all three would be, this step adds nothing.
        for (const auto& [due, of] : paid)
            if (of == key && !doAllStillPay) received.insert(due);
    }
    if (received.empty()) return {};
    QStringList dates;
    // The set has sorted the dates and dropped those that both tests found.
    for (const QDate due : received) dates << FormatDate(due);
    return "Loan Interest already received for due dates " + dates.join(", ") +
           ". Changes can only be allowed if Loan interest payment is deleted for the above dates.";
}

// Refusals stand before the two questions, so that nobody is asked about a loan that is refused
// anyway.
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
    // If 30,000 and 1,200 interest are owed, a new loan of 31,200 passes without a question, while
    // one of 20,000 asks, and a no ends in Abort. Saving a stored loan again doesn't repeat the
    // question.
    if (loan.IsNew() && before > 0 && loan.Amount("Amount") < owed &&
        !ask->MayLose("The new loan repays the one before it, of which " + FormatAmount({}, owed) +
                      " are owed with interest. Is the whole loan granted really only " + FormatAmount({}, loan.Amount("Amount")) + '?'))
        throw Abort{};
}

// A loan from the time before it matured can still be entered on a policy whose maturity was not claimed yet.
void CheckPolicy(Row loan, const TdmPolicy& policy)
{
    RefuseSettled(policy, DateOf(loan));
    // Without a valid EndedOn this test is passed, and a loan of that same day passes too.
    Refuse(policy.EndedOn.isValid() && policy.EndedOn < DateOf(loan), "The client has died", policyKey);
    // A loan whose end falls on its own day or earlier would have no time to run.
    Refuse(ledger::LoanEnd(policy, policy.GetMaturityDate(), DateOf(loan)) <= DateOf(loan), "This Policy is Matured", policyKey);
}

// Tests the loan against the stored data, which another user may have changed since the form was
// filled.
void Recheck(Row loan)
{
    // LoanRegister lists loans entered through a deposit too, so they can be met here; it marks
    // those of type PLD with InterestPayment.
    Refuse(loan.In("InsuranceTransaction").Text("Type") != "PLN",
           "This record is entered through Loan Deposit and therefore can be changed through Loan Deposit only.");
    // A remark or a charge can be corrected once interest is paid; what the interest was reckoned from can't.
    const QStringList ofInterest{policyKey, "Amount", firstDue, "FirstInstallment", "RemainingInstallment", "ToDate"};
    const bool isReckonedAnew = IsDateChanged(loan) || std::ranges::any_of(ofInterest, [&](const QString& column) { return loan.Changed(column); });
    if (isReckonedAnew) RefuseChangedMeanwhile(loan);
    const QString paid = isReckonedAnew ? CheckPaidInterestDues(loan) : QString();
    Refuse(!paid.isEmpty(), "Loan can't be Saved. " + paid);
    const TdmPolicy policy(loan.Int(policyKey));
    // The previous loan is looked up afresh. If its amount differs from the one on the form, the
    // interest and the net amount rest on an old figure.
    const bool isOutdated = LoanBefore(loan, policy, DateOf(loan)).amount != loan.Amount("PreviousAmount");
    RefuseOutdated(isOutdated && loan.IsNew(), "Another user has changed the loan of this policy. Please check the amounts.", policyKey);
    Refuse(isOutdated, "Another user has changed the loan of this policy. Please open it again.");
    RefuseOutdated(loan.IsNew() && policy.GetCurrentStatus() != loan.Text("Status"),
                   "The status of this policy has changed meanwhile. Please check the loan.", policyKey);
    // A stored loan that stays on its policy skips this, so that it can still be corrected after
    // the policy was settled or has matured.
    if (loan.IsNew() || loan.Changed(policyKey)) CheckPolicy(loan, policy);
}

// The row is checked as deleted, so that the dues are replayed without it. If the key finds no
// loan there is nothing to check, and spdLoan is called straight away.
void Delete(Database& db, const QVariant& key)
{
    RecordSet loans(db, "select * from Loan where LoanInternalNo = :key");
    loans.Open({{"key", key}});
    const QString paid = loans.Count() ? CheckPaidInterestDues(loans.At(0), true) : QString();
    Refuse(!paid.isEmpty(), paid);
    ledger::spdLoan(db, key);
}

// A loan that a surrender, a death or the maturity has settled can still be opened and deleted here, but nothing of it falls due.
List LoanRegister()
{
    // The due shown is the earliest one of the loan without a payment. It is null if there is
    // none, or if OwesInterest doesn't hold for the loan's date.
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

// A place is a day and a document number, so that loans of the same day have an order too. The
// last place before the document's own is the loan that counts; without one the result is empty,
// with a zero amount.
PreviousLoan FindPreviousLoan(int policyPropInternalNo, int document, QDate day)
{
    const ledger::LoanPapers papers = ledger::ReadLoanPapers(Db(), policyPropInternalNo).Before({day, document});
    if (papers.loans.empty()) return {};
    const auto& [place, loan] = *papers.loans.rbegin();
    PreviousLoan previous{.amount = loan.amount, .date = place.day, .grantedOn = loan.grantedOn, .paidUpTo = papers.PaidUpTo({day, document})};
    // The dues keep their order, because InterestOwed picks the first one that stays unpaid by its
    // position.
    std::ranges::copy_if(papers.Dues(), std::back_inserter(previous.unpaid), std::not_fn(&ledger::InterestDue::IsPaid));
    return previous;
}

// With three unpaid dues and paidNow 0, interest is reckoned from the first; with paidNow 2, from
// the third. With 3 nothing is left to owe and the result is zero, as it is without a plan or a
// valid day. A negative result is raised to zero.
Money InterestOwed(const TdmPolicy& policy, const PreviousLoan& loan, QDate day, int paidNow)
{
    if (!policy.plan || !day.isValid() || paidNow >= int(loan.unpaid.size())) return {};
    const QDate unpaid = loan.unpaid[size_t(paidNow)].date;
    const Money owed = policy.plan->CalcLoanInterest(policy.DOC, loan.date, unpaid, day, loan.amount, loan.grantedOn);
    return std::max(Money(), RoundAmount(owed));
}

// Shared by documents that have such a date. An empty one sorts before a valid day, so that it is
// refused on entry as well.
void CheckFirstInterest(Row document)
{
    const QDate due = document.Date(firstDue), day = DateOf(document);
    // With the commencement of the policy a stored one may have moved before the loan.
    const bool isEntered = document.IsNew() || document.Changed(firstDue) || IsDateChanged(document);
    Refuse(isEntered && day > due, "Loan Date must be less than FULI Date", firstDue);
    // The year counts from the later of both days: a loan of 2010 entered on 1 June 2024 may have
    // its first due up to 1 June 2025. A stored date that nobody changed isn't tested.
    Refuse(document.Changed(firstDue) && due > std::max(day, Today()).addYears(1),
           document.In().captionOf(firstDue) + " can't be more than a year ahead", firstDue);
}

Entity Loan()
{
    // The rules are chained by their columns: FollowPolicy writes PreviousAmount and proposes the
    // interest and the first due date, which the other two rules list among their triggers. A
    // column added to one of the sums has to be added to its triggers, or the result goes stale.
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
