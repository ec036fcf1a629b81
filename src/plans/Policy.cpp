/*
 * Works out from a policy's data whose lives it covers, what else counts towards its limits, and
 * how many premiums are paid and when others fall due. LoadLives and FindShiftedDue fill in fields
 * that the rest only reads, so they have to run first. The counts build on each other: due dates
 * give months paid, these give the number of premiums, and that gives dated flows.
 */
#include "plans/Policy.h"
#include "core/Modes.h"
#include "core/People.h"
#include "plans/CoverToday.h"
#include "plans/MaturityAge.h"
#include "plans/Plan.h"
#include "platform/data/Database.h"
#include "platform/data/Schema.h"

namespace plans {

void LoadLives(TPolicyDetail& policy)
{
    struct Life {
        QDate birthDate;
        QString sex, name;
    };
    // Key 0 means no life and costs no query. Entries may move when the hash grows, so a field is
    // copied out before the next lookup.
    QHash<int, Life> lives{{0, {}}};
    const auto life = [&](int key) -> const Life& {
        if (const auto known = lives.constFind(key); known != lives.constEnd()) return *known;
        QSqlQuery query = Db().Run("select " + BirthDateForAges("m") +
                                       ", Sex, coalesce(nullif(PrintName, ''), Name) from Member as m where MemberInternalNo = :member",
                                   {{"member", key}});
        // The entry is made even if no row is found, so a missing member is asked for only once.
        Life& found = lives[key];
        if (query.next()) found = {Normal(Type::Date, query.value(0)).toDate(), query.value(1).toString().trimmed(), query.value(2).toString()};
        return found;
    };
    // Overwrites what was there: with key 0 the birth date becomes invalid.
    policy.HolderBirthDate = life(policy.HolderInternalNo).birthDate;
    policy.HolderSex = policy.HolderInternalNo > 0 ? life(policy.HolderInternalNo).sex : "M";
    policy.JointHolderBirthDate = life(policy.JointHolderInternalNo).birthDate;
    policy.ProposerBirthDate = life(policy.ProposerInternalNo).birthDate;
    for (TRider& rider : policy.Riders) {
        rider.HolderBirthDate = life(rider.HolderInternalNo).birthDate;
        rider.HolderSex = life(rider.HolderInternalNo).sex;
    }
    for (THolderDetail& member : policy.Members) {
        member.BirthDate = life(member.HolderInternalNo).birthDate;
        member.Sex = life(member.HolderInternalNo).sex;
        member.Name = life(member.HolderInternalNo).name;
    }
}

std::vector<HeldPolicy> HeldPolicies(const TPolicyDetail& policy)
{
    // An empty list counts as known too.
    if (policy.Held) return *policy.Held;
    if (policy.HolderInternalNo <= 0) return {};
    const auto others = PoliciesToday("p.HolderInternalNo = :holder and p.PolicyPropInternalNo <> :key",
                                      {{"holder", policy.HolderInternalNo}, {"key", policy.StoredKey}});
    std::vector<HeldPolicy> held;
    for (const Row& other : others->Rows())
        held.push_back({other.Int("PlanInternalNo"), other.Amount("SumAssured"), other.Amount("AccidentAmount"), other.Bit("Ended")});
    return held;
}

Money SumInHand(const TPolicyDetail& policy, int life, const std::vector<int>& riders)
{
    Money sum;
    for (const TRider& rider : policy.RidersInHand)
        if (rider.HolderInternalNo == life && std::ranges::count(riders, rider.RiderInternalNo)) sum += rider.RiderSumAssured;
    return sum;
}

TPolicyDetail Bare(const TPolicyDetail& policy)
{
    // FUP, Former and Premium fall back to their defaults, so the copy looks newly taken out.
    return {.StoredKey = policy.StoredKey,
            .PlanInternalNo = policy.PlanInternalNo,
            .HolderInternalNo = policy.HolderInternalNo,
            .ProposerInternalNo = policy.ProposerInternalNo,
            .HolderBirthDate = policy.HolderBirthDate,
            .ProposerBirthDate = policy.ProposerBirthDate,
            .HolderSex = policy.HolderSex,
            .DOC = policy.DOC,
            .AsOnDate = policy.DOC,
            .Term = policy.Term,
            .PremiumPayingTerm = policy.PremiumPayingTerm,
            .Mode = policy.Mode,
            .SumAssured = policy.SumAssured,
            .SurvivalBenefitOption = policy.SurvivalBenefitOption,
            .Held = policy.Held};
}

void FindMaturityAge(TPolicyDetail& policy)
{
    // Without a plan or birth date the old MaturityAge stays. Age 35 and term 20 give 55.
    if (const TDMPlan* plan = FindPlan(policy.PlanInternalNo); plan && policy.HolderBirthDate.isValid())
        policy.MaturityAge = plan->GetAge(policy.HolderBirthDate, policy.DOC) + policy.Term;
}

QDate UnpaidFrom(const TPolicyDetail& policy) { return policy.FUP.isValid() ? policy.FUP : policy.DOC.addYears(policy.PremiumPayingTerm); }

QDate OnFullDay(QDate commencement, QDate due)
{
    // No month has fewer than 28 days, so an earlier day was never cut. With commencement on the
    // 31st, 28 April becomes 30 April and 28 May becomes 31 May.
    if (due.day() < 28 || due.day() >= commencement.day()) return due;
    return {due.year(), due.month(), std::min(commencement.day(), due.daysInMonth())};
}

// Shifted dues are counted by themselves.
QDate PaidTo(const TPolicyDetail& policy) { return policy.ShiftedDue.isValid() ? UnpaidFrom(policy) : OnFullDay(policy.DOC, UnpaidFrom(policy)); }

void FindShiftedDue(TPolicyDetail& policy, QDate firstUnpaid)
{
    policy.ShiftedDue = GetMonthsToFirstDue(policy.Mode, policy.DOC, firstUnpaid) ? firstUnpaid : QDate();
}

QDate NextDue(const TPolicyDetail& policy, QDate date)
{
    if (!policy.ShiftedDue.isValid()) return GetNextDueDate(policy.Mode, policy.DOC, date);
    // Goes forward past the date, then back to the earliest due after both the date and
    // commencement.
    QDate next = policy.ShiftedDue;
    while (next <= date) next = AddOneInstalment(policy.Mode, next);
    for (QDate due = next; due > std::max(date, policy.DOC); due = SubtractOneInstalment(policy.Mode, due)) next = due;
    return next;
}

QDate LastDue(const TPolicyDetail& policy)
{
    const QDate usual = GetLastPremiumDate(policy.PremiumPayingTerm, policy.Mode, policy.DOC);
    if (!policy.FUP.isValid() || policy.Mode == "P" || !GetModeMonths(policy.Mode)) return usual;
    const auto isAfterLast = [&](QDate due) { return IsAfterLastPremium(policy.PremiumPayingTerm, policy.Mode, policy.DOC, due); };
    // Starts from the FUP to keep its rhythm: back until a due lies within the paying term, then
    // on to the last that does.
    QDate last = policy.FUP;
    while (isAfterLast(last)) last = SubtractOneInstalment(policy.Mode, last);
    for (QDate due = last; !isAfterLast(due); due = AddOneInstalment(policy.Mode, due)) last = due;
    // A short month may have cut the day of dues that aren't shifted, so the later date counts.
    return GetMonthsToFirstDue(policy.Mode, policy.DOC, policy.FUP) ? last : std::max(last, usual);
}

static bool HasPaidRest(const TPolicyDetail& policy, QDate before)
{
    return policy.Mode != "P" && policy.Former.RestAtOnce && policy.Former.Until <= before;
}

int MonthsPaid(const TPolicyDetail& policy, QDate before)
{
    const int step = GetModeMonths(policy.Mode), most = policy.PremiumPayingTerm ? 12 * policy.PremiumPayingTerm : INT_MAX;
    if (HasPaidRest(policy, before)) return most;
    if (!policy.ShiftedDue.isValid()) return std::min(step * GetNoofPremiumPaid(policy.Mode, policy.DOC, before), most);
    int months = GetMonthsToFirstDue(policy.Mode, policy.DOC, policy.ShiftedDue);
    // Yearly, from 1 January 2010 with dues on 1 April: 3 months, then four dues before 1 April
    // 2014, make 51.
    for (QDate due = NextDue(policy, policy.DOC); due < before; due = AddOneInstalment(policy.Mode, due)) months += step;
    return std::min(months, most);
}

Money CountPremiums(const TPolicyDetail& policy, QDate before)
{
    // 51 months of yearly premiums are 4.25. The max avoids dividing by zero for a mode without
    // months.
    if (!HasPaidRest(policy, before)) return Money(MonthsPaid(policy, before)) / std::max(GetModeMonths(policy.Mode), 1);
    // The last one paid replaced the rest. Its date lies before Until, so the inner call takes the
    // usual path and ends. Five premiums, then 60'000 against 10'000 at present, count as 5 + 6 =
    // 11.
    const FormerPremiums::Premium& rest = policy.Former.Paid.back();
    return CountPremiums(policy, rest.Date) + rest.ForTheSum / policy.Former.Present.ForTheSum;
}

Money PaidShare(const TPolicyDetail& policy, Money amount)
{
    // With 5 of 20 yearly premiums paid, 1'00'000 gives 60/240 of it, 25'000.
    return Money::MulDiv(amount, MonthsPaid(policy, PaidTo(policy)),
                         GetModeMonths(policy.Mode) * GetInstalmentsInYears(policy.Mode, policy.PremiumPayingTerm));
}

std::vector<Flow> FirstPremiums(const TPolicyDetail& policy, Money count, Money premium, bool withCovers)
{
    const FormerPremiums& former = policy.Former;
    const auto part = withCovers ? &PremiumParts::WithAccident : &PremiumParts::ForTheSum;
    std::vector<Flow> premiums;
    // If 900 was paid, Present is 1'000 and premium 1'100, this gives 990. All former ones go in;
    // count limits only those that follow.
    for (const auto& paid : former.Paid) premiums.push_back({paid.Date, Money::MulDiv(premium, paid.*part, former.Present.*part)});
    const QDate from = former.Paid.empty() ? policy.DOC : former.Until;
    const Money left = former.Paid.empty() ? count : count - CountPremiums(policy, from);
    // Each date is reckoned from the start, so a short month doesn't cut the later ones.
    for (int i = 0; i < left; ++i) premiums.push_back({from.addMonths(i * GetModeMonths(policy.Mode)), premium * std::min<Money>(left - i, 1)});
    return premiums;
}

Money SumOfFirst(const TPolicyDetail& policy, Money count, Money premium, bool withCovers)
{
    Money sum;
    for (const Flow& paid : FirstPremiums(policy, count, premium, withCovers)) sum += paid.Amount;
    return sum;
}

Facts FactsOf(const TPolicyDetail& policy, int age)
{
    unsigned riders = 0;
    // The cast makes a negative number large, so it is skipped as well; shifting by 32 or more
    // would be undefined.
    for (const TRider& rider : policy.Riders)
        if (unsigned(rider.RiderInternalNo) < 32) riders |= 1u << rider.RiderInternalNo;    // No rule names a rider with a higher number.
    return {.mode = ModeOf(policy.Mode),
            .doc = policy.DOC,
            .age = age,
            .term = policy.Term,
            .ppt = policy.PremiumPayingTerm,
            .sum = policy.SumAssured,
            .annuityOption = policy.AnnuityOptionInternalNo,
            .riders = riders};
}

}
