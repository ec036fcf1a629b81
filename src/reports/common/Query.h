#pragma once
#include "platform/data/RecordSet.h"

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

    // The conditions go where the text says {where}. The rows live as long as the query.
    std::vector<Row> Rows(QString sql, const Values& bound = {});

private:
    Row settings;
    QStringList conditions;
    Values values;
    std::vector<std::shared_ptr<RecordSet>> results;
};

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
