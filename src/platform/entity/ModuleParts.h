#pragma once
#include "platform/entity/EntityModule.h"

// The inner types of EntityModule, for its own source files.

// The boxes of this column of a set: on the pages, or in the grid of that set.
std::vector<const Field*> BoxesOf(const Fields& fields, const QString& set, const QString& column, bool isMain);

// A set of the module and how it hangs together with the others: rows before the main one are referred to (an address, the
// document's header), rows after it refer to it, to each other, or are referred to by one that does (a client's office).
struct EntityModule::Part {
    entity::Table table;
    std::unique_ptr<RecordSet> set;
    Part* other = nullptr;        // the one that refers to it, or that it refers to
    QString link{};               // by this column
    bool companion = false;       // it is referred to
    bool single = false;          // it has the other one's key: each record has exactly one
    bool onlyShown = false;       // Its rows are no part of the record.
    bool isShared = false;        // Its rows belong to many records: see SharedRows.h.
    bool linesEntered = false;    // The user has changed its lines, or a window has filled them in for him.
    // The stored columns as the entity's `complete` left them when the record was opened, if it changed any: that is no change of the user's.
    QVariantHash completed{};

    QString Name() const { return table.as.isEmpty() ? table.name : table.as; }
    bool IsLines() const { return other && !companion && !single; }
    void OpenEmpty() { isShared ? set->Clear() : set->Open({{"key", {}}}); }
    QString KeyColumn() const { return Schema::Get().Find(table.name)->Keys()[0]->name; }
    QVariantHash StoredValues() const;    // Of its only row.
    bool IsChanged() const { return set->IsChanged() && (completed.isEmpty() || completed != StoredValues()); }
};

// One change and all that follows it.
struct EntityModule::Wave {
    struct Step {
        Row row;
        QString set, column;
        bool IsIn(Row other, const QString& field) const { return row == other && column.compare(field, Qt::CaseInsensitive) == 0; }
    };
    std::vector<Step> steps;
    bool isEmptied = false;    // The user has emptied the value with which the wave began.
    QVariant other{};          // the record to open in place of this one
    bool showing = false;
    bool filledQuietly = false;    // A rule has added rows that no rule has seen; they are shown when the wave is over.

    static bool Names(const QString& name, const QString& mainSet, const Step& step)
    {
        const QString set = name.section('.', 0, 0), column = name.section('.', 1);
        if (!column.isEmpty()) return set.compare(step.set, Qt::CaseInsensitive) == 0 && column.compare(step.column, Qt::CaseInsensitive) == 0;
        return name.compare(step.set, Qt::CaseInsensitive) == 0 || (step.set == mainSet && name.compare(step.column, Qt::CaseInsensitive) == 0);
    }
};
