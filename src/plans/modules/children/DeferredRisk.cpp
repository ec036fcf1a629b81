/*
 * Defines eight endowments on a child's life in which cover, bonus or loans wait for a later date.
 * Layers of builders do most of the work: a base for all of them, then one for bonus from vesting,
 * one for loans from vesting and one for later risk, and last the single plan. Three plans also
 * need a class, chiefly because their bonus, paid-up value or maturity follows dates that the
 * common rules don't use. The guaranteed surrender rule by phases is defined here too and is used
 * by the other plans for children.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/benefits/BonusRates.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/children/Children.h"
#include "plans/premium/RiderYears.h"
#include "platform/data/Dates.h"

// Endowments on a child's life whose cover or bonus begins years after commencement.
namespace plans {

// Gives a fresh record each time, with unnamed fields at their defaults. Callers that want another
// setting for interim bonus or benefits have to make it after the assignment.
GuaranteedValue ByPhases()
{
    return {
        .form = GuaranteedValue::TwoPhases, .percent = {{{}, 30}}, .single = {{{}, 90}}, .beforeRisk = {{{}, 90}}, .lines = GuaranteedValue::NoLines};
}

namespace {

// One age feeds both what the rider offers and what is accepted, so the two can't drift apart. As
// a template it can be handed to ForRider like a plain function.
template<int age> void WaivedTo(RiderRow& r)
{
    r.offeredTerm = r.offeredPpt = years::WaivedUntil<age>;
    r.checkTerm = r.checkPpt = years::CheckWaivedUntil<age>;
}

PlanTraits ForChildren(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.loan.step = t.loan.least = 0;
    return t;
}

// Risk and bonus begin at vesting; until then a death returns the premiums.
PlanTraits FromVesting(int planNo, int age)
{
    PlanTraits t = ForChildren(planNo);
    t.switches.FAgeBasisForMinors = true;
    t.vesting = {.form = Vesting::AtAge, .age = age};
    t.bonus.band = Bonus::FromVesting;
    t.yearsFromRisk = true;
    // Maturity and death share the same parts, so a plan that changes one has to set it apart
    // afterwards.
    t.maturity.parts = t.death.parts = WithBonus | WithFinalBonus;
    t.death.premiumsAsPaid = true;
    t.gsv = ByPhases();
    return t;
}

PlanTraits Plan50()
{
    PlanTraits t = FromVesting(50, 18);
    t.backdating = Backdating::Seasonal;
    t.modeRebate = {{{.modes = Y}, -1.5}};
    t.sumRebate = SumRebateB();
    t.death.lapsed = Death::Nothing;    // it lapses only before it has a value
    return t;
}

PlanTraits Plan41()
{
    // Takes over the modes, rebates and lapse rule of plan 50. Only the age is replaced, so the
    // rest of the vesting rule stays.
    PlanTraits t = Sister(Plan50(), 41);
    t.vesting.age = 21;
    t.ForRider(premiumWaiver, WaivedTo<21>);
    return t;
}

PlanTraits Plan101()
{
    PlanTraits t = FromVesting(101, 21);
    t.vesting.nearBirthday = true;
    // Replaces what Traditional set with half of the shared table.
    t.sumRebate = Halved(SumRebateB());
    t.sumChecks = {{1, Of::SumAssured, Is::Below, {25'000}}};
    t.loan.fromVesting = true;
    t.gsv.interim = false;
    t.death.lapsed = Death::SurrenderValue;
    t.ForRider(premiumWaiver, WaivedTo<21>);
    return t;
}

// While premiums are due, the bonus counts up to the first unpaid one, though that lies ahead.
QDate BonusPaidFor(const TPolicyDetail& policy, const Timeline& t)
{
    // The cap at the term stops the bonus from growing afterwards: with a term of 20 and 23 years
    // gone it counts to the 20th anniversary.
    return t.owesMore ? t.fup : policy.DOC.addYears(std::min(t.years, policy.Term));
}

class TDMPlan101 : public TDMPlan {
public:
    TDMPlan101() : TDMPlan(Plan101()) {}

    QDate BonusVestedTo(const BenefitArgs& args) const override { return BonusPaidFor(args, Timeline(args, traits)); }
    // Before vesting the premiums come back as they were paid, the waiver's too.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        BenefitArgs asPaid = args;
        // Only the copy loses its riders; the common claim then can't tell a rider's premium apart
        // and keep it back.
        asPaid.Riders.clear();
        return TDMPlan::CalcDeathClaimValue(asPaid);
    }
};

// Ordinary endowments but for loans, which begin at vesting.
PlanTraits LoansFromVesting(int planNo, const Vesting& vesting)
{
    // The three plans built from this differ only in the vesting age and in how the birthday is
    // reckoned.
    PlanTraits t = ForChildren(planNo);
    t.sumRebate = Halved(SumRebateA());
    t.vesting = vesting;
    t.loan.fromVesting = true;
    return t;
}
PlanTraits Plan80() { return LoansFromVesting(80, {.form = Vesting::AtAge, .age = 18}); }
PlanTraits Plan81() { return LoansFromVesting(81, {.form = Vesting::AtAge, .age = 21, .nearBirthday = true}); }
PlanTraits Plan92() { return LoansFromVesting(92, {.form = Vesting::AtAge, .age = 18, .onBirthday = true}); }

// Full cover begins some years after entry.
PlanTraits RiskLater(int planNo)
{
    PlanTraits t = ForChildren(planNo);
    t.sumRebate = SumRebateB();
    t.vesting = {.form = Vesting::AtAge, .age = 18};
    t.death.parts = WithBonus | WithFinalBonus;
    t.death.lapsed = Death::SurrenderValue;
    return t;
}

PlanTraits Plan102()
{
    PlanTraits t = RiskLater(102);
    t.standing.waitsForRisk = t.bonus.vestsByYearsPaid = true;
    t.backdating = Backdating::LessOne;
    // Starts from the table that RiskLater has set, so it has to follow that call.
    t.sumRebate = InEveryMode(t.sumRebate);
    // Put in front of the inherited checks, so that a sum above 50,00,000 is tested first.
    t.sumChecks.insert(t.sumChecks.begin(), {34, Of::SumAssured, Is::Above, {50'00'000}});
    t.policyChecks.push_back({.lines = {{248, Of::Ppt, Is::Below, {1}}}});
    // Entry at 4 and entry at 5 both mean cover from 7, and entry at 11 cover from 12.
    t.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 10}}, {.years = 2}}, {{.age = Only(11)}, {.years = 1}}};
    t.gsv = ByPhases();
    t.death.reduced = Death::SurrenderValue;
    return t;
}

PlanTraits Plan109()
{
    PlanTraits t = RiskLater(109);
    t.standing.waitsForRisk = true;
    t.periodicPayouts = t.paidUp.lessBenefits = true;
    t.maturity.parts = WithBonus;
    t.death.reduced = Death::PaidUpCover;
    t.sisters = {102};
    // The second limit is on the sum of sisters, for which plan 102 is named above, while the
    // first looks at this policy alone.
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}, {6, Of::SumOfSisters, Is::Above, {5'00'000}}};
    t.riskStart = {{{.age = {1, 3}}, {.untilAge = 6}}, {{}, {.years = 2}}};
    t.ForRider(premiumWaiver, WaivedTo<20>);
    return t;
}

class TDMPlan102 : public TDMPlan {
public:
    TDMPlan102() : TDMPlan(Plan102()) {}

    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        // No paid-up value up to and including the bonus date, nor with fewer than three years
        // covered.
        const bool tooEarly = args.AsOnDate <= GetBonusCalcDate(args) || Timeline(args, traits).yearsCovered < 3;
        return tooEarly ? Money() : TDMPlan::CalcPaidUpValue(args);
    }
    // Accident cover up to a lakh comes with the plan from the age of 25 on.
    Money CalcDeathClaimValueAlt(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // The policy must be neither L nor R and the date must lie between the bonus date and
        // maturity, the last day excluded.
        const bool covered = t.status != "L" && t.status != "R" && args.AsOnDate >= GetBonusCalcDate(args) && args.AsOnDate < t.maturity &&
                             GetAge(args.HolderBirthDate, args.AsOnDate) > 24;
        // A sum of 60,000 adds 60,000 and one of 3,00,000 adds 1,00,000.
        return CalcDeathClaimValue(args) + (covered ? std::min<Money>(1'00'000, args.SumAssured) : Money());
    }
};

// Pays the sum when premiums end and the bonus when the cover does.
class TDMPlan109 : public TDMPlan {
public:
    TDMPlan109() : TDMPlan(Plan109()) {}

    QDate BonusVestedTo(const BenefitArgs& args) const override
    {
        const QDate upTo = BonusPaidFor(args, Timeline(args, traits));
        // An invalid date means that no bonus has vested, because premiums were paid for fewer
        // years than vesting takes.
        return CompletedYears(args.DOC, upTo) < YearsToVest(args.DOC, args.AsOnDate) ? QDate() : upTo;
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // Payments fall on exact dates: the sum, cut to the share that premiums have earned, on
        // the day they end, and the bonus at maturity. Other days give zero.
        if (args.AsOnDate == t.premiumsEnd) return ShareKept(args, t, args.SumAssured);
        if (args.AsOnDate != t.maturity) return {};
        BenefitArgs paid = args;
        // The bonus counts to the day that the timeline takes as paid to.
        paid.FUP = t.paidTo;
        return CalcVestedBonus(paid);
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        const Timeline t(args, traits);
        // Without three years' premiums, or before the bonus date, there is no value.
        if (t.yearsPaid < 3 || args.AsOnDate < GetBonusCalcDate(args)) return {};
        const Money bonus = CalcVestedBonus(args), ofBonus = GetSpecialSurrenderFactor(args, t.factorDate), cash = Percent(bonus, ofBonus);
        Money value;
        if (args.AsOnDate <= t.premiumsEnd) {
            BenefitArgs whilePaying = args;
            // The sum falls due when premiums end and the bonus when the cover does, so each needs
            // a factor for its own term. Only the copy is given the shorter one.
            whilePaying.Term = args.PremiumPayingTerm;
            const Money ofSum = GetSpecialSurrenderFactor(whilePaying, t.factorDate);
            const Money sum = PaidShare(args, args.SumAssured);
            working.Add("Surr.Value Factor A :", Fixed{ofSum});
            working.Add("Surr.Value Factor B :", Fixed{ofBonus});
            working.Add("PaidUp Sum Assured :", Fixed{sum});
            working.Add("Vested Bonus :", Fixed{bonus});
            working.Add("SSV = (", Fixed{sum}, "*", Fixed{ofSum}, "/100) + * 1.10) + (", Fixed{bonus}, "*", Fixed{ofBonus}, "/100)");
            // The sum's part is raised by a tenth, the bonus isn't: a paid-up sum of 50,000 at a
            // factor of 60 makes 30,000, then 33,000, before the bonus is added.
            value = Percent(Percent(sum, ofSum), 110) + cash;
        } else if (t.IsInForce()) {
            // By now the sum has been paid out, but cover goes on and keeps a value by age.
            const Money ofSum = SumFactor(GetAge(args.HolderBirthDate, args.AsOnDate));
            working.Add("Surr.Value Factor B :", Fixed{ofBonus});
            working.Add("Surr.Value Factor C :", Fixed{ofSum});
            working.Add("Vested Bonus :", Fixed{bonus});
            working.Add("SSV = (", Fixed{bonus}, "*", Fixed{ofBonus}, "/100) + (", Fixed{args.SumAssured}, "*", Fixed{ofSum}, ")");
            // This factor is a fraction and not a percentage: at 30 it is 0.1416, or 14,160 on a
            // sum of 1,00,000.
            value = cash + args.SumAssured * ofSum;
        } else if (t.status == "R") {
            working.Add("Surr.Value Factor B :", Fixed{ofBonus});
            working.Add("Vested Bonus :", Fixed{bonus});
            working.Add("SSV = (", Fixed{bonus}, "*", Fixed{ofBonus}, "/100)");
            // With status R only the bonus is left after premiums have ended.
            value = cash;
        } else {
            // Leaves before the separator is written, as no working was shown.
            return {};
        }
        working.Add(Separator);
        return value;
    }

private:
    static Money SumFactor(int age)    // GetSurrenderFactorC
    {
        const double factors[] = {0.1202, 0.123,  0.1257, 0.1283, 0.1308, 0.1331, 0.1353, 0.1372, 0.139,  0.1404,
                                  0.1416, 0.1424, 0.1428, 0.1428, 0.1423, 0.1413, 0.1397, 0.1374, 0.1344, 0.1305,
                                  0.1258, 0.12,   0.1131, 0.105,  0.0955, 0.0845, 0.0718, 0.0572, 0.0406, 0.0216};
        // The table has 30 entries, for ages 20 to 49. The check keeps the index inside it, and
        // other ages get zero.
        return 20 <= age && age <= 49 ? factors[age - 20] : 0;
    }
};
}

Modules DeferredRiskPlans()
{
    // Plans whose traits say everything are registered as data, the other three with their
    // classes.
    return {{41, Data<Plan41>}, {50, Data<Plan50>},     {80, Data<Plan80>},     {81, Data<Plan81>},
            {92, Data<Plan92>}, {101, New<TDMPlan101>}, {102, New<TDMPlan102>}, {109, New<TDMPlan109>}};
}

}
