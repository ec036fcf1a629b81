#include "companion/RunMessages.h"
#include "communication/sms/Figures.h"
#include "communication/sms/Templates.h"
#include "companion/Schedule.h"
#include "core/LookUps.h"
#include "platform/data/ConnectionLost.h"
#include "platform/data/Dates.h"
#include "platform/system/CleanText.h"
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

// What a row of the list gets besides its own columns: the day that its message is about, and what nobody should be told twice.
const QString occasionDay = "Occasion day", occasion = "Occasion";

sms::Message Scheduled(sms::Message message, Row run, const std::vector<NamedValues>& about)
{
    const QDate execOn = run.Date("ExecOn"), day = about.front().Date(occasionDay);
    const QTime hour(10, 0);
    message.schedule = run.Int("SMSScheduleID");
    message.run = run.Int("SMSScheduleDetailID");
    message.scheduleOn = {day.isValid() ? day.addDays(-run.Int("DeliveryBefore")) : execOn, hour};
    // A Reset may have made the run again after its day.
    const QDate last = std::max(execOn.addDays(run.Bit("ExecuteOnMiss") ? run.Int("MaxMissDays") : 0), run.Date("CreatedOn"));
    // Who confirms a run after its day wants it to go. So does who has his SMS go earlier from now on, as long as what they tell of is to come.
    message.lastDateToSchedule = {run.Bit("ConfirmBeforeScheduling") || day >= Today() ? std::max(last, Today()) : last, hour};
    QStringList subjects;
    for (const NamedValues& row : about) subjects << row.Text(occasion);
    message.subject = subjects.join('\n');
    return message;
}

// A row whose figures can't be worked out loses its message. What is owed on a policy or its loan is asked for with the first of its dues; each
// later one asks for itself alone. But the bank takes in one debit what it has not got before, and one message tells of that.
std::vector<NamedValues> WithFigures(std::vector<NamedValues> rows, const QString& type, const QString& dateColumn)
{
    std::vector<NamedValues> complete;
    std::set<int> asked;
    std::map<std::pair<int, QDate>, size_t> debits;
    for (NamedValues& row : rows) {
        if (!IsValidMobileNo(sms::MobileOf(row))) continue;
        try {
            row.Set(occasionDay, row.Date(dateColumn));    // A debit names the last of its dues.
            const int policy = row.Int("PolicyPropInternalNo");
            const bool isLater = asked.contains(policy);
            // A list of loans may stand in a schedule of wishes. Whatever the type, no client reads "interest Rs. " without its figure.
            const auto lacks = [&](const char* figure) { return row.Value(figure).isNull(); };
            if (!sms::AddPremiumFigures(row, isLater)) continue;
            if (type == "L" || lacks("NetDueAmount")) sms::AddLoanFigures(row, isLater);
            if ((type == "C" || lacks("MaturityAmount")) && !sms::AddMaturityAmount(row)) continue;
            const QDate debit = row.Date("ECSDate");
            if (policy && !debit.isValid()) asked.insert(policy);    // What the bank takes asks the client for nothing.
            if (policy && debit.isValid())
                if (const auto [own, isFirst] = debits.try_emplace({policy, debit}, complete.size()); !isFirst) {
                    complete[own->second] = std::move(row);
                    continue;
                }
            complete.push_back(std::move(row));
        } catch (const ConnectionLost&) {
            throw;
        } catch (const DatabaseError& error) {
            qWarning() << "A scheduled SMS was left out:" << error.message;
        }
    }
    return complete;
}

std::vector<NamedValues> WantedRows(Database& db, Row run, const CheckedRows& list, const IsWanted& isWanted)
{
    const QString dateColumn = run.Text("DeliveryField");
    // The days of people come round every year, also where the type says otherwise.
    const bool areWishes = run.Text("Type") == "W" || !list.columns.contains("PolicyNo", Qt::CaseInsensitive);
    const QDate firstWish = areWishes ? FirstListed(db, run) : QDate();
    std::vector<NamedValues> rows = WithFigures(list.rows, run.Text("Type"), dateColumn);
    std::erase_if(rows, [&](NamedValues& row) {
        const QDate date = row.Date(occasionDay), day = firstWish.isValid() ? AnniversaryFrom(firstWish, date) : date;
        const QString policy = row.Text(row.Knows("PolicyPropInternalNo") ? "PolicyPropInternalNo" : "PolicyNo");
        row.Set(occasionDay, day);
        if (const QDate born = row.Date("ActualBirthDate"); born.isValid() && row.Value("Age").isNull()) row.Set("Age", CompletedYears(born, day));
        if (areWishes) row.Set(dateColumn, day);    // as the home page has it: nobody is wished on a day of 1980
        row.Set(occasion, QStringList{row.Text("MemberInternalNo"), policy, day.toString(Qt::ISODate)}.join(' '));
        const QDate upTo = day.isValid() ? std::max(day, day.addDays(-run.Int("DeliveryBefore"))) : run.Date("ExecOn");
        return !isWanted(row.Text(occasion), upTo);
    });
    return rows;
}
}

RunMessages MessagesOf(Database& db, Row run, const CheckedRows& list, const IsWanted& isWanted)
{
    std::vector<NamedValues> rows = WantedRows(db, run, list, isWanted);
    const QString dateColumn = run.Text("DeliveryField"), summary = GetSummarySMSMessage(run.Int("SMSInternalNo"));
    const bool isTyped = run.Bit("IsTyped");
    const sms::PremiumText texts({run.Text("SMSMessage")}, isTyped);
    RunMessages made;
    // Whoever pays himself is not told that his bank will, and nobody reads "Rs.n/a". A field that the whole list lacks was confirmed.
    std::erase_if(rows, [&](const NamedValues& row) {
        const QString field = sms::FieldWithoutValue(texts.For(row).Message, row, sms::KnownField);
        made.lackRates += row.Text(QString(field).remove('{').remove('}')) == sms::notAvailable;
        return !field.isEmpty();
    });
    const bool isSummarised = !isTyped && sms::IsSummary(summary) && !rows.empty() && rows[0].KnowsAll({"NetPremium", dateColumn});
    std::vector<NamedValues> shared;
    const auto single = [&](const NamedValues& row) { made.messages.push_back(Scheduled(sms::MessageTo(row, texts.For(row)), run, {row})); };
    for (const NamedValues& row : rows) isSummarised && !texts.IsByBank(row) ? shared.push_back(row) : single(row);
    for (const auto& own : sms::ByMobile(shared, dateColumn))
        own.size() == 1 ? single(own[0]) : made.messages.push_back(Scheduled(sms::SummaryOf(own, dateColumn, {summary}), run, own));
    return made;
}

}
