#pragma once
#include <QString>

// The day on which the premium of a due was paid, in a query that names this `due`; null without a deposit. Where nobody entered the day, as in an
// import, a premium counts as paid when it fell due, or on the day after the last on which it was known to be unpaid. It counts no later than it was
// recorded, and one that was paid ahead on that day.
QString PaymentDay(const QString& due);

// The condition that an employer deducted the premium of a due from the salary: it counts as paid since it fell due, though the insurer gets it
// later. The query names the policy `p` as well.
QString WasDeducted(const QString& due);

// The condition that the premium of a due was waived: it counts as paid, but nobody has paid it. It needs the due under this name.
QString IsWaived(const QString& due);

// What was paid with proposals, and by deposits whose cheques were honoured, as a table for the "from" of a query: PolicyPropInternalNo,
// PremiumAmount, OtherAmount and PaidOn.
QString Payments();

// The premiums that clients have paid, as a table for the "from" of a query: "(...)". Its columns are PolicyPropInternalNo, DueDate, PremiumAmount
// and PaidOn. They are the dues that a deposit settled, and the premiums paid with proposals. Without `withDay` PaidOn is not looked for, which
// saves a third of the time.
QString PaidPremiums(bool withDay = true);

// The condition that a premium which fell due on this day was paid before its policy came into the book: no due up to it was open then, and no
// proposal tells of it. The expressions name the key of the policy, its commencement and the day.
QString WasPaidBeforeEntry(const QString& policy, const QString& commencement, const QString& day);
