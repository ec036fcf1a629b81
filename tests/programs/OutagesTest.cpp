/*
 * Runs saves, SMS, logins, restores and windows of the program while the database server drops
 * out, hangs or swallows the answer to a commit. Each test sets a switch on the relay, which
 * stands between the connection under test and the server, does one piece of work through it, and
 * then compares what the user was told with what the database holds. RefusalOf turns a failure
 * into its text, so an empty text means that the work went through. Objects derived from Answers
 * play the user: they gather messages and decide whether to wait on or give up.
 */
#include "backup/Backup.h"
#include "backup/Restore.h"
#include "clients/Masters.h"
#include "clients/masters/DoctorList.h"
#include "communication/SmsDesk.h"
#include "communication/sms/Background.h"
#include "communication/sms/TdmMobile.h"
#include "home/HomePage.h"
#include "home/HomeView.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/ServerResult.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/EntityDialog.h"
#include "platform/forms/dialogs/FormPages.h"
#include "platform/forms/grid/Grid.h"
#include "platform/forms/grid/GridCells.h"
#include "platform/forms/look/Controls.h"
#include "platform/forms/register/Register.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "presentations/ui/TfrmFamilyGlance.h"
#include "quotations/ui/TfrmCalculator.h"
#include "quotations/ui/TfrmPlanGlance.h"
#include "session/Users.h"
#include "support/Faults.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include "support/Relay.h"
#include "support/TestDatabase.h"
#include <QScopedValueRollback>
#include <QTabBar>
#include <QTreeWidget>

// The server goes away at an awkward moment. The user is told, nothing is stored twice or over another record, and the program goes on.
class Outages : public testing::Test {
protected:
    // The three connect in a chain: book reaches the server directly, the relay passes on to
    // book's place, and desk logs in at the relay. So each needs the one before it, and desk alone
    // feels an outage. Without a server the skip leaves all three empty, and the test body isn't
    // run.
    void SetUp() override
    {
        if (Engines().back() != Engine::Server) GTEST_SKIP() << "there is no server";
        book.emplace(Engine::Server);
        relay.emplace(book->Place());
        desk.emplace(relay->Place());
        screens.Add(Caption());
    }
    // Fills the current row, so FormRefresh has to come first. Both columns get the same text, and
    // Stored later counts by the first of them.
    static void Type(EntityModule& module, const char* name)
    {
        for (const char* column : {"ShortCaption", "Caption1"}) module.Set().Current()[column] = name;
    }
    // Asks through book, past the relay, so the count can be had while desk is cut off, and it
    // shows what the server really holds.
    int Stored(const char* name) { return (*book)->Int("select count(*) from Caption where ShortCaption = :name", {{"name", name}}); }

    // The order matters for the end too: members are destroyed from the last to the first, so desk
    // closes before its relay, and the relay before the database behind it.
    std::optional<TestDatabase> book;
    std::optional<Relay> relay;
    std::optional<Database> desk;
    // The user of tests that name none. A test that needs other replies makes its own Answers
    // later, and that one is then asked instead.
    Answers answers;
    ScreenWindows screens;
};

// A commit whose answer is lost leaves open whether the record is stored. The first save settles
// this by itself, as the server is soon back; the two in the loop can settle it only at a later
// FormSave, which must find the stored record and not insert a second one.
TEST_F(Outages, ASaveFindsOutWhetherItWentThrough)
{
    struct : Answers {
        bool GoesOn(const QString&) override { return false; }
    } user;    // He doesn't wait for the server.
    EntityModule caption(*desk, Caption());
    caption.FormRefresh();
    Type(caption, "Holi");
    relay->losesCommit = true;
    EXPECT_EQ(RefusalOf([&] { caption.FormSave(); }), "");
    // The relay clears the switch when it has swallowed a commit. Were it still set, the save
    // above would have met no outage and shown nothing.
    EXPECT_FALSE(relay->losesCommit);

    for (const bool typesOn : {false, true}) {
        const char* name = typesOn ? "Onam" : "Diwali";
        caption.FormRefresh();
        Type(caption, name);
        // With staysDown the relay remains down after the lost commit until the test sets down to
        // false, so the save can't look for its record yet.
        relay->staysDown = relay->losesCommit = true;
        EXPECT_TRUE(RefusalOf([&] { caption.FormSave(); }).contains("Please save again"));
        EXPECT_NE(RefusalOf([&] { caption.FormSave(); }), "") << "the server is still down";
        // Typed after the save that may have gone through, so the stored record can't contain it.
        // The user has to hear that, or he would take "Later" for saved.
        if (typesOn) caption.Set().Current()["Caption1"] = "Later";
        relay->down = false;
        // The hint must come exactly when something was typed since: not for "Diwali", but for
        // "Onam". In both rounds the record then counts as stored, and there is one row of that
        // name.
        EXPECT_EQ(RefusalOf([&] { caption.FormSave(); }).contains("make your later changes again"), typesOn);
        EXPECT_FALSE(caption.IsNew());
        EXPECT_EQ(Stored(name), 1);
    }
}

