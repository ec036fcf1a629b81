#include "communication/sms/Figures.h"
#include "communication/sms/Templates.h"
#include "companion/Posting.h"
#include "companion/Schedule.h"
#include "core/LookUps.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace companion {
namespace {

// The first day of which the run lists birthdays and anniversaries. Some lists don't say it; those look half a year back and ahead.
QDate FirstListed(Database& db, Row run)
{
    QSqlQuery from = db.Run("select p.ParamDataType, coalesce(v.ParamValue, p.ParamValue) from SQLStatementParam p left join SMSScheduleSQLParam v "
                            "on v.SMSScheduleID = :schedule and v.SQLStatementID = p.SQLStatementID and "
                            "v.SQLStatementParamID = p.SQLStatementParamID where p.SQLStatementID = :list and p.ParamName = 'FromDay'",
                            {{"schedule", run.Value("SMSScheduleID")}, {"list", run.Value("SQLStatementID")}});
    const QDate execOn = run.Date("ExecOn"),
                first = from.next() ? ParameterValue(from.value(0).toString(), from.value(1).toString(), execOn).toDate() : QDate();
    return first.isValid() ? first : execOn.addMonths(-6);
}

// A date that is still to come is no anniversary.
QDate AnniversaryFrom(QDate first, QDate date)
{
    if (!date.isValid() || date >= first) return date;
    const QDate day = BirthdayInYear(first.year(), date);
    return day < first ? BirthdayInYear(first.year() + 1, date) : day;
}

sms::Message Scheduled(sms::Message message, Row run, QDate date)
{
    const QDate execOn = run.Date("ExecOn");
    const QTime hour(10, 0);
    message.schedule = run.Int("SMSScheduleID");
    message.run = run.Int("SMSScheduleDetailID");
    message.scheduleOn = {date.isValid() ? date.addDays(-run.Int("DeliveryBefore")) : execOn, hour};
    const QDate last = execOn.addDays(run.Bit("ExecuteOnMiss") ? run.Int("MaxMissDays") : 0);
    // Who confirms a run after its day wants it to go.
    message.lastDateToSchedule = {run.Bit("ConfirmBeforeScheduling") ? std::max(last, Today()) : last, hour};
    return message;
}

// A row whose figures can't be worked out loses its message. What is owed on a policy or its loan is asked for with the first of its dues; each
// later one asks for itself alone.
std::vector<NamedValues> WithFigures(std::vector<NamedValues> rows, const QString& type)
{
    std::vector<NamedValues> complete;
    std::set<int> asked;
    for (NamedValues& row : rows) {
        if (!sms::IsValidMobileNo(sms::MobileOf(row))) continue;
        try {
            const int policy = row.Int("PolicyPropInternalNo");
            const bool isLater = policy && !asked.insert(policy).second;
            // A list of loans may stand in a schedule of wishes. Whatever the type, no client reads "interest Rs. " without its figure.
            const auto lacks = [&](const char* figure) { return row.Value(figure).isNull(); };
            sms::AddPremiumFigures(row, isLater);
            if (type == "L" || lacks("NetDueAmount")) sms::AddLoanFigures(row, isLater);
            if (type == "C" || lacks("MaturityAmount")) sms::AddMaturityAmount(row);
            complete.push_back(std::move(row));
        } catch (const DatabaseError& error) {
            qWarning() << "A scheduled SMS was left out:" << error.message;
        }
    }
    return complete;
}

std::vector<sms::Message> MessagesOf(Database& db, Row run, const CheckedRows& list)
{
    const std::vector<NamedValues> rows = WithFigures(list.rows, run.Text("Type"));
    const QString dateColumn = run.Text("DeliveryField"), summary = GetSummarySMSMessage(run.Int("SMSInternalNo"));
    const sms::PremiumText texts({run.Text("SMSMessage"), true});
    const QDate firstWish = run.Text("Type") == "W" ? FirstListed(db, run) : QDate();
    const auto single = [&](const NamedValues& row) {
        return Scheduled(sms::MessageTo(row, texts.For(row)), run, AnniversaryFrom(firstWish, row.Date(dateColumn)));
    };
    const bool isSummarised = !rows.empty() && sms::IsSummary(summary) && rows[0].KnowsAll({"NetPremium", dateColumn});
    std::vector<sms::Message> messages;
    std::vector<NamedValues> shared;
    for (const NamedValues& row : rows) isSummarised && !texts.IsByBank(row) ? shared.push_back(row) : messages.push_back(single(row));
    for (const auto& own : sms::ByMobile(shared, dateColumn))
        messages.push_back(own.size() == 1 ? single(own[0])
                                           : Scheduled(sms::SummaryOf(own, dateColumn, {summary, true}), run, own.front().Date(dateColumn)));
    return messages;
}

// What a number has from another run already: the days of two runs may overlap, and after a Reset a run is made anew, although the gateway
// may have kept some of its messages.
void LeaveOutRepeats(Database& db, Row run, std::vector<sms::Message>& messages)
{
    if (messages.empty()) return;
    RecordSet others(db, "select q.MobileNo, q.Message, q.ScheduleOn, d.ExecOn from SMSQueue q join SMSScheduleDetail d "
                         "on d.SMSScheduleDetailID = q.SMSScheduleDetailID where q.SMSScheduleID = :schedule and d.SMSScheduleDetailID <> :run "
                         "and coalesce(q.SentID, 1) <> 0 and (d.ExecOn = :day or q.ScheduleOn >= :first)");
    others.Open({{"schedule", run.Value("SMSScheduleID")},
                 {"run", run.Value("SMSScheduleDetailID")},
                 {"day", run.Date("ExecOn")},
                 {"first", std::ranges::min(messages, {}, &sms::Message::scheduleOn).scheduleOn}});
    QMultiHash<QString, Row> had;
    for (const Row& other : others.Rows()) had.insert(other.Text("MobileNo"), other);
    std::erase_if(messages, [&](const sms::Message& message) {
        return std::ranges::any_of(had.values(sms::NormaliseMobileNo(message.mobile)), [&](const Row& other) {
            const bool isSameText = other.Text("Message") == message.text,
                       isSameMoment = other.Value("ScheduleOn").toDateTime() == message.scheduleOn;
            return other.Date("ExecOn") == run.Date("ExecOn") ? isSameText || isSameMoment : isSameText && isSameMoment;
        });
    });
}
}

