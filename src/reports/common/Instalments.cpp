/*
 * Lists the instalments of policies within a range of dates, partly from rows in PremiumDue and
 * partly worked out from the terms. The constructor reads terms, dues and end dates for all
 * policies together; Of then assembles the list of one of them: instalments projected up to the
 * first posted month, the posted ones, for some policies those after the last, and finally the cut
 * at the policy's end. FirstPremiums separately finds the premium a policy began with.
 */
#include "reports/common/Instalments.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/PolicyStatus.h"
#include "plans/premium/Arrears.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace reports {
namespace {
// These stand in for a missing limit; `latest` also serves as the first posted month of a policy
// without rows.
const QDate earliest(1900, 1, 1), latest(9999, 1, 1);

QDate DateAt(const QSqlQuery& row, int column) { return Normal(Type::Date, row.value(column)).toDate(); }
Money AmountAt(const QSqlQuery& row, int column) { return Normal(Type::Money, row.value(column)).value<Money>(); }
QDate FirstOfMonth(QDate date) { return date.addDays(1 - date.day()); }
}

Instalments::Instalments(const std::vector<Row>& policies, QDate first, QDate last)
    : from(first.isValid() ? first : earliest), to(last.isValid() ? last : latest),
      terms(ledger::ReadTerms(Db(), KeysOf(policies, "PolicyPropInternalNo")))
{
    const std::pair<QString, QVariant> keys{"policies", KeysOf(policies, "PolicyPropInternalNo")};
    const QString ofThese = " where PolicyPropInternalNo in (:policies) ";
    // One by one the index has these dates at hand. Grouped, all dues would be read.
    const QString ofPolicy = "(DueDate) from PremiumDue as d where d.PolicyPropInternalNo = p.PolicyPropInternalNo)";
    // The span ignores the range and includes waived dues. Otherwise Of would project instalments
    // into months that do have rows.
    QSqlQuery span =
        Db().Run("select PolicyPropInternalNo, (select min" + ofPolicy + ", (select max" + ofPolicy + " from PolicyProposal as p" + ofThese, {keys});
    while (span.next()) posted[span.value(0).toInt()] = {DateAt(span, 1), DateAt(span, 2), {}};

    QSqlQuery due =
        Db().Run("select PolicyPropInternalNo, DueDate, PremiumAmount, AdjustAmount, ServiceTax, PremiumDepositInternalNo from PremiumDue" + ofThese +
                     "and DueDate between :from and :to and not " + IsWaived("PremiumDue") + " order by PolicyPropInternalNo, DueDate",
                 {keys, {"from", from}, {"to", to}});
    while (due.next()) {
        const Money premium = AmountAt(due, 2);
        // A due is paid once the adjusted amount reaches the premium: 500 of 500 is, 499 is not.
        // The empty member is for the terms, which Of fills in.
        posted[due.value(0).toInt()].dues.push_back(
            {DateAt(due, 1), premium, {}, AmountAt(due, 4), true, AmountAt(due, 3) >= premium, !due.value(5).isNull()});
    }

    const auto end = [this](QSqlQuery& found) {    // The first of these has ended it.
        while (found.next()) {
            QDate& day = ended[found.value(0).toInt()];
            if (const QDate other = DateAt(found, 1); !day.isValid() || other < day) day = other;
        }
    };
    // A policy that has ended was asked for premiums until then. Of others nothing is asked once what lies open can't be paid any more.
    const QString hasEnded = "p.PolicyStatus in ('M', 'C', 'S')", unpaid = "p.LastUnPaidPremium";
    // An ended policy whose FundEndsOn is still to come gives no row here.
    QSqlQuery over = Db().Run("select PolicyPropInternalNo, case when " + hasEnded + " then p.FundEndsOn else " + unpaid +
                                  " end from PolicyProposal as p join InsuranceTransaction as t on TransactionInternalNo = PolicyPropInternalNo" +
                                  ofThese + "and case when " + hasEnded + " then p.FundEndsOn <= :today else " + unpaid + " is not null and not (" +
                                  plans::CanBePaid(unpaid) + ") end",
                              {keys, {"today", Today()}});
    end(over);
    QSqlQuery death = Db().Run("select PolicyPropInternalNo, EndedOn from PolicyProposal" + ofThese + "and EndedOn is not null", {keys});
    end(death);
    QSqlQuery claim = Db().Run("select PolicyPropInternalNo, min(Date) from Maturity join InsuranceTransaction on TransactionInternalNo = "
                               "MaturityInternalNo" +
                                   ofThese + "and " + ClosesPolicy("Maturity") + " group by PolicyPropInternalNo",
                               {keys});
    // The earliest date of the three queries stays: with 1 May from the first and 10 April from a
    // claim, the policy ends on 10 April.
    end(claim);
}

