/*
 * Prices and checks hospital cover for a family whose members have sums assured of their own. Two
 * plans are described as data, the second starting from the first and reading its tariff, and one
 * class does the arithmetic for both. For a premium each covered member is turned into a small
 * policy with just his own riders, priced at his rate, less his rebate, and the results are added
 * up. The checks keep the sums in rank: principal, spouse, then children and parents. On death the
 * claim comes from riders, or from the paid-up value in some statuses.
 */
#include "core/Amounts.h"
#include "core/Modes.h"
#include "plans/Modules.h"
#include "plans/RateWatch.h"
#include "plans/Timeline.h"
#include "plans/premium/RiderYears.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {

// A member's daily benefit in hospital is a hundredth of his sum assured. Principal and spouse may have riders.
PlanTraits Plan903()
{
    PlanTraits t = Treatment(903);
    t.switches.FMultiMember = t.switches.FMemberDailyBenefit = t.switches.FUsesRatePeriods = true;
    t.sumFromMaturity = false;
    t.picture = 60;

    t.dailyBenefit = 1;
    t.policySum = MemberTraits::LastPrincipal;
    t.adults = {"P", "S", "L"};
    t.coverEndAge = 80;
    t.hospital = {{{2, 15, 45}, {1, 30, 90}, {5, 3, 3}, {2, 15, 45}}};
    t.surgery = {100, 60, 40, 20};
    t.surgeryRises = t.risesEveryThirdYear = true;
    t.terms = {{Offer::ToAge, 80}};
    t.ppts = {{Offer::PolicyTerm}};
    t.entryAges = {18, 65};
    // The lower limit counts the last birthday, the upper one the nearest. At 17 years and 8
    // months the last birthday is 17, too young although the nearest is 18; at 65 years and 7
    // months the nearest is 66, too old although the last is 65.
    t.entryAge = {{"Minimum age for Plan is 18 years Last Birthday", Of::LastBirthday, Is::Below, {18}},
                  {"Maximum age for Plan is 65 years Near Birthday", Of::NearestBirthday, Is::Above, {65}}};
    t.sumChecks = t.modeChecks = {};
    t.policyChecks = {{Ask::Members}, {Ask::Sum}, {Ask::Mode}};
    t.leastSum = {{{}, {1'00'000}}};
    t.sumChoices = "100000";
    t.benefitSum.lessPremium = t.benefitSum.withRiders = false;

    t.modeRebate = {{{.modes = Y}, -2}, {{.modes = H}, -1}};

    for (RiderRow& r : t.riders) {
        if (r.no != termRider && r.no != accidentRider && r.no != newTermRider) continue;
        r.lives = "PS";
        r.withTermRider = r.no == accidentRider;
        // The accident rider leaves here, so the limits on term and premium years below are set
        // just for the two term riders.
        if (r.no == accidentRider) continue;
        r.offeredTerm = r.no == termRider ? years::CutTerm<60, 35> : years::CutTerm<75, 35>;
        r.offeredPpt = r.no == termRider ? years::CutPpt<60, 35> : years::CutPpt<75, 35>;
        r.checkTerm = years::CheckUntil60<0>;
        r.checkPpt = years::CheckPptIsTerm;
    }
    return t;
}

// Until 60, for 35 years at most and 10 at least.
int NewTermRiderYears(const RiderYears& y, int paid)
{
    // The shortest of three limits wins: at 30 with 40 years paid it is min(35, 30, 40) = 30. At
    // 51 only 9 years are left, which is under 10 and gives 0.
    const int term = std::min({35, 60 - y.age, paid});
    return y.lastBirthday >= 18 && y.nearestBirthday <= 50 && term >= 10 ? term : 0;
}

