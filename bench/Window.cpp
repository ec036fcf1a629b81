/*
 * Measures what the user waits for with a large book: the start of the program up to its home
 * page, and the jump to a letter in the register of policies. A start runs as a process of its
 * own, which gets its book through an environment variable and ends itself once the window has
 * handled its events. The letter is timed inside this process against the bare list query.
 */
#include "bench/Measure.h"
#include "clients/policies/Policy.h"
#include "core/Setting.h"
#include "fixtures/SampleBook.h"
#include "ledger/Ledger.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/look/Look.h"
#include "platform/forms/register/Register.h"
#include "platform/system/Settings.h"
#include "platform/system/Today.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "shell/TfrmSplash.h"
#include <QApplication>
#include <QFile>
#include <QProcess>

// How the window takes a large book.
class Window : public Bench {
protected:
    static QString Book(int families)
    {
        const QString file = DataFolder() + "/Book" + QString::number(families) + ".db";
        Database db({.file = file});
        sample::FillSampleBook(db, families);
        return file;
    }
    // The first start of a day, until the home page can be used; the process ends there.
    static double Start(const QString& book)
    {
        {
            // Puts the book back to the day before, so that each timed start has the day's work to
            // do again and not just the first one. The date is stored as days since 30 December
            // 1899: 10 June 2024 is 45,453. The block closes the book before the other process
            // opens it.
            const Database db({.file = book});
            const ClockAt yesterday(Today().addDays(-1));
            ledger::SetStatus(Db());
            SetDatabaseSetting("StatusChangeDate", QString::number(QDate(1899, 12, 30).daysTo(Today())));
        }
        qputenv("BOOK", book.toUtf8());
        // The processor time of a child counts only after it has been waited for, which `execute`
        // does.
        return Time([] {
            EXPECT_EQ(QProcess::execute(QApplication::applicationFilePath(), {"--gtest_brief=1", "--gtest_filter=Program.Starts"}), 0);
        });
    }
};
INSTANTIATE_TEST_SUITE_P(On, Window, testing::Values(Engine::BuiltIn), [](const auto&) { return "SQLite"; });

// What the measure below starts: a process of its own that does what the program does.
TEST(Program, Starts)
{
    // In a usual run of all tests this one must not go on, since it ends the whole process below.
    if (qEnvironmentVariableIsEmpty("BOOK")) GTEST_SKIP() << "started by Window";
    qputenv("XDG_CONFIG_HOME", qgetenv("BOOK") + ".settings");    // kept from start to start, as a user's are
    ApplyLook(*qApp);
    WriteRegValue("LastVersionUsed", Database::Version);
    // A link, so that the time of copying a large book is not measured.
    QFile::link(qEnvironmentVariable("BOOK"), DataFolder() + "/Trivenska.db");
    TfrmSplash splash;
    splash.show();
    QApplication::processEvents();
    TfrmMain window(AddMainScreens);
    window.Start();
    QApplication::processEvents();
    // The exit status is 0 only if no check has failed, and `Start` expects that.
    std::_Exit(HasFailure());    // Closing the window and the book is not measured.
}

TEST_P(Window, StartOverTenThousandPolicies)
{
    const QString small = Book(23), large = Book(2'300);
    ASSERT_GE(Database({.file = large}).Int("select count(*) from PolicyProposal"), 10'000);
    const auto many = [&] { return Start(large); };
    const auto few = [&] { return Start(small); };
    // A hundred times the policies may at most double the start.
    Measure("start to the home page, 10,000 policies against 100", Ratio(15, many, few), 2);
}

TEST_P(Window, ALetterOfTwentyThousandPolicies)
{
    ApplyLook(*qApp);
    Database db({.file = Book(4'600)});
    ASSERT_GE(db.Int("select count(*) from PolicyProposal"), 20'000);
    const Entity policies = Policy();
    ScreenWindows screens;
    Register page(db, policies, screens);
    page.resize(1600, 900);
    page.show();
    QApplication::processEvents();
    const auto letters = [&] {
        return Least(2, [&](int run) {
            // R, then A: the letter differs from the one before in each run and each turn, so the
            // list has to change every time.
            QKeyEvent press(QEvent::KeyPress, run ? Qt::Key_A : Qt::Key_R, Qt::ControlModifier);
            QApplication::sendEvent(&page, &press);
            QApplication::processEvents();
        });
    };
    const auto bare = [&] {
        return Least(2, [&](int run) {
            QSqlQuery query = db.Run(policies.list.sql, {{"sprmName", run ? "A%" : "R%"}});
            while (query.next())
                for (int c = 0; c < page.Set().columnCount() - 1; ++c) query.value(c);
        });
    };
    Measure("a letter of the register of 20,000 policies", Ratio(9, letters, bare), 3);
    // The last key was A, so this shows that the keys reached the list.
    ASSERT_TRUE(page.Set().At(0).Text("Name").startsWith('A'));
}
