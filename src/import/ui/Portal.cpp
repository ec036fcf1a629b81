/*
 * Shows two modal windows that share an address field and the opening of the browser.
 * DownloadFromPortal ends with a file the user has picked, while LookUpAtPortal puts a policy
 * number on the clipboard and gives nothing back. The address is kept in the settings, so both
 * windows begin with the one used last. Problems are thrown as DatabaseError with a text for the
 * user.
 */
#include "import/ui/Portal.h"
#include "platform/data/Database.h"
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/FileBox.h"
#include "platform/system/Settings.h"
#include "platform/system/TextFile.h"
#include "platform/system/Tr.h"
#include <QClipboard>
#include <QCompleter>
#include <QDesktopServices>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QUrl>

namespace importing {
namespace {
class PortalDialog : public Dialog {
public:
    PortalDialog(const QString& title, const QString& advice) : Dialog(title, QApplication::activeWindow()), address(new QLineEdit)
    {
        auto* text = new QLabel(Tr("Trivenska can't fetch anything from the LIC portal by itself.") + ' ' + Tr(advice));
        text->setWordWrap(true);
        content->addWidget(text);
        content->addSpacing(8);
        address->setObjectName("slePortalAddress");
        address->setText(ReadRegValue("PortalAddress", "").toString());
        address->setMinimumWidth(480);
        AddCaption("Address of the portal :", address);
        content->addWidget(address);
    }

    void OpenPortal()
    {
        const QString typed = address->text().trimmed();
        // Without "://" the text is taken as an https address. Strict parsing makes a malformed
        // one invalid instead of mending it.
        const QUrl url(typed.contains("://") ? typed : "https://" + typed, QUrl::StrictMode);
        // A host is required, and other schemes are refused, since the desktop could open those
        // with something other than a browser.
        if (!url.isValid() || url.host().isEmpty() || (url.scheme() != "https" && url.scheme() != "http")) {
            address->setFocus();
            throw DatabaseError{"Please enter the address of the portal"};
        }
        // Stored as typed, without the added scheme, and before the browser is started, so the
        // address is kept even if that fails.
        WriteRegValue("PortalAddress", typed);
        if (!QDesktopServices::openUrl(url)) throw DatabaseError{"No browser could be started. Please open the address in one yourself"};
    }
    // The cursor starts in the address as long as none is known, else in the field that the window
    // is for.
    void BeginAt(QWidget* field) { (address->text().isEmpty() ? address : field)->setFocus(); }

private:
    QLineEdit* address;
};
}

QString DownloadFromPortal(const QString& title)
{
    PortalDialog dialog(title, "Open the portal in your browser, save your policy data there as a file, and choose that file here.");
    auto* file = new FileBox(FileBox::ToRead, "Text Files (*.txt);;All Files (*)");
    file->setObjectName("slePortalFileName");
    dialog.AddCaption("File Name :", file);
    dialog.content->addWidget(file);
    dialog.AddAction("&OK", [file] {
        // The file is read only if a name is given. One without any lines is refused like a
        // missing name.
        if (file->File().isEmpty() || ReadTextLines(file->File()).isEmpty()) throw DatabaseError{"Please choose the file with your policy data"};
    });
    // Try keeps exceptions from leaving the slot, which Qt doesn't support. The references stay
    // valid because exec below returns before dialog goes out of scope.
    QObject::connect(dialog.AddButton("Open &Portal"), &QPushButton::clicked, &dialog, [&] { Try([&] { dialog.OpenPortal(); }); });
    dialog.AddButton("&Cancel", QDialog::Rejected);
    dialog.BeginAt(file);
    // The name is read while the dialog still exists. Cancelling gives an empty string.
    return dialog.exec() ? file->File() : QString();
}

void LookUpAtPortal(const QString& title)
{
    PortalDialog dialog(title, "It opens the portal in your browser and copies the policy number, so that you can paste it there.");
    // These numbers are only suggestions for completion; another number can be typed as well.
    const auto numbers = Db().Column<QStringList>("select PolicyNo from PolicyProposal order by PolicyNo");
    auto* number = new QLineEdit;
    number->setObjectName("PolicyNo");
    number->setCompleter(new QCompleter(numbers, number));
    dialog.AddCaption("Policy No :", number);
    dialog.content->addWidget(number);
    dialog.AddAction("Open &Portal", [&] {
        // The number is copied before the address is checked, so it is on the clipboard even if
        // OpenPortal throws. An empty field leaves the clipboard alone.
        if (!number->text().isEmpty()) QApplication::clipboard()->setText(number->text().trimmed());
        dialog.OpenPortal();
    });
    dialog.AddButton("&Close", QDialog::Rejected);
    dialog.BeginAt(number);
    dialog.exec();
}

}
