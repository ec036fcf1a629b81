/*
 * Checks the way from a connection file to an open session: how the file names a server, when that
 * server is started, when a new database is made, and who can open a book. The file's path is kept
 * in the setting ConnectionFile1, which outlives a test, so whoever writes it clears it at the
 * end. RefusalOf gives the text of a refusal, empty if there was none and "stopped" where the user
 * gave up or said no. Answers plays the user: yes is his reply, and said collects what he was
 * told.
 */
#include "session/Login.h"
#include "core/Setting.h"
#include "platform/data/SqlFunctions.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "session/TfrmPassword.h"
#include "session/Users.h"
#include "support/Answers.h"
#include "support/Keys.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class Session : public DatabaseTest {};
BOTH_ENGINES(Session);

TEST_P(Session, ANewDayBeginsWithWhatIsDoneFirst)
{
    Answers user;
    const ClockAt today(QDate(2024, 6, 10));
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}, {"AgencyCode", "1"}});
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}});
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Sunita"}, {"FamilyInternalNo", 1}});
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 1}, {"Date", QDate(2023, 6, 1)}, {"No", "1"}, {"Type", "POL"}});
    Put(*db, "PolicyProposal",
        {{"PolicyPropInternalNo", 1},
         {"PolicyNo", "951"},
         {"HolderInternalNo", 1},
         {"AgencyInternalNo", 1},
         {"PlanInternalNo", 14},
         {"Mode", "Y"},
         {"Term", 20},
         {"PremiumPayiTerm", 20},
         {"LastUnPaidPremium", QDate(2024, 6, 1)}});
    Put(*db, "PremiumDue",
        {{"PolicyPropInternalNo", 1}, {"PremiumDueInternalNo", 1}, {"DueDate", QDate(2024, 6, 1)}, {"PremiumAmount", 5'000}, {"AdjustAmount", 0}});
    const auto status = [&] { return db->Value("select PolicyStatus from PolicyProposal").toString(); };
    BeginSession(*db);
    EXPECT_EQ(status(), "I");

    const ClockAt later(QDate(2024, 8, 10));
    // BeginSession isn't called again: a program left open overnight has to notice the new day
    // through Hear.
    db->Hear();
    EXPECT_EQ(status(), "L");
    // The day is stored as the number of days since 30 December 1899, so 10 August 2024 is 45514.
    EXPECT_EQ(DatabaseSetting("StatusChangeDate"), QString::number(QDate(1899, 12, 30).daysTo(Today())));
    EXPECT_EQ(user.said, QStringList());
}

// Medical policies that were entered with an earlier version. The one of 2025 was renewed as a new policy.
TEST_P(Session, BringsTheRenewalsThatWereNeverDue)
{
    const Answers user;
    Put(*db, "Company", {{"CompanyShortName", "SHLD"}, {"CompanyName", "Sahyadri Health Insurance"}, {"CompanyType", "G"}});
    // Holder, company and plan are the same in both years, so the policy of 2026 counts as the
    // renewal of the earlier one. That one's due of 15 March 2026 must not appear; only the due of
    // 15 March 2027 is missing and has to be brought.
    for (const int year : {2025, 2026}) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", year}, {"Date", QDate(year, 3, 15)}, {"Type", "OTP"}});
        Put(*db, "OtherPolicy",
            {{"OtherPolicyInternalNo", year},
             {"HolderInternalNo", 1},
             {"CompanyShortName", "SHLD"},
             {"PlanName", "Mediclaim"},
             {"Term", 1},
             {"PremiumPayiTerm", 1},
             {"Mode", "Y"},
             {"LastUnPaidPremium", QDate(year + 1, 3, 15)}});
    }
    // The second start must add nothing to what the first has brought.
    for (const int start : {1, 2}) {
        BeginSession(*db);
        EXPECT_EQ(db->Date("select max(DueDate) from OtherPolicyPremium"), QDate(2027, 3, 15)) << start;
    }
    EXPECT_EQ(db->Int("select count(*) from OtherPolicyPremium"), 1);
}

TEST(ConnectionFiles, MayNameAPort)
{
    const QTemporaryDir folder;
    const QString name = folder.filePath("office.ini");
    WriteRegValue("ConnectionFile1", name);
    // Without a port, PostgreSQL's usual 5432 is expected. An IPv6 address has colons itself, so
    // the last group of a bare fe80::1 must not be taken for a port; brackets show where the
    // address ends. A path, which means a socket on this computer, takes a port like a name does.
    for (const auto& [typed, server, port] : std::vector<std::tuple<QByteArray, QString, int>>{{"office", "office", 5432},
                                                                                               {"192.168.1.5:5433", "192.168.1.5", 5433},
                                                                                               {"/run/postgresql:5433", "/run/postgresql", 5433},
                                                                                               {"fe80::1", "fe80::1", 5432},
                                                                                               {"[fe80::1]:5433", "fe80::1", 5433}}) {
        // The file keeps its name and only its content changes, so each call has to read it
        // afresh.
        ReplaceFile(name, "[General]\nDatabaseName=book\nServerName=" + typed);
        EXPECT_EQ(PlaceOfDatabase().server, server);
        EXPECT_EQ(PlaceOfDatabase().port, port) << typed.data();
        EXPECT_FALSE(PlaceOfDatabase().mayGoInClear) << "it would have to say so";
    }
    WriteRegValue("ConnectionFile1", "");
}

TEST(ConnectionFiles, ThatCannotBeReadAreNoDatabase)
{
    const QTemporaryDir folder;
    // The path exists but is a folder, so it can't be read as a file, and the refusal has to name
    // it.
    WriteRegValue("ConnectionFile1", folder.path());
    EXPECT_EQ(RefusalOf([] { PlaceOfDatabase(); }), "Connection File " + folder.path() + " can't be read");
    WriteRegValue("ConnectionFile1", "");
}

TEST(Server, OfThisComputerIsStartedBeforeTheDatabaseIsOpened)
{
    const QTemporaryDir folder;
    const QString log = folder.filePath("log"), file = folder.filePath("office.ini"), systemctl = folder.filePath("systemctl");
    // A folder as server name means a socket on this computer. Nothing listens in this one, so the
    // connection fails even after the start was tried.
    ReplaceFile(file, "[General]\nDatabaseName=book\nServerName=" + folder.path().toUtf8());
    // This script takes the place of the real systemctl: it starts nothing and only writes its
    // arguments to the log. As > begins the file anew, the log shows the last call.
    ReplaceFile(systemctl, "#!/bin/sh\necho \"$@\" > '" + log.toUtf8() + "'\n");
    // Without the right to execute it, the search through PATH would pass over the script.
    QFile::setPermissions(systemctl, QFile::ReadOwner | QFile::ExeOwner);
    // The folder goes in front, so that its systemctl is found first, and the old PATH stays
    // behind it for the other programs. It is put back at the end for the tests that follow.
    const QByteArray path = qgetenv("PATH");
    qputenv("PATH", folder.path().toUtf8() + ':' + path);
    WriteRegValue("ConnectionFile1", file);
    EXPECT_NE(RefusalOf([] { OpenDatabase("suresh", "monsoon"); }), "") << "this one never answers";
    EXPECT_EQ(FileContent(log), "start postgresql\n");

    Answers user;
    // The keys have to be prepared before the login, because LoginToAnyVersion doesn't return
    // while its window waits for input. After one failed try, Escape gives up.
    InNextWindow([] {
        EnterText("suresh");
        EnterText("monsoon");
        PressKey(Qt::Key_Escape);
    });
    EXPECT_EQ(RefusalOf([] { LoginToAnyVersion(nullptr); }), "stopped");
    EXPECT_EQ(user.said, QStringList("The server " + folder.path() + " doesn't answer")) << "another password wouldn't help";
    WriteRegValue("ConnectionFile1", "");
    qputenv("PATH", path);
}

TEST(Server, MakesADatabaseOnlyAfterAQuestion)
{
    // Engines() has the server as its last entry if there is one.
    if (Engines().back() != Engine::Server) GTEST_SKIP() << "there is no server";
    Answers user;
    TestDatabase db(Engine::Server);
    DatabasePlace place = db.Place();
    // The name in capitals must lead to the existing database. That said stays empty shows that
    // nobody was asked about making a new one.
    place.name = place.name.toUpper();
    EXPECT_EQ(Database(place).Place().name, db.Place().name) << "one desk has it in capital letters";
    EXPECT_EQ(user.said, QStringList());

    // Blanks and both kinds of quotes in the name only work if it is quoted correctly wherever it
    // goes into SQL.
    place.name += " of '\"Asha\"'";
    user.yes = false;
    EXPECT_EQ(RefusalOf([&] { Database mistyped(place); }), "stopped");
    EXPECT_EQ(user.said, QStringList("The server has no database " + place.name + ". Do you want to make a new, empty one?"));
    user.yes = true;
    EXPECT_EQ(Database(place).Int("select count(*) from Setting"), 1);
    // Within a quoted identifier a double quote is doubled. The replacement changes place.name
    // itself, so from here on it names a database that doesn't exist.
    DropOnServer('"' + place.name.replace('"', "\"\"") + '"');

    // Who may make none is told what is wrong. Users are the whole server's, so no other test has this one.
    AddUser(*db, "Visitor", "monsoon");
    // The login is in small letters, however AddUser was given the name. As user.yes is still
    // true, the refusal can't come from the user's answer.
    place.user = "visitor";
    EXPECT_TRUE(RefusalOf([&] { Database mistyped(place); }).contains("does not exist"));
    DeleteUser(*db, "visitor");
}

TEST(Server, IsNotToFollowTheWrongClockOfADesk)
{
    if (Engines().back() != Engine::Server) GTEST_SKIP() << "there is no server";
    Answers user;
    TestDatabase db(Engine::Server);
    const QTemporaryDir folder;
    ReplaceFile(folder.filePath("office.ini"), ("[General]\nServerName=" + db.Place().server + "\nDatabaseName=" + db.Place().name).toUtf8());
    WriteRegValue("ConnectionFile1", folder.filePath("office.ini"));
    // Sets the desk's clock off by some hours, negative for slow, and logs in. The server keeps
    // its own time, so the login meets exactly this difference.
    const auto loginAt = [&](int hours) {
        const ClockAt desk(QDateTime::currentDateTime().addSecs(hours * 3'600));
        return RefusalOf([&] { OpenDatabase(db.Place().user, db.Place().password); });
    };
    user.yes = false;
    // Up to 20 hours either way nobody is asked, which leaves room for desks in other time zones.
    for (const int hours : {0, 20, -20}) EXPECT_EQ(loginAt(hours), "");
    EXPECT_EQ(user.said, QStringList());
    // 9,000 hours are 375 days and 90,000 over ten years. Both lead to a question, and the answer
    // no ends the login.
    for (const int hours : {9'000, -90'000}) EXPECT_EQ(loginAt(hours), "stopped");
    user.yes = true;
    EXPECT_EQ(loginAt(9'000), "") << "the server's may be the wrong one";
    WriteRegValue("ConnectionFile1", "");
}

// Staff get in neither more nor less than before.
TEST(Server, OpensABookToEveryAdministratorWhoeverHasMadeIt)
{
    if (Engines().back() != Engine::Server) GTEST_SKIP() << "there is no server";
    Answers user;
    const QTemporaryDir folder;
    TestDatabase db(Engine::Server);
    const QString roles = "asha_login, vijay_login, kiran_login, meena_login, ravi_login";
    // Roles belong to the whole server and may be left from a run that broke off, so they are
    // dropped first. Kiran is a member of Vijay's role and Vijay of Asha's, so Kiran belongs to
    // Asha's only by way of Vijay.
    db->Execute("drop role if exists " + roles +
                "; create role asha_login login createdb createrole; create role vijay_login login createdb createrole in role asha_login; "
                "create role kiran_login login createdb createrole in role vijay_login");
    DatabasePlace place = db.Place();
    place.name += "_office";
    ReplaceFile(folder.filePath("office.ini"),
                ("[General]\nServerName=" + place.server + ':' + QString::number(place.port) + "\nDatabaseName=" + place.name).toUtf8());
    WriteRegValue("ConnectionFile1", folder.filePath("office.ini"));
    // Logs in to the book and does some work there, by default a count that needs the right to
    // read. The result is empty only if both the login and the work succeeded.
    const auto refusal = [](
                             const QString& name, const std::function<void(Database&)>& work = [](Database& at) {
                                 at.Int("select count(*) from Member");
                             }) { return RefusalOf([&] { work(*OpenDatabase(name, "monsoon")); }); };
    // Both rounds make the same checks on a book that Kiran has made, first through OpenDatabase
    // and then through a plain Database. It is dropped at the end of a round, so that the next one
    // has to make it again.
    for (const bool isOld : {false, true}) {
        if (isOld) {    // as it was made before, with the staff that its maker has added
            place.user = "kiran_login";
            Database alone(place);
            AddUser(alone, "meena_login", "monsoon");
        } else {
            EXPECT_EQ(refusal("kiran_login"), "");
            EXPECT_EQ(refusal("kiran_login", [](Database& at) { AddUser(at, "meena_login", "monsoon"); }), "");
        }
        EXPECT_EQ(refusal("kiran_login"), "");
        for (const QString name : {"asha_login", "vijay_login", "kiran_login"}) {
            EXPECT_EQ(refusal(name), "");
            EXPECT_EQ(refusal(name,
                              [](Database& at) {
                                  // PostgreSQL lets only the owner alter a table, so each of the
                                  // three must count as its owner, whoever made it. The added
                                  // column is dropped at once and leaves the table as it was.
                                  at.Execute("alter table Member add column Added int; alter table Member drop column Added; " +
                                             QString(serverFunctions));
                              }),
                      "")
                << "an upgrade";
            // Ravi is added and deleted within one pass, so the next administrator finds the name
            // free.
            EXPECT_EQ(refusal(name, [](Database& at) { AddUser(at, "ravi_login", "monsoon"); }), "");
            EXPECT_EQ(refusal(name, [](Database& at) { DeleteUser(at, "ravi_login"); }), "");
        }
        EXPECT_EQ(refusal("meena_login"), "");
        // Has to be read while Meena is still a member, since her deletion takes away the rows
        // that name these roles. They are needed below to drop them.
        const QString staff = db->Value("select string_agg(distinct cast(roleid as regrole)::text, ', ') from pg_auth_members where "
                                        "pg_get_userbyid(member) = 'meena_login'")
                                  .toString();
        EXPECT_NE(refusal("meena_login", [](Database& at) { at.Execute("drop table Member"); }), "");
        // Kiran has added her, so this shows that another administrator can delete her too.
        EXPECT_EQ(refusal("asha_login", [](Database& at) { DeleteUser(at, "meena_login"); }), "");
        EXPECT_NE(refusal("meena_login"), "");
        // The database goes before the roles, because PostgreSQL doesn't drop a role that still
        // has rights or property in it.
        DropOnServer(place.name);
        db->Execute("drop role " + staff);
    }
    db->Execute("drop role if exists " + roles);
    WriteRegValue("ConnectionFile1", "");
}
