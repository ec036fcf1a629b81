#include "fixtures/Tariff.h"
#include "ledger/Book.h"
#include "ledger/Deletes.h"
#include "ledger/SurvivalBenefits.h"
#include "platform/data/NewDatabase.h"
#include "worth/PaidToHeirs.h"
#include "worth/Worth.h"
#include <random>

// What is told of a day depends on what held on that day, not on when it was entered. Policies go through some years: their premiums are entered
// late or ahead, and conversions that begin later are entered, corrected and deleted. After each step, all that was told before must be told again.
// SEED=17 tries others.
class OnItsDay : public LedgerTest {
protected:
    struct Asked {
        int key, conversion = 0;    // The conversion could still change: nothing was paid since.
        bool pays = true, paysLate = false;
        std::map<QDate, QString> told{};
        QStringList story{};
    };

    int Below(int n) { return int(dice() % unsigned(n)); }

    static QString Tell(const Asked& policy, QDate day)
    {
        const Worth worth = Worth::Of(policy.key, day);
        Figure benefit = 0;    // The latest that the policy has paid by then. One that was held back comes with the premiums that are paid late.
        for (const ledger::SurvivalBenefit& paid : ledger::ReadSurvivalBenefits(Db(), {policy.key}).value(policy.key))
            if (paid.due <= day && !policy.paysLate) benefit = PaidOn(policy.key, paid.due);
        const auto shown = [](const Figure& figure) { return figure ? figure->ToText() : "n/a"; };
        return QString("cover %1, bonus %2, paid up %3, surrender %4, loan %5, benefit %6")
            .arg(shown(worth.RiskCover()), shown(worth.VestedBonus()), shown(worth.PaidUpValue()), shown(worth.SurrenderValue()), shown(worth.Loan()),
                 shown(benefit));
    }
    QDate Unpaid(int policy)
    {
        return db->Date("select min(DueDate) from PremiumDue where PolicyPropInternalNo = :policy and PremiumAmount > AdjustAmount",
                        {{"policy", policy}});
    }

    Asked Draw()
    {
        const QDate month(2010 + Below(8), 1 + Below(12), 1), begun = month.addDays(Below(4) ? Below(28) : month.daysInMonth() - 1);
        const int months = std::array{12, 6, 3, 1}[size_t(Below(4))];
        QDate unpaid = begun;
        while (unpaid <= Today()) unpaid = unpaid.addMonths(months);
        const char* mode = months == 12 ? "Y" : months == 6 ? "H" : months == 3 ? "Q" : "M";
        const int plan = std::array{14, 75, 93, 814, 820}[size_t(Below(5))];
        Asked policy{Policy(mode, begun, 20, 400 * months + Below(50), unpaid, {{"PlanInternalNo", plan}, {"SumAssured", 1'00'000}})};
        policy.paysLate = !Below(3);
        policy.story << QString("plan %1, %2, begun %3").arg(plan).arg(mode, Shown(begun)) + (policy.paysLate ? ", pays late" : "");
        return policy;
    }

