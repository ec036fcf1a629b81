#include "platform/forms/dialogs/Messages.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Log.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"
#include "programs/MainScreens.h"
#include "shell/TfrmMain.h"
#include "shell/TfrmSplash.h"
#include <QApplication>
#include <QTimer>

int main(int argc, char** argv)
{
    QApplication app(argc, argv);
    QCoreApplication::setApplicationName("Trivenska Online");
    ApplyLook(app);
    QGuiApplication::setWindowIcon(Icon("mark", look::marigold));
    SetLanguage(ReadRegValue("Language", "ENG").toString());
    MessageBoxes boxes;
    ask = &boxes;
    Try(KeepLog);

    TfrmSplash splash;
    splash.show();
    QCoreApplication::processEvents();
    TfrmMain window(AddMainScreens);
    QObject::connect(&window, &TfrmMain::Appeared, &splash, &QWidget::close);
    QTimer::singleShot(0, &window, &TfrmMain::Start);
    return app.exec();
}