namespace {
// The user before the window that says that the server doesn't answer. At his third look the server comes back, or he gives it up. One that is
// merely slow, as on a busy computer, he lets be.
struct Watcher : Answers {
    explicit Watcher(Relay& relay) : relay(relay) {}
    // True means wait on, false means give up. Looks are counted over the whole life of the
    // object: with the first two the remainder is 1 and 2 and he waits, with the third it is 0 and
    // he decides. A second wait is decided at the sixth look, so a test that expects 3 again sets
    // looks back or makes a new Watcher.
    bool ShowProgress(const QString& text, int, bool cancellable) override
    {
        if (!relay.hangs || text != "The server doesn't answer yet. Waiting for it...") return true;
        EXPECT_TRUE(cancellable);
        // Runs before the look is counted, so it also runs at the deciding one, while the server
        // still hangs.
        if (meanwhile) meanwhile();
        if (++looks % 3) return true;
        // The hang must end before the reply to wait on, or the wait would go on to three more
        // looks.
        if (comesBack) relay.hangs = false;
        return comesBack;
    }
    Relay& relay;
    bool comesBack = true;
    int looks = 0;
    std::function<void()> meanwhile;
};
}

// The first Send queues the message but never learns of it, and the second meets a dead server.
// The third has to recognise the queued message: it reports one as sent, and a second row in
// SMSQueue would mean a second SMS.
TEST_F(Outages, AnSmsThatIsSentAgainGoesOnce)
{
    struct : Answers {
        bool GoesOn(const QString&) override { return false; }
    } user;    // He doesn't wait for the server.
    const SmsServer gateway;
    const std::vector<sms::Message> messages{{"Hello", "Asha", "9800000001"}};
    const sms::TdmMobile mobile(*desk, messages);
    relay->staysDown = relay->losesCommit = true;
    EXPECT_TRUE(RefusalOf([&] { mobile.Send(messages); }).contains("It may have been saved"));
    EXPECT_NE(RefusalOf([&] { mobile.Send(messages); }), "") << "the server is still down";
    relay->down = false;
    EXPECT_EQ(mobile.Send(messages).sent, 1);
    EXPECT_EQ((*book)->Int("select count(*) from SMSQueue"), 1);
}

// The companion sends and withdraws while nobody is there, and its next start may be days away.
TEST_F(Outages, WhatIsSentAndWithdrawnByItselfGoesOnOnceTheServerIsBack)
{
    SmsServer gateway;
    // The background work pauses between its attempts. The shorter pause keeps the test quick, and
    // the rollback restores the old value for later tests.
    const QScopedValueRollback hurry(sms::pauseBetween, std::chrono::milliseconds(50));
    std::vector<sms::Message> messages;
    for (const char* text : {"Hello", "Good day", "Good night"})
        messages.push_back({.text = text, .name = "Asha", .mobile = "9800000001", .schedule = 1, .scheduleOn = Now().addDays(1)});
    sms::QueueMessages(*desk, messages);
    const auto sent = [&] { return (*book)->Int("select count(*) from SMSQueue where SentOn is not null"); };
    // The server goes while the gateway is at work, and comes back later.
    const auto expect = [&](const char* request, const std::function<void()>& start, const std::function<bool()>& isDone) {
        // The first request takes the database away and still gets the gateway's usual answer. So
        // the gateway has done its part, while the program can't note it until the server is back.
        gateway.AnswerWith([&, isFirst = true](const QString& asked) mutable {
            if (std::exchange(isFirst, false)) relay->down = true;
            return SmsServer::Usual(asked);
        });
        start();
        // The start returns before the work is done, so the test first waits until the outage has
        // really begun. It then lets some attempts fail before the server returns.
        EXPECT_TRUE(QTest::qWaitFor([&] { return relay->down.load(); }));
        LetPass(200);
        relay->down = false;
        EXPECT_TRUE(QTest::qWaitFor(isDone)) << request;
        // Three messages, three requests: the one answered during the outage must be noted later
        // and not sent again, which would make four. The filter keeps the sending and the
        // withdrawing apart, as the gateway's list goes on over both.
        EXPECT_EQ(gateway.Requests().filter(request).size(), 3) << request;
    };
    const auto send = [&] { sms::UploadInBackground(*desk); };
    expect("SendSMS", send, [&] { return sent() == 3; });
    // Empty until the callback has run, and an empty optional doesn't equal 3, so the wait below
    // can't end early.
    std::optional<int> withdrawn;
    const auto withdraw = [&] { sms::CancelInBackground(*desk, {}, "why", [&](const sms::Cancelled& result) { withdrawn = result.deleted; }); };
    expect("DeleteSchedule", withdraw, [&] { return withdrawn == 3; });
    EXPECT_EQ(sent(), 0);
    EXPECT_EQ(answers.said, QStringList());
}

