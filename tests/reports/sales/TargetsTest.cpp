/*
 * Tests how an agency's business is measured against its targets. TargetFigures gives the figure
 * for one criterion in a period; TdmAgencyPerformance sets such figures beside the criteria stored
 * for the targets and names what is still lacking. The tests enter policies, deposits and bills,
 * add criteria with AddPeriod and only then build the object, which keeps the lines it was built
 * with. Its second number is the agency.
 */
#include "reports/ReportBook.h"
#include "reports/sales/TargetFigures.h"
#include "reports/sales/TdmAgencyPerformance.h"
#include "worth/Worth.h"

using namespace reports;

// The period is the financial year 2023-24, which is over.
class Targets : public ReportBook {
protected:
    // A new TargetFigures at each call, so the figure takes in what the test has entered since the
    // last one.
    Money Achieved(const char* code) { return TargetFigures(1).GetAchievement(code, {D("1.4.2023"), D("31.3.2024")}); }

    // Adds one period with its criteria to a target and returns the key of the set, for rows that
    // refine it. Criteria with the same sno are alternatives, of which one is enough; those with
    // different ones must all be met.
    int AddPeriod(int target, const char* start, const char* end, const std::vector<std::tuple<int, const char*, int>>& criteria)
    {
        const int set = db->GetNextId("TargetCriteria");
        Put(*db, "TargetCriteria",
            {{"TargetInternalNo", target},
             {"TargetCriteriaInternalNo", set},
             {"StartDate", D(start)},
             {"EndDate", D(end)},
             {"AllPlan", 1},
             {"InUse", 1}});
        for (const auto& [sno, code, value] : criteria)
            Put(*db, "TargetCriteriaDetail",
                {{"TargetInternalNo", target},
                 {"TargetCriteriaInternalNo", set},
                 {"TargetCriteriaDetailInternalNo", db->GetNextId("TargetCriteriaDetail")},
                 {"Sno", sno},
                 {"Criteria", code},
                 {"Value", value}});
        return set;
    }
};
BOTH_ENGINES(Targets);

