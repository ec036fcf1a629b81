/*
 * Defines five plans on or for a child's life, most of them paying in stages around the end of his
 * studies. Each has a builder that starts from a shared base and overwrites traits, and a class
 * where data alone can't express the benefit. The classes hand their traits to the common plan,
 * override single calculations and call back into it for the rest. Several calculations work on a
 * copy of the arguments with a changed date, sum or birth date, so the caller's policy stays as it
 * was.
 */
#include "plans/modules/children/Children.h"
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/RecentRules.h"
#include "plans/premium/RiderYears.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

// Pays while the child studies; the risk begins some years after entry.
PlanTraits ForStudies(int planNo)
{
    // The four payouts make up 20 + 20 + 30 + 30 = 100 % of the sum, which is why maturity pays 0
    // % of it and only the additions and loyalty are left for the last day.
    PlanTraits t = Traditional(planNo);
    // A child who enters at 3 is covered from 7, one who enters at 8 from 10. The two rows meet:
    // entry at 4 and entry at 5 both give 7.
    t.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 10}}, {.years = 2}}};
    t.vesting = {.form = Vesting::AtAge, .age = 18, .onBirthday = true};
    t.periodicPayouts = true;
    t.payouts = {{Payout::ChildsAge, 18, 20}, {Payout::ChildsAge, 20, 20}, {Payout::ChildsAge, 22, 30}, {Payout::ChildsAge, 24, 30}};
    t.maturity = {.percent = 0, .parts = WithAdditions | WithLoyalty, .onlyThatDay = true};
    t.death.parts = WithAdditions | WithLoyalty;
    t.death.lapsed = Death::SurrenderValue;
    t.paidUp.lessBenefits = true;
    // This replaces the whole record, so the two settings below have to come after it.
    t.gsv = ByPhases();
    t.gsv.interim = false;
    t.gsv.benefits = 100;
    t.ForRider(premiumWaiver, [&](RiderRow& r) { r.ratePlan = planNo; });
    return t;
}

