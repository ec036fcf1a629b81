/*
 * Follows SMS messages from the queue to their delivery, with a pretended gateway and a test
 * database. Messages become rows of SMSQueue; a sender marks a row with SentID, asks the gateway,
 * and leaves SentOn with a MessageID, or a Remark, behind. What is still unmarked waits for the
 * buttons of the history screen. The tests script the gateway's replies and the user's answers or
 * Cancel, then compare the requests received, the rows left and the words told to the user.
 * ClockAt moves the time where the age of a message matters.
 */
#include "communication/SmsDesk.h"
#include "communication/sms/SmsScreens.h"
#include "communication/sms/Subjects.h"
#include "communication/sms/TdmMobile.h"
#include "communication/sms/Templates.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include "support/Answers.h"
#include "support/Cells.h"
#include "support/Claims.h"
#include "support/Desk.h"
#include "support/Refusal.h"
#include "support/Relay.h"
#include "support/TestDatabase.h"
#include <QScopedValueRollback>
#include <QThread>

using namespace sms;
using namespace testing;

// GoogleTest builds a new object for each test, so server, answers and screens start afresh. A
// test that needs a cleverer user declares a struct derived from Answers, which then hears the
// questions in place of the member.
class SmsQueue : public DatabaseTest {
protected:
    // The numbers count up from 9800000000, so two calls with the same text give doubles, and
    // calls with different texts reach the same people. The gateway gets the numbers with 91 in
    // front.
    static std::vector<sms::Message> Messages(int count, const QString& text = "Hello")
    {
        std::vector<sms::Message> messages;
        for (int i = 0; i < count; ++i) messages.push_back({text, "Asha", QString::number(9'800'000'000 + i)});
        return messages;
    }
    Outcome Send(ServiceType service = Promotional) { return SendQueue(*db, Gateway(NewGateway), service); }
    // The messages are given twice: the constructor asks the gateway what credit it can use for
    // them, and Send then queues and sends just these, leaving older rows alone.
    Outcome SendNow(const std::vector<sms::Message>& messages) { return TdmMobile(*db, messages).Send(messages); }
    QString Remark() { return db->Value("select Remark from SMSQueue order by SMSID").toString(); }
    void PressInHistory(const QString& caption)
    {
        Press(SMSHistory(), caption, {}, screens, {{"dtprmStartDate", Today().addDays(-20)}, {"dtprmEndDate", Today()}});
    }

    // A policy in force, "P1" for the key 1, on which the premiums of these days are unpaid.
    void PutPolicy(int key, int plan, const char* mode, const std::vector<QDate>& dues, int premium)
    {
        // One key serves as transaction, policy and holder, so a test can name a client and his
        // policy alike. dues must hold at least one date, the earliest first: dues[0] becomes
        // LastUnPaidPremium, and the policy starts five years before it. A premium is unpaid while
        // AdjustAmount is 0; the tests pay it by raising that to PremiumAmount.
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", dues[0].addYears(-5)}});
        Put(*db, "PolicyProposal",
            {{"PolicyPropInternalNo", key},
             {"PolicyNo", "P" + QString::number(key)},
             {"HolderInternalNo", key},
             {"PlanInternalNo", plan},
             {"Term", 20},
             {"PremiumPayiTerm", 20},
             {"Mode", mode},
             {"PolicyStatus", "I"},
             {"LastUnPaidPremium", dues[0]}});
        for (int number = 0; const QDate due : dues)
            Put(*db, "PremiumDue",
                {{"PolicyPropInternalNo", key},
                 {"PremiumDueInternalNo", ++number},
                 {"DueDate", due},
                 {"PremiumAmount", premium},
                 {"AdjustAmount", 0}});
    }

    SmsServer server;
    Answers answers;
    FormFiller screens;
};
BOTH_ENGINES(SmsQueue);

TEST_P(SmsQueue, EqualTextsGoInBatchesAndADoubleGoesOnce)
{
    // 120 numbers get "Hello", the first of them twice, and "hello" is another text. That makes
    // 122 rows but 121 messages, in requests of 51 + 51 + 18 and 1.
    QueueMessages(*db, Messages(120));
    QueueMessages(*db, Messages(1));
    QueueMessages(*db, Messages(1, "hello"));
    EXPECT_EQ(Send().sent, 121);
    std::vector<qsizetype> sizes;
    for (const QString& request : server.Sends()) sizes.push_back(SmsServer::ValueIn(request, "MobileNo").count(',') + 1);
    EXPECT_THAT(sizes, ElementsAre(51, 51, 18, 1));
    // The double did not go by itself, yet its row is marked as sent with the same MessageID. Left
    // unmarked, it would go out with the next sending.
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is not null and Remark is null and MessageID = 'id' || MobileNo"), 122);
}

TEST_P(SmsQueue, TwoProgramsWorkOneQueueAndEachNumberGetsOneMessage)
{
    for (int text = 0; text < 40; ++text) QueueMessages(*db, Messages(5, QString::number(text)));
    db.Close();
    // Each desk opens its own connection inside work, so the two share the stored queue but no
    // connection, as two programs would.
    const auto work = [&] { SendQueue(*db.Connect(), Gateway(NewGateway), Promotional); };
    Desk first(work), second(work);
    ASSERT_TRUE(first.Finished() && second.Finished());
    // An entry is a number with its text: 5 numbers * 40 texts = 200 different ones. A duplicate
    // would mean that both desks sent the same message, and fewer than 200 that one was lost.
    QStringList delivered = server.Delivered();
    EXPECT_EQ(delivered.size(), 200);
    EXPECT_EQ(delivered.removeDuplicates(), 0);
}

TEST_P(SmsQueue, WhatMayHaveGoneOutIsSentAgainOnlyAfterAQuestion)
{
    // Hang gives no answer, so this limit decides how long the test waits. The former limit
    // returns at the end of the scope.
    const QScopedValueRollback impatient(Gateway::timeLimit, std::chrono::milliseconds(1500));
    using Answer = HttpServer::Answer;
    // In each case the gateway may have taken the message before its answer was lost or garbled.
    // So it counts neither as sent nor as failed, and must not go again unasked.
    for (const Answer& answer : {Answer{.kind = Answer::Drop}, Answer{.kind = Answer::Hang}, Answer{.status = 502}, Answer{"<html>Wait</html>"}}) {
        db->Run("delete from SMSQueue");
        // Sends adds up over the loop, so each round compares with its own start. It stays at one
        // through the early press and the No, and the Yes makes it two.
        const qsizetype before = server.Sends().size();
        server.OnSend(answer);
        answers.said.clear();
        SendNow(Messages(1)).Tell("Success");
        EXPECT_THAT(answers.said, ElementsAre(Truly([](const QString& said) { return said.startsWith("1 message(s) may have been sent"); })));
        server.AnswerWith(SmsServer::Usual);
        PressInHistory("Send &Pending SMS");    // Too early even for the question.
        const ClockAt later(Now().addSecs(7 * 60));
        answers.yes = false;
        PressInHistory("Send &Pending SMS");
        EXPECT_EQ(server.Sends().size(), before + 1);
        answers.yes = true;
        PressInHistory("Send &Pending SMS");
        EXPECT_EQ(server.Sends().size(), before + 2);
        EXPECT_EQ(answers.said.last(), "Message Sent Successfully");
    }
}

TEST_P(SmsQueue, WhatCertainlyFailedGoesNextTime)
{
    QueueMessages(*db, Messages(2));
    // Nothing can have gone out through a dead host, so this failure is certain, and the plain
    // Send below may repeat both messages without a question.
    SetSetting("SMSHost24x7", HttpServer::DeadHost());
    EXPECT_EQ(Send().failed, 2);
    SetSetting("SMSHost24x7", server.Host());
    // One reply can hold two results: the first number is blocked, the second message has gone
    // out.
    server.OnSend({"BLOCKED:919800000000 MsgID:7:919800000001"});
    Send().Tell("Success");
    EXPECT_EQ(answers.said, QStringList{"1 message(s) could not be sent and wait in the SMS queue\n1 message(s) went out\nMobile No is blocked"});
    EXPECT_THAT(Remark().toStdString(), MatchesRegex("Failed to send on '.*'. Mobile No is blocked"));
    {
        // The remark is stored in English with a varying part inside and translated when shown, so
        // Tr has to recognise the sentence around that part.
        const InLanguage hindi("HIN");
        EXPECT_THAT(Tr(Remark()).toStdString(), MatchesRegex("'.*' को नहीं भेजा जा सका। मोबाइल नंबर अवरुद्ध है"));
    }
    server.AnswerWith(SmsServer::Usual);
    EXPECT_EQ(Send().sent, 1);
    EXPECT_EQ(server.Delivered().last(), "919800000000 Hello");
}

TEST_P(SmsQueue, AFailureHalfWayTellsWhatWentOutAndWhatWaits)
{
    // C would be answered as usual, so its absence among the sent shows that the run stops at the
    // 404 of B. The 2 of A are out, while B and the 2 of C count as failed and keep an empty
    // SentID, which lets them wait.
    server.AnswerWith([](const QString& request) {
        return SmsServer::ValueIn(request, "Message") == "B" ? HttpServer::Answer{.status = 404} : SmsServer::Usual(request);
    });
    QueueMessages(*db, Messages(2, "A"));
    QueueMessages(*db, Messages(1, "B"));
    QueueMessages(*db, Messages(2, "C"));
    const Outcome outcome = Send();
    EXPECT_EQ(std::pair(outcome.sent, outcome.failed), std::pair(2, 3));
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentID is null"), 3);
}

TEST_P(SmsQueue, OnlyItsOwnMessagesGoAndACancelTakesThemBack)
{
    QueueMessages(*db, Messages(3, "Earlier"));
    std::vector<sms::Message> messages;
    for (const char* text : {"A", "B", "C"}) messages.push_back(Messages(1, text)[0]);
    answers.cancelAt = 30;    // after the first of three requests
    // After the first of three requests the progress is about 33, past the 30 of cancelAt. So A is
    // out, and B and C are taken back.
    SendNow(messages).Tell("Success");
    EXPECT_EQ(answers.said, QStringList{"2 message(s) were not sent, since you cancelled\n1 message(s) went out"});
    answers.cancelAt = 100;
    EXPECT_EQ(SendNow(Messages(1, "D")).sent, 1);
    EXPECT_EQ(server.Delivered(), QStringList({"919800000000 A", "919800000000 D"}));
    PressInHistory("Send &Pending SMS");
    EXPECT_EQ(answers.said.mid(1), QStringList({"There are 3 SMS pending. Do you want to send them?", "Message Sent Successfully"}));
    EXPECT_EQ(server.Delivered().size(), 5);
    // B and C stay as rows with a remark, but no longer count as pending: the question above spoke
    // of the 3 earlier ones alone.
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is null and Remark = 'It was not sent, since the sending was cancelled'"), 2);
}

TEST_P(SmsQueue, ACancelIsHeardWhileTheFirstMessageIsUnderWay)
{
    for (const int status : {200, 502}) {
        struct : Answers {
            // Cancels at the first report of progress during a send and stays cancelled, since
            // hasCancelled feeds back into itself. The flags are atomic because the handler below
            // waits on them while the sender reports its progress.
            bool ShowProgress(const QString&, int, bool) override { return !(hasCancelled = hasCancelled || isUnderWay); }
            std::atomic<bool> isUnderWay = false, hasCancelled = false;
        } user;
        server.AnswerWith([&](const QString& request) {
            user.isUnderWay = request.contains("SendSMS");
            // Holds the reply back until the Cancel is heard, for at most 100 * 20 ms = 2 s. A
            // sender that reported only between requests would find isUnderWay cleared again, and
            // the Cancel would not come at all.
            for (int wait = 0; user.isUnderWay && !user.hasCancelled && wait < 100; ++wait) QThread::msleep(20);
            HttpServer::Answer answer = SmsServer::Usual(request);
            // exchange reads and clears the flag in one step, so the status falls on this send
            // alone. With 502 it is open whether A went out, but B must be taken back either way.
            if (user.isUnderWay.exchange(false)) answer.status = status;
            return answer;
        });
        std::vector<sms::Message> messages;
        for (const char* text : {"A", "B"}) messages.push_back(Messages(1, text)[0]);
        SendNow(messages).Tell("Success");
        EXPECT_THAT(user.said.value(0).toStdString(), HasSubstr("1 message(s) were not sent, since you cancelled")) << status;

        user.hasCancelled = false;
        // C is cancelled during its only request, so none of the unscheduled messages is left to
        // take back. The Cancel must still keep the scheduled one from being handed to the
        // gateway.
        QueueMessages(*db, {{.text = "Later", .mobile = "9800000009", .schedule = 1, .scheduleOn = Now().addDays(1)}, Messages(1, "C")[0]});
        PressInHistory("Send &Pending SMS");
        EXPECT_THAT(server.Delivered().filter("Later"), IsEmpty()) << "though nothing was left of the others";
    }
}

TEST_P(SmsQueue, WhoSendsHearsWhatAnotherDeskHasDeletedMeanwhile)
{
    struct : Answers {
        bool ShowProgress(const QString&, int percent, bool) override
        {
            // Stands for the other desk. A has its SentID by now and is spared; B and C vanish
            // before their turn, and the sender has to count them instead of passing them over in
            // silence.
            if (percent >= 30) Db().Run("delete from SMSQueue where SentID is null");    // after the first of three requests
            return true;
        }
    } user;
    std::vector<sms::Message> messages;
    for (const char* text : {"A", "B", "C"}) messages.push_back(Messages(1, text)[0]);
    SendNow(messages).Tell("Success");
    EXPECT_EQ(user.said, QStringList{"2 message(s) were not sent, since they were deleted meanwhile\n1 message(s) went out"});
}

TEST_P(SmsQueue, AfterACancelOnlyWhatHasFailedWaits)
{
    // A is refused for certain in the same run that is cancelled. A keeps an empty SentID and
    // waits for another try, while B and C, which the user took back, do not.
    server.OnSend({"INVALID SENDERID"});
    std::vector<sms::Message> messages;
    for (const char* text : {"A", "B", "C"}) messages.push_back(Messages(1, text)[0]);
    answers.cancelAt = 30;    // after the first of three requests
    SendNow(messages).Tell("Success");
    EXPECT_EQ(answers.said, QStringList{"1 message(s) could not be sent and wait in the SMS queue\n2 message(s) were not sent, since you cancelled\n"
                                        "Invalid SenderID"});
    EXPECT_EQ(RowsOf(*db, "select Message from SMSQueue where SentID is null"), QStringList{"A"});

    QueueMessages(*db, {{.text = "Later", .mobile = "9800000009", .schedule = 1, .scheduleOn = Now().addDays(1)}, Messages(1, "D")[0]});
    // cancelAt is still 30, so this press is cancelled on its way as well.
    PressInHistory("Send &Pending SMS");
    EXPECT_THAT(server.Delivered().filter("Later"), IsEmpty()) << "a Cancel is one for the scheduled messages, too";
}

TEST_P(SmsQueue, AGatewayThatDoesNotAnswerIsAskedOnceAndCanBeGivenUp)
{
    const QScopedValueRollback impatient(Gateway::timeLimit, std::chrono::milliseconds(300));
    server.Always({.kind = HttpServer::Answer::Hang});
    EXPECT_FALSE(TdmMobile(*db, Messages(1)).IsUsable());
    // After one timeout the constructor must not go on to ask about other kinds of credit, or the
    // user would wait out the limit for each of them.
    EXPECT_EQ(server.Requests().size(), 1);
    answers.cancelAt = 0;
    // With a limit of a minute, a quick end can come only from the Cancel at 0 and not from the
    // time limit.
    const QScopedValueRollback patient(Gateway::timeLimit, std::chrono::milliseconds(60'000));
    EXPECT_THROW(TdmMobile(*db, Messages(1)), Abort);
}

TEST_P(SmsQueue, CreditForRegisteredTextsSendsThoseAndTheOthersWait)
{
    Put(*db, "SMS", {{"SMSInternalNo", 900}, {"Message", "Dear {Name}, registered"}, {"IsTemplate", true}});
    // There is credit for registered texts alone. The first message fits the template with Asha in
    // place of {Name} and goes; the second fits none and has to wait.
    server.AnswerWith([](const QString& request) {
        if (SmsServer::ValueIn(request, "ServiceName") == "TEMPLATE_BASED") return SmsServer::Usual(request);
        return HttpServer::Answer{request.contains("BalanceCheck") ? "Balance:0" : "INSUFFICIENT_CREDIT"};
    });
    SendNow({{"Dear Asha, registered", "Asha", "9800000001"}, {"Something else", "Ravi", "9800000002"}}).Tell({});
    EXPECT_EQ(RowsOf(*db, "select Message from SMSQueue where SentOn is not null"), QStringList{"Dear Asha, registered"});
    EXPECT_THAT(answers.said.value(0).toStdString(), StartsWith("1 message(s) could not be sent and wait"));
}

TEST_P(SmsQueue, ADeletedMessageIsTakenBackAtTheGatewayOrStays)
{
    EntityModule history(*db, SMSHistory());
    // Deletes the newest message through the screen and gives back the words of the refusal, or an
    // empty text if it went well. With refuses set, the gateway declines to withdraw the message.
    const auto remove = [&](bool refuses) {
        server.AnswerWith([refuses](const QString& request) {
            return refuses && request.contains("DeleteSchedule") ? HttpServer::Answer{"Too late"} : SmsServer::Usual(request);
        });
        history.FormShowRecord(db->Value("select max(SMSID) from SMSQueue"));
        return RefusalOf([&] { history.FormDelete(); });
    };
    QueueMessages(*db, {{.text = "Later", .mobile = "9800000001", .schedule = 1, .scheduleOn = Now().addDays(1)}});
    // Once handed over, the message lies at the gateway with SentOn set and could come even if its
    // row were gone. So the row may go only after the gateway has withdrawn the message.
    UploadScheduledQueue(*db);
    EXPECT_EQ(remove(true), "The gateway did not withdraw this message, so it may still come");
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where SentOn is not null"), 1);
    EXPECT_EQ(remove(false), "");
    EXPECT_EQ(server.Requests().filter("DeleteSchedule").size(), 2);
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 0);

    for (const char* text : {"A", "B", "C"})
        QueueMessages(*db, {{.text = text, .mobile = "9800000001", .schedule = 1, .scheduleOn = Now().addDays(1)}});
    UploadScheduledQueue(*db);
    answers.cancelAt = 30;    // after the first of three requests
    // The Cancel ends the run after one withdrawal, and the result must still account for all
    // three: one deleted, two kept.
    const Cancelled some = CancelScheduled(*db, {});
    EXPECT_EQ(std::pair(some.deleted, some.kept.size()), std::pair(1, qsizetype(2))) << "who goes on must hear what has gone";
}

TEST_P(SmsQueue, CreditIsAskedForTheKindThatGoes)
{
    const HttpServer status({"919800000000:OPTIN"});
    Put(*db, "SMS", {{"SMSInternalNo", 900}, {"Message", "Dear {Name}, registered"}, {"IsTemplate", true}});
    // credit names the kinds that have any; the others count as 0. service is the kind that should
    // carry the text, empty where nothing may go.
    struct Case {
        QString text;
        const char* statusHost;    // "" none, "up", "down"
        QHash<QString, int> credit;
        QString service;
    };
    const QString promotional = "PROMOTIONAL_HIGH", optedIn = "OPTIN_OPTOUT", registered = "TEMPLATE_BASED";
    // Credit for registered texts serves only what fits a template, so "Hello" cannot use it,
    // while a registered text falls back on promotional credit. Where both other kinds have 1 and
    // the status host answers, the opted-in kind is preferred. Where just one of them has credit,
    // it serves whether the host is up, down or not set.
    for (const Case& c : {Case{"Hello", "", {{promotional, 4000}}, promotional},
                          {"Hello", "up", {{promotional, 4000}}, promotional},
                          {"Hello", "up", {{promotional, 1}, {optedIn, 1}}, optedIn},
                          {"Hello", "down", {{promotional, 4000}}, promotional},
                          {"Hello", "down", {{optedIn, 9}}, optedIn},
                          {"Hello", "", {{registered, 9}}, ""},
                          {"Dear Asha, registered", "", {{registered, 9}}, registered},
                          {"Dear Asha, registered", "", {{promotional, 4000}}, promotional}}) {
        // The QString makes this a comparison of texts; two const char* would be compared by their
        // addresses.
        SetSetting("NumberStatusHost", c.statusHost == QString("up") ? status.Host() : *c.statusHost ? HttpServer::DeadHost() : "");
        QString went;
        server.AnswerWith([&](const QString& request) {
            const int credit = c.credit.value(SmsServer::ValueIn(request, "ServiceName"));
            if (request.contains("BalanceCheck")) return HttpServer::Answer{"Balance:" + QByteArray::number(credit)};
            // A send is held to the same credit as the balance, so a wrong choice of kind leaves
            // went empty and shows up below.
            if (!credit) return HttpServer::Answer{"INSUFFICIENT_CREDIT"};
            went += SmsServer::ValueIn(request, "ServiceName");
            return SmsServer::Usual(request);
        });
        const TdmMobile mobile(*db, QStringList{c.text});
        if (mobile.IsUsable()) mobile.Send(Messages(1, c.text));
        EXPECT_EQ(went, c.service) << qPrintable(c.text) << c.statusHost;
    }
}

TEST_P(SmsQueue, AMessageThatNoSmsHoldsIsRefusedAndNeverCut)
{
    // 500 is the longest text that fits. At 501 the sender is told at once, with the client's name
    // and the length.
    for (const int length : {500, 501})
        EXPECT_EQ(RefusalOf([&] { SendNow(Messages(1, QString(length, 'a'))); }),
                  length > 500 ? "The message for Asha has 501 characters, and an SMS holds 500" : "");
    // Here the text is already in the queue when its length is noticed, so it stays unsent with a
    // remark. Delivered shows the 500 letters "a" from above and no "b", neither whole nor cut.
    QueueMessages(*db, Messages(1, QString(501, 'b')));    // as a schedule does, whose fields make the text longer
    Send();
    EXPECT_EQ(server.Delivered(), QStringList{"919800000000 " + QString(500, 'a')});
    EXPECT_EQ(db->Int("select count(*) from SMSQueue where Remark = 'It was not sent, since it has 501 characters and an SMS holds 500'"), 1);
}

TEST_P(SmsQueue, HindiAndThePasswordArriveWholeAndThePasswordShowsNowhere)
{
    const QTemporaryDir folder;
    SetSetting("ErrorLogFileName", folder.filePath("sms.log"));
    const QString text = "नमस्ते, प्रीमियम ₹500 & #1?";
    // The reply of the gateway repeats the password, and replies find their way into remarks, log
    // and messages. Masking the request alone would therefore not be enough.
    server.OnSend({("Unknown request of " + SmsServer::password).toUtf8()});
    SendNow(Messages(1, text)).Tell({});
    EXPECT_EQ(SmsServer::ValueIn(server.Sends().value(0), "Message"), text);
    EXPECT_EQ(SmsServer::ValueIn(server.Sends().value(0), "Password"), SmsServer::password);
    server.Always({("Wrong: " + SmsServer::password).toUtf8()});
    const QString refusal = TdmMobile(*db, QStringList{text}).Problem();
    QFile log(folder.filePath("sms.log"));
    ASSERT_TRUE(log.open(QIODevice::ReadOnly));
    const QString logged = QString::fromUtf8(log.readAll());
    EXPECT_THAT(logged.toStdString(), AllOf(HasSubstr("EmailID=*****&Password=*****"), HasSubstr("Unable to Retrieve Balance")));
    // An empty text holds no password either, so each one must also have some content for the
    // check to mean anything. The password is looked for as it was typed and with & written as
    // %26, as a request carries it.
    for (const QString& shown : {logged, refusal, Remark(), answers.said.join(' '), Setting("SMSPassword24x7")})
        EXPECT_THAT(shown.toStdString(), AllOf(Not(IsEmpty()), Not(HasSubstr("p&ss")), Not(HasSubstr("p%26ss"))));
}

TEST_P(SmsQueue, TheOldGatewayComesFirstAndItsBalanceIsTheLimit)
{
    HttpServer older;
    // Limit 10 less Used 1 leaves 9, so ten messages are too many. The refusal comes before
    // anything is stored, hence the empty queue.
    older.AnswerWith([](const QString& request) { return HttpServer::Answer{request.contains("Credit") ? "Limit='10' Used='1'" : "MessageSent"}; });
    SetSetting("SMSHost", older.Host());
    SetSetting("SMSUserName", "me");
    SetSetting("SMSPassword", Seal("a&b"));
    const TdmMobile mobile(*db, Messages(10));
    EXPECT_EQ(RefusalOf([&] { mobile.Send(Messages(10)); }), "You are sending message to 10 person(s) but current balance in your account is 9");
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 0);
    // The seven digits of B are no mobile number, so he is skipped, which counts neither as sent
    // nor as failed.
    const Outcome outcome = mobile.Send({{"Hi", "A", "9800000001"}, {"Hi", "B", "2345678"}});
    EXPECT_EQ(std::pair(outcome.sent, outcome.skipped), std::pair(1, 1));
    // The & in the password has to travel as %26, or it would end the field and start another. The
    // new gateway gets no request at all while the old one is in use.
    EXPECT_EQ(older.Requests().last(),
              "/SendSMS.aspx?UserName=me&Password=a%26b&MobileNo=919800000001&SenderID=Tvenka&CDMAHeader=91999999999&Message=Hi");
    EXPECT_THAT(server.Requests(), IsEmpty());
}

TEST_P(SmsQueue, WhoHasOptedOutGetsNothing)
{
    // Equal texts share a batch, so the one who opted out has to be picked out of it while the
    // other still gets his message.
    const HttpServer status({"919800000000:OPTOUT,919800000001:OPTIN"});
    SetSetting("NumberStatusHost", status.Host());
    QueueMessages(*db, Messages(2));
    EXPECT_EQ(Send(OptedIn).failed, 1);
    EXPECT_EQ(server.Delivered(), QStringList{"919800000001 Hello"});
    EXPECT_EQ(SmsServer::ValueIn(server.Sends().value(0), "ServiceName"), "OPTIN_OPTOUT");
    EXPECT_EQ(Remark(), "Cannot send sms. Mobile no. is OptedOut");
}

TEST_P(SmsQueue, TheHistoryFetchesTheStatusOfThreeDaysAndDeletesWhatWaits)
{
    {
        // The block ends the changed clock, so "New" is sent today.
        const ClockAt earlier(Now().addDays(-4));
        SendNow(Messages(1, "Old"));
    }
    SendNow(Messages(1, "New"));
    server.Always({"91:id:DELIVRD:3/7/2024 5:04:09 PM"});
    PressInHistory("SMS Stat&us");
    // "Old" is four days old and beyond the reach of the status, so the single request is for
    // "New".
    EXPECT_EQ(server.Requests().filter("GetReport").size(), 1);
    const auto delivered = [&] { return db->Date("select StatusDate from SMSQueue where Message = 'New' and Status = 'DELIVRD'"); };
    // The gateway writes the month first: 3/7/2024 is 7 March.
    EXPECT_EQ(delivered(), QDate(2024, 3, 7));
    // An empty answer, an error and a date that cannot be read are no reports and must leave the
    // stored status alone. The query asks for DELIVRD too, so a FAILED written over it would show.
    for (const char* noReport : {"", "Invalid Login", "91:id:FAILED:soon"}) {
        server.Always({noReport});
        PressInHistory("SMS Stat&us");
        EXPECT_EQ(delivered(), QDate(2024, 3, 7)) << noReport;
    }
    answers.said.clear();

    // What remains is "New", already sent. It is the 1 row counted at the end, which the button
    // has to spare.
    db->Run("delete from SMSQueue where Message = 'Old'");
    QueueMessages(*db, Messages(2));
    PressInHistory("De&lete Pending SMS");
    EXPECT_EQ(answers.said,
              QStringList({"There are 2 SMS pending. Are you sure you want to delete all of them.", "Pending SMS Deleted successfully"}));
    EXPECT_EQ(db->Int("select count(*) from SMSQueue"), 1);
}

// Another desk queues messages while the question stands open, and has begun to send one.
TEST_P(SmsQueue, OnlyTheMessagesAskedAboutAreDeleted)
{
    struct : Answers {
        bool Yes(const QString& question) override
        {
            // Runs after the messages were counted and before they are deleted, where deleting
            // whatever waits would take too much. meanwhile must be set before the button is
            // pressed, as calling an empty std::function throws.
            meanwhile();
            return Answers::Yes(question);
        }
        std::function<void()> meanwhile;
    } user;
    user.meanwhile = [&] {
        QueueMessages(*db, Messages(3, "New"));
        // The lowest SMSID is the first "Old", now marked as just taken by a sender. Of the five
        // rows only the second "Old" may be deleted.
        db->Run("update SMSQueue set SentID = :now where SMSID = (select min(SMSID) from SMSQueue)", {{"now", SentLately() + 5}});
    };
    QueueMessages(*db, Messages(2, "Old"));
    PressInHistory("De&lete Pending SMS");
    EXPECT_EQ(RowsOf(*db, "select Message, count(*) from SMSQueue group by Message order by Message"), QStringList({"New|3", "Old|1"}));
}

TEST_P(SmsQueue, WhatFailedOnTheLastDayOfAMonthIsNotForgottenOnTheNext)
{
    QueueMessages(*db, Messages(2));
    // addMonths keeps to the following month even from a 31st, so on whatever day the test runs,
    // the two messages belong to the month before.
    const ClockAt next(QDateTime(Today().addMonths(1), QTime(9, 0)));
    PressInHistory("Send &Pending SMS");
    EXPECT_THAT(answers.said, ElementsAre("No SMS Pending in this month, but 2 in others"));
}

TEST_P(SmsQueue, WhatHasWaitedAsksNobodyForWhatHePaidMeanwhile)
{
    const QDate due = Today().addDays(-3);
    std::vector<sms::Message> messages = Messages(6);
    for (int key = 1; key <= 4; ++key) {    // paid, owing, dead, and paid of another insurer
        sms::Message& message = messages[size_t(key)];
        message.text = QString::number(key);
        message.member = key;
        // The subject ties a message to what it asks for, and is checked against the book before
        // sending. messages[0] has none and goes in any case.
        message.subject = AboutPremium(key, due);
        if (key == 4) {
            Put(*db, "OtherPolicy", {{"OtherPolicyInternalNo", key}, {"PolicyNo", "P4"}});
            Put(*db, "OtherPolicyPremium",
                {{"OtherPolicyPremiumInternalNo", key}, {"OtherPolicyInternalNo", key}, {"DueDate", due}, {"OtherPremiumDepositInternalNo", 9}});
            continue;
        }
        PutPolicy(key, 14, "Y", {due}, 100);
    }
    db->Run("update PremiumDue set AdjustAmount = PremiumAmount where PolicyPropInternalNo = 1");
    Put(*db, "Member", {{"MemberInternalNo", 3}});
    PutClaim(*db, 30, 3, "DT", Today());
    Put(*db, "SMSSchedule", {{"SMSScheduleID", 7}, {"Type", "P"}});
    Put(*db, "SMSSchedule", {{"SMSScheduleID", 8}, {"Type", "L"}});
    messages[5].text = "interest";
    // Policy 2 has no loan, so no interest can be owed on it.
    messages[5].subject = AboutInterest(2, due);
    for (const auto& [key, schedule] : {std::pair{1, 7}, {2, 7}, {2, 8}}) {    // The second owes a premium, and no interest.
        messages.push_back({.text = "s" + QString::number(key), .mobile = messages[size_t(key)].mobile, .member = key, .schedule = schedule});
        messages.back().scheduleOn = messages.back().lastDateToSchedule = Now().addDays(1);
        // arg replaces both %1, so client and policy get the same key, followed by the due date.
        // Whether premium or interest is meant comes from the schedule's Type, P or L.
        messages.back().subject = QString("%1 %1 ").arg(key) + due.toString(Qt::ISODate);
    }
    QueueMessages(*db, messages);
    PressInHistory("Send &Pending SMS");
    EXPECT_THAT(server.Delivered(), UnorderedElementsAre("919800000000 Hello", "919800000002 2", "919800000002 s2"));
    // The six are 1, 3, 4, "interest", "s1" and the "s2" of schedule 8; the other three of the
    // nine went out.
    EXPECT_EQ(answers.said.value(0), "6 message(s) were left out, since the client has paid or died meanwhile");
}

// Each client has two policies and a loan. One message asks him for three monthly premiums of the first, one of the second, and another for interest.
// A third tells the terms of the first policy.
TEST_P(SmsQueue, WhatHasWaitedIsOutOfDateWhereOnlyAPartWasPaidOrTheBookWasPutRight)
{
    const QDate due = Today().addMonths(-2);
    // settled needs all that a message asks for to be paid. If a part is still owed, or a policy
    // number, premium or interest has changed, the words no longer fit and the message is
    // outdated. A payment outdates the terms of its policy too, but a changed PremiumDue or a
    // change to the second policy does not.
    const char *goes = "sent", *settled = "It was not sent, since the client has paid or died meanwhile",
               *outdated = "It was not sent, since its amount or date is out of date";
    const QString pay = "update PremiumDue set AdjustAmount = PremiumAmount where PolicyPropInternalNo ";
    // Each row gives a change to the book and the fate of the messages about premiums, interest
    // and terms. Both keys are bound to each statement, so one that needs a single key names the
    // other in a condition that always holds, such as :one > 0.
    const std::vector<std::tuple<QString, QString, QString, QString>> cases{
        {"", goes, goes, goes},
        {pay + "in (:one, :two)", settled, goes, outdated},
        {pay + "= :two and :one > 0", outdated, goes, goes},
        {pay + "= :one and PremiumDueInternalNo = 1 and :two > 0", outdated, goes, outdated},
        {"update PolicyProposal set PolicyNo = PolicyNo || '0' where PolicyPropInternalNo = :two and :one > 0", outdated, outdated, goes},
        {"update PremiumDue set PremiumAmount = 120 where PolicyPropInternalNo = :one and :two > 0", outdated, goes, goes},
        {"update LoanInterestDue set Amount = 60 where LoanInternalNo = :two and :one > 0", goes, outdated, goes},
        {"update LoanInterestDue set InterestPaymentInternalNo = 9 where LoanInternalNo = :two and :one > 0", goes, settled, goes}};
    QStringList expected;
    for (int one = 1; const auto& [meanwhile, premiums, interest, terms] : cases) {
        const int two = one + 1;
        PutPolicy(one, 14, "M", {due, due.addMonths(1), due.addMonths(2)}, 100);
        PutPolicy(two, 14, "M", {due}, 100);
        Put(*db, "Loan", {{"LoanInternalNo", two}, {"PolicyPropInternalNo", two}, {"Amount", 1'000}});
        Put(*db, "LoanInterestDue", {{"LoanInterestDueInternalNo", two}, {"LoanInternalNo", two}, {"DueDate", due}, {"Amount", 50}});
        const QString first = "P" + QString::number(one), second = "P" + QString::number(two);
        // A line break parts the subjects of a message about two policies. "terms" is the same
        // text to the same number in each case, yet each row has to be judged by its own subject.
        QueueMessages(*db, {{.text = first, .mobile = "9800000001", .subject = AboutPremium(one, due) + '\n' + AboutPremium(two, due)},
                            {.text = second, .mobile = "9800000001", .subject = AboutInterest(two, due)},
                            {.text = "terms", .mobile = "9800000001", .subject = AboutPolicy(one)}});
        if (!meanwhile.isEmpty()) db->Run(meanwhile, {{"one", one}, {"two", two}});
        expected << first + '|' + premiums << second + '|' + interest << "terms|" + terms;
        one += 2;
    }
    PressInHistory("Send &Pending SMS");
    // Sorted by SMSID, the rows come in the order of queueing, three to a case, as expected was
    // filled.
    EXPECT_EQ(RowsOf(*db, "select Message, case when SentOn is not null then 'sent' else Remark end from SMSQueue order by SMSID"), expected);
}

// Other insurers' policies may have no number, or the same one. Messages of former versions name no key.
TEST_P(SmsQueue, WhatHasWaitedIsAboutThePolicyThatItWasWrittenFor)
{
    const QDate due = Today().addDays(-3);
    QStringList expected;
    for (int key = 1; const auto& [number, isPaid] : {std::pair{"", true}, {"", false}, {"7", true}, {"7", false}}) {
        // Keys 1 and 2 have a null number, 3 and 4 share the number 7, and the first of each pair
        // is paid. A search by number would mix them up, so the key has to decide: "other 2" and
        // "other 4" go.
        Put(*db, "OtherPolicy", {{"OtherPolicyInternalNo", key}, {"PolicyNo", *number ? QVariant(number) : QVariant()}});
        Put(*db, "OtherPolicyPremium", {{"OtherPolicyPremiumInternalNo", key}, {"OtherPolicyInternalNo", key}, {"DueDate", due}, {"Premium", 100}});
        const QString text = "other " + QString::number(key);
        QueueMessages(*db, {{.text = text, .mobile = "9800000001", .subject = AboutPremium(key, due)}});
        if (isPaid) db->Run("update OtherPolicyPremium set OtherPremiumDepositInternalNo = 9 where OtherPolicyInternalNo = :key", {{"key", key}});
        if (!isPaid) expected << "919800000001 " + text;
        ++key;
    }
    struct Former {
        const char *kind, *sum;
        bool isPaid, isSent;
    };
    // A former message without a sum goes while its premium is owed. One with a sum must match the
    // 100 as well, so 90 is held back. L asks for interest, and these policies have no loan.
    for (int key = 11; const Former& former : {Former{"P", "", false, true}, Former{"P", "", true, false}, Former{"P", " 100", false, true},
                                               Former{"P", " 90", false, false}, Former{"L", "", false, false}}) {
        PutPolicy(key, 14, "Y", {due}, 100);
        if (former.isPaid) db->Run("update PremiumDue set AdjustAmount = 100 where PolicyPropInternalNo = :key", {{"key", key}});
        const QString text = "former " + QString::number(key);
        QueueMessages(*db, {{.text = text, .mobile = "9800000001"}});
        // Puts the former style straight into the row: kind, policy number, due date and perhaps a
        // sum.
        db->Run("update SMSQueue set Subject = :subject where Message = :text",
                {{"subject", QString("%1 P%2 %3%4").arg(former.kind).arg(key).arg(due.toString(Qt::ISODate), former.sum)}, {"text", text}});
        if (former.isSent) expected << "919800000001 " + text;
        ++key;
    }
    // The list of a schedule may give the number alone.
    Put(*db, "SMSSchedule", {{"SMSScheduleID", 7}, {"Type", "P"}});
    for (int key = 21; const bool isPaid : {false, true}) {
        PutPolicy(key, 14, "Y", {due}, 100);
        // A number such as 957880821 has nothing but digits, so it looks like a key, while the key
        // is 21. The check has to find the policy by that number all the same.
        const QString number = QString::number(957'880'800 + key), text = "listed " + number;
        db->Run("update PolicyProposal set PolicyNo = :number where PolicyPropInternalNo = :key", {{"number", number}, {"key", key}});
        if (isPaid) db->Run("update PremiumDue set AdjustAmount = 100 where PolicyPropInternalNo = :key", {{"key", key}});
        sms::Message message{.text = text, .mobile = "9800000001", .schedule = 7};
        message.subject = QStringList{QString::number(key), number, due.toString(Qt::ISODate)}.join(' ');
        message.scheduleOn = message.lastDateToSchedule = Now().addDays(1);
        QueueMessages(*db, {message});
        if (!isPaid) expected << "919800000001 " + text;
        ++key;
    }
    PressInHistory("Send &Pending SMS");
    EXPECT_THAT(server.Delivered(), UnorderedElementsAreArray(expected));
}

// A late fee has grown since, or the bank has tried its debit.
TEST_P(SmsQueue, WhatHasWaitedNamesNoSumNorDebitThatIsOver)
{
    struct Case {
        const char* mode;
        QDate due, written;
        bool isSent;
    };
    const ClockAt today(QDate(2025, 9, 20));
    QStringList expected;
    int key = 0;
    // The fee grows by whole months, and the first is full on 10/9: what was written on 2/9 is
    // outdated, while the words of 15/9 still hold on 20/9. The debit for 5/9 was set for 7/9, so
    // a message of 6/9 names a day gone by, but one of 10/9 already names 7/10.
    for (const Case& c : {Case{"Y", {2025, 8, 10}, {2025, 9, 2}, false}, Case{"Y", {2025, 8, 10}, {2025, 9, 15}, true},
                          Case{"E", {2025, 9, 5}, {2025, 9, 6}, false}, Case{"E", {2025, 9, 5}, {2025, 9, 10}, true}}) {
        const QString number = "P" + QString::number(++key);
        PutPolicy(key, 814, c.mode, {c.due}, 10'000);
        const ClockAt then(c.written);
        QueueMessages(*db, {{.text = number, .mobile = "9800000001", .subject = AboutPremium(key, c.due)}});
        if (c.isSent) expected << "919800000001 " + number;
    }
    // A schedule tells beforehand what will be owed on a later due. That the late fee of an earlier one grows until then is in it.
    PutPolicy(9, 814, "Q", {QDate(2025, 6, 28), QDate(2025, 9, 28)}, 10'000);
    Put(*db, "SMSSchedule", {{"SMSScheduleID", 7}, {"Type", "P"}});
    {
        const ClockAt then(QDate(2025, 9, 10));
        sms::Message message{.text = "ahead", .mobile = "9800000001", .schedule = 7, .subject = "1 9 2025-09-28"};
        message.scheduleOn = message.lastDateToSchedule = QDateTime(QDate(2025, 9, 26), QTime(9, 0));
        QueueMessages(*db, {message});
        expected << "919800000001 ahead";
    }
    PressInHistory("Send &Pending SMS");
    EXPECT_THAT(server.Delivered(), UnorderedElementsAreArray(expected));
    EXPECT_EQ(answers.said.value(0), "2 message(s) were left out, since their amount or date is out of date. Please send new ones");
}

TEST_P(SmsQueue, AServerIsAskedAsOftenAboutManyRemindersAsAboutOne)
{
    if (GetParam() != Engine::Server) return;    // The built-in database answers at once.
    const QDate due = Today().addDays(5);        // so that no late fee grows
    std::vector<sms::Message> messages = Messages(20);
    for (int key = 1; auto& message : messages) {
        PutPolicy(key, 814, "Y", {due}, 100);
        message.subject = AboutPremium(key++, due);
    }
    // far reaches the same database through the relay, which counts the journeys. With a distant
    // server each journey costs time, so their number must not grow with that of the messages.
    const Relay relay(db.Place());
    Database far(relay.Place());
    const ClockAt later(Now().addDays(2));
    // A No ends the press at the question, so only the checking is counted and nothing is sent.
    answers.yes = false;
    std::vector<int> journeys;
    for (const size_t count : {1, 1, 20}) {    // The first one also reads the tariff.
        {
            // Makes the messages four days old at the press, while their due date is still three
            // days ahead.
            const ClockAt then(Now().addDays(-2));
            QueueMessages(far, {messages.begin(), messages.begin() + std::ptrdiff_t(count)});
        }
        const int before = relay.journeys;
        PressInHistory("Send &Pending SMS");
        journeys.push_back(relay.journeys - before);
        EXPECT_EQ(answers.said.last(), QString("There are %1 SMS pending. Do you want to send them?").arg(count));
        far.Run("delete from SMSQueue");
    }
    // Looking up the twenty one by one would take many more than twice the journeys of a single
    // message.
    EXPECT_LT(journeys[2], 2 * journeys[1]) << "A long question may go in two pieces.";
    EXPECT_GT(journeys[1], 0);
}

TEST_P(SmsQueue, TheConnectionTestNamesWhatIsMissing)
{
    const Entity form = MobileSetting();
    EntityModule module(*db, form);
    module.FormRefresh();
    const Row row = module.Set().Current();
    const auto test = [&] {
        // ::Field is the field of a form. With namespace testing in use, a plain Field could also
        // mean the matcher of GoogleMock.
        return RefusalOf([&] { std::ranges::find(form.pages[0].fields, "&Test Connection", &::Field::caption)->press->run(row, screens); });
    };
    // Success puts balance and validity into the row and stores the number as the gateway wants
    // it, without the space and with 91 in front.
    row["SMSMobile24x7"] = "98220 12345";
    EXPECT_EQ(test(), "");
    EXPECT_EQ(row.Text("newBalance") + ' ' + row.Text("validity") + ' ' + Setting("SMSMobile24x7"), "15000 12 days left 919822012345");
    server.Always({"INVALID username or password"});
    EXPECT_EQ(test(), "The new gateway: Unable to Retrieve Balance ( INVALID username or password)");
    // The gateway's own words are quoted in brackets; an empty answer gets a description there
    // instead of nothing.
    server.Always({""});
    EXPECT_EQ(test(), "The new gateway: Unable to Retrieve Balance ( the gateway gave an empty answer)");
    // A gateway that works is named by its balance alone.
    server.AnswerWith(SmsServer::Usual);
    // Now the new gateway works and the old one is dead. The refusal names the old one, yet the
    // balance of the new one has to be filled in.
    for (const auto& [name, value] :
         {std::pair{"SMSHost", HttpServer::DeadHost()}, {"SMSUserName", QString("agent")}, {"SMSPassword", Seal("green mango")}})
        row[name] = value;
    EXPECT_TRUE(test().startsWith("The old gateway: Unable to connect to internet"));
    EXPECT_EQ(row.Text("newBalance"), "15000");
    // The old host is still dead, but the refusal is about the number, so that is checked before
    // the connection is judged. An empty number, as in the next step, is allowed.
    row["SMSMobile24x7"] = "98220";
    EXPECT_EQ(test(), "Invalid mobile no");
    row["SMSMobile24x7"] = "";
    // With the old gateway emptied, the new one has to do. While its login is there, only the host
    // is asked for; once the password is gone too, neither gateway has a login, and the user is
    // offered both ways.
    for (const char* name : {"SMSHost", "SMSUserName", "SMSPassword"}) row[name] = "";
    row["SMSHost24x7"] = "";
    EXPECT_EQ(test(), "Please enter the host of the gateway");
    row["SMSPassword24x7"] = "";
    EXPECT_EQ(test(), "Please enter the Email and the Password of the new gateway, or the User Name and the Password of the old one");
    // Said once, for the first run; the later runs ended in refusals, which are not among the
    // words said.
    EXPECT_EQ(answers.said, QStringList{"Connection Successful"});
}
