/*
 * Takes the appointment entity through entering, saving and reopening, and checks what a save
 * brings about: refusals, questions, the alarm flag, the reminder at the gateway and the telephone
 * numbers taken from the client. The fixture's clock stands at 1 March 2027, 9:00. The usual
 * appointment is on 10 March at 11:30 with its alarm one day before, so its reminder is due on 9
 * March at 11:30. Tests change single columns of it, or set a later clock, to get to either side
 * of that moment.
 */
#include "communication/appointments/Appointment.h"
#include "communication/SmsDesk.h"
#include "communication/sms/Queue.h"
#include "ledger/Ledger.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class Appointments : public DatabaseTest {
protected:
    Appointments() { ledger::Attach(*db); }
    void Enter(const Values& changes)
    {
        module.FormRefresh();
        Change({{"AppWith", "Other"},
                {"Name", "Asha"},
                {"Objective", "Review"},
                {"AppointmentDate", QDate(2027, 3, 10)},
                {"TimeOfDay", "11.30"},
                {"AlarmType", "D"},
                {"AlarmBefore", 1},
                {"MobileNo", "9800000001"}});
        // Set after the usual values, so a column given here wins: {"AlarmBefore", 0} replaces the
        // 1.
        Change(changes);
    }
    void Change(const Values& changes)
    {
        // The values go in one by one in the order of the list, and a column may come twice, as
        // when a slip is typed and then put right.
        for (const auto& [column, value] : changes) module.Set().Current().Set(column, value);
    }
    // As the dialog does it.
    void Save()
    {
        module.FormSave();
        // Read back before the saved rule runs, so that the rule gets the row as stored and not as
        // typed.
        module.FormShowRecord(module.Key());
        module.entity.saved(module.Set().Current());
    }

    // Set before the server and the module are made. A ClockAt within a test holds until its scope
    // ends, and then this time counts again.
    ClockAt clock{QDateTime(QDate(2027, 3, 1), QTime(9, 0))};
    SmsServer server;
    Answers answers;
    EntityModule module{*db, appointments::Appointment()};
};
BOTH_ENGINES(Appointments);

TEST_P(Appointments, Checks)
{
    const auto at = [](int minute) { return QDateTime(QDate(2027, 3, 10), QTime(11, minute)); };
    // An empty refusal means that the appointment is saved. A fixed alarm at 11:31 is too late for
    // 11:30, while one at 11:30 itself is accepted. With "4:30 pm" an alarm at 11:59 passes only
    // if the time is read as 16:30. Twenty days before 10 March is 18 February, which is over by
    // the clock of 1 March.
    for (const auto& [changes, refusal] : std::vector<std::pair<Values, QString>>{
             {{{"AlarmType", {}}}, "Alarm cannot be blank"},
             {{{"AlarmBefore", {}}}, "Alarm Before should cannot be blank"},
             {{{"AlarmBefore", -1}}, "Alarm Before cannot be less than zero"},
             {{{"AlarmBefore", 0}}, ""},
             {{{"AlarmType", "F"}, {"AlarmOn", at(31)}}, "Alarm On should be less than Appointment date and time"},
             {{{"AlarmType", "F"}, {"AlarmOn", at(30)}}, ""},
             {{{"TimeOfDay", "4:30 pm"}, {"AlarmType", "F"}, {"AlarmOn", at(59)}}, ""},
             {{{"SendSMS", true}, {"MobileNo", "980000000"}}, "Invalid mobile no"},
             {{{"SendSMS", true}, {"AlarmBefore", 20}}, "The alarm time is over, so no SMS can remind you"}}) {
        Enter(changes);
        EXPECT_EQ(RefusalOf([&] { Save(); }), refusal);
    }
    // Three cases were accepted: no days before, the alarm at 11:30, and 4:30 pm. The refused ones
    // left no row.
    EXPECT_EQ(db->Int("select count(*) from Appointment where ShowAlert = 1"), 3);
}

TEST_P(Appointments, ASlipThatIsPutRightChangesNothing)
{
    Enter({});
    Save();
    // The time was entered as "11.30", and either way of writing it must count as the same. Going
    // to Client and back must not lose the typed name either.
    for (const Values& typed : {Values{{"TimeOfDay", "12:30"}, {"TimeOfDay", "11:30"}},
                                {{"TimeOfDay", "12:30"}, {"TimeOfDay", "11.30"}},
                                {{"AppWith", "Client"}, {"AppWith", "Other"}}}) {
        module.FormShowRecord(QVariant(module.Key()));
        Change(typed);
        EXPECT_FALSE(module.Changed()) << qPrintable(typed.back().second.toString());
    }
}

