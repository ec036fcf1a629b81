/*
 * Checks the yearly lists that a plan draws up for a policy: payouts up to or after a death,
 * premiums, cash flows and the illustration of an accident. Over builds the policy and With a plan
 * that costs a flat 10 % of the sum. In the yearly lists the index is the number of years since
 * the start, so an amount in the wrong place is as wrong as a wrong amount.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class SchedulesTest : public PlanTest {
protected:
    // Without profit, 10 % of the sum assured a year.
    static TDMPlan With(const std::function<void(PlanTraits&)>& change = [](PlanTraits&) {})
    {
        PlanTraits traits = Traditional(12);
        traits.fixedRate = 100;
        traits.modeRebate = traits.sumRebate = {};
        change(traits);
        return TDMPlan(traits);
    }
    // For 1,00,000 from 1 June 2005.
    static BenefitArgs Over(int term, const char* mode = "Y", QDate asOn = {}, QDate fup = {})
    {
        BenefitArgs args{Policy(30, term, 1'00'000, mode)};
        args.AsOnDate = asOn;
        args.FUP = fup;
        return args;
    }
    void AddTax()
    {
        // The rows are tab-separated under a heading of column names, and EndDate is left empty.
        // The tax is 4.5 % in the first year and 2.25 % from the second.
        AddRows("PlanServiceTax", {"PlanInternalNo\tStartDate\tEndDate\tFromDuration\tToDuration\tFromPremiumPayingTerm\tToPremiumPayingTerm\tTax",
                                   "12\t2000-01-01\t\t1\t1\t0\t99\t4.5", "12\t2000-01-01\t\t2\t99\t0\t99\t2.25"});
    }
    using Amounts = std::vector<Money>;
};

TEST_F(SchedulesTest, PayoutsUpToADeath)
{
    const TDMPlan plan = With([](PlanTraits& t) {
        t.payoutList = ListTraits::YearlyPayouts;
        t.payouts = {{Payout::MonthsFromStart, 36, 20}, {Payout::MonthsFromStart, 60, 30}};
    });
    // Death on the fifth anniversary puts the payout of 30,000 and the sum of 1,00,000 into one
    // entry. A day later the sum moves on to the sixth anniversary and gets an entry of its own.
    EXPECT_EQ(plan.FillPayoutSchedule(Over(10, "Y", {2010, 6, 1}, {2010, 6, 1})), (Amounts{0, 0, 0, 20'000, 0, 1'30'000}))
        << "what fell due on that day was paid";
    EXPECT_EQ(plan.FillPayoutSchedule(Over(10, "Y", {2010, 6, 2}, {2011, 6, 1})), (Amounts{0, 0, 0, 20'000, 0, 30'000, 1'00'000}));
    EXPECT_EQ(plan.FillPayoutSchedule(Over(10, "Y", {2010, 6, 2}, {2007, 6, 1})), (Amounts{0, 0, 0, 0, 0, 0, 0}));    // lapsed
    EXPECT_EQ(plan.FillPayoutSchedule(Over(10, "Y", {2005, 6, 1}, {2006, 6, 1})), (Amounts{1'00'000}));
    // Without a payoutList the plan draws up no list at all.
    EXPECT_TRUE(With().FillPayoutSchedule(Over(10, "Y", {2010, 6, 1}, {2010, 6, 1})).empty());
}

TEST_F(SchedulesTest, IncomeAfterADeath)
{
    const auto plan = [](bool incomeAtEnd) {
        return With([&](PlanTraits& t) {
            t.payoutList = ListTraits::IncomeAfterDeath;
            t.incomeAtEnd = incomeAtEnd;
        });
    };
    // Death in the third year pays the sum at the next anniversary, entry 3. Then 10 % follows
    // each year, and the sum once more at the end of the term; incomeAtEnd adds the last 10,000 to
    // it.
    const BenefitArgs args = Over(6, "Y", {2007, 9, 1}, {2008, 6, 1});
    EXPECT_EQ(plan(false).FillPayoutSchedule(args), (Amounts{0, 0, 0, 1'00'000, 10'000, 10'000, 1'00'000}));
    EXPECT_EQ(plan(true).FillPayoutSchedule(args), (Amounts{0, 0, 0, 1'00'000, 10'000, 10'000, 1'10'000}));
    EXPECT_EQ(plan(true).FillPayoutSchedule(Over(6, "Y", {2007, 9, 1}, {2006, 6, 1})), (Amounts{0, 0, 0, 0}));    // lapsed
}

TEST_F(SchedulesTest, InstalmentsPaidInAdvance)
{
    BenefitArgs args = Over(1, "Q");
    args.Premium = 1'000;
    EXPECT_EQ(With().FillPremiumSchedule(args, ""), (Amounts{1'000, 1'000, 1'000, 1'000}));
    EXPECT_EQ(With().FillPremiumSchedule(args, "0"), (Amounts{1'000, 1'000, 1'000, 1'000}));
    // Each number says how many instalments are paid on that due date: three at once leave nothing
    // for the next two dates. An empty text or a plain 0 means one at a time.
    EXPECT_EQ(With().FillPremiumSchedule(args, "3,0,0,1"), (Amounts{3'000, 0, 0, 1'000}));
    EXPECT_EQ(With().FillPremiumSchedule(args, "1,1,9,0"), (Amounts{1'000, 1'000, 2'000, 0}));    // only those that there are
}

TEST_F(SchedulesTest, CoversThatEndBeforeThePolicy)
{
    BenefitArgs args = Over(4);
    args.HolderBirthDate = args.DOC.addYears(-69);
    // Of the 10,150 the plan takes 10,000, the accident cover 1 ‰ of 1,00,000 and the rider 50.
    // The accident share is still charged at the ages of 69 and 70 but not at 71, and the rider's
    // goes after its three years.
    args.Premium = 10'150;
    args.AccidentAmount = 1'00'000;
    args.Riders = {{.RiderInternalNo = 1, .RiderTerm = 3, .RiderPremiumPayingTerm = 3, .RiderPremium = 50}};
    EXPECT_EQ(With().FillPremiumSchedule(args, ""), (Amounts{10'150, 10'150, 10'050, 10'000}));
    // Parentheses make four entries of 10,150; braces would make a list of the two numbers 4 and
    // 10,150.
    EXPECT_EQ(With([](PlanTraits& t) { t.accidentInPremium = false; }).FillPremiumSchedule(args, ""), Amounts(4, 10'150));
}

TEST_F(SchedulesTest, PremiumsThatChangeWithTheYear)
{
    AddRates(12, {.ages = {30}, .terms = {7}, .fromYears = {0, 6}});    // 30.0707 and 630.0707 ‰
    const TDMPlan plan = With([](PlanTraits& t) {
        // The flat rate has to go, so that the rates from the table are used.
        t.fixedRate = {};
        t.switches.FUsesRatePeriods = true;
    });
    EXPECT_EQ(plan.FillPremiumSchedule(Over(7), ""), (Amounts{3'007, 3'007, 3'007, 3'007, 3'007, 63'007, 63'007}));
    const auto flows = plan.FillPlanSummary(Over(7));
    EXPECT_EQ(flows[4].Premium, 3'007);
    EXPECT_EQ(flows[5].Premium, 63'007);
    BenefitArgs withExtra = Over(7);
    // The policy pays 500 more than the 3,007 of the tariff. That difference is carried over to
    // the later rate: 63,007 + 500.
    withExtra.Premium = 3'507;
    EXPECT_EQ(plan.FillPremiumSchedule(withExtra, "")[6], 63'507);
    EXPECT_EQ(plan.FillPlanSummary(withExtra)[6].Premium, 63'507);
}

TEST_F(SchedulesTest, CashFlowsOfAPlan)
{
    AddTax();
    const TDMPlan plan = With([](PlanTraits& t) { t.serviceTax = Always; });
    BenefitArgs args = Over(5, "H");
    args.PremiumPayingTerm = 3;
    args.Premium = 1'000;
    args.InstallmentPeriod = 3;
    args.InstallmentMode = "Y";
    // Two half-yearly premiums with tax are 2,000 x 1.045 = 2,090 in the first year and 2,000 x
    // 1.0225 = 2,045 after it. Nothing is due after the three years of paying.
    const Money premiums[] = {2'090, 2'045, 2'045, 0, 0, 0, 0, 0};
    const auto flows = plan.FillPlanSummary(args);
    // Stops the test when the size is wrong, since the loop reads eight entries.
    ASSERT_EQ(flows.size(), 8);
    for (int i = 0; i < 8; ++i) {
        // The rows go on after the term for the second and third instalment of the maturity sum.
        // Their dates move on, but the year stays at 5.
        EXPECT_EQ(flows[i].Year, std::min(i, 5));
        EXPECT_EQ(flows[i].Date, args.DOC.addYears(i));
        EXPECT_EQ(flows[i].Premium, premiums[i]);
        EXPECT_EQ(flows[i].Benefit, i < 5 ? 0 : 35'293) << i;
    }
    args.InstallmentPeriod = 0;
    args.Premium = 0;
    EXPECT_EQ(plan.FillPlanSummary(args).size(), 6);
    EXPECT_EQ(plan.FillPlanSummary(args)[0].Premium, 10'450);    // as the tariff says
    // The tax rows are in the database here too, but a plan without serviceTax ignores them.
    EXPECT_EQ(With().FillPlanSummary(args)[0].Premium, 10'000);
    EXPECT_EQ(plan.FillPlanSummary(args)[5].Benefit, 1'00'000);
}

TEST_F(SchedulesTest, AnAccidentPaysPremiumsAndAPension)
{
    // Disabled on the second anniversary; a rider costs 100 for four years.
    BenefitArgs args = Over(12, "Y", {2007, 6, 1}, {2008, 6, 1});
    args.AccidentAmount = 50'000;
    args.Riders = {{.RiderInternalNo = 99, .RiderPremiumPayingTerm = 4, .RiderPremium = 100}};
    const auto plan = [](ListTraits::Illustration kind) {
        return With([&](PlanTraits& t) {
            t.illustration = kind;
            t.payouts = {{Payout::MonthsFromStart, 60, 20}};
        });
    };
    const auto rows = plan(ListTraits::DepositRows).FillIllustrationSchedule(args);
    // The 50,000 are paid as ten instalments of 5,000 from the second anniversary. They also cover
    // the next five premiums of 10,000, rows 3 to 7, so just the rider's 100 is left in row 3. The
    // last column is the sum plus what is left of the deposit: 1,45,000 after one instalment.
    const IllustrationRow expected[] = {{0, 10'050, 1'00'000, 1'50'000},
                                        {0, 10'050, 1'00'000, 1'50'000},
                                        {5'000, 10'050, 1'00'000, 1'45'000},
                                        {5'000, 100, 1'00'000, 1'40'000},
                                        {5'000, 0, 1'00'000, 1'35'000},
                                        {5'000, 0, 1'00'000, 1'30'000},
                                        {5'000, 0, 1'00'000, 1'25'000},
                                        {5'000, 0, 1'00'000, 1'20'000},
                                        {5'000, 10'000, 1'00'000, 1'15'000},
                                        {5'000, 10'000, 1'00'000, 1'10'000},
                                        {5'000, 10'000, 1'00'000, 1'05'000},
                                        {5'000, 10'000, 1'00'000, 1'00'000},
                                        {1'00'000, 0, 0, 0}};
    ASSERT_EQ(rows.size(), std::size(expected));
    for (size_t i = 0; i < rows.size(); ++i) {
        EXPECT_EQ(rows[i].payout, expected[i].payout) << i;
        EXPECT_EQ(rows[i].premium, expected[i].premium) << i;
        EXPECT_EQ(rows[i].death, expected[i].death) << i;
        EXPECT_EQ(rows[i].secondDeath, expected[i].secondDeath) << i;
    }
    // The newer form adds the plan's own payouts.
    EXPECT_EQ(plan(ListTraits::NewDepositRows).FillIllustrationSchedule(args)[5].payout, 25'000);

    // Half-yearly premiums count for the year; what is left of the deposit comes at the end.
    args.Mode = "H";
    // Disabled after six years, the holder gets six instalments in rows 6 to 11. The other 20,000
    // come with the sum in row 12.
    args.AsOnDate = {2011, 6, 1};
    for (const auto kind : {ListTraits::DepositRows, ListTraits::NewDepositRows}) {
        const auto late = plan(kind).FillIllustrationSchedule(args);
        EXPECT_EQ(late[0].premium, 10'050);
        EXPECT_EQ(late[11].premium, 0);    // the fifth from the deposit
        EXPECT_EQ(late[12].payout, 1'20'000);
    }
    args.AsOnDate = {2007, 6, 1};
    // The rider's 100 is due twice a year.
    EXPECT_EQ(plan(ListTraits::DepositRows).FillIllustrationSchedule(args)[3].premium, 200);
    args.AccidentAmount = 0;
    EXPECT_TRUE(plan(ListTraits::DepositRows).FillIllustrationSchedule(args).empty());
}

}
}
