/*
 * Describes two separate records for the entity screens: the company and the company PA code. A
 * company's short name can be entered while the record is new, and a rule freezes it afterwards.
 */
#include "clients/Masters.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"

using namespace entity;

namespace {
// Agencies, plans and policies know their company by it.
void KeepShortName(Row company)
{
    // Both conditions are needed. Without IsNew no first short name could be entered, and without
    // Woke a stored company would be refused even when another cause ran the rule.
    Refuse(!company.IsNew() && company.Woke("CompanyShortName"), "The Short Name of a stored company can't be changed", "CompanyShortName");
}
}

// The register selects no internal number. The short name stands first in its place, which fits
// its being fixed once stored.
Entity Company()
{
    return {.name = "Company",
            .tables = {{"Company"}},
            .rules = {{{"CompanyShortName"}, KeepShortName}},
            .remove = ledger::spdCompany,
            .pages = {{"Main",
                       {{"Name :", "CompanyName", OwnName, Wide},
                        {"Short Name :", "CompanyShortName", OwnName},
                        {"Order No. :", "OrderNo"},
                        {"Type :", "CompanyType", codes::companyTypes}}}},
            .list = {.sql = "select CompanyShortName, CompanyName, OrderNo, CompanyType from Company order by OrderNo, CompanyName",
                     .columns = {{"Name", "CompanyName"},
                                 {"Short Name", "CompanyShortName"},
                                 {"Order No.", "OrderNo"},
                                 {"Type", "CompanyType", codes::companyTypes}}}};
}

// The company name is entered as text here and not picked from Company, so this form ties no code
// to a stored company.
Entity CompanyPACode()
{
    return {.name = "CompanyPACode",
            .caption = "Company PA Code Master",
            .tables = {{"CompanyPACode"}},
            .remove = ledger::Delete{"CompanyPACode"},
            .pages = {{"Main", {{"Company Name :", "CompanyName", Recalls}, {"P A Code :", "PACode", OwnName}}}},
            .list = {
                .caption = "Company P A Code Register",
                .title = "Company Name",
                .all = "Companies",
                .sql = "select CompanyPACodeInternalNo, CompanyName, PACode from CompanyPACode where CompanyName like :sprmName order by CompanyName",
                .columns = {{"Company Name", "CompanyName"}, {"Company PA Code", "PACode"}},
                .question = "Do you Really want to delete this record"}};
}
