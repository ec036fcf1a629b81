/*
 * Fills a ScreenWindows with all that a program can open. Each of the two entry points adds its
 * own home screens and then the same list of subsystems, so a subsystem added to that list reaches
 * both programs.
 */
#include "programs/MainScreens.h"
#include "backup/ui/screens.h"
#include "clients/screens.h"
#include "clients/ui/screens.h"
#include "communication/ui/screens.h"
#include "home/screens.h"
#include "import/ui/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "presentations/screens.h"
#include "presentations/ui/screens.h"
#include "quotations/screens.h"
#include "quotations/ui/screens.h"
#include "reports/screens.h"
#include "reports/ui/screens.h"
#include "session/screens.h"
#include "transactions/screens.h"

// Both programs know all of these, since screens open each other; their menus decide what is offered.
static void AddSubsystems(ScreenWindows& screens)
{
    AddSessionScreens(screens);
    AddBackupScreens(screens);
    AddImportScreens(screens);
    AddClientScreens(screens);
    AddClientWindows(screens);
    AddQuotationScreens(screens);
    AddQuotationWindows(screens);
    AddTransactionScreens(screens);
    AddCommunicationScreens(screens);
    AddReportScreens(screens);
    AddReportWindows(screens);
    AddPresentationScreens(screens);
    AddPresentationWindows(screens);
}

// The main window receives this function itself as an argument, so its signature must stay in step
// with that of AddCompanionScreens and with what the windows accept.
void AddMainScreens(ScreenWindows& screens)
{
    AddHomeScreens(screens);
    AddSubsystems(screens);
}

void AddCompanionScreens(ScreenWindows& screens)
{
    AddCompanionHomeScreens(screens);
    AddSubsystems(screens);
}
