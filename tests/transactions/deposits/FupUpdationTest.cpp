/*
 * Drives the bulk update of first unpaid premium dates: `tool` lists policies with overdue
 * premiums by mode and agency, rows are ticked or given another NewFUPDate, and the save records
 * deposits for the dues before that date. The fixture stores four policies, numbered in the order
 * they are added, so a test's own start at 958999005. The tool reads its list ahead of the save,
 * and some tests change the database in between and expect such a policy to be skipped and named.
 * Expected dates rest on a current day of 26/12/2026, which makes 10/01/2027 the first due on a
 * 10th after it.
 */
#include "transactions/DocumentBook.h"
#include "transactions/claims/Claims.h"
#include "transactions/deposits/FupUpdates.h"

class BulkUpdate : public DocumentBook {
protected:
    BulkUpdate()
    {
        // A deposit without a Date is one of today. Its single installment moves the due from
        // 10/10/2026 to 10/11/2026, and because of it the update skips 958999002 in the tests
        // below.
        Add(PremiumDeposit(), {{policyKey, AddPolicy({2020, 1, 10}, {2026, 10, 10}, "E")}, {"NoOfInstallment", 1}});
        AddPolicy({2020, 1, 10}, {2026, 7, 10}, "H");
        // This policy, 958999004, is as overdue as the first one, but its claim keeps it out of
        // the list.
        Add(Claim(), {{policyKey, AddPolicy({2020, 1, 10}, {2026, 9, 10}, "S")}, {"MaturityType", "SU"}, {"Amount", 1}});
        // The tool is a member and was built before these policies were stored, so it has to read
        // its list again.
        tool.FormRefresh();
    }
    QStringList Listed() { return Texts(tool.Set("Policies"), {"PolicyNo", "LastUnPaidPremium", "NewFUPDate"}); }

    // Members are initialised before the constructor's body runs, so this policy gets the first
    // number, 958999001.
    const int unpaid = AddPolicy({2020, 1, 10}, {2026, 9, 10}, "S");
    bool backupFails = false;
    // The lambda reads backupFails only when the backup is asked for, so a test can switch the
    // failure on and off later.
    EntityModule tool{*db, FupUpdation([this] { Refuse(backupFails, "The disk is full"); })};
};
BOTH_ENGINES(BulkUpdate);

TEST_P(BulkUpdate, ListsThePoliciesOfTheModesAndAgenciesTicked)
{
    AddPolicy({2020, 6, 26}, {2026, 12, 26}, "H");    // Today nobody knows yet whether it is paid.
    EXPECT_EQ(Listed(), QStringList({"958999001 10/09/2026 10/01/2027", "958999002 10/11/2026 10/01/2027"}));
    EXPECT_FALSE(tool.Changed()) << "the dialog closes without a question";
    // A mode has to match as a whole: the overdue policy of mode H is not found under "H+".
    Fill(tool, {{"Modes", "H+,M"}});
    EXPECT_EQ(Listed(), QStringList());
    Fill(tool, {{"Modes", "H"}});
    EXPECT_EQ(Listed(), QStringList("958999003 10/07/2026 10/01/2027"));
    Fill(tool, {{"Agencies", ""}});
    EXPECT_EQ(Listed(), QStringList());
}

// A change of Modes reads the list anew but carries over what was done to its rows. 958999001
// stays unticked and 958999002 keeps 10/02/2027, while the newcomer 958999003 is ticked because
// AllPolicies is still on. It comes first, as its due of 10/07/2026 is the oldest.
TEST_P(BulkUpdate, AnotherModeTicksNoPolicyThatWasLeftOut)
{
    Fill(tool, {{"AllPolicies", true}});
    tool.Set("Policies").At(0)["Selected"] = false;
    tool.Set("Policies").At(1)["NewFUPDate"] = QDate(2027, 2, 10);
    const auto chosen = [this] { return Texts(tool.Set("Policies"), {"PolicyNo", "NewFUPDate", "Selected"}); };
    Fill(tool, {{"Modes", "H,S,E"}});
    EXPECT_EQ(chosen(), QStringList({"958999003 10/01/2027 true", "958999001 10/01/2027 false", "958999002 10/02/2027 true"}));
}

TEST_P(BulkUpdate, AllPoliciesCanBeUntickedAtOnce)
{
    tool.Set("Policies").At(0)["Selected"] = true;
    Fill(tool, {{"AllPolicies", true}, {"AllPolicies", false}});
    EXPECT_EQ(Texts(tool.Set("Policies"), {"Selected"}), QStringList({"false", "false"}));
}