    // The agent enters what was paid on the days of the premiums, and perhaps some more that are not due yet. Others pay all that they owe at once,
    // perhaps years later.
    void Pay(Asked& policy)
    {
        if (policy.paysLate) {
            const int owed =
                db->Int("select count(*) from PremiumDue where PolicyPropInternalNo = :policy and AdjustAmount = 0 and DueDate <= :today",
                        {{"policy", policy.key}, {"today", Today()}});
            if (!owed || Below(3)) return;
            policy.story << Shown(Today()) + ": paid what was due since " + Shown(Unpaid(policy.key));
            PayOn(policy, Today(), owed);
            return;
        }
        for (QDate due = Unpaid(policy.key); policy.pays && due.isValid() && due <= Today(); due = Unpaid(policy.key)) {
            // Who owes a single premium for the rest may never pay it.
            if (db->Value("select Mode from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy.key}}) == "P" && Below(2))
                policy.pays = false;
            else
                PayOn(policy, due, 1);
        }
        if (!policy.pays || Below(4) || !Unpaid(policy.key).isValid()) return;
        const int ahead = 1 + Below(3);
        PayOn(policy, Today(), ahead);
        policy.story << Shown(Today()) + ": paid ahead " + QString::number(ahead);
    }

    void PayOn(Asked& policy, QDate day, int instalments)
    {
        Deposit(policy.key, day, instalments);
        policy.conversion = 0;
    }

    void Convert(Asked& policy)
    {
        const QDate from = Unpaid(policy.key);
        if (!policy.pays || !from.isValid() || from <= Today()) return;
        if (policy.conversion && !Below(3)) {
            ledger::spdConversion(*db, policy.conversion);
            policy.conversion = 0;
            policy.story << Shown(Today()) + ": the conversion deleted";
            return;
        }
        const std::vector<Values> all{{{"SumAssured", 50'000}, {"Premium", 1'700}},
                                      {{"SumAssured", 3'00'000}, {"Premium", 9'000}},
                                      {{"Term", 15}, {"PremiumPayingTerm", 15}, {"Premium", 7'000}},
                                      {{"Mode", "M"}, {"Premium", 450}},
                                      {{"Mode", "Y"}, {"Premium", 5'200}},
                                      {{"Mode", "P"}, {"Premium", 40'000}, {"SumAssured", 80'000}},
                                      {{"Nominee", "Ravi"}}};
        // Of these plans, those that pay benefits on the way have only one term.
        const bool hasOneTerm = !ledger::ReadSurvivalBenefits(*db, {policy.key}).value(policy.key).empty();
        const Values& changes = all[size_t(Below(int(all.size())))];
        if (hasOneTerm && changes[0].first == "Term") return;
        policy.story << Shown(Today()) + (policy.conversion ? ": corrected" : ": converted") + " from " + Shown(from);
        for (const auto& [column, value] : changes) policy.story.back() += ' ' + column + ' ' + value.toString();
        if (policy.conversion)
            Change("Conversion", policy.conversion, changes);
        else
            policy.conversion = LedgerTest::Convert(policy.key, from, changes);
    }

    std::mt19937 dice{qEnvironmentVariable("SEED", "1").toUInt()};
};
BOTH_ENGINES(OnItsDay);

TEST_P(OnItsDay, APolicyIsWorthTheSameWheneverSomebodyAsks)
{
    db->Transaction([&] {
        for (const char* table : {"Surrender", "Bonus"}) {
            db->Run(QString("delete from ") + table);
            LoadRows(*db, table, sample::TariffLines(table));
        }
    });
    plans::ForgetTariff();
    std::vector<Asked> policies;
    for (int i = 0; i < 60; ++i) policies.push_back(Draw());
    int wrong = 0;
    for (int round = 0; round < 8 && wrong < 3; ++round) {
        TodayIs(Today().addMonths(Below(7)).addDays(1 + Below(28)));
        for (Asked& policy : policies) {
            if (db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :key", {{"key", policy.key}}) == "M") continue;
            Pay(policy);
            policy.told.try_emplace(Today(), Tell(policy, Today()));
            if (!Below(2)) Convert(policy);
            for (const auto& [day, told] : policy.told)
                if (const QString again = Tell(policy, day); again != told && ++wrong <= 3)
                    ADD_FAILURE() << "today " << qPrintable(Shown(Today())) << ", of " << qPrintable(Shown(day)) << "\n  told  " << qPrintable(told)
                                  << "\n  again " << qPrintable(again) << "\n  " << qPrintable(policy.story.join("\n  "));
        }
    }
}

// Its premium is stored as the mode of the first premiums had it. The tariff has no rates of the plan, so what is paid for the sum is its price.
TEST_P(OnItsDay, ARidersPremiumFollowsAConversionToAnotherMode)
{
    for (const char* table : {"BasicPremium", "RiderPremium"}) db->Run(QString("delete from ") + table);
    plans::ForgetTariff();
    const auto value = [&](int riderPremium, const char* mode, int instalments, QDate day) {
        const int policy =
            Policy("Y", D("15.3.2014"), 20, 24'000 + riderPremium, D("15.3.2024"), {{"PlanInternalNo", 814}, {"SumAssured", 2'00'000}});
        if (riderPremium)
            Put(*db, "PolicyProposalRider",
                {{"PolicyPropInternalNo", policy},
                 {"PolicyProposalRiderInternalNo", policy},
                 {"HolderInternalNo", 1},
                 {"RiderInternalNo", plans::newTermRider},
                 {"SumAssured", 1'00'000},
                 {"Premium", riderPremium}});
        LedgerTest::Convert(policy, D("15.3.2024"), {{"Mode", mode}, {"Premium", (24'000 + riderPremium) / instalments}});
        Deposit(policy, D("16.3.2024"), 1);
        return Worth::Of(policy, day).GuaranteedValue().value_or(0);
    };
    for (const auto& [mode, instalments] : {std::pair{"H", 2}, {"Q", 4}, {"M", 12}})
        for (const QDate day : {Today(), D("1.2.2024")}) {
            EXPECT_GT(value(0, mode, instalments, day), 0);
            EXPECT_EQ(value(6'000, mode, instalments, day), value(0, mode, instalments, day)) << mode << ' ' << qPrintable(Shown(day));
        }
}
