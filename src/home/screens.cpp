/*
 * Registers a factory for the home page; both functions use the same page name and differ only in
 * the lists passed.
 */
#include "home/screens.h"
#include "home/HomePage.h"
#include "platform/forms/ScreenWindows.h"

void AddHomeScreens(ScreenWindows& screens)
{
    screens.AddPage("HomePage", "frmMainChild", [&screens] { return new HomePage(Db(), screens); });
}

void AddCompanionHomeScreens(ScreenWindows& screens)
{
    screens.AddPage("HomePage", "frmMainChild", [&screens] { return new HomePage(Db(), screens, CompanionHomeLists()); });
}
