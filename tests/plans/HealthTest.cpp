/*
 * Checks health plan 903, which prices each family member separately and pays a daily hospital
 * benefit that starts at 1 % of the member's sum. The fixture loads rates by age, sex and
 * relationship. Member makes one life, and Family puts lives into a policy that is paid for a year
 * beyond the day in question, so a test of a lapse has to set FUP back itself. The tests go from
 * premiums and the checks of members to benefits, claims and riders. The last one asks
 * GetMedicalRequirements, not the plan, which medical tests a sum calls for.
 */
#include "PlanTest.h"
#include "plans/Medical.h"

namespace plans {
namespace {

const QDate June2012(2012, 6, 1);

class HealthTest : public PlanTest {
protected:
    void SetUp() override
    {
        // Rates are for a sum of 1,00,000, so 2500 appears in the working as 25 per thousand. No
        // row has the relationship L: a parent is priced with the row of a spouse of the same age.
        AddRows("RiderPremium",
                {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tRelationship\tApplicableFrom\tApplicableTo",
                 "903\t9\t30\t0\t0\t2500\t2000\tP\t1900-01-01\t9999-12-31", "903\t9\t30\t0\t0\t2400\t1800\tS\t1900-01-01\t9999-12-31",
                 "903\t9\t60\t0\t0\t5000\t4000\tS\t1900-01-01\t9999-12-31", "903\t9\t5\t0\t0\t700\t600\tC\t1900-01-01\t9999-12-31"});
    }
    static THolderDetail Member(const char* relationship, int age, Money sum, const char* sex = "M", int no = 1)
    {
        return {.HolderInternalNo = no,
                .BirthDate = June2012.addYears(-age),
                .Relationship = relationship,
                .SumAssured = sum,
                .Sex = sex,
                .Name = "Asha"};
    }
    static BenefitArgs Family(std::vector<THolderDetail> members, const char* mode = "Y", int years = 0)
    {
        // The policy takes the sum of the first member, which has to be read before the list is
        // moved from below. An empty family is allowed.
        BenefitArgs args{Policy(30, 50, members.empty() ? Money() : members[0].SumAssured, mode, June2012)};
        args.AsOnDate = June2012.addYears(years);
        args.FUP = args.AsOnDate.addYears(1);
        args.HolderInternalNo = 1;
        args.Members = std::move(members);
        return args;
    }
    const std::unique_ptr<TDMPlan> plan = MakePlan(903);
};

// The principal pays 24.5 * 200 = 4,900 less 500. The others get no such rebate: the spouse pays
// 18 * 0.98 * 100 = 1,764 at the female rate, the child 7 * 0.98 * 100 = 686 and the parent 40 *
// 0.98 * 100 = 3,920.
TEST_F(HealthTest, Plan903PricesEveryMember)
{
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
    // Eight lines for each of the four members with a price; the child of 26 leaves none.
    EXPECT_EQ(working.Lines().size(), 4 * 8);

    // 417 a month less 42; a rider is paid for by the member who has it
    BenefitArgs monthly = Family({family[0]}, "M");
    EXPECT_EQ(plan->CalcPremiumWithWorking(monthly), 375);
    // Holder 1's rider adds 10 a month. Holder 9 is not in the family, so the same rider adds
    // nothing there.
    monthly.Riders = {{.HolderInternalNo = 1, .RiderInternalNo = 6, .RiderSumAssured = 2'40'000},
                      {.HolderInternalNo = 9, .RiderInternalNo = 6, .RiderSumAssured = 2'40'000}};
    EXPECT_EQ(plan->CalcPremiumWithWorking(monthly), 385);
    EXPECT_EQ(plan->CalcPremiumWithWorking(Family({})), 0);
    EXPECT_EQ(plan->CalcPremiumWithWorking(Family({Member("P", 44, 2'00'000)})), 0);    // no rate
    EXPECT_EQ(plan->GetApplicableYearList().size(), 59);
}

TEST_F(HealthTest, Plan903ChecksItsMembers)
{
    // Messages are compared in the order in which they are reported, and an empty text means no
    // objection. Neighbouring cases mark the limits: a principal may be 65 but not 66, a parent 75
    // but not 76, a child 17 but not 18. A sum of 4,00,000 passes, 4,01,000 doesn't. Two parents
    // or two children with unequal sums get 242 or 241.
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
    // A child can join from the age of three months: at two months it gets 155, at three nothing.
    for (const int months : {2, 3}) {
        THolderDetail baby = Member("C", 0, 1'00'000);
        baby.BirthDate = June2012.addMonths(-months);
        EXPECT_EQ(Join(plan->ValidateMembers(Family({Member("P", 30, 1'00'000), baby}))), months < 3 ? "155" : "");
    }

    BenefitArgs family = Family({Member("P", 30, 2'00'000), Member("S", 30, 1'00'000, "F", 2), Member("C", 5, 1'00'000, "M", 3)});
    EXPECT_EQ(Join(plan->ValidatePolicy(family)), "");
    EXPECT_EQ(plan->GetProposerPremiumPart(family), 2'00'000);
    // Each sum is limited by that of the member before: the spouse by the principal's 2,00,000,
    // the child by the spouse's 1,00,000. The principal, and a number that no member has, get
    // 4,00,000.
    for (const auto& [member, most] : {std::pair(1, 4'00'000), {2, 2'00'000}, {3, 1'00'000}, {9, 4'00'000}}) {
        family.HolderInternalNo = member;
        EXPECT_EQ(plan->GetSALimitForPremium(family), Money(most)) << member;
    }
    // The policy's sum must agree with the principal's, which is still 2,00,000.
    family.SumAssured = 1'00'000;
    EXPECT_EQ(Join(plan->ValidatePolicy(family)), "240");
    EXPECT_EQ(plan->GetTermList(30, June2012), std::vector{50});
    EXPECT_EQ(plan->GetPPTList(30, 50, June2012), std::vector{50});
    // A wrong entry age throws here, whereas ValidateMembers returns a message for it.
    EXPECT_THROW(plan->CheckEntryAge(Policy(17, 50, 1'00'000)), DatabaseError);
    EXPECT_THROW(plan->CheckEntryAge(Policy(66, 50, 1'00'000)), DatabaseError);
}

// The daily benefit grows by 5 % of its first amount a year for ten years, and by another 5 % for
// every three full years. After 20 years that is 1,000 + 10 * 50 + 6 * 50 = 1,800, after 49 it is
// 1,500 + 16 * 50 = 2,300. When the term of 50 is over, nothing is left. CalcHealthChargeB pays
// 100 times the daily amount for group 0.
TEST_F(HealthTest, Plan903BenefitsRiseWithTheYears)
{
    const THolderDetail member = Member("P", 30, 1'00'000);
    for (const auto& [years, daily] : {std::pair(0, 1'000), {1, 1'050}, {3, 1'200}, {10, 1'650}, {20, 1'800}, {49, 2'300}, {50, 0}}) {
        EXPECT_EQ(plan->CalcHealthCharge(Family({}, "Y", years), member, {HospitalBenefit::Ward, false}), daily) << years;
        EXPECT_EQ(plan->CalcHealthChargeB(Family({}, "Y", years), member, 0), 100 * daily) << years;
    }
    // The child joins at 5, so it is 24 after 19 years and still covered, and 25 after 20.
    for (const auto& [years, daily] : {std::pair(19, 1'800), {20, 0}})    // a child until 25
        EXPECT_EQ(plan->CalcHealthCharge(Family({}, "Y", years), Member("C", 5, 1'00'000), {HospitalBenefit::Ward, false}), daily) << years;
    // With the second field true the answer is the limit for a year: 30 days at 1,000 in the
    // first, 90 days at 1,050 in the second. Intensive care and other surgery pay double for one
    // day but have the same limit. Day care pays five days' benefit, at most three times a year: 3
    // * 5 * 1,050 = 15,750.
    const struct {
        decltype(HospitalBenefit::type) type;
        Money once, firstYear, secondYear;
    } cases[] = {{HospitalBenefit::Ward, 1'000, 30'000, 94'500},
                 {HospitalBenefit::IntensiveCare, 2'000, 30'000, 94'500},
                 {HospitalBenefit::DayCare, 5'000, 15'000, 15'750},
                 {HospitalBenefit::OtherSurgery, 2'000, 30'000, 94'500}};
    for (const auto& c : cases) {
        EXPECT_EQ(plan->CalcHealthCharge(Family({}), member, {c.type, false}), c.once) << c.type;
        EXPECT_EQ(plan->CalcHealthCharge(Family({}), member, {c.type, true}), c.firstYear) << c.type;
        EXPECT_EQ(plan->CalcHealthCharge(Family({}, "Y", 1), member, {c.type, true}), c.secondYear) << c.type;
    }
    // The groups 1 to 3 pay 60, 40 and 20 % of the sum, and a group beyond them pays nothing.
    for (const auto& [group, amount] : {std::pair(0, 1'00'000), {1, 60'000}, {2, 40'000}, {3, 20'000}, {4, 0}})
        EXPECT_EQ(plan->CalcHealthChargeB(Family({}), member, group), amount) << group;
    EXPECT_EQ(plan->GetSAFromIDB(1'000), 1'00'000);
}

TEST_F(HealthTest, Plan903PaysOnDeathWhatRidersCover)
{
    BenefitArgs args = Family({Member("P", 30, 2'00'000)}, "Y", 10);
    const auto rider = [](int no, int term, Money sum, int life = 1) { return TRider{life, no, term, term, sum}; };
    // Ten years on, riders with a term of 10 have just ended, and the last one is on another life.
    // That leaves rider 1 with 2,00,000 and one rider 6 with 50,000, which only
    // CalcDeathClaimValueAlt adds.
    args.Riders = {rider(11, 10, 1'00'000), rider(1, 11, 2'00'000), rider(6, 11, 50'000), rider(6, 10, 70'000), rider(6, 20, 90'000, 2)};
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 2'00'000);
    EXPECT_EQ(plan->CalcDeathClaimValueAlt(args), 2'50'000);
    // Riders fall with the policy: with premiums paid for two years only, the rider that still had
    // a year to run pays nothing either.
    args.FUP = args.DOC.addYears(2);    // lapsed
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 0);
    args.AsOnDate = args.DOC.addYears(50);
    EXPECT_EQ(plan->CalcDeathClaimValue(args), 0);
    EXPECT_EQ(plan->CalcMaturityValue(args), 0);
    EXPECT_EQ(plan->CalcSurrenderValue(Family({Member("P", 30, 2'00'000)}, "Y", 10)), 0);
}

TEST_F(HealthTest, Plan903RidersAreForTheParents)
{
    // Asks about one rider on holder 1, with the riders in others already on the policy. Rider 6
    // is accepted only if the same holder has rider 11 too; rider 11 on holder 2 doesn't help.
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
    // At 30 the default terms run to the age of 60 for rider 1 and to 65 for rider 11.
    for (const auto& [rider, term] : {std::pair(1, 30), {11, 35}})
        EXPECT_EQ(plan->GetRiderDefaultTerm(Family({}), {.RiderInternalNo = rider, .HolderBirthDate = June2012.addYears(-30)}), term);
}

TEST_F(HealthTest, MedicalTestsForDailyBenefits)
{
    // The list is taken by value, so names that one call adds can't show up in the next.
    const auto tests = [&](int age, Money sum, QStringList list = {}) {
        BenefitArgs args = Family({});
        args.PlanInternalNo = 903;
        args.SumAssured = sum;
        args.HolderBirthDate = June2012.addYears(-age);
        GetMedicalRequirements({args}, 1, 1, list);
        return list.join(", ");
    };
    // A dash says that no tests are needed, which differs from the empty list below, where no band
    // fits the sum.
    EXPECT_EQ(tests(35, 5'00'000), "-");
    EXPECT_EQ(tests(36, 2'00'001), "FMR, FBS, RUA");
    EXPECT_EQ(tests(36, 2'00'000.5), "");    // between two bands
    // Names that are there already stay in front, and FMR is not added a second time.
    EXPECT_EQ(tests(51, 4'00'001, {"hbsag", "FMR"}), "hbsag, FMR, FBS, RUA, ECG, LIPIDOGRAM, S.Creatinine, LFTs, HAEMOGRAM, HBA1C");
}

}
}
