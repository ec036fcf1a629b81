/*
 * Shows the queued and sent messages of a month, and lets the user send, withdraw or delete them
 * and fetch their delivery status. Sending first settles the unclear rows, then withdraws the
 * outdated ones, then sends the immediate ones and at last hands over the scheduled ones.
 * Scheduled messages are cancelled before they are forgotten, so that no row vanishes while the
 * gateway may still deliver it.
 */
#include "communication/sms/SmsScreens.h"
#include "communication/sms/Subjects.h"
#include "communication/sms/TdmMobile.h"
#include "core/People.h"
#include "platform/system/Ask.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace sms {
namespace {
// Marks what the user withdraws as well as the messages of schedules that WithdrawOutdated takes
// back.
const QString deleted = "It was withdrawn before its day";
// A null SentID counts as 1 here, since in SQL null <> 0 isn't true and the waiting rows would be
// lost. Claimed rows still match, so each caller adds its own condition on SentID.
const QString immediate = "SentOn is null and coalesce(SentID, 1) <> 0 and SMSScheduleID is null and ScheduleOn is null";

// Only the day is compared, so that messages received during the last day of the month still
// belong to it.
const QString inMonth = "substr(cast(ReceivedOn as varchar(30)), 1, 10) between :dtprmStartDate and :dtprmEndDate";

// The messages of the month on show, also those that a search or a filter hides.
Rows InMonth(const ChosenRows& list) { return {inMonth, list.readBy}; }

// While the messages waited for the gateway, a client may have paid or died, a deposit may have been deleted, a premium may have been put right, a
// late fee may have grown, or the bank may have taken its debit.
QString WithdrawOutdated(const Rows& month)
{
    const QVariantList dead = KeysIn(Db(), peopleWhoDied);
    std::map<Standing, QVariantList> outdated;
    QVariantList scheduled;
    // Only unclaimed rows are read, as the others may be on their way. The left join keeps the
    // messages that come from no schedule.
    RecordSet waiting(Db(), "select SMSID, Subject, MemberInternalNo, ReceivedOn as QueuedOn, q.SMSScheduleID, s.Type from SMSQueue as q "
                            "left join SMSSchedule as s on s.SMSScheduleID = q.SMSScheduleID "
                            "where SentID is null and SentOn is null and AppointmentInternalNo is null and " +
                                month.sql);
    waiting.Open(month.values);
    const std::vector<Row> rows = waiting.Rows();
    // The answer is matched to the rows by place, so neither list may be sorted or filtered before
    // the loop below.
    const std::vector<Standing> standings = StandingsOf(rows);
    for (size_t place = 0; place < rows.size(); ++place) {
        const Row& row = rows[place];
        // A death outweighs whatever the subject says, even a standing that is still right.
        const Standing standing = dead.contains(row.Value("MemberInternalNo")) ? Standing::Settled : standings[place];
        if (standing == Standing::Right) continue;
        outdated[standing] << row.Value("SMSID");
        // A schedule's message is put in both lists, and the order of the calls below decides
        // which remark it gets.
        if (row.Has("SMSScheduleID")) scheduled << row.Value("SMSID");
    }
    QStringList told;
    const auto withdraw = [&](const QVariantList& rows, const QString& why, const QString& note) {
        if (rows.isEmpty()) return;
        Withdraw(Db(), {"SMSID in (:outdated)", {{"outdated", rows}}}, why);
        if (!note.isEmpty()) told << Tr(note).arg(rows.size());
    };
    // This must be the first call. Withdraw touches only rows that still wait, so the later calls
    // pass these over and their remark stays. The notes count them all the same: of three settled
    // messages, two from a schedule, the user hears of three, but one alone gets the remark about
    // the client.
    withdraw(scheduled, deleted, {});    // Its schedule may tell it again, should it be true once more.
    withdraw(outdated[Standing::Settled], "It was not sent, since the client has paid or died meanwhile",
             "%1 message(s) were left out, since the client has paid or died meanwhile");
    withdraw(outdated[Standing::Gone], "It was not sent, since its policy or deposit was deleted, or the cheque came back",
             "%1 message(s) were left out, since their policy or deposit was deleted, or the cheque came back");
    withdraw(outdated[Standing::Changed], "It was not sent, since its amount or date is out of date",
             "%1 message(s) were left out, since their amount or date is out of date. Please send new ones");
    return told.join('\n');
}

void SendPending(const ChosenRows& list, Screens& screens)
{
    const Rows month = InMonth(list);
    // This comes before the check for outdated messages, since the rows freed here wait again and
    // may be out of date by now.
    OfferUnclearRows(Db(), month);
    if (const QString leftOut = WithdrawOutdated(month); !leftOut.isEmpty()) ask->Say(leftOut);
    Outcome outcome;
    // Read only after the withdrawal, so that the question gives the number of those that are
    // really to go.
    const auto texts =
        Db().Column<QStringList>("select Message from SMSQueue where SentID is null and " + immediate + " and " + month.sql, month.values);
    if (!texts.isEmpty()) {
        // A No ends it all: the scheduled messages are not handed over either.
        if (!ask->Yes(QString("There are %1 SMS pending. Do you want to send them?").arg(texts.size()))) return;
        const TdmMobile mobile(Db(), texts);
        mobile.RequireGateway(screens);
        outcome = mobile.SendWaiting(month);
    }
    // Cancelling the immediate messages holds back the scheduled ones too. Otherwise both outcomes
    // are added up, and the user gets one report.
    if (!outcome.isCancelled) outcome += UploadScheduledQueue(Db(), month);
    // What has failed on the last day of a month isn't on show on the next one.
    const int others = Db().Int("select count(*) from SMSQueue where SentID is null and " + immediate + " and not " + inMonth, month.values);
    outcome.Tell("Message Sent Successfully", others ? QString("No SMS Pending in this month, but %1 in others").arg(others) : "No SMS Pending");
}

void DeletePending(const ChosenRows& list, Screens&)
{
    const Rows month = InMonth(list);
    // An unclaimed row counts as 0 and so is always early enough; one claimed at or after
    // SentLately stays.
    const QString isPending = immediate + " and coalesce(SentID, 0) < :lately";    // Another desk may be sending the others.
    Values values = month.values;
    values.push_back({"lately", SentLately()});
    const auto pending = Db().Column("select SMSID from SMSQueue where " + isPending + " and " + month.sql, values);
    if (pending.isEmpty()) return ask->Say("No SMS Pending");
    if (!ask->MayLose(QString("There are %1 SMS pending. Are you sure you want to delete all of them.").arg(pending.size()))) return;
    Db().Transaction([&] {
        // The condition is tested again with a new SentLately, since another desk may have claimed
        // or sent some while the question stood open. The keys keep out messages that were queued
        // meanwhile, which the user was not asked about.
        Db().Run("delete from SMSQueue where SMSID in (:pending) and " + isPending, {{"pending", pending}, {"lately", SentLately()}});
    });
    // Told only after the transaction, when the rows are gone for good.
    Db().Tell({"SMSQueue"});
    ask->Say("Pending SMS Deleted successfully");
}

void DeleteScheduled(const ChosenRows& chosen, Screens&)
{
    const QVariantList keys = KeysOf(chosen.rows, "SMSID");
    // With a reason given, the cancelled rows stay in the table with the SentID 0. That is how the
    // next step tells them from those that the gateway kept.
    const Cancelled result = CancelScheduled(Db(), {"ScheduleOn is not null and SMSID in (:keys)", {{"keys", keys}}}, deleted);
    Forget(Db(), {"ScheduleOn is not null and SentOn is null and SentID = 0 and SMSID in (:keys)", {{"keys", keys}}});
    if (!result.problem.isEmpty()) ask->Say(result.problem, Ask::Error);
    // The second number is that of all ticked rows. With five ticked, one of them without a day
    // and one kept by the gateway, it says 3/5.
    ask->Say(QString("Deleted Scheduled SMS %1/%2").arg(result.deleted).arg(keys.size()));
}

// What the gateway keeps for a later day is withdrawn there first. If it refuses, the row stays.
void Delete(Database& db, const QVariant& key)
{
    // Only a message that was handed over and whose day is still ahead matches. For any other row
    // nothing is kept, and it goes straight to Forget.
    const Cancelled coming =
        CancelScheduled(db, {"SMSID = :key and SentOn is not null and ScheduleOn > :now", {{"key", key}, {"now", Now()}}}, deleted);
    // This has to stand before Forget, or the history would lose a message that may still reach
    // the client.
    Refuse(!coming.kept.isEmpty(), "The gateway did not withdraw this message, so it may still come");
    Forget(db, {"SMSID = :key", {{"key", key}}});
}

void FetchStatus(Row, Screens&)
{
    if (!ask->Yes("Staus for sms sent or schedule on for last 3 days will be retrieved. Do you want to continue ?")) return;
    // For a scheduled message its own day counts, not that of the handover. On the 10th the range
    // runs from the start of the 7th to the end of the 10th, as the upper bound is the next
    // midnight and is left out.
    RecordSet recent(Db(), "select SMSID, MessageID, StatusDate from SMSQueue where MessageID <> '' and SentOn is not null "
                           "and coalesce(ScheduleOn, SentOn) >= :first and coalesce(ScheduleOn, SentOn) < :next");
    recent.Open({{"first", Today().addDays(-3)}, {"next", Today().addDays(1)}});
    const Gateway gateway(NewGateway);
    // The progress belongs to the loop, so it is gone before the closing message appears.
    for (Progress progress("SMS Status", recent.Count()); const Row& row : recent.Rows()) {
        const TSMSMessageStatus report = gateway.GetDeliveryReport(row.Text("MessageID"));
        // Counted before the answer is judged, or skipped rows would keep the progress from
        // reaching its end.
        progress.Step();
        // An answer without a day, such as that of a refused login, says nothing against a known delivery.
        if (report.status.isEmpty() || (!report.deliveredOn.isValid() && row.Has("StatusDate"))) continue;
        // Each answer is stored at once, so those already fetched stay if a later request fails. A
        // status without a day clears nothing, since rows that have a date were skipped above.
        Db().Run("update SMSQueue set Status = :status, StatusDate = :on where SMSID = :key",
                 {{"status", report.status.left(50)},
                  {"on", report.deliveredOn.isValid() ? QVariant(report.deliveredOn) : QVariant()},
                  {"key", row.Value("SMSID")}});
        Db().Tell({"SMSQueue"});
    }
    ask->Say("SMS Status Updated");
}
}

