/*
 * Registers the wizard and the portal's enquiries as screens that are opened by name.
 */
#include "import/ui/screens.h"
#include "import/ui/Portal.h"
#include "import/ui/TfrmImportWizard.h"
#include "platform/forms/ScreenWindows.h"
#include <QPointer>

using namespace importing;

void AddImportScreens(ScreenWindows& screens)
{
    // The menu begins an import, also when an earlier one was left open behind another page.
    screens.Add({"Import", [&screens, open = QPointer<TfrmImportWizard>()](Screens&) mutable {
                     // The QPointer becomes null when the wizard is deleted, so a closed one is
                     // not begun anew.
                     if (open) open->BeginAnew();
                     screens.showPage("frmImportWizard", [&] { return open = new TfrmImportWizard(screens); });
                 }});
    screens.Add({"ImportNew", [](Screens& all) {
                     // The wizard must exist and stand on its first page before the signal
                     // arrives, or nobody would open the portal.
                     all.Show("Import");
                     TSignalClient().Send(Signal::UseLicPortalIndy);
                 }});
    screens.Add({"PolicyStatus", [](Screens&) { LookUpAtPortal("Policy Status"); }});
    screens.Add({"Premium Certificate Online", [](Screens&) { LookUpAtPortal("Premium Certificate Online"); }});
}
