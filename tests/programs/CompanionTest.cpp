#include "communication/SmsDesk.h"
#include "communication/sms/Queue.h"
#include "companion/Schedule.h"
#include "companion/ui/TfrmMain.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "support/Keys.h"
#include "support/TestDatabase.h"
#include <QDialog>

namespace {
const QDate today(2026, 12, 30);

// The companion over a book whose one schedule wishes every day. An appointment today is to be recalled from half past nine on.
struct CompanionDesk {
    explicit CompanionDesk(bool asksFirst)
    {
        ApplyLook(*qApp);
        WriteRegValue("ConnectionFile1", "");
        const QString file = DataFolder() + "/Trivenska.db";
        QFile::remove(file);
        QFile::copy(TestDatabase(Engine::BuiltIn).Place().file, file);
        Database db({.file = file});
        Put(db, "Agency", {{"AgencyName", "Sunil Kulkarni"}});
        Put(db, "SMSSchedule",
            {{"SMSScheduleID", 1},
             {"Title", "Wishes"},
             {"SQLStatementID", 2},
             {"SMSMessage", "Hi {Name}"},
             {"DeliveryField", "Date"},
             {"RepeatMode", "D"},
             {"RepeatEvery", 1},
             {"StartOn", today},
             {"IsActive", true},
             {"ConfirmBeforeScheduling", asksFirst}});
        Put(db, "Appointment",
            {{"AppointmentInternalNo", 1},
             {"Name", "Asha"},
             {"AppointmentDate", today},
             {"AppointmentTime", QDateTime(QDate(2000, 1, 1), QTime(10, 30))},
             {"AlarmType", "H"},
             {"AlarmBefore", 1},
             {"ShowAlert", true}});
    }
    Answers answers;
};

// Enter, pressed again and again in the next window that comes, and then a click on its button. Tells whether the window was still open before
// the click, and what the query gave.
struct EnterAndClick {
    explicit EnterAndClick(const QString& picture, const QString& query)
    {
        waiting.callOnTimeout([=, this] {
            QWidget* window = QApplication::activeModalWidget();
            if (!window) return;
            waiting.stop();
            KeepPicture(*window, picture);
            for (int enter = 0; enter < 9; ++enter) QTest::keyClick(window->windowHandle(), Qt::Key_Return);
            open = QString("%1 %2").arg(window->isVisible()).arg(Db().Int(query));
            window->findChild<QAbstractButton*>("pbSave")->click();
        });
        waiting.start(20);
    }
    QTimer waiting;
    QString open;
};
}

// Nobody touches the companion over the weekend, and a dialog stands open from Saturday on: its timer alone makes each day's run.
TEST(Companion, PostsTheSchedulesOfEachDayWithItsFirstMinute)
{
    CompanionDesk desk(false);
    const auto runs = [] { return Db().Int("select count(*) from SMSScheduleDetail"); };

    const auto minuteTo = [](QDate day) { return QDateTime(day.addDays(-1), QTime(23, 59, 59, 900)); };
    auto clock = std::make_unique<ClockAt>(minuteTo(today.addDays(1)));
    companion::TfrmMain window(AddCompanionScreens);
    window.Start();
    EXPECT_EQ(runs(), 1) << qPrintable(desk.answers.said.join('\n'));
    QDialog dialog(&window);
    dialog.setModal(true);
    for (int days = 1; days <= 2; ++days) {
        clock.reset();
        clock = std::make_unique<ClockAt>(minuteTo(today.addDays(days + 1)));    // The next minute is a moment away.
        EXPECT_TRUE(QTest::qWaitFor([&] { return runs() == days + 1; })) << qPrintable(desk.answers.said.join('\n'));
        dialog.show();
    }
}

// Both windows open while the user is typing somewhere else.
TEST(Companion, EnterAloneSendsNothing)
{
    CompanionDesk desk(true);
    const ClockAt morning(QDateTime(today, QTime(9, 30)));
    companion::TfrmMain window(AddCompanionScreens);
    const QString waits = "select IsActive from SMSScheduleDetail";
    const EnterAndClick user("confirmation", waits);
    window.Start();
    EXPECT_EQ(user.open, "1 1");
    EXPECT_EQ(Db().Int(waits), 0) << "a click sends";
}

