/*
 * Builds a register of policies as one SQL query made of literals, together with the column
 * descriptions to show it, so that a list can be tested without a policy table. The query names
 * its columns as the field descriptions do, and that shared spelling is what ties the two
 * together. The helpers add a column of ticks in front and find a column's position by its name.
 */
#pragma once
#include "platform/entity/Entity.h"

using namespace entity;

// A list of policies that needs no tables, with every kind of column that a register has.
inline QString PolicyRows()
{
    // clang-format off
    static const char* rows[] = {
        "957940655|Aarti Dinesh Shah|Dinesh Shah|1988-03-14|2019-12-11|836|25|16|Y|1000000|54300|2026-12-11|S. V. Kulkarni||962|5823017764|1",
        "957284090|Abhijit Ramesh Patil|Ramesh Shivaji Patil|1994-08-02|2018-01-24|815|21|21|Y|500000|24489|2027-01-24|S. V. Kulkarni|R. D. Ahire|962|5822014567|0",
        "956301177|Abdul Rahim Shaikh|Abdul Rahim Shaikh|1969-11-19|2004-06-05|14|20|20|H|100000|2635|2024-12-05|S. V. Kulkarni||96F|5960327715|0",
        "958455602|Aditya Ramesh Patil|Ramesh Shivaji Patil|2001-05-30|2022-01-01|814|30|30|E|700000|2046|2027-01-01|S. V. Kulkarni|R. D. Ahire|962|5822014567|1",
        "957112934|Alka Sanjay Bhosale|Lata Bhosale|1979-10-11|2016-03-28|820|20|15|Y|300000|22874|2025-03-28|S. V. Kulkarni||962|5922840118|0",
        "956612097|Anjali Prakash Deshmukh|Prakash Deshmukh|1975-01-07|2012-12-22|149|16|16|Y|200000|15280|2026-12-22|S. V. Kulkarni||962|5850061238|0",
        "958071102|Anita Rajendra Agrawal|Rajendra Agrawal|1983-04-25|2020-05-10|845|100|20|H|1000000|31840|2026-05-10|S. V. Kulkarni|M. K. Sonar|962|5823661170|1",
        "957550172|Anant Tukaram Shinde|Ganesh Shinde|1971-09-16|2017-09-06|814|15|15|Y|250000|20640|2026-09-06|S. V. Kulkarni||96F|5960807755|0",
        "956890036|Arvind Jayant Trivedi|Arvind Trivedi|1966-12-03|2013-08-09|165|20|20|Y|375000|18015|2026-08-09|S. V. Kulkarni||962|5823104420|0",
        "956808849|Ashok Krishnan Nair|Ashok Nair|1978-06-21|2012-11-28|149|20|20|Y|500000|27905|2026-11-28|V. S. Kulkarni||962|5850772146|0",
        "958266031|Ashwini Kiran Wagh|Kiran Wagh|1992-02-09|2021-12-15|833|25|22|H|500000|10118|2026-12-15|V. S. Kulkarni||96F|5960558301|1",
        "957786368|Ananya Raghavan Iyer|Meenakshi Iyer|2012-07-27|2018-12-28|834|17|12|Y|600000|48920|2026-12-28|V. S. Kulkarni||962|5920176681|0",
        "958304416|Ajay Bhaskar Pawar|Yogesh Pawar|1990-05-12|2021-10-15|836|21|15|Q|400000|5820|2026-10-15|V. S. Kulkarni||962|5767918823|0",
        "957419988|Amina Yusuf Pathan|Yusuf Khan Pathan|1986-09-30|2017-03-01|815|25|25|Y|300000|13044|2027-03-01|V. S. Kulkarni||962|5767330045|0",
        "956755230|Amol Pandurang More|Sanjay More|1982-02-04|2012-11-02|149|25|25|H|250000|5416|2027-05-02|V. S. Kulkarni||96F|5922071846|1",
        "958190053|Aparna Gopal Pillai|Shobha Pillai|1993-08-23|2020-07-30|845|100|15|Y|500000|38715|2027-07-30|V. S. Kulkarni|M. K. Sonar|962|5922563107|0",
        "957066701|Archana Eknath Kadam|Datta Kadam|1981-06-15|2015-07-12|814|18|18|Y|200000|12060|2027-07-12|V. S. Kulkarni||96F|5767205518|0",
        "957825520|Anil Suresh Rao|Nandini Rao|1985-03-18|2018-10-27|836|21|15|Y|800000|42780|2027-10-27|V. S. Kulkarni|M. K. Sonar|962|5890230941|0"};
    // clang-format on
    static const char* names[] = {"PolicyNo",        "Name",     "FamilyName", "BirthDate", "DOC", "PlanNo",     "Term",
                                  "PremiumPayiTerm", "Mode",     "SumAssured", "Premium",   "FUP", "AgencyName", "SubAgencyName",
                                  "BranchNo",        "Cellular", "Attached"};
    // Each row becomes a select of its own. The first begins "select 1 as PolicyPropInternalNo,
    // '957940655' as PolicyNo" and ends with "1 as Attached".
    QStringList all;
    for (const char* row : rows) {
        // Empty parts are kept by the split, so a row without a sub agency still has 17 cells and
        // the later ones stay under their names.
        const QStringList cells = QString(row).split('|');
        // The key is the row's place counted from 1, as the list still holds one entry fewer than
        // this row's number.
        QString one = "select " + QString::number(all.size() + 1) + " as PolicyPropInternalNo";
        // The last cell goes in without quotes and so is a number, the others are texts, amounts
        // and dates included. Nothing is escaped: a cell may hold neither a quote nor a bar, and a
        // row may not have more cells than there are names.
        for (int c = 0; c < cells.size(); ++c) one += (c + 1 < cells.size() ? ", '" + cells[c] + "' as " : ", " + cells[c] + " as ") + names[c];
        all << one;
    }
    // With "union all" the rows are joined as they are, without a search for duplicates.
    return all.join(" union all ");
}

inline Fields PolicyColumns()
{
    // The shown text comes first and the stored code second: a row with E reads "ECS(M)".
    const Codes modes{{"Yly", "Y"}, {"Hly", "H"}, {"Qly", "Q"}, {"ECS(M)", "E"}};
    return {{" ", "Attached", Picture},
            {"Policy No", "PolicyNo", Count},
            {"Name", "Name"},
            {"Family Head", "FamilyName"},
            {"Birth Date", "BirthDate"},
            {"DOC", "DOC"},
            {"Plan", "PlanNo", GroupCount},
            {"Term", "Term"},
            {"PPT", "PremiumPayiTerm"},
            {"Mode", "Mode", modes},
            {"SA", "SumAssured", Format{"#,0"}, Sum, GroupSum},
            {"Premium", "Premium", Format{"#,0"}, GroupSum},
            {"FUP", "FUP"},
            {"Agency Name", "AgencyName"},
            {"Sub Agency", "SubAgencyName"},
            {"Br.", "BranchNo"},
            {"Mobile", "Cellular"}};
}

// As every register has it, with the ticks first.
inline Fields TickedPolicyColumns()
{
    Fields columns = PolicyColumns();
    // In front, so the other columns move up by one: PolicyNo is at 1 in the plain list and at 2
    // here.
    columns.insert(columns.begin(), {"", "Delete", Ticks});
    return columns;
}

inline int ColumnOf(const Fields& columns, const QString& name)
{
    // A name that is not found gives the number of columns, one past the last valid position.
    return int(std::find_if(columns.begin(), columns.end(), [&](const Field& f) { return f.column == name; }) - columns.begin());
}
