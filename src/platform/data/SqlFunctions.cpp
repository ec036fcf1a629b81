/*
 * Gives queries the same six date functions on SQLite and PostgreSQL. On SQLite one wrapper reads
 * the first date, answers null if an argument is missing and otherwise calls a small lambda; on
 * the server the functions are SQL text. A change to one half must be made in the other, too, or
 * the same query gives different answers.
 */
#include "platform/data/SqlFunctions.h"
#include <QDate>
#include <QSqlDatabase>
#include <QSqlDriver>
#include <QVariant>
#include <charconv>
#include <sqlite3.h>

// Negative if `to` lies in an earlier month. 15 November 2023 to 1 February 2024 is 12 + 2 - 11 =
// 3.
int MonthsBetween(QDate from, QDate to) { return (to.year() - from.year()) * 12 + to.month() - from.month(); }

namespace {
using Context = sqlite3_context*;
using Value = sqlite3_value**;

// Called for every row of a query: no detour over QString.
QDate Date(sqlite3_value* value)
{
    // The text must be fetched before its length, since fetching may convert the value. Null has
    // length 0 and gives an invalid date; whatever follows the tenth character, such as a time, is
    // ignored.
    const auto text = reinterpret_cast<const char*>(sqlite3_value_text(value));
    if (sqlite3_value_bytes(value) < 10) return {};
    const auto number = [text](int from, int to) {
        int n = 0;
        std::from_chars(text + from, text + to, n);
        return n;
    };
    return {number(0, 4), number(5, 7), number(8, 10)};
}

// Adds a function that answers with a number, or with null for a missing date.
template<class F> void Add(sqlite3* db, const char* name, int arguments, F)
{
    sqlite3_create_function_v2(
        db, name, arguments, SQLITE_UTF8 | SQLITE_DETERMINISTIC, nullptr,
        [](Context context, int count, Value values) {
            const QDate first = Date(values[0]);
            if (!first.isValid() || (count > 1 && sqlite3_value_type(values[1]) == SQLITE_NULL)) return sqlite3_result_null(context);
            // SQLite takes a plain function pointer, so nothing can be captured and F is created
            // anew from its type. It gets the arguments from the second on.
            F()(context, first, values + 1);
        },
        nullptr, nullptr, nullptr);
}

void Answer(Context context, QDate date)
{
    int year, month, day;
    date.getDate(&year, &month, &day);
    char text[32];
    // SQLite has to copy the text, as it lies on the stack.
    sqlite3_result_text(context, text, std::snprintf(text, sizeof text, "%04d-%02d-%02d", year, month, day), SQLITE_TRANSIENT);
}
}

void AddSqlFunctions(const QSqlDatabase& sqlite)
{
    const QVariant handle = sqlite.driver()->handle();
    // The variant holds the pointer itself, so its data is the address of a sqlite3*. The
    // functions belong to this one connection.
    auto* const db = *static_cast<sqlite3* const*>(handle.constData());
    Add(db, "YearOf", 1, [](Context c, QDate d, Value) { sqlite3_result_int(c, d.year()); });
    Add(db, "MonthOf", 1, [](Context c, QDate d, Value) { sqlite3_result_int(c, d.month()); });
    // A day that the month lacks becomes its last: 31 January 2024 plus 1 month is 29 February, as
    // on the server.
    Add(db, "AddMonths", 2, [](Context c, QDate d, Value v) { Answer(c, d.addMonths(sqlite3_value_int(v[0]))); });
    Add(db, "AddDays", 2, [](Context c, QDate d, Value v) { Answer(c, d.addDays(sqlite3_value_int(v[0]))); });
    Add(db, "MonthsBetween", 2, [](Context c, QDate a, Value v) { sqlite3_result_int(c, MonthsBetween(a, Date(v[0]))); });
    Add(db, "DaysBetween", 2, [](Context c, QDate a, Value v) { sqlite3_result_int64(c, a.daysTo(Date(v[0]))); });
}

// May be run again where the functions exist already. The casts turn what `extract` and the
// interval yield back into integer and date.
const char* const serverFunctions = R"(
create or replace function YearOf(d date) returns integer immutable language sql as 'select extract(year from d)::integer';
create or replace function MonthOf(d date) returns integer immutable language sql as 'select extract(month from d)::integer';
create or replace function AddMonths(d date, n integer) returns date immutable language sql as 'select (d + make_interval(months => n))::date';
create or replace function AddDays(d date, n integer) returns date immutable language sql as 'select d + n';
create or replace function MonthsBetween(a date, b date) returns integer immutable language sql
    as 'select ((extract(year from b) - extract(year from a)) * 12 + extract(month from b) - extract(month from a))::integer';
create or replace function DaysBetween(a date, b date) returns integer immutable language sql as 'select b - a';
)";
