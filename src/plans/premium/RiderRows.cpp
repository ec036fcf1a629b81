/*
 * Fills one RiderRow for each rider that plans share: its limits, rebates, message numbers and the
 * functions for its years. Functions that offer years return a number of years, those that check
 * them return 0 or a message number. Several rows start as a copy of another and change what
 * differs, so an edit to CriticalIllness also reaches NewCriticalIllness, FemaleIllness,
 * IllnessWaiver and, through FemaleIllness, CongenitalDisability.
 */
#include "plans/premium/RiderYears.h"

namespace plans {
namespace {

using namespace years;

const QDate November2003(2003, 11, 1);    // new rules for the Term Rider

bool PaysShorter(const RiderYears& y) { return y.term > y.ppt; }

int CheckIllnessTerm(const RiderYears& y)
{
    // A regular rider that pays for fewer years than it runs has only three terms: 20 years with
    // 15 of premiums pass, 18 with 15 give 82. What passes must still match the policy in term or
    // premium years, or it gets 84.
    const bool allowed = !IsRegular(y)     ? Within(y.term, 5, 35)
                         : !PaysShorter(y) ? Within(y.term, 10, 35)
                                           : y.term == 15 || y.term == 20 || y.term == 25;
    return allowed ? CheckFitsPolicy(y) : 82;
}

// The same, and also three years beyond its own premiums.
int CheckTermRiderTerm(const RiderYears& y)
{
    // Lets 18 years with 15 of premiums through, which CheckIllnessTerm would refuse with 82.
    const bool endsThreeYearsLater = IsRegular(y) && PaysShorter(y) && y.term == y.ppt + 3;
    return endsThreeYearsLater ? CheckFitsPolicy(y) : CheckIllnessTerm(y);
}

int CheckNewTermRiderTerm(const RiderYears& y)
{
    // Seven years pass with seven premiums or a single one, but not with five premiums.
    const int least = y.term == y.ppt || y.ppt == 1 ? 5 : 10;
    return Within(y.term, least, 35) ? CheckFitsPolicy(y) : 82;
}

int CheckNewIllnessTerm(const RiderYears& y)
{
    // A rider with both years equal to the policy's passes whatever their length; the range is for
    // the others.
    const int least = y.policyPpt == y.policyTerm ? 5 : 10;
    return (y.term == y.policyTerm && y.ppt == y.policyPpt) || Within(y.term, least, 35) ? 0 : 297;
}
int CheckNewIllnessPpt(const RiderYears& y)
{
    const bool allowed = y.policyPpt == y.policyTerm ? Within(y.term, 5, 35) : Within(y.ppt, 5, y.term - 1);
    return y.ppt == y.policyPpt || allowed ? 0 : 298;
}
// A policy of 40 years that pays throughout is offered 35, one of 20 years with 15 premiums is
// offered 15.
int OfferedNewIllnessPpt(const RiderYears& y) { return std::min(y.policyPpt == y.policyTerm ? 35 : y.policyTerm - 1, y.policyPpt); }

int CheckIllnessWaiverPpt(const RiderYears& y) { return y.policyPpt <= 1 ? 87 : CheckPptFits(y); }

RiderRow TermRider()
{
    RiderRow r;
    // TermRider and OldTermRider have the same number, so only their dates tell FindRider which
    // one applies.
    r.doc = Since(November2003);
    r.anyPpt = {{}, November2003};
    r.offeredTerm = WholeTerm<60>;
    r.offeredPpt = WholePpt<60>;
    r.checkTerm = CheckTermRiderTerm;
    r.checkPpt = CheckPptFits;
    return r;
}

RiderRow OldTermRider()
{
    RiderRow r = TermRider();
    r.doc = Before(November2003);
    r.ofBasic = 200;
    r.aboveBasic = 37;
    r.step = 10'000;
    r.notMultiple = 46;
    // At age 45 a policy that runs and pays for 20 years gets 15 here, where WholeTerm would offer
    // none.
    r.offeredTerm = CutTerm<60>;
    r.offeredPpt = CutPpt<60>;
    r.checkTerm = CheckUntil60<1>;
    return r;
}

RiderRow NewTermRider()
{
    RiderRow r;
    r.no = newTermRider;
    r.ratePlan = 814;
    r.planModeRebate = r.rebateInRate = true;
    // Cover under either term rider uses up the same maximum.
    r.counted = {termRider, newTermRider};
    r.step = 5'000;
    r.notMultiple = 281;
    r.oldest = {{{}, 60}};
    r.tooOld = 280;
    r.offeredTerm = WholeTerm<75>;
    r.offeredPpt = WholePpt<75>;
    r.checkTerm = CheckNewTermRiderTerm;
    r.checkPpt = CheckPptFits;
    return r;
}

RiderRow CriticalIllness()
{
    RiderRow r;
    r.no = criticalIllness;
    r.ifPlanOffers = false;
    r.title = "Critical Illness (";
    r.instalmentTitle = " Critical Illness Rider As per mode : ";
    r.ratePlan = 0;
    r.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}, {{.modes = M}, 5}};
    // Unlike the mode rebate, which is a percentage of the rate, these are added to the rate
    // itself: a sum of 1'50'000 saves 0.25 on each thousand, 37.50 a year.
    r.sumRebate = {{{.modes = P, .sum = {2'00'000, Most}}, -0.5}, {{.modes = P, .sum = {1'00'000, Most}}, -0.25}};
    r.counted = {criticalIllness};
    // Cover then looks for the holder of the policy instead of the rider's, and GetRiderMaxSA does
    // not cut the sum to a step.
    r.byPolicy = true;
    r.least = r.leastBasic = 50'000;
    r.most = 5'00'000;
    r.step = 10'000;
    r.tooSmall = 71;
    r.tooLarge = 88;
    r.basicTooSmall = 75;
    r.aboveBasic = 73;
    r.notMultiple = 74;
    r.tooYoung = 76;
    r.tooOld = 77;
    r.offeredTerm = WholeTerm<60>;
    r.offeredPpt = WholePpt<60>;
    r.checkTerm = CheckIllnessTerm;
    r.checkPpt = CheckPptFits;
    return r;
}

