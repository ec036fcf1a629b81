#pragma once
#include <QString>
class Database;

// Who may log in. On a server these are its own roles; the built-in database keeps a table of them and asks nobody while it is empty.

// Throws LoginRefused. Only for the built-in database: a server looks at the password itself.
void CheckPassword(Database& db, const QString& user, const QString& password);
QString CurrentUser(Database& db);
bool IsAdministrator(Database& db);
// On a server, what an administrator makes is his alone. This gives it to the first one, whose rights all others have.
void ShareWithAdministrators(Database& db);
// Lists UserName and GroupName.
QString UsersSql(const Database& db);
// Both throw a DatabaseError that says why not.
void AddUser(Database& db, const QString& name, const QString& password);
void DeleteUser(Database& db, const QString& name);
