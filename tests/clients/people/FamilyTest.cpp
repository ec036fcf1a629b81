#include "clients/Masters.h"
#include "platform/entity/EntityModule.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

class FamilyRecord : public DatabaseTest {
protected:
    EntityModule module{*db, Family()};
    Row family() { return module.Set().Current(); }
};
BOTH_ENGINES(FamilyRecord);

TEST_P(FamilyRecord, ThePrintedNameFollows)
{
    module.FormRefresh();
    family()["Name"] = "Revev";
    EXPECT_EQ(family().Text("PrintName") + '/' + family().Text("ContactPerson"), "Revev/Revev");
    family()["Salutation"] = "Shri";
    EXPECT_EQ(family().Text("PrintName"), "Shri Revev");
    family()["Name"] = "Vivera Revev";
    EXPECT_EQ(family().Text("PrintName") + '/' + family().Text("ContactPerson"), "Shri Vivera Revev/Vivera Revev") << "a slip is put right in all";
    family()["ContactPerson"] = "Zara Revev";
    family()["PrintName"] = "  ";
    EXPECT_EQ(RefusalOf([&] { module.FormSave(); }), "Print Name cannot be blank");
    family()["PrintName"] = "Revev & Sons";
    family()["Name"] = "Revev";
    EXPECT_EQ(family().Text("PrintName") + '/' + family().Text("ContactPerson"), "Revev & Sons/Zara Revev") << "what was typed stays";
    module.FormSave();
    EXPECT_EQ(db->Int("select count(*) from Family join Address on Address.AddressInternalNo = Family.AddressInternalNo where InUse = 1"), 1);
}

TEST_P(FamilyRecord, ACityBringsDistrictAndPins)
{
    int key = 900;
    for (const char* pin : {"422002", "422001"})
        Put(*db, "Address", {{"AddressInternalNo", ++key}, {"City", "Nashik"}, {"District", pin}, {"State", "Maharashtra"}, {"Zip", pin}});
    Put(*db, "Address", {{"AddressInternalNo", ++key}, {"City", "Satana"}, {"Zip", "423301"}});
    Put(*db, "Address", {{"AddressInternalNo", ++key}, {"City", "Satana"}, {"District", "Nashik"}, {"Zip", "423301"}});
    module.FormRefresh();
    const Row address = module.Set("Address").Current();
    address["City"] = "Satana";
    EXPECT_EQ(address.Text("District") + ' ' + address.Text("Zip"), "Nashik 423301");
    address["Zip"] = QVariant();
    address["City"] = "Nashik";
    EXPECT_EQ(address.Text("District") + ' ' + address.Text("Zip"), "422001 ") << "of two pins the user chooses";
    address["Zip"] = "422002";
    address["City"] = "Pune";
    EXPECT_EQ(address.Text("District") + address.Text("State") + address.Text("Zip"), "") << "they were those of Nashik";
    address["Zip"] = "411030";
    address["City"] = "Poona";
    EXPECT_EQ(address.Text("Zip"), "411030");
}
