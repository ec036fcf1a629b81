#pragma once
#include "quotations/glance/PlanTables.h"

// What the tables of a plan are declared with.
namespace glance {

Field Number(const QString& caption);
Field Amount(const QString& caption, const QString& format = {});
Field Words(const QString& caption);
Field Day(const QString& caption);

// The rows of a query, whose columns are these in their order.
PlanTable Queried(const Fields& columns, const QString& sql, const Values& values);
PlanTable FirstColumnOnce(PlanTable table);

}
