#pragma once
#include <QString>
#include <functional>
class Database;

// A restore replaces the whole database with the one in an archive, or leaves it as it was. It checks the archive first and then asks the
// user. Both functions throw a DatabaseError, or Abort when the user says No or cancels. The caller has made sure that he may restore.
// After a Yes, `agreed` leaves what still shows the old data.
// A damaged file of the built-in engine is kept beside the restored one, under a name that ends with ".damaged".
namespace backup {

// Whatever the program has read from the database is out of date afterwards, and the database may be of another version.
void RestoreDatabase(Database& db, const QString& archive, const std::function<void()>& agreed = {});

// True for a file of the built-in engine that is too damaged to be opened or to tell who may log in.
bool IsWrecked(const QString& file);
void RestoreOverWreck(const QString& file, const QString& archive, const std::function<void()>& agreed = {});

}
