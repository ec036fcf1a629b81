/*
 * Builds the rule sets of five plans as plain data and registers them by plan number. Plan 180 is
 * the base: 187, 188 and 193 start from a copy of its traits and then overwrite, erase or extend
 * parts of it, some of them by position, so the order of lines in Plan180 matters to the others.
 * Plan 173 is built on its own. Table lines run from narrow conditions to general ones, and an
 * empty condition at the end takes what is left. Two plans need arithmetic that the tables don't
 * hold, and so have a class with overrides.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/RiderYears.h"
#include "plans/UnitLinkedPlan.h"
#include "plans/modules/UnitRules.h"
#include "platform/data/Dates.h"

// Unit-linked plans sold until 2010. Who stops paying keeps his fund.
namespace plans {
namespace {

using namespace years;

const QDate January2010(2010, 1, 1);

// The copies in Plan187, Plan188 and Plan193 take over whatever they don't set themselves. A
// change here therefore reaches them too, unless they assign that field again.
PlanTraits Plan180()
{
    PlanTraits t = UnitLinked(180);
    t.stopPremium = t.withdrawal = true;
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 20, .when = {.age = {0, 65}, .endAge = {18, 75}}}};
    t.ppts = {{Offer::Fixed, 1}, {Offer::PolicyTerm}};
    t.entryAges = {0, 65};
    t.entryAge = OldestAtEntry(65);
    t.sumChoices = "5000";
    t.leastAccident = 25'000;
    // The three lines join up without a jump: a child of 4 waits until 7, one of 5 waits two years
    // and so also until 7, one of 10 until 12 and one of 11 until 12. From 12 on no line fits.
    t.riskStart = {{{.age = {0, 4}}, {.untilAge = 7}}, {{.age = {5, 10}}, {.years = 2}}, {{.age = Only(11)}, {.years = 1}}};

    t.modeChecks = {{28, Of::Premium, Is::Below, {10'000}, {.modes = P}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = Regular}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}}};
    // The four lines for single premiums must stay first, because Plan188 copies them by position.
    // For a single premium of 40,000 and an end age of 68, the sum may run from 1.25 × 40,000 =
    // 50,000 to 3 × 40,000 = 1,20,000.
    const Checks sums{{137, Of::SumAssured, Is::Below, {1.25, Base::Premium}, {.modes = P}},
                      {138, Of::SumAssured, Is::Above, {5, Base::Premium}, {.modes = P, .endAge = {0, 65}}},
                      {139, Of::SumAssured, Is::Above, {3, Base::Premium}, {.modes = P, .endAge = {66, 70}}},
                      {140, Of::SumAssured, Is::Above, {2.5, Base::Premium}, {.modes = P, .endAge = {71, 999}}},
                      {136, Of::SumAssured, Is::Below, {5, Base::AnnualPremium, 5'000}, {.modes = Regular, .term = {0, 10}}},
                      {136, Of::SumAssured, Is::Below, {0.5, Base::AnnualTimesTerm, 5'000}, {.modes = Regular, .term = {11, 99}}},
                      {141, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.modes = Regular, .age = {0, 55}}},
                      {142, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.modes = Regular, .age = {56, 999}}}};
    // The sum checks have to remain the last group and the age checks the first: Plan188 and
    // Plan193 replace the lines of back(), and Plan188 inserts a group right after the first.
    t.policyChecks = {{.lines = {{124, Of::NearestBirthday, Is::Above, {65}}, {124, Of::DaysOld, Is::Below, {0}}}}, {Ask::Mode}, {.lines = sums}};
    // The two rules for regular premiums meet at term 10, where 0.5 × 10 is 5. With 20,000 a year,
    // a term of 8 needs 1,00,000 and a term of 15 needs 0.5 × 20,000 × 15 = 1,50,000. The line for
    // single premiums comes first, as the others don't ask for the mode; Plan187 erases it by that
    // position.
    t.leastSum = {
        {{.modes = P}, {1.25, Base::Premium}}, {{.term = {0, 10}}, {5, Base::AnnualPremium, 5'000}}, {{}, {0.5, Base::AnnualTimesTerm, 5'000}}};
    // The order does part of the work: the third line names no end age because the two before it
    // have taken those up to 70, and the last two name no mode because single premiums are already
    // dealt with. The multiples are those of checks 138 to 142 and have to change together with
    // them.
    t.mostSum = {{{.modes = P, .endAge = {0, 65}}, {5, Base::Premium}},
                 {{.modes = P, .endAge = {66, 70}}, {3, Base::Premium}},
                 {{.modes = P}, {2.5, Base::Premium}},
                 {{.age = {0, 55}}, {20, Base::AnnualPremium}},
                 {{}, {10, Base::AnnualPremium}}};
    t.premiumStep = {{{}, 1'000}};
    t.sought = {.least = {{{.modes = P}, 10'000}, {{}, 5'000}},
                .sum = {{{.modes = P, .endAge = {0, 65}}, {5, Base::Premium}},
                        {{.modes = P, .endAge = {66, 70}}, {3, Base::Premium}},
                        {{.modes = P}, {2.5, Base::Premium}}}};

    t.acquired = {{{}, {0, 3}}};
    t.death.lapsed = Death::PaidUpValue;
    Unit& u = t.unit;
    u.stepOfYear = AnyMode;
    // Percentages by mode, count and amount. The lines with 0 catch amounts outside the bands
    // before a more general line can: for count 0, an amount of 4,000 gets 0 and 1,00,000 gets
    // 74.5. Counts 1 and 2 then get 95 and later ones 97.5, whatever the amount. Plan193 erases
    // the first four lines by position, so the three bands of single premiums and their 0 must
    // stay together at the top.
    u.allocated = {{{.modes = P, .sum = {0, 4'00'000}}, 95.75},
                   {{.modes = P, .sum = {4'00'001, 6'00'000}}, 96},
                   {{.modes = P, .sum = {6'00'001, Most}}, 96.75},
                   {{.modes = P}, 0},
                   {{.count = Only(0), .sum = {5'000, 75'000}}, 73.5},
                   {{.count = Only(0), .sum = {75'001, 1'50'000}}, 74.5},
                   {{.count = Only(0), .sum = {1'50'001, 3'00'000}}, 76},
                   {{.count = Only(0), .sum = {3'00'001, Most}}, 77},
                   {{.count = Only(0)}, 0},
                   {{.count = {1, 2}}, 95},
                   {{}, 97.5}};
    u.allocationTax = Unit::NoTax;
    // The first range reaches down to INT_MIN, so a count below zero is charged like count 0. From
    // count 1 on it is 20, and with growth set to 0 below, the amounts stay flat.
    u.admin = {{{.count = {INT_MIN, 0}}, 60}, {{}, 20}};
    u.adminGrowth = u.frozenGrowth = 0;
    u.adminTaxed = false;
    // The empty values here and in the next lines replace whatever UnitLinked set, so the sister
    // plans start without these charges as well.
    u.fundCharge = {};
    u.lapse = u.discontinued = {};
    u.surrenderCharge = {};
    // Under regular premiums the limit moves with the premium: 12,000 a year gives 24,000. For
    // single premiums it is a fixed 5,000.
    u.withdrawal = {.afterYears = 3, .yearsPaid = 3, .stays = {{{.modes = P}, {5'000}}, {{}, {2, Base::AnnualPremium}}}};

    ChargeIllness(t, 180);
    // Rider 3 ends by age 60 and runs 20 years at most: at 35 the paying term offered is 20, at 45
    // it is 60 - 45 = 15. The check returns 0 when the term is accepted and the message number 135
    // when it lies outside 10 to 20.
    t.ForRider(3, [](RiderRow& r) {
        r.offeredTerm = TermUntil60<20>;
        r.offeredPpt = [](const RiderYears& y) { return std::min(20, 60 - y.nearestBirthday); };
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 20) ? 0 : 135; };
    });
    return t;
}

// Five yearly premiums: the first is four times as large as the others.
PlanTraits Plan187()
{
    // What isn't assigned below stays as in plan 180, such as the administration charge and the
    // rules of rider 3.
    PlanTraits t = Sister(Plan180(), 187);
    t.mortalityPlan = 180;
    t.riderChargePlan = 0;
    t.switches.FUsesRatePeriods = true;
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 20, .when = {.age = {12, 60}, .endAge = {18, 65}}}};
    t.ppts = {{.of = Offer::Fixed, .from = 5, .when = {.term = {1, 99}}}};
    t.entryAges = {12, 60};
    t.entryAge = OldestAtEntry(60);
    // Added to the list that OldestAtEntry returns, so both ends of the entry age are checked. The
    // lower one goes by last birthday and has its own text.
    t.entryAge.push_back({"Minimum age for Plan is 12 years Last Birthday", Of::LastBirthday, Is::Below, {12}});
    // Clears the waiting periods of plan 180. They end at age 11, and entry starts at 12 here.
    t.riskStart = {};
    t.accidentEndAge = {{{}, 65}};

    t.modeChecks = {{147, Of::AnnualPremium, Is::Below, {20'000}}};
    // Is::Different leaves just one sum for each premium and term: 20,000 a year gives 1,00,000 at
    // term 10 and 0.5 × 20,000 × 16 = 1,60,000 at term 16. The next group then asks for a multiple
    // of 5,000.
    t.policyChecks = {{.lines = {{146, Of::LastBirthday, Is::Below, {12}}, {146, Of::NearestBirthday, Is::Above, {60}}}},
                      {Ask::Mode},
                      {.lines = {{136, Of::SumAssured, Is::Different, {5, Base::AnnualPremium, 5'000}, {.term = {0, 10}}},
                                 {136, Of::SumAssured, Is::Different, {0.5, Base::AnnualTimesTerm, 5'000}, {.term = {11, 99}}}}},
                      {.lines = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}}}};
    // Works by position and so depends on Plan180 putting that line first. The copy into mostSum
    // must follow the erasing; least and most are then equal, as the checks admit a single sum
    // only.
    t.leastSum.erase(t.leastSum.begin());    // that of single premiums
    t.mostSum = t.leastSum;
    // The same yearly amount in each mode: 2 × 10,000 and 4 × 5,000 both make 20,000.
    t.leastPremium = {{{.modes = Y}, 20'000}, {{.modes = H}, 10'000}, {{.modes = Q}, 5'000}};
    t.premiumStep = {{{}, 1}};
    t.sought = {.least = {{{}, 20'000}}, .step = {{{}, 20'000}}};
    t.benefitSum.of = BenefitSum::SumLessPremium;

    // The bands apply at count 0 alone, and an amount there below 20,000 gets 0. A first amount of
    // 1,00,000 gets 85 percent, while from count 1 on it is 97.5 whatever the amount.
    t.unit.allocated = {{{.count = Only(0), .sum = {20'000, 2'00'000}}, 85},
                        {{.count = Only(0), .sum = {2'00'001, 3'00'000}}, 85.5},
                        {{.count = Only(0), .sum = {3'00'001, 6'00'000}}, 86},
                        {{.count = Only(0), .sum = {6'00'001, Most}}, 86.5},
                        {{.count = Only(0)}, 0},
                        {{}, 97.5}};
    // Replaces the remaining amount only; the three years set by plan 180 for withdrawals still
    // hold.
    t.unit.withdrawal.stays = {{{}, {10'000}}};
    return t;
}

// Adds to the data of Plan187 the one thing the tables can't say, a premium that falls after the
// first year. InstalmentOn turns a date into a year and leaves the amount to
// CalcPremiumWithWorking, so both give the same figures.
class TDMPlan187 : public UnitLinkedPlan {
public:
    TDMPlan187() : UnitLinkedPlan(Plan187()) {}
    // One year from each side of the test year < 2 below: 0 yields the full premium, 2 the reduced
    // one.
    std::vector<int> GetApplicableYearList() const override { return {0, 2}; }
    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override
    {
        working.Clear();
        // policy.Premium is the amount of the first year, not of the later ones: 1,00,000 stays so
        // for years 0 and 1 and becomes 25,000 from year 2. The rounding comes after the division.
        return year < 2 ? policy.Premium : RoundAmount(policy.Premium / 4);
    }

protected:
    Money InstalmentOn(const BenefitArgs& args, QDate date) const override
    {
        // The anniversary itself already belongs to the second year. With a DOC of 15 March 2008,
        // 14 March 2009 still gives the full premium and 15 March 2009 a quarter of it. A DOC of
        // 29 February has its limit on 28 February, as addYears moves to the last valid day.
        return CalcPremiumWithWorking(args, date < args.DOC.addYears(1) ? 1 : 2, NoWorking);
    }
};

// Its limits changed in 2010.
PlanTraits Plan188()
{
    // Two pairs of periods that differ by one day. On 1 January 2010 itself the limits of since
    // already hold, but the sum still follows upTo; the fixed sum of after begins on 2 January.
    const Dates before = Before(January2010), since = Since(January2010), upTo = Before(January2010.addDays(1)),
                after = Since(January2010.addDays(1));
    PlanTraits t = Sister(Plan180(), 188);
    t.mortalityPlan = t.riderChargePlan = 180;
    t.switches.FTargetIsSurrenderValue = t.switches.FAgeBasisForMinors = true;
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 20, .when = {.doc = before, .age = {0, 65}, .endAge = {18, 75}}},
               {.of = Offer::Fixed, .from = 10, .to = 20, .when = {.doc = since, .age = {0, 65}, .endAge = {18, 75}}}};
    // From 2010 on, five years of paying go with a term of 10 or of 15 to 20, so a term of 12 no
    // longer has them. Before that, the end age of 70 limits three years of paying, which check
    // 150 below repeats.
    t.ppts = {{Offer::Fixed, 1},
              {.of = Offer::Fixed, .from = 3, .when = {.doc = before, .endAge = {0, 70}}},
              {.of = Offer::Fixed, .from = 3, .when = {.doc = since}},
              {Offer::Fixed, 4},
              {.of = Offer::Fixed, .from = 5, .when = {.doc = before}},
              {.of = Offer::Fixed, .from = 5, .when = {.doc = since, .term = Only(10)}},
              {.of = Offer::Fixed, .from = 5, .when = {.doc = since, .term = {15, 20}}}};
    t.accident.topAge = 60;

    // Takes E out of the regular modes. E has its limits on the single instalment, the other modes
    // on the premium of a whole year.
    const unsigned yearly = Regular & ~E;
    t.modeChecks = {{148, Of::Premium, Is::Below, {20'000}, {.modes = P, .doc = before}},
                    {191, Of::Premium, Is::Below, {1'000}, {.modes = E, .doc = before}},
                    {151, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly, .doc = before}},
                    {184, Of::Premium, Is::Below, {40'000}, {.modes = P, .doc = since}},
                    {190, Of::Premium, Is::Below, {1'500}, {.modes = E, .doc = since}},
                    {192, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .doc = since}}};
    // Copied before the group's lines are replaced further down. The 4 must match the number of
    // lines for single premiums at the head of the sums in Plan180.
    Checks sums(t.policyChecks.back().lines.begin(), t.policyChecks.back().lines.begin() + 4);    // those of single premiums
    sums.push_back({136, Of::SumAssured, Is::Below, {0.5, Base::AnnualTimesTerm, 5'000}, {.modes = Regular, .doc = before, .term = {11, 99}}});
    sums.push_back({136, Of::SumAssured, Is::Below, {5, Base::AnnualPremium, 5'000}, {.modes = Regular, .doc = upTo}});
    sums.push_back({165, Of::SumAssured, Is::Different, {5, Base::AnnualPremium, 5'000}, {.modes = Regular, .doc = after}});
    t.policyChecks.back().lines = sums;
    // Goes between the age group and the question for the mode. The index counts from the front,
    // so back() is still the group of the sums.
    t.policyChecks.insert(t.policyChecks.begin() + 1, {.lines = {{150, Of::EndAge, Is::Above, {70}, {.doc = before, .ppt = Only(3)}}}});
    // Terms from 11 on before 2010 need half the premiums of the term, the rest five yearly
    // premiums: 10,000 a year over 15 years gives 75,000 before and 50,000 since. The line for
    // single premiums has to come first, since the last one names no mode.
    t.leastSum = {{{.modes = P}, {1.25, Base::Premium, 5'000}},
                  {{.doc = before, .term = {11, 99}}, {0.5, Base::AnnualTimesTerm, 5'000}},
                  {{}, {5, Base::AnnualPremium, 5'000}}};
    t.mostSum = t.leastSum;
    // 15,000 a year split by mode: 2 × 7,500 and 4 × 3,750.
    t.leastPremium = {{{.modes = P}, 40'000}, {{.modes = Y}, 15'000}, {{.modes = H}, 7'500}, {{.modes = Q}, 3'750}};
    t.premiumStep = {{{}, 1}};
    t.sought.least = {{{.modes = P, .doc = before}, 20'000}, {{.modes = P}, 40'000}, {{.doc = before}, 10'000}, {{}, 15'000}};
    t.sought.step = {{{}, 1'000}};
    t.benefitSum.of = BenefitSum::SumLessPremium;

    Unit& u = t.unit;
    u.allocated = {{{.modes = P, .sum = {0, 4'00'000}}, 95}, {{.modes = P, .sum = {4'00'001, Most}}, 95.5}, {{.modes = P}, 0}};
    // Paying terms 3 and 4 must come before Any, which would fit them too. Each pass adds four
    // bands, a 0 for amounts outside them and the rate for later counts.
    for (const auto& [ppt, first, later] : {std::tuple(Years{3, 4}, 89.5, 97.5), {Any, 76, 96}}) {
        // Starts again for each paying term. The bands thus get 89.5, 90, 90.5 and 91 in the first
        // pass, and 76, 76.5, 77 and 77.5 in the second.
        int band = 0;
        for (const Range<Money>& sum : {Range<Money>{Above(0), 1'50'000}, {1'50'001, 3'00'000}, {3'00'001, 4'50'000}, {4'50'001, Most}})
            u.allocated.push_back({{.ppt = ppt, .count = Only(0), .sum = sum}, first + 0.5 * band++});
        u.allocated.push_back({{.ppt = ppt, .count = Only(0)}, 0});
        u.allocated.push_back({{.ppt = ppt}, later});
    }
    u.allocationTax = Unit::CancelsUnits;
    u.adminTaxed = true;
    u.withdrawal.stays = {{{.modes = P}, {5'000}}, {{}, {10'000}}};
    t.ForRider(3, [](RiderRow& r) {
        r.offeredPpt = [](const RiderYears& y) { return std::min({20, 60 - y.nearestBirthday, y.policyTerm}); };
        r.offeredTerm = [](const RiderYears& y) {
            const int years = std::min({20, 60 - y.nearestBirthday, y.policyTerm});
            // Offers nothing rather than a term under 10. At age 45 with a policy term of 12 the
            // result is 12; at age 52 only 8 years remain until 60, which gives 0.
            return years < 10 ? 0 : years;
        };
    });
    return t;
}

PlanTraits Plan193()
{
    const Dates before = Before(January2010), since = Since(January2010);
    PlanTraits t = Sister(Plan180(), 193);
    t.mortalityPlan = t.riderChargePlan = 180;
    // Since 2010 the terms are 10 or 15 to 30, so 11 to 14 drop out. The two lines are needed
    // because one range can't leave a gap.
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 30, .when = {.doc = before, .endAge = {18, 75}}},
               {.of = Offer::Fixed, .from = 10, .when = {.doc = since, .age = {0, 65}, .endAge = {18, 75}}},
               {.of = Offer::Fixed, .from = 15, .to = 30, .when = {.doc = since, .age = {0, 65}, .endAge = {18, 75}}}};
    t.ppts = {{Offer::PolicyTerm}};
    t.accident.topAge = 60;

    const unsigned yearly = Regular & ~E;
    t.modeChecks = {{169, Of::Premium, Is::Below, {1'000}, {.modes = E}},
                    {190, Of::Premium, Is::Below, {1'500}, {.modes = E, .doc = since, .term = {0, 14}}},
                    {0, Of::Premium, Is::Below, {1'500}, {.modes = E, .doc = since}},    // any amount
                    {169, Of::Premium, Is::NotMultiple, {250}, {.modes = E}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly, .doc = before}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = yearly}},
                    {118, Of::AnnualPremium, Is::Below, {5'000}, {.modes = yearly}},
                    {151, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly, .term = {11, 19}}},
                    {192, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .term = {0, 9}}}};
    // Replaces the sum group taken over from plan 180; the groups for age and mode stay. For
    // 10,000 a year at age 50, the sum lies between 50,000 and 20 × 10,000 = 2,00,000.
    t.policyChecks.back().lines = {{165, Of::SumAssured, Is::NotMultiple, {5'000}},
                                   {165, Of::SumAssured, Is::Below, {5, Base::AnnualPremium, 5'000}},
                                   {166, Of::SumAssured, Is::Above, {30, Base::AnnualPremium}, {.age = {0, 45}}},
                                   {167, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.age = {46, 60}}},
                                   {168, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.age = {61, 999}}}};
    t.leastSum = {{{}, {5, Base::AnnualPremium, 5'000}}};
    t.mostSum = {{{.age = {0, 45}}, {30, Base::AnnualPremium}}, {{.age = {46, 60}}, {20, Base::AnnualPremium}}, {{}, {10, Base::AnnualPremium}}};
    // Half-yearly and quarterly steps add up to the 1,000 a year that check 119 demands: 2 × 500
    // and 4 × 250.
    t.premiumStep = {{{.modes = Y}, 1'000}, {{.modes = H}, 500}, {{.modes = Q | E}, 250}};
    t.sought = {.least = {{{.modes = E}, 1'000}, {{}, 5'000}}, .step = {{{.modes = E}, 250}, {{}, 1'000}}};

    // The 4 covers three bands and their closing 0 in Plan180. Another band there needs another
    // number here, or a line for single premiums is left at the top.
    t.unit.allocated.erase(t.unit.allocated.begin(), t.unit.allocated.begin() + 4);    // those of single premiums
    t.unit.stepOfYear = AnyMode & ~E;
    EndAfterRevivalPeriod(t.unit, Base::Premium);
    t.unit.withdrawal.stays = {{{}, {2, Base::AnnualPremium}}};
    t.ForRider(3, [](RiderRow& r) {
        r.offeredTerm = r.offeredPpt = TermUntil60<30>;
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 30) ? 0 : 135; };
    });
    return t;
}

PlanTraits Plan173()
{
    // Starts from UnitLinked, not from Plan180, so changes to plan 180 don't reach this one.
    PlanTraits t = UnitLinked(173);
    t.stopPremium = t.topUp = t.withdrawal = true;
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
    // Single and regular premiums each have a fixed floor and a multiple of the premium. With
    // 12,000 a year the multiple asks for 60,000, above the fixed 50,000, and the sum may go up to
    // 50 × 12,000 = 6,00,000.
    const Checks sums{{1, Of::SumAssured, Is::Below, {25'000}, {.modes = P}},
                      {125, Of::SumAssured, Is::Below, {0.5, Base::Premium}, {.modes = P}},
                      {126, Of::SumAssured, Is::Above, {10, Base::Premium}, {.modes = P}},
                      {5, Of::SumAssured, Is::Below, {50'000}, {.modes = Regular}},
                      {127, Of::SumAssured, Is::Below, {5, Base::AnnualPremium}, {.modes = Regular}},
                      {127, Of::SumAssured, Is::Above, {50, Base::AnnualPremium}, {.modes = Regular}},
                      {111, Of::SumAssured, Is::NotMultiple, {5'000}}};
    t.policyChecks = {{.lines = {{124, Of::NearestBirthday, Is::Above, {65}}, {124, Of::DaysOld, Is::Below, {0}}}}, {Ask::Mode}, {.lines = sums}};

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0, .beforeMaturity = false}}};
    t.death.lapsed = Death::PaidUpValue;
    Unit& u = t.unit;
    ChargeOnceAYear(u, 15, 15);
    // The band edges lie a whole thousand apart and so rest on premiums in multiples of 1,000, as
    // check 119 asks for.
    u.allocated = {{{.modes = P, .sum = {25'000, 49'000}}, 95},
                   {{.modes = P, .sum = {50'000, 99'000}}, 96},
                   {{.modes = P, .sum = {1'00'000, 4'99'000}}, 96.4},
                   {{.modes = P, .sum = {5'00'000, Most}}, 96.7},
                   {{.modes = P}, 0},
                   {{.count = {0, 1}, .sum = {5'000, 9'000}}, 82},
                   {{.count = {0, 1}, .sum = {10'000, 19'000}}, 84},
                   {{.count = {0, 1}, .sum = {20'000, 49'000}}, 85},
                   {{.count = {0, 1}, .sum = {50'000, Most}}, 85.5},
                   {{.count = {0, 1}}, 0},
                   {{}, 97.5}};
    u.mostTopUp = Unit::PremiumsOfTerm;
    // Both lines for single premiums must precede the rest, which name no mode and would fit them
    // as well.
    u.surrendered = {{{.modes = P, .count = {INT_MIN, 12}}, 99},
                     {{.modes = P}, 100},
                     {{.count = {INT_MIN, 3}}, 0},
                     {{.count = {6, 11}}, 40},
                     {{.count = {12, 14}}, 70},
                     {{.count = {15, 17}}, 85}};
    u.withdrawal = {.fromAge = 0,
                    .afterYears = 0,
                    .yearsPaid = 0,
                    .stays = {{{.modes = P}, {10'000}}, {{.count = {INT_MIN, 2}}, {10'000}}, {{}, {2, Base::AnnualPremium}}}};

    t.ForRider(3, [](RiderRow& r) {
        r.ratePlan = 172;
        r.byAgeAlone = true;
        r.offeredTerm = TermUntil60<35>;
        r.offeredPpt = CutPpt<60, 35>;
        r.checkTerm = [](const RiderYears& y) { return Within(y.term, 10, 35) ? 0 : 82; };
    });
    t.riderChargePlan = 172;
    return t;
}

// Adds to the data of Plan173 a paid-up value equal to the whole fund and a yearly charge in two
// parts, which can be reported together or separately.
class TDMPlan173 : public UnitLinkedPlan {
public:
    TDMPlan173() : UnitLinkedPlan(Plan173()) {}
    Money CalcPaidUpValue(const BenefitArgs& args) const override { return args.Units * args.NAV; }
    Money GetULIPMaturityAddition(const BenefitArgs& args, int type, const FundPayment& payment) const override
    {
        // Types 6 and 7 split one charge: 6 is the part from FirstYearsCharge, 7 is what
        // YearlyCharge adds to it. The two sum to YearlyCharge, so a change there shows up in type
        // 7 by itself. Other types go to the base class.
        const int year = WholeYearsApart(payment.date, args.DOC);
        return type == 6   ? FirstYearsCharge(args, year)
               : type == 7 ? YearlyCharge(args, year) - FirstYearsCharge(args, year)
                           : UnitLinkedPlan::GetULIPMaturityAddition(args, type, payment);
    }

protected:
    Money YearlyCharge(const BenefitArgs& args, int year) const override
    {
        // The extra part is 0.1 per thousand of the sum assured in years 0 and 1, and nothing
        // after. A sum of 5,00,000 adds 5,00,000 × 0.1 / 1,000 = 50.
        return FirstYearsCharge(args, year) + (year < 2 ? Money::MulDiv(args.SumAssured, 0.1, 1'000) : Money());
    }
};
}

Modules OlderUnitLinkedPlans()
{
    // A plan with overrides is registered by its class, the others by their data function together
    // with the common UnitLinkedPlan.
    return {{173, New<TDMPlan173>},
            {180, Data<Plan180, UnitLinkedPlan>},
            {187, New<TDMPlan187>},
            {188, Data<Plan188, UnitLinkedPlan>},
            {193, Data<Plan193, UnitLinkedPlan>}};
}

}
