#include "platform/forms/Program.h"
#include "platform/forms/look/Look.h"
#include "platform/system/Files.h"
#include "platform/system/Log.h"
#include "platform/system/Settings.h"
#include "platform/system/Tr.h"

Program::Program(int& argc, char** argv, const QString& title) : Application(argc, argv)
{
    setApplicationName(title);
    ApplyLook(*this);
    setWindowIcon(Icon("mark", look::marigold));
    SetLanguage(ReadRegValue("ScreenLanguage", "ENG").toString());
    ask = &boxes;
    if (!Try(KeepLog)) std::exit(1);    // It has no folder to work in, and has said so.
    RemoveLeftFolders();
}
