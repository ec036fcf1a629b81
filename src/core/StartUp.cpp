/*
 * Runs the steps of a start in a fixed order: the offer to restore comes before the statuses are
 * updated, so that the update works on the restored data and reads its StatusChangeDate. Both that
 * date and the mark for improper data live in the database itself.
 */
#include "core/StartUp.h"
#include "core/LetterHead.h"
#include "core/LookUps.h"
#include "core/Setting.h"
#include "platform/data/Show.h"
#include "platform/system/Ask.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"
#include <QFile>

std::function<void(const QString& archive)> restoreArchive;

void WarnOfLicences()
{
    QSqlQuery agency = Db().Run("select AgencyName, LicenceRenewalDate from Agency where MonthsBetween(:today, LicenceRenewalDate) <= 3 "
                                "order by LicenceRenewalDate, AgencyName",
                                {{"today", Today()}});
    QStringList over, ending, told;
    while (agency.next()) {
        // A licence that ends today still counts as about to expire.
        const QDate day = Normal(Type::Date, agency.value(1)).toDate();
        (day < Today() ? over : ending) << agency.value(0).toString() + " on " + FormatDate(day);
    }
    if (!over.isEmpty()) told << Tr("Licence of the following Agent(s) has expired : %1").arg('\n' + over.join('\n'));
    if (!ending.isEmpty()) told << Tr("Licence of the following Agent(s)  is about to expire : %1").arg('\n' + ending.join('\n'));
    if (!told.isEmpty()) ask->Say(told.join('\n'), Ask::Warning);
}

void BeginDay(const std::function<void(QDate)>& setStatus)
{
    // The date is stored as days since this one: 45000 stands for 15 March 2023. A missing or zero
    // number gives setStatus an invalid date.
    const QDate dayZero(1899, 12, 30);
    const int lastRun = DatabaseSetting("StatusChangeDate").toInt();
    setStatus(lastRun > 0 ? dayZero.addDays(lastRun) : QDate());
    // Stored only once setStatus has returned, so that an exception there leaves the old date for
    // the next start.
    SetDatabaseSetting("StatusChangeDate", QString::number(dayZero.daysTo(Today())));
}

void OpenSettings(const std::function<void(QDate)>& setStatus)
{
    if (!GetLetterHeadCount()) ask->Say(noLetterHead);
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
    // Last, because the mark lies in the database that the archive has just replaced.
    SetDataProper(true);
}
