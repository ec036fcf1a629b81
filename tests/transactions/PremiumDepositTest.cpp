/*
 * Checks premium deposits from the proposal of instalments and amounts to their effect on the
 * policy's ledger. A test adds policies with a chosen first unpaid date, begins a deposit on one,
 * changes and saves it, and then looks at the first unpaid date or at the whole ledger. Returned
 * cheques, refusals, the monthly list, the reckoning of TdmPolicy and the insurer's own dates are
 * tried on the same ground. The dates expected follow from a today of 26 December 2026.
 */
#include "transactions/PremiumDeposit.h"
#include "clients/PolicyBook.h"
#include "clients/TdmPolicy.h"
#include "core/LookUps.h"
#include "transactions/FupUpdates.h"

class Deposits : public PolicyBook {
protected:
    // Premiums are taxed as if that had never ended.
    Deposits() { db->Run("update PlanServiceTax set EndDate = null where EndDate = :last", {{"last", QDate(2025, 9, 21)}}); }

    // Begun ten years ago, unpaid since 26 December 2024: three yearly premiums are due.
    int AddPolicy(const QDate& fup = {2024, 12, 26}, const QString& mode = "Y")
    {
        EntityModule module(*db, Policy());
        Enter(module, "95899900" + QString::number(++policies), {2016, 12, 26});
        module.Set().Current()["Mode"] = mode;
        module.Set().Current()["LastUnPaidPremium"] = fup;
        module.FormSave();
        return module.Key().toInt();
    }
    Row Begin(EntityModule& deposit, int policy)
    {
        deposit.FormRefresh();
        BeginDeposit(deposit, policy);
        return deposit.Set().Current();
    }
    // All that the ledger keeps of a policy.
    QString Dues(int policy)
    {
        // Ordered by due date, so that two texts are equal whenever the same rows stand in the
        // ledger, whatever order they were written in.
        QSqlQuery rows = db->Run("select DueDate, PremiumAmount, AdjustAmount, PremiumDepositInternalNo from PremiumDue "
                                 "where PolicyPropInternalNo = :policy order by DueDate",
                                 {{"policy", policy}});
        // Status and first unpaid date lead the text, so a comparison also shows whether these
        // were put back.
        QString all = db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}).toString() +
                      GetFirstUnpaidDueDate(policy).toString(Qt::ISODate);
        while (rows.next())
            for (int i = 0; i < 4; ++i) all += '|' + rows.value(i).toString();
        return all;
    }
    // Gives each policy of a test its own number. GoogleTest makes a new fixture for each test, so
    // it starts at 0 again.
    int policies = 0;
};
BOTH_ENGINES(Deposits);

TEST_P(Deposits, PayWhatIsDueAndGiveItBack)
{
    const int policy = AddPolicy();
    const QString before = Dues(policy);
    EntityModule deposit(*db, PremiumDeposit());
    const Row d = Begin(deposit, policy);
    // Due on 26 December of 2024, 2025 and 2026, the last one today.
    EXPECT_EQ(d.Int("NoOfInstallment"), 3);
    const Money premium = TdmPolicy(policy).Premium;
    EXPECT_EQ(d.Amount("PremiumAmount"), premium * 3);
    EXPECT_GT(d.Amount("LateFee"), Money());
    EXPECT_GT(d.Amount("ServiceTax"), Money());
    EXPECT_GT(d.Amount("LateFeeServiceTax"), Money());
    EXPECT_EQ(d.Amount("NetAmount"), premium * 3 + d.Amount("LateFee") + d.Amount("ServiceTax") + d.Amount("LateFeeServiceTax"));
    EXPECT_EQ(d.Text("Status"), "Reduced Paidup");
    d["ChequeNo"] = 2;
    deposit.FormSave();
    // Three yearly premiums on from 26 December 2024.
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2027, 12, 26));
    EXPECT_EQ(TdmPolicy(policy).GetCurrentStatus(), "I");
    const QString paid = Dues(policy);

    // The cheque comes back, and then was good after all.
    const QVariant key = deposit.Key();
    // The return of a cheque is entered on the deposit's own record, under the same key.
    EntityModule back(*db, ChequeReturn());
    back.FormShowRecord(key);
    // One day before the deposit, which was made today, and so refused.
    back.Set().Current()["BounceDate"] = QDate(2026, 12, 25);
    EXPECT_EQ(Refusal([&] { back.FormSave(); }), "BounceDate must be >= Deposit Date");
    back.Set().Current()["BounceDate"] = Today();
    back.FormSave();
    EXPECT_EQ(Dues(policy), before);
    // Without a return date the deposit counts again, and the ledger must be just as it was after
    // the first save.
    back.Set().Current()["BounceDate"] = QVariant();
    back.FormSave();
    EXPECT_EQ(Dues(policy), paid);
    // Loaded again first, because the other module has saved the same record since.
    deposit.FormShowRecord(key);
    deposit.FormDelete();
    EXPECT_EQ(Dues(policy), before);
    // Nothing in all these steps may have asked or told the user anything.
    EXPECT_EQ(answers.said, QStringList());
}