TEST_P(BulkUpdate, RecordsDepositsOnlyAfterTheBackupAskedFor)
{
    EXPECT_EQ(Save(tool), "Please select atleast one policy for updation");
    Fill(tool, {{"AllPolicies", true}});
    EXPECT_EQ(RefusalOf([&] { tool.Set("Policies").At(0)["NewFUPDate"] = QDate(2026, 9, 9); }), "New FUP must be greater than old FUP");
    // The dues fall on the 10th, so a new date of the 11th would lie between two premiums.
    EXPECT_EQ(RefusalOf([&] { tool.Set("Policies").At(0)["NewFUPDate"] = QDate(2026, 12, 11); }),
              "No premium of Policy No 958999001 falls due on 11/12/2026");
    // The one deposit counted below is the fixture's. Neither a failed backup nor a window closed
    // at a question may add another.
    backupFails = true;
    EXPECT_EQ(Save(tool), "The disk is full");
    EXPECT_EQ(db->Int("select count(*) from PremiumDeposit"), 1);
    backupFails = false;
    {
        struct ClosesTheWindow : Answers {
            bool YesOrNo(const QString&, bool) override { throw Abort{}; }
        } user;
        EXPECT_THROW(tool.FormSave(), Abort);
        EXPECT_EQ(db->Int("select count(*) from PremiumDeposit"), 1);
    }
    EXPECT_EQ(Save(tool), "");
    EXPECT_EQ(answers.said.last(), "FUP Updated Successfully. Policies skipped : 1\n958999002") << "it has a deposit of today";
    // 958999001 had dues from 10/09 to 10/12/2026, and paying these four brings it to 10/01/2027.
    // It is not overdue any more, so the second run finds only the skipped policy.
    EXPECT_EQ(Stored("select LastUnPaidPremium from PolicyProposal order by PolicyNo limit 2"), QStringList({"10/01/2027", "10/11/2026"}));
    tool.FormRefresh();
    Fill(tool, {{"AllPolicies", true}});
    EXPECT_EQ(Save(tool), "");
    EXPECT_EQ(answers.said.last(), "No FUP was updated. Policies skipped : 1\n958999002");
}

// A yearly policy's last premium of its paying term may be paid too. No due follows it.
TEST_P(BulkUpdate, TakesTheDayAfterTheLastPremium)
{
    const int policy = AddPolicy({2020, 1, 10}, {2026, 1, 10}, "Y");
    // Without later dues, 10/01/2027 can be accepted only by counting one year on from the last
    // premium. Half a year on, 10/07/2026, is no such day and stays refused.
    db->Run("delete from PremiumDue where PolicyPropInternalNo = :policy and DueDate > '2026-01-10'", {{"policy", policy}});
    Fill(tool, {{"Modes", "Y"}, {"AllPolicies", true}});
    ASSERT_EQ(tool.Set("Policies").Count(), 1);
    EXPECT_EQ(RefusalOf([&] { tool.Set("Policies").At(0)["NewFUPDate"] = QDate(2027, 1, 10); }), "");
    EXPECT_NE(RefusalOf([&] { tool.Set("Policies").At(0)["NewFUPDate"] = QDate(2026, 7, 10); }), "");
}

TEST_P(BulkUpdate, GoesOnAfterAPolicyThatAnotherDeskPaysMeanwhile)
{
    struct PaysAtTheQuestion : Answers {
        bool Yes(const QString& question) override
        {
            // The exchange puts an empty function in place before the payment runs, so the other
            // desk pays only once, however often the question comes.
            if (question.contains("Deposits are being made for future")) std::exchange(pay, [] {})();
            return true;
        }
        std::function<void()> pay;
    } user;
    const int policy = db->Int("select PolicyPropInternalNo from PolicyProposal where PolicyNo = '958999001'");
    AddPolicy({2020, 1, 10}, {2026, 12, 10}, "E");
    Fill(tool, {{"Modes", "S,E"}, {"AllPolicies", true}});
    // One month past the proposed date takes in the due of 10/01/2027, which lies in the future
    // and so brings up the question that `user` waits for.
    tool.Set("Policies").At(0)["NewFUPDate"] = QDate(2027, 2, 10);
    user.pay = [&] { Add(PremiumDeposit(), {{policyKey, policy}, {"NoOfInstallment", 1}}); };
    EXPECT_EQ(Save(tool), "");
    EXPECT_EQ(user.said.last(), "FUP Updated Successfully. Policies skipped : 2\n958999001\n958999002");
    EXPECT_EQ(Stored("select LastUnPaidPremium from PolicyProposal where Mode <> 'H' order by PolicyNo"),
              QStringList({"10/10/2026", "10/11/2026", "10/09/2026", "10/01/2027"}));
}

