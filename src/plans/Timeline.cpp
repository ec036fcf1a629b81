/*
 * Works out where a policy stands on its as-on date. The constructor settles the status first,
 * because the paid-to date depends on it, and then counts the years that bonus and death rules
 * use. SettledAtEnd builds two such timelines, one on the given date and one at maturity, to
 * decide whether the premiums count as paid to their end.
 */
#include "plans/Timeline.h"
#include "plans/Status.h"
#include "platform/data/Dates.h"

namespace plans {

// An anniversary itself has not begun the next year: exactly three years after commencement gives
// 3, a day later 4. Dates before commencement give 0.
int BegunYears(QDate doc, QDate date)
{
    const int years = WholeYears(doc, date);
    return years < 0 ? 0 : years + (doc.addYears(years) < date);
}

int YearsInFull(const BenefitArgs& args) { return args.OnDeath ? CompletedYears(args.DOC, args.AsOnDate) + 1 : BegunYears(args.DOC, args.AsOnDate); }

BenefitArgs SettledAtEnd(BenefitArgs args, const PlanTraits& traits)
{
    const Timeline t(args, traits);
    BenefitArgs atEnd = args;
    atEnd.AsOnDate = t.maturity;
    // The status is taken at maturity, since on a later date the same policy may no longer count
    // as in force. Policies without a term are left as they are, for their maturity would be
    // commencement itself.
    if (args.Term && args.AsOnDate >= t.maturity && Timeline(atEnd, traits).IsInForce()) args.FUP = t.premiumsEnd;
    return args;
}

Timeline::Timeline(const TPolicyDetail& policy, const PlanTraits& traits)
{
    const QDate doc = policy.DOC, asOn = policy.AsOnDate;
    const auto completed = [&](QDate date) { return CompletedYears(doc, date); };
    const auto paidFor = [&](QDate date) { return completed(OnFullDay(doc, date)); };
    premiumsEnd = doc.addYears(policy.PremiumPayingTerm);
    maturity = doc.addYears(policy.Term);
    // What a pension was when it vested it stays: no premium can be paid any more.
    const bool vests = traits.vesting.form == Vesting::EndOfTerm;
    status = GetPolicyStatus(traits, {.Mode = policy.Mode,
                                      .Term = policy.Term,
                                      .PremiumPayingTerm = policy.PremiumPayingTerm,
                                      .DOC = doc,
                                      .FUP = policy.FUP,
                                      .HolderBirthDate = policy.HolderBirthDate,
                                      .AsOnDate = vests ? std::min(asOn, maturity) : asOn});
    fup = PaidTo(policy);
    paidTo = status == "F" || status == "M" ? premiumsEnd : fup;
    owesMore = premiumsEnd > paidTo;
    years = completed(asOn);
    months = GetMonthsBetween(false, doc, asOn);
    yearsPaid = paidFor(fup);
    yearsCovered = ModeOf(policy.Mode) == P ? years : yearsPaid;
    factorDate = premiumsEnd > fup ? fup : asOn;

    if (owesMore) {
        bonusYears = paidFor(paidTo);
        // Premiums paid ahead don't count before their time: paid for 5 years, a policy has 3
        // after three years and 5 after eight.
        yearsPaidFor = asOn < paidTo ? completed(asOn) : paidFor(paidTo);
        deathYears = BegunYears(doc, std::max(asOn, paidTo));
    } else if (traits.forFullTerm) {
        bonusYears = policy.Term;
        yearsPaidFor = std::min(years, policy.Term);
        deathYears = years + 1;
    } else {
        bonusYears = deathYears = policy.PremiumPayingTerm;
        yearsPaidFor = std::min(years, policy.PremiumPayingTerm);
    }
}

}