// The gateway has withdrawn the message, but the server was gone before this could be stored. The
// next attempt asks again for a message that the gateway no longer knows, and that answer must
// count as withdrawn; otherwise the message would stay in the queue for good.
TEST_F(Outages, AnSmsThatWasGivenBackUnnotedIsKnownToBeGoneTheNextTime)
{
    SmsServer gateway;
    sms::QueueMessages(*desk, {{.text = "Hello", .name = "Asha", .mobile = "9800000001", .schedule = 1, .scheduleOn = Now().addDays(1)}});
    EXPECT_EQ(sms::UploadScheduledQueue(*desk).sent, 1);
    // Tells the requests apart: the first is answered as usual with the database cut off, and each
    // later one gets "Message not found".
    gateway.AnswerWith([&, isFirst = true](const QString& asked) mutable {
        if (!std::exchange(isFirst, false)) return HttpServer::Answer{"Message not found"};
        relay->down = true;
        return SmsServer::Usual(asked);
    });
    EXPECT_NE(RefusalOf([&] { sms::CancelScheduled(*desk, {}); }), "");
    relay->down = false;
    EXPECT_EQ(sms::CancelScheduled(*desk, {}).deleted, 1);
}

// When the answer to the commit is lost, the user may exist already. A plain refusal would make
// the caller try the same name again, so the text has to leave it open. The user is deleted once
// the relay is up.
TEST_F(Outages, AUserWhoMayHaveBeenAddedIsNotCalledRefused)
{
    struct : Answers {
        bool GoesOn(const QString&) override { return false; }
    } user;
    relay->staysDown = relay->losesCommit = true;
    EXPECT_TRUE(RefusalOf([&] { AddUser(*desk, "outagesravi", "a long secret"); }).contains("It may have been saved"));
    relay->down = false;
    DeleteUser(*desk, "outagesravi");
}

TEST_F(Outages, ARestoreThatMayHaveGoneThroughIsNotCalledFailed)
{
    struct : Answers {
        bool GoesOn(const QString&) override { return false; }
    } user;
    const QTemporaryDir folder;
    const QString archive = folder.filePath("Trivenska.Bak");
    // The row is in the archive but is deleted before the restore. So finding it at the end proves
    // that the restore went through, although its answer was lost.
    Put(**book, "Caption", {{"CaptionInternalNo", 900}, {"ShortCaption", "Holi"}});
    backup::BackupDatabase(*desk, archive);
    (*book)->Run("delete from Caption");
    book->Close();    // A restore wants the database for itself.
    relay->staysDown = relay->losesCommit = true;
    const QString told = RefusalOf([&] { backup::RestoreDatabase(*desk, archive); });
    EXPECT_TRUE(told.contains("It may have been saved")) << qPrintable(told);
    EXPECT_FALSE(told.contains("Could not restore"));
    relay->down = false;
    // Stored asks through book, so book has to be open again first.
    book->Open();
    EXPECT_EQ(Stored("Holi"), 1);
}

// Not every place that saves can save again: an SMS would go out twice, and a user be refused as known.
TEST_F(Outages, WhateverWasSavedWithoutAnAnswerIsAskedForUntilTheServerIsBack)
{
    struct : Answers {
        // At the first and second question the relay stays down, at the third it comes up (3 < 3
        // is false). The reply is to go on each time, so the work asks until it has its answer,
        // and asked ends at 3.
        bool GoesOn(const QString&) override
        {
            EXPECT_EQ(RefusalOf([&] { desk->Int("select 1"); }), "stopped") << "what an event may start meanwhile";
            relay->down = ++asked < 3;
            return true;
        }
        // Set from outside after the object is made, because a local struct can't use the test's
        // members. Both must be set before the first question.
        Relay* relay;
        Database* desk;
        int asked = 0;
    } user;
    user.relay = &*relay;
    user.desk = &*desk;
    relay->staysDown = relay->losesCommit = true;
    // No refusal, although the commit's answer was lost: the transaction itself has found out that
    // its row is stored, and doesn't run its work a second time.
    EXPECT_EQ(RefusalOf([&] { desk->Transaction([&] { Put(*desk, "Caption", {{"CaptionInternalNo", 900}, {"ShortCaption", "Holi"}}); }); }), "");
    EXPECT_EQ(user.asked, 3);
    EXPECT_EQ(Stored("Holi"), 1);
}

