/*
 * Checks the form for a family: the names that follow from its name, the place data that follow
 * from a city, the deletion with its members, and the address taken over from a prospect. The
 * tests assign values as a user would type them and read the dependent fields straight after,
 * since these change on assignment and not on saving. Known cities come from the addresses stored
 * beforehand. A value that was filled in may be replaced later, while one that the user typed
 * stays.
 */
#include "clients/people/Family.h"
#include "clients/Masters.h"
#include "platform/entity/EntityModule.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class FamilyRecord : public DatabaseTest {
protected:
    EntityModule module{*db, Family()};
    // Fetched anew on each call, since refreshing or showing a record may put another row in its
    // place.
    Row family() { return module.Set().Current(); }
};
BOTH_ENGINES(FamilyRecord);

TEST_P(FamilyRecord, ThePrintedNameFollows)
{
    module.FormRefresh();
    // The number in brackets is left out of the printed name and the contact person. The
    // salutation goes before the printed name only.
    family()["Name"] = "Revev(2)";
    EXPECT_EQ(family().Text("PrintName") + '/' + family().Text("ContactPerson"), "Revev/Revev");
    family()["Salutation"] = "Shri";
    EXPECT_EQ(family().Text("PrintName"), "Shri Revev");
    family()["Name"] = "Vivera Revev";
    EXPECT_EQ(family().Text("PrintName") + '/' + family().Text("ContactPerson"), "Shri Vivera Revev/Vivera Revev") << "a slip is put right in all";
    family()["ContactPerson"] = "Zara Revev";
    // Spaces alone count as blank, and the blank printed name is refused rather than filled in
    // again.
    family()["PrintName"] = "  ";
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Print Name cannot be blank");
    family()["PrintName"] = "Revev & Sons";
    family()["Name"] = "Revev";
    EXPECT_EQ(family().Text("PrintName") + '/' + family().Text("ContactPerson"), "Revev & Sons/Zara Revev") << "what was typed stays";
    module.FormSave();
    // The join finds the family only if an address row was stored with it, though nothing was
    // entered there. InUse was set without the user, too.
    EXPECT_EQ(db->Int("select count(*) from Family join Address on Address.AddressInternalNo = Family.AddressInternalNo where InUse = 1"), 1);
}

TEST_P(FamilyRecord, ItsMembersGoWithItOnlyAfterAQuestion)
{
    Answers answers;
    module.FormRefresh();
    family()["Name"] = "Vijay More";
    module.FormSave();
    for (const auto& [key, name] : {std::pair(71, "Vijay More"), {72, "Usha More"}})
        Put(*db, "Member", {{"MemberInternalNo", key}, {"Name", name}, {"FamilyInternalNo", module.Key()}});
    answers.yes = false;
    // A no ends the deletion with Abort before anything is lost; the same record can then be
    // deleted after a yes.
    EXPECT_THROW(module.FormDelete(), Abort);
    EXPECT_EQ(answers.said, QStringList("The members of this family will be deleted, too: Vijay More, Usha More. Do you want to continue ?"));
    answers.yes = true;
    module.FormDelete();
    EXPECT_EQ(db->Int("select count(*) from Member") + db->Int("select count(*) from Family"), 0);
}

TEST_P(FamilyRecord, NamesakesKeepTheirPlacesInTheRegister)
{
    for (const int key : {71, 72}) Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", "Vijay More"}, {"AddressInternalNo", 1}});
    db->Run("update Family set Rating = 1 where FamilyInternalNo = 71");    // The server now reads it behind the other.
    RecordSet list(*db, module.entity.list.sql);
    list.Open({{"sprmName", "V%"}});
    // The two names are equal, so the key must settle the order; without it the rows would come as
    // the server reads them.
    EXPECT_EQ(list.At(0).Int("FamilyInternalNo"), 71);
}

