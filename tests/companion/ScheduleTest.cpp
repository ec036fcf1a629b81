/*
 * Checks how schedules turn into runs, queued messages and gateway requests, and how reminders
 * follow their appointments, on both database engines. Schedules has a tiny book of three members
 * with birthdays in early January and helpers that enter, save and change a schedule;
 * ShippedSchedules runs the delivered lists over a sample book. A case mostly saves a schedule,
 * posts it under a set clock, changes something and posts again, then compares what the gateway
 * took with what the queue holds. module keeps the last schedule entered, and the cases let it go
 * before they close or restore the database.
 */
#include "companion/Schedule.h"
#include "KeepingGateway.h"
#include "backup/Backup.h"
#include "backup/Restore.h"
#include "communication/appointments/SmsReminder.h"
#include "communication/sms/Figures.h"
#include "communication/sms/SmsScreens.h"
#include "companion/Posting.h"
#include "companion/Reminders.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/SmsRequest.h"
#include "fixtures/SampleTest.h"
#include "ledger/Deletes.h"
#include "ledger/Ledger.h"
#include "plans/premium/Arrears.h"
#include "platform/system/Tr.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Claims.h"
#include "support/Desk.h"
#include "support/Refusal.h"
#include <QTest>
#include <QThread>
#include <QTimer>
#include <csignal>

using namespace companion;
using sms::SetSetting;
using testing::ElementsAre, testing::IsEmpty, testing::Not;

class Schedules : public DatabaseTest {
protected:
    // A Wednesday. The birthdays of M1, M2 and M3 on 1, 2 and 3 January are two, three and four
    // days ahead, and many expected days below are counted from that.
    static inline const QDate today{2026, 12, 30};

    Schedules()
    {
        ledger::Attach(*db);
        for (int i : {1, 2, 3})
            Put(*db, "Member", {{"MemberInternalNo", i}, {"Name", "M" + QString::number(i)}, {"ActualBirthDate", QDate(1980, 1, i)}});
        // The condition on :ExecOn holds for any run day after the year 2000, so this list names
        // all three members whatever the day of the run. The number ends in the member's key,
        // which lets a case tell from a request who was meant.
        UseStatement(
            "select MemberInternalNo, Name, '980000000' || MemberInternalNo as MobileNo, ActualBirthDate as Date from Member where :ExecOn > '2000'");
    }
    // Replaces statement 90 under its old number. A schedule that was saved with it keeps pointing
    // there and reads the new text at its next run, which is how a case changes the list behind a
    // schedule.
    void UseStatement(const QString& sql)
    {
        db->Run("delete from SQLStatement where SQLStatementID = 90");
        Put(*db, "SQLStatement", {{"SQLStatementID", 90}, {"SQLStatement", sql}});
    }
    // Gives a new schedule that isn't saved yet. The changes are set after the defaults and so win
    // over them, and columns are set one by one in the given order, as a user would fill in the
    // form. The row belongs to module and is of use only until the next Enter.
    Row Enter(const Values& changes)
    {
        module = std::make_unique<EntityModule>(*db, SMSSchedule());
        module->FormRefresh();
        const Row row = module->Set().Current();
        for (const Values& values : {Values{{"Title", "Wishes"}, {"Type", "W"}, {"SQLStatementID", 90}, {"SMSMessage", "Hi {Name}"}}, changes})
            for (const auto& [column, value] : values) row.Set(column, value);
        return row;
    }
    // Afterwards module stands on the saved schedule, so a case can go on with module->Key(),
    // Change or FormDelete. A second Save enters a further schedule and doesn't touch the first.
    void Save(const Values& changes)
    {
        Enter(changes);
        module->FormSave();
    }
    // As the dialog does it.
    void Change(const Values& changes)
    {
        // The record is read again first, so the changes are set on what the database holds now,
        // runs and next day included. Messages that a change sets free go out before Change
        // returns: some cases count them without posting again.
        module->FormShowRecord(module->Key());
        for (const auto& [column, value] : changes) module->Set().Current().Set(column, value);
        module->FormSave();
        module->entity.saved(module->Set().Current());
    }
    // With Asha in three days, and its reminder, which waits to go out tomorrow.
    void AddAppointment(const QString& reminder, const QVariant& phone = {})
    {
        // The day of the appointment comes from AppointmentDate and only the hour from
        // AppointmentTime, whose own date is another one. With today as 30 December the reminder
        // therefore names 02-01-2027 11:00.
        Put(*db, "Appointment",
            {{"AppointmentInternalNo", 5},
             {"Name", "Asha"},
             {"Phone1", phone},
             {"AppointmentDate", today.addDays(3)},
             {"AppointmentTime", QDateTime(today, QTime(11, 0))},
             {"AlarmType", "D"},
             {"AlarmBefore", 1},
             {"SendSMS", true},
             {"MobileNo", "9800000009"}});
        // The row has no SentOn, so it counts as waiting here and not at the gateway. The number
        // carries the country code, unlike that of the appointment, since this is the form in
        // which the queue keeps it.
        Put(*db, "SMSQueue",
            {{"SMSID", db->GetNextId("SMSQueue")},
             {"MobileNo", "919800000009"},
             {"AppointmentInternalNo", 5},
             {"Message", reminder},
             {"ScheduleOn", Now().addDays(1)}});
    }
    // Gives each run as the day of the month, whether it still waits, and what its remark says
    // after the first comma. A run of the 28th that was missed reads "28:0 so this schedule is
    // missed.", one that waits without a remark "30:1". Runs are joined in the order of their
    // days.
    QString Runs()
    {
        QStringList runs;
        for (QSqlQuery found = db->Run("select ExecOn, IsActive, Remark from SMSScheduleDetail order by ExecOn"); found.next();)
            runs << QString("%1:%2%3").arg(found.value(0).toDate().day()).arg(found.value(1).toInt()).arg(found.value(2).toString().section(',', 1));
        return runs.join('|');
    }

    // A computer has no SMS account yet, so its wishes of January 2061 wait there. A backup from before them is restored, and the account comes the
    // day after.
    QStringList ArrivedAfterRestore(const Values& rule, int restoredOn, int days)
    {
        const QTemporaryDir folder;
        const QString archive = folder.filePath("Trivenska.Bak");
        const QDate first(2061, 1, 1);
        KeepingGateway gateway;
        // Without a host nothing can go out, so all messages made before the account comes have to
        // wait in the queue.
        SetSetting("SMSHost24x7", "");
        // Day -1 is 31 December 2060: the schedule is saved and posted then, and the backup is
        // taken at its end. For restoredOn = 3 the book goes back to that state on 4 January and
        // the account comes on the 5th.
        for (int day = -1; day < days; ++day) {
            const ClockAt then(QDateTime(first.addDays(day), QTime(9, 0)));
            if (day < 0) {
                Values schedule{{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"ExecuteOnMiss", true}, {"MaxMissDays", 5}};
                // The rule is appended, so where it names a column again its value is set last and
                // counts.
                schedule.insert(schedule.end(), rule.begin(), rule.end());
                Save(schedule);
            }
            // The module is let go first, since it holds a record of the book that the restore
            // replaces.
            if (day == restoredOn) module.reset(), backup::RestoreDatabase(*db, archive);
            if (day == restoredOn + 1) SetSetting("SMSHost24x7", gateway.Host());
            PostSchedules(*db, screens);
            if (day < 0) backup::BackupDatabase(*db, archive);
        }
        QStringList arrived;
        // An empty QTime gives midnight, so this takes what is scheduled before the last day
        // begins, and whatever the gateway got without a day.
        for (const auto& sms : gateway.Deliver(QDateTime(first.addDays(days), QTime()))) arrived << sms.text;
        arrived.sort();
        return arrived;
    }

    ClockAt clock{QDateTime(today, QTime(12, 0))};
    SmsServer server;
    Answers answers;
    FormFiller screens;
    // Declared last, it is destroyed first, while the clock, the server and the answers still
    // exist.
    std::unique_ptr<EntityModule> module;
};
BOTH_ENGINES(Schedules);

TEST_P(Schedules, NextRunDaysAndSummaries)
{
    const Values weekly{{"RepeatMode", "W"}, {"Monday", true}, {"Thursday", true}}, monthly{{"RepeatMode", "M"}, {"RepeatDay", 30}};
    // The fourth column is the day from which the next run is sought. Every second week from
    // Thursday, 7 January, leaves out the week of the 11th and gives Monday, the 18th. Day 30
    // becomes 28 in February, yet the run after that is on 30 March again, so the rule keeps its
    // own day and not that of the last run.
    for (const auto& [rule, every, from, next, summary] : std::vector<std::tuple<Values, int, QDate, QDate, QString>>{
             {{}, 1, {2027, 1, 4}, {2027, 1, 5}, "from 30 Dec, 2026, on Every day basis"},
             {weekly, 1, {2027, 1, 4}, {2027, 1, 7}, " Every week on Monday, Thursday"},
             {weekly, 2, {2027, 1, 7}, {2027, 1, 18}, " after every Alternate week on Monday, Thursday"},
             {monthly, 1, {2027, 1, 30}, {2027, 2, 28}, " Every month on day 30"},
             {monthly, 1, {2027, 2, 28}, {2027, 3, 30}, ""},
             {monthly, 3, {2027, 3, 15}, {2027, 3, 30}, " after every 3 months on day 30"}}) {
        const Row row = Enter(rule);
        // Set after the rule, because the summary has to follow each later change of a column as
        // well.
        row["RepeatEvery"] = every;
        EXPECT_EQ(NextRunDay(row, from), next);
        EXPECT_TRUE(row.Text("Summary").endsWith(summary)) << qPrintable(row.Text("Summary"));
        const InLanguage hindi("HIN");
        // In Hindi no small Latin letter may be left once the month is taken out, nor a percent
        // sign. So the whole sentence is translated and each of its placeholders is filled.
        EXPECT_FALSE(ScheduleSummaryText(row).remove("Dec").contains(QRegularExpression("[a-z%]"))) << qPrintable(ScheduleSummaryText(row));
    }
}

TEST_P(Schedules, TheFirstRunIsTheFirstDayOfTheRule)
{
    const Values weekly{{"RepeatMode", "W"}, {"Monday", true}, {"Thursday", true}}, monthly{{"RepeatMode", "M"}, {"RepeatDay", 30}};
    // The start counts itself if the rule allows it: Thursday, 7 January, is its own first run,
    // while from Friday, the 8th, the first is Monday, the 11th. A monthly rule for day 30 that
    // starts on 31 January has missed that month and begins on 28 February.
    for (const auto& [rule, start, first] : std::vector<std::tuple<Values, QDate, QDate>>{{{}, {2027, 1, 3}, {2027, 1, 3}},
                                                                                          {weekly, {2027, 1, 3}, {2027, 1, 4}},
                                                                                          {weekly, {2027, 1, 7}, {2027, 1, 7}},
                                                                                          {weekly, {2027, 1, 8}, {2027, 1, 11}},
                                                                                          {monthly, {2027, 1, 31}, {2027, 2, 28}}}) {
        const Row row = Enter(rule);
        row["StartOn"] = start;
        EXPECT_EQ(FirstRunDay(row), first) << qPrintable(start.toString());
    }
    Save({{"RepeatMode", "W"}, {"Monday", true}});    // on a Wednesday
    // No Monday has come yet, so no run may be made on the day of saving. The schedule only notes
    // 4 January as its next day.
    CreateDueRuns(*db);
    EXPECT_EQ(Runs(), "");
    EXPECT_EQ(db->Date("select NextExecOn from SMSSchedule"), QDate(2027, 1, 4));
}

TEST_P(Schedules, AClockThatWasAYearAheadSilencesNothing)
{
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"EndMode", "O"}, {"EndOn", QDate(2027, 6, 1)}});
    {
        const ClockAt ahead(QDateTime(today.addYears(1), QTime(12, 0)));
        CreateDueRuns(*db);
        // From 30 December to the end on 1 June there are 2 + 31 + 28 + 31 + 30 + 31 + 1 = 154
        // days. With the clock a year ahead all of them are over, and each gets a run that is
        // missed.
        EXPECT_EQ(db->Int("select count(*) from SMSScheduleDetail where IsActive = 0"), 154);
    }
    // With the clock put right the runs of days still to come are gone, the schedule is active
    // again, and the run of today is made as if nothing had happened. The second start shows that
    // this isn't repeated.
    for (int start = 0; start < 2; ++start) PostSchedules(*db, screens);
    EXPECT_EQ(Runs(), "30:0");
    EXPECT_EQ(db->Date("select NextExecOn from SMSSchedule where IsActive = 1"), today.addDays(1));
    EXPECT_EQ(server.Delivered().size(), 3);
}

// A birth date is entered whose day was told to others weeks ago.
TEST_P(Schedules, AClockThatWasYearsBackMakesNoRunAgain)
{
    // Characters 6 to 10 of a date written as yyyy-MM-dd are its month and day, so the list names
    // those whose birthday is the day of the run, whatever the year.
    UseStatement("select MemberInternalNo, Name, '980000000' || MemberInternalNo as MobileNo, ActualBirthDate as Date from Member where "
                 "substr(cast(ActualBirthDate as varchar(30)), 6, 5) = substr(cast(:ExecOn as varchar(30)), 6, 5)");
    const auto isBornToday = [&](int member) {
        db->Run("update Member set ActualBirthDate = :day where MemberInternalNo = :member", {{"day", today.addYears(-40)}, {"member", member}});
    };
    isBornToday(1);
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    PostSchedules(*db, screens);
    // The clock goes 20 days on, then back by six years, then on again. While it is back, M2 gets
    // a birthday on 30 December, a day whose run was already made. A run made again for that day
    // would now wish him something late, but only M1 was ever told.
    for (const QDate day : {today.addDays(20), today.addYears(-6), today.addDays(20)}) {
        const ClockAt now(QDateTime(day, QTime(12, 0)));
        PostSchedules(*db, screens);
        if (day < today) isBornToday(2);
    }
    EXPECT_THAT(server.Delivered(), ElementsAre("919800000001 Hi M1"));
}

