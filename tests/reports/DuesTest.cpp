/*
 * Checks which unpaid premiums DueRows and FindDues find, what is owed on them with late fee and
 * tax, and how the printed report adds them up. Rows fills in the settings of the Premium Due
 * report and hands them to DueRows, so filters and orders are tried as fields of that form.
 * Policies reduces the result to policy numbers, which shows order and repetition at once. The
 * tests share the policies of DueBook, numbered 101 to 104.
 */
#include "reports/Dues.h"
#include "DueBook.h"
#include "platform/data/Entity.h"
#include "platform/print/Table.h"
#include "reports/Reports.h"
#include <gmock/gmock.h>
using testing::ElementsAre;

class Dues : public DueBook {
protected:
    // The extra choices are set last, so they can replace the order and the period from June to
    // December 2026 given here.
    std::vector<reports::DueRow> Rows(const QString& order, const Values& more = {})
    {
        settings.FormRefresh();
        Row chosen = settings.Set().Current();
        chosen["order"] = order;
        chosen["from"] = QDate(2026, 6, 1);
        chosen["to"] = QDate(2026, 12, 31);
        for (const auto& [field, value] : more) chosen[field] = value;
        return reports::DueRows(chosen);
    }
    static QStringList Policies(const std::vector<reports::DueRow>& rows)
    {
        QStringList numbers;
        for (const auto& row : rows) numbers << row.policyNo;
        return numbers;
    }

    // Built after the base class, which has to provide db first.
    EntityModule settings{*db, reports::PremiumDue()};
};
BOTH_ENGINES(Dues);

