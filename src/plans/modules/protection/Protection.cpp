/*
 * Describes term insurance plans purely as data: each function takes the traits of a common base,
 * overwrites what differs and returns them. Two helpers put a layer between the base and the later
 * plans, and one plan starts from another finished one. An assignment replaces a whole list, so a
 * later line drops the inherited rows instead of adding to them. The function at the end ties the
 * plan numbers to these descriptions.
 */
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"
#include "plans/modules/RecentRules.h"

namespace plans {
namespace {

PlanTraits Plan43()
{
    PlanTraits t = Protection(43);
    t.leftOutOf = YieldTable | PlanMixes | MixRiskCover;
    t.backdating = Backdating::Seasonal;
    t.sumRebate = InEveryMode(SumRebateD());
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    t.sumChoices = "50000,500000,2000000,5000000";
    return t;
}

PlanTraits Plan58()
{
    PlanTraits t = Protection(58);
    t.leftOutOf = YieldTable | PlanMixes | MixRiskCover;
    t.backdating = Backdating::Seasonal;
    t.modeRebate = {{{.modes = Y}, -1.5}};
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    t.modeChecks = {};
    return t;
}

// The later ones never have a surrender value, and a late premium costs interest from the 16th day on.
PlanTraits LaterProtection(int planNo)
{
    PlanTraits t = Protection(planNo);
    t.acquired = {};
    t.arrearsFrom15 = t.switches.FShortGraceAtHome = true;
    return t;
}

PlanTraits Plan153()
{
    PlanTraits t = LaterProtection(153);
    t.standing = {.yearsPaid = Standing::Never, .yearsToPaidUp = Standing::Never, .graceAsMonthly = true};
    t.rate.bySum = true;
    // The two bands meet without a gap, so just two sums pass. 3,00,000 lies in the first band and
    // differs from 5,00,000; 7,00,000 lies in the second and differs from 10,00,000; both bring
    // 58.
    t.sumChecks = {{58, Of::SumAssured, Is::Different, {5'00'000}, {.sum = {-Most, 5'00'000}}},
                   {58, Of::SumAssured, Is::Different, {10'00'000}, {.sum = {Above(5'00'000), Most}}}};
    return t;
}

PlanTraits Plan164()
{
    const QDate change(2006, 2, 27);
    PlanTraits t = LaterProtection(164);
    t.leftOutOf = YieldTable | PlanMixes;
    t.comparedSum = 5'00'000;
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Zero;
    t.graceDays = {{{}, 15}};
    t.allowedSum = {5'00'000, 24'00'000};
    t.modeRebate = {{{.modes = Y}, -1}};
    // Sums from the change on end below this band, so only policies from before it reach the
    // rebate.
    t.sumRebate = {{{.modes = P, .sum = {25'00'000, Most}}, -1}};
    // From the change on, a sum must stay below 25,00,000. As it must also be a multiple of
    // 1,00,000, the highest is 24,00,000, the figure in allowedSum and mostSum. The four checks
    // belong together with those two.
    t.sumChecks = {{10, Of::SumAssured, Is::Below, {5'00'000}},
                   {129, Of::SumAssured, Is::Above, {Below(25'00'000)}, {.doc = Since(change)}},
                   {63, Of::SumAssured, Is::Above, {3'00'00'000}},
                   {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.mostSum = {{{.doc = Before(change)}, {3'00'00'000}}, {{}, {24'00'000}}};
    t.sumChoices = "500000,2500000";
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {55}}};
    return t;
}

PlanTraits Plan177()
{
    PlanTraits t = LaterProtection(177);
    t.leftOutOf = YieldTable | PlanMixes | MixRiskCover;
    t.modeRebate = {{{.modes = H}, 2}};
    t.sumRebate = {{{.modes = P, .sum = {1'00'00'000, Most}}, -0.25}};
    t.sumChecks = {{128, Of::SumAssured, Is::Below, {25'00'000}}, {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.sumChoices = "2500000";
    t.entryAge = {{"", Of::LastBirthday, Is::Below, {18}}, {"", Of::NearestBirthday, Is::Above, {60}}};
    return t;
}

PlanTraits Plan190()
{
    // Ages, sum checks and the half-yearly loading come from 177, so a change there reaches this
    // plan too.
    PlanTraits t = Sister(Plan177(), 190);
    t.leftOutOf = 0;
    t.comparedSum = 25'00'000;
    // Takes back what LaterProtection switched on; arrearsFrom15 from the same line stays.
    t.switches.FShortGraceAtHome = false;
    t.switches.FOffersClassExtra = true;
    t.backdating = Backdating::Zero;
    t.graceDays = {{{}, 15}};
    t.allowedSum = {25'00'000, Most};
    t.sumRebate = {{{.modes = P, .sum = {1'00'00'000, Most}}, -0.5}};
    return t;
}

// From 2014 on; the two plans divide the sums between them.
PlanTraits RecentProtection(int planNo)
{
    PlanTraits t = Protection(planNo);
    t.switches.FOffersClassExtra = t.switches.FHasBenefitIllustration = true;
    t.backdating = Backdating::Zero;
    t.serviceTax = Always;
    t.notes = {"IDS_45"};
    t.payoutList = ListTraits::YearlyPayouts;
    t.acquired = {};
    t.modeRebate = {{{.modes = H}, 2}};
    t.modeExact = true;
    return t;
}

PlanTraits Plan822()
{
    PlanTraits t = RecentProtection(822);
    t.allowedSum = {6'00'000, 24'00'000};
    t.mostSum = {{{}, {24'00'000}}};
    // 24,50,000 passes the upper limit but isn't a multiple of 1,00,000 and brings 69. So
    // 24,00,000 is the last sum here, and Plan823 goes on at 25,00,000 with no valid sum between
    // them.
    t.sumChecks = {{274, Of::SumAssured, Is::Below, {6'00'000}},
                   {129, Of::SumAssured, Is::Above, {Below(25'00'000)}},
                   {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.sumChoices = "600000,2500000";
    TakesAges(t, {18, 55}, 261);
    return t;
}

PlanTraits Plan823()
{
    PlanTraits t = RecentProtection(823);
    t.allowedSum = {25'00'000, Most};
    t.sumChecks = {{128, Of::SumAssured, Is::Below, {25'00'000}}, {69, Of::SumAssured, Is::NotMultiple, {1'00'000}}};
    t.sumChoices = "2500000";
    TakesAges(t, {18, 60}, 146);
    return t;
}
}

Modules ProtectionPlans()
{
    // Each number stands here and again inside its function; the two must agree.
    return {{43, Data<Plan43>},   {58, Data<Plan58>},   {153, Data<Plan153>}, {164, Data<Plan164>},
            {177, Data<Plan177>}, {190, Data<Plan190>}, {822, Data<Plan822>}, {823, Data<Plan823>}};
}

}
