#include "communication/sms/TdmMobile.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"

namespace sms {

TdmMobile::TdmMobile(Database& db, ServiceType wanted) : db(db), service(wanted)
{
    if (!gateway.HasLogin()) wanted = Promotional;
    if (wanted == Promotional && Select(OldGateway, Promotional)) return;
    if (!Select(NewGateway, wanted)) Select(NewGateway, wanted == OptedIn ? Promotional : OptedIn);
}

bool TdmMobile::Select(GatewayType type, ServiceType tried)
{
    gateway = Gateway(type);
    service = tried;
    try {
        balance = gateway.IsSet() ? gateway.GetBalance(service) : 0;
    } catch (const DatabaseError& error) {
        problem = error.message;
    }
    return IsUsable();
}

void TdmMobile::RequireGateway(Screens& screens) const
{
    if (IsUsable()) return;
    const QString question = "SMS Seting is not set properly. Do you want to verify your sms setting?";
    if (ask->Yes(problem.isEmpty() ? question : Tr(question) + '\n' + Tr(problem))) screens.Show("MobileSetting");
    throw Abort{};
}

Outcome TdmMobile::Send(const std::vector<Message>& messages) const
{
    const auto count = std::ranges::count_if(messages, [](const Message& message) { return IsValidMobileNo(message.mobile); });
    Refuse(balance < count, QString("You are sending message to %1 person(s) but current balance in your account is %2").arg(count).arg(balance));
    Outcome outcome{.skipped = QueueMessages(db, messages)};
    return outcome += SendWaiting();
}

}
