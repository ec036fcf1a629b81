/*
 * Two plans are set up whose premium rate depends on a second person. Both classes override the
 * rate lookup to put in the age of the proposer and then let TDMPlan find the rate. Plan 114 also
 * limits its guaranteed additions by the age of the holder. Plan 135 writes its own premium
 * working and pays at set ages of the child, which it derives from the term.
 */
#include "core/Amounts.h"
#include "plans/Modules.h"
#include "plans/Timeline.h"
#include "plans/modules/moneyback/MoneyBack.h"
#include "platform/data/Dates.h"

// Plans priced on two lives, by tables of their own.
namespace plans {
namespace {

// For a dependant with a disability.
PlanTraits Plan114()
{
    PlanTraits t = Traditional(114);
    t.leftOutOf = YieldTable | PlanMixes | MixRiskCover | ReadyReckoners;
    t.switches.FNeedsDependantAge = t.switches.FOffersClassExtra = true;
    t.annuityPlan = 170;
    t.backdating = Backdating::Seasonal;
    t.ridersInPremium = false;
    t.sumChecks = {{5, Of::SumAssured, Is::Below, {50'000}}};
    t.maturity = {.parts = WithAdditions | WithLoyalty, .unpaidYearsToo = true};
    t.death.accident = Death::InFirst;
    t.surrender = ValueTraits::NoValue;
    t.gsv.form = GuaranteedValue::None;
    t.loyaltyRateNote = false;
    t.loyaltyNotes = {"IDS_22"};
    t.extraTable = ListTraits::DependantAnnuity;
    return t;
}

class TDMPlan114 : public TDMPlan {
public:
    TDMPlan114() : TDMPlan(Plan114()) {}

    // The proposer is the one who pays for the dependant, when he isn't the life assured himself.
    Money GetBasicPremiumRate(const TPolicyDetail& policy, int age, int fromYear) const override
    {
        const QDate proposer = policy.ProposerBirthDate;
        // Without a valid birth date for the proposer the age passed in is used.
        return TDMPlan::GetBasicPremiumRate(policy, proposer.isValid() ? GetAgeOnDate(false, proposer, policy.DOC) : age, fromYear);
    }
    // Until the holder is 65.
    Money CalcGuaranteedAddition(const BenefitArgs& args, QDate upTo) const override
    {
        const tariff::InsurancePlan& plan = Row();
        if (plan.WithProfit || plan.GuranteedAddition <= 0) return {};
        // The earlier of the two dates ends the count, and a date before the start gives zero, not
        // a negative number.
        int months = std::max(0, WholeMonths(args.DOC, std::min(upTo, args.AsOnDate)));
        // Without interim bonus only full years count: 31 months become 24.
        if (args.NoInterimBonus) months -= months % 12;
        // Past 65 the months are counted afresh from the age at entry: whoever entered at 50 has
        // 15 years, so 180 months. Entry after 65 gives none.
        if (GetAge(args.HolderBirthDate, args.AsOnDate) > 65) months = 12 * std::max(0, 65 - GetAge(args.HolderBirthDate, args.DOC));
        const Money assumed = args.IllustrationBasis == Assumptions::Declared ? Money() : GetIllustrationRate(args);
        // The rate is per thousand and year while the count is in months, hence 12 times 1,000. A
        // rate of 100 over 30 months on 1,00,000 gives 25,000. An illustration rate of zero falls
        // back to the one in the plan row.
        return Money::MulDiv((assumed != 0 ? assumed : plan.GuranteedAddition) * months, args.SumAssured, 12'000);
    }
};

// Pays for a child's schooling and studies for a single premium.
PlanTraits Plan135()
{
    PlanTraits t = Traditional(135);
    t.leftOutOf = ReadyReckoners | SummarisedReckoners;
    t.switches.FRatesByTwoAges = true;
    t.rate.bySum = true;
    t.ridersInPremium = false;
    t.terms = {{Offer::ToPlanAge}};
    t.ppts = {{Offer::Fixed, 1}};
    t.sumRebate = {{{.sum = {5'00'000, Most}}, -1}};
    t.sumChecks = {{39, Of::SumAssured, Is::Above, {10'00'000}}, {1, Of::SumAssured, Is::Below, {25'000}}};
    t.periodicPayouts = true;
    t.death.parts = 0;
    t.paidUp.monthly = {{{}, 62}};
    t.gsv.lines = GuaranteedValue::Old;
    t.gsv.additions = false;
    t.gsv.single = {};
    t.gsv.leftOut = YearsPaidBack({15, 10, 5});
    t.loyaltyNotes = {"IDS_24"};
    return t;
}

class TDMPlan135 : public TDMPlan {
public:
    TDMPlan135() : TDMPlan(Plan135()) {}

    Money GetBasicPremiumRate(const TPolicyDetail& policy, int, int fromYear) const override
    {
        // The policy is copied because the lookup needs other keys than the policy holds: no term,
        // one year of payment and the age of the child as NomineeAge. The age passed in is
        // ignored, and that of the proposer takes its place.
        TPolicyDetail key = policy;    // rates hold for every term
        key.Term = 0;
        key.PremiumPayingTerm = 1;
        key.NomineeAge = GetAge(policy.HolderBirthDate, policy.DOC);
        return TDMPlan::GetBasicPremiumRate(key, GetAgeOnDate(false, policy.ProposerBirthDate, policy.DOC), fromYear);
    }
    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int, Working& working) const override
    {
        working.Clear();
        // A term of -1 ends the calculation after the working has been cleared, so no old lines
        // remain on view.
        if (policy.Term == -1) return {};
        if (policy.HolderBirthDate.isValid() && policy.DOC.isValid()) working.Add("Child Age : ", GetAge(policy.HolderBirthDate, policy.DOC));
        working.Add("Proposer Age : ", GetAgeOnDate(false, policy.ProposerBirthDate, policy.DOC));
        AddPolicyLine(policy, working);
        // The rate lookup above ignores its age argument, so 0 can be passed.
        return CalcPremiumBreakup(policy, 0, GetBasicPremiumRate(policy, 0, 0), working);
    }
    Money CalcMaturityValue(const BenefitArgs& args) const override
    {
        const Timeline t(args, traits);
        // Money falls due only on an anniversary, the first at the earliest; on any other day the
        // result is empty.
        if (t.years < 1 || args.AsOnDate != args.DOC.addYears(t.years)) return {};
        // The term ends at the age of 23, as the insurer knows it. The birth date in the book may be another one.
        const int entryAge = 23 - args.Term, age = entryAge + t.years;
        // The last payment is the sum with its additions and loyalty. These are taken from a copy
        // that ends at the date premiums are paid to, so a policy that still owes premiums earns
        // loyalty only for the years paid.
        if (age == 23) {
            BenefitArgs paid = args;
            paid.FUP = t.paidTo;
            paid.Years = t.owesMore ? t.yearsPaid : t.years;
            return args.SumAssured + CalcGuaranteedAddition(paid, t.paidTo) + CalcLoyaltyAddition(paid);
        }
        // Whoever enters after the third birthday waits for two years, others until the fifth.
        if (!t.IsInForce() || (entryAge < 3 ? age < 5 : t.years < 2) || age > 22) return {};
        // Ages up to 9 give 12 percent, 10 to 17 give 24 and 18 to 22 give 48. At 18 the whole sum
        // is paid on top, so 1,00,000 brings 1,48,000. A term of 21 means entry at 2 and a first
        // payment at 5, after three years; a term of 15 means entry at 8 and a first payment at
        // 10.
        const Money percent = age < 10 ? 12 : age < 18 ? 24 : 48;
        return RoundAmount(Percent(args.SumAssured, percent)) + (age == 18 ? args.SumAssured : Money());
    }
};
}

Modules TwoLifePlans() { return {{114, New<TDMPlan114>}, {135, New<TDMPlan135>}}; }

}
