#pragma once
#include <QDate>
class QSqlDatabase;

// The few functions that a query may need and the engines name differently, the same on both:
// YearOf(d), MonthOf(d), AddMonths(d, n), AddDays(d, n), MonthsBetween(a, b) by month boundaries, DaysBetween(a, b).
void AddSqlFunctions(const QSqlDatabase& sqlite);    // to an open connection of the built-in engine
extern const char* const serverFunctions;            // the statements that create them on the server

int MonthsBetween(QDate from, QDate to);    // the same in C++: 1 from 31 January to 1 February
