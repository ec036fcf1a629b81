#pragma once
#include "communication/sms/SMSCommon.h"
#include "platform/net/HttpGet.h"
#include "platform/system/Errors.h"

namespace sms {

// One of the user's SMS settings: "Signature", "SMSHost24x7". Passwords are stored sealed.
QString Setting(const QString& name);
void SetSetting(const QString& name, const QString& value);

// The gateway is out of reach, so there is no use in asking it something else.
struct NoAnswer : DatabaseError {
    using DatabaseError::DatabaseError;
};

// The user's account at one gateway, as the settings had it when this was made. A request that fails is written to the error log, without
// user name and password, and throws.
class Gateway {
public:
    explicit Gateway(GatewayType type);

    GatewayType Type() const { return type; }
    const QString& Sender() const { return sender; }
    bool HasLogin() const { return !user.isEmpty() && !password.isEmpty(); }
    bool IsSet() const { return HasLogin() && !host.isEmpty(); }

    // A request as it goes out, and as the error log may show it.
    struct Call {
        QString address, shown;
    };
    Call ValidityCall() const;
    // With `scheduleOn` the gateway delivers the message then.
    Call SendCall(ServiceType service, const QString& message, const QStringList& numbers, const QDateTime& scheduleOn = {}) const;
    // Takes back a message that was to be delivered later. The answer tells whether it did.
    Call CancelCall(const QString& messageID) const;
    // Doesn't throw, since the caller must know whether the request has left.
    net::Reply Ask(const Call& call, Progress* progress = nullptr) const;
    // The same without waiting: `then` gets the reply, unless `owner` has gone by then.
    void Ask(const Call& call, QObject* owner, const std::function<void(const net::Reply&)>& then) const;

    int GetBalance(ServiceType service) const;
    int GetTotalBalance() const;
    QString GetValidityDays() const;
    QHash<QString, OptIn> GetOptInStatus(const QStringList& numbers) const;    // Empty where the account has no such service.
    TSMSMessageStatus GetDeliveryReport(const QString& messageID) const;

    // The text of a reply, fit to be shown or stored.
    QString Masked(const QString& reply) const;

    static inline std::chrono::milliseconds timeLimit = std::chrono::seconds(30);

private:
    using Parameters = QList<std::pair<const char*, QString>>;    // The values are encoded already.
    QString Target(const QString& page, const Parameters& parameters, bool masked) const;
    Call CallOf(const QString& atHost, const QString& page, const Parameters& parameters) const;
    QString Get(const Call& call) const;

    GatewayType type;
    QString host, user, password, sender, senderMobile;
};

}
