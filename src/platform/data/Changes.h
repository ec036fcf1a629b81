#pragma once
#include <QHash>
#include <QSet>
#include <QVariant>
#include <vector>
class Row;

// What was written to the database, as Database::OnSave tells it.
struct Changes {
    // The name of a table where rows were added or deleted. Where they were only updated, the columns, as "PolicyProposal.PolicyStatus": a list
    // that shows none of them need not be read anew.
    QSet<QString> tables{};
    // The keys of the records that were saved, by the main table of their entity. All that was written belongs to them. Services and other
    // programs tell no keys.
    QHash<QString, QVariantList> keys{};

    bool IsEmpty() const { return tables.isEmpty() && keys.isEmpty(); }
    bool Touch(const QString& sql) const;    // The result of this query may be another after these changes.
};

QSet<QString> TablesOf(const std::vector<Row>& written);    // As Changes::tables names them.
