#pragma once
#include "upgrade/Log.h"
#include <QStringList>
class Database;

// The insurer's rates reach a database as tab-separated files in the folder Tariff. docs/tariff.md describes them.
namespace upgrade {

QString TariffFolder();
QStringList TariffFiles();

// Checks all files, asks the user, calls `beforeChange`, loads them in one transaction and moves them to Tariff/Loaded. One error anywhere
// refuses all; each is logged. Files of other kinds are named and stay. Does nothing when there are no files.
void LoadTariffFiles(Database& db, const Log& log, const std::function<void()>& beforeChange);

// A table that such files may fill.
struct RateTable {
    QString name;
    // A file replaces the stored rows of each owner that it names. Without owners it replaces the table.
    QStringList owners;
    // What a row says, the first being required; its other columns tell it from other rows. A table without rates is updated by key.
    QStringList rates;
    // A row that lacks one of these would hold for no policy.
    QStringList keys{};
};
const std::vector<RateTable>& RateTables();

}
