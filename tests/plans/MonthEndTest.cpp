/*
 * Compares policies that begin at the end of a month with the same ones begun on the 15th, whose
 * dates no short month cuts off. Both must yield the same figures, as text. The first test walks
 * through anniversaries with premiums paid up to date, by way of Benefits; the second draws
 * policies whose premiums stopped and looks at them around full months. Both take plans, terms and
 * proposals from the sample fixtures, after the tariff of every plan is loaded.
 */
#include "core/Modes.h"
#include "fixtures/EveryPlan.h"
#include "plans/PlanTest.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"
#include <random>

namespace plans {
namespace {

// What a policy pays on some of its anniversaries, with its premiums paid up to each of them.
QStringList Benefits(const TDMPlan& plan, BenefitArgs args, QDate doc)
{
    args.DOC = args.AsOnDate = args.FUP = doc;
    args.CashOption = true;
    // Worked out while all three dates are still the commencement; the loop then moves only
    // AsOnDate and FUP.
    args.Premium = plan.CalcPremiumWithWorking(args);
    QStringList figures;
    for (const int year : {3, 5, 7, 15, args.Term}) {
        args.AsOnDate = doc.addYears(year);
        // Premiums end with the paying term: with 10 years of it, year 15 still has FUP at year
        // 10. A paying term of 0 sets no limit.
        args.FUP = doc.addYears(args.PremiumPayingTerm ? std::min(year, args.PremiumPayingTerm) : year);
        figures << QString("year %1: %2 premiums, maturity %3, payouts %4, death %5, paid-up %6")
                       .arg(year)
                       .arg(GetNoofPremiumPaid(args.Mode, doc, args.FUP))
                       .arg(plan.CalcMaturityValue(args).ToText(), plan.CalcSurvivalBenefit(args).ToText(), plan.CalcDeathClaimValue(args).ToText(),
                            plan.CalcPaidUpValue(args).ToText());
    }
    return figures;
}

class MonthEnd : public PlanTest {
    // Holds today's date still during each test, so that results don't change with the day of the
    // run.
    const ClockAt clock{QDate(2026, 12, 26)};
};

// Unit-linked plans are left out: their funds grow by the day.
TEST_F(MonthEnd, PoliciesOfALastDayPayAsThoseOfTheFifteenth)
{
    sample::LoadTariffOfEveryPlan(*db);
    for (const TDMPlan* plan : sample::EveryPlan())
        for (const QDate last : {QDate(2016, 2, 29), QDate(2015, 1, 31)}) {
            const QDate middle(last.year(), last.month(), 15);
            // Tries 30 to 99, then 0 to 29, and stops at the first age with terms. If 29 has none
            // either, the plan is skipped below.
            int age = 30;
            while (age != 29 && sample::TermsFor(*plan, middle, age).empty()) age = (age + 1) % 100;
            const std::vector<int> terms = sample::TermsFor(*plan, middle, age);
            if (terms.empty() || plan->traits.unitLinked) continue;
            for (BenefitArgs proposal : sample::ProposalsFor(*plan, middle, age, terms[terms.size() / 2])) {
                if (proposal.Mode == "H" || proposal.Mode == "S") continue;
                // The birthday falls on the 5th, before both commencements in the month, so the
                // holder is equally old in both policies.
                proposal.HolderBirthDate = middle.addYears(-age).addDays(-10);
                const QStringList usual = Benefits(*plan, proposal, middle), figures = Benefits(*plan, proposal, last);
                // Both lists have five entries, so right is valid wherever left is.
                const auto [left, right] = std::ranges::mismatch(usual, figures);
                if (left == usual.end()) continue;
                ADD_FAILURE() << "Plan " << plan->traits.planNo << ", " << proposal << ", from " << qPrintable(last.toString(Qt::ISODate)) << ": "
                              << qPrintable(*right) << " against " << qPrintable(*left);
                break;
            }
        }
}

// The same of those whose premiums stopped in any month, on all days around the one on which months or years are full. SEED=17 tries others.
TEST_F(MonthEnd, StoppedPoliciesOfALastDayStandAsThoseOfTheFifteenth)
{
    sample::LoadTariffOfEveryPlan(*db);
    std::mt19937 dice{qEnvironmentVariable("SEED", "1").toUInt()};
    // Gives 0 to n - 1; n must be above 0. The generator's numbers are fixed by the standard, so a
    // seed repeats its trials everywhere.
    const auto below = [&](int n) { return int(dice() % unsigned(n)); };
    // August has 31 days, so each of the last days drawn below, 28 to 31, exists.
    const QDate middle(2010, 8, 15);
    for (const TDMPlan* plan : sample::EveryPlan()) {
        const std::vector<int> terms = sample::TermsFor(*plan, middle, 30);
        const bool countsDays = plan->traits.unitLinked || plan->IsAnnuity() || plan->traits.planNo == 165;    // That one rounds them to half years.
        if (terms.empty() || countsDays) continue;
        const auto proposals = sample::ProposalsFor(*plan, middle, 30, terms[terms.size() / 2]);
        for (int trial = 0; trial < 60; ++trial) {
            BenefitArgs policy = proposals[size_t(below(int(proposals.size())))];
            const int step = GetModeMonths(policy.Mode), premiums = step ? 12 * policy.PremiumPayingTerm / step : 0;
            if (policy.Mode == "P" || !premiums) continue;
            // Born on 6 July 1980: the days compared run from the 14th to the 1st of the next
            // month, so no birthday lies between them.
            policy.HolderBirthDate = middle.addYears(-30).addDays(-40);
            policy.Premium = plan->CalcPremiumWithWorking(policy);
            // Whole premiums, from one to all of them; then 6, 12, 24 or up to 119 months missed,
            // looked at a day early, on the day or a day late.
            const int paid = step * (1 + below(premiums)), missed = std::array{6, 12, 24, below(120)}[size_t(below(4))], days = below(3) - 1;
            const auto stands = [&](QDate doc) {
                BenefitArgs then = policy;
                then.DOC = doc;
                then.FUP = doc.addMonths(paid);
                // Counted from doc, not from FUP, which may be cut short: 31 August and 12 months
                // is 31 August, but by way of 28 February it would be 28 August.
                then.AsOnDate = doc.addMonths(paid + missed).addDays(days);
                return QStringList{Timeline(then, plan->traits).status, RoundAmount(plan->CalcPaidUpValue(then)).ToText(),
                                   RoundAmount(plan->CalcDeathClaimValue(then)).ToText(), RoundAmount(plan->CalcSurvivalBenefit(then)).ToText()}
                    .join(", ")
                    .toStdString();
            };
            const int last = 28 + below(4);
            if (missed < 3) continue;    // The days of grace are counted.
            EXPECT_EQ(stands({2010, 8, last}), stands(middle)) << "plan " << plan->traits.planNo << ", " << policy << ", from the " << last << "th, "
                                                               << paid << " months paid, " << missed << " missed and " << days << " days";
            // HasFailure stays true for the rest of the test, so after a failure each later plan
            // stops at its first comparison.
            if (HasFailure()) break;
        }
    }
}

}
}
