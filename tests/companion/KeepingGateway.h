#pragma once
#include "communication/SmsDesk.h"

// A gateway that keeps what is scheduled and delivers it on its day. It takes messages back, but sometimes it refuses, and sometimes its answer
// gets lost on the way.
class KeepingGateway : public SmsServer {
public:
    struct Sms {
        QString number, text;
        QDateTime on;
    };

    KeepingGateway()
    {
        AnswerWith([this](const QString& request) {
            if (request.contains("DeleteSchedule")) return Cancel(ValueIn(request, "MSGID"));
            if (!request.contains("SendSMS")) return Usual(request);
            const bool isLost = std::exchange(losesNext, false);
            hasFailed |= isLost;
            QString reply;
            const QDateTime on = QDateTime::fromString(ValueIn(request, "ScheduleDate"), "MM-dd-yyyy HH:mm:ss");
            for (const QString& number : ValueIn(request, "MobileNo").split(',')) {
                const QString id = QString::number(++last);
                waiting[id] = {number, ValueIn(request, "Message"), on};
                if (isLost) kept << number + ' ' + ValueIn(request, "Message");
                reply += "MsgID:" + id + ':' + number + ":OK<br>";
            }
            return Answer{.body = reply.toUtf8(), .kind = isLost ? Answer::Drop : Answer::Whole};
        });
    }
    // What arrives up to a moment.
    std::vector<Sms> Deliver(const QDateTime& now)
    {
        std::vector<Sms> arrived;
        for (auto sms = waiting.begin(); sms != waiting.end();)
            if (!sms->second.on.isValid() || sms->second.on <= now) {
                arrived.push_back(sms->second);
                sms = waiting.erase(sms);
            } else {
                ++sms;
            }
        return arrived;
    }

    std::map<QString, Sms> waiting;
    bool refuses = false, losesNext = false;
    bool hasFailed = false;    // An answer was lost, so the companion has left the other messages for the next day.
    QStringList kept;          // "number text" of those that it didn't give back, or whose answer was lost.

private:
    Answer Cancel(const QString& id)
    {
        const auto sms = waiting.find(id);
        if (sms == waiting.end()) return {"Message not found"};
        const bool isLost = std::exchange(losesNext, false);
        hasFailed |= isLost;
        if (refuses || isLost) kept << sms->second.number + ' ' + sms->second.text;
        if (refuses) return {"Too late"};
        waiting.erase(sms);
        return {.body = "Deleted Successfully", .kind = isLost ? Answer::Drop : Answer::Whole};
    }

    int last = 0;
};