// The server takes what is sent and says nothing. The window lives on meanwhile, and its Cancel is a lost connection.
TEST_F(Outages, AServerThatHangsIsWaitedForOrGivenUp)
{
    Watcher user(*relay);
    user.meanwhile = [&] {    // What an event may start.
        EXPECT_EQ(RefusalOf([&] { desk->Int("select 1"); }), "stopped");
        EXPECT_EQ(RefusalOf([&] { desk->Transaction([] {}); }), "stopped");
    };
    const QScopedValueRollback hurry(ServerResult::patience, 30);
    const auto count = [&] { return desk->Int("select count(*) from Caption where ShortCaption = 'Holi'"); };
    // Shows that desk works and the table has no such row before the hang, so the zeros below are
    // real answers.
    ASSERT_EQ(count(), 0);
    relay->hangs = true;
    EXPECT_EQ(count(), 0);
    // The same query gets its result after the third look: the user's patience pays, and he isn't
    // told of any failure.
    EXPECT_EQ(user.looks, 3);

    user.comesBack = false;
    relay->hangs = true;
    EXPECT_TRUE(RefusalOf([&] { count(); }).contains("connection to the database was lost"));
    relay->hangs = false;
    // After the lost connection the next query works again on the same desk, with no new login by
    // the caller.
    EXPECT_EQ(count(), 0);
    // The hang begins after the row is sent, so the commit is what gets no answer. Given up, it
    // must not have stored anything: the count is 0, and the same key 900 can then be put in
    // without a clash.
    EXPECT_NE(RefusalOf([&] {
                  desk->Transaction([&] {
                      Put(*desk, "Caption", {{"CaptionInternalNo", 900}, {"ShortCaption", "Holi"}});
                      relay->hangs = true;
                  });
              }),
              "");
    relay->hangs = false;
    EXPECT_EQ(count(), 0);
    EXPECT_EQ(RefusalOf([&] { Put(*desk, "Caption", {{"CaptionInternalNo", 900}, {"ShortCaption", "Holi"}}); }), "");
    EXPECT_EQ(Stored("Holi"), 1);
}

// A dialog asks for the rows of all its tables at once.
TEST_F(Outages, OpeningARecordIsGivenUpOnce)
{
    Watcher user(*relay);
    user.comesBack = false;
    const QScopedValueRollback hurry(ServerResult::patience, 30);
    Put(*desk, "Address", {{"AddressInternalNo", 900}});
    Put(*desk, "Branch", {{"BranchInternalNo", 900}, {"BranchNo", "961"}, {"AddressInternalNo", 900}});
    EntityModule branch(*desk, Branch());
    // Opened once while the server answers, so the refusal below comes from the hang and not from
    // the record.
    branch.FormShowRecord(900);
    relay->hangs = true;
    EXPECT_TRUE(RefusalOf([&] { branch.FormShowRecord(900); }).contains("connection to the database was lost"));
    // One wait of three looks covers all the tables. If each table's rows were waited for
    // separately, the count would reach 6 or more.
    EXPECT_EQ(user.looks, 3);
    relay->hangs = false;
}

// The old connection is closed before each round, so that emplace makes a new login through the
// hanging relay. In the first round the login gets through after three looks; in the second it is
// refused with the server's name, which leaves desk empty for the rest of the test.
TEST_F(Outages, ALoginToAServerThatHangsIsWaitedForOrGivenUp)
{
    Watcher user(*relay);
    const QScopedValueRollback hurry(ServerResult::patience, 30);
    for (const bool comesBack : {true, false}) {
        desk.reset();
        user.looks = 0;
        user.comesBack = comesBack;
        relay->hangs = true;
        const QString refusal = RefusalOf([&] { desk.emplace(relay->Place()); });
        EXPECT_EQ(refusal, comesBack ? "" : "The server " + relay->Place().server + " doesn't answer");
        EXPECT_EQ(user.looks, 3);
    }
    relay->hangs = false;
}

// Nothing is expected to listen at port 1 of the own machine. The message names the server without
// the port.
TEST_F(Outages, ALoginNamesTheServerThatIsOff)
{
    DatabasePlace off = relay->Place();
    std::tie(off.server, off.port) = std::tuple("127.0.0.1", 1);
    EXPECT_EQ(RefusalOf([&] { Database nobody(off); }), "The server 127.0.0.1 doesn't answer");
}

