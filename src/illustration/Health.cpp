/*
 * Builds two tables of an illustration from lines that are already prepared: the health cover of
 * each member year by year, and the medical tests asked of each holder. The first values the
 * plan's benefits on the anniversaries of one line. The second gathers a holder's offers and
 * stored policies as they stand today and puts them to the underwriting rules twice, for other
 * cover and for health cover. Both append their rows, so a second run on the same data would
 * double them.
 */
#include "illustration/Steps.h"
#include "plans/underwriting/Medical.h"
#include "platform/system/Today.h"
#include "platform/system/Tr.h"

namespace illustration {
namespace {
using plans::HospitalBenefit;

// None in a year in which the member gets nothing.
std::optional<HealthRow> CoverOf(const plans::TDMPlan& plan, const plans::TPolicyDetail& now, const plans::THolderDetail& member)
{
    // Ties each benefit to the column it fills, so that one loop can store and add up the amounts.
    // The flag true goes with the columns of maximum amounts.
    constexpr std::pair<HospitalBenefit, Money HealthRow::*> benefits[] = {
        {{HospitalBenefit::Ward, false}, &HealthRow::NonICUIDB},       {{HospitalBenefit::Ward, true}, &HealthRow::NonICUMaximumAmount},
        {{HospitalBenefit::IntensiveCare, false}, &HealthRow::ICUIDB}, {{HospitalBenefit::IntensiveCare, true}, &HealthRow::ICUMaximumAmount},
        {{HospitalBenefit::DayCare, false}, &HealthRow::DCPB},         {{HospitalBenefit::DayCare, true}, &HealthRow::DCPBMaximumAmount},
        {{HospitalBenefit::OtherSurgery, false}, &HealthRow::OSB},     {{HospitalBenefit::OtherSurgery, true}, &HealthRow::OSBMaximumAmount}};
    HealthRow row{now.AsOnDate, member.Name, plan.GetAge(member.BirthDate, now.AsOnDate)};
    Money all;
    for (const auto& [benefit, column] : benefits) all += row.*column = plan.CalcHospitalBenefit(now, member, benefit);
    // The position in this list is the group number passed to the plan: GroupA is 0, GroupB 1 and
    // GroupC 2, so the order matters.
    for (int group = 0; Money * column : {&row.GroupA, &row.GroupB, &row.GroupC}) all += * column = plan.CalcOperationBenefit(now, member, group++);
    return all > 0 ? std::optional(row) : std::nullopt;
}

// The proposed lines of a holder, and then the policies on his life, whether they are presented or not. All stand as they do today.
std::vector<plans::TPolicyDetail> CoverUnderConsideration(const Illustration& result, int holder)
{
    std::vector<Line> offers;
    // Previous policies are passed over here because the stored policies are read below, and their
    // cover would count twice.
    for (const LineRow& line : result.Lines)
        if (line.HolderInternalNo == holder && !line.IsPrevious) offers.push_back(line);
    std::vector<plans::TPolicyDetail> policies(offers.begin(), offers.end());
    for (plans::TPolicyDetail& policy : policies) policy.AsOnDate = Today();
    for (const Line& stored : StoredPolicies(holder, true)) {
        // A policy that came of one of these offers is the same cover, which the offer stands for
        // already.
        if (HasComeOf(offers, stored)) continue;
        plans::TPolicyDetail& policy = policies.emplace_back(stored);
        policy.AsOnDate = Today();
        stored.Terms.Put(policy, Today(), stored.Status);
    }
    return policies;
}

}

void FillHealthCover(LineRow& line)
{
    // Rows come by year and then by member. A ShownTerm of 20 with 3 members gives 60 rows at
    // most, fewer where a member gets nothing.
    for (int year = 0; year < line.ShownTerm; ++year) {
        const plans::BenefitArgs now = OnAnniversary(line, year);
        for (const plans::THolderDetail& member : line.Members)
            if (const auto row = CoverOf(*line.plan, now, member)) line.HealthCover.push_back(*row);
    }
}

void FillMedicalReport(Illustration& result)
{
    QSet<int> done;
    for (const LineRow& line : result.Lines) {
        // The first offer of a holder brings in all his others, so later ones are skipped. A
        // holder who has only previous policies gets no report.
        if (line.IsPrevious || done.contains(line.HolderInternalNo)) continue;
        done << line.HolderInternalNo;
        const std::vector<plans::TPolicyDetail> policies = CoverUnderConsideration(result, line.HolderInternalNo);
        for (const int isHealth : {0, 1}) {
            const auto tests = [&](int grid) {
                QStringList list;
                plans::GetMedicalRequirements(policies, grid, isHealth, list);
                return plans::TranslatedTests(list);
            };
            const Money cover = plans::SumRecentRiskCover(policies, isHealth);
            // The row for other cover is there even when the cover is nil, the one for health only
            // if there is some.
            if (!isHealth || cover > 0)
                result.MedicalReport.push_back({line.HolderName, Tr(isHealth ? "Health Plan" : "Non Health"), cover, tests(1), tests(2), tests(3)});
        }
    }
}

}
