#include "import/ui/screens.h"
#include "import/ui/Portal.h"
#include "import/ui/TfrmImportWizard.h"
#include "platform/forms/ScreenWindows.h"

using namespace importing;

void AddImportScreens(ScreenWindows& screens)
{
    screens.AddPage("Import", "frmImportWizard", [&screens] { return new TfrmImportWizard(screens); });
    screens.Add({"ImportNew", [](Screens& all) {
                     all.Show("Import");
                     TSignalClient().Send(Signal::UseLicPortalIndy);
                 }});
    screens.Add({"PolicyStatus", [](Screens&) { LookUpAtPortal("Policy Status"); }});
    screens.Add({"Premium Certificate Online", [](Screens&) { LookUpAtPortal("Premium Certificate Online"); }});
}
