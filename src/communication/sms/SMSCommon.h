#pragma once
#include <QDateTime>
#include <QHash>
#include <QStringList>

// What the two kinds of SMS gateway are sent and what they answer. Nothing here has a state or uses the network.
namespace sms {

enum GatewayType { OldGateway = 1, NewGateway = 2 };
enum ServiceType { Promotional = 1, OptedIn = 2, TemplateBased = 5 };

QString ServiceName(ServiceType service);
inline constexpr int longestMessage = 500;    // Characters, with the signature.
// A text as it stands in a request. Only the new gateway takes line breaks.
QString EncodeMessage(const QString& message, GatewayType type);

int ParseBalance(GatewayType type, const QString& reply);    // Below 0 when the reply holds none.

inline constexpr auto noCredit = "Insufficient Credit";
// What a gateway says to one request to send.
struct SendReply {
    QHash<QString, QString> accepted{};    // The numbers, each with its message id.
    QStringList blocked{};
    QString refusal{};    // Why it took none of them. Of numbers that are neither accepted, blocked nor refused, nothing is known.
};
SendReply ParseSendReply(GatewayType type, const QString& reply, const QStringList& numbers);

enum class OptIn { Unknown, In, Out, Neither };
OptIn ParseOptInStatus(const QString& number, const QString& reply);
QString ParseValidity(const QString& reply);    // The days left, or an empty text.

struct TSMSMessageStatus {
    QString status;
    QDateTime deliveredOn{};
};
TSMSMessageStatus ParseDeliveryReport(const QString& reply);    // Empty: it can't be read.

// Whether the message holds all the fixed pieces of one of these templates.
bool IsTemplateMessage(const QString& message, const QStringList& templates);

// How many SMS a text costs: one for each 160 characters; in Indian scripts one for 70, and one for each 67 of a longer text.
int CountSms(const QString& text);

}
