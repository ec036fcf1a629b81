#include "ledger/Deaths.h"
#include "core/People.h"
#include "core/PolicyStatus.h"
#include "ledger/Follow.h"
#include "ledger/Waivers.h"
#include "plans/RiderNo.h"
#include "platform/data/Dates.h"

namespace ledger {
namespace {
// Whom a policy covers. Plan 197 has a couple as members.
using Life = std::pair<QString, const char*>;    // table and column
const std::vector<Life> lives{
    {"PolicyProposal", "HolderInternalNo"}, {"PolicyProposal", "JointHolderInternalNo"}, {"PolicyProposalHolder", "HolderInternalNo"}};

bool IsReplaced(Row row, const Life& life) { return row.Table() == life.first && (row.IsRemoved() || Touched(row, life.second)); }

bool IsCovered(Database& db, int policy, int member)
{
    return db.Int("select count(*) from PolicyProposal as p where p.PolicyPropInternalNo = :policy and (p.HolderInternalNo = :member or "
                  "p.JointHolderInternalNo = :member or exists (select 1 from PolicyProposalHolder as one where one.PolicyPropInternalNo = "
                  "p.PolicyPropInternalNo and one.HolderInternalNo = :member))",
                  {{"policy", policy}, {"member", member}}) > 0;
}

bool AreHeadAndSpouse(const QString& one, const QString& other)
{
    const QStringList heads{"Self", "Head"}, spouses{"Wife", "Husband", "Spouse"};
    return (heads.contains(one) && spouses.contains(other)) || (spouses.contains(one) && heads.contains(other));
}

// A couple is of one family, and has the same wedding date or is its head and his wife. A widow who has moved to her children is known by that date
// and as his nominee. A wife who has married on another day, or shares her day with somebody else of the family, is that of the son who followed him
// as the head; if she married after his death, she is his widow all the same.
bool WereMarried(Row dead, Row other)
{
    const QDate wedding = dead.Date("WeddingAnniversary"), others = other.Date("WeddingAnniversary");
    if (wedding.isValid() && wedding == others) return true;
    const bool isOtherWedding = wedding.isValid() && std::abs(wedding.daysTo(others)) > 366 && others <= dead.Date("DiedOn");
    return other.Bit("IsOfFamily") && AreHeadAndSpouse(dead.Text("Relation"), other.Text("Relation")) &&
           !(others.isValid() && (isOtherWedding || other.Bit("SharesWedding")));
}

// Of several people the nominee was the spouse, else the one of the other sex, else the nearest in age.
void SetWidow(Database& db, int person)
{
    db.Run("update Member set WidowOf = null where WidowOf = :person", {{"person", person}});
    const QString records = "left join Client as c on c.MemberInternalNo = m.MemberInternalNo "
                            "left join ProspectiveClient as q on q.ProspectiveClientInternalNo = m.MemberInternalNo ",
                  nominees = "(select Nominee from PolicyProposal where HolderInternalNo = :person)";
    RecordSet people(
        db, "select m.MemberInternalNo, m.Sex, m.DiedOn, c.Relation, " + BirthDateForAges("m") +
                " as BirthDate, coalesce(c.WeddingAnniversary, q.WeddingAnniversary) as WeddingAnniversary, "
                "case when m.Name in " +
                nominees +
                " then 1 else 0 end as IsNominee, "
                "case when m.FamilyInternalNo = dead.FamilyInternalNo then 1 else 0 end as IsOfFamily, "
                "case when exists (select 1 from Member as third join Client as married on married.MemberInternalNo = third.MemberInternalNo "
                "where third.FamilyInternalNo = m.FamilyInternalNo and third.MemberInternalNo not in (m.MemberInternalNo, :person) "
                "and married.WeddingAnniversary = c.WeddingAnniversary) then 1 else 0 end as SharesWedding "
                "from Member as dead join Member as m on m.MemberInternalNo = :person or m.FamilyInternalNo = dead.FamilyInternalNo or m.Name in " +
                nominees + records + "where dead.MemberInternalNo = :person order by m.MemberInternalNo");
    people.Open({{"person", person}});
    const Row dead = people.Find({{"MemberInternalNo", person}});
    if (!dead.Has("DiedOn")) return;
    const auto closeness = [&](const Row& other) {
        return std::tuple(!other.Bit("IsNominee"), other.Text("Sex") == dead.Text("Sex"),
                          std::abs(dead.Date("BirthDate").daysTo(other.Date("BirthDate"))));
    };
    std::vector<Row> spouses = people.Rows();
    std::erase_if(spouses, [&](const Row& other) { return other.Int("MemberInternalNo") == person || !WereMarried(dead, other); });
    if (const auto closest = std::ranges::min_element(spouses, {}, closeness); closest != spouses.end())
        db.Run("update Member set WidowOf = :person where MemberInternalNo = :widow",
               {{"person", person}, {"widow", closest->Value("MemberInternalNo")}});
}
}

bool ConcernsDeaths(Row row)
{
    const QString table = row.Table();
    return table == "Maturity" || (table == "PolicyProposalRider" && row.Int("RiderInternalNo") == plans::premiumWaiver) ||
           (table == "InsuranceTransaction" && row.Text("Type") == "CLA") ||
           (!row.IsNew() && std::ranges::any_of(lives, [&](const auto& life) { return IsReplaced(row, life); }));
}

void PutDeathsRight(Database& db, const std::vector<Row>& written)
{
    std::map<int, QHash<int, int>> policies;    // Whose place was taken by whom; 0 is nobody.
    for (const Row& row : written)
        for (const Life& life : lives)
            if (IsReplaced(row, life))
                policies[row.Int("PolicyPropInternalNo")][row.Before(life.second).toInt()] = row.IsRemoved() ? 0 : row.Int(life.second);
    for (const auto& [policy, places] : policies)
        for (const int died : places.keys()) {
            if (!died || IsCovered(db, policy, died)) continue;
            int now = died;
            for (QHash<int, int> left = places; left.contains(now);) now = left.take(now);    // Who was one of the couple has only moved.
            if (now)
                db.Run("update Maturity set DiedInternalNo = :now where PolicyPropInternalNo = :policy and DiedInternalNo = :died",
                       {{"now", now}, {"policy", policy}, {"died", died}});
        }
}

Keys FollowDeaths(Database& db)
{
    // On a joint life policy the claim names who has died.
    const QString claimed = "(select coalesce(x.DiedInternalNo, own.HolderInternalNo) as Died, min(header.Date) as DiedOn "
                            "from Maturity as x join PolicyProposal as own on own.PolicyPropInternalNo = x.PolicyPropInternalNo "
                            "join InsuranceTransaction as header on header.TransactionInternalNo = x.MaturityInternalNo where x.MaturityType in " +
                            deathClaims + " group by coalesce(x.DiedInternalNo, own.HolderInternalNo))";
    RecordSet people(
        db,
        "select m.MemberInternalNo, m.DiedOn, death.DiedOn as ClaimedOn from Member as m left join " + claimed +
            " as death on death.Died = m.MemberInternalNo where coalesce(m.DiedOn, '1800-01-01') <> coalesce(death.DiedOn, '1800-01-01')",
        "Member");
    people.Open();
    Keys changed;
    for (const Row& person : people.Rows()) {
        person["DiedOn"] = person.Value("ClaimedOn");
        changed.insert(person.Int("MemberInternalNo"));
    }
    Write(db, {&people});
    for (const int person : changed) SetWidow(db, person);

    Keys policies = NameInsuredProposers(db);
    policies.merge(
        KeysOf(db.Run("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo in (:people) or ProposerInternalNo in (:people) "
                      "or JointHolderInternalNo in (:people) union select PolicyPropInternalNo from PolicyProposalHolder "
                      "where HolderInternalNo in (:people) union select PolicyPropInternalNo from PolicyProposalRider "
                      "where HolderInternalNo in (:people)",
                      {{"people", List(changed)}})));
    return policies;
}

void FollowMarriage(Database& db, Row client)
{
    if (client.IsRemoved() || !(Touched(client, "Relation") || Touched(client, "WeddingAnniversary"))) return;
    for (const int dead :
         KeysOf(db.Run("select dead.MemberInternalNo from Member as dead join Member as own on own.FamilyInternalNo = dead.FamilyInternalNo "
                       "where own.MemberInternalNo = :client and dead.DiedOn is not null "
                       "and not exists (select 1 from Member as widow where widow.WidowOf = dead.MemberInternalNo)",
                       {{"client", client.Value("MemberInternalNo")}})))
        SetWidow(db, dead);
}

}
