#pragma once
#include "platform/data/Database.h"

// Opens the database that this desk works on: the built-in one, or the one that the connection file names. Throws LoginRefused when the
// server doesn't answer or doesn't let this user in, and a DatabaseError for everything else.
std::unique_ptr<Database> OpenDatabase(const QString& user, const QString& password);
