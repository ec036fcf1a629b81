#include "reports/Dues.h"
#include "platform/data/Entity.h"
#include "platform/print/Table.h"
#include "platform/system/Today.h"
#include "reports/Reports.h"
#include "support/TestDatabase.h"
#include <gmock/gmock.h>
using testing::ElementsAre;

// Two families; the first has two holders of one name, one of them with two policies. Today is 26 December 2026.
class Dues : public DatabaseTest {
protected:
    Dues()
    {
        for (int i = 1; i <= 3; ++i) {
            Put(*db, "Address",
                {{"AddressInternalNo", i},
                 {"Add1", "House " + QString::number(i)},
                 {"City", i == 2 ? "" : "Nashik"},
                 {"District", "Nashik"},
                 {"Zip", "422001"}});
            Put(*db, "Address", {{"AddressInternalNo", 10 + i}, {"Cellular", "582200000" + QString::number(i)}, {"City", "Pune"}});
        }
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "S. V. Kulkarni"}, {"AgencyCode", "0417"}});
        Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Others"}, {"AgencyCode", "0"}});
        Put(*db, "Branch", {{"BranchInternalNo", 1}, {"BranchNo", "962"}, {"AddressInternalNo", 1}});
        AddFamily(1, "Shah");
        AddFamily(2, "Patil");
        AddHolder(1, 1, "Anil Shah", "R");
        AddHolder(2, 1, "Anil Shah", "O");
        AddHolder(3, 2, "Bela Patil", "P");
        db->Run("delete from PlanServiceTax where PlanInternalNo = 826");
        Put(*db, "PlanServiceTax",
            {{"PlanServiceTaxInternalNo", 1'000'000},
             {"PlanInternalNo", 826},
             {"StartDate", QDate(2017, 7, 1)},
             {"EndDate", {}},
             {"FromDuration", 2},
             {"ToDuration", 99},
             {"FromPremiumPayingTerm", 0},
             {"ToPremiumPayingTerm", 99},
             {"Tax", 2.25}});
        AddPolicy(101, 1, "Y", 12'000, {{2026, 9, 1}});
        AddPolicy(102, 1, "H", 5'000, {{2026, 6, 10}, {2026, 12, 10}});
        AddPolicy(103, 2, "Y", 7'000, {{2026, 12, 20}}, {{"AgencyCode", " "}, {"AgencyInternalNo", 2}});
        AddPolicy(104, 3, "Y", 8'000, {{2026, 12, 24}}, {{"Premium2", 9'000}, {"Premium2DOC", QDate(2026, 12, 1)}, {"PolicyStatus", "L"}});
    }
    void AddFamily(int key, const QString& name)
    {
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name + " Family"}, {"AddressInternalNo", key}});
    }
    void AddHolder(int key, int family, const QString& name, const QString& writesTo)
    {
        Put(*db, "Member",
            {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", family}, {"BirthDate", QDate(1980, 1, 1)}});
        Put(*db, "Client",
            {{"MemberInternalNo", key},
             {"OfficeAddressInternalNo", 10 + key},
             {"PermanentAddressInternalNo", 2},
             {"CommunicateAt", writesTo},
             {"IsServiceTaxApplicable", 1}});
    }
    void AddPolicy(int key, int holder, const char* mode, int premium, const std::vector<QDate>& unpaid, const Values& more = {})
    {
        const QDate start = unpaid[0].addYears(-1);
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", start}, {"No", QString::number(key)}, {"Type", "POL"}});
        Values values{{"PolicyPropInternalNo", key}, {"PolicyNo", QString::number(key)},
                      {"HolderInternalNo", holder},  {"PlanInternalNo", 826},
                      {"AgencyInternalNo", 1},       {"AgencyCode", "0417"},
                      {"BranchInternalNo", 1},       {"Mode", mode},
                      {"Premium", premium},          {"Term", 20},
                      {"PremiumPayiTerm", 15},       {"SumAssured", 100'000},
                      {"PolicyStatus", "I"}};
        for (const auto& [column, value] : more) {
            std::erase_if(values, [&](const auto& v) { return v.first == column; });
            values.push_back({column, value});
        }
        Put(*db, "PolicyProposal", values);
        int number = 0;
        const auto add = [&](QDate due, int paid) {
            Put(*db, "PremiumDue",
                {{"PolicyPropInternalNo", key},
                 {"PremiumDueInternalNo", ++number},
                 {"DueDate", due},
                 {"PremiumAmount", premium},
                 {"AdjustAmount", paid}});
        };
        add(start, premium);
        for (const QDate& due : unpaid) add(due, 0);
    }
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

    ClockAt clock{QDate(2026, 12, 26)};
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
    EXPECT_EQ(yearly.owed.LateFeeServiceTax, Money(68));
    EXPECT_EQ(yearly.owed.ServiceTax, Money(270));
    EXPECT_EQ(yearly.owed.Total(), Money(12'718));
    EXPECT_EQ(yearly.owed.ValidUpto, QDate(2027, 1, 14)) << "44 days after 1 December";
    EXPECT_EQ(yearly.planText, "826/20/15");
    EXPECT_EQ(yearly.agent, "962/0417");
    EXPECT_EQ(yearly.mobile, "5822000001");

    const reports::DueRow& halfYearly = rows[2];
    EXPECT_EQ(halfYearly.fup, QDate(2026, 6, 10));
    EXPECT_EQ(halfYearly.due, QDate(2026, 12, 10));
    EXPECT_EQ(halfYearly.owed.Count, 2);
    EXPECT_EQ(halfYearly.owed.Premiums, Money(10'000));
    EXPECT_EQ(halfYearly.owed.ServiceTax, Money(225));

    EXPECT_EQ(rows[3].agent, "962/OTHERS");
    EXPECT_EQ(rows[3].owed.LateFee, Money(0));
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
    EXPECT_EQ(Policies(Rows("F", {{"policies", "103,101"}})), QStringList({"101", "103"}));
    EXPECT_EQ(Policies(Rows("F", {{"modes", "H"}})), QStringList({"102"}));
    EXPECT_EQ(Policies(Rows("F", {{"statuses", "L"}})), QStringList({"104"}));
    EXPECT_EQ(Policies(Rows("F", {{"from", QDate(2026, 12, 21)}})), QStringList({"104"}));
    const ClockAt later(QDate(2031, 9, 2));
    EXPECT_EQ(Policies(Rows("F")), QStringList({"104", "103"})) << "pending for more than five years";
    EXPECT_EQ(Rows("F", {{"fiveYears", false}}).size(), 4u);
}

TEST_P(Dues, EachUnpaidPremiumInTheOrderOfDates)
{
    const auto rows = Rows("D");
    EXPECT_EQ(Policies(rows), QStringList({"102", "101", "102", "103", "104"}));
    EXPECT_EQ(rows[0].owed.Count, 1);
    EXPECT_EQ(rows[2].owed.Count, 2);
    const auto policies = reports::DuePolicies(rows);
    EXPECT_EQ(Policies(policies), QStringList({"101", "102", "103", "104"})) << "reminders go out once for each policy";
    EXPECT_EQ(policies[1].owed.Count, 2);
}

TEST_P(Dues, TotalsOfTheReport)
{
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
    constexpr int amount = 14;
    EXPECT_EQ(families->columns[amount].caption.simplified(), "Due Amount");
    Money sum;
    for (const auto& row : families->rows) sum += row[amount].value.value<Money>();
    EXPECT_EQ(total(families->totals, amount), sum);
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
