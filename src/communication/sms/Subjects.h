#pragma once
#include "communication/sms/Queue.h"
#include "platform/data/RecordSet.h"

// What messages are about. While they wait for the gateway, a client may pay, a deposit may be deleted, or a premium may be put right.
namespace sms {

// The lines of a subject. Each names its policy or deposit by the key, since another insurer's policy may have no number, or one that a second
// insurer has given, too. They are empty where there is nothing to name.
QString AboutPremium(int policy, QDate unpaidSince);     // of any insurer
QString AboutInterest(int policy, QDate unpaidSince);    // on its loan
QString AboutPolicy(int policy);                         // its terms and next due
QString AboutDeposit(int deposit);                       // of premiums or of loan interest

// Adds to each line what the book says of it today, so that a later change is seen: "Premium 4711 2026-12-17 28124 957880892".
std::vector<Message> WithNotes(std::vector<Message> messages);

// Changed: there is still something to tell, but no longer what the message says. Gone: its policy or deposit was deleted, or the cheque came back.
enum class Standing { Right, Changed, Settled, Gone };
// How messages of the queue stand, each with its Subject, the day QueuedOn, and its SMSScheduleID and Type if a schedule has written it.
std::vector<Standing> StandingsOf(const std::vector<Row>& messages);

}
