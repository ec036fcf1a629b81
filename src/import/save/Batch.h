#pragma once
#include "platform/data/Database.h"
#include "platform/data/Schema.h"

namespace importing {

// Gathers new rows and inserts them table by table, many at a time. Texts are cut to the lengths of their columns, and what is
// empty becomes null where the column allows that.
class Batch {
public:
    void Add(const QString& table, const Values& row);
    // Adds the header of a numbered document and gives its key. Keys and numbers are taken as they are needed.
    int AddDocument(const QString& type, QDate date);
    int NextKey(const QString& table);
    // Inserts what was gathered and moves the counters past what was taken.
    void Write();

    QSet<QString> tables;    // All that got a row.

private:
    struct Rows {
        QString table;
        QStringList columns;
        std::vector<const ColumnInfo*> infos{};
        std::vector<QVariantList> rows{};
    };
    struct Counter {
        int next = 0, end = 0, lot = 0;
    };
    std::vector<Rows> gathered;
    QHash<QString, Counter> keys;
    QHash<QString, int> lastNumbers;
};

}
