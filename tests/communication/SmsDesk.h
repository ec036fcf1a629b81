/*
 * Lets tests send messages and run entity rules without a real gateway or real windows. SmsServer
 * points the settings at itself, answers each request from its query and reads back from the
 * request log what was sent. FormFiller takes the place of the dialogs and saves through an
 * EntityModule, and Press runs a list button with such screens.
 */
#pragma once
#include "communication/sms/Gateway.h"
#include "platform/entity/Screens.h"
#include "platform/system/Secrets.h"
#include "support/HttpServer.h"
#include <QUrlQuery>

// A gateway of the new kind on the loopback, with the user's settings pointing at it. It accepts every number.
class SmsServer : public HttpServer {
public:
    // An ampersand, a space and a plus each have a meaning in a query, so the password arrives
    // whole only if the sender encodes it.
    static inline const QString password = "p&ss w+rd";

    SmsServer()
    {
        // Blanked first, so that no earlier value of these plays a part.
        for (const char* name :
             {"SMSHost", "SMSUserName", "SMSPassword", "Signature", "NumberStatusHost", "ErrorLogFileName", "ValidityReadDate24x7"})
            sms::SetSetting(name, "");
        sms::SetSetting("SMSHost24x7", Host());
        sms::SetSetting("SMSUserName24x7", "agent@example.com");
        sms::SetSetting("SMSPassword24x7", Seal(password));
        sms::SetSetting("SMSSender24x7", "AGENT");
        AnswerWith(Usual);
    }

    static QString ValueIn(const QString& request, const QString& name)
    {
        // FullyDecoded turns %2B into a plus, but a bare plus stays a plus and does not become a
        // space.
        return QUrlQuery(request.section('?', 1)).queryItemValue(name, QUrl::FullyDecoded);
    }
    static Answer Usual(const QString& request)
    {
        if (request.contains("BalanceCheck")) return {"Balance:5000<br>"};
        if (request.contains("CheckValidity")) return {"Validity: 12 Days Left"};
        if (request.contains("DeleteSchedule")) return {"Deleted Successfully"};
        QString reply;
        // The numbers "91,92" give "MsgID:id91:91:OK<br>MsgID:id92:92:OK<br>", so a test can
        // foretell the id of a message from its number.
        for (const QString& number : ValueIn(request, "MobileNo").split(',')) reply += "MsgID:id" + number + ':' + number + ":OK<br>";
        return {reply.toUtf8()};
    }
    // Answers the requests to send in this way, and the others as usual.
    void OnSend(const Answer& answer)
    {
        // The answer is captured by value, since the function is called long after OnSend has
        // returned.
        AnswerWith([answer](const QString& request) { return request.contains("SendSMS") ? answer : Usual(request); });
    }

    QStringList Sends() const { return Requests().filter("SendSMS"); }
    // "number text" for each number of each request to send.
    QStringList Delivered() const
    {
        QStringList all;
        for (const QString& request : Sends())
            for (const QString& number : ValueIn(request, "MobileNo").split(',')) all << number + ' ' + ValueIn(request, "Message");
        return all;
    }
};

// Fills in the forms that a rule opens, and saves them.
struct FormFiller : Screens {
    // By default a form is saved as it was begun. An empty function stands for Cancel.
    std::function<void(EntityModule&)> fill = [](EntityModule&) {};
    QStringList opened;

    void Fill(const Entity& form, bool, const Begin& begin) override
    {
        opened << form.name;
        EntityModule module(Db(), form);
        module.FormRefresh();
        if (begin) begin(module);
        if (!fill) return;    // Cancel.
        fill(module);
        module.FormSave();
    }
    void Show(const QString& name) override { opened << name; }
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
};

inline void Press(const Entity& entity, const QString& caption, Row row, Screens& screens, const Values& readBy = {})
{
    // The caption must be one of the entity's buttons. A button with pressAll gets the row as a
    // selection of one, and only there does readBy count.
    const auto button = std::ranges::find(entity.list.buttons, caption, &entity::Button::caption);
    button->pressAll ? button->pressAll({.rows = {row}, .readBy = readBy}, screens) : button->press(row, screens);
}
