/*
 * Makes the columns of the glance tables and fills rows from queries. A column carries its type in
 * an empty start value, from which TypeOf reads it back when Queried converts each result.
 */
#include "quotations/glance/Columns.h"

namespace glance {
namespace {
template<class T> Field Column(const QString& caption, const QString& format = {})
{
    return {caption, caption, entity::Start{QVariant(QMetaType::fromType<T>())}, entity::Format{format}};
}
}

Field Number(const QString& caption) { return Column<int>(caption); }
Field Amount(const QString& caption, const QString& format) { return Column<Money>(caption, format); }
Field Words(const QString& caption)
{
    Field words = Column<QString>(caption);
    words.traits.insert(entity::Translated);
    return words;
}
Field Day(const QString& caption) { return Column<QDate>(caption); }

Type TypeOf(const Field& column)
{
    const int type = column.start.typeId();
    // Money is what remains after the three built-in types, so a new kind of column needs its own
    // case here.
    return type == QMetaType::Int ? Type::Int : type == QMetaType::QDate ? Type::Date : type == QMetaType::QString ? Type::Text : Type::Money;
}

PlanTable Queried(const Fields& columns, const QString& sql, const Values& values)
{
    PlanTable table{columns};
    for (QSqlQuery query = Db().Run(sql, values); query.next();) {
        QVariantList& row = table.rows.emplace_back();
        // The size of the row is the number of the next result column, so the query must select at
        // least as many columns as there are fields.
        for (const Field& column : columns) row << Normal(TypeOf(column), query.value(int(row.size())));
    }
    return table;
}

PlanTable FirstColumnOnce(PlanTable table)
{
    // It goes upwards, so each row is compared with one that still has its value. Three rows of
    // 2005 become 2005, empty, empty; downwards, the third would meet an emptied cell and stay.
    // Tables of no row or one are left alone.
    for (size_t i = table.rows.size(); i-- > 1;)
        if (table.rows[i][0] == table.rows[i - 1][0]) table.rows[i][0] = QVariant();
    return table;
}

}
