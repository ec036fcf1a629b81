/*
 * Describes a family to the entity platform: its form, its register, its removal, and the pick by
 * which another record chooses or creates one. The pick fills a new family from the prospect's
 * details. A button of the register opens the transfer, which takes two families and a tick and
 * leaves the moving to the ledger. Removal first asks with the names and documents that would be
 * lost. The pick, the transfer and the name field read families through one query, so their order
 * and towns agree.
 */
#include "clients/people/Family.h"
#include "clients/Address.h"
#include "clients/Masters.h"
#include "clients/people/Person.h"
#include "core/LookUps.h"
#include "core/People.h"
#include "ledger/Deletes.h"
#include "ledger/Ledger.h"
#include "platform/entity/FillIn.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/entity/Screens.h"
#include "platform/system/Ask.h"
#include "platform/system/CleanText.h"

using namespace entity;

namespace {
// The clause goes between from and order by, so it must be a complete where or join that calls the
// family f. Without one, the query yields every family.
QString NamesAndTowns(const QString& which = {})
{
    // FamiliesBut reads these columns by position: 0 is the key, 1 the name, 2 the town. Sorting
    // by key as well keeps namesakes in a fixed order.
    return "select f.FamilyInternalNo, f.Name, " + familyPlace + " as City from Family as f " + which + " order by f.Name, f.FamilyInternalNo";
}

// Unlike ChooseFamily, this doesn't ask for InUse, so a family out of use can also be transferred
// from or to.
Codes FamiliesBut(Database& db, int family)
{
    Codes families;
    // A family without a town would end in the three joining spaces, which trimming cuts off. The
    // key goes along as the value that the choice stores.
    for (QSqlQuery row = db.Run(NamesAndTowns("where f.FamilyInternalNo <> :family"), {{"family", family}}); row.next();)
        families.push_back({QStringList{row.value(1).toString(), row.value(2).toString()}.join("   ").trimmed(), row.value(0)});
    return families;
}

// Moves all members of one family into another.
Entity FamilyTransfer()
{
    return {
        .name = "FamilyTransfer",
        .caption = "Family Transfer",
        .check =
            [](Row transfer) {
                // Both choices must be there, because the save passes them on as plain integers,
                // in which an empty choice no longer shows.
                Refuse(!transfer.Has("from"), "Cannot transfer. From family is not selected.", "from");
                Refuse(!transfer.Has("to"), "Cannot transfer. To family is not selected.", "to");
            },
        .rules = {{{"from"},
                   [](Row transfer) {
                       transfer.Suggest("from", FamiliesBut(transfer.In().Base(), 0));    // The town tells namesakes apart.
                       transfer.Suggest("to", FamiliesBut(transfer.In().Base(), transfer.Int("from")));
                       // If 7 stands in "to" and "from" is then set to 7 as well, "to" is emptied
                       // for a new choice. In the other order, the rule below refuses the entry.
                       if (transfer.Value("to") == transfer.Value("from")) transfer["to"] = QVariant();
                   }},
                  {{"to"},
                   [](Row transfer) {
                       // Two empty choices are equal, too, so without the test of Has a blank form
                       // would be refused.
                       Refuse(transfer.Has("to") && transfer.Value("to") == transfer.Value("from"), "A family can't be transferred into itself",
                              "to");
                   }}},
        .saved = [](Row) { ask->Say("Successfully transfered"); },
        .save =
            [](Row transfer) { ledger::spTransferFamily(transfer.In().Base(), transfer.Int("from"), transfer.Int("to"), transfer.Bit("deleteOld")); },
        .pages = {{"Main",
                   {{"From Family", "from", nobody, Pick{"Family"}, Wide},
                    {"To Family", "to", nobody, Pick{"Family"}, Wide},
                    {"Delete from Family after transfer", "deleteOld", Start{true}, Wide}}}}};
}

// A prospect who founds a family takes his address along. If he has shared that of another family, the new one begins with a copy.
void TakeAddress(EntityModule& family, int address)
{
    const bool isOfAnother = Db().Int("select count(*) from Family where AddressInternalNo = :address", {{"address", address}});
    // An address that no family has yet is shared, not copied, so no second record of it arises.
    if (!isOfAnother) return family.Share("Address", address);
    // Each column name serves as source and as target in the new address. Phones and mobile aren't
    // copied; ChooseFamily adds the mobile from the prospect.
    RecordSet known(Db(), "select Add1, Add2, Add3, City, District, State, Zip from Address where AddressInternalNo = :address");
    known.Open({{"address", address}});
    RecordSet& own = family.Set("Address");
    own.Quietly([&] {
        // The count stands in the loop condition so that the first row is never read when the
        // address isn't found. The new address then stays as it was.
        for (int i = 0; known.Count() && i < known.columnCount(); ++i) own.Current()[known.ColumnName(i)] = known.At(0).Value(known.ColumnName(i));
    });
}

// Builds the question that RemoveAsked puts before the ledger deletes the family.
QString LostWithFamily(Database& db, const QVariant& key)
{
    QStringList members;
    QVariantList keys;
    QSqlQuery member = db.Run("select Name, MemberInternalNo from Member where FamilyInternalNo = :key order by MemberInternalNo", {{"key", key}});
    while (member.next()) {
        members << member.value(0).toString();
        keys << member.value(1);
    }
    // Without members nothing else is lost, and the text stays empty.
    if (members.isEmpty()) return {};
    QString lost = members.join(", ");
    // The documents of all members are looked up together, so the brackets after the last name
    // belong to the whole list: "A, B (X, Y)" doesn't say that X is B's.
    if (const QStringList documents = DocumentsOf(db, keys); !documents.isEmpty()) lost += " (" + documents.join(", ") + ')';
    return "The members of this family will be deleted, too: " + lost + ". Do you want to continue ?";
}
}

