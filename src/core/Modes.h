#pragma once
#include "platform/data/Money.h"
#include <QDate>

// How often a premium falls due: Y yearly, H half-yearly, Q quarterly, M monthly, S salary savings and E ECS (both monthly),
// P single. Any other letter has no instalments: it adds no months and counts 0.

int GetModeMonths(QAnyStringView mode);    // from one instalment to the next; also finds small letters
bool IsYearlyOrHalfYearly(QAnyStringView mode);
Money GetAnnualisedAmount(QAnyStringView mode, Money amount);
int GetInstalmentsInYears(QAnyStringView mode, int years);    // a single premium is one, whatever the years

// In the language of the program; an ECS policy's modes from a quarter on say so: "Qly(E)".
QString GetModeName(QAnyStringView mode, bool ecs = false);    // Yly, Hly, SSS, One

// Due dates
QDate AddOneInstalment(QAnyStringView mode, QDate date);
QDate SubtractOneInstalment(QAnyStringView mode, QDate date);
QDate GetFinalDueDate(QAnyStringView mode, int years, QDate date);
// As the insurer prints it: past the end of February for policies from the last days of a month.
QDate GetLastPremiumDate(int years, QAnyStringView mode, QDate startDate);
// How many months after commencement the first premium of this mode would have fallen due, by one of its due dates. It is 0, except where a
// change of mode between anniversaries left the dues there.
int GetMonthsToFirstDue(QAnyStringView mode, QDate startDate, QDate dueDate);
// No premium falls due any more when less than half an instalment is left of the paying term.
bool IsAfterLastPremium(int years, QAnyStringView mode, QDate startDate, QDate date);
// The first one after a date, never the start itself.
QDate GetNextDueDate(QAnyStringView mode, QDate startDate, QDate date);
// The policy year in which a premium falls due. It goes by the month: after a short one, dues keep an earlier day than the commencement has.
int PolicyYearOf(QDate commencement, QDate due);
// The due date nearest to a day, as if premiums had always fallen due.
QDate GetNearestDueDate(QAnyStringView mode, QDate startDate, QDate date);
bool IsPremiumDueDate(QAnyStringView mode, int years, QDate startDate, QDate date);

// Instalments from the first date on: before the second, or up to and including it.
int GetNoofPremiumPaid(QAnyStringView mode, QDate fromDate, QDate toDate);    // throws for an unknown mode
int GetDueInstalmentCount(QAnyStringView mode, QDate fromDate, QDate toDate);

// The reminder day of a due date paid by ECS: the 7th, the 15th or the 28th.
QDate RoundToReminderDay(QDate date);

// The months that backdating a policy costs interest for, as the plans count them.
int GetMonthsElapsedRounded(QDate fromDate, QDate toDate);
int GetMonthsElapsedLessOne(QDate fromDate, QDate toDate);
int GetMonthsElapsedSeasonal(QDate fromDate, QDate toDate);    // 3 less when it begins in April, May, July or August
