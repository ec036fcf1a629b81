#pragma once
#include "platform/data/RecordSet.h"
#include "platform/system/Progress.h"

namespace reports {

// The query of a report: conditions from its settings, with all values bound, and the rows that they let through.
class Query {
public:
    explicit Query(Row settings = {}) : settings(settings) {}

    Query& Where(const QString& condition, const Values& bound = {});
    // What is ticked in a field of the settings. Where nothing is, In takes all rows and Only none.
    Query& In(const QString& column, const QString& field);
    Query& Only(const QString& column, const QString& field);
    // Nothing that is unpaid for more than five years, if so chosen.
    Query& NotOlder(const QString& column);
    // The dates `from` and `to` of the settings, both included. Without one of them the report stops.
    Query& Between(const QString& column);
    // The agencies and statuses that are ticked, of the policy p. Modes come beside them: lists of policies take p.Mode, that of the first unpaid
    // premium, and papers on premiums ask TakesMode for each.
    Query& InAgenciesAndStatuses();
    // For letters: no policy p whose holder has died.
    Query& OfTheLiving();

    // The conditions go where the text says {where}. The rows live as long as the query.
    std::vector<Row> Rows(QString sql, const Values& bound = {});

    const Row settings;

private:
    QStringList conditions;
    Values values;
    std::vector<std::shared_ptr<RecordSet>> results;
};

// Rows by their value in a column, each in the order in which they came.
QHash<int, std::vector<Row>> RowsBy(const std::vector<Row>& rows, const char* column);

// Sorts each run of lines that have the same keys in these columns. Lines that are equal keep their order.
using ColumnNames = std::vector<const char*>;
template<class Line, class By> void SortWithin(std::vector<Line>& lines, const ColumnNames& columns, const By& by)
{
    for (auto first = lines.begin(), end = first; first != lines.end(); first = end) {
        const auto differs = [&](const Row& line) {
            return std::ranges::any_of(columns, [&](const char* key) { return line.Int(key) != first->Int(key); });
        };
        end = std::find_if(first, lines.end(), differs);
        std::ranges::stable_sort(first, end, {}, by);
    }
}

// Works out a line for each row. The user sees the progress and can cancel.
template<class Work> auto Worked(const std::vector<Row>& rows, const Work& work)
{
    std::vector<decltype(work(Row()))> lines;
    lines.reserve(rows.size());
    Progress progress("Preparing the report", qint64(rows.size()));
    for (const Row& row : rows) {
        lines.push_back(work(row));
        progress.Step();
    }
    return lines;
}

// Rows that need no calculation go into a table as they are: {"Policy No", Of("PolicyNo")}.
inline auto Of(const char* column)
{
    return [column](Row row) { return row.Value(column); };
}
inline auto TextOf(const char* column)
{
    return [column](Row row) { return row.Text(column); };
}

}
