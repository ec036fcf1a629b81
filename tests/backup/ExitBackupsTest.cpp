/*
 * Checks which backups fall due when the program is closed, and that an automatic one leaves
 * another user's file alone. The first test writes the settings, sets the clock and asks
 * BackupsDue. The second gives up root in a child process, since that can't be undone in the
 * test's own.
 */
#include "backup/ExitBackups.h"
#include "platform/system/Files.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "support/Desk.h"
#include "support/Refusal.h"
#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace backup;

TEST(ExitBackup, IsDueAsAskedFor)
{
    const ClockAt today(QDate(2026, 12, 26));
    using Due = std::vector<ExitBackup>;
    struct Case {
        bool hardDisk, removable, offer;
        int days;
        const char* last;
        Due due;
    };
    // The clock stands at 26 December. With a period of 7 days, a last backup on the 19th is seven
    // days old and due, while one on the 20th is six days old and isn't. A period of 0 makes it
    // due on the same day again.
    const Case cases[] = {
        {false, false, false, 7, "2026-12-01", {}},
        {true, false, true, 7, "2026-12-01", {ExitBackup::HardDisk, ExitBackup::Offer}},
        {false, true, false, 7, "2026-12-19", {ExitBackup::Removable}},
        {false, true, false, 7, "2026-12-20", {}},
        {false, true, false, 0, "2026-12-26", {ExitBackup::Removable}},
        {false, true, false, 7, "2027-12-26", {ExitBackup::Removable}},    // written while the clock was ahead
        {false, true, false, 7, "", {}},
    };
    for (const Case& c : cases) {
        WriteRegValue("Auto Backup", c.hardDisk);
        WriteRegValue("Auto Floppy Backup", c.removable);
        WriteRegValue("Prompt Me", c.offer);
        WriteRegValue("Backup Days", c.days);
        WriteRegValue("Floppy Backup Date", c.last);
        EXPECT_EQ(BackupsDue(), c.due) << c.days << ' ' << c.last;
    }
    // The first exit only begins to count the days.
    const ClockAt later(QDate(2027, 1, 2));
    // Nothing is written in between, so the last case itself must have stored 26 December as the
    // start. 2 January is seven days later.
    EXPECT_EQ(BackupsDue(), Due{ExitBackup::Removable});
}

// Two desks of an office had chosen one file in a shared folder, and each exit left another archive there.
TEST(ExitBackup, LeavesTheFileOfAnotherUserAlone)
{
    if (getuid()) GTEST_SKIP() << "only root can be another user";
    const QTemporaryDir shared;
    const QString archive = shared.filePath("Trivenska.Bak");
    ReplaceFile(archive, "his");
    QFile::setPermissions(archive, QFile::ReadOwner | QFile::WriteOwner);
    // Anybody may write in the folder, so the refusal can't come from the folder's permissions.
    chmod(QFile::encodeName(shared.path()), 0777);
    EXPECT_TRUE(Desk([&] {
                    constexpr uid_t nobody = 65'534;
                    // setuid gives 0 on success. If it fails, the refusal stays empty and the
                    // child throws as well, so the test can't pass as root.
                    const QString refusal = setuid(nobody) ? QString() : RefusalOf([&] { AutomaticBackup(ExitBackup::HardDisk, archive); });
                    if (!refusal.contains("belongs to another user")) throw DatabaseError{refusal};
                }).Finished());
}
