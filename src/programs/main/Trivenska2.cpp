/*
 * Starts the main program, unless another instance is running and could be brought forward; if
 * that fails, this one starts all the same.
 */
#include "platform/forms/Program.h"
#include "platform/system/Running.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "shell/TfrmSplash.h"
#include <QTimer>

int main(int argc, char** argv)
{
    Program program(argc, argv, "Trivenska Online");
    Running running(mainProgram);
    if (!running.IsFirst() && BringForward(mainProgram)) return 0;
    TfrmSplash splash;
    splash.show();
    // The event loop is not running yet, so without this call the splash might stay unpainted
    // while the main window is built.
    QCoreApplication::processEvents();
    TfrmMain window(AddMainScreens);
    QObject::connect(&running, &Running::AskedForward, &window, &TfrmMain::ComeForwardForOther);
    QTimer::singleShot(0, &window, &TfrmMain::Start);
    return program.exec();
}
