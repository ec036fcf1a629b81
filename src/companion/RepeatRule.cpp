#include "companion/Schedule.h"

namespace companion {
namespace {
const QStringList weekdays{"Sunday", "Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday"};

int WeekdayOf(QDate day) { return day.dayOfWeek() % 7; }    // Weeks begin on Sunday.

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
    return after.addDays(7 * schedule.Int("RepeatEvery") - WeekdayOf(after) + weekdays.indexOf(TickedDays(schedule).first()));
}

QDate NextMonthly(Row schedule, QDate after)
{
    const auto dayIn = [&](QDate month) { return QDate(month.year(), month.month(), std::min(schedule.Int("RepeatDay"), month.daysInMonth())); };
    return after < dayIn(after) ? dayIn(after) : dayIn(after.addMonths(schedule.Int("RepeatEvery")));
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

QDate NextRunDay(Row schedule, QDate after)
{
    const QString mode = schedule.Text("RepeatMode");
    return mode == "W" ? NextWeekly(schedule, after) : mode == "M" ? NextMonthly(schedule, after) : after.addDays(schedule.Int("RepeatEvery"));
}

QString ScheduleSummaryText(Row schedule)
{
    const QHash<QString, QString> purposes{{"P", "SMS will be Scheduled to remind Clients about Premium Due.\n"},
                                           {"W", "SMS will be Scheduled to Wish Clients.\n"},
                                           {"C", "SMS will be Scheduled to remind Clients about Claims.\n"}};
    const QString mode = schedule.Text("RepeatMode"), unit = mode == "W" ? "week" : mode == "M" ? "month" : "day";
    const int every = schedule.Int("RepeatEvery");
    const QString interval = every == 1   ? (mode == "D" ? " on Every day basis" : " Every " + unit)
                             : every == 2 ? " after every Alternate " + unit
                                          : QString(" after every %1 %2s").arg(every).arg(unit);
    const QString days = mode == "W" ? " on " + TickedDays(schedule).join(", ") : mode == "M" ? " on day " + schedule.Text("RepeatDay") : QString();
    return purposes.value(schedule.Text("Type")) + "This SMS Schedule is setup to start scheduling from " +
           QLocale::c().toString(schedule.Date("StartOn"), "dd MMM, yyyy") + ',' + interval + days;
}

}