TEST_P(Schedules, ARuleWithoutDaysIsRefusedOrSwitchedOff)
{
    // Each rule lacks what it needs to give a day: an interval above zero, a weekday, a day of the
    // month, the number of days allowed for a missed run, an end date, or a delivery field that
    // holds a date.
    for (const Values& rule : {Values{{"RepeatEvery", 0}},
                               {{"RepeatMode", "W"}},
                               {{"RepeatMode", "M"}},
                               {{"ExecuteOnMiss", true}},
                               {{"EndMode", "O"}},
                               {{"DeliveryField", "Name"}}})
        EXPECT_NE(RefusalOf([&] { Save(rule); }), "");
    Save({});
    // This goes past the form, which would refuse it. An interval of zero never reaches a next
    // day, so CreateDueRuns has to switch such a schedule off and make no run.
    db->Run("update SMSSchedule set RepeatEvery = 0");
    CreateDueRuns(*db);
    EXPECT_EQ(db->Int("select IsActive from SMSSchedule"), 0);
    EXPECT_EQ(Runs(), "");
}

TEST_P(Schedules, EachPeriodGetsARunAndTheLastOneEndsTheSchedule)
{
    Save({{"StartOn", today.addDays(-2)}, {"ExecuteOnMiss", true}, {"MaxMissDays", 1}, {"EndMode", "O"}, {"EndOn", today}});
    CreateDueRuns(*db);
    // With one day allowed for a missed run, that of the 28th is two days late and is closed, that
    // of the 29th is one day late and may still go, and that of the 30th is in time. The last one
    // reaches the end date, so the schedule is inactive although its next day is noted.
    EXPECT_EQ(Runs(), "28:0 so this schedule is missed.|29:1 so schedule can still be executed.|30:1");
    EXPECT_EQ(db->Date("select NextExecOn from SMSSchedule where IsActive = 0"), today.addDays(1));
}

TEST_P(Schedules, RunsWaitUntilTheyAreConfirmedOrDropped)
{
    // Two runs wait, of 29 and 30 December. An empty filler leaves the window without an answer,
    // which must neither send nor drop them.
    Save({{"StartOn", today.addDays(-1)}, {"ExecuteOnMiss", true}, {"MaxMissDays", 1}, {"DeliveryBefore", 2}});
    screens.fill = {};
    PostSchedules(*db, screens);
    EXPECT_THAT(server.Sends(), IsEmpty());
    // The runs are listed by day, so this drops that of the 29th and confirms that of the 30th.
    // Its messages go two days before the birthday at 10:00: for M1 that is 30 December, two hours
    // ago, and for M2 31 December.
    screens.fill = [](EntityModule& form) { form.Set("runs").At(0)["IsActive"] = false; };
    PostSchedules(*db, screens);
    EXPECT_THAT(server.Delivered(), ElementsAre("919800000001 Hi M1", "919800000002 Hi M2", "919800000003 Hi M3"));
    EXPECT_EQ(SmsServer::ValueIn(server.Sends().value(0), "ScheduleDate"), "") << "its hour has passed, so it goes at once";
    EXPECT_EQ(SmsServer::ValueIn(server.Sends().value(1), "ScheduleDate"), "12-31-2026 10:00:00") << "the birthday nearest to the run";
    EXPECT_EQ(db->Int("select count(*) from SMSScheduleDetail where IsActive = 1"), 0);
    EXPECT_EQ(db->Value("select Remark from SMSScheduleDetail order by ExecOn limit 1"), "The run was dropped");
}

TEST_P(Schedules, WhoConfirmsSecondHearsWhatTheFirstHasDecidedOtherwise)
{
    for (const char* title : {"A", "B", "C"}) Save({{"Title", title}});
    // Ticks one of three runs and clears the others, and a cleared run counts as dropped.
    const auto tick = [](EntityModule& form, int place) {
        for (int i = 0; i < 3; ++i) form.Set("runs").At(i)["IsActive"] = i == place;
    };
    bool isOther = false;
    screens.fill = [&](EntityModule& form) {
        // PostSchedules opens a second window from within the first. That inner user sends A and
        // drops B and C; then the outer one ticks B alone. They differ about A, which has gone,
        // and B, which was dropped, so two lines are told. About C both agree, and nothing is
        // said.
        if (std::exchange(isOther, true)) return tick(form, 0);
        PostSchedules(*db, screens);    // Another user answers while this one looks at the window.
        tick(form, 1);
    };
    PostSchedules(*db, screens);
    EXPECT_EQ(server.Delivered().size(), 3);
    EXPECT_THAT(answers.said, ElementsAre("Another user has already sent the messages of A (30/12/2026)\n"
                                          "Another user has already dropped the messages of B (30/12/2026)"));
}

// It comes by itself, maybe on a Saturday on which nobody is there.
TEST_P(Schedules, AConfirmationThatStoodOpenTellsThatItsMessagesGoLate)
{
    Save({});
    // Kept outside the callback, so that the clock still stands on the later day when the window
    // is confirmed.
    std::optional<ClockAt> monday;
    const QString late = "Its day is over, so its messages go late";
    screens.fill = [&](EntityModule& form) {
        monday.emplace(QDateTime(today.addDays(2), QTime(9, 0)));
        // The first attempt to save only marks the run and tells that it is late. Nothing may have
        // gone out by then. The confirmation that follows the callback finds the user warned and
        // sends.
        EXPECT_EQ(RefusalOf([&] { form.FormSave(); }), late);
        EXPECT_EQ(form.Set("runs").At(0).Text("Remark"), late);
        EXPECT_THAT(server.Sends(), IsEmpty());
    };
    PostSchedules(*db, screens);
    EXPECT_THAT(server.Sends(), Not(IsEmpty()));
}

TEST_P(Schedules, AFieldThatTheListLacksIsAskedAbout)
{
    answers.yes = false;
    // {name} is found although the column is called Name, so case doesn't matter, and only the
    // misspelt field is asked about. A "no" ends the saving with Abort, which is why the second
    // Save, with the same answers, shows that it asks nothing.
    EXPECT_THROW(Save({{"DeliveryField", "Date"}, {"SMSMessage", "Dear {name} of {Nmae}"}}), Abort);
    EXPECT_THAT(answers.said, ElementsAre("{Nmae} is no field of this list and would be sent as it stands. Do you want to save?"));
    Save({{"DeliveryField", "Date"}, {"SMSMessage", "Dear {name}"}});
}

TEST_P(Schedules, AWaitingRunGoesToTheCorrectedList)
{
    Put(*db, "SQLStatement",
        {{"SQLStatementID", 91},
         {"SQLStatement",
          "select MemberInternalNo, Name, '9800000009' as MobileNo, ActualBirthDate as Date from Member where MemberInternalNo = 2"}});
    // The bool is added to the date as 0 or 1, so the list is put right on the day of the run or
    // on the day after, when the only run is late.
    for (const bool aDayLater : {false, true}) {
        Save({{"DeliveryField", "Date"}, {"EndMode", "O"}, {"EndOn", today}});    // Its only run ends the schedule.
        screens.fill = {};
        PostSchedules(*db, screens);
        const ClockAt corrected(QDateTime(today.addDays(aDayLater), QTime(13, 0)));
        module->FormShowRecord(module->Key());
        module->Set().Current()["SQLStatementID"] = 91;
        // Choosing another list empties the delivery field, since its dates may have other names,
        // so it has to be set again.
        module->Set().Current()["DeliveryField"] = "Date";
        module->FormSave();
        // Now the window is confirmed as it stands. Only the number from the new list may be
        // queued, so the waiting run has to read its list when it goes and not when it was made.
        screens.fill = [](EntityModule&) {};
        PostSchedules(*db, screens);
        EXPECT_EQ(RowsOf(*db, "select MobileNo from SMSQueue"), QStringList{"919800000009"}) << aDayLater;
        module->FormDelete();
        db->Run("delete from SMSQueue");
    }
}

TEST_P(Schedules, AChangedRuleBeginsWhereTheDaysOfTheLastRunEnd)
{
    const QDate start(2027, 2, 1), tomorrow = today.addDays(1);
    // A confirmed run stays as history whatever is changed. One that waits stays with a new title
    // or rhythm, as its days are still to be told, and goes only when the start is moved to 1
    // February, after its day.
    for (const bool wasConfirmed : {true, false})
        for (const auto& [change, next, runs] :
             std::vector<std::tuple<Values, QDate, QString>>{{{{"Title", "Other"}}, tomorrow, "30:1"},
                                                             {{{"StartOn", start}}, start, ""},
                                                             {{{"RepeatMode", "M"}, {"RepeatDay", 5}}, tomorrow, "30:1"},
                                                             {{{"RepeatEvery", 2}}, tomorrow, "30:1"}}) {
            Save({{"DeliveryField", "Date"}});
            screens.fill = wasConfirmed ? std::function([](EntityModule&) {}) : nullptr;
            PostSchedules(*db, screens);
            Change(change);
            EXPECT_EQ(db->Date("select NextExecOn from SMSSchedule"), next);
            EXPECT_EQ(Runs(), wasConfirmed ? "30:0" : runs) << qPrintable(next.toString());
            module->FormDelete();
            db->Run("delete from SMSQueue");
        }
    Save({{"DeliveryField", "Date"}, {"EndMode", "O"}, {"EndOn", today}});
    CreateDueRuns(*db);
    Change({{"RepeatEvery", 2}});
    // The run of 30 December was the last one. A new rhythm mustn't take it away, because no later
    // run would tell of its days.
    CreateDueRuns(*db);
    EXPECT_EQ(Runs(), "30:1") << "the last run of the schedule waits all the same";
    for (const Values& weekly : {Values{{"RepeatMode", "W"}, {"Monday", true}}, {{"StartOn", {}}}})
        for (const auto& [column, value] : weekly) module->Set().Current().Set(column, value);
    EXPECT_NE(RefusalOf([&] { module->FormSave(); }), "");
}

TEST_P(Schedules, WithAnotherTextAndDayNobodyGetsBoth)
{
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"DeliveryBefore", 2}});
    PostSchedules(*db, screens);    // M1, whose hour has passed, gets his at once.
    // M2 and M3 still wait at the gateway for 31 December and 1 January, so theirs are withdrawn
    // and sent with the new text and day. M1 has had his, and gets no second one although the new
    // rule would give him 31 December.
    Change({{"SMSMessage", "Hello {Name}"}, {"DeliveryBefore", 1}});
    PostSchedules(*db, screens);
    EXPECT_EQ(server.Requests().filter("DeleteSchedule").size(), 2);
    EXPECT_THAT(server.Delivered(),
                ElementsAre("919800000001 Hi M1", "919800000002 Hi M2", "919800000003 Hi M3", "919800000002 Hello M2", "919800000003 Hello M3"));
}

// The day that the new rule gives their messages is over, but theirs are still to come.
TEST_P(Schedules, WhoWasToBeToldLaterIsToldAtOnceIfTheSmsAreToGoEarlier)
{
    // The messages are to go on the birthdays themselves, so all three wait at the gateway after
    // the first posting.
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"RepeatMode", "W"}, {"Wednesday", true}});
    PostSchedules(*db, screens);
    const ClockAt tomorrow(QDateTime(today.addDays(1), QTime(12, 0)));
    answers.yes = false;
    // Three days before the birthdays are 29, 30 and 31 December, and by noon of the 31st all of
    // them are over. The messages go at once, which makes 3 + 3 = 6, and without a question, for
    // the answer would be no.
    Change({{"DeliveryBefore", 3}});
    EXPECT_EQ(server.Delivered().size(), 6) << "the birthdays of the first three days of the year";
    EXPECT_THAT(answers.said, IsEmpty());
}

// The gateway was out of reach on the day on which they were to go.
TEST_P(Schedules, WhoWasNotToBeToldLateIsToldInTimeIfTheSmsAreToGoLater)
{
    // Four days before the birthdays are 28, 29 and 30 December, so by the next morning each
    // message has missed its day. The user answers no, and they stay unsent.
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"DeliveryBefore", 4}});
    SetSetting("SMSHost24x7", HttpServer::DeadHost());
    PostSchedules(*db, screens);
    SetSetting("SMSHost24x7", server.Host());
    // At 9:00 the hour of that day, 10:00, is still to come. With one day before the birthday M1
    // is due on 31 December, so none of the three is late any more and each goes.
    const ClockAt tomorrow(QDateTime(today.addDays(1), QTime(9, 0)));
    answers.yes = false;
    for (int start = 0; start < 2; ++start) PostSchedules(*db, screens);
    EXPECT_THAT(server.Delivered(), IsEmpty());
    Change({{"DeliveryBefore", 1}});
    EXPECT_EQ(server.Delivered().size(), 3);
}

// The run would have told of all days until the next one.
TEST_P(Schedules, SwitchedOffWhileARunWaitsItMakesUpForThatOnceItIsOnAgain)
{
    for (const bool isToEnd : {false, true}) {    // before its next run
        Save({{"RepeatMode", "M"}, {"RepeatDay", 30}, {"ConfirmBeforeScheduling", true}});
        CreateDueRuns(*db);
        ASSERT_EQ(Runs(), "30:1");
        if (isToEnd) Change({{"EndMode", "O"}, {"EndOn", today.addDays(20)}});
        // Switching it off removes the waiting run, whose days reached up to 30 January. They
        // would be lost if the schedule simply went on with its next day.
        Change({{"IsActive", false}});
        EXPECT_EQ(Runs(), "");
        const ClockAt later(QDateTime(today.addDays(5), QTime(9, 0)));
        // On 4 January it gets a run for that very day, which tells of the rest of the month. This
        // holds too when the schedule ends on 19 January, before its next regular run would come.
        Change({{"IsActive", true}});
        CreateDueRuns(*db);
        EXPECT_EQ(Runs(), "4:1") << isToEnd;
        module->FormDelete();
    }
}

