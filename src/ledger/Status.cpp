#include "plans/Status.h"
#include "core/Modes.h"
#include "core/PaidPremiums.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
#include "plans/units/StoppedFund.h"
#include "platform/data/Cells.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace ledger {
namespace {
// Of several claims that close a policy the earliest decides, but a maturity doesn't end the cover that some plans go on to give.
QString ClosingClaim()
{
    const QString coveringLonger =
        plans::SqlOfPlansWhere([](const plans::PlanTraits& plan) { return plan.afterTerm.form != plans::AfterTerm::None; });
    // The policy is joined anew, since SQLite finds no column of the outer query in an "order by".
    return "(select c.MaturityType from Maturity c join InsuranceTransaction h on h.TransactionInternalNo = c.MaturityInternalNo "
           "join PolicyProposal own on own.PolicyPropInternalNo = c.PolicyPropInternalNo where c.PolicyPropInternalNo = p.PolicyPropInternalNo and " +
           ClosesPolicy("c") + " order by case when c.MaturityType = 'MA' and own.PlanInternalNo in " + coveringLonger +
           " then 1 else 0 end, h.Date, c.MaturityInternalNo limit 1)";
}

// The first unpaid premium, where the plan pays its fund out once premiums have stopped. Only there does the end of the policy depend on it.
QString StoppedFrom()
{
    return "case when p.PlanInternalNo in " + plans::SqlOfPlansWhere([](const plans::PlanTraits& plan) { return plan.unit.lockInYears > 0; }) +
           " then " + FirstUnpaid() + " end";
}

// The first premium that was unpaid when one of the two lives died, if somebody has paid it since.
QString PaidAfterDeath()
{
    return "case when m.DiedOn is not null or second.DiedOn is not null then (select min(late.DueDate) from PremiumDue as late "
           "where late.PolicyPropInternalNo = p.PolicyPropInternalNo and not " +
           WasDeducted("late") + " and " + PaymentDay("late") +
           " > case when second.DiedOn < m.DiedOn then second.DiedOn else coalesce(m.DiedOn, second.DiedOn) end) end";
}

// Who is insured by the policy p beside its holder and its second life: the latest death among them, and whether one of them lives.
const QString otherLives = "from PolicyProposalHolder as o join Member as life on life.MemberInternalNo = o.HolderInternalNo "
                           "where o.PolicyPropInternalNo = p.PolicyPropInternalNo and life.DiedOn is ";

// The deaths among the lives of a policy.
struct Deaths {
    QDate holder, second, others;
    bool hasSecond = false;    // An older record may name one beside a plan for one life, whose policy goes on after that death.
    bool othersLive = false;

    QDate Last() const { return std::max({holder, second, others}); }
    bool HaveAllDied() const { return holder.isValid() && (!hasSecond || second.isValid()) && !othersLive; }

