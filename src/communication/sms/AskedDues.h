#pragma once
#include "communication/sms/Queue.h"
#include "platform/data/RecordSet.h"

// What waiting reminders ask for. While they wait for the gateway, a client may pay, or his premium may be put right.
namespace sms {

// The subjects name each due by its kind, policy and date (see Templates.h). This adds what it comes to today, so that a later change is seen:
// "P 957880892 2026-12-17 28124".
std::vector<Message> WithSums(std::vector<Message> messages);

// Changed: there is still something to ask for, but no longer what the message says.
enum class Standing { Right, Changed, Settled };
// How messages of the queue stand, each with its Subject, the day QueuedOn, and its SMSScheduleID and Type if a schedule has written it.
std::vector<Standing> StandingsOf(const std::vector<Row>& messages);

}
