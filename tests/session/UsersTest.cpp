/*
 * Checks how users are added, listed and deleted on both engines, and who may do it. In the
 * built-in database they are rows of a table. On a server they are roles that belong to the whole
 * server, so many cases here are about logins that own something, are used for another book or
 * were added by somebody else. To act as another user, a test changes the user in a DatabasePlace
 * and opens a Database with it. Roles outlive the database they were made for, so they are dropped
 * by the fixture's destructor or at the end of a test.
 */
#include "session/Users.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class Users : public DatabaseTest {
protected:
    // Runs after a failed test too, as a role left behind would stand in the way of the next one.
    // The base class is destroyed later, so db can still be used here.
    ~Users() override
    {
        // The list has the quote doubled as in an SQL text. Within a quoted identifier it stands
        // alone, so o''brien is turned into o'brien.
        if (db->IsServer())
            for (const char* role : {"meena", "o''brien"}) db->Execute(QString("drop role if exists \"%1\"").arg(QString(role).replace("''", "'")));
    }
    // Gives the names of one group in small letters, because the built-in database keeps Meena as
    // typed and a server has meena. So one expected list fits both.
    QStringList Listed(const QString& group = "InsuranceUser")
    {
        QStringList names;
        QSqlQuery users = db->Run(UsersSql(*db));
        while (users.next())
            if (users.value(1) == group) names << users.value(0).toString().toLower();
        return names;
    }
};
BOTH_ENGINES(Users);

TEST_P(Users, AreAddedAndRemoved)
{
    AddUser(*db, "Meena", "monsoon");
    // 128 characters are the longest password that is taken; 129 are refused below. The quote in
    // the name must get through the statements of both engines.
    AddUser(*db, "O'Brien", QString(128, 'x'));
    // On a server its owner is the administrator, else the first user.
    EXPECT_EQ(Listed(), db->IsServer() ? QStringList({"meena", "o'brien"}) : QStringList("o'brien"));
    EXPECT_EQ(Listed("Administrator").contains("meena"), !db->IsServer());

    const std::vector<std::tuple<QString, QString, QString>> refused = {
        {"MEENA", "summer", "The user MEENA already exists"},
        {"Office\\Ravi", "summer", "Invalid characters in user name"},
        {"Ravi", "", "Please enter the password"},
        {"Ravi", QString(129, 'x'), "Password length excedes maximum limit."},
    };
    // The bindings are captured as new references, because before C++20 a lambda can't capture
    // structured bindings directly.
    for (const auto& [name, password, message] : refused)
        EXPECT_EQ(RefusalOf([&, &name = name, &password = password] { AddUser(*db, name, password); }), message);

    // A user works with all data, but adds nobody.
    DatabasePlace place = db.Place();
    place.user = db->IsServer() ? "o'brien" : "O'Brien";
    {
        Database own(place);
        // Writes each value back as it was, so this tests the right to update without changing
        // anything. One returned row of 1 shows that it worked.
        EXPECT_EQ(own.Int("update Setting set Value = Value returning 1"), 1);
        EXPECT_EQ(RefusalOf([&] { AddUser(own, "Ravi", "summer"); }), "Only an administrator can create a user");
        EXPECT_EQ(RefusalOf([&] { DeleteUser(own, "Meena"); }), "Only an administrator can delete a user");
        // O'Brien is no administrator either, but his own name, in whatever case, is recognised
        // first and gets its own message.
        EXPECT_EQ(RefusalOf([&] { DeleteUser(own, "O'BRIEN"); }),
                  "Can't delete the current user. Log in as a diffrent user and then delete this user");
    }
    // He has no rights in another book of the same server before he is let in, and goes on working here when he is sent out again.
    if (db->IsServer()) {
        Answers user;
        TestDatabase other(Engine::Server);
        DatabasePlace foreign = other.Place();
        foreign.user = place.user;
        const auto works = [](const DatabasePlace& in) { return RefusalOf([&] { Database(in).Int("select count(*) from Member"); }).isEmpty(); };
        // Reads the stored hash. PostgreSQL shows pg_authid only to superusers, so this works with
        // db's own login and not with O'Brien's.
        const auto password = [&] { return db->Value("select rolpassword from pg_authid where rolname = :name", {{"name", place.user}}).toString(); };
        const QString own = password();
        EXPECT_TRUE(own.startsWith("SCRAM-SHA-256$"));
        EXPECT_FALSE(works(foreign));
        // The login exists already because of the first book, so AddUser asks before it lets him
        // into this one. A no must change nothing. A yes gives him the rights here but leaves his
        // password alone, although "summer" is passed, or he would be locked out of the first
        // book.
        user.yes = false;
        EXPECT_EQ(RefusalOf([&] { AddUser(*other, "O'Brien", "summer"); }), "stopped");
        EXPECT_FALSE(works(foreign));
        user.yes = true;
        AddUser(*other, "O'Brien", "summer");
        EXPECT_TRUE(works(foreign));
        EXPECT_EQ(password(), own);
        EXPECT_EQ(RefusalOf([&] { AddUser(*other, "O'Brien", "summer"); }), "The user O'Brien already exists");
        EXPECT_EQ(RefusalOf([&] { AddUser(*other, "pg_monitor", "summer"); }), "The user pg_monitor already exists") << "nobody can log in with it";
        // Takes only this book from him; his login has to survive, as the first book still needs
        // it.
        DeleteUser(*other, place.user);
        EXPECT_FALSE(works(foreign));
        EXPECT_TRUE(works(place));
    }
    // Stays open while its user is deleted, to see what becomes of a connection whose user is
    // gone.
    Database own(place);
    if (!db->IsServer()) {
        // This refusal lasts only while there are other users. Once O'Brien is gone, the same
        // deletion succeeds below.
        EXPECT_EQ(RefusalOf([&] { DeleteUser(*db, "meena"); }), "The last administrator can't be deleted");
    }
    DeleteUser(*db, "o'brien");
    if (!db->IsServer()) {
        EXPECT_FALSE(IsAdministrator(own)) << "he was deleted while logged in";
    }
    EXPECT_EQ(Listed(), db->IsServer() ? QStringList("meena") : QStringList());
    DeleteUser(*db, "meena");    // The only one may go, or a slip in his password would lock everybody out.
    // On a server the owner remains among the administrators, so that list is narrowed to names
    // with meena.
    EXPECT_EQ(Listed() + Listed("Administrator").filter("meena"), QStringList());
}

