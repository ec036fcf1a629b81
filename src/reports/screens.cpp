#include "reports/screens.h"
#include "platform/entity/Screens.h"
#include "reports/premiums/Reports.h"

using namespace reports;

void AddReportScreens(Screens& screens)
{
    for (const auto report : {PremiumDue, PremiumReminder, PremiumCertificate}) screens.AddReport(report());
}
