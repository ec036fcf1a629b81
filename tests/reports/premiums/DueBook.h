/*
 * Puts a small book of families, holders and policies into the test database and fixes the date,
 * so that tests can expect exact sums. The constructor writes addresses, agencies and the branch
 * before the families, holders and policies that refer to them by key. Derived tests call
 * AddPolicy with new keys for the further policies that one case needs.
 */
#pragma once
#include "platform/system/Today.h"
#include "reports/Settings.h"
#include "support/TestDatabase.h"

// Two families; the first has two holders of one name, one of them with two policies. Today is 26 December 2026.
class DueBook : public DatabaseTest {
protected:
    DueBook()
    {
        // Keys 11 to 13 are the offices, with the mobile numbers 5822000001 to 5822000003;
        // AddHolder finds them by adding 10 to its own key.
        for (int i = 1; i <= 3; ++i) {
            Put(*db, "Address",
                {{"AddressInternalNo", i},
                 {"Add1", "House " + QString::number(i)},
                 {"City", i == 2 ? "" : "Nashik"},
                 {"District", "Nashik"},
                 {"Zip", "422001"}});
            Put(*db, "Address", {{"AddressInternalNo", 10 + i}, {"Cellular", "582200000" + QString::number(i)}, {"City", "Pune"}});
        }
        Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "S. V. Kulkarni"}, {"AgencyCode", "0417"}});
        Put(*db, "Agency", {{"AgencyInternalNo", 2}, {"AgencyName", "Others"}, {"AgencyCode", "0"}});
        Put(*db, "Branch", {{"BranchInternalNo", 1}, {"BranchNo", "962"}, {"AddressInternalNo", 1}});
        AddFamily(1, "Shah");
        AddFamily(2, "Patil");
        AddHolder(1, 1, "Anil Shah", "R");
        AddHolder(2, 1, "Anil Shah", "O");
        AddHolder(3, 2, "Bela Patil", "P");
        // Rates already stored for this plan must go, so that 2.25 % is the one that applies.
        db->Run("delete from PlanServiceTax where PlanInternalNo = 826");
        Put(*db, "PlanServiceTax",
            {{"PlanServiceTaxInternalNo", 1'000'000},
             {"PlanInternalNo", 826},
             {"StartDate", QDate(2017, 7, 1)},
             {"EndDate", {}},
             {"FromDuration", 2},
             {"ToDuration", 99},
             {"FromPremiumPayingTerm", 0},
             {"ToPremiumPayingTerm", 99},
             {"Tax", 2.25}});
        AddPolicy(101, 1, "Y", 12'000, {{2026, 9, 1}});
        AddPolicy(102, 1, "H", 5'000, {{2026, 6, 10}, {2026, 12, 10}});
        AddPolicy(103, 2, "Y", 7'000, {{2026, 12, 20}}, {{"AgencyCode", " "}, {"AgencyInternalNo", 2}});
        AddPolicy(104, 3, "Y", 8'000, {{2026, 12, 24}}, {{"Premium2", 9'000}, {"Premium2DOC", QDate(2026, 12, 24)}, {"PolicyStatus", "L"}});
    }
    void AddFamily(int key, const QString& name)
    {
        Put(*db, "Family", {{"FamilyInternalNo", key}, {"Name", name}, {"PrintName", name + " Family"}, {"AddressInternalNo", key}});
    }
    // Letters go to the family's address for "R", to the holder's own office for "O" and to
    // address 2, which all holders share, for "P".
    void AddHolder(int key, int family, const QString& name, const QString& writesTo)
    {
        Put(*db, "Member",
            {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", family}, {"BirthDate", QDate(1980, 1, 1)}});
        Put(*db, "Client",
            {{"MemberInternalNo", key},
             {"OfficeAddressInternalNo", 10 + key},
             {"PermanentAddressInternalNo", 2},
             {"CommunicateAt", writesTo},
             {"IsServiceTaxApplicable", 1}});
    }
    // Needs at least one unpaid date, the earliest first, because the policy starts one year
    // before it. Values in more replace the defaults of the same column.
    void AddPolicy(int key, int holder, const char* mode, int premium, const std::vector<QDate>& unpaid, const Values& more = {})
    {
        const QDate start = unpaid[0].addYears(-1);
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Date", start}, {"No", QString::number(key)}, {"Type", "POL"}});
        Values values{{"PolicyPropInternalNo", key}, {"PolicyNo", QString::number(key)},
                      {"HolderInternalNo", holder},  {"PlanInternalNo", 826},
                      {"AgencyInternalNo", 1},       {"AgencyCode", "0417"},
                      {"BranchInternalNo", 1},       {"Mode", mode},
                      {"Premium", premium},          {"Term", 20},
                      {"PremiumPayiTerm", 15},       {"SumAssured", 100'000},
                      {"PolicyStatus", "I"}};
        for (const auto& [column, value] : more) {
            // Without this the column would stand twice in the insert.
            std::erase_if(values, [&](const auto& v) { return v.first == column; });
            values.push_back({column, value});
        }
        Put(*db, "PolicyProposal", values);
        const auto given = [&](const char* column) {
            const auto found = std::ranges::find(more, column, &Values::value_type::first);
            return found == more.end() ? QVariant() : found->second;
        };
        int number = 0;
        const auto add = [&](QDate due, int paid) {
            // A missing Premium2 reads as 0, so a date of change without an amount changes
            // nothing.
            const bool changed = given("Premium2").toInt() > 0 && due >= given("Premium2DOC").toDate();
            Put(*db, "PremiumDue",
                {{"PolicyPropInternalNo", key},
                 {"PremiumDueInternalNo", ++number},
                 {"DueDate", due},
                 {"PremiumAmount", changed ? given("Premium2").toInt() : premium},
                 {"AdjustAmount", paid}});
        };
        // The first premium is paid in full. Policy 101 thus has 12,000 paid on 1 September 2025
        // as number 1 and nothing paid on 1 September 2026 as number 2.
        add(start, premium);
        for (const QDate& due : unpaid) add(due, 0);
    }

    ClockAt clock{QDate(2026, 12, 26)};
};
