#pragma once
#include <QString>
#include <vector>

// The backups that the user has asked for at every exit, or every so many days.
namespace backup {

enum class ExitBackup { HardDisk, Removable, Offer };
std::vector<ExitBackup> BackupsDue();

// Writes to `target`, or to the place that the options name for this kind. A removable backup notes its place and its day.
void AutomaticBackup(ExitBackup kind, const QString& target = {});

}
