/*
 * Checks the figures and refusals of unit-linked plans numbered from 172 to 197: allocation,
 * charges, cover, claims, pensions, surrender and entry checks. Args builds a policy whose as-on
 * date and paid-to date are counted in months from its start, and the distance between the two
 * puts a case in force, in grace or in lapse. The tests make a plan by its number and compare its
 * answers with a table of cases. With a price of 10, a fund of 10,000 units is worth 1,00,000.
 * Expected messages are numbers joined by commas, and an empty string means that nothing was
 * refused.
 */
#include "plans/PlanTest.h"
#include "plans/benefits/CoverInAll.h"

namespace plans {
namespace {

// Two starting dates, because several limits differ for policies that start from changed on. A
// case names the date whose limits it expects; Checks tries plan 188 on the day before, on the day
// itself and on the day after.
const QDate doc(2009, 6, 1), changed(2010, 1, 1);

// Dying costs 1.2 ‰ a year at every age.
class OlderUnitLinked : public PlanTest {
protected:
    OlderUnitLinked()
    {
        // The first string names the columns, parted by tabs, and the strings after it are rows in
        // that order.
        QStringList deaths{"PlanInternalNo\tAge\tYlyPremium"};
        // Ages 30 to 44 take a holder of 30 through the ten years of his policy.
        // RiskOfTheFirstMonth expects the same 1.2 ‰ of plans 188, 191, 193 and 197, though no
        // rows are added for them here, so changing this list or the rate can move their cases
        // too.
        for (const int plan : {172, 173, 180, 194})
            for (int age = 30; age < 45; ++age) deaths.append(QString("%1\t%2\t1.2").arg(plan).arg(age));
        AddRows("Mortality", deaths);
    }
    // 30,000 a year for ten years, by a holder of 30, at a price of 10.
    static BenefitArgs Args(int monthsOn, int monthsPaid, Money sum = 0, const QString& mode = "Y")
    {
        BenefitArgs args{Policy(30, 10, sum, mode, doc)};
        // A policy 40 months on with 12 paid is 28 months in arrears; one 12 months on with 24
        // paid is a year ahead.
        args.AsOnDate = doc.addMonths(monthsOn);
        args.FUP = doc.addMonths(monthsPaid);
        args.Premium = 30'000;
        args.NAV = 10;
        // Without a sum there are no members, and AccountsAfterAYear then has no cost of death in
        // its figures. With one, the holder comes first and his wife second; Checks relies on that
        // order when it changes Members[1].
        if (sum > 0) args.Members = {{1, args.HolderBirthDate, "P", sum}, {2, args.HolderBirthDate, "S", 1'00'000}};
        return args;
    }
    // Runs the account from the first day of the policy to the as-on date, so that a case at month
    // 0 shows the first premium less one round of charges.
    static Money Units(int plan, const BenefitArgs& args) { return MakePlan(plan)->ProjectUnits(args, {0, args.DOC, args.AsOnDate}); }
};

// Premiums less what is kept back and its tax of 10.3 %, thirteen fees of 60 and then 20, taxed in some plans.
TEST_F(OlderUnitLinked, AccountsAfterAYear)
{
    // Plan 188 keeps back 24 % of the first 30,000 and the tax on that: 1 - 0.24 × 1.103 =
    // 0.73528, which leaves 2,205.84 of 3,000 units. Twelve fees of 60 are 72 units, or 79.416
    // with tax, and the fee of 20 that opens the second year is 2.206. Plan 180 has no tax in
    // these figures: 73.5 % of 3,000 is 2,205, and the fees stay at 72 and 2.
    const struct {
        int plan;
        Money units;
    } cases[] = {{180, 2'205 - 72 + 2'850 - 2},
                 {187, 2'550 - 72 + 731.25 - 2},    // the second premium is a quarter
                 {188, 2'205.84 - 79.416 + 2'867.64 - 2.206},
                 {193, 2'123.115 - 79.416 + 2'834.55 - 2.206},
                 {173, 5'100 - 13 * 1.5},
                 {172, 5'445 - 13 * 1.5 - 2 * 3},    // and a tenth ‰ of all premiums twice
                 {181, 2'505 + 2'925 - 72 - 2},
                 {191, 2'454.015 - 79.416 + 2'917.275 - 2.206},
                 {194, 2'040.39 - 79.416 + 2'834.55 - 2.206},
                 {197, 2'040.39 - 79.416 + 2'834.55 - 2.206}};
    // Month 12 itself is included, which brings in the second premium and the thirteenth fee.
    for (const auto& c : cases) EXPECT_EQ(Units(c.plan, Args(12, 24)), c.units) << c.plan;
}

// Of a first premium. Between two bands nothing buys units; plans 172 and 181 go by the instalment.
TEST_F(OlderUnitLinked, AllocationBands)
{
    // The premiums sit at the edges of the bands. Paid at once, plan 180 gives 95.75 % up to
    // 4,00,000 and 96 % from 4,00,001; in plan 188 a yearly 1,50,000 gets 76 %, while 50 paise
    // more fall between two bands.
    const struct {
        int plan;
        const char* mode;
        Money premium, percent;
    } cases[] = {{172, "Y", 9'000, 87},      {172, "Y", 9'500, 0},         {172, "H", 5'000, 87},        {172, "Y", 5'00'000, 92},
                 {172, "P", 15'000, 96},     {173, "H", 5'000, 84},        {173, "Y", 9'500, 0},         {173, "P", 49'000, 95},
                 {173, "P", 5'00'000, 96.7}, {180, "P", 4'00'000, 95.75},  {180, "P", 4'00'001, 96},     {180, "P", 6'00'001, 96.75},
                 {180, "Y", 3'00'001, 77},   {181, "M", 6'000, 83.5},      {181, "M", 4'000, 0},         {187, "Y", 19'000, 0},
                 {187, "Y", 6'00'001, 86.5}, {188, "Y", 1'50'000, 76},     {188, "Y", 1'50'000.50, 0},   {188, "P", 4'00'001, 95.5},
                 {191, "M", 4'000, 83.5},    {191, "Y", 75'001, 84.25},    {191, "Y", 5'00'000, 85.75},  {191, "Y", 5'00'001, 86.5},
                 {193, "Y", 75'000.50, 0},   {193, "Y", 75'001, 74.5},     {194, "P", 10'00'000, 95.75}, {194, "P", 10'00'000.01, 96},
                 {194, "Y", 1'00'001, 71.5}, {197, "P", 15'00'000, 95.75}, {197, "P", 15'00'000.01, 96}, {197, "Y", 1'50'001, 72}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(0, 0, 0, c.mode);
        args.Premium = c.premium;
        // An amount of 1,000 at a price of 10 would buy 100 units, so the units allocated read
        // directly as a percentage.
        EXPECT_EQ(MakePlan(c.plan)->CalcUnitsAllocated(args, {doc, 1'000}), c.percent) << c.plan << c.mode << c.premium;
    }
}

// Children who enter at 0, 4 or 5 are covered from their seventh birthday and those of 10 or 11
// from their twelfth, while a child of 12 in plan 173 waits two years.
TEST_F(OlderUnitLinked, DeathOfAChildPaysTheFundUntilTheRiskBegins)
{
    const struct {
        int plan, age, years;
    } cases[] = {{173, 4, 3}, {173, 5, 2}, {173, 12, 2}, {180, 0, 7}, {180, 10, 2}, {180, 11, 1}, {188, 4, 3}, {193, 11, 1}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(12 * c.years, 120, 3'00'000);
        args.HolderBirthDate = doc.addYears(-c.age);
        args.Units = 1'000;
        // The fund is 1,000 units at 10. Plan 173 pays it on top of the sum, 3,10,000, and the
        // other plans pay the sum without it.
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.plan == 173 ? 3'10'000 : 3'00'000) << c.plan << ' ' << c.age;
        // One day earlier the risk hasn't begun, and the fund of 10,000 is paid alone.
        args.AsOnDate = args.AsOnDate.addDays(-1);
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), 10'000) << c.plan << ' ' << c.age;
    }
}

// His sum of 3,00,000, seven premiums to come, which the insurer pays, and the fund of 1,00,000 that the family keeps. One that was missed
// isn't among them once its grace is over. Once lapsed, only the fund.
TEST_F(OlderUnitLinked, TheCoverOfAFamilyHoldsItsFund)
{
    // With 36 months paid: 3,00,000 + 7 × 30,000 + 1,00,000 = 6,10,000. At month 37 the premium
    // due at 36 is still in its grace and counts. At month 50 those due at 36 and 48 have both
    // dropped out, which leaves five: 3,00,000 + 1,50,000 + 1,00,000 = 5,50,000.
    for (const int plan : {194, 197})
        for (const auto& [months, paid, cover] : {std::tuple(30, 36, 6'10'000), {37, 36, 6'10'000}, {50, 36, 5'50'000}, {40, 12, 1'00'000}}) {
            BenefitArgs args = Args(months, paid, 3'00'000);
            args.Units = 10'000;
            EXPECT_EQ(CalcCoverInAll(*FindPlan(plan), args), cover) << plan << ' ' << months;
        }
}

// A fund of 1,00,000, his sum of 3,00,000, hers of 1,00,000 and seven premiums to come.
TEST_F(OlderUnitLinked, Plan197PaysByWhoDies)
{
    // The kind selects the claim. Kind 4 adds up the four amounts, 3,00,000 + 1,00,000 + 2,10,000
    // + 1,00,000 = 7,10,000, and after a lapse it is left with the fund. Kind 5 pays nothing in
    // either state.
    const struct {
        int kind;
        Money inForce, lapsed;
    } cases[] = {{1, 2'00'000, 2'00'000}, {2, 1'00'000, 0}, {3, 4'00'000, 1'00'000}, {4, 7'10'000, 1'00'000}, {5, 0, 0}};
    // Thirty months on with 36 paid is in force, 40 months on with 12 paid has lapsed. Both get
    // the same fund, so a difference between the two columns comes from the cover.
    BenefitArgs inForce = Args(30, 36, 3'00'000), lapsed = Args(40, 12, 3'00'000);
    inForce.Units = lapsed.Units = 10'000;
    for (const auto& c : cases) {
        EXPECT_EQ(MakePlan(197)->CalcClaimValueOnDate(inForce, c.kind), c.inForce) << c.kind;
        EXPECT_EQ(MakePlan(197)->CalcClaimValueOnDate(lapsed, c.kind), c.lapsed) << c.kind;
    }
}

TEST_F(OlderUnitLinked, RiskOfTheFirstMonth)
{
    // The charge is a twelfth of 1.2 ‰, with tax of 10.3 %. In plan 180 the first fee of 60 leaves
    // a fund of 21,990, so 1,28,010 are at risk: 12.80, or 14.12 with tax. Together with the fee
    // that is 74.12, or 7.412 units. Plan 194 covers 1,50,000 + 9 × 30,000 = 4,20,000, which costs
    // 46.33 with tax beside a taxed fee of 66.18: 11.251 units.
    const struct {
        int plan;
        Money units;
        const char* on;
    } cases[] = {{180, 2'205 - 7.412, "the sum less the fund"},
                 {188, 2'205.84 - 8.03, "the same, with taxed fees"},
                 {193, 2'123.115 - 8.039, "the same"},
                 {173, 2'550 - 3.155 - 16.5, "the whole sum, and 1.1 ‰ of it in the first years"},
                 {191, 2'454.015 - 8.273, "the whole sum"},
                 {194, 2'040.39 - 11.251, "the sum and nine premiums"},
                 {197, 2'040.39 - 12.354, "both sums and nine premiums"}};
    for (const auto& c : cases) EXPECT_EQ(Units(c.plan, Args(0, 12, 1'50'000)), c.units) << c.plan << ": " << c.on;
}

// The sum is 3,00,000, the accident amount 50,000 and the fund 1,00,000. In force, plans 180 and
// 193 pay the first two, 3,50,000, and plans 172 and 173 add the fund. Plans 194 and 197 pay the
// sum and the seven premiums to come, 3,00,000 + 2,10,000. After its lapse plan 180 still pays the
// fund.
TEST_F(OlderUnitLinked, DeathClaims)
{
    const struct {
        int plan, months, paid;
        Money claim;
    } cases[] = {{180, 30, 36, 3'50'000}, {193, 30, 36, 3'50'000}, {173, 30, 36, 4'50'000}, {172, 30, 36, 4'50'000},
                 {194, 30, 36, 5'10'000}, {197, 30, 36, 5'10'000}, {180, 40, 12, 1'00'000}, {193, 20, 12, 0}};    // 193 has lapsed
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.paid, 3'00'000);
        args.AccidentAmount = 50'000;
        args.Units = 10'000;
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.claim) << c.plan << ' ' << c.months;
    }
}

// A month from 31 May is whole on the last day of June.
TEST_F(OlderUnitLinked, LapsesAfterAWholeMonth)
{
    // The month runs from the due date of 31 May 2010. June has no 31st, so it is complete on the
    // 30th: on the 29th the sum is still paid, a day later nothing, although there are units.
    BenefitArgs args = Args(0, 0, 3'00'000);
    args.DOC = {2009, 5, 31};
    args.FUP = {2010, 5, 31};
    args.Units = 1'000;
    for (const auto& [date, claim] : {std::pair(QDate(2010, 6, 29), 3'00'000), {{2010, 6, 30}, 0}}) {
        args.AsOnDate = date;
        EXPECT_EQ(MakePlan(193)->CalcDeathClaimValue(args), claim) << date.day();
    }
}

TEST_F(OlderUnitLinked, TopUpsAllowed)
{
    // Plan 194 allows a quarter of the premiums paid, 90,000 / 4 = 22,500, less the 5,000 already
    // topped up. At month 48, three years after that top-up, plan 197 has the full 22,500 and plan
    // 194 allows nothing more.
    const struct {
        int plan, months;
        Money most;    // with three premiums paid and 5,000 topped up
    } cases[] = {{173, 30, 3'00'000}, {172, 120, 9'99'99'99'999}, {180, 30, 0}, {194, 30, 17'500}, {194, 47, 17'500},
                 {194, 48, 0},        {197, 48, 22'500}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, 36);
        args.TopUps = {{doc.addYears(1), 5'000}};
        EXPECT_EQ(MakePlan(c.plan)->GetMaxTopUps(args), c.most) << c.plan << ' ' << c.months;
    }
}

TEST_F(OlderUnitLinked, IllnessRiders)
{
    // The term offered can be shorter than the policy: 40 years at 30 get a rider of 30, and 80
    // years at 20 get one of 35. For a policy of nine years plan 188 offers a term of 0.
    const struct {
        int plan, age, term, ppt;    // of the policy
        int offeredTerm, offeredPpt;
        const char* messages;    // for a rider of nine years that is paid for as long as the policy runs
    } cases[] = {{172, 30, 40, 1, 30, 1, "82,84"}, {173, 20, 80, 80, 35, 35, "82"},  {180, 30, 15, 1, 15, 20, "135"}, {188, 30, 15, 3, 15, 15, "135"},
                 {188, 30, 9, 3, 0, 9, "135"},     {193, 25, 30, 30, 30, 30, "135"}, {191, 30, 15, 1, 15, 1, "82,84"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, c.term, 2'00'000, "Y", doc);
        policy.PremiumPayingTerm = c.ppt;
        // Filled by position: nine years of cover, paid for c.term years. The paying term is
        // therefore longer than the cover in each case but the one whose policy also lasts nine
        // years.
        const TRider rider{0, 3, 9, c.term, 1'00'000, 0, policy.HolderBirthDate};
        const auto plan = MakePlan(c.plan);
        EXPECT_EQ(plan->GetRiderDefaultTerm(policy, rider), c.offeredTerm) << c.plan;
        EXPECT_EQ(plan->GetRiderDefaultPPT(policy, rider), c.offeredPpt) << c.plan;
        EXPECT_EQ(Join(plan->ValidateRider(policy, rider)), c.messages) << c.plan;
    }
}

// A fund of 1,00,000 at 40, and an annuity of 70 ‰ for it.
TEST_F(OlderUnitLinked, Pensions)
{
    // The rates stand under plan 189, and plans 172, 181 and 191 are expected to take their
    // annuity from there: 70 ‰ of 1,00,000 is 7,000. Age 40 is where a ten-year policy of a holder
    // of 30 vests.
    AddRows("BasicPremiumAnnuity", {"PlanInternalNo\tAge\tAnnuityOptionInternalNo\tMode\tFromDefermentPeriod\tToDefermentPeriod\tRate",
                                    "189\t40\t149\tY\t0\t99\t70", "189\t40\t158\tY\t0\t99\t70"});
    // Vesting falls at month 120. Up to month 131 a choice of cash pays out the fund, and the
    // first annuity is due at 132. Month 840 is the holder's hundredth birthday, when plan 191
    // returns the price of 95,000 under option 158 in place of the annuity.
    const struct {
        int plan, option, months;
        bool cash;
        Money due, onDeath;
    } cases[] = {{172, 149, 131, true, 1'00'000, 0},    // in cash throughout the year of vesting
                 {172, 149, 131, false, 0, 1'00'000},
                 {172, 158, 132, false, 7'000, 0},    // of the fund, not of the price on record
                 {181, 158, 132, true, 0, 0},
                 {181, 158, 840, false, 7'000, 1'00'000},
                 {191, 158, 840, false, 95'000, 0},    // that price comes back at 100
                 {191, 149, 852, false, 7'000, 1'00'000}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, 120);
        args.Units = 10'000;
        // The price on record differs from the fund of 1,00,000, so a result shows which of the
        // two it was worked from.
        args.NCO = 95'000;
        args.AnnuityMode = "Y";
        args.AnnuityOptionInternalNo = c.option;
        args.CashOption = c.cash;
        EXPECT_EQ(MakePlan(c.plan)->CalcMaturityValue(args), c.due) << c.plan << ' ' << c.months;
        EXPECT_EQ(MakePlan(c.plan)->CalcDeathClaimValue(args), c.onDeath) << c.plan << ' ' << c.months;
    }
    // Six months on, before vesting, a death pays the sum even though the policy holds no units.
    for (const int plan : {172, 181, 191}) EXPECT_EQ(MakePlan(plan)->CalcDeathClaimValue(Args(6, 12, 50'000)), 50'000) << plan << " without units";
}

TEST_F(OlderUnitLinked, Surrenders)
{
    // The fund is 1,00,000, so a value is 1,000 times its percentage. Plan 180 pays nothing before
    // three years are complete, and at month 120 its term of ten years is over, which leaves
    // nothing to surrender.
    const struct {
        int plan;
        const char* mode;
        int months;    // gone and paid
        int percent;
    } cases[] = {{180, "Y", 35, 0},   {180, "Y", 36, 100}, {180, "Y", 120, 0}, {172, "M", 12, 40},  {172, "M", 13, 60},
                 {172, "M", 24, 100}, {172, "P", 11, 96},  {172, "P", 12, 98}, {172, "P", 24, 100}, {173, "M", 3, 0},
                 {173, "M", 4, 100},  {173, "M", 6, 40},   {173, "M", 17, 85}, {173, "P", 12, 99},  {173, "P", 13, 100}};
    for (const auto& c : cases) {
        BenefitArgs args = Args(c.months, c.months, 0, c.mode);
        args.Units = 10'000;
        EXPECT_EQ(MakePlan(c.plan)->CalcSurrenderValue(args), 1'000 * c.percent) << c.plan << c.mode << c.months;
    }
}

TEST_F(OlderUnitLinked, Checks)
{
    // Many rows stand in pairs around a limit. Plan 191 allows 20 yearly premiums of cover at 40
    // and 10 at 41, so 2,00,000 and 1,00,000 pass while 2,05,000 and 1,05,000 are refused. Plan
    // 180 asks for 7.5 premiums over 15 years: 1,50,000 is enough for 20,000 a year and 1,45,000
    // isn't.
    const struct {
        int plan;
        QDate from;
        const char* mode;
        Money premium;
        int age, term, ppt;
        Money sum;
        const char* messages;
    } cases[] = {{180, doc, "Y", 20'000, 30, 15, 15, 1'50'000, ""},
                 {180, doc, "Y", 20'000, 30, 15, 15, 1'45'000, "136"},
                 {180, doc, "Y", 20'000, 56, 10, 10, 2'05'000, "142"},
                 {180, doc, "P", 9'000, 66, 5, 1, 11'250, "124,28"},
                 {187, doc, "Y", 30'000, 30, 15, 5, 2'25'000, ""},
                 {187, doc, "Y", 19'000, 61, 5, 5, 1'00'000, "146,147,136"},
                 {188, changed.addDays(-1), "Y", 10'000, 30, 10, 5, 50'000, ""},
                 {188, changed, "Y", 10'000, 30, 20, 5, 55'000, "192"},
                 {188, changed.addDays(1), "Y", 15'000, 30, 20, 5, 80'000, "165"},
                 {188, doc, "Y", 10'000, 55, 20, 3, 1'00'000, "150"},
                 {188, changed.addDays(1), "Y", 15'000, 55, 20, 3, 75'000, ""},    // no longer
                 {193, changed, "E", 1'200, 30, 15, 15, 75'000, ""},
                 {193, changed, "E", 1'200, 30, 14, 14, 75'000, "190"},
                 {193, doc, "E", 1'200, 30, 15, 15, 75'000, "169"},
                 {193, changed, "Y", 12'500, 30, 12, 12, 65'000, "119"},
                 {193, doc, "Y", 8'000, 30, 15, 15, 40'000, ""},
                 {193, changed, "Y", 8'000, 30, 15, 15, 40'000, "151"},
                 {194, doc, "P", 41'000, 40, 10, 1, 1'02'000, "177,111"},    // 2.5 premiums, cut down to the step
                 {193, doc, "Y", 10'000, 45, 20, 20, 3'10'000, "166"},
                 {173, doc, "Y", 9'500, 30, 70, 70, 50'000, "119"},
                 {173, doc, "P", 25'000, 30, 70, 1, 10'000, "1"},
                 {172, doc, "Y", 10'000, 30, 10, 10, 1'20'000, "121"},
                 {172, doc, "Y", 10'000, 30, 10, 10, 1'00'000, ""},
                 {181, doc, "Y", 10'000, 68, 5, 5, 0, ""},
                 {181, doc, "Y", 10'000, 68, 5, 5, 50'000, "134"},
                 {191, changed, "Y", 9'000, 30, 15, 15, 0, "194"},
                 {191, changed, "Y", 10'500, 30, 15, 15, 0, "119"},
                 {191, changed, "Y", 15'000, 78, 5, 5, 0, "197"},
                 {191, changed, "P", 30'000, 78, 5, 1, 0, ""},
                 {191, doc, "P", 20'000, 70, 5, 1, 25'000, "33,120"},
                 {191, doc, "Y", 10'000, 40, 15, 15, 2'00'000, ""},
                 {191, doc, "Y", 10'000, 40, 15, 15, 2'05'000, "133"},
                 {191, doc, "Y", 10'000, 41, 15, 15, 1'00'000, ""},
                 {191, doc, "Y", 10'000, 41, 15, 15, 1'05'000, "171"},
                 {194, changed, "Y", 10'000, 30, 12, 12, 50'000, "199"},
                 {194, doc, "P", 1'00'000, 46, 10, 1, 1'30'000, "178"}};
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, c.term, c.sum, c.mode, c.from);
        policy.PremiumPayingTerm = c.ppt;
        policy.Premium = c.premium;
        EXPECT_EQ(Join(MakePlan(c.plan)->ValidatePolicy(policy)), c.messages) << c.plan << c.mode << ' ' << c.premium << ' ' << c.age << ' ' << c.sum;
    }
    // One policy is changed step by step from here on, and a check sees what the steps before it
    // left behind, so their order matters.
    BenefitArgs couple = Args(0, 12, 1'50'000);
    const auto plan197 = MakePlan(197);
    EXPECT_EQ(Join(plan197->ValidatePolicy(couple)), "165") << "the wife's sum";
    couple.Members[1].SumAssured = 2'00'000;
    couple.Term = couple.PremiumPayingTerm = 15;
    EXPECT_EQ(Join(plan197->ValidatePolicy(couple)), "187");
    // Without a premium there is nothing to measure the sum against. The lowest sum is then a flat
    // 50,000, which is why 49,000 is refused below and 51,000 passes.
    couple.Premium = 0;
    EXPECT_EQ(plan197->GetMinSA(couple), 50'000) << "while the premium isn't known";
    for (const auto& [sum, messages] : {std::pair(49'000, "5"), {51'000, ""}}) {    // Nor is the step asked for then.
        couple.Members[1].SumAssured = sum;
        EXPECT_EQ(Join(plan197->ValidateMembers(couple)), messages) << sum;
    }
    // The premium is put back before the wife is taken out, so that her absence is what draws the
    // message.
    couple.Premium = 30'000;
    couple.Members.pop_back();
    EXPECT_EQ(Join(plan197->ValidatePolicy(couple)), "188");
}

TEST_F(OlderUnitLinked, Terms)
{
    // An empty list has no front or back to read; it becomes three zeros, as for entry at 66 in
    // plan 180.
    const auto ends = [](const std::vector<int>& terms) {
        return terms.empty() ? std::tuple(0, 0, 0) : std::tuple(terms.front(), terms.back(), int(terms.size()));
    };
    const struct {
        int plan, age;
        QDate from;
        // The count shows gaps that the two ends would hide: from changed on, plan 193 runs from
        // 10 to 30 years with 17 terms and not 21.
        std::tuple<int, int, int> terms;    // the shortest, the longest and how many
    } cases[] = {{180, 10, doc, {8, 20, 13}}, {180, 66, doc, {0, 0, 0}},        {187, 50, doc, {5, 15, 11}}, {188, 60, changed, {10, 15, 6}},
                 {193, 20, doc, {5, 30, 26}}, {193, 20, changed, {10, 30, 17}}, {173, 30, doc, {70, 70, 1}}, {197, 55, doc, {10, 15, 6}},
                 {191, 50, doc, {5, 35, 31}}, {191, 50, changed, {10, 35, 26}}};
    for (const auto& c : cases) EXPECT_EQ(ends(MakePlan(c.plan)->GetTermList(c.age, c.from)), c.terms) << c.plan << ' ' << c.age;

    const auto plan = MakePlan(194);
    EXPECT_EQ(plan->GetEntryTermList(40, 17, doc), std::vector{8});
    EXPECT_EQ(plan->GetEntryTermList(55, 1, doc), std::vector{20});
    // Where no term fits, this list throws and doesn't come back empty: at 40, 17 still gives a
    // term and 18 throws.
    EXPECT_THROW(plan->GetEntryTermList(40, 18, doc), DatabaseError);
    // Three years are missing at 55 for a start at doc, which agrees with message 150 in Checks.
    EXPECT_EQ(MakePlan(188)->GetPPTList(55, 20, doc), (std::vector{1, 4, 5}));
    EXPECT_EQ(MakePlan(188)->GetPPTList(30, 12, changed), (std::vector{1, 3, 4}));
    EXPECT_EQ(MakePlan(191)->GetPPTList(50, 7, changed), std::vector{1});
}

TEST_F(OlderUnitLinked, SumsForAPremium)
{
    // The premium asked for is first moved to an amount that the plan accepts, up from 4,000 to
    // 5,000 or down from 45,500 to 45,000. For this term of ten years the sum is then five yearly
    // premiums: 5,500 each half-year are 11,000 a year and 55,000 of cover, and 1,000 a month
    // gives 60,000. A single premium counts as one year's.
    const struct {
        int plan;
        const char* mode;
        Money premium, cut, sum;
    } cases[] = {{180, "Y", 4'000, 5'000, 25'000},     {180, "H", 5'700, 5'500, 55'000},     {180, "P", 45'500, 45'000, 2'25'000},
                 {187, "Y", 45'000, 40'000, 2'00'000}, {188, "P", 15'000, 20'000, 1'00'000}, {193, "E", 1'130, 1'000, 60'000}};
    for (const auto& c : cases) {
        const Found found = MakePlan(c.plan)->CalcSAFromPremium(Policy(30, 10, 0, c.mode, doc), c.premium, false);
        EXPECT_EQ(found.achieved, c.cut) << c.plan << c.mode;
        EXPECT_EQ(found.value, c.sum) << c.plan << c.mode;
    }
}

}
}
