/*
 * Works out what is still to be paid on a policy or its loan, and what a policy pays at maturity,
 * and writes it into the named columns of a row from which a message is made. Premium figures
 * start from the policy's open dues, read by key or rebuilt from the row, which GetArrears sums up
 * to a date. What belongs to one debit or one day is the difference of two such sums. The debit
 * day has to be found before the debit, and a loan's terms have to be in the row before its late
 * fee is reckoned.
 */
#include "communication/sms/Figures.h"
#include "core/Amounts.h"
#include "core/LookUps.h"
#include "core/Modes.h"
#include "core/PolicyStatus.h"
#include "ledger/Loans.h"
#include "plans/premium/Arrears.h"
#include "platform/system/Today.h"
#include "worth/PaidToHeirs.h"

namespace sms {
using ledger::Payer, ledger::PremiumPayers;
namespace {

// The policy of a list's row, to be paid on its due date, or today if that is over. A list that lacks its key knows one premium alone.
plans::UnpaidPolicy PolicyOf(const NamedValues& row)
{
    // An invalid QDate sorts before a valid one, so a row with just one of the two dates is served
    // by that one.
    const QDate due = std::max(row.Date("DueDate"), row.Date("FUP"));
    plans::UnpaidPolicy policy;
    if (const int key = row.Int("PolicyPropInternalNo")) {
        policy = plans::ReadUnpaidPolicies({key}, due).value(key);
    } else {
        policy.PlanInternalNo = row.Int("PlanInternalNo");
        policy.DOC = row.Date("DOC");
        policy.FUP = row.Date("FUP");
        policy.Mode = row.Text("Mode");
        policy.PremiumPayingTerm = row.Int("PremiumPayiTerm");
        policy.Premium = row.Amount("ActualPremium");
        policy.IsTaxed = true;
        // For mode P no instalments are counted: a valid FUP converts to 1 due and a missing one
        // to 0.
        policy.Dues = plans::EqualDues(policy, policy.Mode == "P" ? policy.FUP.isValid() : GetDueInstalmentCount(policy.Mode, policy.FUP, due));
    }
    policy.AsOnDate = std::max(due, Today());
    return policy;
}

// A premium that the bank has not got falls to its next monthly debit. As with due dates, a day that a short month has cut doesn't spring back.
QDate NextDebitDay(QDate due, QDate from = Today())
{
    while (due.isValid() && RoundToReminderDay(due) < from) due = due.addMonths(1);
    // The loop moves the due itself and rounds only to compare, so that rounding doesn't add up
    // from month to month. A due of 31 January that has to wait goes to 28 February and then to 28
    // March.
    return RoundToReminderDay(due);
}
}

// The payer is asked for this very due, not for the policy as a whole. A key of 0 gives false
// before the payers are read.
bool IsPaidByBank(const QString& policyNo, QDate due)
{
    const int key = Db().Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = :number", {{"number", policyNo}});
    return key && PremiumPayers({key}).Of(key, due) == Payer::Bank;
}

// An invalid date stands for "no debit", and GetDebit turns it into empty arrears. A number that
// isn't found doesn't count as stopped and goes on to the date.
QDate GetDebitDay(const QString& policyNo, QDate due)
{
    QSqlQuery policy = Db().Run("select PolicyStatus from PolicyProposal where PolicyNo = :number", {{"number", policyNo}});
    if (policy.next() && HasStoppedPaying(policy.value(0).toString())) return {};
    return NextDebitDay(due);
}

// Finds the unbroken run of dues whose next debit is this day, then takes the arrears up to the
// run's last due less those up to the due before it. Say dues fall on the 10th of January,
// February and March, rounding leaves them there, and today is 5 March: all three go to the debit
// of 10 March. If the employer pays January's, `before` is 10 January and the debit holds the
// other two.
plans::Arrears GetDebit(const NamedValues& row, QDate debitDay)
{
    const int key = row.Int("PolicyPropInternalNo");
    if (!key || !debitDay.isValid()) return {};
    plans::UnpaidPolicy policy = plans::ReadUnpaidPolicies({key}, debitDay).value(key);
    // The late fee has to be that of the day of the debit, not of today.
    policy.AsOnDate = debitDay;
    const PremiumPayers payers({key});
    QDate before, last;    // Of the premiums that somebody else pays or an earlier debit takes, and of this one's.
    for (const plans::Flow& due : policy.Dues) {
        if (due.Date > debitDay) break;
        const bool isTaken = NextDebitDay(due.Date) == debitDay && payers.Of(key, due.Date) == Payer::Bank;
        // The run must end at the first due that isn't taken. A later one would widen the
        // difference below, which would then include the premium in between.
        if (!isTaken && last.isValid()) break;
        (isTaken ? last : before) = due.Date;
    }
    return last.isValid() ? plans::GetArrears(policy, last).Since(plans::GetArrears(policy, before)) : plans::Arrears();
}

// Splits the arrears among those who pay them and makes a copy of the row for each share that is
// kept.
std::vector<NamedValues> ForEachPayer(const NamedValues& row)
{
    const int key = row.Int("PolicyPropInternalNo");
    const QDate upTo = row.Date("DueDate");
    const plans::UnpaidPolicy policy = plans::ReadUnpaidPolicies({key}, upTo).value(key);
    std::vector<ledger::Share> shares = PremiumPayers({key}).Divide(key, policy, plans::GetArrears(policy, upTo));
    // This comes before the employer's share is dropped, so a row that the employer alone pays is
    // still returned.
    if (shares.size() < 2) return {row};
    std::erase_if(shares, [](const ledger::Share& share) { return share.payer == Payer::Employer; });
    std::vector<NamedValues> rows;
    for (const auto& [payer, terms, owed] : shares) {
        NamedValues& own = rows.emplace_back(row);
        own.Set("Mode", GetModeName(terms.mode, payer == Payer::Bank));
        // FUP becomes the payer's own first due, and SetOwed below puts his last one into DueDate.
        // The two may differ from those of the whole policy.
        own.Set("FUP", owed.Dues.front().Date);
        // One instalment with its tax, taken from the last due. The sums over several dues are
        // left to SetOwed.
        own.SetAmount("Premium", owed.Dues.back().Premium + RoundAmount(owed.Dues.back().ServiceTax));
        SetOwed(own, owed);
    }
    return rows;
}

OpenPremiums::OpenPremiums(const QVariantList& policies, QDate upTo) : payers(policies)
{
    if (policies.isEmpty()) return;
    unpaid = plans::ReadUnpaidPolicies(policies, upTo);
    // A policy removed here reads as a default one without dues. Next then says that no premium is
    // due, and HaveChanged gives false.
    QSqlQuery ended =
        Db().Run("select p.PolicyPropInternalNo from PolicyProposal as p where p.PolicyPropInternalNo in (:policies) and p.EndedOn is not null",
                 {{"policies", policies}});
    while (ended.next()) unpaid.remove(ended.value(0).toInt());    // Nobody is asked for premiums on them.
}

// Goes by the first unpaid premium, and asks who pays it before looking at the date.
QString OpenPremiums::Next(int key) const
{
    const plans::UnpaidPolicy policy = unpaid.value(key);
    if (policy.Dues.empty() || policy.IsOver(Today())) return "no premium is due";
    const Payer payer = payers.Of(key, policy.FUP);
    if (payer == Payer::Employer) return "to be taken from your salary";
    if (payer == Payer::Bank) return "to be taken from your bank account on " + PlainText(NextDebitDay(policy.FUP));
    // The comparison is strict: a premium that falls due today is still "next due on", and from
    // tomorrow it is "unpaid since".
    return (policy.FUP < Today() ? "unpaid since " : "next due on ") + PlainText(policy.FUP);
}

// For the bank, the debit day is reckoned from the day of writing and must not have passed.
// Written on 5 March about a due of 10 January, a message names 10 March if rounding leaves that
// day alone, and is out of date from 11 March. For other payers, the sums owed on the two days are
// compared.
bool OpenPremiums::HaveChanged(int key, QDate due, QDate writtenOn) const
{
    plans::UnpaidPolicy policy = unpaid.value(key);
    if (policy.Dues.empty()) return false;
    const Payer payer = payers.Of(key, due);
    if (payer == Payer::Bank) return NextDebitDay(due, writtenOn) < Today();
    const auto owedOn = [&](QDate day) {    // Until that due, messages name what will be owed then.
        // This changes a copy of the stored policy. Each call sets the date anew, so the two calls
        // don't affect one another.
        policy.AsOnDate = std::max(due, day);
        Money sum;
        for (const ledger::Share& share : payers.Divide(key, policy, plans::GetArrears(policy, policy.AsOnDate)))
            if (share.payer == payer) sum += share.owed.Total();
        return sum;
    };
    return owedOn(writtenOn) != owedOn(Today());
}

QHash<int, QString> NextDues(const QVariantList& policies)
{
    // The dues are read far ahead, since the next premium of a policy that is paid up lies in the
    // future.
    const OpenPremiums premiums(policies, Today().addYears(10));
    QHash<int, QString> texts;
    // A key that is listed twice gives one entry.
    for (const QVariant& key : policies) texts[key.toInt()] = premiums.Next(key.toInt());
    return texts;
}

void SetOwed(NamedValues& row, const plans::Arrears& owed)
{
    // With nothing owed the row keeps its DueDate, while the amounts below are still overwritten.
    if (!owed.Dues.empty()) row.Set("DueDate", owed.Dues.back().Date);
    row.SetAmount("TotalPremiumWithoutTax", owed.Premiums);
    row.SetAmount("LateFee", owed.LateFee);
    row.SetAmount("LateFeeServiceTax", owed.LateFeeServiceTax);
    row.SetAmount("ServiceTax", owed.ServiceTax);
    // The tax on the premiums and that on the late fee together: 45 and 5 give 50.
    row.SetAmount("TotalGST", owed.ServiceTax + owed.LateFeeServiceTax);
    row.SetAmount("NetPremium", owed.Total());
}

// Reads its terms from the row, so they must be set before the call. With a plan that isn't found
// the principal counts as 0, and PrincipalAmount is overwritten with that.
void AddLoanLateFee(NamedValues& loan, QDate firstUnpaid)
{
    const plans::TDMPlan* plan = plans::FindPlan(loan.Int("PlanInternalNo"));
    const QDate due = loan.Date("DueDate"), paidOn = std::max(due, Today());
    // A principal above 0 also proves that the plan was found, so `plan` isn't used below when it
    // is null.
    const Money pending = loan.Amount("InterestAmount"), principal = plan ? loan.Amount("PrincipalAmount") : Money(),
                lateFee = plans::CalcLoanLateFee({.PlanInternalNo = loan.Int("PlanInternalNo"),
                                                  .DOC = loan.Date("DOC"),
                                                  .LoanDate = loan.Date("LoanDate"),
                                                  .GrantedOn = loan.Date("GrantedOn"),
                                                  .FirstDue = firstUnpaid,
                                                  .Count = loan.Int("NoOfInterestPending"),
                                                  .Principal = principal,
                                                  .Amount = pending},
                                                 paidOn),
                sinceDue = principal > 0 ? plan->CalcLoanInterest(loan.Date("DOC"), loan.Date("LoanDate"), due.addMonths(6), paidOn, principal,
                                                                  loan.Date("GrantedOn"))
                                         : Money();
    loan.SetAmount("PrincipalAmount", principal);
    loan.SetAmount("LateFee", lateFee);
    // With 500 of pending interest, a late fee of 20, a principal of 10,000 and 100 of interest
    // since the due, this is 10,620.
    loan.SetAmount("NetDueAmount", pending + lateFee + principal + sinceDue);
}

// A debit found for the row takes precedence over the arrears reckoned from its dates, and then
// also decides FUP and DueDate.
bool AddPremiumFigures(NamedValues& row, bool alone)
{
    // True for a column that the list has but left empty. One that the list doesn't have is not
    // filled.
    const auto lacks = [&](const char* column) { return row.Knows(column) && row.Value(column).isNull(); };
    // Both are read here because FUP and DueDate are rewritten further down.
    const QDate due = row.Date("DueDate"), firstUnpaid = row.Date("FUP");
    plans::Arrears debit;
    if (lacks("ECSDate") && due.isValid() && (row.Knows("PolicyNo") ? IsPaidByBank(row.Text("PolicyNo"), due) : row.Text("Mode") == "E")) {
        const QDate day = GetDebitDay(row.Text("PolicyNo"), due);
        row.Set("ECSDate", day);
        debit = GetDebit(row, day);
    }
    if (!row.KnowsAll({"PlanInternalNo", "DOC", "FUP", "PremiumPayiTerm", "DueDate", "ActualPremium", "Mode"})) return true;
    const plans::UnpaidPolicy policy = PolicyOf(row);
    // A policy rebuilt from the row has no status, so only a stored one can be found to be over.
    if (!policy.Status.isEmpty() && policy.IsOver(Today())) return false;
    plans::Arrears owed = debit;
    if (!debit.Count) {
        owed = plans::GetArrears(policy, std::max(due, firstUnpaid));
        // Dues of 10 January, February and March, with a DueDate of 10 March, give three up to
        // that day and two up to the day before. The difference is March's alone.
        if (alone)
            owed = owed.Since(plans::GetArrears(policy, due.addDays(-1)));
        else if (const int key = row.Int("PolicyPropInternalNo"))
            if (const auto shares = PremiumPayers({key}).Divide(key, policy, owed); shares.size() > 1) owed = shares.back().owed;
    }
    if (alone) row.Set("FUP", due);
    if (owed.Count && !alone) row.Set("FUP", owed.Dues.front().Date);
    if (debit.Count) {
        // The debit's own dates come last, so they replace a FUP that was set just above.
        row.Set("FUP", debit.Dues.front().Date);
        row.Set("DueDate", debit.Dues.back().Date);
    }
    // Each group of columns hangs on its leading one: if that already has a value, its companions
    // stay as they are, too.
    if (lacks("PremiumWithTax")) {
        row.SetAmount("PremiumWithTax",
                      owed.Dues.empty() ? row.Amount("ActualPremium") : owed.Dues.back().Premium + RoundAmount(owed.Dues.back().ServiceTax));
        row.SetAmount("PremiumGST", owed.ServiceTax);
    }
    if (lacks("LateFee")) {
        row.SetAmount("LateFee", owed.LateFee);
        row.SetAmount("LateFeeGST", owed.LateFeeServiceTax);
        row.Set("NoOfPremiumPending", owed.Count);
    }
    if (!lacks("NetPremium")) return true;
    row.SetAmount("TotalPremiumWithoutTax", owed.Premiums);
    row.SetAmount("TotalGST", owed.ServiceTax + owed.LateFeeServiceTax);
    row.SetAmount("NetPremium", owed.Total());
    return true;
}

void AddLoanFigures(NamedValues& row, bool alone)
{
    if (!row.KnowsAll({"PolicyPropInternalNo", "DueDate", "NetDueAmount"})) return;
    const int policy = row.Int("PolicyPropInternalNo");
    const QDate due = row.Date("DueDate");
    PendingInterest pending = GetPendingLoanInterest(policy, due);
    if (alone) {
        const PendingInterest before = GetPendingLoanInterest(policy, due.addDays(-1));
        // With three instalments pending up to the due date and two up to the day before, one is
        // left, and its first unpaid date is the due date itself.
        pending = {pending.Count - before.Count, due, pending.Amount - before.Amount};
    }
    QSqlQuery terms = Db().Run("select p.PlanInternalNo, t.Date, " + ledger::GrantedOn("p", ":due") +
                                   " from PolicyProposal as p join InsuranceTransaction as t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                                   "where p.PolicyPropInternalNo = :policy",
                               {{"policy", policy}, {"due", due}});
    // Without the policy's terms nothing has been written yet, and the row stays as it was.
    if (!terms.next()) return;
    row.Set("PlanInternalNo", terms.value(0));
    row.Set("DOC", Normal(Type::Date, terms.value(1)));
    row.Set("LoanDate", GetLoanDateOnDate(policy, due));
    row.Set("GrantedOn", Normal(Type::Date, terms.value(2)));
    row.SetAmount("PrincipalAmount", GetLoanAmountOnDate(policy, due));
    row.SetAmount("InterestAmount", pending.Amount);
    row.Set("NoOfInterestPending", pending.Count);
    row.Set("FULI", pending.FULI);
    // Must come last, since it reads the columns set above.
    AddLoanLateFee(row, pending.FULI);
}

bool AddMaturityAmount(NamedValues& row)
{
    // A list without these columns gives no ground to drop the row, hence true.
    if (!row.KnowsAll({"PolicyPropInternalNo", "MaturityDate", "MaturityAmount"})) return true;
    const int policy = row.Int("PolicyPropInternalNo");
    const Figure amount = PaidOn(policy, row.Date("MaturityDate"));
    // Missing rates put a text in place of the amount, so whoever reads this column must be ready
    // for both.
    amount.LacksRates() ? row.Set("MaturityAmount", notAvailable) : row.SetAmount("MaturityAmount", *amount);
    QSqlQuery found = Db().Run("select p.AnnuityMode from PolicyProposal as p join InsuranceTransaction as t on "
                               "t.TransactionInternalNo = p.PolicyPropInternalNo where p.PolicyPropInternalNo = :policy and "
                               "(p.MaturesOn is not null or p.FundEndsOn is null)",
                               {{"policy", policy}});
    // Leaves out a policy that has a FundEndsOn but no MaturesOn.
    if (!found.next()) return false;
    row.Set("IsPension", amount.isPension);
    row.Set("AnnuityMode", found.value(0));
    return !amount.IsNothing();
}

}
