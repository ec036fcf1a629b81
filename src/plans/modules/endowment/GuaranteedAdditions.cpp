/*
 * Sets up four plans whose guaranteed surrender value has two parts, one for the premiums paid and
 * one for the additions earned. The builder functions build on each other: WithAdditionsFor gives
 * the common ground, AdditionsThenBonus adds the change from additions to bonus, and each plan's
 * own function does the rest. AdditionsPlan::CalcGuaranteedSurrenderValue keeps the order of the
 * steps and calls the virtual ValueOfPremiums and ValueOfAdditions, which the plan classes
 * override as needed. The lines of the working are written while the values are found, so the
 * order of calls is also the order of the text.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/Rebates.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

const QDate July2002(2002, 7, 17), April2005(2005, 4, 1);

// Endowments for large sums, with guaranteed additions beside the sum assured.
PlanTraits WithAdditionsFor(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.accident.ceiling = 0;
    t.acquired = {{{}, {.yearsPaid = 1, .yearsGone = 0}}};
    t.paidUp.leastValues = false;
    t.paidUp.afterTenth = true;
    t.ssv.modes = Regular;
    t.ssv.afterTenth = true;
    t.ssv.interim = false;
    t.ssv.oldLines = true;
    return t;
}

PlanTraits Plan112()
{
    PlanTraits t = WithAdditionsFor(112);
    // No line is needed for smaller sums, because check 10 below objects to anything under
    // 5,00,000. A sum of 5,50,000 passes that check but trips 69, as it is no multiple of
    // 1,00,000.
    t.sumRebate = {{{.sum = {5'00'000, 19'99'999}}, -3}, {{.sum = {20'00'000, 49'99'999}}, -4}, {{.sum = {50'00'000, Most}}, -5}};
    t.sumChecks = {{10, Of::SumAssured, Is::Below, {5'00'000}}, {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.entryAge = {{"Minimum age for Plan 112 is 18 years completed ", Of::LastBirthday, Is::Below, {18}}};
    // Put in front of the inherited rates in order of date, because the first line that fits
    // decides. A policy from 2001 fits both lines and must meet the 12 first; one from April 2005
    // on falls through to the inherited ones.
    t.loan.interest.insert(t.loan.interest.begin(), {{{.doc = Before(July2002)}, 12}, {{.doc = Before(April2005)}, 10.5}});
    return t;
}

PlanTraits Plan151()
{
    PlanTraits t = WithAdditionsFor(151);
    // Resets the accident settings as a whole, and with them the ceiling that WithAdditionsFor has
    // set.
    t.accident = {};
    // The fewer years premiums are paid, the higher the rate: the rows for one, two and three
    // years begin with 4.5, 2.4 and 1.65.
    t.accidentRate = ByPptAndTerm({{1, 5, {4.5, 7.55, 9.65, 11.1, 12.1}},
                                   {2, 5, {2.4, 4, 5.15, 5.9, 6.45}},
                                   {3, 5, {1.65, 2.75, 3.5, 4.05, 4.4}},
                                   {4, 10, {2.15, 2.75, 3.15, 3.4}},
                                   {6, 10, {1.6, 2.05, 2.35, 2.55}},
                                   {8, 15, {1.65, 1.9, 2.05}},
                                   {10, 15, {1.45, 1.65, 1.8}},
                                   {12, 20, {1.5, 1.6}},
                                   {16, 25, {1.4}}});
    t.sumRebate = {{{.sum = {10'00'000, 19'99'999}}, -0.5}, {{.sum = {20'00'000, Most}}, -0.75}};
    t.sumChecks = {{10, Of::SumAssured, Is::Below, {50'000}}};
    t.entryAge = {{"Minimum age for Plan 151 is 18 years completed ", Of::LastBirthday, Is::Below, {18}}};
    // Here the whole list is replaced, so it needs a last line without conditions for policies
    // from April 2005 on.
    t.loan.interest = {{{.doc = Before(July2002)}, 12}, {{.doc = Before(April2005)}, 10.5}, {{}, 9}};
    t.ForRider(termRider, [](RiderRow& r) {
        r.youngest = 0;
        // Term and age add up to 60 in each of the five pairs, so the rider ends by about that
        // age. The last line leaves other terms without a limit.
        r.oldest = {{{.term = Only(5)}, 55},  {{.term = Only(10)}, 50}, {{.term = Only(15)}, 45},
                    {{.term = Only(20)}, 40}, {{.term = Only(25)}, 35}, {{}, INT_MAX}};
        r.tooOld = 54;
    });
    return t;
}

// The first five years earn additions, the later ones bonus.
PlanTraits AdditionsThenBonus(int planNo)
{
    PlanTraits t = WithAdditionsFor(planNo);
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::LessOne;
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {65}}};
    t.additions.withProfitToo = true;
    // The five years here and startsAfter below belong together: changing one alone would leave a
    // gap or an overlap between additions and bonus. Plan 162 holds the same limit a third time,
    // as 60 months in its CalcGuaranteedAddition.
    t.additions.mostYears = 5;
    t.additions.until = Additions::Earlier;
    t.additions.lastYear = Additions::NotCounted;
    t.bonus.startsAfter = 5;
    t.bonus.vestsAfter = 6;
    return t;
}

PlanTraits Plan162()
{
    PlanTraits t = AdditionsThenBonus(162);
    t.additions.lastYear = Additions::ByMonths;
    t.comparedSum = 5'00'000;
    t.accident = {};
    t.accidentRate = ByPptAndTerm({{1, 5, {4.65, 8.1, 10.7, 12.65, 14.15}},
                                   {2, 5, {2.55, 4.45, 5.9, 7, 7.85}},
                                   {3, 5, {1.7, 3, 4, 4.75, 5.3}},
                                   {4, 10, {2.3, 3.05, 3.65, 4.05}},
                                   {6, 10, {1.7, 2.25, 2.65, 3}},
                                   {8, 15, {1.75, 2.1, 2.35}},
                                   {10, 15, {1.55, 1.85, 2.05}},
                                   {12, 20, {1.6, 1.8}},
                                   {16, 25, {1.45}}});
    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}};
    // The line for mode P stands first because the second fits every mode and would otherwise give
    // a single premium only -0.5.
    t.sumRebate = {{{.modes = P, .sum = {50'00'000, Most}}, -2}, {{.sum = {50'00'000, Most}}, -0.5}};
    t.sumChecks = {{10, Of::SumAssured, Is::Below, {5'00'000}}, {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.sumChoices = "500000,5000000";
    t.loan.interest = {{{.doc = Before(April2005)}, 10.5}, {{}, 9}};
    t.ForRider(termRider, [](RiderRow& r) {
        r.ratePlan = 162;
        r.anyPpt = Never;
        r.quietWithoutRate = true;
        // The result is the number of the objection, and 0 means there is none. At 48 with a term
        // of 15 the age at the end is 63, which gives 64; at 51 the entry age alone already gives
        // 53.
        r.checkAge = [](const RiderYears& y) { return y.nearestBirthday > 50 ? 53 : y.nearestBirthday + y.policyTerm > 60 ? 64 : 0; };
        r.checkTerm = r.checkPpt = [](const RiderYears& y) { return y.term < 5 ? 50 : y.term > 25 ? 51 : 0; };
    });
    return t;
}

PlanTraits Plan167()
{
    PlanTraits t = AdditionsThenBonus(167);
    t.modeRebate = LowModeRebate();
    // The rebate starts only above 50,00,000, so exactly that sum gets none here, whereas in plan
    // 162 it does.
    t.sumRebate = {{{.sum = {Above(50'00'000), Most}}, -0.5}};
    t.sumChecks = {{116, Of::SumAssured, Is::Below, {10'00'000}}, {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.sumChoices = "1000000,5000000";
    t.acquired = {{{}, {.yearsPaid = 1, .yearsGone = 0, .paidBeyond = true}}};
    // Takes back what WithAdditionsFor has set, so it has to come after that call.
    t.paidUp.afterTenth = t.ssv.afterTenth = false;
    t.loyalty.leastYears = INT_MAX;    // never, whatever the plan row says
    return t;
}

// Their guaranteed value, in lines of its own.
class AdditionsPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override;

protected:
    // The count of premiums is held as Money too, so that it can be multiplied with the instalment
    // directly.
    struct Premiums {
        Money instalment, annual;
        Money paid;
        Money AllPaid() const { return instalment * paid; }
        // Zero or negative while no more than the first year's premiums are paid: four quarterly
        // instalments of 1,000 less 4,000 a year leave nothing. Whoever takes a percentage of it
        // has to test for that first.
        Money Counted() const { return AllPaid() - annual; }    // the first year's don't
    };
    // The two kinds of nothing differ. A zero amount still lets the additions be valued, while an
    // empty optional ends the calculation and the whole guaranteed value is zero.
    virtual std::optional<Money> ValueOfPremiums(const BenefitArgs& args, const Premiums& premiums,
                                                 Working& working) const;    // none: nothing has any
    virtual Money ValueOfAdditions(const BenefitArgs& args, Working& working) const;
};

Money AdditionsPlan::CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const
{
    const Money instalment = InstalmentOf(args);
    const Premiums premiums{instalment, GetAnnualisedAmount(args.Mode, instalment), CountPremiums(args, PaidTo(args))};
    working.Add("Annual Premium :", Fixed{premiums.annual});
    Money value;
    // A single premium has no first year to leave out, so 90 percent of it counts at once.
    // ValueOfPremiums is not called, and its overrides have no say in this mode.
    if (args.Mode == "P") {
        value = Percent(premiums.annual, 90);
        working.Add("Guranteed Value :", Fixed{premiums.annual}, "* 0.9");
    } else {
        working.Add("No. Of Premium Paid :", premiums.paid);
        working.Add("Total Premium : (", Fixed{instalment}, "*", premiums.paid, ") - ", Fixed{premiums.annual});
        const auto found = ValueOfPremiums(args, premiums, working);
        // Returns before the additions are looked at. The lines written so far stay in the
        // working, but no total follows them.
        if (!found) return {};
        value = *found;
    }
    const Money additions = ValueOfAdditions(args, working);
    working.Add("Guranteed Value :", Fixed{value});
    working.Add("GSV :", Fixed{value}, " + ", Fixed{additions});
    working.Add(Separator);
    return RoundAmount(value + additions);
}

std::optional<Money> AdditionsPlan::ValueOfPremiums(const BenefitArgs&, const Premiums& premiums, Working& working) const
{
    // With 10,000 a year and four premiums paid, 30,000 counts and 9,000 is the value.
    if (premiums.Counted() <= 0) return Money();
    const Money value = Percent(premiums.Counted(), 30);
    working.Add("Guranteed Value : ", Fixed{value});
    return value;
}

Money AdditionsPlan::ValueOfAdditions(const BenefitArgs& args, Working& working) const
{
    const Money additions = CalcGuaranteedAddition(args, PaidTo(args));
    // Without additions it returns before a factor is looked up, and nothing is added to the
    // working. Otherwise additions of 20,000 at a factor of 45 are worth 9,000.
    if (additions == 0) return {};
    const Money factor = GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate);
    working.Add("Surr. Factor :", Fixed{factor});
    working.Add("Guranteed Addition = ", Fixed{additions}, "*", Fixed{factor}, "/100");
    return Percent(additions, factor);
}

// A share of all premiums, when that is more.
class TDMPlan112 : public AdditionsPlan {
public:
    TDMPlan112() : AdditionsPlan(Plan112()) {}

protected:
    std::optional<Money> ValueOfPremiums(const BenefitArgs& args, const Premiums& premiums, Working& working) const override
    {
        if (premiums.Counted() <= 0) return Money();
        static const Rates shares{
            {{.term = Only(5)}, 50}, {{.term = Only(10)}, 40}, {{.term = Only(15)}, 30}, {{.term = Only(20)}, 20}, {{.term = Only(25)}, 15}};
        const Money share = Answer(shares, {.term = args.Term});
        if (share != 0) working.Add("Total Premium : (", Fixed{premiums.instalment}, "*", premiums.paid, ") * ", share / 100, " ");
        // The better of two ways wins. With four yearly premiums of 10,000, a term of 10 gives 40
        // percent of 40,000, which is 16,000; at a term of 25 the share is only 6,000, so the
        // 9,000 from 30 percent of the later three premiums stands.
        const Money value = std::max(Percent(premiums.AllPaid(), share), Percent(premiums.Counted(), 30));
        working.Add("Guranteed Value : ", Fixed{value});
        return value;
    }
};

// The premium is always worked out anew.
class TDMPlan151 : public AdditionsPlan {
public:
    TDMPlan151() : AdditionsPlan(Plan151()) {}

    Money CalcSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        BenefitArgs own = args;
        // Replaces whatever premium args came with, in a copy, so that everything the base works
        // out from it rests on the same fresh instalment.
        own.Premium = CalcBasicInstalment(args);
        return AdditionsPlan::CalcSurrenderValue(own, working);
    }
};

// Additions and bonus have a value together. What has one only from the fifth year on: premiums in plan 162, these two in plan 167.
class AdditionsThenBonusPlan : public AdditionsPlan {
public:
    using AdditionsPlan::AdditionsPlan;

protected:
    // The earlier date counts, so premiums paid in advance don't make up years that have not yet
    // passed.
    static int YearsPaid(const BenefitArgs& args) { return CompletedYears(args.DOC, std::min(PaidTo(args), args.AsOnDate)); }
    static Money Thirty(const Premiums& premiums, Working& working)
    {
        working.Add("Cash Value of Total Premium : (", Fixed{premiums.instalment}, "*", premiums.paid, ") - (", Fixed{premiums.annual}, ") * 0.3 ");
        return Percent(premiums.Counted(), 30);
    }
    Money ValueOfAdditions(const BenefitArgs& args, Working& working) const override
    {
        const Money additions = CalcGuaranteedAddition(args, PaidTo(args)), bonus = CalcVestedBonus(args), both = additions + bonus;
        // Both amounts are shown even when they are zero, so these lines stand before the early
        // return.
        working.Add("G.A. :", Fixed{additions});
        working.Add("Bonus :", Fixed{bonus});
        if (both == 0) return {};
        const Money factor = GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate);
        working.Add("Surr. Factor :", Fixed{factor});
        working.Add("Cash Value of G.A. + Bonus (Guranteed Value ) = ", Fixed{both}, "*", Fixed{factor}, "/100");
        return Percent(both, factor);
    }
};

class TDMPlan162 : public AdditionsThenBonusPlan {
public:
    TDMPlan162() : AdditionsThenBonusPlan(Plan162()) {}

    // Months count while premiums are paid; then the running year counts in full, after a single premium not at all.
    Money CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const override
    {
        const QDate premiumsEnd = args.DOC.addYears(args.PremiumPayingTerm);
        // The starting value is also the final one for a premium paying term of one year: whole
        // years since the start, without the running one.
        int months = 12 * WholeYears(args.DOC, args.AsOnDate);
        // While premiums are due, the date up to which they are paid decides, not the day of
        // reckoning: paid for three and a half years, that is 42 months.
        if (args.PremiumPayingTerm > 1)
            months = std::min(upTo, args.AsOnDate) < premiumsEnd ? WholeMonths(args.DOC, std::min(upTo, premiumsEnd)) : 12 * YearsInFull(args);
        // Without interim bonus the broken year is dropped, so 42 months become 36.
        if (args.NoInterimBonus) months -= months % 12;
        // The bounds keep the result within five years and never below zero. The divisor joins 12
        // months with a rate per thousand: at a rate of 50, 42 months and a sum of 5,00,000 give
        // 87,500.
        return Money::MulDiv(Row().GuranteedAddition * std::clamp(months, 0, 60), args.SumAssured, 12'000);
    }

protected:
    std::optional<Money> ValueOfPremiums(const BenefitArgs& args, const Premiums& premiums, Working& working) const override
    {
        // Four paid years are asked for. Someone who pays for one or two years can't reach that,
        // so for them four years must have passed and all premiums must be paid. Failing this
        // gives zero, not an empty result, so additions and bonus keep their value.
        const bool counts = premiums.Counted() > 0 && (args.PremiumPayingTerm > 2 ? YearsPaid(args) >= 4
                                                                                  : WholeYears(args.DOC, args.AsOnDate) >= 4 &&
                                                                                        PaidTo(args) >= args.DOC.addYears(args.PremiumPayingTerm));
        return counts ? Thirty(premiums, working) : Money();
    }
};

class TDMPlan167 : public AdditionsThenBonusPlan {
public:
    TDMPlan167() : AdditionsThenBonusPlan(Plan167()) {}

    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        return WholeYears(args.DOC, args.AsOnDate) < 3 ? Money() : AdditionsThenBonusPlan::CalcSpecialSurrenderValue(args, working);
    }

protected:
    std::optional<Money> ValueOfPremiums(const BenefitArgs&, const Premiums& premiums, Working& working) const override
    {
        // Empty on purpose, unlike in plan 162: when nothing beyond the first year's premiums is
        // paid, additions and bonus have no guaranteed value either.
        if (premiums.Counted() <= 0) return {};
        return Thirty(premiums, working);
    }
    Money ValueOfAdditions(const BenefitArgs& args, Working& working) const override
    {
        // Before the fourth paid year nothing is valued and nothing written, whereas the premiums
        // may already have a value.
        return YearsPaid(args) < 4 ? Money() : AdditionsThenBonusPlan::ValueOfAdditions(args, working);
    }
};
}

Modules GuaranteedAdditionPlans() { return {{112, New<TDMPlan112>}, {151, New<TDMPlan151>}, {162, New<TDMPlan162>}, {167, New<TDMPlan167>}}; }

}
