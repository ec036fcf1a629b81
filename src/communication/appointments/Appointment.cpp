/*
 * Describes the register of appointments: its form, its list, the rules between fields and the
 * steps around saving. Start fills a new record, and the rules keep AppWith and TimeOfDay, which
 * are extra fields beside the table's columns, in step with MemberInternalNo and AppointmentTime.
 * Check refuses what can't be saved, clears the alarm field that isn't in use and queues the
 * reminder; Saved switches the alert on again and hands the reminder over. AppointmentMoment and
 * AlarmMoment put the stored parts together into the times that Check compares.
 */
#include "communication/appointments/Appointment.h"
#include "communication/appointments/SmsReminder.h"
#include "communication/sms/Gateway.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "core/People.h"
#include "platform/data/Show.h"
#include "platform/entity/Outdated.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"
#include "platform/system/Today.h"

using namespace entity;

namespace appointments {
namespace {
const QString timeFormat = "HH:mm";

// Cuts off the seconds, so that moments compare by the minute: 14:30:45 becomes 14:30. An invalid
// time has -1 for its hour and minute and counts as midnight.
QDateTime WholeMinute(QDate day, QTime time) { return {day, QTime(std::max(0, time.hour()), std::max(0, time.minute()))}; }
// An empty AppWith counts as a client, too.
bool IsWithClient(Row row) { return row.Text("AppWith") != "Other"; }
// Appointments are made with clients and with prospects.
const entity::Press openPerson{[](Row row, Screens& screens) {
    const int person = row.Int("MemberInternalNo");
    screens.Open(person && !IsClient(person) ? "ProspectiveClient" : "Member", row.Value("MemberInternalNo"));
}};
// Whether the alarm is kept as a span before the appointment and not as a fixed moment. Without a
// type it is false, so the form shows AlarmOn then.
bool IsAhead(Row row) { return row.Has("AlarmType") && row.Text("AlarmType") != "F"; }

void Start(Row row)
{
    row["AppointmentFixedOn"] = Today();
    row["AppointmentDate"] = Today();
    row["AppointmentTime"] = WholeMinute(Today(), Now().time());
    row["MobileNo"] = sms::Setting("SMSMobile24x7");
}

void ChooseWith(Row row)
{
    // Unless AppWith itself was changed, it is derived: a record with a member or a new one is for
    // a client, a stored one without a member is for somebody else. A change by hand goes on to
    // clear the person, so that the old telephone numbers don't stay with a new name.
    if (!row.Woke("AppWith")) return row.Set("AppWith", row.Has("MemberInternalNo") || row.IsNew() ? "Client" : "Other");
    for (const char* column : {"MemberInternalNo", "Name", "Phone1", "Phone2"}) row[column] = QVariant();
}

void ChooseMember(Row row)
{
    // Copies the name and numbers only when the member was changed. Otherwise numbers that were
    // corrected in the appointment would be overwritten.
    if (!row.Woke("MemberInternalNo") || !IsWithClient(row)) return;
    RecordSet found(Db(), "select m.Name, Home.Phone1, Home.Phone2 from Member m" + JoinAddresses() + "where m.MemberInternalNo = :member");
    found.Open({{"member", row.Value("MemberInternalNo")}});
    for (const char* column : {"Name", "Phone1", "Phone2"}) row[column] = found.Current().Value(column);
}

void TakeTime(Row row)
{
    if (row.Woke("TimeOfDay")) {
        const QTime time = ParseTime(row.Text("TimeOfDay"));
        Refuse(!time.isValid(), QString("\"%1\" is not a time").arg(row.Text("TimeOfDay")), "TimeOfDay");
        // The day is just a carrier for the time. AppointmentMoment takes the day from
        // AppointmentDate.
        row["AppointmentTime"] = QDateTime(Today(), time);
    }
    // Gives a loaded record its text, and brings a typed time into the same form.
    row["TimeOfDay"] = row.Value("AppointmentTime").toDateTime().toString(timeFormat);
}

void Check(Row row)
{
    Refuse(!row.Has("Name"), "Name must have a value", IsWithClient(row) ? "MemberInternalNo" : "Name");
    Refuse(!row.Has("AppointmentDate"), "Date must have a value", "AppointmentDate");
    Refuse(!row.Has("AlarmType"), "Alarm cannot be blank", "AlarmType");
    // Clears the alarm field of the other kind, so that a value left from before the type was
    // changed isn't stored.
    row[IsAhead(row) ? "AlarmOn" : "AlarmBefore"] = QVariant();
    if (IsAhead(row)) {
        // Tests for null because 0 is allowed: the alarm then comes at the time of the appointment
        // itself.
        Refuse(row.Value("AlarmBefore").isNull(), "Alarm Before should cannot be blank", "AlarmBefore");
        Refuse(row.Int("AlarmBefore") < 0, "Alarm Before cannot be less than zero", "AlarmBefore");
    } else {
        // For an appointment at 14:30, a fixed alarm at 14:30 still passes and one at 14:31 is
        // refused.
        Refuse(!row.Has("AlarmOn") || AlarmMoment(row) > AppointmentMoment(row), "Alarm On should be less than Appointment date and time", "AlarmOn");
    }
    // Whoever moves an appointment easily forgets its fixed alarm.
    const bool isForgotten = !IsAhead(row) && !row.IsNew() && row.Changed("AppointmentDate") && !row.Changed("AlarmOn") && AlarmMoment(row) < Now();
    // Asks only while the appointment lies ahead. Say it is 12 June and an appointment is moved
    // from the 10th to the 20th with its alarm left on the 9th: the question comes. If it is moved
    // to the 11th, it is over anyway and is saved without asking.
    if (isForgotten && AppointmentMoment(row) > Now() &&
        !ask->Yes(QString("The alarm was set for %1, which is over. Do you want to save?").arg(FormatDate(row.Date("AlarmOn")))))
        throw Abort{};
    row["ShowAlert"] = true;
    if (row.Has("MemberInternalNo"))    // His name may have been corrected since.
        row["Name"] = Db().Value("select Name from Member where MemberInternalNo = :member", {{"member", row.Value("MemberInternalNo")}});
    // Stands after the refusals and the question, so that none of them can leave a reminder
    // queued, and after the name was brought up to date.
    QueueReminder(row);
}

// The telephone numbers are this person's, and the reminder tells what stands here. Another desk may only have seen the alarm meanwhile.
void RefuseChanged(Row row)
{
    // The columns come from the schema, so one that is added to the table is compared without a
    // change here.
    QStringList columns;
    for (const ColumnInfo& column : Schema::Get().Find("Appointment")->columns)
        if (column.name != "ShowAlert") columns << column.name;
    RefuseChangedMeanwhile(row, columns);
}

// While the dialog was open, the alarm may have come and been acknowledged. As it was saved, the appointment has one again.
void Saved(Row row)
{
    Db().Run("update Appointment set ShowAlert = 1 where AppointmentInternalNo = :key", {{"key", row.Value("AppointmentInternalNo")}});
    HandOverReminder(row);
}
}

// The day comes from one column and the time from another; whatever day AppointmentTime carries is
// ignored.
QDateTime AppointmentMoment(Row row) { return WholeMinute(row.Date("AppointmentDate"), row.Value("AppointmentTime").toDateTime().time()); }

QDateTime AlarmMoment(Row row)
{
    const QString type = row.Text("AlarmType");
    // For an appointment on 10 June at 14:30, M with 90 gives 13:00, H with 2 gives 12:30 and D
    // with 1 gives 9 June at 14:30. The number is 64 bits wide because hours are multiplied by
    // 3,600, which would overflow an int beyond 596,523 hours. An unknown type gives an invalid
    // moment.
    const qint64 before = row.Int("AlarmBefore");
    if (type == "F") return WholeMinute(row.Date("AlarmOn"), row.Value("AlarmOn").toDateTime().time());
    if (type == "D") return AppointmentMoment(row).addDays(-before);
    return type == "H" || type == "M" ? AppointmentMoment(row).addSecs(-before * (type == "H" ? 3600 : 60)) : QDateTime();
}

// Opens a new appointment with the person filled in: by number for a member, or by name as Other
// if member is 0.
void CreateForContact(Screens& screens, int member, const QString& name, const QString& phone)
{
    screens.Edit("Appointment", {}, {}, [&](EntityModule& module) {
        const Row row = module.Set().Current();
        if (member) {
            row["MemberInternalNo"] = member;
        } else {
            row["AppWith"] = "Other";
            row["Name"] = name;
        }
        if (!phone.isEmpty()) row["Phone1"] = NotedNumber(phone);
        // Must name the field that is in sight, since the form shows just one of the two,
        // depending on AppWith.
        module.beginAt = member ? "MemberInternalNo" : "Name";
    });
}

// The two fields captioned Name exclude each other through IsWithClient, as AlarmBefore and
// AlarmOn do through IsAhead. The list prefers the member's present name and falls back on the one
// stored here. It cuts the time out of its text by position: characters 12 to 16 of "2024-06-10
// 14:30:00" are "14:30".
Entity Appointment()
{
    return {.name = "Appointment",
            .caption = "Reminder Register",
            .tables = {{.name = "Appointment", .extra = {{"AppWith", Type::Text}, {"TimeOfDay", Type::Text}}}, {"SMSQueue"}},
            .newRow = Start,
            .check = Check,
            .recheck = RefuseChanged,
            .rules = {{{"AppWith"}, ChooseWith}, {{"MemberInternalNo"}, ChooseMember}, {{"TimeOfDay"}, TakeTime}},
            .remove = RemoveWithReminder,
            .saved = Saved,
            .pages = {{"Main",
                       {{"Appt With :", "AppWith", Codes{{"Client", "Client"}, {"Other", "Other"}}},
                        {"Name :", "MemberInternalNo", Pick{"Member", "", PeopleWho("1 = 1")}, Link, openPerson, If{IsWithClient, true}},
                        {"Name :", "Name", Recalls, Words, Where{"MemberInternalNo is null"}, If{std::not_fn(IsWithClient), true}},
                        {"Phone 1:", "Phone1"},
                        {"Phone 2 :", "Phone2"},
                        {"Place :", "Place", Recalls},
                        {"Purpose :", "Objective", Recalls},
                        {"Date :", "AppointmentDate"},
                        {"Time :", "TimeOfDay"},
                        {"Alarm :", "AlarmType", Codes{{"Minutes", "M"}, {"Hours", "H"}, {"Days", "D"}, {"Fixed", "F"}}, Required},
                        {"Alarm Before :", "AlarmBefore", If{IsAhead, true}, Required},
                        {"Alarm On :", "AlarmOn", If{std::not_fn(IsAhead), true}, Required},
                        {"Fixed On :", "AppointmentFixedOn"},
                        {"SMS", "SendSMS"},
                        {"Mobile No :", "MobileNo", If{[](Row row) { return row.Bit("SendSMS"); }}}}}},
            .list = {.title = "View Appointment Details: Appointment for Month",
                     .sql = "select a.AppointmentInternalNo, a.MemberInternalNo, coalesce(m.Name, a.Name) as Name, a.AppointmentDate, "
                            "a.AppointmentFixedOn, substr(cast(a.AppointmentTime as varchar(30)), 12, 5) as TimeOfDay, a.Place, a.Phone1, a.Phone2, "
                            "a.Objective from Appointment a left join Member m on m.MemberInternalNo = a.MemberInternalNo "
                            "where a.AppointmentDate between :dtprmStartDate and :dtprmEndDate order by a.AppointmentDate, TimeOfDay",
                     .columns = {{"Name", "Name"},
                                 {"Date", "AppointmentDate"},
                                 {"Time", "TimeOfDay"},
                                 {"Fixed On", "AppointmentFixedOn"},
                                 {"Place", "Place"},
                                 {"Phone1", "Phone1"},
                                 {"Phone2", "Phone2"},
                                 {"Purpose", "Objective"}},
                     .question = "Do you Really want to delete this record"}};
}

}