// So it is with staff whom another administrator has added, on newer servers.
TEST_P(Users, WhoCanNotBeDroppedLosesTheBook)
{
    if (!db->IsServer()) GTEST_SKIP() << "a file drops everybody";
    AddUser(*db, "Meena", "monsoon");
    // PostgreSQL doesn't drop a role that owns a table. Deleting Meena must still take her off the
    // list and keep her out of the book.
    db->Execute("create table Kept (Value int); alter table Kept owner to meena");
    DeleteUser(*db, "meena");
    EXPECT_EQ(Listed(), QStringList());
    DatabasePlace place = db.Place();
    place.user = "meena";
    EXPECT_NE(RefusalOf([&] { Database(place).Int("select count(*) from Member"); }), "");
    // With the table gone nothing holds the role any more, and the fixture can drop it.
    db->Execute("drop table Kept");
}

TEST_P(Users, TheOwnerOfTheDatabaseStays)
{
    if (!db->IsServer()) GTEST_SKIP() << "a file has no owner among them";
    const QString owner = CurrentUser(*db);
    // A second superuser has to do the deleting. If the owner tried it himself, he would be
    // refused as the current user and the rule about owners would not be reached.
    db->Execute("create role vijay_too superuser login");
    DatabasePlace place = db.Place();
    place.user = "vijay_too";
    EXPECT_EQ(RefusalOf([&] { DeleteUser(*std::make_unique<Database>(place), owner); }),
              "The user " + owner + " owns the database and can't be deleted");
    db->Execute("drop role vijay_too");
}

