/*
 * Describes plan 802 as a PlanTraits value and registers it with UnitLinkedPlan as its class. The
 * traits pass through three stages: UnitLinked gives the basis, LockInForFiveYears adds the rules
 * on lapse, fees and surrender, and the remaining lines set limits, charges and the illness rider.
 * Later lines refine single fields of what the helpers have set, so the helpers have to run first.
 */
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/units/UnitLinkedPlan.h"

// The endowment of 2010, whose unit account the later plans follow.
namespace plans {
namespace {

PlanTraits Plan802()
{
    PlanTraits t = UnitLinked(802);
    LockInForFiveYears(t);
    t.withdrawal = true;
    // At the lowest entry age of 7 the term has to be at least 11 years to reach 18; at 60 only 10
    // years fit below 70.
    t.terms = {{.of = Offer::Fixed, .from = 10, .to = 20, .when = {.endAge = {18, 70}}}};
    t.ppts = {{Offer::Fixed, 1}, {Offer::PolicyTerm}};
    t.entryAges = {7, 60};
    t.entryAge = OldestAtEntry(60);
    t.sumChoices = "5000";
    t.leastAccident = 25'000;
    t.accident.topAge = 60;

    t.modeChecks = {{209, Of::AnnualPremium, Is::NotMultiple, {250}, {.modes = E}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                    {193, Of::Premium, Is::Below, {30'000}, {.modes = P}},
                    {214, Of::Premium, Is::Below, {1'750}, {.modes = E}},
                    {210, Of::AnnualPremium, Is::Above, {1'00'000}, {.modes = Regular}},
                    {149, Of::AnnualPremium, Is::Below, {20'000}, {.modes = Y | H | Q}}};
    const Checks sums{{165, Of::SumAssured, Is::NotMultiple, {5'000}},
                      {212, Of::SumAssured, Is::Below, {1, Base::AnnualTimesTermPlus1, 5'000}, {.modes = Regular}},
                      {166, Of::SumAssured, Is::Above, {30, Base::AnnualPremium}, {.modes = Regular, .age = {0, 45}}},
                      {174, Of::SumAssured, Is::Above, {25, Base::AnnualPremium}, {.modes = Regular, .age = {46, 60}}},
                      {138, Of::SumAssured, Is::Above, {5, Base::Premium}, {.modes = P, .endAge = {0, 65}}},
                      {139, Of::SumAssured, Is::Above, {3, Base::Premium}, {.modes = P, .endAge = {66, 999}}},
                      {137, Of::SumAssured, Is::Below, {1.25, Base::Premium}, {.modes = P, .age = {0, 44}}},
                      {213, Of::SumAssured, Is::Below, {1.1, Base::Premium}, {.modes = P, .age = {45, 999}}}};
    // The youngest age goes by the last birthday and the oldest by the nearest: at 60 years and 7
    // months a person counts as 61 and is refused. The sum comes after the mode, as its limits
    // depend on the premium.
    t.policyChecks = {
        {.lines = {{211, Of::LastBirthday, Is::Below, {7}}}}, {.lines = {{146, Of::NearestBirthday, Is::Above, {60}}}}, {Ask::Mode}, {.lines = sums}};
    // With the illness rider the ceiling falls ten years earlier than in the checks above. For
    // 30,000 in mode P and an end at age 60 the limit is 1,50,000 without the rider and 90,000
    // with it.
    t.messageChecks = {{216, Of::SumAssured, Is::Above, {5, Base::Premium}, {.modes = P, .endAge = {0, 55}, .rider = criticalIllness}},
                       {217, Of::SumAssured, Is::Above, {3, Base::Premium}, {.modes = P, .endAge = {56, 999}, .rider = criticalIllness}}};
    t.leastSum = {{{.modes = P, .age = {0, 45}}, {1.25, Base::Premium, 5'000}},
                  {{.modes = P}, {1.1, Base::Premium, 5'000}},
                  {{}, {1, Base::AnnualTimesTermPlus1, 5'000}}};
    // The two rows for P stay in front, since those below name no mode and would apply 30 or 25
    // annual premiums to it.
    t.mostSum = {{{.modes = P, .endAge = {0, 65}}, {5, Base::Premium}},
                 {{.modes = P}, {3, Base::Premium}},
                 {{.age = {0, 45}}, {30, Base::AnnualPremium}},
                 {{}, {25, Base::AnnualPremium}}};
    t.leastPremium = {{{.modes = Y}, 20'000}, {{.modes = H}, 10'000}, {{.modes = Q}, 5'000}, {{.modes = E}, 1'750}, {{.modes = P}, 30'000}};
    t.premiumStep = {{{.modes = E}, 250}, {{.modes = Y | H | Q | P}, 1'000}};

    // The loan is replaced as a whole, so the inherited interest is handed over explicitly. It is
    // read before the assignment takes place. A fund of 1,00,000 allows 30,000 from month 36 on.
    t.loan = {.of = Loan::Fund, .percent = {{{}, 30}}, .step = 0, .least = 0, .fromMonth = 36, .interest = t.loan.interest};
    Unit& u = t.unit;
    u.stepOfYear = Y | H | Q;
    // Of 20,000 a year, 18,500 is invested in the first year, 19,000 in each of the next four and
    // 19,400 later. Mode P keeps its 96.7 percent by standing first.
    u.allocated = {{{.modes = P}, 96.7}, {{.policyYear = Only(1)}, 92.5}, {{.policyYear = {2, 5}}, 95}, {{}, 97}};
    u.fundCharge = {{{.fund = 1}, 0.6}, {{.fund = 2}, 0.7}, {{.fund = 4}, 0.5}, {{.fund = 6}, 0.8}};
    // Only single fields are set: LockInForFiveYears has put its five years into the same
    // withdrawal, and a new value for the whole would lose them.
    u.withdrawal.stays = {{{.modes = Regular}, {2, Base::AnnualPremium}}};
    u.withdrawal.staysPercent = {{{.modes = P}, 25}};

    ChargeIllnessUpTo<20>(t);
    // Comes after ChargeIllnessUpTo, which also writes offeredPpt. The rider's sum may reach
    // 10,00,000; above that, code 215 applies.
    t.ForRider(criticalIllness, [](RiderRow& r) {
        r.most = 10'00'000;
        r.tooLarge = 215;
        r.offeredPpt = years::TermUntil60<30>;
    });
    return t;
}
}

Modules UnitLinkedPlans() { return {{802, Data<Plan802, UnitLinkedPlan>}}; }

}
