/*
 * Eight plans are set up here, six as plain trait rows and two with a class that overrides some
 * calculations and leaves the rest to its base. Loyal is the common start of 827 and 843, and 844
 * is taken from 843. Many of the lists hold overlapping lines or end in one without a condition,
 * so the narrower line has to stand first. Plan 815 needs the most care, since its rules change on
 * the day premiums end.
 */
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/modules/RecentRules.h"
#include "plans/modules/endowment/WholeLifeEndowment.h"
#include "plans/premium/RiderYears.h"

// Endowments sold from 2014 on.
namespace plans {
namespace {

PlanTraits Plan814()
{
    PlanTraits t = From2014(814);
    t.switches.FHasBenefitIllustration = true;
    t.policyChecks.push_back({.lines = {{226, Of::LastBirthday, Is::Below, {8}}}});
    t.finalBonusAt8 = IllustratedFinalBonus(35);
    // The line without a condition catches terms above 31 and must stay last. A term of 25 may
    // borrow 80 percent, a term of 35 only 60. In arrears each band gives ten points less.
    t.loan.percent = {{{.term = {0, 23}}, 90}, {{.term = {24, 27}}, 80}, {{.term = {28, 31}}, 70}, {{}, 60}};
    t.loan.percentInArrears = {{{.term = {0, 23}}, 80}, {{.term = {24, 27}}, 70}, {{.term = {28, 31}}, 60}, {{}, 50}};
    return t;
}

// No bonus, but a loyalty addition that counts the years after the fifth.
PlanTraits Loyal(int planNo)
{
    PlanTraits t = From2014(planNo);
    t.policyChecks.push_back({.lines = {{226, Of::LastBirthday, Is::Below, {8}}}});
    t.accidentRate = {{{}, 0.5}};
    // The same five years are both the least needed and the number taken off, so 12 years count as
    // 7.
    t.loyalty.leastYears = t.loyalty.yearsLess = 5;
    t.death.parts = WithLoyalty | WithAccident;
    t.death.loyaltyYears = Death::Begun;
    t.death.lapsed = t.death.reduced = Death::PaidUpAndLoyalty;
    t.benefitSum.percent = 0;
    return t;
}

PlanTraits Plan827()
{
    PlanTraits t = Loyal(827);
    t.sumRebate = {{{.sum = {1'50'000, Most}}, -1.5}};
    // The limit is one times the minimum held in the plan row, so it moves with that row and needs
    // no change here.
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}},
                   {275, Of::SumAssured, Is::Above, {1, Base::PlanMaxSA}},
                   {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.loan.percent = {{{}, 70}};
    t.loan.percentInArrears = {{{}, 60}};
    return t;
}

PlanTraits Plan843()
{
    PlanTraits t = Loyal(843);
    // A sum of 3,50,000 fits both lines. The higher threshold comes first so that it gets 2 and
    // not 1.5.
    t.sumRebate = {{{.sum = {3'00'000, Most}}, -2}, {{.sum = {2'00'000, Most}}, -1.5}};
    t.sumChecks = {{303, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}},
                   {303, Of::SumAssured, Is::Above, {1, Base::PlanMaxSA}},
                   {302, Of::SumAssured, Is::NotMultiple, {5'000}, {.sum = {0, 1'50'000}}},
                   {302, Of::SumAssured, Is::NotMultiple, {10'000}, {.sum = {Above(1'50'000), Most}}}};
    return t;
}

PlanTraits Plan844()
{
    PlanTraits t = Sister(Plan843(), 844);
    t.death.sumPercent = 110;
    return t;
}

// A death pays only accident cover and rider at once; a tenth of the sum assured follows every year, and the sum at maturity.
PlanTraits Plan833()
{
    PlanTraits t = From2014(833);
    t.accidentRate = {{{.term = Only(8)}, 1.5},   {{.term = Only(9)}, 1.4},  {{.term = Only(10)}, 1.35}, {{.term = Only(11)}, 1.3},
                      {{.term = {12, 13}}, 1.25}, {{.term = {14, 15}}, 1.2}, {{.term = {16, 19}}, 1.15}, {{.term = {20, 25}}, 1.1}};
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.policyChecks.push_back({.lines = {{261, Of::LastBirthday, Is::Below, {18}}}});
    // The two limits measure age differently. At 50 years and 7 months the nearest birthday is the
    // 51st, so the upper limit is already passed, though the last birthday was the 50th. The
    // messages in entryAge repeat the same limits and must be changed together with these.
    t.policyChecks.push_back({.lines = {{77, Of::NearestBirthday, Is::Above, {50}}}});
    t.entryAge = {{"Minimum age for Plan is 18 years Last Birthday", Of::LastBirthday, Is::Below, {18}},
                  {"Maximum age for Plan is 50 years Near Birthday", Of::NearestBirthday, Is::Above, {50}}};
    // The death rule is assigned as a whole, so anything the base row set in it and that isn't
    // named here goes back to its default.
    t.death = {.sumPercent = 0, .parts = WithAccident | WithNewTermRider, .rounded = true, .lapsed = Death::Full, .reduced = Death::Full};
    t.payoutList = ListTraits::IncomeAfterDeath;
    t.incomeAtEnd = true;
    t.loyaltyNotes = {"IDS_47"};
    t.ForRider(termRider, [](RiderRow& r) {
        r.youngest = 0;
        r.checkTerm = years::CheckFitsPolicy;
    });
    t.ForRider(newTermRider, [](RiderRow& r) { r.ratePlan = 833; });
    return t;
}

// The cover grows every five years.
PlanTraits Plan838()
{
    PlanTraits t = From2014(838);
    t.sumRebate = {{{.sum = {10'00'000, Most}}, -2.25}, {{.sum = {5'00'000, Most}}, -2}, {{.sum = {3'00'000, Most}}, -1.5}};
    t.sumChecks = {{180, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {8, Of::SumAssured, Is::NotMultiple, {10'000}}};
    t.policyChecks.push_back({.lines = {{258, Of::LastBirthday, Is::Below, {12}}}});
    t.death.planFactor = Death::Unused;
    t.death.yearlyIs = Death::Factor;
    // The yearly table decides in place of the factor from the plan row: a death in policy year 8
    // counts 125 percent, and from year 16 on the last line gives 200.
    t.death.yearly = {{{.policyYear = {1, 5}}, 100}, {{.policyYear = {6, 10}}, 125}, {{.policyYear = {11, 15}}, 150}, {{}, 200}};
    t.benefitSum.percent = 125;
    t.loan.percentInArrears = {{{}, 50}};
    return t;
}

// The sum assured is paid when premiums end, and the life stays covered for it up to the age of 100.
PlanTraits Plan815()
{
    PlanTraits t = From2014(815);
    t.switches.FHasBenefitIllustration = true;
    t.forFullTerm = false;
    t.sumRebate = {{{.sum = {10'00'000, Most}}, -3}, {{.sum = {5'00'000, Most}}, -2.5}, {{.sum = {2'00'000, Most}}, -1.5}};
    t.sumChecks = {{42, Of::SumAssured, Is::Below, {1'00'000}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.sumChoices = "100000,200000,500000,1000000";
    t.policyChecks.push_back({.lines = {{261, Of::LastBirthday, Is::Below, {18}}}});
    t.loyaltyNotes = {"IDS_48"};
    t.finalBonusAt8 = IllustratedFinalBonus(35);

    // Both percents are set in one statement so that the death benefit and the benefit sum stay
    // equal.
    t.death.sumPercent = t.benefitSum.percent = 125;
    t.death.accident = Death::WhilePaying;
    t.afterTerm.form = AfterTerm::ToAge100;
    t.acquired = {{{}, {.yearsPaid = 3, .yearsGone = 3, .beforeMaturity = false}}};
    // Cover goes on after the premiums end, so the age limit for a surrender is put out of reach.
    t.surrenderToAge = INT_MAX;
    t.loan.until = Loan::Age100;
    t.loan.whilePaying = true;
    t.loan.percent = {{{.term = {0, 23}}, 90}, {{.term = {24, 27}}, 80}, {{.term = {28, 31}}, 70}, {{}, 60}};
    t.loan.percentInArrears = {{{.term = {0, 27}}, 80}, {{.term = {28, 31}}, 60}, {{}, 50}};
    return t;
}

// Splits the policy at the end of the premiums. Before that day the death claim is held up by the
// surrender value and a guaranteed value exists; from that day on CoverForLife alone decides the
// claim and the guaranteed value is empty.
class TDMPlan815 : public WholeLifeEndowment {
public:
    TDMPlan815() : WholeLifeEndowment(Plan815()) {}

    // While premiums are paid it is never less than the surrender value, beside what accident cover and riders add.
    Money CalcDeathClaimValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        if (args.AsOnDate >= t.premiumsEnd) return CoverForLife(args);
        const Money claim = WholeLifeEndowment::CalcDeathClaimValue(args);
        // Before the start, and in status L or R, the claim stands as it is and no surrender value
        // is worked out.
        if (args.AsOnDate < args.DOC || t.status == "L" || t.status == "R") return claim;
        // A copy without accident amount and riders gives the claim for the basic cover alone. The
        // comparison needs it, because the surrender value may replace only that part.
        BenefitArgs basic = args;
        basic.AccidentAmount = 0;
        basic.Riders.clear();
        // The watch starts after the claim has been worked out, so what it reports concerns the
        // surrender value alone.
        RateWatch ofValue;
        const Money value = CalcSurrenderValue(args);
        // The flag is read and cleared in one step. If a rate was lacking, the value can't serve
        // as a floor, so the claim goes out without it and the gap is recorded.
        if (std::exchange(ofValue.lacks, false)) {    // It hardly ever exceeds the claim.
            RateWatch::MissAddition();
            return claim;
        }
        // Take a claim of 6,00,000, of which 5,00,000 is basic cover. A surrender value of
        // 5,50,000 lifts it to 6,50,000, since the other 1,00,000 is kept on top. A value of
        // 4,00,000 would give only 5,00,000, so the claim stays.
        return std::max(claim, claim - WholeLifeEndowment::CalcDeathClaimValue(basic) + value);
    }
    Money CalcGuaranteedSurrenderValue(const BenefitArgs& args, Working& working) const override
    {
        // The call names TDMPlan and so passes over the direct base class. Once premiums have
        // ended, nothing is added to the working either.
        return args.AsOnDate < Timeline(args, traits).premiumsEnd ? TDMPlan::CalcGuaranteedSurrenderValue(args, working) : Money();
    }
};

// Percent of the surrender value that may be lent, by completed years: those of terms up to 15, up to 20 and above.
Rates Loans817()
{
    // A row stands for one policy year from the first to the twelfth, a column for one band of
    // terms. Year 4 with a term of 18 reads the fourth row and the middle column: 50 percent.
    const double percents[][3] = {{0, 0, 0},    {55, 40, 30}, {60, 45, 30}, {65, 50, 35}, {75, 55, 40}, {80, 60, 45},
                                  {90, 65, 50}, {90, 75, 55}, {90, 80, 60}, {90, 90, 65}, {90, 90, 70}, {90, 90, 80}};
    const Years terms[] = {{INT_MIN, 15}, {16, 20}, {21, INT_MAX}};
    Rates rates;
    for (int year = 1; const auto& row : percents) {
        for (int i = 0; i < 3; ++i) rates.push_back({{.term = terms[i], .policyYear = Only(year)}, row[i]});
        ++year;
    }
    // Later years give 90 percent for every term. Without a condition this line fits everything,
    // so it must be added after the table.
    rates.push_back({{}, 90});
    return rates;
}

// For a single premium.
PlanTraits Plan817()
{
    PlanTraits t = Traditional(817);
    t.switches.FOffersClassExtra = t.switches.FHasBenefitIllustration = true;
    t.backdating = Backdating::Rounded;
    t.serviceTax = Always;
    t.notes = {"IDS_40"};
    t.payoutList = ListTraits::YearlyPayouts;
    // The thresholds fall from line to line, so 2,50,000 passes over the first and gets 25 off.
    t.sumRebate = {{{.sum = {3'00'000, Most}}, -30}, {{.sum = {2'00'000, Most}}, -25}, {{.sum = {1'00'000, Most}}, -18}};
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {1, Base::PlanMinSA}}, {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.policyChecks.push_back({.lines = {{270, Of::DaysOld, Is::Below, {90}}}});
    t.accident.ceiling = 0;
    t.riskStart = RiskAfterTwoYears();
    t.riskAge = DeathTraits::PlanBirthday;

    t.finalBonusAt8 = IllustratedFinalBonus(25);
    // The line for exactly 23 years goes to the front, where it is met before the more general
    // ones of the helper.
    t.finalBonusAt8.insert(t.finalBonusAt8.begin(), {{.yearsInForce = Only(23)}, 60});
    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.paidUp.leastValues = false;
    // The guaranteed share is 70 percent in the first policy year and 90 in all later ones.
    t.gsv.rate = {{{.policyYear = Only(1)}, 70}, {{}, 90}};
    t.loan.fromMonth = 12;
    t.loan.percent = Loans817();
    t.loan.percentInArrears = {};
    return t;
}

// Nothing is left of it once it has matured.
class TDMPlan817 : public TDMPlan {
public:
    TDMPlan817() : TDMPlan(Plan817()) {}

    Money CalcPaidUpValue(const BenefitArgs& args) const override
    {
        // The first day counts and the last doesn't: a policy of 12 years has no paid-up value
        // from its twelfth anniversary on, nor before it starts.
        const bool runs = args.DOC <= args.AsOnDate && args.AsOnDate < args.DOC.addYears(args.Term);
        return runs ? TDMPlan::CalcPaidUpValue(args) : Money();
    }
};
}

Modules RecentEndowmentPlans()
{
    // The number in front must agree with the one its function passes to the base row. Plans with
    // overrides are listed with New, since Data would take the traits alone.
    return {{814, Data<Plan814>}, {815, New<TDMPlan815>}, {817, New<TDMPlan817>}, {827, Data<Plan827>},
            {833, Data<Plan833>}, {838, Data<Plan838>},   {843, Data<Plan843>},   {844, Data<Plan844>}};
}

}