TEST_P(Deposits, FollowTheirDateAndNumber)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    const Row d = Begin(deposit, policy);
    // The date stands in the set of the transaction, not in the deposit's own row, yet a change of
    // it has to reach the row `d`.
    const Row header = deposit.Set("InsuranceTransaction").Current();
    const Money premium = TdmPolicy(policy).Premium, fee = d.Amount("LateFee");
    // By 10 January 2026 only the premiums of December 2024 and 2025 are due, and they are less
    // late.
    header["Date"] = QDate(2026, 1, 10);
    EXPECT_EQ(d.Int("NoOfInstallment"), 2);
    EXPECT_LT(d.Amount("LateFee"), fee);
    d["NoOfInstallment"] = 1;
    EXPECT_EQ(d.Amount("PremiumAmount"), premium);
    // By this date two are still due, so a new proposal would show up as 2.
    header["Date"] = QDate(2026, 12, 20);
    EXPECT_EQ(d.Int("NoOfInstallment"), 1) << "typed, not proposed";
    deposit.FormSave();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2025, 12, 26));

    // Corrected later: it still pays from the same premium on.
    const Row stored = deposit.Set().Current();
    // Two premiums from 26 December 2024 lead to 2026. Counted from where the first save had left
    // off, they would lead to 2027.
    stored["NoOfInstallment"] = 2;
    EXPECT_EQ(stored.Amount("PremiumAmount"), premium * 2);
    deposit.FormSave();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2026, 12, 26));

    // A second one on the same day is the same one.
    EntityModule second(*db, PremiumDeposit());
    Begin(second, policy);
    EXPECT_TRUE(second.IsNew());
    // The date completes what tells one deposit of a policy from another, so the new record turns
    // into the stored one.
    second.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 12, 20);
    EXPECT_EQ(second.Key(), deposit.Key());
}

TEST_P(Deposits, AreRefusedInWordsThatHelp)
{
    const int yearly = AddPolicy({2026, 12, 26}), monthly = AddPolicy({2026, 12, 26}, "E"), paidAhead = AddPolicy({2027, 12, 26});
    EntityModule deposit(*db, PremiumDeposit());
    // Changes the row, saves, and gives the words of the refusal, or an empty text if it was
    // saved. Changes stay in the row from one call to the next until Begin starts anew.
    const auto refusal = [&](const std::function<void(Row)>& change) {
        return Refusal([&] {
            change(deposit.Set().Current());
            deposit.FormSave();
        });
    };
    Begin(deposit, paidAhead);
    EXPECT_EQ(refusal([](Row) {}), "Please enter the No of installments");
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 1; }), "This Plan does not allow payment of advance Isntallment");
    EXPECT_EQ(refusal([&](Row) { deposit.Set("InsuranceTransaction").Current()["Date"] = Today().addDays(1); }),
              "Please enter a date which is less than or equal to current date");

    // Two months ahead may be paid, after a question.
    Begin(deposit, monthly);
    // Four monthly premiums from 26 December reach to 26 March, three months ahead. Three of them
    // reach only to 26 February, which is allowed after the question.
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 4; }), "This Plan does not allow payment of advance Isntallment");
    answers.yes = false;
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 3; }), "stopped");
    EXPECT_EQ(answers.said, QStringList("Deposits are being made for future due date(s)  starting from 26/01/2027. Continue?"));
    answers.yes = true;
    // Nothing is changed here: the 3 instalments of the refused save are still in the row and are
    // now stored.
    EXPECT_EQ(refusal([](Row) {}), "");
    EXPECT_EQ(GetFirstUnpaidDueDate(monthly), QDate(2027, 3, 26));

    // Nothing is paid on a policy that was surrendered.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "CLA"}, {"No", "1"}});
    Put(*db, "Maturity", {{"MaturityInternalNo", 900}, {"PolicyPropInternalNo", yearly}, {"MaturityType", "SU"}});
    Begin(deposit, yearly);
    EXPECT_EQ(refusal([&](Row) { deposit.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 12, 1); }), "No payment pending");
}