// One has it run every third day, the other another list, whose days would be those of a daily run.
TEST_P(Schedules, TwoDesksLeaveNoListThatMissesDays)
{
    Save({{"DeliveryField", "Date"}});
    EntityModule other(*db, SMSSchedule());
    // Both forms hold the same state now. The other desk saves second and has changed other
    // columns, yet its list was reckoned for a daily run while the stored rule says every third
    // day. Merging the two would leave days out, so its save is refused.
    other.FormShowRecord(module->Key());
    Change({{"RepeatEvery", 3}});
    other.Set().Current()["SQLStatementID"] = 2;
    other.Set().Current()["DeliveryField"] = "Date";
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "Another user has changed Repeat every (days) meanwhile. Please open the record again.");
}

TEST_P(Schedules, OneThatHasEndedGoesOnOnceItsEndIsMoved)
{
    Save({{"DeliveryField", "Date"}, {"EndMode", "O"}, {"EndOn", today}, {"ConfirmBeforeScheduling", false}});
    CreateDueRuns(*db);
    const ClockAt nextWeek(QDateTime(today.addDays(7), QTime(12, 0)));
    // The stored end is a week ago, so the switch alone isn't enough, and the form says why.
    EXPECT_EQ(RefusalOf([&] { Change({{"IsActive", true}}); }), "An active schedule must not end before today");
    for (const auto& [change, isActive] :
         {std::pair{Values{{"EndOn", today.addDays(2)}}, 0}, {{{"EndOn", today.addDays(9)}}, 1}, {{{"EndMode", "N"}}, 1}}) {
        // Puts the schedule back to its ended state before each change. An end two days after the
        // old one is still over a week later and leaves it off; one nine days after, or none at
        // all, switches it on again.
        db->Run("update SMSSchedule set IsActive = 0, EndMode = 'O', EndOn = :end, NextExecOn = :next", {{"end", today}, {"next", today.addDays(1)}});
        Change(change);
        EXPECT_EQ(db->Int("select IsActive from SMSSchedule"), isActive);
    }
    // The next day is that of the change and not the stored 31 December, so it makes no runs for
    // the week in which it had ended.
    EXPECT_EQ(db->Date("select NextExecOn from SMSSchedule"), today.addDays(7));
}

TEST_P(Schedules, OneThatEndedBetweenItsRunsGoesOnWhereTheLastOneEnded)
{
    Save({{"DeliveryField", "Date"}, {"RepeatMode", "W"}, {"Wednesday", true}, {"ConfirmBeforeScheduling", false}});
    CreateDueRuns(*db);
    Change({{"EndMode", "O"}, {"EndOn", today.addDays(2)}});
    const ClockAt nextRun(QDateTime(today.addDays(7), QTime(12, 0)));
    // On 6 January the schedule is past its end of the 1st, so this makes no run and switches it
    // off. The last run was that of 30 December, whose days ended before the 6th.
    CreateDueRuns(*db);
    const ClockAt later(QDateTime(today.addDays(9), QTime(12, 0)));
    // Without an end it is active again on 8 January and runs that day. Counted from the Wednesday
    // of the 6th, its next run would be on the 13th, and the days between would be told to nobody.
    Change({{"EndMode", "N"}});
    EXPECT_EQ(db->Date("select NextExecOn from SMSSchedule"), today.addDays(9)) << "not only a week after the run that never was";
}

TEST_P(Schedules, OneThatSendsATemplateFollowsItsChanges)
{
    Put(*db, "SMS", {{"SMSInternalNo", 900}, {"Name", "Mine"}, {"SMSGroupInternalNo", 2}, {"Message", "Hi {Name}"}});
    Save({{"SMSInternalNo", 900}, {"DeliveryField", "Date"}});
    // Edits the template in its own form, as a user would, and gives the text that the schedule
    // holds afterwards. The schedule is never saved here, so a new text can only come from saving
    // the template.
    const auto edit = [&](const QString& message) {
        EntityModule text(*db, sms::SMS());
        text.FormShowRecord(900);
        text.Set().Current()["Message"] = message;
        text.FormSave();
        return db->Value("select SMSMessage from SMSSchedule").toString();
    };
    EXPECT_EQ(edit("Dear {Name}"), "Dear {Name}");
    EXPECT_EQ(edit("Dear {Name} of {Age}"), "Dear {Name}") << "its list may not tell the age";
    // Template and schedule agree again after this. From the next change on the schedule has a
    // text of its own, and what happens to the template no longer reaches it.
    edit("Dear {Name}");
    Change({{"SMSMessage", "My own text"}});
    EXPECT_EQ(edit("Hello {Name}"), "My own text");
}

TEST_P(Schedules, OneThatIsSwitchedOnLaterMakesUpForNothing)
{
    Save({{"DeliveryField", "Date"}, {"IsActive", false}, {"ExecuteOnMiss", true}, {"MaxMissDays", 10}});
    const ClockAt nextWeek(QDateTime(today.addDays(7), QTime(12, 0)));
    // Ten days are allowed for missed runs, but none was missed while the schedule was off. So the
    // first run is that of the day on which it is switched on, 6 January.
    Change({{"IsActive", true}});
    CreateDueRuns(*db);
    EXPECT_EQ(Runs(), "6:1");
}

TEST_P(Schedules, OneSmsForSeveralPremiumsComesBeforeTheFirstOfThem)
{
    // Looks for a template that another one sums up, for several premiums in one message. Its
    // number depends on the delivered data, so it is read and not written here.
    const int summarised = db->Int("select SummarySMSOfSMSID from SMS where Message like '%{DueDateActualPremium}%' and SummarySMSOfSMSID > 0");
    ASSERT_GT(summarised, 0);
    // All three premiums go to one number, with the earliest not in first place. The single
    // message has to go two days before 4 January, the day of the second row, and so on the 2nd.
    UseStatement("select MemberInternalNo, Name, '9800000001' as MobileNo, 100 as NetPremium, "
                 "case MemberInternalNo when 1 then '2027-01-11' when 2 then '2027-01-04' else '2027-01-20' end as DueDate from Member "
                 "where :ExecOn > '2000'");
    Save({{"SMSInternalNo", summarised}, {"DeliveryField", "DueDate"}, {"DeliveryBefore", 2}, {"ConfirmBeforeScheduling", false}});
    PostSchedules(*db, screens);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 1);
    EXPECT_EQ(db->Date("select ScheduleOn from SMSQueue"), QDate(2027, 1, 2));
}

TEST_P(Schedules, ARunWithABadListGoesOnWaiting)
{
    // The first statement would change the book and is refused before it runs, which the count of
    // members at the end proves. The second one has no telephone number, so nobody could be
    // written to. In both cases the run stays and can go once the list is put right.
    for (const auto& [sql, why] :
         {std::pair{"delete from Member", "Invalid SQL Statement."}, {"select Name from Member", "Valid fields not found."}}) {
        UseStatement(sql);
        Save({{"DeliveryField", "Date"}, {"ConfirmBeforeScheduling", false}});
        PostSchedules(*db, screens);
        EXPECT_TRUE(answers.said.last().endsWith(QString("Title : Wishes (Execution On : 30/12/2026) ") + why));
        EXPECT_EQ(Runs(), "30:1");
        // A waiting run goes with its schedule.
        module->FormDelete();
        EXPECT_EQ(Runs(), "");
    }
    EXPECT_EQ(db->Int("select count(*) from Member"), 3);
}

TEST_P(Schedules, TwoCompanionsPostOneRunAndOneSmsForEachRecipient)
{
    Save({{"ConfirmBeforeScheduling", false}, {"StartOn", today.addDays(-30)}});
    // The posting happens over connections of their own, so the one of the fixture is closed
    // meanwhile, and the module that uses it goes first.
    module.reset();
    db.Close();
    const auto post = [&] { PostSchedules(*db.Connect(), screens); };
    Desk first(post), second(post);
    ASSERT_TRUE(first.Finished() && second.Finished());
    db.Open();
    // From 30 November to 30 December there are 31 days, and each may have one run although both
    // companions make them. Only the run of today sends, as missed ones aren't allowed here, which
    // leaves one message for each of three members.
    EXPECT_EQ(db->Int("select count(*) from SMSScheduleDetail"), 31);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 3);
    EXPECT_EQ(server.Delivered().size(), 3);
}

// Both see the same messages that should not go any more, as when the day begins in an office.
TEST_P(Schedules, TwoCompanionsWithdrawAMessageAndSendTheRightOneOnce)
{
    Save({{"ConfirmBeforeScheduling", false}});
    module.reset();
    AddAppointment("Appintment with Asha on 02-01-2027 11:00");
    PostSchedules(*db, screens);
    // In the first round the gateway refuses to give the same message back twice, in the second it
    // agrees both times. Neither answer may make a companion believe that it alone has to send the
    // new text.
    for (const bool refusesTheSecond : {true, false}) {
        QSet<QString> withdrawn;
        server.AnswerWith([&](const QString& request) {
            const QString id = SmsServer::ValueIn(request, "MSGID");
            // The delay keeps the first withdrawal open while the second companion reaches the
            // same message.
            if (request.contains("DeleteSchedule")) QThread::msleep(50);
            if (refusesTheSecond && withdrawn.contains(id)) return HttpServer::Answer{"Message not found"};
            if (!id.isEmpty()) withdrawn << id;
            return SmsServer::Usual(request);
        });
        // Each round adds an x to all names, so that the four messages at the gateway no longer
        // match the book. After the second round they have to read "xx", once each.
        db->Run("update Member set Name = Name || 'x'");
        db->Run("update Appointment set Name = Name || 'x'");
        db.Close();
        const auto post = [&] { PostSchedules(*db.Connect(), screens); };
        Desk first(post), second(post);
        ASSERT_TRUE(first.Finished() && second.Finished());
        db.Open();
        const QString x = refusesTheSecond ? "x" : "xx";
        EXPECT_THAT(RowsOf(*db, "select Message from SMSQueue where SentOn is not null order by Message"),
                    ElementsAre("Appintment with Asha" + x + " on 02-01-2027 11:00", "Hi M1" + x, "Hi M2" + x, "Hi M3" + x));
    }
}

// The gateway refuses to give back what it has given back already.
TEST_P(Schedules, AWithdrawalWhoseAnswerIsLostCostsNobodyHisMessage)
{
    KeepingGateway gateway;
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    PostSchedules(*db, screens);
    db->Run("update Member set Name = 'Asha' where MemberInternalNo = 1");
    // The gateway hands the message to M1 back, but the program doesn't hear of it. At the second
    // posting it asks again and is told that there is no such message. That has to count as
    // withdrawn, or Asha would never get the new wish.
    gateway.losesNext = true;
    for (int posting = 0; posting < 2; ++posting) PostSchedules(*db, screens);
    QStringList arrived;
    for (const auto& sms : gateway.Deliver(Now().addDays(5))) arrived << sms.text;
    arrived.sort();
    EXPECT_EQ(arrived, QStringList({"Hi Asha", "Hi M2", "Hi M3"}));
}

TEST_P(Schedules, ADeskWithoutAnAccountTellsOfNoFailureWhileAnotherOneSends)
{
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    // Sets the account of this desk, posts, and gives the first line that the user hears.
    // "Success" and "Nothing" are what Tell says when messages went out and when there was nothing
    // to do.
    const auto post = [&](const QString& host, Upload upload) {
        SetSetting("SMSHost24x7", host);
        answers.said.clear();
        PostSchedules(*db, screens, upload).Tell("Success", "Nothing");
        return answers.said.join('\n').section('\n', 0, 0);
    };
    EXPECT_EQ(post("", Upload::InBackground), "3 message(s) could not be sent and wait in the SMS queue") << "nobody sends";
    EXPECT_EQ(post(server.Host(), Upload::Now), "Success");
    // One more birthday gives each of the following postings a message that waits.
    Put(*db, "Member", {{"MemberInternalNo", 4}, {"Name", "M4"}, {"ActualBirthDate", QDate(1980, 1, 4)}});
    const ClockAt tomorrow(Now().addDays(1));
    const QString waits = "1 message(s) could not be sent and wait in the SMS queue";    // The built-in database has no other desk.
    EXPECT_EQ(post("", Upload::InBackground), db->IsServer() ? "Nothing" : waits);
    EXPECT_EQ(post("", Upload::Now), db->IsServer() ? "1 message(s) go out from the desk that has the SMS account" : waits);
    SetSetting("SMSHost24x7", server.Host());
    CheckSMSValidity(*db);
    // The answer comes later through the event loop. The date that it stores marks this desk as
    // one that has had the account, so from now on an upload that fails here is its own affair and
    // is told.
    ASSERT_TRUE(QTest::qWaitFor([&] { return !sms::Setting("ValidityReadDate24x7").isEmpty(); }));
    EXPECT_EQ(post("", Upload::InBackground), waits) << "it had the account itself";
    const ClockAt dayAfter(Now().addDays(1));
    EXPECT_EQ(post(server.Host(), Upload::Now), "Success") << "now another desk has it";
    Put(*db, "Member", {{"MemberInternalNo", 5}, {"Name", "M5"}, {"ActualBirthDate", QDate(1980, 1, 5)}});
    EXPECT_EQ(post("", Upload::InBackground), db->IsServer() ? "Nothing" : waits);
}