TEST_P(BulkUpdate, PaysNothingThatAnotherDeskHasFoundUnpaidMeanwhile)
{
    const int deposit = Add(PremiumDeposit(), {{"Date", QDate(2026, 9, 10)}, {policyKey, AddPolicy({2020, 1, 10}, {2026, 9, 10}, "E")}});
    Fill(tool, {{"Modes", "E"}, {"AllPolicies", true}});
    // A second form marks the deposit as bounced after the tool has read its list, so the save has
    // to look at the stored state again. The skipped policies are named in the order of the list,
    // not of their numbers.
    EntityModule returned(*db, PremiumDeposit());
    returned.FormShowRecord(deposit);
    returned.Set().Current()["BounceDate"] = Today();
    returned.FormSave();
    EXPECT_EQ(Save(tool), "");
    EXPECT_EQ(answers.said.last(), "No FUP was updated. Policies skipped : 2\n958999005\n958999002") << "the other one has a deposit of today";
}

TEST_P(BulkUpdate, PaysNoFutureDueOfAPolicyFromAMonthsEnd)
{
    // Quarters from 28/04/2026 lead over 28/07 and 28/10 to 28/01/2027. A due of that January
    // counted as payable would raise a third question, which the number of messages below would
    // show.
    const int policy = AddPolicy({2020, 1, 31}, {2026, 4, 28}, "Q");
    Fill(tool, {{"Modes", "Q"}, {"AllPolicies", true}});
    tool.FormSave();
    EXPECT_EQ(db->Date("select LastUnPaidPremium from PolicyProposal where PolicyPropInternalNo = :policy", {{"policy", policy}}),
              QDate(2027, 1, 28));
    EXPECT_EQ(answers.said.size(), 3) << "the two questions and the result";
}

// With hundreds of policies ticked, nobody knows whose premium a question or a refusal is about.
TEST_P(BulkUpdate, ANoSkipsThatPolicyOnly)
{
    struct SaysNo : Answers {
        bool Yes(const QString& question) override
        {
            // This override takes the place of the inherited answer, so it has to record the
            // question itself for the check below.
            said << question;
            return !question.contains("Deposits are being made for future");
        }
    } user;
    AddPolicy({2020, 1, 10}, {2026, 11, 10}, "E");
    AddPolicy({2020, 1, 10}, {2026, 12, 10}, "E");
    const auto update = [&](QDate newFup) {
        // Modes goes through an empty value so that it changes in the second call too, which names
        // the same modes again.
        Fill(tool, {{"Modes", ""}, {"Modes", "E,S"}, {"AllPolicies", true}});
        RecordSet& policies = tool.Set("Policies");
        policies.Find({{"PolicyNo", "958999005"}})["NewFUPDate"] = newFup;
        return Save(tool);
    };
    EXPECT_EQ(update({2027, 2, 10}), "");
    EXPECT_TRUE(user.said.contains("Policy No 958999005 : Deposits are being made for future due date(s)  starting from 10/01/2027. Continue?"))
        << qPrintable(user.said.join('|'));
    EXPECT_EQ(user.said.last(), "FUP Updated Successfully. Policies skipped : 2\n958999002\n958999005") << "the other one has a deposit of today";
    EXPECT_EQ(Stored("select LastUnPaidPremium from PolicyProposal where PolicyNo in ('958999001', '958999005', '958999006') order by PolicyNo"),
              QStringList({"10/01/2027", "10/11/2026", "10/01/2027"}));
    // A No to the question skips the policy, but a plan's refusal ends the save with the policy's
    // number in front.
    EXPECT_EQ(update({2027, 12, 10}), "Policy No 958999005 : This Plan does not allow payment of advance Isntallment");
}

// Another policy of the holder tells that he has died. What fell due before may have been paid in time.
TEST_P(BulkUpdate, PaysNothingForTheDead)
{
    EXPECT_EQ(Listed().size(), 2);
    Add(Claim(), {{"Date", QDate(2026, 10, 5)}, {policyKey, AddPolicy({2019, 1, 10})}, {"MaturityType", "DT"}, {"Amount", 1}});
    tool.FormRefresh();
    EXPECT_EQ(Listed(), QStringList());
    EntityModule deposit(*db, PremiumDeposit());
    // The due of 10/09/2026 lies before the death on 05/10/2026 and can still be paid singly. That
    // of 10/10/2026 can't, hence one payable installment.
    EXPECT_EQ(Texts(Begin(deposit, {{policyKey, unpaid}}), {"PayableCount", "NoOfInstallment"}), "1 1");
}