PlanTraits Plan904()
{
    PlanTraits t = Sister(Plan903(), 904);
    t.tariffPlan = 903;    // prices its members
    t.serviceTax = Always;
    t.notes = {"IDS_45"};
    t.accident.ceiling = 1'00'00'000;
    t.ForRider(newTermRider, [](RiderRow& r) {
        // There are 33 rates for the ages 18 to 50, and their order is the key: dropping or
        // inserting one shifts all later ages. Each goes with a single term, 35 years up to age
        // 25, 34 at 26 and 10 at 50, the same that NewTermRiderYears gives when the policy runs
        // long enough.
        for (int age = 18;
             const double rate : {2.16, 2.25, 2.36, 2.47, 2.60, 2.74, 2.90, 3.07, 3.27, 3.49, 3.74, 4.01, 4.31, 4.49,  4.68,  4.89, 5.11,
                                  5.35, 5.61, 5.88, 6.17, 6.48, 6.80, 7.15, 7.51, 7.90, 8.33, 8.78, 9.11, 9.62, 10.15, 10.72, 11.32}) {
            r.rate.push_back({{.age = Only(age), .term = Only(std::min(35, 60 - age))}, rate});
            ++age;
        }
        r.oldest = {{{}, 50}};
        r.tooOld = 53;
        r.offeredTerm = [](const RiderYears& y) { return NewTermRiderYears(y, y.policyTerm); };
        r.offeredPpt = [](const RiderYears& y) { return NewTermRiderYears(y, y.policyPpt); };
        r.checkTerm = [](const RiderYears& y) { return y.term < 10 ? 48 : y.term > 35 ? 49 : 0; };
    });
    return t;
}

// A family insured for treatment in hospital. Every member has a sum assured and pays a premium of his own.
class HealthPlan : public TDMPlan {
public:
    using TDMPlan::TDMPlan;

    Money CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const override;
    std::vector<int> GetApplicableYearList() const override;
    Found CalcSAFromPremium(const TPolicyDetail&, Money, bool) const override { return {}; }
    std::optional<Money> GetSALimitForPremium(const TPolicyDetail& policy) const override;
    int CheckSumAssured(const TPolicyDetail& policy) const override;
    Messages ValidateMembers(const TPolicyDetail& policy) const override;
    Money CalcDeathClaimValue(const BenefitArgs& args) const override;
    Money CalcDeathClaimValueAlt(const BenefitArgs& args) const override;

private:
    Money MemberRate(const THolderDetail& member, QDate doc) const;
    Money MemberRebate(const THolderDetail& member) const;
    Money RiderCover(const BenefitArgs& args, std::initializer_list<int> riders) const;
};

// ‰ of the sum assured.
Money HealthPlan::MemberRate(const THolderDetail& member, QDate doc) const
{
    const QString relationship = member.Relationship == "L" ? "S" : member.Relationship;    // parents pay what a spouse pays
    // The first row in force for the relationship decides. Rates are stored in hundredths, so 250
    // gives 2.5. The 0 for no row is taken as a missing rate by CalcPremiumWithWorking.
    for (const auto& row : Rows<tariff::RiderPremium>(traits.tariffPlan, hospitalCashRider, GetAge(member.BirthDate, doc)))
        if (row.Relationship == relationship && row.Applicable.Has(doc)) return (member.Sex == "M" ? row.Rate : row.FemaleRate) / 100;
    return {};
}

Money HealthPlan::MemberRebate(const THolderDetail& member) const    // a year
{
    // Just these three daily amounts earn a rebate. With 3,000 a day the principal gets 1,000 and
    // anybody else 500; with 1,000 a day nobody gets one.
    const Money daily = GetIDBFromSA(member.SumAssured);
    const Money rebate = daily == 2'000 ? 500 : daily == 3'000 ? 1'000 : daily == 4'000 ? 1'500 : 0;
    return member.Relationship == "P" ? rebate : rebate / 2;
}

