#include "communication/ui/screens.h"
#include "communication/appointments/Appointment.h"
#include "communication/contact/Contact.h"
#include "communication/letters/Letter.h"
#include "communication/letters/LetterHeadDesign.h"
#include "communication/sms/ListSms.h"
#include "communication/sms/SmsScreens.h"
#include "communication/ui/PreviewDialogs.h"
#include "communication/ui/TrfmLICForm.h"
#include "platform/data/Show.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/preview/PageSetup.h"
#include "platform/forms/preview/Printing.h"
#include "platform/forms/register/Register.h"
#include "platform/system/Today.h"

using namespace entity;

namespace {
// Registers a form that has no record, and the menu entry that opens it.
void AddForm(Screens& screens, const Entity& form)
{
    screens.Add(form);
    screens.Add(Screens::Tool{form.name, [name = form.name](Screens& all) { all.Fill(*all.Find(name)); }});
}

Button DateRange(ScreenWindows& windows)
{
    const auto show = [&windows](Row form) {
        const QDate from = form.Date("from"), to = form.Date("to");
        Refuse(!from.isValid() || !to.isValid(), "From & To Date must be enterd", "from");
        Refuse(from > to, "From Date must be less than or equal to To Date", "from");
        if (auto* list = qobject_cast<Register*>(windows.activePage()))
            list->ShowRange(from, to,
                            "View Appointment Details: Appointment of Date between " + FormatDateInWords(from) + " and " + FormatDateInWords(to));
    };
    const auto askForRange = [show](Row, Screens& screens) {
        screens.Fill({.name = "AppointmentDateRange",
                      .caption = "Appointment Date Range",
                      .save = show,
                      .button = "&OK",
                      .pages = {{"Main", {{"From :", "from", Start{Today()}}, {"To :", "to", Start{Today().addMonths(1)}}}}}});
    };
    return {"Date Range...", askForRange, "date", true};
}

// It is handed nothing, the recipients of a report, or a map with the Message to begin with.
void SendSms(Screens& screens, const QVariant& given)
{
    const QString text = given.toMap().value("Message").toString();
    screens.Fill(sms::Compose(given.toList()), given.isNull(), [&](EntityModule& form) {
        if (!text.isEmpty()) form.Set().Current()["message"] = text;
    });
}

void ShowForms(int key = 0, const QString& name = {})
{
    TrfmLICForm forms(QApplication::activeWindow());
    if (key) forms.ShowForm(key, name);
    forms.exec();
}

void AddMessageScreens(ScreenWindows& screens)
{
    Entity appointment = appointments::Appointment();
    appointment.list.buttons = {DateRange(screens)};
    for (const Entity& entity : {sms::SMS(), sms::SMSGroup(), sms::EmailSMSMember(), sms::SMSHistory(), sms::Compose(), appointment})
        screens.Add(entity);
    AddForm(screens, sms::MobileSetting());
    screens.Add({"Send SMS", {}, SendSms});
    screens.Add({SmsRequest::Sender, {}, [](Screens& all, const QVariant& request) { sms::SendFromRegister(request.value<SmsRequest>(), all); }});
    screens.Add({"Send Promotional SMS", {}, [](Screens& all, const QVariant& request) { sms::SendPromotion(request.value<SmsRequest>(), all); }});
    screens.Add({Mail::Sender, {}, [](Screens&, const QVariant& mail) { contact::SendMail(mail.value<Mail>()); }});
    screens.Add({contact::Fax, {}, [](Screens&, const QVariant& report) {
                     PrintPages(print::LayOut(std::make_shared<const print::Report>(WithPageSetup(report.value<print::Report>()))),
                                QApplication::activeWindow());
                 }});
}

void AddLetterScreens(ScreenWindows& screens)
{
    constexpr int nriReadyReckoner = 39;
    screens.Add(letters::Letter());
    screens.Add({"Letter", {}, [](Screens& all, const QVariant& key) { TfrmLetterCreateDlg(all).Run(key); }});
    screens.Add(letters::LetterHeadCustomisation());
    screens.Add({"LetterHead", {}, [](Screens& all, const QVariant& key) { TfrmLetterHead(all).Run(key); }});
    screens.AddReport(letters::Letters());
    screens.Add(Screens::Tool{"LIC Forms", [](Screens&) { ShowForms(); }});
    screens.Add(Screens::Tool{"ReadyReckoner", [](Screens&) { ShowForms(nriReadyReckoner, "NRI Ready Reckoner"); }});
    AddForm(screens, contact::ExportToMobile());
    AddForm(screens, contact::DataValidation());
}
}

void AddCommunicationScreens(ScreenWindows& screens)
{
    AddMessageScreens(screens);
    AddLetterScreens(screens);
}
