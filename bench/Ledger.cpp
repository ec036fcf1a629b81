#include "ledger/Ledger.h"
#include "platform/data/RecordSet.h"
#include "support/TestDatabase.h"
#include <QElapsedTimer>

// What the ledger costs, as ratios to writing the same rows bare in the same run.
class LedgerBench : public DatabaseTest {
protected:
    static double Milliseconds(const std::function<void()>& work)
    {
        QElapsedTimer timer;
        timer.start();
        work();
        return double(timer.nsecsElapsed()) / 1e6;
    }
    // The least of several runs: other programs only add to it.
    static double Least(int runs, const std::function<void(int)>& work)
    {
        double least = 1e9;
        for (int i = 0; i < runs; ++i) least = std::min(least, Milliseconds([&] { work(i); }));
        return least;
    }
    static Values Policy(int key, const char* mode, QDate firstUnpaid)
    {
        return WithRequired("PolicyProposal", {{"PolicyPropInternalNo", key},
                                               {"PolicyNo", QString::number(key)},
                                               {"HolderInternalNo", 1},
                                               {"PlanInternalNo", 814},
                                               {"Term", 20},
                                               {"PremiumPayiTerm", 20},
                                               {"Mode", mode},
                                               {"Premium", 1'000},
                                               {"LastUnPaidPremium", firstUnpaid}});
    }
    static Values Header(int key, QDate commencement)
    {
        return {{"TransactionInternalNo", key}, {"Date", commencement}, {"No", QString::number(key)}, {"Type", "POL"}};
    }
    void Report(const char* what, double ledger, double bare, double limit)
    {
        printf("%-10s %-44s %8.2f ms, bare %8.2f ms: %.1f times (limit %.0f)\n", GetParam() == Engine::Server ? "PostgreSQL" : "SQLite", what, ledger,
               bare, ledger / bare, limit);
        EXPECT_LT(ledger / bare, limit);
    }
};
BOTH_ENGINES(LedgerBench);

TEST_P(LedgerBench, TenThousandPolicies)
{
    constexpr int count = 10'000, first = 1'000'000;
    const QDate commencement = QDate(2019, 6, 1), today = QDate::currentDate();
    Put(*db, "Member", {{"MemberInternalNo", 1}, {"BirthDate", QDate(1980, 1, 1)}});
    ledger::Keys keys;
    db->Transaction([&] {
        for (int key = first; key < first + count; ++key) {
            Put(*db, "InsuranceTransaction", Header(key, commencement));
            Put(*db, "PolicyProposal", Policy(key, "Y", today.addMonths(-key % 30)));
            keys.insert(key);
        }
    });
    printf("%d policies posted in %.0f ms\n", count, Milliseconds([&] { ledger::spPostPremiumDue(*db, keys); }));

    // Statuses: all of them out of date.
    const auto spoil = [&](int run) { db->Run("update PolicyProposal set PolicyStatus = :letter", {{"letter", run % 2 ? "S" : "C"}}); };
    double status = 1e9, current = 1e9;
    for (int run = 0; run < 5; ++run) {
        spoil(run);
        status = std::min(status, Milliseconds([&] { ledger::SetStatus(*db); }));
        current = std::min(current, Milliseconds([&] { ledger::SetStatus(*db); }));
    }
    const double bare = Least(6, spoil);

    Report("SetStatus, all to be changed", status, bare, 5);
    Report("SetStatus, none to be changed", current, bare, 5);

    // One monthly policy of 20 years with its 240 dues.
    ledger::Attach(*db);
    constexpr int runs = 30;
    const double save = Least(runs, [&](int run) {
        const int key = first + count + run;
        RecordSet header(*db, "select * from InsuranceTransaction where TransactionInternalNo = :key", "InsuranceTransaction");
        RecordSet policy(*db, "select * from PolicyProposal where PolicyPropInternalNo = :key", "PolicyProposal");
        for (const auto& [set, values] : {std::pair{&header, Header(key, commencement)}, {&policy, Policy(key, "M", commencement)}}) {
            set->Open({{"key", key}});
            const Row row = set->Add();
            for (const auto& [column, value] : values) row[column] = value;
        }
        db->ApplyUpdatesInTransaction({&header, &policy});
    });
    RecordSet dues(*db, "select * from PremiumDue where PolicyPropInternalNo = :key", "PremiumDue");
    dues.Open({{"key", first + count}});
    ASSERT_EQ(dues.Count(), 240);
    const double insert = Least(runs, [&](int run) {
        const int key = first + count + runs + run;
        std::vector<QVariantList> rows;
        QStringList names;
        for (int c = 0; c < dues.columnCount(); ++c) names << dues.ColumnName(c);
        for (int i = 0; i < dues.Count(); ++i) {
            rows.emplace_back();
            for (const QString& name : names) rows.back() << (name == "PolicyPropInternalNo" ? QVariant(key) : dues.At(i).Value(name));
        }
        db->Transaction([&] {
            Put(*db, "InsuranceTransaction", Header(key, commencement));
            Put(*db, "PolicyProposal", Policy(key, "M", commencement));
            db->RunEach("insert into PremiumDue (" + names.join(", ") + ") values (" + QStringList(names.size(), "?").join(", ") + ')', rows);
        });
    });
    Report("saving a monthly policy with its 240 dues", save, insert, 3);
}
