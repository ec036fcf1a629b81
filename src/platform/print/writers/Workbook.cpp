#include "platform/print/Table.h"
#include "platform/print/writers/Write.h"
#include "platform/print/writers/Xls.h"
#include "platform/system/Errors.h"
#include <QTextDocument>
#include <ranges>
#include <set>

namespace print {
namespace {

// "Agency : Kulkarni" is "Kulkarni" in a column of agencies.
QString WithoutCaption(const QString& name, const QString& caption)
{
    const QString start = caption + " : ";
    return name.startsWith(start) ? name.mid(start.size()) : name;
}

// Rows and columns to go on working with: one line for each row, with the names of its groups and all the values that paper leaves out
// because they repeat. Label and value pairs are the columns of one line. Of the totals only the last is there, as a value, and below it what a
// note beside the list says about them.
class Workbook {
public:
    Workbook(const Pages& pages, const Chosen& chosen)
        : look(pages.look), title(pages.report->name), all(chosen.size() == pages.pages.size()), isOnPaper(pages.report->list.empty())
    {
        for (const Pages::Source& source : pages.sources) places[source.block] = source.place;
        for (const int page : chosen)
            for (const Item& item : pages.pages[size_t(page)].items) {
                const Block& block = pages.BlockOf(item);
                if (item.line >= 0) shown.insert({&block, block.rich ? 0 : item.line});
                if (block.listed >= 0) listed.insert(block.listed);
            }
        Add(pages.report->firstHeader);
        Add(isOnPaper ? pages.report->body : pages.report->list);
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
        if (sheets.empty())
            throw DatabaseError{all ? "This report has no list that Excel could show. Please choose another kind of file."
                                    : "The chosen pages have no list that Excel could show. Please choose other pages or another kind of file.",
                                "file"};
        return sheets;
    }

private:
    struct List {
        XlsSheet sheet;
        QVariantList totals{};
    };

