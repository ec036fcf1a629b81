/*
 * Tests the premium deposit module together with the ledger: what a receipt proposes and charges,
 * which premiums it pays, and what happens when it is corrected, returned, deleted or entered
 * twice. The fixture enters policies through the policy module, begins receipts for them and reads
 * the outcome back from the PremiumDue and PremiumDeposit tables. Expected figures rest on a clock
 * that stands on 26 December 2026 unless a ClockAt moves it. RefusalOf catches refusals as text,
 * while questions and warnings gather in answers.said and answers.yes gives the reply. Assigning a
 * date, type or policy can open another stored receipt, so the key and the current row may change
 * without a save.
 */
#include "transactions/deposits/PremiumDeposit.h"
#include "clients/policies/PolicyBook.h"
#include "clients/policies/TdmPolicy.h"
#include "core/LookUps.h"
#include "core/PaidPremiums.h"
#include "ledger/Deletes.h"
#include "platform/data/Show.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/DepositRules.h"
#include "transactions/deposits/FupUpdates.h"

class Deposits : public PolicyBook {
protected:
    // Premiums are taxed as if that had never ended.
    Deposits() { db->Run("update PlanServiceTax set EndDate = null where EndDate = :last", {{"last", QDate(2025, 9, 21)}}); }

    // Begun ten years ago with premiums of 10,000, unpaid since 26 December 2024: three yearly ones are due.
    int AddPolicy(const QDate& fup = {2024, 12, 26}, const QString& mode = "Y", const QDate& doc = {2016, 12, 26})
    {
        EntityModule module(*db, Policy());
        // The counter gives each policy of a test its own number: the first ends in 1, the second
        // in 2.
        Enter(module, "95899900" + QString::number(++policies), doc);
        module.Set().Current()["Mode"] = mode;
        // This date decides how much is due. With yearly premiums from 26 December 2024 on, those
        // of 2024, 2025 and 2026 have fallen due by 26 December 2026, the last of them on that
        // very day.
        module.Set().Current()["LastUnPaidPremium"] = fup;
        module.Set().Current()["Premium"] = Money(10'000);
        module.FormSave();
        // Whatever was said while the policy was entered is dropped, so that a test sees only the
        // messages of its own steps. A test that adds a policy in between loses the earlier ones
        // too.
        answers.said.clear();
        return module.Key().toInt();
    }
    // Top-ups of plan 805 may reach the premiums paid.
    int AddUnitLinkedPolicy()
    {
        const int policy = AddPolicy();
        // The plan is changed in the table, past the policy module, and the dues posted for the
        // policy stay as they are.
        db->Run("update PolicyProposal set PlanInternalNo = 805 where PolicyPropInternalNo = :policy", {{"policy", policy}});
        return policy;
    }
    // What a receipt is told that is older than the first unpaid premium of the policy as it was entered.
    const QString paidBefore =
        "This Plan does not allow payment of advance Isntallment. The premiums before %1 count as paid. To enter their receipts, "
        "please put the F. U. P. of the policy back to the first of them, before any deposit is entered";
    // The date belongs to the transaction row joined to the deposit or conversion, not to the row
    // itself. For a deposit the assignment can recalculate the amounts, be refused, or open
    // another receipt of that day.
    static void PayOn(Row d, QDate day) { d.In("InsuranceTransaction")["Date"] = day; }
    // Instalments, premium, late fee, the tax on both, and all of it.
    static QString Amounts(Row d)
    {
        // One string lets a single comparison cover all six figures. "3 30000 3012 675 0 33687"
        // reads as three instalments, 30,000 of premiums, 3,012 late fee, 675 tax on the premiums,
        // none on the fee, and 30,000 + 3,012 + 675 = 33,687 in all.
        QStringList texts{d.Text("NoOfInstallment")};
        for (const char* amount : {"PremiumAmount", "LateFee", "ServiceTax", "LateFeeServiceTax", "NetAmount"}) texts << d.Amount(amount).ToText();
        return texts.join(' ');
    }
    Row Begin(EntityModule& deposit, int policy)
    {
        // The refresh drops what the form held, saved or not, so one module can serve many
        // receipts in turn.
        deposit.FormRefresh();
        BeginDeposit(deposit, policy);
        // The row is fetched only after the policy is set, because a receipt of the same day and
        // policy may have been opened instead of a new one. Tests tell the two apart by IsNew or
        // by the key.
        return deposit.Set().Current();
    }
    // All that the ledger keeps of a policy.
    QString Dues(int policy)
    {
        // The status, the first unpaid date and each due with its payer become one string. Two
        // equal strings therefore mean that a step has changed nothing or has been undone exactly,
        // down to which deposit pays which premium.
        QSqlQuery rows = db->Run("select DueDate, PremiumAmount, AdjustAmount, PremiumDepositInternalNo from PremiumDue "
                                 "where PolicyPropInternalNo = :policy order by DueDate",
                                 {{"policy", policy}});
        QString all = db->Value("select PolicyStatus from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}).toString() +
                      GetFirstUnpaidDueDate(policy).toString(Qt::ISODate);
        while (rows.next())
            for (int i = 0; i < 4; ++i) all += '|' + rows.value(i).toString();
        return all;
    }
    void Convert(int policy, QDate from, const QString& mode, Money premium)
    {
        EntityModule conversion(*db, Conversion());
        conversion.FormRefresh();
        const Row c = conversion.Set().Current();
        c["PolicyPropInternalNo"] = policy;
        PayOn(c, from);
        c["Mode"] = mode;
        c["Premium"] = premium;
        conversion.FormSave();
    }
    // What the receipts of a policy tell, and what the premiums cost that they pay.
    Money Paid(int policy)
    {
        // Returned receipts are left out, since their premiums are no longer paid by them. After
        // corrections this sum has to equal CostOfPaidDues, or a receipt tells another price than
        // the premiums it pays.
        return db->Amount("select sum(PremiumAmount) from PremiumDeposit where BounceDate is null and PolicyPropInternalNo = :policy",
                          {{"policy", policy}});
    }
    Money CostOfPaidDues(int policy)
    {
        return db->Amount("select sum(AdjustAmount) from PremiumDue where PolicyPropInternalNo = :policy", {{"policy", policy}});
    }
    // Of five premiums that are due, two cost 10,000 and the others 8,000.
    int AddPolicyWithLowerPremiums()
    {
        const int policy = AddPolicy({2022, 12, 26});
        // From the due date of 26 December 2024 on the second price holds. The premiums of 2022
        // and 2023 cost 10,000 each and those of 2024, 2025 and 2026 cost 8,000 each, 44,000 in
        // all.
        db->Run("update PolicyProposal set Premium2 = 8000, Premium2DOC = '2024-12-26' where PolicyPropInternalNo = :policy", {{"policy", policy}});
        // The update went past the policy module, so the dues are posted again to take up the
        // lower price.
        ledger::spPostPremiumDue(*db, {policy});
        return policy;
    }
    // What so many premiums cost that are paid on a day.
    Money Pay(EntityModule& deposit, int policy, QDate day, int count)
    {
        // The day is set before the number, as a change of date can propose another number or open
        // another receipt.
        PayOn(Begin(deposit, policy), day);
        deposit.Set().Current()["NoOfInstallment"] = count;
        // Read before the save, this is the price that the form shows to the user, without late
        // fee and tax.
        const Money premium = deposit.Set().Current().Amount("PremiumAmount");
        deposit.FormSave();
        return premium;
    }
    // Counts the policies that this fixture has entered, and so keeps their numbers apart.
    int policies = 0;
};
BOTH_ENGINES(Deposits);

// Interest is 9.5 %, tax 2.25 % of the premiums; late fees carry none any more.
TEST_P(Deposits, CostWhatTheInsurerAsks)
{
    struct Case {
        const char* what;
        QDate doc, fup;
        // 0 keeps the number that the form proposes.
        int typed;
        const char* amounts;
        const char* mode = "Y";
    };
    const QDate doc(2016, 12, 26);
    // Interest compounds each half-year: 1.0475 squared is 1.09726 for one year, and its square
    // 1.20397 for two. With 1 for the premium due today that makes 3.30123, so three premiums cost
    // 3,012 more. Paying only the first costs that fee less what the other two still owe, 973,
    // hence 2,039. In the last case the quarterly due day has moved from the 30th to the 28th, so
    // the premium falls two days before the anniversary and must still be taxed at 2.25 %.
    const Case cases[] = {
        {"on the day", doc, {2026, 12, 26}, 0, "1 10000 0 225 0 10225"},
        {"on the last day of grace", {2016, 11, 26}, {2026, 11, 26}, 0, "1 10000 0 225 0 10225"},
        {"four months late: 10,000 x 9.5 % x 4/12", {2016, 8, 26}, {2026, 8, 26}, 0, "1 10000 317 225 0 10542"},
        {"three years: 10,000 x (3.30123 - 3)", doc, {2024, 12, 26}, 0, "3 30000 3012 675 0 33687"},
        {"the first of them: less 10,000 x (2.09726 - 2)", doc, {2024, 12, 26}, 1, "1 10000 2039 225 0 12264"},
        {"the first of the second year, whose day February has cut", {2025, 11, 30}, {2026, 11, 28}, 0, "1 10000 0 225 0 10225", "Q"},
    };
    EntityModule deposit(*db, PremiumDeposit());
    for (const Case& c : cases) {
        const Row d = Begin(deposit, AddPolicy(c.fup, c.mode, c.doc));
        // Typing the number makes the form work out the amounts again. The other cases check the
        // proposal untouched.
        if (c.typed) d["NoOfInstallment"] = c.typed;
        EXPECT_EQ(Amounts(d), c.amounts) << c.what;
    }
}

TEST_P(Deposits, ChargeNothingForYearsAfterTheLastPremium)
{
    const int policy = AddPolicy({2024, 12, 26}, "Y", {2016, 12, 26});
    // Nine yearly premiums from 26 December 2016 on end with that of 26 December 2024, so one is
    // due instead of three. The dues have to be posted again, because the update does not pass
    // through the policy module.
    db->Run("update PolicyProposal set PremiumPayiTerm = 9");
    ledger::spPostPremiumDue(*db, {policy});
    EntityModule deposit(*db, PremiumDeposit());
    const Row d = Begin(deposit, policy);
    // Two years of interest on one premium are 10,000 x 0.20397 = 2,040. The same premium costs
    // 2,039 where later ones are due as well, because there two rounded fees are subtracted.
    EXPECT_EQ(Amounts(d), "1 10000 2040 225 0 12265");
    // The premium with its late fee, but without the 225 of tax.
    EXPECT_EQ(d.Text("NetPayable"), "12,040.00");
    d["NoOfInstallment"] = 3;
    // The typed number stays in the field, but the amounts cover only the one premium that exists.
    // Charging by the number alone would give 30,000.
    EXPECT_EQ(Amounts(d), "3 10000 2040 225 0 12265");
}

TEST_P(Deposits, PayWhatIsDueAndGiveItBack)
{
    const int policy = AddPolicy();
    // Kept to prove that a return and a deletion each bring back exactly this state.
    const QString before = Dues(policy);
    EntityModule deposit(*db, PremiumDeposit());
    const Row d = Begin(deposit, policy);
    EXPECT_EQ(d.Text("Status"), "R");
    d["ChequeNo"] = 2;
    deposit.FormSave();
    // The three premiums of 2024, 2025 and 2026 are paid, so the next one is a year ahead.
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2027, 12, 26));
    EXPECT_EQ(TdmPolicy(policy).GetCurrentStatus(), "I");
    const QString paid = Dues(policy);

