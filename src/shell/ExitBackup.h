#pragma once
#include <functional>
#include <vector>

// The backups that the user has asked for at every exit, or every so many days.
enum class ExitBackup { HardDisk, Removable, Offer };
std::vector<ExitBackup> BackupsDue();
// Makes one; the backup service puts itself here.
extern std::function<void(ExitBackup)> makeExitBackup;

void RunExitBackup();
