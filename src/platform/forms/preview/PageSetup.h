#pragma once
#include "platform/print/Report.h"

// The page setup of the program: its printer, paper and margins hold for all reports, which turn the paper as they need it. Reports on a
// paper of their own take only the printer from it. Until the user has chosen, each report has its own margins. A report with a cover, which is
// drawn for its own paper, keeps that where the chosen one is smaller: its pages are then printed smaller. What has its place
// across a report's own paper moves together on a narrower one.
void AskForPageSetup(Screens& screens);
print::Report WithPageSetup(print::Report report);
QPageLayout PaperFor(const print::Report& report);    // to print it on
QString ChosenPrinter();                              // Empty: the system's default.
