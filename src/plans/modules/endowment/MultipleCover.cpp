/*
 * Six plans are described here as plain trait rows and listed by plan number. A function starts
 * from a base row and sets only what differs. Plans 133 and 105 start from the finished rows of 88
 * and 104, so a change to either of those reaches its sister too.
 */
#include "plans/Modules.h"
#include "plans/modules/Rebates.h"

// Death pays a multiple of the sum assured: the plan row's death factor.
namespace plans {
namespace {

PlanTraits Plan88()
{
    PlanTraits t = Traditional(88);
    t.backdating = Backdating::Seasonal;
    t.sumRebate = SumRebateB();
    t.benefitSum.percent = 200;
    return t;
}

PlanTraits Plan133()
{
    PlanTraits t = Sister(Plan88(), 133);
    t.switches.FOffersClassExtra = true;
    t.benefitSum.percent = 300;
    return t;
}

PlanTraits Plan104()
{
    PlanTraits t = Traditional(104);
    t.sumRebate = SumRebateC();
    t.sumChecks = {{2, Of::SumAssured, Is::Below, {10'000}}};
    t.death.accident = Death::InFirst;
    t.benefitSum.percent = 200;
    return t;
}

PlanTraits Plan105()
{
    PlanTraits t = Sister(Plan104(), 105);
    t.benefitSum.percent = 300;
    return t;
}

PlanTraits Plan110()
{
    PlanTraits t = Traditional(110);
    t.benefitSum.percent = 150;
    return t;
}

PlanTraits Plan121()
{
    PlanTraits t = Traditional(121);
    t.sumRebate = SumRebateB();
    // The two lines together leave a range from 50,000 to 5,00,000: a sum of 40,000 trips the
    // first, one of 6,00,000 the second.
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}, {7, Of::SumAssured, Is::Above, {5'00'000}}};
    t.benefitSum.percent = 150;
    t.extraTable = ListTraits::DiseaseYears;
    return t;
}
}

Modules MultipleCoverPlans()
{
    return {{88, Data<Plan88>}, {104, Data<Plan104>}, {105, Data<Plan105>}, {110, Data<Plan110>}, {121, Data<Plan121>}, {133, Data<Plan133>}};
}

}