    // The cheque comes back, and then was good after all.
    const QVariant key = deposit.Key();
    // The return is entered in a second module, as from the list of receipts, while the first
    // still holds the receipt as it was saved.
    EntityModule back(*db, PremiumDeposit());
    back.FormShowRecord(key);
    back.Set().Current()["IsReturned"] = true;
    EXPECT_EQ(RefusalOf([&] { back.FormSave(); }), "Chq Return Date must have a value");
    back.Set().Current()["BounceDate"] = QDate(2026, 12, 25);
    // The receipt is dated 26 December 2026, so a return on the day before is refused on saving.
    EXPECT_EQ(RefusalOf([&] { back.FormSave(); }), "BounceDate must be >= Deposit Date");
    // A date in the future is refused at the assignment already, so no save is needed here.
    EXPECT_EQ(RefusalOf([&] { back.Set().Current()["BounceDate"] = Today().addDays(1); }),
              "Please enter a date which is less than or equal to current date");
    back.Set().Current()["BounceDate"] = Today();
    back.FormSave();
    EXPECT_EQ(Dues(policy), before);
    // An empty return date makes the cheque good again, and the same dues must be paid by the same
    // deposit as before.
    back.Set().Current()["BounceDate"] = QVariant();
    back.FormSave();
    EXPECT_EQ(Dues(policy), paid);
    // The other module has saved this receipt since, so it is read again before it is deleted.
    deposit.FormShowRecord(key);
    deposit.FormDelete();
    EXPECT_EQ(Dues(policy), before);
    EXPECT_EQ(answers.said, QStringList());
}

TEST_P(Deposits, StayReturnedOnceTheirLastPremiumWasPaidAnew)
{
    const int policy = AddPolicy({2026, 11, 26}, "Y", {2016, 11, 26});
    // Eleven yearly premiums from 26 November 2016 on end with that of 26 November 2026, so
    // exactly one is left to pay.
    db->Run("update PolicyProposal set PremiumPayiTerm = 11");
    ledger::spPostPremiumDue(*db, {policy});
    EntityModule returned(*db, PremiumDeposit()), anew(*db, PremiumDeposit());
    PayOn(Begin(returned, policy), {2026, 12, 1});
    // Paid and returned in one save, the receipt leaves the premium open for the next one.
    returned.Set().Current()["BounceDate"] = QDate(2026, 12, 5);
    returned.FormSave();
    Begin(anew, policy);
    anew.FormSave();
    returned.FormShowRecord(returned.Key());
    returned.Set().Current()["BounceDate"] = QVariant();
    // Making the cheque good again would need a premium to pay, and the new receipt has taken the
    // last one.
    EXPECT_EQ(RefusalOf([&] { returned.FormSave(); }), "No payment pending");
    anew.FormDelete();
    // The refused save has kept the emptied return date in the form, so the same save succeeds
    // once the premium is free again.
    EXPECT_EQ(RefusalOf([&] { returned.FormSave(); }), "");
}

TEST_P(Deposits, ShowWhatAnotherDeskHasLeftToPay)
{
    const int policy = AddPolicy();
    EntityModule first(*db, PremiumDeposit()), second(*db, PremiumDeposit());
    // Dated a day earlier than the second receipt, so that the two do not count as the same one.
    PayOn(Begin(first, policy), {2026, 12, 25});
    first.Set().Current()["NoOfInstallment"] = 1;
    // Begun before the first desk saves, this form goes by a first unpaid premium that will be out
    // of date.
    const Row d = Begin(second, policy);
    d["ReceiptNo"] = "77";
    first.FormSave();
    // The refusal comes once and brings the form up to date: the premiums of 2025 and 2026 are
    // left, so it proposes two. What the user typed, such as the receipt number, survives, and the
    // next save goes through.
    EXPECT_EQ(RefusalOf([&] { second.FormSave(); }),
              "Another user has paid a premium of this policy or changed it meanwhile. Please check what is due now.");
    EXPECT_EQ(d.Date("FUP"), QDate(2025, 12, 26));
    EXPECT_EQ(d.Int("NoOfInstallment"), 2);
    EXPECT_EQ(d.Text("ReceiptNo"), "77");
    second.FormSave();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2027, 12, 26));
}

TEST_P(Deposits, SayThatTheirPolicyWasDeleted)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy);
    // Deleted in the ledger while the form is open. Saving must notice that rather than store a
    // receipt without a policy.
    ledger::spdPolicyProposal(*db, policy);
    EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), "Another user has deleted this policy");
}

TEST_P(Deposits, FollowTheirDateAndNumber)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    const Row d = Begin(deposit, policy);
    const Row header = deposit.Set("InsuranceTransaction").Current();
    const Money premium = TdmPolicy(policy).Premium, fee = d.Amount("LateFee");
    // On 10 January 2026 only the premiums of 2024 and 2025 have fallen due, and less interest has
    // run up.
    header["Date"] = QDate(2026, 1, 10);
    EXPECT_EQ(d.Int("NoOfInstallment"), 2);
    EXPECT_LT(d.Amount("LateFee"), fee);
    d["NoOfInstallment"] = 1;
    EXPECT_EQ(d.Amount("PremiumAmount"), premium);
    // By this day two premiums are due as well, but a number that the user has typed is not
    // replaced by a proposal.
    header["Date"] = QDate(2026, 12, 20);
    EXPECT_EQ(d.Int("NoOfInstallment"), 1) << "typed, not proposed";
    deposit.FormSave();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2025, 12, 26));

    // Corrected later: it still pays from the same premium on.
    const Row stored = deposit.Set().Current();
    // The stored receipt is counted from its own first premium, that of 2024, not from the first
    // unpaid one of 2025. Two instalments therefore pay 2024 and 2025 and leave 2026 as the next.
    stored["NoOfInstallment"] = 2;
    EXPECT_EQ(stored.Amount("PremiumAmount"), premium * 2);
    deposit.FormSave();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2026, 12, 26));

    // A second one on the same day is the same one.
    EntityModule second(*db, PremiumDeposit());
    Begin(second, policy);
    EXPECT_TRUE(second.IsNew());
    // The form is new as long as it has today's date. Given the day of the stored receipt, it
    // opens that one instead of making a double.
    second.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 12, 20);
    EXPECT_EQ(second.Key(), deposit.Key());
}

