#include "communication/sms/TdmMobile.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Tr.h"

namespace sms {

namespace {
QStringList TextsOf(const std::vector<Message>& messages)
{
    QStringList texts;
    for (const Message& message : messages) texts << message.text;
    return texts;
}
}

TdmMobile::TdmMobile(Database& db, const QStringList& texts) : db(db), templates(RegisteredTemplates(db))
{
    const auto isRegistered = [&](const QString& text) { return IsTemplateMessage(text, templates); };
    if (!texts.isEmpty() && std::ranges::all_of(texts, isRegistered) && Select(NewGateway, TemplateBased)) return;
    if (Select(OldGateway, Promotional) || Select(NewGateway, Promotional)) return;
    // There may be credit for those of the texts that are registered.
    if (std::ranges::any_of(texts, isRegistered) && Select(NewGateway, TemplateBased)) return;
    Select(NewGateway, OptedIn);
}

TdmMobile::TdmMobile(Database& db, const std::vector<Message>& messages) : TdmMobile(db, TextsOf(messages)) {}

bool TdmMobile::Select(GatewayType type, ServiceType tried)
{
    gateway = Gateway(type);
    service = tried;
    try {
        balance = gateway.IsSet() && !silent.contains(type) ? gateway.GetBalance(service) : 0;
    } catch (const NoAnswer& error) {
        problem = error.message;
        silent << type;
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
    for (const Message& message : messages)
        Refuse(message.text.size() > longestMessage, QString("The message for %1 has %2 characters, and an SMS holds %3")
                                                         .arg(message.name, QString::number(message.text.size()), QString::number(longestMessage)));
    const auto count = std::ranges::count_if(messages, [&](const Message& message) {
        return IsValidMobileNo(message.mobile) && (service != TemplateBased || IsTemplateMessage(message.text, templates));
    });
    Refuse(balance < count, QString("You are sending message to %1 person(s) but current balance in your account is %2").arg(count).arg(balance));
    const Queued own = QueueMessages(db, messages);
    Outcome outcome = SendWaiting(own.rows);
    if (!outcome.stopped.isEmpty())    // What has failed waits, and its remark says why.
        Withdraw(db, {"Remark is null and " + own.rows.sql, own.rows.values}, "It was not sent, since the sending was cancelled");
    outcome.skipped += own.skipped;
    return outcome;
}

}
