#pragma once
#include "platform/forms/dialogs/Dialog.h"
#include "platform/forms/look/FileBox.h"

namespace backup {

// A box for the name of an archive.
FileBox* ArchiveBox(const QString& name, const QString& file, FileBox::Purpose purpose);

class TfrmBackUp : public Dialog {
public:
    explicit TfrmBackUp(QWidget* parent);
};

// Also serves while no database is open, since it is of another version or damaged. After a restore the program logs in anew.
class TfrmRestore : public Dialog {
public:
    // `closePages` is asked before the data that they show is replaced.
    explicit TfrmRestore(const std::function<bool()>& closePages, QWidget* parent);
};

// Restores the open database in the middle of the login, which then goes on with it.
void RestoreAtStart(const QString& archive);

}
