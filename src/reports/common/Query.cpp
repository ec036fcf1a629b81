/*
 * Collects conditions and their bound values in step, then puts both into the SQL text when Rows
 * runs it. The methods return the query itself, so calls can be chained. Conditions are joined
 * with "and", and those added after a call of Rows affect only later calls.
 */
#include "reports/common/Query.h"
#include "platform/system/Today.h"
#include "reports/common/Criteria.h"

namespace reports {

Query& Query::Where(const QString& condition, const Values& bound)
{
    conditions << condition;
    values.insert(values.end(), bound.begin(), bound.end());
    return *this;
}

Query& Query::In(const QString& column, const QString& field) { return settings.Text(field).isEmpty() ? *this : Only(column, field); }

Query& Query::Only(const QString& column, const QString& field)
{
    // The placeholder is named after the field: "p.Mode" with a field "modes" gives "p.Mode in
    // (:modes)". When everything is ticked no condition is needed.
    return settings.Text(field) == everything ? *this : Where(column + " in (:" + field + ")", {{field, Ticked(settings, field)}});
}

Query& Query::NotOlder(const QString& column)
{
    return settings.Bit("fiveYears") ? Where(column + " >= :fiveYears", {{"fiveYears", Today().addYears(-5)}}) : *this;
}

Query& Query::Between(const QString& column)
{
    RequireDates(settings);
    return Where(column + " between :from and :to", {{"from", settings.Date("from")}, {"to", settings.Date("to")}});
}

Query& Query::InAgenciesAndStatuses() { return In("p.AgencyInternalNo", "agencies").In("p.PolicyStatus", "statuses"); }

Query& Query::OfTheLiving() { return Where("h.DiedOn is null"); }

std::vector<Row> Query::Rows(QString sql, const Values& bound)
{
    Values all = values;
    all.insert(all.end(), bound.begin(), bound.end());
    Db().KeepManyPages();
    // Without conditions {where} becomes empty, so the text must not write "where" itself.
    const auto found =
        std::make_shared<RecordSet>(Db(), sql.replace("{where}", conditions.isEmpty() ? QString() : "where " + conditions.join(" and ")));
    found->Open(all);
    // Rows refer to their set, so the query holds on to it after this method returns.
    results.push_back(found);
    return found->Rows();
}

QHash<int, std::vector<Row>> RowsBy(const std::vector<Row>& rows, const char* column)
{
    QHash<int, std::vector<Row>> found;
    for (const Row& row : rows) found[row.Int(column)].push_back(row);
    return found;
}

}