TEST_P(Deposits, WhoseDateIsPutRightHaveTheLateFeeOfThatDay)
{
    for (const bool isTyped : {false, true}) {
        EntityModule deposit(*db, PremiumDeposit());
        const Row late = Begin(deposit, AddPolicy());
        // More than seven months after the due date, so the fee is above 500. On this day late
        // fees still carry tax, unlike at the end of 2026.
        PayOn(late, {2025, 8, 15});
        late["NoOfInstallment"] = 1;
        EXPECT_GT(late.Amount("LateFee"), 500);
        EXPECT_GT(late.Amount("LateFeeServiceTax"), 0);
        if (isTyped) late["LateFee"] = Money(500);
        deposit.FormSave();
        deposit.FormShowRecord(deposit.Key());
        // Opening a receipt must not count as a change, which it would if the amounts were worked
        // out anew and written back.
        EXPECT_FALSE(deposit.Changed());
        const Row stored = deposit.Set().Current();
        // Fifteen days after the due date lies within the grace period. The calculated fee falls
        // to 0, a typed one of 500 stays because it is what the receipt says, and the tax on the
        // fee is 0 either way.
        PayOn(stored, {2025, 1, 10});
        EXPECT_EQ(stored.Amount("LateFee"), isTyped ? 500 : 0) << "as on the receipt";
        EXPECT_EQ(stored.Amount("LateFeeServiceTax"), 0);
        EXPECT_EQ(stored.Amount("PremiumAmount"), 10'000);
        EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), "");
    }
}

TEST_P(Deposits, AreNotDatedYearsBeforeTheirPremiums)
{
    const QString ahead = paidBefore.arg("26/12/2024");
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy)["NoOfInstallment"] = 1;
    PayOn(deposit.Set().Current(), {2023, 1, 5});
    EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), ahead);
    // Six days before the due date is accepted, almost two years before is not. The first save is
    // of a new receipt and the later ones correct it, so the rule holds for stored receipts too,
    // and a refused date does not stand in the way of the next. The first pair is spelled out
    // because it sets the type of the list.
    for (const auto& [day, refusal] : {std::pair{QDate(2024, 12, 20), QString()}, {QDate(2023, 1, 5), ahead}, {QDate(2024, 12, 27), QString()}}) {
        PayOn(deposit.Set().Current(), day);
        EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), refusal) << FormatDate(day).toStdString();
    }
}

