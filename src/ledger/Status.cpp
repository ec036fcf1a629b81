#include "plans/Status.h"
#include "core/Modes.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "ledger/Records.h"
#include "plans/Plan.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace ledger {
namespace {
// Of several claims that close a policy the earliest decides, but a maturity doesn't end the cover that some plans go on to give.
QString ClosingClaim()
{
    QStringList coveringLonger;
    for (const int plan : plans::PlansWhere([](const plans::PlanTraits& plan) { return plan.afterTerm.form != plans::AfterTerm::None; }))
        coveringLonger << QString::number(plan);
    // The policy is joined anew, since SQLite finds no column of the outer query in an "order by".
    return "(select c.MaturityType from Maturity c join InsuranceTransaction h on h.TransactionInternalNo = c.MaturityInternalNo "
           "join PolicyProposal own on own.PolicyPropInternalNo = c.PolicyPropInternalNo where c.PolicyPropInternalNo = p.PolicyPropInternalNo and " +
           ClosesPolicy("c") + " order by case when c.MaturityType = 'MA' and own.PlanInternalNo in (" + coveringLonger.join(", ") +
           ") then 1 else 0 end, h.Date, c.MaturityInternalNo limit 1)";
}

struct Status {
    int policy;
    QString stored, letter{};
    plans::TPolicyDetail terms{};
};

// `which` narrows the policies down: "p.PolicyPropInternalNo = :policy".
void ForEach(Database& db, QDate asOn, const QString& which, const Values& values, const std::function<void(const Status&)>& take)
{
    Values asked = values;
    asked.emplace_back("day", asOn);
    static const QString closingClaim = ClosingClaim();
    QSqlQuery row = db.Run("select p.PolicyPropInternalNo, p.PolicyStatus, p.PlanInternalNo, p.Mode, p.Term, p.PremiumPayiTerm, t.Date, "
                           "p.LastUnPaidPremium, " +
                               BirthDateForAges("m") + ", i.NearBirthday, " + closingClaim +
                               ", case when p.LastUnPaidPremium is not null and (p.Mode = 'P' or p.LastUnPaidPremium < :day) then "
                               "coalesce((select 1 from PremiumDue u where u.PolicyPropInternalNo = p.PolicyPropInternalNo "
                               "and u.PremiumAmount > u.AdjustAmount order by u.DueDate desc limit 1), 0) end, " +
                               deathEndedOn +
                               " from PolicyProposal p "
                               "join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                               "left join Member m on m.MemberInternalNo = p.HolderInternalNo "
                               "left join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo where " +
                               which,
                           asked);
    const auto date = [&](int column) { return Normal(Type::Date, row.value(column)).toDate(); };
    while (row.next()) {
        Status status{row.value(0).toInt(), row.value(1).toString()};
        const int plan = row.value(2).toInt(), payingTerm = row.value(5).toInt();
        const QString mode = row.value(3).toString(), claim = row.value(10).toString();
        const QDate commencement = date(6), unpaid = date(7), birth = date(8);
        const bool byNearBirthday = row.value(9).toBool();
        const QVariant isOwing = row.value(11);                                             // null: not asked
        const QDate died = date(12), day = died.isValid() ? std::min(died, asOn) : asOn;    // Until his heirs claim it, it stays as he left it.
        int term = row.value(4).toInt();
        if (term < 1) term = 100 - GetAgeOnDate(byNearBirthday, birth, commencement);
        status.terms = {.PlanInternalNo = plan, .HolderBirthDate = birth, .DOC = commencement, .Term = term};
        if (!claim.isEmpty()) {
            status.letter = claim == "SU" ? "S" : claim == "MA" ? "M" : "C";
        } else {
            // In what is left of the last year no premium falls due, as after a change to a longer mode.
            const bool owesNone = GetModeMonths(mode) && !isOwing.isNull() && !isOwing.toBool();
            const bool isPaid = mode != "P" && (owesNone || IsAfterLastPremium(payingTerm, mode, commencement, unpaid));
            status.letter = plans::GetPolicyStatus(plan, {.Mode = mode,
                                                          .Term = term,
                                                          .PremiumPayingTerm = payingTerm,
                                                          .DOC = commencement,
                                                          .FUP = isPaid ? QDate() : unpaid,
                                                          .HolderBirthDate = birth,
                                                          .AsOnDate = day,
                                                          .OwesSingle = isOwing.toBool()});
        }
        take(status);
    }
}

// The policies whose stored letter is out of date, by the right one.
std::map<QString, Keys> Outdated(Database& db, const QString& which, const Values& values)
{
    std::map<QString, Keys> policies;
    ForEach(db, Today(), which, values, [&](const Status& s) {
        if (s.letter != s.stored) policies[s.letter].insert(s.policy);
    });
    return policies;
}

void WriteLetters(Database& db, const std::map<QString, Keys>& policies)
{
    for (const auto& [letter, keys] : policies)
        db.Run("update PolicyProposal set PolicyStatus = :letter where PolicyPropInternalNo in (:keys)", {{"letter", letter}, {"keys", List(keys)}});
    if (!policies.empty()) db.Tell({"PolicyProposal.PolicyStatus"});
}

void Renew(Database& db, const QString& which = "1 = 1", const Values& values = {})
{
    db.Transaction([&] { WriteLetters(db, Outdated(db, which, values)); });
}
}

QString GetStatus(Database& db, int policy, QDate date)
{
    QString letter;
    ForEach(db, date, "p.PolicyPropInternalNo = :policy", {{"policy", policy}}, [&](const Status& s) { letter = s.letter; });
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
        for (const Keys& some : InParts(policies, 5000)) {
            WriteLetters(db, Outdated(db, "p.PolicyPropInternalNo in (:keys)", {{"keys", List(some)}}));
        }
    });
}

void SetStatus(Database& db) { Renew(db); }

void SetStatusSince(Database& db, QDate lastRun)
{
    if (!lastRun.isValid() || lastRun > Today()) return SetStatus(db);
    // Time ends a term, a grace or an extended cover; it begins only the risk of a child. Older books have pure cover that counts as paid up,
    // policies left to claim that have lapsed since the death, and couples' funds that count as claimed though the holder lives.
    // Asked as one case, the policies are read once and not for each index in turn.
    const std::vector<int> alwaysAsked = plans::PlansWhere(
        [](const plans::PlanTraits& plan) { return plan.standing.waitsForRisk || plan.standing.yearsToPaidUp == plans::Standing::Never; });
    Renew(db,
          "case when p.PolicyStatus in ('E', 'F') or (p.PolicyStatus = 'C' and p.PlanInternalNo = " + QString::number(planOfOwnSums) +
              ") or (p.PolicyStatus in ('L', 'R', 'M') and " + deathHasEnded +
              ") then true "
              "when p.LastUnPaidPremium < :today then p.PolicyStatus = 'I' or p.PlanInternalNo in (:always) else false end",
          {{"today", Today()}, {"always", QVariantList(alwaysAsked.begin(), alwaysAsked.end())}});
}

}