TEST_P(Schedules, KilledBetweenQueueingAndUploadItLosesNothingAndSendsNothingTwice)
{
    Save({{"ConfirmBeforeScheduling", false}});
    module.reset();
    db.Close();
    Desk killed([&] {
        const auto own = db.Connect();
        // Ends the process the moment the rows of the queue are saved, before any upload. Signal 0
        // does nothing, so earlier changes to other tables pass.
        own->OnSave(own.get(), [](const Changes& changes) { raise(changes.tables.contains("SMSQueue") ? SIGKILL : 0); });
        PostSchedules(*own, screens);
    });
    // The desk must not have come to its end, or the test would have proved nothing. The three
    // rows are in the queue then, and the gateway has seen no request to send.
    ASSERT_FALSE(killed.Finished());
    db.Open();
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 3);
    EXPECT_THAT(server.Sends(), IsEmpty());
    // The first start sends what was left behind, and the second finds nothing more to do.
    for (int start = 0; start < 2; ++start) PostSchedules(*db, screens);
    EXPECT_THAT(server.Delivered(), ElementsAre("919800000001 Hi M1", "919800000002 Hi M2", "919800000003 Hi M3"));
}

TEST_P(Schedules, ResetTakesBackWhatWentOutAndWhatStillWaits)
{
    Save({{"ConfirmBeforeScheduling", false}, {"EndMode", "O"}, {"EndOn", today}});    // Its first run is its last.
    // M2 is refused for want of credit, so one message still waits here while two are at the
    // gateway.
    server.AnswerWith(
        [](const QString& request) { return request.contains("M2") ? HttpServer::Answer{"INSUFFICIENT_CREDIT"} : SmsServer::Usual(request); });
    PostSchedules(*db, screens);
    // All three count as taken back, 3/3, but only two of them need a request to the gateway. The
    // schedule had ended with its only run, and it has to become active again for the run to be
    // repeated.
    Press(module->entity, "Rese&t", module->Set().Current(), screens);
    EXPECT_TRUE(answers.said.contains("Deleted Scheduled SMS 3/3. Do you want to reschedule for 30/12/2026 00:00:00"));
    EXPECT_EQ(server.Requests().filter("MSGID").size(), 2);
    server.AnswerWith(SmsServer::Usual);
    PostSchedules(*db, screens);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is not null"), 3);
    module->FormShowRecord(module->Key());
    // Has neither SentOn nor a message number, as one that was queued and never went out.
    Put(*db, "SMSQueue", {{"SMSID", 900}, {"SMSScheduleID", module->Key()}, {"MobileNo", "919800000009"}});
    // By noon of 2 January the messages to M1 and M2 have come, and that to M3 is still at the
    // gateway. Deleting the schedule keeps the rows of the first two and removes the third and the
    // waiting one.
    const ClockAt afterTwoOfThem(QDateTime(QDate(2027, 1, 2), QTime(12, 0)));
    module->FormDelete();
    EXPECT_EQ(RowsOf(*db, "select MobileNo from SMSQueue where SentOn is not null or SentID is null order by MobileNo"),
              QStringList({"919800000001", "919800000002"}))
        << "what waits here or at the gateway goes with the schedule, and the history keeps what went out";
}

// A run lists the days of a week that begins seven days after it. If it is the last of its schedule, the third birthday is never told.
TEST_P(Schedules, ResetOnALaterDayLeavesNobodyOut)
{
    for (const auto& [member, day] : {std::pair{1, 8}, {2, 12}, {3, 15}})
        db->Run("update Member set ActualBirthDate = :day where MemberInternalNo = :member", {{"day", QDate(2027, 1, day)}, {"member", member}});
    UseStatement("select MemberInternalNo, Name, '980000000' || MemberInternalNo as MobileNo, ActualBirthDate as Date from Member "
                 "where ActualBirthDate between :FromDay and :UptoDay");
    // Both parameters start at 7. For a weekly rule the list grows by six days, so the run of 30
    // December covers 6 to 12 January and names the birthdays of the 8th and the 12th, but not
    // that of the 15th.
    for (const auto& [key, name] : {std::pair{1, "FromDay"}, {2, "UptoDay"}})
        Put(*db, "SQLStatementParam",
            {{"SQLStatementID", 90}, {"SQLStatementParamID", key}, {"ParamName", name}, {"ParamValue", "7"}, {"ParamDataType", "A"}});
    // The number is how many are told after the reset. A schedule without an end goes on and
    // reaches the third birthday as well; one that ended on 30 December only repeats its two.
    for (const auto& [ends, toldAgain] : {std::pair{"N", 3}, {"O", 2}}) {
        const qsizetype before = server.Delivered().size();
        const ClockAt now(QDateTime(today, QTime(12, 0)));
        Save({{"ConfirmBeforeScheduling", false},
              {"DeliveryField", "Date"},
              {"RepeatMode", "W"},
              {"Wednesday", true},
              {"EndMode", ends},
              {"EndOn", today}});
        PostSchedules(*db, screens);
        EXPECT_EQ(server.Delivered().size() - before, 2) << ends;
        const ClockAt later(QDateTime(today.addDays(8), QTime(12, 0)));
        module->FormShowRecord(module->Key());
        // It is 7 January, a day after the next regular run. The days of the run that is taken
        // back must still be listed from where they began, or the birthday of the 8th or the 12th
        // would be lost.
        Press(module->entity, "Rese&t", module->Set().Current(), screens);
        Change({{"StartOn", today.addDays(-7)}});    // The run is made again all the same.
        PostSchedules(*db, screens);
        EXPECT_EQ(server.Delivered().size() - before, 2 + toldAgain) << ends;
        module->FormDelete();
    }
}

TEST_P(Schedules, ResetNeverSendsAgainWhatTheGatewayKept)
{
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});    // The birthdays of the first three days of the year.
    PostSchedules(*db, screens);
    server.AnswerWith([](const QString& request) {
        // Only the message to M2 is given back, so he alone may be written to again. The others
        // keep what the gateway holds.
        return request.contains("DeleteSchedule") && !request.contains("id919800000002") ? HttpServer::Answer{"Too late"} : SmsServer::Usual(request);
    });
    // After the first reset the schedule is unchanged, then it has another text, then another day.
    // None of that may make M1 and M3 look like people who haven't been told.
    for (const auto& [text, daysBefore] : {std::pair{"Hi {Name}", 0}, {"Hello {Name}", 0}, {"Hi {Name}", 1}}) {
        module->FormShowRecord(module->Key());
        module->Set().Current()["SMSMessage"] = text;
        module->Set().Current()["DeliveryBefore"] = daysBefore;
        module->FormSave();
        module->FormShowRecord(module->Key());
        Press(module->entity, "Rese&t", module->Set().Current(), screens);
        PostSchedules(*db, screens);
    }
    EXPECT_EQ(answers.said.count("Deleted Scheduled SMS 1/3. Do you want to reschedule for 30/12/2026 00:00:00"), 3);
    EXPECT_THAT(server.Delivered(), ElementsAre("919800000001 Hi M1", "919800000002 Hi M2", "919800000003 Hi M3", "919800000002 Hi M2",
                                                "919800000002 Hello M2", "919800000002 Hi M2"));
}

TEST_P(Schedules, ResetNeverSendsAgainWhatHasComeAndWasDeletedFromTheHistory)
{
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});    // The birthdays of the first three days of the year.
    PostSchedules(*db, screens);
    // The wish for M1 has come at 10:00. Deleting its row from the history takes away the visible
    // trace of it, and the reset still has to know that he was told. M3 is taken back and sent
    // again, which makes two requests for him.
    const ClockAt afterTheFirst(QDateTime(QDate(2027, 1, 1), QTime(12, 0)));
    EntityModule history(*db, sms::SMSHistory());
    history.FormShowRecord(db->Value("select SMSID from SMSQueue where MobileNo = '919800000001'"));
    history.FormDelete();
    Press(module->entity, "Rese&t", module->Set().Current(), screens);
    PostSchedules(*db, screens);
    EXPECT_EQ(server.Delivered().filter("M1").size(), 1);
    EXPECT_EQ(server.Delivered().filter("M3").size(), 2);
}

// A family with one mobile has two birthdays on one day. The gateway gives back only the second message.
TEST_P(Schedules, ResetTellsTheMessagesToOneNumberApart)
{
    // Both messages now have the same number and the same day, and differ only in the member and
    // the text.
    db->Run("update Member set ActualBirthDate = '1980-01-01'");
    UseStatement("select MemberInternalNo, Name, '9800000001' as MobileNo, ActualBirthDate as Date from Member where :ExecOn > '2000' and "
                 "MemberInternalNo < 3");
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    PostSchedules(*db, screens);
    const QStringList sent = server.Delivered();
    ASSERT_EQ(sent.size(), 2);
    bool isFirst = true;
    server.AnswerWith([&isFirst](const QString& request) {
        // The first message asked for stays at the gateway and the second comes back, so one may
        // be sent again: 2 + 1 = 3. If number and day alone told them apart, either both or
        // neither would go.
        return request.contains("DeleteSchedule") && std::exchange(isFirst, false) ? HttpServer::Answer{"Too late"} : SmsServer::Usual(request);
    });
    module->FormShowRecord(module->Key());
    Press(module->entity, "Rese&t", module->Set().Current(), screens);
    PostSchedules(*db, screens);
    EXPECT_EQ(server.Delivered().size(), 3) << qPrintable(server.Delivered().join('|'));
}

// Since then one has another name, and one has died.
TEST_P(Schedules, WhatAResetHasLeftAtTheGatewayStillFollowsTheBook)
{
    struct : Answers {
        bool makesAgain = true;
        // Says no only to the question whether the run is to be made again, and leaves all others
        // to the base class, which also notes them.
        bool Yes(const QString& question) override { return Answers::Yes(question) && (makesAgain || !question.startsWith("Deleted")); }
    } user;
    // Gives M2 a policy, on which his death can be entered below as a claim.
    Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", 5}, {"HolderInternalNo", 2}});
    for (const bool makesAgain : {true, false}) {
        user.makesAgain = makesAgain;
        Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
        PostSchedules(*db, screens);
        // The gateway can't be reached during the reset, so none of the messages comes back and
        // all of them stay there.
        SetSetting("SMSHost24x7", HttpServer::DeadHost());
        Press(module->entity, "Rese&t", module->Set().Current(), screens);
        SetSetting("SMSHost24x7", server.Host());
        const qsizetype before = server.Delivered().size();
        // The message to M1 has the wrong name now, and that to M2 must not come at all. The next
        // posting has to withdraw both and send one new text, whether or not the run is made
        // again. The second posting must add nothing.
        db->Run("update Member set Name = 'Asha' where MemberInternalNo = 1");
        PutClaim(*db, 60, 5, "DT", Today());
        for (int start = 0; start < 2; ++start) PostSchedules(*db, screens);
        EXPECT_EQ(server.Delivered().mid(before), QStringList{"919800000001 Hi Asha"}) << makesAgain;
        EXPECT_EQ(RowsOf(*db, "select Message from SMSQueue where SentOn is not null order by Message"), QStringList({"Hi Asha", "Hi M3"}));
        // Puts the book back for the second round. FollowClaims has to run after the claim is
        // gone, so that M2 counts as living again.
        module->FormDelete();
        db->Run("update Member set Name = 'M1' where MemberInternalNo = 1");
        db->Run("delete from Maturity");
        db->Run("delete from InsuranceTransaction where TransactionInternalNo = 60");
        FollowClaims(*db);
    }
}

// Each question to a gateway that is out of reach would take as long as the first.
TEST_P(Schedules, ResetAsksAGatewayThatFailsOnceAndCanBeGivenUp)
{
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    PostSchedules(*db, screens);
    server.AnswerWith([](const QString& request) {
        // The connection breaks on the first withdrawal. One failure is taken for all, so the
        // other two messages aren't asked for, and the user waits once and not three times.
        return request.contains("DeleteSchedule") ? HttpServer::Answer{.kind = HttpServer::Answer::Drop} : SmsServer::Usual(request);
    });
    const QStringList before = RowsOf(*db, "select NextExecOn from SMSSchedule");
    struct : Answers {
        bool Yes(const QString& question) override { return Answers::Yes(question) && !question.startsWith("Deleted"); }
    } user;
    Press(module->entity, "Rese&t", module->Set().Current(), screens);
    EXPECT_EQ(server.Requests().filter("DeleteSchedule").size(), 1);
    ASSERT_EQ(user.said.size(), 3);
    EXPECT_TRUE(user.said[1].startsWith("Unable to connect to internet")) << qPrintable(user.said[1]);
    // Nothing was taken back, and the user declines to make the run again, so the next day of the
    // schedule has to stay as it was.
    EXPECT_EQ(user.said.last(), "Deleted Scheduled SMS 0/3. Do you want to reschedule for 30/12/2026 00:00:00");
    EXPECT_EQ(RowsOf(*db, "select NextExecOn from SMSSchedule"), before);
}

TEST_P(Schedules, TheNextRunRepeatsNothingAndLeavesNothingOut)
{
    // Three wishes go to one number: Asha and Bela on 3 January and another Asha on the 4th. The
    // first run knows only the first of them.
    const QString list = "select MemberInternalNo, case MemberInternalNo when 2 then 'Bela' else 'Asha' end as Name, '9800000001' as MobileNo, "
                         "case MemberInternalNo when 3 then '2027-01-04' else '2027-01-03' end as Date from Member where :ExecOn > '2000'";
    UseStatement(list + " and MemberInternalNo = 1");
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    PostSchedules(*db, screens);
    UseStatement(list);
    const ClockAt tomorrow(QDateTime(today.addDays(1), QTime(12, 0)));
    PostSchedules(*db, screens);
    // The row with the number 1 is the wish from the first run. The second run must not repeat it,
    // but number and day alone don't make Bela a repetition, nor do number and text alone make the
    // second Asha one.
    EXPECT_EQ(RowsOf(*db, "select Message from SMSQueue where SMSID > 1 order by ScheduleOn"), QStringList({"Hi Bela", "Hi Asha"}))
        << "another wish of the same day, and the same wish for another day";
}