RiderRow NewCriticalIllness()
{
    RiderRow r = CriticalIllness();
    r.no = newCriticalIllness;
    r.ratePlan = 814;
    r.femaleRate = r.planModeRebate = true;
    // CalcRiderPremium reads sumRebate even when the mode rebate is the plan's, so the copied one
    // has to be emptied.
    r.modeRebate = r.sumRebate = {};
    r.counted = {newCriticalIllness};
    r.byPolicy = false;
    r.closed = "MLRSC";
    r.least = 1'00'000;
    r.most = 25'00'000;
    // Without a step of its own the rider takes the plan's, see RiderStep.
    r.leastBasic = r.step = 0;
    r.tooSmall = 299;
    r.tooLarge = 300;
    r.aboveBasic = 0;
    r.notMultiple = 301;
    r.oldest = {{{}, 65}};
    r.tooYoung = r.tooOld = 122;
    r.offeredTerm = WholeTerm<75>;
    r.offeredPpt = OfferedNewIllnessPpt;
    r.checkTerm = CheckNewIllnessTerm;
    r.checkPpt = CheckNewIllnessPpt;
    return r;
}

RiderRow FemaleIllness()
{
    RiderRow r = CriticalIllness();
    r.no = femaleIllness;
    r.title = "Female Critical Illness (FCI) (";
    r.instalmentTitle = " FCI Rider Premium As per mode : ";
    r.ratePlan = 160;
    r.quietWithoutRate = true;
    r.modeRebate = r.sumRebate = {};
    r.counted = {femaleIllness};
    r.least = r.leastBasic = 0;
    r.most = 2'00'000;
    // The sum must be the share of the basic sum, capped at most. If that share is 3'00'000, only
    // 2'00'000 passes.
    r.exact = true;
    r.tooLarge = 90;
    r.aboveBasic = 89;
    r.notMultiple = 0;
    r.byPlanAge = true;
    r.tooOld = 53;
    r.offeredTerm = [](const RiderYears& y) { return y.policyTerm; };
    r.offeredPpt = [](const RiderYears& y) { return y.policyPpt; };
    r.checkTerm = [](const RiderYears& y) { return y.term == 15 || y.term == 20 ? 0 : 84; };
    r.checkPpt = [](const RiderYears& y) { return y.ppt == 15 || y.ppt == 20 ? 0 : 84; };
    return r;
}

