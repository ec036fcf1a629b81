/*
 * Works out what a policy earns on top of its sum assured: bonuses by declared or assumed rates,
 * and guaranteed additions. CalcAccruedBonus adds up yearly ‰ rates from the start of the bonus to
 * a given date. BonusVestedTo chooses that date for the vested part, and CalcInterimBonus goes on
 * from the same date, so a change there moves both figures. CalcGuaranteedAddition takes its
 * months from AdditionMonths. CalcEarned joins vested bonus and additions, but only if KeepsBonus
 * finds that the policy still has them.
 */
#include "core/Amounts.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/benefits/BonusRates.h"
#include "plans/benefits/CoverInAll.h"
#include "plans/benefits/VestedBonus.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace plans {
namespace {

using Rate = tariff::Bonus;
}

bool TDMPlan::IsBonusVested(QDate doc, QDate onDate) const { return Row().WithProfit && WholeYears(doc, onDate) >= YearsToVest(doc, onDate); }

Money TDMPlan::GetIllustrationRate(const BenefitArgs& args) const
{
    // On the declared basis this is the rate entered by the user, with a negative one taken as 0.
    // Otherwise the first row for the term and sum answers, and a basis other than At4Percent
    // reads the 8 percent column.
    if (args.IllustrationBasis == Assumptions::Declared) return std::max(args.BonusRate, Money());
    for (const auto& row : Rows<tariff::IllustrationBonus>(traits.rowPlan))
        if (row.Term.Has(args.Term) && row.Sa.Has(args.SumAssured))
            return args.IllustrationBasis == Assumptions::At4Percent ? row.Option4Percent : row.Option8Percent;
    return {};
}

// The term that the bonus rates of a policy are kept by.
int TDMPlan::BonusTerm(const TPolicyDetail& policy, QDate upTo) const
{
    if (traits.bonus.band == Bonus::ByPpt) return policy.PremiumPayingTerm ? policy.PremiumPayingTerm : 25;
    if (traits.bonus.band == Bonus::ByTerm) return policy.Term;
    // What is left is the band from vesting: pensions vested by the end of 1998 go by the whole
    // policy term, later ones by the completed years since vesting, so their term grows with upTo.
    const QDate vesting = GetVestingDate(policy);
    return vesting <= QDate(1998, 12, 31) ? policy.Term : CompletedYears(vesting, upTo);
}

Money TDMPlan::GetBonusRate(const TPolicyDetail& policy) const
{
    const QDate end = policy.DOC.addYears(policy.Term);
    // Here the band from vesting runs to the end of the term whatever the vesting date; the 1998
    // rule of BonusTerm isn't applied.
    int term = traits.bonus.band == Bonus::FromVesting ? CompletedYears(GetVestingDate(policy), end) : BonusTerm(policy, end);
    // Without a premium paying term the years up to age 80 count, not the 25 of BonusTerm: a
    // holder aged 30 gets 50.
    if (traits.bonus.band == Bonus::ByPpt && !policy.PremiumPayingTerm) term = 80 - GetAge(policy.HolderBirthDate, policy.DOC);
    BonusRates::Rows rates = BonusRates::Declared(Row().BonusType, 0, term, policy.SumAssured);
    std::erase_if(rates, [&](const Rate* row) { return !row->Doc.Has(policy.DOC); });
    const Rate* latest = BonusRates::Latest(rates);
    return latest ? latest->Rate : Money();
}

