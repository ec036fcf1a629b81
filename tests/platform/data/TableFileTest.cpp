/*
 * Checks that a table file is read strictly: a cell that does not fit its column is reported and
 * not guessed at. The files are built from lines in memory, and the collected errors name the
 * file, the line and, for a single cell or heading, the column.
 */
#include "platform/data/TableFile.h"
#include "support/Print.h"

TEST(TableFile, GuessesNothing)
{
    struct Case {
        const char *table, *column, *cell, *error;
    };
    const Case cases[] = {
        {"BasicPremium", "Amount", " 1234.50 ", nullptr},
        {"BasicPremium", "Amount", "1,234.50", "\"1,234.50\" is no number"},
        {"BasicPremium", "Amount", "1E+05", "\"1E+05\" is no number"},
        {"BasicPremium", "Amount", "nan", "\"nan\" is no number"},
        {"BasicPremium", "Age", "30.0", nullptr},
        {"BasicPremium", "Age", "30.7", "\"30.7\" is no whole number"},
        {"BasicPremium", "Age", "3000000000", "\"3000000000\" is no whole number"},
        {"BasicPremium", "StartDate", "01/04/2020", "\"01/04/2020\" is no date of the form 2020-04-30"},
        {"BasicPremium", "StartDate", "2021-02-29", "\"2021-02-29\" is no date of the form 2020-04-30"},
        {"InsurancePlan", "WithProfit", "yes", "\"yes\" is neither 0 nor 1"},
        {"InsurancePlan", "BonusType", "ABCD", "\"ABCD\" is too long"},
        {"InsurancePlan", "PlanName", "", "the value is missing"},
    };
    for (const Case& c : cases) {
        const TableFile file(*Schema::Get().Find(c.table), "T.tsv", {QString("planinternalno\t") + c.column, "", QString("814\t") + c.cell});
        EXPECT_EQ(file.errors.join('\n'), c.error ? QString("T.tsv, line 3, %1: %2").arg(c.column, c.error) : QString());
    }
    const TableInfo& table = *Schema::Get().Find("BasicPremium");
    // Column names ignore case, so age repeats Age. Both errors in the heading are reported, in
    // the order of the columns.
    EXPECT_EQ(TableFile(table, "T.tsv", {"Age\tRate\tage"}).errors,
              (QStringList{"T.tsv, line 1, Rate: BasicPremium has no such column", "T.tsv, line 1, age: the column comes twice"}));
    EXPECT_EQ(TableFile(table, "T.tsv", {"Age,Amount", "30,49.35"}).errors, QStringList{"T.tsv, line 1: tabs must separate the cells"});
    EXPECT_EQ(TableFile(table, "T.tsv", {"Age\tAmount", "30"}).errors, QStringList{"T.tsv, line 2: there are 1 cells for 2 columns"});
}