// An office may have its server's old address, or one of another network, in its list of names.
TEST_F(Outages, ALoginPassesOverAnAddressThatHangs)
{
    struct : Answers {
        bool ShowProgress(const QString&, int, bool) override { return ++looks < most; }
        int looks = 0, most = 1'000;
    } user;
    const QScopedValueRollback hurry(ServerResult::patience, 30), little(ServerDriver::connectSeconds, 2);
    DatabasePlace both = relay->Place();
    // Two addresses in one list: the relay, which hangs, and then the server itself. The login has
    // to leave the first after its time is up and try the second.
    both.server += ',' + book->Place().server;
    relay->hangs = true;
    EXPECT_EQ(RefusalOf([&] { Database found(both); }), "");
    EXPECT_GT(user.looks, 10) << "the window is alive meanwhile";
    // From now on he gives up at the third look: the count is compared after it is raised, so
    // looks + 3 is no longer below most. That ends the login before the second address is reached.
    user.most = user.looks + 3;
    EXPECT_EQ(RefusalOf([&] { Database given(both); }), "The server " + both.server + " doesn't answer");
    relay->hangs = false;
}

TEST_F(Outages, ARestoreToAServerThatHangsCanBeGivenUp)
{
    Watcher user(*relay);
    user.comesBack = false;
    const QTemporaryDir folder;
    Put(**book, "Caption", {{"CaptionInternalNo", 900}, {"ShortCaption", "Holi"}});
    backup::BackupDatabase(**book, folder.filePath("Trivenska.Bak"));
    // Added after the backup, so the archive doesn't have it. If it is still there at the end, the
    // restore that was given up has left the old contents in place.
    Put(**book, "Caption", {{"CaptionInternalNo", 901}, {"ShortCaption", "Onam"}});
    const QScopedValueRollback hurry(ServerResult::patience, 30);
    // Lets the restore begin and hangs only later. Watcher counts looks only while hangs is set,
    // so the three looks below show that the relay has set it.
    relay->hangsInRows = true;
    book->Close();    // A restore wants the database for itself.
    EXPECT_TRUE(RefusalOf([&] { backup::RestoreDatabase(*desk, folder.filePath("Trivenska.Bak")); }).contains("connection to the database was lost"));
    EXPECT_EQ(user.looks, 3);
    relay->hangs = false;
    book->Open();
    EXPECT_EQ(Stored("Onam"), 1);
}

// A paint reads the texts of the lines. A wait for the server would open its window in the middle of it, which ended the program.
TEST_F(Outages, LinesArePaintedWithoutTheServer)
{
    for (auto* entity : {Branch, Company}) screens.Add(entity());
    Put(*desk, "Address", {{"AddressInternalNo", 900}});
    Put(*desk, "Branch", {{"BranchInternalNo", 900}, {"BranchNo", "961"}, {"AddressInternalNo", 900}});
    Put(*desk, "Agency", {{"AgencyInternalNo", 900}, {"AgencyName", "Kulkarni"}, {"BranchInternalNo", 900}, {"CompanyShortName", "LIC"}});
    const Fields columns{{"Company", "CompanyShortName", entity::Pick{"Company", "The Company Record of "}}};
    EntityDialog branch(screens, {.name = "Branch",
                                  .caption = "Branch",
                                  .tables = {{"Branch"}, {"Agency"}},
                                  .pages = {{"Main", {{"Branch No :", "BranchNo"}, {"Agencies", "Agency", columns}}}}});
    branch.FormShowRecord(900);
    branch.show();
    desk->Tell({"Company.CompanyName"});
    // Taken after Tell, so whatever is read because the company names are outdated doesn't count.
    // From here to the comparison below, the texts must come from what the dialog already has.
    const int before = relay->journeys;
    EXPECT_EQ(branch.findChild<GridCells*>()->Shown().Text(0, 0), "Life Insurance Corporation of India");
    {
        const QSignalBlocker underWay(branch.Module());    // A rule has filled the line, and the next one waits for the server.
        branch.Module().Set("Agency").At(0)["CompanyShortName"] = "HDFC";
    }
    // Draws the whole dialog at once, with a line whose new company "HDFC" has not been announced
    // because the signals are blocked. The number of journeys must be the same after it.
    branch.grab();
    EXPECT_EQ(relay->journeys, before);

    // Nor does half a line stay when its names can't be read.
    relay->down = true;
    // Makes the names outdated while the server is gone, so the new line needs a journey that
    // fails. Add must pass the failure on and take its line back, which leaves the one from
    // before.
    desk->Tell({"Company.CompanyName"});
    EXPECT_THROW(branch.Module().Set("Agency").Add(), ConnectionLost);
    EXPECT_EQ(branch.Module().Set("Agency").Count(), 1);
}

