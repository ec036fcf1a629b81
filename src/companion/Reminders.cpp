/*
 * Picks the appointments whose alarm has come and whose own time is not over, and lists them on
 * one screen, the earliest first. The query narrows them by day alone; the minute is decided in
 * the code after it. Ok clears ShowAlert, which the query asks for, so an acknowledged appointment
 * is not listed again while that stays so.
 */
#include "companion/Reminders.h"
#include "communication/appointments/Appointment.h"
#include "platform/system/Today.h"

using namespace entity;

namespace companion {

void ShowDueReminders(Database& db, Screens& screens)
{
    RecordSet coming(
        db, "select a.*, coalesce(m.Name, a.Name) as CurrentName from Appointment a left join Member m on m.MemberInternalNo = a.MemberInternalNo "
            "where ShowAlert = 1 and AppointmentDate >= :today and (AlarmBefore is not null or AlarmOn is not null)");
    coming.Open({{"today", Today()}});
    // Cut to the whole minute, so that both ends count in full: with the alarm at 10:30 and the
    // appointment at 11:00, 10:30:05 and 11:00:40 are both in time.
    const QDateTime now = Now(), minute(now.date(), QTime(now.time().hour(), now.time().minute()));
    std::vector<Row> due = coming.Rows();
    std::erase_if(due, [&](Row row) {
        const QDateTime alarm = appointments::AlarmMoment(row);
        return !alarm.isValid() || minute < alarm || minute > appointments::AppointmentMoment(row);
    });
    if (due.empty()) return;
    std::ranges::stable_sort(due, {}, appointments::AppointmentMoment);

    QVariantList keys;
    std::vector<QVariantList> lines;
    for (const Row& row : due) {
        keys << row.Value("AppointmentInternalNo");
        // The values stand in the order of the names given to Append below; a change in one needs
        // the same in the other.
        lines.push_back({appointments::AppointmentMoment(row).toString("dd/MM/yyyy HH:mm"), row.Value("CurrentName"), row.Value("Place"),
                         row.Value("Phone1"), row.Value("Phone2"), row.Value("Objective")});
    }
    // An appointment that was moved while the list stood open has a new alarm, which is still to come.
    const auto acknowledge = [&](Row) {
        db.Transaction([&] {
            RecordSet listed(db, "select * from Appointment where AppointmentInternalNo in (:keys)");
            listed.Open({{"keys", keys}});
            for (const Row& row : listed.Rows()) {
                const QVariant key = row.Value("AppointmentInternalNo");
                // `coming` has the alarm as it was when the list was made, `listed` as it is now.
                // Where they differ, ShowAlert stays set.
                if (appointments::AlarmMoment(row) == appointments::AlarmMoment(coming.Find({{"AppointmentInternalNo", key}})))
                    db.Run("update Appointment set ShowAlert = 0 where AppointmentInternalNo = :key", {{"key", key}});
            }
        });
        db.Tell({"Appointment.ShowAlert"});
    };
    const Fields columns{{"Appointment Date", "AppointmentDT"},
                         {"Apointment With", "Name"},
                         {"Place", "Place"},
                         {"Mobile1", "Phone1"},
                         {"Mobile2", "Phone2"},
                         {"Purpose", "Objective"}};
    screens.Fill({.name = "ReminderList",
                  .caption = "Reminder List",
                  .save = acknowledge,
                  .button = "&Ok",
                  .comesByItself = true,
                  .pages = {{"Main", {{"Reminder List :", "due", ReadOnly, columns}}}}},
                 false, [&](EntityModule& form) {
                     form.Set("due").Append({"AppointmentDT", "Name", "Place", "Phone1", "Phone2", "Objective"}, lines);
                 });
}

}
