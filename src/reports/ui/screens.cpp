/*
 * Adds the report browser as a page, and the command "Email", which mails the preview that is
 * open.
 */
#include "reports/ui/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/preview/Preview.h"
#include "reports/common/Address.h"
#include "reports/ui/TfrmReport.h"

void AddReportWindows(ScreenWindows& screens)
{
    screens.AddPage("Reports", "frmReport", [&screens] { return new TfrmReport(Db(), screens); });
    screens.Add({"Email", [&screens](Screens&) {
                     // Looked up anew at each use, since showing "Print" can change the active
                     // page. Null means that the active page is no Preview.
                     const auto inSight = [&] { return qobject_cast<Preview*>(screens.activePage()); };
                     if (!inSight()) screens.Show("Print");    // A list is mailed as its pages.
                     Refuse(!inSight(), "There is nothing to mail on this page. Please open a list or a report first.");
                     inSight()->Email(reports::AddressBook(Db()));
                 }});
}
