/*
 * Pins the text exchanged with the two kinds of SMS gateway, and the matching of templates and
 * counting of messages. The cases need neither a database nor a server: they hand a literal to a
 * function and compare its result. The gateways differ in both encoding and replies, so the
 * expectations name the one they hold for.
 */
#include "communication/sms/SMSCommon.h"
#include "support/Print.h"

using namespace sms;

TEST(SmsWire, EncodesMessages)
{
    EXPECT_EQ(EncodeMessage("Hello @ 5 & more!", OldGateway), "Hello%20%40%205%20%26%20more%21");
    // The old gateway loses line breaks and gets a slash for a backslash, while the new one gets
    // %0A for CRLF and LF alike.
    EXPECT_EQ(EncodeMessage("a\r\nb#?+\\5% 5%cash", OldGateway), "ab%23%3F%2B/5%25%205%25cash");
    EXPECT_EQ(EncodeMessage("a\r\nb\nc", NewGateway), "a%0Ab%0Ac");
    EXPECT_EQ(EncodeMessage("12-25-2026 10:30:00", NewGateway), "12-25-2026%2010:30:00");
}

TEST(SmsWire, ReadsReplies)
{
    // The balance is the limit less what is used, 500 - 120 = 380, and -1 stands for a refused
    // login.
    EXPECT_EQ(ParseBalance(OldGateway, "<a Limit='500' Used='120'/>"), 380);
    EXPECT_EQ(ParseBalance(OldGateway, "not valid api user"), -1);
    EXPECT_EQ(ParseBalance(NewGateway, "Balance: 77\r\n<html>"), 77);
    EXPECT_EQ(ParseBalance(NewGateway, "INVALID username or password"), -1);

    const SendReply mixed = ParseSendReply(NewGateway, "MsgID:a1:911:x<br>BLOCKED:912, MsgID:a3:913", {});
    EXPECT_EQ(mixed.accepted, (QHash<QString, QString>{{"911", "a1"}, {"913", "a3"}}));
    EXPECT_EQ(mixed.blocked, QStringList{"912"});
    EXPECT_EQ(ParseSendReply(NewGateway, "INSUFFICIENT_CREDIT", {}).refusal, "Insufficient Credit");
    EXPECT_EQ(ParseSendReply(OldGateway, "hm", {"911"}).refusal, "MobileNo not correct");

    const QDate day(2024, 3, 7);
    for (const auto& [time, expected] : {std::pair{"5:04:09 PM", QTime(17, 4, 9)}, {"12:00:00 AM", QTime(0, 0)}, {"12:30:00 PM", QTime(12, 30)}}) {
        const TSMSMessageStatus report = ParseDeliveryReport(QString("911:a1:DELIVRD:3/7/2024 ") + time + "<br>");
        EXPECT_EQ(report.status, "DELIVRD");
        EXPECT_EQ(report.deliveredOn, QDateTime(day, expected));
    }
    EXPECT_EQ(ParseDeliveryReport("911:a1::Pending").status, "Pending");
    EXPECT_FALSE(ParseDeliveryReport("911:a1:DELIVRD:soon").deliveredOn.isValid());
}

TEST(SmsWire, TemplatesAndLengths)
{
    EXPECT_TRUE(IsTemplateMessage("Dear Asha, pay 5 today", {"Hello", "Dear {Name}, pay {Sum} today"}));
    EXPECT_FALSE(IsTemplateMessage("Dear Asha, pay 5", {"Dear {Name}, pay {Sum} today"}));

    // Two Latin parts hold 320, but 135 Hindi letters need a third, since joined Unicode parts
    // hold 67 and two end at 134.
    for (const auto& [letter, length, count] :
         {std::tuple{u'a', 160, 1}, {u'a', 161, 2}, {u'a', 320, 2}, {u'क', 70, 1}, {u'क', 71, 2}, {u'क', 135, 3}})
        EXPECT_EQ(CountSms(QString(length, letter)), count) << length;
}
