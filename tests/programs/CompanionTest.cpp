#include "companion/ui/TfrmMain.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include "support/TestDatabase.h"

// Nobody touches the companion over night: its timer alone makes the next day's run of a schedule.
TEST(Companion, PostsTheSchedulesOfANewDayWithItsFirstMinute)
{
    ApplyLook(*qApp);
    Answers answers;
    WriteRegValue("ConnectionFile1", "");
    const QDate today(2026, 12, 30);
    const QString file = DataFolder() + "/Trivenska.db";
    QFile::remove(file);
    QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, file);
    {
        Database db({.file = file});
        Put(db, "Agency", {{"AgencyName", "Sunil Kulkarni"}});
        Put(db, "SMSSchedule",
            {{"SMSScheduleID", 1},
             {"Title", "Wishes"},
             {"SQLStatementID", 2},
             {"SMSMessage", "Hi {Name}"},
             {"RepeatMode", "D"},
             {"RepeatEvery", 1},
             {"StartOn", today},
             {"IsActive", true},
             {"ConfirmBeforeScheduling", false}});
    }
    const auto runs = [] { return Db().Int("select count(*) from SMSScheduleDetail"); };

    auto clock = std::make_unique<ClockAt>(QDateTime(today, QTime(23, 59, 59, 900)));
    companion::TfrmMain window(AddCompanionScreens);
    window.Start();
    EXPECT_EQ(runs(), 1) << qPrintable(answers.said.join('\n'));
    clock.reset();
    clock = std::make_unique<ClockAt>(QDateTime(today.addDays(1), QTime(0, 0, 0, 500)));
    EXPECT_TRUE(QTest::qWaitFor([&] { return runs() == 2; })) << qPrintable(answers.said.join('\n'));
}