TEST(Companion, EnterAloneAcknowledgesNoReminder)
{
    CompanionDesk desk(false);
    const ClockAt endOfAMinute(QDateTime(today, QTime(9, 30, 59, 900)));    // The next look at the appointments is a moment away.
    companion::TfrmMain window(AddCompanionScreens);
    const QString waits = "select ShowAlert from Appointment";
    const EnterAndClick user("reminders", waits);
    window.Start();
    EXPECT_TRUE(QTest::qWaitFor([&] { return Db().Int(waits) == 0; })) << "a click acknowledges it";
    EXPECT_EQ(user.open, "1 1");
}

// At a desk that has no account for SMS, an appointment is entered whose reminder goes today.
TEST(Companion, SendsWhatAnotherDeskHasQueuedWithTheNextMinute)
{
    const SmsServer server;
    CompanionDesk desk(false);
    const ClockAt endOfAMinute(QDateTime(today, QTime(8, 30, 58)));
    companion::TfrmMain window(AddCompanionScreens);
    window.Start();
    Database other({.file = DataFolder() + "/Trivenska.db"});
    sms::QueueMessages(other, {{.text = "Meet Asha", .mobile = "9800000001", .appointment = 1, .scheduleOn = Now().addSecs(3600)}});
    EXPECT_TRUE(QTest::qWaitFor([&] { return server.Delivered() == QStringList("919800000001 Meet Asha"); }));
}

// Some are reminded of a premium twice, and both schedules may be called after it.
TEST(Companion, ANewScheduleDoesNotTakeThePlaceOfAnotherOfItsTitle)
{
    ApplyLook(*qApp);
    Answers answers;
    TestDatabase db(Engine::BuiltIn);
    Put(*db, "SMSSchedule", {{"SMSScheduleID", 1}, {"Title", "Premiums"}, {"SQLStatementID", 1}, {"NextExecOn", today}});
    ScreenWindows screens;
    AddCompanionScreens(screens);
    EntityDialog dialog(screens, companion::SMSSchedule(), nullptr);
    dialog.FormRefresh();
    ShowOnTop(dialog);
    answers.yes = false;
    EnterText("Premiums");
    EXPECT_EQ(answers.said, QStringList("Premiums (30/12/2026) is entered already. Do you want to open this record? "
                                        "If you answer No, another one of this name is entered."));
    EXPECT_TRUE(dialog.Module().IsNew());
}

// The gateway takes its time, and the user goes on.
TEST(Companion, TellsWhatWentOutAndWhatIsStillBeingSent)
{
    SmsServer server;
    server.OnSend({.kind = HttpServer::Answer::Hang});
    CompanionDesk desk(false);
    {
        Database db({.file = DataFolder() + "/Trivenska.db"});
        Put(db, "Address", {{"AddressInternalNo", 900}, {"Cellular", "9800000001"}});
        Put(db, "Family", {{"FamilyInternalNo", 900}, {"AddressInternalNo", 900}});
        Put(db, "Member",
            {{"MemberInternalNo", 900},
             {"FamilyInternalNo", 900},
             {"Name", "Asha"},
             {"ActualBirthDate", today.addYears(-40)},
             {"BirthDate", today.addYears(-40)},
             {"InUse", true}});
        Put(db, "Client", {{"MemberInternalNo", 900}, {"OfficeAddressInternalNo", 900}, {"PermanentAddressInternalNo", 900}});
    }
    const ClockAt morning(QDateTime(today, QTime(9, 30)));
    companion::TfrmMain window(AddCompanionScreens);
    window.Start();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !server.Sends().isEmpty(); })) << qPrintable(desk.answers.said.join('|'));
    desk.answers.said.clear();
    desk.answers.yes = false;
    window.AllScreens().Show("PostSchedules");
    window.AllScreens().Show("Exit");
    EXPECT_EQ(desk.answers.said, QStringList({"No SMS was due", "1 message(s) are still being sent. Those that are left wait until the program is "
                                                                "started again. Do you want to exit?"}));
}
