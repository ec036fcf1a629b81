/*
 * Works out from the row of a schedule on which days it runs, how many days a run has to list, and
 * how the rule reads in words. The days are found by walking: FirstRunDay gives the start,
 * NextRunDay each step, and the other day counts build on these two. The walk needs a rule in
 * which FaultOfRule finds nothing.
 */
#include "companion/Schedule.h"
#include "platform/data/Show.h"
#include "platform/system/Tr.h"

namespace companion {
namespace {
// Qt counts Monday as 1 and Sunday as 7. Here Sunday is 0, as the index into `weekdays` needs it.
int WeekdayOf(QDate day) { return day.dayOfWeek() % 7; }

QStringList TickedDays(Row schedule)
{
    QStringList ticked;
    std::ranges::copy_if(weekdays, std::back_inserter(ticked), [&](const QString& day) { return schedule.Bit(day); });
    return ticked;
}

QDate NextWeekly(Row schedule, QDate after)
{
    for (int weekday = WeekdayOf(after) + 1; weekday < 7; ++weekday)
        if (schedule.Bit(weekdays[weekday])) return after.addDays(weekday - WeekdayOf(after));
    // Back to Sunday, on by the weeks, then to the first ticked day. With Monday and Thursday
    // ticked every 2 weeks, a Thursday gives 14 - 4 + 1 = 11 days, a Monday.
    return after.addDays(7 * schedule.Int("RepeatEvery") - WeekdayOf(after) + weekdays.indexOf(TickedDays(schedule).first()));
}

// Day 31 becomes 30 in April, but is 31 again in May, since each month starts from RepeatDay and
// not from the last run.
QDate RepeatDayIn(Row schedule, QDate month) { return {month.year(), month.month(), std::min(schedule.Int("RepeatDay"), month.daysInMonth())}; }

QDate NextMonthly(Row schedule, QDate after)
{
    const QDate inThisMonth = RepeatDayIn(schedule, after);
    return after < inThisMonth ? inThisMonth : RepeatDayIn(schedule, after.addMonths(schedule.Int("RepeatEvery")));
}

// Each wording is translated as a whole, because the languages order its words differently.
QString RuleText(Row schedule)
{
    const int every = schedule.Int("RepeatEvery");
    // The number fills %1 of `several` alone. The caller's arg then takes the lowest marker left,
    // which is %1 in the first two wordings and %2 in the third.
    const auto wording = [every](const QString& each, const QString& alternate, const QString& several) {
        return every == 1 ? Tr(each) : every == 2 ? Tr(alternate) : Tr(several).arg(every);
    };
    if (schedule.Text("RepeatMode") == "M")
        return wording("Every month on day %1", "after every Alternate month on day %1", "after every %1 months on day %2")
            .arg(schedule.Text("RepeatDay"));
    if (schedule.Text("RepeatMode") != "W") return wording("on Every day basis", "after every Alternate day", "after every %1 days");
    QStringList days = TickedDays(schedule);
    for (QString& day : days) day = Tr(day);
    return wording("Every week on %1", "after every Alternate week on %1", "after every %1 weeks on %2").arg(days.join(", "));
}
}

QString FaultOfRule(Row schedule)
{
    const QString mode = schedule.Text("RepeatMode");
    if (schedule.Int("RepeatEvery") < 1) return "Repeat every must be 1 or more";
    if (mode == "W" && TickedDays(schedule).isEmpty()) return "Please tick at least one day of the week";
    if (mode == "M" && (schedule.Int("RepeatDay") < 1 || schedule.Int("RepeatDay") > 31)) return "Please enter a day of the month from 1 to 31";
    return {};
}

QDate FirstRunDay(Row schedule)
{
    QDate day = schedule.Date("StartOn");
    const QString mode = schedule.Text("RepeatMode");
    const auto isInRule = [&] { return mode == "W" ? schedule.Bit(weekdays[WeekdayOf(day)]) : mode != "M" || day == RepeatDayIn(schedule, day); };
    while (!isInRule()) day = day.addDays(1);
    return day;
}

QDate NextRunDay(Row schedule, QDate after)
{
    const QString mode = schedule.Text("RepeatMode");
    return mode == "W" ? NextWeekly(schedule, after) : mode == "M" ? NextMonthly(schedule, after) : after.addDays(schedule.Int("RepeatEvery"));
}

// Walks from the first run, because the rhythm hangs on StartOn: every 3 days from the 1st gives
// the 4th and the 7th, so the 5th leads to the 7th, and the 7th to itself.
QDate RunDayFrom(Row schedule, QDate day)
{
    QDate run = FirstRunDay(schedule);
    while (run < day) run = NextRunDay(schedule, run);
    return run;
}

bool WasReset(Database& db, Row schedule, QDate day)
{
    return db.Int("select count(*) from SMSScheduleDetail where SMSScheduleID = :key and ExecOn = :day and FollowedOn is null",
                  {{"key", schedule.Value("SMSScheduleID")}, {"day", day}});
}

int DaysToNextRun(Row schedule, QDate run) { return FaultOfRule(schedule).isEmpty() ? int(run.daysTo(RunDayFrom(schedule, run.addDays(1)))) : 1; }

// Reaches up to the last day that the next run would be too late for. With DeliveryBefore 5,
// `daily` 0 and 7 days to the next run it is 11; the SMS about day 12 goes on day 7, with that
// run.
int DaysListed(Row schedule, int daily, int daysToNextRun) { return std::max(daily, schedule.Int("DeliveryBefore")) + daysToNextRun - 1; }

// The gaps of one rule differ: Monday and Thursday of every week give 3 and 4 days. The longest
// counts, so that one fixed number leaves no day out.
static int MostDaysToNextRun(Row schedule)
{
    if (!FaultOfRule(schedule).isEmpty() || !schedule.Has("StartOn")) return 1;
    int most = 0;
    QDate run = FirstRunDay(schedule);
    for (int runs = 0; runs < 12; ++runs) {    // enough for each weekday, and for the longest months
        const int days = DaysToNextRun(schedule, run);
        most = std::max(most, days);
        run = run.addDays(days);
    }
    return most;
}

QString SuggestedUptoDay(Row schedule, int daily) { return QString::number(DaysListed(schedule, daily, MostDaysToNextRun(schedule))); }

// Older schedules have what was suggested without regard to how many days before their SMS go.
bool IsSuggestedUptoDay(Row schedule, int daily, const QString& value)
{
    return value == SuggestedUptoDay(schedule, daily) || value == QString::number(daily + MostDaysToNextRun(schedule) - 1);
}

QString ScheduleSummaryText(Row schedule)
{
    const QHash<QString, QString> purposes{{"P", "SMS will be Scheduled to remind Clients about Premium Due."},
                                           {"W", "SMS will be Scheduled to Wish Clients."},
                                           {"C", "SMS will be Scheduled to remind Clients about Claims."}};
    const QString purpose = purposes.value(schedule.Text("Type"));
    const QDate day = schedule.Date("StartOn");
    const QString start = day.toString("dd ") + ShortMonthName(day.month()) + day.toString(", yyyy");
    return (purpose.isEmpty() ? QString() : Tr(purpose) + '\n') + Tr("This SMS Schedule is setup to start scheduling from %1").arg(start) + ", " +
           RuleText(schedule);
}

}
