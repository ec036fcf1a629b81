/*
 * Lets the user set up automatic backups and runs those that are due at exit. The settings dialog
 * reads its values from the registry settings when it is built and writes them back only on OK.
 * RunExitBackups takes the kinds that are due one by one: an offer opens a dialog, the others run
 * at once. That dialog and the options share the setting "Save In", so a change made in one has to
 * be carried to the other.
 */
#include "backup/ui/Options.h"
#include "backup/Backup.h"
#include "backup/ExitBackups.h"
#include "backup/ui/BackupDialogs.h"
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Errors.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include <QCheckBox>
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QValidator>

namespace backup {
namespace {
// A setting that was never written reads as false, so its box starts without a tick.
QCheckBox* Tick(const QString& name, const QString& caption, const QString& setting)
{
    auto* tick = new QCheckBox(Tr(caption));
    tick->setObjectName(name);
    tick->setChecked(ReadRegValue(setting, false).toBool());
    return tick;
}

// Adds a line with a caption, indented below its tick. It is enabled while any of the ticks that need it is set.
QHBoxLayout* AddBelow(Dialog& dialog, const std::vector<QCheckBox*>& ticks, const QString& caption, QWidget* field)
{
    auto* line = new QWidget;
    auto* row = new QHBoxLayout(line);
    auto* label = new QLabel(Tr(caption));
    label->setBuddy(field);
    label->setMinimumWidth(90);
    row->setContentsMargins(26, 0, 0, 0);
    row->addWidget(label);
    row->addWidget(field);
    // The ticks are captured by value because the lambda outlives this call. With two ticks,
    // clearing one leaves the line enabled as long as the other is set.
    const auto enable = [=] { line->setEnabled(std::ranges::any_of(ticks, &QCheckBox::isChecked)); };
    for (const QCheckBox* tick : ticks) QObject::connect(tick, &QCheckBox::toggled, line, enable);
    // The signal comes only when a tick changes, so the state at the start has to be set by hand.
    enable();
    dialog.content->addWidget(line);
    // The caller can put more behind the field, as the "days" label does.
    return row;
}

// A path counts only while its tick is set, and it must be absolute: "daily.bak" is refused as
// invalid. An empty path is not absolute either, and gets the message that asks for one.
void RefuseMissingPath(const QCheckBox* tick, FileBox* path)
{
    if (!tick->isChecked() || QDir::isAbsolutePath(path->File())) return;
    path->setFocus();
    throw DatabaseError{path->File().isEmpty() ? "Please select the path for backup" : "Please enter a valid path"};
}
}

TfrmBackupOption::TfrmBackupOption(QWidget* parent) : Dialog("Backup Options", parent)
{
    AddNote("Backing up your files ensures that you have a recent copy of your work in case your file is ever lost or damaged.");
    AddNote("Backup manually using File/Backup. Have Trivenska back up automatically by clicking the appropriate option below.");
    content->addSpacing(8);
    QCheckBox* hardDisk = Tick("chkAutoBackup", "Automatically back up file to &hard disk on exit", "Auto Backup");
    const QString stored = ReadRegValue("Backup Path", "").toString();
    // The hard disk path falls back to the default archive, while the removable one below stays
    // empty until the user chooses a place.
    FileBox* path = ArchiveBox("edtBackUpPath", stored.isEmpty() ? DefaultArchive() : stored, FileBox::ToWrite);
    content->addWidget(hardDisk);
    AddBelow(*this, {hardDisk}, "Save &in:", path);
    QCheckBox* prompt = Tick("chkPrompt", "&Prompt me for backing up each time", "Prompt Me");
    content->addWidget(prompt);

    QCheckBox* removable = Tick("chkFloppyBackup", "Automatically back up to &floppy", "Auto Floppy Backup");
    auto* days = new QLineEdit(QString::number(ReadRegValue("Backup Days", 0).toInt()));
    days->setObjectName("edtDays");
    // Allows 0 to 999. An empty field passes too and is stored as 0, because toInt gives 0 for it.
    days->setValidator(new QRegularExpressionValidator(QRegularExpression("[0-9]{0,3}"), days));
    days->setFixedWidth(60);
    FileBox* saveIn = ArchiveBox("edtSaveIn", ReadRegValue("Save In", "").toString(), FileBox::ToWrite);
    content->addWidget(removable);
    AddBelow(*this, {removable}, "every", days)->addWidget(new QLabel(Tr("days")), 1);
    // Both ticks need this place: the automatic backup writes there, and the exit dialog proposes
    // it.
    AddBelow(*this, {removable, prompt}, "Save &in:", saveIn);

    // Both paths are checked before the first write, so a refused path leaves every stored setting
    // as it was.
    const auto save = [=] {
        RefuseMissingPath(hardDisk, path);
        RefuseMissingPath(removable, saveIn);
        WriteRegValue("Auto Backup", hardDisk->isChecked());
        WriteRegValue("Backup Path", path->File());
        WriteRegValue("Prompt Me", prompt->isChecked());
        WriteRegValue("Auto Floppy Backup", removable->isChecked());
        WriteRegValue("Backup Days", days->text().toInt());
        WriteRegValue("Save In", saveIn->File());
        ask->Say("Successfully saved the settings");
    };
    AddAction("&OK", save);
    AddButton("&Cancel", Rejected);
    hardDisk->setFocus();
}

TfrmExitBackup::TfrmExitBackup(QWidget* parent) : Dialog("Back Up to Floppy", parent)
{
    content->addWidget(new QLabel(Tr("Would you like to make a backup of your Trivenska data on a removable media?")));
    content->addSpacing(8);
    FileBox* path = ArchiveBox("edtBackUpPath", ReadRegValue("Save In", "").toString(), FileBox::ToWrite);
    AddCaption("Save &in:", path);
    content->addWidget(path);
    AddNote("Click Options to change your backup options.");
    AddAction("&Backup Now", [path] {
        // Thrown inside the action, so the dialog stays open for another try.
        if (path->File().isEmpty()) throw DatabaseError{"Please select the path for backup"};
        AutomaticBackup(ExitBackup::Removable, path->File());
    });
    connect(AddButton("&Options..."), &QPushButton::clicked, this, [this, path] {
        const auto place = [] { return ReadRegValue("Save In", "").toString(); };
        const QString before = place();
        TfrmBackupOption(this).exec();
        // The box is reloaded only when the options changed the stored place. Otherwise a path
        // that the user has just entered here would be lost.
        if (place() != before) path->SetFile(place());
    });
    AddButton("&Close", Rejected);
}

// The result of the offer is ignored, so closing that dialog lets the exit go on. After a failed
// automatic backup, Yes moves on to the next kind, while No throws Abort and skips the kinds that
// are left.
void RunExitBackups()
{
    for (const ExitBackup kind : BackupsDue()) {
        if (kind == ExitBackup::Offer)
            TfrmExitBackup(QApplication::activeWindow()).exec();
        else if (!Try([kind] { AutomaticBackup(kind); }) && !ask->Yes("The backup was not made. Do you want to exit all the same?"))
            throw Abort{};
    }
}

}
