#pragma once
#include "communication/sms/Queue.h"
#include "platform/entity/Screens.h"

// From schedules to runs, and from runs to queued messages. Each step changes a row only if it still stands as it was read, in the
// transaction that adds what follows from it, so that several companions can post at once and any of them can be interrupted.
namespace companion {

enum class Upload { Now, InBackground };
// Makes the runs that are due, queues those that need no confirmation, offers the others, and hands the queue to the gateway. Gives what went out;
// in the background the user hears what did not.
sms::Outcome PostSchedules(Database& db, Screens& screens, Upload upload = Upload::Now);
// The same in the background for the runs that need no confirmation alone.
void PostUnasked(Database& db);

// One run for each period whose day has come; one that is too late is recorded as missed.
void CreateDueRuns(Database& db);
// Withdraws what waits in the queue or at the gateway and is no longer true, and queues what has become true in its place: of one schedule, or
// of all. What the gateway refuses to withdraw is told.
void CheckPosted(Database& db, Upload upload, int schedule = 0);
// Queues the messages of a waiting run and closes it. Gives the reason if it can't be done; the run then goes on waiting.
QString QueueRun(Database& db, int run);

// Once a day: warns when the SMS account runs out within 30 days. Nobody waits for the answer, and a failure is silent.
void CheckSMSValidity(Database& db);

}
