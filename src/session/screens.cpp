/*
 * Adds a page for users; its factory calls Db() when it runs, not when the page is registered.
 */
#include "session/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "session/TfrmUser.h"

void AddSessionScreens(ScreenWindows& screens)
{
    screens.AddPage("User", "frmUser", [] { return new TfrmUser(Db()); });
}
