/*
 * Defines the screens for editing, deleting and resetting SMS schedules, and the list of their
 * past runs. While the user edits, the rules of the entity fill the parameter lines from the
 * chosen statement, suggest their days, offer the columns of the list and renew the summary and
 * the counter. On saving, Check first refuses what is unsound and then lets AdjustRuns move
 * NextExecOn, the day on which the next run is due; PutRight follows once the row is saved. Reset
 * works on the stored rows directly, and sets NextExecOn back to the day of the newest run.
 */
#include "companion/Schedule.h"
#include "communication/sms/Templates.h"
#include "companion/Posting.h"
#include "ledger/Deletes.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/Today.h"

using namespace entity;

namespace companion {
namespace {
const QString parameters = "SMSScheduleSQLParam", waitingRuns = "SMSScheduleDetail";
const Codes types{{"Claim", "C"}, {"Loan Interest", "L"}, {"Premium Due", "P"}, {"Wishing List", "W"}};
const Codes modes{{"Daily", "D"}, {"Monthly", "M"}, {"Weekly", "W"}};

// These columns decide on which days a schedule runs. The suggested days, the summary, the check
// for changes by others and AdjustRuns all go by this one list, so a new column of the rule
// belongs here. When a schedule ends is not part of it.
QStringList RuleColumns() { return QStringList{"StartOn", "RepeatMode", "RepeatEvery", "RepeatDay"} + weekdays; }
// The day of the end still counts: with EndOn 10 May a run of 10 May is not over, and one of 11
// May is.
bool IsOver(const QVariant& endMode, const QVariant& endOn, QDate next) { return endMode.toString() == "O" && endOn.toDate() < next; }

// Three fields of the main page share the column RepeatEvery, each with its own caption. This
// condition ties each of them to its mode.
If Repeats(const QString& mode, bool hide = true)
{
    return {[mode](Row row) { return row.Text("RepeatMode") == mode; }, hide};
}

void Start(Row row)
{
    row["StartOn"] = Today();
    row["RepeatEvery"] = 1;
    row["DeliveryBefore"] = 0;
}

void StartParameters(Row row)
{
    // The lines are replaced when another statement is chosen. Without this guard, any other pass
    // of the rule would throw away the values that the user has entered.
    if (!row.Woke("SQLStatementID")) return;
    RecordSet& lines = row.Lines(parameters);
    for (const Row& line : lines.Rows()) lines.Remove(line);
    RecordSet defaults(Db(), "select * from SQLStatementParam where SQLStatementID = :statement order by SQLStatementParamID");
    defaults.Open({{"statement", row.Int("SQLStatementID")}});
    for (const Row& given : defaults.Rows()) {
        const Row line = lines.Add();
        // NameParameter hangs on SQLStatementParamID but looks up by both keys, so SQLStatementID
        // is set before it.
        for (const char* column : {"SQLStatementID", "SQLStatementParamID", "ParamValue"}) line[column] = given.Value(column);
        // With Suggested equal to ParamValue the line counts as untouched, and SuggestDays may
        // replace its value.
        line["Suggested"] = given.Value("ParamValue");
    }
}

// Fills the extra columns of a line from the statement's own parameter. SuggestDays finds FromDay
// and UptoDay by ParamName, and works from Daily, the statement's default, whatever value the line
// has by now.
void NameParameter(Row line)
{
    QSqlQuery found = Db().Run(
        "select ParamName, ParamDataType, ParamValue from SQLStatementParam where SQLStatementID = :statement and SQLStatementParamID = :key",
        {{"statement", line.Int("SQLStatementID")}, {"key", line.Int("SQLStatementParamID")}});
    if (!found.next()) return;
    line["ParamName"] = found.value(0);
    line["ParamDataType"] = found.value(1);
    line["Daily"] = found.value(2);
}

// Until the user enters other values, the list reaches to the next run, and is made early enough for the SMS to go as many days before as he wants.
void SuggestDays(Row row)
{
    // Holds the line of FromDay once it is passed, so that the line of UptoDay can still correct
    // it. It stays empty if UptoDay comes first.
    Row first;
    for (const Row& line : row.Lines(parameters).Rows()) {
        const bool isFirst = line.Text("ParamName") == "FromDay";
        if (!isFirst && line.Text("ParamName") != "UptoDay") continue;
        const int daily = line.Int("Daily");
        const QString value = line.Text("ParamValue");
        // A value that differs from the last suggestion is the user's own and is kept. One that he
        // typed but that equals the suggestion counts as untouched.
        const bool isLeft = value == line.Text("Suggested");
        // FromDay is worked out as if the next run came a day later, so the interval of the rule
        // doesn't push it back. The interval counts for UptoDay.
        QString suggested = isFirst ? QString::number(DaysListed(row, daily, 1)) : SuggestedUptoDay(row, daily);
        // If the SMS are to go earlier from now on, a schedule that runs still has to tell of the nearer days.
        const int before = row.Before("DeliveryBefore").toInt(), nearest = row.Int("DeliveryBefore") > before ? before : suggested.toInt();
        // On a saved schedule an untouched FromDay can fall but not rise. If DeliveryBefore goes
        // from 2 to 5 while the value is 2 and the suggestion is 5, nearest is 2 and the smallest
        // of 5, 2 and 2 stays. If it goes from 5 to 2, the value follows down to 2.
        if (isFirst && isLeft && !row.IsNew()) suggested = QString::number(std::min({suggested.toInt(), value.toInt(), nearest}));
        if (isLeft) line["ParamValue"] = suggested;
        // An UptoDay that differs from the last suggestion, but is one that the schedule itself
        // could suggest, is noted as the suggestion. From then on it counts as untouched and
        // follows the rule again.
        line["Suggested"] = !isLeft && !isFirst && IsSuggestedUptoDay(row, daily, value) ? value : suggested;
        // The SMS went earlier once, and the first day was kept.
        if (!isFirst && isLeft && first && first.Int("ParamValue") > suggested.toInt()) first["ParamValue"] = first.Value("Suggested");
        if (isFirst) first = line;
    }
}

// Compares with the column name, the second part of each pair, and not with the caption. Case
// doesn't matter, as in the column names of SQL.
bool HasDeliveryField(const Codes& dates, Row row)
{
    return std::ranges::any_of(dates,
                               [&](const auto& date) { return date.second.toString().compare(row.Text("DeliveryField"), Qt::CaseInsensitive) == 0; });
}

// A statement that doesn't run offers nothing.
void OfferColumns(Row row)
{
    Codes fields, dates;
    try {
        const int statement = row.Int("SQLStatementID");
        const QString text = Db().Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
        // Schedule 0 stands for the defaults of the statement, so this works before the schedule
        // is saved. The rows are not used, just the names of the columns.
        const CheckedRows list = ResolveScheduleSQL(Db(), text, 0, statement, QDate(1899, 12, 30));
        // The blanks keep an inserted field apart from the words around it: the column Name is put
        // in as " {Name} ".
        for (const QString& column : list.columns) fields.push_back({column, " {" + column + "} "});
        for (const QString& column : list.dateColumns) dates.push_back({ColumnCaption(column), column});
    } catch (const DatabaseError&) {
    }
    row.Suggest("SMSMessage", fields);
    // A new statement drops a delivery date that its list lacks, and so does one that fails, since
    // dates is empty then. When the statement was not changed, the saved choice stays even if the
    // list can't be run now.
    if (row.Woke("SQLStatementID") && !HasDeliveryField(dates, row)) row["DeliveryField"] = QVariant();
    row.Offer("DeliveryField", dates);
}

void TakeTemplate(Row row)
{
    // The text is copied when a template is chosen. Taking the template away leaves the message as
    // it is, and a mere pass of the rule doesn't overwrite what was saved.
    if (row.Woke("SMSInternalNo") && row.Has("SMSInternalNo")) row["SMSMessage"] = sms::GetSMSTemplateById(row.Int("SMSInternalNo")).Message;
}

// The template may change or go later on. Its text doesn't become the user's own by that.
void NoteWhoseText(Row row)
{
    if (row.Woke("SMSInternalNo") || row.Woke("SMSMessage")) row["IsTyped"] = sms::IsTyped(row.Text("SMSMessage"), row.Int("SMSInternalNo"));
}

// The signature takes up room in the SMS, too. The counter and the check of the length both use
// this text, so that they agree.
QString FullText(Row row) { return sms::Signed(row.Text("SMSMessage")); }

// The runs that were made cover the days up to the next one. A new rule begins by then, whatever its own days are, so that it leaves none out. A run
// that a Reset has taken back is still made first.
void AdjustRuns(Row row)
{
    // Runs last in Check, and changes the row and its waiting runs. A new schedule has no runs to
    // adjust.
    if (row.IsNew() || !row.Has("StartOn")) return;
    if (!row.Has("NextExecOn")) {    // Switched on for the first time, it makes up for none of the days before.
        // Started on 1 May and switched on at 10 May, it gets the first day of the rule from 10
        // May on. If the start is today or later, NextExecOn stays empty here.
        if (row.Changed("IsActive") && row.Bit("IsActive") && row.Date("StartOn") < Today()) row["NextExecOn"] = RunDayFrom(row, Today());
        return;
    }
    const auto changed = [row](const QString& column) { return row.Changed(column); };
    // A new message or another number of days before delivery leaves the next run where it is.
    if (std::ranges::none_of(RuleColumns() + QStringList{"IsActive", "EndMode", "EndOn"}, changed)) return;
    // Adding the bool adds one day if the next run is still ahead, since today is covered then.
    // With today 10 May and planned 17 May, from is 11 May. A planned day that has passed moves up
    // to today, unless its run was taken back and the schedule was not just switched on or off.
    const QDate planned = row.Date("NextExecOn"), from = Today().addDays(planned > Today()),
                uncovered = !row.Changed("IsActive") && WasReset(Db(), row, planned) ? planned : std::max(planned, Today());
    // With today 10 May, a start on 1 May and a run planned for 17 May, a change to every day
    // gives 11 May. A change to the 30th of each month keeps 17 May, although the rule doesn't
    // name that day, or the days up to the 30th would be left out.
    const QDate next = row.Date("StartOn") > uncovered ? FirstRunDay(row) : std::min(uncovered, RunDayFrom(row, from));
    // A schedule counts as ended by itself if it was inactive and its old end lay before the
    // planned run. One that the user switched off must not come on again just because its end is
    // moved.
    const bool hadEnded = !row.Before("IsActive").toBool() && IsOver(row.Before("EndMode"), row.Before("EndOn"), planned),
               isOver = IsOver(row.Value("EndMode"), row.Value("EndOn"), next), isStopped = row.Changed("IsActive") && !row.Bit("IsActive");
    if (hadEnded && !isOver) row["IsActive"] = true;
    // With NextExecOn set to the end itself, IsOver is false at a later save, and hadEnded with
    // it.
    row["NextExecOn"] = isStopped && isOver ? row.Date("EndOn") : next;    // Else it would seem to have ended by itself.
    RecordSet& waiting = row.Lines(waitingRuns);
    waiting.Reopen();    // Another desk may have made one meanwhile.
    for (const Row& run : waiting.Rows()) {
        // Stopping takes away every waiting run. Otherwise those go that lie before the start,
        // which may have been moved to a later day.
        if (!isStopped && run.Date("ExecOn") >= row.Date("StartOn")) continue;
        // Once it is switched on again, the days of this run still have to be told.
        if (isStopped) row["NextExecOn"] = std::min(row.Date("NextExecOn"), run.Date("ExecOn"));
        waiting.Remove(run);
    }
}

// What was posted and has not gone out yet goes by the schedule as it is now.
void PutRight(Row row)
{
    CheckPosted(Db(), Upload::Now, row.Int("SMSScheduleID"));
    sms::UploadScheduledQueue(Db(), {"SMSScheduleID = :schedule", {{"schedule", row.Value("SMSScheduleID")}}}).Tell({});
}

// The client would read "{Nmae}". A list that doesn't run has no columns to go by.
void ConfirmFields(Row row)
{
    const Codes* columns = row.In().host->Offered(row, "SMSMessage");
    // Nothing was offered if OfferColumns could not run the list, and then each field would look
    // unknown.
    if (!columns || columns->empty()) return;
    NamedValues known;
    // Each column stands as its own value, so a field is without one just when the list doesn't
    // have it.
    for (const auto& [column, field] : *columns) known.Set(column, column);
    const QString open = sms::FieldWithoutValue(row.Text("SMSMessage"), known);
    if (!open.isEmpty() && !ask->Yes(QString("%1 is no field of this list and would be sent as it stands. Do you want to save?").arg(open)))
        throw Abort{};
}

// A list of no days would tell nobody, and one of birthdays would reach around the year.
void CheckDays(Row row)
{
    std::map<QString, int> days;
    for (const Row& line : row.Lines(parameters).Rows())
        if (line.Text("ParamDataType") == "A") days[line.Text("ParamName")] = line.Int("ParamValue");
    // Equal days are allowed: 3 and 3 list one day, while FromDay 3 with UptoDay 2 is refused.
    // Both must be there as a number of days to be compared.
    Refuse(days.contains("FromDay") && days.contains("UptoDay") && days["UptoDay"] < days["FromDay"], "UptoDay must not be before FromDay",
           parameters);
}

// All refusals and the question of ConfirmFields come before AdjustRuns. So a save that is given
// up has not moved the next run or removed any waiting ones.
void Check(Row row)
{
    CheckDays(row);
    Refuse(!row.Has("DeliveryField"), "Please choose the date that the SMS is sent before", "DeliveryField");
    sms::RefuseTooLong(FullText(row), "SMSMessage");
    // The last argument names the field to complain about. A monthly rule with RepeatEvery 0
    // points to RepeatMode, one with RepeatEvery 1 to RepeatDay, and a weekly one without days to
    // the tick of Sunday.
    Refuse(!FaultOfRule(row).isEmpty(), FaultOfRule(row),
           row.Int("RepeatEvery") < 1      ? "RepeatMode"
           : row.Text("RepeatMode") == "M" ? "RepeatDay"
                                           : "Sunday");
    Refuse(row.Text("EndMode") == "O" && row.Date("EndOn") < row.Date("StartOn"), "The schedule must not end before it starts", "EndOn");
    // An end that has simply passed is not held against a change of the message or the title. It
    // is checked when the schedule is new, or when its end or its activity changes.
    const bool isNewEnd = row.IsNew() || row.Changed("IsActive") || row.Changed("EndMode") || row.Changed("EndOn");
    Refuse(isNewEnd && row.Bit("IsActive") && IsOver(row.Value("EndMode"), row.Value("EndOn"), Today()),
           "An active schedule must not end before today", "EndOn");
    Refuse(row.Bit("ExecuteOnMiss") && row.Int("MaxMissDays") <= 0,
           "Since Execute schedule if scheduling is selected, so please enter the Don't schedule after days.", "MaxMissDays");
    // If the list could not be run there is nothing to compare with, and the saved column is
    // accepted.
    const Codes* dates = row.In().host->Offered(row, "DeliveryField");
    Refuse(dates && !dates->empty() && row.Has("DeliveryField") && !HasDeliveryField(*dates, row),
           QString("\"%1\" is not in the list").arg(row.Text("DeliveryField")), "DeliveryField");
    ConfirmFields(row);
    AdjustRuns(row);
}

// What has gone out stays in the SMS history.
void Remove(Database& db, const QVariant& key)
{
    // The messages are found by the key of their schedule, so they are withdrawn before it is
    // deleted. This takes in those planned for later and those with no sign of having been sent.
    const sms::Cancelled waiting = sms::CancelScheduled(
        db, {"SMSScheduleID = :key and (ScheduleOn > :now or (SentOn is null and coalesce(SentID, 0) = 0))", {{"key", key}, {"now", Now()}}});
    const QString question = "%1 message(s) of this schedule could not be withdrawn and may still come. Do you want to delete it?";
    if (!waiting.kept.isEmpty() && !ask->MayLose(question.arg(waiting.kept.size()))) throw Abort{};
    ledger::Delete{"SMSSchedule"}(db, key);
}

// Takes back the newest run, so that the next posting makes it again. What the gateway kept at an earlier Reset is tried once more.
void Reset(Row schedule, Screens&)
{
    const int key = schedule.Int("SMSScheduleID");
    // Several runs may share a day. The newest one gives the day, and the steps below then go by
    // ExecOn and take in all runs of it.
    RecordSet runs(Db(), "select SMSScheduleDetailID, ExecOn from SMSScheduleDetail where SMSScheduleID = :key "
                         "order by ExecOn desc, CreatedOn desc, SMSScheduleDetailID desc limit 1");
    runs.Open({{"key", key}});
    Refuse(!runs.Count(), "Cannot reset since no SMS has yet been scheduled for the selected SMS Schedule");
    const QDate execOn = runs.At(0).Date("ExecOn");
    const QString day = execOn.toString("dd/MM/yyyy") + " 00:00:00";
    if (!ask->MayLose(
            QString("All the SMS Scheduled on %1 will be deleted and SMS will again be scheduled for %2. Do you want to continue ?").arg(day, day)))
        return;
    const Values run{{"key", key}, {"day", execOn}};
    // What has come and was deleted from the history since doesn't go again.
    const QString ofDay = "SMSScheduleDetailID in (select SMSScheduleDetailID from SMSScheduleDetail where SMSScheduleID = :key and ExecOn = :day) "
                          "and (ReceivedOn is not null or ScheduleOn > :now)";
    const sms::Cancelled result = sms::CancelScheduled(Db(), {ofDay, {run[0], run[1], {"now", Now()}}});
    // Without FollowedOn, FirstDayListed reckons the day after such a run from the rule. This is
    // done even if the user then declines to schedule again.
    Db().Transaction(
        [&] { Db().Run("update SMSScheduleDetail set FollowedOn = null where SMSScheduleID = :key and ExecOn = :day and IsActive = 0", run); });
    if (!result.problem.isEmpty()) ask->Say(result.problem, Ask::Error);
    if (!ask->Yes(QString("Deleted Scheduled SMS %1/%2. Do you want to reschedule for %3").arg(result.deleted).arg(result.seen).arg(day))) return;
    // The three updates belong together: an inactive run without the earlier NextExecOn would not
    // be made again.
    Db().Transaction([&] {
        Db().Run("update SMSScheduleDetail set IsActive = 0, FollowedOn = null where SMSScheduleID = :key and ExecOn = :day", run);
        // A schedule that ended with this run is switched on again, or the run would never be made.
        Db().Run("update SMSSchedule set IsActive = 1 where SMSScheduleID = :key and EndMode = 'O' and EndOn < NextExecOn", {{"key", key}});
        // This must come after the update before it, which compares EndOn with the old NextExecOn.
        // With an end on 31 May and NextExecOn 7 June the schedule is switched on; had NextExecOn
        // gone back to 31 May first, it would stay off.
        Db().Run("update SMSSchedule set NextExecOn = :day where SMSScheduleID = :key", run);
    });
    Db().Tell({"SMSSchedule"});
    ask->Say("SMS Schedule is successfully reset.");
}

Page MainPage()
{
    const Names titles{"select SMSScheduleID, Title, NextExecOn from SMSSchedule order by Title, NextExecOn"};
    Fields fields{{"Title :", "Title", OwnName, Namesakes, titles},
                  {"Type :", "Type", types},
                  {"Is Active", "IsActive"},
                  {"Confirm before scheduling", "ConfirmBeforeScheduling"},
                  {"Repeats :", "RepeatMode", modes},
                  {"Repeat every (days) :", "RepeatEvery", Repeats("D")},
                  {"Repeat every (weeks) :", "RepeatEvery", Repeats("W")},
                  {"Repeat every (months) :", "RepeatEvery", Repeats("M")}};
    // The captions are the first three letters, such as "Sun", while the field keeps the full name
    // of the column.
    for (const QString& day : weekdays) fields.push_back({day.left(3), day, Repeats("W", false)});
    fields.insert(fields.end(), {{"Day of the month :", "RepeatDay", Repeats("M", false)},
                                 {"Start On :", "StartOn"},
                                 {"Ends :", "EndMode", Codes{{"Never", "N"}, {"On a date", "O"}}},
                                 {"End On :", "EndOn", If{[](Row row) { return row.Text("EndMode") == "O"; }}},
                                 {"Summary :", "Summary", ReadOnly, Memo}});
    return {"Main", fields};
}
}

Entity SMSSchedule()
{
    // The rules build on each other: StartParameters makes the lines, NameParameter names them,
    // and SuggestDays needs those names. TakeTemplate likewise sets the message that NoteWhoseText
    // and the counter read. The check of a parameter line just tries whether its text fits its
    // type and drops the result. The runs are limited to active ones, so AdjustRuns sees no
    // others.
    return {.name = "SMSSchedule",
            .caption = "SMS Schedule",
            .tables = {{.name = "SMSSchedule", .extra = {{"Summary", Type::Text}, {"Counter", Type::Text}}},
                       {.name = parameters,
                        .extra = {{"ParamName", Type::Text}, {"ParamDataType", Type::Text}, {"Daily", Type::Int}, {"Suggested", Type::Text}},
                        .check = [](Row line) { ParameterValue(line.Text("ParamDataType"), line.Text("ParamValue"), Today()); }},
                       {.name = waitingRuns, .where = "IsActive = 1", .match = ByAll}},
            .newRow = Start,
            .check = Check,
            // Which days are listed goes by the rule, and what the message may name by the list.
            .recheck =
                [](Row row) {
                    RefuseChangedMeanwhile(row, RuleColumns() + QStringList{"SQLStatementID", "SMSMessage", "DeliveryBefore", "DeliveryField"});
                },
            .rules = {{{"SQLStatementID"}, StartParameters},
                      {{parameters + ".SQLStatementParamID"}, NameParameter},
                      {QStringList{"SQLStatementID", "DeliveryBefore"} + RuleColumns(), SuggestDays},
                      {{"SQLStatementID"}, OfferColumns},
                      {{"SMSInternalNo"}, TakeTemplate},
                      {{"SMSInternalNo", "SMSMessage"}, NoteWhoseText},
                      {{"SMSMessage"}, [](Row row) { row["Counter"] = sms::LengthText(FullText(row), "SMS"); }},
                      {QStringList{"Type"} + RuleColumns(), [](Row row) { row["Summary"] = ScheduleSummaryText(row); }}},
            .remove = Remove,
            .saved = PutRight,
            .pages = {MainPage(),
                      {"SMS Detail",
                       {{"List :", "SQLStatementID", Translated, Pick{.sql = "select SQLStatementID, Title from SQLStatement order by Title"}},
                        {"SMS Name :", "SMSInternalNo", Pick{"SMS"}},
                        {"SMS Message :", "SMSMessage", Memo},
                        {"", "Counter", ReadOnly},
                        {"A right click in the message inserts a field.", "", Wide},
                        {"Delivery SMS before :", "DeliveryBefore"},
                        {"days of :", "DeliveryField"},
                        {"Execute schedule if scheduling is missed", "ExecuteOnMiss", Wide},
                        {"Don't schedule after (days) :", "MaxMissDays", If{[](Row row) { return row.Bit("ExecuteOnMiss"); }}}}},
                      {"Parameter",
                       {{"Parameters :", parameters, Ticks, Fields{{"Name", "ParamName", ReadOnly}, {"Value", "ParamValue"}}},
                        {"FromDay and UptoDay count the days after the day of the run.", "", Wide}}}},
            .list = {.title = "Title",
                     .all = "SMS Schedules",
                     .sql = "select SMSScheduleID, Title, Type, IsActive, RepeatMode, SMSMessage, NextExecOn from SMSSchedule "
                            "where Title like :sprmName order by Title, NextExecOn",
                     .columns = {{"Title", "Title"},
                                 {"Type", "Type", types},
                                 {"Active", "IsActive"},
                                 {"Mode", "RepeatMode", modes},
                                 {"SMS Message", "SMSMessage"},
                                 {"Next Run", "NextExecOn"}},
                     .buttons = {{"Rese&t", Reset, "undo"}},
                     .question = "Do you Really want to delete this record"}};
}

Entity SMSScheduleHistory()
{
    // The condition on ReceivedOn stands in the join and not in a where clause. So a run without
    // any received message still shows, as one line with empty message columns.
    return {
        .name = "SMSScheduleHistory",
        .caption = "SMS Schedule History",
        .tables = {{"SMSScheduleDetail"}},
        .list = {.sql =
                     "select d.SMSScheduleID, s.Title, d.CreatedOn, d.ExecOn, d.IsActive, coalesce(q.Remark, d.Remark) as Remark, q.Name, "
                     "q.MobileNo, q.Message, q.ReceivedOn as QueuedOn, q.SentOn, q.ScheduleOn, q.LastDateToSchedule from SMSScheduleDetail d "
                     "join SMSSchedule s on s.SMSScheduleID = d.SMSScheduleID left join SMSQueue q on q.SMSScheduleDetailID = d.SMSScheduleDetailID "
                     "and q.ReceivedOn is not null "
                     "order by s.Title, d.ExecOn, d.CreatedOn, q.Message, q.Name, q.MobileNo",
                 .columns = {{"Title", "Title"},
                             {"Created On", "CreatedOn"},
                             {"Execution On", "ExecOn"},
                             {"Active", "IsActive"},
                             {"Name", "Name"},
                             {"Mobile No", "MobileNo"},
                             {"Message", "Message"},
                             {"Received On", "QueuedOn", Hidden},
                             {"Sent On", "SentOn"},
                             {"ScheduledOn", "ScheduleOn"},
                             {"Last Date", "LastDateToSchedule", Hidden},
                             {"Remark", "Remark", Translated}}}};
}

}
