#pragma once
#include "platform/data/Money.h"
#include <QDate>

// Calendar rules that every reckoning shares. An invalid date means that none is known: it lies before all others, and what is
// added to it gives none.

// These count as addMonths and addYears add: a month from 31 January is complete on 28 February, and so is a year from 29 February. They
// give -1 when `to` lies before `from`, or when one is missing.
int WholeMonths(QDate from, QDate to);
int WholeYears(QDate from, QDate to);
// The whole years of a policy or a loan, never below 0.
int CompletedYears(QDate from, QDate to);
// Who was born on 29 February has his birthday on 1 March in other years.
QDate BirthdayInYear(int year, QDate birthDate);

// The age on the last or on the nearest birthday; 0 before birth and without a birth date.
int GetAgeOnDate(bool nearBirthday, QDate birthDate, QDate asOnDate);

// Whole months, never below 0. Rounded up, more than 14 days left over count as one more.
int GetMonthsBetween(bool roundUp, QDate fromDate, QDate toDate);
// 5 years and 3 to 8 months are 5.5, with 9 months they are 6.
Money GetYearsRoundedToHalf(QDate fromDate, QDate toDate);

struct Period {
    QDate StartDate, EndDate;
    bool operator==(const Period&) const = default;
};
// 1 April to 31 March.
Period GetFinancialYear(QDate date);
// Half-yearly dates are an anniversary and the day six months from it. Up to six months before this year's anniversary that day
// itself counts, from then on only a date after the given one.
QDate GetNextHalfYearlyDate(QDate anniversary, QDate date);
