/*
 * Finds the premiums that a waiver rider covers after a death, and keeps the life named on such
 * riders in step with who is alive. ReadWaived looks at dues already marked as waived, while
 * ReadWaivers derives the span from the death and the rider's term. NameInsuredProposers writes to
 * the database; the other two only read.
 */
#include "ledger/Waivers.h"
#include "core/PaidPremiums.h"
#include "plans/RiderNo.h"
#include "platform/data/Dates.h"

namespace ledger {
namespace {
// Policies p with the rider.
const QString insured =
    QString(" from PolicyProposalRider as r join PolicyProposal as p on p.PolicyPropInternalNo = r.PolicyPropInternalNo and r.RiderInternalNo = %1 ")
        .arg(plans::premiumWaiver);

// The rider names its own life once that has died. Who is insured himself leaves no premiums to be waived.
const QString deadProposer = "join Member as dead on dead.MemberInternalNo in (p.ProposerInternalNo, r.HolderInternalNo) "
                             "and dead.MemberInternalNo <> p.HolderInternalNo and dead.DiedOn is not null ";
}

QHash<int, Waived> ReadWaived(Database& db, const QVariantList& policies)
{
    // Policies without waived dues get no entry; the others get their first and last waived due.
    QHash<int, Waived> waived;
    QSqlQuery dues = db.Run("select u.PolicyPropInternalNo, min(u.DueDate), max(u.DueDate) from PremiumDue as u where u.PolicyPropInternalNo in "
                            "(:policies) and " +
                                IsWaived("u") + " group by u.PolicyPropInternalNo",
                            {{"policies", policies}});
    const auto date = [&](int column) { return Normal(Type::Date, dues.value(column)).toDate(); };
    while (dues.next()) waived[dues.value(0).toInt()] = {date(1), date(2)};
    return waived;
}

// The rider often ends when the child comes of age. Premiums that fall due later are owed again.
std::map<int, Entry> ReadWaivers(Database& db, const Keys& policies)
{
    std::map<int, Entry> waivers;
    // The join can find both the proposer and the life on the rider, so the earliest death counts.
    // The term runs from the beginning of the policy, not from the death: 18 years from 1 April
    // 2010 end on 1 April 2028. A rider without a term gets 100 years.
    QSqlQuery found = db.Run("select p.PolicyPropInternalNo, min(dead.DiedOn), begun.Date, "
                             "max(case when r.Term > 0 then r.Term else 100 end)" +
                                 insured + "join InsuranceTransaction as begun on begun.TransactionInternalNo = p.PolicyPropInternalNo " +
                                 deadProposer + "where p.PolicyPropInternalNo in (:policies) group by p.PolicyPropInternalNo, begun.Date",
                             {{"policies", List(policies)}});
    const auto date = [&](int column) { return Normal(Type::Date, found.value(column)).toDate(); };
    while (found.next()) waivers[found.value(0).toInt()] = {.waivedFrom = date(1), .waivedUntil = date(2).addYears(found.value(3).toInt())};
    return waivers;
}

Keys NameInsuredProposers(Database& db)
{
    // Picks riders that name the wrong life: the child although the proposer has died, or somebody
    // else who is still alive. A proposer without a Member row counts as alive because of the left
    // join.
    RecordSet riders(db,
                     "select r.*, p.HolderInternalNo as Child, p.ProposerInternalNo" + insured +
                         "left join Member as proposer on proposer.MemberInternalNo = case when r.HolderInternalNo = p.HolderInternalNo "
                         "then p.ProposerInternalNo else r.HolderInternalNo end "
                         "where (proposer.DiedOn is null) <> (r.HolderInternalNo = p.HolderInternalNo)",
                     "PolicyProposalRider");
    riders.Open();
    Keys policies;
    for (const Row& rider : riders.Rows()) {
        // Swaps the name: a rider on the child gets the proposer, any other goes back to the
        // child.
        rider["HolderInternalNo"] = rider.Value(rider.Int("HolderInternalNo") == rider.Int("Child") ? "ProposerInternalNo" : "Child");
        policies.insert(rider.Int("PolicyPropInternalNo"));
    }
    // Stores the changed riders before their policies are returned.
    Write(db, {&riders});
    return policies;
}

}
