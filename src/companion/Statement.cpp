/*
 * Turns a stored statement and the values of a schedule into the checked list of people to write
 * to. ResolveScheduleSQL gathers the parameters, shifts FromDay and UptoDay to the days that this
 * run has to cover, and converts each value by its type. It then runs the statement, strikes out
 * those who are not to be asked, and adds columns that messages may name.
 */
#include "communication/sms/Templates.h"
#include "companion/Schedule.h"
#include "core/People.h"
#include "platform/data/Show.h"

namespace companion {

QVariant ParameterValue(const QString& type, const QString& text, QDate execOn)
{
    if (type == "I" || type == "B" || type == "A") {
        bool isNumber = false;
        const int number = text.toInt(&isNumber);
        Refuse(!isNumber, QString("\"%1\" is not a number").arg(text), "ParamValue");
        // Type A counts from the day of the run: 3 on 10 May gives 13 May. A negative number gives
        // a day before it.
        return type == "A" ? QVariant(execOn.addDays(number)) : QVariant(number);
    }
    if (type == "D") {
        Refuse(!ParseDate(text).isValid(), QString("\"%1\" is not a date").arg(text), "ParamValue");
        return ParseDate(text);
    }
    // An S without a comma stays one text, blanks included, and so does the text of an unknown
    // type.
    if (type != "S" || !text.contains(',')) return text;
    // Quotes keep commas and blanks inside one item: "Rao, K", Shah gives the two items Rao, K and
    // Shah. Without quotes a blank separates, too, so New Delhi, Agra gives three.
    static const QRegularExpression item("\"([^\"]*)\"|[^,\\s]+");
    QVariantList items;
    for (auto all = item.globalMatch(text); all.hasNext();) {
        const QRegularExpressionMatch found = all.next();
        // The last captured index is 1 for a quoted item, which leaves out its quotes, and 0 for a
        // plain one, which is the whole match.
        items << found.captured(found.lastCapturedIndex());
    }
    return items;
}

// The first run of a schedule, and one after a pause, also lists the nearer days that no run has listed, if their SMS can still go in time.
static int FirstDayListed(Database& db, Row schedule, int usual, QDate execOn)
{
    if (schedule.Text("Type") == "W") return usual;    // Wishes count their year from the usual day.
    RecordSet runs(db, "select ExecOn, FollowedOn from SMSScheduleDetail where SMSScheduleID = :schedule and ExecOn < :execOn "
                       "order by ExecOn desc limit 1");
    runs.Open({{"schedule", schedule.Value("SMSScheduleID")}, {"execOn", execOn}});
    const Row last = runs.Current();
    const int inTime = schedule.Int("DeliveryBefore");
    // With no earlier run, the list starts as near as the SMS can still go in time: usually 5 days
    // ahead with DeliveryBefore 2, it starts at 2.
    if (!last) return std::min(usual, inTime);
    const QDate day = last.Date("ExecOn"), next = last.Has("FollowedOn") ? last.Date("FollowedOn") : day.addDays(DaysToNextRun(schedule, day));
    // Say the usual day is 7, DeliveryBefore is 2, and the run due on 8 May is made on 10 May.
    // Then 7 - 2 = 5 is the first day listed, which is 15 May, just where the run of 8 May would
    // have begun. After a long pause DeliveryBefore is the limit, and without a gap the usual day
    // stays.
    return std::min(usual, std::max(inTime, usual + int(execOn.daysTo(next))));
}

// What texts of the same kind can name on the home page, too, whichever list they go by.
static void Complete(Database& db, CheckedRows& list)
{
    const auto has = [&](const char* column) { return list.columns.contains(column, Qt::CaseInsensitive); };
    // A column that the list brings itself is left as it is.
    const auto add = [&](const char* column, const std::function<QVariant(const NamedValues&)>& value) {
        if (has(column)) return;
        list.columns << column;
        for (NamedValues& row : list.rows) row.Set(column, value(row));
    };
    if (has("ActualPremium")) add("Premium", [](const NamedValues& due) { return due.Value("ActualPremium"); });
    if (has("PolicyNo") || !has("MemberInternalNo")) return;
    QVariantList people;
    for (const NamedValues& row : list.rows) people << row.Int("MemberInternalNo");
    RecordSet members(db, "select MemberInternalNo, ActualBirthDate from Member where MemberInternalNo in (:people)");
    members.Open({{"people", people}});
    QHash<int, QVariant> born;
    for (const Row& member : members.Rows()) born[member.Int("MemberInternalNo")] = member.Value("ActualBirthDate");
    add("ActualBirthDate", [&](const NamedValues& row) { return born.value(row.Int("MemberInternalNo")); });
    // The column is added without a value, so that it is offered as a field and ConfirmFields
    // knows it.
    add("Age", [](const NamedValues&) { return QVariant(); });    // That of the day on which he is wished well.
}

// Whoever is left of a couple is asked for neither premiums nor interest on a policy that the first death has ended.
static void AskNothingAfterDeath(Database& db, CheckedRows& list)
{
    if (!list.columns.contains("ActualPremium", Qt::CaseInsensitive) && !list.columns.contains("InterestAmount", Qt::CaseInsensitive)) return;
    const auto ended = db.Column<QSet<int>>("select PolicyPropInternalNo from PolicyProposal where EndedOn is not null");
    std::erase_if(list.rows, [&](const NamedValues& row) { return ended.contains(row.Int("PolicyPropInternalNo")); });
}

CheckedRows ResolveScheduleSQL(Database& db, const QString& statement, int scheduleID, int statementID, QDate execOn, QDate next)
{
    RecordSet schedules(db, "select * from SMSSchedule where SMSScheduleID = :schedule");
    schedules.Open({{"schedule", scheduleID}});
    const Row schedule = schedules.Current();
    // The value of the schedule goes before the default of the statement. The left join keeps
    // parameters for which the schedule has stored nothing, and Daily is the default in either
    // case.
    RecordSet parameters(db, "select p.ParamName, p.ParamDataType, p.ParamValue as Daily, coalesce(v.ParamValue, p.ParamValue) as ParamValue "
                             "from SQLStatementParam p "
                             "left join SMSScheduleSQLParam v on v.SMSScheduleID = :schedule and v.SQLStatementID = p.SQLStatementID "
                             "and v.SQLStatementParamID = p.SQLStatementParamID where p.SQLStatementID = :statement");
    parameters.Open({{"schedule", scheduleID}, {"statement", statementID}});
    const QVariantList dead = KeysIn(db, peopleWhoDied), nobody{0};    // An empty list would leave out all.
    Values values{{"ExecOn", execOn}, {"Widowed", nobody + KeysIn(db, widowedPeople)}};
    for (const Row& row : parameters.Rows()) {
        QString value = row.Text("ParamValue");
        const int daily = row.Int("Daily");
        // FromDay is moved for a run whose next day is given. Without one, the list keeps the
        // stored first day.
        if (next.isValid() && row.Text("ParamName") == "FromDay" && row.Text("ParamDataType") == "A")
            value = QString::number(FirstDayListed(db, schedule, value.toInt(), execOn));
        // An UptoDay of the user's own is left alone. A suggested one is worked out again, since
        // the real distance to the next run may differ from that of the rule.
        if (schedule && row.Text("ParamName") == "UptoDay" && IsSuggestedUptoDay(schedule, daily, value))
            value = QString::number(DaysListed(schedule, daily, next.isValid() ? int(execOn.daysTo(next)) : DaysToNextRun(schedule, execOn)));
        values.push_back({row.Text("ParamName"), ParameterValue(row.Text("ParamDataType"), value, execOn)});
    }
    CheckedRows list = RunCheckedSql(db, statement, values);
    const sms::Payers payers(db);
    for (NamedValues& row : list.rows) payers.Address(row);
    // The dead are struck out after Address has worked on the rows, so MemberInternalNo is judged
    // as it stands then. Complete comes last and looks up nobody who has been struck out.
    std::erase_if(list.rows, [&](const NamedValues& row) { return dead.contains(row.Int("MemberInternalNo")); });
    AskNothingAfterDeath(db, list);
    Complete(db, list);
    return list;
}

}
