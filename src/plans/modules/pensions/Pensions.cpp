/*
 * Describes seven pensions and gives three of them a class for amounts the tables can't express.
 * Plans 61, 96, 122 and 145 start from Deferred, 136 from the bare annuity table, and 1221 and
 * 1222 from a copy of 122. The classes override how the price builds up, what it is at vesting or
 * what death pays, and PensionPlans joins numbers, tables and classes. Plan 122 takes part of its
 * price from 1221, so the rates of 1221 affect both.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/pensions/PensionRules.h"
#include "plans/pensions/AnnuityPlan.h"
#include "plans/premium/RiderYears.h"
#include "platform/data/Dates.h"

// Premiums build up a price, which buys an annuity at the vesting age. Those with profit stand in BonusPensions.cpp.
namespace plans {
namespace {

PlanTraits Deferred(int planNo)
{
    PlanTraits t = Annuity(planNo);
    t.bonus.final = false;
    t.accident.ceiling = 0;
    t.priceBackAlone = true;
    return t;
}

PlanTraits Plan61()
{
    PlanTraits t = Deferred(61);
    t.switches.FAnnuityRatesByAge = false;
    t.modeRebate = {{{.modes = Y}, -1.5}};
    t.terms = {{Offer::PriceRows}};
    t.annuityChecks = {{40, Of::Annuity, Is::Below, {250}}};
    t.incentive = {};
    // The option numbers lie five apart, so SureFrom, which counts by one, can't build this table.
    t.guaranteedYears = {{{.annuityOption = 73}, 5}, {{.annuityOption = 78}, 10}, {{.annuityOption = 83}, 15}, {{.annuityOption = 88}, 20}};
    t.guaranteedFromFirst = false;
    t.surrender = ValueTraits::NoValue;
    t.gsv.form = GuaranteedValue::None;
    // Death pays nothing, neither before vesting nor after.
    t.insured = true;
    t.death = {.sumPercent = 0, .parts = 0, .lapsed = Death::Nothing, .reduced = Death::Nothing};
    t.priceBack = {};
    return t;
}

PlanTraits Plan96()
{
    PlanTraits t = Deferred(96);
    t.ppts = {{Offer::SingleIfMode}, {Offer::PolicyTerm, -1}};
    return t;
}

// The three designs of Jeevan Suraksha: a monthly pension, a quarter of the price in cash.
PlanTraits Plan122()
{
    PlanTraits t = Deferred(122);
    t.pricePlan = 1221;
    t.loyaltyNotes = {"IDS_29"};
    t.loyaltyRateNote = false;
    t.modeChecks = {{31, Of::Premium, Is::Below, {5'000}, {.modes = P}}, {30, Of::AnnualPremium, Is::Below, {1'800}, {.modes = Regular}}};
    // The age limits come first and the deferment rows are added to them: 5 to 35 years for
    // regular policies, and for single ones an upper limit of 30 with no lower one in this table.
    t.pensionAge = BetweenVestingAges();
    const QString regular = "Min Premium Paying term must be between 5 - 35 Years";
    t.pensionAge.push_back({regular, Of::Deferment, Is::Below, {5}, {.modes = Regular}});
    t.pensionAge.push_back({regular, Of::Deferment, Is::Above, {35}, {.modes = Regular}});
    t.pensionAge.push_back({"Under Single Premium Policy Maximum Deferment Period is 30 Yrs", Of::Deferment, Is::Above, {30}, {.modes = P}});
    t.annuityModes = M;
    t.commutation = 25;
    t.guaranteedYears = SureFrom(8, 3);
    t.priceBack = {6, 12, 24, 30};
    t.priceBackToAge = INT_MAX;
    t.gsv.form = GuaranteedValue::PremiumsOnly;
    t.gsv.single = {{{.policyYear = {4, 6}}, 80}, {{}, 90}};
    return t;
}

class TDMPlan122 : public TdmAnnuityPlan {
public:
    TDMPlan122() : TdmAnnuityPlan(Plan122()) {}
    Money CalcVestedAmount(const BenefitArgs& args) const override { return PurchasePrice(args); }
    // A rate by age, and what plan 1221 charges for the price on top.
    Money GetCashOptionRate(const TPolicyDetail& policy, int age, Money amount, bool isPremium) const override
    {
        // Rows are read by the years from this age to vesting, then picked by age, and the row's
        // rate goes into RateOfBand together with the 1221 part. If the row is missing, the result
        // is zero even where 1221 has a rate, and the miss is reported so that half a rate doesn't
        // pass for a whole one.
        for (const auto& row : Rows<tariff::AnnuityCashOption>(traits.planNo, QString("Y"), VestingAgeOf(policy) - age))
            if (row.Age == age) return RateOfBand(policy, age, amount, isPremium, row.Rate);
        if (RateOfBand(policy, age, amount, isPremium) > 0) RateWatch::Miss();    // What 1221 charges is no price by itself.
        return {};
    }

protected:
    // The first four years build up fifths of what five would.
    Money CalcPriceSoFar(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (t.status == "L" || t.status == "R") return CalcPaidUpValue(args);
        const int years = t.deathYears;
        // The price is worked out as for at least five years and cut down in years 2 to 4 while
        // the term is still running: if PriceAfter gives 50,000 after 3 of 20 years, the result is
        // 30,000. At the end of a term of four years nothing is cut.
        const Money price = PriceAfter(args, years, std::max(years, 5));
        return years > 1 && years < std::min(5, args.Term) ? RoundAmount(price * years / 5) : price;
    }
};

PlanTraits Plan1221()
{
    PlanTraits t = Sister(Plan122(), 1221);
    t.loyaltyNotes = {"IDS_31"};
    t.guaranteedYears = SureFrom(14, 3);
    t.priceBack = {18};
    t.gsv.percent = {{{}, 90}};
    return t;
}

// Death before vesting returns the premiums, from the fifth year on with interest.
class TDMPlan1221 : public TdmAnnuityPlan {
public:
    TDMPlan1221() : TdmAnnuityPlan(Plan1221()) {}
    Money CalcVestedAmount(const BenefitArgs& args) const override { return PurchasePrice(args); }

protected:
    Money CalcPriceSoFar(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (t.status == "L" || t.status == "R") return CalcPaidUpValue(args);
        // Completed years decide: no interest up to 3, 8 % for 4 to 6 and 9 % from 7 on. The one
        // rate applies to all the premiums, back to the first.
        const Money rate = t.years < 4 ? 0 : t.years < 7 ? 8 : 9;
        Money total;
        // With interest, all instalments that fell due count, whether or not they were paid.
        const bool allDue = rate > 0 && ModeOf(args.Mode) != P;
        const Money count = allDue ? GetDueInstalmentCount(args.Mode, args.DOC, args.AsOnDate) : CountPremiums(args, t.paidTo);
        for (const Flow& premium : FirstPremiums(args, count, args.Premium)) {
            // Keeps a premium dated after the as-on date from earning negative interest.
            const int months = std::max(0, WholeMonths(premium.Date, args.AsOnDate));
            // Simple interest by whole months, where 1,200 is 12 months times 100 %. A premium of
            // 1,000 held for 30 months at 8 % earns 1,000 * 30 * 8 / 1,200 = 200.
            const Money interest = Money::MulDiv(premium.Amount * months, rate, 1'200);
            total += premium.Amount + (ModeOf(args.Mode) == P ? interest : RoundAmount(interest));
        }
        return total;
    }
};

PlanTraits Plan1222()
{
    PlanTraits t = Sister(Plan122(), 1222);
    // The copy of 122 would still take its price from 1221, so the plan names itself here.
    t.pricePlan = 1222;
    t.priceKey.entryAge = true;
    t.modeRebate = Traditional(1222).modeRebate;
    t.sumRebate = {{{.modes = Regular, .sum = {50'00'000, Most}}, -5},
                   {{.modes = Regular, .sum = {20'00'000, Most}}, -4},
                   {{.modes = Regular, .sum = {5'00'000, Most}}, -3},
                   {{.modes = Regular, .sum = {2'50'000, Most}}, -2},
                   {{.modes = Regular, .sum = {1'00'000, Most}}, -1}};
    t.modeChecks = {{31, Of::Premium, Is::Below, {5'000}, {.modes = P}}, {32, Of::AnnualPremium, Is::Below, {2'400}, {.modes = Regular}}};
    t.loyaltyNotes = {"IDS_34"};
    t.guaranteedYears = SureFrom(20, 3);
    t.priceBack = {6, 12, 24};
    t.priceBackAlone = false;
    t.insured = true;
    t.death.parts = WithBonus | WithAdditions | WithFinalBonus | WithLoyalty | WithAccident;
    // Replaces the whole guaranteed value, so the premiums-only form and the single premium table
    // of 122 go with it.
    t.gsv = Traditional(1222).gsv;
    return t;
}

// Death after vesting returns the cash option with the loyalty addition, under the options that return it at all.
class TDMPlan1222 : public TdmAnnuityPlan {
public:
    TDMPlan1222() : TdmAnnuityPlan(Plan1222()) {}
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Money claim = TdmAnnuityPlan::CalcDeathClaimValue(args);
        // A claim of zero after vesting means that the option returns nothing on death, and the
        // addition must not turn that into a payment.
        if (claim == 0 || args.AsOnDate < GetVestingDate(args)) return claim;
        BenefitArgs vested = args;
        // The addition is reckoned on the purchase price and for the full term, however long after
        // vesting death comes.
        vested.SumAssured = PurchasePrice(args);
        vested.Years = args.Term;
        vested.OnDeath = true;
        return claim + CalcLoyaltyAddition(vested);
    }
};

PlanTraits Plan136()
{
    PlanTraits t = Annuity(136);
    t.leftOutOf = YieldTable | PlanMixes | MixRiskCover;
    t.switches.FOffersClassExtra = t.switches.FSurrenderOnPurchasePrice = true;
    t.hasSum = t.insured = true;
    t.bonus.final = false;
    t.modeRebate = Traditional(136).modeRebate;
    t.sumRebate = SumRebateC();
    const Rates single = InEveryMode(SumRebateD());    // others have found theirs before
    t.sumRebate.insert(t.sumRebate.end(), single.begin(), single.end());
    t.sumChoices = "50000,100000,250000,500000,2000000,5000000";
    t.accident.modes = Regular;
    // A regular policy pays for the whole term up to 24 years and for 25 years beyond that, so a
    // term of 30 has five years without premiums.
    t.ppts = {
        {Offer::SingleIfMode}, {.of = Offer::PolicyTerm, .when = {.term = {1, 24}}}, {.of = Offer::Fixed, .from = 25, .when = {.term = {25, 100}}}};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {21}}, {"", Of::NearestBirthday, Is::Above, {65}}};
    t.pensionAge = BetweenVestingAges();
    const QString deferment = "Under Single Premium Policy Deferment Period is 10-40 Yrs";
    t.pensionAge.push_back({deferment, Of::Deferment, Is::Below, {10}});
    t.pensionAge.push_back({deferment, Of::Deferment, Is::Above, {40}});
    t.death.parts &= ~WithNewTermRider;

    t.priceKey.entryAge = true;
    t.annuityPlan = 189;
    t.annuityModes = M;
    t.borrowedIncentive = AnnuityIncentive();
    t.rateAge = AnnuityTraits::VestingAge;
    t.guaranteedYears = SureFrom(142);
    t.commutation = 20;
    return t;
}

PlanTraits Plan145()
{
    PlanTraits t = Deferred(145);
    t.switches.FSurrenderOnPurchasePrice = true;
    t.hasSum = true;
    t.modeChecks = {{28, Of::Premium, Is::Below, {10'000}, {.modes = P}}, {41, Of::AnnualPremium, Is::Below, {2'500}, {.modes = Regular}}};
    t.pensionAge = BetweenVestingAges();
    const QString ppt = "Premium Paying Term must be between 2 and 25 Years";
    t.pensionAge.push_back({ppt, Of::Deferment, Is::Below, {2}, {.modes = Regular}});
    t.pensionAge.push_back({ppt, Of::Deferment, Is::Above, {25}, {.modes = Regular}});
    t.annuityPlan = 189;
    // Options 2 to 5 are joined by 142 to 145, the numbers used with plan 189; both runs stand for
    // 5, 10, 15 and 20 years.
    t.guaranteedYears = SureFrom(2);
    const Table<int> borrowed = SureFrom(142);
    t.guaranteedYears.insert(t.guaranteedYears.end(), borrowed.begin(), borrowed.end());
    t.lastAge = INT_MAX;
    t.priceAt100 = {};
    t.gsv.form = GuaranteedValue::PremiumsOnly;
    t.gsv.percent = {{{}, 95}};
    return t;
}
}

Modules PensionPlans()
{
    return {{61, Data<Plan61, TdmAnnuityPlan>},   {96, Data<Plan96, TdmAnnuityPlan>}, {122, New<TDMPlan122>},  {136, Data<Plan136, TdmAnnuityPlan>},
            {145, Data<Plan145, TdmAnnuityPlan>}, {1221, New<TDMPlan1221>},           {1222, New<TDMPlan1222>}};
}

}
