/*
 * Finds the groups of a sheet's rows, adds up their totals, and turns values into the text that is
 * printed. Complete goes through the rows once to open and extend groups, then through the groups
 * to decide which get a foot, and lets Totals add up those. The caller's functions supply keys and
 * addends. Only neighbouring rows are compared, so rows of one group must already stand together.
 */
#include "platform/data/Show.h"
#include "platform/print/Table.h"
#include <QHash>

namespace print {
namespace {

// Numbers add up as what they are: counts stay counts, amounts are exact. What stands for a missing one, such as n/a, also stands for the total.
void AddTo(QVariant& total, const QVariant& value)
{
    // Once the total is a text it stays: 5, n/a, 3 gives n/a. Empty texts are passed over first,
    // as they would otherwise become the total.
    if (value.isNull() || value == QVariant(QString()) || total.typeId() == QMetaType::QString) return;
    if (value.typeId() == QMetaType::QString) return void(total = value);
    if (value.typeId() == QMetaType::Int || value.typeId() == QMetaType::LongLong)
        total = total.toLongLong() + value.toLongLong();
    else
        total = QVariant::fromValue(total.value<Money>() + value.value<Money>());
}

class Totals {
public:
    // For rows with the keys A, A, B, next becomes 1, 3, 3, where 3 means that no such row
    // follows. Keys are compared as text, so all empty ones count as the same key.
    Totals(const Sheet& sheet, const SheetKeys& keys) : sheet(sheet), keys(keys), next(sheet.rows.size(), int(sheet.rows.size()))
    {
        const auto once = [](const Sheet::Column& c) { return c.sum == Add::OncePerKey; };
        if (std::none_of(sheet.columns.begin(), sheet.columns.end(), once)) return;
        QHash<QString, int> last;
        for (int row = 0; row < int(next.size()); ++row) {
            const QString key = keys.once(row).toString();
            if (const auto found = last.constFind(key); found != last.constEnd()) next[size_t(*found)] = row;
            last[key] = row;
        }
    }
    // Both ends are included. A row counts for OncePerKey if the next one with its key lies beyond
    // `last`, so the same row may count in a group but not in the grand total.
    QVariantList Of(int first, int last) const
    {
        QVariantList totals(qsizetype(sheet.columns.size()));
        for (int column = 0; column < totals.size(); ++column) {
            const Add sum = sheet.columns[size_t(column)].sum;
            if (sum == Add::No) continue;
            for (int row = first; row <= last; ++row)
                if (sum == Add::EachRow || next[size_t(row)] > last) AddTo(totals[column], keys.addend(row, column));
        }
        return totals;
    }

private:
    const Sheet& sheet;
    const SheetKeys& keys;
    std::vector<int> next;    // the row with the same key after each one
};

}

QString CaptionOf(const Sheet& sheet, int column) { return sheet.columns[size_t(column)].caption.section('|', -1).simplified(); }
// Empty if the caption has no bar; "A|B|C" gives "A|B".
QString CommonOf(const Sheet& sheet, int column) { return sheet.columns[size_t(column)].caption.section('|', 0, -2); }

QString ShownText(const QVariant& value, const QString& format)
{
    const auto number = [&](Money amount) {
        // Such a format has three sections, and the last, for zero, is empty.
        const bool hidesNothing = format.count(';') == 2 && format.endsWith(';');
        if (hidesNothing && amount == 0) return QString();
        const QString text = FormatAmount(format, amount);
        const auto counts = [](QChar c) { return c >= u'1' && c <= u'9'; };
        return hidesNothing && std::ranges::none_of(text, counts) ? QString() : text;    // What rounds to nothing, too.
    };
    switch (value.typeId()) {
    case QMetaType::UnknownType: return {};
    case QMetaType::QString: return value.toString();
    // A format without MM, such as one for numbers, leaves the date to FormatDate.
    case QMetaType::QDate: return format.contains("MM") ? value.toDate().toString(format) : FormatDate(value.toDate());
    case QMetaType::Int:
    case QMetaType::LongLong: return format.isEmpty() ? QString::number(value.toLongLong()) : number(value.toLongLong());
    default: return value.typeId() == qMetaTypeId<Money>() ? number(value.value<Money>()) : value.toString();
    }
}

// Needs the columns, levels, rows and grandTotal of the sheet filled in. The names, headers and
// footers of the groups are left to the caller.
void Complete(Sheet& sheet, const SheetKeys& keys)
{
    const int levels = int(sheet.levels.size()), rows = int(sheet.rows.size());
    const Totals totals(sheet, keys);
    std::vector<QVariant> running(static_cast<size_t>(levels));
    // Indexes rather than pointers, because push_back may move the groups.
    std::vector<size_t> open(static_cast<size_t>(levels));
    for (int row = 0; row < rows; ++row) {
        bool ended = row == 0;    // a group that ends, ends those within it
        // With outer keys N, N, S and inner keys 1, 2, 2, the third row opens a new inner group
        // although its own key stays 2.
        for (int level = 0; level < levels; ++level) {
            QVariant key = keys.group(level, row);
            ended |= key != running[size_t(level)];
            if (ended) {
                open[size_t(level)] = sheet.groups.size();
                sheet.groups.push_back({level, row, row, false});
                running[size_t(level)] = std::move(key);
            }
            sheet.groups[open[size_t(level)]].last = row;
        }
    }
    std::vector<int> begun(static_cast<size_t>(levels) + 1);    // the first row of the group that runs around each level
    for (size_t i = 0; i < sheet.groups.size(); ++i) {
        Sheet::Group& group = sheet.groups[i];
        // Groups come in the order of their rows, outer ones first, so begun[level] already holds
        // the start of the surrounding group. begun[0] stays 0, the start of the table.
        begun[size_t(group.level) + 1] = group.first;
        int inner = 0;
        for (size_t j = i + 1; j < sheet.groups.size() && sheet.groups[j].first <= group.last; ++j) inner += sheet.groups[j].level == group.level + 1;
        // SeveralSoFar: if the outer group starts at row 4, a group of row 4 alone gets no foot,
        // but one of row 5 alone does.
        const Foot foot = sheet.levels[size_t(group.level)].foot;
        group.hasFoot = foot == Foot::Always || (foot == Foot::SeveralRows && group.last > group.first) ||
                        (foot == Foot::SeveralSoFar && group.last > begun[size_t(group.level)]) || (foot == Foot::SeveralGroups && inner > 1);
        if (group.hasFoot) group.totals = totals.Of(group.first, group.last);
    }
    if (!sheet.grandTotal.isEmpty()) sheet.totals = totals.Of(0, rows - 1);
}

}