TEST_P(Deposits, ListAMonthWithTheChequesThatCameBackInIt)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, ChequeReturn());
    Begin(deposit, policy);
    deposit.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 11, 30);
    // Paid in November and returned in December, so that the two months can be told apart in the
    // list.
    deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 2);
    deposit.FormSave();
    RecordSet list(*db, PremiumDeposit().list.sql);
    // October has neither date, November has the deposit and December the return: the same deposit
    // is listed in both.
    for (const auto& [month, count] : {std::pair{10, 0}, {11, 1}, {12, 1}}) {
        const QDate first(2026, month, 1);
        list.Open({{"dtprmStartDate", first}, {"dtprmEndDate", first.addMonths(1).addDays(-1)}});
        EXPECT_EQ(list.Count(), count) << month;
    }
    // A column that the list shows but its query doesn't give would have a negative index.
    for (const Field& column : PremiumDeposit().list.columns) EXPECT_GE(list.ColumnIndex(column.column), 0) << column.column.toStdString();
}

TEST_P(Deposits, KnowTheirPolicy)
{
    const int quarterly = AddPolicy({2026, 3, 26}, "Q");
    const TdmPolicy policy(quarterly);
    // A premium counts from its due date on: none on 25 March, one on the 26th, and the second on
    // 26 June.
    for (const auto& [asOn, count] : {std::pair{QDate(2026, 3, 25), 0}, {QDate(2026, 3, 26), 1}, {QDate(2026, 6, 25), 1}, {QDate(2026, 6, 26), 2}})
        EXPECT_EQ(policy.GetDueInstalmentCount(asOn), count) << asOn.toString().toStdString();
    EXPECT_EQ(policy.GetMaturityDate(), QDate(2036, 12, 26));
    // The premiums of 26 March and 26 June; the third is due one day later.
    EXPECT_EQ(policy.GetTotalPremiumDue({2026, 9, 25}), policy.Premium * 2);
    EXPECT_GT(policy.GetPrice(2, Today()).ServiceTax, Money());
    db->Run("update Client set IsServiceTaxApplicable = 0");
    // Built anew after the update, so that the check doesn't rest on anything the earlier object
    // has read.
    EXPECT_EQ(TdmPolicy(quarterly).GetPrice(2, Today()).ServiceTax, Money());
    // A key that no policy has gives an object with the number 0.
    EXPECT_EQ(TdmPolicy(-1).PolicyPropInternalNo, 0);
}

TEST_P(Deposits, FollowWhatTheInsurerTells)
{
    const int behind = AddPolicy(), paidToday = AddPolicy(), notDue = AddPolicy({2026, 12, 26}), noNews = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    // Leaves this policy with 26 December 2025 as its first unpaid date and a deposit made today.
    Begin(deposit, paidToday)["NoOfInstallment"] = 1;
    deposit.FormSave();
    // Only `behind` moves to the date told. The one with today's deposit keeps its own date,
    // though the insurer names a later one.
    SaveFupUpdates({{behind, {2026, 12, 26}}, {paidToday, {2027, 12, 26}}, {notDue, {2027, 12, 26}}, {noNews, {2024, 12, 26}}});
    EXPECT_EQ(GetFirstUnpaidDueDate(behind), QDate(2026, 12, 26));
    EXPECT_EQ(GetFirstUnpaidDueDate(paidToday), QDate(2025, 12, 26));
    EXPECT_EQ(GetFirstUnpaidDueDate(notDue), QDate(2026, 12, 26));
    EXPECT_EQ(GetFirstUnpaidDueDate(noNews), QDate(2024, 12, 26));
    // One deposit was entered above, the other comes from the update of `behind`.
    EXPECT_EQ(db->Int("select count(*) from PremiumDeposit"), 2);
    EXPECT_EQ(answers.said, QStringList());
}
