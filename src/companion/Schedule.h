#pragma once
#include "platform/data/CheckedSql.h"
#include "platform/entity/Screens.h"

// SMS schedules: a stored list of recipients, a message, and a rule that says on which days it runs.
namespace companion {

Entity SMSSchedule();
Entity SMSScheduleHistory();

// The columns that tick the days of a weekly schedule; weeks begin on Sunday.
inline const QStringList weekdays{"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};
QString ScheduleSummaryText(Row schedule);
// Why the repeat rule gives no days; empty if it is sound.
QString FaultOfRule(Row schedule);
QDate FirstRunDay(Row schedule);    // The first day of the rule from the start on.
QDate NextRunDay(Row schedule, QDate after);
QDate RunDayFrom(Row schedule, QDate day);    // The first day of the rule that is not before this one.

bool WasReset(Database& db, Row schedule, QDate day);    // Its run of that day was taken back, or had sent nothing.
int DaysToNextRun(Row schedule, QDate run);              // 1 if the rule gives no days.
// How many days after its run a list reaches; `daily` is what it does by itself. What lies further ahead can wait for the next run.
int DaysListed(Row schedule, int daily, int daysToNextRun);
// What the parameter UptoDay of a list suggests for the schedule; `daily` is its value for a daily one. As long as the user leaves it so, each
// run lists the days up to the next run's, neither more nor less.
QString SuggestedUptoDay(Row schedule, int daily);
bool IsSuggestedUptoDay(Row schedule, int daily, const QString& value);

// The value of a statement's parameter, by its type: S a text or a list with commas, I and B a whole number, D a date, A a number of days
// after the run. Throws when the text doesn't fit the type.
QVariant ParameterValue(const QString& type, const QString& text, QDate execOn);
// Runs a statement for a day, with the values of the schedule. The schedule 0 takes the defaults of `statementID`. The list covers the days before
// `next`, or else those before the next run of the rule. Nobody is on it who has died.
CheckedRows ResolveScheduleSQL(Database& db, const QString& statement, int scheduleID, int statementID, QDate execOn, QDate next = {});

}
