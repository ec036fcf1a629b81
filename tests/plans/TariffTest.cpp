/*
 * Checks how tariff rows are read from a test database, on both engines, and how long they are
 * kept. Rows and PlanRow take key values and hand back typed rows, in which pairs of columns such
 * as ages and sums have become ranges. What was read is kept between calls, so a test that changes
 * a table by plain SQL after reading it must call ForgetTariff or Tell before the change shows. A
 * save through ApplyUpdatesInTransaction needs no such call.
 */
#include "plans/Tariff.h"
#include "core/ServiceTax.h"
#include "plans/premium/Commission.h"
#include "plans/units/FundPrice.h"
#include "platform/data/RecordSet.h"
#include "support/TestDatabase.h"

namespace plans {
namespace {

class TariffTest : public DatabaseTest {};
BOTH_ENGINES(TariffTest);

TEST_P(TariffTest, ReadsEveryTable)
{
    using namespace tariff;
    EXPECT_EQ(PlanRow(836).PlanNo, "836");
    EXPECT_EQ(PlanRow(836).MinSA, 2'00'000);
    EXPECT_TRUE(PlanRow(836).NearBirthday);
    // An unknown plan number gives a row with PlanInternalNo 0 and not an error.
    EXPECT_EQ(PlanRow(9'999).PlanInternalNo, 0);
    EXPECT_EQ(Rows<Mode>(14, QString("H")).size(), 1u);
    EXPECT_EQ(Rows<BasicPremium>(836, 16, 10, 8).front().Amount, 84.8);
    EXPECT_EQ(Rows<SurrenderGsv>(814, 12, 3).front().Rate, 30);
    EXPECT_EQ(Rows<SurrenderGsvBonus>(814, 12, 3).front().Rate, 18.6);
    EXPECT_EQ(Rows<RiderPremium>(814, 11, 20, 10, 10).front().Rate, 1.61);
    EXPECT_EQ(Rows<SurvivalBenefit>(73).front().Month, 48);
    const auto bonus = Rows<Bonus>("2", 0);
    EXPECT_EQ(bonus.front().Rate, 95);
    EXPECT_TRUE(std::ranges::is_sorted(bonus, {}, &Bonus::ValuationOn));
    EXPECT_FALSE(Rows<AnnuityOption>(145).empty());
    EXPECT_FALSE(Rows<PlanNAVReturn>(140).empty());
    EXPECT_FALSE(Rows<PlanDefaultValue>(14).empty());
    // These come with the insurer's full tariff.
    EXPECT_TRUE(Rows<BasicPremiumAnnuity>(189).empty());
    EXPECT_TRUE(Rows<AnnuityCashOption>(189).empty());
    EXPECT_TRUE(Rows<FinalAdditionalBonus>("14").empty());
    EXPECT_TRUE(Rows<IllustrationBonus>(14).empty());
    EXPECT_TRUE(Rows<Loyalty>(14).empty());
    EXPECT_TRUE(Rows<ChildRiderPremium>(0).empty());
    EXPECT_TRUE(Rows<Surrender>("1A").empty());
    EXPECT_TRUE(Rows<Mortality>(180).empty());
    EXPECT_TRUE(Rows<Revival>("Y").empty());
}

// Plans on two lives have tables of their own.
TEST_P(TariffTest, RatesOfTwoLives)
{
    db->Run("insert into BasicPremium114 (BasicPremiumInternalNo, PlanInternalNo, Term, PremiumPayingTerm, Age, ChildAgeFrom, ChildAgeTo, "
            "StartDate, EndDate, Amount, Class1) values (1, 114, 20, 15, 40, 5, 9, '1990-01-01', '9999-12-31', 52.5, 1.5)");
    // A row of this table names one sum, the one at which it begins. Reading has to end it where
    // the next begins: the row of 25,000 stops short of 50,000, while that of 50,000 is the last,
    // stays open and so holds 5,00,000.
    for (const int sum : {25'000, 50'000})
        db->Run("insert into BasicPremium135 (BasicPremium135InternalNo, ProposerAge, ChildAge, SumAssured, StartDate, EndDate, Amount) "
                "values (:sum, 35, 4, :sum, '1990-01-01', '9999-12-31', 700)",
                {{"sum", sum}});
    db->Run(
        "insert into TermRider (TermRiderInternalNo, PlanInternalNo, Term, MinimumAge, MaximumAge, TermRiderRate) values (1, 113, 12, 30, 34, 2.5)");
    const tariff::BasicPremium rate = Rows<tariff::BasicPremium>(114, 20, 15, 40).front();
    EXPECT_EQ(rate.Amount, 52.5);
    EXPECT_EQ(rate.DependantAge, (Years{5, 9}));
    // The key 35 is the proposer's age. The child's age is no key and comes back in DependantAge.
    const auto both = Rows<tariff::BasicPremium>(135, 0, 1, 35);
    ASSERT_EQ(both.size(), 2u);
    EXPECT_FALSE(both[0].SumAssured.Has(50'000));
    EXPECT_TRUE(both[1].SumAssured.Has(5'00'000));
    EXPECT_EQ(both[1].DependantAge, Only(4));
    EXPECT_EQ(Rows<tariff::TermRider>(113, 12).front().Age, (Years{30, 34}));
}

TEST_P(TariffTest, IsReadOnceAndAnewAfterASave)
{
    const auto rate = [] { return Rows<tariff::BasicPremium>(836, 16, 10, 8).front().Amount; };
    EXPECT_EQ(rate(), 84.8);
    // The count is taken after the first read, so a hundred repeats of the same key must leave it
    // as it is.
    const int reads = TariffReads();
    for (int i = 0; i < 100; ++i) rate();
    EXPECT_EQ(TariffReads(), reads);

    RecordSet set(*db, "select * from BasicPremium where PlanInternalNo = 836 and Age = 8", "BasicPremium");
    set.Open();
    set.At(0)["Amount"] = Money(90);
    // Saving the record set makes the tariff read the table again, hence 90 without a call to
    // ForgetTariff.
    db->ApplyUpdatesInTransaction({&set});
    EXPECT_EQ(rate(), 90);

    // The tariff doesn't learn of a change made by Run: 90 stays until ForgetTariff drops the kept
    // rows, and then 95 is read.
    db->Run("update BasicPremium set Amount = 95 where PlanInternalNo = 836");
    EXPECT_EQ(rate(), 90);
    ForgetTariff();
    EXPECT_EQ(rate(), 95);
}

TEST_P(TariffTest, SoIsTheTax)
{
    const auto tax = [] { return TaxOf(814).On({814, 1, 20, {2020, 1, 1}}); };
    EXPECT_EQ(tax(), 4.5);
    db->Run("update PlanServiceTax set Tax = 7");
    EXPECT_EQ(tax(), 4.5);
    // Naming the changed table is enough for the tax to be read again.
    db->Tell({"PlanServiceTax"});
    EXPECT_EQ(tax(), 7);
}

TEST_P(TariffTest, OpenEndsHoldEverything)
{
    // PremiumPaidTo and SumAssuredTo stay null, which must read as no upper limit. The lower end
    // still counts: 15 begins the band, so 14 lies outside.
    db->Run("insert into FinalAdditionalBonus (FinalAdditionalBonusInternalNo, FinalAdditionalBonusType, PremiumPaidFrom, SumAssuredFrom, Rate) "
            "values (1, 'X', 15, 50000, 20)");
    const tariff::FinalAdditionalBonus row = Rows<tariff::FinalAdditionalBonus>("X").front();
    EXPECT_TRUE(row.PremiumPaid.Has(99));
    EXPECT_FALSE(row.PremiumPaid.Has(14));
    EXPECT_TRUE(row.SumAssured.Has(99'00'00'000));
}

TEST_P(TariffTest, LatestPriceOfEachFund)
{
    // Fund 1 gets its prices out of order, on days 1, 3 and 2, so taking the row inserted last
    // would give 11 and not 12.25. The price of plan 802 is later still and must not get in.
    for (const auto& [plan, fund, day, nav] :
         {std::tuple{801, 1, 1, 10.5}, {801, 1, 3, 12.25}, {801, 1, 2, 11.0}, {801, 2, 2, 9.0}, {802, 1, 4, 30.0}})
        Put(*db, "InsurancePlanNAV", {{"PlanInternalNo", plan}, {"FundInternalNo", fund}, {"Date", QDate(2024, 1, day)}, {"NAV", nav}});
    const auto& prices = Rows<tariff::InsurancePlanNAV>(801);
    ASSERT_EQ(prices.size(), 2u);
    EXPECT_EQ(prices[0].NAV, 12.25);
    EXPECT_EQ(prices[0].Date, QDate(2024, 1, 3));
    EXPECT_EQ(prices[1].NAV, 9);
}

TEST_P(TariffTest, CommissionByModeTermAndYear)
{
    // Without the rows that are there already, an answer can come from these three bands alone.
    db->Run("delete from CommissionRate");
    int key = 0;
    for (const auto& [from, to, percent, bonus] : {std::tuple{1, 1, 25, 0.4}, {2, 3, 7, 0.0}, {4, 99, 5, 0.0}})
        Put(*db, "CommissionRate",
            {{"CommissionRateInternalNo", ++key},
             {"PlanInternalNo", 14},
             {"Mode", "Y"},
             {"FromTerm", 15},
             {"ToTerm", 99},
             {"FromPolicyYear", from},
             {"ToPolicyYear", to},
             {"Percentage", percent},
             {"BonusRate", bonus}});
    EXPECT_EQ(FindCommissionRate(14, "Y", 15, 1)->Percentage, 25);
    EXPECT_EQ(FindCommissionRate(14, "Y", 15, 1)->BonusRate, 0.4);
    // Year 3 is the upper end of the band 2 to 3, and both ends belong to it.
    EXPECT_EQ(FindCommissionRate(14, "Y", 15, 3)->Percentage, 7);
    // No row fits a term of 14, as the bands begin at 15, nor the mode H. The result is then
    // empty, so callers must test it before using it.
    EXPECT_FALSE(FindCommissionRate(14, "Y", 14, 1));
    EXPECT_FALSE(FindCommissionRate(14, "H", 15, 1));
}

TEST_P(TariffTest, FollowsTheOpenDatabase)
{
    // This comes before the test's first read of the row, since rows already kept would not show
    // it.
    db->Run("update BasicPremium set Amount = 50 where PlanInternalNo = 836");
    EXPECT_EQ(Rows<tariff::BasicPremium>(836, 16, 10, 8).front().Amount, 50);
    // Opening a second database must not leave the 50 kept from the first: its own table still
    // says 84.8.
    TestDatabase other(GetParam());
    EXPECT_EQ(Rows<tariff::BasicPremium>(836, 16, 10, 8).front().Amount, 84.8);
}

}
}