TEST_P(Deposits, AreCorrectedAmongOthers)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    QVariantList keys;
    // The receipt of the 10th pays the premium of 2024, that of the 20th the one of 2025.
    for (const int day : {10, 20}) {
        const Row d = Begin(deposit, policy);
        PayOn(d, {2026, 12, day});
        d["NoOfInstallment"] = 1;
        d["LateFee"] = Money(500);
        deposit.FormSave();
        keys << deposit.Key();
    }
    deposit.FormShowRecord(keys[0]);
    const Row first = deposit.Set().Current();
    EXPECT_EQ(first.Date("FUP"), QDate(2026, 12, 26)) << "the policy as it stands";
    PayOn(first, {2026, 12, 11});
    EXPECT_EQ(first.Amount("LateFee"), Money(500)) << "as on the receipt";
    // The first receipt takes the premium of 2025 too, and the later one moves to that of 2026.
    // That is allowed because all of them cost the same.
    first["NoOfInstallment"] = 2;
    EXPECT_EQ(first.Amount("PremiumAmount"), Money(20'000)) << "the later deposit moves on";

    // Moved to the day of the other one, that one opens; what was changed is not dropped unasked.
    answers.yes = false;
    // Declining the question stops the assignment, and the form keeps its receipt with the date of
    // the 11th.
    EXPECT_EQ(RefusalOf([&] { PayOn(first, {2026, 12, 20}); }), "stopped");
    EXPECT_EQ(first.In("InsuranceTransaction").Date("Date"), QDate(2026, 12, 11));
    answers.yes = true;
    // With consent the changes to the first receipt are dropped and the one of the 20th is open.
    PayOn(first, {2026, 12, 20});
    EXPECT_EQ(deposit.Key(), keys[1]);
}

TEST_P(Deposits, TopUpsStayWithinTheirLimit)
{
    const int policy = AddUnitLinkedPolicy();    // eight premiums are paid
    const QString before = Dues(policy);
    EntityModule deposit(*db, PremiumDeposit());
    Row d = Begin(deposit, policy);
    PayOn(d, {2026, 12, 1});
    // The eight premiums paid, from 2016 to 2023, make a limit of 8 x 10,000 = 80,000. While the
    // type is still that of a premium the amount is accepted. Choosing the top-up type checks it.
    d["OtherAmount"] = Money(80'001);
    EXPECT_EQ(RefusalOf([&] { d["DepositType"] = "T"; }),
              "Maximum topup allowed on this policy is 80000.00 You have alread  entered Topup 0.00. So Maximum Topup allowed now is 80000.00");
    d["OtherAmount"] = Money(50'000);
    d["DepositType"] = "T";
    // A top-up has no instalments, late fee or tax, so the net amount is the top-up itself.
    EXPECT_EQ(Amounts(d), "0 0 0 0 0 50000");
    deposit.FormSave();
    const QVariant first = deposit.Key();
    EXPECT_EQ(Dues(policy), before);

    // The stored top-up is dated 1 December, so today's receipt is a new one.
    d = Begin(deposit, policy);
    const QString premiums = Amounts(d);
    d["DepositType"] = "T";
    d["TopUp"] = Money(5'000);
    EXPECT_EQ(Amounts(d), "0 0 0 0 0 5000");
    // Going back to the premium type drops the 5,000 and brings back the proposal, so that the net
    // amount holds no trace of the top-up.
    d["DepositType"] = "P";
    EXPECT_EQ(Amounts(d), premiums) << "no charge on them";
    d["DepositType"] = "T";
    // 50,000 of the 80,000 are used, so 30,000 still fit and one rupee more does not.
    EXPECT_TRUE(RefusalOf([&] { d["OtherAmount"] = Money(30'001); }).endsWith("Topup 50000.00. So Maximum Topup allowed now is 30000.00"));
    EXPECT_EQ(RefusalOf([&] { d["OtherAmount"] = Money(30'000); }), "");
    // With its cheque returned the first top-up no longer counts, and the whole 80,000 are free
    // again.
    db->Run("update PremiumDeposit set BounceDate = :today where PremiumDepositInternalNo = :key", {{"today", Today()}, {"key", first}});
    EXPECT_EQ(RefusalOf([&] { d["OtherAmount"] = Money(80'000); }), "") << "a cheque that came back tops up nothing";

    // The assignment is accepted and only saving refuses a negative amount.
    d["OtherAmount"] = Money(-1);
    EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), "Others can't be less than 0");

    EntityModule topUp(*db, PremiumDeposit()), premium(*db, PremiumDeposit());
    const Row added = Begin(topUp, policy);
    PayOn(added, {2026, 12, 20});
    added["DepositType"] = "T";
    added["OtherAmount"] = Money(1'000);
    // Unlike a premium receipt, which is refused once when another desk has paid meanwhile, a
    // top-up depends on no particular due and is saved at once.
    Begin(premium, policy)["NoOfInstallment"] = 1;
    premium.FormSave();
    EXPECT_EQ(RefusalOf([&] { topUp.FormSave(); }), "") << "a premium that another desk has taken changes no top-up";

    // A policy without units has no top-ups.
    d["Unit"] = Money(12);
    // The change of policy turns the type back to premium, clears the units and proposes the usual
    // three premiums with their late fee and tax.
    d["PolicyPropInternalNo"] = AddPolicy();
    EXPECT_EQ(d.Text("DepositType") + ' ' + d.Amount("Unit").ToText() + ' ' + Amounts(d), "P 0 3 30000 3012 675 0 33687");

    // They need no premium that is still to be paid.
    const int paid = AddPolicy({2026, 12, 26});
    // Ten yearly premiums from 2016 on end with that of 2025, so nothing is left to pay although
    // the policy still runs.
    db->Run("update PolicyProposal set PlanInternalNo = 805, PremiumPayiTerm = 10 where PolicyPropInternalNo = :policy", {{"policy", paid}});
    ledger::spPostPremiumDue(*db, {paid});
    d = Begin(deposit, paid);
    EXPECT_EQ(d.Text("Status"), "F");
    // With the premium type the change of date is refused by itself, without a save. A top-up of
    // the same policy is free to move.
    EXPECT_EQ(RefusalOf([&] { PayOn(d, {2026, 12, 20}); }), "No payment pending");
    d["DepositType"] = "T";
    EXPECT_EQ(RefusalOf([&] { PayOn(d, {2026, 12, 20}); }), "");

    // Begun on 20 December 2006 for twenty years, this policy matured six days before today.
    const int matured = AddPolicy({2026, 12, 20}, "Y", {2006, 12, 20});
    db->Run("update PolicyProposal set PlanInternalNo = 805 where PolicyPropInternalNo = :policy", {{"policy", matured}});
    const QString none = "So Maximum Topup allowed now is 0.00";
    d = Begin(deposit, matured);
    d["DepositType"] = "T";
    EXPECT_TRUE(RefusalOf([&] { d["TopUp"] = Money(1); }).endsWith(none)) << "its fund is paid out";
    // What counts is the date of the receipt, not the day of entry: the day before maturity still
    // takes a top-up.
    PayOn(d, {2026, 12, 19});
    EXPECT_EQ(RefusalOf([&] { d["TopUp"] = Money(1); }), "") << "entered later";
    // On the day of maturity itself the limit is 0. The date is accepted, and saving refuses the
    // amount typed before.
    PayOn(d, {2026, 12, 20});
    EXPECT_TRUE(RefusalOf([&] { deposit.FormSave(); }).endsWith(none));
}

// It goes by the premiums paid, and the cheque for one of them came back later.
TEST_P(Deposits, ATopUpAboveItsLimitCanStillBeLookedAt)
{
    const int policy = AddUnitLinkedPolicy();
    EntityModule premium(*db, PremiumDeposit()), topUp(*db, PremiumDeposit());
    // A ninth premium raises the limit from 80,000 to 90,000, which the top-up below uses up.
    PayOn(Begin(premium, policy), {2026, 12, 20});
    premium.Set().Current()["NoOfInstallment"] = 1;
    premium.FormSave();
    const Row d = Begin(topUp, policy);
    d["DepositType"] = "T";
    d["TopUp"] = Money(90'000);
    topUp.FormSave();
    premium.FormShowRecord(QVariant(premium.Key()));
    premium.Set().Current()["BounceDate"] = Today();
    premium.FormSave();
    // The return has brought the limit back to 80,000. Opening the top-up must not check it, or
    // the receipt could no longer be seen or put right.
    EXPECT_EQ(RefusalOf([&] { topUp.FormShowRecord(QVariant(topUp.Key())); }), "");
    EXPECT_EQ(topUp.Set().Current().Amount("TopUp"), 90'000);
}

// A client pays a premium and tops up on one visit. Each is entered on its true day, in either order, and found again by its type.
TEST_P(Deposits, OfOneDayAreAPremiumAndATopUp)
{
    EntityModule deposit(*db, PremiumDeposit());
    const auto enter = [&](int policy, const QString& type) {
        const Row d = Begin(deposit, policy);
        d["DepositType"] = type;
        // The row is fetched again because the choice of type can open another receipt.
        const Row typed = deposit.Set().Current();
        EXPECT_TRUE(deposit.IsNew());
        // Each branch is a whole assignment: a conditional expression takes "a = x" on either side
        // of the colon.
        type == "T" ? typed["TopUp"] = Money(5'000) : typed["NoOfInstallment"] = 1;
        deposit.FormSave();
        return deposit.Key();
    };
    for (const QString order : {"PT", "TP"}) {
        const int policy = AddUnitLinkedPolicy();
        std::map<QString, QVariant> keys;
        for (const QChar type : order) keys[type] = enter(policy, type);
        // Whatever the order, only the premium moves the first unpaid date, from 2024 to 2025.
        EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2025, 12, 26)) << order.toStdString();
        EXPECT_EQ(db->Amount("select sum(NetAmount) from (select PremiumAmount + OtherAmount as NetAmount from PremiumDeposit "
                             "where PolicyPropInternalNo = :policy) as d",
                             {{"policy", policy}}),
                  15'000);

        Begin(deposit, policy);
        // Each switch opens the stored receipt of that day and type, and going back to the first
        // type finds the first receipt again.
        for (const QString type : {"P", "T", "P"}) {
            deposit.Set().Current()["DepositType"] = type;
            EXPECT_EQ(deposit.Key(), keys[type]) << (order + type).toStdString();
        }
        // The one that the user has opened himself may have been entered with the wrong type.
        deposit.FormShowRecord(keys["T"]);
        deposit.FormDelete();
        // Opened by its key, the receipt stays the same record when its type is changed, whereas
        // one reached through a new form would be exchanged.
        deposit.FormShowRecord(keys["P"]);
        deposit.Set().Current()["DepositType"] = "T";
        EXPECT_EQ(deposit.Key(), keys["P"]);
    }

    // The day of a policy without top-ups has its premium.
    const int linked = AddUnitLinkedPolicy(), other = AddPolicy();
    const QVariant paid = enter(other, "P");
    Begin(deposit, linked)["DepositType"] = "T";
    // The other policy takes no top-ups, so the type falls back to premium and the search by day
    // and type finds the receipt paid there.
    deposit.Set().Current()["PolicyPropInternalNo"] = other;
    EXPECT_EQ(deposit.Key(), paid);
}

TEST_P(Deposits, TwoDesksTopUpWithinOneLimit)
{
    const int policy = AddUnitLinkedPolicy();
    EntityModule first(*db, PremiumDeposit()), second(*db, PremiumDeposit());
    for (EntityModule* desk : {&first, &second}) {
        const Row d = Begin(*desk, policy);
        // Two different days keep the receipts apart. On one day the second would open the first.
        PayOn(d, {2026, 12, desk == &first ? 1 : 2});
        d["DepositType"] = "T";
        // Neither is saved yet, so each desk still sees 80,000 free. Together they would reach
        // 100,000, so saving has to check the limit again against what is stored by then.
        d["TopUp"] = Money(50'000);
    }
    first.FormSave();
    EXPECT_TRUE(RefusalOf([&] { second.FormSave(); }).endsWith("Topup 50000.00. So Maximum Topup allowed now is 30000.00"));
}

TEST_P(Deposits, AreRefusedInWordsThatHelp)
{
    const int yearly = AddPolicy({2026, 12, 26}), monthly = AddPolicy({2026, 12, 26}, "E"), paidAhead = AddPolicy({2027, 12, 26});
    EntityModule deposit(*db, PremiumDeposit());
    // Makes a change and saves, and tells the first refusal of either step. An empty change tests
    // the save alone. The form keeps what a refused step has left in it, so the calls build on
    // each other.
    const auto refusal = [&](const std::function<void(Row)>& change) {
        return RefusalOf([&] {
            change(deposit.Set().Current());
            deposit.FormSave();
        });
    };
    deposit.FormRefresh();
    EXPECT_EQ(refusal([](Row) {}), "Policy No must have a value");
    EXPECT_EQ(refusal([](Row d) { PayOn(d, {}); }), "Deposit Date must have a value");
    Begin(deposit, paidAhead);
    // Nothing is due before December 2027, so no number is proposed.
    EXPECT_EQ(refusal([](Row) {}), "Please enter the No of installments");
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 1; }), "This Plan does not allow payment of advance Isntallment");
    EXPECT_EQ(refusal([&](Row) { deposit.Set("InsuranceTransaction").Current()["Date"] = Today().addDays(1); }),
              "Please enter a date which is less than or equal to current date");

    // Two months ahead may be paid, after a question.
    Begin(deposit, monthly);
    // One premium is due today. Four would reach three months ahead, to March 2027, which is
    // refused without a question.
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 4; }), "This Plan does not allow payment of advance Isntallment");
    answers.yes = false;
    // Three pay December, January and February, so two lie ahead. The question names the first of
    // those, 26 January 2027.
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 3; }), "stopped");
    EXPECT_EQ(answers.said, QStringList("Deposits are being made for future due date(s)  starting from 26/01/2027. Continue?"));
    answers.yes = true;
    EXPECT_EQ(refusal([](Row) {}), "");
    EXPECT_EQ(GetFirstUnpaidDueDate(monthly), QDate(2027, 3, 26));

    // Where another desk has just entered the same payment, nothing is asked about the next premium.
    const int twice = AddPolicy({2026, 12, 26});
    EntityModule other(*db, PremiumDeposit());
    for (EntityModule* desk : {&deposit, &other}) Begin(*desk, twice);
    other.FormSave();
    // Only what the second save says is of interest. It has to recognise the stored receipt before
    // it looks at future dues, or the user would be asked about the premium of 2027.
    answers.said.clear();
    EXPECT_EQ(refusal([](Row) {}), "Another user has just saved this record. It is open now.");
    EXPECT_EQ(deposit.Key(), other.Key());
    EXPECT_EQ(answers.said, QStringList());

    // Some plans take any number.
    const int linked = AddUnitLinkedPolicy();
    Begin(deposit, linked);
    // The premiums from 2024 to 2035 are left, twelve of them, so 60 are too many even where
    // advance payment is free.
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 60; }), "Maximum Installment pending is " + QString::number(TdmPolicy(linked).Dues.size()));
    // Three premiums are due and three lie ahead, beyond the two that other plans allow. The
    // question still comes, once.
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 6; }), "");
    EXPECT_EQ(answers.said, QStringList("Deposits are being made for future due date(s)  starting from 26/12/2027. Continue?"));

    Begin(deposit, AddPolicy());
    EXPECT_EQ(refusal([](Row d) { d["LateFee"] = Money(-50); }), "Late Fee can't be less than 0");

    // A matured policy gets no receipt that pays nothing.
    answers.said.clear();
    // Twenty years from 1 February 2006 ended on 1 February 2026, so the warning comes as soon as
    // the policy is chosen.
    deposit::WarnOfPolicy(Begin(deposit, AddPolicy({2026, 2, 1}, "Y", {2006, 2, 1})));
    EXPECT_EQ(deposit.Set().Current().Text("Status") + ' ' + answers.said.join(' '), "M No payment pending");
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 1; }), "No payment pending");

    // Nothing is paid on a policy that was surrendered.
    Put(*db, "InsuranceTransaction", {{"TransactionInternalNo", 900}, {"Type", "CLA"}, {"No", "1"}});
    // Both rows share the key 900: the transaction carries the claim, and this one makes it a
    // surrender.
    Put(*db, "Maturity", {{"MaturityInternalNo", 900}, {"PolicyPropInternalNo", yearly}, {"MaturityType", "SU"}});
    answers.said.clear();
    deposit::WarnOfPolicy(Begin(deposit, yearly));
    EXPECT_EQ(answers.said, QStringList("No payment pending"));
    EXPECT_EQ(PolicyWithPremiumsDue(deposit.Set().Current()), 0);
    EXPECT_EQ(refusal([](Row d) { d["NoOfInstallment"] = 1; }), "No payment pending");
    // Not only the number but also a mere change of date is refused.
    EXPECT_EQ(refusal([&](Row) { deposit.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 12, 1); }), "No payment pending");
}

