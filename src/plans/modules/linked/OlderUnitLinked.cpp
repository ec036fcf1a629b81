/*
 * Describes the unit-linked plans 173, 180, 187, 188 and 193 as PlanTraits values and registers
 * them under their numbers. Four start from SumAtRisk, plan 173 from UnitLinked; the plan's
 * function then overwrites fields, so a shared helper has to run before the lines that refine what
 * it sets. The tables run from narrow conditions to wide ones, with the empty condition last as
 * the remainder. Limits on the sum stand twice, as refusals in policyChecks and as bounds in
 * leastSum and mostSum, and have to be changed together. Plans 173 and 187 also override
 * calculations of UnitLinkedPlan.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/units/UnitLinkedPlan.h"

// Unit-linked plans sold until 2010. Who stops paying keeps his fund.
namespace plans {
namespace {

using namespace years;

// ---- What plan 180 and its successors share

// The fund pays for what it doesn't cover of the sum assured, and can be drawn on after three years.
PlanTraits SumAtRisk(int planNo)
{
    PlanTraits t = UnitLinked(planNo);
    t.withdrawal = true;
    t.entryAges = {0, 65};
    t.entryAge = OldestAtEntry(65);
    t.sumChoices = "5000";
    t.leastAccident = 25'000;
    // A child of 3 waits until age 7, one of 8 waits two years, one of 11 a single year. From 12
    // on no row applies. Plan187 empties this table because it takes nobody so young.
    t.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 10}}, {.years = 2}}, {{.age = Only(11)}, {.years = 1}}};
    t.unit.stepOfYear = AnyMode;
    // The fee is 60 in the first policy year and 20 in later ones. Plan193 gets a new table from
    // EndAfterRevivalPeriod.
    t.unit.admin = {{{.policyYear = Only(1)}, 60}, {{}, 20}};
    return t;
}

// Age 65 at the nearest birthday still passes and 66 doesn't. A child born on the day itself is 0
// days old and passes too; a birth after that day gives a negative number and is refused under the
// same code.
const Checks BornAndUpTo65{{124, Of::NearestBirthday, Is::Above, {65}}, {124, Of::DaysOld, Is::Below, {0}}};
// The two amounts meet at a term of ten years, where half of ten premiums is five. That is why the
// tables below change from one to the other between 10 and 11. For 10,000 a year they give 50,000
// at term 10 and 100,000 at term 20.
const Amount FivePremiums{5, Base::AnnualPremium, 5'000}, HalfOfAllPremiums{0.5, Base::AnnualTimesTerm, 5'000};
// For a premium of 40,000 the sum may reach 200,000 if the policy ends by age 65, 1,20,000 by 70
// and 1,00,000 later. The last row names no end age and so takes what the first two leave.
const Table<Amount> MostForSinglePremium{{{.modes = P, .endAge = {0, 65}}, {5, Base::Premium}},
                                         {{.modes = P, .endAge = {66, 70}}, {3, Base::Premium}},
                                         {{.modes = P}, {2.5, Base::Premium}}};
// The ceilings of MostForSinglePremium again, with a code of their own for each band of end ages.
// A check stands by itself, so the last one has to name its ages from 71, where the table above
// can leave them out.
const Checks SumOfSinglePremium{{137, Of::SumAssured, Is::Below, {1.25, Base::Premium}, {.modes = P}},
                                {138, Of::SumAssured, Is::Above, {5, Base::Premium}, {.modes = P, .endAge = {0, 65}}},
                                {139, Of::SumAssured, Is::Above, {3, Base::Premium}, {.modes = P, .endAge = {66, 70}}},
                                {140, Of::SumAssured, Is::Above, {2.5, Base::Premium}, {.modes = P, .endAge = {71, 999}}}};
// Percentages of a premium that buy units. The .sum bands measure the premium, not the sum
// assured: they begin at the 5,000 a year that plan 180 asks for. Of 80,000 the first year invests
// 74.5 percent, or 59,600, the next two 76,000 each, later ones 78,000. The row with 0 catches
// first-year premiums outside the bands, which would otherwise reach the 97.5 at the end.
const Rates RegularShareOf180{{{.policyYear = Only(1), .sum = {5'000, 75'000}}, 73.5},
                              {{.policyYear = Only(1), .sum = {75'001, 1'50'000}}, 74.5},
                              {{.policyYear = Only(1), .sum = {1'50'001, 3'00'000}}, 76},
                              {{.policyYear = Only(1), .sum = {3'00'001, Most}}, 77},
                              {{.policyYear = Only(1)}, 0},
                              {{.policyYear = {2, 3}}, 95},
                              {{}, 97.5}};

// Takes the first list by value, so the shared constants stay as they are, and keeps both lists in
// order, which matters for tables read from narrow to wide. Line is deduced from the first
// argument alone if the second is written in braces, as in mostSum of Plan180.
template<class Line> std::vector<Line> Then(std::vector<Line> first, const std::vector<Line>& more)
{
    first.insert(first.end(), more.begin(), more.end());
    return first;
}

// ---- The plans

PlanTraits Plan180()
{
    PlanTraits t = SumAtRisk(180);
    // Both ages have to fit: a child of 3 needs at least 15 years to reach 18, and someone of 65
    // can take 10 at most before 75.
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 20, .when = {.age = {0, 65}, .endAge = {18, 75}}}};
    t.ppts = {{Offer::Fixed, 1}, {Offer::PolicyTerm}};

    t.modeChecks = {{28, Of::Premium, Is::Below, {10'000}, {.modes = P}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = Regular}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}}};
    const Checks sums{{136, Of::SumAssured, Is::Below, FivePremiums, {.modes = Regular, .term = {0, 10}}},
                      {136, Of::SumAssured, Is::Below, HalfOfAllPremiums, {.modes = Regular, .term = {11, 99}}},
                      {141, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = Regular, .age = {0, 55}}},
                      {142, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = Regular, .age = {56, 999}}}};
    // Age comes first, then the mode and its premium, then the sum, whose limits are multiples of
    // that premium.
    t.policyChecks = {{.lines = BornAndUpTo65}, {Ask::Mode}, {.lines = Then(SumOfSinglePremium, sums)}};
    // The row for P has to lead, as the others name no mode: behind them a policy of mode P with a
    // term of 5 would be held to five annual premiums instead of 1.25 premiums.
    t.leastSum = {{{.modes = P}, {1.25, Base::Premium}}, {{.term = {0, 10}}, FivePremiums}, {{}, HalfOfAllPremiums}};
    // With 10,000 a year the sum may reach 2,00,000 at entry age 55 and 1,00,000 at 56. Mode P
    // doesn't get that far, since the last row of MostForSinglePremium takes what is left of it.
    t.mostSum = Then(MostForSinglePremium, {{{.age = {0, 55}}, {20, Base::AnnualPremium}}, {{}, {10, Base::AnnualPremium}}});
    t.premiumStep = {{{}, 1'000}};
    t.sought = {.least = {{{.modes = P}, 10'000}, {{}, 5'000}}, .sum = MostForSinglePremium};

    const Rates single{{{.modes = P, .sum = {0, 4'00'000}}, 95.75},
                       {{.modes = P, .sum = {4'00'001, 6'00'000}}, 96},
                       {{.modes = P, .sum = {6'00'001, Most}}, 96.75},
                       {{.modes = P}, 0}};
    // The rows for P go in front because those of RegularShareOf180 name no mode. The other way
    // round, 50,000 paid in mode P would be allocated 73.5 percent in the first year instead of
    // 95.75.
    t.unit.allocated = Then(single, RegularShareOf180);
    TaxRisksOnly(t.unit);
    t.unit.withdrawal.stays = {{{.modes = P}, {5'000}}, {{}, {2, Base::AnnualPremium}}};

    ChargeIllnessUpTo<20>(t);
    // Has to follow ChargeIllnessUpTo, which sets offeredPpt as well. Payment ends after 20 years
    // or at 60: at 35 the result is 20, at 45 it is 15. The offered term stays as the helper left
    // it.
    t.ForRider(criticalIllness, [](RiderRow& r) { r.offeredPpt = [](const RiderYears& y) { return std::min(20, 60 - y.nearestBirthday); }; });
    return t;
}

// Five years of premiums: those of the first are four times as large as the others.
PlanTraits Plan187()
{
    PlanTraits t = SumAtRisk(187);
    t.standing.coverMonths = 24;
    t.switches.FUsesRatePeriods = true;
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 20, .when = {.age = {12, 60}, .endAge = {18, 65}}}};
    t.ppts = {{.of = Offer::Fixed, .from = 5, .when = {.term = {1, 99}}}};
    t.entryAges = {12, 60};
    t.entryAge = OldestAtEntry(60);
    // Added after the assignment above, which would discard it. The two limits count age
    // differently: a child of 11 years and 8 months is 12 by nearest birthday but 11 by last
    // birthday, and is refused.
    t.entryAge.push_back({"Minimum age for Plan is 12 years Last Birthday", Of::LastBirthday, Is::Below, {12}});
    t.riskStart = {};
    t.accidentEndAge = {{{}, 65}};

    t.modeChecks = {{147, Of::AnnualPremium, Is::Below, {20'000}}};
    // The sum isn't chosen here: Is::Different refuses whatever departs from the one amount that
    // the premium and the term give. With 20,000 in the first year that is 1,00,000 for 10 years
    // and 2,00,000 for 20.
    t.policyChecks = {{.lines = {{146, Of::LastBirthday, Is::Below, {12}}, {146, Of::NearestBirthday, Is::Above, {60}}}},
                      {Ask::Mode},
                      {.lines = {{136, Of::SumAssured, Is::Different, FivePremiums, {.term = {0, 10}}},
                                 {136, Of::SumAssured, Is::Different, HalfOfAllPremiums, {.term = {11, 99}}}}},
                      {.lines = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}}}};
    // One table serves as both bounds, which pins the sum. ProjectUnits of TDMPlan187 relies on
    // that to recognise a premium that is too small for its sum.
    t.leastSum = t.mostSum = {{{.term = {0, 10}}, FivePremiums}, {{}, HalfOfAllPremiums}};
    t.leastPremium = {{{.modes = Y}, 20'000}, {{.modes = H}, 10'000}, {{.modes = Q}, 5'000}};
    t.sought = {.least = {{{}, 20'000}}, .step = {{{}, 20'000}}};
    t.benefitSum.of = BenefitSum::SumLessPremium;

    // Of a first premium of 20,000, 85 percent or 17,000 is invested. The later premium is a
    // quarter of it, 5,000, of which 97.5 percent or 4,875 is invested whatever its size.
    t.unit.allocated = {{{.policyYear = Only(1), .sum = {20'000, 2'00'000}}, 85},
                        {{.policyYear = Only(1), .sum = {2'00'001, 3'00'000}}, 85.5},
                        {{.policyYear = Only(1), .sum = {3'00'001, 6'00'000}}, 86},
                        {{.policyYear = Only(1), .sum = {6'00'001, Most}}, 86.5},
                        {{.policyYear = Only(1)}, 0},
                        {{}, 97.5}};
    TaxRisksOnly(t.unit);
    t.unit.withdrawal.stays = {{{}, {10'000}}};
    return t;
}

// Plan 187 with its falling premium. The premium of a policy is that of the first year, and the
// later one is derived from it here, both for quotations by year and for instalments by date.
class TDMPlan187 : public UnitLinkedPlan {
public:
    TDMPlan187() : UnitLinkedPlan(Plan187()) {}
    // One year for each of the two premiums: 0 stands for the first policy year and 2 for the
    // later ones. They have to fit the comparison in CalcPremiumWithWorking.
    std::vector<int> GetApplicableYearList() const override { return {0, 2}; }
    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override
    {
        working.Clear();
        // Years 0 and 1 both mean the first premium. One of 20,000 becomes 5,000 from year 2 on.
        return year < 2 ? policy.Premium : RoundAmount(policy.Premium / 4);
    }
    // Of a stored policy that was imported or converted only the later premium may be known. That alone doesn't buy so large a sum.
    Money ProjectUnits(const BenefitArgs& args, const Growth& growth) const override
    {
        BenefitArgs sold = args;
        // The least sum is also the exact one, so a larger sum shows that the stored premium is
        // the later one. With 5,000 and a term of 10 the least sum is 25,000; a stored sum of
        // 1,00,000 exceeds it and the premium becomes 20,000. If 20,000 was stored, the least sum
        // is 1,00,000 itself and nothing changes. The copy is needed because args is const.
        if (args.StoredKey && args.SumAssured > GetMinSA(args)) sold.Premium *= 4;
        return UnitLinkedPlan::ProjectUnits(sold, growth);
    }

protected:
    Money InstalmentOn(const BenefitArgs& args, QDate date) const override
    {
        // The first anniversary already belongs to the second year: for a start on 1 March 2009
        // the full premium holds until 28 February 2010 and the quarter from 1 March. A start on
        // 29 February has its anniversary on the 28th, as QDate::addYears moves to the last valid
        // day.
        return CalcPremiumWithWorking(args, date < args.DOC.addYears(1) ? 1 : 2, NoWorking);
    }
};

// Its limits changed in 2010.
PlanTraits Plan188()
{
    PlanTraits t = SumAtRisk(188);
    t.standing.coverMonths = 24;
    t.switches.FTargetIsSurrenderValue = t.switches.FAgeBasisForMinors = true;
    // The shortest term rises from 5 to 10 years for policies that start in 2010 or later; the
    // ages stay the same.
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 20, .when = {.doc = Before2010, .age = {0, 65}, .endAge = {18, 75}}},
               {.of = Offer::Fixed, .from = 10, .to = 20, .when = {.doc = Since2010, .age = {0, 65}, .endAge = {18, 75}}}};
    // Paying for five years is tied to the term from 2010 on: it goes with 10 years or with 15 to
    // 20, so terms of 11 to 14 leave one, three or four years. The end age of 70 for three years
    // before 2010 is checked again in policyChecks, under code 150.
    t.ppts = {{Offer::Fixed, 1},
              {.of = Offer::Fixed, .from = 3, .when = {.doc = Before2010, .endAge = {0, 70}}},
              {.of = Offer::Fixed, .from = 3, .when = {.doc = Since2010}},
              {Offer::Fixed, 4},
              {.of = Offer::Fixed, .from = 5, .when = {.doc = Before2010}},
              {.of = Offer::Fixed, .from = 5, .when = {.doc = Since2010, .term = Only(10)}},
              {.of = Offer::Fixed, .from = 5, .when = {.doc = Since2010, .term = {15, 20}}}};
    t.accident.topAge = 60;

    // Mode E is taken out because its limits are set on the single instalment, while the other
    // regular modes are measured by the premium of a whole year.
    const unsigned yearly = Regular & ~E;
    t.modeChecks = {{148, Of::Premium, Is::Below, {20'000}, {.modes = P, .doc = Before2010}},
                    {191, Of::Premium, Is::Below, {1'000}, {.modes = E, .doc = Before2010}},
                    {151, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly, .doc = Before2010}},
                    {184, Of::Premium, Is::Below, {40'000}, {.modes = P, .doc = Since2010}},
                    {190, Of::Premium, Is::Below, {1'500}, {.modes = E, .doc = Since2010}},
                    {192, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .doc = Since2010}}};
    // On the first day of 2010 the new sum was still a least one; after it there is no other.
    const QDate fixed(2010, 1, 2);
    // Take 15,000 a year and a term of 20. Before 2010 the first line asks for ten premiums,
    // 1,50,000. On 1 January 2010 only the second still holds and asks for at least 75,000. From 2
    // January the third demands exactly 75,000. For short terms before 2010 the second line is the
    // one that counts.
    const Checks sums{{136, Of::SumAssured, Is::Below, HalfOfAllPremiums, {.modes = Regular, .doc = Before2010, .term = {11, 99}}},
                      {136, Of::SumAssured, Is::Below, FivePremiums, {.modes = Regular, .doc = Before(fixed)}},
                      {165, Of::SumAssured, Is::Different, FivePremiums, {.modes = Regular, .doc = Since(fixed)}}};
    t.policyChecks = {{.lines = BornAndUpTo65},
                      {.lines = {{150, Of::EndAge, Is::Above, {70}, {.doc = Before2010, .ppt = Only(3)}}}},
                      {Ask::Mode},
                      {.lines = Then(SumOfSinglePremium, sums)}};
    t.leastSum =
        t.mostSum = {{{.modes = P}, {1.25, Base::Premium, 5'000}}, {{.doc = Before2010, .term = {11, 99}}, HalfOfAllPremiums}, {{}, FivePremiums}};
    t.leastPremium = {{{.modes = P}, 40'000}, {{.modes = Y}, 15'000}, {{.modes = H}, 7'500}, {{.modes = Q}, 3'750}};
    t.sought.least = {{{.modes = P, .doc = Before2010}, 20'000}, {{.modes = P}, 40'000}, {{.doc = Before2010}, 10'000}, {{}, 15'000}};
    t.sought.step = {{{}, 1'000}};
    t.sought.sum = MostForSinglePremium;
    t.benefitSum.of = BenefitSum::SumLessPremium;

    Unit& u = t.unit;
    const Years shortPpt{3, 4};
    // The order carries the meaning. Rows for three or four years of payment precede the general
    // first-year rows, which name no payment term: 1,00,000 gets 89.5 percent there and would get
    // 76 below. Both groups share the row with 0 for a first-year premium outside the bands, such
    // as 0 itself, so the 97.5 for later years has to come after it.
    u.allocated = {{{.modes = P, .sum = {0, 4'00'000}}, 95},
                   {{.modes = P, .sum = {4'00'001, Most}}, 95.5},
                   {{.modes = P}, 0},
                   {{.ppt = shortPpt, .policyYear = Only(1), .sum = {Above(0), 1'50'000}}, 89.5},
                   {{.ppt = shortPpt, .policyYear = Only(1), .sum = {1'50'001, 3'00'000}}, 90},
                   {{.ppt = shortPpt, .policyYear = Only(1), .sum = {3'00'001, 4'50'000}}, 90.5},
                   {{.ppt = shortPpt, .policyYear = Only(1), .sum = {4'50'001, Most}}, 91},
                   {{.policyYear = Only(1), .sum = {Above(0), 1'50'000}}, 76},
                   {{.policyYear = Only(1), .sum = {1'50'001, 3'00'000}}, 76.5},
                   {{.policyYear = Only(1), .sum = {3'00'001, 4'50'000}}, 77},
                   {{.policyYear = Only(1), .sum = {4'50'001, Most}}, 77.5},
                   {{.policyYear = Only(1)}, 0},
                   {{.ppt = shortPpt}, 97.5},
                   {{}, 96}};
    u.withdrawal.stays = {{{.modes = P}, {5'000}}, {{}, {10'000}}};
    // This replaces the whole of listed, so a field of it that is set earlier goes back to its
    // default.
    u.listed = {.illness = Unit::EvenIfLapsed, .lapse = LapseInFirstYears()};

    ChargeIllnessUpTo<20>(t);
    t.ForRider(criticalIllness, [](RiderRow& r) {
        // Static, so that the lambda for offeredTerm can use it without a capture.
        static constexpr auto left = [](const RiderYears& y) { return std::min({20, 60 - y.nearestBirthday, y.policyTerm}); };
        r.offeredPpt = left;
        // Less than ten years counts as no rider at all. At 45 with a policy term of 20, 15 years
        // are left and offered; at 52 only 8 are left and the term becomes 0.
        r.offeredTerm = [](const RiderYears& y) { return left(y) < 10 ? 0 : left(y); };
    });
    return t;
}

// For regular premiums only. Its limits changed in 2010.
PlanTraits Plan193()
{
    PlanTraits t = SumAtRisk(193);
    t.standing.coverMonths = 24;
    // From 2010 on the terms are 10 or 15 to 30 years; 11 to 14 are left out.
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 30, .when = {.doc = Before2010, .endAge = {18, 75}}},
               {.of = Offer::Fixed, .from = 10, .when = {.doc = Since2010, .age = {0, 65}, .endAge = {18, 75}}},
               {.of = Offer::Fixed, .from = 15, .to = 30, .when = {.doc = Since2010, .age = {0, 65}, .endAge = {18, 75}}}};
    t.ppts = {{Offer::PolicyTerm}};
    t.accident.topAge = 60;

    const unsigned yearly = Regular & ~E;
    t.modeChecks = {{169, Of::Premium, Is::Below, {1'000}, {.modes = E}},
                    {190, Of::Premium, Is::Below, {1'500}, {.modes = E, .doc = Since2010, .term = {0, 14}}},
                    {0, Of::Premium, Is::Below, {1'500}, {.modes = E, .doc = Since2010}},    // off the steps, too
                    {169, Of::Premium, Is::NotMultiple, {250}, {.modes = E}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly, .doc = Before2010}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = yearly}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly}},
                    {151, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly, .doc = Since2010, .term = {11, 19}}},
                    {192, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .doc = Since2010, .term = {0, 9}}}};
    // With 10,000 a year the ceiling is 3,00,000 up to age 45, 2,00,000 up to 60 and 1,00,000 from
    // 61. The table mostSum below repeats these steps.
    const Checks sums{{165, Of::SumAssured, Is::NotMultiple, {5'000}},
                      {165, Of::SumAssured, Is::Below, FivePremiums},
                      {166, Of::SumAssured, Is::Above, {30, Base::AnnualPremium}, {.age = {0, 45}}},
                      {167, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.age = {46, 60}}},
                      {168, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.age = {61, 999}}}};
    t.policyChecks = {{.lines = BornAndUpTo65}, {Ask::Mode}, {.lines = sums}};
    t.leastSum = {{{}, FivePremiums}};
    t.mostSum = {{{.age = {0, 45}}, {30, Base::AnnualPremium}}, {{.age = {46, 60}}, {20, Base::AnnualPremium}}, {{}, {10, Base::AnnualPremium}}};
    // Two steps of 500 or four of 250 make the 1,000 a year that check 119 asks for. Mode E is
    // outside that check and has its 250 from check 169.
    t.premiumStep = {{{.modes = Y}, 1'000}, {{.modes = H}, 500}, {{.modes = Q | E}, 250}};
    t.sought = {.least = {{{.modes = E}, 1'000}, {{}, 5'000}}, .step = {{{.modes = E}, 250}, {{}, 1'000}}};

    t.unit.stepOfYear = yearly;
    t.unit.allocated = RegularShareOf180;
    // Replaces the table of fees that SumAtRisk has set, so a fee peculiar to this plan would have
    // to follow this call. The fund is measured against one Premium, not the premium of a year.
    EndAfterRevivalPeriod(t.unit, Base::Premium);
    t.unit.withdrawal.stays = {{{}, {2, Base::AnnualPremium}}};
    ChargeIllnessUpTo<30>(t);
    return t;
}

// For the whole of life: death pays the sum assured and the fund.
PlanTraits Plan173()
{
    // Doesn't start from SumAtRisk, so withdrawal, entry age, least accident cover and start of
    // risk are set here.
    PlanTraits t = UnitLinked(173);
    t.topUp = t.withdrawal = true;
    t.mortalityPlan = 173;
    t.terms = {{Offer::ToAge, 100}};
    t.ppts = {{Offer::Fixed, 1}, {Offer::ToAge, 100}};
    t.entryAge = OldestAtEntry(65);
    t.leastAccident = 25'000;
    t.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 12}}, {.years = 2}}};
    t.riskAge = DeathTraits::NearestBirthday;

    t.modeChecks = {{33, Of::Premium, Is::Below, {25'000}, {.modes = P}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = Regular}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}}};
    // Two lower limits work together. In regular modes 50,000 governs up to a premium of 10,000 a
    // year, where five premiums reach the same amount; beyond it the multiple does. In mode P
    // 25,000 governs up to a premium of 50,000.
    const Checks sums{{1, Of::SumAssured, Is::Below, {25'000}, {.modes = P}},
                      {125, Of::SumAssured, Is::Below, {0.5, Base::Premium}, {.modes = P}},
                      {126, Of::SumAssured, Is::Above, {10, Base::Premium}, {.modes = P}},
                      {5, Of::SumAssured, Is::Below, {50'000}, {.modes = Regular}},
                      {127, Of::SumAssured, Is::Below, {5, Base::AnnualPremium}, {.modes = Regular}},
                      {127, Of::SumAssured, Is::Above, {50, Base::AnnualPremium}, {.modes = Regular}},
                      {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.policyChecks = {{.lines = BornAndUpTo65}, {Ask::Mode}, {.lines = sums}};

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0, .beforeMaturity = false}}};
    Unit& u = t.unit;
    ChargeOnceAYear(u, 15, 15);
    u.setUpCharges = true;
    // Set as a single field because ChargeOnceAYear has already put allocationOnAnyDay into
    // listed, which a new value for the whole would drop.
    u.listed.adminAfterTerm = false;
    // The gaps between bands, as from 49,000 to 50,000, rely on check 119, which admits multiples
    // of 1,000 only. An amount in a gap would end at 0 percent.
    u.allocated = {{{.modes = P, .sum = {25'000, 49'000}}, 95},
                   {{.modes = P, .sum = {50'000, 99'000}}, 96},
                   {{.modes = P, .sum = {1'00'000, 4'99'000}}, 96.4},
                   {{.modes = P, .sum = {5'00'000, Most}}, 96.7},
                   {{.modes = P}, 0},
                   {{.policyYear = {1, 2}, .sum = {5'000, 9'000}}, 82},
                   {{.policyYear = {1, 2}, .sum = {10'000, 19'000}}, 84},
                   {{.policyYear = {1, 2}, .sum = {20'000, 49'000}}, 85},
                   {{.policyYear = {1, 2}, .sum = {50'000, Most}}, 85.5},
                   {{.policyYear = {1, 2}}, 0},
                   {{}, 97.5}};
    u.topUp = {{{}, 98.75}};
    u.mostTopUp = Unit::PremiumsOfTerm;
    // Percent of the fund paid on surrender. From a fund of 1,00,000 in a regular mode, 70,000 is
    // paid after 12 months of premiums and 85,000 after 15; from 18 months on no row applies.
    // INT_MIN lets the first bands take in zero months as well.
    u.surrendered = {{{.modes = P, .monthsPaid = {INT_MIN, 12}}, 99},
                     {{.modes = P}, 100},
                     {{.monthsPaid = {INT_MIN, 3}}, 0},
                     {{.monthsPaid = {6, 11}}, 40},
                     {{.monthsPaid = {12, 14}}, 70},
                     {{.monthsPaid = {15, 17}}, 85}};
    u.withdrawal = {.fromAge = 0,
                    .afterYears = 0,
                    .yearsPaid = 0,
                    .stays = {{{.modes = P}, {10'000}}, {{.yearsPaid = {INT_MIN, 2}}, {10'000}}, {{}, {2, Base::AnnualPremium}}}};

    // ChargeIllness sets the rates but no limits of term, so these follow here.
    ChargeIllness(t, 172);
    t.ForRider(criticalIllness, [](RiderRow& r) {
        r.offeredTerm = TermUntil60<35>;
        r.offeredPpt = CutPpt<60, 35>;
        // The result is a refusal code, with 0 for an accepted term: 9 or 36 years give 82.
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 35) ? 0 : 82; };
    });
    return t;
}

class TDMPlan173 : public UnitLinkedPlan {
public:
    TDMPlan173() : UnitLinkedPlan(Plan173()) {}
    Money CalcPaidUpValue(const BenefitArgs& args) const override { return args.Units * args.NAV; }    // without the surrender charge
};
}

Modules OlderUnitLinkedPlans()
{
    // New builds a class that passes its own traits to the base class, while Data pairs a traits
    // function with a ready class. The key has to equal the number given inside the function.
    return {{173, New<TDMPlan173>},
            {180, Data<Plan180, UnitLinkedPlan>},
            {187, New<TDMPlan187>},
            {188, Data<Plan188, UnitLinkedPlan>},
            {193, Data<Plan193, UnitLinkedPlan>}};
}

}
