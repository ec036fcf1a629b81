/*
 * Runs one standard policy through the plans that keep a unit account and compares units, charges
 * and withdrawable amounts with figures fixed beforehand. The fixture enters the rates, Args fits
 * term, cover and fund to the plan, Single turns the result into a single premium, and Units
 * projects the account at 8 % a year. Further tests compare two projections with each other, to
 * show that premiums near awkward dates are counted once. The last test holds the reference rows
 * of the database against the traits of the plans.
 */
#include "plans/PlanTest.h"
#include "plans/units/StoredFund.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// One policy under every plan with an account. The figures were worked out apart from the program, month by month.
class UnitFundsTest : public PlanTest {
protected:
    // The rates spell their keys: plan 180 charges 1.80 + 3.0 ‰ for a life of 30, and 1.80 + 6.0 ‰ for critical illness.
    UnitFundsTest()
    {
        QStringList deaths{"PlanInternalNo\tAge\tYlyPremium"}, illness{"RiderInternalNo\tPlanInternalNo\tAge\tRate"};
        // The range begins at 28, the age of the second member, who is two years younger than the
        // holder, and ends at 40, the holder's age after the longest term used here.
        for (int age = 28; age <= 40; ++age) {
            for (const int plan : {172, 173, 180, 194, 801, 811, 835})
                deaths << QString("%1\t%2\t%3").arg(plan).arg(age).arg(plan / 100.0 + age / 10.0);
            for (const int plan : {172, 180}) illness << QString("3\t%1\t%2\t%3").arg(plan).arg(age).arg(plan / 100.0 + age / 5.0);
        }
        AddRows("Mortality", deaths);
        AddRows("RiderPremium", illness);
    }

