#pragma once
#include "communication/sms/Gateway.h"
#include "platform/data/Database.h"

// The table SMSQueue, which several programs and desks may work at once. A row waits while SentOn and SentID are null. Before it is sent, it
// is claimed: SentID gets the minute, and nobody else takes it. The claim is given up only when the message has certainly not gone out, so
// no number gets it twice unless the user says so. A row that is not to go any more has the SentID 0, and its remark says why. If it has a
// MessageID all the same, the gateway had it and gave it back. While the gateway is asked for that, and nobody has noted its answer, SentID is -1.
namespace sms {

struct Message {
    QString text, name, mobile;
    int member = 0, family = 0;
    int schedule = 0, run = 0, appointment = 0;
    QDateTime scheduleOn{}, lastDateToSchedule{};    // Without the first it goes at once, and after the last only if the user says so.
    // What it is about. A schedule tells nobody the same twice, and what asks for dues that were paid while it waited doesn't go any more.
    QString subject{};
    QList<int> places{};    // In the list that it was made from: the rows that it tells of.
    QString lacks{};        // The first "{Name}" of its template for which there was no value.

    bool operator==(const Message&) const = default;
};
// The columns of a new row, but for its key. A text that no message can hold is not to go.
Values QueueRow(const Message& message);

// The remark of a row that its user didn't want to go late.
inline const QString dayWasOver = "It was not sent, since its day was over";

// A condition on the rows of the queue. The empty one takes all.
struct Rows {
    QString sql = "1 = 1";
    Values values{};
};
struct Queued {
    Rows rows;
    int skipped = 0;    // Their number is no mobile number.
};
// Adds the messages in one transaction, or as part of the caller's. If its answer is lost, the same messages can be given once more, and are added
// once.
Queued QueueMessages(Database& db, const std::vector<Message>& messages);
// Those of the rows that still wait are not to go any more.
void Withdraw(Database& db, const Rows& rows, const QString& why);

// Deletes them from the history. What a schedule has told stays known, out of sight, or its next posting would tell it again.
void Forget(Database& db, const Rows& rows);

// What came of sending, in messages.
struct Outcome {
    int sent = 0, failed = 0, unclear = 0, skipped = 0, deleted = 0;
    int left = 0;                                    // to another desk, since this one has no account
    bool isCancelled = false;                        // The user pressed Cancel, maybe while the last ones were under way.
    QList<std::pair<QString, QString>> stopped{};    // Number and text of those whose turn had not come by then.
    QString problem{};                               // The last reason for a failure.

    Outcome& operator+=(const Outcome& more);
    // The places of the rows that these messages have not reached, since the user cancelled.
    QSet<int> Unreached(const std::vector<Message>& messages) const;
    // Shows `success` if all went out, else what didn't. An empty text says nothing after a success. `nothing` tells that there was none to send.
    void Tell(const QString& success, const QString& nothing = "No SMS Pending") const;
};

// The texts that the gateway knows as templates.
QStringList RegisteredTemplates(Database& db);
// Sends the waiting immediate rows. With the service OptedIn, numbers that have not opted in are held back. Wishes whose day is over go only if the
// user says so.
Outcome SendQueue(Database& db, const Gateway& gateway, ServiceType service, const Rows& rows = {});
// Hands the waiting rows of schedules and appointments to the new gateway. Those whose day is over go only if the user says so.
Outcome UploadScheduledQueue(Database& db, const Rows& rows = {});
// The same while the user goes on working; afterwards he hears what could not be sent.
void UploadInBackground(Database& db, const Rows& rows = {});
// Whether scheduled messages are another desk's business, in an office: this one has no account for them, and in the last month, since it had one,
// somebody has handed some over.
bool AnotherDeskSends(Database& db);
int LeftInBackground();    // How many messages it still has to send.
// A row with this SentID or a later one may just be on its way to the gateway.
int SentLately();
// The messages whose program ended while they were under way. The history tells why nobody knows what became of them. Each is counted here once.
Outcome NoteUnanswered(Database& db);
// Asks whether the rows that may have gone out more than five minutes ago are to be sent again, and frees them on Yes.
void OfferUnclearRows(Database& db, const Rows& rows);

// Takes back what is not to go any more: cancels the rows that the gateway keeps for a later day, and those that have never left. With a reason they
// stay in the history, which tells it; without one they are deleted.
struct Cancelled {
    int deleted = 0, seen = 0;
    QVariantList kept{};    // The SMSID of those that may still come.
    QString problem{};
};
Cancelled CancelScheduled(Database& db, const Rows& rows, const QString& why = {});
// The same while the user goes on working.
void CancelInBackground(Database& db, const Rows& rows, const QString& why, const std::function<void(const Cancelled&)>& then);

}
