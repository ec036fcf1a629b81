#pragma once
#include "platform/data/UndoLog.h"
#include <map>

namespace entity {

// Something that the user has entered into the record: a value, or, without a column, a line that is there now or no longer.
struct Entry {
    RecordSet* set;
    Row row;
    QString column;
    QVariant value, before{};
    UndoLog::Place place = 0;    // There the record is as if he had not entered this.
    bool isChoice = false;       // The value was one of those offered.
    QVariantList names{};        // Of a line: the records that it is about.
    Row chosen{};                // The line of this record that the value names by its key. It gets a new one when it is added again.
    bool isSuggested = false;    // The value was the one in the column "Suggested..." of this field.

    bool IsOf(const Entry& other) const { return row == other.row && column == other.column; }
    bool IsBackAt(const QVariant& former) const;
    bool IsThere() const { return !row.IsStale() && !row.IsRemoved(); }
    QVariant Suggestion() const;    // What is suggested for the field now; null: nothing.
    bool IsLost() const;            // A rule has emptied the value since, or has taken the line away. One that he has removed is back.
};

// All that the user has entered since the record was shown, in order.
class Entries {
public:
    Entry& Add(const Entry& entry);
    const std::vector<Entry>& All() const { return all; }
    // Where the same field or line was entered first, if the record can still go back there.
    std::optional<size_t> FirstOf(const Entry& entry) const;
    // All that was entered later and that the new entry doesn't replace.
    std::vector<Entry> After(size_t first, const Entry& entry) const;
    void CutTo(size_t count);
    // A button or a window has filled in many values at once. Nobody can enter those anew, so the record doesn't go back past them.
    void Settle() { firsts.clear(); }

private:
    std::vector<Entry> all;
    std::map<std::pair<const void*, QString>, size_t> firsts;    // The places in `all` to which the record can go back.
};

}
