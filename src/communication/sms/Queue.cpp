#include "communication/sms/Queue.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace sms {
namespace {
constexpr int mostNumbers = 51;    // In one request.
const QString unclaimed = "SentOn is null and SentID is null";

int Minute() { return int(Now().toSecsSinceEpoch() / 60); }
QString Stamp() { return '\'' + QLocale::c().toString(Now(), "dd MMM, yyyy HH:mm:ss") + "'. "; }
QVariant KeyOrNull(int key) { return key ? QVariant(key) : QVariant(); }

// Rows that go out in one request.
struct Batch {
    QString message;
    QDateTime scheduleOn;
    QMap<QString, QVariantList> keys{};    // By number: a message that was queued twice goes once.
};

std::vector<Batch> BatchesOf(const std::vector<Row>& rows)
{
    std::map<std::pair<QString, QDateTime>, QMap<QString, QVariantList>> same;
    for (const Row& row : rows) same[{row.Text("Message"), row.Value("ScheduleOn").toDateTime()}][row.Text("MobileNo")] << row.Value("SMSID");
    std::vector<Batch> batches;
    for (const auto& [what, keys] : same) {
        int count = 0;
        for (auto number = keys.begin(); number != keys.end(); ++number) {
            if (count++ % mostNumbers == 0) batches.push_back({what.first, what.second});
            batches.back().keys[number.key()] = *number;
        }
    }
    return batches;
}

// Leaves in the batch what nobody else has taken. The remark is for the case that the program ends before the answer is stored.
void Claim(Database& db, Batch& batch)
{
    QVariantList wanted;
    for (const QVariantList& keys : std::exchange(batch.keys, {})) wanted += keys;
    db.Transaction([&] {
        QSqlQuery claimed =
            db.Run("update SMSQueue set SentID = :minute, Remark = :remark where SMSID in (:batch) and " + unclaimed + " returning SMSID, MobileNo",
                   {{"minute", Minute()}, {"remark", "It may have been sent on " + Stamp()}, {"batch", wanted}});
        while (claimed.next()) batch.keys[claimed.value(1).toString()] << claimed.value(0);
    });
}

Outcome WriteResults(Database& db, const Batch& batch, const SendReply& reply, const QString& doubt)
{
    const QString failure = (batch.scheduleOn.isValid() ? "Failed to schedule on " : "Failed to send on ") + Stamp();
    Outcome outcome;
    db.Transaction([&] {
        for (auto keys = batch.keys.begin(); keys != batch.keys.end(); ++keys) {
            const auto write = [&](const QString& columns, Values values) {
                values.push_back({"keys", *keys});
                db.Run("update SMSQueue set " + columns + " where SMSID in (:keys)", values);
            };
            if (const auto id = reply.accepted.find(keys.key()); id != reply.accepted.end()) {
                write("SentOn = :now, Remark = null, MessageID = :id", {{"now", Now()}, {"id", id->isEmpty() ? QVariant() : id->left(50)}});
                ++outcome.sent;
            } else if (!reply.refusal.isEmpty() || reply.blocked.contains(keys.key())) {
                outcome.problem = reply.refusal.isEmpty() ? "Mobile No is blocked" : reply.refusal;
                write("SentID = null, Remark = :remark", {{"remark", failure + outcome.problem}});
                ++outcome.failed;
            } else {
                write("Remark = :remark", {{"remark", "It may have been sent on " + Stamp() + (outcome.problem = doubt)}});
                ++outcome.unclear;
            }
        }
    });
    return outcome;
}

ServiceType ServiceFor(const Batch& batch, const Gateway& gateway, const QStringList& templates)
{
    if (IsTemplateMessage(batch.message, templates)) return TemplateBased;
    if (batch.keys.size() > 1 || batch.scheduleOn.isValid()) return Promotional;
    return gateway.GetOptInStatus(batch.keys.keys()).value(batch.keys.firstKey()) == OptIn::In ? OptedIn : Promotional;
}

// False: there was no answer.
bool SendBatch(Database& db, const Gateway& gateway, ServiceType service, Batch batch, Outcome& outcome)
{
    Claim(db, batch);
    if (batch.keys.isEmpty()) return true;
    const QDateTime later = batch.scheduleOn > Now() ? batch.scheduleOn : QDateTime();    // What is late already goes at once.
    const net::Reply reply = gateway.Send(service, batch.message, batch.keys.keys(), later);
    const QString text = QString::fromUtf8(reply.body), error = "Unable to connect to internet (" + reply.error + ')';
    outcome += reply.Ok() ? WriteResults(db, batch, ParseSendReply(gateway.Type(), text, batch.keys.keys()), gateway.Masked(text).left(200))
                          : WriteResults(db, batch, {.refusal = reply.outcome == net::Reply::Unclear ? QString() : error}, error);
    return reply.Ok();
}

// After a failure or a Cancel the other batches wait. Neither is passed on: the user must hear what has gone out, or he would send it again.
Outcome SendRows(Database& db, const Gateway& gateway, const std::vector<Row>& rows)
{
    QStringList templates;
    for (QSqlQuery found = db.Run("select Message from SMS where IsTemplate = 1"); found.next();) templates << found.value(0).toString();
    const std::vector<Batch> batches = BatchesOf(rows);
    Progress progress("Sending SMS", qint64(batches.size()));
    Outcome outcome;
    size_t done = 0;
    try {
        for (bool isUp = true; isUp && done < batches.size(); ++done) {
            const Batch& batch = batches[done];
            if (batch.scheduleOn.isValid())
                progress.SetText(QString("Uploading Message (%1/%2) %3 Scheduled on %4")
                                     .arg(QString::number(done + 1), QString::number(batches.size()), batch.message.left(40),
                                          FormatDate(batch.scheduleOn.date())));
            progress.At(qint64(done));
            isUp = SendBatch(db, gateway, ServiceFor(batch, gateway, templates), batch, outcome);
        }
    } catch (const DatabaseError& error) {
        outcome.problem = error.message;
    } catch (const Abort&) {
    }
    for (; done < batches.size(); ++done) outcome.failed += int(batches[done].keys.size());
    return outcome;
}

void OpenWaiting(RecordSet& set, const QString& kind, const Rows& rows)
{
    set.SetSql("select SMSID, MobileNo, Message, CanSend, ScheduleOn, LastDateToSchedule, AppointmentInternalNo from SMSQueue where " + unclaimed +
               " and Message <> '' and " + kind + " and (" + rows.sql + ')');
    set.Open(rows.values);
}

// Notes in the rows who may get messages, and takes those that may not out of the list.
void RefreshOptInStatus(Database& db, const Gateway& gateway, std::vector<Row>& rows)
{
    QStringList numbers;
    for (const Row& row : rows)
        if (!row.Bit("CanSend")) numbers << row.Text("MobileNo");
    numbers.removeDuplicates();
    const QHash<QString, OptIn> verdicts = gateway.GetOptInStatus(numbers);
    db.Transaction([&] {
        std::erase_if(rows, [&](const Row& row) {
            const OptIn verdict = verdicts.value(row.Text("MobileNo"));
            if (verdict == OptIn::Unknown) return !row.Value("CanSend").isNull() && !row.Bit("CanSend");
            const QString why = verdict == OptIn::Out ? "OptedOut" : "neither OptedIn nor OptedOut";
            db.Run("update SMSQueue set CanSend = :can, Remark = :remark where SMSID = :key and " + unclaimed,
                   {{"can", verdict == OptIn::In},
                    {"remark", verdict == OptIn::In ? QVariant() : QVariant("Cannot send sms. Mobile no. is " + why)},
                    {"key", row.Value("SMSID")}});
            return verdict != OptIn::In;
        });
    });
}
}

