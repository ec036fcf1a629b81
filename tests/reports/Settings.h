#pragma once
#include "platform/entity/EntityModule.h"
#include "platform/print/Table.h"
#include "support/Print.h"

// The report as it starts, but for these settings.
inline print::Report Make(const Entity& report, const Values& chosen = {})
{
    EntityModule settings(Db(), report);
    settings.FormRefresh();
    Row row = settings.Set().Current();
    for (const auto& [field, value] : chosen) row[field] = value;
    return settings.entity.report(row);
}

// The list that a block is or holds.
inline const print::Sheet& ListIn(const print::Block& block)
{
    const auto list = std::find_if(block.blocks.begin(), block.blocks.end(), [](const print::Block& inner) { return inner.table; });
    return *(list == block.blocks.end() ? block : *list).table;
}

// A column of it as printed; the last total after it, if there is one.
inline QStringList Printed(const print::Block& block, const QString& caption)
{
    const print::Sheet& list = ListIn(block);
    const QVariantList totals = list.grandTotal.isEmpty() ? list.groups.back().totals : list.totals;
    QStringList texts;
    for (size_t c = 0; c < list.columns.size(); ++c) {
        const print::Sheet::Column& column = list.columns[c];
        if (column.caption != caption) continue;
        for (const auto& row : list.rows) texts << print::ShownText(row[c].value, column.format);
        if (const QVariant total = totals.value(qsizetype(c)); !total.isNull()) texts << print::ShownText(total, column.format);
    }
    return texts;
}
