/*
 * Sets up a plan on a child's life that pays out in four stages, and changes the calculations that
 * its traits can't express. The payouts are found by running the plan's own maturity calculation
 * on each anniversary; their sum feeds the guaranteed surrender value, and their dates feed the
 * special one. The rider on the proposer's life is priced with the proposer's birth date in place
 * of the child's.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/RiderYears.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "platform/data/Dates.h"
#include <cmath>

namespace plans {
namespace {

// The life insured is a child, the proposer a parent.
PlanTraits Plan159()
{
    PlanTraits t = Traditional(159);
    t.modeRebate = LowModeRebate();
    t.sumRebate = {{{.sum = {2'00'000, Most}}, -1}};
    t.sumChecks = {
        {114, Of::SumAssured, Is::NotMultiple, {25'000}}, {42, Of::SumAssured, Is::Below, {1'00'000}}, {59, Of::SumAssured, Is::Above, {25'00'000}}};
    t.sumChoices = "100000,200000";
    t.backdating = Backdating::LessOne;

    // A child of up to 4 is covered from the age of 7, one of 5 to 10 after two years. The
    // surrender rules depend on this start.
    t.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 10}}, {.years = 2}}};
    t.vesting = {.form = Vesting::AtAge, .age = 18, .onBirthday = true};
    t.periodicPayouts = true;
    t.payouts = {{Payout::ChildsAge, 18, 20}, {Payout::ChildsAge, 20, 20}, {Payout::ChildsAge, 22, 30}, {Payout::ChildsAge, 24, 30}};
    // The four payouts come to 20 + 20 + 30 + 30 = 100 % of the sum, so nothing of it is left for
    // maturity but additions and loyalty.
    t.maturity = {.percent = 0, .parts = WithAdditions | WithLoyalty};
    t.death.parts = WithAdditions | WithLoyalty;
    t.death.lapsed = Death::SurrenderValue;
    t.gsv = {.form = GuaranteedValue::TwoPhases,
             .percent = {{{}, 30}},
             .single = {{{}, 90}},
             .beforeRisk = {{{}, 90}},
             .interim = false,
             .benefits = 100,
             .lines = GuaranteedValue::NoLines};

    t.ForRider(1, [](RiderRow& r) {    // on the proposer's life, until the child is 18
        r.ratePlan = 159;
        r.anyPpt = Never;
        r.ifPlanOffers = false;
        r.quietWithoutRate = r.exact = true;
        r.sumRebate = {{{.sum = {2'00'000, Most}}, -1}};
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
        // At age 6 only a term of 12 passes; any other returns 85.
        r.checkTerm = [](const RiderYears& y) { return y.term == 18 - y.age ? 0 : 85; };
    });
    t.ForRider(2, [](RiderRow& r) { r.ratePlan = 159; });
    return t;
}

class TDMPlan159 : public TDMPlan {
public:
    TDMPlan159() : TDMPlan(Plan159()) {}

    Money CalcSurvivalBenefit(const BenefitArgs& args) const override
    {
        Money total;
        for (const Flow& payout : Payouts(args)) total += payout.Amount;
        return total;
    }
    // What was paid out is taken off with its interest.
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        if (args.AsOnDate < GetBonusCalcDate(args)) return {};
        const Timeline t(args, traits);
        Money value = RoundAmount(Percent(CalcPaidUpValue(args), GetSpecialSurrenderFactor(args, t.factorDate)));
        // Interest is 5 % for every 180 days: a payout of 20,000 made 360 days ago takes off
        // 20,000 * 1.1025 = 22,050.
        for (const Flow& payout : Payouts(args)) value -= payout.Amount.ToDouble() * std::pow(1.05, payout.Date.daysTo(args.AsOnDate) / 180.0);
        return std::max(value, Money());
    }
    Money CalcRiderPremium(const TPolicyDetail& policy, const TRider& rider, Working& working) const override
    {
        if (rider.RiderInternalNo != 1) return TDMPlan::CalcRiderPremium(policy, rider, working);
        TRider onProposer = rider;
        onProposer.HolderBirthDate = policy.ProposerBirthDate;
        // Without the proposer's birth date there is no age to price by, so the premium is zero.
        return policy.ProposerBirthDate.isValid() ? TDMPlan::CalcRiderPremium(policy, onProposer, working) : Money();
    }

private:
    // Up to the as-on date, as long as premiums were paid.
    std::vector<Flow> Payouts(const BenefitArgs& args) const
    {
        std::vector<Flow> payouts;
        BenefitArgs then = args;
        // The year of maturity is left out, since what is paid then isn't a survival benefit.
        for (int year = 0, years = Timeline(args, traits).payoutYears; year <= years && year < args.Term; ++year) {
            // Each anniversary is valued as if premiums were paid exactly up to it; payoutYears
            // already limits how far that holds.
            then.AsOnDate = then.FUP = DateAddYears(year, args.DOC);
            if (const Money amount = CalcMaturityValue(then); amount > 0) payouts.push_back({then.AsOnDate, amount});
        }
        return payouts;
    }
};
}

Modules ChildrenPlans() { return {{159, New<TDMPlan159>}}; }

}