// The window that waits for the server gives way to the one behind it, which looks whether it must be read anew.
TEST_F(Outages, AFamilyThatIsBeingReadIsNotReadAnewInTheMiddle)
{
    Put(*desk, "Address", {{"AddressInternalNo", 900}});
    Put(*desk, "Family", {{"FamilyInternalNo", 900}, {"Name", "Patil"}, {"AddressInternalNo", 900}});
    Put(*desk, "Member", {{"MemberInternalNo", 900}, {"Name", "Anil Patil"}, {"FamilyInternalNo", 900}});
    TfrmFamilyGlance window(*desk, screens);
    const QTreeWidgetItem* const family = window.findChild<QTreeWidget*>()->topLevelItem(0);
    // The window is now outdated, so the next time it is activated it would read everything anew.
    // That would replace the tree's items, while the item being expanded still waits for its
    // members.
    desk->Tell({"Member"});
    Watcher user(*relay);
    user.meanwhile = [&] {
        QEvent comesBack(QEvent::WindowActivate);
        QApplication::sendEvent(&window, &comesBack);
        EXPECT_EQ(window.findChild<QTreeWidget*>()->topLevelItem(0), family);
    };
    const QScopedValueRollback hurry(ServerResult::patience, 30);
    relay->hangs = true;
    // Expanding reads the members and meets the hang. Each of the three looks activates the
    // window, and the family must stay the same item, or the members would be added to one that is
    // gone.
    window.findChild<QTreeWidget*>()->topLevelItem(0)->setExpanded(true);
    EXPECT_EQ(user.looks, 3);
    EXPECT_EQ(family->childCount(), 1);
}

// A record is saved, and the attempt to begin the next one fails. For "Holi" the server is away
// from the start; for "Onam" it goes away inside the rule, when the new row is half made. Either
// way the dialog must close and keep no current row, since a further save could otherwise write
// over the record just stored.
TEST_F(Outages, TheNextRecordNeverOverwritesTheLast)
{
    bool isRead = false;    // The server goes away only then, while the rules work out what the record shows.
    Entity caption = Caption();
    caption.rules.push_back({{"ShortCaption"}, [&](Row) {
                                 if (isRead) relay->down = true;
                                 // Makes the rule depend on the server, so that it fails as soon
                                 // as the relay is down.
                                 desk->Int("select 1");
                             }});
    for (const char* name : {"Holi", "Onam"}) {
        EntityDialog dialog(screens, caption);
        dialog.FormRefresh();
        dialog.show();
        Type(dialog.Module(), name);
        dialog.Module().FormSave();
        isRead = name == QString("Onam");
        relay->down = !isRead;
        EXPECT_NE(RefusalOf([&] { dialog.FormRefresh(); }), "");
        relay->down = isRead = false;
        EXPECT_FALSE(dialog.isVisible());
        EXPECT_FALSE(dialog.Module().Set().Current());
        EXPECT_NE(RefusalOf([&] { dialog.Module().FormSave(); }), "");
        EXPECT_EQ(Stored(name), 1);
    }
}

TEST_F(Outages, EveryTabOfTheHomePageSaysSo)
{
    HomePage home(*desk, screens);
    home.show();
    QTabBar& tabs = *home.findChild<QTabBar*>();
    relay->down = true;
    // Goes from the last tab to the first, so that tab 0 is clicked while another one is current
    // and the click is a real change. The messages are cleared each time, as every tab has to
    // speak for itself.
    for (int tab = tabs.count() - 1; tab >= 0; --tab) {
        answers.said.clear();
        QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(tab).center());
        LetPass(20);
        EXPECT_FALSE(answers.said.filter("connection to the database was lost").isEmpty()) << tab;
        EXPECT_FALSE(home.findChild<HomeView*>()) << "an unread list looks like an empty one";
        EXPECT_LT(tabs.mapTo(&home, QPoint()).y(), tabs.height()) << "the tabs stay at the top of the empty page";
    }
    relay->down = false;
    home.hide();
    home.show();    // Back from another page, it is read anew.
    EXPECT_TRUE(home.findChild<HomeView*>());
    answers.said.clear();
    QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(3).center());
    LetPass(20);
    EXPECT_EQ(answers.said, QStringList());
}

