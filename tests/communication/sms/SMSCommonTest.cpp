#include "communication/sms/SMSCommon.h"
#include "support/Print.h"

using namespace sms;

TEST(SmsWire, EncodesMessages)
{
    EXPECT_EQ(EncodeMessage("Hello @ 5 & more!", OldGateway), "Hello%20%40%205%20%26%20more%21");
    EXPECT_EQ(EncodeMessage("a\r\nb#?+\\5% 5%cash", OldGateway), "ab%23%3F%2B/5%25%205%25cash");
    EXPECT_EQ(EncodeMessage("a\r\nb\nc", NewGateway), "a%0Ab%0Ac");
    EXPECT_EQ(EncodeMessage("12-25-2026 10:30:00", NewGateway), "12-25-2026%2010:30:00");
}

TEST(SmsWire, ReadsReplies)
{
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

TEST(SmsWire, NumbersTemplatesAndLengths)
{
    for (const char* typed : {"09822012345", "+91 98220 12345", "0091 98220 12345", "+91 098220 12345", "9822012345", "9822012345/9822054321",
                              "98220 12345, 98220 54321", "2345678 / 9822012345", "0253 2345678 / 9822012345", "9822012345 9822054321",
                              "+98220 12345", "+1 7325551234 / 9822012345", "98220 12345, +65 9123 4567"})
        EXPECT_EQ(NormaliseMobileNo(typed), "919822012345") << typed;
    for (const char* abroad : {"+1 7325551234", "001 7325551234", "+6591234567", "+971 501234567", "+1 (732) 5551234"})
        EXPECT_FALSE(IsValidMobileNo(abroad)) << abroad;
    EXPECT_EQ(NormaliseMobileNo("9122012345"), "919122012345");
    EXPECT_FALSE(IsValidMobileNo("2345678"));

    EXPECT_TRUE(IsTemplateMessage("Dear Asha, pay 5 today", {"Hello", "Dear {Name}, pay {Sum} today"}));
    EXPECT_FALSE(IsTemplateMessage("Dear Asha, pay 5", {"Dear {Name}, pay {Sum} today"}));

    for (const auto& [letter, length, count] :
         {std::tuple{u'a', 160, 1}, {u'a', 161, 2}, {u'a', 320, 2}, {u'क', 70, 1}, {u'क', 71, 2}, {u'क', 135, 3}})
        EXPECT_EQ(CountSms(QString(length, letter)), count) << length;
}
