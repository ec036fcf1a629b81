/*
 * Checks what becomes of the records around a member or a family when it is merged into another
 * one, and when a name, a family or a mobile number is corrected. The tests put rows straight into
 * the tables, call spuPolicyProposalHolder or spTransferFamily or make a correction with Change,
 * and read the outcome back as text through RowsOf or as a number through Count. Both ledger
 * functions take the old key, the new key and whether the old record is deleted. That last flag
 * decides much: with it what the old record knows has to pass over, without it the old record
 * keeps its own.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "support/Cells.h"

class Members : public LedgerTest {
protected:
    int Member(const char* name, Values more = {})
    {
        // The key is taken here because the caller needs it to link further rows. Name and
        // PrintName start out equal, which matters to tests that later change one of them.
        const int key = db->GetNextId("Member");
        Put(*db, "Member", Or(more, {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"BirthDate", D("1.1.1980")}}));
        return key;
    }
    int Count(const QString& table, const QString& where = "1 = 1") { return db->Int("select count(*) from " + table + " where " + where); }
};
BOTH_ENGINES(Members);

TEST_P(Members, EverythingGoesToAnotherMember)
{
    // Member 1 is in the database from the start, so the numbering is moved on to keep new keys
    // clear of it.
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const int from = Member("Asha R."), to = Member("Asha Rao"), child = Member("Ravi Rao");
    Put(*db, "Client", {{"MemberInternalNo", from}, {"EmploymentType", "PRO"}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", to}});
    const int own = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"HolderInternalNo", from}, {"ProposerInternalNo", to}});
    // The two records of one person are both insured under this policy. After the merge one row
    // must be left for her beside the child's, hence 2 below.
    for (const int member : {from, to, child})
        Put(*db, "PolicyProposalHolder", {{"PolicyPropInternalNo", own}, {"PolicyProposalHolderInternalNo", member}, {"HolderInternalNo", member}});
    Put(*db, "PlannerMember", {{"PlannerInternalNo", 5}, {"PlannerMemberInternalNo", 1}, {"MemberInternalNo", from}});
    Put(*db, "FamilyHistory", {{"FamilyHistoryInternalNo", 1}, {"MemberInternalNo", from}});

    ledger::spuPolicyProposalHolder(*db, from, to, true);
    EXPECT_EQ(db->Int("select HolderInternalNo from PolicyProposal"), to);
    EXPECT_EQ(Count("PolicyProposalHolder"), 2);
    EXPECT_EQ(db->Int("select MemberInternalNo from PlannerMember"), to);
    EXPECT_EQ(Count("Member", "MemberInternalNo > 1"), 2);
    // This history row holds nothing but its keys and goes with the old record. Rows that tell a
    // relationship and an age move over, as a later test shows.
    EXPECT_EQ(Count("FamilyHistory"), 0);
    EXPECT_EQ(Count("ProspectiveClient"), 0);    // he is a client now, with his addresses
    EXPECT_EQ(db->Int("select MemberInternalNo from Client"), to);
    // The client was put in without an address. The rows are counted by key, so 2 means that the
    // office and the permanent address are there and are not one shared row.
    EXPECT_EQ(Count("Address", "AddressInternalNo in (select OfficeAddressInternalNo from Client) or AddressInternalNo in (select "
                               "PermanentAddressInternalNo from Client)"),
              2);
}

// A policy was entered for the wrong one of two twins.
TEST_P(Members, WhoStaysInTheBookStaysInsuredAndNominee)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const auto ofFamily = [&](const char* name) { return Member(name, {{"FamilyInternalNo", 7}}); };
    const int father = ofFamily("Anil Rao"), ram = ofFamily("Ram Rao"), shyam = ofFamily("Shyam Rao");
    const int health = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"),
                              {{"HolderInternalNo", father}, {"ProposerInternalNo", father}, {"PlanInternalNo", 904}, {"Nominee", "Ram Rao"}}),
              wrong = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"HolderInternalNo", ram}, {"ProposerInternalNo", ram}});
    for (const int life : {father, ram, shyam})
        Put(*db, "PolicyProposalHolder",
            {{"PolicyPropInternalNo", health},
             {"PolicyProposalHolderInternalNo", life},
             {"HolderInternalNo", life},
             {"Relationship", life == father ? "P" : "C"}});
    // Ram stays, so his policy moves to Shyam but the health policy must not. Both are insured
    // there, and taking Ram for Shyam would leave two lives out of three and a nominee of the
    // wrong name.
    ledger::spuPolicyProposalHolder(*db, ram, shyam, false);
    EXPECT_EQ(RowsOf(*db, "select HolderInternalNo from PolicyProposalHolder order by 1"),
              QStringList({QString::number(father), QString::number(ram), QString::number(shyam)}));
    EXPECT_EQ(db->Value("select Nominee from PolicyProposal where PolicyPropInternalNo = :key", {{"key", health}}), "Ram Rao");
    EXPECT_EQ(db->Int("select HolderInternalNo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", wrong}}), shyam);
}

TEST_P(Members, AFamilyKeepsItsHeadWhicheverRecordStays)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const int from = Member("Ravi R."), to = Member("Ravi Rao");
    // In planner 5 the old record is the head, in planner 6 the one that stays. Both families have
    // two rows before the merge and one after it.
    for (const auto& [planner, head, other] : {std::tuple(5, from, to), {6, to, from}}) {
        Put(*db, "PlannerMember",
            {{"PlannerInternalNo", planner}, {"PlannerMemberInternalNo", 1}, {"MemberInternalNo", head}, {"Relationship", "H"}});
        Put(*db, "PlannerMember",
            {{"PlannerInternalNo", planner}, {"PlannerMemberInternalNo", 2}, {"MemberInternalNo", other}, {"Relationship", "O"}});
    }
    ledger::spuPolicyProposalHolder(*db, from, to, true);
    // In planner 5 the row that stays by its member has the relationship O. Dropping the old row
    // alone would leave the family without a head, so H has to pass over.
    const QString row = QString("|%1|H").arg(to);
    EXPECT_EQ(RowsOf(*db, "select PlannerInternalNo, MemberInternalNo, Relationship from PlannerMember order by 1"),
              QStringList({'5' + row, '6' + row}));
}

TEST_P(Members, WhatOnlyTheFormerRecordTellsStays)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    // The office address 63 of the record that stays is empty, while its permanent address 64 has
    // a city and a number but no road. That difference decides below what may be filled in.
    for (const auto& [key, road, city, mobile] :
         {std::tuple(61, "12 Station Road", "Satana", "5767"), {62, "Plot 9", "Satana", "5767"}, {63, "", "", ""}, {64, "", "Pune", "5822"}})
        Put(*db, "Address", {{"AddressInternalNo", key}, {"Add1", road}, {"City", city}, {"Cellular", mobile}});
    // The list own is taken by value, as the member's key is added to it. Family 7 gives the
    // member a relationship, family 8 leaves it blank.
    const auto client = [&](const char* name, int family, Values own) {
        const int key = Member(name, {{"FamilyInternalNo", family}, {"Relationship", family == 7 ? "C" : ""}});
        own.push_back({"MemberInternalNo", key});
        Put(*db, "Client", own);
        return key;
    };
    const int from = client("Asha R.", 7,
                            {{"OfficeAddressInternalNo", 61},
                             {"PermanentAddressInternalNo", 62},
                             {"IncomeTaxNo", "ABCPR1234F"},
                             {"Relation", "Daughter"},
                             {"Married", true},
                             {"Sister", 1},
                             {"RelativeAgeAsOnDate", D("1.1.2020")},
                             {"WeddingAnniversary", D("3.2.2005")},
                             {"IsServiceTaxApplicable", true}}),
              to = client("Asha Rao", 8,
                          {{"OfficeAddressInternalNo", 63},
                           {"PermanentAddressInternalNo", 64},
                           {"BloodGroup", "B+"},
                           {"WeddingAnniversary", D("4.2.2005")},
                           {"IsServiceTaxApplicable", false}});
    // Account 302 is known to both records, 301 to the old one alone. The old record's default is
    // 301 and the other's is 302.
    for (const auto& [key, member, account] : {std::tuple(1, from, "301"), {2, from, "302"}, {3, to, "302"}})
        Put(*db, "ClientBankDetail",
            {{"MemberInternalNo", member}, {"ClientBankDetailInternalNo", key}, {"AccountNo", account}, {"IsDefault", key != 2}});
    const auto relative = [&](int key, int member, const char* who, int age) {
        Put(*db, "FamilyHistory", {{"FamilyHistoryInternalNo", key}, {"MemberInternalNo", member}, {"Relationship", who}, {"Age", age}});
    };
    relative(1, from, "Father", 71);
    relative(2, from, "Sister 1", 38);
    // An age of 0 tells nothing, so this history counts as blank and gives way to that of the old
    // record.
    relative(3, to, "Father", 0);

    ledger::spuPolicyProposalHolder(*db, from, to, true);
    const QString history =
        "select Relationship, Age, Sister, RelativeAgeAsOnDate from FamilyHistory join Client using (MemberInternalNo) order by 1";
    EXPECT_EQ(RowsOf(*db, history), QStringList({"Father|71|1|2020-01-01", "Sister 1|38|1|2020-01-01"}));
    // Blank columns are filled from the old record, but what the new one tells stands: the
    // anniversary of 4.2.2005 and also the service tax, where false is an answer and not a gap.
    // The empty office address takes over road, city and number together. The permanent one keeps
    // Pune without a road, as Plot 9 lies in Satana.
    EXPECT_EQ(RowsOf(*db, "select c.IncomeTaxNo, BloodGroup, Married, WeddingAnniversary, IsServiceTaxApplicable, o.Add1, o.City, o.Cellular, "
                          "p.Add1, p.City, p.Cellular from Client c join Address o on o.AddressInternalNo = OfficeAddressInternalNo "
                          "join Address p on p.AddressInternalNo = PermanentAddressInternalNo"),
              QStringList("ABCPR1234F|B+|1|2005-02-04|0|12 Station Road|Satana|5767||Pune|5822"));
    EXPECT_EQ(Count("Client", "Relation <> ''") + Count("Member", "Relationship <> ''"), 0) << "She is nobody's daughter in the other family.";
    // Account 301 comes over without its default mark, since 302 already is the default and two
    // would leave it open which one is meant. The 302 of the old record is not added a second
    // time.
    EXPECT_EQ(RowsOf(*db, "select AccountNo, IsDefault from ClientBankDetail order by AccountNo"), QStringList({"301|0", "302|1"}));
    // Two of the four addresses are gone, so the merge leaves none behind that no client uses.
    EXPECT_EQ(Count("Address", "AddressInternalNo between 61 and 64"), 2);

    // By now the record that stays has a history with ages. Another one with a father of 70 and
    // two sisters must be left out as a whole, or the number of sisters and the ages would come
    // from different records.
    const int again = client("A. Rao", 8, {{"Sister", 2}});
    relative(4, again, "Father", 70);
    ledger::spuPolicyProposalHolder(*db, again, to, true);
    EXPECT_EQ(RowsOf(*db, history).front(), "Father|71|1|2020-01-01") << "Two histories don't mix.";
}

TEST_P(Members, ACorrectedNameStandsWhereSheIsKnownByIt)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const int wife = Member("Asha R.", {{"FamilyInternalNo", 7}});
    // Both families have a holder of the same name and name an Asha R. for the tax benefit. The
    // one of family 7 is the wife, the one of family 8 a stranger.
    for (const int family : {7, 8})
        Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"),
               {{"HolderInternalNo", Member("Ravi Rao", {{"FamilyInternalNo", family}})}, {"TaxBenefitTo", "Asha R."}});
    const int moved =
        Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"),
               {{"HolderInternalNo", Member("Anil Rao", {{"FamilyInternalNo", 9}})}, {"ProposerInternalNo", wife}, {"TaxBenefitTo", "Asha R."}});
    // The next key after the wife's belongs to the Ravi Rao of family 7, who was entered right
    // after her. A member entered between the two would break this link.
    Put(*db, "Proposal", {{"ProposalInternalNo", 1}, {"HolderInternalNo", wife + 1}, {"Nominee", "Asha R."}});
    Change("Member", wife, {{"Name", "Asha Rao"}});
    // The holder is of family 9, so the family can't tell that she is meant. The link is that she
    // is the proposer of this policy.
    EXPECT_EQ(db->Value("select TaxBenefitTo from PolicyProposal where PolicyPropInternalNo = :key", {{"key", moved}}), "Asha Rao")
        << "her son, who has a family of his own";
    EXPECT_EQ(RowsOf(*db, "select Nominee from Proposal"), QStringList("Asha Rao"));
    // With this policy out of the way the counts below speak of the two from the loop: one
    // renamed, one left alone.
    db->Run("delete from PolicyProposal where PolicyPropInternalNo = :key", {{"key", moved}});
    EXPECT_EQ(Count("PolicyProposal", "TaxBenefitTo = 'Asha Rao'"), 1);
    EXPECT_EQ(Count("PolicyProposal", "TaxBenefitTo = 'Asha R.'"), 1) << "a namesake of another family";
    // A merge is a change of name too: the policy of family 7 now has to name the record that
    // stays.
    ledger::spuPolicyProposalHolder(*db, wife, Member("A. Rao", {{"FamilyInternalNo", 7}}), true);
    EXPECT_EQ(Count("PolicyProposal", "TaxBenefitTo = 'A. Rao'"), 1);
}

// Two of a family may have one name. Only a policy's own holder or proposer is sure to be the one who has its tax benefit.
TEST_P(Members, ACorrectedNameIsTakenForNobodyElses)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const auto ofFamily = [&](const char* name) { return Member(name, {{"FamilyInternalNo", 7}}); };
    // Wife and daughter share name and family on purpose. The twin has no family, so nothing but
    // the transfer links him to these policies.
    const int husband = ofFamily("Ravi Rao"), wife = ofFamily("Asha Rao"), daughter = ofFamily("Asha Rao"), twin = Member("Anil Rao");
    for (const auto& [holder, nominee] : {std::pair(husband, "Asha Rao"), {wife, "Ravi Rao"}})
        Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"),
               {{"HolderInternalNo", holder}, {"ProposerInternalNo", husband}, {"Nominee", nominee}, {"TaxBenefitTo", "Ravi Rao"}});
    Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"HolderInternalNo", wife}, {"Nominee", "Asha Rao"}, {"TaxBenefitTo", "Asha Rao"}});
    const auto named = [&] { return RowsOf(*db, "select Nominee, TaxBenefitTo from PolicyProposal order by PolicyPropInternalNo").join(", "); };
    Change("Member", daughter, {{"Name", "Asha Shah"}});
    // The name could mean the mother or the daughter, so correcting the daughter changes no
    // policy. The tax benefit of the third is the mother's, who holds it.
    EXPECT_EQ(named(), "Asha Rao|Ravi Rao, Ravi Rao|Ravi Rao, Asha Rao|Asha Rao");
    Change("Member", daughter, {{"Name", "Asha Rao"}});
    Change("Member", wife, {{"Name", "A. Rao"}});
    // In the third policy the tax benefit follows the wife because she is its holder. The nominee
    // keeps the old name: it may be the daughter, and so it may be in the first policy.
    EXPECT_EQ(named(), "Asha Rao|Ravi Rao, Ravi Rao|Ravi Rao, Asha Rao|A. Rao");
    ledger::spuPolicyProposalHolder(*db, husband, twin, false);
    // The twin takes over as holder of the first policy and as proposer of the first two, and the
    // tax benefit follows him there. The nominee of the second is still the husband, who keeps his
    // record.
    EXPECT_EQ(named(), "Asha Rao|Anil Rao, Ravi Rao|Anil Rao, Asha Rao|A. Rao") << "He pays for her, but isn't her husband.";
}

TEST_P(Members, HerParentsPoliciesNameAMarriedDaughterAsSheIsCalledNow)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    for (const int family : {7, 8, 9, 10}) Put(*db, "Family", {{"FamilyInternalNo", family}});
    const int daughter = Member("Asha Rao", {{"FamilyInternalNo", 7}}), again = Member("A. Shah", {{"FamilyInternalNo", 8}});
    for (const int family : {7, 9})
        Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"),
               {{"HolderInternalNo", Member("Ravi", {{"FamilyInternalNo", family}})}, {"Nominee", "Asha Rao"}});
    const auto nominees = [&] { return RowsOf(*db, "select Nominee from PolicyProposal order by PolicyPropInternalNo").join(", "); };
    // She moves twice, from 7 to 10 and on to 8. The family she came from must still be known
    // after the second move, or the policy of family 7 would miss the new name.
    for (const int home : {10, 8}) Change("Member", daughter, {{"FamilyInternalNo", home}});
    Change("Member", daughter, {{"Name", "Asha Shah"}});
    // The first policy is held in family 7, where she was born. The other belongs to family 9,
    // which she was never in, so its Asha Rao is somebody else.
    EXPECT_EQ(nominees(), "Asha Shah, Asha Rao");
    Change("Member", daughter, {{"FamilyInternalNo", 7}, {"Name", "Asha Rao"}});
    // Family and name change in one step here, as when a marriage is entered at once. The old name
    // must then be looked for in the family she leaves, not in the one she joins.
    Change("Member", daughter, {{"FamilyInternalNo", 8}, {"Name", "Asha Shaha"}});
    EXPECT_EQ(nominees(), "Asha Shaha, Asha Rao");
    Change("Member", daughter, {{"FamilyInternalNo", 7}, {"Name", "Asha Rao"}});
    EXPECT_EQ(nominees(), "Asha Rao, Asha Rao");
    // Back in her first family she needs no note of where she came from, and one left behind would
    // tie her to policies by mistake.
    EXPECT_EQ(Count("Member", "MovedFrom is not null"), 0);
    // The record that goes is of family 7 and the one that stays is of family 8. The later
    // correction reaches the policy of family 7 just if the merge has kept that tie.
    ledger::spuPolicyProposalHolder(*db, daughter, again, true);
    Change("Member", again, {{"Name", "Asha Shah"}});
    EXPECT_EQ(nominees(), "Asha Shah, Asha Rao") << "She had a record in both families.";
}

TEST_P(Members, AFamilyGoesOnBeingCalledAfterHimWhoseNameIsPutRight)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    for (const auto& [key, name] : {std::pair(7, "Rao Ravi"), {8, "Rao Asha"}, {9, "Rao and Sons"}})
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name}, {"ContactPerson", name}, {"AddressInternalNo", 1}});
    const int head = Member("Rao Ravi", {{"FamilyInternalNo", 7}}), mother = Member("Rao Asha", {{"FamilyInternalNo", 8}}),
              partner = Member("Rao Anil", {{"FamilyInternalNo", 9}});
    // A second Rao Asha in family 8 has the name the family is called by. It isn't certain then
    // that the family is called after the mother.
    Member("Rao Asha", {{"FamilyInternalNo", 8}});
    // Each name of the family follows its own counterpart: PrintName becomes Shri Ravi Rao as on
    // the member, while Name and ContactPerson take the plain name.
    Change("Member", head, {{"Name", "Ravi Rao"}, {"PrintName", "Shri Ravi Rao"}});
    Change("Member", mother, {{"Name", "Asha Rao"}});
    Change("Member", partner, {{"Name", "Anil Rao"}});
    const auto nameOf = [&](int family) {
        return db->Value("select Name || ', ' || PrintName || ', ' || ContactPerson from Family where FamilyInternalNo = :key", {{"key", family}});
    };
    EXPECT_EQ(nameOf(7), "Ravi Rao, Shri Ravi Rao, Ravi Rao");
    // Name stays as it is, so a change of PrintName alone has to reach the family as well.
    Change("Member", head, {{"Salutation", "Dr."}, {"PrintName", "Dr. Ravi Rao"}});
    EXPECT_EQ(nameOf(7), "Ravi Rao, Dr. Ravi Rao, Ravi Rao") << "as letters address him";
    EXPECT_EQ(nameOf(8), "Rao Asha, Rao Asha, Rao Asha") << "her daughter is still called so";
    EXPECT_EQ(nameOf(9), "Rao and Sons, Rao and Sons, Rao and Sons");
    ledger::spuPolicyProposalHolder(*db, head, Member("Ravindra Rao", {{"FamilyInternalNo", 7}}), true);
    EXPECT_EQ(nameOf(7), "Ravindra Rao, Ravindra Rao, Ravindra Rao");

    // The (2) tells namesakes apart in Name, while PrintName and ContactPerson go without it. The
    // contact must be recognised and renamed even though it differs from the member's Name.
    Put(*db, "Family", {{"FamilyInternalNo", 10}, {"Name", "Rao Anil(2)"}, {"PrintName", "Rao Anil"}, {"ContactPerson", "Rao Anil"}});
    const int namesake = Member("Rao Anil(2)", {{"FamilyInternalNo", 10}, {"PrintName", "Rao Anil"}});
    Change("Member", namesake, {{"Name", "Anil Rao(2)"}, {"PrintName", "Anil Rao"}});
    EXPECT_EQ(nameOf(10), "Anil Rao(2), Anil Rao, Anil Rao");
}

TEST_P(Members, AWaitingMessageGoesToTheNumberThatWasPutRight)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    // One number is stored with a space and the queue holds numbers with 91 in front, so 98220
    // 12345 and 919822012345 have to be recognised as the same.
    for (const int key : {71, 72}) Put(*db, "Address", {{"AddressInternalNo", key}, {"Cellular", key == 71 ? "98220 12345" : "9822054321"}});
    Put(*db, "Family", {{"FamilyInternalNo", 7}, {"Name", "Rao"}, {"PrintName", "Rao"}, {"AddressInternalNo", 72}});
    const int client = Member("Asha Rao", {{"FamilyInternalNo", 7}}), other = Member("Ravi Rao"), prospect = Member("Anil Rao");
    Put(*db, "Client", {{"MemberInternalNo", client}, {"OfficeAddressInternalNo", 71}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", prospect}, {"Cellular", "9822012345"}});
    // The seven messages differ in one respect or another: whose they are, which number they go to
    // and whether they were sent. SentID and SentOn stay null unless a case sets them.
    const auto queue = [&](int key, const char* number, Values more) {
        Put(*db, "SMSQueue", Or(more, {{"SMSID", key}, {"MobileNo", number}, {"Name", "A"}, {"Message", "Your premium is due"}}));
    };
    queue(1, "919822012345", {{"MemberInternalNo", client}});
    queue(2, "919822012345", {{"MemberInternalNo", client}, {"SentOn", D("1.1.2024")}});
    queue(3, "919822099999", {{"MemberInternalNo", client}});    // typed for this message
    queue(4, "919822012345", {{"MemberInternalNo", other}});
    queue(5, "919822012345", {{"MemberInternalNo", prospect}});
    queue(6, "919822054321", {{"FamilyInternalNo", 7}});
    queue(7, "919822012345", {{"MemberInternalNo", client}, {"SentID", 1}});    // It may have been sent.
    // The common beginning is cut off, so 919822012345 reads as 12345 in the lists below.
    const auto numbers = [&] { return RowsOf(*db, "select MobileNo from SMSQueue order by SMSID").join(' ').remove("9198220"); };
    Change("Address", 71, {{"Cellular", "9822011111"}});
    // Messages 1 and 7 follow the client's new number. The sent one, the one to a number typed by
    // hand and those of other readers keep theirs, even where the old number is the same.
    EXPECT_EQ(numbers(), "11111 12345 99999 12345 12345 54321 11111");
    Change("ProspectiveClient", prospect, {{"Cellular", "9822022222"}});
    Change("Address", 72, {{"Cellular", "9822033333"}});
    // Message 5 follows the number on the prospect's own record, and message 6 that of the
    // family's address.
    EXPECT_EQ(numbers(), "11111 12345 99999 12345 22222 33333 11111");
    // Without a number there is nowhere to send the waiting message, and it gets the SentID 0.
    // Message 7 keeps its 1, as it may be on its way already.
    Change("Address", 71, {{"Cellular", QVariant()}});
    EXPECT_EQ(RowsOf(*db, "select SMSID from SMSQueue where SentID = 0"), QStringList("1")) << "The number is another's.";
}

TEST_P(Members, AWaitingMessageStaysWithItsReaderWhenHisFamilyHasAnotherNumber)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    for (const int key : {71, 72}) Put(*db, "Address", {{"AddressInternalNo", key}, {"Cellular", "9822012345"}});
    Put(*db, "Family", {{"FamilyInternalNo", 7}, {"Name", "Rao"}, {"PrintName", "Rao"}, {"AddressInternalNo", 72}});
    const int client = Member("Asha Rao", {{"FamilyInternalNo", 7}});
    Put(*db, "Client", {{"MemberInternalNo", client}, {"OfficeAddressInternalNo", 71}});
    Put(*db, "SMSQueue", {{"SMSID", 1}, {"MobileNo", "919822012345"}, {"Name", "A"}, {"MemberInternalNo", client}});
    // The family's number is once replaced and once cleared. The client's own address still has
    // the old number, so her message must neither move nor be marked.
    for (const QVariant& home : {QVariant("9822054321"), QVariant()}) {
        Change("Address", 72, {{"Cellular", home}});
        EXPECT_EQ(RowsOf(*db, "select MobileNo from SMSQueue where SentID is null"), QStringList("919822012345"));
        // Puts the shared number back. Otherwise the second round would clear a number that isn't
        // the message's, and would prove nothing.
        Change("Address", 72, {{"Cellular", "9822012345"}});
    }
    // Now it is her own number that changes, and the message follows although the family's address
    // still has the old one.
    Change("Address", 71, {{"Cellular", "9822011111"}});
    EXPECT_EQ(RowsOf(*db, "select MobileNo from SMSQueue"), QStringList("919822011111"));
}

TEST_P(Members, TwoLivesOfOnePolicyStayTwo)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    const int one = Member("Asha R."), other = Member("Asha Rao"), third = Member("A. Rao");
    const int policy = Policy("Y", D("1.1.2020"), 20, 5'000, D("1.1.2025"), {{"HolderInternalNo", one}, {"JointHolderInternalNo", other}});
    const QString refused = "These members are the two lives of one policy, proposal or quotation. Can't transfer";
    // Merging them in either direction would leave one person as both lives of the policy, whether
    // or not the old record is deleted. A third member may take the place of one life.
    EXPECT_EQ(Refused([&] { ledger::spuPolicyProposalHolder(*db, one, other, false); }), refused);
    EXPECT_EQ(Refused([&] { ledger::spuPolicyProposalHolder(*db, other, one, true); }), refused);
    EXPECT_EQ(Refused([&] { ledger::spuPolicyProposalHolder(*db, other, third, false); }), "done");
    EXPECT_EQ(db->Int("select JointHolderInternalNo from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}), third);
}

TEST_P(Members, AProspectWhoTakesOverStaysInSight)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    // The client has a family and the prospect has none. This decides below who brings the family
    // along.
    const int client = Member("Asha R.", {{"FamilyInternalNo", 7}}), prospect = Member("Asha Rao"), twice = Member("A. Rao");
    Put(*db, "Client", {{"MemberInternalNo", client}});
    // The addresses that a merge creates must not get the key 70, which is given by hand here.
    db->Run("update IdGenerator set Id = 100 where TableName = 'Address'");
    Put(*db, "Address", {{"AddressInternalNo", 70}, {"Add1", "12 Station Road"}, {"City", "Satana"}});
    Put(*db, "ProspectiveClient",
        {{"ProspectiveClientInternalNo", prospect}, {"AddressInternalNo", 70}, {"Cellular", "5767"}, {"WeddingAnniversary", D("3.2.2015")}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", twice}, {"Email", "asha@rao.in"}});

    ledger::spuPolicyProposalHolder(*db, twice, prospect, true);
    // Two prospects become one row, and the email that just the old one had is kept.
    EXPECT_EQ(RowsOf(*db, "select ProspectiveClientInternalNo, Email from ProspectiveClient"),
              QStringList(QString::number(prospect) + "|asha@rao.in"));

    ledger::spuPolicyProposalHolder(*db, client, prospect, true);
    // The prospect takes over the client record and the place in family 7. His number now stands
    // in the office address, and the wedding anniversary makes him married, which the client
    // record didn't say.
    EXPECT_EQ(db->Value("select Cellular from Member m join Client c on c.MemberInternalNo = m.MemberInternalNo "
                        "join Address on AddressInternalNo = OfficeAddressInternalNo where FamilyInternalNo = 7 and Married = 1"),
              "5767");
    // The address of the prospect, number 70 before, serves as the permanent one.
    EXPECT_EQ(db->Value("select Add1 || ', ' || City from Client join Address on AddressInternalNo = PermanentAddressInternalNo"),
              "12 Station Road, Satana");
    EXPECT_EQ(Count("Member", "FamilyInternalNo = 7"), 1) << "nobody else joins the family";

    const int married = Member("Asha Shah", {{"FamilyInternalNo", 8}});
    ledger::spuPolicyProposalHolder(*db, prospect, married, true);
    // The member who stays has a family of her own, so she isn't moved to family 7 with the record
    // she takes over.
    EXPECT_EQ(Count("Client join Member using (MemberInternalNo)", "FamilyInternalNo = 8"), 1) << "who has a family stays there";

    const int again = Member("Asha S.");
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", again}, {"Pager", "311"}});
    ledger::spuPolicyProposalHolder(*db, again, married, true);
    // The pager fills a gap in the address of the client, and the number that is there already
    // stays.
    EXPECT_EQ(RowsOf(*db, "select Cellular, Pager from Client join Address on AddressInternalNo = OfficeAddressInternalNo"), QStringList("5767|311"));
}

// Nobody would find the members of a family that isn't there, nor the policies of such a member.
TEST_P(Members, NothingGoesToARecordThatAnotherDeskHasDeleted)
{
    Put(*db, "Family", {{"FamilyInternalNo", 1}});
    db->Run("update Member set FamilyInternalNo = 1");
    // Family 2 was not entered at all, which looks the same as one deleted at another desk. The
    // old family would be deleted with true, so a refusal must leave it in place.
    EXPECT_EQ(Refused([&] { ledger::spTransferFamily(*db, 1, 2, true); }), "Another user has deleted this family");
    EXPECT_EQ(Count("Family"), 1);
    EXPECT_EQ(Refused([&] { ledger::spuPolicyProposalHolder(*db, 1, 2, true); }), "Another user has deleted this member");
    EXPECT_EQ(Count("Member"), 1);
}

TEST_P(Members, AFamilyGoesToAnother)
{
    for (const int family : {1, 2}) {
        Put(*db, "Address", {{"AddressInternalNo", family}, {"City", family == 1 ? "Satana" : ""}});
        Put(*db, "Family", {{"FamilyInternalNo", family}, {"AddressInternalNo", family}, {"Salutation", family == 1 ? "Mrs." : ""}});
    }
    db->Run("update Member set FamilyInternalNo = 1");
    // A family merged into itself must stay untouched. Handled like another pair, it would be
    // deleted as the old one together with its own data.
    ledger::spTransferFamily(*db, 1, 1, true);
    EXPECT_EQ(Count("Family"), 2);
    // The member and the known city pass over, since family 2 has a blank one. The salutation
    // doesn't, though it is blank there too.
    ledger::spTransferFamily(*db, 1, 2, true);
    EXPECT_EQ(db->Int("select FamilyInternalNo from Member"), 2);
    EXPECT_EQ(Count("Family", "coalesce(Salutation, '') = ''"), 1) << "The other one was called after a lady.";
    EXPECT_EQ(db->Value("select City from Address where AddressInternalNo < 3"), "Satana") << "the only one that is known";
}

// Such as a second one of the same people, so that no letter goes out twice.
TEST_P(Members, ARecordThatIsLeftOutOfTheLettersLeavesTheOtherOneIn)
{
    db->Run("update IdGenerator set Id = 10 where TableName = 'Member'");
    // The round that deletes comes first because it leaves the tables empty. The other way round,
    // the exclusion that stays would turn up in the check of the next round.
    for (const bool deletesOld : {true, false}) {
        const int member = Member("Asha R."), other = Member("Asha Rao");
        for (const int family : {member, other}) Put(*db, "Family", {{"FamilyInternalNo", family}});
        // The two exclusion tables are built alike, so table and column names are put together
        // from the one word.
        for (const QString one : {"Member", "Family"})
            Put(*db, "EmailSMSExclude" + one,
                {{"EmailSMSExclude" + one + "InternalNo", member}, {"EmailSMSInternalNo", 1}, {one + "InternalNo", member}});
        ledger::spuPolicyProposalHolder(*db, member, other, deletesOld);
        ledger::spTransferFamily(*db, member, other, deletesOld);
        // The exclusion goes with a deleted record and stays with one that is kept. It passes to
        // the other record in neither case, or that person would get no letter at all.
        for (const QString one : {"Member", "Family"})
            EXPECT_EQ(RowsOf(*db, "select " + one + "InternalNo from EmailSMSExclude" + one),
                      deletesOld ? QStringList() : QStringList(QString::number(member)));
    }
}

TEST_P(Members, TheNumbersOfTwoFamiliesStayWhileThereIsRoom)
{
    // Each case gives mobile, first and second phone of the old family, then of the one that
    // stays, and what is left. In the second, 0255-1 and 0255 1 are one number, so just 0255-2 is
    // added. In the third there is room for one more, and the mobile comes before 0255-1. In the
    // fourth nothing is free and the old mobile is dropped.
    const std::vector<std::tuple<QStringList, QStringList, QString>> cases{
        {{"5699492001", "", ""}, {"5767", "", ""}, "5767|5699492001|"},
        {{"5699492001", "0255-1", "0255-2"}, {"", "0255 1", ""}, "5699492001|0255 1|0255-2"},
        {{"5699492001", "0255-1", ""}, {"5767", "0255-3", ""}, "5767|0255-3|5699492001"},
        {{"5699492001", "", ""}, {"5767", "0255-1", "0255-2"}, "5767|0255-1|0255-2"},
        {{"98220 12345/54321", "", ""}, {"5767", "", ""}, "5767||"}};    // too long for the other fields
    int key = 10;
    for (const auto& [before, now, left] : cases) {
        for (const QStringList& numbers : {before, now}) {
            // The key goes up before it is used, so after the inner loop key is the family that
            // stays and key - 1 the old one. Family and address share the number.
            Put(*db, "Address", {{"AddressInternalNo", ++key}, {"Cellular", numbers[0]}, {"Phone1", numbers[1]}, {"Phone2", numbers[2]}});
            Put(*db, "Family", {{"FamilyInternalNo", key}, {"AddressInternalNo", key}});
        }
        ledger::spTransferFamily(*db, key - 1, key, true);
        EXPECT_EQ(
            RowsOf(*db, "select Cellular, coalesce(Phone1, ''), coalesce(Phone2, '') from Address where AddressInternalNo = " + QString::number(key)),
            QStringList(left));
    }
}
