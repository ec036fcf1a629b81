/*
 * Describes the records for message templates and for their groups: pages, lists, rules and
 * checks. Choosing a group offers its fields for the message, and a change of the text or of the
 * signature recomputes the counter. The check tests the length of the same full text, then hands
 * the new text on to the schedules of the template.
 */
#include "communication/sms/SmsScreens.h"
#include "communication/sms/Templates.h"
#include "core/SmsRequest.h"

using namespace entity;

namespace sms {
namespace {
// What the lists that send a group's templates can fill in.
Codes FieldsOf(int group)
{
    const QString wishes = "MemberName FamilyName Date ActualBirthDate Age";
    const QHash<int, QString> all{
        {PremiumDueSms, "PolicyNo DueDate FUP Premium TotalPremiumWithoutTax ActualPremium TotalGST NetPremium LateFee Mode Name"},
        {BirthdaySms, wishes},
        {AnniversarySms, wishes},
        {ClaimSms, "PolicyNo MaturityDate ClaimType SumAssured MaturityAmount MemberName"},
        {PremiumDepositSms, "PolicyNo Date NoOfInstallment Name ProposerName NetAmount Mode ReceiptNo"}};
    Codes fields;
    // "PolicyNo" becomes the code "{PolicyNo} ", with a blank behind it. A group that has no entry
    // above gives an empty list, so nothing is offered for it.
    for (const QString& name : all.value(group).split(' ', Qt::SkipEmptyParts)) fields.push_back({name, '{' + name + "} "});
    return fields;
}

// Counter and length checks all go through here, since the limit includes the signature.
QString FullText(Row row) { return Signed(row.Text("Message"), row.Bit("AddSignature")); }

// Gives each field its own name as its value: "{Name}, {FUP}" yields Name and FUP. Only which
// fields exist matters to the caller, not what they hold.
NamedValues FieldsIn(const QString& message)
{
    static const QRegularExpression field("\\{([^{}]+)\\}");
    NamedValues fields;
    for (auto all = field.globalMatch(message); all.hasNext();) {
        const QString name = all.next().captured(1);
        fields.Set(name, name);
    }
    return fields;
}

// A schedule that sends this text as it stands goes on doing so. One whose list may lack a new field keeps the former text.
void ChangeSchedules(Row row)
{
    if (!row.Has("Message")) return;
    // The fields of the former text stand for what the schedule's list can fill. From "{Name}
    // {FUP}" a schedule can go over to "{Name}", but not to a text with "{Mode}". Typed texts are
    // the schedule's own and stay.
    for (const Row& schedule : row.Lines("SMSSchedule").Rows())
        if (!schedule.Bit("IsTyped") && FieldWithoutValue(row.Text("Message"), FieldsIn(schedule.Text("SMSMessage"))).isEmpty())
            schedule["SMSMessage"] = row.Value("Message");
}
}

Entity SMS()
{
    return {.name = "SMS",
            .tables = {{.name = "SMS", .extra = {{"Counter", Type::Text}}}, {"SMSSchedule"}},
            .check =
                [](Row row) {
                    RefuseTooLong(FullText(row), "Message");
                    ConfirmLength(FullText(row));
                    // This comes after both length tests, so that a text turned down there doesn't
                    // reach the schedules.
                    ChangeSchedules(row);
                },
            .rules = {{{"SMSGroupInternalNo"}, [](Row row) { row.Suggest("Message", FieldsOf(row.Int("SMSGroupInternalNo"))); }},
                      {{"Message", "AddSignature"}, [](Row row) { row["Counter"] = LengthText(FullText(row), "Message"); }}},
            .pages = {{"Main",
                       {{"Name :", "Name", OwnName},
                        {"Type :", "SMSGroupInternalNo", Translated, Pick{"SMSGroup", "Record of SMS Group "}},
                        {"Message :", "Message", Memo},
                        {"", "Counter", ReadOnly},
                        {"A right click in the message inserts a field.", "", Wide},
                        {"In Use", "InUse"},
                        {"Add Signature", "AddSignature"},
                        {"Template", "IsTemplate"}}}},
            .list = {.caption = "SMS Register",
                     .sql = "select s.SMSInternalNo, s.Name, g.Name as GroupName, s.InUse, substr(s.Message, 1, 160) as Message from SMS s "
                            "join SMSGroup g on g.SMSGroupInternalNo = s.SMSGroupInternalNo order by g.Name, s.Name",
                     .columns = {{"Name", "Name"}, {"Group", "GroupName", Translated}, {"Message", "Message"}, {"In Use", "InUse"}},
                     .question = "Do you Really want to delete this record"}};
}

Entity SMSGroup()
{
    return {.name = "SMSGroup", .caption = "SMS Group", .tables = {{"SMSGroup"}}, .pages = {{"Main", {{"Name :", "Name", OwnName}}}}};
}

}
