/*
 * Starts the companion program with its own home page, unless an instance already running could be
 * brought forward.
 */
#include "companion/ui/TfrmMain.h"
#include "platform/forms/Program.h"
#include "platform/system/Running.h"
#include "programs/MainScreens.h"

int main(int argc, char** argv)
{
    Program program(argc, argv, "Trivenska Plus");
    Running running(companionProgram);
    if (!running.IsFirst() && BringForward(companionProgram)) return 0;
    companion::TfrmMain window(AddCompanionScreens);
    QObject::connect(&running, &Running::AskedForward, &window, &TfrmBaseMain::ComeForwardForOther);
    // The timer fires only once exec has the event loop running, so Start does its work inside it.
    QTimer::singleShot(0, &window, &TfrmBaseMain::Start);
    return program.exec();
}
