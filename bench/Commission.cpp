/*
 * Times the filling and the saving of one agency's commission bill, each as a ratio to the bare
 * query or insert of the same rows. The book is built once: policies and deposits first, then the
 * posted dues. Each run then fills a bill, saves it, inserts its lines once more without the
 * module, and deletes the bill so that the next run finds the same premiums pending. The middle of
 * seven ratios is held to a limit.
 */
#include "bench/Measure.h"
#include "ledger/Ledger.h"
#include "transactions/commission/CommissionReceipt.h"
#include <QSqlRecord>

namespace {
// CommissionReceipt has to be given a Screens. This one opens nothing and answers each edit with
// false, so no window can hold up the timing.
struct NoScreens : Screens {
    void Show(const QString&) override {}
    void Open(const QString&, const QVariant&) override {}
    bool Edit(const QString&, const QVariant&, const QString&, const Begin&) override { return false; }
};
}

class Commission : public Bench {};
BOTH_ENGINES(Commission);

// 500 quarterly policies have paid four premiums each.
TEST_P(Commission, ABillOfTwoThousandLines)
{
    // Policies take the keys 1,000,000 to 1,000,499 and their deposits the next 500. Both are rows
    // of InsuranceTransaction, so the two ranges must not overlap.
    constexpr int policies = 500, first = 1'000'000;
    ledger::Attach(*db);
    Put(*db, "Agency", {{"AgencyInternalNo", 1}, {"AgencyName", "Kulkarni"}});
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"Name", "Ramesh Kulkarni"}, {"BirthDate", QDate(1980, 1, 1)}});
    ledger::Keys keys;
    db->Transaction([&] {
        for (int policy = first; policy < first + policies; ++policy) {
            const int deposit = policy + policies;
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", policy}, {"Date", QDate(2015 + policy % 9, 6, 1)}, {"Type", "POL"}});
            Put(*db, "PolicyProposal",
                {{"PolicyPropInternalNo", policy},
                 {"PolicyNo", QString::number(policy)},
                 {"AgencyInternalNo", 1},
                 {"HolderInternalNo", 1},
                 {"PlanInternalNo", 814},
                 {"Term", 20},
                 {"PremiumPayiTerm", 20},
                 {"Mode", "Q"},
                 {"Premium", 1'000},
                 {"LastUnPaidPremium", QDate(2024, 3, 1)}});
            Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", deposit}, {"Date", QDate(2024, 12, 5)}, {"Type", "PDP"}});
            // Four quarterly instalments from 1 March 2024 are those of March, June, September and
            // December, so a bill up to 31 December has 500 × 4 = 2,000 lines.
            Put(*db, "PremiumDeposit",
                {{"PremiumDepositInternalNo", deposit},
                 {"PremiumDepositDetailInternalNo", deposit},
                 {"PolicyPropInternalNo", policy},
                 {"NoOfInstallment", 4}});
            keys.insert(policy);
        }
    });
    ledger::spPostPremiumDue(*db, keys);
    db->Execute("analyze");

    const auto bareFill = [&] {
        QSqlQuery query = db->Run(pendingCommissionSql, {{"agency", 1}, {"upTo", QDate(2024, 12, 31)}, {"bill", 0}});
        const int columns = query.record().count();
        while (query.next())
            for (int i = 0; i < columns; ++i) query.value(i);
    };

    NoScreens screens;
    EntityModule bill(*db, CommissionReceipt(screens));
    const QStringList stored{
        "CommissionDetailInternalNo", "CommissionInternalNo", "PolicyPropInternalNo", "DueDate", "CommissionAmount", "Bonus", "ActualCommission"};
    std::vector<double> fills, saves;
    for (int run = 0; run < 7; ++run) {
        bill.FormRefresh();
        for (const auto& [column, value] : Values{{"AgencyInternalNo", 1}, {"Month", "DEC"}, {"Year", 2024}, {"ReceivedOn", QDate(2025, 1, 5)}})
            bill.Set().Current()[column] = value;
        fills.push_back(Time([&] { FillPendingCommission(bill.Set().Current()); }) / Time(bareFill));
        const double save = Time([&] { bill.FormSave(); });
        std::vector<QVariantList> rows;    // Read from the saved bill: the save gives it the newest key.
        for (const Row& line : bill.Set("CommissionDetail").Rows()) {
            QVariantList& row = rows.emplace_back();
            for (const QString& column : stored) row << line.Value(column);
        }
        ASSERT_EQ(rows.size(), 2'000u);
        // The count goes over the whole table, so it also fails if lines of the previous run's
        // bill were left behind.
        ASSERT_EQ(db->Int("select count(*) from CommissionDetail"), 2'000);
        // The saved lines must go before the same rows, keys included, can be inserted again. The
        // bare insert also puts them back, so FormDelete meets a complete bill.
        db->Run("delete from CommissionDetail");
        saves.push_back(save / Time([&] { db->Transaction([&] { db->Insert("CommissionDetail", stored, rows); }); }));
        bill.FormDelete();
    }
    Measure("fill a commission bill of 2,000 lines", Middle(fills), 5);
    Measure("save a commission bill of 2,000 lines", Middle(saves), 3);
}
