#include "ledger/Ledger.h"
#include "bench/Measure.h"
#include "platform/data/RecordSet.h"

class Ledger : public Bench {
protected:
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
};
BOTH_ENGINES(Ledger);

TEST_P(Ledger, TenThousandPolicies)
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
    ledger::spPostPremiumDue(*db, keys);

    // Statuses: all of them out of date.
    const auto spoil = [&](int run) { db->Run("update PolicyProposal set PolicyStatus = :letter", {{"letter", run % 2 ? "S" : "C"}}); };
    double status = 1e9, current = 1e9;
    for (int run = 0; run < 5; ++run) {
        spoil(run);
        status = std::min(status, Least(1, [&](int) { ledger::SetStatus(*db); }));
        current = std::min(current, Least(1, [&](int) { ledger::SetStatus(*db); }));
    }
    const double bare = Least(6, spoil);

    Measure("status run over 10,000 policies, all to be changed", status, bare, 5);
    Measure("status run over 10,000 policies, none to be changed", current, bare, 5);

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
            db->Insert("PremiumDue", names, rows);
        });
    });
    Measure("saving a monthly policy with its 240 dues", save, insert, 3);
}
