/*
 * Describes the agency record to the generic entity screens: its tables, checks, field rules,
 * pages and register, all in one returned value. An agency is spread over an address row, its own
 * row and lines for sub-agents. The check needs nothing but the record and today's date, while the
 * recheck asks the database about other records. A sub-agent in use is therefore refused twice:
 * when its line is taken out and again in the recheck.
 */
#include "clients/Address.h"
#include "clients/Masters.h"
#include "clients/masters/RemovedLines.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"
#include "platform/system/Today.h"

using namespace entity;

// The row named Others is kept out of sight in three places that must agree: the name suggestions,
// the register query and the check that refuses the name in any mixture of capitals. The left
// joins of the register keep an agency that has no branch or no address; an inner join would drop
// it from the list.
Entity Agency()
{
    // Several agencies may bear one name, so the code is selected too and settles the order among
    // them.
    const Names names{"select AgencyInternalNo, AgencyName, AgencyCode from Agency where AgencyName <> 'Others' order by AgencyName, AgencyCode"};
    return {.name = "Agency",
            .caption = "Agency Registration",
            .tables = {{"Address", {}, ByAll},
                       {"Agency"},
                       {.name = "SubAgency",
                        .where = "IsAgency = 0",
                        .checkRemove = [](Row subAgent) { ledger::RefuseSubAgentInUse(Db(), subAgent.Int("SubAgencyInternalNo")); }}},
            .newRow = [](Row agency) { agency["CompanyShortName"] = "LIC"; },
            .check =
                [](Row agency) {
                    // The agency of this name stands for all others and isn't shown.
                    Refuse(agency.Text("AgencyName").compare("Others", Qt::CaseInsensitive) == 0, "Agency Name exists already", "AgencyName");
                    // This check asks for a licence date only while the agency is in use. One that
                    // is out of use passes both licence checks, whatever its date.
                    Refuse(agency.Bit("InUse") && !agency.Has("LicenceDate"), "You cannot Leave \"Licence Date\" blank!", "LicenceDate");
                    // Today's date passes and tomorrow's is refused, since only a later date fails
                    // the comparison.
                    Refuse(agency.Bit("InUse") && agency.Date("LicenceDate") > Today(), "Licence Date <= Today", "LicenceDate");
                },
            .recheck =
                [](Row agency) {
                    // Whether a code is taken depends on the other stored agencies, so it is asked
                    // here and not among the checks above, which can do without the database.
                    Refuse(Taken(agency, "AgencyCode"), "Agency Code already defined", "AgencyCode");
                    // This is the same refusal that checkRemove uses. RecheckRemoved calls it with
                    // the database and the key of the line, so both uses depend on its taking just
                    // these two arguments.
                    RecheckRemoved(agency, "SubAgency", ledger::RefuseSubAgentInUse);
                },
            .rules = {Pins("Address"), AsksOfMobile("Address.Cellular")},
            .remove = ledger::spdAgency,
            .pages = {{"Agency Information",
                       {{"Agency Name :", "AgencyName", OwnName, Namesakes, names},
                        {"Agency Code :", "AgencyCode"},
                        {"Licence No :", "LicenceNo"},
                        {"D. O. Code :", "DOCode"},
                        {"Licence Date :", "LicenceDate", Required},
                        {"Renew Date :", "LicenceRenewalDate"},
                        {"Agent Since :", "AgentSince"},
                        {"Birth Date :", "BirthDate"},
                        {"Club Member :", "Club", codes::clubs},
                        {"Branch Code :", "BranchInternalNo", Pick{"Branch", "This Branch Number "}},
                        {"Reg Under :", "CompanyShortName", Pick{"Company", "The Company Record of "}, Link, Wide},
                        {"", ""},
                        {"Portal User ID :", "PortalUserName"},
                        {"Password :", "PortalPassword", Secret},
                        {"Merchant ID :", "MerchantUserName"},
                        {"Password :", "MerchantPassword", Secret},
                        {"This Merchant Id is applicable for SBA Portal", "IsSba", Wide}}},
                      {"Address", {AddressFields("Address")}},
                      {"Sub Agency", {{"", "SubAgency", Fields{{"Name", "Name", Recalls}, {"Licence No", "LicenceNo"}}}}}},
            .list = {.caption = "Agency Register",
                     .sql =
                         "select AgencyInternalNo, AgencyName, AgencyCode, DOCode, LicenceNo, LicenceDate, Club, LicenceRenewalDate, BranchNo, "
                         "Agency.BirthDate, "
                         "Add1, Add2, Add3, City, District, State, Zip, Phone1, Phone2, Cellular, Email from Agency "
                         "left join Branch on Agency.BranchInternalNo = Branch.BranchInternalNo "
                         "left join Address on Agency.AddressInternalNo = Address.AddressInternalNo where AgencyName <> 'Others' order by AgencyName",
                     .columns = {{"Agency Name", "AgencyName"},
                                 {"Agency Code", "AgencyCode"},
                                 {"Branch No", "BranchNo"},
                                 {"Licence No", "LicenceNo"},
                                 {"Licence Dt", "LicenceDate"},
                                 {"Renewal Dt", "LicenceRenewalDate"},
                                 {"D.O. Code", "DOCode"},
                                 {"Club", "Club", codes::clubs},
                                 {"Birth Date", "BirthDate"},
                                 {"Mobile", "Cellular"},
                                 {"Email", "Email"},
                                 {"Address1", "Add1", Hidden},
                                 {"Address2", "Add2", Hidden},
                                 {"Address3", "Add3", Hidden},
                                 {"City", "City", Hidden},
                                 {"District", "District", Hidden},
                                 {"State", "State", Hidden},
                                 {"Pin", "Zip", Hidden},
                                 {"Phone 1", "Phone1", Hidden},
                                 {"Phone 2", "Phone2", Hidden}}}};
}
