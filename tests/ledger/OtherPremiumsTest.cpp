/*
 * Checks how deposits are spread over the premiums due on a policy, and how that moves the
 * policy's first unpaid date. Each test enters or changes records, then compares the one-line
 * picture that Marks reads back from the tables. Deposits are told apart by the key that Pay
 * returns.
 */
#include "ledger/Book.h"
#include "ledger/Deletes.h"

class OtherPremiums : public LedgerTest {
protected:
    int Pay(QDate date, int instalments)
    {
        return Enter("OtherPremiumDeposit", "OPD", date, {{"OtherPolicyInternalNo", policy}, {"NoOfInstallment", instalments}});
    }
    // The deposits of the dues in order of date, 0 for an unpaid one, and the first unpaid date.
    QString Marks()
    {
        RecordSet dues(*db, "select * from OtherPolicyPremium order by DueDate");
        dues.Open();
        QStringList marks;
        for (int i = 0; i < dues.Count(); ++i) marks << QString::number(dues.At(i).Int("OtherPremiumDepositInternalNo"));
        // Neither query names a policy, so the book must hold just the fixture's one.
        return marks.join(' ') + ", " + Shown(db->Date("select LastUnPaidPremium from OtherPolicy"));
    }
    // Runs while the fixture is constructed, so each test starts with a policy of its own.
    int policy =
        Enter("OtherPolicy", "OTP", D("1.10.2023"),
              {{"CompanyShortName", "PST"}, {"PlanName", "Deposit"}, {"Mode", "Q"}, {"Premium", 1'000}, {"LastUnPaidPremium", D("1.1.2024")}});
};
BOTH_ENGINES(OtherPremiums);

TEST_P(OtherPremiums, DepositsMarkTheNextDues)
{
    EXPECT_EQ(Marks(), ", 1.1.2024");    // without dues the date stays as typed
    // Keys run from 7 down to 1 while the dates rise, so marking by key instead of by date would
    // fail.
    for (int i = 0; i < 7; ++i)
        Put(*db, "OtherPolicyPremium",
            {{"OtherPolicyInternalNo", policy}, {"OtherPolicyPremiumInternalNo", 7 - i}, {"DueDate", D("1.1.2024").addMonths(3 * i)}});
    const auto by = [](int deposit) { return QString::number(deposit); };
    const int later = Pay(D("20.7.2024"), 3);
    EXPECT_EQ(Marks(), QStringList(3, by(later)).join(' ') + " 0 0 0 0, 1.10.2024");
    // Entered second but dated first, it takes the due of 1.1.2024 and pushes the other three on
    // by one.
    const int earlier = Pay(D("2.1.2024"), 1);
    EXPECT_EQ(Marks(), by(earlier) + ' ' + QStringList(3, by(later)).join(' ') + " 0 0 0, 1.1.2025");
    // Nine instalments meet six remaining dues. The unpaid date then lies one quarter after the
    // last due, 1.7.2025.
    Change("OtherPremiumDeposit", later, {{"NoOfInstallment", 9}});
    EXPECT_EQ(Marks(), by(earlier) + ' ' + QStringList(6, by(later)).join(' ') + ", 1.10.2025");
    ledger::spdOtherPremiumDeposit(*db, later);
    EXPECT_EQ(Marks(), by(earlier) + " 0 0 0 0 0 0, 1.4.2024");
    ledger::spdOtherPolicy(*db, policy);
    for (const QString table : {"OtherPolicy", "OtherPolicyPremium", "OtherPremiumDeposit", "InsuranceTransaction"})
        EXPECT_EQ(db->Int("select count(*) from " + table), 0) << qPrintable(table);
}

// An older book may have deposits of a general insurer's policy that never had a premium due. Some agents moved its reminder on by hand.
TEST_P(OtherPremiums, DepositsWithoutDuesPaidTheNearestPremium)
{
    Change("OtherPolicy", policy, {{"Mode", "Y"}, {"LastUnPaidPremium", D("1.10.2024")}});
    const QString first = QString::number(Pay(D("5.9.2024"), 1)), second = QString::number(Pay(D("20.12.2025"), 1));
    for (const auto& [reminder, next] : {std::pair("1.10.2024", "1.10.2026"), {"1.10.2025", "1.10.2026"}, {"25.9.2027", "25.9.2027"}}) {
        db->Run("delete from OtherPolicyPremium");
        // The deposits stay from round to round. Going back to PST leaves the list of dues empty,
        // so the change to GIC has to build it anew.
        Change("OtherPolicy", policy, {{"CompanyShortName", "PST"}, {"LastUnPaidPremium", D(reminder)}});
        EXPECT_EQ(Marks(), QString(", ") + reminder);
        Change("OtherPolicy", policy, {{"CompanyShortName", "GIC"}});
        EXPECT_EQ(Marks(), first + ' ' + second + " 0, " + next);
    }
    // One unpaid due remains at the end, now a year earlier than before.
    ledger::spdOtherPremiumDeposit(*db, second.toInt());
    EXPECT_EQ(Marks(), first + " 0, 25.9.2026");
}
