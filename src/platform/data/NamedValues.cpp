/*
 * Copies a row or a map into a hash keyed by lower-case names, and turns single values into
 * amounts or text.
 */
#include "platform/data/NamedValues.h"
#include "platform/data/RecordSet.h"
#include "platform/data/Show.h"

NamedValues::NamedValues(const Row& row)
{
    for (int i = 0; i < row.In().columnCount(); ++i) Set(row.In().ColumnName(i), row.Value(row.In().ColumnName(i)));
}

NamedValues::NamedValues(const QVariantMap& map)
{
    // Keys that differ only in case fall together here; the last in the map's order wins.
    for (auto value = map.begin(); value != map.end(); ++value) Set(value.key(), *value);
}

bool NamedValues::KnowsAll(const QStringList& names) const
{
    return std::ranges::all_of(names, [this](const QString& name) { return Knows(name); });
}

Money NamedValues::Amount(const QString& name) const { return Normal(Type::Money, Value(name)).value<Money>(); }

QString PlainText(const QVariant& value)
{
    // A moment loses its time of day here.
    if (value.typeId() == QMetaType::QDate || value.typeId() == QMetaType::QDateTime) return FormatDate(value.toDate());
    return value.typeId() == qMetaTypeId<Money>() ? value.value<Money>().ToText() : value.toString();
}
