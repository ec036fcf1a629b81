#pragma once
#include "communication/sms/Queue.h"
#include "platform/data/RecordSet.h"

// The SMS that reminds the agent of an appointment. It is saved together with the appointment, and then handed to the gateway, which
// delivers it at the alarm moment.
namespace appointments {

// Before the save: replaces the reminder that still waits. Asks first if there is to be a new one.
void QueueReminder(Row appointment);
// After the save: cancels what the gateway holds for the appointment as it was before, and hands over the new reminder.
void HandOverReminder(Row appointment);
void RemoveWithReminder(Database& db, const QVariant& appointment);
// The reminders that are still to come and name a telephone that was put right since: their rows in the queue, and what is to go in their place.
std::vector<std::pair<QVariant, sms::Message>> OutdatedReminders(Database& db);

}