TEST_P(Deposits, OfTheLastPremiumCanBeCorrected)
{
    const int policy = AddPolicy();
    // Ten yearly premiums from 2016 on end with that of 2025, so the receipt pays the last two,
    // 2024 and 2025.
    db->Run("update PolicyProposal set PremiumPayiTerm = 10");
    ledger::spPostPremiumDue(*db, {policy});
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy);
    deposit.FormSave();
    // The correction below means something only if no due is left. If there were one, the test
    // stops here.
    ASSERT_TRUE(TdmPolicy(policy).Dues.empty());
    deposit.FormShowRecord(deposit.Key());
    deposit.Set().Current()["ReceiptNo"] = "77";
    // "No payment pending" must not meet a receipt that pays the last premiums itself, since those
    // count as its own while it is corrected.
    EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), "");
}

TEST_P(Deposits, NameTheLaterReceiptThatWasEnteredFirst)
{
    const int policy = AddPolicy({2025, 12, 26});
    EntityModule deposit(*db, PremiumDeposit());
    // The premiums of 2025 and 2026 are both paid with a receipt of today.
    Begin(deposit, policy)["NoOfInstallment"] = 2;
    deposit.FormSave();
    const QString laterFirst =
        "The Premium Deposit of 26/12/2026 was entered first and has paid this premium. Please delete it, and enter both in the "
        "order of their dates";
    // On 26 December 2025 one premium had fallen due, but the later receipt holds it, so that one
    // is named. A year earlier lies before the first unpaid premium that the policy was entered
    // with, and the advice is to put that date back.
    for (const auto& [day, refusal] : {std::pair{QDate(2025, 12, 26), laterFirst}, {QDate(2024, 12, 26), paidBefore.arg("26/12/2025")}}) {
        PayOn(Begin(deposit, policy), day);
        EXPECT_EQ(RefusalOf([&] { deposit.Set().Current()["NoOfInstallment"] = 1; }), refusal);
    }
}

TEST_P(Deposits, ListAMonthWithTheChequesThatCameBackInIt)
{
    const int policy = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy);
    deposit.Set("InsuranceTransaction").Current()["Date"] = QDate(2026, 11, 30);
    // Received in November and returned in December, the receipt has to show in both months, and
    // not in October.
    deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 2);
    const Money cheque = deposit.Set().Current().Amount("NetAmount");
    deposit.FormSave();
    RecordSet list(*db, PremiumDeposit().list.sql);
    for (const auto& [month, count] : {std::pair{10, 0}, {11, 1}, {12, 1}}) {
        const QDate first(2026, month, 1);
        // The end is the last day of the month itself, 30 November for instance, so a receipt of
        // that day is found only if the range includes its end.
        list.Open({{"dtprmStartDate", first}, {"dtprmEndDate", first.addMonths(1).addDays(-1)}});
        EXPECT_EQ(list.Count(), count) << month;
    }
    // Makes the next comparison count: with no tax, a list that left the tax out of the net amount
    // would pass unnoticed.
    EXPECT_GT(deposit.Set().Current().Amount("ServiceTax"), Money());
    EXPECT_EQ(list.At(0).Amount("NetAmount"), cheque);
    // Each column that the list is set up to show has to come out of its query.
    for (const Field& column : PremiumDeposit().list.columns) EXPECT_GE(list.ColumnIndex(column.column), 0) << column.column.toStdString();
}

TEST_P(Deposits, KnowTheirPolicy)
{
    const int quarterly = AddPolicy({2026, 3, 26}, "Q");
    const TdmPolicy policy(quarterly);
    // The due date itself counts: none on 25 March, one from 26 March on, two from 26 June on.
    for (const auto& [asOn, count] : {std::pair{QDate(2026, 3, 25), 0}, {QDate(2026, 3, 26), 1}, {QDate(2026, 6, 25), 1}, {QDate(2026, 6, 26), 2}})
        EXPECT_EQ(policy.CountUpTo(asOn), count) << asOn.toString().toStdString();
    EXPECT_EQ(policy.GetMaturityDate(), QDate(2036, 12, 26));
    EXPECT_EQ(policy.GetPrice(2, Today()).Premiums, policy.Premium * 2);
    EXPECT_GT(policy.GetPrice(2, Today()).ServiceTax, Money());
    db->Run("update Client set IsServiceTaxApplicable = 0");
    // The policy is read anew after the change, so that the client's exemption takes effect.
    EXPECT_EQ(TdmPolicy(quarterly).GetPrice(2, Today()).ServiceTax, Money());
    // An unknown key gives an empty policy with number 0 instead of a failure.
    EXPECT_EQ(TdmPolicy(-1).PolicyPropInternalNo, 0);

    EntityModule deposit(*db, PremiumDeposit());
    const Row d = Begin(deposit, quarterly);
    EXPECT_EQ(d.Text("PTPPT"), "814/20/20");
    d["PolicyPropInternalNo"] = QVariant();
    EXPECT_FALSE(d.Has("PTPPT"));
}

// The change is dated on the premium that was paid, and begins with the next one.
TEST_P(Deposits, AreCountedInTheModeInWhichTheyWerePaid)
{
    const int policy = AddPolicy({2026, 6, 26}, "H");
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy)["NoOfInstallment"] = 1;
    deposit.FormSave();
    // Dated 26 June 2026, the very premium that the receipt has paid half-yearly.
    Convert(policy, {2026, 6, 26}, "M", 1'700);
    EXPECT_EQ(TdmPolicy(policy).Mode, "M");
    // Given the key of a receipt, the policy is read as it was for that receipt, so its
    // instalments are still counted as half-yearly ones.
    EXPECT_EQ(TdmPolicy(policy, deposit.Key().toInt()).Mode, "H");
}

// Two premiums were paid and one was typed. It is put right after the client has gone over to another premium.
TEST_P(Deposits, WhoseNumberIsPutRightCostWhatTheyPayWhateverWasConvertedSince)
{
    EntityModule deposit(*db, PremiumDeposit());
    for (const char* mode : {"Q", "Y"}) {
        const int policy = AddPolicy({2025, 12, 26});
        Begin(deposit, policy)["NoOfInstallment"] = 1;
        deposit.FormSave();
        // The new price holds from 26 December 2026 on, which is the second premium that the
        // corrected receipt will claim.
        Convert(policy, {2026, 12, 26}, mode, 2'600);
        deposit.FormShowRecord(deposit.Key());
        deposit.Set().Current()["NoOfInstallment"] = 2;
        // Both premiums cost the old 10,000. Priced by the policy as it stands, the second would
        // cost 2,600.
        EXPECT_EQ(deposit.Set().Current().Amount("PremiumAmount"), 20'000);
        deposit.FormSave();
        // The receipt covers two whole years even where the mode is quarterly by now.
        EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2027, 12, 26));
        EXPECT_EQ(Paid(policy), CostOfPaidDues(policy));
    }
}

