#pragma once
#include "platform/forms/dialogs/Messages.h"
#include "platform/system/Application.h"

// What every main function begins with: the look, the user's language, the message boxes and the log.
class Program : public Application {
public:
    Program(int& argc, char** argv, const QString& title);

private:
    MessageBoxes boxes;
};
