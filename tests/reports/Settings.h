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
    const auto last = std::find_if(list.groups.rbegin(), list.groups.rend(),
                                   [&](const auto& group) { return list.levels[size_t(group.level)].foot != print::Foot::Never; });
    const QVariantList totals = list.grandTotal.isEmpty() && last != list.groups.rend() ? last->totals : list.totals;
    QStringList texts;
    for (size_t c = 0; c < list.columns.size(); ++c) {
        const print::Sheet::Column& column = list.columns[c];
        if (column.caption != caption) continue;
        for (const auto& row : list.rows) texts << print::ShownText(row[c].value, column.format);
        if (const QVariant total = totals.value(qsizetype(c)); !total.isNull()) texts << print::ShownText(total, column.format);
    }
    return texts;
}

// The same in one line: "101 102 Total".
inline QString Line(const print::Block& block, const QString& caption) { return Printed(block, caption).join(' '); }

// The sum of a column of the report's list, as its grand total or, without one, its outer groups have it.
inline Money Total(const print::Report& report, const QString& caption)
{
    const print::Sheet& list = ListIn(report.body.at(0));
    const auto column = std::ranges::find(list.columns, caption, &print::Sheet::Column::caption) - list.columns.begin();
    if (size_t(column) == list.columns.size()) throw std::logic_error("no column " + caption.toStdString());
    if (!list.grandTotal.isEmpty()) return list.totals.value(column).value<Money>();
    Money sum;
    for (const print::Sheet::Group& group : list.groups)
        if (group.level == 0) {
            if (group.hasFoot) sum += group.totals[column].value<Money>();
            for (int row = group.first; !group.hasFoot && row <= group.last; ++row)
                sum += list.rows[size_t(row)][size_t(column)].value.value<Money>();
        }
    return sum;
}

// Whether a text in these blocks holds the words.
inline bool Says(const print::Blocks& blocks, const QString& words)
{
    return std::ranges::any_of(blocks, [&](const print::Block& block) { return block.text.contains(words) || Says(block.blocks, words); });
}
inline bool Says(const print::Block& block, const QString& words) { return Says(print::Blocks{block}, words); }

// What stands after a caption, as printed; each value where the caption comes several times.
inline QStringList After(const print::Blocks& blocks, const QString& caption)
{
    QStringList values;
    for (const print::Block& block : blocks) {
        for (const auto& [name, cell] : block.fields)
            if (name == caption) values << print::ShownText(cell.value, {});
        values << After(block.blocks, caption);
    }
    return values;
}
