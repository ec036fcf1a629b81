/*
 * Keeps the rows of SMSQueue in step with an appointment. A queued row counts as current only if
 * its text, number and moment equal those of the message that ReminderOf builds from the
 * appointment as it stands, so a change to either side shows up by comparison. QueueReminder
 * alters the queue while the appointment is being saved; HandOverReminder follows after the save,
 * cancels what no longer fits and uploads the rest. RemoveWithReminder cancels before it deletes,
 * and OutdatedReminders searches all appointments for texts that have changed.
 */
#include "communication/appointments/SmsReminder.h"
#include "communication/appointments/Appointment.h"
#include "communication/sms/Templates.h"
#include "ledger/Deletes.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"

namespace appointments {
namespace {
QString TextOf(Row row)
{
    QStringList phones{row.Text("Phone1"), row.Text("Phone2")};
    // Empty numbers go first, so that a single one gives " - (123)" without a stray comma, and
    // none at all leaves out the brackets.
    phones.removeAll("");
    return "Appintment with " + row.Text("Name") + (phones.isEmpty() ? QString() : " - (" + phones.join(',') + ')') +
           (row.Has("Place") ? " at " + row.Text("Place") : QString()) + " on " + AppointmentMoment(row).toString("dd-MM-yyyy HH:mm") +
           (row.Has("Objective") ? " for " + row.Text("Objective") : QString());
}

sms::Message ReminderOf(Row row)
{
    return {.text = sms::Signed(TextOf(row)),
            .name = row.Text("Name"),
            .mobile = row.Text("MobileNo"),
            .member = row.Int("MemberInternalNo"),
            .appointment = row.Int("AppointmentInternalNo"),
            .scheduleOn = AlarmMoment(row),
            .lastDateToSchedule = AlarmMoment(row)};
}

// Whether a row of the queue is the reminder that the appointment wants as it stands now.
bool IsWanted(Row queued, Row appointment)
{
    // The wanted number is normalised for the comparison, because the queue is expected to hold it
    // in that form. Compared as typed, a number with other spacing would look like a changed
    // reminder.
    const sms::Message wanted = ReminderOf(appointment);
    return appointment.Bit("SendSMS") && queued.Text("Message") == wanted.text && queued.Text("MobileNo") == NormaliseMobileNo(wanted.mobile) &&
           queued.Value("ScheduleOn").toDateTime() == wanted.scheduleOn;
}

// Whether the user wants a reminder that he hasn't had yet. One that is over stays over, whatever he notes on the appointment.
bool IsAskedFor(Row appointment)
{
    // A change to another column, such as Objective, alters the text too, but does not count as
    // asking.
    return std::ranges::any_of(QStringList{"SendSMS", "AppointmentDate", "AppointmentTime", "AlarmType", "AlarmBefore", "AlarmOn"},
                               [&](const QString& column) { return appointment.Changed(column); });
}
}

void QueueReminder(Row appointment)
{
    RecordSet& queue = appointment.Lines("SMSQueue");
    queue.Reopen();    // The companion may have handed it over meanwhile.
    // The alarm is a whole minute and counts as over only when that minute has passed: one for
    // 10:00 can still be queued at 10:00:59, but not at 10:01:00.
    const bool isNew = appointment.Bit("SendSMS") && std::ranges::none_of(queue.Rows(), [&](Row row) { return IsWanted(row, appointment); }),
               isOver = AlarmMoment(appointment).addSecs(60) <= Now();
    // This leaves before the removal below, so the rows of a past alarm stay as they are.
    if (isNew && isOver && !IsAskedFor(appointment)) return;
    if (isNew) {
        // The refusals and the question come before the first change to the queue, so a save that
        // stops here leaves the waiting reminder in place.
        Refuse(!IsMobileNumber(appointment.Text("MobileNo")) || !IsValidMobileNo(appointment.Text("MobileNo")), "Invalid mobile no", "MobileNo");
        Refuse(isOver, "The alarm time is over, so no SMS can remind you", "SendSMS");
        if (!ask->Yes("SMS Reminder will be scheduled. Do you want to contine?")) throw Abort{};
    }
    // Rows with a SentID or SentOn are kept here; HandOverReminder cancels those that are still to
    // come. With SendSMS off no row is wanted, so this also clears the queue when the reminder is
    // switched off.
    for (const Row& row : queue.Rows())
        if (!row.Has("SentID") && !row.Has("SentOn") && !IsWanted(row, appointment)) queue.Remove(row);
    if (!isNew) return;
    const Row added = queue.Add();
    for (const auto& [column, value] : sms::QueueRow(ReminderOf(appointment))) added[column] = value;
}

void HandOverReminder(Row appointment)
{
    QVariantList outdated;
    for (const Row& row : appointment.Lines("SMSQueue").Rows())
        if (row.Value("ScheduleOn").toDateTime() > Now() && !IsWanted(row, appointment)) outdated << row.Value("SMSID");
    const sms::Rows own{"AppointmentInternalNo = :key", {{"key", appointment.Value("AppointmentInternalNo")}}};
    // Cancelling comes before the upload. If fewer rows were deleted than seen, the user is only
    // warned, as the appointment is already saved, and the new reminder is uploaded all the same.
    if (const sms::Cancelled old = sms::CancelScheduled(Db(), {"SMSID in (:keys)", {{"keys", outdated}}}); old.deleted < old.seen)
        ask->Say("The earlier SMS reminder could not be cancelled and may still come", Ask::Warning);
    sms::UploadScheduledQueue(Db(), own).Tell({});
}

void RemoveWithReminder(Database& db, const QVariant& key)
{
    // Besides the reminders still to come, this takes those whose moment has passed without their
    // being sent. It runs while the appointment still exists, so the user can keep it if the
    // cancelling fails.
    const sms::Cancelled old = sms::CancelScheduled(
        db, {"AppointmentInternalNo = :key and (ScheduleOn > :now or (SentOn is null and SentID is null))", {{"key", key}, {"now", Now()}}});
    if (old.deleted < old.seen && !ask->MayLose("The SMS reminder could not be cancelled and may still come. Do you want to delete the appointment?"))
        throw Abort{};
    ledger::Delete{"Appointment"}(db, key);
}

std::vector<std::pair<QVariant, sms::Message>> OutdatedReminders(Database& db)
{
    // All columns of the appointment are selected so that TextOf and ReminderOf can read the row
    // like an appointment. A missing SentID counts as 1 and is included; only a SentID of 0 is
    // left out.
    RecordSet queued(db, "select a.*, q.SMSID, q.Message from SMSQueue as q join Appointment as a on a.AppointmentInternalNo = "
                         "q.AppointmentInternalNo where coalesce(q.SentID, 1) <> 0 and q.ScheduleOn > :now");
    queued.Open({{"now", Now()}});
    std::vector<std::pair<QVariant, sms::Message>> outdated;
    // The stored message went through sms::Signed, so only its beginning is compared. The text is
    // cut to the longest message first, since a longer one could not be found in a stored message
    // of that length. Any change in the text counts, not just one of the telephone.
    for (const Row& row : queued.Rows())
        if (!row.Text("Message").startsWith(TextOf(row).left(sms::longestMessage))) outdated.emplace_back(row.Value("SMSID"), ReminderOf(row));
    return outdated;
}

}
