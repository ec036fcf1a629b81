#include "core/PolicyStatus.h"
#include "ledger/Ledger.h"
#include "platform/data/Dates.h"
#include "platform/system/Today.h"

namespace ledger {
namespace {
// A policy with what its letter depends on; of several closing claims the earliest comes first.
const QString standing =
    "select p.PolicyPropInternalNo, p.PolicyStatus, p.PlanInternalNo, p.Mode, p.Term, p.PremiumPayiTerm, t.Date, p.LastUnPaidPremium, m.BirthDate, "
    "m.Age, i.NearBirthday, c.MaturityType from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
    "left join Member m on m.MemberInternalNo = p.HolderInternalNo left join InsurancePlan i on i.PlanInternalNo = p.PlanInternalNo "
    "left join Maturity c on c.PolicyPropInternalNo = p.PolicyPropInternalNo and c.MaturityType in ('SU', 'DT', 'ND', 'AD', 'MA') "
    "left join InsuranceTransaction d on d.TransactionInternalNo = c.MaturityInternalNo ";
const QString inOrder = " order by p.PolicyPropInternalNo, d.Date, c.MaturityInternalNo";

QString Letter(const QSqlQuery& row, QDate asOn)
{
    const QString claim = row.value(11).toString();
    if (!claim.isEmpty()) return claim == "SU" ? "S" : claim == "MA" ? "M" : "C";
    const auto date = [&](int column) { return Normal(Type::Date, row.value(column)).toDate(); };
    const QDate commencement = date(6), birth = date(8);
    int term = row.value(4).toInt();
    if (term < 1) term = 100 - (birth.isValid() ? GetAgeOnDate(row.value(10).toBool(), birth, commencement) : row.value(9).toInt());
    return GetPolicyStatus({.PlanInternalNo = row.value(2).toInt(),
                            .Mode = row.value(3).toString(),
                            .Term = term,
                            .PremiumPayingTerm = row.value(5).toInt(),
                            .DOC = commencement,
                            .FUP = date(7),
                            .HolderBirthDate = birth,
                            .AsOnDate = asOn});
}

// The policies of a query whose stored letter is out of date, by the right one.
std::map<QString, Keys> Outdated(QSqlQuery row)
{
    std::map<QString, Keys> policies;
    for (int last = 0; row.next();) {
        if (std::exchange(last, row.value(0).toInt()) == row.value(0).toInt()) continue;
        if (const QString letter = Letter(row, Today()); letter != row.value(1).toString()) policies[letter].insert(last);
    }
    return policies;
}
}

QString GetStatus(Database& db, int policy, QDate date)
{
    QSqlQuery row = db.Run(standing + "where p.PolicyPropInternalNo = :policy" + inOrder, {{"policy", policy}});
    return row.next() ? Letter(row, date) : QString();
}

void SetStatus(Database& db, const Keys& policies)
{
    db.Transaction([&] {
        for (const Keys& some : InParts(policies, 5000)) {
            Hold(db, "PolicyProposal", some);
            const QString these = "where p.PolicyPropInternalNo in (:keys)";
            for (const auto& [letter, keys] : Outdated(db.Run(standing + these + inOrder, {{"keys", List(some)}})))
                db.Run("update PolicyProposal set PolicyStatus = :letter where PolicyPropInternalNo in (:keys)",
                       {{"letter", letter}, {"keys", List(keys)}});
        }
    });
}

// Most policies are as they should be; only the others are held, read again and written.
void SetStatus(Database& db)
{
    Keys policies;
    for (const auto& [letter, keys] : Outdated(db.Run(standing + inOrder))) policies.insert(keys.begin(), keys.end());
    SetStatus(db, policies);
}

}
