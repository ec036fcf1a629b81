#include "clients/Masters.h"
#include "core/Codes.h"
#include "ledger/Deletes.h"

using namespace entity;

Entity Company()
{
    return {.name = "Company",
            .caption = "Company",
            .tables = {{"Company"}},
            .remove = ledger::spdCompany,
            .pages = {{"Main",
                       {{"Name :", "CompanyName", OwnName, Wide},
                        {"Short Name :", "CompanyShortName", OwnName},
                        {"Order No. :", "OrderNo"},
                        {"Type :", "CompanyType", codes::companyTypes}}}},
            .list = {.sql = "select CompanyShortName, CompanyName, OrderNo, CompanyType from Company order by CompanyName",
                     .columns = {{"Name", "CompanyName"},
                                 {"Short Name", "CompanyShortName"},
                                 {"Order No.", "OrderNo"},
                                 {"Type", "CompanyType", codes::companyTypes}}}};
}

Entity CompanyPACode()
{
    return {.name = "CompanyPACode",
            .caption = "Company PA Code Master",
            .tables = {{"CompanyPACode"}},
            .pages = {{"Main", {{"Company Name :", "CompanyName", OwnName}, {"P A Code :", "PACode", OwnName}}}},
            .list = {
                .caption = "Company P A Code Register",
                .title = "Company Name",
                .all = "Companies",
                .sql = "select CompanyPACodeInternalNo, CompanyName, PACode from CompanyPACode where CompanyName like :sprmName order by CompanyName",
                .columns = {{"Company Name", "CompanyName"}, {"Company PA Code", "PACode"}},
                .question = "Do you Really want to delete this record"}};
}
