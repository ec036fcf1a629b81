/*
 * Checks the sum that stays insured after premiums stop, which is the sum assured in proportion to
 * the premiums paid, plus vested bonus. The tests cover when too little was paid or the result is
 * too small, and the forms that replace the proportion. Stopped sets the dates, and the value is
 * asked for at 15 years unless a test moves the date.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class PaidUpTest : public PlanTest {
protected:
    static BenefitArgs Stopped(QDate doc, int yearsPaid, int months = 0, Money sum = 1'00'000)
    {
        BenefitArgs args{Policy(30, 20, sum, "M", doc)};
        args.FUP = doc.addYears(yearsPaid).addMonths(months);
        args.AsOnDate = doc.addYears(15);
        return args;
    }
};

TEST_F(PaidUpTest, ProportionWithLeastValues)
{
    const TDMPlan plan(Traditional(12));
    // The proportion counts months: five and a half years are 66 of 240, and 50,000 x 66 / 240 =
    // 13,750. The least value depends on the sum, since 240 is refused for 1,600 while 135 passes
    // for 900. The policies of 1970 need just two years, but 40 for a sum of 400 is too little.
    const struct {
        QDate doc;
        int years, months;
        Money sum, value;
    } cases[] = {{{1980, 1, 1}, 2, 11, 50'000, 0}, {{1980, 1, 1}, 3, 0, 50'000, 7'500}, {{1980, 1, 1}, 5, 6, 50'000, 13'750},
                 {{1980, 1, 1}, 3, 0, 1'600, 0},    // 240 of them
                 {{1980, 1, 1}, 3, 0, 900, 135},   {{1974, 1, 1}, 3, 0, 1'000, 150},    {{1974, 1, 1}, 2, 6, 50'000, 0},
                 {{1970, 1, 1}, 2, 0, 1'000, 100}, {{1970, 1, 1}, 2, 0, 900, 90},       {{1970, 1, 1}, 2, 0, 400, 0}};
    for (const auto& c : cases)
        EXPECT_EQ(plan.CalcPaidUpValue(Stopped(c.doc, c.years, c.months, c.sum)), c.value) << c.doc.year() << ' ' << c.years << ' ' << c.sum;
}

TEST_F(PaidUpTest, ASinglePremiumKeepsTheWholeSum)
{
    BenefitArgs args = Stopped({2005, 6, 1}, 1);
    args.Mode = "P";
    args.PremiumPayingTerm = 1;
    // One premium pays for everything, yet nothing is acquired before the third anniversary.
    for (const auto& [years, value] : {std::pair(2, 0), {3, 1'00'000}, {15, 1'00'000}}) {
        args.AsOnDate = args.DOC.addYears(years);
        EXPECT_EQ(TDMPlan(Traditional(12)).CalcPaidUpValue(args), value) << years;
    }
}

TEST_F(PaidUpTest, AddsTheVestedBonus)
{
    // Five years of the starter tariff: 45 + 40 + 3 x 42.
    EXPECT_EQ(MakePlan(14)->CalcPaidUpValue(Stopped({2005, 6, 1}, 5)), 25'000 + 21'100);
}

TEST_F(PaidUpTest, FormsOfTheirOwn)
{
    const auto value = [&](auto change, BenefitArgs args) {
        PlanTraits traits = Traditional(12);
        // 60 ‰ of 1,00,000 is 6,000 a year, or 500 for each monthly instalment.
        traits.fixedRate = 60;
        traits.modeRebate = traits.sumRebate = {};
        change(traits);
        return TDMPlan(traits).CalcPaidUpValue(args);
    };
    const BenefitArgs args = Stopped({2005, 6, 1}, 1, 11);
    // Without least values the plan says how many years it takes, or a tenth of the instalments.
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp.leastValues = false; }, args), Money::MulDiv(1'00'000, 23, 240));
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp = {.leastValues = false, .leastYears = {{{}, 2}}}; }, args), 0);
    // A tenth of 240 instalments is 24: with 23 there is nothing, and exactly 24 give 1,00,000 x
    // 24 / 240.
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp = {.leastValues = false, .afterTenth = true}; }, args), 0);
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp = {.leastValues = false, .afterTenth = true}; }, Stopped({2005, 6, 1}, 2)), 10'000);
    // This form gives back the 23 instalments, although fewer than three years are paid.
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp.form = PaidUp::PremiumsPaid; }, args), 23 * 500);
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp.form = PaidUp::OnePremium; }, args), 500);
    EXPECT_EQ(value([](PlanTraits& t) { t.paidUp.form = PaidUp::None; }, Stopped({2005, 6, 1}, 5)), 0);
}

}
}
