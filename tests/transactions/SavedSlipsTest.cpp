/*
 * Enters the same document twice on two equal policies, once correctly and once with one wrong
 * field that is corrected in a second save, and compares all that the book then holds. The cases
 * cover conversions, deposits, claims, loans and interest payments. For each one a fresh policy is
 * added, a loan where the case needs it, and then the document. Any proposal that was derived from
 * the wrong value and survived the correction shows up as a difference.
 */
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"
#include "transactions/loans/Loans.h"

// A new document is saved with a slip in one field, which is put right afterwards. The book is then the same as if it had been right at once: what
// the program itself had proposed for the wrong value is nobody's own.
class SavedSlips : public DocumentBook {
protected:
    // Collects terms, dues, deposits, loans, interest and claims of one policy as text. Internal
    // numbers aren't selected, because they differ between the two policies even when the books
    // agree. Sorting by the first two columns keeps the order of storage out of the comparison.
    QStringList Book(int policy)
    {
        QStringList book;
        for (const char* sql :
             {"select Term, PremiumPayiTerm, Mode, SumAssured, Premium, LastUnPaidPremium, PolicyStatus from PolicyProposal",
              "select DueDate, PremiumAmount, AdjustAmount from PremiumDue", "select NoOfInstallment, PremiumAmount, LateFee from PremiumDeposit",
              "select Amount, Interest, FirstUnpaidLoanInstallmentDate, FirstInstallment, RemainingInstallment, ToDate from Loan",
              "select d.DueDate, d.Amount from Loan join LoanInterestDue as d on d.LoanInternalNo = Loan.LoanInternalNo",
              "select NoOfInstallment, InterestAmount, Principal, LateFee, FirstInstallment, RemainingInstallment from InterestPayment",
              "select MaturityType, Amount from Maturity"})
            book << Stored(QString("%1 where PolicyPropInternalNo = %2 order by 1, 2").arg(sql).arg(policy)).join(" / ");
        return book;
    }
};
BOTH_ENGINES(SavedSlips);

TEST_P(SavedSlips, LeaveNoTraceInANewDocument)
{
    const QDate today(2026, 12, 26), due(2026, 9, 15), dueBefore(2026, 3, 15);
    const Values lent{{"Date", QDate(2025, 10, 20)}, {"Amount", 40'000}}, lentThisYear{{"Date", QDate(2026, 3, 20)}, {"Amount", 40'000}};
    const QDate beforeDue(2026, 8, 10);
    // One case holds the correct entries, the column to get wrong and the wrong value. The first
    // unpaid premium is 15/09/2026 unless the case says otherwise, and a loan is added beforehand
    // only where one is given.
    const struct {
        Entity entity;
        Values right;
        QString column;
        QVariant wrong;
        QDate unpaid{2026, 9, 15};
        Values loan{};
    } cases[] = {
        {Conversion(), {{"Date", due}, {"Mode", "Q"}}, "Mode", "M"},
        {Conversion(), {{"Date", due}, {"SumAssured", 1'00'000}}, "SumAssured", 1'50'000},
        {Conversion(), {{"Date", due}, {"Term", 25}}, "Term", 28},
        {PremiumDeposit(), {{"Date", today}, {"NoOfInstallment", 1}}, "NoOfInstallment", 2, dueBefore},
        {PremiumDeposit(), {{"Date", today}, {"NoOfInstallment", 1}}, "Date", QDate(2026, 6, 1), dueBefore},
        {Claim(), {{"MaturityType", "SU"}, {"Date", today}, {"Amount", 5'000}}, "Date", QDate(2026, 10, 1), due, lent},
        {Claim(), {{"MaturityType", "SU"}, {"Date", today}, {"Amount", 5'000}}, "MaturityType", "DT"},
        {Loan(), {{"Date", QDate(2026, 6, 10)}, {"Amount", 60'000}}, "Date", today},
        {Loan(), {{"Date", today}, {"Amount", 60'000}}, "Amount", 50'000, due, lent},
        {Loan(), {{"Date", today}, {"Amount", 60'000}}, "Date", QDate(2026, 12, 2), due, lent},
        {InterestPayment(), {{"Date", today}, {"NoOfInstallment", 1}}, "NoOfInstallment", 2, due, lent},
        {InterestPayment(), {{"Date", today}, {"NoOfInstallment", 2}, {"Principal", 40'000}}, "Principal", 4'000, due, lent},
        {InterestPayment(), {{"Date", today}, {"NoOfInstallment", 2}, {"Principal", 40'000}}, "Date", QDate(2026, 12, 20), due, lent},
        {InterestPayment(), {{"Date", today}, {"NoOfInstallment", 2}, {"Principal", 4'000}}, "Date", QDate(2026, 9, 20), due, lent},
        // The next due is paid ahead, or isn't.
        {InterestPayment(), {{"Date", beforeDue}, {"NoOfInstallment", 0}, {"Principal", 4'000}}, "NoOfInstallment", 1, due, lentThisYear},
        {InterestPayment(), {{"Date", beforeDue}, {"NoOfInstallment", 1}, {"Principal", 4'000}}, "NoOfInstallment", 0, due, lentThisYear},
        // What only the insurer's paper says stays.
        {PremiumDeposit(), {{"Date", today}, {"NoOfInstallment", 1}, {"LateFee", 77}}, "Date", QDate(2026, 6, 1), dueBefore},
        {Loan(), {{"Date", QDate(2026, 6, 10)}, {"Amount", 60'000}, {"Interest", 777}, {"RemainingInstallment", 2'900}}, "Date", today, due, lent},
        {InterestPayment(), {{"Date", today}, {"NoOfInstallment", 1}, {"InterestAmount", 777}}, "Date", QDate(2026, 9, 20), due, lent},
    };
    for (const auto& c : cases) {
        std::vector<QStringList> books;
        for (const bool slips : {false, true}) {
            const int policy = AddPolicy({2016, 3, 15}, c.unpaid, "H");
            // Puts the policy in front of the other values, as the form's proposals depend on it.
            // The comma makes the lambda return the changed copy and not the iterator of insert.
            const auto of = [&](Values typed) { return typed.insert(typed.begin(), {policyKey, policy}), typed; };
            if (!c.loan.empty()) Add(Loan(), of(c.loan));
            Values typed = of(c.right);
            // The column has to be among the correct entries, since the result of the search is
            // used without a check.
            QVariant& value = std::ranges::find(typed, c.column, &Values::value_type::first)->second;
            // Copied before the slip overwrites the entry that the reference points to.
            const QVariant right = value;
            if (slips) value = c.wrong;
            const int key = Add(c.entity, typed);
            if (slips) {
                // A new module loads the stored record, so the correction starts from what was
                // saved and not from what the first form still remembered.
                const auto again = MakeModule(*db, c.entity);
                again->FormShowRecord(key);
                Fill(*again, {{c.column, right}});
                EXPECT_EQ(Save(*again), "");
            }
            books.push_back(Book(policy));
        }
        // The first book is the one without a slip, as false comes first in the loop.
        EXPECT_EQ(books[1], books[0]) << qPrintable(c.entity.name + ": " + c.column + ' ' + c.wrong.toString());
    }
}