Money TDMPlan::CalcAccruedBonus(const BenefitArgs& args, QDate bonusDate) const
{
    const tariff::InsurancePlan& plan = Row();
    if (!plan.WithProfit || GetBonusCalcDate(args) > bonusDate) return {};
    const Bonus& rule = traits.bonus;
    const QDate start = rule.band == Bonus::FromVesting ? GetVestingDate(args) : args.DOC.addYears(rule.startsAfter);
    int months = std::max(0, WholeMonths(start, bonusDate));
    // The last years earn nothing: a term of 20 with 5 such years stops at 180 months.
    if (rule.stopsBeforeEnd) months = std::min(months, 12 * (args.Term - rule.stopsBeforeEnd));
    const int years = months / 12, rest = months % 12;

    // On death the term is measured to the end of the policy, else to the as-on date. This matters
    // only for the band from vesting.
    const int term = BonusTerm(args, args.OnDeath ? args.DOC.addYears(args.Term) : args.AsOnDate);
    RateWatch declaredRates;
    const BonusRates rates(plan.BonusType, term, args.SumAssured, start);

    // Years without a declared rate take the one of the illustration or the one entered, else the latest declared.
    const Rate* latest = rates.Latest();
    // Declared rates are used for the whole years only if the bonus started before this day. With
    // no company row it is taken as three months after the latest valuation.
    QDate declaredUpTo = VestedUpTo();
    if (!declaredUpTo.isValid() && latest) declaredUpTo = latest->ValuationOn.addMonths(3);
    const Money assumed = GetIllustrationRate(args);
    if (assumed != 0 && start.addYears(1) > Today()) declaredRates.lacks = false;    // None is declared yet for a new policy.
    Money future = assumed;
    if (assumed == 0 && latest && args.IllustrationBasis == Assumptions::Declared)
        future = traits.switches.FAccruedBonusRule ? GetBonusRate(args) : latest->Rate;    // The plan's own rate may be 0.
    const QDate premiumsEnd = args.DOC.addYears(args.PremiumPayingTerm);

    Money total;
    for (int year = 0; year < years; ++year) {
        // Year 0 is the calendar year of the start, as OfYear counts. A declared rate ends the
        // search for this year, so neither the assumed rate nor the yearly increase touches it.
        if (const Rate* declared = start < declaredUpTo ? rates.OfYear(year) : nullptr) {
            total += declared->Rate;
            continue;
        }
        const bool afterPremiums = traits.switches.FAccruedBonusRule && args.DOC.addYears(year) >= premiumsEnd;
        // The increase grows with the number of the year: 45 with an increase of 1 gives 48 in
        // year 3. A falling rate stops at 0.
        total += std::max(Money(), (afterPremiums ? args.BonusRateAfterPPT : future) + args.BonusIncreaseRate * year);
    }
    // The months after the last whole year count only at a declared rate; without one they earn
    // nothing, even where the whole years took an assumed rate.
    if (const Rate* declared = rest ? rates.OfYear(years) : nullptr) total += declared->Rate / 12 * rest;
    if (assumed == 0 || start < declaredUpTo) total += rates.Revisionary(bonusDate);
    // The total is in ‰ of the sum: 40 and 42 for two years and 5 months of 48 make 102, or 20,400
    // on 200,000.
    return RoundAmount(Money::MulDiv(total, args.SumAssured, 1000));
}

// Gives the day up to which the bonus has vested. An invalid date means that nothing has, and
// callers must test for it.
QDate TDMPlan::BonusVestedTo(const BenefitArgs& args) const
{
    const Bonus& rule = traits.bonus;
    const Timeline t(args, traits);
    const QDate anniversary = args.DOC.addYears(t.yearsPaidFor);
    if (rule.band != Bonus::FromVesting && !rule.vestsAfter) {
        const bool isEarly = rule.vestsByYearsPaid && t.yearsPaidFor < YearsToVest(args.DOC, args.AsOnDate);
        // Two tests can apply: the policy must have run long enough and, where the plan says so,
        // premiums must have been paid for as many years.
        if (isEarly || !IsBonusVested(args.DOC, args.AsOnDate)) return {};
        const bool isPaidOut = args.AsOnDate >= t.maturity.addYears(-rule.stopsBeforeEnd);    // Then it waits for no declaration.
        // LastVested can fall before the commencement if the last declaration is older than the
        // policy. The later of the two keeps the period from running backwards.
        return isPaidOut ? anniversary : std::max(LastVested(args.DOC, t.yearsPaidFor, args.AsOnDate), args.DOC);
    }
    // Where the bonus starts late, no declaration is waited for, and the months after the anniversary have vested, too, if a rate is declared
    // for their year.
    const QDate start = rule.band == Bonus::FromVesting ? GetVestingDate(args) : args.DOC.addYears(rule.startsAfter);
    if (rule.band == Bonus::FromVesting ? args.AsOnDate < start : t.yearsPaidFor < rule.vestsAfter) return {};
    const QDate paidTo = std::min(t.fup, args.AsOnDate);
    const bool isDeclared = BonusRates(Row().BonusType, BonusTerm(args, args.AsOnDate), args.SumAssured, start).OfYear(CompletedYears(start, paidTo));
    // With premiums paid to 7 months after the tenth anniversary, this gives commencement plus 127
    // months if a rate is declared for that year, else the tenth anniversary.
    return (t.owesMore || args.AsOnDate < t.fup) && isDeclared ? args.DOC.addMonths(WholeMonths(args.DOC, paidTo)) : anniversary;
}

