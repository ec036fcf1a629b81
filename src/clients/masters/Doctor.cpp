/*
 * Describes the doctor record, which has two addresses, one for the office and one for the
 * residence, both rows of the same Address table. Each has its own alias and its own link column
 * in Doctor, and PlaceFields builds the page for either alias. The register shows the office
 * address only and carries the button that opens the import screen.
 */
#include "clients/Address.h"
#include "clients/Masters.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "platform/entity/Screens.h"

using namespace entity;

namespace {
// One layout serves both address pages. For "Office" it gives "Office.Phone1", with a dot, a field
// of the address row, but "OfficeTiming", without one, a field of the doctor.
Fields PlaceFields(const QString& place)
{
    return {PostalFields(place),
            {"Phone1 :", place + ".Phone1"},
            {"Phone2:", place + ".Phone2"},
            {"Fax :", place + ".Fax"},
            {"Timing :", place + "Timing", Recalls}};
}

List DoctorRegister()
{
    // The join goes by the office link, so City or Phone1 in the list is never that of the
    // residence. Being a left join, it keeps doctors without an office address.
    return {.title = "Doctor Name",
            .all = "Doctors",
            .sql = "select d.*, Add1, Add2, Add3, City, District, State, Phone1, Phone2 from Doctor d "
                   "left join Address on AddressInternalNo = d.OfficeAddressInternalNo where d.Name like :sprmName order by d.Name",
            .columns = {{"Name", "Name"},
                        {"Sex", "Sex", codes::sexes},
                        {"Limit", "Limit", Format{"#,0"}},
                        {"Specialist In", "SpecialistOf"},
                        {"Mobile", "Mobile"},
                        {"Email", "Email"},
                        {"Address1", "Add1"},
                        {"Address2", "Add2"},
                        {"Address3", "Add3"},
                        {"City", "City"},
                        {"District", "District"},
                        {"State", "State"},
                        {"Office Phone1", "Phone1"},
                        {"Office Phone2", "Phone2"},
                        {"Office Timing", "OfficeTiming"}},
            .buttons = {{"&Import", [](Row, Screens& screens) { screens.Show("DoctorImport"); }, "update", true}}};
}
}

Entity Doctor()
{
    // The aliases "Residence" and "Office" are relied on by the rules, by PlaceFields and by the
    // names that the import in DoctorList.cpp puts together, such as "Office.City". Renaming one
    // means renaming it in all these places.
    return {.name = "Doctor",
            .caption = "Doctor Register",
            .tables = {{.name = "Address", .match = ByAll, .via = "ResidenceAddressInternalNo", .as = "Residence"},
                       {.name = "Address", .match = ByAll, .via = "OfficeAddressInternalNo", .as = "Office"},
                       {"Doctor"}},
            .rules = {Pins("Office"), Pins("Residence")},
            .remove = ledger::Delete{"Doctor"},
            .pages = {{"Main",
                       {{"Name :", "Name", OwnName, Namesakes, Words},
                        {"Sex :", "Sex", codes::sexes},
                        {"Specialist Of :", "SpecialistOf", Recalls},
                        {"Qualify :", "Qualification", Recalls},
                        {"Limit :", "Limit", Format{"#,0"}},
                        {"Mobile :", "Mobile"},
                        {"Pager :", "Pager"},
                        {"e-mail :", "Email"},
                        {"Appt. Dt. :", "DOA"},
                        {"Retire Dt. :", "DOR"}}},
                      {"Clinic/Hospital", PlaceFields("Office")},
                      {"Residence", PlaceFields("Residence")}},
            .list = DoctorRegister()};
}
