#pragma once
#include "platform/data/Database.h"
class QSqlError;

// The driver's error in words for the user, with the column it speaks of. There are none for a mistake of the program.
std::optional<DatabaseError> Explained(const QSqlError& error);

// Why the server lets nobody in: its own words, without the address that the driver puts before them.
LoginRefused RefusedLogin(const QString& server, const QSqlError& error);
