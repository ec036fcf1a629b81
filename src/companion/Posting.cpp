#include "companion/Posting.h"
#include "communication/sms/Queue.h"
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
    const QDate due = schedule.Date(schedule.Has("NextExecOn") ? "NextExecOn" : "StartOn"), next = NextRunDay(schedule, due);
    const auto isOver = [&](QDate day) { return schedule.Text("EndMode") == "O" && schedule.Has("EndOn") && schedule.Date("EndOn") < day; };
    const Verdict verdict = Judge(schedule, due);
    db.Transaction([&] {
        const QSqlQuery moved = db.Run("update SMSSchedule set NextExecOn = :next, IsActive = :active where SMSScheduleID = :key and IsActive = 1 "
                                       "and coalesce(NextExecOn, StartOn) = :due",
                                       {{"next", next}, {"active", !isOver(next)}, {"key", schedule.Value("SMSScheduleID")}, {"due", due}});
        if (moved.numRowsAffected() != 1 || isOver(due)) return;
        db.Insert("SMSScheduleDetail", {"SMSScheduleID", "SMSScheduleDetailID", "ExecOn", "IsActive", "Remark", "CreatedOn", "SQLStatement"},
                  {{schedule.Value("SMSScheduleID"), db.GetNextId("SMSScheduleDetail"), due, verdict.waits, verdict.remark, Today(),
                    schedule.Value("SQLStatement")}});
    });
}

const QString waitingRuns = "select s.*, d.SMSScheduleDetailID, d.CreatedOn, d.ExecOn, d.Remark from SMSSchedule s join SMSScheduleDetail d "
                            "on d.SMSScheduleID = s.SMSScheduleID where d.IsActive = 1 and s.ConfirmBeforeScheduling = :confirmed "
                            "order by s.Title, d.ExecOn, d.CreatedOn";

// The rows have Title, ExecOn and SMSScheduleDetailID.
void QueueRuns(Database& db, const std::vector<Row>& runs)
{
    QStringList failures;
    for (const Row& run : runs)
        if (const QString why = QueueRun(db, run.Int("SMSScheduleDetailID")); !why.isEmpty())
            failures << "Title : " + run.Text("Title") + " (Execution On : " + FormatDate(run.Date("ExecOn")) + ") " + Tr(why);
    if (!failures.isEmpty()) ask->Say(Tr("Schedule for the following could not be done : ") + '\n' + failures.join('\n'), Ask::Error);
}

void ConfirmRuns(Database& db, RecordSet& waiting, Screens& screens)
{
    std::vector<QVariantList> lines;
    QStringList summaries;
    for (const Row& run : waiting.Rows()) {
        lines.push_back({run.Value("Title"), run.Value("CreatedOn"), run.Value("ExecOn"), run.Value("Remark"), run.Value("SMSScheduleDetailID")});
        summaries << run.Text("Title") + ": " + ScheduleSummaryText(run);
    }
    summaries.removeDuplicates();
    const auto post = [&db](Row form) {
        std::vector<Row> ticked;
        db.Transaction([&] {
            for (const Row& run : form.Lines("runs").Rows()) {
                db.Run("update SMSScheduleDetail set Remark = :remark, IsActive = :waits where SMSScheduleDetailID = :run and IsActive = 1",
                       {{"remark", run.Value("Remark")}, {"waits", run.Bit("IsActive")}, {"run", run.Value("SMSScheduleDetailID")}});
                if (run.Bit("IsActive")) ticked.push_back(run);
            }
        });
        QueueRuns(db, ticked);
    };
    const Fields columns{{"", "IsActive", Start{true}},        {"Title", "Title", ReadOnly},     {"Created On", "CreatedOn", ReadOnly},
                         {"Execution On", "ExecOn", ReadOnly}, {"Remark", "Remark", Translated}, {"", "SMSScheduleDetailID", Hidden}};
    screens.Fill({.name = "SMSScheduleConfirm",
                  .caption = "SMS Schedule Confirmation",
                  .save = post,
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

void PostSchedules(Database& db, Screens& screens)
{
    CreateDueRuns(db);
    RecordSet waiting(db, waitingRuns);
    waiting.Open({{"confirmed", false}});
    QueueRuns(db, waiting.Rows());
    waiting.Open({{"confirmed", true}});
    if (waiting.Count()) ConfirmRuns(db, waiting, screens);
    db.Tell({"SMSSchedule"});
    sms::UploadScheduledQueue(db).Tell({});
}

void CheckSMSValidity()
{
    const sms::Gateway gateway(sms::NewGateway);
    if (!gateway.IsSet() || sms::Setting("ValidityReadDate24x7") == FormatDate(Today())) return;
    try {
        bool isNumber = false;
        const int days = gateway.GetValidityDays().toInt(&isNumber);
        if (!isNumber) return;
        if (days <= 30) ask->Say(QString("Last %1 days left for SMS service to expire").arg(days));
        sms::SetSetting("ValidityReadDate24x7", FormatDate(Today()));
    } catch (const DatabaseError&) {
    }
}

}