TEST_F(Outages, AHomeListThatCouldNotBeReadDoesNotShowTheRowsOfTheLastChoice)
{
    // Born forty years ago today, so the birthday list has exactly one line.
    Put(*desk, "Member", {{"MemberInternalNo", 1}, {"Name", "Sunita Patil"}, {"ActualBirthDate", Today().addYears(-40)}});
    WriteRegValue("Wishing", 0);
    HomePage home(*desk, screens);
    home.show();
    QTabBar& tabs = *home.findChild<QTabBar*>();
    QTest::mouseClick(&tabs, Qt::LeftButton, {}, tabs.tabRect(1).center());
    const Lines& lines = home.findChild<Grid*>()->Shown();
    ASSERT_EQ(lines.Count(), 1);
    for (const bool isDown : {true, false}) {
        relay->down = isDown;
        // Two choices in turn: 1 with the server gone, which must empty the list, and 2 with it
        // back, which must fill it. The count of messages stays 1, as the second reading succeeds.
        emit home.findChild<Segments*>()->Changed(isDown ? 1 : 2);
        EXPECT_EQ(lines.Count(), !isDown) << "today's birthdays under next week's title";
        EXPECT_EQ(answers.said.size(), 1);
    }
}

TEST_F(Outages, APlanThatCouldNotBeReadIsReadByTheNextClick)
{
    TfrmPlanGlance window(screens);
    ShowOnTop(window);
    auto& tree = *window.findChild<QTreeWidget*>();
    const QWidget& save = *window.findChild<QWidget*>("pbSave");
    // The line below the current one, so a click on it is a new choice. After the failed reading
    // the tree must go back to the old line, or the second click would land on the current item
    // and change nothing.
    const QTreeWidgetItem* const plan = tree.itemBelow(tree.currentItem());
    for (const bool isDown : {true, false}) {
        relay->down = isDown;
        QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(plan).center());
        LetPass(250);    // until the choice has come to rest
        EXPECT_EQ(tree.currentItem() == plan, !isDown);
        EXPECT_EQ(save.isVisible(), !isDown);
    }
    EXPECT_EQ(answers.said.size(), 1);
}

// Its fields would hear of the next save, when their records are gone.
TEST_F(Outages, NothingStaysOfACalculatorThatCouldNotOpen)
{
    const auto fields = [] { return std::ranges::count_if(QApplication::allWidgets(), [](auto* any) { return qobject_cast<FormPages*>(any); }); };
    bool opens = false;
    // Tries the outage at ever later points of the opening: after 0, 4, 8 and more answers, until
    // there are enough for the window to open. After each try no field page may be left, nor after
    // the one that opens, because its window is destroyed at once.
    for (int answered = 0; !opens; answered += 4) {
        relay->left = answered;
        opens = RefusalOf([&] { TfrmCalculator window(screens); }).isEmpty();
        relay->left = -1;
        relay->down = false;
        EXPECT_EQ(fields(), 0) << answered;
    }
    TfrmCalculator window(screens);
    window.show();
    relay->down = true;
    // The window is open and its data outdated, and the server is gone when the change of language
    // makes it build its texts anew. It can't show its contents then, so it has to hide instead of
    // staying up half read.
    desk->Tell({"Member", "InsurancePlan", "PolicyProposal"});
    QEvent speaksAnother(QEvent::LanguageChange);
    QApplication::sendEvent(&window, &speaksAnother);
    EXPECT_FALSE(window.isVisible());
}

// With 30 claims in the list, the user would have to give up 30 times, and then read it without amounts.
TEST_F(Outages, TheAmountsOfClaimsAreGivenUpOnce)
{
    RecordSet claims(*desk, "select 1 as PolicyPropInternalNo, '2026-12-30' as MaturityDate, '' as Mobile, '' as MobileNo");
    // Read before the outage, from constants and no table, so that the failure below can come only
    // from working out the amounts.
    claims.Open();
    relay->down = true;
    EXPECT_THROW(ClaimList().complete(claims.At(0)), ConnectionLost);
}

TEST_F(Outages, AnImportOfDoctorsIsGivenUpOnce)
{
    const QString file = CreateTempFile("dat");
    ReplaceFile(file, "Name\tSex\nDr. Jain\tF\nDr. Mehta\tM\nDr. Salve\tM\n");
    Watcher user(*relay);
    user.comesBack = false;
    const QScopedValueRollback hurry(ServerResult::patience, 30);
    relay->hangs = true;
    const ImportedDoctors made = ImportDoctors(file);
    relay->hangs = false;
    // Three lines in the file, but one wait: giving up at the third look holds for the whole
    // import. Asked again for each doctor, he would have looked 9 times. All three lines are still
    // reported as refused.
    EXPECT_EQ(user.looks, 3) << "he was asked to wait again";
    EXPECT_EQ(made.refused.size(), 3);
}

