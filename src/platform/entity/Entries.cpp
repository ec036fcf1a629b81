/*
 * Keeps what the user has entered in the order of entry, with an index to the first entry for each
 * row and column. The tests on a single entry tell whether its value still stands in the row.
 */
#include "platform/entity/Entries.h"
#include "platform/entity/FillIn.h"

namespace entity {

bool Entry::IsBackAt(const QVariant& former) const
{
    // Null and an empty text count as the same, so clearing a field that was null leads back.
    const auto isEmpty = [](const QVariant& v) { return v.isNull() || (v.typeId() == QMetaType::QString && v.toString().isEmpty()); };
    return value == former || (isEmpty(value) && isEmpty(former));
}

QVariant Entry::Suggestion() const
{
    const QString suggested = "Suggested" + column;
    return !column.isEmpty() && row.In().ColumnIndex(suggested) >= 0 ? row.Value(suggested) : QVariant();
}

bool Entry::IsLost() const
{
    // Without a column the entry is about the row itself: true is lost once the row is removed,
    // false once it is not.
    if (column.isEmpty()) return row.IsStale() || row.IsRemoved() == value.toBool();
    // A value that gave way to another one is not lost; one that left the field empty is, unless
    // the emptiness was typed.
    return !IsThere() || (!row.Has(column) && row.Value(column) != value && !IsTyped(row, column));
}

Entry& Entries::Add(const Entry& entry)
{
    // emplace leaves an existing place alone, so the index keeps pointing to the first entry.
    firsts.emplace(std::pair(entry.row.Id(), entry.column), all.size());
    return all.emplace_back(entry);
}

void Entries::CutTo(size_t count)
{
    // The index is cut along with the list, else it would point past the end.
    std::erase_if(firsts, [&](const auto& first) { return first.second >= count; });
    all.resize(count);
}

std::optional<size_t> Entries::FirstOf(const Entry& entry) const
{
    const auto first = firsts.find({entry.row.Id(), entry.column});
    return first == firsts.end() ? std::nullopt : std::optional(first->second);
}

std::vector<Entry> Entries::After(size_t first, const Entry& entry) const
{
    std::vector<Entry> later(all.begin() + qsizetype(first) + 1, all.end());
    // Later entries of the same field are left out, or those of the whole row if the entry names
    // no column.
    std::erase_if(later, [&](const Entry& e) { return entry.column.isEmpty() ? e.row == entry.row : e.IsOf(entry); });
    return later;
}

}