TEST_P(Targets, EachCriterionHasItsFigure)
{
    // A new policy with two premiums in the period; an old one whose last premium of the period was deposited after it; and a new one of
    // a second life that lapsed at once.
    const int fresh = Add("1", "H", "1.5.2023", 10, 4'000, "1.11.2023");
    Deposit(fresh, D("20.11.2023"), 1);
    const int old = Add("2", "H", "1.9.2015", 20, 1'000, "1.9.2023");
    Deposit(old, D("1.9.2023"), 1);
    Deposit(old, D("2.4.2024"), 1);
    Add("3", "Q", "1.4.2023", 10, 500, "1.7.2023", {{"HolderInternalNo", 2}});
    const int bill = Bill("DEC", 2023, 2);
    Billed(bill, fresh, "1.11.2023", 900, 1'000, 400);
    Billed(bill, old, "1.9.2023", 50, 50);
    Billed(Bill("APR", 2024, 1), old, "1.3.2024", 50, 50);
    const int sold = Add("4", "H", "1.9.2015", 20, 1'000, "1.9.2023");    // It went to another agency after its commission was paid.
    Billed(bill, sold, "1.9.2022", 30, 30);
    db->Run("update PolicyProposal set AgencyInternalNo = 2 where PolicyPropInternalNo = :policy", {{"policy", sold}});

    // The lapsed policy 3 is missing from POL and SAS, yet its 500 counts in FPI, 4,000 + 500, and
    // in FYP, 2 * 4,000 + 500. TPR adds 1,000 for the old policy, whose deposit of 2.4.2024 comes
    // too late. RCR is 50 + 30: the policy that moved away still counts, the bill of April 2024
    // does not.
    const std::pair<const char*, Money> figures[] = {{"LIV", 1},     {"LIF", 2},     {"POL", 1},     {"SAS", 100'000}, {"FPI", 4'500},
                                                     {"TPR", 9'500}, {"FYP", 8'500}, {"FYE", 2'125}, {"FBE", 2'975},   {"RCE", 2'175},
                                                     {"FYR", 900},   {"FBR", 1'300}, {"RCR", 80},    {"XXX", 0}};
    for (const auto& [code, figure] : figures) EXPECT_EQ(Achieved(code), figure) << code;
}

TEST_P(Targets, PlansWithoutCommissionRatesAreNamed)
{
    Add("1", "P", "1.5.2024", 1, 10'000, "", {{"PlanInternalNo", 75}});
    AddPeriod(5, "1.1.2024", "31.12.2024", {{1, "FYP", 5'000}});
    EXPECT_EQ(TdmAgencyPerformance(2, 1).MissingRates, "") << "a target for premiums needs none";
    // The same target gets a second set, this time with a criterion that rests on commission, for
    // which plan 75 has no rates.
    AddPeriod(5, "1.1.2024", "31.12.2024", {{2, "FYE", 5'000}});
    EXPECT_EQ(TdmAgencyPerformance(2, 1).MissingRates, MissingRates({"75"}));
}

TEST_P(Targets, WhoCountsAsALife)
{
    const int single = Add("1", "P", "1.5.2023", 1, 9'000, "", {{"JointHolderInternalNo", 2}});
    EXPECT_EQ(Achieved("LIV"), 2) << "a single premium lapses nobody";
    Deposit(Add("3", "Y", "1.6.2022", 10, 1'000, "1.6.2023"), D("1.6.2023"), 1);
    EXPECT_EQ(Achieved("LIV"), 2) << "nor does a premium that was paid";
    const int late = Add("2", "Y", "1.6.2022", 10, 1'000, "1.6.2023", {{"PlanInternalNo", 75}});
    // One premium left unpaid by holder 1 takes away both lives, that of the joint holder too.
    EXPECT_EQ(Achieved("LIV"), 0);
    Deposit(late, D("1.4.2024"), 1);
    EXPECT_EQ(Achieved("LIV"), 0) << "it was paid only after the period";

    Claim(single, "SB", "1.1.2024");
    EXPECT_EQ(Achieved("LIF"), 2);
    Claim(single, "DT", "1.2.2024");
    // LIF ignores the lapse that brought LIV to 0, and the SB claim as well. The DT claim takes
    // one life: holder 1 has policies 2 and 3 besides, holder 2 only the joint one.
    EXPECT_EQ(Achieved("LIF"), 1);
}

TEST_P(Targets, PlansAreLeftOutOrWeighted)
{
    Add("1", "P", "1.5.2024", 1, 10'000, "");
    Add("2", "Y", "1.5.2024", 10, 1'000, "1.5.2025");
    Add("3", "Y", "1.5.2024", 10, 300, "1.5.2025", {{"PlanInternalNo", 75}});
    // It was sold as a quarterly one.
    Convert(Add("4", "Q", "1.2.2024", 10, 200, "1.5.2024"), D("1.5.2024"), {{"Mode", "H"}, {"Premium", 390}});
    const int set = AddPeriod(5, "1.1.2024", "31.12.2024", {{1, "FPI", 5'000}, {2, "POL", 2}});
    const Values of{{"TargetInternalNo", 5}, {"TargetCriteriaInternalNo", set}};
    Put(*db, "TargetOtherCriteria", Or(of, {{"TargetOtherCriteriaInternalNo", 1}, {"Mode", "P"}, {"Criteria", "FPI"}, {"Percentage", 6.005}}));
    Put(*db, "TargetOtherCriteria", Or(of, {{"TargetOtherCriteriaInternalNo", 2}, {"Mode", "H"}, {"Criteria", "FPI"}, {"Percentage", 50}}));
    Put(*db, "TargetCriteriaPlan", Or(of, {{"TargetCriteriaPlanInternalNo", 1}, {"PlanInternalNo", 75}}));
    // The 1,500 are 1,000 + 300 + 200. Policy 4 counts with the 200 it was sold for, and in full,
    // because the 50 percent are for mode H and it was sold as Q. Plan 75 is on the list, but with
    // AllPlan set the list has no effect.
    EXPECT_EQ(TdmAgencyPerformance(2, 1).lines.at(0).complete, 2'100) << "600.50 + 1,500, to the even rupee";
    db->Run("update TargetCriteria set AllPlan = 0");
    const TdmAgencyPerformance performance(2, 1);
    // Now the listed plan 75 drops out: 600.50 + 1,200 gives 1,800, and three policies of four
    // remain.
    EXPECT_EQ(performance.lines.at(0).complete, 1'800);
    EXPECT_EQ(performance.lines.at(1).complete, 3);
    AddPeriod(5, "1.1.2023", "31.12.2023", {{1, "FPI", 5'000}});
    db->Run("update TargetCriteriaPlan set TargetCriteriaInternalNo = (select max(TargetCriteriaInternalNo) from TargetCriteria)");
    EXPECT_EQ(TdmAgencyPerformance(2, 1).lines.at(0).complete, 2'100) << "The target of another year leaves it out.";
}

TEST_P(Targets, TheHintNamesTheEasiestTargetNotYetMet)
{
    Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Others"}, {"AgencyCode", ""}});
    Add("1", "Y", "1.5.2024", 10, 30'000, "1.5.2025");
    AddPeriod(1, "1.4.2024", "31.3.2025", {{1, "LIV", 1}, {1, "FYP", 90'000}});
    AddPeriod(1, "1.4.2023", "31.3.2024", {{1, "LIV", 9}});
    AddPeriod(2, "1.4.2024", "31.3.2025", {{1, "LIV", 8}, {1, "FYP", 99'000}, {2, "POL", 9}});
    AddPeriod(3, "1.4.2024", "31.3.2025", {{1, "LIV", 6}, {1, "FYP", 95'000}, {2, "POL", 3}});
    const TdmAgencyPerformance performance(1, 1);
    // There are 1 life, 30,000 of premium and 1 policy so far. Target 1 is met by its life alone.
    // Target 3 lacks 6 - 1, 95,000 - 30,000 and 3 - 1, less than target 2 in each.
    EXPECT_EQ(performance.PendingHint, "To achieves Zonal Manager's Club you need more (Lives : 5 or First Year Premium : 65000), Policies : 2");
    EXPECT_EQ(TdmAgencyPerformance(1, 0).PendingHint, "");
    EXPECT_TRUE(TdmAgencyPerformance(1, 2).lines.empty());

    // What another target asks for plays no part in how easy these are.
    db->Run("delete from TargetCriteriaDetail");
    AddPeriod(1, "1.4.2024", "31.3.2025", {{1, "LIV", 100}});
    AddPeriod(2, "1.4.2024", "31.3.2025", {{1, "LIV", 5}});
    AddPeriod(3, "1.4.2024", "31.3.2025", {{2, "POL", 1}, {3, "FPI", 10'000}});
    // Target 3 is already met, target 1 lacks 99 lives and target 2 only 5 - 1 = 4.
    EXPECT_TRUE(TdmAgencyPerformance(1, 1).PendingHint.endsWith("you need more Lives : 4"));

    RecordSet set(*db, QString());
    performance.FillTargetAchievement(set);
    // The object was built before the criteria were replaced and still has the old ones. Lives,
    // premium and policies of 2024-25 make three lines for all targets together, and the lives of
    // 2023-24 make the fourth. Status1 and Pending2 carry the number of the target, so 7 is 8 - 1
    // for target 2.
    ASSERT_EQ(set.Count(), 4) << "targets share the lines of one period";
    const Row lives = set.At(0);
    EXPECT_EQ(lives.Text("AgencyName") + ' ' + lives.Text("Duration") + set.At(1).Text("AgencyName"), "Kulkarni 2024-2025");
    EXPECT_TRUE(lives.Bit("Status1"));
    EXPECT_FALSE(lives.Bit("Status2"));
    EXPECT_EQ(lives.Amount("Pending2"), 7);
}
