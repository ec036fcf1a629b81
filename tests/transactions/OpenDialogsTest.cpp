/*
 * Compares the ledger of premiums with a plain reckoning of the same papers, for policies and
 * dialogs drawn at random. For one policy several dialogs are begun, some are filled at once, then
 * they are shuffled and saved one after the other. What was really saved goes as a Paper into
 * `entered`, and Reckon works out from it the rows that the database should hold.
 */
#include "ledger/PlainAccount.h"
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"
#include <random>

// Deposits and conversions of one policy whose dialogs are open together, and are saved in any order. POLICIES=1000 tries that many.
class OpenDialogs : public DocumentBook {
protected:
    using Paper = plain::Paper;
    // An open document and the plain record of it. `isFilled` tells whether it knew the policy
    // before the others were saved.
    struct Dialog {
        std::unique_ptr<EntityModule> module;
        Paper paper;
        bool isFilled = false;
    };

    // A number from 0 to n - 1. The draws share one sequence, so one draw more or less changes all
    // cases after it for the same SEED.
    int Below(int n) { return int(dice() % unsigned(n)); }

    void Fill(Dialog& dialog, int policy)
    {
        dialog.isFilled = true;
        EntityModule& module = *dialog.module;
        if (dialog.paper.kind == Paper::Deposit) {
            const Row d = DocumentBook::Fill(module, {{"Date", dialog.paper.date}, {policyKey, policy}});
            // One time in three it pays a single instalment instead of the proposed number.
            if (d.Int("NoOfInstallment") && !Below(3)) d["NoOfInstallment"] = 1;
        } else {
            const QString mode = std::array{"Y", "H", "Q", "E"}[size_t(Below(4))];
            DocumentBook::Fill(module, {{policyKey, policy}, {"Mode", mode}, {"Premium", 1'000 + Below(5'000)}});
        }
    }
    // Whoever is told that the policy has changed meanwhile looks at it and saves again.
    static bool SaveAtLast(EntityModule& module)
    {
        // Only the refusal for a change by another user is tried again, up to three saves in all.
        // Any other refusal ends it as not saved.
        for (int i = 0; i < 3; ++i)
            if (const QString refusal = Save(module); !refusal.startsWith("Another user")) return refusal.isEmpty();
        return false;
    }
    static void Note(Dialog& dialog)
    {
        const Row d = dialog.module->Set().Current();
        Paper& paper = dialog.paper;
        // Read after the save, when the key exists and the row holds what was stored.
        paper.key = dialog.module->Key().toInt();
        if (paper.kind == Paper::Deposit) {
            paper.instalments = d.Int("NoOfInstallment");
            return;
        }
        paper.date = d.Date("ApplicableFrom");
        paper.mode = d.Text("Mode")[0].toLatin1();
        paper.premium = int(d.Amount("Premium").ToDouble());
    }
    // Rows in the order of their keys, so their sequence is compared too. An unpaid premium shows
    // 0 as its deposit.
    QStringList Dues(int policy)
    {
        return Stored("select DueDate, PremiumAmount, coalesce(PremiumDepositInternalNo, 0) as Term from PremiumDue where PolicyPropInternalNo = " +
                      QString::number(policy) + " order by PremiumDueInternalNo");
    }

    std::mt19937 dice{qEnvironmentVariable("SEED", "20261226").toUInt()};
};
BOTH_ENGINES(OpenDialogs);

TEST_P(OpenDialogs, CountInTheOrderOfTheirSaves)
{
    const int count = qEnvironmentVariable("POLICIES", "40").toInt();
    int saved = 0;
    for (int round = 0; round < count && !HasFailure(); ++round) {
        const char mode = "YHQE"[Below(4)];
        plain::Policy entered{.begun = {2016, 3, 15}, .terms = {.mode = mode, .term = 20, .years = 20, .premium = 10'000}};
        // With 12 months between premiums, 132 / 12 gives 11 choices: the first unpaid one falls
        // on 15 March of 2017 to 2027.
        entered.firstUnpaid = entered.begun.addMonths(entered.terms.Months() * (1 + Below(132 / entered.terms.Months())));
        const int policy = AddPolicy(entered.begun, entered.firstUnpaid, QString(mode));
        std::vector<Dialog> dialogs;
        for (int i = 2 + Below(3); i > 0; --i) {
            dialogs.push_back({MakeModule(*db, Below(5) < 3 ? PremiumDeposit() : Conversion()), {}});
            Dialog& dialog = dialogs.back();
            dialog.paper = {.kind = dialog.module->entity.document == "PDP" ? Paper::Deposit : Paper::Conversion, .date = Today().addDays(-i)};
            dialog.module->FormRefresh();
            // A third of the dialogs stay without a policy until their turn to save, and so begin
            // from what the earlier ones left.
            if (Below(3)) Fill(dialog, policy);
        }
        std::ranges::shuffle(dialogs, dice);
        for (Dialog& dialog : dialogs) {
            if (!dialog.isFilled) Fill(dialog, policy);
            if (!dialog.module->IsNew() || !SaveAtLast(*dialog.module)) continue;    // a conversion of that day is stored
            Note(dialog);
            // Added in the order of the saves, not of the dates: Reckon has to follow the same
            // order.
            entered.papers.push_back(dialog.paper);
            ++saved;
            if (dialog.paper.kind != Paper::Deposit) continue;
            EXPECT_EQ(db->Amount("select sum(PremiumAmount) from PremiumDue where PremiumDepositInternalNo = :key", {{"key", dialog.paper.key}}),
                      dialog.module->Set().Current().Amount("PremiumAmount"));
        }
        QStringList expected;
        for (const plain::Premium& p : Reckon(entered).premiums) expected << QString("%1 %2 %3").arg(FormatDate(p.due)).arg(p.amount).arg(p.paidBy);
        EXPECT_EQ(Dues(policy), expected) << mode << ' ' << qPrintable(FormatDate(entered.firstUnpaid));
    }
    // More than one paper per policy on average must have been saved, or the comparison would show
    // little about dialogs that meet.
    EXPECT_GT(saved, count);
}