Values QueueRow(const Message& message)
{
    const auto moment = [](const QDateTime& at) { return at.isValid() ? QVariant(at) : QVariant(); };
    return {{"MobileNo", NormaliseMobileNo(message.mobile)},
            {"Name", message.name.isEmpty() ? message.mobile : message.name.left(50)},
            {"Message", message.text.left(500)},
            {"ReceivedOn", Now()},
            {"MemberInternalNo", KeyOrNull(message.member)},
            {"FamilyInternalNo", KeyOrNull(message.family)},
            {"SMSScheduleID", KeyOrNull(message.schedule)},
            {"SMSScheduleDetailID", KeyOrNull(message.run)},
            {"AppointmentInternalNo", KeyOrNull(message.appointment)},
            {"ScheduleOn", moment(message.scheduleOn)},
            {"LastDateToSchedule", moment(message.lastDateToSchedule)}};
}

int QueueMessages(Database& db, const std::vector<Message>& messages)
{
    QStringList columns;
    for (const auto& [column, value] : QueueRow({})) columns << column;
    std::vector<QVariantList> rows;
    for (const Message& message : messages) {
        if (!IsValidMobileNo(message.mobile)) continue;
        rows.emplace_back();
        for (const auto& [column, value] : QueueRow(message)) rows.back() << value;
    }
    if (rows.empty()) return int(messages.size());
    db.Transaction([&] {
        int key = db.GetNextId("SMSQueue", int(rows.size()));
        for (QVariantList& row : rows) row << key++;
        db.Insert("SMSQueue", columns << "SMSID", rows);
        db.Tell({"SMSQueue"});
    });
    return int(messages.size() - rows.size());
}

