/*
 * Plans 194 and 197, unit-linked plans for families, are built here from tables of rules and a few
 * overridden methods. ForFamily gives the common start, Plan194 and Plan197 then overwrite or
 * extend it, and the constructors hand the result to UnitLinkedPlan, so the common call has to
 * come first. The classes add what the tables don't hold: for 194 a term that follows the child's
 * age and charges for a year at once, for 197 checks, charges and claims that go through the
 * insured lives one by one. LinkedFamilyPlans offers both by plan number.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "core/ServiceTax.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Rounds.h"
#include "plans/modules/linked/UnitRules.h"
#include "plans/units/UnitLinkedPlan.h"
#include "platform/data/Database.h"
#include "platform/data/Dates.h"

// On the holder's death the sum assured is paid together with the premiums to come, and the fund goes on for the family.
namespace plans {
namespace {

// A change here reaches both plans, unless their own functions, which go on from this result, set
// the field again.
PlanTraits ForFamily(int planNo)
{
    PlanTraits t = UnitLinked(planNo);
    t.topUp = t.withdrawal = true;
    t.entryAges = {18, 55};
    t.entryAge = OldestAtEntry(55);
    t.sumChoices = "5000";
    t.benefitInstalments = 5;
    WithoutAccidentCover(t);
    Unit& u = t.unit;
    u.order = Unit::TopUpsLast;
    u.risk = Unit::WholeSum;
    u.premiumsToCome = true;
    u.topUp = {{{}, 98.75}};
    u.topUpPercent = 25;
    // Rows go from narrow to wide and must stay so, as the last one fits any policy. A tenth of
    // 50,000 is 5,000, the flat amount of the second row, so the first two meet without a jump.
    // Regular modes come to the last row, two annual premiums.
    u.withdrawal.stays = {{{.modes = P, .sum = {50'000, Most}}, {0.1, Base::Premium}}, {{.modes = P}, {5'000}}, {{}, {2, Base::AnnualPremium}}};
    return t;
}

// Until a child is 25.
PlanTraits Plan194()
{
    PlanTraits t = ForFamily(194);
    t.switches.FNeedsDependantAge = true;
    t.mortalityPlan = 194;
    t.loyaltyNotes = {"IDS_35"};
    // No terms are listed, because GetEntryTermList works out the one that fits the child's age.
    t.terms = {};
    // A single premium goes with any term. Paying through the whole term needs at least 15 years
    // since 2010, so a term of 12 then leaves only the single premium.
    t.ppts = {{Offer::Fixed, 1},
              {.of = Offer::PolicyTerm, .when = {.doc = Before2010}},
              {.of = Offer::PolicyTerm, .when = {.doc = Since2010, .term = {15, 99}}}};
    t.entryAge.push_back({"Minimum age for Plan is 18 years Last Birthday", Of::LastBirthday, Is::Below, {18}});

    // These modes are judged by what they bring in a year, the other regular ones by the
    // instalment itself.
    const unsigned yearly = Y | H | Q;
    t.modeChecks = {{119, Of::Premium, Is::NotMultiple, {1'000}, {.modes = P}},
                    {33, Of::Premium, Is::Below, {25'000}, {.modes = P, .doc = Before2010}},
                    {184, Of::Premium, Is::Below, {40'000}, {.modes = P, .doc = Since2010}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = yearly}},
                    {151, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly}},
                    {169, Of::Premium, Is::NotMultiple, {250}, {.modes = Regular & ~yearly}},
                    {169, Of::Premium, Is::Below, {1'000}, {.modes = Regular & ~yearly}}};
    // An upper limit is cut down to a multiple of 5,000: for a single premium of 41,000 at age 40,
    // 2.5 times is 1,02,500, and 1,00,000 is the most.
    const auto upTo = [](Money times, Base premium) { return Amount{.value = times, .of = premium, .cutTo = 5'000}; };
    // A lower limit is raised to the multiple instead: 1.25 times 41,000 is 51,250, so 55,000 is
    // the least.
    const Checks tooSmall{{137, Of::SumAssured, Is::Below, {1.25, Base::Premium, 5'000}, {.modes = P}},
                          {165, Of::SumAssured, Is::Below, {5, Base::AnnualPremium, 5'000}, {.modes = Regular}}};
    // From age 46 the limit for a single premium is raised, not cut, and equals the least sum.
    // With 41,000 both are 55,000; cut down, the most would be 50,000 and no sum could pass both
    // checks.
    const Checks tooLarge{{176, Of::SumAssured, Is::Above, upTo(5, Base::Premium), {.modes = P, .age = {0, 35}}},
                          {177, Of::SumAssured, Is::Above, upTo(2.5, Base::Premium), {.modes = P, .age = {36, 45}}},
                          {178, Of::SumAssured, Is::Above, {1.25, Base::Premium, 5'000}, {.modes = P, .age = {46, 999}}},
                          {174, Of::SumAssured, Is::Above, upTo(25, Base::AnnualPremium), {.modes = Regular, .age = {0, 45}}},
                          {175, Of::SumAssured, Is::Above, upTo(15, Base::AnnualPremium), {.modes = Regular, .age = {46, 999}}}};
    // The limits are copied out of the checks themselves, so what is offered and what is refused
    // can't drift apart. Change a limit in tooSmall or tooLarge and both follow.
    t.leastSum = {};
    for (const Check& check : tooSmall) t.leastSum.push_back({check.when, check.limit});
    for (const Check& check : tooLarge) t.mostSum.push_back({check.when, check.limit});
    // A term below 8 years is refused in any mode. One of 8 to 14 years is refused only for
    // regular modes since 2010, the same gap that ppts leaves above.
    t.policyChecks = {{.lines = {{153, Of::LastBirthday, Is::Below, {18}}, {153, Of::NearestBirthday, Is::Above, {55}}}},
                      {.lines = {{179, Of::Term, Is::Below, {8}}}},
                      {.lines = {{199, Of::Term, Is::Below, {15}, {.modes = Regular, .doc = Since2010, .term = {8, 14}}}}},
                      {Ask::Mode},
                      {.lines = tooSmall},
                      {.lines = tooLarge},
                      {.lines = {{111, Of::SumAssured, Is::NotMultiple, {5'000}}}}};
    t.leastPremium = {{{.modes = Y}, 10'000}, {{.modes = H}, 5'000}, {{.modes = Q}, 2'500}, {{.modes = E}, 1'000}, {{.modes = P}, 25'000}};

    EndAfterRevivalPeriod(t.unit, Base::Premium);
    t.unit.mostTopUp = Unit::RestOfShare;
    // The share of a premium that is allocated. The row with 0 must follow the ranges of the first
    // year: it catches what is below 10,000 and would otherwise hide them. A first year's premium
    // of 1,20,000 gets 71.5, so 85,800 is allocated and 34,200 is the charge.
    t.unit.allocated = {{{.modes = P, .sum = {0, 10'00'000}}, 95.75},
                        {{.modes = P}, 96},
                        {{.policyYear = Only(1), .sum = {10'000, 1'00'000}}, 71},
                        {{.policyYear = Only(1), .sum = {1'00'001, 1'50'000}}, 71.5},
                        {{.policyYear = Only(1), .sum = {1'50'001, 2'00'000}}, 72},
                        {{.policyYear = Only(1), .sum = {2'00'001, Most}}, 72.5},
                        {{.policyYear = Only(1)}, 0},
                        {{.policyYear = {2, 3}}, 95},
                        {{}, 97.5}};
    return t;
}

// Overrides for what depends on the child, on overdue premiums or on a whole year of charges; the
// rest is left to the traits and the base class.
class TDMPlan194 : public UnitLinkedPlan {
public:
    TDMPlan194() : UnitLinkedPlan(Plan194()) {}
    // At most one term comes back: until the child is 25 or the holder 75, whichever is sooner. A
    // holder of 40 with a child of 5 gets min(35, 20), so 20 years. The oldest child allowed, 17,
    // gives 8 years, the least that policyChecks accepts. The list is empty only when the holder
    // is 75 or older.
    std::vector<int> GetEntryTermList(int age, int childAge, QDate) const override
    {
        if (childAge > 17) throw DatabaseError("Invalid Child Age. Allowed Child Age is less than or equal to 17 years Last birthday");
        const int years = std::min(75 - age, 25 - childAge);
        return years > 0 ? std::vector{years} : std::vector<int>();
    }
    Money GetMaxTopUps(const BenefitArgs& args) const override    // none while more than one premium is overdue
    {
        return GetDueInstalmentCount(args.Mode, PaidTo(args), args.AsOnDate) > 1 ? Money() : UnitLinkedPlan::GetMaxTopUps(args);
    }
    // Mortality is taken for twelve months at once from the payment's date. Tax is worked out on
    // mortality, administration and allocation together; the inner call asks for Admin, which goes
    // to the base class, so the recursion ends there.
    Money GetUnitCharge(const BenefitArgs& args, int type, const FundPayment& payment) const override
    {
        const QDate start = payment.date;
        if (type == ChargeType::Mortality) return YearMortality(args, start);
        if (type != ChargeType::Tax) return UnitLinkedPlan::GetUnitCharge(args, type, payment);
        // Allocation is charged here on a year's premiums and not on the payment's own amount, to
        // go with the year of mortality it is added to.
        const Money allocation = CalcAllocationCharge(args, {start, GetAnnualisedAmount(args.Mode, args.Premium)});
        return (YearMortality(args, start) + GetUnitCharge(args, ChargeType::Admin, payment) + allocation) * GetServiceTaxRate(start);
    }

private:
    // Lapsed or not. With each premium of the year there is one less to come.
    Money YearMortality(const BenefitArgs& args, QDate start) const
    {
        // At least 1, since a mode of 0 months would make the remainder below divide by zero.
        const int step = std::max(GetModeMonths(args.Mode), 1);
        BenefitArgs then = args;
        Money sum;
        for (int month = 0; month < 12; ++month) {
            // The date moves on only when an instalment falls due. With a step of 3 months, months
            // 0 to 2 add 0, months 3 to 5 add 3, and so on to 9; with a step of 12 it stays put.
            // If the premiums were already overdue at the start, FUP is left as it came.
            if (start <= PaidTo(args)) then.FUP = PaidTo(args).addMonths(month - month % step);
            // The same start is passed all twelve times, so age and policy year don't change
            // within the sum; only then.FUP does.
            sum += MortalityCharge(then, start, 0, 0);
        }
        return sum;
    }
};

// For husband and wife.
PlanTraits Plan197()
{
    PlanTraits t = ForFamily(197);
    t.switches.FMultiMember = true;
    // The policy's sum is that of the principal alone. CalcClaimValueOnDate adds the spouse's sum
    // itself and would count it twice if this held both.
    t.policySum = MemberTraits::FirstPrincipal;
    // The end age of 70 shortens the choice for older couples: at 50 all terms up to 20 years fit,
    // at 55 only those up to 15.
    t.terms = {{.of = Offer::Fixed, .from = 10, .to = 20, .when = {.age = {18, 55}, .endAge = {0, 70}}}};
    // Of the terms from 10 to 20 years, those of 11 to 14 can be had only with a single premium
    // since 2010.
    t.ppts = {{Offer::Fixed, 1},
              {.of = Offer::PolicyTerm, .when = {.doc = Before2010}},
              {.of = Offer::PolicyTerm, .when = {.doc = Since2010, .term = {0, 10}}},
              {.of = Offer::PolicyTerm, .when = {.doc = Since2010, .term = {15, 99}}}};
    const unsigned yearly = Regular & ~E;
    const Years shortTerm{0, 14};
    // Short terms have a higher floor on top of the general one. In mode E an instalment of 1,250
    // passes for 15 years but gets 190 for 10; in the other regular modes 12,000 a year passes for
    // 15 years and gets 192 for 10.
    t.modeChecks = {{184, Of::Premium, Is::Below, {40'000}, {.modes = P}},
                    {119, Of::Premium, Is::NotMultiple, {1'000}, {.modes = P}},
                    {169, Of::Premium, Is::Below, {1'000}, {.modes = E}},
                    {190, Of::Premium, Is::Below, {1'500}, {.modes = E, .term = shortTerm}},
                    {169, Of::Premium, Is::NotMultiple, {250}, {.modes = E}},
                    {151, Of::AnnualPremium, Is::Below, {10'000}, {.modes = yearly}},
                    {192, Of::AnnualPremium, Is::Below, {15'000}, {.modes = yearly, .term = shortTerm}},
                    {119, Of::AnnualPremium, Is::NotMultiple, {1'000}, {.modes = yearly}}};
    t.leastSum = {{{.modes = P}, {1.25, Base::Premium}}, {{}, {5, Base::AnnualPremium}}};
    t.premiumStep = {{{.modes = E}, 250}, {{}, 1'000}};

    Unit& u = t.unit;
    EndAfterRevivalPeriod(u, Base::AnnualPremium);
    // Put in front, because a wider row ahead of it could be taken first, and after
    // EndAfterRevivalPeriod, so that the call can't replace it.
    u.lapse.insert(u.lapse.begin(), {{.modes = E, .yearsPaid = {INT_MIN, 2}}, {.days = 14}});
    // The rows for P stand first, as those below name no mode and would fit a single premium too.
    // Among them the larger amounts come before the row that takes the rest.
    u.allocated = {{{.modes = P, .policyYear = Only(1), .sum = {Above(15'00'000), Most}}, 96},
                   {{.modes = P, .policyYear = Only(1)}, 95.75},
                   {{.modes = P}, 0},
                   {{.policyYear = Only(1), .sum = {10'000, 1'50'000}}, 71},
                   {{.policyYear = Only(1), .sum = {1'50'001, 2'50'000}}, 72},
                   {{.policyYear = Only(1), .sum = {2'50'001, Most}}, 72.5},
                   {{.policyYear = Only(1)}, 0},
                   {{.policyYear = {2, 3}}, 95},
                   {{}, 97.5}};
    u.withdrawal.fromAge = 0;
    u.mostTopUp = Unit::ShareOfPremiums;
    return t;
}

// Each member has a sum assured of his own, so the methods here go through policy.Members or
// args.Members where one life would need only the policy's sum.
class TDMPlan197 : public UnitLinkedPlan {
public:
    TDMPlan197() : UnitLinkedPlan(Plan197()) {}
    Messages ValidateMembers(const TPolicyDetail& policy) const override;
    Messages ValidatePolicy(const TPolicyDetail& policy) const override;
    // Before a premium is known the least is 50,000. The rows of leastSum come to the same at the
    // smallest premiums: 1.25 times 40,000 and 5 times 10,000.
    Money GetMinSA(const TPolicyDetail& policy) const override { return policy.Premium > 0 ? UnitLinkedPlan::GetMinSA(policy) : 50'000; }
    std::optional<Money> GetSALimitForPremium(const TPolicyDetail& policy) const override { return LimitOf(MostSum(policy, 5'000), policy); }
    Money CalcClaimValueOnDate(const BenefitArgs& args, int kind) const override;
    // Nothing is found, since a premium alone doesn't tell how to divide a sum between two lives.
    Found CalcSAFromPremium(const TPolicyDetail&, Money, bool) const override { return {}; }

protected:
    Money MortalityCharge(const BenefitArgs& args, QDate date, Money, Money) const override;

private:
    // The pointers lead into the policy's own Members, so they hold only while that list lives
    // unchanged. Either is null if there is no such member.
    struct Couple {
        const THolderDetail *proposer = nullptr, *other = nullptr;
    };
    static Couple CoupleOf(const TPolicyDetail& policy)
    {
        Couple couple;
        for (const THolderDetail& member : policy.Members) {
            // The reference picks which of the two pointers to fill, and the test for null keeps
            // the first member of each kind. Whoever isn't "P" counts as the other, whatever the
            // relationship.
            const THolderDetail*& life = member.Relationship == "P" ? couple.proposer : couple.other;
            if (!life) life = &member;
        }
        return couple;
    }
    static bool OneIsOver40(const TPolicyDetail& policy)
    {
        return std::ranges::any_of(policy.Members, [&](const auto& m) { return GetAgeOnDate(true, m.BirthDate, policy.DOC) > 40; });
    }
    // With 20,000 a year the couple may have 6,00,000 together, or 4,00,000 once one of them is
    // over 40. A raisedTo of 0 leaves the limit unrounded.
    static Amount MostSum(const TPolicyDetail& policy, Money raisedTo = 0)    // of both together
    {
        if (policy.Mode == "P") return {OneIsOver40(policy) ? 2.5 : 5, Base::Premium, raisedTo};
        return {OneIsOver40(policy) ? 20 : 30, Base::AnnualPremium, raisedTo};
    }
};

// Messages are gathered, not stopped at the first, so a number can occur once for each member.
// Without a premium, only sums that were entered are held against the flat least sum.
Messages TDMPlan197::ValidateMembers(const TPolicyDetail& policy) const
{
    const bool single = policy.Mode == "P";
    Messages messages;
    if (policy.Members.empty()) messages.push_back(156);
    for (const THolderDetail& member : policy.Members) {
        // The lower age counts the last birthday and the upper one the nearest: 17 years and 8
        // months is refused, and so is 55 years and 8 months.
        if (GetAgeOnDate(false, member.BirthDate, policy.DOC) < 18 || GetAgeOnDate(true, member.BirthDate, policy.DOC) > 55) messages.push_back(153);
        if (policy.Premium <= 0 && member.SumAssured > 0 && member.SumAssured < GetMinSA(policy)) messages.push_back(5);
        if (policy.Premium <= 0) continue;
        if (member.SumAssured < GetMinSA(policy)) messages.push_back(single ? 137 : 165);
        // Cutting changes any sum that isn't a multiple of 5,000: 52,000 becomes 50,000 and is
        // refused.
        if (!single && CutTo(member.SumAssured, 5'000) != member.SumAssured) messages.push_back(165);
    }
    // The joint limit and the comparison of sums need both lives; with one missing they are passed
    // over, and ValidatePolicy reports the number of members.
    if (const auto [proposer, other] = CoupleOf(policy); proposer && other) {
        const bool adults = std::ranges::all_of(policy.Members, [&](const auto& m) { return GetAgeOnDate(true, m.BirthDate, policy.DOC) > 17; });
        if (policy.Premium > 0 && (single || adults) && proposer->SumAssured + other->SumAssured > LimitOf(MostSum(policy), policy))
            messages.push_back(OneIsOver40(policy) ? 186 : 185);
        if (proposer->SumAssured < other->SumAssured) messages.push_back(187);
    }
    return messages;
}

Messages TDMPlan197::ValidatePolicy(const TPolicyDetail& policy) const
{
    Messages messages = ValidateMembers(policy);
    // An empty list therefore gets two messages, 156 from ValidateMembers and 188 here.
    if (policy.Members.size() < 2) messages.push_back(188);
    if (const int hit = policy.Mode.isEmpty() ? 0 : CheckMode(policy)) messages.push_back(hit);
    return messages;
}

Money TDMPlan197::MortalityCharge(const BenefitArgs& args, QDate date, Money, Money) const
{
    const int year = WholeYears(args.DOC, date);
    Money charge;
    // Nothing is charged without a sum or from the end of the term on.
    if (args.SumAssured <= 0 || year >= args.Term) return charge;
    for (const THolderDetail& member : args.Members) {
        // Age is taken at the last policy anniversary, so the rate changes once a year. A member
        // without a row in the tariff adds nothing.
        const auto* row = FirstOrMiss(Rows<tariff::Mortality>(traits.mortalityPlan, GetAge(member.BirthDate, args.DOC.addYears(year))));
        // Only the proposer's death leaves premiums to come, so only his sum is increased by them.
        const Money sum = member.SumAssured + (member.Relationship == "P" ? PremiumsToCome(args) : Money());
        // Dividing by 12,000 turns a yearly rate per thousand into a month's charge: 5,00,000 at
        // 2.4 gives 100.
        if (row) charge += Money::MulDiv(sum, row->YlyPremium, 12'000);
    }
    return charge;
}

Money TDMPlan197::CalcClaimValueOnDate(const BenefitArgs& args, int kind) const
{
    if (args.AsOnDate >= args.DOC.addYears(args.Term)) return {};
    const bool lapsed = IsLapsed(args, args.AsOnDate);
    const auto spouse = std::ranges::find(args.Members, QString("S"), &THolderDetail::Relationship);
    const Money fund = RoundAmount(args.Units * args.NAV), ofSpouse = spouse == args.Members.end() ? Money() : spouse->SumAssured;
    // Take a fund of 80,000, 1,00,000 for the spouse and 2,00,000 for the principal. In force,
    // PrimaryThenSpouse gives 1,80,000, Spouse 1,00,000 and SpouseThenPrimary 2,80,000. Once
    // lapsed, Spouse gives nothing and SpouseThenPrimary the 80,000 alone.
    switch (kind) {
    case JointClaim::PrimaryThenSpouse: return fund + ofSpouse;
    case JointClaim::Spouse: return lapsed ? Money() : ofSpouse;
    case JointClaim::SpouseThenPrimary: return lapsed ? fund : fund + args.SumAssured;
    case JointClaim::Both: return lapsed ? CalcPaidUpValue(args) : fund + ofSpouse + CalcDeathClaimValue(args);
    default: return {};
    }
}
}

Modules LinkedFamilyPlans() { return {{194, New<TDMPlan194>}, {197, New<TDMPlan197>}}; }

}
