/*
 * Follows plan 802 from the proposal to the last payment: account, lapse, surrender, death,
 * maturity, withdrawals, loans, and the checks on premium and sum. Args makes a policy by the
 * months it has run and the months paid, and Until gives the growth up to its valuation date. Some
 * tests let ProjectUnits and ProjectPrice build the fund. Others set Units and NAV themselves,
 * mostly to 3,125 at 16, so that the fund is exactly 50,000. The last tests cover what is offered
 * at entry and the names, prices and returns of the funds.
 */
#include "plans/PlanTest.h"
#include "platform/system/Tr.h"

namespace plans {
namespace {

class UnitLinkedTest : public PlanTest {
protected:
    UnitLinkedTest()
    {
        // A year costs 1.2 per thousand at 30, then 0.1 more each year; critical illness 2 and as much more.
        QStringList deaths{"PlanInternalNo\tAge\tYlyPremium"}, illness{"RiderInternalNo\tPlanInternalNo\tAge\tRate"};
        for (int age = 30; age <= 50; ++age) {
            deaths.append(QString("180\t%1\t%2").arg(age).arg(1.2 + (age - 30) / 10.0));
            illness.append(QString("3\t180\t%1\t%2").arg(age).arg(2 + (age - 30) / 10.0));
        }
        // The rates stand under plan 180, and plan 802 is charged by them: it has no rows of its
        // own here.
        AddRows("Mortality", deaths);
        AddRows("RiderPremium", illness);
    }

