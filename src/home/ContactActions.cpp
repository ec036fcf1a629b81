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
bool IsBirthday(Row row) { return row.Text("Description") == "Birthday"; }

QStringList NamesOf(const Codes& codes)
{
    QStringList names;
    for (const auto& [name, key] : codes) names << name;
    return names;
}

int KeyOf(const Codes& codes, const QString& name)
{
    const auto found = std::ranges::find(codes, name, &Codes::value_type::first);
    return found == codes.end() ? 0 : found->second.toInt();
}

Codes TemplatesFor(const QString& list, Row row)
{
    if (list == "Wishing") return sms::TemplatesOf(IsBirthday(row) ? BirthdaySms : AnniversarySms, true);
    if (list != "Due") return sms::TemplatesOf(list == "Claim" ? ClaimSms : LoanInterestSms, true);
    Codes templates = sms::TemplatesOf(PremiumDueSms, true);
    std::erase_if(templates, [](const auto& one) { return one.second != sms::premiumDueTemplate && one.second != sms::dueSummaryTemplate; });
    return templates;
}

Codes LettersFor(Row row)
{
    return codes::Of(Db().Run("select LetterName, LetterInternalNo from Letter where LetterType = :type order by LetterName",
                              {{"type", IsBirthday(row) ? "B" : "A"}}));
}
}

HomeAction SmsAction(const QString& list)
{
    const auto send = list == "Due" ? sms::SendPremiumDue : list == "Wishing" ? sms::SendWishes : sms::SendTemplate;
    const auto offers = [=](Row row) {
        const QStringList names = NamesOf(TemplatesFor(list, row));
        Refuse(names.isEmpty(), "There is no SMS in use for this list");
        return names;
    };
    return {"SMS", "sms", [=](Row row, Screens& screens, const QString& name) { send(row, KeyOf(TemplatesFor(list, row), name), screens); }, offers};
}

HomeAction MailAction(const QString& dateColumn)
{
    return {"Send E-mail", "mail", [=](Row row, Screens& screens, const QString&) {
                contact::MailPremiumReminder(row.Int("MemberInternalNo"), row.Date(dateColumn), screens);
            }};
}

HomeAction FaxReminderAction()
{
    return {"Fax", "fax", [](Row row, Screens& screens, const QString&) {
                screens.Hand(contact::Fax, QVariant::fromValue(reports::MemberReminder(row.Int("MemberInternalNo"))));
            }};
}

HomeAction FaxLetterAction()
{
    const auto fax = [](Row row, Screens& screens, const QString& name) {
        const print::Report letter = letters::LetterTo(letters::Template::Stored(KeyOf(LettersFor(row), name)), row.Int("MemberInternalNo"));
        Refuse(print::IsEmpty(letter), "No records to print");
        screens.Hand(contact::Fax, QVariant::fromValue(letter));
    };
    return {"Fax", "fax", fax, [](Row row) { return NamesOf(LettersFor(row)); }};
}

HomeAction ReminderAction()
{
    return {"Reminder", "bell", [](Row row, Screens& screens, const QString&) {
                const NamedValues values(row);
                appointments::CreateForContact(screens, values.Int("MemberInternalNo"), sms::MobileOf(values));
            }};
}

// An offer is a number, a number in brackets after its place, or "Others".
HomeAction DialAction(const std::function<QStringList(Row)>& numbers)
{
    const auto dial = [](Row, Screens& screens, const QString& offer) {
        if (offer.trimmed() == "Others") return screens.Fill(contact::Dialer());
        contact::DialNumber(offer[0].isLetter() ? offer.section('(', 1) : offer);
    };
    return {"Dial up", "phone", dial, numbers};
}
