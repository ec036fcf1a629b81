/*
 * Checks the sums and dates that go into reminders about premiums and loans. A row of named values
 * is filled with a policy's terms, handed to AddPremiumFigures or AddLoanFigures and read back.
 * The day is fixed first, since tax, late fee, pending dues and the bank's debit hang on it. The
 * later tests store policies in the book, and there the mode in force on a due date decides
 * whether the bank collects.
 */
#include "communication/sms/Figures.h"
#include "ledger/Book.h"

using namespace sms;

class MessageFigures : public DatabaseTest {};
BOTH_ENGINES(MessageFigures);

// A yearly premium of 10,000 under a plan whose tax of 2.25 % ended on 21/9/2025.
TEST_P(MessageFigures, APremiumIsReckonedForTheDayOnWhichItCanBePaid)
{
    struct Case {
        QDate today, due;
        int withTax, lateFee;
        const char* why;
    };
    // Ahead of the due date, that date decides on the tax: 10,000 + 2.25 % is 10,225 for 10/9, but
    // 10,000 for 28/9, though today still has tax. Once overdue, today decides, and 10,000 * 9.5 %
    // / 12 = 79.17 gives the fee of 79.
    for (const Case& c : {Case{{2025, 9, 1}, {2025, 9, 10}, 10'225, 0, "due while there is tax"},
                          Case{{2025, 9, 10}, {2025, 9, 28}, 10'000, 0, "announced ahead: the tax of its due date"},
                          Case{{2025, 10, 15}, {2025, 9, 10}, 10'000, 79, "overdue: the tax of today, and a month of interest at 9.5 %"}}) {
        const ClockAt then(c.today);
        NamedValues row(QVariantMap{{"PlanInternalNo", 814},
                                    {"DOC", c.due.addYears(-8)},
                                    {"FUP", c.due},
                                    {"PremiumPayiTerm", 20},
                                    {"DueDate", c.due},
                                    {"Mode", "Y"},
                                    {"PremiumWithTax", {}},
                                    {"LateFee", {}}});
        row.SetAmount("ActualPremium", 10'000);
        AddPremiumFigures(row);
        EXPECT_EQ(row.Amount("PremiumWithTax"), c.withTax) << c.why;
        EXPECT_EQ(row.Amount("LateFee"), c.lateFee) << c.why;
    }
}

TEST_P(MessageFigures, PremiumsThatHavePiledUpAreAskedForTogether)
{
    const ClockAt today(QDate(2025, 9, 10));
    // FUP lies half a year before the due date, so by quarters the dues of 10/3, 10/6 and 10/9 are
    // pending.
    const auto figures = [](const QString& mode) {
        NamedValues row(QVariantMap{{"PlanInternalNo", 814},
                                    {"DOC", QDate(2017, 3, 10)},
                                    {"FUP", QDate(2025, 3, 10)},
                                    {"PremiumPayiTerm", 20},
                                    {"DueDate", QDate(2025, 9, 10)},
                                    {"Mode", mode},
                                    {"PremiumWithTax", {}},
                                    {"LateFee", {}},
                                    {"NoOfPremiumPending", {}},
                                    {"NetPremium", {}},
                                    {"ECSDate", {}}});
        row.SetAmount("ActualPremium", 4'000);
        AddPremiumFigures(row);
        return row;
    };
    const NamedValues quarterly = figures("Q");
    EXPECT_EQ(quarterly.Int("NoOfPremiumPending"), 3);
    EXPECT_EQ(quarterly.Amount("PremiumGST"), 3 * 90);
    // A year on 4,000 costs 380: 190 for the half-year since 10/3, 95 for the quarter since 10/6,
    // and nothing for the premium due today.
    EXPECT_EQ(quarterly.Amount("LateFee"), 285) << "half a year on 4,000 and a quarter on the next 4,000";
    EXPECT_EQ(quarterly.Amount("TotalPremiumWithoutTax"), 12'000);
    // A further 51 of tax comes on top of the 270 on the premiums, so the net sum is 12,000 + 285
    // + 321 = 12,606.
    EXPECT_EQ(quarterly.Amount("TotalGST"), 3 * 90 + 51);
    EXPECT_EQ(quarterly.Amount("NetPremium"), 12'000 + 285 + 3 * 90 + 51);
    EXPECT_EQ(quarterly.Text("ECSDate"), "");
    EXPECT_EQ(figures("P").Int("NoOfPremiumPending"), 1) << "what a conversion left to be paid at once";
    EXPECT_EQ(figures("E").Date("ECSDate"), QDate(2025, 9, 15)) << "the day on which the bank takes it";
    // The debit for a due on the 5th is tried on the 7th. By 10/9 those of 7/8 and 7/9 are past,
    // hence 7/10.
    EXPECT_EQ(GetDebitDay("1", {2025, 8, 5}), QDate(2025, 10, 7)) << "The debits of August and September have failed.";
}

// 40,000 at 9.5 %: interest of 1,900 for each half-year, which grows as well.
TEST_P(MessageFigures, ALoanAsksForAllInterestThatIsDue)
{
    const ClockAt today(QDate(2025, 3, 15));
    const auto document = [this](int key, const char* type, QDate date) {
        Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", key}, {"Type", type}, {"Date", date}});
    };
    for (const int policy : {10, 11}) {
        document(policy, "POL", {2016, 3, 15});
        Put(*db, "PolicyProposal", {{"PolicyPropInternalNo", policy}, {"PlanInternalNo", policy == 10 ? 814 : 820}});
    }
    document(30, "PLN", {2023, 3, 15});
    Put(*db, "Loan", {{"LoanInternalNo", 30}, {"PolicyPropInternalNo", 10}, {"Amount", 40'000}});
    // The dues run from 15/9/2023 to 15/9/2025. The fourth falls on today and counts, the fifth
    // lies ahead and must not: 4 * 1,900 = 7,600.
    for (int half = 1; half <= 5; ++half)
        Put(*db, "LoanInterestDue",
            {{"LoanInterestDueInternalNo", half}, {"LoanInternalNo", 30}, {"DueDate", QDate(2023, 3, 15).addMonths(6 * half)}, {"Amount", 1'900}});
    NamedValues row(QVariantMap{{"PolicyPropInternalNo", 10}, {"DueDate", QDate(2025, 3, 15)}, {"NetDueAmount", {}}});
    AddLoanFigures(row);
    EXPECT_EQ(row.Int("NoOfInterestPending"), 4);
    EXPECT_EQ(row.Amount("InterestAmount"), 7'600);
    // Half a year costs 1,900 * 4.75 % = 90.25. Three dues are late, by three, two and one
    // half-years, which makes 541.50 without compounding; interest on interest brings it to 560.
    EXPECT_EQ(row.Amount("LateFee"), 560);
    EXPECT_EQ(row.Amount("NetDueAmount"), 48'160);
    EXPECT_EQ(row.Date("FULI"), QDate(2023, 9, 15));
}

class PaidByBank : public LedgerTest {};
BOTH_ENGINES(PaidByBank);

TEST_P(PaidByBank, APolicyIsCollectedByItsModeOrItsTick)
{
    const QDate due = D("5.12.2024");
    Policy("E", D("5.1.2020"), 20, 1'000, due, {{"PolicyNo", "1"}});
    Policy("Y", D("5.1.2020"), 20, 11'500, due, {{"PolicyNo", "2"}, {"ECS", true}});
    Policy("Y", D("5.1.2020"), 20, 11'500, due, {{"PolicyNo", "3"}});
    for (const char* number : {"1", "2"}) EXPECT_TRUE(IsPaidByBank(number, due)) << number;
    for (const char* number : {"3", "123456789", "no such number"}) EXPECT_FALSE(IsPaidByBank(number, due)) << number;
}

// The premiums of December and January. The bank's debit of December isn't on record yet, so the policy itself still stands on its former terms.
TEST_P(PaidByBank, WhoPaysHimselfFromThenOnIsNotToldThatTheBankWill)
{
    TodayIs({2024, 12, 20});
    // debits holds the days expected for the December and the January due. On 20/12 the debit for
    // 5/12 is past, so its next try is 7/1, the same day as January's own. In the second case the
    // tick is there from the start, yet December, due under S, gets no debit.
    const struct {
        const char *before, *since;
        bool mark;
        const char* debits;
    } cases[] = {{"E", "Y", false, "7.1.2025 none"}, {"S", "E", true, "none 7.1.2025"}, {"E", "E", false, "7.1.2025 7.1.2025"}};
    for (int number = 0; const auto& c : cases) {
        const QString policyNo = QString::number(++number);
        const int policy = Policy(c.before, D("5.1.2020"), 20, 1'000, D("5.12.2024"), {{"PolicyNo", policyNo}, {"ECS", c.mark}});
        Convert(policy, D("5.1.2025"), {{"Mode", c.since}, {"Premium", *c.since == 'Y' ? 11'500 : 1'010}});
        QStringList debits;
        for (const char* due : {"5.12.2024", "5.1.2025"}) {
            // Mode is the former one for both dues, so January's answer has to come from the
            // recorded conversion and not from the row.
            NamedValues row(QVariantMap{{"PolicyNo", policyNo}, {"Mode", c.before}, {"DueDate", D(due)}, {"ECSDate", {}}});
            AddPremiumFigures(row);
            debits << Shown(row.Date("ECSDate"));
        }
        EXPECT_EQ(debits.join(' '), c.debits) << c.before << c.since;
    }
}