    void Add(const Blocks& blocks)
    {
        for (size_t i = 0; i < blocks.size(); ++i) {
            const Block& block = blocks[i];
            if (block.hidden) continue;
            if (block.role == Role::Title && !block.text.isEmpty() && !NamesOne(block.text)) title = Edited(block, block.text);
            const size_t around = about.size();
            about.insert(about.end(), block.about.begin(), block.about.end());
            heading = i && blocks[i - 1].role == Role::Strong ? Edited(blocks[i - 1], blocks[i - 1].text) : QString();
            if (block.table) {
                AddTable(block, *block.table, i ? &blocks[i - 1] : nullptr, i + 1 < blocks.size() ? &blocks[i + 1] : nullptr);
                AddFeet(*block.table);
            } else if (!block.fields.empty())
                AddFields({&block, 1});
            else if (block.rich && IsShown(block, 0))
                AddParagraphs(*block.rich);
            const bool areBeside = block.rowByRow && std::ranges::none_of(block.blocks, [](const Block& column) { return column.fields.empty(); });
            areBeside ? AddFields(block.blocks) : Add(block.blocks);
            about.resize(around);
        }
    }
    // A text as the user changed it on the pages.
    QString Edited(const Block& block, const QString& wording) const
    {
        const auto place = places.find(&block);
        return place == places.end() ? wording : look.TextOf(wording, place->second);
    }
    bool IsShown(const Block& block, int line) const { return isOnPaper ? shown.contains({&block, line}) : all || listed.contains(line); }
    // The sheet that such a title stands on has the lines of others too.
    bool NamesOne(const QString& text) const
    {
        return std::ranges::any_of(about, [&](const auto& one) { return !one.second.isEmpty() && text.contains(one.second); });
    }
    void AddParagraphs(const QTextDocument& text)
    {
        for (const QString& line : text.toPlainText().remove(QChar::ObjectReplacementCharacter).split('\n', Qt::SkipEmptyParts))
            AddRow(ListWith({"Text"}), {line});
    }
    // Those of blocks that stand beside each other make one row.
    void AddFields(std::span<const Block> columns)
    {
        QVariantList captions, values;
        for (const Block& column : columns)
            for (const auto& [caption, cell] : column.fields) {
                QString plain = caption;
                while (plain.endsWith(':') || plain.endsWith(' ')) plain.chop(1);
                if (std::ranges::count(about, plain, &std::pair<QString, QString>::first)) continue;    // It leads the row already.
                captions << plain;
                values << XlsValue(cell.value, {});
            }
        if (!columns.empty() && IsShown(columns[0], 0)) AddRow(ListWith(captions), values);
    }
    void AddTable(const Block& block, const Sheet& table, const Block* above, const Block* below)
    {
        const auto rows = std::views::iota(0, int(table.rows.size()));
        if (!all && std::ranges::none_of(rows, [&](int row) { return IsShown(block, row); })) return;    // It stands on other pages.

        QVariantList captions;
        std::vector<size_t> levels;    // whose names become columns
        std::set<size_t> headed;       // those with addresses below their names
        const auto addressOf = [](const Sheet::Group& group) { return group.header.empty() ? QString() : group.header[0].text; };
        for (size_t level = 0; level < table.levels.size(); ++level) {
            if (table.levels[level].caption.isEmpty()) continue;
            levels.push_back(level);
            captions << table.levels[level].caption;
            const auto hasAddress = [&](const Sheet::Group& group) { return size_t(group.level) == level && !addressOf(group).isEmpty(); };
            if (std::ranges::none_of(table.groups, hasAddress)) continue;
            headed.insert(level);
            captions << "Address";
        }
        std::set<size_t> addressed;    // columns with addresses below their values
        for (size_t c = 0; c < table.columns.size(); ++c) {
            QString caption = Edited(block, CommonOf(table, int(c))) + ' ' + Edited(block, CaptionOf(table, int(c)));
            captions << caption.replace('|', ' ').simplified();
            if (std::ranges::all_of(table.rows, [c](const std::vector<Cell>& row) { return row[c].under.isEmpty(); })) continue;
            addressed.insert(c);
            captions << "Address";
        }

        List& list = ListWith(captions);
        const size_t before = list.sheet.rows.size();
        std::vector<QVariantList> names(table.levels.size());
        size_t next = 0;
        for (int row = 0; row < int(table.rows.size()); ++row) {
            for (; next < table.groups.size() && table.groups[next].first == row; ++next) {
                const Sheet::Group& group = table.groups[next];
                const size_t level = size_t(group.level);
                names[level] = {WithoutCaption(group.name, table.levels[level].caption)};
                if (headed.contains(level)) names[level] << addressOf(group);
            }
            if (!IsShown(block, row)) continue;
            QVariantList cells;
            for (const size_t level : levels) cells << names[level];
            for (size_t c = 0; c < table.columns.size(); ++c) {
                const Cell& cell = table.rows[size_t(row)][c];
                const QVariant value = XlsValue(cell.value, table.columns[c].format);
                cells << (cell.strike ? QVariant::fromValue(XlsStruck{value}) : value);
                if (addressed.contains(c)) cells << cell.under;
            }
            AddRow(list, cells);
        }
        // Lists that run on have no total.
        list.sheet.totals = before == 1 && all && !table.grandTotal.isEmpty() && list.sheet.rows.size() > 1;
        if (!list.sheet.totals) return;
        list.totals = QVariantList(qsizetype(about.size() + levels.size() + headed.size()));
        list.sheet.units = QStringList(list.totals.size());
        for (size_t c = 0; c < table.columns.size(); ++c) {
            list.totals << XlsValue(table.totals[qsizetype(c)], table.columns[c].format);
            list.sheet.units << table.columns[c].unit;
            if (!addressed.contains(c)) continue;
            list.totals << QVariant();
            list.sheet.units << QString();
        }
        if (list.totals[0].isNull()) list.totals[0] = Edited(block, table.grandTotal).trimmed();
        for (const Block* note : {above, below})
            if (note && note->role == Role::Note && !note->hidden) list.sheet.notes << Edited(*note, note->text).split('\n', Qt::SkipEmptyParts);
    }
    // What is reckoned below a group, such as the settlement of a bill.
    void AddFeet(const Sheet& table)
    {
        for (const Sheet::Group& group : table.groups) {
            const QString& caption = table.levels[size_t(group.level)].caption;
            about.emplace_back(caption, WithoutCaption(group.name, caption));
            Add(group.footer);
            about.pop_back();
        }
    }
    // Lists of one name go into one sheet, such as those of all letters.
    List& ListWith(const QVariantList& own)
    {
        QVariantList captions;
        for (const auto& [caption, name] : about) captions << caption;
        captions << own;
        const QString name = heading.isEmpty() ? title : heading, undated = name.section(" (", 0, 0);
        for (List& list : lists)
            if (list.sheet.name == undated && list.sheet.rows[0] == captions) return list;
        lists.push_back({{undated, {captions}}});
        if (name.size() > longestSheetName || name != undated) lists.back().sheet.notes << name;
        return lists.back();
    }
    void AddRow(List& list, const QVariantList& own)
    {
        QVariantList cells;
        for (const auto& [caption, name] : about) cells << name;
        list.sheet.rows.push_back(cells << own);
    }

    const Look& look;
    std::map<const Block*, Place> places;
    QString title, heading;    // of the whole report, and right above a list
    std::vector<std::pair<QString, QString>> about;
    const bool all, isOnPaper;
    std::set<std::pair<const Block*, int>> shown;    // what stands on the pages
    std::set<int> listed;                            // rows of the report's own list whose texts stand there
    std::vector<List> lists;
};

}

QByteArray Xls(const Pages& pages, const Chosen& chosen) { return XlsWorkbook(Workbook(pages, chosen).Sheets()); }

}
