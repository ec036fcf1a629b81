#include "ledger/Schedule.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "platform/data/Dates.h"

namespace ledger {
namespace {
// Walks along the instalments of a policy. Its entries pay them or change what comes.
class Walk {
public:
    Walk(const Policy& policy, const TaxRate& tax) : policy(policy), tax(tax), periods{{policy.opening, policy.terms}}
    {
        if (policy.terms.mode == "P") {
            Add(policy.commencement, {});
            made.dues.back().paid = made.dues.back().amount;
        } else {
            MoveTo(policy.opening);
            paidUpTo = policy.opening;
        }
    }

    // A policy without dues keeps its date, whatever it is turned into: nothing else could tell it when that is undone.
    Schedule Result()
    {
        for (const Entry& entry : policy.entries) entry.IsConversion() ? Convert(entry) : entry.IsWaiver() ? Waive(entry) : Pay(entry);
        const bool hasNone = made.dues.empty() && !open.isValid() && paidUpTo.isValid();
        made.firstUnpaid = hasNone ? paidUpTo : FirstUnpaid();
        made.inForce = at;
        while (open.isValid()) Take({});
        made.periods = std::move(periods);
        return made;
    }

private:
    const Terms& Now() const { return periods[at].terms; }

    QDate FirstUnpaid() const
    {
        if (open.isValid()) return open;
        if (Now().mode == "P") return made.dues.empty() ? policy.opening : QDate();
        if (!GetModeMonths(Now().mode)) return policy.opening;
        return policy.commencement.addYears(Now().payingYears);
    }

    // The next instalment falls on a date, which the one before it covers up to then: other terms that begin meanwhile hold from there. A change
    // within the month of an instalment takes that one along, as days cut at a month's end would else leave two in one month. Where all is paid,
    // only terms with more instalments bring another one: a single premium doesn't fall due for what was paid before.
    void Approach(QDate next)
    {
        const auto together = [](QDate a, QDate b) { return a.year() == b.year() && a.month() == b.month(); };
        while (at + 1 < periods.size()) {
            const QDate change = periods[at + 1].from;
            const Terms& terms = periods[at + 1].terms;
            const bool isPaid = !next.isValid() || Ended(next);
            if (!isPaid && next < change && !together(next, change)) break;
            if (isPaid) next = terms.mode == "P" ? QDate() : change;
            ++at;
            if (next.isValid()) periods[at].from = next;
        }
        open = next.isValid() && !Ended(next) ? next : QDate();
    }

    // The next instalment that somebody owes falls on a date or later: those that are waived on the way count as paid.
    void MoveTo(QDate next)
    {
        Approach(next);
        while (open.isValid() && IsWaived(open)) {
            Add(open, {});
            made.dues.back().paid = made.dues.back().amount;
            paidUpTo = Following();
            Approach(paidUpTo);
        }
    }

    // A claim may bear the day of its cheque: what fell due in the half year before it went unpaid because of the death. Where a premium is owed for
    // longer, the rider had lapsed with the policy; without the first premium there was none.
    bool IsWaived(QDate due) const
    {
        return waiver.IsWaiver() && !owes && due > policy.commencement && due.addMonths(6) >= waiver.waivedFrom && due < waiver.waivedUntil;
    }

    // A first date some days off the policy's own is forgiven.
    bool Ended(QDate date) const
    {
        const QString& mode = Now().mode;
        return !GetModeMonths(mode) || (mode != "P" && IsAfterLastPremium(Now().payingYears, mode, policy.commencement, date));
    }

    void Add(QDate date, const Entry& deposit)
    {
        Terms terms = Now();
        const Money amount = terms.PremiumOn(date);
        made.dues.push_back({date, amount, deposit.key ? amount : Money(), deposit.key, deposit.detail, tax(terms, date)});
    }

    QDate Following() const { return Now().mode == "P" ? QDate() : AddOneInstalment(Now().mode, open); }

    void Take(const Entry& deposit)
    {
        Add(open, deposit);
        const QDate next = Following();
        if (deposit.key)
            paidUpTo = next;
        else
            owes = true;
        MoveTo(next);
    }

    void Waive(const Entry& entry)
    {
        waiver = entry;
        if (open.isValid()) MoveTo(open);
    }