TEST_P(Appointments, AreMadeWithProspectsWhoseTelephoneTheyName)
{
    // The member and the prospect share the key 11, and there is no Client row yet.
    Put(*db, "Member", {{"MemberInternalNo", 11}, {"Name", "Ramesh Patil"}, {"PrintName", "Ramesh Patil"}});
    Put(*db, "Address", {{"AddressInternalNo", 1}, {"Phone1", "0253 216206"}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 11}, {"AddressInternalNo", 1}});
    const Field& name = *std::ranges::find(module.entity.pages[0].fields, "MemberInternalNo", &Field::column);
    RecordSet offered(*db, name.pick->sql);
    offered.Open();
    EXPECT_TRUE(offered.Find({{"MemberInternalNo", 11}}));
    Enter({{"AppWith", "Client"}, {"MemberInternalNo", 11}});
    EXPECT_EQ(module.Set().Current().Text("Phone1"), "0253 216206");

    // FormFiller's Open does nothing, so this one notes which record the button would open.
    struct : FormFiller {
        void Open(const QString& entity, const QVariant& key) override { opened << entity + ' ' + key.toString(); }
    } screens;
    ASSERT_TRUE(name.press);
    name.press->run(module.Set().Current(), screens);
    // The same button now opens the member, since the person has become a client.
    Put(*db, "Client", {{"MemberInternalNo", 11}});
    name.press->run(module.Set().Current(), screens);
    EXPECT_EQ(screens.opened, QStringList({"ProspectiveClient 11", "Member 11"}));
}

TEST_P(Appointments, OneThatIsPutOffHasItsAlarmAgain)
{
    Enter({});
    Save();
    db->Run("update Appointment set ShowAlert = 0");    // The reminder came and was acknowledged while the dialog was open.
    // The module read the row before the flag was cleared, so its own copy shows no change there.
    // Moving the time must set the flag again by itself.
    Change({{"TimeOfDay", "16.00"}});
    Save();
    EXPECT_EQ(db->Int("select ShowAlert from Appointment"), 1);
}

// Its reminder would still go by the former day.
TEST_P(Appointments, OneThatAnotherDeskHasMovedIsOpenedAgain)
{
    Enter({});
    Save();
    // This second module reads the row while the date is still 10 March, and keeps that date when
    // the first one moves it to 8 March.
    EntityModule other(*db, appointments::Appointment());
    other.FormShowRecord(module.Key());
    Change({{"AppointmentDate", QDate(2027, 3, 8)}});
    Save();
    other.Set().Current()["SendSMS"] = true;
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "Another user has changed Date meanwhile. Please open the record again.");
    other.FormShowRecord(module.Key());
    // Acknowledging the alarm changes the row too, but it must not count as another user's change.
    db->Run("update Appointment set ShowAlert = 0");
    other.Set().Current()["SendSMS"] = true;
    EXPECT_EQ(RefusalOf([&] { other.FormSave(); }), "");
}

TEST_P(Appointments, AFixedAlarmThatStayedBehindIsAskedAbout)
{
    const QString question = "The alarm was set for 02/03/2027, which is over. Do you want to save?";
    const auto alarm = [](int day) { return QDateTime(QDate(2027, 3, day), QTime(9, 0)); };
    Enter({{"AlarmType", "F"}, {"AlarmOn", alarm(2)}});
    Save();
    const ClockAt later(alarm(5));
    // The alarm moves along with the date, to 19 March, so there is nothing to ask.
    Change({{"AppointmentDate", QDate(2027, 3, 20)}, {"AlarmOn", alarm(19)}});
    Save();
    EXPECT_THAT(answers.said, testing::IsEmpty());
    // By now 2 March is over, yet entering such an alarm anew asks nothing. The single question
    // expected at the end comes from moving the date alone.
    Enter({{"AlarmType", "F"}, {"AlarmOn", alarm(2)}});
    Save();
    Change({{"AppointmentDate", QDate(2027, 3, 20)}});
    Save();
    EXPECT_EQ(answers.said, QStringList(question));
}

