#include "backup/ExitBackups.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include <gtest/gtest.h>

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
    EXPECT_EQ(BackupsDue(), Due{ExitBackup::Removable});
}