Outcome& Outcome::operator+=(const Outcome& more)
{
    sent += more.sent, failed += more.failed, unclear += more.unclear, skipped += more.skipped;
    if (!more.problem.isEmpty()) problem = more.problem;
    return *this;
}

void Outcome::Tell(const QString& success) const
{
    QStringList lines;
    const auto count = [&](int number, const QString& what) {
        if (number) lines << Tr(what).arg(number);
    };
    count(failed, "%1 message(s) could not be sent and wait in the SMS queue");
    count(unclear, "%1 message(s) may have been sent. Please see the SMS History");
    count(skipped, "%1 message(s) were left out because the mobile number is not valid");
    if (lines.isEmpty()) return success.isEmpty() ? void() : ask->Say(sent ? success : "No SMS Pending");
    count(sent, "%1 message(s) went out");
    if (!problem.isEmpty()) lines << Tr(problem);
    ask->Say(lines.join('\n'), Ask::Warning);
}

Outcome SendQueue(Database& db, const Gateway& gateway, ServiceType service, const Rows& rows)
{
    RecordSet set(db, {});
    OpenWaiting(set, "SMSScheduleID is null and ScheduleOn is null", rows);
    std::vector<Row> waiting = set.Rows();
    if (service == OptedIn) RefreshOptInStatus(db, gateway, waiting);
    Outcome outcome{.failed = set.Count() - int(waiting.size())};
    outcome += SendRows(db, gateway, waiting);
    db.Tell({"SMSQueue"});
    return outcome;
}

Outcome UploadScheduledQueue(Database& db, const Rows& rows)
{
    RecordSet set(db, {});
    OpenWaiting(set, "ScheduleOn is not null and (SMSScheduleID is not null or AppointmentInternalNo is not null)", rows);
    std::vector<Row> waiting = set.Rows();
    std::erase_if(waiting, [](const Row& row) {
        const QDateTime last = std::max(row.Value("ScheduleOn").toDateTime(), row.Value("LastDateToSchedule").toDateTime());
        return row.Has("AppointmentInternalNo") ? last.addSecs(60) <= Now() : last.date() < Today();
    });
    if (waiting.empty()) return {};
    const Gateway gateway(NewGateway);
    if (!gateway.IsSet()) return {.failed = int(waiting.size()), .problem = "Scheduled SMS need the account on the page New of the SMS setting"};
    const Outcome outcome = SendRows(db, gateway, waiting);
    db.Tell({"SMSQueue"});
    return outcome;
}

void OfferUnclearRows(Database& db, const Rows& rows)
{
    const QString unclear = " where SentOn is null and SentID < :before and (" + rows.sql + ')';
    Values values = rows.values;
    values.push_back({"before", Minute() - 5});
    const int count = db.Int("select count(*) from SMSQueue" + unclear, values);
    if (count && ask->Yes(QString("%1 message(s) may have been sent already. Do you want to send them again?").arg(count)))
        db.Transaction([&] { db.Run("update SMSQueue set SentID = null" + unclear, values); });
}

Cancelled CancelScheduled(Database& db, const Rows& rows)
{
    RecordSet set(db, "select SMSID, MessageID from SMSQueue where " + rows.sql);
    set.Open(rows.values);
    const Gateway gateway(NewGateway);
    Cancelled result{.seen = set.Count()};
    Progress progress("Deleting scheduled SMS", set.Count());
    for (const Row& row : set.Rows()) {
        progress.Step();
        bool isCancelled = false;
        try {
            isCancelled = row.Has("MessageID") && result.problem.isEmpty() && gateway.DeleteScheduledSMS(row.Text("MessageID"));
        } catch (const DatabaseError& error) {
            result.problem = error.message;
        }
        db.Transaction([&] {
            const QString sql = "delete from SMSQueue where SMSID = :key" + (isCancelled ? QString() : " and " + unclaimed);
            result.deleted += db.Run(sql, {{"key", row.Value("SMSID")}}).numRowsAffected();
        });
    }
    db.Tell({"SMSQueue"});
    return result;
}

}
