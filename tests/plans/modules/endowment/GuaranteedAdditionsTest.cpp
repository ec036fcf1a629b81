/*
 * Checks plans 112, 151, 162 and 167, which add a fixed amount for each year instead of relying on
 * declared bonus. The fixture removes bonus and premium rates and leaves a stored premium of
 * 10,000, so that additions and premiums can be told apart in each total. Paid() builds the
 * policy, and each test asks the plans for guaranteed, special, paid-up or maturity values. The
 * working lines are compared too, so a change of wording or order fails as much as a wrong amount.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

class GuaranteedAdditions : public PlanTest {
protected:
    GuaranteedAdditions()
    {
        for (const char* table : {"Bonus", "BasicPremium"}) db->Run(QString("delete from ") + table);
        db->Run("update InsurancePlan set SurrenderTable = '1'");
        // 75 ‰ of 5,00,000 are 37,500 a year, 1,50,000 after four years.
        db->Run("update InsurancePlan set GuranteedAddition = 75 where PlanInternalNo = 151");    // the insurer's tariff brings it
        // Factors exist for durations of two and four years only. For other durations the
        // additions have no cash value, which some of the amounts below rely on.
        AddRows("Surrender", {"FactorTable\tPolicyTerm\tDuration\tSurrenderFactor", "1A\t20\t4\t30", "1A\t20\t2\t30"});
    }
    // 5,00,000 over 20 years from 1 September 2003, at 10,000 a year.
    static BenefitArgs Paid(int years, int gone, const char* mode = "Y")
    {
        BenefitArgs args{Policy(30, 20, 5'00'000, mode, {2003, 9, 1})};
        args.FUP = args.DOC.addYears(years);
        args.AsOnDate = args.DOC.addYears(gone);
        args.Premium = 10'000;
        return args;
    }
    const QString line = QString(42, '_');
};

// The first premium is left out and 30 % of the others count, 9,000 after four years, plus 30 % of
// the additions: 1,50,000 in plans 112 and 151, 1,00,000 in plans 162 and 167. After one year
// nothing is left. Plan 162 still writes its whole working then, while plan 167 stops after the
// premiums.
TEST_F(GuaranteedAdditions, GuaranteedValues)
{
    const QStringList fourYears{"Annual Premium :10000.00", "No. Of Premium Paid :4", "Total Premium : (10000.00*4) - 10000.00"};
    const QStringList oneYear{"Annual Premium :10000.00", "No. Of Premium Paid :1", "Total Premium : (10000.00*1) - 10000.00"};
    const QStringList withBonus = fourYears + QStringList{"Cash Value of Total Premium : (10000.00*4) - (10000.00) * 0.3 ",
                                                          "G.A. :100000.00",
                                                          "Bonus :0.00",
                                                          "Surr. Factor :30.00",
                                                          "Cash Value of G.A. + Bonus (Guranteed Value ) = 100000.00*30.00/100",
                                                          "Guranteed Value :9000.00",
                                                          "GSV :9000.00 + 30000.00",
                                                          line};
    const struct {
        int plan, years;
        Money value;
        QStringList lines;
    } cases[] = {{112, 4, 54'000,
                  fourYears + QStringList{"Total Premium : (10000.00*4) * 0.2 ", "Guranteed Value : 9000.00", "Surr. Factor :30.00",
                                          "Guranteed Addition = 150000.00*30.00/100", "Guranteed Value :9000.00", "GSV :9000.00 + 45000.00", line}},
                 {151, 4, 54'000,
                  fourYears + QStringList{"Guranteed Value : 9000.00", "Surr. Factor :30.00", "Guranteed Addition = 150000.00*30.00/100",
                                          "Guranteed Value :9000.00", "GSV :9000.00 + 45000.00", line}},
                 {162, 4, 39'000, withBonus},
                 {162, 1, 0,
                  oneYear + QStringList{"G.A. :25000.00", "Bonus :0.00", "Surr. Factor :0.00",
                                        "Cash Value of G.A. + Bonus (Guranteed Value ) = 25000.00*0.00/100", "Guranteed Value :0.00",
                                        "GSV :0.00 + 0.00", line}},
                 {167, 4, 39'000, withBonus},
                 {167, 1, 0, oneYear}};
    for (const auto& c : cases) {
        Working working;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedSurrenderValue(Paid(c.years, c.years), working), c.value) << c.plan << ' ' << c.years;
        EXPECT_EQ(working.Lines(), c.lines) << c.plan << ' ' << c.years;
    }
    BenefitArgs single = Paid(1, 3, "P");
    // Mode P needs a paying term of 1 as well. The one premium counts at 90 %, and there is no
    // special value beside it.
    single.PremiumPayingTerm = 1;
    for (const int plan : {112, 151, 162}) {
        Working working;
        EXPECT_EQ(MakePlan(plan)->CalcGuaranteedSurrenderValue(single, working), 9'000) << plan;
        EXPECT_EQ(working.Lines()[1], "Guranteed Value :10000.00* 0.9");
        EXPECT_EQ(MakePlan(plan)->CalcSpecialSurrenderValue(single, NoWorking), 0) << plan;
    }
    // A share of all premiums, when that is more.
    BenefitArgs tenYears = Paid(3, 3);
    // Over ten years the share is 40 % of all three premiums, 12,000, against 30 % of two, 6,000.
    // Over twenty it was 20 %: 8,000 for four premiums, less than the 9,000 of the other way.
    tenYears.Term = tenYears.PremiumPayingTerm = 10;
    EXPECT_EQ(MakePlan(112)->CalcGuaranteedSurrenderValue(tenYears), 12'000);
}

// A tenth of the premiums gives a paid-up value, a surrender takes more.
TEST_F(GuaranteedAdditions, SpecialValues)
{
    // The paid-up value is the paid share of the sum with the additions: in plan 112 after four
    // years 4/20 of 5,00,000 and 1,50,000. The special value is 30 % of that. After two years it
    // is 0 although a factor is stored, so the plan itself refuses it. In plan 167 a single year
    // already gives a paid-up value.
    const struct {
        int plan, years;
        Money paidUp, special;
    } cases[] = {{112, 1, 0, 0},
                 {112, 2, 1'25'000, 0},
                 {112, 4, 2'50'000, 75'000},
                 {151, 4, 2'50'000, 75'000},
                 {162, 2, 1'00'000, 0},
                 {162, 4, 2'00'000, 60'000},
                 {167, 1, 50'000, 0},
                 {167, 2, 1'00'000, 0},
                 {167, 4, 2'00'000, 60'000}};
    for (const auto& c : cases) {
        const auto plan = MakePlan(c.plan);
        EXPECT_EQ(plan->CalcPaidUpValue(Paid(c.years, c.years)), c.paidUp) << c.plan << ' ' << c.years;
        EXPECT_EQ(plan->CalcSpecialSurrenderValue(Paid(c.years, c.years), NoWorking), c.special) << c.plan << ' ' << c.years;
    }
    Working working;
    MakePlan(112)->CalcSpecialSurrenderValue(Paid(4, 4), working);
    EXPECT_EQ(working.Lines(), (QStringList{"Surr.Value Factor :30.00", "PaidUp Value :250000.00", "SSV = 250000.00*30.00/100", line}));
}

TEST_F(GuaranteedAdditions, Plan151WorksOutThePremiumAnew)
{
    // As soon as a rate exists the stored 10,000 no longer counts: 30 % of two premiums of 14,648
    // are 8,789. Three years have no factor, so no additions come on top.
    AddRates(151, {.ages = {30}, .terms = {20}});    // 29.2959 ‰: 14,648
    BenefitArgs args = Paid(3, 3);
    EXPECT_EQ(MakePlan(151)->CalcSurrenderValue(args), 8'789);
}

TEST_F(GuaranteedAdditions, Plan167HasNoLoyalty)
{
    // All plans get a loyalty type here, so that the missing 50,000 in plan 167 is due to the plan
    // and not to its row. 100 ‰ of 5,00,000 would be that amount.
    db->Run("update InsurancePlan set LoyaltyAdditionType = 'LOY'");
    ForgetTariff();
    BenefitArgs args = Paid(20, 20);
    args.LoyaltyRate = 100;
    args.LoyaltyBasis = "S";
    EXPECT_EQ(MakePlan(162)->CalcMaturityValue(args), 5'00'000 + 1'25'000 + 50'000);
    EXPECT_EQ(MakePlan(167)->CalcMaturityValue(args), 5'00'000 + 1'25'000);
}

// An addition is 25,000 a year and stops at 1,25,000. Plan 162 counts half years, 62,500 for 30
// months paid, but whole ones for a loan; plan 167 counts whole years in either row with 20 years
// of payment that ends early. When all premiums are paid the time gone decides: a single premium
// after 42 months has earned three years.
TEST_F(GuaranteedAdditions, EndAfterFiveYears)
{
    const struct {
        int plan, ppt, paid, gone;    // months
        bool forLoan;
        Money additions;
    } cases[] = {{162, 20, 30, 36, false, 62'500}, {162, 20, 30, 36, true, 50'000},   {162, 20, 96, 96, false, 1'25'000},
                 {162, 1, 12, 42, false, 75'000},  {162, 3, 36, 42, false, 1'00'000}, {167, 20, 30, 36, false, 50'000},
                 {167, 20, 48, 42, false, 75'000}, {167, 3, 36, 54, false, 1'00'000}, {167, 20, 96, 96, false, 1'25'000}};
    for (const auto& c : cases) {
        BenefitArgs args = Paid(0, 0);
        args.PremiumPayingTerm = c.ppt;
        args.FUP = args.DOC.addMonths(c.paid);
        args.AsOnDate = args.DOC.addMonths(c.gone);
        // This flag is what asks for the loan's view: the part of a year then drops out, and 30
        // months count as two years.
        args.NoInterimBonus = c.forLoan;
        EXPECT_EQ(MakePlan(c.plan)->CalcGuaranteedAddition(args, args.FUP), c.additions) << c.plan << ' ' << c.ppt << ' ' << c.paid;
    }
}

}
}
