/*
 * Turns a policy of a given age and cover into the list of medical tests asked for, and compares
 * it with the expected text. Life builds the one-policy list, Tests passes it to
 * GetMedicalRequirements and joins what comes back. The last test checks SumRecentRiskCover, the
 * total on which the cover limits work when a life has several policies.
 */
#include "plans/underwriting/Medical.h"
#include "plans/PlanTest.h"

namespace plans {
namespace {

class MedicalTest : public PlanTest {
protected:
    // One new policy of plan 14 on a life born so long before.
    static std::vector<TPolicyDetail> Life(int years, int months, Money cover)
    {
        TPolicyDetail policy = Policy(0, 20, cover);
        policy.PlanInternalNo = 14;
        // The birth date is counted back from DOC, so 35 years and 7 months give a life nearer to
        // 36 than to 35.
        policy.HolderBirthDate = policy.DOC.addYears(-years).addMonths(-months);
        return {policy};
    }
    static QString Tests(const std::vector<TPolicyDetail>& policies, int grid, int scheme = 0)
    {
        // An empty list joins to an empty text, as for grid 4, while "-" is an entry of the list
        // itself.
        QStringList list;
        GetMedicalRequirements(policies, grid, scheme, list);
        return list.join(", ");
    }
};

TEST_F(MedicalTest, GridsByAgeAndCover)
{
    const struct {
        int grid, years, months;
        Money cover;
        const char* tests;
    } cases[] = {
        {1, 40, 0, 5'00'000, "NM for Std. Age Proof, FMR for NSAP"},
        {1, 40, 0, 5'00'001, "FMR"},
        {1, 35, 7, 5'00'000, "NM for Std. Age Proof, FMR for NSAP"},    // 36 at the nearest birthday
        {1, 35, 5, 5'00'000, "-"},
        {1, 17, 8, 8'00'000, "-"},    // 17 on the last birthday, 18 on the nearest
        {1, 17, 8, 8'00'001, "Juvenile FMR"},
        {2, 17, 8, 30'00'001, "FMR"},
        {2, 17, 8, 50'00'001, "Juvenile FMR, ECG, Haemogram, SBT-13, RUA"},
        {3, 7, 0, 50'00'000, "Juvenile FMR, ECG, Haemogram, S.Creatinine, RUA, Elisa for HIV, Hbs Ag"},
        {2, 48, 0, 10'00'000, "-"},
        {3, 48, 0, 10'00'000, "FMR"},
        {2, 52, 0, 10'00'000, "FMR"},
        {3, 62, 0, 2'00'000, "FMR, ECG, FBS"},
        {3, 48, 0, 50'00'001, "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram"},
        {1, 56, 0, 3'99'99'999, "FMR, ECG, RUA, SBT13, HBA1C, Haemogram, Chest X-Ray, CTMT"},
        {1, 56, 0, 4'00'00'000,
         "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Chest X-Ray, Anti HCV, USG of Abdomen & Pelvis, Spot urine Micro albumin, 2D Echo cardiogram with "
         "Doppler, PSA Test for Male Lives"},
        {4, 40, 0, 5'00'001, ""},
    };
    for (const auto& c : cases) EXPECT_EQ(Tests(Life(c.years, c.months, c.cover), c.grid), c.tests) << c.grid << ", " << c.years << ", " << c.cover;
}

TEST_F(MedicalTest, RecentCoverCounts)
{
    std::vector<TPolicyDetail> policies = Life(40, 0, 3'00'000);
    policies.push_back(policies[0]);
    // One day short of two years still counts: 3,00,000 twice is 6,00,000, above the 5,00,000 up
    // to which grid 1 asks for less at 40.
    policies[1].DOC = policies[1].AsOnDate.addYears(-2).addDays(1);
    EXPECT_EQ(SumRecentRiskCover(policies, 0), 6'00'000);
    EXPECT_EQ(SumRecentRiskCover(policies, 1), 0);
    EXPECT_EQ(Tests(policies, 1), "FMR");
    policies[1].DOC = policies[1].AsOnDate.addYears(-2);
    EXPECT_EQ(SumRecentRiskCover(policies, 0), 3'00'000);
    // The date is recent again, so that the unknown plan number alone keeps the second policy out.
    policies[1].DOC = policies[0].DOC;
    policies[1].PlanInternalNo = 9999;    // no such plan
    EXPECT_EQ(SumRecentRiskCover(policies, 0), 3'00'000);
}

}
}
