/*
 * Plays through the start of the program on a test database, with the clock held at 5 November
 * 2024: settings kept in the database, licence warnings, the restore of damaged data and the
 * default letterhead. OpenSettings does the work and hands the date of the previous run to a
 * callback, which the fixture collects in runs. The user's side is played by an Answers object,
 * which gives the set reply and keeps what was said. Restoring goes through the global hook
 * restoreArchive, which a test must set itself.
 */
#include "core/StartUp.h"
#include "core/LetterHead.h"
#include "core/Setting.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/TestDatabase.h"
#include <QFile>

class StartUp : public DatabaseTest {
protected:
    // The hook is global and a test's lambda holds references to its locals, so it mustn't outlive
    // the test.
    ~StartUp() override { restoreArchive = nullptr; }
    Answers user;
    const ClockAt today{QDate(2024, 11, 5)};
    QList<QDate> runs;    // what each was told of the one before
    void Start()
    {
        OpenSettings([this](QDate lastRun) { runs << lastRun; });
    }
};
BOTH_ENGINES(StartUp);

TEST_P(StartUp, SettingsOfTheDatabaseAreReadAnewAndKeepTheRest)
{
    // The value is one text with sections. Only [General] is searched, so Theme under [Other]
    // isn't found and the default comes back.
    db->Run("update Setting set Value = :text", {{"text", "[General]\nTheirs=1\n[Other]\nTheme=2\n"}});
    EXPECT_TRUE(IsDataProper());
    SetDatabaseSetting("Mine", "yes");
    // The case of a name doesn't matter.
    EXPECT_EQ(DatabaseSetting("mine"), "yes");
    EXPECT_EQ(DatabaseSetting("Theirs"), "1");
    EXPECT_EQ(DatabaseSetting("Theme", "none"), "none");
    SetDataProper(false, "import");
    EXPECT_FALSE(IsDataProper());
    EXPECT_EQ(WhoLeftDataImproper(), "import");
    SetDataProper(true);
    EXPECT_TRUE(IsDataProper());
    EXPECT_TRUE(db->Value("select Value from Setting").toString().contains("[Other]\nTheme=2\n"));
}

TEST_P(StartUp, SaysNothingWhenAllIsWell)
{
    Start();
    Start();
    // The first start knows of no earlier run; the second is told the day of the first.
    EXPECT_EQ(runs, (QList{QDate(), QDate(2024, 11, 5)}));
    EXPECT_EQ(DatabaseSetting("StatusChangeDate"), "45601");
    EXPECT_EQ(user.said, QStringList());
}

TEST_P(StartUp, WarnsOfLicencesThatExpireWithinThreeMonths)
{
    const auto agency = [&](int key, const char* name, QDate renewal) {
        Put(*db, "Agency", {{"AgencyInternalNo", key}, {"AgencyName", name}, {"AgencyCode", name}, {"LicenceRenewalDate", renewal}});
    };
    // Three months from 5 November would end on 5 February, but the whole third month counts: 28
    // February is warned of and 1 March isn't. An agent without a date is left out.
    agency(11, "Anil Rao", {2025, 2, 28});
    agency(12, "Later", {2025, 3, 1});
    agency(13, "Usha Patil", {2020, 1, 31});
    agency(14, "Unknown", {});
    Start();
    EXPECT_EQ(user.said, QStringList{"Licence of the following Agent(s) has expired : \nUsha Patil on 31/01/2020\n"
                                     "Licence of the following Agent(s)  is about to expire : \nAnil Rao on 28/02/2025"});
}

TEST_P(StartUp, RestoresADamagedDatabaseWhenAsked)
{
    QString restored;
    // Writes a new settings text in place of a real restore, which also clears the mark of
    // improper data.
    restoreArchive = [&](const QString& archive) {
        restored = archive;
        db->Run("update Setting set Value = :text", {{"text", "[General]\nFrom=archive\n"}});
    };
    SetDataProper(false);
    // After a no the data stays marked, and the user has been asked only once.
    user.yes = false;
    Start();
    EXPECT_EQ(user.said.size(), 1);
    EXPECT_FALSE(IsDataProper());

    user.yes = true;
    const QString usual = DataFolder("Backup") + "/TrivenskaBack.bak";
    Start();
    EXPECT_EQ(user.said.last(), "Could not find Backup file " + usual);
    // Both starts ran to the end, although one restore was declined and the other found no file.
    EXPECT_EQ(runs.size(), 2);

    const QString chosen = DataFolder() + "/before import.bak";
    for (const QString& name : {usual, chosen}) {
        QFile file(name);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    }
    // The archive named by this value goes before the usual one, which is used again once the
    // chosen file is gone.
    WriteRegValue("DataImportBackup", chosen);
    Start();
    EXPECT_EQ(restored, chosen);
    EXPECT_TRUE(IsDataProper());
    EXPECT_EQ(DatabaseSetting("From"), "archive");    // nothing from before the restore is written back

    QFile::remove(chosen);
    RestoreSafetyArchive();
    EXPECT_EQ(restored, usual);

    SetDataProper(false);
    restoreArchive = nullptr;
    RestoreSafetyArchive();
    EXPECT_FALSE(IsDataProper());
    EXPECT_TRUE(user.said.last().startsWith("Please start Trivenska to restore"));
    // The case of the missing file needs it gone.
    QFile::remove(usual);
}

TEST_P(StartUp, LetterHeads)
{
    const int first = GetDefaultLetterHead();
    db->Run("update LetterHead set IsDefault = 0, Name = 'Anil Rao'");
    // With none marked as default, the existing letterhead still answers.
    EXPECT_EQ(GetDefaultLetterHead(), first);

    EntityModule module(*db, LetterHead());
    module.FormRefresh();
    EXPECT_EQ(module.Set().Current().Text("Name"), "Anil Rao");
    module.Set().Current()["LetterHeadName"] = "Second";
    module.FormSave();
    EXPECT_EQ(GetDefaultLetterHead(), module.Key().toInt());

    db->Run("delete from LetterHead");
    // The look-up throws when there is no letterhead, while the start only tells the user.
    EXPECT_THROW(GetDefaultLetterHead(), DatabaseError);
    Start();
    EXPECT_EQ(user.said, QStringList{noLetterHead});
}
