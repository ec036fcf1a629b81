/*
 * Prices, limits and checks the riders of a policy by the rows in the plan's traits. Each question
 * first finds the row by rider number and commencement date; without one the answer is zero or no
 * message. YearsOf gathers the ages and years that the row's functions work on, and Left sets the
 * cover a life already has against the row's maximum. Waivers take another path, because their sum
 * is a premium: CalcWaivedPremium supplies it. ValidateRider runs all checks and collects their
 * messages, while WithUsualYears and Fit adjust a rider to its policy.
 */
#include "core/Modes.h"
#include "plans/CoverToday.h"
#include "plans/Plan.h"
#include "plans/RiderTerms.h"
#include "plans/Rounds.h"
#include "platform/data/Dates.h"

namespace plans {
namespace {
constexpr int doesNotFitPolicy = 84;    // in the table Underwritting

// Null if the rider's life is not among the members. The pointer leads into policy.Members and is
// good only while that list stays unchanged.
const THolderDetail* MemberOf(const TPolicyDetail& policy, const TRider& rider)
{
    const auto found = std::ranges::find(policy.Members, rider.HolderInternalNo, &THolderDetail::HolderInternalNo);
    return found == policy.Members.end() ? nullptr : &*found;
}

// Of the life that the rider covers: a member may have a sum of his own.
Money BasicSum(const TPolicyDetail& policy, const TRider& rider)
{
    const THolderDetail* member = MemberOf(policy, rider);
    return member && member->SumAssured > 0 ? member->SumAssured : policy.SumAssured;
}

// The first row with this number whose dates include doc, so rows that share a number must not
// overlap. The pointer leads into the plan's own list.
const RiderRow* FindRider(const TDMPlan& plan, int no, QDate doc)
{
    const auto found = std::ranges::find_if(plan.traits.riders, [&](const RiderRow& row) { return row.no == no && row.doc.Has(doc); });
    return found == plan.traits.riders.end() ? nullptr : &*found;
}

// What the life has in other policies.
Money Cover(const RiderRow& row, int life, int butPolicy)
{
    QVariantList riders, closed;
    for (const int no : row.counted) riders.append(no);
    for (const QChar status : row.closed) closed.append(QString(status));
    // The policy's own stored copy is left out, since SumInHand counts the document's lines and
    // they would otherwise weigh twice.
    const QString others = " and p.PolicyStatus not in (:closed) and p.PolicyPropInternalNo <> :but";
    Money cover = RiderCoverToday((row.byPolicy ? "p" : "r") + QString(".HolderInternalNo = :life and r.RiderInternalNo in (:riders)") + others,
                                  {{"life", life}, {"riders", riders}, {"closed", closed}, {"but", butPolicy}});
    if (row.countsAccident)
        cover += AccidentCoverToday("(p.HolderInternalNo = :life or p.JointHolderInternalNo = :life)" + others,
                                    {{"life", life}, {"closed", closed}, {"but", butPolicy}});
    return cover;
}

// What the life may still have of a rider, beside its other policies and the document's other lines.
Money Left(const RiderRow& row, const TPolicyDetail& policy, const TRider& rider)
{
    const int life = rider.HolderInternalNo;
    // A life without a number cannot be looked up and gets the full maximum. Otherwise, of
    // 5'00'000 with 2'00'000 in other policies and 1'00'000 in hand, 2'00'000 are left.
    if (life <= 0) return row.most;
    return std::max(row.most - Cover(row, life, policy.StoredKey) - SumInHand(policy, life, row.counted), Money());
}
}

const RiderRow* TDMPlan::Rider(int no, QDate doc) const { return FindRider(*this, no, doc); }

RiderYears TDMPlan::YearsOf(const TPolicyDetail& policy, const TRider& rider) const
{
    const auto age = [&](bool nearest, QDate birthDate) { return GetAgeOnDate(nearest, birthDate, policy.DOC); };
    RiderYears years{.policyTerm = policy.Term,
                     .policyPpt = policy.PremiumPayingTerm,
                     .term = rider.RiderTerm,
                     .ppt = rider.RiderPremiumPayingTerm,
                     .age = GetAge(rider.HolderBirthDate, policy.DOC),
                     .lastBirthday = age(false, rider.HolderBirthDate),
                     .nearestBirthday = age(true, rider.HolderBirthDate),
                     .proposerAge = age(true, policy.ProposerBirthDate),
                     .mode = ModeOf(policy.Mode)};
    // The nearest birthday makes a proposer of 17 years and eight months 18. Counting completed
    // years here gives 17, so that IsProposer refuses him.
    if (years.proposerAge <= 18) years.proposerAge = age(false, policy.ProposerBirthDate);
    return years;
}

// ‰, or percent of a waived premium; none where the tariff has no row.
std::optional<Money> TDMPlan::GetRiderRate(const TPolicyDetail& policy, const TRider& rider, const RiderRow& row) const
{
    const int age = row.byAgeAlone ? GetAgeOnDate(true, rider.HolderBirthDate, policy.DOC) : GetAge(rider.HolderBirthDate, policy.DOC);
    // A rate in the row itself takes precedence, and the tariff is not read.
    if (!row.rate.empty()) return Answer(row.rate, {.age = age, .term = rider.RiderTerm});
    using Premium = tariff::RiderPremium;
    // The tariff is searched by as many keys as the rider's rates depend on: age alone, age and
    // term, or the premium paying term as well.
    const auto rows = row.byAgeAlone               ? Rows<Premium>(row.ratePlan, row.no, age)
                      : row.anyPpt.Has(policy.DOC) ? Rows<Premium>(row.ratePlan, row.no, age, rider.RiderTerm)
                                                   : Rows<Premium>(row.ratePlan, row.no, age, rider.RiderTerm, rider.RiderPremiumPayingTerm);
    const auto found = std::ranges::find_if(rows, [&](const Premium& premium) { return premium.Applicable.Has(policy.DOC); });
    // Empty is not the same as a rate of zero: CalcRiderPremium uses the difference for
    // quietWithoutRate.
    if (found == rows.end()) return {};
    return row.femaleRate && rider.HolderSex == "F" ? found->FemaleRate : found->Rate;
}

Money TDMPlan::CalcRiderPremium(const TPolicyDetail& policy, const TRider& rider, Working& working) const
{
    const RiderRow* row = Rider(rider.RiderInternalNo, policy.DOC);
    if (!row) return {};
    if (row->kind == RiderRow::PremiumWaiver) return CalcWaiverPremium(policy, rider, *row, working);
    const std::optional<Money> found = GetRiderRate(policy, rider, *row);
    // Other riders go on with a rate of zero, so that the working still shows their line.
    if (!found && row->quietWithoutRate) return {};

    const Money sum = rider.RiderSumAssured;
    // A rate of 4 on 2'00'000 makes 800 a year; for an illness waiver a rate of 4 on 20'000 of
    // premium also makes 800, as it is a percentage.
    const auto annual = [&](Money rate) { return Money::MulDiv(rate, sum, row->kind == RiderRow::IllnessWaiver ? 100 : 1'000); };
    const Facts facts{.mode = ModeOf(policy.Mode), .sum = sum};
    Money rate = found.value_or(Money());
    const Money forMode = row->planModeRebate ? CalcModeRebate(policy.Mode, rate) : Percent(rate, Answer(row->modeRebate, facts));
    const Money forSum = rate > 0 ? Answer(row->sumRebate, facts) : Money();    // nothing comes off a rate that is missing
    // The working line below must already show the rebated rate. In the other case the rate is
    // shown in full, each rebate gets its own line, and only then is it added.
    if (row->rebateInRate) rate += forMode;
    working.Add(row->title, rider.RiderTerm, ", ", rider.RiderPremiumPayingTerm, ", ", sum, ") : ", Fixed{rate, 3}, " * ", sum, " = ",
                Fixed{annual(rate)});
    if (!row->rebateInRate) {
        if (forMode != 0) working.Add("Mode Rebate : ", forMode);
        if (forSum != 0) working.Add("Large Sum Rebate : ", forSum);
        rate += forMode + forSum;
    }
    // The lower bound of 1 avoids a division by zero where a mode has no instalments in a year.
    const Money premium = annual(rate) / std::max(GetInstalmentsInYears(policy.Mode, 1), 1);
    working.Add(row->instalmentTitle, Fixed{premium});
    return premium;
}

Money TDMPlan::GetRiderMaxSA(const TPolicyDetail& policy, const TRider& rider) const
{
    const RiderRow* row = Rider(rider.RiderInternalNo, policy.DOC);
    if (!row) return {};
    // CalcWaivedPremium calls back here with criticalIllness for an illness waiver. That row must
    // not be an illness waiver itself, or the two would never end.
    if (row->kind != RiderRow::OwnSum) return CalcWaivedPremium(policy, rider);
    if (row->ifPlanOffers && (!Row().TermRider || Row().ChildTermRider)) return {};
    if (rider.HolderInternalNo <= 0 && row->countsAccident) return {};
    // Two limits meet here: what the life may still have and the share of the basic sum, which for
    // a member is taken from his own sum if he has one.
    const Money allowed = std::min(Left(*row, policy, rider), Percent(BasicSum(policy, rider), row->ofBasic));
    return row->byPolicy ? allowed : CutTo(allowed, RiderStep(*row));
}

Money TDMPlan::RiderStep(const RiderRow& row) const { return row.step > 0 ? row.step : GetMultipleOf(); }

int TDMPlan::GetRiderDefaultTerm(const TPolicyDetail& policy, const TRider& rider) const
{
    const RiderRow* row = Rider(rider.RiderInternalNo, policy.DOC);
    return row ? row->offeredTerm(YearsOf(policy, rider)) : 0;
}

int TDMPlan::GetRiderDefaultPPT(const TPolicyDetail& policy, const TRider& rider) const
{
    const RiderRow* row = Rider(rider.RiderInternalNo, policy.DOC);
    return row ? row->offeredPpt(YearsOf(policy, rider)) : 0;
}

// Returns the first objection only, so the order of the tests decides which message appears.
int TDMPlan::CheckRiderSA(const TPolicyDetail& policy, const TRider& rider) const
{
    const RiderRow* row = Rider(rider.RiderInternalNo, policy.DOC);
    const Money sum = rider.RiderSumAssured, basic = BasicSum(policy, rider);
    if (!row || row->kind == RiderRow::IllnessWaiver) return 0;
    // The sum has to equal the waived premium exactly, so it must be renewed whenever the policy's
    // premium changes.
    if (row->kind == RiderRow::PremiumWaiver) return sum != CalcWaivedPremium(policy, rider) ? 86 : basic > row->mostBasic ? row->basicTooLarge : 0;

    const Money ofBasic = Percent(basic, row->ofBasic);
    if (sum < row->least) return row->tooSmall;
    // Where aboveAllowed is set, only the row's own maximum counts here; the cover in other
    // policies is tested further down through GetRiderMaxSA.
    if (sum > row->most || (!row->aboveAllowed && sum > Left(*row, policy, rider))) return row->tooLarge;
    if (basic < row->leastBasic) return row->basicTooSmall;
    // A wrong sum gets tooLarge if the cap decided the right one, and aboveBasic if the basic sum
    // did.
    if (row->exact && sum != std::min(ofBasic, row->most)) return ofBasic > row->most ? row->tooLarge : row->aboveBasic;
    if (row->aboveBasic && sum > ofBasic) return row->aboveBasic;
    if (row->aboveAllowed && sum > GetRiderMaxSA(policy, rider)) return row->aboveAllowed;
    return row->notMultiple && sum.Units() % RiderStep(*row).Units() ? row->notMultiple : 0;
}

int TDMPlan::CheckRiderAge(const TPolicyDetail& policy, const RiderRow& row, const RiderYears& years) const
{
    // A row with its own check replaces both limits.
    if (row.checkAge) return row.checkAge(years);
    if (row.kind == RiderRow::PremiumWaiver) return 0;
    // The upper limit goes by the nearest birthday, the lower by the last: with limits of 18 and
    // 60, a life of 60 years and eight months counts as 61 and is too old, one of 17 years and
    // eight months counts as 17 and is too young.
    if ((row.byPlanAge ? years.age : years.nearestBirthday) > Answer(row.oldest, FactsOf(policy, 0))) return row.tooOld;
    return (row.byPlanAge ? years.age : years.lastBirthday) < row.youngest ? row.tooYoung : 0;
}

Messages TDMPlan::ValidateRider(const TPolicyDetail& policy, const TRider& rider, bool requireIllnessRider) const
{
    const RiderRow* row = Rider(rider.RiderInternalNo, policy.DOC);
    if (!row) return {};
    // Outside its dates nothing else about the rider is worth checking.
    if (!row->offered.Has(policy.DOC)) return {83};

    Messages messages;
    const auto add = [&](int message) {
        if (message) messages.push_back(message);
    };
    const auto has = [&](std::initializer_list<int> riders, bool onSameLife) {
        return std::ranges::any_of(policy.Riders, [&](const TRider& other) {
            return std::ranges::find(riders, other.RiderInternalNo) != riders.end() &&
                   (!onSameLife || other.HolderInternalNo == rider.HolderInternalNo);
        });
    };
    const RiderYears years = YearsOf(policy, rider);
    if (row->kind == RiderRow::IllnessWaiver) {
        if (requireIllnessRider && !has({criticalIllness}, false)) add(244);
        if (rider.RiderSumAssured <= 0) add(row->tooSmall);
    }
    add(CheckRiderAge(policy, *row, years));
    const int objection = row->checkTerm(years);
    // A term may exceed the policy's only as far as the row itself offers it. This is reported
    // only if checkTerm had no objection, so the term never yields two messages.
    const bool outlastsPolicy = years.term > std::max(policy.Term, row->offeredTerm(years));
    add(!objection && outlastsPolicy ? doesNotFitPolicy : objection);
    add(row->checkPpt(years));
    add(CheckRiderSA(policy, rider));
    if (row->withTermRider && !has({termRider, newTermRider}, true)) add(243);
    const THolderDetail* member = MemberOf(policy, rider);
    // A life that is not among the members counts as "P".
    if (!row->lives.isEmpty() && !row->lives.contains(member ? member->Relationship : "P")) add(239);
    return messages;
}

TRider WithUsualYears(const TDMPlan& plan, const TPolicyDetail& policy, TRider rider)
{
    rider.RiderTerm = plan.GetRiderDefaultTerm(policy, rider);
    // The term has to be set first, as it caps the years of premiums.
    rider.RiderPremiumPayingTerm = std::min(plan.GetRiderDefaultPPT(policy, rider), rider.RiderTerm);
    return rider;
}

// For the two waivers the limit is a year's premium. Without a plan or a row it is the whole sum
// assured.
Money MostOf(const TRider& rider, const TPolicyDetail& policy)
{
    const int no = rider.RiderInternalNo;
    if (no == premiumWaiver || no == illnessWaiver) return GetAnnualisedAmount(policy.Mode, policy.Premium);
    const TDMPlan* plan = FindPlan(policy.PlanInternalNo);
    const RiderRow* row = plan ? FindRider(*plan, no, policy.DOC) : nullptr;
    return row ? Percent(policy.SumAssured, row->ofBasic) : policy.SumAssured;
}

void Fit(TRider& rider, const TPolicyDetail& policy)
{
    const Money most = MostOf(rider, policy);
    if (rider.RiderSumAssured <= most) return;
    // The premium goes first, because it needs the old sum: 400 for 1'00'000 becomes 300 when
    // 75'000 are allowed.
    rider.RiderPremium = Money::MulDiv(rider.RiderPremium, most, rider.RiderSumAssured);
    rider.RiderSumAssured = most;
}

}
