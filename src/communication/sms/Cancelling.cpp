#include "communication/sms/Background.h"
#include "communication/sms/Queue.h"
#include "platform/data/RecordSet.h"
#include "platform/system/Errors.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"

namespace sms {
namespace {

// Takes rows back one by one. Each step gives a request, so that the caller decides how to wait for the answer.
class Cancelling {
public:
    Cancelling(Database& db, const Rows& rows, const QString& why);

    size_t Left() const { return waiting.size(); }
    // Once the gateway is out of reach, it isn't asked about the others.
    bool HasNext() const { return !waiting.empty() && result.problem.isEmpty(); }
    // Notes that the gateway is asked for the next message, and gives the request.
    Gateway::Call Begin();
    void Take(const net::Reply& reply);
    Cancelled Result();

    const Gateway gateway{NewGateway};

private:
    bool End(const QVariantList& keys, const QString& condition = "1 = 1");

    struct AtGateway {
        QVariant key;
        QString messageID;
        QDateTime on;    // when it is to come
    };
    Database& db;
    const QString why;
    std::vector<AtGateway> waiting;
    bool wasAskedBefore = false;    // for the message under way, and nobody knows the answer
    Cancelled result;
};

Cancelling::Cancelling(Database& db, const Rows& rows, const QString& why) : db(db), why(why)
{
    RecordSet set(db, "select SMSID, SentOn, SentID, MessageID, ScheduleOn from SMSQueue where " + rows.sql + " order by SMSID desc");
    set.Open(rows.values);
    result.seen = set.Count();
    QVariantList neverLeft;
    for (const Row& row : set.Rows())
        if (row.Has("SentOn") && row.Has("MessageID"))
            waiting.push_back({row.Value("SMSID"), row.Text("MessageID"), row.Value("ScheduleOn").toDateTime()});
        else
            (row.Has("SentOn") || row.Has("SentID") ? result.kept : neverLeft) << row.Value("SMSID");
    if (!neverLeft.isEmpty()) End(neverLeft, "SentOn is null and coalesce(SentID, 0) = 0");    // Another desk may just be sending them.
}

// The row of a message that the gateway has given back stays with its MessageID, if out of sight. A restore needs it, since in the backup the message
// may look sent.
bool Cancelling::End(const QVariantList& keys, const QString& condition)
{
    const QString which = " where SMSID in (:keys) and " + condition,
                  withdraw = "update SMSQueue set SentOn = null, SentID = 0, Remark = :why" + which,
                  hide =
                      "update SMSQueue set SentOn = null, SentID = 0, ReceivedOn = null, Name = '', Message = null, Remark = null, Subject = null, "
                      "SMSScheduleID = null, SMSScheduleDetailID = null, AppointmentInternalNo = null, MemberInternalNo = null, "
                      "FamilyInternalNo = null" +
                      which;
    int ended = 0;
    db.Transaction([&] {
        if (!why.isEmpty()) {
            ended = db.Run(withdraw, {{"keys", keys}, {"why", why}}).numRowsAffected();
        } else {
            ended = db.Run("delete from SMSQueue" + which + " and MessageID is null", {{"keys", keys}}).numRowsAffected();
            ended += db.Run(hide, {{"keys", keys}}).numRowsAffected();
        }
    });
    result.deleted += ended;
    return ended;
}

Gateway::Call Cancelling::Begin()
{
    const AtGateway& next = waiting.back();
    wasAskedBefore = !db.Run("update SMSQueue set SentID = -1 where SMSID = :key and coalesce(SentID, 1) > 0", {{"key", next.key}}).numRowsAffected();
    return gateway.CancelCall(next.messageID);
}

// The gateway gives a message back once and refuses it from then on. So if the answer to an earlier request is missing, a refusal tells that it was
// given back then, unless the message may have come since.
void Cancelling::Take(const net::Reply& reply)
{
    const auto& [key, messageID, on] = waiting.back();
    const bool isRefused = reply.Ok() && !reply.body.contains("Successfully"), isGone = isRefused && wasAskedBefore && on > Now();
    if (!reply.Ok()) result.problem = "Unable to connect to internet (" + reply.error + ')';
    if (reply.Ok() && !isRefused) {
        End({key});
    } else if (!isGone || !End({key}, "SentID = -1")) {
        const bool isCertain = isRefused || (!wasAskedBefore && reply.outcome != net::Reply::Unclear);
        if (isCertain) db.Run("update SMSQueue set SentID = null where SMSID = :key and SentID = -1", {{"key", key}});
        result.kept << key;
    }
    waiting.pop_back();
}

Cancelled Cancelling::Result()
{
    for (const AtGateway& left : std::exchange(waiting, {})) result.kept << left.key;
    db.Tell({"SMSQueue"});
    return result;
}

void GoOn(Database& db, const std::shared_ptr<Cancelling>& cancelling, const std::function<void(const Cancelled&)>& then)
{
    if (!cancelling->HasNext()) return DoUntilDone(db, [then, result = cancelling->Result()] { then(result); });
    const auto call = std::make_shared<Gateway::Call>();
    const auto ask = [=, &db] {
        cancelling->gateway.Ask(*call, &db, [=, &db](const net::Reply& reply) {
            DoUntilDone(
                db, [=] { cancelling->Take(reply); }, [=, &db] { GoOn(db, cancelling, then); });
        });
    };
    DoUntilDone(
        db, [=] { *call = cancelling->Begin(); }, ask);
}
}

Cancelled CancelScheduled(Database& db, const Rows& rows, const QString& why)
{
    Cancelling cancelling(db, rows, why);
    try {
        for (Progress progress("Deleting scheduled SMS", qint64(cancelling.Left())); cancelling.HasNext(); progress.Step())
            cancelling.Take(cancelling.gateway.Ask(cancelling.Begin()));
    } catch (const Abort&) {    // The rest may still come. The caller must hear of it, since some were taken back.
    }
    return cancelling.Result();
}

void CancelInBackground(Database& db, const Rows& rows, const QString& why, const std::function<void(const Cancelled&)>& then)
{
    GoOn(db, std::make_shared<Cancelling>(db, rows, why), then);
}

}
