#include "ledger/Deletes.h"
#include "ledger/Follow.h"
#include "ledger/Prospects.h"
#include "ledger/Waivers.h"

namespace ledger {
namespace {
// Lists in which a member stands once, and what each belongs to.
const std::map<QString, QString> lists{{"PolicyProposalHolder", "PolicyPropInternalNo"},
                                       {"ProposalHolder", "ProposalInternalNo"},
                                       {"QuotationDetailHolder", "QuotationDetailInternalNo"},
                                       {"PlannerMember", "PlannerInternalNo"},
                                       {"GroupPresentationMember", "GroupPresentationInternalNo"},
                                       {"BestCombinationMember", "BestCombinationInternalNo"},
                                       {"EmailSMSExcludeMember", "EmailSMSInternalNo"},
                                       {"EmailSMSExcludeFamily", "EmailSMSInternalNo"},
                                       {"MemberAttachment", "AttachmentInternalNo"}};
const QStringList ownData{"Client", "ClientBankDetail", "FamilyHistory", "ProspectiveClient"};

// Whatever names the old record names the new one.
void Rename(Database& db, const QString& table, int before, int now, const QStringList& butNot = {})
{
    QSet<QString> tables{table};
    const Values keys{{"before", before}, {"now", now}};
    for (const auto& [other, named] : Schema::Get().ReferencesTo(table)) {
        if (butNot.contains(other->name)) continue;
        if (const auto list = lists.find(other->name); list != lists.end())
            db.Run("delete from " + other->name + " where " + named->name + " = :before and " + list->second + " in (select " + list->second +
                       " from " + other->name + " where " + named->name + " = :now)",
                   keys);
        db.Run("update " + other->name + " set " + named->name + " = :now where " + named->name + " = :before", keys);
        tables.insert(other->name);
    }
    db.Tell(tables);
}

// The two lives of a joint policy, or of an offer of one, can't become one person.
void RefuseTwoLives(Database& db, int one, int other)
{
    const Values both{{"both", QVariantList{one, other}}};
    for (const TableInfo& table : Schema::Get().Tables())
        if (table.Find("HolderInternalNo") && table.Find("JointHolderInternalNo") &&
            db.Int("select count(*) from " + table.name +
                       " where HolderInternalNo in (:both) and JointHolderInternalNo in (:both) "
                       "and HolderInternalNo <> JointHolderInternalNo",
                   both))
            throw DatabaseError{"These members are the two lives of one policy, proposal or quotation. Can't transfer"};
}

// The lists of policies show clients only, each in a family. A prospect keeps what is known of him and joins the family of `beside`.
void MakeClient(Database& db, int member, int beside)
{
    RecordSet clients(db, "select * from Client where MemberInternalNo = :member", "Client");
    clients.Open({{"member", member}});
    if (clients.Count()) return;
    db.Run("update Member set FamilyInternalNo = (select FamilyInternalNo from Member where MemberInternalNo = :beside) "
           "where MemberInternalNo = :member and FamilyInternalNo is null",
           {{"member", member}, {"beside", beside}});
    const KnownOfProspect known = GetKnownOfProspect(db, member);
    const Row client = clients.Add();
    client["MemberInternalNo"] = member;
    for (const auto& [column, value] : known.client) client[column] = value;
    for (const auto& [column, address] : {std::pair("OfficeAddressInternalNo", known.office), {"PermanentAddressInternalNo", known.permanent}}) {
        const int key = db.GetNextId("Address");
        QStringList columns("AddressInternalNo");
        QVariantList values{key};
        for (const auto& [name, value] : address) columns << name, values << value;
        db.Insert("Address", columns, {values});
        client[column] = key;
    }
    Follow(db, db.Write(clients));
}
}

void spTransferFamily(Database& db, int oldFamily, int newFamily, bool deleteOld)
{
    if (oldFamily == newFamily) return;
    db.Transaction([&] {
        Rename(db, "Family", oldFamily, newFamily);
        if (deleteOld) spdFamily(db, oldFamily);
    });
}

void spuPolicyProposalHolder(Database& db, int oldMember, int newMember, bool deleteOld)
{
    if (oldMember == newMember) return;
    db.Transaction([&] {
        RefuseTwoLives(db, oldMember, newMember);
        const Keys policies = KeysOf(db.Run("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo = :old", {{"old", oldMember}}));
        // Of two prospects a prospect remains: a client without a family would stand in no register.
        if (!policies.empty() || db.Int("select count(*) from Client where MemberInternalNo = :old", {{"old", oldMember}}))
            MakeClient(db, newMember, oldMember);
        const auto known = [&](const QString& column, int member) {
            return db.Value("select " + column + " from Member where MemberInternalNo = :member", {{"member", member}});
        };
        const QVariant name = known("Name", oldMember), printName = known("PrintName", oldMember);
        MoveTaxBenefit(db, known("FamilyInternalNo", oldMember), name, known("Name", newMember));
        Rename(db, "Member", oldMember, newMember, ownData);
        SetStatus(db, policies);
        spPostPremiumDue(db, FollowDeaths(db));
        if (!deleteOld) return;
        spdMember(db, oldMember);
        MoveFamilyName(db, newMember, name, known("Name", newMember), printName);
    });
}

}
