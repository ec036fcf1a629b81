#pragma once
#include "platform/data/Database.h"

// Opens the database that this desk works on: the built-in one, or the one that the connection file names. Throws LoginRefused when the
// server doesn't answer or doesn't let this user in, and a DatabaseError for everything else.
std::unique_ptr<Database> OpenDatabase(const QString& user, const QString& password, Database::Opening opening = Database::ThisVersion);
DatabasePlace PlaceOfDatabase(const QString& user = {}, const QString& password = {});
// Attaches the ledger to the database and does the duties of every start, such as bringing the statuses of the policies up to date.
void BeginSession(Database& db);