// The buttons for pending messages work on the whole month, whatever is ticked, while the one for
// scheduled messages takes the ticked rows. Deleting a record goes through Delete, which asks the
// gateway first where it must.
Entity SMSHistory()
{
    return {
        .name = "SMSHistory",
        .caption = "SMS History",
        .tables = {{"SMSQueue"}},
        .remove = Delete,
        .list = {
            .title = "View SMS History : SMS Sent during Month",
            .sql =
                "select SMSID, Name, MobileNo, Message, ReceivedOn as QueuedOn, SentOn, Remark, ScheduleOn, Status, StatusDate from SMSQueue where " +
                inMonth + " order by ReceivedOn desc, SentOn desc nulls last, SMSID desc",
            .columns = {{"Received On", "QueuedOn"},
                        {"Mobile No", "MobileNo"},
                        {"Name", "Name"},
                        {"Message", "Message"},
                        {"Sent On", "SentOn"},
                        {"ScheduledOn", "ScheduleOn"},
                        {"Remark", "Remark", Translated},
                        {"Actual Delivery Status", "Status"},
                        {"Actual Delivered On", "StatusDate"}},
            .buttons = {{.caption = "Send &Pending SMS", .icon = "sms", .always = true, .pressAll = SendPending, .inMenu = true},
                        {.caption = "De&lete Pending SMS", .icon = "delete", .always = true, .pressAll = DeletePending},
                        {.caption = "Delete &Scheduled SMS",
                         .icon = "delete",
                         .always = true,
                         .pressAll = DeleteScheduled,
                         .unticked = "You have not marked any message to be deleted"},
                        {"SMS Stat&us", FetchStatus, "status", true}},
            .question = "Do you Really want to delete selected record(s)"}};
}

}
