/*
 * Tests the seven yearly rows that spAgencyPerformance gives for an agency, by financial years or
 * by years counted from the day the agent began. Each test empties Agency, enters its own agencies
 * and policies and reads the rows by position, so the indexes rest on their order: by year and,
 * within a year, by agency name.
 */
#include "reports/sales/AgencyYears.h"
#include "ledger/Book.h"

class AgencyYears : public LedgerTest {};
BOTH_ENGINES(AgencyYears);

TEST_P(AgencyYears, WhatAnAgencyDidInSevenYears)
{
    db->Run("delete from Agency");
    for (const int agency : {7, 8, 9})
        Put(*db, "Agency",
            {{"AgencyInternalNo", agency},
             {"AgencyCode", QString::number(agency)},
             {"AgencyName", agency == 7   ? "Others"
                            : agency == 8 ? "Zeal"
                                          : "Amber"},
             {"AgentSince", agency == 9 ? QVariant(D("1.7.2010")) : QVariant()}});
    const Values amber{{"AgencyInternalNo", 9}};
    const int policy = Policy("Y", D("15.5.2022"), 20, 5'000, D("15.5.2023"), amber);
    Policy("H", D("15.5.2022"), 20, 1'000, D("15.11.2024"), amber);
    Deposit(policy, D("2.6.2024"), 1);
    Put(*db, "Commission", {{"CommissionInternalNo", 900}, {"AgencyInternalNo", 9}, {"Month", "MAY"}, {"Year", 2024}});
    // Both dues stand in the bill of May 2024 and so count in 2024-25. That of 15.4.2023 lies in
    // the policy's first year and gives 4 * 10 = 40, that of 15.5.2023 opens the second and gives
    // 50.
    for (const char* due : {"15.4.2023", "15.5.2023"})
        Put(*db, "CommissionDetail",
            {{"CommissionDetailInternalNo", D(due).month()},
             {"CommissionInternalNo", 900},
             {"PolicyPropInternalNo", policy},
             {"DueDate", D(due)},
             {"CommissionAmount", D(due).month() * 10}});

    const auto both = reports::spAgencyPerformance(*db, 0, true);
    // Seven years of Amber and Zeal; Others gets no rows. Amber has the even ones, so 8 is 2022-23
    // and 12 is 2024-25.
    ASSERT_EQ(both.size(), 14u);
    EXPECT_EQ(both[0].YearNo + both[0].AgencyName + both[1].AgencyName + both[13].YearNo, "2018-19AmberZeal2024-25");
    const reports::AgencyYear &begun = both[8], &now = both[12];
    EXPECT_EQ(begun.YearNo, "2022-23");
    EXPECT_EQ(begun.NoOfPolicy, 2);
    EXPECT_EQ(begun.NoOfLives, 1);
    EXPECT_EQ(begun.TotalSumAssured, Money(200'000));
    EXPECT_EQ(begun.FPI, Money(6'000));
    EXPECT_EQ(begun.TotalPremium, Money(5'000 + 2 * 1'000));
    EXPECT_EQ(now.TotalPremium, Money(5'000 + 1'000));    // the deposit, and the half year of May 2024
    EXPECT_EQ(now.SumComm1, Money(40));
    EXPECT_EQ(now.SumComm2, Money(50));

    const auto own = reports::spAgencyPerformance(*db, 9, false);    // July to June
    ASSERT_EQ(own.size(), 7u);
    EXPECT_EQ(own[6].YearNo, "2023-24");
    // Row 4 runs from July 2021 to June 2022 and so holds both policies of 15.5.2022.
    EXPECT_EQ(own[4].NoOfPolicy, 2);
}

TEST_P(AgencyYears, OfAnAgentSinceA29February)
{
    db->Run("delete from Agency");
    Put(*db, "Agency", {{"AgencyInternalNo", 9}, {"AgencyName", "Amber"}, {"AgentSince", D("29.2.2012")}});
    // The year before begins on 28 February 2023, this one on 29 February 2024.
    for (const char* date : {"27.2.2023", "28.2.2023", "28.2.2024", "29.2.2024"}) Policy("Y", D(date), 20, 5'000, D(date), {{"AgencyInternalNo", 9}});
    QStringList policies;
    for (const reports::AgencyYear& year : reports::spAgencyPerformance(*db, 9, false)) policies << QString::number(year.NoOfPolicy);
    // 27.2.2023 ends the fifth year, 28.2.2023 and 28.2.2024 are the first and last days of the
    // sixth, and 29.2.2024 opens the seventh.
    EXPECT_EQ(policies.join(' '), "0 0 0 0 1 2 1");
}
