/*
 * Checks how the loans on a policy, their half-yearly interest dues and the deposits that pay them
 * back act on one another. Loan and Repay enter a transaction with usual values, a ledger function
 * deletes one or Change corrects it, and Book turns the Loan and LoanInterestDue tables into short
 * lines to compare. The steps of a test build on one another in one database, so a step put in
 * between shifts what the later ones expect. Dues run from the first unpaid date up to the
 * maturity of the policy, and the expected counts follow from that.
 */
#include "ledger/Loans.h"
#include "ledger/Book.h"
#include "ledger/Deletes.h"

class Loans : public LedgerTest {
protected:
    int Loan(QDate date, Money amount, Values more = {})
    {
        // What the caller passes wins over these defaults, so a test names just the values it
        // cares about, such as another first due date.
        more = Or(more, {{"PolicyPropInternalNo", policy},
                         {"Amount", QVariant::fromValue(amount)},
                         {"FirstUnpaidLoanInstallmentDate", D("15.3.2023")},
                         {"FirstInstallment", 2'100},
                         {"RemainingInstallment", 2'300},
                         {"ToDate", D("15.3.2034")}});
        return Enter("Loan", "PLN", date, more);
    }
    int Repay(QDate date, int dues, Money principal = 0, Values more = {})
    {
        // Here more adds columns, such as the terms in balance that a part repayment needs for the
        // loan that goes on. It is not meant to replace the four values below, which are appended
        // without Or.
        more.insert(more.end(), {{"InterestPaymentDetailInternalNo", db->GetNextId("InterestPayment")},
                                 {"PolicyPropInternalNo", policy},
                                 {"NoOfInstallment", dues},
                                 {"Principal", QVariant::fromValue(principal)}});
        return Enter("InterestPayment", "PLD", date, more);
    }
    // "50000: 23 dues from 15.3.2023 of 2100, 2300" for each loan that runs or has paid dues.
    QStringList Book()
    {
        QStringList lines;
        RecordSet loans(*db, "select * from Loan order by LoanInternalNo");
        RecordSet dues(*db, "select * from LoanInterestDue where LoanInternalNo = :loan order by DueDate");
        loans.Open();
        for (int i = 0; i < loans.Count(); ++i) {
            dues.Open({{"loan", loans.At(i).Value("LoanInternalNo")}});
            QString line = loans.At(i).Amount("Amount").ToText() + (loans.At(i).Has("InterestPaymentInternalNo") ? " closed" : "");
            // Paid dues are counted from the front, which relies on the order by DueDate and on
            // payments settling the earliest due first. A paid due behind an unpaid one would be
            // shown as open.
            int paid = 0;
            while (paid < dues.Count() && dues.At(paid).Has("InterestPaymentInternalNo")) ++paid;
            if (paid) line += ", " + QString::number(paid) + " paid";
            if (paid < dues.Count()) {
                const Row first = dues.At(paid), last = dues.At(dues.Count() - 1);
                line += ", " + QString::number(dues.Count() - paid) + " open from " + Shown(first.Date("DueDate")) + " of " +
                        first.Amount("Amount").ToText() + ", " + last.Amount("Amount").ToText();
            }
            lines << line;
        }
        return lines;
    }
    // Runs anew for each test, once LedgerTest has been constructed. It isn't const, since a test
    // may put another policy here and Loan and Repay then work on that one.
    int policy = Policy("Y", D("15.3.2014"), 20, 12'000, D("15.3.2025"));
    const Values balance{{"FirstUnpaidLoanInstallmentDate", D("15.3.2024")}, {"FirstInstallment", 1'350}, {"RemainingInstallment", 1'380}};
};
BOTH_ENGINES(Loans);

TEST_P(Loans, DepositsAndNewerLoansCloseThem)
{
    Loan(D("1.10.2022"), 50'000);
    // The policy began on 15.3.2014 for 20 years and matures on 15.3.2034. Half-yearly dates from
    // 15.3.2023 up to and including that day make 11 * 2 + 1 = 23 dues.
    EXPECT_EQ(Book(), QStringList{"50000, 23 open from 15.3.2023 of 2100, 2300"});
    const int due = db->Int("select max(LoanInterestDueInternalNo) from LoanInterestDue");
    Repay(D("20.3.2023"), 1);
    EXPECT_EQ(Book(), QStringList{"50000, 1 paid, 22 open from 15.9.2023 of 2300, 2300"});
    // The highest key is as before, so a payment of interest alone marks the existing due and
    // doesn't write the dues anew.
    EXPECT_EQ(db->Int("select max(LoanInterestDueInternalNo) from LoanInterestDue"), due);

    const int deposit = Repay(D("20.9.2023"), 1, 20'000, balance);
    // The deposit pays a second due and closes the loan, whose other 21 dues vanish. The balance
    // of 50000 - 20000 goes on as a loan of its own with the terms passed in balance.
    EXPECT_EQ(Book(), (QStringList{"50000 closed, 2 paid", "30000, 21 open from 15.3.2024 of 1350, 1380"}));
    EXPECT_EQ(db->Int("select InterestPaymentInternalNo from Loan where Amount = 50000"), deposit);

    ledger::spdInterestPayment(*db, deposit);
    EXPECT_EQ(Book(), QStringList{"50000, 1 paid, 22 open from 15.9.2023 of 2300, 2300"});

    const int newer = Loan(D("1.12.2023"), 80'000, {{"FirstUnpaidLoanInstallmentDate", D("15.3.2024")}});
    // A newer loan closes the older one as well, though no due is paid by it. Deleting the newer
    // loan must then bring back the 22 open dues.
    EXPECT_EQ(Book(), (QStringList{"50000 closed, 1 paid", "80000, 21 open from 15.3.2024 of 2100, 2300"}));
    ledger::spdLoan(*db, newer);
    EXPECT_EQ(Book(), QStringList{"50000, 1 paid, 22 open from 15.9.2023 of 2300, 2300"});

    Repay(D("20.9.2023"), 1, 50'000);
    // Repaying the whole principal still leaves a row for the balance, of 0 and closed at once, so
    // no terms for further interest are passed.
    EXPECT_EQ(Book(), (QStringList{"50000 closed, 2 paid", "0 closed"}));
    EXPECT_EQ(db->Int("select count(*) from LoanInterestDue where InterestPaymentInternalNo is null"), 0);

    ledger::spdPolicyProposal(*db, policy);
    for (const QString table : {"PremiumDue", "Loan", "LoanInterestDue", "InterestPayment", "InsuranceTransaction"})
        EXPECT_EQ(db->Int("select count(*) from " + table), 0) << qPrintable(table);
}

TEST_P(Loans, NothingChangesBeforePrincipalWasRepaid)
{
    const int loan = Loan(D("1.10.2022"), 50'000);
    const int first = Repay(D("20.9.2023"), 2, 10'000, balance);
    const int second = Repay(D("20.3.2024"), 1, 5'000, balance);
    const QStringList book = Book();
    const QString entered = "Loan Deposit details have been entered after this Date. So this ";
    const QString through = "This record is entered through Loan Deposit and therefore can be changed through Loan Deposit only.";
    EXPECT_EQ(Refused([&] { ledger::spdLoan(*db, loan); }), entered + "Loan cannot be deleted");
    EXPECT_EQ(Refused([&] { Change("Loan", loan, {{"Amount", 60'000}}); }), entered + "Loan cannot be changed");
    EXPECT_EQ(Refused([&] { Change("InsuranceTransaction", loan, {{"Date", D("1.4.2024")}}); }), entered + "Loan cannot be changed");
    // The last deposit is of 20.3.2024, so a loan of the day before comes too early. One of the
    // same day, entered later, is accepted below.
    EXPECT_EQ(Refused([&] { Loan(D("19.3.2024"), 90'000); }), entered + "Loan cannot be entered");
    EXPECT_EQ(Refused([&] { ledger::spdInterestPayment(*db, first); }), entered + "Loan Deposit cannot be deleted");
    EXPECT_EQ(Refused([&] { Repay(D("1.1.2024"), 0, 1'000, balance); }), entered + "Loan Deposit cannot be entered");
    // The loan that goes on after a deposit bears the number of that deposit, so first and second
    // serve as keys of Loan too.
    EXPECT_EQ(Refused([&] { ledger::spdLoan(*db, first); }), through);
    EXPECT_EQ(Refused([&] { Change("Loan", second, {{"Amount", 1}}); }), through);
    EXPECT_EQ(Book(), book);
    // The charge has no bearing on principal or dues, so it may be changed even after deposits.
    EXPECT_EQ(Refused([&] { Change("Loan", loan, {{"xCharge", 100}}); }), "done");
    int again = 0;
    EXPECT_EQ(Refused([&] { again = Loan(D("20.3.2024"), 90'000); }), "done") << "repaid and lent anew on one day";
    EXPECT_EQ(Refused([&] { Change("Loan", again, {{"Amount", 80'000}}); }), "done");
    EXPECT_EQ(Refused([&] { ledger::spdLoan(*db, again); }), "done");
    EXPECT_EQ(Book(), book);
    // Deleting works from the newest entry back: the second deposit, the first, then the loan. The
    // first deposit was refused above while the second one stood.
    EXPECT_EQ(Refused([&] { ledger::spdInterestPayment(*db, second); }), "done");
    EXPECT_EQ(Refused([&] { ledger::spdInterestPayment(*db, first); }), "done");
    EXPECT_EQ(Refused([&] { ledger::spdLoan(*db, loan); }), "done");
    EXPECT_EQ(db->Int("select count(*) from Loan") + db->Int("select count(*) from LoanInterestDue"), 0);
}

TEST_P(Loans, OnOneDayTheOrderOfEntryDecides)
{
    const int loan = Loan(D("20.9.2023"), 50'000);
    Repay(D("20.9.2023"), 0, 10'000, balance);
    EXPECT_EQ(Refused([&] { ledger::spdLoan(*db, loan); }), "Loan Deposit details have been entered after this Date. So this Loan cannot be deleted");
}

// The interest of 15 March is paid before a newer loan, whose delete leaves it paid.
TEST_P(Loans, InterestThatWasPaidAheadStaysPaid)
{
    Loan(D("1.10.2022"), 50'000);
    Repay(D("1.3.2023"), 1);
    const int newer = Loan(D("5.3.2023"), 60'000, {{"FirstUnpaidLoanInstallmentDate", D("15.9.2023")}});
    // The open dues must start again after the last paid one, on 15.9.2023, and not on the first
    // date after the loan, which would charge 15 March twice.
    ledger::spdLoan(*db, newer);
    EXPECT_EQ(Book(), QStringList{"50000, 1 paid, 22 open from 15.9.2023 of 2300, 2300"});
}

TEST_P(Loans, InterestFallsDueUntilThePolicyMaturesOnTheTermsThatHoldNow)
{
    Loan(D("1.10.2022"), 50'000);
    const QString toTheEnd = "50000, 23 open from 15.3.2023 of 2100, 2300";
    EXPECT_EQ(Book(), QStringList(toTheEnd));
    const int shorter = Convert(policy, D("15.3.2025"), {{"Term", 15}, {"PremiumPayingTerm", 15}});
    // A term of 15 years ends on 15.3.2029, which leaves 6 * 2 + 1 = 13 dues.
    EXPECT_EQ(Book(), QStringList("50000, 13 open from 15.3.2023 of 2100, 2300"));
    ledger::spdConversion(*db, shorter);
    EXPECT_EQ(Book(), QStringList(toTheEnd));
}

// Plan 149 covers the life up to the age of 100. A loan from the time before its maturity is taken off what is paid then.
TEST_P(Loans, GoOnAfterTheTermWhereTheCoverDoes)
{
    // Plan 149 goes on bearing interest for a loan granted after the term, while plan 14 has no
    // dues left then. A loan granted before the maturity stops at 15.3.2024 under both plans.
    for (const auto& [plan, granted, lastDue] :
         {std::tuple{149, "1.4.2024", "15.3.2080"}, {149, "1.10.2023", "15.3.2024"}, {14, "1.10.2023", "15.3.2024"}, {14, "1.4.2024", "none"}}) {
        const int old = Policy("Y", D("15.3.2004"), 20, 12'000, D("15.3.2024"), {{"PlanInternalNo", plan}});
        const QDate day = D(granted);
        Loan(day, 10'000, {{"PolicyPropInternalNo", old}, {"FirstUnpaidLoanInstallmentDate", day.month() == 4 ? D("15.9.2024") : D("15.3.2024")}});
        EXPECT_EQ(Shown(db->Date("select max(DueDate) from LoanInterestDue as d join Loan as l on l.LoanInternalNo = d.LoanInternalNo "
                                 "where l.PolicyPropInternalNo = :policy",
                                 {{"policy", old}})),
                  lastDue)
            << plan << ' ' << granted;
    }
}

// Interest falls due on the half-yearly dates of the policy: on the first one after the loan, unless the insurer's paper has told another.
TEST_P(Loans, InterestFallsDueOnTheDatesOfTheRightCommencement)
{
    Loan(D("1.10.2022"), 50'000);
    Repay(D("20.3.2023"), 1);
    const auto correct = [&](const char* day) {
        Change("InsuranceTransaction", policy, {{"Date", D(day)}});
        return Book().join("; ");
    };
    const QString before = Book().join("; ");
    // The paid due stands for the first date after the loan of 1.10.2022. With 2 April and 2
    // October that is 2.10.2022, so 2.4.2023 is the next. With 28 March and 28 September it is
    // 28.3.2023, so 28.9.2023 follows.
    EXPECT_EQ(correct("2.4.2014"), "50000, 1 paid, 23 open from 2.4.2023 of 2300, 2300");
    EXPECT_EQ(correct("15.3.2013"), "50000, 1 paid, 20 open from 15.9.2023 of 2300, 2300");
    EXPECT_EQ(correct("28.9.2014"), "50000, 1 paid, 23 open from 28.9.2023 of 2300, 2300");
    EXPECT_EQ(correct("15.3.2014"), before);
    // The date told here isn't among the half-yearly dates of 15 March, but it fits the
    // commencement corrected next and must survive that.
    Loan(D("20.10.2023"), 60'000, {{"FirstUnpaidLoanInstallmentDate", D("2.4.2024")}});
    EXPECT_TRUE(correct("2.4.2014").endsWith("60000, 21 open from 2.4.2024 of 2100, 2300")) << Book().join("; ").toStdString();
}

// What is overdue today, and what falls due with the maturity. The dues of September and March are paid in time. A short month has cut their day.
TEST_P(Loans, AreTakenOffAMaturityWithTheInterestOfItsDay)
{
    policy = Policy("Y", D("31.8.2005"), 20, 12'000, D("31.8.2024"), {{"PolicyNo", "2"}});
    const auto owed = [&](const char* day) {
        TodayIs(D(day));
        const ledger::LoanDebt debt = ledger::ReadDebtsAtMaturity(*db, {policy}).value(policy);
        return (debt.loan.ToText() + " and " + debt.interest.ToText()).toStdString();
    };
    EXPECT_EQ(owed("10.6.2024"), "0 and 0");
    Loan(D("1.10.2022"), 50'000, {{"FirstUnpaidLoanInstallmentDate", D("28.2.2023")}});
    // Overdue are 2100 + 2300 + 2300 of February 2023, August 2023 and February 2024. With the
    // 2300 due at the maturity on 31.8.2025 that makes 9000.
    EXPECT_EQ(owed("10.6.2024"), "50000 and 9000") << "nobody has ever paid interest";
    Repay(D("10.6.2024"), 3);
    EXPECT_EQ(owed("10.6.2024"), "50000 and 2300");
    // The three dues since the payment are open by the maturity, 3 * 2300 = 6900, and no more are
    // added after it.
    for (const char* day : {"31.8.2025", "1.6.2026"}) EXPECT_EQ(owed(day), "50000 and 6900") << day;
    Loan(D("1.9.2024"), 80'000, {{"FirstUnpaidLoanInstallmentDate", D("28.2.2025")}});
    EXPECT_EQ(owed("1.9.2024"), "80000 and 2300") << "it includes the one before";
    Repay(D("20.7.2025"), 2);
    EXPECT_EQ(owed("20.7.2025"), "80000 and 0") << "paid ahead";
    Repay(D("21.7.2025"), 0, 80'000);
    EXPECT_EQ(owed("21.7.2025"), "0 and 0");
}
