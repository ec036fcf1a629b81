#pragma once
#include "platform/data/Database.h"
#include "platform/data/TableFile.h"
#include "upgrade/Log.h"

namespace upgrade {
struct Step;

// What the operations of one version step work with. The files of the step from 2.15 to 2.16 lie in the folder "Version2.150" beside the
// tool, or the tool carries them with it (resources/upgrade/2.16). Their names ignore case. Every routine logs what it did; one that fails
// logs why and throws.
class Toolkit {
public:
    Toolkit(Database& db, const Log& log, const QString& toolFolder, const QString& databaseFolder, const Step& step);

    // The full name of a file of the step; empty if it is not there. In place of X.txt there may be X.sqlite.txt or X.postgres.txt.
    QString Find(const QString& file) const;
    QString ScriptName(const QString& number) const;    // "1UpDateFor2.150.txt"

    void RunScriptFile(const QString& file);
    void AddColumn(const QString& table, const QString& column);
    // Adds the tables, columns and indexes that the dictionary has and the database lacks.
    void AddMissingTables();
    void GrantAll();

    // Tables are tab-separated files (TableFile.h). A row whose key the table has already is passed over.
    enum Keys { ShippedKeys, NewKeys };
    void ImportTable(const QString& table, const QString& file, Keys keys);
    void UpdateFromTable(const QString& table);
    void InsertRecord(const QString& table, const QStringList& values);    // "Mode=P"
    // A plan that the database lacks comes with its rows of all tables in resources/data and resources/tariff.
    void AddNewPlans();
    // Adds the rows of resources/data whose keys the table lacks, such as a new report.
    void AddNewRows(const QString& table);
    // Replaces what the table holds of these plans by their rows in resources/data.
    void RenewPlanRows(const QString& table, const QStringList& plans);
    // The step's file holds keys and texts that an earlier version supplied. A stored cell that still reads so gets what
    // resources/data has there today; one that the user has changed stays.
    void RenewSupplied(const QString& table);

    // A row that the database doesn't have is passed over.
    void LoadPlanDocument(int plan, const QString& file, const QString& column, const QString& language);
    void LoadFileIntoBlob(const QString& table, const Values& row, const QString& column, const QString& file, const QString& done,
                          const QString& failed);
    void LoadLetterBodies();

    // A file that the step doesn't bring leaves the old one.
    void CopyFileLogged(const QString& file, const QString& folder);
    // The files of a set belong together, so nothing changes unless the step brings the first.
    void ReplaceFileSet(const QStringList& files);

    // A shipped doctor takes the place of a stored one of the same name. The user's own doctors stay.
    void ImportShippedDoctors();
    // Families without an address get the one that their namesakes have in the database of the earlier product, if the settings name one.
    void RepairFamilyAddresses();

    Database& db;
    const Log& log;
    const QString scriptFolder, carriedFolder, databaseFolder;

private:
    QString Needed(const QString& file) const;
    TableFile ReadTable(const QString& table, const QString& file) const;
    int NextInternalNo(const QString& table, const QString& key) const;    // One above the largest key.
    int CopyShippedAddress(const TableFile& addresses, const QVariant& shippedKey);

    Money version;
};

// Replaces `target` with a copy of `source`, or leaves it as it was.
void CopyOver(const QString& source, const QString& target);

// The login that the settings hold under this name: "Upgrade/Old" gives Upgrade/OldUser and Upgrade/OldPassword. A password that was
// entered there in the clear is sealed.
DatabasePlace StoredLogin(const QString& name);

}
