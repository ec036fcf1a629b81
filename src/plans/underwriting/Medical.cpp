/*
 * Finds the medical tests a holder needs from age and recent cover. The cover is summed over the
 * policies of the last two years, and a grid is then searched for the first band that reaches both
 * age and cover, whose tests go to the caller's list. Scheme 1 uses the grid of daily benefits;
 * scheme 0 chooses by grid number, cover and whether the holder is a minor. A further test for two
 * term plans is added apart from the grids. The search relies on the order of the bands: by age,
 * and by sum within an age.
 */
#include "plans/underwriting/Medical.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/system/Tr.h"

namespace plans {
namespace {

using Band = MedicalBand;
using Grid = std::vector<Band>;    // the first band that is old and large enough

// No age is above it, so such bands take everyone the earlier ones left.
const int Oldest = INT_MAX;
// It must stay above the grids that use it, because constants of one source file are initialised
// in the order they are written. The tests are parted by a comma and one space, which is where the
// text is split later.
const QString aboveFourCrore = "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Chest X-Ray, Anti HCV, USG of Abdomen & Pelvis, "
                               "Spot urine Micro albumin, 2D Echo cardiogram with Doppler";

// clang-format off
const Grid usual{
    {35, 5'00'000, "-"},
    {35, 8'00'000, "NM for Std. Age Proof, FMR for NSAP"},
    {35, 15'00'000, "FMR"},
    {35, 30'00'000, "FMR, LIPID, RUA, HB%, HIV"},
    {35, 50'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {35, 1'00'00'000, "FMR, ECG, RUA, SBT13, Haemogram"},
    {35, 2'50'00'000, "FMR, ECG, RUA, SBT13, HBA1C, Haemogram"},
    {35, Below(4'00'00'000), "FMR, ECG, RUA, SBT13, HBA1C, Haemogram, CTMT"},
    {35, Most, aboveFourCrore},
    {45, 3'00'000, "-"},
    {45, 5'00'000, "NM for Std. Age Proof, FMR for NSAP"},
    {45, 15'00'000, "FMR"},
    {45, 30'00'000, "FMR, SBT13, RUA, HB%"},
    {45, 50'00'000, "FMR, ECG, RUA, SBT13, HB%, HBA1C"},
    {45, Below(4'00'00'000), "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram"},
    {45, Most, aboveFourCrore},
    {50, 2'00'000, "-"},
    {50, 3'00'000, "NM for Std. Age Proof, FMR for NSAP"},
    {50, 5'00'000, "FMR"},
    {50, 8'00'000, "FMR, FBS, RUA"},
    {50, 15'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {50, 30'00'000, "FMR, ECG, SBT13, RUA, HB%"},
    {50, 50'00'000, "FMR, ECG, RUA, SBT13, HB%, HBA1C"},
    {50, 2'50'00'000, "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram"},
    {50, Below(4'00'00'000), "FMR, ECG, RUA, SBT13, HBA1C, Haemogram, CTMT"},
    {50, Most, aboveFourCrore},
    {55, 2'00'000, "FMR"},
    {55, 3'00'000, "FMR, FBS, RUA"},
    {55, 5'00'000, "FMR, ECG, FBS, RUA"},
    {55, 8'00'000, "FMR, ECG, FBS, RUA, LIPID, HB%"},
    {55, 15'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {55, 30'00'000, "FMR, ECG, SBT13, RUA, Haemogram"},
    {55, 50'00'000, "FMR, ECG, SBT13, HBA1C, CTMT, RUA, Haemogram"},
    {55, 2'50'00'000, "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram"},
    {55, Below(4'00'00'000), "FMR, ECG, RUA, SBT13, HBA1C, Haemogram, CTMT"},
    {55, Most, aboveFourCrore},
    {Oldest, 2'00'000, "FMR, ECG, FBS"},
    {Oldest, 8'00'000, "FMR, ECG, FBS, RUA, LIPID, HB%"},
    {Oldest, 15'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {Oldest, 30'00'000, "FMR, ECG, SBT13, RUA, HBA1C, Haemogram"},
    {Oldest, 50'00'000, "FMR, ECG, SBT13, HBA1C, CTMT, RUA, Haemogram"},
    {Oldest, 1'00'00'000, "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram"},
    {Oldest, 2'50'00'000, "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram, Chest X-Ray"},
    {Oldest, Below(4'00'00'000), "FMR, ECG, RUA, SBT13, HBA1C, Haemogram, Chest X-Ray, CTMT"},
    {Oldest, Most, aboveFourCrore + ", PSA Test for Male Lives"},
};
// Looked up by the age at the last birthday. Each age group ends with Most, so any holder up to 17
// finds a band.
const Grid juvenile{
    {4, 25'00'000, "-"},
    {4, Most, "Juvenile FMR"},
    {9, 25'00'000, "-"},
    {9, Below(50'00'000), "Juvenile FMR"},
    {9, Most, "Juvenile FMR, ECG, Haemogram, S.Creatinine, RUA, Elisa for HIV, Hbs Ag"},
    {17, 8'00'000, "-"},
    {17, Below(50'00'000), "Juvenile FMR"},
    {17, Most, "Juvenile FMR, ECG, Haemogram, SBT-13, RUA"},
};
// It ends at age 50, and an older holder finds no band, which sends the search on to from51. Each
// age group must reach 50,00,000, or a larger sum would slip into the bands of the next older
// group.
const Grid second{
    {35, 30'00'000, "-"},
    {35, 50'00'000, "FMR"},
    {45, 20'00'000, "-"},
    {45, 25'00'000, "FMR"},
    {45, 30'00'000, "FMR, SBT13, RUA"},
    {45, 50'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {50, 10'00'000, "-"},
    {50, 20'00'000, "FMR, FBS, RUA, LIPID"},
    {50, 30'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {50, 50'00'000, "FMR, ECG, RUA, SBT13, HB%, CTMT"},
};
// Tests start at lower sums than in `second`: up to age 35 above 25,00,000 instead of 30,00,000,
// up to 45 above 15,00,000 instead of 20,00,000.
const Grid third{
    {35, 25'00'000, "-"},
    {35, 50'00'000, "FMR"},
    {45, 15'00'000, "-"},
    {45, 25'00'000, "FMR"},
    {45, 30'00'000, "FMR, SBT13, RUA"},
    {45, 50'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {50, 8'00'000, "-"},
    {50, 10'00'000, "FMR"},
    {50, 20'00'000, "FMR, FBS, RUA, LIPID"},
    {50, 30'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {50, 50'00'000, "FMR, ECG, RUA, SBT13, HB%, CTMT"},
};
// Its first bands would also fit younger holders, so it may be asked only after `second` or
// `third` has found nothing.
const Grid from51{
    {55, 10'00'000, "FMR"},
    {55, 20'00'000, "FMR, ECG, SBT13, RUA, HB%"},
    {55, 25'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {55, 30'00'000, "FMR, ECG, RUA, SBT13, Haemogram"},
    {55, 50'00'000, "FMR, ECG, SBT13, HBA1C, CTMT, RUA, Haemogram"},
    {60, 2'00'000, "FMR"},
    {60, 10'00'000, "FMR, ECG, FBS, RUA, LIPID, HB%"},
    {60, 15'00'000, "FMR, ECG, SBT13, RUA, HB%"},
    {60, 25'00'000, "FMR, ECG, SBT13, RUA, HBA1C, Haemogram"},
    {60, 30'00'000, "FMR, ECG, RUA, SBT13, HBA1C, Haemogram"},
    {60, 50'00'000, "FMR, ECG, RUA, SBT13, HBA1C, CTMT, Haemogram"},
    {Oldest, 2'00'000, "FMR, ECG, FBS"},
    {Oldest, 8'00'000, "FMR, ECG, FBS, RUA, LIPID, HB%"},
    {Oldest, 15'00'000, "FMR, ECG, RUA, SBT13, HB%"},
    {Oldest, 30'00'000, "FMR, ECG, SBT13, RUA, HBA1C, Haemogram"},
    {Oldest, 50'00'000, "FMR, ECG, SBT13, HBA1C, CTMT, RUA, Haemogram"},
};
// Every age group ends with Most, so the search always finds a band. A test may be spelt in
// different cases from band to band, as HBSAG and HbSAg are.
const Grid daily{
    {35, 5'00'000, "-"},
    {35, Most, "FMR, FBS, RUA, ECG, S.Creatinine"},
    {45, 2'00'000, "-"},
    {45, 4'00'000, "FMR, FBS, RUA"},
    {45, 5'00'000, "FMR, FBS, RUA, ECG, S.Creatinine"},
    {45, Most, "FMR, FBS, RUA, ECG, S.Creatinine"},
    {50, 2'00'000, "-"},
    {50, 4'00'000, "FMR, FBS, RUA"},
    {50, 5'00'000, "FMR, FBS, RUA, ECG, S.Creatinine"},
    {50, Most, "FMR, FBS, RUA, ECG, Lipidogram, S.Creatinine, LFTs, HBSAG, CTMT, HAEMOGRAM, HBA1C"},
    {55, 2'00'000, "FMR, FBS, RUA"},
    {55, 4'00'000, "FMR, FBS, RUA, ECG, S.Creatinine"},
    {55, 5'00'000, "FMR, FBS, RUA, ECG, LIPIDOGRAM, S.Creatinine, LFTs, HbSAg, HAEMOGRAM, HBA1C"},
    {55, Most, "FMR, FBS, RUA, ECG, LIPIDOGRAM, CTMT, S.Creatinine, LFTs, HbSAg, HAEMOGRAM, HBA1C"},
    {Oldest, 2'00'000, "FMR, FBS, RUA, ECG, S.Creatinine"},
    {Oldest, 4'00'000, "FMR, FBS, RUA, ECG, LFTs, Lipidogram, S.Creatinine, HbSAg, HAEMOGRAM, HBA1C"},
    {Oldest, 5'00'000, "FMR, FBS, RUA, ECG, Lipidogram, S.Creatinine, LFTs, HBsAg, Haemogram, HBA1C, CTMT"},
    {Oldest, Most, "FMR, FBS, RUA, ECG, Lipidogram, S.Creatinine, LFTs, HBSAG, Haemogram, HBA1C, CTMT"},
};
// clang-format on

template<class Include> Money SumRecent(const std::vector<TPolicyDetail>& policies, Include include)
{
    // A policy counts until the day before its commencement is two years old, measured by its own
    // AsOnDate. One whose plan FindPlan doesn't find adds nothing.
    Money sum;
    for (const TPolicyDetail& policy : policies)
        if (policy.DOC.addYears(2) > policy.AsOnDate)
            if (const TDMPlan* plan = FindPlan(policy.PlanInternalNo); plan && include(*plan)) sum += plan->GetBenefitSATotal(policy);
    return sum;
}
}

// Each entry is translated by itself, so the list must hold single tests, not the whole text of a
// band.
QString TranslatedTests(const QStringList& tests)
{
    QStringList shown;
    for (const QString& test : tests) shown << Tr(test);
    return shown.join(", ");
}

// Only these two grids can be had from outside; the reference stays good as long as the program
// runs.
const std::vector<MedicalBand>& MedicalChart(bool ofMinors) { return ofMinors ? juvenile : usual; }

Money SumRecentRiskCover(const std::vector<TPolicyDetail>& policies, int group)
{
    // Group 1 takes the plans with the daily benefit and any other number takes the rest, so no
    // policy counts in both.
    return SumRecent(policies, [&](const TDMPlan& plan) { return plan.traits.switches.FMemberDailyBenefit == (group == 1); });
}

// Tests are added to `list`, which is not emptied first. Birth date and day come from the first
// policy alone, so all policies must belong to one holder and one day.
void GetMedicalRequirements(const std::vector<TPolicyDetail>& policies, int gridNo, int scheme, QStringList& list)
{
    if (policies.empty()) return;
    const QDate birthDate = policies.front().HolderBirthDate, asOn = policies.front().AsOnDate;
    const int last = GetAgeOnDate(false, birthDate, asOn), nearest = GetAgeOnDate(true, birthDate, asOn);
    const Money cover = SumRecentRiskCover(policies, scheme);
    const auto add = [&](const Grid& grid, int age) {
        // In `usual`, age 40 with a cover of 4,00,000 passes over the bands to 35 by age and {45,
        // 3,00,000} by sum, and stops at {45, 5,00,000}.
        const auto band = std::ranges::find_if(grid, [&](const Band& b) { return age <= b.toAge && cover <= b.upTo; });
        if (band == grid.end()) return false;
        // In scheme 1 a band begins a whole rupee above the last: what lies between them asks for nothing.
        const bool between = band != grid.begin() && band[-1].toAge == band->toAge && cover < band[-1].upTo + 1;
        // At age 40 in `daily`, a cover of 2,00,000.50 lands in the band up to 4,00,000 but is
        // less than 2,00,001, so no test is added. It still returns true, as a band was found.
        if (scheme == 1 && between) return true;
        // A band without tests puts its "-" into the list like any other entry. Scheme 1 leaves
        // out what the list already holds, whatever its case; scheme 0 adds everything.
        for (const QString& test : band->tests.split(", "))
            if (scheme == 0 || !list.contains(test, Qt::CaseInsensitive)) list.append(test);
        return true;
    };
    const auto isMinor = [](int age) { return 0 <= age && age <= 17; };

    if (scheme == 1) {
        add(daily, nearest);
    } else if (scheme == 0 && 1 <= gridNo && gridNo <= 3) {
        // `second`, `third` and from51 end at 50,00,000. A larger cover would find no band there
        // and ask for no tests, so it goes to the usual grid whatever the grid number.
        const bool first = gridNo == 1 || cover > 50'00'000;
        // Grid 1 and large covers judge a minor by the last birthday, the others by the nearest. A
        // holder of 17 years and 8 months is a minor for the first, but counts as 18 in `second`
        // and `third`.
        if (isMinor(first ? last : nearest))
            add(juvenile, last);
        else if (first)
            add(usual, nearest);
        else if (!add(gridNo == 2 ? second : third, nearest))
            add(from51, nearest);
    }
    // This sum is taken apart from `cover` and asked in every scheme and for any grid number.
    // Exactly 50,00,000 is enough here, while the change to the usual grid above needs more than
    // that.
    const Money termCover = SumRecent(policies, [](const TDMPlan& plan) { return plan.traits.planNo == 822 || plan.traits.planNo == 823; });
    if (termCover >= 50'00'000) list.append("Urine Cotinine");
}

}