Money HealthPlan::CalcPremiumWithWorking(const TPolicyDetail& policy, int year, Working& working) const
{
    if (!Row().PlanInternalNo || policy.Term == -1 || policy.SumAssured == 0 || policy.Mode.isEmpty() || !policy.DOC.isValid()) return {};
    working.Clear();
    Money total;
    TPolicyDetail then = policy;
    // Ages and cover are judged at the start of the asked year, DOC plus 4 years for year 5, or at
    // the policy's own date if that is later.
    then.AsOnDate = std::max(policy.AsOnDate, policy.DOC.addYears(year - 1));
    for (const THolderDetail& member : policy.Members) {
        if (GetAge(member.BirthDate, then.AsOnDate) > (member.Relationship == "C" ? 25 : 80)) continue;
        if (year > 1 && !IsCovered(then, member, false)) continue;    // Nobody pays for a later year that no longer covers him.
        // With the member as holder, CalcPremiumBreakup prices him alone.
        TPolicyDetail own = Bare(policy);
        own.HolderInternalNo = member.HolderInternalNo;
        own.HolderBirthDate = member.BirthDate;
        own.HolderSex = member.Sex;
        own.SumAssured = member.SumAssured;
        std::ranges::copy_if(policy.Riders, std::back_inserter(own.Riders),
                             [&](const TRider& rider) { return rider.HolderInternalNo == member.HolderInternalNo; });
        working.Add("Name : ", member.Name);
        // By the age at DOC and not in the asked year, so growing older doesn't change a member's
        // rate.
        const Money rate = MemberRate(member, policy.DOC);
        // One missing rate makes the whole premium 0 and drops what was added up before, as a
        // partial total would look like a full one. A member with a sum of 0 passes.
        if (rate == 0 && member.SumAssured > 0) {    // Nobody is insured for nothing.
            RateWatch::Miss();
            return {};
        }
        const Money premium = CalcPremiumBreakup(own, 0, rate, working);
        // The yearly rebate is spread over the instalments, 500 in two being 250 each. The divisor
        // is at least 1, so a mode without instalments can't divide by 0, and the rebate stops at
        // the premium so that no share turns negative.
        const Money rebate = std::min(RoundAmount(MemberRebate(member) / std::max(GetInstalmentsInYears(policy.Mode, 1), 1)), premium);
        const auto wide = [](Money amount) { return Text(Fixed{amount}).rightJustified(10); };
        working.Add("HCB Rebate: (", wide(premium), "-", wide(rebate), ") = ", wide(premium - rebate));
        working.Add(QString(40, '-'));
        total += premium - rebate;
    }
    return total;
}

std::vector<int> HealthPlan::GetApplicableYearList() const
{
    std::vector<int> years{0};
    for (int year = 5; year <= 62; ++year) years.push_back(year);
    return years;
}

// Searches from the back, so the last of several counts; null if there is none. The pointer leads
// into policy.Members and is good only as long as that list stays unchanged.
const THolderDetail* LastOf(const TPolicyDetail& policy, const char* relationship)
{
    const auto found = std::find_if(policy.Members.rbegin(), policy.Members.rend(), [&](const auto& m) { return m.Relationship == relationship; });
    return found == policy.Members.rend() ? nullptr : &*found;
}

// Of the member that stands as the policy's holder: nobody may have more than whom he belongs to.
std::optional<Money> HealthPlan::GetSALimitForPremium(const TPolicyDetail& policy) const
{
    const auto member = std::ranges::find(policy.Members, policy.HolderInternalNo, &THolderDetail::HolderInternalNo);
    // A holder who isn't in the list gets the principal's fixed limit.
    if (member == policy.Members.end() || member->Relationship == "P") return 4'00'000;
    const THolderDetail *spouse = LastOf(policy, "S"), *principal = LastOf(policy, "P");
    // Children and parents are bound by the spouse's sum if there is one. With 4,00,000 for the
    // principal and 2,00,000 for the spouse, a child may have 2,00,000.
    if (member->Relationship != "S" && spouse && spouse->SumAssured != 0) return spouse->SumAssured;
    return principal ? principal->SumAssured : Money();
}

int HealthPlan::CheckSumAssured(const TPolicyDetail& policy) const
{
    const auto principal = std::ranges::find(policy.Members, QString("P"), &THolderDetail::Relationship);
    return principal != policy.Members.end() && principal->SumAssured != policy.SumAssured ? 240 : 0;
}

