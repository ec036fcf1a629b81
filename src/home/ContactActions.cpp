/*
 * Builds the actions that a home page list offers on its rows: SMS, e-mail, fax, reminder and
 * dialling. Each function returns a HomeAction whose lambdas run later, with the row and the
 * screens passed to them, so what they need from the call, such as the list or the date column, is
 * captured by copy. Where an action offers a choice, the key of the chosen template, letter or
 * number comes back to the lambda as its QVariant.
 */
#include "communication/appointments/Appointment.h"
#include "communication/contact/Contact.h"
#include "communication/letters/Letter.h"
#include "communication/sms/ListSms.h"
#include "communication/sms/Templates.h"
#include "core/Codes.h"
#include "home/HomeList.h"
#include "reports/premiums/Reports.h"

// The ways to reach the client of a row of the home page's lists.

namespace {
// For wishes the row decides between the groups, B meaning a birthday and any other LetterType an
// anniversary; a list that is neither Wishing, Due nor Claim gets the loan interest group.
Codes TemplatesFor(const QString& list, Row row)
{
    if (list == "Wishing") return sms::TemplatesOf(row.Text("LetterType") == "B" ? BirthdaySms : AnniversarySms, true);
    if (list != "Due") return sms::TemplatesOf(list == "Claim" ? ClaimSms : LoanInterestSms, true);
    Codes templates = sms::TemplatesOf(PremiumDueSms, true);
    // Others of the group are left out, so the choice can end up empty, which SmsAction answers
    // with its message.
    std::erase_if(templates, [](const auto& one) { return one.second != sms::premiumDueTemplate && one.second != sms::dueSummaryTemplate; });
    return templates;
}

Codes LettersFor(Row row)
{
    const Codes letters = codes::Of(Db().Run("select LetterName, LetterInternalNo from Letter where LetterType = :type order by LetterName",
                                             {{"type", row.Value("LetterType")}}));
    Refuse(letters.empty(), "There is no letter of this type. Please write one under Go > Masters > Letters.");
    return letters;
}
}

HomeAction SmsAction(const QString& list)
{
    const auto send = list == "Due" ? sms::SendPremiumDue : list == "Wishing" ? sms::SendWishes : sms::SendTemplate;
    const auto offers = [=](Row row) {
        const Codes templates = TemplatesFor(list, row);
        Refuse(templates.empty(), "There is no SMS in use for this list. Please tick In Use in one of its kind under Go > Masters > SMS.");
        return templates;
    };
    // The choice is offered for one row, but the key then serves all chosen rows in one call.
    return {.caption = "SMS", .icon = "sms", .offers = offers, .runAll = [=](const ChosenRows& chosen, Screens& screens, const QVariant& key) {
                send(chosen, key.toInt(), screens);
            }};
}

static void RefuseOtherInsurer(Row row) { Refuse(IsOfOtherInsurer(row), "Premium reminders cover LIC policies only"); }

HomeAction MailAction(const QString& dateColumn)
{
    return {"Send E-mail", "mail", [=](Row row, Screens& screens, const QVariant&) {
                RefuseOtherInsurer(row);
                contact::MailPremiumReminder(row.Int("MemberInternalNo"), row.Date(dateColumn), screens);
            }};
}

HomeAction FaxReminderAction(const QString& dateColumn)
{
    return {"Fax", "fax", [=](Row row, Screens& screens, const QVariant&) {
                RefuseOtherInsurer(row);
                const print::Report reminder = reports::MemberReminder(row.Int("MemberInternalNo"), row.Date(dateColumn));
                screens.Hand(contact::Fax, QVariant::fromValue(reminder));
            }};
}

HomeAction FaxLetterAction()
{
    const auto fax = [](Row row, Screens& screens, const QVariant& key) {
        const print::Report letter = letters::LetterTo(letters::Template::Stored(key.toInt()), row.Int("MemberInternalNo"));
        // Checked before the hand-over, so that an empty letter doesn't reach the fax screen.
        Refuse(print::IsEmpty(letter), "No records to print");
        screens.Hand(contact::Fax, QVariant::fromValue(letter));
    };
    return {"Fax", "fax", fax, LettersFor};
}

HomeAction ReminderAction()
{
    return {"Reminder", "bell", [](Row row, Screens& screens, const QVariant&) {
                const NamedValues values(row);
                // The mobile number comes first; Phone1 is used when it is empty.
                const QString mobile = sms::MobileOf(values);
                appointments::CreateForContact(screens, values.Int("MemberInternalNo"), values.Text("Name"),
                                               mobile.isEmpty() ? values.Text("Phone1") : mobile);
            }};
}

HomeAction DialAction(const std::function<Codes(Row)>& numbers)
{
    const auto dial = [](Row, Screens& screens, const QVariant& number) {
        // A null key opens the dialer screen; otherwise the number is dialled at once.
        number.isNull() ? screens.Fill(contact::Dialer()) : contact::DialNumber(number.toString());
    };
    return {"Dial up", "phone", dial, numbers};
}
