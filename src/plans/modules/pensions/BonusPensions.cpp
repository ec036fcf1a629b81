/*
 * Sets out five pensions as trait tables and adds the arithmetic that tables can't express. Three
 * tables are copies with changes on top, 148 of 147 and both 169 and 818 of 812, so an edit to
 * Plan147 or Plan812 reaches its copies unless they overwrite the field. The classes override
 * steps of TdmAnnuityPlan: how a premium turns into a price, how the price earns bonus until
 * vesting, and what death or surrender pays. BonusPensionPlans joins each plan number to its table
 * and class.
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
#include <cmath>

// Pensions with profit: the price earns bonus until it buys an annuity at the rates of plan 189 or 810.
namespace plans {
namespace {

using namespace years;

PlanTraits Plan147()
{
    PlanTraits t = Annuity(147);
    t.leftOutOf = YieldTable | MixRiskCover;
    t.bonus.final = false;
    t.accident.ceiling = 0;
    t.modeRebate = {{{.modes = Y}, -2.6}, {{.modes = H}, -1.3}, {{.modes = Q}, -0.5}, {{.modes = M}, 0.5}};
    t.sumRebateOf = PremiumTraits::OfRate;
    // The ranges overlap upwards, so the highest threshold of each mode stands first: a single
    // premium price of 6,00,000 fits all three P rows and must meet -5 before -4 and -3.
    // PriceForPremium in TDMPlan147 repeats the three thresholds and has to change with them, for
    // plan 148 too.
    t.sumRebate = {{{.modes = P, .sum = {5'00'000, Most}}, -5},       {{.modes = P, .sum = {2'00'000, Most}}, -4},
                   {{.modes = P, .sum = {1'00'000, Most}}, -3},       {{.modes = Regular, .sum = {5'00'000, Most}}, -8},
                   {{.modes = Regular, .sum = {2'00'000, Most}}, -7}, {{.modes = Regular, .sum = {1'00'000, Most}}, -6}};
    t.loyaltyNotes = {"IDS_30"};
    t.loyaltyRateNote = false;
    t.notesWithBonusRateOnly = true;

    t.sumChecks = {{29, Of::SumAssured, Is::Below, {50'000}, {.modes = Regular}}};
    t.modeChecks = {{41, Of::Premium, Is::Below, {10'000}, {.modes = P}}, {41, Of::AnnualPremium, Is::Below, {2'500}, {.modes = Regular}}};
    t.annuityChecks = ForModes(Of::Annuity, {{65, Is::Below, 3'000, 1'500, 750, 250}});
    t.leastSum = {{{.modes = Regular}, {50'000}}};
    t.entryAge = {{"Maximum age at entry is 70 years", Of::NearestBirthday, Is::Above, {70}}};
    t.pensionAge = BetweenVestingAges();

    t.priceKey.band = false;
    t.annuityPlan = 189;
    t.incentive = ForModes({{{.sum = {1'50'000, Below(3'00'000)}}, 1, 1, 1.25, 1.5}, {{.sum = {3'00'000, Most}}, 2, 2, 2.5, 3}});
    t.borrowedIncentive = AnnuityIncentive();
    t.borrowsByMode = true;
    t.rateAge = AnnuityTraits::VestingAge;
    t.rateAges = Any;
    t.divisor = 970;
    t.bonusAmountLine = true;
    t.guaranteedYears = SureFrom(142);
    t.priceBack = {149};
    t.priceBackToAge = INT_MAX;
    t.commutation = 25;

    t.gsv.form = GuaranteedValue::PremiumsOnly;
    t.gsv.percent = t.gsv.single = {{{.policyYear = {3, INT_MAX}}, 90}};
    t.ssv.form = SpecialValue::OfPaidUp;
    t.death.interestBeforeRisk = 5;
    return t;
}

PlanTraits Plan148()
{
    PlanTraits t = Sister(Plan147(), 148);
    t.switches.FOffersClassExtra = true;
    t.entryAge = {{"Maximum age at entry is 65 years", Of::NearestBirthday, Is::Above, {65}}};
    t.ssv.form = SpecialValue::None;
    return t;
}

class TDMPlan147 : public TdmAnnuityPlan {
public:
    using TdmAnnuityPlan::TdmAnnuityPlan;
    Money GetSpecialSurrenderFactor(const TPolicyDetail& policy, QDate) const override    // by the quarters of a year that are left
    {
        // Counts the days from the as-on date to the end of the term; the date passed in isn't
        // used. With 500 days left, 500 / 365 * 4 is 5.48, rounded to 5, so the row for 1.25 years
        // is looked up. Without a row the factor is zero.
        const double days = policy.AsOnDate.daysTo(policy.DOC.addYears(policy.Term));
        const auto* row = FirstOrMiss(Rows<tariff::Surrender>(Row().SurrenderTable, 0, Money(std::round(days / 365 * 4) / 4)));
        return row ? row->SurrenderFactor : Money();
    }
    Money CalcVestedAmount(const BenefitArgs& args) const override
    {
        // The purchase price takes the place of the sum assured in a copy, so that
        // CalcAccruedBonus reckons the bonus on the price and not on the sum the policy holds.
        BenefitArgs then = args;
        then.SumAssured = PurchasePrice(args);
        return then.SumAssured + CalcAccruedBonus(then, args.AsOnDate);
    }

protected:
    // A larger price gets a larger rebate: the premium buys at the highest one with which it still reaches that price.
    Money PriceForPremium(const TPolicyDetail& policy, int age) const override
    {
        // The rebate depends on the price and the price on the rebate, so the price is first
        // worked out without one and the steps are then tried upwards. With 9,600 a year and a
        // rate of 100 the first price is 96,000. If the rebate at 1,00,000 is -6, the price
        // becomes 9,600 * 1,000 / 94, about 1,02,128, which reaches the step, so that rebate
        // holds. The next step of 2,00,000 stays out of reach and ends the search.
        const Money annual = GetAnnualisedAmount(policy.Mode, policy.Premium), tabular = GetCashOptionRate(policy, age, policy.Premium, true);
        const Money rate = tabular + CalcModeRebate(policy.Mode, tabular);
        const auto priceWith = [&](Money rebate) { return RoundAmount(Money::MulDiv(annual, 1000, rate + rebate)); };
        TPolicyDetail priced = policy;
        priced.SumAssured = priceWith(0);
        Money rebate = GetSARebate(priced, tabular);
        for (const Money next : {1'00'000, 2'00'000, 5'00'000}) {
            if (priced.SumAssured >= next) continue;
            priced.SumAssured = next;
            const Money larger = GetSARebate(priced, tabular);
            // The steps ascend, so once a price falls short of a step with that step's own rebate,
            // the last rebate that held stays in force.
            if (priceWith(larger) < next) break;
            rebate = larger;
        }
        return priceWith(rebate);
    }
    Money CalcPriceSoFar(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        return CalcPremiumsBack(args, t) + TermRiderCover(args, t.years);
    }
};

// So many years at least after a single premium and after others, 35 at most.
std::vector<Refusal> VestingAfter(int single, int regular)
{
    // The deferment rows are added to the shared age limits, so a policy must pass both.
    // VestingAfter(6, 5) refuses a deferment of 5 years under a single premium and accepts it
    // under a regular one.
    std::vector<Refusal> refusals = BetweenVestingAges();
    for (const auto& [mode, least, text] : {std::tuple(P, single, QString("Under Single Premium Policy Deferment Period is %1-35 Yrs").arg(single)),
                                            {Regular, regular, QString("Min Premium Paying term must be between %1 - 35 Years").arg(regular)}}) {
        refusals.push_back({text, Of::Deferment, Is::Below, {least}, {.modes = mode}});
        refusals.push_back({text, Of::Deferment, Is::Above, {35}, {.modes = mode}});
    }
    return refusals;
}

// The sum assured is the price. It earns additions for five years and bonus after them.
PlanTraits Plan812()
{
    PlanTraits t = Annuity(812);
    t.switches.FSurrenderOnPurchasePrice = true;
    t.hasSum = t.insured = true;
    t.serviceTax = Always;
    t.backdating = Backdating::Rounded;
    t.notes = {"IDS_40"};
    t.modeRebate = LowModeRebate();
    // The single premium row must come first, because the second names no mode and fits P as well.
    t.sumRebate = {{{.modes = P, .sum = {Above(2'95'000), Most}}, -5}, {{.sum = {Above(2'95'000), Most}}, -2}};
    t.sumChoices = "100000,150000,300000";
    t.accident.modes = Regular;

    // The first entry is reused by index in policyChecks below, so the multiple of 5,000 has to
    // stay in front, and sumChecks has to be filled before policyChecks.
    t.sumChecks = {{111, Of::SumAssured, Is::NotMultiple, {5'000}},
                   {180, Of::SumAssured, Is::Below, {1'50'000}, {.modes = P}},
                   {42, Of::SumAssured, Is::Below, {1'00'000}, {.modes = Regular}}};
    t.modeChecks = {{28, Of::Premium, Is::Below, {10'000}, {.modes = P}}, {117, Of::AnnualPremium, Is::Below, {3'000}, {.modes = Regular}}};
    const Checks ages{{266, Of::NearestBirthday, Is::BelowOrUnknown, {20}}, {266, Of::NearestBirthday, Is::Above, {60}}};
    t.policyChecks = {{.lines = ages}, {Ask::Sum}, {Ask::Mode}, {Ask::AnnuityMode}, {.lines = {t.sumChecks[0]}}};
    t.entryAge = {{"", Of::NearestBirthday, Is::BelowOrUnknown, {20}}, {"", Of::NearestBirthday, Is::Above, {60}}};
    t.pensionAge = VestingAfter(6, 5);

    t.additions.withProfitToo = true;
    // mostYears and startsAfter mark the same boundary at five years and have to move together, or
    // some years would earn both or neither.
    t.additions.mostYears = 5;
    t.additions.until = Additions::Earlier;
    t.additions.lastYear = Additions::Always;
    t.bonus.startsAfter = 5;
    t.bonus.vestsAfter = 6;
    t.bonus.final = false;
    t.death.parts = WithBonus | WithAdditions | WithAccident | WithTermRider;
    t.death.riderOfAnyLife = true;
    t.ssv.form = SpecialValue::OfPaidUp;

    t.priceKey.entryAge = true;
    t.annuityPlan = 189;
    t.borrowedIncentive = AnnuityIncentive();
    t.rateAge = AnnuityTraits::VestingAge;
    t.priceBack = {149, 158, 159};
    t.priceBackToAge = INT_MAX;
    // SureFrom(142) covers options 142 to 145 and SureFrom(151) options 151 to 154, each run for
    // 5, 10, 15 and 20 years.
    t.guaranteedYears = SureFrom(142);    // the options of plan 189, then those of 810
    for (const auto& option : SureFrom(151)) t.guaranteedYears.push_back(option);
    t.commutation = 33.3333;
    return t;
}

// Its forerunner: without tax, with a monthly annuity only, and with riders that end at 60.
PlanTraits Plan169()
{
    PlanTraits t = Sister(Plan812(), 169);
    t.leftOutOf = YieldTable | MixRiskCover;
    t.serviceTax = Never;
    t.backdating = Backdating::LessOne;
    t.notes = {};
    t.loyaltyRateNote = false;
    // Three bands, each with its single premium row ahead of the row without a mode. At a single
    // premium, 1,00,000 itself gets nothing, 1,02,000 gets -10, 1,05,000 and 3,00,000 get -5, and
    // anything above 3,00,000 gets -10.
    t.sumRebate = {{{.modes = P, .sum = {Above(1'00'000), Below(1'05'000)}}, -10},
                   {{.sum = {Above(1'00'000), Below(1'05'000)}}, -2},
                   {{.modes = P, .sum = {1'05'000, 3'00'000}}, -5},
                   {{.sum = {1'05'000, 3'00'000}}, -1},
                   {{.modes = P, .sum = {Above(3'00'000), Most}}, -10},
                   {{.sum = {Above(3'00'000), Most}}, -2}};
    t.sumChoices = "50000,105000,305000";
    t.accident.modes = AnyMode;
    t.ppts = {{.of = Offer::SingleIfMode, .when = {.term = {6, 100}}}, {Offer::PolicyTerm}};

    // front() is the age step that Plan812 puts first, so the order there matters here. The last
    // step keeps its own copy of the multiple of 5,000, which the new sumChecks don't change.
    t.policyChecks.front().lines = {{122, Of::LastBirthday, Is::Below, {19}}, {122, Of::NearestBirthday, Is::Above, {65}}};
    t.sumChecks = Annuity(169).sumChecks;
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {19}}, {"", Of::NearestBirthday, Is::Above, {65}}};
    t.additions.lastYear = Additions::NotCounted;
    t.ssv.form = SpecialValue::None;
    t.annuityModes = M;
    t.guaranteedYears = SureFrom(142);
    t.priceBack = {149};
    for (const int rider : {termRider, criticalIllness})
        t.ForRider(rider, [](RiderRow& r) {
            r.offeredTerm = TermUntil60<>;
            r.offeredPpt = CutPpt<60>;
        });
    // checkTerm returns 0 for an accepted term and a message number otherwise. A rider term of 8
    // years passes with a single premium and gives 79 with other modes.
    t.ForRider(termRider, [](RiderRow& r) { r.checkTerm = [](const RiderYears& y) { return Within(y.term, y.mode == P ? 6 : 10, 35) ? 0 : 79; }; });
    t.ForRider(criticalIllness, [](RiderRow& r) {
        r.youngest = 20;
        r.tooYoung = 123;
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 35) ? 0 : 82; };
    });
    return t;
}

// Serves plans 169 and 812. Plan 818 takes its traits from 812 but has its own class, so this
// override doesn't reach it.
class DeclaredBonusPension : public TdmAnnuityPlan {
public:
    using TdmAnnuityPlan::TdmAnnuityPlan;

    // Years without a declared rate take the latest one, whatever rate was entered.
    Money CalcAccruedBonus(const BenefitArgs& args, QDate bonusDate) const override
    {
        BenefitArgs declared = args;
        declared.IllustrationBasis = Assumptions::Declared;
        declared.BonusRate = 0;
        return TdmAnnuityPlan::CalcAccruedBonus(declared, bonusDate);
    }
};

PlanTraits Plan818()
{
    PlanTraits t = Sister(Plan812(), 818);
    t.switches.FHasBenefitIllustration = true;
    t.payoutList = ListTraits::YearlyBenefits;
    t.illustration = ListTraits::AnnuityRows;
    // Terms up to 6 years are paid in one premium. From 7 years a policy may also be paid over the
    // whole term, which is why pensionAge below asks regular policies for 7 years and single ones
    // for 5.
    t.ppts = {{.of = Offer::Fixed, .from = 1, .when = {.term = {0, 6}}},
              {.of = Offer::SingleIfMode, .when = {.term = {7, 100}}},
              {.of = Offer::PolicyTerm, .when = {.term = {7, 100}}}};
    t.pensionAge = VestingAfter(5, 7);
    t.bonus.final = true;
    // Starts at 195 for 15 years and adds 13 a year: 20 years give 195 + 13 * 5 = 260, and 35
    // years give 455. Shorter and longer durations have no row.
    for (int years = 15; years <= 35; ++years) t.finalBonusAt8.push_back({{.yearsInForce = Only(years)}, 195 + 13 * (years - 15)});
    t.death.parts = WithBonus | WithFinalBonus | WithAdditions | WithAccident;

    // The single premium row must lead, since a single policy of 15 years also fits the row for 10
    // years and more and would then need three years' premiums. paidUp.leastYears holds the same
    // 0, 3 and 2 and belongs with this table.
    t.acquired = {{{.ppt = Only(1)}, {0, 0}}, {{.term = {10, INT_MAX}}, {3, 0}}, {{}, {2, 0}}};
    t.paidUp.leastValues = false;
    t.paidUp.leastYears = {{{.ppt = Only(1)}, 0}, {{.term = {10, INT_MAX}}, 3}, {{}, 2}};
    t.gsv.rate = {{{.ppt = Only(1), .policyYear = {1, 3}}, 70}, {{.ppt = Only(1)}, 90}};

    t.pricePlan = 812;
    t.annuityPlan = 810;
    t.borrowsByMode = true;
    t.rateAge = AnnuityTraits::LastBirthday;
    t.rateAges = Any;
    return t;
}

class TDMPlan818 : public TdmAnnuityPlan {
public:
    TDMPlan818() : TdmAnnuityPlan(Plan818()) {}
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        // Until the policy has acquired a surrender value the result is zero, and the base
        // calculation isn't run.
        return IsSurrenderValueAcquired(args) ? TdmAnnuityPlan::CalcGuaranteedSurrenderValue(args, working) : Money();
    }
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // The ordinary claim is raised to at least 105 % of the basic premiums counted: with
        // instalments of 10,000 and four of them, a claim of 40,000 becomes 42,000. The floor
        // doesn't apply before the start, from maturity on, or with status L or R, where the claim
        // stands as computed.
        const Money claim = TdmAnnuityPlan::CalcDeathClaimValue(args);
        if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity || t.status == "L" || t.status == "R") return claim;
        return std::max(claim, Percent(CalcBasicInstalment(args) * CountPremiums(args, t.fup), 105));    // accident cover included
    }
};
}

Modules BonusPensionPlans()
{
    return {{147, Data<Plan147, TDMPlan147>},
            {148, Data<Plan148, TDMPlan147>},
            {169, Data<Plan169, DeclaredBonusPension>},
            {812, Data<Plan812, DeclaredBonusPension>},
            {818, New<TDMPlan818>}};
}

}