// Arrears are paid in the old mode, and then the first premiums of the new one.
TEST_P(Deposits, AfterAConversionStandBesideThoseOfTheSameDayBeforeIt)
{
    const int policy = AddPolicy({2025, 9, 26}, "Y", {2016, 9, 26});
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy)["NoOfInstallment"] = 1;
    deposit.FormSave();
    const QVariant before = deposit.Key();
    Begin(deposit, policy);
    // Before the conversion a second receipt of this day is the stored one.
    EXPECT_EQ(deposit.Key(), before);
    Convert(policy, {2026, 9, 26}, "Q", 2'600);
    // The quarterly premiums of 26 September and 26 December 2026 are due, 2 x 2,600. Being paid
    // in the new mode they need a receipt of their own, though the day is the same.
    EXPECT_EQ(Begin(deposit, policy).Amount("PremiumAmount"), 5'200);
    EXPECT_TRUE(deposit.IsNew());
    deposit.FormSave();
    const QVariant after = deposit.Key();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2027, 3, 26));
    Begin(deposit, policy);
    // From now on the day leads to the receipt in the present mode, not to the older one.
    EXPECT_EQ(deposit.Key(), after);
}

// Of five premiums that are due, two cost 10,000 and the others 8,000. Three are paid with two deposits, and the cheque of the first one comes back.
TEST_P(Deposits, PaidAgainCostWhatTheirPremiumsDid)
{
    EntityModule deposit(*db, PremiumDeposit());
    const struct {
        const char* what;
        QDate again;
        // Instalments paid again, what they must cost, and what the one premium paid after them
        // must cost.
        int count;
        Money price, next;
    } cases[]{
        {"the same again", {2026, 12, 24}, 2, 20'000, 8'000},
        {"a part of it", {2026, 12, 24}, 1, 10'000, 10'000},
        {"and the next premium with it", {2026, 12, 24}, 3, 28'000, 8'000},
        {"entered with the former date", {2026, 12, 2}, 2, 20'000, 8'000},
    };
    for (const auto& c : cases) {
        const int policy = AddPolicyWithLowerPremiums();
        PayOn(Begin(deposit, policy), c.again);
        deposit.Set().Current()["NoOfInstallment"] = std::min(c.count, 2);
        // The fee of at most the first two premiums on that day, taken while nothing is paid. The
        // unsaved form is dropped by the next Begin.
        const Money fee = deposit.Set().Current().Amount("LateFee");
        Pay(deposit, policy, {2026, 12, 1}, 2);
        const QVariant returned = deposit.Key();
        EXPECT_EQ(Pay(deposit, policy, {2026, 12, 20}, 1), 8'000) << c.what;
        deposit.FormShowRecord(returned);
        deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 22);
        deposit.FormSave();
        const plans::UnpaidPolicy listed = plans::ReadUnpaidPolicies({policy}, Today()).value(policy);
        const plans::Arrears owed = plans::GetArrears(listed, Today());
        Begin(deposit, policy);
        EXPECT_EQ(deposit.Set().Current().Amount("PremiumAmount"), owed.Premiums) << "letters and lists ask for the same";
        EXPECT_EQ(deposit.Set().Current().Amount("LateFee"), owed.LateFee);
        // The two returned premiums of 10,000 and the last two of 8,000 are owed, while the third
        // one stays paid by the second receipt.
        EXPECT_EQ(owed.Premiums, 36'000);

        // In order of due date that is 10,000, 10,000 and then 8,000 each. One instalment leaves
        // the second 10,000 as the next, two or three leave 8,000.
        EXPECT_EQ(Pay(deposit, policy, c.again, c.count), c.price) << c.what;
        // Paying again costs the fee that the same premiums had before any payment. With three
        // instalments there is another premium in it, so no fee was taken for comparison.
        EXPECT_TRUE(c.count > 2 || deposit.Set().Current().Amount("LateFee") == fee) << c.what;
        // Correcting the date of the new receipt works out its price again and must reach the same
        // premiums.
        PayOn(deposit.Set().Current(), c.again.addDays(1));
        EXPECT_EQ(deposit.Set().Current().Amount("PremiumAmount"), c.price) << c.what;
        deposit.FormSave();
        EXPECT_EQ(Pay(deposit, policy, Today(), 1), c.next) << c.what;
        EXPECT_EQ(Paid(policy), CostOfPaidDues(policy)) << c.what;
    }
}

// A conversion halves the premiums from the second one on, which is paid already.
TEST_P(Deposits, PaidAgainCostWhatTheyDidBeforeAConversion)
{
    EntityModule deposit(*db, PremiumDeposit());
    const int policy = AddPolicy();
    Pay(deposit, policy, {2026, 12, 1}, 1);
    const QVariant returned = deposit.Key();
    Pay(deposit, policy, {2026, 12, 10}, 1);
    // The receipts have paid the premiums of 2024 and 2025, and the lower price holds from that of
    // 2025 on.
    Convert(policy, {2025, 12, 26}, "", 5'000);
    deposit.FormShowRecord(returned);
    deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 22);
    deposit.FormSave();
    // The returned premium of 2024 is paid first, at its old price. After it comes the one of 2026
    // at the new price, since that of 2025 is still paid.
    for (const auto& [day, price] : {std::pair{QDate(2026, 12, 24), 10'000}, {Today(), 5'000}}) EXPECT_EQ(Pay(deposit, policy, day, 1), price);
}

// What would be paid in its place had the price of the later premium.
TEST_P(Deposits, StayWhereLaterOnesWouldPayPremiumsOfAnotherPrice)
{
    EntityModule deposit(*db, PremiumDeposit());
    const QString changed = "More Premiums have been entered after this Date. So this Premium Deposit cannot be changed. Please delete the Premium "
                            "Deposit first: 20/12/2026";
    const QString deleted = "Premiums of another amount have been entered after this Premium Deposit. If its cheque came back, please enter that "
                            "with \"Chq Return\". Else please delete the later Premium Deposits first: 20/12/2026";
    const QString unpaid = "The premiums of this cheque have not been paid again. Please delete its Premium Deposit after that";
    const auto remove = [&] { deposit.FormDelete(); };
    const auto set = [&](const char* column, const QVariant& value) {
        // Column and value are copied into the step, because it runs long after this call has
        // returned. The deposit module is shared by all steps and held by reference.
        return [&deposit, column, value] {
            deposit.Set().Current()[column] = value;
            deposit.FormSave();
        };
    };
    const int other = AddPolicy();
    // The dues cost 10,000, 10,000, 8,000, 8,000 and 8,000. With 2 and 1 paid, dropping or
    // shrinking the first receipt would move the later one from 8,000 to a premium of 10,000. With
    // 1 and 1, a second instalment would push it from 10,000 to 8,000. Both are refused. With 4
    // and 1, three instalments move it from one premium of 8,000 to another, which is allowed.
    const struct {
        const char* what;
        int count, later;
        std::function<void()> step;
        QString refusal;
    } cases[]{
        {"deleted", 2, 1, remove, deleted},
        {"fewer", 2, 1, set("NoOfInstallment", 1), changed},
        {"moved to another policy", 2, 1, set("PolicyPropInternalNo", other), changed},
        {"more: the later one costs less then", 1, 1, set("NoOfInstallment", 2), changed},
        {"returned", 2, 1, set("BounceDate", QDate(2026, 12, 22)), ""},
        {"deleted, and the later one costs the same", 1, 1, remove, ""},
        {"fewer, and the later one costs the same", 4, 1, set("NoOfInstallment", 3), ""},
        {"deleted without a later one", 2, 0, remove, ""},
    };
    for (const auto& c : cases) {
        const int policy = AddPolicyWithLowerPremiums();
        Pay(deposit, policy, {2026, 12, 1}, c.count);
        const QVariant key = deposit.Key();
        if (c.later) Pay(deposit, policy, {2026, 12, 20}, c.later);
        const QString dues = Dues(policy);
        deposit.FormShowRecord(key);
        EXPECT_EQ(RefusalOf(c.step), c.refusal) << c.what;
        // A refused step leaves the ledger exactly as it was, and an accepted one must show in it.
        EXPECT_EQ(Dues(policy) == dues, !c.refusal.isEmpty()) << c.what;
        if (QString(c.what) != "returned") continue;
        // The returned one tells what they cost until then.
        deposit.FormShowRecord(key);
        // While nobody has paid these premiums again, the returned receipt is the one that tells
        // their price of 20,000, so it cannot go yet.
        EXPECT_EQ(RefusalOf(remove), unpaid);
        deposit.FormShowRecord(key);
        EXPECT_EQ(RefusalOf(set("PolicyPropInternalNo", other)), changed);
        EXPECT_EQ(Pay(deposit, policy, {2026, 12, 24}, 2), 20'000);
        deposit.FormShowRecord(key);
        // The new receipt tells the price now, so the returned one is no longer needed.
        EXPECT_EQ(RefusalOf(remove), "");
    }
    // The client pays half as much since a conversion.
    const int halved = AddPolicy();
    Pay(deposit, halved, {2026, 12, 1}, 1);
    const QVariant first = deposit.Key();
    Convert(halved, {2025, 12, 26}, "", 5'000);
    for (const QDate day : {QDate(2026, 12, 20), Today()}) EXPECT_EQ(Pay(deposit, halved, day, 1), 5'000);
    deposit.FormShowRecord(first);
    // Without the first receipt, the two of 5,000 would begin with the premium of 2024, which
    // costs 10,000. All receipts in the way are named, the latest first.
    EXPECT_TRUE(RefusalOf(remove).endsWith("please delete the later Premium Deposits first: 26/12/2026, 20/12/2026"));
}

// The client has paid all premiums, and the cheque for the first ones comes back.
TEST_P(Deposits, PaidAgainCostTheLateFeeOfPremiumsThatWereNeverPaid)
{
    EntityModule deposit(*db, PremiumDeposit());
    const struct {
        const char* what;
        QDate unpaidSince;    // none: the usual policy whose later premiums are lower
        const char* mode;
        QDate begun;
        int returned;
        std::vector<int> later;    // instalments
    } cases[]{
        {"the later premiums are lower", {}, "Y", {}, 2, {3}},       {"yearly, all alike", {2022, 12, 26}, "Y", {2016, 12, 26}, 2, {1, 2}},
        {"one of two", {2025, 12, 26}, "Y", {2016, 12, 26}, 1, {1}}, {"half-yearly", {2025, 12, 26}, "H", {2016, 12, 26}, 1, {1, 1}},
        {"quarterly", {2026, 6, 26}, "Q", {2016, 12, 26}, 1, {2}},   {"monthly", {2026, 7, 28}, "E", {2016, 11, 28}, 1, {1, 1, 1, 1}},
    };
    for (const auto& c : cases) {
        const auto add = [&] { return c.begun.isValid() ? AddPolicy(c.unpaidSince, c.mode, c.begun) : AddPolicyWithLowerPremiums(); };
        // Two equal policies: one goes through payment and return, the other is never paid and
        // shows what the same premiums cost.
        const int policy = add(), unpaid = add();
        const auto amounts = [&](int key, int count) {
            Begin(deposit, key)["NoOfInstallment"] = count;
            return Amounts(deposit.Set().Current());
        };
        Pay(deposit, policy, {2026, 12, 1}, c.returned);
        const QVariant first = deposit.Key();
        // Each later receipt gets a day of its own, from 11 December on. On one day the second
        // would open the first.
        for (QDate day(2026, 12, 10); const int count : c.later) Pay(deposit, policy, day = day.addDays(1), count);
        const QVariant last = deposit.Key();
        deposit.FormShowRecord(first);
        deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 22);
        deposit.FormSave();
        // The day of the return is corrected and saved a second time, which must not change what
        // is owed.
        deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 23);
        deposit.FormSave();

        deposit.FormShowRecord(last);
        const QString receipt = Amounts(deposit.Set().Current());
        // Receipts that were paid after the returned one keep their amounts when their date is
        // corrected within the same days.
        PayOn(deposit.Set().Current(), {2026, 12, 15});
        EXPECT_EQ(Amounts(deposit.Set().Current()), receipt) << c.what << ": its day is put right";
        deposit.FormSave();

        // Today is 27 December 2026 from here to the end of the round.
        const ClockAt nextDay(Today().addDays(1));
        // Counting down ends with one instalment, and the comparison of the late fee below needs
        // the form to be left like that.
        for (int count = c.returned; count > 0; --count) EXPECT_EQ(amounts(policy, count), amounts(unpaid, count)) << c.what;
        const plans::UnpaidPolicy listed = plans::ReadUnpaidPolicies({policy}, Today()).value(policy);
        EXPECT_EQ(plans::GetPrice(listed, 1).LateFee, deposit.Set().Current().Amount("LateFee")) << c.what << ": letters and lists ask for the same";

        Pay(deposit, policy, Today(), c.returned);
        // With the returned premiums paid again, the next one has no late fee left over from them.
        EXPECT_EQ(TdmPolicy(policy).GetPrice(1, Today()).LateFee, 0) << c.what << ": nothing is owed any more";
    }
}

// Two cheques of one client come back, but one of them belonged to another.
TEST_P(Deposits, WhoseReturnWasAMistakeStillPaidTheirOwnPremiums)
{
    EntityModule deposit(*db, PremiumDeposit());
    const auto comesBack = [&](int key, const QVariant& day) {
        deposit.FormShowRecord(key);
        deposit.Set().Current()["BounceDate"] = day;
        deposit.FormSave();
    };
    const QDate day(2026, 12, 22);
    QStringList owed;
    for (const bool isMistaken : {false, true}) {
        const int policy = AddPolicy({2026, 7, 28}, "E", {2016, 11, 28});
        Pay(deposit, policy, {2026, 12, 1}, 3);
        const int first = deposit.Key().toInt();
        Pay(deposit, policy, {2026, 12, 10}, 1);
        const int second = deposit.Key().toInt();
        // The second cheque is returned first and made good again last, so its return surrounds
        // that of the first. The outcome must equal the round in which it never came back.
        if (isMistaken) comesBack(second, day);
        comesBack(first, day);
        if (isMistaken) comesBack(second, QVariant());
        // The same three premiums that the first receipt had paid.
        Begin(deposit, policy)["NoOfInstallment"] = 3;
        owed << Amounts(deposit.Set().Current());
    }
    EXPECT_EQ(owed[1], owed[0]);
}

// Three quarterly premiums are paid, and the cheque for the first two comes back. The insurer tells the date that the program has by then, or a later
// one.
TEST_P(Deposits, AfterAReturnedChequeCostWhatTheInsurerSaysIsUnpaid)
{
    EntityModule deposit(*db, PremiumDeposit());
    for (const QDate told : {QDate(2026, 3, 26), QDate(2026, 6, 26)}) {
        // The second policy is entered with the date that the insurer tells, and so shows what is
        // owed from there on without any history.
        const int policy = AddPolicy({2025, 12, 26}, "Q"), same = AddPolicy(told, "Q");
        Pay(deposit, policy, {2026, 12, 1}, 2);
        const QVariant first = deposit.Key();
        Pay(deposit, policy, {2026, 12, 10}, 1);
        deposit.FormShowRecord(first);
        deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 15);
        deposit.FormSave();
        const auto owed = [&](int key) { return Amounts(Begin(deposit, key)); };
        // Two of three paid premiums are open again, which is a different debt from that of a
        // policy paid in a row up to the same date.
        EXPECT_NE(owed(policy), owed(same));
        EXPECT_EQ(SaveFupUpdates({{policy, told}}), QStringList());
        // Once the insurer has told a date, the returned cheque no longer counts, even where the
        // date is the one the program had already.
        EXPECT_EQ(owed(policy), owed(same)) << qPrintable(FormatDate(told));
    }
}

// The late fee of a receipt is that of its day, whichever older cheques have come back since.
TEST_P(Deposits, WhoseDateIsPutRightAfterTwoReturnedChequesPaidTheirOwnPremiums)
{
    EntityModule deposit(*db, PremiumDeposit());
    const auto comesBack = [&](const QVariant& key) {
        deposit.FormShowRecord(key);
        deposit.Set().Current()["BounceDate"] = QDate(2026, 12, 22);
        deposit.FormSave();
    };
    QStringList receipts;
    for (const bool isSecondReturned : {false, true}) {
        const int policy = AddPolicy({2025, 12, 26}, "Q");
        Pay(deposit, policy, {2025, 12, 26}, 1);
        const QVariant first = deposit.Key();
        Pay(deposit, policy, {2026, 3, 26}, 1);
        const QVariant second = deposit.Key();
        comesBack(first);
        // Paid after the first return and before the second, so only the first can have a say in
        // its late fee.
        Pay(deposit, policy, {2026, 8, 20}, 2);
        const QVariant third = deposit.Key();
        if (isSecondReturned) comesBack(second);
        deposit.FormShowRecord(third);
        // The correction makes the form work out the fee for the new day. A return entered later
        // must not enter into it.
        PayOn(deposit.Set().Current(), {2026, 7, 20});
        receipts << Amounts(deposit.Set().Current());
    }
    EXPECT_EQ(receipts[1], receipts[0]);
}

// Begun on the 31st, the premiums fall due on 31 January, 28 February and 28 March.
TEST_P(Deposits, ProposeEachPremiumDueAfterAFebruary)
{
    const int monthly = AddPolicy({2026, 1, 31}, "E");
    // On this day the third premium falls due only if its day has moved to the 28th. Counted on
    // the 31st, two would be proposed.
    const ClockAt march(QDate(2026, 3, 28));
    EntityModule deposit(*db, PremiumDeposit());
    EXPECT_EQ(Begin(deposit, monthly).Int("NoOfInstallment"), 3);
    answers.said.clear();
    deposit.FormSave();
    EXPECT_EQ(answers.said, QStringList()) << "none of them lies ahead";
    // The day stays the 28th and does not go back to the end of the month.
    EXPECT_EQ(GetFirstUnpaidDueDate(monthly), QDate(2026, 4, 28));
}

TEST_P(Deposits, FollowWhatTheInsurerTells)
{
    const int behind = AddUnitLinkedPolicy(), paidToday = AddPolicy(), notDue = AddPolicy({2026, 12, 26}), noNews = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, paidToday)["NoOfInstallment"] = 1;
    deposit.FormSave();
    // The top-up of today must not keep the insurer's date from being followed, as it pays no
    // premium.
    Begin(deposit, behind)["DepositType"] = "T";
    deposit.Set().Current()["TopUp"] = Money(1'000);
    deposit.FormSave();
    SaveFupUpdates({{behind, {2026, 12, 26}}, {paidToday, {2027, 12, 26}}, {notDue, {2027, 12, 26}}, {noNews, {2024, 12, 26}}});
    EXPECT_EQ(GetFirstUnpaidDueDate(behind), QDate(2026, 12, 26));
    // A premium receipt of today exists already, so the insurer's date is not followed, and the
    // policy keeps what that receipt has paid.
    EXPECT_EQ(GetFirstUnpaidDueDate(paidToday), QDate(2025, 12, 26));
    EXPECT_EQ(GetFirstUnpaidDueDate(notDue), QDate(2026, 12, 26));
    EXPECT_EQ(GetFirstUnpaidDueDate(noNews), QDate(2024, 12, 26));
    // One is the receipt entered by hand, the other was made for the policy that was behind. The
    // remaining two policies got none.
    EXPECT_EQ(db->Int("select count(*) from PremiumDeposit where DepositType = 'P'"), 2);
    EXPECT_EQ(answers.said, QStringList());
}

// The insurer has told of the first premium, and the client pays the others on the same day.
TEST_P(Deposits, OfTheDayOnWhichTheInsurerToldOfOthersStandBesideThem)
{
    const int policy = AddPolicy({2026, 6, 26}, "Q");
    EntityModule begunBefore(*db, PremiumDeposit()), deposit(*db, PremiumDeposit());
    // Begun before the insurer's date is saved, and so still counting the premium of June as
    // unpaid.
    Begin(begunBefore, policy);
    SaveFupUpdates({{policy, {2026, 9, 26}}});
    const int told = db->Int("select PremiumDepositInternalNo from PremiumDeposit");
    EXPECT_EQ(RefusalOf([&] { begunBefore.FormSave(); }),
              "Another user has paid a premium of this policy or changed it meanwhile. Please check what is due now.");
    Begin(deposit, policy);
    for (EntityModule* desk : {&begunBefore, &deposit}) {
        EXPECT_TRUE(desk->IsNew());
        // The premiums of September and December are left: 20,000, a fee of 237 for three months
        // on the first, 450 of tax, together 20,687. The refused form shows the same as a fresh
        // one.
        EXPECT_EQ(Amounts(desk->Set().Current()), "2 20000 237 450 0 20687");
    }
    deposit.FormSave();
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2027, 3, 26));

    // A third one of that day is the second, and the tool that moves many policies on adds none.
    const QVariant paid = deposit.Key();
    Begin(deposit, policy);
    EXPECT_EQ(deposit.Key(), paid);
    deposit.FormDelete();
    // One message comes back and the date does not move, since the day already has a receipt made
    // from what the insurer told.
    EXPECT_EQ(SaveFupUpdates({{policy, {2026, 12, 26}}}).size(), 1);
    EXPECT_EQ(GetFirstUnpaidDueDate(policy), QDate(2026, 9, 26));

    // Who knows the day on which the premium was paid that the insurer told of enters it there.
    Begin(deposit, policy);
    PayOn(deposit.Set().Current(), {2026, 12, 20});
    deposit.FormSave();
    const QVariant earlier = deposit.Key();
    deposit.FormShowRecord(told);
    // Moving the insurer's receipt to that day opens the one entered there instead of setting a
    // second beside it.
    PayOn(deposit.Set().Current(), {2026, 12, 20});
    EXPECT_EQ(deposit.Key(), earlier);
}

