#include "communication/sms/Queue.h"
#include "communication/sms/Background.h"
#include "communication/sms/Subjects.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Errors.h"
#include "platform/system/Progress.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace sms {
namespace {
constexpr int mostNumbers = 51;    // in one request
// Rows that nobody has taken yet.
const QString unclaimed = "SentOn is null and SentID is null";

int Minute() { return int(Now().toSecsSinceEpoch() / 60); }
QString Stamp() { return '\'' + QLocale::c().toString(Now(), "dd MMM, yyyy HH:mm:ss") + "'. "; }
QVariant KeyOrNull(int key) { return key ? QVariant(key) : QVariant(); }

// Rows with the same text and moment, which go out in one request.
struct Batch {
    QString message;
    QDateTime scheduleOn;
    QMap<QString, QVariantList> keys{};    // The rows of each number. A message that was queued twice goes to it once.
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

// Takes the rows for this program, and leaves in the batch only those that no other one has taken. The remark holds if the program ends before
// the answer is stored. Gives the number of rows that were deleted since they were read.
int Claim(Database& db, Batch& batch)
{
    int left = 0;
    QVariantList wanted;
    for (const QVariantList& keys : std::exchange(batch.keys, {})) wanted += keys;
    db.Transaction([&] {
        QSqlQuery claimed =
            db.Run("update SMSQueue set SentID = :minute, Remark = :remark where SMSID in (:batch) and " + unclaimed + " returning SMSID, MobileNo",
                   {{"minute", Minute()}, {"remark", "It may have been sent on " + Stamp()}, {"batch", wanted}});
        while (claimed.next()) batch.keys[claimed.value(1).toString()] << claimed.value(0);
        left = db.Int("select count(*) from SMSQueue where SMSID in (:batch)", {{"batch", wanted}});
    });
    return int(wanted.size()) - left;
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

// Sends rows batch by batch. Each step gives a request, so that the caller decides how to wait for the answer.
class Sending {
public:
    Sending(Database& db, const Gateway& gateway, ServiceType service, const std::vector<Row>& rows)
        : gateway(gateway), db(db), service(service), templates(RegisteredTemplates(db)), batches(BatchesOf(rows))
    {
    }

    size_t Count() const { return batches.size(); }
    size_t Done() const { return done; }
    int Left() const;    // Messages, those under way too.
    bool IsToSend(const QVariant& row) const;
    bool HasNext() const { return isUp && done < batches.size(); }
    const Batch& Next() const { return batches[done]; }
    // Takes the next batch and gives its request. There is none if others have taken all its rows.
    std::optional<Gateway::Call> Begin();
    // Stores the answer. If one service has no credit left and another may carry the batch, this gives the request to that one.
    std::optional<Gateway::Call> Take(const net::Reply& reply);
    // Batches that never had their turn count as stopped if the user cancelled, else as failed.
    Outcome Result(bool isStopped = false) const;

    const Gateway gateway;
    Outcome outcome;

private:
    std::vector<ServiceType> Services();
    bool HasOptedIn(const QString& number);
    Gateway::Call Call() const;

    Database& db;
    const ServiceType service;
    const QStringList templates;
    const std::vector<Batch> batches;
    size_t done = 0;
    Batch batch;                          // the one under way
    std::vector<ServiceType> services;    // those that may carry it, the best one first
    bool isUp = true;                     // The gateway has answered so far. Once it doesn't, the other batches wait in the queue.
    bool knowsStatus = true;              // So has the host that knows who has opted in.
};

// This only decides between two services. So the sending goes on without the host that knows the answer.
bool Sending::HasOptedIn(const QString& number)
{
    try {
        return knowsStatus && gateway.GetOptInStatus({number}).value(number) == OptIn::In;
    } catch (const DatabaseError&) {
        return knowsStatus = false;
    }
}

std::vector<ServiceType> Sending::Services()
{
    if (service == OptedIn) return {OptedIn};
    if (IsTemplateMessage(batch.message, templates)) return {TemplateBased, Promotional};
    const bool isOptedIn = batch.keys.size() == 1 && !batch.scheduleOn.isValid() && HasOptedIn(batch.keys.firstKey());
    return isOptedIn ? std::vector{OptedIn, Promotional} : std::vector{Promotional};
}

Gateway::Call Sending::Call() const
{
    const QDateTime later = batch.scheduleOn > Now() ? batch.scheduleOn : QDateTime();    // What is late already goes at once.
    return gateway.SendCall(services.front(), batch.message, batch.keys.keys(), later);
}

std::optional<Gateway::Call> Sending::Begin()
{
    batch = batches[done];
    services = Services();
    outcome.deleted += Claim(db, batch);
    ++done;
    return batch.keys.isEmpty() ? std::nullopt : std::optional(Call());
}

std::optional<Gateway::Call> Sending::Take(const net::Reply& reply)
{
    const QString text = QString::fromUtf8(reply.body), error = "Unable to connect to internet (" + reply.error + ')';
    const SendReply answer = reply.Ok() ? ParseSendReply(gateway.Type(), text, batch.keys.keys())
                                        : SendReply{.refusal = reply.outcome == net::Reply::Unclear ? QString() : error};
    if (answer.refusal == noCredit && services.size() > 1) {
        services.erase(services.begin());
        return Call();
    }
    outcome += WriteResults(db, batch, answer, reply.Ok() ? gateway.Masked(text).left(200) : error);
    isUp = reply.Ok();
    return {};
}

bool Sending::IsToSend(const QVariant& row) const
{
    const auto holds = [&](const Batch& one) { return std::ranges::any_of(one.keys, [&](const QVariantList& rows) { return rows.contains(row); }); };
    return holds(batch) || std::any_of(batches.begin() + std::ptrdiff_t(done), batches.end(), holds);
}

int Sending::Left() const
{
    int left = int(batch.keys.size());
    for (size_t next = done; next < batches.size(); ++next) left += int(batches[next].keys.size());
    return left;
}

Outcome Sending::Result(bool isStopped) const
{
    Outcome result = outcome;
    result.isCancelled = isStopped;
    for (size_t left = done; left < batches.size(); ++left) {
        const Batch& waiting = batches[left];
        if (!isStopped)
            result.failed += int(waiting.keys.size());
        else
            for (const QString& number : waiting.keys.keys()) result.stopped.emplace_back(number, waiting.message);
    }
    return result;
}

// Neither a failure nor a Cancel is passed on: the user must hear what has gone out, or he would send it again.
Outcome SendRows(Database& db, const Gateway& gateway, ServiceType service, const std::vector<Row>& rows)
{
    Sending sending(db, gateway, service, rows);
    Progress progress("Sending SMS", qint64(sending.Count()));
    bool isStopped = false;
    try {
        while (sending.HasNext()) {
            if (const Batch& batch = sending.Next(); batch.scheduleOn.isValid())
                progress.SetText(QString("Uploading Message (%1/%2) %3 Scheduled on %4")
                                     .arg(QString::number(sending.Done() + 1), QString::number(sending.Count()), batch.message.left(40),
                                          FormatDate(batch.scheduleOn.date())));
            for (auto call = sending.Begin(); call; call = sending.Take(gateway.Ask(*call))) {
            }
            progress.At(qint64(sending.Done()));
        }
    } catch (const DatabaseError& error) {
        sending.outcome.problem = error.message;
    } catch (const Abort&) {
        isStopped = true;
    }
    db.Tell({"SMSQueue"});
    return sending.Result(isStopped);
}

std::vector<std::weak_ptr<const Sending>> inBackground;

// Sends batch after batch from the event loop. Each step gives the next request, whose answer begins another step.
void GoOn(Database& db, const std::shared_ptr<Sending>& sending, const std::function<std::optional<Gateway::Call>()>& step)
{
    const auto call = std::make_shared<std::optional<Gateway::Call>>();
    const auto take = [=] { *call = step(); };
    const auto goOn = [=, &db] {
        if (*call)
            return sending->gateway.Ask(**call, &db, [=, &db](const net::Reply& reply) { GoOn(db, sending, [=] { return sending->Take(reply); }); });
        if (sending->HasNext()) return GoOn(db, sending, [=] { return sending->Begin(); });
        db.Tell({"SMSQueue"});
        sending->Result().Tell({});
    };
    DoUntilDone(db, take, goOn);
}

void OpenWaiting(RecordSet& set, const QString& kind, const Rows& rows)
{
    set.SetSql("select SMSID, MobileNo, Message, CanSend, ScheduleOn, LastDateToSchedule, AppointmentInternalNo from SMSQueue where " + unclaimed +
               " and Message <> '' and " + kind + " and (" + rows.sql + ')');
    set.Open(rows.values);
}

// Asks who has opted in, notes it in the queue, and leaves in `rows` only those that may be sent.
void RefreshOptInStatus(Database& db, const Gateway& gateway, std::vector<Row>& rows)
{
    QStringList numbers;
    for (const Row& row : rows)
        if (!row.Bit("CanSend")) numbers << row.Text("MobileNo");
    numbers.removeDuplicates();
    QHash<QString, OptIn> verdicts;
    try {
        verdicts = gateway.GetOptInStatus(numbers);
    } catch (const DatabaseError&) {    // The gateway itself decides then, as it does where no such host is set.
    }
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

QDateTime LastMoment(const Row& row) { return std::max(row.Value("ScheduleOn").toDateTime(), row.Value("LastDateToSchedule").toDateTime()); }

// Takes away the messages whose day is over, and gives them. A reminder of an appointment is withdrawn once its minute is.
std::vector<Row> TakeLateRows(Database& db, std::vector<Row>& rows)
{
    const auto isReminder = [](const Row& row) { return row.Has("AppointmentInternalNo"); };
    const auto inTime = std::ranges::stable_partition(rows, [&](const Row& row) {
        const QDateTime last = LastMoment(row);
        return last.isNull() || (isReminder(row) ? last.addSecs(60) > Now() : last.date() >= Today());
    });
    std::vector<Row> late(inTime.begin(), inTime.end());
    rows.erase(inTime.begin(), rows.end());
    QVariantList reminders;
    for (const Row& row : late)
        if (isReminder(row)) reminders << row.Value("SMSID");
    if (!reminders.isEmpty()) Withdraw(db, {"SMSID in (:late)", {{"late", reminders}}}, "It was not sent, since the alarm time was over");
    std::erase_if(late, isReminder);
    return late;
}

// Leaves those that the user wants to be sent all the same.
void AskAboutLateRows(Database& db, std::vector<Row>& late)
{
    if (late.empty()) return;
    const QString question = "%1 message(s) could not go out on their day, the first on %2. Do you want to send them now?";
    try {
        if (ask->YesOrNo(question.arg(late.size()).arg(FormatDate(LastMoment(std::ranges::min(late, {}, LastMoment)).date())))) return;
        Withdraw(db, {"SMSID in (:late)", {{"late", KeysOf(late, "SMSID")}}}, dayWasOver);
    } catch (const Abort&) {    // They wait, and the next posting asks again.
    }
    late.clear();
}

// All but the late ones that the user doesn't want to be sent any more.
std::vector<Row> WantedRows(Database& db, std::vector<Row> waiting)
{
    std::vector<Row> late = TakeLateRows(db, waiting);
    AskAboutLateRows(db, late);
    waiting.insert(waiting.end(), late.begin(), late.end());
    return waiting;
}

std::vector<Row> RowsToSchedule(RecordSet& set, const Rows& rows)
{
    OpenWaiting(set, "ScheduleOn is not null and (SMSScheduleID is not null or AppointmentInternalNo is not null)", rows);
    return set.Rows();
}

// Another desk takes up what is queued here, but if its day is over, that desk had its time.
Outcome WithoutAccount(Database& db, const std::vector<Row>& rows)
{
    const auto isLate = [](const Row& row) { return LastMoment(row).date() < Today(); };
    if (AnotherDeskSends(db) && std::ranges::none_of(rows, isLate)) return {.left = int(rows.size())};
    return {.failed = int(rows.size()), .problem = "Scheduled SMS need the account on the page New of the SMS setting"};
}
}

bool AnotherDeskSends(Database& db)
{
    const QDateTime lastOwn = ParseDate(Setting("ValidityReadDate24x7")).endOfDay();    // The last day on which it had an account itself.
    return db.IsServer() && !Gateway(NewGateway).IsSet() &&
           db.Int("select count(*) from SMSQueue where ScheduleOn is not null and SentOn > :since",
                  {{"since", std::max(Now().addMonths(-1), lastOwn)}}) > 0;
}

QStringList RegisteredTemplates(Database& db) { return db.Column<QString>("select Message from SMS where IsTemplate = 1"); }

Values QueueRow(const Message& message)
{
    const auto moment = [](const QDateTime& at) { return at.isValid() ? QVariant(at) : QVariant(); };
    const bool isTooLong = message.text.size() > longestMessage;
    const QString why = QString("It was not sent, since it has %1 characters and an SMS holds %2").arg(message.text.size()).arg(longestMessage);
    return {{"MobileNo", NormaliseMobileNo(message.mobile)},
            {"Name", message.name.isEmpty() ? message.mobile : message.name.left(50)},
            {"Message", message.text.left(longestMessage)},
            {"SentID", isTooLong ? QVariant(0) : QVariant()},
            {"Remark", isTooLong ? QVariant(why) : QVariant()},
            {"ReceivedOn", Now()},
            {"MemberInternalNo", KeyOrNull(message.member)},
            {"FamilyInternalNo", KeyOrNull(message.family)},
            {"SMSScheduleID", KeyOrNull(message.schedule)},
            {"SMSScheduleDetailID", KeyOrNull(message.run)},
            {"AppointmentInternalNo", KeyOrNull(message.appointment)},
            {"Subject", message.subject.isEmpty() ? QVariant() : message.subject},
            {"ScheduleOn", moment(message.scheduleOn)},
            {"LastDateToSchedule", moment(message.lastDateToSchedule)}};
}

namespace {
// Messages of which nobody knows whether they are in the queue, since the answer to their commit was lost. Who sends them again gets these.
struct Unanswered {
    qint64 transaction;
    std::vector<Message> messages;
    Queued queued;
};
std::optional<Unanswered> unanswered;
}

Queued QueueMessages(Database& db, const std::vector<Message>& messages)
{
    if (unanswered && unanswered->messages == messages) {
        const bool isQueued = db.WasCommitted(unanswered->transaction);
        const Queued before = std::exchange(unanswered, {})->queued;
        if (isQueued) return before;
    }
    unanswered.reset();
    QStringList columns;
    for (const auto& [column, value] : QueueRow({})) columns << column;
    std::vector<QVariantList> rows;
    for (const Message& message : WithNotes(messages)) {
        if (!IsValidMobileNo(message.mobile)) continue;
        rows.emplace_back();
        for (const auto& [column, value] : QueueRow(message)) rows.back() << value;
    }
    Queued queued{{"1 = 0"}, int(messages.size() - rows.size())};
    if (rows.empty()) return queued;
    try {
        db.Transaction([&] {
            int key = db.GetNextId("SMSQueue", int(rows.size()));
            queued.rows = {"SMSID between :first and :last", {{"first", key}, {"last", key + int(rows.size()) - 1}}};
            for (QVariantList& row : rows) row << key++;
            db.Insert("SMSQueue", columns << "SMSID", rows);
            db.Tell({"SMSQueue"});
        });
    } catch (const CommitUnanswered& lost) {
        unanswered = {lost.transaction, messages, queued};
        QObject::connect(&db, &QObject::destroyed, [] { unanswered.reset(); });    // Another book has other keys.
        throw;
    }
    return queued;
}

void Withdraw(Database& db, const Rows& rows, const QString& why)
{
    Values values = rows.values;
    values.push_back({"why", why});
    db.Transaction([&] { db.Run("update SMSQueue set SentID = 0, Remark = :why where " + unclaimed + " and (" + rows.sql + ')', values); });
    db.Tell({"SMSQueue"});
}

void Forget(Database& db, const Rows& rows)
{
    Values values = rows.values;
    values.push_back({"old", Today().addYears(-1)});
    db.Transaction([&] {
        db.Run("delete from SMSQueue where (SMSScheduleID is null or Subject is null or ScheduleOn < :old) and (" + rows.sql + ')', values);
        db.Run("update SMSQueue set ReceivedOn = null, MessageID = case when SentOn is null then MessageID end, SentOn = null, SentID = 0, "
               "Remark = null, Name = '', Message = null, MemberInternalNo = null, FamilyInternalNo = null where " +
                   rows.sql,
               rows.values);
    });
    db.Tell({"SMSQueue"});
}

Outcome& Outcome::operator+=(const Outcome& more)
{
    sent += more.sent, failed += more.failed, unclear += more.unclear, skipped += more.skipped, deleted += more.deleted, left += more.left;
    stopped += more.stopped;
    isCancelled |= more.isCancelled;
    if (!more.problem.isEmpty()) problem = more.problem;
    return *this;
}

QSet<int> Outcome::Unreached(const std::vector<Message>& messages) const
{
    const QSet<std::pair<QString, QString>> waiting(stopped.begin(), stopped.end());
    QSet<int> unreached;
    for (const Message& message : messages)
        if (waiting.contains({NormaliseMobileNo(message.mobile), message.text}))
            for (const int place : message.places) unreached << place;
    return unreached;
}

void Outcome::Tell(const QString& success, const QString& nothing) const
{
    QStringList lines;
    const auto count = [&](int number, const QString& what) {
        if (number) lines << Tr(what).arg(number);
    };
    count(failed, "%1 message(s) could not be sent and wait in the SMS queue");
    count(unclear, "%1 message(s) may have been sent. Please see the SMS History");
    count(skipped, "%1 message(s) were left out because the mobile number is not valid");
    count(deleted, "%1 message(s) were not sent, since they were deleted meanwhile");
    count(int(stopped.size()), "%1 message(s) were not sent, since you cancelled");
    const QString byOthers = "%1 message(s) go out from the desk that has the SMS account";
    if (lines.isEmpty()) return success.isEmpty() ? void() : ask->Say(sent ? success : left ? Tr(byOthers).arg(left) : nothing);
    count(sent, "%1 message(s) went out");
    count(left, byOthers);
    if (!problem.isEmpty()) lines << Tr(problem);
    ask->Say(lines.join('\n'), Ask::Warning);
}

Outcome SendQueue(Database& db, const Gateway& gateway, ServiceType service, const Rows& rows)
{
    RecordSet set(db, {});
    OpenWaiting(set, "SMSScheduleID is null and ScheduleOn is null", rows);
    std::vector<Row> waiting = WantedRows(db, set.Rows());
    const size_t wanted = waiting.size();
    if (service == OptedIn) RefreshOptInStatus(db, gateway, waiting);
    Outcome outcome{.failed = int(wanted - waiting.size())};
    return outcome += SendRows(db, gateway, service, waiting);
}

Outcome UploadScheduledQueue(Database& db, const Rows& rows)
{
    RecordSet set(db, {});
    const std::vector<Row> waiting = WantedRows(db, RowsToSchedule(set, rows));
    if (waiting.empty()) return {};
    const Gateway gateway(NewGateway);
    return gateway.IsSet() ? SendRows(db, gateway, Promotional, waiting) : WithoutAccount(db, waiting);
}

static void SendInBackground(Database& db, std::vector<Row> waiting)
{
    // An earlier posting may still be sending some of them.
    std::erase_if(waiting, [](const Row& row) {
        return std::ranges::any_of(inBackground, [&](const auto& sending) {
            const auto running = sending.lock();
            return running && running->IsToSend(row.Value("SMSID"));
        });
    });
    if (waiting.empty()) return;
    const Gateway gateway(NewGateway);
    if (!gateway.IsSet()) return WithoutAccount(db, waiting).Tell({});
    const auto sending = std::make_shared<Sending>(db, gateway, Promotional, waiting);
    inBackground.push_back(sending);
    QObject::connect(&db, &QObject::destroyed, [] { inBackground.clear(); });
    GoOn(db, sending, [=] { return sending->Begin(); });
}

void UploadInBackground(Database& db, const Rows& rows)
{
    RecordSet set(db, {});
    std::vector<Row> waiting = RowsToSchedule(set, rows), late = TakeLateRows(db, waiting);
    SendInBackground(db, waiting);    // Nobody may be there to answer the question.
    AskAboutLateRows(db, late);
    SendInBackground(db, late);
}

int LeftInBackground()
{
    int left = 0;
    for (const auto& sending : inBackground)
        if (const auto running = sending.lock()) left += running->Left();
    return left;
}

int SentLately() { return Minute() - 5; }

// The claim has left a remark that ends where the reason would stand.
Outcome NoteUnanswered(Database& db)
{
    const QString why = "The program ended before the gateway had answered";
    int count = 0;
    db.Transaction([&] {
        count = db.Run("update SMSQueue set Remark = Remark || :why where SentOn is null and SentID between 1 and :before and Remark like :open",
                       {{"why", why}, {"before", SentLately() - 1}, {"open", "It may have been sent on '%'. "}})
                    .numRowsAffected();
    });
    return {.unclear = count, .problem = count ? why : QString()};
}

void OfferUnclearRows(Database& db, const Rows& rows)
{
    const QString unclear = " where SentOn is null and SentID between 1 and :before and (" + rows.sql + ')';
    Values values = rows.values;
    values.push_back({"before", SentLately() - 1});
    const int count = db.Int("select count(*) from SMSQueue" + unclear, values);
    if (count && ask->Yes(QString("%1 message(s) may have been sent already. Do you want to send them again?").arg(count)))
        db.Transaction([&] { db.Run("update SMSQueue set SentID = null" + unclear, values); });
}

}
