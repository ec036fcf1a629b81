#pragma once
#include <QDate>
#include <QString>

QString GetPolicyStatusText(const QString& status);
// This plan insures husband and wife, each for a sum of their own. After the death of the one who isn't its holder it pays that sum and goes on.
inline constexpr int planOfOwnSums = 197;
// For a query that names a claim so: the condition that it closes its policy. Older books write ND for a normal death.
QString ClosesPolicy(const QString& claim);
inline const QString deathClaims = "('DT', 'ND', 'AD')";
// The statuses of policies that cover nobody any more, for a query as above. After a death claim a policy may still cover the other life.
inline const QString withoutCover = "('M', 'L', 'S')";
// For a query on the policy p: the date of its first unpaid premium, null when all are paid.
QString FirstUnpaid();
// The same for lists and papers that tell whom the policy asks for a premium next: nobody, once a death, a claim or a surrender has ended it.
QString PayableFrom(const QString& firstUnpaid = FirstUnpaid());
// The condition that it has neither ended nor matured by :today, on its header t. A policy that is paid up for less keeps that status to its end.
QString IsRunning();
// The condition that what the policy p pays on this day still goes to somebody who is insured by it. Once claimed, it pays what its own claim has
// left.
QString FallsDueInLife(const QString& day);
// Its premiums ended before their time: it has lapsed or is paid up for less.
bool HasStoppedPaying(const QString& status);

// Up to when a premium can be paid without a late fee: a calendar month, or 15 days when it is paid monthly.
QDate GetGracePeriodEnd(QAnyStringView mode, QDate dueDate);
// Up to when a policy stays in force without it, and it doesn't count as outstanding: there the month has at least 30 days.
QDate GetGraceEnd(QAnyStringView mode, QDate dueDate);
