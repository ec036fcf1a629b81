/*
 * Adds the windows that the client side opens by name: the import of doctors and the attached
 * documents of a member or a transaction.
 */
#include "clients/ui/screens.h"
#include "clients/masters/DoctorList.h"
#include "clients/ui/TfrmPolicyAttachmentDlg.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/dialogs/AskFor.h"
#include "platform/system/Ask.h"
#include "platform/system/Tr.h"
#include <QApplication>

namespace {
void AskAndImportDoctors(Screens&)
{
    const QString file = AskForFileToRead(QApplication::activeWindow(), Tr("Doctor Register"), "DAT Files (*.dat);;Text Files (*.txt *.tsv)");
    // An empty name means that no file was chosen.
    if (!file.isEmpty()) ask->Say(ImportDoctors(file).ToText());
}
}

void AddClientWindows(ScreenWindows& screens)
{
    screens.Add({"DoctorImport", AskAndImportDoctors});
    const auto documents = [](DocumentsOf owner) {
        // Keeps the kind by value, since it runs after documents has returned. exec waits until
        // the dialog closes, so a temporary object will do.
        return [owner](Screens&, const QVariant& key) { TfrmPolicyAttachmentDlg(Db(), owner, key.toInt(), QApplication::activeWindow()).exec(); };
    };
    screens.Add({"MemberAttachment", {}, documents(DocumentsOf::Member)});
    screens.Add({"TransactionAttachment", {}, documents(DocumentsOf::Transaction)});
}
