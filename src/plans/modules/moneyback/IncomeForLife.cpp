#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "plans/modules/RecentRules.h"

namespace plans {
namespace {

// Rates of a premium paying term by the age at entry: each holds from its age up to the next one's.
struct RatesByAge {
    int ppt;
    std::vector<std::pair<int, double>> fromAge;
};
Rates ByPptAndAge(const std::vector<RatesByAge>& lines)
{
    Rates rates;
    for (const auto& [ppt, fromAge] : lines)
        for (auto step = fromAge.rbegin(); step != fromAge.rend(); ++step)
            rates.push_back({{.age = {step->first, INT_MAX}, .ppt = Only(ppt)}, step->second});
    return rates;
}

// ‰ of the sum assured that the insurer illustrates while premiums are paid; half of it afterwards.
const Rates illustrated = ByPptAndAge({{15, {{15, 60}, {30, 52}, {45, 45}}},
                                       {20, {{0, 60}, {15, 53}, {30, 47}, {45, 41}}},
                                       {25, {{0, 53}, {15, 47}, {30, 43}, {45, 38}}},
                                       {30, {{0, 49}, {15, 43}, {30, 38}, {45, 0}}}});

// clang-format off
const Rates accidentRates = ByPptAndAge({
    {15, {{18, 1.7}, {25, 1.65}, {30, 1.6}, {34, 1.55}, {37, 1.5}, {40, 1.45}, {43, 1.4}, {45, 1.35}, {47, 1.3}, {48, 1.25}, {50, 1.2},
          {52, 1.15}, {53, 1.1}, {54, 1.05}, {55, 1}, {56, 0}}},
    {20, {{18, 1.45}, {22, 1.4}, {29, 1.35}, {34, 1.3}, {38, 1.25}, {41, 1.2}, {44, 1.15}, {46, 1.1}, {48, 1.05}, {50, 1}, {51, 0}}},
    {25, {{18, 1.3}, {22, 1.25}, {29, 1.2}, {35, 1.15}, {39, 1.1}, {42, 1.05}, {45, 1}, {46, 0}}},
    {30, {{18, 1.2}, {23, 1.15}, {30, 1.1}, {36, 1.05}, {40, 1}, {41, 0}}}});
// clang-format on

// A paid-up policy needs this sum to go on getting payouts and bonus.
constexpr Money LeastForIncome = 2'00'000;

int YearsTo75(const RiderYears& y) { return std::min(35, 75 - y.age); }
int PolicyPpt(const RiderYears& y) { return y.policyPpt; }

// Premiums are paid for 15 to 30 years; from then on 8 % of the sum assured come back every year up to the age of 100.
PlanTraits Plan845()
{
    PlanTraits t = From2014(845);
    t.gsvPlan = t.gsvBonusPlan = 845;
    t.switches.FAgeBasisForMinors = t.switches.FAccruedBonusRule = t.switches.FReadsIllustrationBonus = true;
    t.periodicPayouts = t.stopPremium = true;
    t.illustration = ListTraits::NewDepositRows;
    t.accidentRate = accidentRates;
    t.sumRebate = {{{.sum = {25'00'000, Most}}, -2}, {{.sum = {10'00'000, Most}}, -1.75}, {{.sum = {5'00'000, Most}}, -1.25}};
    t.sumChecks = {{57, Of::SumAssured, Is::Below, {2'00'000}}, {114, Of::SumAssured, Is::NotMultiple, {25'000}}};
    t.sumChoices = "200000,500000,1000000,2500000";
    t.policyChecks.push_back({.lines = {{270, Of::DaysOld, Is::Below, {90}}}});
    t.riskStart = RiskAfterTwoYears();
    t.maturity.parts = WithBonus | WithFinalBonus;
    t.acquired = {{{}, {.yearsPaid = 3, .yearsGone = 0}}};

    const Table<int> oldest{{{.ppt = Only(15)}, 55}, {{.ppt = Only(20)}, 50}, {{.ppt = Only(25)}, 45}, {{.ppt = Only(30)}, 40}};
    t.ForRider(accidentRider, [&](RiderRow& r) {
        r.least = r.step = 10'000;
        r.most = 1'00'00'000;
        r.tooSmall = 2;
        r.tooLarge = 97;
        r.notMultiple = 8;
        r.oldest = oldest;
        r.tooOld = 309;
        r.offeredTerm = r.offeredPpt = PolicyPpt;
        r.checkTerm = [](const RiderYears& y) { return y.term == y.policyPpt ? 0 : 310; };
        r.checkPpt = [](const RiderYears& y) { return y.ppt == y.policyPpt ? 0 : 256; };
    });
    t.ForRider(newTermRider, [&](RiderRow& r) {
        r.ratePlan = 845;
        r.step = 25'000;
        r.notMultiple = 80;
        r.oldest = oldest;
        r.tooOld = 309;
        r.offeredTerm = YearsTo75;
        r.offeredPpt = PolicyPpt;
        r.checkTerm = [](const RiderYears& y) { return y.term == YearsTo75(y) ? 0 : 311; };
    });
    t.ForRider(newCriticalIllness, [&](RiderRow& r) {
        r.ratePlan = 845;
        r.oldest = oldest;
        r.tooOld = 309;
        r.tooYoung = 52;
        r.offeredTerm = YearsTo75;
        r.offeredPpt = PolicyPpt;
        r.checkTerm = [](const RiderYears&) { return 0; };
    });
    return t;
}

class TDMPlan845 : public TDMPlan {
public:
    TDMPlan845() : TDMPlan(Plan845()) {}

    Money GetBonusRate(const TPolicyDetail& policy) const override { return AsIllustrated() ? Illustrated(policy) : TDMPlan::GetBonusRate(policy); }
    Money GetBonusRateAfterPPT(const TPolicyDetail& policy) const override { return Illustrated(policy) / 2; }
    Money GetInterimBonusRate(const BenefitArgs& args) const override
    {
        return args.IllustrationBasis == Assumptions::Declared ? GetBonusRate(args) : GetIllustrationRate(args);
    }

    Money CalcAccruedBonus(const BenefitArgs& args, QDate bonusDate) const override
    {
        BenefitArgs then = args;
        if (GetIllustrationRate(args) == 0) {
            then.IllustrationBasis = Assumptions::Declared;
            then.BonusRate = GetBonusRate(args);
        }
        return TDMPlan::CalcAccruedBonus(then, bonusDate);
    }
    Money CalcFinalAdditionalBonus(const BenefitArgs& args) const override
    {
        if (Row().FinalAdditionalBonusType.isEmpty() || args.IllustrationBasis != Assumptions::Declared) return {};
        for (const auto& row : Rows<tariff::FinalAdditionalBonus>(AsIllustrated() ? "845" : "ENP"))
            if (row.PremiumPaid.Has(args.Years) && row.SumAssured.Has(args.SumAssured))
                return RoundAmount(Money::MulDiv(std::max(row.Rate, Money()), args.SumAssured, 1'000));
        return {};
    }
    // A reduced policy of some size goes on earning a bonus once its premiums would have ended.
    Money CalcVestedBonus(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        const Money vested = TDMPlan::CalcVestedBonus(args), left = PaidShare(args, args.SumAssured);
        if (t.status != "R" || t.premiumsEnd > args.AsOnDate || left < LeastForIncome) return vested;
        return RoundAmount(vested + Money::MulDiv(args.BonusRateAfterPPT * (t.years - args.PremiumPayingTerm), left, 1'000));
    }

    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (t.yearsPaid < 3) return {};
        BenefitArgs left = args;
        left.SumAssured = PaidShare(args, args.SumAssured);
        left.Years = t.years;
        const bool hasFinalBonus = t.premiumsEnd <= args.AsOnDate && left.SumAssured >= LeastForIncome;
        return left.SumAssured + CalcVestedBonus(args) + (hasFinalBonus ? CalcFinalAdditionalBonus(left) : Money());
    }
    Money GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate factorDate) const override    // that of the years that are paid for
    {
        TPolicyDetail paying = policy;
        paying.Term = policy.PremiumPayingTerm;
        return TDMPlan::GetSpecialSurrenderFactor(paying, factorDate);
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        if (Timeline(args, traits).premiumsEnd > args.AsOnDate) return TDMPlan::CalcSpecialSurrenderValue(args, working);
        return RoundAmount(Percent(CalcPaidUpValue(args), 90));
    }

    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (t.years == args.Term) return TDMPlan::CalcMaturityValue(args);
        // The term ends at the age of 100, as the insurer knows it. The birth date in the book may be another one.
        const int end = args.Term ? args.Term : 100 - GetAge(args.HolderBirthDate, args.DOC);
        if (t.years < args.PremiumPayingTerm || t.months % 12 || t.years > end) return {};
        if (t.IsInForce()) return t.years == end ? args.SumAssured : Percent(args.SumAssured, 8);
        const Money left = PaidShare(args, args.SumAssured);
        return t.years < end && t.status != "L" && left >= LeastForIncome ? RoundAmount(Percent(left, 8)) : Money();
    }
    // Before the risk starts a child's premiums come back even when they had stopped.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        if (args.AsOnDate < args.DOC || args.AsOnDate >= GetBonusCalcDate(args)) return TDMPlan::CalcDeathClaimValue(args);
        return RoundAmount(SumOfFirst(args, CountPremiums(args, Timeline(args, traits).fup), CalcBasicInstalment(args)));
    }

    // Once premiums have ended, half of the yearly payout must cover the interest.
    Money CalcLoanAmount(const BenefitArgs& args, Working& working) const override
    {
        const Timeline t(args, traits);
        if (t.premiumsEnd > args.AsOnDate) return TDMPlan::CalcLoanAmount(args, working);
        working.Clear();
        if (args.AsOnDate > GetLoanDates(args).to) return {};
        BenefitArgs then = args;
        then.AsOnDate = args.DOC.addYears(t.years);
        then.FUP = std::min(t.fup, t.premiumsEnd);
        const Money loan = RoundAmount(Money::MulDiv(CalcMaturityValue(then) / 2, 100, GetLoanInterestRate(args.AsOnDate)));
        const Money rounded = ToNearest(loan, traits.loan.step);
        return rounded > traits.loan.least ? rounded : Money();
    }

private:
    bool AsIllustrated() const
    {
        const auto& defaults = Rows<tariff::PlanDefaultValue>(traits.planNo);
        return !defaults.empty() && defaults.front().BonusAsPerIllustration;
    }
    Money Illustrated(const TPolicyDetail& policy) const { return Answer(illustrated, FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC))); }
};
}

Modules IncomeForLifePlans() { return {{845, New<TDMPlan845>}}; }

}
