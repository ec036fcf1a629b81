#pragma once
#include "platform/entity/Entity.h"

// The reports, each with its settings: what the report browser offers under these names.
namespace reports {

Entity PremiumDue();
Entity PremiumReminder();
Entity PremiumCertificate();
Entity PremiumOutstanding();
Entity PremiumDepositRegister();
Entity PremiumCalendar();
Entity LoanReminder();
Entity LoanInterestCalendar();

// The reminder of one client: of all that is unpaid up to a day, at least up to today, or of the premiums due on one day as a temporary PDF
// file, whose name comes back. Both throw when nothing is due.
print::Report MemberReminder(int member, QDate upTo = {});
QString ExportMemberReminderPdf(int member, QDate dueDate);

}
