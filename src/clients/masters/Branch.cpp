/*
 * Describes the branch record for the entity screens: a branch row, an address row and lines for
 * contact persons, shown together on one page. The address fields are laid out here one by one,
 * because they are mixed with fields of the branch itself. The recheck refuses a branch number
 * that is taken, and removal is handed to ledger::spdBranch.
 */
#include "clients/Address.h"
#include "clients/Masters.h"
#include "ledger/Deletes.h"

using namespace entity;

// Names that begin with "Address." reach the address row, and plain names the branch, so Phone3 is
// kept with the branch while Phone1 and Phone2 belong to the address. Inside BranchDetail the
// names are those of the contact line: its Phone1 is another field than Address.Phone1.
Entity Branch()
{
    // The left join of the register keeps a branch without an address in the list, with those
    // cells empty. BranchInternalNo is selected first though no column shows it.
    return {.name = "Branch",
            .tables = {{"Address", {}, ByAll}, {"Branch"}, {"BranchDetail"}},
            .recheck = [](Row branch) { Refuse(Taken(branch, "BranchNo"), "Branch No already defined", "BranchNo"); },
            .rules = {Pins("Address")},
            .remove = ledger::spdBranch,
            .pages = {{"Main",
                       {{"Branch No :", "BranchNo", OwnName},
                        {"Manager :", "Manager", Words},
                        {"Address :", "Address.Add1", Words, Wide},
                        {"", "Address.Add2", Words, Wide},
                        {"", "Address.Add3", Words, Wide},
                        {"City :", "Address.City", Recalls},
                        {"Zip :", "Address.Zip"},
                        {"District :", "Address.District", Recalls},
                        {"State :", "Address.State", Recalls},
                        {"Phone 1:", "Address.Phone1"},
                        {"Phone 2:", "Address.Phone2"},
                        {"Phone 3:", "Phone3"},
                        {"Fax :", "Address.Fax"},
                        {"Contact Person :", "BranchDetail",
                         Fields{{"Contact Person", "ContactPerson"},
                                {"Designation", "Designation"},
                                {"Department", "Department"},
                                {"Phone 1", "Phone1"},
                                {"Phone 2", "Phone2"},
                                {"Cellular", "Cellular"},
                                {"Pager", "Pager"},
                                {"email", "Email"}}}}}},
            .list = {
                .caption = "Branch Register",
                .sql = "select Branch.BranchInternalNo, BranchNo, Manager, Division, Phone3, Add1, Add2, Add3, City, Zip, Phone1, Phone2, Fax, Email "
                       "from Branch left join Address on Branch.AddressInternalNo = Address.AddressInternalNo order by BranchNo",
                .columns = {{"Branch No", "BranchNo"},
                            {"Manager", "Manager"},
                            {"Division", "Division"},
                            {"Phone 1", "Phone1"},
                            {"Phone 2", "Phone2"},
                            {"Phone 3", "Phone3"},
                            {"Address1", "Add1"},
                            {"Address2", "Add2"},
                            {"Address3", "Add3"},
                            {"City", "City"},
                            {"Pin", "Zip"},
                            {"Fax", "Fax"},
                            {"Email", "Email"}}}};
}
