/*
 * Drives the SMS compose form and the list editor against the sample database and checks what
 * would reach each telephone. A test usually opens an entity through the fixture, sets fields on
 * the returned row so that dependent lines and counts follow, saves, and then reads SMSQueue, the
 * deliveries of the server or the questions asked. Other tests call the text functions or the
 * sending from a register directly, without a form. Scripted answers decide whether a question
 * gets a yes and when a run is cancelled. Deliveries and questions pile up within a test, so
 * expected values cover its earlier saves too.
 */
#include "communication/SmsDesk.h"
#include "communication/sms/ListSms.h"
#include "communication/sms/SmsScreens.h"
#include "communication/sms/Templates.h"
#include "core/MemberAddresses.h"
#include "core/Modes.h"
#include "fixtures/SampleTest.h"
#include "ledger/Deletes.h"
#include "platform/data/Show.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Refusal.h"

using namespace sms;
using namespace testing;

// The base class is built first, so db is ready for the constructor below. module is declared last
// and is therefore destroyed first, while server, answers and screens still exist.
class Composing : public sample::SampleTest {
protected:
    // Tests count or join the whole queue without a filter for their own rows, so a row left by an
    // earlier test would spoil their figures.
    Composing() { db.Run("delete from SMSQueue"); }
    // Replaces module, which destroys the previous one together with its record sets. After a
    // second Open, use the newly returned row and fetch the lines again through module->Set; rows
    // of the earlier form belong to a module that is gone.
    Row Open(const Entity& entity)
    {
        module = std::make_unique<EntityModule>(db, entity);
        module->FormRefresh();
        return module->Set().Current();
    }
    // Line i gets the name N<i> and the number 9800000000 + i, so ordering by number gives the
    // order of adding. Select is not set here: the tests rely on a new line being ticked by
    // default.
    void AddRecipients(int count)
    {
        for (int i = 0; i < count; ++i) {
            const Row line = module->Set("Recipients").Add();
            line["Name"] = "N" + QString::number(i);
            line["Cellular"] = QString::number(9'800'000'000 + i);
        }
    }

    SmsServer server;
    Answers answers;
    FormFiller screens;
    std::unique_ptr<EntityModule> module;
};
BOTH_ENGINES(Composing);

TEST_P(Composing, EveryShippedListGivesRecipients)
{
    // Lists with AllowChange = 0 are the ones under test. A fresh form for each keeps the lines of
    // one list from counting for the next.
    for (QSqlQuery lists = db.Run("select EmailSMSInternalNo from EmailSMSQuery where AllowChange = 0"); lists.next();) {
        const Row form = Open(Compose());
        // Checked before a list is chosen: merely opening the form must not count as a change.
        EXPECT_FALSE(module->Changed());
        form["list"] = lists.value(0);
        EXPECT_GT(module->Set("Recipients").Count(), 0);
        // The count speaks of ticked lines, so its equality with the number of lines also shows
        // that a chosen list arrives fully ticked.
        EXPECT_EQ(form.Text("count"), QString("%1 Person(s) selected").arg(module->Set("Recipients").Count()));
    }
    // The lines of list 2 carry member keys, so each number can be compared with what
    // GetMemberMobileNo finds for that member. The name is printed on failure to tell whose number
    // differs.
    Open(Compose())["list"] = 2;
    for (const Row& client : module->Set("Recipients").Rows())
        EXPECT_EQ(client.Text("Cellular"), GetMemberMobileNo(client.Int("MemberInternalNo"))) << client.Text("Name").toStdString();
}

TEST_P(Composing, NobodyIsWrittenToAtTheNumberThatAClientHadAsAProspect)
{
    // Gathers the numbers under which one client appears in lists 1, 2 and 3. Comparing the whole
    // result before and after a change shows both a changed number and a line that vanished or was
    // added.
    const auto numbers = [&](int client) {
        QStringList all;
        for (const int list : {1, 2, 3}) {
            Open(Compose())["list"] = list;
            for (const Row& row : module->Set("Recipients").Rows())
                if (row.Int("MemberInternalNo") == client) all << row.Text("Cellular");
        }
        return all;
    };
    const int client = db.Int("select min(MemberInternalNo) from Client where MemberInternalNo in (select HolderInternalNo from PolicyProposal "
                              "where PolicyStatus = 'I')");
    const QStringList own = numbers(client);
    EXPECT_EQ(own.size(), 2);
    Put(db, "ProspectiveClient", {{"ProspectiveClientInternalNo", client}, {"Cellular", "9800000009"}});
    EXPECT_EQ(numbers(client), own);
    // It may still be his own, while the rest of the record is out of date.
    db.Run("update ProspectiveClient set Cellular = :number, Email = 'former@example.com' where ProspectiveClientInternalNo = :client",
           {{"number", own[0]}, {"client", client}});
    // The prospect record now holds the client's current number but an old email. A match on the
    // number alone must not drop the client from the lists.
    EXPECT_EQ(numbers(client), own);
    // Back to the number that is not the client's own, since list 970 below offers exactly this
    // one for him.
    db.Run("update ProspectiveClient set Cellular = '9800000009' where ProspectiveClientInternalNo = :client", {{"client", client}});
    // His family's may still be the same.
    Put(db, "EmailSMSQuery",
        {{"EmailSMSInternalNo", 970},
         {"Name", "At home"},
         {"Query", "select MemberInternalNo, Member.Name, '9800000009' as Cellular, '' as Email from Member where MemberInternalNo = " +
                       QString::number(client)}});
    const QString home = "(select AddressInternalNo from Family join Member on Member.FamilyInternalNo = Family.FamilyInternalNo "
                         "where MemberInternalNo = " +
                         QString::number(client) + ')';
    const QVariant atHome = db.Value("select Cellular from Address where AddressInternalNo = " + home);
    // In the first round the home address has 9800000009 too, so the number is still the family's
    // and the one line stays. In the second the address gets its former number back, nobody at
    // home has 9800000009, and the line is left out. The second round thereby also restores the
    // address, so the order of the two values matters.
    for (const QVariant& number : {QVariant("9800000009"), atHome}) {
        db.Run("update Address set Cellular = :number where AddressInternalNo = " + home, {{"number", number}});
        Open(Compose())["list"] = 970;
        EXPECT_EQ(module->Set("Recipients").Count(), number != atHome);
    }
    // List 970 and the prospect are taken out again, as both would influence other tests that read
    // lists or clients.
    db.Run("delete from EmailSMSQuery where EmailSMSInternalNo = 970");
    db.Run("delete from ProspectiveClient where ProspectiveClientInternalNo = :client", {{"client", client}});
}

TEST_P(Composing, AListOfFamiliesQueuesFamilyKeysAndLeavesOutWhoWasUnticked)
{
    Open(EmailSMSMember());
    module->FormShowRecord(4);
    module->Set().Current()["EnableFilter"] = true;
    EXPECT_FALSE(module->Changed()) << "it only shows and hides";
    // In list 4 the column MemberInternalNo of the grid holds a family key. That is why this value
    // is compared with FamilyInternalNo in the queue further down.
    const int leftOut = module->Set("Members").At(1).Int("MemberInternalNo");
    module->Set("Members").At(1)["Select"] = false;
    EXPECT_TRUE(module->Changed()) << "so that Escape asks";
    module->FormSave();
    // The save before it was accepted: ticks of a system defined list may be changed, while the
    // list itself stays.
    EXPECT_EQ(RefusalOf([&] { module->FormDelete(); }), "A system defined list cannot be deleted");

    SetSetting("Signature", "Ravi");
    const Row form = Open(Compose());
    form["list"] = 4;
    // Clearing the list after choosing it must not empty the recipients, otherwise the save below
    // would queue nothing.
    form["list"] = QVariant();    // Its lines stay.
    form["message"] = "Dear {name}.";
    module->FormSave();
    EXPECT_GT(db.Int("select count(*) from SMSQueue"), 10);
    // Counts the wrong rows, so zero is the good result. A row is wrong if its key finds no
    // family, if its text is not the family's name in the template plus the signature, if it
    // carries a member key, or if it belongs to the unticked family. The check above that more
    // than ten rows exist keeps an empty queue from passing.
    EXPECT_EQ(db.Int("select count(*) from SMSQueue q left join Family f on f.FamilyInternalNo = q.FamilyInternalNo where f.Name is null or "
                     "Message <> 'Dear ' || f.Name || '. - Ravi' or MemberInternalNo is not null or q.FamilyInternalNo = :out",
                     {{"out", leftOut}}),
              0);
    // The exclusion was saved with the list and would leave the same family out in later tests.
    db.Run("delete from EmailSMSExcludeFamily");
}

TEST_P(Composing, AFamilyStaysLeftOutWhateverBecomesOfTheMemberOfItsNumber)
{
    // The same number serves as a member key and as a family key, so that an exclusion stored or
    // removed under the wrong kind of key shows up.
    const int key = 9'001;
    // Opens the list anew on each call, so the tick comes from what was saved and not from the
    // grid as it was left. Find gives a row that tests false when the key is not in the list.
    const auto unticked = [&](int list) {
        Open(EmailSMSMember());
        module->FormShowRecord(list);
        return module->Set("Members").Find({{"MemberInternalNo", key}});
    };
    for (const int home : {key, key + 1}) {
        Put(db, "Address", {{"AddressInternalNo", home}, {"Cellular", "9800000001"}});
        Put(db, "Family", {{"FamilyInternalNo", home}, {"Name", "Rao"}, {"PrintName", "Rao"}, {"AddressInternalNo", home}, {"InUse", 1}});
    }
    EXPECT_FALSE(unticked(4)) << "Nobody lives there.";
    // The homes are crossed: member 9001 lives in family 9002 and member 9002 in family 9001.
    // Member 9001 therefore has nothing to do with family 9001 except the number.
    for (const auto& [member, home] : {std::pair(key, key + 1), {key + 1, key}})
        Put(db, "Member", {{"MemberInternalNo", member}, {"FamilyInternalNo", home}, {"Name", "Asha"}, {"PrintName", "Asha"}, {"InUse", 1}});
    unticked(4)["Select"] = false;
    module->FormSave();
    // Run for member 9001, while the exclusion belongs to family 9001. The tick must still be off
    // afterwards; the exclusion may go when spdFamily is run for that family.
    ledger::spdMember(db, key);
    EXPECT_FALSE(unticked(4).Bit("Select"));
    ledger::spdFamily(db, key);
    EXPECT_EQ(db.Int("select count(*) from EmailSMSExcludeFamily"), 0);
    ledger::spdFamily(db, key + 1);
}

TEST_P(Composing, ARefreshedListTicksAllAgain)
{
    Open(EmailSMSMember());
    module->FormShowRecord(2);
    module->Set("Members").At(1)["Select"] = false;
    module->FormSave();
    // Shown again after the save, so that the missing tick is read back from the stored exclusion.
    module->FormShowRecord(2);
    // Ticked lines less the total: -1 means that one line is unticked, 0 that none is. This keeps
    // the test independent of how many members the sample has.
    const auto ticked = [&] {
        return std::ranges::count_if(module->Set("Members").Rows(), [](Row row) { return row.Bit("Select"); }) - module->Set("Members").Count();
    };
    EXPECT_EQ(ticked(), -1);
    const Fields& fields = module->entity.pages[0].fields;
    // The button is looked up by its caption, and its action gets the current row and the scripted
    // screens just as a press would. A changed caption has to be changed here as well.
    std::ranges::find(fields, "Refresh List", &::Field::caption)->press->run(module->Set().Current(), screens);
    EXPECT_EQ(ticked(), 0);
    db.Run("delete from EmailSMSExcludeMember");
}

TEST_P(Composing, AHostileListIsNotSaved)
{
    const Row list = Open(EmailSMSMember());
    list["Name"] = "Mine";
    list["Query"] = "select 1; delete from Member";
    // Setting the query normally fills the grid. This one is refused for its semicolon, so no
    // members are shown, and saving gives the reason.
    EXPECT_EQ(module->Set("Members").Count(), 0);
    EXPECT_EQ(RefusalOf([&] { module->FormSave(); }), "The query can't be used: it must not contain ;");
}

TEST_P(Composing, RandomMessagesGoRoundTheGroup)
{
    Put(db, "SMSGroup", {{"SMSGroupInternalNo", 900}});
    for (int i : {1, 2, 3})
        Put(db, "SMS", {{"SMSInternalNo", 900 + i}, {"SMSGroupInternalNo", 900}, {"Name", QString::number(i)}, {"Message", QString::number(i)}});
    // Belongs to the same group but is not in use, so it must take no turn. If it did, the
    // sequence would run 1, 2, 3, 4.
    Put(db, "SMS", {{"SMSInternalNo", 904}, {"SMSGroupInternalNo", 900}, {"Name", "4"}, {"Message", "of last year"}, {"InUse", false}});
    const Row form = Open(Compose());
    form["group"] = 900;
    form["template"] = 902;    // It stands in the message, and takes its turn like the others.
    form["random"] = true;
    AddRecipients(7);
    module->FormSave();
    // Seven recipients and three messages give 1, 2, 3, 1, 2, 3, 1 in order of number. The round
    // starts at the first message although 902, the second, was chosen as template.
    EXPECT_EQ(RowsOf(db, "select Message from SMSQueue order by MobileNo").join(""), "1231231");
    EXPECT_EQ(answers.said, QStringList{"Message Successfully send."});
    // Typed words replace the rotation even though the random box is still ticked. The seven lines
    // remain on the form after a completed save, so they are written to again.
    form["message"] = "My own words";
    module->FormSave();
    EXPECT_EQ(db.Int("select count(*) from SMSQueue where Message = 'My own words'"), 7);
}

TEST_P(Composing, AMessageNamesTheModeAndIsSignedOnce)
{
    SetSetting("Signature", "Ravi");
    // The values need work before they fit a message: "Asha(2)" loses its bracketed number, mode H
    // becomes Hly, and 1500.5 is written as 1500.50.
    const NamedValues due(QVariantMap{{"Name", "Asha(2)"}, {"Mode", "H"}, {"Premium", QVariant::fromValue(Money(1500.5))}});
    // The first text lacks both the final full stop and the signature and gets them; the second
    // has both and must stay as it is. The two screen languages must make no difference to an
    // English text.
    for (const char* text : {"Dear {Name}, your {Mode} premium is Rs.{Premium}", "Dear {Name}, your {Mode} premium is Rs.{Premium}. - Ravi"})
        for (const char* screen : {"ENG", "HIN"}) {
            const InLanguage spoken(screen);
            EXPECT_EQ(MessageTo(due, {text, true}).text, "Dear Asha, your Hly premium is Rs.1500.50. - Ravi") << screen;
        }
    // Signing twice must equal signing once. A text ending in an exclamation mark or a danda gets
    // no further full stop before the signature.
    for (const char* text : {"Happy Diwali!", "शुभ दीपावली।"}) EXPECT_EQ(Signed(Signed(text)), text + QString(" - Ravi"));
    EXPECT_EQ(FillTemplate("{Mode}, {Nominee}", NamedValues(QVariantMap{{"Mode", "P"}, {"Nominee", "Ravi(1)"}})), "Single, Ravi");
}

TEST_P(Composing, AMessageHasItsWordsInItsOwnLanguage)
{
    const NamedValues policy(QVariantMap{{"Mode", "H"}, {"RelationWithNominee", "Wife"}});
    // Converted to std::string so that a failed comparison prints the text readably.
    const auto filled = [&](const QString& message) { return FillTemplate(message, policy).toStdString(); };
    // The wording of mode and relation follows the language of the message itself. Each text is
    // therefore tried under four screen languages and must come out the same, apart from the last
    // one.
    for (const char* screen : {"HIN", "MAR", "GUJ", "ENG"}) {
        WriteRegValue("ScreenLanguage", screen);
        // A Devanagari invocation in front does not make an English message Hindi; the reverse
        // holds two lines below, where an English signature leaves the message Hindi.
        EXPECT_EQ(filled("॥ श्री ॥ Your premium is due {Mode}, {RelationWithNominee}"), "॥ श्री ॥ Your premium is due Hly, Wife") << screen;
        EXPECT_EQ(filled("किस्त {Mode} है, नॉमिनी {RelationWithNominee}"), "किस्त छमाही है, नॉमिनी पत्नी") << screen;
        EXPECT_EQ(filled("आपकी पॉलिसी की किस्त {Mode} देय है - Ravi, LIC of India"), "आपकी पॉलिसी की किस्त छमाही देय है - Ravi, LIC of India") << screen;
        // Greetings without a verb, in varying spellings, must still be recognised as Hindi and
        // give छमाही; the Marathi ones after them give सहामाही from the same script.
        for (const char* wish : {"जन्मदिन की हार्दिक शुभकामनाएँ", "नववर्ष की शुभकामनाएं", "जन्मदिन पर बधाई", "आपका दिन शुभ हो"})
            EXPECT_EQ(filled(wish + QString(", {Mode}")), (wish + QString(", छमाही")).toStdString()) << screen;
        for (const char* wish : {"।। श्री ।। आपला हप्ता आहे", "। श्री । वाढदिवसाच्या हार्दिक शुभेच्छा"})
            EXPECT_EQ(filled(wish + QString(", {Mode}")), (wish + QString(", सहामाही")).toStdString()) << screen;
        EXPECT_EQ(filled("હપ્તો {Mode}, નોમિની {RelationWithNominee}"), "હપ્તો છમાસિક, નોમિની પત્ની") << screen;
        // Here the text does not settle the language, so the screen does: HIN gives the Hindi
        // word, while MAR, GUJ and ENG give the Marathi one.
        EXPECT_EQ(filled("प्रीमियम {Mode}"), QString(screen) == "HIN" ? "प्रीमियम छमाही" : "प्रीमियम सहामाही") << "The word is the same in Marathi.";
    }
}

TEST_P(Composing, NothingGoesOutAfterANo)
{
    answers.yes = false;
    const Row form = Open(Compose());
    AddRecipients(1);
    // Each text provokes a different question: 161 characters are one more than a single SMS of
    // plain letters holds, {PolicyNo} has no value in a line added by hand, and the last shows
    // that a placeholder in Devanagari is noticed too. The no must abort the save before any
    // request goes out.
    for (const QString& text : {QString(161, 'a'), QString("Pay {PolicyNo}"), QString("प्रिय {नाम}")}) {
        form["message"] = text;
        EXPECT_THROW(module->FormSave(), Abort);
    }
    EXPECT_EQ(answers.said, QStringList({"This message is 161 char and will be treated as 2 sms. Do you really want to save?",
                                         "{PolicyNo} cannot be filled in for 1 message(s). Do you want to send?",
                                         "{नाम} cannot be filled in for 1 message(s). Do you want to send?"}));
    EXPECT_THAT(server.Requests(), IsEmpty());
}

TEST_P(Composing, AfterACancelTheFormStaysForThoseWhomItHasNotReached)
{
    const Row form = Open(Compose());
    AddRecipients(3);
    form["message"] = "Dear {Name}";
    // The figure is compared with the progress of the run: one of three requests is 33 per cent,
    // which is past 30, so the first message has gone and two are still to come.
    answers.cancelAt = 30;    // after the first of three requests
    EXPECT_THROW(module->FormSave(), Abort);
    EXPECT_EQ(form.Text("message"), "Dear {Name}");
    answers.cancelAt = 100;
    module->FormSave();
    // Covers both saves. N0 comes from the cancelled one, and the second adds N1 and N2 without
    // repeating N0, although the form stayed open with its text.
    EXPECT_EQ(server.Delivered(), QStringList({"919800000000 Dear N0", "919800000001 Dear N1", "919800000002 Dear N2"}));
}

// A family has one telephone. The messages differ, and so go out one by one.
TEST_P(Composing, AfterACancelNobodyGetsHisMessageTwice)
{
    const Row form = Open(Compose());
    AddRecipients(4);
    RecordSet& family = module->Set("Recipients");
    // With one number for four lines, those already reached cannot be told by the number. The form
    // has to keep track by line, or the second save would skip or repeat somebody.
    for (const Row& line : family.Rows()) line["Cellular"] = "9822012345";
    form["message"] = "Dear {Name}";
    // One of four requests is 25 per cent, still below 30; two are 50. Two lines thus remain
    // ticked, as the count below says.
    answers.cancelAt = 30;    // after the second of four requests
    EXPECT_THROW(module->FormSave(), Abort);
    EXPECT_EQ(form.Text("count"), "2 Person(s) selected");
    answers.cancelAt = 100;
    module->FormSave();
    const QStringList once{"919822012345 Dear N0", "919822012345 Dear N1", "919822012345 Dear N2", "919822012345 Dear N3"};
    EXPECT_EQ(server.Delivered(), once);

    // The same from a list, whose ticks stay for those who were not reached.
    Put(db, "SMS", {{"SMSInternalNo", 950}, {"Name", "Hello"}, {"Message", "Dear {Name}"}});
    RecordSet list(db, "select MemberInternalNo, Name, '9822012345' as Mobile, 1 as Selected from Member order by MemberInternalNo limit 4");
    list.Open();
    // The names are replaced by N0 to N3 so that the texts equal those sent from the form and the
    // same expected list can be used again.
    for (int i = 0; i < 4; ++i) list.At(i)["Name"] = "N" + QString::number(i);
    // Collects the rows that are ticked at the moment of the call. The second call gets just the
    // remaining two because sending clears Selected on the rows it has reached. Unlike FormSave, a
    // cancelled SendTemplate returns here without throwing.
    const auto send = [&] {
        ChosenRows chosen;
        for (const Row& row : list.Rows())
            if (row.Bit("Selected")) chosen.rows.push_back(row);
        SendTemplate(chosen, 950, screens);
    };
    answers.cancelAt = 30;
    send();
    answers.cancelAt = 100;
    send();
    // The deliveries of the form are still in the server's record, hence the list twice over.
    EXPECT_EQ(server.Delivered(), once + once);
}

TEST_P(Composing, PremiumsOfOneNumberAreSummedUpButForThosePaidByEcs)
{
    // The clock is set so that the due dates of January 2025 used below still lie ahead.
    const ClockAt newYear(QDate(2025, 1, 1));
    const auto paidByEcs = [&](const char* status) {
        return db.Value("select PolicyNo from PolicyProposal where Mode = 'E' and PolicyStatus = :status", {{"status", status}}).toString();
    };
    const QString ecsPolicy = paidByEcs("I"), lapsed = paidByEcs("L");
    const auto due = [](const QString& mobile, const QString& policy, int day, int amount) {
        return QVariantMap{{"HolderName", "Asha"},
                           {"MobileNo", mobile},
                           {"PolicyNo", policy},
                           {"DueDate", QDate(2025, 1, day)},
                           {"NetAmount", QVariant::fromValue(Money(amount))}};
    };
    // The first three lines are one telephone, as the leading zero does not count. Its premiums
    // are added by date: 1500 on the 7th, and 1000 + 1300 = 2300 on the 15th. The last two lines
    // are one policy due twice, so its summary has two dates but counts one policy.
    Open(Compose({due("9800000001", "2", 15, 1000), due("09800000001", "1", 7, 1500), due("9800000001", "3", 15, 1300),
                  due("9800000002", "4", 9, 700), due("9800000003", ecsPolicy, 7, 900), due("9800000004", lapsed, 7, 5000),
                  due("9800000005", "5", 7, 800), due("9800000005", "5", 15, 800)}));
    // Shares its number with policy 4. The number still gets a single message, the premium
    // reminder, and none for the line added by hand.
    module->Set("Recipients").Add({{"Name", "Ravi"}, {"Cellular", "9800000002"}, {"Select", true}});    // by hand
    module->FormSave();
    EXPECT_THAT(server.Delivered(),
                UnorderedElementsAre("919800000001 Premiums due (policies: 3): 7/1/25-Rs.1500, 15/1/25-Rs.2300. Please pay in time.",
                                     "919800000002 Dear Asha, premium of Rs.700 for policy 4 is due on 09/01/2025. Please pay in time.",
                                     "919800000003 Dear Asha, premium of Rs.900 for policy " + ecsPolicy +
                                         " will be taken from your bank account on 07/01/2025. Please keep enough balance.",
                                     "919800000004 Dear Asha, premium of Rs.5000 for policy " + lapsed + " is due on 07/01/2025. Please pay in time.",
                                     "919800000005 Premiums due (policies: 1): 7/1/25-Rs.800, 15/1/25-Rs.800. Please pay in time."));
}

// A list may cover several months. The bank takes their premiums one by one.
TEST_P(Composing, WhoPaysByEcsIsToldOfTheNextDebitAlone)
{
    // Looks for a policy of mode E whose last unpaid premium falls after the test's current day,
    // together with the amount of that one premium.
    QSqlQuery found = db.Run("select p.PolicyNo, p.PolicyPropInternalNo, d.DueDate, d.PremiumAmount from PolicyProposal as p join PremiumDue as d on "
                             "d.PolicyPropInternalNo = p.PolicyPropInternalNo and d.DueDate = p.LastUnPaidPremium where p.Mode = 'E' and "
                             "p.PolicyStatus = 'I' and d.DueDate > :today order by 1 limit 1",
                             {{"today", day}});
    ASSERT_TRUE(found.next());
    // Normal turns the column as the database delivers it into a proper date, and below into
    // Money, so that the test can calculate with it.
    const QDate first = Normal(Type::Date, found.value(2)).toDate();
    const Money premium = Normal(Type::Money, found.value(3)).value<Money>();
    // The line stands for several premiums: its due date is two months after the first unpaid one
    // and its amount is three times the premium. The message must name the single premium and the
    // first date, rounded by RoundToReminderDay, instead of the figures of the line.
    Open(Compose({QVariantMap{{"HolderName", "Asha"},
                              {"MobileNo", "9800000001"},
                              {"PolicyNo", found.value(0)},
                              {"PolicyPropInternalNo", found.value(1)},
                              {"FUP", first},
                              {"DueDate", first.addMonths(2)},
                              {"NetAmount", QVariant::fromValue(premium * 3)}}}));
    module->FormSave();
    EXPECT_EQ(server.Delivered(), QStringList("919800000001 Dear Asha, premium of Rs." + PlainText(QVariant::fromValue(premium)) + " for policy " +
                                              found.value(0).toString() + " will be taken from your bank account on " +
                                              FormatDate(RoundToReminderDay(first)) + ". Please keep enough balance."));
}

// The summary was rewritten, or the reminder is one of the user's own, which has none.
TEST_P(Composing, WhosePremiumHisBankPaysIsToldSoWithoutASummaryToo)
{
    const QString ecsPolicy = db.Value("select PolicyNo from PolicyProposal where Mode = 'E' and PolicyStatus = 'I'").toString();
    // Kept so that the text of message 230 can be put back at the end.
    const QVariant summary = db.Value("select Message from SMS where SMSInternalNo = 230");
    db.Run("update SMS set Message = 'Please pay' where SMSInternalNo = 230");
    Put(db, "SMS", {{"SMSInternalNo", 960}, {"SMSGroupInternalNo", 1}, {"Name", "Mine"}, {"Message", "Please pay for {PolicyNo}"}});
    QVariantList dues;
    for (const QString& policy : {QString("1"), ecsPolicy})
        dues << QVariantMap{{"HolderName", "Asha"},
                            {"MobileNo", policy == "1" ? "9800000001" : "9800000002"},
                            {"PolicyNo", policy},
                            {"DueDate", day},
                            {"NetAmount", QVariant::fromValue(Money(900))}};
    // The deliveries add up over both rounds. Each round sends one request to pay and one notice
    // about the bank account, so the counts are 1 after the first and 2 after template 960.
    for (const int text : {premiumDueTemplate, 960}) {
        Open(Compose(dues))["template"] = text;
        module->FormSave();
        EXPECT_EQ(server.Delivered().filter("lease pay").size(), text == 960 ? 2 : 1);
        EXPECT_EQ(server.Delivered().filter(ecsPolicy + " will be taken from your bank account").size(), text == 960 ? 2 : 1);
    }
    db.Run("update SMS set Message = :text where SMSInternalNo = 230", {{"text", summary}});
    db.Run("delete from SMS where SMSInternalNo = 960");
}

// Their premiums come from the salary. Once these have stopped, the client pays himself.
TEST_P(Composing, WhosePremiumHisEmployerPaysOrWhoWantsNoReminderIsNotTicked)
{
    const auto paidBySalary = [&](const char* status) {
        return db.Value("select PolicyNo from PolicyProposal where Mode = 'S' and PolicyStatus = :status", {{"status", status}}).toString();
    };
    const QString paying = paidBySalary("I");
    ASSERT_FALSE(paying.isEmpty());
    // Opens a new form each time, because the ticks are decided when the lines are taken over. The
    // result joins the count with the state of the box for all, which must be ticked just when
    // both lines are.
    const auto ticked = [&] {
        const Row form = Open(Compose({QVariantMap{{"HolderName", "Asha"}, {"MobileNo", "9800000001"}, {"PolicyNo", paying}, {"DueDate", day}},
                                       QVariantMap{{"HolderName", "Bela"}, {"MobileNo", "9800000002"}, {"PolicyNo", "2"}, {"DueDate", day}}}));
        return form.Text("count") + (form.Bit("all") ? " all" : "");
    };
    EXPECT_EQ(ticked(), "1 Person(s) selected");
    // With status L the salary no longer pays, so both are ticked. The next update switches off
    // reminders for the same policy, and it loses its tick again although its status is still L.
    db.Run("update PolicyProposal set PolicyStatus = 'L' where PolicyNo = :policy", {{"policy", paying}});
    EXPECT_EQ(ticked(), "2 Person(s) selected all");
    db.Run("update PolicyProposal set SendPremiumDueReminderSMS = 0 where PolicyNo = :policy", {{"policy", paying}});
    EXPECT_EQ(ticked(), "1 Person(s) selected");
    // Puts back status and reminder setting, since the policy belongs to the sample.
    db.Run("update PolicyProposal set PolicyStatus = 'I', SendPremiumDueReminderSMS = 1 where PolicyNo = :policy", {{"policy", paying}});
}

// Other insurers' policies may have no number, and of one policy several premiums may be due.
TEST_P(Composing, ASummaryCountsEachPolicyOnce)
{
    std::vector<NamedValues> dues;
    // PolicyNo is null in all three rows, so the policies can be told apart by
    // PolicyPropInternalNo alone. Keys 1, 2, 2 make two policies, while the amounts of all three
    // rows are added: 3 x 1000 = 3000.
    for (const int policy : {1, 2, 2})
        dues.emplace_back(QVariantMap{{"PolicyPropInternalNo", policy}, {"PolicyNo", QVariant()}, {"DueDate", day}, {"NetPremium", 1'000}});
    EXPECT_EQ(SummaryOf(dues, "DueDate", {"{No Of Policy} policies due{DueDateActualPremium}"}).text, "2 policies due 26/12/26-Rs.3000");
}

TEST_P(Composing, NobodyIsThankedForInterestWhoHasRepaidHisLoanAlone)
{
    const auto thank = [&](int interest) {
        RecordSet list(db, "select 0 as MemberInternalNo, 'Asha' as Name, '9800000001' as Mobile, '1' as PolicyNo, :interest as InterestAmount, "
                           ":day as DepositDate");
        list.Open({{"interest", interest}, {"day", day}});
        // RefusalOf gives the text of a refusal, or an empty string if there was none. Interest 0
        // leaves the sole record out and says so; interest 500 sends it.
        return RefusalOf([&] { SendFromRegister({{.rows = list.Rows()}, LoanDepositSms, ""}, screens); });
    };
    EXPECT_EQ(thank(0), "1 Record(s) left out, since no interest was paid");
    EXPECT_EQ(thank(500), "");
    EXPECT_TRUE(server.Delivered().join("").contains("interest of Rs.500 "));
}

TEST_P(Composing, ATextMayCallAColumnByItsOtherName)
{
    // Sets one text for the whole of group 18, so it does not matter which of its messages is
    // picked. The signature is switched off to leave the bare text, and section drops the
    // telephone number in front of it.
    const auto told = [&](const QString& columns, const QString& text) {
        db.Run("update SMS set Message = :text, AddSignature = 0 where SMSGroupInternalNo = 18", {{"text", text}});
        RecordSet list(db, "select 0 as MemberInternalNo, 'Asha' as Name, '9800000001' as Mobile, " + columns);
        list.Open({{"day", QDate(2020, 3, 15)}});
        SendFromRegister({{.rows = list.Rows()}, PolicySms, ""}, screens);
        return server.Delivered().last().section(' ', 1);
    };
    // The placeholders differ from the columns supplied: DOC answers to DateOFCommencement and
    // SubAgencyName to SubAgency. In the second case FUP, Amount and Agency fill FULI, DueAmount
    // and AgencyName.
    EXPECT_EQ(told(":day as DOC, 'Ravi' as SubAgencyName", "{DateOFCommencement} {SubAgency}"), "15/03/2020 Ravi");
    EXPECT_EQ(told("1 as NoOfInterestPending, '7' as PolicyNo, :day as FUP, 475 as Amount, 'Uma' as Agency", "{FULI} {DueAmount} {AgencyName}"),
              "15/03/2020 475 Uma");
}

TEST_P(Composing, WhatTheUserTypesGoesToAllAsHeTypedIt)
{
    const QString ecsPolicy = db.Value("select PolicyNo from PolicyProposal where Mode = 'E' and PolicyStatus = 'I'").toString();
    QVariantList dues;
    for (const QString& policy : {QString("1"), QString("2"), ecsPolicy})
        dues << QVariantMap{
            {"HolderName", "Asha"}, {"MobileNo", policy == ecsPolicy ? "9800000002" : "9800000001"}, {"PolicyNo", policy}, {"DueDate", day}};
    // Typed words take the place of both the summary and the notice about the bank account. The
    // number with two policies gets them once.
    Open(Compose(dues))["message"] = "The office is closed on Monday";
    module->FormSave();
    EXPECT_THAT(server.Delivered(),
                UnorderedElementsAre("919800000001 The office is closed on Monday", "919800000002 The office is closed on Monday"));
}

TEST_P(Composing, AListStandsInOrderAndAFilterChoosesAmongItsTicks)
{
    const Row form = Open(Compose());
    form["list"] = 2;
    QStringList names;
    // Lower case on both sides, since the order of the lines ignores case.
    for (const Row& line : module->Set("Recipients").Rows()) names << line.Text("Name").toLower();
    QStringList sorted = names;
    std::ranges::sort(sorted);
    EXPECT_EQ(names, sorted);
    // One missing tick clears the box for all, and giving it back sets the box again.
    for (const bool ticked : {false, true}) {
        module->Set("Recipients").At(1)["Select"] = ticked;
        EXPECT_EQ(form.Bit("all"), ticked);
    }
    // Hides every line from the third on. The count then covers the two visible ones, and clearing
    // the box for all must touch no others.
    for (int i = 2; i < names.size(); ++i) module->Set("Recipients").At(i)["IsFilteredOut"] = true;    // as the filter row does it
    EXPECT_EQ(form.Text("count"), "2 Person(s) selected");
    form["all"] = false;
    EXPECT_TRUE(module->Set("Recipients").At(2).Bit("Select")) << "what the filter hides keeps its tick";
}

TEST_P(Composing, SelectAllTicksOrUnticksEveryLineOfAListThatLeavesSomeOut)
{
    Open(EmailSMSMember());
    module->FormShowRecord(2);
    module->Set("Members").At(1)["Select"] = false;
    module->FormSave();
    // Starts with true, so it first has to complete a list in which one tick is missing, then
    // clears and ticks everything. It looks up module on each call and so serves both the list
    // editor and the compose form.
    const auto ticksAll = [this](const QString& box, const QString& grid) {
        const Row list = module->Set().Current();
        for (const bool all : {true, false, true}) {
            list[box] = all;
            EXPECT_TRUE(std::ranges::all_of(module->Set(grid).Rows(), [&](Row line) { return line.Bit("Select") == all; })) << all;
        }
    };
    module->FormShowRecord(2);
    ticksAll("SelectAll", "Members");
    const Row form = Open(Compose());
    form["list"] = 2;
    module->Set("Recipients").At(0)["Select"] = false;
    ticksAll("all", "Recipients");
    db.Run("delete from EmailSMSExcludeMember");
}

TEST_P(Composing, AFileAddsEachNameOnce)
{
    const QTemporaryDir folder;
    const Entity entity = Compose();
    const Row form = Open(entity);
    const auto import = [&](const QByteArray& content) {
        // The path goes into answers.text, from which the scripted screen supplies it when the
        // import asks for a file.
        QFile file(answers.text = folder.filePath("people.txt"));
        // The file is still open when the import reads it, so the content has to be flushed first.
        EXPECT_TRUE(file.open(QIODevice::WriteOnly) && file.write(content) && file.flush());
        return RefusalOf(
            [&] { std::ranges::find(entity.pages[0].fields, "Import From Text File...", &::Field::caption)->press->run(form, screens); });
    };
    EXPECT_TRUE(import("Asha\nRavi\n").startsWith("File does not contain minimum 2 columns"));
    import("Asha\t 9800000001\r\nRavi\t9800000002\r\n");
    import("ASHA\t9800000003\n");
    // ASHA is the same name as Asha, so the later file neither adds a line nor changes her number.
    EXPECT_EQ(form.Text("count"), "2 Person(s) selected");
    EXPECT_EQ(module->Set("Recipients").At(0).Text("Cellular"), "9800000001");
    import("Anil\t9800000004\nAnil\t9800000005\nAnil\t+91 9800000005\n");
    // Within one file a name may stand for several people if the numbers differ. The third Anil
    // has the second one's number with +91 in front and adds nobody, so 2 + 2 = 4.
    EXPECT_EQ(form.Text("count"), "4 Person(s) selected") << "two people of one name";
}

TEST_P(Composing, TheFamilyTellsWhoseNumberOfNamesakesWasChosen)
{
    // Finds members with an office number who have a namesake in another family. Sorting by name
    // puts namesakes next to each other, which the loop below relies on.
    RecordSet alike(db, "select m.Name, f.Name as Family, a.Cellular, other.Name as OtherFamily from Member m "
                        "join Family f on f.FamilyInternalNo = m.FamilyInternalNo join Client c on c.MemberInternalNo = m.MemberInternalNo "
                        "join Address a on a.AddressInternalNo = c.OfficeAddressInternalNo join Member o on o.Name = m.Name "
                        "and o.MemberInternalNo <> m.MemberInternalNo join Family other on other.FamilyInternalNo = o.FamilyInternalNo "
                        "where a.Cellular <> '' and other.Name <> f.Name order by m.Name, m.MemberInternalNo");
    alike.Open();
    ASSERT_GT(alike.Count(), 1);
    Open(Compose());
    const Row line = module->Set("Recipients").Add();
    line["Name"] = alike.At(0).Value("Name");
    // The name alone fits several people, so number and family stay empty until a number is
    // chosen.
    EXPECT_FALSE(line.Has("Cellular") || line.Has("Family"));
    for (const Row& one : alike.Rows()) {
        // The rows of the first name have been used up; the next name does not belong to this
        // line.
        if (one.Value("Name") != line.Value("Name")) break;
        line["Cellular"] = one.Value("Cellular");
        EXPECT_TRUE(line.Text("Family").startsWith(one.Text("Family"))) << qPrintable(line.Text("Family"));
    }
    // An unknown name must also clear the number and family left from the previous choice.
    line["Name"] = "Nobody we know";
    EXPECT_FALSE(line.Has("Cellular") || line.Has("Family"));
}

TEST_P(Composing, NamesakesWhoShareANumberLeaveNothingToChoose)
{
    const int family = db.Int("select min(f.FamilyInternalNo) from Family f join Address a on a.AddressInternalNo = f.AddressInternalNo "
                              "where a.Cellular <> ''");
    // Two members of one name in one family, both reached by the family's number. As there is
    // nothing to decide between them, the name alone must fill in the number.
    for (const int key : {9'001, 9'002})
        Put(db, "Member", {{"MemberInternalNo", key}, {"FamilyInternalNo", family}, {"Name", "Baby"}, {"PrintName", "Baby"}, {"InUse", 1}});
    Open(Compose());
    const Row line = module->Set("Recipients").Add();
    line["Name"] = "Baby";
    EXPECT_EQ(line.Text("Cellular"), GetMemberMobileNo(9'001));
    db.Run("delete from Member where Name = 'Baby'");
}
