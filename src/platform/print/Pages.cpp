/*
 * Leads from a laid-out item back to its origin: its style gives the width of its letters, its
 * source the wording in the report.
 */
#include "platform/print/Pages.h"
#include "platform/print/Table.h"
#include <QFontMetricsF>

namespace print {

QRectF Pages::InkOf(const Item& text) const
{
    const qreal width = QFontMetricsF(styles[size_t(text.style)].font).horizontalAdvance(text.text), rest = text.box.width() - width;
    // In a box 1000 wide, a text of 400 starts at 600 if right-aligned, at 300 if centred.
    const qreal left = text.align & Qt::AlignRight ? rest : text.align & Qt::AlignHCenter ? rest / 2 : 0;
    return {text.box.left() + left, qreal(text.box.top()), width, qreal(text.box.height())};
}

QString Pages::WordingOf(const Item& text) const
{
    const Block& block = BlockOf(text);
    if (text.role == Role::Caption || text.role == Role::Footer) return {};
    if (!block.table) return block.text;
    const Sheet& sheet = *block.table;
    if (text.role == Role::Heading) return text.align == Qt::AlignHCenter ? CommonOf(sheet, text.column) : CaptionOf(sheet, text.column);
    if (text.role != Role::Total) return {};
    // An item doesn't say which level its total belongs to, so each level's wording is rendered
    // for the same place and compared; the first match wins, and figures match none.
    for (const Sheet::Level& level : sheet.levels)
        if (look.TextOf(level.total, PlaceOf(text)) == text.text) return level.total;
    return look.TextOf(sheet.grandTotal, PlaceOf(text)) == text.text ? sheet.grandTotal : QString();
}

bool IsEmpty(const Report& report)
{
    // No blocks at all also count as empty.
    return std::ranges::all_of(report.body, [](const Block& block) { return block.table ? block.table->rows.empty() : block.role == Role::Title; });
}

}