TEST_P(Schedules, NobodyIsToldTwiceWhenTwoRecordsOfHimBecomeOne)
{
    UseStatement("select MemberInternalNo, Name, '9800000001' as MobileNo, '2027-01-02' as Date from Member where MemberInternalNo <> 3 and "
                 ":ExecOn > '2000'");
    // Three days before 2 January is 30 December at 10:00, which is over, so both messages go out
    // at once and can't be withdrawn any more.
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"DeliveryBefore", 3}});
    PostSchedules(*db, screens);
    // Member 1 becomes member 3. The new list names M3 with the same number and day, and he must
    // be known as the one who was told under his old key. So no third message is queued.
    ledger::spuPolicyProposalHolder(*db, 1, 3, true);
    UseStatement("select MemberInternalNo, Name, '9800000001' as MobileNo, '2027-01-02' as Date from Member where :ExecOn > '2000'");
    PostSchedules(*db, screens);
    EXPECT_EQ(RowsOf(*db, "select Message from SMSQueue order by SMSID"), QStringList({"Hi M1", "Hi M2"}));
}

TEST_P(Schedules, WhatMissedItsDayGoesAfterAQuestionOrTellsWhy)
{
    // Gives what the history says of the messages, each remark once. If all three have the same
    // fate, that is a single word or sentence.
    const auto remarks = [&] {
        QStringList all;
        RecordSet history(*db, SMSScheduleHistory().list.sql);
        history.Open();
        for (const Row& row : history.Rows()) all << (row.Has("SentOn") ? "sent" : row.Text("Remark"));
        all.removeDuplicates();
        return all.join('|');
    };
    // All birthdays are today, so a message that doesn't go now has missed its day tomorrow.
    db->Run("update Member set ActualBirthDate = :day", {{"day", today.addYears(-40)}});
    const QString question = "3 message(s) could not go out on their day, the first on 30/12/2026. Do you want to send them now?";
    for (const bool asksFirst : {false, true})
        for (const bool goes : {true, false}) {
            db->Run("delete from SMSQueue");
            db->Run("delete from SMSScheduleDetail");
            db->Run("delete from SMSSchedule");
            const qsizetype before = server.Delivered().size();
            Save({{"ConfirmBeforeScheduling", asksFirst}, {"EndMode", "O"}, {"EndOn", today}});
            // One of two things keeps the messages back: the run is never confirmed, or it goes by
            // itself and the gateway can't be reached. In the first case nothing is queued, in the
            // second three rows wait.
            screens.fill = {};
            SetSetting("SMSHost24x7", HttpServer::DeadHost());
            PostSchedules(*db, screens);    // The gateway is down, and the confirmation is cancelled.
            SetSetting("SMSHost24x7", server.Host());

            const ClockAt tomorrow(QDateTime(today.addDays(1), QTime(9, 0)));
            QString shown;
            screens.fill = [&](EntityModule& form) {
                shown = form.Set("runs").At(0).Text("Remark");
                form.Set("runs").At(0)["IsActive"] = goes;
            };
            answers.yes = goes;
            answers.said.clear();
            // The user is asked about late messages once in all. Where the schedule needs a
            // confirmation, its window already tells that the run is late, so no further question
            // follows. At the second start the matter is settled, whichever the answer was.
            for (int start = 0; start < 2; ++start) PostSchedules(*db, screens);
            EXPECT_EQ(server.Delivered().size(), before + (goes ? 3 : 0));
            EXPECT_EQ(answers.said, asksFirst ? QStringList() : QStringList{question});
            EXPECT_EQ(shown, asksFirst ? "Its day is over, so its messages go late" : "");
            EXPECT_EQ(remarks(), goes ? "sent" : asksFirst ? "The run was dropped" : "It was not sent, since its day was over");
        }
}

// The companion posts at midnight, and the agent may be away for days.
TEST_P(Schedules, NoMessageWaitsForSomebodyWhoReadsAnother)
{
    // The list names those whose birthday is the day of the run: M1 today and M2 tomorrow.
    const QString list = "select MemberInternalNo, Name, '980000000' || MemberInternalNo as MobileNo, ActualBirthDate as Date from Member where "
                         "substr(cast(ActualBirthDate as varchar(30)), 6, 5) = substr(cast(:ExecOn as varchar(30)), 6, 5)";
    UseStatement(list);
    for (int i : {1, 2})
        db->Run("update Member set ActualBirthDate = :born where MemberInternalNo = :key",
                {{"born", today.addDays(i - 1).addYears(-40)}, {"key", i}});
    Save({{"ConfirmBeforeScheduling", false}});
    // M1's wish can't go out today, so tomorrow it leads to a question. The second schedule has a
    // list without telephone numbers, which leads to an error message. These are the two texts
    // that stand open before the user.
    SetSetting("SMSHost24x7", HttpServer::DeadHost());
    PostSchedules(*db, screens);
    SetSetting("SMSHost24x7", server.Host());
    Put(*db, "SQLStatement", {{"SQLStatementID", 91}, {"SQLStatement", "select Name, ActualBirthDate as Date from Member"}});
    Save({{"ConfirmBeforeScheduling", false}, {"SQLStatementID", 91}, {"DeliveryField", "Date"}});

    // Both kinds of window call look before they return, as if the user stared at them. While
    // either one is open, the wish for M2 has to reach the gateway within two seconds.
    struct : Answers {
        void Say(const QString& message, Kind kind) override { Answers::Say(message, kind), look(); }
        bool Yes(const QString& question) override { return look(), Answers::Yes(question); }
        std::function<void()> look;
    } user;
    const ClockAt tomorrow(QDateTime(today.addDays(1), QTime(9, 0)));
    user.look = [&] { EXPECT_TRUE(QTest::qWaitFor([&] { return server.Delivered().contains("919800000002 Hi M2"); }, 2000)); };
    PostSchedules(*db, screens, Upload::InBackground);
    EXPECT_EQ(user.said.size(), 2) << qPrintable(user.said.join('|'));
    // M1 comes last, since his message goes only after the question is answered with yes.
    EXPECT_TRUE(QTest::qWaitFor([&] { return server.Delivered().contains("919800000001 Hi M1"); }));
}

TEST_P(Schedules, WithinTheDaysAllowedForAMissedRunItsMessagesGoUnasked)
{
    db->Run("update Member set ActualBirthDate = :day", {{"day", today.addYears(-40)}});
    // Two days late is within the two days allowed, so the messages go without a question. Three
    // days late is beyond them, and the user is asked. He says yes, and all three go in either
    // case.
    for (const int days : {2, 3}) {
        for (const char* table : {"SMSQueue", "SMSScheduleDetail", "SMSSchedule"}) db->Run(QString("delete from ") + table);
        Save({{"ConfirmBeforeScheduling", false}, {"ExecuteOnMiss", true}, {"MaxMissDays", 2}, {"EndMode", "O"}, {"EndOn", today}});
        SetSetting("SMSHost24x7", HttpServer::DeadHost());
        PostSchedules(*db, screens);
        SetSetting("SMSHost24x7", server.Host());
        const ClockAt later(QDateTime(today.addDays(days), QTime(9, 0)));
        answers.said.clear();
        PostSchedules(*db, screens);
        EXPECT_EQ(answers.said.isEmpty(), days == 2) << days;
        EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is not null"), 3) << days;
    }
}

TEST_P(Schedules, ParametersAreBoundByTheirWholeNames)
{
    int key = 0;
    // One name is the beginning of another, so replacing :Name as mere text would spoil :Names.
    // The value of Name holds quotes and an "or" and must match nobody. Names is split at its
    // commas, and quotes around an entry are taken off.
    for (const auto& [name, type, value] : {std::tuple{"Name", "S", "x' or 'a'='a"}, {"Names", "S", "M1, \"M 9\",M3"}, {"Born", "D", "02/01/1980"}})
        Put(*db, "SQLStatementParam",
            {{"SQLStatementID", 90}, {"SQLStatementParamID", ++key}, {"ParamName", name}, {"ParamDataType", type}, {"ParamValue", value}});
    const CheckedRows found =
        ResolveScheduleSQL(*db, "select Name from Member where Name = :Name or (Name in (:Names) and ActualBirthDate > :Born)", 0, 90, today);
    // M1 and M3 are in the list of names, but M1 was born on 1 January and :Born is read as the
    // 2nd, with the day before the month. Only M3 is left.
    ASSERT_EQ(found.rows.size(), 1u);
    EXPECT_EQ(found.rows[0].Text("Name"), "M3");
    const Row row = Enter({{"SQLStatementID", 1}});
    EXPECT_FALSE(row.Has("DeliveryField")) << "the date of the list before is none of this one's";
    row["DeliveryField"] = "DueDate";
    // FromDay becomes 15 while UptoDay still has its suggested 7, so the list could never name a
    // day.
    module->Set("SMSScheduleSQLParam").At(0)["ParamValue"] = "15";
    EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), "UptoDay must not be before FromDay");
    module->Set("SMSScheduleSQLParam").At(0)["ParamValue"] = "1 or 1";
    EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), "\"1 or 1\" is not a number");
}

TEST_P(Schedules, TheValidityIsCheckedOnceADay)
{
    for (int login = 0; login < 2; ++login) {
        CheckSMSValidity(*db);
        // The check runs on a timer that is a child of the database, and once the timer is gone
        // the check is done. The second login finds the day already checked and sends no request.
        EXPECT_TRUE(QTest::qWaitFor([&] { return !db->findChild<QTimer*>(); }));
    }
    EXPECT_EQ(answers.said, QStringList{"Last 12 days left for SMS service to expire"});
    EXPECT_EQ(server.Requests().size(), 1);
}

TEST_P(Schedules, RemindersShowFromTheirAlarmUntilTheyAreAcknowledgedOrBegin)
{
    int key = 0;
    // At 12:00 the alarm of Day was yesterday and that of Now is this minute. Later has its alarm
    // at 13:00, two hours before 15:00, and Over began at 11:00.
    for (const auto& [name, hour, type, before] : {std::tuple{"Day", 14, "D", 1}, {"Now", 12, "M", 0}, {"Later", 15, "H", 2}, {"Over", 11, "D", 1}})
        Put(*db, "Appointment",
            {{"AppointmentInternalNo", ++key},
             {"Name", name},
             {"AppointmentDate", today},
             {"AppointmentTime", QDateTime(QDate(2000, 1, 1), QTime(hour, 0))},
             {"AlarmType", type},
             {"AlarmBefore", before},
             {"ShowAlert", true}});
    db->Run("update Appointment set MemberInternalNo = 1 where Name = 'Day'");    // Once called Day, this client is M1 now.
    // Now began 40 seconds ago but still shows, as appointments are counted in whole minutes.
    const ClockAt withinTheMinute(QDateTime(today, QTime(12, 0, 40)));
    QStringList listed;
    screens.fill = [&](EntityModule& form) {
        for (const Row& row : form.Set("due").Rows()) listed << row.Text("Name");
    };
    for (int poll = 0; poll < 2; ++poll) ShowDueReminders(*db, screens);
    // The second poll adds nothing, since a window that was confirmed switches the alert off. The
    // two that remain are Later, which is still to come, and Over, which was never shown. The list
    // is in the order of the times.
    EXPECT_EQ(listed, QStringList({"Now", "M1"}));
    EXPECT_EQ(db->Int("select count(*) from Appointment where ShowAlert = 1"), 2);
}

TEST_P(Schedules, AnAppointmentMovedWhileItsReminderIsOpenKeepsItsNewAlarm)
{
    for (const auto& [key, name] : {std::pair(1, "Moved"), {2, "Elsewhere"}})
        Put(*db, "Appointment",
            {{"AppointmentInternalNo", key},
             {"Name", name},
             {"AppointmentDate", today},
             {"AppointmentTime", QDateTime(QDate(2000, 1, 1), QTime(12, 0))},
             {"AlarmType", "M"},
             {"AlarmBefore", 30},
             {"ShowAlert", true}});
    const ClockAt now(QDateTime(today, QTime(11, 45)));
    // Both records change while the window stands open. Confirming it may switch off only the
    // alarm that was shown: Moved has a new day and with it a new alarm, while the place of
    // Elsewhere has no bearing on its alarm.
    screens.fill = [&](EntityModule&) {
        db->Run("update Appointment set AppointmentDate = :day where Name = 'Moved'", {{"day", today.addDays(7)}});
        db->Run("update Appointment set Place = 'Office' where Name = 'Elsewhere'");
    };
    ShowDueReminders(*db, screens);
    EXPECT_EQ(RowsOf(*db, "select Name from Appointment where ShowAlert = 1"), QStringList("Moved"));
}

TEST_P(Schedules, ABookThatIsStillToBeUpgradedPostsNothingAndSaysWhy)
{
    Save({{"ConfirmBeforeScheduling", false}});
    db->Run("update Setting set Version = 2.132");
    // The check has to come before any run is made, in both ways of uploading, or an old book
    // would be left with half of the work done.
    for (const Upload upload : {Upload::Now, Upload::InBackground})
        EXPECT_TRUE(RefusalOf([&] { PostSchedules(*db, screens, upload); }).startsWith("Your Database is from Ver 2.132"));
    EXPECT_EQ(db->Int("select count(*) from SMSScheduleDetail"), 0);
}

TEST_P(Schedules, TheReminderOfAnAppointmentGoesWithTheClientWhoWasDeleted)
{
    Put(*db, "Appointment", {{"AppointmentInternalNo", 5}, {"MemberInternalNo", 1}, {"AppointmentDate", today.addDays(3)}});
    for (const int key : {1, 2})
        Put(*db, "SMSQueue",
            {{"SMSID", key},
             {"MobileNo", "919800000009"},
             {"AppointmentInternalNo", 5},
             {"SentOn", Now()},
             {"MessageID", QString::number(70 + key)},
             {"ScheduleOn", Now().addDays(key == 1 ? 2 : -1)}});
    ledger::spdMember(*db, 1);
    // Deleting the client takes his appointment along but asks no gateway. The posting withdraws
    // 71 and removes its row, and 72 remains, since it has come.
    PostSchedules(*db, screens);
    EXPECT_EQ(server.Requests().filter("MSGID=71").size(), 1);
    EXPECT_EQ(RowsOf(*db, "select SMSID from SMSQueue where SentOn is not null"), QStringList("2")) << "what has come stays in the history";
}

