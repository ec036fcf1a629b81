/*
 * Checks four health plans: 903 and 904 price each member from a rate table, while in 901 and 902
 * the premium buys fund units that bear the charges. Member and Family build insured persons and a
 * policy that starts on June2012, and the tests hand these to a plan for premiums, messages,
 * benefits and fund values. The fixture creates its plan before SetUp adds the rates, so a plan
 * has to read them when it is asked.
 */
#include "plans/PlanTest.h"
#include "plans/underwriting/Medical.h"

namespace plans {
namespace {

// The second rate of plan 903 for P begins on this very day, so a policy that starts on it must
// get 2500 and not 2100.
const QDate June2012(2012, 6, 1);

class HealthTest : public PlanTest {
protected:
    void SetUp() override
    {
        // In plan 903 number 9 holds the whole price of a member; in plan 901 it is charged for
        // the hospital and number 10 for surgery. Ages without a row, such as 40 and 44, serve the
        // cases that have no rate.
        AddRows("RiderPremium",
                {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tRelationship\tApplicableFrom\tApplicableTo",
                 "903\t9\t30\t0\t0\t2100\t1700\tP\t1900-01-01\t2012-05-31", "903\t9\t30\t0\t0\t2500\t2000\tP\t2012-06-01\t9999-12-31",
                 "903\t9\t30\t0\t0\t2400\t1800\tS\t1900-01-01\t9999-12-31", "901\t9\t30\t0\t0\t100\t120\t\t1900-01-01\t9999-12-31",
                 "901\t10\t30\t0\t0\t24\t36\t\t1900-01-01\t9999-12-31", "901\t9\t17\t0\t0\t50\t50\t\t1900-01-01\t9999-12-31",
                 "901\t10\t18\t0\t0\t10\t10\t\t1900-01-01\t9999-12-31", "903\t9\t60\t0\t0\t5000\t4000\tS\t1900-01-01\t9999-12-31",
                 "903\t9\t5\t0\t0\t700\t600\tC\t1900-01-01\t9999-12-31"});
    }
    // The age is the one at the start of the policy and may be negative: -2 gives a birth two
    // years later. Members that are looked up by number need a no of their own, since the default
    // is 1 for everybody.
    static THolderDetail Member(const char* relationship, int age, Money sum, const char* sex = "M", int no = 1)
    {
        return {.HolderInternalNo = no,
                .BirthDate = June2012.addYears(-age),
                .Relationship = relationship,
                .SumAssured = sum,
                .Sex = sex,
                .Name = "Asha"};
    }
    // FUP lies a year after AsOnDate, so the policy is in force unless a test moves it. The first
    // member's sum becomes that of the policy, so members must be read before it is moved, and an
    // empty list has no element 0 to read.
    static BenefitArgs Family(std::vector<THolderDetail> members, const char* mode = "Y", int years = 0)
    {
        BenefitArgs args{Policy(30, 50, members.empty() ? Money() : members[0].SumAssured, mode, June2012)};
        args.AsOnDate = June2012.addYears(years);
        args.FUP = args.AsOnDate.addYears(1);
        args.HolderInternalNo = 1;
        args.Members = std::move(members);
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(903);
};

TEST_F(HealthTest, Plan903PricesEveryMember)
{
    // The rates for one lakh are 2500, 1800, 700 and 4000, less 2 % for yearly payment: 1800 gives
    // 1,764. The principal with 2 lakh gets another 500 off. The member marked L is priced from
    // the S row for 60.
    const std::vector family{Member("P", 30, 2'00'000), Member("S", 30, 1'00'000, "F", 2), Member("C", 5, 1'00'000, "M", 3),
                             Member("L", 60, 1'00'000, "F", 4), Member("C", 26, 1'00'000, "M", 5)};
    Working working;
    EXPECT_EQ(plan->CalcPremiumWithWorking(Family(family), 0, working), 4'400 + 1'764 + 686 + 3'920);    // the eldest child is too old
    const QStringList principal{"Name : Asha",
                                "T P : 25, Mode Rebate : -0.5",
                                "T P After Rebate : 24.5",
                                "Annual Premium (24.5 * 200000 / 1000) : 4900",
                                "Yly Premium : 4900",
                                "Premium + Rider Premiums : 4900",
                                "HCB Rebate: (   4900.00-    500.00) =    4400.00",
                                "----------------------------------------"};
    EXPECT_EQ(working.Lines().mid(0, 8), principal) << working.Lines().join('\n').toStdString();
    EXPECT_EQ(working.Lines().size(), 4 * 8);

    // 417 a month less 42; a rider is paid for by the member who has it
    BenefitArgs monthly = Family({family[0]}, "M");
    EXPECT_EQ(plan->CalcPremiumWithWorking(monthly), 375);
    // Half a rupee per thousand of 2,40,000 is 120 a year, so 10 a month. Holder 9 isn't in the
    // family, and the second rider adds nothing.
    monthly.Riders = {{.HolderInternalNo = 1, .RiderInternalNo = 6, .RiderSumAssured = 2'40'000},
                      {.HolderInternalNo = 9, .RiderInternalNo = 6, .RiderSumAssured = 2'40'000}};
    EXPECT_EQ(plan->CalcPremiumWithWorking(monthly), 385);
    EXPECT_EQ(plan->CalcPremiumWithWorking(Family({})), 0);
    EXPECT_EQ(plan->CalcPremiumWithWorking(Family({Member("P", 44, 2'00'000)})), 0);    // no rate
    // The child of 26 above was passed over, but one of 17 can still be covered and has no rate,
    // which brings the premium of the whole family to 0.
    EXPECT_EQ(plan->CalcPremiumWithWorking(Family({family[0], Member("C", 17, 1'00'000, "M", 3)})), 0) << "nobody is insured for nothing";
    EXPECT_EQ(plan->GetApplicableYearList().size(), 59);
}

TEST_F(HealthTest, Plan903ChecksItsMembers)
{
    // The codes are compared as one text, so their order and number count too, and a code may come
    // twice. 4 lakh is the most and sums go in steps of 1 lakh, so 4,01,000 breaks both rules.
    const struct {
        const char* what;
        std::vector<THolderDetail> members;
        const char* messages;
    } cases[] = {
        {"nobody", {}, "156"},
        {"65", {Member("P", 65, 1'00'000)}, ""},
        {"66", {Member("P", 66, 4'00'000)}, "232"},
        {"too much", {Member("P", 30, 4'01'000)}, "234,236"},
        {"daily benefit of 1,500", {Member("P", 30, 1'50'000)}, "236"},
        {"spouse has more", {Member("P", 30, 1'00'000), Member("S", 30, 2'00'000)}, "235,234"},
        {"parents", {Member("P", 30, 2'00'000), Member("L", 75, 2'00'000), Member("L", 76, 1'00'000)}, "233,242"},
        {"children", {Member("P", 30, 2'00'000), Member("C", 17, 2'00'000), Member("C", 18, 1'00'000)}, "155,241"},
        {"child above the spouse", {Member("P", 30, 2'00'000), Member("S", 30, 1'00'000), Member("C", 5, 2'00'000)}, "235,235"},
    };
    for (const auto& c : cases) EXPECT_EQ(Join(plan->ValidateMembers(Family(c.members))), c.messages) << c.what;
    // A child can join from three months on. The birth date is set by hand because Member counts
    // in whole years.
    for (const int months : {2, 3}) {
        THolderDetail baby = Member("C", 0, 1'00'000);
        baby.BirthDate = June2012.addMonths(-months);
        EXPECT_EQ(Join(plan->ValidateMembers(Family({Member("P", 30, 1'00'000), baby}))), months < 3 ? "155" : "");
    }

    BenefitArgs family = Family({Member("P", 30, 2'00'000), Member("S", 30, 1'00'000, "F", 2), Member("C", 5, 1'00'000, "M", 3)});
    EXPECT_EQ(Join(plan->ValidatePolicy(family)), "");
    // The family's sum is the principal's 2 lakh, not the 4 lakh of all three together. The
    // SumAssured of the policy must agree with it, or 240 is reported below.
    EXPECT_EQ(plan->GetSAOfMembers(family), 2'00'000);
    // The principal may have 4 lakh, the spouse as much as the principal has, the child as much as
    // the spouse has. For a number that isn't in the family the limit is 4 lakh again.
    for (const auto& [member, most] : {std::pair(1, 4'00'000), {2, 2'00'000}, {3, 1'00'000}, {9, 4'00'000}}) {
        family.HolderInternalNo = member;
        EXPECT_EQ(plan->GetSALimitForPremium(family), Money(most)) << member;
    }
    family.SumAssured = 1'00'000;
    EXPECT_EQ(Join(plan->ValidatePolicy(family)), "240");
    EXPECT_EQ(plan->GetTermList(30, June2012), std::vector{50});
    EXPECT_EQ(plan->GetPPTList(30, 50, June2012), std::vector{50});
    EXPECT_THROW(plan->CheckEntryAge(Policy(17, 50, 1'00'000)), DatabaseError);
    EXPECT_THROW(plan->CheckEntryAge(Policy(66, 50, 1'00'000)), DatabaseError);
}

TEST_F(HealthTest, Plan903BenefitsRiseWithTheYears)
{
    const THolderDetail member = Member("P", 30, 1'00'000);
    // The 1,000 rise by 50 a year to 1,500 at most, and by 50 more for every three full years,
    // without such a limit: after 10 years 1,500 + 3 * 50 = 1,650, after 49 years 1,500 + 16 * 50
    // = 2,300.
    for (const auto& [years, daily] : {std::pair(0, 1'000), {1, 1'050}, {3, 1'200}, {10, 1'650}, {20, 1'800}, {49, 2'300}, {50, 0}}) {
        EXPECT_EQ(plan->CalcHospitalBenefit(Family({}, "Y", years), member, {HospitalBenefit::Ward, false}), daily) << years;
        EXPECT_EQ(plan->CalcOperationBenefit(Family({}, "Y", years), member, 0), 100 * daily) << years;
    }
    for (const auto& [years, daily] : {std::pair(19, 1'800), {20, 0}})    // a child until 25
        EXPECT_EQ(plan->CalcHospitalBenefit(Family({}, "Y", years), Member("C", 5, 1'00'000), {HospitalBenefit::Ward, false}), daily) << years;
    // He has nothing before his birth, but then gets the rise of the whole policy: 1,000 + 2 * 50
    // = 1,100.
    for (const auto& [years, daily] : {std::pair(1, 0), {2, 1'100}})    // and one that joins after his birth
        EXPECT_EQ(plan->CalcHospitalBenefit(Family({}, "Y", years), Member("C", -2, 1'00'000), {HospitalBenefit::Ward, false}), daily) << years;
    // The flag asks for the most in a year instead of a single payment: 30 days at 1,000 in the
    // first year, 90 days at 1,050 in the second. Intensive care pays double under the same yearly
    // limit, and day care pays five days' benefit up to three times.
    const struct {
        decltype(HospitalBenefit::type) type;
        Money once, firstYear, secondYear;
    } cases[] = {{HospitalBenefit::Ward, 1'000, 30'000, 94'500},
                 {HospitalBenefit::IntensiveCare, 2'000, 30'000, 94'500},
                 {HospitalBenefit::DayCare, 5'000, 15'000, 15'750},
                 {HospitalBenefit::OtherSurgery, 2'000, 30'000, 94'500}};
    for (const auto& c : cases) {
        EXPECT_EQ(plan->CalcHospitalBenefit(Family({}), member, {c.type, false}), c.once) << c.type;
        EXPECT_EQ(plan->CalcHospitalBenefit(Family({}), member, {c.type, true}), c.firstYear) << c.type;
        EXPECT_EQ(plan->CalcHospitalBenefit(Family({}, "Y", 1), member, {c.type, true}), c.secondYear) << c.type;
    }
    for (const auto& [group, amount] : {std::pair(0, 1'00'000), {1, 60'000}, {2, 40'000}, {3, 20'000}, {4, 0}})
        EXPECT_EQ(plan->CalcOperationBenefit(Family({}), member, group), amount) << group;
    EXPECT_EQ(plan->GetSAFromIDB(1'000), 1'00'000);
}

TEST_F(HealthTest, Plan903PaysOnDeathWhatRidersCover)
{
    BenefitArgs args = Family({Member("P", 30, 2'00'000)}, "Y", 10);
    const auto rider = [](int no, int term, Money sum, int life = 1) { return TRider{life, no, term, term, sum}; };
    // After 10 years a rider of 10 years is over and one of 11 still pays. Rider 1 gives the 2
    // lakh, the Alt method adds 50,000 from rider 6, and the rider on life 2 doesn't count for
    // life 1.
    args.Riders = {rider(11, 10, 1'00'000), rider(1, 11, 2'00'000), rider(6, 11, 50'000), rider(6, 10, 70'000), rider(6, 20, 90'000, 2)};
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 2'00'000);
    EXPECT_EQ(plan->CalcDeathClaimValueAlt(args), 2'50'000);
    args.FUP = args.DOC.addYears(2);    // lapsed
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 0);
    args.AsOnDate = args.DOC.addYears(50);
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 0);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);
    EXPECT_EQ(plan->CalcSurrenderValue(Family({Member("P", 30, 2'00'000)}, "Y", 10)), 0);
}

TEST_F(HealthTest, Plan903RidersAreForTheParents)
{
    // Checks one more rider for a single member who may hold others already. Rider 6 needs rider
    // 11 on the same life, or 243 is reported; C and L bring 239.
    const auto messages = [&](int rider, const char* relationship, std::vector<TRider> others = {}) {
        BenefitArgs args = Family({Member(relationship, 30, 2'00'000)});
        args.Riders = std::move(others);
        return Join(plan->ValidateRider(args, {.HolderInternalNo = 1,
                                               .RiderInternalNo = rider,
                                               .RiderTerm = 20,
                                               .RiderPremiumPayingTerm = 20,
                                               .RiderSumAssured = 2'00'000,
                                               .HolderBirthDate = June2012.addYears(-30)}));
    };
    EXPECT_EQ(messages(1, "P"), "");
    EXPECT_EQ(messages(11, "S"), "");
    EXPECT_EQ(messages(1, "C"), "239");
    EXPECT_EQ(messages(6, "S"), "243");
    EXPECT_EQ(messages(6, "L"), "243,239");
    EXPECT_EQ(messages(6, "P", {{.HolderInternalNo = 1, .RiderInternalNo = 11}}), "");
    EXPECT_EQ(messages(6, "P", {{.HolderInternalNo = 2, .RiderInternalNo = 11}}), "243");
    for (const auto& [rider, term] : {std::pair(1, 30), {11, 35}})
        EXPECT_EQ(plan->GetRiderDefaultTerm(Family({}), {.RiderInternalNo = rider, .HolderBirthDate = June2012.addYears(-30)}), term) << rider;
}

TEST_F(HealthTest, Plan904HasATermRiderOfItsOwn)
{
    const auto plan904 = MakePlan(904);
    const BenefitArgs family = Family({Member("P", 30, 2'00'000)});
    EXPECT_EQ(plan904->CalcPremiumWithWorking(family), 4'400) << "the members pay as in plan 903";
    EXPECT_TRUE(plan904->IsServiceTaxApplicable(June2012));

    const auto rider = [](int age, int term) {
        return TRider{.HolderInternalNo = 1,
                      .RiderInternalNo = 11,
                      .RiderTerm = term,
                      .RiderPremiumPayingTerm = term,
                      .RiderSumAssured = 1'00'000,
                      .HolderBirthDate = June2012.addYears(-age)};
    };
    // The offered term runs to the age of 60, but for 35 years at most: 60 - 50 = 10, while 18
    // gets 35 and not 42. Below 18 and above 50 nothing is offered. A rider can pass without a
    // message and still have no price, as at 30 for 25 years.
    const struct {
        int age, term;
        Money premium;    // 2 % less than the rate
        const char* messages;
        int offered;
    } cases[] = {{18, 35, 211.68, "", 35}, {25, 35, 300.86, "", 35}, {30, 30, 422.38, "", 30}, {30, 25, 0, "", 30},      {50, 10, 1'109.36, "", 10},
                 {51, 10, 0, "53", 0},     {17, 35, 0, "52", 0},     {50, 9, 0, "48", 10},     {20, 36, 0, "49,235", 35}};
    for (const auto& c : cases) {
        EXPECT_EQ(plan904->CalcRiderPremium(family, rider(c.age, c.term)), c.premium) << c.age << ' ' << c.term;
        EXPECT_EQ(Join(plan904->ValidateRider(family, rider(c.age, c.term))), c.messages) << c.age << ' ' << c.term;
        EXPECT_EQ(plan904->GetRiderDefaultTerm(family, rider(c.age, c.term)), c.offered) << c.age;
    }
    TPolicyDetail shorter = family;
    shorter.PremiumPayingTerm = 9;
    // The term is still 60 - 40 = 20, but the policy's 9 paying years are fewer than the 10 a
    // rider needs, and the default paying term is 0.
    EXPECT_EQ(plan904->GetRiderDefaultTerm(shorter, rider(40, 0)), 20);
    EXPECT_EQ(plan904->GetRiderDefaultPPT(shorter, rider(40, 0)), 0);
    EXPECT_EQ(plan904->GetMaxAccidentSA(family), 1'00'00'000);
}

// ---- Plans 901 and 902: a fund pays for the cover

TEST_F(HealthTest, Plan901CostsWhatItsDailyBenefitsDo)
{
    const auto plan901 = MakePlan(901);
    // The least premium is 5,000 a year for one member and 2,500 more for each further one. Above
    // that, 3 % of 2,30,000 is 6,900 and is rounded to 7,000.
    const struct {
        std::vector<Money> sums;    // the principal's first
        const char* mode;
        Money premium;
        const char* tooLow;    // a rupee less
    } cases[] = {{{1'00'000}, "Y", 5'000, "160"},
                 {{1'00'000}, "M", 417, "160"},
                 {{2'30'000}, "Y", 7'000, "160"},    // 6,900
                 {{2'00'000, 2'00'000}, "Y", 9'000, "161"},
                 {{50'000, 50'000}, "H", 3'750, "161"},
                 {{50'000, 50'000, 50'000}, "Y", 10'000, "162"},
                 {{2'30'000}, "E", 583, "160"}};    // twelve of them are less than 7,000
    for (const auto& c : cases) {
        std::vector<THolderDetail> members;
        for (const Money sum : c.sums) members.push_back(Member(members.empty() ? "P" : "S", 30, sum));
        BenefitArgs args = Family(members, c.mode);
        args.Premium = plan901->CalcPremiumWithWorking(args);
        EXPECT_EQ(args.Premium, c.premium) << c.mode << c.premium;
        EXPECT_EQ(Join(plan901->ValidatePolicy(args)), "") << c.mode << c.premium;
        // The calculated premium is also the lowest one accepted, judged in the chosen mode: 417 a
        // month passes, 416 doesn't. The code follows the number of members, from 160 for one to
        // 162 for three.
        args.Premium -= 1;
        EXPECT_EQ(Join(plan901->ValidatePolicy(args)), c.tooLow) << c.mode << c.premium;
    }
    EXPECT_EQ(plan901->CalcPremiumWithWorking(Family({Member("S", 30, 1'00'000)})), 0);
    EXPECT_EQ(plan901->GetMinSA(Family({Member("P", 30, 1'00'000), Member("C", 10, 50'000)})), 1'50'000);
    EXPECT_EQ(plan901->GetTermList(30, June2012), std::vector{35});
}

TEST_F(HealthTest, Plan901ChecksItsMembers)
{
    const auto plan901 = MakePlan(901);
    // A sum of 200 gives 1 a day. 1,05,000 makes 525, which is no multiple of 50, while 5,10,000
    // makes 2,550 and brings no 163.
    const struct {
        const char* what;
        std::vector<THolderDetail> members;
        const char* messages;
    } cases[] = {{"nobody", {}, "156"},
                 {"55", {Member("P", 55, 5'00'000)}, ""},
                 {"56", {Member("P", 56, 5'10'000)}, "153,156"},
                 {"17", {Member("P", 30, 1'00'000), Member("S", 17, 1'00'000)}, "154"},
                 {"children", {Member("P", 30, 1'00'000), Member("C", 17, 50'000), Member("C", 18, 50'000)}, "155"},
                 {"more than the principal", {Member("P", 30, 1'00'000), Member("S", 30, 2'00'000), Member("C", 5, 2'10'000)}, "158,159"},
                 {"too little", {Member("P", 30, 1'00'000), Member("S", 30, 40'000)}, "157"},
                 {"daily benefit of 525", {Member("P", 30, 1'05'000)}, "163"}};
    for (const auto& c : cases) EXPECT_EQ(Join(plan901->ValidateMembers(Family(c.members))), c.messages) << c.what;
}

// By hand: of 6,000, 70 % buy 420 units at 10. The month costs 83.3333 for the hospital, 400 for surgery, 4.375 for the fund and 75, with tax
// of 10.3 % 620.6673. A top-up buys units after the charges of its month.
TEST_F(HealthTest, Plan901KeepsAnAccount)
{
    const auto plan901 = MakePlan(901);
    BenefitArgs args = Family({Member("P", 30, 2'00'000)});
    // Family sets 50 years, but plan 901 runs for 35.
    args.Term = args.PremiumPayingTerm = 35;
    args.FUP = June2012.addYears(10);
    args.Premium = 6'000;
    args.NAV = 10;
    args.TopUps = {{June2012.addMonths(1), 5'000}};
    // The second month starts with 357.933 units, pays 61.995 and gains 350 from 70 % of the
    // top-up, which makes 645.938. The growth is so small that the price stays at 10.
    for (const auto& [months, units] : {std::pair(0, Money(357.933)), {1, 645.938}}) {
        args.AsOnDate = June2012.addMonths(months);
        EXPECT_EQ(plan901->ProjectUnits(args, {0.0001, June2012, args.AsOnDate}), units) << months;
    }

    args.AsOnDate = June2012;
    args.Units = 4'200;
    // The index is the type of charge, and the amounts are for a year. Entry 3 is the tax on all
    // the others together: 10.3 % of 8,979.3433 is 924.8723.
    const Money charges[] = {0, 0, 0, 924.8723, 1'800, 0, 900, 0, 1'000, 4'800, 0, 479.3433, 0};
    for (int type = 0; const Money charge : charges) {
        EXPECT_NEAR(plan901->GetUnitCharge(args, type, {June2012, 6'000}).ToDouble(), charge.ToDouble(), 0.001) << type;
        ++type;
    }

    // Children are covered for surgery from their 18th birthday on, for the hospital until 25. Parents aren't covered.
    args.Members = {Member("C", 17, 1'00'000), Member("C", 18, 1'00'000), Member("L", 30, 1'00'000)};
    // Only the child of 17 counts here, 500 a day at 50 per hundred, because number 9 has no row
    // for 18. For surgery only the child of 18 does, 1 lakh at 10 per thousand. The member marked
    // L costs nothing although there are rates for 30.
    EXPECT_EQ(plan901->GetUnitCharge(args, 8, {June2012, 0}), 250);
    EXPECT_EQ(plan901->GetUnitCharge(args, 9, {June2012, 0}), 1'000);
}

TEST_F(HealthTest, Plan901PaysItsFund)
{
    const auto plan901 = MakePlan(901);
    BenefitArgs args = Family({Member("P", 40, 2'00'000)}, "Y", 10);    // who has no rates
    args.Term = args.PremiumPayingTerm = 35;
    args.Premium = 6'000;
    args.Units = 5'000;
    args.NAV = 12;
    EXPECT_EQ(plan901->CalcDeathClaimValue(args), 60'000);
    EXPECT_EQ(plan901->CalcSurrenderValue(args), 60'000);
    EXPECT_EQ(plan901->CalcMaturityValue(args), 0);
    BenefitArgs paidUp = args;
    // Premiums stopped after 4 years, so by year 10 the policy has ended before its term and the
    // fund is paid as maturity value.
    paidUp.FUP = June2012.addYears(4);
    EXPECT_EQ(plan901->CalcMaturityValue(paidUp), 60'000);

    // Half of the value stays, and a year's premium at least; in the last year nothing.
    const struct {
        int years, paid;
        Money taken;
        // The value is known only inside the loop, so each case holds a function of it. A plain
        // function pointer takes lambdas that capture nothing.
        std::optional<Money> (*allowed)(Money value);
    } cases[] = {{2, 2, 0, [](Money) { return std::optional<Money>(0); }},
                 {2, 3, 0, [](Money value) { return std::optional(RoundAmount(value / 2)); }},
                 {6, 2, 0, [](Money) { return std::optional<Money>(0); }},
                 {3, 3, 9'000, [](Money value) { return std::optional(value - 6'000); }},
                 {20, 20, 0, [](Money value) { return std::optional(RoundAmount(value / 2)); }},
                 {34, 34, 0, [](Money value) { return std::optional(value); }}};
    // What counts is how long premiums were paid: two years give nothing in year 2 or 6, three
    // allow half even in year 2. After 9,000 were taken in month 30, a year's premium of 6,000 has
    // to stay.
    for (const auto& c : cases) {
        BenefitArgs then = args;
        then.AsOnDate = June2012.addYears(c.years);
        then.FUP = June2012.addYears(c.paid);
        then.Withdrawals = {{June2012.addMonths(30), c.taken}};
        const Growth growth{8, June2012, then.AsOnDate};
        const Money value = RoundAmount(plan901->ProjectUnits(then, growth) * plan901->ProjectPrice(then, growth));
        EXPECT_EQ(plan901->GetWithdrawableAmount(then, growth), c.allowed(value)) << c.years;
    }

    // A request below 2,500 is raised to that amount.
    for (const auto& [requested, allowed] : {std::pair(1'000, 2'500), {3'000, 3'000}}) {
        BenefitArgs some = args;
        some.Requested = requested;
        EXPECT_EQ(plan901->GetWithdrawableAmount(some, {8, June2012, args.AsOnDate}), Money(allowed)) << requested;
    }

    args.AsOnDate = June2012.addYears(35);
    args.FUP = args.AsOnDate;
    EXPECT_EQ(plan901->CalcMaturityValue(args), 60'000);
    EXPECT_EQ(plan901->CalcDeathClaimValue(args), 0);
    EXPECT_EQ(plan901->CalcSurrenderValue(args), 0);
}

TEST_F(HealthTest, Plan901EndsWhenItCanNoLongerBeRevived)
{
    const auto plan901 = MakePlan(901);
    // With 12 months paid, the policy lives through the day 24 months later and ends on the next;
    // with 24 or 48 paid it ends on that day itself. With 48 paid, a fund below the yearly 6,000
    // ends it earlier, though not on the day of the first unpaid premium. At a NAV of 1 the units
    // are the value.
    const struct {
        int paid, months, days;
        Money fund;
        bool ended;
    } cases[] = {{12, 36, 0, 1, false},     {12, 36, 1, 1, true},     {24, 47, 0, 1, false},    {24, 48, 0, 1, true},
                 {48, 60, 0, 6'000, false}, {48, 60, 0, 5'999, true}, {48, 72, 0, 6'000, true}, {48, 48, 0, 1, false}};
    for (const auto& c : cases) {
        BenefitArgs args = Family({Member("P", 30, 2'00'000)});
        args.FUP = June2012.addMonths(c.paid);
        args.Premium = 6'000;
        args.Units = c.fund;
        args.NAV = 1;
        EXPECT_EQ(plan901->IsPastLockIn(args, June2012.addMonths(c.months).addDays(c.days)), c.ended) << c.paid << ' ' << c.months << ' ' << c.days;
    }
}

TEST_F(HealthTest, Plan901Benefits)
{
    const auto plan901 = MakePlan(901);
    const THolderDetail member = Member("P", 30, 2'00'000);    // 1,000 a day
    // The yearly limit is 18 days at first and 60 days later: 60 * 1,150 = 69,000. The daily
    // amount rises by 50 a year to 1,500. Family sets 50 years, so the 0 in year 35 doesn't come
    // from the policy's term.
    const struct {
        decltype(HospitalBenefit::type) type;
        int years;
        Money once, year;
    } cases[] = {{HospitalBenefit::Ward, 0, 1'000, 18'000},
                 {HospitalBenefit::Ward, 3, 1'150, 69'000},
                 {HospitalBenefit::Ward, 20, 1'500, 90'000},
                 {HospitalBenefit::IntensiveCare, 0, 2'000, 18'000},
                 {HospitalBenefit::IntensiveCare, 3, 2'300, 69'000},
                 {HospitalBenefit::DayCare, 3, 0, 0},
                 {HospitalBenefit::Ward, 35, 0, 0}};
    for (const auto& c : cases) {
        EXPECT_EQ(plan901->CalcHospitalBenefit(Family({}, "Y", c.years), member, {c.type, false}), c.once) << c.type << ' ' << c.years;
        EXPECT_EQ(plan901->CalcHospitalBenefit(Family({}, "Y", c.years), member, {c.type, true}), c.year) << c.type << ' ' << c.years;
    }
    EXPECT_GT(MakePlan(902)->CalcHospitalBenefit(Family({}, "Y", 35), member, {HospitalBenefit::Ward, false}), 0) << "until 75";
    // Surgery doesn't rise with the years as the daily amount does: it pays 100, 60 or 40 % of the
    // sum.
    for (const auto& [group, amount] : {std::pair(0, 2'00'000), {1, 1'20'000}, {2, 80'000}, {3, 0}})
        EXPECT_EQ(plan901->CalcOperationBenefit(Family({}, "Y", 3), member, group), amount) << group;
    EXPECT_EQ(plan901->CalcOperationBenefit(Family({}), Member("C", 17, 1'00'000), 0), 0);
    EXPECT_EQ(plan901->CalcOperationBenefit(Family({}), Member("C", 18, 1'00'000), 0), 1'00'000);
}

TEST_F(HealthTest, Plan902PaysNothingBack)
{
    const auto plan902 = MakePlan(902);
    EXPECT_EQ(plan902->GetTermList(30, June2012), std::vector{0});
    EXPECT_EQ(plan902->GetPPTList(30, 0, June2012), std::vector{35});
    BenefitArgs args = Family({Member("P", 30, 2'00'000)}, "Y", 5);
    args.Term = 0;
    args.PremiumPayingTerm = 35;
    args.Premium = 6'000;
    args.Units = 5'000;
    args.NAV = 10;
    // nullopt says that the plan knows no withdrawals, unlike the 0 of plan 901, which allows them
    // but not at that time.
    for (const int years : {0, 5, 35}) {
        args.AsOnDate = June2012.addYears(years);
        EXPECT_EQ(plan902->CalcSurrenderValue(args), 0);
        EXPECT_EQ(plan902->CalcPaidUpValue(args), 0);
        EXPECT_EQ(plan902->CalcMaturityValue(args), 0);
        EXPECT_EQ(plan902->GetWithdrawableAmount(args, {8, June2012, args.AsOnDate}), std::nullopt);
    }
    // The tax is a part of what is kept back, in hundredths of a percent.
    EXPECT_EQ(plan902->CalcUnitsAllocated(args, {June2012, 10'000}), 669.1);
    args.DOC = QDate(2018, 6, 1);
    EXPECT_EQ(plan902->CalcUnitsAllocated(args, {args.DOC, 10'000}), 646);
    EXPECT_EQ(plan902->GetUnitCharge(args, 4, {args.DOC, 10'000}), 3'540);

    // 18 % of 1,000 for the hospital, 4,800 for surgery, 900 and 118.0705 for the fund, though the policy has no term. What is kept back
    // has its tax already.
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tApplicableFrom\tApplicableTo",
                             "902\t9\t36\t0\t0\t100\t1900-01-01\t9999-12-31", "902\t10\t36\t0\t0\t24\t1900-01-01\t9999-12-31"});
    args.Units = 1'000;
    EXPECT_NEAR(plan902->GetUnitCharge(args, 3, {args.DOC, 6'000}).ToDouble(), 1'227.2527, 0.001);

    // It ends when the fund can't carry a month's charges: 25 with tax, but in the first year.
    args = Family({}, "Y", 5);
    args.FUP = June2012.addYears(4);
    args.NAV = 1;
    // Without members only the 25 and their tax are due, which lies between 28 and 30. On the day
    // of FUP neither fund ends the policy.
    for (const auto& [fund, ended] : {std::pair(28, true), {30, false}}) {
        args.Units = fund;
        EXPECT_EQ(plan902->IsPastLockIn(args, args.AsOnDate), ended) << fund;
        EXPECT_FALSE(plan902->IsPastLockIn(args, args.FUP));
    }
}

TEST_F(HealthTest, MedicalTestsForDailyBenefits)
{
    // Each call fills its own copy of list. What is passed in stays at the front, and a test that
    // is there already, such as FMR, isn't added again.
    const auto tests = [&](int age, Money sum, QStringList list = {}) {
        BenefitArgs args = Family({});
        args.PlanInternalNo = 903;
        args.SumAssured = sum;
        args.HolderBirthDate = June2012.addYears(-age);
        GetMedicalRequirements({args}, 1, 1, list);
        return list.join(", ");
    };
    // A dash stands for a band that asks for no tests, an empty text for a sum that fits no band.
    EXPECT_EQ(tests(35, 5'00'000), "-");
    EXPECT_EQ(tests(36, 2'00'001), "FMR, FBS, RUA");
    EXPECT_EQ(tests(36, 2'00'000.5), "");    // between two bands
    EXPECT_EQ(tests(51, 1'00'000), "FMR, FBS, RUA");
    EXPECT_EQ(tests(51, 4'00'001, {"hbsag", "FMR"}), "hbsag, FMR, FBS, RUA, ECG, LIPIDOGRAM, S.Creatinine, LFTs, HAEMOGRAM, HBA1C");
}

}
}