std::vector<Instalment> Instalments::Of(Row policy) const
{
    static const Posted none;
    const auto found = posted.constFind(policy.Int("PolicyPropInternalNo"));
    const Posted& rows = found == posted.constEnd() ? none : *found;
    std::vector<Instalment> all;
    all.reserve(rows.dues.size() + 1);
    const ledger::TermsHeld& held = TermsOf(policy);
    // If the first row is due on 15 March, projecting stops before 1 March, so March isn't listed
    // twice.
    const QDate firstPosted = rows.first.isValid() ? FirstOfMonth(rows.first) : latest;
    // Project takes mode and paying years from the first day of its stretch, so each change of
    // terms needs a stretch of its own. The loop relies on ChangeAfter giving a day later than
    // `start`.
    for (QDate start = earliest, next; start < firstPosted; start = next) {
        const QDate change = held.ChangeAfter(start);
        next = change.isValid() ? std::min(change, firstPosted) : firstPosted;
        Project(policy, held, start, next, true, all);
    }
    for (Instalment due : rows.dues) {
        due.terms = held.On(due.date);
        all.push_back(due);
    }
    // The rows of a converted policy reach to its end, on terms that may not stand on the policy yet.
    if (rows.last.isValid() && !held.HaveChanged()) Project(policy, held, FirstOfMonth(rows.last).addMonths(1), latest, false, all);
    // An instalment on the end date itself is dropped too. Only posted ones that were paid outlast
    // the end.
    if (const QDate end = ended.value(policy.Int("PolicyPropInternalNo")); end.isValid())
        std::erase_if(all, [end](const Instalment& due) { return due.date >= end && !(due.isPosted && due.isPaid); });
    return all;
}

// Adds the instalments from `start` on and before `before`, in the mode and for the years that held on the first of these days.
void Instalments::Project(Row policy, const ledger::TermsHeld& held, QDate start, QDate before, bool paid, std::vector<Instalment>& into) const
{
    const QDate doc = policy.Date("DOC");
    const ledger::Terms& then = held.On(start);
    const int months = GetModeMonths(then.mode), count = GetInstalmentsInYears(then.mode, then.payingYears);
    // A mode without months between instalments has nothing to project, and the division below
    // needs a number other than zero.
    if (!months) return;
    // This comes after the terms were looked up, since they must be those of the stretch's first
    // day, not of the report's.
    start = std::max(start, from);
    // The division rounds down, so the first date can lie before `start` and is skipped below.
    // Quarterly from 15 January 2020 with a start of 1 June 2021, it begins at number 5, 15 April
    // 2021, and the first one added is 15 July.
    for (int i = GetMonthsBetween(false, doc, start) / months; i < count; ++i) {
        // Counting from DOC each time keeps the day: monthly from 31 January gives 28 February and
        // then 31 March again.
        const QDate date = doc.addMonths(i * months);
        if (date > to || date >= before) return;
        if (date >= start) into.push_back({.date = date, .premium = held.PremiumOn(date), .terms = held.On(date), .isPaid = paid});
    }
}

// The terms of all policies with a first PolicyPeriod are read at once, so one object can serve a
// whole list.
FirstPremiums::FirstPremiums()
{
    Query query;
    converted =
        ledger::ReadTerms(Db(), KeysOf(query.Rows("select PolicyPropInternalNo from PolicyPeriod where PeriodNo = 1"), "PolicyPropInternalNo"));
}

Money FirstPremiums::Of(Row policy) const
{
    const auto terms = converted.constFind(policy.Int("PolicyPropInternalNo"));
    // Such a policy's premium is taken from its first terms as of DOC; for others the row's own
    // Premium is used.
    return terms == converted.constEnd() ? policy.Amount("Premium") : terms->First().PremiumOn(policy.Date("DOC"));
}

}