TEST_P(Schedules, TheReminderOfAnAppointmentNamesATelephoneThatIsPutRight)
{
    AddAppointment("Appintment with Asha - (253111111) on 02-01-2027 11:00", "253999999");
    PostSchedules(*db, screens);
    // The waiting reminder still has the old telephone in its text, and the first posting writes
    // it anew from the appointment before it goes. The second shows that the new text isn't taken
    // for outdated again.
    PostSchedules(*db, screens);
    EXPECT_EQ(server.Delivered(), QStringList("919800000009 Appintment with Asha - (253999999) on 02-01-2027 11:00"));
}

// The agent restores a backup, maybe twice. What the gateway has given back since looks sent there.
TEST_P(Schedules, ARestoredBookRemindsEverybodyOnce)
{
    const ClockAt afterTheBackup(QDateTime(QDate(2060, 12, 30), QTime(12, 0)));    // An archive has the real time.
    const QTemporaryDir folder;
    const QString archive = folder.filePath("Trivenska.Bak"), reminder = "Appintment with Asha on 02-01-2061 11:00";
    // What happens between the backup and its restore. Each act leaves the gateway in a state that
    // the restored book doesn't know of: other texts, nothing at all, or new messages in place of
    // the old ones.
    const std::map<QString, std::function<void()>> done{
        {"names put right", [&] { db->Run("update Member set Name = 'Mr. ' || Name"), PostSchedules(*db, screens); }},
        {"names put right and wrong again",
         [&] {
             for (const char* name : {"'N'", "'M'"}) {
                 // The names end as they were in the backup. The messages at the gateway then have
                 // the old texts but other numbers, and the book that returns knows only the first
                 // ones.
                 db->Run(QString("update Member set Name = ") + name + " || MemberInternalNo");
                 PostSchedules(*db, screens);
             }
         }},
        {"the run taken back", [&] { Press(module->entity, "Rese&t", module->Set().Current(), screens); }},
        {"the run made again", [&] { Press(module->entity, "Rese&t", module->Set().Current(), screens), PostSchedules(*db, screens); }},
        {"schedule and appointment deleted", [&] { module->FormDelete(), appointments::RemoveWithReminder(*db, 5); }},
        {"nothing", [] {}}};
    for (const auto& [since, act] : done) {
        for (const char* table : {"SMSQueue", "SMSScheduleDetail", "SMSSchedule", "Appointment"}) db->Run(QString("delete from ") + table);
        KeepingGateway gateway;
        Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});    // The birthdays of the first three days of the year.
        AddAppointment(reminder);
        // The appointment was entered for the today of the fixture, in 2027, so its day is moved
        // to the year of this clock.
        db->Run("update Appointment set AppointmentDate = :day", {{"day", QDate(2061, 1, 2)}});
        PostSchedules(*db, screens);
        backup::BackupDatabase(*db, archive);
        act();
        module.reset();
        // The second restore replaces a book that was itself restored and hasn't posted yet, and
        // what the first one learned must not be lost.
        for (int time = 0; time < 2; ++time) backup::RestoreDatabase(*db, archive);
        PostSchedules(*db, screens);
        QStringList arrived;
        for (const auto& sms : gateway.Deliver(Now().addDays(5))) arrived << sms.text;
        arrived.sort();
        // One text too many would mean that a message was sent beside one that the gateway still
        // held, and one too few that a message which had been taken back was believed to be there.
        EXPECT_EQ(arrived, QStringList({reminder, "Hi M1", "Hi M2", "Hi M3"})) << qPrintable(since);
    }
}

// Somebody deletes it by mistake after the first wish has come. To get it back, the agent restores first a backup that is too old, then that of
// yesterday.
TEST_P(Schedules, OneThatWasDeletedKnowsWhomItHasToldOnceItIsRestored)
{
    const QTemporaryDir folder;
    const QString tooOld = folder.filePath("Old.Bak"), ofYesterday = folder.filePath("Trivenska.Bak");
    KeepingGateway gateway;
    {
        const ClockAt yesterday(QDateTime(QDate(2060, 12, 31), QTime(12, 0)));
        // This archive has no schedule at all, and the next has it before its first run. Neither
        // knows of the wish that M1 gets on 1 January.
        backup::BackupDatabase(*db, tooOld);
        Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}, {"StartOn", QDate(2061, 1, 1)}});
        backup::BackupDatabase(*db, ofYesterday);
    }
    const ClockAt firstBirthday(QDateTime(QDate(2061, 1, 1), QTime(12, 0)));
    PostSchedules(*db, screens);
    // Deleting the schedule takes the messages to M2 and M3 back from the gateway, while that to
    // M1 has gone.
    module->FormDelete();
    module.reset();
    // The schedule is missing from the book in between, so what it had told has to outlast a state
    // in which nothing refers to it. The posting after that sends M2 and M3 anew and leaves M1
    // out.
    for (const QString& archive : {tooOld, ofYesterday}) backup::RestoreDatabase(*db, archive);
    PostSchedules(*db, screens);
    QStringList arrived;
    for (const auto& sms : gateway.Deliver(Now().addDays(5))) arrived << sms.text;
    arrived.sort();
    EXPECT_EQ(arrived, QStringList({"Hi M1", "Hi M2", "Hi M3"}));
}

TEST_P(Schedules, WhatTheGatewayKeptOfADeletedOneIsWithdrawnByTheNextPosting)
{
    KeepingGateway gateway;
    Save({{"ConfirmBeforeScheduling", false}, {"DeliveryField", "Date"}});
    PostSchedules(*db, screens);
    // The gateway keeps the three messages although their schedule is gone from the book. They
    // have to stay noted somewhere, for the next posting withdraws them without a schedule to find
    // them by.
    gateway.refuses = true;
    module->FormDelete();
    EXPECT_EQ(gateway.waiting.size(), 3);
    gateway.refuses = false;
    PostSchedules(*db, screens);
    EXPECT_EQ(gateway.waiting.size(), 0);
}

TEST_P(Schedules, WhatWaitsForAnAccountOutlastsARestore)
{
    // The run of 1 January lists M1, that of the 2nd M2 and that of the 3rd M3.
    UseStatement("select MemberInternalNo, Name, '980000000' || MemberInternalNo as MobileNo, ActualBirthDate as Date from Member "
                 "where DaysBetween('2061-01-01', :ExecOn) = MemberInternalNo - 1");
    // The book goes back on 4 January to a state before all three runs, and the account comes on
    // the 5th. The run of the 1st is four days late by then, within the five allowed, so nobody is
    // lost.
    EXPECT_EQ(ArrivedAfterRestore({}, 3, 5), QStringList({"Hi M1", "Hi M2", "Hi M3"}));
}

// The run of the 1st is too old to be made again, but its month isn't over.
TEST_P(Schedules, TheRestOfAMonthOutlastsARestore)
{
    // The dates are 6, 12 and 18 January: the birthday plus 5, 10 and 15 days.
    UseStatement("select MemberInternalNo, Name, '980000000' || MemberInternalNo as MobileNo, "
                 "AddDays(ActualBirthDate, MemberInternalNo * 5) as Date from Member where :ExecOn > '2000'");
    // The book is restored on the 11th and the account comes on the 12th at 9:00. By then M1 is
    // six days late and past the five allowed, M2 is due at 10:00 of that day, and M3 is still
    // ahead. Those two have to come although the run itself was made on the 1st.
    EXPECT_EQ(ArrivedAfterRestore({{"RepeatMode", "M"}, {"RepeatDay", 1}}, 10, 20), QStringList({"Hi M2", "Hi M3"}));
}

TEST_P(Schedules, TheUserGoesOnWhileASlowGatewayTakesTheMessages)
{
    Save({{"ConfirmBeforeScheduling", false}});
    // The gateway takes the request but never answers, so the upload hangs on the first message
    // and the other two stand behind it.
    server.OnSend({.kind = HttpServer::Answer::Hang});
    PostSchedules(*db, screens, Upload::InBackground);    // It would wait for half a minute.
    EXPECT_TRUE(QTest::qWaitFor([&] { return !server.Sends().isEmpty(); }));
    PostSchedules(*db, screens, Upload::InBackground);
    // The second posting finds the same three messages still under way and must not add them
    // again.
    EXPECT_EQ(sms::LeftInBackground(), 3) << "each counts once";
    module.reset();
    db.Close();
    db.Open();
    // Closing the book gives up the upload. The message that had left is marked as one that may
    // have been sent, since sending it again could bring it twice. The other two remain ordinary
    // waiting messages.
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is null and Remark like 'It may have been sent%'"), 1);
    server.AnswerWith(SmsServer::Usual);
    PostSchedules(*db, screens, Upload::InBackground);
    EXPECT_TRUE(QTest::qWaitFor([&] { return db->Int("select count(*) from SMSQueue where SentOn is not null") == 2; }));
    // The gateway has seen the first message from the upload that hung and the two others now, so
    // each of them once.
    EXPECT_EQ(server.Delivered().size(), 3);

    // Some minutes later the doubtful message is reported to the user, and the second posting
    // doesn't repeat that.
    const ClockAt later(Now().addSecs(7 * 60));
    for (int posting = 0; posting < 2; ++posting) PostSchedules(*db, screens, Upload::InBackground);
    EXPECT_EQ(answers.said,
              QStringList("1 message(s) may have been sent. Please see the SMS History\nThe program ended before the gateway had answered"))
        << "once";
}

class ShippedSchedules : public sample::SampleTest {
protected:
    // Runs a schedule over the list from one day to another, counted from today, and gives the texts that it queues.
    QStringList Queue(
        const Values& values, int days, int from = 0, const std::function<void()>& meanwhile = [] {})
    {
        // The queue is emptied first, so that the texts given back are those of this run alone.
        db.Run("delete from SMSQueue");
        module = std::make_unique<EntityModule>(db, SMSSchedule());
        module->FormRefresh();
        module->Set().Current()["Title"] = "T";
        for (const auto& [column, value] : values) module->Set().Current().Set(column, value);
        // Set after the other values, because choosing the statement fills both parameters with
        // suggestions. Row 0 is the first day listed and row 1 the last, both counted from the day
        // of the run.
        module->Set("SMSScheduleSQLParam").At(0)["ParamValue"] = QString::number(from);
        module->Set("SMSScheduleSQLParam").At(1)["ParamValue"] = QString::number(days);
        module->FormSave();
        // Lets a case change something after the schedule is saved and before its run is made.
        meanwhile();
        CreateDueRuns(db);
        // The newest run is the one just made. QueueRun tells what it has left out, and this has
        // to be the text that the case expects, mostly none.
        EXPECT_EQ(QueueRun(db, db.Int("select max(SMSScheduleDetailID) from SMSScheduleDetail")), leftOut);
        return RowsOf(db, "select Message from SMSQueue order by SMSID");
    }
    // The rows that the schedule has listed.
    std::vector<NamedValues> Listed()
    {
        // Reads the statement with the key and the parameters of the saved schedule, so these rows
        // are what Queue had to make its messages from, before any were left out or joined.
        const int list = module->Set().Current().Int("SQLStatementID");
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", list}}).toString();
        return ResolveScheduleSQL(db, sql, module->Key().toInt(), list, day).rows;
    }
    std::unique_ptr<EntityModule> module;
    QString leftOut{""};    // What the run is to tell of messages that don't go.
};
BOTH_ENGINES(ShippedSchedules);

TEST_P(ShippedSchedules, EveryStatementFillsItsMessageOnTheSampleBook)
{
    // For each delivered list there is a template and the date by which it goes, with a pattern
    // that only a filled text can match: an amount that doesn't begin with 0, a name or a date.
    // List 5 is tried under two types.
    for (const auto& [statement, type, smsKey, date, pattern] : {std::tuple{1, "P", 225, "DueDate", "Rs\\.[1-9]"},
                                                                 {2, "W", 2, "Date", "Dear \\w"},
                                                                 {3, "W", 3, "Date", "Dear \\w"},
                                                                 {4, "C", 5, "MaturityDate", "on \\d\\d/\\d\\d/20"},
                                                                 {5, "L", 17, "DueDate", "Rs\\.[1-9]"},
                                                                 {5, "W", 17, "DueDate", "Rs\\.[1-9]"}}) {
        const QStringList texts =
            Queue({{"Type", type}, {"SQLStatementID", statement}, {"SMSInternalNo", smsKey}, {"DeliveryField", date}}, statement == 4 ? 1500 : 200);
        EXPECT_THAT(texts, Not(IsEmpty())) << statement;
        // Filtering must keep all texts, so each of them has to match, and none may have a brace
        // left from an unfilled field.
        EXPECT_EQ(texts.filter(QRegularExpression(pattern)), texts);
        EXPECT_THAT(texts.filter("{"), IsEmpty());
        EXPECT_EQ(texts.filter("Premiums due").isEmpty(), statement != 1);
        if (statement != 1) continue;
        const std::vector<NamedValues> rows = Listed();
        // Counts from the book itself who pays by bank: a policy in force that has the mode E or
        // the ECS mark, and a number to write to. As many texts must speak of the bank.
        const auto isPaidByBank = [&](const NamedValues& row) {
            return db.Int("select count(*) from PolicyProposal where PolicyNo = :number and PolicyStatus = 'I' and (Mode = 'E' or ECS = 1)",
                          {{"number", row.Text("PolicyNo")}}) &&
                   !row.Text("MobileNo").isEmpty();
        };
        EXPECT_GT(texts.filter("will be taken from your bank").size(), 0);
        EXPECT_EQ(texts.filter("will be taken from your bank").size(), std::ranges::count_if(rows, isPaidByBank));

        const QString typed = "The office is closed on Monday";    // It is the same for them, too.
        const QStringList sent =
            Queue({{"Type", type}, {"SQLStatementID", statement}, {"SMSInternalNo", smsKey}, {"SMSMessage", typed}, {"DeliveryField", date}}, 200);
        EXPECT_THAT(sent, Not(IsEmpty()));
        EXPECT_THAT(sent, testing::Each(typed));
    }
}

