#pragma once
#include <QString>
#include <functional>

// What every start does once the database is open: offers to restore a damaged one, brings the policies' statuses up to date
// (`setStatus`) and warns of licences that are about to expire.
void OpenSettings(const std::function<void()>& setStatus);

// Puts back the archive that an import or an upgrade wrote before it began.
void RestoreSafetyArchive();
// Restores the open database from an archive; the backup service puts itself here.
extern std::function<void(const QString& archive)> restoreArchive;