// A stored record goes back to before the slip, and what was typed since is entered once more.
TEST_F(Outages, WhatWasTypedSinceASlipStays)
{
    EntityModule doctor(*desk, Doctor());
    doctor.FormRefresh();
    doctor.Set().Current()["Name"] = "Dr. Jain";
    doctor.Set().Current()["Sex"] = "F";
    doctor.FormSave();
    const auto type = [&](const char* value) { return RefusalOf([&] { doctor.Set().Current()["Sex"] = value; }); };
    const Row office = doctor.SetOf("Office.City").Current();
    // The stored "F" becomes "M" and the office is filled in. The change to "F" then fails with
    // the server gone: the field must return to "M", not to the stored "F", and the office must
    // keep its text. With the server back the same change succeeds.
    EXPECT_EQ(type("M"), "");
    office["City"] = "Sinnar";
    office["Phone1"] = "0253 55555";
    for (const bool isDown : {true, false}) {
        relay->down = isDown;
        EXPECT_EQ(type("F").contains("connection to the database was lost"), isDown);
        EXPECT_EQ(doctor.Set().Current().Text("Sex"), isDown ? "M" : "F");
        EXPECT_EQ(office.Text("City") + office.Text("Phone1"), "Sinnar0253 55555");
    }
}

TEST_F(Outages, ARegisterThatCouldNotBeReadIsReadLater)
{
    for (const auto& [key, name] : {std::pair{900, "Advice"}, {901, "Bonus"}})
        Put(*desk, "Caption", {{"CaptionInternalNo", key}, {"ShortCaption", name}});
    const Entity& caption = *screens.Find("Caption");
    relay->down = true;
    EXPECT_NE(RefusalOf([&] { Register list(*desk, caption, screens); }), "") << "an unread list looks like an empty one";
    relay->down = false;
    Register list(*desk, caption, screens);
    list.show();
    list.activateWindow();
    list.setFocus();
    QApplication::processEvents();
    // One of the two captions: the register shows one letter at a time and begins with that of
    // "Advice".
    ASSERT_EQ(list.Set().Count(), 1);

    relay->down = true;
    PressKey(Qt::Key_B, Qt::ControlModifier);
    EXPECT_EQ(list.Set().Count(), 0) << "the rows of the old letter would mislead under the new one";
    EXPECT_EQ(answers.said.size(), 1);
    relay->down = false;
    list.hide();
    // The failed reading has kept the new letter, so showing the list again reads "B" and not the
    // one before.
    list.show();    // Back from another page.
    ASSERT_EQ(list.Set().Count(), 1);
    EXPECT_EQ(list.Set().At(0).Text("ShortCaption"), "Bonus");
}

// Once a message is closed, the window comes to the front again, and what is outdated there is read anew.
TEST_F(Outages, ARegisterTellsOnceThatItCouldNotBeRead)
{
    struct : Answers {
        void Say(const QString& message, Kind kind) override
        {
            Answers::Say(message, kind);
            QEvent comesToFront(QEvent::WindowActivate);
            // Each message brings the window to the front, which could fail and speak again
            // without end. The limit of five stops that, so a mistake shows as a wrong count and
            // not as an endless recursion.
            if (said.size() < 5) QApplication::sendEvent(list, &comesToFront);
        }
        Register* list;
    } user;
    Register list(*desk, *screens.Find("Caption"), screens);
    user.list = &list;
    desk->Tell({"Caption"});
    relay->down = true;
    QEvent comesToFront(QEvent::WindowActivate);
    QApplication::sendEvent(&list, &comesToFront);
    EXPECT_EQ(user.said.size(), 1);
}

TEST_F(Outages, ARowThatAnotherDeskHasDeletedIsOpened)
{
    Put(*desk, "Caption", {{"CaptionInternalNo", 900}, {"ShortCaption", "Advice"}});
    Register list(*desk, *screens.Find("Caption"), screens);
    list.show();
    list.activateWindow();
    list.setFocus();
    QApplication::processEvents();
    (*book)->Run("delete from Caption");
    // The row was deleted through book, so this desk has heard nothing and still shows it. Opening
    // it must tell the user, and also take the row out of the list.
    PressKey(Qt::Key_Return);
    EXPECT_EQ(answers.said, QStringList("This record does not exist any more"));
    EXPECT_EQ(list.Set().Count(), 0);
}

// Needs no server, so it doesn't use the fixture. The exception leaves a timer's handler inside
// the event loop that LetPass runs. The user gets the fixed sentence, and the fault's own text
// goes to the log.
TEST(Events, NoExceptionEndsTheProgram)
{
    Answers answers;
    const Faults faults;
    QTimer::singleShot(0, [] { throw ProgramFault("a slip"); });
    LetPass(20);
    EXPECT_EQ(answers.said, QStringList(Faults::sentence));
    EXPECT_EQ(faults.logged, QStringList("a slip"));
}
