/*
 * Takes every sample policy whose key is divisible by four and saves what the dialogs fill in for
 * it: a premium deposit, loan interest, a loan, four types of claim and a change of mode. Every
 * save has to come back without a refusal. One set of modules serves all policies, so FormRefresh
 * has to clear a form before the next policy key goes in. The saves run in transactions that are
 * abandoned, so no attempt sees the result of another. The counts at the end show that the
 * conditions didn't skip nearly everything.
 */
#include "clients/policies/TdmPolicy.h"
#include "core/LookUps.h"
#include "fixtures/SampleTest.h"
#include "ledger/Ledger.h"
#include "support/Answers.h"
#include "support/Refusal.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/PremiumDeposit.h"
#include "transactions/loans/Loans.h"

// What the dialogs propose for a policy of the sample book they also take, whatever its plan and mode are. The shared book is left as it was.
class Proposed : public sample::SampleTest {
protected:
    QString Refused(const std::function<void()>& work)
    {
        // Declared outside the transaction, so that the text outlives the rollback.
        QString refusal;
        try {
            db.Transaction([&] {
                refusal = RefusalOf(work);
                // Thrown after accepted work too, because a normal return would let the
                // transaction keep what was saved.
                throw Abort{};
            });
        } catch (const Abort&) {
        }
        return refusal;
    }
    Answers answers;
};
BOTH_ENGINES(Proposed);

TEST_P(Proposed, IsTaken)
{
    if (db.inSave.empty()) ledger::Attach(db);
    EntityModule deposit(db, PremiumDeposit()), interest(db, InterestPayment()), conversion(db, Conversion()), loan(db, Loan()), claim(db, Claim());
    int paid = 0, changed = 0, lent = 0;
    for (QSqlQuery row = db.Run("select PolicyPropInternalNo from PolicyProposal where PolicyStatus in ('I', 'E', 'R', 'L', 'F')"); row.next();) {
        const TdmPolicy policy(row.value(0).toInt());
        const int key = policy.PolicyPropInternalNo;
        if (key % 4) continue;
        SCOPED_TRACE(policy.PolicyNo.toStdString() + ", " + policy.Mode.toStdString() + " since " + policy.DOC.toString(Qt::ISODate).toStdString());
        if (policy.GetOwedInstalmentCount(day)) {
            EXPECT_EQ(Refused([&] {
                          deposit.FormRefresh();
                          BeginDeposit(deposit, key);
                          deposit.FormSave();
                      }),
                      "");
            ++paid;
        }
        if (GetPendingLoanInterest(key, day).Count) {
            EXPECT_EQ(Refused([&] {
                          interest.FormRefresh();
                          BeginInterestPayment(interest, key);
                          interest.FormSave();
                      }),
                      "");
        }
        // The loan is begun outside the abandoned transaction, since its own proposal decides
        // whether there is anything to lend. Nothing is stored until FormSave.
        loan.FormRefresh();
        loan.Set().Current()["PolicyPropInternalNo"] = key;
        // There must be something left after the old loan and its interest. With 40,000 lent and
        // 1,900 of interest, a total of 50,000 is tried and one of 41,900 isn't.
        if (const Row l = loan.Set().Current(); l.Amount("TotalLoan") > l.Amount("PreviousAmount") + l.Amount("Interest")) {
            EXPECT_EQ(Refused([&] {
                          l["Amount"] = l.Value("TotalLoan");
                          loan.FormSave();
                      }),
                      "");
            ++lent;
        }
        for (const char* type : {"PD", "SU", "DT", "MA"}) {
            EXPECT_EQ(Refused([&] {
                          claim.FormRefresh();
                          const Row c = claim.Set().Current();
                          c["PolicyPropInternalNo"] = key;
                          c["MaturityType"] = type;
                          // A policy on two lives may demand to know who died, so the holder is
                          // named for all four types.
                          if (c.Has("JointHolderInternalNo")) c["DiedInternalNo"] = c.Value("HolderInternalNo");
                          c["Amount"] = 10'000;
                          claim.FormSave();
                      }),
                      "")
                << type;
        }
        for (const char* mode : {"Y", "H", "Q", "M"}) {
            // A yearly policy is tried with H, Q and M. One in mode P isn't converted at all.
            if (policy.Mode == mode || policy.Mode == "P") continue;
            EXPECT_EQ(Refused([&] {
                          conversion.FormRefresh();
                          const Row c = conversion.Set().Current();
                          c["PolicyPropInternalNo"] = key;
                          c["Mode"] = mode;
                          // A premium that the form has proposed is kept. The figure is for
                          // policies where it found none.
                          if (!c.Has("Premium")) c["Premium"] = 1'234;
                          conversion.FormSave();
                      }),
                      "")
                << mode;
            ++changed;
        }
    }
    EXPECT_GT(paid, 10);
    EXPECT_GT(changed, 100);
    EXPECT_GT(lent, 10);
}
