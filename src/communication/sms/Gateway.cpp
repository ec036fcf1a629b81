/*
 * Turns the tasks of an SMS account into web addresses for one of two gateways, fetches them and
 * hands the replies to the parsers. The settings are read once, on construction, and a later
 * change needs a new object. Target and CallOf build each request twice, with the login and with a
 * mask in its place, and logging uses the masked form. Ask reports a failure in its reply, while
 * Get, on which the queries for balance, validity, opt-in and delivery rest, throws.
 */
#include "communication/sms/Gateway.h"
#include "platform/data/Show.h"
#include "platform/system/CleanText.h"
#include "platform/system/Progress.h"
#include "platform/system/Secrets.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <QLoggingCategory>
#include <QUrl>

namespace sms {
namespace {
// Debug output is off by default, so the requests logged below appear only when this category is
// switched on.
Q_LOGGING_CATEGORY(requests, "trivenska.sms", QtWarningMsg)
const QString mask = "*****";

// Keeps a value from breaking up the query: "a&b" becomes "a%26b". The encoded text is plain
// ASCII, so reading it as Latin-1 loses nothing.
QString Encoded(const QString& value) { return QString::fromLatin1(QUrl::toPercentEncoding(value)); }

void LogGatewayError(const QString& address, const QString& message)
{
    // Both reading the setting and writing the file are inside, so that a failure of either
    // doesn't hide the gateway's error from the caller.
    try {
        if (const QString file = Setting("ErrorLogFileName"); !file.isEmpty())
            WriteIniString(file, "Error", FormatDate(Today()), address + '(' + message + ')');
    } catch (const DatabaseError& error) {    // What went wrong with the request matters more.
        qCWarning(requests) << error.message;
    }
}
}

QString Setting(const QString& name) { return ReadRegValue("MobileSetting/" + name, QString("")).toString(); }
void SetSetting(const QString& name, const QString& value) { WriteRegValue("MobileSetting/" + name, value); }

Gateway::Gateway(GatewayType type) : type(type)
{
    // The new gateway has its own set of settings, such as "SMSHost24x7" beside "SMSHost".
    const auto own = [type](const QString& name) { return Setting(type == NewGateway ? name + "24x7" : name); };
    host = own("SMSHost");
    user = own("SMSUserName");
    // A password that can't be unsealed becomes empty, and HasLogin is then false.
    password = Unseal(own("SMSPassword")).value_or(QString());
    sender = own("SMSSender");
    senderMobile = own("SMSMobile");
    if (type == NewGateway) return;
    // Stripping comes before cutting: "AB-CD-EF" gives "ABCDEF", while the other order would leave
    // "ABCD".
    sender = StripToAlphanumeric(sender).left(6);
    if (sender.isEmpty()) sender = "Tvenka";
    if (senderMobile.isEmpty()) senderMobile = "91999999999";
}

// The path and the name of the login parameter depend on the gateway, and at the old one also on
// the page. For SendSMS the new one gets "/api_1.0/SendSMS.aspx?EmailID=" and the old one
// "/SendSMS.aspx?UserName=".
QString Gateway::Target(const QString& page, const Parameters& parameters, bool masked) const
{
    const char* login = type == NewGateway ? "EmailID" : page == "CreditCheck" ? "Username" : "UserName";
    QString target = (type == NewGateway ? "/api_1.0/" : "/") + page + ".aspx?" + login + '=' + (masked ? mask : Encoded(user)) +
                     "&Password=" + (masked ? mask : Encoded(password));
    for (const auto& [name, value] : parameters) target += '&' + QString(name) + '=' + value;
    return target;
}

QString Gateway::Masked(const QString& reply) const
{
    // The encoded form goes first: of "a%25", replacing the plain "a%" first would leave "25"
    // behind. An empty password has to be passed over, since an empty search text matches between
    // all characters.
    return password.isEmpty() ? reply : QString(reply).replace(Encoded(password), mask).replace(password, mask);
}

Gateway::Call Gateway::CallOf(const QString& atHost, const QString& page, const Parameters& parameters) const
{
    // An empty host gives an empty call, which the waiting Ask reports as an error without going
    // to the network.
    if (atHost.isEmpty()) return {};
    return {net::Address(atHost, Target(page, parameters, false)), net::Address(atHost, Target(page, parameters, true))};
}

net::Reply Gateway::Ask(const Call& call, Progress* progress) const
{
    if (call.address.isEmpty()) return {.error = "the SMS setting has no host"};
    qCDebug(requests) << call.shown;
    const net::Reply reply = net::HttpGet(call.address, timeLimit, progress);
    if (!reply.Ok()) LogGatewayError(call.shown, reply.error);
    return reply;
}

void Gateway::Ask(const Call& call, QObject* owner, const std::function<void(const net::Reply&)>& then) const
{
    qCDebug(requests) << call.shown;
    // The lambda holds copies and not this object, so both the call and the gateway may be gone
    // when the reply arrives.
    const auto answered = [shown = call.shown, then](const net::Reply& reply) {
        if (!reply.Ok()) LogGatewayError(shown, reply.error);
        then(reply);
    };
    net::HttpGet(call.address, owner, answered, timeLimit);
}

QString Gateway::Get(const Call& call) const
{
    Progress waiting("Waiting for the SMS gateway");
    const net::Reply reply = Ask(call, &waiting);
    if (!reply.Ok()) throw NoAnswer{"Unable to connect to internet (" + reply.error + ')'};
    return QString::fromUtf8(reply.body);
}

// A negative result of ParseBalance means that the reply held no balance. The gateway's own words
// then go into the error.
int Gateway::GetBalance(ServiceType service) const
{
    const QString page = type == NewGateway ? "BalanceCheck" : "CreditCheck";
    const Parameters parameters = type == NewGateway ? Parameters{{"ServiceName", ServiceName(service)}} : Parameters{};
    const Call call = CallOf(host, page, parameters);
    const QString reply = Get(call);
    if (const int balance = ParseBalance(type, reply); balance >= 0) return balance;
    // Masking comes first, since a password whose spaces were collapsed or whose end was cut off
    // would no longer be found.
    const QString answer = Masked(reply).simplified().left(200);
    const QString message = "Unable to Retrieve Balance ( " + (answer.isEmpty() ? "the gateway gave an empty answer" : answer) + ')';
    LogGatewayError(call.shown, message);
    // Not a NoAnswer: the gateway did reply, so asking it something else can still succeed.
    throw DatabaseError{message};
}

// A service that the account doesn't have counts as 0; if it has none, the login is wrong.
int Gateway::GetTotalBalance() const
{
    // Stays empty until a service gives a balance, which tells an account without services from
    // one with 0 left. Replies of -1, 120 and 30 make 150.
    std::optional<qint64> total;
    for (const ServiceType service : {Promotional, OptedIn, TemplateBased})
        if (const int balance = ParseBalance(type, Get(CallOf(host, "BalanceCheck", {{"ServiceName", ServiceName(service)}}))); balance >= 0)
            total = total.value_or(0) + balance;
    // The sum is capped at what an int holds. Without a balance, GetBalance asks once more, to
    // throw with the gateway's answer.
    return total ? int(std::min<qint64>(*total, INT_MAX)) : GetBalance(Promotional);
}

Gateway::Call Gateway::ValidityCall() const { return CallOf(host, "CheckValidity", {{"ServiceName", ServiceName(Promotional)}}); }

QString Gateway::GetValidityDays() const { return ParseValidity(Get(ValidityCall())); }

QHash<QString, OptIn> Gateway::GetOptInStatus(const QStringList& numbers) const
{
    constexpr int most = 50;    // In one request.
    const QString statusHost = Setting("NumberStatusHost");
    QHash<QString, OptIn> status;
    // 120 numbers make three requests, of 50, 50 and 20. At the old gateway, or without a host for
    // this service, the loop doesn't run and the result is empty.
    for (int from = 0; from < numbers.size() && type == NewGateway && !statusHost.isEmpty(); from += most) {
        const QStringList some = numbers.mid(from, most);
        const QString reply = Get(CallOf(statusHost, "Check_Number_Status", {{"Numbers", some.join(',')}}));
        for (const QString& number : some) status[number] = ParseOptInStatus(number, reply);
    }
    return status;
}

Gateway::Call Gateway::CancelCall(const QString& messageID) const
{
    return CallOf(host, "DeleteSchedulebyID", {{"MSGID", Encoded(messageID)}, {"ServiceName", ServiceName(TemplateBased)}});
}

TSMSMessageStatus Gateway::GetDeliveryReport(const QString& messageID) const
{
    TSMSMessageStatus report =
        ParseDeliveryReport(Get(CallOf(host, "GetReportMsgID", {{"SenderID", Encoded(sender)}, {"MsgID", Encoded(messageID)}})));
    // The status is text from the gateway, and callers may show or store it.
    report.status = Masked(report.status);
    return report;
}

// The numbers are reduced to their digits and joined by commas into one request. The old gateway
// gets the sender's mobile besides, the new one the name of the service.
Gateway::Call Gateway::SendCall(ServiceType service, const QString& message, const QStringList& numbers, const QDateTime& scheduleOn) const
{
    QStringList digits;
    for (const QString& number : numbers) digits << KeepDigits(number);
    Parameters parameters{{"MobileNo", digits.join(',')}, {"SenderID", Encoded(sender)}};
    if (type == OldGateway) parameters.append({"CDMAHeader", Encoded(senderMobile)});
    parameters.append({"Message", EncodeMessage(message, type)});
    if (type == NewGateway) parameters.append({"ServiceName", ServiceName(service)});
    // The month comes first: 5 March 2026 at half past two in the afternoon is sent as "03-05-2026
    // 14:30:00". Without a valid time the parameter is left out.
    if (scheduleOn.isValid()) parameters.append({"ScheduleDate", EncodeMessage(scheduleOn.toString("MM-dd-yyyy HH:mm:ss"), type)});
    return CallOf(host, "SendSMS", parameters);
}

}