// Of what the insurer has told the premium counts on its due date, until somebody says that it was paid on the day of the deposit. The number of a
// receipt tells no day.
TEST_P(Deposits, CountOnTheirDayOnceThatIsKnown)
{
    const int policy = AddPolicy({2026, 6, 26}, "Q");
    SaveFupUpdates({{policy, {2026, 9, 26}}});
    EntityModule deposit(*db, PremiumDeposit());
    Begin(deposit, policy);
    deposit.FormSave();    // Another one of this day.
    // PaymentDay gives the SQL for the day on which a due counts as paid. The earliest one is
    // enough, as the other receipt counts on today.
    const auto countsOn = [&] { return db->Date("select min(" + PaymentDay("due") + ") from PremiumDue as due where PremiumDepositInternalNo > 0"); };
    EXPECT_EQ(countsOn(), QDate(2026, 6, 26));
    // The insurer's receipt was stored first and has the lower key.
    const int told = db->Int("select min(PremiumDepositInternalNo) from PremiumDeposit");
    // The steps follow each other on one record. A receipt number leaves the due date of 26 June
    // 2026 in place, and only clearing PaidWhenDue moves the payment to the date of the deposit.
    for (const auto& [column, value, day] :
         {std::tuple("ReceiptNo", QVariant("77"), QDate(2026, 6, 26)), {"PaidWhenDue", QVariant(false), Today()}}) {
        deposit.FormShowRecord(told);
        deposit.Set().Current()[column] = value;
        deposit.FormSave();
        EXPECT_EQ(countsOn(), day) << column;
    }
}

