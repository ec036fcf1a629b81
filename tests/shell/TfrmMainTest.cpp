#include "shell/TfrmMain.h"
#include "platform/data/Database.h"
#include "platform/forms/Keys.h"
#include "platform/forms/Look.h"
#include "platform/forms/Messages.h"
#include "platform/forms/Pictures.h"
#include "platform/forms/TfrmBase.h"
#include "platform/system/Settings.h"
#include "support/Print.h"
#include <gtest/gtest.h>

namespace {
// Keys alone, on a desk that has just been set up.
class MainWindow : public testing::Test {
protected:
    MainWindow() : before(std::exchange(ask, &boxes))
    {
        ApplyLook(*qApp);
        stuck.setSingleShot(true);
        QObject::connect(&stuck, &QTimer::timeout, [] { qFatal("Stuck in %s", qPrintable(TopWindow() ? TopWindow()->windowTitle() : "no window")); });
        stuck.start(20'000);
    }
    ~MainWindow() override { ask = before; }

    void Start()
    {
        window.Start();
        window.activateWindow();    // as a window manager does once the dialogs have closed
        QApplication::processEvents();
    }

    MessageBoxes boxes;
    Ask* before;
    TfrmMain window;
    QTimer stuck;    // a window that nobody answers must not hold up the tests
};
}

TEST_F(MainWindow, FromTheFirstStartToTheExit)
{
    InNextWindow([&] {
        EXPECT_TRUE(window.isVisible());
        KeepPicture(window, "first-start");
        InNextWindow([] {
            for (const char* text : {"Sunil Kulkarni", "0123A", "L-77", "D12", "10/6/24"}) EnterText(text);
            PressKey(Qt::Key_A, Qt::AltModifier);
        });
        PressKey(Qt::Key_Y);
    });
    Start();
    EXPECT_EQ(Db().Value("select AgencyName from Agency"), "Sunil Kulkarni");
    EXPECT_EQ(TopWindow(), &window);
    KeepPicture(window, "home");
}