// They weren't added here, and may have other books on the server.
TEST_P(Users, AdministratorsKeepALoginThatIsUsedElsewhere)
{
    if (!db->IsServer()) GTEST_SKIP() << "a file has no other books";
    const QString roles = "anil, ravi, hari, vijay, otherbook", book = db.Place().name, owner = CurrentUser(*db);
    db->Execute("drop role if exists " + roles);
    // Anil is an administrator as a superuser, Ravi and Hari as members of vijay, who now owns the
    // database. Ravi is a member of otherbook as well. So of the three only Hari has nothing else
    // on the server and can be deleted.
    db->Execute("create role anil login superuser; create role ravi login; create role hari login; create role vijay login; "
                "create role otherbook nologin; grant vijay, otherbook to ravi; grant vijay to hari; alter database \"" +
                book + "\" owner to vijay");
    const QStringList listed = Listed("Administrator");
    for (const char* name : {"anil", "ravi", "hari"}) EXPECT_TRUE(listed.contains(name)) << name;
    for (const char* name : {"anil", "ravi"})
        EXPECT_EQ(RefusalOf([&] { DeleteUser(*db, name); }),
                  QString("The user %1 is an administrator of the server and can't be deleted here").arg(name));
    DeleteUser(*db, "hari");
    EXPECT_EQ(db->Int("select count(*) from pg_roles where rolname in ('anil', 'ravi', 'hari')"), 2);
    // The ownership goes back first, since a role that owns a database can't be dropped.
    db->Execute("alter database \"" + book + "\" owner to \"" + owner + "\"; drop role if exists " + roles);
}

// An office's book, its two administrators and the server's own. Whoever has added the first of the staff, each of them adds and deletes.
TEST_P(Users, AreEveryAdministratorsToChange)
{
    if (!db->IsServer()) GTEST_SKIP() << "a file has no roles";
    const QString roles = "meena, ravi, vijay_two, asha_one", own = CurrentUser(*db);
    db->Execute("drop role if exists " + roles +
                "; create role asha_one login createdb createrole; "
                "create role vijay_two login createdb createrole in role asha_one");
    DatabasePlace place = db.Place();
    place.name += "_office";
    const auto as = [&](const QString& user) {
        place.user = user;
        return std::make_unique<Database>(place);
    };
    {
        // The office's book doesn't exist yet, so this first login makes it and Asha becomes its
        // maker. The question about it is answered here.
        Answers agrees;
        as("asha_one");
    }
    // Finds the role that holds the book's staff by way of Meena's membership. So she must be a
    // user when this is called and belong to no other role, or another name could come back.
    const auto bookRole = [&] {
        return db
            ->Value("select r.rolname from pg_auth_members as m join pg_roles as r on r.oid = m.roleid where pg_get_userbyid(m.member) = 'meena'")
            .toString();
    };
    const QStringList administrators = {"asha_one", "vijay_two", own};
    // Goes through all nine pairs of who lets Meena in first and who makes changes afterwards.
    // Since each second administrator deletes Meena and adds her again, the next one meets a user
    // whom a colleague has added.
    for (const QString& first : administrators) {
        AddUser(*as(first), "Meena", "monsoon");
        for (const QString& second : administrators) {
            const auto desk = as(second);
            EXPECT_EQ(RefusalOf([&] { AddUser(*desk, "Ravi", "monsoon"); }), "") << qPrintable(first + ", " + second);
            EXPECT_EQ(RefusalOf([&] { DeleteUser(*desk, "meena"); }), "") << qPrintable(first + ", " + second);
            EXPECT_EQ(RefusalOf([&] { AddUser(*desk, "Meena", "monsoon"); }), "") << qPrintable(first + ", " + second);
            EXPECT_EQ(desk->Int("select count(*) from (" + UsersSql(*desk) + ") as u where UserName = 'asha_one' and GroupName = 'Administrator'"),
                      1);
            EXPECT_EQ(RefusalOf([&] { DeleteUser(*desk, "ravi"); }), "") << qPrintable(first + ", " + second);
        }
        // The name has to be read before Meena is dropped, as it is found through her.
        const QString book = bookRole();
        const auto desk = as(own);
        // Removes the book's role along with Meena, so that the next administrator's first AddUser
        // has to make it again. "drop owned by" first takes away its rights in this database,
        // which would stop the drop. After the last round both stay for the checks below.
        if (first != own) desk->Execute(QString("drop owned by %1; drop role meena, %1").arg(book));
    }
    // An upgraded server brings the staff, but nobody's right to change them; its administrator gives it back.
    if (db->Int("select cast(current_setting('server_version_num') as int)") >= 160000) {
        // From PostgreSQL 16 on, the right to create roles no longer suffices to change a role; it
        // takes the admin option on that very role.
        const QString book = bookRole();
        // Brings about the state after an upgrade: Meena is still in the book's role, but Asha has
        // no admin option on either. The membership that Asha granted is revoked first, because
        // her admin option can't be taken away while a grant of hers depends on it.
        db->Execute(QString("revoke %1 from meena granted by asha_one; grant %1 to meena; revoke %1, meena from asha_one").arg(book));
        // The refusal must end with this very statement, and running it as it stands must be
        // enough. Vijay is helped by a grant to asha_one because he is a member of that role.
        const QString grant = QString("grant %1, meena to asha_one with admin option;").arg(book);
        const auto desk = as("vijay_two");
        EXPECT_TRUE(RefusalOf([&] { AddUser(*desk, "Ravi", "monsoon"); }).endsWith(grant));
        EXPECT_TRUE(RefusalOf([&] { DeleteUser(*desk, "meena"); }).endsWith(grant));
        db->Execute(grant);
        AddUser(*desk, "Ravi", "monsoon");
        DeleteUser(*desk, "ravi");
        // With a second membership Meena's login has to be kept, so she can only be taken out of
        // the book's role. That membership was granted by the server's own administrator, so Vijay
        // can't revoke it and is told the statement that does.
        db->Execute("grant pg_monitor to meena");
        EXPECT_TRUE(RefusalOf([&] { DeleteUser(*desk, "meena"); }).endsWith(QString("revoke %1 from meena granted by %2;").arg(book, own)));
        // Has to be undone before bookRole is asked again, which expects a single membership.
        db->Execute("revoke pg_monitor from meena");
    }
    const QString book = bookRole();
    // Who has other work on the server keeps his login, but loses this book, whoever has let him in.
    AddUser(*as("vijay_two"), "Ravi", "monsoon");
    db->Execute("grant pg_monitor to ravi");
    const auto desk = as(own);
    DeleteUser(*desk, "ravi");
    EXPECT_EQ(desk->Int("select count(*) from (" + UsersSql(*desk) + ") as u where UserName = 'ravi'"), 0);
    // There is no "if exists" here, so this also shows that Ravi's login was still there.
    db->Execute("drop role ravi");
    DeleteUser(*as("vijay_two"), "meena");
    EXPECT_EQ(db->Int("select count(*) from pg_roles where rolname in ('meena', 'ravi')"), 0);
    // The book's role has rights in this database, so it can be dropped only after it.
    DropOnServer(place.name);
    db->Execute("drop role " + book + "; drop role if exists " + roles);
}

