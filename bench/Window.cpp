#include "bench/Measure.h"
#include "clients/Policy.h"
#include "fixtures/SampleBook.h"
#include "platform/forms/Look.h"
#include "platform/forms/Register.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/system/Settings.h"
#include "shell/TfrmMain.h"
#include "shell/TfrmSplash.h"
#include <QApplication>
#include <QFile>
#include <QProcess>

// How the window takes a book of 10,000 policies.
class Window : public Bench {
protected:
    // A program started over a new book, until its home page can be used.
    double Start(const QString& book, int families)
    {
        {
            Database db({.file = book});
            sample::FillSampleBook(db, families);
        }
        qputenv("BOOK", book.toUtf8());
        return Least(7, [](int) { QProcess::execute(QApplication::applicationFilePath(), {"--gtest_brief=1", "--gtest_filter=Program.Starts"}); });
    }
};
INSTANTIATE_TEST_SUITE_P(On, Window, testing::Values(Engine::BuiltIn), [](const auto&) { return "SQLite"; });

// What the measure below starts: a process of its own that does what the program does.
TEST(Program, Starts)
{
    if (qEnvironmentVariableIsEmpty("BOOK")) GTEST_SKIP() << "started by Window";
    ApplyLook(*qApp);
    WriteRegValue("LastVersionUsed", "2.133");
    QFile::link(qEnvironmentVariable("BOOK"), DataFolder() + "/Trivenska.db");
    TfrmSplash splash;
    splash.show();
    QApplication::processEvents();
    TfrmMain window;
    window.Start();
    QApplication::processEvents();
}

TEST_P(Window, OverTenThousandPolicies)
{
    const QString book = DataFolder() + "/Book.db";
    const double few = Start(DataFolder() + "/Few.db", 22), many = Start(book, 2'200);
    Measure("start to the home page, 10,000 policies against 100", many, few, 2);

    ApplyLook(*qApp);
    Database db({.file = book});
    ASSERT_GT(db.Int("select count(*) from PolicyProposal"), 9'000);
    const Entity policies = Policy();
    ScreenWindows screens;
    Register page(db, policies, screens);
    page.resize(1600, 900);
    page.show();
    QApplication::processEvents();
    const double letter = Least(10, [&](int run) {
        QKeyEvent press(QEvent::KeyPress, run % 2 ? Qt::Key_A : Qt::Key_R, Qt::ControlModifier);
        QApplication::sendEvent(&page, &press);
        QApplication::processEvents();
    });
    ASSERT_TRUE(page.Set().At(0).Text("Name").startsWith('A'));
    const double bare = Least(10, [&](int run) {
        QSqlQuery query = db.Run(policies.list.sql, {{"sprmName", run % 2 ? "A%" : "R%"}});
        while (query.next())
            for (int c = 0; c < page.Set().columnCount() - 1; ++c) query.value(c);
    });
    Measure("a letter of the policy register", letter, bare, 3);
}
