/*
 * Refits an offered line after a birth date in it has changed. FitToAge keeps a copy of the line
 * as it was and then settles terms, sum, accident cover, bonus rates, dated payouts, waivers and
 * other riders in this order, each step working on what the earlier ones left in the same line.
 * The copy, put back to the former ages by AtFormerAge, shows which figures were mere defaults
 * then. At the end line and copy are compared, and the user hears of a loss through ask.
 */
#include "lines/AnotherAge.h"
#include "core/Codes.h"
#include "core/LookUps.h"
#include "lines/Offers.h"
#include "lines/Price.h"
#include "lines/Riders.h"
#include "lines/options/AdvanceInstalments.h"
#include "platform/system/Ask.h"

namespace lines {
namespace {

constexpr auto noLongerAllowed = "The plan no longer allows all that was chosen. Please check riders and options.";

// Typed years are tried first, then those in the line, and last the fallback. The term must be
// settled before the paying term and the mode, because their lists are asked for with the new term
// in the line.
void FitTerms(PlanLine& line, const TypedTerms& typed)
{
    // No list at all lets any number of years pass, while an empty list lets none pass.
    const auto isOffered = [](const Allowed& terms, int years) { return !terms || std::ranges::count(*terms, years); };
    if (typed.term && isOffered(AllowedTerms(line), typed.term)) line.Term = typed.term;
    if (const Allowed terms = AllowedTerms(line); !isOffered(terms, line.Term)) {
        // An empty list leaves here too, so front() below has an element to take.
        if (terms->size() != 1) return;    // Paying term and mode go with the term that has still to be chosen.
        line.Term = terms->front();
    }
    if (typed.payingTerm && isOffered(AllowedPayingTerms(line), typed.payingTerm)) line.PremiumPayingTerm = typed.payingTerm;
    // With term 15, paying term 20 and a list of 10 and 15 the paying term becomes 15. If the list
    // has several figures and the term is not among them, the old paying term stays.
    if (const Allowed terms = AllowedPayingTerms(line); !isOffered(terms, line.PremiumPayingTerm)) {
        if (isOffered(terms, line.Term))
            line.PremiumPayingTerm = line.Term;    // Most are paid to the end.
        else if (terms->size() == 1)
            line.PremiumPayingTerm = terms->front();
    }
    const Codes modes = AllowedModes(line, codes::longModes);
    if (!IsOffered(modes, line.Mode) && modes.size() == 1) line.Mode = modes[0].second.toString();
}

// The accident cover that stays. Lines that came later got theirs beside it, so where they have used up the limit, they don't count against it.
Money KeptAccident(PlanLine line, const PlanLine& before, const BirthDates& former)
{
    // The line is a copy, so the caller's list of cover in hand is not touched by clearing it
    // here. A cover above its limit at the former age shows that lines added later have used that
    // limit up.
    if (before.AccidentAmount > AccidentLimit(AtFormerAge(before, former))) line.AccidentInHand.clear();
    // This can only cut: a cover of 500,000 under a limit of 300,000 becomes 300,000, and a higher
    // limit does not raise it.
    return std::min(before.AccidentAmount, AccidentLimit(line));
}

// Only rates that are not the declared ones were chosen.
void FitBonus(PlanLine& line, const PlanLine& before, const BirthDates& former)
{
    // If 45 was declared at the former age and 42 is now, a line with 45 goes to 42, but a line
    // with 50 keeps its 50. Both declared sets are needed, since the old one alone tells whether a
    // rate was chosen.
    plans::BenefitArgs declared = AtFormerAge(before, former);
    SetBonusRates(declared);
    SetBonusRates(line);
    for (const auto rate : {&plans::BenefitArgs::BonusRate, &plans::BenefitArgs::BonusRateAfterPPT})
        if (before.*rate != declared.*rate) line.*rate = before.*rate;
}

// Where the term ends at a fixed age, survival benefits fall due at fixed ages, too.
void FitPlanned(PlanLine& line, const PlanLine& before)
{
    // If the term falls from 20 to 18 years, this is -2, and a payout of year 10 moves to year 8,
    // with its date counted anew from the commencement.
    const int later = line.Term - before.Term;
    if (later != 0 && !line.SBPostpones.empty()) {
        const std::set<int> months = line.Plan()->FillSurvivalBenefitMonths(line);
        for (plans::TSBPostpone& payout : line.SBPostpones) {
            payout.Year += later;
            payout.Date = line.DOC.addYears(payout.Year);
        }
        // A moved payout survives only if the plan pays in that policy year under the new term.
        // Year 8 needs a month from 96 to 107 in the set.
        std::erase_if(line.SBPostpones, [&](const plans::TSBPostpone& payout) {
            return std::ranges::none_of(months, [&](int month) { return month / 12 == payout.Year; });
        });
    }
    const bool isPaidOtherwise = line.PremiumPayingTerm != before.PremiumPayingTerm || line.Mode != before.Mode;
    if (isPaidOtherwise && !line.AdvanceInstallment.isEmpty())
        line.AdvanceInstallment = AdvanceInstalments(*line.Plan(), line, line.AdvanceInstallment).List();
    // A flow on the very day when the term ends is already too late. Only a shorter term can bring
    // this about, hence the test below.
    const auto isTooLate = [&](const plans::Flow& flow) { return flow.Date >= line.DOC.addYears(line.Term); };
    if (later < 0)
        for (auto* flows : {&line.TopUps, &line.Withdrawals}) std::erase_if(*flows, isTooLate);
}

// Riders are matched by rider and life and compared by sum, the other lists by their length.
// Waivers are left out, since RenewWaivers gives them a new sum and speaks for itself when one
// goes.
bool HasLess(const PlanLine& line, const PlanLine& before)
{
    const auto isCut = [&](const plans::TRider& rider) {
        return std::ranges::any_of(before.Riders, [&](const plans::TRider& chosen) {
            return chosen.RiderInternalNo == rider.RiderInternalNo && chosen.HolderInternalNo == rider.HolderInternalNo &&
                   rider.RiderSumAssured < chosen.RiderSumAssured && !IsWaiver(rider.RiderInternalNo);
        });
    };
    return std::ranges::any_of(line.Riders, isCut) || line.SBPostpones.size() < before.SBPostpones.size() ||
           line.TopUps.size() < before.TopUps.size() || line.Withdrawals.size() < before.Withdrawals.size();
}
}

void RenewWaivers(PlanLine& line)
{
    // The loop runs over a copy because waivers may be erased from the line's own list on the way.
    // For the same reason the place is looked up anew in each round.
    const std::vector<plans::TRider> before = line.Riders;
    for (const plans::TRider& waiver : before) {
        const int life = waiver.HolderInternalNo, no = waiver.RiderInternalNo;
        if (!IsWaiver(no)) continue;
        const auto renewed = LargestRider(line, life, no);
        const auto place = std::ranges::find_if(line.Riders, [&](const auto& r) { return r.HolderInternalNo == life && r.RiderInternalNo == no; });
        if (renewed) {
            *place = *renewed;
            continue;
        }
        // The old waiver goes first, so that the plan judges the line without it. The first reason
        // that the plan gives is told, or the general words if it gives none.
        line.Riders.erase(place);
        const plans::Messages why = line.Plan()->ValidateRider(line, MostOfRider(line, life, no));
        ask->Say(why.empty() ? QString(noLongerAllowed) : GetUnderwritingRemark(why[0]));
    }
}

// Works on its own copy and leaves the caller's line alone. One person may be holder, proposer and
// member at once, so his date is put back in each place; people not in the map keep the date they
// have.
PlanLine AtFormerAge(PlanLine line, const BirthDates& former)
{
    const auto giveBack = [&](int person, QDate& birthDate) {
        if (const auto born = former.find(person); born != former.end()) birthDate = born->second;
    };
    giveBack(line.HolderInternalNo, line.HolderBirthDate);
    giveBack(line.JointHolderInternalNo, line.JointHolderBirthDate);
    giveBack(line.ProposerInternalNo, line.ProposerBirthDate);
    for (plans::TRider& rider : line.Riders) giveBack(rider.HolderInternalNo, rider.HolderBirthDate);
    for (plans::THolderDetail& member : line.Members) giveBack(member.HolderInternalNo, member.BirthDate);
    return line;
}

void FitToAge(PlanLine& line, const BirthDates& former, bool keepsAccidentCover, const TypedTerms& typed)
{
    const PlanLine before = line;
    FitTerms(line, typed);
    // The sum is set to itself so that what hangs on it follows the new terms. The kept accident
    // cover has to be put in after this, and without keepsAccidentCover the outcome of SetSum
    // stands.
    SetSum(line, line.SumAssured);
    if (keepsAccidentCover) line.AccidentAmount = KeptAccident(line, before, former);
    FitBonus(line, before, former);
    FitPlanned(line, before);
    RenewWaivers(line);
    CutRiders(line);
    if (HasLess(line, before)) ask->Say(noLongerAllowed);
}

}
