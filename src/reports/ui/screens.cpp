#include "reports/ui/screens.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/preview/Preview.h"
#include "reports/common/Address.h"
#include "reports/ui/TfrmReport.h"

void AddReportWindows(ScreenWindows& screens)
{
    screens.AddPage("Reports", "frmReport", [&screens] { return new TfrmReport(Db(), screens); });
    screens.Add({"Email", [&screens](Screens&) {
                     auto* preview = qobject_cast<Preview*>(screens.activePage());
                     preview ? preview->Email(reports::AddressBook(Db())) : screens.Show("ExportTo");
                 }});
}
