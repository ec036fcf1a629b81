#include "communication/appointments/SmsReminder.h"
#include "communication/sms/Templates.h"
#include "companion/Posting.h"
#include "companion/RunMessages.h"
#include "companion/Schedule.h"
#include "platform/data/ConnectionLost.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

// The queue holds the messages of each run as the book gives them. When a run is posted, all its messages are missing there. From then on, until
// its days are over, each posting compares the two again: a client may have paid, moved to another number or died, and his message may wait at
// the gateway for weeks. A run that a Reset has taken back goes on only with what the gateway still has of it.
namespace companion {
namespace {
const QString withdrawn = "It was withdrawn before its day", refused = "It should not go any more, but the gateway did not withdraw it";

// 1 for a schedule s that goes on. One that has ended by itself does, until the messages of its last run have gone out; one that was deleted doesn't.
const QString goesOn = "case when s.IsActive = 1 or (s.EndMode = 'O' and s.EndOn < s.NextExecOn) then 1 else 0 end";
// A row q of the queue that nobody has got yet: it waits here, or at the gateway.
const QString isOpen = "((q.SentOn is null and q.SentID is null) or (q.SentOn is not null and q.ScheduleOn > :now))";
// How many days after it was listed the SMS about a day goes. Until then a client may pay, or his cheque may come back.
const QString daysToSms = "(select max(case when p.ParamDataType = 'A' then cast(v.ParamValue as integer) end) - coalesce(s.DeliveryBefore, 0) "
                          "from SMSScheduleSQLParam v join SQLStatementParam p on p.SQLStatementID = v.SQLStatementID and "
                          "p.SQLStatementParamID = v.SQLStatementParamID where v.SMSScheduleID = s.SMSScheduleID and p.ParamName = 'FromDay')";
// The reminder of an appointment that was deleted with its client, and that the gateway still keeps.
const QString withoutAppointment = "SMSScheduleID is null and AppointmentInternalNo is null and SentOn is not null and ScheduleOn > :now";

// Of a row q of the queue. The key of runs begins with the schedule: without it each row would look through all runs of many months.
const QString withRun = " left join SMSScheduleDetail d on d.SMSScheduleID = q.SMSScheduleID and d.SMSScheduleDetailID = q.SMSScheduleDetailID ";

const QString runs = "select s.*, d.SMSScheduleDetailID, d.CreatedOn, d.ExecOn, d.FollowedOn, l.SQLStatement from SMSScheduleDetail d "
                     "join SMSSchedule s on s.SMSScheduleID = d.SMSScheduleID left join SQLStatement l on l.SQLStatementID = s.SQLStatementID where ";

// How a run stands against the queue.
struct Differences {
    std::vector<sms::Message> missing{};
    QVariantList atGateway{}, waiting{};    // Rows that should not go any more.
    QVariantList right{};                   // Rows that the gateway has kept, and that are to go again.
    int newest = 0;                         // The last row of the schedule at that time.
    int lackRates = 0;                      // Messages that are not sent for want of rates.
};

bool IsSame(Row queued, const sms::Message& message)
{
    // Another desk signs in another way.
    const QString text = queued.Text("Message"), rest = text.mid(message.text.size());
    return text.startsWith(message.text) && (rest.isEmpty() || rest.startsWith(". - ") || rest.startsWith(" - ")) &&
           queued.Text("MobileNo") == NormaliseMobileNo(message.mobile) && queued.Value("ScheduleOn").toDateTime() == message.scheduleOn;
}

// `kept` are rows that the gateway has just refused to withdraw: whom they reach gets no other message about the same.
Differences Compare(Database& db, Row run, const CheckedRows& list, bool isNew, const QVariantList& kept = {})
{
    const QDate execOn = run.Date("ExecOn");
    const int key = run.Int("SMSScheduleDetailID");
    Differences found;
    found.newest = db.Int("select max(SMSID) from SMSQueue where SMSScheduleID = :schedule", {{"schedule", run.Value("SMSScheduleID")}});
    const bool isFollowed = run.Has("FollowedOn");
    // What was withdrawn here may come again, but not what the user has deleted.
    RecordSet queue(db, "select q.SMSID, q.MobileNo, q.Message, q.Subject, q.ScheduleOn, q.SentOn, q.Remark, q.SMSScheduleDetailID, d.ExecOn, "
                        "case when " +
                            isOpen +
                            " then 1 else 0 end as IsActive, case when q.SentID = 0 and q.Remark = :withdrawn then 1 else 0 end as IsWithdrawn "
                            "from SMSQueue q" +
                            withRun + "where q.SMSScheduleID = :schedule and q.ScheduleOn >= :since");
    queue.Open(
        {{"schedule", run.Value("SMSScheduleID")}, {"since", std::min(execOn, Today()).addYears(-1)}, {"now", Now()}, {"withdrawn", withdrawn}});

    std::vector<Row> open, gone;
    QSet<QString> toCome, told, toldThatDay, notWantedLate, withdrawnHere;
    for (const Row& row : queue.Rows()) {
        const QStringList subjects = row.Text("Subject").split('\n');
        const bool isOwn = row.Int("SMSScheduleDetailID") == key;
        if (row.Bit("IsWithdrawn")) {
            if (isOwn) withdrawnHere += QSet<QString>(subjects.begin(), subjects.end());
            continue;
        }
        // Without its subject, nobody can say what a message of a former version should be like now.
        const bool canChange = isOwn && row.Bit("IsActive") && !kept.contains(row.Value("SMSID")) && (isFollowed || row.Has("Subject"));
        (canChange ? open : gone).push_back(row);
        for (const QString& subject : subjects) {
            (canChange ? toCome : row.Text("Remark") == sms::dayWasOver ? notWantedLate : told) << subject;
            if (!canChange && row.Date("ExecOn") == execOn) toldThatDay << subject;
        }
    }
    // An overdue premium is asked for by each run anew. Of all that is still to come, one message is enough.
    const auto isWanted = [&](const QString& subject, QDate upTo) {
        // The SMS may go fewer days before by now, and then be in time.
        const bool isLate = upTo.addDays(-std::max(0, run.Int("DeliveryBefore"))) < Today(),
                   isTold = upTo < execOn ? toldThatDay.contains(subject) : told.contains(subject) || (isLate && notWantedLate.contains(subject));
        return !isTold && (isNew || toCome.contains(subject) || (upTo >= Today() && (isFollowed || withdrawnHere.contains(subject))));
    };
    RunMessages wanted = MessagesOf(db, run, list, isWanted);
    found.lackRates = wanted.lackRates;
    for (sms::Message& message : wanted.messages) {
        const auto isThis = [&](const Row& row) { return IsSame(row, message); };
        if (const auto same = std::ranges::find_if(open, isThis); same != open.end()) {
            if (same->Text("Remark") == refused) found.right << same->Value("SMSID");
            open.erase(same);
        } else if (std::ranges::none_of(gone, isThis)) {
            message.text = sms::Signed(message.text);
            found.missing.push_back(std::move(message));
        }
    }
    for (const Row& row : open) (row.Has("SentOn") ? found.atGateway : found.waiting) << row.Value("SMSID");
    return found;
}

// The list of a run that was taken back reaches as far as its messages.
CheckedRows ListOf(Database& db, Row run)
{
    const QDate next = run.Has("FollowedOn") ? run.Date("FollowedOn")
                                             : db.Date("select max(ScheduleOn) from SMSQueue where SMSScheduleDetailID = :run",
                                                       {{"run", run.Value("SMSScheduleDetailID")}})
                                                   .addDays(1);
    return ResolveScheduleSQL(db, run.Text("SQLStatement"), run.Int("SMSScheduleID"), run.Int("SQLStatementID"), run.Date("ExecOn"), next);
}

// Brings the queue in line with a posted run, unless there is something to be withdrawn at the gateway first: then it gives those rows.
QVariantList PutRight(Database& db, Row run, const QVariantList& kept = {})
{
    Differences found;
    try {
        found = Compare(db, run, ListOf(db, run), false, kept);
    } catch (const ConnectionLost&) {
        throw;
    } catch (const DatabaseError&) {
        return {};    // The list doesn't work any more, which the next run tells.
    }
    if (!found.atGateway.isEmpty() || (found.missing.empty() && found.waiting.isEmpty() && found.right.isEmpty())) return found.atGateway;
    db.Transaction([&] {
        // Another companion may be at the same. Who comes second leaves it.
        if (db.Int("select count(*) from SMSQueue where SMSScheduleID = :schedule and SMSID > :newest",
                   {{"schedule", run.Value("SMSScheduleID")}, {"newest", found.newest}}))
            return;
        sms::Withdraw(db, {"SMSID in (:outdated)", {{"outdated", found.waiting}}}, withdrawn);
        db.Run("update SMSQueue set Remark = null where SMSID in (:right)", {{"right", found.right}});
        sms::QueueMessages(db, found.missing);
    });
    return {};
}

// Queues a reminder anew in place of one that was withdrawn, unless another companion has just done so.
void RenewReminder(Database& db, const QVariant& outdated, const sms::Message& renewed)
{
    db.Transaction([&] {
        if (!db.Int("select count(*) from SMSQueue where AppointmentInternalNo = :appointment and SMSID > :outdated",
                    {{"appointment", renewed.appointment}, {"outdated", outdated}}))
            sms::QueueMessages(db, {renewed});
    });
}

// What to say of the messages that the gateway has kept. Each is told once. It also refuses what another companion has just withdrawn.
QString NoteKept(Database& db, const sms::Cancelled& result)
{
    int count = 0;
    db.Transaction([&] {
        count = db.Run("update SMSQueue set Remark = :refused where SMSID in (:kept) and coalesce(SentID, 1) <> 0 and "
                       "coalesce(Remark, '') <> :refused",
                       {{"refused", refused}, {"kept", result.kept}})
                    .numRowsAffected();
    });
    if (!count) return {};
    const QString told = Tr("%1 message(s) should not go any more, but the gateway did not withdraw them. Please see the SMS History");
    return (told.arg(count) + '\n' + Tr(result.problem)).trimmed();
}
}

void CheckPosted(Database& db, Upload upload, int schedule)
{
    if (upload == Upload::InBackground && sms::AnotherDeskSends(db)) return;    // The gateway gives nothing back to this one.
    const Values values{{"schedule", schedule}, {"now", Now()}, {"today", Today()}};
    auto outdated = db.Column("select q.SMSID from SMSQueue q left join SMSSchedule s on s.SMSScheduleID = q.SMSScheduleID" + withRun +
                                  "where q.SMSScheduleID is not null and :schedule in (0, s.SMSScheduleID) and " + isOpen + " and (" + goesOn +
                                  " = 0 or d.ExecOn < s.StartOn) union select SMSID from SMSQueue where :schedule = 0 and " + withoutAppointment,
                              {values[0], values[1]});
    RecordSet posted(db, runs + "d.IsActive = 0 and d.ExecOn >= s.StartOn and :schedule in (0, s.SMSScheduleID) and " + goesOn +
                             " = 1 and (d.FollowedOn > :today or AddDays(d.FollowedOn, " + daysToSms +
                             ") > :today or exists (select 1 from SMSQueue q where q.SMSScheduleDetailID = "
                             "d.SMSScheduleDetailID and " +
                             isOpen + ")) order by d.ExecOn");
    posted.Open(values);
    QVariantList unfinished;
    for (const Row& run : posted.Rows())
        if (const QVariantList rows = PutRight(db, run); !rows.isEmpty()) {
            outdated += rows;
            unfinished << run.Value("SMSScheduleDetailID");
        }
    const auto reminders = schedule ? std::vector<std::pair<QVariant, sms::Message>>() : appointments::OutdatedReminders(db);
    for (const auto& [row, renewed] : reminders) outdated << row;
    if (outdated.isEmpty()) return;
    const auto finish = [&db, upload, unfinished, reminders](const sms::Cancelled& result) {
        for (const auto& [row, renewed] : reminders)
            if (!result.kept.contains(row)) RenewReminder(db, row, renewed);
        const QString kept = NoteKept(db, result);
        RecordSet again(db, runs + "d.SMSScheduleDetailID in (:runs) order by d.ExecOn");
        again.Open({{"runs", unfinished}});
        for (const Row& run : again.Rows()) PutRight(db, run, result.kept);
        if (upload == Upload::InBackground) sms::UploadInBackground(db);
        if (!kept.isEmpty()) ask->Say(kept, Ask::Warning);
    };
    const sms::Rows rows{"SMSID in (:outdated)", {{"outdated", outdated}}};
    upload == Upload::Now ? finish(sms::CancelScheduled(db, rows, withdrawn)) : sms::CancelInBackground(db, rows, withdrawn, finish);
}

QString QueueRun(Database& db, int key)
{
    RecordSet found(db, runs + "d.SMSScheduleDetailID = :run and d.IsActive = 1");
    found.Open({{"run", key}});
    const Row run = found.Current();
    if (!run) return {};
    CheckedRows list;
    try {
        list = ListOf(db, run);
    } catch (const ConnectionLost&) {
        throw;
    } catch (const DatabaseError&) {
        return "Invalid SQL Statement.";
    }
    for (const char* column : {"MemberInternalNo", "Name", "MobileNo"})
        if (!list.columns.contains(column, Qt::CaseInsensitive)) return "Valid fields not found.";
    const Differences now = Compare(db, run, list, true);
    db.Transaction([&] {
        if (db.Run("update SMSScheduleDetail set IsActive = 0 where SMSScheduleDetailID = :run and IsActive = 1", {{"run", key}}).numRowsAffected())
            sms::QueueMessages(db, now.missing);
    });
    return now.lackRates ? QString("%1 message(s) were left out, since the tariff has no rates for their amounts").arg(now.lackRates) : QString();
}

}
