/*
 * Mails a premium reminder as a PDF through the user's mail program. MailPremiumReminder finds the
 * address, offering to enter a missing one, has the PDF made and passes it to SendMail, which
 * tells the user to press Send.
 */
#include "communication/contact/Contact.h"
#include "core/LookUps.h"
#include "core/MemberAddresses.h"
#include "platform/net/MailProgram.h"
#include "platform/system/Ask.h"
#include "platform/system/Files.h"
#include "platform/system/Tr.h"
#include "reports/premiums/Reports.h"
#include <QFile>

namespace contact {
namespace {
QString EmailOf(int member)
{
    return Db()
        .Value("select " + EmailOfMember() + " from Member m" + JoinAddresses() + "where m.MemberInternalNo = :member", {{"member", member}})
        .toString()
        .trimmed();
}
}

void SendMail(const Mail& mail)
{
    const QString folder = net::HandToMailProgram(mail);
    const QString handed = Tr("Handed to your mail program. Please press Send there.");
    ask->Say(folder.isEmpty() ? handed : handed + '\n' + Tr("If the attachment is missing there, you find it in %1").arg(folder));
}

void MailPremiumReminder(int member, QDate dueDate, Screens& screens)
{
    if (EmailOf(member).isEmpty() &&
        ask->Yes(GetMemberDisplayName(member) + " does not have an E-mail address. Would you like to enter the address now ?"))
        screens.Edit("Member", member, {}, [](EntityModule& module) { module.beginAt = "Office.Email"; });
    // The address is read again, as the dialog may have added one. If there is still none, nothing
    // is sent and nothing is said.
    const QString address = EmailOf(member);
    if (address.isEmpty()) return;
    try {
        const QString file = TempFolder() + "/Premium_Reminder.pdf", made = reports::ExportMemberReminderPdf(member, dueDate);
        // QFile::rename does not overwrite, so the previous reminder of this fixed name has to go
        // first.
        QFile::remove(file);
        QFile::rename(made, file);
        SendMail({address, {}, "Premium Reminder ", "Please view the attachment", {file}});
    } catch (const DatabaseError& error) {
        // The error keeps its type and gets a first line that tells what failed.
        throw DatabaseError{Tr("Could not send the premium reminder") + '\n' + Tr(error.message)};
    }
}

}
