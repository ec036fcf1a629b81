/*
 * Measures two jobs of the ledger against the bare statements behind them. The first is a status
 * run over 10,000 yearly policies, once with every status spoilt and once with nothing left to do.
 * The second is saving a monthly policy through record sets, compared with inserting the same
 * policy and its dues directly. Both parts share one book and one range of keys.
 */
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
    // The header of a policy has the policy's own key, so callers pass the same number here and to
    // Policy.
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
            // The minus binds before the %, so the result goes from 0 to -29 months. Key 1,000,000
            // leaves 10 and is unpaid since ten months ago.
            Put(*db, "PolicyProposal", Policy(key, "Y", today.addMonths(-key % 30)));
            keys.insert(key);
        }
    });
    ledger::spPostPremiumDue(*db, keys);

    // Statuses: all of them out of date.
    const auto spoil = [&](int run) { db->Run("update PolicyProposal set PolicyStatus = :letter", {{"letter", run % 2 ? "S" : "C"}}); };
    std::vector<double> changing, current;
    for (int run = 0; run < 7; ++run) {
        const double bare = Time([&] { spoil(run); });
        // The order matters: the first status run after the spoiling finds each policy wrong and
        // corrects it, so the second finds them current. Both are divided by the time of the plain
        // update that spoilt them.
        for (std::vector<double>* ratios : {&changing, &current}) ratios->push_back(Time([&] { ledger::SetStatus(*db); }) / bare);
    }
    Measure("status run over 10,000 policies, all to be changed", Middle(changing), 5);
    Measure("status run over 10,000 policies, none to be changed", Middle(current), 5);

    // One monthly policy of 20 years with its 240 dues.
    ledger::Attach(*db);
    // The bulk policies end at 1,009,999. `save` and `insert` both raise this shared key before
    // using it, so no two policies collide however often the two are repeated.
    int key = first + count;
    const auto save = [&] {
        ++key;
        RecordSet header(*db, "select * from InsuranceTransaction where TransactionInternalNo = :key", "InsuranceTransaction");
        RecordSet policy(*db, "select * from PolicyProposal where PolicyPropInternalNo = :key", "PolicyProposal");
        for (const auto& [set, values] : {std::pair{&header, Header(key, commencement)}, {&policy, Policy(key, "M", commencement)}}) {
            // Nothing is stored under the new key yet, so the sets open empty and the added row is
            // their only one.
            set->Open({{"key", key}});
            const Row row = set->Add();
            for (const auto& [column, value] : values) row[column] = value;
        }
        db->ApplyUpdatesInTransaction({&header, &policy});
    };
    save();
    RecordSet dues(*db, "select * from PremiumDue where PolicyPropInternalNo = :key", "PremiumDue");
    dues.Open({{"key", key}});
    // 20 years of 12 premiums. `save` writes no dues itself, so this also proves that saving the
    // policy brought them about.
    ASSERT_EQ(dues.Count(), 240);
    const auto insert = [&] {
        ++key;
        std::vector<QVariantList> rows;
        QStringList names;
        for (int c = 0; c < dues.columnCount(); ++c) names << dues.ColumnName(c);
        for (int i = 0; i < dues.Count(); ++i) {
            rows.emplace_back();
            // The dues of the first saved policy serve as the pattern, and just the policy key is
            // replaced. This copying is part of the time of `insert`.
            for (const QString& name : names) rows.back() << (name == "PolicyPropInternalNo" ? QVariant(key) : dues.At(i).Value(name));
        }
        db->Transaction([&] {
            Put(*db, "InsuranceTransaction", Header(key, commencement));
            Put(*db, "PolicyProposal", Policy(key, "M", commencement));
            db->Insert("PremiumDue", names, rows);
        });
    };
    Measure("saving a monthly policy with its 240 dues", Ratio(30, save, insert), 3);
}
