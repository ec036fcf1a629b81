/*
 * Describes a family member as data: the tables he is stored in, the pages of his dialog, and the
 * register with its search, columns and buttons. In the member's pages a field is named by table
 * alias and column, and a bare column name belongs to Member itself. What happens while somebody
 * types is left to MemberRules(), with CompleteMember and CheckMember hung in beside it. A change
 * of family goes its own way: ChangeFamily opens a small dialog for the ticked people, and
 * MoveMembersToFamily writes the chosen family to their records.
 */
#include "clients/Attachment.h"
#include "clients/Masters.h"
#include "clients/people/Family.h"
#include "clients/people/MemberRules.h"
#include "clients/people/MemberTools.h"
#include "clients/people/Person.h"
#include "core/Codes.h"
#include "core/MemberAddresses.h"
#include "ledger/Deletes.h"
#include "platform/entity/RemoveAsked.h"
#include "platform/entity/Screens.h"

using namespace entity;

namespace {
// Married may also be empty, when FollowBirthDate has reopened the question, and then neither of
// these two is the answer.
const Codes yesNo{{"Yes", true}, {"No", false}};
// For the number columns of the family history, where FollowRelative puts 0 in place of an emptied
// cell.
const Format noZero{"#"};
// Reads a row of Client, so it suits conditions on fields of that table: the wedding date and the
// number of children.
const auto isMarried = [](Row client) { return client.Bit("Married"); };

// `set` is the alias under which Member() declares the Address table, "Office" or "Permanent".
// Both blocks come from that one table, so the alias alone decides which address a box reads and
// writes.
Field AddressBlock(const QString& caption, const QString& set)
{
    return {caption, "",
            Fields{{"Address1 :", set + ".Add1", Words, Wide},
                   {"Address2 :", set + ".Add2", Words, Wide},
                   {"Address3 :", set + ".Add3", Words, Wide},
                   {"City :", set + ".City", Recalls, Words},
                   {"Pin :", set + ".Zip"},
                   {"District :", set + ".District", Recalls, Words},
                   {"State :", set + ".State", Recalls, Words},
                   {"Phone 1:", set + ".Phone1"},
                   {"Phone 2:", set + ".Phone2"},
                   {"Fax :", set + ".Fax"}}};
}

// Cellular, e-mail and pager belong to the office address, the same row that the first block of
// the Address page edits. That is why they carry the alias "Office" among the personal data.
Page General()
{
    // The condition on the names asks for a Client row, which a prospect does not have. FollowName
    // looks for him once the name is entered.
    return {"General",
            {{"Name :", "Name", OwnName, Namesakes, Words, Names{PeopleWho("m.MemberInternalNo in (select MemberInternalNo from Client)")}},
             {"Family :", "FamilyInternalNo", ChooseFamily(), Link, Required},
             {"Salutation :", "Salutation", Recalls},
             {"Print Name :", "PrintName"},
             {"Birth Date :", "BirthDate", Required},
             {" Actual Birth Date :", "ActualBirthDate"},
             {"Gender :", "Sex", codes::sexes, Required},
             {"Married :", "Client.Married", yesNo},
             {"Wedding Date :", "Client.WeddingAnniversary", If{isMarried}},
             {"Relation With Head:", "Client.Relation", Recalls, Translated},
             {"", ""},
             {"Cellular :", "Office.Cellular"},
             {"e-mail :", "Office.Email"},
             {"Pager :", "Office.Pager"},
             {"Communicate At :", "Client.CommunicateAt", codes::letterAddresses},
             {"PAN No. :", "Client.IncomeTaxNo"},
             {"Aadhar No :", "Client.AadharNo"},
             {"Age Proof :", "Client.AgeProof", codes::ageProofs},
             {"Birth Place :", "Client.BirthPlace", Words},
             {"Education :", "Client.Education"},
             {"Employer Kind :", "Client.EmploymentType", codes::occupations},
             {"Empl.Name:", "Client.NameOfEmployer"},
             {"Nature of Duty :", "Client.NatureOfDuty"},
             {"Annual Income :", "AnnualIncome"},
             {"Service Tax Applicable", "Client.IsServiceTaxApplicable"}}};
}

// The lines of the family history are not typed in: CompleteMember adds the parents, the counts
// add and remove brothers, sisters and children, and Married does so for the spouse. The rules
// find these lines again by the text of Relationship, so it has to stay read-only. A "Brother 1"
// renamed by hand would no longer be counted, and another would be added beside it.
Page History()
{
    return {"Family History",
            {{"No Of Brothers :", "Client.Brother"},
             {"No Of Sisters :", "Client.Sister"},
             {"No of Children :", "Client.Children", If{isMarried}},
             {"Age On Date :", "Client.RelativeAgeAsOnDate"},
             {"", "FamilyHistory", Ticks,
              Fields{{"Relationship", "Relationship", Translated, ReadOnly},
                     {"Age", "Age", noZero},
                     {"State Of Health", "HealthStage", Recalls},
                     {"Death Year", "DeathYear", noZero},
                     {"Death Age", "DeathAge", noZero},
                     {"Duration of illness", "IllnessDuration"},
                     {"Cause of Death", "DeathCause"}}},
             {"Father Name : ", "Client.Father", Words},
             {"ID Mark :", "Client.IdMark"},
             {"Height :", "Client.Height"},
             {"Weight :", "Client.Weight"},
             {"Chest :", "Client.Chest"},
             {"Abdomen :", "Client.Abdomen"},
             {"Teeth :", "Client.Teeth"},
             {"Denture :", "Client.Denture"},
             {"Left Eye No:", "Client.SpectacleNoL"},
             {"Right Eye No.:", "Client.SpectacleNoR"},
             {"Blood Group :", "Client.BloodGroup"},
             {"B. P. :", "Client.BP"}}};
}

// A line needs its bank name, which the check on ClientBankDetail in Member() enforces.
// FollowAccounts looks after the ticks under Default: ticking a second account unticks the first.
Page Bank()
{
    return {"Bank Details",
            {{"", "ClientBankDetail",
              Fields{{"Bank Name", "BankName", Recalls, Words},
                     {"Branch Address", "BranchAddress", Recalls, Words},
                     {"Account No", "AccountNo"},
                     {"Account Type", "AccountType", codes::bankAccounts},
                     {"IFSC Code", "IFSCCode"},
                     {"Default", "IsDefault"}}},
             {"Remark :", "Remark", Memo}}};
}

void MoveMembersToFamily(Database& db, int family, const QVariantList& members)
{
    // With 0 no family was chosen. The save then changes nothing, instead of taking the members
    // out of the families they have.
    if (!family) return;
    RecordSet moved(db, "select MemberInternalNo, FamilyInternalNo from Member where MemberInternalNo in (:members)", "Member");
    moved.Open({{"members", members}});
    // A Row refers to its record in `moved`, so assigning through a const Row still changes that
    // record.
    for (const Row& member : moved.Rows()) member["FamilyInternalNo"] = family;
    // One transaction for all of them: if one member cannot be saved, none has moved.
    db.ApplyUpdatesInTransaction({&moved});
}

void ChangeFamily(const ChosenRows& chosen, Screens& screens)
{
    // The keys are copied into the save function below, so that it does not depend on `chosen`,
    // which belongs to this call.
    const QVariantList members = KeysOf(chosen.rows, "MemberInternalNo");
    const QString who = members.size() == 1 ? chosen.rows[0].Text("Name") : chosen.HowMany();    // The ticked one may be out of sight.
    // The dialog declares no tables, so its row just holds the two fields, and storing is up to
    // `save`. The `chosen` inside that function is the row of the dialog and hides the ticked rows
    // of the same name.
    screens.Fill(
        {.name = "SelectFamily",
         .caption = "Family",
         .save = [members](Row chosen) { MoveMembersToFamily(chosen.In().Base(), chosen.Int("FamilyInternalNo"), members); },
         .pages = {{"", {{"Member :", "who", ReadOnly, Start{who}, Wide}, {"Family :", "FamilyInternalNo", nobody, ChooseFamily(), Wide}}}}});
}
}

