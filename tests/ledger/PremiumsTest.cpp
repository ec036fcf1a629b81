#include "Book.h"
#include "ledger/Deletes.h"

class Premiums : public LedgerTest {};
BOTH_ENGINES(Premiums);

TEST_P(Premiums, DuesBeginWhereTheAgentSaysSo)
{
    const struct {
        const char* mode;
        QDate commencement;
        int years;
        Money premium;
        QDate firstUnpaid;
        int rows;
        const char *first, *last, *standing;
    } cases[]{
        {"Y", D("15.3.2014"), 20, 12'000, D("15.3.2025"), 9, "15.3.2025 12000", "15.3.2033 12000", "15.3.2025 I"},
        {"Q", D("15.3.2014"), 20, 3'000, D("15.9.2023"), 42, "15.9.2023 3000", "15.12.2033 3000", "15.9.2023 E"},
        {"P", D("1.5.2023"), 1, 50'000, {}, 1, "1.5.2023 50000 by 0", "1.5.2023 50000 by 0", "none F"},
        {"M", D("31.1.2022"), 2, 1'000, D("28.2.2022"), 23, "28.2.2022 1000", "28.12.2023 1000", "28.2.2022 L"},
        // the first premium went with the proposal
        {"H", D("1.4.2024"), 15, 2'000, {}, 29, "1.10.2024 2000", "1.10.2038 2000", "1.10.2024 I"},
        {"X", D("1.4.2024"), 15, 2'000, D("1.4.2024"), 0, "", "", "1.4.2024 L"},
    };
    for (const auto& c : cases) {
        const int policy = Policy(c.mode, c.commencement, c.years, c.premium, c.firstUnpaid, {{"Term", c.years < 15 ? 10 : 20}});
        const QStringList dues = Dues(policy);
        EXPECT_EQ(dues.size(), c.rows);
        EXPECT_EQ(dues.value(0), c.first);
        EXPECT_EQ(dues.value(dues.size() - 1), c.last);
        EXPECT_EQ(Standing(policy), c.standing);
    }
}
