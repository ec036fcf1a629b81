/*
 * Describes seven single-premium plans as layers of traits, and adds classes where a value needs
 * its own calculation. A plan starts from a shared helper, which rests on Traditional(), and then
 * overwrites what differs; a whole struct must therefore be assigned before its fields are
 * adjusted. In the classes, the public calculations build on one another: a change to
 * CalcLoyaltyAddition also reaches the maturity, death or surrender values that call it. The table
 * at the end ties each number to its traits and class.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"

// Single premiums without bonus that earn a loyalty addition; most are sold by the sum paid at maturity.
namespace plans {
namespace {

// Of what a single premium has earned; the interest follows the insurer's other rates by some months.
Loan LoanOfSurrenderValue()
{
    Loan loan;
    loan.of = Loan::SurrenderValue;
    loan.ifRowAllows = false;
    loan.least = 0;
    // The dated row stands before the open one, which would match as well. A policy of 2015 pays
    // 10.5, one that starts before April 2013 or after 8 June 2017 pays 10. Plans 808 and 813
    // borrow this list alone and keep other loan terms.
    loan.interest = {{{.doc = {{2013, 4, 1}, {2017, 6, 8}}}, 10.5}, {{}, 10}};
    return loan;
}

// A single premium that earns loyalty additions from the sixth year on.
PlanTraits WithLoyaltyAfterFive(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.backdating = Backdating::Rounded;
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.accident.ceiling = 0;
    t.loyalty.firstYearFor = "SP";
    t.loyalty.yearsLess = 4;
    t.loyalty.beforeEnd = 5;

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.gsv.form = GuaranteedValue::ShareOfPremiums;
    t.gsv.single = {{{.policyYear = Only(1)}, 70}, {{}, 90}};
    t.gsv.lines = GuaranteedValue::NoLines;
    t.gsv.pricedAnew = true;
    t.ssv.form = SpecialValue::OfMaturitySum;
    t.ssv.rounded = false;
    t.loan = LoanOfSurrenderValue();
    // Has to follow the assignment of the whole loan, which would overwrite it.
    t.loan.wholeRupees = false;
    return t;
}

// The premium buys a sum that is paid at maturity; ten times that premium are paid on death.
PlanTraits SoldByMaturitySum(int planNo)
{
    PlanTraits t = WithLoyaltyAfterFive(planNo);
    t.switches.FQuotedByMaturitySA = true;
    t.fixedRate = 100;
    t.sumRebateOf = PremiumTraits::OfMaturitySum;
    t.modeChecks = {};
    t.benefitSum = {.percent = 90, .rounded = true, .lessPremium = false, .withRiders = false};

    t.loyalty.basisCodes = "M, N";
    t.maturity = {.of = Maturity::MaturitySum, .parts = WithLoyalty, .unpaidYearsToo = true};
    t.paidUp.ofMaturitySum = true;
    t.whenPaidUp = {WhenPaidUp::Full, WhenPaidUp::Full, WhenPaidUp::Full, WhenPaidUp::Full};
    t.death.planFactor = Death::Unused;
    t.death.parts = WithLoyalty;
    t.gsv.benefits = 100;
    t.gsv.notBelowZero = false;
    return t;
}

PlanTraits Plan826()
{
    PlanTraits t = SoldByMaturitySum(826);
    // The least sum and the step appear again in the two sum checks below; change them together.
    t.maturitySum = {.term = 12, .step = 5'000, .least = 60'000};
    t.sumRebate = {{{.sum = {1'50'000, Below(4'00'000)}}, -15}, {{.sum = {4'00'000, Most}}, -20}};
    t.sumChecks = {{268, Of::MaturitySum, Is::Below, {60'000}}, {269, Of::MaturitySum, Is::NotMultiple, {5'000}}};
    // The two payouts and the 65 percent at maturity make up the whole sum: of 1'00'000, 15'000
    // are paid after 120 months, 20'000 after 132 and 65'000 at the end of the 12 years.
    t.payouts = {{Payout::MonthsFromStart, 120, 15}, {Payout::MonthsFromStart, 132, 20}};
    t.maturity.percent = 65;
    t.paidUp.lessBenefits = true;
    t.ssv.early = EachMonths(6, 3, {20.31, 40.64, 42.23});
    t.ssv.lessBenefits = true;
    t.loan.percent = {{{.policyYear = Only(1)}, 0}, {{.policyYear = {2, 3}}, 50},   {{.policyYear = {4, 6}}, 60},
                      {{.policyYear = {7, 9}}, 70}, {{.policyYear = {10, 12}}, 90}, {{}, 100}};
    return t;
}

// Nothing is paid before maturity, and a child's risk starts the day before the anniversary at the age of eight.
PlanTraits WithoutPayouts(int planNo)
{
    PlanTraits t = SoldByMaturitySum(planNo);
    t.payoutList = ListTraits::YearlyPayouts;
    // Sets two fields and leaves the kind of sum and the loyalty part from SoldByMaturitySum in
    // force.
    t.maturity.rounded = t.maturity.onlyThatMonth = true;
    t.riskStart = {{{.age = {0, 7}}, {.untilAge = 8, .daysLess = 1}}};
    t.riskAge = DeathTraits::PlanBirthday;
    t.loan.fromMonth = 3;
    return t;
}

PlanTraits Plan831()
{
    PlanTraits t = WithoutPayouts(831);
    t.maturitySum = {.term = 12, .step = 10'000, .least = 75'000, .freeUpTo = 75'000};
    t.sumRebate = {{{.sum = {2'00'000, Below(4'00'000)}}, -15}, {{.sum = {4'00'000, Most}}, -20}};
    t.sumChecks = {{285, Of::MaturitySum, Is::Below, {75'000}}};
    // Drops the 90 percent and its flags set by SoldByMaturitySum and goes back to the defaults of
    // the struct.
    t.benefitSum = {};
    t.ssv.early = EachMonths(6, 3, {20.31, 40.64, 42.23});
    // The lower bound is open, so this covers whoever is 45 or younger. In the list below each row
    // for the young precedes the row for the same years without an age, which would match them
    // too: in year 5 a holder of 40 gets 70 percent and one of 50 gets 45. From year 10 on age no
    // longer counts.
    const Years young{INT_MIN, 45};
    t.loan.percent = {{{.age = young, .policyYear = {1, 3}}, 55},
                      {{.policyYear = {1, 3}}, 40},
                      {{.age = young, .policyYear = {4, 6}}, 70},
                      {{.policyYear = {4, 6}}, 45},
                      {{.age = young, .policyYear = {7, 9}}, 80},
                      {{.policyYear = {7, 9}}, 65},
                      {{.policyYear = {10, 12}}, 90},
                      {{}, 100}};
    t.loyaltyNotes = {"IDS_46"};
    return t;
}

PlanTraits Plan837()
{
    PlanTraits t = WithoutPayouts(837);
    t.maturitySum = {.term = 15, .step = 20'000, .least = 1'00'000};
    // The upper ends are inclusive and leave no gap for whole rupees: 4'99'999 still earns 15, and
    // 5'00'000 earns 20.
    t.sumRebate = {{{.sum = {2'00'000, 4'99'999}}, -15}, {{.sum = {5'00'000, 9'99'999}}, -20}, {{.sum = {10'00'000, Most}}, -25}};
    t.sumChecks = {{293, Of::MaturitySum, Is::Below, {1'00'000}}, {294, Of::MaturitySum, Is::NotMultiple, {20'000}}};
    t.ssv.early = EachMonths(6, 3, {17.29, 34.57, 35.92});
    // Here the young end at 35, not at 45 as in plan 831; the rows again need the age-bound one
    // first.
    const Years young{INT_MIN, 35};
    t.loan.percent = {{{.age = young, .policyYear = {1, 3}}, 55},
                      {{.policyYear = {1, 3}}, 35},
                      {{.age = young, .policyYear = {4, 6}}, 65},
                      {{.policyYear = {4, 6}}, 50},
                      {{.age = young, .policyYear = {7, 9}}, 75},
                      {{.policyYear = {7, 9}}, 70},
                      {{.policyYear = {10, 12}}, 80},
                      {{.policyYear = {13, 15}}, 85},
                      {{}, 100}};
    return t;
}

// The cover is ten times the tabular premium at least.
PlanTraits Plan846()
{
    PlanTraits t = WithLoyaltyAfterFive(846);
    t.payoutList = ListTraits::YearlyPayouts;
    t.sumRebate = {{{.sum = {1'50'000, 2'99'999}}, -15}, {{.sum = {3'00'000, 4'99'999}}, -20}, {{.sum = {5'00'000, Most}}, -25}};
    t.accidentRate = {{{}, 9.1}};
    // Replaces the ceiling of 0 that WithLoyaltyAfterFive sets.
    t.accident.ceiling = 1'00'00'000;
    t.accident.step = 10'000;
    t.sumStep = 10'000;
    t.benefitSum.lessPremium = false;
    // The last two checks split at 3'00'000 and do not overlap: 2'95'000 passes as a multiple of
    // 5'000, while 3'10'000 fails because it is no multiple of 20'000.
    t.sumChecks = {{98, Of::SumAssured, Is::Below, {75'000}},
                   {111, Of::SumAssured, Is::NotMultiple, {5'000}, {.sum = {0, Below(3'00'000)}}},
                   {295, Of::SumAssured, Is::NotMultiple, {20'000}, {.sum = {3'00'000, Most}}}};
    t.riskStart = {{{.age = {0, 7}}, {.untilAge = 8, .daysLess = 1}}};
    t.riskAge = DeathTraits::PlanBirthday;
    t.loyalty.basisCodes = "Y, S";
    t.ssv.early = EachMonths(6, 3, {24.35, 48.7,  50.18, 51.65, 53.23, 54.8, 56.49, 58.18, 60.0,  61.81, 63.05,
                                    64.29, 66.17, 68.05, 70.08, 72.11, 74.3, 76.48, 78.78, 81.08, 86.41, 91.74});
    // Both rows are added behind the table, and the open one must stay last since it matches any
    // month. It repeats the table's last factor.
    t.ssv.early.push_back({{.monthsGone = {0, 2}}, 0});
    t.ssv.early.push_back({{}, 91.74});    // until maturity
    t.loan.fromMonth = 3;
    t.loan.percent = {{{}, 90}};
    return t;
}

// Measures cover by the tabular premium, which the traits can't express. Ten times that premium
// exceeds the sum assured as soon as the rate is above 100 per thousand, so the comparison matters
// for high rates.
class TDMPlan846 : public TDMPlan {
public:
    TDMPlan846() : TDMPlan(Plan846()) {}

    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // The day of maturity is already outside: from then on nothing is due on death.
        if (args.AsOnDate < args.DOC || args.AsOnDate >= t.maturity) return {};
        if (args.AsOnDate < GetBonusCalcDate(args)) return CalcBasicInstalment(args);
        // With a sum assured of 1'50'000, a rate of 110 and an instalment of 16'000, the
        // candidates are 1'50'000, 20'000 and 1'65'000, and the last one wins.
        const Money sum = std::max({args.SumAssured, Percent(CalcBasicInstalment(args), 125), TabularPremium(args) * 10});
        BenefitArgs then = args;
        then.OnDeath = true;
        // The addition is worked out for the years begun, but whether it is due at all depends on
        // the timeline's years, tested below against five.
        then.Years = BegunYears(args.DOC, args.AsOnDate);
        return sum + args.AccidentAmount + (t.years < 5 ? Money() : CalcLoyaltyAddition(then));
    }
    // The loyalty addition is worth its full amount.
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        BenefitArgs then = args;
        // Switched off for the base calculation so that the addition is neither reduced by the
        // surrender factor nor counted twice; the caller's setting is put back before the addition
        // is worked out and added.
        then.HasLoyaltyAddition = false;
        const Money value = TDMPlan::CalcSpecialSurrenderValue(then, working);
        then.HasLoyaltyAddition = args.HasLoyaltyAddition;
        then.Years = Timeline(args, traits).years;
        return then.Years < 5 ? value : value + CalcLoyaltyAddition(then);
    }
    Money GetBenefitSA(const TPolicyDetail& policy) const override
    {
        TPolicyDetail whole = policy;    // Nobody is asked for the only term that there is.
        const int age = GetAge(whole.HolderBirthDate, whole.DOC);
        // Fills a value that is still 0, and then only if the list offers exactly one choice; with
        // none or several it stays 0.
        const auto complete = [](int& years, const std::vector<int>& list) {
            if (!years && list.size() == 1) years = list[0];
        };
        // The term comes first because the list of premium paying terms is asked for with it.
        complete(whole.Term, GetTermList(age, whole.DOC));
        complete(whole.PremiumPayingTerm, GetPPTList(age, whole.Term, whole.DOC));
        const Money premium = TabularPremium(whole);
        // A tabular premium of 16'500 gives 1'48'500. Without a rate the base method answers, with
        // the policy as it was passed in rather than the completed copy.
        return premium > 0 ? RoundAmount(premium * 9) : TDMPlan::GetBenefitSA(policy);
    }

private:
    Money TabularPremium(const TPolicyDetail& policy) const
    {
        // The rate is per thousand of the sum assured, so 110 on 1'50'000 gives 16'500. No rebate
        // is taken off here.
        return Money::MulDiv(GetBasicPremiumRate(policy, GetAge(policy.HolderBirthDate, policy.DOC)), policy.SumAssured, 1'000);
    }
};

// Those of 2012. A loyalty addition is paid at the end alone.
PlanTraits LoyalAtTheEnd(int planNo)
{
    PlanTraits t = Traditional(planNo);
    t.backdating = Backdating::LessOne;
    t.backdatingInterest = 10;
    t.serviceTax = Always;
    t.accident.ceiling = 0;
    t.loyalty.onlyAtMaturity = true;
    t.loyalty.firstYearFor = "SYPMN";
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 1}}};
    t.gsv.form = GuaranteedValue::ShareOfPremiums;
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    t.gsv.pricedAnew = true;
    return t;
}

// Once due, the loyalty addition stays due.
class LoyalAtTheEndPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

    Money CalcLoyaltyAddition(const BenefitArgs& args) const override
    {
        BenefitArgs then = args;
        // A later date is moved back to the end of the term, since the traits grant the addition
        // at maturity alone; earlier dates pass unchanged. A policy of 10 years asked about in its
        // twelfth year is treated as on its maturity date.
        then.AsOnDate = std::min(args.AsOnDate, args.DOC.addYears(args.Term));
        return TDMPlan::CalcLoyaltyAddition(then);
    }
};

PlanTraits Plan808()
{
    PlanTraits t = LoyalAtTheEnd(808);
    t.fixedRate = 100;
    t.sumChecks = {{180, Of::SumAssured, Is::Below, {1'50'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.modeChecks = {{180, Of::Premium, Is::Below, {30'000}}};
    t.benefitSum = {.percent = 80, .rounded = true, .lessPremium = false, .withRiders = false};
    t.loyalty.basisCodes = "S, Y, M";
    t.death.planFactor = Death::Unused;
    t.death.parts = 0;
    t.loan.ninths = 7;
    // Takes the interest rows and nothing else; the other loan terms stay those of Traditional(),
    // apart from the ninths.
    t.loan.interest = LoanOfSurrenderValue().interest;
    t.paidUp.ofMaturitySum = true;
    t.breakup.form = Breakup::MaturityValue;
    return t;
}

// A fifth of the sum assured, at a rate of its own, is paid at maturity.
class TDMPlan808 : public LoyalAtTheEndPlan {
public:
    TDMPlan808() : LoyalAtTheEndPlan(Plan808()) {}

    Money CalcMaturitySA(const TPolicyDetail& policy, Money sum) const override
    {
        // The look-up uses a fixed 1 and 10, not the policy's own terms, so the result depends on
        // start date and age. Without a row the maturity sum is zero, and so are the values built
        // on it.
        const auto* row = RateRow({.DOC = policy.DOC, .PremiumPayingTerm = 1}, GetAge(policy.HolderBirthDate, policy.DOC), 10);
        if (!row) return {};
        const Money basic = sum / 5;
        // The extra is a percentage of the rate, not of the sum. A sum of 2'50'000 has a fifth of
        // 50'000; a tabulated 2'000 rises by 1.25 percent to 2'025 and yields 1'01'250. Sums in
        // steps of 5'000 give fifths in steps of 1'000, so none falls between 99'000 and 1'00'000.
        const Money more = basic >= 1'00'000 ? 3 : basic >= 50'000 && basic <= 99'000 ? 1.25 : 0;
        return RoundAmount(Money::MulDiv(basic, row->Amount + Percent(row->Amount, more), 1'000));
    }
    Money CalcLoyaltyAddition(const BenefitArgs& args) const override
    {
        Assumptions basis = args;
        // Works on a copy, and the loaded basis serves just to choose the sum below; the base
        // method still receives the caller's basis.
        if (basis.LoyaltyBasis.isEmpty()) LoadLoyaltyDefaults(basis);
        BenefitArgs of = args;
        // For S, P and Y the addition is reckoned on the sum assured, for a basis such as M on the
        // maturity sum. The call then goes through LoyalAtTheEndPlan to keep its limit on the
        // date.
        if (!QString("SPY").contains(basis.LoyaltyBasis)) of.SumAssured = CalcMaturitySA(args, args.SumAssured);
        return LoyalAtTheEndPlan::CalcLoyaltyAddition(of);
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        // Pays nothing until the timeline's years equal the term, and nothing for a term of 0.
        if (!args.Term || Timeline(args, traits).years != args.Term) return {};
        return RoundAmount(CalcMaturitySA(args, args.SumAssured) + CalcLoyaltyAddition(args));
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        // Applies the factor to the maturity sum alone: no loyalty addition enters, and no working
        // lines are written.
        return RoundAmount(Percent(CalcMaturitySA(args, args.SumAssured), GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate)));
    }
};

PlanTraits Plan809()
{
    PlanTraits t = LoyalAtTheEnd(809);
    t.notes = {"IDS_40"};
    t.sumRebate = {{{.sum = {6'00'000, Most}}, -3}, {{.sum = {4'00'000, Most}}, -2}};
    t.sumChecks = {{57, Of::SumAssured, Is::Below, {2'00'000}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.loyalty.basisCodes = "S, Y, M, N";
    t.loan = LoanOfSurrenderValue();
    // Must come after the loan is replaced as a whole in the line above.
    t.loan.percent = {{{}, 70}};
    return t;
}

PlanTraits Plan813()
{
    PlanTraits t = SoldByMaturitySum(813);
    t.maturitySum = {.term = 10, .step = 5'000, .least = 60'000, .rounding = MaturitySum::Nearest};
    t.sumRebate = {};
    t.sumChecks = {{268, Of::MaturitySum, Is::Below, {60'000}}, {269, Of::MaturitySum, Is::NotMultiple, {5'000}}};
    t.backdatingInterest = 10;
    t.loyalty.firstYearFor = "SYPMN";
    // Undoes the loan on the surrender value that came with SoldByMaturitySum, and with it the
    // unrounded amounts; the lines below then adjust the restored loan.
    t.loan = Traditional(813).loan;
    t.loan.interest = LoanOfSurrenderValue().interest;
    t.loan.ninths = 6;
    t.loan.ninthsStep = 250;
    t.loyalty.ofUnsteppedSum = true;
    return t;
}

// The loyalty addition grows by a tenth a year; large sums are raised at maturity.
class TDMPlan813 : public TDMPlan {
public:
    TDMPlan813() : TDMPlan(Plan813()) {}

    Money CalcLoyaltyAddition(const BenefitArgs& args) const override
    {
        // Scales the base result by the years over ten: an addition of 10'000 counts as 9'000
        // after nine years and in full after ten.
        return RoundAmount(Money::MulDiv(TDMPlan::CalcLoyaltyAddition(args), Timeline(args, traits).years, 10));
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        if (!args.Term || Timeline(args, traits).years != args.Term) return {};
        return RoundAmount(RaisedSum(args) + CalcLoyaltyAddition(args));
    }
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        BenefitArgs bare = args;
        // The base method runs without the addition because LateLoyalty adds it from the original
        // arguments; leaving the flag on could count it twice.
        bare.HasLoyaltyAddition = false;
        return RoundAmount(TDMPlan::CalcGuaranteedSurrenderValue(bare, working) + LateLoyalty(args));
    }
    Money CalcSpecialSurrenderValue(const BenefitArgs& args, Working&) const override
    {
        // The factor reduces the raised sum, but the loyalty addition is added afterwards at its
        // scaled amount.
        return RoundAmount(Percent(RaisedSum(args), GetSpecialSurrenderFactor(args, Timeline(args, traits).factorDate)) + LateLoyalty(args));
    }
    Money CalcSAOfMaturitySA(const TPolicyDetail& policy, Money maturitySum) const override    // ten premiums of whole rupees
    {
        // Rounding comes before the multiplication so that the sum assured is exactly ten times a
        // whole premium: 29'688.75 becomes 29'689 and the sum 2'96'890.
        return RoundAmount(Money::MulDiv(maturitySum, MaturitySumRate(policy), 1'000)) * 10;
    }
    Found CalcSAFromPremium(const TPolicyDetail& policy, Money premium, bool) const override
    {
        TPolicyDetail tried = Bare(policy);
        // No search is needed, as the sum is ten times the premium. The premium returned with it
        // is calculated afresh from that sum and need not equal the one passed in.
        tried.SumAssured = premium * 10;
        return {tried.SumAssured, CalcPremiumWithWorking(tried)};
    }

private:
    Money RaisedSum(const TPolicyDetail& policy) const
    {
        const Money sum = CalcMaturitySA(policy, policy.SumAssured);
        // The bands are judged by the maturity sum, not the sum assured, and the raise applies to
        // the whole of it: 2'00'000 becomes 2'07'000. Maturity and special surrender both use
        // this, so they stay in line.
        return sum + Percent(sum, sum >= 4'00'000 ? 4.5 : sum >= 1'50'000 ? 3.5 : 0);
    }
    // Nothing before the ninth year is complete; after that the scaled addition, which is nine
    // tenths at nine years.
    Money LateLoyalty(const BenefitArgs& args) const { return Timeline(args, traits).years < 9 ? Money() : CalcLoyaltyAddition(args); }
};
}

Modules MaturitySumPlans()
{
    // Plan 809 has no class of its own but needs the limit on the loyalty date, so its data is
    // paired with LoyalAtTheEndPlan.
    return {{808, New<TDMPlan808>}, {809, Data<Plan809, LoyalAtTheEndPlan>},
            {813, New<TDMPlan813>}, {826, Data<Plan826>},
            {831, Data<Plan831>},   {837, Data<Plan837>},
            {846, New<TDMPlan846>}};
}

}
