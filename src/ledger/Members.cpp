#include "ledger/Deaths.h"
#include "ledger/Deletes.h"
#include "ledger/Follow.h"
#include "ledger/Prospects.h"
#include "platform/system/CleanText.h"

namespace ledger {
namespace {
// Lists in which a member stands once, and what each belongs to.
const std::map<QString, QString> lists{{"PolicyProposalHolder", "PolicyPropInternalNo"},
                                       {"ProposalHolder", "ProposalInternalNo"},
                                       {"QuotationDetailHolder", "QuotationDetailInternalNo"},
                                       {"PlannerMember", "PlannerInternalNo"},
                                       {"GroupPresentationMember", "GroupPresentationInternalNo"},
                                       {"BestCombinationMember", "BestCombinationInternalNo"},
                                       {"MemberAttachment", "AttachmentInternalNo"}};
// What a record has for itself. One that was left out of the letters, perhaps as a second one of its kind, leaves the right one in.
const QStringList ownData{"Client", "ClientBankDetail", "EmailSMSExcludeMember", "FamilyHistory", "ProspectiveClient"},
    ofFamily{"EmailSMSExcludeFamily"};
const QStringList place{"Add1", "Add2", "Add3", "City", "District", "State", "Zip"},
    ofFormer{"Brother", "Sister", "Children", "RelativeAgeAsOnDate", "Salutation"};

// Whatever names the old record names the new one. Two records of one person stand once in a list. Two people who stand in it both stay there.
void Rename(Database& db, const QString& table, int before, int now, const QStringList& butNot, bool areOne)
{
    QSet<QString> tables{table};
    const Values keys{{"before", before}, {"now", now}};
    for (const auto& [other, named] : Schema::Get().ReferencesTo(table)) {
        if (butNot.contains(other->name)) continue;
        QString where = named->name + " = :before";
        if (const auto list = lists.find(other->name); list != lists.end()) {
            const auto inListOf = [&](const QString& one) {
                return list->second + " in (select " + list->second + " from " + other->name + " where " + named->name + " = " + one + ')';
            };
            const auto drop = [&](const QString& one, const QString& whereOther) {
                db.Run("delete from " + other->name + " where " + named->name + " = " + one + " and " + inListOf(whereOther), keys);
            };
            if (!areOne) where += " and not " + inListOf(":now");
            // A family keeps its head, and a health policy its principal insured.
            if (areOne && other->Find("Relationship")) drop(":now", ":before and Relationship in ('H', 'P')");
            if (areOne) drop(":before", ":now");
        }
        db.Run("update " + other->name + " set " + named->name + " = :now where " + where, keys);
        tables.insert(other->name);
    }
    db.Tell(tables);
}

// A number whose own field is taken goes to a free telephone field of the address that stays.
void TakeTelephones(Row old, Row kept)
{
    const QStringList fields{"Cellular", "Phone1", "Phone2"};
    for (const QString& field : fields) {
        const QString number = old.Text(field), digits = KeepDigits(number);
        const auto isKnown = [&](const QString& other) { return KeepDigits(kept.Text(other)) == digits; };
        const auto isFree = [&](const QString& other) {
            return !kept.Has(other) && number.size() <= Schema::Get().Find("Address")->Find(other)->length;
        };
        if (digits.isEmpty() || std::ranges::any_of(fields, isKnown)) continue;
        if (const auto free = std::find_if(fields.begin() + 1, fields.end(), isFree); free != fields.end()) kept[*free] = number;
    }
}

// What only the record tells that will go, such as a mobile number, the one that stays takes over, with its addresses. A place is of one piece. The
// number of relatives belongs to the family history, and the salutation to its printed name.
void TakeOver(Database& db, const QString& table, const QVariant& before, const QVariant& now)
{
    const TableInfo& info = *Schema::Get().Find(table);
    const QString key = info.Keys()[0]->name;
    RecordSet rows(db, "select * from " + table + " where " + key + " in (:keys)", table);
    rows.Open({{"keys", QVariantList{before, now}}});
    const Row old = rows.Find({{key, before}}), kept = rows.Find({{key, now}});
    if (!old || !kept) return;
    const bool hasPlace = table == "Address" && std::ranges::any_of(place, [&](const QString& column) { return kept.Has(column); });
    for (const ColumnInfo& c : info.columns) {
        const bool isTold = kept.Has(c.name) || c.start.toBool() || (hasPlace && place.contains(c.name)) || ofFormer.contains(c.name);
        if (c.refTable == "Address")
            TakeOver(db, "Address", old.Value(c.name), kept.Value(c.name));
        else if (!c.key && !isTold && old.Has(c.name))
            kept[c.name] = old.Value(c.name);
    }
    if (table == "Address") TakeTelephones(old, kept);
    Write(db, {&rows});
}

// Of his accounts one stays the usual one.
void TakeAccounts(Database& db, int before, int now)
{
    db.Run("update ClientBankDetail set MemberInternalNo = :now, IsDefault = case when exists (select 1 from ClientBankDetail as own "
           "where own.MemberInternalNo = :now and own.IsDefault = 1) then 0 else IsDefault end where MemberInternalNo = :before "
           "and coalesce(AccountNo, '') not in (select coalesce(own.AccountNo, '') from ClientBankDetail as own where own.MemberInternalNo = :now)",
           {{"before", before}, {"now", now}});
    db.Tell({"ClientBankDetail"});
}

// A family history is of one piece, since its ages are those of one day. Where the record that stays tells none, it takes over the former one.
void TakeHistory(Database& db, int before, int now)
{
    const auto isTold = [&](int member) {
        return db.Int("select count(*) from FamilyHistory where MemberInternalNo = :member and (Age > 0 or DeathAge > 0 or DeathYear > 0 or "
                      "coalesce(HealthStage, '') || coalesce(IllnessDuration, '') || coalesce(DeathCause, '') <> '')",
                      {{"member", member}}) > 0;
    };
    if (!isTold(before) || isTold(now)) return;
    const Values keys{{"before", before}, {"now", now}};
    db.Run("delete from FamilyHistory where MemberInternalNo = :now", {keys[1]});
    db.Run("update FamilyHistory set MemberInternalNo = :now where MemberInternalNo = :before", keys);
    db.Run("update Client set (Brother, Sister, Children, RelativeAgeAsOnDate) = (select Brother, Sister, Children, RelativeAgeAsOnDate "
           "from Client where MemberInternalNo = :before) where MemberInternalNo = :now",
           keys);
    db.Tell({"FamilyHistory", "Client"});
}

// What a schedule has told somebody it knows by the key that its messages name, a line for each subject. He is told nothing again.
void TakeSubjects(Database& db, int before, int now)
{
    const auto lineOf = [](int member) { return QString("\n%1 ").arg(member); };
    db.Run("update SMSQueue set Subject = Subject || replace(:line || Subject, :before, :now) "
           "where SMSScheduleID is not null and :line || Subject like '%' || :before || '%'",
           {{"line", "\n"}, {"before", lineOf(before)}, {"now", lineOf(now)}});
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
        RefuseDeleted(db, "Family", "FamilyInternalNo", {oldFamily, newFamily});
        const Keys members = db.Column<Keys>("select MemberInternalNo from Member where FamilyInternalNo = :old", {{"old", oldFamily}});
        Rename(db, "Family", oldFamily, newFamily, ofFamily, deleteOld);
        if (deleteOld) TakeOver(db, "Family", oldFamily, newFamily);
        MoveAppointments(db, List(members), oldFamily, newFamily);
        FollowPeople(db, Belongings(db, "Member", "FamilyInternalNo", {newFamily}).Rows());
        if (deleteOld) spdFamily(db, oldFamily);
    });
}