TEST(Passwords, OfTheBuiltInDatabase)
{
    TestDatabase db(Engine::BuiltIn);
    // Only LoginRefused counts as a no. Another exception leaves the lambda and fails the test.
    const auto letsIn = [&](const QString& user, const QString& password) {
        try {
            CheckPassword(*db, user, password);
            return true;
        } catch (const LoginRefused&) {
            return false;
        }
    };
    // Without users an empty name and password are let in. Once there is one, the same login is
    // refused below.
    EXPECT_TRUE(letsIn("", ""));
    AddUser(*db, "Meena", "monsoon");
    AddUser(*db, "Ravi", "monsoon");
    EXPECT_TRUE(letsIn("meena", "monsoon"));
    for (const auto& [user, password] : std::vector<std::pair<QString, QString>>{{"", ""}, {"Meena", ""}, {"Meena", "Monsoon"}, {"Kiran", "monsoon"}})
        EXPECT_FALSE(letsIn(user, password)) << qPrintable(user);
    // Equal passwords look different.
    EXPECT_EQ(db->Int("select count(distinct PasswordHash) from DatabaseUser"), 2);
    // Only the first user becomes administrator, so Ravi is none, and the name is stored as it was
    // typed.
    EXPECT_EQ(db->Value("select UserName from DatabaseUser where IsAdministrator = 1").toString(), "Meena");
}
