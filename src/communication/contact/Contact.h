#pragma once
#include "platform/entity/Screens.h"
#include "platform/system/Mail.h"

// Reaching a client by e-mail and by telephone, and taking the policies along on a mobile.
namespace contact {

// Hands the mail to the mail program and says so.
void SendMail(const Mail& mail);
// Mails the premiums due on that day. A member without an e-mail address can be given one first.
void MailPremiumReminder(int member, QDate dueDate, Screens& screens);

// Dials by the modem that was chosen in the dialer, else by the desktop's telephone program.
void DialNumber(const QString& number);
Entity Dialer();    // Asks for the number and for the modem's port.

Entity ExportToMobile();
// Writes the policies of these agencies as a tab-separated file, and gives their number.
int ExportPolicies(const QVariantList& agencies, const QString& file);

// A choice of kinds of records. It checks nothing and claims nothing, and no menu offers it.
Entity DataValidation();

// The tool that is handed a print::Report to fax. A fax is a printer, so it opens the print dialog.
inline constexpr auto Fax = "Fax";

}
