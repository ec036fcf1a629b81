#pragma once
#include <QStringList>

// Starts another program in its folder and doesn't wait for it. When it doesn't start the user is told why.
bool StartProgramFile(const QString& program, const QString& folder, const QStringList& options = {});

// Before the login to a server: starts this computer's PostgreSQL service when the server should run here and doesn't answer, as far
// as the system lets this user do it. Whether that helped, the connection tells.
void StartLocalServer(const QString& server, int port = 5432);
