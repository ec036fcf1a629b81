/*
 * Holds plans, picked by number, to worked amounts: premiums, objections, claims, payouts,
 * surrender values, loans, bonuses and rider limits. Most tests walk a table. After turns a sold
 * policy, the months since it began and sometimes the years paid into a policy or BenefitArgs; the
 * test then overrides single fields, such as loyalty, accident sum or FUP, and asks the plan from
 * MakePlan for its value. Where a result depends on stored policies or factor tables, rows are
 * added to the fixture's database before the value is asked for. Amounts are grouped the Indian
 * way, so 10'00'000 is one million.
 */
#include "plans/modules/RecentPlans.h"

namespace plans {
namespace {

// Rows stand in groups that differ in one input, to pin where a premium changes. Plan 809 charges
// 48 ‰ for 5,90,000, which is 28,320, but 47 ‰ for 6,00,000, so the larger sum costs less, 28,200.
// Plans 822 and 823 meet at 25,00,000: the first has no premium there, the second has none at
// 24,00,000. A 0 thus means that the plan can't be priced for that row, as with 834 at the age of
// 13.
TEST_F(RecentPlans, Premiums)
{
    const struct {
        // Given in the order plan, age, term, premium-paying term, mode and sum. Rows of plan 834
        // may add a seventh value, which changes its premium and the way it pays out.
        Sold sold;
        Money accident, premium;
    } cases[] = {
        {{815, 30, 20, 20, "Y", 10'00'000}, 10'00'000, 47'000},
        {{822, 30, 20, 20, "H", 10'00'000}, 0, 25'500},
        {{822, 30, 20, 20, "h", 10'00'000}, 0, 25'000},
        {{822, 30, 20, 20, "Y", 25'00'000}, 0, 0},
        {{823, 30, 20, 20, "Y", 25'00'000}, 0, 1'25'000},
        {{823, 30, 20, 20, "Y", 24'00'000}, 0, 0},
        {{827, 30, 20, 20, "Y", 1'50'000}, 1'00'000, 7'175},
        {{827, 30, 20, 20, "Y", 1'45'000}, 0, 7'105},
        {{843, 30, 20, 20, "H", 2'00'000}, 0, 4'800},
        {{844, 30, 20, 20, "Y", 3'00'000}, 0, 14'100},
        {{830, 30, 12, 8, "Y", 5'00'000}, 5'00'000, 24'950},
        {{833, 30, 20, 20, "Y", 2'00'000}, 2'00'000, 9'620},
        {{838, 30, 16, 16, "Y", 3'00'000}, 0, 14'250},
        {{817, 30, 15, 1, "P", 1'00'000}, 0, 3'200},
        {{846, 30, 12, 1, "P", 1'50'000}, 1'00'000, 6'160},
        {{807, 30, 15, 1, "P", 2'00'000}, 0, 9'200},
        {{807, 30, 15, 15, "Y", 5'00'000}, 5'00'000, 23'250},
        {{816, 30, 9, 1, "P", 75'000}, 0, 3'525},
        {{832, 5, 20, 20, "Y", 2'00'000}, 0, 9'400},
        {{834, 5, 20, 15, "Y", 1'00'000, 4}, 0, 6'375},
        {{834, 5, 20, 15, "Q", 1'00'000, 2}, 0, 1'540},
        {{834, 13, 20, 15, "Y", 1'00'000, 2}, 0, 0},
        {{841, 30, 16, 10, "Y", 2'00'000}, 2'00'000, 9'580},
        {{845, 30, 70, 15, "Y", 5'00'000}, 5'00'000, 24'675},
        {{847, 30, 14, 10, "Y", 2'00'00'000}, 0, 9'79'400},
        {{848, 30, 14, 10, "Y", 20'00'000}, 0, 97'940},
        {{809, 30, 10, 1, "P", 4'00'000}, 0, 19'200},
        {{809, 30, 10, 1, "P", 5'90'000}, 0, 28'320},
        {{809, 30, 10, 1, "P", 6'00'000}, 0, 28'200},
        {{808, 30, 10, 1, "P", 2'50'000}, 0, 25'000},
        {{813, 30, 10, 1, "P", 10'00'000}, 0, 1'00'000},
        {{831, 30, 12, 1, "P", 10'00'000}, 0, 97'000},
        {{837, 30, 15, 1, "P", 25'00'000}, 0, 2'40'000},
    };
    for (const auto& c : cases) {
        TPolicyDetail policy = After(c.sold, 0);
        // Sold has no place for accident cover, so it is set afterwards. It has to be there before
        // the premium is asked for, since it adds to the result.
        policy.AccidentAmount = c.accident;
        // A new one for each case keeps the lines of earlier cases out of the text that a failure
        // prints.
        Working working;
        EXPECT_EQ(MakePlan(c.sold.plan)->CalcPremiumWithWorking(policy, 0, working), c.premium)
            << c.sold.plan << ' ' << working.Lines().join('\n').toStdString();
    }
}

// Ages and sums lie on both sides of each plan's limits. An age limit can move with the
// premium-paying term: 830 takes 57 with eight years of premiums and answers 283 to 58, yet takes
// 62 with nine. Sums can be held to steps that widen: 843 accepts 1,45,000 but answers 302 to
// 1,55,000, and 846 accepts 2,95,000 but answers 295 to 3,10,000. The numbers are particular to a
// plan, so the same one needn't stand for the same limit elsewhere.
TEST_F(RecentPlans, Objections)
{
    const struct {
        Sold sold;
        // Message numbers in the order in which the plan raises them, so moving a check within a
        // plan can break a case. An empty text means that the policy is accepted.
        const char* messages;
    } cases[] = {
        {{815, 17, 20, 20, "Y", 1'02'500}, "111,261"},
        {{822, 55, 20, 20, "Y", 6'00'000}, ""},
        {{822, 56, 20, 20, "Y", 25'00'000}, "129,261"},
        {{822, 17, 20, 20, "Y", 5'00'000}, "274,261"},
        {{823, 60, 20, 20, "Y", 25'50'000}, "69"},
        {{823, 61, 20, 20, "Y", 24'00'000}, "128,146"},
        {{827, 8, 20, 20, "Y", 1'00'000}, ""},
        {{827, 7, 20, 20, "Y", 70'000}, "42,226"},
        {{827, 30, 20, 20, "Y", 2'05'000}, "275"},
        {{827, 30, 20, 20, "Y", 1'02'500}, "111"},
        {{843, 30, 20, 20, "Y", 1'45'000}, ""},
        {{843, 30, 20, 20, "Y", 1'55'000}, "302"},
        {{844, 30, 20, 20, "Y", 3'10'000}, "303"},
        {{830, 57, 12, 8, "Y", 5'00'000}, ""},
        {{830, 58, 12, 8, "Y", 5'05'000}, "8,283"},
        {{830, 62, 12, 9, "Y", 5'00'000}, ""},
        {{830, 17, 16, 9, "Y", 2'00'000}, "282,261"},
        {{833, 50, 20, 20, "Y", 2'00'000}, ""},
        {{833, 51, 20, 20, "Y", 2'05'000}, "8,77"},
        {{833, 17, 20, 20, "Y", 2'00'000}, "261"},
        {{838, 11, 16, 16, "Y", 1'40'000}, "180,258"},
        {{817, 30, 15, 1, "P", 1'02'500}, "111"},
        {{817, 0, 15, 1, "P", 1'00'000}, "270"},
        {{846, 30, 12, 1, "P", 2'95'000}, ""},
        {{846, 30, 12, 1, "P", 3'10'000}, "295"},
        {{816, 14, 9, 1, "P", 32'500}, "111,183"},
        {{816, 30, 9, 1, "P", 30'000}, "272"},
        {{841, 30, 16, 10, "Y", 5'20'000}, "296"},
        {{841, 30, 16, 10, "Y", 1'10'000}, "295"},
        {{845, 0, 99, 25, "Y", 2'10'000}, "114,270"},
        {{847, 30, 14, 10, "Y", 95'00'000}, "315"},
        {{847, 56, 14, 10, "Y", 1'02'50'000}, "111,261"},
        {{848, 7, 14, 10, "Y", 10'50'000}, "69,226"},
        {{809, 30, 10, 1, "P", 2'05'000}, "8"},
        {{808, 30, 10, 1, "P", 1'52'000}, "111"},
        {{832, 5, 20, 20, "Y", 1'05'000}, "8"},
        {{834, 5, 20, 15, "Y", 95'000}, ""},
        {{834, 5, 20, 15, "Y", 1'05'000}, "287"},
        {{813, 30, 10, 1, "P", 2'50'000}, "268"},
        {{831, 30, 12, 1, "P", 3'00'000}, "285"},
        {{837, 30, 15, 1, "P", 4'00'000}, "293"},
    };
    for (const auto& c : cases) {
        TPolicyDetail policy = After(c.sold, 0);
        // The same premium for all cases, whatever the plan would charge, so that differences
        // between them come from the sold terms alone.
        policy.Premium = 50'000;
        EXPECT_EQ(Join(MakePlan(c.sold.plan)->ValidatePolicy(policy)), c.messages) << c.sold.plan << ' ' << c.sold.age << ' ' << c.sold.sum;
    }
}

// Pairs of months mark the edges of cover. Plan 838 pays 2,00,000 after 59 months and 2,50,000
// after 60. For a child whose risk hasn't started, the premiums come back instead: 834 returns two
// of 6,375 after 18 months, 12,750, and 1,25,000 from month 24. Loyalty counts from the sixth year
// in plan 827, so month 87, in the eighth, adds three years of 10 ‰ on 2,00,000, or 6,000. Paid up
// after four of twenty premiums, it gives 40,000 and 4,000 of loyalty.
TEST_F(RecentPlans, OnDeath)
{
    const struct {
        Sold sold;
        int months;
        Money accident, claim;
        // Basis and rate go into BenefitArgs together. The rows without loyalty leave both at
        // these defaults, an empty basis and a rate of 0.
        const char* basis = "";
        Money loyalty{};
        // Years of premiums paid. 99 is longer than the premium-paying terms in the table, so
        // those rows are of policies that were kept up; a smaller number makes the policy paid up
        // or lapsed.
        int paid = 99;
    } cases[] = {
        {{815, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 3'50'000},
        {{815, 30, 20, 20, "Y", 2'00'000}, 240, 1'00'000, 2'00'000},    // covered for life
        {{815, 30, 20, 20, "Y", 2'00'000}, 840, 0, 0},                  // up to the age of 100
        {{822, 30, 20, 20, "Y", 6'00'000}, 87, 0, 6'00'000},
        {{822, 30, 20, 20, "Y", 6'00'000}, 87, 0, 0, "", 0, 4},
        {{827, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 3'06'000, "Y", 10},
        {{827, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 44'000, "Y", 10, 4},    // paid up
        {{843, 30, 20, 20, "Y", 2'00'000}, 47, 0, 2'00'000, "Y", 10},
        {{844, 30, 20, 20, "Y", 2'00'000}, 87, 0, 2'26'000, "Y", 10},
        {{833, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 1'00'000},
        {{838, 30, 16, 16, "Y", 2'00'000}, 59, 0, 2'00'000},
        {{838, 30, 16, 16, "Y", 2'00'000}, 60, 0, 2'50'000},
        {{838, 30, 16, 16, "Y", 2'00'000}, 180, 0, 4'00'000},
        {{830, 30, 12, 8, "Y", 5'00'000}, 10, 0, 6'25'000},
        {{841, 30, 16, 10, "Y", 2'00'000}, 100, 0, 2'00'000},
        {{841, 30, 16, 10, "Y", 2'00'000}, 276, 0, 1'00'000},    // half the sum up to the year before the cover's end
        {{841, 30, 16, 10, "Y", 2'00'000}, 277, 0, 0},
        {{847, 30, 14, 10, "Y", 1'00'00'000}, 75, 0, 1'61'00'000},              // 125 %, and seven years of additions
        {{848, 30, 14, 10, "Y", 10'00'000}, 75, 0, 16'10'000},                  // 125 % and seven years of additions
        {{848, 30, 14, 10, "Y", 10'00'000}, 100, 0, 8'75'000, "", 0, 5},        // half of it and five years
        {{848, 30, 14, 10, "Y", 10'00'000}, 100, 0, 1'75'000, "", 0, 1},        // lapsed: a tenth and one year
        {{827, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 4'000, "Y", 10, 2},    // lapsed: the loyalty alone
        {{843, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 4'000, "Y", 10, 2},
        {{844, 30, 20, 20, "Y", 2'00'000}, 87, 1'00'000, 4'000, "Y", 10, 2},
        {{845, 30, 70, 15, "Y", 5'00'000}, 75, 1'00'000, 7'82'000},
        {{845, 6, 70, 15, "Y", 5'00'000}, 23, 1'00'000, 47'750},
        {{846, 30, 12, 1, "P", 1'50'000}, 87, 0, 1'56'000, "Y", 10},
        {{831, 30, 12, 1, "P", 10'00'000}, 59, 0, 10'00'000, "N", 10},
        {{831, 30, 12, 1, "P", 10'00'000}, 87, 0, 10'06'000, "N", 10},
        {{837, 5, 15, 1, "P", 10'00'000}, 35, 0, 97'000, "N", 10},
        {{813, 30, 10, 1, "P", 10'00'000}, 87, 0, 10'14'000, "M", 100},
        {{808, 30, 10, 1, "P", 2'50'000}, 119, 0, 2'50'000, "S", 10},
        {{809, 30, 10, 1, "P", 2'00'000}, 107, 0, 2'00'000, "S", 10},
        {{809, 30, 10, 1, "P", 2'00'000}, 108, 0, 2'02'000, "S", 10},
        {{807, 30, 15, 15, "Y", 2'00'000}, 87, 1'00'000, 3'00'000},
        {{817, 6, 15, 1, "P", 1'00'000}, 23, 0, 3'200},
        {{817, 6, 15, 1, "P", 1'00'000}, 24, 0, 1'00'000},
        {{832, 3, 20, 20, "Y", 2'00'000}, 12, 0, 18'800},
        {{832, 3, 20, 20, "Y", 2'00'000}, 24, 0, 2'00'000},
        {{834, 5, 20, 15, "Y", 1'00'000}, 18, 0, 12'750},
        {{834, 5, 20, 15, "Y", 1'00'000}, 24, 0, 1'25'000},
        {{834, 5, 20, 15, "Y", 1'00'000}, 120, 0, 41'666.6667, "", 0, 5},    // a third
        {{834, 5, 20, 15, "Y", 1'00'000}, 120, 0, 16'666.6667, "", 0, 2},    // lapsed: two of fifteen parts
    };
    for (const auto& c : cases) {
        BenefitArgs args = After(c.sold, c.months, c.paid);
        args.AccidentAmount = c.accident;
        args.LoyaltyBasis = c.basis;
        args.LoyaltyRate = c.loyalty;
        EXPECT_EQ(MakePlan(c.sold.plan)->CalcDeathClaimValue(args), c.claim) << c.sold.plan << " after " << c.months;
    }
    // No loyalty rate is given here. The 5,000 above the sum assured comes from the illustration
    // at 8 % alone.
    BenefitArgs loyal = After({816, 30, 12, 1, "P", 1'00'000}, 60);
    loyal.IllustrationBasis = Assumptions::At8Percent;
    EXPECT_EQ(MakePlan(816)->CalcDeathClaimValue(loyal), 1'05'000);
    // Two of twenty premiums keep a tenth of 2,00,000, which is 20,000. The bonus is reckoned on
    // the full sum for those two years: 40 ‰ of 2,00,000 is 8,000, twice.
    BenefitArgs lapsed = After({832, 5, 20, 20, "Y", 2'00'000}, 120, 2);
    lapsed.BonusRate = 40;
    EXPECT_EQ(MakePlan(832)->CalcDeathClaimValue(lapsed), 20'000 + 16'000) << "its share, and the bonus of the two years that were paid";
}

// A payout belongs to its date: 841 gives 30,000 after 48 months and nothing after 49. Plan 815
// pays at 240 months and once more at 840. At maturity, parts add up: 847 gives 40,00,000 of its
// sum, 52,50,000 of additions for ten years of premiums and nine years of loyalty at 1,00,000,
// together 1,01,50,000. Paid-up policies get a share or nothing. In plan 845, five of fifteen
// premiums leave 2,00,000 of 6,00,000, which still pays, but 1,91,667 of 5,75,000, which doesn't.
TEST_F(RecentPlans, Payouts)
{
    const struct {
        Sold sold;
        int months;
        Money value;
        const char* basis = "";
        Money loyalty{};
        // Used as in the claims above: 99 means kept up, and lower numbers are the years of
        // premiums after which the policy stopped.
        int paid = 99;
    } cases[] = {
        {{815, 30, 20, 20, "Y", 2'00'000}, 240, 2'00'000},
        {{815, 30, 20, 20, "Y", 2'00'000}, 241, 0},
        {{815, 30, 20, 20, "Y", 2'00'000}, 840, 2'00'000},
        {{822, 30, 20, 20, "Y", 6'00'000}, 240, 0},
        {{827, 30, 20, 20, "Y", 2'00'000}, 240, 2'30'000, "Y", 10},
        {{841, 30, 16, 10, "Y", 2'00'000}, 48, 30'000},
        {{841, 30, 16, 10, "Y", 2'00'000}, 49, 0},
        {{841, 30, 16, 10, "Y", 2'00'000}, 96, 0, "", 0, 4},
        {{841, 30, 16, 10, "Y", 2'00'000}, 192, 1'12'000, "S", 10},
        {{841, 30, 24, 15, "Y", 2'00'000}, 240, 24'000},
        {{847, 30, 14, 10, "Y", 1'00'00'000}, 120, 30'00'000},
        {{847, 30, 14, 10, "Y", 1'00'00'000}, 144, 15'00'000, "", 0, 5},
        {{847, 30, 14, 10, "Y", 1'00'00'000}, 168, 1'01'50'000, "Y", 10},
        {{848, 30, 14, 10, "Y", 10'00'000}, 144, 3'00'000},
        {{845, 30, 70, 15, "Y", 5'00'000}, 168, 0},
        {{845, 30, 70, 15, "Y", 5'00'000}, 180, 40'000},
        {{845, 30, 70, 15, "Y", 5'00'000}, 181, 0},
        {{845, 30, 70, 15, "Y", 6'00'000}, 180, 16'000, "", 0, 5},    // 8 % of a paid-up sum of 2,00,000
        {{845, 30, 70, 15, "Y", 5'75'000}, 180, 0, "", 0, 5},
        {{845, 30, 70, 15, "Y", 20'00'000}, 180, 0, "", 0, 2},    // lapsed
        {{845, 30, 70, 15, "Y", 5'00'000}, 828, 40'000},
        {{845, 31, 70, 15, "Y", 5'00'000}, 828, 40'000},      // born a year earlier than the insurer believes
        {{845, 30, 70, 15, "Y", 5'00'000}, 840, 8'90'000},    // with 15 years of 52 ‰
        {{848, 30, 14, 10, "Y", 10'00'000}, 168, 9'25'000},
        {{848, 30, 14, 10, "Y", 10'00'000}, 168, 0, "", 0, 1},
        {{832, 5, 20, 20, "Y", 2'00'000}, 156, 40'000},
        {{832, 5, 20, 20, "Y", 2'00'000}, 167, 40'000},    // still 18
        {{832, 5, 20, 20, "Y", 2'00'000}, 168, 0},
        {{832, 5, 20, 20, "Y", 2'00'000}, 180, 0, "", 0, 10},
        {{832, 5, 20, 20, "Y", 2'00'000}, 240, 80'000},
        {{834, 5, 20, 15, "Y", 1'00'000, 4}, 180, 15'000},
        {{834, 5, 20, 15, "Y", 1'00'000, 4}, 240, 25'000},
        {{834, 5, 20, 15, "Y", 1'00'000, 2}, 179, 0},
        {{834, 5, 20, 15, "Y", 1'00'000, 2}, 239, 5'000},
        {{834, 5, 20, 15, "Y", 1'00'000, 3}, 240, 50'000},
        {{834, 5, 20, 15, "Y", 1'50'000, 4}, 180, 0, "", 0, 5},
        {{834, 5, 20, 15, "Y", 1'50'000, 4}, 240, 50'000, "", 0, 5},    // the paid-up sum isn't lost at maturity
        {{834, 5, 20, 15, "Y", 1'00'000, 1}, 180, 0},
        {{834, 5, 20, 15, "Y", 1'00'000, 1}, 240, 1'00'000},
        {{816, 30, 12, 1, "P", 1'00'000}, 36, 15'000},
        {{816, 30, 10, 1, "P", 1'00'000}, 36, 0},    // not a term of the plan
        {{841, 30, 18, 10, "Y", 2'00'000}, 216, 0},
        {{816, 30, 12, 1, "P", 1'00'000}, 144, 5'800, "S", 10},
        {{831, 30, 12, 1, "P", 10'00'000}, 144, 2'14'000, "N", 10},
        {{831, 30, 12, 1, "P", 10'00'000}, 145, 0, "N", 10},
        {{837, 30, 15, 1, "P", 10'00'000}, 180, 2'20'000, "N", 10},
        {{813, 30, 10, 1, "P", 10'00'000}, 120, 2'27'000, "M", 100},
        {{808, 30, 10, 1, "P", 5'00'000}, 120, 52'015, "M", 10},
        {{809, 30, 10, 1, "P", 2'00'000}, 120, 2'02'000, "S", 10},
        {{809, 30, 10, 1, "P", 2'00'000}, 121, 2'02'000, "S", 10},
        {{846, 30, 12, 1, "P", 1'50'000}, 144, 1'60'500, "Y", 10},
    };
    for (const auto& c : cases) {
        BenefitArgs args = After(c.sold, c.months, c.paid);
        args.LoyaltyBasis = c.basis;
        args.LoyaltyRate = c.loyalty;
        EXPECT_EQ(MakePlan(c.sold.plan)->CalcMaturityValue(args), c.value) << c.sold.plan << " after " << c.months;
    }
    // FUP six months after the start leaves one half-yearly premium paid out of the twenty of ten
    // years. The payout of 30,00,000 shrinks to a twentieth, 1,50,000.
    BenefitArgs lapsed = After({847, 30, 14, 10, "H", 1'00'00'000}, 120);
    lapsed.FUP = lapsed.DOC.addMonths(6);
    EXPECT_EQ(MakePlan(847)->CalcMaturityValue(lapsed), 1'50'000) << "one premium of twenty";
    // Taken two years later, with 24 months of interest, beside the one that is due then.
    BenefitArgs later = After({832, 5, 20, 20, "Y", 2'00'000}, 156);
    // The payout falls due on this very day, when the child is 18, but as it is postponed nothing
    // is paid now. Without this entry the result would be 40,000, as in the table.
    later.SBPostpones = {{later.AsOnDate, 13, 2}};
    EXPECT_EQ(MakePlan(832)->CalcMaturityValue(later), 0);
    // The day moves on and FUP has to follow it; otherwise the policy would be two years behind
    // with its premiums and lose the payouts of one kept up. The total is 40,000 due now, 40,000
    // postponed and 4,320 of interest.
    later.AsOnDate = later.AsOnDate.addYears(2);
    later.FUP = later.AsOnDate.addYears(1);
    EXPECT_EQ(MakePlan(832)->CalcMaturityValue(later), 84'320);
    // A payout that waits to be drawn is taken off all the same: 14 of 20 premiums, less 40,000.
    later.AsOnDate = later.DOC.addMonths(162);
    later.FUP = later.DOC.addYears(14);
    EXPECT_EQ(MakePlan(832)->CalcPaidUpValue(later), 1'00'000);
}

// Single-premium plans such as 813 and 808 give back 70 % of the premium in the first year and 90
// % later: 70,000 of 1,00,000 after 11 months, 22,500 of 25,000 after 12. Loans are a share of the
// surrender value, taken to the nearest 250, so 90 % of 73,050 is 65,745 and is lent as 65,750. A
// loan may start later than the surrender value: 837 is worth 67,900 after two months as after
// three, but lends from the third.
TEST_F(RecentPlans, SurrendersAndLoans)
{
    const struct {
        Sold sold;
        int months;
        Money surrender, loan;
    } cases[] = {
        {{846, 30, 12, 1, "P", 1'50'000}, 11, 73'050, 65'750},         // 48.7 % of the sum assured; 90 % of that
        {{846, 30, 12, 1, "P", 1'50'000}, 136, 1'37'610, 1'23'750},    // 91.74 % until maturity
        {{846, 30, 12, 1, "P", 1'50'000}, 2, 3'675, 0},
        {{831, 46, 12, 1, "P", 10'00'000}, 15, 87'300, 35'000},
        {{837, 46, 15, 1, "P", 10'00'000}, 2, 67'900, 0},
        {{837, 46, 15, 1, "P", 10'00'000}, 3, 67'900, 23'750},
        {{816, 30, 12, 1, "P", 1'00'000}, 12, 4'332, 2'500},
        {{816, 30, 12, 1, "P", 1'00'000}, 36, 4'032, 2'500},
        {{817, 30, 15, 1, "P", 3'00'000}, 11, 4'200, 0},
        {{817, 30, 15, 1, "P", 3'00'000}, 12, 5'400, 3'000},
        {{841, 30, 16, 10, "Y", 2'00'000}, 60, 29'485, 26'500},
        {{813, 30, 10, 1, "P", 10'00'000}, 11, 70'000, 42'000},
        {{809, 30, 10, 1, "P", 4'00'000}, 12, 17'280, 12'000},
        {{808, 30, 10, 1, "P", 2'50'000}, 12, 22'500, 15'750},
        {{807, 30, 15, 15, "Y", 2'00'000}, 48, 11'280, 10'250},
    };
    for (const auto& c : cases) {
        const auto plan = MakePlan(c.sold.plan);
        const BenefitArgs args = After(c.sold, c.months);
        EXPECT_EQ(plan->CalcSurrenderValue(args), c.surrender) << c.sold.plan << " after " << c.months;
        EXPECT_EQ(plan->CalcLoanAmount(args), c.loan) << c.sold.plan << " after " << c.months;
    }
    // Once its premiums have ended, half of the 40,000 paid every year covers the interest of 9.5 %.
    EXPECT_EQ(MakePlan(845)->CalcLoanAmount(After({845, 30, 70, 15, "Y", 5'00'000}, 185)), 2'10'500);
}

// Paid for six years and a half: 13 of 20 premiums, 33,25,000 of additions, and loyalty for two years, of which a surrender gets one.
TEST_F(RecentPlans, Plan847IsSurrendered)
{
    // Gives the plan's row a factor table, and the next statement the one factor it needs, before
    // the plan is made. The row says 1, while the factor is stored under 1A.
    db->Run("update InsurancePlan set SurrenderTable = '1' where PlanInternalNo = 847");
    AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t14\t6.5\t50"});
    const auto plan = MakePlan(847);
    BenefitArgs args = After({847, 30, 14, 10, "H", 1'00'00'000}, 75);
    // Moves FUP to 78 months, three past the day of the surrender, which makes it thirteen
    // half-yearly premiums. The paid-up sum and the additions both follow from this date, so it
    // has to be set before either is asked for.
    args.FUP = args.DOC.addMonths(78);
    args.LoyaltyRate = 10;
    args.LoyaltyBasis = "Y";
    // Thirteen twentieths of 1,00,00,000 are 65,00,000. The additions are 50 ‰ for five years,
    // 25,00,000, and 55 ‰ for one and a half, 8,25,000. Loyalty is 1,00,000 for each of two years.
    EXPECT_EQ(plan->CalcPaidUpValue(args), 65'00'000 + 33'25'000 + 2'00'000);
    Working working;
    EXPECT_EQ(plan->CalcSpecialSurrenderValue(args, working), 50'12'500);
    // Compared as whole strings, so wording, spacing, decimals and order all count. The factor
    // applies to the paid-up sum with additions, not to the loyalty, which is added in full: half
    // of 98,25,000 is 49,12,500, and 1,00,000 more gives the result.
    EXPECT_EQ(working.Lines(),
              (QStringList{"Surr.Value Factor :50.00", "PaidUp Value :6500000.00", "GA Amount :3325000.00", "PaidUp Value + GA (A):9825000.00",
                           "Loyalty Addition :100000.00", "Survival Benefit Paid + Due :0.00",
                           "SSV ((A * Factor) + Loyalty - Survival Benefit) = (9825000.00 * 0.50000) + 100000.00 - 0.00 = 5012500.00", Separator}));
    EXPECT_EQ(plan->CalcLoanAmount(args), 45'11'250) << "90 % of it, the half year included";

    // Leaves out the year that has only begun. Although the date passed below is seven years after
    // the start, six whole years count: 25,00,000 for five and 5,50,000 for the sixth.
    args.NoInterimBonus = true;
    EXPECT_EQ(plan->CalcGuaranteedAddition(args, args.DOC.addYears(7)), 30'50'000) << "for a loan's guaranteed value, the years gone";
}

// Follows one rider through what its holder already has: riders on the policy in hand, policies
// stored in the database, and a stored policy that is itself being looked at. The stored rows
// build up from step to step, so the order of the statements matters for the expected limits.
TEST_F(RecentPlans, Plan847LimitsItsAccidentRider)
{
    const auto plan = MakePlan(847);
    TPolicyDetail policy = After({847, 30, 14, 10, "Y", 1'00'00'000}, 0);
    TRider rider{.HolderInternalNo = 1, .RiderInternalNo = 6};
    // With 90,00,000 of the same rider in hand, 10,00,000 are left of a limit of 1,00,00,000. The
    // list is emptied afterwards so that what follows depends on stored policies alone.
    policy.RidersInHand = {{.HolderInternalNo = 1, .RiderInternalNo = 6, .RiderSumAssured = 90'00'000}};
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 10'00'000);
    policy.RidersInHand.clear();
    AddPolicy(814, "S", 1'95'00'000);
    AddPolicy(814, "I", 1'95'00'000);
    // After the two policies 5,00,000 are left, and that sum passes with 0. One step above it,
    // 5,05,000 gets 238, and more than the plan's own 1,00,00,000 gets 97. The other two sums fail
    // for being too small or off the step.
    for (const auto& [sum, message] : {std::pair(15'000, 2), {1'00'05'000, 97}, {5'05'000, 238}, {22'500, 111}, {5'00'000, 0}}) {
        rider.RiderSumAssured = sum;
        EXPECT_EQ(plan->CheckRiderSA(policy, rider), message) << sum;
    }
    // The last policy stored is the one that used up the limit. With its key on the copy it is
    // left out, and the full 1,00,00,000 comes back; the first one, stored with S, therefore never
    // counted.
    TPolicyDetail stored = policy;
    stored.StoredKey = db->Int("select max(PolicyPropInternalNo) from PolicyProposal");
    EXPECT_EQ(plan->GetRiderMaxSA(stored, rider), 1'00'00'000) << "it doesn't count beside itself";
    AddPolicy(847, "I", 0);
    const QString reduced = db->Value("select max(PolicyPropInternalNo) from PolicyProposal").toString();
    AddRows("PolicyProposalRider",
            {"PolicyPropInternalNo\tPolicyProposalRiderInternalNo\tRiderInternalNo\tHolderInternalNo\tSumAssured\tTerm\tPremiumPayingTerm\tPremium",
             reduced + "\t1\t6\t1\t9900000\t14\t10\t0"});
    // Counted in full, the stored rider of 99,00,000 would leave 1,00,000 of the plan's
    // 1,00,00,000. The limit stays at the 5,00,000 that was left before, which shows that the
    // later conversion is taken into account.
    SellOn(*db, reduced.toInt(), {{"SumAssured", 99'00'000}}, {2024, 1, 1});
    EXPECT_EQ(plan->GetRiderMaxSA(policy, rider), 5'00'000) << "of another rider, a conversion has left 1,00,000";
    // The oldest age for rider 11 falls as the term grows, from 55 for 14 years to 45 for 20. Each
    // pair is tried at that age and one year above it. For 15 and 11, which isn't a pair of the
    // plan, an oldest age of 0 means that one year is already refused.
    for (const auto& [term, ppt, oldest] : {std::tuple(14, 10, 55), {16, 12, 51}, {18, 14, 48}, {20, 16, 45}, {15, 11, 0}}) {
        const auto isTooOld = [&](int age) {
            const TPolicyDetail lives = After({847, age, term, ppt, "Y", 1'00'00'000}, 0);
            TRider cover{.HolderInternalNo = 1, .RiderInternalNo = 11};
            // The rider carries its holder's birth date itself, so it has to be copied from the
            // policy for the age to count.
            cover.HolderBirthDate = lives.HolderBirthDate;
            return std::ranges::count(plan->ValidateRider(lives, cover), 280) > 0;
        };
        EXPECT_TRUE(!isTooOld(oldest) && isTooOld(oldest + 1)) << term;
    }
}

// Seventeen years in, premiums have ended two years ago, and the two rates part. The plan knows a
// later rate of 26, but the accrued bonus leaves those years out until the arguments carry it.
// Then two years at 26 ‰ of 5,00,000 add 26,000. A rate of 40 in the arguments replaces the plan's
// 52: fifteen years make 3,00,000, and 26,000 on top.
TEST_F(RecentPlans, BonusOfPlan845)
{
    const auto plan = MakePlan(845);
    BenefitArgs args = After({845, 30, 70, 15, "Y", 5'00'000}, 17 * 12);
    EXPECT_EQ(plan->GetBonusRate(args), 52);
    EXPECT_EQ(plan->GetBonusRateAfterPPT(args), 26);
    EXPECT_EQ(plan->CalcAccruedBonus(args, args.AsOnDate), 3'90'000);    // 15 years of 52 ‰
    args.BonusRateAfterPPT = 26;
    EXPECT_EQ(plan->CalcAccruedBonus(args, args.AsOnDate), 4'16'000);
    args.BonusRate = 40;
    EXPECT_EQ(plan->CalcAccruedBonus(args, args.AsOnDate), 3'26'000);
}

// What others hold reduces what a plan may still give, but how depends on both plans. 847 shares
// 2,00,00,000 with plan 814, so 1,50,00,000 held there leaves 50,00,000, while 95,00,000 held in
// 847 itself leaves 5,00,000. The remainder is cut to a step: 1,00,00,000 less 12,34,567 is
// 87,65,433, and 846 allows 87,60,000. Holding more than the limit gives 0, not a negative sum.
TEST_F(RecentPlans, AccidentCover)
{
    const struct {
        int plan, other;
        Money held, allowed;
    } cases[] = {{846, 814, 12'34'567, 87'60'000},   {848, 814, 90'00'000, 10'00'000}, {848, 847, 1'95'00'000, 5'00'000}, {848, 814, 1'20'00'000, 0},
                 {847, 814, 1'50'00'000, 50'00'000}, {847, 814, 2'10'00'000, 0},       {847, 847, 95'00'000, 5'00'000}};
    for (const auto& c : cases)
        EXPECT_EQ(MakePlan(c.plan)->GetMaxAccidentSA(After({c.plan, 30, 14, 10, "Y", 1'00'00'000}, 0), {{c.other, c.held}}), c.allowed)
            << c.plan << " with " << c.held << " of " << c.other;
    // The same limit for a rider on the policy itself. With 99,95,000 in hand 5,000 are left,
    // which 848 still grants and 845 doesn't.
    for (const auto& [plan, inHand, allowed] :
         {std::tuple(845, 95'00'000, 5'00'000), {845, 99'95'000, 0}, {848, 99'95'000, 5'000}, {848, 1'20'00'000, 0}}) {
        TPolicyDetail policy = After({plan, 30, 14, 10, "Y", 20'00'000}, 0);
        policy.RidersInHand = {{.HolderInternalNo = 1, .RiderInternalNo = 6, .RiderSumAssured = inHand}};
        EXPECT_EQ(MakePlan(plan)->GetRiderMaxSA(policy, {1, 6}), allowed) << plan << " with " << inHand;
    }
}

// Checks a rider against both its own term and sum and the policy it goes with. Rider 11 on plan
// 848 passes at 45 with a term of 20 and is refused with 280 at 46. It is also refused at 30 when
// the policy's term and premium-paying term, 15 and 11, aren't a pair that the plan offers. As
// with policies, messages are expected in the order they are raised, so the last row but one pins
// four of them.
TEST_F(RecentPlans, Riders)
{
    const struct {
        int plan, rider, age, term, ppt, riderTerm, riderPpt;
        Money sum;
        const char* messages;
    } cases[] = {{845, 11, 30, 70, 20, 35, 20, 1'25'000, ""},          {845, 11, 51, 49, 20, 24, 20, 1'25'000, "309"},
                 {845, 11, 30, 70, 20, 20, 20, 1'30'000, "311,80"},    {845, 6, 30, 70, 20, 20, 20, 15'000, "8"},
                 {830, 11, 58, 12, 8, 12, 8, 1'00'000, "284"},         {848, 12, 56, 14, 10, 14, 10, 1'30'000, "320,318"},
                 {833, 11, 30, 20, 20, 20, 20, 1'00'000, ""},          {830, 11, 30, 15, 8, 15, 8, 1'00'000, "284"},
                 {848, 11, 45, 20, 16, 20, 16, 1'00'000, ""},          {848, 11, 46, 20, 16, 20, 16, 1'00'000, "280"},
                 {848, 11, 30, 15, 11, 15, 11, 1'00'000, "280"},       {848, 6, 30, 14, 10, 10, 10, 4'000, "2"},
                 {845, 6, 51, 49, 20, 15, 15, 9'999, "309,310,256,2"}, {848, 12, 30, 14, 10, 8, 10, 1'00'000, "297"}};
    for (const auto& c : cases) {
        const TPolicyDetail policy = After({c.plan, c.age, c.term, c.ppt, "Y", 20'00'000}, 0);
        // The fields go in by position here, with a premium of 0; the birth date has to be the
        // policy's, because the age limits are tested on it.
        const TRider rider{1, c.rider, c.riderTerm, c.riderPpt, c.sum, 0, policy.HolderBirthDate, "M"};
        EXPECT_EQ(Join(MakePlan(c.plan)->ValidateRider(policy, rider)), c.messages) << c.plan << ' ' << c.rider << ' ' << c.age;
    }
    // The term is 35 years at most and ends at 75 at the latest: 35 for an age of 30, 30 for 45
    // and 15 for 60.
    for (const auto& [age, term] : {std::pair(30, 35), {45, 30}, {60, 15}}) {
        const TPolicyDetail policy = After({845, age, 100 - age, 15, "Y", 20'00'000}, 0);
        EXPECT_EQ(MakePlan(845)->GetRiderDefaultTerm(policy, {.RiderInternalNo = 11, .HolderBirthDate = policy.HolderBirthDate}), term);
    }
    // Premiums of a child up to twelve may be waived, by a proposer up to 55.
    for (const auto& [child, proposer, ppt] : {std::tuple(12, 50, 13), {13, 50, 0}, {5, 56, 0}, {5, 17, 0}, {5, 51, 0}}) {
        // Premiums run until the child is 25, so a child of 12 gives 13 years. The proposer of 51
        // is refused with 20 years of premiums ahead, which would last to the age of 71, although
        // 51 is below the limit of 55.
        TPolicyDetail policy = After({832, child, 25 - child, 25 - child, "Y", 2'00'000}, 0);
        policy.ProposerBirthDate = policy.DOC.addYears(-proposer);
        EXPECT_EQ(MakePlan(832)->GetRiderDefaultTerm(policy, {.RiderInternalNo = 2, .HolderBirthDate = policy.HolderBirthDate}), ppt)
            << child << ' ' << proposer;
    }
}

}
}