TEST_P(Appointments, AClientIsChosenAndAnybodyElseIsTyped)
{
    module.FormRefresh();
    for (const auto& [with, box] : {std::pair{"Client", "MemberInternalNo"}, {"Other", "Name"}}) {
        Change({{"AppWith", with}});
        QStringList shown;
        // Two fields bear the caption "Name :", and their conditions must let exactly one of them
        // show.
        for (const Field& field : module.entity.pages[0].fields)
            if (field.caption == "Name :" && field.only->holds(module.Set().Current())) shown << field.column;
        EXPECT_EQ(shown, QStringList(box)) << with;
    }
}

TEST_P(Appointments, TheGatewayHoldsOneReminderWhateverIsChanged)
{
    Enter({{"SendSMS", true}});
    Save();
    // Nothing has changed since the first save, so this one must not send a second message.
    Save();
    ASSERT_EQ(server.Delivered(), QStringList{"919800000001 Appintment with Asha on 10-03-2027 11:30 for Review"});
    // The gateway takes the month first: this is 9 March, a day before the appointment. The
    // message itself writes the day first.
    EXPECT_EQ(SmsServer::ValueIn(server.Sends()[0], "ScheduleDate"), "03-09-2027 11:30:00");
    // The place is part of the message, so the old reminder is withdrawn by its id and a new one
    // sent. That makes two sends and one withdrawal; deleting the appointment adds the second
    // withdrawal.
    Change({{"Place", "Office"}});
    Save();
    EXPECT_EQ(server.Sends().size(), 2);
    EXPECT_EQ(server.Requests().filter("MSGID=id919800000001").size(), 1);
    module.FormDelete();
    EXPECT_EQ(server.Requests().filter("MSGID=").size(), 2);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where ReceivedOn is not null"), 0);
}

TEST_P(Appointments, AReminderThatFailedIsTriedAgainUntilItsAlarm)
{
    // The alarm is at 11:30 on 9 March. At that very minute the waiting message still goes out; a
    // minute later it does not.
    for (const auto& [minute, sent] : {std::pair{30, 1}, {31, 0}}) {
        server.OnSend({"INSUFFICIENT_CREDIT"});
        Enter({{"SendSMS", true}});
        Save();
        EXPECT_TRUE(answers.said.last().startsWith("1 message(s) could not be sent"));
        Change({{"Place", "Home"}});
        Save();
        server.AnswerWith(SmsServer::Usual);
        const ClockAt later(QDateTime(QDate(2027, 3, 9), QTime(11, minute)));
        EXPECT_EQ(sms::UploadScheduledQueue(*db).sent, sent);
        // Delivered lists the requests to send, refused ones included, so in the second round this
        // is the failed try made after the place was changed.
        EXPECT_TRUE(server.Delivered().last().contains("at Home"));
    }
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where Remark = 'It was not sent, since the alarm time was over'"), 1);
}

TEST_P(Appointments, AReminderNamesAClientAsHeIsCalledNow)
{
    Put(*db, "Member", {{"MemberInternalNo", 11}, {"Name", "Ramesh Patl"}, {"PrintName", "Ramesh Patl"}});
    Enter({{"AppWith", "Client"}, {"MemberInternalNo", 11}, {"SendSMS", true}, {"MobileNo", "9800000001"}});
    Save();
    // Only Name is corrected; PrintName keeps the old spelling. The next message must read the
    // name afresh from the member.
    db->Run("update Member set Name = 'Ramesh Patil'");
    Change({{"Place", "Home"}});
    Save();
    EXPECT_EQ(server.Delivered().last(), "919800000001 Appintment with Ramesh Patil at Home on 10-03-2027 11:30 for Review");
}

