#pragma once
#include <QStringList>
class QProcess;

// Starts another program in its folder and doesn't wait for it. When it doesn't start the user is told why.
bool StartProgramFile(const QString& program, const QString& folder, const QStringList& options = {});

// Starts a program that opens something on the desktop, such as xdg-open. It may not return before that is closed again, and goes on when ours
// ends. False: it couldn't open it, as it has told within these milliseconds.
bool OpensOnDesktop(const QString& program, const QStringList& arguments, int patience = 3'000);

// Waits for a program that was started with `start`, while the window lives; after its Cancel this throws Abort. False: the program took
// longer than these milliseconds, or never began.
bool Finishes(QProcess& program, const QString& doing, int patience);

// Before the login to a server: starts this computer's PostgreSQL service when the server should run here and doesn't answer, as far
// as the system lets this user do it. Whether that helped, the connection tells.
void StartLocalServer(const QString& server, int port = 5432);
