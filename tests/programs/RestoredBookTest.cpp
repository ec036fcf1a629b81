/*
 * Checks that a desk cut off while another desk restores a backup puts none of its old edits or
 * messages on rows that now have the same keys. The fixture backs up a server book and places a
 * relay between it and the desk, so a test can cut the desk's line and still reach the book
 * directly. RestoreMeanwhile is the turning point: what the desk loaded or typed earlier belongs
 * to the former book, and what its callback enters belongs to the new one.
 */
#include "backup/Backup.h"
#include "backup/Restore.h"
#include "clients/Masters.h"
#include "communication/SmsDesk.h"
#include "communication/sms/Background.h"
#include "communication/sms/Queue.h"
#include "companion/ui/TfrmMain.h"
#include "platform/entity/EntityModule.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "support/Cells.h"
#include "support/Keys.h"
#include "support/Relay.h"
#include "support/TestDatabase.h"
#include <QScopedValueRollback>
#include <QTimer>

// The server has cut the line of a desk, which comes back by itself. Meanwhile another desk has restored a backup, and entered others under the keys
// that were free again.
class RestoredBook : public testing::Test {
protected:
    static inline const QString anotherBook =
        "Another desk has restored a backup or upgraded the database. Please close this program and open it again.";

    void SetUp() override
    {
        // The skip leaves SetUp at once, so book, relay and desk stay empty and the test body does
        // not run.
        if (Engines().back() != Engine::Server) GTEST_SKIP() << "there is no server";
        book.emplace(Engine::Server);
        Put(**book, "Agency", {{"AgencyName", "Sunil Kulkarni"}});
        // The messages queued later refer to schedule 1. It goes into the backup, so it is there
        // again after the restore.
        Put(**book, "SMSSchedule", {{"SMSScheduleID", 1}, {"StartOn", QDate::currentDate().addYears(1)}});
        // Taken before a test adds its caption or messages, so that the restore removes these and
        // frees their keys.
        backup::BackupDatabase(**book, archive);
        relay.emplace(book->Place());
        desk.emplace(relay->Place());
    }
    // The book has its own connection past the relay, so the restore and the new entries succeed
    // while the desk is cut off. The callback runs before the line returns, so a desk that was
    // away all the time finds the new rows at once.
    void RestoreMeanwhile(const std::function<void()>& enter)
    {
        relay->down = true;
        backup::RestoreDatabase(**book, archive);
        enter();
        relay->down = false;
    }

    Answers answers;
    const QTemporaryDir folder;
    // Built from folder, so it has to be declared after it.
    const QString archive = folder.filePath("Trivenska.Bak");
    // Members go in reverse order: the desk leaves the relay before the relay ends, and the book
    // goes last.
    std::optional<TestDatabase> book;
    std::optional<Relay> relay;
    std::optional<Database> desk;
};

TEST_F(RestoredBook, TakesNothingThatWasTypedForTheFormerOne)
{
    Put(**book, "Caption", {{"CaptionInternalNo", 901}, {"ShortCaption", "Onam"}});
    // The first module edits the existing row 901, the other two are filled without showing a
    // record, and only the last one tries to save before the restore.
    EntityModule stored(*desk, Caption()), begun(*desk, Caption()), unanswered(*desk, Caption());
    stored.FormShowRecord(901);
    stored.Set().Current()["Caption1"] = "Typed";
    for (EntityModule* module : {&begun, &unanswered}) {
        module->FormRefresh();
        for (const char* column : {"ShortCaption", "Caption1"}) module->Set().Current()[column] = module == &begun ? "Begun" : "Unanswered";
    }
    struct : Answers {
        bool GoesOn(const QString&) override { return false; }
    } user;    // He doesn't wait for the server.
    relay->staysDown = relay->losesCommit = true;
    EXPECT_TRUE(RefusalOf([&] { unanswered.FormSave(); }).contains("Please save again"));
    RestoreMeanwhile([&] { Put(**book, "Caption", {{"CaptionInternalNo", 901}, {"ShortCaption", "Diwali"}}); });
    // Taken after Diwali was entered, so any later difference comes from the refused saves or the
    // delete.
    const QStringList before = AllCells(**book);
    // The second try counts too: a refusal must not make the module forget that its data belong to
    // the former book.
    for (EntityModule* module : {&stored, &begun, &unanswered})
        for (int time = 0; time < 2; ++time) EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), anotherBook);
    EXPECT_EQ(RefusalOf([&] { stored.FormDelete(); }), anotherBook);
    EXPECT_EQ(Difference(AllCells(**book), before), "");
    // A desk that connects anew may work again, and finds key 901 untouched by what was typed for
    // Onam.
    desk.emplace(relay->Place());
    EXPECT_EQ(desk->Value("select ShortCaption from Caption where CaptionInternalNo = 901"), "Diwali");
}

