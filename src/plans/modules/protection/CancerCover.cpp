/*
 * Describes the cancer cover 905, works out its premium and lists the yearly cash flows when
 * cancer is found. Rates are read by option, term, age and sex; a rate of zero stands for a
 * missing one, and CalcPremiumWithWorking and CheckMode both rely on that through IsRateMissing.
 * FillBenefitTable picks one of three row builders by the event date and the stage. They draw on
 * YearlyPremium and, where a benefit is due, on SumInsured.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

PlanTraits Plan905()
{
    PlanTraits t = Treatment(905);
    t.options = {{"Option 1 - Level Sum Insured", 1}, {"Option II - Increasing Sum Insured", 2}};
    t.defaultOption = 1;
    // The term must also end between the ages of 50 and 75: entry at 30 needs at least 20 years,
    // and entry at 60 allows at most 15.
    t.terms = {{.of = Offer::Fixed, .from = 10, .to = 30, .when = {.endAge = {50, 75}}}};
    t.ppts = {{Offer::PolicyTerm}};
    t.entryAges = {20, 65};
    t.entryAge = {{"Minimum age for Plan is 20 years Last Birthday", Of::LastBirthday, Is::Below, {20}},
                  {"Maximum age at entry for Plan is 65 years Last Birthday", Of::LastBirthday, Is::Above, {65}}};
    t.sumChecks = {{116, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}},
                   {34, Of::SumAssured, Is::Above, {1, Base::PlanMaxSA}},
                   {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.modeChecks = {{314, Of::AnnualPremium, Is::Below, {2'400}}};
    t.leastSum = {{{}, {10'00'000}}};
    t.mostSum = {{{}, {50'00'000}}};
    t.sumChoices = "1000000";
    t.modeRebate = {{{.modes = H}, 2}};
    t.classExtra = {};    // The tariff has none.
    t.benefitSum.inTotal = false;
    t.serviceTax = Always;
    t.extraTable = ListTraits::IllnessStages;
    return t;
}

// Pays when cancer is found: a part of the sum insured at an early stage, all of it and an income later.
class TdmPlan905 : public TDMPlan {
public:
    TdmPlan905() : TDMPlan(Plan905()) {}

    // The insurer's table isn't complete in the starter tariff. Where a rate is missing, the working and CheckMode say so.
    Money GetBasicPremiumRate(const TPolicyDetail& policy, int age, int) const override
    {
        const auto rows = Rows<tariff::CancerCoverPremium>(905, policy.CancerCoverOption, policy.Term, age);
        const QString sex = policy.HolderSex.toUpper();
        return rows.empty() ? 0 : sex == "M" ? rows.front().Rate : sex == "F" ? rows.front().FemaleRate : 0;
    }

    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int, Working& working) const override
    {
        working.Clear();
        // With no plan row, option, term or sum there is nothing to price, so the result is zero
        // and the working stays empty, having been cleared first.
        if (!Row().PlanInternalNo || policy.CancerCoverOption < 1 || policy.Term == -1 || policy.SumAssured == 0) return {};
        const int age = policy.DOC.isValid() ? GetAge(policy.HolderBirthDate, policy.DOC) : 0;
        if (policy.DOC.isValid()) working.Add("Age : ", age);
        working.Add("Plan : ", Row().PlanNo, ", Optiton : ", policy.CancerCoverOption, ", Term : ", policy.Term, ", PPT : ", policy.PremiumPayingTerm,
                    ", S A : ", policy.SumAssured, ", Mode : ", policy.Mode);
        if (IsRateMissing(policy)) working.Add("The tariff has no premium rate for this option, sex, age and term");
        return CalcPremiumBreakup(policy, 0, GetBasicPremiumRate(policy, age, 0), working);
    }

    int CheckMode(const TPolicyDetail& policy) const override
    {
        // A premium that was typed in and is too low gets that message first. Otherwise a missing
        // rate wins, because a premium computed from a zero rate may be too low as well and the
        // base message would hide the cause.
        const int tooLow = TDMPlan::CheckMode(policy);
        if (tooLow && policy.Premium > 0) return tooLow;    // one that was typed in
        return IsRateMissing(policy) ? 323 : tooLow;
    }

    Found CalcSAFromPremium(const TPolicyDetail&, Money, bool) const override { return {}; }

    std::vector<TCashFlow> FillBenefitTable(const TPolicyDetail& policy, int stage, QDate eventDate) const override
    {
        // A cancer found on the day the term ends still counts. Stage 1 takes the early path and
        // any other number the late one.
        if (eventDate > policy.DOC.addYears(policy.Term)) return WithoutBenefit(policy);
        return stage == 1 ? AfterEarlyStage(policy, eventDate) : AfterLateStage(policy, eventDate);
    }

private:
    bool IsRateMissing(const TPolicyDetail& policy) const
    {
        // Until option, sex and birth date are entered and the term is allowed, a zero rate may
        // just mean incomplete input, so it isn't reported as missing.
        const bool chosen = policy.CancerCoverOption > 0 && !policy.HolderSex.isEmpty() && policy.HolderBirthDate.isValid();
        return chosen && IsTermAllowed(policy, false, false) && GetBasicPremiumRate(policy, GetAge(policy.HolderBirthDate, policy.DOC), 0) == 0;
    }

    // It may rise by a tenth each year, five times.
    static Money SumInsured(const TPolicyDetail& policy, QDate date)
    {
        // The tenth is taken of the original sum and not compounded: under option 2, 10,00,000
        // becomes 13,00,000 after three whole years and stays at 15,00,000 from the fifth on.
        const int years = policy.CancerCoverOption == 2 ? std::min(5, WholeYears(policy.DOC, date)) : 0;
        return Percent(policy.SumAssured, 100 + 10 * years);
    }

    Money YearlyPremium(const TPolicyDetail& policy) const
    {
        return GetAnnualisedAmount(policy.Mode, policy.Premium != 0 ? policy.Premium : CalcPremiumWithWorking(policy, 0, NoWorking));
    }

    // Nothing is paid for a cancer that is found after the term.
    std::vector<TCashFlow> WithoutBenefit(const TPolicyDetail& policy) const
    {
        std::vector<TCashFlow> rows;
        for (int year = 0; year < policy.PremiumPayingTerm; ++year) rows.push_back({year, policy.DOC.addYears(year), YearlyPremium(policy), {}});
        return rows;
    }

    // A quarter at once, and no premiums for three years.
    std::vector<TCashFlow> AfterEarlyStage(const TPolicyDetail& policy, QDate eventDate) const
    {
        const Money premium = YearlyPremium(policy);
        const int eventYear = BegunYears(policy.DOC, eventDate);
        std::vector<TCashFlow> rows;
        for (int year = 0; year <= policy.Term; ++year) {
            // An event in row 4 clears the premiums of rows 4, 5 and 6, and row 7 pays again if
            // the paying term lasts that long.
            const bool waived = year >= eventYear && year < eventYear + 3, paying = year < policy.PremiumPayingTerm;
            rows.push_back({year, policy.DOC.addYears(year), waived || !paying ? Money() : premium,
                            year == eventYear ? RoundAmount(SumInsured(policy, eventDate) / 4) : Money()});
        }
        return rows;
    }

    // All of it at once, then a hundredth a month for ten years, and no more premiums.
    std::vector<TCashFlow> AfterLateStage(const TPolicyDetail& policy, QDate eventDate) const
    {
        const Money sum = SumInsured(policy, eventDate);
        // Counted in months from the start of the policy. An event after 30 whole months gives
        // 150, so the table runs to row 12 even if the term is 10 years.
        const int lastIncome = WholeMonths(policy.DOC, eventDate) + 120;
        Money premium = YearlyPremium(policy);
        bool paid = false;
        std::vector<TCashFlow> rows;
        for (int year = 0, last = std::max(policy.Term, lastIncome / 12); year <= last; ++year) {
            Money benefit;
            for (int month = 12 * year; month < 12 * (year + 1); ++month) {
                if (policy.DOC.addMonths(month) < eventDate) continue;
                // The premium is declared outside both loops, so it stays zero in the rows that
                // follow.
                premium = 0;
                // The first month on or after the event brings the whole sum, and later ones a
                // hundredth each up to lastIncome. The paid flag tells the two apart.
                if (!paid || month <= lastIncome) benefit = RoundAmount(benefit + (paid ? sum / 100 : sum));
                paid = true;
            }
            rows.push_back({year, policy.DOC.addYears(year), premium, benefit});
        }
        return rows;
    }
};
}

Modules CancerCoverPlans() { return {{905, New<TdmPlan905>}}; }

}
