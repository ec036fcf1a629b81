#pragma once
#include <QDate>
#include <QString>
#include <functional>

// What every start does once the database is open: offers to restore a damaged one, brings the policies' statuses up to date
// (`setStatus`, told the day on which that was last done, if any) and warns of licences that are about to expire.
void OpenSettings(const std::function<void(QDate lastRun)>& setStatus);

// What every day begins with: brings the policies' statuses up to date.
void BeginDay(const std::function<void(QDate lastRun)>& setStatus);
void WarnOfLicences();

// Where the safety archive is written unless its writer names another place.
QString UsualSafetyArchive();
// Puts back the archive that an import or an upgrade wrote before it began.
void RestoreSafetyArchive();
// Restores the open database from an archive; the backup service puts itself here.
extern std::function<void(const QString& archive)> restoreArchive;