// Pages, rules and checks all go by the aliases given here. Office and Permanent are two rows of
// Address, each found through its own key column in Member. Whoever renames one must also change
// it in the pages, in MemberRules() and in TakeFromProspect, where it is plain text that the
// compiler does not check.
Entity Member()
{
    // The register lists people with a Client row, so a prospect appears once he has become a
    // client. The aliases c, f, Office and Letter in the statement come from JoinAddresses().
    // Sorting ends with the key, which keeps namesakes of one family in a steady order. Change
    // Family takes all ticked rows through `pressAll`, while the other two captioned buttons use
    // `press`.
    return {
        .name = "Member",
        .caption = "Family Member",
        .tables = {{"Member"},
                   {.name = "Address", .match = ByAll, .via = "OfficeAddressInternalNo", .as = "Office"},
                   {.name = "Address", .match = ByAll, .via = "PermanentAddressInternalNo", .as = "Permanent"},
                   {.name = "Client", .always = true},
                   {.name = "ClientBankDetail", .check = [](Row bank) { Refuse(!bank.Has("BankName"), "Bank Name must be entered", "BankName"); }},
                   {.name = "FamilyHistory", .always = true}},
        .check = CheckMember,
        .complete = CompleteMember,
        .rules = MemberRules(),
        .remove = RemoveAsked([](Database& db, const QVariant& key) { return LostWithMember(db, key, "Family Member"); }, ledger::spdMember),
        .pages = {General(),
                  History(),
                  {"Address", {AddressBlock("Office Address :", "Office"), AddressBlock("Permanent Address :", "Permanent")}},
                  Bank()},
        .list = {
            .caption = "Family Member Register",
            .sql = "select m.MemberInternalNo, m.Name, m.Sex, f.Name as FamilyName, m.BirthDate, m.AnnualIncome, c.AadharNo, "
                   "Office.Cellular, Office.Email, " +
                   ChosenPhones() +
                   ", Letter.Add1, Letter.Add2, Letter.Add3, Letter.City, Letter.Zip, "
                   "(select count(*) from MemberAttachment x where x.MemberInternalNo = m.MemberInternalNo) as DocumentAttached from Member m" +
                   JoinAddresses() + "where c.MemberInternalNo is not null and m.Name like :sprmName order by m.Name, f.Name, m.MemberInternalNo",
            .columns = {DocumentAttached(DocumentsOf::Member, "MemberInternalNo"),
                        {"Name", "Name", Count},
                        {"Sex", "Sex", codes::sexes},
                        {"Family Name", "FamilyName"},
                        {"Birth Date", "BirthDate"},
                        {"Cellular", "Cellular"},
                        {"Phone1", "Phone1"},
                        {"Phone2", "Phone2"},
                        {"Address1", "Add1"},
                        {"Address2", "Add2"},
                        {"Address3", "Add3"},
                        {"City", "City"},
                        {"Zip", "Zip"},
                        {"Email", "Email"},
                        {"Annual Income", "AnnualIncome"},
                        {"Aadhar", "AadharNo", Hidden}},
            .buttons = {
                AttachDocument(DocumentsOf::Member, "MemberInternalNo"),
                {.caption = "T&ransfer", .press = TransferMember, .icon = "move"},
                {.caption = "&Swap First,Last Name", .press = SwapNames, .icon = "swap", .always = true},
                {.caption = "&Change Family", .icon = "family", .pressAll = ChangeFamily, .unticked = "Select family member(s) to change family"}}}};
}
