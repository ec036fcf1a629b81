#include "clients/ui/screens.h"
#include "clients/ui/TfrmPolicyAttachmentDlg.h"
#include "platform/forms/ScreenWindows.h"
#include <QApplication>

void AddClientWindows(ScreenWindows& screens)
{
    const auto documents = [](DocumentsOf owner) {
        return [owner](Screens&, const QVariant& key) { TfrmPolicyAttachmentDlg(Db(), owner, key.toInt(), QApplication::activeWindow()).exec(); };
    };
    screens.Add({"MemberAttachment", {}, documents(DocumentsOf::Member)});
    screens.Add({"TransactionAttachment", {}, documents(DocumentsOf::Transaction)});
}
