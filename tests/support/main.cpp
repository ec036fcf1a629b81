#include "platform/data/ServerResult.h"
#include "platform/system/Application.h"
#include <QDialog>
#include <QLabel>
#include <QTemporaryDir>
#include <QTimer>
#include <gtest/gtest.h>

namespace {
// Fails a test that still waits for a window when it ends: what it wanted to check there was never checked.
struct MissedWindows : testing::EmptyTestEventListener {
    void OnTestEnd(const testing::TestInfo&) override
    {
        for (QTimer* waiting : qApp->findChildren<QTimer*>("InNextWindow")) {
            if (waiting->isActive())
                ADD_FAILURE_AT(qPrintable(waiting->property("file").toString()), waiting->property("line").toInt()) << "This window never came.";
            waiting->stop();
        }
    }
};

// A window that no step of the test answers would wait for ever. Once nothing has happened to it for a moment, it fails the test and closes.
// InNextWindow and ShowOnTop mark the windows that the test is at work in.
class UnansweredWindows : public QObject {
public:
    UnansweredWindows()
    {
        qApp->installEventFilter(this);
        look.callOnTimeout(this, &UnansweredWindows::Look);
        look.start(100);
    }

private:
    void Look()
    {
        QWidget* window = QApplication::activePopupWidget() ? QApplication::activePopupWidget() : QApplication::activeModalWidget();
        if (!window || window->property("answered").toBool()) idle = 0;
        constexpr int patience = 100;    // Ten seconds: a busy computer may work as long behind a window that shows its progress.
        if (!window || ++idle < patience) return;
        idle = 0;
        const QLabel* message = window->findChild<QLabel*>("message");
        ADD_FAILURE() << "Nobody answers the window \"" << qPrintable(window->windowTitle()) << "\" " << (message ? qPrintable(message->text()) : "");
        auto* dialog = qobject_cast<QDialog*>(window);
        dialog ? dialog->done(QDialog::Rejected) : void(window->close());
    }
    bool eventFilter(QObject*, QEvent* event) override
    {
        if (event->type() == QEvent::KeyPress || event->type() == QEvent::MouseButtonPress) idle = 0;
        return false;
    }

    QTimer look;
    int idle = 0;
};

// The tests that stand in one source file, as a filter of GoogleTest.
std::string TestsOf(const char* file)
{
    std::string names;
    const testing::UnitTest& all = *testing::UnitTest::GetInstance();
    for (int i = 0; i < all.total_test_suite_count(); ++i)
        for (int j = 0; j < all.GetTestSuite(i)->total_test_count(); ++j) {
            const testing::TestInfo* test = all.GetTestSuite(i)->GetTestInfo(j);
            if (QString::fromUtf8(test->file()).endsWith('/' + QString::fromUtf8(file)))
                names += std::string(test->test_suite_name()) + '.' + test->name() + ':';
        }
    return names;
}
}

// Without arguments all tests run, with the name of a source file those in it.
int main(int argc, char** argv)
{
    GTEST_FLAG_SET(brief, argc > 1 && *argv[1] != '-');    // failures only
    testing::InitGoogleTest(&argc, argv);
    if (argc > 1) GTEST_FLAG_SET(filter, TestsOf(argv[1]));
    const QTemporaryDir home;                                // settings and files of the programs, apart from the user's and from other tests'
    if (qEnvironmentVariableIsEmpty("QT_QPA_PLATFORM")) {    // A screen as agents have it: Qt's own is smaller, and cuts wide dialogs.
        QFile screen(home.filePath("screen.json"));
        if (!screen.open(QFile::WriteOnly)) qFatal("%s", qPrintable(screen.errorString()));
        const QStringList size = qEnvironmentVariable("DESK", "1280x720").split('x');
        const QString desk =
            R"({"screens": [{"name": "desk", "x": 0, "y": 0, "width": %1, "height": %2, "logicalDpi": 96, "logicalBaseDpi": 96, "dpr": 1}]})";
        screen.write(desk.arg(size.value(0), size.value(1)).toUtf8());
        qputenv("QT_QPA_PLATFORM", "offscreen:configfile=" + screen.fileName().toUtf8());
    }
    for (const char* folder : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME"}) qputenv(folder, home.filePath(folder).toUtf8());
    qputenv("XDG_RUNTIME_DIR", home.path().toUtf8());
    qputenv("TZ", "Asia/Kolkata");    // where the users are
    Application app(argc, argv);
    reportFault = [](const QString& text) { ADD_FAILURE() << "A fault of the program: " << qPrintable(text); };
    ServerResult::patience = 600'000;    // On a busy computer a slow answer must not look like one that the test's user gives up.
    testing::UnitTest::GetInstance()->listeners().Append(new MissedWindows);
    const UnansweredWindows watch;
    const int result = RUN_ALL_TESTS();
    if (testing::UnitTest::GetInstance()->test_to_run_count() == 0) qFatal("There is no such test");
    return result;
}
