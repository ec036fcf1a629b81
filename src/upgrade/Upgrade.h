#pragma once
#include "platform/data/Money.h"
#include "upgrade/Log.h"
class Database;

namespace upgrade {

// One run of the upgrade tool on the open database.
struct Upgrade {
    Database& db;
    Money target;
    // It holds the folders of the steps. If it is named Update, its programs are installed into the folder above it.
    QString toolFolder;
    Log log{};

    // Checks all that can be checked, writes the safety archive and runs the steps; then it installs the programs and loads the files of the
    // tariff. The earlier build, whose target is not today's version, does neither of the last two.
    // From the archive to the end the data counts as improper; the next run completes one that broke off.
    // Throws a DatabaseError, or Abort when the user cancels.
    void StartUpgrade();
};

}
