#pragma once
#include <QString>
#include <memory>
class Database;
class QWidget;

// Logs in for work on the database as a whole, a restore or an upgrade, whatever its version. It tries this name and password silently and
// then shows the dialog "Login" until the database lets the user in. Throws Abort when he cancels.
std::unique_ptr<Database> LoginToAnyVersion(QWidget* parent, const QString& user = {}, const QString& password = {});