    void Pay(const Entry& deposit)
    {
        for (int left = deposit.instalments; left > 0 && open.isValid(); --left) Take(deposit);
    }

    // A second premium that was still to come was meant for the mode before, and ends with it where the new one falls due more or less often.
    static bool EndsSecondPremium(const Terms& t, const Entry& entry)
    {
        const QString mode = entry.mode.value_or(t.mode);
        const bool isAsOften = (mode == "P") == (t.mode == "P") && GetModeMonths(mode) == GetModeMonths(t.mode);
        return !isAsOften && !t.HasSecondPremium(entry.from);
    }

    // One that is still to come grows and shrinks with the first one of its mode.
    static Money SecondPremiumAfter(const Terms& t, const Entry& entry)
    {
        if (EndsSecondPremium(t, entry)) return entry.premium2;
        const bool isOther = entry.premium && *entry.premium != t.premium && t.premium > 0 && entry.mode.value_or(t.mode) == t.mode;
        return isOther && !t.HasSecondPremium(entry.from) ? RoundAmount(Money::MulDiv(t.premium2, *entry.premium, t.premium)) : t.premium2;
    }

    static Terms Changed(Terms t, const Entry& entry)
    {
        t.premium2 = SecondPremiumAfter(t, entry);
        t.plan = entry.plan.value_or(t.plan);
        t.term = entry.term.value_or(t.term);
        t.payingYears = entry.payingYears.value_or(t.payingYears);
        t.mode = entry.mode.value_or(t.mode);
        t.sumAssured = entry.sumAssured.value_or(t.sumAssured);
        t.accidentAmount = entry.accidentAmount.value_or(t.accidentAmount);
        if (entry.premium) t.PremiumOn(entry.from) = *entry.premium;
        return t;
    }

    // What is paid stays as it is. A conversion that leaves the terms as they are, such as one of the nominee, moves no instalment.
    void Convert(const Entry& entry)
    {
        const QDate from = std::max({entry.from, FirstUnpaid(), open.isValid() ? open : paidUpTo});
        auto period = std::find_if(periods.begin() + qsizetype(at) + 1, periods.end(), [&](const Period& one) { return one.from > from; });
        const Terms before = (period - 1)->terms;
        made.before.push_back(before);
        if (Changed(before, entry) != before) period = periods.insert(period, {from, before});
        for (; period != periods.end(); ++period) period->terms = Changed(period->terms, entry);
        // Where a later change brings nothing new any more, the instalments go on.
        for (size_t i = periods.size() - 1; i > at + 1; --i)
            if (periods[i].terms == periods[i - 1].terms) periods.erase(periods.begin() + qsizetype(i));
        MoveTo(open);
    }

    const Policy& policy;
    const TaxRate& tax;
    std::vector<Period> periods;
    size_t at = 0;
    QDate open;           // the first unpaid instalment
    QDate paidUpTo;       // also where no instalment falls due any more
    bool owes = false;    // An instalment has gone by that nothing has paid.
    Entry waiver;
    Schedule made;
};
}

Schedule MakeSchedule(const Policy& policy, const TaxRate& tax) { return Walk(policy, tax).Result(); }

bool IsCollected(const QString& mode) { return mode == "E" || mode == "S"; }
bool SaysWhoPays(const QString& mode) { return GetModeMonths(mode) == 1; }

bool KeepsEcs(bool ecs, const QString& mode, const QString& other)
{
    if (other == mode) return ecs;
    return SaysWhoPays(other) ? IsCollected(other) : ecs && !SaysWhoPays(mode);
}

QDate OpeningDate(const std::vector<Due>& stored, bool hasDeposits, QDate entered, QDate commencement, const QString& mode)
{
    const auto counts = [&](const Due& due) {
        return due.deposit || due.paid < due.amount || due.IsWaived(commencement);
    };    // a single premium doesn't
    const auto first = std::ranges::find_if(stored, counts);
    // Nobody can enter another date once there are deposits; after the last one is deleted its dues still tell that it was there.
    const bool typed = entered.isValid() && !hasDeposits && std::ranges::none_of(stored, [](const Due& due) { return due.deposit; });
    if (typed) return entered;
    if (first != stored.end()) return first->date;
    return entered.isValid() ? entered : AddOneInstalment(mode, commencement);
}

}
