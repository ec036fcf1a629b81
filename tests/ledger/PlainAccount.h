#pragma once
#include <QDate>
#include <QStringList>
#include <algorithm>
#include <cmath>
#include <map>
#include <utility>
#include <vector>

// What the papers of a policy come to, reckoned as with pencil and paper: the sheet is written anew from the first paper to the last, in
// the order in which they were saved. It shares nothing with the ledger, which is held against it.
namespace plain {

inline bool IsOneMonth(QDate a, QDate b) { return a.year() == b.year() && a.month() == b.month(); }

struct Terms {
    char mode = 'Y';
    int term = 0, years = 0;       // how long the policy runs, and how long premiums are paid
    int premium = 0, later = 0;    // `later` is paid from `laterFrom` on
    QDate laterFrom{};

    int Months() const { return mode == 'Y' ? 12 : mode == 'H' ? 6 : mode == 'Q' ? 3 : 1; }
    bool IsLater(QDate day) const { return later && (day >= laterFrom || IsOneMonth(day, laterFrom)); }
    int On(QDate due) const { return IsLater(due) ? later : premium; }
    int Sold() const { return sold ? sold : years; }
    bool operator==(const Terms&) const = default;

    int sold = 0;    // The paying years before a conversion to a single premium for the rest, which names 1. Benefits go on by them.
};

// A document as it was entered. What a conversion leaves at 0 stays as it was.
struct Paper {
    enum Kind { Deposit, Conversion, Loan, Repayment, Claim, Return } kind;
    int key = 0;    // of a return, that of the deposit whose cheque came back
    QDate date{};
    int instalments = 0;
    bool isReturned = false;    // the deposit's cheque came back
    bool isTold = false;        // by the insurer, not entered by hand
    char mode = 0;
    int term = 0, years = 0, premium = 0;
    int amount = 0;                   // lent, or repaid
    QDate firstInterest{};            // of the loan, or of what a repayment leaves of it
    std::vector<QDate> interest{};    // the dues that the instalments of a repayment have paid: see PayInterest
    QString claim{};
};

struct Policy {
    QDate begun{}, firstUnpaid{};
    Terms terms{};
    std::vector<Paper> papers{};    // in the order of their saves
};

struct Premium {
    QDate due;
    int amount;
    Terms terms;
    int paidBy = 0;
};

// The day nearest to this one on which a premium falls due when the policy has begun on another day than was entered.
inline QDate Nearest(QDate day, QDate begun, int months)
{
    QDate nearest = begun;
    for (int i = -1200 / months; i <= 1200 / months; ++i)
        if (const QDate due = begun.addMonths(i * months); std::abs(due.daysTo(day)) < std::abs(nearest.daysTo(day))) nearest = due;
    return nearest;
}

// When interest first falls due on what a paper lends, or leaves of a loan: on the policy's next half-yearly date after that day and after the
// interest that is paid by then.
inline QDate FirstInterest(const std::vector<Paper>& papers, QDate begun, const Paper& lent)
{
    QDate from = lent.date;
    const auto skipPaid = [&](const Paper& paper) {
        for (const QDate due : paper.interest)
            if (paper.date <= lent.date) from = std::max(from, Nearest(due, begun, 6));
    };
    std::ranges::for_each(papers, skipPaid);
    skipPaid(lent);
    QDate due = Nearest(from, begun, 6);
    while (due <= from) due = Nearest(due.addMonths(6), begun, 6);
    return due;
}

// Once the policy has begun on another day, paid interest stays near its day. Else it first falls due as on a policy that has begun there at once,
// unless another date was typed from the insurer's paper.
inline void MoveInterest(Policy& policy, QDate before)
{
    const auto isNear = [](QDate a, QDate b) { return std::abs(a.daysTo(b)) <= 3; };
    const auto moved = [&](QDate day) {
        const QDate due = Nearest(day, before, 6);
        return isNear(due, day) ? Nearest(due, policy.begun, 6) : day;
    };
    const std::vector<Paper> papers = policy.papers;
    for (Paper& paper : policy.papers)
        for (QDate& due : paper.interest) due = moved(due);
    for (size_t i = 0; i < papers.size(); ++i) {
        const QDate due = papers[i].firstInterest;
        if (!due.isValid()) continue;
        const bool isPaid = std::ranges::any_of(
            papers, [&](const Paper& p) { return std::ranges::any_of(p.interest, [&](QDate paid) { return isNear(paid, due); }); });
        const bool isAnew = moved(due) <= papers[i].date || (!isPaid && isNear(FirstInterest(papers, before, papers[i]), due));
        policy.papers[i].firstInterest = isAnew ? FirstInterest(policy.papers, policy.begun, policy.papers[i]) : moved(due);
    }
}

// What the receipts of a loan have paid, by their days: interest on the loan that ran then, open or due within two months. Where that leaves some
// instalments, they were for the loans before it, and else for what comes next. What was paid before a corrected commencement date stays paid, also
// where nothing falls due any more.
inline void PayInterest(Policy& policy, QDate matures)
{
    std::vector<Paper*> papers;
    for (Paper& paper : policy.papers)
        if (paper.kind == Paper::Loan || paper.kind == Paper::Repayment) papers.push_back(&paper);
    std::ranges::stable_sort(papers, {}, [](const Paper* paper) { return std::pair(paper->date, paper->key); });
    std::vector<std::vector<QDate>> loans;    // the days on which each asks for interest, as long as the policy runs
    int owed = 0;
    for (const Paper* paper : papers) {
        if (!paper->amount) continue;
        owed = paper->kind == Paper::Loan ? paper->amount : owed - paper->amount;
        std::vector<QDate>& dues = loans.emplace_back();
        for (int i = 0; owed && paper->firstInterest.addMonths(6 * i) <= matures; ++i) dues.push_back(paper->firstInterest.addMonths(6 * i));
    }
    std::vector<QDate> paid;
    const auto isIn = [](const std::vector<QDate>& days, QDate day) {
        return std::ranges::any_of(days, [&](QDate d) { return IsOneMonth(d, day); });
    };
    const auto open = [&](size_t loan, QDate last) {
        const auto due = std::ranges::find_if(loans[loan], [&](QDate day) { return day <= last && !isIn(paid, day); });
        return due == loans[loan].end() ? QDate() : *due;
    };
    size_t lent = 0;
    for (Paper* paper : papers) {
        if (paper->kind == Paper::Repayment && lent) {
            std::erase_if(paper->interest, [&](QDate day) { return std::ranges::any_of(loans, [&](const auto& dues) { return isIn(dues, day); }); });
            while (int(paper->interest.size()) < paper->instalments) {
                QDate due;
                for (size_t loan = lent; !due.isValid() && loan > 0; --loan) due = open(loan - 1, paper->date.addMonths(2));
                if (!due.isValid()) due = open(lent - 1, matures);
                if (!due.isValid()) break;
                paper->interest.push_back(due);
                paid.push_back(due);
            }
        }
        lent += paper->amount != 0;
    }
}

inline auto FirstUnpaid(std::vector<Premium>& sheet) { return std::ranges::find(sheet, 0, &Premium::paidBy); }
inline auto AfterLastPaid(std::vector<Premium>& sheet)
{
    return std::find_if(sheet.rbegin(), sheet.rend(), [](const Premium& p) { return p.paidBy != 0; }).base();
}

// One premium after the other, until less than half a period is left.
inline void WriteFrom(std::vector<Premium>& sheet, QDate due, QDate begun, const Terms& terms)
{
    if (terms.mode == 'P') return sheet.push_back({due, terms.premium, terms});
    for (; due.addDays(15 * terms.Months()) <= begun.addYears(terms.years); due = due.addMonths(terms.Months()))
        sheet.push_back({due, terms.On(due), terms});
}

// Gives what they cost.
inline int Pay(std::vector<Premium>& sheet, const Paper& deposit)
{
    int cost = 0;
    for (int i = 0; i < deposit.instalments; ++i)
        if (const auto next = FirstUnpaid(sheet); next != sheet.end()) {
            next->paidBy = deposit.key;
            cost += next->amount;
        }
    return cost;
}

// The insurer names the first unpaid premium: all before it are paid, and none after it, in the order of the deposits.
inline void CloseGaps(std::vector<Premium>& sheet)
{
    std::vector<int> deposits;
    for (Premium& premium : sheet)
        if (const int deposit = std::exchange(premium.paidBy, 0)) deposits.push_back(deposit);
    std::ranges::sort(deposits);
    for (size_t i = 0; i < deposits.size(); ++i) sheet[i].paidBy = deposits[i];
}

// What is paid stays. The premiums from the day of the change on are struck out, and the new ones written in their place. A paper that asks for
// what holds already strikes out nothing.
inline void Change(std::vector<Premium>& sheet, QDate begun, QDate firstUnpaid, Terms& now, const Paper& c)
{
    if (now.mode == 'P' || !(c.mode || c.term || c.years || c.premium)) return;
    const auto unpaid = AfterLastPaid(sheet);
    const QDate end = begun.addYears(now.years),
                paidUpTo = unpaid == sheet.begin() ? firstUnpaid : (unpaid - 1)->due.addMonths((unpaid - 1)->terms.Months());
    const QDate from = std::max(c.date, unpaid != sheet.end() ? unpaid->due : std::max(end, paidUpTo));
    Terms then = now;
    if (c.mode) then.mode = c.mode;
    if (c.term) then.term = c.term;
    if (c.years) then.years = c.years;
    if (c.mode && (c.mode == 'P' || then.Months() != now.Months())) {
        then.premium = c.premium ? c.premium : now.On(c.date);
        then.later = 0;
    } else if (c.premium && now.IsLater(c.date)) {
        then.later = c.premium;
    } else if (c.premium) {    // In the same mode the later one keeps its share of it.
        if (then.mode == now.mode) then.later = int(std::nearbyint(double(now.later) * c.premium / now.premium));
        then.premium = c.premium;
    }
    if (then == now) return;
    then.sold = then.mode == 'P' && then.years == 1 ? now.Sold() : then.years;
    const auto givesWay = std::find_if(unpaid, sheet.end(), [&](const Premium& p) { return p.due >= from || IsOneMonth(p.due, from); });
    const bool hasEnded = givesWay == sheet.end();
    const QDate next = hasEnded ? from : givesWay->due;    // The premium before it covers its whole period.
    sheet.erase(givesWay, sheet.end());
    now = then;
    if (!hasEnded || now.mode != 'P') WriteFrom(sheet, next, begun, now);
}

struct Account {
    std::vector<Premium> premiums;
    Terms latest;
    std::map<int, int> receipts{};    // what each deposit has cost
    // As the policy stands: what is agreed for its first unpaid premium, else what was agreed last.
    Terms Now()
    {
        const auto unpaid = FirstUnpaid(premiums);
        return unpaid == premiums.end() ? latest : unpaid->terms;
    }
    QDate Unpaid()
    {
        const auto unpaid = FirstUnpaid(premiums);
        return unpaid == premiums.end() ? QDate() : unpaid->due;
    }
};

enum class Returned {
    Unused,      // Its premiums were never paid, so later deposits have paid them: what the ledger keeps.
    PaidAnew,    // Later deposits keep the premiums that they were for, and whoever pays next pays those of the cheque: what the receipts tell.
};
inline Account Reckon(const Policy& policy, Returned returned = Returned::Unused)
{
    Account account{{}, policy.terms};
    if (policy.terms.mode == 'P')
        account.premiums.push_back({policy.begun, policy.terms.premium, policy.terms, -1});
    else
        WriteFrom(account.premiums, policy.firstUnpaid, policy.begun, policy.terms);
    for (const Paper& paper : policy.papers) {
        if (paper.isTold) CloseGaps(account.premiums);
        if (paper.kind == Paper::Deposit && (!paper.isReturned || returned == Returned::PaidAnew))
            account.receipts[paper.key] = Pay(account.premiums, paper);
        if (paper.kind == Paper::Return && returned == Returned::PaidAnew)
            for (Premium& premium : account.premiums)
                if (premium.paidBy == paper.key) premium.paidBy = 0;
        if (paper.kind == Paper::Conversion) Change(account.premiums, policy.begun, policy.firstUnpaid, account.latest, paper);
    }
    return account;
}

// For a plan that is paid up after three years, and covered for six months from then on.
inline QString Status(const Policy& policy, QDate today)
{
    const Paper* closing = nullptr;
    for (const Paper& paper : policy.papers)
        if (paper.kind == Paper::Claim && paper.claim != "SB" && (!closing || paper.date < closing->date)) closing = &paper;
    if (closing) return closing->claim == "SU" ? "S" : closing->claim == "MA" ? "M" : "C";
    Account account = Reckon(policy);
    const QDate unpaid = account.Unpaid();
    const Terms now = account.Now();
    if (!unpaid.isValid()) return policy.begun.addYears(now.term) > today ? "F" : "M";
    // A short month has cut the day of a due, but not the months that are counted from it: six after the 30th of April end on the 31st of October.
    const auto after = [&](int months) {
        const QDate day = unpaid.addMonths(months);
        return day.day() < 28 ? day : std::max(day, QDate(day.year(), day.month(), std::min(policy.begun.day(), day.daysInMonth())));
    };
    int years = 0;
    while (policy.begun.addYears(years + 1) <= after(0)) ++years;
    const QDate grace = now.mode != 'P' && now.Months() == 1 ? unpaid.addDays(15) : std::max(unpaid.addMonths(1), unpaid.addDays(30));
    if ((years < 3 ? grace : after(6)) >= today) return "I";
    return years < 3 ? "L" : years >= 5 && after(12) > today ? "E" : "R";
}

// What is owed on the loan when a day begins. Papers count by their dates, in whatever order they were entered.
inline int Owed(const Policy& policy, QDate day)
{
    std::vector<Paper> papers = policy.papers;
    std::ranges::stable_sort(papers, {}, &Paper::date);
    int owed = 0;
    for (const Paper& paper : papers)
        if (paper.date < day && paper.amount) owed = paper.kind == Paper::Loan ? paper.amount : owed - paper.amount;
    return owed;
}

// "30000, interest due 15.3.2024 15.9.2024": what is owed of the latest loan. Each includes the one before.
inline QString Loan(const Policy& policy, QDate matures)
{
    std::vector<Paper> papers = policy.papers;
    std::ranges::stable_sort(papers, {}, &Paper::date);
    int owed = 0;
    QDate due;
    std::vector<QDate> paid;
    for (const Paper& paper : papers) {
        if (paper.kind != Paper::Loan && paper.kind != Paper::Repayment) continue;
        paid.insert(paid.end(), paper.interest.begin(), paper.interest.end());
        if (!paper.amount) continue;
        owed = paper.kind == Paper::Loan ? paper.amount : owed - paper.amount;
        due = paper.firstInterest;
    }
    if (!owed) return "none";
    QStringList dues;
    for (int i = 0; due.addMonths(6 * i) <= matures; ++i)
        if (const QDate day = due.addMonths(6 * i); std::ranges::none_of(paid, [&](QDate one) { return IsOneMonth(one, day); }))
            dues << day.toString("d.M.yyyy");
    return QString::number(owed) + ", interest due " + dues.join(' ');
}

}