// It is back before the other one has replaced the tables, and its line holds from then on.
TEST_F(RestoredBook, TakesNothingFromADeskThatCameBackInTheMiddle)
{
    struct : Answers {
        bool ShowProgress(const QString& text, int, bool) override
        {
            // Only the first progress text of the restore that finds the line down gets past this.
            // It opens the line, so later calls return here.
            if (!text.startsWith("Restoring") || !relay->down) return true;
            relay->down = false;
            // Onam shows that the desk is back while the old tables are still there, so a check
            // made only on reconnecting would notice nothing.
            EXPECT_EQ(desk->Value("select ShortCaption from Caption where CaptionInternalNo = 901"), "Onam");
            return true;
        }
        Relay* relay;
        Database* desk;
    } user;
    // A local struct has no access to the fixture's members, so it gets pointers to them.
    user.relay = &*relay;
    user.desk = &*desk;
    Put(**book, "Caption", {{"CaptionInternalNo", 901}, {"ShortCaption", "Onam"}});
    EntityModule stored(*desk, Caption());
    stored.FormShowRecord(901);
    stored.Set().Current()["Caption1"] = "Typed";
    RestoreMeanwhile([&] { Put(**book, "Caption", {{"CaptionInternalNo", 901}, {"ShortCaption", "Diwali"}}); });
    EXPECT_EQ(RefusalOf([&] { stored.FormSave(); }), anotherBook);
    // Diwali was entered without Caption1, so anything but an empty text would be the old edit.
    EXPECT_EQ((*book)->Value("select coalesce(Caption1, '') from Caption where CaptionInternalNo = 901"), "");
}

// The answer of the gateway comes when the server is away. After the restore, the messages of another client have the keys of those that were still
// to be sent.
TEST_F(RestoredBook, GetsTheCompanionBackWhichSendsNobodysMessageToAnother)
{
    ApplyLook(*qApp);
    desk.reset();
    const QString connection = DataFolder() + "/office.ini";
    // The companion connects by this file: through the relay's server, but to the book's own
    // database.
    ReplaceFile(connection, ("[General]\nServerName=" + relay->Place().server + "\nDatabaseName=" + book->Place().name + '\n').toUtf8());
    WriteRegValue("ConnectionFile1", connection);
    const QScopedValueRollback hurry(sms::pauseBetween, std::chrono::milliseconds(50));
    const ClockAt endOfAMinute(QDateTime(QDate::currentDate(), QTime(9, 30, 59, 900)));    // The next one is always a moment away.
    const auto queue = [&](const QString& name, const QString& mobile) {
        std::vector<sms::Message> messages;
        for (const char* text : {"Good morning ", "Good day ", "Good night "})
            messages.push_back({.text = text + name, .name = name, .mobile = mobile, .schedule = 1, .scheduleOn = Now().addDays(1)});
        sms::QueueMessages(**book, messages);
    };
    SmsServer gateway;
    gateway.AnswerWith([&, isFirst = true](const QString& asked) mutable {
        // The second condition is evaluated for SendSMS requests only, so other requests do not
        // use up isFirst. The gateway still answers, hence the message is delivered while the
        // companion has lost its database.
        if (asked.contains("SendSMS") && std::exchange(isFirst, false)) relay->down = true;
        return SmsServer::Usual(asked);
    });
    queue("Asha", "9800000001");
    companion::TfrmMain window(AddCompanionScreens);
    window.Start();
    ASSERT_TRUE(QTest::qWaitFor([&] { return relay->down.load(); })) << qPrintable(answers.said.join('\n'));
    QDialog dialog(&window);
    dialog.setModal(true);
    dialog.show();
    RestoreMeanwhile([&] { queue("Bela", "9800000002"); });
    // This is 30 times the pause of 50 ms, long enough for a message that does not wait for the
    // dialog to show up.
    LetPass(1'500);
    EXPECT_EQ(gateway.Delivered().size(), 1) << "it waits until the user has read what he has typed";
    dialog.close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return (*book)->Int("select count(*) from SMSQueue where SentOn is not null") == 3; }));
    // One message went to Asha before the cut and three to Bela afterwards. Asha's other two went
    // with the former tables.
    EXPECT_EQ(gateway.Delivered().size(), 4);
    EXPECT_EQ(gateway.Delivered().filter(QRegularExpression("919800000002 .* Bela")).size(), 3) << qPrintable(gateway.Delivered().join('\n'));
    EXPECT_EQ((*book)->Int("select count(*) from SMSQueue where Remark like 'It may have been sent%'"), 1);
    WriteRegValue("ConnectionFile1", "");
}
