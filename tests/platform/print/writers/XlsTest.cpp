/*
 * Writes workbooks to bytes, reads them back through XlsReader and compares the cells as text, so
 * writer and reader must agree on sheet names, types and row order. XlsValue, which settles
 * whether a number goes out plain or stays Money, is tried alone.
 */
#include "platform/print/writers/Xls.h"
#include "platform/data/Money.h"
#include "support/Print.h"
#include "support/XlsReader.h"
#include <QDateTime>
#include <gtest/gtest.h>

TEST(Xls, KeepsTypes)
{
    const QByteArray file = XlsWorkbook(
        {{"Policy / Register", {{"Policy No", "नाम"}, {"0957", "सुनीता"}}},
         {"Policy  Register",
          {{QVariant::fromValue(Money(1234567.25)), QDate(2026, 12, 26), QDateTime({2026, 12, 26}, {12, 0}), 7, 0.1, QVariant(), "end"}}}});
    const XlsReader read(file);
    ASSERT_EQ(read.sheets.size(), 2u);
    // Each refused character is dropped, not replaced: "Policy / Register" keeps both blanks
    // around the slash and so becomes equal to the second name, which then gets " (2)".
    EXPECT_EQ(read.sheets[0].name, "Policy  Register") << "without what Excel refuses";
    EXPECT_EQ(read.sheets[1].name, "Policy  Register (2)");
    EXPECT_EQ(read.sheets[0].cells[1], (std::vector<QString>{"0957", "सुनीता"}));
    // Dates come back as Excel's day numbers: 26 December 2026 is day 46382, and noon adds half a
    // day. The empty QVariant must hold its column, or "end" would move left.
    EXPECT_EQ(read.sheets[1].cells[0], (std::vector<QString>{"1234567.25", "46382", "46382.5", "7", "0.1", "", "end"}));
}

// Large files have tables of tables, and texts that run on in the next record.
TEST(Xls, TakesLargeLists)
{
    XlsSheet sheet{"Large", {{"Name", "Remark", "Amount"}}};
    // Every fiftieth remark has 900 characters, the others 5, so that long texts fall at many
    // different places in the records.
    for (int i = 0; i < 70'000; ++i) sheet.rows.push_back({"Name " + QString::number(i), QString(i % 50 ? 5 : 900, QChar('a' + i % 26)), i});
    const XlsReader read(XlsWorkbook({sheet}));
    ASSERT_EQ(read.sheets.size(), 2u) << "Excel takes 65,536 rows";
    // The row counter runs on across both sheets: the second must continue where the first
    // stopped, without a repeated heading. 70,000 rows and one heading make 70,001.
    int row = 0;
    for (const auto& part : read.sheets)
        for (const auto& cells : part.cells) {
            for (int c = 0; c < 3; ++c) ASSERT_EQ(cells[size_t(c)], sheet.rows[size_t(row)][c].toString()) << row;
            ++row;
        }
    EXPECT_EQ(row, 70'001);
}

TEST(Xls, ANumberIsGroupedAsOnPaper)
{
    const auto amount = [](double value) { return QVariant::fromValue(Money(value)); };
    EXPECT_EQ(XlsValue(2026, "0"), QVariant(2026.)) << "a year";
    EXPECT_EQ(XlsValue(125'000, "#,0"), QVariant(qint64(125'000)));
    EXPECT_EQ(XlsValue(amount(125'000), "#,0"), QVariant(qint64(125'000)));
    EXPECT_EQ(XlsValue(amount(27.6072), "#,0.0000"), QVariant(27.6072)) << "the price of a unit";
    // Two decimals are what Money is shown with anyway, so the value stays Money; with four
    // decimals, as above, it becomes a plain number.
    EXPECT_EQ(XlsValue(amount(27.6), "#,0.00;-#,0.00;"), amount(27.6));
}
