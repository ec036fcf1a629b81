/*
 * Works out what a policy is worth if it is given up. A policy must first have acquired a value;
 * then the guaranteed value, built from premiums and bonus, is set against the special value,
 * built from a factor, and the higher one is paid, within a limit for reduced policies that
 * already had payouts. Dates and paid years come from a Timeline built from the same arguments.
 * The steps also write the working that is shown to the user, so their order is the order of its
 * lines. Rates that can't be found are reported through RateWatch and count as zero.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

const QDate January2014(2014, 1, 1), July1988(1988, 7, 1);

// What an amount is multiplied by. Nothing is worth nothing at any factor, so then none is missed.
Money FactorOf(Money amount, const std::function<Money()>& lookUp)
{
    RateWatch ofFactor;
    const Money factor = lookUp();
    // The look-up may have reported a missing rate, which is of no interest when the amount is
    // zero. This must come after the look-up.
    if (amount == 0) ofFactor.lacks = false;
    return factor;
}
}

bool TDMPlan::IsSurrenderValueAcquired(const TPolicyDetail& policy) const
{
    const Acquired* rule = Find(traits.acquired, FactsOf(policy, 0));
    if (!rule) return false;
    const Timeline t(policy, traits);
    if (rule->beforeMaturity && policy.AsOnDate >= t.maturity) return false;
    // More than a tenth must be paid. Of 80 instalments, 8 are not enough (80 <= 80) but 9 are.
    if (rule->tenthPaid && CountPremiums(policy, t.fup) * 10 <= GetInstalmentsInYears(policy.Mode, policy.PremiumPayingTerm)) return false;
    // Here premiums for exactly the required years don't suffice; the next due date must lie
    // beyond them.
    if (rule->paidBeyond && t.fup <= policy.DOC.addYears(rule->yearsPaid)) return false;
    return policy.AsOnDate >= policy.DOC && t.yearsPaid >= rule->yearsPaid && t.years >= rule->yearsGone;
}

Money TDMPlan::CalcSurrenderValue(const BenefitArgs& args, Working& working) const
{
    working.Clear();
    if (traits.surrender == ValueTraits::NoValue || !IsSurrenderValueAcquired(args)) return {};
    const Timeline t(args, traits);
    if (traits.surrenderToAge) {
        // With an age limit the policy may run past the maturity date, so only the age is tested.
        // It is the age at entry plus the years gone.
        if (GetAge(args.HolderBirthDate, args.DOC) + t.years > traits.surrenderToAge) return {};
    } else if (t.fup > t.maturity || args.AsOnDate >= t.maturity) {
        return {};
    }
    if (traits.surrender == ValueTraits::PurchasePrice) return args.Premium;
    // What was paid out to a reduced policy may have been all that it had.
    const std::vector<Flow> received = t.status == "L" || t.status == "R" ? PayoutsReceived(args) : std::vector<Flow>();
    const Money left = received.empty() ? Money() : CalcPaidUpValue(args);
    if (!received.empty() && left == 0) return {};
    BenefitArgs full = args;
    // The interim bonus counts in a surrender even if the caller had switched it off for its own
    // purpose.
    full.NoInterimBonus = false;
    const bool specialOnly = traits.surrender == ValueTraits::SpecialOnly;
    const Money guaranteed = specialOnly ? Money() : CalcGuaranteedSurrenderValue(full, working);
    // The guaranteed value has to be worked out before this, since both add their lines to the
    // same working.
    const Money value = std::max(guaranteed, CalcSpecialSurrenderValue(full, working));
    // The share of the premiums that is guaranteed doesn't take off payouts that came after them.
    if (received.empty() || received.back().Date <= t.fup || value <= left) return value;
    // The last payout came after premiums stopped, so the value is held down to what remains:
    // 60,000 against a remainder of 45,000 pays 45,000.
    working.Add("PaidUp Value :", Fixed{left});
    return left;
}

// With the rules of 1988 the factor tables came in two forms, by the commencement of the policy.
QString TDMPlan::FactorTable(const QString& table, const TPolicyDetail& policy) const
{
    if (policy.AsOnDate < July1988 || (table != "1" && table != "2")) return table;
    const QDate doc = policy.DOC;
    const bool old = Row().WithProfit ? doc > QDate(1986, 7, 1) && doc < QDate(1986, 9, 1) : doc <= QDate(1986, 8, 1);
    // The suffix goes at the end because GetSpecialSurrenderFactor tells tables by age from their
    // first character.
    return old ? table : table + "A";
}

Money TDMPlan::GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate) const
{
    // A plan that names no table takes the usual one of its kind: 1 goes by the term, 2 by the age, for whole life. No endowment ends so late.
    const bool isForLife = !policy.Term || GetAge(policy.HolderBirthDate, policy.DOC) + policy.Term > 80;
    const QString usual = isForLife ? "2" : "1";
    const QString table = FactorTable(Row().SurrenderTable.isEmpty() ? usual : Row().SurrenderTable, policy);
    const Money duration = GetYearsRoundedToHalf(policy.DOC, policy.AsOnDate);
    const bool byAge = table.startsWith('2');
    // Tables by age stop distinguishing durations at 10 years, so longer ones use the row for 10.
    const auto rows = byAge ? Rows<tariff::Surrender>(table, GetAge(policy.HolderBirthDate, policy.AsOnDate), std::min(duration, Money(10)))
                            : Rows<tariff::Surrender>(table, policy.Term, duration);
    if (rows.empty() && duration >= 3) RateWatch::Miss();    // The tables begin there.
    return rows.empty() ? Money() : rows.front().SurrenderFactor;
}

Money TDMPlan::GetGSVRate(const TPolicyDetail& policy) const
{
    Facts facts = FactsOf(policy, 0);
    facts.policyYear = CompletedYears(policy.DOC, policy.AsOnDate) + 1;
    // A rate set in the plan's traits goes before the tariff table.
    if (const Money* own = Find(traits.gsv.rate, facts)) return *own;
    const auto rows = Rows<tariff::SurrenderGsv>(traits.gsvPlan, policy.Term, facts.policyYear);
    // In the first two policy years a missing row means a rate of zero, provided that the table
    // knows the term at all. From the third year on, or for an unknown term, it is reported as a
    // gap.
    const bool isZero = facts.policyYear < 3 && !Rows<tariff::SurrenderGsv>(traits.gsvPlan, policy.Term).empty();
    if (rows.empty() && !isZero) RateWatch::Miss();
    return rows.empty() ? Money() : rows.front().Rate;
}

Money TDMPlan::GetGSVBonusRate(const TPolicyDetail& policy) const
{
    // Only a term without any rows is reported here. A single missing year gives zero, and
    // CalcCashValueOfBonus decides whether that matters.
    if (Rows<tariff::SurrenderGsvBonus>(traits.gsvBonusPlan, policy.Term).empty()) RateWatch::Miss();
    const auto rows = Rows<tariff::SurrenderGsvBonus>(traits.gsvBonusPlan, policy.Term, CompletedYears(policy.DOC, policy.AsOnDate) + 1);
    return rows.empty() ? Money() : rows.front().Rate;
}

bool TDMPlan::HasGSVRates() const { return traits.gsv.form == GuaranteedValue::ByLaunch && Row().StartDate >= January2014; }

// The part of the premiums paid that is guaranteed.
Money TDMPlan::CalcGuaranteedPremiums(const BenefitArgs& args, const Timeline& t, Working& working) const
{
    const GuaranteedValue& gsv = traits.gsv;
    Money premium = gsv.pricedAnew || args.Premium == 0 ? CalcBasicInstalment(args) : Money();
    if (premium == 0) premium = args.Premium;    // also where the tariff has no rate
    const Money annual = GetAnnualisedAmount(args.Mode, premium);
    // Premiums counted beyond the paying term earn no guarantee.
    Money paid = std::min<Money>(GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm), CountPremiums(args, t.fup));
    const bool single = args.Mode == "P" && !gsv.single.empty();
    Facts facts = FactsOf(args, 0);
    facts.policyYear = t.years + 1;
    facts.yearsPaid = t.yearsPaid;

    if (gsv.form == GuaranteedValue::TwoPhases) {
        if (single || args.PremiumPayingTerm < 2) return Percent(annual, Answer(gsv.single, facts));
        // Premiums paid before the risk began and after it have different shares, and one year's
        // premium is taken off the early part. At 10,000 a year, with 3 premiums before and 4
        // after, and shares of 90 and 30 %, this is 20,000 * 90 % + 40,000 * 30 % = 30,000.
        const QDate risk = GetBonusCalcDate(args);
        const Money before = CountPremiums(args, std::min(risk, t.fup));
        const Money early = Percent(premium * before - annual, Answer(gsv.beforeRisk, facts));
        return early + (t.fup > risk ? Percent(premium * (CountPremiums(args, t.fup) - before), Answer(gsv.percent, facts)) : Money());
    }

    const bool byRates = HasGSVRates(), full = gsv.lines == GuaranteedValue::Full;
    Facts repaid = facts;
    repaid.yearsPaid = std::min(t.yearsPaid, t.years);    // A payout that isn't due yet has paid nothing back.
    const int leftOut = byRates ? 0 : Answer(gsv.leftOut, repaid);
    // Several years are left out by lowering the count, one year by taking off its amount, and the
    // working shows each in its own form. With four instalments a year, 20 paid and 2 years left
    // out, 12 remain.
    if (leftOut > 1) paid -= GetInstalmentsInYears(args.Mode, leftOut);
    Money total = premium * paid - (leftOut == 1 ? annual : Money());
    Money rate = byRates ? GetGSVRate(args) : Answer(single ? gsv.single : gsv.percent, facts);

    if (full && !working.Lines().isEmpty()) working.Add(Separator);
    working.Add("Annual Premium :", Fixed{annual});
    if (!single || gsv.singleCounted) {
        working.Add("No. Of Premium Paid :", paid);
        if (leftOut > 1)
            working.Add("Total Premium : ", Fixed{premium}, "*", paid);
        else
            working.Add("Total Premium : (", Fixed{premium}, "*", paid, ")");
        if (leftOut == 1 && !(single && full)) working.More(" - ", Fixed{annual});
    }
    // A single premium counts once, whatever the count and the deduction above gave. With tariff
    // rates the total stays as computed.
    if (single && !byRates) total = annual;
    const Money value = Percent(total, rate);
    if (full)
        working.Add("Guranteed Value :", Fixed{total}, " * ", rate / 100, " = ", value);
    else if (!single || rate == 90)    // other shares of a single premium have no line
        working.Add("Guranteed Value :", Fixed{total}, "* ", rate / 100);
    return value;
}

// What the bonus and the guaranteed additions are worth today.
Money TDMPlan::CalcCashValueOfBonus(const BenefitArgs& args, const Timeline& t, Working& working) const
{
    const GuaranteedValue& gsv = traits.gsv;
    const bool full = gsv.lines == GuaranteedValue::Full;
    // Before the risk begins there is no bonus to value.
    if (gsv.form == GuaranteedValue::TwoPhases && args.AsOnDate < GetBonusCalcDate(args)) return {};
    // With a paying term of one year the additions run to maturity; otherwise they stop with the
    // premiums.
    const Money additions = gsv.additions ? CalcGuaranteedAddition(args, args.PremiumPayingTerm == 1 ? t.maturity : t.fup) : Money();
    const Money bonus = CalcVestedBonus(args);
    if (full && additions > 0) working.Add("Guaranteed Addition : ", additions);
    if (full || bonus + additions == 0) working.Add("Vested Bonus : ", Fixed{bonus});
    // In the short layout an interim bonus alone earns nothing: without vested bonus or additions
    // the work ends here.
    if (!full && bonus + additions == 0) return {};

    const Money interim = args.NoInterimBonus || !gsv.interim ? Money() : CalcInterimBonus(args), total = interim + bonus + additions;
    const Money factor = FactorOf(total, [&] { return HasGSVRates() ? GetGSVBonusRate(args) : GetSpecialSurrenderFactor(args, t.factorDate); });
    working.Add("Surr. Factor :", Fixed{factor});
    if (interim > 0) {
        working.Add("Interim Bonus : ", Fixed{interim});
        working.Add("Total Bonus : ", Fixed{total});
    }
    // The starter tariff has no factor for the first years of long terms, though their premiums are worth something.
    if (total > 0 && factor == 0 && HasGSVRates() && GetGSVRate(args) > 0) RateWatch::MissAddition();
    const Money value = Percent(total, factor);
    working.Add(full ? "Cash Value of Bonus/GA : " : "Cash Value of Bonus : ", Fixed{total}, "*", Fixed{factor}, "/100");
    if (full) working.More(" = ", value);
    return value;
}

Money TDMPlan::CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const
{
    const GuaranteedValue& gsv = traits.gsv;
    const bool old = gsv.lines == GuaranteedValue::Old, ofMaturitySum = traits.maturitySum.term;
    if (gsv.form == GuaranteedValue::None) {
        // This layout shows a line even where the plan guarantees nothing.
        if (old) working.Add("GSV = 0"), working.Add(Separator);
        return {};
    }
    const Timeline t(args, traits);
    if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity || t.yearsCovered < gsv.leastYears) return {};
    // The steps below write their lines regardless; for a plan without lines they go to a sink
    // instead of the caller's working.
    Working& lines = gsv.lines == GuaranteedValue::NoLines ? NoWorking : working;
    const Money premiums = CalcGuaranteedPremiums(args, t, lines), bonus = CalcCashValueOfBonus(args, t, lines);
    // A value of the maturity sum is rounded only once, after its loyalty share is added below.
    Money value = ofMaturitySum ? premiums + bonus : RoundAmount(premiums + bonus);
    lines.Add("GSV =", Fixed{premiums}, " + ", Fixed{bonus});
    if (old)
        lines.Add(Separator);
    else
        lines.More("=", Fixed{value});

    if (gsv.benefits != 0) {
        // Benefits already paid come off at the plan's percentage. At 100, a value of 50,000 after
        // payouts of 40,000 leaves 10,000.
        const Money benefits = Percent(CalcSurvivalBenefit(args), gsv.benefits), left = value - benefits;
        if (gsv.notBelowZero) lines.Add("Less Survival Benefit (", Fixed{value}, "-", Fixed{benefits, 0}, ") = ", Fixed{left, 0});
        value = left;
    }
    if (ofMaturitySum) value = RoundAmount(value + LoyaltyShare(args, t, value));
    return gsv.notBelowZero ? std::max(value, Money()) : value;
}

// What a value of the maturity sum gains by the loyalty addition due on that sum.
Money TDMPlan::LoyaltyShare(const BenefitArgs& args, const Timeline& t, Money value) const
{
    // The addition is scaled down in the ratio of the value to the maturity sum: 30,000 out of
    // 1,00,000 with an addition of 20,000 gains 6,000.
    if (t.years < traits.maturitySum.loyaltyAfter) return {};
    BenefitArgs loyal = args;
    // While premiums are owed, only the paid years count towards the addition.
    loyal.Years = t.owesMore ? t.yearsPaid : t.years;
    return Money::MulDiv(value, CalcLoyaltyAddition(loyal), CalcMaturitySA(args, args.SumAssured));
}

Money TDMPlan::CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const
{
    const SpecialValue& ssv = traits.ssv;
    const Timeline t(args, traits);
    const Money paid = CountPremiums(args, t.fup);
    if (ssv.form == SpecialValue::None || !(ssv.modes & ModeOf(args.Mode))) return {};
    if (ssv.afterTenth && (!t.yearsPaid || paid * 10 <= GetInstalmentsInYears(args.Mode, args.PremiumPayingTerm))) return {};
    const auto rounded = [&](Money value) { return ssv.rounded ? RoundAmount(value) : value; };

    Facts facts = FactsOf(args, 0);
    facts.monthsGone = t.months;
    // A share of the premium set for these facts goes before all the forms below.
    if (const Money* ofPremium = Find(ssv.ofPremium, facts)) return rounded(Percent(CalcBasicInstalment(args), *ofPremium));
    if (ssv.form == SpecialValue::ByMonths) {
        const Money ofSum = Answer(ssv.byMonths, facts);
        return ofSum != 0 ? rounded(Percent(args.SumAssured + CalcGuaranteedAddition(args, t.fup), ofSum)) : Money();
    }

    const auto factorOf = [&](Money amount) {
        // A factor from the plan's own rules replaces the table, which then isn't searched and
        // can't report a gap.
        const Money* early = Find(ssv.early, facts);
        return early ? *early : FactorOf(amount, [&] { return GetSpecialSurrenderFactor(args, t.factorDate); });
    };
    if (ssv.form == SpecialValue::OfMaturitySum) {
        const Money sum = CalcMaturitySA(args, args.SumAssured);
        Money value = Percent(sum, factorOf(sum));
        if (ssv.lessBenefits) value -= CalcSurvivalBenefit(args);
        // The loyalty share is taken of the value after benefits, so a negative value would give a
        // negative share; the floor stops it from lowering the value further.
        return rounded(value + std::max(LoyaltyShare(args, t, value), Money()));
    }
    if (ssv.form == SpecialValue::OfPremiums) {
        const Money premium = CalcBasicInstalment(args), total = premium * paid, factor = factorOf(total);
        working.Add("Basic Premium :", Fixed{premium});
        working.Add("Total Premium Paid :", Fixed{paid});
        working.Add("Paidup Value :", Fixed{paid}, "*", Fixed{premium});
        working.Add("Surr.Value Factor :", Fixed{factor});
        working.Add("SSV = ", Fixed{total}, "*", Fixed{factor}, "/100");
        working.Add(Separator);
        return rounded(Percent(total, factor));
    }

    Money base = CalcPaidUpValue(args);
    // The interim bonus belongs to the rules of 1988, so either the as-on date or the next due
    // date must have reached them.
    if (ssv.interim && !args.NoInterimBonus && std::max(args.AsOnDate, t.fup) >= July1988) base += CalcInterimBonus(args);
    // The rounding applies to the product, not to the base, so the working shows the base as it
    // was used.
    const Money factor = factorOf(base), value = rounded(Percent(base, factor));
    if (!ssv.oldLines && !IsAnnuity() && !working.Lines().isEmpty()) working.Add(Separator);
    working.Add("Surr.Value Factor :", Fixed{factor});
    working.Add("PaidUp Value :", Fixed{base});
    working.Add("SSV = ", Fixed{base}, "*", Fixed{factor}, "/100");
    if (!ssv.oldLines) working.More(" = ", Fixed{value});
    working.Add(Separator);
    return value;
}

}
