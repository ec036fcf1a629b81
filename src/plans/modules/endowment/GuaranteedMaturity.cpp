/*
 * Works out the benefits of three plans in which CalcMaturitySA turns the sum assured into a
 * separate amount for the end. Plans 165 and 199 read that amount from the tariff by age at entry
 * and years, through the helpers of GuaranteedMaturityPlan, while plan 195 takes a sixth of the
 * sum and lets additions grow on it. The builder functions set the traits, and the classes
 * override what traits can't express. Many calculations change the date, premium, years or sum in
 * a copy of the arguments and pass that copy to another method, so the caller's policy stays as it
 * is.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "plans/premium/ValuedPremium.h"
#include "platform/data/Dates.h"
#include <cmath>

// What is paid at the end is fixed from the start, as an amount of its own beside the sum assured.
namespace plans {
namespace {

class GuaranteedMaturityPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

protected:
    // Reckoned on that amount in place of the sum assured, unless its basis is one of `others`. From the eleventh year on the rate rises.
    Money LoyaltyOn(Money amount, BenefitArgs args, const QString& others, bool rises) const
    {
        // The default basis has to be known before the test below, since it may be one of those
        // that stay with the sum assured. It is filled in only in this method's copy.
        if (args.LoyaltyBasis.isEmpty()) {
            Assumptions defaults;
            LoadLoyaltyDefaults(defaults);
            args.LoyaltyBasis = defaults.LoyaltyBasis;
        }
        // An empty basis needs its own test, because QString finds an empty string in every string
        // and the amount would then not be used.
        if (args.LoyaltyBasis.isEmpty() || !others.contains(args.LoyaltyBasis)) {
            args.SumAssured = amount;
            // In year 13 with an increase of 2, the rate goes up by 3 times 2, which is 6.
            if (rises) args.LoyaltyRate += args.BonusIncreaseRate * (args.Years - 10);
        }
        return TDMPlan::CalcLoyaltyAddition(args);
    }
    // The tariff's amount for the age at entry and so many years.
    Money TabularAmount(const TPolicyDetail& policy, int years) const
    {
        // A missing tariff row gives zero, so the callers go on with no amount instead of failing.
        const auto* row = RateRow(policy, GetAge(policy.HolderBirthDate, policy.DOC), years);
        return row ? row->Amount : Money();
    }
};

// The sum assured is 250 monthly premiums, what they are worth stands in the tariff for each year.
PlanTraits Plan165()
{
    PlanTraits t = Traditional(165);
    t.standing.coverMonths = 12;
    t.switches.FPremiumIsChosen = true;
    t.switches.FWithdrawalsReduceSA = t.switches.FOffersClassExtra = t.stopPremium = t.withdrawal = true;
    t.backdating = Backdating::LessOne;
    t.rate.anyPpt = true;
    // This follows from the 250 monthly premiums: twelve of them are 12/250 of the sum, or 48 per
    // thousand.
    t.fixedRate = 48;
    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}};
    t.sumRebate = {};
    // The factor is 1,000 divided by 25,000, which turns an extra for 25,000 of the sum into one
    // per thousand.
    t.classExtra = {{{}, 0.04}};    // the tariff's extras are for 100 of monthly premium: 25,000 of the sum
    const Years old{50, INT_MAX};
    // A step of 12,500 is 250 times the monthly premium step of 50. The least sums below are 400 a
    // month from age 50 on and 250 a month before, and GetWithdrawableAmount holds the same limits
    // as 4,800 and 3,000 a year.
    t.sumChecks = {{115, Of::SumAssured, Is::NotMultiple, {12'500}},
                   {104, Of::SumAssured, Is::Below, {1'00'000}, {.age = old}},
                   {104, Of::SumAssured, Is::Below, {62'500}}};
    t.leastSum = {{{.age = old}, {1'00'000, Base::RupeesOrPlanMinSA}}, {{}, {62'500, Base::RupeesOrPlanMinSA}}};
    t.sumChoices = "100000";
    // The steps all come to 50 a month, so each mode leads to the same multiples of the sum
    // assured.
    t.premiumStep = {{{.modes = Y}, 600}, {{.modes = H}, 300}, {{.modes = Q}, 150}, {{}, 50}};
    t.terms = {{Offer::Fixed, 10, 35, {.endAge = {INT_MIN, 70}}}};
    t.loyalty.basisCodes = "P, M, N";
    t.acquired = {{{}, {3, 3}}};
    t.breakup.form = Breakup::MaturitySum;
    return t;
}

class TDMPlan165 : public GuaranteedMaturityPlan {
public:
    TDMPlan165() : GuaranteedMaturityPlan(Plan165()) {}

    Money CalcSAOfMaturitySA(const TPolicyDetail&, Money) const override { return {}; }    // No sum follows from its maturity sum.
    Money CalcMaturitySA(const TPolicyDetail& policy, Money sum) const override
    {
        // Takes the end of the premium paying term as the date paid to, so the amount assumes that
        // no premium will be missed.
        return GuaranteedValue(policy, policy.DOC.addYears(policy.PremiumPayingTerm), sum);
    }
    Money CalcPaidUpValue(const BenefitArgs& args) const override;
    Money CalcLoyaltyAddition(const BenefitArgs& args) const override;
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override;
    Found CalcSAForTargetAmount(const BenefitArgs& args, Money target) const override;
    std::optional<Money> GetWithdrawableAmount(const BenefitArgs& args, const Growth& growth) const override;

private:
    // A yearly premium of 1,200 is 100 a month and so a sum of 25,000. YearlyFor is the way back,
    // and both must keep the same 250.
    static Money SumFor(Money yearly) { return Money::MulDiv(yearly, 250, 12); }
    static Money YearlyFor(Money sum) { return Money::MulDiv(sum, 12, 250); }
    Money GuaranteedValue(const TPolicyDetail& policy, QDate paidTo, Money sum) const;
};

// Between two years it grows month by month.
Money TDMPlan165::GuaranteedValue(const TPolicyDetail& policy, QDate paidTo, Money sum) const
{
    // A date paid to that lies before the start counts as no months at all.
    const int months = std::max(0, WholeMonths(policy.DOC, paidTo)), years = months / 12;
    Money amount = TabularAmount(policy, years);
    // If the tariff has 10,000 for four years and 13,000 for five, three months more add 3,000 /
    // 12 * 3 = 750. Nothing is added where the full years have no amount yet.
    if (amount > 0 && months % 12) amount += (TabularAmount(policy, years + 1) - amount) / 12 * (months % 12);
    // The tariff is for 100 of monthly premium, so a sum of 1,00,000, or 400 a month, makes 43,000
    // of an amount of 10,750.
    return Percent(RoundAmount(sum / 250), amount);
}

// It goes on to grow until the policy matures. It can be surrendered up to the day before.
Money TDMPlan165::CalcPaidUpValue(const BenefitArgs& args) const
{
    const QDate maturity = args.DOC.addYears(args.Term);
    BenefitArgs own = args, before = args;
    // The premium is cleared in both copies, so that none that came with args is carried into the
    // values below.
    own.Premium = before.Premium = 0;
    own.AsOnDate = std::min(args.AsOnDate, maturity);
    before.AsOnDate = std::min(args.AsOnDate, maturity.addDays(-1));
    // Two dates are needed because a surrender must come before maturity, while the special value
    // may grow up to that very day. The higher one counts, and without an acquired surrender value
    // there is nothing.
    return IsSurrenderValueAcquired(before) ? std::max(CalcSurrenderValue(before), CalcSpecialSurrenderValue(own, NoWorking)) : Money();
}

Money TDMPlan165::CalcLoyaltyAddition(const BenefitArgs& args) const
{
    const QDate fup = PaidTo(args);
    // Both the premiums and the time have to reach ten years, so paying ahead doesn't bring the
    // addition forward.
    if (CompletedYears(args.DOC, std::min(fup, args.AsOnDate)) < 10) return {};
    return LoyaltyOn(GuaranteedValue(args, fup, args.SumAssured), args, "SPY", args.Years > 10);
}

Money TDMPlan165::CalcMaturityValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    // Answers only when the whole term has passed; at any other time the maturity value is zero.
    if (t.years != args.Term) return {};
    if (!t.IsInForce()) return CalcPaidUpValue(args);
    BenefitArgs paid = args;
    // The loyalty addition is reckoned with the dates and years of the Timeline, not with those
    // that came in args.
    paid.FUP = t.paidTo;
    paid.Years = t.bonusYears;
    return RoundAmount(Percent(args.SumAssured / 250, TabularAmount(args, args.Term)) + CalcLoyaltyAddition(paid));
}

// The premiums after the first year come back beside the sum assured.
Money TDMPlan165::CalcDeathClaimValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
    TPolicyDetail wholeTerm = args;
    // For this test premiums are taken to run for the whole term. A policy whose premiums stopped
    // earlier then no longer counts as in force and gets its paid-up value.
    wholeTerm.PremiumPayingTerm = args.Term;
    if (!Timeline(wholeTerm, traits).IsInForce()) return CalcPaidUpValue(args);

    BenefitArgs then = args;
    then.FUP = t.paidTo;
    then.OnDeath = true;
    then.Years = t.deathYears - 1;
    const Money monthly = args.SumAssured / 250;
    // The twelve premiums of the first year are left out, and the result can't fall below zero. At
    // 400 a month, 40 premiums paid add 28 times 400, or 11,200.
    Money claim = Row().NormalDeathBenefit * args.SumAssured + args.AccidentAmount +
                  std::max(monthly * (GetNoofPremiumPaid("M", args.DOC, t.fup) - 12), Money());
    if (!Row().LoyaltyAdditionType.isEmpty()) claim += CalcLoyaltyAddition(then);
    // The term rider pays only while its own term still runs, and never more than the sum assured.
    const auto rider = std::ranges::find_if(args.Riders, [&](const TRider& r) { return r.RiderInternalNo == termRider && r.RiderTerm > t.years; });
    return rider == args.Riders.end() ? claim : claim + std::min(rider->RiderSumAssured, args.SumAssured);
}

// A share of the guaranteed value, which grows at 7.5 % from the day when premiums stopped.
Money TDMPlan165::CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const
{
    const QDate fup = PaidTo(args);
    const int years = CompletedYears(args.DOC, fup);
    // Negative when premiums are paid beyond the day of reckoning, so the power below then
    // discounts the value instead of raising it.
    const int months = fup < args.AsOnDate ? WholeMonths(fup, args.AsOnDate) : -WholeMonths(args.AsOnDate, fup);
    Money value = Percent(GuaranteedValue(args, fup, args.SumAssured), years == 3 ? 80 : years == 4 ? 90 : 100);
    // Two years after the last premium, 1,00,000 has become 1,00,000 * 1.075 * 1.075 =
    // 1,15,562.50. Broken years enter as a fraction of the exponent.
    if (months) value = value.ToDouble() * std::pow(1.075, months / 12.0);
    BenefitArgs paid = args;
    paid.Years = years - 1;
    return RoundAmount(value + CalcLoyaltyAddition(paid));
}

// By yearly premiums in steps of 600.
Found TDMPlan165::CalcSAForTargetAmount(const BenefitArgs& args, Money target) const
{
    BenefitArgs tried = args;
    tried.Premium = 0;
    // Before maturity the target is a surrender value, from then on a maturity value. The sum is
    // set anew for each try, as both closures share the one copy.
    const auto yieldOf = [&](Money yearly) {
        tried.SumAssured = SumFor(yearly);
        return args.AsOnDate < args.DOC.addYears(args.Term) ? CalcSurrenderValue(tried) : CalcMaturityValue(tried);
    };
    const auto allowed = [&](Money yearly) {
        // Cuts down to a step of 600, but not below 1,200, then goes up step by step until
        // CheckSumAssured has no objection. With IgnoreSALimits the first cut stands.
        yearly = std::max(CutTo(yearly, 600), Money(1'200));
        for (tried.SumAssured = SumFor(yearly); !args.IgnoreSALimits && CheckSumAssured(tried); tried.SumAssured = SumFor(yearly += 600)) {
        }
        return yearly;
    };
    // The target itself serves as the first guess for the sum, and the yield then corrects it in
    // proportion. For 1,00,000 the guess is 4,800 a year; if that yields 60,000, the next try is
    // 8,000, cut to 7,800, and the loop goes up from there until the target is reached.
    Money yearly = allowed(YearlyFor(target)), reached = yieldOf(yearly);
    if (target > 0 && reached != target) {
        // Without a yield no proportion can be formed, and the division by it below would fail.
        if (reached == 0) return {};
        yearly = allowed(Money::MulDiv(target, yearly, reached));
        for (Rounds rounds; (reached = yieldOf(yearly)) < target; yearly += 600)
            if (!rounds.Go(reached)) return {};
    }
    return {SumFor(yearly), reached};
}

// The value of what is left above the least premium, 3,000 a year or 4,800 from age 50 on.
std::optional<Money> TDMPlan165::GetWithdrawableAmount(const BenefitArgs& args, const Growth&) const
{
    const Timeline t(args, traits);
    // An empty result means that nothing may be withdrawn yet. Later on, a zero means it is
    // allowed but too little is left.
    if (t.years < 3 || t.yearsPaid < 3) return {};
    BenefitArgs now = args;
    // Withdrawals after the day of reckoning have not yet reduced the sum, so they must go before
    // SumLeft is asked.
    std::erase_if(now.Withdrawals, [&](const Flow& withdrawal) { return withdrawal.Date > args.AsOnDate; });
    const Money free = YearlyFor(SumLeft(*this, now)) - (GetAge(args.HolderBirthDate, args.DOC) > 49 ? 4'800 : 3'000);
    if (free <= 1'200) return Money();
    BenefitArgs rest = args;
    rest.Premium = 0;
    const auto valueOf = [&](Money yearly) {
        rest.SumAssured = SumFor(yearly);
        return CalcSurrenderValue(rest);
    };
    // A smaller request starts from a proportional guess cut to a step. If 9,000 a year is worth
    // 45,000 and 20,000 is asked for, the guess of 4,000 becomes 3,600; should that bring only
    // 18,000, the next step of 4,200 is tried. If no smaller step is enough, the whole value is
    // returned.
    const Money most = CutTo(free, 600), all = valueOf(most);
    // For less than that, the fewest steps of premium that bring what is asked for.
    if (args.Requested > 0 && args.Requested < all)
        for (Money yearly = std::max(CutTo(Money::MulDiv(args.Requested, most, all), 600), Money(1'200)); yearly < most; yearly += 600)
            if (const Money value = valueOf(yearly); value >= args.Requested) return RoundAmount(value);
    return RoundAmount(all);
}

// A sixth of the sum assured is paid at the end, with additions on it; a third on death after the first year.
PlanTraits Plan195()
{
    PlanTraits t = Traditional(195);
    t.backdating = Backdating::LessOne;
    t.backdatingInterest = 10;
    const Years five = Only(5);
    // For each band the line for term five has to precede the general one, which would fit that
    // term too. A sum of 4,00,000 gets -2 for five years and -3 for ten.
    t.sumRebate = {{{.term = five, .sum = {3'00'000, 5'99'999}}, -2},    {{.sum = {3'00'000, 5'99'999}}, -3},
                   {{.term = five, .sum = {6'00'000, 11'99'999}}, -2.5}, {{.sum = {6'00'000, 11'99'999}}, -3.5},
                   {{.term = five, .sum = {12'00'000, Most}}, -3},       {{.sum = {12'00'000, Most}}, -4}};
    // Multiples of 30,000 divide evenly both by the 3 of the death benefit and by the 6 of the
    // maturity sum.
    t.sumChecks = {{180, Of::SumAssured, Is::Below, {1'50'000}}, {181, Of::SumAssured, Is::NotMultiple, {30'000}}};
    t.accident.ceiling = 0;
    t.benefitSum = {.dividedBy = 3, .rounded = true, .lessPremium = false, .withRiders = false};
    t.loan.interest = {{{.doc = {{2013, 4, 1}, {2017, 6, 8}}}, 10.5}, {{}, 10}};
    t.loyaltyNotes = {"IDS_25"};

    // The texts are the same rates per thousand, so 9 percent stands beside 90 and the two have to
    // change together. The divisor is the same sixth that CalcMaturitySA uses.
    t.additions = {.form = Additions::Simple,
                   .percent = {{{.term = five}, 9}, {{.term = Only(10)}, 10}},
                   .dividedBy = 6,
                   .until = Additions::AsOnDate,
                   .lastYear = Additions::NotCounted,
                   .text = {{{.term = five}, "90"}, {{.term = Only(10)}, "100"}}};
    t.maturity = {.of = Maturity::MaturitySum, .parts = WithAdditions | WithLoyalty, .rounded = true};
    t.paidUp.ofMaturitySum = true;
    t.whenPaidUp = {WhenPaidUp::Full, WhenPaidUp::Full, WhenPaidUp::Full, WhenPaidUp::Full};
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 1}}};
    t.breakup.form = Breakup::MaturityValue;
    return t;
}

class TDMPlan195 : public TDMPlan {
public:
    TDMPlan195() : TDMPlan(Plan195()) {}

    Money CalcMaturitySA(const TPolicyDetail&, Money sum) const override { return RoundAmount(sum / 6); }
    Money CalcLoyaltyAddition(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override;
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        // The factor is applied to the maturity sum and the additions together, and rounding comes
        // only at the end.
        const Money value = CalcMaturitySA(args, args.SumAssured) + CalcGuaranteedAddition(args, PaidTo(args));
        return RoundAmount(Percent(value, GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate)));
    }
};

// Without a rate entered, a fixed amount by the premium from the fifth year on.
Money TDMPlan195::CalcLoyaltyAddition(const BenefitArgs& args) const
{
    if (!args.HasLoyaltyAddition || Row().LoyaltyAdditionType.isEmpty()) return {};
    const Money sum = CalcMaturitySA(args, args.SumAssured), rate = args.LoyaltyRate;
    const QDate maturity = args.DOC.addYears(args.Term);
    if (rate > 0) {
        if (args.LoyaltyBasis == "S") return Money::MulDiv(sum, rate, 1'000);
        if (args.LoyaltyBasis == "Y") return Money::MulDiv(sum * CompletedYears(maturity, args.AsOnDate), rate, 1'000);
        // For the other bases the rate is a percentage of the premiums paid. Premiums and addition
        // are rounded together: 50,000 at 5 percent gives 52,500, of which 2,500 is the addition.
        const Money paid = CalcBasicInstalment(args) * CountPremiums(args, PaidTo(args));
        return RoundAmount(Percent(paid, 100 + rate)) - paid;
    }
    // A single premium counts as paid up to maturity, so for it only the time passed matters.
    if (CompletedYears(args.DOC, std::min(args.Mode == "P" ? maturity : PaidTo(args), args.AsOnDate)) < 5) return {};
    // The lines form a ladder in which the first that fits decides, so they must stay in rising
    // order. An instalment of 1,20,000 misses the first line and gets 1,000 from the second.
    static const Rates amounts{{{.sum = {-Most, Below(1'00'000)}}, 100},
                               {{.sum = {-Most, Below(1'50'000)}}, 1'000},
                               {{.sum = {-Most, Below(2'50'000)}}, 3'000},
                               {{.sum = {-Most, Below(3'50'000)}}, 6'000},
                               {{}, 10'000}};
    return Answer(amounts, {.sum = CalcBasicInstalment(args)});
}

Money TDMPlan195::CalcDeathClaimValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
    BenefitArgs endOfYear = args, then = args;
    // Additions count to the end of the running year: on death after three years and four months,
    // up to the fourth anniversary.
    endOfYear.AsOnDate = args.DOC.addYears(t.years + 1);
    then.OnDeath = true;
    // In the first year the full sum is paid and afterwards a third, so 3,00,000 drops to 1,00,000
    // on the first anniversary.
    const Money sum = t.years ? RoundAmount(args.SumAssured / 3) : args.SumAssured;
    return Row().NormalDeathBenefit * sum + CalcGuaranteedAddition(endOfYear, t.fup) + (t.years < 4 ? Money() : CalcLoyaltyAddition(then));
}

Money TDMPlan195::CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const
{
    const Timeline t(args, traits);
    if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
    const bool single = args.Mode == "P";
    const Money premium = args.Premium != 0 ? args.Premium : CalcBasicInstalment(args), annual = GetAnnualisedAmount(args.Mode, premium);
    // Limited to the instalments due in the whole premium paying term, whatever the count says.
    const Money paid = std::min<Money>(GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm), CountPremiums(args, t.fup));
    // Three yearly premiums of 20,000 leave 40,000 after the first year's are taken off, and 30
    // percent of that is 12,000.
    const Money total = single ? annual : premium * paid - annual, rate = single ? 90 : 30, value = Percent(total, rate);
    if (!working.Lines().isEmpty()) working.Add(Separator);
    working.Add("Annual Premium :", Fixed{annual});
    working.Add("Total Premium : (", Fixed{premium}, "*", paid, ")");
    // Continues the line just added, so nothing may be written between the two.
    if (!single) working.More(" - ", Fixed{annual});
    working.Add("Guranteed Value :", Fixed{total}, " * ", rate / 100, " = ", value);
    return RoundAmount(value);
}

// The premium is a fifth of the sum assured; the tariff says what comes of it.
PlanTraits Plan199()
{
    PlanTraits t = Traditional(199);
    t.switches.FForPolicyHolders = true;
    t.rate.anyPpt = true;
    // A fifth is 200 per thousand, and CalcMaturitySA goes back the same way with its division by
    // 5. The limits for sum and premium below match as well: 50,000 goes with 10,000, and
    // 50,00,000 with 10,00,000.
    t.fixedRate = 200;
    t.modeRebate = t.sumRebate = {};
    t.policyChecks.insert(t.policyChecks.begin(), {.lines = {{76, Of::LastBirthday, Is::Below, {18}}, {77, Of::NearestBirthday, Is::Above, {50}}}});
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}, {34, Of::SumAssured, Is::Above, {50'00'000}}};
    t.modeChecks = {{28, Of::Premium, Is::Below, {10'000}}, {189, Of::Premium, Is::Above, {10'00'000}}};
    t.sumChoices = "50000";
    t.premiumStep = {{{}, 1'000}};
    t.accident.ceiling = 0;
    t.benefitSum = {.of = BenefitSum::Premium, .percent = 125, .rounded = true};
    t.loyalty.basisCodes = "P, M, N";
    t.loyaltyNotes = {"IDS_28"};
    t.maturity = {.of = Maturity::MaturitySum, .parts = WithLoyalty, .rounded = true};
    t.paidUp.ofMaturitySum = true;
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 1}}};
    t.ssv.form = SpecialValue::OfMaturitySum;
    t.breakup.form = Breakup::MaturitySum;
    return t;
}

class TDMPlan199 : public GuaranteedMaturityPlan {
public:
    TDMPlan199() : GuaranteedMaturityPlan(Plan199()) {}

    Money CalcMaturitySA(const TPolicyDetail& policy, Money sum) const override
    {
        static const struct {
            Range<Money> premium;
            double percent[3];    // for 5, 7 and other terms
        } rises[] = {{{25'000, 49'999}, {3, 3.75, 4.5}}, {{50'000, 99'999}, {4, 5.25, 6.5}}, {{1'00'000, Most}, {5.25, 6.75, 8.5}}};
        // The tariff is for 1,000 of premium, and larger premiums raise its amount. For 60,000
        // over 7 years, a tariff amount of 2,000 gives 1,20,000, and 5.25 percent more makes
        // 1,26,300. Below 25,000 no band fits and the amount stays as it is.
        const Money premium = sum / 5, amount = Money::MulDiv(TabularAmount(policy, policy.Term), premium, 1'000);
        for (const auto& rise : rises)
            if (rise.premium.Has(premium))
                return RoundAmount(Percent(amount, 100 + Money(rise.percent[policy.Term == 5 ? 0 : policy.Term == 7 ? 1 : 2])));
        return RoundAmount(amount);
    }
    Money CalcLoyaltyAddition(const BenefitArgs& args) const override
    {
        // The addition is paid for a completed term only; until then it is zero, whatever rate is
        // entered.
        if (CompletedYears(args.DOC, args.AsOnDate) < args.Term) return {};
        return LoyaltyOn(CalcMaturitySA(args, args.SumAssured), args, "P", args.Years == args.Term);
    }
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
        // In the first year death pays the sum assured, from the first anniversary on the amount
        // fixed for the end.
        return t.years ? CalcMaturitySA(args, args.SumAssured) : args.SumAssured;
    }
};
}

Modules GuaranteedMaturityPlans() { return {{165, New<TDMPlan165>}, {195, New<TDMPlan195>}, {199, New<TDMPlan199>}}; }

}
