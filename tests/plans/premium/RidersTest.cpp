/*
 * Checks what a rider costs, how much cover it may still have, which terms are offered for it and
 * which numbered objections it meets. The fixture supplies a plan with a flat rate, a rider of an
 * exact age and policies stored in the database; most tests then run a table of cases through one
 * plan. Many rules turn on the policy's DOC, so a policy and its rider have to be built with the
 * same date. Cover is reduced from two sides: by riders on stored policies and by those in the
 * policy's own RidersInHand.
 */
#include "plans/PlanTest.h"

namespace plans {
namespace {

// The last two are neighbouring days, one on each side of the rules that change with November
// 2003; June2005 falls under later rules still. The rule on paying terms changes one day later,
// which is why the premium test adds a day to November2003.
const QDate June2005(2005, 6, 1), October2003(2003, 10, 31), November2003(2003, 11, 1);

class RidersTest : public PlanTest {
protected:
    // Of a life aged 30 who pays 5 % of the sum assured a year, without rebates.
    static TDMPlan Plan(int no)
    {
        PlanTraits traits = Traditional(no);
        // The rate is per thousand: a sum of 8,00,000 costs 40,000 a year. The waiver tests depend
        // on this, since their limits are premiums.
        traits.fixedRate = 50;
        traits.modeRebate = traits.sumRebate = {};
        return TDMPlan(traits);
    }
    // The birth date is counted back from doc, so the life is exactly this age on that day. With a
    // policy of another date the age would shift, and cases that sit on an age limit would change
    // their result.
    static TRider Rider(int no, int age, int term, int ppt, Money sum, QDate doc = June2005)
    {
        return {.HolderInternalNo = 1,
                .RiderInternalNo = no,
                .RiderTerm = term,
                .RiderPremiumPayingTerm = ppt,
                .RiderSumAssured = sum,
                .HolderBirthDate = doc.addYears(-age)};
    }
    // Stores a policy and, unless rider is 0, one rider on it. The holder owns the policy while
    // life is the person the rider covers; they differ when somebody is insured on another's
    // policy. The accident sum belongs to the policy itself, not to the rider.
    void AddPolicy(int key, const char* status, Money accident, int rider, Money sum, int life = 1, int holder = 1)
    {
        // The key serves as both internal number and policy number, so each call needs a new one.
        // No transaction is stored with it, so the policy has no start date until a test adds one.
        AddRows("PolicyProposal",
                {"PolicyPropInternalNo\tHolderInternalNo\tPolicyStatus\tAccidentAmount\tPlanInternalNo\tAgencyInternalNo\t"
                 "PolicyNo\tTerm\tPremiumPayiTerm\tMode\tSumAssured\tPremium",
                 QString("%1\t%2\t%3\t%4\t14\t1\t%1\t20\t20\tY\t100000\t5000").arg(key).arg(holder).arg(status, accident.ToText())});
        // The policy's key is also the key of the rider row, which leaves room for one rider per
        // policy. Its term of 20 years matters once the policy gets a start date.
        if (rider)
            AddRows("PolicyProposalRider", {"PolicyPropInternalNo\tPolicyProposalRiderInternalNo\tRiderInternalNo\tHolderInternalNo\tSumAssured\tTerm"
                                            "\tPremiumPayingTerm\tPremium",
                                            QString("%1\t%1\t%2\t%3\t%4\t20\t20\t0").arg(key).arg(rider).arg(life).arg(sum.ToText())});
    }
};

TEST_F(RidersTest, PremiumsWithTheirWorking)
{
    // The cases need rates that are missing as much as rates that are there, so no other rows may
    // answer for them.
    db->Run("delete from RiderPremium");    // those of the starter tariff
    // The policy is of plan 14, yet the rows carry plan 2, 814, 160 or none: a rider's rate is
    // found under a plan number that goes with the rider. Riders 5 and 6 get no row here and are
    // still charged 2.5 and 0.5 per thousand, so their rates don't come from this table.
    AddRows("RiderPremium", {"PlanInternalNo\tRiderInternalNo\tAge\tTerm\tPremiumPayingTerm\tRate\tFemaleRate\tApplicableFrom\tApplicableTo",
                             "2\t1\t30\t20\t20\t2.5\t\t1900-01-01\t9999-12-31", "814\t11\t30\t20\t20\t4\t\t1900-01-01\t9999-12-31",
                             "\t3\t30\t20\t20\t10\t\t1900-01-01\t9999-12-31", "\t3\t30\t20\t1\t10\t\t1900-01-01\t9999-12-31",
                             "814\t12\t30\t20\t20\t8\t6\t1900-01-01\t9999-12-31", "160\t4\t30\t20\t20\t3\t\t1900-01-01\t9999-12-31",
                             "\t7\t30\t20\t20\t2\t\t1900-01-01\t9999-12-31"});
    // A rebate comes off the rate before the sum is applied. Rider 12 costs 6 less 3 %, that is
    // 5.82 per thousand, or 582 for 1,00,000. Rider 3 paid at once gets 0.5 off from 2,00,000 and
    // 0.25 just below: 9.5 x 200 = 1,900. A missing rate shows in two ways: rider 1 still writes
    // its working with a rate of 0, while riders 4 and 7 write nothing.
    const struct {
        int rider;
        const char* mode;
        int term, ppt;
        Money sum, premium;
        QStringList lines;
    } cases[] = {
        {1, "Y", 20, 20, 1'00'000, 250, {"Term Rider (20, 20, 100000) : 2.500 * 100000 = 250.00", " Term Rider As per mode : 250.00"}},
        {1, "M", 20, 20, 1'00'000, 20.8333, {"Term Rider (20, 20, 100000) : 2.500 * 100000 = 250.00", " Term Rider As per mode : 20.83"}},
        {1, "E", 20, 20, 1'00'000, 20.8333, {"Term Rider (20, 20, 100000) : 2.500 * 100000 = 250.00", " Term Rider As per mode : 20.83"}},
        {1, "Y", 20, 15, 1'00'000, 0, {"Term Rider (20, 15, 100000) : 0.000 * 100000 = 0.00", " Term Rider As per mode : 0.00"}},
        // Plan 14 takes 1.5 % off a half-yearly rate and 3 % off a yearly one.
        {11, "H", 20, 20, 1'00'000, 197, {"Term Rider (20, 20, 100000) : 3.940 * 100000 = 394.00", " Term Rider As per mode : 197.00"}},
        {12,
         "Y",
         20,
         20,
         1'00'000,
         582,
         {"Critical Illness (20, 20, 100000) : 6.000 * 100000 = 600.00", "Mode Rebate : -0.18", " Critical Illness Rider As per mode : 582.00"}},
        {3,
         "Y",
         20,
         20,
         2'00'000,
         1'960,
         {"Critical Illness (20, 20, 200000) : 10.000 * 200000 = 2000.00", "Mode Rebate : -0.2", " Critical Illness Rider As per mode : 1960.00"}},
        {3,
         "P",
         20,
         1,
         2'00'000,
         1'900,
         {"Critical Illness (20, 1, 200000) : 10.000 * 200000 = 2000.00", "Large Sum Rebate : -0.5",
          " Critical Illness Rider As per mode : 1900.00"}},
        {3,
         "P",
         20,
         1,
         1'99'999,
         1'949.9902,
         {"Critical Illness (20, 1, 199999) : 10.000 * 199999 = 1999.99", "Large Sum Rebate : -0.25",
          " Critical Illness Rider As per mode : 1949.99"}},
        {4,
         "Y",
         20,
         20,
         1'00'000,
         300,
         {"Female Critical Illness (FCI) (20, 20, 100000) : 3.000 * 100000 = 300.00", " FCI Rider Premium As per mode : 300.00"}},
        {4, "Y", 15, 15, 1'00'000, 0, {}},
        {5,
         "Y",
         11,
         11,
         1'00'000,
         250,
         {"Congenital Disability Benefit (CDB) (11, 11, 100000) : 2.500 * 100000 = 250.00", "CDB Premium As per mode : 250.00"}},
        {6,
         "Q",
         20,
         20,
         1'00'000,
         12.5,
         {"Accident Benefit Rider (20, 20, 100000) : 0.500 * 100000 = 50.00", " Accident Benefit Rider As per mode : 12.50"}},
        {7, "Y", 20, 20, 5'000, 100, {"CI PWB (20, 20, 5000) : 2.000 * 5000 = 100.00", " CI PWB Rider As per mode : 100.00"}},
        {7, "Y", 15, 15, 5'000, 0, {}},
        {9, "Y", 20, 20, 1'00'000, 0, {}},
    };
    // Made with its own rebates, which the fixture's Plan would have removed; the yearly and
    // half-yearly cases expect them.
    const auto plan = MakePlan(14);
    for (const auto& c : cases) {
        // A new one for each case, because the expected lines are compared with the whole list.
        Working working;
        TRider rider = Rider(c.rider, 30, c.term, c.ppt, c.sum);
        // Rider 12 has a female rate of 6 beside its 8 and must use it. The other rows leave that
        // column empty, and then the common rate holds for women too.
        rider.HolderSex = "F";
        EXPECT_EQ(plan->CalcRiderPremium(Policy(30, 20, 5'00'000, c.mode), rider, working), c.premium) << c.rider << c.mode;
        EXPECT_EQ(working.Lines(), c.lines) << working.Lines().join('\n').toStdString();
    }
    // Up to 1 November 2003 the premium paying term made no difference.
    for (const auto& [doc, premium] : {std::pair(November2003, 250), {November2003.addDays(1), 0}})
        EXPECT_EQ(plan->CalcRiderPremium(Policy(30, 20, 5'00'000, "Y", doc), Rider(1, 30, 20, 15, 1'00'000, doc)), premium)
            << doc.toString().toStdString();
}

TEST_F(RidersTest, WaiverForAChild)
{
    // This rate is found by the proposer's age and the years of deferment, here the 12 until a
    // child of 6 is 18. It counts per hundred, not per thousand: 5 less the rebate of 0.15 gives
    // 4.85 % of 10,000, which is 485.
    AddRows("ChildRiderPremium",
            {"RiderInternalNo\tDefermentPeriod\tProposerAge\tRate\tApplicableFrom\tApplicableTo", "2\t12\t35\t5\t1900-01-01\t9999-12-31"});
    TPolicyDetail policy = Policy(6, 12, 2'00'000);
    policy.ProposerBirthDate = policy.DOC.addYears(-35);
    const TDMPlan plan(Traditional(159));
    Working working;
    EXPECT_EQ(plan.CalcRiderPremium(policy, Rider(2, 6, 12, 12, 10'000), working), 485);
    EXPECT_EQ(working.Lines(), QStringList({"PWB (12, 12, 10000) : 5.000", "PWB Mode Rebate : -0.15", "PWB Premium as per mode : 485"}));
    // Monthly payment costs 5 % more instead of earning a rebate: 5.25 % of 10,000 is 525, and a
    // twelfth of that is 43.75.
    policy.Mode = "M";
    EXPECT_EQ(plan.CalcRiderPremium(policy, Rider(2, 6, 12, 12, 10'000)), 43.75);
    // Without the proposer's birth date there is no age to find a rate by, and the premium is 0
    // rather than an error.
    policy.ProposerBirthDate = {};
    EXPECT_EQ(plan.CalcRiderPremium(policy, Rider(2, 6, 12, 12, 10'000)), 0);
    EXPECT_EQ(TDMPlan(Traditional(14)).CalcRiderPremium(policy, Rider(2, 6, 12, 12, 10'000)), 0);    // has no such rider
}

TEST_F(RidersTest, CoverStillAllowed)
{
    // Before November 2003 rider 1 may reach twice the basic sum, afterwards the basic sum itself.
    // Results come down to a sum that can be sold: 1,54,000 doubled is 3,08,000 and allows
    // 3,00,000, and under the next rules 1,60,000 allows 1,50,000. Large basic sums meet a ceiling
    // of the rider's own, such as 5 lakh for rider 3 and 2 lakh for rider 4.
    const struct {
        int rider;
        QDate doc;
        Money sum, allowed;
    } cases[] = {{1, October2003, 1'50'000, 3'00'000},  {1, October2003, 1'54'000, 3'00'000}, {1, November2003, 1'50'000, 1'50'000},
                 {1, November2003, 1'60'000, 1'50'000}, {1, June2005, 90'00'000, 25'00'000},  {11, June2005, 1'62'000, 1'60'000},
                 {3, June2005, 1'62'000, 1'62'000},     {3, June2005, 9'00'000, 5'00'000},    {4, June2005, 9'00'000, 2'00'000},
                 {12, June2005, 90'00'000, 25'00'000},  {6, June2005, 90'00'000, 50'00'000},  {9, June2005, 1'00'000, 0}};
    const TDMPlan plan = Plan(14);
    for (const auto& c : cases)
        EXPECT_EQ(plan.GetRiderMaxSA(Policy(30, 20, c.sum, "Y", c.doc), Rider(c.rider, 30, 20, 20, 0)), c.allowed) << c.rider << ' ' << c.sum;
    TRider nobody = Rider(6, 30, 20, 20, 0);
    // A rider that names no life gets no cover, even where the policy itself would allow some.
    nobody.HolderInternalNo = 0;
    EXPECT_EQ(plan.GetRiderMaxSA(Policy(30, 20, 1'00'000), nobody), 0);
    EXPECT_EQ(Plan(826).GetRiderMaxSA(Policy(30, 20, 1'00'000), Rider(1, 30, 20, 20, 0)), 0);    // has no riders
    // The plan object was built before this update and still has to follow it, so the row must be
    // read again when the limit is asked for. With the flag set, an adult is allowed no term
    // rider.
    db->Run("update InsurancePlan set ChildTermRider = 1 where PlanInternalNo = 14");
    ForgetTariff();
    EXPECT_EQ(plan.GetRiderMaxSA(Policy(30, 20, 1'00'000), Rider(1, 30, 20, 20, 0)), 0);
}

TEST_F(RidersTest, CoverInHandIsTakenOff)
{
    AddPolicy(1, "I", 10'00'000, 1, 24'00'000);
    AddPolicy(2, "L", 10'00'000, 1, 24'00'000);    // lapsed
    AddPolicy(6, "S", 10'00'000, 1, 24'00'000);    // surrendered
    AddPolicy(3, "I", 5'00'000, 3, 2'00'000);
    AddPolicy(4, "R", 0, 12, 20'00'000);
    AddPolicy(7, "I", 0, 12, 21'02'000);
    // Cover is added up by the life insured and not by the owner of the policy, so these 3 lakh
    // count although holder 2 owns it.
    AddPolicy(5, "I", 0, 6, 3'00'000, 1, 2);    // a rider on another's policy
    TPolicyDetail policy = Policy(30, 20, 90'00'000);
    const TDMPlan plan = Plan(14);
    // Each call replaces the riders in hand, so nothing adds up from one expectation to the next.
    // With the defaults the entry has rider 0 and no sum, and takes nothing off.
    const auto allowed = [&](int rider, int other = 0, Money sum = 0, int life = 1) {
        policy.RidersInHand = {{.HolderInternalNo = life, .RiderInternalNo = other, .RiderSumAssured = sum}};
        return plan.GetRiderMaxSA(policy, Rider(rider, 30, 20, 20, 0));
    };
    // The ceiling of 25 lakh less the 24 lakh of policy 1.
    EXPECT_EQ(allowed(1), 1'00'000);
    EXPECT_EQ(allowed(1, 1, 1'00'000), 0);
    EXPECT_EQ(allowed(1, 1, 1'00'000, 2), 1'00'000) << "of another life";
    EXPECT_EQ(allowed(1, 11, 1'00'000), 1'00'000);
    // The 24 lakh stored under rider 1 count against rider 11 as well: 25,00,000 less 24,00,000
    // less 60,000.
    EXPECT_EQ(allowed(11, 11, 60'000), 40'000);
    EXPECT_EQ(allowed(3), 3'00'000);
    EXPECT_EQ(allowed(3, 3, 50'000), 2'50'000);
    EXPECT_EQ(allowed(3, 1, 50'000), 3'00'000) << "a term rider takes nothing from it";
    // 25,00,000 less 21,02,000 is 3,98,000, brought down to a multiple of 5,000. The illness cover
    // of rider 3 is not taken off.
    EXPECT_EQ(allowed(12), 3'95'000);
    EXPECT_EQ(allowed(6), 32'00'000);    // 50 lakh less 10 and 5 of accident sums and the rider's 3

    // What is typed has the same limit.
    policy.RidersInHand = {Rider(3, 30, 20, 20, 1'00'000)};
    // Rider 3 has 5 lakh less 2 stored and 1 in hand, so 2,00,000 passes and 2,10,000 draws 88.
    // Each rider reports an excess with its own number. The first tuple is written out because the
    // braced ones after it take their type from it.
    for (const auto& [rider, sum, message] :
         {std::tuple(1, 1'00'000, 0), {1, 1'25'000, 45}, {3, 2'00'000, 0}, {3, 2'10'000, 88}, {12, 3'95'000, 0}, {12, 4'00'000, 300}})
        EXPECT_EQ(plan.CheckRiderSA(policy, Rider(rider, 30, 20, 20, sum)), message) << rider << ' ' << sum;
    // This gives policy 3 a start in 1990, so its rider ends in 2010 and its 2 lakh are free
    // again.
    AddRows("InsuranceTransaction", {"TransactionInternalNo\tType\tNo\tDate", "3\tPOL\t3\t1990-01-01"});
    EXPECT_EQ(allowed(3), 5'00'000) << "after its 20 years the rider covers nobody";
}

TEST_F(RidersTest, PremiumsThatWaiversCover)
{
    TPolicyDetail policy = Policy(6, 12, 8'00'000, "H");
    policy.AccidentAmount = 3'00'000;
    const TDMPlan plan = Plan(159);
    // The limit is the yearly premium even though the mode is half-yearly: 5 % of 8,00,000. The
    // accident premium isn't part of it.
    EXPECT_EQ(plan.GetRiderMaxSA(policy, Rider(2, 6, 12, 12, 0)), 40'000);
    // Critical illness cover is 5 lakh at most: 25,000, and 300 for accidents.
    EXPECT_EQ(plan.GetRiderMaxSA(policy, Rider(7, 6, 12, 12, 0)), 25'300);
    // Now 1 lakh of illness cover is left. It bounds the accident sum too: 5,000 for the basic
    // part and 100 for accidents, instead of 300.
    policy.RidersInHand = {Rider(3, 6, 12, 12, 4'00'000)};
    EXPECT_EQ(plan.GetRiderMaxSA(policy, Rider(7, 6, 12, 12, 0)), 5'100);
}

TEST_F(RidersTest, TermsOffered)
{
    // An offered term of 0 means that the rider can't be had. Some riders are shortened to fit:
    // rider 1 under the old rules ends at 60, so at 45 it gets 15 years, and the waiver for a
    // child of 6 gets the 12 years until 18. Under the later rules rider 1 isn't shortened: at 40
    // it gets all 20 years, at 41 none. The paying term can stay when the term is 0, as it does at
    // 17.
    const struct {
        int rider;
        QDate doc;
        int age, term, ppt, offeredTerm, offeredPpt;
    } cases[] = {{1, October2003, 45, 20, 20, 15, 15}, {1, October2003, 17, 20, 20, 0, 20}, {1, June2005, 40, 20, 15, 20, 15},
                 {1, June2005, 41, 20, 15, 0, 0},      {1, June2005, 17, 20, 15, 0, 15},    {11, June2005, 55, 20, 20, 20, 20},
                 {11, June2005, 56, 20, 20, 0, 0},     {3, June2005, 41, 20, 20, 0, 0},     {12, June2005, 30, 40, 40, 40, 35},
                 {12, June2005, 30, 20, 15, 20, 15},   {4, June2005, 30, 20, 15, 20, 15},   {5, June2005, 30, 20, 15, 11, 11},
                 {5, June2005, 45, 20, 15, 0, 0},      {6, June2005, 20, 40, 40, 35, 35},   {6, June2005, 50, 20, 20, 10, 10},
                 {6, June2005, 65, 20, 20, 0, 0},      {2, June2005, 6, 15, 15, 12, 12},    {2, June2005, 6, 15, 1, 0, 0},
                 {2, June2005, 30, 15, 15, 0, 0},      {7, June2005, 30, 20, 15, 20, 15},   {9, June2005, 30, 20, 15, 0, 0}};
    const TDMPlan plan = Plan(14);
    for (const auto& c : cases) {
        TPolicyDetail policy = Policy(c.age, c.term, 1'00'000, "Y", c.doc);
        policy.PremiumPayingTerm = c.ppt;
        // Term, paying term and sum are 0, so the offer has to come from the policy and the age.
        const TRider rider = Rider(c.rider, c.age, 0, 0, 0, c.doc);
        EXPECT_EQ(plan.GetRiderDefaultTerm(policy, rider), c.offeredTerm) << "rider " << c.rider << ", age " << c.age << ", " << policy;
        EXPECT_EQ(plan.GetRiderDefaultPPT(policy, rider), c.offeredPpt) << "rider " << c.rider << ", age " << c.age << ", " << policy;
    }
}

// The policy runs for 20 years.
TEST_F(RidersTest, Objections)
{
    // The messages are the joined numbers in the order they are raised, and an empty text means no
    // objection. One fault in a case can hide another: below a basic sum of 1,00,000, a rider of
    // 90,000 draws 44 and not 47. A number may also come twice, as 85 does when a child's waiver
    // has 11 years instead of 12 for both term and paying term. A waiver must equal the premium: 5
    // % of 2,00,000 is 10,000, so 9,000 draws 86. Cases without a date use June2005.
    const struct {
        const char* what;
        int rider;
        const char* mode;
        int age, term, ppt;
        Money basic, sum;
        const char* messages;
        QDate doc = June2005;
    } cases[] = {
        {"fits", 1, "Y", 30, 20, 20, 2'00'000, 2'00'000, ""},
        {"too old, too short", 1, "Y", 55, 8, 8, 2'00'000, 2'00'000, "53,82"},
        {"too young", 1, "Y", 17, 20, 20, 2'00'000, 2'00'000, "52"},
        {"unlike the policy", 1, "Y", 30, 15, 15, 2'00'000, 2'00'000, "84"},
        {"paid for three years less", 1, "Y", 30, 16, 13, 2'00'000, 2'00'000, "84"},
        {"paid for four years less", 1, "Y", 30, 16, 12, 2'00'000, 2'00'000, "82"},
        {"short cover at once", 1, "P", 30, 5, 20, 2'00'000, 2'00'000, ""},
        {"short cover in years", 1, "Y", 30, 5, 20, 2'00'000, 2'00'000, "82"},
        {"paid longer than the policy", 1, "Y", 30, 20, 25, 2'00'000, 2'00'000, "84"},
        {"longer than the policy", 1, "Y", 30, 25, 20, 2'00'000, 2'00'000, "84"},
        {"the old one, longer than the policy", 1, "Y", 30, 25, 20, 2'00'000, 2'00'000, "84", October2003},
        {"accident: longer than the policy", 6, "Y", 30, 25, 25, 2'00'000, 2'00'000, "84"},
        {"the least before the basic sum", 1, "Y", 30, 20, 20, 80'000, 90'000, "44"},
        {"low basic sum", 1, "Y", 30, 20, 20, 80'000, 1'00'000, "47"},
        {"above the basic sum", 1, "Y", 30, 20, 20, 1'00'000, 1'25'000, "81"},
        {"step", 1, "Y", 30, 20, 20, 2'00'000, 1'10'000, "80"},
        {"twice the basic sum", 1, "Y", 30, 20, 20, 1'00'000, 2'00'000, "", October2003},
        {"more than twice", 1, "Y", 30, 20, 20, 1'00'000, 2'10'000, "37", October2003},
        {"old step", 1, "Y", 30, 20, 20, 1'00'000, 1'25'000, "46", October2003},
        {"nine years left until 60", 1, "Y", 51, 20, 20, 1'00'000, 1'00'000, "53,48", October2003},
        {"none left until 60", 1, "Y", 60, 20, 20, 1'00'000, 1'00'000, "53", October2003},
        {"old and long", 1, "Y", 20, 36, 20, 1'00'000, 1'00'000, "49", October2003},
        {"new step", 11, "Y", 30, 20, 20, 2'00'000, 1'12'000, "281"},
        {"61", 11, "Y", 61, 20, 20, 2'00'000, 1'00'000, "280"},
        {"at once for five years", 11, "Y", 30, 5, 1, 2'00'000, 1'00'000, "84"},
        {"shorter paid for nine years", 11, "Y", 30, 9, 5, 2'00'000, 1'00'000, "82"},
        {"illness: three years less", 3, "Y", 30, 16, 13, 2'00'000, 1'00'000, "82"},
        {"illness: sums", 3, "Y", 51, 20, 20, 2'00'000, 40'000, "77,71"},
        {"illness: above 5 lakh", 3, "Y", 30, 20, 20, 9'00'000, 6'00'000, "88"},
        {"new illness rider", 12, "Y", 30, 20, 20, 5'00'000, 5'00'000, ""},
        {"new illness rider: above 25 lakh", 12, "Y", 30, 20, 20, 5'00'000, 50'00'000, "300"},
        {"new illness rider: nothing fits", 12, "Y", 70, 1, 1, 10'000, 10'000, "122,297,298,299"},
        {"women: 2 lakh of 3", 4, "Y", 30, 20, 20, 3'00'000, 2'00'000, ""},
        {"women: 1.5 lakh of 3", 4, "Y", 30, 20, 20, 3'00'000, 1'50'000, "90"},
        {"women: the whole", 4, "Y", 30, 15, 16, 1'50'000, 1'50'000, "84"},
        {"women: less", 4, "Y", 30, 20, 20, 1'50'000, 1'00'000, "89"},
        {"disability", 5, "Y", 30, 11, 11, 3'00'000, 3'00'000, ""},
        {"disability: 35", 5, "Y", 35, 6, 5, 6'00'000, 3'00'000, "53,91,172"},
        {"disability: step", 5, "Y", 30, 11, 11, 3'02'000, 3'02'000, "111"},
        {"accident", 6, "Y", 30, 20, 20, 2'00'000, 2'00'000, ""},
        {"accident: nothing fits", 6, "Y", 17, 9, 8, 2'00'000, 3'00'000, "76,48,235,238"},
        {"accident: 60", 6, "Y", 60, 20, 20, 2'00'000, 20'000, "77,48,1"},
        {"waiver", 2, "Y", 6, 12, 12, 2'00'000, 10'000, ""},
        {"waiver: a year less", 2, "Y", 6, 11, 11, 2'00'000, 10'000, "85,85"},
        {"waiver: another premium", 2, "Y", 6, 12, 12, 2'00'000, 9'000, "86"},
        {"waiver: grown up", 2, "Y", 18, 0, 0, 2'00'000, 10'000, "85,85"},
        {"illness waiver", 7, "Y", 30, 20, 20, 2'00'000, 10'000, ""},
        {"illness waiver: no premium", 7, "Y", 30, 20, 20, 2'00'000, 0, "86"},
        {"of a health plan", 9, "Y", 30, 1, 1, 2'00'000, 1, ""},
    };
    const TDMPlan plan = Plan(14);
    for (const auto& c : cases)
        EXPECT_EQ(Join(plan.ValidateRider(Policy(c.age, 20, c.basic, c.mode, c.doc), Rider(c.rider, c.age, c.term, c.ppt, c.sum, c.doc))), c.messages)
            << "rider " << c.rider << ", " << c.what;

    // Once the premium is paid there is nothing left to waive, so both waivers are refused.
    TPolicyDetail once = Policy(6, 20, 2'00'000, "P");
    once.PremiumPayingTerm = 1;
    EXPECT_EQ(Join(plan.ValidateRider(once, Rider(2, 6, 12, 12, 10'000))), "87,87");
    EXPECT_EQ(Join(plan.ValidateRider(once, Rider(7, 30, 20, 1, 10'000))), "87");
    once.Riders = {Rider(1, 6, 20, 20, 1'00'000)};
    // With another rider on the policy and the last argument set, 244 comes first; the sum of 0
    // adds 86, and 87 remains.
    EXPECT_EQ(Join(plan.ValidateRider(once, Rider(7, 30, 20, 1, 0), true)), "244,86,87");
}

TEST_F(RidersTest, OfferedForAWhile)
{
    const auto plan = MakePlan(154);
    // Both ends of the period belong to it: 16 January 2002 and 31 October 2003 pass, while the
    // days next to them draw 83.
    for (const auto& [doc, messages] : {std::pair(QDate(2002, 1, 15), "83"), {{2002, 1, 16}, ""}, {October2003, ""}, {November2003, "83"}})
        EXPECT_EQ(Join(plan->ValidateRider(Policy(30, 12, 1'00'000, "Y", doc), Rider(1, 30, 12, 12, 1'00'000, doc))), messages)
            << doc.toString().toStdString();
}

}
}