// The insurer may have told of others on the day of a receipt, and older books have several receipts of one day.
TEST_P(Deposits, GoBackToTheirPolicyWhereAnotherOfTheirDayStands)
{
    const int policy = AddPolicy(), wrong = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit());
    QVariantList keys;
    for (const char* receipt : {"", "77", "78"}) {
        Row d = Begin(deposit, policy);
        // Three days in a row before today, because the form would open the first receipt if a
        // second had the same day.
        PayOn(d, Today().addDays(keys.size() - 3));
        d["ReceiptNo"] = receipt;
        d["NoOfInstallment"] = 1;
        deposit.FormSave();
        keys << deposit.Key();
    }
    // All three are put on one day in the table, which cannot be done through the form.
    db->Run("update InsuranceTransaction set Date = :today where Type = 'PDP'", {{"today", Today()}});
    db->Run("update PremiumDeposit set PaidWhenDue = 1 where PremiumDepositInternalNo = :told", {{"told", keys[0]}});
    for (const QVariant& key : keys)
        for (const int to : {wrong, policy}) {
            deposit.FormShowRecord(key);
            deposit.Set().Current()["PolicyPropInternalNo"] = to;
            // The receipt goes to the other policy and back although others of its day stand
            // there. It must remain the same record and not be exchanged for one of them.
            EXPECT_EQ(deposit.Key(), key);
            // Typed again after each move, so that the receipt pays one premium whatever is
            // proposed for the policy.
            deposit.Set().Current()["NoOfInstallment"] = 1;
            EXPECT_EQ(RefusalOf([&] { deposit.FormSave(); }), "");
        }
}

TEST_P(Deposits, GoBeforeThePolicyBeginsAfterTheirPremiums)
{
    const int key = AddPolicy();
    EntityModule deposit(*db, PremiumDeposit()), policy(*db, Policy());
    Begin(deposit, key);
    deposit.FormSave();
    policy.FormShowRecord(key);
    // Three premiums are paid and the next is due in December 2027. A beginning in December 2028
    // would leave the paid ones before the policy, so saving refuses it.
    policy.Set("InsuranceTransaction").Current()["Date"] = GetFirstUnpaidDueDate(key).addYears(1);
    EXPECT_EQ(RefusalOf([&] { policy.FormSave(); }), "Premiums from before this Comm. Date were paid. Please delete their Premium Deposit first");
}
