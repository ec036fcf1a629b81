/*
 * Finds what a policy pays in life, at the end of its term and on earlier due dates, and adds up
 * what has been paid so far. CalcMaturityValue values a single day: it decides whether that day is
 * the end or a payout, then how the policy's status cuts the amount. PayoutsReceived calls it for
 * past anniversaries, and it calls back through CalcSurvivalBenefit and CalcPaidUpValue to take
 * those payouts off. This circle ends because the maturity itself isn't among the payouts and a
 * paid-up payout is valued as of the day before.
 */
#include "core/Amounts.h"
#include "plans/Plan.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "platform/data/Dates.h"

namespace plans {

// The payout due on the as-on date, before the end.
const Payout* TDMPlan::DuePayout(const BenefitArgs& args, const Timeline& t) const
{
    const bool anniversary = t.years > 0 && args.DOC.addYears(t.years) == args.AsOnDate;
    const int age = GetAgeOnDate(false, args.HolderBirthDate, args.AsOnDate);
    // The first payout that fits is returned, so the order in the plan's list matters.
    for (const Payout& payout : traits.payouts) {
        bool due = false;
        switch (payout.clock) {
        case Payout::MonthsFromStart: due = t.months == payout.at; break;
        // With a term of 20, a payout set 24 months before the end falls in month 216.
        case Payout::MonthsBeforeEnd: due = t.months == 12 * args.Term - payout.at; break;
        case Payout::ChildsAge: due = anniversary && age == payout.at; break;
        case Payout::ChildsYear: due = age == payout.at; break;
        case Payout::OddAnniversaries: due = anniversary && t.years >= payout.at && t.years % 2 != 0; break;
        }
        if (due && payout.term.Has(args.Term) && t.months < 12 * args.Term) return &payout;
    }
    return nullptr;
}

Money TDMPlan::CalcMaturityValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    // Plans without earlier payouts give their maturity value as long as the completed years equal
    // the term, unless onlyThatMonth is set; the others need the month count to be exactly 12
    // times the term.
    const bool isEnd = args.Term && (traits.payouts.empty() && !traits.maturity.onlyThatMonth ? t.years == args.Term : t.months == 12 * args.Term);
    const Payout* payout = isEnd ? nullptr : DuePayout(args, t);
    if (isEnd ? traits.maturity.onlyThatDay && args.AsOnDate != t.maturity : !payout) return {};

    const Maturity& maturity = traits.maturity;
    if (isEnd && !maturity.onlyTerms.empty() && !std::ranges::count(maturity.onlyTerms, args.Term)) return {};
    BenefitArgs paid = args;
    paid.FUP = t.paidTo;
    // The parts added below read this copy, whose Years leave out unpaid ones unless the plan
    // counts them too.
    paid.Years = (maturity.unpaidYearsToo ? t.years : t.bonusYears) - YearsBeforeRisk(args);
    const WhenPaidUp& rule = traits.whenPaidUp;
    WhenPaidUp::Pay pay = WhenPaidUp::Full;
    if (t.status == "L")
        pay = isEnd ? rule.lapsedAtEnd : rule.lapsed;
    else if (!t.IsInForce())
        pay = isEnd ? rule.reducedAtEnd : rule.reduced;
    // Status E replaces the choice made above where the plan has a rule for it, and otherwise
    // keeps it.
    if (t.status == "E") pay = (isEnd ? rule.extendedAtEnd : rule.extended).value_or(pay);
    if (pay == WhenPaidUp::Nothing) return {};
    if (pay == WhenPaidUp::PaidUpValue) {
        // On the day itself PayoutsReceived could ask for this same payout again, without end.
        if (payout) paid.AsOnDate = args.AsOnDate.addDays(-1);    // Afterwards it is taken off.
        return CalcPaidUpValue(paid);
    }

    const Money sum = maturity.of == Maturity::MaturitySum ? CalcMaturitySA(args, args.SumAssured) : args.SumAssured;
    if (payout) {
        const Money full = Percent(sum, payout->percent);
        return RoundAmount(pay == WhenPaidUp::Full ? full : PaidShare(args, full));
    }

    // PremiumsOfTerm counts to the end of the paying term, whatever was paid; the others stop at
    // paidTo.
    const Money premiums = CountPremiums(args, maturity.of == Maturity::PremiumsOfTerm ? t.premiumsEnd : t.paidTo);
    const Money* share = Find(maturity.percentOfTerm, FactsOf(args, 0));
    const bool inFull = maturity.of == Maturity::Premiums || maturity.of == Maturity::PremiumsOfTerm;
    const auto instalment = [&] {
        RateWatch rates;
        const Money byTariff = CalcPremiumWithWorking(args);
        if (byTariff > 0) return byTariff;
        if (args.Premium > 0) rates.lacks = false;    // What the policy pays is as good.
        return args.Premium;
    };
    Money value = inFull                                   ? SumOfFirst(args, premiums, instalment(), true)
                  : maturity.of == Maturity::BasicPremiums ? SumOfFirst(args, premiums, CalcBasicInstalment(args))
                                                           : RoundAmount(Percent(sum, share ? *share : maturity.percent));
    if (maturity.parts & WithBonus) value += CalcVestedBonus(paid);
    if (maturity.parts & WithAdditions) value += CalcGuaranteedAddition(paid, t.paidTo);
    if (maturity.parts & WithFinalBonus) value += CalcFinalAdditionalBonus(paid);
    if (maturity.parts & WithLoyalty) value += CalcLoyaltyAddition(paid);
    if (maturity.lessPayouts) value = std::max(value - CalcSurvivalBenefit(paid), Money());
    return maturity.rounded ? RoundAmount(value) : value;
}

// Before the end, up to the as-on date; each as the policy stood on its day.
std::vector<Flow> TDMPlan::PayoutsReceived(const BenefitArgs& args) const
{
    std::vector<Flow> payouts;
    if (IsAnnuity() || (!traits.periodicPayouts && traits.payouts.empty())) return payouts;
    BenefitArgs then = args;
    then.SBPostpones.clear();    // What fell due counts, whenever it is drawn.
    // Asking once a year counts a payout that stays due for a whole year of age just once. Without
    // a term, the as-on date ends the loop.
    for (int year = 1; !args.Term || year < args.Term; ++year) {
        then.AsOnDate = args.DOC.addYears(year);
        if (then.AsOnDate > args.AsOnDate) break;
        if (const Money amount = CalcMaturityValue(then); amount > 0) payouts.push_back({then.AsOnDate, amount});
    }
    return payouts;
}

Money TDMPlan::CalcSurvivalBenefit(const BenefitArgs& args) const
{
    Money total;
    for (const Flow& payout : PayoutsReceived(args)) total += payout.Amount;
    return total;
}

std::set<int> TDMPlan::FillSurvivalBenefitMonths(const TPolicyDetail& policy) const
{
    const auto fits = [](int rows, int own) { return rows == 0 || rows == own; };    // Rows of 0 hold for every policy.
    // Rows without a term of their own can reach past the policy's end: for 15 years, month 180
    // and later ones are dropped.
    const auto endsBefore = [&](const auto& row) { return row.Term == 0 && policy.Term && row.Month >= 12 * policy.Term; };
    std::set<int> months;
    for (const auto& row : Rows<tariff::SurvivalBenefit>(traits.planNo))
        if (!endsBefore(row) && fits(row.Term, policy.Term) && fits(row.PremiumPayingTerm, policy.PremiumPayingTerm)) months.insert(row.Month);
    return months;
}

}
