#include "platform/print/Table.h"
#include "platform/print/writers/Write.h"
#include "platform/print/writers/Xls.h"
#include <QTextDocument>
#include <set>

namespace print {
namespace {

// Rows and columns to go on working with: one line for each row, with the names of its groups and all the values that paper leaves out
// because they repeat. Label and value pairs are the columns of one line. Of the totals only the last is there, as a value.
class Workbook {
public:
    Workbook(const Pages& pages, const Chosen& chosen) : title(pages.report->name), all(chosen.size() == pages.pages.size())
    {
        for (const int page : chosen)
            for (const Item& item : pages.pages[size_t(page)].items)
                if (item.line >= 0) shown.insert({&pages.BlockOf(item), pages.BlockOf(item).rich ? 0 : item.line});
        Add(pages.report->firstHeader);
        Add(pages.report->body);
    }
    std::vector<XlsSheet> Sheets()
    {
        std::vector<XlsSheet> sheets;
        for (List& list : lists) {
            if (list.sheet.totals) {
                list.sheet.rows.push_back({});    // a filter over the rows ends here
                list.sheet.rows.push_back(list.totals);
            }
            sheets.push_back(std::move(list.sheet));
        }
        if (sheets.empty()) sheets.push_back({title});
        return sheets;
    }

private:
    struct List {
        XlsSheet sheet;
        QVariantList totals{};
    };

    void Add(const Blocks& blocks)
    {
        for (const Block& block : blocks) {
            if (block.hidden) continue;
            if (block.role == Role::Title && !block.text.isEmpty()) title = block.text.section(" (", 0, 0);    // without the dates
            if (block.table)
                AddTable(block, *block.table);
            else if (!block.fields.empty())
                AddFields(block);
            else if (block.rich && shown.count({&block, 0}))
                AddParagraphs(*block.rich);
            Add(block.blocks);
        }
    }
    void AddParagraphs(const QTextDocument& text)
    {
        for (const QString& line : text.toPlainText().remove(QChar::ObjectReplacementCharacter).split('\n', Qt::SkipEmptyParts))
            ListWith({"Text"}).sheet.rows.push_back({line});
    }
    void AddFields(const Block& block)
    {
        QVariantList captions, values;
        for (const auto& [caption, cell] : block.fields) {
            captions << caption;
            values << cell.value;
        }
        if (shown.count({&block, 0})) ListWith(captions).sheet.rows.push_back(values);
    }
    void AddTable(const Block& block, const Sheet& table)
    {
        QVariantList captions;
        std::vector<size_t> levels;    // whose names become columns
        for (size_t level = 0; level < table.levels.size(); ++level)
            if (!table.levels[level].caption.isEmpty()) {
                levels.push_back(level);
                captions << table.levels[level].caption;
            }
        for (const Sheet::Column& column : table.columns) captions << QString(column.caption).replace('|', ' ').simplified();

        List& list = ListWith(captions);
        const size_t before = list.sheet.rows.size();
        std::vector<QString> names(table.levels.size());
        size_t group = 0;
        for (int row = 0; row < int(table.rows.size()); ++row) {
            for (; group < table.groups.size() && table.groups[group].first == row; ++group)
                names[size_t(table.groups[group].level)] = table.groups[group].name;
            if (!shown.count({&block, row})) continue;
            QVariantList cells;
            for (const size_t level : levels) cells << names[level];
            for (size_t c = 0; c < table.columns.size(); ++c) cells << XlsValue(table.rows[size_t(row)][c].value, table.columns[c].format);
            list.sheet.rows.push_back(cells);
        }
        // Lists that run on have no total.
        list.sheet.totals = before == 1 && all && !table.grandTotal.isEmpty() && list.sheet.rows.size() > 1;
        if (!list.sheet.totals) return;
        list.totals = QVariantList(qsizetype(levels.size()));
        for (size_t c = 0; c < table.columns.size(); ++c) list.totals << XlsValue(table.totals[qsizetype(c)], table.columns[c].format);
        if (list.totals[0].isNull()) list.totals[0] = table.grandTotal.trimmed();
    }
    // The lists of all letters go into one sheet.
    List& ListWith(const QVariantList& captions)
    {
        for (List& list : lists)
            if (list.sheet.rows[0] == captions) return list;
        lists.push_back({{title, {captions}}});
        return lists.back();
    }

    QString title;
    const bool all;
    std::set<std::pair<const Block*, int>> shown;    // what stands on the pages
    std::vector<List> lists;
};

}

QByteArray Xls(const Pages& pages, const Chosen& chosen) { return XlsWorkbook(Workbook(pages, chosen).Sheets()); }

}