Money TDMPlan::CalcVestedBonus(const BenefitArgs& args) const
{
    const QDate date = Row().WithProfit ? BonusVestedTo(args) : QDate();
    return date.isValid() ? CalcAccruedBonus(args, date) : Money();
}

Money TDMPlan::GetInterimBonusRate(const BenefitArgs& args) const
{
    if (args.IllustrationBasis != Assumptions::Declared) return GetIllustrationRate(args);
    Money rate;
    // Only rows open to new policies count, those whose range ends in 9999. There is no break, so
    // the last match wins.
    for (const Rate& row : Rows<Rate>(Row().BonusType, 0))
        if (row.Doc.to.year() == 9999 && row.Term.Has(args.Term) && row.SumAssured.Has(args.SumAssured)) rate = row.Rate;
    return rate;
}

Money TDMPlan::CalcInterimBonus(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    const Money sum = args.SumAssured;
    // While fewer years are paid than the bonus waits for, the policy earns guaranteed additions
    // alone.
    const bool additionsOnly = t.yearsPaid < traits.bonus.startsAfter;
    if (additionsOnly || !IsBonusVested(args.DOC, args.AsOnDate)) {
        // Elsewhere the additions themselves count the months of the running year, or all of it.
        if (traits.additions.lastYear != Additions::NotCounted || (!additionsOnly && Row().GuranteedAddition <= 0)) return {};
        const int months = std::max(0, WholeMonths(args.DOC, t.fup)) % 12;
        // Rate times months over 12,000 turns a yearly ‰ into a share of the sum: 50 for 7 months
        // on 100,000 gives 2,916.67 before rounding.
        return RoundAmount(Money::MulDiv(Money::FromText(GetGuaranteedAdditionText(args.Term)) * months, sum, 12'000));
    }

    if (args.AsOnDate < GetBonusCalcDate(args)) return {};    // The risk of a child hasn't begun.

    // It begins where the vested bonus ends, but not in the years without bonus.
    const Money rate = GetInterimBonusRate(args);
    const QDate vested = BonusVestedTo(args), start = args.DOC.addYears(traits.bonus.startsAfter),
                from = std::max(vested.isValid() ? vested : args.DOC.addYears(t.yearsPaidFor), start);
    // For 4 months at 45 on 100,000 this is 400 × 45 / 12 = 1,500.
    if (t.fup > from) return RoundAmount(sum * WholeMonths(from, t.fup) / 1000 * rate / 12);
    // No paid month lies beyond the vested part. If all premiums are paid, a whole year's interim
    // rate is given instead, 4,500 on 100,000 at 45.
    return t.fup == t.premiumsEnd && t.fup <= args.AsOnDate ? RoundAmount(Money::MulDiv(sum, rate, 1000)) : Money();
}

// Reads the years in force from args.Years, which the caller must set first, as CalcDeathAdditions
// does. On the 4 percent basis neither branch sets a rate, so the result is 0.
Money TDMPlan::CalcFinalAdditionalBonus(const BenefitArgs& args) const
{
    const QString type = Row().FinalAdditionalBonusType;
    if (!traits.bonus.final || type.isEmpty()) return {};
    Money rate;
    if (args.IllustrationBasis == Assumptions::At8Percent) rate = Answer(traits.finalBonusAt8, {.yearsInForce = args.Years});
    if (args.IllustrationBasis == Assumptions::Declared)
        for (const auto& row : Rows<tariff::FinalAdditionalBonus>(type))
            if (row.PremiumPaid.Has(args.Years) && row.SumAssured.Has(args.SumAssured)) {
                rate = row.Rate;
                break;
            }
    return RoundAmount(Money::MulDiv(std::max(rate, Money()), args.SumAssured, 1000));
}

QString TDMPlan::GetGuaranteedAdditionText(int term) const
{
    return traits.additions.text.empty() ? Row().GuranteedAddition.ToText() : Answer(traits.additions.text, {.term = term});
}

// The months that earn guaranteed additions, up to a date or what follows from the premiums paid.
int TDMPlan::AdditionMonths(const BenefitArgs& args, QDate upTo) const
{
    const Additions& rule = traits.additions;
    // Single months earn only in plans that count by months, and not for compound additions or
    // where interim bonus is switched off. Otherwise the count below is in whole years.
    const bool byMonths = rule.lastYear == Additions::ByMonths && rule.form != Additions::Compound && !args.NoInterimBonus;
    const QDate maturity = args.DOC.addYears(args.Term), premiumsEnd = args.DOC.addYears(args.PremiumPayingTerm);
    QDate end = upTo;
    // A plan may count to the as-on date, or to the earlier of it and upTo until the premiums end.
    // Otherwise upTo stands, and goes on to the years in full, at most to maturity, once a plan
    // for the full term has all its premiums.
    if (rule.until == Additions::AsOnDate || (rule.until == Additions::Earlier && upTo >= premiumsEnd))
        end = args.AsOnDate;
    else if (rule.until == Additions::Earlier)
        end = std::min(upTo, args.AsOnDate);
    else if (upTo >= premiumsEnd && premiumsEnd <= args.AsOnDate && traits.forFullTerm)
        end = std::min(maturity, args.DOC.addYears(YearsInFull(args)));
    if (!byMonths) end = std::min(end, args.AsOnDate);

    int months = std::max(0, WholeMonths(args.DOC, end));
    const int rest = months % 12;
    if (!byMonths) months -= rest;
    // If a begun year counts in full, 63 months were cut to 60 above and become 72 here.
    if (rule.lastYear == Additions::Always || (rule.lastYear == Additions::Begun && rest)) months += 12;
    // The cap comes last, so that the added year can't exceed the term or the plan's own limit.
    return std::min(months, 12 * std::min(args.Term, rule.mostYears));
}

Money TDMPlan::CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const
{
    const Additions& rule = traits.additions;
    const tariff::InsurancePlan& plan = Row();
    const bool byPlanRow = rule.form == Additions::PlanRow;
    if (byPlanRow && ((plan.WithProfit && !rule.withProfitToo) || plan.GuranteedAddition <= 0)) return {};

    // In illustrations of plans with profit the rate is that of the bonus.
    const Money planRate = args.IllustrationBasis == Assumptions::Declared || plan.WithProfit ? plan.GuranteedAddition : GetIllustrationRate(args);
    const Money sum = rule.dividedBy == 1 ? args.SumAssured : RoundAmount(args.SumAssured / rule.dividedBy);
    Facts facts = FactsOf(args, 0);
    Money grown = sum, shares;    // shares: ‰, a month each
    // One pass for each policy year; the last may hold fewer than 12 months, but not for compound
    // additions, whose months come in whole years.
    for (int left = AdditionMonths(args, upTo); left > 0; left -= 12) {
        ++facts.policyYear;
        const Money percent = Answer(rule.percent, facts);
        grown += Percent(grown, percent);
        // Percent times 10 is ‰. 15 months at 50 collect 600 + 150 = 750, and 750 × 100,000 /
        // 12,000 = 6,250.
        shares += (byPlanRow ? planRate : percent * 10) * std::min(left, 12);
    }
    // Compound growth of 5 percent over two years takes 100,000 to 110,250, of which 10,250 is the
    // addition. Only this form is rounded here.
    return rule.form == Additions::Compound ? RoundAmount(grown - sum) : Money::MulDiv(shares, sum, 12'000);
}

bool KeepsBonus(const TDMPlan& plan, const BenefitArgs& args)
{
    const Timeline t(args, plan.traits);
    if (args.AsOnDate > t.maturity && plan.GetExtendedCoverYears(args) > 0) return false;    // It was paid at maturity, or has become the pension.
    // What earns no bonus in its last years pays it out with its first benefit. Who had stopped paying by then gets neither, and keeps the bonus.
    if (plan.traits.bonus.stopsBeforeEnd && plan.CalcSurvivalBenefit(args) > 0) return false;
    if (t.status != "L" && t.status != "R") return true;
    BenefitArgs bare = args;
    // The accident cover is taken out first, since it alone could make the cover differ from 0 and
    // so keep a bonus that has gone.
    bare.AccidentAmount = 0;
    // Before a lapsed pension vests, death gives back its premiums alone.
    return plan.CalcPaidUpValue(bare) != 0 || (!plan.IsAnnuity() && CalcCoverInAll(plan, bare) != 0);
}

Money CalcEarned(const TDMPlan& plan, const BenefitArgs& args)
{
    if (!KeepsBonus(plan, args)) return {};
    return plan.CalcVestedBonus(args) + plan.CalcGuaranteedAddition(args, std::min(PaidTo(args), args.AsOnDate));
}

}
