/*
 * Sorts the commission receipts by their bill month and reads the shown texts back as dates, to
 * see whether the order follows the calendar.
 */
#include "fixtures/SampleTest.h"
#include "platform/forms/ScreenWindows.h"
#include "platform/forms/grid/Lines.h"
#include "platform/forms/register/RegisterFilter.h"
#include "programs/MainScreens.h"

struct BillMonths : sample::SampleTest {};
BOTH_ENGINES(BillMonths);

// Their names would begin with APR 2024, APR 2025.
TEST_P(BillMonths, SortByTheCalendar)
{
    ScreenWindows screens;
    AddMainScreens(screens);
    const entity::List& list = screens.Find("CommissionReceipt")->list;
    RecordSet bills(db, list.sql);
    bills.Open(RegisterFilter(list).WideOpen());
    Lines lines(list.columns);
    lines.Show(&bills);
    const int column = int(std::ranges::find(list.columns, QString("BillMonth"), &Field::column) - list.columns.begin());
    Lines::Choice choice = lines.Chosen();
    choice.sorts = {{column}};
    lines.Choose(choice);
    std::vector<QDate> months;
    for (const int row : lines.Rows()) months.push_back(QLocale::c().toDate("1 " + lines.Text(row, column), "d MMM yyyy"));
    // The first and last month must lie over a year apart, so that years count as well as months.
    // An unreadable text gives an invalid date, which sorts before valid ones and so would stand
    // first.
    ASSERT_TRUE(!months.empty() && months.front().isValid() && months.front().daysTo(months.back()) > 400);
    EXPECT_TRUE(std::ranges::is_sorted(months));
}
