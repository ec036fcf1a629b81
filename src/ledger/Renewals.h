#pragma once
#include "platform/data/RecordSet.h"

namespace ledger {

// The yearly renewals of a general insurance. Some agents enter a deposit for each, some move the Comm. Date on, some do both, and some leave years
// out. One rule serves them all:
// 1. What was deposited before half of the first year was over paid the premium of the Comm. Date, or one before it.
// 2. A later deposit pays the renewal that is asked for. Where years were left out, it pays the latest that had come by then, since an insurance ends
//    if it isn't renewed in time.
// 3. Asked for next is the renewal after that, but none earlier than a year after the Comm. Date.
// A paid due is stored under the date that was asked for, so that the renewal is found again when the day of its deposit is put right.
class Renewals {
public:
    Renewals(QDate commencement, int payingYears);
    // Policies of the company GIC are renewed, and those for one year of any other general insurer.
    static bool AreOf(Row otherPolicy);

    struct Reckoned {
        std::vector<QDate> asked, paid;    // the dates under which the dues are stored, and the renewals that were paid
        QDate next;
    };
    // Of the paid dues by date, each with the day of its deposit.
    Reckoned Reckon(const std::vector<QDate>& dues, const std::vector<QDate>& paidOn) const;

    // Whether what was paid or due on a day belongs to the commencement, or to the years before it.
    bool IsOfCommencement(QDate day) const { return day < halfYear; }
    // One of a paying term of several years falls due whatever was paid when.
    bool IsOwnPremium(QDate due) const { return due > halfYear && due < ownEnd; }

private:
    QDate First(QDate reminder) const;
    QDate Asked(QDate due, QDate paidOn) const;
    QDate Paid(QDate asked, QDate paidOn) const;

    QDate begun, halfYear, ownEnd;
};

// Makes the premium due for a renewal where an earlier version has written none, unless the renewal was entered as a new policy.
void PostRenewals(Database& db);

// For a query on other insurers' policies under that name, each with a due that wasn't renewed: how many months later its reminder has come back by a
// day, as it does each year,
QString MonthsUntilAskedAgain(const QString& policy, const QString& due, const QString& day);
// and the condition that the renewal was entered as a new policy, since the insurer had given it another number.
QString IsRenewedByAnother(const QString& policy, const QString& due);

}