Messages HealthPlan::ValidateMembers(const TPolicyDetail& policy) const
{
    if (policy.Members.empty()) return {156};
    Messages messages;
    const auto add = [&](bool wrong, int message) {
        if (wrong) messages.push_back(message);
    };
    const auto outside = [](auto value, auto least, auto most) { return value < least || value > most; };
    const Money least = 1'00'000;
    // The first pass needs the principal before the spouse and both before the others, since a sum
    // is measured against those already met. A refused sum isn't kept: it stays 0 here, so members
    // after it can be reported as well.
    Money principal, spouse;
    for (const THolderDetail& member : policy.Members) {
        const int age = GetAgeOnDate(false, member.BirthDate, policy.DOC);
        const Money sum = member.SumAssured;
        if (member.Relationship == "P") {
            add(outside(age, 18, 65), 232);
            if (outside(sum, least, Money(4'00'000)))
                messages.push_back(234);
            else
                principal = sum;
        } else if (member.Relationship == "S") {
            add(outside(age, 18, 65), 232);
            if (outside(sum, least, principal))
                messages.push_back(235);
            else
                spouse = sum;
        } else {
            if (member.Relationship == "L")
                add(outside(age, 18, 75), 233);
            else
                add(WholeMonths(member.BirthDate, policy.DOC) < 3 || age > 17, 155);
            add(outside(sum, least, spouse != 0 ? spouse : principal), 235);
        }
    }
    // Now that all are known: nobody has more than the one before him, children have all the same, so have parents.
    Money child, parent;
    for (const THolderDetail& member : policy.Members) {
        const Money sum = member.SumAssured;
        if (member.Relationship == "S") add(sum > principal, 234);
        if (member.Relationship == "C" || member.Relationship == "L") {
            // Without an accepted spouse the principal's sum takes that place for the rest of the
            // pass.
            if (spouse == 0) spouse = principal;
            add(sum > spouse, 235);
            Money& first = member.Relationship == "C" ? child : parent;
            // The first sum other than 0 becomes the measure: children with 1,00,000 and 2,00,000
            // give 241 at the second.
            if (first == 0) first = sum;
            add(sum != first, member.Relationship == "C" ? 241 : 242);
        }
        // The daily benefit must be in whole thousands: 2,500 a day leaves 500 and brings 236.
        add(GetIDBFromSA(sum).Units() % Money(1'000).Units(), 236);
    }
    return messages;
}

// Of the first of these riders of the holder that still runs.
Money HealthPlan::RiderCover(const BenefitArgs& args, std::initializer_list<int> riders) const
{
    // A rider with a term of 10 still runs with 9 completed years and has ended with 10.
    const int years = CompletedYears(args.DOC, args.AsOnDate);
    for (const TRider& rider : args.Riders)
        if (rider.HolderInternalNo == args.HolderInternalNo && rider.RiderTerm > years &&
            std::ranges::find(riders, rider.RiderInternalNo) != riders.end())
            return rider.RiderSumAssured;
    return {};
}

Money HealthPlan::CalcDeathClaimValue(const BenefitArgs& args) const
{
    // The day on which the term ends is already outside the cover.
    if (args.AsOnDate < args.DOC || args.AsOnDate >= args.DOC.addYears(args.Term)) return {};
    const QString status = Timeline(args, traits).status;
    // The hospital cover adds no sum of its own here. AccidentAmount is the part that
    // CalcDeathClaimValueAlt fills in.
    return status == "L" || status == "R" ? CalcPaidUpValue(args) : args.AccidentAmount + RiderCover(args, {termRider, newTermRider});
}

Money HealthPlan::CalcDeathClaimValueAlt(const BenefitArgs& args) const    // by accident
{
    BenefitArgs accident = args;
    const int years = CompletedYears(args.DOC, args.AsOnDate);
    // Starts from 0 so that an amount already in args isn't counted too. Unlike in RiderCover all
    // running riders are added: one of 1,00,000 beside a term rider of 2,00,000 makes a claim of
    // 3,00,000 while the policy is in force.
    accident.AccidentAmount = 0;
    for (const TRider& rider : args.Riders)
        if (rider.HolderInternalNo == args.HolderInternalNo && rider.RiderInternalNo == accidentRider && rider.RiderTerm > years)
            accident.AccidentAmount += rider.RiderSumAssured;
    return CalcDeathClaimValue(accident);
}
}

Modules HealthPlans() { return {{903, Data<Plan903, HealthPlan>}, {904, Data<Plan904, HealthPlan>}}; }

}