// The template for those who pay by ECS may be chosen for all who have premiums due.
TEST_P(ShippedSchedules, NobodyReadsThatHisBankPaysWhenHePaysHimself)
{
    const QStringList texts = Queue({{"Type", "P"}, {"SQLStatementID", 1}, {"SMSInternalNo", 234}, {"DeliveryField", "DueDate"}}, 200);
    EXPECT_THAT(texts, Not(IsEmpty()));
    // All texts must name a day on which the bank pays, although the list also holds those who pay
    // by themselves. They get no such message.
    EXPECT_EQ(texts.filter(QRegularExpression("bank account on \\d")), texts);
}

// The template gets a field that the list may lack, and goes at last. The user has typed nothing by that.
TEST_P(ShippedSchedules, WhoPaysByEcsIsToldSoWhateverBecomesOfTheTemplate)
{
    // The template is opened after the schedule is saved and changed before its run. So the texts
    // show what the run has kept for itself and what it still takes from the template.
    const auto queue = [&](const std::function<void(EntityModule&)>& meanwhile) {
        const Values schedule{{"Type", "P"}, {"SQLStatementID", 1}, {"SMSInternalNo", 225}, {"DeliveryField", "DueDate"}};
        QStringList texts = Queue(schedule, 200, 0, [&] {
            EntityModule text(db, sms::SMS());
            text.FormShowRecord(225);
            meanwhile(text);
        });
        texts.sort();
        return texts;
    };
    // The measure is a run with an untouched template, and some of its texts must speak of a bank
    // account.
    const QStringList told = queue([](EntityModule&) {});
    EXPECT_THAT(told.filter("bank account"), Not(IsEmpty()));
    const QVariant message = db.Value("select Message from SMS where SMSInternalNo = 225");
    const auto change = [](EntityModule& text) {
        text.Set().Current()["Message"] = "{Premium} for {PolicyNo}";
        text.FormSave();
    };
    EXPECT_EQ(queue(change), told);
    // Puts the text back so that the last case differs from the first only by the deletion.
    db.Run("update SMS set Message = :message where SMSInternalNo = 225", {{"message", message}});
    EXPECT_EQ(queue([](EntityModule& text) { text.FormDelete(); }), told);
}

