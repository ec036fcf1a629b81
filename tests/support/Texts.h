#pragma once
#include "platform/print/Table.h"
#include <QRegularExpression>
#include <QTextDocument>

// Every text of a report as it is printed, with its caption or the name of its block.
using SeeText = std::function<void(const QString& where, const QString& text)>;

inline void EachText(const print::Blocks& blocks, const SeeText& see)
{
    for (const print::Block& block : blocks) {
        see(block.name, block.text);
        for (const auto& [caption, cell] : block.fields) see(caption, print::ShownText(cell.value, {}));
        if (block.rich) see(block.name, block.rich->toPlainText());
        if (block.table) {
            for (const auto& row : block.table->rows)
                for (size_t c = 0; c < row.size(); ++c) {
                    see(block.table->columns[c].caption, print::ShownText(row[c].value, block.table->columns[c].format));
                    see(block.table->columns[c].caption, row[c].under);
                }
            for (const print::Sheet::Group& group : block.table->groups) {
                see("group", group.name);
                EachText(group.header, see);
                EachText(group.footer, see);
            }
        }
        EachText(block.header, see);
        EachText(block.blocks, see);
    }
}

// What only the program understands: a stored date, the letter of a code, a field that nobody has filled, no value.
inline bool IsInternal(const QString& text)
{
    static const QRegularExpression code("^([A-Z]|true|false|inf)$"),
        anywhere("\\d{4}-\\d\\d-\\d\\d|\\{(?!caption|pages?\\})\\w|%\\d|\\b(null|nan)\\b|\\(\\s*\\)|,\\s*,");
    return text.contains(code) || text.contains(anywhere);
}
