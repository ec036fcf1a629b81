#include "core/StartUp.h"
#include "core/LookUps.h"
#include "core/Setting.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <QFile>

std::function<void(const QString& archive)> restoreArchive;

void WarnOfLicences()
{
    QSqlQuery agency = Db().Run("select AgencyName, LicenceRenewalDate from Agency where MonthsBetween(:today, LicenceRenewalDate) <= 3 "
                                "order by LicenceRenewalDate, AgencyName",
                                {{"today", Today()}});
    QStringList lines;
    while (agency.next()) lines << agency.value(0).toString() + " on " + FormatDate(Normal(Type::Date, agency.value(1)).toDate());
    if (!lines.isEmpty()) ask->Say("Licence of the following Agent(s)  is about to expire : \n" + lines.join('\n'), Ask::Warning);
}

void BeginDay(const std::function<void(QDate)>& setStatus)
{
    const QDate dayZero(1899, 12, 30);
    const int lastRun = DatabaseSetting("StatusChangeDate").toInt();
    setStatus(lastRun > 0 ? dayZero.addDays(lastRun) : QDate());
    SetDatabaseSetting("StatusChangeDate", QString::number(dayZero.daysTo(Today())));
}

void OpenSettings(const std::function<void(QDate)>& setStatus)
{
    if (!GetLetterHeadCount()) ask->Say("Letter head information does not exists");
    if (!IsDataProper() &&
        ask->Yes("The database seems to be corrupt while importing data. Would you like to restore from an earlier taken backup ?"))
        RestoreSafetyArchive();
    BeginDay(setStatus);
    WarnOfLicences();
}

QString UsualSafetyArchive() { return DataFolder("Backup") + "/TrivenskaBack.bak"; }

void RestoreSafetyArchive()
{
    QString archive = ReadRegValue("DataImportBackup", "").toString();
    if (!QFile::exists(archive)) archive = UsualSafetyArchive();
    if (!QFile::exists(archive)) return ask->Say("Could not find Backup file " + archive, Ask::Error);
    if (!restoreArchive) return ask->Say("Please start Trivenska to restore the backup " + archive, Ask::Error);
    try {
        restoreArchive(archive);
    } catch (const Abort&) {
        return;    // The user has thought better of it, and the start goes on.
    }
    SetDataProper(true);
}