RiderRow CongenitalDisability()
{
    RiderRow r = FemaleIllness();
    r.no = congenitalDisability;
    r.title = "Congenital Disability Benefit (CDB) (";
    r.instalmentTitle = "CDB Premium As per mode : ";
    // A fixed rate needs no tariff row: 2'00'000 cost 500 a year before rebates.
    r.rate = {{{}, 2.5}};
    r.counted = {congenitalDisability};
    r.most = 5'00'000;
    r.tooLarge = 172;
    r.step = 5'000;
    r.notMultiple = 111;
    r.oldest = {{{}, 34}};
    r.offeredTerm = r.offeredPpt = Until<41>;
    // At the oldest age, 34, this leaves seven years.
    r.checkTerm = [](const RiderYears& y) { return y.term == 41 - y.age ? 0 : 91; };
    r.checkPpt = [](const RiderYears& y) { return y.ppt == 41 - y.age ? 0 : 91; };
    return r;
}

RiderRow AccidentBenefit()
{
    RiderRow r;
    r.no = accidentRider;
    r.ifPlanOffers = false;
    r.title = "Accident Benefit Rider (";
    r.instalmentTitle = " Accident Benefit Rider As per mode : ";
    r.rate = {{{}, 0.5}};
    r.counted = {accidentRider};
    r.countsAccident = true;
    r.least = 25'000;
    r.most = 50'00'000;
    r.leastBasic = 0;
    r.step = 5'000;
    r.tooSmall = 1;
    r.tooLarge = 34;
    r.aboveBasic = 0;
    // Moves the limit set by other policies out of tooLarge, so that CheckRiderSA reports it under
    // a number of its own.
    r.aboveAllowed = 238;
    r.notMultiple = 111;
    r.tooYoung = 76;
    r.tooOld = 77;
    r.offeredTerm = CutTerm<60, 35>;
    r.offeredPpt = CutPpt<60, 35>;
    // With 0 instead of 1 a life that has reached 60 exactly is refused too, with 48.
    r.checkTerm = CheckUntil60<0>;
    r.checkPpt = CheckPptIsTerm;
    return r;
}

RiderRow PremiumWaiver()
{
    RiderRow r;
    r.no = premiumWaiver;
    r.kind = RiderRow::PremiumWaiver;
    r.ifPlanOffers = false;
    r.title = "PWB (";
    r.instalmentTitle = "PWB Premium as per mode : ";
    r.ratePlan = 0;
    r.offeredTerm = r.offeredPpt = WaivedUntil<18>;
    r.checkTerm = r.checkPpt = CheckWaivedUntil<18>;
    return r;
}

RiderRow IllnessWaiver()
{
    RiderRow r = CriticalIllness();
    r.no = illnessWaiver;
    // Turns the rate into a percentage of the waived premium. CheckRiderSA passes this kind, so
    // ValidateRider itself reports tooSmall for a sum that is not positive.
    r.kind = RiderRow::IllnessWaiver;
    r.title = "CI PWB (";
    r.instalmentTitle = " CI PWB Rider As per mode : ";
    r.tooSmall = 86;
    r.quietWithoutRate = true;
    r.modeRebate = r.sumRebate = {};
    r.checkPpt = CheckIllnessWaiverPpt;
    return r;
}
}

std::vector<RiderRow> CommonRiders()
{
    return {TermRider(),     OldTermRider(),         NewTermRider(),    PremiumWaiver(), CriticalIllness(),
            FemaleIllness(), CongenitalDisability(), AccidentBenefit(), IllnessWaiver(), NewCriticalIllness()};
}

}