TEST_P(Dues, WhatIsOwedToday)
{
    const auto rows = Rows("F");
    ASSERT_EQ(Policies(rows), QStringList({"104", "101", "102", "103"}));

    // One yearly premium, four months late at 9.5 % a year: 12,000 x 4 x 9.5 / 1200 = 380, its tax 68.40; 2.25 % of 12,000 is 270.
    const reports::DueRow& yearly = rows[1];
    EXPECT_EQ(yearly.owed.Count, 1);
    EXPECT_EQ(yearly.owed.LateFee, Money(380));
    // The tax of 68.40 is expected in whole units.
    EXPECT_EQ(yearly.owed.LateFeeServiceTax, Money(68));
    EXPECT_EQ(yearly.owed.ServiceTax, Money(270));
    // 12,000 + 380 + 68 + 270.
    EXPECT_EQ(yearly.owed.Total(), Money(12'718));
    EXPECT_EQ(yearly.owed.ValidUpto, QDate(2027, 1, 14)) << "44 days after 1 December";
    EXPECT_EQ(yearly.planText, "826/20/15");
    EXPECT_EQ(yearly.agent, "962/0417");
    EXPECT_EQ(yearly.mobile, "5822000001");

    // Two premiums of 5,000 are open, of 10 June and 10 December: fup is the first of them and due
    // the last. The tax is 2.25 % of 10,000.
    const reports::DueRow& halfYearly = rows[2];
    EXPECT_EQ(halfYearly.fup, QDate(2026, 6, 10));
    EXPECT_EQ(halfYearly.due, QDate(2026, 12, 10));
    EXPECT_EQ(halfYearly.owed.Count, 2);
    EXPECT_EQ(halfYearly.owed.Premiums, Money(10'000));
    EXPECT_EQ(halfYearly.owed.ServiceTax, Money(225));

    EXPECT_EQ(rows[3].agent, "962/OTHERS");
    EXPECT_EQ(rows[3].owed.LateFee, Money(0));
    // Where no late fee is charged there is no day up to which it would hold.
    EXPECT_FALSE(rows[3].owed.ValidUpto.isValid());
    EXPECT_EQ(rows[0].premium, Money(9'000)) << "the premium that holds since December";
    EXPECT_EQ(rows[0].owed.Premiums, Money(9'000));
}

TEST_P(Dues, OrdersAndChoices)
{
    EXPECT_EQ(Policies(Rows("H")), QStringList({"101", "102", "103", "104"}));
    EXPECT_EQ(Policies(Rows("P")), QStringList({"101", "102", "103", "104"}));
    const auto areas = Rows("A");
    EXPECT_EQ(Policies(areas), QStringList({"101", "102", "103", "104"}));
    EXPECT_EQ(areas[0].area, "Nashik");
    EXPECT_EQ(areas[2].area, "Pune") << "where the client gets letters";
    EXPECT_EQ(areas[3].area, "Unknown");
    EXPECT_TRUE(Rows("A", {{"policies", ""}}).empty()) << "nothing ticked";

    EXPECT_EQ(Policies(Rows("F", {{"agencies", "1"}})), QStringList({"104", "101", "102"}));
    // The order of the ticks has no effect: the report sorts by its own order.
    EXPECT_EQ(Policies(Rows("F", {{"policies", "103,101"}})), QStringList({"101", "103"}));
    EXPECT_EQ(Policies(Rows("F", {{"modes", "H"}})), QStringList({"102"}));
    EXPECT_EQ(Policies(Rows("F", {{"statuses", "L"}})), QStringList({"104"}));
    EXPECT_EQ(Policies(Rows("F", {{"from", QDate(2026, 12, 21)}})), QStringList({"104"}));
    // By this day 102, unpaid since 10 June 2026, is more than five years behind. Switching off
    // fiveYears brings back all four policies.
    const ClockAt later(QDate(2031, 9, 2));
    EXPECT_EQ(Policies(Rows("F")), QStringList({"104", "103"})) << "pending for more than five years";
    EXPECT_EQ(Rows("F", {{"fiveYears", false}}).size(), 4u);
}

TEST_P(Dues, EachUnpaidPremiumInTheOrderOfDates)
{
    // In this order 102 has a row for each of its two premiums. Count runs on from row to row: 1
    // on the first, 2 on the second.
    const auto rows = Rows("D");
    EXPECT_EQ(Policies(rows), QStringList({"102", "101", "102", "103", "104"}));
    EXPECT_EQ(rows[0].owed.Count, 1);
    EXPECT_EQ(rows[2].owed.Count, 2);
    const auto policies = reports::DuePolicies(rows);
    EXPECT_EQ(Policies(policies), QStringList({"101", "102", "103", "104"})) << "reminders go out once for each policy";
    // The row kept for 102 is the one with both premiums, not the one that came first.
    EXPECT_EQ(policies[1].owed.Count, 2);
}

TEST_P(Dues, PremiumsEndWithTheirTerm)
{
    // The last of 15 yearly premiums was due in September 2020: letters of today ask for that one only.
    AddPolicy(105, 3, "Y", 1'000, {{2020, 9, 1}});
    // Counted from September 2006, the fifteenth yearly premium is that of September 2020. The
    // policy's transaction has the same number, 105.
    db->Run("update InsuranceTransaction set Date = :start where TransactionInternalNo = 105", {{"start", QDate(2006, 9, 1)}});
    // Owed amounts are reckoned up to today, years after the period. If premiums ran on past their
    // term, more than 1,000 would be asked for.
    const auto rows = reports::FindDues(*db, {.from = {2020, 1, 1}, .to = {2020, 12, 31}, .order = "H", .asOn = Today(), .upTo = Today()});
    ASSERT_EQ(Policies(rows), QStringList("105"));
    EXPECT_EQ(rows[0].owed.Premiums, Money(1'000));
}

TEST_P(Dues, TotalsOfTheReport)
{
    // Called for the refresh of the settings, which sheet then reads without refreshing them
    // itself.
    Rows("F");
    const auto sheet = [&](const QString& order, const QString& layout) {
        Row chosen = settings.Set().Current();
        chosen["order"] = order;
        chosen["layout"] = layout;
        chosen["policies"] = everything;
        return settings.entity.report(chosen).body.back().table;
    };
    const auto families = sheet("F", "D");
    const auto total = [](const QVariantList& totals, int column) { return totals[column].value<Money>(); };
    // The cells are reached by position, so the caption is checked next: a column put in before it
    // fails there instead of adding up other figures.
    constexpr int amount = 14;
    EXPECT_EQ(families->columns[amount].caption.simplified(), "Due Amount");
    Money sum;
    for (const auto& row : families->rows) sum += row[amount].value.value<Money>();
    EXPECT_EQ(total(families->totals, amount), sum);
    // A family gets a foot when there is more than one holder to add up; the other outermost
    // groups have none.
    for (const auto& group : families->groups)
        if (group.name == "Shah Family") {
            EXPECT_TRUE(group.hasFoot) << "two holders, though of one name";
        } else if (group.level == 0) {
            EXPECT_FALSE(group.hasFoot);
        }
    // A policy with two unpaid premiums counts once, with all that is owed on it.
    EXPECT_EQ(total(sheet("D", "D")->totals, amount), sum);
    for (const char* order : {"F", "H", "P", "A", "D"})
        for (const char* layout : {"D", "S"}) EXPECT_FALSE(sheet(order, layout)->rows.empty()) << order << layout;
}
