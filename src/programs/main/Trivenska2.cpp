#include "platform/forms/Program.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "shell/TfrmSplash.h"
#include <QTimer>

int main(int argc, char** argv)
{
    Program program(argc, argv, "Trivenska Online");
    TfrmSplash splash;
    splash.show();
    QCoreApplication::processEvents();
    TfrmMain window(AddMainScreens);
    QObject::connect(&window, &TfrmMain::Appeared, &splash, &QWidget::close);
    QTimer::singleShot(0, &window, &TfrmMain::Start);
    return program.exec();
}