void spuPolicyProposalHolder(Database& db, int oldMember, int newMember, bool deleteOld)
{
    if (oldMember == newMember) return;
    db.Transaction([&] {
        RefuseDeleted(db, "Member", "MemberInternalNo", {oldMember, newMember});
        RefuseTwoLives(db, oldMember, newMember);
        const Keys policies = db.Column<Keys>("select PolicyPropInternalNo from PolicyProposal where HolderInternalNo = :old", {{"old", oldMember}});
        // Of two prospects a prospect remains: a client without a family would stand in no register.
        if (!policies.empty() || db.Int("select count(*) from Client where MemberInternalNo = :old", {{"old", oldMember}}))
            MakeClient(db, newMember, oldMember);
        const auto known = [&](const QString& column, int member) {
            return db.Value("select " + column + " from Member where MemberInternalNo = :member", {{"member", member}});
        };
        const QVariant name = known("Name", oldMember), printName = known("PrintName", oldMember);
        MoveNamed(db, oldMember, name, known("Name", newMember), deleteOld);
        Rename(db, "Member", oldMember, newMember, ownData, deleteOld);
        TakeSubjects(db, oldMember, newMember);
        MoveAppointments(db, {newMember}, known("FamilyInternalNo", oldMember), known("FamilyInternalNo", newMember));
        spPostPremiumDue(db, FollowDeaths(db));
        SetStatus(db, db.Column<Keys>("select PolicyPropInternalNo from PolicyProposal where :new in (HolderInternalNo, JointHolderInternalNo) "
                                      "union select PolicyPropInternalNo from PolicyProposalHolder where HolderInternalNo = :new",
                                      {{"new", newMember}}));
        if (!deleteOld) return;
        if (db.Int("select count(*) from Client where MemberInternalNo = :new", {{"new", newMember}})) MakeClient(db, oldMember, newMember);
        if (known("FamilyInternalNo", oldMember) != known("FamilyInternalNo", newMember))    // where he is somebody else's son
            for (const QString place : {"Client set Relation = null", "Member set MovedFrom = FamilyInternalNo, Relationship = null"})
                db.Run("update " + place + " where MemberInternalNo = :old", {{"old", oldMember}});
        for (const char* table : {"Member", "Client", "ProspectiveClient"}) TakeOver(db, table, oldMember, newMember);
        TakeAccounts(db, oldMember, newMember);
        TakeHistory(db, oldMember, newMember);
        spdMember(db, oldMember);
        MoveFamilyName(db, newMember, name, known("Name", newMember), printName);
    });
}

}
