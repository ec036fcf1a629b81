/*
 * Checks a family of linked plans side by side, mostly with tables of cases that name the plan,
 * the policy and the expected result. Args builds a policy from the months since its start and the
 * months paid for, and Until gives the span over which its fund is projected. The tests go from
 * limits on premiums, ages and sums to the units bought and charged for, and then to what is paid
 * on death, maturity, surrender, loan or withdrawal. With a price of 10, units turn into rupees by
 * a factor of ten, which keeps the figures easy to follow by hand.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

// Plans 801, 804, 805, 806, 811 and 835.
class LinkedPlansTest : public PlanTest {
protected:
    LinkedPlansTest()
    {
        QStringList deaths{"PlanInternalNo\tAge\tYlyPremium"};
        // Plans 804 and 805 get no rows of their own, yet the tests expect them to charge for life
        // cover at the same 1.2. Ages outside 30 to 50 have no row, so a projection needs a holder
        // within them.
        for (const int plan : {180, 801, 811, 835})
            for (int age = 30; age <= 50; ++age) deaths.append(QString("%1\t%2\t1.2").arg(plan).arg(age));
        AddRows("Mortality", deaths);
    }

    using TermAndPpt = std::pair<int, int>;
    // At a price of 10 on 1 June 2011, when the tax is 10.3 %.
    static BenefitArgs Args(int monthsOn, int monthsPaid, const QString& mode, Money premium, Money sum, TermAndPpt years = {10, 10},
                            QDate doc = {2011, 6, 1})
    {
        BenefitArgs args{Policy(30, years.first, sum, mode, doc)};
        // A single premium has a paying term of one year, whatever the caller gives in years.
        args.PremiumPayingTerm = mode == "P" ? 1 : years.second;
        args.AsOnDate = doc.addMonths(monthsOn);
        args.FUP = doc.addMonths(monthsPaid);
        args.Premium = premium;
        args.FundInternalNo = 10;
        args.NAV = 10;
        return args;
    }
    // The span ends at AsOnDate, so args must have its final date before this is called. With no
    // months on, only the first day is projected.
    static Growth Until(const BenefitArgs& args, Money yearly = 8) { return {yearly, args.DOC, args.AsOnDate}; }
};

TEST_F(LinkedPlansTest, CheckPremiums)
{
    // Limits on a year's premium apply to all its instalments together: in plan 804, 8,500 by mode
    // E comes to 1,02,000 and gets the same 210 as 1,01,000 paid yearly. 119 is the answer to a
    // premium that lies within the limits but between the permitted steps. 0 means that the
    // premium is accepted.
    const struct {
        int plan;
        const char* mode;
        Money premium;
        int message;
    } cases[] = {{801, "P", 39'000, 184}, {801, "P", 40'500, 119}, {801, "Q", 4'000, 149},  {801, "Q", 4'500, 119},    {801, "E", 1'500, 204},
                 {801, "E", 2'200, 205},  {801, "Y", 20'000, 0},   {804, "P", 29'999, 193}, {804, "P", 30'500, 119},   {804, "E", 1'400, 209},
                 {804, "E", 1'250, 190},  {804, "E", 8'500, 210},  {804, "Y", 14'000, 231}, {804, "Y", 1'01'000, 210}, {804, "H", 8'000, 0},
                 {805, "Y", 7'000, 0},    {805, "Y", 6'000, 218},  {805, "Y", 15'000, 219}, {805, "Y", 7'500, 119},    {805, "E", 550, 224},
                 {805, "E", 600, 0},      {806, "Y", 14'000, 225}, {806, "H", 8'250, 119},  {806, "E", 1'200, 209},    {806, "Q", 4'000, 0},
                 {811, "Y", 15'000, 0},   {811, "Y", 14'000, 267}, {811, "E", 8'000, 0},    {811, "E", 8'250, 267},    {811, "H", 10'500, 0},
                 {811, "H", 9'750, 119},  {835, "Y", 19'000, 288}, {835, "Y", 19'500, 119}, {835, "E", 2'900, 209},    {835, "H", 13'000, 0},
                 {804, "E", 8'600, 210},  {802, "P", 29'000, 193}, {802, "P", 29'500, 119}};
    for (const auto& c : cases) EXPECT_EQ(MakePlan(c.plan)->CheckMode(Args(0, 0, c.mode, c.premium, 0)), c.message) << c.plan << c.mode << c.premium;
}

TEST_F(LinkedPlansTest, CheckAgesAndSums)
{
    // Limits on the sum are multiples of the premium and fall with age. In plan 801 a yearly
    // 20,000 allows ten times as much, 2,00,000, at 50 but only five times, 1,00,000, at 51. A
    // single 40,000 allows 2,00,000 at 40, 1,00,000 at 50 and 50,000 at 51. The messages are
    // compared as one string, so their order counts too.
    const struct {
        int plan, age;
        const char* mode;
        Money premium, sum;
        const char* messages;
    } cases[] = {
        {801, 9, "Y", 20'000, 1'00'000, "201"},     {801, 66, "Y", 20'000, 1'00'000, "201"},   {801, 30, "Y", 20'000, 95'000, "202"},
        {801, 50, "Y", 20'000, 2'05'000, "203"},    {801, 51, "Y", 20'000, 1'05'000, "203"},   {801, 40, "P", 40'000, 2'05'000, "176"},
        {801, 50, "P", 40'000, 1'05'000, "177"},    {801, 51, "P", 40'000, 51'000, "178,111"}, {801, 30, "P", 40'000, 45'000, "137"},
        {804, 7, "Y", 15'000, 1'50'000, "226"},     {804, 66, "Y", 15'000, 1'05'000, "227"},   {804, 44, "Y", 15'000, 1'45'000, "222"},
        {804, 44, "Y", 15'000, 3'05'000, "229"},    {804, 45, "Y", 15'000, 1'00'000, "228"},   {804, 45, "Y", 15'000, 1'55'000, "230"},
        {804, 45, "P", 30'000, 33'000, "111"},      {804, 44, "P", 30'000, 35'000, "137"},     {804, 56, "P", 30'000, 40'000, "178"},
        {805, 10, "Y", 10'000, 1'00'000, "220"},    {805, 51, "Y", 10'000, 1'00'000, "77"},    {805, 35, "Y", 10'000, 2'01'000, "223"},
        {805, 36, "Y", 10'000, 1'40'000, ""},       {805, 36, "Y", 10'000, 99'000, "222"},     {806, 7, "Y", 15'000, 1'50'000, "226"},
        {806, 61, "Y", 15'000, 1'50'000, "146"},    {806, 46, "Y", 15'000, 1'51'000, "221"},   {811, 17, "Y", 15'000, 1'50'000, "261"},
        {811, 51, "Y", 14'000, 1'50'000, "77,267"}, {835, 30, "Y", 20'000, 2'05'000, "290,8"}, {835, 51, "Y", 20'000, 1'90'000, "290,77,222"},
        {835, 30, "Y", 20'000, 2'10'000, "290,133"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Args(0, 0, c.mode, c.premium, c.sum);
        policy.HolderBirthDate = policy.DOC.addYears(-c.age);
        EXPECT_EQ(Join(MakePlan(c.plan)->ValidatePolicy(policy)), c.messages) << c.plan << ' ' << c.age << c.mode << c.sum;
    }
    // Age in whole years cannot tell this child from one a little older, so the birth date is set
    // in days.
    TPolicyDetail baby = Args(0, 0, "Y", 20'000, 2'00'000, {10, 10}, {2016, 6, 1});
    baby.HolderBirthDate = baby.DOC.addDays(-89);
    EXPECT_EQ(Join(MakePlan(835)->GetPlanMessage(baby)), "270");
    EXPECT_THROW(MakePlan(835)->CheckEntryAge(baby), DatabaseError);
}

TEST_F(LinkedPlansTest, FindTheSumForAPremium)
{
    // The premium found may differ from the one wanted, and the sum belongs to the one found. In
    // plan 804 at 45, 9,000 by mode E becomes 8,250, or 99,000 a year. Seven times that is
    // 6,93,000, which goes up to 6,95,000. A yearly 2,00,000 at 44 is cut to 1,00,000, with ten
    // times as much for the sum.
    const struct {
        int plan, age;
        const char* mode;
        Money wanted, premium, sum;
    } cases[] = {{801, 30, "P", 45'500, 45'000, 60'000},  {801, 30, "E", 1'800, 2'000, 1'20'000},   {801, 30, "Q", 4'500, 5'000, 1'00'000},
                 {804, 30, "P", 35'000, 40'000, 50'000},  {804, 45, "P", 45'500, 45'000, 50'000},   {804, 44, "Y", 2'00'000, 1'00'000, 10'00'000},
                 {804, 45, "E", 9'000, 8'250, 6'95'000},  {805, 30, "E", 650, 600, 72'000},         {805, 30, "Y", 9'500, 9'000, 90'000},
                 {806, 30, "H", 7'000, 8'000, 1'60'000},  {811, 30, "H", 10'750, 10'500, 2'10'000}, {835, 30, "Y", 20'900, 20'000, 2'00'000},
                 {835, 30, "H", 13'900, 13'000, 2'60'000}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Args(0, 0, c.mode, c.wanted, 0);
        policy.HolderBirthDate = policy.DOC.addYears(-c.age);
        const Found found = MakePlan(c.plan)->CalcSAFromPremium(policy, c.wanted, true);
        EXPECT_EQ(found.achieved, c.premium) << c.plan << c.mode << c.wanted;
        EXPECT_EQ(found.value, c.sum) << c.plan << c.mode << c.wanted;
    }
}

TEST_F(LinkedPlansTest, OfferTerms)
{
    // First and count are both 0 where no term is offered. Otherwise the count shows where the
    // list stops: plan 835 at 42 has nine terms from 10, which year by year reach 18 and so end at
    // 60. At 50 only the term of 10 is left.
    const struct {
        int plan, age, first, count;
    } cases[] = {{801, 30, 8, 1},  {804, 8, 10, 1}, {804, 7, 0, 0},   {804, 66, 0, 0},  {805, 52, 5, 1},  {805, 11, 7, 1}, {806, 8, 10, 6},
                 {806, 56, 10, 5}, {806, 61, 0, 0}, {811, 45, 10, 6}, {835, 8, 10, 11}, {835, 42, 10, 9}, {835, 50, 10, 1}};
    for (const auto& c : cases) {
        const std::vector<int> terms = MakePlan(c.plan)->GetTermList(c.age, {2016, 6, 1});
        EXPECT_EQ(int(terms.size()), c.count) << c.plan << ' ' << c.age;
        EXPECT_EQ(terms.empty() ? 0 : terms.front(), c.first) << c.plan << ' ' << c.age;
    }
    EXPECT_EQ(MakePlan(801)->GetPPTList(30, 8, {2011, 6, 1}), (std::vector{1, 3}));
    EXPECT_EQ(MakePlan(804)->GetPPTList(30, 10, {2011, 6, 1}), (std::vector{1, 5}));
}

TEST_F(LinkedPlansTest, AllocatePremiums)
{
    // The rate follows the policy's yearly premium, not the 10,000 that is paid in. In plan 801 a
    // half-yearly 2,01,000 makes 4,02,000 a year and earns 88.5 %, while the same amount paid
    // yearly earns 88.25 %. Plan 835 takes the tax out of the premium at once: 100 - 7.5 * 1.103
    // is 91.7275.
    const struct {
        int plan, year;
        const char* mode;
        Money premium, percent;
    } cases[] = {{801, 0, "P", 4'00'000, 95},   {801, 0, "P", 4'01'000, 95.5},  {801, 0, "Y", 2'00'000, 88}, {801, 0, "Y", 2'01'000, 88.25},
                 {801, 0, "H", 2'01'000, 88.5}, {801, 0, "Y", 7'01'000, 88.75}, {801, 1, "Y", 20'000, 97.5}, {804, 0, "Y", 20'000, 94},
                 {804, 1, "Y", 20'000, 95.5},   {804, 0, "P", 40'000, 96.7},    {805, 0, "Y", 10'000, 72.5}, {805, 2, "Y", 10'000, 92.5},
                 {806, 3, "Y", 15'000, 95},     {811, 0, "Y", 20'000, 92.5},    {811, 5, "Y", 20'000, 97},   {835, 0, "Y", 20'000, 91.7275}};
    for (const auto& c : cases) {
        const BenefitArgs args = Args(0, 0, c.mode, c.premium, 0);
        // At a price of 10, a payment of 10,000 buys ten units for each per cent allocated.
        EXPECT_EQ(MakePlan(c.plan)->CalcUnitsAllocated(args, {args.DOC.addYears(c.year), 10'000}), 10 * c.percent) << c.plan << c.mode << c.premium;
    }
    EXPECT_EQ(MakePlan(806)->CalcUnitsAllocated(Args(0, 0, "Y", 15'000, 0), {{2011, 6, 1}, 10'000, true}), 975);
}

// Units after the first month, by hand: what the premium buys, less the tax on the rest of it, less the month's charges.
TEST_F(LinkedPlansTest, ChargeTheFirstMonth)
{
    // In plan 801, 88 % of 30,000 buys 2,640 units. Tax on the other 3,600 is 370.80, or 37.08
    // units. The charges of 81.25 are 89.62 with tax, or 8.962 units. Plans 804 and 835 charge for
    // life on the sum less the fund, after the other charges: in 804 that is 2,72,066, and 1.2 per
    // thousand for a month gives 27.2066.
    const struct {
        int plan;
        Money premium, sum, accident, units;
        QDate doc;
    } cases[] = {// 2640 - 37.08; 6.25 accident, 15 life, 60 administration
                 {801, 30'000, 1'50'000, 1'50'000, 2593.958, {2011, 6, 1}},
                 // 2820 - 18.54; 30, 12.50 accident, 9.338 guarantee, 21.011 fund, 27.2066 life
                 {804, 30'000, 3'00'000, 3'00'000, 2790.424, {2011, 6, 1}},
                 // 725; 10 life
                 {805, 10'000, 1'00'000, 0, 723.897, {2011, 6, 1}},
                 // 1850 - 15.45; 50, 7.644 fund, 20 life
                 {811, 20'000, 2'00'000, 0, 1825.986, {2011, 6, 1}},
                 // 1827.5 with a tax of 15 %; 70, 6.6667 accident, 10.66 fund, 18.1825 life
                 {835, 20'000, 2'00'000, 2'00'000, 1815.366, {2016, 6, 1}}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(0, 120, "Y", c.premium, c.sum, {10, 10}, c.doc);
        args.AccidentAmount = c.accident;
        EXPECT_EQ(MakePlan(c.plan)->ProjectUnits(args, Until(args)), c.units) << c.plan;
    }
}

TEST_F(LinkedPlansTest, ChargeForAdministration)
{
    // Charges rise by 3 % a year once they have started afresh: plan 801 takes 60 a month at
    // first, then 25, then 25.75, which make 720, 300 and 309. Some plans round on the way: in
    // 804, 30 becomes 30.9 and is taken as 31, so the year costs 372.
    const struct {
        int plan, year;
        const char* mode;
        Money premium, charge;    // of twelve months
    } cases[] = {{801, 0, "Y", 20'000, 720}, {801, 1, "Y", 20'000, 300},    {801, 2, "Y", 20'000, 309}, {804, 1, "Y", 20'000, 372},
                 {805, 0, "Y", 10'000, 0},   {811, 4, "Y", 20'000, 540.24}, {811, 5, "Y", 20'000, 420}, {811, 6, "Y", 20'000, 432},
                 {835, 0, "H", 13'000, 874}, {835, 0, "E", 3'000, 882},     {835, 1, "Y", 20'000, 600}, {835, 2, "Y", 20'000, 618},
                 {835, 5, "Y", 20'000, 626}, {835, 6, "Y", 20'000, 645}};
    for (const auto& c : cases) {
        const BenefitArgs args = Args(0, 120, c.mode, c.premium, 0);
        EXPECT_EQ(MakePlan(c.plan)->GetUnitCharge(args, 6, {args.DOC.addYears(c.year)}), c.charge) << c.plan << c.mode << c.year;
    }
}

TEST_F(LinkedPlansTest, PayOnDeath)
{
    // Plan 801 adds fund, sum and accident cover, 30,000 + 3,00,000 + 50,000, but pays nothing
    // once the units are gone. Plan 805 still pays the sum then. Plan 804 pays the larger of fund
    // and sum, plus the accident cover. Plan 811 goes by its premiums and not by the 3,00,000
    // passed in: ten of 20,000 make 2,00,000, and twelve make 2,40,000, to which 5 % is added.
    const struct {
        int plan, months, paid;
        TermAndPpt years;
        const char* mode;
        Money premium, units, claim;
    } cases[] = {{801, 95, 36, {8, 3}, "Y", 30'000, 3'000, 3'80'000},    // fund, sum and accident cover
                 {801, 95, 36, {8, 3}, "Y", 30'000, 0, 0},
                 {801, 108, 36, {8, 3}, "Y", 30'000, 3'000, 3'00'000},    // for two years after the end
                 {801, 120, 36, {8, 3}, "Y", 30'000, 3'000, 0},
                 {804, 95, 60, {10, 5}, "Y", 30'000, 3'000, 3'50'000},    // the larger of both, all premiums paid
                 {804, 95, 60, {10, 5}, "Y", 30'000, 50'000, 5'50'000},
                 {804, 50, 36, {10, 5}, "Y", 30'000, 3'000, 0},          // lapsed in the first five years
                 {805, 30, 36, {7, 7}, "Y", 10'000, 3'000, 3'30'000},    // no accident cover
                 {805, 30, 36, {7, 7}, "Y", 10'000, 0, 3'00'000},
                 {805, 37, 36, {7, 7}, "Y", 10'000, 3'000, 30'000},
                 {811, 30, 36, {20, 20}, "Y", 20'000, 3'000, 2'00'000},
                 {811, 132, 144, {20, 20}, "Y", 20'000, 3'000, 2'52'000},    // twelve premiums and 5 %
                 {811, 11, 6, {20, 20}, "H", 12'000, 3'000, 27'500},
                 {835, 30, 36, {10, 10}, "Y", 20'000, 3'000, 3'50'000},
                 {835, 14, 12, {10, 10}, "Y", 20'000, 3'000, 28'500}};    // lapsed: 7.5 % of 20,000 less
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, c.mode, c.premium, 3'00'000, c.years);
        args.AccidentAmount = 50'000;
        args.Units = c.units;
        // The lapsed case is then two months and five days behind with its premium.
        if (c.plan == 835) args.AsOnDate = args.AsOnDate.addDays(5);
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ' ' << c.months << ' ' << c.units;
    }
    BenefitArgs child = Args(11, 12, "Y", 20'000, 2'00'000);
    child.Units = 1'500;
    // Cover begins after two years or on the anniversary at which the child is 8, whichever is
    // earlier. At eleven months the children of 5 and 7 therefore get only their fund, 1,500 units
    // at 10.
    for (const auto& [age, years] : {std::pair(5, 2), {7, 1}, {8, 0}}) {
        child.HolderBirthDate = child.DOC.addYears(-age);
        EXPECT_EQ(MakePlan(835)->GetBonusCalcDate(child), child.DOC.addYears(years)) << age;
        EXPECT_EQ(MakePlan(835)->CalcDeathClaimValue(child), age < 8 ? 15'000 : 2'00'000) << age;
    }
}

TEST_F(LinkedPlansTest, PayTheBestOfTheFirstPrices)
{
    BenefitArgs args = Args(96, 36, "Y", 30'000, 1'50'000, {8, 3});
    args.Units = 1'000;
    args.NAV = 12;
    EXPECT_EQ(MakePlan(801)->CalcMaturityValue(args), 12'000);
    // The prices are dated from January 2012 to January 2019. The 16 comes in the eighth policy
    // year and does not count, so 15 is the best, and it also beats the 12 of the last day.
    for (int year = 2012; const int price : {10, 12, 15, 11, 9, 13, 14, 16}) args.NAVHistory.push_back({{year++, 1, 1}, price});
    EXPECT_EQ(MakePlan(801)->CalcMaturityValue(args), 15'000);
}

TEST_F(LinkedPlansTest, Surrender)
{
    // Nothing is paid before the lock-in ends, after three years in plan 801 and five in 804 and
    // 835. A policy discontinued earlier loses a charge, and the rest earns interest until then:
    // 29,000 * 1.04 * 1.04 * 1.04 is 32,621.056, and at 3.5 % it is 32,152.8184.
    const struct {
        int plan, months, paid;
        TermAndPpt years;
        const char* mode;
        Money value;    // of 30,000
    } cases[] = {{801, 35, 36, {8, 3}, "Y", 0},
                 {801, 36, 36, {8, 3}, "Y", 30'000},
                 {801, 36, 12, {8, 3}, "Y", 30'000},
                 {804, 59, 60, {10, 5}, "Y", 0},
                 {804, 60, 60, {10, 5}, "Y", 30'000},
                 {804, 72, 60, {10, 5}, "Y", 30'000},
                 {805, 1, 12, {7, 7}, "Y", 30'000},
                 {805, 60, 12, {7, 7}, "Y", 30'000},
                 {805, 84, 84, {7, 7}, "Y", 0},
                 {811, 60, 60, {10, 10}, "Y", 30'000},
                 {835, 60, 24, {10, 10}, "Y", 32'621.056},     // 1,000 less, then three times 4 % more
                 {835, 60, 11, {10, 10}, "E", 32'990.0114},    // 1,800 less. It was discontinued after the first anniversary, and four are left.
                 {804, 60, 24, {10, 5}, "Y", 32'152.8184},     // or 3.5 %
                 {804, 61, 24, {10, 5}, "Y", 0}};              // paid out
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, c.mode, 20'000, 2'00'000, c.years);
        args.Units = 3'000;
        EXPECT_EQ(MakePlan(c.plan)->CalcSurrenderValue(args), c.value) << c.plan << ' ' << c.months << ' ' << c.paid;
    }
}

// A month's grace counts for 30 days at least, then 30 more.
TEST_F(LinkedPlansTest, Plan811IsDiscontinuedLate)
{
    // From 10 March a month is 31 days and ends on 10 April, and 30 more lead to 10 May. From 1
    // February a month has only 28 days, so 30 are counted, to 3 March, and 30 more lead to 2
    // April.
    for (const auto& [fup, last] : {std::pair(QDate(2013, 3, 10), QDate(2013, 5, 10)), {{2013, 2, 1}, {2013, 4, 2}}}) {
        BenefitArgs args = Args(0, 0, "Y", 20'000, 2'00'000);
        args.FUP = fup;
        EXPECT_FALSE(MakePlan(811)->IsPastLockIn(args, last));
        EXPECT_TRUE(MakePlan(811)->IsPastLockIn(args, last.addDays(1)));
    }
}

// Premiums that stop within two years leave the cover, and its charge, for another year; later ones end both at once.
TEST_F(LinkedPlansTest, Plan805KeepsItsCoverForAYear)
{
    const auto plan = MakePlan(805);
    // The fund is projected without growth of its own, so a difference between two dates comes
    // from charges and from the 5 % after premiums stop.
    const auto units = [&](int months, int paid) {
        const BenefitArgs args = Args(months, paid, "Y", 10'000, 1'00'000, {7, 7});
        return plan->ProjectUnits(args, Until(args, 0));
    };
    // Two months at 5 % a year take the price from 10 to about 10.08, and 11.03 divided by that is
    // 1.094 units.
    EXPECT_EQ(units(14, 12) - units(15, 12), 1.094) << "11.03 at a price that grows by 5 % since premiums stopped";
    EXPECT_EQ(units(26, 12), units(40, 12)) << "discontinued";
    EXPECT_EQ(units(38, 36), units(39, 36));
    BenefitArgs args = Args(0, 18, "H", 5'000, 1'00'000, {7, 7});
    EXPECT_FALSE(plan->IsPastLockIn(args, args.DOC.addMonths(30)));
    EXPECT_TRUE(plan->IsPastLockIn(args, args.DOC.addMonths(31)));
    // A year after the unpaid due date would be month 30, but the end is not before three years.
    // With premiums paid for four years, that extra year leads to the fifth anniversary.
    EXPECT_EQ(plan->GetLockInEndDate(args, args.DOC.addMonths(31)), args.DOC.addYears(3));
    args.FUP = args.DOC.addYears(4);
    EXPECT_EQ(plan->GetLockInEndDate(args, args.DOC.addMonths(61)), args.DOC.addYears(5));
}

TEST_F(LinkedPlansTest, LendOnTheFund)
{
    // A loan is 60 % of the fund of 30,000. It needs a full year in force, premiums that have not
    // lapsed and a policy that has not reached its end at 84 months.
    for (const auto& [months, paid, loan] : {std::tuple(11, 12, 0), {12, 12, 18'000}, {30, 6, 0}, {83, 84, 18'000}, {84, 84, 0}}) {
        BenefitArgs args = Args(months, paid, "H", 5'000, 1'00'000, {7, 7});
        args.Units = 3'000;
        EXPECT_EQ(MakePlan(805)->CalcLoanAmount(args), loan) << months << ' ' << paid;
    }
}

TEST_F(LinkedPlansTest, AllowWithdrawals)
{
    const struct {
        int plan, months, paid;
        TermAndPpt years;
        const char* mode;
        Money premium;
        // Gives the amount expected from the surrender value on that day. No value means that
        // withdrawals are not open at all, which differs from the 0 of plan 805. Plan 801 has to
        // keep one yearly premium, or a quarter of a single one. Plan 835 keeps three premiums at
        // 60 months, half of the value at 84 and a quarter at 156.
        std::optional<Money> (*allowed)(Money value);
    } cases[] = {
        {801, 35, 36, {8, 3}, "Y", 30'000, [](Money) { return std::optional<Money>(); }},
        {801, 40, 36, {8, 3}, "Y", 30'000, [](Money value) { return std::optional(value - 30'000); }},
        {801, 40, 0, {8, 1}, "P", 1'00'000, [](Money value) { return std::optional(value - 25'000); }},
        {804, 59, 60, {10, 5}, "Y", 30'000, [](Money) { return std::optional<Money>(); }},
        {804, 72, 60, {10, 5}, "Y", 30'000, [](Money value) { return std::optional(value - 30'000); }},
        {805, 72, 72, {7, 7}, "Y", 10'000, [](Money) { return std::optional<Money>(0); }},
        {835, 84, 84, {20, 20}, "Y", 20'000, [](Money value) { return std::optional(value / 2); }},
        {835, 60, 60, {20, 20}, "Y", 20'000, [](Money value) { return std::optional(value - 60'000); }},
        {835, 156, 156, {20, 20}, "Y", 20'000, [](Money value) { return std::optional(value - value / 4); }},
    };
    for (const auto& c : cases) {
        const auto plan = MakePlan(c.plan);
        BenefitArgs args = Args(c.months, c.paid, c.mode, c.premium, 2'00'000, c.years);
        BenefitArgs then = args;
        const Growth growth = Until(args, 0);
        // The units go into a copy, as args must stay as it was: GetWithdrawableAmount is given
        // the same policy and growth and has to arrive at the same fund by itself.
        then.Units = plan->ProjectUnits(args, growth);
        then.NAV = plan->ProjectPrice(args, growth);
        EXPECT_EQ(plan->GetWithdrawableAmount(args, growth), c.allowed(plan->CalcSurrenderValue(then))) << c.plan << ' ' << c.months;
    }
    // Each costs 100 with tax in plan 835: 11.03 units at 10.
    BenefitArgs args = Args(7, 12, "Y", 20'000, 0);
    const Money before = MakePlan(835)->ProjectUnits(args, Until(args));
    args.Withdrawals = {{args.AsOnDate, 1'000}};
    // The withdrawal itself takes 100 units and its cost of 110.30 another 11.03. Both are sold at
    // 10, so the yearly 8 % has not moved the price after seven months.
    EXPECT_EQ(before - MakePlan(835)->ProjectUnits(args, Until(args)), 111.03);
}

}
}
