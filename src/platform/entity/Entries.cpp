#include "platform/entity/Entries.h"

namespace entity {

bool Entry::IsBackAt(const QVariant& former) const
{
    const auto isEmpty = [](const QVariant& v) { return v.isNull() || (v.typeId() == QMetaType::QString && v.toString().isEmpty()); };
    return value == former || (isEmpty(value) && isEmpty(former));
}

bool Entry::IsLost() const { return !IsThere() || (!column.isEmpty() && !row.Has(column) && row.Value(column) != value); }

std::optional<size_t> Entries::FirstOf(const Entry& entry) const
{
    for (size_t i = settled; i < all.size(); ++i)
        if (all[i].IsOf(entry)) return i;
    return {};
}

std::vector<Entry> Entries::After(size_t first, const Entry& entry) const
{
    std::vector<Entry> later(all.begin() + qsizetype(first) + 1, all.end());
    std::erase_if(later, [&](const Entry& e) { return entry.column.isEmpty() ? e.row == entry.row : e.IsOf(entry); });
    return later;
}

}