Pick ChooseFamily()
{
    return {.entity = "Family",
            .question = "The Family Recored of ",
            .sql = NamesAndTowns("where f.InUse = 1"),
            .begin = [](Row member, EntityModule& family) {
                // The record that asks for a family may have no member column at all. It then
                // counts as having no prospect, and the new family starts without his details.
                const auto prospect =
                    member.In().ColumnIndex("MemberInternalNo") < 0 ? std::nullopt : GetProspectiveClientDetail(member.Int("MemberInternalNo"));
                if (!prospect) return;
                if (prospect->AddressInternalNo) TakeAddress(family, prospect->AddressInternalNo);
                // This has to come after TakeAddress, which may bring in an address with a mobile
                // number of its own. The prospect's number only fills a gap.
                RecordSet& address = family.Set("Address");
                if (!address.Current().Has("Cellular")) address.Quietly([&] { address.Current()["Cellular"] = prospect->Cellular; });
            }};
}

// The address is a table of its own, whose fields carry the prefix "Address.". A missing print
// name is reported at the name while that is empty, too. The register joins addresses from the
// left, so a family without one is still listed.
Entity Family()
{
    return {.name = "Family",
            .tables = {{"Address", {}, ByAll}, {"Family"}},
            .check = [](Row family) { Refuse(!family.Has("PrintName"), "Print Name cannot be blank", family.Has("Name") ? "PrintName" : "Name"); },
            .rules = {FilledIn("ContactPerson", {"Name"},
                               [](Row family) { return family.Has("Name") ? QVariant(WithoutNumber(family.Text("Name"))) : QVariant(); }),
                      PrintedName("Family"), Pins("Address"), AsksOfMobile("Address.Cellular")},
            .remove = RemoveAsked(LostWithFamily, ledger::spdFamily),
            .pages = {{"Family Information",
                       {{"Name :", "Name", OwnName, Namesakes, Words, Names{NamesAndTowns()}},
                        {"Salutation :", "Salutation", Recalls},
                        {"Print Name :", "PrintName"},
                        {"Contact :", "ContactPerson"},
                        PostalFields("Address"),
                        {"Cellular :", "Address.Cellular"},
                        {"Fax :", "Address.Fax"},
                        {"Phone :", "Address.Phone1"},
                        {"Phone :", "Address.Phone2"},
                        {"e-mail :", "Address.Email", Wide}}},
                      {"Remark", {{"", "Remark", Memo}}}},
            .list = {.caption = "Family Register",
                     .title = "Family Name",
                     .all = "Families",
                     .sql =
                         "select FamilyInternalNo, Name, Rating, ContactPerson, InUse, Add1, Add2, Add3, City, Zip, Phone1, Cellular, Pager, Email "
                         "from Family left join Address on Address.AddressInternalNo = Family.AddressInternalNo "
                         "where Name like :sprmName order by Name, FamilyInternalNo",
                     .columns = {{"Name", "Name", Count},
                                 {"Rating", "Rating"},
                                 {"Contact Person", "ContactPerson"},
                                 {"In Use", "InUse"},
                                 {"Address1", "Add1"},
                                 {"Address2", "Add2"},
                                 {"Address3", "Add3"},
                                 {"City", "City"},
                                 {"Zip", "Zip"},
                                 {"Phone1", "Phone1"},
                                 {"Cellular", "Cellular"},
                                 {"Pager", "Pager"},
                                 {"email", "Email"}},
                     .buttons = {{.caption = "Fami&ly Transfer",
                                  .press = [](Row, Screens& screens) { screens.Fill(FamilyTransfer(), true); },
                                  .icon = "family",
                                  .always = true}}}};
}
