#pragma once
#include "ledger/Records.h"
#include <memory>

namespace ledger {

// Takes records out of the database with their parts, headers, and the addresses and attachments that nobody else uses.
class Removal {
public:
    explicit Removal(Database& db) : db(db) {}
    void Take(const QString& table, const QString& column, const QVariantList& keys);
    // Lets the services follow, as after a save that had deleted these rows.
    void Finish();
    // Refuses these rows if they are of a kind that can't go while other records name them.
    void Check(RecordSet& rows) const;

private:
    Database& db;
    std::vector<std::unique_ptr<RecordSet>> sets;    // the rows live as long
    std::vector<Row> gone;
    std::map<QString, QVariantList> shared;    // addresses and attachments that these rows named
};

}