PlanTraits Plan113()
{
    PlanTraits t = ForStudies(113);
    t.standing.waitsForRisk = true;
    t.leftOutOf = ReadyReckoners | SummarisedReckoners;
    t.sumChecks = {{1, Of::SumAssured, Is::Below, {25'000}}};
    t.yearsFromRisk = true;
    t.death.loyaltyYears = Death::Begun;
    return t;
}

PlanTraits Plan159()
{
    PlanTraits t = ForStudies(159);
    t.modeRebate = LowModeRebate();
    t.sumRebate = {{{.sum = {2'00'000, Most}}, -1}};
    // The number that opens a row is the message for a sum that fails it. Together the rows allow
    // multiples of 25,000 from 1,00,000 to 25,00,000.
    t.sumChecks = {
        {114, Of::SumAssured, Is::NotMultiple, {25'000}}, {42, Of::SumAssured, Is::Below, {1'00'000}}, {59, Of::SumAssured, Is::Above, {25'00'000}}};
    t.sumChoices = "100000,200000";
    t.backdating = Backdating::LessOne;
    t.ForRider(termRider, [](RiderRow& r) {    // on the proposer's life, until the child is 18
        r.ratePlan = 159;
        r.ifPlanOffers = false;
        r.exact = true;
        // A fifth of the basic sum reaches the ceiling of 1,00,000 at a basic sum of 5,00,000;
        // beyond that the ceiling holds.
        r.ofBasic = 20;
        r.most = 1'00'000;
        r.least = r.leastBasic = 0;
        r.tooLarge = r.aboveBasic = 106;
        r.step = 1;
        r.counted = {};
        r.youngest = 0;
        r.oldest = {{{}, INT_MAX}};
        r.offeredTerm = years::Until<18>;
        r.offeredPpt = [](const RiderYears& y) { return y.policyPpt; };
        // A child of 6 needs a rider term of exactly 12 years; a shorter or longer one gets
        // message 85.
        r.checkTerm = [](const RiderYears& y) { return y.term == 18 - y.age ? 0 : 85; };
    });
    return t;
}

// The policy of a child who has this age when the term ends. The insurer pays by that; the birth date in the book may have been put right since.
// The birthday is the day before the anniversary, as one on 29 February would come too late in other years.
BenefitArgs EndingAtAge(int age, const BenefitArgs& args)
{
    BenefitArgs policy = args;
    // With commencement on 10 June 2010, a term of 20 and an age of 25, the birth date becomes 9
    // June 2005, so the child is 25 when the term ends on 10 June 2030.
    policy.HolderBirthDate = args.DOC.addYears(args.Term - age).addDays(-1);
    return policy;
}

// Shared by plans 113 and 159, which differ here only in the interest that payouts bear. Each
// derived class supplies that through Growth, and the special surrender value calls it once for
// each payout received.
class StudiesPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

    // With the child taken as 26 at the end of the term, he turns 18, 20, 22 and 24 eight, six,
    // four and two years before it, and the payouts follow from that.
    Money CalcMaturityValue(const BenefitArgs& args) const override { return TDMPlan::CalcMaturityValue(EndingAtAge(26, args)); }
    // What was paid out is taken off with its interest.
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        if (args.AsOnDate < GetBonusCalcDate(args)) return {};
        const Timeline t(args, traits);
        // The paid-up value is taken before payouts because the loop below deducts them with
        // interest; a value already reduced by them would count them twice. Rounding comes before
        // the deduction, so moving it would change results.
        Money value = RoundAmount(Percent(PaidUpBeforePayouts(args), GetSpecialSurrenderFactor(args, t.factorDate)));
        for (const Flow& payout : PayoutsReceived(args)) value -= payout.Amount.ToDouble() * Growth(payout.Date, args.AsOnDate);
        // Payouts with their interest can outgrow the value, and the policyholder then owes
        // nothing.
        return std::max(value, Money());
    }

protected:
    virtual double Growth(QDate from, QDate to) const = 0;    // of a rupee that was paid out
};

class TDMPlan159 : public StudiesPlan {
public:
    TDMPlan159() : StudiesPlan(Plan159()) {}

    // The Term Rider is priced by the proposer's nearest birthday.
    Money CalcRiderPremium(const TPolicyDetail& policy, const TRider& rider, Working& working) const override
    {
        if (rider.RiderInternalNo != termRider) return TDMPlan::CalcRiderPremium(policy, rider, working);
        const int age = GetAgeOnDate(true, policy.ProposerBirthDate, policy.DOC);
        const auto rows = Rows<tariff::RiderPremium>(159, termRider, age, rider.RiderTerm, rider.RiderPremiumPayingTerm);
        // The tariff may hold several rows for the same age and terms, so the one in use on the
        // day of commencement is picked.
        const auto found = std::ranges::find_if(rows, [&](const auto& row) { return row.Applicable.Has(policy.DOC); });
        // An age of 0 counts as unknown. Like a missing tariff row it gives no premium, not an
        // error.
        if (!age || found == rows.end()) return {};
        TPolicyDetail covered = policy;
        // The copy carries the rider's sum so that the rebate for large sums goes by the rider and
        // not by the basic policy.
        const Money sum = covered.SumAssured = rider.RiderSumAssured;
        // Rates are per 1,000 of the sum: a net rate of 3 on 1,00,000 makes 300 a year, or 150 for
        // each of two instalments.
        const Money annual = Money::MulDiv(found->Rate + GetSARebate(covered, found->Rate), sum, 1'000);
        // The lower bound of 1 keeps the division valid for a mode without yearly instalments.
        const Money premium = annual / std::max(GetInstalmentsInYears(policy.Mode, 1), 1);
        working.Add("Term Rider (", rider.RiderTerm, ", ", rider.RiderPremiumPayingTerm, ", ", sum, ") : ", Fixed{found->Rate, 3}, " * ", sum, " = ",
                    Fixed{annual});
        working.Add(" Term Rider As per mode : ", Fixed{premium});
        return premium;
    }

protected:
    // 5 % for every 180 days, compounded, with part periods counted: after 360 days a rupee has
    // grown to 1.05 squared, or 1.1025.
    double Growth(QDate from, QDate to) const override { return std::pow(1.05, from.daysTo(to) / 180.0); }
};

class TDMPlan113 : public StudiesPlan {
public:
    TDMPlan113() : StudiesPlan(Plan113()) {}

    // Additions have a value only where premiums were paid until the risk began, and none after a single one.
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        BenefitArgs counted = args;
        // If premiums stopped before the bonus date, the first unpaid premium and the day of
        // valuation both move back to the day paid to, so the timeline and the additions are
        // worked out as if the policy had been valued then.
        if (const QDate paidTo = std::min(PaidTo(args), args.AsOnDate); paidTo < GetBonusCalcDate(args)) counted.FUP = counted.AsOnDate = paidTo;
        const Timeline t(counted, traits);
        const Money additions = args.PremiumPayingTerm < 2 ? Money() : CalcCashValueOfBonus(counted, t);
        // Payouts go by the real date in args, not by the copy, since they were received whatever
        // happened to the premiums. The result doesn't fall below zero.
        return std::max(RoundAmount(CalcGuaranteedPremiums(counted, t) + additions - CalcSurvivalBenefit(args)), Money());
    }
    // The Term Rider is a fifth of the sum on the proposer's life, until the child is 18.
    Money CalcRiderPremium(const TPolicyDetail& policy, const TRider& rider, Working& working) const override
    {
        if (rider.RiderInternalNo != termRider) return TDMPlan::CalcRiderPremium(policy, rider, working);
        // Two ages on two bases: the proposer's nearest birthday selects the rate, while the
        // child's age sets the term. A child of 6 gives a term of 12.
        const int age = GetAgeOnDate(true, policy.ProposerBirthDate, policy.DOC), term = 18 - GetAgeOnDate(false, policy.HolderBirthDate, policy.DOC);
        const auto rows = Rows<tariff::TermRider>(113, term);
        const auto found = std::ranges::find_if(rows, [&](const auto& row) { return row.Age.Has(age); });
        if (!age || found == rows.end()) return {};
        TPolicyDetail covered = policy;
        // Has to be set before the rebate is looked up, as that goes by the sum on the copy. A
        // policy for 5,00,000 has a rider sum of 1,00,000.
        covered.SumAssured = Percent(policy.SumAssured, 20);
        const Money rate = found->TermRiderRate, rebate = CalcModeRebate(policy.Mode, rate) + GetSARebate(covered, rate);
        return Money::MulDiv(rate + rebate, covered.SumAssured, 1'000) / std::max(GetInstalmentsInYears(policy.Mode, 1), 1);
    }

protected:
    // 6 % for every six months, compounded over completed months only: nine months give 1.06 to
    // the power 1.5, about 1.091, and odd days add nothing.
    double Growth(QDate from, QDate to) const override { return std::pow(1.06, WholeMonths(from, to) / 6.0); }
};

// On the proposer's life for a child: a tenth of the sum assured is paid every year after his death.
PlanTraits Plan807()
{
    PlanTraits t = Traditional(807);
    t.switches.FOffersClassExtra = t.switches.FNeedsDependantAge = true;
    t.backdating = Backdating::LessOne;
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.loyaltyNotes = {"IDS_33"};
    t.loyalty.illustrated = false;
    t.childEndAge = {18, 25};
    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}};
    // The ranges overlap, so rows run from the narrow case to the wide one: mode P ahead of the
    // rest and the larger sum ahead of the smaller. A sum of 3,00,000 gets 4 off in mode P and 2
    // off in others.
    t.sumRebate = {{{.modes = P, .sum = {5'00'000, Most}}, -6},
                   {{.modes = P, .sum = {2'00'000, Most}}, -4},
                   {{.sum = {5'00'000, Most}}, -3},
                   {{.sum = {2'00'000, Most}}, -2}};
    t.accidentRate = {{{.ppt = {2, INT_MAX}}, 0.5}};
    t.accident.modes = Regular;
    t.benefitSum.percent = 175;
    t.maturity = {.parts = WithLoyalty, .rounded = true};
    t.death.parts = WithAccident;
    t.payoutList = ListTraits::IncomeAfterDeath;
    // Mode P acquires a value once a year has gone, without a count of years paid; other modes
    // need three years' premiums.
    t.acquired = {{{.modes = P}, {0, 1}}, {{}, {3, 0}}};
    t.gsv.form = GuaranteedValue::ShareOfPremiums;
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    t.gsv.pricedAnew = true;
    return t;
}

// The child's policy ends when he is 25; the proposer may have its premiums waived on his death.
PlanTraits EndsAt25(int planNo)
{
    // Common base of plans 832 and 834, which add their own payouts, maturity share and checks on
    // the sum.
    PlanTraits t = From2014(planNo);
    t.periodicPayouts = true;
    t.illustration = ListTraits::NoRows;
    t.accident.ceiling = 50'00'000;
    t.riskStart = RiskAfterTwoYears();
    t.vesting = {.form = Vesting::AtAge, .age = 18, .onBirthday = true};
    // Assigning the whole record sets fields that aren't named back to their defaults, so
    // bonusOnlyWhilePaid can only be set after it.
    t.death = {
        .timesAnnual = 10, .planFactor = Death::Unused, .parts = WithBonus | WithFinalBonus, .lapsed = Death::ProRata, .reduced = Death::ProRata};
    t.death.bonusOnlyWhilePaid = true;
    t.paidUp.lessBenefits = t.paidUp.rounded = true;
    t.gsv.benefits = 100;
    t.loan.percentInArrears = {{{}, 85}};
    WaivesPremiums(t, 832, years::WaivedWhilePaying<0, 12>);
    return t;
}

PlanTraits Plan832()
{
    PlanTraits t = EndsAt25(832);
    t.switches.FAllowsSBPostpone = true;
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    // Three payouts of 20 % make 60 %, and the 40 % at maturity below completes the sum.
    for (const int age : {18, 20, 22}) t.payouts.push_back({Payout::ChildsYear, age, 20});
    t.maturity = {.percent = 40, .parts = WithBonus | WithFinalBonus};
    return t;
}

// A payout may be taken some years later, with interest.
class TDMPlan832 : public TDMPlan {
public:
    TDMPlan832() : TDMPlan(Plan832()) {}

    // Two dates matter for a postponed payout. On its original date it suppresses what would fall
    // due, and on the day it is taken it is added with interest. On other days the usual maturity
    // value stands.
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        Money value;
        bool postponed = false;
        for (const TSBPostpone& payout : args.SBPostpones) {
            // Entries with no delay are ordinary payouts and are left to the usual calculation.
            if (payout.YearsLater <= 0) continue;
            postponed |= payout.Date == args.AsOnDate;
            // Counted from commencement, as all anniversaries are: one on 29 February follows one on the 28th.
            if (TakenOn(args, payout) == args.AsOnDate) value += WithInterest(args, payout);
        }
        return RoundAmount(postponed ? value : value + CalcDue(args));
    }
    // What was put off is paid with the last payment, if that comes first.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override { return TDMPlan::CalcDeathClaimValue(args) + PutOff(args); }
    Money CalcSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        return TDMPlan::CalcSurrenderValue(args, working) + PutOff(args);
    }

private:
    // Names the base class on purpose: the override above would see the payout as postponed and
    // leave it out, and WithInterest would have nothing to add interest to.
    Money CalcDue(const BenefitArgs& args) const { return TDMPlan::CalcMaturityValue(EndingAtAge(25, args)); }
    // A payout of policy year 10 that is put off by 2 years is taken on the 12th anniversary.
    static QDate TakenOn(const BenefitArgs& args, const TSBPostpone& payout) { return args.DOC.addYears(payout.Year + payout.YearsLater); }

    Money WithInterest(const BenefitArgs& args, const TSBPostpone& payout) const
    {
        BenefitArgs then = args;
        // Moves the copy to the original payout date to learn what fell due then; interest runs
        // from that day to the real date of valuation.
        then.AsOnDate = payout.Date;
        return AddMonthlyInterest(CalcDue(then), payout.Date, args.AsOnDate);
    }

    Money PutOff(const BenefitArgs& args) const
    {
        Money value;
        // Counts a payout from the day it fell due until the day before it is taken. On that day
        // CalcMaturityValue pays it, so including it here would pay it twice.
        for (const TSBPostpone& payout : args.SBPostpones)
            if (payout.Date <= args.AsOnDate && args.AsOnDate < TakenOn(args, payout)) value += WithInterest(args, payout);
        return RoundAmount(value);
    }
};

PlanTraits Plan834()
{
    PlanTraits t = EndsAt25(834);
    // Sums above 1,00,000 go in steps of 10,000, others in steps of 5,000: 95,000 passes and
    // 1,05,000 doesn't.
    t.sumChecks = {{98, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}},
                   {287, Of::SumAssured, Is::NotMultiple, {10'000}, {.sum = {Above(1'00'000), Most}}},
                   {287, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.policyChecks.push_back({.lines = {{270, Of::DaysOld, Is::Below, {90}}}});
    t.death.sumPercent = t.benefitSum.percent = 125;
    // Two years' premiums are enough when the paying term is at most 9, otherwise three are
    // needed. The least years of the paid-up value below repeat this split, so both have to change
    // together.
    t.acquired = {{{.ppt = {0, 9}}, {.yearsPaid = 2, .yearsGone = 0, .beforeMaturity = false}},
                  {{}, {.yearsPaid = 3, .yearsGone = 0, .beforeMaturity = false}}};
    t.paidUp.leastValues = false;
    t.paidUp.leastYears = {{{.ppt = {0, 9}}, 2}, {{}, 3}};
    t.options = {{"Option 1 - No Survival Benefit", 1},
                 {"Option 2 - 5% of SA every year for 5 years", 2},
                 {"Option 3 - 10% of SA every year for 5 years", 3},
                 {"Option 4 - 15% of SA every year for 5 years", 4}};
    t.defaultOption = 4;
    t.firstOptionPaysLate = true;
    t.maturity = {.percent = 0, .parts = WithBonus | WithFinalBonus};    // the share of the sum follows the option
    t.extraTable = ListTraits::OptionsCompared;
    return t;
}

// The option chosen says how much of the sum is paid from the age of 20 to 24; the rest follows at 25.
class TDMPlan834 : public TDMPlan {
public:
    TDMPlan834() : TDMPlan(Plan834()) {}

    Money GetBasicPremiumRate(const TPolicyDetail& policy, int age, int fromYear) const override
    {
        // ‰ of options 2 to 4, by the age at entry.
        static const double rates[][3] = {{45.8, 46.8, 47.8},    {48.1, 49.2, 50.3},   {50.8, 52.05, 53.25}, {53.9, 55.3, 56.65},
                                          {57.5, 59, 60.55},     {61.6, 63.35, 65.05}, {65.5, 67.4, 69.3},   {71.25, 73.4, 75.5},
                                          {78, 80.4, 82.75},     {85.9, 88.55, 91.25}, {95.4, 98.5, 101.55}, {102.9, 106.3, 109.7},
                                          {116.65, 120.6, 124.6}};
        const int option = Option(policy);
        if (option == 1) return TDMPlan::GetBasicPremiumRate(policy, age, fromYear);
        // The row is the age at entry, 0 to 12, and the column the option less 2: age 3 with
        // option 4 gives 56.65. Option 0 or a higher age gives no rate.
        return option && age <= 12 ? Money(rates[age][option - 2]) : Money();
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // Once premiums have failed, the staged income stops and the common rules decide.
        if (!t.IsInForce()) return TDMPlan::CalcMaturityValue(args);
        // Options 1 to 4 give 0, 5, 10 and 15 % a year. Option 0 would give a negative share and
        // is held at 0.
        const Money yearly = Percent(args.SumAssured, 5 * std::max(Option(args) - 1, 0));
        // Option 3 on 2,00,000 pays 20,000 in each of five years, then the remaining 1,00,000 at
        // the end, with the bonus that the common calculation adds. That calculation brings no
        // share of the sum, as the trait is 0 %.
        if (t.years == args.Term) return RoundAmount(args.SumAssured - yearly * 5) + TDMPlan::CalcMaturityValue(args);
        return years::Within(args.Term - t.years, 1, 5) ? RoundAmount(yearly) : Money();
    }

private:
    static int Option(const TPolicyDetail& policy)    // 1 to 4; 0: none of them
    {
        const int option = int(policy.SurvivalBenefitOption.ToDouble());
        // A choice outside 1 to 4 becomes 0, which has no premium rate but pays out as option 1
        // does.
        return years::Within(option, 1, 4) ? option : 0;
    }
};
}

Modules ChildrenPlans()
{
    // Plan 807 needs no class, as its traits say all there is to say.
    return {{113, New<TDMPlan113>}, {159, New<TDMPlan159>}, {807, Data<Plan807>}, {832, New<TDMPlan832>}, {834, New<TDMPlan834>}};
}

}
