#include "core/Modes.h"
#include "ledger/Records.h"

namespace ledger {

void PostOtherPremiums(Database& db, const Keys& otherPolicies)
{
    const auto byDate = [](std::vector<Row> rows, Name date) {
        std::stable_sort(rows.begin(), rows.end(), [&](Row a, Row b) { return a.Date(date) < b.Date(date); });
        return rows;
    };
    db.Transaction([&] {
        for (const Keys& some : InParts(otherPolicies, 200)) {
            const auto read = [&](const QString& table) { return std::make_unique<Belongings>(db, table, "OtherPolicyInternalNo", some); };
            const auto policies = read("OtherPolicy"), deposits = read("OtherPremiumDeposit"), dues = read("OtherPolicyPremium");
            for (int i = 0; i < policies->Count(); ++i) {
                const Row policy = policies->At(i);
                const int key = policy.Int("OtherPolicyInternalNo");
                const std::vector<Row> rows = byDate(dues->Of(key), "DueDate");
                auto due = rows.begin();
                for (const Row& deposit : byDate(deposits->Of(key), "Date"))
                    for (int n = deposit.Int("NoOfInstallment"); n > 0 && due != rows.end(); --n, ++due)
                        (*due)["OtherPremiumDepositInternalNo"] = deposit.Value("OtherPremiumDepositInternalNo");
                if (due != rows.end())
                    policy["LastUnPaidPremium"] = due->Date("DueDate");
                else if (!rows.empty())    // without dues it is a general insurer's renewal date, which stays as typed
                    policy["LastUnPaidPremium"] =
                        policy.Text("Mode") == "P" ? QDate() : AddOneInstalment(policy.Text("Mode"), rows.back().Date("DueDate"));
                for (; due != rows.end(); ++due) (*due)["OtherPremiumDepositInternalNo"] = QVariant();
            }
            Write(db, {dues.get(), policies.get()});
        }
    });
}

}
