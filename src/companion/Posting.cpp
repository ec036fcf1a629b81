#include "companion/Posting.h"
#include "companion/Schedule.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

using namespace entity;

namespace companion {
namespace {

struct Verdict {
    bool waits;
    QString remark{};
};
Verdict Judge(Row schedule, QDate due)
{
    if (due == Today()) return {true};
    const QString dates = " executed on " + FormatDate(due) + " but was created on " + FormatDate(Today()) + ". ";
    const QString most = QString::number(schedule.Int("MaxMissDays")), missed = "This schedule was supposed to be" + dates;
    if (!schedule.Bit("ExecuteOnMiss")) return {false, missed + "So this schedule is missed."};
    if (due.addDays(schedule.Int("MaxMissDays")) < Today())
        return {false, missed + "Since the number of days difference is more than " + most + ", so this schedule is missed."};
    return {true, "This schedule was to be" + dates + "Since the number of days difference is not more than " + most +
                      ", so schedule can still be executed."};
}

void AddRun(Database& db, Row schedule)
{
    const bool isFirst = !schedule.Has("NextExecOn");
    const QDate read = schedule.Date(isFirst ? "StartOn" : "NextExecOn"), due = isFirst ? FirstRunDay(schedule) : read;
    const auto isOver = [&](QDate day) { return schedule.Text("EndMode") == "O" && schedule.Has("EndOn") && schedule.Date("EndOn") < day; };
    // One that a Reset has taken back is never missed, and lists all days until the next one, if there is any.
    const bool isAgain = WasReset(db, schedule, due);
    QDate next = due > Today() || isOver(due) ? due : RunDayFrom(schedule, due.addDays(1));
    if (isAgain && !isOver(next)) next = std::max(next, RunDayFrom(schedule, Today()));
    const Verdict verdict = isAgain ? Verdict{true} : Judge(schedule, due);
    db.Transaction([&] {
        const QSqlQuery moved = db.Run("update SMSSchedule set NextExecOn = :next, IsActive = :active where SMSScheduleID = :key and IsActive = 1 "
                                       "and coalesce(NextExecOn, StartOn) = :read",
                                       {{"next", next}, {"active", !isOver(next)}, {"key", schedule.Value("SMSScheduleID")}, {"read", read}});
        if (moved.numRowsAffected() != 1 || next == due) return;
        db.Insert("SMSScheduleDetail",
                  {"SMSScheduleID", "SMSScheduleDetailID", "ExecOn", "FollowedOn", "IsActive", "Remark", "CreatedOn", "SQLStatement"},
                  {{schedule.Value("SMSScheduleID"), db.GetNextId("SMSScheduleDetail"), due, verdict.waits ? QVariant(next) : QVariant(),
                    verdict.waits, verdict.remark, Today(), schedule.Value("SQLStatement")}});
    });
}

// With its clock ahead, a desk has made runs of days still to come. The schedules go back to the first of these, or they would be silent
// until then.
void TakeBackComingRuns(Database& db)
{
    const QString coming = " from SMSScheduleDetail d where d.CreatedOn > :tomorrow";
    const Values tomorrow{{"tomorrow", Today().addDays(1)}};    // One day may lie between two desks at midnight.
    if (!db.Int("select count(*)" + coming, tomorrow)) return;
    db.Transaction([&] {
        db.Run("update SMSSchedule set NextExecOn = (select min(d.ExecOn)" + coming +
                   " and d.SMSScheduleID = SMSSchedule.SMSScheduleID), IsActive = case when EndMode = 'O' and EndOn < NextExecOn then 1 else "
                   "IsActive end "
                   "where SMSScheduleID in (select d.SMSScheduleID" +
                   coming + ')',
               tomorrow);
        db.Run("delete from SMSScheduleDetail where CreatedOn > :tomorrow and SMSScheduleDetailID not in "
               "(select SMSScheduleDetailID from SMSQueue where SMSScheduleDetailID is not null)",
               tomorrow);
        db.Run("update SMSScheduleDetail set CreatedOn = :today where CreatedOn > :tomorrow", {{"today", Today()}, tomorrow[0]});
    });
}

const QString waitingRuns = "select s.*, d.SMSScheduleDetailID, d.CreatedOn, d.ExecOn, d.Remark from SMSSchedule s join SMSScheduleDetail d "
                            "on d.SMSScheduleID = s.SMSScheduleID where d.IsActive = 1 and s.ConfirmBeforeScheduling = :confirmed "
                            "order by s.Title, d.ExecOn, d.CreatedOn";

// The rows have Title, ExecOn and SMSScheduleDetailID. Gives what could not be done.
QStringList QueueRuns(Database& db, const std::vector<Row>& runs)
{
    QStringList failures;
    for (const Row& run : runs)
        if (const QString why = QueueRun(db, run.Int("SMSScheduleDetailID")); !why.isEmpty())
            failures << "Title : " + run.Text("Title") + " (Execution On : " + FormatDate(run.Date("ExecOn")) + ") " + Tr(why);
    return failures;
}

void Tell(const QStringList& failures)
{
    if (!failures.isEmpty()) ask->Say(Tr("Schedule for the following could not be done : ") + '\n' + failures.join('\n'), Ask::Error);
}

// The same run may wait for an answer at several desks, and the first one holds. Whoever has chosen otherwise hears of it.
QString DecidedOtherwise(Database& db, Row run)
{
    const bool isSent = db.Int("select count(*) from SMSScheduleDetail where SMSScheduleDetailID = :run and FollowedOn is not null",
                               {{"run", run.Value("SMSScheduleDetailID")}}) > 0;
    if (isSent == run.Bit("IsActive")) return {};
    return Tr(isSent ? "Another user has already sent the messages of %1" : "Another user has already dropped the messages of %1")
        .arg(run.Text("Title") + " (" + FormatDate(run.Date("ExecOn")) + ')');
}

void ConfirmRuns(Database& db, RecordSet& waiting, Screens& screens, bool comesByItself)
{
    const QString late = "Its day is over, so its messages go late", dropped = "The run was dropped";
    QDate today = Today();
    const auto shownRemark = [&](Row run) { return run.Date("ExecOn") < today && !run.Has("Remark") ? late : run.Value("Remark"); };
    std::vector<QVariantList> lines;
    QStringList summaries;
    for (const Row& run : waiting.Rows()) {
        lines.push_back({run.Value("Title"), run.Value("CreatedOn"), run.Value("ExecOn"), shownRemark(run), run.Value("SMSScheduleDetailID")});
        summaries << run.Text("Title") + ": " + ScheduleSummaryText(run);
    }
    summaries.removeDuplicates();
    // The window may have stood open for days, and the user thinks of the one on which it came.
    const auto tellWhatIsLateNow = [&](Row form) {
        const QDate before = std::exchange(today, Today());
        bool areTicked = false;
        for (const Row& run : form.Lines("runs").Rows())
            if (run.Date("ExecOn") >= before && run.Date("ExecOn") < today) {
                if (!run.Has("Remark")) run["Remark"] = late;
                areTicked |= run.Bit("IsActive");
            }
        Refuse(areTicked, late, "runs");
    };
    const auto post = [&](Row form) {
        tellWhatIsLateNow(form);
        std::vector<Row> ticked;
        QStringList decided;
        db.Transaction([&] {
            for (const Row& run : form.Lines("runs").Rows()) {
                const Row before = waiting.Find({{"SMSScheduleDetailID", run.Int("SMSScheduleDetailID")}});
                const bool isDropped =
                    !run.Bit("IsActive") && run.Text("Remark") == shownRemark(before).toString();    // What the user has typed stays.
                const QSqlQuery answered =
                    db.Run("update SMSScheduleDetail set Remark = :remark, IsActive = :waits, FollowedOn = case when :waits = 1 then FollowedOn end "
                           "where SMSScheduleDetailID = :run and IsActive = 1",
                           {{"remark", isDropped ? dropped : run.Value("Remark")},
                            {"waits", run.Bit("IsActive")},
                            {"run", run.Value("SMSScheduleDetailID")}});
                if (!answered.numRowsAffected())
                    decided << DecidedOtherwise(db, run);
                else if (run.Bit("IsActive"))
                    ticked.push_back(run);
            }
        });
        Tell(QueueRuns(db, ticked));
        decided.removeAll({});
        if (!decided.isEmpty()) ask->Say(decided.join('\n'), Ask::Warning);
    };
    const Fields columns{{"", "IsActive", Start{true}},        {"Title", "Title", ReadOnly},     {"Created On", "CreatedOn", ReadOnly},
                         {"Execution On", "ExecOn", ReadOnly}, {"Remark", "Remark", Translated}, {"", "SMSScheduleDetailID", Hidden}};
    screens.Fill({.name = "SMSScheduleConfirm",
                  .caption = "SMS Schedule Confirmation",
                  .save = post,
                  .comesByItself = comesByItself,
                  .pages = {{"Main",
                             {{"", "runs", Ticks, columns},
                              {"The ticked runs are sent, the others are dropped. Cancel keeps them all for later.", "", Wide},
                              {"Summary :", "summary", Memo, ReadOnly, Start{summaries.join("\n\n")}}}}}},
                 false, [&](EntityModule& form) {
                     form.Set("runs").Append({"Title", "CreatedOn", "ExecOn", "Remark", "SMSScheduleDetailID"}, lines);
                 });
}
}

void CreateDueRuns(Database& db)
{
    TakeBackComingRuns(db);
    RecordSet due(db, "select s.*, t.SQLStatement from SMSSchedule s left join SQLStatement t on t.SQLStatementID = s.SQLStatementID "
                      "where s.IsActive = 1 and coalesce(s.NextExecOn, s.StartOn) <= :today");
    for (due.Open({{"today", Today()}}); due.Count(); due.Reopen())
        for (const Row& schedule : due.Rows()) {
            if (FaultOfRule(schedule).isEmpty()) {
                AddRun(db, schedule);
                continue;
            }
            db.Run("update SMSSchedule set IsActive = 0 where SMSScheduleID = :key", {{"key", schedule.Value("SMSScheduleID")}});
            ask->Say(Tr("The schedule %1 was switched off").arg(schedule.Text("Title")) + '\n' + Tr(FaultOfRule(schedule)), Ask::Warning);
        }
}

namespace {
QStringList QueueUnasked(Database& db)
{
    CreateDueRuns(db);
    RecordSet waiting(db, waitingRuns);
    waiting.Open({{"confirmed", false}});
    const QStringList failures = QueueRuns(db, waiting.Rows());
    db.Tell({"SMSSchedule"});
    return failures;
}
}

void PostUnasked(Database& db)
{
    db.CheckVersion();    // A book that is still to be upgraded lacks columns of the schedules.
    CheckPosted(db, Upload::InBackground);
    const QStringList failures = QueueUnasked(db);
    sms::UploadInBackground(db);
    Tell(failures);    // Nobody may be there to read it.
    sms::NoteUnanswered(db).Tell({});
}

sms::Outcome PostSchedules(Database& db, Screens& screens, Upload upload)
{
    if (upload == Upload::Now) {
        db.CheckVersion();
        CheckPosted(db, upload);
        Tell(QueueUnasked(db));
    } else {
        PostUnasked(db);    // Nobody may be there to answer the question that follows.
    }
    RecordSet waiting(db, waitingRuns);
    waiting.Open({{"confirmed", true}});
    if (waiting.Count()) {
        ConfirmRuns(db, waiting, screens, upload == Upload::InBackground);
        db.Tell({"SMSSchedule"});
        if (upload == Upload::InBackground) sms::UploadInBackground(db);
    }
    if (upload == Upload::InBackground) return {};
    sms::Outcome outcome = sms::UploadScheduledQueue(db);
    return outcome += sms::NoteUnanswered(db);
}

void CheckSMSValidity(Database& db)
{
    const sms::Gateway gateway(sms::NewGateway);
    if (!gateway.IsSet() || sms::Setting("ValidityReadDate24x7") == FormatDate(Today())) return;
    gateway.Ask(gateway.ValidityCall(), &db, [](const net::Reply& reply) {
        bool isNumber = false;
        const int days = sms::ParseValidity(QString::fromUtf8(reply.body)).toInt(&isNumber);
        if (!isNumber) return;
        sms::SetSetting("ValidityReadDate24x7", FormatDate(Today()));
        if (days <= 30) ask->Say(QString("Last %1 days left for SMS service to expire").arg(days));
    });
}

}
