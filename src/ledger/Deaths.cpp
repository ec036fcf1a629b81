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

// The couple to whom a family's relations are told. Once a son has followed his father, his parents are those of the head, or his mother has become
// the head herself.
bool IsAtTheHead(Row person)
{
    static const QStringList relations{"Self", "Head", "Wife", "Husband", "Spouse", "Father", "Mother"};
    return relations.contains(person.Text("Relation"), Qt::CaseInsensitive);
}

qint64 DaysApart(Row one, Row other) { return std::abs(one.Date("BirthDate").daysTo(other.Date("BirthDate"))); }

// A husband may be years older than his wife, but not by a generation, as her father-in-law is. He is hardly ten years younger: many a mother is only
// sixteen years older than her son.
bool MayBeACouple(Row one, Row other)
{
    constexpr int generation = 18;    // years
    const bool isHeFirst = one.Text("Sex") == "M" || other.Text("Sex") == "F";
    const qint64 older = (isHeFirst ? one : other).Date("BirthDate").daysTo((isHeFirst ? other : one).Date("BirthDate"));
    return older > -10 * 365 && older < generation * 365;
}

bool ShareAWedding(Row one, Row other) { return one.Has("WeddingAnniversary") && one.Date("WeddingAnniversary") == other.Date("WeddingAnniversary"); }

// A couple has the same wedding date or stands at the head of its family, where a generation lies between a father and his son's wife. A wife who has
// married on another day, or shares hers with somebody else, is another's. If she married after his death, she is his widow all the same, and so she
// is once she has moved to her children.
bool WereMarried(Row dead, Row other)
{
    const QDate wedding = dead.Date("WeddingAnniversary"), others = other.Date("WeddingAnniversary");
    if (dead.Has("Sex") && dead.Text("Sex") == other.Text("Sex")) return false;
    if (ShareAWedding(dead, other)) return true;
    const bool isOtherWedding = wedding.isValid() && std::abs(wedding.daysTo(others)) > 366 && others <= dead.Date("DiedOn");
    const auto shareIt = std::ranges::count(other.In().Rows(), others, [](Row one) { return one.Date("WeddingAnniversary"); });
    if (others.isValid() && (isOtherWedding || shareIt > 1)) return false;
    if (other.Value("FamilyInternalNo") != dead.Value("FamilyInternalNo")) return other.Value("WidowOf") == dead.Value("MemberInternalNo");
    return IsAtTheHead(dead) && IsAtTheHead(other) && MayBeACouple(dead, other);
}

// Of several people the relation to the head of the family tells: a couple stands there together or not at all, and two of one relation are rather
// brother and sister. Then the wedding date tells, then the nominee, then who is the nearest in age.
void SetWidow(Database& db, int person)
{
    const QString nominees = "m.Name in (select Nominee from PolicyProposal where HolderInternalNo = :person)";
    RecordSet people(db,
                     "select m.MemberInternalNo, m.FamilyInternalNo, m.Sex, m.DiedOn, m.WidowOf, c.Relation, " + BirthDateForAges("m") +
                         " as BirthDate, coalesce(c.WeddingAnniversary, q.WeddingAnniversary) as WeddingAnniversary, case when " + nominees +
                         " then 1 else 0 end as IsNominee from Member as m left join Client as c on c.MemberInternalNo = m.MemberInternalNo "
                         "left join ProspectiveClient as q on q.ProspectiveClientInternalNo = m.MemberInternalNo where m.FamilyInternalNo = "
                         "(select FamilyInternalNo from Member where MemberInternalNo = :person) or :person in (m.MemberInternalNo, m.WidowOf) or " +
                         nominees + " order by m.MemberInternalNo",
                     "Member");
    people.Open({{"person", person}});
    const Row dead = people.Find({{"MemberInternalNo", person}});
    std::vector<Row> spouses = people.Rows();
    std::erase_if(spouses, [&](Row other) { return !dead.Has("DiedOn") || other.Int("MemberInternalNo") == person || !WereMarried(dead, other); });
    const auto closest = std::ranges::min_element(spouses, {}, [&](Row other) {
        return std::tuple(IsAtTheHead(dead) != IsAtTheHead(other), dead.Text("Relation") == other.Text("Relation"), !ShareAWedding(dead, other),
                          !other.Bit("IsNominee"), DaysApart(dead, other));
    });
    const int widow = closest == spouses.end() ? 0 : closest->Int("MemberInternalNo");
    for (const Row& other : people.Rows())
        if (const bool isWidow = other.Int("MemberInternalNo") == widow; isWidow || other.Int("WidowOf") == person)
            other["WidowOf"] = isWidow ? QVariant(person) : QVariant();
    Write(db, {&people});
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
        db.Column<Keys>("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo in (:people) or ProposerInternalNo in (:people) "
                        "or JointHolderInternalNo in (:people) union select PolicyPropInternalNo from PolicyProposalHolder "
                        "where HolderInternalNo in (:people) union select PolicyPropInternalNo from PolicyProposalRider "
                        "where HolderInternalNo in (:people)",
                        {{"people", List(changed)}}));
    return policies;
}

void FollowPeople(Database& db, const std::vector<Row>& written)
{
    QVariantList people, families;
    for (const Row& row : written) {
        const QString table = row.Table();
        if (table == "Member" || table == "Client" || table == "ProspectiveClient") people << row.Value(KeyOf(table));
        if (table == "Member" && row.In().ColumnIndex("FamilyInternalNo") >= 0) families << row.Before("FamilyInternalNo");
    }
    if (people.isEmpty()) return;
    for (const int dead :
         db.Column<Keys>("select MemberInternalNo from Member where DiedOn is not null and (FamilyInternalNo in (:families) or FamilyInternalNo in "
                         "(select FamilyInternalNo from Member where MemberInternalNo in (:people)) "
                         "or MemberInternalNo in (select WidowOf from Member where MemberInternalNo in (:people)))",
                         {{"families", families}, {"people", people}}))
        SetWidow(db, dead);
}

}
