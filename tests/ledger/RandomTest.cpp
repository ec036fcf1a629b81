#include "core/Modes.h"
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include <random>

// Deposits, returned cheques and conversions in any order that the screens allow.
class Random : public LedgerTest {
protected:
    int Below(int n) { return int(dice() % unsigned(n)); }

    // Everything the ledger keeps of a policy.
    QStringList State(int policy)
    {
        QStringList lines;
        for (const QString table : {"PolicyProposal", "PremiumDue", "ConversionHistory"}) {
            RecordSet rows(*db, "select * from " + table + " where PolicyPropInternalNo = :policy order by " +
                                    Schema::Get().Find(table)->Keys().back()->name);
            rows.Open({{"policy", policy}});
            for (int i = 0; i < rows.Count(); ++i) {
                QStringList cells;
                for (int c = 0; c < rows.columnCount(); ++c) cells << rows.data(rows.index(i, c)).toString();
                lines << cells.join('|');
            }
        }
        return lines;
    }

    // A date and mode that the conversion dialog accepts; the changes are empty when there is none.
    std::pair<QDate, Values> Conversion(int policy)
    {
        RecordSet row(
            *db, "select p.*, t.Date as DOC from PolicyProposal p join InsuranceTransaction t on t.TransactionInternalNo = p.PolicyPropInternalNo "
                 "where p.PolicyPropInternalNo = :policy");
        row.Open({{"policy", policy}});
        const Row p = row.At(0);
        const QString mode = Below(2) ? QString("YHQM"[Below(4)]) : p.Text("Mode");
        const QDate unpaid = p.Date("LastUnPaidPremium"), from = SubtractOneInstalment(p.Text("Mode"), unpaid),
                    to = std::max(AddOneInstalment(mode, from), unpaid);
        const QDate latest = db->Date("select max(ApplicableFrom) from Conversion where PolicyPropInternalNo = :policy", {{"policy", policy}});
        std::vector<QDate> dates;
        for (int i = 0; i < 400; ++i)
            if (const QDate date = p.Date("DOC").addMonths(i * GetModeMonths(mode)); date >= from && date <= to && !(date < latest))
                dates.push_back(date);
        if (dates.empty()) return {};
        return {dates[size_t(Below(int(dates.size())))], {{"Mode", mode}, {"Premium", 500 + Below(500)}}};
    }

    std::mt19937 dice{20240610};
};
BOTH_ENGINES(Random);

TEST_P(Random, EntriesAndTheirUndoing)
{
    std::map<int, std::vector<int>> deposits, conversions;
    std::vector<int> policies;
    for (int i = 0; i < 12; ++i) {
        const QDate commencement(2015 + Below(8), 1 + Below(12), 1 + Below(28) + (i % 4 ? 0 : 3));
        const char* const mode = std::array{"Y", "H", "Q", "M"}[size_t(Below(4))];
        const QDate start = commencement.isValid() ? commencement : QDate(2016, 1, 31);
        policies.push_back(Policy(mode, start, 8 + Below(10), 1'000, start.addMonths(GetModeMonths(mode) * Below(12))));
    }
    int refused = 0, undone = 0;
    const int steps = GetParam() == Engine::Server ? 200 : 800;
    for (int step = 0; step < steps && !HasFailure(); ++step) {
        const int policy = policies[size_t(Below(int(policies.size())))];
        auto &paid = deposits[policy], &changed = conversions[policy];
        const QStringList before = State(policy);
        const QString standing = Standing(policy);
        const QDate day = QDate(2024, 1, 1).addDays(step / 10);
        QString answer = "done";
        std::function<void()> undo;
        switch (Below(6)) {
        case 0:
        case 1: {
            const int key = Deposit(policy, day, 1 + Below(5));
            paid.push_back(key);
            undo = [&, key] { ledger::spdpremiumdeposit(*db, key), paid.pop_back(); };
            break;
        }
        case 2:
            if (const auto [from, values] = Conversion(policy); !values.empty()) {
                const int key = Convert(policy, from, values);
                changed.push_back(key);
                EXPECT_EQ(Standing(policy).section(' ', 0, 0), standing.section(' ', 0, 0)) << "a conversion moved the first unpaid date";
                undo = [&, key] { ledger::spdConversion(*db, key), changed.pop_back(); };
            }
            break;
        case 3:
            if (!paid.empty()) {
                const int key = paid[size_t(Below(int(paid.size())))];
                const bool returned =
                    db->Int("select count(*) from PremiumDeposit where PremiumDepositInternalNo = :key and BounceDate is null", {{"key", key}});
                const auto set = [&, key](bool bounced) { Change("PremiumDeposit", key, {{"BounceDate", bounced ? QVariant(day) : QVariant()}}); };
                answer = Refused([&] { set(returned); });
                if (returned) undo = [=] { set(false); };
            }
            break;
        case 4:
            if (!paid.empty()) {
                const auto which = paid.begin() + Below(int(paid.size()));
                answer = Refused([&] { ledger::spdpremiumdeposit(*db, *which); });
                if (answer == "done") paid.erase(which);
            }
            break;
        case 5:
            if (!changed.empty()) {
                answer = Refused([&] { ledger::spdConversion(*db, changed.back()); });
                if (answer == "done") changed.pop_back();
            }
        }
        const QStringList after = State(policy);
        if (answer != "done") {
            EXPECT_EQ(after, before) << qPrintable(answer);
            ++refused;
            continue;
        }
        ledger::spPostPremiumDue(*db, {policy});
        EXPECT_EQ(State(policy), after) << "a second run changed something";
        const QStringList dues = Dues(policy);
        EXPECT_TRUE(std::is_partitioned(dues.begin(), dues.end(), [](const QString& due) { return due.contains("by"); }))
            << "settled dues have a gap";
        if (undo && Below(3) == 0) {
            undo();
            EXPECT_EQ(State(policy), before) << "undoing left something";
            ++undone;
        }
    }
    EXPECT_GT(refused, 0);
    EXPECT_GT(undone, 0);
}
