#pragma once
#include "platform/forms/dialogs/Dialog.h"

namespace backup {

// Lets the user choose which backups are made when the program ends.
class TfrmBackupOption : public Dialog {
public:
    explicit TfrmBackupOption(QWidget* parent);
};

// Offers a backup to a removable disk when the program ends.
class TfrmExitBackup : public Dialog {
public:
    explicit TfrmExitBackup(QWidget* parent);
};

// Makes the backups that are due. When one fails the user may stay in the program; Abort then says so.
void RunExitBackups();

}
