/*
 * Checks the tax on premiums in two forms: the general rate by date, a fraction such as 0.18, and
 * the tariff of one plan, a percentage such as 4.5 read from PlanServiceTax. A tariff row applies
 * by date, policy year and premium paying term together.
 */
#include "core/ServiceTax.h"
#include "support/TestDatabase.h"

TEST(ServiceTax, RateByDate)
{
    // The dates sit on both sides of a change, since a new rate holds from its first day.
    EXPECT_EQ(GetServiceTaxRate({2007, 3, 31}), Money(0.1224));
    EXPECT_EQ(GetServiceTaxRate({2007, 4, 1}), Money(0.1236));
    EXPECT_EQ(GetServiceTaxRate({2009, 3, 1}), Money(0.103));
    EXPECT_EQ(GetServiceTaxRate({2015, 6, 1}), Money(0.14));
    EXPECT_EQ(GetServiceTaxRate({2017, 6, 30}), Money(0.15));
    EXPECT_EQ(GetServiceTaxRate({2017, 7, 1}), Money(0.18));
    EXPECT_EQ(GetServiceTaxRate({2025, 9, 21}), Money(0.18));
    EXPECT_EQ(GetServiceTaxRate({2025, 9, 22}), Money()) << "Life insurance carries no tax any more.";
}

class ServiceTaxOfPlan : public DatabaseTest {};
BOTH_ENGINES(ServiceTaxOfPlan);

TEST_P(ServiceTaxOfPlan, FromTheTariff)
{
    // The plan's own rows must go, or they could answer in place of the three below.
    db->Run("delete from PlanServiceTax where PlanInternalNo = 14");
    // Each row covers paying terms from 2 to 99, and an empty end date leaves it open.
    const auto add = [&](QDate from, QVariant to, int year, int lastYear, Money tax) {
        db->Run("insert into PlanServiceTax (PlanServiceTaxInternalNo, PlanInternalNo, StartDate, EndDate, FromDuration, ToDuration, "
                "FromPremiumPayingTerm, ToPremiumPayingTerm, Tax) values (:key, 14, :from, :to, :year, :lastYear, 2, 99, :tax)",
                {{"key", db->GetNextId("PlanServiceTax")},
                 {"from", from},
                 {"to", to},
                 {"year", year},
                 {"lastYear", lastYear},
                 {"tax", QVariant::fromValue(tax)}});
    };
    add({2014, 1, 1}, QDate(2017, 6, 30), 1, 99, 3.5);
    add({2017, 7, 1}, {}, 1, 1, 4.5);
    add({2017, 7, 1}, {}, 2, 99, 2.25);

    const PlanTariff tariff(*db, 14);
    const auto tax = [&](int year, int ppt, QDate date) { return tariff.On({14, year, ppt, date}); };
    EXPECT_EQ(tax(1, 20, {2017, 6, 30}), Money(3.5));
    EXPECT_EQ(tax(1, 20, {2031, 1, 1}), Money(4.5));
    EXPECT_EQ(tax(2, 20, {2017, 7, 1}), Money(2.25));
    // Both ends of the range belong to it; a term of 1 finds no row and is taxed at 0.
    for (const int ppt : {2, 99}) EXPECT_EQ(tax(1, ppt, {2017, 7, 1}), Money(4.5)) << ppt;
    EXPECT_EQ(tax(1, 1, {2017, 7, 1}), Money(0));
    EXPECT_EQ(tax(1, 20, {2013, 12, 31}), Money(0));

    // 4.5 % makes 10,450.418, which is rounded to the rupee. Without a rate the amount keeps its
    // paise, as the next line shows.
    EXPECT_EQ(tariff.Add({14, 1, 20, {2020, 1, 1}}, 10'000.4), Money(10'450));
    EXPECT_EQ(tariff.Add({14, 1, 1, {2020, 1, 1}}, 10'000.4), Money(10'000.4));
}
