#include "core/Amounts.h"
#include "core/PolicyStatus.h"
#include "plans/CoverToday.h"
#include "plans/Modules.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "plans/modules/RecentRules.h"
#include "plans/premium/RiderYears.h"
#include "platform/data/Dates.h"

// Most of the sum assured is paid in the last years of the term; guaranteed and loyalty additions follow at its end.
namespace plans {
namespace {

PlanTraits LatePayouts(int planNo)
{
    PlanTraits t = From2014(planNo);
    t.switches.FOffersClassExtra = false;
    t.gsvPlan = t.gsvBonusPlan = planNo;
    t.periodicPayouts = t.stopPremium = true;
    t.illustration = ListTraits::NewDepositRows;
    t.accidentRate = {{{.term = Only(14)}, 1.3}, {{.term = Only(16)}, 1.25}, {{.term = Only(18)}, 1.2}, {{.term = Only(20)}, 1.15}};
    t.sumStep = 10'000;
    t.benefitSum.percent = 125;

    for (const int term : {14, 16, 18, 20}) {
        const Money share = 30 + 5 * (term - 14) / 2;
        for (const int before : {48, 24}) t.payouts.push_back({Payout::MonthsBeforeEnd, before, share, Only(term)});
        t.maturity.percentOfTerm.push_back({{.term = Only(term)}, 100 - share * 2});
    }
    t.maturity.parts = WithAdditions | WithLoyalty;
    t.maturity.unpaidYearsToo = true;
    t.maturity.onlyTerms = {14, 16, 18, 20};
    t.whenPaidUp.reduced = WhenPaidUp::ProRata;
    t.whenPaidUp.extended = WhenPaidUp::Full;
    t.loyalty.leastYears = t.loyalty.yearsLess = 5;
    t.death.planFactor = Death::OnSum;
    t.death.parts = WithAdditions | WithLoyalty | WithAccident | WithNewTermRider;
    t.death.loyaltyYears = Death::Paid;
    t.death.lapsed = t.death.reduced = Death::ProRata;
    t.gsv.benefits = 100;

    const Table<int> oldest{{{.term = Only(14)}, 55}, {{.term = Only(16)}, 51}, {{.term = Only(18)}, 48}, {{.term = Only(20)}, 45}};
    t.ForRider(accidentRider, [](RiderRow& r) {
        r.most = 1'00'00'000;
        r.tooSmall = 2;
        r.tooLarge = 97;
    });
    t.ForRider(newTermRider, [&](RiderRow& r) {
        r.ratePlan = planNo;
        r.oldest = oldest;
    });
    t.ForRider(newCriticalIllness, [&](RiderRow& r) {
        r.ratePlan = planNo;
        r.oldest = oldest;
        r.step = 25'000;
        r.notMultiple = 318;
    });
    return t;
}

PlanTraits Plan847()
{
    PlanTraits t = LatePayouts(847);
    t.standing.yearsToPaidUp = 1;
    t.sumRebate = {{{.sum = {5'00'00'000, Most}}, -0.05}, {{.sum = {2'00'00'000, Most}}, -0.03}};
    t.sumChecks = {{315, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {111, Of::SumAssured, Is::NotMultiple, {5'00'000}}};
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {55}}};
    t.policyChecks.push_back({.lines = {{261, Of::LastBirthday, Is::Below, {18}}, {261, Of::NearestBirthday, Is::Above, {55}}}});
    t.messageChecks = {{319, Of::AccidentAmount, Is::NotMultiple, {1, Base::PlanStep}}};
    t.accident.ceiling = 2'00'00'000;
    t.accident.ownCeiling = 1'00'00'000;
    t.accident.ownPlan = 847;
    t.acquired = {{{}, {.yearsPaid = 1, .yearsGone = 1}}};
    t.whenPaidUp.lapsed = WhenPaidUp::ProRata;
    t.ForRider(accidentRider, [](RiderRow& r) { r.least = 20'000; });
    return t;
}

PlanTraits Plan848()
{
    PlanTraits t = LatePayouts(848);
    t.standing.yearsToPaidUp = 2;
    t.sumRebate = {{{.sum = {50'00'000, Most}}, -0.05}, {{.sum = {20'00'000, Most}}, -0.03}};
    t.sumChecks = {{116, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    TakesAges(t, {8, 55}, 226);
    t.messageChecks = {{319, Of::SumAssured, Is::NotMultiple, {1, Base::PlanStep}}};
    t.accident.ownCeiling = 2'00'00'000;
    t.accident.ownPlan = 847;
    t.acquired = {{{}, {.yearsPaid = 2, .yearsGone = 0}}};
    t.whenPaidUp.lapsedAtEnd = WhenPaidUp::Nothing;
    t.whenPaidUp.extendedAtEnd = WhenPaidUp::Full;
    WaivesPremiums(t, 848, years::WaivedWhilePaying<8, 17>);
    t.ForRider(accidentRider, [](RiderRow& r) { r.least = 5'000; });
    t.ForRider(newCriticalIllness, [](RiderRow& r) {
        r.tooOld = 320;
        r.tooYoung = 52;
    });
    return t;
}

class TDMPlan847 : public TDMPlan {
public:
    explicit TDMPlan847(PlanTraits traits = Plan847()) : TDMPlan(std::move(traits)) {}

    // 5 % a year for as long as premiums were paid, 5.5 % from the sixth year on. The year of death counts in full.
    Money CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const override
    {
        const Timeline t(args, traits);
        int months = std::max(0, WholeMonths(args.DOC, std::min(upTo, t.premiumsEnd)));
        if (args.OnDeath && t.status != "L" && t.status != "R") months = (months + 11) / 12 * 12;
        if (args.NoInterimBonus) months = 12 * std::min(months / 12, t.years);
        if (months <= 60) return Money::MulDiv(Row().GuranteedAddition * months, args.SumAssured, 12'000);
        return Money::MulDiv(Money(25 * 12) + Money(5.5) * (months - 60), args.SumAssured, 1'200);
    }
    // The share that was paid for of all that isn't due yet.
    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (traits.whenPaidUp.lapsedAtEnd == WhenPaidUp::Nothing && t.yearsPaid < traits.standing.yearsToPaidUp) return {};
        Money percent = Answer(traits.maturity.percentOfTerm, FactsOf(args, 0));
        for (const Payout& payout : traits.payouts)
            if (payout.term.Has(args.Term) && t.months < 12 * args.Term - payout.at) percent += payout.percent;
        return PaidShare(args, RoundAmount(Percent(args.SumAssured, percent))) + AdditionsPaidFor(args, t) + Loyalty(args, LoyaltyYears(args, t));
    }
    // The loyalty addition is worth its full amount; what was paid out is taken off.
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        const Timeline t(args, traits);
        const Money factor = GetSpecialSurrenderFactor(args, t.factorDate), additions = AdditionsPaidFor(args, t);
        const Money loyalty = Loyalty(args, YearsForSurrender(args, t)), benefits = CalcSurvivalBenefit(args);
        const Money left = PaidShare(args, args.SumAssured) + additions;
        const Money value = RoundAmount(Percent(left, factor) + loyalty - benefits);
        if (!working.Lines().isEmpty()) working.Add(Separator);
        working.Add("Surr.Value Factor :", Fixed{factor});
        working.Add("PaidUp Value :", Fixed{left - additions});
        working.Add("GA Amount :", Fixed{additions});
        working.Add("PaidUp Value + GA (A):", Fixed{left});
        working.Add("Loyalty Addition :", Fixed{loyalty});
        working.Add("Survival Benefit Paid + Due :", Fixed{benefits});
        working.Add("SSV ((A * Factor) + Loyalty - Survival Benefit) = (", Fixed{left}, " * ", QString::number(factor.ToDouble() / 100, 'f', 5),
                    ") + ", Fixed{loyalty}, " - ", Fixed{benefits}, " = ", Fixed{value});
        working.Add(Separator);
        return value;
    }
    // Accident riders of plan 847 have a limit of their own, beside that of all other accident cover.
    Money GetRiderMaxSA(const TPolicyDetail& policy, const TRider& rider) const override
    {
        const int life = rider.HolderInternalNo;
        if (rider.RiderInternalNo != accidentRider || life <= 0) return TDMPlan::GetRiderMaxSA(policy, rider);
        const Money proposed = SumInHand(policy, life, {accidentRider});
        const AccidentLimit& limit = traits.accident;
        const Money own = limit.ownCeiling - proposed - AccidentRiders(policy, life, "= 847");
        const Money others = limit.ceiling - proposed - AccidentCover(policy, life);
        return CutTo(std::max(std::min({own, others, MostOfBasic(policy)}), Money()), 5'000);
    }

protected:
    // What the life has by other policies.
    static Money AccidentRiders(const TPolicyDetail& policy, int life, const QString& plans)
    {
        return RiderCoverToday("r.HolderInternalNo = :life and r.RiderInternalNo = 6 and p.PolicyStatus not in " + withoutCover +
                                   " and p.PolicyPropInternalNo <> :but and p.PlanInternalNo " + plans,
                               {{"life", life}, {"but", policy.StoredKey}});
    }
    virtual Money AccidentCover(const TPolicyDetail& policy, int life) const
    {
        return AccidentCoverToday("(p.HolderInternalNo = :life or p.JointHolderInternalNo = :life) and p.PolicyStatus not in " + withoutCover +
                                      " and p.PolicyPropInternalNo <> :but",
                                  {{"life", life}, {"but", policy.StoredKey}});
    }
    virtual Money MostOfBasic(const TPolicyDetail& policy) const { return policy.SumAssured; }

    Money AdditionsPaidFor(BenefitArgs args, const Timeline& t) const    // to the month, for a loan too
    {
        args.NoInterimBonus = false;
        return CalcGuaranteedAddition(args, t.paidTo);
    }
    static int LoyaltyYears(const BenefitArgs& args, const Timeline& t)    // a year that has begun counts
    {
        return t.owesMore ? BegunYears(args.DOC, t.fup) : t.years + 1;
    }
    virtual int YearsForSurrender(const BenefitArgs& args, const Timeline& t) const { return LoyaltyYears(args, t) - 1; }

private:
    Money Loyalty(const BenefitArgs& args, int years) const
    {
        BenefitArgs then = args;
        then.Years = years;
        return CalcLoyaltyAddition(then);
    }
};

class TDMPlan848 : public TDMPlan847 {
public:
    TDMPlan848() : TDMPlan847(Plan848()) {}

protected:
    Money AccidentCover(const TPolicyDetail& policy, int life) const override
    {
        return TDMPlan847::AccidentCover(policy, life) + AccidentRiders(policy, life, "<> 847");
    }
    Money MostOfBasic(const TPolicyDetail&) const override { return Most; }
    int YearsForSurrender(const BenefitArgs& args, const Timeline& t) const override { return LoyaltyYears(args, t) - (t.status != "R"); }
};
}

Modules LatePayoutPlans() { return {{847, New<TDMPlan847>}, {848, New<TDMPlan848>}}; }

}
