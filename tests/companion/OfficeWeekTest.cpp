/*
 * Plays a week of an insurance office day by day, on both database engines, and checks that no
 * message is lost or repeated when the gateway fails on one day and a confirmation is put off on
 * another. The fixture fills a book with one birthday and one premium for each day, and GatewayIs
 * notes what a reachable gateway has taken. The test sets the clock, posts the schedules, writes
 * one message by hand and collects the arrivals. The gateway and the answers must be set before
 * anything is posted.
 */
#include "communication/SmsDesk.h"
#include "communication/sms/SmsScreens.h"
#include "companion/Posting.h"
#include "companion/Schedule.h"
#include "fixtures/SampleTest.h"
#include "support/Answers.h"

using testing::ElementsAre;

// A made-up office from Monday to Sunday. On each day one client has his birthday, another premium falls due in a week, and the agent writes
// to a client himself. The companion starts every morning; its wishes go by themselves, its reminders are confirmed.
class OfficeWeek : public DatabaseTest {
protected:
    static inline const QDate monday{2026, 12, 28};
    static QString Mobile(int day) { return "980000000" + QString::number(day); }

    OfficeWeek()
    {
        for (int day = 0; day < 7; ++day) {
            const int key = day + 1;
            // The premium reminder goes seven days before the due date, so this one goes on the
            // day of the loop. For day 2 the premium is due on 6 January and its reminder goes on
            // 30 December.
            const QDate due = monday.addDays(day + 7);
            Put(*db, "Address", {{"AddressInternalNo", key}, {"Cellular", Mobile(day)}});
            Put(*db, "Family", {{"FamilyInternalNo", key}, {"AddressInternalNo", key}});
            Put(*db, "Member",
                {{"MemberInternalNo", key},
                 {"Name", "C" + QString::number(day)},
                 {"FamilyInternalNo", key},
                 {"ActualBirthDate", monday.addDays(day).addYears(-40)},
                 {"InUse", true}});
            Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", key}});
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", due.addYears(-3)}});
            Put(*db, "PolicyProposal",
                {{"PolicyPropInternalNo", key},
                 {"PolicyNo", "P" + QString::number(day)},
                 {"HolderInternalNo", key},
                 {"PlanInternalNo", 14},
                 {"Mode", "Y"},
                 {"PremiumPayiTerm", 20},
                 {"PolicyStatus", "I"},
                 {"LastUnPaidPremium", due},
                 {"SendPremiumDueReminderSMS", true}});
            Put(*db, "PremiumDue", {{"PremiumDueInternalNo", key}, {"PolicyPropInternalNo", key}, {"DueDate", due}, {"PremiumAmount", 1000}});
        }
    }
    void Schedule(const Values& values)
    {
        EntityModule module(*db, companion::SMSSchedule());
        module.FormRefresh();
        for (const auto& [column, value] : values) module.Set().Current().Set(column, value);
        module.FormSave();
    }
    void Write(int day)
    {
        EntityModule module(*db, sms::Compose());
        module.FormRefresh();
        module.Set().Current()["message"] = "Call me";
        const Row line = module.Set("Recipients").Add();
        line["Name"] = "C" + QString::number(day);
        line["Cellular"] = Mobile(day);
        module.FormSave();
    }
    // From now on the gateway takes all messages or refuses them. "0 call" has reached the client of Monday.
    void GatewayIs(bool up)
    {
        // Only SendSMS fails while the gateway is down; other requests still get their usual
        // answer. An arrival is noted as the last digit of the number and the third word of the
        // text, so "Dear C0, premium of" to the client of Monday becomes "0 premium".
        server.AnswerWith([this, up](const QString& request) {
            if (!request.contains("SendSMS")) return SmsServer::Usual(request);
            if (!up) return HttpServer::Answer{.status = 404};
            const QString text = SmsServer::ValueIn(request, "Message");    // "Dear C0, premium of", "Dear C0, many happy returns"
            for (const QString& number : SmsServer::ValueIn(request, "MobileNo").split(','))
                arrived << number.right(1) + ' ' + (text == "Call me" ? "call" : text.section(' ', 2, 2));
            return SmsServer::Usual(request);
        });
    }

    SmsServer server;
    Answers answers;
    FormFiller screens;
    QStringList arrived;
};
BOTH_ENGINES(OfficeWeek);

TEST_P(OfficeWeek, EachClientGetsEachMessageOnceThoughTheGatewayFailsOnTuesday)
{
    ClockAt start(QDateTime(monday, QTime(9, 30)));
    Schedule({{"Title", "Wishes"},
              {"Type", "W"},
              {"SQLStatementID", 2},
              {"SMSInternalNo", 2},
              {"DeliveryField", "Date"},
              {"ConfirmBeforeScheduling", false}});
    Schedule(
        {{"Title", "Premiums"}, {"Type", "P"}, {"SQLStatementID", 1}, {"SMSInternalNo", 225}, {"DeliveryField", "DueDate"}, {"DeliveryBefore", 7}});
    QStringList days, questions;
    for (int day = 0; day < 7; ++day) {
        const ClockAt morning(QDateTime(monday.addDays(day), QTime(9, 30)));
        GatewayIs(day != 1);
        answers.said.clear();
        // An empty filler leaves the premium run waiting, so "3 premium" arrives with the messages
        // of Friday.
        screens.fill = day == 3 ? nullptr : std::function([](EntityModule&) {});    // On Thursday he has no time to confirm.
        companion::PostSchedules(*db, screens);
        Write(day);
        // The two scheduled messages of Tuesday go after the question from PostSchedules, but the
        // one written by hand waits until the user sends it from the history.
        if (day == 2) Press(sms::SMSHistory(), "Send &Pending SMS", {}, screens, {{"dtprmStartDate", monday}, {"dtprmEndDate", Today()}});
        std::ranges::sort(arrived);
        days << std::exchange(arrived, {}).join(", ");
        questions += answers.said.filter("?");
    }
    EXPECT_THAT(days, ElementsAre("0 call, 0 many, 0 premium", "", "1 call, 1 many, 1 premium, 2 call, 2 many, 2 premium", "3 call, 3 many",
                                  "3 premium, 4 call, 4 many, 4 premium", "5 call, 5 many, 5 premium", "6 call, 6 many, 6 premium"));
    EXPECT_THAT(questions, ElementsAre("2 message(s) could not go out on their day, the first on 29/12/2026. Do you want to send them now?",
                                       "There are 1 SMS pending. Do you want to send them?"));
    // Three messages for each of seven clients make 21 rows. A message queued twice would show
    // here even if it had never gone out.
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 21);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is null"), 0);
    EXPECT_EQ(db->Int("select count(*) from SMSScheduleDetail where IsActive = 1"), 0);
}