TEST_P(FamilyRecord, ACityBringsDistrictAndPins)
{
    int key = 900;
    // Each district is named after its pin here, so that the test can tell which of the two
    // addresses a value came from.
    for (const char* pin : {"422002", "422001"})
        Put(*db, "Address", {{"AddressInternalNo", ++key}, {"City", "Nashik"}, {"District", pin}, {"State", "Maharashtra"}, {"Zip", pin}});
    // Satana is stored once without a district and once with Nashik; the form is expected to bring
    // the one that has a district.
    Put(*db, "Address", {{"AddressInternalNo", ++key}, {"City", "Satana"}, {"Zip", "423301"}});
    Put(*db, "Address", {{"AddressInternalNo", ++key}, {"City", "Satana"}, {"District", "Nashik"}, {"Zip", "423301"}});
    module.FormRefresh();
    const Row address = module.Set("Address").Current();
    address["City"] = "Satana";
    EXPECT_EQ(address.Text("District") + ' ' + address.Text("Zip"), "Nashik 423301");
    address["Zip"] = QVariant();
    // Two pins are known for Nashik, so Zip stays empty. The district comes from 422001, although
    // 422002 was stored first.
    address["City"] = "Nashik";
    EXPECT_EQ(address.Text("District") + ' ' + address.Text("Zip"), "422001 ") << "of two pins the user chooses";
    address["Zip"] = "422002";
    EXPECT_EQ(address.Text("District"), "422002") << "two towns may have one name";
    // No stored address is in Pune, so nothing replaces the values that Nashik brought, and they
    // are cleared.
    address["City"] = "Pune";
    EXPECT_EQ(address.Text("District") + address.Text("State") + address.Text("Zip"), "") << "they were those of Nashik";
    address["Zip"] = "411030";
    // Poona is unknown, too, but this pin was typed by the user and did not come with a city, so
    // it stays.
    address["City"] = "Poona";
    EXPECT_EQ(address.Text("Zip"), "411030");

    family()["Name"] = "More";
    address["City"] = "Nasik";
    address["Zip"] = "422003";
    address["State"] = "Maharashtra";
    module.FormSave();
    module.FormShowRecord(module.Key());
    const Row stored = module.Set("Address").Current();
    // The first name is a known city with other pins, the second is unknown. On a new form they
    // would fill in or clear values; in a stored address, pin and state stay as they are.
    for (const char* city : {"Nashik", "Nashik Road"}) {
        stored["City"] = city;
        EXPECT_EQ(stored.Text("Zip") + ' ' + stored.Text("State"), "422003 Maharashtra") << "a name that is put right moves nobody";
    }
}

TEST_P(FamilyRecord, AProspectTakesHisAddressAlongButNotThatOfAnotherFamily)
{
    Put(*db, "Address", {{"AddressInternalNo", 70}, {"Add1", "12 Station Road"}, {"City", "Satana"}, {"Phone1", "5767"}});
    Put(*db, "Member", {{"MemberInternalNo", 77}, {"Name", "Vijay More"}});
    Put(*db, "ProspectiveClient", {{"ProspectiveClientInternalNo", 77}, {"AddressInternalNo", 70}, {"Cellular", "98220 12345"}});
    // The row carries the key alone, so begin must find the prospect's address and mobile number
    // by it.
    RecordSet prospects(*db, "select MemberInternalNo from Member");
    prospects.Open();
    // Two families begin from the same prospect, one after the other, and the second must not
    // share the address row of the first.
    for (const char* name : {"More", "Vijay More"}) {
        module.FormRefresh();
        ChooseFamily().begin(prospects.At(0), module);
        const Row address = module.Set("Address").Current();
        EXPECT_EQ(address.Text("Add1") + ", " + address.Text("City"), "12 Station Road, Satana");
        family()["Name"] = name;
        // Only the second family changes the street. The phone 5767 is expected to go with the old
        // address, while the mobile number stays.
        if (family().Text("Name") == "Vijay More") address["Add1"] = "Plot 9";
        module.FormSave();
    }
    RecordSet stored(
        *db,
        "select Name, Add1, City, Phone1, Cellular from Family as f join Address as a on a.AddressInternalNo = f.AddressInternalNo order by Name");
    stored.Open();
    QStringList homes;
    for (const Row& home : stored.Rows())
        homes << home.Text("Name") + ": " + home.Text("Add1") + ", " + home.Text("City") + ' ' + home.Text("Phone1") + ' ' + home.Text("Cellular");
    // More still lives at 12 Station Road, which shows that the change to Plot 9 didn't reach the
    // first family's address.
    EXPECT_EQ(homes, QStringList({"More: 12 Station Road, Satana 5767 98220 12345", "Vijay More: Plot 9, Satana  98220 12345"}));
}
