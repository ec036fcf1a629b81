/*
 * Gives quotation tests a database with one family, a fixed day and a desk that acts for the
 * windows. A test sets `desk.user` before it opens a dialog, and Fill runs that function on a
 * freshly loaded module. Rates come only with LoadRates, so a test without it meets plans that
 * have no rate. The tariff is forgotten around each test and after each load, so that rates read
 * for one database don't serve the next.
 */
#pragma once
#include "fixtures/Tariff.h"
#include "ledger/Ledger.h"
#include "platform/system/Today.h"
#include "quotations/Quotation.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "support/TestDatabase.h"

// Stands for the windows: `user` does in a dialog what the user would, and answers whether he presses OK.
struct DialogDesk : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
    void ShowReport(const QString& name, const QVariant& record) override { reports.push_back({name, record}); }
    void Fill(const Entity& entity, bool, const Begin& begin) override
    {
        // The order matters: `begin` works on the refreshed module before the user sees it, and a
        // user who answers false leaves without a save.
        const auto module = MakeModule(Db(), entity);
        module->FormRefresh();
        if (begin) begin(*module);
        if (user(*module)) module->FormSave();
    }
    std::function<bool(EntityModule&)> user;
    Values reports;
};

// An agent with a family of three, aged 35, 33 and 5, on a new database. LoadRates adds the sample tariff.
class QuotationBook : public DatabaseTest {
protected:
    static constexpr int client = 11, wife = 12, child = 13;

    QuotationBook()
    {
        ledger::Attach(*db);
        Put(*db, "Address", {{"AddressInternalNo", 9001}});
        Put(*db, "Family", {{"FamilyInternalNo", 1}, {"Name", "Patil"}, {"AddressInternalNo", 9001}});
        AddMember(client, "Ramesh Patil", {1991, 10, 10}, "M");
        AddMember(wife, "Sunita Patil", {1993, 11, 1}, "F");
        AddMember(child, "Anil Patil", {2021, 9, 5}, "M");
        plans::ForgetTariff();
    }
    ~QuotationBook() override { plans::ForgetTariff(); }

    void LoadRates()
    {
        db->Transaction([&] { sample::LoadTariff(*db); });
        plans::ForgetTariff();
    }
    void AddMember(int key, const QString& name, QDate birthDate, const QString& sex)
    {
        Put(*db, "Member",
            {{"MemberInternalNo", key}, {"Name", name}, {"PrintName", name}, {"FamilyInternalNo", 1}, {"BirthDate", birthDate}, {"Sex", sex}});
        Put(*db, "Client", {{"MemberInternalNo", key}, {"OfficeAddressInternalNo", 9001}, {"PermanentAddressInternalNo", 9001}});
    }

    // The ages rest on this day: someone born on 10 October 1991 is 35 on it.
    ClockAt today{QDate(2026, 12, 26)};
    Answers answers;
    DialogDesk desk;
};