TEST_P(Appointments, NameTheTelephoneThatTheClientHasNow)
{
    Put(*db, "Address", {{"AddressInternalNo", 1}, {"Phone1", "0253 216206"}, {"Phone2", "0253 216207"}});
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
    Put(*db, "Member", {{"MemberInternalNo", 11}, {"Name", "Ramesh Patil"}, {"PrintName", "Ramesh Patil"}, {"FamilyInternalNo", 1}});
    // Phone1 is left to be filled from the family's address. Phone2 is typed and differs from the
    // client's, so later changes to the address must leave it alone.
    Enter({{"AppWith", "Client"}, {"MemberInternalNo", 11}, {"Phone2", "9800000001"}});
    Save();
    RecordSet address(*db, "select * from Address", "Address");
    address.Open();
    // The number is taken away in between, to show that an empty one does not break the tie to the
    // address.
    for (const QVariant& number : {QVariant("0253 999999"), QVariant(), QVariant("0253 888888")}) {
        for (const char* phone : {"Phone1", "Phone2"}) address.At(0)[phone] = number;
        db->ApplyUpdatesInTransaction({&address});
        EXPECT_EQ(RowsOf(*db, "select Phone1, Phone2 from Appointment"), QStringList(number.toString() + "|9800000001"))
            << "He has typed the other one.";
    }

    for (const int family : {2, 3}) {
        Put(*db, "Address", {{"AddressInternalNo", family}, {"Phone1", "020 " + QString::number(family)}});
        Put(*db, "Family", {{"FamilyInternalNo", family}, {"Name", "Patil"}, {"AddressInternalNo", family}});
    }
    RecordSet member(*db, "select * from Member", "Member");
    member.Open();
    member.At(0)["FamilyInternalNo"] = 2;
    db->ApplyUpdatesInTransaction({&member});
    EXPECT_EQ(RowsOf(*db, "select Phone1, Phone2 from Appointment"), QStringList("020 2|9800000001")) << "He has moved to his son.";
    // Family 2 is merged into family 3, so the appointment takes the number of the address that
    // remains.
    ledger::spTransferFamily(*db, 2, 3, true);
    EXPECT_EQ(RowsOf(*db, "select Phone1, Phone2 from Appointment"), QStringList("020 3|9800000001"));
}

// "Reminder" on the home page notes his mobile.
TEST_P(Appointments, NameTheMobileThatTheClientHasNow)
{
    // Runs what CreateForContact prepares on the test's own module instead of opening a form.
    struct : FormFiller {
        bool Edit(const QString&, const QVariant&, const QString&, const Begin& begin) override
        {
            begin(*appointment);
            return true;
        }
        EntityModule* appointment;
    } screens;
    screens.appointment = &module;
    // Address 1 is the family's and address 2 becomes the office of member 11. Both start with the
    // same mobile.
    for (const int key : {1, 2}) Put(*db, "Address", {{"AddressInternalNo", key}, {"Cellular", "98220 12345"}});
    Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
    for (const auto& [member, name] : {std::pair(11, "Ramesh Patil"), {12, "Mohan Patil"}}) {
        Put(*db, "Member", {{"MemberInternalNo", member}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", 1}});
        Enter({});
        appointments::CreateForContact(screens, member, name, "98220 12345");
        Save();
    }
    Put(*db, "Client", {{"MemberInternalNo", 11}, {"OfficeAddressInternalNo", 2}});
    const auto correct = [&](int key, const QVariant& number) {
        RecordSet address(*db, "select * from Address where AddressInternalNo = :key", "Address");
        address.Open({{"key", key}});
        address.At(0)["Cellular"] = number;
        db->ApplyUpdatesInTransaction({&address});
        return RowsOf(*db, "select Phone1 from Appointment order by MemberInternalNo").join(", ");
    };
    // Member 11 keeps the noted number because his office address still has it. Member 12 has only
    // the family's address and follows the change.
    EXPECT_EQ(correct(1, "98220 54321"), "98220 12345, 98220 54321") << "Only one of them has a number of his own.";
    // Where two numbers are written together the first is taken, in full form with 91 before it. A
    // single number is copied as it is written.
    EXPECT_EQ(correct(2, "98220 99999/88888"), "919822099999, 98220 54321");
    EXPECT_EQ(correct(2, "98220 77777"), "98220 77777, 98220 54321");
    EXPECT_EQ(correct(2, QVariant()), ", 98220 54321");
}

TEST_P(Appointments, OneThatIsOverTakesANote)
{
    Enter({{"SendSMS", true}});
    Save();
    const ClockAt later(QDateTime(QDate(2027, 3, 11), QTime(9, 0)));
    // The objective is part of the message, but the appointment is over, so the note is saved and
    // nothing more is sent.
    Change({{"Objective", "Review, done"}});
    EXPECT_EQ(RefusalOf([&] { Save(); }), "");
    EXPECT_EQ(server.Sends().size(), 1);
    // Moving the time sets the reminder anew, for 12:30 on 9 March. That is already over on the
    // 11th, so the save is refused.
    Change({{"TimeOfDay", "12:30"}});
    EXPECT_EQ(RefusalOf([&] { Save(); }), "The alarm time is over, so no SMS can remind you");
}
