/*
 * Fills a fresh test database with what a policy rests on: address, branch, agency, family, two
 * people who are both members and clients, and flat rates for one plan. The constructor writes
 * parent rows before the rows that name them, loads the rates in one transaction and then has the
 * tariff forgotten, so that prices come from these rows. Enter types a whole policy into a module
 * and leaves the saving to the test.
 */
#pragma once
#include "clients/policies/Policy.h"
#include "ledger/Ledger.h"
#include "platform/data/NewDatabase.h"
#include "platform/entity/EntityModule.h"
#include "platform/system/Today.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

// An agent with one client aged 40 and rates of plan 814: 50 for a thousand at terms of 15 and 20 years, whatever the age.
class PolicyBook : public DatabaseTest {
protected:
    static constexpr int agency = 1, client = 11, wife = 12;

    PolicyBook()
    {
        ledger::Attach(*db);
        Put(*db, "Address", {{"AddressInternalNo", 1}});
        Put(*db, "Branch", {{"BranchInternalNo", 1}, {"BranchNo", "962"}, {"AddressInternalNo", 1}});
        Put(*db, "Agency",
            {{"AgencyInternalNo", agency}, {"AgencyName", "Sunil Kulkarni"}, {"AgencyCode", "0123A"}, {"DOCode", "D12"}, {"BranchInternalNo", 1}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 1}});
        AddMember(client, "Ramesh Patil", {1986, 6, 10});
        AddMember(wife, "Sunita Patil", {1988, 2, 1});
        QStringList rates{"PlanInternalNo\tAge\tTerm\tPremiumPayingTerm\tApplicableFromYear\tStartDate\tFromSumAssured\tToSumAssured\tAmount"};
        // The 31 ages with two terms each give 62 rows. %2 stands twice, so the paying term equals
        // the term.
        for (int age = 20; age <= 50; ++age)
            for (const int term : {15, 20}) rates << QString("814\t%1\t%2\t%2\t0\t1900-01-01\t0\t999999999\t50").arg(age).arg(term);
        db->Transaction([&] { LoadRows(*db, "BasicPremium", rates, 1'000'000); });
        plans::ForgetTariff();
    }
    // What the tariff remembers isn't tied to one database, so the next test must not price with
    // these rates.
    ~PolicyBook() override { plans::ForgetTariff(); }

    void AddMember(int key, const QString& name, QDate birthDate)
    {
        Put(*db, "Member",
            {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", 1}, {"BirthDate", birthDate}, {"Sex", "M"}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 1}, {"PermanentAddressInternalNo", 1}, {"AgeProof", "PANCA"}});
    }

    // Typed in the order of the fields.
    void Enter(EntityModule& module, const QString& number, QDate doc, const QDate& fup = {})
    {
        module.FormRefresh();
        const Row p = module.Set().Current();
        p["PolicyNo"] = number;
        module.Set("InsuranceTransaction").Current()["Date"] = doc;
        p["HolderInternalNo"] = client;
        p["PlanInternalNo"] = 814;
        p["Term"] = 20;
        p["SumAssured"] = Money(2'00'000);
        p["Mode"] = "Y";
        if (fup.isValid()) p["LastUnPaidPremium"] = fup;
    }

    // Set before the constructor's body runs, so the rows above are already written under this
    // date.
    ClockAt today{QDate(2026, 12, 26)};
    Answers answers;
};
