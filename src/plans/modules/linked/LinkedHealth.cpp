/*
 * Health plans 901 and 902 insure a family for hospital cash and surgery, with the charges taken
 * from a fund. Plan902 starts from the finished traits of Plan901 and changes what differs.
 * LinkedHealthPlan turns the members' sums into a premium, checks it and the members, and works
 * out charges and payments. MemberCharges is the common source of the monthly deduction and of the
 * yearly figures in GetUnitCharge, and TdmPlan902 overrides the little that the traits of 902
 * don't cover.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Rounds.h"
#include "plans/Timeline.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// A member's daily benefit in hospital is a two-hundredth of his sum assured, which is what an operation may cost.
PlanTraits Plan901()
{
    PlanTraits t = UnitLinked(901);
    t.leftOutOf = MixRiskCover;
    t.switches.FMultiMember = t.switches.FMemberDailyBenefit = true;
    t.topUp = t.withdrawal = true;

    // In percent: a sum assured of 1,00,000 gives 500 a day.
    t.dailyBenefit = 0.5;
    t.policySum = MemberTraits::AllMembers;
    t.coverEndAge = 65;
    t.childSurgeryFrom = 18;
    t.hospital = {{{2, 9, 30}, {1, 18, 60}}};
    t.surgery = {100, 60, 40};

    t.terms = {{Offer::ToAge, 65}};
    t.ppts = {{Offer::PolicyTerm}};
    t.entryAges = {18, 55};
    t.entryAge = {{"Minimum age for Plan is 18 years Last Birthday", Of::LastBirthday, Is::Below, {18}},
                  {"Maximum age for Plan is 55 years Near Birthday", Of::NearestBirthday, Is::Above, {55}}};
    t.policyChecks = {{Ask::Members}, {Ask::Mode}};
    // The least sum for the policy is what its members' sums make together.
    t.leastSum = {{{}, {1, Base::MembersSum}}};
    t.sumChoices = "50000";
    // The same step to which InstalmentFor rounds the year's premium.
    t.premiumStep = {{{}, 500}};
    t.accident.ceiling = 0;
    t.accidentRate = {};

    t.acquired = {{{}, {.yearsPaid = 0, .yearsGone = 0}}};
    t.mortalityPlan = 0;
    Unit& u = t.unit;
    u.order = Unit::TopUpsLast;
    // Premiums and top-ups share one table. Split the assignment if only one of them is to change.
    u.allocated = u.topUp = {{{.policyYear = Only(1)}, 70}, {{}, 94}};
    u.allocationTax = Unit::OnlyListed;
    u.admin = {{{.policyYear = Only(1)}, 75}, {{}, 25}};
    u.fundCharge = {{{}, 1.25}};
    u.whenLapsed = Unit::AllCharges;
    u.account = Unit::GoesOn;
    // A policy can be revived for two years, and for three from its start; later it ends when the fund falls below a year's premium.
    u.discontinued = {{{}, {.days = -1, .months = 24}}};
    // Three years also count in leastFund below and in GetWithdrawableAmount, which compares with
    // a 3 of its own; a change here doesn't reach it.
    u.keptYears = u.lockInYears = 3;
    u.leastFund = {{{.yearsPaid = {3, INT_MAX}}, {1, Base::AnnualPremium}}};
    u.listed.allocationOnAnyDay = true;
    u.mostTopUp = Unit::AnyTopUp;
    return t;
}

// It only pays for treatment; the fund carries its charges.
PlanTraits Plan902()
{
    // Built on the traits of 901, so a change there comes through here as well unless the field is
    // set again below.
    PlanTraits t = Sister(Plan901(), 902);
    t.leftOutOf = 0;
    t.picture = 59;
    // With withdrawal off, GetWithdrawableAmount gives no value at all, which is different from an
    // amount of zero.
    t.topUp = t.withdrawal = false;
    t.coverEndAge = 75;
    t.terms = {{Offer::Fixed, 0}};
    t.ppts = {{Offer::ToAge, 65}};
    t.acquired = {};
    // GetUnitCharge looks at this setting and leaves the allocation charge out of the taxed
    // amount.
    t.unit.allocationTax = Unit::KeptBack;
    t.unit.mostTopUp = Unit::NoTopUp;
    t.unit.lockInYears = 0;    // There is no value to pay out.
    return t;
}

// A family insured for treatment by a fund, which pays for the cover of every member.
class LinkedHealthPlan : public UnitLinkedPlan {
public:
    using UnitLinkedPlan::UnitLinkedPlan;

    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override;
    int CheckMode(const TPolicyDetail& policy) const override;
    Messages ValidateMembers(const TPolicyDetail& policy) const override;
    std::optional<Money> GetSALimitForPremium(const TPolicyDetail& policy) const override;
    // Many sums share one premium, because it is rounded to 500 and has a floor, so neither of
    // these searches gives a result.
    Found CalcSAFromPremium(const TPolicyDetail&, Money, bool) const override { return {}; }
    Found CalcSAForTargetAmount(const BenefitArgs&, Money) const override { return {}; }
    Money CalcMaturityValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    std::optional<Money> GetWithdrawableAmount(const BenefitArgs& args, const Growth& growth) const override;
    Money GetUnitCharge(const BenefitArgs& args, int type, const FundPayment& payment) const override;

protected:
    Money MortalityCharge(const BenefitArgs& args, QDate date, Money, Money) const override;

private:
    Money InstalmentFor(const TPolicyDetail& policy) const;
    // With partsOfYear at 1 it gives a year's charge, with 12 a month's.
    Money MemberCharges(const BenefitArgs& args, int rider, QDate date, int partsOfYear) const;    // for hospital cash or for surgery
};

// What the members' daily benefits cost.
Money LinkedHealthPlan::InstalmentFor(const TPolicyDetail& policy) const
{
    const auto& members = policy.Members;
    // A lone member must be the principal; otherwise there is no premium.
    if (members.empty() || (members.size() == 1 && members[0].Relationship != "P")) return {};
    Money daily;
    // With 2,00,000 for the principal and 1,00,000 for the spouse the daily benefits are 1,000 and
    // 500, which makes 6,000 and 1,500, so 7,500 a year.
    for (const THolderDetail& member : members) daily += GetIDBFromSA(member.SumAssured) * (member.Relationship == "P" ? 6 : 3);
    const Money least = members.size() == 1 ? 5'000 : members.size() == 2 ? 7'500 : 10'000;
    // Rounding to 500 and the floor apply to the whole year, and only then is it divided into
    // instalments: 7,500 in four parts is 1,875. The inner max keeps a mode without yearly
    // instalments from dividing by zero.
    return RoundAmount(std::max(ToNearest(daily, 500), least) / std::max(GetInstalmentsInYears(policy.Mode, 1), 1));
}

Money LinkedHealthPlan::CalcPremiumWithWorking(const TPolicyDetail& policy, int, Working& working) const
{
    working.Clear();
    // Only -1 marks a missing term. A term of 0 has to pass, since it is the one that plan 902
    // offers.
    const bool known = Row().PlanInternalNo && policy.Term != -1 && policy.SumAssured != 0 && !policy.Mode.isEmpty() && policy.DOC.isValid();
    return known ? InstalmentFor(policy) : Money();
}

// By the instalment, so that one which was rounded down isn't refused.
int LinkedHealthPlan::CheckMode(const TPolicyDetail& policy) const
{
    // For three members the least is 10,000 a year. Twelve instalments of 833 bring 9,996, which a
    // yearly comparison would refuse.
    if (policy.Premium >= InstalmentFor(policy)) return 0;
    return policy.Members.size() == 1 ? 160 : policy.Members.size() == 2 ? 161 : 162;
}

Messages LinkedHealthPlan::ValidateMembers(const TPolicyDetail& policy) const
{
    // Without members there is nothing else to check, so this message stands alone.
    if (policy.Members.empty()) return {156};
    Messages messages;
    const auto add = [&](bool wrong, int message) {
        if (wrong) messages.push_back(message);
    };
    Money principal, spouse;
    for (const THolderDetail& member : policy.Members) {
        // The minimum age goes by the last birthday and the maximum by the nearest, as in the
        // entry ages of the traits.
        const int last = GetAgeOnDate(false, member.BirthDate, policy.DOC), nearest = GetAgeOnDate(true, member.BirthDate, policy.DOC);
        const bool isPrincipal = member.Relationship == "P", isSpouse = member.Relationship == "S";
        if (isPrincipal || isSpouse)
            add(last < 18 || nearest > 55, isPrincipal ? 153 : 154);
        else
            add(WholeMonths(member.BirthDate, policy.DOC) < 3 || nearest > 17, 155);
        const bool outside = member.SumAssured < 50'000 || member.SumAssured > (isPrincipal ? 5'00'000 : 3'00'000);
        add(outside, isPrincipal ? 156 : 157);
        // Only a sum within its own limits is kept for the comparisons below. If the principal's
        // was refused, principal stays zero and a spouse with any sum gets 158 too.
        if (!outside && isPrincipal) principal = member.SumAssured;
        if (!outside && isSpouse) spouse = member.SumAssured;
    }
    // Now that all are known
    for (const THolderDetail& member : policy.Members) {
        add(member.Relationship == "S" && member.SumAssured > principal, 158);
        // A child is measured against the spouse, and against the principal only if no spouse's
        // sum was kept. With 3,00,000 and 2,00,000 for the parents, a child's 2,50,000 is refused;
        // without a spouse it passes.
        add(member.Relationship == "C" && member.SumAssured > (spouse != 0 ? spouse : principal), 159);
        // The daily benefit must be a multiple of 50, so sums go in steps of 10,000: 1,10,000
        // gives 550 and passes, 1,05,000 gives 525 and doesn't.
        add(GetIDBFromSA(member.SumAssured).Units() % Money(50).Units(), 163);
    }
    return messages;
}

std::optional<Money> LinkedHealthPlan::GetSALimitForPremium(const TPolicyDetail& policy) const
{
    // Until the holder is among the members, the limit is the one ValidateMembers sets for the
    // principal; after that it is the one for the others.
    const bool isMember = std::ranges::any_of(policy.Members, [&](const auto& m) { return m.HolderInternalNo == policy.HolderInternalNo; });
    return isMember ? 3'00'000 : 5'00'000;
}

// Rates are for 100 rupees of daily benefit and 1,000 of the sum assured.
Money LinkedHealthPlan::MemberCharges(const BenefitArgs& args, int rider, QDate date, int partsOfYear) const
{
    BenefitArgs then = args;
    // IsCovered gets the copy, so that cover is judged on the day of the charge and not on the
    // caller's date.
    then.AsOnDate = date;
    // Ages are taken at the last anniversary, so a birthday in between doesn't change the rate
    // until the next one.
    const QDate anniversary = args.DOC.addYears(WholeYears(args.DOC, date));
    Money total;
    for (const THolderDetail& member : args.Members) {
        if (!IsCovered(then, member, rider == surgeryRider)) continue;
        const auto* row = FirstOrMiss(Rows<tariff::RiderPremium>(traits.tariffPlan, rider, GetAge(member.BirthDate, anniversary)));
        if (!row) continue;
        const Money rate = member.Sex == "M" ? row->Rate : row->FemaleRate;
        // For a month, a surgery rate of 1.2 on 2,00,000 gives 1.2 * 2,00,000 / 12,000 = 20, and a
        // hospital cash rate of 60 on a daily 1,000 gives 60 * 1,000 / 1,200 = 50.
        total += rider == surgeryRider ? Money::MulDiv(rate, member.SumAssured, 1'000 * partsOfYear)
                                       : Money::MulDiv(rate, GetIDBFromSA(member.SumAssured), 100 * partsOfYear);
    }
    return total;
}

Money LinkedHealthPlan::MortalityCharge(const BenefitArgs& args, QDate date, Money, Money) const
{
    // Both covers together take the place of a month's mortality charge, and end with the term.
    if (WholeYears(args.DOC, date) >= args.Term) return {};
    return MemberCharges(args, hospitalCashRider, date, 12) + MemberCharges(args, surgeryRider, date, 12);
}

// In place of mortality it has the charges for hospital cash and for surgery.
Money LinkedHealthPlan::GetUnitCharge(const BenefitArgs& args, int type, const FundPayment& payment) const
{
    switch (type) {
    case ChargeType::Mortality: return {};
    case ChargeType::Tax: {
        Money taxed = traits.unit.allocationTax == Unit::KeptBack ? Money() : CalcAllocationCharge(args, {payment.date, args.Premium});
        // Tax isn't in this list, so the method doesn't call itself without end. A new kind of
        // charge is taxed only if it is added here.
        for (const int charge : {ChargeType::Admin, ChargeType::HospitalCash, ChargeType::Surgery, ChargeType::Fund})
            taxed += GetUnitCharge(args, charge, payment);
        return taxed * GetServiceTaxRate(payment.date);
    }
    case ChargeType::HospitalCash: return MemberCharges(args, hospitalCashRider, payment.date, 1);
    case ChargeType::Surgery: return MemberCharges(args, surgeryRider, payment.date, 1);
    default: return UnitLinkedPlan::GetUnitCharge(args, type, payment);
    }
}

// What is lapsed or paid up is worth its fund on any day.
Money LinkedHealthPlan::CalcMaturityValue(const BenefitArgs& args) const
{
    const Timeline t(args, traits);
    // After the term even these go to the base class, as the paid-up value counts only while years
    // of it are left.
    const bool isPaidUp = t.status == "L" || t.status == "R";
    return isPaidUp && t.years < args.Term ? CalcPaidUpValue(args) : UnitLinkedPlan::CalcMaturityValue(args);
}

Money LinkedHealthPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    BenefitArgs fundOnly = args;
    // The base method works on a copy without the sums, so the family's cover for treatment isn't
    // paid out as a death benefit.
    fundOnly.SumAssured = fundOnly.AccidentAmount = 0;
    return UnitLinkedPlan::CalcDeathClaimValue(fundOnly);
}

// Once three years are paid: half of the fund, as long as a year's premium stays; in the last year all of it.
std::optional<Money> LinkedHealthPlan::GetWithdrawableAmount(const BenefitArgs& args, const Growth& growth) const
{
    if (!traits.withdrawal) return {};
    const Timeline t(args, traits);
    if (t.yearsPaid < 3) return Money();
    const Money least = 2'500;
    Money allowed = CalcValueToWithdraw(args, growth);
    if (t.years + 1 != args.Term) {
        // A fund of 50,000 with a yearly premium of 10,000 allows 25,000, the half. One of 15,000
        // allows 5,000, as 10,000 must stay. One of 12,000 would allow 2,000, which is below the
        // least and becomes zero.
        allowed = std::min(RoundAmount(allowed / 2), allowed - GetAnnualisedAmount(args.Mode, args.Premium));
        if (allowed < least) return Money();
    }
    if (args.Requested <= 0) return allowed;
    // With 5,000 allowed, a request for 1,000 is raised to 2,500 and one for 8,000 is cut to
    // 5,000. If no more than 2,500 is allowed, a smaller request is left as it is.
    return std::min(allowed, allowed > least ? std::max(args.Requested, least) : args.Requested);
}

// The plan without a value to pay out: nothing at maturity, and an end that depends on whether the
// fund can bear its charges.
class TdmPlan902 : public LinkedHealthPlan {
public:
    TdmPlan902() : LinkedHealthPlan(Plan902()) {}
    Money CalcMaturityValue(const BenefitArgs&) const override { return {}; }
    bool IsPastLockIn(const BenefitArgs& args, QDate date) const override
    {
        // Both must hold: a premium is overdue, and a month's charges are more than the fund. With
        // 100 units at 12, charges of 1,300 meet the second condition and charges of 1,200 don't.
        return date > PaidTo(args) && CalcMonthCharges(args, date) > args.Units * args.NAV;
    }

protected:
    Money GetAllocationRate(const BenefitArgs& args, const FundPayment& payment) const override
    {
        return ToNearest(LinkedHealthPlan::GetAllocationRate(args, payment), 0.01);
    }
};
}

// 901 needs only its traits and the common class; 902 has a class that brings its traits along.
Modules LinkedHealthPlans() { return {{901, Data<Plan901, LinkedHealthPlan>}, {902, New<TdmPlan902>}}; }

}