QString QueueRun(Database& db, int key)
{
    RecordSet found(db, "select s.*, d.SMSScheduleDetailID, d.ExecOn, d.SQLStatement from SMSSchedule s join SMSScheduleDetail d "
                        "on d.SMSScheduleID = s.SMSScheduleID where d.SMSScheduleDetailID = :run and d.IsActive = 1");
    found.Open({{"run", key}});
    const Row run = found.Current();
    if (!run) return {};
    CheckedRows list;
    try {
        list = ResolveScheduleSQL(db, run.Text("SQLStatement"), run.Int("SMSScheduleID"), run.Int("SQLStatementID"), run.Date("ExecOn"));
    } catch (const DatabaseError&) {
        return "Invalid SQL Statement.";
    }
    for (const char* column : {"MemberInternalNo", "Name", "MobileNo"})
        if (!list.columns.contains(column, Qt::CaseInsensitive)) return "Valid fields not found.";
    std::vector<sms::Message> messages = MessagesOf(db, run, list);
    LeaveOutRepeats(db, run, messages);
    db.Transaction([&] {
        if (db.Run("update SMSScheduleDetail set IsActive = 0 where SMSScheduleDetailID = :run and IsActive = 1", {{"run", key}}).numRowsAffected())
            sms::QueueMessages(db, messages);
    });
    return {};
}

}
