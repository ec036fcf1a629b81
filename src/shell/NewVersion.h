#pragma once
#include <QString>
#include <functional>

// New versions are found by a program of the maker's, the update agent Vellmoor2. What it found stands in the settings.

// "2.133.0.12", as a program of ours carries it; empty for other files.
QString GetFileVersion(const QString& file);
// Number by number: 2.133.0.12 is newer than 2.133.0.9.
bool IsNewer(const QString& version, const QString& than);

// Keeps the agent running, where an office wants that.
void StartUpdateAgent();
// Offers to install a new version. Silent: says nothing when there is none. True: the installer has started and this program must end; before
// that `endWork` is asked whether it may.
bool CheckNewVersion(
    bool silent, const std::function<bool()>& endWork = [] { return true; });