    // The policy of a couple ends with the first death, whosever it is. A family's health policy goes on for those who live. Plan 197 is for a
    // couple, too, though it keeps its lives as a health policy does: after the holder's death the insurer pays the premiums to come.
    QDate End(int plan) const
    {
        if (hasSecond) return holder.isValid() && second.isValid() ? std::min(holder, second) : std::max(holder, second);
        return plan == planOfOwnSums ? holder : HaveAllDied() ? Last() : QDate();
    }
};

// What is kept of each policy beside its terms, since only time, premiums and claims change it.
struct Kept {
    QString letter;
    QDate endedOn, paysUntil, maturesOn, fundEndsOn;
    bool operator==(const Kept&) const = default;
};

struct Status {
    int policy = 0;
    Kept stored{}, now{};
    plans::TPolicyDetail terms{};
};

// When the policy and its fund come to their end, by its status. `life` has the term that it will have once the premiums are paid that it still owes.
void FindEnds(Kept& kept, plans::TPolicyDetail life, QDate stoppedFrom)
{
    const plans::TDMPlan* plan = plans::FindPlan(life.PlanInternalNo);
    const QDate end = life.DOC.addYears(life.Term);
    if (plan && stoppedFrom.isValid() && kept.letter != "I" && kept.letter != "C") {
        life.FUP = stoppedFrom;
        if (life.Mode == "P") life.Mode = "Y";    // A single premium that is still owed is as patient as a yearly one.
        const QDate fundEnd = plans::GetFundEnd(*plan, life);
        if (fundEnd < end) kept.fundEndsOn = fundEnd;
    }
    const bool buysAnnuity = plan && plan->traits.switches.FVestingByAge;
    if (!kept.fundEndsOn.isValid())
        kept.maturesOn = end;
    else if (!buysAnnuity)
        kept.maturesOn = kept.fundEndsOn;
}

// `which` narrows the policies down: "p.PolicyPropInternalNo = :policy".
void ForEach(Database& db, QDate asOn, const QString& which, const Values& values, const std::function<void(const Status&)>& take)
{
    Values asked = values;
    asked.emplace_back("day", asOn);
    static const QStringList columns{
        "p.PolicyPropInternalNo, p.PolicyStatus, p.EndedOn, p.PaysUntil, p.MaturesOn, p.FundEndsOn",
        "p.PlanInternalNo, p.Term, p.PremiumPayiTerm, p.Mode",
        ClosingClaim(),
        "t.Date",
        BirthDateForAges("m"),
        "i.NearBirthday, m.DiedOn, second.DiedOn",
        "case when m.DiedOn is not null then (select max(life.DiedOn) " + otherLives + "not null) end",
        "second.MemberInternalNo is not null",
        "case when m.DiedOn is not null then exists (select 1 " + otherLives + "null) end",
        "p.LastUnPaidPremium",
        PaidAfterDeath(),
        StoppedFrom(),
        "case when p.LastUnPaidPremium is not null and (p.Mode = 'P' or p.LastUnPaidPremium < :day) then "
        "coalesce((select 1 from PremiumDue u where u.PolicyPropInternalNo = p.PolicyPropInternalNo "
        "and u.PremiumAmount > u.AdjustAmount order by u.DueDate desc limit 1), 0) end",
        "(select c.Term from Conversion as c where c.PolicyPropInternalNo = p.PolicyPropInternalNo and c.Term is not null "
        "order by c.ConversionInternalNo desc limit 1)"};
    QSqlQuery row = db.Run("select " + columns.join(", ") +
                               " from PolicyProposal p "
                               "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                               "left join Member m on m.MemberInternalNo = p.HolderInternalNo "
                               "left join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo "
                               "left join Member second on second.MemberInternalNo = p.JointHolderInternalNo and i.JointLife = 1 where " +
                               which,
                           asked);
    while (row.next()) {
        Status status{};
        Kept &stored = status.stored, &now = status.now;
        int plan = 0, storedTerm = 0, payingTerm = 0;
        QString mode, claim;
        QDate commencement, birth, firstUnpaid, firstPaidLate, stopped;
        bool byNearBirthday = false;
        Deaths deaths;
        std::optional<bool> isOwing;    // none: not asked
        std::optional<int> convertedTerm;
        Cells(row) >> status.policy >> stored.letter >> stored.endedOn >> stored.paysUntil >> stored.maturesOn >> stored.fundEndsOn >> plan >>
            storedTerm >> payingTerm >> mode >> claim >> commencement >> birth >> byNearBirthday >> deaths.holder >> deaths.second >> deaths.others >>
            deaths.hasSecond >> deaths.othersLive >> firstUnpaid >> firstPaidLate >> stopped >> isOwing >> convertedTerm;
        const QDate died = deaths.End(plan),
                    day = died.isValid() ? std::min(died, asOn) : asOn;    // Until his heirs claim it, it stays as he left it.
        const QDate late = died.isValid() ? firstPaidLate : QDate(), unpaid = late.isValid() ? late : firstUnpaid;
        const int term = storedTerm < 1 ? 100 - GetAgeOnDate(byNearBirthday, birth, commencement) : storedTerm;
        status.terms = {.PlanInternalNo = plan, .HolderBirthDate = birth, .DOC = commencement, .Term = term};
        if (!claim.isEmpty()) {
            now.letter = claim == "SU" ? "S" : claim == "MA" ? "M" : "C";
        } else {
            // In what is left of the last year no premium falls due, as after a change to a longer mode.
            const bool owesNone = !late.isValid() && GetModeMonths(mode) && isOwing && !*isOwing;
            const bool isPaid = mode != "P" && (owesNone || IsAfterLastPremium(payingTerm, mode, commencement, unpaid));
            now.letter = plans::GetPolicyStatus(plan, {.Mode = mode,
                                                       .Term = term,
                                                       .PremiumPayingTerm = payingTerm,
                                                       .DOC = commencement,
                                                       .FUP = isPaid ? QDate() : unpaid,
                                                       .HolderBirthDate = birth,
                                                       .AsOnDate = day,
                                                       .OwesSingle = late.isValid() || isOwing.value_or(false)});
        }
        if (now.letter != "C" && now.letter != "S") now.endedOn = died;
        if (now.letter != "C" && deaths.HaveAllDied()) now.paysUntil = deaths.Last();
        if (storedTerm != 0) {
            plans::TPolicyDetail life = status.terms;
            life.Mode = mode, life.PremiumPayingTerm = payingTerm;
            // A conversion may begin after the premiums that are still owed. Without them it never does.
            if (convertedTerm && !HasStoppedPaying(now.letter)) life.Term = *convertedTerm;
            FindEnds(now, life, late.isValid() ? late : stopped);
        }
        take(status);
    }
}

// Writes what is out of date. Most often that is the letter alone, of many policies on one day.
void Renew(Database& db, const QString& which = "1 = 1", const Values& values = {})
{
    db.Transaction([&] {
        std::map<QString, Keys> letters;
        std::vector<Status> days;
        ForEach(db, Today(), which, values, [&](const Status& s) {
            if (s.now == s.stored) return;
            Kept renewed = s.stored;
            renewed.letter = s.now.letter;
            if (s.now.letter != s.stored.letter) letters[s.now.letter].insert(s.policy);
            if (s.now != renewed) days.push_back(s);
        });
        for (const auto& [letter, keys] : letters)
            db.Run("update PolicyProposal set PolicyStatus = :letter where PolicyPropInternalNo in (:keys)",
                   {{"letter", letter}, {"keys", List(keys)}});
        for (const auto& [policy, stored, now, terms] : days)
            db.Run("update PolicyProposal set EndedOn = :ended, PaysUntil = :pays, MaturesOn = :matures, FundEndsOn = :fund "
                   "where PolicyPropInternalNo = :policy",
                   {{"ended", now.endedOn}, {"pays", now.paysUntil}, {"matures", now.maturesOn}, {"fund", now.fundEndsOn}, {"policy", policy}});
        if (!letters.empty()) db.Tell({"PolicyProposal.PolicyStatus"});
        if (!days.empty()) db.Tell({"PolicyProposal.EndedOn", "PolicyProposal.PaysUntil", "PolicyProposal.MaturesOn", "PolicyProposal.FundEndsOn"});
    });
}
}

