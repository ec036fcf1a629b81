/*
 * Sets up plan 845 from a table of traits and a class that overrides the amounts the table cannot
 * express. The overrides read those traits and fall back on the base class for the ordinary cases.
 * Amounts that depend on how far the premiums went start from a Timeline, and a policy whose
 * premiums stopped early is scaled down by PaidUpSum before its payouts and paid-up value are
 * worked out. The loan in turn rests on the maturity value, so a change to the yearly payouts
 * moves the loan too.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

struct RateByAge {
    int ppt, fromAge;    // up to the next line's age
    double rate;
};

// A line covers the ages up to one below the next line's start if both have the same ppt;
// otherwise it runs to lastAge. {15, 30, 52} before {15, 45, 45} becomes ages 30 to 44 at 52,
// while {15, 45, 45} before {20, 0, 60} stays open up to lastAge. Lines of one ppt must therefore
// stand together and in rising order of age.
Rates ByAge(std::initializer_list<RateByAge> lines, int lastAge)
{
    Rates rates;
    for (const RateByAge* line = lines.begin(); line != lines.end(); ++line) {
        const RateByAge* next = line + 1;
        const bool isLast = next == lines.end() || next->ppt != line->ppt;
        rates.push_back({{.age = {line->fromAge, isLast ? lastAge : next->fromAge - 1}, .ppt = Only(line->ppt)}, line->rate});
    }
    return rates;
}

// ‰ of the sum assured that the insurer illustrates while premiums are paid; half of it afterwards.
const Rates illustrated = ByAge({{15, 15, 60},
                                 {15, 30, 52},
                                 {15, 45, 45},
                                 {20, 0, 60},
                                 {20, 15, 53},
                                 {20, 30, 47},
                                 {20, 45, 41},
                                 {25, 0, 53},
                                 {25, 15, 47},
                                 {25, 30, 43},
                                 {25, 45, 38},
                                 {30, 0, 49},
                                 {30, 15, 43},
                                 {30, 30, 38},
                                 {30, 45, 0}},
                                INT_MAX);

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
    // The last line of each ppt sets the rate to 0 from one year past the highest age in `oldest`
    // below, 56 for 15 years and 41 for 30, so the two tables must change together. No line covers
    // an age below 18.
    t.accidentRate = ByAge({{15, 18, 1.7},  {15, 25, 1.65}, {15, 30, 1.6},  {15, 34, 1.55}, {15, 37, 1.5},  {15, 40, 1.45}, {15, 43, 1.4},
                            {15, 45, 1.35}, {15, 47, 1.3},  {15, 48, 1.25}, {15, 50, 1.2},  {15, 52, 1.15}, {15, 53, 1.1},  {15, 54, 1.05},
                            {15, 55, 1},    {15, 56, 0},    {20, 18, 1.45}, {20, 22, 1.4},  {20, 29, 1.35}, {20, 34, 1.3},  {20, 38, 1.25},
                            {20, 41, 1.2},  {20, 44, 1.15}, {20, 46, 1.1},  {20, 48, 1.05}, {20, 50, 1},    {20, 51, 0},    {25, 18, 1.3},
                            {25, 22, 1.25}, {25, 29, 1.2},  {25, 35, 1.15}, {25, 39, 1.1},  {25, 42, 1.05}, {25, 45, 1},    {25, 46, 0},
                            {30, 18, 1.2},  {30, 23, 1.15}, {30, 30, 1.1},  {30, 36, 1.05}, {30, 40, 1},    {30, 41, 0}},
                           INT_MAX);
    t.sumRebate = {{{.sum = {25'00'000, Most}}, -2}, {{.sum = {10'00'000, Most}}, -1.75}, {{.sum = {5'00'000, Most}}, -1.25}};
    t.sumChecks = {{57, Of::SumAssured, Is::Below, {2'00'000}}, {114, Of::SumAssured, Is::NotMultiple, {25'000}}};
    t.sumChoices = "200000,500000,1000000,2500000";
    t.policyChecks.push_back({.lines = {{270, Of::DaysOld, Is::Below, {90}}}});
    t.riskStart = {{{.age = {0, 7}}, {.untilAge = 8, .years = 2}}};
    t.acquired = {{{}, {.yearsPaid = 3, .yearsGone = 0}}};
    t.finalBonusAt8 = {};

    const Table<int> oldest{{{.ppt = Only(15)}, 55}, {{.ppt = Only(20)}, 50}, {{.ppt = Only(25)}, 45}, {{.ppt = Only(30)}, 40}};
    t.ForRider(6, [&](RiderRow& r) {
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
    t.ForRider(11, [&](RiderRow& r) {
        r.ratePlan = 845;
        r.step = 25'000;
        r.notMultiple = 80;
        r.oldest = oldest;
        r.tooOld = 309;
        r.offeredTerm = YearsTo75;
        r.offeredPpt = PolicyPpt;
        r.checkTerm = [](const RiderYears& y) { return y.term == YearsTo75(y) ? 0 : 311; };
    });
    t.ForRider(12, [&](RiderRow& r) {
        r.ratePlan = 845;
        r.oldest = oldest;
        r.tooOld = 309;
        r.tooYoung = 52;
        r.offeredTerm = YearsTo75;
        r.offeredPpt = PolicyPpt;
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
        // Without an illustrated rate the bonus is worked out as if declared, at the rate
        // GetBonusRate finds. The change goes into a copy, so the caller's basis stays as it was.
        if (GetIllustrationRate(args) == 0) {
            then.IllustrationBasis = Assumptions::Declared;
            then.BonusRate = GetBonusRate(args);
        }
        return TDMPlan::CalcAccruedBonus(then, bonusDate);
    }
    Money CalcFinalAdditionalBonus(const BenefitArgs& args) const override
    {
        if (Row().FinalAdditionalBonusType.isEmpty() || args.IllustrationBasis != Assumptions::Declared) return {};
        // The same switch as for the yearly bonus picks the set of rates. The first row that fits
        // both years and sum decides, and a negative rate counts as 0.
        for (const auto& row : Rows<tariff::FinalAdditionalBonus>(AsIllustrated() ? "845" : "ENP"))
            if (row.PremiumPaid.Has(args.Years) && row.SumAssured.Has(args.SumAssured))
                return RoundAmount(Money::MulDiv(std::max(row.Rate, Money()), args.SumAssured, 1'000));
        return {};
    }
    // A reduced policy of some size goes on earning a bonus once its premiums would have ended.
    Money CalcVestedBonus(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        const Money vested = TDMPlan::CalcVestedBonus(args), left = PaidUpSum(args, t);
        if (t.status != "R" || t.premiumsEnd > args.AsOnDate || left < 2'00'000) return vested;
        // Years past the premium term earn the later rate on the reduced sum: 30 ‰ for 5 years on
        // 2'00'000 adds 30'000.
        return RoundAmount(vested + Money::MulDiv(args.BonusRateAfterPPT * (t.years - args.PremiumPayingTerm), left, 1'000));
    }

    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (t.yearsPaid < 3) return {};
        BenefitArgs left = args;
        left.SumAssured = PaidUpSum(args, t);
        left.Years = t.years;
        const bool hasFinalBonus = t.premiumsEnd <= args.AsOnDate && left.SumAssured >= 2'00'000;
        // CalcVestedBonus gets the untouched args because it reduces the sum itself; given `left`,
        // it would reduce it twice. The final bonus does no such reduction and so takes `left`.
        return left.SumAssured + CalcVestedBonus(args) + (hasFinalBonus ? CalcFinalAdditionalBonus(left) : Money());
    }
    Money GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate) const override
    {
        const auto rows = Rows<tariff::Surrender>(Row().SurrenderTable, policy.PremiumPayingTerm, GetYearsRoundedToHalf(policy.DOC, policy.AsOnDate));
        return rows.empty() ? Money() : rows.front().SurrenderFactor;
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        if (Timeline(args, traits).premiumsEnd > args.AsOnDate) return TDMPlan::CalcSpecialSurrenderValue(args, working);
        return RoundAmount(Percent(CalcPaidUpValue(args), 90));
    }

    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        const bool isEnd = args.Term && t.years == args.Term;
        const int age = GetAge(args.HolderBirthDate, args.DOC) + t.years;
        // A payout needs a whole number of policy years, the first when the premium term is
        // complete. Between two anniversaries the result is zero unless the term has ended, which
        // CalcLoanAmount has to allow for.
        const bool isPayout = t.years >= args.PremiumPayingTerm && t.months % 12 == 0;
        if (!t.IsInForce()) {
            const Money left = PaidUpSum(args, t);
            if (isEnd) return CalcPaidUpValue(args);
            // A reduced policy pays 8 % of what is left, 20'000 on 2'50'000, but nothing if less
            // than 2'00'000 is left or from the age of 100 on.
            return isPayout && age < 100 && left >= 2'00'000 ? RoundAmount(Percent(left, 8)) : Money();
        }
        // In force, the age of 100 brings the whole sum instead of the 8 %, and later ages bring
        // nothing.
        if (!isEnd) return !isPayout || age > 100 ? Money() : age == 100 ? args.SumAssured : Percent(args.SumAssured, 8);
        BenefitArgs paid = args;
        paid.FUP = t.paidTo;
        paid.Years = t.bonusYears;
        return args.SumAssured + CalcVestedBonus(paid) + CalcFinalAdditionalBonus(paid);
    }
    // Before the risk starts a child's premiums come back even when they had stopped.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        // From the start up to the day before GetBonusCalcDate the instalments paid are returned,
        // say 6 of 5'000 as 30'000; on that day itself the base class takes over.
        if (args.AsOnDate < args.DOC || args.AsOnDate >= GetBonusCalcDate(args)) return TDMPlan::CalcDeathClaimValue(args);
        return RoundAmount(CalcBasicInstalment(args) * GetNoofPremiumPaid(args.Mode, args.DOC, Timeline(args, traits).fup));
    }

    // Once premiums have ended, half of the yearly payout must cover the interest.
    Money CalcLoanAmount(const BenefitArgs& args, Working& working) const override
    {
        const Timeline t(args, traits);
        if (t.premiumsEnd > args.AsOnDate) return TDMPlan::CalcLoanAmount(args, working);
        working.Clear();
        if (args.AsOnDate > GetLoanDates(args).to) return {};
        BenefitArgs then = args;
        // CalcMaturityValue pays at whole years, so the date goes back to the last anniversary;
        // with the date as given, a loan between two anniversaries would come out as zero.
        then.AsOnDate = DateAddYears(t.years, args.DOC);
        then.FUP = std::min(t.fup, t.premiumsEnd);
        // The loan is the amount whose interest for a year equals half the payout: 40'000 a year
        // at 10 % allows 20'000 × 100 / 10 = 2'00'000.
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
    // The age at the start of the policy decides, so the rate does not move as the holder grows
    // older: 32 with 20 premium years stays at 47 ‰, which GetBonusRateAfterPPT halves to 23.5 ‰.
    Money Illustrated(const TPolicyDetail& policy) const { return Answer(illustrated, FactsOf(policy, GetAge(policy.HolderBirthDate, policy.DOC))); }
    static Money PaidUpSum(const TPolicyDetail& policy, const Timeline& t)
    {
        // Instalments paid over all instalments of the premium term: 6 of 15 yearly premiums leave
        // 2'00'000 of 5'00'000, which just reaches the limit for later bonuses and payouts.
        return Money::MulDiv(policy.SumAssured, GetNoofPremiumPaid(policy.Mode, policy.DOC, t.fup),
                             GetInstalmentsInYears(policy.Mode, policy.PremiumPayingTerm));
    }
};
}

Modules IncomeForLifePlans() { return {{845, New<TDMPlan845>}}; }

}