TEST_P(ShippedSchedules, TheMessagesAboutOnePolicyAskForNothingTwice)
{
    // Without templates each message has only the typed text with its policy number and amount,
    // which is then read back as a number.
    db.Run("delete from SMS");
    bool hasSeveral = false;
    // Queues one list and adds up what its messages ask for by policy. Texts such as "P1 1,250"
    // are split at the first space and lose the comma. At least one policy must have several
    // messages, or the sums would show nothing about repetition; the flag is cleared for the next
    // call.
    const auto asked = [&](const char* type, int list, const QString& figure, int from, int days) {
        std::map<QString, Money> sums;
        for (const QString& text :
             Queue({{"Type", type}, {"SQLStatementID", list}, {"SMSMessage", "{PolicyNo} {" + figure + '}'}, {"DeliveryField", "DueDate"}}, days,
                   from)) {
            const QString policy = text.section(' ', 0, 0);
            hasSeveral |= sums.contains(policy);
            sums[policy] += Money::FromText(text.section(' ', 1).remove(','));
        }
        EXPECT_TRUE(std::exchange(hasSeveral, false)) << qPrintable(figure);
        return sums;
    };
    // For premiums still to come the sum of the messages has to be the sum of the listed rows.
    // Policies whose first unpaid premium lies before today are left to the next check, as they
    // owe late fees too.
    std::map<QString, Money> coming = asked("P", 1, "NetPremium", 0, 200), owed;
    for (const NamedValues& row : Listed())
        if (row.Date("FUP") >= day && coming.contains(row.Text("PolicyNo"))) owed[row.Text("PolicyNo")] += row.Amount("ActualPremium");
    for (const auto& [policy, sum] : owed) EXPECT_EQ(coming[policy], sum) << qPrintable(policy);

    // With their late fees, the premiums of the past come to what a deposit of today costs, or to what the bank takes in its next debit.
    const std::map<QString, Money> late = asked("P", 1, "NetPremium", -1'000, 0);
    for (const NamedValues& row : Listed())
        if (const auto told = late.find(row.Text("PolicyNo")); told != late.end() && row.Date("FUP") > day.addDays(-1'000)) {
            const int key = row.Int("PolicyPropInternalNo");
            // The debt is reckoned by the premium code and not from the list. For a policy that
            // the bank pays it is reckoned for the day of the debit, but never for a day before
            // today.
            plans::UnpaidPolicy policy = plans::ReadUnpaidPolicies({key}, day).value(key);
            if (sms::IsPaidByBank(told->first, policy.FUP)) policy.AsOnDate = std::max(day, sms::GetDebitDay(told->first, policy.FUP));
            EXPECT_EQ(told->second, plans::GetArrears(policy, policy.AsOnDate).Total()) << qPrintable(told->first);
        }

    // The interest on a loan falls due every half-year.
    const std::map<QString, Money> interest = asked("L", 5, "InterestAmount", 0, 200);
    for (const NamedValues& row : Listed())
        if (const auto told = interest.find(row.Text("PolicyNo")); told != interest.end()) {
            // The interest pending at the end of the 200 days covers all half-years in between, so
            // the messages about one loan have to add up to just that.
            const Money pending = GetPendingLoanInterest(row.Int("PolicyPropInternalNo"), day.addDays(200)).Amount;
            EXPECT_EQ(told->second, pending) << qPrintable(told->first);
        }
}

TEST_P(ShippedSchedules, TellOfAMaturityThatPaysOrBeginsAPension)
{
    const auto queue = [&] {
        // The span of 15,000 days is about 41 years, long enough for policies of all kinds to
        // mature in it.
        return Queue({{"Type", "C"}, {"SQLStatementID", 4}, {"SMSMessage", "{PolicyNo}"}, {"DeliveryField", "MaturityDate"}}, 15'000);
    };
    const QStringList told = queue();
    QMap<QString, std::pair<int, int>> byCategory;    // How many of the listed policies are told of.
    for (const NamedValues& row : Listed()) {
        const QString category =
            db.Value("select Category from InsurancePlan where PlanInternalNo = :plan", {{"plan", row.Value("PlanInternalNo")}}).toString();
        // A bool adds 0 or 1, so first counts the policies that are told of and second those that
        // have a number to write to.
        byCategory[category].first += told.contains(row.Text("PolicyNo"));
        byCategory[category].second += !row.Text("MobileNo").isEmpty();
    }
    EXPECT_LT(byCategory["T"].first, byCategory["T"].second) << "most term insurance pays nothing in life";
    EXPECT_GT(byCategory["A"].second, 0);
    EXPECT_EQ(byCategory["A"].first, byCategory["A"].second);

    // Two premiums of seven were paid. The fund of a unit-linked policy is paid at its end all the same, but that of a pension has bought an annuity
    // before.
    const QVariant client = db.Value("select HolderInternalNo from PolicyProposal where PolicyNo = :no", {{"no", told.value(0)}});
    // The three policies are alike but for their plan. They begin on 15 January 2020 and run for
    // seven years, so they mature within the span, and the first unpaid premium is that of 2022.
    for (const int plan : {14, 803, 805}) {
        Put(db, "InsuranceTransaction", {{"TransactionInternalNo", 900'000 + plan}, {"Type", "POL"}, {"Date", QDate(2020, 1, 15)}});
        Put(db, "PolicyProposal",
            {{"PolicyPropInternalNo", 900'000 + plan},
             {"PolicyNo", QString("lapsed %1").arg(plan)},
             {"HolderInternalNo", client},
             {"PlanInternalNo", plan},
             {"Term", 7},
             {"PremiumPayiTerm", 7},
             {"Mode", "Y"},
             {"SumAssured", 100'000},
             {"Premium", 10'000},
             {"LastUnPaidPremium", QDate(2022, 1, 15)},
             {"PolicyStatus", "L"}});
        Put(db, "PremiumDue",
            {{"PremiumDueInternalNo", 900'000 + plan},
             {"PolicyPropInternalNo", 900'000 + plan},
             {"DueDate", QDate(2022, 1, 15)},
             {"PremiumAmount", 10'000}});
    }
    ledger::SetStatus(db, {900'014, 900'803, 900'805});
    // Of the three only the one on plan 805 still pays something at its end, so it alone is told
    // of.
    EXPECT_EQ(queue().filter("lapsed"), QStringList("lapsed 805"));
    for (const char* table : {"PremiumDue", "PolicyProposal"}) db.Run(QString("delete from %1 where PolicyPropInternalNo > 900000").arg(table));
    db.Run("delete from InsuranceTransaction where TransactionInternalNo > 900000");
}

// Nobody reads "Rs.n/a", and the user hears that they were not told.
TEST_P(ShippedSchedules, LeaveOutAmountsThatLackRates)
{
    const auto queue = [&](const char* bonusType) {
        // Changes the bonus type of plan 14 and drops the tariff held in memory, without which the
        // old rates would go on being used.
        db.Run("update InsurancePlan set BonusType = :type where PlanInternalNo = 14", {{"type", bonusType}});
        plans::ForgetTariff();
        return Queue({{"Type", "C"}, {"SQLStatementID", 4}, {"SMSMessage", "{PolicyNo} pays {MaturityAmount}"}, {"DeliveryField", "MaturityDate"}},
                     15'000);
    };
    // The count of policies on plan 14 comes from the texts of a run with its usual rates. It must
    // not be zero, or the run without rates would have nothing to leave out.
    const QStringList told = queue("14");
    const auto ofPlan = std::ranges::count_if(told, [&](const QString& text) {
        return db.Int("select PlanInternalNo from PolicyProposal where PolicyNo = :no", {{"no", text.section(' ', 0, 0)}}) == 14;
    });
    ASSERT_GT(ofPlan, 0);
    // Queue compares this with what the run tells, so it has to be set before the call and emptied
    // after it.
    leftOut = QString("%1 message(s) were left out, since the tariff has no rates for their amounts").arg(ofPlan);
    EXPECT_EQ(queue("-").size(), told.size() - ofPlan);
    leftOut = "";
    EXPECT_EQ(queue("14").size(), told.size());
}

// The premiums and birthdays of six weeks, by the lists of schedules that run on different days.
TEST_P(ShippedSchedules, WhateverTheRuleEachDayIsListedOnce)
{
    // The schedules start weeks before the span that is compared, so each rule has settled into
    // its rhythm by then, and the span includes the short February.
    const QDate start(2027, 1, 4), from(2027, 2, 20), to(2027, 4, 2);
    for (const auto& [statement, date] : {std::pair{1, "DueDate"}, {2, "Date"}}) {
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
        QStringList daily;
        // The number is how many days a run has to list beyond its first, the longest gap less
        // one: 0 for daily, 2 for each third day, 3 for Monday and Thursday, where Thursday to
        // Monday is four days, and 30 for a month.
        for (const auto& [rule, suggested] : std::vector<std::pair<Values, int>>{{{}, 0},
                                                                                 {{{"RepeatEvery", 3}}, 2},
                                                                                 {{{"RepeatMode", "W"}, {"Monday", true}, {"Thursday", true}}, 3},
                                                                                 {{{"RepeatMode", "M"}, {"RepeatDay", 30}}, 30}}) {
            EntityModule module(db, SMSSchedule());
            module.FormRefresh();
            for (const Values& values : {Values{{"Title", "T"}, {"Type", "W"}, {"SQLStatementID", statement}, {"StartOn", start}}, rule})
                for (const auto& [column, value] : values) module.Set().Current().Set(column, value);
            module.Set().Current()["SMSMessage"] = "Hi";
            module.Set().Current()["DeliveryField"] = date;
            module.FormSave();
            const Row schedule = module.Set().Current();
            // Premiums are told a week ahead, so their last day lies 7 later than that of
            // birthdays.
            EXPECT_EQ(module.Set("SMSScheduleSQLParam").At(1).Int("ParamValue"), suggested + (statement == 1 ? 7 : 0));
            QStringList listed;
            // Walks through the runs of the rule and gathers what each one lists. Birthdays come
            // with the year of birth, so the day is set into 2027 before it is compared with the
            // span.
            for (QDate run = FirstRunDay(schedule); run <= to; run = NextRunDay(schedule, run))
                for (const NamedValues& row : ResolveScheduleSQL(db, sql, module.Key().toInt(), statement, run).rows)
                    if (const QDate day(2027, row.Date(date).month(), row.Date(date).day()); day >= from && day <= to)
                        listed << day.toString("MMdd ") + row.Text("Name") + row.Text("PolicyNo");
            std::ranges::sort(listed);
            // The daily schedule comes first and is the measure. Comparing sorted lists also finds
            // repetitions: from Monday to Thursday there are only three days while the parameter
            // allows for four, so a run has to end where the next one begins.
            if (daily.isEmpty()) daily = listed;
            EXPECT_FALSE(listed.isEmpty());
            EXPECT_EQ(listed, daily) << suggested;
            module.Set("SMSScheduleSQLParam").At(1)["ParamValue"] = "40";
            // A new interval would change the suggestion, but 40 was typed by the user and is no
            // suggestion any more.
            module.Set().Current()["RepeatEvery"] = 2;
            EXPECT_EQ(module.Set("SMSScheduleSQLParam").At(1).Int("ParamValue"), 40) << "what the user has entered stays";
        }
    }
}

TEST_P(ShippedSchedules, ReachAsFarAheadAsTheSmsAreToGo)
{
    module = std::make_unique<EntityModule>(db, SMSSchedule());
    module->FormRefresh();
    // Sets one column and gives the first and last day that the form suggests after that.
    const auto days = [&](const QString& column, const QVariant& value) {
        module->Set().Current().Set(column, value);
        RecordSet& parameters = module->Set("SMSScheduleSQLParam");
        return parameters.At(0).Text("ParamValue") + ' ' + parameters.At(1).Text("ParamValue");
    };
    for (const auto& [column, value] :
         Values{{"Title", "T"}, {"Type", "P"}, {"SQLStatementID", 1}, {"SMSMessage", "Hi"}, {"DeliveryField", "DueDate"}, {"RepeatMode", "W"}})
        module->Set().Current().Set(column, value);
    // A weekly run lists seven days, and premiums are told at least seven days ahead: 7 to 13.
    // With 15 days before the due date it is 15 to 21.
    EXPECT_EQ(days("Monday", true), "7 13");
    EXPECT_EQ(days("DeliveryBefore", 15), "15 21");
    module->FormSave();
    // Each case starts from the stored 15 to 21. To go 20 days ahead the list has to reach 20 + 6
    // = 26 and still begins at 15, so that the days from 15 to 19 aren't skipped. With 3 it
    // returns to its usual 7 to 13.
    for (const auto& [before, listed] : {std::pair{20, "15 26"}, {3, "7 13"}}) {
        module->FormShowRecord(module->Key());
        EXPECT_EQ(days("DeliveryBefore", before), listed) << "without a gap";
    }
    // Older ones have stored less.
    db.Run("update SMSScheduleSQLParam set ParamValue = case SQLStatementParamID when 1 then '7' else '13' end");
    module->FormShowRecord(module->Key());
    // The stored list ends at day 13, but the messages are to go 15 days ahead. The run therefore
    // reaches further by itself, and rows beyond that day have to appear.
    EXPECT_TRUE(std::ranges::any_of(Listed(), [&](const NamedValues& row) { return row.Date("DueDate") > day.addDays(13); }));
    // Every second week means 14 days from day 15 on, so the last is 28, while the first stays at
    // 7.
    EXPECT_EQ(days("RepeatEvery", 2), "7 28");
    db.Run("update SMSScheduleSQLParam set ParamValue = case SQLStatementParamID when 1 then '21' else '27' end");
    module->FormShowRecord(module->Key());
    EXPECT_EQ(days("DeliveryBefore", 3), "21 27") << "what the user has entered stays";
}

TEST_P(ShippedSchedules, MayGoEarlierAndThenLaterThanAtFirst)
{
    module = std::make_unique<EntityModule>(db, SMSSchedule());
    module->FormRefresh();
    for (const auto& [column, value] :
         Values{{"Title", "T"}, {"Type", "P"}, {"SQLStatementID", 1}, {"SMSMessage", "Hi"}, {"DeliveryField", "DueDate"}})
        module->Set().Current().Set(column, value);
    // The days grow and then shrink below the first value. None of these saves may be refused, so
    // the stored first and last day have to remain in order after each change.
    for (const int daysBefore : {15, 20, 12}) {
        module->Set().Current()["DeliveryBefore"] = daysBefore;
        EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), "");
        module->FormShowRecord(module->Key());
    }
}

// The list of premiums begins a week ahead, that of maturities a month.
TEST_P(ShippedSchedules, TellAlsoOfTheFirstDays)
{
    for (const auto& [type, list, date, days] : {std::tuple{"P", 1, "DueDate", 7}, {"C", 4, "MaturityDate", 900}}) {
        const Values schedule{{"Type", type}, {"SQLStatementID", list}, {"SMSMessage", "{PolicyNo}"}, {"DeliveryField", date}, {"DeliveryBefore", 3}};
        // The first run lists from 3 days ahead. The second has a parameter that begins only on
        // the last day, and it must give the same messages, because the first run of a schedule
        // fills the days between.
        const QStringList told = Queue(schedule, days, 3);
        EXPECT_THAT(told, Not(IsEmpty()));
        EXPECT_EQ(Queue(schedule, days, days), told);
    }
}

TEST_P(ShippedSchedules, LeaveOutWhomNobodyShouldRemind)
{
    // The key 0 belongs to no schedule, so the list is resolved with the parameters of the
    // statement itself.
    const auto listed = [&](int statement, QDate run) {
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
        return ResolveScheduleSQL(db, sql, 0, statement, run).rows;
    };
    // Finds the first day from today on which a list names somebody, so that each case below has a
    // row to lose. It would go on for ever with a list that is always empty.
    const auto next = [&](int statement) {
        QDate run = day;
        while (listed(statement, run).empty()) run = run.addDays(1);
        return run;
    };
    const QDate premiums = next(1), interest = next(5), birthdays = next(2);
    const NamedValues premium = listed(1, premiums)[0], loan = listed(5, interest)[0], member = listed(2, birthdays)[0];
    // An unpaid premium may be five years old to the day: with that the policy is still listed,
    // and with one day more it is not.
    const Values policy{{"policy", premium.Value("PolicyNo")}}, floor{{"old", premiums.addYears(-5)}, policy[0]},
        before{{"old", premiums.addYears(-5).addDays(-1)}, policy[0]};
    const size_t all = listed(1, premiums).size();
    // The third change has the permitted age but the mode S, for which no later premium falls due,
    // and so loses the row as well.
    for (const auto& [change, values, left] : {std::tuple{"LastUnPaidPremium = :old", floor, all},
                                               {"LastUnPaidPremium = :old", before, all - 1},
                                               {"LastUnPaidPremium = :old, Mode = 'S'", floor, all - 1}}) {
        db.Run(QString("update PolicyProposal set ") + change + " where PolicyNo = :policy", values);
        EXPECT_EQ(listed(1, premiums).size(), left) << change;
    }
    const size_t loans = listed(5, interest).size(), wishes = listed(2, birthdays).size();
    // Interest that has been open for six years takes the loan off the list in the same way.
    const QVariant lent =
        db.Value("select min(LoanInternalNo) from Loan where PolicyPropInternalNo = :policy", {{"policy", loan.Value("PolicyPropInternalNo")}});
    Put(db, "LoanInterestDue", {{"LoanInterestDueInternalNo", 900'001}, {"LoanInternalNo", lent}, {"DueDate", interest.addYears(-6)}});
    EXPECT_LT(listed(5, interest).size(), loans);
    Put(db, "PolicyProposal", {{"PolicyPropInternalNo", 900'001}, {"HolderInternalNo", member.Value("MemberInternalNo")}});
    PutClaim(db, 900'002, 900'001, "DT", Today());
    // Three types of claim tell of a death. They are set on the same claim in turn, and each has
    // to take away just one birthday wish.
    for (const char* death : {"DT", "AD", "ND"}) {
        db.Run("update Maturity set MaturityType = :type where MaturityInternalNo = 900002", {{"type", death}});
        FollowClaims(db);
        EXPECT_EQ(listed(2, birthdays).size(), wishes - 1) << death;
    }

    const QDate weddings = next(3);
    const auto couples = listed(3, weddings);
    // A wedding that is still a year away has the right day and month, but no anniversary to be
    // wished for.
    db.Run("update Client set WeddingAnniversary = :planned where MemberInternalNo = :member",
           {{"planned", weddings.addYears(1)}, {"member", couples[0].Value("MemberInternalNo")}});
    EXPECT_EQ(listed(3, weddings).size(), couples.size() - 1);
}

// A wife or a child may have a policy without being a client, and so may a prospect, who has a number of his own and no family.
TEST_P(ShippedSchedules, RemindWhoeverHasAPolicyAtTheNumberThatTheHomePageShows)
{
    for (const int statement : {1, 4, 5}) {
        SCOPED_TRACE(statement);
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
        QDate run = day;
        // Reads run by reference, so the loop that moves it on and the later calls use the same
        // lambda.
        const auto listed = [&] { return ResolveScheduleSQL(db, sql, 0, statement, run).rows; };
        while (listed().empty()) run = run.addDays(1);
        const size_t all = listed().size();
        const Values holder{{"holder", listed()[0].Value("MemberInternalNo")}};
        const int member = holder[0].second.toInt();
        // Checks first that the list still has as many rows as before, so that nobody drops out
        // when his records change. Then it gives the numbers of this one holder.
        const auto numbers = [&] {
            const auto rows = listed();
            EXPECT_EQ(rows.size(), all);
            QStringList found;
            for (const NamedValues& row : rows)
                if (row.Int("MemberInternalNo") == member) found << row.Text("MobileNo");
            return found;
        };
        // Without a row in Client the holder is reached by way of his family, and the list has to
        // agree with GetMemberMobileNo on the number.
        db.Run("delete from Client where MemberInternalNo = :holder", holder);
        EXPECT_NE(GetMemberMobileNo(member), "");
        EXPECT_THAT(numbers(), AllOf(Not(IsEmpty()), testing::Each(GetMemberMobileNo(member))));
        // Now he is a prospect without a family, and his own number has to take the place of that
        // of the family.
        Put(db, "ProspectiveClient", {{"ProspectiveClientInternalNo", member}, {"Cellular", "9811111111"}});
        db.Run("update Member set FamilyInternalNo = null where MemberInternalNo = :holder", holder);
        EXPECT_EQ(GetMemberMobileNo(member), "9811111111");
        EXPECT_THAT(numbers(), AllOf(Not(IsEmpty()), testing::Each(GetMemberMobileNo(member))));
    }
}

TEST_P(ShippedSchedules, AWishGoesOutOnTheBirthdayThatTheRunLists)
{
    // The spans are the year ahead, the last 30 days and the next 60. Each message must be
    // scheduled between the beginning of the first day and the end of the last, so the birthday is
    // taken in the year of the run, also where it is over already.
    for (const auto& [from, days, type] : {std::tuple{0, 364, "W"}, {-30, 0, "W"}, {0, 60, "P"}}) {
        const QStringList wishes =
            Queue({{"Type", type}, {"SQLStatementID", 2}, {"SMSMessage", "Dear {Name}"}, {"DeliveryField", "Date"}}, days, from);
        EXPECT_THAT(wishes, Not(IsEmpty()));
        EXPECT_EQ(db.Int("select count(*) from SMSQueue where ScheduleOn between :from and :to",
                         {{"from", day.addDays(from).startOfDay()}, {"to", day.addDays(days + 1).startOfDay()}}),
                  wishes.size())
            << from;
    }
}

TEST_P(ShippedSchedules, AWishNamesTheDayAndNotThatOfTheBirth)
{
    const QStringList wishes = Queue({{"Type", "W"}, {"SQLStatementID", 2}, {"SMSMessage", "For {Date}"}, {"DeliveryField", "Date"}}, 60);
    EXPECT_THAT(wishes, Not(IsEmpty()));
    // All dates end in 2026 or 2027, the years of the span, and none in the year of a birth.
    EXPECT_EQ(wishes.filter(QRegularExpression("/202[67]$")), wishes);
}

// Their texts come from the same master as those of the home page, which offers these fields.
TEST_P(ShippedSchedules, FillInWhateverTheirTextsCanName)
{
    // All members turn 50 in 30 days, within the 60 that are listed, which is why the age can be
    // compared below.
    db.Run("update Member set ActualBirthDate = :day", {{"day", day.addDays(30).addYears(-50)}});
    Answers answers;    // Yes, the text may be long.
    EntityModule text(db, sms::SMS());
    text.FormRefresh();
    for (const auto& [group, type, list, date] : {std::tuple{PremiumDueSms, "P", 1, "DueDate"},
                                                  {BirthdaySms, "W", 2, "Date"},
                                                  {AnniversarySms, "W", 3, "Date"},
                                                  {ClaimSms, "C", 4, "MaturityDate"}}) {
        SCOPED_TRACE(list);
        const Row form = text.Set().Current();
        form["SMSGroupInternalNo"] = int(group);
        QString all;
        // Builds one text from all fields that the form offers for this kind of message, each
        // between angle brackets. A brace left over would be a field that the list doesn't know,
        // and "<>" one that it knows but leaves empty.
        for (const auto& [name, field] : *text.Offered(form, "Message")) all += name + "=<" + field.toString().trimmed() + '>';
        const QStringList texts =
            Queue({{"Type", type}, {"SQLStatementID", list}, {"SMSMessage", all}, {"DeliveryField", date}}, list == 4 ? 1500 : 60);
        EXPECT_THAT(texts, Not(IsEmpty()));
        EXPECT_THAT(texts.filter(QRegularExpression("[{]|<>")), IsEmpty());
        if (list == 2) {
            EXPECT_EQ(texts.filter("Age=<50>"), texts);
        }
    }
}

TEST_P(ShippedSchedules, TheLeapDayIsWishedOnceInEveryYear)
{
    db.Run("update Member set ActualBirthDate = :day", {{"day", QDate(1980, 2, 29)}});
    db.Run("update Client set WeddingAnniversary = :day", {{"day", QDate(2004, 2, 29)}});
    for (const int statement : {2, 3}) {
        const QString sql = db.Value("select SQLStatement from SQLStatement where SQLStatementID = :key", {{"key", statement}}).toString();
        // In a common year the wish comes on 1 March and not on 28 February. In a leap year it
        // comes on the 29th, and then 1 March must stay empty, or it would come twice.
        for (const auto& [run, wishes] :
             {std::pair{QDate(2027, 2, 28), false}, {QDate(2027, 3, 1), true}, {QDate(2028, 2, 29), true}, {QDate(2028, 3, 1), false}})
            EXPECT_EQ(!ResolveScheduleSQL(db, sql, 0, statement, run).rows.empty(), wishes) << qPrintable(run.toString());
    }
}
