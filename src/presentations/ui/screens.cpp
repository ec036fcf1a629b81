/*
 * Registers the family glance, the NAV register and the goal windows with the program's windows,
 * each made only when it is opened.
 */
#include "presentations/ui/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "presentations/ui/TfrmCombinationDlg.h"
#include "presentations/ui/TfrmFamilyGlance.h"
#include "presentations/ui/TfrmNAV.h"

namespace {
// There is one window, which turns to the family asked for; 0 stands for all.
void ShowGlance(ScreenWindows& screens, int family)
{
    screens.showPage("frmFamilyGlance", [&] { return new TfrmFamilyGlance(Db(), screens, family); });
    // A page that was open before still shows its former family and must be turned; one just made
    // already has the right family and is left alone.
    if (auto* open = qobject_cast<TfrmFamilyGlance*>(screens.activePage()); open && open->Family() != family) open->ShowFamily(family);
}
}

void AddPresentationWindows(ScreenWindows& screens)
{
    screens.Add({"FamilyGlance", [&screens](Screens&) { ShowGlance(screens, 0); },
                 [&screens](Screens&, const QVariant& family) { ShowGlance(screens, family.toInt()); }});
    screens.AddPage("NAV", "frmNAV", [&screens] { return new TfrmNAV(Db(), screens); });
    goals::AddGoalWindows(screens);
}
