/*
 * Puts texts into the form that a request needs and reads the plain answers of both gateways. The
 * parsers look for fixed words and separators, and an answer without them has a result of its own,
 * such as -1 for a balance or Unknown for an opt-in. The last two functions judge the message
 * itself: whether it fits a template, and what it costs.
 */
#include "communication/sms/SMSCommon.h"
#include "platform/system/CleanText.h"
#include <QUrl>

namespace sms {

QString ServiceName(ServiceType service)
{
    return service == OptedIn ? "OPTIN_OPTOUT" : service == TemplateBased ? "TEMPLATE_BASED" : "PROMOTIONAL_HIGH";
}

QString EncodeMessage(const QString& message, GatewayType type)
{
    // The carriage returns go first, so a Windows line break counts as one: "a\r\nb" reaches the
    // new gateway as "a%0Ab" and the old one as "ab".
    const QString text = QString(message).remove('\r').replace('\n', type == NewGateway ? "\n" : "").replace('\\', '/');
    // The listed characters stay as they are. Others with a meaning in a URL, such as & and #, are
    // encoded, or they would cut the text short.
    return QString::fromLatin1(QUrl::toPercentEncoding(text, "'(),/:;="));
}

int ParseBalance(GatewayType type, const QString& reply)
{
    static const QRegularExpression limit("Limit='(\\d+)'"), used("Used='(\\d+)'");
    // Limit='500' and Used='120' leave 380. Without a Used the whole limit counts as left.
    if (type == OldGateway) return reply.contains(limit) ? limit.match(reply).captured(1).toInt() - used.match(reply).captured(1).toInt() : -1;
    bool isNumber = false;
    // What follows the first tag or carriage return is cut off, or it would spoil the conversion:
    // "Balance:250<br>" gives 250. The flag keeps a true balance of 0 apart from an unreadable
    // one.
    const int balance = CopyAfter(reply.section('<', 0, 0).section('\r', 0, 0), ":").toInt(&isNumber);
    return isNumber ? balance : -1;
}

SendReply ParseSendReply(GatewayType type, const QString& reply, const QStringList& numbers)
{
    SendReply result;
    if (type == OldGateway) {
        if (reply.contains("not valid api user")) return {.refusal = "Invalid Username or Password"};
        if (!reply.contains("MessageSent")) return {.refusal = "MobileNo not correct"};
        // This answer names no numbers, so all that were asked for count as accepted. The [] adds
        // each with an empty message id.
        for (const QString& number : numbers) result.accepted[number];
        return result;
    }
    static const QRegularExpression separator("<br>|[,\\s]");
    for (QString item : reply.split(separator, Qt::SkipEmptyParts)) {
        item.remove('"');
        // "MsgID:77:91980" is stored as number 91980 with the id 77.
        if (item.contains("MsgID"))
            result.accepted[item.section("MsgID:", 1).section(':', 1, 1)] = item.section("MsgID:", 1).section(':', 0, 0);
        else if (item.contains("BLOCKED"))
            result.blocked << item.section(':', 1);
    }
    // One number accepted or blocked is enough to skip the search for a refusal, which would speak
    // for the whole request.
    if (!result.accepted.isEmpty() || !result.blocked.isEmpty()) return result;
    for (const auto& [text, reason] : {std::pair{"INVALID username or password", "Invalid username or password"},
                                       {"INVALID PARAMETERS", "Invalid Parameter"},
                                       {"INVALID SENDERID", "Invalid SenderID"},
                                       {"INSUFFICIENT_CREDIT", noCredit}})
        if (reply.contains(text)) return {.refusal = reason};
    // An empty refusal is no success here: the answer was not understood, and the messages may
    // have gone out.
    return {};
}

OptIn ParseOptInStatus(const QString& number, const QString& reply)
{
    // The number is part of the search, so in an answer about several numbers each finds its own
    // word.
    const auto says = [&](const char* word) { return reply.contains(number + ':' + word, Qt::CaseInsensitive); };
    return says("OPTIN") ? OptIn::In : says("OPTOUT") ? OptIn::Out : says("NUMBER_NOT_FOUND") ? OptIn::Neither : OptIn::Unknown;
}

QString ParseValidity(const QString& reply)
{
    return reply.contains("Validity:") && reply.contains("Days Left") ? QString(reply).remove("Validity:").remove("Days Left").trimmed() : QString();
}

TSMSMessageStatus ParseDeliveryReport(const QString& reply)
{
    const QString text = QString(reply).remove("<br>").trimmed();
    if (!text.contains(':')) return {text};
    // The third part, the status, is empty here, and the text behind it takes its place:
    // "77:91980::Rejected" gives "Rejected".
    if (text.contains("::")) return {text.section(':', 3)};
    // The section runs to the end, since the time has colons too. "77:91980:Delivered:3/5/2024
    // 4:07:09 PM" gives the status "Delivered" and the fifth of March; the C locale reads AM and
    // PM in any language of the desk.
    const QString moment = text.section(':', 3);
    const QDateTime deliveredOn = QLocale::c().toDateTime(moment, moment.endsWith('M') ? "M/d/yyyy h:m:s AP" : "M/d/yyyy H:m:s");
    return deliveredOn.isValid() ? TSMSMessageStatus{text.section(':', 2, 2), deliveredOn} : TSMSMessageStatus();
}

bool IsTemplateMessage(const QString& message, const QStringList& templates)
{
    static const QRegularExpression field("\\{[^}]*\\}");
    return !message.trimmed().isEmpty() && std::ranges::any_of(templates, [&](const QString& text) {
        // "Dear {Name}, pay {Amount} now" asks for "Dear", ", pay" and "now", wherever they stand
        // in the message. The empty piece beside a field at either end is found in every text.
        return std::ranges::all_of(text.split(field), [&](const QString& piece) { return message.contains(piece.trimmed()); });
    });
}

int CountSms(const QString& text)
{
    const int length = int(text.size());
    // The additions round up: 160 characters cost one SMS, 161 two. A single character from 256 on
    // moves the whole text to the shorter limits, where 70 cost one, 71 two and 135 three.
    if (std::ranges::all_of(text, [](QChar c) { return c.unicode() < 256; })) return (length + 159) / 160;
    return length <= 70 ? 1 : (length + 66) / 67;
}

}
