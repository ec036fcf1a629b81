#include "backup/Backup.h"
#include "backup/Snapshot.h"
#include "bench/Measure.h"
#include "fixtures/SampleBook.h"
#include "platform/system/Files.h"
#include <malloc.h>

class Backup : public Bench {
protected:
    // How far the memory of this process rises during `work`, in kilobytes.
    static double Rise(const std::function<void()>& work)
    {
        const auto peak = [] { return QString(FileContent("/proc/self/status")).section("VmHWM:", 1).section("kB", 0, 0).toDouble(); };
        malloc_trim(0);
        QFile reset("/proc/self/clear_refs");
        EXPECT_TRUE(reset.open(QIODevice::WriteOnly | QIODevice::Unbuffered) && reset.write("5") == 1);
        const double before = peak();
        work();
        return peak() - before;
    }
};
BOTH_ENGINES(Backup);

TEST_P(Backup, TenThousandPolicies)
{
    const QTemporaryDir folder;
    const auto backUp = [&] { backup::BackupDatabase(*db, folder.path()); };
    sample::FillSampleBook(*db, 500);
    const double small = Rise(backUp);
    sample::FillSampleBook(*db, 2500);
    const double large = Rise(backUp);
    const QString book = QString::number(db->Int("select count(*) from PolicyProposal")) + " policies";
    Measure("memory for a backup of " + book + " against a fifth of them (kB)", large, small, 2);

    const backup::Snapshot snapshot = backup::Snapshot::Take(*db);
    const auto ours = [&] { backUp(); };
    const auto bare = [&] { qCompress(FileContent(snapshot.File()), 1); };
    // A server's rows must be read and indexed first. The archive is read back, and so is the earlier one, to see whether it may be replaced.
    Measure("back up and verify " + book + " against deflating the file", Ratio(3, ours, bare), db->IsServer() ? 8 : 4);
}