    // 15,000 every half year at a first price of 10, for a man of 30 with all the cover that he can have, at the end of the term.
    static BenefitArgs Args(int plan)
    {
        // Plans that are not named run for ten years, and the paying term is as long as the term
        // unless it is named too. Plan 801 thus runs for 8 years and is paid for 3.
        static const QHash<int, int> terms{{801, 8}, {805, 7}}, ppts{{187, 5}, {188, 4}, {801, 3}, {804, 5}};
        // Plan 803 gets no sum assured and no accident cover; its charges for mortality and
        // accident are 0 in the list further down.
        const bool insured = plan != 803;
        BenefitArgs args{Policy(30, terms.value(plan, 10), insured ? 3'00'000 : 0, "H", {plan < 800 ? 2009 : 2011, 6, 1})};
        args.PremiumPayingTerm = ppts.value(plan, args.Term);
        // The first unpaid date lies at the end of the paying term, so the policy is fully paid
        // unless a test moves FUP back.
        args.FUP = args.DOC.addYears(args.PremiumPayingTerm);
        args.AsOnDate = args.DOC.addYears(args.Term);
        args.Premium = 15'000;
        args.AccidentAmount = insured ? 1'20'000 : 0;
        args.Riders = {{.RiderInternalNo = 3, .RiderTerm = 10, .RiderSumAssured = 60'000}};
        args.Members = {{1, args.HolderBirthDate, "P", args.SumAssured}, {2, args.HolderBirthDate.addYears(2), "S", 1'00'000}};
        args.FundInternalNo = plan == 803 || plan == 811 ? 10 : 2;
        args.NAV = 10;
        return args;
    }
    static BenefitArgs Single(int plan)    // 1,00,000 at once
    {
        BenefitArgs args = Args(plan);
        args.Mode = "P";
        args.Premium = 1'00'000;
        args.PremiumPayingTerm = 1;
        // FUP has to be set again, because Args placed it at the end of a paying term of several
        // years.
        args.FUP = args.DOC.addYears(1);
        return args;
    }
    // Growth starts at commencement, where the price is the NAV of 10, and the projection runs to
    // the date in the arguments.
    static Money Units(int plan, const BenefitArgs& args) { return FindPlan(plan)->ProjectUnits(args, {8, args.DOC, args.AsOnDate}); }
};

TEST_F(UnitFundsTest, UnitsAtTheEndOfTheTerm)
{
    const struct {
        int plan;
        Money paid, stopped, changed;    // all premiums; until 18 months; all, with top-ups and a withdrawal where the plan has them
    } cases[] = {{172, 18834.974, 2028.092, 20206.502}, {173, 18572.538, 1828.156, 19399.6},   {180, 19021.667, 3095.246, 18475.249},
                 {181, 19263.024, 2345.031, 20634.552}, {187, 3645.368, 1825.885, 3091.626},   {188, 8644.192, 3608.205, 8090.448},
                 {191, 18688.083, 4679.505, 19513.953}, {193, 18817.337, 4288.559, 18270.646}, {194, 17869.607, 4043.346, 18696.669},
                 {197, 17516.262, 3978.153, 18343.324}, {801, 5180.696, 2679.602, 4636.23},    {802, 18315.417, 4946.46, 17787.577},
                 {803, 19488.263, 5310.146, 20238.635}, {804, 9828.425, 5063.844, 9310.911},   {805, 13884.269, 4264.614, 15228.741},
                 {806, 18019.922, 4264.614, 19364.394}, {811, 16798.479, 4655.624, 16267.981}, {835, 17630.198, 4619.212, 17086.942}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.plan);
        EXPECT_EQ(Units(c.plan, args), c.paid) << c.plan;
        // Three half-yearly premiums are paid, those of months 0, 6 and 12; the one of month 18 is
        // the first unpaid.
        args.FUP = args.DOC.addMonths(18);
        EXPECT_EQ(Units(c.plan, args), c.stopped) << c.plan;
        // A fresh set of arguments, since FUP was moved for the figure before.
        args = Args(c.plan);
        args.TopUps = {{args.DOC.addYears(1), 10'000}, {args.DOC.addMonths(14), 5'000}};
        // Month 66 lies after the first five years. Plans that fail this condition get the top-ups
        // alone, so their last figure shows no withdrawal.
        if (FindPlan(c.plan)->traits.withdrawal || c.plan == 191 || c.plan == 803) args.Withdrawals = {{args.DOC.addMonths(66), 8'000}};
        EXPECT_EQ(Units(c.plan, args), c.changed) << c.plan;
    }
}

TEST_F(UnitFundsTest, UnitsOfASinglePremium)
{
    const std::pair<int, Money> cases[] = {{172, 7743.74}, {173, 7737.6},   {180, 8136.563}, {181, 8155.864}, {188, 7975.426}, {191, 7655.381},
                                           {194, 7964.49}, {197, 7593.024}, {801, 6824},     {802, 7376.982}, {803, 8575.441}, {804, 7230.477}};
    // 1,00,000 at a price of 10 could buy 10,000 units at most. What is missing from that at the
    // end was never allocated or went in charges.
    for (const auto& [plan, units] : cases) EXPECT_EQ(Units(plan, Single(plan)), units) << plan;
}

TEST_F(UnitFundsTest, Plan811ChargesForItsCoverWithoutASumAssured)
{
    BenefitArgs args = Args(811);
    // Without a sum the plan must charge as it does for the 3,00,000 that Args gives it.
    args.SumAssured = 0;
    EXPECT_EQ(Units(811, args), Units(811, Args(811)));
}

TEST_F(UnitFundsTest, MostToWithdrawInTheSixthYear)
{
    const struct {
        int plan;
        Money paid, stopped, single;    // up to date; with 30 months paid; 0: the plan has no single premium
    } cases[] = {{173, 1'25'434, 62'053, 1'13'113}, {180, 1'26'518, 0, 1'21'107}, {187, 49'666, 0, 0},
                 {188, 1'23'500, 0, 1'18'929},      {193, 1'24'264, 0, 0},        {194, 1'15'162, 0, 1'14'867},
                 {197, 1'11'874, 0, 1'11'344},      {811, 1'12'260, 0, 0}};
    for (const auto& c : cases) {
        // The arguments come by value, so that the dates set here stay within one call.
        const auto most = [&](BenefitArgs args, int monthsPaid) {
            args.AsOnDate = args.DOC.addMonths(70);
            // The smaller date is taken so that a paying term that is over is not stretched. Plan
            // 188 is paid for four years: 72 months asked for still leave its FUP at month 48, and
            // a single premium keeps month 12.
            args.FUP = std::min(args.FUP, args.DOC.addMonths(monthsPaid));
            return FindPlan(c.plan)->GetWithdrawableAmount(args, {8, args.DOC, args.AsOnDate});
        };
        EXPECT_EQ(most(Args(c.plan), 72), c.paid) << c.plan;
        EXPECT_EQ(most(Args(c.plan), 30), c.stopped) << c.plan;
        EXPECT_TRUE(c.single == 0 || most(Single(c.plan), 72) == c.single) << c.plan;
    }
}

// It starts with a fund of 25,000 and a top-up, and the premium of its seventh month stays unpaid.
TEST_F(UnitFundsTest, ChargesListedForTheSecondYear)
{
    using Type = ChargeType;
    // The order here is that of the columns in the table below, and the two have to be changed
    // together.
    const int types[] = {Type::Mortality, Type::Accident, Type::Illness,      Type::Tax,       Type::Allocation,
                         Type::FlatFee,   Type::Admin,    Type::PolicyCharge, Type::Guarantee, Type::Fund};
    // Traced for plan 172: in the second year the life is 31, so critical illness costs 1.72 + 6.2
    // = 7.92 ‰ of 60,000, which is 475.20. Tax is 10.3 % of mortality, accident and illness,
    // 1,981.20 together, or 204.06. Plan 802 taxes its allocation, administration and fund charges
    // as well, and so comes to 257.
    const struct {
        int plan;
        double charges[10];
    } cases[] = {{172, {1446, 60, 475.2, 204.06, 1575, 180, 300, 30, 0, 0}}, {173, {1449, 60, 475.2, 204.37, 2250, 180, 300, 30, 0, 0}},
                 {180, {1352.75, 60, 480, 194.95, 750, 0, 240, 0, 0, 0}},    {181, {1446, 60, 0, 155.12, 375, 240, 0, 0, 0, 0}},
                 {187, {1351.34, 60, 0, 145.37, 375, 0, 240, 0, 0, 0}},      {188, {788.03, 35, 480, 197.56, 375, 0, 240, 0, 0, 0}},
                 {191, {857.5, 35, 280, 196.99, 375, 0, 240, 0, 0, 0}},      {193, {787.94, 35, 280, 215.57, 750, 0, 240, 0, 0, 0}},
                 {194, {2759.4, 0, 0, 463.44, 750, 0, 240, 0, 0, 0}},        {197, {1860.54, 0, 0, 293.61, 750, 0, 240, 0, 0, 0}},
                 {801, {3303, 60, 0, 415.91, 375, 0, 300, 0, 0, 0}},         {802, {901.18, 40, 320, 257, 750, 0, 371, 0, 0, 113.01}},
                 {803, {0, 0, 0, 132.55, 675, 0, 371, 0, 0, 115.85}},        {804, {900.65, 40, 0, 213.67, 675, 0, 248, 0, 64.86, 145.94}},
                 {805, {857.5, 0, 0, 88.32, 1125, 0, 0, 0, 0, 0}},           {806, {857.5, 0, 0, 88.32, 1125, 0, 0, 0, 0, 0}},
                 {811, {2242, 0, 0, 350.27, 750, 0, 329.6, 0, 0, 79.06}},    {835, {2109.86, 32, 0, 306.15, 827.25, 0, 720, 0, 0, 110.52}}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.plan);
        args.AsOnDate = args.DOC.addYears(1);
        // The unpaid premium shortens the year for some plans. Accident cover costs 5 a month on
        // 1,20,000: plan 172 takes 60 for twelve months, plan 802 only 40 for eight, as it is
        // discontinued 61 days after 1 December.
        args.FUP = args.DOC.addMonths(18);
        args.TopUps = {{args.AsOnDate, 10'000}};
        args.Units = 2'000;
        args.NAV = 12.5;
        for (int i = 0; i < 10; ++i) {
            const Money charge = FindPlan(c.plan)->GetUnitCharge(args, types[i], {args.AsOnDate, args.Premium});
            // The expected charges are written to the paisa, hence a tolerance instead of
            // equality.
            EXPECT_NEAR(charge.ToDouble(), c.charges[i], 0.01) << c.plan << ", type " << types[i];
        }
    }
}

// Monthly premiums from 31 January on: none is missed and none counts twice. Where February's is priced on 2 March, that is at 20.
TEST_F(UnitFundsTest, PoliciesOfTheLastDayOfAMonth)
{
    const std::pair<int, Money> cases[] = {{801, 358.76}, {804, 431.953}, {803, 683.348}, {191, 539.382}, {173, 333.944}};
    for (const auto& [plan, units] : cases) {
        BenefitArgs args = Args(plan);
        // Args took the birth date from a commencement in June. With this one the holder is 30 on
        // the new date, by the last birthday and by the nearest.
        args.HolderBirthDate = {1981, 1, 15};
        args.DOC = {2011, 1, 31};
        args.FUP = {2011, 3, 31};
        // One day before 30 April, the fourth monthly date, which therefore must not count.
        args.AsOnDate = {2011, 4, 29};
        args.Mode = "E";
        args.Premium = 2'500;
        // The price doubles on 1 March, so the units tell on which side of it a premium was
        // priced: 2,500 buys at most 250 units at 10 but 125 at 20.
        args.NAVHistory = {{args.DOC, 10}, {{2011, 3, 1}, 20}};
        EXPECT_EQ(Units(plan, args), units) << plan;
    }
}

// Five yearly premiums are still to come, on the anniversaries or, after a change of mode, three months later.
TEST_F(UnitFundsTest, PremiumsBetweenAnniversariesBuyUnitsOnTheirDay)
{
    // The second date is a month's last day, where three months later means 30 April.
    for (const QDate doc : {QDate(2011, 6, 1), QDate(2011, 1, 31)}) {
        const auto units = [&](int monthsLater) {
            BenefitArgs args = Args(802);
            args.DOC = doc;
            args.Mode = "Y";
            args.Premium = 30'000;
            args.FUP = args.AsOnDate = doc.addYears(10);
            args.Units = 5'000;
            const QDate unpaid = doc.addMonths(60 + monthsLater);
            // Needed before the projection, as it works out from the first unpaid date how the
            // dues are shifted and leaves that in the arguments.
            FindShiftedDue(args, unpaid);
            return FindPlan(802)->ProjectUnits(args, {8, unpaid, args.AsOnDate}).ToDouble();
        };
        // The two accounts differ slightly because premiums three months later are charged and
        // priced differently. One premium of the five missed or bought twice would move the ratio
        // by far more than 2 %.
        EXPECT_NEAR(units(3) / units(0), 1, 0.02);
    }
}

// Five days before a premium falls due, at a price of 10. What was paid ahead has bought its units already.
TEST_F(UnitFundsTest, APremiumPaidAheadBuysUnitsOnce)
{
    for (const int plan : {172, 180, 191, 801, 802, 804, 811, 835}) {
        const auto units = [&](int monthsPaid) {
            // The copy is made before the dates and units of today change; afterwards it needs
            // just its own date, and GrowFund fills in its units.
            BenefitArgs today = Args(plan), then = today;
            today.AsOnDate = today.DOC.addMonths(24).addDays(-5);
            today.FUP = today.DOC.addMonths(monthsPaid);
            today.Units = 5'000;
            then.AsOnDate = today.DOC.addMonths(25);
            GrowFund(*FindPlan(plan), today, 8, then);
            return then.Units.ToDouble();
        };
        // Paid up to month 24, the premium due in five days still has to buy its units; paid up to
        // month 30, it is already in the 5,000. The difference is one premium, 15,000 / 10 = 1,500
        // units, and the margin of 300 leaves room for what is not allocated and for charges.
        EXPECT_NEAR(units(24) - units(30), 1'500, 300) << plan;
    }
}

TEST_F(UnitFundsTest, OneWithdrawalADayInTheOrderOfTheList)
{
    BenefitArgs args = Args(180);
    const QDate day = args.DOC.addMonths(66);
    args.SumAssured = 0;    // its charge would follow the withdrawals
    const Money before = Units(180, args);
    // Month 66 has seen five whole years of growth, 10 × 1.08^5 = 14.6933, so the first entry
    // takes 1,000 units. Neither the second of that day nor the one dated a day earlier may take
    // more.
    args.Withdrawals = {{day, 14'693.3}, {day, 5'000}, {day.addDays(-1), 5'000}};
    EXPECT_EQ(before - Units(180, args), 1'000) << "at a price of 14.6933";
}

TEST_F(UnitFundsTest, AReducedPolicyIsPaidOutAtItsEnd)
{
    for (const int plan : {180, 193, 194, 197, 806}) {
        BenefitArgs args = Args(plan);
        args.FUP = args.DOC.addYears(5);
        // Worth 2,00,000 at a price of 10. That is below the sum assured of 3,00,000, so a payment
        // of the sum would show.
        args.Units = 20'000;
        EXPECT_EQ(FindPlan(plan)->CalcMaturityValue(args), 2'00'000) << plan;
    }
}

// What the entry screens offer is what the rules can work with.
TEST_F(UnitFundsTest, ReferenceRowsFitTheRules)
{
    for (int planNo = 1; planNo < 900; ++planNo) {
        const TDMPlan* plan = FindPlan(planNo);
        // Numbers without a plan and plans without units have nothing to compare.
        if (!plan || !plan->traits.unitLinked || planNo == 140) continue;    // that one has its paying terms from the tariff
        const std::vector<int> ppts = plan->GetPPTList(30, 10, {2009, 6, 1});
        // A row for single premiums must exist exactly when a paying term of one year is offered,
        // and there must be no second one.
        EXPECT_EQ(Rows<tariff::Mode>(planNo, QString("P")).size(), size_t(std::ranges::count(ppts, 1))) << planNo;
        EXPECT_EQ(db->Int("select WithdrawalAllowed from InsurancePlan where PlanInternalNo = :plan", {{"plan", planNo}}), plan->traits.withdrawal)
            << planNo;
        EXPECT_EQ(plan->Row().LoanGeneral, plan->traits.loan.of == Loan::Fund) << planNo;
        // More than one row of returns means a choice of funds. Plans that pay the best of the
        // first seven prices must not have it, even with fund details.
        EXPECT_EQ(Rows<tariff::PlanNAVReturn>(planNo).size() > 1, plan->traits.fundDetails && !plan->traits.unit.bestOfFirstSeven) << planNo;
    }
}

}
}
