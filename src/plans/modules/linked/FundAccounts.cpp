/*
 * Sets up plans 805 and 806, almost wholly as data. FundAccount holds what the two share; each
 * builder then adds its terms, ages, premiums and sums. The limits are written twice, once as
 * plain values such as leastPremium and mostSum and once as numbered checks, so a change has to be
 * made in both places. FundAccountPlan adds the behaviour that the traits do not carry, on
 * withdrawals and on the end of the lock-in.
 */
#include "plans/Modules.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/modules/pensions/PensionRules.h"
#include "plans/units/UnitLinkedPlan.h"

// Accounts that only pay for the risk: no choice of fund, no other charges, and premiums may be paid in advance.
namespace plans {
namespace {

PlanTraits FundAccount(int planNo)
{
    PlanTraits t = UnitLinked(planNo);
    t.switches.FTargetIsSurrenderValue = true;
    t.fundDetails = false;
    t.topUp = t.advance = true;
    t.ppts = {{Offer::PolicyTerm}};
    t.sumChoices = "5000";
    t.leastSum = {{{}, {10, Base::AnnualPremium}}};
    WithoutAccidentCover(t);
    // Revival follows the rules of a traditional plan in place of those that came with UnitLinked.
    t.revival = Traditional(planNo).revival;

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    // The whole loan is replaced, and fields not named here fall back to their defaults. The
    // interest is read from the old value before the assignment, which is how it survives.
    t.loan = {.of = Loan::Fund, .percent = {{{}, 60}}, .step = 0, .least = 0, .fromMonth = 12, .interest = t.loan.interest};
    Unit& u = t.unit;
    // The row without a condition takes the years the others leave. Of a premium of 10'000, 7'250
    // is allocated in the first year, 9'250 in the second and third, and 9'500 from the fourth.
    u.allocated = {{{.policyYear = Only(1)}, 72.5}, {{.policyYear = {2, 3}}, 92.5}, {{}, 95}};
    u.topUp = {{{}, 97.5}};
    u.allocationTax = Unit::NoTax;
    u.risk = Unit::WholeSum;
    u.sumWithoutFund = true;
    u.price = Unit::Monthly;
    u.growthStopped = 5;
    u.lapse = {{{}, {.days = -1, .months = 1}}};
    u.coverStaysYears = 2;
    u.discontinued = {{{.yearsPaid = {INT_MIN, 1}}, {.months = 12}}};
    // GetLockInEndDate does not read this but has a 3 of its own, so the two have to be changed
    // together.
    u.lockInYears = 3;
    u.mostTopUp = Unit::RestOfShare;
    return t;
}

PlanTraits Plan805()
{
    PlanTraits t = FundAccount(805);
    t.loyaltyNotes = {"IDS_37"};
    // The age at the end narrows the choice of term: at 11 only 7 years reach the required 18,
    // while at 50 all three terms end by 57.
    t.terms = {{.of = Offer::Fixed, .from = 5, .to = 7, .when = {.endAge = {18, 57}}}};
    t.entryAges = {11, 50};
    t.entryAge = OldestAtEntry(50);
    // With leastSum at ten premiums, a holder of 40 paying 10'000 a year may choose from 1'00'000
    // to 1'40'000. From 46 on both limits are ten premiums, which leaves a single sum.
    t.mostSum = {{{.age = {INT_MIN, 35}}, {20, Base::AnnualPremium}},
                 {{.age = {36, 45}}, {14, Base::AnnualPremium}},
                 {{.age = {46, 50}}, {10, Base::AnnualPremium}}};
    t.leastPremium = {{{.modes = Y}, 7'000}, {{.modes = H}, 4'000}, {{.modes = Q}, 2'000}, {{.modes = E}, 600}};
    t.premiumStep = {{{.modes = E}, 100}, {{.modes = Y | H | Q}, 1'000}};
    t.modeChecks = ForModes(Of::Premium, {{218, Is::Below, 7'000, 4'000, 2'000, 600}, {219, Is::Above, 14'000, 7'000, 3'500, 1'100}}, E);
    // Put in front, so that the steps stand before the limits in the list. Except for mode E the
    // step is tested on the year's premium: a half-yearly 4'500 makes 9'000 and passes.
    t.modeChecks.insert(t.modeChecks.begin(), {{119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}},
                                               {224, Of::Premium, Is::NotMultiple, {100}, {.modes = E}}});
    const Checks sums{{222, Of::SumAssured, Is::Below, {10, Base::AnnualPremium}},
                      {223, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.age = {INT_MIN, 35}}},
                      {223, Of::SumAssured, Is::Above, {14, Base::AnnualPremium}, {.age = {36, 45}}},
                      {223, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.age = {46, 50}}}};
    // The least age counts completed years and the greatest the nearest birthday, so someone of 50
    // years and 7 months counts as 51 and is refused.
    t.policyChecks = {
        {.lines = {{220, Of::LastBirthday, Is::Below, {11}}}}, {.lines = {{77, Of::NearestBirthday, Is::Above, {50}}}}, {Ask::Mode}, {.lines = sums}};
    return t;
}

PlanTraits Plan806()
{
    PlanTraits t = FundAccount(806);
    t.loyaltyNotes = {"IDS_36"};
    // At 58 the limit of 70 leaves terms of 10 to 12 years, and at 60 only 10.
    t.terms = {{.of = Offer::Fixed, .from = 10, .to = 15, .when = {.age = {8, 60}, .endAge = {18, 70}}}};
    t.entryAges = {8, 60};
    t.entryAge = OldestAtEntry(60);
    t.mostSum = {{{.age = {INT_MIN, 35}}, {30, Base::AnnualPremium}},
                 {{.age = {36, 45}}, {20, Base::AnnualPremium}},
                 {{.age = {46, 60}}, {10, Base::AnnualPremium}}};
    t.leastPremium = {{{.modes = Y}, 15'000}, {{.modes = H}, 8'000}, {{.modes = Q}, 4'000}, {{.modes = E}, 1'250}};
    t.premiumStep = {{{.modes = E}, 250}, {{.modes = AnyMode}, 1'000}};
    t.modeChecks = ForModes(Of::Premium, {{225, Is::Below, 15'000, 8'000, 4'000, 1'250}}, E);
    t.modeChecks.insert(t.modeChecks.begin(), {{209, Of::Premium, Is::NotMultiple, {250}, {.modes = E}},
                                               {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = AnyMode & ~E}}});
    const Checks sums{{222, Of::SumAssured, Is::Below, {10, Base::AnnualPremium}},
                      {221, Of::SumAssured, Is::Above, {30, Base::AnnualPremium}, {.age = {INT_MIN, 35}}},
                      {221, Of::SumAssured, Is::Above, {20, Base::AnnualPremium}, {.age = {36, 45}}},
                      {221, Of::SumAssured, Is::Above, {10, Base::AnnualPremium}, {.age = {46, 60}}}};
    t.policyChecks = {
        {.lines = {{226, Of::LastBirthday, Is::Below, {8}}}}, {.lines = {{146, Of::NearestBirthday, Is::Above, {60}}}}, {Ask::Mode}, {.lines = sums}};
    return t;
}

class FundAccountPlan : public UnitLinkedPlan {
public:
    using UnitLinkedPlan::UnitLinkedPlan;
    // This is an optional that holds zero, not an empty one: the answer is known, and it is
    // nothing.
    std::optional<Money> GetWithdrawableAmount(const BenefitArgs&, const Growth&) const override { return Money(); }

    // After a year in arrears, whenever they began, and not within the first three years.
    QDate GetLockInEndDate(const BenefitArgs& args, QDate date) const override
    {
        // With commencement on 1 January 2010 and premiums unpaid from 1 January 2011, the year in
        // arrears ends on 1 January 2012, and the result is moved to 1 January 2013. It may thus
        // lie after the date asked about. An invalid date means that the year has not yet passed
        // or the term is over.
        const QDate end = UnpaidFrom(args).addYears(1);
        return end < date && date <= args.DOC.addYears(args.Term) ? std::max(end, args.DOC.addYears(3)) : QDate();
    }
};
}

Modules FundAccountPlans() { return {{805, Data<Plan805, FundAccountPlan>}, {806, Data<Plan806, FundAccountPlan>}}; }

}