    // 30,000 a year in the balanced fund, at a price of 10 on 1 June 2011 and 8 % a year.
    static BenefitArgs Args(int monthsOn, int monthsPaid, const QString& mode = "Y", Money premium = 30'000)
    {
        // The sum of 3,30,000 is eleven yearly premiums of 30,000, the least that the plan accepts
        // for this policy.
        BenefitArgs args{Policy(30, 10, 3'30'000, mode, {2011, 6, 1})};
        args.AsOnDate = args.DOC.addMonths(monthsOn);
        args.FUP = args.DOC.addMonths(monthsPaid);
        args.Premium = premium;
        args.FundInternalNo = 2;
        args.NAV = 10;
        return args;
    }
    // The dates are read when this is called, so AsOnDate must be set before and not after.
    static Growth Until(const BenefitArgs& args, Money yearly = 8) { return {yearly, args.DOC, args.AsOnDate}; }
    const std::unique_ptr<TDMPlan> plan = MakePlan(802);
};

// Worked out by hand. The first month: 92.5 % of 30,000 buy 2,775 units, the tax of 10.3 % on the other 2,250 cancels 23.175. Then 30.00 for
// administration, 13.75 for accident, 16.6667 for illness, 16.052 for the fund and 30.2561 for a risk of 3,02,561.35 cost 117.7175 with tax.
TEST_F(UnitLinkedTest, Plan802KeepsAnAccount)
{
    BenefitArgs args = Args(0, 36);
    args.AccidentAmount = 3'30'000;
    args.Riders = {{.RiderInternalNo = 3, .RiderTerm = 10, .RiderSumAssured = 1'00'000}};
    const struct {
        int months;
        Money units, value;
    } cases[] = {{0, 2740.053, 27400.53},    {1, 2728.287, 27282.87},    {2, 2716.528, 27165.28},
                 {12, 5222.817, 56406.4236}, {24, 7499.705, 87476.5591}, {36, 9587.018, 120768.6244}};
    for (const auto& c : cases) {
        // The units change every month but the price on anniversaries alone: months 1 and 2 are
        // still valued at 10, month 12 at 10.8 and month 24 at 11.664. In month 36 the first
        // unpaid premium is counted too.
        args.AsOnDate = args.DOC.addMonths(c.months);
        const Money units = plan->ProjectUnits(args, Until(args)), price = plan->ProjectPrice(args, Until(args));
        EXPECT_EQ(units, c.units) << c.months;
        EXPECT_EQ(units * price, c.value) << c.months;
    }
}

// The premium on the first unpaid date still counts. 61 days later the policy is discontinued and nothing is charged any more.
TEST_F(UnitLinkedTest, Plan802StopsTheAccountOfADiscontinuedPolicy)
{
    // Month 25 has the final figure already, since the charge of 1 July 2013 is the last one. The
    // next monthly date, 1 August, is the 61st day.
    for (const int months : {25, 26, 27, 60, 120}) {
        const BenefitArgs args = Args(months, 24);
        EXPECT_EQ(plan->ProjectUnits(args, Until(args)), 7570.229) << months;
    }
    BenefitArgs args = Args(12, 12);
    // 40,000 is more than the first premium of 30,000 can have left by month 7. The account ends
    // there and stays at 0, although month 12 is a premium date again.
    args.Withdrawals = {{args.DOC.addMonths(7), 40'000}};
    EXPECT_EQ(plan->ProjectUnits(args, Until(args)), 0) << "more taken than there was";
    args = Args(12, 12);
    // With a price of 0 no units can be worked out, and the answer has to be 0 rather than a
    // division by it.
    args.NAV = 0;
    EXPECT_EQ(plan->ProjectUnits(args, Until(args, 0)), 0);
}

TEST_F(UnitLinkedTest, Plan802LocksDiscontinuedFundsIn)
{
    // The days of grace are 60, or 45 for mode E: from 1 June they end on 31 July and 16 July, and
    // the policy is discontinued the day after. The fund is paid on the fifth anniversary, 1 June
    // 2016. If premiums stop later than that, as in 2017, it is paid when the grace ends. A single
    // premium and a policy paid to its end are not discontinued.
    const struct {
        const char* mode;
        QDate fup, date;
        bool locked;
        QDate paidOut;
    } cases[] = {{"Y", {2013, 6, 1}, {2013, 7, 31}, false, {}},          {"Y", {2013, 6, 1}, {2013, 8, 1}, true, {2016, 6, 1}},
                 {"E", {2013, 6, 1}, {2013, 7, 16}, false, {}},          {"E", {2013, 6, 1}, {2013, 7, 17}, true, {2016, 6, 1}},
                 {"Y", {2017, 6, 1}, {2018, 1, 1}, true, {2017, 7, 31}}, {"P", {2012, 6, 1}, {2018, 1, 1}, false, {}},
                 {"Y", {2013, 6, 1}, {2021, 6, 2}, true, {2016, 6, 1}},  {"Y", {2021, 6, 1}, {2021, 6, 2}, false, {}}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(0, 0, c.mode);
        args.FUP = c.fup;
        EXPECT_EQ(plan->IsPastLockIn(args, c.date), c.locked) << c.mode << ' ' << c.date.toString().toStdString();
        EXPECT_EQ(plan->GetLockInEndDate(args, c.date), c.paidOut) << c.mode << ' ' << c.date.toString().toStdString();
    }
}

TEST_F(UnitLinkedTest, Plan802SurrendersItsFund)
{
    const struct {
        int months, paid;
        const char* mode;
        Money value;
    } cases[] = {{59, 60, "Y", 0},    // from the fifth anniversary on
                 {60, 60, "Y", 50'000}, {119, 120, "Y", 50'000},   {120, 120, "Y", 0},
                 {60, 12, "P", 50'000}, {60, 12, "Y", 55'999.1224}};    // 1,200 less, then 3.5 % for each anniversary
    for (const auto& c : cases) {
        // The fund is 50,000. Paid for 12 months only, it loses 1,200, and 48,800 then grows by
        // 3.5 % on the anniversaries of months 24, 36, 48 and 60: 48,800 × 1.035^4 = 55,999.1224.
        // At month 120 there is no surrender, as the policy matures that day.
        BenefitArgs args = Args(c.months, c.paid, c.mode);
        args.Units = 3125;
        args.NAV = 16;
        EXPECT_EQ(plan->CalcSurrenderValue(args), c.value) << c.months << c.mode;
    }
    BenefitArgs args = Args(60, 12);
    args.Units = 3125;
    args.NAV = 16;
    // The same four years of 3.5 %, on the full 50,000.
    EXPECT_EQ(plan->CalcPaidUpValue(args), 57'376.1501) << "without the charge";
    // The discontinued fund was due on the fifth anniversary itself, so a day later nothing is
    // left to surrender.
    args.AsOnDate = args.AsOnDate.addDays(1);
    EXPECT_EQ(plan->CalcSurrenderValue(args), 0) << "paid out already";
}

TEST_F(UnitLinkedTest, Plan802PaysOnDeath)
{
    // In force, the claim is the larger of sum and fund, with the accident amount on top: 3,30,000
    // + 50,000, or 5,00,000 + 50,000 where there are 31,250 units. An empty fund pays nothing at
    // all, and from month 120 on there is no death claim.
    const struct {
        int months, paid;
        Money premium, units, claim;
    } cases[] = {{12, 24, 30'000, 3125, 3'80'000},
                 {12, 24, 30'000, 31'250, 5'50'000},
                 {12, 24, 30'000, 0, 0},
                 {119, 120, 30'000, 3125, 3'80'000},
                 {120, 120, 30'000, 3125, 0},
                 // Lapsed: the fund less the charge of the year in which premiums stopped.
                 {11, 6, 30'000, 3125, 48'200},
                 {11, 6, 25'000, 3125, 47'500},
                 {11, 6, 1'00'000, 31'250, 4'94'000},
                 {14, 12, 30'000, 3125, 48'800},
                 {14, 12, 25'000, 3125, 48'250},
                 {26, 24, 30'000, 3125, 49'100},
                 {38, 36, 25'000, 3125, 49'250},
                 {50, 48, 30'000, 3125, 50'000}};
    // The charge of a lapsed policy is a share of the yearly premium here, as the fund is larger.
    // For 30,000 it is 6 % in the first year, 4 % in the second and 3 % in the third: 1,800, 1,200
    // and 900. For 25,000 it is 10 % and 7 %, then 3 % in the fourth year. In the fifth, 30,000
    // bears none.
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, "Y", c.premium);
        args.AccidentAmount = 50'000;
        args.Units = c.units;
        args.NAV = 16;
        EXPECT_EQ(plan->CalcDeathClaimValue(args), c.claim) << c.months << ' ' << c.premium << ' ' << c.units;
    }
    BenefitArgs args = Args(72, 84);
    args.Units = 3125;
    args.NAV = 16;
    // The 30,000 of 23 months ago comes off the sum of 3,30,000; the 70,000 of exactly 24 months
    // ago no longer does.
    args.Withdrawals = {{args.AsOnDate.addMonths(-23), 30'000}, {args.AsOnDate.addMonths(-24), 70'000}};
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 3'00'000) << "less what was taken in the last two years";
}

TEST_F(UnitLinkedTest, Plan802AtMaturity)
{
    BenefitArgs args = Args(120, 120);
    // 19,140.498 × 21.5892 is 4,13,228.04, paid in whole rupees.
    args.Units = 19140.498;
    args.NAV = 21.5892;
    EXPECT_EQ(plan->CalcMaturityValue(args), 4'13'228);
    // One day early there is no maturity value, so surrender and maturity do not overlap.
    args.AsOnDate = args.AsOnDate.addDays(-1);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);
}

TEST_F(UnitLinkedTest, Plan802AllowsWithdrawals)
{
    // No value and 0 are different answers: before five years a withdrawal is not possible at all,
    // while the lapsed policy of month 72 may be asked about and gets 0.
    const struct {
        int months, paid;
        const char* mode;
        std::optional<Money> allowed;
    } cases[] = {{59, 60, "Y", {}}, {72, 72, "Y", 1'80'144}, {61, 72, "Y", 1'37'676}, {72, 48, "Y", 0}, {72, 0, "P", 1'06'710}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, c.mode);
        // A single premium needs its own paying term, and a sum that suits 1,00,000, here 1.25
        // times as much.
        if (args.Mode == "P") {
            args.PremiumPayingTerm = 1;
            args.Premium = 1'00'000;
            args.SumAssured = 1'25'000;
        }
        EXPECT_EQ(plan->GetWithdrawableAmount(args, Until(args)), c.allowed) << c.months << c.mode;
    }
    // A request up to the limit is returned as it is, a larger one is cut down to 1,80,144.
    for (const auto& [requested, allowed] : {std::pair(5'000, 5'000), {2'00'000, 1'80'144}}) {
        BenefitArgs some = Args(72, 72);
        some.Requested = requested;
        EXPECT_EQ(plan->GetWithdrawableAmount(some, Until(some)), Money(allowed)) << requested;
    }
    BenefitArgs young = Args(72, 72);
    // The holder turns 18 a day after the valuation and so gets no value, though the policy itself
    // would allow a withdrawal.
    young.HolderBirthDate = young.AsOnDate.addYears(-18).addDays(1);
    EXPECT_FALSE(plan->GetWithdrawableAmount(young, Until(young)));
}

TEST_F(UnitLinkedTest, Plan802LendsOnItsFund)
{
    // The loan is 30 % of the fund of 50,000. It starts at 36 months, ends before the term does,
    // and is 0 for a policy that has lapsed.
    for (const auto& [months, paid, loan] : {std::tuple(35, 36, 0), {36, 36, 15'000}, {60, 24, 0}, {119, 120, 15'000}, {120, 120, 0}}) {
        BenefitArgs args = Args(months, paid);
        args.Units = 3125;
        args.NAV = 16;
        EXPECT_EQ(plan->CalcLoanAmount(args), loan) << months << ' ' << paid;
    }
}

// The second policy year, with 2,500 units at 10.80.
TEST_F(UnitLinkedTest, Plan802ListsTheChargesOfAYear)
{
    BenefitArgs args = Args(12, 120);
    args.AccidentAmount = 3'30'000;
    args.Riders = {{.RiderInternalNo = 3, .RiderTerm = 10, .RiderSumAssured = 1'00'000}};
    args.Units = 2500;
    args.NAV = 10.8;
    // The position in the list is the type of the charge. Accident is 0.5 ‰ of 3,30,000, illness
    // 2.1 ‰ of 1,00,000 at the age of 31, and allocation 5 % of 30,000. The tax in fourth place is
    // 10.3 % of all the others together: 2,825.3606 gives 291.0121.
    const Money charges[] = {395.0628, 165, 210, 291.0121, 1500, 0, 371, 0, 0, 0, 0, 184.2978, 0};
    for (int type = 0; const Money charge : charges) {
        EXPECT_EQ(plan->GetUnitCharge(args, type, {args.AsOnDate, 30'000}), charge) << type;
        ++type;
    }
}

TEST_F(UnitLinkedTest, Plan802AllocatesPremiums)
{
    // 10,000 at a price of 10 would buy 1,000 units, so the figures are the share allocated: 92.5
    // % in the first year, 95 % until month 59 and 97 % from month 60, but 96.7 % of a single
    // premium.
    const struct {
        const char* mode;
        int months;
        Money units;
    } cases[] = {{"Y", 0, 925}, {"Y", 11, 925}, {"Y", 12, 950}, {"Y", 59, 950}, {"Y", 60, 970}, {"P", 0, 967}};
    for (const auto& c : cases) {
        const BenefitArgs args = Args(0, 120, c.mode);
        EXPECT_EQ(plan->CalcUnitsAllocated(args, {args.DOC.addMonths(c.months), 10'000}), c.units) << c.mode << c.months;
        // With the third field set, the same amount on the same day buys no units.
        EXPECT_EQ(plan->CalcUnitsAllocated(args, {args.DOC, 10'000, true}), 0);
    }
}

TEST_F(UnitLinkedTest, Plan802ChecksItsPremium)
{
    // 0 means that the premium is accepted. A yearly 1,00,001 is above the limit and also not a
    // round sum, yet the answer is 119 and not 210, which shows the order of the checks.
    const struct {
        const char* mode;
        Money premium;
        int message;
    } cases[] = {{"P", 29'000, 193}, {"P", 30'500, 119}, {"P", 30'000, 0},  {"Y", 1'00'001, 119}, {"Y", 1'01'000, 210}, {"Y", 19'000, 149},
                 {"H", 10'000, 0},   {"H", 9'500, 149},  {"E", 1'500, 214}, {"E", 1'760, 209},    {"E", 1'750, 0},      {"Y", 1'00'000, 0}};
    for (const auto& c : cases) EXPECT_EQ(plan->CheckMode(Args(0, 0, c.mode, c.premium)), c.message) << c.mode << c.premium;
}

TEST_F(UnitLinkedTest, Plan802ChecksTheSum)
{
    // The limits depend on age. With a term of ten years, 45,000 for a single premium of 40,000 is
    // refused at 44 and accepted at 45; 7,55,000 for a yearly 30,000 is accepted at 45 and refused
    // at 46. The last row breaks several rules at once and fixes the order of the messages.
    const struct {
        int age, term;
        const char* mode;
        Money premium, sum;
        const char* messages;
    } cases[] = {{30, 10, "Y", 30'000, 3'30'000, ""},    {30, 10, "Y", 30'000, 3'25'000, "212"},    {30, 10, "Y", 30'000, 3'31'000, "165"},
                 {30, 10, "Y", 30'000, 9'05'000, "166"}, {46, 10, "Y", 30'000, 7'55'000, "174"},    {45, 10, "Y", 30'000, 7'55'000, ""},
                 {44, 10, "P", 40'000, 45'000, "137"},   {45, 10, "P", 40'000, 45'000, ""},         {45, 10, "P", 40'000, 40'000, "213"},
                 {45, 20, "P", 40'000, 2'05'000, "138"}, {46, 20, "P", 40'000, 1'25'000, "139"},    {61, 10, "Y", 30'000, 3'30'000, "146"},
                 {6, 12, "Y", 30'000, 3'90'000, "211"},  {6, 12, "Y", 500, 3'91'000, "211,119,165"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Args(0, 0, c.mode, c.premium);
        policy.HolderBirthDate = policy.DOC.addYears(-c.age);
        policy.Term = policy.PremiumPayingTerm = c.term;
        policy.SumAssured = c.sum;
        EXPECT_EQ(Join(plan->ValidatePolicy(policy)), c.messages) << c.age << ' ' << c.mode << ' ' << c.sum;
    }
    TPolicyDetail policy = Args(0, 0, "P", 40'000);
    policy.SumAssured = 2'05'000;
    EXPECT_EQ(Join(plan->GetPlanMessage(policy)), "");
    // The critical illness rider tightens the upper limit. The same 2,05,000 that passed without
    // it now draws 216. At 46 the most is lower still: 1,25,000 draws 217, and 1,20,000, three
    // times the premium, passes.
    policy.Riders = {{.RiderInternalNo = 3, .RiderSumAssured = 1'00'000}};
    EXPECT_EQ(Join(plan->GetPlanMessage(policy)), "216");
    policy.HolderBirthDate = policy.DOC.addYears(-46);
    policy.SumAssured = 1'25'000;
    EXPECT_EQ(Join(plan->GetPlanMessage(policy)), "217");
    policy.SumAssured = 1'20'000;
    EXPECT_EQ(Join(plan->GetPlanMessage(policy)), "");
}

TEST_F(UnitLinkedTest, Plan802FindsTheSumForAPremium)
{
    // A wanted premium is brought to one that can be paid: 30,900 down to 30,000, 10,600 down to
    // 10,500, and 100 up to the least monthly one of 1,750. The sum is the least for it, in steps
    // of 5,000: half-yearly 10,500 is 21,000 a year, eleven times that 2,31,000, raised to
    // 2,35,000.
    const struct {
        int age, term;
        const char* mode;
        Money wanted, premium, sum, most;
    } cases[] = {{30, 10, "Y", 30'900, 30'000, 3'30'000, 9'00'000}, {30, 10, "H", 10'600, 10'500, 2'35'000, 6'30'000},
                 {30, 10, "E", 100, 1'750, 2'35'000, 6'30'000},     {46, 20, "Y", 30'000, 30'000, 6'30'000, 7'50'000},
                 {45, 20, "P", 45'500, 45'000, 60'000, 2'25'000},   {46, 20, "P", 45'500, 45'000, 50'000, 1'35'000}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Args(0, 0, c.mode, c.wanted);
        policy.HolderBirthDate = policy.DOC.addYears(-c.age);
        policy.Term = policy.PremiumPayingTerm = c.term;
        const Found found = plan->CalcSAFromPremium(policy, c.wanted, true);
        EXPECT_EQ(found.value, c.sum) << c.mode << c.age;
        EXPECT_EQ(found.achieved, c.premium) << c.mode << c.age;
        // The limit goes by the premium that was achieved, not by the one wanted: 30 × 30,000 =
        // 9,00,000 at the age of 30.
        policy.Premium = found.achieved;
        EXPECT_EQ(plan->GetSALimitForPremium(policy), c.most) << c.mode << c.age;
    }
}

TEST_F(UnitLinkedTest, Plan802FindsThePremiumForATarget)
{
    BenefitArgs args = Args(120, 120);
    const Found found = plan->CalcSAForTargetAmount(args, 5'00'000);
    // Repeats the search's reckoning for one premium: least sum first, since the charges depend on
    // it, then units and price at the end of the term.
    const auto valueFor = [&](Money premium) {
        BenefitArgs tried = Args(120, 120, "Y", premium);
        tried.SumAssured = plan->GetMinSA(tried);
        tried.Units = plan->ProjectUnits(tried, Until(tried));
        tried.NAV = plan->ProjectPrice(tried, Until(tried));
        // The date goes back a day only after the projection. At the full term the surrender value
        // is 0, while a day earlier it is still the whole fund.
        tried.AsOnDate = tried.AsOnDate.addDays(-1);
        return plan->CalcSurrenderValue(tried);
    };
    EXPECT_GE(valueFor(found.value), 5'00'000);
    // Together with the line before, this shows that the premium found is the smallest in steps of
    // 1,000 that reaches the target.
    EXPECT_LT(valueFor(found.value - 1'000), 5'00'000);
    EXPECT_EQ(found.achieved, valueFor(found.value));
}

TEST_F(UnitLinkedTest, Plan802CoversPlannedWithdrawals)
{
    BenefitArgs args = Args(120, 120);
    // A plan without withdrawals counts as covered.
    EXPECT_TRUE(plan->AreWithdrawalsCovered(args));
    BenefitArgs then = Args(72, 72);
    // The limit is taken with the fund's own yearly return. Any other rate would give an amount
    // that no longer marks the edge between covered and not covered.
    const Money allowed = *plan->GetWithdrawableAmount(then, Until(then, plan->GetAnnualReturn(args.FundInternalNo)));
    // Stops the test if the limit is so small that the cases below would prove little.
    ASSERT_GT(allowed, 10'000);
    const struct {
        const char* taken;
        std::vector<Flow> withdrawals;
        bool covered;
    } cases[] = {{"what is allowed", {{then.AsOnDate, allowed}}, true},
                 {"a rupee more", {{then.AsOnDate, allowed + 1}}, false},
                 {"as much again", {{then.AsOnDate, allowed}, {then.AsOnDate.addMonths(1), allowed}}, false},
                 {"some before the fifth year is over", {{args.DOC.addMonths(48), 1'000}}, false}};
    for (const auto& c : cases) {
        args.Withdrawals = c.withdrawals;
        EXPECT_EQ(plan->AreWithdrawalsCovered(args), c.covered) << c.taken;
    }
}

TEST_F(UnitLinkedTest, Plan802Offers)
{
    const QDate doc(2011, 6, 1);
    // The longest term ends at 70, 55 + 15. For a child of 5 the shortest is 13 years, which ends
    // at 18.
    EXPECT_EQ(plan->GetTermList(55, doc), (std::vector{10, 11, 12, 13, 14, 15}));
    EXPECT_EQ(plan->GetTermList(5, doc), (std::vector{13, 14, 15, 16, 17, 18, 19, 20}));
    EXPECT_EQ(plan->GetPPTList(30, 15, doc), (std::vector{1, 15}));
    TPolicyDetail policy = Policy(61, 10, 3'30'000, "Y", doc);
    // Above the highest entry age of 60 the check throws instead of returning false, so a caller
    // has to be ready for the exception.
    EXPECT_THROW(plan->CheckEntryAge(policy), DatabaseError);
    EXPECT_EQ(plan->GetMaxAccidentSA(policy), 0);
    policy.HolderBirthDate = doc.addYears(-60);
    EXPECT_TRUE(plan->CheckEntryAge(policy));
    EXPECT_EQ(plan->GetMaxAccidentSA(policy), 50'00'000);

    policy = Policy(45, 20, 3'30'000, "Y", doc);
    TRider rider{.HolderInternalNo = 1,
                 .RiderInternalNo = 3,
                 .RiderTerm = 15,
                 .RiderPremiumPayingTerm = 20,
                 .RiderSumAssured = 10'10'000,
                 .HolderBirthDate = doc.addYears(-45)};
    // The rider of a life of 45 ends at 60, five years before the policy does.
    EXPECT_EQ(plan->GetRiderDefaultTerm(policy, rider), 15);
    policy.SumAssured = 20'00'000;
    // 10,10,000 draws 215; the 10,00,000 set below does not, so the limit lies between them or at
    // the latter.
    EXPECT_EQ(Join(plan->ValidateRider(policy, rider)), "215");
    // One year longer than the policy, in term and paying term, to draw one message for each.
    rider.RiderTerm = 21;
    rider.RiderPremiumPayingTerm = 21;
    rider.RiderSumAssured = 10'00'000;
    EXPECT_EQ(Join(plan->ValidateRider(policy, rider)), "135,84");
}

TEST_F(UnitLinkedTest, KnowsItsFunds)
{
    EXPECT_EQ(plan->GetFundName(2), "Balanced Fund");
    EXPECT_EQ(plan->GetFundName(99), "");
    // The name is looked up by language, so a row for GUJ must leave the English name as it is.
    AddRows("FundDescription", {"FundInternalNo\tLanguage\tName", "2\tGUJ\tસંતુલિત ફંડ"});
    EXPECT_EQ(plan->GetFundName(2), "Balanced Fund") << "in the language of the screen";
    SetLanguage("GUJ");
    EXPECT_EQ(plan->GetFundName(2), "સંતુલિત ફંડ");
    // Put back at once, so that what follows does not run in the language set above.
    SetLanguage("ENG");
    EXPECT_EQ(plan->GetDefaultFund(), 2);
    EXPECT_EQ(plan->GetNAV(2), 10);
    EXPECT_EQ(plan->GetAnnualReturn(2), 8);
    // An unknown fund has a price of 0 and an empty name, and neither call throws.
    EXPECT_EQ(plan->GetNAV(99), 0);
    EXPECT_FALSE(MakePlan(14)->GetWithdrawableAmount(Args(72, 72), {8}));
}

}
}