QString GetStatus(Database& db, int policy, QDate date)
{
    QString letter;
    ForEach(db, date, "p.PolicyPropInternalNo = :policy", {{"policy", policy}}, [&](const Status& s) { letter = s.now.letter; });
    return letter;
}

QHash<int, plans::TPolicyDetail> ReadTermsOfLife(Database& db, const Keys& policies)
{
    QHash<int, plans::TPolicyDetail> terms;
    ForEach(db, Today(), "p.PolicyPropInternalNo in (:keys)", {{"keys", List(policies)}}, [&](const Status& s) { terms[s.policy] = s.terms; });
    return terms;
}

void SetStatus(Database& db, const Keys& policies)
{
    db.Transaction([&] {
        for (const Keys& some : InParts(policies, 5000)) Renew(db, "p.PolicyPropInternalNo in (:keys)", {{"keys", List(some)}});
    });
}

void SetStatus(Database& db) { Renew(db); }

void SetStatusSince(Database& db, QDate lastRun)
{
    if (!lastRun.isValid() || lastRun > Today()) return SetStatus(db);
    // Time ends a term, a grace or an extended cover; it begins only the risk of a child.
    // Asked as one case, the policies are read once and not for each index in turn.
    const QString alwaysAsked = plans::SqlOfPlansWhere(
        [](const plans::PlanTraits& plan) { return plan.standing.waitsForRisk || plan.standing.yearsToPaidUp == plans::Standing::Never; });
    Renew(db,
          "case when p.PolicyStatus in ('E', 'F') then true "
          "when p.LastUnPaidPremium < :today then p.PolicyStatus = 'I' or p.PlanInternalNo in " +
              alwaysAsked + " else false end",
          {{"today", Today()}});
}

}
