#pragma once
#include <QString>
class Database;

namespace backup {

// Has the database for this program alone while it lives, for a restore or an upgrade. Throws `refusal` when another program is connected.
// The built-in database then lets nobody in; on a server, whoever comes later waits for the tables that the work has locked.
class Alone {
public:
    Alone(Database& db, const QString& refusal);
    ~Alone();
    Alone(const Alone&) = delete;
    Alone& operator=(const Alone&) = delete;

private:
    void LetOthersIn();
    Database& db;
};

}
