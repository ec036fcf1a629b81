#include "core/Modes.h"
#include "ledger/Follow.h"
#include "ledger/Loans.h"
#include "ledger/TermsHeld.h"
#include "plans/Plan.h"
#include "platform/data/SqlFunctions.h"

namespace ledger {
namespace {
const QString owner = "PolicyPropInternalNo";

bool ChangesTerms(Row conversion)
{
    const auto columns = {"PlanInternalNo", "Term", "PremiumPayingTerm", "Mode", "SumAssured", "Premium"};
    const bool changesCover = !conversion.Value("AccidentAmount").isNull();    // 0 ends it.
    return changesCover || std::ranges::any_of(columns, [&](const char* column) { return conversion.Has(column); });
}

// The first premium of a confirmed policy was paid with its proposal, and its dues begin with the second one unless somebody has typed another first
// unpaid premium. The agent has deposited those that are paid, so it is known how many they are: they keep their numbers, else one would be asked for
// again, or never. Half a year and more is a slip in the year. An imported file tells the first unpaid premium, too.
bool KeepNumbers(Database& db, int policy, const QString& mode, QDate before, QDate now)
{
    constexpr int halfYear = 182;
    const Values key{{"policy", policy}};
    return std::abs(before.daysTo(now)) <= halfYear && GetModeMonths(mode) &&
           db.Int("select count(*) from Proposal where PolicyPropInternalNo = :policy and DepositDate is not null", key) &&
           !db.Int("select count(*) from PremiumDeposit where PolicyPropInternalNo = :policy and PaidWhenDue = 1", key) &&
           db.Date("select min(DueDate) from PremiumDue where PolicyPropInternalNo = :policy", key) == AddOneInstalment(mode, before);
}

// Those that fell due between the policy's anniversaries, as after a change of mode, stay there.
QDate Moved(QDate due, QDate before, QDate now, const TermsHeld& held, bool keepsNumber)
{
    const QString own = held.On(due).mode == "P" ? held.First().mode : held.On(due).mode;
    return MovedIn(IsDueIn(own, due, before) ? own : "M", due, before, now, keepsNumber);
}

// The interest on loans falls due on the half-yearly dates of the policy. A first due that was proposed is proposed anew, as on a policy that was
// entered rightly at once, and the receipts follow. Another date or sum was typed from the insurer's paper.
void MoveInterest(Database& db, int policy, QDate before, QDate now)
{
    const QString firstDue = "FirstUnpaidLoanInstallmentDate";
    Belongings loans(db, "Loan", owner, {policy}), deposits(db, "InterestPayment", owner, {policy});
    if (!loans.Count()) return;
    const auto moved = [&](QDate due) { return due.isValid() && IsDueIn("H", due, before) ? MovedIn("H", due, before, now) : due; };
    const plans::TDMPlan* plan = plans::FindPlan(ReadTermsOfLife(db, {policy}).value(policy).PlanInternalNo);
    const LoanPapers papers = LoanPapersOf(loans.Rows(), deposits.Rows());
    LoanPapers corrected = papers;
    for (auto& [place, terms] : corrected.loans) {
        const Lent wrong{plan, before, place.day, terms.amount, terms.grantedOn}, right{plan, now, place.day, terms.amount, terms.grantedOn};
        const QDate due = terms.firstDue;
        const bool isProposed = std::abs(wrong.FirstDue(papers.PaidUpTo(place)).daysTo(due)) <= 3;
        terms.firstDue = isProposed || moved(due) <= place.day ? right.FirstDue(corrected.PaidUpTo(place)) : moved(due);
        // A deposit tells what it has left of the loan.
        for (const Row& row : {loans.Find({{"LoanInternalNo", place.document}}), deposits.Find({{"InterestPaymentInternalNo", place.document}})}) {
            if (!row) continue;
            if (row.Amount("FirstInstallment") == wrong.InterestOn(due)) row["FirstInstallment"] = right.InterestOn(terms.firstDue);
            if (row.Amount("RemainingInstallment") == wrong.InterestOn(due.addMonths(6)))
                row["RemainingInstallment"] = right.InterestOn(terms.firstDue.addMonths(6));
            row[firstDue] = terms.firstDue;
        }
    }
    Write(db, {&loans, &deposits});
}
}

// Where the premium of a day falls due once the policy has begun on another one. The first unpaid premium was typed from the insurer's paper, so
// premiums stay near their days and don't keep their numbers: a corrected year would else count as paid, or as open. All skip the same number of
// instalments, so that they come back when a slip is put right.
QDate MovedIn(const QString& mode, QDate due, QDate before, QDate now, bool keepsNumber)
{
    if (!GetModeMonths(mode)) return due;
    return now.addMonths(MonthsBetween(before, GetNearestDueDate(mode, before, due)) - (keepsNumber ? 0 : MonthsSkipped(mode, before, now)));
}

// A February may have cut its day.
bool IsDueIn(const QString& mode, QDate due, QDate commencement) { return std::abs(GetNearestDueDate(mode, commencement, due).daysTo(due)) <= 3; }

int MonthsSkipped(const QString& mode, QDate before, QDate now)
{
    const int months = GetModeMonths(mode);
    return months ? months * int(std::round(double(before.daysTo(now)) / (months * 365.25 / 12))) : 0;
}

void FollowCommencement(Database& db, Row header, Row written)
{
    const int policy = header.Int("TransactionInternalNo");
    const QDate before = header.Before("Date").toDate(), now = header.Date("Date");
    if (!before.isValid() || !now.isValid()) return;
    const TermsHeld held = ReadTerms(db, {policy}).value(policy);
    const bool keepNumbers = KeepNumbers(db, policy, held.First().mode, before, now);
    const auto moved = [&](QDate due) { return Moved(due, before, now, held, keepNumbers); };
    const auto move = [&](Row row, const char* column) {
        if (row.Has(column)) row[column] = moved(row.Date(column));
    };
    const auto isRight = [&](const char* column) { return written && Touched(written, Name(column)); };
    Belongings policies(db, "PolicyProposal", owner, {policy}), dues(db, "PremiumDue", owner, {policy}),
        conversions(db, "Conversion", owner, {policy}), lines(db, "CommissionDetail", owner, {policy}),
        recoveries(db, "CommissionRecovery", owner, {policy});
    for (const Row& row : policies.Rows()) {
        if (!isRight("LastUnPaidPremium")) move(row, "LastUnPaidPremium");
        // A later premium begins with a certain year of the policy.
        if (row.Has("Premium2DOC") && !isRight("Premium2DOC")) row["Premium2DOC"] = now.addMonths(MonthsBetween(before, row.Date("Premium2DOC")));
    }
    QDate owed;    // The first premium is never waived, so one that comes to stand in its place or before it is owed again.
    for (const Row& row : dues.Rows()) {
        const bool isWaived = row.Has("AdjustAmount") && !row.Has("PremiumDepositInternalNo") && row.Date("DueDate") > before;
        move(row, "DueDate");
        if (!isWaived || row.Date("DueDate") > now) continue;
        row["AdjustAmount"] = Money();
        if (!owed.isValid()) owed = row.Date("DueDate");
    }
    if (owed.isValid() && !isRight("LastUnPaidPremium")) policies.At(0)["LastUnPaidPremium"] = owed;
    for (const Row& row : conversions.Rows()) {
        const QDate from = row.Date("ApplicableFrom");
        const bool isOnDue = IsDueIn("M", from, before) && (row.Has("Mode") || held.On(from).mode != "P");    // Else it came on any day.
        if (ChangesTerms(row) && isOnDue) {
            move(row, "ApplicableFrom");
            db.Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = :key",
                   {{"day", row.Date("ApplicableFrom")}, {"key", row.Value("ConversionInternalNo")}});
        }
    }
    Belongings claims(db, "Maturity", owner, {policy});
    for (const Row& row : claims.Rows())    // A maturity is claimed as of the day on which it falls due.
        if (const QDate day = row.Date("Date"); row.Text("MaturityType") == "MA" && day == before.addYears(day.year() - before.year()))
            db.Run("update InsuranceTransaction set Date = :day where TransactionInternalNo = :key",
                   {{"day", now.addYears(day.year() - before.year())}, {"key", row.Value("MaturityInternalNo")}});
    // A commission line of the former commencement is for the first premium, and goes with it, also into another year. But 01/06/2024 may have been
    // put right to 01/06/2023, and a bill of June 2024 has the line: that is for the second premium, which still falls due then. So the date of the
    // bill tells. There is no second one after a single premium.
    const auto isLater = [&](Row line) {
        if (held.First().mode == "P") return false;
        const QDate billed =
            db.Date("select ReceivedOn from Commission where CommissionInternalNo = :key", {{"key", line.Value("CommissionInternalNo")}});
        return billed.isValid() && std::abs(billed.daysTo(before)) < std::abs(billed.daysTo(now)) && moved(before) >= now;
    };
    const bool hasFirst = std::ranges::any_of(lines.Rows(), [&](const Row& line) {
        const QDate due = line.Date("DueDate");
        return due != before && moved(due) == now;
    });
    for (RecordSet* set : {static_cast<RecordSet*>(&lines), static_cast<RecordSet*>(&recoveries)})
        for (const Row& row : set->Rows()) {
            if (row.Date("DueDate") == before && !hasFirst && !isLater(row))
                row["DueDate"] = now;
            else
                move(row, "DueDate");
        }
    Write(db, {&policies, &dues, &conversions, &lines, &recoveries});
    MoveInterest(db, policy, before, now);
}

void MoveCommissionToDues(Database& db, const Keys& policies)
{
    if (policies.empty()) return;
    const QString due = "(select min(d.DueDate) from PremiumDue as d where d.PolicyPropInternalNo = x.PolicyPropInternalNo and ";
    for (const QString table : {"CommissionDetail", "CommissionRecovery"})
        db.Run("update " + table + " as x set DueDate = coalesce(" + due + "d.DueDate = x.DueDate), " + due +
                   "abs(DaysBetween(d.DueDate, x.DueDate)) <= 3), x.DueDate) where x.PolicyPropInternalNo in (:policies)",
               {{"policies", List(policies)}});
    db.Tell({"CommissionDetail.DueDate", "CommissionRecovery.DueDate"});
}

}
